// The engine's maths: values worked out by hand, and turns that must come back from every form they can be written in.
#include "core/builtin.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

#include <gtest/gtest.h>

using namespace godot;

// Checks numbers, vectors, turns, transforms, boxes, projections, colours, their text and random
// draws against values worked out by hand, or by going to another form and back. Most cases sit in
// tables whose rows name themselves when they fail. The last test goes through Variant instead, by
// way of called() and Variant::evaluate, so it covers the types and overflows that a script would
// meet as well as the values.
static constexpr double PI = Math::PI;

TEST(Math, Numbers) {
	// Ranges are half open: wrapping PI into -PI..PI gives -PI, and so does a value a millionth
	// short of it, which counts as the end. Angles go the short way over the seam, so from 3 to -3
	// is 2 * PI - 6, about 0.28, rather than -6. Turning away from the target with a negative step
	// stops opposite to it, at 1 - PI.
	const struct {
		const char *what;
		// For smoothstep, 0.5 is a quarter of the way from 0 to 2, and 0.25 * 0.25 * (3 - 2 *
		// 0.25) = 0.15625. From 2 down to 0 it is three quarters of the way. An ease curve below 1
		// works from the far end: 1 - (1 - 0.75)^2 = 0.9375. A negative one eases each half: (2 *
		// 0.25)^2 / 2 = 0.125.
		double value, expected;
	} cases[] = {
			{"wrapf inside", Math::wrapf(0.5, -PI, PI), 0.5},
			{"wrapf lower end", Math::wrapf(-PI, -PI, PI), -PI},
			{"wrapf upper end", Math::wrapf(PI, -PI, PI), -PI},
			{"wrapf about the upper end", Math::wrapf(PI - 0.000001, -PI, PI), -PI},
			{"wrapf past the end", Math::wrapf(370.0, 0.0, 360.0), 10},
			{"wrapf no range", Math::wrapf(5.0, 2.0, 2.0), 2},
			{"wrapi below", (double)Math::wrapi(-1, 0, 3), 2},
			{"angle_difference over the seam", Math::angle_difference(3.0, -3.0), 2 * PI - 6},
			{"angle_difference half a turn", Math::angle_difference(0.0, PI), -PI},
			{"lerp_angle over the seam", Math::lerp_angle(3.0, -3.0, 0.5), PI},
			{"rotate_toward", Math::rotate_toward(0.0, -1.0, 0.25), -0.25},
			{"rotate_toward arrives", Math::rotate_toward(0.0, 1.0, 4.0), 1},
			{"rotate_toward away", Math::rotate_toward(0.0, 1.0, -9.0), 1 - PI},
			{"fposmod", Math::fposmod(-0.25, 1.0), 0.75},
			{"fposmod negative divisor", Math::fposmod(0.25, -1.0), -0.75},
			{"posmod", (double)Math::posmod(-7, 3), 2},
			{"snapped half way goes up", Math::snapped(2.5, 1.0), 3},
			{"snapped below 0", Math::snapped(-2.5, 1.0), -2},
			{"snapped no step", Math::snapped(0.3, 0.0), 0.3},
			{"smoothstep", Math::smoothstep(0.0, 2.0, 0.5), 0.15625},
			{"smoothstep downwards", Math::smoothstep(2.0, 0.0, 0.5), 0.84375},
			{"smoothstep no range", Math::smoothstep(1.0, 1.0, 1.5), 1},
			{"move_toward", Math::move_toward(5.0, 1.0, 1.5), 3.5},
			{"move_toward arrives", Math::move_toward(5.0, 4.0, 1.5), 4},
			{"pingpong", Math::pingpong(4.0, 3.0), 2},
			{"pingpong below 0", Math::pingpong(-1.0, 3.0), 1},
			{"ease in", Math::ease(0.5, 2.0), 0.25},
			{"ease out", Math::ease(0.75, 0.5), 0.9375},
			{"ease in and out", Math::ease(0.25, -2.0), 0.125},
			{"remap", Math::remap(75.0, 0.0, 100.0, -1.0, 1.0), 0.5},
			{"linear_to_db", Math::linear_to_db(0.5), -6.020599913},
			{"cubic_interpolate", Math::cubic_interpolate(1.0, 2.0, 0.0, 3.0, 0.5), 1.5},
			{"cubic_interpolate_in_time", Math::cubic_interpolate_in_time(0.0, 1.0, -1.0, 3.0, 0.5, 1.0, -1.0, 3.0),
					0.5},
			{"cubic_interpolate_angle", Math::cubic_interpolate_angle(3.0, -3.0, 3.0, -3.0, 0.5), PI},
			{"bezier_interpolate", Math::bezier_interpolate(0.0, 0.0, 1.0, 1.0, 0.25), 0.15625},
			{"bezier_derivative", Math::bezier_derivative(0.0, 0.0, 1.0, 1.0, 0.5), 1.5},
			{"step_decimals", (double)Math::step_decimals(0.01), 2},
			{"asin past the end", Math::asin(1.0000001), PI / 2},
	};
	for (const auto &one : cases) {
		// The tolerance is far below the millionth used in the wrapf row, so an unwrapped result
		// there would fail.
		EXPECT_NEAR(one.value, one.expected, 1e-9) << one.what;
	}
}

