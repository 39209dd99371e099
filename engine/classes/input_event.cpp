// Input events: plain values, and how each answers to an action of the input map.
//
// An action is bound to events that serve as patterns: the same key, the same button, the same direction of a stick.
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/input_event_from_window.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/input_event_with_modifiers.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include "core/engine_class.hpp"

#include <algorithm>
#include <cmath>

// Holds the input events and their ways to be matched, moved and merged. The public methods of
// InputEvent call hooks such as answers, pressed_now, moved_by and take_in, which the kinds of
// event fill in where they differ. In answers() the event it is called on is the pattern and its
// argument the event that came in; the result tells whether they belong together, and the Answer
// how far the action is pressed. Questions about an action go through InputMap's find_binding with
// the same kind of Answer. The rest are plain stores and their bindings.
ENGINE_ABSTRACT_CLASS(InputEvent)
ENGINE_ABSTRACT_CLASS(InputEventFromWindow)
ENGINE_ABSTRACT_CLASS(InputEventWithModifiers)
ENGINE_CLASS(InputEventKey)
ENGINE_ABSTRACT_CLASS(InputEventMouse)
ENGINE_CLASS(InputEventMouseButton)
ENGINE_CLASS(InputEventMouseMotion)
ENGINE_CLASS(InputEventJoypadButton)
ENGINE_CLASS(InputEventJoypadMotion)
ENGINE_CLASS(InputEventScreenTouch)
ENGINE_CLASS(InputEventScreenDrag)
ENGINE_CLASS(InputEventAction)

namespace godot {

// InputEvent

void InputEvent::set_device(int32_t p_device) { device = p_device; }
int32_t InputEvent::get_device() const { return device; }
// A canceled event is neither pressed nor released, so code that tests only one of the two must
// not take its "no" for the other.
bool InputEvent::is_pressed() const { return pressed_now() && !was_canceled(); }
bool InputEvent::is_released() const { return !pressed_now() && !was_canceled(); }
bool InputEvent::is_canceled() const { return was_canceled(); }
bool InputEvent::is_echo() const { return repeated(); }
bool InputEvent::is_action_type() const { return for_actions(); }
String InputEvent::as_text() const { return text(); }
// This event is the pattern and p_event the one held against it; swapping them can change the
// result, since the modifiers are compared one way only.
bool InputEvent::is_match(const Ref<InputEvent> &p_event, bool p_exact_match) const {
	ERR_FAIL_COND_V(p_event.is_null(), false);
	Answer answer;
	// The 0.5 is a dead zone. It shapes only the Answer, which is dropped here; whether the events
	// match doesn't depend on it.
	return answers(p_event.ptr(), p_exact_match, 0.5, answer);
}
// True means that the later event is now part of this one and must not be handled again, which is
// how Input::parse_input_event uses it. Null gives false.
bool InputEvent::accumulate(const Ref<InputEvent> &p_with_event) {
	return p_with_event.is_valid() && take_in(p_with_event.ptr());
}
Ref<InputEvent> InputEvent::xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs) const {
	return moved_by(p_xform, p_local_ofs);
}
// An event without a place has nothing to move, so this returns the event itself and no copy.
// Whoever changes the result changes the event too. The cast is needed because a Ref holds a
// pointer that isn't const.
Ref<InputEvent> InputEvent::moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const {
	return Ref<InputEvent>(const_cast<InputEvent *>(this));
}

// Asks only whether the event belongs to the action; a release gives true just like a press, since
// find_binding returns an index of 0 or more for both.
bool InputEvent::is_action(const StringName &p_action, bool p_exact_match) const {
	Answer answer;
	return InputMap::get_singleton()->find_binding(this, p_action, p_exact_match, answer) >= 0;
}
// While a key is held, its repeats are bound and pressed too, and they are left out here unless
// p_allow_echo is set. Without that a held key would set off the action again and again.
bool InputEvent::is_action_pressed(const StringName &p_action, bool p_allow_echo, bool p_exact_match) const {
	Answer answer;
	const bool bound = InputMap::get_singleton()->find_binding(this, p_action, p_exact_match, answer) >= 0;
	return bound && answer.pressed && (p_allow_echo || !is_echo());
}
// An event that is bound but not pressed counts as a release, whether or not a press came before.
// For a stick this is so for motions within the dead zone and to the other side.
bool InputEvent::is_action_released(const StringName &p_action, bool p_exact_match) const {
	Answer answer;
	return InputMap::get_singleton()->find_binding(this, p_action, p_exact_match, answer) >= 0 && !answer.pressed;
}
// The strength with the dead zone taken off. An event that isn't bound gives 0, just like a
// release, so is_action is needed to tell the two apart.
float InputEvent::get_action_strength(const StringName &p_action, bool p_exact_match) const {
	Answer answer;
	return InputMap::get_singleton()->find_binding(this, p_action, p_exact_match, answer) >= 0 ? answer.strength : 0.0;
}

