// How a module meets the engine: its entry point's helper.
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <gdextension_interface.h>

namespace godot {

// Gathers a module's callbacks and start level, then hands them to the engine. An entry point
// builds an InitObject from the three arguments of its constructor, registers what it needs and
// calls `init` last, since that method is const and can only work with what was set before. The
// levels take their values from the engine's own enum, so a plain cast turns one into the other.
enum ModuleInitializationLevel {
	MODULE_INITIALIZATION_LEVEL_CORE = GDEXTENSION_INITIALIZATION_CORE,
	MODULE_INITIALIZATION_LEVEL_SERVERS = GDEXTENSION_INITIALIZATION_SERVERS,
	MODULE_INITIALIZATION_LEVEL_SCENE = GDEXTENSION_INITIALIZATION_SCENE,
	MODULE_INITIALIZATION_LEVEL_EDITOR = GDEXTENSION_INITIALIZATION_EDITOR,
};

class GDExtensionBinding {
public:
	using Callback = void (*)(ModuleInitializationLevel p_level);

	class InitObject {
		GDExtensionInterfaceGetProcAddress get_proc_address;
		GDExtensionClassLibraryPtr library;
		GDExtensionInitialization *initialization;
		Callback initializer = nullptr;
		Callback terminator = nullptr;
		// Starts zeroed, so a callback that isn't registered stays null.
		GDExtensionMainLoopCallbacks main_loop = {};
		GDExtensionInitializationLevel minimum_level = GDEXTENSION_INITIALIZATION_CORE;

		// Static, because the engine's C interface takes plain functions and passes the state
		// along as a bare pointer.
		static void initialize(void *p_module, GDExtensionInitializationLevel p_level);
		static void deinitialize(void *p_module, GDExtensionInitializationLevel p_level);

	public:
		InitObject(GDExtensionInterfaceGetProcAddress p_get_proc_address, GDExtensionClassLibraryPtr p_library,
				GDExtensionInitialization *r_initialization) :
				get_proc_address(p_get_proc_address),
				library(p_library), initialization(r_initialization) {}

		void register_initializer(Callback p_init) { initializer = p_init; }
		void register_terminator(Callback p_terminate) { terminator = p_terminate; }
		void register_shutdown_callback(GDExtensionMainLoopShutdownCallback p_callback) {
			main_loop.shutdown_func = p_callback;
		}
		void set_minimum_library_initialization_level(ModuleInitializationLevel p_level) {
			// The cast holds only while each level above is defined by its engine counterpart.
			minimum_level = (GDExtensionInitializationLevel)p_level;
		}
		/// Meets the engine. False when it is older than the one that the library was built for.
		GDExtensionBool init() const;
	};
};

} // namespace godot
