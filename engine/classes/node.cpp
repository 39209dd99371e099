// Nodes: what a game asks of them and tells them. How they live in the tree stands in core/node_life.cpp, their children
// in core/node_children.cpp.
#include "core/class_info.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>
#include <godot_cpp/variant/utility_functions.hpp>

#include "core/engine_class.hpp"

#include <algorithm>

// Implements what nodes offer to scripts and to C++: names, children, paths, owners, groups,
// processing and walks over a branch. The state lies in a NodeData that each node owns, and
// changes that also touch the tree go through TreeAccess. Children stand in one vector, internal
// front ones first, then plain ones, then internal back ones, with two counters marking the
// borders. Notifications and signals run foreign code that may free nodes, so methods hold a
// Watched and ask it before they touch a node again. While data->blocked is above zero, adding,
// removing and moving children is refused.
ENGINE_CLASS(Node)

namespace {

using namespace engine;

// Virtuals: a script's method is called in place of the C++ one.

/// The virtuals whose presence switches a kind of processing on, in the order of the bits below.
const StringName *switching_virtuals() {
	// The names are made at the first call, not while the program's statics are being set up. The
	// first Frame::COUNT entries must follow the order of Frame and the rest that of InputStage,
	// since NOTIFICATION_READY turns the index straight into those enums.
	static const StringName methods[] = {
			"_process", "_physics_process", "_input", "_shortcut_input", "_unhandled_input", "_unhandled_key_input"};
	return methods;
}
// Has to equal the number of names above, and fit the 32 bits of the mask.
constexpr int SWITCHING_VIRTUALS = 6;

/// Which of them a class or one that it derives from overrides in C++, worked out once for each class.
uint32_t overrides_of(const engine::ClassInfo *p_class) {
	static std::unordered_map<const engine::ClassInfo *, uint32_t> known;
	// Puts in 0 only for a class not seen before, and entry.second tells whether it did. A class
	// that overrides nothing keeps its 0 and isn't searched again.
	const auto entry = known.try_emplace(p_class, 0);
	uint32_t &found = entry.first->second;
	if (entry.second) {
		p_class->climb([&](const engine::ClassInfo &p_step) {
			for (int i = 0; i < SWITCHING_VIRTUALS; i++) {
				const auto &own = p_step.overridden_virtuals;
				const bool overridden = std::find(own.begin(), own.end(), switching_virtuals()[i]) != own.end();
				// Bits are only added on the way up, so an override in a base class counts for its
				// subclasses. A class that overrides _process and whose base overrides _input gets
				// 1 | 4 = 5.
				found |= (uint32_t)overridden << i;
			}
		});
	}
	return found;
}

// Tries the engine's classes first, then the node's script and the scripts it extends, each by its
// global name or by its path. An empty type fits every node.
bool is_of_type(const Node *p_node, const String &p_type) {
	if (p_type.is_empty() || p_node->is_class(p_type)) {
		return true;
	}
	Variant script = p_node->get_script();
	// Ends when there is no script, or no further base script, since the validated object is then
	// null.
	while (Object *object = script.get_validated_object()) {
		if (object->call("get_global_name") == Variant(StringName(p_type)) ||
				object->call("get_path") == Variant(p_type)) {
			return true;
		}
		script = object->call("get_base_script");
	}
	return false;
}

/// Calls the function for each match in the engine's order until it says that it has enough.
template <typename F>
bool search(const Node *p_node, const String &p_pattern, const String &p_type, bool p_recursive, bool p_owned,
		F &&p_found) {
	for (Node *child : TreeAccess::of(p_node).children) {
		// The continue also skips the recursion below, so an owned node under one without an owner
		// isn't found.
		if (p_owned && !child->get_owner()) {
			continue;
		}
		const bool named = p_pattern.is_empty() || p_pattern == "*" || child->get_name().match(p_pattern);
		// The callback runs only when both name and type fit. A node comes before those below it,
		// and its whole branch before its next sibling.
		if (named && is_of_type(child, p_type) && p_found(child)) {
			return true;
		}
		// A true from below is handed up at once, so that one satisfied callback ends the search
		// at every level.
		if (p_recursive && search(child, p_pattern, p_type, true, p_owned, p_found)) {
			return true;
		}
	}
	return false;
}

} // namespace

namespace godot {

// The data is made with the node and freed in the destructor, and no other node owns it. The links
// to parent, children and owner inside it are plain pointers, which NOTIFICATION_PREDELETE has to
// undo before that.
Node::Node() : data(new engine::NodeData) {}

Node::~Node() { delete data; }

void Node::note_override(const StringName &p_class, const char *p_method) {
	ClassDB::bind_virtual_method(p_class, p_method);
}

// The empty bodies let _notification call these without asking first whether a subclass has its
// own.
void Node::_process(double p_delta) {}
void Node::_physics_process(double p_delta) {}
void Node::_enter_tree() {}
void Node::_exit_tree() {}
void Node::_ready() {}
PackedStringArray Node::_get_configuration_warnings() const { return PackedStringArray(); }
void Node::_input(const Ref<InputEvent> &p_event) {}
void Node::_shortcut_input(const Ref<InputEvent> &p_event) {}
void Node::_unhandled_input(const Ref<InputEvent> &p_event) {}
void Node::_unhandled_key_input(const Ref<InputEvent> &p_event) {}

void Node::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_PROCESS: {
			const double delta = get_process_delta_time();
			// A script's method takes the place of the C++ one: _process runs only when
			// run_in_script says that it ran nothing.
			if (!run_in_script(this, switching_virtuals()[0], delta)) {
				_process(delta);
			}
		} break;
		case NOTIFICATION_PHYSICS_PROCESS: {
			const double delta = get_physics_process_delta_time();
			if (!run_in_script(this, switching_virtuals()[1], delta)) {
				_physics_process(delta);
			}
		} break;
		case NOTIFICATION_READY: {
			// The dynamic class is asked, so overrides in subclasses of Node are seen too. Scripts
			// are asked one by one below, since the stored mask knows only C++ classes.
			const uint32_t overridden = overrides_of(_classv());
			for (int i = 0; i < SWITCHING_VIRTUALS; i++) {
				const StringName &method = switching_virtuals()[i];
				// The shift binds tighter than the &, so this tests bit i. With a mask of 5,
				// _process and _input pass without a look at the script.
				if (!(overridden >> i & 1) && !godot::internal::has_script_method(this, method)) {
					continue;
				}
				// Low indices are kinds of frame; the others, less Frame::COUNT, are input stages.
				// So _input, the first after the frames, becomes InputStage(0).
				if (i < (int)Frame::COUNT) {
					TreeAccess::set_processing(this, Frame(i), false, true);
				} else {
					TreeAccess::set_takes_input(this, InputStage(i - (int)Frame::COUNT), true);
				}
			}
			// Comes after the switching, so a _ready that calls set_process(false) has the last
			// word.
			if (!run_in_script(this, tree_names().own_ready)) {
				_ready();
			}
		} break;
		case NOTIFICATION_PREDELETE: {
			if (data->owner) {
				TreeAccess::clean_up_owner(this);
			}
			// Each call has to take the node out of data->owned, which is what brings this loop to
			// its end. Afterwards no node points to this one as its owner.
			while (!data->owned.empty()) {
				TreeAccess::clean_up_owner(data->owned.back());
			}
			// A node with a parent leaves the tree by way of that parent. One that has a tree but
			// no parent, such as the root, is taken out directly.
			if (data->parent) {
				TreeAccess::detach(data->parent, this);
			} else if (data->tree) {
				TreeAccess::set_tree(this, nullptr);
			}
			while (!data->children.empty()) {
				// Freeing a child sends it this same notification, in which it detaches itself
				// from its parent and so shortens the list. That is why the loop doesn't remove
				// the child itself in the usual case, and why it looks at the back anew each time.
				Node *child = data->children.back();
				memdelete(child);
				if (!data->children.empty() && data->children.back() == child) {
					// It is being freed already, and its way out of the tree led here.
					child->notification(NOTIFICATION_UNPARENTED);
					unlist_child(*data, child);
					child->data->parent = nullptr;
					data->children.pop_back();
				}
			}
		} break;
		default: break;
	}
}