void InputEvent::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_device", "device"), &InputEvent::set_device);
	ClassDB::bind_method(D_METHOD("get_device"), &InputEvent::get_device);
	ClassDB::bind_method(D_METHOD("is_action", "action", "exact_match"), &InputEvent::is_action, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("is_action_pressed", "action", "allow_echo", "exact_match"),
			&InputEvent::is_action_pressed, DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("is_action_released", "action", "exact_match"), &InputEvent::is_action_released, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("get_action_strength", "action", "exact_match"), &InputEvent::get_action_strength, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("is_canceled"), &InputEvent::is_canceled);
	ClassDB::bind_method(D_METHOD("is_pressed"), &InputEvent::is_pressed);
	ClassDB::bind_method(D_METHOD("is_released"), &InputEvent::is_released);
	ClassDB::bind_method(D_METHOD("is_echo"), &InputEvent::is_echo);
	ClassDB::bind_method(D_METHOD("as_text"), &InputEvent::as_text);
	// Exact by default, unlike the questions about actions above: a script that compares two
	// events with is_match must ask for the loose way.
	ClassDB::bind_method(D_METHOD("is_match", "event", "exact_match"), &InputEvent::is_match, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("is_action_type"), &InputEvent::is_action_type);
	ClassDB::bind_method(D_METHOD("accumulate", "with_event"), &InputEvent::accumulate);
	ClassDB::bind_method(D_METHOD("xformed_by", "xform", "local_ofs"), &InputEvent::xformed_by, DEFVAL(Vector2()));
	// The kinds of event below inherit this property, as well as the methods bound here, and don't
	// bind them again.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "device"), "set_device", "get_device");
}

// How events answer.

bool InputEventWithModifiers::is_command_or_control_pressed() const { return ctrl_pressed; }
// Joins the four switches into one number, so that modifiers_match can compare them in one step.
BitField<KeyModifierMask> InputEventWithModifiers::get_modifiers_mask() const {
	return (shift_pressed ? KEY_MASK_SHIFT : 0) | (alt_pressed ? KEY_MASK_ALT : 0) |
			(ctrl_pressed ? KEY_MASK_CTRL : 0) | (meta_pressed ? KEY_MASK_META : 0);
}
// This event names the modifiers that are asked for. A pattern with Ctrl matches Ctrl+Shift
// loosely, since all it asks for is held, but not exactly. A pattern without modifiers loosely
// matches any.
bool InputEventWithModifiers::modifiers_match(const InputEventWithModifiers *p_event, bool p_exact) const {
	const int64_t asked = get_modifiers_mask();
	const int64_t held = p_event->get_modifiers_mask();
	if (p_exact) {
		return asked == held;
	}
	// A release matches loosely with any modifiers. With Ctrl+S a player may let go of Ctrl first,
	// and the release of S must still end the action.
	return !p_event->is_pressed() || (asked & held) == asked;
}

// Compares one of the three key codes, the first that the pattern sets: keycode, then
// physical_keycode, then key_label. A pattern with a keycode thus matches by it even if the
// physical keys differ.
bool InputEventKey::answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const {
	const InputEventKey *key = cast_to<InputEventKey>(p_event);
	if (!key) {
		return false;
	}
	// The label counts only if both codes are 0; otherwise it is ignored.
	const bool by_label = !keycode && !physical_keycode && key_label;
	const bool same = by_label ? key_label == key->key_label
			: keycode		   ? keycode == key->keycode
							   : physical_keycode == key->physical_keycode;
	// r_answer is left alone when there is no match, so callers must look at the result before
	// they use it.
	if (!same || !modifiers_match(key, p_exact)) {
		return false;
	}
	r_answer.pressed = key->pressed;
	// A key has no steps between: its strength is 0 or 1, and the dead zone plays no part.
	r_answer.strength = r_answer.raw_strength = key->pressed ? 1.0 : 0.0;
	return true;
}
// Modifier masks use bits above those of the key codes, so both fit into one number and can be
// taken apart again.
Key InputEventKey::get_keycode_with_modifiers() const { return Key((int64_t)keycode | (int64_t)get_modifiers_mask()); }
// The order is fixed, whatever was pressed first: Ctrl, Shift, Alt, Meta, then the key as OS names
// it. So a key with Shift and Ctrl begins with "Ctrl+Shift+".
String InputEventKey::as_text_keycode() const {
	String words;
	// The first pair spells out its type because the list's type is taken from it; bare braces
	// alone would give the compiler nothing to go by.
	for (const auto &[held, word] : {std::pair<bool, const char *>(is_ctrl_pressed(), "Ctrl+"),
				 {is_shift_pressed(), "Shift+"}, {is_alt_pressed(), "Alt+"}, {is_meta_pressed(), "Meta+"}}) {
		words += held ? word : "";
	}
	return words + OS::get_singleton()->get_keycode_string(keycode);
}

