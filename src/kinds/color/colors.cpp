// The colour kinds; see the header.
#include "kinds/color/colors.h"

#include <godot_cpp/core/math.hpp>

/// What designers call the parts of a colour, for each of the two colour modes.
static constexpr const char *part_letters[][4] = {{"R", "G", "B", "A"}, {"H", "S", "V", "A"}};

static String not_a_color_words(const StringName &p_variable, const Variant &p_held, const char *p_where_to_pick) {
	return vformat("%s holds %s, not a Color, so it was left as it was. Pick a Color variable beside %s.", p_variable,
			kind_in_words(p_held), p_where_to_pick);
}

static Ref<Gradient> new_gradient(const PackedFloat32Array &p_offsets, const PackedColorArray &p_colours) {
	Ref<Gradient> made;
	made.instantiate();
	made->set_offsets(p_offsets);
	made->set_colors(p_colours);
	return made;
}

// ---- Get Color Components ----

void SCGetColorComponentsAction::_bind_methods() {
	using K = SCGetColorComponentsAction;
	about<K>("Take a Color apart into floats. How red, green and blue it is, or its hue, saturation and value, and its "
			 "alpha each go into a separate float variable. It gives one part of a colour, ready for Math, a Check or "
			 "a label, such as how see-through a ghost is now, how far round the colour wheel a rainbow has got, or "
			 "how bright a lamp's colour is. Set Color Components puts them back. Every part is a number from 0 to 1, "
			 "as Godot keeps them. 0 red is no red at all and 1 is full red. An alpha of 0 is invisible and 1 solid.");
	setting<&K::color>("The Color to take apart. Use Var to take apart a Color variable.");
	setting<&K::color_mode>(choices<K::ColorMode>({{"RGB", "RGB"}, {"HSV", "HSV"}}),
			"RGB takes it apart into red, green and blue. HSV takes it into hue (where it is round the colour wheel), "
			"saturation (how strong the colour is) and value (how bright). Alpha comes out in both.");
	setting<&K::store_r_in>("The float variable its red goes into, from 0 to 1. Empty keeps nothing.")
			.shown_for<&K::color_mode>({RGB});
	setting<&K::store_g_in>("The float variable its green goes into, from 0 to 1. Empty keeps nothing.")
			.shown_for<&K::color_mode>({RGB});
	setting<&K::store_b_in>("The float variable its blue goes into, from 0 to 1. Empty keeps nothing.")
			.shown_for<&K::color_mode>({RGB});
	setting<&K::store_h_in>("The float variable its hue goes into. That is where it is round the colour wheel, from 0 "
							"to 1, with 0 red, a third green and two thirds blue. Empty keeps nothing.")
			.shown_for<&K::color_mode>({HSV});
	setting<&K::store_s_in>("The float variable its saturation goes into. 0 is grey and 1 the strongest the colour "
							"goes. Empty keeps nothing.")
			.shown_for<&K::color_mode>({HSV});
	setting<&K::store_v_in>("The float variable its value goes into, from 0 for black to 1 for as bright as it goes. "
							"Empty keeps nothing.")
			.shown_for<&K::color_mode>({HSV});
	setting<&K::store_a_in>(
			"The float variable its alpha goes into, where 0 is invisible and 1 solid. Empty keeps nothing.");

	ClassDB::bind_method(D_METHOD("_warn_get_colour", "m", "index"), &K::_warn_get_colour);
}

std::array<StringName, 4> SCGetColorComponentsAction::stores() const {
	return color_mode == RGB ? std::array{store_r_in, store_g_in, store_b_in, store_a_in}
							 : std::array{store_h_in, store_s_in, store_v_in, store_a_in};
}

String SCGetColorComponentsAction::_summary() const {
	const std::array<StringName, 4> variables = stores();
	PackedStringArray pieces;
	for (size_t i = 0; i < variables.size(); i++) {
		if (!variables[i].is_empty()) {
			pieces.push_back(vformat("%s = its %s", variables[i], part_letters[color_mode != RGB][i]));
		}
	}
	return pieces.is_empty() ? vformat("Take %s apart %s", said(color), not_picked())
							 : vformat("Take %s apart: %s", said(color), String(", ").join(pieces));
}

