// The Camera Limits kind; see the header.
#include "kinds/camera/camera_limits.h"

void SCCameraLimitsAction::_bind_methods() {
	using K = SCCameraLimitsAction;
	about<K>(
			"Keep a Camera2D inside the level, so the player never sees past its edges. It measures once, when the "
			"state starts, and works on 2D cameras only. Where an Area2D for each room notices the player, leave a gap "
			"wider than the player between them. Otherwise the camera stays in the next room when he turns round on "
			"the threshold.");
	setting<&K::camera_path>("The Camera2D to limit. Leave empty for the one showing the game now.");
	setting<&K::keep>(choices<K::Keep>({{"INSIDE_AN_AREA", "Inside An Area"}, {"NO_LIMITS", "No Limits"}}),
			"Keep the camera inside an area, or let it go anywhere again.");
	setting<&K::area_path>("The node to stay inside, such as a tile layer, a Control or the node that holds a room. "
						   "Solid things and tiles below it count. Leave empty for the whole level.")
			.shown_for<&K::keep>({INSIDE_AN_AREA});
	ClassDB::bind_static_method("SCCameraLimitsAction", D_METHOD("area_of", "node"), &K::area_of);
	ClassDB::bind_method(D_METHOD("_warn_limits", "m", "index", "which"), &K::_warn_limits);
}

Variant SCCameraLimitsAction::area_of(const Variant &node) {
	return sc_native_helper(SC_NAME("camera_limits_area_of"), Array::make(node));
}

String SCCameraLimitsAction::_summary() const {
	return keep == NO_LIMITS ? String("Camera goes anywhere")
							 : vformat("Camera stays inside %s", name_in_line(area_path, "the whole level"));
}

void SCCameraLimitsAction::_warn_limits(SCMachineBase *m, int index, int which) {
	if (!m) {
		return;
	}
	if (which == NO_CAMERA) {
		const String reason = camera_path.is_empty() ? String("no Camera2D is showing the game")
													 : vformat("%s is not a Camera2D", name_in_line(camera_path));
		complain(m, index,
				"%s, so there are no limits to set. It works on a Camera2D, so leave Camera empty for the one showing "
				"the game, or pick one.",
				reason);
	} else if (which == NO_AREA) {
		String reason = "the level has nothing solid in it to measure";
		if (!area_path.is_empty()) {
			const Node *area = machine_node_at(m, area_path);
			reason = area ? vformat("%s covers no area it can measure", area->get_name())
						  : vformat("%s is not there", area_path);
		}
		say_warning(vformat("Camera Limits on %s: %s, so the camera is left with no limits. It measures solid things "
							"(bodies with shapes), tile layers with tiles on them, and Controls.",
				name_of(m), reason));
	} else if (which == HERO_OUTSIDE) {
		complain(m, index,
				"the solid things and tiles of the level are all somewhere else than the one whom the camera shows, so "
				"he may be out of the picture. Under Area, pick a Control that is as large as the level.");
	}
}
