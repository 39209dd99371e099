// Where nodes stood at first; see the header.
#include "machine/first_places.h"

#include "common/by_object.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/unloading.h"

namespace {

struct FirstPlace {
	uint64_t parent = 0;
	StringName name;
};

/// By the node that was moved.
SCByObject<FirstPlace> &first_places() {
	static auto *const places = new SCByObject<FirstPlace>;
	return *places;
}

Node *first_parent_of(const Node *p_node) {
	const FirstPlace *first = first_places().find(p_node->get_instance_id());
	return first ? node_of(first->parent) : p_node->get_parent();
}

Node *first_child_of(const Node *p_parent, const StringName &p_name) {
	if (Node *child = p_parent->get_node_or_null(NodePath(String(p_name)))) {
		return child;
	}
	// Of several that have stood there one after the other, the first is meant. Ids grow.
	uint64_t first = 0;
	for (const auto &[id, place] : first_places()) {
		if ((!first || id < first) && place.parent == p_parent->get_instance_id() && place.name == p_name &&
				node_of(id)) {
			first = id;
		}
	}
	return node_of(first);
}

} // namespace

SC_AT_UNLOADING(first_places) { first_places().clear(); }

void note_first_place(const Node *p_node) {
	if (const uint64_t id = p_node->get_instance_id(); !first_places().find(id)) {
		first_places().of(id) = {id_of(p_node->get_parent()), p_node->get_name()};
	}
}

Node *node_that_was_at(Node *p_from, const NodePath &p_path) {
	Node *node = first_places().is_empty() || p_path.is_empty() || p_path.is_absolute() ? nullptr : p_from;
	for (int i = 0; node && i < p_path.get_name_count(); i++) {
		const StringName name = p_path.get_name(i);
		node = name == SC_NAME("..") ? first_parent_of(node) : first_child_of(node, name);
	}
	return node;
}

bool leads_up_from_moved(const Node *p_from, const NodePath &p_path) {
	const Node *node = first_places().is_empty() ? nullptr : p_from;
	for (int i = 0; node && i < p_path.get_name_count() && p_path.get_name(i) == SC_NAME(".."); i++) {
		if (first_parent_of(node) != node->get_parent()) {
			return true;
		}
		node = node->get_parent();
	}
	return false;
}
