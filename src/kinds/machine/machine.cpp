// The machine kinds; see the header.
#include "kinds/machine/machine.h"

// ---- Cancel Delayed Events ----

void SCCancelDelayedEventsAction::_bind_methods() {
	using K = SCCancelDelayedEventsAction;
	about<K>("Call off events this machine's Send Event actions are still waiting to send after a Delay. Examples are "
			 "a bomb's BOOM when the fuse is cut, a guard's GIVE_UP when the player is seen again before the search "
			 "runs out, and a hint that should not pop up once the puzzle is solved. Leaving the state that sent them "
			 "calls them off as well. This is for calling them off while that state is still running. It reaches every "
			 "state this machine is running, so a Send Event in a parent state, or in a parallel state beside this "
			 "one, is called off too. A Send Event whose event is called off has nothing left to wait for, so it "
			 "counts as finished and its state can still finish.");
	setting<&K::which>(choices<K::Which>({{"ALL", "All"}, {"ONE_EVENT", "One Event"}}),
			"Call off every waiting event, or only one of them.");
	setting<&K::event_name>("With One Event, the event to call off, as the Send Event names it.")
			.shown_for<&K::which>({ONE_EVENT});
	ClassDB::bind_method(D_METHOD("_warn_cancel", "m", "index"), &K::_warn_cancel);
}

String SCCancelDelayedEventsAction::_summary() const {
	return which == ONE_EVENT ? vformat("Cancel %s if it is still waiting to be sent", event_name)
							  : String("Cancel every event still waiting to be sent");
}

void SCCancelDelayedEventsAction::_warn_cancel(SCMachineBase *m, int index) {
	complain(m, index, " has no event to call off. Pick one under Event Name, or choose All.");
}

// ---- Enable Machine ----

void SCEnableMachineAction::_bind_methods() {
	using K = SCEnableMachineAction;
	about<K>("Switch another machine on or off, to stop a patrol while a cutscene plays or wake a trap when a lever is "
			 "pulled.");
	setting<&K::machine_path>("The machine to act on. It can be a Machine node or a node with one under it.");
	setting<&K::what>(choices<K::What>({{"START", "Start"}, {"STOP", "Stop"}, {"RESTART", "Restart"},
							  {"PAUSE", "Pause"}, {"RESUME", "Resume"}}),
			"What to do to it.");
	ClassDB::bind_method(D_METHOD("_warn_no_machine", "m", "index"), &K::_warn_no_machine);
}

String SCEnableMachineAction::what_in_words() const { return choice_in_words(get_class_static(), "What", what); }

String SCEnableMachineAction::_summary() const {
	return vformat("%s %s", what_in_words(), name_in_line(machine_path, ""));
}

void SCEnableMachineAction::_warn_no_machine(SCMachineBase *m, int index) {
	complain(m, index,
			"Machine points at no machine, so there is nothing to %s. Pick a Machine, or a node with one under it.",
			what_in_words().to_lower());
}

// ---- Forward Events ----

void SCForwardEventsAction::_bind_methods() {
	using K = SCForwardEventsAction;
	about<K>("While this state runs, pass the events this machine gets on to another machine as well. A player sitting "
			 "in a car hands HIT and REPAIRED to the car's machine. A turret's control desk passes FIRE to the turret "
			 "it works, and a menu hands the key presses it gets to whichever panel is open. Every event can go, or "
			 "only the ones listed. An event passed on carries whatever it carried. FINISHED is never passed on, "
			 "because it belongs to the state it is sent in. With Set As Handled on, this machine does not act on the "
			 "events it passes on, so the other machine has them to itself.");
	setting<&K::machine_path>("The machine that gets the events. It can be a Machine node, a node with one under it, "
							  "or a node inside something with a machine, such as an enemy's hurtbox.");
	setting<&K::which>(choices<K::Which>({{"EVERY_EVENT", "Every Event"}, {"ONLY_THESE", "Only These"},
							   {"ALL_BUT_THESE", "All But These"}}),
			"Which events go, whether every one, only the ones listed, or all but those.");
	setting<&K::events>(
			list_of(Variant::STRING_NAME), "The events to pass on, or to keep back, as the setting above says.")
			.shown_if([](const K &k) { return k.which != EVERY_EVENT; });
	setting<&K::set_as_handled>(
			"Pass them on only. This machine does not act on the events it passes on, so its own transitions waiting "
			"for them do nothing while this state runs. Off, both machines act on them.");
	ClassDB::bind_method(D_METHOD("_warn_forward", "m", "index", "which_warning", "event_name"), &K::_warn_forward);
}