TEST(Math, AboutEqual) {
	// The tolerance is 0.00001 times the size of the value, but at least 0.00001, and a difference
	// must be smaller than it, not equal. At 1000 that makes 0.01, so 1000.0099 passes and
	// 1000.0101 doesn't. Infinity equals itself although the difference of two infinities is no
	// number.
	const struct {
		double left, right;
		bool equal;
	} cases[] = {
			{0, 0.0000099, true},
			{0, 0.00001, false},
			{1000, 1000.0099, true},
			{1000, 1000.0101, false},
			{0.1, 0.1000099, true}, // Below 1 the tolerance doesn't shrink.
			{Math::INF, Math::INF, true},
			{Math::INF, 1, false},
			{Math::NaN, Math::NaN, false},
	};
	for (const auto &one : cases) {
		EXPECT_EQ(Math::is_equal_approx(one.left, one.right), one.equal) << one.left << " and " << one.right;
	}
	EXPECT_FALSE(Math::is_zero_approx(0.00001));
}

// For types that know their own is_equal_approx. m_value is written out twice, the second time for
// the message of a failure, so it should be an expression without side effects.
#define EXPECT_ABOUT(m_value, m_expected)                                                                              \
	EXPECT_TRUE((m_value).is_equal_approx(m_expected)) << ((String)(m_value)).utf8().get_data()

TEST(Math, Directions) {
	EXPECT_ABOUT(Vector2(1, 0).rotated((real_t)PI / 2), Vector2(0, 1));
	// Turns are right-handed: a quarter turn about y takes x to -z.
	EXPECT_ABOUT(Vector3(1, 0, 0).rotated(Vector3(0, 1, 0), (real_t)PI / 2), Vector3(0, 0, -1));
	// A vector without length has no direction and stays zero instead of becoming NaN.
	EXPECT_EQ(Vector3().normalized(), Vector3());
	EXPECT_ABOUT(Vector2(3, 4).limit_length(1), Vector2(0.6f, 0.8f));
	EXPECT_EQ(Vector2(3, 4).limit_length(9), Vector2(3, 4));
	EXPECT_EQ(Vector3(0, 0, 1).move_toward(Vector3(0, 0, 9), 2), Vector3(0, 0, 3));
	// Only 1 is left to go, so a step of 2 stops at the target and doesn't overshoot.
	EXPECT_EQ(Vector3(0, 0, 8).move_toward(Vector3(0, 0, 9), 2), Vector3(0, 0, 9));
	// The three differ in what becomes of the part along the given direction: slide removes it,
	// bounce turns it round, and reflect keeps it and turns the rest round.
	EXPECT_EQ(Vector2(2, -3).slide(Vector2(0, -1)), Vector2(2, 0));
	EXPECT_EQ(Vector2(2, -3).bounce(Vector2(0, 1)), Vector2(2, 3));
	EXPECT_EQ(Vector2(2, -3).reflect(Vector2(0, 1)), Vector2(-2, -3));
	// The lengths blend along with the angle: half way between 2 and 4 is 3, pointing at 45
	// degrees.
	EXPECT_ABOUT(Vector2(2, 0).slerp(Vector2(0, 4), 0.5), Vector2(3, 3) / Math::sqrt(2.0f));
	EXPECT_ABOUT(Vector3(2, 0, 0).slerp(Vector3(0, 4, 0), 0.5), Vector3(3, 3, 0) / Math::sqrt(2.0f));
	EXPECT_NEAR(Vector3(1, 0, 0).signed_angle_to(Vector3(0, 0, 1), Vector3(0, 1, 0)), -PI / 2, 1e-6);
	// The conversion cuts off the fraction towards zero; rounding down would give -2 for -1.9.
	EXPECT_EQ(Vector2i(Vector2(-1.9f, 1.9f)), Vector2i(-1, 1));
	// The second direction has a negative z, which lies on the half of the octahedron that is
	// folded outwards when encoded.
	for (const Vector3 &direction : {Vector3(1, 2, 3).normalized(), Vector3(-3, 1, -2).normalized()}) {
		EXPECT_ABOUT(Vector3::octahedron_decode(direction.octahedron_encode()), direction);
	}
}

