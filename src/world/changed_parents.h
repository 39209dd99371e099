// Nodes that get another parent while areas hold them.
//
// The engine takes such a node out of the tree and back. All areas around it tell that it has left them and has come again: at
// once, and once more in the next three physics steps. None of it is news. Then each area is asked whether it still holds the
// node, and if not, machines hear that it has left.
//
// An area that gets another parent itself tells anew who is in it, and that is news: a mine goes off that is put down at
// somebody's feet.
#pragma once

#include "common/ids.h"

#include <godot_cpp/classes/node.hpp>

#include <utility>

using namespace godot;

/// Lives while a node gets another parent.
class SCChangingParent {
	const uint64_t before;

public:
	static inline uint64_t node = 0;
	explicit SCChangingParent(const Node *p_moved) : before(std::exchange(node, id_of(p_moved))) {}
	~SCChangingParent() { node = before; }
	SCChangingParent(const SCChangingParent &) = delete;
	void operator=(const SCChangingParent &) = delete;
};

/// Who gets another parent only once the frame ends. What he is in stays until then.
void note_leaving(const Node *who, bool is_to_come);
bool has_leaving_in_it(const Node *node);

/// Asked as a source tells that somebody comes or goes: whether that is only since he gets another parent.
bool is_told_of_new_parent(const Node *source, Node *who);
/// Called in each physics frame, once the physics has told all: machines hear at last who isn't there any more.
void tell_who_has_left();
