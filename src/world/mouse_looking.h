// Looking around with the mouse and the right stick: how far they have moved, and who holds the mouse meanwhile.
#pragma once

#include "sc_machine_base.h"

using namespace godot;

/// In pixels since the last frame of the kind that is running, idle or physics. Nothing outside of the tree. A first
/// question begins to count.
Vector2 mouse_moved(const Node *asking);
/// The same without what drags something of the interface, such as a slider.
Vector2 mouse_looked(const Node *asking);
/// Whether somebody asks that in each frame, so that the mouse, or a finger, turns the view.
bool is_looked_around_with_mouse();
/// The same in clicks of the wheel, away from the player positive.
double wheel_turned(const Node *asking);
/// How far the right stick is pushed, to the right and down, of what a whole push counts for.
Vector2 right_stick_turn(double whole);

/// Hides the mouse and keeps it in the window until the action lets it go.
void hold_mouse(SCMachineBase *machine, int index);
/// Does nothing for an action that doesn't hold it.
void let_mouse_go(SCMachineBase *machine, int index);