TEST(Math, TurnsInEveryForm) {
	const Vector3 angles[] = {Vector3(0.3f, -1.2f, 2.5f), Vector3(-1.1f, 0.4f, -0.7f), Vector3(0, 2.8f, 0),
			Vector3(1.4f, 0, 0),
			// Quarter turns, where the outer axis falls on the inner one in one order or another.
			Vector3((real_t)PI / 2, 0.5f, 0.2f), Vector3(0.5f, (real_t)PI / 2, 0.2f),
			Vector3(0.5f, 0.2f, (real_t)PI / 2), Vector3((real_t)-PI / 2, 0.5f, 0.2f),
			Vector3(0.5f, (real_t)-PI / 2, 0.2f), Vector3(0.5f, 0.2f, (real_t)-PI / 2), Vector3((real_t)PI, 0, 0),
			Vector3(0, (real_t)PI, 0), Vector3(0, 0, (real_t)PI)};
	// Turns are compared as matrices because several sets of angles can mean the same turn, above
	// all at quarter turns. Rounding is at its worst there too, so a row may be off by up to
	// 0.002.
	const auto same = [](const Basis &p_a, const Basis &p_b) {
		for (int i = 0; i < 3; i++) {
			if (!(p_a[i] - p_b[i]).is_equal_approx(Vector3()) && (p_a[i] - p_b[i]).length() > 0.002f) {
				return false;
			}
		}
		return true;
	};
	for (const Vector3 &euler : angles) {
		// Relies on the six orders being consecutive numbers from XYZ to ZYX.
		for (int order = EULER_ORDER_XYZ; order <= EULER_ORDER_ZYX; order++) {
			const Basis turn = Basis::from_euler(euler, (EulerOrder)order);
			const std::string what =
					std::string(((String)euler).utf8().get_data()) + " in order " + std::to_string(order);
			// The angles that come back may differ from those put in; they only have to make the
			// same turn when read in the same order.
			EXPECT_TRUE(same(Basis::from_euler(turn.get_euler((EulerOrder)order), (EulerOrder)order), turn)) << what;
			EXPECT_TRUE(same(Basis(turn.get_quaternion()), turn)) << what;
			Vector3 axis;
			real_t angle = 0;
			turn.get_axis_angle(axis, angle);
			// The axis is normalized again so that rounding in it can't scale the basis built from
			// it.
			EXPECT_TRUE(same(Basis(axis.normalized(), angle), turn)) << what;
		}
		EXPECT_TRUE(same(Basis(Quaternion::from_euler(euler)), Basis::from_euler(euler)));
	}
	// The usual order turns about z first, then x, then y.
	EXPECT_ABOUT(
			Basis::from_euler(Vector3((real_t)PI / 2, 0, (real_t)PI / 2)).xform(Vector3(1, 0, 0)), Vector3(0, 0, 1));
}

TEST(Math, Quaternions) {
	const Quaternion quarter(Vector3(0, 1, 0), (real_t)PI / 2);
	EXPECT_ABOUT(quarter.xform(Vector3(1, 0, 0)), Vector3(0, 0, -1));
	// A quaternion and its negative are the same turn. The blend has to notice this and go the
	// short way, to 45 degrees, since mixing the numbers as they are would go the long way round.
	EXPECT_ABOUT(Quaternion().slerp(-quarter, 0.5), Quaternion(Vector3(0, 1, 0), (real_t)PI / 4));
	// Built from two directions, it is the turn that takes the first to the second. The length of
	// 5 must not matter.
	EXPECT_ABOUT(Quaternion(Vector3(1, 0, 0), Vector3(0, 0, -5)), quarter);
	// Between opposite directions any axis at right angles will do, so only the outcome is checked
	// and not the quaternion.
	EXPECT_ABOUT(Quaternion(Vector3(1, 0, 0), Vector3(-1, 0, 0)).xform(Vector3(1, 0, 0)), Vector3(-1, 0, 0));
	EXPECT_ABOUT(quarter.log().exp(), quarter);
	EXPECT_NEAR(quarter.angle_to(Quaternion()), PI / 2, 1e-3);
	// The four keys are -90, 0, 90 and 180 degrees about y. They are evenly spaced, so the curve
	// must pass through 45 half way from 0 to 90.
	const Quaternion half_way = Quaternion().spherical_cubic_interpolate(
			quarter, Quaternion(Vector3(0, 1, 0), (real_t)-PI / 2), Quaternion(Vector3(0, 1, 0), (real_t)PI), 0.5);
	EXPECT_ABOUT(half_way, Quaternion(Vector3(0, 1, 0), (real_t)PI / 4));
}

