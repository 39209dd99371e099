// See the header.
#include "common/known_node.h"

#include <godot_cpp/classes/scene_tree.hpp>

uint64_t SCCountedTree::count_for(const Node *p_node) {
	return p_node && p_node->is_inside_tree() && p_node->get_tree()->get_instance_id() == id ? changes : 0;
}

SCFoundBelow::Entry &SCFoundBelow::place_of(uint64_t p_above) {
	size_t at = (p_above * 0x9E3779B97F4A7C15ull) >> 20;
	while (true) {
		Entry &entry = entries[at++ & (entries.size() - 1)];
		if (entry.above == p_above || entry.seen_at != counted) {
			return entry;
		}
	}
}

const uint64_t *SCFoundBelow::find(uint64_t p_above) {
	if (counted != SCCountedTree::changes) {
		counted = SCCountedTree::changes;
		used = 0;
		return nullptr;
	}
	if (entries.empty()) {
		return nullptr;
	}
	const Entry &entry = place_of(p_above);
	return entry.seen_at == counted && entry.above == p_above ? &entry.found : nullptr;
}

void SCFoundBelow::note(const Node *p_above, const Node *p_found) {
	if (SCCountedTree::count_for(p_above) != counted) {
		return;
	}
	constexpr size_t FEWEST = 64;
	if (2 * ++used > entries.size()) {
		// Nothing is lost that a search doesn't find again.
		const size_t size = std::max(FEWEST, 2 * entries.size());
		entries.assign(size, Entry());
		used = 1;
	}
	place_of(p_above->get_instance_id()) = {p_above->get_instance_id(), id_of(p_found), counted};
}
