// Nodes that get another parent while areas hold them, or while they hold others.
//
// The engine takes such a node out of the tree and back. All areas around it tell that it has left them and has come again: at
// once, and once more in the next two physics steps. Areas that go with it tell the same of those inside. None of it is news,
// but for an exit after which nobody comes again.
#pragma once

#include "common/ids.h"

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// Lives while a node gets another parent.
class SCChangingParent {
	const uint64_t before;

public:
	static inline uint64_t node = 0;
	explicit SCChangingParent(Node *p_moved);
	~SCChangingParent() { node = before; }
	SCChangingParent(const SCChangingParent &) = delete;
	void operator=(const SCChangingParent &) = delete;
};

/// Asked as a source tells that somebody comes or goes: whether that is only since one of them gets another parent.
bool is_told_of_new_parent(const Node *source, Node *who, bool goes);
/// Called in each physics frame, once the physics has told all: machines hear at last of those who haven't come again.
void tell_who_has_left();
