// Clips that play for as long as they should, and know whether they are held or over.
#include "stage.h"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace stage;

namespace {

// Each clip that clip() makes goes straight into the one library that the player holds, so a test
// can play it at once by name. The two signals are wired up before a test plays anything, and
// told("heard") counts starts and ends together. Time passes in run(), time_left() or
// engine::iterate(); place() then tells where the clip stands.
class Clips : public Stage {
protected:
	AnimationPlayer *player = nullptr;
	Ref<AnimationLibrary> library;

	void SetUp() override {
		Stage::SetUp();
		player = add<AnimationPlayer>("Player");
		library.instantiate();
		// A library without a name lets the clips be played as "hit", with no prefix and slash.
		player->add_animation_library("", library);
		listen("animation_finished");
		listen("animation_started");
	}
	void listen(const char *p_signal) {
		// Both signals carry the clip's name; unbind(1) drops it, since tell_heard takes no
		// argument.
		player->connect(p_signal, callable_mp(add<Probe>(p_signal), &Probe::tell_heard).unbind(1));
	}
	Ref<Animation> clip(const char *p_name, double p_length, Animation::LoopMode p_loop = Animation::LOOP_NONE) {
		Ref<Animation> clip;
		clip.instantiate();
		clip->set_length(p_length);
		clip->set_loop_mode(p_loop);
		library->add_animation(p_name, clip);
		return clip;
	}
	/// Seconds until it no longer plays, or 10.
	double time_left(double p_frame = FRAME) const {
		double seconds = 0.0;
		// The limit ends the wait for a clip that loops. The sum grows by whole frames and ignores
		// the time scale: 0.5 s at 20 frames a second are ten rounds.
		while (player->is_playing() && seconds < 10.0) {
			engine::iterate(p_frame);
			seconds += p_frame;
		}
		return seconds;
	}
	double place() const { return player->get_current_animation_position(); }
};

} // namespace

TEST_F(Clips, LastTheirLengthAtAnySpeedAndFrameRate) {
	clip("hit", 0.5);
	// Speed, scale and time scale multiply: 2 * 0.5 * 0.5 makes half a second last one. Two
	// negative factors, -1 * -2, play forwards at 2, so that row starts at the beginning and takes
	// 0.25.
	const struct {
		double speed, scale, time_scale, expected;
		bool from_end;
	} cases[] = {{1, 1, 1, 0.5, false}, {2, 0.5, 0.5, 1, false}, {-1, 1, 1, 0.5, true}, {-1, -2, 1, 0.25, false}};
	for (const double frames : {20, 60, 240}) {
		for (const auto &test : cases) {
			// This belongs to the engine, not to the player. The last row sets it back to 1.
			Engine::get_singleton()->set_time_scale(test.time_scale);
			player->set_speed_scale(test.scale);
			player->play("hit", -1, test.speed, test.from_end);
			// The time scale has no part in this: the second row gives 1, not 0.5.
			EXPECT_EQ(player->get_playing_speed(), test.speed * test.scale);
			EXPECT_NEAR(time_left(1 / frames), test.expected, 1e-6) << test.speed << " at " << frames;
			player->stop();
		}
	}
	// A start and an end for each row at each of three rates, 24 in all; stop() adds none.
	EXPECT_EQ(told("heard").size(), 2 * 3 * std::size(cases));
}

TEST_F(Clips, LoopRoundAndRoundOrToAndFro) {
	clip("walk", 1, Animation::LOOP_LINEAR);
	clip("sway", 1, Animation::LOOP_PINGPONG);
	// Walk at 3 covers 1.5 in half a second and wraps to 0.5. Sway turns at 1 and is back at 0.75
	// after 1.25 s, with its speed negated; started backwards at 0, it turns at once.
	const struct {
		const char *clip;
		double speed, seconds, expected, speed_then;
	} cases[] = {
			{"walk", 1, 2.25, 0.25, 1},
			{"walk", -1, 2.25, 0.75, -1},
			{"walk", 3, 0.5, 0.5, 3},
			{"sway", 1, 1.25, 0.75, -1},
			{"sway", 1, 2.25, 0.25, 1},
			{"sway", -1, 0.25, 0.25, 1},
	};
	for (const auto &test : cases) {
		player->play(test.clip, 0, test.speed);
		run(test.seconds);
		EXPECT_NEAR(place(), test.expected, 1e-5) << test.clip;
		EXPECT_EQ(player->get_playing_speed(), test.speed_then) << test.clip;
		player->stop();
	}
	// One start per row: a loop has no end to tell of.
	EXPECT_EQ(told("heard").size(), std::size(cases));
}

