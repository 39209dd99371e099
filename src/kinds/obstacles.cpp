// What is in a creature's way; see the header.
#include "kinds/obstacles.h"

#include "common/by_object.h"
#include "common/twins.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// On a way round walls, whoever makes less than this share of his speed is held up. Here each step tells, since he is to go another
/// way at once; src/README.md says who else asks whether somebody gets no further.
constexpr double HELD_UP = 0.3;

// ---- Walls ----

/// A mesh of tiles reaches up to the walls, and who goes into one nearly straight doesn't slide along it: he stands. But not
/// who hasn't been moved just now: a scene that comes back gives everybody their velocity first.
template <typename Character>
bool stands(const Character *body, const SCStride &stride) {
	constexpr int64_t JUST_NOW = 4;
	const int64_t frame = (int64_t)Engine::get_singleton()->get_physics_frames();
	return frame - last_driven_frame(body) <= JUST_NOW && body->get_real_velocity().length() < HELD_UP * stride.speed;
}

/// The normal of the wall that a character leans on; zero without one. At a corner he leans on two, and what counts is the one
/// that is in his way. Seen from the side, a wall leaves no way along it.
Vector2 wall_beside(CharacterBody2D *body, const Vector2 &way, bool falls) {
	Vector2 wall;
	for (int i = 0; !falls && i < body->get_slide_collision_count(); i++) {
		const Vector2 normal = body->get_slide_collision(i)->get_normal();
		wall = wall == Vector2() || way.dot(normal) <= way.dot(wall) ? normal : wall;
	}
	return wall;
}
Vector3 wall_beside(CharacterBody3D *body, const Vector3 &, bool) {
	const Vector3 normal = body->is_on_wall() ? body->get_wall_normal() : Vector3();
	return Vector3(normal.x, 0, normal.z).normalized();
}

} // namespace

bool is_held_off(Node *body, double distance, const SCStride &stride) {
	bool held_off = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto none = decltype(character->get_velocity())();
		held_off = distance <= half_a_metre(none) && wall_beside(character, none, stride.falls) != none;
	});
	return held_off;
}

