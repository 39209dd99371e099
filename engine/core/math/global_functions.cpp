// The global functions on numbers, for C++ and, bound by the same list, for scripts.
#include "core/builtin.hpp"
#include "core/math/random.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;
using engine::global_random;

// The Math:: in front is what keeps each wrapper from calling itself, as both functions carry the
// same name. The double argument selects the double overload.
#define SAME_AS_MATH(m_name)                                                                                           \
	double UtilityFunctions::m_name(double p_x) { return Math::m_name(p_x); }
SAME_AS_MATH(sin)
SAME_AS_MATH(cos)
SAME_AS_MATH(tan)
SAME_AS_MATH(sinh)
SAME_AS_MATH(cosh)
SAME_AS_MATH(tanh)
SAME_AS_MATH(asin)
SAME_AS_MATH(acos)
SAME_AS_MATH(atan)
SAME_AS_MATH(asinh)
SAME_AS_MATH(acosh)
SAME_AS_MATH(atanh)
SAME_AS_MATH(sqrt)
SAME_AS_MATH(log)
SAME_AS_MATH(exp)
SAME_AS_MATH(deg_to_rad)
SAME_AS_MATH(rad_to_deg)
SAME_AS_MATH(linear_to_db)
SAME_AS_MATH(db_to_linear)
#undef SAME_AS_MATH

double UtilityFunctions::atan2(double p_y, double p_x) { return Math::atan2(p_y, p_x); }
// The sign follows p_x: fmod(-1, 3) is -1, where fposmod below gives 2.
double UtilityFunctions::fmod(double p_x, double p_y) { return Math::fmod(p_x, p_y); }
double UtilityFunctions::fposmod(double p_x, double p_y) { return Math::fposmod(p_x, p_y); }
int64_t UtilityFunctions::posmod(int64_t p_x, int64_t p_y) {
	// Dividing whole numbers by zero is undefined in C++ and can stop the program, so it is caught
	// before Math sees it. The floating-point versions above need no such test, since they yield
	// NaN.
	ERR_FAIL_COND_V_MSG(p_y == 0, 0, "Division by zero in posmod is undefined. Returning 0 as fallback.");
	return Math::posmod(p_x, p_y);
}
double UtilityFunctions::pow(double p_base, double p_exp) { return Math::pow(p_base, p_exp); }
double UtilityFunctions::floorf(double p_x) { return Math::floor(p_x); }
// The floor comes before the cast because a cast alone cuts towards zero: -1.5 has to become -2,
// not -1.
int64_t UtilityFunctions::floori(double p_x) { return (int64_t)Math::floor(p_x); }
double UtilityFunctions::ceilf(double p_x) { return Math::ceil(p_x); }
int64_t UtilityFunctions::ceili(double p_x) { return (int64_t)Math::ceil(p_x); }
double UtilityFunctions::roundf(double p_x) { return Math::round(p_x); }
// Rounded while still a double; 2.7 becomes 3, where a bare cast would leave 2.
int64_t UtilityFunctions::roundi(double p_x) { return (int64_t)Math::round(p_x); }
double UtilityFunctions::absf(double p_x) { return Math::abs(p_x); }
int64_t UtilityFunctions::absi(int64_t p_x) { return Math::abs(p_x); }
double UtilityFunctions::signf(double p_x) { return SIGN(p_x); }
int64_t UtilityFunctions::signi(int64_t p_x) { return SIGN(p_x); }
double UtilityFunctions::snappedf(double p_x, double p_step) { return Math::snapped(p_x, p_step); }
// The step is widened so that the work is done in doubles, and the multiple found is then made
// whole: 8 with a step of 5 gives 10.
int64_t UtilityFunctions::snappedi(double p_x, int64_t p_step) { return (int64_t)Math::snapped(p_x, (double)p_step); }
bool UtilityFunctions::is_nan(double p_x) { return Math::is_nan(p_x); }
bool UtilityFunctions::is_inf(double p_x) { return Math::is_inf(p_x); }
bool UtilityFunctions::is_finite(double p_x) { return Math::is_finite(p_x); }
bool UtilityFunctions::is_equal_approx(double p_a, double p_b) { return Math::is_equal_approx(p_a, p_b); }
bool UtilityFunctions::is_zero_approx(double p_x) { return Math::is_zero_approx(p_x); }
double UtilityFunctions::ease(double p_x, double p_curve) { return Math::ease(p_x, p_curve); }
int64_t UtilityFunctions::step_decimals(double p_x) { return Math::step_decimals(p_x); }

