// A character's senses; see the header.
#include "world/senses.h"

#include "common/addon_script.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/values.h"
#include "sc_native_actions.h"
#include "world/bodies.h"

#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

static SCAddonScript senses("senses.gd");
static SCAddonScript move_script("tallowmere_move.gd");

bool is_senses(const Node *p_node) { return senses.is_script_of(p_node); }

Node *senses_of(const Node *p_body) {
	const int count = p_body && senses.get() ? p_body->get_child_count() : 0;
	for (int i = 0; i < count; i++) {
		if (Node *child = p_body->get_child(i); is_senses(child)) {
			return child;
		}
	}
	return nullptr;
}

bool is_line_clear(Node *p_viewer, const Variant &p_from, const Variant &p_to, Node *p_other, int64_t p_mask,
		const Array &p_ignored) {
	return senses.call(SC_NAME("line_is_clear"), p_viewer, p_from, p_to, p_other, p_mask, p_ignored);
}

// ---- Which way a creature looks ----

Vector2 last_heading(const Node *p_body) {
	Script *script = move_script.get();
	const Dictionary headings = script ? script->get(SC_NAME("_heading")) : Variant();
	return headings.get((int64_t)p_body->get_instance_id(), Vector2());
}

Variant looks_along(const Node *p_body) {
	if (const Node3D *deep = Object::cast_to<Node3D>(p_body)) {
		return -deep->get_global_basis().get_column(2).normalized();
	}
	const Node2D *flat = Object::cast_to<Node2D>(p_body);
	if (!flat) {
		return Variant();
	}
	const bool is_seen_from_above = !flat->has_meta(SC_NAME("tallowmere_side_on"));
	const Vector2 heading = is_seen_from_above && flat->get_rotation() == 0 ? last_heading(flat) : Vector2();
	if (heading != Vector2()) {
		return heading;
	}
	const double angle = is_seen_from_above ? facing_angle_2d(flat, SCFront::X_AXIS) : 0;
	return Vector2(1, 0).rotated((float)(faces_left(flat) ? angle + FULL_TURN / 2 : angle));
}

static Variant looks_along_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, Variant());
	return looks_along(live_node(p_arguments[0]));
}

SC_NATIVES(looks) { register_native_helper("looks_along", &looks_along_helper); }
