// Places: a turn, scale and skew together with an origin, in the plane and in space.
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/transform2d.hpp>
#include <godot_cpp/variant/transform3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Moves points, rectangles, boxes and planes through transforms in the plane and in space, and
// builds, inverts, splits and blends the transforms themselves. A plane transform holds three
// columns, two axes and then the origin; a space transform holds a basis and an origin. Rotation,
// scale and skew are not stored in the plane but worked out from the columns, so a setter has to
// read what it wants to keep before it overwrites them. The inverses that return a copy run the
// matching changing method on it. Arrays of both kinds pass through the helper below, one point at
// a time.
template <typename Packed, typename F>
static Packed for_each(const Packed &p_points, F &&p_function) {
	Packed moved;
	moved.resize(p_points.size());
	// Taken after the resize, which may move the storage. The pointer advances once for each
	// source point, so order is kept and an empty input writes nothing.
	auto *to = moved.ptrw();
	for (const auto &point : p_points) {
		*to++ = p_function(point);
	}
	return moved;
}

// The plane.

Transform2D::Transform2D(real_t p_rot, const Vector2 &p_pos) : Transform2D(p_rot, Size2(1, 1), 0, p_pos) {}
Transform2D::Transform2D(real_t p_rot, const Size2 &p_scale, real_t p_skew, const Vector2 &p_pos) {
	set_rotation_scale_and_skew(p_rot, p_scale, p_skew);
	columns[2] = p_pos;
}

// Swapping these two parts transposes the basis, and a transpose is the inverse only while the
// axes are perpendicular and of unit length. With scale or skew in the basis, affine_invert is
// needed instead.
void Transform2D::invert() {
	SWAP(columns[0].y, columns[1].x);
	// Has to follow the swap: the negated origin is carried through the basis that is already
	// inverted.
	columns[2] = basis_xform(-columns[2]);
}
Transform2D Transform2D::inverse() const {
	Transform2D inverted = *this;
	inverted.invert();
	return inverted;
}
void Transform2D::affine_invert() {
	const real_t det = determinant();
	// Parallel axes or an axis without length cannot be undone. The transform then stays as it
	// was, and affine_inverse returns an unchanged copy.
	ERR_FAIL_COND(det == 0);
	const real_t s = 1.0f / det;
	// The inverse of a two by two matrix: swap the diagonal, negate the rest, divide by the
	// determinant. Axes (2, 0) and (0, 4) with origin (6, 8) have determinant 8; they become (0.5,
	// 0) and (0, 0.25), and the origin becomes (-3, -2).
	SWAP(columns[0].x, columns[1].y);
	columns[0] *= Vector2(s, -s);
	columns[1] *= Vector2(-s, s);
	columns[2] = basis_xform(-columns[2]);
}
Transform2D Transform2D::affine_inverse() const {
	Transform2D inverted = *this;
	inverted.affine_invert();
	return inverted;
}

void Transform2D::set_rotation(real_t p_rot) {
	// Read before the columns are replaced. The new columns are an unmirrored right-angled pair,
	// so a negative y scale brings the mirroring back, while skew is lost.
	const Size2 scale = get_scale();
	const real_t cosine = Math::cos(p_rot);
	const real_t sine = Math::sin(p_rot);
	columns[0] = Vector2(cosine, sine);
	columns[1] = Vector2(-sine, cosine);
	set_scale(scale);
}

real_t Transform2D::get_skew() const {
	// Takes the mirroring out of the second axis, so that a mirrored right-angled pair also
	// measures a quarter turn and reports no skew.
	const real_t side = SIGN(determinant());
	return Math::acos(columns[0].normalized().dot(side * columns[1].normalized())) - (real_t)Math::PI * 0.5f;
}
void Transform2D::set_skew(real_t p_angle) {
	const real_t side = SIGN(determinant());
	columns[1] = side * columns[0].rotated((real_t)Math::PI * 0.5f + p_angle).normalized() * columns[1].length();
}

void Transform2D::set_rotation_and_scale(real_t p_rot, const Size2 &p_scale) {
	set_rotation_scale_and_skew(p_rot, p_scale, 0);
}
// Skew turns the second axis alone, on top of the rotation. The origin is not touched, which is
// why the constructor sets it separately.
void Transform2D::set_rotation_scale_and_skew(real_t p_rot, const Size2 &p_scale, real_t p_skew) {
	columns[0] = Vector2(Math::cos(p_rot), Math::sin(p_rot)) * p_scale.x;
	columns[1] = Vector2(-Math::sin(p_rot + p_skew), Math::cos(p_rot + p_skew)) * p_scale.y;
}

/// In the plane mirroring counts as a negative y scale.
Size2 Transform2D::get_scale() const { return Size2(columns[0].length(), SIGN(determinant()) * columns[1].length()); }
// Replaces lengths and keeps directions, so a sign in p_scale is relative to where the axis points
// now. An axis of zero length stays zero.
void Transform2D::set_scale(const Size2 &p_scale) {
	columns[0] = columns[0].normalized() * p_scale.x;
	columns[1] = columns[1].normalized() * p_scale.y;
}