// The weight is not held to 0..1: from 0 to 10 with a weight of 1.5 gives 15.
double UtilityFunctions::lerpf(double p_from, double p_to, double p_weight) {
	return Math::lerp(p_from, p_to, p_weight);
}
// The two inner points come first and the outer ones after them, not in the order along the curve.
// All are doubles, so a mix-up compiles without a word.
double UtilityFunctions::cubic_interpolate(double p_from, double p_to, double p_pre, double p_post, double p_weight) {
	return Math::cubic_interpolate(p_from, p_to, p_pre, p_post, p_weight);
}
// Angles are in radians. The answer may lie outside a single turn, since the points are unrolled
// next to one another before the curve is taken.
double UtilityFunctions::cubic_interpolate_angle(
		double p_from, double p_to, double p_pre, double p_post, double p_weight) {
	return Math::cubic_interpolate_angle(p_from, p_to, p_pre, p_post, p_weight);
}
// The three times are counted from p_from's own moment, so p_pre_t is normally negative. Evenly
// spaced times such as 1, -1 and 2 give the same curve as cubic_interpolate.
double UtilityFunctions::cubic_interpolate_in_time(double p_from, double p_to, double p_pre, double p_post,
		double p_weight, double p_to_t, double p_pre_t, double p_post_t) {
	return Math::cubic_interpolate_in_time(p_from, p_to, p_pre, p_post, p_weight, p_to_t, p_pre_t, p_post_t);
}
double UtilityFunctions::cubic_interpolate_angle_in_time(double p_from, double p_to, double p_pre, double p_post,
		double p_weight, double p_to_t, double p_pre_t, double p_post_t) {
	return Math::cubic_interpolate_angle_in_time(p_from, p_to, p_pre, p_post, p_weight, p_to_t, p_pre_t, p_post_t);
}
double UtilityFunctions::bezier_interpolate(
		double p_start, double p_control_1, double p_control_2, double p_end, double p_t) {
	return Math::bezier_interpolate(p_start, p_control_1, p_control_2, p_end, p_t);
}
// This is the change per unit of p_t, not a direction of length 1.
double UtilityFunctions::bezier_derivative(
		double p_start, double p_control_1, double p_control_2, double p_end, double p_t) {
	return Math::bezier_derivative(p_start, p_control_1, p_control_2, p_end, p_t);
}
// The shorter way round, with its sign, so never more than half a turn in size.
double UtilityFunctions::angle_difference(double p_from, double p_to) { return Math::angle_difference(p_from, p_to); }
double UtilityFunctions::lerp_angle(double p_from, double p_to, double p_weight) {
	return Math::lerp_angle(p_from, p_to, p_weight);
}
// Here p_weight is the value whose place is sought, and the weight is what comes back: 15 between
// 10 and 20 gives 0.5.
double UtilityFunctions::inverse_lerp(double p_from, double p_to, double p_weight) {
	return Math::inverse_lerp(p_from, p_to, p_weight);
}
// An inverse_lerp on the first range followed by a lerp on the second: 5 in 0..10 becomes 150 in
// 100..200. Values outside the first range land outside the second.
double UtilityFunctions::remap(double p_value, double p_istart, double p_istop, double p_ostart, double p_ostop) {
	return Math::remap(p_value, p_istart, p_istop, p_ostart, p_ostop);
}
// Unlike lerpf this holds the position between the two edges to 0..1 before bending it: a quarter
// of the way gives 0.15625.
double UtilityFunctions::smoothstep(double p_from, double p_to, double p_x) {
	return Math::smoothstep(p_from, p_to, p_x);
}
// Stops at p_to instead of passing it: from 5 to 10 with a delta of 7 gives 10.
double UtilityFunctions::move_toward(double p_from, double p_to, double p_delta) {
	return Math::move_toward(p_from, p_to, p_delta);
}
double UtilityFunctions::rotate_toward(double p_from, double p_to, double p_delta) {
	return Math::rotate_toward(p_from, p_to, p_delta);
}
// The upper end is left out: in 0..10, the value 10 becomes 0 and -1 becomes 9.
int64_t UtilityFunctions::wrapi(int64_t p_value, int64_t p_min, int64_t p_max) {
	return Math::wrapi(p_value, p_min, p_max);
}
double UtilityFunctions::wrapf(double p_value, double p_min, double p_max) {
	return Math::wrapf(p_value, p_min, p_max);
}
// Runs up to p_length and back down again: 7 with a length of 5 gives 3.
double UtilityFunctions::pingpong(double p_value, double p_length) { return Math::pingpong(p_value, p_length); }
int64_t UtilityFunctions::maxi(int64_t p_a, int64_t p_b) { return MAX(p_a, p_b); }
double UtilityFunctions::maxf(double p_a, double p_b) { return MAX(p_a, p_b); }
int64_t UtilityFunctions::mini(int64_t p_a, int64_t p_b) { return MIN(p_a, p_b); }
double UtilityFunctions::minf(double p_a, double p_b) { return MIN(p_a, p_b); }
int64_t UtilityFunctions::clampi(int64_t p_value, int64_t p_min, int64_t p_max) { return CLAMP(p_value, p_min, p_max); }
double UtilityFunctions::clampf(double p_value, double p_min, double p_max) { return CLAMP(p_value, p_min, p_max); }
int64_t UtilityFunctions::nearest_po2(int64_t p_value) {
	// Zero and negative values start at 0, which already ends the loop, and so give 0.
	int64_t power = p_value > 0 ? 1 : 0;
	// Doubling goes on until the value is reached: 5 passes 1, 2 and 4 and gives 8, and an exact
	// power gives itself. The second test stops at 2 to the 62nd, because one more doubling would
	// overflow the signed type; larger values get that power.
	while (power < p_value && power < INT64_MAX / 2) {
		power *= 2;
	}
	return power;
}