bool InputEventMouseButton::answers(
		const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const {
	const InputEventMouseButton *button = cast_to<InputEventMouseButton>(p_event);
	// A null `button`, from an event of another kind, is caught first, since the comparisons after
	// it read its fields.
	if (!button || button_index != button->button_index || !modifiers_match(button, p_exact)) {
		return false;
	}
	r_answer.pressed = button->pressed;
	r_answer.strength = r_answer.raw_strength = button->pressed ? 1.0 : 0.0;
	return true;
}
String InputEventMouseButton::text() const {
	// Looked up by button index, so the order must be that of the MouseButton values, with an
	// empty text for 0, no button.
	static const char *const words[] = {"", "Left Mouse Button", "Right Mouse Button", "Middle Mouse Button",
			"Mouse Wheel Up", "Mouse Wheel Down", "Mouse Wheel Left", "Mouse Wheel Right", "Mouse Thumb Button 1",
			"Mouse Thumb Button 2"};
	// The 10 is the length of the list above and must grow with it. Indices outside give an empty
	// text and no read past the end.
	return button_index >= 0 && button_index < 10 ? words[button_index] : "";
}

bool InputEventJoypadButton::answers(
		const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const {
	const InputEventJoypadButton *button = cast_to<InputEventJoypadButton>(p_event);
	// A pad has no modifiers, so the button alone decides and p_exact changes nothing. The device
	// isn't compared here.
	if (!button || button_index != button->button_index) {
		return false;
	}
	r_answer.pressed = button->pressed;
	// Goes by `pressed` only; how hard the button is pushed, kept in `pressure`, doesn't change
	// the strength.
	r_answer.strength = r_answer.raw_strength = button->pressed ? 1.0 : 0.0;
	return true;
}

// Without an action there is no dead zone to go by, so half way out counts as pressed, in either
// direction.
bool InputEventJoypadMotion::pressed_now() const { return std::abs(axis_value) >= 0.5; }
/// The binding's value only tells the direction; a stick in its middle lets go of both.
bool InputEventJoypadMotion::answers(
		const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const {
	const InputEventJoypadMotion *motion = cast_to<InputEventJoypadMotion>(p_event);
	if (!motion || axis != motion->axis) {
		return false;
	}
	// A value of 0 counts as positive here. For a pattern of -1 a stick at 0 therefore has another
	// sign, which the loose way below makes up for.
	const bool same_sign = (axis_value < 0.0) == (motion->axis_value < 0.0);
	// The exact way tells the two directions of an axis apart as different events; the loose way
	// goes on and answers "not pressed" for the other one.
	if (p_exact && !same_sign) {
		return false;
	}
	const double deflection = std::abs(motion->axis_value);
	const bool same_direction = same_sign || motion->axis_value == 0.0;
	// For a pattern of -1 a stick at 0.8 still matches, but with pressed false and strength 0. So
	// a stick thrown from left to right lets go of the left action even if no event came from the
	// middle.
	r_answer.pressed = same_direction && deflection >= p_dead_zone;
	r_answer.raw_strength = same_direction ? deflection : 0.0;
	// Stretches what lies beyond the dead zone over 0 to 1: with a dead zone of 0.2, a deflection
	// of 0.6 gives 0.4 / 0.8 = 0.5. A dead zone of 1 would divide by 0, so a stick that reaches it
	// gets full strength.
	r_answer.strength = !r_answer.pressed ? 0.0
			: p_dead_zone >= 1.0		  ? 1.0
										  : std::clamp((deflection - p_dead_zone) / (1.0 - p_dead_zone), 0.0, 1.0);
	return true;
}

// Two such events match if they name the same action. Neither p_exact nor the dead zone has a say,
// and event_index isn't compared.
bool InputEventAction::answers(const InputEvent *p_event, bool p_exact, double p_dead_zone, Answer &r_answer) const {
	const InputEventAction *other = cast_to<InputEventAction>(p_event);
	if (!other || action != other->action) {
		return false;
	}
	r_answer.pressed = other->pressed;
	// The strength counts only while pressed, so a release gives 0 even if the event still carries
	// a strength.
	r_answer.strength = r_answer.raw_strength = other->pressed ? other->strength : 0.0;
	return true;
}

// Places seen from elsewhere, as a control sees them from its own corner.

template <typename T>
static Ref<T> copied(const T *p_event) {
	// The moved event must be a copy, because the same event is shown to others who need the place
	// as it was. The cast is there because duplicate() can't be called on a const event.
	return Ref<T>(const_cast<T *>(p_event)->duplicate());
}

Ref<InputEvent> InputEventMouseButton::moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const {
	const Ref<InputEventMouseButton> event = copied(this);
	// The offset is added before the transform, so it is in the old coordinates: (10, 5) with
	// offset (2, 0) and a scale of 2 becomes (24, 10). The global position stays as it is.
	event->set_position(p_xform.xform(get_position() + p_offset));
	return event;
}
Ref<InputEvent> InputEventMouseMotion::moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const {
	const Ref<InputEventMouseMotion> event = copied(this);
	event->set_position(p_xform.xform(get_position() + p_offset));
	// Distances and speeds go through basis_xform, which turns and scales them but leaves out the
	// shift. With a scale of 0.5 and a shift of 100, a motion of (8, 0) becomes (4, 0), not (104,
	// 0). The screen values stay in screen units.
	event->relative = p_xform.basis_xform(relative);
	event->velocity = p_xform.basis_xform(velocity);
	return event;
}
Ref<InputEvent> InputEventScreenTouch::moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const {
	const Ref<InputEventScreenTouch> event = copied(this);
	// A touch has a place but no distance or speed, so its position is all there is to change.
	event->position = p_xform.xform(position + p_offset);
	return event;
}
Ref<InputEvent> InputEventScreenDrag::moved_by(const Transform2D &p_xform, const Vector2 &p_offset) const {
	const Ref<InputEventScreenDrag> event = copied(this);
	event->position = p_xform.xform(position + p_offset);
	// As with the mouse: the position takes the shift, the distance and the speed do not, and
	// screen_relative isn't changed.
	event->relative = p_xform.basis_xform(relative);
	event->velocity = p_xform.basis_xform(velocity);
	return event;
}

// Merges a later motion into this one, in place. Many small motions in a frame become a single
// event that ends where the last one did and has covered the whole way.
bool InputEventMouseMotion::take_in(const InputEvent *p_later) {
	const InputEventMouseMotion *motion = cast_to<InputEventMouseMotion>(p_later);
	// Both must come from the same window and device, with the same buttons and modifiers held.
	// Otherwise a motion with the button up could melt into a drag, and the change between them
	// would be lost.
	const bool alike = motion && get_window_id() == motion->get_window_id() && get_device() == motion->get_device() &&
			(int64_t)get_button_mask() == (int64_t)motion->get_button_mask() &&
			(int64_t)get_modifiers_mask() == (int64_t)motion->get_modifiers_mask();
	if (!alike) {
		return false;
	}
	set_position(motion->get_position());
	set_global_position(motion->get_global_position());
	// Place and velocity are those of the later event, since they tell how things stand now; a sum
	// of speeds would mean nothing.
	velocity = motion->velocity;
	// Distances add up: (3, 0) and then (2, 1) give (5, 1). A handler that turns a camera by them
	// gets the same total as without merging.
	relative += motion->relative;
	screen_relative += motion->screen_relative;
	return true;
}

// InputEventFromWindow

void InputEventFromWindow::set_window_id(int64_t p_window_id) { window_id = p_window_id; }
// take_in compares this, so motions in different windows stay separate events.
int64_t InputEventFromWindow::get_window_id() const { return window_id; }

void InputEventFromWindow::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_window_id", "window_id"), &InputEventFromWindow::set_window_id);
	ClassDB::bind_method(D_METHOD("get_window_id"), &InputEventFromWindow::get_window_id);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "window_id"), "set_window_id", "get_window_id");
}

