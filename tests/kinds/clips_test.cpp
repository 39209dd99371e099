// Play, Stop and Seek Animation, Set Animation Speed and Animation Event: in step with the clips at any frame rate, also
// when somebody else holds, replaces or frees them.
#include "clip_stage.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/texture2d.hpp>

using namespace stage;

// Checks the actions that play, hold, resume and seek clips, set their speed and send events at
// moments in them, on animation players and on sprites. A test starts a state on the hero, then
// lets time pass at several frame rates while single actions or direct calls on the player
// interfere. With play_until_done the state goes from "Trying" to "Done" once its actions are
// finished, so time_until measures how long a clip was waited for. The members player and machine
// mean the newest one made, and heard hands over only the events since it was last asked.
// Tolerances are written as frames divided by the rate.
class ClipsTest : public ClipStage {
protected:
	static constexpr double rates[] = {20, 60, 240};

	// The order matters: the stage makes the hero, he gets a player, and the clips then go to that
	// player. Only "blow" ends by itself, since it is given no loop.
	void SetUp() override {
		ClipStage::SetUp();
		give_player(hero);
		clip("idle", 1, Animation::LOOP_LINEAR);
		clip("walk", 1, Animation::LOOP_LINEAR);
		clip("blow", 0.5);
	}
	// Further settings are applied after the name.
	static Ref<Resource> play_animation(const char *p_clip, const Settings &p_more = {}) {
		const Ref<Resource> action = make("SCPlayAnimationAction", {{"animation_name", p_clip}});
		for (const auto &[name, value] : p_more) {
			action->set(name, value);
		}
		return action;
	}
	/// Five pictures in half a second.
	static Ref<SpriteFrames> chopping(bool p_loops) {
		Ref<SpriteFrames> frames;
		frames.instantiate();
		frames->add_animation("chop");
		frames->set_animation_loop("chop", p_loops);
		frames->set_animation_speed("chop", 10);
		for (int i = 0; i < 5; i++) {
			// Empty pictures will do, since only the number of frames and their timing matter.
			frames->add_frame("chop", Ref<Texture2D>());
		}
		return frames;
	}
	String playing() const { return player->get_current_animation(); }
};

TEST_F(ClipsTest, TheirLinesAndSettings) {
	const char *const play = "SCPlayAnimationAction", *const stop = "SCStopAnimationAction",
					  *const seek = "SCSeekAnimationAction", *const event = "SCAnimationEventAction";
	const Variant on_robot = NodePath("../Robot");
	// Values that are as good as neutral aren't written out: a speed of 1.000001 counts as 1, and
	// 0.000001 seconds as the beginning. An unknown mode such as 7 reads as a plain stop, and
	// keeping the pose is mentioned for a stop but not for a pause.
	expect_summaries({
			{play, {}, "Play "},
			{play, {{"animation_name", "walk"}, {"speed", 0.5}, {"player_path", on_robot}},
					"Play walk at 0.5x on Robot"},
			{play, {{"animation_name", "idle"}, {"when_moving", "walk"}, {"speed", 1.000001}},
					"Play idle, walk when moving"},
			{play, {{"speed", 3}, {"from_variables", read_from("speed", "pace")}}, "Play "},
			{stop, {{"keep_state", true}}, "Stop the animation, keeping its pose"},
			{stop, {{"mode", 1}, {"keep_state", true}, {"player_path", on_robot}}, "Pause the animation on Robot"},
			{stop, {{"mode", 7}}, "Stop the animation"},
			{seek, {{"seconds", 0.000001}}, "Rewind the animation"},
			{seek, {{"seconds", 1.5}, {"animation_name", "open"}, {"pause", true}},
					"Jump the animation open to 1.5 s, paused"},
			{seek, {{"from_variables", read_from("seconds", "fuel")}}, "Jump the animation to 0 s"},
			{"SCSetAnimationSpeedAction", {{"speed_scale", 2}}, "Animation speed 2x"},
			{event, {}, "Animation moment sends (pick one)"},
			{event, {{"animation_name", "attack_swing"}, {"event_name", "hit"}}, "Attack Swing moment sends hit"},
	});
	// A clip for moving replaces wait_for_end by pace, since an action that steers on has no end
	// to wait for. Resuming has no pose to keep.
	expect_shown({
			{play, {}, "player_path animation_name backwards blend_seconds speed wait_for_end when_moving loops"},
			{play, {{"when_moving", "walk"}},
					"player_path animation_name backwards blend_seconds speed when_moving loops pace"},
			{stop, {{"mode", 2}}, "player_path mode"},
	});
}

