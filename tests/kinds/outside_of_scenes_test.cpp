// The music, the speed of time, the pointer and the screen are as they were when somebody comes back to a scene or loads it, and
// the player's own choices stay.
#include "media.h"
#include "saves_stage.h"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace stage;

// Drives small levels through saving, loading and scene changes, and checks what lives beside a
// scene: music, time scale, screen cover, mouse mode and mutes. Tests mostly build a node tree
// whose machines wait for an event, pass it to enter(), save or load with keep(), and let time
// pass with run(). The checks read nodes under root and engine singletons, not the actions. Both
// can outlive a level, so tests must undo what would reach the next round, and TearDown() stops
// the music and resets the time scale.
class OutsideOfScenesTest : public SavingScenesTest {
protected:
	static constexpr const char *LEVEL = "res://level.tscn";
	// Holds one resource per path, so that every state naming the same song in a test shares one
	// object.
	std::vector<Ref<Resource>> songs;

	// The time scale belongs to the engine and would slow later tests if it stayed. The songs are
	// let go last, after the music has stopped and the base class has cleaned up.
	void TearDown() override {
		act("SCStopMusicAction", {{"fade_seconds", 0}});
		Engine::get_singleton()->set_time_scale(1);
		SavingScenesTest::TearDown();
		songs.clear();
	}

	Ref<Resource> plays(const char *p_song, double p_fade_seconds = 0, double p_volume_db = 0) {
		const String path = vformat("res://%s.wav", p_song);
		Ref<AudioStreamWAV> song;
		for (const Ref<Resource> &each : songs) {
			if (each->get_path() == path) {
				song = each;
			}
		}
		if (song.is_null()) {
			song = sound_of(30);
			song->take_over_path(path);
			songs.push_back(song);
		}
		return make(
				"SCPlayMusicAction", {{"music", song}, {"fade_seconds", p_fade_seconds}, {"volume_db", p_volume_db}});
	}
	AudioStreamPlayer *music() const {
		return Object::cast_to<AudioStreamPlayer>(root->get_node_or_null(NodePath("TallowMereMusic")));
	}
	String song() const {
		const AudioStreamPlayer *player = music();
		return player ? String(Object::cast_to<Resource>(player->get("music").get_validated_object())->get_path())
								.get_file()
								.get_basename()
					  : String();
	}
	// Tells only whether the layer is shown, not how dark it is, so a fade halfway through counts
	// as covered. Without a layer the answer is false.
	bool is_covered() const {
		const Node *layer = root->get_node_or_null(NodePath("TallowMereScreenFade"));
		return layer && (bool)layer->get("visible");
	}
	static double speed() { return Engine::get_singleton()->get_time_scale(); }

	/// Goes into the second state and stays there.
	static Ref<Resource> does(const Array &p_actions) {
		// "Before" has no actions, so a test can enter the level and save it before "go" sets
		// anything off.
		return design(Array::make(
				state("Before", Array(), Array::make(transition("go", "After"))), state("After", p_actions)));
	}
	void enter(Node *p_level) {
		file(LEVEL, p_level);
		change(LEVEL);
	}
	// Mode 0 mutes and mode 1 lets the music be heard again.
	static Ref<Resource> mutes_music(int p_mode) { return make("SCMuteAction", {{"what", 2}, {"mode", p_mode}}); }
	bool is_silent() const { return music() && music()->get_stream_paused(); }
	// What act() returns may be gone once the action has run. get_validated_object() then gives
	// null, so only a node that is still there is deleted.
	void keep(int p_what) {
		const Variant helper = act(SAVING, doing(p_what));
		if (Node *still_there = Object::cast_to<Node>(helper.get_validated_object())) {
			memdelete(still_there);
		}
	}
};
// An empty subclass gives the pointer tests a suite name of their own, by which they can be
// filtered, with the same fixture.
class ShownOutsideOfScenesTest : public OutsideOfScenesTest {};

TEST_F(OutsideOfScenesTest, ALoadEndsTheDarknessAndTheSlowMotionOfAFilm) {
	Node *level = put("Level");
	// With restore_on_exit off, leaving this state doesn't bring the old speed back. The load
	// itself has to replace 0.2 with the 0.5 that "Duel" had set when the game was saved.
	put("Film", level, Vector2(),
			does(Array::make(make("SCSetTimeScaleAction", {{"time_scale", 0.2}, {"restore_on_exit", false}}),
					make("SCFadeScreenAction", {{"fade_seconds", 0.5}}))));
	put("Duel", level, Vector2(), does(Array::make(make("SCSetTimeScaleAction", {{"time_scale", 0.5}}))));
	enter(level);
	send("Duel", "go");
	keep(SAVE_THE_SCENE);
	send("Film", "go");
	// Shorter than the fade of 0.5 seconds, so the load comes while the screen is still darkening.
	run(0.2);
	ASSERT_TRUE(is_covered());
	keep(LOAD_THE_SCENE);
	EXPECT_EQ(speed(), 0.5) << "of a state that is on";
	run(0.5);
	EXPECT_FALSE(is_covered());
	change(TITLE);
	EXPECT_EQ(speed(), 1) << "the state's part went with it";
}

