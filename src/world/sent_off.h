// What a tween takes somewhere while nobody waits for it: a door that goes on opening by itself. No state does that again when
// the scene comes back, so for the record of a scene the thing is there already.
#pragma once

#include "world/passing.h"

/// The tween takes the node's property to the goal.
void note_sent_off(const Node *node, const NodePath &property, const Variant &goal, const Ref<Tween> &tween);
/// While the result lives, the thing is what it is on its way to.
[[nodiscard]] SCHeldOff stand_at_goals(const Object *object);
/// It stays where it has come to.
void end_ways(const Object *object);
