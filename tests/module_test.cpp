// The module's entry: the classes that every machine is made of, and coming and going at the right moment only.
#include "machine_stage.h"

#include "common/nodes.h"
#include "register_types.h"
#include "world/bodies.h"

using namespace stage;

class ModuleTest : public MachineStage {};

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

/// It stays for the whole game, so no other test of this engine may have a machine.
TEST_F(ModuleTest, TheFirstMachineBringsTheDevicesNode) {
	const Array states = Array::make(state("Only", Array()));
	for (int each = 0; each < 3; each++) {
		play_states(states);
	}
	idle();
	play_states(states);
	idle();
	EXPECT_NE(root->get_node_or_null(NodePath("TallowMereDevices")), nullptr);
	EXPECT_EQ(root->find_children("*Devices*", "", false, false).size(), 1);
	EXPECT_EQ(root->get_child(-1), machine) << "the scene is the last child, as in every game";
}
