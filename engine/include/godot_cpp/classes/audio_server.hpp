// The mixer: a list of buses, each with a level, a switch, effects, and a bus that it is sent to.
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/ref.hpp>

namespace godot {

// Gives access to the mixer's buses through one shared object. A bus is addressed by its index,
// and an effect by the bus index and its place on that bus. An index is only a place in the list,
// so after adding or removing a bus, find it again by name with get_bus_index.
class AudioEffect;

class AudioServer : public Object {
	GDCLASS(AudioServer, Object)

public:
	static AudioServer *get_singleton();

	int32_t get_bus_count() const;
	void add_bus(int32_t p_at_position = -1);
	void remove_bus(int32_t p_index);
	void set_bus_name(int32_t p_bus_idx, const String &p_name);
	String get_bus_name(int32_t p_bus_idx) const;
	int32_t get_bus_index(const StringName &p_bus_name) const;
	// In decibels: 0 leaves the level as it is, and -6 is about half the amplitude, as 10^(-6/20)
	// is 0.501.
	void set_bus_volume_db(int32_t p_bus_idx, float p_volume_db);
	float get_bus_volume_db(int32_t p_bus_idx) const;
	// Names the target rather than giving its index, so the route does not hang on the order of
	// the buses.
	void set_bus_send(int32_t p_bus_idx, const StringName &p_send);
	StringName get_bus_send(int32_t p_bus_idx) const;
	void set_bus_mute(int32_t p_bus_idx, bool p_enable);
	bool is_bus_mute(int32_t p_bus_idx) const;

	void add_bus_effect(int32_t p_bus_idx, const Ref<AudioEffect> &p_effect, int32_t p_at_position = -1);
	void remove_bus_effect(int32_t p_bus_idx, int32_t p_effect_idx);
	int32_t get_bus_effect_count(int32_t p_bus_idx);
	Ref<AudioEffect> get_bus_effect(int32_t p_bus_idx, int32_t p_effect_idx);
	void set_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx, bool p_enabled);
	bool is_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx) const;

protected:
	static void _bind_methods();
};

} // namespace godot
