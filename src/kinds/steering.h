// How creatures get about: whom an action deals with, and one physics tick of a body on its way to a place. A body with a
// navigation agent goes round walls, any other one straight ahead.
//
//     Node *body = steered_body(machine, action);
//     Node *target = find_target(machine, action, index, body);
//     const SCStride stride = stride_of(machine, action, body, delta);
//     if (!target) {
//         halt_body(machine, body, stride);
//     } else if (steer_toward(machine, body, node_position(target), stop_within, stride)) {
//         ...                                                          // it has arrived and stands
//     }
//
// Such a kind has the fields body_path, speed, speed_variable, turn_to_face, turn_speed and falls, and registers the last
// three with steering_settings<K>(). One that deals with somebody has a target_variable, too, and a _warn_dealing.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>

class SCFastLane;

// ---- The settings ----

inline constexpr const char *FALLS_ON_ITS_WAY =
		"Pulled down by gravity on the way. Turn it off for a top-down game. A 2D body whose Motion Mode is Floating "
		"is seen from above and never falls, even with this ticked.";
inline constexpr const char *FALLS =
		"Pulled down by gravity. Turn it off for a top-down game. A 2D body whose Motion Mode is Floating is seen from "
		"above and never falls, even with this ticked.";

template <typename K>
void steering_settings(const char *p_turn_to_face, const char *p_falls = FALLS_ON_ITS_WAY) {
	setting<&K::turn_to_face>(p_turn_to_face);
	setting<&K::turn_speed>(SC::range("0,30,0.1,or_greater,hide_slider"),
			"How quickly it turns to face the way it goes. Higher is quicker. 10 has it round in about a fifth of a "
			"second, and 2 is a slow, heavy turn of about a second.");
	setting<&K::falls>(p_falls);
}

// ---- Who ----

/// The node that the action moves. Null for one outside of the tree, too, which has no place.
Node *steered_body(SCMachineBase *machine, Object *action);
/// Whom the action deals with: the node in its target_variable, or without a variable what the body's senses found. When
/// there can't be anybody, the action's _warn_dealing says why.
Node *find_target(SCMachineBase *machine, Object *action, int index, Node *body);

// ---- One tick ----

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
};
/// As the action's settings have it.
SCStride stride_of(SCMachineBase *machine, Object *action, Node *body, double delta);

/// For who has reached somebody slower, who walks on: whether he is only a step too far off, and then he goes as fast as that
/// one. At his own speed he would stop over and over.
bool keeps_pace(double too_far_by, SCStride &stride);

/// Whether a character leans on that thing since its last step. The middle of something wide may be out of reach.
bool leans_on(Node *body, const Node *thing);
/// Where a body lands beside somebody above whose head it is, on a ledge or on him: nobody strikes from up there, and who is stood
/// on can't move. Nil for anybody else, under whom there is a roof or no room, or who shoots from a ledge.
Variant place_to_get_down_to(Node *body, Node *other, double reach);
/// Whether the body is where it wanted to get to somebody: near enough, or as near as it gets, and on the same floor. The middle of
/// something wide stays further off, when it bumps into him or into the step on which he stands. Who comes down from a ledge has to
/// land first: the next state may leave him in the air.
bool has_come_to(Node *body, Node *other, bool is_near, bool was_there, double reach, bool falls);

/// How far it is to the place; without end for who is right below or above it, as long as a mesh leads on to its floor.
double way_left_to(Node *body, const Variant &place, double near_enough, const SCStride &stride);
/// Moves the body towards a place, or stops it and answers true once it is that near. With an agent it goes where that leads,
/// as long as there is way left. Nothing but 2D and 3D nodes moves.
bool steer_toward(SCMachineBase *machine, Node *body, const Variant &place, double stop_within, const SCStride &stride);

/// How a walker gets on. His memory inherits from it, and its `each` calls SCHeadway::each(field).
struct SCHeadway {
	/// Where he stood when he last got on, and for how long he hasn't since.
	Variant anchor;
	double stuck_for = 0;

	static void each(auto &&field) {
		field(SC_NAME("anchor"), &SCHeadway::anchor);
		field(SC_NAME("stuck_for"), &SCHeadway::stuck_for);
	}
	/// Somebody stands on the spot, or something is in the way: for a second, he has hardly moved. Ask in each tick.
	bool is_stuck(const Node *body, double arrive_within, const SCStride &stride);
};
/// As steer_toward, but who is stuck has arrived, too.
bool walk_toward(SCMachineBase *machine, Node *body, const Variant &place, double arrive_within, const SCStride &stride,
		SCHeadway &headway);

/// Where a character gets out of a corner: as far off as the place, on the way nearest to that one on which neither a wall nor
/// somebody nor a cliff is right before it. Who is hemmed in squeezes past on one side or the other.
Variant place_out_of_corner(Node *body, const Variant &place, const SCStride &stride);

/// Stops a character, which goes on falling.
void halt_body(SCMachineBase *machine, Node *body, const SCStride &stride);
/// Turns the body to where it looks, as far as it turns in this tick.
void face_toward(Node *body, const Variant &direction, const SCStride &stride);
/// Has somebody look at who is beside him, and strike there, though he doesn't go there.
void look_toward(Node *body, const Variant &place, const SCStride &stride);

// ---- What a way is made of ----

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

/// Sets a character's speed along its floor; gravity keeps the rest.
void set_floor_speed(CharacterBody2D *body, const Vector2 &speed, bool falls);
void set_floor_speed(CharacterBody3D *body, const Vector3 &speed, bool falls);

/// Sends a navigation agent to a place. It looks for a new way only when that has moved, when nobody sent it in the last
/// frame, when the level's ground has changed, or when it is sent anew.
void aim_agent(Node *agent, const Variant &place, bool anew = false);
/// Where a body goes next on the way that its agent knows. Exactly where it stands, when that knows none.
Variant next_corner(Node *body, Node *agent, const SCStride &stride);
/// Whether a wall keeps the body from a corner that is this near: the wall's own, which nobody reaches with his middle.
bool is_held_off(Node *body, double distance, const SCStride &stride);
/// Whether somebody who holds the body up stands on that corner, so that nobody else gets there.
bool is_taken(Node *body, const Variant &corner, const SCStride &stride);
/// The corner, or where to go instead while a wall or somebody holds the body up on its way there. Nobody gets past who stands
/// at the last one.
Variant corner_past_wall(Node *body, const Variant &corner, bool is_last, const SCStride &stride);
/// One step towards the next corner of a way of which that much is left, and no further than to either.
void step_toward(SCMachineBase *machine, Node *body, const Variant &corner, double way_left, const SCStride &stride);

// ---- In the fast lane ----

/// Whether the body is neither pushed about by the physics world nor led by an agent.
bool moves_by_position(const Node *body);
/// The lane that can move the body in place of the action; null when that asks for more than a lane can do.
SCFastLane *lane_instead_of(SCMachineBase *machine, Object *action, Node *body);
