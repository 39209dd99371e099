// Colours taken apart, put together, drawn at random and read off gradients, and the colour behind everything.
#include "kind_stage.h"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/gradient.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include "kinds/color/colors.h"

#include <set>
#include <tuple>

using namespace stage;

namespace {

class ColoursTest : public KindStage {
protected:
	static constexpr int HSV = 1, FROM_GRADIENT = 1;
	static constexpr int FIRST = 1, SECOND = 2, THIRD = 4, ALPHA = 8;

	static Ref<Gradient> empty_gradient() {
		const Ref<Gradient> gradient(memnew(Gradient));
		gradient->set_offsets(PackedFloat32Array());
		return gradient;
	}
	Color drawn(Settings p_settings) {
		p_settings.push_back({"store_in", "paint"});
		const Variant colour = after("SCRandomColorAction", p_settings, {}, "paint");
		EXPECT_EQ(colour.get_type(), Variant::COLOR);
		return colour;
	}
};

void expect_near(const Color &p_colour, const Color &p_expected, const std::string &p_what) {
	for (int i = 0; i < 4; i++) {
		EXPECT_NEAR(p_colour[i], p_expected[i], 1e-5) << p_what << ", part " << i;
	}
}

} // namespace

TEST_F(ColoursTest, SayWhatTheyDo) {
	const char *const get = "SCGetColorComponentsAction", *const set = "SCSetColorComponentsAction";
	const char *const random = "SCRandomColorAction", *const sample = "SCSampleGradientAction";
	expect_summaries({
			{get, {}, "Take #ffffff apart (pick one)"},
			{get, {{"store_r_in", "red"}, {"store_h_in", "hue"}, {"store_a_in", "fade"}},
					"Take #ffffff apart: red = its R, fade = its A"},
			{get, {{"color_mode", HSV}, {"store_r_in", "red"}, {"store_h_in", "hue"}},
					"Take #ffffff apart: hue = its H"},
			{set, {{"a", 0.5}}, "(pick one): A = 0.5"},
			{set, {{"variable_name", "gem"}, {"color_mode", HSV}, {"parts", 15}, {"h", 0.25}},
					"gem: H = 0.25, S = 1, V = 1, A = 1"},
			{set, {{"variable_name", "gem"}, {"parts", 0}}, "Leave gem as it is"},
			{random, {{"store_in", "gem"}}, "gem = a random colour"},
			{random, {{"store_in", "gem"}, {"mode", FROM_GRADIENT}},
					"gem = a random colour from the gradient's points"},
			{random, {{"store_in", "gem"}, {"mode", FROM_GRADIENT}, {"points_only", false}},
					"gem = a random colour along the gradient"},
			{sample, {{"store_in", "bar"}}, "bar = the gradient's colour at 0.5"},
			{sample, {{"store_in", "bar"}, {"value", 30}, {"max_value", 100}},
					"bar = the gradient's colour at 30 of 0 to 100"},
			{"SCSetBackgroundColorAction", {{"color", red}}, "Background colour to #ff0000"},
			{"SCSetBackgroundColorAction", {{"color", red}, {"over_seconds", 2}},
					"Background colour to #ff0000 over 2 s"},
	});
}

TEST_F(ColoursTest, ShowOnlyTheSettingsThatMatter) {
	const char *const set = "SCSetColorComponentsAction";
	expect_shown({
			{"SCGetColorComponentsAction", {}, "color color_mode store_r_in store_g_in store_b_in store_a_in"},
			{"SCGetColorComponentsAction", {{"color_mode", HSV}},
					"color color_mode store_h_in store_s_in store_v_in store_a_in"},
			{set, {}, "variable_name color_mode parts a"},
			{set, {{"parts", FIRST | THIRD}}, "variable_name color_mode parts r b"},
			{set, {{"parts", SECOND | ALPHA}, {"color_mode", HSV}}, "variable_name color_mode parts s a"},
			{"SCRandomColorAction", {},
					"mode hue_min hue_max saturation_min saturation_max value_min value_max store_in"},
			{"SCRandomColorAction", {{"mode", FROM_GRADIENT}}, "mode gradient points_only store_in"},
	});
	for (const auto &[mode, letters] : {std::pair(0, "R,G,B,A"), std::pair(HSV, "H,S,V,A")}) {
		for (const Variant &property : Array(make(set, {{"color_mode", mode}})->get_property_list())) {
			const Dictionary details = property;
			EXPECT_TRUE(details["name"] != Variant("parts") || details["hint_string"] == Variant(letters)) << letters;
		}
	}
}