// Values of several types: the answer has the type of the first argument.

static bool is_number(const Variant &p_value) {
	// BOOL is a type of its own and does not count as a number here.
	return p_value.get_type() == Variant::INT || p_value.get_type() == Variant::FLOAT;
}

// The formatter joins the lines of such macros.
// clang-format off
#define EACH_REAL_VECTOR(m_call)                                                                                       \
	case Variant::VECTOR2:                                                                                             \
		return ((Vector2)p_x).m_call;                                                                                  \
	case Variant::VECTOR3:                                                                                             \
		return ((Vector3)p_x).m_call;                                                                                  \
	case Variant::VECTOR4:                                                                                             \
		return ((Vector4)p_x).m_call;
// Pasted inside a switch, this needs the enclosing function's argument to be called p_x. Every
// case returns, so nothing falls through into the label that follows.
#define EACH_WHOLE_VECTOR(m_call)                                                                                      \
	case Variant::VECTOR2I:                                                                                            \
		return ((Vector2i)p_x).m_call;                                                                                 \
	case Variant::VECTOR3I:                                                                                            \
		return ((Vector3i)p_x).m_call;                                                                                 \
	case Variant::VECTOR4I:                                                                                            \
		return ((Vector4i)p_x).m_call;
// Shared by rounding, signs and snapping, which all accept these same eight types.
static constexpr const char *NUMBERS_AND_VECTORS = "Argument \"x\" must be \"int\", \"float\", \"Vector2\", "
												   "\"Vector2i\", \"Vector3\", \"Vector3i\", \"Vector4\", or "
												   "\"Vector4i\".";

// Whole numbers have nothing to round.
#define ROUNDING(m_name)                                                                                               \
	Variant UtilityFunctions::m_name(const Variant &p_x) {                                                             \
		switch (p_x.get_type()) {                                                                                      \
			case Variant::FLOAT:                                                                                       \
				return Math::m_name((double)p_x);                                                                      \
				EACH_REAL_VECTOR(m_name())                                                                             \
			case Variant::INT:                                                                                         \
			case Variant::VECTOR2I:                                                                                    \
			case Variant::VECTOR3I:                                                                                    \
			case Variant::VECTOR4I:                                                                                    \
				return p_x;                                                                                            \
			default:                                                                                                   \
				ERR_FAIL_V_MSG(Variant(), NUMBERS_AND_VECTORS);                                                        \
		}                                                                                                              \
	}
// A FLOAT stays a FLOAT: 3.7 gives 3.0. Whole numbers and whole vectors come back as they went in,
// which also spares large ones a trip through double.
ROUNDING(floor)
ROUNDING(ceil)
ROUNDING(round)
#undef ROUNDING

