// Facing and turning as the add-on's scripts reach them by name, each with its arguments in an Array.
#include "common/nodes.h"
#include "sc_native_actions.h"
#include "world/bodies.h"

using namespace godot;

static Variant faces_left_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, false);
	return faces_left(live_node(p_arguments[0]));
}

/// Of a node that may be marked to face left.
static Variant facing_angle_2d_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, 0.0);
	const Node2D *node = Object::cast_to<Node2D>(live_object(p_arguments[0]));
	return node ? marked_facing_angle_2d(node) : 0.0;
}

static Variant turn_toward_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 3, Variant());
	turn_toward(live_node(p_arguments[0]), p_arguments[1], p_arguments[2]);
	return Variant();
}

SC_NATIVES(facing) {
	register_native_helper("faces_left", &faces_left_helper);
	register_native_helper("facing_angle_2d", &facing_angle_2d_helper);
	register_native_helper("turn_toward", &turn_toward_helper);
}
