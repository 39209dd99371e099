// The kinds that make sounds fall silent and let them be heard again: Stop Sound, Pause Sound and Mute.
#pragma once

#include "kinds/kind.h"

class SCStopSoundAction : public SCMachineAction {
	SC_KIND(SCStopSoundAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_stop has words for.
	enum Problem : int { NOT_A_PLAYER, NOT_THERE };

	NodePath player_path;
	double fade_seconds = 0;

	String _summary() const override;
	void _warn_stop(SCMachineBase *m, int index, int which, Node *found);
};

class SCPauseSoundAction : public SCMachineAction {
	SC_KIND(SCPauseSoundAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum What : int { THE_MUSIC, A_PLAYER, EVERY_SOUND_AT_SELF };
	enum Mode : int { PAUSE, RESUME, TOGGLE };
	/// What _warn_pause has words for.
	enum Problem : int { NO_MUSIC, NOT_A_PLAYER };

	What what = THE_MUSIC;
	NodePath player_path;
	Mode mode = PAUSE;

	String _summary() const override;
	const char *_outside_part() const override { return what == THE_MUSIC ? "held" : ""; }
	bool _is_outside_of_scene() const override { return what == THE_MUSIC && mode != TOGGLE; }
	void _warn_pause(SCMachineBase *m, int index, int which);
};

class SCMuteAction : public SCMachineAction {
	SC_KIND(SCMuteAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER)

public:
	enum What : int { A_BUS, A_PLAYER, THE_MUSIC };
	enum Mode : int { MUTE, UNMUTE, TOGGLE };
	/// What _warn_mute has words for.
	enum Problem : int { NO_BUS, NOT_A_PLAYER };

	What what = A_BUS;
	StringName bus = "Master";
	NodePath player_path;
	Mode mode = MUTE;

	String _summary() const override;
	const char *_outside_part() const override { return what == THE_MUSIC ? "muted" : what == A_BUS ? "options" : ""; }
	bool _is_outside_of_scene() const override { return what != A_PLAYER && mode != TOGGLE; }
	void _warn_mute(SCMachineBase *m, int index, int which);
};
