// The base of what the engine runs; it does nothing by itself.
#include <godot_cpp/classes/main_loop.hpp>

#include "core/engine_class.hpp"

// Gives the engine's loop its start, frame, physics and end steps as empty defaults, and declares
// them to ClassDB as virtual methods so that scripts can override them. It also binds the signal
// for permission results and the notification numbers.
ENGINE_CLASS(MainLoop)

namespace godot {

void MainLoop::_initialize() {}
// Returning false lets the loop go on; in Godot, true from either process method ends it.
bool MainLoop::_physics_process(double p_delta) { return false; }
bool MainLoop::_process(double p_delta) { return false; }
void MainLoop::_finalize() {}

void MainLoop::_bind_methods() {
	const PropertyInfo delta(Variant::FLOAT, "delta");
	ClassDB::add_virtual_method("MainLoop", MethodInfo("_initialize"));
	// The unnamed first PropertyInfo describes the return value, not an argument.
	ClassDB::add_virtual_method("MainLoop", MethodInfo(PropertyInfo(Variant::BOOL, ""), "_physics_process", delta));
	ClassDB::add_virtual_method("MainLoop", MethodInfo(PropertyInfo(Variant::BOOL, ""), "_process", delta));
	ClassDB::add_virtual_method("MainLoop", MethodInfo("_finalize"));
	ADD_SIGNAL(MethodInfo("on_request_permissions_result", PropertyInfo(Variant::STRING, "permission"),
			PropertyInfo(Variant::BOOL, "granted")));
	BIND_CONSTANT(NOTIFICATION_OS_MEMORY_WARNING);
	BIND_CONSTANT(NOTIFICATION_TRANSLATION_CHANGED);
	BIND_CONSTANT(NOTIFICATION_WM_ABOUT);
	BIND_CONSTANT(NOTIFICATION_CRASH);
	BIND_CONSTANT(NOTIFICATION_OS_IME_UPDATE);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_RESUMED);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_PAUSED);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_FOCUS_IN);
	BIND_CONSTANT(NOTIFICATION_APPLICATION_FOCUS_OUT);
	BIND_CONSTANT(NOTIFICATION_TEXT_SERVER_CHANGED);
}

} // namespace godot
