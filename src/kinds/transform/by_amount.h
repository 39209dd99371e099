// Changes by an amount (Relative): raised by 3 m, turned by 90 degrees, twice as big.
//
// Such a change counts from how the node is. But a door that is to shut before it is quite open has opened by less than it
// shuts by, and would sink into the floor. So who turns back goes back to where it set out.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <functional>

using namespace godot;

class SCMachineBase;

/// To be called as the action is entered. One that goes on after its scene has come back only goes the rest of its way.
/// property: "position", "rotation", "scale", or what Tween Property names. goal_of: what the amount makes of a value.
Variant goal_by_amount(SCMachineBase *machine, int index, const Node *node, const NodePath &property,
		const Variant &from, const std::function<Variant(const Variant &)> &goal_of);
/// To be told to the action's memory whenever it has changed the node. Nothing is noted of other changes than by an amount.
void note_way_to_go(const Dictionary &memory, const Node *node, const Variant &now, const Variant &goal);
