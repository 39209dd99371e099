// The base of controls that are pressed.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class BaseButton : public Control {
	GDCLASS(BaseButton, Control)

public:
	enum ActionMode {
		ACTION_MODE_BUTTON_PRESS = 0,
		ACTION_MODE_BUTTON_RELEASE = 1,
	};

	BaseButton();

	void set_pressed(bool p_pressed);
	bool is_pressed() const;
	void set_pressed_no_signal(bool p_pressed);
	void set_toggle_mode(bool p_enabled);
	bool is_toggle_mode() const { return toggle_mode; }
	void set_disabled(bool p_disabled);
	bool is_disabled() const { return disabled; }

	ENGINE_VALUE(BaseButton::ActionMode, action_mode, ACTION_MODE_BUTTON_RELEASE)
	ENGINE_VALUE(BitField<MouseButtonMask>, button_mask, MOUSE_BUTTON_MASK_LEFT)

	virtual void _pressed();
	virtual void _toggled(bool p_toggled_on);
	void _gui_input(const Ref<InputEvent> &p_event) override;

protected:
	static void _bind_methods();

private:
	bool disabled = false;
	bool toggle_mode = false;
	/// On, of a button that stays so.
	bool on = false;
	/// Held down by the mouse or a key, and not yet let go.
	bool held = false;

	void press_began(bool p_inside);
	void press_ended(bool p_inside);
	void act();
	bool tell_toggled();
};

} // namespace godot

VARIANT_ENUM_CAST(BaseButton::ActionMode);
