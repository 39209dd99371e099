// The camera's matrix. A point becomes (x, y, z) / w of its product with the columns, within -1 to 1 when it is seen.
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/projection.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/transform3d.hpp>
#include <godot_cpp/variant/variant.hpp>

using namespace godot;

// Builds four-column matrices that map camera space to clip space, and reads the shape of a view
// back out of them. The setters work in place; those for one eye, a headset or a size with an
// aspect reduce to the plain frustum or orthogonal setter, and the static creators run a setter on
// a fresh matrix through made(). Distances, extents, angle and corners are recovered from the
// columns by get_projection_plane(), so no parameter of a setter is stored. The camera looks along
// negative z, and a product applies its right-hand matrix first.
Projection::Projection(const Transform3D &p_transform) {
	for (int i = 0; i < 3; i++) {
		const Vector3 axis = p_transform.basis.get_column(i);
		columns[i] = Vector4(axis.x, axis.y, axis.z, 0);
	}
	columns[3] = Vector4(p_transform.origin.x, p_transform.origin.y, p_transform.origin.z, 1);
}
// Only x, y and z of each column survive. The w row is dropped, so the way back gives the same
// matrix only if that row was 0, 0, 0, 1; a perspective's -1 is lost.
Projection::operator Transform3D() const {
	const auto part = [this](int p_column) {
		return Vector3(columns[p_column].x, columns[p_column].y, columns[p_column].z);
	};
	return Transform3D(part(0), part(1), part(2), part(3));
}

// Making one.

void Projection::set_light_bias() {
	*this = Projection(
			Vector4(0.5f, 0, 0, 0), Vector4(0, 0.5f, 0, 0), Vector4(0, 0, 0.5f, 0), Vector4(0.5f, 0.5f, 0.5f, 1));
}
void Projection::set_depth_correction(bool p_flip_y, bool p_reverse_z, bool p_remap_z) {
	// With both depth flags z becomes -0.5 * z + 0.5, so -1 goes to 1 and 1 goes to 0. Remapping
	// alone gives 0.5 * z + 0.5, from 0 to 1. To act on finished coordinates, this matrix must
	// stand to the left of the projection.
	const real_t depth = (p_remap_z ? 0.5f : 1.0f) * (p_reverse_z ? -1.0f : 1.0f);
	*this = Projection(Vector4(1, 0, 0, 0), Vector4(0, p_flip_y ? -1.0f : 1.0f, 0, 0), Vector4(0, 0, depth, 0),
			Vector4(0, 0, p_remap_z ? 0.5f : 0.0f, 1));
}
// Takes x and y from the range 0 to 1 into the rectangle: with position 0.5 and size 0.25, 0 goes
// to 0.5 and 1 to 0.75. Depth passes through.
void Projection::set_light_atlas_rect(const Rect2 &p_rect) {
	*this = Projection(Vector4(p_rect.size.x, 0, 0, 0), Vector4(0, p_rect.size.y, 0, 0), Vector4(0, 0, 1, 0),
			Vector4(p_rect.position.x, p_rect.position.y, 0, 1));
}

void Projection::set_perspective(
		real_t p_fovy_degrees, real_t p_aspect, real_t p_z_near, real_t p_z_far, bool p_flip_fov) {
	// A flipped field of view is the horizontal one, and the rest needs the vertical: 90 degrees
	// at an aspect of 2 become 2 * atan(0.5), about 53.13.
	const real_t fovy = p_flip_fov ? get_fovy(p_fovy_degrees, 1.0f / p_aspect) : p_fovy_degrees;
	const real_t half = Math::deg_to_rad(fovy / 2.0f);
	const real_t depth = p_z_far - p_z_near;
	const real_t sine = Math::sin(half);
	// Each of these is a divisor below. On a zero the matrix silently keeps what it held before.
	if (depth == 0 || sine == 0 || p_aspect == 0) {
		return;
	}
	// The cotangent of the half angle, 1 for 90 degrees. The -1 in the third column makes w equal
	// to -z. With near 1 and far 3 the depth terms are -2 and -3, so z = -1 gives -1 / 1 and z =
	// -3 gives 3 / 3.
	const real_t zoom = Math::cos(half) / sine;
	*this = Projection(Vector4(zoom / p_aspect, 0, 0, 0), Vector4(0, zoom, 0, 0),
			Vector4(0, 0, -(p_z_far + p_z_near) / depth, -1), Vector4(0, 0, -2 * p_z_near * p_z_far / depth, 0));
}

