// Presses by mouse and by the accept key: down, up, and the act in between that the button is there for.
#include <godot_cpp/classes/base_button.hpp>

#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>

// Turns input into presses. _gui_input sorts out mouse and accept key and calls press_began and
// press_ended, and one of these calls act, depending on action_mode. Two states are kept: held
// while the press lasts, and on for toggle mode. Signals and script methods may free the button,
// so Watched is asked before the button is used again.
ENGINE_ABSTRACT_CLASS(BaseButton)

namespace godot {

using engine::Watched;

BaseButton::BaseButton() { set_focus_mode(FOCUS_ALL); }

void BaseButton::_pressed() {}
void BaseButton::_toggled(bool p_toggled_on) {}

void BaseButton::_gui_input(const Ref<InputEvent> &p_event) {
	static const StringName accept("ui_accept");
	if (disabled) {
		return;
	}
	if (const Ref<InputEventMouseButton> button = p_event; button.is_valid()) {
		// Button 1 gives bit 1, button 2 gives bit 2, button 3 gives bit 4.
		const int64_t bit = int64_t(1) << (button->get_button_index() - 1);
		if ((int64_t)button_mask & bit) {
			const bool inside = _has_point(button->get_position());
			button->is_pressed() ? press_began(inside) : press_ended(inside);
		}
		return;
	}
	// Echoes are repeats of a key that is held down, and would press again and again.
	if (p_event->is_echo() || !InputMap::get_singleton()->has_action(accept) || !p_event->is_action(accept)) {
		return;
	}
	accept_event();
	// A key has no position, so it counts as inside.
	p_event->is_pressed() ? press_began(true) : press_ended(true);
}

void BaseButton::press_began(bool p_inside) {
	// Set before the signal, so that is_pressed is already true for its listeners unless the
	// button toggles.
	held = true;
	const Watched self(this);
	emit_signal("button_down");
	if (self.still_here() && action_mode == ACTION_MODE_BUTTON_PRESS && p_inside) {
		act();
	}
}

void BaseButton::press_ended(bool p_inside) {
	// A release counts only after a press that is still held; set_disabled may have dropped it.
	if (!held) {
		return;
	}
	held = false;
	const Watched self(this);
	if (action_mode == ACTION_MODE_BUTTON_RELEASE && p_inside) {
		act();
	}
	if (self.still_here()) {
		emit_signal("button_up");
	}
}

// The toggled state comes first, then _pressed, then the signal.
void BaseButton::act() {
	static const StringName method("_pressed");
	if (toggle_mode) {
		on = !on;
		if (!tell_toggled()) {
			return;
		}
	}
	const Watched self(this);
	Variant nothing;
	if (!godot::internal::call_script_method(this, method, nullptr, 0, nothing) && self.still_here()) {
		_pressed();
	}
	if (self.still_here()) {
		emit_signal("pressed");
	}
}

/// False when the button is gone afterwards.
bool BaseButton::tell_toggled() {
	static const StringName method("_toggled");
	const Watched self(this);
	// Taken once, so the signal carries this change even if _toggled has changed the state again.
	const Variant state = on;
	Variant nothing;
	if (!godot::internal::call_script_method(this, method, &state, 1, nothing) && self.still_here()) {
		_toggled(on);
	}
	if (self.still_here()) {
		emit_signal("toggled", state);
	}
	return self.still_here();
}

void BaseButton::set_pressed(bool p_pressed) {
	if (toggle_mode && on != p_pressed) {
		on = p_pressed;
		tell_toggled();
	}
}
bool BaseButton::is_pressed() const { return toggle_mode ? on : held; }
void BaseButton::set_pressed_no_signal(bool p_pressed) { on = toggle_mode && p_pressed; }
void BaseButton::set_toggle_mode(bool p_enabled) {
	toggle_mode = p_enabled;
	// Outside toggle mode, on stays false.
	on = on && p_enabled;
}
void BaseButton::set_disabled(bool p_disabled) {
	disabled = p_disabled;
	held = held && !p_disabled;
}

void BaseButton::_bind_methods() {
	BIND_FLAG(disabled);
	BIND_FLAG(toggle_mode);
	BIND_PROPERTY(button_pressed, set_pressed, is_pressed);
	BIND_VALUE(action_mode, PROPERTY_HINT_ENUM, "Button Press,Button Release");
	BIND_VALUE(button_mask, PROPERTY_HINT_FLAGS, "Mouse Left,Mouse Right,Mouse Middle");
	BIND_METHOD(set_pressed_no_signal, "pressed");
	ADD_SIGNAL(MethodInfo("pressed"));
	ADD_SIGNAL(MethodInfo("button_up"));
	ADD_SIGNAL(MethodInfo("button_down"));
	ADD_SIGNAL(MethodInfo("toggled", PropertyInfo(Variant::BOOL, "toggled_on")));
	BIND_ENUM_CONSTANT(ACTION_MODE_BUTTON_PRESS);
	BIND_ENUM_CONSTANT(ACTION_MODE_BUTTON_RELEASE);
}

} // namespace godot
