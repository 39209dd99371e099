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

/// Adds a copy of a node at the end of the frame. When the parent is gone by then, the copy goes too.
void join_later(Node *p_copy, const Node *p_parent);
/// Adds at once whoever waits for that. A scene that is remembered or put back has to know who is in it.
void let_waiting_join();

/// Adds the copy now, or at the end of the frame when its parent is busy or it has to wait.
void join(Node *p_copy, Node *p_parent, const Ref<PackedScene> &p_scene, SCJoining p_joining);
