// Something that the player did: the base of all input events.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class InputEvent : public Resource {
	GDCLASS(InputEvent, Resource)

	int32_t device = 0;

public:
	void set_device(int32_t p_device);
	int32_t get_device() const;
	bool is_action(const StringName &p_action, bool p_exact_match = false) const;
	bool is_action_pressed(const StringName &p_action, bool p_allow_echo = false, bool p_exact_match = false) const;
	bool is_action_released(const StringName &p_action, bool p_exact_match = false) const;
	double get_action_strength(const StringName &p_action, bool p_exact_match = false) const;
	bool is_canceled() const;
	bool is_pressed() const;
	bool is_released() const;
	bool is_echo() const;
	String as_text() const;
	bool is_match(const Ref<InputEvent> &p_event, bool p_exact_match = true) const;
	bool is_action_type() const;
	bool accumulate(const Ref<InputEvent> &p_with_event);
	Ref<InputEvent> xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs = Vector2()) const;

protected:
	static void _bind_methods();
};

} // namespace godot
