// Play Sprite Animation, Flip Sprite and Stop Sprite Animation: the right picture from the right side at any frame rate,
// also when somebody else holds, replaces or frees the sprite.
#include "clip_stage.h"
#include "inspected.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/texture2d.hpp>

#include <sstream>

using namespace stage;

// Gives the hero a sprite whose pictures are empty, so that the tests can reckon with time alone:
// idle and run go round in 0.4 seconds, and blow is over after 0.5. Machines play on it through
// the actions, while the tests also play, pause or free it directly, as a stranger would. A test
// that needs more animations draws them into the same frames.
class SpritesTest : public ClipStage {
protected:
	static constexpr const char *PLAY = "SCPlaySpriteAnimationAction", *FLIP = "SCFlipSpriteAction",
								*HALT = "SCStopSpriteAnimationAction";
	AnimatedSprite2D *sprite = nullptr;
	Ref<SpriteFrames> frames;

	void SetUp() override {
		ClipStage::SetUp();
		frames.instantiate();
		draw("idle", 4, true);
		draw("run", 4, true);
		draw("blow", 5, false);
		sprite = give_sprite<AnimatedSprite2D>(hero);
	}
	/// Ten pictures a second.
	void draw(const char *p_name, int p_pictures, bool p_loops) {
		frames->add_animation(p_name);
		frames->set_animation_speed(p_name, 10);
		frames->set_animation_loop(p_name, p_loops);
		for (int i = 0; i < p_pictures; i++) {
			// No texture is needed, for the frame numbers and the timing don't depend on one. Five
			// pictures at ten a second last 0.5 seconds, which is the figure that the waits below
			// are measured against.
			frames->add_frame(p_name, Ref<Texture2D>());
		}
	}
	template <typename T>
	T *give_sprite(Node *p_node) {
		T *given = add<T>("Sprite", p_node);
		// Every sprite holds the same frames resource, so an animation that a test draws later is
		// there for sprites that were given out before.
		given->set_sprite_frames(frames);
		return given;
	}

	static Ref<Resource> play_sprite(const char *p_name, const Settings &p_more = {}) {
		const Ref<Resource> action = make(PLAY, {{"animation_name", p_name}});
		// The extra settings are set after the name and in the order given, so an entry for
		// animation_name among them would win.
		for (const auto &[name, value] : p_more) {
			action->set(name, value);
		}
		return action;
	}
	// Turned into a std::string, so that a failed comparison prints readable text.
	std::string shown() const { return String(sprite->get_animation()).utf8().get_data(); }
};

TEST_F(SpritesTest, TheirLinesAndSettings) {
	const Variant on_hero = NodePath("../Hero");
	expect_summaries({
			{PLAY, {}, "Play "},
			{PLAY, {{"animation_name", "idle"}, {"when_moving", "run"}, {"sprite_path", on_hero}},
					"Play idle, run when moving on Hero"},
			{PLAY, {{"animation_name", "idle"}, {"animation_variable", "move"}}, "Play move"},
			{FLIP, {}, "Face the way it moves"},
			{FLIP, {{"how", 1}, {"direction_variable", "aim"}, {"sprite_path", on_hero}}, "Face aim: Hero"},
			{FLIP, {{"how", 2}}, "Turn the sprite around"},
			{FLIP, {{"how", 2}, {"sprite_path", on_hero}}, "Turn Hero around"},
			{FLIP, {{"how", 4}}, "Swap which way it faces"},
			{HALT, {{"mode", 3}, {"sprite_path", on_hero}}, "Pause or resume the sprite on Hero"},
			{HALT, {{"mode", 4}, {"frame", 3}}, "Show frame 3"},
			{HALT, {{"mode", 4}, {"animation_name", "door"}}, "Show frame 0 of door"},
	});
	// What is listed depends on the settings themselves. With when_moving filled in, the action
	// follows the movement, and wait_for_the_end and finished_event are not offered. Flip Sprite
	// offers body_path or direction_variable according to how, and neither of them when it just
	// swaps.
	expect_shown({
			{PLAY, {{"when_moving", "run"}},
					"sprite_path animation_name animation_variable when_moving speed backwards from_the_start"},
			{FLIP, {}, "sprite_path how body_path up_and_down drawn_facing_right least_speed"},
			{FLIP, {{"how", 1}}, "sprite_path how direction_variable up_and_down drawn_facing_right least_speed"},
			{FLIP, {{"how", 4}}, "sprite_path how up_and_down"},
			{HALT, {}, "sprite_path mode"},
	});
}

