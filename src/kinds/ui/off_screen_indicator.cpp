// The Off Screen Indicator kind; see the header.
#include "kinds/ui/off_screen_indicator.h"

void SCOffScreenIndicatorAction::_bind_methods() {
	using K = SCOffScreenIndicatorAction;
	const auto at_edge = [](const K &k) { return !k.around_the_middle; };
	about<K>("Keep a marker on the screen for something in the game, such as an arrow to the next goal, a name over an "
			 "ally or a warning of an enemy behind the player. The marker sits over its target, and slides to the edge "
			 "of the screen and points there while the target is off screen. Or let it circle the middle of the screen "
			 "and point the way, like a compass. It works for as long as the state runs, and leaving the state hides "
			 "the marker.");
	setting<&K::marker_path>(
			"The marker, a Control in your HUD such as a TextureRect. Draw an arrow pointing right. Leave empty for "
			"Self, the node this Machine works on.");
	setting<&K::target_path>("The thing to mark, in 2D or 3D.");
	setting<&K::lift>("How far above its target the marker sits, in pixels on the screen.").shown_if(at_edge);
	setting<&K::edge_margin>(range("0,100,0.01,or_greater,hide_slider"),
			"How far from the edge of the screen the marker stays, in pixels.")
			.shown_if(at_edge);
	setting<&K::point_when_off_screen>(
			"Turn the marker towards its target while that is off screen, and back while it is on screen.")
			.shown_if(at_edge);
	setting<&K::only_when_off_screen>("Hide the marker while its target is on screen.").shown_if(at_edge);
	setting<&K::around_the_middle>(
			"Let the marker circle the middle of the screen and point the way to its target, like a compass.");
	setting<&K::radius>(range("0,1000,1,or_greater,hide_slider"),
			"How far from the middle of the screen the marker circles, in pixels.")
			.shown_if(&K::around_the_middle);
	ClassDB::bind_method(D_METHOD("_warn_marker", "m", "index", "which", "node"), &K::_warn_marker);
}

String SCOffScreenIndicatorAction::_summary() const {
	return vformat(around_the_middle ? "Point round the middle at %s" : "Mark %s on the screen",
			name_in_line(target_path, not_picked()));
}

void SCOffScreenIndicatorAction::_warn_marker(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NOT_A_CONTROL && node) {
		complain(m, index,
				"%s is not a Control, so there is nothing to put on the screen. The marker is a Control in your HUD, "
				"such as a TextureRect.",
				name_of(node));
	} else if (which == NO_MARKER) {
		complain(m, index,
				"there is no node at %s to use as the marker. Pick a Control in your HUD, such as a TextureRect, under "
				"Marker.",
				name_in_line(marker_path));
	} else if (which == NO_TARGET_PICKED) {
		complain(m, index,
				"nothing is picked to mark, so the marker stays hidden. Pick the thing it marks under Target.");
	} else if (which == NO_TARGET) {
		complain(m, index,
				"there is no node at %s to mark, so the marker stays hidden. Pick the thing it marks under Target.",
				name_in_line(target_path));
	}
}
