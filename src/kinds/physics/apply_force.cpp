// The Apply Force kind; see the header.
#include "kinds/physics/apply_force.h"

#include "kinds/summary_parts.h"

void SCApplyForceAction::_bind_methods() {
	using K = SCApplyForceAction;
	about<K>("Push a physics body, for a shove, a jump, a wind or an explosion: with a steady force that adds a little "
			 "every physics frame it runs, with an impulse that adds in one go, or with a torque that turns it. It "
			 "works on a RigidBody and on a CharacterBody, in 2D and 3D. A character has its velocity changed instead, "
			 "as for a knockback, and Torque does nothing to it.");
	setting<&K::node_path>("The body to push. Leave empty for Self, the node this Machine works on.");
	setting<&K::kind>(choices<K::Kind>({{"FORCE", "Force"}, {"IMPULSE", "Impulse"}, {"TORQUE", "Torque"}}),
			"How it pushes. Force pushes a little every physics frame it runs, so it needs Run Mode set to Every "
			"Frame. Impulse pushes in one go. Torque turns the body.");
	setting<&K::force>(anything(Variant::VECTOR3),
			"Direction and strength, in global space unless Local Space is on. 2D uses X and Y only. For a ball that "
			"rolls by the keys in 3D, let Expression make it of what Get Input Vector stores: "
			"Vector3(move.x, 0, move.y) * 10. For Torque in 3D, the three numbers are the turn about each axis.")
			.shown_if([](const K &k) { return !k.is_one_number(); });
	setting<&K::spin>(
			"How hard a 2D body is turned, for Torque. Above zero turns it clockwise, below zero the other way.")
			.shown_if([](const K &k) { return k.kind == TORQUE && (!shown_on_2d_known() || shown_on_2d(&k)); });
	setting<&K::strength_variable>(
			"Read the strength from this variable, keeping the direction of Force. Empty uses Force unchanged.")
			.shown_if([](const K &k) { return !k.is_one_number(); });
	setting<&K::local_space>(
			"Treat the direction as the body's own, so up means the body's up. A 2D character "
			"whose picture looks left isn't turned by that. To lunge where it looks, take Dash, The Way It Is Facing.");
	ClassDB::bind_method(D_METHOD("_warn_apply_force", "m", "index", "which", "node"), &K::_warn_apply_force);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("kind_words"), &K::kind_words);
}

TypedArray<String> SCApplyForceAction::kind_words() {
	TypedArray<String> words;
	for (const Kind each : {FORCE, IMPULSE, TORQUE}) {
		words.push_back(choice_in_words(get_class_static(), "Kind", each));
	}
	return words;
}

String SCApplyForceAction::_summary() const {
	const String word = choice_in_words(get_class_static(), "Kind", kind);
	const String place = on_node(node_path);
	if (is_one_number()) {
		return vformat("Torque %s%s", number(spin), place);
	}
	if (strength_variable.is_empty()) {
		return vformat("%s %s%s", word, said(force), place);
	}
	Variant direction = force;
	if (force.get_type() == Variant::VECTOR2) {
		direction = ((Vector2)force).normalized();
	} else if (force.get_type() == Variant::VECTOR3) {
		direction = ((Vector3)force).is_finite() ? ((Vector3)force).normalized() : Vector3();
	}
	return vformat("%s along %s at [%s]%s", word, said(direction), strength_variable, place);
}

void SCApplyForceAction::_warn_apply_force(SCMachineBase *m, int index, int which, Node *node) {
	if (which == FORCE_ONLY_ONCE) {
		complain(m, index,
				"Kind Force on Once pushes for one physics step only, which barely moves anything. Set Run Mode to "
				"Every Frame for a steady push, or pick Impulse for one sudden shove.");
	} else if (which == NO_BODY) {
		const String problem = node ? vformat("%s is not a RigidBody or a CharacterBody", node->get_name())
									: String("Node points at nothing");
		complain(m, index, "%s, so nothing is pushed. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node.",
				problem);
	} else if (which == CHARACTER_CANNOT_TURN && node) {
		complain(m, index,
				"%s is a character body, which Torque cannot turn. Turn it with Rotate To or Rotate instead.",
				node->get_name());
	}
}
