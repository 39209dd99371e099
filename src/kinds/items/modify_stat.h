// Modify Stat: changes a number so that the change can be taken back, also by itself after a time.
#pragma once

#include "kinds/kind.h"

class SCModifyStatAction : public SCMachineAction {
	SC_KIND(SCModifyStatAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Change : int { ADD, MULTIPLY, REMOVE };
	enum Problem : int { NO_STAT, NO_SOURCE };

	StringName variable_name;
	Change change = ADD;
	double amount = 1;
	String source;
	bool stack = false;
	double for_seconds = 0;

	String _summary() const override;
	void _warn(SCMachineBase *m, int index, int which);

	// Changes that run out; see stat_timers.cpp.

	/// Takes the source's change of the stat away after so many seconds. A time that ran for it already begins anew.
	static void run_out_later(SCMachineBase *m, const StringName &stat, const String &named, double seconds);
	/// The change lasts from now on.
	static void forget_time(SCMachineBase *m, const StringName &stat, const String &named);
	/// The machine's changes that run out, each as [stat, source, seconds left].
	static TypedArray<Array> running_out(SCMachineBase *m);
	static void forget_timers(SCMachineBase *m);
};
