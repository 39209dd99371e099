// Which way nodes look, and how they turn.
//
// There are two questions. Where does a creature look, as the player sees it: looks_along. What eyes, blows and pictures go
// by. And how is a node turned: marked_facing_angle_2d, what bullets and all that simply moves ahead go by.
#pragma once

#include <godot_cpp/classes/node2d.hpp>

using namespace godot;

/// What counts as the front of a mirrored 2D node; of any other it is the x axis. Measure and turn by the same one.
enum class SCFront {
	/// Where it looked before it was mirrored by its width: what bullets and simple nodes turn, move and shoot by.
	AHEAD,
	/// The x axis as it is drawn: what creatures turn to their goal.
	X_AXIS,
};

// ---- Creatures ----

/// One that something has turned looks as it is turned; any other looks the way it went last. One that is seen from the
/// side looks exactly left or right. A Vector2 or Vector3; nil for what has no place.
Variant looks_along(Node *p_node);

/// The node's own mark, or that of the nearest of its three parents.
bool faces_left(const Node *p_node);
/// Whether it looks away from its front, by that mark.
bool looks_back(const Node2D *p_node, SCFront p_front);
/// Whether left and right are exchanged where the picture is, as below somebody who was mirrored by his width in the level.
bool is_shown_mirrored(const Node *p_picture);
/// Only the character's picture looks that way, since Flip Sprite has turned it. Zero for one that is drawn from several sides,
/// which looks wherever he does.
void note_picture_looks(Node *p_character, const Vector2 &p_way);
/// Whether anything has turned the character's picture by itself.
bool has_turning_picture(const Node *p_character);
/// Only the picture of somebody who stands was turned over, and he looks to its side from now on. Who is turned himself, as seen
/// from above, looks on.
void look_to_side(Node *p_character, bool p_left);
/// The same for one of whom nobody says to which side. p_drawn_left: what his picture shows now, if he has never looked anywhere.
void look_to_other_side(Node *p_character, bool p_drawn_left);
/// Called as a character comes into the game, before its script turns it.
void note_pictures_at_first(const Node *p_character);
/// Where somebody looks whose own script turns his picture alone. Zero for anybody else, and until it has turned.
Vector2 look_by_script(const Node2D *p_node);
/// The way that only the picture of the node's character looks; zero when the node is turned or marked.
Vector2 look_of_picture(const Node2D *p_node);
/// From a way ahead (x) and down (y) of a node to that in the world, for what is thrown, or appears in front of it.
Vector2 way_as_it_looks(const Node2D *p_node, const Vector2 &p_way);
/// A new node comes from somebody whose picture looks that way. A bomb stays upright; an arrow turns there as it flies ahead.
void note_sent_along(Node2D *p_new, const Vector2 &p_way);
void turn_as_sent(Node *p_node);
/// It was turned round to the left, where what goes up in its own axes is to go up as well.
void note_sent_left(Node2D *p_new);
bool was_sent_left(const Node2D *p_node);
/// Look At turns a node by itself, such as a gun: it doesn't turn round with who bears it, nor to where it goes.
void note_aims_itself(Node2D *p_node);
bool aims_itself(const Node2D *p_node);
/// Marks the node and turns the pictures right under it.
void set_faces_left(Node *p_node, bool p_left);

/// Whether the picture is one that is turned by the sign of its width, as somebody who is marked has it.
bool is_turned_by_its_width(const Node *p_picture);

/// What marks a character whose picture was turned over for its gravity. It looks on to the same side.
const StringName &turned_picture();

// ---- Turning ----

/// The angle in the world at which it looks.
double facing_angle_2d(const Node2D *p_node, SCFront p_front = SCFront::AHEAD);
/// The same for one that may be marked to face left; nothing looks at 0.
double marked_facing_angle_2d(const Node2D *p_node);
/// The rotation with which it looks at that angle, on the short way from the one it has. A node on something without any
/// size can't look anywhere and stays as it is.
double rotation_to_face_2d(const Node2D *p_node, double p_angle, SCFront p_front = SCFront::AHEAD);
/// Turns a node by this share of the way to a direction, a 3D node about the upright axis. One seen from the side only
/// turns round, and any other kind of node doesn't turn.
void turn_toward(Node *p_node, const Variant &p_direction, double p_share, SCFront p_front = SCFront::AHEAD);
/// Turns a creature to somebody, or its picture if only that turns.
void face(Node *p_creature, const Variant &p_direction);
/// Has who broke off his way as he was turned so look there from now on, though his velocity is still that of the way. False for
/// anybody else.
bool look_where_it_was_turned(Node *p_creature);