// InputEventWithModifiers

void InputEventWithModifiers::set_alt_pressed(bool p_alt_pressed) { alt_pressed = p_alt_pressed; }
bool InputEventWithModifiers::is_alt_pressed() const { return alt_pressed; }
void InputEventWithModifiers::set_shift_pressed(bool p_shift_pressed) { shift_pressed = p_shift_pressed; }
bool InputEventWithModifiers::is_shift_pressed() const { return shift_pressed; }
void InputEventWithModifiers::set_ctrl_pressed(bool p_ctrl_pressed) { ctrl_pressed = p_ctrl_pressed; }
bool InputEventWithModifiers::is_ctrl_pressed() const { return ctrl_pressed; }
void InputEventWithModifiers::set_meta_pressed(bool p_meta_pressed) { meta_pressed = p_meta_pressed; }
bool InputEventWithModifiers::is_meta_pressed() const { return meta_pressed; }

void InputEventWithModifiers::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_alt_pressed", "alt_pressed"), &InputEventWithModifiers::set_alt_pressed);
	ClassDB::bind_method(D_METHOD("is_alt_pressed"), &InputEventWithModifiers::is_alt_pressed);
	ClassDB::bind_method(D_METHOD("set_shift_pressed", "shift_pressed"), &InputEventWithModifiers::set_shift_pressed);
	ClassDB::bind_method(D_METHOD("is_shift_pressed"), &InputEventWithModifiers::is_shift_pressed);
	ClassDB::bind_method(D_METHOD("set_ctrl_pressed", "ctrl_pressed"), &InputEventWithModifiers::set_ctrl_pressed);
	ClassDB::bind_method(D_METHOD("is_ctrl_pressed"), &InputEventWithModifiers::is_ctrl_pressed);
	ClassDB::bind_method(D_METHOD("set_meta_pressed", "meta_pressed"), &InputEventWithModifiers::set_meta_pressed);
	ClassDB::bind_method(D_METHOD("is_meta_pressed"), &InputEventWithModifiers::is_meta_pressed);
	// Has no property or setter of its own, as its answer comes from ctrl_pressed.
	ClassDB::bind_method(
			D_METHOD("is_command_or_control_pressed"), &InputEventWithModifiers::is_command_or_control_pressed);
	ClassDB::bind_method(D_METHOD("get_modifiers_mask"), &InputEventWithModifiers::get_modifiers_mask);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "alt_pressed"), "set_alt_pressed", "is_alt_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "shift_pressed"), "set_shift_pressed", "is_shift_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "ctrl_pressed"), "set_ctrl_pressed", "is_ctrl_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "meta_pressed"), "set_meta_pressed", "is_meta_pressed");
}