void Transform2D::scale_basis(const Size2 &p_scale) {
	columns[0] *= p_scale;
	columns[1] *= p_scale;
}
Transform2D Transform2D::basis_scaled(const Size2 &p_scale) const {
	return Transform2D(columns[0] * p_scale, columns[1] * p_scale, columns[2]);
}
// Scales along the outer axes, as if applied after the transform, so the origin moves too. On a
// turned basis an uneven scale brings in skew; scaled_local stretches each axis as a whole and
// does not.
Transform2D Transform2D::scaled(const Size2 &p_scale) const {
	return Transform2D(columns[0] * p_scale, columns[1] * p_scale, columns[2] * p_scale);
}
Transform2D Transform2D::scaled_local(const Size2 &p_scale) const {
	return Transform2D(columns[0] * p_scale.x, columns[1] * p_scale.y, columns[2]);
}
Transform2D Transform2D::translated(const Vector2 &p_offset) const {
	return Transform2D(columns[0], columns[1], columns[2] + p_offset);
}
Transform2D Transform2D::translated_local(const Vector2 &p_offset) const {
	return Transform2D(columns[0], columns[1], columns[2] + basis_xform(p_offset));
}
// A turn on the left acts after the transform and swings the origin round zero; on the right it
// acts first and the origin stays.
Transform2D Transform2D::rotated(real_t p_angle) const { return Transform2D(p_angle, Vector2()) * (*this); }
Transform2D Transform2D::rotated_local(real_t p_angle) const { return (*this) * Transform2D(p_angle, Vector2()); }

void Transform2D::orthonormalize() {
	Vector2 x = columns[0];
	Vector2 y = columns[1];
	x.normalize();
	// Removes the part of y that lies along x, which needs x at unit length already. From (2, 0)
	// and (3, 4), x becomes (1, 0) and y becomes (0, 4), then (0, 1).
	y = y - x * x.dot(y);
	y.normalize();
	columns[0] = x;
	columns[1] = y;
}
Transform2D Transform2D::orthonormalized() const {
	Transform2D pure = *this;
	pure.orthonormalize();
	return pure;
}

bool Transform2D::is_conformal() const {
	const Vector2 x = columns[0];
	const Vector2 y = columns[1];
	const bool turned = Math::is_equal_approx(x.x, y.y) && Math::is_equal_approx(x.y, -y.x);
	const bool mirrored = Math::is_equal_approx(x.x, -y.y) && Math::is_equal_approx(x.y, y.x);
	return turned || mirrored;
}
bool Transform2D::is_equal_approx(const Transform2D &p_transform) const {
	return columns[0].is_equal_approx(p_transform.columns[0]) && columns[1].is_equal_approx(p_transform.columns[1]) &&
			columns[2].is_equal_approx(p_transform.columns[2]);
}

Transform2D Transform2D::looking_at(const Vector2 &p_target) const {
	// In local space the angle is measured from the transform's own x axis. Multiplying by the
	// scale restores the proportions that the inverse divided out; the result itself carries
	// neither scale nor skew.
	const Vector2 seen = affine_inverse().xform(p_target) * get_scale();
	return Transform2D(get_rotation() + seen.angle(), get_origin());
}

Transform2D Transform2D::interpolate_with(const Transform2D &p_transform, real_t p_c) const {
	// Blending the parts instead of the columns keeps the axes from shrinking in the middle of a
	// turn. Angles take the short way round: halfway from 170 to -170 degrees lies 180, not 0.
	return Transform2D(Math::lerp_angle(get_rotation(), p_transform.get_rotation(), p_c),
			get_scale().lerp(p_transform.get_scale(), p_c), Math::lerp_angle(get_skew(), p_transform.get_skew(), p_c),
			get_origin().lerp(p_transform.get_origin(), p_c));
}

/// The smallest upright rectangle round four corners.
template <typename F>
static Rect2 around_corners(const Rect2 &p_rect, F &&p_moved) {
	// Starts at a moved corner with no size, so that zero is not drawn in by accident. After a
	// turn any of the four can be outermost.
	Rect2 around(p_moved(p_rect.position), Size2());
	around.expand_to(p_moved(p_rect.position + Vector2(p_rect.size.x, 0)));
	around.expand_to(p_moved(p_rect.position + Vector2(0, p_rect.size.y)));
	around.expand_to(p_moved(p_rect.get_end()));
	return around;
}
Rect2 Transform2D::xform(const Rect2 &p_rect) const {
	return around_corners(p_rect, [this](const Vector2 &p_corner) { return xform(p_corner); });
}
Rect2 Transform2D::xform_inv(const Rect2 &p_rect) const {
	return around_corners(p_rect, [this](const Vector2 &p_corner) { return xform_inv(p_corner); });
}
PackedVector2Array Transform2D::xform(const PackedVector2Array &p_array) const {
	return for_each(p_array, [this](const Vector2 &p_point) { return xform(p_point); });
}
PackedVector2Array Transform2D::xform_inv(const PackedVector2Array &p_array) const {
	return for_each(p_array, [this](const Vector2 &p_point) { return xform_inv(p_point); });
}

