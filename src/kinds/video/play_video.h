// The Play Video kind: plays a film on a VideoStreamPlayer, or pauses, resumes, stops or seeks it.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/video_stream.hpp>

class SCPlayVideoAction : public SCMachineAction {
	SC_KIND(SCPlayVideoAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	enum Mode : int { PLAY, PAUSE, RESUME, STOP, SEEK };
	/// What _warn_video has words for.
	enum Problem : int { NO_PLAYER, NO_VIDEO, NOTHING_PAUSED, NOTHING_TO_PAUSE, NOTHING_TO_SEEK, NEVER_ENDS };

	NodePath player_path;
	Mode mode = PLAY;
	Ref<VideoStream> stream;
	double stream_position = 0;
	bool wait_for_end = false;
	StringName finished_event;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_video(SCMachineBase *m, int index, int which, Node *player);
};