// InputEventKey

void InputEventKey::set_pressed(bool p_pressed) { pressed = p_pressed; }
// The three key codes are stored apart, and setting one doesn't touch the others. A pattern that
// is to match by physical key must leave this one 0, since it goes first in answers().
void InputEventKey::set_keycode(Key p_keycode) { keycode = p_keycode; }
Key InputEventKey::get_keycode() const { return keycode; }
// In a pattern this counts only while keycode is 0. In an event that came in, Input also keeps it
// in a set of its own for is_physical_key_pressed.
void InputEventKey::set_physical_keycode(Key p_physical_keycode) { physical_keycode = p_physical_keycode; }
Key InputEventKey::get_physical_keycode() const { return physical_keycode; }
// In a pattern this counts only while both other codes are 0.
void InputEventKey::set_key_label(Key p_key_label) { key_label = p_key_label; }
Key InputEventKey::get_key_label() const { return key_label; }
// Not compared in answers(), so it doesn't decide which action a key belongs to.
void InputEventKey::set_unicode(int64_t p_unicode) { unicode = p_unicode; }
int64_t InputEventKey::get_unicode() const { return unicode; }
// Not compared either: a pattern with a location set matches the key at any location.
void InputEventKey::set_location(KeyLocation p_location) { location = p_location; }
KeyLocation InputEventKey::get_location() const { return location; }
void InputEventKey::set_echo(bool p_echo) { echo = p_echo; }

void InputEventKey::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventKey::set_pressed);
	ClassDB::bind_method(D_METHOD("set_keycode", "keycode"), &InputEventKey::set_keycode);
	ClassDB::bind_method(D_METHOD("get_keycode"), &InputEventKey::get_keycode);
	ClassDB::bind_method(D_METHOD("set_physical_keycode", "physical_keycode"), &InputEventKey::set_physical_keycode);
	ClassDB::bind_method(D_METHOD("get_physical_keycode"), &InputEventKey::get_physical_keycode);
	ClassDB::bind_method(D_METHOD("set_key_label", "key_label"), &InputEventKey::set_key_label);
	ClassDB::bind_method(D_METHOD("get_key_label"), &InputEventKey::get_key_label);
	ClassDB::bind_method(D_METHOD("set_unicode", "unicode"), &InputEventKey::set_unicode);
	ClassDB::bind_method(D_METHOD("get_unicode"), &InputEventKey::get_unicode);
	ClassDB::bind_method(D_METHOD("set_location", "location"), &InputEventKey::set_location);
	ClassDB::bind_method(D_METHOD("get_location"), &InputEventKey::get_location);
	ClassDB::bind_method(D_METHOD("set_echo", "echo"), &InputEventKey::set_echo);
	ClassDB::bind_method(D_METHOD("get_keycode_with_modifiers"), &InputEventKey::get_keycode_with_modifiers);
	ClassDB::bind_method(D_METHOD("as_text_keycode"), &InputEventKey::as_text_keycode);
	// The getter is the one of InputEvent, bound there once for all kinds of event. The same goes
	// for is_echo below.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "keycode"), "set_keycode", "get_keycode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "physical_keycode"), "set_physical_keycode", "get_physical_keycode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "key_label"), "set_key_label", "get_key_label");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "unicode"), "set_unicode", "get_unicode");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "location"), "set_location", "get_location");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "echo"), "set_echo", "is_echo");
}

// InputEventMouse

void InputEventMouse::set_button_mask(BitField<MouseButtonMask> p_button_mask) { button_mask = p_button_mask; }
BitField<MouseButtonMask> InputEventMouse::get_button_mask() const { return button_mask; }
// The place as the receiver sees it: moved_by changes it in the copies it makes.
void InputEventMouse::set_position(const Vector2 &p_position) { position = p_position; }
Vector2 InputEventMouse::get_position() const { return position; }
// Left alone by moved_by, so it stays the same however often the event is passed on into other
// coordinates.
void InputEventMouse::set_global_position(const Vector2 &p_global_position) { global_position = p_global_position; }
Vector2 InputEventMouse::get_global_position() const { return global_position; }

void InputEventMouse::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_button_mask", "button_mask"), &InputEventMouse::set_button_mask);
	ClassDB::bind_method(D_METHOD("get_button_mask"), &InputEventMouse::get_button_mask);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &InputEventMouse::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &InputEventMouse::get_position);
	ClassDB::bind_method(D_METHOD("set_global_position", "global_position"), &InputEventMouse::set_global_position);
	ClassDB::bind_method(D_METHOD("get_global_position"), &InputEventMouse::get_global_position);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "button_mask"), "set_button_mask", "get_button_mask");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position"), "set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_position"), "set_global_position", "get_global_position");
}

// InputEventMouseButton

