// What tests and the player set from outside: the editor, the debugger, the platform and its devices.
#pragma once

#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <map>
#include <set>
#include <vector>

namespace engine {

using namespace godot;

/// As if the game ran in the editor. `SceneTree::set_edited_scene_root` says which nodes belong to the edited scene.
void set_editor_hint(bool p_in_editor);
void set_embedded_in_editor(bool p_embedded);

struct DebuggerMessage {
	String name;
	Array data;
};
void set_debugger_active(bool p_active);
/// What the game sent since the list was last emptied.
std::vector<DebuggerMessage> &debugger_messages();
/// Sends "capture:message" to the game. True when a capture took it.
bool send_to_game(const String &p_message, const Array &p_data);

/// The game's windows get or lose the player's attention.
void set_game_focus(bool p_focused);

/// What `OS` answers.
struct Platform {
	String name = "Linux";
	bool debug_build = true;
	std::set<String> features = {"linux", "pc", "headless", "debug", "template", "64", "x86_64"};
	std::map<String, String> environment;
	PackedStringArray arguments;
	PackedStringArray user_arguments;
	String locale = "en_US";
	/// Where res:// and user:// lead, without a slash at the end.
	String project_folder = ".";
	String user_folder;
	/// Addresses and files that the game asked the system to open.
	std::vector<String> opened;
};
Platform &platform();

struct Speech {
	String text;
	String voice;
	int32_t volume;
	double pitch;
	double rate;
	bool interrupt;
};

/// What `DisplayServer` answers and was told.
struct Display {
	String name = "headless";
	std::set<DisplayServer::Feature> features;
	bool touchscreen = false;
	Vector2i screen_size = Vector2i(1920, 1080);
	DisplayServer::ScreenOrientation orientation = DisplayServer::SCREEN_LANDSCAPE;
	DisplayServer::VSyncMode vsync = DisplayServer::VSYNC_ENABLED;
	String clipboard;
	/// The pictures that the game gave the pointer, by shape.
	std::map<Input::CursorShape, Ref<Resource>> cursors;
	std::map<String, PackedStringArray> voices;
	int voice_questions = 0;
	std::vector<Speech> spoken;
	/// Real seconds until all that was said has been heard, and how long a letter takes.
	double speech_left = 0.0;
	double seconds_per_letter = 0.06;
};
Display &display();

struct Vibration {
	double weak = 0.0;
	double strong = 0.0;
	double seconds = 0.0;
};

/// Gamepads and phones.
void set_joypad_connected(int p_device, bool p_connected);
std::vector<Vibration> &handheld_vibrations();

/// Seconds in which the clip that was played before still shows.
double blend_left(const AnimationPlayer *p_player);

/// How many more times a sound player, by its id, lets `stream_paused` be set without taking it.
std::map<uint64_t, int> &deaf_players();

void reset_input();
void reset_buses();
/// Everything above, held keys and the input map's state back to how the engine starts.
void reset_platform();

} // namespace engine