TEST_F(ClipsTest, SayWhatTheyMiss) {
	const Variant nowhere = NodePath("../Nobody");
	const Settings event = {{"event_name", "hit"}};
	expect_complaints({
			{"SCPlayAnimationAction", {}, "Play Animation on Machine: no AnimationPlayer was found."},
			{"SCStopAnimationAction", {}, "Stop Animation on Machine: there is no AnimationPlayer here to stop."},
			{"SCSeekAnimationAction", {}, "Seek Animation on Machine: there is no AnimationPlayer here to jump."},
			{"SCSetAnimationSpeedAction", {}, "Set Animation Speed on Machine: there is no AnimationPlayer or"},
			{"SCSetAnimationSpeedAction", {{"node_path", NodePath(".")}},
					"Set Animation Speed on Machine: Machine is a SCMachine"},
			{"SCPlayAnimationAction",
					{{"player_path", NodePath("../../Hero/AnimationPlayer")}, {"animation_name", "fly"}},
					"Play Animation on Machine: AnimationPlayer has no animation called \"fly\"."},
			{"SCSeekAnimationAction", {{"player_path", NodePath("../../Hero/AnimationPlayer")}},
					"Seek Animation on Machine: AnimationPlayer has no clip to jump in"},
			{"SCStopAnimationAction", {{"player_path", NodePath("../../Hero/AnimationPlayer")}, {"mode", 2}},
					"Stop Animation on Machine: AnimationPlayer has nothing paused to resume."},
	});
	warnings.clear();
	// These watch or steer on, and say it once all the same.
	play(Array::make(make("SCAnimationEventAction", event),
				 make("SCAnimationEventAction", {{"event_name", "hit"}, {"player_path", nowhere}})),
			{}, add("Empty"));
	run(0.1);
	play(Array::make(play_animation("idle", {{"when_moving", "fly"}, {"speed", 0}})), {}, hero);
	hero->set_velocity(Vector2(100, 0));
	run(0.1);
	// Two from the machine on the empty node and two from the hero's, although the actions went on
	// for several frames.
	EXPECT_EQ(warnings.size(), 4u);
}

TEST_F(ClipsTest, ABlowEndsItsStateWithIt) {
	for (const double rate : rates) {
		play_until_done(Array::make(play_animation("blow")), {}, hero);
		// Up to two frames late is allowed, plus a little for rounding: 0.105 seconds at 20 frames
		// a second.
		EXPECT_NEAR(time_until("Done", rate), 0.5, 2.1 / rate) << rate;

		play_until_done(Array::make(play_animation("blow")), {}, hero);
		run_at(rate, 0.2);
		do_once("SCStopAnimationAction", {{"mode", 1}});
		run_at(rate, 0.2);
		// A held clip isn't playing either, but it hasn't ended, so the state must stay.
		EXPECT_EQ(state_now(), "Trying") << "held at " << rate;
		do_once("SCStopAnimationAction", {{"mode", 2}});
		// It was held after 0.2 of its 0.5 seconds, which leaves 0.3.
		EXPECT_NEAR(time_until("Done", rate), 0.3, 2.1 / rate) << rate;
	}
	for (const char *meanwhile : {"idle", ""}) {
		play_until_done(Array::make(play_animation("blow")), {}, hero);
		run(0.1);
		*meanwhile ? player->play(meanwhile) : player->stop();
		// When another clip takes over or the player is stopped, the blow will never end by
		// itself. The wait is given up at once instead of lasting for the remaining 0.4 seconds.
		EXPECT_LE(time_until("Done"), 2.1 / 60) << meanwhile;
	}
	// Nobody waits for the end of what has none, nor for a player that is gone.
	play_until_done(Array::make(play_animation("blow", {{"loops", true}})), {}, hero);
	EXPECT_LE(time_until("Done"), 1.1 / 60);
	play_until_done(Array::make(play_animation("blow")), {}, hero);
	run(0.1);
	// Comes last in this test, as the member player points to nothing from here on.
	memdelete(player);
	EXPECT_LE(time_until("Done"), 1.1 / 60);
}

TEST_F(ClipsTest, AGuardStandsAgainAfterABlowInsideOfHisState) {
	const Ref<Resource> on_duty = state("On duty", Array::make(play_animation("idle")));
	// The clip "idle" belongs to the outer state, which isn't entered again when "Hit" goes back
	// to "Ready". It has to be taken up again once the inner state's clip is over.
	on_duty->set("sub_states",
			Array::make(state("Ready", Array(), Array::make(transition("hit", "Hit"))),
					state("Hit", Array::make(play_animation("blow")), Array::make(transition("FINISHED", "Ready")))));
	play_states(Array::make(on_duty), {}, hero);
	run(0.1);
	machine->call("send_event", "hit");
	run(0.4);
	EXPECT_EQ(playing(), "blow");
	// Now 0.6 seconds have passed since the hit, more than the blow's 0.5.
	run(0.2);
	EXPECT_EQ(playing(), "idle");
}