void InputEventMouseButton::set_factor(float p_factor) { factor = p_factor; }
float InputEventMouseButton::get_factor() const { return factor; }
// Input takes this index less 1 as the bit in its mask of held buttons, so the MouseButton values
// must start at 1 for the first button.
void InputEventMouseButton::set_button_index(MouseButton p_button_index) { button_index = p_button_index; }
MouseButton InputEventMouseButton::get_button_index() const { return button_index; }
void InputEventMouseButton::set_pressed(bool p_pressed) { pressed = p_pressed; }
// Outweighs `pressed`: once this is set, is_pressed and is_released both say no.
void InputEventMouseButton::set_canceled(bool p_canceled) { canceled = p_canceled; }
// Plain data here; Input sets it from a double tap when it makes a mouse button from a finger.
void InputEventMouseButton::set_double_click(bool p_double_click) { double_click = p_double_click; }
bool InputEventMouseButton::is_double_click() const { return double_click; }

void InputEventMouseButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_factor", "factor"), &InputEventMouseButton::set_factor);
	ClassDB::bind_method(D_METHOD("get_factor"), &InputEventMouseButton::get_factor);
	ClassDB::bind_method(D_METHOD("set_button_index", "button_index"), &InputEventMouseButton::set_button_index);
	ClassDB::bind_method(D_METHOD("get_button_index"), &InputEventMouseButton::get_button_index);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventMouseButton::set_pressed);
	ClassDB::bind_method(D_METHOD("set_canceled", "canceled"), &InputEventMouseButton::set_canceled);
	ClassDB::bind_method(D_METHOD("set_double_click", "double_click"), &InputEventMouseButton::set_double_click);
	ClassDB::bind_method(D_METHOD("is_double_click"), &InputEventMouseButton::is_double_click);
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "factor"), "set_factor", "get_factor");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "button_index"), "set_button_index", "get_button_index");
	// Reads through is_pressed, so a canceled event shows false here even after it was set to
	// true.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "canceled"), "set_canceled", "is_canceled");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "double_click"), "set_double_click", "is_double_click");
}

// InputEventMouseMotion

void InputEventMouseMotion::set_tilt(const Vector2 &p_tilt) { tilt = p_tilt; }
Vector2 InputEventMouseMotion::get_tilt() const { return tilt; }
void InputEventMouseMotion::set_pressure(float p_pressure) { pressure = p_pressure; }
float InputEventMouseMotion::get_pressure() const { return pressure; }
void InputEventMouseMotion::set_pen_inverted(bool p_pen_inverted) { pen_inverted = p_pen_inverted; }
bool InputEventMouseMotion::get_pen_inverted() const { return pen_inverted; }
// In the receiver's coordinates: moved_by turns and scales it, and take_in adds up the values of
// merged events.
void InputEventMouseMotion::set_relative(const Vector2 &p_relative) { relative = p_relative; }
Vector2 InputEventMouseMotion::get_relative() const { return relative; }
// Added up on merging like `relative`, but never changed by moved_by, so it doesn't depend on the
// scale of what is shown.
void InputEventMouseMotion::set_screen_relative(const Vector2 &p_screen_relative) {
	screen_relative = p_screen_relative;
}
Vector2 InputEventMouseMotion::get_screen_relative() const { return screen_relative; }
// Input keeps the velocity of the last motion it handled for get_last_mouse_velocity.
void InputEventMouseMotion::set_velocity(const Vector2 &p_velocity) { velocity = p_velocity; }
Vector2 InputEventMouseMotion::get_velocity() const { return velocity; }
// Stays as it is in moved copies, unlike `velocity`, which is turned and scaled.
void InputEventMouseMotion::set_screen_velocity(const Vector2 &p_screen_velocity) {
	screen_velocity = p_screen_velocity;
}
Vector2 InputEventMouseMotion::get_screen_velocity() const { return screen_velocity; }

void InputEventMouseMotion::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_tilt", "tilt"), &InputEventMouseMotion::set_tilt);
	ClassDB::bind_method(D_METHOD("get_tilt"), &InputEventMouseMotion::get_tilt);
	ClassDB::bind_method(D_METHOD("set_pressure", "pressure"), &InputEventMouseMotion::set_pressure);
	ClassDB::bind_method(D_METHOD("get_pressure"), &InputEventMouseMotion::get_pressure);
	ClassDB::bind_method(D_METHOD("set_pen_inverted", "pen_inverted"), &InputEventMouseMotion::set_pen_inverted);
	ClassDB::bind_method(D_METHOD("get_pen_inverted"), &InputEventMouseMotion::get_pen_inverted);
	ClassDB::bind_method(D_METHOD("set_relative", "relative"), &InputEventMouseMotion::set_relative);
	ClassDB::bind_method(D_METHOD("get_relative"), &InputEventMouseMotion::get_relative);
	ClassDB::bind_method(
			D_METHOD("set_screen_relative", "screen_relative"), &InputEventMouseMotion::set_screen_relative);
	ClassDB::bind_method(D_METHOD("get_screen_relative"), &InputEventMouseMotion::get_screen_relative);
	ClassDB::bind_method(D_METHOD("set_velocity", "velocity"), &InputEventMouseMotion::set_velocity);
	ClassDB::bind_method(D_METHOD("get_velocity"), &InputEventMouseMotion::get_velocity);
	ClassDB::bind_method(
			D_METHOD("set_screen_velocity", "screen_velocity"), &InputEventMouseMotion::set_screen_velocity);
	ClassDB::bind_method(D_METHOD("get_screen_velocity"), &InputEventMouseMotion::get_screen_velocity);
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "tilt"), "set_tilt", "get_tilt");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "pressure"), "set_pressure", "get_pressure");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pen_inverted"), "set_pen_inverted", "get_pen_inverted");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "relative"), "set_relative", "get_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "screen_relative"), "set_screen_relative", "get_screen_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "velocity"), "set_velocity", "get_velocity");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "screen_velocity"), "set_screen_velocity", "get_screen_velocity");
}