TEST_F(SpritesTest, SayWhatTheyMiss) {
	const Variant hero_path = NodePath("../../Hero"), sprite_path = NodePath("../../Hero/Sprite");
	const Variant nowhere = NodePath("../Nobody");
	expect_complaints({
			{PLAY, {}, "Play Sprite Animation on Machine: there is no AnimatedSprite2D or AnimatedSprite3D here"},
			{PLAY, {{"sprite_path", hero_path}}, "Play Sprite Animation on Machine: Hero is not an AnimatedSprite2D"},
			{PLAY, {{"sprite_path", sprite_path}, {"animation_name", "fly"}},
					"Play Sprite Animation on Machine: Sprite has no animation called fly. Pick one from the list "
					"beside Animation Name."},
			{PLAY,
					{{"sprite_path", sprite_path}, {"animation_name", "idle"}, {"speed", 0},
							{"wait_for_the_end", false}},
					"Play Sprite Animation on Machine has Speed set to 0."},
			{FLIP, {{"how", 2}}, "Flip Sprite on Machine: there is no sprite at Self"},
			{FLIP, {{"how", 2}, {"sprite_path", nowhere}}, "Flip Sprite on Machine: Sprite points at Nobody"},
			{FLIP, {{"how", 2}, {"sprite_path", hero_path}}, "Flip Sprite on Machine: Hero is a CharacterBody2D"},
			{FLIP, {{"run_mode", 0}, {"sprite_path", sprite_path}, {"body_path", nowhere}},
					"Flip Sprite on Machine: Body points at Nobody"},
			{HALT, {}, "Stop Sprite Animation on Machine: there is no AnimatedSprite2D"},
			{HALT, {{"sprite_path", hero_path}}, "Stop Sprite Animation on Machine: Hero is not an AnimatedSprite2D"},
			{HALT, {{"sprite_path", sprite_path}, {"mode", 4}, {"animation_name", "fly"}},
					"Stop Sprite Animation on Machine: Sprite has no animation called fly."},
			{HALT, {{"sprite_path", sprite_path}, {"mode", 4}, {"animation_name", "run"}, {"frame", 4}},
					"Stop Sprite Animation on Machine: run has 4 frames, counted from 0, so frame 4 is not one of "
					"them. The last is 3."},
	});
	warnings.clear();
	// These go on, and say it once all the same.
	play(Array::make(make(FLIP, {{"sprite_path", nowhere}}), play_sprite("idle", {{"when_moving", "fly"}})), {}, hero);
	// Fly is the animation for moving, so the hero has to move before anybody misses it. The 0.1
	// seconds are several frames, and two warnings in all mean one from each action, not one a
	// frame.
	hero->set_velocity(Vector2(100, 0));
	run(0.1);
	EXPECT_EQ(warnings.size(), 2u);
}

// ---- Waiting for the end ----

TEST_F(SpritesTest, ABlowEndsItsStateWithIt) {
	const Ref<Resource> blow = play_sprite("blow", {{"finished_event", "struck"}});
	for (const double rate : {20.0, 60.0, 240.0}) {
		play_until_done(Array::make(blow), {}, hero);
		// Two frames of leeway and a little for rounding: 0.105 seconds at 20 frames a second, but
		// less than 0.009 at 240, so a wait that drifts with the frame rate fails.
		EXPECT_NEAR(time_until("Done", rate), 0.5, 2.1 / rate) << rate;
		EXPECT_EQ(heard(), Words{"struck"});

		play_until_done(Array::make(blow), {}, hero);
		run_at(rate, 0.2);
		// The blow is 0.2 seconds old when it is paused. The 0.2 seconds on hold must not count,
		// so after it resumes 0.3 of its 0.5 seconds are still to come.
		do_once(HALT, {{"mode", 1}});
		run_at(rate, 0.2);
		EXPECT_EQ(state_now(), "Trying") << "held at " << rate;
		do_once(HALT, {{"mode", 2}});
		EXPECT_NEAR(time_until("Done", rate), 0.3, 2.1 / rate) << rate;
	}
	// An empty name stands for stopping the sprite. In both cases the blow can't reach its end any
	// more, and the state must go on within two frames instead of waiting for a signal that won't
	// come.
	for (const char *meanwhile : {"run", ""}) {
		play_until_done(Array::make(blow), {}, hero);
		run(0.1);
		*meanwhile ? sprite->play(meanwhile) : sprite->stop();
		EXPECT_LE(time_until("Done"), 2.1 / 60) << meanwhile;
	}
	play_until_done(Array::make(play_sprite("run")), {}, hero);
	EXPECT_LE(time_until("Done"), 1.1 / 60) << "What goes round has no end.";
	play_until_done(Array::make(blow), {}, hero);
	run(0.1);
	// The sprite goes while the state still waits for it. The fixture's pointer dangles from here
	// on, so this case has to stand last.
	memdelete(sprite);
	EXPECT_LE(time_until("Done"), 1.1 / 60);
}

