// Whether the whole game has gone on since a moment, whichever frames a node or a body moves in: once an idle and a
// physics frame have begun.
#pragma once

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/vector2i.hpp>

using namespace godot;

/// To be kept in an action's memory.
inline Vector2i frames_now() {
	const Engine *engine = Engine::get_singleton();
	return Vector2i((int32_t)engine->get_process_frames(), (int32_t)engine->get_physics_frames());
}
inline bool both_frames_passed_since(const Vector2i &then) {
	const Vector2i now = frames_now();
	return now.x != then.x && now.y != then.y;
}
