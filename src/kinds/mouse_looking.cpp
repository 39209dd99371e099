// Looking around with the mouse and the right stick; see the header.
#include "kinds/mouse_looking.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "kinds/scene/stopping.h"
#include "world/input.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

static SCAddonScript mouse_script("tallowmere_mouse.gd");

// ---- Movement ----

Vector2 mouse_moved(const Node *asking) {
	return asking->is_inside_tree() ? (Vector2)mouse_script.call(SC_NAME("moved"), asking->get_tree()) : Vector2();
}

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

static struct {
	int holders = 0;
	Input::MouseMode before = Input::MOUSE_MODE_VISIBLE;
} held;

/// In the memory of an action that holds the mouse.
static const StringName &holds_mouse() { return SC_NAME("holds_mouse"); }

static void tell_mouse_script(bool holds) {
	// A machine may have left the tree before it leaves its state.
	if (SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())) {
		mouse_script.call(SC_NAME("hold_for_looking"), tree, holds);
	}
}

void hold_mouse(SCMachineBase *machine, int index) {
	if (!machine->is_inside_tree()) {
		return;
	}
	Input *input = Input::get_singleton();
	Dictionary memory = machine->slot(index);
	memory[holds_mouse()] = true;
	const bool is_first = held.holders++ == 0;
	if (is_first) {
		held.before = input->get_mouse_mode();
	}
	input->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	// A pause that shows the pointer hands the mouse back to whoever holds it by then.
	if (SCPauseGameAction::_mouse_before_pause() >= 0) {
		SCPauseGameAction::_set_mouse_before_pause(Input::MOUSE_MODE_CAPTURED);
	}
	if (is_first) {
		tell_mouse_script(true);
	}
}

void let_mouse_go(SCMachineBase *machine, int index) {
	if (!machine->slot(index).erase(holds_mouse()) || --held.holders > 0) {
		return;
	}
	tell_mouse_script(false);
	Input *input = Input::get_singleton();
	if (input->get_mouse_mode() == Input::MOUSE_MODE_CAPTURED) {
		input->set_mouse_mode(held.before);
	}
	if (SCPauseGameAction::_mouse_before_pause() == Input::MOUSE_MODE_CAPTURED) {
		SCPauseGameAction::_set_mouse_before_pause(held.before);
	}
}

bool is_mouse_taken_back() {
	const Script *script = mouse_script.get();
	return script && (bool)script->get(SC_NAME("_freed_by_escape")) &&
			Input::get_singleton()->get_mouse_mode() != Input::MOUSE_MODE_CAPTURED;
}
