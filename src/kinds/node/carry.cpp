// The Carry kind; see the header.
#include "kinds/node/carry.h"

void SCCarryAction::_bind_methods() {
	using K = SCCarryAction;
	about<K>("Pick something up and carry it, then put it down or throw it. It could be a crate, a key, a ball or a "
			 "torch. What is carried moves with whatever carries it, as if held, and stops bumping into things while "
			 "it is held. Works in 2D and in 3D. Put a Marker3D or Marker2D where the hand is and set Carried By to "
			 "it, or leave Carried By empty to carry it at Self. What is held over the head lands there when it is put "
			 "down. To put it down in front, pick it up with a marker there first. To lay it on a table or an altar, "
			 "let Move To, without Relative, bring it there before Put Down. Flip Sprite does not take a hand to the "
			 "other side. As the character turns, pick the thing up again with a marker there. A door does not feel a "
			 "key that is held. Let a Check on Every Frame ask whether one is near, with a Distance condition. Whoever "
			 "picks up what he touches has it back at once after Put Down or Throw. Let a Wait follow in the same "
			 "state. What was a child of a cart is that again after Put Down, wherever it lies, and leaves with the "
			 "cart. Let Reparent follow, with Wait For Previous ticked. Whoever a ferry has carried falls through its "
			 "deck when put down: let them ride, as on any AnimatableBody, or take Reparent instead. Nobody is hurt "
			 "while they are carried: give a horse a Hurt Box of its own that is on while it is ridden (Enable Node), "
			 "and make health global. For what is held, a path that only leads up, such as ../.., begins at the hand.");
	setting<&K::change>(choices<K::Change>({{"PICK_UP", "Pick Up"}, {"PUT_DOWN", "Put Down"}, {"THROW", "Throw"}}),
			"What to do. Put it down before Queue Free removes who holds it, or it is gone with them.");
	setting<&K::node_path>(
			"What gets picked up, put down or thrown. This is often a node variable, such as the thing just touched.");
	setting<&K::carried_by_path>(
			"What carries it, such as a marker at the character's hand, for Pick Up. Leave empty for Self, the node "
			"this Machine works on.")
			.shown_for<&K::change>({PICK_UP});
	setting<&K::snap_to_the_hand>(
			"Move it to the carrier's hand as it is picked up. Off keeps it where it is, carried from there.")
			.shown_for<&K::change>({PICK_UP});
	setting<&K::throw_speed>("throw", anything(Variant::VECTOR3),
			"How hard it is thrown, for Throw, in the directions the carrier faces. In 3D, forward is minus Z and up "
			"is Y, in metres a second. In 2D, forward is X and down is Y, in pixels a second.")
			.shown_for<&K::change>({THROW});
	ClassDB::bind_method(
			D_METHOD("_warn_carry", "m", "index", "which", "thing"), &K::_warn_carry, DEFVAL((Object *)nullptr));
}

String SCCarryAction::_summary() const {
	const char *line = change == PUT_DOWN ? "Put down %s" : change == THROW ? "Throw %s" : "Pick up %s";
	return vformat(line, name_in_line(node_path, not_picked()));
}

void SCCarryAction::_warn_carry(SCMachineBase *m, int index, int which, Node *thing) {
	if (which == NO_NODE) {
		static const char *const words[] = {"pick up", "put down", "throw"};
		if (change < PICK_UP || change > THROW) {
			return;
		}
		complain(m, index,
				"%s, so there is nothing to %s. Pick it under Node, often a node variable such as the thing just "
				"touched.",
				node_path.is_empty() ? String("no node is picked") : vformat("there is no node at %s", node_path),
				words[change]);
	} else if (which == NO_HAND && thing) {
		complain(m, index,
				"there is no node at %s to carry %s, so it is not picked up. Pick the hand under Carried By, or leave "
				"it empty for Self.",
				carried_by_path, name_of(thing));
	} else if (which == CARRIES_ITSELF && thing) {
		complain(m, index, "%s cannot carry itself, so it is not picked up. Pick something else under Carried By.",
				name_of(thing));
	} else if (thing) {
		complain(m, index,
				"%s is a %s, which has no speed of its own, so it is let go but cannot fly. Throw a RigidBody, or a "
				"CharacterBody with a Move Character of its own.",
				name_of(thing), thing->get_class());
	}
}
