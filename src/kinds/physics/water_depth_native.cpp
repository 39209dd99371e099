// What Get Water Depth does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/physics/water_depth.h"
#include "world/water.h"

namespace {

struct GetWaterDepth final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](int problem, Node *about) {
			warn_action_once(machine, action, index, SC_NAME("_warn_water_depth"), problem, about);
		};
		Node *who = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName variable = SC_SETTING(action, store_in);
		if (!can_be_in_water(who)) {
			return warn(SCWaters::NO_PLACE, who);
		}
		if (variable.is_empty()) {
			return warn(SCGetWaterDepthAction::NO_VARIABLE, who);
		}
		const SCWaters waters = waters_at(machine, SC_SETTING(action, water_path));
		if (waters.problem != SCWaters::NONE) {
			warn(waters.problem, waters.about);
		}
		double depth = 0;
		for (Node *water : waters.all) {
			if (SCWaterLevels levels; measure_in_water(who, water, levels)) {
				depth = std::max(depth, levels.surface - levels.feet);
			}
		}
		store(machine, variable, depth);
	}
};

} // namespace

SC_NATIVES(water_depth) { register_native_action<GetWaterDepth>("get_water_depth"); }
