// Notes on nodes what has become of them; see the header.
#include "kinds/lasting_changes.h"

#include "common/names.h"
#include "common/nodes.h"
#include "world/passing.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

static bool is_of_world(const Object *p_node) {
	return Object::cast_to<Node2D>(p_node) || Object::cast_to<Node3D>(p_node);
}

static void note_before(Object *p_node, const StringName &p_what, const Variant &p_value) {
	const StringName &changed = SC_NAME("tallowmere_changed_for_good");
	if (!p_node->has_meta(changed)) {
		p_node->set_meta(changed, Dictionary());
	}
	Dictionary before = p_node->get_meta(changed);
	if (!before.has(p_what)) {
		before[p_what] = p_value;
	}
}

void note_lasting_change(Object *p_node, const StringName &p_property) {
	if (is_of_world(p_node) || p_property == SC_NAME("process_mode")) {
		note_before(p_node, p_property, at_rest(p_node, p_property));
	}
}

void note_lasting_membership(Node *p_node, const StringName &p_group) {
	note_before(p_node, "group:" + String(p_group), p_node->is_in_group(p_group));
}
