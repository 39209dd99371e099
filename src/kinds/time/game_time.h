// The time kinds: Get Time and Set Time Scale.
#pragma once

#include "kinds/kind.h"

// Puts a time into variables: how long something has been going on, or what the player's clock says.
class SCGetTimeAction : public SCMachineAction {
	SC_KIND(SCGetTimeAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum What : int { SINCE_STARTUP, SINCE_SCENE_STARTED, IN_THIS_STATE, SYSTEM_TIME, DELTA };
	/// What _warn_time has words for.
	enum Problem : int { NO_STORE_FOR_TIME_OF_DAY, NO_STORE, SCENE_START_UNSEEN, NOT_A_TIME };

	What what = SINCE_STARTUP;
	StringName store_in;
	StringName store_hour_in;
	StringName store_minute_in;
	StringName store_second_in;

	/// When each node right below the root came into the tree, in milliseconds since startup, by the node's id. The
	/// record itself.
	static Dictionary _scenes_began();

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;

	void _warn_time(
			SCMachineBase *m, int index, int which, const Variant &about, const Variant &now, const Variant &value);
	void set_starting_values();
};

// Slows the game down or speeds it up.
class SCSetTimeScaleAction : public SCMachineAction {
	SC_KIND(SCSetTimeScaleAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	double time_scale = 1.0;
	StringName time_scale_variable;
	bool restore_on_exit = true;

	/// The time scales that will be put back, the newest last, each as [number of the entry, scale, id of the machine]. The record
	/// itself.
	static Array _in_force();

	String _summary() const override;
	const char *_outside_part() const override { return restore_on_exit ? "" : "speed"; }
	void _warn_standstill(SCMachineBase *m, int index, const StringName &waiting, const String &held);
};