namespace {

Vector2 along_wall(const Vector2 &wall) { return wall.orthogonal(); }
Vector3 along_wall(const Vector3 &wall) { return wall.cross(Vector3(0, 1, 0)); }

/// From there, the floor is in nobody's way.
Vector2 off_floor(const Vector2 &place) { return place; }
Vector3 off_floor(const Vector3 &place) { return place + Vector3(0, 0.1f, 0); }

/// To which side somebody goes along a wall, until when. To none once he would have had to turn back.
template <typename V>
struct WallSide {
	V side;
	uint64_t until = 0;
};

/// To the side on which the way leads on, and on to there past something narrow. Whom it leads straight through a wall, or who
/// would have to turn back, leans on that instead: before a shut door, he would run to and fro for ever.
template <typename Character, typename V>
V way_on(Character *body, const V &wall, const V &way, bool is_narrow) {
	static auto &sides = *new SCByObject<WallSide<V>>;
	const V along = along_wall(wall), side = way.dot(along) < 0 ? -along : along;
	if (!is_narrow && way.dot(side) < half_a_metre(way) / 4) {
		return direction_of(way);
	}
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	auto &[taken, until] = sides.of(body->get_instance_id());
	const float agrees = taken.dot(side);
	const bool is_another_wall = std::abs(agrees) < 0.5f;
	if (now > until || (taken == V() ? is_narrow : is_another_wall)) {
		taken = side;
	} else if (!is_narrow && agrees < 0) {
		taken = V();
	}
	until = now + (uint64_t)Engine::get_singleton()->get_physics_ticks_per_second();
	return taken == V() ? direction_of(way) : taken;
}

/// Along the wall, to the side on which the way is free: it leads past a corner of the wall that the body's own width
/// runs into.
template <typename Character, typename V>
V way_along(Character *body, const V &wall, const V &way) {
	const V along = along_wall(wall);
	const V here = off_floor(body->get_global_position());
	bool is_free = false;
	// In a narrow passage, there is another wall not far to the side.
	for (const float share : {0.25f, 0.5f, 1.0f, 1.5f}) {
		const V beside = along * (share * half_a_metre(way));
		// Further than back to where he is.
		const V ahead = direction_of(way) * (std::max(1.0f, 1.1f * share) * half_a_metre(way));
		is_free = is_way_free(body, here + beside, ahead);
		if (is_free != is_way_free(body, here - beside, ahead)) {
			return is_free ? along : -along;
		}
	}
	return way_on(body, wall, way, is_free);
}

// ---- Somebody who stands there ----
//
// No mesh knows of him. Both keep to their right, so those who meet pass each other.

Vector2 to_the_right(const Vector2 &way) { return -way.orthogonal(); }
Vector3 to_the_right(const Vector3 &way) { return way.cross(Vector3(0, 1, 0)); }

/// The character that holds the body up; null for none, for one who stands where its way ends, and seen from the side, where
/// nobody gets past. Where two push into each other, the engine throws them back in every other tick, so they don't stand.
template <typename Character, typename V>
const Character *somebody_ahead(Character *body, const V &way, bool is_last, const SCStride &stride) {
	const V ahead = direction_of(way);
	const Character *found = nullptr;
	const bool is_seen_from_side = stride.falls && std::is_same_v<V, Vector2>;
	if (is_seen_from_side || body->get_real_velocity().dot(ahead) > HELD_UP * stride.speed) {
		return found;
	}
	for (int i = 0; i < body->get_slide_collision_count(); i++) {
		for_each_touch(*body->get_slide_collision(i).ptr(), [&](const auto &hit, auto... which) {
			const Character *other = Object::cast_to<Character>(hit.get_collider(which...));
			if (other && hit.get_normal(which...).dot(ahead) < 0) {
				found = other;
			}
		});
	}
	const double clear = way.length() - half_a_metre(way);
	const bool is_there = is_last && found && way_to(body, found->get_global_position()).length() >= clear;
	return is_there ? nullptr : found;
}

/// On which side a body gets past somebody. It keeps to that for a while: before one who stands close to the goal, the way there
/// turns with each step, and it would go to and fro for ever.
struct SideTaken {
	uint64_t other = 0, until = 0;
	bool is_left = false;
};

/// To the right, or to the left when there is room for the body on that side alone.
template <typename Character, typename V>
V way_past(Character *body, const Character *other, const V &way) {
	static auto &sides = *new SCByObject<SideTaken>;
	const V ahead = direction_of(way), right = to_the_right(ahead);
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	SideTaken &side = sides.of(body->get_instance_id());
	if (side.other != other->get_instance_id() || now > side.until) {
		const float metre = 2 * half_a_metre(way);
		const V level_with_him = off_floor(body->get_global_position()) + way_to(body, other->get_global_position());
		const auto has_room = [&](const V &beside) {
			return is_way_free(body, level_with_him + beside * 1.25f * metre - ahead * metre / 2, ahead * metre);
		};
		const uint64_t a_second = (uint64_t)Engine::get_singleton()->get_physics_ticks_per_second();
		side = {other->get_instance_id(), now + a_second, !has_room(right) && has_room(-right)};
	}
	return side.is_left ? -right : right;
}

} // namespace

Variant corner_past_wall(Node *body, const Variant &corner, bool is_last, const SCStride &stride) {
	constexpr float GRAZES = 0.01f, HARDLY = 0.02f;
	Variant past = corner;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position();
		const decltype(here) way = way_to(character, corner, stride.falls);
		if (const auto *other = somebody_ahead(character, way, is_last, stride)) {
			past = here + way_past(character, other, way) * (float)stride.length();
			return;
		}
		if (!stands(character, stride)) {
			return;
		}
		const auto wall = wall_beside(character, way, stride.falls);
		const auto ahead = direction_of(way);
		if (ahead.dot(wall) < -GRAZES) {
			past = here + way_along(character, wall, way) * (float)stride.length();
		} else if (wall != decltype(wall)() && ahead.dot(wall) < GRAZES) {
			// At a corner that he has passed by a hair, the engine holds him on it.
			past = here + (ahead + wall) * (float)stride.length();
		} else if (stride.length() > HARDLY * half_a_metre(way) &&
				character->get_velocity().dot(ahead) > 0.5 * stride.speed) {
			// With nothing in the way: GodotPhysics3D can hold who slides along a wall on the very spot, until he tries
			// somewhere else. But who keeps pace with somebody who comes to a stop only stops, too.
			past = here + turned(way, (double)Engine::get_singleton()->get_physics_frames());
		}
	});
	return past;
}