// InputEventJoypadButton

void InputEventJoypadButton::set_button_index(JoyButton p_button_index) { button_index = p_button_index; }
JoyButton InputEventJoypadButton::get_button_index() const { return button_index; }
// Kept for those who read the event; an action bound to the button gets strength 1 or 0 whatever
// is set here.
void InputEventJoypadButton::set_pressure(float p_pressure) { pressure = p_pressure; }
float InputEventJoypadButton::get_pressure() const { return pressure; }
void InputEventJoypadButton::set_pressed(bool p_pressed) { pressed = p_pressed; }

void InputEventJoypadButton::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_button_index", "button_index"), &InputEventJoypadButton::set_button_index);
	ClassDB::bind_method(D_METHOD("get_button_index"), &InputEventJoypadButton::get_button_index);
	ClassDB::bind_method(D_METHOD("set_pressure", "pressure"), &InputEventJoypadButton::set_pressure);
	ClassDB::bind_method(D_METHOD("get_pressure"), &InputEventJoypadButton::get_pressure);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventJoypadButton::set_pressed);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "button_index"), "set_button_index", "get_button_index");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "pressure"), "set_pressure", "get_pressure");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
}

// InputEventJoypadMotion

void InputEventJoypadMotion::set_axis(JoyAxis p_axis) { axis = p_axis; }
JoyAxis InputEventJoypadMotion::get_axis() const { return axis; }
// In a pattern only the sign matters, so -1 and -0.2 both mean the negative direction. In an event
// that came in, the size is the deflection that the strength is worked out from. The value is
// stored without a clamp.
void InputEventJoypadMotion::set_axis_value(float p_axis_value) { axis_value = p_axis_value; }
float InputEventJoypadMotion::get_axis_value() const { return axis_value; }

void InputEventJoypadMotion::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_axis", "axis"), &InputEventJoypadMotion::set_axis);
	ClassDB::bind_method(D_METHOD("get_axis"), &InputEventJoypadMotion::get_axis);
	ClassDB::bind_method(D_METHOD("set_axis_value", "axis_value"), &InputEventJoypadMotion::set_axis_value);
	ClassDB::bind_method(D_METHOD("get_axis_value"), &InputEventJoypadMotion::get_axis_value);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "axis"), "set_axis", "get_axis");
	// There is no "pressed" property for a stick, as is_pressed works that out from this value.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "axis_value"), "set_axis_value", "get_axis_value");
}

// InputEventScreenTouch

void InputEventScreenTouch::set_index(int32_t p_index) { index = p_index; }
// Tells the fingers apart: Input compares it to know whether this finger is the one that acts as
// the mouse.
int32_t InputEventScreenTouch::get_index() const { return index; }
void InputEventScreenTouch::set_position(const Vector2 &p_position) { position = p_position; }
Vector2 InputEventScreenTouch::get_position() const { return position; }
void InputEventScreenTouch::set_pressed(bool p_pressed) { pressed = p_pressed; }
// Makes is_pressed false, so a canceled touch also frees the finger that is the mouse and lets the
// left button go.
void InputEventScreenTouch::set_canceled(bool p_canceled) { canceled = p_canceled; }
// Passed on as a double click when this finger becomes the mouse.
void InputEventScreenTouch::set_double_tap(bool p_double_tap) { double_tap = p_double_tap; }
bool InputEventScreenTouch::is_double_tap() const { return double_tap; }

void InputEventScreenTouch::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_index", "index"), &InputEventScreenTouch::set_index);
	ClassDB::bind_method(D_METHOD("get_index"), &InputEventScreenTouch::get_index);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &InputEventScreenTouch::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &InputEventScreenTouch::get_position);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventScreenTouch::set_pressed);
	ClassDB::bind_method(D_METHOD("set_canceled", "canceled"), &InputEventScreenTouch::set_canceled);
	ClassDB::bind_method(D_METHOD("set_double_tap", "double_tap"), &InputEventScreenTouch::set_double_tap);
	ClassDB::bind_method(D_METHOD("is_double_tap"), &InputEventScreenTouch::is_double_tap);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "index"), "set_index", "get_index");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position"), "set_position", "get_position");
	// Like the mouse button's: with `canceled` set this reads false, whatever was stored.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "canceled"), "set_canceled", "is_canceled");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "double_tap"), "set_double_tap", "is_double_tap");
}

// InputEventScreenDrag

