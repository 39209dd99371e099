// The life of a node in its tree: entering, becoming ready, running, pausing, leaving.
//
// Entering runs from the top down, leaving and becoming ready from the bottom up. Every one of these steps runs user
// code, which may free the node, its children or its parent: after each step the node is asked for again by its id.
#include "core/tree_data.hpp"

#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

namespace engine {

// Made at the first call, so the names aren't created while static objects are still being set up.
const TreeNames &tree_names() {
	static const TreeNames all;
	return all;
}

// Sends the notification and returns whether the node outlived it. After false the caller may not
// touch the node or its data.
bool tell(Node *p_node, int p_what, bool p_reversed) {
	const Watched node(p_node);
	p_node->notification(p_what, p_reversed);
	return node.still_here();
}

// The signal follows only if the parent outlived the notification.
void tell_child_order_changed(Node *p_parent) {
	if (tell(p_parent, Node::NOTIFICATION_CHILD_ORDER_CHANGED)) {
		p_parent->emit_signal(tree_names().child_order_changed);
	}
}

// For messages: the path inside a tree, otherwise the name, or the class for a node without one.
String described(const Node *p_node) {
	if (p_node->is_inside_tree()) {
		return p_node->get_path();
	}
	return p_node->get_name().is_empty() ? p_node->get_class() : String(p_node->get_name());
}

namespace {

// Processing.

void list_if_needed(Node *p_node, int p_frame) {
	NodeData &node = TreeAccess::of(p_node);
	if (!node.tree) {
		return;
	}
	ProcessList &list = TreeAccess::of(node.tree).processing[p_frame];
	const bool runs = node.processes[p_frame] || node.processes_internally[p_frame];
	if (!runs) {
		// The entry stays in the list and is only marked as stale. Its slot is kept too, so
		// switching the node on again before a clean-up doesn't list it twice.
		list.has_stale |= node.slot[p_frame] >= 0;
	} else if (node.slot[p_frame] < 0) {
		// Normal and internal processing share one slot per kind of frame, so a node that does
		// both is listed once.
		node.slot[p_frame] = (int)list.nodes.size();
		list.nodes.push_back(p_node);
	}
}

void unlist(Node *p_node, int p_frame) {
	NodeData &node = TreeAccess::of(p_node);
	if (node.slot[p_frame] < 0) {
		return;
	}
	ProcessList &list = TreeAccess::of(node.tree).processing[p_frame];
	// The entry is emptied and not erased, so the slots of the others stay right. With slot 2 of 5
	// emptied, the nodes in slots 3 and 4 keep their numbers, and a loop over the list isn't
	// shifted.
	list.nodes[node.slot[p_frame]] = nullptr;
	list.has_stale = true;
	node.slot[p_frame] = -1;
}

/// What the tree keeps for the nodes inside it: groups, takers of input, nodes to run.
void join_lists(Node *p_node) {
	// Expects node.tree to be set. What is added here has to be taken back in leave_lists().
	NodeData &node = TreeAccess::of(p_node);
	TreeData &tree = TreeAccess::of(node.tree);
	tree.node_count++;
	for (const NodeData::Membership &membership : node.groups) {
		tree.groups[membership.name].add(p_node);
	}
	for (int stage = 0; stage < (int)InputStage::COUNT; stage++) {
		if (node.takes_input[stage]) {
			tree.input_nodes[stage].add(p_node);
		}
	}
	list_if_needed(p_node, (int)Frame::IDLE);
	list_if_needed(p_node, (int)Frame::PHYSICS);
}

// The reverse of join_lists(). It has to run before node.tree is cleared, and with the same groups
// and input flags the tree knows the node by.
void leave_lists(Node *p_node) {
	NodeData &node = TreeAccess::of(p_node);
	TreeData &tree = TreeAccess::of(node.tree);
	tree.node_count--;
	for (const NodeData::Membership &membership : node.groups) {
		tree.groups[membership.name].remove(p_node);
	}
	for (int stage = 0; stage < (int)InputStage::COUNT; stage++) {
		if (node.takes_input[stage]) {
			tree.input_nodes[stage].remove(p_node);
		}
	}
	unlist(p_node, (int)Frame::IDLE);
	unlist(p_node, (int)Frame::PHYSICS);
}

// Into the tree and out of it.

bool still_in(const Watched &p_node, const NodeData *p_data, const SceneTree *p_tree) {
	// The order of the two tests matters: the data goes with the node, so it may be read only when
	// the node is still there.
	return p_node.still_here() && p_data->tree == p_tree;
}

// Sets what the node takes from its parent, lists it in the tree, tells everybody and then goes
// down to the children. Each call into user code may free the node or take it out of the tree, in
// which case the rest is dropped, since it was done or no longer applies.
void enter_tree(Node *p_node) {
	const Watched self(p_node);
	NodeData *node = &TreeAccess::of(p_node);
	// A child takes the tree of its parent. The node at the top has no parent and uses the one
	// that set_tree() has just stored.
	SceneTree *tree = node->parent ? TreeAccess::of(node->parent).tree : node->tree;
	node->tree = tree;
	// The top node has depth 1, its children 2, and so on. Outside a tree the depth is -1.
	node->depth = node->parent ? TreeAccess::of(node->parent).depth + 1 : 1;
	// A viewport is its own viewport, other nodes use the one of their parent.
	node->viewport = Object::cast_to<Viewport>(p_node);
	if (!node->viewport && node->parent) {
		node->viewport = TreeAccess::of(node->parent).viewport;
	}
	// The mode owner is the nearest node upwards, this one included, that has a mode of its own.
	// The node at the top owns its mode even when it is set to inherit.
	node->mode_owner = node->process_mode == Node::PROCESS_MODE_INHERIT && node->parent
			? TreeAccess::of(node->parent).mode_owner
			: p_node;
	// Done before any user code runs, so that handlers already find the node in its groups.
	join_lists(p_node);

	if (!tell(p_node, Node::NOTIFICATION_ENTER_TREE) || node->tree != tree) {
		return;
	}
	// The node's own method runs only where the script didn't handle the call.
	if (!run_in_script(p_node, tree_names().own_enter_tree) && still_in(self, node, tree)) {
		p_node->_enter_tree();
	}
	if (!still_in(self, node, tree)) {
		return;
	}
	p_node->emit_signal(tree_names().tree_entered);
	if (!still_in(self, node, tree)) {
		return;
	}
	tree->emit_signal(tree_names().node_added, p_node);
	if (!still_in(self, node, tree)) {
		return;
	}
	if (node->parent) {
		node->parent->emit_signal(tree_names().child_entered_tree, p_node);
		if (!still_in(self, node, tree)) {
			return;
		}
	}

	// Counts the walks now running over the children of this node. Each one that raises it has to
	// lower it again, unless the node is gone.
	node->blocked++;
	{
		ChildWalk walk(p_node);
		Node *child = walk.next();
		// The walk ends early once this node is gone or has left the tree, since its children then
		// have no tree to enter.
		for (; child && still_in(self, node, tree); child = walk.next()) {
			// A handler above may have added a child that entered at once through set_tree(). It
			// isn't taken in a second time.
			if (!child->is_inside_tree()) {
				enter_tree(child);
			}
		}
	}
	if (self.still_here()) {
		node->blocked--;
	}
}

// Children become ready before their parent: the walk goes down first and this node is told
// afterwards.
void become_ready(Node *p_node) {
	const Watched self(p_node);
	NodeData *node = &TreeAccess::of(p_node);
	SceneTree *tree = node->tree;
	// Set before the walk, so that a child added by a handler meanwhile becomes ready by itself in
	// set_tree(), as the walk no longer sees it.
	node->ready_notified = true;
	node->blocked++;
	{
		ChildWalk walk(p_node);
		while (Node *child = walk.next()) {
			if (child->is_inside_tree()) {
				become_ready(child);
			}
		}
	}
	if (!self.still_here()) {
		return;
	}
	node->blocked--;
	// The first notification comes each time the node enters. What follows is only for a node
	// whose ready_first is set, and only if it is still in the same tree.
	if (!tell(p_node, Node::NOTIFICATION_POST_ENTER_TREE) || !node->ready_first || node->tree != tree) {
		return;
	}
	// Cleared before anybody is told, so that a handler that takes the node out and puts it back
	// doesn't make it ready twice.
	node->ready_first = false;
	if (tell(p_node, Node::NOTIFICATION_READY)) {
		p_node->emit_signal(tree_names().ready);
	}
}

/// Tells that the node leaves, each of the five once: whoever is told may free the node or take it out once more, which
/// comes here again and says the rest.
void tell_exit(Node *p_node, SceneTree *p_tree) {
	const Watched self(p_node);
	NodeData *node = &TreeAccess::of(p_node);
	while (still_in(self, node, p_tree) && node->told_of_exit < 5) {
		// The count goes up before the step runs. If a handler of step 1 takes the node out, the
		// nested call says steps 2, 3 and 4 and clears the tree. The loop here then sees another
		// tree and ends.
		switch (node->told_of_exit++) {
			case 0:
				if (!run_in_script(p_node, tree_names().own_exit_tree) && self.still_here()) {
					p_node->_exit_tree();
				}
				break;
			case 1: p_node->emit_signal(tree_names().tree_exiting); break;
			case 2: tell(p_node, Node::NOTIFICATION_EXIT_TREE, true); break;
			case 3: p_tree->emit_signal(tree_names().node_removed, p_node); break;
			default:
				if (node->parent) {
					node->parent->emit_signal(tree_names().child_exiting_tree, p_node);
				}
		}
	}
}

void leave_tree(Node *p_node);

// Backwards, so that the last child leaves first, the reverse of entering.
void children_leave_tree(Node *p_node) {
	const Watched self(p_node);
	NodeData *node = &TreeAccess::of(p_node);
	node->blocked++;
	{
		ChildWalk walk(p_node, true);
		while (Node *child = walk.next()) {
			if (child->is_inside_tree()) {
				leave_tree(child);
			}
		}
	}
	if (self.still_here()) {
		node->blocked--;
	}
}

// Children leave first, then the node is told, and only then do its lists and fields go. While the
// handlers run the node still counts as inside, with its tree, viewport and groups in place.
void leave_tree(Node *p_node) {
	const Watched self(p_node);
	NodeData *node = &TreeAccess::of(p_node);
	SceneTree *tree = node->tree;
	children_leave_tree(p_node);
	if (still_in(self, node, tree)) {
		tell_exit(p_node, tree);
	}
	if (still_in(self, node, tree)) {
		// Those that somebody added meanwhile.
		children_leave_tree(p_node);
	}
	// A handler may have taken the node out itself. The nested call has then done everything
	// below.
	if (!still_in(self, node, tree)) {
		return;
	}
	// Needs node->tree, which is cleared further down.
	leave_lists(p_node);
	TreeData &tree_data = TreeAccess::of(tree);
	// The tree would otherwise keep pointing at a node that is no longer in it and may be freed.
	for (Node **kept : {&tree_data.current_scene, &tree_data.edited_scene_root}) {
		if (*kept == p_node) {
			*kept = nullptr;
		}
	}
	// Back to the state before entering, so that the next time the five exit steps and the wait
	// for the parent's readiness start afresh. ready_first isn't touched, so ready isn't said
	// again.
	node->told_of_exit = 0;
	node->ready_notified = false;
	node->tree = nullptr;
	node->viewport = nullptr;
	node->mode_owner = nullptr;
	node->depth = -1;
}

} // namespace

// Moves a node with its branch out of the tree it is in, if any, and into another. With null it
// only leaves. Leaving has to be finished first, as it still needs the old tree.
void TreeAccess::set_tree(Node *p_node, SceneTree *p_tree) {
	NodeData *node = &of(p_node);
	const Watched self(p_node);
	SceneTree *before = node->tree;
	if (before) {
		leave_tree(p_node);
		if (!self.still_here()) {
			return;
		}
	}
	node->tree = p_tree;
	if (p_tree) {
		enter_tree(p_node);
		// Below a parent that isn't ready yet the node waits: the parent's own become_ready() will
		// reach it. Otherwise nobody would come for it later, so it becomes ready here.
		if (still_in(self, node, p_tree) && (!node->parent || of(node->parent).ready_notified)) {
			become_ready(p_node);
		}
	}
	if (before) {
		before->emit_signal(tree_names().tree_changed);
	}
	if (p_tree) {
		p_tree->emit_signal(tree_names().tree_changed);
	}
}

// Runs after the node was cut off, from the bottom up. An owner that is no longer above the node
// is given up, while owners inside the removed branch stay.
void TreeAccess::after_exit_tree(Node *p_node) {
	NodeData *node = &of(p_node);
	const Watched self(p_node);
	if (node->owner && !node->owner->is_ancestor_of(p_node)) {
		clean_up_owner(p_node);
	}
	{
		ChildWalk walk(p_node, true);
		while (Node *child = walk.next()) {
			after_exit_tree(child);
		}
	}
	if (self.still_here()) {
		p_node->emit_signal(tree_names().tree_exited);
	}
}

// Process modes.

static Node::ProcessMode effective_mode(const Node *p_node) {
	// A mode of its own wins, then that of the mode owner. Outside a tree there is no mode owner,
	// and the node counts as pausable.
	const NodeData &node = TreeAccess::of(p_node);
	if (node.process_mode != Node::PROCESS_MODE_INHERIT) {
		return node.process_mode;
	}
	return node.mode_owner ? TreeAccess::of(node.mode_owner).process_mode : Node::PROCESS_MODE_PAUSABLE;
}

bool TreeAccess::enabled(const Node *p_node) { return effective_mode(p_node) != Node::PROCESS_MODE_DISABLED; }

// DISABLED and ALWAYS don't depend on the pause. Of the other two, PAUSABLE runs while the tree
// isn't paused and WHEN_PAUSED while it is.
bool TreeAccess::can_process(const Node *p_node, bool p_paused) {
	const Node::ProcessMode mode = effective_mode(p_node);
	if (mode == Node::PROCESS_MODE_DISABLED || mode == Node::PROCESS_MODE_ALWAYS) {
		return mode == Node::PROCESS_MODE_ALWAYS;
	}
	return mode == (p_paused ? Node::PROCESS_MODE_WHEN_PAUSED : Node::PROCESS_MODE_PAUSABLE);
}

void TreeAccess::propagate_pause(Node *p_node, bool p_paused) {
	// The state before is worked out as the opposite of the new one, so this may be called only
	// when the pause really changes. An ALWAYS node gets the same answer twice and isn't told.
	const bool before = can_process(p_node, !p_paused);
	const bool now = can_process(p_node, p_paused);
	if (before != now && !tell(p_node, now ? Node::NOTIFICATION_UNPAUSED : Node::NOTIFICATION_PAUSED)) {
		return;
	}
	ChildWalk walk(p_node);
	// Children are visited even if nothing changed for this node, because they may have a mode of
	// their own.
	while (Node *child = walk.next()) {
		propagate_pause(child, p_paused);
	}
}

void TreeAccess::set_processing(Node *p_node, Frame p_frame, bool p_internal, bool p_on) {
	bool &on = (p_internal ? of(p_node).processes_internally : of(p_node).processes)[(int)p_frame];
	if (on == p_on) {
		return;
	}
	// Outside a tree only the flag is kept, and join_lists() goes by it when the node enters.
	on = p_on;
	list_if_needed(p_node, (int)p_frame);
}

void TreeAccess::set_priority(Node *p_node, Frame p_frame, int p_priority) {
	NodeData &node = of(p_node);
	if (node.priority[(int)p_frame] == p_priority) {
		return;
	}
	node.priority[(int)p_frame] = p_priority;
	// A slot is held only by a node in the tree, so node.tree may be used here. The list is only
	// marked, not sorted.
	if (node.slot[(int)p_frame] >= 0) {
		of(node.tree).processing[(int)p_frame].order_changed = true;
	}
}

void TreeAccess::set_takes_input(Node *p_node, InputStage p_stage, bool p_on) {
	NodeData &node = of(p_node);
	if (node.takes_input[(int)p_stage] == p_on) {
		return;
	}
	// Kept outside the tree as well. On entering, join_lists() adds the node to the stages it
	// takes.
	node.takes_input[(int)p_stage] = p_on;
	if (!node.tree) {
		return;
	}
	Group &takers = of(node.tree).input_nodes[(int)p_stage];
	p_on ? takers.add(p_node) : takers.remove(p_node);
}

// Takes a child out of the tree and then out of its parent's list. The handlers on the way may
// free either of them or move the child, so both are watched and the parent is compared again
// before anything is cut.
void TreeAccess::detach(Node *p_parent, Node *p_child) {
	const Watched parent_there(p_parent);
	const Watched child_there(p_child);
	NodeData *parent = &of(p_parent);
	NodeData *child = &of(p_child);
	const bool was_inside = child->tree;

	// Raised for as long as the child is leaving, while it is still in the parent's list.
	parent->blocked++;
	if (was_inside) {
		set_tree(p_child, nullptr);
	}
	// A parent that was freed meanwhile has let go of the child itself.
	if (child_there.still_here() && child->parent == p_parent) {
		tell(p_child, Node::NOTIFICATION_UNPARENTED);
	}
	if (!parent_there.still_here()) {
		return;
	}
	parent->blocked--;
	if (!child_there.still_here() || child->parent != p_parent) {
		return;
	}

	// The stored index can be used only while the numbers are valid, otherwise the list is
	// searched.
	auto place = parent->indices_valid ? parent->children.begin() + child->index
									   : std::find(parent->children.begin(), parent->children.end(), p_child);
	// Has to be worked out before the erase. Removing the last of five children leaves 0 to 3
	// right, removing any other shifts those behind it, so the numbers no longer hold.
	parent->indices_valid &= place + 1 == parent->children.end();
	parent->children.erase(place);
	unlist_child(*parent, p_child);
	// The comparison counts as 1 or 0, so only the counter for the child's own kind goes down.
	parent->front_count -= child->internal_mode == Node::INTERNAL_MODE_FRONT;
	parent->back_count -= child->internal_mode == Node::INTERNAL_MODE_BACK;
	child->parent = nullptr;
	child->index = -1;
	child->internal_mode = Node::INTERNAL_MODE_DISABLED;

	// User code runs again from here, which is why the lists and counters were settled before. The
	// child may be gone afterwards and is asked for once more.
	tell_child_order_changed(p_parent);
	if (was_inside && child_there.still_here()) {
		after_exit_tree(p_child);
	}
}

// The lower priority runs first. With equal priorities the order in the tree decides.
bool TreeAccess::runs_before(const Node *p_a, const Node *p_b, Frame p_frame) {
	const int a = of(p_a).priority[(int)p_frame];
	const int b = of(p_b).priority[(int)p_frame];
	return a == b ? p_b->is_greater_than(const_cast<Node *>(p_a)) : a < b;
}

// Hands a new mode owner down the branch. It stops at children with a mode of their own, as those
// and the nodes below them don't depend on this one. A notification given as 0 isn't sent.
void pass_on_mode_owner(Node *p_node, Node *p_owner, int p_pause_change, int p_enabled_change) {
	const Watched self(p_node);
	NodeData *node = &TreeAccess::of(p_node);
	node->mode_owner = p_owner;
	if (p_pause_change && !tell(p_node, p_pause_change)) {
		return;
	}
	if (p_enabled_change && !tell(p_node, p_enabled_change)) {
		return;
	}
	node->blocked++;
	ChildWalk walk(p_node);
	while (Node *child = walk.next()) {
		if (TreeAccess::of(child).process_mode == Node::PROCESS_MODE_INHERIT) {
			pass_on_mode_owner(child, p_owner, p_pause_change, p_enabled_change);
		}
	}
	if (self.still_here()) {
		node->blocked--;
	}
}

// After a node has moved among its siblings.

void order_may_have_changed(SceneTree *p_tree) {
	// Nodes with equal priority run in tree order, so a move can change both process lists as well
	// as the takers of input. They are only marked here, and groups are left to
	// groups_may_be_unsorted().
	TreeData &tree = TreeAccess::of(p_tree);
	tree.processing[0].order_changed = tree.processing[1].order_changed = true;
	for (Group &group : tree.input_nodes) {
		group.sorted = false;
	}
}

// Marks the groups of the node and of all below it, since a moved node takes its whole branch to
// another place in the order.
void groups_may_be_unsorted(Node *p_node) {
	NodeData &node = TreeAccess::of(p_node);
	if (!node.tree) {
		// Its parent is still leaving the tree.
		return;
	}
	for (const NodeData::Membership &membership : node.groups) {
		TreeAccess::of(node.tree).groups[membership.name].sorted = false;
	}
	for (Node *child : node.children) {
		groups_may_be_unsorted(child);
	}
}

// Owners and unique names.

void TreeAccess::clean_up_owner(Node *p_node) {
	NodeData &node = of(p_node);
	// The name has to be released while the owner is still set, because the table of names belongs
	// to the owner.
	if (node.unique_name_in_owner) {
		release_unique_name(p_node);
	}
	std::vector<Node *> &owned = of(node.owner).owned;
	// Expects that the node has an owner and stands in its list, which take_owner() made sure of.
	owned.erase(std::find(owned.begin(), owned.end(), p_node));
	node.owner = nullptr;
}

void TreeAccess::take_owner(Node *p_node, Node *p_owner) {
	// The owner is set first, since take_unique_name() looks for the table there. A former owner
	// has to be cleaned up before this call.
	of(p_node).owner = p_owner;
	of(p_owner).owned.push_back(p_node);
	if (of(p_node).unique_name_in_owner) {
		take_unique_name(p_node);
	}
}

void TreeAccess::take_unique_name(Node *p_node) {
	NodeData &node = of(p_node);
	const StringName key = "%" + node.name;
	// A name that wasn't taken gets an empty entry here, which is filled at the end. The first
	// node to claim a name keeps it, and a later one loses its flag.
	Node *&taken = of(node.owner).unique_names[key];
	if (taken && taken != p_node) {
		WARN_PRINT(vformat("Setting node name '%s' to be unique within scene for '%s', but it's already claimed by "
						   "'%s'.\n'%s' is no longer set as having a unique name.",
				node.name, described(p_node), described(taken), described(p_node)));
		node.unique_name_in_owner = false;
		return;
	}
	taken = p_node;
}

// The key is made from the present name, so this has to run before a rename. An entry that leads
// to another node is left alone.
void TreeAccess::release_unique_name(Node *p_node) {
	NodeData &node = of(p_node);
	auto &unique = of(node.owner).unique_names;
	const auto found = unique.find("%" + node.name);
	if (found != unique.end() && found->second == p_node) {
		unique.erase(found);
	}
}

} // namespace engine
