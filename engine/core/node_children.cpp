// The children of a node: their order, their names, and walks over them while user code changes both.
#include "core/tree_data.hpp"

#include <algorithm>

namespace engine {

/// From this many children on they are also found by a table of names.
constexpr size_t MANY_CHILDREN = 24;

// Gives all children their place anew. The numbers hold until indices_valid is cleared, so many
// removals in a row cost one renumbering at the next index_of().
static void number_children(NodeData &p_parent) {
	for (size_t i = 0; i < p_parent.children.size(); i++) {
		TreeAccess::of(p_parent.children[i]).index = (int)i;
	}
	p_parent.indices_valid = true;
}

// The place among the siblings, or -1 without a parent. It may renumber all siblings first, so the
// cost is linear after a change and constant otherwise.
int index_of(const Node *p_child) {
	const NodeData &child = TreeAccess::of(p_child);
	if (!child.parent) {
		return -1;
	}
	NodeData &parent = TreeAccess::of(child.parent);
	if (!parent.indices_valid) {
		number_children(parent);
	}
	return child.index;
}

Node *child_named(const Node *p_parent, const StringName &p_name) {
	const NodeData &parent = TreeAccess::of(p_parent);
	// Once the table has entries it alone decides, without a fallback to the list. It therefore
	// has to hold all children, which list_child() and unlist_child() see to.
	if (!parent.children_by_name.empty()) {
		const auto found = parent.children_by_name.find(p_name);
		return found == parent.children_by_name.end() ? nullptr : found->second;
	}
	for (Node *child : parent.children) {
		if (TreeAccess::of(child).name == p_name) {
			return child;
		}
	}
	return nullptr;
}

// The child has to be in the parent's list and have its final name by now: the table is filled
// from that list and keyed by the name. With 23 children there is no table, the 24th makes it for
// all of them.
void list_child(NodeData &p_parent, Node *p_child) {
	if (!p_parent.children_by_name.empty()) {
		p_parent.children_by_name[TreeAccess::of(p_child).name] = p_child;
		return;
	}
	if (p_parent.children.size() >= MANY_CHILDREN) {
		for (Node *child : p_parent.children) {
			p_parent.children_by_name[TreeAccess::of(child).name] = child;
		}
	}
}

// Has to run while the child still has the name it was listed under. The entry is dropped only if
// it leads to this child, as a sibling may have taken over the name. A shrinking parent keeps its
// table until the last entry is gone.
void unlist_child(NodeData &p_parent, Node *p_child) {
	const auto found = p_parent.children_by_name.find(TreeAccess::of(p_child).name);
	if (found != p_parent.children_by_name.end() && found->second == p_child) {
		p_parent.children_by_name.erase(found);
	}
}

// A child's own entry doesn't count, so it can keep the name it already has.
static bool name_taken(const Node *p_parent, const Node *p_child, const StringName &p_name) {
	const Node *other = child_named(p_parent, p_name);
	return other && other != p_child;
}

/// "Door", "Door2", "Door3"...
static StringName readable_name(const Node *p_parent, const Node *p_child, const StringName &p_wanted) {
	const StringName wanted = p_wanted.is_empty() ? StringName(p_child->get_class()) : p_wanted;
	if (!name_taken(p_parent, p_child, wanted)) {
		return wanted;
	}
	const String text = wanted;
	int64_t digits = 0;
	// Counts the digits at the end, at most 18 so that the number fits into 64 bits.
	while (digits < text.length() && digits < 18 && text[text.length() - 1 - digits] >= '0' &&
			text[text.length() - 1 - digits] <= '9') {
		digits++;
	}
	const String stem = text.left(text.length() - digits);
	// "Door" has no digits and goes on with 2. "Door09" has the stem "Door" and two digits, so the
	// number is 10 and the attempt "Door10". "Door007" becomes "Door008", as the padding keeps the
	// width.
	int64_t number = digits ? text.right(digits).to_int() + 1 : 2;
	StringName attempt;
	do {
		attempt = stem + String::num_int64(number).pad_zeros(digits);
		number++;
	} while (name_taken(p_parent, p_child, attempt));
	return attempt;
}

/// "@Node@7": quick, and kept for names that nobody asked for.
static StringName quick_name(const Node *p_child) {
	// All parents share the counter, so two calls don't give the same number and siblings needn't
	// be searched. It is raised before use, so the first name ends in 2.
	static int64_t counter = 1;
	counter++;
	return "@" + p_child->get_class() + "@" + String::num_int64(counter);
}

void give_name_among_siblings(Node *p_parent, Node *p_child, bool p_readable) {
	NodeData &child = TreeAccess::of(p_child);
	if (p_readable) {
		// A readable name is checked even if the child has one. Otherwise a name that is set and
		// free among the siblings stays as it is.
		child.name = readable_name(p_parent, p_child, child.name);
	} else if (child.name.is_empty() || name_taken(p_parent, p_child, child.name)) {
		child.name = quick_name(p_child);
	}
}

// Walks nest, and each keeps the ids of its children on one common stack.

static std::vector<uint64_t> &walked_ids() {
	static std::vector<uint64_t> ids;
	return ids;
}

// Takes down the ids of the children as they are now, so children added during the walk aren't
// visited. Walks have to end in the reverse order of their start, as the destructor cuts the
// common stack back to where this walk began.
ChildWalk::ChildWalk(const Node *p_parent, bool p_backwards) :
		parent(p_parent->get_instance_id()), first(walked_ids().size()), backwards(p_backwards) {
	const std::vector<Node *> &children = TreeAccess::of(p_parent).children;
	left = count = children.size();
	for (const Node *child : children) {
		walked_ids().push_back(child->get_instance_id());
	}
}

ChildWalk::~ChildWalk() { walked_ids().resize(first); }

Node *ChildWalk::next() {
	while (left) {
		// With three children, left runs 3, 2, 1. Forwards that gives the places 0, 1, 2 and
		// backwards 2, 1, 0.
		const size_t place = backwards ? left - 1 : count - left;
		left--;
		// Read by index each time, because a nested walk may grow the stack and move its memory. A
		// child that was freed or now has another parent is passed over.
		Node *child = static_cast<Node *>(ObjectDB::get_instance(walked_ids()[first + place]));
		const Node *above = child ? TreeAccess::of(child).parent : nullptr;
		if (above && above->get_instance_id() == parent) {
			return child;
		}
	}
	return nullptr;
}

// Groups.

void Group::add(Node *p_node) {
	nodes.push_back(p_node);
	// One node alone is in order. With more, the next in_tree_order() sorts, however many were
	// added before it.
	sorted = nodes.size() == 1;
}

// Erasing keeps the order of the others, so the sorted flag can stay as it is.
void Group::remove(Node *p_node) {
	const auto found = std::find(nodes.begin(), nodes.end(), p_node);
	if (found != nodes.end()) {
		nodes.erase(found);
	}
}

const std::vector<Node *> &Group::in_tree_order() {
	if (!sorted) {
		std::sort(nodes.begin(), nodes.end(),
				[](const Node *a, const Node *b) { return b->is_greater_than(const_cast<Node *>(a)); });
		sorted = true;
	}
	return nodes;
}

// Ids rather than pointers, so that a caller can look each node up again after user code may have
// freed some.
std::vector<uint64_t> Group::ids_in_tree_order() {
	std::vector<uint64_t> ids;
	ids.reserve(nodes.size());
	for (const Node *node : in_tree_order()) {
		ids.push_back(node->get_instance_id());
	}
	return ids;
}

} // namespace engine
