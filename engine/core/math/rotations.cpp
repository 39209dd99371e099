// Turns in space: the quaternion and the basis, and the ways between them, angles and axes.
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/quaternion.hpp>
#include <godot_cpp/variant/string.hpp>

using namespace godot;

// Quaternion.

Quaternion::Quaternion(const Vector3 &p_axis, real_t p_angle) : Quaternion() {
	// The delegated constructor has already made this the identity, which is what remains after an
	// error.
	ERR_FAIL_COND_MSG(!p_axis.is_normalized(), "The axis Vector3 " + (String)p_axis + " must be normalized.");
	// Dividing by the length takes out the small deviation that is_normalized() tolerates.
	const Vector3 part = p_axis * (Math::sin(p_angle * 0.5f) / p_axis.length());
	*this = Quaternion(part.x, part.y, part.z, Math::cos(p_angle * 0.5f));
}

Quaternion::Quaternion(const Vector3 &p_v0, const Vector3 &p_v1) : Quaternion() {
	ERR_FAIL_COND_MSG(p_v0.is_zero_approx() || p_v1.is_zero_approx(), "The vectors must not be zero.");
	const Vector3 from = p_v0.normalized();
	const Vector3 to = p_v1.normalized();
	const real_t cosine = from.dot(to);
	// Hardly any turn: the identity from the delegated constructor stays.
	if (cosine > 1.0f - (real_t)CMP_EPSILON) {
		return;
	}
	// For opposite vectors s below would be near 0 and the cross product has no direction to
	// offer.
	if (cosine < -1.0f + (real_t)CMP_EPSILON) {
		const Vector3 axis = from.get_any_perpendicular(); // Half a turn, about whichever axis.
		*this = Quaternion(axis.x, axis.y, axis.z, 0);
		return;
	}
	// This is twice the cosine of the half angle, so the cross product over s has the sine of the
	// half angle as its length. From x to y the cosine is 0, s is 1.414, and both z and w become
	// 0.707: a quarter turn about z.
	const real_t s = Math::sqrt((1.0f + cosine) * 2.0f);
	const Vector3 part = from.cross(to) / s;
	*this = Quaternion(part.x, part.y, part.z, s * 0.5f).normalized();
}

bool Quaternion::is_normalized() const {
	return Math::is_equal_approx(length_squared(), (real_t)1, (real_t)UNIT_EPSILON);
}
// Compares numbers, not turns: q and -q turn alike but count as different here.
bool Quaternion::is_equal_approx(const Quaternion &p_quaternion) const {
	return Math::is_equal_approx(x, p_quaternion.x) && Math::is_equal_approx(y, p_quaternion.y) &&
			Math::is_equal_approx(z, p_quaternion.z) && Math::is_equal_approx(w, p_quaternion.w);
}
bool Quaternion::is_finite() const {
	return Math::is_finite(x) && Math::is_finite(y) && Math::is_finite(z) && Math::is_finite(w);
}

Quaternion Quaternion::inverse() const {
	ERR_FAIL_COND_V_MSG(!is_normalized(), Quaternion(), "The quaternion " + operator String() + " must be normalized.");
	// For unit length the conjugate is the inverse, hence the check above.
	return Quaternion(-x, -y, -z, w);
}

// A turn as its axis times its angle, and back.
Quaternion Quaternion::log() const {
	// The whole angle is used, not the half that a mathematical quaternion logarithm has. exp()
	// expects the same, so the two must change together.
	const Vector3 turn = get_axis() * get_angle();
	return Quaternion(turn.x, turn.y, turn.z, 0);
}
Quaternion Quaternion::exp() const {
	const Vector3 turn(x, y, z);
	const real_t angle = turn.length();
	const Vector3 axis = turn.normalized();
	// A tiny turn has no reliable axis, and the constructor would reject one that isn't
	// normalized, so it counts as no turn.
	return angle < (real_t)CMP_EPSILON || !axis.is_normalized() ? Quaternion() : Quaternion(axis, angle);
}

real_t Quaternion::angle_to(const Quaternion &p_to) const {
	// The dot product is the cosine of half the angle, and 2 * c * c - 1 doubles it: 0.707 gives
	// 0, a quarter turn. Squaring drops the sign, so q and -q are equally far away.
	const real_t cosine_of_half = dot(p_to);
	return Math::acos(cosine_of_half * cosine_of_half * 2 - 1);
}

Vector3 Quaternion::get_euler(EulerOrder p_order) const {
	ERR_FAIL_COND_V_MSG(!is_normalized(), Vector3(), "The quaternion " + operator String() + " must be normalized.");
	return Basis(*this).get_euler(p_order);
}

