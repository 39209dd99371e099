// How a creature goes in one tick, and what its way is made of: in 3D along the ground, seen from the side only to the left or right.
#pragma once

#include "common/thresholds.h"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>

using namespace godot;

/// How a body goes in this tick.
struct SCStride {
	double speed = 0;
	bool falls = false;
	/// Whether it turns to where it goes, and by which share of the way.
	bool turns = false;
	double turn = 0;
	double delta = 0;
	/// Whether a body that falls stops at the edge of its floor, as at its goal. An agent's way isn't over there.
	bool minds_edges = false;
	/// Whether it stops before a cliff, or runs along the rim where it has room to. Seen from the side, nobody has.
	bool shuns_cliffs = false, has_room_aside = false;

	/// How far the body would go in this tick on a way without an end.
	double length() const { return speed * delta; }
};

/// From the body to the place, as it can go: in 3D along the ground, a 2D character that falls only to the left or right.
Vector2 way_to(const CanvasItem *body, const Variant &place, bool falls = false);
Vector3 way_to(const Node3D *body, const Variant &place, bool falls = false);
/// How long that is.
double ai_distance(const Node *body, const Variant &place, bool falls);
/// How long a metre is where the node stands.
double metre_for(const Node *node);
/// Zero for a way that leads nowhere.
template <typename V>
V direction_of(const V &way) {
	return way.is_finite() ? way.normalized() : V();
}

constexpr float half_a_metre(const Vector2 &) { return PIXELS_PER_METRE / 2; }
constexpr float half_a_metre(const Vector3 &) { return 0.5f; }
/// To another side, on the ground.
inline Vector2 turned(const Vector2 &way, double angle) { return way.rotated((float)angle); }
inline Vector3 turned(const Vector3 &way, double angle) { return way.rotated(Vector3(0, 1, 0), (float)angle); }

/// Sets a character's speed along its floor; gravity keeps the rest.
void set_floor_speed(CharacterBody2D *body, const Vector2 &speed, bool falls);
void set_floor_speed(CharacterBody3D *body, const Vector3 &speed, bool falls);
