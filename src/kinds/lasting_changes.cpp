// Notes on nodes what has become of them; see the header.
#include "kinds/lasting_changes.h"

#include "common/names.h"
#include "common/nodes.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

void note_lasting_change(Object *p_node, const StringName &p_property) {
	if (!Object::cast_to<Node2D>(p_node) && !Object::cast_to<Node3D>(p_node)) {
		return;
	}
	const StringName &changed = SC_NAME("tallowmere_changed_for_good");
	if (!p_node->has_meta(changed)) {
		p_node->set_meta(changed, Dictionary());
	}
	Dictionary before = p_node->get_meta(changed);
	if (!before.has(p_property)) {
		before[p_property] = p_node->get(p_property);
	}
}

const StringName &seen_at_rest_key() { return SC_NAME("tallowmere_seen_at_rest"); }
