// The kinds for touch screens; see the header.
#include "kinds/input/touch.h"

static constexpr const char *MOUSE_COUNTS =
		"The left mouse button counts as a finger, so that the game can be tried on a computer.";

// ---- Touch Count ----

void SCTouchCountAction::_bind_methods() {
	using K = SCTouchCountAction;
	about<K>(
			"Put how many fingers are on the screen into a variable, to open a map with two fingers or to keep a boost "
			"going while a thumb stays down.");
	setting<&K::store_in>("The variable the number of fingers goes into, 0 when none are down.");
	setting<&K::mouse_counts>(MOUSE_COUNTS);
	ClassDB::bind_method(D_METHOD("_warn_touch_count", "m", "index", "which", "now"), &K::_warn_touch_count);
}

String SCTouchCountAction::_summary() const {
	return store_in.is_empty() ? String("Count the fingers on the screen (pick a variable)")
							   : vformat("%s = the number of fingers on the screen", store_in);
}

void SCTouchCountAction::_warn_touch_count(SCMachineBase *m, int index, int which, const Variant &now) {
	if (which == NO_VARIABLE) {
		complain(m, index, " has no variable to put the number of fingers in. Pick one under Store In.");
	} else {
		complain(m, index,
				"%s holds %s, and the number of fingers is an int, so it was not changed. Store it in an int variable.",
				store_in, kind_in_words(now));
	}
}

// ---- Pinch ----

void SCPinchAction::_bind_methods() {
	using K = SCPinchAction;
	about<K>("Zoom a camera with two fingers. Spread them to zoom in and pinch them together to zoom out. Works with a "
			 "Camera2D and a Camera3D, or only stores how far the fingers have spread. On a computer each notch of the "
			 "mouse wheel zooms instead. It carries on for as long as the state is active, and does not hold the state "
			 "up.");
	setting<&K::camera_path>("The camera to zoom. Leave empty for Self, the node this Machine works on.");
	setting<&K::zoom_the_camera>("Zoom the camera. Off only stores how far the fingers have spread.");
	setting<&K::most_zoomed_in>(range("1,10,0.01,or_greater,hide_slider"),
			"How far in it can zoom, as times the view it started with. 3 shows things three times as big.");
	setting<&K::most_zoomed_out>(range("0.01,1,0.01,hide_slider"),
			"How far out it can zoom, as times the view it started with. 0.5 shows things half as big.");
	setting<&K::store_zoom_in>(
			"Store the zoom in this variable, as times the view it started with. 1 is where it started. Empty stores "
			"nothing.");
	setting<&K::wheel_step>(range("1,2,0.01,or_greater,hide_slider"),
			"How much each notch of the mouse wheel zooms, as times the view before it. 1 leaves the wheel alone.");
	ClassDB::bind_method(D_METHOD("_warn_pinch", "m", "index", "camera"), &K::_warn_pinch);
}

String SCPinchAction::_summary() const {
	return zoom_the_camera ? String("Pinch to zoom") : vformat("%s = the pinch", store_zoom_in);
}

void SCPinchAction::_warn_pinch(SCMachineBase *m, int index, Node *camera) {
	const String reason = camera ? vformat("%s is a %s, not a camera", camera->get_name(), camera->get_class())
								 : vformat("there is no node at %s", camera_path);
	complain(m, index,
			"%s, so there is nothing to zoom. Pick a Camera2D or Camera3D under Camera, or untick Zoom The Camera to "
			"only store the zoom.",
			reason);
}

// ---- Touch Gesture ----

void SCTouchGestureAction::_bind_methods() {
	using K = SCTouchGestureAction;
	about<K>("Send an event when a finger taps, taps twice, presses and holds, or swipes across the screen. An empty "
			 "event ignores that gesture. It can also store where it happened. It carries on for as long as the state "
			 "is active, and does not hold the state up. Of things that lie over each other, such as the cards in a "
			 "hand, each hears the touch. Where only the top one should, make them Buttons and use their pressed "
			 "event. A bare panel over them keeps no touch away: pause the game while it is open, or ask Pointer Over "
			 "UI. It doesn't hear taps on buttons. Event On Input with Any Key or Button does.");
	setting<&K::node_path>("The node a touch has to start on. Leave empty for Self, the node this Machine works on.")
			.shown_if([](const K &k) { return k.must_start_on_it; });
	setting<&K::must_start_on_it>(
			"Count only touches that begin on the node, over its collision shape, its picture or its box. Off counts a "
			"touch anywhere on the screen. On a sprite or a plain node, the areas below it count, too: turn off "
			"Pickable (in 3D Ray Pickable) on one that shouldn't, such as a tower's range.");
	setting<&K::tap_event>("The event sent when a finger touches and lifts again quickly without moving.");
	setting<&K::double_tap_event>(
			"The event sent when a second tap comes soon after the first and close to it. Each of the two still sends "
			"Tap Event, but for the second one where both events lead on from the same state.");
	setting<&K::long_press_event>("The event sent once when a finger is held still for Long Press Seconds.");
	setting<&K::swipe_left_event>("The event sent when a finger moves quickly to the left and lifts.");
	setting<&K::swipe_right_event>("The event sent when a finger moves quickly to the right and lifts.");
	setting<&K::swipe_up_event>("The event sent when a finger moves quickly up and lifts.");
	setting<&K::swipe_down_event>("The event sent when a finger moves quickly down and lifts.");
	setting<&K::store_place_in>(
			"Store where it happened in the game's world in this variable: where the tap was, or where the swipe "
			"began. Empty stores nothing.");
	setting<&K::long_press_seconds>(SC::seconds(), "How long a finger must be held still to count as a long press.");
	setting<&K::swipe_distance>(range("1,500,1,or_greater,hide_slider"),
			"How far a finger must move to count as a swipe, in pixels on the screen.");
	setting<&K::mouse_counts>(MOUSE_COUNTS);
}

String SCTouchGestureAction::_summary() const {
	const std::pair<StringName, const char *> gestures[] = {{tap_event, "tap"}, {double_tap_event, "double tap"},
			{long_press_event, "long press"}, {swipe_left_event, "swipe"}, {swipe_right_event, "swipe"},
			{swipe_up_event, "swipe"}, {swipe_down_event, "swipe"}};
	PackedStringArray watched;
	for (const auto &[event, gesture] : gestures) {
		if (!event.is_empty() && !watched.has(gesture)) {
			watched.push_back(gesture);
		}
	}
	return watched.is_empty() ? String("Pick the gestures to send events for")
							  : "Watch for " + String(", ").join(watched);
}