#define SIGNED(m_name)                                                                                                 \
	Variant UtilityFunctions::m_name(const Variant &p_x) {                                                             \
		switch (p_x.get_type()) {                                                                                      \
			case Variant::INT:                                                                                         \
				return Math::m_name((int64_t)p_x);                                                                     \
			case Variant::FLOAT:                                                                                       \
				return Math::m_name((double)p_x);                                                                      \
				EACH_REAL_VECTOR(m_name())                                                                             \
				EACH_WHOLE_VECTOR(m_name())                                                                            \
			default:                                                                                                   \
				ERR_FAIL_V_MSG(Variant(), NUMBERS_AND_VECTORS);                                                        \
		}                                                                                                              \
	}
SIGNED(abs)
SIGNED(sign)
#undef SIGNED

Variant UtilityFunctions::snapped(const Variant &p_x, const Variant &p_step) {
	// INT and FLOAT may be mixed, but everything else needs matching types, because the vector
	// cases below convert p_step to the type of p_x.
	ERR_FAIL_COND_V_MSG(p_x.get_type() != p_step.get_type() && !(is_number(p_x) && is_number(p_step)), Variant(),
			"Argument \"step\" must be of the same type as \"x\".");
	switch (p_x.get_type()) {
		case Variant::INT:
			// A whole p_x makes the step whole too: 7 with a step of 2.5 is snapped to multiples
			// of 2 and gives 8.
			return snappedi((double)p_x, (int64_t)p_step);
		case Variant::FLOAT:
			// A fractional p_x keeps the fraction of the step: 7.0 with 2.5 gives 7.5.
			return snappedf((double)p_x, (double)p_step);
			EACH_REAL_VECTOR(snapped(p_step))
			EACH_WHOLE_VECTOR(snapped(p_step))
		default:
			// Reached when both arguments share a type that is neither a number nor a vector, such
			// as two strings.
			ERR_FAIL_V_MSG(Variant(), NUMBERS_AND_VECTORS);
	}
}
#undef EACH_REAL_VECTOR
#undef EACH_WHOLE_VECTOR
// clang-format on

Variant UtilityFunctions::lerp(const Variant &p_from, const Variant &p_to, const Variant &p_weight) {
	ERR_FAIL_COND_V_MSG(!is_number(p_weight), Variant(), "Argument \"weight\" must be \"int\" or \"float\".");
	const double weight = p_weight;
	// Number pairs are handled before the type check, so INT and FLOAT can be mixed. Two INTs are
	// blended as doubles as well: lerp(1, 2, 0.5) gives 1.5.
	if (is_number(p_from) && is_number(p_to)) {
		return Math::lerp((double)p_from, (double)p_to, weight);
	}
	// From here on both ends must share one type. The cases below hand p_to over as a Variant and
	// count on its converting to that type; a number paired with a vector is turned away here.
	ERR_FAIL_COND_V_MSG(p_from.get_type() != p_to.get_type(), Variant(),
			"Argument \"to\" must be of the same type as \"from\": \"" + Variant::get_type_name(p_from.get_type()) +
					"\".");
	// Vectors and transforms work in real_t, which is float or double depending on how the engine
	// is built.
	const real_t part = (real_t)weight;
	switch (p_from.get_type()) {
		case Variant::VECTOR2: return ((Vector2)p_from).lerp(p_to, part);
		case Variant::VECTOR3: return ((Vector3)p_from).lerp(p_to, part);
		case Variant::VECTOR4: return ((Vector4)p_from).lerp(p_to, part);
		// Turning along the arc keeps a unit quaternion at unit length; blending its four parts in
		// a straight line would shorten it on the way. Both ends have to be normalized.
		case Variant::QUATERNION: return ((Quaternion)p_from).slerp(p_to, part);
		case Variant::BASIS: return ((Basis)p_from).slerp(p_to, part);
		// Transforms blend rotation, scale and position separately, so a turning object does not
		// shrink halfway as it would if the matrix entries were blended directly.
		case Variant::TRANSFORM2D: return ((Transform2D)p_from).interpolate_with(p_to, part);
		case Variant::TRANSFORM3D: return ((Transform3D)p_from).interpolate_with(p_to, part);
		case Variant::COLOR: return ((Color)p_from).lerp(p_to, part);
		default:
			// Whole vectors end here too, unlike in the functions above: a blend between them
			// would seldom be whole.
			ERR_FAIL_V_MSG(Variant(),
					"Argument \"from\" must be \"int\", \"float\", \"Vector2\", \"Vector3\", \"Vector4\", \"Color\", "
					"\"Quaternion\", \"Basis\", \"Transform2D\", or \"Transform3D\".");
	}
}