TEST_F(ColoursTest, SayWhatTheyLack) {
	const Settings text = {{"paint", "red"}};
	const char *const sample = "SCSampleGradientAction", *const random = "SCRandomColorAction";
	expect_complaints({
			{"SCGetColorComponentsAction", {{"color_mode", HSV}, {"store_r_in", "red"}},
					"Get Color Components on Machine: no variable is picked to keep any part"},
			{"SCSetColorComponentsAction", {}, "Set Color Components on Machine: no variable is picked to change"},
			{"SCSetColorComponentsAction", {{"variable_name", "paint"}},
					"Set Color Components on Machine: paint holds an int, not a Color, so it was left as it was. Pick "
					"a Color variable beside Variable Name.",
					{{"paint", 3}}},
			{random, {}, "Random Color on Machine: no variable is picked to put the colour in"},
			{random, {{"store_in", "paint"}}, "Random Color on Machine: paint holds a String, not a Color", text},
			{random, {{"store_in", "paint"}, {"mode", FROM_GRADIENT}, {"gradient", empty_gradient()}},
					"Random Color on Machine: no Gradient is drawn to pick a colour from, so paint was left"},
			{sample, {}, "Sample Gradient on Machine: no variable is picked to put the colour in"},
			{sample, {{"store_in", "paint"}, {"gradient", Variant()}},
					"Sample Gradient on Machine: no Gradient is drawn to pick a colour along, so paint was left"},
			{sample, {{"store_in", "paint"}, {"min_value", 5}, {"max_value", 5.00001}},
					"Sample Gradient on Machine: Min Value and Max Value are both 5, so there is no length"},
			{sample, {{"store_in", "paint"}}, "Sample Gradient on Machine: paint holds a String, not a Color", text},
	});
	expect_same(after("SCSetColorComponentsAction", {{"variable_name", "paint"}}, {{"paint", 3}}, "paint"), 3, "kept");
	expect_same(after(random, {{"store_in", "paint"}}, text, "paint"), "red", "kept");
	expect_same(after(sample, {{"store_in", "paint"}}, text, "paint"), "red", "kept");
}

TEST_F(ColoursTest, EveryFrameTheySayItOnlyOnce) {
	play(Array::make(make("SCGetColorComponentsAction", {{"run_mode", EVERY_FRAME}}),
			make("SCSetColorComponentsAction", {{"run_mode", EVERY_FRAME}}),
			make("SCSampleGradientAction", {{"run_mode", EVERY_FRAME}})));
	run(0.1);
	EXPECT_EQ(warnings.size(), 3u);
}

// ---- The parts of a colour ----

TEST_F(ColoursTest, GetColorComponentsTakesAColourApart) {
	const auto parts = [&](const Color &p_colour, int p_mode) {
		play(Array::make(make("SCGetColorComponentsAction",
				{{"color", p_colour}, {"color_mode", p_mode}, {"store_r_in", "r"}, {"store_g_in", "g"},
						{"store_b_in", "b"}, {"store_h_in", "h"}, {"store_s_in", "s"}, {"store_v_in", "v"},
						{"store_a_in", "a"}})));
		const Array held = p_mode == HSV ? Array::make(value("h"), value("s"), value("v"), value("a"), value("r"))
										 : Array::make(value("r"), value("g"), value("b"), value("a"), value("h"));
		memdelete(machine);
		return held;
	};
	EXPECT_EQ(parts(Color(0.3f, 0.6f, 0.9f, 0.5f), 0),
			Array::make((double)0.3f, (double)0.6f, (double)0.9f, 0.5, Variant()))
			<< "as exactly as the colour has them";
	EXPECT_EQ(parts(Color(0, 0.25f, 0.5f), HSV)[1], Variant(1.0));
	EXPECT_EQ(parts(Color(0.5f, 0.5f, 0.5f), HSV), Array::make(0.0, 0.0, 0.5, 1.0, Variant()));
	EXPECT_EQ(parts(Color(0, 0, 0, 0), HSV), Array::make(0.0, 0.0, 0.0, 0.0, Variant()));
}