TEST(Math, Places) {
	// The uneven scale has one negative factor, so the basis mirrors, which the next checks depend
	// on.
	const Transform3D place(Basis(Vector3(0, 1, 0), 0.7f).scaled_local(Vector3(2, 3, -4)), Vector3(5, 6, 7));
	EXPECT_ABOUT(place.affine_inverse().xform(place.xform(Vector3(1, 2, 3))), Vector3(1, 2, 3));
	EXPECT_ABOUT(place.basis.get_scale(), Vector3(-2, -3, -4)); // Which axis is mirrored can't be told.
	EXPECT_ABOUT(place.basis.orthonormalized().get_scale_abs(), Vector3(1, 1, 1));
	// A quaternion can't mirror, so the mirroring is taken out by turning round all three axes.
	// That leaves a proper turn, but one in which y points down.
	EXPECT_ABOUT(place.basis.get_rotation_quaternion().xform(Vector3(0, 1, 0)), Vector3(0, -1, 0));
	// In a product the right-hand transform comes first: the step along x is itself turned and
	// scaled by place.
	EXPECT_ABOUT((place * Transform3D(Basis(), Vector3(1, 0, 0))).origin, place.xform(Vector3(1, 0, 0)));
	// The point has y = 2 and so lies on the plane. After both are moved, turned and unevenly
	// scaled it must still do so.
	EXPECT_NEAR(place.xform(Plane(Vector3(0, 1, 0), 2)).distance_to(place.xform(Vector3(9, 2, -4))), 0, 1e-5);

	const Transform3D seeing = Transform3D(Basis(), Vector3(1, 0, 0)).looking_at(Vector3(4, 0, 0));
	// Looking means that -z points at the target, so it is the negated third column that faces
	// along x.
	EXPECT_ABOUT(-seeing.basis.get_column(2), Vector3(1, 0, 0));
	EXPECT_ABOUT(seeing.basis.get_column(1), Vector3(0, 1, 0));

	// The arguments are rotation, scale, skew and origin. Each must be read back from the matrix,
	// with the mirroring found again on y.
	const Transform2D flat(0.7f, Vector2(2, -3), 0.2f, Vector2(5, 6));
	EXPECT_NEAR(flat.get_rotation(), 0.7, 1e-5);
	EXPECT_ABOUT(flat.get_scale(), Vector2(2, -3));
	EXPECT_NEAR(flat.get_skew(), 0.2, 1e-5);
	EXPECT_LT(flat.determinant(), 0);
	EXPECT_ABOUT(flat.affine_inverse().xform(flat.xform(Vector2(1, 2))), Vector2(1, 2));
	// The quarter turn takes (x, y) to (-y, x), and then 10 is added to x. The corners (1, 2) and
	// (4, 6) land on (8, 1) and (4, 4), and the result is the upright box around them.
	EXPECT_ABOUT(Transform2D((real_t)PI / 2, Vector2(10, 0)).xform(Rect2(1, 2, 3, 4)), Rect2(4, 1, 4, 3));
	EXPECT_ABOUT(Transform3D(Basis(Vector3(0, 0, 1), (real_t)PI / 2), Vector3(10, 0, 0))
						 .xform(AABB(Vector3(1, 2, 0), Vector3(3, 4, 1))),
			AABB(Vector3(4, 1, 0), Vector3(4, 3, 1)));
}

