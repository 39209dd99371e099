// The kinds that change lights and let things flicker.
#include "kind_stage.h"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/directional_light3d.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/spot_light3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>

#include "sc_native_actions.h"

#include <random>

using namespace stage;

namespace {

// Plays the light and flicker kinds on real 2D and 3D lights and checks what they leave behind.
// Most tests go through act(), which puts one action in a small machine: it rests in Done when the
// action finishes or when "stop" is sent. Time moves only by run(), so energies can be read in the
// middle of a fade. Several machines may work on one light at once, and the rule behind many of
// the tests is that the light's full energy survives however a fade or flicker ends.
constexpr const char *LIGHT = "SCSetLightAction", *FLICKER = "SCFlickerAction";

class LightsTest : public KindStage {
protected:
	// The numbers go into the settings as they are, so the order counts. With no settings the
	// light is switched on, which makes 0 both ENABLED and ON.
	enum Property { ENABLED, COLOR, ENERGY, RANGE, SHADOW_ENABLED };
	enum Switch { ON, OFF, TOGGLE };
	enum Flickers { VISIBLE, BRIGHTNESS };

	/// A machine that does one thing and then rests in another state.
	Node *act(Node *p_light, const Settings &p_settings, const char *p_kind = LIGHT) {
		// Two ways lead to Done: FINISHED when the action ends by itself, and "stop" for one that
		// goes on, such as a flicker.
		return play_states(Array::make(state("Changing", Array::make(make(p_kind, p_settings)),
											   Array::make(transition("FINISHED", "Done"), transition("stop", "Done"))),
								   state("Done", Array())),
				{}, p_light);
	}
	static bool is_done(const Node *p_machine) { return p_machine->get("current_state").stringify() == "Done"; }
	// A fade keeps its notes on the light as metadata. Once it is over neither may be left, or a
	// later change could take the light for one that is still going.
	static void expect_steady(const Node *p_light) {
		EXPECT_FALSE(p_light->has_meta("tallowmere_light_energy") || p_light->has_meta("tallowmere_light_going"));
	}
};

} // namespace

TEST_F(LightsTest, SayWhatTheyDo) {
	// A switch of shadows has no halfway, so its duration of 5 is left out of the sentence, and
	// below it is not among the settings shown either.
	expect_summaries({
			{LIGHT, {}, "Switch on the light"},
			{LIGHT, {{"enabled", TOGGLE}}, "Switch the light on or off"},
			{LIGHT, {{"enabled", OFF}, {"light_path", "../Lamp"}, {"duration", 2}}, "Switch off Lamp over 2 s"},
			{LIGHT, {{"property", COLOR}, {"color", red}, {"light_path", "../Lamp"}, {"duration", 1.5}},
					"Set Lamp's colour to #ff0000 over 1.5 s"},
			{LIGHT, {{"property", RANGE}}, "Set the light's range to 3"},
			{LIGHT, {{"property", SHADOW_ENABLED}, {"shadow_enabled", false}, {"duration", 5}},
					"Turn off shadows for the light"},
			{FLICKER, {}, "Flicker Self in and out of sight by 0.3"},
			{FLICKER, {{"property", BRIGHTNESS}}, "Flicker the light's energy by 0.3"},
	});
	// The curve, the easing and the waiting matter only to a change that takes time, so they
	// appear once the duration is above 0.
	expect_shown({
			{LIGHT, {}, "light_path property enabled duration"},
			{LIGHT, {{"property", ENERGY}, {"duration", 1}},
					"light_path property energy duration curve easing wait_for_end"},
			{LIGHT, {{"property", SHADOW_ENABLED}, {"duration", 1}}, "light_path property shadow_enabled"},
	});
}