/// For one eye (1 left, 2 right) of two that look at the same spot in the distance of convergence.
void Projection::set_perspective(real_t p_fovy_degrees, real_t p_aspect, real_t p_z_near, real_t p_z_far,
		bool p_flip_fov, int p_eye, real_t p_intraocular_dist, real_t p_convergence_dist) {
	const real_t fovy = p_flip_fov ? get_fovy(p_fovy_degrees, 1.0f / p_aspect) : p_fovy_degrees;
	// Half the height of the view on the near plane, which is where set_frustum() expects its
	// sides.
	const real_t top = p_z_near * Math::tan(Math::deg_to_rad(fovy / 2.0f));
	const real_t right = top * p_aspect;
	// Any other eye number gives 0, which is a centred view without shift or offset.
	const real_t side = p_eye == 1 ? 1.0f : (p_eye == 2 ? -1.0f : 0.0f);
	// By similar triangles, half the eye distance at the convergence distance shrinks by near /
	// convergence on the near plane: 0.06 apart, near 0.1 and convergence 2 give 0.0015. The
	// convergence distance must not be 0.
	const real_t shift = side * (p_intraocular_dist / 2.0f) * p_z_near / p_convergence_dist;
	set_frustum(-right + shift, right + shift, -top, top, p_z_near, p_z_far);
	// The left eye sits to the left, so the scene moves to the right for it, and the other way
	// round. As the right-hand factor, this move happens before the frustum is applied.
	Projection eye;
	eye.columns[3].x = side * p_intraocular_dist / 2.0f;
	*this = *this * eye;
}

void Projection::set_for_hmd(int p_eye, real_t p_aspect, real_t p_intraocular_dist, real_t p_display_width,
		real_t p_display_to_lens, real_t p_oversample, real_t p_z_near, real_t p_z_far) {
	ERR_FAIL_COND(p_eye != 1 && p_eye != 2);
	// Slopes from the lens to the middle of the display and to its outer edge, that is, extents at
	// a depth of 1.
	real_t inner = (p_intraocular_dist * 0.5f) / p_display_to_lens;
	real_t outer = ((p_display_width - p_intraocular_dist) * 0.5f) / p_display_to_lens;
	// Half of the extra width goes to each side: slopes 0.8 and 1.0 with an oversampling of 1.5
	// gain 0.45 each, and the sum grows from 1.8 to 2.7.
	const real_t more = ((inner + outer) * (p_oversample - 1.0f)) / 2.0f;
	inner = (inner + more) * p_z_near;
	outer = (outer + more) * p_z_near;
	// One eye has half the display, so a quarter of the width is half of its view; dividing by the
	// aspect makes that half the height.
	const real_t height = (p_display_width / 4.0f) / p_display_to_lens * p_oversample / p_aspect * p_z_near;
	// The inner side is on the right for the left eye and on the left for the right eye.
	if (p_eye == 1) {
		set_frustum(-outer, inner, -height, height, p_z_near, p_z_far);
	} else {
		set_frustum(-inner, outer, -height, height, p_z_near, p_z_far);
	}
}