TEST_F(ColoursTest, SetColorComponentsChangesOnlyTheTickedParts) {
	const Color dim(0.2f, 0.4f, 0.6f, 0.5f), grey(0.5f, 0.5f, 0.5f);
	struct Case {
		const char *what;
		Variant before;
		Settings settings;
		Color after;
	};
	const Case cases[] = {
			{"a new variable starts from white", Variant(), {{"a", 0.5}}, Color(1, 1, 1, 0.5f)},
			{"nothing ticked makes it white", Variant(), {{"parts", 0}}, white},
			{"red and blue may go anywhere", dim, {{"parts", FIRST | THIRD}, {"r", -0.5}, {"b", 2}},
					Color(-0.5f, 0.4f, 2, 0.5f)},
			{"alpha stays within 0 and 1", dim, {{"a", 1.5}}, Color(dim, 1)},
			{"and no less", dim, {{"a", -1}}, Color(dim, 0)},
			{"hue goes on round the wheel", red, {{"color_mode", HSV}, {"parts", FIRST}, {"h", 1.25}},
					Color(0.5f, 1, 0)},
			{"and back", red, {{"color_mode", HSV}, {"parts", FIRST}, {"h", -0.25}}, Color(0.5f, 0, 1)},
			{"a whole turn is red again", Color(0, 1, 0), {{"color_mode", HSV}, {"parts", FIRST}, {"h", 1}}, red},
			{"a grey has the hue of red", grey, {{"color_mode", HSV}, {"parts", SECOND}, {"s", 1.5}},
					Color(0.5f, 0, 0)},
			{"value may be more than 1", red, {{"color_mode", HSV}, {"parts", THIRD}, {"v", 2}}, Color(2, 0, 0)},
			{"but not less than 0", red, {{"color_mode", HSV}, {"parts", THIRD}, {"v", -1}}, Color(0, 0, 0)},
	};
	for (const Case &each : cases) {
		Settings settings = each.settings;
		settings.push_back({"variable_name", "paint"});
		const Variant now = after("SCSetColorComponentsAction", settings, {{"paint", each.before}}, "paint");
		ASSERT_EQ(now.get_type(), Variant::COLOR) << each.what;
		expect_near(now, each.after, each.what);
	}
	// Which hue, saturation and value would spoil by a hair.
	const Color odd(0.1f, 0.7f, 0.3f, 1);
	EXPECT_EQ(after("SCSetColorComponentsAction", {{"variable_name", "paint"}, {"color_mode", HSV}, {"a", 0.25}},
					  {{"paint", odd}}, "paint"),
			Variant(Color(odd, 0.25f)));
}

TEST_F(ColoursTest, ARainbowTurnsOnEveryFrame) {
	play(Array::make(make("SCSetColorComponentsAction",
				 {{"variable_name", "gem"}, {"color_mode", HSV}, {"parts", FIRST}, {"h_variable", "turn"},
						 {"run_mode", EVERY_FRAME}})),
			{{"gem", red}, {"turn", 0.0}});
	for (const auto &[turn, colour] : {std::pair(1.0 / 3, Color(0, 1, 0)), std::pair(5.0 / 3, Color(0, 0, 1))}) {
		set_value("turn", turn);
		idle();
		expect_near(value("gem"), colour, "turned");
	}
}

// ---- Colours from a range or a gradient ----

TEST_F(ColoursTest, RandomColorStaysWithinItsRanges) {
	for (int i = 0; i < 200; i++) {
		const Color any = drawn({});
		EXPECT_EQ(any.a, 1);
		EXPECT_GE(any.get_s(), 0.599f);
		EXPECT_GE(any.get_v(), 0.8f);
		const float hue = drawn({{"hue_min", 0.9}, {"hue_max", 0.1}}).get_h();
		EXPECT_TRUE(hue > 0.899f || hue < 0.101f) << hue;
		const float saturation = drawn({{"saturation_min", 0.9}, {"saturation_max", 0.2}}).get_s();
		EXPECT_TRUE(saturation > 0.199f && saturation < 0.901f) << saturation;
	}
	EXPECT_FLOAT_EQ(drawn({{"value_min", 1.5}, {"value_max", 1.5}}).get_v(), 1.5f);
}