/// The angles in the engine's usual order: first about z, then x, then y.
Quaternion Quaternion::from_euler(const Vector3 &p_euler) {
	// Half angles, as in any quaternion. The result is the product y * x * z written out, whose
	// rightmost factor turns first.
	const real_t sin_y = Math::sin(p_euler.y * 0.5f), cos_y = Math::cos(p_euler.y * 0.5f);
	const real_t sin_x = Math::sin(p_euler.x * 0.5f), cos_x = Math::cos(p_euler.x * 0.5f);
	const real_t sin_z = Math::sin(p_euler.z * 0.5f), cos_z = Math::cos(p_euler.z * 0.5f);
	return Quaternion(sin_y * cos_x * sin_z + cos_y * sin_x * cos_z, sin_y * cos_x * cos_z - cos_y * sin_x * sin_z,
			-sin_y * sin_x * cos_z + cos_y * cos_x * sin_z, sin_y * sin_x * sin_z + cos_y * cos_x * cos_z);
}

// Returns the identity from the calling method on failure, so it can only stand where a Quaternion
// is returned.
#define NEEDS_UNIT_QUATERNIONS(m_to)                                                                                   \
	ERR_FAIL_COND_V_MSG(                                                                                               \
			!is_normalized(), Quaternion(), "The start quaternion " + operator String() + " must be normalized.");     \
	ERR_FAIL_COND_V_MSG(                                                                                               \
			!m_to.is_normalized(), Quaternion(), "The end quaternion " + (String)m_to + " must be normalized.")

Quaternion Quaternion::slerp(const Quaternion &p_to, real_t p_weight) const {
	NEEDS_UNIT_QUATERNIONS(p_to);
	real_t cosine = dot(p_to);
	const Quaternion to = cosine < 0 ? -p_to : p_to; // Of the two ways round, the short one.
	cosine = Math::abs(cosine);
	if (1.0f - cosine <= (real_t)CMP_EPSILON) {
		return *this * (1.0f - p_weight) + to * p_weight; // So close that the sines below would be lost in rounding.
	}
	// Half the angle of the turn between the two. At 45 degrees and weight 0.5 both factors are
	// sin(22.5) / sin(45), about 0.541, which keeps the length at 1.
	const real_t angle = Math::acos(cosine);
	const real_t sine = Math::sin(angle);
	return *this * (Math::sin((1.0f - p_weight) * angle) / sine) + to * (Math::sin(p_weight * angle) / sine);
}

Quaternion Quaternion::slerpni(const Quaternion &p_to, real_t p_weight) const {
	NEEDS_UNIT_QUATERNIONS(p_to);
	// The sign is kept here, unlike in slerp(), so with a negative cosine the path goes the long
	// way round.
	const real_t cosine = dot(p_to);
	// Near 1 and near -1 alike the sine is too small to divide by; the start is returned whatever
	// the weight.
	if (Math::abs(cosine) > 0.9999f) {
		return *this;
	}
	const real_t angle = Math::acos(cosine);
	const real_t sine = Math::sin(angle);
	return *this * (Math::sin((1.0f - p_weight) * angle) / sine) + p_to * (Math::sin(p_weight * angle) / sine);
}

/// A smooth way through four turns: the curve is drawn on their logarithms, once as seen from the start and once from
/// the end, and the two are blended, since each is exact only near where it is seen from.
template <typename Curve>
static Quaternion through_four(
		Quaternion p_from, Quaternion p_to, Quaternion p_pre, Quaternion p_post, real_t p_weight, Curve &&p_curve) {
	// The way through a matrix gives each turn a uniform sign and unit length, which inverse()
	// needs later.
	p_from = Basis(p_from).get_rotation_quaternion();
	p_pre = Basis(p_pre).get_rotation_quaternion();
	p_to = Basis(p_to).get_rotation_quaternion();
	p_post = Basis(p_post).get_rotation_quaternion();
	// Signs are settled along the chain: pre and to against from, then post against to. The order
	// matters, since post has to be compared with to after its possible flip.
	if (std::signbit(p_from.dot(p_pre))) {
		p_pre = -p_pre;
	}
	const bool flipped = std::signbit(p_from.dot(p_to));
	if (flipped) {
		p_to = -p_to;
	}
	// A dot product of exactly 0 follows the flip of the neighbour, so that post doesn't fall out
	// of step with it.
	if (flipped ? p_to.dot(p_post) <= 0 : std::signbit(p_to.dot(p_post))) {
		p_post = -p_post;
	}
	// Captures by reference, so it sees the quaternions with their final signs. The curve runs
	// separately over x, y and z of the logarithms, and exp() makes a turn of the outcome,
	// relative to p_place.
	const auto seen_from = [&](const Quaternion &p_place) {
		const Quaternion back = p_place.inverse();
		const Quaternion from = (back * p_from).log(), to = (back * p_to).log();
		const Quaternion pre = (back * p_pre).log(), post = (back * p_post).log();
		const Quaternion turn(p_curve(from.x, to.x, pre.x, post.x), p_curve(from.y, to.y, pre.y, post.y),
				p_curve(from.z, to.z, pre.z, post.z), 0);
		return p_place * turn.exp();
	};
	// At weight 0 the curve seen from the start counts fully, at weight 1 the one seen from the
	// end.
	return seen_from(p_from).slerp(seen_from(p_to), p_weight);
}