void Projection::set_orthogonal(
		real_t p_left, real_t p_right, real_t p_bottom, real_t p_top, real_t p_znear, real_t p_zfar) {
	const Vector3 size(p_right - p_left, p_top - p_bottom, p_zfar - p_znear);
	// The scaled middle is what has to be taken off to centre the box: from 0 to 4 the scale is
	// 0.5 and the offset -1, so 0 goes to -1 and 4 to 1. No side may have the size 0.
	const Vector3 middle = Vector3(p_right + p_left, p_top + p_bottom, p_zfar + p_znear) / size;
	*this = Projection(Vector4(2.0f / size.x, 0, 0, 0), Vector4(0, 2.0f / size.y, 0, 0),
			Vector4(0, 0, -2.0f / size.z, 0), Vector4(-middle.x, -middle.y, -middle.z, 1));
}
void Projection::set_orthogonal(real_t p_size, real_t p_aspect, real_t p_znear, real_t p_zfar, bool p_flip_fov) {
	// The size is the height, or the width if flipped. Size 10 at aspect 2 is 20 by 10, or 10 by 5
	// when flipped.
	const real_t width = (p_flip_fov ? p_size : p_size * p_aspect) / 2;
	set_orthogonal(-width, width, -width / p_aspect, width / p_aspect, p_znear, p_zfar);
}

void Projection::set_frustum(
		real_t p_left, real_t p_right, real_t p_bottom, real_t p_top, real_t p_near, real_t p_far) {
	// The three checks keep the divisors below positive. On failure the matrix stays as it was.
	ERR_FAIL_COND(p_right <= p_left);
	ERR_FAIL_COND(p_top <= p_bottom);
	ERR_FAIL_COND(p_far <= p_near);
	// An off-centre view is corrected in the third column, because the shift has to grow with
	// distance. For left 0, right 2 and near 1 both x terms are 1, so the point x = 1, z = -1
	// lands at 0, the middle.
	const real_t width = p_right - p_left;
	const real_t height = p_top - p_bottom;
	const real_t depth = p_far - p_near;
	*this = Projection(Vector4(2 * p_near / width, 0, 0, 0), Vector4(0, 2 * p_near / height, 0, 0),
			Vector4((p_right + p_left) / width, (p_top + p_bottom) / height, -(p_far + p_near) / depth, -1),
			Vector4(0, 0, -2 * p_far * p_near / depth, 0));
}
void Projection::set_frustum(
		real_t p_size, real_t p_aspect, Vector2 p_offset, real_t p_near, real_t p_far, bool p_flip_fov) {
	const real_t width = (p_flip_fov ? p_size : p_size * p_aspect) / 2;
	// The offset moves the window on the near plane, not the camera, so the view becomes skewed.
	set_frustum(-width + p_offset.x, width + p_offset.x, -width / p_aspect + p_offset.y, width / p_aspect + p_offset.y,
			p_near, p_far);
}

void Projection::adjust_perspective_znear(real_t p_new_znear) {
	// Must be read before the columns change, since the far distance is derived from the very
	// elements rewritten below. Those two are the depth terms of a perspective; width and height
	// stay.
	const real_t far = get_z_far();
	const real_t depth = far - p_new_znear;
	columns[2].z = -(far + p_new_znear) / depth;
	columns[3].z = -2 * p_new_znear * far / depth;
}

void Projection::make_scale(const Vector3 &p_scale) {
	*this = Projection(
			Vector4(p_scale.x, 0, 0, 0), Vector4(0, p_scale.y, 0, 0), Vector4(0, 0, p_scale.z, 0), Vector4(0, 0, 0, 1));
}
void Projection::scale_translate_to_fit(const AABB &p_aabb) {
	// Has to come first, as it resets the whole matrix. A box from 2 to 6 gets the scale 0.5 and
	// the offset -(2 + 6) / 4 = -2, so its ends land at -1 and 1.
	make_scale(Vector3(2, 2, 2) / p_aabb.size);
	const Vector3 middle = (p_aabb.position + p_aabb.get_end()) / p_aabb.size;
	columns[3] = Vector4(-middle.x, -middle.y, -middle.z, 1);
}
void Projection::add_jitter_offset(const Vector2 &p_offset) {
	// Added before the division by w, so in a perspective the shift on screen shrinks with
	// distance.
	columns[3].x += p_offset.x;
	columns[3].y += p_offset.y;
}
void Projection::flip_y() {
	for (Vector4 &column : columns) {
		column.y = -column.y;
	}
}

