// Tweens: steps in time, what holds them and what ends them.
#include "stage.h"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/subtween_tweener.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <cmath>

using namespace stage;

// Moves tweens on by chosen amounts of time and compares where a node, a method's argument or a
// curve then stands. The fixture gives each test a node whose x is tweened and a probe, ear, to
// which callbacks and signals are connected. Reading told() also empties the log, so each count
// covers only what was heard since the last reading, and the order of those readings matters. The
// tests go from the timing of steps, through what holds or ends a tween, to the bare curves.
class TweenTest : public Stage {
protected:
	Node2D *node = nullptr;
	Probe *ear = nullptr;

	void SetUp() override {
		Stage::SetUp();
		node = add<Node2D>("Node");
		ear = add<Probe>("Ear");
		// Frames must add nothing of the probe's own to the log, as the tests count its entries.
		ear->set_process(false);
		ear->set_physics_process(false);
		// Drops what was told during the setup, so that each test starts with an empty log.
		told();
	}
	Callable heard() { return callable_mp(ear, &Probe::tell_heard); }
	double x() { return node->get_position().x; }
};

TEST_F(TweenTest, StepsFollowOneAnotherAndLoseNoTime) {
	Ref<Tween> tween = node->create_tween();
	tween->tween_property(node, NodePath("position:x"), 10, 0.1);
	tween->tween_interval(0.1);
	tween->tween_callback(heard());
	tween->tween_property(node, NodePath("position:x"), 20, 0.1);
	tween->connect("finished", heard());

	// The plan is 0 to 0.1 for the way to 10, a wait until 0.2, the callback, and the way to 20
	// until 0.3. After 0.05 half of the first way is done.
	idle(0.05);
	EXPECT_NEAR(x(), 5, 1e-4);
	idle(0.1);
	EXPECT_NEAR(x(), 10, 1e-4);
	EXPECT_TRUE(told().empty());
	// Now at 0.25. The frame began at 0.15, so 0.05 of it ends the wait, the callback takes no
	// time, and the other 0.05 is half of the way from 10 to 20.
	idle(0.1);
	EXPECT_NEAR(x(), 15, 1e-4);
	EXPECT_EQ(told().size(), 1u);
	idle(0.1);
	EXPECT_EQ(x(), 20);
	EXPECT_FALSE(tween->is_running());
	// The finished signal came in the frame before. It must not come again, and after this frame
	// the tween is no longer valid.
	idle(0.1);
	EXPECT_EQ(told().size(), 1u);
	EXPECT_FALSE(tween->is_valid());
}

TEST_F(TweenTest, ParallelStepsEndTogetherAndLoopsStartAfresh) {
	Ref<Tween> tween = node->create_tween();
	tween->set_loops(2);
	// Relative to where x is when the step starts, so the second round goes from 10 to 20.
	tween->tween_property(node, NodePath("position:x"), 10, 0.1)->as_relative();
	tween->parallel()->tween_property(node, NodePath("modulate:a"), 0.0, 0.2);
	tween->connect("loop_finished", heard().unbind(1));
	tween->connect("finished", heard());
	// A round lasts 0.2, as long as its longest step. At 0.15 x has arrived, and alpha is 1 - 0.15
	// / 0.2 = 0.25.
	idle(0.15);
	EXPECT_NEAR(x(), 10, 1e-4);
	EXPECT_NEAR(node->get_modulate().a, 0.25, 1e-4);
	// At 0.25 the second round is 0.05 old, so x is 10 + 5. The one thing heard is the end of the
	// first round.
	idle(0.1);
	EXPECT_NEAR(x(), 15, 1e-4);
	EXPECT_EQ(told().size(), 1u);
	// Far past the end. The last round tells only that the tween has finished, not also that a
	// loop has, so again one thing is heard.
	idle(1.0);
	EXPECT_NEAR(x(), 20, 1e-4);
	EXPECT_EQ(told().size(), 1u);
}

