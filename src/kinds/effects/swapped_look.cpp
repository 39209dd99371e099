// Nodes whose material is swapped; see the header.
#include "kinds/effects/swapped_look.h"

#include "common/nodes.h"
#include "kinds/effects/set_material.h"

#include <godot_cpp/classes/geometry_instance3d.hpp>

static const StringName &before_key() { return SC_NAME("tallowmere_material_before"); }
static const StringName &timed_key() { return SC_NAME("tallowmere_material_timed"); }

/// The property that holds a node's look.
static const StringName &look_of(const Node *node) {
	return Object::cast_to<GeometryInstance3D>(node) ? SC_NAME("material_override") : SC_NAME("material");
}

void swap_look(Node *node, const Ref<Material> &look) {
	if (!node->has_meta(before_key())) {
		node->set_meta(before_key(), Array::make(node->get(look_of(node))));
	}
	node->set(look_of(node), look);
	node->remove_meta(timed_key());
}

void put_back_look(Node *node) {
	if (!node->has_meta(before_key())) {
		return;
	}
	const Array before = node->get_meta(before_key());
	node->set(look_of(node), before.is_empty() ? Variant() : before[0]);
	node->remove_meta(before_key());
	node->remove_meta(timed_key());
}

void set_timed_swap(Node *node, int64_t swap) { node->set_meta(timed_key(), swap); }
bool is_in_timed_swap(const Node *node, int64_t swap) { return node->get_meta(timed_key(), -1) == Variant(swap); }

void end_copied_flashes(Node *copy) {
	for (const Variant &drawn : SCSetMaterialAction::drawn_under(copy, true)) {
		if (live_node(drawn)->has_meta(timed_key())) {
			put_back_look(live_node(drawn));
		}
	}
}