Variant UtilityFunctions::wrap(const Variant &p_value, const Variant &p_min, const Variant &p_max) {
	ERR_FAIL_COND_V_MSG(!is_number(p_value) || !is_number(p_min) || !is_number(p_max), Variant(),
			"The arguments must be \"int\" or \"float\".");
	// A single FLOAT among the three makes the whole calculation fractional: wrap(5, 0, 3) gives
	// the INT 2, but wrap(5, 0, 3.5) gives 1.5.
	const bool all_whole =
			p_value.get_type() == Variant::INT && p_min.get_type() == Variant::INT && p_max.get_type() == Variant::INT;
	// Each branch is made a Variant before the choice. Without that, the two results would first
	// meet in their common type, double, and a whole answer would reach the caller as a FLOAT.
	return all_whole ? Variant(wrapi(p_value, p_min, p_max)) : Variant(wrapf(p_value, p_min, p_max));
}

// Compares through the Variant operator, so INT and FLOAT can be mixed. A pair that has no such
// operator counts as not less, and no error is reported here.
static bool is_less(const Variant &p_a, const Variant &p_b) {
	Variant less;
	bool valid = false;
	Variant::evaluate(Variant::OP_LESS, p_a, p_b, less, valid);
	// The flag is read first because the result means nothing when the comparison failed.
	return valid && (bool)less;
}

// The answer is one of the three arguments with its own type: clamp(5, 0, 3.0) gives the FLOAT
// 3.0. If the types cannot be compared, p_value comes back unchanged.
Variant UtilityFunctions::clamp(const Variant &p_value, const Variant &p_min, const Variant &p_max) {
	const Variant &value = is_less(p_value, p_min) ? p_min : p_value;
	// The upper limit is tested last and against the value already raised, so it wins when the
	// limits are crossed: clamp(5, 10, 3) gives 3.
	return is_less(p_max, value) ? p_max : value;
}

// Finds the largest or smallest for both C++ and scripts. The arguments are fetched through p_at
// because one caller holds an array of values and the other an array of pointers; p_at must return
// a reference that outlives the call.
template <typename At>
static Variant extreme(int p_count, bool p_largest, At &&p_at) {
	ERR_FAIL_COND_V_MSG(p_count < 2, Variant(), "At least two arguments are needed.");
	int best = 0;
	// Starts at 0 although that is already the best so far, so that the first argument gets its
	// type checked too. Comparing it with itself changes nothing.
	for (int i = 0; i < p_count; i++) {
		// One argument of a wrong type ends the search with an empty Variant, whatever was found
		// before it. The message counts arguments from 1.
		ERR_FAIL_COND_V_MSG(!is_number(p_at(i)), Variant(),
				"Argument " + itos(i + 1) + " must be \"int\" or \"float\", not \"" +
						Variant::get_type_name(p_at(i).get_type()) + "\".");
		// Only a strictly better value takes over, so the first of equals stays: the largest of 2
		// and 2.0 is the INT 2.
		if (p_largest ? is_less(p_at(best), p_at(i)) : is_less(p_at(i), p_at(best))) {
			best = i;
		}
	}
	return p_at(best);
}
// The entry for values that lie side by side in memory; p_largest chooses between maximum and
// minimum.
Variant UtilityFunctions::most(const Variant *p_values, int p_count, bool p_largest) {
	return extreme(p_count, p_largest, [=](int i) -> const Variant & { return p_values[i]; });
}

// Chance.