TEST_F(TweenTest, WhatMovesATween) {
	struct Case {
		const char *name;
		std::function<void(Tween &)> set;
		// Runs after the tween is set up and changes what is around it: the tree, the node or the
		// engine's clock.
		std::function<void()> around;
		// Where x is after one frame of 0.05. Going 10 in 0.1 gives 5 at normal speed, 10 at
		// double speed and 2.5 at half the time scale.
		double moved;
	};
	const Case cases[] = {
			{"nothing special", [](Tween &) {}, [] {}, 5},
			{"speed", [](Tween &t) { t.set_speed_scale(2); }, [] {}, 10},
			{"time scale", [](Tween &) {}, [] { Engine::get_singleton()->set_time_scale(0.5); }, 2.5},
			{"own time", [](Tween &t) { t.set_ignore_time_scale(); },
					[] { Engine::get_singleton()->set_time_scale(0.5); }, 5},
			{"physics frames", [](Tween &t) { t.set_process_mode(Tween::TWEEN_PROCESS_PHYSICS); }, [] {}, 0},
			{"a paused game", [](Tween &) {}, [this] { tree->set_pause(true); }, 0},
			{"a paused game that lets it go on", [](Tween &t) { t.set_pause_mode(Tween::TWEEN_PAUSE_PROCESS); },
					[this] { tree->set_pause(true); }, 5},
			{"a node that goes on", [](Tween &) {},
					[this] {
						tree->set_pause(true);
						node->set_process_mode(Node::PROCESS_MODE_ALWAYS);
					},
					5},
			{"its own pause", [](Tween &t) { t.pause(); }, [] {}, 0},
			{"a node outside the tree", [](Tween &) {}, [this] { root->remove_child(node); }, 0},
	};
	for (const Case &c : cases) {
		SCOPED_TRACE(c.name);
		node->set_position(Vector2());
		Ref<Tween> tween = node->create_tween();
		tween->tween_property(node, NodePath("position:x"), 10, 0.1);
		c.set(**tween);
		c.around();
		idle(0.05);
		EXPECT_NEAR(x(), c.moved, 1e-4);
		// A step by hand works whatever holds the tween, but for a node that isn't there.
		if (node->is_inside_tree() && tween->is_valid()) {
			// The step by hand adds 5, or 10 at double speed, and stops at 10. It heeds neither
			// pause nor time scale: the case at half time goes from 2.5 to 7.5.
			tween->custom_step(0.05);
			EXPECT_NEAR(x(), std::min(10.0, c.moved + (std::string(c.name) == "speed" ? 10 : 5)), 1e-4);
		} else {
			root->add_child(node);
		}
		// Without this the tween would go on moving the node during the next cases. The lines
		// below undo whatever the case changed around it.
		tween->kill();
		EXPECT_FALSE(tween->is_valid());
		tree->set_pause(false);
		node->set_process_mode(Node::PROCESS_MODE_INHERIT);
		Engine::get_singleton()->set_time_scale(1.0);
	}
	EXPECT_TRUE(told("heard").empty());
}

TEST_F(TweenTest, AKilledTweenNeverFinishes) {
	for (const bool from_inside : {false, true}) {
		Ref<Tween> tween = node->create_tween();
		tween->tween_interval(0.1);
		// In the second round the tween is ended by its own last step, and even then it must not
		// tell that it has finished.
		tween->tween_callback(Callable(tween.ptr(), "kill"));
		tween->connect("finished", heard());
		idle(0.05);
		if (!from_inside) {
			tween->kill();
		}
		idle(1.0);
		idle(1.0);
		EXPECT_TRUE(told().empty());
	}
}

TEST_F(TweenTest, HandlersMayFreeEverythingAndStartAnew) {
	Ref<Tween> tween = node->create_tween();
	tween->tween_property(node, NodePath("position:x"), 10, 0.1);
	// The node goes in the middle of a step: the tweener before has just moved it, and the one
	// after finds its target gone. The tween is bound to the node, so it ends without a finished
	// signal.
	tween->parallel()->tween_callback(Callable(node, "free"));
	tween->parallel()->tween_property(node, NodePath("position:x"), 10, 0.1);
	tween->connect("finished", heard());
	ear->reaction = [this](const std::string &) {
		ear->reaction = nullptr;
		ear->create_tween()->tween_callback(heard());
	};
	idle(0.05);
	idle(0.05);
	idle(0.05);
	EXPECT_FALSE(tween->is_valid());
	EXPECT_TRUE(told().empty());

	Ref<Tween> other = ear->create_tween();
	other->tween_callback(heard());
	idle();
	idle();
	// One is from this tween, the other from the tween that the reaction started while the first
	// was being heard.
	EXPECT_EQ(told().size(), 2u);
}