String SCForwardEventsAction::_summary() const {
	if (machine_path.is_empty()) {
		return "Pick the machine that gets the events";
	}
	const String other = name_in_line(machine_path, "Self");
	const char *handled = set_as_handled ? ", not acting on them here" : "";
	PackedStringArray listed;
	for (int64_t i = 0; i < events.size(); i++) {
		listed.append_array(filled_in({events[i]}));
	}
	const String names = String(", ").join(listed);
	if (which == ONLY_THESE) {
		return names.is_empty() ? vformat("Pick the events to forward to %s", other)
								: vformat("Forward %s to %s%s", names, other, handled);
	}
	return which == ALL_BUT_THESE && !names.is_empty()
			? vformat("Forward every event but %s to %s%s", names, other, handled)
			: vformat("Forward every event to %s%s", other, handled);
}

void SCForwardEventsAction::_warn_forward(
		SCMachineBase *m, int index, int which_warning, const StringName &event_name) {
	if (which_warning == NOTHING_PICKED) {
		complain(m, index, " has no machine to pass events on to, so nothing is passed on. Pick one under Machine.");
		return;
	}
	const char *text = which_warning == NO_MACHINE ? "Forward Events on %s: Machine points at no machine, so %s was "
													 "not passed on. Pick a Machine, or a node with one under it."
												   : "Forward Events on %s: Machine is this machine itself, so there "
													 "is nowhere to pass %s on to. Pick another machine.";
	warn_once_for(m, vformat("forward:%d", get_instance_id()), vformat(text, name_of(m), event_name));
}

// ---- Names of states and events ----

/// For the kinds that keep a name, such as "an" "event's name".
static void warn_about_name(SCMachineBase *m, int index, int which, const SCMachineAction *action, const char *article,
		const char *named, const StringName &store_in, const Variant &now) {
	if (which == (int)SCNameProblem::NOWHERE_TO_STORE) {
		action->complain(m, index, " has no variable to put the %s in. Pick one under Store In.", named);
	} else {
		action->complain(m, index,
				"%s holds %s, and %s %s is a String, so it was not changed. Store it in a String variable.", store_in,
				kind_in_words(now), article, named);
	}
}

void SCGetLastEventAction::_bind_methods() {
	using K = SCGetLastEventAction;
	about<K>("Put the name of the event that brought the machine into this state into a String variable. A Hurt state "
			 "can play a different sound for HIT_BY_ARROW and HIT_BY_SWORD, a door can remember whether it was opened "
			 "by KEY or by LEVER, and a line on the screen can say what just happened while you test. The name is the "
			 "event on the transition that led here, FINISHED when the state before finished its work. A state no "
			 "event led to (the first state the machine starts in, or one reached by Go To State) gives an empty name. "
			 "Get Event Data reads what the event carried instead.");
	setting<&K::store_in>("The String variable the event's name goes into.");
	ClassDB::bind_method(D_METHOD("_warn_get", "m", "index", "which", "now"), &K::_warn_get);
}

String SCGetLastEventAction::_summary() const { return vformat("%s = the event that led to this state", store_in); }

