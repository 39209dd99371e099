// The conditions about a node; see the header.
#include "kinds/conditions/nodes.h"

static const char *under(bool recursive) { return recursive ? "under" : "straight under"; }

// ---- Node ----

void SCNodeCondition::_bind_methods() {
	using K = SCNodeCondition;
	about<K>("Ask about a node. Is it still there, is it in a group, is it the one a variable is holding? Use it to "
			 "notice a target dying or a pickup vanishing. A path goes on to mean a node that the game has moved under "
			 "another one, so to ask who has it, take Is Child Of.");
	setting<&K::node_path>("Node to ask about. Leave empty for the node held in the variable below, else Self.");
	setting<&K::node_variable>("Read the node from this variable instead of the path.");
	setting<&K::test>(choices<K::Test>({{"EXISTS", "Exists"}, {"IN_GROUP", "In Group"}, {"IS_VISIBLE", "Is Visible"}}),
			"What to ask.");
	setting<&K::group>("The group that the node may be in. Used by In Group." SC_JOIN_GROUP)
			.shown_for<&K::test>({IN_GROUP});
}

String SCNodeCondition::_summary() const {
	const String node = node_variable.is_empty() ? name_in_line(node_path, "Self") : String(node_variable);
	if (test == IN_GROUP) {
		return vformat("%s is in %s", node, group);
	}
	return vformat(test == IS_VISIBLE ? "%s is visible" : "%s still exists", node);
}

// ---- Is Child Of ----

void SCIsChildOfCondition::_bind_methods() {
	using K = SCIsChildOfCondition;
	about<K>("True when a node is somewhere under another node, as with a crate riding on the lift, a sword held in "
			 "the hand, a card in the hand and not in the deck, or the body a bullet hit being part of the player. "
			 "Anywhere under counts, however many steps down, as Godot's is_ancestor_of asks. Untick Recursive and "
			 "only a node straight under it counts. A node is never under itself. Reparent moves a node under "
			 "another.");
	setting<&K::node_path>("The node asked about. Leave empty for Self, the node this Machine works on. Use Node Path "
						   "Variable to ask about the node in a variable, such as what was hit.");
	setting<&K::parent_path>(
			"The node it may be under, such as the lift, the hand or the player. Pick Self for \"is it part of me?\".");
	setting<&K::recursive>(
			"Count it however many steps down it is. Off, only a node straight under Parent counts, its child.");
	ClassDB::bind_method(D_METHOD("_warn_is_child_of", "m", "which"), &K::_warn_is_child_of);
}

String SCIsChildOfCondition::_summary() const {
	return vformat(
			"%s is %s %s", name_in_line(node_path, "Self"), under(recursive), name_in_line(parent_path, not_picked()));
}

void SCIsChildOfCondition::_warn_is_child_of(SCMachineBase *m, int which) {
	if (which == NO_PARENT_PICKED) {
		say_warning(vformat("Is Child Of on %s has no Parent picked, so the answer is no. Pick the node it may be "
							"under.",
				name_of(m)));
	} else {
		say_warning(vformat("Is Child Of on %s: %s points at nothing, so the answer is no. Pick a node there.",
				name_of(m), which == NO_NODE ? "Node" : "Parent"));
	}
}

// ---- Has Child Of Type ----

void SCHasChildOfTypeCondition::_bind_methods() {
	using K = SCHasChildOfTypeCondition;
	about<K>("True when a node has a node of a kind under it. Think of an enemy that can only be hurt while it has a "
			 "Hurt Box, a chest that is a shop while it has an Inventory, a model that plays clips only when it has an "
			 "AnimationPlayer, or a door with a Timer still counting down under it. The kind is Godot's own, such as "
			 "AnimationPlayer or Area2D, one of TallowMere's nodes, such as Hurt Box or Inventory, or a class from "
			 "your project. A kind built on the one asked about counts too, the way Godot's find_children counts it, "
			 "so a CharacterBody2D is a PhysicsBody2D.");
	setting<&K::node_path>("The node to look under. Leave empty for Self, the node this Machine works on.");
	setting<&K::type>(
			"The kind of node to look for, picked from a list. It can be Godot's own (such as AnimationPlayer), "
			"TallowMere's (such as Hurt Box), or a class_name class from your project.");
	setting<&K::recursive>(
			"Look all the way down, under its children too. Off, only the nodes straight under it count.");
	ClassDB::bind_method(D_METHOD("_warn_has_child_of_type", "m", "which"), &K::_warn_has_child_of_type);
}

String SCHasChildOfTypeCondition::_summary() const {
	const String kind = String(type).strip_edges();
	return vformat("%s has a %s %s it", name_in_line(node_path, "Self"), name_or_pick_one(kind), under(recursive));
}

void SCHasChildOfTypeCondition::_warn_has_child_of_type(SCMachineBase *m, int which) {
	if (which == NO_NODE) {
		say_warning(vformat("Has Child Of Type on %s: there is no node here to look under, so the answer is no. Pick "
							"one under Node.",
				name_of(m)));
	} else if (which == NO_TYPE) {
		say_warning(vformat("Has Child Of Type on %s has no kind of node picked, so the answer is no. Pick one under "
							"Type, such as AnimationPlayer.",
				name_of(m)));
	} else {
		say_warning(vformat("Has Child Of Type on %s: there is no kind of node called %s, so the answer is always no. "
							"Pick one from the list beside Type.",
				name_of(m), type));
	}
}

// ---- Property ----

void SCPropertyCondition::_bind_methods() {
	using K = SCPropertyCondition;
	about<K>("Compare any property of any node with a value. It can be visible, a position, a setting of another "
			 "plugin's node, or anything the node has.");
	setting<&K::node_path>("Node to read. Leave empty for Self, the node this Machine works on.");
	setting<&K::property>(
			"The property to look at, picked from the list of what the node has. A colon reaches inside one, as in "
			"\"position:y\".");
	setting<&K::test>(choices<K::Test>({{"EQUALS", "Equals"}, {"NOT_EQUALS", "Not Equals"}, {"GREATER", "Greater"},
							  {"LESS", "Less"}, {"IS_TRUE", "Is True"}, {"IS_FALSE", "Is False"}}),
			"How to compare it.");
	setting<&K::value>(anything(Variant::BOOL), "What to compare it with. Ignored by Is True and Is False.");
	ClassDB::bind_method(D_METHOD("_warn_property", "m", "which", "node"), &K::_warn_property);
}

String SCPropertyCondition::_summary() const {
	const String words = choice_in_words(get_class_static(), "Test", test).to_lower();
	return test == IS_TRUE || test == IS_FALSE ? vformat("%s %s", property, words)
											   : vformat("%s %s %s", property, words, said(value));
}

void SCPropertyCondition::_warn_property(SCMachineBase *m, int which, Node *node) {
	if (which == NO_NODE) {
		say_warning(vformat("Property check on %s: %s points at nothing, so the answer is no. Pick the node under "
							"Node.",
				name_of(m), with_what_is_held(name_in_line(node_path, "Self"), this, m)));
	} else if (which == IS_A_METHOD) {
		say_warning(vformat("Property check on %s asks about \"%s\", which is something %s does rather than something "
							"it has, so there is nothing to look at. Pick from the list beside the box. If the thing "
							"you want is only ever done, another check asks it. On The Floor is Touching's, for one.",
				name_of(m), property, name_of(node)));
	} else if (which == NO_SUCH_PROPERTY) {
		say_warning(vformat("Property check on %s asks about \"%s\", but %s has no property called that. Pick from the "
							"list beside the box, which shows what it really has.",
				name_of(m), property, name_of(node)));
	}
}
