// The conditions about where a node stands in the scene tree; see the header.
#include "kinds/conditions/nodes.h"

SC_KIND_CLASS(SCHasChildOfTypeCondition);

static const char *under(bool recursive) { return recursive ? "under" : "straight under"; }

// ---- Has Child Of Type ----

void SCHasChildOfTypeCondition::_bind_methods() {
	using K = SCHasChildOfTypeCondition;
	about<K>("True when a node has a node of a kind under it. Think of an enemy that can only be hurt while it has a "
			 "Hurt Box, a chest that is a shop while it has an Inventory, a model that plays clips only when it has an "
			 "AnimationPlayer, or a door with a Timer still counting down under it. The kind is Godot's own, such as "
			 "AnimationPlayer or Area2D, one of TallowMere's nodes, such as Hurt Box or Inventory, or a class from "
			 "your project. A kind built on the one asked about counts too, the way Godot's find_children counts it, "
			 "so a CharacterBody2D is a PhysicsBody2D.");
	setting<&K::node_path>(
			"node_path", "The node to look under. Leave empty for Self, the node this Machine works on.");
	setting<&K::type>("type",
			"The kind of node to look for, picked from a list. It can be Godot's own (such as AnimationPlayer), "
			"TallowMere's (such as Hurt Box), or a class_name class from your project.");
	setting<&K::recursive>(
			"recursive", "Look all the way down, under its children too. Off, only the nodes straight under it count.");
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
