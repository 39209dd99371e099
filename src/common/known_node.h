// Nodes that were found, known without another look while the tree stays as it is.
//
// Machines have the game's tree count its changes: a node that comes or goes, moves or gets another name. What was seen at
// the same count is still where it was. Nodes of another tree, or of none, come and go without a word, so nobody takes them
// for known. The count goes up when a change is complete: a node's own `renamed` and `tree_exited` come before.
#pragma once

#include "common/ids.h"

#include <vector>

using namespace godot;

/// The tree that counts, by its id, and how often it has changed.
struct SCCountedTree {
	static inline uint64_t id = 0;
	static inline uint64_t changes = 1;

	/// The count for a node that is seen now; 0, which never comes again, for one in no counted tree.
	static uint64_t count_for(const Node *p_node);
};

/// A node that was found somewhere.
class SCKnownNode {
	uint64_t id = 0;
	uint64_t seen_at = 0;

public:
	SCKnownNode() = default;
	explicit SCKnownNode(const Node *p_found) { see(p_found); }

	void see(const Node *p_there) {
		id = id_of(p_there);
		seen_at = SCCountedTree::count_for(p_there);
	}
	/// Whether nothing can have moved it since it was seen.
	bool is_unmoved() const { return seen_at == SCCountedTree::changes; }
	/// Null for one that is gone.
	Node *node() const { return static_cast<Node *>(ObjectDB::get_instance(id)); }
};

/// What a search found below nodes, for as long as the tree stays as it is.
class SCFoundBelow {
	struct Entry {
		uint64_t above = 0;
		uint64_t found = 0;
		uint64_t seen_at = 0;
	};
	/// Entries of an earlier count are free places. Always a power of two.
	std::vector<Entry> entries;
	uint64_t counted = 0;
	size_t used = 0;

	Entry &place_of(uint64_t p_above);

public:
	/// Null when nobody has looked yet; it points at 0 when the search found nothing.
	const uint64_t *find(uint64_t p_above);
	void note(const Node *p_above, const Node *p_found);
};

/// What the search finds from this node, such as the first agent below it, without searching the same tree twice. Each search
/// is known by its function, which may ask for the tree and for classes, but not for scripts, properties or groups.
template <auto Search, typename N>
auto found_once(N *p_from) -> decltype(Search(p_from)) {
	using Found = decltype(Search(p_from));
	static auto &known = *new SCFoundBelow;
	if (!p_from) {
		return nullptr;
	}
	if (const uint64_t *id = known.find(p_from->get_instance_id())) {
		return *id ? static_cast<Found>(ObjectDB::get_instance(*id)) : nullptr;
	}
	Found found = Search(p_from);
	known.note(p_from, found);
	return found;
}
