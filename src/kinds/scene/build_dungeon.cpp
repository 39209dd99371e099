// The Build Dungeon kind; see the header.
#include "kinds/scene/build_dungeon.h"

void SCBuildDungeonAction::_bind_methods() {
	using K = SCBuildDungeonAction;
	about<K>("Build a floor of rooms with a new layout every run, made from rooms you draw by hand. Every room scene "
			 "is the same size, with its walls drawn and a door place in the middle of each side. A door place is a "
			 "node called DoorNorth, DoorSouth, DoorEast or DoorWest. Rooms are set side by side on a grid from the "
			 "start room, so every room can be reached, and the boss room is put as far from the start as the floor "
			 "allows. Before each room starts, its machine is handed room_kind (start, fight, treasure, shop, boss or "
			 "secret) and room_cell, and each door's machine is handed connected (true when a room is on the other "
			 "side) and secret (true when that room is the secret room), so the room and its doors can open, close and "
			 "lock themselves. The same seed builds the same floor. Give the floor's TileMapLayer a Z Index of -1, so "
			 "that whoever comes from another room is drawn above it.");
	const SCHint scene = resource("PackedScene");
	setting<&K::start_room>(scene, "The room the player starts in.");
	setting<&K::fight_rooms>(
			list_of("PackedScene"), "Rooms to fight in, picked at random for each fight room on the floor.");
	setting<&K::fight_room_count>(range("1,100,1,or_greater,hide_slider"), "How many fight rooms the floor has.");
	setting<&K::boss_room>(scene, "The boss room, as far from the start as the floor allows. Empty leaves it out.");
	setting<&K::treasure_room>(scene, "A treasure room, a dead end off the floor. Empty leaves it out.");
	setting<&K::shop_room>(scene, "A shop, a dead end off the floor. Empty leaves it out.");
	setting<&K::secret_room>(
			scene, "A secret room, tucked between rooms and joined to each of them. Empty leaves it out.");
	setting<&K::room_size>("How big every room is in pixels, and so the size of one place on the grid.");
	setting<&K::parent_path>("Where the rooms go. Empty puts them under the current scene.");
	setting<&K::floor_seed>(
			"The seed to build from. The same number builds the same floor. Zero picks a new floor every time.");
	setting<&K::store_seed_in>("Store the seed used in this variable, to show it or play the same floor again.");
	setting<&K::player_path>("Move this node, the player, to the start room, at its PlayerStart node if it has one or "
							 "else at its middle.");
	setting<&K::built_event>("Sent when the floor is built.");

	ClassDB::bind_method(D_METHOD("_warn_dungeon", "m", "index", "which", "about"), &K::_warn_dungeon);
}

String SCBuildDungeonAction::_summary() const {
	PackedStringArray extras;
	const std::pair<const Ref<PackedScene> &, const char *> rooms[] = {
			{boss_room, "a boss"}, {treasure_room, "treasure"}, {shop_room, "a shop"}, {secret_room, "a secret room"}};
	for (const auto &[room, words] : rooms) {
		if (room.is_valid()) {
			extras.push_back(words);
		}
	}
	String line = vformat("Build a floor of %d fight rooms", fight_room_count);
	if (!extras.is_empty()) {
		line += " with " + String(", ").join(extras);
	}
	if (floor_seed != 0) {
		line += vformat(" from seed %d", floor_seed);
	}
	return player_path.is_empty()
			? line
			: vformat("%s, %s starting in it", line, player_path.get_name(player_path.get_name_count() - 1));
}

void SCBuildDungeonAction::_warn_dungeon(SCMachineBase *m, int index, int which, const Variant &about) {
	switch (which) {
		case NO_START_ROOM:
			complain(m, index, " has no Start Room, so no floor is built. Pick the room the player starts in.");
			break;
		case NO_FIGHT_ROOMS:
			complain(m, index, "%s, so no floor is built. Add the rooms to fight in under Fight Rooms.",
					fight_rooms.is_empty() ? "Fight Rooms is empty" : "one of the Fight Rooms is empty");
			break;
		case NO_PARENT:
			complain(m, index, "%s, so there is nowhere to put the rooms and no floor is built.",
					parent_path.is_empty() ? "the game has no current scene" : "Parent points at nothing");
			break;
		default: {
			const Node *node = live_node(about);
			complain(m, index, "%s, so the player is not moved to the start room.",
					node ? name_of(node) + " is not a 2D node, and the floor is laid out in 2D"
						 : String("Player points at nothing"));
			break;
		}
	}
}