void InputEventScreenDrag::set_index(int32_t p_index) { index = p_index; }
// Must be the index that the finger's touch had, or its drags won't move the mouse.
int32_t InputEventScreenDrag::get_index() const { return index; }
void InputEventScreenDrag::set_tilt(const Vector2 &p_tilt) { tilt = p_tilt; }
Vector2 InputEventScreenDrag::get_tilt() const { return tilt; }
void InputEventScreenDrag::set_pressure(float p_pressure) { pressure = p_pressure; }
float InputEventScreenDrag::get_pressure() const { return pressure; }
void InputEventScreenDrag::set_position(const Vector2 &p_position) { position = p_position; }
Vector2 InputEventScreenDrag::get_position() const { return position; }
// Handed on to the mouse motion that Input makes from the drag, along with position and velocity.
void InputEventScreenDrag::set_relative(const Vector2 &p_relative) { relative = p_relative; }
Vector2 InputEventScreenDrag::get_relative() const { return relative; }
// Not changed by moved_by, so it keeps the distance as it was on the screen.
void InputEventScreenDrag::set_screen_relative(const Vector2 &p_screen_relative) {
	screen_relative = p_screen_relative;
}
Vector2 InputEventScreenDrag::get_screen_relative() const { return screen_relative; }
void InputEventScreenDrag::set_velocity(const Vector2 &p_velocity) { velocity = p_velocity; }
Vector2 InputEventScreenDrag::get_velocity() const { return velocity; }

// A drag has no "pressed" of its own to bind: the touch event tells when the finger goes down and
// lifts.
void InputEventScreenDrag::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_index", "index"), &InputEventScreenDrag::set_index);
	ClassDB::bind_method(D_METHOD("get_index"), &InputEventScreenDrag::get_index);
	ClassDB::bind_method(D_METHOD("set_tilt", "tilt"), &InputEventScreenDrag::set_tilt);
	ClassDB::bind_method(D_METHOD("get_tilt"), &InputEventScreenDrag::get_tilt);
	ClassDB::bind_method(D_METHOD("set_pressure", "pressure"), &InputEventScreenDrag::set_pressure);
	ClassDB::bind_method(D_METHOD("get_pressure"), &InputEventScreenDrag::get_pressure);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &InputEventScreenDrag::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &InputEventScreenDrag::get_position);
	ClassDB::bind_method(D_METHOD("set_relative", "relative"), &InputEventScreenDrag::set_relative);
	ClassDB::bind_method(D_METHOD("get_relative"), &InputEventScreenDrag::get_relative);
	ClassDB::bind_method(
			D_METHOD("set_screen_relative", "screen_relative"), &InputEventScreenDrag::set_screen_relative);
	ClassDB::bind_method(D_METHOD("get_screen_relative"), &InputEventScreenDrag::get_screen_relative);
	ClassDB::bind_method(D_METHOD("set_velocity", "velocity"), &InputEventScreenDrag::set_velocity);
	ClassDB::bind_method(D_METHOD("get_velocity"), &InputEventScreenDrag::get_velocity);
	ADD_PROPERTY(PropertyInfo(Variant::INT, "index"), "set_index", "get_index");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "tilt"), "set_tilt", "get_tilt");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "pressure"), "set_pressure", "get_pressure");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position"), "set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "relative"), "set_relative", "get_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "screen_relative"), "set_screen_relative", "get_screen_relative");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "velocity"), "set_velocity", "get_velocity");
}

// InputEventAction

void InputEventAction::set_action(const StringName &p_action) { action = p_action; }
// Input compares this with the names in the input map, so an event whose action the map doesn't
// have changes no action.
StringName InputEventAction::get_action() const { return action; }
void InputEventAction::set_pressed(bool p_pressed) { pressed = p_pressed; }
// Stored without a clamp and used only while `pressed` is true, so both must be set for a press of
// a given strength.
void InputEventAction::set_strength(float p_strength) { strength = p_strength; }
float InputEventAction::get_strength() const { return strength; }
// Plain data: neither answers() nor Input::take_event looks at it.
void InputEventAction::set_event_index(int32_t p_event_index) { event_index = p_event_index; }
int32_t InputEventAction::get_event_index() const { return event_index; }

void InputEventAction::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_action", "action"), &InputEventAction::set_action);
	ClassDB::bind_method(D_METHOD("get_action"), &InputEventAction::get_action);
	ClassDB::bind_method(D_METHOD("set_pressed", "pressed"), &InputEventAction::set_pressed);
	ClassDB::bind_method(D_METHOD("set_strength", "strength"), &InputEventAction::set_strength);
	ClassDB::bind_method(D_METHOD("get_strength"), &InputEventAction::get_strength);
	ClassDB::bind_method(D_METHOD("set_event_index", "event_index"), &InputEventAction::set_event_index);
	ClassDB::bind_method(D_METHOD("get_event_index"), &InputEventAction::get_event_index);
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "action"), "set_action", "get_action");
	// Written by the setter above but read through is_pressed of InputEvent, as with the other
	// events.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "pressed"), "set_pressed", "is_pressed");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "strength"), "set_strength", "get_strength");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "event_index"), "set_event_index", "get_event_index");
}

} // namespace godot