PackedStringArray SCGetColorComponentsAction::_variables_written() const {
	const auto [first, second, third, alpha] = stores();
	return filled_in({first, second, third, alpha});
}

void SCGetColorComponentsAction::_warn_get_colour(SCMachineBase *m, int index) {
	complain(m, index,
			"no variable is picked to keep any part of the colour in, so nothing was kept. Pick one beside Store A In "
			"or one of the others.");
}

// ---- Set Color Components ----

void SCSetColorComponentsAction::_bind_methods() {
	using K = SCSetColorComponentsAction;
	about<K>("Change one part of a Color variable and leave the rest as they are. Fade a ghost by setting only its "
			 "alpha, turn a gem's hue round the colour wheel, grey out a colour by taking its saturation down, or "
			 "build a colour from numbers, each typed in or read from a float variable with Var. Get Color Components "
			 "takes them out. Every part is a number from 0 to 1, as Godot keeps them. A hue past 1 goes on round the "
			 "wheel, so adding to it and setting it again makes a rainbow.");
	const SCHint up_to_1 = range("0,1,0.001,hide_slider");
	const SCHint and_brighter = range("0,1,0.001,or_greater,hide_slider");
	const auto changes = [](ColorMode mode, int part) {
		return [=](const K &k) { return k.color_mode == mode && (k.parts & part); };
	};
	BIND_CONSTANT(FIRST);
	BIND_CONSTANT(SECOND);
	BIND_CONSTANT(THIRD);
	BIND_CONSTANT(ALPHA);
	setting<&K::variable_name>(
			"The Color variable to change. A name no variable has yet is made, starting from white.");
	setting<&K::color_mode>(choices<K::ColorMode>({{"RGB", "RGB"}, {"HSV", "HSV"}}),
			"RGB changes its red, green and blue. HSV changes its hue (where it is round the colour wheel), saturation "
			"(how strong the colour is) and value (how bright). Alpha can be changed in both.");
	setting<&K::parts>(
			hinted(PROPERTY_HINT_FLAGS, "R,G,B,A"), "Which parts to change. The parts not ticked keep what they hold.");
	setting<&K::r>(and_brighter, "The red it becomes, from 0 to 1.").shown_if(changes(RGB, FIRST));
	setting<&K::g>(and_brighter, "The green it becomes, from 0 to 1.").shown_if(changes(RGB, SECOND));
	setting<&K::b>(and_brighter, "The blue it becomes, from 0 to 1.").shown_if(changes(RGB, THIRD));
	setting<&K::h>(and_brighter,
			"The hue it becomes, meaning where it is round the colour wheel, from 0 to 1, with 0 red, a third green "
			"and two thirds blue. Past 1 it goes on round.")
			.shown_if(changes(HSV, FIRST));
	setting<&K::s>(up_to_1, "The saturation it becomes. 0 is grey, and 1 the strongest the colour goes.")
			.shown_if(changes(HSV, SECOND));
	setting<&K::v>(and_brighter, "The value it becomes. 0 is black, and 1 as bright as it goes.")
			.shown_if(changes(HSV, THIRD));
	setting<&K::a>(up_to_1, "The alpha it becomes. 0 is invisible, 0.5 half see-through, and 1 solid.")
			.shown_if([](const K &k) { return k.parts & ALPHA; });

	ClassDB::bind_method(D_METHOD("_warn_set_colour", "m", "index", "now"), &K::_warn_set_colour);
}

void SCSetColorComponentsAction::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name == SC_NAME("parts") && color_mode != RGB) {
		p_property.hint_string = "H,S,V,A";
	}
}

String SCSetColorComponentsAction::_summary() const {
	const double rgba[] = {r, g, b, a}, hsva[] = {h, s, v, a};
	PackedStringArray pieces;
	for (int i = 0; i < 4; i++) {
		if (parts & (FIRST << i)) {
			const double becomes = color_mode == RGB ? rgba[i] : hsva[i];
			pieces.push_back(vformat("%s = %s", part_letters[color_mode != RGB][i], number(becomes)));
		}
	}
	const String name = name_or_pick_one(variable_name);
	return pieces.is_empty() ? vformat("Leave %s as it is", name) : vformat("%s: %s", name, String(", ").join(pieces));
}