void UtilityFunctions::randomize() { global_random().randomize(); }
// The cast keeps the bits, so a negative seed is allowed and simply becomes a large unsigned one.
void UtilityFunctions::seed(int64_t p_base) { global_random().seed((uint64_t)p_base); }
int64_t UtilityFunctions::randi() { return global_random().next(); }
double UtilityFunctions::randf() { return global_random().real(); }
// Both ends are cut to 32 bits, so they have to fit a signed 32-bit number. The casts also select
// the whole-number overload of between, where randf_range selects the one for doubles.
int64_t UtilityFunctions::randi_range(int64_t p_from, int64_t p_to) {
	return global_random().between((int32_t)p_from, (int32_t)p_to);
}
double UtilityFunctions::randf_range(double p_from, double p_to) { return global_random().between(p_from, p_to); }
double UtilityFunctions::randfn(double p_mean, double p_deviation) {
	return global_random().around(p_mean, p_deviation);
}
PackedInt64Array UtilityFunctions::rand_from_seed(int64_t p_seed) {
	// A generator of its own, so the draw neither depends on the global one nor moves it on.
	engine::Random random((uint64_t)p_seed);
	const int64_t drawn = random.next();
	// The number drawn comes first, followed by the generator's seed as it stands after the draw.
	return PackedInt64Array({drawn, (int64_t)random.get_seed()});
}

// For scripts.

