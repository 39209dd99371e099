// Looking around with the mouse and the right stick; see the header.
#include "world/mouse_looking.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "world/frames_since.h"
#include "world/input.h"
#include "world/mouse_owner.h"

#include <godot_cpp/classes/scene_tree.hpp>

// ---- Movement ----

/// The frames in which somebody last asked.
static Vector2i looked_in(-2, -2);

static Vector2 ask_how_far(const StringName &question, const Node *asking) {
	looked_in = frames_now();
	return asking->is_inside_tree() ? (Vector2)mouse_script.call(question, asking->get_tree()) : Vector2();
}

Vector2 mouse_moved(const Node *asking) { return ask_how_far(SC_NAME("moved"), asking); }
Vector2 mouse_looked(const Node *asking) { return ask_how_far(SC_NAME("looked"), asking); }

bool is_looked_around_with_mouse() { return was_just_now(looked_in); }

double wheel_turned(const Node *asking) {
	return asking->is_inside_tree() ? (double)mouse_script.call(SC_NAME("wheel"), asking->get_tree()) : 0;
}

Vector2 right_stick_turn(double whole) {
	return input_direction(SC_NAME("Pad: Right Stick Left"), SC_NAME("Pad: Right Stick Right"),
				   SC_NAME("Pad: Right Stick Up"), SC_NAME("Pad: Right Stick Down"))
				   .value_or(Vector2()) *
			(float)whole;
}

// ---- Holding the mouse ----

/// In the memory of an action that holds the mouse.
static const StringName &holds_mouse() { return SC_NAME("holds_mouse"); }

void hold_mouse(SCMachineBase *machine, int index) {
	if (machine->is_inside_tree()) {
		machine->slot(index)[holds_mouse()] = true;
		take_mouse(MouseUse::LOOKING);
	}
}

void let_mouse_go(SCMachineBase *machine, int index) {
	if (machine->slot(index).erase(holds_mouse())) {
		give_back_mouse(MouseUse::LOOKING);
	}
}
