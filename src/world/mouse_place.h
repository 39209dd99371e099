// Where the mouse points and what lies there. The add-on's mouse script answers, so that a game can replace the pointer.
#pragma once

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/variant/dictionary.hpp>

using namespace godot;

// ---- Where it points ----

/// In the viewport's pixels, from its top left.
Vector2 mouse_on_screen(Viewport *p_viewport);
/// In the viewport's 2D world.
Vector2 mouse_in_2d(Viewport *p_viewport);
/// In the 2D world of the item, whose layer may not follow the camera.
Vector2 mouse_in_2d(const CanvasItem *p_item);
/// A Vector3: what lies under the pointer on these layers, else level ground at this height. Nil where neither is, and
/// without a camera.
Variant mouse_in_3d(Camera3D *p_camera, double p_height, int64_t p_layers = 0);
/// A Vector3 on level ground at this height; nil where there is none, and without a camera.
Variant mouse_on_ground(Camera3D *p_camera, double p_height);
/// A Vector3: what somebody turns to, be it level ground, the sky or, for who tips up and down as well, whatever lies there.
/// Nil without a camera.
Variant aimed_at_with_mouse(Node3D *p_aiming, bool p_tips);
/// Whether a place, in the view's pixels, is beside it: in the other player's half of the screen, or on a panel.
bool is_beside_view(const Viewport *p_view, const Vector2 &p_spot);
/// Whether the game around a node is a 2D one.
bool is_in_2d_game(Node *p_node);

// ---- What lies there ----

/// In the body's own world, on these layers. Null for nothing.
Node *node_under_mouse(Node *p_body, int64_t p_layers);
/// Where the pointer meets a 3D body, with position and normal. Empty where something else on its layers lies before it.
Dictionary mouse_hit_on(Node3D *p_body);
/// Whether the pointer, or another place in the window, is over the node's shapes or over what is drawn of it.
bool is_mouse_over(Node *p_node);
bool is_node_at(Node *p_node, const Vector2 &p_in_window);
/// The number of the layer that it is drawn in; 0 for the game itself.
int canvas_layer_of(const CanvasItem *p_item);
/// Whether the player sees the item on top of the other one.
bool is_drawn_above(const CanvasItem *p_item, CanvasItem *p_other);
/// Of what lies in one place of a 2D world: what is solid comes before an area around it, then what is drawn on top. Null
/// for an empty list.
CanvasItem *seen_first(const Array &p_colliders);