// The legs of a figure stand and run, while another machine has it strike: on drawn figures and on those with clips.
TEST_F(SpritesTest, LegsLeaveABlowAlone) {
	give_player(hero);
	for (const char *name : {"idle", "run"}) {
		// The clips are as many as the drawn animations and the blow takes 0.5 seconds here too,
		// so one set of timings serves both kinds of figure.
		clip(name, 1, Animation::LOOP_LINEAR);
	}
	clip("blow", 0.5);
	for (const bool drawn : {true, false}) {
		// The two actions do the same but have different names for this setting.
		const char *const waits = drawn ? "wait_for_the_end" : "wait_for_end";
		const auto plays = [&](const char *p_name, const Settings &p_more = {}) {
			const Ref<Resource> action = make(drawn ? PLAY : "SCPlayAnimationAction", {{"animation_name", p_name}});
			for (const auto &[name, value] : p_more) {
				action->set(name, value);
			}
			return action;
		};
		// The event has the name of the other state, so sending "run" leads from idle to run, and
		// "idle" leads back.
		const auto legs = [&](const char *p_name, const char *p_other) {
			return state(p_name, Array::make(plays(p_name)), Array::make(transition(p_other, p_other)));
		};
		// The drawn kind has a setting of its own for the variable. The one for clips takes its
		// animation_name from it by way of from_variables. Neither waits for an end, as both are
		// to go on following.
		const Settings by_variable = drawn
				? Settings{{"animation_variable", "move"}, {waits, false}}
				: Settings{{"from_variables", read_from("animation_name", "move")}, {waits, false}};
		const struct {
			const char *what;
			Array states;
			/// What they show again after a blow, in which the hero has set off.
			const char *after;
		} cases[] = {
				{"follow his movement",
						Array::make(state("Legs", Array::make(plays("idle", {{"when_moving", "run"}})))), "run"},
				{"follow a variable", Array::make(state("Legs", Array::make(plays("idle", by_variable)))), "idle"},
				{"have a state each", Array::make(legs("idle", "run"), legs("run", "idle")), "run"},
		};
		for (const auto &each : cases) {
			SCOPED_TRACE(std::string(each.what) + (drawn ? ", drawn" : ", with clips"));
			const auto on_figure = [&] {
				return drawn ? shown() : std::string(String(player->get_assigned_animation()).utf8().get_data());
			};
			// Moves the hero and sends the event as well, so one routine serves all three designs:
			// the first heeds the velocity and the last the event. The variable stays at idle,
			// which is why that design shows idle afterwards.
			const auto set_off = [&](Node *p_legs) {
				hero->set_velocity(Vector2(100, 0));
				p_legs->call("send_event", "run");
			};
			const auto stand = [&] {
				hero->set_velocity(Vector2());
				play_states(each.states, {{"move", "idle"}}, hero);
				run(0.1);
				EXPECT_EQ(on_figure(), "idle");
				// The next play puts another machine in this member, so the caller keeps this one
				// to send it events and to free it.
				return machine;
			};
			Node *walker = stand();
			play_until_done(Array::make(plays("blow")), {}, hero);
			run(0.2);
			set_off(walker);
			run(0.2);
			EXPECT_EQ(on_figure(), "blow");
			// The blow has run for 0.2 and 0.2 seconds when this is asked, so 0.1 of its 0.5
			// seconds are left. The legs changed their mind halfway and must not have cut it
			// short.
			EXPECT_NEAR(time_until("Done"), 0.1, 2.1 / 60);
			run(0.1);
			EXPECT_EQ(on_figure(), each.after);
			memdelete(machine);
			memdelete(walker);

			walker = stand();
			// Without the wait its state is over at once, so the blow has to be protected by
			// something other than a running state. At 0.4 seconds it still shows, and at 0.6 the
			// legs have the figure again.
			play_until_done(Array::make(plays("blow", {{waits, false}})), {}, hero);
			run(0.2);
			set_off(walker);
			run(0.2);
			EXPECT_EQ(on_figure(), "blow") << "Its state is over, but not the blow.";
			run(0.2);
			EXPECT_EQ(on_figure(), each.after);
			memdelete(machine);
			memdelete(walker);

			walker = stand();
			// Two seconds are four times the length of the blow. Its last picture stays because
			// the state that played it has not been left, so being finished is not enough to give
			// the figure back.
			play(Array::make(plays("blow")), {}, hero);
			run(2);
			EXPECT_EQ(on_figure(), "blow") << "The state of the dead lasts.";
			memdelete(machine);
			memdelete(walker);
		}
	}
}

