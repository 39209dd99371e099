// The Assert kind: makes sure that something is true, and stops the game when it isn't.
#pragma once

#include "kinds/kind.h"
#include "kinds/logic/logic.h"

class SCAssertAction : public SCCheckAction {
	SC_KIND(SCAssertAction, SCCheckAction, .every_frame_at_first = true)

public:
	enum WhenFalse : int { PAUSE, QUIT, CARRY_ON };

	String message;
	WhenFalse when_false = PAUSE;
	bool debug_only = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;

	void _warn_nothing_to_ask(SCMachineBase *m, int index);
	void _say_failed(SCMachineBase *m);

private:
	void set_starting_values();
};
