// The kinds that change how something sounds: Set Volume, Set Pitch, Set Sound Loop and Set Bus Effect.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/audio_effect.hpp>

class SCSetVolumeAction : public SCMachineAction {
	SC_KIND(SCSetVolumeAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum What : int { A_PLAYER, THE_MUSIC, A_BUS };
	enum Measure : int { VOLUME_DB, VOLUME_LINEAR };
	/// What _warn_volume has words for.
	enum Problem : int { NO_MUSIC, NO_BUS, NO_PLAYER, BEYOND_FULL };

	What what = THE_MUSIC;
	NodePath player_path;
	StringName bus = "Master";
	Measure measure = VOLUME_DB;
	double volume_db = 0;
	double level = 1;
	double over_seconds = 0;

	String _summary() const override;
	const char *_outside_part() const override {
		return what == THE_MUSIC ? "loudness" : what == A_BUS ? "options" : "";
	}
	void _warn_volume(SCMachineBase *m, int index, int which);

protected:
	void _validate_property(PropertyInfo &p_property) const;
};

class SCSetPitchAction : public SCMachineAction {
	SC_KIND(SCSetPitchAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum What : int { A_PLAYER, THE_MUSIC };
	/// What _warn_pitch has words for.
	enum Problem : int { NO_MUSIC, NO_PLAYER };

	What what = A_PLAYER;
	NodePath player_path;
	double pitch = 1;
	double wobble = 0;

	String _summary() const override;
	const char *_outside_part() const override { return what == THE_MUSIC ? "pitch" : ""; }
	void _warn_pitch(SCMachineBase *m, int index, int which);
};

class SCSetSoundLoopAction : public SCMachineAction {
	SC_KIND(SCSetSoundLoopAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum What : int { A_PLAYER, THE_MUSIC };
	/// What _warn_loop has words for.
	enum Problem : int { NO_MUSIC, NO_PLAYER, NOT_A_PLAYER, NO_SOUND, CANNOT_LOOP };

	What what = A_PLAYER;
	NodePath player_path;
	bool loop = true;

	String _summary() const override;
	const char *_outside_part() const override { return what == THE_MUSIC ? "loop" : ""; }
	void _warn_loop(SCMachineBase *m, int index, int which, Node *player);
};

class SCSetBusEffectAction : public SCMachineAction {
	SC_KIND(SCSetBusEffectAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Mode : int { ENABLE, DISABLE, TOGGLE };
	/// What _warn_effect has words for.
	enum Problem : int { NO_BUS, NO_EFFECT };

	int64_t effect = 0;
	Mode mode = ENABLE;

	/// The inspector lists the effects of the bus.
	void set_bus(const StringName &p_bus);
	StringName get_bus() const { return bus; }

	String _summary() const override;
	const char *_outside_part() const override { return "effects"; }
	bool _is_outside_of_scene() const override { return mode != TOGGLE; }
	void _warn_effect(SCMachineBase *m, int index, int which, int count);
	static PackedStringArray effect_names(const StringName &named);
	static String effect_name(const Ref<AudioEffect> &of);

protected:
	void _validate_property(PropertyInfo &p_property) const;

private:
	StringName bus = "Master";
};
