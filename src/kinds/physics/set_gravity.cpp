// The Set Gravity kind; see the header.
#include "kinds/physics/set_gravity.h"

void SCSetGravityAction::_bind_methods() {
	using K = SCSetGravityAction;
	about<K>("Change gravity for one character or physics body. Make it lighter on the moon, heavier underwater, or "
			 "turn the world upside down so it falls to the ceiling and walks on it. Jump and Move Character follow "
			 "the change by themselves, so a jump is still as high as it says.");
	setting<&K::node_path>("The character or physics body. Leave empty for Self, the node this Machine works on.");
	setting<&K::change>(choices<K::Change>({{"GRAVITY_SCALE", "Gravity Scale"}, {"UPSIDE_DOWN", "Upside Down"},
								{"RIGHT_WAY_UP", "Right Way Up"}, {"FLIP", "Flip"}}),
			"What to change.");
	setting<&K::strength>(range("0,10,0.01,or_greater,hide_slider"),
			"How strong gravity is for it, for Gravity Scale. 1 is usual, and 0 floats. A number below 0 counts as the "
			"same above it, because Upside Down is what makes it fall up.")
			.shown_for<&K::change>({GRAVITY_SCALE});
	setting<&K::turn_picture>(
			"Also turn its picture upside down, so a character on the ceiling stands on its feet. 2D only.")
			.shown_if([](const K &k) { return k.change != GRAVITY_SCALE; });
	setting<&K::reset_on_exit>(
			"When the state ends, put its gravity back the way it was before. This suits a glide, a hover, a magnet's "
			"hold or a room with less gravity, which last only while the state does.");
	ClassDB::bind_method(D_METHOD("apply", "body"), &K::apply);
	ClassDB::bind_method(D_METHOD("_warn_set_gravity", "m", "index", "which", "body"), &K::_warn_set_gravity);
}

void SCSetGravityAction::apply(Node *body) { sc_native_helper("set_gravity_apply", Array::make(this, body)); }

String SCSetGravityAction::_summary() const {
	const String body = name_in_line(node_path);
	const String tail = reset_on_exit ? ", until the state ends" : "";
	switch (change) {
		case UPSIDE_DOWN: return vformat("%s falls up%s", body, tail);
		case RIGHT_WAY_UP: return vformat("%s falls down%s", body, tail);
		case GRAVITY_SCALE: return vformat("Gravity for %s at %s times usual%s", body, number(strength), tail);
		default: return vformat("Flip gravity for %s%s", body, tail);
	}
}

void SCSetGravityAction::_warn_set_gravity(SCMachineBase *m, int index, int which, Node *body) {
	if (which == NO_NODE && m) {
		complain(m, index,
				"Node points at nothing, so no gravity is changed. Pick a character or physics body under Node.");
	} else if (which == NO_BODY && body) {
		say_warning(vformat("Set Gravity: %s is not a character or physics body.", body->get_name()));
	}
}