Quaternion Quaternion::spherical_cubic_interpolate(
		const Quaternion &p_b, const Quaternion &p_pre_a, const Quaternion &p_post_b, real_t p_weight) const {
	NEEDS_UNIT_QUATERNIONS(p_b);
	return through_four(*this, p_b, p_pre_a, p_post_b, p_weight, [=](real_t from, real_t to, real_t pre, real_t post) {
		return Math::cubic_interpolate(from, to, pre, post, p_weight);
	});
}

Quaternion Quaternion::spherical_cubic_interpolate_in_time(const Quaternion &p_b, const Quaternion &p_pre_a,
		const Quaternion &p_post_b, real_t p_weight, real_t p_b_t, real_t p_pre_a_t, real_t p_post_b_t) const {
	NEEDS_UNIT_QUATERNIONS(p_b);
	return through_four(*this, p_b, p_pre_a, p_post_b, p_weight, [=](real_t from, real_t to, real_t pre, real_t post) {
		return Math::cubic_interpolate_in_time(from, to, pre, post, p_weight, p_b_t, p_pre_a_t, p_post_b_t);
	});
}

Vector3 Quaternion::get_axis() const {
	// Close to no turn the divisor below nears 0. The raw part is returned instead, so the result
	// is then not of unit length, and it is the zero vector for the identity.
	if (Math::abs(w) > 1 - (real_t)CMP_EPSILON) {
		return Vector3(x, y, z);
	}
	return Vector3(x, y, z) * (1.0f / Math::sqrt(1 - w * w));
}

void Quaternion::get_axis_angle(Vector3 &r_axis, real_t &r_angle) const {
	r_axis = get_axis();
	r_angle = get_angle();
}

Vector3 Quaternion::xform(const Vector3 &p_v) const {
	ERR_FAIL_COND_V_MSG(!is_normalized(), p_v, "The quaternion " + operator String() + " must be normalized.");
	const Vector3 axis(x, y, z);
	// Two cross products give the same as q * v * inverse(q) with less work, but only for unit
	// length. On failure the vector comes back unturned.
	const Vector3 side = axis.cross(p_v);
	return p_v + ((side * w) + axis.cross(side)) * 2.0f;
}

// The right-hand turn comes first when the product is applied to a vector. The order can't be
// swapped.
Quaternion Quaternion::operator*(const Quaternion &p_q) const {
	return Quaternion(w * p_q.x + x * p_q.w + y * p_q.z - z * p_q.y, w * p_q.y + y * p_q.w + z * p_q.x - x * p_q.z,
			w * p_q.z + z * p_q.w + x * p_q.y - y * p_q.x, w * p_q.w - x * p_q.x - y * p_q.y - z * p_q.z);
}

Quaternion::operator String() const {
	return "(" + String::num_real(x, true) + ", " + String::num_real(y, true) + ", " + String::num_real(z, true) +
			", " + String::num_real(w, true) + ")";
}

// Basis: inverse and shape.

real_t Basis::determinant() const { return rows[0].dot(rows[1].cross(rows[2])); }

void Basis::invert() {
	// The cross products of the rows are the inverse's columns, but for the common factor.
	const Vector3 x = rows[1].cross(rows[2]);
	// The first cross product is reused: its dot product with the first row is the determinant.
	const real_t det = rows[0].dot(x);
	// Without an inverse the basis stays as it was, and inverse() then returns a plain copy.
	ERR_FAIL_COND(det == 0);
	const real_t s = 1.0f / det;
	*this = Basis(x * s, rows[2].cross(rows[0]) * s, rows[0].cross(rows[1]) * s);
}
Basis Basis::inverse() const {
	Basis inverted = *this;
	inverted.invert();
	return inverted;
}