// Runs a setter on a copy and returns it. When the setter refuses its input, the caller gets the
// starting matrix back.
template <typename F>
static Projection made(F &&p_make, Projection p_from = Projection()) {
	p_make(p_from);
	return p_from;
}
Projection Projection::create_depth_correction(bool p_flip_y) {
	return made([=](Projection &p) { p.set_depth_correction(p_flip_y); });
}
Projection Projection::create_light_atlas_rect(const Rect2 &p_rect) {
	return made([&](Projection &p) { p.set_light_atlas_rect(p_rect); });
}
Projection Projection::create_perspective(
		real_t p_fovy_degrees, real_t p_aspect, real_t p_z_near, real_t p_z_far, bool p_flip_fov) {
	return made([=](Projection &p) { p.set_perspective(p_fovy_degrees, p_aspect, p_z_near, p_z_far, p_flip_fov); });
}
Projection Projection::create_perspective_hmd(real_t p_fovy_degrees, real_t p_aspect, real_t p_z_near, real_t p_z_far,
		bool p_flip_fov, int p_eye, real_t p_intraocular_dist, real_t p_convergence_dist) {
	return made([=](Projection &p) {
		p.set_perspective(
				p_fovy_degrees, p_aspect, p_z_near, p_z_far, p_flip_fov, p_eye, p_intraocular_dist, p_convergence_dist);
	});
}
Projection Projection::create_for_hmd(int p_eye, real_t p_aspect, real_t p_intraocular_dist, real_t p_display_width,
		real_t p_display_to_lens, real_t p_oversample, real_t p_z_near, real_t p_z_far) {
	return made([=](Projection &p) {
		p.set_for_hmd(p_eye, p_aspect, p_intraocular_dist, p_display_width, p_display_to_lens, p_oversample, p_z_near,
				p_z_far);
	});
}
Projection Projection::create_orthogonal(
		real_t p_left, real_t p_right, real_t p_bottom, real_t p_top, real_t p_znear, real_t p_zfar) {
	return made([=](Projection &p) { p.set_orthogonal(p_left, p_right, p_bottom, p_top, p_znear, p_zfar); });
}
Projection Projection::create_orthogonal_aspect(
		real_t p_size, real_t p_aspect, real_t p_znear, real_t p_zfar, bool p_flip_fov) {
	return made([=](Projection &p) { p.set_orthogonal(p_size, p_aspect, p_znear, p_zfar, p_flip_fov); });
}
Projection Projection::create_frustum(
		real_t p_left, real_t p_right, real_t p_bottom, real_t p_top, real_t p_near, real_t p_far) {
	return made([=](Projection &p) { p.set_frustum(p_left, p_right, p_bottom, p_top, p_near, p_far); });
}
Projection Projection::create_frustum_aspect(
		real_t p_size, real_t p_aspect, Vector2 p_offset, real_t p_near, real_t p_far, bool p_flip_fov) {
	return made([=](Projection &p) { p.set_frustum(p_size, p_aspect, p_offset, p_near, p_far, p_flip_fov); });
}
Projection Projection::create_fit_aabb(const AABB &p_aabb) {
	return made([&](Projection &p) { p.scale_translate_to_fit(p_aabb); });
}
Projection Projection::perspective_znear_adjusted(real_t p_new_znear) const {
	// Starts from this matrix, since the setter changes only two elements and reads the far
	// distance from the others.
	return made([=](Projection &p) { p.adjust_perspective_znear(p_new_znear); }, *this);
}
Projection Projection::flipped_y() const {
	return made([](Projection &p) { p.flip_y(); }, *this);
}
Projection Projection::jitter_offseted(const Vector2 &p_offset) const {
	return made([=](Projection &p) { p.add_jitter_offset(p_offset); }, *this);
}

// What it shows.

real_t Projection::get_fovy(real_t p_fovx, real_t p_aspect) {
	return Math::rad_to_deg(Math::atan(p_aspect * Math::tan(Math::deg_to_rad(p_fovx) * 0.5f)) * 2.0f);
}

