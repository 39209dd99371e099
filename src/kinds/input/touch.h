// The kinds for touch screens: Touch Count, Pinch and Touch Gesture. The stick stands in touch_stick.h.
#pragma once

#include "kinds/kind.h"

// Stores how many fingers are on the screen.
class SCTouchCountAction : public SCMachineAction {
	SC_KIND(SCTouchCountAction, SCMachineAction, .finishes_as_it_starts = SCWhen::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	/// What _warn_touch_count has words for.
	enum Problem : int { NO_VARIABLE, NO_NUMBER };

	StringName store_in = "fingers";
	bool mouse_counts = true;

	String _summary() const override;
	void _warn_touch_count(SCMachineBase *m, int index, int which, const Variant &now);
};

// Zooms a camera with two fingers or the mouse wheel.
class SCPinchAction : public SCMachineAction {
	SC_KIND(SCPinchAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = SCWhen::ALWAYS)

public:
	NodePath camera_path;
	bool zoom_the_camera = true;
	double most_zoomed_in = 3;
	double most_zoomed_out = 0.5;
	StringName store_zoom_in;
	double wheel_step = 1.1;

	String _summary() const override;
	void _warn_pinch(SCMachineBase *m, int index, Node *camera);
};

// Sends events for taps, long presses and swipes.
class SCTouchGestureAction : public SCMachineAction {
	SC_KIND(SCTouchGestureAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = SCWhen::ALWAYS)

public:
	NodePath node_path;
	bool must_start_on_it = false;
	StringName tap_event;
	StringName double_tap_event;
	StringName long_press_event;
	StringName swipe_left_event;
	StringName swipe_right_event;
	StringName swipe_up_event;
	StringName swipe_down_event;
	StringName store_place_in;
	double long_press_seconds = 0.5;
	double swipe_distance = 80;
	bool mouse_counts = true;

	String _summary() const override;
};
