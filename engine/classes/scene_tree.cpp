// The scene tree: runs nodes, timers and tweens frame by frame, frees what was queued, and changes scenes.
//
// Every list here is walked by position while user code adds to it and empties places in it. What is added during a
// walk waits for the next frame; emptied places are closed when the walk is over.
#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/message_queue.hpp"
#include "core/object_access.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Drives one tree frame by frame over a shared TreeData. Most SceneTree methods only note a wish
// there, such as a timer, a tween, an object to free or a scene to come; idle_frame() and
// physics_frame() then carry these out in a fixed order around running the nodes. Objects that may
// die while they wait are kept as instance ids and looked up just before use. The constructor
// makes the root, initialize() puts it into the tree, and finalize() takes everything apart.
ENGINE_CLASS(SceneTree)

namespace engine {

// Holds the tree that was constructed last, or null. It is a reference so that the constructor and
// destructor can set it.
static SceneTree *&latest_tree() {
	static SceneTree *tree = nullptr;
	return tree;
}

SceneTree *TreeAccess::current_tree() { return latest_tree(); }

// The root exists since the constructor but belongs to the tree only from here on.
void TreeAccess::initialize(SceneTree *p_tree) { set_tree(of(p_tree).root, p_tree); }

void TreeAccess::finalize(SceneTree *p_tree) {
	TreeData &tree = of(p_tree);
	// What is already queued goes first, while its nodes can still find their tree.
	free_queued(p_tree);
	if (tree.root) {
		// The root leaves the tree before it is deleted, so nodes get to react to leaving while
		// they are whole.
		set_tree(tree.root, nullptr);
		after_exit_tree(tree.root);
		memdelete(tree.root);
		// The destructor calls finalize() too; a null root makes a second run skip this part.
		// set_pause() checks for it as well.
		tree.root = nullptr;
	}
	// Code that ran while the nodes left may have queued more objects.
	free_queued(p_tree);
	for (const Ref<Tween> &tween : tree.tweens) {
		// A tween can be held by others too, so it is cleared and not just dropped from the list.
		// Emptied places are null.
		if (tween.is_valid()) {
			tween->clear();
		}
	}
	tree.timers.clear();
	tree.tweens.clear();
}

void TreeAccess::idle_frame(SceneTree *p_tree, double p_delta) {
	static const StringName process_frame("process_frame");
	TreeData &tree = of(p_tree);
	// Set before the signal, so that whoever listens already sees this frame's step.
	tree.delta[(int)Frame::IDLE] = p_delta;
	p_tree->emit_signal(process_frame);
	// Deferred calls may move nodes, so they run before the moves are told. The same pair follows
	// after the nodes have run.
	flush_deferred_calls();
	tell_moved_nodes(p_tree);

	run_nodes(p_tree, Frame::IDLE);
	make_unique_group_calls(p_tree);
	flush_deferred_calls();
	tell_moved_nodes(p_tree);
	free_queued(p_tree);
	// Comes after the nodes have run, so a new scene gets its first process call in the next
	// frame. It also comes after the freeing: a coming scene that was itself queued is found to be
	// gone.
	change_scene(p_tree);

	run_timers(p_tree, Frame::IDLE, p_delta);
	run_tweens(p_tree, Frame::IDLE, p_delta);
	// Timers and tweens may have moved or queued things again, and these shouldn't wait for
	// another frame.
	tell_moved_nodes(p_tree);
	free_queued(p_tree);
}

void TreeAccess::physics_frame(SceneTree *p_tree, double p_delta) {
	static const StringName physics_frame("physics_frame");
	TreeData &tree = of(p_tree);
	// Counted first, so that get_frame() gives this step's number to everything that runs in it. A
	// coming scene isn't handled here; it waits for an idle frame.
	tree.frame++;
	tree.delta[(int)Frame::PHYSICS] = p_delta;
	tell_moved_nodes(p_tree);
	p_tree->emit_signal(physics_frame);

	run_nodes(p_tree, Frame::PHYSICS);
	make_unique_group_calls(p_tree);
	flush_deferred_calls();

	run_timers(p_tree, Frame::PHYSICS, p_delta);
	run_tweens(p_tree, Frame::PHYSICS, p_delta);
	tell_moved_nodes(p_tree);
	free_queued(p_tree);
}

/// Closes emptied places, takes out nodes that no longer run, and puts new ones where they belong.
static void bring_up_to_date(ProcessList &p_list, Frame p_frame) {
	const int frame = (int)p_frame;
	std::vector<Node *> &nodes = p_list.nodes;
	// With nothing emptied, added or reordered the list is used as it is, which spares most of the
	// work in a quiet frame.
	if (!p_list.has_stale && !p_list.order_changed && p_list.sorted_count == nodes.size()) {
		return;
	}
	if (p_list.has_stale) {
		// Closing the gaps keeps the order, so the sorted front stays sorted and only its length
		// changes: A, null, B, C with 3 sorted becomes A, B, C with 2 sorted, and C is still to be
		// placed.
		size_t kept = 0, kept_sorted = 0;
		for (size_t i = 0; i < nodes.size(); i++) {
			NodeData *node = nodes[i] ? &TreeAccess::of(nodes[i]) : nullptr;
			// A node that asks for neither kind of call any more gives up its slot, and the local
			// null keeps it from being copied on.
			if (node && !node->processes[frame] && !node->processes_internally[frame]) {
				node->slot[frame] = -1;
				node = nullptr;
			}
			if (node) {
				nodes[kept++] = nodes[i];
				kept_sorted += i < p_list.sorted_count;
			}
		}
		nodes.resize(kept);
		p_list.sorted_count = kept_sorted;
		p_list.has_stale = false;
	}
	const auto before = [&](const Node *a, const Node *b) { return TreeAccess::runs_before(a, b, p_frame); };
	// Comparing needs real nodes, so has_stale must be set whenever a place is emptied; the part
	// above has then removed the nulls.
	if (p_list.order_changed) {
		std::sort(nodes.begin(), nodes.end(), before);
	} else {
		// Places before i are sorted at each step. For A, B, D and a new C, the search finds D's
		// place and the rotation moves C in front of it. This is cheaper than sorting everything
		// for a few new nodes.
		for (size_t i = p_list.sorted_count; i < nodes.size(); i++) {
			const auto place = std::upper_bound(nodes.begin(), nodes.begin() + i, nodes[i], before);
			std::rotate(place, nodes.begin() + i, nodes.begin() + i + 1);
		}
	}
	p_list.order_changed = false;
	p_list.sorted_count = nodes.size();
	for (size_t i = 0; i < nodes.size(); i++) {
		// Positions have shifted, so each node learns its own again.
		TreeAccess::of(nodes[i]).slot[frame] = (int)i;
	}
}

void TreeAccess::run_nodes(SceneTree *p_tree, Frame p_frame) {
	const int frame = (int)p_frame;
	const bool idle = p_frame == Frame::IDLE;
	const int internal = idle ? Node::NOTIFICATION_INTERNAL_PROCESS : Node::NOTIFICATION_INTERNAL_PHYSICS_PROCESS;
	const int own = idle ? Node::NOTIFICATION_PROCESS : Node::NOTIFICATION_PHYSICS_PROCESS;
	TreeData &tree = of(p_tree);
	// Nodes that deferred calls add now still make it into this frame's list.
	flush_deferred_calls();
	bring_up_to_date(tree.processing[frame], p_frame);

	// A node that leaves the tree empties its place, so whoever stands here is in the tree.
	const std::vector<Node *> &nodes = tree.processing[frame].nodes;
	// The count is fixed before any user code runs. Places are read by index each time, because
	// adding nodes may move the vector's storage.
	const size_t count = nodes.size();
	for (size_t i = 0; i < count; i++) {
		Node *node = nodes[i];
		if (!node || !can_process(node, tree.paused)) {
			continue;
		}
		if (of(node).processes_internally[frame]) {
			node->notification(internal);
		}
		// The internal call may have taken the node out of the tree or freed it. Its place is then
		// empty, and the place is checked before the node is touched.
		if (nodes[i] == node && of(node).processes[frame]) {
			node->notification(own);
		}
	}
	flush_deferred_calls();
}

void TreeAccess::run_timers(SceneTree *p_tree, Frame p_frame, double p_delta) {
	static const StringName timeout("timeout");
	TreeData &tree = of(p_tree);
	// The step without time scale, for timers that ignore it.
	const double real_delta = p_frame == Frame::IDLE ? state().process_step : 1.0 / state().physics_ticks_per_second;
	const size_t count = tree.timers.size();
	bool any_ended = false;
	for (size_t i = 0; i < count; i++) {
		// Places emptied by a walk are closed at its end, so no entry is null here.
		SceneTreeTimer *timer = tree.timers[i].ptr();
		const bool waits = tree.paused && !timer->process_always;
		// Each timer counts in one kind of frame only; the other kind passes over it.
		if (waits || timer->process_in_physics != (p_frame == Frame::PHYSICS)) {
			continue;
		}
		// With 0.5 s left and steps of 0.25 it ends in the second walk. A timer of 0 s ends in the
		// first walk of its kind.
		timer->time_left -= timer->ignore_time_scale ? real_delta : p_delta;
		if (timer->time_left <= 0.0) {
			// Keeps the timer alive through the signal. Handlers may add timers and move the
			// list's storage, so the place is reached by index again afterwards.
			const Ref<SceneTreeTimer> ended = tree.timers[i];
			ended->emit_signal(timeout);
			tree.timers[i].unref();
			any_ended = true;
		}
	}
	if (any_ended) {
		std::erase_if(tree.timers, [](const Ref<SceneTreeTimer> &p_timer) { return p_timer.is_null(); });
	}
}

void TreeAccess::run_tweens(SceneTree *p_tree, Frame p_frame, double p_delta) {
	TreeData &tree = of(p_tree);
	const double real_delta = p_frame == Frame::IDLE ? state().process_step : 1.0 / state().physics_ticks_per_second;
	const Tween::TweenProcessMode mode =
			p_frame == Frame::IDLE ? Tween::TWEEN_PROCESS_IDLE : Tween::TWEEN_PROCESS_PHYSICS;
	const size_t count = tree.tweens.size();
	bool any_ended = false;
	for (size_t i = 0; i < count; i++) {
		// Unlike timers, tweens can be taken out at any time by take_from_tree(), so a place may
		// be empty already; it is noted for closing.
		if (tree.tweens[i].is_null()) {
			any_ended = true;
			continue;
		}
		if (tree.tweens[i]->process_mode != mode || !tree.tweens[i]->can_process(tree.paused)) {
			continue;
		}
		// A step runs user code that may take this very tween out of the list; the extra reference
		// keeps it alive until the step returns.
		const Ref<Tween> tween = tree.tweens[i];
		// A false result means that the tween is over.
		if (!tween->step(tween->ignore_time_scale ? real_delta : p_delta)) {
			tween->clear();
			tree.tweens[i].unref();
			any_ended = true;
		}
	}
	if (any_ended) {
		std::erase_if(tree.tweens, [](const Ref<Tween> &p_tween) { return p_tween.is_null(); });
	}
}

void TreeAccess::take_from_tree(Tween *p_tween) {
	if (!current_tree()) {
		return;
	}
	for (Ref<Tween> &listed : of(current_tree()).tweens) {
		if (listed.ptr() == p_tween) {
			// Only empties the place: this may be called during the walk in run_tweens(), where
			// erasing would shift the entries. That walk closes the gap.
			listed.unref();
		}
	}
}

void TreeAccess::note_moved(Node *p_node) {
	NodeData &node = of(p_node);
	// The flag puts a node on the list once, however often it moves before it is told. Nodes
	// outside a tree aren't noted.
	if (node.tree && !node.move_noted) {
		node.move_noted = true;
		of(node.tree).moved_nodes.push_back(p_node->get_instance_id());
	}
}

void TreeAccess::tell_moved_nodes(SceneTree *p_tree) {
	// Node3D and CanvasItem use the same number for this notification, so one list serves both.
	constexpr int TRANSFORM_CHANGED = 2000;
	std::vector<uint64_t> &moved = of(p_tree).moved_nodes;
	// The size is read anew each time: a node that is told may move others, and these are told in
	// the same walk.
	for (size_t i = 0; i < moved.size(); i++) {
		Node *node = static_cast<Node *>(ObjectDB::get_instance(moved[i]));
		if (node && of(node).move_noted) {
			// Cleared before the call, so that a node that moves again while being told is listed
			// again.
			of(node).move_noted = false;
			node->notification(TRANSFORM_CHANGED);
		}
	}
	moved.clear();
}

void TreeAccess::free_queued(SceneTree *p_tree) {
	std::vector<uint64_t> &queue = of(p_tree).delete_queue;
	// Deleting an object may queue others, and they are freed in the same loop. A child that went
	// with its parent, or an object queued twice, is simply not found any more.
	for (size_t i = 0; i < queue.size(); i++) {
		if (Object *object = ObjectDB::get_instance(queue[i])) {
			memdelete(object);
		}
	}
	queue.clear();
}

void TreeAccess::make_unique_group_calls(SceneTree *p_tree) {
	std::vector<GroupCall> calls;
	// Swapped out first, so that calls asked for while these run go to a fresh list and wait for
	// the next round.
	calls.swap(of(p_tree).unique_group_calls);
	for (const GroupCall &call : calls) {
		// Members are looked up now and not when the call was asked for, so nodes that joined the
		// group since are called too.
		for (const uint64_t id : of(p_tree).groups[call.group].ids_in_tree_order()) {
			Object *node = ObjectDB::get_instance(id);
			if (node && node->has_method(call.method)) {
				node->callv(call.method, call.arguments);
			}
		}
	}
}

void TreeAccess::change_scene(SceneTree *p_tree) {
	TreeData &tree = of(p_tree);
	// 0 stands for no scene waiting.
	if (!tree.coming_scene) {
		return;
	}
	Node *coming = static_cast<Node *>(ObjectDB::get_instance(tree.coming_scene));
	Object *previous = ObjectDB::get_instance(tree.previous_scene);
	// Reset before anything is deleted, so that a change asked for by the old scene while it dies
	// isn't overwritten.
	tree.coming_scene = tree.previous_scene = 0;
	// The old scene is gone before the new one enters, so the two are never in the tree together.
	if (previous) {
		memdelete(previous);
	}
	// The new scene may have been freed while it waited. There is no signal then.
	if (!coming) {
		return;
	}
	// Set before the node enters, so that its own code already finds itself as the current scene.
	tree.current_scene = coming;
	tree.root->add_child(coming);
	p_tree->emit_signal("scene_changed");
}

} // namespace engine