TEST_F(TweenTest, RefusesWhatItCannotTween) {
	Ref<Tween> tween = node->create_tween();
	EXPECT_TRUE(tween->tween_property(node, NodePath("nothing"), 10, 1).is_null());
	// The property is a vector and 10 is a number, so the types don't fit.
	EXPECT_TRUE(tween->tween_property(node, NodePath("position"), 10, 1).is_null());
	EXPECT_TRUE(tween->tween_property(node, NodePath("position"), Vector2(1, 1), 1).is_valid());
	tween->kill();
	EXPECT_TRUE(tween->tween_interval(1).is_null());
	// One error for each refusal: the unknown property, the wrong type and the step for a killed
	// tween.
	EXPECT_EQ(take_errors(), 3u);
}

TEST_F(TweenTest, AMethodGetsTheLastValueExactly) {
	Ref<Tween> tween = node->create_tween();
	// An elastic curve swings around its goal, and the second frame ends at 0.14, past the 0.1.
	// The last call must still get the final value itself.
	tween->tween_method(Callable(node, "set_rotation"), 0.0, 0.3, 0.1)->set_trans(Tween::TRANS_ELASTIC);
	idle(0.07);
	idle(0.07);
	EXPECT_EQ(node->get_rotation(), 0.3f);
}

TEST_F(TweenTest, CurvesAreTheEnginesOwn) {
	struct Case {
		Tween::TransitionType transition;
		Tween::EaseType ease;
		double at;
		double value;
	};
	// By hand: quad in and out at a quarter is 2 * 0.25 * 0.25 = 0.125, and cubic out at half is 1
	// - 0.125 = 0.875. The last case runs past the duration, where the curve goes on to 2 * 2 = 4.
	for (const Case &c : {Case{Tween::TRANS_LINEAR, Tween::EASE_IN, 0.3, 0.3},
				 Case{Tween::TRANS_SINE, Tween::EASE_OUT, 0.5, std::sqrt(0.5)},
				 Case{Tween::TRANS_QUAD, Tween::EASE_IN_OUT, 0.25, 0.125},
				 Case{Tween::TRANS_QUAD, Tween::EASE_OUT_IN, 0.25, 0.375},
				 Case{Tween::TRANS_CUBIC, Tween::EASE_OUT, 0.5, 0.875},
				 Case{Tween::TRANS_EXPO, Tween::EASE_IN, 0.5, 0.03025},
				 Case{Tween::TRANS_EXPO, Tween::EASE_OUT, 0.5, 0.96971875},
				 Case{Tween::TRANS_CIRC, Tween::EASE_IN, 0.6, 0.2},
				 Case{Tween::TRANS_BOUNCE, Tween::EASE_OUT, 0.5, 0.765625},
				 Case{Tween::TRANS_BACK, Tween::EASE_IN, 0.5, -0.0876975},
				 Case{Tween::TRANS_ELASTIC, Tween::EASE_OUT, 0.25, 0.9116117},
				 Case{Tween::TRANS_QUAD, Tween::EASE_IN, 2.0, 4.0}}) {
		const double value = Tween::interpolate_value(0.0, 1.0, c.at, 1.0, c.transition, c.ease);
		EXPECT_NEAR(value, c.value, 1e-6) << c.transition << " " << c.ease;
	}
	for (int transition = 0; transition <= Tween::TRANS_SPRING; transition++) {
		for (int ease = 0; ease <= Tween::EASE_OUT_IN; ease++) {
			const auto at = [&](double p_time) {
				// Starts at 2 and changes by 3 within half a second, so every curve has to end
				// near 5.
				return (double)Tween::interpolate_value(
						2.0, 3.0, p_time, 0.5, Tween::TransitionType(transition), Tween::EaseType(ease));
			};
			// The exponential curve leaves out a thousandth at its steep end.
			EXPECT_NEAR(at(0.0), 2.0, 2e-3) << transition << " " << ease;
			// A thousandth of the change of 3 is 0.003, which the tolerance of 0.004 just lets
			// through.
			EXPECT_NEAR(at(0.5), 5.0, 4e-3) << transition << " " << ease;
		}
	}
}
