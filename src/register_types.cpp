// The module's entry: what the engine is told when the library is loaded, and what is let go of when it is unloaded.
#include "register_types.h"

#include "common/engine_bridge.h"
#include "common/unloading.h"
#include "design/editor_side.h"
#include "design/inspector.h"
#include "design/note.h"
#include "design/template.h"
#include "design/transition.h"
#include "design/variable.h"
#include "kinds/tiles/terrain_work.h"
#include "machine/flat_machine.h"
#include "sc_action.h"
#include "sc_condition.h"
#include "sc_fast_lane.h"
#include "sc_machine.h"
#include "sc_native_actions.h"

/// Bases first.
static void register_core_classes() {
	GDREGISTER_VIRTUAL_CLASS(SCFastLane);
	GDREGISTER_VIRTUAL_CLASS(SCMachineCore);
	GDREGISTER_VIRTUAL_CLASS(SCMachineBase);
	GDREGISTER_VIRTUAL_CLASS(SCTerrainWork);
	GDREGISTER_CLASS(SCMachine);
	GDREGISTER_CLASS(SCMachineAction);
	GDREGISTER_CLASS(SCMachineCondition);
	GDREGISTER_CLASS(SCMachineTransition);
	GDREGISTER_CLASS(SCMachineVariable);
	GDREGISTER_CLASS(SCMachineEvent);
	GDREGISTER_CLASS(SCMachineNote);
	GDREGISTER_CLASS(SCMachineState);
	GDREGISTER_CLASS(SCMachineParallelState);
	GDREGISTER_CLASS(SCMachineTemplate);
}

void initialize_module(ModuleInitializationLevel p_level) {
	if (p_level == MODULE_INITIALIZATION_LEVEL_SCENE) {
		register_core_classes();
		register_kind_classes();
		keep_own_resources_unusual();
	} else if (p_level == MODULE_INITIALIZATION_LEVEL_EDITOR) {
		join_the_editor();
	}
}

void uninitialize_module(ModuleInitializationLevel p_level) {
	if (p_level != MODULE_INITIALIZATION_LEVEL_SCENE) {
		return;
	}
	SCUnloading::let_go_of_all();
}

extern "C" GDE_EXPORT GDExtensionBool tallowmere_core_init(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization) {
	GDExtensionBinding::InitObject module(p_get_proc_address, p_library, r_initialization);
	module.register_initializer(&initialize_module);
	module.register_terminator(&uninitialize_module);
	// Scripts end before the module does, and what they have handed over must go before them.
	module.register_shutdown_callback(&SCUnloading::let_go_of_all);
	module.set_minimum_library_initialization_level(MODULE_INITIALIZATION_LEVEL_SCENE);
	return find_engine_functions(p_get_proc_address) && module.init();
}
