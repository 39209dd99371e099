// What kinds ask the engine's navigation about a level's ways. Which agent finds a body's way stands in common/agents.h.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/rid.hpp>

// Kinds are written in the engine's types throughout.
using namespace godot;

/// The map of ways that a navigation agent uses, or that of the world in which a 2D or 3D node stands. Invalid without one.
RID map_of(Node *node);
/// The same, but invalid until the engine has built it: before that it answers questions about a map with an error.
RID built_map_of(Node *node);
/// The place on the mesh that is nearest to another; without a built map that other place itself.
Vector2 nearest_on_mesh(const RID &map, const Vector2 &place);
Vector3 nearest_on_mesh(const RID &map, const Vector3 &place);
