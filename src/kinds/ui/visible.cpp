// The user-interface kinds; see the header.
#include "kinds/ui/visible.h"

#include "kinds/ui/visibility.h"

void SCSetVisibleAction::_bind_methods() {
	using K = SCSetVisibleAction;
	about<K>(
			"Show or hide anything, such as a menu, a panel, a health bar or a sprite. With a fade it slides in or out "
			"and does not pop. A fade goes from how see-through it is now to how it was designed, so a panel made half "
			"see-through comes back half see-through. Starting a fade ends one still running on the same node, and "
			"showing something already shown or hiding something already hidden does nothing. Blink Every keeps it "
			"flashing for as long as the state runs, for an alarm light or a warning. The action then never finishes, "
			"the way one on Every Tick does not, and leaving the state puts it back as it was before.");
	setting<&K::node_path>("The node to show or hide. Leave empty for Self, the node this Machine works on.");
	setting<&K::what>(choices<K::What>({{"SHOW", "Show"}, {"HIDE", "Hide"}, {"TOGGLE", "Toggle"}}),
			"Show it, hide it, or flip whichever it is now.");
	setting<&K::fade_seconds>(seconds(),
			"Seconds to fade over. Zero shows or hides it at once. A 3D node has no fade, so it is shown or hidden at "
			"once.")
			.shown_if([](const K &k) { return k.blink_every <= 0; });
	setting<&K::block_input_when_hidden>(
			"Also stop it, and the buttons in it, answering the mouse and the keyboard while it fades away and while "
			"hidden, so a menu on its way out cannot be clicked twice. Shown again, it answers as it was set to.");
	setting<&K::blink_every>(seconds(),
			"Keep flipping it between shown and hidden, this many seconds apart, for as long as the state runs. It "
			"suits an alarm light, or a warning that flashes. It starts the way Show, Hide or Toggle says. Zero shows "
			"or hides it once. Leaving the state puts it back as it was before the blinking began.");

	ClassDB::bind_method(D_METHOD("_say_cannot", "m", "index"), &K::_say_cannot);
	const StringName owner = "SCSetVisibleAction";
	ClassDB::bind_static_method(
			owner, D_METHOD("fade"), +[] { return SC_FADE; });
	ClassDB::bind_static_method(
			owner, D_METHOD("fading_in"), +[] { return SC_FADING_IN; });
	ClassDB::bind_static_method(
			owner, D_METHOD("alpha"), +[] { return SC_ALPHA; });
	ClassDB::bind_static_method(
			owner, D_METHOD("mouse"), +[] { return SC_MOUSE_FILTER; });
	ClassDB::bind_static_method(
			owner, D_METHOD("input_inside"), +[] { return SC_INPUT_INSIDE; });
	ClassDB::bind_static_method(
			owner, D_METHOD("watching"), +[] { return SC_INPUT_WATCH; });
}

String SCSetVisibleAction::_summary() const {
	const String node = name_in_line(node_path, "Self");
	if (what < SHOW || what > TOGGLE) {
		return "";
	}
	if (blink_every > 0) {
		return vformat("Blink %s every %s s", node, number(blink_every));
	}
	const String line =
			what == TOGGLE ? vformat("Show or hide %s", node) : vformat("%s %s", what == SHOW ? "Show" : "Hide", node);
	return fade_seconds > 0 ? line + vformat(" over %s s", number(fade_seconds)) : line;
}

bool SCSetVisibleAction::_finishes_as_it_starts() const {
	return fade_seconds <= 0 && blink_every <= 0 && is_typed_in("fade_seconds") && is_typed_in("blink_every");
}

String SCSetVisibleAction::_holds_its_state() const {
	return blink_every > 0 && is_typed_in("blink_every") ? "Move on with an event sent after a Delay" : "";
}

void SCSetVisibleAction::_say_cannot(SCMachineBase *m, int index) {
	const Node *node = node_of(m, node_path);
	if (node) {
		complain(m, index,
				"%s is never drawn, so there is nothing to show or hide. Pick a Control, a Node2D, a Node3D or a "
				"CanvasLayer under Node.",
				node->get_name());
	} else {
		complain(m, index,
				"there is no node at %s to show or hide. Pick a Control, a Node2D, a Node3D or a CanvasLayer under "
				"Node.",
				name_in_line(node_path, "Self"));
	}
}