TEST_F(SpritesTest, ADesignGoesWithItsLastMachine) {
	for (const char *animation : {"blow", "run"}) {
		Ref<Resource> action = play_sprite(animation);
		// Just the number is kept, since a Ref held by the test would keep the action alive and
		// hide a leak.
		const uint64_t id = action->get_instance_id();
		play(Array::make(action), {}, hero);
		action.unref();
		run(0.1);
		memdelete(machine);
		// The machine was freed by hand, so the member must not go on pointing at it.
		machine = nullptr;
		// Both are broken off after 0.1 seconds, the blow while it is waited for and the run in
		// its round. If anything still held a reference, such as a connection or a list of who
		// plays what, the action would be found here.
		EXPECT_FALSE(ObjectDB::get_instance(id)) << animation;
	}
}

TEST_F(SpritesTest, LegsWithAStateEachHaveTheSpriteAgain) {
	const auto legs = [](const char *p_name, const char *p_other) {
		return state(p_name, Array::make(play_sprite(p_name)), Array::make(transition(p_other, p_other)));
	};
	play_states(Array::make(legs("idle", "run"), legs("run", "idle")), {}, hero);
	Node *const walker = machine;
	// The event comes in the middle of the blow. "run" and "idle" make the legs enter their other
	// state, while the empty one leaves them where they are, so then the sprite must come back
	// without any state being entered.
	for (const char *meanwhile : {"run", "", "idle"}) {
		play_until_done(Array::make(play_sprite("blow")), {}, hero);
		run(0.1);
		walker->call("send_event", meanwhile);
		run(0.3);
		EXPECT_EQ(shown(), "blow") << meanwhile;
		run(0.2);
		// Each state has the name of its animation, so the current state tells what the sprite
		// should show 0.6 seconds after the blow began.
		EXPECT_EQ(shown(), std::string(String(walker->get("current_state").stringify()).utf8().get_data()));
		EXPECT_TRUE(sprite->is_playing());
	}
	play(Array::make(play_sprite("blow")), {}, hero);
	run(2);
	EXPECT_EQ(shown(), "blow") << "The state of the dead lasts.";

	// A blow that is broken off gives way at once to what its own machine plays next.
	play_states(Array::make(state("Hit", Array::make(play_sprite("blow")), Array::make(transition("off", "Off"))),
						state("Off", Array::make(play_sprite("run")))),
			{}, hero);
	run(0.1);
	// The blow is 0.1 seconds old, and 0.05 seconds later run must show. Protection holds against
	// other machines, but not against the one that struck.
	machine->call("send_event", "off");
	run(0.05);
	EXPECT_EQ(shown(), "run");
}

TEST_F(SpritesTest, ABlowThatLoopsIsNamed) {
	const struct {
		const char *animation;
		Settings settings;
		const char *warning;
	} cases[] = {
			{"run", {}, "run loops, so it never ends, and its state went on before it could be seen."},
			{"run", {{"finished_event", "struck"}}, "run loops, so it never ends, and struck is never sent."},
			{"run", {{"wait_for_the_end", false}}, nullptr},
			{"run", {{"when_moving", "idle"}}, nullptr},
			{"blow", {{"finished_event", "struck"}}, nullptr},
	};
	for (const auto &[animation, settings, warning] : cases) {
		warnings.clear();
		play_until_done(Array::make(play_sprite(animation, settings)), {}, hero);
		run(0.1);
		// Stops the test on a wrong count, because the next line looks into the first warning.
		// With no warning expected its condition is true before that, and the failure text isn't
		// evaluated either.
		ASSERT_EQ(warnings.size(), warning ? 1u : 0u) << testing::PrintToString(warnings);
		EXPECT_TRUE(!warning || warnings[0].find(warning) != std::string::npos) << warnings[0];
	}
	// A state that goes on until something happens may show what loops, however soon that is.
	warnings.clear();
	play_states(Array::make(state("Idle", Array::make(play_sprite("idle")), Array::make(transition("go", "Run"))),
						state("Run", Array::make(play_sprite("run")))),
			{}, hero);
	// Sent before a single frame has passed, so idle was never seen. There is still no warning, as
	// this state is left by an event and not by an end that came too soon.
	machine->call("send_event", "go");
	EXPECT_TRUE(warnings.empty());
}