namespace godot {

using engine::TreeAccess;

SceneTree::SceneTree() : data(new engine::TreeData) {
	// Comes first, so that current_tree() has an answer while the root is set up.
	engine::latest_tree() = this;
	data->root = memnew(Window);
	data->root->set_world_2d(memnew(World2D));
	data->root->set_world_3d(memnew(World3D));
	data->root->set_physics_object_picking(true);
	// Nodes inherit their process mode by default, and the root has nobody to inherit from, so it
	// needs a definite one.
	data->root->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
	data->root->set_name("root");
	// These settings are read once, so they must be loaded before a tree is made.
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	data->root->set_title(settings->get_setting("application/config/name"));
	data->root->set_size(Vector2i(settings->get_setting("display/window/size/viewport_width"),
			settings->get_setting("display/window/size/viewport_height")));
	data->physics_interpolation = settings->get_setting("physics/common/physics_interpolation");
	RenderingServer::get_singleton()->set_default_clear_color(
			settings->get_setting("rendering/environment/defaults/default_clear_color"));
}

SceneTree::~SceneTree() {
	// Runs while this tree can still be the current one, since things that are taken apart may ask
	// for it.
	TreeAccess::finalize(this);
	// A tree that was made later stays the current one.
	if (engine::latest_tree() == this) {
		engine::latest_tree() = nullptr;
	}
	delete data;
}

Window *SceneTree::get_root() const { return data->root; }

int32_t SceneTree::get_node_count() const { return data->node_count; }

int64_t SceneTree::get_frame() const { return data->frame; }

void SceneTree::quit(int32_t p_exit_code) {
	data->exit_code = p_exit_code;
	// Only noted here; the frame that is running goes on to its end.
	data->quitting = true;
}

void SceneTree::set_pause(bool p_enable) {
	// Without a change nobody is notified.
	if (data->paused == p_enable) {
		return;
	}
	// Set before the nodes are told, so that their handlers see the new state.
	data->paused = p_enable;
	if (data->root) {
		TreeAccess::propagate_pause(data->root, p_enable);
	}
}

bool SceneTree::is_paused() const { return data->paused; }

Ref<SceneTreeTimer> SceneTree::create_timer(
		double p_time_sec, bool p_process_always, bool p_process_in_physics, bool p_ignore_time_scale) {
	Ref<SceneTreeTimer> timer;
	timer.instantiate();
	timer->time_left = p_time_sec;
	timer->process_always = p_process_always;
	timer->process_in_physics = p_process_in_physics;
	timer->ignore_time_scale = p_ignore_time_scale;
	// A timer made by a node's process call already counts down in this frame, since the timers
	// run after the nodes. One made during the timer walk starts with the next.
	data->timers.push_back(timer);
	return timer;
}

Ref<Tween> SceneTree::create_tween() {
	Ref<Tween> tween;
	tween.instantiate();
	tween->valid = true;
	data->tweens.push_back(tween);
	return tween;
}

TypedArray<Tween> SceneTree::get_processed_tweens() {
	TypedArray<Tween> running;
	for (const Ref<Tween> &tween : data->tweens) {
		// Tweens taken out since the last walk have left empty places.
		if (tween.is_valid()) {
			running.push_back(tween);
		}
	}
	return running;
}

void SceneTree::queue_delete(Object *p_obj) {
	ERR_FAIL_NULL(p_obj);
	if (!engine::ObjectAccess::may_be_freed(p_obj)) {
		return;
	}
	engine::ObjectAccess::set_queued_for_deletion(p_obj);
	// The object lives on until the queue is emptied later in the frame, so the caller may still
	// use it. The id is kept because something else may free it before then.
	data->delete_queue.push_back(p_obj->get_instance_id());
}

// Groups.

bool SceneTree::has_group(const StringName &p_name) const { return data->groups.count(p_name) > 0; }

TypedArray<Node> SceneTree::get_nodes_in_group(const StringName &p_group) {
	TypedArray<Node> members;
	const auto group = data->groups.find(p_group);
	if (group == data->groups.end()) {
		return members;
	}
	// Sized once up front and then filled by position. A group that nobody knows gives an empty
	// array.
	members.resize(group->second.nodes.size());
	int64_t place = 0;
	for (Node *node : group->second.in_tree_order()) {
		members[place++] = node;
	}
	return members;
}

Node *SceneTree::get_first_node_in_group(const StringName &p_group) {
	const auto group = data->groups.find(p_group);
	// The size is checked first, as there is no front of an empty list.
	return group == data->groups.end() || group->second.nodes.empty() ? nullptr : group->second.in_tree_order().front();
}

int32_t SceneTree::get_node_count_in_group(const StringName &p_group) const {
	const auto group = data->groups.find(p_group);
	return group == data->groups.end() ? 0 : (int32_t)group->second.nodes.size();
}

/// Hands each member that is still there to the function, in the order that the flags ask for.
template <typename F>
static void each_member(SceneTree *p_tree, int64_t p_flags, const StringName &p_group, F &&p_call) {
	auto &groups = TreeAccess::of(p_tree).groups;
	const auto group = groups.find(p_group);
	if (group == groups.end()) {
		return;
	}
	// A list of ids of its own, so that the calls may add and remove members or free nodes. Each
	// id is looked up just before its turn, and who has left the tree by then is passed over.
	std::vector<uint64_t> ids = group->second.ids_in_tree_order();
	if (p_flags & SceneTree::GROUP_CALL_REVERSE) {
		std::reverse(ids.begin(), ids.end());
	}
	for (const uint64_t id : ids) {
		Node *node = static_cast<Node *>(ObjectDB::get_instance(id));
		if (node && node->is_inside_tree()) {
			p_call(node);
		}
	}
}

void SceneTree::call_group_with(
		int64_t p_flags, const StringName &p_group, const StringName &p_method, const Variant *p_values, int p_count) {
	Array arguments;
	for (int i = 0; i < p_count; i++) {
		arguments.push_back(p_values[i]);
	}
	// Unique counts only together with deferred. Such calls wait for make_unique_group_calls() in
	// the next frame step that runs it.
	if ((p_flags & GROUP_CALL_UNIQUE) && (p_flags & GROUP_CALL_DEFERRED)) {
		// Group and method make a call the same, not its arguments: asking with 1 and then with 2
		// leaves one call with 1.
		const bool asked = std::any_of(data->unique_group_calls.begin(), data->unique_group_calls.end(),
				[&](const engine::GroupCall &p_call) { return p_call.group == p_group && p_call.method == p_method; });
		if (!asked) {
			data->unique_group_calls.push_back({p_group, p_method, arguments});
		}
		return;
	}
	each_member(this, p_flags, p_group, [&](Node *p_node) {
		// Members without the method are passed over without an error.
		if (!p_node->has_method(p_method)) {
			return;
		}
		if (p_flags & GROUP_CALL_DEFERRED) {
			Callable(p_node, p_method).bindv(arguments).call_deferred();
		} else {
			p_node->callv(p_method, arguments);
		}
	});
}

void SceneTree::notify_group_flags(uint32_t p_call_flags, const StringName &p_group, int32_t p_notification) {
	// There is no check as for methods, since any object takes a notification.
	each_member(this, p_call_flags, p_group, [&](Node *p_node) {
		if (p_call_flags & GROUP_CALL_DEFERRED) {
			p_node->call_deferred("notification", p_notification);
		} else {
			p_node->notification(p_notification);
		}
	});
}

void SceneTree::notify_group(const StringName &p_group, int32_t p_notification) {
	notify_group_flags(GROUP_CALL_DEFAULT, p_group, p_notification);
}

void SceneTree::set_group_flags(
		uint32_t p_call_flags, const StringName &p_group, const String &p_property, const Variant &p_value) {
	each_member(this, p_call_flags, p_group, [&](Node *p_node) {
		if (p_call_flags & GROUP_CALL_DEFERRED) {
			p_node->set_deferred(p_property, p_value);
		} else {
			p_node->set(p_property, p_value);
		}
	});
}

void SceneTree::set_group(const StringName &p_group, const String &p_property, const Variant &p_value) {
	set_group_flags(GROUP_CALL_DEFAULT, p_group, p_property, p_value);
}

// Scenes.

void SceneTree::set_current_scene(Node *p_child_node) {
	// Only a direct child of the root, or null, can be the current scene. The one before is
	// neither removed nor freed.
	ERR_FAIL_COND(p_child_node && p_child_node->get_parent() != data->root);
	data->current_scene = p_child_node;
}

Node *SceneTree::get_current_scene() const { return data->current_scene; }

Error SceneTree::change_scene_to_file(const String &p_path) {
	const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load(p_path);
	// A file that holds some other kind of resource leaves the reference null as well and ends in
	// the same error.
	return scene.is_valid() ? change_scene_to_packed(scene) : ERR_CANT_OPEN;
}

Error SceneTree::change_scene_to_packed(const Ref<PackedScene> &p_packed_scene) {
	ERR_FAIL_COND_V_MSG(p_packed_scene.is_null(), ERR_INVALID_PARAMETER,
			"Can't change to a null scene. Use unload_current_scene() if you wish to unload it.");
	// Instantiated right away, so the caller hears of a failure while the running scene is still
	// untouched.
	Node *scene = p_packed_scene->instantiate();
	ERR_FAIL_NULL_V(scene, ERR_CANT_CREATE);
	return change_scene_to_node(scene);
}

/// The scene that runs leaves the tree at once; the new one comes in at the end of the frame.
Error SceneTree::change_scene_to_node(Node *p_node) {
	ERR_FAIL_NULL_V_MSG(p_node, ERR_INVALID_PARAMETER,
			"Can't change to a null node. Use unload_current_scene() if you wish to unload it.");
	ERR_FAIL_COND_V_MSG(
			p_node->is_inside_tree(), ERR_UNCONFIGURED, "The new scene node can't already be inside scene tree.");
	// A scene still waiting from an earlier change will never enter the tree, so it is freed here.
	if (Object *given_up = ObjectDB::get_instance(data->coming_scene)) {
		memdelete(given_up);
	}
	if (data->current_scene) {
		// Taken out but not yet freed, because the call may come from a script in this scene.
		// change_scene() frees it later.
		data->previous_scene = data->current_scene->get_instance_id();
		data->root->remove_child(data->current_scene);
	}
	data->coming_scene = p_node->get_instance_id();
	return OK;
}

Error SceneTree::reload_current_scene() {
	ERR_FAIL_NULL_V(data->current_scene, ERR_UNCONFIGURED);
	// The scene must come from a file; one built in code has no path to load again.
	return change_scene_to_file(data->current_scene->get_scene_file_path());
}

void SceneTree::unload_current_scene() {
	if (data->current_scene) {
		// Freed at once and not through the queue, so pointers into the scene are dead when this
		// returns.
		memdelete(data->current_scene);
	}
}

void SceneTree::set_edited_scene_root(Node *p_scene) { data->edited_scene_root = p_scene; }
Node *SceneTree::get_edited_scene_root() const { return data->edited_scene_root; }

// Plain values.

bool SceneTree::is_auto_accept_quit() const { return data->auto_accept_quit; }
void SceneTree::set_auto_accept_quit(bool p_enabled) { data->auto_accept_quit = p_enabled; }
void SceneTree::set_debug_collisions_hint(bool p_enable) { data->debug_collisions = p_enable; }
bool SceneTree::is_debugging_collisions_hint() const { return data->debug_collisions; }
void SceneTree::set_debug_navigation_hint(bool p_enable) { data->debug_navigation = p_enable; }
bool SceneTree::is_debugging_navigation_hint() const { return data->debug_navigation; }
void SceneTree::set_physics_interpolation_enabled(bool p_enabled) { data->physics_interpolation = p_enabled; }
bool SceneTree::is_physics_interpolation_enabled() const { return data->physics_interpolation; }

Variant SceneTree::bound_call_group(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error) {
	std::vector<Variant> values;
	// The first two arguments are the group and the method. The rest are copied side by side,
	// because they arrive as separate pointers.
	for (int i = 2; i < p_count; i++) {
		values.push_back(*p_args[i]);
	}
	call_group_with(GROUP_CALL_DEFAULT, *p_args[0], *p_args[1], values.data(), (int)values.size());
	return Variant();
}

Variant SceneTree::bound_call_group_flags(
		const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error) {
	std::vector<Variant> values;
	// The flags come first here, so the values start one place later.
	for (int i = 3; i < p_count; i++) {
		values.push_back(*p_args[i]);
	}
	call_group_with(*p_args[0], *p_args[1], *p_args[2], values.data(), (int)values.size());
	return Variant();
}

void SceneTree::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_root"), &SceneTree::get_root);
	ClassDB::bind_method(D_METHOD("has_group", "name"), &SceneTree::has_group);
	ClassDB::bind_method(D_METHOD("is_auto_accept_quit"), &SceneTree::is_auto_accept_quit);
	ClassDB::bind_method(D_METHOD("set_auto_accept_quit", "enabled"), &SceneTree::set_auto_accept_quit);
	ClassDB::bind_method(D_METHOD("set_debug_collisions_hint", "enable"), &SceneTree::set_debug_collisions_hint);
	ClassDB::bind_method(D_METHOD("is_debugging_collisions_hint"), &SceneTree::is_debugging_collisions_hint);
	ClassDB::bind_method(D_METHOD("set_debug_navigation_hint", "enable"), &SceneTree::set_debug_navigation_hint);
	ClassDB::bind_method(D_METHOD("is_debugging_navigation_hint"), &SceneTree::is_debugging_navigation_hint);
	ClassDB::bind_method(D_METHOD("set_edited_scene_root", "scene"), &SceneTree::set_edited_scene_root);
	ClassDB::bind_method(D_METHOD("get_edited_scene_root"), &SceneTree::get_edited_scene_root);
	ClassDB::bind_method(D_METHOD("set_pause", "enable"), &SceneTree::set_pause);
	ClassDB::bind_method(D_METHOD("is_paused"), &SceneTree::is_paused);
	// The defaults belong to the last three arguments. A timer runs on during a pause unless
	// process_always is set to false.
	ClassDB::bind_method(
			D_METHOD("create_timer", "time_sec", "process_always", "process_in_physics", "ignore_time_scale"),
			&SceneTree::create_timer, DEFVAL(true), DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("create_tween"), &SceneTree::create_tween);
	ClassDB::bind_method(D_METHOD("get_processed_tweens"), &SceneTree::get_processed_tweens);
	ClassDB::bind_method(D_METHOD("get_node_count"), &SceneTree::get_node_count);
	ClassDB::bind_method(D_METHOD("get_frame"), &SceneTree::get_frame);
	ClassDB::bind_method(D_METHOD("quit", "exit_code"), &SceneTree::quit, DEFVAL(0));
	ClassDB::bind_method(
			D_METHOD("set_physics_interpolation_enabled", "enabled"), &SceneTree::set_physics_interpolation_enabled);
	ClassDB::bind_method(D_METHOD("is_physics_interpolation_enabled"), &SceneTree::is_physics_interpolation_enabled);
	ClassDB::bind_method(D_METHOD("queue_delete", "obj"), &SceneTree::queue_delete);
	ClassDB::bind_method(
			D_METHOD("notify_group_flags", "call_flags", "group", "notification"), &SceneTree::notify_group_flags);
	ClassDB::bind_method(
			D_METHOD("set_group_flags", "call_flags", "group", "property", "value"), &SceneTree::set_group_flags);
	ClassDB::bind_method(D_METHOD("notify_group", "group", "notification"), &SceneTree::notify_group);
	ClassDB::bind_method(D_METHOD("set_group", "group", "property", "value"), &SceneTree::set_group);
	ClassDB::bind_method(D_METHOD("get_nodes_in_group", "group"), &SceneTree::get_nodes_in_group);
	ClassDB::bind_method(D_METHOD("get_first_node_in_group", "group"), &SceneTree::get_first_node_in_group);
	ClassDB::bind_method(D_METHOD("get_node_count_in_group", "group"), &SceneTree::get_node_count_in_group);
	ClassDB::bind_method(D_METHOD("set_current_scene", "child_node"), &SceneTree::set_current_scene);
	ClassDB::bind_method(D_METHOD("get_current_scene"), &SceneTree::get_current_scene);
	ClassDB::bind_method(D_METHOD("change_scene_to_file", "path"), &SceneTree::change_scene_to_file);
	ClassDB::bind_method(D_METHOD("change_scene_to_packed", "packed_scene"), &SceneTree::change_scene_to_packed);
	ClassDB::bind_method(D_METHOD("change_scene_to_node", "node"), &SceneTree::change_scene_to_node);
	ClassDB::bind_method(D_METHOD("reload_current_scene"), &SceneTree::reload_current_scene);
	ClassDB::bind_method(D_METHOD("unload_current_scene"), &SceneTree::unload_current_scene);
	// Only the fixed arguments are described; what follows them reaches the bound function as it
	// is.
	ClassDB::bind_vararg_method(METHOD_FLAG_DEFAULT, "call_group", &SceneTree::bound_call_group,
			MethodInfo("call_group", PropertyInfo(Variant::STRING_NAME, "group"),
					PropertyInfo(Variant::STRING_NAME, "method")));
	ClassDB::bind_vararg_method(METHOD_FLAG_DEFAULT, "call_group_flags", &SceneTree::bound_call_group_flags,
			MethodInfo("call_group_flags", PropertyInfo(Variant::INT, "flags"),
					PropertyInfo(Variant::STRING_NAME, "group"), PropertyInfo(Variant::STRING_NAME, "method")));