// Gram-Schmidt, in a fixed order: x keeps its direction, y loses its share along x, and z loses
// its shares along both. Each has to be normalized before the next step projects on it.
void Basis::orthonormalize() {
	Vector3 x = get_column(0);
	Vector3 y = get_column(1);
	Vector3 z = get_column(2);
	x.normalize();
	y = y - x * x.dot(y);
	y.normalize();
	z = z - x * x.dot(z) - y * y.dot(z);
	z.normalize();
	set_columns(x, y, z);
}
Basis Basis::orthonormalized() const {
	Basis pure = *this;
	pure.orthonormalize();
	return pure;
}
void Basis::orthogonalize() {
	// Has to be read first, as the next step sets the lengths to 1.
	const Vector3 scale = get_scale();
	orthonormalize();
	scale_local(scale);
}
Basis Basis::orthogonalized() const {
	Basis square = *this;
	square.orthogonalize();
	return square;
}

bool Basis::is_orthogonal() const {
	const Vector3 x = get_column(0), y = get_column(1), z = get_column(2);
	return Math::is_zero_approx(x.dot(y)) && Math::is_zero_approx(x.dot(z)) && Math::is_zero_approx(y.dot(z));
}
bool Basis::is_orthonormal() const {
	return get_column(0).is_normalized() && get_column(1).is_normalized() && get_column(2).is_normalized() &&
			is_orthogonal();
}
// Perpendicular columns of equal length, whatever that length is. A mirrored basis passes too.
bool Basis::is_conformal() const {
	const real_t size = get_column(0).length_squared();
	return Math::is_equal_approx(size, get_column(1).length_squared()) &&
			Math::is_equal_approx(size, get_column(2).length_squared()) && is_orthogonal();
}
bool Basis::is_diagonal() const {
	return Math::is_zero_approx(rows[0].y) && Math::is_zero_approx(rows[0].z) && Math::is_zero_approx(rows[1].x) &&
			Math::is_zero_approx(rows[1].z) && Math::is_zero_approx(rows[2].x) && Math::is_zero_approx(rows[2].y);
}
bool Basis::is_rotation() const {
	// With equal perpendicular columns, a determinant of 1 means that their length is 1 and
	// nothing is mirrored; a mirrored one has -1.
	return is_conformal() && Math::is_equal_approx(determinant(), (real_t)1, (real_t)UNIT_EPSILON);
}
bool Basis::is_equal_approx(const Basis &p_basis) const {
	return rows[0].is_equal_approx(p_basis.rows[0]) && rows[1].is_equal_approx(p_basis.rows[1]) &&
			rows[2].is_equal_approx(p_basis.rows[2]);
}

// Basis: scale.

/// A mirrored basis has no telling which axis is mirrored, so all three scales are negative.
Vector3 Basis::get_scale() const { return get_scale_abs() * SIGN(determinant()); }
Vector3 Basis::get_scale_abs() const {
	return Vector3(get_column(0).length(), get_column(1).length(), get_column(2).length());
}
// The rows' lengths measure the scale along the outer axes, the columns' lengths along the basis's
// own. A flat basis has the determinant 0, and SIGN then makes the whole result 0.
Vector3 Basis::get_scale_global() const {
	return Vector3(rows[0].length(), rows[1].length(), rows[2].length()) * SIGN(determinant());
}
real_t Basis::get_uniform_scale() const {
	return (get_column(0).length() + get_column(1).length() + get_column(2).length()) / 3.0f;
}

Basis Basis::scaled_orthogonal(const Vector3 &p_scale) const {
	// Works with the change from 1, so that a scale of 1 on all axes adds nothing.
	const Vector3 growth = p_scale - Vector3(1, 1, 1);
	const bool shrinks = std::signbit(growth.x + growth.y + growth.z);
	const Basis pure = orthonormalized();
	// Brings the growth, given along the outer axes, into the directions of the basis.
	const Vector3 along = pure.xform_inv(growth);
	Vector3 scale;
	for (int i = 0; i < 3; i++) {
		for (int j = 0; j < 3; j++) {
			// The absolute value keeps a share from cancelling another merely because an axis
			// points the opposite way.
			scale[j] += along[i] * Math::abs(get_column(i).normalized().dot(pure.get_column(j)));
		}
	}
	// The turn into the basis's directions may have reversed the overall sign; this makes growth
	// stay growth and shrinking stay shrinking.
	if (shrinks != std::signbit(scale.x + scale.y + scale.z)) {
		scale = -scale;
	}
	return scaled_local(Vector3(1, 1, 1) + scale);
}

