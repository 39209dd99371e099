// The floor of a dungeon that stands, with all that goes when the next one is built: its rooms, and what was made for
// somebody in them, such as foes and loot, which stands beside them in the scene.
#pragma once

#include "common/names.h"

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// The group of all that goes. It comes back with its scene.
inline const StringName &dungeon_floor() { return SC_NAME("tallowmere_rooms"); }

/// Whether it belongs to the floor, or lies in what does. What is on the player by now is his own. p_player: one who isn't in
/// the group "player".
bool is_of_floor(const Node *p_node, const Node *p_player = nullptr);

/// What somebody on the floor makes goes with it. Asked before he makes it, as he may be gone by then.
class SCFloorOfMaker {
	bool is_on_floor;

public:
	explicit SCFloorOfMaker(const Node *p_maker) : is_on_floor(is_of_floor(p_maker)) {}
	void take(Node *p_made) const {
		if (is_on_floor) {
			p_made->add_to_group(dungeon_floor(), true);
		}
	}
};
