// The easing actions: a variable on its way, where it ends, and the shapes of the way.
#include "inspected.h"
#include "kind_stage.h"

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/tween.hpp>

using namespace stage;

namespace {

// Tests that loop over this list hold both kinds to one table, so its numbers must be true of the
// curve kind with its default curve too. They are, because that curve is at half its height after
// half of the time.
const char *const both_kinds[] = {"SCEaseVariableAction", "SCEaseAlongCurveAction"};

// The tests start the machine with ease(), move time on with idle() and read "it" back with
// value(). The state Easing is left only on FINISHED, so now() tells whether the action has ended.
class EasingActionsTest : public KindStage {
protected:
	/// A state that eases the variable "it" over two seconds, and one for afterwards.
	Ref<Resource> ease(const char *p_kind, const Variant &p_from, const Settings &p_settings) {
		const Ref<Resource> action = make(p_kind, {{"variable_name", "it"}, {"seconds", 2.0}});
		// These come after the defaults, so a test can replace the two seconds, as with
		// {"seconds", 0.0}.
		for (const auto &[name, value] : p_settings) {
			action->set(name, value);
		}
		play_states(Array::make(state("Easing", Array::make(action), Array::make(transition("FINISHED", "Done"))),
							state("Done", Array())),
				{{"it", p_from}});
		// The caller gets the very action that the state holds, and what is set on it later, such
		// as no seconds or no curve, counts while it runs.
		return action;
	}
	String now() { return machine->get("current_state").stringify(); }

	static Ref<Curve> curve_through(const std::vector<Vector2> &p_points) {
		Ref<Curve> curve;
		curve.instantiate();
		// Both limits are set before the points are added, since a Curve pulls a point back into
		// its domain: the last of (0, 0), (1, 2), (2, 1) would not stay at x = 2. The list must
		// not be empty and must end with the largest x.
		curve->set_max_domain(p_points.back().x);
		curve->set_max_value(2);
		for (const Vector2 &point : p_points) {
			curve->add_point(point);
		}
		return curve;
	}
};

} // namespace

TEST_F(EasingActionsTest, AVariableMovesToTheGoalInItsOwnKind) {
	struct Case {
		Variant from;
		Variant to;
		Variant half_way;
		Variant end;
	};
	// A whole number stays whole and is rounded: from 0 to 5.2, half way is 2.6, which reads 3,
	// and the end reads 5. Text and an empty variable come out as floats. One number counts for
	// each part of a vector but leaves a colour's alpha alone. A missing z counts as 0, so
	// Vector3(1, 2, 4) on its way to Vector2(1, 4) has z 2 half way.
	const Case cases[] = {
			{0.0, 10, 5.0, 10.0},
			{0, 5.2, 3, 5},
			{0, -5.2, -3, -5},
			{10, 0.4, 5, 0},
			{"7", 9, 8.0, 9.0},
			{Variant(), "3", 1.5, 3.0},
			{Vector2(1, 1), 3, Vector2(2, 2), Vector2(3, 3)},
			{Vector2i(1, 1), Vector3(3, 5, 7), Vector2(2, 3), Vector2(3, 5)},
			{Vector3(1, 2, 4), Vector2(1, 4), Vector3(1, 3, 2), Vector3(1, 4, 0)},
			{Color(0, 0, 0, 0.25), 0.5, Color(0.25, 0.25, 0.25, 0.25), Color(0.5, 0.5, 0.5, 0.25)},
			{Color(0, 0, 0, 0), Color(1, 0, 0, 1), Color(0.5, 0, 0, 0.5), Color(1, 0, 0, 1)},
	};
	for (const char *kind : both_kinds) {
		for (const Case &each : cases) {
			const std::string what = std::string(kind) + " from " + each.from.stringify().utf8().get_data();
			ease(kind, each.from, {{"to", each.to}});
			// No time has passed yet, so the variable still holds what it began with, "7" and not
			// 7.0.
			expect_same(value("it"), each.from, what);
			idle(1);
			expect_same(value("it"), each.half_way, what);
			// Whoever else writes it meanwhile changes nothing.
			set_value("it", each.from);
			EXPECT_EQ(now(), "Easing") << what;
			// With the first second this makes 2.5 of 2, so the value has to stop at the goal and
			// not run past it.
			idle(1.5);
			expect_same(value("it"), each.end, what);
			EXPECT_EQ(now(), "Done") << what;
			memdelete(machine);
		}
	}
}

