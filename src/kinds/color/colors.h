// The colour kinds: the parts of a colour, and colours drawn at random or along a gradient.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/gradient.hpp>

#include <array>

// Takes a colour apart into numbers.
class SCGetColorComponentsAction : public SCMachineAction {
	SC_KIND(SCGetColorComponentsAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum ColorMode : int { RGB, HSV };

	Color color = Color(1, 1, 1);
	ColorMode color_mode = RGB;
	StringName store_r_in;
	StringName store_g_in;
	StringName store_b_in;
	StringName store_h_in;
	StringName store_s_in;
	StringName store_v_in;
	StringName store_a_in;

	String _summary() const override;
	PackedStringArray _variables_written() const override;

	void _warn_get_colour(SCMachineBase *m, int index);

private:
	/// Where the parts of its mode go, alpha last.
	std::array<StringName, 4> stores() const;
};

// Changes some parts of a Color variable and leaves the others.
class SCSetColorComponentsAction : public SCMachineAction {
	SC_KIND(SCSetColorComponentsAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum ColorMode : int { RGB, HSV };
	// The bits of parts. The first three are red, green and blue, or hue, saturation and value.
	static constexpr int FIRST = 1;
	static constexpr int SECOND = 2;
	static constexpr int THIRD = 4;
	static constexpr int ALPHA = 8;

	StringName variable_name;
	ColorMode color_mode = RGB;
	int parts = ALPHA;
	double r = 1;
	double g = 1;
	double b = 1;
	double h = 0;
	double s = 1;
	double v = 1;
	double a = 1;

	String _summary() const override;
	PackedStringArray _variables_written() const override;

	void _warn_set_colour(SCMachineBase *m, int index, const Variant &now);

protected:
	void _validate_property(PropertyInfo &p_property) const;
};

// Puts a random colour into a variable.
class SCRandomColorAction : public SCMachineAction {
	SC_KIND(SCRandomColorAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Mode : int { ANY, FROM_GRADIENT };
	/// What _warn_random_colour has words for.
	enum Problem : int { NO_STORE, NOT_A_COLOR, NO_GRADIENT };

	Mode mode = ANY;
	double hue_min = 0;
	double hue_max = 1;
	double saturation_min = 0.6;
	double saturation_max = 1;
	double value_min = 0.8;
	double value_max = 1;
	Ref<Gradient> gradient = four_colours();
	bool points_only = true;
	StringName store_in;

	/// For scripts: a colour of one of the gradient's points, or from anywhere along it.
	static Color from_gradient(const Ref<Gradient> &drawn, bool at_points);
	/// For scripts: a colour within these bounds. A lowest hue above the highest goes round through red.
	static Color any_colour(double low_hue, double high_hue, double low_saturation, double high_saturation,
			double low_value, double high_value);

	String _summary() const override;

	void _warn_random_colour(SCMachineBase *m, int index, int which, const Variant &now);

private:
	static Ref<Gradient> four_colours();
};

// Looks a number up along a gradient.
class SCSampleGradientAction : public SCMachineAction {
	SC_KIND(SCSampleGradientAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_sample has words for.
	enum Problem : int { NO_STORE, NO_GRADIENT, NO_LENGTH, NOT_A_COLOR };

	Ref<Gradient> gradient = red_to_green();
	double value = 0.5;
	double min_value = 0;
	double max_value = 1;
	StringName store_in;

	String _summary() const override;

	void _warn_sample(SCMachineBase *m, int index, int which, const Variant &now);

private:
	static Ref<Gradient> red_to_green();
};
