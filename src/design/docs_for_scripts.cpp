// What the editor's help says about the methods and signals that a game's own scripts have a use for: what they call on a
// machine, what they connect, and what an action or a condition of their own may answer.
#include "design/docs.h"

static constexpr SCDoc docs_of_methods[] = {
		// ---- SCMachine ----

		{"SCMachine", "state_changed",
				"It has gone from one state to another. The first state comes from null. Machines enter it when all "
				"scripts of the scene have had their [method Node._ready], so whoever connects this there hears of the "
				"first state, too."},
		{"SCMachine", "event_sent", "An event was sent to this machine, with the value that it carries or null."},
		{"SCMachine", "state_finished", "All actions of a state are done. Its FINISHED comes right after this."},
		{"SCMachine", "start()",
				"Starts it in its first state, with all variables at their starting values. If it runs, it stops "
				"first. Call this after [method Node.add_child]: outside of the scene, nothing in the first state can "
				"be moved or spawned.\nA machine that a script takes out of the scene and puts back goes on in the "
				"state that it was in, and does what that state does once more. So let a chest's state that gives the "
				"coins lead on to an empty one. To use an enemy again from the beginning, turn [member autostart] off, "
				"call this after [method Node.add_child], and [method SCMachineBase.stop] before [method "
				"Node.remove_child]."},
		{"SCMachine", "all_states()", "Every state of its design, also those inside of others."},
		{"SCMachine", "node_at()",
				"The node at a path from the machine, as its actions find it, or null. One that was moved by an action "
				"is still found where it had been."},
		{"SCMachine", "machine_of()", "The machine that a node is or has right below it, or null."},
		{"SCMachine", "machine_of_or_above()",
				"The machine that a node is or has right below it. Without one, that of the nearest node above it, or "
				"null."},
		{"SCMachine", "machine_with()",
				"The machine of a character that has this variable, since a character may have several machines. When "
				"none has it, this is the same as [method machine_of_or_above]."},
		{"SCMachine", "machines_in_the_scene()", "All machines in the game."},
		{"SCMachine", "machines_running()", "How many there are of [method machines_in_the_scene]."},
		{"SCMachine", "tell()",
				"Sends an event to all machines of a character. Any part of the character will do for the node."},
		{"SCMachine", "broadcast_event()",
				"Sends an event to the machines of all nodes in a group. A global event goes to every machine."},
		{"SCMachine", "is_global_event()", "Whether a template has declared this event as global."},
		{"SCMachine", "global_value()",
				"The value that a global variable has in the whole game, or the fallback when there is none."},
		{"SCMachine", "set_global_value()", "Gives a global variable a value for the whole game."},
		{"SCMachine", "global_names()", "The names of all global variables that have a value."},
		{"SCMachine", "is_global_value()", "Whether that variable of this machine is a global one."},
		{"SCMachine", "put_globals_back()",
				"Gives global variables the values that they had when the scene began, but for those to keep. Call "
				"this right after [method SceneTree.reload_current_scene]: the old scene has written its last by then, "
				"and the new one is still to begin."},
		{"SCMachine", "holds_whole()", "Whether that variable was declared as a whole number."},
		{"SCMachine", "move_node()",
				"Gives a node another parent, as [method Node.reparent] does, while the machines that act on it run "
				"on."},

		// ---- SCMachineBase: running ----

		{"SCMachineBase", "stop()",
				"Leaves all states. The variables keep their values until the next [method SCMachine.start]."},
		{"SCMachineBase", "is_running()", "Whether it has started and not stopped since. A paused machine runs, too."},
		{"SCMachineBase", "set_paused()",
				"Holds the machine where it is, or lets it go on. Events that come meanwhile wait until then."},
		{"SCMachineBase", "is_paused()", "Whether [method set_paused] holds it."},
		{"SCMachineBase", "step_once()", "Lets a paused machine go on for a single physics step."},

		// ---- SCMachineBase: variables ----

		{"SCMachineBase", "get_value()",
				"The value of a variable, or the fallback when the machine has no such variable. A machine that is "
				"still to enter its first state does so before it answers. One that has never started, because it "
				"isn't in the scene or its [member SCMachine.autostart] is off, doesn't know the values of its "
				"template yet."},
		{"SCMachineBase", "set_value()",
				"Gives a variable a value, within its limits. A global variable changes for all machines.\nBefore "
				"the machine has ever started, this changes what the variable starts with. So a script that spawns an "
				"enemy can give it health before it adds it to the level. Values that were typed in under Starting "
				"Values count more."},
		{"SCMachineBase", "has_value()", "Whether it has a variable of that name."},
		{"SCMachineBase", "limits_of()",
				"The lowest and the highest that a variable can be just now. Null stands for no limit."},

		// ---- SCMachineBase: events ----

		{"SCMachineBase", "send_event()",
				"Sends the machine an event, with a value if you like, and takes the transition that waits for it at "
				"once. From a signal of the physics, such as [signal Area2D.body_entered], call [method "
				"send_event_from_signal] instead."},
		{"SCMachineBase", "send_event_from_signal()",
				"Sends the machine an event as [method send_event] does, but in a physics step only when that is over. "
				"During a signal such as [signal Area2D.body_entered], the engine refuses to let states spawn, carry "
				"or reparent bodies: \"Can't change this state while flushing queries\"."},
		{"SCMachineBase", "broadcast_everywhere()",
				"Sends an event to all machines that know it as a global one, whether this one does or not."},
		{"SCMachineBase", "last_event()", "The event that led into the state, or an empty name."},
		{"SCMachineBase", "last_event_data()", "The value that came with the event of the last transition, or null."},
		{"SCMachineBase", "last_event_sender()", "The node that sent the event of the last transition, or null."},
		{"SCMachineBase", "event_data()",
				"The value that came with that event, if it was the one of the last transition. Else null."},
		{"SCMachineBase", "add_forwarder()",
				"Has a callable hear each event before the transitions do. It gets the event's name and its value, and "
				"answers true to keep the event from them."},
		{"SCMachineBase", "remove_forwarder()", "Takes away what [method add_forwarder] has added."},

		// ---- SCMachineBase: states ----

		{"SCMachineBase", "current_state",
				"The innermost state that it is in. Of parallel states, it is the first one's. Null when it doesn't "
				"run."},
		{"SCMachineBase", "active_states()",
				"All states that it is in, each followed by those inside of it. A machine that is still to enter its "
				"first state does so before it answers."},
		{"SCMachineBase", "active_chain()",
				"The states that it is in, from the outermost to the innermost. Of parallel states, it is the first "
				"one's."},
		{"SCMachineBase", "is_in_state()", "Whether it is in that state, or in one inside of it."},
		{"SCMachineBase", "find_state()", "The state of that name, or null."},
		{"SCMachineBase", "go_to()",
				"Goes to the state of that name, without any event. False when there is no such state."},
		{"SCMachineBase", "go_to_state()", "Goes to that state, without any event."},
		{"SCMachineBase", "restart_state()", "Leaves a state that it is in, and enters it again."},

		// ---- SCMachineBase: for actions written as scripts ----

		{"SCMachineBase", "finish()",
				"The action is done. When all are, their state sends FINISHED. [param index] is the number that the "
				"action was entered with.\nAfter an [code]await[/code] and in a signal's handler, this may end an "
				"action of another state. Call what [method finisher] gave you before."},
		{"SCMachineBase", "finisher()",
				"Gives a callable that finishes the action of this state, however much later it is called. It can also "
				"be connected to a signal.\n"
				"[codeblock]\nfunc _enter(m: SCMachine, index: int) -> void:\n\tvar done := m.finisher(index)\n\tawait "
				"m.get_tree().create_timer(1.0).timeout\n\tdone.call()\n[/codeblock]"},
		{"SCMachineBase", "finish_after()",
				"Finishes the action after so many seconds, and calls [param then] right before. They stand still "
				"while the machine does, and don't go on when the state is left."},
		{"SCMachineBase", "finish_with_tween()",
				"Finishes the action when the tween ends. The tween stands still while the machine does, and ends with "
				"the state."},
		{"SCMachineBase", "keep_tween()",
				"Has a tween stand still while the machine does, and end with the state. It doesn't finish the "
				"action."},
		{"SCMachineBase", "is_finished()", "Whether that action of the state is done."},
		{"SCMachineBase", "actions_done()", "Whether all actions of the state are done."},
		{"SCMachineBase", "actions_done_except()", "Whether all other actions of the state are done."},
		{"SCMachineBase", "slot()",
				"A Dictionary of the action's own, for what it has to remember. Machines with the same template share "
				"its actions, so a variable of the action's script would be the same for all of them. It is empty "
				"whenever the state is entered.\nIn a signal's handler, this may give another state's. So fetch it in "
				"[method SCMachineAction._enter] and hand it on."},
		{"SCMachineBase", "condition_slot()",
				"A Dictionary of the condition's own, for what it has to remember. Machines with the same template "
				"share its conditions, as they share its actions. See [method slot]."},
		{"SCMachineBase", "ask()", "Asks a condition for an action, with Invert and all. The condition may remember."},
		{"SCMachineBase", "still_here()",
				"Whether the state whose action is being called is still active. Ask this after anything that may have "
				"led out of it, such as [method send_event]."},
		{"SCMachineBase", "running_state()", "The state whose action is being called."},
		{"SCMachineBase", "previous_state()", "The state from which the machine came into this one, or null."},
		{"SCMachineBase", "state_time()", "For how many seconds the state has been active."},
		{"SCMachineBase", "sub_state_finished()",
				"Whether the states inside of this one have come to their end. See [member "
				"SCMachineState.is_end_state]."},
		{"SCMachineBase", "use_press()",
				"Uses up the press of an input action, so that a state which is entered now doesn't take it as well."},
		{"SCMachineBase", "press_already_used()", "Whether [method use_press] has used up that press for this state."},
		{"SCMachineBase", "move_character()",
				"Moves a character body on by one step, and lets it fall if you like. However many actions ask for it, "
				"a body moves once in a physics step. False when it has moved already."},

		// ---- SCMachineAction: what a script may define ----

		{"SCMachineAction", "_enter()",
				"The state is entered. Do the work here and call [method SCMachineBase.finish] with [param index] when "
				"it is done, or go on in [method _update]. One that extends a ready-made action calls "
				"enter_default(m, index) for what that does."},
		{"SCMachineAction", "_update()",
				"Called in each frame until the action is done, or every [member update_interval] seconds. [param "
				"delta] is the time since the last call."},
		{"SCMachineAction", "_exit()", "The state is left, whether the action is done or not."},
		{"SCMachineAction", "_summary()", "The line that stands for the action in the list of actions."},
		{"SCMachineAction", "_wants_physics()", "Whether [method _update] has to run in physics steps."},
		{"SCMachineAction", "_uses_run_mode()", "Whether the inspector shows [member run_mode]."},
		{"SCMachineAction", "_finishes_as_it_starts()", "Whether it is done as soon as the state is entered."},
		{"SCMachineAction", "_works_after_finishing()", "Whether [method _update] goes on when the action is done."},
		{"SCMachineAction", "_needs_every_tick()", "Whether [method _update] is to be called at all."},
		{"SCMachineAction", "_holds_its_state()",
				"For an action that is never done: what leads out of its state all the same."},
		{"SCMachineAction", "_repeats()", "Whether it does its work over and over while the state is active."},
		{"SCMachineAction", "_variables_to_watch()",
				"Variables of the machine. [method _update] is called whenever one of them changes."},
		{"SCMachineAction", "_variables_read()", "The variables that it reads, for the editor."},
		{"SCMachineAction", "_variables_written()",
				"The variables that it writes. The inspector offers them wherever a variable is picked."},
		{"SCMachineAction", "_events_sent()",
				"The events that it sends. The inspector offers them wherever an event is picked."},
		{"SCMachineAction", "_optional_names()", "Settings that may be empty without anything missing."},
		{"SCMachineAction", "_suit_2d()", "Gives its settings values for a 2D game. Called when it is made for one."},
		{"SCMachineAction", "_read_variables()",
				"Reads the settings that come from variables. The usual one reads all in [member from_variables]."},
		{"SCMachineAction", "_live_words()", "What the editor shows beside the action while it runs."},

		// ---- SCMachineCondition: what a script may define ----

		{"SCMachineCondition", "_check()",
				"The answer, yes or no. [member invert] is seen to. What it has to remember for one machine goes into "
				"[method SCMachineBase.condition_slot]. It has to answer at once, without any [code]await[/code]."},
		{"SCMachineCondition", "_summary()", "The line that stands for the question in the editor."},
		{"SCMachineCondition", "_wants_physics()", "Whether it has to be asked in physics steps."},
		{"SCMachineCondition", "_rest_signals()",
				"While the answer can't change by itself: a list of [object, signal name, number of its arguments] to "
				"wait for, so that nobody has to ask in each frame. Empty when it can."},
		{"SCMachineCondition", "_depends_only_on_variables()",
				"Whether the answer only changes with the variables in [method _variables_read]."},
		{"SCMachineCondition", "_variables_read()", "The variables that the answer depends on."},
		{"SCMachineCondition", "_variables_written()", "The variables that it writes."},
};

const std::span<const SCDoc> method_docs = docs_of_methods;
