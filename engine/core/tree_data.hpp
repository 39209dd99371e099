// What nodes and scene trees keep, and how the engine's own classes reach it.
//
// A frame must cost nothing for a node that has nothing to do, so the tree keeps a list of the nodes that process, in
// the order in which they run. User code runs in the middle of every walk over nodes and may free, move or add any of
// them; a walk therefore keeps ids or counted positions, and asks whether a node is still there before touching it.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>

#include <unordered_map>
#include <vector>

namespace engine {

using namespace godot;

struct NodeNameHash {
	size_t operator()(const StringName &p_name) const { return p_name.hash(); }
};

/// Nodes that a name or a kind of input ties together. Members are sorted by their place in the tree when asked for.
struct Group {
	std::vector<Node *> nodes;
	bool sorted = true;

	void add(Node *p_node);
	void remove(Node *p_node);
	const std::vector<Node *> &in_tree_order();
	std::vector<uint64_t> ids_in_tree_order();
};

enum class InputStage { INPUT, SHORTCUT, UNHANDLED, UNHANDLED_KEY, COUNT };
enum class Frame { IDLE, PHYSICS, COUNT };

/// The nodes that run in one kind of frame, by priority and then by place in the tree.
struct ProcessList {
	std::vector<Node *> nodes;
	/// Nodes from here on came after the last sort; they run from the next frame on.
	size_t sorted_count = 0;
	bool order_changed = false;
	/// Some entries are empty or hold nodes that no longer process.
	bool has_stale = false;
};

struct NodeData {
	struct Membership {
		StringName name;
		bool persistent;
	};

	StringName name;
	Node *parent = nullptr;
	Node *owner = nullptr;
	SceneTree *tree = nullptr;
	Viewport *viewport = nullptr;
	/// The nearest node upwards, this one included, that doesn't inherit its process mode.
	Node *mode_owner = nullptr;
	int depth = -1;

	/// Internal children at the front, then the ordinary ones, then internal ones at the back.
	std::vector<Node *> children;
	int front_count = 0;
	int back_count = 0;
	/// Made once there are many children; a short list is searched faster as it is.
	std::unordered_map<StringName, Node *, NodeNameHash> children_by_name;
	Node::InternalMode internal_mode = Node::INTERNAL_MODE_DISABLED;
	/// Position in the parent's list, right while the parent's `indices_valid` is set.
	int index = -1;
	bool indices_valid = true;

	std::vector<Node *> owned;
	std::unordered_map<StringName, Node *, NodeNameHash> unique_names;
	std::vector<Membership> groups;
	String scene_file_path;
	String editor_description;

	Node::ProcessMode process_mode = Node::PROCESS_MODE_INHERIT;
	Node::PhysicsInterpolationMode interpolation_mode = Node::PHYSICS_INTERPOLATION_MODE_INHERIT;
	Node::AutoTranslateMode translate_mode = Node::AUTO_TRANSLATE_MODE_INHERIT;
	/// By Frame: switched on, switched on for the engine's own work, priority, and the place in the tree's list or -1.
	bool processes[2] = {};
	bool processes_internally[2] = {};
	int priority[2] = {};
	int slot[2] = {-1, -1};
	bool takes_input[(int)InputStage::COUNT] = {};

	/// Above 0 while the list of children is being walked by the engine itself.
	int blocked = 0;
	bool ready_first = true;
	bool ready_notified = false;
	/// How many of those who hear of the node's exit have been told.
	int told_of_exit = 0;
	bool unique_name_in_owner = false;
	bool move_noted = false;
};

/// A call that is made once at the end of the frame, however often it was asked for.
struct GroupCall {
	StringName group;
	StringName method;
	Array arguments;
};

struct TreeData {
	Window *root = nullptr;
	Node *current_scene = nullptr;
	Node *edited_scene_root = nullptr;
	uint64_t previous_scene = 0;
	uint64_t coming_scene = 0;

	std::unordered_map<StringName, Group, NodeNameHash> groups;
	Group input_nodes[(int)InputStage::COUNT];
	ProcessList processing[2];
	std::vector<Ref<SceneTreeTimer>> timers;
	std::vector<Ref<Tween>> tweens;
	std::vector<uint64_t> delete_queue;
	std::vector<uint64_t> moved_nodes;
	std::vector<GroupCall> unique_group_calls;

	double delta[2] = {};
	int64_t frame = 0;
	int node_count = 0;
	int exit_code = 0;
	bool quitting = false;
	bool paused = false;
	bool auto_accept_quit = true;
	bool physics_interpolation = false;
	bool debug_collisions = false;
	bool debug_navigation = false;
};

/// The engine's own way into nodes and trees.
struct TreeAccess {
	static NodeData &of(const Node *p_node) { return *p_node->data; }
	static TreeData &of(const SceneTree *p_tree) { return *p_tree->data; }