bool is_taken(Node *body, const Variant &corner, const SCStride &stride) {
	bool is_taken = false;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto way = way_to(character, corner, stride.falls);
		const auto *other = somebody_ahead(character, way, false, stride);
		// They touch, so that is how far apart their middles stay.
		is_taken = other && way_to(other, corner).length() < way_to(character, other->get_global_position()).length();
	});
	return is_taken;
}

// ---- Cliffs and corners ----

namespace {

constexpr double TURN = Math::PI / 12;

/// The smallest turn off a way, to one side or the other, that is accepted.
template <typename F>
std::optional<double> turn_aside(int first, int last, F &&accept) {
	for (int turn = first; turn <= last; turn++) {
		for (const double side : {1.0, -1.0}) {
			if (accept(side * turn * TURN)) {
				return side * turn * TURN;
			}
		}
	}
	return std::nullopt;
}

/// Until when somebody counts as at a rim, and doesn't turn back there: where two ways are as good, he would tremble.
struct AtRim {
	uint64_t until = 0, runs_on_until = 0;
};

/// From a safe turn as near to the rim as it gets, and a bit off it again: who runs right on the rim slips off.
template <typename F>
double off_the_rim(double turn, F &&is_safe) {
	constexpr int REFINEMENTS = 3;
	const double rimward = turn == 0 && is_safe(-TURN) ? TURN : -std::copysign(TURN, turn);
	double too_far = turn + rimward;
	if (is_safe(too_far)) {
		return turn;
	}
	for (int i = 0; i < REFINEMENTS; i++) {
		const double between = (turn + too_far) / 2;
		(is_safe(between) ? turn : too_far) = between;
	}
	return is_safe(turn - rimward) ? turn - rimward : turn;
}

/// By how much a body turns off a way to run along a rim instead of over it; none when it can't. It runs on as it does for as long
/// as it can.
template <typename Character, typename V, typename F>
std::optional<double> turn_along_rim(Character *body, const V &way, F &&is_safe) {
	constexpr int SQUARE = 6;
	constexpr float SHARP = 0.5f;
	static auto &rims = *new SCByObject<AtRim>;
	AtRim &rim = rims.of(body->get_instance_id());
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	const uint64_t in_a_second = now + (uint64_t)Engine::get_singleton()->get_physics_ticks_per_second();
	if (!is_safe(0)) {
		rim.until = in_a_second;
	} else if (now >= rim.until) {
		return 0;
	}
	const V runs = direction_of(way_to(body, body->get_global_position() + body->get_velocity()));
	std::optional<double> turn = turn_aside(0, SQUARE,
			[&](double aside) { return runs.dot(direction_of(turned(way, aside))) > SHARP && is_safe(aside); });
	if (!turn && now >= rim.runs_on_until) {
		turn = turn_aside(0, SQUARE, is_safe);
		rim.runs_on_until = in_a_second;
	}
	return turn ? off_the_rim(*turn, is_safe) : turn;
}

} // namespace

Variant place_off_cliffs(Node *body, const Variant &place, const SCStride &stride) {
	Variant found = place;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position(), way = way_to(character, place);
		const auto is_safe = [&](double turn) {
			return !is_cliff_toward(body, here + turned(way, turn), stride.length());
		};
		const std::optional<double> turn =
				stride.has_room_aside ? turn_along_rim(character, way, is_safe) : turn_aside(0, 0, is_safe);
		found = turn ? here + turned(way, *turn) : here;
	});
	return found;
}

Variant place_out_of_corner(Node *body, const Variant &place, const SCStride &stride) {
	constexpr int NEARLY_BACK = 11;
	Variant found;
	with_twin<CharacterBody2D, CharacterBody3D>(body, [&](auto *character) {
		const auto here = character->get_global_position(), way = way_to(character, place);
		const std::optional<double> turn = turn_aside(1, NEARLY_BACK, [&](double aside) {
			const auto ahead = turned(way, aside);
			return is_way_free(character, off_floor(here), direction_of(ahead) * (2 * half_a_metre(here))) &&
					!(stride.falls && is_cliff_toward(body, here + ahead, stride.length()));
		});
		const double squeezes = UtilityFunctions::randf() < 0.5 ? -Math::PI / 2 : Math::PI / 2;
		found = here + turned(way, turn.value_or(squeezes));
	});
	return found;
}
