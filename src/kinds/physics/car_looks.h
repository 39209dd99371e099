// How an arcade car looks as it drives: its wheels roll and steer, and its body leans. Nothing of it is physics.
#pragma once

#include "kinds/action_shapes.h"

#include <godot_cpp/classes/character_body3d.hpp>

/// Poses the wheel models below the car, known by their names. steer: from -1 (left) to 1 (right).
void turn_wheels(Object *action, CharacterBody3D *car, double speed, double steer, double delta);
/// Leans the body model as springs would. turned: by how much the car turned to the right in this tick.
void lean_model(SCMachineBase *machine, Object *action, CharacterBody3D *car, double speed_before, double speed,
		double turned, double delta);
