// Areas marked out by collision shapes; see the header.
#include "world/areas.h"

#include "common/names.h"
#include "common/values.h"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>

Vector2 SCArea::random_spot() const {
	if (is_round) {
		const double angle = UtilityFunctions::randf() * FULL_TURN;
		const double distance = std::sqrt(UtilityFunctions::randf());
		return Vector2((float)(std::cos(angle) * distance), (float)(std::sin(angle) * distance)) * half_size;
	}
	const double across = UtilityFunctions::randf_range(-half_size.x, half_size.x);
	return Vector2((float)across, (float)UtilityFunctions::randf_range(-half_size.y, half_size.y));
}

Variant SCArea::place_of(const Vector2 &p_spot) const {
	if (const CollisionShape3D *deep = Object::cast_to<CollisionShape3D>(shape)) {
		return deep->get_global_transform().xform(Vector3(p_spot.x, 0, p_spot.y));
	}
	return Object::cast_to<CollisionShape2D>(shape)->get_global_transform().xform(p_spot);
}

Node *area_shape_of(Node *p_holder) {
	if (!p_holder || Object::cast_to<CollisionShape3D>(p_holder) || Object::cast_to<CollisionShape2D>(p_holder)) {
		return p_holder;
	}
	for (const char *type : {"CollisionShape3D", "CollisionShape2D"}) {
		const Array found = p_holder->find_children("*", type, true, false);
		if (!found.is_empty()) {
			return Object::cast_to<Node>(found[0]);
		}
	}
	return nullptr;
}

std::optional<SCArea> area_of_shape(const Node *p_shape) {
	const Ref<Resource> shape = p_shape ? p_shape->get(SC_NAME("shape")) : Variant();
	if (const RectangleShape2D *rectangle = Object::cast_to<RectangleShape2D>(shape.ptr())) {
		return SCArea{p_shape, rectangle->get_size() / 2};
	}
	if (const BoxShape3D *box = Object::cast_to<BoxShape3D>(shape.ptr())) {
		return SCArea{p_shape, Vector2(box->get_size().x, box->get_size().z) / 2};
	}
	const Object *round = shape.ptr();
	if (Object::cast_to<CircleShape2D>(round) || Object::cast_to<CapsuleShape2D>(round) ||
			Object::cast_to<SphereShape3D>(round) || Object::cast_to<CylinderShape3D>(round) ||
			Object::cast_to<CapsuleShape3D>(round)) {
		const float radius = round->get(SC_NAME("radius"));
		return SCArea{p_shape, Vector2(radius, radius), true};
	}
	return std::nullopt;
}
