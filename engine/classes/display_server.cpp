// Screens without a screen: answers are settable, and what the game asks for is kept to be read back.
#include <godot_cpp/classes/display_server.hpp>

#include "core/engine_class.hpp"
#include "core/frames.hpp"
#include "core/keyboard.hpp"
#include "core/testing.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Answers for a platform's screen, clipboard, keyboard layout and speech from records in memory.
// Tests fill the shared engine::Display, and the game's requests are written back into it. Window
// position, size and mode are passed on to the scene tree's root window instead. Speech is just a
// number of seconds left, which tts_speak() raises and a callback on each frame runs down.
// reset_platform() brings the shared state back to its defaults.
ENGINE_SINGLETON(DisplayServer)

namespace engine {

// Made at first use and never deleted, so it can be reached during the setup of other statics and
// still exists while they are destroyed at exit.
Display &display() {
	static Display *the_display = new Display;
	return *the_display;
}

// Maps a physical key to the key it means in the layout.
static std::map<Key, Key> &keyboard() {
	static auto *the_keyboard = new std::map<Key, Key>;
	return *the_keyboard;
}

// Replaces the whole layout; nothing of the former one is merged in.
void set_keyboard(const std::map<Key, Key> &p_keys) { keyboard() = p_keys; }

void reset_platform() {
	// Assigned in place, so references handed out by display() stay valid.
	display() = Display();
	keyboard().clear();
	// Copied out first, because the fresh Platform would wipe it; the project's folder has to
	// outlive the reset.
	const String project = platform().project_folder;
	platform() = Platform();
	platform().project_folder = project;
	set_editor_hint(false);
	set_embedded_in_editor(false);
	set_debugger_active(false);
	debugger_messages().clear();
	deaf_players().clear();
	reset_buses();
	reset_input();
}

} // namespace engine