TEST(Math, Boxes) {
	const Rect2 rect(1, 2, 3, 4);
	EXPECT_TRUE(rect.has_point(Vector2(1, 2)));
	// The rect spans 1 to 4 in x. Its near edges belong to it and its far ones don't, so
	// neighbouring rects never share a point.
	EXPECT_FALSE(rect.has_point(Vector2(4, 3)));
	EXPECT_FALSE(rect.intersects(Rect2(4, 2, 1, 1)));
	// The two only touch at x = 4, which counts when borders are asked for.
	EXPECT_TRUE(rect.intersects(Rect2(4, 2, 1, 1), true));
	EXPECT_EQ(rect.intersection(Rect2(0, 0, 2, 9)), Rect2(1, 2, 1, 4));
	// Together they reach from 0 to 4 in x and from 2 to 14 in y, hence a size of 4 by 12.
	EXPECT_EQ(rect.merge(Rect2(0, 5, 1, 9)), Rect2(0, 2, 4, 12));
	EXPECT_EQ(rect.expand(Vector2(0, 9)), Rect2(0, 2, 4, 7));
	EXPECT_EQ(rect.grow(-1), Rect2(2, 3, 1, 2));
	// Growing at the top moves y up by 1 and adds 1 to the height, so the bottom stays where it
	// was.
	EXPECT_EQ(rect.grow_side(SIDE_TOP, 1), Rect2(1, 1, 3, 5));
	// A negative width runs left from 5 to 3; abs() names the same area by its top left corner.
	EXPECT_EQ(Rect2(5, 5, -2, 1).abs(), Rect2(3, 5, 2, 1));

	const AABB box(Vector3(0, 0, 0), Vector3(2, 2, 2));
	// Unlike a rect, a box includes its far faces when asked about a point, yet boxes that only
	// touch don't intersect.
	EXPECT_TRUE(box.has_point(Vector3(2, 2, 2)));
	EXPECT_FALSE(box.intersects(AABB(Vector3(2, 0, 0), Vector3(1, 1, 1))));
	// The corner furthest along the given direction: the greatest x and the least y.
	EXPECT_EQ(box.get_support(Vector3(1, -1, 0)), Vector3(2, 0, 0));
	Vector3 point;
	Vector3 normal;
	// The segment comes from above and first meets the top face at y = 2, whose normal points back
	// up at it.
	EXPECT_TRUE(box.intersects_segment(Vector3(1, 5, 1), Vector3(1, 1, 1), &point, &normal));
	EXPECT_EQ(point, Vector3(1, 2, 1));
	EXPECT_EQ(normal, Vector3(0, 1, 0));
	// This one ends at y = 3, short of the box, and the ray below starts above the box and goes
	// away from it.
	EXPECT_FALSE(box.intersects_segment(Vector3(1, 5, 1), Vector3(1, 3, 1)));
	EXPECT_FALSE(box.find_intersects_ray(Vector3(1, 5, 1), Vector3(0, 1, 0)));

	const Plane floor(Vector3(0, 0, 0), Vector3(1, 0, 0), Vector3(0, 0, 1));
	EXPECT_EQ(floor.normal, Vector3(0, 1, 0)); // Clockwise as seen from above.
	EXPECT_TRUE(floor.intersects_ray(Vector3(1, 3, 0), Vector3(0, -1, 0), &point));
	EXPECT_EQ(point, Vector3(1, 0, 0));
	EXPECT_FALSE(floor.intersects_ray(Vector3(1, 3, 0), Vector3(0, 1, 0), &point));
	// The planes are y = 0, x = 4 and z = 5, and they share just the one point.
	EXPECT_TRUE(floor.intersect_3(Plane(Vector3(1, 0, 0), 4), Plane(Vector3(0, 0, 1), 5), &point));
	EXPECT_EQ(point, Vector3(4, 0, 5));
}

TEST(Math, Projections) {
	const Projection camera = Projection::create_perspective(90, 2, 0.5, 100);
	// With 90 degrees from top to bottom, the view at the near distance of 0.5 reaches 0.5 up and,
	// at an aspect of 2, 1 to the side. This point is thus the upper right corner of the near
	// plane, where depth is -1; the far plane below has depth 1.
	EXPECT_ABOUT(camera.xform(Vector3(1, 0.5, -0.5)), Vector3(1, 1, -1));
	EXPECT_NEAR(camera.xform(Vector3(0, 0, -100)).z, 1, 1e-4);
	EXPECT_NEAR(camera.get_z_near(), 0.5, 1e-4);
	// The far distance is worked out from numbers that nearly cancel, so it comes back less
	// exactly than the near one.
	EXPECT_NEAR(camera.get_z_far(), 100, 0.1);
	EXPECT_NEAR(camera.get_aspect(), 2, 1e-4);
	EXPECT_ABOUT((camera.inverse() * camera).xform(Vector3(1, 2, 3)), Vector3(1, 2, 3));
	const Transform3D place(Basis(Vector3(0, 1, 0), 0.7f), Vector3(5, 6, 7));
	EXPECT_ABOUT(Transform3D(Projection(place).inverse()), place.affine_inverse());
}

