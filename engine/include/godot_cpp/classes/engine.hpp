// Frame counters, the time scale, and the singletons by name.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// Reads and sets how the game runs: physics ticks, frame limit, time scale and printing. It also
// keeps a list of other singletons by name, with calls to add, find and remove them. MainLoop is
// only declared, which is enough for a pointer.
class MainLoop;

class Engine : public Object {
	GDCLASS(Engine, Object)

public:
	// Shares its name with the lookup below: without an argument it gives the Engine itself, with
	// a name a plain Object that the caller has to cast.
	static Engine *get_singleton();

	void set_physics_ticks_per_second(int32_t p_physics_ticks_per_second);
	int32_t get_physics_ticks_per_second() const;
	void set_max_physics_steps_per_frame(int32_t p_max_physics_steps);
	int32_t get_max_physics_steps_per_frame() const;
	void set_physics_jitter_fix(double p_physics_jitter_fix);
	double get_physics_jitter_fix() const;
	double get_physics_interpolation_fraction() const;
	void set_max_fps(int32_t p_max_fps);
	int32_t get_max_fps() const;
	void set_time_scale(double p_time_scale);
	double get_time_scale();
	int32_t get_frames_drawn();
	double get_frames_per_second() const;
	// Counted in 64 bits, unlike get_frames_drawn(): its int32_t ends at 2147483647, about 414
	// days at 60 frames a second.
	uint64_t get_physics_frames() const;
	uint64_t get_process_frames() const;
	MainLoop *get_main_loop() const;
	Dictionary get_version_info() const;
	bool is_in_physics_frame() const;
	bool has_singleton(const StringName &p_name) const;
	Object *get_singleton(const StringName &p_name) const;
	void register_singleton(const StringName &p_name, Object *p_instance);
	void unregister_singleton(const StringName &p_name);
	PackedStringArray get_singleton_list() const;
	bool is_editor_hint() const;
	bool is_embedded_in_editor() const;
	void set_print_to_stdout(bool p_enabled);
	bool is_printing_to_stdout() const;
	void set_print_error_messages(bool p_enabled);
	bool is_printing_error_messages() const;

protected:
	static void _bind_methods();
};

} // namespace godot
