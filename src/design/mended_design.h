// What the editor changes by itself in a designer's work, in all open scenes: it copies what a design shares with another one,
// fills gaps in lists, and renames new states and variables that are called like others.
#pragma once

#include <godot_cpp/classes/node.hpp>

using namespace godot;

/// Notes whose all things of a design are, gives each gap in its lists a new object, and the design its own copy of whatever
/// belongs to another one. So this is to be done before anything is copied out of a design, and after each change. Takes a
/// template, or a machine that has its states itself; gives all its states. p_machine: one that has it, if any.
Array mend_design(Object *p_design, const Node *p_machine);
