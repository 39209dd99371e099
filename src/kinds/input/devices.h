// The kinds about what the player holds: keyboard, gamepads, phones and tablets.
#pragma once

#include "kinds/kind.h"

// Stores which device the player used last.
class SCLastDeviceAction : public SCMachineAction {
	SC_KIND(SCLastDeviceAction, SCMachineAction, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NOT_REPEATING, .every_frame_at_first = true)

public:
	StringName store_in = "device";
	StringName store_pad_kind_in;
	StringName changed_event;

	String _summary() const override;
};

// Counts the gamepads, and tells when one comes or goes.
class SCJoypadConnectedAction : public SCMachineAction {
	SC_KIND(SCJoypadConnectedAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	StringName store_count_in = "gamepads";
	StringName connected_event;
	StringName disconnected_event;

	String _summary() const override;
};

// Makes a gamepad or a phone buzz.
class SCVibrateAction : public SCMachineAction {
	SC_KIND(SCVibrateAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Change : int { VIBRATE, STOP };

	Change change = VIBRATE;
	int pad = 0;
	double gentle = 0.5;
	double heavy = 0.5;
	double seconds = 0.3;

	String _summary() const override;
	void _warn_vibrate(SCMachineBase *m, int index, int plugged);
};

// Stores what the motion sensors of a phone or tablet measure.
class SCDeviceMotionAction : public SCMachineAction {
	SC_KIND(SCDeviceMotionAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	enum Problem { NO_SENSORS, SWITCHED_OFF, NO_ROOM };

	StringName store_gravity_in = "gravity";
	StringName store_accelerometer_in;
	StringName store_gyroscope_in;
	StringName store_magnetometer_in;

	String _summary() const override;
	/// For each: the setting that names its variable, its word, and the project setting that switches it on.
	static Array sensors();
	/// The words of those that have a variable and are off in the project.
	PackedStringArray switched_off() const;
	void _warn_motion(SCMachineBase *m, int index, int which, const StringName &variable, const Variant &now,
			const PackedStringArray &off);
};

// Stores which way the screen is held, or turns it.
class SCScreenOrientationAction : public SCMachineAction {
	SC_KIND(SCScreenOrientationAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	enum Mode : int { GET, SET };
	// The engine's own numbers.
	enum Orientation : int {
		LANDSCAPE,
		PORTRAIT,
		REVERSE_LANDSCAPE,
		REVERSE_PORTRAIT,
		SENSOR_LANDSCAPE,
		SENSOR_PORTRAIT,
		SENSOR
	};
	enum Problem { CANNOT_TURN, NO_ROOM };

	Mode mode = GET;
	StringName store_in = "orientation";
	StringName changed_event;
	Orientation orientation = PORTRAIT;

	String _summary() const override;
	/// The orientations in words.
	static PackedStringArray words();
	void _warn_orientation(SCMachineBase *m, int index, int which, const Variant &now, const String &words);
};
