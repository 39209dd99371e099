// The Set Background Color kind; see the header.
#include "kinds/camera/background_color.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world3d.hpp>

void SCSetBackgroundColorAction::_bind_methods() {
	using K = SCSetBackgroundColorAction;
	about<K>("Change the colour behind everything, where nothing else is drawn. Think of a sky that turns orange at "
			 "sunset, a flash of red when the player is hit, a dark room when the lights go out, or a new colour for "
			 "each level. At once, or eased over a number of seconds. In a 2D game it is Godot's clear colour, the one "
			 "set in Project Settings under Rendering > Environment > Default Clear Color, and it stays changed into "
			 "the next scene. In a 3D game with a WorldEnvironment whose Background Mode is Custom Color, it is that "
			 "colour. With a sky there, no colour shows behind it, and a printed warning explains why.");
	setting<&K::color>("The colour to show behind everything.");
	setting<&K::over_seconds>(SC::seconds(), "Seconds to ease over. Zero changes it at once.");
	ClassDB::bind_method(D_METHOD("_warn_background", "m", "index"), &K::_warn_background);
}

String SCSetBackgroundColorAction::_summary() const {
	const String tail = over_seconds > 0 ? vformat(" over %s s", number(over_seconds)) : String();
	return vformat("Background colour to %s%s", said(color), tail);
}

bool SCSetBackgroundColorAction::_finishes_as_it_starts() const {
	return over_seconds <= 0 && is_typed_in("over_seconds");
}

/// What an environment shows behind everything in place of a colour.
static String background_mode_words(const Node *p_machine) {
	const Viewport *view = p_machine->is_inside_tree() ? p_machine->get_viewport() : nullptr;
	if (!view) {
		return "background";
	}
	const Camera3D *camera = view->get_camera_3d();
	Ref<Environment> shown = camera ? camera->get_environment() : Ref<Environment>();
	if (shown.is_null() && view->find_world_3d().is_valid()) {
		shown = view->find_world_3d()->get_environment();
	}
	if (shown.is_null()) {
		return "background";
	}
	switch (shown->get_background()) {
		case Environment::BG_SKY: return "sky";
		case Environment::BG_CANVAS: return "2D layer";
		case Environment::BG_CAMERA_FEED: return "camera feed";
		default: return "picture kept from before";
	}
}

void SCSetBackgroundColorAction::_warn_background(SCMachineBase *m, int index) {
	if (m) {
		complain(m, index,
				"the WorldEnvironment shows a %s behind everything, so no colour can show there. Set its Background "
				"Mode to Custom Color or Clear Color.",
				background_mode_words(m));
	}
}