TEST(Math, Colors) {
	// The names show that case, hyphens, underscores and spaces don't matter. Hue is a part of the
	// full circle: for dark orange, green has risen to 140 of 255 within the first sixth, which
	// gives 140 / 255 / 6. Greys have no hue or saturation and give 0 for both.
	const struct {
		const char *name;
		const char *html;
		float h, s, v;
	} cases[] = {
			{"red", "ff0000", 0, 1, 1},
			{"Dark-Orange", "ff8c00", 140 / 255.0f / 6, 1, 1},
			{"WEB_GREEN", "008000", 1 / 3.0f, 1, 128 / 255.0f},
			{"fuchsia", "ff00ff", 5 / 6.0f, 1, 1},
			{"light gray", "d3d3d3", 0, 0, 211 / 255.0f},
			{"black", "000000", 0, 0, 0},
	};
	for (const auto &one : cases) {
		const Color color(one.name);
		EXPECT_EQ(color.to_html(false), one.html);
		EXPECT_EQ(color, Color::html(String("#") + one.html));
		EXPECT_NEAR(color.get_h(), one.h, 1e-6) << one.name;
		EXPECT_NEAR(color.get_s(), one.s, 1e-6) << one.name;
		EXPECT_NEAR(color.get_v(), one.v, 1e-6) << one.name;
		EXPECT_ABOUT(Color::from_hsv(one.h, one.s, one.v), color);
		const Color perceived = Color::from_ok_hsl(color.get_ok_hsl_h(), color.get_ok_hsl_s(), color.get_ok_hsl_l());
		// Compared as text, which rounds to 8 bits a channel and so absorbs the small errors of
		// the way there and back.
		EXPECT_EQ(perceived.to_html(false), one.html);
	}
	EXPECT_NEAR(Color(1, 0, 0).get_ok_hsl_h(), 0.0812, 1e-3);
	EXPECT_NEAR(Color(1, 0, 0).get_ok_hsl_l(), 0.568, 1e-3);
	// Each digit of the short form stands for a doubled one, so f808 means ff, 88, 00 and 88.
	EXPECT_EQ(Color::html("#f808"), Color::html("ff880088"));
	EXPECT_FALSE(Color::html_is_valid("#12345"));
	EXPECT_FALSE(Color::html_is_valid("red"));
	// Channels outside 0 to 1 are clamped before being written: 2 becomes ff and -1 becomes 00,
	// while 0.5 rounds to 80.
	EXPECT_EQ(Color(2, -1, 0.5, 0.5).to_html(), "ff008080");
	// A quarter of blue is laid over opaque red, which leaves three quarters of the red.
	EXPECT_ABOUT(Color(1, 0, 0).blend(Color(0, 0, 1, 0.25)), Color(0.75, 0, 0.25));
	EXPECT_ABOUT(Color::from_rgbe9995(Color(1, 0.5, 4).to_rgbe9995()), Color(1, 0.5, 4));
}

TEST(Math, Words) {
	// Floats keep a decimal point even when whole, while integer vectors have none. A Basis is
	// built from rows but written as its columns, so 1, 4, 7 come first.
	const struct {
		String text;
		const char *expected;
	} cases[] = {
			{(String)Vector2(1, -2.5), "(1.0, -2.5)"},
			{(String)Vector3i(1, -2, 3), "(1, -2, 3)"},
			{(String)Rect2(0, 1, 2, 3), "[P: (0.0, 1.0), S: (2.0, 3.0)]"},
			{(String)Plane(0, 1, 0, 2), "[N: (0.0, 1.0, 0.0), D: 2.0]"},
			{(String)Quaternion(), "(0.0, 0.0, 0.0, 1.0)"},
			{(String)Transform2D(), "[X: (1.0, 0.0), Y: (0.0, 1.0), O: (0.0, 0.0)]"},
			{(String)Basis(1, 2, 3, 4, 5, 6, 7, 8, 9), "[X: (1.0, 4.0, 7.0), Y: (2.0, 5.0, 8.0), Z: (3.0, 6.0, 9.0)]"},
			{(String)Color(1, 0, 0.33333, 0.5), "(1.0, 0.0, 0.3333, 0.5)"},
	};
	for (const auto &one : cases) {
		EXPECT_EQ(one.text, one.expected) << one.text.utf8().get_data();
	}
}

