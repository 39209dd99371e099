// The Event On Signal kind: sends an event when a node emits a signal.
#pragma once

#include "kinds/kind.h"

// Sends an event when a node's signal fires.
class SCEventOnSignalAction : public SCMachineAction {
	SC_KIND(SCEventOnSignalAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_signal has words for.
	enum Problem : int { NO_NODE, NO_SIGNAL };

	NodePath node_path;
	StringName signal_name;
	StringName event_name;
	StringName store_argument_in;
	int64_t argument = 1;

	String _summary() const override;
	bool _tells_of_anothers_death(SCMachineBase *m) const override;
	void _warn_signal(SCMachineBase *m, int index, int which, Node *node);
};