PackedStringArray SCSetColorComponentsAction::_variables_written() const { return filled_in({variable_name}); }

void SCSetColorComponentsAction::_warn_set_colour(SCMachineBase *m, int index, const Variant &now) {
	if (variable_name.is_empty()) {
		complain(m, index,
				"no variable is picked to change, so nothing changed. Pick a Color variable beside Variable Name.");
	} else {
		complain(m, index, "%s", not_a_color_words(variable_name, now, "Variable Name"));
	}
}

// ---- Random Color ----

void SCRandomColorAction::_bind_methods() {
	using K = SCRandomColorAction;
	about<K>("Put a random colour into a Color variable. Think of a balloon, a car or a slime that comes out a "
			 "different colour each time, confetti, a light that changes at random, or a gem whose colour is picked "
			 "from a few you choose. Any picks from the whole colour wheel, kept within the hue, saturation and value "
			 "ranges given, so the colours can all be bright, or all pale, or all reds. From Gradient picks from a "
			 "Gradient you draw. It takes one of the colours at its points, as a list of colours to choose from, or "
			 "anywhere along it. Set Modulate, Set Light or Set Material Color then shows it, read with Var.");
	const SCHint share = range("0,1,0.01,hide_slider");
	setting<&K::mode>(choices<K::Mode>({{"ANY", "Any"}, {"FROM_GRADIENT", "From Gradient"}}),
			"Any picks from the colour wheel within the ranges below. From Gradient picks from the Gradient you draw.");
	setting<&K::hue_min>(share,
			"The lowest hue, where it is round the colour wheel. 0 is red, a third green, two thirds blue, and 1 red "
			"again. A lowest above the highest goes round through red, so 0.9 to 0.1 gives only reds.")
			.shown_for<&K::mode>({ANY});
	setting<&K::hue_max>(share, "The highest hue. 1 with a lowest of 0 allows the whole colour wheel.")
			.shown_for<&K::mode>({ANY});
	setting<&K::saturation_min>(share, "The lowest saturation. 0 allows greys, and 1 only the strongest colours.")
			.shown_for<&K::mode>({ANY});
	setting<&K::saturation_max>(share, "The highest saturation, up to 1.").shown_for<&K::mode>({ANY});
	setting<&K::value_min>(share, "The lowest value, meaning how bright. 0 allows black, and 1 only the brightest.")
			.shown_for<&K::mode>({ANY});
	setting<&K::value_max>(share, "The highest value, up to 1.").shown_for<&K::mode>({ANY});
	setting<&K::gradient>(resource("Gradient"),
			"The colours to pick from. Click on it to add a point and pick its colour. Right-click a point to take it "
			"out.")
			.shown_for<&K::mode>({FROM_GRADIENT});
	setting<&K::points_only>(
			"Pick one of the colours at the Gradient's points, each as likely as the others, so it works as a list of "
			"colours to choose from. Off picks anywhere along it, the blends between them too.")
			.shown_for<&K::mode>({FROM_GRADIENT});
	setting<&K::store_in>("The Color variable it goes into.");

	ClassDB::bind_method(D_METHOD("_warn_random_colour", "m", "index", "which", "now"), &K::_warn_random_colour);
	ClassDB::bind_static_method(
			"SCRandomColorAction", D_METHOD("from_gradient", "drawn", "at_points"), &K::from_gradient);
	ClassDB::bind_static_method("SCRandomColorAction",
			D_METHOD("any_colour", "low_hue", "high_hue", "low_saturation", "high_saturation", "low_value",
					"high_value"),
			&K::any_colour);
}

Ref<Gradient> SCRandomColorAction::four_colours() {
	const Ref<Gradient> made = new_gradient({0, 0.25f, 0.5f, 0.75f},
			{Color(0.95f, 0.35f, 0.35f), Color(1, 0.85f, 0.3f), Color(0.4f, 0.85f, 0.5f), Color(0.36f, 0.62f, 1)});
	made->set_interpolation_mode(Gradient::GRADIENT_INTERPOLATE_CONSTANT);
	return made;
}

Color SCRandomColorAction::from_gradient(const Ref<Gradient> &drawn, bool at_points) {
	return sc_native_helper(SC_NAME("random_color_from_gradient"), Array::make(drawn, at_points));
}

