// Players who have only just come into the scene. The add-on's doorway marks them until areas have told who is in them.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// BACK: to where he stood before, as after a battle.
enum class SCHowArrived { NONE, BY_DOOR, BY_LOAD, BACK };

/// How the player that this node is, or is a part of, has just arrived.
SCHowArrived arrival_of(const Variant &p_who);
/// Whether an event that carries this tells the machine of a player who has just arrived, or him of what lies there.
bool is_touch_of_arrival(const Node *p_machine, const Variant &p_data);
