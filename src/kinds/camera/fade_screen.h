// The kind that fades the whole screen to a colour, or back from it.
#pragma once

#include "kinds/kind.h"

class SCFadeScreenAction : public SCMachineAction {
	SC_KIND(SCFadeScreenAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.outside_part = "screen")

public:
	enum Fade : int { OUT, IN };
	/// What _warn_fade has words for.
	enum Problem : int { NEGATIVE_TIME };

	Fade fade = OUT;
	Color fade_colour = Color(0, 0, 0);
	double fade_seconds = 1;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_fade(SCMachineBase *m, int index, int which);
};
