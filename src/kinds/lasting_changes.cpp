// Notes on nodes what has become of them; see the header.
#include "kinds/lasting_changes.h"

#include "common/names.h"
#include "common/nodes.h"
#include "kinds/timed_change.h"
#include "kinds/ui/visibility.h"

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
		note_before(p_node, p_property, p_node->get(p_property));
	}
}

void note_lasting_membership(Node *p_node, const StringName &p_group) {
	note_before(p_node, "group:" + String(p_group), p_node->is_in_group(p_group));
}

static const StringName &color_goal() { return SC_NAME("tallowmere_color_goal"); }

Color lasting_color(Node *p_node, const StringName &p_property) {
	if (!p_node) {
		return Color();
	}
	if (is_changing(p_node, color_change_key())) {
		const Array goal = p_node->get_meta(color_goal(), Array());
		if (goal.size() == 2 && goal[0] == Variant(p_property)) {
			return goal[1];
		}
	}
	Color color = p_node->get(p_property);
	if (p_property == SC_NAME("modulate")) {
		// A Hurt Box has dimmed it, or Set Visible fades it.
		color.a = p_node->get_meta(SC_NAME("tallowmere_undimmed"), p_node->get_meta(SC_ALPHA, color.a));
	}
	return color;
}

void note_lasting_color(Node *p_node, const StringName &p_property, const Color &p_goal) {
	if (is_of_world(p_node)) {
		note_before(p_node, p_property, lasting_color(p_node, p_property));
	}
	p_node->set_meta(color_goal(), Array::make(p_property, p_goal));
}

const StringName &color_change_key() { return SC_NAME("tallowmere_modulate_tween"); }

const StringName &seen_at_rest_key() { return SC_NAME("tallowmere_seen_at_rest"); }
