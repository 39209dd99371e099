// Where a frame shows something, and how smoothly.
#pragma once

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <optional>

using namespace godot;

// ---- Where ----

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

// ---- How smoothly ----

/// The next picture is taken from where the camera stands now, and not on its way there from where it was.
void draw_in_its_place(Node *camera);
/// Whoever is seen would tremble before the camera, were only one of the two drawn between the ticks of the physics. So both are;
/// or neither, when he is kept from it. To be asked in each tick, since that can change.
void draw_as_smoothly(Node *camera, Node *seen);
/// Somebody moves the node by its position, and can do so in the ticks. What a script moves in each frame is as smooth by itself.
void note_moved_in_ticks(const Node *node);
/// The camera is drawn between the ticks from now on.
void note_drawn_smoothly(const Camera2D *camera);
/// The engine shows where such a camera is only while that runs, but cut scenes move, zoom and shake it in a pause, too.
/// To be asked as each tick and each frame of the pause begins.
void show_cameras_moved_in_pause(const Viewport *game, bool tick_begins);
