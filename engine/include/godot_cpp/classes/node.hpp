// A node: a thing with a name, a parent and children, that lives in a scene tree and is called each frame.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace engine {
struct NodeData;
struct TreeAccess;
} // namespace engine

namespace godot {

// Named only, because the methods below pass these by pointer, by reference or in a Ref. Code that
// uses a returned Window or Ref<Tween> has to include that class's own header.
class InputEvent;
class SceneTree;
class Tween;
class Viewport;
class Window;

// Puts objects into a tree and lets derived classes join in frames and input by overriding
// virtuals. The state of a node sits behind one NodeData pointer, which engine::TreeAccess can
// reach too. For a class T with base B, register_virtuals compares the types of their virtuals and
// notes those that T overrides, so that nobody has to switch them on by hand. Events arrive as
// plain numbers in _notification, and derived classes add numbers of their own.
class Node : public Object {
	GDCLASS(Node, Object)

public:
	enum ProcessMode {
		PROCESS_MODE_INHERIT = 0,
		PROCESS_MODE_PAUSABLE = 1,
		PROCESS_MODE_WHEN_PAUSED = 2,
		PROCESS_MODE_ALWAYS = 3,
		PROCESS_MODE_DISABLED = 4,
	};
	enum PhysicsInterpolationMode {
		PHYSICS_INTERPOLATION_MODE_INHERIT = 0,
		PHYSICS_INTERPOLATION_MODE_ON = 1,
		PHYSICS_INTERPOLATION_MODE_OFF = 2,
	};
	// Each flag is one bit, so flags are joined with a bitwise or. The default of duplicate() is
	// 15 = 1 + 2 + 4 + 8, which is all four; a fifth flag would be 16 and would stay off unless
	// that default changed too.
	enum DuplicateFlags {
		DUPLICATE_SIGNALS = 1,
		DUPLICATE_GROUPS = 2,
		DUPLICATE_SCRIPTS = 4,
		DUPLICATE_USE_INSTANTIATION = 8,
	};
	enum InternalMode {
		INTERNAL_MODE_DISABLED = 0,
		INTERNAL_MODE_FRONT = 1,
		INTERNAL_MODE_BACK = 2,
	};
	enum AutoTranslateMode {
		AUTO_TRANSLATE_MODE_INHERIT = 0,
		AUTO_TRANSLATE_MODE_ALWAYS = 1,
		AUTO_TRANSLATE_MODE_DISABLED = 2,
	};

	// These numbers share one range with those of the base and derived classes: Object takes 0 to
	// 2, and Node3D takes 41 to 44 and 2000. A new constant must avoid them all, or a handler
	// would mistake one event for another.
	static const int NOTIFICATION_ENTER_TREE = 10;
	static const int NOTIFICATION_EXIT_TREE = 11;
	static const int NOTIFICATION_MOVED_IN_PARENT = 12;
	static const int NOTIFICATION_READY = 13;
	static const int NOTIFICATION_PAUSED = 14;
	static const int NOTIFICATION_UNPAUSED = 15;
	static const int NOTIFICATION_PHYSICS_PROCESS = 16;
	static const int NOTIFICATION_PROCESS = 17;
	static const int NOTIFICATION_PARENTED = 18;
	static const int NOTIFICATION_UNPARENTED = 19;
	static const int NOTIFICATION_SCENE_INSTANTIATED = 20;
	static const int NOTIFICATION_DRAG_BEGIN = 21;
	static const int NOTIFICATION_DRAG_END = 22;
	static const int NOTIFICATION_PATH_RENAMED = 23;
	static const int NOTIFICATION_CHILD_ORDER_CHANGED = 24;
	static const int NOTIFICATION_INTERNAL_PROCESS = 25;
	static const int NOTIFICATION_INTERNAL_PHYSICS_PROCESS = 26;
	static const int NOTIFICATION_POST_ENTER_TREE = 27;
	static const int NOTIFICATION_DISABLED = 28;
	static const int NOTIFICATION_ENABLED = 29;
	static const int NOTIFICATION_RESET_PHYSICS_INTERPOLATION = 2001;
	static const int NOTIFICATION_EDITOR_PRE_SAVE = 9001;
	static const int NOTIFICATION_EDITOR_POST_SAVE = 9002;
	static const int NOTIFICATION_WM_MOUSE_ENTER = 1002;
	static const int NOTIFICATION_WM_MOUSE_EXIT = 1003;
	static const int NOTIFICATION_WM_WINDOW_FOCUS_IN = 1004;
	static const int NOTIFICATION_WM_WINDOW_FOCUS_OUT = 1005;
	static const int NOTIFICATION_WM_CLOSE_REQUEST = 1006;
	static const int NOTIFICATION_WM_GO_BACK_REQUEST = 1007;
	static const int NOTIFICATION_WM_SIZE_CHANGED = 1008;
	static const int NOTIFICATION_WM_DPI_CHANGE = 1009;
	static const int NOTIFICATION_VP_MOUSE_ENTER = 1010;
	static const int NOTIFICATION_VP_MOUSE_EXIT = 1011;
	static const int NOTIFICATION_OS_MEMORY_WARNING = 2009;
	static const int NOTIFICATION_TRANSLATION_CHANGED = 2010;
	static const int NOTIFICATION_WM_ABOUT = 2011;
	static const int NOTIFICATION_CRASH = 2012;
	static const int NOTIFICATION_OS_IME_UPDATE = 2013;
	static const int NOTIFICATION_APPLICATION_RESUMED = 2014;
	static const int NOTIFICATION_APPLICATION_PAUSED = 2015;
	static const int NOTIFICATION_APPLICATION_FOCUS_IN = 2016;
	static const int NOTIFICATION_APPLICATION_FOCUS_OUT = 2017;
	static const int NOTIFICATION_TEXT_SERVER_CHANGED = 2018;