// Names and children.

void Node::set_name(const StringName &p_name) {
	ERR_FAIL_COND(p_name.is_empty());
	// Cleaned before it is compared, so asking again for a name that cleans to the present one
	// does nothing and tells nobody.
	const StringName name = p_name.validate_node_name();
	if (name == data->name) {
		return;
	}
	// Remembered for both ends of the change: the unique name is given up while the node still has
	// its old name, and taken again once the new one is settled.
	const bool unique = data->unique_name_in_owner && data->owner;
	if (unique) {
		TreeAccess::release_unique_name(this);
	}
	if (data->parent) {
		NodeData &parent = TreeAccess::of(data->parent);
		// The node leaves the parent's listing under its old name and returns only after
		// give_name_among_siblings has settled the final one, which may differ from the name asked
		// for when a sibling has that already.
		unlist_child(parent, this);
		data->name = name;
		give_name_among_siblings(data->parent, this, true);
		list_child(parent, this);
	} else {
		data->name = name;
	}
	if (unique) {
		TreeAccess::take_unique_name(this);
	}
	const Watched self(this);
	// The paths of all nodes below contain this name, so they are told too. A handler may free
	// this node or take it out of the tree, and then there is no one left to signal for.
	propagate_notification(NOTIFICATION_PATH_RENAMED);
	if (!self.still_here() || !data->tree) {
		return;
	}
	// Kept in a local, since a handler of the next signal may free this node while the tree still
	// has to report the change.
	SceneTree *tree = data->tree;
	emit_signal(tree_names().renamed);
	if (self.still_here()) {
		tree->emit_signal(tree_names().node_renamed, this);
	}
	tree->emit_signal(tree_names().tree_changed);
}

StringName Node::get_name() const { return data->name; }

void Node::add_sibling(Node *p_sibling, bool p_force_readable_name) {
	ERR_FAIL_NULL(p_sibling);
	ERR_FAIL_COND_MSG(p_sibling == this, "Can't add sibling '" + String(p_sibling->get_name()) + "' to itself.");
	ERR_FAIL_NULL(data->parent);
	data->parent->add_child(p_sibling, p_force_readable_name, data->internal_mode);
	// add_child may have refused, and its handlers may have moved the sibling elsewhere. Only one
	// that really ended up beside this node is moved.
	if (p_sibling->data->parent == data->parent) {
		data->parent->move_child(p_sibling, get_index(false) + 1);
	}
}

void Node::add_child(Node *p_node, bool p_force_readable_name, Node::InternalMode p_internal) {
	ERR_FAIL_NULL(p_node);
	NodeData &child = *p_node->data;
	ERR_FAIL_COND_MSG(p_node == this, vformat("Can't add child '%s' to itself.", child.name));
	ERR_FAIL_COND_MSG(child.parent,
			vformat("Can't add child '%s' to '%s', already has a parent '%s'.", child.name, data->name,
					child.parent->get_name()));
	// If the new child stood above this node, the branch would become a ring, and every climb to
	// the top would run for ever.
	ERR_FAIL_COND_MSG(p_node->is_ancestor_of(this),
			vformat("Can't add child '%s' to '%s' as it would result in a cyclic dependency since '%s' is already a "
					"parent of '%s'.",
					child.name, data->name, child.name, data->name));
	// A walk over the children or a notification is under way, and inserting now would shift the
	// list beneath it.
	ERR_FAIL_COND_MSG(data->blocked > 0,
			"Parent node is busy setting up children, `add_child()` failed. Consider using "
			"`add_child.call_deferred(child)` instead.");

	// The name is settled before the node joins the list and before list_child files it below.
	give_name_among_siblings(this, p_node, p_force_readable_name);
	// Take one front child, two plain ones and one back child, four in all. A new front child goes
	// to place 1, a plain one to 4 - 1 = 3, before the back child, and a back one to 4, the end.
	// With no back children a plain one goes to the end as well.
	const bool at_end = p_internal == INTERNAL_MODE_BACK || (p_internal == INTERNAL_MODE_DISABLED && !data->back_count);
	const int place = at_end					? (int)data->children.size()
			: p_internal == INTERNAL_MODE_FRONT ? data->front_count
												: (int)data->children.size() - data->back_count;
	data->children.insert(data->children.begin() + place, p_node);
	// The comparison counts as 0 or 1, so just the counter of the child's own section grows.
	data->front_count += p_internal == INTERNAL_MODE_FRONT;
	data->back_count += p_internal == INTERNAL_MODE_BACK;
	// Added at the end, the child shifts nobody and the stored indices stay right. Anywhere else
	// the children behind it move up by one, and their stored indices can't be used until they are
	// counted anew.
	data->indices_valid &= at_end;
	child.index = place;
	child.parent = this;
	child.internal_mode = p_internal;
	list_child(*data, p_node);

	const Watched self(this);
	// A false from tell means that the node is gone. The handler may also have freed this parent,
	// so both are asked before either is touched.
	if (!tell(p_node, NOTIFICATION_PARENTED) || !self.still_here()) {
		return;
	}
	// The handler may have taken the child away again, so it enters the tree only if it is still
	// here. By now it is fully linked, so what runs on entering finds its parent and siblings.
	if (data->tree && child.parent == this) {
		TreeAccess::set_tree(p_node, data->tree);
	}
	if (self.still_here()) {
		tell_child_order_changed(this);
	}
}

void Node::remove_child(Node *p_node) {
	ERR_FAIL_NULL(p_node);
	// The check stands here and not in detach, which a node being freed calls directly. So a busy
	// parent refuses this call, but its children can still be freed.
	ERR_FAIL_COND_MSG(data->blocked > 0,
			"Parent node is busy adding/removing children, `remove_child()` can't be called at this time. Consider "
			"using `remove_child.call_deferred(child)` instead.");
	ERR_FAIL_COND(p_node->data->parent != this);
	TreeAccess::detach(this, p_node);
}

void Node::reparent(Node *p_new_parent, bool p_keep_global_transform) {
	ERR_FAIL_NULL(p_new_parent);
	ERR_FAIL_NULL_MSG(data->parent, "Node needs a parent to be reparented.");
	ERR_FAIL_COND_MSG(p_new_parent == this, vformat("Can't reparent '%s' to itself.", data->name));
	if (p_new_parent == data->parent) {
		return;
	}
	// The place in the world is taken before the move and given back after it.
	Node3D *in_3d = p_keep_global_transform ? cast_to<Node3D>(this) : nullptr;
	Node2D *in_2d = p_keep_global_transform ? cast_to<Node2D>(this) : nullptr;
	Control *control = p_keep_global_transform ? cast_to<Control>(this) : nullptr;
	// The 3D place is read only inside the tree, and was_inside keeps it from being set later from
	// the empty default.
	const Transform3D place_3d = in_3d && in_3d->is_inside_tree() ? in_3d->get_global_transform() : Transform3D();
	const Transform2D place_2d = in_2d ? in_2d->get_global_transform() : Transform2D();
	const Vector2 place = control ? control->get_global_position() : Vector2();
	const bool was_inside = is_inside_tree();

	// Nodes below keep their owner when it is above the new place too.
	Node *owner = data->owner;
	// Ids are kept instead of pointers, because handlers may free some of these nodes during the
	// move.
	std::vector<uint64_t> owned_with_this;
	// Only an owner that is also the new parent or stands above it can still own these nodes, as
	// set_owner demands an ancestor.
	if (owner && (owner == p_new_parent || owner->is_ancestor_of(p_new_parent))) {
		for (const Node *node : TreeAccess::of(owner).owned) {
			if (node == this || is_ancestor_of(const_cast<Node *>(node))) {
				owned_with_this.push_back(node->get_instance_id());
			}
		}
	}

	const Watched self(this);
	const Watched new_parent(p_new_parent);
	const uint64_t owner_id = owner ? owner->get_instance_id() : 0;
	data->parent->remove_child(this);
	// The parent is still set if the removal was refused, or set again if a handler put the node
	// elsewhere. In both cases the move ends here.
	if (!self.still_here() || data->parent) {
		return;
	}
	ERR_FAIL_COND_MSG(!new_parent.still_here(), "The new parent was freed while its child left the old one.");
	p_new_parent->add_child(this);
	if (!self.still_here()) {
		return;
	}
	// Freed nodes come back as null and are passed over. The ancestor test also covers an
	// add_child that was refused, or a node that was moved away meanwhile, for which set_owner
	// would report an error.
	for (const uint64_t id : owned_with_this) {
		Node *node = static_cast<Node *>(ObjectDB::get_instance(id));
		owner = static_cast<Node *>(ObjectDB::get_instance(owner_id));
		if (node && owner && owner->is_ancestor_of(node)) {
			node->set_owner(owner);
		}
	}
	if (in_3d && was_inside) {
		in_3d->set_global_transform(place_3d);
	} else if (in_2d) {
		in_2d->set_global_transform(place_2d);
	} else if (control) {
		control->set_global_position(place);
	}
}

