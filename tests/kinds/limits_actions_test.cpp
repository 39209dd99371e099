// The actions that keep a number in bounds: a range that a variable may not leave, and a meter that empties and fills.
#include "kind_stage.h"

#include <godot_cpp/classes/input.hpp>

using namespace stage;

namespace {

// Drives the clamp and the stamina meter and compares both the values they write and the events
// they send. The clamp is woken by a change of its variable, so its tests set values and look at
// once. The meter moves with time, so its tests step through frames() at a chosen rate. Where a
// loop plays one machine after another, each is freed before the next begins.
class LimitsActionsTest : public KindStage {
protected:
	void frames(double p_seconds, double p_frames_per_second) {
		// Adding a half rounds to the nearest count: 2.9 * 30 may come out a hair under 87, and a
		// plain cast would drop a frame.
		for (int i = 0; i < (int)(p_seconds * p_frames_per_second + 0.5); i++) {
			idle(1 / p_frames_per_second);
		}
	}
};

} // namespace

// ---- In the editor ----

TEST_F(LimitsActionsTest, SayWhatTheyDo) {
	expect_summaries({
			{"SCClampAction", {{"variable_name", "health"}, {"maximum", 99.5}}, "Keep health between 0 and 99.5"},
			{"SCStaminaAction", {}, "Spend stamina at 25 a second"},
			{"SCStaminaAction", {{"drains_while_held", "sprint"}}, "Spend stamina while sprint is held"},
			{"SCStaminaAction", {{"spends_here", false}}, "Let stamina come back at 15 a second"},
	});
}

TEST_F(LimitsActionsTest, ShowOnlyTheSettingsThatMatter) {
	expect_shown({
			{"SCStaminaAction", {},
					"variable_name most spends_here drains_while_held drain_rate recover_rate rests_first empty_event "
					"full_event"},
			{"SCStaminaAction", {{"spends_here", false}, {"recover_rate", 0.0}},
					"variable_name most spends_here recover_rate empty_event full_event"},
	});
}

TEST_F(LimitsActionsTest, SayWhatTheyLack) {
	// When the bounds are crossed the maximum wins: 7 between 10 and 5 becomes 5.
	expect_complaints({
			{"SCClampAction", {{"run_mode", 0}}, "Clamp on Machine has no variable picked to keep in range"},
			{"SCClampAction", {{"run_mode", 0}, {"variable_name", "heat"}, {"minimum", 10.0}, {"maximum", 5.0}},
					"Clamp on Machine: Minimum 10 is above Maximum 5, so heat is held at 5 whatever it is.",
					{{"heat", 7.0}}},
			{"SCStaminaAction", {{"variable_name", ""}}, "Stamina on Machine: no variable is named"},
	});
}

// ---- Clamp ----

TEST_F(LimitsActionsTest, ClampBringsBackWhatIsOutside) {
	// 2^53 + 1 is the first whole number that a double cannot hold. It comes back unchanged only
	// if the clamp leaves a value within bounds alone.
	const int64_t exact = ((int64_t)1 << 53) + 1;
	struct Case {
		Variant before;
		double minimum;
		double maximum;
		Variant after;
		Words events;
	};
	// Standing exactly on an end counts as reaching it, so 0.0 tells "low" though nothing is
	// changed. A whole number stays whole, a vector that is too large becomes the plain number
	// 2.0, and a variable that holds nothing is left so.
	const Case cases[] = {
			{150.0, 0, 100, 100.0, {"high"}},
			{-3, 0, 100, 0, {"low"}},
			{0.0, 0, 100, 0.0, {"low"}},
			{2.5, 0, 10, 2.5, {}},
			{exact, 0, 1e18, exact, {}},
			{Vector2(3, 4), 0, 2, 2.0, {"high"}},
			{Variant(), 0, 1, Variant(), {}},
	};
	for (const Case &each : cases) {
		const Ref<Resource> clamp = make("SCClampAction",
				{{"variable_name", "it"}, {"minimum", each.minimum}, {"maximum", each.maximum},
						{"at_minimum_event", "low"}, {"at_maximum_event", "high"}});
		play(Array::make(clamp), {{"it", each.before}});
		const std::string what = each.before.stringify().utf8().get_data();
		expect_same(value("it"), each.after, what);
		EXPECT_EQ(heard(), each.events) << what;
		memdelete(machine);
	}
}

TEST_F(LimitsActionsTest, ClampTellsOfAnEndOnceForEachArrival) {
	const Ref<Resource> clamp = make(
			"SCClampAction", {{"variable_name", "health"}, {"at_minimum_event", "low"}, {"at_maximum_event", "high"}});
	Dictionary named;
	named["maximum"] = StringName("most");
	clamp->set("from_variables", named);
	play(Array::make(clamp), {{"health", 50}, {"most", 100.0}});
	EXPECT_FALSE(machine->is_processing()) << "its variable wakes it";
	// An end is told on arrival. 150 is brought to 100 and tells; 100 and 120 stay at that end and
	// are silent. Only after 60 has left the lower end does 0 tell "low" again.
	const std::pair<int, Words> steps[] = {
			{150, {"high"}}, {100, {}}, {120, {}}, {-5, {"low"}}, {60, {}}, {0, {"low"}}, {200, {"high"}}};
	for (const auto &[health, events] : steps) {
		set_value("health", health);
		EXPECT_EQ(heard(), events) << health;
	}
	// The maximum comes from this variable, so the clamp must watch it as well as health, which
	// stands at 100 by now.
	set_value("most", 80.0);
	EXPECT_EQ(value("health"), Variant(80)) << "the limit came down";
}