TEST_F(SpritesTest, TheEndIsToldOnlyWhileItsStateRuns) {
	const Array blow = Array::make(play_sprite("blow", {{"wait_for_the_end", false}, {"finished_event", "struck"}}));
	const auto states = [&] {
		return Array::make(state("Striking", blow, Array::make(transition("hurt", "Hurt"))), state("Hurt", Array()));
	};
	play_states(states(), {}, hero);
	run(0.6);
	// The test itself starts the blow again while Striking still runs. Its second end is not the
	// action's, so struck is heard once and not twice.
	sprite->play("blow");
	run(0.6);
	EXPECT_EQ(heard(), Words{"struck"});

	play_states(states(), {}, hero);
	run(0.1);
	// At 0.1 seconds the blow is far from over. It may play on, but its end at 0.5 seconds falls
	// into another state, which must not hear struck.
	machine->call("send_event", "hurt");
	run(0.6);
	EXPECT_EQ(heard(), Words{"hurt"});

	// A variable may still name what plays when moving, so the action works on.
	for (const bool waits : {false, true}) {
		play(Array::make(play_sprite("blow",
					 {{"wait_for_the_end", waits}, {"finished_event", "struck"},
							 {"from_variables", read_from("when_moving", "gait")}})),
				{{"gait", StringName()}}, hero);
		run(1);
		EXPECT_EQ(heard(), Words{"struck"}) << waits;
	}

	// The first picture itself leads out of the state.
	sprite->play("run");
	run(0.15);
	// The event is sent from inside the call that begins the blow, so the machine leaves Striking
	// while it is still entering it. The action must notice on its return and not wait for an end
	// it would then report. One shot, or any later change would send the event again.
	sprite->connect(
			"animation_changed", doing([this] { machine->call("send_event", "hurt"); }), Object::CONNECT_ONE_SHOT);
	play_states(states(), {}, hero);
	run(0.6);
	EXPECT_EQ(state_now(), "Hurt");
	EXPECT_EQ(heard(), Words{"hurt"});
}

TEST_F(SpritesTest, BackwardsBeginsWithTheLastPicture) {
	play(Array::make(play_sprite("blow", {{"backwards", true}, {"speed", 2}})), {}, hero);
	EXPECT_EQ(sprite->get_frame(), 4);
	EXPECT_FLOAT_EQ(sprite->get_playing_speed(), -2);
	// Speed 2 makes twenty pictures a second, so 0.1 seconds are two pictures: from 4 back to 2.
	// The next action plays forwards, and from_the_start set to false leaves it at 2.
	run(0.1);
	EXPECT_EQ(sprite->get_frame(), 2);
	play(Array::make(play_sprite("blow", {{"from_the_start", false}})), {}, hero);
	EXPECT_EQ(sprite->get_frame(), 2) << "It goes on from there.";
}

// ---- Following ----

TEST_F(SpritesTest, ACharacterWithoutAVelocityRunsOnceAndStandsOnce) {
	for (const bool in_physics : {false, true}) {
		for (const double rate : {20.0, 60.0, 144.0, 240.0}) {
			Node2D *body = add<Node2D>("Body");
			// Replaces the fixture's sprite, because shown() reads that member. It is freed with
			// the body at the end of each round and set anew in the next.
			sprite = give_sprite<AnimatedSprite2D>(body);
			play(Array::make(play_sprite("idle", {{"when_moving", "run"}})), {}, body);
			run_at(rate, 0.2);
			// Connected after 0.2 seconds, so that the first idle isn't counted and the list holds
			// just the changes that moving and standing bring about.
			Words changes;
			sprite->connect("animation_changed", doing([&] { changes.push_back(shown()); }));
			// Shifts the body without giving it a velocity, so movement has to be read from its
			// places. Moved in physics and drawn at 240 frames a second, it stands still in three
			// frames out of four, and none of these may count as a stop.
			const Callable move = doing([=] { body->translate(Vector2(100, 0) / (in_physics ? 60 : rate)); });
			const char *frame = in_physics ? "physics_frame" : "process_frame";
			tree->connect(frame, move);
			run_at(rate, 1);
			tree->disconnect(frame, move);
			run_at(rate, 1);
			EXPECT_EQ(changes, (Words{"run", "idle"})) << rate << in_physics;
			memdelete(body);
		}
	}
}

TEST_F(SpritesTest, FallingIsNotRunningAndAHeldOneIsLeftAlone) {
	CharacterBody3D *faller = add<CharacterBody3D>("Faller");
	AnimatedSprite3D *deep = give_sprite<AnimatedSprite3D>(faller);
	play(Array::make(play_sprite("idle", {{"when_moving", "run"}})), {}, faller);
	faller->set_velocity(Vector3(0, -20, 0));
	run(0.15);
	// Only the height changes, at 20 a second, and idle stays: falling doesn't count as moving.
	EXPECT_EQ(String(deep->get_animation()), "idle");
	// Paused by somebody else, it keeps its animation even though the body now moves sideways. As
	// soon as it plays again, run is caught up on within 0.05 seconds.
	deep->pause();
	faller->set_velocity(Vector3(1, 0, 0));
	run(0.1);
	EXPECT_EQ(String(deep->get_animation()), "idle");
	deep->play();
	run(0.05);
	EXPECT_EQ(String(deep->get_animation()), "run");
}

