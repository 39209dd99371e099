// Which navigation agent finds a body's way.
#pragma once

#include <godot_cpp/classes/node.hpp>

/// The first NavigationAgent2D or NavigationAgent3D right below the body, or null. Cheap enough to ask for at every step.
godot::Node *navigation_agent_of(const godot::Node *p_body);