	// Objects of a running tree are neither stored nor shown in an editor.
	const uint32_t unsaved = PROPERTY_USAGE_NONE;
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "auto_accept_quit"), "set_auto_accept_quit", "is_auto_accept_quit");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "debug_collisions_hint"), "set_debug_collisions_hint",
			"is_debugging_collisions_hint");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "debug_navigation_hint"), "set_debug_navigation_hint",
			"is_debugging_navigation_hint");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "paused"), "set_pause", "is_paused");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "edited_scene_root", PROPERTY_HINT_RESOURCE_TYPE, "Node", unsaved),
			"set_edited_scene_root", "get_edited_scene_root");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "current_scene", PROPERTY_HINT_RESOURCE_TYPE, "Node", unsaved),
			"set_current_scene", "get_current_scene");
	// The empty setter name makes the root read-only.
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "root", PROPERTY_HINT_RESOURCE_TYPE, "Node", unsaved), "", "get_root");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "physics_interpolation"), "set_physics_interpolation_enabled",
			"is_physics_interpolation_enabled");

	const PropertyInfo node(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Node");
	// A signal has to be registered before it can be sent. Of these, scene_changed, process_frame
	// and physics_frame are sent by the frame functions above.
	ADD_SIGNAL(MethodInfo("tree_changed"));
	ADD_SIGNAL(MethodInfo("scene_changed"));
	ADD_SIGNAL(MethodInfo("tree_process_mode_changed"));
	ADD_SIGNAL(MethodInfo("node_added", node));
	ADD_SIGNAL(MethodInfo("node_removed", node));
	ADD_SIGNAL(MethodInfo("node_renamed", node));
	ADD_SIGNAL(MethodInfo("node_configuration_warning_changed", node));
	ADD_SIGNAL(MethodInfo("process_frame"));
	ADD_SIGNAL(MethodInfo("physics_frame"));

	// Reverse, deferred and unique are tested as separate bits, so they can be combined.
	BIND_ENUM_CONSTANT(GROUP_CALL_DEFAULT);
	BIND_ENUM_CONSTANT(GROUP_CALL_REVERSE);
	BIND_ENUM_CONSTANT(GROUP_CALL_DEFERRED);
	BIND_ENUM_CONSTANT(GROUP_CALL_UNIQUE);
}

} // namespace godot
