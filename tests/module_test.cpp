// The module's entry: the classes that every machine is made of, and coming and going at the right moment only.
#include "stage.h"

#include "common/nodes.h"
#include "register_types.h"
#include "world/bodies.h"

using namespace stage;

class ModuleTest : public Stage {};

TEST_F(ModuleTest, OffersTheClassesThatMachinesAreMadeOf) {
	const struct {
		const char *name;
		const char *parent;
	} classes[] = {
			{"SCFastLane", "Node"},
			{"SCMachineCore", "Node"},
			{"SCMachineBase", "Node"},
			{"SCTerrainWork", "Object"},
			{"SCMachine", "SCMachineBase"},
			{"SCMachineAction", "Resource"},
			{"SCMachineCondition", "Resource"},
			{"SCMachineTransition", "Resource"},
			{"SCMachineVariable", "Resource"},
			{"SCMachineEvent", "Resource"},
			{"SCMachineNote", "Resource"},
			{"SCMachineState", "Resource"},
			{"SCMachineParallelState", "Resource"},
			{"SCMachineTemplate", "Resource"},
	};
	for (const auto &each : classes) {
		EXPECT_EQ(ClassDB::get_parent_class(each.name), StringName(each.parent)) << each.name;
	}
}

TEST_F(ModuleTest, ComesAndGoesWithTheSceneInGames) {
	for (const auto level : {MODULE_INITIALIZATION_LEVEL_CORE, MODULE_INITIALIZATION_LEVEL_SERVERS,
				 MODULE_INITIALIZATION_LEVEL_EDITOR}) {
		// Registering a class twice is an error, which the stage notices.
		initialize_module(level);
		uninitialize_module(level);
	}
	// Nothing to let go of is no problem, and what is asked for afterwards is made anew.
	uninitialize_module(MODULE_INITIALIZATION_LEVEL_SCENE);
	uninitialize_module(MODULE_INITIALIZATION_LEVEL_SCENE);
	EXPECT_GT(default_gravity(false), 0.0);
}