void Node::move_child(Node *p_child_node, int32_t p_to_index) {
	ERR_FAIL_NULL(p_child_node);
	NodeData &child = *p_child_node->data;
	ERR_FAIL_COND_MSG(child.parent != this, "Child is not a child of this node.");
	ERR_FAIL_COND_MSG(data->blocked > 0,
			"Parent node is busy setting up children, `move_child()` failed. Consider using "
			"`move_child.call_deferred(child, index)` instead.");
	const int total = (int)data->children.size();
	// The index counts within the child's own section, so a move can't carry a child across the
	// borders between front, plain and back children. Here first is where that section begins in
	// the whole list, and count is its length.
	const int first = child.internal_mode == INTERNAL_MODE_FRONT ? 0
			: child.internal_mode == INTERNAL_MODE_BACK			 ? total - data->back_count
																 : data->front_count;
	const int count = child.internal_mode == INTERNAL_MODE_FRONT ? data->front_count
			: child.internal_mode == INTERNAL_MODE_BACK			 ? data->back_count
																 : total - data->front_count - data->back_count;
	// Negative indices count from the end of the section: with 3 plain children, -1 means 2.
	const int wanted = p_to_index < 0 ? p_to_index + count : p_to_index;
	// One past the end is allowed, since a child that moves up leaves a gap.
	ERR_FAIL_INDEX_MSG(wanted, count + 1, vformat("Invalid new child index: %d.", p_to_index));
	const int from = index_of(p_child_node);
	// One past the end is brought back to the last place. With 1 front child and 3 plain ones,
	// index 3 becomes 2 and then place 1 + 2 = 3 in the whole list.
	const int to = first + std::min(wanted, count - 1);
	if (from == to) {
		return;
	}
	// The place is meant for the list after the move, so it needs no correction for the gap that
	// the erase leaves.
	data->children.erase(data->children.begin() + from);
	data->children.insert(data->children.begin() + to, p_child_node);
	data->indices_valid = false;
	if (data->tree) {
		order_may_have_changed(data->tree);
		// Only children between the two places have changed their order, so just their branches
		// can make a group unsorted. Children before and behind that stretch keep their order.
		for (int i = std::min(from, to); i <= std::max(from, to); i++) {
			groups_may_be_unsorted(data->children[i]);
		}
	}
	// Taken before the signal, since a listener may free this node. The later steps ask it again,
	// because the notification to the child may do the same.
	const Watched self(this);
	if (SceneTree *tree = data->tree) {
		tree->emit_signal(tree_names().tree_changed);
	}
	if (!self.still_here()) {
		return;
	}
	tell(p_child_node, NOTIFICATION_MOVED_IN_PARENT);
	if (self.still_here()) {
		tell_child_order_changed(this);
	}
}

int32_t Node::get_child_count(bool p_include_internal) const {
	const int total = (int)data->children.size();
	return p_include_internal ? total : total - data->front_count - data->back_count;
}

TypedArray<Node> Node::get_children(bool p_include_internal) const {
	TypedArray<Node> found;
	// Leaving out internal children takes both numbers: the start passes over the front ones, and
	// the smaller count stops before the back ones.
	const int first = p_include_internal ? 0 : data->front_count;
	const int count = get_child_count(p_include_internal);
	found.resize(count);
	for (int i = 0; i < count; i++) {
		found[i] = data->children[first + i];
	}
	return found;
}

Node *Node::get_child(int32_t p_idx, bool p_include_internal) const {
	const int count = get_child_count(p_include_internal);
	// With 4 children, -1 becomes 3. An index below -4 stays negative and fails the check that
	// follows.
	const int index = p_idx < 0 ? p_idx + count : p_idx;
	ERR_FAIL_INDEX_V(index, count, nullptr);
	return data->children[(p_include_internal ? 0 : data->front_count) + index];
}

int32_t Node::get_index(bool p_include_internal) const {
	ERR_FAIL_COND_V_MSG(!p_include_internal && data->internal_mode != INTERNAL_MODE_DISABLED, -1,
			"Node is internal. Can't get index with 'include_internal' being false.");
	const int index = index_of(this);
	// A negative index is returned before data->parent is read, since a node without a parent has
	// no front children to subtract. With 2 internal front children, the child at place 3 has the
	// plain index 1.
	return index < 0 || p_include_internal ? index : index - data->parent->data->front_count;
}

Node *Node::get_parent() const { return data->parent; }

// Finding nodes.

Node *Node::get_node_or_null(const NodePath &p_path) const {
	if (p_path.is_empty()) {
		return nullptr;
	}
	ERR_FAIL_COND_V_MSG(!data->tree && p_path.is_absolute(), nullptr,
			"Can't use get_node() with absolute paths from outside the active scene tree.");
	const int64_t count = p_path.get_name_count();
	const Node *current = this;
	int64_t step = 0;
	// An absolute path starts at the topmost node, wherever this one stands, and its first name
	// has to be that node's own. For /root/Main the loop below therefore begins with Main.
	if (p_path.is_absolute()) {
		while (current->data->parent) {
			current = current->data->parent;
		}
		if (count == 0 || p_path.get_name(0) != current->data->name) {
			return nullptr;
		}
		step = 1;
	}
	// Going up from the topmost node makes current null, which ends the loop and is returned as
	// not found.
	for (; step < count && current; step++) {
		const StringName name = p_path.get_name(step);
		if (name == tree_names().here) {
			continue;
		}
		if (name == tree_names().up) {
			current = current->data->parent;
		} else if (const Node *child = child_named(current, name)) {
			current = child;
		} else if (!name.begins_with("%")) {
			return nullptr;
		} else {
			// Looked up with the % still on, so the keys must hold it too. First come the names
			// that this node keeps as an owner, then those that its own owner keeps, which lets
			// the nodes of one scene find each other.
			const auto &own = current->data->unique_names;
			auto found = own.find(name);
			if (found != own.end()) {
				current = found->second;
				continue;
			}
			if (!current->data->owner) {
				return nullptr;
			}
			const auto &beside = current->data->owner->data->unique_names;
			found = beside.find(name);
			current = found == beside.end() ? nullptr : found->second;
		}
	}
	return const_cast<Node *>(current);
}

