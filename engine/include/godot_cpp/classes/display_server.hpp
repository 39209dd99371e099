// Screens, windows, the clipboard and speech.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

// Puts questions and orders to the platform about its screens, windows, clipboard and speech
// through the one object that get_singleton() returns. Screens and windows are no objects here but
// plain numbers, handed over as the last argument.
class DisplayServer : public Object {
	GDCLASS(DisplayServer, Object)

public:
	// The numbers are written out and leave gaps: 8 is followed by 15, and 15 by 19. Give a new
	// entry its own number, as one without it after FEATURE_CUSTOM_CURSOR_SHAPE would become 9.
	enum Feature {
		FEATURE_MOUSE = 3,
		FEATURE_MOUSE_WARP = 4,
		FEATURE_CLIPBOARD = 5,
		FEATURE_VIRTUAL_KEYBOARD = 6,
		FEATURE_CURSOR_SHAPE = 7,
		FEATURE_CUSTOM_CURSOR_SHAPE = 8,
		FEATURE_ORIENTATION = 15,
		FEATURE_TEXT_TO_SPEECH = 19,
	};
	// Landscape and portrait take turns from 0 to 5, so even values lie flat and odd ones stand:
	// SCREEN_REVERSE_PORTRAIT is 3. SCREEN_SENSOR, at 6, is neither, and a test of the lowest bit
	// must leave it out.
	enum ScreenOrientation {
		SCREEN_LANDSCAPE = 0,
		SCREEN_PORTRAIT = 1,
		SCREEN_REVERSE_LANDSCAPE = 2,
		SCREEN_REVERSE_PORTRAIT = 3,
		SCREEN_SENSOR_LANDSCAPE = 4,
		SCREEN_SENSOR_PORTRAIT = 5,
		SCREEN_SENSOR = 6,
	};
	// Two values mean full screen, 3 and 4, so a check has to accept both.
	enum WindowMode {
		WINDOW_MODE_WINDOWED = 0,
		WINDOW_MODE_MINIMIZED = 1,
		WINDOW_MODE_MAXIMIZED = 2,
		WINDOW_MODE_FULLSCREEN = 3,
		WINDOW_MODE_EXCLUSIVE_FULLSCREEN = 4,
	};
	enum VSyncMode {
		VSYNC_DISABLED = 0,
		VSYNC_ENABLED = 1,
		VSYNC_ADAPTIVE = 2,
		VSYNC_MAILBOX = 3,
	};

	static DisplayServer *get_singleton();

	bool has_feature(DisplayServer::Feature p_feature) const;
	String get_name() const;
	void clipboard_set(const String &p_clipboard);
	String clipboard_get() const;
	bool clipboard_has() const;
	bool is_touchscreen_available() const;
	// A screen defaults to -1 but a window to 0, so neither default can stand in for the other.
	Vector2i screen_get_size(int32_t p_screen = -1) const;
	Key keyboard_get_keycode_from_physical(Key p_keycode) const;
	void screen_set_orientation(DisplayServer::ScreenOrientation p_orientation, int32_t p_screen = -1);
	DisplayServer::ScreenOrientation screen_get_orientation(int32_t p_screen = -1) const;
	bool tts_is_speaking() const;
	PackedStringArray tts_get_voices_for_language(const String &p_language) const;
	TypedArray<Dictionary> tts_get_voices() const;
	// To set p_interrupt, a caller has to write out the four defaults before it.
	void tts_speak(const String &p_text, const String &p_voice, int32_t p_volume = 50, float p_pitch = 1.0,
			float p_rate = 1.0, int64_t p_utterance_id = 0, bool p_interrupt = false);
	void tts_stop();
	Vector2i window_get_position(int32_t p_window_id = 0) const;
	void window_set_position(const Vector2i &p_position, int32_t p_window_id = 0);
	Vector2i window_get_size(int32_t p_window_id = 0) const;
	void window_set_size(const Vector2i &p_size, int32_t p_window_id = 0);
	DisplayServer::WindowMode window_get_mode(int32_t p_window_id = 0) const;
	void window_set_mode(DisplayServer::WindowMode p_mode, int32_t p_window_id = 0);
	DisplayServer::VSyncMode window_get_vsync_mode(int32_t p_window_id = 0) const;
	void window_set_vsync_mode(DisplayServer::VSyncMode p_vsync_mode, int32_t p_window_id = 0);

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(DisplayServer::Feature);
VARIANT_ENUM_CAST(DisplayServer::ScreenOrientation);
VARIANT_ENUM_CAST(DisplayServer::WindowMode);
VARIANT_ENUM_CAST(DisplayServer::VSyncMode);