// The game has none to cover the screen with until then, and it comes at the end of the frame.
TEST_F(OutsideOfScenesTest, ALoadInTheFrameOfTheFirstFadeEndsThatToo) {
	Node *level = put("Level");
	put("Death", level, Vector2(),
			does(Array::make(
					make("SCFadeScreenAction", {{"fade_seconds", 0.3}}), make(SAVING, doing(LOAD_THE_SCENE)))));
	enter(level);
	keep(SAVE_THE_SCENE);
	// A cover left by an earlier test would spoil the case: the fade must be the first one and has
	// to bring its own layer.
	if (Node *cover = root->get_node_or_null(NodePath("TallowMereScreenFade"))) {
		memdelete(cover);
	}
	send("Death", "go");
	run(1);
	// is_covered() is also false when there is no layer, so this proves that the fade did make
	// one.
	EXPECT_NE(root->get_node_or_null(NodePath("TallowMereScreenFade")), nullptr);
	EXPECT_FALSE(is_covered());
}

// Such as who dies in a doorway. But a film that fades out and leads on begins in the dark.
TEST_F(OutsideOfScenesTest, WhoIsLeftBehindTakesHisDarknessAlong) {
	struct Case {
		const char *who;
		bool leads, stays;
	};
	// The darkness goes when the hero fades but "Hill" leads away. It stays when the hero does
	// both, or when the one who fades is outside of scenes.
	for (const Case &each :
			{Case{"the hero", false, false}, {"the hero", true, true}, {"one outside of scenes", false, true}}) {
		// After the 0.1 seconds below, the first fade is complete and the second still under way
		// as the change begins.
		for (const double seconds : {0.0, 0.5}) {
			SCOPED_TRACE(std::string(each.who) + (each.leads ? " leads there" : ""));
			change(VILLAGE);
			// The fifth letter tells the cases apart: 'h' in "the hero", 'o' in "one outside of
			// scenes". The hero is looked up anew in each round, since the change has just
			// replaced the scene.
			Node *outsider = add("Outsider"), *who = each.who[4] == 'h' ? in_scene("Hero") : outsider;
			play(Array::make(make("SCFadeScreenAction", {{"fade_seconds", seconds}})), {}, who);
			run(0.1);
			play(Array::make(make(CHANGE, {{"scene_path", TITLE}})), {}, each.leads ? who : in_scene("Hill"));
			run(0.8);
			EXPECT_EQ(running(), "Title");
			EXPECT_EQ(is_covered(), each.stays);
			// Darkness that stays would reach the next round, so it is lifted at once, before the
			// node that plays the action is deleted.
			play(Array::make(make("SCFadeScreenAction", {{"fade", 1}, {"fade_seconds", 0}})), {}, outsider);
			memdelete(outsider);
		}
	}
}

// A slow one would leave the player in the dark.
TEST_F(OutsideOfScenesTest, ALoadUncoversTheScreenSoonerThanAFadeThatDoesSo) {
	Node *level = put("Level");
	put("Hero", level, Vector2(), hero_design);
	put("Light", level, Vector2(),
			design(Array::make(
					state("Begins", Array::make(make("SCFadeScreenAction", {{"fade", 1}, {"fade_seconds", 1}})),
							Array::make(transition("FINISHED", "Over"))),
					state("Over", Array(), Array::make(transition("go", "Begins"))))));
	enter(level);
	// Lets the opening fade end, so that "Light" is saved in "Over" and "go" can start the fade
	// again.
	run(1);
	ASSERT_FALSE(is_covered());
	keep(SAVE_THE_SCENE);
	send("Light", "go");
	run(0.1);
	ASSERT_TRUE(is_covered());
	keep(LOAD_THE_SCENE);
	// Half a second is enough after a load, though the fade of "Light" takes a whole one. After
	// the plain change back to the level, the same half second still finds the screen covered.
	run(0.5);
	EXPECT_FALSE(is_covered());
	change(CAVE);
	change(LEVEL);
	run(0.5);
	EXPECT_TRUE(is_covered()) << "The scene begins slowly, also for who comes back.";
}