TEST_F(ClipsTest, AStateLastsAsLongAsItsClip) {
	for (const double rate : {20, 60, 144, 240}) {
		for (const bool backwards : {false, true}) {
			const Settings way = {{"backwards", backwards}};
			play_until_done(Array::make(play_animation("blow", way)), {}, hero);
			EXPECT_NEAR(time_until("Done", rate), 0.5, 3.1 / rate) << rate << backwards;

			// Held in its very first moment.
			play_until_done(
					Array::make(play_animation("blow", way), make("SCStopAnimationAction", {{"mode", 1}})), {}, hero);
			run_at(rate, 0.2);
			EXPECT_EQ(state_now(), "Trying") << rate << backwards;
			do_once("SCStopAnimationAction", {{"mode", 2}});
			// Nothing had been played before the hold, so the whole half second is still to come,
			// in either direction.
			EXPECT_NEAR(time_until("Done", rate), 0.5, 3.1 / rate) << rate << backwards;
		}
		play_until_done(Array::make(play_animation("blow", {{"speed", 2}})), {}, hero);
		// Twice the speed halves the 0.5 seconds.
		EXPECT_NEAR(time_until("Done", rate), 0.25, 3.1 / rate) << rate;
	}
}

TEST_F(ClipsTest, TheFirstStateWinsOverTheAutoplay) {
	// Godot makes children ready in their order, and a player begins its autoplay when it becomes
	// ready. So the state begins before the autoplay in one round and after it in the other.
	for (const bool machine_first : {true, false}) {
		AnimationPlayer *const plays = memnew(AnimationPlayer);
		plays->add_animation_library("", clips);
		plays->set_autoplay("idle");
		AnimatedSprite2D *const drawn = memnew(AnimatedSprite2D);
		const Ref<SpriteFrames> frames = chopping(true);
		frames->add_animation("rest");
		frames->add_frame("rest", Ref<Texture2D>());
		drawn->set_sprite_frames(frames);
		drawn->set_autoplay("rest");
		new_machine({{"template",
				design(Array::make(state("Working",
						Array::make(play_animation("walk"),
								make("SCPlaySpriteAnimationAction", {{"animation_name", "chop"}})))))}});
		Node2D *const worker = memnew(Node2D);
		std::vector<Node *> parts = {plays, drawn};
		parts.insert(machine_first ? parts.begin() : parts.end(), machine);
		for (Node *part : parts) {
			worker->add_child(part);
		}
		// The branch is put together first and added as a whole, so that all of its parts become
		// ready in one go.
		root->add_child(worker);
		run(0.05);
		EXPECT_EQ(plays->get_current_animation(), StringName("walk")) << machine_first;
		EXPECT_EQ(drawn->get_animation(), StringName("chop")) << machine_first;
		memdelete(worker);
	}
}

TEST_F(ClipsTest, TheWaitIsForTheClipThatWasStarted) {
	const Ref<Resource> action =
			play_animation("", {{"from_variables", read_from("animation_name", "move")}, {"speed", 1}});
	play_until_done(Array::make(action), {{"move", StringName("blow")}}, hero);
	run(0.1);
	set_value("move", StringName("walk"));
	// The blow has 0.4 seconds left. The variable now names a clip that loops, and waiting for
	// that one would have no end.
	EXPECT_NEAR(time_until("Done"), 0.4, 2.1 / 60);
}

TEST_F(ClipsTest, TheWalkKeepsInStepWithTheCharacter) {
	play(Array::make(play_animation("idle", {{"when_moving", "walk"}, {"pace", 100}})), {}, hero);
	const struct {
		double velocity;
		const char *clip;
		double speed;
	} cases[] = {{5, "idle", 1}, {20, "walk", 0.25}, {150, "walk", 1.5}, {1000, "walk", 3}, {0, "idle", 1}};
	for (const auto &test : cases) {
		hero->set_velocity(Vector2((float)test.velocity, 0));
		run(0.05);
		EXPECT_EQ(playing(), test.clip) << test.velocity;
		EXPECT_NEAR(player->get_playing_speed(), test.speed, 1e-5) << test.velocity;
	}
	// Who holds it for a moment isn't overruled.
	do_once("SCStopAnimationAction", {{"mode", 1}});
	hero->set_velocity(Vector2(100, 0));
	run(0.1);
	// The hero moves, which would call for "walk", but a held player is left alone until it is
	// resumed.
	EXPECT_FALSE(player->is_playing());
	do_once("SCStopAnimationAction", {{"mode", 2}});
	run(0.05);
	EXPECT_EQ(playing(), "walk");

	CharacterBody3D *faller = add<CharacterBody3D>("Faller");
	// From here on player is the faller's, and the clips below go to it.
	give_player(faller);
	clip("idle", 1, Animation::LOOP_LINEAR);
	clip("walk", 1, Animation::LOOP_LINEAR);
	faller->set_velocity(Vector3(0, -9, 0));
	play(Array::make(play_animation("idle", {{"when_moving", "walk"}})), {}, faller);
	run(0.05);
	EXPECT_EQ(playing(), "idle") << "Falling isn't walking.";
}

