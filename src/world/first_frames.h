// The first frames of a scene. The engine counts the time that it took to load into the first step of whatever goes by real
// time: a fade would be over before anybody has seen it.
#pragma once

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>

using namespace godot;

/// Called as the first machine of a scene starts, and when Change Scene has brought one: it may have no machine.
void note_scene_begins();
/// A new tween in real time plays from the second frame on, if the scene has only just come.
void play_once_seen(SceneTree *p_tree, const Ref<Tween> &p_tween);