// He presses quick load as the game over fades in.
TEST_F(OutsideOfScenesTest, ALoadCallsOffAChangeThatIsUnderWay) {
	Node *level = put("Level");
	put("Death", level, Vector2(), does(Array::make(make(CHANGE, {{"scene_path", CAVE}, {"fade_seconds", 0.5}}))));
	enter(level);
	keep(SAVE_THE_SCENE);
	// The load comes once right after the change was asked for, and once 0.3 seconds into its fade
	// of 0.5. Each load puts "Death" back into "Before", so "go" works again.
	for (const double seconds : {0.0, 0.3}) {
		send("Death", "go");
		run(seconds);
		keep(LOAD_THE_SCENE);
		// Longer than what is left of the fade, so a change that had survived the load would show
		// up as "Cave".
		run(1);
		EXPECT_EQ(running(), "Level") << seconds;
		EXPECT_FALSE(root->has_node(NodePath("TallowMereSceneChanger")));
	}
	send("Death", "go");
	run(1.2);
	EXPECT_EQ(running(), "Cave") << "The next one goes through.";
}

// A fade that has come to its end covers the screen as well, and a frozen game would stay so for ever.
TEST_F(OutsideOfScenesTest, NeitherDarknessNorStandstillIsSaved) {
	Node *level = put("Level");
	// A fade of 0 seconds is over by the time of the save, so no running fade is left that could
	// uncover the screen later.
	put("Film", level, Vector2(),
			does(Array::make(make("SCFadeScreenAction", {{"fade_seconds", 0}}),
					make("SCSetTimeScaleAction", {{"time_scale", 0}, {"restore_on_exit", false}}))));
	enter(level);
	send("Film", "go");
	run(0.05);
	ASSERT_TRUE(is_covered());
	keep(SAVE_THE_SCENE);
	keep(LOAD_THE_SCENE);
	run(0.5);
	EXPECT_FALSE(is_covered());
	EXPECT_EQ(speed(), 1);
}

// The village was silent when the player left it.
TEST_F(OutsideOfScenesTest, MusicGoesOnIntoNewLevelsAndIsLoadedThere) {
	Node *first = put("Level");
	put("Hero", first, Vector2(), hero_design);
	put("Band", first, Vector2(), design(Array::make(state("Playing", Array::make(plays("journey"))))));
	enter(first);
	change(CAVE);
	ASSERT_EQ(song(), "journey");
	// Saved in the cave, where no "Band" exists: the song must come from the save and not from a
	// state that plays it.
	keep(SAVE_THE_SCENE);
	change(TITLE);
	// The copy sounds the same but has no path, so song() can tell it from "journey".
	machine = act("SCPlayMusicAction", {{"music", songs[0]->duplicate()}, {"fade_seconds", 0}});
	ASSERT_NE(song(), "journey");
	change(CAVE);
	keep(LOAD_THE_SCENE);
	EXPECT_EQ(song(), "journey");
	change(VILLAGE);
	run(0.5);
	EXPECT_EQ(song(), "");
}

// The same track goes on where it is. Begun anew with each quick load, it would never come to its end.
TEST_F(OutsideOfScenesTest, ALoadDoesntInterruptTheMusic) {
	Node *level = put("Level");
	put("Band", level, Vector2(),
			design(Array::make(
					state("Opening", Array::make(plays("fanfare")), Array::make(transition("FINISHED", "Playing"))),
					state("Playing", Array::make(plays("march"))))));
	enter(level);
	run(0.2);
	keep(SAVE_THE_SCENE);
	const AudioStreamPlayer *player = music();
	ASSERT_TRUE(player);
	keep(LOAD_THE_SCENE);
	// The same node means that the track wasn't begun anew. A player queued for deletion would
	// still compare equal until the end of the frame, hence the second check.
	EXPECT_EQ(music(), player);
	EXPECT_FALSE(player->is_queued_for_deletion());
}

