// Sprites that show one picture after the other.
#include "stage.h"

#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace stage;

namespace {

/// Driven by name, as games drive them.
class AnimatedSprites : public Stage, public testing::WithParamInterface<const char *> {
protected:
	Node *sprite = nullptr;
	Ref<SpriteFrames> frames;

	// "hit" has 5 pictures at 10 a second and ends after 0.5 s; "walk" has 4 and loops every 0.4
	// s. The tests' numbers follow from these.
	void SetUp() override {
		Stage::SetUp();
		frames.instantiate();
		add_row("hit", 5, 10, false);
		add_row("walk", 4, 10, true);
		sprite = Object::cast_to<Node>(ClassDB::instantiate(GetParam()));
		sprite->set("sprite_frames", frames);
		root->add_child(sprite);
		for (const char *signal : {"frame_changed", "animation_looped", "animation_finished"}) {
			sprite->connect(signal, callable_mp(add<Probe>(signal), &Probe::tell_heard));
		}
	}
	void add_row(const char *p_name, int p_pictures, double p_speed, bool p_loop) {
		frames->add_animation(p_name);
		frames->set_animation_speed(p_name, p_speed);
		frames->set_animation_loop(p_name, p_loop);
		for (int i = 0; i < p_pictures; i++) {
			frames->add_frame(p_name, nullptr);
		}
	}
	bool plays() const { return sprite->call("is_playing"); }
	int frame() const { return sprite->get("frame"); }
	double progress() const { return sprite->get("frame_progress"); }
	// Steps the engine until the sprite rests and adds up the steps, so the answer is a whole
	// number of frames; ten seconds bound the wait for a loop.
	double time_left(double p_frame = FRAME) const {
		double seconds = 0.0;
		while (plays() && seconds < 10.0) {
			engine::iterate(p_frame);
			seconds += p_frame;
		}
		return seconds;
	}
};

} // namespace

TEST_P(AnimatedSprites, LastTheirLengthAtAnySpeedAndFrameRate) {
	// Length is 5 / (10 * speed * scale): 2 * 0.5 leaves 0.5 s, and speed 10 gives 0.05 s, so at
	// 20 frames a second all five pictures pass within one frame.
	const struct {
		double speed, scale, expected;
		bool from_end;
		int last;
	} cases[] = {{1, 1, 0.5, false, 4}, {2, 0.5, 0.5, false, 4}, {-1, 1, 0.5, true, 0}, {10, 1, 0.05, false, 4}};
	for (const double frames_a_second : {20, 60, 240}) {
		for (const auto &test : cases) {
			sprite->set("speed_scale", test.scale);
			sprite->call("play", "hit", test.speed, test.from_end);
			EXPECT_NEAR(time_left(1 / frames_a_second), test.expected, 1e-5) << test.speed << " at " << frames_a_second;
			EXPECT_EQ(frame(), test.last);
			sprite->call("stop");
			told();
		}
	}
}

TEST_P(AnimatedSprites, TellEachPictureAndTheEnd) {
	sprite->call("play", "hit");
	time_left();
	const std::string changed = "frame_changed heard";
	EXPECT_EQ(told("heard"), (Log{changed, changed, changed, changed, "animation_finished heard"}));
	// At its end it is neither held nor back on its start.
	EXPECT_EQ(frame(), 4);
	EXPECT_EQ(progress(), 1);
	EXPECT_EQ((StringName)sprite->get("animation"), StringName("hit"));
	sprite->call("play", "walk");
	// Drops what the switch itself told, so that the next log holds just the run.
	told();
	run(0.4);
	// Three changes reach picture 3; the fourth step tells the loop before the change back to 0.
	EXPECT_EQ(told("heard"), (Log{changed, changed, changed, "animation_looped heard", changed}));
	EXPECT_TRUE(plays());
}

TEST_P(AnimatedSprites, HeldGoOnFromTheirPicture) {
	frames->add_frame("hit", nullptr, 5);
	sprite->call("play", "hit");
	// At 0.1 s a picture, 0.25 s end halfway through picture 2, and pausing must keep both
	// numbers.
	run(0.25);
	sprite->call("pause");
	EXPECT_EQ((double)sprite->call("get_playing_speed"), 0);
	run(1.0);
	EXPECT_EQ(frame(), 2);
	EXPECT_NEAR(progress(), 0.5, 1e-4);
	sprite->call("play", "hit");
	// What is left of the first five pictures, and 0.5 s for the sixth, whose length of 5 counts
	// fivefold.
	EXPECT_NEAR(time_left(), 0.25 + 0.5, 1e-5);
	sprite->call("play", "hit");
	EXPECT_EQ(frame(), 0) << "begins anew from its end";
	sprite->call("set_frame_and_progress", 3, 0.5);
	sprite->call("play", "walk");
	EXPECT_EQ(frame(), 0) << "another begins at its start";
	sprite->call("set_frame_and_progress", 99, 0);
	EXPECT_EQ(frame(), 3);
}

TEST_P(AnimatedSprites, HandlersMayDoAnything) {
	sprite->call("play", "hit");
	// Picture 1 comes after 0.1 s; were the pause heeded only afterwards, the remaining 0.05 s
	// would bring progress to 0.5.
	sprite->connect("frame_changed", Callable(sprite, "pause"), Object::CONNECT_ONE_SHOT);
	idle(0.15);
	EXPECT_EQ(frame(), 1);
	EXPECT_EQ(progress(), 0) << "held in the middle of a frame";
	sprite->connect("animation_finished", Callable(sprite, "play").bind("walk"), Object::CONNECT_ONE_SHOT);
	sprite->call("play", "hit");
	run(0.55);
	EXPECT_EQ((StringName)sprite->get("animation"), StringName("walk"));
	// Each signal's handler deletes the very node that is telling it. A looping "walk" never
	// finishes, so the last signal needs "hit".
	for (const char *signal : {"animation_changed", "frame_changed", "animation_looped", "animation_finished"}) {
		Node *other = Object::cast_to<Node>(ClassDB::instantiate(GetParam()));
		other->set("sprite_frames", frames);
		root->add_child(other);
		Probe *killer = add<Probe>("Killer");
		killer->reaction = [other](const std::string &p_what) {
			if (p_what == "heard") {
				memdelete(other);
			}
		};
		other->connect(signal, callable_mp(killer, &Probe::tell_heard));
		// Read before playing, since "animation_changed" may delete the node inside that call;
		// afterwards the id is looked up without touching the node.
		const uint64_t id = other->get_instance_id();
		other->call("play", signal == std::string("animation_finished") ? "hit" : "walk");
		run(0.6);
		EXPECT_EQ(ObjectDB::get_instance(id), nullptr) << signal;
	}
	// One error for each unknown name, and the running "walk" has stopped as well.
	sprite->call("play", "jump");
	sprite->set("animation", "jump");
	EXPECT_EQ(take_errors(), 2u);
	EXPECT_FALSE(plays());
}

INSTANTIATE_TEST_SUITE_P(In, AnimatedSprites, testing::Values("AnimatedSprite2D", "AnimatedSprite3D"));