// The strict form that scripts know as get_node: an empty path or a missing node is an error here,
// and the message says from where the search began.
Node *Node::get_node_internal(const NodePath &p_path) const {
	Node *node = get_node_or_null(p_path);
	ERR_FAIL_COND_V_MSG(!node, nullptr,
			p_path.is_absolute()
					? vformat("Node not found: \"%s\" (absolute path attempted from \"%s\").", p_path, described(this))
					: vformat("Node not found: \"%s\" (relative to \"%s\").", p_path, described(this)));
	return node;
}

bool Node::has_node(const NodePath &p_path) const { return get_node_or_null(p_path) != nullptr; }

Node *Node::find_child(const String &p_pattern, bool p_recursive, bool p_owned) const {
	ERR_FAIL_COND_V(p_pattern.is_empty(), nullptr);
	Node *first = nullptr;
	search(this, p_pattern, String(), p_recursive, p_owned, [&](Node *p_found) {
		first = p_found;
		// True ends the search at the first match.
		return true;
	});
	return first;
}

TypedArray<Node> Node::find_children(
		const String &p_pattern, const String &p_type, bool p_recursive, bool p_owned) const {
	TypedArray<Node> all;
	// One of the two may be empty and then fits everything, but not both.
	ERR_FAIL_COND_V(p_pattern.is_empty() && p_type.is_empty(), all);
	search(this, p_pattern, p_type, p_recursive, p_owned, [&](Node *p_found) {
		all.push_back(p_found);
		// False keeps the search going, so every match is gathered.
		return false;
	});
	return all;
}

Node *Node::find_parent(const String &p_pattern) const {
	Node *above = data->parent;
	while (above && !above->get_name().match(p_pattern)) {
		above = above->data->parent;
	}
	return above;
}

bool Node::is_ancestor_of(Node *p_node) const {
	ERR_FAIL_NULL_V(p_node, false);
	// Starts at the parent, so a node isn't its own ancestor. Only parent links are used, which
	// makes this work outside the tree too.
	const Node *above = p_node->data->parent;
	while (above && above != this) {
		above = above->data->parent;
	}
	return above != nullptr;
}

/// Whether this node comes later in the tree. Both climb to one depth, then to a common parent.
bool Node::is_greater_than(Node *p_node) const {
	ERR_FAIL_NULL_V(p_node, false);
	const Node *a = this;
	const Node *b = p_node;
	// A negative depth marks a node outside the tree, where no order is defined.
	ERR_FAIL_COND_V(a->data->depth < 0 || b->data->depth < 0, false);
	while (a->data->depth > b->data->depth) {
		a = a->data->parent;
	}
	while (b->data->depth > a->data->depth) {
		b = b->data->parent;
	}
	// They met, so one stands above the other, and the deeper one comes later, as parents go
	// before their children. A node compared with itself has equal depths and gives false.
	if (a == b) {
		return data->depth > p_node->data->depth;
	}
	// Both are at one depth now and climb in step until they are siblings, whose places decide.
	// For /root/A/X and /root/B the first climbs to A, and then A and B are compared.
	while (a->data->parent != b->data->parent) {
		a = a->data->parent;
		b = b->data->parent;
	}
	return index_of(a) > index_of(b);
}

NodePath Node::get_path() const {
	ERR_FAIL_COND_V_MSG(!is_inside_tree(), NodePath(), "Cannot get path of node as it is not in a scene tree.");
	String path;
	for (const Node *node = this; node; node = node->data->parent) {
		// Built from the node upwards, each name going in front: /Main first, then /root/Main.
		path = "/" + node->data->name + path;
	}
	return path;
}

NodePath Node::get_path_to(Node *p_node, bool p_use_unique_path) const {
	ERR_FAIL_NULL_V(p_node, NodePath());
	if (p_node == this) {
		return NodePath(".");
	}
	// This node itself is the first entry, so a target below it is met at place 0 and needs no
	// steps up.
	std::vector<const Node *> above;
	for (const Node *node = this; node; node = node->data->parent) {
		above.push_back(node);
	}
	String down;
	const Node *common = p_node;
	auto met = above.end();
	// Climbs from the target until it reaches a node in the list. The assignment keeps the place
	// where they met, which tells how many steps up the path needs.
	while (common && (met = std::find(above.begin(), above.end(), common)) == above.end()) {
		// Usable only if the owner is this node or this node's owner, as those are the two tables
		// that get_node_or_null searches. The nearest such node on the way up ends the search, and
		// the names below it are added behind.
		const bool unique = common->data->unique_name_in_owner && common->data->owner &&
				(common->data->owner == this || common->data->owner == data->owner);
		if (p_use_unique_path && unique) {
			return NodePath("%" + common->data->name + down);
		}
		down = "/" + common->data->name + down;
		common = common->data->parent;
	}
	// No common node means that the two stand in separate trees, so no path can lead from one to
	// the other.
	ERR_FAIL_NULL_V(common, NodePath());
	const int64_t steps_up = met - above.begin();
	// For a sibling B, steps_up is 1 and down is /B, which gives ../B. Two steps up give ../../B.
	// For a child, down is /B with no steps, and only its leading slash is cut off. A path to the
	// parent is just .. with nothing behind it.
	const String path = steps_up ? String("..") + String("/..").repeat(steps_up - 1) + down : down.substr(1);
	return NodePath(path);
}

// Where a node is.

bool Node::is_inside_tree() const { return data->tree != nullptr; }

SceneTree *Node::get_tree() const { return data->tree; }

Viewport *Node::get_viewport() const { return data->viewport; }

Window *Node::get_window() const {
	// Starts at this node, so a window gives itself.
	for (const Node *node = this; node; node = node->data->parent) {
		if (const Window *window = cast_to<Window>(node)) {
			return const_cast<Window *>(window);
		}
	}
	return nullptr;
}

bool Node::is_part_of_edited_scene() const {
	if (!data->tree || !Engine::get_singleton()->is_editor_hint()) {
		return false;
	}
	const Node *scene = data->tree->get_edited_scene_root();
	return scene && (scene == this || scene->is_ancestor_of(const_cast<Node *>(this)));
}

// The flag is true while the ready notification is still owed. request_ready raises it again, and
// from then on this gives false until the flag is lowered.
bool Node::is_node_ready() const { return !data->ready_first; }

void Node::request_ready() { data->ready_first = true; }

void Node::queue_free() {
	// A node outside the tree has no tree of its own, so the current one takes it into its queue.
	// The node isn't freed within this call.
	SceneTree *tree = data->tree ? data->tree : TreeAccess::current_tree();
	ERR_FAIL_NULL_MSG(tree, "Can't queue free a node when no SceneTree is available.");
	tree->queue_delete(this);
}

// Groups and owners.

void Node::add_to_group(const StringName &p_group, bool p_persistent) {
	ERR_FAIL_COND(p_group.is_empty());
	// A second call changes nothing, so persistent keeps the value of the first.
	if (is_in_group(p_group)) {
		return;
	}
	data->groups.push_back({p_group, p_persistent});
	// Inside the tree, membership is kept twice, in the node and in the tree's group, and both
	// must change together. Outside it only the node's own list counts.
	if (data->tree) {
		TreeAccess::of(data->tree).groups[p_group].add(this);
	}
}

void Node::remove_from_group(const StringName &p_group) {
	const auto found = std::find_if(data->groups.begin(), data->groups.end(),
			[&](const NodeData::Membership &p_membership) { return p_membership.name == p_group; });
	ERR_FAIL_COND(found == data->groups.end());
	data->groups.erase(found);
	if (data->tree) {
		TreeAccess::of(data->tree).groups[p_group].remove(this);
	}
}

bool Node::is_in_group(const StringName &p_group) const {
	return std::any_of(data->groups.begin(), data->groups.end(),
			[&](const NodeData::Membership &p_membership) { return p_membership.name == p_group; });
}

TypedArray<StringName> Node::get_groups() const {
	TypedArray<StringName> found;
	for (const NodeData::Membership &membership : data->groups) {
		found.push_back(membership.name);
	}
	return found;
}