namespace godot {

using engine::display;

/// The main window, which is the scene tree's root.
static Window *main_window() {
	// Null while there is no scene tree. The window getters then give default values and the
	// setters fail with an error.
	const SceneTree *tree = engine::TreeAccess::current_tree();
	return tree ? tree->get_root() : nullptr;
}

bool DisplayServer::has_feature(DisplayServer::Feature p_feature) const {
	return display().features.count(p_feature) > 0;
}
String DisplayServer::get_name() const { return display().name; }
void DisplayServer::clipboard_set(const String &p_clipboard) { display().clipboard = p_clipboard; }
String DisplayServer::clipboard_get() const { return display().clipboard; }
bool DisplayServer::clipboard_has() const { return !display().clipboard.is_empty(); }
bool DisplayServer::is_touchscreen_available() const { return display().touchscreen; }
// One size answers for whichever screen is asked about.
Vector2i DisplayServer::screen_get_size(int32_t p_screen) const { return display().screen_size; }
Key DisplayServer::keyboard_get_keycode_from_physical(Key p_keycode) const {
	// A key without an entry stands for itself, so an empty layout changes nothing. With Q mapped
	// to A, Q gives A and W stays W.
	const auto key = engine::keyboard().find(p_keycode);
	return key == engine::keyboard().end() ? p_keycode : key->second;
}
// One orientation is kept for all screens, and screen_get_orientation() reads it back.
void DisplayServer::screen_set_orientation(DisplayServer::ScreenOrientation p_orientation, int32_t p_screen) {
	display().orientation = p_orientation;
}
DisplayServer::ScreenOrientation DisplayServer::screen_get_orientation(int32_t p_screen) const {
	return display().orientation;
}

// Speech.

static const bool heard_by_the_clock = [] {
	// Runs once while the program's statics are set up; the constant exists only to trigger it.
	// The time left stops at zero: 0.3 seconds less a frame of 0.5 gives 0, not -0.2.
	engine::add_to_frames(engine::Moment::PLAY_SOUNDS,
			[](double p_seconds) { display().speech_left = std::max(display().speech_left - p_seconds, 0.0); });
	return true;
}();

bool DisplayServer::tts_is_speaking() const { return display().speech_left > 0.0; }
PackedStringArray DisplayServer::tts_get_voices_for_language(const String &p_language) const {
	// Counts the questions, also those for a language without voices, so that a test can see how
	// often the game asked.
	display().voice_questions++;
	const auto voices = display().voices.find(p_language);
	return voices == display().voices.end() ? PackedStringArray() : voices->second;
}
TypedArray<Dictionary> DisplayServer::tts_get_voices() const {
	TypedArray<Dictionary> voices;
	voices.resize((int64_t)display().voices.size());
	return voices;
}
// Notes the request and reckons how long it takes; voice, volume and pitch are noted but do not
// change the time.
void DisplayServer::tts_speak(const String &p_text, const String &p_voice, int32_t p_volume, float p_pitch,
		float p_rate, int64_t p_utterance_id, bool p_interrupt) {
	display().spoken.push_back({p_text, p_voice, p_volume, p_pitch, p_rate, p_interrupt});
	// Without an interrupt the new text queues behind the old. At 0.05 seconds a letter and rate
	// 2, 20 letters take 0.5 seconds: with 1 second left that makes 1.5, or 0.5 when interrupting.
	const double before = p_interrupt ? 0.0 : display().speech_left;
	display().speech_left = before + (double)p_text.length() * display().seconds_per_letter / p_rate;
}
// Ends the time left, but the list of spoken texts stays for reading back.
void DisplayServer::tts_stop() { display().speech_left = 0.0; }

// Windows.

Vector2i DisplayServer::window_get_position(int32_t p_window_id) const {
	// Whatever id is given, the window methods reach the main window.
	return main_window() ? main_window()->get_position() : Vector2i();
}
void DisplayServer::window_set_position(const Vector2i &p_position, int32_t p_window_id) {
	ERR_FAIL_NULL(main_window());
	main_window()->set_position(p_position);
}
Vector2i DisplayServer::window_get_size(int32_t p_window_id) const {
	return main_window() ? main_window()->get_size() : Vector2i();
}
void DisplayServer::window_set_size(const Vector2i &p_size, int32_t p_window_id) {
	ERR_FAIL_NULL(main_window());
	main_window()->set_size(p_size);
}
DisplayServer::WindowMode DisplayServer::window_get_mode(int32_t p_window_id) const {
	// The cast relies on both enums numbering the modes alike, here and in the setter.
	return main_window() ? WindowMode(main_window()->get_mode()) : WINDOW_MODE_WINDOWED;
}
void DisplayServer::window_set_mode(DisplayServer::WindowMode p_mode, int32_t p_window_id) {
	ERR_FAIL_NULL(main_window());
	main_window()->set_mode(Window::Mode(p_mode));
}
// Kept in the display record and not in the window, so it works without a scene tree too.
DisplayServer::VSyncMode DisplayServer::window_get_vsync_mode(int32_t p_window_id) const { return display().vsync; }
void DisplayServer::window_set_vsync_mode(DisplayServer::VSyncMode p_vsync_mode, int32_t p_window_id) {
	display().vsync = p_vsync_mode;
}

void DisplayServer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("keyboard_get_keycode_from_physical", "keycode"),
			&DisplayServer::keyboard_get_keycode_from_physical);
	ClassDB::bind_method(D_METHOD("has_feature", "feature"), &DisplayServer::has_feature);
	ClassDB::bind_method(D_METHOD("get_name"), &DisplayServer::get_name);
	ClassDB::bind_method(D_METHOD("clipboard_set", "clipboard"), &DisplayServer::clipboard_set);
	ClassDB::bind_method(D_METHOD("clipboard_get"), &DisplayServer::clipboard_get);
	ClassDB::bind_method(D_METHOD("clipboard_has"), &DisplayServer::clipboard_has);
	ClassDB::bind_method(D_METHOD("is_touchscreen_available"), &DisplayServer::is_touchscreen_available);
	ClassDB::bind_method(D_METHOD("screen_get_size", "screen"), &DisplayServer::screen_get_size, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("screen_set_orientation", "orientation", "screen"),
			&DisplayServer::screen_set_orientation, DEFVAL(-1));
	ClassDB::bind_method(
			D_METHOD("screen_get_orientation", "screen"), &DisplayServer::screen_get_orientation, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("tts_is_speaking"), &DisplayServer::tts_is_speaking);
	ClassDB::bind_method(
			D_METHOD("tts_get_voices_for_language", "language"), &DisplayServer::tts_get_voices_for_language);
	// Defaults fill the parameters from the right, so only text and voice are required; a text is
	// spoken at volume 50, pitch 1 and rate 1 and waits for earlier ones.
	ClassDB::bind_method(D_METHOD("tts_speak", "text", "voice", "volume", "pitch", "rate", "utterance_id", "interrupt"),
			&DisplayServer::tts_speak, DEFVAL(50), DEFVAL(1.0), DEFVAL(1.0), DEFVAL(0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("tts_stop"), &DisplayServer::tts_stop);
	ClassDB::bind_method(D_METHOD("window_get_position", "window_id"), &DisplayServer::window_get_position, DEFVAL(0));
	ClassDB::bind_method(
			D_METHOD("window_set_position", "position", "window_id"), &DisplayServer::window_set_position, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_get_size", "window_id"), &DisplayServer::window_get_size, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_set_size", "size", "window_id"), &DisplayServer::window_set_size, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_get_mode", "window_id"), &DisplayServer::window_get_mode, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_set_mode", "mode", "window_id"), &DisplayServer::window_set_mode, DEFVAL(0));
	ClassDB::bind_method(
			D_METHOD("window_get_vsync_mode", "window_id"), &DisplayServer::window_get_vsync_mode, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_set_vsync_mode", "vsync_mode", "window_id"),
			&DisplayServer::window_set_vsync_mode, DEFVAL(0));
	// Scripts can name only the values bound here, so a new enum value needs its own line.
	BIND_ENUM_CONSTANT(FEATURE_MOUSE);
	BIND_ENUM_CONSTANT(FEATURE_MOUSE_WARP);
	BIND_ENUM_CONSTANT(FEATURE_CLIPBOARD);
	BIND_ENUM_CONSTANT(FEATURE_VIRTUAL_KEYBOARD);
	BIND_ENUM_CONSTANT(FEATURE_CURSOR_SHAPE);
	BIND_ENUM_CONSTANT(FEATURE_CUSTOM_CURSOR_SHAPE);
	BIND_ENUM_CONSTANT(FEATURE_ORIENTATION);
	BIND_ENUM_CONSTANT(FEATURE_TEXT_TO_SPEECH);
	BIND_ENUM_CONSTANT(SCREEN_LANDSCAPE);
	BIND_ENUM_CONSTANT(SCREEN_PORTRAIT);
	BIND_ENUM_CONSTANT(SCREEN_REVERSE_LANDSCAPE);
	BIND_ENUM_CONSTANT(SCREEN_REVERSE_PORTRAIT);
	BIND_ENUM_CONSTANT(SCREEN_SENSOR_LANDSCAPE);
	BIND_ENUM_CONSTANT(SCREEN_SENSOR_PORTRAIT);
	BIND_ENUM_CONSTANT(SCREEN_SENSOR);
	BIND_ENUM_CONSTANT(WINDOW_MODE_WINDOWED);
	BIND_ENUM_CONSTANT(WINDOW_MODE_MINIMIZED);
	BIND_ENUM_CONSTANT(WINDOW_MODE_MAXIMIZED);
	BIND_ENUM_CONSTANT(WINDOW_MODE_FULLSCREEN);
	BIND_ENUM_CONSTANT(WINDOW_MODE_EXCLUSIVE_FULLSCREEN);
	BIND_ENUM_CONSTANT(VSYNC_DISABLED);
	BIND_ENUM_CONSTANT(VSYNC_ENABLED);
	BIND_ENUM_CONSTANT(VSYNC_ADAPTIVE);
	BIND_ENUM_CONSTANT(VSYNC_MAILBOX);
}

} // namespace godot
