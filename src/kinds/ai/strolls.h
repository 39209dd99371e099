// Where a stroll may lead: on a navigation mesh to a place that can be walked to, without one anywhere near home.
#pragma once

#include "kinds/ai/rounds.h"

/// Numbers are drawn in a fixed order, so that a seed brings the same strolls back.
Variant place_for_a_stroll(Node *body, const Variant &home, const SCWanderAction &wander);
