// Which areas are water, and how far shapes reach; see the header.
#include "kinds/water.h"

#include "common/names.h"
#include "common/twins.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/shape3d.hpp>

static bool is_area(const Node *node) { return Object::cast_to<Area2D>(node) || Object::cast_to<Area3D>(node); }

Node *water_of(Node *node) {
	if (!node || is_area(node)) {
		return node;
	}
	for (int i = 0; i < node->get_child_count(true); i++) {
		Node *child = node->get_child(i, true);
		if (is_area(child) && child->is_in_group(SC_NAME("water"))) {
			return child;
		}
	}
	return nullptr;
}

bool is_monitoring(const Node *water) {
	if (const Area2D *flat = Object::cast_to<Area2D>(water)) {
		return flat->is_monitoring();
	}
	const Area3D *deep = Object::cast_to<Area3D>(water);
	return deep && deep->is_monitoring();
}

std::vector<Node *> waters_in_level(const SCMachineBase *machine) {
	std::vector<Node *> waters;
	if (machine && machine->is_inside_tree()) {
		const Array group = machine->get_tree()->get_nodes_in_group(SC_NAME("water"));
		for (int64_t i = 0; i < group.size(); i++) {
			Node *node = Object::cast_to<Node>(group[i]);
			if (is_monitoring(node)) {
				waters.push_back(node);
			}
		}
	}
	return waters;
}

void let_water_notice(Node *water, const Node *body) {
	constexpr uint32_t FIRST_LAYER = 1;
	uint32_t layers = FIRST_LAYER;
	with_twin<CollisionObject2D, CollisionObject3D>(
			const_cast<Node *>(body), [&](const auto *object) { layers = object->get_collision_layer(); });
	with_twin<CollisionObject2D, CollisionObject3D>(water, [&](auto *area) {
		if (area->get_collision_mask() == FIRST_LAYER && !(layers & FIRST_LAYER)) {
			area->set_collision_mask(layers | FIRST_LAYER);
		}
	});
}

// ---- Boxes ----

namespace {

bool get_box(const Ref<Shape2D> &shape, Rect2 &r_box) {
	if (shape.is_valid()) {
		r_box = shape->get_rect();
	}
	return shape.is_valid();
}
bool get_box(const Ref<Shape3D> &shape, AABB &r_box) {
	const Ref<ArrayMesh> mesh = shape.is_valid() ? shape->get_debug_mesh() : Ref<ArrayMesh>();
	if (mesh.is_valid()) {
		r_box = mesh->get_aabb();
	}
	return mesh.is_valid();
}

template <typename Object, typename Box>
bool box_around(Object *object, Box &r_box) {
	bool found = false;
	const auto place = object->get_global_transform();
	for (const int32_t owner : object->get_shape_owners()) {
		if (object->is_shape_owner_disabled((uint32_t)owner)) {
			continue;
		}
		const auto there = place * object->shape_owner_get_transform((uint32_t)owner);
		for (int i = 0; i < object->shape_owner_get_shape_count((uint32_t)owner); i++) {
			Box box;
			if (get_box(object->shape_owner_get_shape((uint32_t)owner, i), box)) {
				r_box = found ? r_box.merge(there.xform(box)) : there.xform(box);
				found = true;
			}
		}
	}
	return found;
}

} // namespace

bool box_of_shapes(CollisionObject2D *object, Rect2 &r_box) { return box_around(object, r_box); }
bool box_of_shapes(CollisionObject3D *object, AABB &r_box) { return box_around(object, r_box); }