void Node::set_owner(Node *p_owner) {
	// The old owner goes before the new one is checked, so a refused owner leaves the node with
	// none. Passing null uses this to clear the owner.
	if (data->owner) {
		TreeAccess::clean_up_owner(this);
	}
	ERR_FAIL_COND(p_owner == this);
	if (!p_owner) {
		return;
	}
	ERR_FAIL_COND_MSG(!p_owner->is_ancestor_of(this), "Invalid owner. Owner must be an ancestor in the tree.");
	TreeAccess::take_owner(this, p_owner);
}

Node *Node::get_owner() const { return data->owner; }

void Node::set_unique_name_in_owner(bool p_enable) {
	if (data->unique_name_in_owner == p_enable) {
		return;
	}
	// The unique name is released while the flag is still set, and taken only after it has been
	// set anew. Without an owner there is no table to enter, and just the flag changes.
	if (data->unique_name_in_owner && data->owner) {
		TreeAccess::release_unique_name(this);
	}
	data->unique_name_in_owner = p_enable;
	if (p_enable && data->owner) {
		TreeAccess::take_unique_name(this);
	}
}

bool Node::is_unique_name_in_owner() const { return data->unique_name_in_owner; }

// Processing.

void Node::set_process(bool p_enable) { TreeAccess::set_processing(this, Frame::IDLE, false, p_enable); }
bool Node::is_processing() const { return data->processes[(int)Frame::IDLE]; }
void Node::set_physics_process(bool p_enable) { TreeAccess::set_processing(this, Frame::PHYSICS, false, p_enable); }
bool Node::is_physics_processing() const { return data->processes[(int)Frame::PHYSICS]; }
void Node::set_process_internal(bool p_enable) { TreeAccess::set_processing(this, Frame::IDLE, true, p_enable); }
bool Node::is_processing_internal() const { return data->processes_internally[(int)Frame::IDLE]; }
void Node::set_physics_process_internal(bool p_enable) {
	TreeAccess::set_processing(this, Frame::PHYSICS, true, p_enable);
}
bool Node::is_physics_processing_internal() const { return data->processes_internally[(int)Frame::PHYSICS]; }
double Node::get_process_delta_time() const {
	// Outside the tree there is no frame to measure, so the time is 0.
	return data->tree ? TreeAccess::of(data->tree).delta[(int)Frame::IDLE] : 0.0;
}
double Node::get_physics_process_delta_time() const {
	return data->tree ? TreeAccess::of(data->tree).delta[(int)Frame::PHYSICS] : 0.0;
}
void Node::set_process_priority(int32_t p_priority) { TreeAccess::set_priority(this, Frame::IDLE, p_priority); }
int32_t Node::get_process_priority() const { return data->priority[(int)Frame::IDLE]; }
void Node::set_physics_process_priority(int32_t p_priority) {
	TreeAccess::set_priority(this, Frame::PHYSICS, p_priority);
}
int32_t Node::get_physics_process_priority() const { return data->priority[(int)Frame::PHYSICS]; }

void Node::set_process_input(bool p_enable) { TreeAccess::set_takes_input(this, InputStage::INPUT, p_enable); }
bool Node::is_processing_input() const { return data->takes_input[(int)InputStage::INPUT]; }
void Node::set_process_shortcut_input(bool p_enable) {
	TreeAccess::set_takes_input(this, InputStage::SHORTCUT, p_enable);
}
bool Node::is_processing_shortcut_input() const { return data->takes_input[(int)InputStage::SHORTCUT]; }
void Node::set_process_unhandled_input(bool p_enable) {
	TreeAccess::set_takes_input(this, InputStage::UNHANDLED, p_enable);
}
bool Node::is_processing_unhandled_input() const { return data->takes_input[(int)InputStage::UNHANDLED]; }
void Node::set_process_unhandled_key_input(bool p_enable) {
	TreeAccess::set_takes_input(this, InputStage::UNHANDLED_KEY, p_enable);
}
bool Node::is_processing_unhandled_key_input() const { return data->takes_input[(int)InputStage::UNHANDLED_KEY]; }

void Node::set_process_mode(Node::ProcessMode p_mode) {
	if (data->process_mode == p_mode) {
		return;
	}
	// Outside the tree only the wish is stored: there is no one to notify, and the mode's owner
	// depends on the parent the node will have.
	if (!data->tree) {
		data->process_mode = p_mode;
		return;
	}
	ERR_FAIL_COND_MSG(
			p_mode == PROCESS_MODE_INHERIT && !data->parent, "The root node can't be set to Inherit process mode.");
	// Both states are read before the mode changes and again after it, so that only a real change
	// sends a notification.
	const bool could_process = can_process();
	const bool was_enabled = TreeAccess::enabled(this);
	// The mode's owner is the node whose own mode holds here. On inheriting it is taken over from
	// the parent, which already knows it, so no climb is needed.
	Node *mode_owner = p_mode == PROCESS_MODE_INHERIT ? data->parent->data->mode_owner : this;
	data->process_mode = p_mode;
	data->mode_owner = mode_owner;
	const bool processes_now = can_process();
	const bool enabled_now = TreeAccess::enabled(this);
	// Zero stands for no change. In a paused tree, going from pausable to always gives
	// could_process false and processes_now true, so the nodes hear UNPAUSED; if both modes count
	// as enabled, the other value stays 0.
	const int pause_change = could_process == processes_now ? 0
			: processes_now									? NOTIFICATION_UNPAUSED
															: NOTIFICATION_PAUSED;
	const int enabled_change = was_enabled == enabled_now ? 0
			: enabled_now								  ? NOTIFICATION_ENABLED
														  : NOTIFICATION_DISABLED;
	// Kept in a local, since the notifications sent by the next call may free this node.
	SceneTree *tree = data->tree;
	pass_on_mode_owner(this, mode_owner, pause_change, enabled_change);
	tree->emit_signal("tree_process_mode_changed");
}

Node::ProcessMode Node::get_process_mode() const { return data->process_mode; }

bool Node::can_process() const {
	ERR_FAIL_COND_V(!is_inside_tree(), false);
	return TreeAccess::can_process(this, data->tree->is_paused());
}

void Node::set_physics_interpolation_mode(Node::PhysicsInterpolationMode p_mode) { data->interpolation_mode = p_mode; }
Node::PhysicsInterpolationMode Node::get_physics_interpolation_mode() const { return data->interpolation_mode; }
bool Node::is_physics_interpolated() const {
	const Node *node = this;
	// Climbs to the nearest node that doesn't inherit. If even the topmost one inherits, the
	// result is true, as only an explicit off gives false.
	while (node->data->interpolation_mode == PHYSICS_INTERPOLATION_MODE_INHERIT && node->data->parent) {
		node = node->data->parent;
	}
	return node->data->interpolation_mode != PHYSICS_INTERPOLATION_MODE_OFF;
}
bool Node::is_physics_interpolated_and_enabled() const {
	// Uses the current tree, not the node's own, so a node outside the tree gets an answer too.
	const SceneTree *tree = TreeAccess::current_tree();
	return tree && tree->is_physics_interpolation_enabled() && is_physics_interpolated();
}
void Node::reset_physics_interpolation() {
	if (data->tree && data->tree->is_physics_interpolation_enabled()) {
		propagate_notification(NOTIFICATION_RESET_PHYSICS_INTERPOLATION);
	}
}

// Walks over a node and all below it.

void Node::propagate_notification(int32_t p_what) {
	const Watched self(this);
	// Holds the list of children still: handlers that try to add, remove or move children of this
	// node are refused until the walk is over. It is a counter because walks can be nested.
	data->blocked++;
	// The node is gone here and its counter with it, so there is nothing to lower.
	if (!tell(this, p_what)) {
		return;
	}
	{
		// The braces end the walk before the node is asked for and touched again.
		ChildWalk walk(this);
		while (Node *child = walk.next()) {
			child->propagate_notification(p_what);
		}
	}
	if (self.still_here()) {
		data->blocked--;
	}
}

