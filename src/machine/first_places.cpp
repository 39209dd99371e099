// Where nodes stood at first; see the header.
#include "machine/first_places.h"

#include "common/by_object.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/unloading.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct Place {
	uint64_t node, parent;
	StringName name;
};
/// From the top of the tree down to a node. Some may be gone since, such as a bus that has let its passengers off.
using Way = std::vector<Place>;

/// By the node that was moved.
SCByObject<Way> &first_ways() {
	static auto *const ways = new SCByObject<Way>;
	return *ways;
}

Way first_way_to(const Node *p_node) {
	const uint64_t id = p_node->get_instance_id();
	if (const Way *noted = first_ways().find(id)) {
		return *noted;
	}
	const Node *parent = p_node->get_parent();
	Way way = parent ? first_way_to(parent) : Way();
	way.push_back({id, id_of(parent), p_node->get_name()});
	return way;
}

void for_each_noted_place(const auto &p_see) {
	for (const auto &[id, way] : first_ways()) {
		std::for_each(way.begin(), way.end(), p_see);
	}
}

uint64_t first_parent_of(uint64_t p_id) {
	if (const Way *noted = first_ways().find(p_id)) {
		return noted->back().parent;
	}
	if (const Node *node = node_of(p_id)) {
		return id_of(node->get_parent());
	}
	uint64_t parent = 0;
	for_each_noted_place([&](const Place &p_place) { parent = p_place.node == p_id ? p_place.parent : parent; });
	return parent;
}

uint64_t first_child_of(uint64_t p_id, const StringName &p_name) {
	const Node *parent = node_of(p_id);
	if (const Node *child = parent ? parent->get_node_or_null(NodePath(String(p_name))) : nullptr) {
		return child->get_instance_id();
	}
	// Of several that have stood there one after the other, the first is meant that isn't gone. Ids grow.
	std::pair<bool, uint64_t> first(true, 0);
	for_each_noted_place([&](const Place &p_place) {
		if (p_place.parent == p_id && p_place.name == p_name) {
			const std::pair<bool, uint64_t> other(!node_of(p_place.node), p_place.node);
			first = first.second ? std::min(first, other) : other;
		}
	});
	return first.second;
}

} // namespace

SC_AT_UNLOADING(first_places) { first_ways().clear(); }

void note_first_place(const Node *p_node) {
	if (const uint64_t id = p_node->get_instance_id(); !first_ways().find(id)) {
		first_ways().of(id) = first_way_to(p_node);
	}
}

Node *node_that_was_at(const Node *p_from, const NodePath &p_path) {
	if (first_ways().is_empty() || p_path.is_empty() || p_path.is_absolute()) {
		return nullptr;
	}
	uint64_t id = p_from->get_instance_id();
	for (int i = 0; id && i < p_path.get_name_count(); i++) {
		const StringName name = p_path.get_name(i);
		id = name == SC_NAME("..") ? first_parent_of(id) : first_child_of(id, name);
	}
	return node_of(id);
}

NodePath way_up_in(const NodePath &p_path) {
	int steps = 0;
	while (steps < p_path.get_name_count() && p_path.get_name(steps) == SC_NAME("..")) {
		steps++;
	}
	return p_path.slice(0, steps);
}

bool leads_up(const NodePath &p_path) {
	const int64_t names = p_path.get_name_count();
	return names > 0 && p_path.get_name(names - 1) == SC_NAME("..");
}
