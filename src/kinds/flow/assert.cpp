// The Assert kind; see the header.
#include "kinds/flow/assert.h"

#include "design/state.h"
#include "kinds/conditions/variables.h"

#include <godot_cpp/variant/utility_functions.hpp>

void SCAssertAction::_bind_methods() {
	using K = SCAssertAction;
	about<K>("Make sure something that must always be true is true, and stop the game as soon as it is not, with a "
			 "message in the Output panel saying what went wrong and where. Check such things as health never below "
			 "0, a door that is never open while its alarm is on, or a key that is always there when the vault "
			 "state starts. A mistake in a template then shows up where it happens, not as something odd much "
			 "later. It asks the same kind of question a Check does. On Every Frame it keeps asking for as long as "
			 "the state runs, and never holds the state up. Stopping pauses the game where it is, and you can look "
			 "round it in the editor while it is frozen. It can also close the game, or only print the message and "
			 "carry on.");
	setting<&K::message>(
			"What must be true, in your own words, such as \"The player always has a key here\". This is printed in "
			"the Output panel when it is not. Empty prints the question itself.");
	setting<&K::when_false>(choices<K::WhenFalse>({{"PAUSE", "Pause"}, {"QUIT", "Quit"}, {"CARRY_ON", "Carry On"}}),
			"What happens when it is not true.");
	setting<&K::debug_only>("Only while you test the game from the editor. A game exported for players skips it.");
	// What a Check does with its answer.
	for (const char *of_check : {"store_in", "true_event", "false_event", "only_when_it_changes"}) {
		show_setting_if(get_class_static(), of_check, [](const Object *) { return false; });
	}
	ClassDB::bind_method(D_METHOD("_warn_nothing_to_ask", "m", "index"), &K::_warn_nothing_to_ask);
	ClassDB::bind_method(D_METHOD("_say_failed", "m"), &K::_say_failed);
}

void SCAssertAction::set_starting_values() { condition = Ref<SCMachineCondition>(memnew(SCVariableCondition)); }

String SCAssertAction::_summary() const {
	switch (when_false) {
		case QUIT: return vformat("Make sure %s, or close the game", question());
		case CARRY_ON: return vformat("Make sure %s, or say so", question());
		default: return vformat("Make sure %s, or pause the game", question());
	}
}

bool SCAssertAction::_finishes_as_it_starts() const { return condition.is_null() || !condition->wait_for_actions; }

void SCAssertAction::_warn_nothing_to_ask(SCMachineBase *m, int index) {
	complain(m, index, " has no question to ask, so it makes sure of nothing. Add it again from Add Action.");
}

void SCAssertAction::_say_failed(SCMachineBase *m) {
	if (message.is_empty() && condition.is_null()) {
		return;
	}
	const Ref<SCMachineState> state = m ? m->running_state() : Ref<Resource>();
	const String wrong = message.is_empty() ? vformat("%s is not true", condition->shown_summary()) : message;
	String report = vformat("Assert failed on %s, in %s: %s.", name_of(m),
			state.is_valid() ? String(state->state_name) : String("no state"), wrong.trim_suffix("."));
	if (when_false == PAUSE) {
		report += " The game is paused where it went wrong. Look round it, then stop it from the editor.";
	} else if (when_false == QUIT) {
		report += " The game was closed.";
	}
	UtilityFunctions::push_error(report);
}
