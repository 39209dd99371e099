// Which frames a moment belongs to, whichever of them a node or a body moves in.
#pragma once

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/vector2i.hpp>

using namespace godot;

inline int64_t physics_frame_now() { return (int64_t)Engine::get_singleton()->get_physics_frames(); }

/// To be kept in an action's memory.
inline Vector2i frames_now() {
	const Engine *engine = Engine::get_singleton();
	return Vector2i((int32_t)engine->get_process_frames(), (int32_t)engine->get_physics_frames());
}
/// Whether the whole game has gone on since then: an idle and a physics frame have begun.
inline bool both_frames_passed_since(const Vector2i &then) {
	const Vector2i now = frames_now();
	return now.x != then.x && now.y != then.y;
}

/// Whether it was in this frame or in the last one, of either kind.
inline bool was_just_now(const Vector2i &then) {
	const Vector2i ago = frames_now() - then;
	return ago.x <= 1 || ago.y <= 1;
}

/// The first idle frame and the first physics frame that can see what happens now, such as a press. It is new in these two.
inline Vector2i frames_to_see() {
	return frames_now() + Vector2i(0, Engine::get_singleton()->is_in_physics_frame() ? 0 : 1);
}
/// The next idle frame and the next physics frame.
inline Vector2i frames_to_come() {
	return frames_now() + Vector2i(Engine::get_singleton()->is_in_physics_frame() ? 0 : 1, 1);
}
inline bool is_one_of_them(const Vector2i &frames) {
	const Vector2i now = frames_now();
	return Engine::get_singleton()->is_in_physics_frame() ? now.y == frames.y : now.x == frames.x;
}
/// The idle frame that has begun last; the machines' clocks note it.
inline uint64_t last_idle_frame = UINT64_MAX;
/// Whether no frame is under way: what happens now comes from the player's input, and from who answers that at once.
inline bool is_between_frames() {
	const Engine *engine = Engine::get_singleton();
	return !engine->is_in_physics_frame() && engine->get_process_frames() != last_idle_frame;
}
/// The physics frame in which the physics has told all that it had to; the machines' clocks note it.
inline uint64_t last_told_frame = 0;
/// Whether the physics is telling who has come and gone. No body may be changed until it has.
inline bool is_physics_telling() {
	const Engine *engine = Engine::get_singleton();
	return engine->is_in_physics_frame() && engine->get_physics_frames() != last_told_frame;
}
/// Whether one of them is still to come, or under way.
inline bool can_still_see(const Vector2i &frames) {
	const Vector2i now = frames_now();
	return now.x <= frames.x || now.y <= frames.y;
}
