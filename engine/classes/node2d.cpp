// Places in the 2D world.
#include <godot_cpp/classes/node2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>

// Keeps a 2D node's place as one matrix, transform, beside the position, rotation, scale and skew
// it can be split into. Setting a part writes that part and updates the matrix from it; setting
// the whole matrix only marks the parts stale, and they are split out again when next needed. Both
// routes end in moved(). The global setters convert a world value into the parent's space and hand
// it to the local setters, and the binding code at the end exposes all this to scripts and the
// editor.
ENGINE_CLASS(Node2D)

namespace godot {

// Splits the matrix only when set_transform() has replaced it. Being const, it lets getters
// refresh the cached parts on demand.
void Node2D::update_parts() const {
	if (parts_stale) {
		position = transform.get_origin();
		rotation = transform.get_rotation();
		scale = transform.get_scale();
		skew = transform.get_skew();
		parts_stale = false;
	}
}

// Builds the matrix from the parts, so they must be current: call update_parts() and then change
// one part before coming here. The origin is set separately because set_rotation_scale_and_skew()
// writes just the two axes.
void Node2D::rebuild() {
	transform.set_rotation_scale_and_skew(rotation, scale, skew);
	transform.set_origin(position);
	moved();
}

// Needs no rebuild(): moving changes the origin alone and leaves the axes as they are.
void Node2D::set_position(const Vector2 &p_position) {
	update_parts();
	position = p_position;
	transform.set_origin(p_position);
	moved();
}
// Reads the matrix directly, which is right even while the parts are stale.
Vector2 Node2D::get_position() const { return transform.get_origin(); }
void Node2D::set_rotation(float p_radians) {
	// Must come before the assignment. With stale parts, rebuild() would mix the new angle with an
	// old scale and skew, and the next update_parts() would overwrite the angle.
	update_parts();
	// Kept as given, not wrapped: after setting 3π, get_rotation() returns 3π until a new matrix
	// is set, after which the angle is read back within -π to π.
	rotation = p_radians;
	rebuild();
}
float Node2D::get_rotation() const {
	update_parts();
	return rotation;
}
void Node2D::set_rotation_degrees(float p_degrees) { set_rotation(Math::deg_to_rad(p_degrees)); }
float Node2D::get_rotation_degrees() const { return Math::rad_to_deg(get_rotation()); }
void Node2D::set_skew(float p_radians) {
	update_parts();
	skew = p_radians;
	rebuild();
}
float Node2D::get_skew() const {
	update_parts();
	return skew;
}
void Node2D::set_scale(const Vector2 &p_scale) {
	update_parts();
	scale = p_scale;
	// A scale of zero has no way back, and the engine keeps places invertible.
	scale.x = Math::is_zero_approx(scale.x) ? (real_t)CMP_EPSILON : scale.x;
	// Each axis is tested alone, so (0, 2) becomes (CMP_EPSILON, 2). A tiny negative value also
	// becomes positive CMP_EPSILON and loses its sign.
	scale.y = Math::is_zero_approx(scale.y) ? (real_t)CMP_EPSILON : scale.y;
	rebuild();
}
Vector2 Node2D::get_scale() const {
	update_parts();
	return scale;
}
void Node2D::set_transform(const Transform2D &p_xform) {
	transform = p_xform;
	// Set before moved(), so that a part read from there on comes from the new matrix. Splitting
	// can give other parts than were once set: scale (-1, 1) at rotation 0 comes back as scale (1,
	// -1) at rotation π.
	parts_stale = true;
	moved();
}

// Moving and turning.

void Node2D::rotate(float p_radians) { set_rotation(get_rotation() + p_radians); }
void Node2D::translate(const Vector2 &p_offset) { set_position(get_position() + p_offset); }
void Node2D::global_translate(const Vector2 &p_offset) { set_global_position(get_global_position() + p_offset); }
void Node2D::move_local_x(float p_delta, bool p_scaled) {
	// The column is the node's x axis in its parent's space, with scale in its length. At scale
	// (2, 1), a delta of 10 moves 10 units when normalized and 20 when p_scaled is true.
	const Vector2 axis = p_scaled ? transform[0] : transform[0].normalized();
	set_position(get_position() + axis * p_delta);
}
void Node2D::move_local_y(float p_delta, bool p_scaled) {
	const Vector2 axis = p_scaled ? transform[1] : transform[1].normalized();
	set_position(get_position() + axis * p_delta);
}
// Multiplies per component and goes through set_scale(), so a ratio of zero ends at CMP_EPSILON.
void Node2D::apply_scale(const Vector2 &p_ratio) { set_scale(get_scale() * p_ratio); }
// Turns by the remaining angle, so the local x axis ends up towards the point. A point on the
// node's own origin gives angle 0 and no turn.
void Node2D::look_at(const Vector2 &p_point) { rotate(get_angle_to(p_point)); }
// to_local() divides the node's scale out, which would bend the angle, so it is multiplied back
// in. At scale (2, 1) with no rotation, an offset of (2, 2) becomes (1, 2) locally, then (2, 2)
// again: 45 degrees, not about 63.
float Node2D::get_angle_to(const Vector2 &p_point) const { return (to_local(p_point) * get_scale()).angle(); }

// In the world.

void Node2D::set_global_transform(const Transform2D &p_xform) {
	// A top-level node, or one whose parent is not a CanvasItem, has no frame above it, so global
	// and local values are the same.
	const CanvasItem *above = is_set_as_top_level() ? nullptr : cast_to<CanvasItem>(get_parent());
	set_transform(above ? above->get_global_transform().affine_inverse() * p_xform : p_xform);
}
void Node2D::set_global_position(const Vector2 &p_position) {
	const CanvasItem *above = is_set_as_top_level() ? nullptr : cast_to<CanvasItem>(get_parent());
	// With a parent at (100, 0) scaled by 2, global (140, 0) becomes local (20, 0).
	set_position(above ? above->get_global_transform().affine_inverse().xform(p_position) : p_position);
}
Vector2 Node2D::get_global_position() const { return get_global_transform().get_origin(); }
void Node2D::set_global_rotation(float p_radians) {
	const CanvasItem *above = is_set_as_top_level() ? nullptr : cast_to<CanvasItem>(get_parent());
	if (!above) {
		set_rotation(p_radians);
		return;
	}
	const Transform2D frame = above->get_global_transform();
	Transform2D place = frame * transform;
	// Turns the node in world space while holding its world scale and skew, before going back to
	// the parent's space.
	place.set_rotation_scale_and_skew(p_radians, place.get_scale(), place.get_skew());
	// Takes just the angle from the result, so the local position, scale and skew stay as they
	// were. Under an unscaled parent turned by 30 degrees, a global 90 gives a local 60.
	set_rotation((frame.affine_inverse() * place).get_rotation());
}
float Node2D::get_global_rotation() const { return get_global_transform().get_rotation(); }
void Node2D::set_global_rotation_degrees(float p_degrees) { set_global_rotation(Math::deg_to_rad(p_degrees)); }
float Node2D::get_global_rotation_degrees() const { return Math::rad_to_deg(get_global_rotation()); }
// Replaces the whole local matrix, unlike set_global_rotation(), so under a turned and unevenly
// scaled parent the local rotation and scale may change too.
void Node2D::set_global_skew(float p_radians) {
	Transform2D place = get_global_transform();
	place.set_rotation_scale_and_skew(place.get_rotation(), place.get_scale(), p_radians);
	set_global_transform(place);
}
float Node2D::get_global_skew() const { return get_global_transform().get_skew(); }
void Node2D::set_global_scale(const Vector2 &p_scale) {
	Transform2D place = get_global_transform();
	place.set_rotation_scale_and_skew(place.get_rotation(), p_scale, place.get_skew());
	set_global_transform(place);
}
Vector2 Node2D::get_global_scale() const { return get_global_transform().get_scale(); }
// Relies on the global transform being invertible, as the global setters do of the parent's.
Vector2 Node2D::to_local(const Vector2 &p_global_point) const {
	return get_global_transform().affine_inverse().xform(p_global_point);
}
Vector2 Node2D::to_global(const Vector2 &p_local_point) const { return get_global_transform().xform(p_local_point); }
// Climbs one parent per call and multiplies on the way back, outermost first, giving a matrix from
// this node's space to that of p_parent.
Transform2D Node2D::get_relative_transform_to_parent(Node *p_parent) const {
	if (p_parent == this) {
		return Transform2D();
	}
	const Node2D *above = cast_to<Node2D>(get_parent());
	// Reached when the chain runs out or meets a parent that is not a Node2D. This level then
	// gives identity after an error, but the calls below still multiply in their own transforms.
	ERR_FAIL_NULL_V(above, Transform2D());
	return p_parent == above ? transform : above->get_relative_transform_to_parent(p_parent) * transform;
}

void Node2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_position", "position"), &Node2D::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &Node2D::get_position);
	ClassDB::bind_method(D_METHOD("set_rotation", "radians"), &Node2D::set_rotation);
	ClassDB::bind_method(D_METHOD("get_rotation"), &Node2D::get_rotation);
	ClassDB::bind_method(D_METHOD("set_rotation_degrees", "degrees"), &Node2D::set_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_rotation_degrees"), &Node2D::get_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_skew", "radians"), &Node2D::set_skew);
	ClassDB::bind_method(D_METHOD("get_skew"), &Node2D::get_skew);
	ClassDB::bind_method(D_METHOD("set_scale", "scale"), &Node2D::set_scale);
	ClassDB::bind_method(D_METHOD("get_scale"), &Node2D::get_scale);
	ClassDB::bind_method(D_METHOD("rotate", "radians"), &Node2D::rotate);
	// The default fills the last argument, so scripts may leave out scaled but must pass delta.
	ClassDB::bind_method(D_METHOD("move_local_x", "delta", "scaled"), &Node2D::move_local_x, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("move_local_y", "delta", "scaled"), &Node2D::move_local_y, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("translate", "offset"), &Node2D::translate);
	ClassDB::bind_method(D_METHOD("global_translate", "offset"), &Node2D::global_translate);
	ClassDB::bind_method(D_METHOD("apply_scale", "ratio"), &Node2D::apply_scale);
	ClassDB::bind_method(D_METHOD("set_global_position", "position"), &Node2D::set_global_position);
	ClassDB::bind_method(D_METHOD("get_global_position"), &Node2D::get_global_position);
	ClassDB::bind_method(D_METHOD("set_global_rotation", "radians"), &Node2D::set_global_rotation);
	ClassDB::bind_method(D_METHOD("get_global_rotation"), &Node2D::get_global_rotation);
	ClassDB::bind_method(D_METHOD("set_global_rotation_degrees", "degrees"), &Node2D::set_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_global_rotation_degrees"), &Node2D::get_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_global_skew", "radians"), &Node2D::set_global_skew);
	ClassDB::bind_method(D_METHOD("get_global_skew"), &Node2D::get_global_skew);
	ClassDB::bind_method(D_METHOD("set_global_scale", "scale"), &Node2D::set_global_scale);
	ClassDB::bind_method(D_METHOD("get_global_scale"), &Node2D::get_global_scale);
	ClassDB::bind_method(D_METHOD("set_transform", "xform"), &Node2D::set_transform);
	ClassDB::bind_method(D_METHOD("set_global_transform", "xform"), &Node2D::set_global_transform);
	ClassDB::bind_method(D_METHOD("look_at", "point"), &Node2D::look_at);
	ClassDB::bind_method(D_METHOD("get_angle_to", "point"), &Node2D::get_angle_to);
	ClassDB::bind_method(D_METHOD("to_local", "global_point"), &Node2D::to_local);
	ClassDB::bind_method(D_METHOD("to_global", "local_point"), &Node2D::to_global);
	ClassDB::bind_method(
			D_METHOD("get_relative_transform_to_parent", "parent"), &Node2D::get_relative_transform_to_parent);

	// Properties with this usage can still be used from scripts but are neither saved nor shown in
	// the inspector. They repeat what position, rotation, scale and skew already hold, so saving
	// them would store the same place twice.
	constexpr uint32_t NOT_STORED = PROPERTY_USAGE_NONE;
	ADD_GROUP("Transform", "");
	// Properties name their accessors by string, so the methods have to be bound before this
	// point, under exactly these names.
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position", PROPERTY_HINT_RANGE,
						 "-99999,99999,0.001,or_less,or_greater,hide_control,suffix:px"),
			"set_position", "get_position");
	// The value is in radians; the hint makes the inspector show and edit degrees, and lets it
	// pass either end of the range.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation", PROPERTY_HINT_RANGE,
						 "-360,360,0.1,or_less,or_greater,radians_as_degrees"),
			"set_rotation", "get_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation_degrees", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_rotation_degrees", "get_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "scale", PROPERTY_HINT_LINK), "set_scale", "get_scale");
	// Stops short of 90 degrees, where both axes would fall on one line and the matrix could not
	// be inverted. The range limits the inspector, while set_skew() stores what it is given.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "skew", PROPERTY_HINT_RANGE, "-89.9,89.9,0.1,radians_as_degrees"),
			"set_skew", "get_skew");
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "transform", PROPERTY_HINT_NONE, "", NOT_STORED), "set_transform",
			"get_transform");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_position", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_global_position", "get_global_position");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "global_rotation", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_global_rotation", "get_global_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "global_rotation_degrees", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_global_rotation_degrees", "get_global_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_scale", PROPERTY_HINT_NONE, "", NOT_STORED), "set_global_scale",
			"get_global_scale");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "global_skew", PROPERTY_HINT_NONE, "", NOT_STORED), "set_global_skew",
			"get_global_skew");
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "global_transform", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_global_transform", "get_global_transform");
}

} // namespace godot