// The scale is the right-hand factor and acts first, along the unturned axes, so no skew arises.
// The two methods below do the same.
void Basis::set_axis_angle_scale(const Vector3 &p_axis, real_t p_angle, const Vector3 &p_scale) {
	*this = from_scale(p_scale).rotated(p_axis, p_angle);
}
void Basis::set_euler_scale(const Vector3 &p_euler, const Vector3 &p_scale, EulerOrder p_order) {
	*this = from_scale(p_scale).rotated(p_euler, p_order);
}
void Basis::set_quaternion_scale(const Quaternion &p_quaternion, const Vector3 &p_scale) {
	*this = from_scale(p_scale).rotated(p_quaternion);
}

Vector3 Basis::rotref_posscale_decomposition(Basis &rotref) const {
	ERR_FAIL_COND_V(determinant() == 0, Vector3());
	// The transposed matrix times the matrix holds the dot products of the columns, so diagonal
	// means that they are perpendicular. Skew can't be split into turn and scale.
	ERR_FAIL_COND_V(!(transposed() * (*this)).is_diagonal(), Vector3());
	const Vector3 scale = get_scale();
	rotref = *this * from_scale(scale.inverse());
	// By now the output has been overwritten, while the two checks before leave it alone. Each
	// failure returns the zero vector.
	ERR_FAIL_COND_V(!rotref.is_orthogonal(), Vector3());
	return scale.abs();
}

// Basis: turns.

Basis Basis::rotated(const Vector3 &p_axis, real_t p_angle) const { return Basis(p_axis, p_angle) * (*this); }
// The new turn is on the right and so goes about the basis's own axes; in rotated() it is on the
// left and goes about the outer ones.
Basis Basis::rotated_local(const Vector3 &p_axis, real_t p_angle) const { return (*this) * Basis(p_axis, p_angle); }
Basis Basis::rotated(const Vector3 &p_euler, EulerOrder p_order) const {
	return from_euler(p_euler, p_order) * (*this);
}
Basis Basis::rotated(const Quaternion &p_quaternion) const { return Basis(p_quaternion) * (*this); }

/// The turn alone: scale and skew taken out, and mirrored back.
static Basis turn_of(const Basis &p_basis) {
	const Basis pure = p_basis.orthonormalized();
	// Negating three axes flips the determinant's sign, which makes a mirrored basis a proper turn
	// for the conversions that follow.
	return pure.determinant() < 0 ? pure.scaled(Vector3(-1, -1, -1)) : pure;
}
Vector3 Basis::get_euler_normalized(EulerOrder p_order) const { return turn_of(*this).get_euler(p_order); }
Quaternion Basis::get_rotation_quaternion() const { return turn_of(*this).get_quaternion(); }
void Basis::get_rotation_axis_angle(Vector3 &p_axis, real_t &p_angle) const {
	turn_of(*this).get_axis_angle(p_axis, p_angle);
}
void Basis::get_rotation_axis_angle_local(Vector3 &p_axis, real_t &p_angle) const {
	// The transpose of a turn is the turn backwards, so the angle is negated afterwards to restore
	// the direction.
	turn_of(transposed()).get_axis_angle(p_axis, p_angle);
	p_angle = -p_angle;
}

// Replaces the whole basis and doesn't add to its present turn. Both directions need unit length,
// because their dot product is taken as the cosine. If they are parallel or opposite, the cross
// product is zero and the basis stays as it is.
void Basis::rotate_to_align(Vector3 p_start_direction, Vector3 p_end_direction) {
	const Vector3 axis = p_start_direction.cross(p_end_direction).normalized();
	if (axis.length_squared() != 0) {
		set_axis_angle(axis, Math::acos(p_start_direction.dot(p_end_direction)));
	}
}