TEST_F(LightsTest, SayWhatIsMissing) {
	const Settings sun = {{"light_path", "../../Sun"}, {"property", RANGE}};
	add<DirectionalLight3D>("Sun");
	expect_complaints({
			{LIGHT, {}, "Set Light on Machine: there is no light here to change. Pick a PointLight2D"},
			{LIGHT, {{"light_path", "../../Self"}}, "Set Light on Machine: there is no light here to change."},
			{LIGHT, sun, "Set Light on Machine: Sun is a DirectionalLight3D, which lights everything"},
	});

	// The complaints above may have left warnings, and those below are counted and read by their
	// order.
	warnings.clear();
	Node *crate = add("Crate"), *box = add("Box"), *cave = add("Cave");
	Sprite2D *ghost = add<Sprite2D>("Ghost");
	ghost->hide();
	act(crate, {}, FLICKER);
	act(box, {{"node_path", "../Nobody"}}, FLICKER);
	act(cave, {{"property", BRIGHTNESS}}, FLICKER);
	act(ghost, {}, FLICKER);
	run(1);
	// A flicker has no end, so the FINISHED transition in act() draws a warning of its own. Those
	// are dropped, and one for each of the four machines remains. A text without the phrase gives
	// npos, which is not below its size.
	std::erase_if(
			warnings, [](const std::string &p_text) { return p_text.find("never sends FINISHED") < p_text.size(); });
	ASSERT_EQ(warnings.size(), 4u);
	EXPECT_TRUE(warnings[0].starts_with("Flicker on Machine: Crate cannot be hidden")) << warnings[0];
	EXPECT_TRUE(warnings[1].starts_with("Flicker on Machine: the node cannot be hidden")) << warnings[1];
	EXPECT_TRUE(warnings[2].starts_with("Flicker on Machine: there is no light here")) << warnings[2];
	EXPECT_TRUE(warnings[3].starts_with("Flicker on Machine: Ghost is out of sight already")) << warnings[3];
	// A flicker that took the ghost for its own would have shown it during that second.
	EXPECT_FALSE(ghost->is_visible());
}

TEST_F(LightsTest, EachChoiceChangesItsOwnPropertyOfEachLight) {
	PointLight2D *flat = add<PointLight2D>("Flat");
	SpotLight3D *deep = add<SpotLight3D>("Deep");
	const struct {
		Settings settings;
		const char *flat, *deep;
		// The cases run in order on the same two lights, and the last needs the one before it: OFF
		// hides them, so TOGGLE must bring them back. An energy below zero or not a number ends as
		// 0, and a duration that is not a number changes the light at once.
		Variant value;
	} cases[] = {
			{{{"property", COLOR}, {"color", red}}, "color", "light_color", red},
			{{{"property", ENERGY}, {"energy", 2.5}}, "energy", "light_energy", 2.5},
			{{{"property", ENERGY}, {"energy", -2}}, "energy", "light_energy", 0.0},
			{{{"property", ENERGY}, {"energy", 3}, {"duration", NAN}}, "energy", "light_energy", 3.0},
			{{{"property", ENERGY}, {"energy", NAN}}, "energy", "light_energy", 0.0},
			{{{"property", RANGE}, {"light_range", 5}}, "texture_scale", "spot_range", 5.0},
			{{{"property", SHADOW_ENABLED}}, "shadow_enabled", "shadow_enabled", true},
			{{{"enabled", OFF}}, "enabled", "visible", false},
			{{{"enabled", TOGGLE}}, "enabled", "visible", true},
	};
	for (const auto &each : cases) {
		// Without a duration the machine is in Done as soon as act() returns, with no time run.
		EXPECT_TRUE(is_done(act(flat, each.settings)) && is_done(act(deep, each.settings)));
		EXPECT_EQ(flat->get(each.flat), each.value) << each.flat;
		EXPECT_EQ(deep->get(each.deep), each.value) << each.deep;
	}
	// An unknown property must not hold the machine up for the duration.
	EXPECT_TRUE(is_done(act(flat, {{"property", 99}, {"duration", 1}}))) << "no such choice";
	// The helpers bear a missing light: no light has no setting's name, and one that isn't there
	// is not on.
	EXPECT_EQ(sc_native_helper("set_light_setting_for", Array::make(Variant(), RANGE)), Variant(StringName()));
	EXPECT_EQ(sc_native_helper("set_light_is_on", Array::make(deep)), Variant(true));
	sc_native_helper("set_light_set_on", Array::make(deep, false));
	EXPECT_FALSE(deep->is_visible());
	EXPECT_EQ(sc_native_helper("set_light_is_on", Array()), Variant(false));
}

TEST_F(LightsTest, A2DLightUnderSelfComesFirst) {
	Node *hall = add<Node3D>("Hall");
	OmniLight3D *lamp = add<OmniLight3D>("Lamp", hall);
	// Deeper in the tree and later than the lamp, so neither depth nor order could explain why
	// this one is chosen.
	PointLight2D *glow = add<PointLight2D>("Glow", add("Far", hall));
	act(hall, {{"enabled", OFF}});
	EXPECT_TRUE(lamp->is_visible());
	EXPECT_FALSE(glow->is_enabled());
}