	Node();
	~Node() override;

	void add_sibling(Node *p_sibling, bool p_force_readable_name = false);
	void set_name(const StringName &p_name);
	StringName get_name() const;
	void add_child(
			Node *p_node, bool p_force_readable_name = false, Node::InternalMode p_internal = INTERNAL_MODE_DISABLED);
	void remove_child(Node *p_node);
	void reparent(Node *p_new_parent, bool p_keep_global_transform = true);
	// The flag decides which children are counted, so a loop must pass the same value here and to
	// get_child(). With one internal child in front and two ordinary ones, the count is 2 or 3,
	// and index 0 names a different node in each case.
	int32_t get_child_count(bool p_include_internal = false) const;
	TypedArray<Node> get_children(bool p_include_internal = false) const;
	Node *get_child(int32_t p_idx, bool p_include_internal = false) const;
	bool has_node(const NodePath &p_path) const;
	template <typename T>
	T *get_node(const NodePath &p_path) const {
		// A path that leads nowhere and a node of another class both end as null, because cast_to
		// passes null on and also gives null for a wrong class. Asking for a Node3D where a Node2D
		// stands gives null, so check the result before using it.
		return Object::cast_to<T>(get_node_internal(p_path));
	}
	Node *get_node_internal(const NodePath &p_path) const;
	Node *get_node_or_null(const NodePath &p_path) const;
	Node *get_parent() const;
	// With p_owned left true, nodes without an owner are passed over. Nodes made in code have none
	// until set_owner() is called, so pass false to find them.
	Node *find_child(const String &p_pattern, bool p_recursive = true, bool p_owned = true) const;
	TypedArray<Node> find_children(const String &p_pattern, const String &p_type = String(), bool p_recursive = true,
			bool p_owned = true) const;
	Node *find_parent(const String &p_pattern) const;
	bool is_inside_tree() const;
	bool is_part_of_edited_scene() const;
	bool is_ancestor_of(Node *p_node) const;
	bool is_greater_than(Node *p_node) const;
	NodePath get_path() const;
	NodePath get_path_to(Node *p_node, bool p_use_unique_path = false) const;
	void add_to_group(const StringName &p_group, bool p_persistent = false);
	void remove_from_group(const StringName &p_group);
	bool is_in_group(const StringName &p_group) const;
	void move_child(Node *p_child_node, int32_t p_to_index);
	TypedArray<StringName> get_groups() const;
	void set_owner(Node *p_owner);
	Node *get_owner() const;
	int32_t get_index(bool p_include_internal = false) const;
	void print_tree();
	void print_tree_pretty();
	String get_tree_string();
	String get_tree_string_pretty();
	void set_scene_file_path(const String &p_scene_file_path);
	String get_scene_file_path() const;
	void propagate_notification(int32_t p_what);
	void propagate_call(const StringName &p_method, const Array &p_args = Array(), bool p_parent_first = false);
	void set_physics_process(bool p_enable);
	double get_physics_process_delta_time() const;
	bool is_physics_processing() const;
	double get_process_delta_time() const;
	void set_process(bool p_enable);
	void set_process_priority(int32_t p_priority);
	int32_t get_process_priority() const;
	void set_physics_process_priority(int32_t p_priority);
	int32_t get_physics_process_priority() const;
	bool is_processing() const;
	void set_process_input(bool p_enable);
	bool is_processing_input() const;
	void set_process_shortcut_input(bool p_enable);
	bool is_processing_shortcut_input() const;
	void set_process_unhandled_input(bool p_enable);
	bool is_processing_unhandled_input() const;
	void set_process_unhandled_key_input(bool p_enable);
	bool is_processing_unhandled_key_input() const;
	void set_process_mode(Node::ProcessMode p_mode);
	Node::ProcessMode get_process_mode() const;
	bool can_process() const;
	// A switch apart from set_process(), with its own NOTIFICATION_INTERNAL_PROCESS, so a class
	// can do its own frame work whether or not _process is switched on for the same node.
	void set_process_internal(bool p_enable);
	bool is_processing_internal() const;
	void set_physics_process_internal(bool p_enable);
	bool is_physics_processing_internal() const;
	void set_physics_interpolation_mode(Node::PhysicsInterpolationMode p_mode);
	Node::PhysicsInterpolationMode get_physics_interpolation_mode() const;
	bool is_physics_interpolated() const;
	bool is_physics_interpolated_and_enabled() const;
	void reset_physics_interpolation();
	void set_auto_translate_mode(Node::AutoTranslateMode p_mode);
	Node::AutoTranslateMode get_auto_translate_mode() const;
	bool can_auto_translate() const;
	Window *get_window() const;
	SceneTree *get_tree() const;
	Ref<Tween> create_tween();
	Node *duplicate(int32_t p_flags = 15) const;
	void replace_by(Node *p_node, bool p_keep_groups = false);
	Viewport *get_viewport() const;
	void queue_free();
	void request_ready();
	bool is_node_ready() const;
	void set_editor_description(const String &p_editor_description);
	String get_editor_description() const;
	void set_unique_name_in_owner(bool p_enable);
	bool is_unique_name_in_owner() const;
	String atr(const String &p_message, const StringName &p_context = StringName()) const;
	void update_configuration_warnings();

