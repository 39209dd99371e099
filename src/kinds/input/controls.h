// The kind for a Controls page, where players choose their own keys.
#pragma once

#include "kinds/kind.h"

// Waits for a new key for a control, shows the one that it is on, or puts all back.
class SCRebindInputAction : public SCMachineAction {
	SC_KIND(SCRebindInputAction, SCMachineAction, .uses_run_mode = false)

public:
	enum Change : int { WAIT_FOR_A_NEW_KEY, ONLY_SHOW_THE_KEY, PUT_BACK_EVERY_DEFAULT };
	enum Inputs : int { EITHER, KEYBOARD_AND_MOUSE, GAMEPAD };
	enum Problem { NOT_PICKED, NO_INPUT };

	Change change = WAIT_FOR_A_NEW_KEY;
	StringName input_action;
	Inputs which_inputs = EITHER;
	StringName store_key_name_in;
	StringName bound_event;
	StringName cancelled_event;
	bool keep_the_old_keys = false;

	String _summary() const override;
	bool _finishes_as_it_starts() const override { return change != WAIT_FOR_A_NEW_KEY; }
	/// The script whose nodes wait for the next key; null while it can't be loaded.
	static Ref<Script> key_catcher();
	void _warn_rebind(SCMachineBase *m, int index, int which);
};