TEST_F(ColoursTest, ASeedBringsTheSameColourBack) {
	// Hue, saturation, value.
	UtilityFunctions::seed(5);
	const double hue = UtilityFunctions::randf_range(0, 1), saturation = UtilityFunctions::randf_range(0.6, 1);
	const double brightness = UtilityFunctions::randf_range(0.8, 1);
	UtilityFunctions::seed(5);
	EXPECT_EQ(drawn({}), Color::from_hsv((float)hue, (float)saturation, (float)brightness));
}

TEST_F(ColoursTest, RandomColorPicksFromADrawnGradient) {
	const Ref<Gradient> blend(memnew(Gradient));
	const auto by_parts = [](const Color &p_a, const Color &p_b) {
		return std::tie(p_a.r, p_a.g, p_a.b, p_a.a) < std::tie(p_b.r, p_b.g, p_b.b, p_b.a);
	};
	using Colors = std::set<Color, decltype(by_parts)>;
	Colors points, jumps, blends;
	for (int i = 0; i < 100; i++) {
		points.insert(drawn({{"mode", FROM_GRADIENT}}));
		jumps.insert(drawn({{"mode", FROM_GRADIENT}, {"points_only", false}}));
		blends.insert(drawn({{"mode", FROM_GRADIENT}, {"points_only", false}, {"gradient", blend}}));
	}
	const Colors at_first = {
			Color(0.95f, 0.35f, 0.35f), Color(1, 0.85f, 0.3f), Color(0.4f, 0.85f, 0.5f), Color(0.36f, 0.62f, 1)};
	EXPECT_TRUE(points == at_first);
	EXPECT_TRUE(jumps == at_first);
	EXPECT_GT(blends.size(), 50u);
}

TEST_F(ColoursTest, EachActionHasAGradientOfItsOwn) {
	for (const char *kind : {"SCRandomColorAction", "SCSampleGradientAction"}) {
		EXPECT_NE(make(kind)->get("gradient"), make(kind)->get("gradient")) << kind;
	}
}

TEST_F(ColoursTest, ScriptsCanDrawColoursToo) {
	const Color reddish = SCRandomColorAction::any_colour(0.9, 0.1, 1, 1, 1, 1);
	EXPECT_FLOAT_EQ(reddish.r, 1);
	EXPECT_FLOAT_EQ(reddish.get_s(), 1);
	const Ref<Gradient> gradient(memnew(Gradient));
	gradient->set_colors(PackedColorArray({red}));
	EXPECT_EQ(SCRandomColorAction::from_gradient(gradient, true), red);
	EXPECT_EQ(SCRandomColorAction::from_gradient(gradient, false), red);

	EXPECT_EQ(SCRandomColorAction::from_gradient(Ref<Gradient>(), true), Color(0, 0, 0));
	ASSERT_EQ(errors.size(), 1u);
	EXPECT_EQ(errors[0], "Parameter \"drawn\" is null.");
	take_errors();
	for (const char *helper : {"random_color_any_colour", "random_color_from_gradient"}) {
		EXPECT_EQ(sc_native_helper(helper, Array::make(1)), Variant(Color(0, 0, 0))) << helper;
		EXPECT_EQ(take_errors(), 1u);
	}
}

TEST_F(ColoursTest, SampleGradientPlacesANumberAlongIt) {
	const Color left(0.95f, 0.25f, 0.2f), middle(1, 0.85f, 0.3f), right(0.35f, 0.85f, 0.4f);
	const std::pair<Settings, Color> cases[] = {
			{{}, middle},
			{{{"value", -3}}, left},
			{{{"value", 7}}, right},
			{{{"value", 100}, {"min_value", 100}, {"max_value", 0}}, left},
			{{{"value", 0}, {"min_value", 100}, {"max_value", 0}}, right},
			{{{"value", 15}, {"min_value", 10}, {"max_value", 20}}, middle},
	};
	for (size_t i = 0; i < std::size(cases); i++) {
		Settings settings = cases[i].first;
		settings.push_back({"store_in", "bar"});
		expect_near(after("SCSampleGradientAction", settings, {}, "bar"), cases[i].second, "case " + std::to_string(i));
	}

	play(Array::make(make("SCSampleGradientAction",
				 {{"store_in", "bar"}, {"value_variable", "health"}, {"max_value", 100}, {"run_mode", EVERY_FRAME}})),
			{{"health", 100.0}});
	EXPECT_EQ(value("bar"), Variant(right));
	set_value("health", 0.0);
	idle();
	EXPECT_EQ(value("bar"), Variant(left)) << "it follows the number";
}