Color SCRandomColorAction::any_colour(double low_hue, double high_hue, double low_saturation, double high_saturation,
		double low_value, double high_value) {
	return sc_native_helper(SC_NAME("random_color_any_colour"),
			Array::make(low_hue, high_hue, low_saturation, high_saturation, low_value, high_value));
}

String SCRandomColorAction::_summary() const {
	const char *const from_gradient_words =
			points_only ? "a random colour from the gradient's points" : "a random colour along the gradient";
	return vformat("%s = %s", store_in, mode == FROM_GRADIENT ? from_gradient_words : "a random colour");
}

void SCRandomColorAction::_warn_random_colour(SCMachineBase *m, int index, int which, const Variant &now) {
	if (which == NO_STORE) {
		complain(m, index,
				"no variable is picked to put the colour in, so it was lost. Pick a Color variable beside Store In.");
	} else if (which == NOT_A_COLOR) {
		complain(m, index, "%s", not_a_color_words(store_in, now, "Store In"));
	} else if (which == NO_GRADIENT) {
		complain(m, index,
				"no Gradient is drawn to pick a colour from, so %s was left as it was. Make one beside Gradient, or "
				"pick Any under Mode.",
				store_in);
	}
}

// ---- Sample Gradient ----

void SCSampleGradientAction::_bind_methods() {
	using K = SCSampleGradientAction;
	about<K>("Pick a colour along a Gradient you draw, by a number. Think of a health bar that goes from green through "
			 "yellow to red as health falls, a metal glowing hotter as it heats, a sky that changes with the time of "
			 "day, or a light that shifts with danger. The colour goes into a Color variable, and Set Modulate, Set "
			 "Light or Set Material Color shows it, read with Var. Value is placed between Min Value and Max Value, "
			 "the way a ProgressBar places it. At Min Value you get the colour at the Gradient's left end, and at Max "
			 "Value the one at its right end. On Every Frame it follows the number as it changes. Set Property on "
			 "Every Frame then keeps showing the colour.");
	setting<&K::gradient>(resource("Gradient"),
			"The colours to pick along. Click on it to add a point and pick its colour. Right-click a point to take it "
			"out.");
	setting<&K::value>("The number to look up, such as health. Use Var to read it from a variable.");
	setting<&K::min_value>("The number that gives the colour at the Gradient's left end, such as no health at all.");
	setting<&K::max_value>("The number that gives the colour at the Gradient's right end, such as full health.");
	setting<&K::store_in>("The Color variable the colour goes into.");

	ClassDB::bind_method(D_METHOD("_warn_sample", "m", "index", "which", "now"), &K::_warn_sample);
}

Ref<Gradient> SCSampleGradientAction::red_to_green() {
	return new_gradient({0, 0.5f, 1}, {Color(0.95f, 0.25f, 0.2f), Color(1, 0.85f, 0.3f), Color(0.35f, 0.85f, 0.4f)});
}

String SCSampleGradientAction::_summary() const {
	const bool is_share = Math::is_zero_approx(min_value) && Math::is_equal_approx(max_value, 1.0);
	const String place =
			is_share ? number(value) : vformat("%s of %s to %s", number(value), number(min_value), number(max_value));
	return vformat("%s = the gradient's colour at %s", store_in, place);
}

void SCSampleGradientAction::_warn_sample(SCMachineBase *m, int index, int which, const Variant &now) {
	if (which == NO_STORE) {
		complain(m, index,
				"no variable is picked to put the colour in, so it was lost. Pick a Color variable beside Store In.");
	} else if (which == NO_GRADIENT) {
		complain(m, index,
				"no Gradient is drawn to pick a colour along, so %s was left as it was. Make one beside Gradient.",
				store_in);
	} else if (which == NO_LENGTH) {
		complain(m, index,
				"Min Value and Max Value are both %s, so there is no length for Value to be placed along, and %s was "
				"left as it was. Make Max Value the number at the Gradient's right end.",
				number(min_value), store_in);
	} else if (which == NOT_A_COLOR) {
		complain(m, index, "%s", not_a_color_words(store_in, now, "Store In"));
	}
}