TEST_F(SpritesTest, AnAnimationFollowsItsVariable) {
	draw("attack up", 5, false);
	play(Array::make(play_sprite("", {{"animation_variable", "move"}, {"wait_for_the_end", false}})),
			{{"move", "attack up"}}, hero);
	// The variable is read again and again during this time. Picture 2 after 0.25 seconds shows
	// that finding the same name again doesn't restart the animation.
	run(0.25);
	EXPECT_EQ(sprite->get_frame(), 2) << "It isn't begun anew.";
	run(0.5);
	EXPECT_FALSE(sprite->is_playing()) << "It ended, and the variable names nothing new.";
	// An unknown name for several frames gives one warning, and the action still follows when a
	// known one comes.
	set_value("move", "fly");
	run(0.1);
	EXPECT_EQ(warnings.size(), 1u);
	set_value("move", "run");
	run(0.05);
	EXPECT_EQ(shown(), "run");
}

// ---- Sides ----

TEST_F(SpritesTest, TheNearestSideIsPickedAndMirrored) {
	const Ref<Script> facings = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/facings.gd");
	const struct {
		const char *drawn;
		Vector2 facing;
		const char *side;
		bool mirrored;
	} cases[] = {
			{"right down up", Vector2(1, 0), "right", false},
			{"right down up", Vector2(-1, 0), "right", true},
			{"right down up", Vector2(0.1f, 1), "down", false},
			{"right down up", Vector2(1, 1), "right", false},
			{"right down up", Vector2(-1, 1), "right", true},
			{"right left", Vector2(-1, 0.2f), "left", false},
			{"up-left down-left", Vector2(1, 1), "down-left", true},
			{"right down-right down down-left left up-left up up-right", Vector2(-1, -1), "up-left", false},
			{"right down-right down down-left left up-left up up-right", Vector2(-0.1f, -1), "up", false},
			{"down", Vector2(0, -1), "down", false},
	};
	for (const auto &test : cases) {
		const Ref<SpriteFrames> sides = make("SpriteFrames");
		std::istringstream words(test.drawn);
		for (std::string word; words >> word;) {
			// The animations stay without pictures, as the names alone decide. The script answers
			// with two things: the name it picked and whether to mirror it.
			sides->add_animation(("walk " + word).c_str());
		}
		const Array picked = facings->call("pick", sides, "walk", test.facing);
		expect_same(picked[0], StringName(String("walk ") + test.side), test.drawn);
		expect_same(picked[1], test.mirrored, test.drawn);
	}
}

TEST_F(SpritesTest, AWalkIsSeenFromAnotherSideAsSoonAsItTurns) {
	draw("walk right", 8, true);
	draw("walk up", 8, true);
	play(Array::make(play_sprite("idle", {{"when_moving", "walk"}, {"speed", 0.5}})), {}, hero);
	hero->set_velocity(Vector2(100, 0));
	run(0.5);
	EXPECT_EQ(shown(), "walk right");
	const struct {
		double rotation;
		const char *side;
		bool mirrored;
	} turns[] = {{-1.5, "walk up", false}, {3, "walk right", true}, {0.01, "walk right", false}};
	for (const auto &turn : turns) {
		const double before = sprite->get_frame() + sprite->get_frame_progress();
		hero->set_rotation(turn.rotation);
		run(0.1);
		EXPECT_EQ(shown(), turn.side);
		EXPECT_EQ(sprite->is_flipped_h(), turn.mirrored) << turn.rotation;
		// At half speed it makes five pictures a second, so 0.1 seconds add 0.5. Another side must
		// go on from the same step. Beginning near 2.5, the sum stays below 8 through all three
		// turns and can't wrap round.
		EXPECT_NEAR(sprite->get_frame() + sprite->get_frame_progress(), before + 0.5, 0.1) << turn.side;
	}
	EXPECT_FLOAT_EQ(sprite->get_playing_speed(), 0.5);
}

