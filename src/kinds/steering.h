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
#include "kinds/stride.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>

class SCFastLane;

// ---- The settings ----

inline constexpr const char *FALLS_ON_ITS_WAY =
		"Pulled down by gravity on the way. Turn it off for a top-down game. A 2D body whose Motion Mode is Floating "
		"is seen from above and never falls, even with this ticked. In 3D, it stays at its height without this.";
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

/// As the action's settings have it. What else comes of Falls for a floating body is told with that.
SCStride stride_of(SCMachineBase *machine, Object *action, Node *body, double delta, const char *floating = "");

/// For who has reached somebody slower, who walks on: whether he is only a step too far off, and then he goes as fast as that
/// one. At his own speed he would stop over and over.
bool keeps_pace(double too_far_by, SCStride &stride);

/// How far it is to the place; without end for who is right below or above it, as long as a mesh leads on to its floor.
double way_left_to(Node *body, const Variant &place, double near_enough, const SCStride &stride);
/// Moves the body towards a place, or stops it and answers true once it is that near. With an agent it goes where that leads,
/// as long as there is way left. Nothing but 2D and 3D nodes moves.
bool steer_toward(SCMachineBase *machine, Node *body, const Variant &place, double stop_within, const SCStride &stride);

/// One step of a way of which that much is left, without an agent. True for who stops at an edge instead.
bool step_straight_toward(
		SCMachineBase *machine, Node *body, const Variant &place, double way_left, const SCStride &stride);

/// How a walker gets on. His memory inherits from it, and its `each` calls SCHeadway::each(field).
struct SCHeadway {
	/// Where he stood when he last got on, and for how long he hasn't since.
	Variant anchor;
	double stuck_for = 0;

	static void each(auto &&field) {
		field(SC_NAME("anchor"), &SCHeadway::anchor);
		field(SC_NAME("stuck_for"), &SCHeadway::stuck_for);
	}
	/// Somebody stands on the spot, or something is in the way: for a second, he has hardly moved. Ask in each tick. It takes that long
	/// since he then counts as arrived, and others may only be passing by.
	bool is_stuck(const Node *body, double arrive_within, const SCStride &stride);
};
/// As steer_toward, but who is stuck has arrived, too.
bool walk_toward(SCMachineBase *machine, Node *body, const Variant &place, double arrive_within, const SCStride &stride,
		SCHeadway &headway);

/// Stops a character, which goes on falling.
void halt_body(SCMachineBase *machine, Node *body, const SCStride &stride);
/// Turns the body to where it looks, as far as it turns in this tick.
void face_toward(Node *body, const Variant &direction, const SCStride &stride);
/// Has somebody look at who is beside him, and strike there, though he doesn't go there.
void look_toward(Node *body, const Variant &place, const SCStride &stride);

// ---- On the way of an agent ----

/// Sends a navigation agent to a place. It looks for a new way only when that has moved, when nobody sent it in the last
/// frame, when the level's ground has changed, or when it is sent anew.
void aim_agent(Node *agent, const Variant &place, bool anew = false);
/// Where a body goes next on the way that its agent knows. Exactly where it stands, when that knows none.
Variant next_corner(Node *body, Node *agent, const SCStride &stride);
/// One step towards the next corner of a way of which that much is left, and no further than to either.
void step_toward(SCMachineBase *machine, Node *body, const Variant &corner, double way_left, const SCStride &stride);

// ---- In the fast lane ----

/// Whether the body is neither pushed about by the physics world nor led by an agent.
bool moves_by_position(const Node *body);
/// The lane that can move the body in place of the action; null when that asks for more than a lane can do.
SCFastLane *lane_instead_of(SCMachineBase *machine, Object *action, Node *body);