	// An override must repeat the signature exactly. Marking it override lets the compiler catch a
	// slip such as float for double, which would otherwise declare a new method that the engine
	// does not call.
	virtual void _process(double p_delta);
	virtual void _physics_process(double p_delta);
	virtual void _enter_tree();
	virtual void _exit_tree();
	virtual void _ready();
	virtual PackedStringArray _get_configuration_warnings() const;
	virtual void _input(const Ref<InputEvent> &p_event);
	virtual void _shortcut_input(const Ref<InputEvent> &p_event);
	virtual void _unhandled_input(const Ref<InputEvent> &p_event);
	virtual void _unhandled_key_input(const Ref<InputEvent> &p_event);

protected:
	static void _bind_methods();
	// Not virtual: a _notification in a derived class, such as the one in Node3D, hides this one
	// instead of overriding it.
	void _notification(int p_what);

	// The type of &T::_process names the class that declares the method. If Player overrides it
	// over Node3D, the types are void (Player::*)(double) and void (Node::*)(double), so it is
	// noted. If Enemy derives from Player without an override, both name Player and nothing is
	// noted for Enemy. A class that overloads one of these names does not compile, since the
	// address would be ambiguous.
	template <typename T, typename B>
	static void register_virtuals() {
		Object::register_virtuals<T, B>();
		// Six of the ten virtuals are listed. The tree callbacks _enter_tree, _exit_tree and
		// _ready, and _get_configuration_warnings, are not, so overriding those records nothing. A
		// new virtual that needs switching on must be added here, with its text equal to the
		// method's name.
		note_virtual<T, decltype(&B::_process), decltype(&T::_process)>("_process");
		note_virtual<T, decltype(&B::_physics_process), decltype(&T::_physics_process)>("_physics_process");
		note_virtual<T, decltype(&B::_input), decltype(&T::_input)>("_input");
		note_virtual<T, decltype(&B::_shortcut_input), decltype(&T::_shortcut_input)>("_shortcut_input");
		note_virtual<T, decltype(&B::_unhandled_input), decltype(&T::_unhandled_input)>("_unhandled_input");
		note_virtual<T, decltype(&B::_unhandled_key_input), decltype(&T::_unhandled_key_input)>("_unhandled_key_input");
	}

private:
	friend struct engine::TreeAccess;
	// Has no initial value here, so the constructor must set it before anything reads it. As only
	// the pointer is part of the class, NodeData can grow without changing the layout of Node or
	// of the classes built on it.
	engine::NodeData *data;

	/// A class that overrides a virtual of its base gets the calls switched on when a node of it becomes ready.
	template <typename T, typename Inherited, typename Own>
	static void note_virtual(const char *p_method) {
		// Decided while compiling, so a virtual that is merely inherited leaves no call behind.
		if constexpr (!std::is_same_v<Inherited, Own>) {
			// Filed under the name of T, the class that overrides, and not under that of its base,
			// whose other descendants must not be affected.
			note_override(T::get_class_static(), p_method);
		}
	}
	static void note_override(const StringName &p_class, const char *p_method);
};

} // namespace godot

// Lets the enum travel through a Variant as an argument or result of a bound method. It has to
// follow the class, because the enum is nested in it.
VARIANT_ENUM_CAST(Node::ProcessMode);
VARIANT_ENUM_CAST(Node::PhysicsInterpolationMode);
VARIANT_ENUM_CAST(Node::DuplicateFlags);
VARIANT_ENUM_CAST(Node::InternalMode);
VARIANT_ENUM_CAST(Node::AutoTranslateMode);