Transform2D::operator String() const {
	return "[X: " + (String)columns[0] + ", Y: " + (String)columns[1] + ", O: " + (String)columns[2] + "]";
}

// Space.

void Transform3D::invert() {
	basis.transpose();
	origin = basis.xform(-origin);
}
Transform3D Transform3D::inverse() const {
	Transform3D inverted = *this;
	inverted.invert();
	return inverted;
}
void Transform3D::affine_invert() {
	basis.invert();
	origin = basis.xform(-origin);
}
Transform3D Transform3D::affine_inverse() const {
	Transform3D inverted = *this;
	inverted.affine_invert();
	return inverted;
}

Transform3D Transform3D::rotated(const Vector3 &p_axis, real_t p_angle) const {
	const Basis turn(p_axis, p_angle);
	return Transform3D(turn * basis, turn.xform(origin));
}
Transform3D Transform3D::rotated_local(const Vector3 &p_axis, real_t p_angle) const {
	return Transform3D(basis * Basis(p_axis, p_angle), origin);
}

void Transform3D::set_look_at(
		const Vector3 &p_eye, const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	// With both points in one place there is no direction to face. This method leaves the
	// transform unchanged, whereas looking_at returns a default one.
	ERR_FAIL_COND_MSG(p_eye.is_equal_approx(p_target), "The eye and target vectors can't be equal.");
	basis = Basis::looking_at(p_target - p_eye, p_up, p_use_model_front);
	origin = p_eye;
}
Transform3D Transform3D::looking_at(const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) const {
	ERR_FAIL_COND_V_MSG(
			origin.is_equal_approx(p_target), Transform3D(), "The transform's origin and target can't be equal.");
	return Transform3D(Basis::looking_at(p_target - origin, p_up, p_use_model_front), origin);
}

Transform3D Transform3D::interpolate_with(const Transform3D &p_transform, real_t p_c) const {
	const Quaternion turn =
			basis.get_rotation_quaternion().slerp(p_transform.basis.get_rotation_quaternion(), p_c).normalized();
	return Transform3D(Basis(turn, basis.get_scale().lerp(p_transform.basis.get_scale(), p_c)),
			origin.lerp(p_transform.origin, p_c));
}

/// The smallest upright box round the moved one: each edge adds its share to one of the ends.
AABB Transform3D::xform(const AABB &p_aabb) const {
	Vector3 begin = origin;
	Vector3 end = origin;
	for (int i = 0; i < 3; i++) {
		for (int j = 0; j < 3; j++) {
			// Row i holds what each input axis adds to output i, so the low and high ends can be
			// chosen axis by axis without visiting eight corners. A factor of -2 on an edge from 1
			// to 3 gives -2 and -6: begin takes -6 and end takes -2.
			const real_t a = basis[i][j] * p_aabb.position[j];
			const real_t b = basis[i][j] * (p_aabb.position[j] + p_aabb.size[j]);
			begin[i] += MIN(a, b);
			end[i] += MAX(a, b);
		}
	}
	return AABB(begin, end - begin);
}
AABB Transform3D::xform_inv(const AABB &p_aabb) const {
	AABB around(xform_inv(p_aabb.position), Vector3());
	// Endpoint 0 is the position that the box already starts from.
	for (int i = 1; i < 8; i++) {
		around.expand_to(xform_inv(p_aabb.get_endpoint(i)));
	}
	return around;
}

static Plane through(const Vector3 &p_point, const Vector3 &p_normal) {
	const Vector3 normal = p_normal.normalized();
	return Plane(normal, normal.dot(p_point));
}
Plane Transform3D::xform(const Plane &p_plane) const {
	// Under uneven scale a normal moved like a point would no longer stand perpendicular to the
	// plane. It takes the transposed inverse instead: inverse() gives the one half, xform_inv the
	// transpose.
	return through(xform(p_plane.get_center()), basis.inverse().xform_inv(p_plane.normal));
}
Plane Transform3D::xform_inv(const Plane &p_plane) const {
	// Going back, the normal needs only the transpose, while the point needs the full affine
	// inverse so that scale is undone as well.
	return through(affine_inverse().xform(p_plane.get_center()), basis.xform_inv(p_plane.normal));
}
PackedVector3Array Transform3D::xform(const PackedVector3Array &p_array) const {
	return for_each(p_array, [this](const Vector3 &p_point) { return xform(p_point); });
}
PackedVector3Array Transform3D::xform_inv(const PackedVector3Array &p_array) const {
	return for_each(p_array, [this](const Vector3 &p_point) { return xform_inv(p_point); });
}

Transform3D::operator String() const {
	return "[X: " + (String)basis.get_column(0) + ", Y: " + (String)basis.get_column(1) +
			", Z: " + (String)basis.get_column(2) + ", O: " + (String)origin + "]";
}
