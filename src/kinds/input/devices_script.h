// What the kinds about devices share: the way to the add-on's devices script, which knows what the player plays with, and
// warnings about the computer itself.
#pragma once

#include "common/addon_script.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <utility>

using namespace godot;

inline SCAddonScript &devices_script() {
	static SCAddonScript script("tallowmere_devices.gd");
	return script;
}

/// The tree of the game, which a machine outside of it can ask about as well. Null while there is no game.
inline SceneTree *game_tree() { return Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop()); }

/// Whether a warning about the computer itself is due, which is worth saying once in a game. r_told_in remembers that game.
inline bool is_first_in_game(uint64_t &r_told_in) {
	const SceneTree *tree = game_tree();
	const uint64_t game = tree ? tree->get_instance_id() : 0;
	return std::exchange(r_told_in, game) != game;
}

/// For the script's methods that take the tree first.
template <typename... Args>
Variant ask_devices(const StringName &p_method, const Args &...p_args) {
	return devices_script().call(p_method, game_tree(), p_args...);
}
