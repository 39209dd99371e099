// The Drive kind: drives a car with the keys or a gamepad.
#pragma once

#include "kinds/kind.h"

// Works the engine of a VehicleBody3D, and drives a character body the arcade way.
class SCDriveAction : public SCMachineAction {
	SC_KIND(SCDriveAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_drive has words for.
	enum Problem : int { NO_BODY, NOT_A_VEHICLE };

	NodePath body_path;
	StringName accelerate_input = "Key: W";
	StringName reverse_input = "Key: S";
	StringName left_input = "Key: A";
	StringName right_input = "Key: D";
	double top_speed = 20;
	double acceleration = 10;
	double turn_speed = 120;
	double turn_at_top_speed = 1;
	double engine_force = 300;
	double steering_degrees = 30;
	StringName handbrake_input;
	double grip = 20;
	double handbrake_grip = 1.6;
	double brake_strength = 2;
	double sideways_scrub = 1.2;
	double handbrake_turn = 1.5;
	NodePath body_model_path;
	double lean_degrees = 6;
	StringName store_speed_in;
	StringName store_slide_in;
	double pull = 0;
	double crash_share = 0.25;
	StringName crash_event;
	StringName store_crash_in;

	/// Where a car keeps how fast it drives, backward negative, and where one with an engine keeps its speed of the last
	/// physics frame.
	static StringName speed() { return SC_NAME("tallowmere_driving_speed"); }
	static StringName last_speed() { return SC_NAME("tallowmere_driving_last_speed"); }

	String _summary() const override;
	void _warn_drive(SCMachineBase *m, int index, int which, Node *body);
};