// ---- Stamina ----

TEST_F(LimitsActionsTest, StaminaRunsOutAndTellsAtAnyFrameRate) {
	for (const double rate : {30.0, 120.0}) {
		play(Array::make(make("SCStaminaAction", {{"empty_event", "empty"}})));
		expect_same(value("stamina"), 100.0, "a new meter is full");
		frames(1, rate);
		EXPECT_NEAR(value("stamina"), 75, 0.001) << rate;
		// After 3.9 seconds at 25 a second 2.5 is left, so nothing is told yet. The next second
		// passes 0 at the 4 second mark, and the event must come once, not with every frame after
		// it.
		frames(2.9, rate);
		EXPECT_EQ(heard(), Words{}) << rate;
		frames(1, rate);
		expect_same(value("stamina"), 0.0, std::to_string(rate));
		EXPECT_EQ(heard(), Words{"empty"}) << rate;
		memdelete(machine);
	}
}

TEST_F(LimitsActionsTest, StaminaMovesAsSlowlyAsItIsTold) {
	// One frame moves the meter by 0.5 / 60 = 0.0083. On 1000 that is below the 0.01 that Godot's
	// is_equal_approx lets pass, so a step judged that way would be lost.
	const Settings slow = {
			{"most", 1000.0}, {"drain_rate", 0.5}, {"recover_rate", 0.5}, {"rests_first", 0.0}, {"full_event", "full"}};
	const Ref<Resource> stamina = make("SCStaminaAction", slow);
	play(Array::make(stamina));
	frames(10, 60);
	EXPECT_NEAR(value("stamina"), 995, 0.001);
	stamina->set("spends_here", false);
	// 995 + 9.9 * 0.5 = 999.95, so it is close but not yet full.
	frames(9.9, 60);
	EXPECT_EQ(heard(), Words{});
	frames(0.2, 60);
	expect_same(value("stamina"), 1000.0, "full again");
	EXPECT_EQ(heard(), Words{"full"});
}

TEST_F(LimitsActionsTest, StaminaDrainsWhileAControlIsHeldAndRestsBeforeItComesBack) {
	Input *input = Input::get_singleton();
	play(Array::make(make("SCStaminaAction", {{"drains_while_held", "ui_accept"}, {"full_event", "full"}})));
	frames(1, 60);
	EXPECT_EQ(value("stamina"), Variant(100.0));
	// A second of holding costs 25. The press has to be released again, since Input is shared by
	// whatever runs later.
	input->action_press("ui_accept");
	frames(1, 60);
	input->action_release("ui_accept");
	EXPECT_NEAR(value("stamina"), 75, 0.001);
	frames(0.45, 60);
	EXPECT_NEAR(value("stamina"), 75, 0.001);
	// 1.5 seconds after the release 15 has come back, at 15 a second the work of 1 second, so the
	// rest took 0.5. The check at 0.45 falls just inside it.
	frames(1.05, 60);
	EXPECT_NEAR(value("stamina"), 90, 0.5);
	frames(1, 60);
	EXPECT_EQ(value("stamina"), Variant(100.0));
	EXPECT_EQ(heard(), Words{"full"});
}

TEST_F(LimitsActionsTest, StaminaInAWholeNumberKeepsItsFractions) {
	play(Array::make(make("SCStaminaAction", {{"variable_name", "air"}, {"drain_rate", 0.6}})), {{"air", 10}});
	// 5 * 0.6 = 3. A single frame takes 0.01, so rounding the stored number each time would lose
	// all of it.
	frames(5, 60);
	expect_same(value("air"), 7, "3 of 10 are gone");
	set_value("air", 40);
	// Fresh from 40, half a second leaves 39.7, written as 40, and a whole one leaves 39.4,
	// written as 39. The fractions kept for the old value must not be carried over.
	frames(0.5, 60);
	expect_same(value("air"), 40, "somebody else's value is taken as it is");
	frames(0.5, 60);
	expect_same(value("air"), 39, "and goes on from there");
}

TEST_F(LimitsActionsTest, StaminaThatStandsStillWritesNothing) {
	struct Case {
		const char *what;
		/// A write would turn it into a number.
		Variant held;
		Settings settings;
	};
	// Each case has its own reason to stand still: nothing left, nothing to count, nothing to
	// fill, a rest longer than the second played, or no recovery at all. None may tell an event
	// either.
	const Case cases[] = {
			{"empty", "0", {}},
			{"no meter at all", Vector2(3, 4), {}},
			{"full", "100", {{"spends_here", false}, {"rests_first", 0.0}}},
			{"resting", "50", {{"spends_here", false}, {"rests_first", 5.0}}},
			{"never comes back", "50", {{"spends_here", false}, {"recover_rate", 0.0}}},
	};
	for (const Case &each : cases) {
		play(Array::make(make("SCStaminaAction", each.settings)));
		// Put in after the start, over whatever the action made of its variable when it began.
		set_value("stamina", each.held);
		frames(1, 60);
		expect_same(value("stamina"), each.held, each.what);
		EXPECT_EQ(heard(), Words{}) << each.what;
		memdelete(machine);
	}
}
