// What is remembered of things that move: when a machine moved them last, when they stood last, which way they went,
// whether they are seen from the side and through which camera the player leads them.
//
// The mover notes the bodies that it moves, and so does whoever moves other nodes by their position. What a game's script,
// the physics world or a tween moves is looked up when somebody asks. The tables belong to the add-on's move script.
#pragma once

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

/// A machine moves the body in that physics frame, with the velocity that it has now.
void note_step(Node *p_body, int64_t p_frame);
/// Somebody moves a node by its position: that way, in the world.
void note_way(Node *p_node, const Vector2 &p_way);

/// Whether the player sees it from the side, as in a platformer. Once noted, that stays until somebody notes otherwise.
bool is_seen_from_the_side(const Node *p_node);
void note_seen_from_the_side(Node *p_node, bool p_is_seen = true);
/// Whether what lies below a 2D character on the screen is a floor: somebody near it has fallen, or asked for one. So it is also
/// for who flies there. A game that is seen from above has none, nor has a house there whose cellar, a screen away, is seen from
/// the side.
bool has_floor(const CharacterBody2D *p_body);
void note_floor(const CharacterBody2D *p_body);
void forget_floors();
/// The body was turned by half a turn as it was made by somebody who looks left, so that it flies there. Once it is seen from
/// the side, it is no arrow but a creature, and stands up.
void note_made_turned_round(CharacterBody2D *p_body);

/// Which way a 2D node went last, or a 3D one that is seen from the side, as the player sees it. Seen from the side, that is
/// exactly left or right. Zero when nobody knows.
Vector2 heading_of(Node *p_node);
/// One that goes straight up or down keeps so much of its last side in its heading, so that it still looks to that side when
/// it has no picture for up and down.
inline constexpr float HAIR_OF_A_SIDE = 0.02f;

/// Through which camera the player's keys lead a body; null for none.
void note_leading_camera(const Node3D *p_body, const Node3D *p_camera);
/// Two numbers are the player's keys: the way on the ground that they mean for the body. Through a camera, that is as the
/// player sees it; else it is the level's own, or that of the picture from the side.
Vector3 flat_way_for(const Node3D *p_body, const Vector2 &p_flat);

/// Whether a character is on its way up. As it jumps, the engine still has it standing.
bool rises(Node *p_body);
/// Whether it stands on the floor just now, and doesn't rise.
bool stands_on_floor(Node *p_body);
/// The physics frame in which a machine last moved the body; long ago for never.
int64_t last_driven_frame(const Node *p_body);
/// The physics frame in which a machine last found the body standing on the floor; long ago for never.
int64_t last_grounded_frame(const Node *p_body);
void forget_grounded(const Node *p_body);