namespace engine {

// Lists what scripts can call. The names in braces stand in the order of the C++ parameters and
// have to be kept in step by hand when a signature changes, since swapped names still compile.
ENGINE_BUILTINS(global_maths) {
	using U = UtilityFunctions;
	// The function is a template argument, so its address must be unambiguous. That works because
	// each bound name has a single signature; an overload added to one of them would break its
	// line here.
	bind_function<&U::sin>("sin", {"angle_rad"});
	bind_function<&U::cos>("cos", {"angle_rad"});
	bind_function<&U::tan>("tan", {"angle_rad"});
	bind_function<&U::sinh>("sinh", {"x"});
	bind_function<&U::cosh>("cosh", {"x"});
	bind_function<&U::tanh>("tanh", {"x"});
	bind_function<&U::asin>("asin", {"x"});
	bind_function<&U::acos>("acos", {"x"});
	bind_function<&U::atan>("atan", {"x"});
	bind_function<&U::atan2>("atan2", {"y", "x"});
	bind_function<&U::asinh>("asinh", {"x"});
	bind_function<&U::acosh>("acosh", {"x"});
	bind_function<&U::atanh>("atanh", {"x"});
	bind_function<&U::sqrt>("sqrt", {"x"});
	bind_function<&U::fmod>("fmod", {"x", "y"});
	bind_function<&U::fposmod>("fposmod", {"x", "y"});
	bind_function<&U::posmod>("posmod", {"x", "y"});
	// The plain name takes a Variant and handles vectors as well. The f and i names take a plain
	// number and return a double or a whole number.
	bind_function<&U::floor>("floor", {"x"});
	bind_function<&U::floorf>("floorf", {"x"});
	bind_function<&U::floori>("floori", {"x"});
	bind_function<&U::ceil>("ceil", {"x"});
	bind_function<&U::ceilf>("ceilf", {"x"});
	bind_function<&U::ceili>("ceili", {"x"});
	bind_function<&U::round>("round", {"x"});
	bind_function<&U::roundf>("roundf", {"x"});
	bind_function<&U::roundi>("roundi", {"x"});
	bind_function<&U::abs>("abs", {"x"});
	bind_function<&U::absf>("absf", {"x"});
	bind_function<&U::absi>("absi", {"x"});
	bind_function<&U::sign>("sign", {"x"});
	bind_function<&U::signf>("signf", {"x"});
	bind_function<&U::signi>("signi", {"x"});
	bind_function<&U::snapped>("snapped", {"x", "step"});
	bind_function<&U::snappedf>("snappedf", {"x", "step"});
	bind_function<&U::snappedi>("snappedi", {"x", "step"});
	bind_function<&U::pow>("pow", {"base", "exp"});
	bind_function<&U::log>("log", {"x"});
	bind_function<&U::exp>("exp", {"x"});
	bind_function<&U::is_nan>("is_nan", {"x"});
	bind_function<&U::is_inf>("is_inf", {"x"});
	bind_function<&U::is_equal_approx>("is_equal_approx", {"a", "b"});
	bind_function<&U::is_zero_approx>("is_zero_approx", {"x"});
	bind_function<&U::is_finite>("is_finite", {"x"});
	bind_function<&U::ease>("ease", {"x", "curve"});
	bind_function<&U::step_decimals>("step_decimals", {"x"});
	// The Variant version also blends vectors, colours and rotations; lerpf is for numbers only
	// and skips the type checks.
	bind_function<&U::lerp>("lerp", {"from", "to", "weight"});
	bind_function<&U::lerpf>("lerpf", {"from", "to", "weight"});
	bind_function<&U::cubic_interpolate>("cubic_interpolate", {"from", "to", "pre", "post", "weight"});
	bind_function<&U::cubic_interpolate_angle>("cubic_interpolate_angle", {"from", "to", "pre", "post", "weight"});
	// The times follow the weight, in the same order as the points they belong to: to, pre, post.
	bind_function<&U::cubic_interpolate_in_time>(
			"cubic_interpolate_in_time", {"from", "to", "pre", "post", "weight", "to_t", "pre_t", "post_t"});
	bind_function<&U::cubic_interpolate_angle_in_time>(
			"cubic_interpolate_angle_in_time", {"from", "to", "pre", "post", "weight", "to_t", "pre_t", "post_t"});
	bind_function<&U::bezier_interpolate>("bezier_interpolate", {"start", "control_1", "control_2", "end", "t"});
	bind_function<&U::bezier_derivative>("bezier_derivative", {"start", "control_1", "control_2", "end", "t"});
	bind_function<&U::angle_difference>("angle_difference", {"from", "to"});
	bind_function<&U::lerp_angle>("lerp_angle", {"from", "to", "weight"});
	bind_function<&U::inverse_lerp>("inverse_lerp", {"from", "to", "weight"});
	bind_function<&U::remap>("remap", {"value", "istart", "istop", "ostart", "ostop"});
	bind_function<&U::smoothstep>("smoothstep", {"from", "to", "x"});
	bind_function<&U::move_toward>("move_toward", {"from", "to", "delta"});
	bind_function<&U::rotate_toward>("rotate_toward", {"from", "to", "delta"});
	bind_function<&U::deg_to_rad>("deg_to_rad", {"deg"});
	bind_function<&U::rad_to_deg>("rad_to_deg", {"rad"});
	bind_function<&U::linear_to_db>("linear_to_db", {"lin"});
	bind_function<&U::db_to_linear>("db_to_linear", {"db"});
	bind_function<&U::wrap>("wrap", {"value", "min", "max"});
	bind_function<&U::wrapi>("wrapi", {"value", "min", "max"});
	bind_function<&U::wrapf>("wrapf", {"value", "min", "max"});
	bind_function<&U::maxi>("maxi", {"a", "b"});
	bind_function<&U::maxf>("maxf", {"a", "b"});
	bind_function<&U::mini>("mini", {"a", "b"});
	bind_function<&U::minf>("minf", {"a", "b"});
	// Works on whatever types the less-than operator can compare, while clampi and clampf are tied
	// to one number type.
	bind_function<&U::clamp>("clamp", {"value", "min", "max"});
	bind_function<&U::clampi>("clampi", {"value", "min", "max"});
	bind_function<&U::clampf>("clampf", {"value", "min", "max"});
	bind_function<&U::nearest_po2>("nearest_po2", {"value"});
	bind_function<&U::pingpong>("pingpong", {"value", "length"});
	// No list of names is given where a function takes no arguments, as here and in the two lines
	// that follow.
	bind_function<&U::randomize>("randomize");
	bind_function<&U::randi>("randi");
	bind_function<&U::randf>("randf");
	bind_function<&U::randi_range>("randi_range", {"from", "to"});
	bind_function<&U::randf_range>("randf_range", {"from", "to"});
	bind_function<&U::randfn>("randfn", {"mean", "deviation"});
	bind_function<&U::seed>("seed", {"base"});
	bind_function<&U::rand_from_seed>("rand_from_seed", {"seed"});
	// Takes any number of arguments, which the fixed signatures above cannot express. Scripts pass
	// an array of pointers, so this goes to extreme directly instead of through most, which
	// expects the values themselves.
	bind_vararg_function(
			"max",
			[](Variant *, const Variant **p_args, int p_count, Variant &r_result) {
				// The lambda copies the pointer to the arguments and is used only during this
				// call, while they are still alive. With fewer than two arguments or one that is
				// no number, r_result becomes an empty Variant.
				r_result = extreme(p_count, true, [=](int i) -> const Variant & { return *p_args[i]; });
			},
			true);
	// The same search as for the maximum, with the flag at false, so the comparison runs the other
	// way and ties still go to the earliest argument.
	bind_vararg_function(
			"min",
			[](Variant *, const Variant **p_args, int p_count, Variant &r_result) {
				r_result = extreme(p_count, false, [=](int i) -> const Variant & { return *p_args[i]; });
			},
			true);
}

} // namespace engine
