// Where the mouse points in the game's worlds. The add-on's mouse script answers, so that a game can replace the pointer.
#pragma once

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

/// In the viewport's 2D world.
godot::Vector2 mouse_in_2d(godot::Viewport *p_viewport);
/// A Vector3: what lies under the pointer on these layers, else level ground at this height. Nil where neither is, and
/// without a camera.
godot::Variant mouse_in_3d(godot::Camera3D *p_camera, double p_height, int64_t p_layers = 0);
