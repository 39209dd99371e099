// Something that the player did: the base of all input events.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace engine {
/// What an event means for an action that it is bound to.
struct ActionAnswer {
	bool pressed = false;
	double strength = 0.0;
	double raw_strength = 0.0;
};
} // namespace engine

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
	float get_action_strength(const StringName &p_action, bool p_exact_match = false) const;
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
	friend class Input;
	friend class InputMap;

	using Answer = engine::ActionAnswer;

	static void _bind_methods();
	virtual bool pressed_now() const { return false; }
	virtual bool repeated() const { return false; }
	virtual bool was_canceled() const { return false; }
	/// Whether events of this class can stand in the input map.
	virtual bool for_actions() const { return false; }
	/// Whether this binding of an action answers to the event.
	virtual bool answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const {
		return false;
	}
	virtual Ref<InputEvent> moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const;
	/// Adds a later event of the same kind to this one, so that one is sent in place of two.
	virtual bool take_in(const InputEvent *p_later) { return false; }
	virtual String text() const { return String(); }
};

} // namespace godot
