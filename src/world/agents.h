// Which navigation agent finds a body's way.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// The first NavigationAgent2D or NavigationAgent3D right below the body, or null. Cheap enough to ask for at every step.
Node *navigation_agent_of(const Node *p_body);
