// A stage with bodies and areas on it, each with one shape.
#pragma once

#include "stage.h"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>

namespace stage {

// Builds bodies for physics tests in one call each. The functions make a shape of a given size,
// and solid() puts it into a new body of the class that the caller names and adds that to the
// stage's root. Whether place and shape are 2D or 3D picks the overload.
inline Ref<Shape2D> rectangle(float p_width, float p_height) {
	Ref<RectangleShape2D> shape;
	shape.instantiate();
	shape->set_size(Vector2(p_width, p_height));
	return shape;
}
inline Ref<Shape2D> circle(float p_radius) {
	Ref<CircleShape2D> shape;
	shape.instantiate();
	shape->set_radius(p_radius);
	return shape;
}
inline Ref<Shape2D> capsule(float p_radius, float p_height) {
	Ref<CapsuleShape2D> shape;
	shape.instantiate();
	// The radius comes last, so a height of less than twice the radius gives way: radius 10 and
	// height 12 end as a capsule 20 high.
	shape->set_height(p_height);
	shape->set_radius(p_radius);
	return shape;
}
inline Ref<Shape3D> box(const Vector3 &p_size) {
	Ref<BoxShape3D> shape;
	shape.instantiate();
	shape->set_size(p_size);
	return shape;
}
template <typename T>
Ref<Shape3D> round(float p_radius, float p_height = 0) {
	Ref<T> shape;
	shape.instantiate();
	// Decided while compiling, because a sphere has no set_height and the call wouldn't compile
	// for it. Other shapes need a real p_height, as the default of 0 is passed on.
	if constexpr (!std::is_same_v<T, SphereShape3D>) {
		shape->set_height(p_height);
	}
	shape->set_radius(p_radius);
	return shape;
}

/// Any stage with bodies on it: WithBodies<MachineStage>.
template <typename S>
class WithBodies : public S {
protected:
	template <typename T>
	T *solid(const char *p_name, const Vector2 &p_place, const Ref<Shape2D> &p_shape, double p_degrees = 0) {
		T *body = memnew(T);
		body->set_name(p_name);
		body->set_position(p_place);
		body->set_rotation_degrees(p_degrees);
		CollisionShape2D *shape = memnew(CollisionShape2D);
		shape->set_shape(p_shape);
		body->add_child(shape);
		// The body is added last, complete and in its place. It belongs to root from then on, so
		// callers only borrow the pointer. The base depends on S, so root is found only through
		// this->.
		this->root->add_child(body);
		return body;
	}
	template <typename T>
	T *solid(const char *p_name, const Vector3 &p_place, const Ref<Shape3D> &p_shape, double p_degrees = 0) {
		T *body = memnew(T);
		body->set_name(p_name);
		body->set_position(p_place);
		// The turn is about the z axis alone: 90 lays an upright capsule along the x axis.
		body->set_rotation_degrees(Vector3(0, 0, p_degrees));
		CollisionShape3D *shape = memnew(CollisionShape3D);
		shape->set_shape(p_shape);
		body->add_child(shape);
		this->root->add_child(body);
		return body;
	}
};

using BodiesStage = WithBodies<Stage>;

} // namespace stage
