// The condition about being in water; see the header.
#include "kinds/conditions/water.h"

#include "world/water.h"

void SCInWaterCondition::_bind_methods() {
	using K = SCInWaterCondition;
	about<K>(
			"True while someone is in the water, as deep as you choose. Think of a player who wades slower once the "
			"water is waist deep, a splash as their feet go in, or an air bar that runs down while their head is "
			"under. Works in 2D and in 3D. Water is an Area2D or an Area3D. A Terrain's lake or sea is already water, "
			"and so is any Area you put in the group water. Who is in it is Godot's own answer, so water of any shape "
			"works. How deep is measured from the top of the water to Who's own collision shapes, the bottom of them "
			"for its feet, the middle for its waist and the top for its head. A node with no shapes is measured at its "
			"place. What happens next is yours to build, with the states and actions you already have. Swim lets a "
			"character move through the water, and Get Water Depth says how deep it is.");
	setting<&K::node_path>("Who to ask about. Leave empty for Self, the node this Machine works on.");
	setting<&K::water_path>(
			"The water to ask about, an Area2D or an Area3D, or a Terrain with a lake or sea. Leave empty for any "
			"water in the level, which is every Area in the group water.");
	setting<&K::how_deep>(choices<K::HowDeep>({{"FEET_IN_WATER", "Feet In Water"}, {"WAIST_DEEP", "Waist Deep"},
								  {"HEAD_UNDER", "Head Under"}}),
			"How deep counts as in the water. Feet In Water is as soon as Who's feet are in it, Waist Deep is when the "
			"water reaches Who's middle, and Head Under is when it is over Who's head.");
	ClassDB::bind_method(D_METHOD("_warn_in_water", "m", "which", "node"), &K::_warn_in_water);
}

String SCInWaterCondition::_summary() const {
	const String who = name_in_line(node_path, "Self"), water = name_in_line(water_path, "the water");
	switch (how_deep) {
		case WAIST_DEEP: return vformat("%s is waist deep in %s", who, water);
		case HEAD_UNDER: return vformat("%s has its head under %s", who, water);
		default: return vformat("%s has its feet in %s", who, water);
	}
}

void SCInWaterCondition::_warn_in_water(SCMachineBase *m, int which, Node *node) {
	say_warning(vformat("In Water on %s: %s", name_of(m), water_problem_in_words(which, node)));
}
