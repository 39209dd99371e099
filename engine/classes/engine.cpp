// The engine's counters, settings and singletons.
#include <godot_cpp/classes/engine.hpp>

#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/testing.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Keeps the engine's settings and counters in one shared EngineState and lets scripts reach them
// by name. The Engine methods hold no data of their own: each setter writes to the object that
// state() returns, and each getter reads from it, so a change shows at once to other code that
// uses state(). The frame counters, the step length, the main loop and the physics flag are only
// read here, while the two editor flags are written through free functions in the engine
// namespace. _bind_methods then ties method names to the code and builds properties from pairs of
// them.
ENGINE_SINGLETON(Engine)

namespace engine {

// The state is built on the first call, so code that runs while other static objects are still
// being set up can already use it. Callers get a reference and write straight into the one object.
// Only its construction is guarded against threads; later reads and writes take no lock.
EngineState &state() {
	static EngineState the_state;
	return the_state;
}

// Engine has a getter for this flag but binds no setter, so a script can ask for it but not change
// it. The same holds for the embedded flag below.
void set_editor_hint(bool p_in_editor) { state().editor_hint = p_in_editor; }

void set_embedded_in_editor(bool p_embedded) { state().embedded_in_editor = p_embedded; }

} // namespace engine

namespace godot {

using engine::state;

// Zero or less is refused with an error and the old value stays, so a rate set through here can be
// divided by. The setter for the maximum steps follows the same rule, unlike the jitter and frame
// rate setters, which clamp.
void Engine::set_physics_ticks_per_second(int32_t p_physics_ticks_per_second) {
	ERR_FAIL_COND_MSG(p_physics_ticks_per_second <= 0, "Engine iterations per second must be greater than 0.");
	state().physics_ticks_per_second = p_physics_ticks_per_second;
}
int32_t Engine::get_physics_ticks_per_second() const { return state().physics_ticks_per_second; }
void Engine::set_max_physics_steps_per_frame(int32_t p_max_physics_steps) {
	ERR_FAIL_COND_MSG(p_max_physics_steps <= 0, "Maximum number of physics steps per frame must be greater than 0.");
	state().max_physics_steps_per_frame = p_max_physics_steps;
}
int32_t Engine::get_max_physics_steps_per_frame() const { return state().max_physics_steps_per_frame; }
// A negative value is raised to 0.0 without an error: -0.5 is stored as 0.0, and 0.5 stays as it
// is.
void Engine::set_physics_jitter_fix(double p_physics_jitter_fix) {
	state().physics_jitter_fix = std::max(p_physics_jitter_fix, 0.0);
}
double Engine::get_physics_jitter_fix() const { return state().physics_jitter_fix; }
double Engine::get_physics_interpolation_fraction() const { return 0.0; }
// Negative limits become 0, again without an error, so readers of max_fps need not handle values
// below zero if it was set here.
void Engine::set_max_fps(int32_t p_max_fps) { state().max_fps = std::max(p_max_fps, 0); }
int32_t Engine::get_max_fps() const { return state().max_fps; }
// Stored as given, with no check or clamp, so zero and negative scales come back from the getter
// too.
void Engine::set_time_scale(double p_time_scale) { state().time_scale = p_time_scale; }
double Engine::get_time_scale() { return state().time_scale; }
// Reads the same counter as get_process_frames, narrowed to 32 bits, so there is no separate count
// of drawn frames to keep in step.
int32_t Engine::get_frames_drawn() { return (int32_t)state().process_frames; }
// The rate is the inverse of the current step and not an average over several frames: a step of
// 0.02 gives 50. A step of zero, as before any time has been measured, gives 1.0 and avoids a
// division by zero.
double Engine::get_frames_per_second() const { return state().process_step > 0.0 ? 1.0 / state().process_step : 1.0; }
uint64_t Engine::get_physics_frames() const { return state().physics_frames; }
uint64_t Engine::get_process_frames() const { return state().process_frames; }
MainLoop *Engine::get_main_loop() const { return state().main_loop; }
// Builds a new dictionary on each call, so a caller may change its copy without touching what the
// next one gets. The numbers are written out several times and must be changed together.
Dictionary Engine::get_version_info() const {
	Dictionary version;
	version["major"] = 4;
	version["minor"] = 7;
	version["patch"] = 2;
	// One byte for each number: 04 for major, 07 for minor and 02 for patch, so versions compare
	// correctly as plain integers.
	version["hex"] = 0x040702;
	version["status"] = "stable";
	version["build"] = "headless";
	version["string"] = "4.7.2-stable (headless)";
	return version;
}
bool Engine::is_in_physics_frame() const { return state().in_physics_frame; }
bool Engine::is_editor_hint() const { return state().editor_hint; }
bool Engine::is_embedded_in_editor() const { return state().embedded_in_editor; }
// Only stores the choice, as does the setter for error messages; code that prints has to look at
// the flag itself.
void Engine::set_print_to_stdout(bool p_enabled) { state().print_to_stdout = p_enabled; }
bool Engine::is_printing_to_stdout() const { return state().print_to_stdout; }
void Engine::set_print_error_messages(bool p_enabled) { state().print_error_messages = p_enabled; }
bool Engine::is_printing_error_messages() const { return state().print_error_messages; }

// The strings are the names scripts call, and the argument names after them must follow the order
// of the C++ parameters.
void Engine::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_physics_ticks_per_second", "physics_ticks_per_second"),
			&Engine::set_physics_ticks_per_second);
	ClassDB::bind_method(D_METHOD("get_physics_ticks_per_second"), &Engine::get_physics_ticks_per_second);
	ClassDB::bind_method(
			D_METHOD("set_max_physics_steps_per_frame", "max_physics_steps"), &Engine::set_max_physics_steps_per_frame);
	ClassDB::bind_method(D_METHOD("get_max_physics_steps_per_frame"), &Engine::get_max_physics_steps_per_frame);
	ClassDB::bind_method(D_METHOD("set_physics_jitter_fix", "physics_jitter_fix"), &Engine::set_physics_jitter_fix);
	ClassDB::bind_method(D_METHOD("get_physics_jitter_fix"), &Engine::get_physics_jitter_fix);
	ClassDB::bind_method(D_METHOD("get_physics_interpolation_fraction"), &Engine::get_physics_interpolation_fraction);
	ClassDB::bind_method(D_METHOD("set_max_fps", "max_fps"), &Engine::set_max_fps);
	ClassDB::bind_method(D_METHOD("get_max_fps"), &Engine::get_max_fps);
	ClassDB::bind_method(D_METHOD("set_time_scale", "time_scale"), &Engine::set_time_scale);
	ClassDB::bind_method(D_METHOD("get_time_scale"), &Engine::get_time_scale);
	ClassDB::bind_method(D_METHOD("get_frames_drawn"), &Engine::get_frames_drawn);
	ClassDB::bind_method(D_METHOD("get_frames_per_second"), &Engine::get_frames_per_second);
	ClassDB::bind_method(D_METHOD("get_physics_frames"), &Engine::get_physics_frames);
	ClassDB::bind_method(D_METHOD("get_process_frames"), &Engine::get_process_frames);
	ClassDB::bind_method(D_METHOD("get_main_loop"), &Engine::get_main_loop);
	ClassDB::bind_method(D_METHOD("get_version_info"), &Engine::get_version_info);
	ClassDB::bind_method(D_METHOD("is_in_physics_frame"), &Engine::is_in_physics_frame);
	ClassDB::bind_method(D_METHOD("has_singleton", "name"), &Engine::has_singleton);
	ClassDB::bind_method(D_METHOD("register_singleton", "name", "instance"), &Engine::register_singleton);
	ClassDB::bind_method(D_METHOD("unregister_singleton", "name"), &Engine::unregister_singleton);
	ClassDB::bind_method(D_METHOD("get_singleton_list"), &Engine::get_singleton_list);
	ClassDB::bind_method(D_METHOD("is_editor_hint"), &Engine::is_editor_hint);
	ClassDB::bind_method(D_METHOD("is_embedded_in_editor"), &Engine::is_embedded_in_editor);
	ClassDB::bind_method(D_METHOD("set_print_to_stdout", "enabled"), &Engine::set_print_to_stdout);
	ClassDB::bind_method(D_METHOD("is_printing_to_stdout"), &Engine::is_printing_to_stdout);
	ClassDB::bind_method(D_METHOD("set_print_error_messages", "enabled"), &Engine::set_print_error_messages);
	ClassDB::bind_method(D_METHOD("is_printing_error_messages"), &Engine::is_printing_error_messages);
	// get_singleton is overloaded, so its bare address would be ambiguous. The type of this
	// pointer picks the const version that takes a name.
	Object *(Engine::*by_name)(const StringName &) const = &Engine::get_singleton;
	ClassDB::bind_method(D_METHOD("get_singleton", "name"), by_name);

	// Properties name their setter and getter by string, so these must match names bound above,
	// and renaming a method means changing both places. The compiler can't catch a mismatch.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "print_error_messages"), "set_print_error_messages",
			"is_printing_error_messages");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "print_to_stdout"), "set_print_to_stdout", "is_printing_to_stdout");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "physics_ticks_per_second"), "set_physics_ticks_per_second",
			"get_physics_ticks_per_second");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "max_physics_steps_per_frame"), "set_max_physics_steps_per_frame",
			"get_max_physics_steps_per_frame");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "max_fps"), "set_max_fps", "get_max_fps");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "time_scale"), "set_time_scale", "get_time_scale");
	ADD_PROPERTY(
			PropertyInfo(Variant::FLOAT, "physics_jitter_fix"), "set_physics_jitter_fix", "get_physics_jitter_fix");
}

} // namespace godot
