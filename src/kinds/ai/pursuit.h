// The kinds that are after somebody: Chase, Flee and Search Last Known.
#pragma once

#include "kinds/kind.h"

// Goes after somebody and stops a little short.
class SCChaseAction : public SCMachineAction {
	SC_KIND(SCChaseAction, SCMachineAction, .physics = true, .uses_run_mode = false)

public:
	NodePath body_path;
	StringName target_variable;
	double speed = 4.0;
	StringName speed_variable;
	double stop_within = 1.5;
	StringName reached_event = "Reached";
	bool finish_on_arrival = false;
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	String _holds_its_state() const override;
	void _warn_dealing(SCMachineBase *m, int index, Node *body);

	// For every action that deals with somebody, the game maker's own included.

	/// Says why an action of that name can never find anybody to deal with, if that is so.
	static void warn_dealing_with(
			SCMachineBase *m, int index, Node *body, const StringName &variable, const String &action_name);
	/// Whom it deals with, or null; and the warning.
	static Node *dealing_with(
			SCMachineBase *m, int index, Node *body, const StringName &variable, const String &action_name);
};

// Runs away from somebody until it is far enough off.
class SCFleeAction : public SCMachineAction {
	SC_KIND(SCFleeAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.works_after_finishing = When::ALWAYS)

public:
	NodePath body_path;
	StringName target_variable;
	double speed = 5.0;
	StringName speed_variable;
	double safe_distance = 15.0;
	double look_ahead = 6.0;
	StringName safe_event = "Safe";
	bool finish_when_safe = true;
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	String _holds_its_state() const override;
	void _warn_dealing(SCMachineBase *m, int index, Node *body);
};

// Goes to where it last knew somebody to be, looks around there, and gives up.
class SCSearchLastKnownAction : public SCMachineAction {
	SC_KIND(SCSearchLastKnownAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.works_after_finishing = When::NEVER)

public:
	/// What _warn_search has words for.
	enum Problem : int { NO_SENSES, NOTHING_REMEMBERED };

	NodePath body_path;
	double speed = 3.0;
	StringName speed_variable;
	double arrive_within = 1.0;
	double look_around_for = 2.0;
	StringName gave_up_event = "GaveUp";
	StringName arrived_event;
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	void _warn_search(SCMachineBase *m, int index, int which);
};