Quaternion Basis::get_quaternion() const {
	ERR_FAIL_COND_V_MSG(!is_rotation(), Quaternion(),
			"Basis " + operator String() +
					" must be normalized in order to be casted to a Quaternion. Use get_rotation_quaternion() or call "
					"orthonormalized() if the Basis contains linearly independent vectors.");
	const real_t trace = rows[0].x + rows[1].y + rows[2].z;
	// The trace is 4 * w * w - 1, so the root is 2 * w and s is 1 / (4 * w). For a quarter turn
	// about z the trace is 1, the root 1.414, and z = 2 * 0.3536 = w = 0.707.
	if (trace > 0) {
		const real_t root = Math::sqrt(trace + 1.0f);
		const real_t s = 0.5f / root;
		return Quaternion(
				(rows[2].y - rows[1].z) * s, (rows[0].z - rows[2].x) * s, (rows[1].x - rows[0].y) * s, root * 0.5f);
	}
	// Near half a turn w is too small to divide by; the largest of the other three isn't.
	const int i = rows[0].x < rows[1].y ? (rows[1].y < rows[2].z ? 2 : 1) : (rows[0].x < rows[2].z ? 2 : 0);
	// The next two axes in cyclic order, which keeps the signs in the last line for w right for
	// each i.
	const int j = (i + 1) % 3;
	const int k = (i + 2) % 3;
	// Twice the largest part. Half a turn about x has the diagonal 1, -1, -1, so the root is 2, x
	// is 1 and the rest is 0.
	const real_t root = Math::sqrt(rows[i][i] - rows[j][j] - rows[k][k] + 1.0f);
	const real_t s = 0.5f / root;
	Quaternion turn;
	turn[i] = root * 0.5f;
	turn[j] = (rows[j][i] + rows[i][j]) * s;
	turn[k] = (rows[k][i] + rows[i][k]) * s;
	turn.w = (rows[k][j] - rows[j][k]) * s;
	return turn;
}

void Basis::set_quaternion(const Quaternion &p_quaternion) {
	const Quaternion &q = p_quaternion;
	// Dividing by the squared length cancels any scale of the quaternion, so it needn't be
	// normalized, but it must not be zero.
	const real_t s = 2.0f / q.length_squared();
	const real_t xs = q.x * s, ys = q.y * s, zs = q.z * s;
	const real_t wx = q.w * xs, wy = q.w * ys, wz = q.w * zs;
	const real_t xx = q.x * xs, xy = q.x * ys, xz = q.x * zs;
	const real_t yy = q.y * ys, yz = q.y * zs, zz = q.z * zs;
	set(1.0f - (yy + zz), xy - wz, xz + wy, xy + wz, 1.0f - (xx + zz), yz - wx, xz - wy, yz + wx, 1.0f - (xx + yy));
}

void Basis::set_axis_angle(const Vector3 &p_axis, real_t p_angle) {
	ERR_FAIL_COND_MSG(!p_axis.is_normalized(), "The axis Vector3 " + (String)p_axis + " must be normalized.");
	const real_t cosine = Math::cos(p_angle);
	const real_t sine = Math::sin(p_angle);
	// Rodrigues' formula: the products with t are the symmetric part, and the sine times the axis
	// is the part that changes sign across the diagonal. On a failed check the basis stays as it
	// was.
	const real_t t = 1 - cosine;
	const Vector3 squared = p_axis * p_axis;
	const real_t xy = p_axis.x * p_axis.y * t, xz = p_axis.x * p_axis.z * t, yz = p_axis.y * p_axis.z * t;
	const Vector3 side = p_axis * sine;
	set(squared.x + cosine * (1.0f - squared.x), xy - side.z, xz + side.y, xy + side.z,
			squared.y + cosine * (1.0f - squared.y), yz - side.x, xz - side.y, yz + side.x,
			squared.z + cosine * (1.0f - squared.z));
}

void Basis::get_axis_angle(Vector3 &r_axis, real_t &r_angle) const {
	// The symmetric part cancels in these differences, leaving the axis times twice the sine of
	// the angle.
	const Vector3 side(rows[2].y - rows[1].z, rows[0].z - rows[2].x, rows[1].x - rows[0].y);
	const real_t trace = rows[0].x + rows[1].y + rows[2].z;
	if (!side.is_zero_approx()) {
		r_axis = side / side.length();
		// The trace of a turn is 1 + 2 * cos(angle). The angle lies between 0 and half a turn; the
		// axis carries the direction.
		r_angle = Math::acos((trace - 1) / 2);
		return;
	}
	// A symmetric matrix is no turn at all, or half a turn about the one axis that it leaves in place.
	if (is_diagonal() && Math::abs(trace - 3) < 3 * (real_t)CMP_EPSILON) {
		// With no turn any axis would do; this one has unit length, so set_axis_angle() accepts
		// it.
		r_axis = Vector3(0, 1, 0);
		r_angle = 0;
		return;
	}
	// After half a turn the diagonal holds 2 * a * a - 1 for each axis part a, so this gives the
	// squares. The largest is used as divisor because the others may be 0.
	const Vector3 squared = (get_main_diagonal() + Vector3(1, 1, 1)) / 2;
	const int i = squared.x > squared.y && squared.x > squared.z ? 0 : (squared.y > squared.z ? 1 : 2);
	const int j = (i + 1) % 3;
	const int k = (i + 2) % 3;
	r_axis[i] = Math::sqrt(squared[i]);
	// The two mirrored elements add up to four times the product of two axis parts. For the axis
	// (0.6, 0.8, 0) the sum is 1.92, and 1.92 / 4 / 0.8 = 0.6 gives x from y.
	r_axis[j] = (rows[i][j] + rows[j][i]) / 4 / r_axis[i];
	r_axis[k] = (rows[i][k] + rows[k][i]) / 4 / r_axis[i];
	r_angle = (real_t)Math::PI;
}