void Node::propagate_call(const StringName &p_method, const Array &p_args, bool p_parent_first) {
	const Watched self(this);
	data->blocked++;
	// Each node is asked for itself, so those without the method are passed over but their
	// children are still called.
	if (p_parent_first && has_method(p_method)) {
		callv(p_method, p_args);
	}
	if (self.still_here()) {
		ChildWalk walk(this);
		while (Node *child = walk.next()) {
			child->propagate_call(p_method, p_args, p_parent_first);
		}
	}
	// With p_parent_first false the children have had their turn by now, so the calls run from the
	// bottom up. One of them may have freed this node.
	if (self.still_here() && !p_parent_first && has_method(p_method)) {
		callv(p_method, p_args);
	}
	if (self.still_here()) {
		data->blocked--;
	}
}

void Node::print_tree() { UtilityFunctions::print(get_tree_string()); }

void Node::print_tree_pretty() { UtilityFunctions::print(get_tree_string_pretty()); }

static String tree_lines(const Node *p_top, Node *p_node) {
	// The path is taken from the top of the printout, not from the root, so the first line is a
	// dot and the others look like A and A/B.
	String lines = String(p_top->get_path_to(p_node)) + "\n";
	for (Node *child : TreeAccess::of(p_node).children) {
		lines += tree_lines(p_top, child);
	}
	return lines;
}

String Node::get_tree_string() { return tree_lines(this, this); }

static String pretty_tree_lines(const Node *p_node, const String &p_indent, bool p_last) {
	String lines = p_indent + String::utf8(p_last ? " ┖╴" : " ┠╴") + p_node->get_name() + "\n";
	const std::vector<Node *> &children = TreeAccess::of(p_node).children;
	for (const Node *child : children) {
		// Under the last child the indent goes on with blanks, under the others with an upright
		// line that leads to the next sibling. Each level adds to what it got from above.
		lines += pretty_tree_lines(child, p_indent + String::utf8(p_last ? "   " : " ┃ "), child == children.back());
	}
	return lines;
}

String Node::get_tree_string_pretty() { return pretty_tree_lines(this, String(), true); }

Node *Node::duplicate(int32_t p_flags) const { return engine::copy_of(this, p_flags); }

void Node::replace_by(Node *p_node, bool p_keep_groups) {
	ERR_FAIL_NULL(p_node);
	// The new node must have no parent, as add_child below would refuse it otherwise.
	ERR_FAIL_COND(p_node->data->parent);
	emit_signal(tree_names().replacing_by, p_node);
	if (p_keep_groups) {
		for (const NodeData::Membership &membership : data->groups) {
			p_node->add_to_group(membership.name, membership.persistent);
		}
	}
	// Owner and name are read while the node is still in place, since leaving the parent may
	// change the owner.
	Node *owner = data->owner;
	const StringName name = data->name;
	if (Node *parent = data->parent) {
		const int index = get_index();
		parent->remove_child(this);
		// Named only after the old node has left, so that the two don't compete for one name among
		// the siblings.
		p_node->set_name(name);
		parent->add_child(p_node);
		parent->move_child(p_node, index);
		if (owner && owner != p_node) {
			p_node->set_owner(owner);
		}
	}
	// Takes the first child each time and adds it at the end of the new node, which keeps the
	// children in order.
	while (get_child_count()) {
		Node *child = get_child(0);
		// Read before the child is removed. Children that this node owned go over to the new one,
		// and those with another owner keep it.
		Node *child_owner = child->data->owner;
		remove_child(child);
		p_node->add_child(child);
		if (child_owner) {
			child->set_owner(child_owner == this ? p_node : child_owner);
		}
	}
	p_node->set_scene_file_path(get_scene_file_path());
}

// Plain values.

void Node::set_scene_file_path(const String &p_scene_file_path) { data->scene_file_path = p_scene_file_path; }
String Node::get_scene_file_path() const { return data->scene_file_path; }
void Node::set_editor_description(const String &p_editor_description) {
	data->editor_description = p_editor_description;
}
String Node::get_editor_description() const { return data->editor_description; }
void Node::set_auto_translate_mode(Node::AutoTranslateMode p_mode) { data->translate_mode = p_mode; }
Node::AutoTranslateMode Node::get_auto_translate_mode() const { return data->translate_mode; }
bool Node::can_auto_translate() const {
	const Node *node = this;
	// The nearest node that doesn't inherit decides. If all up to the top inherit, translation is
	// on.
	while (node->data->translate_mode == AUTO_TRANSLATE_MODE_INHERIT && node->data->parent) {
		node = node->data->parent;
	}
	return node->data->translate_mode != AUTO_TRANSLATE_MODE_DISABLED;
}
String Node::atr(const String &p_message, const StringName &p_context) const {
	return can_auto_translate() ? tr(p_message, p_context) : p_message;
}
void Node::update_configuration_warnings() {
	// Outside the tree nobody is told, as the signal belongs to the tree.
	if (data->tree) {
		data->tree->emit_signal("node_configuration_warning_changed", this);
	}
}

Ref<Tween> Node::create_tween() {
	SceneTree *tree = data->tree ? data->tree : TreeAccess::current_tree();
	ERR_FAIL_NULL_V_MSG(tree, Ref<Tween>(), "No available SceneTree to create the Tween.");
	Ref<Tween> tween = tree->create_tween();
	// Bound to the node, so the tween doesn't outlive it.
	tween->bind_node(this);
	return tween;
}

