// Play Video: whoever waits for the end of a film goes on in any case, and whoever is to hear of it hears once.
#include "inspected.h"
#include "kind_stage.h"
#include "media.h"

#include <godot_cpp/classes/video_stream_player.hpp>

using namespace stage;

// Plays short films on a VideoStreamPlayer and checks when waiting machines go on and who is told
// of the end. show starts a machine below the screen whose state Watching leads to Done by
// FINISHED. The state therefore tells whether the wait is over, and the events heard tell whether
// the film was seen to its end. The two can differ. Tests move time on with run and reckon it
// against the film's length.
class VideoTest : public KindStage {
protected:
	static constexpr const char *KIND = "SCPlayVideoAction";
	static constexpr int PAUSE = 1, RESUME = 2, STOP = 3, SEEK = 4;
	VideoStreamPlayer *screen = nullptr;

	void SetUp() override {
		KindStage::SetUp();
		screen = add<VideoStreamPlayer>("Screen");
		// The film lasts one second, and the waits in the tests are reckoned by that.
		screen->set_stream(film_of(1));
	}
	/// A cutscene that leads on as soon as its action has finished.
	Node *show(Settings p_settings) {
		const Array film = Array::make(make(KIND, p_settings));
		// The machine sits below the screen, so the action finds its player without a player_path.
		return play_states(Array::make(state("Watching", film, Array::make(transition("FINISHED", "Done"))),
								   state("Done", Array())),
				{}, screen);
	}
	static String state_of(Node *p_machine) { return p_machine->get("current_state").stringify(); }
	static Settings waiting(const char *p_event = "") { return {{"wait_for_end", true}, {"finished_event", p_event}}; }
};

TEST_F(VideoTest, ItsLinesAndSettings) {
	const Ref<Resource> intro = film_of(1), unnamed = film_of(1);
	// The path gives the film its name in the summary. unnamed has none and stays "the video".
	intro->set_path("user://intro.ogv");
	const Variant on_screen = NodePath("../Screen");
	expect_summaries({
			{KIND, {}, "Play the video"},
			{KIND, {{"stream", unnamed}}, "Play the video"},
			{KIND, {{"stream", intro}, {"wait_for_end", true}, {"player_path", on_screen}},
					"Play intro on Screen and wait for its end"},
			{KIND, {{"mode", RESUME}, {"wait_for_end", true}}, "Resume the video and wait for its end"},
			{KIND, {{"mode", PAUSE}, {"wait_for_end", true}}, "Pause the video"},
			{KIND, {{"mode", SEEK}, {"stream_position", 2.5}}, "Jump the video to 2.5 s"},
	});
	expect_shown({
			{KIND, {}, "player_path mode stream wait_for_end finished_event"},
			{KIND, {{"mode", RESUME}}, "player_path mode wait_for_end finished_event"},
			{KIND, {{"mode", SEEK}}, "player_path mode stream_position"},
			{KIND, {{"mode", STOP}}, "player_path mode"},
	});
}

TEST_F(VideoTest, SaysWhatItMisses) {
	const Variant path = NodePath("../../Screen");
	const Ref<VideoStreamTheora> broken = film_of(1, "user://broken.ogv");
	// Overwrites the film that film_of has just made. The file is closed at the end of the
	// statement, so the text is in it before the action plays.
	FileAccess::open("user://broken.ogv", FileAccess::WRITE)->store_string("OggS and nothing more than a few words");
	expect_complaints({
			{KIND, {},
					"Play Video on Machine: there is no VideoStreamPlayer here. Pick one under Player, or add a "
					"VideoStreamPlayer under Self"},
			{KIND, {{"player_path", path}, {"mode", PAUSE}},
					"Play Video on Machine: Screen is not playing a video, so"},
			{KIND, {{"player_path", path}, {"mode", RESUME}}, "Play Video on Machine: Screen has nothing paused"},
			{KIND, {{"player_path", path}, {"mode", SEEK}}, "Play Video on Machine: Screen is not playing a video, so"},
			{KIND, {{"player_path", path}, {"stream", broken}, {"wait_for_end", true}},
					"Play Video on Machine: Screen has no video to play."},
	});
}

TEST_F(VideoTest, ACutsceneThatAMenuPausesEndsItsStateOnce) {
	Node *const cutscene = show(waiting("seen"));
	run(0.5);
	for (int times = 0; times < 3; times++) {
		show({{"mode", PAUSE}});
		run(0.5);
	}
	EXPECT_EQ(state_of(cutscene), "Watching");
	const Array resume = Array::make(make(KIND, {{"mode", RESUME}, {"finished_event", "over"}}));
	Node *const menu = play_states(
			Array::make(state("Going on", resume, Array::make(transition("again", "Going on")))), {}, screen);
	// Enters the state again, so the same action resumes twice. It must still send "over" only
	// once.
	menu->call("send_event", "again");
	// With the half second before the pauses this makes 0.9 of the film. The 0.2 below take it
	// past its end.
	run(0.4);
	EXPECT_EQ(state_of(cutscene), "Watching");
	run(0.2);
	EXPECT_EQ(state_of(cutscene), "Done");
	EXPECT_EQ(heard_by(cutscene), Words{"seen"});
	EXPECT_EQ(heard_by(menu), (Words{"again", "over"}));
	EXPECT_FALSE(screen->has_meta("tallowmere_when_video_ends"));
}

