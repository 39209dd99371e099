// The kinds for the focus of keyboard and gamepad; see the header.
#include "kinds/ui/focus.h"

// ---- Grab Focus ----

void SCGrabFocusAction::_bind_methods() {
	using K = SCGrabFocusAction;
	about<K>("Put the keyboard on a button. A menu played with a pad or the arrow keys needs something focused as soon "
			 "as it opens, and this puts the focus there. Godot moves the focus with the D-pad but, as it comes, "
			 "presses the focused button only with Enter or Space. Pad Presses Buttons lets the pad's bottom button (A "
			 "/ Cross) press it too, while the game runs.\nIt grabs the focus each time its state begins. On a page "
			 "that each change of a slider leads back to, it belongs in a state before, or the focus jumps to the "
			 "first slider. Beside Show Choices, which puts the focus on the first answer, it has to follow a short "
			 "Wait, with Wait For Previous ticked.");
	setting<&K::node_path>("The button, slider or box to focus. Leave empty for Self, the node this Machine works on.");
	setting<&K::release_instead>("Take the focus away instead, so nothing is selected.");
	setting<&K::pad_presses_buttons>(
			"Let the pad's bottom button (A on an Xbox pad, Cross on a PlayStation one) press the focused button, as "
			"Enter does. Godot's own settings leave it out. Only while the game runs, and only when the Input Map "
			"gives no pad button to accepting already. Going back is left out, too: for that, an Event On Input waits "
			"for ui_cancel or Pad: Right Button (B / Circle).")
			.shown_if([](const K &k) { return !k.release_instead; });
	ClassDB::bind_method(D_METHOD("_warn_focus", "m", "which", "node"), &K::_warn_focus);
}

String SCGrabFocusAction::_summary() const {
	return vformat(release_instead ? "Release focus from %s" : "Focus %s", name_in_line(node_path));
}

void SCGrabFocusAction::_warn_focus(SCMachineBase *m, int which, Node *node) {
	const auto say = [&](const String &what) { say_warning(vformat("Grab Focus on %s: ", name_of(m)) + what); };
	if (which == NO_NODE) {
		say(vformat("there is no node at %s to put the focus on. Pick a button, a slider or a text box under Node.",
				name_in_line(node_path)));
	} else if (which == NOT_A_CONTROL && node) {
		say(vformat("%s is not a Control, so it cannot take the focus. Buttons, sliders and text boxes are Controls, "
					"but a Sprite or a body is not.",
				name_of(node)));
	} else if (node) {
		say(vformat("%s is set to take no focus, so the keys will go nowhere. Set its Focus Mode to All in the "
					"Inspector.",
				name_of(node)));
	}
}

// ---- Get Focus ----

void SCGetFocusAction::_bind_methods() {
	using K = SCGetFocusAction;
	about<K>(
			"Put the button, slider or box that has the focus now, the one the keyboard or a pad's D-pad is on, into a "
			"Node variable. With it you can show what the highlighted item in a shop does, move a pointer beside the "
			"menu line picked, or remember where the player was before a pop-up so the focus can go back there after. "
			"Grab Focus puts the focus on something, and this reads where it is. With nothing focused, the variable "
			"is left empty.");
	setting<&K::store_in>(
			"The Node variable the focused Control goes into. It is left empty when nothing has the focus.");
	ClassDB::bind_method(D_METHOD("_warn_get_focus", "m", "index", "which", "now"), &K::_warn_get_focus);
}

String SCGetFocusAction::_summary() const {
	return store_in.is_empty() ? String("Get the Control with the focus (pick a variable)")
							   : vformat("%s = the Control with the focus", store_in);
}

void SCGetFocusAction::_warn_get_focus(SCMachineBase *m, int index, int which, const Variant &now) {
	if (which == NO_STORE) {
		complain(m, index, " has no variable to put the focused Control in. Pick one under Store In.");
	} else if (which == NOT_FOR_NODES) {
		complain(m, index,
				"%s holds %s, and the focused Control is a Node, so it was not changed. Store it in a Node variable.",
				store_in, kind_in_words(now));
	}
}
