// The Get Water Depth kind; see the header.
#include "kinds/physics/water_depth.h"

#include "world/water.h"

void SCGetWaterDepthAction::_bind_methods() {
	using K = SCGetWaterDepthAction;
	about<K>("Read how deep someone is in the water, from the surface down to their feet, into a variable. Out of the "
			 "water it is 0. Use it to slow a player down the deeper they wade, or to show how far below the surface a "
			 "diver is. Works in 2D, in pixels, and in 3D, in metres. Water is an Area2D or an Area3D, as In Water "
			 "finds it. A Terrain's lake or sea is already water, and so is any Area you put in the group water. Set "
			 "Run Mode to Every Frame to keep the variable up to date while someone moves about. For a raft that a "
			 "steady Apply Force lifts by its depth, tick Physics Tick on the machine, or it rocks ever wilder. Lock "
			 "its Angular X and Z, or it turns over when somebody stands at its edge.");
	setting<&K::node_path>("Who to measure. Leave empty for Self, the node this Machine works on.");
	setting<&K::water_path>(
			"The water to measure in, an Area2D or an Area3D, or a Terrain with a lake or sea. Leave empty for any "
			"water in the level, which is every Area in the group water.");
	setting<&K::store_in>(
			"The float variable the depth goes into, in metres in 3D or pixels in 2D, or 0 out of the water.");
	ClassDB::bind_method(D_METHOD("_warn_water_depth", "m", "index", "which", "node"), &K::_warn_water_depth);
}

String SCGetWaterDepthAction::_summary() const {
	const String who = name_in_line(node_path, "Self");
	return store_in.is_empty() ? vformat("Pick a variable for how deep %s is in the water", who)
							   : vformat("%s = how deep %s is in the water", store_in, who);
}

void SCGetWaterDepthAction::_warn_water_depth(SCMachineBase *m, int index, int which, Node *node) {
	const String reason = which == NO_VARIABLE
			? String("Store In is empty, so the depth goes nowhere. Pick a variable under Store In.")
			: water_problem_in_words(which, node);
	complain(m, index, "%s", reason);
}