/// A side of what is seen, its normal to the outside: where one coordinate of the result is w or -w.
Plane Projection::get_projection_plane(Planes p_plane) const {
	// Indexed by Planes, so the order must follow that enum: near, far, left, top, right, bottom.
	static constexpr struct {
		int row;
		real_t sign;
	} SIDES[] = {{2, 1}, {2, -1}, {0, 1}, {1, -1}, {0, -1}, {1, 1}};
	ERR_FAIL_INDEX_V(p_plane, 6, Plane());
	const auto [row, sign] = SIDES[p_plane];
	// Zero on the side itself and positive inside. The bindings are captured by initialisers
	// because C++17 doesn't let a lambda capture them directly.
	const auto part = [&, row = row, sign = sign](
							  int p_column) { return columns[p_column].w + sign * columns[p_column][row]; };
	// Negating the first three turns the normal outwards. With near 1 and far 3 the near side is
	// (0, 0, 3) with d = -3, normalized to (0, 0, 1) and -1; the far side is (0, 0, -1) and 3.
	return Plane(-part(0), -part(1), -part(2), part(3)).normalized();
}

real_t Projection::get_z_far() const { return get_projection_plane(PLANE_FAR).d; }
// The near normal points back at the camera, along positive z, so d is the negative distance.
real_t Projection::get_z_near() const { return -get_projection_plane(PLANE_NEAR).d; }

// Measured from the camera's axis, so it is half the width and height only for a centred view.
static Vector2 upper_right_corner(const Projection &p_from, Projection::Planes p_depth) {
	Vector3 corner;
	p_from.get_projection_plane(p_depth).intersect_3(p_from.get_projection_plane(Projection::PLANE_RIGHT),
			p_from.get_projection_plane(Projection::PLANE_TOP), &corner);
	return Vector2(corner.x, corner.y);
}
Vector2 Projection::get_viewport_half_extents() const { return upper_right_corner(*this, PLANE_NEAR); }
Vector2 Projection::get_far_plane_half_extents() const { return upper_right_corner(*this, PLANE_FAR); }
real_t Projection::get_aspect() const { return get_viewport_half_extents().aspect(); }

/// The horizontal field of view in degrees; the two sides differ when the view isn't in the middle.
real_t Projection::get_fov() const {
	// The normal's x is the cosine of the angle between that side and the camera's axis. At 90
	// degrees it is 0.707 on both sides, 45 degrees each.
	const real_t left = Math::acos(Math::abs(get_projection_plane(PLANE_LEFT).normal.x));
	const real_t right = Math::acos(Math::abs(get_projection_plane(PLANE_RIGHT).normal.x));
	return Math::rad_to_deg(left + right);
}

Array Projection::get_projection_planes(const Transform3D &p_transform) const {
	Array planes;
	for (int i = PLANE_NEAR; i <= PLANE_BOTTOM; i++) {
		planes.push_back(p_transform.xform(get_projection_plane((Planes)i)));
	}
	return planes;
}

bool Projection::get_endpoints(const Transform3D &p_transform, Vector3 *p_8points) const {
	static constexpr Planes CORNERS[8][3] = {{PLANE_FAR, PLANE_LEFT, PLANE_TOP}, {PLANE_FAR, PLANE_LEFT, PLANE_BOTTOM},
			{PLANE_FAR, PLANE_RIGHT, PLANE_TOP}, {PLANE_FAR, PLANE_RIGHT, PLANE_BOTTOM},
			{PLANE_NEAR, PLANE_LEFT, PLANE_TOP}, {PLANE_NEAR, PLANE_LEFT, PLANE_BOTTOM},
			{PLANE_NEAR, PLANE_RIGHT, PLANE_TOP}, {PLANE_NEAR, PLANE_RIGHT, PLANE_BOTTOM}};
	for (int i = 0; i < 8; i++) {
		Vector3 corner;
		const bool meets =
				get_projection_plane(CORNERS[i][0])
						.intersect_3(get_projection_plane(CORNERS[i][1]), get_projection_plane(CORNERS[i][2]), &corner);
		// Corners found before the failure are already written to the array, so it may be partly
		// filled when false is returned.
		ERR_FAIL_COND_V(!meets, false);
		p_8points[i] = p_transform.xform(corner);
	}
	return true;
}

