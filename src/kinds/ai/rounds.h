// The kinds that pass the time: Wander and Patrol.
#pragma once

#include "kinds/kind.h"

// Ambles about near a spot, with a rest between the strolls.
class SCWanderAction : public SCMachineAction {
	SC_KIND(SCWanderAction, SCMachineAction, .physics = true, .uses_run_mode = false)

public:
	/// How many places it looks at on a navigation mesh before it takes one that is less good.
	static constexpr int TRIES = 16;

	NodePath body_path;
	NodePath home_path;
	double radius = 8.0;
	double speed = 1.6;
	StringName speed_variable;
	double arrive_within = 0.8;
	double pause_for = 2.0;
	double random_extra_pause = 2.0;
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	String _holds_its_state() const override;
	void _warn_no_home(SCMachineBase *m);
	/// A place for the next stroll; nil without a home. The running action asks by name, so that a script can answer.
	Variant _somewhere(Node *body, const Variant &home);
};

// Walks from marker to marker. Which one comes next is kept in a variable, so that a guard who broke off goes on there.
class SCPatrolAction : public SCMachineAction {
	SC_KIND(SCPatrolAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.works_after_finishing = When::NEVER)

public:
	enum Order : int { LOOP, PING_PONG, ONCE };
	/// What _warn_patrol has words for.
	enum Problem : int { NO_ROUTE, NO_MARKER };

	NodePath body_path;
	TypedArray<NodePath> points;
	StringName route_group;
	StringName route_group_variable;
	Order order = LOOP;
	double speed = 2.5;
	StringName speed_variable;
	double arrive_within = 1.0;
	double wait_at_each = 1.0;
	StringName progress_variable = "patrol point";
	StringName reached_event;
	StringName finished_event = "PatrolDone";
	bool turn_to_face = true;
	double turn_speed = 10.0;
	bool falls = true;

	String _summary() const override;
	String _holds_its_state() const override;
	PackedStringArray _variables_written() const override;
	PackedStringArray _events_sent() const override;
	/// marker: its number in the round, from 1.
	void _warn_patrol(SCMachineBase *m, int index, int which, int marker);

	/// The variable that keeps which way along the markers it goes.
	static StringName step_variable_of(const StringName &progress_variable) {
		return String(progress_variable) + "_step";
	}
	/// The variable that keeps how its body stood as it first set out.
	static StringName start_variable_of(const StringName &progress_variable) {
		return String(progress_variable) + "_start";
	}
};
