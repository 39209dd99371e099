// What kinds ask the engine's navigation about a level's ways. Which agent finds a body's way stands in world/agents.h.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/rid.hpp>

using namespace godot;

class SCMachineBase;

/// The map of ways that a navigation agent uses, or that of the world in which a 2D or 3D node stands. Invalid without one.
RID map_of(Node *node);
/// The same, but invalid until the engine has built it: before that it answers questions about a map with an error.
RID built_map_of(Node *node);
/// Whether that map has a navigation mesh, or the level will bring it one within its first frames.
bool has_mesh(Node *node);
/// Whether there is ground of this level to walk on: a map that has just been left keeps the last level's for some frames. An
/// agent asks for its body.
bool has_ground(Node *node);
/// Whether it is too early to say that there is no way: the level brings a mesh, which isn't there yet. For whoever has waited so
/// many seconds for it.
bool is_mesh_to_come(Node *node, double waited);
/// The place on the mesh that is nearest to another; without a built map that other place itself.
Vector2 nearest_on_mesh(const RID &map, const Vector2 &place);
Vector3 nearest_on_mesh(const RID &map, const Vector3 &place);

/// Where a goal stands: many tell the place of somebody's middle, or of who jumps or stands on a kerb. A place that is a storey
/// off the mesh stays as it is.
Vector3 ground_below(const RID &map, const Vector3 &place);

/// The agent at a path, or without a path the one right below the body. Null for one outside of the tree, too.
Node *agent_for(SCMachineBase *machine, const NodePath &path, const Node *body);
/// What an agent answers, which may be any node with the same methods; nil when it has no such method.
Variant ask_agent(Node *agent, const StringName &question);

/// The place that a value stands for, a node's for a node. Nil for nothing, and for a node that is gone or outside of the
/// tree.
Variant place_meant_by(const Variant &value);
/// Anywhere in the circle around a place, at its height.
Vector2 somewhere_near(const Vector2 &middle, double radius);
Vector3 somewhere_near(const Vector3 &middle, double radius);
