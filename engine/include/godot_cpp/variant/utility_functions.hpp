// The engine's global functions.
#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Offers the engine's global functions as static methods, so no object is needed to call one.
// Those that take any number of arguments are templates: they turn the arguments into an array of
// Variant on the stack and pass a pointer and a count to a private function, so only the packing
// is compiled anew for each argument list. Output takes two steps: str joins the values into one
// String, and print_line, print_error_line or report receives the finished text.
class UtilityFunctions {
public:
	// Angles are in radians; put degrees through deg_to_rad first, so that 180 becomes about
	// 3.14159.
	static double sin(double p_angle_rad);
	static double cos(double p_angle_rad);
	static double tan(double p_angle_rad);
	static double sinh(double p_x);
	static double cosh(double p_x);
	static double tanh(double p_x);
	static double asin(double p_x);
	static double acos(double p_x);
	static double atan(double p_x);
	static double atan2(double p_y, double p_x);
	static double asinh(double p_x);
	static double acosh(double p_x);
	static double atanh(double p_x);
	static double sqrt(double p_x);
	static double fmod(double p_x, double p_y);
	static double fposmod(double p_x, double p_y);
	static int64_t posmod(int64_t p_x, int64_t p_y);
	// Here and in the groups below, the plain name takes and returns a Variant, the f form works
	// in double and the i form returns int64_t. Where the type is known at compile time, the f and
	// i forms spare wrapping the value in a Variant.
	static Variant floor(const Variant &p_x);
	static double floorf(double p_x);
	static int64_t floori(double p_x);
	static Variant ceil(const Variant &p_x);
	static double ceilf(double p_x);
	static int64_t ceili(double p_x);
	static Variant round(const Variant &p_x);
	static double roundf(double p_x);
	static int64_t roundi(double p_x);
	static Variant abs(const Variant &p_x);
	static double absf(double p_x);
	// Takes an integer, unlike floori, ceili and roundi, so a double loses its fraction before the
	// call: absi(-2.7) receives -2.
	static int64_t absi(int64_t p_x);
	static Variant sign(const Variant &p_x);
	static double signf(double p_x);
	static int64_t signi(int64_t p_x);
	static Variant snapped(const Variant &p_x, const Variant &p_step);
	static double snappedf(double p_x, double p_step);
	// The value may have a fraction but the step may not: a step of 2.5 arrives as 2. Use snappedf
	// for such steps.
	static int64_t snappedi(double p_x, int64_t p_step);
	static double pow(double p_base, double p_exp);
	static double log(double p_x);
	static double exp(double p_x);
	static bool is_nan(double p_x);
	static bool is_inf(double p_x);
	static bool is_equal_approx(double p_a, double p_b);
	static bool is_zero_approx(double p_x);
	static bool is_finite(double p_x);
	static double ease(double p_x, double p_curve);
	static int64_t step_decimals(double p_x);
	static Variant lerp(const Variant &p_from, const Variant &p_to, const Variant &p_weight);
	static double lerpf(double p_from, double p_to, double p_weight);
	static double cubic_interpolate(double p_from, double p_to, double p_pre, double p_post, double p_weight);
	static double cubic_interpolate_angle(double p_from, double p_to, double p_pre, double p_post, double p_weight);
	static double cubic_interpolate_in_time(double p_from, double p_to, double p_pre, double p_post, double p_weight,
			double p_to_t, double p_pre_t, double p_post_t);
	static double cubic_interpolate_angle_in_time(double p_from, double p_to, double p_pre, double p_post,
			double p_weight, double p_to_t, double p_pre_t, double p_post_t);
	static double bezier_interpolate(double p_start, double p_control_1, double p_control_2, double p_end, double p_t);
	static double bezier_derivative(double p_start, double p_control_1, double p_control_2, double p_end, double p_t);
	static double angle_difference(double p_from, double p_to);
	static double lerp_angle(double p_from, double p_to, double p_weight);
	static double inverse_lerp(double p_from, double p_to, double p_weight);
	static double remap(double p_value, double p_istart, double p_istop, double p_ostart, double p_ostop);
	static double smoothstep(double p_from, double p_to, double p_x);
	static double move_toward(double p_from, double p_to, double p_delta);
	static double rotate_toward(double p_from, double p_to, double p_delta);
	static double deg_to_rad(double p_deg);
	static double rad_to_deg(double p_rad);
	static double linear_to_db(double p_lin);
	static double db_to_linear(double p_db);
	static Variant wrap(const Variant &p_value, const Variant &p_min, const Variant &p_max);
	static int64_t wrapi(int64_t p_value, int64_t p_min, int64_t p_max);
	static double wrapf(double p_value, double p_min, double p_max);
	template <typename... Args>
	static Variant max(const Variant &p_arg1, const Variant &p_arg2, const Args &...p_args) {
		// Two named parameters come before the pack, so the array holds at least two values.
		// max(3, 7, 5) makes {3, 7, 5} and passes the count 2 + 1 = 3. Each argument becomes a
		// Variant first, so their types may differ.
		const Variant values[] = {p_arg1, p_arg2, Variant(p_args)...};
		return most(values, 2 + (int)sizeof...(p_args), true);
	}
	template <typename... Args>
	static Variant min(const Variant &p_arg1, const Variant &p_arg2, const Args &...p_args) {
		const Variant values[] = {p_arg1, p_arg2, Variant(p_args)...};
		// The same call as in max with the flag turned over; min(4, 2) has an empty pack and
		// passes the count 2 + 0 = 2.
		return most(values, 2 + (int)sizeof...(p_args), false);
	}
	static int64_t maxi(int64_t p_a, int64_t p_b);
	static double maxf(double p_a, double p_b);
	static int64_t mini(int64_t p_a, int64_t p_b);
	static double minf(double p_a, double p_b);
	static Variant clamp(const Variant &p_value, const Variant &p_min, const Variant &p_max);
	static int64_t clampi(int64_t p_value, int64_t p_min, int64_t p_max);
	static double clampf(double p_value, double p_min, double p_max);
	static int64_t nearest_po2(int64_t p_value);
	static double pingpong(double p_value, double p_length);
	static void randomize();
	static int64_t randi();
	static double randf();
	static int64_t randi_range(int64_t p_from, int64_t p_to);
	static double randf_range(double p_from, double p_to);
	static double randfn(double p_mean, double p_deviation);
	static void seed(int64_t p_base);
	static PackedInt64Array rand_from_seed(int64_t p_seed);