TEST_F(LightsTest, AFadeKeepsTheFullEnergy) {
	PointLight2D *lamp = add<PointLight2D>("Lamp");
	lamp->set_energy(1.5f);
	lamp->set_enabled(false);
	const Settings on = {{"duration", 2}}, other = {{"enabled", TOGGLE}, {"duration", 1}};
	const Node *lighting = act(lamp, on);
	// Going on, the light is enabled at once and its energy climbs from 0: after 1 of 2 seconds it
	// is 1.5 / 2 = 0.75.
	EXPECT_TRUE(lamp->is_enabled());
	run(1);
	EXPECT_NEAR(lamp->get_energy(), 0.75, 0.03);
	EXPECT_FALSE(is_done(lighting));

	// It was going on, so the other way is out, from where it has come to.
	const Node *dimming = act(lamp, other);
	// The later fade takes the light over, and the machine that waited for the earlier one is let
	// go instead of waiting for an end that won't come.
	EXPECT_TRUE(is_done(lighting));
	// Half of a 1 second fade from 0.75 leaves 0.375. Starting from the full 1.5 would give 0.75
	// here.
	run(0.5);
	EXPECT_NEAR(lamp->get_energy(), 0.375, 0.03);
	EXPECT_TRUE(lamp->is_enabled());
	run(0.6);
	EXPECT_TRUE(is_done(dimming));
	EXPECT_FALSE(lamp->is_enabled());
	// Once the light is off its energy is put back, so that the next switch on finds 1.5 and not
	// 0.
	EXPECT_EQ(lamp->get_energy(), 1.5f);
	expect_steady(lamp);

	act(lamp, on);
	run(2.1);
	EXPECT_EQ(lamp->get_energy(), 1.5f);
	expect_steady(lamp);
	// Nothing is left to fade, so the 2 seconds are not waited for.
	EXPECT_TRUE(is_done(act(lamp, on))) << "it is on already";
}

TEST_F(LightsTest, AnyLaterChangeEndsAFade) {
	OmniLight3D *lamp = add<OmniLight3D>("Lamp");
	// Each change comes in the middle of a fade from 3 to nothing, at about 1.5. Switching must
	// bring back the full 3, not what the fade had reached, while a new energy of 2 also calls off
	// the going out.
	const struct {
		Settings settings;
		bool on;
		double energy;
	} cases[] = {
			{{{"enabled", ON}}, true, 3},
			{{{"enabled", OFF}}, false, 3},
			{{{"property", ENERGY}, {"energy", 2}}, true, 2},
			{{{"property", ENERGY}, {"energy", 2}, {"duration", 0.5}}, true, 2},
	};
	for (const auto &each : cases) {
		lamp->set_visible(true);
		lamp->set("light_energy", 3);
		const Node *dimming = act(lamp, {{"enabled", OFF}, {"duration", 1}});
		run(0.5);
		act(lamp, each.settings);
		EXPECT_TRUE(is_done(dimming));
		run(1);
		EXPECT_EQ(lamp->is_visible(), each.on);
		EXPECT_EQ(lamp->get("light_energy"), Variant(each.energy));
		expect_steady(lamp);
	}
}

TEST_F(LightsTest, AFadeThatNobodyWaitsForIsTheLightsOwn) {
	OmniLight3D *lamp = add<OmniLight3D>("Lamp");
	act(lamp, {{"enabled", OFF}, {"duration", 1}, {"wait_for_end", false}});
	EXPECT_TRUE(is_done(machine));
	// The fade must run on without the machine that began it, so it cannot keep its state there.
	memdelete(machine);
	// Whoever hears that it goes out can free it.
	lamp->connect("visibility_changed", doing([lamp] { lamp->queue_free(); }));
	run(1.1);
	EXPECT_EQ(root->get_node_or_null("Lamp"), nullptr);
}

// ---- Flicker ----

TEST_F(LightsTest, SomethingDropsOutOfSightNowAndThen) {
	Sprite2D *sign = add<Sprite2D>("Sign");
	int switches = 0;
	sign->connect("visibility_changed", doing([&] { switches++; }));
	// At 0 the flicker is at work but must not hide the sign once in 5 seconds.
	act(sign, {{"flicker", 0}}, FLICKER);
	run(5);
	EXPECT_EQ(switches, 0);
	act(sign, {{"flicker", 1}}, FLICKER);
	int hidden = 0;
	for (int i = 0; i < 600; i++) {
		run(1.0 / 60);
		hidden += !sign->is_visible();
	}
	EXPECT_GT(switches, 100);
	// At full flicker the sign is hidden for about half of the 600 frames. The wide margin leaves
	// room for chance.
	EXPECT_NEAR(hidden, 300, 90);
	// Waits for a hidden moment. Stopping while the sign is in sight would not prove that leaving
	// the state shows it again.
	while (sign->is_visible()) {
		run(1.0 / 60);
	}
	machine->call("send_event", "stop");
	EXPECT_TRUE(sign->is_visible());
}