TEST_F(VideoTest, AnotherFilmTakesThePlaceAndAStoppedOneTellsNobody) {
	Node *const first = show({{"finished_event", "first"}});
	run(0.5);
	Node *const second = show({{"finished_event", "second"}});
	EXPECT_EQ(state_of(second), "Done") << "It doesn't wait.";
	run(1.1);
	EXPECT_EQ(heard_by(first), Words{});
	EXPECT_EQ(heard_by(second), Words{"second"});

	Node *const waits = show(waiting("third"));
	show({{"mode", STOP}});
	run(1.1);
	EXPECT_EQ(state_of(waits), "Watching");
	EXPECT_EQ(heard_by(waits), Words{});
}

TEST_F(VideoTest, NobodyWaitsForAnotherFilm) {
	Node *const waits = show(waiting("seen"));
	run(0.5);
	// A longer film takes the place of the awaited one, so the wait ends long before this one
	// does, and without "seen".
	show({{"stream", film_of(5, "user://long.ogv")}});
	run(0.05);
	EXPECT_EQ(state_of(waits), "Done");
	EXPECT_EQ(heard_by(waits), Words{}) << "The film wasn't seen to its end.";
}

TEST_F(VideoTest, NobodyWaitsForAPlayerThatIsGone) {
	// Played without the screen as its target, because a machine below the screen would be deleted
	// along with it.
	Node *const cutscene =
			play_states(Array::make(state("Watching",
											Array::make(make(KIND,
													{{"player_path", NodePath("../Screen")}, {"wait_for_end", true},
															{"finished_event", "seen"}})),
											Array::make(transition("FINISHED", "Done"))),
					state("Done", Array())));
	run(0.5);
	EXPECT_EQ(state_of(cutscene), "Watching");
	memdelete(screen);
	run(0.05);
	EXPECT_EQ(state_of(cutscene), "Done");
	EXPECT_EQ(heard(), Words{});
}

TEST_F(VideoTest, ACopyOfThePlayerHasNoListeners) {
	Node *const cutscene = show(waiting("seen"));
	cutscene->set_name("Cutscene");
	VideoStreamPlayer *copy = Object::cast_to<VideoStreamPlayer>(screen->duplicate());
	// duplicate copies the machine below the screen as well. It is removed, so that whatever is
	// still heard could only come from the copied player itself.
	memdelete(copy->get_node<Node>("Cutscene"));
	root->add_child(copy);
	copy->play();
	// Holds the original, so within the 1.1 seconds only the copy reaches its end.
	screen->set_paused(true);
	run(1.1);
	EXPECT_EQ(heard_by(cutscene), Words{});
	memdelete(copy);
	run(0.1);
	EXPECT_EQ(state_of(cutscene), "Watching");
}

TEST_F(VideoTest, JumpsWithinTheFilm) {
	const auto place_after = [&](double p_position) {
		show({{"mode", SEEK}, {"stream_position", p_position}});
		return screen->get_stream_position();
	};
	show({});
	// While paused the position stands still, so the jumps can be compared exactly.
	screen->set_paused(true);
	EXPECT_EQ(place_after(0.5), 0.5);
	EXPECT_EQ(place_after(-2), 0);
	EXPECT_NEAR(place_after(30), 1, 0.01) << "The engine ignores a jump to the very end.";
	// One that doesn't tell its length.
	show({{"stream", scripted(R"(
extends VideoStream
class Playback extends VideoStreamPlayback:
	var place := 0.0
	var plays := false
	func _play(): plays = true
	func _stop(): plays = false
	func _is_playing(): return plays
	func _seek(to): place = to
	func _get_playback_position(): return place
	func _get_texture():
		var picture := PlaceholderTexture2D.new()
		picture.size = Vector2(16, 16)
		return picture
func _instantiate_playback():
	return Playback.new()
)")}});
	// Without a known length there is no upper limit, so 30 stays 30, while -2 is still raised to
	// 0.
	screen->set_paused(true);
	EXPECT_EQ(place_after(30), 30);
	EXPECT_EQ(place_after(-2), 0);
	show({{"mode", STOP}});
}

TEST_F(VideoTest, PlayBeginsAnew) {
	show({});
	for (const bool is_held : {false, true}) {
		run(0.5);
		EXPECT_GT(screen->get_stream_position(), 0.4);
		screen->set_paused(is_held);
		show({});
		EXPECT_LT(screen->get_stream_position(), 0.1);
		EXPECT_FALSE(screen->is_paused());
	}
}

TEST_F(VideoTest, ALoopIsWaitedForWithAWord) {
	screen->set_loop(true);
	show(waiting());
	// Long enough for the film to go round twice, yet the state must not end.
	run(2.5);
	EXPECT_EQ(state_of(machine), "Watching");
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Play Video on Machine: Screen is set to Loop")) << warnings[0];
}

TEST_F(VideoTest, WhoeverHearsOfTheEndMayDoAnything) {
	// Another film at once, by the same action.
	const Array film = Array::make(make(KIND, waiting("seen")));
	play_states(Array::make(state("Watching", film, Array::make(transition("seen", "Watching")))), {}, screen);
	// Each end starts the film afresh, so ends fall at about 1, 2 and 3 seconds.
	run(3.1);
	EXPECT_EQ(heard(), (Words{"seen", "seen", "seen"}));
	memdelete(machine);

	for (const bool frees_player : {true, false}) {
		show(waiting("seen"));
		Node *const gone = frees_player ? screen : machine;
		// unbind drops the signal's two arguments, which the lambda doesn't take.
		machine->connect("event_sent", doing([gone] { gone->queue_free(); }).unbind(2));
		// The id can be looked up after the node is freed, when the pointer must no longer be
		// used.
		const uint64_t id = gone->get_instance_id();
		run(1.1);
		EXPECT_FALSE(ObjectDB::get_instance(id));
		if (frees_player) {
			// The next round needs a screen again, with a film like the one from SetUp.
			screen = add<VideoStreamPlayer>("Screen");
			screen->set_stream(film_of(1));
		}
	}
}