TEST_F(SpritesTest, ASpriteCanSeeToItsSidesItself) {
	AnimatedSprite2D *own = Object::cast_to<AnimatedSprite2D>(scripted(R"(extends AnimatedSprite2D
var base = &""
var asked = []
func play_facing(wanted, speed, backwards, from_start):
	asked.append([wanted, speed, backwards, from_start])
	base = wanted
	play(wanted + " left")
)"));
	draw("walk left", 4, true);
	own->set_sprite_frames(frames);
	root->add_child(own);
	play(Array::make(play_sprite("walk", {{"animation_variable", ""}, {"when_moving", "walk"}, {"speed", 2}})), {},
			own);
	run(0.1);
	// One entry after several frames: the sprite shows "walk left", which is not the name it was
	// asked for, and still isn't asked again each frame. It is also told that it need not begin
	// from the start.
	EXPECT_EQ(own->get("asked"), Variant(Array::make(Array::make(StringName("walk"), 2.0, false, false))));
}

// ---- Flip Sprite ----

TEST_F(SpritesTest, APictureLooksWhereItsBodyGoes) {
	const struct {
		Settings settings;
		/// One after the other, with the flips that they give.
		std::vector<std::pair<Vector2, bool>> ways;
	} cases[] = {
			{{}, {{{-50, 0}, true}, {{0, 0}, true}, {{50, 9}, false}, {{0, -50}, false}}},
			{{{"drawn_facing_right", false}}, {{{50, 0}, true}, {{0, 0}, true}, {{-50, 0}, false}, {{0, 0}, false}}},
			{{{"up_and_down", true}}, {{{0, 50}, true}, {{0, 0}, true}, {{50, -50}, false}}},
			{{{"least_speed", 60}}, {{{-50, 0}, false}, {{-70, 0}, true}, {{50, 0}, true}}},
	};
	for (const auto &test : cases) {
		sprite->set_flip_h(false);
		play(Array::make(make(FLIP, test.settings)), {}, hero);
		for (const auto &[way, flipped] : test.ways) {
			hero->set_velocity(way);
			run(0.05);
			// The case for up and down flips vertically and is read from the other property. An
			// empty list is asked about first, since it has no first setting to look at.
			const bool is_turned = test.settings.empty() || test.settings[0].first != std::string("up_and_down")
					? sprite->is_flipped_h()
					: sprite->is_flipped_v();
			EXPECT_EQ(is_turned, flipped) << way.x << " " << way.y;
		}
		// Its machine would otherwise go on flipping the same sprite in the next case.
		memdelete(machine);
	}
}

TEST_F(SpritesTest, APictureIsTurnedOnceOrToADirection) {
	Sprite2D *sign = add<Sprite2D>("Sign");
	// All five act on the same sign, so each begins with what the one before left. 2 twice stays
	// flipped, whereas 4 swaps it each time, and 3 ends unflipped from the flipped state.
	for (const auto &[how, flipped] : {std::pair(2, true), {2, true}, {4, false}, {4, true}, {3, false}}) {
		play_until_done(Array::make(make(FLIP, {{"how", how}})), {}, sign);
		run(0.05);
		EXPECT_EQ(sign->is_flipped_h(), flipped) << how;
		EXPECT_EQ(state_now(), "Done") << how;
	}
	play(Array::make(make(FLIP, {{"how", 1}, {"direction_variable", "aim"}})), {{"aim", Vector2(-1, 0)}}, sign);
	// No frame has run since the action began, so the first look is taken on entering the state.
	// The later change of the variable is picked up while it runs.
	EXPECT_TRUE(sign->is_flipped_h());
	set_value("aim", Vector2(2, 0));
	run(0.05);
	EXPECT_FALSE(sign->is_flipped_h());
}

// ---- Stop Sprite Animation ----

TEST_F(SpritesTest, PausesLeaveTheSpeedAsItWas) {
	sprite->set_speed_scale(2);
	sprite->play("run", 1.5);
	run(0.12);
	for (int i = 0; i < 20; i++) {
		do_once(HALT, {{"mode", 3}});
		// The first call pauses and the second resumes, so it plays after every odd i and also
		// after the last, which is 19.
		EXPECT_EQ(sprite->is_playing(), i % 2 == 1);
	}
	// The scale of 2 times the 1.5 it was played with. Ten pauses and resumes must not multiply
	// either of them again.
	EXPECT_FLOAT_EQ(sprite->get_playing_speed(), 3);
	do_once(HALT, {});
	EXPECT_EQ(sprite->get_frame(), 0);
	EXPECT_FALSE(sprite->is_playing());
	// Without frames there is nothing to resume, which must end in one warning.
	sprite->set_sprite_frames(Ref<SpriteFrames>());
	do_once(HALT, {{"mode", 2}});
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(SpritesTest, AFrameIsHeld) {
	draw("door left", 3, false);
	draw("door down", 3, false);
	sprite->play("run");
	// No animation is called plain door, there are just two sides of it, and door down is the one
	// picked.
	do_once(HALT, {{"mode", 4}, {"animation_name", "door"}, {"frame", 2}});
	run(0.3);
	EXPECT_EQ(shown(), "door down");
	EXPECT_EQ(sprite->get_frame(), 2);
	// Naming no animation keeps the one that shows. This one proves that the sprite is held: if it
	// played, it would be at picture 2 after 0.3 seconds.
	do_once(HALT, {{"mode", 4}, {"frame", 1}});
	run(0.3);
	EXPECT_EQ(shown(), "door down");
	EXPECT_EQ(sprite->get_frame(), 1);
}

TEST_F(SpritesTest, OneThatIsHeldAsItBeginsIsNotOver) {
	play_until_done(Array::make(play_sprite("blow")), {}, hero);
	// Paused before a frame has passed, the blow stands at the very beginning, just where a
	// stopped one would. The state must tell these apart and wait, and after resuming the whole
	// 0.5 seconds are still to come.
	do_once(HALT, {{"mode", 1}});
	run(0.1);
	EXPECT_EQ(state_now(), "Trying");
	do_once(HALT, {{"mode", 2}});
	EXPECT_NEAR(time_until("Done"), 0.5, 2.1 / 60);

	hero->set_velocity(Vector2(100, 0));
	play(Array::make(play_sprite("idle", {{"when_moving", "run"}})), {}, hero);
	// The hero moves all the while, so run is wanted. A frame put there on purpose must not be
	// overwritten by it, but after a plain stop the sprite is free again.
	do_once(HALT, {{"mode", 4}, {"animation_name", "blow"}, {"frame", 0}});
	run(0.3);
	EXPECT_EQ(shown(), "blow") << "a frame that is shown stays";
	do_once(HALT, {});
	run(0.1);
	EXPECT_EQ(shown(), "run") << "a stopped one doesn't";
}

TEST_F(SpritesTest, AWalkIsAWalkFromEverySide) {
	draw("walk right", 4, true);
	draw("walk up", 4, true);
	play(Array::make(make("SCAnimationEventAction",
				 {{"animation_name", "walk"}, {"at", 2}, {"measured_in", 1}, {"event_name", "step"}})),
			{}, hero);
	sprite->play("walk right");
	// At ten pictures a second, picture 2 is reached after 0.2 seconds. The event is set for walk,
	// and walk right counts as that.
	run(0.22);
	EXPECT_EQ(heard(), Words{"step"});
	// It turns within the frame, which is the same step.
	sprite->set_animation("walk up");
	// Put back to the middle of picture 2, on which the step was already heard. The next 0.1
	// seconds lead to 3.5, and the 0.4 after that are one full round of four pictures, which
	// passes picture 2 once.
	sprite->set_frame_and_progress(2, 0.5);
	run(0.1);
	EXPECT_EQ(heard(), Words{});
	run(0.4);
	EXPECT_EQ(heard(), Words{"step"});
	play(Array::make(make("SCCheckAction",
				 {{"condition", make("SCPlayingCondition", {{"test", 3}, {"animation_name", "walk"}})},
						 {"true_event", "yes"}})),
			{}, hero);
	EXPECT_EQ(heard(), Words{"yes"});
}

// ---- Whoever hears of a picture may do anything ----

TEST_F(SpritesTest, APictureThatChangesMayFreeEverything) {
	draw("walk left", 4, true);
	const struct {
		const char *kind;
		Settings settings;
	} cases[] = {{PLAY, {{"animation_name", "blow"}}}, {PLAY, {{"animation_name", "blow"}, {"from_the_start", false}}},
			{PLAY, {{"animation_name", "blow"}, {"wait_for_the_end", false}, {"finished_event", "struck"}}},
			{PLAY, {{"animation_name", "walk"}, {"when_moving", "run"}}},
			{HALT, {{"mode", 4}, {"animation_name", "blow"}, {"frame", 2}}}, {HALT, {}}};
	for (const auto &test : cases) {
		for (const char *signal : {"frame_changed", "animation_changed"}) {
			for (const bool frees_all : {false, true}) {
				Node2D *body = add<Node2D>("Body");
				AnimatedSprite2D *own = give_sprite<AnimatedSprite2D>(body);
				own->play("run");
				// Near the end of run, so that beginning from the start, stopping or showing
				// another frame really changes the picture and sets off the signal.
				own->set_frame_and_progress(3, 0.5);
				Node *freed = frees_all ? (Node *)body : own;
				// Taken beforehand, since the pointer can't be asked once the node is gone.
				const uint64_t id = freed->get_instance_id();
				// The node goes at the end of the frame in which the action touches the sprite, so
				// the action may find it on its way out and must cope later with its being gone.
				own->connect(signal, doing([freed] { freed->queue_free(); }), Object::CONNECT_ONE_SHOT);
				play_until_done(Array::make(make(test.kind, test.settings)), {}, body);
				run(0.7);
				// Only when the sprite alone goes is there still a machine to ask, and it has to
				// reach Done instead of waiting for a sprite that is no more.
				if (!frees_all) {
					EXPECT_EQ(state_now(), "Done") << test.kind;
				}
				// The signal may not have come, as stopping doesn't change the animation, and then
				// the body is still there and must be freed here.
				if (!frees_all || ObjectDB::get_instance(id)) {
					memdelete(body);
				}
			}
		}
	}
}
