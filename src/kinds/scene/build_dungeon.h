// The Build Dungeon kind: a floor of hand-drawn rooms, with a new layout every run.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/packed_scene.hpp>

class SCBuildDungeonAction : public SCMachineAction {
	SC_KIND(SCBuildDungeonAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_dungeon has words for.
	enum Problem : int { NO_START_ROOM, NO_FIGHT_ROOMS, NO_PARENT, NO_PLAYER };

	Ref<PackedScene> start_room;
	TypedArray<PackedScene> fight_rooms;
	int64_t fight_room_count = 6;
	Ref<PackedScene> boss_room;
	Ref<PackedScene> treasure_room;
	Ref<PackedScene> shop_room;
	Ref<PackedScene> secret_room;
	Vector2 room_size = Vector2(480, 288);
	NodePath parent_path;
	int64_t floor_seed = 0;
	StringName store_seed_in;
	NodePath player_path;
	StringName built_event;

	String _summary() const override;
	void _warn_dungeon(SCMachineBase *m, int index, int which, const Variant &about);
};
