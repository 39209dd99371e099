// What the colour actions do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/color/colors.h"

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>

namespace {

// ---- Shared questions ----

/// A variable that holds nothing yet takes a colour, too.
bool takes_colour(const Variant &held) { return held.get_type() == Variant::COLOR || is_null_or_freed(held); }

/// Null for one without points, too. A script may make a new one at each question, so it is held on to.
Ref<Gradient> drawn_gradient(Object *action) {
	const Ref<Gradient> gradient = Object::cast_to<Gradient>(live_object(SC_SETTING(action, gradient)));
	return gradient.is_valid() && gradient->get_point_count() > 0 ? gradient : Ref<Gradient>();
}

/// Round the colour wheel, from 0 to 1.
float wrapped_hue(double hue) { return (float)Math::fposmod(hue, 1.0); }

// ---- Get Color Components ----

struct GetColorComponents final : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const bool is_rgb = (int64_t)SC_SETTING(action, color_mode) == SCGetColorComponentsAction::RGB;
		const StringName variables[] = {is_rgb ? SC_SETTING(action, store_r_in) : SC_SETTING(action, store_h_in),
				is_rgb ? SC_SETTING(action, store_g_in) : SC_SETTING(action, store_s_in),
				is_rgb ? SC_SETTING(action, store_b_in) : SC_SETTING(action, store_v_in),
				SC_SETTING(action, store_a_in)};
		if (std::all_of(std::begin(variables), std::end(variables), [](const auto &each) { return each.is_empty(); })) {
			if (is_new_problem(machine, index, 0)) {
				action->call(SC_NAME("_warn_get_colour"), machine, index);
			}
			return;
		}
		const Color colour = SC_SETTING(action, color);
		const float parts[] = {is_rgb ? colour.r : colour.get_h(), is_rgb ? colour.g : colour.get_s(),
				is_rgb ? colour.b : colour.get_v(), colour.a};
		for (size_t i = 0; i < std::size(parts); i++) {
			store(machine, variables[i], parts[i]);
		}
	}
};

// ---- Set Color Components ----

struct SetColorComponents final : SCRepeatingAction {
	using K = SCSetColorComponentsAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName variable = SC_SETTING(action, variable_name);
		const Variant held = variable.is_empty() ? Variant() : machine->get_value(variable);
		if (variable.is_empty() || !takes_colour(held)) {
			if (is_new_problem(machine, index, 0)) {
				action->call(SC_NAME("_warn_set_colour"), machine, index, held);
			}
			return;
		}
		machine->set_value(variable, changed(action, is_null_or_freed(held) ? Color(1, 1, 1) : (Color)held));
	}

private:
	static Color changed(Object *action, Color colour) {
		const int64_t parts = SC_SETTING(action, parts);
		if ((int64_t)SC_SETTING(action, color_mode) == K::RGB) {
			colour.r = parts & K::FIRST ? (float)SC_SETTING(action, r) : colour.r;
			colour.g = parts & K::SECOND ? (float)SC_SETTING(action, g) : colour.g;
			colour.b = parts & K::THIRD ? (float)SC_SETTING(action, b) : colour.b;
		} else if (parts & (K::FIRST | K::SECOND | K::THIRD)) {
			// Only then: the way through hue, saturation and value changes a colour by a hair.
			const float hue = parts & K::FIRST ? wrapped_hue(SC_SETTING(action, h)) : colour.get_h();
			const float saturation =
					parts & K::SECOND ? std::clamp((float)SC_SETTING(action, s), 0.0f, 1.0f) : colour.get_s();
			const float value = parts & K::THIRD ? std::max((float)SC_SETTING(action, v), 0.0f) : colour.get_v();
			colour = Color::from_hsv(hue, saturation, value, colour.a);
		}
		if (parts & K::ALPHA) {
			colour.a = std::clamp((float)SC_SETTING(action, a), 0.0f, 1.0f);
		}
		return colour;
	}
};

// ---- Random Color ----
//
// Numbers are drawn in a fixed order, so that a seed brings the same colours back.