// Basis: Euler angles.
//
// An order names the axes from the outermost turn to the innermost, so YXZ turns about z first. In each order one
// element of the matrix is the sine of the middle angle; when that is a quarter turn, the outer and the inner axis are
// one and the same, and the whole turn is given to one of them.

Basis Basis::from_euler(const Vector3 &p_euler, EulerOrder p_order) {
	Basis turned;
	turned.set_euler(p_euler, p_order);
	return turned;
}

void Basis::set_euler(const Vector3 &p_euler, EulerOrder p_order) {
	real_t c = Math::cos(p_euler.x);
	real_t s = Math::sin(p_euler.x);
	// The elements are given row by row.
	const Basis x(1, 0, 0, 0, c, -s, 0, s, c);
	c = Math::cos(p_euler.y);
	s = Math::sin(p_euler.y);
	const Basis y(c, 0, s, 0, 1, 0, -s, 0, c);
	c = Math::cos(p_euler.z);
	s = Math::sin(p_euler.z);
	const Basis z(c, -s, 0, s, c, 0, 0, 0, 1);
	switch (p_order) {
		case EULER_ORDER_XYZ: *this = x * (y * z); return;
		case EULER_ORDER_XZY: *this = x * z * y; return;
		case EULER_ORDER_YXZ: *this = y * x * z; return;
		case EULER_ORDER_YZX: *this = y * z * x; return;
		case EULER_ORDER_ZXY: *this = z * x * y; return;
		case EULER_ORDER_ZYX: *this = z * y * x; return;
	}
	// Reached only with a value outside the enum; the basis is then unchanged.
	ERR_FAIL_MSG("Invalid Euler order parameter.");
}