TEST_F(OutsideOfScenesTest, WhatThePlayerHasMutedStaysMuted) {
	AudioServer *mixer = AudioServer::get_singleton();
	const auto mutes = [](int p_what, int p_mode) {
		return make("SCMuteAction", {{"what", p_what}, {"mode", p_mode}});
	};
	enum { A_BUS, THE_MUSIC = 2 };
	// Bus 0 keeps its mute in the audio server, the music as a mark on root, so each needs its own
	// check.
	for (const int what : {(int)A_BUS, (int)THE_MUSIC}) {
		const auto is_muted = [&] {
			return what == A_BUS ? mixer->is_bus_mute(0) : root->has_meta("tallowmere_music_muted");
		};
		Node *level = put("Level");
		put("Hero", level, Vector2(), hero_design);
		// The machine sits under a button, and what it mutes counts as the player's choice. The
		// save holds "Heard", whose action unmutes, and still the load must not lift the mute.
		Button *button = memnew(Button);
		button->set_name("Options");
		level->add_child(button);
		Node *options = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		options->set_name("Machine");
		options->set("template",
				design(Array::make(state("Heard", Array::make(mutes(what, 1)), Array::make(transition("go", "Muted"))),
						state("Muted", Array::make(mutes(what, 0))))));
		button->add_child(options);
		enter(level);
		keep(SAVE_THE_SCENE);
		send("Options", "go");
		ASSERT_TRUE(is_muted());
		keep(LOAD_THE_SCENE);
		EXPECT_TRUE(is_muted()) << what;
		// Neither mute ends with the level, and the next round would start with it.
		mixer->set_bus_mute(0, false);
		root->remove_meta("tallowmere_music_muted");
		change(TITLE);
		files.pop_back();
	}
}

TEST_F(OutsideOfScenesTest, AMuteIsOfThePlayerOrOfTheScene) {
	enum { ON, OFF };
	// Acts in the name of the button, unlike the hero below, whose mute ends with the cave.
	const auto player_mutes = [&](int p_mode) { play(Array::make(mutes_music(p_mode)), {}, in_scene("Options")); };
	Node *level = put("Level");
	put("Hero", level, Vector2(), hero_design);
	put("Band", level, Vector2(), design(Array::make(state("Playing", Array::make(plays("march"))))));
	Button *options = memnew(Button);
	options->set_name("Options");
	level->add_child(options);
	put("Film", level, Vector2(),
			design(Array::make(state("Before", Array(), Array::make(transition("hush", "Hushed"))),
					state("Hushed", Array::make(mutes_music(ON)), Array::make(transition("sing", "Sings"))),
					state("Sings", Array::make(mutes_music(OFF))))));
	enter(level);
	keep(SAVE_THE_SCENE);
	change(CAVE);
	play(Array::make(mutes_music(ON)), {}, in_scene("Hero"));
	ASSERT_TRUE(is_silent());
	change(LEVEL);
	EXPECT_FALSE(is_silent()) << "Only the cave is silent.";

	player_mutes(ON);
	// The film mutes and unmutes on its own account, which must not lift the mute that the player
	// set before it.
	send("Film", "hush");
	send("Film", "sing");
	EXPECT_TRUE(is_silent()) << "The film ends, and the player's choice stays.";
	// The save is older than the player's mute, so its silence can't come from there.
	keep(LOAD_THE_SCENE);
	EXPECT_TRUE(is_silent());
	player_mutes(OFF);
	EXPECT_FALSE(is_silent());
}

// Who has led out of the scene and is gone has still changed the music on the way.
TEST_F(OutsideOfScenesTest, WhatADoorHasSilencedIsHeardAgain) {
	for (const bool is_gone : {false, true}) {
		Node *level = put("Level");
		put("Hero", level, Vector2(), hero_design);
		put("Band", level, Vector2(), design(Array::make(state("Playing", Array::make(plays("march"))))));
		put("Door", level, Vector2(),
				does(Array::make(make("SCStopMusicAction", {{"fade_seconds", 0}}),
						make(CHANGE, {{"scene_path", CAVE}, {"fade_seconds", 0.1}}))));
		enter(level);
		ASSERT_EQ(song(), "march");
		send("Door", "go");
		if (is_gone) {
			// The door has stopped the music by now, and it is freed while its change is still
			// fading for 0.1 seconds.
			in_scene("Door")->queue_free();
		}
		run(0.4);
		ASSERT_EQ(running(), "Cave");
		EXPECT_EQ(song(), "");
		change(LEVEL);
		EXPECT_EQ(song(), "march") << is_gone;
		change(TITLE);
		files.pop_back();
	}
}

