// Of the functions that vectors and their kin declare, those that the engine has for scripts under no name of its own.
#include <godot_cpp/core/call.hpp>

namespace godot {

using namespace internal;

Rect2 Transform2D::xform(const Rect2 &p_rect) const {
	static constinit Operator multiply(
			GDEXTENSION_VARIANT_OP_MULTIPLY, GDEXTENSION_VARIANT_TYPE_TRANSFORM2D, GDEXTENSION_VARIANT_TYPE_RECT2);
	return multiply.of<Rect2>(this, &p_rect);
}

void Basis::set_axis_angle(const Vector3 &p_axis, real_t p_angle) {
	static constinit Constructor turn(GDEXTENSION_VARIANT_TYPE_BASIS, 3);
	turn.make(this, p_axis, p_angle);
}
Vector3 Basis::get_euler_normalized(EulerOrder p_order) const {
	const Basis pure = orthonormalized();
	return (pure.determinant() < 0 ? pure * -1 : pure).get_euler(p_order);
}
AABB Transform3D::xform(const AABB &p_aabb) const {
	static constinit Operator multiply(
			GDEXTENSION_VARIANT_OP_MULTIPLY, GDEXTENSION_VARIANT_TYPE_TRANSFORM3D, GDEXTENSION_VARIANT_TYPE_AABB);
	return multiply.of<AABB>(this, &p_aabb);
}

bool Plane::intersects_ray(const Vector3 &p_from, const Vector3 &p_dir, Vector3 *r_intersection) const {
	const real_t slope = normal.dot(p_dir);
	const real_t along = -distance_to(p_from) / slope;
	if (Math::is_zero_approx(slope) || along < -(real_t)CMP_EPSILON) {
		return false;
	}
	*r_intersection = p_from + p_dir * along;
	return true;
}

static float part_of(const Color &p_color, const char *p_part) {
	bool is_valid;
	return Variant(p_color).get_named(p_part, is_valid);
}
float Color::get_h() const { return part_of(*this, "h"); }
float Color::get_s() const { return part_of(*this, "s"); }
float Color::get_v() const { return part_of(*this, "v"); }

} // namespace godot
