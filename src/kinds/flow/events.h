// The kinds that lead a running machine on, to a state or with an event, and the one that tells what an event brought.
#pragma once

#include "kinds/kind.h"

#include <vector>

// Leads to a state by its name, without a transition.
class SCGoToStateAction : public SCMachineAction {
	SC_KIND(SCGoToStateAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_go_to has words for.
	enum Problem : int { ALREADY_THERE, NO_SUCH_STATE };

	StringName state_name;

	String _summary() const override;
	void _warn_go_to(SCMachineBase *m, int which);
};

// Sends an event one frame later.
class SCNextFrameEventAction : public SCMachineAction {
	SC_KIND(SCNextFrameEventAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	StringName event_name = "FINISHED";

	String _summary() const override;
	void _warn_next_frame(SCMachineBase *m, int index);
};

// Sends one of several events.
class SCRandomEventAction : public SCMachineAction {
	SC_KIND(SCRandomEventAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_random has words for.
	enum Problem : int { NO_EVENTS, NO_NAME };

	TypedArray<StringName> events;
	TypedArray<double> weights;

	/// The chance of each event, out of 1. Empty when they are all as likely.
	static std::vector<double> chances(int64_t event_count, const Array &weights);

	String _summary() const override;
	void _warn_random(SCMachineBase *m, int index, int which);
};

// Reads what the event that led here carried, and who sent it.
class SCGetEventDataAction : public SCMachineAction {
	SC_KIND(SCGetEventDataAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	StringName event_name;
	StringName store_in;
	StringName store_sender_in;
	Variant if_it_carried_nothing;
	StringName nothing_event;

	String _summary() const override;
	PackedStringArray _events_sent() const override;
};