	static Variant weakref(const Variant &p_obj);
	static int64_t type_of(const Variant &p_variable);
	static Variant type_convert(const Variant &p_variant, int64_t p_type);
	template <typename... Args>
	static String str(const Variant &p_arg1, const Args &...p_args) {
		// One argument is required, so the array cannot be empty. str("hp ", 10) makes two values
		// and passes the count 1 + 1 = 2.
		const Variant values[] = {p_arg1, Variant(p_args)...};
		return joined(values, 1 + (int)sizeof...(p_args));
	}
	static String error_string(int64_t p_error);
	static String type_string(int64_t p_type);
	template <typename... Args>
	static void print(const Variant &p_arg1, const Args &...p_args) {
		// Joins first and prints once, so the whole line goes out in one call and not in one for
		// each argument.
		print_line(str(p_arg1, p_args...));
	}
	template <typename... Args>
	static void print_rich(const Variant &p_arg1, const Args &...p_args) {
		print_line(str(p_arg1, p_args...));
	}
	template <typename... Args>
	static void printerr(const Variant &p_arg1, const Args &...p_args) {
		print_error_line(str(p_arg1, p_args...));
	}
	template <typename... Args>
	static void push_error(const Variant &p_arg1, const Args &...p_args) {
		// The flag picks the kind of report: false here for an error, true in push_warning.
		report(str(p_arg1, p_args...), false);
	}
	template <typename... Args>
	static void push_warning(const Variant &p_arg1, const Args &...p_args) {
		report(str(p_arg1, p_args...), true);
	}
	static String var_to_str(const Variant &p_variable);
	static Variant str_to_var(const String &p_string);
	static int64_t hash(const Variant &p_variable);
	// A raw pointer gives no share in the object, so do not keep it past the object's life. Keep
	// the id and look it up again.
	static Object *instance_from_id(int64_t p_instance_id);
	static bool is_instance_id_valid(int64_t p_id);
	static bool is_instance_valid(const Variant &p_instance);
	static bool is_same(const Variant &p_a, const Variant &p_b);

private:
	// p_values points into an array on the stack of max or min, which is gone once they return, so
	// no pointer into it may be kept. The count is at least 2.
	static Variant most(const Variant *p_values, int p_count, bool p_largest);
	static String joined(const Variant *p_values, int p_count);
	static void print_line(const String &p_text);
	static void print_error_line(const String &p_text);
	static void report(const String &p_text, bool p_is_warning);
};

} // namespace godot
