// What the player holds down right now, and the devices.
#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// Answers what is held down at this moment, by key, button, joypad or named action, and steers the
// mouse pointer and vibration. Events come in through parse_input_event(), while the questions can
// be asked at any time through the one object from get_singleton(). InputEvent and Resource are
// only declared, as they appear here just as pointers and in references to Ref.
class InputEvent;
class Resource;

class Input : public Object {
	GDCLASS(Input, Object)

public:
	enum MouseMode {
		MOUSE_MODE_VISIBLE = 0,
		MOUSE_MODE_HIDDEN = 1,
		MOUSE_MODE_CAPTURED = 2,
		MOUSE_MODE_CONFINED = 3,
		MOUSE_MODE_CONFINED_HIDDEN = 4,
		MOUSE_MODE_MAX = 5,
	};
	// There is no end marker as in MouseMode: a table of all shapes needs CURSOR_HELP + 1 = 17
	// places.
	enum CursorShape {
		CURSOR_ARROW = 0,
		CURSOR_IBEAM = 1,
		CURSOR_POINTING_HAND = 2,
		CURSOR_CROSS = 3,
		CURSOR_WAIT = 4,
		CURSOR_BUSY = 5,
		CURSOR_DRAG = 6,
		CURSOR_CAN_DROP = 7,
		CURSOR_FORBIDDEN = 8,
		CURSOR_VSIZE = 9,
		CURSOR_HSIZE = 10,
		CURSOR_BDIAGSIZE = 11,
		CURSOR_FDIAGSIZE = 12,
		CURSOR_MOVE = 13,
		CURSOR_VSPLIT = 14,
		CURSOR_HSPLIT = 15,
		CURSOR_HELP = 16,
	};

	static Input *get_singleton();

	bool is_anything_pressed() const;
	// Takes the same type as is_physical_key_pressed(), so the compiler does not notice when a key
	// code is handed to the wrong one.
	bool is_key_pressed(Key p_keycode) const;
	bool is_physical_key_pressed(Key p_keycode) const;
	bool is_mouse_button_pressed(MouseButton p_button) const;
	bool is_joy_button_pressed(int32_t p_device, JoyButton p_button) const;
	bool is_action_pressed(const StringName &p_action, bool p_exact_match = false) const;
	bool is_action_just_pressed(const StringName &p_action, bool p_exact_match = false) const;
	bool is_action_just_released(const StringName &p_action, bool p_exact_match = false) const;
	float get_action_strength(const StringName &p_action, bool p_exact_match = false) const;
	float get_action_raw_strength(const StringName &p_action, bool p_exact_match = false) const;
	float get_axis(const StringName &p_negative_action, const StringName &p_positive_action) const;
	// Negative comes before positive and x before y. All four names have one type, so a swapped
	// pair compiles and only turns the direction round. The default of -1.0 cannot be a real dead
	// zone and so marks that none was given.
	Vector2 get_vector(const StringName &p_negative_x, const StringName &p_positive_x, const StringName &p_negative_y,
			const StringName &p_positive_y, float p_deadzone = -1.0) const;
	bool is_joy_known(int32_t p_device);
	float get_joy_axis(int32_t p_device, JoyAxis p_axis) const;
	String get_joy_name(int32_t p_device);
	TypedArray<int64_t> get_connected_joypads();
	Vector2 get_joy_vibration_strength(int32_t p_device);
	float get_joy_vibration_duration(int32_t p_device);
	// The length is a float in seconds, while vibrate_handheld() takes whole milliseconds: half a
	// second is 0.5 here and 500 there.
	void start_joy_vibration(int32_t p_device, float p_weak_magnitude, float p_strong_magnitude, float p_duration = 0);
	void stop_joy_vibration(int32_t p_device);
	void vibrate_handheld(int32_t p_duration_ms = 500, float p_amplitude = -1.0);
	Vector3 get_gravity() const;
	Vector3 get_accelerometer() const;
	Vector3 get_magnetometer() const;
	Vector3 get_gyroscope() const;
	// The four sensors can be written as well as read, so code can supply readings where a device
	// has none.
	void set_gravity(const Vector3 &p_value);
	void set_accelerometer(const Vector3 &p_value);
	void set_magnetometer(const Vector3 &p_value);
	void set_gyroscope(const Vector3 &p_value);
	Vector2 get_last_mouse_velocity();
	// Several buttons can be down at once, so test single bits: with left and right held, the
	// value equals neither mask.
	BitField<MouseButtonMask> get_mouse_button_mask() const;
	void set_mouse_mode(Input::MouseMode p_mode);
	Input::MouseMode get_mouse_mode() const;
	void warp_mouse(const Vector2 &p_position);
	// Takes no duration, so an action pressed from code needs its own action_release().
	void action_press(const StringName &p_action, float p_strength = 1.0);
	void action_release(const StringName &p_action);
	void set_default_cursor_shape(Input::CursorShape p_shape = CURSOR_ARROW);
	Input::CursorShape get_current_cursor_shape() const;
	void set_custom_mouse_cursor(const Ref<Resource> &p_image, Input::CursorShape p_shape = CURSOR_ARROW,
			const Vector2 &p_hotspot = Vector2(0, 0));
	void parse_input_event(const Ref<InputEvent> &p_event);
	// Accumulated input joins events of one kind, so that fewer are sent; flush_buffered_events()
	// sends what is waiting without further delay.
	void set_use_accumulated_input(bool p_enable);
	bool is_using_accumulated_input();
	void flush_buffered_events();
	/// A finger also moves and presses the mouse, on a device of its own: -1.
	void set_emulate_mouse_from_touch(bool p_enable);
	bool is_emulating_mouse_from_touch() const;

protected:
	static void _bind_methods();

private:
	// Input is a friend of InputEvent and can therefore use its protected methods, such as
	// pressed_now() and answers().
	void take_event(const Ref<InputEvent> &p_event);
	// The touch is const and stays as it is.
	void move_mouse_with(const InputEvent *p_touch);
};

} // namespace godot

VARIANT_ENUM_CAST(Input::MouseMode);
VARIANT_ENUM_CAST(Input::CursorShape);
