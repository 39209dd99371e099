// Who is put somewhere at once: a player who goes home, a ghost that comes out on the other side of the screen.
//
// The engine takes a character there within its next step. What has just come where he stood would be shot off at the speed that
// this takes: the ball after a goal, a crate that lay on his head. But who is put a bit further again and again does move, and
// pushes what is in his way.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// For any node that has just been put somewhere. It isn't drawn on the way there either.
void arrive_at_once(Node *p_node);

/// For a node that has just been put somewhere at once, and that the physics takes there as ever: it isn't drawn on the way
/// there. But what is changed bit by bit is.
void show_at_once(Node *p_node);
/// The same for one that was turned or sized. Whoever runs goes on evenly.
void show_turned_at_once(Node *p_node);

/// Of a node and all below it that can be felt. Else a step passes until then.
void tell_physics_where(Node *p_node);

/// Before somebody looks who is where: a beam that sends a thief home would find him in it again and again in the same frame.
void let_all_arrive();