void SCGetLastEventAction::_warn_get(SCMachineBase *m, int index, int which, const Variant &now) {
	warn_about_name(m, index, which, this, "an", "event's name", store_in, now);
}

void SCGetPreviousStateAction::_bind_methods() {
	using K = SCGetPreviousStateAction;
	about<K>("Put the name of the state the machine came from into a String variable. A Stunned state can know whether "
			 "the guard was Patrolling or Chasing before it was hit, a Pause menu can show what was going on "
			 "underneath, and a line on the screen can show it for testing. It is the state the machine was in just "
			 "before it moved into this one. For a state inside another, it is the innermost state that was running. "
			 "The first state the machine starts in came from nowhere, and gives an empty name. Go To Previous State "
			 "goes back there.");
	setting<&K::store_in>("The String variable the state's name goes into.");
	ClassDB::bind_method(D_METHOD("_warn_get", "m", "index", "which", "now"), &K::_warn_get);
}

String SCGetPreviousStateAction::_summary() const { return vformat("%s = the state the machine came from", store_in); }

void SCGetPreviousStateAction::_warn_get(SCMachineBase *m, int index, int which, const Variant &now) {
	warn_about_name(m, index, which, this, "a", "state's name", store_in, now);
}

void SCGetStateAction::_bind_methods() {
	using K = SCGetStateAction;
	about<K>("Put the name of the state a machine is in into a String variable. Show what a guard is doing over its "
			 "head while you test, let a door ask whether the switch's machine is in On, or have a Switch send a "
			 "different event for each state the boss is in. Leave Machine empty to ask about this machine. The name "
			 "is the deepest state running, the one inside the others. A machine in Combat, and inside that in "
			 "Attacking, says Attacking. A machine that is not running is in no state, and gives an empty name. The In "
			 "State check asks yes or no about one state instead.");
	setting<&K::machine_path>(
			"The machine to ask. It can be a Machine node, a node with one under it, or a node inside something with a "
			"machine, such as an enemy's hurtbox. Leave empty for this machine.");
	setting<&K::store_in>("The String variable the state's name goes into.");
	ClassDB::bind_method(D_METHOD("_warn_get", "m", "index", "which", "now"), &K::_warn_get);
}

String SCGetStateAction::_summary() const {
	return vformat("%s = %s's state", store_in, name_in_line(machine_path, "this machine"));
}

void SCGetStateAction::_warn_get(SCMachineBase *m, int index, int which, const Variant &now) {
	if (which != (int)SCNameProblem::NO_MACHINE_TO_ASK) {
		warn_about_name(m, index, which, this, "a", "state's name", store_in, now);
		return;
	}
	complain(m, index,
			"Machine points at no machine, so there is nothing to ask. Pick a Machine, or a node with one under it.");
}

// ---- Go To Previous State ----

void SCGoToPreviousStateAction::_bind_methods() {
	using K = SCGoToPreviousStateAction;
	about<K>("Go back to the state the machine came from, without a transition naming it. This is for a Pause menu "
			 "that goes back to whatever was running when the game was paused, a Back button on an options screen that "
			 "can be reached from several places, or a guard that returns to Patrolling or Guarding, whichever it was "
			 "doing, once a Stunned state is over. For a state inside another, it goes back to the innermost state "
			 "that was running, and enters whatever holds it on the way. A menu itself holds this action, with Wait "
			 "For Previous, below a Run Template or Show Choices that ends when the player is done. From a state of "
			 "its own after the menu, it would lead back to the menu. The first state the machine starts in came from "
			 "nowhere, so there it stays put and prints a warning.");
	ClassDB::bind_method(D_METHOD("_warn_go_back", "m", "index", "which", "state"), &K::_warn_go_back);
}

String SCGoToPreviousStateAction::_summary() const { return "Go back to the state the machine came from"; }