TEST_F(LightsTest, AFlameWaversBelowItsEnergy) {
	OmniLight3D *fire = add<OmniLight3D>("Fire");
	fire->set("light_energy", 2);
	act(fire, {{"property", BRIGHTNESS}, {"flicker", 1}}, FLICKER);
	// Both start outside what can be measured, so the first frame replaces them.
	double least = 9, most = 0;
	for (int i = 0; i < 600; i++) {
		run(1.0 / 60);
		const double now = fire->get("light_energy");
		least = std::min(least, now), most = std::max(most, now);
	}
	// At full flicker an energy of 2 dips to between 1.3 and 1.5 and comes back to nearly 2, but
	// never goes above it.
	EXPECT_GE(least, 1.3);
	EXPECT_LT(least, 1.5);
	EXPECT_LE(most, 2);
	EXPECT_GT(most, 1.8);
	machine->call("send_event", "stop");
	EXPECT_EQ(fire->get("light_energy"), Variant(2.0));
}

TEST_F(LightsTest, ATorchIsLitWhileItFlickers) {
	PointLight2D *torch = add<PointLight2D>("Torch");
	torch->set_energy(1.5f);
	torch->set_enabled(false);
	// Both actions share one state and write the same energy, so the flicker has to waver around
	// what the fade has reached, not around the energy it found at the start.
	play(Array::make(make(LIGHT, {{"duration", 0.5}}), make(FLICKER, {{"property", BRIGHTNESS}})), {}, torch);
	run(0.25);
	EXPECT_NEAR(torch->get_energy(), 0.75, 0.1);
	run(0.5);
	EXPECT_GT(torch->get_energy(), 1.3);
	// Freeing the machine must put the energy back just as leaving its state does.
	memdelete(machine);
	EXPECT_EQ(torch->get_energy(), 1.5f);
}

TEST_F(LightsTest, NoStoryCostsALampItsEnergy) {
	// A fixed seed and a plain remainder give the same story on every run, so a failure can be
	// repeated.
	std::mt19937 random(7);
	const auto one_of = [&](int p_count) { return (int)(random() % (unsigned)p_count); };
	OmniLight3D *lamp = add<OmniLight3D>("Lamp");
	lamp->set("light_energy", 1.5);
	Node *flickering = nullptr;
	std::vector<Node *> switching;
	for (int i = 0; i < 2000; i++) {
		if (one_of(4) == 0) {
			if (flickering) {
				// At most one flicker is under way. The old one ends in either of two ways, by
				// being freed or by leaving its state, before the next begins.
				one_of(2) ? memdelete(flickering) : (void)flickering->call("send_event", "stop");
			}
			flickering = act(lamp, {{"property", BRIGHTNESS}, {"flicker", one_of(11) / 10.0}}, FLICKER);
		} else {
			// On, off or toggle, over 0 to 0.3 seconds, waited for or not. With up to 19 frames
			// between the steps, many changes meet a fade that is still running.
			switching.push_back(act(
					lamp, {{"enabled", one_of(3)}, {"duration", one_of(4) / 10.0}, {"wait_for_end", (bool)one_of(2)}}));
		}
		if (one_of(3) == 0 && !switching.empty()) {
			one_of(2) ? memdelete(switching.back()) : (void)switching.back()->call("send_event", "stop");
			// The machine may be freed by now, so its pointer must not stay in the list.
			switching.pop_back();
		}
		run(one_of(20) / 60.0);
	}
	if (flickering) {
		flickering->call("send_event", "stop");
	}
	// Two changes at once end whatever fade is left and bring the light to a known state. The
	// energy must then be exactly 1.5: a small loss at each interruption would have added up over
	// 2000 steps.
	act(lamp, {{"enabled", OFF}});
	act(lamp, {{"enabled", ON}});
	EXPECT_EQ(lamp->get("light_energy"), Variant(1.5));
	EXPECT_TRUE(lamp->is_visible());
	expect_steady(lamp);
}