TEST(Math, Chance) {
	using U = UtilityFunctions;
	// The same seed must bring back the same sequence. It also fixes the draws further down, so
	// they don't change from run to run.
	U::seed(7);
	const int64_t whole = U::randi();
	const double real = U::randf();
	U::seed(7);
	EXPECT_EQ(U::randi(), whole);
	EXPECT_EQ(U::randf(), real);

	int drawn[5] = {};
	double sum = 0;
	for (int i = 0; i < 10000; i++) {
		const int64_t number = U::randi_range(2, -2); // The bounds may come in either order.
		ASSERT_TRUE(number >= -2 && number <= 2);
		// Shifts the range of -2 to 2 onto the indices 0 to 4.
		drawn[number + 2]++;
		const double part = U::randf_range(3, 1);
		ASSERT_TRUE(part >= 1 && part <= 3);
		sum += part;
	}
	for (const int count : drawn) {
		// 10000 draws over five numbers make 2000 each, give or take about 40. The margin of 250
		// is some six times that, yet would show a bound that is left out or drawn too seldom.
		EXPECT_NEAR(count, 2000, 250);
	}
	EXPECT_NEAR(sum / 10000, 2, 0.05);
	EXPECT_EQ(U::randi_range(4, 4), 4);
	EXPECT_EQ(U::randf_range(4, 4), 4);
}

/// What a script gets when it writes `name(arguments)` or `value.name(arguments)`.
static Variant called(const char *p_name, std::vector<Variant> p_arguments) {
	std::vector<const Variant *> pointers;
	for (const Variant &argument : p_arguments) {
		pointers.push_back(&argument);
	}
	Variant result;
	GDExtensionCallError error = {};
	if (const engine::BuiltinFunction *function = engine::global_function(p_name)) {
		function->invoke(nullptr, pointers.data(), (int)pointers.size(), result, error);
	} else {
		p_arguments[0].callp(p_name, pointers.data() + 1, (int)pointers.size() - 1, result, error);
	}
	EXPECT_EQ(error.error, GDEXTENSION_CALL_OK) << p_name;
	return result;
}

