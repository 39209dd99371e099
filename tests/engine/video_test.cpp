// Films that last as long as their file says, and those that can't be played.
#include "media.h"
#include "stage.h"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/video_stream_player.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace stage;

namespace {

// Plays films frame by frame and measures how long they last, where they stand and whether their
// end is told. The setup connects the player's finished signal to a probe, whose log the tests
// read after each stretch of playing. The tests cover a film with a length, one without, and files
// that can't be played.
class Films : public Stage {
protected:
	VideoStreamPlayer *player = nullptr;

	void SetUp() override {
		Stage::SetUp();
		player = add<VideoStreamPlayer>("Player");
		player->connect("finished", callable_mp(add<Probe>("Film"), &Probe::tell_heard));
	}
	double time_left() const {
		double seconds = 0.0;
		// The limit of ten seconds ends the loop for a film that never stops.
		while (player->is_playing() && seconds < 10.0) {
			engine::iterate(FRAME);
			seconds += FRAME;
		}
		return seconds;
	}
};

} // namespace

TEST_F(Films, PlayToTheirEnd) {
	film_of(1.5);
	player->set_stream(ResourceLoader::get_singleton()->load("user://film.ogv"));
	EXPECT_EQ(player->get_stream_length(), 1.5);
	// Films keep to real time: the slowed clock must not stretch the 1.5 seconds below.
	Engine::get_singleton()->set_time_scale(0.1);
	player->play();
	EXPECT_NEAR(time_left(), 1.5, 1e-5);
	EXPECT_EQ(told("heard").size(), 1u);

	player->play();
	run(0.5);
	player->set_paused(true);
	run(2.0);
	EXPECT_TRUE(player->is_playing());
	EXPECT_NEAR(player->get_stream_position(), 0.5, 1e-5);
	player->set_paused(false);
	// From 1 in a film of 1.5 there is half a second left.
	player->set_stream_position(1);
	EXPECT_NEAR(time_left(), 0.5, 1e-5);
	EXPECT_EQ(told("heard").size(), 1u);

	player->set_loop(true);
	player->play();
	// Two seconds in a loop of 1.5 are one round and 0.5 of the next.
	run(2.0);
	EXPECT_NEAR(player->get_stream_position(), 0.5, 1e-5);
	player->stop();
	run(2.0);
	// Neither going round nor being stopped counts as finishing.
	EXPECT_EQ(told("heard"), Log{});
}

TEST_F(Films, WithoutALengthHaveNoEnd) {
	player->set_stream(film_of(0));
	player->play();
	player->set_stream_position(30);
	run(1.0);
	EXPECT_TRUE(player->is_playing());
	EXPECT_NEAR(player->get_stream_position(), 31, 1e-5);
}

TEST_F(Films, ThatAreNoneDontStart) {
	Ref<VideoStreamTheora> missing;
	missing.instantiate();
	missing->set_file("user://nowhere.ogv");
	player->set_stream(missing);
	EXPECT_EQ(take_errors(), 1u);
	player->play();
	EXPECT_FALSE(player->is_playing());
	const Ref<VideoStreamTheora> broken = film_of(1);
	// Overwrites the film after its stream was made, so the fault shows only when the file is
	// read.
	FileAccess::open("user://film.ogv", FileAccess::WRITE)->store_string("OggS and nothing more than a few words");
	player->set_stream(broken);
	player->play();
	EXPECT_FALSE(player->is_playing());
	EXPECT_EQ(player->get_stream().ptr(), broken.ptr());
}
