// Nodes whose material is swapped, and what they had before the first swap.
//
// Each keeps that and the number of the timed swap that changed it last. So only the timer of that swap puts it back, and a
// lasting swap, which takes the number away, isn't undone by an earlier timer.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/material.hpp>

void swap_look(Node *node, const Ref<Material> &look);
void put_back_look(Node *node);

void set_timed_swap(Node *node, int64_t swap);
bool is_in_timed_swap(const Node *node, int64_t swap);

/// A copy that was made during a flash would keep it for good, since no timer knows of the copy.
void end_copied_flashes(Node *copy);
