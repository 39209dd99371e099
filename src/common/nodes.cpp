// The shared questions about nodes, and the cached reader of settings; see the header.
#include "common/nodes.h"

#include "common/callable.h"
#include "common/ids.h"
#include "common/internal_nodes.h"
#include "common/name_map.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/core/object.hpp>

// ---- Places ----

static SCPlace place_2d(const Vector2 &p_at) { return {Vector3(p_at.x, p_at.y, 0), true}; }

SCPlace node_position(const Node *p_node) {
	if (const Node3D *node = Object::cast_to<Node3D>(p_node)) {
		return {node->is_inside_tree() ? node->get_global_position() : Vector3()};
	}
	if (const Node2D *node = Object::cast_to<Node2D>(p_node)) {
		return place_2d(node->get_global_position());
	}
	if (const Control *control = Object::cast_to<Control>(p_node)) {
		return place_2d(control->get_global_position());
	}
	return {};
}

bool is_2d_node(const Node *p_node) { return Object::cast_to<Node2D>(p_node) || Object::cast_to<Control>(p_node); }
bool is_character(const Node *p_node) {
	return Object::cast_to<CharacterBody2D>(p_node) || Object::cast_to<CharacterBody3D>(p_node);
}

bool has_place(const Object *p_object) {
	const Node *node = Object::cast_to<Node>(p_object);
	return Object::cast_to<Node3D>(node) || is_2d_node(node);
}

Vector2 to_vector2(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I: return p_value;
		case Variant::VECTOR3:
		case Variant::VECTOR3I: {
			const Vector3 value = p_value;
			return Vector2(value.x, value.y);
		}
		case Variant::OBJECT:
			if (const Node *node = live_node(p_value)) {
				return to_vector2(node_position(node));
			}
			return Vector2();
		default: return Vector2();
	}
}

Vector3 to_vector3(const Variant &p_value) {
	switch (p_value.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I: {
			const Vector2 value = p_value;
			return Vector3(value.x, value.y, 0);
		}
		case Variant::VECTOR3:
		case Variant::VECTOR3I: return p_value;
		case Variant::OBJECT:
			if (const Node *node = live_node(p_value)) {
				return to_vector3(node_position(node));
			}
			return Vector3();
		default: return Vector3();
	}
}

void set_node_position(Node *p_node, const Variant &p_place) {
	if (Node3D *node = Object::cast_to<Node3D>(p_node)) {
		node->set_global_position(to_vector3(p_place));
	} else if (Node2D *flat = Object::cast_to<Node2D>(p_node)) {
		// The physics hears of a body's new place only if somebody has read the old one since its last step.
		(void)flat->get_global_transform();
		flat->set_global_position(to_vector2(p_place));
	} else if (Control *control = Object::cast_to<Control>(p_node)) {
		control->set_global_position(to_vector2(p_place));
	}
}

double node_distance(const Node *p_a, const Node *p_b) {
	const SCPlace a = node_position(p_a);
	const SCPlace b = node_position(p_b);
	return a.is_2d || b.is_2d ? to_vector2(a).distance_to(b) : to_vector3(a).distance_to(b);
}

// ---- Pausing ----

Node::ProcessMode effective_process_mode(const Node *p_node) {
	for (const Node *node = p_node; node; node = node->get_parent()) {
		if (node->get_process_mode() != Node::PROCESS_MODE_INHERIT) {
			return node->get_process_mode();
		}
	}
	return Node::PROCESS_MODE_INHERIT;
}

bool runs_through_pause(const Node *p_node) {
	const Node::ProcessMode mode = effective_process_mode(p_node);
	return mode == Node::PROCESS_MODE_ALWAYS || mode == Node::PROCESS_MODE_WHEN_PAUSED;
}

// ---- Objects ----

Object *live_object(const Variant &p_value) { return p_value.get_validated_object(); }

Node *live_node(const Variant &p_value) { return Object::cast_to<Node>(live_object(p_value)); }

bool is_null_or_freed(const Variant &p_value) {
	return p_value.get_type() == Variant::NIL || (p_value.get_type() == Variant::OBJECT && !live_object(p_value));
}

bool is_freed(const Variant &p_value) {
	return p_value.get_type() == Variant::OBJECT && !live_object(p_value) && ObjectID(p_value).is_valid();
}

bool is_top_of_scene(const Node *p_node) {
	return !p_node->get_parent() || (p_node->is_inside_tree() && p_node->get_tree()->get_current_scene() == p_node);
}

bool is_at_or_under(Node *p_node, const Node *p_above) { return p_node == p_above || p_above->is_ancestor_of(p_node); }

bool is_going(const Node *p_node, const Node *p_below) {
	const Node *node = p_node;
	while (node && node != p_below && !node->is_queued_for_deletion()) {
		node = node->get_parent();
	}
	return node && node != p_below;
}

bool is_root_window(const Node *p_node) { return p_node->is_inside_tree() && !p_node->get_parent(); }

bool is_busy_with_children(const Node *p_node) {
	return SCBusyParents::leaving > 0 || (p_node->is_inside_tree() && !p_node->is_node_ready());
}

static void add_later(uint64_t p_parent, Node *p_child, bool p_readable_name, Node::InternalMode p_internal) {
	when_called(p_child, "add later", [=](Node *p_added) {
		if (p_added->get_parent()) {
			return;
		}
		if (Node *parent = node_of(p_parent)) {
			parent->add_child(p_added, p_readable_name, p_internal);
		} else {
			memdelete(p_added);
		}
	}).call_deferred();
}

static Node *add_when_free(Node *p_parent, Node *p_child, bool p_readable_name, Node::InternalMode p_internal) {
	if (!p_parent) {
		memdelete(p_child);
		return nullptr;
	}
	const uint64_t parent = p_parent->get_instance_id();
	const uint64_t child = p_child->get_instance_id();
	// A child that comes as its parent leaves the tree would never leave it.
	if (!is_busy_with_children(p_parent) && !is_going(p_parent)) {
		p_parent->add_child(p_child, p_readable_name, p_internal);
	}
	// Other busy parents can't be told from free ones, and refuse the child. One that was added may be gone already.
	Node *alive = node_of(child);
	if (alive && !alive->get_parent()) {
		add_later(parent, alive, p_readable_name, p_internal);
	}
	return alive;
}

void add_child_later(Node *p_parent, Node *p_child, bool p_readable_name) {
	add_later(p_parent->get_instance_id(), p_child, p_readable_name, Node::INTERNAL_MODE_DISABLED);
}
void take_out(Node *p_node) {
	const uint64_t id = p_node->get_instance_id();
	if (Node *parent = p_node->get_parent()) {
		parent->remove_child(p_node);
	}
	if (Node *removed = node_of(id)) {
		removed->queue_free();
	}
}

Node *add_child_when_free(Node *p_parent, Node *p_child, bool p_readable_name) {
	return add_when_free(p_parent, p_child, p_readable_name, Node::INTERNAL_MODE_DISABLED);
}
Node *add_internal_child_when_free(Node *p_parent, Node *p_child) {
	return add_when_free(p_parent, p_child, false, Node::INTERNAL_MODE_BACK);
}
