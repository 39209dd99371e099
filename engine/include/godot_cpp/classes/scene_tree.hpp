// The main loop that runs nodes: frames, groups, pause, timers, tweens and the current scene.
#pragma once

#include <godot_cpp/classes/main_loop.hpp>

namespace engine {
// Declares the main loop's interface for scenes, groups, timers and tweens, with its state behind
// a single TreeData pointer. A group call from C++ runs through templates: call_group() adds the
// default flags, call_group_flags() packs the arguments into Variants, and the plain member
// call_group_with() takes it from there. The two bound_ methods are the forms with a variable
// number of arguments and an error to fill in.
struct TreeAccess;
struct TreeData;
} // namespace engine

namespace godot {

class Node;
class PackedScene;
class SceneTreeTimer;
class Tween;
class Window;

class SceneTree : public MainLoop {
	GDCLASS(SceneTree, MainLoop)

public:
	// Single bits, to be joined with |: REVERSE with UNIQUE is 1 | 4 = 5. DEFAULT is no bit at
	// all, so testing for it with & always gives 0.
	enum GroupCallFlags {
		GROUP_CALL_DEFAULT = 0,
		GROUP_CALL_REVERSE = 1,
		GROUP_CALL_DEFERRED = 2,
		GROUP_CALL_UNIQUE = 4,
	};

	SceneTree();
	~SceneTree() override;

	Window *get_root() const;
	bool has_group(const StringName &p_name) const;
	bool is_auto_accept_quit() const;
	void set_auto_accept_quit(bool p_enabled);
	void set_debug_collisions_hint(bool p_enable);
	bool is_debugging_collisions_hint() const;
	void set_debug_navigation_hint(bool p_enable);
	bool is_debugging_navigation_hint() const;
	void set_edited_scene_root(Node *p_scene);
	Node *get_edited_scene_root() const;
	void set_pause(bool p_enable);
	bool is_paused() const;
	// The three defaults equal the initial fields of SceneTreeTimer, so a change to one side needs
	// the same change on the other.
	Ref<SceneTreeTimer> create_timer(double p_time_sec, bool p_process_always = true, bool p_process_in_physics = false,
			bool p_ignore_time_scale = false);
	Ref<Tween> create_tween();
	TypedArray<Tween> get_processed_tweens();
	int32_t get_node_count() const;
	int64_t get_frame() const;
	void quit(int32_t p_exit_code = 0);
	void set_physics_interpolation_enabled(bool p_enabled);
	bool is_physics_interpolation_enabled() const;
	void queue_delete(Object *p_obj);
	template <typename... Args>
	void call_group_flags(
			int64_t p_flags, const StringName &p_group, const StringName &p_method, const Args &...p_args) {
		// One slot more than there are arguments, because C++ allows no array of length zero. Two
		// arguments make three slots; none makes one empty Variant.
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		// The count leaves out the spare slot. The array lives on this stack frame, so anything
		// needed after the call returns, as for a deferred call, must be copied.
		call_group_with(p_flags, p_group, p_method, values, (int)sizeof...(p_args));
	}
	void notify_group_flags(uint32_t p_call_flags, const StringName &p_group, int32_t p_notification);
	void set_group_flags(
			uint32_t p_call_flags, const StringName &p_group, const String &p_property, const Variant &p_value);
	template <typename... Args>
	void call_group(const StringName &p_group, const StringName &p_method, const Args &...p_args) {
		call_group_flags(GROUP_CALL_DEFAULT, p_group, p_method, p_args...);
	}
	void notify_group(const StringName &p_group, int32_t p_notification);
	void set_group(const StringName &p_group, const String &p_property, const Variant &p_value);
	TypedArray<Node> get_nodes_in_group(const StringName &p_group);
	Node *get_first_node_in_group(const StringName &p_group);
	int32_t get_node_count_in_group(const StringName &p_group) const;
	void set_current_scene(Node *p_child_node);
	Node *get_current_scene() const;
	Error change_scene_to_file(const String &p_path);
	Error change_scene_to_packed(const Ref<PackedScene> &p_packed_scene);
	Error change_scene_to_node(Node *p_node);
	Error reload_current_scene();
	void unload_current_scene();

protected:
	static void _bind_methods();

private:
	// A friend named with its namespace must already be declared there, which is why the header
	// opens with namespace engine.
	friend struct engine::TreeAccess;
	engine::TreeData *data;

	void call_group_with(int64_t p_flags, const StringName &p_group, const StringName &p_method,
			const Variant *p_values, int p_count);
	// The group and method names come inside p_args too, as there are no parameters for them. The
	// entries are pointers to Variants, unlike the plain array that call_group_with() takes.
	Variant bound_call_group(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);
	Variant bound_call_group_flags(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);
};

} // namespace godot

VARIANT_ENUM_CAST(SceneTree::GroupCallFlags);
