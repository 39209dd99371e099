// How an action leads a camera as long as its state lasts, beside others that want to as well.
#pragma once

#include "sc_machine_base.h"

#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

/// Of several actions that want to move a camera, the one that came last does, as long as its state lasts and its machine
/// works. Then the one before goes on. Answers whether that is this action.
/// lead: 0 at first; what the action is known by on this camera.
bool leads_camera(SCMachineBase *machine, int index, Node *camera, int64_t &lead);

/// As long as the action's state lasts, the camera doesn't go and turn with what it is below: it would swing along each time
/// that this turns after the camera has been put. Gives the change.
uint64_t stand_alone(SCMachineBase *machine, int index, Node *camera);

/// A camera below a hero has turned with him, but the offset that it is to get from him hasn't: has it look the way that it
/// would if he hadn't turned. For one that doesn't stand alone yet.
void turn_back(Node3D *camera, const Node3D *followed, const Vector3 &offset);