int Projection::get_pixels_per_meter(int p_for_pixel_width) const {
	// The pixel column, counted from the left edge, of a point one unit ahead and one to the
	// right: x = 0.5 on 1000 pixels gives 750.
	return (int)((xform(Vector3(1, 0, -1)).x * 0.5f + 0.5f) * (real_t)p_for_pixel_width);
}
float Projection::get_lod_multiplier() const {
	const real_t width = get_viewport_half_extents().x;
	// The width seen at a distance of 1: with 90 degrees the half width equals the near distance,
	// which gives 2. Without perspective distance doesn't matter.
	return is_orthogonal() ? width : width * 2.0f / get_z_near();
}

// Calculating with it.

/// The determinant of the 3 by 3 matrix that is left without one column and one row.
static real_t minor_of(const Projection &p_matrix, int p_column, int p_row) {
	Vector3 left[3];
	for (int i = 0; i < 3; i++) {
		for (int j = 0; j < 3; j++) {
			// The comparisons add 1 from the left-out column or row onwards, which skips it:
			// without column 1 the indices are 0, 2, 3.
			left[i][j] = p_matrix.columns[i + (i >= p_column)][j + (j >= p_row)];
		}
	}
	return left[0].dot(left[1].cross(left[2]));
}

// Expanded along the x row, with alternating signs.
real_t Projection::determinant() const {
	return columns[0].x * minor_of(*this, 0, 0) - columns[1].x * minor_of(*this, 1, 0) +
			columns[2].x * minor_of(*this, 2, 0) - columns[3].x * minor_of(*this, 3, 0);
}

Projection Projection::inverse() const {
	const real_t det = determinant();
	// A matrix that flattens space has no inverse; the caller gets the matrix itself back after
	// the error.
	ERR_FAIL_COND_V(det == 0, *this);
	Projection inverted;
	for (int i = 0; i < 4; i++) {
		for (int j = 0; j < 4; j++) {
			// Column and row are swapped in the call, because the inverse is the transposed matrix
			// of cofactors over the determinant.
			inverted.columns[i][j] = minor_of(*this, j, i) * ((i + j) % 2 ? -1.0f : 1.0f) / det;
		}
	}
	return inverted;
}

Vector4 Projection::xform(const Vector4 &p_vec4) const {
	return columns[0] * p_vec4.x + columns[1] * p_vec4.y + columns[2] * p_vec4.z + columns[3] * p_vec4.w;
}
// Multiplies by the transposed matrix, which is the inverse only if the columns are perpendicular
// and of length 1.
Vector4 Projection::xform_inv(const Vector4 &p_vec4) const {
	return Vector4(columns[0].dot(p_vec4), columns[1].dot(p_vec4), columns[2].dot(p_vec4), columns[3].dot(p_vec4));
}
Vector3 Projection::xform(const Vector3 &p_vec3) const {
	// The 1 lets the fourth column act as a translation. A point with a resulting w of 0 has no
	// finite image.
	const Vector4 moved = xform(Vector4(p_vec3.x, p_vec3.y, p_vec3.z, 1));
	return Vector3(moved.x, moved.y, moved.z) / moved.w;
}
Plane Projection::xform4(const Plane &p_vec4) const {
	const Vector4 moved = xform(Vector4(p_vec4.normal.x, p_vec4.normal.y, p_vec4.normal.z, p_vec4.d));
	return Plane(moved.x, moved.y, moved.z, moved.w);
}
Projection Projection::operator*(const Projection &p_matrix) const {
	// Each column of the right matrix is sent through this one, so the right matrix acts first on
	// a point.
	return Projection(xform(p_matrix.columns[0]), xform(p_matrix.columns[1]), xform(p_matrix.columns[2]),
			xform(p_matrix.columns[3]));
}

Projection::operator String() const {
	return "[X: " + (String)columns[0] + ", Y: " + (String)columns[1] + ", Z: " + (String)columns[2] +
			", W: " + (String)columns[3] + "]";
}
