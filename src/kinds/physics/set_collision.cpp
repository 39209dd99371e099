// The Set Collision kind; see the header.
#include "kinds/physics/set_collision.h"

#include "world/collision_shapes.h"

#include <godot_cpp/classes/project_settings.hpp>

void SCSetCollisionAction::_bind_methods() {
	using K = SCSetCollisionAction;
	about<K>("Switch a node's collision on or off, or change which layers it is on and which it bumps into, with the "
			 "layers picked by name, such as World, Player, Enemies and Pickups. A ghost walks through walls, a player "
			 "drops through a platform, a door stops blocking once it is open, a pickup stops being picked up twice. "
			 "Give it a time and it changes back on its own.");
	setting<&K::node_path>(
			"The node. Leave empty for Self, the node this Machine works on. Everything under it with collision is "
			"changed too, but not another body inside it.");
	setting<&K::change>(
			choices<K::Change>({{"DISABLE", "Disable"}, {"ENABLE", "Enable"},
					{"ADD_COLLISION_LAYER", "Add Collision Layer"},
					{"REMOVE_COLLISION_LAYER", "Remove Collision Layer"}, {"ADD_COLLISION_MASK", "Add Collision Mask"},
					{"REMOVE_COLLISION_MASK", "Remove Collision Mask"}}),
			"What to do.");
	setting<&K::layers>(
			layers_3d(), "The layers, by name, such as World, Player, Enemies, Pickups, or one of your own.")
			.shown_if([](const K &k) { return k.change >= ADD_COLLISION_LAYER; });
	setting<&K::for_seconds>(seconds(),
			"Change it back after this many seconds, as a player drops through a platform and then stands on platforms "
			"again. Zero leaves it changed. Doing the same once more meanwhile doesn't make it last longer: for that, "
			"change it back first, in an action above this one.");
	const StringName &self = get_class_static();
	ClassDB::bind_static_method(self, D_METHOD("shapes_of", "node"), &shapes_of);
	ClassDB::bind_static_method(self, D_METHOD("bodies_of", "node"), &bodies_of);
	ClassDB::bind_static_method(self, D_METHOD("wake_what_rests_on", "shapes"), &wake_what_rests_on);
	ClassDB::bind_static_method(self, D_METHOD("all_shapes_in", "node"), &all_shapes_in);
	ClassDB::bind_static_method(self, D_METHOD("layer_list", "bits", "in_2d"), &K::layer_list);
	ClassDB::bind_method(D_METHOD("_warn_set_collision", "m", "index", "which", "node"), &K::_warn_set_collision);
}

String SCSetCollisionAction::layer_list(int64_t bits, bool in_2d) {
	constexpr int MOST = 32;
	PackedStringArray names;
	for (int layer = 1; layer <= MOST; layer++) {
		if (bits & int64_t(1) << (layer - 1)) {
			const String name = ProjectSettings::get_singleton()->get_setting(
					vformat("layer_names/%s_physics/layer_%d", in_2d ? "2d" : "3d", layer), "");
			names.push_back(name.is_empty() ? String::num_int64(layer) : name);
		}
	}
	return names.is_empty() ? String("none") : String(", ").join(names);
}

String SCSetCollisionAction::_summary() const {
	const String node = name_in_line(node_path);
	const String tail = for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String();
	const String named = layer_list(layers, shown_on_2d(this));
	switch (change) {
		case DISABLE: return vformat("Collision off for %s%s", node, tail);
		case ENABLE: return vformat("Collision on for %s%s", node, tail);
		case ADD_COLLISION_LAYER: return vformat("Put %s on layers %s%s", node, named, tail);
		case REMOVE_COLLISION_LAYER: return vformat("Take %s off layers %s%s", node, named, tail);
		case ADD_COLLISION_MASK: return vformat("%s bumps into layers %s%s", node, named, tail);
		default: return vformat("%s passes through layers %s%s", node, named, tail);
	}
}

void SCSetCollisionAction::_warn_set_collision(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_NODE) {
		complain(m, index, "Node points at nothing, so no collision is changed. Pick the node under Node.");
	} else if (node) {
		say_warning(vformat("Set Collision on %s: %s has no collision%s.", name_of(m), node->get_name(),
				which == NO_SHAPE ? " shape to switch" : " to put on layers"));
	}
}
