// Rebind Input; see the header.
#include "kinds/input/controls.h"

#include "common/addon_script.h"

void SCRebindInputAction::_bind_methods() {
	using K = SCRebindInputAction;
	about<K>("Let the player choose their own keys, as a Controls page of an Options menu does. The state waits for "
			 "the next key, mouse button or gamepad input pressed and binds it to a control. The choice lasts and "
			 "comes back the next time the game runs. It can also only show which key a control is on, for the label "
			 "beside it, or put every control back as it was.");
	setting<&K::change>(
			choices<K::Change>({{"WAIT_FOR_A_NEW_KEY", "Wait For A New Key"},
					{"ONLY_SHOW_THE_KEY", "Only Show The Key"}, {"PUT_BACK_EVERY_DEFAULT", "Put Back Every Default"}}),
			"What to do.");
	setting<&K::input_action>(
			"The control to bind. Pick a named control of the Input Map, such as Jump, and every action that names it "
			"follows the player's new key while the name stays true. A key picked on its own, such as Key: Space, can "
			"be changed too, but every action naming it then still says that key's name while it answers to the new "
			"key.")
			.shown_for<&K::change>({WAIT_FOR_A_NEW_KEY, ONLY_SHOW_THE_KEY});
	setting<&K::which_inputs>(choices<K::Inputs>({{"EITHER", "Either"}, {"KEYBOARD_AND_MOUSE", "Keyboard And Mouse"},
									  {"GAMEPAD", "Gamepad"}}),
			"Which kind of input to wait for and show. A new input only ever replaces inputs of the same kind, so "
			"changing a control's key keeps its gamepad button. A control on a gamepad button never takes a stick "
			"push, so a thumb resting on the stick cannot put Dash on walking left. A walking control, on a stick or "
			"on keys alone, takes one. While it waits for one kind, a press of the other kind does nothing at all, "
			"except that a gamepad's Select / Back gives up as Escape does.")
			.shown_for<&K::change>({WAIT_FOR_A_NEW_KEY, ONLY_SHOW_THE_KEY});
	setting<&K::store_key_name_in>(
			"The variable the key's name goes into, for a label in the menu, such as W, Space, Mouse Right Button or "
			"Pad A. Empty stores nothing.")
			.shown_for<&K::change>({WAIT_FOR_A_NEW_KEY, ONLY_SHOW_THE_KEY});
	setting<&K::bound_event>("Sent once a new key has been bound.").shown_for<&K::change>({WAIT_FOR_A_NEW_KEY});
	setting<&K::cancelled_event>(
			"Sent when the player gives up, leaving the control as it was, by pressing Escape, or a gamepad's Select / "
			"Back when Which Inputs is Keyboard And Mouse or Gamepad.")
			.shown_for<&K::change>({WAIT_FOR_A_NEW_KEY});
	setting<&K::keep_the_old_keys>(
			"Keep the keys the control was already on and add the new one. Off, the new key replaces them.")
			.shown_for<&K::change>({WAIT_FOR_A_NEW_KEY});
	ClassDB::bind_static_method(get_class_static(), D_METHOD("key_catcher"), &K::key_catcher);
	ClassDB::bind_method(D_METHOD("_warn_rebind", "m", "index", "which"), &K::_warn_rebind);
}

String SCRebindInputAction::_summary() const {
	if (change == PUT_BACK_EVERY_DEFAULT) {
		return "Put every control back";
	}
	if (change == ONLY_SHOW_THE_KEY) {
		return vformat("%s = the key for %s", store_key_name_in, input_action);
	}
	const char *what = which_inputs == KEYBOARD_AND_MOUSE ? "key"
			: which_inputs == GAMEPAD					  ? "gamepad button"
														  : "key or button";
	return vformat("Wait for a new %s for %s", what, input_action);
}

Ref<Script> SCRebindInputAction::key_catcher() {
	static SCAddonScript catcher("tallowmere_key_catcher.gd");
	return catcher.get();
}

void SCRebindInputAction::_warn_rebind(SCMachineBase *m, int index, int which) {
	const char *verb = change == ONLY_SHOW_THE_KEY ? "show" : "change";
	if (which == NOT_PICKED) {
		complain(m, index, " has no control picked, so there is nothing to %s. Pick one under Input Action.", verb);
	} else {
		complain(m, index,
				"%s is not a key, a button or an input action in Project Settings, so there is nothing to %s. Pick one "
				"from the list under Input Action.",
				input_action, verb);
	}
}
