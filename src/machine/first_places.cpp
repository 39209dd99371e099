// Where nodes stood at first; see the header.
#include "machine/first_places.h"

#include "common/ids.h"
#include "common/names.h"
#include "common/unloading.h"

#include <algorithm>
#include <unordered_map>

namespace {

struct FirstPlace {
	uint64_t parent = 0;
	StringName name;
};

/// By the node that was moved. Those that are gone are forgotten whenever there are many more.
std::unordered_map<uint64_t, FirstPlace> &first_places() {
	static auto *const places = new std::unordered_map<uint64_t, FirstPlace>;
	return *places;
}

Node *first_parent_of(const Node *p_node) {
	const auto moved = first_places().find(p_node->get_instance_id());
	return moved == first_places().end() ? p_node->get_parent() : node_of(moved->second.parent);
}

Node *first_child_of(const Node *p_parent, const StringName &p_name) {
	if (Node *child = p_parent->get_node_or_null(NodePath(String(p_name)))) {
		return child;
	}
	for (const auto &[id, place] : first_places()) {
		Node *moved = place.parent == p_parent->get_instance_id() && place.name == p_name ? node_of(id) : nullptr;
		if (moved) {
			return moved;
		}
	}
	return nullptr;
}

} // namespace

SC_AT_UNLOADING(first_places) { first_places().clear(); }

void note_first_place(const Node *p_node) {
	static size_t many = 64;
	auto &places = first_places();
	if (places.size() >= many) {
		std::erase_if(places, [](const auto &p_each) { return !node_of(p_each.first); });
		many = std::max<size_t>(64, places.size() * 2);
	}
	places.try_emplace(p_node->get_instance_id(), FirstPlace{id_of(p_node->get_parent()), p_node->get_name()});
}

Node *node_that_was_at(Node *p_from, const NodePath &p_path) {
	Node *node = first_places().empty() || p_path.is_empty() || p_path.is_absolute() ? nullptr : p_from;
	for (int i = 0; node && i < p_path.get_name_count(); i++) {
		const StringName name = p_path.get_name(i);
		node = name == SC_NAME("..") ? first_parent_of(node) : first_child_of(node, name);
	}
	return node;
}