TEST_F(ClipsTest, ABlendIsNotCutOff) {
	for (const char *name : {"idle", "walk"}) {
		const Ref<Animation> moves = player->get_animation(name);
		moves->add_track(Animation::TYPE_VALUE);
		moves->track_set_path(0, NodePath(".:rotation"));
		// The rotation shows how far the blend has come: 0 is all idle, 1 is all walk.
		moves->track_insert_key(0, 0, name == String("walk") ? 1.0 : 0.0);
	}
	play(Array::make(play_animation("idle", {{"when_moving", "walk"}, {"pace", 100}, {"blend_seconds", 0.2}})), {},
			hero);
	run(0.5);
	hero->set_velocity(Vector2(100, 0));
	run(0.1);
	// Only the speed changes here, halfway through the blend of 0.2 seconds. Starting the walk
	// again without a blend would make the rotation jump to 1 at once; after 0.15 seconds it
	// should be about three quarters of the way.
	hero->set_velocity(Vector2(200, 0));
	run(0.05);
	EXPECT_NEAR(hero->get_rotation(), 0.7, 0.15);
	run(0.15);
	EXPECT_FLOAT_EQ(hero->get_rotation(), 1);
	EXPECT_NEAR(player->get_playing_speed(), 2, 1e-5);
}

TEST_F(ClipsTest, AClipFollowsItsVariable) {
	Dictionary named = read_from("animation_name", "move");
	// One record can tie several settings to variables; here the clip and its speed.
	named["speed"] = "pace";
	play(Array::make(play_animation("", {{"from_variables", named}, {"wait_for_end", false}})),
			{{"move", StringName("blow")}, {"pace", 1.0}}, hero);
	run(0.1);
	set_value("pace", 2.0);
	run(0.05);
	EXPECT_NEAR(player->get_playing_speed(), 2, 1e-5);
	// The clip has used 0.1 + 0.05 * 2 = 0.2 of its 0.5 seconds, and the rest takes 0.15 at double
	// speed, so it ends well within this time.
	run(0.5);
	EXPECT_FALSE(player->is_playing()) << "It ended, and the variable names nothing new.";
	set_value("move", StringName("fly"));
	run(0.1);
	// The missing clip is looked for over several frames but named only once.
	EXPECT_EQ(warnings.size(), 1u);
	set_value("move", StringName("walk"));
	run(0.05);
	EXPECT_EQ(playing(), "walk");
}

TEST_F(ClipsTest, LoopingIsTakenBackOnlyWhereItWasGiven) {
	clip("swing", 1, Animation::LOOP_PINGPONG);
	// Plays both clips in turn with the same setting, then reads which loop modes that has left on
	// them.
	const auto modes_after = [&](bool p_loops) {
		for (const char *name : {"blow", "swing"}) {
			play(Array::make(play_animation(name, {{"loops", p_loops}})), {}, hero);
		}
		return std::pair(
				player->get_animation("blow")->get_loop_mode(), player->get_animation("swing")->get_loop_mode());
	};
	EXPECT_EQ(modes_after(true), std::pair(Animation::LOOP_LINEAR, Animation::LOOP_PINGPONG));
	// The loop of "blow" came from the action and goes again; that of "swing" was the clip's own
	// and stays.
	EXPECT_EQ(modes_after(false), std::pair(Animation::LOOP_NONE, Animation::LOOP_PINGPONG));
}

// Nodes of one scene have their clips in common.
TEST_F(ClipsTest, OneWolfTrotsAndTheOtherIsDone) {
	// Both wolves hold this one library. If looping were simply written into the clip they share,
	// the wolf that plays it once would never be done.
	Ref<AnimationLibrary> moves;
	moves.instantiate();
	moves->add_animation("trot", clip("trot", 0.5));
	for (const char *trot : {"trot", "moves/trot"}) {
		AnimationPlayer *players[2];
		Node *machines[2];
		for (const bool loops : {true, false}) {
			Node2D *wolf = add<Node2D>("Wolf");
			give_player(wolf);
			player->remove_animation_library("");
			// A name without a slash belongs to the library with the empty name, which was cleared
			// for it above; "moves/trot" needs one called "moves".
			player->add_animation_library(String(trot).get_slice_count("/") == 1 ? "" : "moves", moves);
			// Indexed by the flag: 1 is the wolf that loops, 0 the one that doesn't.
			players[loops] = player;
			play_until_done(Array::make(play_animation(trot, {{"loops", loops}})), {}, wolf);
			machines[loops] = machine;
		}
		// Longer than the clip's 0.5 seconds, so a clip that doesn't loop is over by now.
		run(0.7);
		EXPECT_TRUE(players[true]->is_playing()) << trot;
		EXPECT_EQ(machines[false]->get("current_state").stringify(), "Done") << trot;

		// A twin has its own.
		Node *twin = players[true]->get_parent()->duplicate();
		root->add_child(twin);
		AnimationPlayer *copy = twin->get_node<AnimationPlayer>(NodePath("AnimationPlayer"));
		play(Array::make(play_animation(trot)), {}, twin);
		run(0.7);
		// The twin was copied from the looping wolf, but played without a loop it stops, and the
		// first wolf trots on undisturbed.
		EXPECT_FALSE(copy->is_playing()) << trot;
		EXPECT_TRUE(players[true]->is_playing()) << trot;
	}
}

