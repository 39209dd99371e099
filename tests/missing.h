// What no engine can be told from outside. Tests that still want it compile, and fail with a message.
#pragma once

#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <gtest/gtest.h>

#include <map>
#include <set>
#include <vector>

namespace engine {

using namespace godot;

template <typename T = int>
T &missing(const char *p_what) {
	// One object for each type T, made at the first call and never freed, so references to it stay
	// valid. The braces set plain numbers and flags to zero. What a test writes here is still
	// there at the next call with the same type.
	static T &nothing = *new T{};
	ADD_FAILURE() << "Nobody can tell the engine: " << p_what;
	return nothing;
}

// The fields have no defaults of their own; they start as zero or empty because missing makes the
// object with braces.
struct Platform {
	String name;
	bool debug_build;
	std::set<String> features;
	std::map<String, String> environment;
	String project_folder, user_folder;
	std::vector<String> opened;
};
inline Platform &platform() { return missing<Platform>("platform"); }

struct Speech {
	String text, voice;
	int32_t volume;
	double pitch, rate;
	bool interrupt;
};
struct Display {
	String name;
	std::set<DisplayServer::Feature> features;
	DisplayServer::ScreenOrientation orientation;
	std::map<Input::CursorShape, Ref<Resource>> cursors;
	std::map<String, PackedStringArray> voices;
	int voice_questions;
	std::vector<Speech> spoken;
	double speech_left, seconds_per_letter;
};
inline Display &display() { return missing<Display>("display"); }

struct Vibration {
	double weak, strong, seconds;
};
inline std::vector<Vibration> &handheld_vibrations() { return missing<std::vector<Vibration>>("handheld_vibrations"); }
// The parameters have no names because they go unused: the call exists to compile and to fail. The
// number that missing returns is dropped.
inline void set_joypad_connected(int, bool) { missing("set_joypad_connected"); }
inline void name_joypad(int, const String &) { missing("name_joypad"); }
inline void set_keyboard(const std::map<Key, Key> &) { missing("set_keyboard"); }

inline void set_editor_hint(bool) { missing("set_editor_hint"); }
inline void set_embedded_in_editor(bool) { missing("set_embedded_in_editor"); }
inline void set_game_focus(bool) { missing("set_game_focus"); }
inline void set_clock_usec(uint64_t) { missing("set_clock_usec"); }
inline void set_global_classes(const Array &) { missing("set_global_classes"); }
inline void reset_input() { missing("reset_input"); }
inline void end_main_loop() { missing("end_main_loop"); }
// Copies the shared int, which is 0, so a test that compares it with 0 still fails through the
// report.
inline int exit_code() { return missing("exit_code"); }
inline double blend_left(const AnimationPlayer *) { return missing("blend_left"); }
inline std::map<uint64_t, int> &deaf_players() { return missing<std::map<uint64_t, int>>("deaf_players"); }

struct MeshSurface {
	Mesh::PrimitiveType primitive;
	Ref<Material> material;
	std::vector<Vector3> points;
	std::vector<Color> colors;
};
struct MeshAccess {
	static const std::vector<MeshSurface> &drawn_in(const ImmediateMesh *) {
		return missing<std::vector<MeshSurface>>("drawn_in");
	}
};
struct CanvasAccess {
	// The array is returned by value, yet Godot's arrays share their contents when copied, so
	// entries added to it would show up in the next result.
	static Array drawn_by(const CanvasItem *) { return missing<Array>("drawn_by"); }
};

} // namespace engine
