// The floor of a dungeon that stands; see the header.
#include "world/dungeon_floor.h"

bool is_of_floor(const Node *p_node, const Node *p_player) {
	bool is_found = false;
	for (const Node *above = p_node; above; above = above->get_parent()) {
		if (above == p_player || above->is_in_group(SC_NAME("player"))) {
			return false;
		}
		is_found = is_found || above->is_in_group(dungeon_floor());
	}
	return is_found;
}