Color random_colour(double low_hue, double high_hue, double low_saturation, double high_saturation, double low_value,
		double high_value) {
	const auto between = [](double a, double b) {
		return UtilityFunctions::randf_range(std::min(a, b), std::max(a, b));
	};
	// From a high hue to a low one the way goes on past red.
	const double hue = UtilityFunctions::randf_range(low_hue, high_hue >= low_hue ? high_hue : high_hue + 1);
	const double saturation = std::clamp(between(low_saturation, high_saturation), 0.0, 1.0);
	const double value = std::max(between(low_value, high_value), 0.0);
	return Color::from_hsv(wrapped_hue(hue), (float)saturation, (float)value);
}

Color random_colour_of(const Ref<Gradient> &gradient, bool at_points) {
	return at_points ? gradient->get_color((int32_t)UtilityFunctions::randi_range(0, gradient->get_point_count() - 1))
					 : gradient->sample((float)UtilityFunctions::randf());
}

struct RandomColor final : SCNativeAction {
	using K = SCRandomColorAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		pick(machine, action, index);
		machine->finish(index);
	}

private:
	static void pick(SCMachineBase *machine, Object *action, int index) {
		const auto warn = [&](K::Problem which, const Variant &now = Variant()) {
			action->call(SC_NAME("_warn_random_colour"), machine, index, which, now);
		};
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			return warn(K::NO_STORE);
		}
		const Variant held = machine->get_value(store_in);
		if (!takes_colour(held)) {
			return warn(K::NOT_A_COLOR, held);
		}
		if ((int64_t)SC_SETTING(action, mode) != K::FROM_GRADIENT) {
			machine->set_value(store_in,
					random_colour(SC_SETTING(action, hue_min), SC_SETTING(action, hue_max),
							SC_SETTING(action, saturation_min), SC_SETTING(action, saturation_max),
							SC_SETTING(action, value_min), SC_SETTING(action, value_max)));
			return;
		}
		const Ref<Gradient> gradient = drawn_gradient(action);
		if (gradient.is_null()) {
			return warn(K::NO_GRADIENT);
		}
		machine->set_value(store_in, random_colour_of(gradient, SC_SETTING(action, points_only)));
	}
};

/// Arguments: the lowest and the highest hue, saturation and value.
Variant any_colour_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 6, Color());
	return random_colour(
			p_arguments[0], p_arguments[1], p_arguments[2], p_arguments[3], p_arguments[4], p_arguments[5]);
}

/// Arguments: a gradient, and whether only the colours of its points count.
Variant from_gradient_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, Color());
	const Ref<Gradient> drawn = Object::cast_to<Gradient>(live_object(p_arguments[0]));
	ERR_FAIL_NULL_V(drawn, Color());
	return random_colour_of(drawn, p_arguments[1]);
}

// ---- Sample Gradient ----

struct SampleGradient final : SCRepeatingAction {
	using K = SCSampleGradientAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](K::Problem which, const Variant &now = Variant()) {
			warn_action_once(machine, action, index, SC_NAME("_warn_sample"), which, now);
		};
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			return warn(K::NO_STORE);
		}
		const Ref<Gradient> gradient = drawn_gradient(action);
		if (gradient.is_null()) {
			return warn(K::NO_GRADIENT);
		}
		const double min_value = SC_SETTING(action, min_value), max_value = SC_SETTING(action, max_value);
		if (Math::is_equal_approx(min_value, max_value)) {
			return warn(K::NO_LENGTH);
		}
		const Variant held = machine->get_value(store_in);
		if (!takes_colour(held)) {
			return warn(K::NOT_A_COLOR, held);
		}
		const double place = ((double)SC_SETTING(action, value) - min_value) / (max_value - min_value);
		machine->set_value(store_in, gradient->sample((float)std::clamp(place, 0.0, 1.0)));
	}
};

} // namespace

SC_NATIVES(colors) {
	register_native_action<GetColorComponents>("get_color_components");
	register_native_action<SetColorComponents>("set_color_components");
	register_native_action<RandomColor>("random_color");
	register_native_action<SampleGradient>("sample_gradient");
	register_native_helper("random_color_from_gradient", &from_gradient_helper);
	register_native_helper("random_color_any_colour", &any_colour_helper);
}