// ---- The colour behind everything ----

namespace {

class BackgroundTest : public ColoursTest {
protected:
	RenderingServer *const server = RenderingServer::get_singleton();
	Color before;

	void SetUp() override {
		ColoursTest::SetUp();
		before = server->get_default_clear_color();
	}
	void paint(const Color &p_colour, double p_seconds = 0) {
		play_states(Array::make(state("Painting",
										Array::make(make("SCSetBackgroundColorAction",
												{{"color", p_colour}, {"over_seconds", p_seconds}})),
										Array::make(transition("FINISHED", "Done"))),
				state("Done", Array())));
	}
	bool is_done() { return machine->get("current_state").stringify() == "Done"; }
	static Ref<Environment> air(Environment::BGMode p_mode) {
		const Ref<Environment> made(memnew(Environment));
		made->set_background(p_mode);
		return made;
	}
};

} // namespace

TEST_F(BackgroundTest, TheClearColourChangesAtOnceOrOverTime) {
	paint(Color(0, 0, 0));
	EXPECT_EQ(server->get_default_clear_color(), Color(0, 0, 0));
	idle();
	EXPECT_TRUE(is_done());
	memdelete(machine);

	paint(red, 2);
	run(1);
	EXPECT_NEAR(server->get_default_clear_color().r, 0.5f, 0.02f);
	EXPECT_FALSE(is_done());
	run(1.1);
	EXPECT_EQ(server->get_default_clear_color(), red);
	EXPECT_TRUE(is_done());
	memdelete(machine);

	paint(Color(0, 0, 0), 2);
	run(1);
	memdelete(machine);
	run(1);
	EXPECT_NEAR(server->get_default_clear_color().r, 0.5f, 0.02f) << "it stands still once its machine has gone";
}

TEST_F(BackgroundTest, AMachineOutsideOfTheTreeDoesntWait) {
	const Ref<Resource> painting = make("SCSetBackgroundColorAction", {{"color", red}, {"over_seconds", 2}});
	new_machine({{"template", design(Array::make(state("Painting", Array::make(painting))))}});
	machine->call("start");
	EXPECT_EQ(server->get_default_clear_color(), red);
	memdelete(machine);
}

TEST_F(BackgroundTest, A3DCameraShowsTheColourOfItsEnvironment) {
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_current(true);
	const Ref<World3D> world = root->find_world_3d();
	const Ref<Environment> own = air(Environment::BG_COLOR), of_world = air(Environment::BG_COLOR);

	world->set_fallback_environment(of_world);
	paint(red, 0.5);
	run(0.6);
	EXPECT_EQ(of_world->get_bg_color(), red);
	memdelete(machine);

	camera->set_environment(own);
	paint(white);
	EXPECT_EQ(own->get_bg_color(), white);
	EXPECT_EQ(of_world->get_bg_color(), red);
	EXPECT_EQ(server->get_default_clear_color(), before);
	memdelete(machine);

	own->set_background(Environment::BG_CLEAR_COLOR);
	paint(red);
	EXPECT_EQ(server->get_default_clear_color(), red);
	EXPECT_EQ(own->get_bg_color(), white);
}

TEST_F(BackgroundTest, WhereNoColourShowsItSaysWhatDoes) {
	Camera3D *camera = add<Camera3D>("Camera");
	camera->set_current(true);
	for (const auto &[mode, words] :
			{std::pair(Environment::BG_SKY, "sky"), std::pair(Environment::BG_CANVAS, "2D layer"),
					std::pair(Environment::BG_KEEP, "picture kept from before"),
					std::pair(Environment::BG_CAMERA_FEED, "camera feed")}) {
		camera->set_environment(air(mode));
		warnings.clear();
		paint(red, 2);
		idle();
		EXPECT_TRUE(is_done()) << words;
		ASSERT_EQ(warnings.size(), 1u) << words;
		EXPECT_TRUE(warnings[0].starts_with("Set Background Color on Machine: the WorldEnvironment shows a " +
				std::string(words) + " behind everything"))
				<< warnings[0];
		memdelete(machine);
	}
	EXPECT_EQ(server->get_default_clear_color(), before);
}