	// Nodes.
	static void set_tree(Node *p_node, SceneTree *p_tree);
	static void after_exit_tree(Node *p_node);
	static bool enabled(const Node *p_node);
	static bool can_process(const Node *p_node, bool p_paused);
	static void propagate_pause(Node *p_node, bool p_paused);
	static void set_processing(Node *p_node, Frame p_frame, bool p_internal, bool p_on);
	static void set_priority(Node *p_node, Frame p_frame, int p_priority);
	static void set_takes_input(Node *p_node, InputStage p_stage, bool p_on);
	static void clean_up_owner(Node *p_node);
	static void take_owner(Node *p_node, Node *p_owner);
	static void take_unique_name(Node *p_node);
	static void release_unique_name(Node *p_node);
	/// Removes a child even while the list of children is being walked, as when it is freed.
	static void detach(Node *p_parent, Node *p_child);
	static bool runs_before(const Node *p_a, const Node *p_b, Frame p_frame);
	/// Tells the node at the next fitting moment that its place in the world has changed.
	static void note_moved(Node *p_node);

	// Tweens.
	static int default_transition(const Tween *p_tween) { return p_tween->default_transition; }
	static int default_ease(const Tween *p_tween) { return p_tween->default_ease; }
	/// A tween that runs inside another is no longer run by the tree.
	static void take_from_tree(Tween *p_tween);

	// Trees.
	static SceneTree *current_tree();
	static void initialize(SceneTree *p_tree);
	static void finalize(SceneTree *p_tree);
	static void idle_frame(SceneTree *p_tree, double p_delta);
	static void physics_frame(SceneTree *p_tree, double p_delta);
	static void run_nodes(SceneTree *p_tree, Frame p_frame);
	static void run_timers(SceneTree *p_tree, Frame p_frame, double p_delta);
	static void run_tweens(SceneTree *p_tree, Frame p_frame, double p_delta);
	static void tell_moved_nodes(SceneTree *p_tree);
	static void free_queued(SceneTree *p_tree);
	static void make_unique_group_calls(SceneTree *p_tree);
	static void change_scene(SceneTree *p_tree);
};

/// The signals and methods that the tree calls by name.
struct TreeNames {
	StringName up = "..";
	StringName here = ".";
	StringName own_enter_tree = "_enter_tree";
	StringName own_exit_tree = "_exit_tree";
	StringName own_ready = "_ready";
	StringName ready = "ready";
	StringName renamed = "renamed";
	StringName tree_entered = "tree_entered";
	StringName tree_exiting = "tree_exiting";
	StringName tree_exited = "tree_exited";
	StringName child_entered_tree = "child_entered_tree";
	StringName child_exiting_tree = "child_exiting_tree";
	StringName child_order_changed = "child_order_changed";
	StringName replacing_by = "replacing_by";
	StringName node_added = "node_added";
	StringName node_removed = "node_removed";
	StringName node_renamed = "node_renamed";
	StringName tree_changed = "tree_changed";
	StringName script = "script";
};

const TreeNames &tree_names();

/// Watches an object over a call that may free it.
class Watched {
	uint64_t id;

public:
	explicit Watched(const Object *p_object) : id(p_object->get_instance_id()) {}
	bool still_here() const { return ObjectDB::get_instance(id) != nullptr; }
};

/// Walks over the children that a node has now; each is handed out only if it is still one when its turn comes.
class ChildWalk {
	uint64_t parent;
	size_t first;
	size_t count;
	size_t left;
	bool backwards;

public:
	explicit ChildWalk(const Node *p_parent, bool p_backwards = false);
	~ChildWalk();
	Node *next();
};

// Children and their names.

int index_of(const Node *p_child);
Node *child_named(const Node *p_parent, const StringName &p_name);
/// Keeps the parent's table of names, which stands beside its list of children.
void list_child(NodeData &p_parent, Node *p_child);
void unlist_child(NodeData &p_parent, Node *p_child);
/// Changes the child's name when a sibling has it already: "Door2" where people read it, "@Node@7" elsewhere.
void give_name_among_siblings(Node *p_parent, Node *p_child, bool p_readable);
void tell_child_order_changed(Node *p_parent);
/// Tells a node and those that inherit its process mode who decides now. Changes are notifications, or 0 for none.
void pass_on_mode_owner(Node *p_node, Node *p_owner, int p_pause_change, int p_enabled_change);
/// After a node has moved among its siblings.
void order_may_have_changed(SceneTree *p_tree);
void groups_may_be_unsorted(Node *p_node);

/// The path of a node in the tree, else its name or class.
String described(const Node *p_node);
Node *copy_of(const Node *p_node, int32_t p_flags);

/// Runs the script's method of that name in place of a C++ virtual. False when no script has it.
template <typename... P>
bool run_in_script(const Node *p_node, const StringName &p_method, const P &...p_args) {
	const Variant values[sizeof...(P) + 1] = {Variant(p_args)..., Variant()};
	Variant result;
	return godot::internal::call_script_method(p_node, p_method, values, (int)sizeof...(P), result);
}

/// As notification, and tells whether the node is still there afterwards.
bool tell(Node *p_node, int p_what, bool p_reversed = false);

} // namespace engine