TEST_F(ClipsTest, AHeldClipGoesOnAtTheSpeedScaleOfThatMoment) {
	player->play("walk");
	do_once("SCStopAnimationAction", {{"mode", 1}});
	do_once("SCSetAnimationSpeedAction", {{"speed_scale", 0.25}});
	do_once("SCStopAnimationAction", {{"mode", 2}});
	// The scale was changed while the clip was held, and resuming keeps the new one instead of
	// bringing back the old.
	EXPECT_FLOAT_EQ(player->get_playing_speed(), 0.25);
	do_once("SCSetAnimationSpeedAction", {{"speed_scale", 1}});
	// Only true if resuming left the clip's own speed at 1. Had the 0.25 been worked into it, the
	// result would be lower now.
	EXPECT_FLOAT_EQ(player->get_playing_speed(), 1);
}

TEST_F(ClipsTest, AClipThatIsOverBetweenTwoFramesTellsItsMoment) {
	// Shorter than a frame at 60 a second, about 0.017 seconds, so the clip can begin and end
	// without a frame ever finding it at its moment.
	clip("tap", 0.01);
	const Ref<Resource> told =
			make("SCAnimationEventAction", {{"animation_name", "tap"}, {"at", 0.005}, {"event_name", "hit"}});
	play(Array::make(play_animation("tap"), told), {}, hero);
	run(0.2);
	EXPECT_EQ(heard(), Words{"hit"});
	player->play("idle");
	run(0.1);
	player->play("tap");
	run(0.2);
	// A second start from outside is told as well; the first "hit" was already taken by the check
	// above.
	EXPECT_EQ(heard(), Words{"hit"});
}

TEST_F(ClipsTest, ScriptsFindANodeOfAClass) {
	const Ref<Resource> action = make("SCPlayAnimationAction");
	Node *arm = add<Node>("Arm");
	AnimationPlayer *deep = add<AnimationPlayer>("Deep", add<Node>("Hand", arm));
	// A dictionary is shared and not copied when it is passed on, so the search can write into
	// this record what it found and look there next time.
	const auto find = [&](const Dictionary &p_record) -> Node * {
		return Object::cast_to<Node>(action->call("find_under", arm, "AnimationPlayer", p_record));
	};
	Dictionary record;
	// Found two levels down, under a child of the arm.
	EXPECT_EQ(find(record), deep);
	AnimationPlayer *called_like_it = add<AnimationPlayer>("AnimationPlayer", arm);
	EXPECT_EQ(find(record), deep) << "as remembered";
	// Without a record the search begins anew, and a node named like the class comes before one
	// that lies deeper.
	EXPECT_EQ(Object::cast_to<Node>(action->call("find_under", arm, "AnimationPlayer")), called_like_it);
	memdelete(deep);
	// The remembered node is freed, so the record no longer counts and the search is made again.
	EXPECT_EQ(find(record), called_like_it);
	EXPECT_EQ(action->call("find_under", Variant(), "AnimationPlayer").get_validated_object(), nullptr);
}

TEST_F(ClipsTest, PausesLeaveTheSpeedAsItWas) {
	for (const float scale : {2.0f, -0.5f}) {
		player->set_speed_scale(scale);
		player->play("walk", -1, 1.5);
		for (int i = 0; i < 20; i++) {
			// Mode 3 switches between holding and going on: the first call pauses, the second
			// resumes, so the clip plays after each odd i.
			do_once("SCStopAnimationAction", {{"mode", 3}});
			EXPECT_EQ(player->is_playing(), i % 2 == 1);
		}
		// The scale times the clip's own 1.5, so 3 and -0.75. Twenty switches must not let it
		// drift, nor lose the sign.
		EXPECT_FLOAT_EQ(player->get_playing_speed(), scale * 1.5f);
	}
	// At a scale of 0 the playing speed is 0 too and doesn't show the clip's own 1.5. Resumed, it
	// goes on at a plain 1 and not at 0.
	player->set_speed_scale(0);
	do_once("SCStopAnimationAction", {{"mode", 1}});
	player->set_speed_scale(1);
	do_once("SCStopAnimationAction", {{"mode", 2}});
	EXPECT_FLOAT_EQ(player->get_playing_speed(), 1) << "It doesn't stand still for ever.";
}