Vector3 Basis::get_euler(EulerOrder p_order) const {
	// Beyond this the elements used for the other two angles are nearly 0, and atan2 would return
	// noise.
	static constexpr real_t ALMOST_ONE = 1.0f - (real_t)CMP_EPSILON;
	static constexpr real_t QUARTER = (real_t)(Math::PI / 2);
	const auto &m = rows;
	switch (p_order) {
		case EULER_ORDER_XYZ: {
			const real_t sine = m[0].z;
			// The order of the checks matters: the locked case is sorted out before either of the
			// other formulas is used. The whole remaining turn goes to x, and z is 0.
			if (Math::abs(sine) >= ALMOST_ONE) {
				return Vector3(Math::atan2(m[2].y, m[1].y), sine > 0 ? QUARTER : -QUARTER, 0);
			}
			// A turn about y alone is read so that it may pass a quarter turn.
			if (m[1].x == 0 && m[0].y == 0 && m[1].z == 0 && m[2].y == 0 && m[1].y == 1) {
				return Vector3(0, Math::atan2(m[0].z, m[0].x), 0);
			}
			// asin gives the middle angle within a quarter turn either way, and the outer two,
			// from atan2, cover the full circle. The other orders work alike.
			return Vector3(Math::atan2(-m[1].z, m[2].z), Math::asin(sine), Math::atan2(-m[0].y, m[0].x));
		}
		case EULER_ORDER_XZY: {
			const real_t sine = -m[0].y;
			if (Math::abs(sine) >= ALMOST_ONE) {
				// With y at 0, x takes the whole remaining turn.
				return Vector3(-Math::atan2(m[1].z, m[2].z), 0, sine > 0 ? QUARTER : -QUARTER);
			}
			return Vector3(Math::atan2(m[2].y, m[1].y), Math::atan2(m[0].z, m[0].x), Math::asin(sine));
		}
		case EULER_ORDER_YXZ: {
			const real_t sine = -m[1].z;
			if (Math::abs(sine) >= ALMOST_ONE) {
				// Here y takes it, with the opposite sign at the lower end, where the outer and
				// the inner axis point against each other.
				const real_t rest = Math::atan2(m[0].y, m[0].x);
				return sine > 0 ? Vector3(QUARTER, rest, 0) : Vector3(-QUARTER, -rest, 0);
			}
			// A turn about x alone is read so that it may pass a quarter turn.
			if (m[1].x == 0 && m[0].y == 0 && m[0].z == 0 && m[2].x == 0 && m[0].x == 1) {
				// Without this, 120 degrees about x would be read as 60 about x with half turns
				// about y and z.
				return Vector3(Math::atan2(sine, m[1].y), 0, 0);
			}
			return Vector3(Math::asin(sine), Math::atan2(m[0].z, m[2].z), Math::atan2(m[1].x, m[1].y));
		}
		case EULER_ORDER_YZX: {
			const real_t sine = m[1].x;
			if (Math::abs(sine) >= ALMOST_ONE) {
				// Here the inner axis, x, takes the whole remaining turn and the outer one, y, is
				// 0.
				return Vector3(Math::atan2(m[2].y, m[2].z), 0, sine > 0 ? QUARTER : -QUARTER);
			}
			return Vector3(Math::atan2(-m[1].z, m[1].y), Math::atan2(-m[2].x, m[0].x), Math::asin(sine));
		}
		case EULER_ORDER_ZXY: {
			const real_t sine = m[2].y;
			if (Math::abs(sine) >= ALMOST_ONE) {
				// The inner axis, y, takes the remaining turn here as well.
				return Vector3(sine > 0 ? QUARTER : -QUARTER, Math::atan2(m[0].z, m[0].x), 0);
			}
			return Vector3(Math::asin(sine), Math::atan2(-m[2].x, m[2].z), Math::atan2(-m[0].y, m[1].y));
		}
		case EULER_ORDER_ZYX: {
			const real_t sine = -m[2].x;
			if (Math::abs(sine) >= ALMOST_ONE) {
				// In this order the remaining turn goes to z, the outer axis.
				return Vector3(0, sine > 0 ? QUARTER : -QUARTER, -Math::atan2(m[0].y, m[1].y));
			}
			return Vector3(Math::atan2(m[2].y, m[2].z), Math::asin(sine), Math::atan2(m[1].x, m[0].x));
		}
	}
	ERR_FAIL_V_MSG(Vector3(), "Invalid parameter for get_euler(order).");
}

// Basis: the rest.

Basis Basis::lerp(const Basis &p_to, real_t p_weight) const {
	// Blends the numbers row by row, so what lies between two turns is generally not a turn:
	// lengths shrink and angles skew. slerp() is the way to blend turns.
	return from_rows(rows[0].lerp(p_to.rows[0], p_weight), rows[1].lerp(p_to.rows[1], p_weight),
			rows[2].lerp(p_to.rows[2], p_weight));
}

Basis Basis::slerp(const Basis &p_to, real_t p_weight) const {
	// Both ends have to pass is_rotation(); for one that doesn't, get_quaternion() reports an
	// error and the identity takes its place.
	Basis between(get_quaternion().slerp(p_to.get_quaternion(), p_weight));
	for (int i = 0; i < 3; i++) {
		between.rows[i] *= Math::lerp(rows[i].length(), p_to.rows[i].length(), p_weight);
	}
	return between;
}

Basis Basis::looking_at(const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	ERR_FAIL_COND_V_MSG(p_target.is_zero_approx(), Basis(), "The target vector can't be zero.");
	ERR_FAIL_COND_V_MSG(p_up.is_zero_approx(), Basis(), "The up vector can't be zero.");
	// A camera looks along negative z, a model's face is on its positive z.
	const Vector3 z = p_use_model_front ? p_target.normalized() : -p_target.normalized();
	// Perpendicular to both up and z. Its length is below 1 unless those are at right angles, so
	// it is normalized below.
	Vector3 x = p_up.cross(z);
	if (x.is_zero_approx()) {
		WARN_PRINT("Target and up vectors are colinear. This is not advised as it may cause unwanted rotation around "
				   "local Z axis.");
		// Any sideways direction will do once up gives none; a zero vector couldn't be normalized
		// to a usable axis.
		x = p_up.get_any_perpendicular();
	}
	x.normalize();
	// Since z and x are perpendicular and of unit length, y needs no normalizing. It is the up
	// direction tilted until it stands upright on z.
	return Basis(x, z.cross(x), z);
}

Basis::operator String() const {
	// Prints the columns, that is, the axes, although the matrix is stored in rows.
	return "[X: " + (String)get_column(0) + ", Y: " + (String)get_column(1) + ", Z: " + (String)get_column(2) + "]";
}