TEST(Math, FromScripts) {
	// Besides plain values, the rows cover arguments that are left out (limit_length then uses 1),
	// a ray that misses and gives null, and the extremes: abs of the least integer has no positive
	// counterpart and stays as it is, and substr must cope with a start and length at the ends of
	// the 64-bit range.
	const struct {
		const char *name;
		std::vector<Variant> arguments;
		Variant expected;
	} cases[] = {
			{"lerp", {1, 2, 0.5}, 1.5},
			{"lerp", {Vector2(0, 2), Vector2(4, 0), 0.25}, Vector2(1, 1.5)},
			{"lerp", {Color(1, 0, 0), Color(0, 0, 1), 1.5}, Color(-0.5, 0, 1.5)},
			{"floor", {-1.5}, -2.0},
			{"floor", {Vector3(0.5, -0.5, 1)}, Vector3(0, -1, 1)},
			{"abs", {-3}, 3},
			{"abs", {Vector2i(-3, 2)}, Vector2i(3, 2)},
			{"abs", {INT64_MIN}, INT64_MIN},
			{"abs", {Vector2i(INT32_MIN, -1)}, Vector2i(INT32_MIN, 1)},
			{"snapped", {Vector2(3.4, 3.6), Vector2(1, 2)}, Vector2(3, 4)},
			{"wrap", {7, 0, 5}, 2},
			{"wrap", {7, 0, 5.5}, 1.5},
			{"max", {1, 2.5, 2}, 2.5},
			{"min", {3, 2, 2.5}, 2},
			{"clamp", {Vector2(1, 9), Vector2(2, 0), Vector2(3, 0)}, Vector2(2, 0)},
			{"nearest_po2", {5}, 8},
			{"limit_length", {Vector2(0, 5)}, Vector2(0, 1)},
			{"get_euler", {Basis()}, Vector3()},
			{"to_html", {Color(1, 0, 0), false}, "ff0000"},
			{"to_html", {Color(NAN, 2, -1), false}, "00ff00"},
			{"substr", {"door", INT64_MIN, INT64_MAX}, ""},
			{"substr", {"door", 1, INT64_MAX}, "oor"},
			{"intersects_ray", {Plane(0, 1, 0, 0), Vector3(0, 1, 0), Vector3(0, 1, 0)}, Variant()},
	};
	for (const auto &one : cases) {
		const Variant result = called(one.name, one.arguments);
		// The type is checked separately because == treats 2 and 2.0 as equal, while a script
		// would notice the difference.
		EXPECT_EQ(result.get_type(), one.expected.get_type()) << one.name;
		EXPECT_TRUE(result == one.expected) << one.name << ": " << result.stringify().utf8().get_data();
	}

	// An integer vector becomes a float one when it meets a float, but stays whole with an
	// integer: (3, 5) / 2 is (1, 2). Overflow wraps within 32 bits, and dividing the least value
	// by -1 gives it back. A vector on the left of a transform undoes it, so (1, 1) less the
	// origin (4, 5) is (-3, -4). Scaling a colour scales its alpha too.
	const struct {
		Variant::Operator op;
		Variant left, right, expected;
	} sums[] = {
			{Variant::OP_MULTIPLY, Vector2i(1, 3), 0.5, Vector2(0.5, 1.5)},
			{Variant::OP_MULTIPLY, 0.5, Vector3i(1, 3, 5), Vector3(0.5, 1.5, 2.5)},
			{Variant::OP_MULTIPLY, 2, Vector2i(1, 3), Vector2i(2, 6)},
			{Variant::OP_DIVIDE, Vector2i(3, 5), 2, Vector2i(1, 2)},
			{Variant::OP_DIVIDE, Vector2i(3, 5), 2.0, Vector2(1.5, 2.5)},
			{Variant::OP_ADD, Vector2i(INT32_MAX, 1), Vector2i(1, 1), Vector2i(INT32_MIN, 2)},
			{Variant::OP_MULTIPLY, Vector3i(INT32_MIN, 0, 1), -1, Vector3i(INT32_MIN, 0, -1)},
			{Variant::OP_DIVIDE, Vector2i(INT32_MIN, 8), -1, Vector2i(INT32_MIN, -8)},
			{Variant::OP_MODULE, Vector2i(INT32_MIN, 8), Vector2i(-1, 3), Vector2i(0, 2)},
			{Variant::OP_MULTIPLY, Vector2(1, 3), 2, Vector2(2, 6)},
			{Variant::OP_MULTIPLY, Transform2D(1, 0, 0, 1, 4, 5), Vector2(1, 1), Vector2(5, 6)},
			{Variant::OP_MULTIPLY, Vector2(1, 1), Transform2D(1, 0, 0, 1, 4, 5), Vector2(-3, -4)},
			{Variant::OP_MULTIPLY, Quaternion(0, 1, 0, 0), Vector3(1, 2, 3), Vector3(-1, 2, -3)},
			{Variant::OP_MULTIPLY, Transform3D(), PackedVector3Array({Vector3(1, 2, 3)}),
					PackedVector3Array({Vector3(1, 2, 3)})},
			{Variant::OP_MULTIPLY, 2.0, Color(0.25, 0, 0.5), Color(0.5, 0, 1, 2)},
			{Variant::OP_LESS, Vector2(1, 5), Vector2(1, 6), true},
	};
	for (const auto &one : sums) {
		Variant result;
		bool valid = false;
		Variant::evaluate(one.op, one.left, one.right, result, valid);
		EXPECT_TRUE(valid && result == one.expected)
				<< one.left.stringify().utf8().get_data() << " with " << one.right.stringify().utf8().get_data() << ": "
				<< result.stringify().utf8().get_data();
	}

	Variant box = Rect2(1, 2, 3, 4);
	// Setting the end keeps the position and changes the size: 9 - 1 = 8 and 9 - 2 = 7.
	box.set("end", Vector2(9, 9));
	EXPECT_TRUE(box == Variant(Rect2(1, 2, 8, 7)));
	Variant place = Transform3D();
	// Copied before the change, to show that writing a member of one Variant leaves an earlier
	// copy alone.
	const Variant before = place;
	place.set("origin", Vector3(1, 2, 3));
	EXPECT_TRUE(place.get("origin") == Variant(Vector3(1, 2, 3)));
	EXPECT_TRUE(before == Variant(Transform3D()));
	Variant color = Color(1, 0, 0);
	// Only the saturation changes. Hue and value stay, so red keeps its 1 and the other two
	// channels rise to 0.5.
	color.set("s", 0.5);
	EXPECT_TRUE(color == Variant(Color(1, 0.5, 0.5)));
}
