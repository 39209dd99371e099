// Which camera an action means: the one that was picked, or the one that shows the game.
#pragma once

#include "sc_machine_base.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <optional>

using namespace godot;

/// A Camera2D or a Camera3D.
bool is_camera(Node *node);

/// The camera that shows the machine's part of the game: the Camera2D first for a machine that works on a 2D node, the
/// Camera3D first for any other. Null without one, and outside of the tree.
Node *camera_showing_game(SCMachineBase *machine);

/// The next picture is taken from where the camera stands now, and not on its way there from where it was.
void draw_in_its_place(Node *camera);
/// The same for whoever shows somebody who is suddenly elsewhere. Camera Follow goes there at once, too.
void jump_along(Node *camera);
/// On a camera that Camera Follow has put in its place, and has moved smoothly since.
const StringName &placed_before();

/// How much of the level a camera shows: an angle in degrees, or without perspective a size.
double view_width(const Camera3D *camera);
/// As far as a camera can.
void set_view_width(Camera3D *camera, double width);

/// In a split screen, each player's view shows the same world. This is the view in which somebody who looks at `looked_at`
/// sees the node: that one if it shows the node's world, else the node's own, which may lie within it.
const Viewport *view_showing(const Node *node, const Viewport *looked_at);

/// From the pixels of the view that shows a node to those of the one that is looked at, since a view within another one has its
/// own.
Vector2 as_seen_in(const Viewport *looked_at, const Vector2 &point, const Viewport *showing);

/// The part of the view that is looked at in which the other one shows, in the same pixels.
Rect2 part_showing(const Viewport *looked_at, const Viewport *showing);

/// Where a frame shows the item, in the pixels of a view that does.
Vector2 drawn_point(const CanvasItem *item, const Viewport *view);

/// Where a frame shows the node, which may be between two ticks of the physics. Right after a jump, that is still the old place.
Vector3 drawn_place(const Node3D *node);

/// Nothing for what is exactly beside the camera: that shows nowhere, and the engine complains when it is asked.
std::optional<Vector2> point_seen_by(const Camera3D *camera, const Vector3 &place);

/// The camera at the path, or else the one that shows the game. warn is told of a node that was picked and is no camera.
template <typename F>
Node *picked_camera(SCMachineBase *machine, const NodePath &path, F &&warn) {
	Node *node = node_for_path(machine, path);
	if (is_camera(node)) {
		return node;
	}
	if (node && !path.is_empty()) {
		warn(node);
	}
	return camera_showing_game(machine);
}
