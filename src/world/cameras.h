// Which camera an action means: the one that was picked, or the one that shows the game.
#pragma once

#include "sc_machine_base.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>

using namespace godot;

/// A Camera2D or a Camera3D.
bool is_camera(Node *node);

/// The camera that shows the machine's part of the game: the Camera2D first for a machine that works on a 2D node, the
/// Camera3D first for any other. Null without one, and outside of the tree.
Node *camera_showing_game(SCMachineBase *machine);

/// For a camera that shows somebody who is suddenly elsewhere: the next picture is taken from where it stands, and Camera Follow goes
/// there at once, too.
void jump_along(Node *camera);
/// On a camera that Camera Follow has put in its place, and has moved smoothly since.
const StringName &placed_before();

/// How much of the level a camera shows: an angle in degrees, or without perspective a size.
double view_width(const Camera3D *camera);
/// As far as a camera can.
void set_view_width(Camera3D *camera, double width);

/// The camera's limits hold its picture, and not the camera itself: this takes it back to where the picture last followed it.
void keep_where_picture_follows(Camera2D *camera);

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
