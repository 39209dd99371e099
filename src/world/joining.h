// Copies of scenes on their way into a running game. A scene may build itself from copies of itself, but one that does so
// without end would end the stack or the frame.
#pragma once

#include <godot_cpp/classes/packed_scene.hpp>

using namespace godot;

/// When the next copy of a scene may join the tree.
enum class SCJoining { AT_ONCE, LATER, NOT_ANY_MORE };

/// Counts the copy, which is to be made only if it may join. Tells once in a frame why no more copies come, naming the
/// machine (null for one that is gone) and the kind of action that makes them.
SCJoining next_joining(const Ref<PackedScene> &p_scene, const Node *p_machine, const char *p_kind);

/// Adds the copy now, or at the end of the frame when its parent is busy or it has to wait.
void join(Node *p_copy, Node *p_parent, const Ref<PackedScene> &p_scene, SCJoining p_joining);
