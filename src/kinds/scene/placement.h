// The Procedural Placement kind: many copies of one scene over an area.
#pragma once

#include "kinds/kind.h"

class SCProceduralPlacementAction : public SCMachineAction {
	SC_KIND(SCProceduralPlacementAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum By : int { CHANCE, NOISE };
	enum Layout : int { SCATTER, GRID };
	/// What _warn_placement has words for.
	enum Problem : int {
		NO_SCENE,
		NO_AREA,
		NONE_WANTED,
		NO_CELL_SIZE,
		TOO_MANY_CELLS,
		TOO_MANY_WANTED,
		NO_PARENT,
		OTHER_WORLD,
	};
	/// So many copies come at once.
	static constexpr int MOST = 5000;

	String scene_path;
	NodePath area_path;
	NodePath parent_path;
	Layout layout = SCATTER;
	int64_t count = 20;
	double cell_size = 2.0;
	double jitter = 0.0;
	By by = CHANCE;
	double chance = 1.0;
	double frequency = 0.1;
	double threshold = 0.0;
	bool random_rotation = false;
	int64_t placement_seed = 0;
	StringName store_seed_in;
	bool clear_first = false;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_placement(SCMachineBase *m, int index, int which, const Variant &about, const Variant &extra, int most);
};
