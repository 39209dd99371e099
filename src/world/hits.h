// What it means to be hit, by a bullet, a blast or a blow.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// The Hurt Box that the node is or has; null for what can't be hurt.
Object *hurt_box_of(Node *p_node);

/// Takes health off through the node's Hurt Box. Without one, the machines that work on the node are sent the event with
/// the damage; for a part that no machine works on, that of the node above. This runs the game's own code.
void hit(Node *p_node, double p_damage, const StringName &p_event, Node *p_attacker);
