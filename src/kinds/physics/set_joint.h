// The Set Joint kind: connects bodies with a joint, lets them go, and changes the joint's values.
#pragma once

#include "kinds/kind.h"

class SCSetJointAction : public SCMachineAction {
	SC_KIND(SCSetJointAction, SCMachineAction, .physics = true, .finishes_as_it_starts = When::NOT_REPEATING,
			.needs_every_tick = When::REPEATING)

public:
	enum Change : int { CONNECT, DISCONNECT, SET_VALUE };
	enum Value : int {
		BIAS,
		SOFTNESS,
		LENGTH,
		REST_LENGTH,
		STIFFNESS,
		DAMPING,
		ANGULAR_LIMIT_LOWER,
		ANGULAR_LIMIT_UPPER,
		MOTOR_TARGET_VELOCITY,
		ANGULAR_LIMIT_ENABLED,
		MOTOR_ENABLED,
		DISABLE_COLLISION
	};
	/// What _warn_set_joint has words for.
	enum Problem : int { NO_JOINT, NO_BODY, HELD_NOTHING, SAME_BODY, ONLY_ONE_BODY, NO_SUCH_VALUE };

	NodePath joint_path;
	Change change = CONNECT;
	NodePath node_a_path;
	NodePath node_b_path;
	Value value = BIAS;
	double amount = 0;
	bool enabled = true;

	/// Null without one below the node.
	static Node *first_joint(Node *under);
	/// The joint's own name for a value; empty when it has no such value.
	static String property_on(Node *joint, int wanted);
	static String value_words(int wanted);

	static constexpr bool is_angle(int value) { return value >= ANGULAR_LIMIT_LOWER && value <= MOTOR_TARGET_VELOCITY; }
	static constexpr bool is_switch(int value) { return value >= ANGULAR_LIMIT_ENABLED && value <= DISABLE_COLLISION; }
	/// What must be on for an angle to count.
	static constexpr Value switch_of(int angle) {
		return angle == MOTOR_TARGET_VELOCITY ? MOTOR_ENABLED : ANGULAR_LIMIT_ENABLED;
	}

	String _summary() const override;
	bool _uses_run_mode() const override { return change == SET_VALUE; }
	void _warn_set_joint(SCMachineBase *m, int index, int which, Node *joint, Node *body, int side);

private:
	static TypedArray<int64_t> values_that(bool (*is_wanted)(int value));
	static TypedArray<int64_t> in_degrees() { return values_that(&is_angle); }
	static TypedArray<int64_t> true_or_false() { return values_that(&is_switch); }
	static Dictionary turns_on();
};
