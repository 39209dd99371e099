// How the condition about being in water is answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/water.h"
#include "world/water.h"

namespace {

double point_of(const SCWaterLevels &levels, int64_t how_deep) {
	switch (how_deep) {
		case SCInWaterCondition::FEET_IN_WATER: return levels.feet;
		case SCInWaterCondition::WAIST_DEEP: return (levels.head + levels.feet) * 0.5;
		default: return levels.head;
	}
}

bool check_in_water(SCMachineBase *machine, Object *condition) {
	const auto warn = [&](int problem, Node *about) {
		warn_condition_once(machine, condition, SC_NAME("_warn_in_water"), problem, about);
		return false;
	};
	Node *who = node_for_path(machine, SC_SETTING(condition, node_path));
	if (!can_be_in_water(who)) {
		return warn(SCWaters::NO_PLACE, who);
	}
	const SCWaters waters = waters_at(machine, SC_SETTING(condition, water_path));
	if (waters.problem != SCWaters::NONE) {
		return warn(waters.problem, waters.about);
	}
	const int64_t how_deep = SC_SETTING(condition, how_deep);
	return std::any_of(waters.all.begin(), waters.all.end(), [&](Node *water) {
		SCWaterLevels levels;
		return measure_in_water(who, water, levels) && levels.surface > point_of(levels, how_deep);
	});
}

} // namespace

SC_NATIVES(in_water) { register_native_condition("SCInWaterCondition", &check_in_water); }
