// The kinds that start and stop the game's music: Play Music and Stop Music.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/audio_stream.hpp>

class SCPlayMusicAction : public SCMachineAction {
	SC_KIND(SCPlayMusicAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER, .outside_part = "music")

public:
	/// What _warn_music has words for.
	enum Problem : int { NO_MUSIC, NO_BUS };

	Ref<AudioStream> music;
	double volume_db = 0;
	double fade_seconds = 0;
	bool loop = true;
	StringName bus = "Music";
	bool from_the_top = false;

	String _summary() const override;
	void _warn_music(SCMachineBase *m, int index, int which);
};

class SCStopMusicAction : public SCMachineAction {
	SC_KIND(SCStopMusicAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER, .needs_every_tick = When::NEVER, .outside_part = "music")

public:
	double fade_seconds = 1;

	String _summary() const override;
};