TEST_F(ClipsTest, SeekingShowsTheMomentAndPlaysOn) {
	const auto place = [&] { return player->get_current_animation_position(); };
	player->play("walk", -1, 2);
	do_once("SCSeekAnimationAction", {{"seconds", 0.5}});
	EXPECT_EQ(playing(), "walk");
	// Read without letting a frame pass: the jump takes effect at once.
	EXPECT_DOUBLE_EQ(place(), 0.5);
	EXPECT_FLOAT_EQ(player->get_playing_speed(), 2);

	// A chest that stands open already, whether or not something played before.
	for (const bool plays : {true, false}) {
		player->play("walk");
		plays ? void() : player->stop();
		// Half a second is the whole length of "blow", so it shows its last pose with nothing left
		// to play.
		do_once("SCSeekAnimationAction", {{"animation_name", "blow"}, {"seconds", 0.5}});
		run(0.1);
		EXPECT_EQ(String(player->get_assigned_animation()), "blow");
		EXPECT_FALSE(player->is_playing());
		EXPECT_DOUBLE_EQ(place(), 0.5);
	}
	player->play("walk");
	do_once("SCSeekAnimationAction", {{"animation_name", "blow"}, {"seconds", 0.2}, {"pause", true}});
	run(0.1);
	EXPECT_DOUBLE_EQ(place(), 0.2);

	EXPECT_TRUE(warnings.empty());
	do_once("SCSeekAnimationAction", {{"animation_name", "blow"}, {"seconds", -1}});
	// A moment before the beginning is brought up to 0, with one warning.
	EXPECT_DOUBLE_EQ(place(), 0);
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(ClipsTest, ATreeThatDrivesThePlayerIsNamedOnce) {
	AnimationTree *tree_of_hero = add<AnimationTree>("Tree", hero);
	tree_of_hero->set_animation_player(NodePath("../AnimationPlayer"));
	play(Array::make(make("SCSetAnimationSpeedAction", {{"run_mode", EVERY_FRAME}, {"speed_scale", 3}})), {}, hero);
	run(0.1);
	// The action runs in every frame but names the tree only once; the speed is set nevertheless,
	// as the next check shows.
	EXPECT_EQ(warnings.size(), 1u);
	EXPECT_FLOAT_EQ(player->get_speed_scale(), 3);
	do_once("SCPlayAnimationAction", {{"animation_name", "blow"}});
	// A new action gives a warning of its own. Once the tree is inactive, the ones below add none.
	EXPECT_EQ(warnings.size(), 2u);
	tree_of_hero->set_active(false);
	do_once("SCPlayAnimationAction", {{"animation_name", "blow"}});
	EXPECT_EQ(warnings.size(), 2u);
	do_once("SCSeekAnimationAction", {{"animation_name", "blow"}});
	EXPECT_EQ(warnings.size(), 2u);
}

// ---- Animation Event ----

TEST_F(ClipsTest, AMomentIsToldOnceInEachRound) {
	const struct {
		Animation::LoopMode loop;
		bool backwards;
	} ways[] = {{Animation::LOOP_LINEAR, false}, {Animation::LOOP_LINEAR, true}, {Animation::LOOP_PINGPONG, false}};
	for (const double rate : rates) {
		for (const double moment : {0.5, 0.49, 0.01, 0.99, 0.2, 0.8}) {
			for (const auto &way : ways) {
				// Three of the six moments are watched in the physics tick instead of the drawn
				// frame, so both clocks are covered.
				const bool in_physics = moment == 0.49 || moment == 0.2 || moment == 0.8;
				clips->get_animation("walk")->set_loop_mode(way.loop);
				player->stop();
				play(Array::make(make("SCAnimationEventAction", {{"at", moment}, {"event_name", "step"}}),
							 play_animation("walk", {{"backwards", way.backwards}})),
						{}, hero);
				machine->set("physics_tick", in_physics);
				// A clip begins with the frame behind the one that it is played in.
				run_at(rate, 10 + 1 / rate);
				// Near an end it goes up and straight down again.
				const int least = way.loop == Animation::LOOP_PINGPONG && moment != 0.5 && moment != 0.49 ? 5 : 10;
				// In ten seconds a clip of one second passes its moment ten times. Going to and
				// fro, a round takes two seconds and passes it twice, which makes ten again.
				const int told = (int)heard().size();
				EXPECT_GE(told, least) << rate << " at " << moment << " in " << way.loop << way.backwards;
				EXPECT_LE(told, 10) << rate << " at " << moment << " in " << way.loop << way.backwards;
				memdelete(machine);
			}
		}
	}
}

TEST_F(ClipsTest, AHitIsToldOnceAndOnlyWhenItIsReached) {
	for (const double rate : rates) {
		player->stop();
		play(Array::make(
					 make("SCAnimationEventAction", {{"at", 0.3}, {"event_name", "hit"}, {"animation_name", "blow"}})),
				{}, hero);
		// Counts only what came during these seconds, since heard gives its events away.
		const auto hits_after = [&](double p_seconds) {
			run_at(rate, p_seconds);
			return heard().size();
		};
		player->play("blow");
		EXPECT_EQ(hits_after(0.2), 0u) << rate;
		// Begun anew.
		player->stop();
		player->play("blow");
		// Played for 0.4 seconds in all, but never further than 0.2 into the clip: the place in
		// the clip counts, not the time that went by.
		EXPECT_EQ(hits_after(0.2), 0u) << rate;
		// Another clip, and the same again.
		player->play("walk");
		// The walk passes 0.3 as well, but the action listens to "blow" alone.
		EXPECT_EQ(hits_after(0.5), 0u) << rate;
		player->play("blow");
		EXPECT_EQ(hits_after(0.4), 1u) << rate;
		// Felt for a moment.
		player->pause();
		EXPECT_EQ(hits_after(0.1), 0u) << rate;
		player->play();
		// Resumed at 0.4, behind the moment, so the rest of the clip tells nothing more.
		EXPECT_EQ(hits_after(0.5), 0u) << rate;
		memdelete(machine);

		// The first moment of each start.
		play(Array::make(make("SCAnimationEventAction", {{"at", 0}, {"event_name", "begin"}})), {}, hero);
		for (int i = 0; i < 3; i++) {
			player->stop();
			player->play("blow");
			EXPECT_EQ(hits_after(0.2), 1u) << rate;
		}
		memdelete(machine);

		// The last moment of a clip that ends, also when another follows at once.
		play(Array::make(make("SCAnimationEventAction", {{"at", 0.5}, {"event_name", "end"}})), {}, hero);
		player->play("blow");
		EXPECT_EQ(hits_after(1), 1u) << rate;
		// The walk starts inside the signal, so no frame sees the blow standing at its end. After
		// 0.8 seconds the walk is only at 0.3, short of its own 0.5, so just one event may come.
		// The signal's argument is dropped by unbind.
		player->connect(
				"animation_finished", doing([this] { player->play("walk"); }).unbind(1), Object::CONNECT_ONE_SHOT);
		player->play("blow");
		EXPECT_EQ(hits_after(0.8), 1u) << rate;
		memdelete(machine);
	}
}

TEST_F(ClipsTest, TheClipThatEndsItsStateStillTellsOfItsLastMoments) {
	for (const double rate : rates) {
		for (const double moment : {0.49, 0.5}) {
			// Both actions share the state. The end of the clip leaves it, so the last moments
			// have to be told before that happens.
			play_until_done(Array::make(play_animation("blow"),
									make("SCAnimationEventAction", {{"at", moment}, {"event_name", "hit"}})),
					{}, hero);
			EXPECT_NEAR(time_until("Done", rate), 0.5, 1.01 / rate) << moment;
			EXPECT_EQ(heard().size(), 1u) << rate << " at " << moment;
			memdelete(machine);
		}
	}
}

TEST_F(ClipsTest, AQuickSpriteThatEndsItsStateStillTellsItsLastFrame) {
	AnimatedSprite2D *const sprite = add<AnimatedSprite2D>("Sprite");
	sprite->set_sprite_frames(chopping(false));
	// Five pictures at 50 a second last 0.1 seconds. At 20 frames a second some are skipped
	// between two looks, and the last, number 4, may be among them.
	sprite->set_speed_scale(5);
	play_until_done(Array::make(make("SCPlaySpriteAnimationAction", {{"animation_name", "chop"}}),
							make("SCAnimationEventAction", {{"at", 4}, {"measured_in", 1}, {"event_name", "chopped"}})),
			{}, sprite);
	EXPECT_NEAR(time_until("Done", 20), 0.1, 0.051);
	EXPECT_EQ(heard().size(), 1u);
}

TEST_F(ClipsTest, AFootstepWithAStateOfItsOwnIsHeardOnce) {
	Node2D *const drawn = add<Node2D>("Drawn");
	AnimatedSprite2D *const sprite = add<AnimatedSprite2D>("Sprite", drawn);
	sprite->set_sprite_frames(chopping(true));
	// Both are started outside of the states, so going back to "Walking" doesn't begin them anew.
	sprite->play("chop");
	player->play("walk");
	for (const double rate : rates) {
		for (Node *const walker : {(Node *)hero, (Node *)drawn}) {
			const bool is_clip = walker == hero;
			const Ref<Resource> step = make("SCAnimationEventAction",
					{{"at", is_clip ? 0.5 : 3.0}, {"measured_in", !is_clip}, {"event_name", "step"}});
			// The event itself leads out of the state and straight back, while the clip or picture
			// may still be at the same moment. The freshly entered action mustn't tell it a second
			// time.
			play_states(Array::make(state("Walking", Array::make(step), Array::make(transition("step", "Stepping"))),
								state("Stepping", Array(), Array::make(transition("FINISHED", "Walking")))),
					{}, walker);
			run_at(rate, is_clip ? 3 : 1.5);
			// Three rounds each: three seconds of a clip of one second, or 1.5 seconds of a sprite
			// that needs 0.5.
			EXPECT_EQ(heard().size(), 3u) << rate << (is_clip ? " clip" : " sprite");
			memdelete(machine);
		}
	}
}

TEST_F(ClipsTest, ASpriteTellsItsFrame) {
	AnimatedSprite2D *sprite = add<AnimatedSprite2D>("Sprite");
	sprite->set_sprite_frames(chopping(false));
	const auto told_at = [&](double p_frame) {
		play(Array::make(make("SCAnimationEventAction", {{"at", p_frame}, {"measured_in", 1}, {"event_name", "chop"}})),
				{}, sprite);
		sprite->play("chop");
		// Picture 3 shows from 0.3 to 0.4 seconds, so the sprite is held in the middle of it and
		// then goes on with the same picture.
		run(0.35);
		sprite->pause();
		run(0.1);
		sprite->play("chop");
		run(0.4);
		const size_t told = heard().size();
		memdelete(machine);
		return told;
	};
	EXPECT_EQ(told_at(3), 1u) << "held while it shows";
	// 3.6 is rounded to 4, the last of the five pictures, while 7 lies beyond them and is never
	// reached.
	EXPECT_EQ(told_at(3.6), 1u) << "the last frame";
	EXPECT_EQ(told_at(7), 0u);
}

TEST_F(ClipsTest, AClipMayEndWhereItWasHeld) {
	play_until_done(Array::make(play_animation("blow", {{"backwards", true}})), {}, hero);
	// Played backwards, the clip begins at 0.5, which is where a forward run ends. Held there, it
	// could be taken for one that is over.
	do_once("SCStopAnimationAction", {{"mode", 1}});
	run(0.1);
	EXPECT_EQ(state_now(), "Trying") << "held in its first moment";
	// Forwards, from a script.
	player->play();
	EXPECT_NEAR(time_until("Done"), 0.5, 3.1 / 60);
}

// ---- Players that aren't ready yet ----

TEST_F(ClipsTest, AnAutoplayThatIsStillToBeginIsStoppedToo) {
	const struct {
		const char *kind;
		Settings settings;
		// What should be left showing: the autoplay's own animation after a plain stop or pause,
		// or the one that the action names.
		const char *shows;
	} cases[] = {{"SCStopAnimationAction", {{"mode", 0}}, "idle"}, {"SCStopAnimationAction", {{"mode", 1}}, "idle"},
			{"SCSeekAnimationAction", {{"animation_name", "blow"}, {"seconds", 0.2}, {"pause", true}}, "blow"},
			{"SCStopSpriteAnimationAction", {{"mode", 1}}, "rest"},
			{"SCStopSpriteAnimationAction", {{"mode", 4}, {"animation_name", "chop"}, {"frame", 3}}, "chop"}};
	const Ref<SpriteFrames> frames = chopping(false);
	frames->add_animation("rest");
	frames->add_frame("rest", Ref<Texture2D>());
	for (const auto &test : cases) {
		AnimationPlayer *const plays = memnew(AnimationPlayer);
		plays->add_animation_library("", clips);
		plays->set_autoplay("idle");
		AnimatedSprite2D *const drawn = memnew(AnimatedSprite2D);
		drawn->set_sprite_frames(frames);
		drawn->set_autoplay("rest");
		Node2D *const lamp = memnew(Node2D);
		// It begins before those that stand behind it are ready.
		lamp->add_child(new_machine(
				{{"template", design(Array::make(state("Broken", Array::make(make(test.kind, test.settings)))))}}));
		lamp->add_child(plays);
		lamp->add_child(drawn);
		root->add_child(lamp);
		run(0.1);
		const bool is_drawn = String(test.kind).contains("Sprite");
		EXPECT_FALSE(is_drawn ? drawn->is_playing() : plays->is_playing()) << test.kind;
		// A player that isn't playing has no current animation, so the assigned one is asked for,
		// which stays known after a stop.
		EXPECT_EQ(is_drawn ? String(drawn->get_animation()) : String(plays->get_assigned_animation()), test.shows)
				<< test.kind;
		memdelete(lamp);
	}
}

// ---- Whoever hears of a clip may do anything ----

TEST_F(ClipsTest, AClipThatBeginsMayFreeEverything) {
	const struct {
		const char *kind;
		Settings settings;
	} cases[] = {{"SCPlayAnimationAction", {{"animation_name", "blow"}}},
			{"SCPlayAnimationAction", {{"animation_name", "blow"}, {"when_moving", "walk"}}},
			{"SCSeekAnimationAction", {{"animation_name", "blow"}, {"seconds", 0.2}}},
			{"SCStopAnimationAction", {{"mode", 2}}}};
	for (const auto &test : cases) {
		// Either the player alone is freed or the body with everything under it.
		for (const bool frees_all : {false, true}) {
			Node2D *body = add<Node2D>("Body");
			give_player(body);
			clip("blow", 0.5);
			clip("walk", 0.5);
			player->play("blow");
			// Gives mode 2 something to resume. This happens before the signal is connected, so
			// the start here frees nothing.
			player->pause();
			const uint64_t id = player->get_instance_id();
			Node *freed = frees_all ? (Node *)body : player;
			// The signal comes while the action is still busy starting the clip, and the node is
			// gone at the end of that frame.
			player->connect("animation_started", doing([freed] { freed->queue_free(); }).unbind(1));
			play_until_done(Array::make(make(test.kind, test.settings)), {}, body);
			run(0.1);
			EXPECT_FALSE(ObjectDB::get_instance(id)) << test.kind;
			// When everything was freed the body is gone already; otherwise a state whose player
			// vanished must still come to its end.
			if (!frees_all) {
				EXPECT_EQ(state_now(), "Done") << test.kind;
				memdelete(body);
			}
		}
	}
}
