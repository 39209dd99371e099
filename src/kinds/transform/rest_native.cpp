// Where nodes are when nothing shakes them, for scenes that are saved: a kick or a nod would stay on a node for good.
#include "common/helper_of.h"
#include "kinds/transform/kicks.h"
#include "sc_native_actions.h"
#include "world/added_to_place.h"

namespace {

Variant transform_at_rest(const Node *node) {
	if (!node) {
		return Variant();
	}
	const SCWithoutKicks own(node);
	const Node3D *deep = Object::cast_to<Node3D>(node);
	if (!deep || !deep->has_meta(sway_key())) {
		return node->get(SC_NAME("transform"));
	}
	return Transform3D(deep->get_basis(), place_without_sway(deep, deep->get_meta(sway_key())));
}

bool put_at_rest(Node *node, const Variant &transform) {
	if (node) {
		const SCWithoutKicks own(node);
		node->set(SC_NAME("transform"), transform);
	}
	return node != nullptr;
}

} // namespace

SC_NATIVES(rest) {
	register_native_helper("transform_at_rest", &helper_of<&transform_at_rest>);
	register_native_helper("put_at_rest", &helper_of<&put_at_rest>);
}
