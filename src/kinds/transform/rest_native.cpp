// Where nodes are when nothing shakes them, for scenes that are saved: a kick or a nod would stay on a node for good.
#include "common/helper_of.h"
#include "common/names.h"
#include "kinds/transform/kicks.h"
#include "sc_native_actions.h"

namespace {

Variant transform_at_rest(const Node *node) {
	return node ? without_kicks(node, [&] { return node->get(SC_NAME("transform")); }) : Variant();
}

bool put_at_rest(Node *node, const Variant &transform) {
	if (node) {
		without_kicks(node, [&] { node->set(SC_NAME("transform"), transform); });
	}
	return node != nullptr;
}

} // namespace

SC_NATIVES(rest) {
	register_native_helper("transform_at_rest", &helper_of<&transform_at_rest>);
	register_native_helper("put_at_rest", &helper_of<&put_at_rest>);
}