void SCGoToPreviousStateAction::_warn_go_back(
		SCMachineBase *m, int index, int which, const Ref<SCMachineState> &state) {
	const char *text = which == CAME_FROM_NOWHERE
			? "%s is the state the machine started in, so there is no state to go back to, and it stays where it is."
			: "%s came from itself, so going back leaves it where it is.";
	const String name = state.is_valid() ? String(state->state_name) : String(which == CAME_FROM_NOWHERE ? "this" : "");
	complain(m, index, text, name);
}

// ---- Machine Variable ----

void SCMachineVariableAction::_bind_methods() {
	using K = SCMachineVariableAction;
	about<K>("Read or write a variable on another machine. A door can ask the key holder, a scoreboard can read the "
			 "player, a boss can tell its minions, and a bullet can take health off the enemy it hit.");
	setting<&K::machine_path>("The other machine. It can be a Machine node or a node with one under it, or a node "
							  "inside something with a machine, such as an enemy's hurtbox.");
	setting<&K::direction>(
			choices<K::Direction>({{"GET", "Get"}, {"SET", "Set"}, {"ADD", "Add"}}), "Which way the value goes.");
	setting<&K::their_variable>("The variable on the other machine.");
	setting<&K::my_variable>("The variable on this machine.").shown_if([](const K &k) { return k.direction != ADD; });
	setting<&K::amount>("What to add to theirs, for Add. Take some away with a negative number. Use Amount Variable to "
						"read it from one of this machine's variables.")
			.shown_for<&K::direction>({ADD});
	ClassDB::bind_method(
			D_METHOD("_warn_machine_variable", "m", "index", "which", "other", "theirs"), &K::_warn_machine_variable);
	ClassDB::bind_static_method("SCMachineVariableAction", D_METHOD("_copy", "held"), &own_copy);
}

String SCMachineVariableAction::_summary() const {
	const String theirs = name_or_pick_one(their_variable);
	switch (direction) {
		case GET: return vformat("%s = their %s", name_or_pick_one(my_variable), theirs);
		case ADD: return vformat("Add %s to their %s", number(amount), theirs);
		default: return vformat("their %s = %s", theirs, name_or_pick_one(my_variable));
	}
}

PackedStringArray SCMachineVariableAction::_variables_read() const {
	return direction == SET ? filled_in({my_variable}) : PackedStringArray();
}

PackedStringArray SCMachineVariableAction::_variables_written() const {
	return direction == GET ? filled_in({my_variable}) : PackedStringArray();
}

void SCMachineVariableAction::_warn_machine_variable(
		SCMachineBase *m, int index, int which, SCMachineBase *other, const Variant &theirs) {
	const Node *target = other ? machine_target(other) : nullptr;
	const String they = name_of(target ? target : other);
	switch (which) {
		case NO_MACHINE:
			complain(m, index,
					"Machine points at no machine, so nothing is read or written. Pick a Machine, or a node with one "
					"under it.");
			break;
		case NOTHING_PICKED:
			complain(m, index, " has no Their Variable picked, so nothing is read or written. Pick the variable on %s.",
					they);
			break;
		case NOTHING_TO_ADD_TO:
			complain(m, index,
					"%s has no variable called %s, so there is nothing to add to. Pick one of its number variables "
					"under Their Variable.",
					they, their_variable);
			break;
		case NOT_A_NUMBER:
			complain(m, index,
					"%s's %s holds %s, not a number, so nothing was added and it was left as it is. Pick one of its "
					"number variables.",
					they, their_variable, kind_in_words(theirs));
			break;
		case NOTHING_PICKED_HERE:
			complain(m, index, " has no My Variable picked, so %s. Pick one of this machine's variables.",
					vformat(direction == GET ? "their %s has nowhere to go" : "there is nothing to put in their %s",
							their_variable));
			break;
		default:
			complain(m, index,
					"%s has no variable called %s, so nothing was %s. Pick one of its variables under Their Variable.",
					they, their_variable, direction == GET ? "read" : "written");
	}
}