void Node::_bind_methods() {
	ClassDB::bind_method(D_METHOD("add_sibling", "sibling", "force_readable_name"), &Node::add_sibling, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("set_name", "name"), &Node::set_name);
	ClassDB::bind_method(D_METHOD("get_name"), &Node::get_name);
	ClassDB::bind_method(D_METHOD("add_child", "node", "force_readable_name", "internal"), &Node::add_child,
			DEFVAL(false), DEFVAL(INTERNAL_MODE_DISABLED));
	ClassDB::bind_method(D_METHOD("remove_child", "node"), &Node::remove_child);
	ClassDB::bind_method(D_METHOD("reparent", "new_parent", "keep_global_transform"), &Node::reparent, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("get_child_count", "include_internal"), &Node::get_child_count, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_children", "include_internal"), &Node::get_children, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_child", "idx", "include_internal"), &Node::get_child, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("has_node", "path"), &Node::has_node);
	ClassDB::bind_method(D_METHOD("get_node_or_null", "path"), &Node::get_node_or_null);
	ClassDB::bind_method(D_METHOD("get_parent"), &Node::get_parent);
	ClassDB::bind_method(
			D_METHOD("find_child", "pattern", "recursive", "owned"), &Node::find_child, DEFVAL(true), DEFVAL(true));
	ClassDB::bind_method(D_METHOD("find_children", "pattern", "type", "recursive", "owned"), &Node::find_children,
			DEFVAL(String()), DEFVAL(true), DEFVAL(true));
	ClassDB::bind_method(D_METHOD("find_parent", "pattern"), &Node::find_parent);
	ClassDB::bind_method(D_METHOD("is_inside_tree"), &Node::is_inside_tree);
	ClassDB::bind_method(D_METHOD("is_part_of_edited_scene"), &Node::is_part_of_edited_scene);
	ClassDB::bind_method(D_METHOD("is_ancestor_of", "node"), &Node::is_ancestor_of);
	ClassDB::bind_method(D_METHOD("is_greater_than", "node"), &Node::is_greater_than);
	ClassDB::bind_method(D_METHOD("get_path"), &Node::get_path);
	ClassDB::bind_method(D_METHOD("get_path_to", "node", "use_unique_path"), &Node::get_path_to, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("add_to_group", "group", "persistent"), &Node::add_to_group, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("remove_from_group", "group"), &Node::remove_from_group);
	ClassDB::bind_method(D_METHOD("is_in_group", "group"), &Node::is_in_group);
	ClassDB::bind_method(D_METHOD("move_child", "child_node", "to_index"), &Node::move_child);
	ClassDB::bind_method(D_METHOD("get_groups"), &Node::get_groups);
	ClassDB::bind_method(D_METHOD("set_owner", "owner"), &Node::set_owner);
	ClassDB::bind_method(D_METHOD("get_owner"), &Node::get_owner);
	ClassDB::bind_method(D_METHOD("get_index", "include_internal"), &Node::get_index, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("print_tree"), &Node::print_tree);
	ClassDB::bind_method(D_METHOD("print_tree_pretty"), &Node::print_tree_pretty);
	ClassDB::bind_method(D_METHOD("get_tree_string"), &Node::get_tree_string);
	ClassDB::bind_method(D_METHOD("get_tree_string_pretty"), &Node::get_tree_string_pretty);
	ClassDB::bind_method(D_METHOD("set_scene_file_path", "scene_file_path"), &Node::set_scene_file_path);
	ClassDB::bind_method(D_METHOD("get_scene_file_path"), &Node::get_scene_file_path);
	ClassDB::bind_method(D_METHOD("propagate_notification", "what"), &Node::propagate_notification);
	ClassDB::bind_method(D_METHOD("propagate_call", "method", "args", "parent_first"), &Node::propagate_call,
			DEFVAL(Array()), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("set_physics_process", "enable"), &Node::set_physics_process);
	ClassDB::bind_method(D_METHOD("get_physics_process_delta_time"), &Node::get_physics_process_delta_time);
	ClassDB::bind_method(D_METHOD("is_physics_processing"), &Node::is_physics_processing);
	ClassDB::bind_method(D_METHOD("get_process_delta_time"), &Node::get_process_delta_time);
	ClassDB::bind_method(D_METHOD("set_process", "enable"), &Node::set_process);
	ClassDB::bind_method(D_METHOD("set_process_priority", "priority"), &Node::set_process_priority);
	ClassDB::bind_method(D_METHOD("get_process_priority"), &Node::get_process_priority);
	ClassDB::bind_method(D_METHOD("set_physics_process_priority", "priority"), &Node::set_physics_process_priority);
	ClassDB::bind_method(D_METHOD("get_physics_process_priority"), &Node::get_physics_process_priority);
	ClassDB::bind_method(D_METHOD("is_processing"), &Node::is_processing);
	ClassDB::bind_method(D_METHOD("set_process_input", "enable"), &Node::set_process_input);
	ClassDB::bind_method(D_METHOD("is_processing_input"), &Node::is_processing_input);
	ClassDB::bind_method(D_METHOD("set_process_shortcut_input", "enable"), &Node::set_process_shortcut_input);
	ClassDB::bind_method(D_METHOD("is_processing_shortcut_input"), &Node::is_processing_shortcut_input);
	ClassDB::bind_method(D_METHOD("set_process_unhandled_input", "enable"), &Node::set_process_unhandled_input);
	ClassDB::bind_method(D_METHOD("is_processing_unhandled_input"), &Node::is_processing_unhandled_input);
	ClassDB::bind_method(D_METHOD("set_process_unhandled_key_input", "enable"), &Node::set_process_unhandled_key_input);
	ClassDB::bind_method(D_METHOD("is_processing_unhandled_key_input"), &Node::is_processing_unhandled_key_input);
	ClassDB::bind_method(D_METHOD("set_process_mode", "mode"), &Node::set_process_mode);
	ClassDB::bind_method(D_METHOD("get_process_mode"), &Node::get_process_mode);
	ClassDB::bind_method(D_METHOD("can_process"), &Node::can_process);
	ClassDB::bind_method(D_METHOD("set_process_internal", "enable"), &Node::set_process_internal);
	ClassDB::bind_method(D_METHOD("is_processing_internal"), &Node::is_processing_internal);
	ClassDB::bind_method(D_METHOD("set_physics_process_internal", "enable"), &Node::set_physics_process_internal);
	ClassDB::bind_method(D_METHOD("is_physics_processing_internal"), &Node::is_physics_processing_internal);
	ClassDB::bind_method(D_METHOD("set_physics_interpolation_mode", "mode"), &Node::set_physics_interpolation_mode);
	ClassDB::bind_method(D_METHOD("get_physics_interpolation_mode"), &Node::get_physics_interpolation_mode);
	ClassDB::bind_method(D_METHOD("is_physics_interpolated"), &Node::is_physics_interpolated);
	ClassDB::bind_method(D_METHOD("is_physics_interpolated_and_enabled"), &Node::is_physics_interpolated_and_enabled);
	ClassDB::bind_method(D_METHOD("reset_physics_interpolation"), &Node::reset_physics_interpolation);
	ClassDB::bind_method(D_METHOD("set_auto_translate_mode", "mode"), &Node::set_auto_translate_mode);
	ClassDB::bind_method(D_METHOD("get_auto_translate_mode"), &Node::get_auto_translate_mode);
	ClassDB::bind_method(D_METHOD("can_auto_translate"), &Node::can_auto_translate);
	ClassDB::bind_method(D_METHOD("get_window"), &Node::get_window);
	ClassDB::bind_method(D_METHOD("get_tree"), &Node::get_tree);
	ClassDB::bind_method(D_METHOD("create_tween"), &Node::create_tween);
	ClassDB::bind_method(D_METHOD("duplicate", "flags"), &Node::duplicate, DEFVAL(15));
	ClassDB::bind_method(D_METHOD("replace_by", "node", "keep_groups"), &Node::replace_by, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_viewport"), &Node::get_viewport);
	ClassDB::bind_method(D_METHOD("queue_free"), &Node::queue_free);
	ClassDB::bind_method(D_METHOD("request_ready"), &Node::request_ready);
	ClassDB::bind_method(D_METHOD("is_node_ready"), &Node::is_node_ready);
	ClassDB::bind_method(D_METHOD("set_editor_description", "editor_description"), &Node::set_editor_description);
	ClassDB::bind_method(D_METHOD("get_editor_description"), &Node::get_editor_description);
	ClassDB::bind_method(D_METHOD("set_unique_name_in_owner", "enable"), &Node::set_unique_name_in_owner);
	ClassDB::bind_method(D_METHOD("is_unique_name_in_owner"), &Node::is_unique_name_in_owner);
	ClassDB::bind_method(D_METHOD("atr", "message", "context"), &Node::atr, DEFVAL(StringName()));
	ClassDB::bind_method(D_METHOD("update_configuration_warnings"), &Node::update_configuration_warnings);
	// Scripts get the strict version under the plain name; the lenient one is bound above as
	// get_node_or_null.
	ClassDB::bind_method(D_METHOD("get_node", "path"), &Node::get_node_internal);

	// With no usage flags the name is neither stored nor shown as a property, though scripts can
	// still read and set it.
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "name", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE), "set_name",
			"get_name");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "unique_name_in_owner", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR),
			"set_unique_name_in_owner", "is_unique_name_in_owner");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "scene_file_path", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_scene_file_path", "get_scene_file_path");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "owner", PROPERTY_HINT_RESOURCE_TYPE, "Node", PROPERTY_USAGE_NONE),
			"set_owner", "get_owner");
	// Properties that begin with this prefix are grouped together. That is why the physics
	// priority is called process_physics_priority here, while its methods say
	// physics_process_priority.
	ADD_GROUP("Process", "process_");
	// The words must stand in the order of the ProcessMode values, since the choice is stored as a
	// number.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_mode", PROPERTY_HINT_ENUM,
						 "Inherit,Pausable,When Paused,Always,Disabled"),
			"set_process_mode", "get_process_mode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_priority"), "set_process_priority", "get_process_priority");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_physics_priority"), "set_physics_process_priority",
			"get_physics_process_priority");
	ADD_GROUP("Physics Interpolation", "physics_interpolation_");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "physics_interpolation_mode", PROPERTY_HINT_ENUM, "Inherit,On,Off"),
			"set_physics_interpolation_mode", "get_physics_interpolation_mode");
	ADD_GROUP("Auto Translate", "auto_translate_");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "auto_translate_mode", PROPERTY_HINT_ENUM, "Inherit,Always,Disabled"),
			"set_auto_translate_mode", "get_auto_translate_mode");
	ADD_GROUP("Editor Description", "editor_");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "editor_description", PROPERTY_HINT_MULTILINE_TEXT),
			"set_editor_description", "get_editor_description");

	// One description serves all the signals below that pass a node.
	const PropertyInfo node(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Node");
	ADD_SIGNAL(MethodInfo("ready"));
	ADD_SIGNAL(MethodInfo("renamed"));
	ADD_SIGNAL(MethodInfo("tree_entered"));
	ADD_SIGNAL(MethodInfo("tree_exiting"));
	ADD_SIGNAL(MethodInfo("tree_exited"));
	ADD_SIGNAL(MethodInfo("child_entered_tree", node));
	ADD_SIGNAL(MethodInfo("child_exiting_tree", node));
	ADD_SIGNAL(MethodInfo("child_order_changed"));
	ADD_SIGNAL(MethodInfo("replacing_by", node));
	ADD_SIGNAL(MethodInfo("editor_description_changed", node));
	ADD_SIGNAL(MethodInfo("editor_state_changed"));

	BIND_CONSTANT(NOTIFICATION_ENTER_TREE);
	BIND_CONSTANT(NOTIFICATION_EXIT_TREE);
	BIND_CONSTANT(NOTIFICATION_MOVED_IN_PARENT);
	BIND_CONSTANT(NOTIFICATION_READY);
	BIND_CONSTANT(NOTIFICATION_PAUSED);
	BIND_CONSTANT(NOTIFICATION_UNPAUSED);
	BIND_CONSTANT(NOTIFICATION_PHYSICS_PROCESS);
	BIND_CONSTANT(NOTIFICATION_PROCESS);
	BIND_CONSTANT(NOTIFICATION_PARENTED);
	BIND_CONSTANT(NOTIFICATION_UNPARENTED);
	BIND_CONSTANT(NOTIFICATION_SCENE_INSTANTIATED);
	BIND_CONSTANT(NOTIFICATION_DRAG_BEGIN);
	BIND_CONSTANT(NOTIFICATION_DRAG_END);
	BIND_CONSTANT(NOTIFICATION_PATH_RENAMED);
	BIND_CONSTANT(NOTIFICATION_CHILD_ORDER_CHANGED);
	BIND_CONSTANT(NOTIFICATION_INTERNAL_PROCESS);
	BIND_CONSTANT(NOTIFICATION_INTERNAL_PHYSICS_PROCESS);
	BIND_CONSTANT(NOTIFICATION_POST_ENTER_TREE);
	BIND_CONSTANT(NOTIFICATION_DISABLED);
	BIND_CONSTANT(NOTIFICATION_ENABLED);
	BIND_CONSTANT(NOTIFICATION_RESET_PHYSICS_INTERPOLATION);
	BIND_CONSTANT(NOTIFICATION_EDITOR_PRE_SAVE);
	BIND_CONSTANT(NOTIFICATION_EDITOR_POST_SAVE);
	BIND_CONSTANT(NOTIFICATION_WM_MOUSE_ENTER);
	BIND_CONSTANT(NOTIFICATION_WM_MOUSE_EXIT);
	BIND_CONSTANT(NOTIFICATION_WM_WINDOW_FOCUS_IN);
	BIND_CONSTANT(NOTIFICATION_WM_WINDOW_FOCUS_OUT);
	BIND_CONSTANT(NOTIFICATION_WM_CLOSE_REQUEST);
	BIND_CONSTANT(NOTIFICATION_WM_GO_BACK_REQUEST);
	BIND_CONSTANT(NOTIFICATION_WM_SIZE_CHANGED);
	BIND_CONSTANT(NOTIFICATION_WM_DPI_CHANGE);
	BIND_CONSTANT(NOTIFICATION_VP_MOUSE_ENTER);
	BIND_CONSTANT(NOTIFICATION_VP_MOUSE_EXIT);
	BIND_CONSTANT(NOTIFICATION_OS_MEMORY_WARNING);
	BIND_CONSTANT(NOTIFICATION_TRANSLATION_CHANGED);
	BIND_CONSTANT(NOTIFICATION_WM_ABOUT);
	BIND_CONSTANT(NOTIFICATION_CRASH);
	BIND_CONSTANT(NOTIFICATION_OS_IME_UPDATE);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_RESUMED);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_PAUSED);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_FOCUS_IN);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_FOCUS_OUT);
	BIND_CONSTANT(NOTIFICATION_TEXT_SERVER_CHANGED);
	BIND_ENUM_CONSTANT(PROCESS_MODE_INHERIT);
	BIND_ENUM_CONSTANT(PROCESS_MODE_PAUSABLE);
	BIND_ENUM_CONSTANT(PROCESS_MODE_WHEN_PAUSED);
	BIND_ENUM_CONSTANT(PROCESS_MODE_ALWAYS);
	BIND_ENUM_CONSTANT(PROCESS_MODE_DISABLED);
	BIND_ENUM_CONSTANT(PHYSICS_INTERPOLATION_MODE_INHERIT);
	BIND_ENUM_CONSTANT(PHYSICS_INTERPOLATION_MODE_ON);
	BIND_ENUM_CONSTANT(PHYSICS_INTERPOLATION_MODE_OFF);
	BIND_ENUM_CONSTANT(DUPLICATE_SIGNALS);
	BIND_ENUM_CONSTANT(DUPLICATE_GROUPS);
	BIND_ENUM_CONSTANT(DUPLICATE_SCRIPTS);
	BIND_ENUM_CONSTANT(DUPLICATE_USE_INSTANTIATION);
	BIND_ENUM_CONSTANT(INTERNAL_MODE_DISABLED);
	BIND_ENUM_CONSTANT(INTERNAL_MODE_FRONT);
	BIND_ENUM_CONSTANT(INTERNAL_MODE_BACK);
	BIND_ENUM_CONSTANT(AUTO_TRANSLATE_MODE_INHERIT);
	BIND_ENUM_CONSTANT(AUTO_TRANSLATE_MODE_ALWAYS);
	BIND_ENUM_CONSTANT(AUTO_TRANSLATE_MODE_DISABLED);

	// Tells scripts and the editor which methods can be overridden and with what arguments. The
	// calls themselves come from elsewhere, such as _notification.
	ClassDB::add_virtual_method("Node", MethodInfo("_process", PropertyInfo(Variant::FLOAT, "delta")));
	ClassDB::add_virtual_method("Node", MethodInfo("_physics_process", PropertyInfo(Variant::FLOAT, "delta")));
	ClassDB::add_virtual_method("Node", MethodInfo("_enter_tree"));
	ClassDB::add_virtual_method("Node", MethodInfo("_exit_tree"));
	ClassDB::add_virtual_method("Node", MethodInfo("_ready"));
	ClassDB::add_virtual_method(
			"Node", MethodInfo(PropertyInfo(Variant::PACKED_STRING_ARRAY, ""), "_get_configuration_warnings"));
	const PropertyInfo event(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent");
	// The four input methods share one signature, a single event, so they are declared in a loop.
	for (const char *method : {"_input", "_shortcut_input", "_unhandled_input", "_unhandled_key_input"}) {
		ClassDB::add_virtual_method("Node", MethodInfo(method, event));
	}
}

} // namespace godot