TEST_F(EasingActionsTest, WithoutTimeItIsThereAtOnce) {
	for (const char *kind : both_kinds) {
		// There is no idle() before the check, so the start itself has to write the goal. The
		// variable is whole, so 4.5 is rounded to 5.
		Ref<Resource> action = ease(kind, 1, {{"to", 4.5}, {"seconds", 0.0}});
		expect_same(value("it"), 5, kind);
		EXPECT_TRUE((bool)action->call("finishes_as_it_starts")) << kind;
		memdelete(machine);

		// The time can also be taken away on the way.
		action = ease(kind, 0.0, {{"to", 4.0}});
		EXPECT_FALSE((bool)action->call("finishes_as_it_starts")) << kind;
		idle(1);
		// Half of the way is done, at 2.0, when the time is taken away; the next frame has to jump
		// to 4.0.
		action->set("seconds", 0.0);
		idle();
		expect_same(value("it"), 4.0, kind);
		memdelete(machine);
	}
}

TEST_F(EasingActionsTest, TheGoalCanComeFromAVariable) {
	// The variable wins over the typed goal of 1.0: easing "it" towards itself leaves 0.0. A name
	// that the machine doesn't have falls back to the typed goal, with one warning.
	ease("SCEaseVariableAction", 0.0, {{"to", 1.0}, {"to_variable", "it"}, {"seconds", 0.0}});
	expect_same(value("it"), 0.0, "a variable that is there");
	ease("SCEaseVariableAction", 0.0, {{"to", 1.0}, {"to_variable", "nobody"}, {"seconds", 0.0}});
	expect_same(value("it"), 1.0, "one that isn't");
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(EasingActionsTest, ReadyMadeShapesAreThoseOfTheEngine) {
	// curve and easing are the action's own numbers, and they differ from the engine's: here
	// easing 0 is EASE_OUT and 1 is EASE_IN. The pairs in the table keep the two numberings
	// matched.
	struct Case {
		int curve;
		int easing;
		Tween::TransitionType transition;
		Tween::EaseType ease;
	};
	const Case cases[] = {{0, 1, Tween::TRANS_LINEAR, Tween::EASE_IN}, {1, 1, Tween::TRANS_SINE, Tween::EASE_IN},
			{2, 0, Tween::TRANS_QUAD, Tween::EASE_OUT}, {3, 2, Tween::TRANS_CUBIC, Tween::EASE_IN_OUT},
			{4, 3, Tween::TRANS_EXPO, Tween::EASE_OUT_IN}, {5, 0, Tween::TRANS_ELASTIC, Tween::EASE_OUT},
			{6, 0, Tween::TRANS_BACK, Tween::EASE_OUT}, {7, 1, Tween::TRANS_BOUNCE, Tween::EASE_IN}};
	for (const Case &each : cases) {
		// 0.75 of 2 seconds is a share of 0.375 of the time. The engine says how far that is
		// between 0 and 1, and the way from 10 to 30 stretches it by 20.
		const double share = Tween::interpolate_value(0.0, 1.0, 0.375, 1.0, each.transition, each.ease);
		ease("SCEaseVariableAction", 10.0, {{"to", 30.0}, {"curve", each.curve}, {"easing", each.easing}});
		idle(0.75);
		EXPECT_NEAR(value("it"), 10 + 20 * share, 1e-9) << each.curve;
		EXPECT_NEAR(
				make("SCEaseVariableAction", {{"curve", each.curve}, {"easing", each.easing}})->call("_shaped", 0.375),
				share, 1e-9);
		idle(1.5);
		expect_same(value("it"), 30.0, "the end");
		memdelete(machine);
	}

	// The table ends at 7, so 8 names no curve. It falls back to a straight line, where 0.5 of 2
	// seconds gives a quarter of 10. Although both the bare action and the running one meet it,
	// there is one error in all.
	const Settings unknown = {{"to", 10.0}, {"curve", 8}};
	EXPECT_EQ(make("SCEaseVariableAction", unknown)->call("_shaped", 0.25), Variant(0.25));
	ease("SCEaseVariableAction", 0.0, unknown);
	idle(0.5);
	expect_same(value("it"), 2.5, "a curve that there isn't");
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(EasingActionsTest, ADrawnCurveIsSpreadOverTheTime) {
	struct Case {
		const char *what;
		Ref<Curve> curve;
		double after_a_quarter;
		double end;
	};
	// A new curve has 3t² - 2t³ at t, which is 0.15625 at a quarter, so 1.5625 of 10. The wider
	// one spans 0 to 2, so a quarter of the time is x = 0.5, half way up to 2, which is 1. The
	// falling one gives 1 - 0.15625. The end is the curve's last height times the goal, so it need
	// not be the goal.
	const Case cases[] = {
			{"a new one is slow at both ends", make("SCEaseAlongCurveAction")->get("curve"), 1.5625, 10},
			{"a wider one", curve_through({Vector2(0, 0), Vector2(1, 2), Vector2(2, 1)}), 10, 10},
			{"one that ends where it began", curve_through({Vector2(0, 1), Vector2(1, 0)}), 8.4375, 0},
			{"one that ends in the middle", curve_through({Vector2(0, 0.5), Vector2(1, 0.5)}), 5, 5},
	};
	for (const Case &each : cases) {
		ease("SCEaseAlongCurveAction", 0.0, {{"to", 10.0}, {"curve", each.curve}});
		idle(0.5);
		EXPECT_NEAR(value("it"), each.after_a_quarter, 1e-5) << each.what;
		idle(2);
		expect_same(value("it"), each.end, each.what);
		memdelete(machine);
	}
}

TEST_F(EasingActionsTest, ACurveThatIsTakenAwayHoldsNobodyUp) {
	const Ref<Resource> action = ease("SCEaseAlongCurveAction", 2.0, {{"to", 10.0}});
	// The clock runs on without a curve. After two seconds the state leaves on FINISHED, and "it"
	// is still 2.0.
	action->set("curve", Variant());
	idle(1);
	idle(1);
	EXPECT_EQ(take_errors(), 2u);
	expect_same(value("it"), 2.0, "left as it was");
	EXPECT_EQ(now(), "Done");
}

TEST_F(EasingActionsTest, AScriptMayMakeTheCurveAnewAtEachQuestion) {
	// The getter returns another Curve object at each read, so the action must not count on
	// meeting the same one twice. Both tangents are 1, which makes a straight line: 0.5 of 2
	// seconds is a quarter, and a quarter of 10 is 2.5.
	const Variant action = scripted(R"(extends SCMachineAction
var variable_name := &"it"
var to := 10.0
var seconds := 2.0
var curve: Curve:
	get:
		var line := Curve.new()
		line.add_point(Vector2(0, 0), 0, 1)
		line.add_point(Vector2(1, 1), 1)
		return line
func _update(_machine, _index, _delta):
	pass
)",
			"res://addons/tallowmere/actions/data/action_ease_along_curve.gd");
	play(Array::make(action), {{"it", 0.0}});
	idle(0.5);
	expect_same(value("it"), 2.5, "a quarter of the way");
}

TEST_F(EasingActionsTest, SayWhatTheyLackAndWhatTheyDo) {
	// A Curve without points counts as none drawn, just as a missing one does.
	const Variant empty = make("Curve");
	expect_complaints({
			{"SCEaseVariableAction", {}, "Ease Variable on Machine: no variable is picked to ease"},
			{"SCEaseAlongCurveAction", {}, "Ease Along Curve on Machine: no variable is picked to move"},
			{"SCEaseAlongCurveAction", {{"variable_name", "it"}, {"curve", Variant()}},
					"Ease Along Curve on Machine: no Curve is drawn, so it was left as it was."},
			{"SCEaseAlongCurveAction", {{"variable_name", "it"}, {"curve", empty}},
					"Ease Along Curve on Machine: no Curve is drawn"},
	});
	// Without seconds the "over" part is left out, and a goal variable is named in place of the
	// typed goal.
	expect_summaries({
			{"SCEaseVariableAction", {{"variable_name", "fuel"}, {"seconds", 2.5}}, "Ease fuel to 1 over 2.5 s"},
			{"SCEaseVariableAction", {{"variable_name", "fuel"}, {"to_variable", "most"}, {"seconds", 0.0}},
					"Ease fuel to most"},
			{"SCEaseAlongCurveAction", {{"variable_name", "fuel"}, {"to", 3}},
					"Ease fuel to 3 along the curve over 1 s"},
	});
}