TEST_F(Clips, HeldIsNotOver) {
	clip("hit", 0.5);
	player->play("hit");
	run(0.25);
	player->pause();
	run(1.0);
	EXPECT_FALSE(player->is_playing());
	EXPECT_TRUE(player->is_animation_active());
	// A held clip is assigned but not current, and is_playing() is false for it as for one that is
	// over. is_animation_active() tells the two apart.
	EXPECT_EQ(String(player->get_current_animation()), "");
	EXPECT_EQ(String(player->get_assigned_animation()), "hit");
	EXPECT_NEAR(place(), 0.25, 1e-5);

	// Without a name it goes on from 0.25, so a quarter of a second is left.
	player->play();
	EXPECT_EQ(String(player->get_current_animation()), "hit");
	EXPECT_NEAR(time_left(), 0.25, 1e-5);
	EXPECT_FALSE(player->is_animation_active());
	EXPECT_EQ(String(player->get_assigned_animation()), "hit");
	EXPECT_NEAR(place(), 0.5, 1e-5);
	player->play("hit");
	EXPECT_EQ(place(), 0) << "begins anew from its end";
	player->stop();
	EXPECT_FALSE(player->is_animation_active());
	EXPECT_EQ(String(player->get_assigned_animation()), "hit");
}

TEST_F(Clips, PlayedAgainGoOnFromWhereTheyAre) {
	clip("walk", 1);
	clip("run", 1);
	player->play("walk");
	run(0.5);
	player->play("run", 0.25);
	run(0.1);
	EXPECT_NEAR(engine::blend_left(player), 0.15, 1e-5);
	for (int frame = 0; frame < 6; frame++) {
		// Naming the clip that already runs changes its speed and blend but not its place: 0.1
		// plus six frames at double speed makes 0.3.
		player->play("run", 0, 2);
		engine::iterate(FRAME);
	}
	EXPECT_NEAR(place(), 0.3, 1e-5);
	EXPECT_EQ(engine::blend_left(player), 0) << "cut off by a blend of 0";
	// The starts of walk and run. Six repeated calls add none, and neither clip came to its end.
	EXPECT_EQ(told("heard").size(), 2u);
}

TEST_F(Clips, SeekKeepsThemPlayingOrHeld) {
	clip("open", 1);
	player->play("open");
	player->seek(0.5, true);
	EXPECT_NEAR(time_left(), 0.5, 1e-5);
	// The clip is over by now; a seek moves its place without starting it again.
	player->seek(0.25, true);
	EXPECT_FALSE(player->is_playing());
	EXPECT_EQ(place(), 0.25);
	player->play("open");
	// Empties the log of earlier starts and ends, so that what follows can come just from the
	// jump.
	told();
	// 5 lies past the end and is cut to the length, 1.
	player->seek(5, true);
	EXPECT_FALSE(player->is_playing());
	EXPECT_EQ(place(), 1);
	EXPECT_EQ(told("heard"), Log{}) << "whoever jumps to the end isn't told of it";
}

TEST_F(Clips, HandlersMayDoAnything) {
	clip("hit", 0.1);
	clip("idle", 1, Animation::LOOP_LINEAR);
	// The finished clip's name is dropped first, then "idle" is put in as the argument of play().
	player->connect("animation_finished", Callable(player, "play").bind("idle").unbind(1), Object::CONNECT_ONE_SHOT);
	player->play("hit");
	run(0.2);
	EXPECT_EQ(String(player->get_current_animation()), "idle");
	for (const char *signal : {"animation_started", "animation_finished"}) {
		Probe *killer = add<Probe>("Killer");
		AnimationPlayer *other = add<AnimationPlayer>("Other");
		other->add_animation_library("", library);
		killer->reaction = [other](const std::string &p_what) {
			// A probe reacts to other events as well, such as "physics"; without this check the
			// player could be freed outside the signal, or twice.
			if (p_what == "heard") {
				memdelete(other);
			}
		};
		other->connect(signal, callable_mp(killer, &Probe::tell_heard).unbind(1));
		// Taken while the player lives, because the pointer must not be used after the signal.
		// Looking up the id of a freed object gives null.
		const uint64_t id = other->get_instance_id();
		other->play("hit");
		run(0.2);
		EXPECT_EQ(ObjectDB::get_instance(id), nullptr) << signal;
	}
	player->play("jump");
	EXPECT_TRUE(player->get_animation("jump").is_null());
	// One error from play() and one from get_animation(); the clip that was playing goes on.
	EXPECT_EQ(take_errors(), 2u);
	EXPECT_EQ(String(player->get_current_animation()), "idle");
}
