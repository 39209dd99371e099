// The condition about a key, a button or a stick; see the header.
#include "kinds/conditions/input.h"

#include "world/input.h"

#include <godot_cpp/classes/engine.hpp>

void SCInputCondition::_bind_methods() {
	using K = SCInputCondition;
	about<K>("True while a key, a mouse button or a gamepad input is held, or on the frame it is pressed or released. "
			 "An input action from Project Settings > Input Map works the same way.");
	setting<&K::set_input_action, &K::get_input_action>("input_action",
			"What to watch. It can be a key, a mouse button, a gamepad input or an input action from Project "
			"Settings.");
	setting<&K::set_when, &K::get_when>("when",
			choices<K::When>(
					{{"PRESSED", "Pressed"}, {"JUST_PRESSED", "Just Pressed"}, {"JUST_RELEASED", "Just Released"}}),
			"Pressed while it is held down, or Just Pressed and Just Released only on the frame it changes. A stick "
			"direction counts as pressed from half way. An input action you made in the Input Map, used alone, keeps "
			"the Deadzone set there (0.5 suits a stick).");
	setting<&K::set_remembered_for, &K::get_remembered_for>("remembered_for", range("0.0,1.0,0.01,or_greater,suffix:s"),
			"Just Pressed only. A press this many seconds ago still counts, once, if no check has taken it yet. Press "
			"dash a moment before the dash before it ends, or jump a moment before landing, and it still happens. 0 "
			"counts only this frame's press.")
			.shown_for<&K::when>({JUST_PRESSED});
}

void SCInputCondition::set_input_action(const StringName &value) {
	input_action = value;
	remember_presses();
}

void SCInputCondition::set_when(int value) {
	when = value;
	remember_presses();
}

void SCInputCondition::set_remembered_for(double value) {
	remembered_for = value;
	remember_presses();
}

void SCInputCondition::remember_presses() {
	if (remembered_for <= 0 || when != JUST_PRESSED || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	if (Script *script = input_script()) {
		script->call(SC_NAME("remember_presses_of"), input_action);
	}
}

String SCInputCondition::_summary() const {
	static constexpr const char *words[] = {"pressed", "just pressed", "just released"};
	if (input_action.is_empty()) {
		return "Pick a key or button to watch";
	}
	const String line = vformat("%s %s", input_action, when >= PRESSED && when <= JUST_RELEASED ? words[when] : "");
	return when == JUST_PRESSED && remembered_for > 0 ? vformat("%s, or in the last %s s", line, number(remembered_for))
													  : line;
}