// The menu is shut when that game is loaded. What others had changed before it opened counts, and so does what has changed since
// the menu led to this scene, if it outlives scenes.
TEST_F(OutsideOfScenesTest, WhatAnOpenMenuQuietensIsntSaved) {
	const auto sets_loudness = [](double p_db) {
		return make("SCSetVolumeAction", {{"what", 1}, {"volume_db", p_db}});
	};
	const Ref<Resource> menu_design = design(Array::make(
			state("Shut", Array(), Array::make(transition("go", "Open"), transition("begin", "Beginning"))),
			state("Open", Array::make(sets_loudness(-40), make("SCPauseSoundAction"), make("SCPauseGameAction")),
					Array::make(transition("shut", "Shutting"))),
			state("Shutting", Array::make(make("SCPauseGameAction", {{"what", 1}})),
					Array::make(transition("FINISHED", "Shut"))),
			state("Beginning",
					Array::make(
							make("SCStopMusicAction", {{"fade_seconds", 0}}), make(CHANGE, {{"scene_path", LEVEL}})),
					Array::make(transition("FINISHED", "Shut")))));
	for (const char *path : {"Menu", "../Menu"}) {
		// "../Menu" hangs on root beside the level and survives changes; "Menu" goes with the
		// level.
		const bool outlives = *path == '.';
		Node *level = put("Level");
		// "Band" moves on to "After" by itself, so volume and pitch have to last beyond the state
		// that set them.
		put("Band", level, Vector2(),
				design(Array::make(state("Before", Array(), Array::make(transition("go", "Playing"))),
						state("Playing",
								Array::make(plays("march", 0, -15),
										make("SCSetPitchAction", {{"what", 1}, {"pitch", 0.5}})),
								Array::make(transition("FINISHED", "After"))),
						state("After", Array()))));
		Node *menu = put("Menu", outlives ? root : level, Vector2(), menu_design);
		enter(level);
		if (outlives) {
			// Here the menu itself stops the music and leads to the level. What "Band" plays
			// afterwards must still count as newer than that.
			send(path, "begin");
			run(0.1);
		}
		send("Band", "go");
		run(0.05);
		send(path, "go");
		// Saved while the menu holds the volume at -40 and the sound paused. The load has to give
		// -15, a pitch of 0.5 and running music.
		keep(SAVE_THE_SCENE);
		send(path, "shut");
		change(TITLE);
		change(LEVEL);
		keep(LOAD_THE_SCENE);
		run(0.05);
		ASSERT_EQ(song(), "march") << path;
		EXPECT_EQ(music()->get_volume_db(), -15) << path;
		EXPECT_EQ(music()->get_pitch_scale(), 0.5) << path;
		EXPECT_FALSE(music()->get_stream_paused()) << path;
		if (outlives) {
			// This menu is a child of root, so leaving the level doesn't free it.
			memdelete(menu);
		}
		change(TITLE);
		files.pop_back();
	}
}

// Looking around holds the pointer, a bag shows it meanwhile, and a film hides it.
TEST_F(ShownOutsideOfScenesTest, ThePointerIsTheOneOfThatMoment) {
	const auto mouse = [] { return Input::get_singleton()->get_mouse_mode(); };
	const auto sets = [](int p_mode) { return make("SCSetMouseModeAction", {{"mode", p_mode}}); };
	Node *level = put("Level");
	Node3D *eyes = memnew(Node3D);
	eyes->set_name("Eyes");
	level->add_child(eyes);
	Node *looks = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	looks->set_name("Machine");
	looks->set("template", design(Array::make(state("Looking", Array::make(make("SCMouseLookAction"))))));
	eyes->add_child(looks);
	put("Bag", level, Vector2(), does(Array::make(sets(0))));
	put("Film", level, Vector2(), does(Array::make(sets(1))));
	enter(level);
	ASSERT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);
	keep(SAVE_THE_SCENE);
	send("Film", "go");
	ASSERT_EQ(mouse(), Input::MOUSE_MODE_HIDDEN);
	keep(LOAD_THE_SCENE);
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);
	send("Bag", "go");
	ASSERT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
	// "Looking" is still on while the bag is open, so the save must keep the mode set last and not
	// just that of a running state.
	keep(SAVE_THE_SCENE);
	send("Film", "go");
	keep(LOAD_THE_SCENE);
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE) << "the bag is open";
}

TEST_F(ShownOutsideOfScenesTest, ContinueInTheTitleBringsThePointerOfTheLevel) {
	const auto mouse = [] { return Input::get_singleton()->get_mouse_mode(); };
	Node *level = put("Level");
	put("Hero", level, Vector2(), hero_design);
	enter(level);
	// Set directly and not by a state, so only the save can bring this mode back.
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	act("SCPauseGameAction", {});
	keep(SAVE_THE_SCENE);
	change(TITLE);
	// Makes sure that the captured pointer seen after the load isn't simply left over from before.
	ASSERT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
	keep(LOAD_THE_SCENE);
	run(0.1);
	EXPECT_EQ(running(), "Level");
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);
}
