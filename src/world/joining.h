// Copies of scenes on their way into a running game. A scene may build itself from copies of itself, but one that does so
// without end would end the stack or the frame.
#pragma once

#include <godot_cpp/classes/packed_scene.hpp>

/// When the next copy of a scene may join the tree.
enum class SCJoining { AT_ONCE, LATER, ONE_TOO_MANY, NOT_ANY_MORE };

/// So many copies of itself a scene may make in one frame.
inline constexpr int MOST_COPIES_OF_ITSELF = 1000;

/// Counts the copy, which is to be made only if it may join.
SCJoining next_joining(const godot::Ref<godot::PackedScene> &p_scene);
inline bool may_join(SCJoining p_joining) { return p_joining == SCJoining::AT_ONCE || p_joining == SCJoining::LATER; }

/// Adds the copy now, or at the end of the frame when its parent is busy or it has to wait.
void join(
		godot::Node *p_copy, godot::Node *p_parent, const godot::Ref<godot::PackedScene> &p_scene, SCJoining p_joining);
