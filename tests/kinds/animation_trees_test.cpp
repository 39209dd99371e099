// Set Tree Parameter, Travel To and the Playing condition: what an AnimationTree is told and where it is led.
#include "clip_stage.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animation_node_animation.hpp>
#include <godot_cpp/classes/animation_node_blend2.hpp>
#include <godot_cpp/classes/animation_node_blend_tree.hpp>
#include <godot_cpp/classes/animation_node_one_shot.hpp>
#include <godot_cpp/classes/animation_node_state_machine.hpp>
#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_node_state_machine_transition.hpp>
#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/texture2d.hpp>

#include "media.h"

using namespace stage;

// Plays real animation trees on a hero and checks what actions and conditions make of them. SetUp
// gives the hero a player with three clips and a tree without a root; a test then calls blend or
// states, or sets a root of its own, before it plays a machine. The tree outlives the machines
// within a test, so what one machine did to it is still there for the next unless the test resets
// it. Expected times follow from the lengths of the clips and the frame rate.
class AnimationTreesTest : public ClipStage {
protected:
	AnimationTree *moves = nullptr;

	void SetUp() override {
		ClipStage::SetUp();
		give_player(hero);
		// The lengths matter: idle and run loop and have no end, while blow lasts 0.5 seconds,
		// which is the time that the tests wait for.
		clip("idle", 1, Animation::LOOP_LINEAR);
		clip("run", 1, Animation::LOOP_LINEAR);
		clip("blow", 0.5);
		moves = add<AnimationTree>("Moves", hero);
		// The path starts from the tree itself, whose sibling the player is.
		moves->set_animation_player(NodePath("../AnimationPlayer"));
	}
	static Ref<AnimationNodeAnimation> plays(const char *p_clip) {
		Ref<AnimationNodeAnimation> node;
		node.instantiate();
		node->set_animation(p_clip);
		return node;
	}
	/// A blend of idle and run, with a blow as a OneShot on top.
	void blend() {
		Ref<AnimationNodeBlendTree> top;
		top.instantiate();
		Ref<AnimationNodeBlend2> mix;
		mix.instantiate();
		Ref<AnimationNodeOneShot> attack;
		attack.instantiate();
		// These names become part of the parameters' paths: Mix gives Mix/blend_amount, and Attack
		// gives Attack/request.
		top->add_node("Idle", plays("idle"));
		top->add_node("Run", plays("run"));
		top->add_node("Blow", plays("blow"));
		top->add_node("Mix", mix);
		top->add_node("Attack", attack);
		// Input 0 is what a blend amount of 0 plays and input 1 what an amount of 1 plays, so the
		// amount goes from idle to run.
		top->connect_node("Mix", 0, "Idle");
		top->connect_node("Mix", 1, "Run");
		// A OneShot passes its input 0 through and plays its input 1 on top once it is fired.
		top->connect_node("Attack", 0, "Mix");
		top->connect_node("Attack", 1, "Blow");
		top->connect_node("output", 0, "Attack");
		moves->set_tree_root(top);
	}
	/// From Idle by way of Set Off to Run, and a Blow that nothing leads to.
	static Ref<AnimationNodeStateMachine> ways_to_run() {
		Ref<AnimationNodeStateMachine> top;
		top.instantiate();
		const std::pair<const char *, const char *> all[] = {
				{"Idle", "idle"}, {"Set Off", "blow"}, {"Run", "run"}, {"Blow", "blow"}};
		for (const auto &[name, plays_clip] : all) {
			top->add_node(name, plays(plays_clip));
		}
		// Each way gets a transition of its own, since the modes differ from one to the next.
		const auto lead = [&](const char *p_from, const char *p_to,
								  AnimationNodeStateMachineTransition::SwitchMode p_switch,
								  AnimationNodeStateMachineTransition::AdvanceMode p_advance) {
			Ref<AnimationNodeStateMachineTransition> way;
			way.instantiate();
			way->set_switch_mode(p_switch);
			way->set_advance_mode(p_advance);
			top->add_transition(p_from, p_to, way);
		};
		using Way = AnimationNodeStateMachineTransition;
		// Taken by itself, so the machine stands in Idle soon after the tree starts.
		lead("Start", "Idle", Way::SWITCH_MODE_IMMEDIATE, Way::ADVANCE_MODE_AUTO);
		// An enabled way is open to travel but isn't taken by itself. Were it automatic, Idle
		// would be left before a test asked for it.
		lead("Idle", "Set Off", Way::SWITCH_MODE_IMMEDIATE, Way::ADVANCE_MODE_ENABLED);
		// Leaves by itself, but only once the clip of Set Off is over, so Run is reached 0.5
		// seconds after Idle was left.
		lead("Set Off", "Run", Way::SWITCH_MODE_AT_END, Way::ADVANCE_MODE_AUTO);
		return top;
	}
	void states() {
		moves->set_tree_root(ways_to_run());
		// Gives the tree time to go from Start to Idle, where the tests begin.
		run(0.1);
	}
	Ref<AnimationNodeStateMachinePlayback> playback() { return moves->get("parameters/playback"); }

	bool is_so(const Settings &p_question, Node *p_self = nullptr) {
		// The machine has no states' work to do; it is there to be asked. It is freed afterwards,
		// so each question meets a new machine that remembers nothing of the last one.
		play(Array(), {}, p_self ? p_self : hero);
		const Ref<Resource> condition = make("SCPlayingCondition", p_question);
		const bool answer = machine->call("ask", condition, -1);
		memdelete(machine);
		return answer;
	}
};

TEST_F(AnimationTreesTest, TheirLinesAndSettings) {
	const char *const set = "SCSetTreeParameterAction", *const playing = "SCPlayingCondition";
	const Variant shot = "Attack/request";
	// The odd rows are the edges: a request of 5 gives an empty line, a wait is mentioned for
	// firing but not for fading out, and 0.125 is rounded up from 12.5 to 13%.
	expect_summaries({
			{set, {}, "blend_position = 0"},
			{set, {{"value_variable", "speed"}, {"tree_path", NodePath("../Tree")}}, "blend_position = speed on Tree"},
			{set, {{"kind", 1}, {"direction", Vector2(1, 0)}}, "blend_position = (1.0, 0.0)"},
			{set, {{"kind", 2}, {"parameter", "conditions/jumps"}, {"value_variable", "speed"}},
					"conditions/jumps = true"},
			{set, {{"kind", 3}, {"parameter", shot}, {"wait_for_end", true}}, "Fire Attack, and wait for its end"},
			{set, {{"kind", 3}, {"parameter", "request"}, {"request", 2}, {"wait_for_end", true}}, "Fade Out request"},
			{set, {{"kind", 3}, {"parameter", shot}, {"request", 5}}, ""},
			{"SCTravelToAction", {{"animation_state", "Run"}, {"tree_path", NodePath("../Robot")}},
					"Play Run on Robot"},
			{playing, {}, "Animation is playing"},
			{playing, {{"test", 2}, {"fraction", 0.125}}, "Clip is 13% through"},
			{playing, {{"test", 3}, {"animation_name", "chop"}}, "The sprite is playing chop"},
	});
	expect_shown({
			{set, {}, "tree_path parameter kind value value_variable smoothing"},
			{set, {{"kind", 1}}, "tree_path parameter kind direction direction_variable smoothing"},
			{set, {{"kind", 2}}, "tree_path parameter kind condition"},
			{set, {{"kind", 3}}, "tree_path parameter kind request wait_for_end"},
			{set, {{"kind", 3}, {"request", 1}}, "tree_path parameter kind request"},
			{playing, {{"test", 0}}, "test node_path state_machine animation_name"},
			{playing, {{"test", 2}}, "test node_path animation_name fraction"},
			{playing, {{"test", 5}}, "test"},
	});
	const auto kind_for = [&](const char *p_path, const Variant &p_held) {
		return (int)make(set)->call("kind_for", p_path, p_held);
	};
	// The type of the held value counts before the path: an int at a path ending in request is a
	// request, but a bool at the same path stays a condition.
	EXPECT_EQ(kind_for("Attack/request", 0), 3);
	EXPECT_EQ(kind_for("Locomotion/blend_position", 0), 0);
	EXPECT_EQ(kind_for("Attack/request", true), 2);
}

TEST_F(AnimationTreesTest, ABlendReachesItsGoal) {
	blend();
	const auto amount = [&] { return (double)moves->get("parameters/Mix/blend_amount"); };
	// A smoothing of 2 moves the amount by 2 per second: 0.25 seconds bring it from 0 to 0.5.
	// Another 0.35 would make 1.2, but it has to stop at the wanted 1.
	const Settings eased = {{"parameter", "Mix/blend_amount"}, {"value_variable", "wanted"}, {"smoothing", 2}};
	for (const double rate : {20, 60, 240}) {
		// The last round left the amount at 1.
		moves->set("parameters/Mix/blend_amount", 0);
		play(Array::make(make("SCSetTreeParameterAction", eased)), {{"wanted", 1.0}}, hero);
		run_at(rate, 0.25);
		// One frame moves the amount by 2 / rate, so the tolerance is about one frame: 0.105 at 20
		// frames per second.
		EXPECT_NEAR(amount(), 0.5, 2.1 / rate) << rate;
		run_at(rate, 0.35);
		EXPECT_DOUBLE_EQ(amount(), 1) << rate;
		memdelete(machine);
	}
	Settings once = eased;
	// Run once, the action has no later frames to ease in, so the value has to be there at once,
	// without any run.
	once.push_back({"run_mode", 0});
	play(Array::make(make("SCSetTreeParameterAction", once)), {{"wanted", 0.25}}, hero);
	EXPECT_DOUBLE_EQ(amount(), 0.25);
}

TEST_F(AnimationTreesTest, AStateEndsWithItsOneShot) {
	blend();
	const Settings fire = {{"parameter", "Attack/request"}, {"kind", 3}, {"wait_for_end", true}};
	for (const double rate : {20, 60, 240}) {
		play_until_done(Array::make(make("SCSetTreeParameterAction", fire)), {}, hero);
		// The blow takes 0.5 seconds; about three frames are allowed for starting it and for
		// noticing its end.
		EXPECT_NEAR(time_until("Done", rate), 0.5, 3.1 / rate) << rate;
	}
	// The request will not be taken up, so a state that waited for the shot to begin would hang
	// here.
	moves->set_active(false);
	play_until_done(Array::make(make("SCSetTreeParameterAction", fire)), {}, hero);
	EXPECT_LE(time_until("Done"), 0.1) << "A tree that is off plays nothing.";
}

TEST_F(AnimationTreesTest, AJourneyEndsWhereverItLeads) {
	states();
	const auto travel = [&](const char *p_state) {
		play_until_done(
				Array::make(make("SCTravelToAction", {{"animation_state", p_state}, {"wait_for_arrival", true}})), {},
				hero);
	};
	travel("Run");
	// Idle is left at once and Set Off plays for 0.5 seconds. The arrival in Run ends the state,
	// give or take four frames.
	EXPECT_NEAR(time_until("Done"), 0.5, 4.0 / 60);
	EXPECT_EQ(String(playback()->get_current_node()), "Run");

	// Jumps there without a transition, which puts the tree back to where the first journey began.
	playback()->start("Idle");
	run(0.1);
	travel("Run");
	run(0.1);
	// After 0.1 seconds the journey is still in Set Off. No way leads on from Blow, so Run can't
	// be reached any more, and the wait must end all the same.
	playback()->start("Blow");
	EXPECT_LE(time_until("Done"), 0.1) << "led elsewhere";

	playback()->start("Idle");
	run(0.1);
	moves->set_active(false);
	travel("Run");
	EXPECT_LE(time_until("Done"), 0.1) << "off";
	EXPECT_TRUE(warnings.empty());
}

TEST_F(AnimationTreesTest, AStateBeginsAnewOnlyWhereThatIsWanted) {
	states();
	for (const bool restarts : {false, true}) {
		playback()->start("Set Off");
		// Set Off lasts 0.5 seconds and 0.3 of them are over when the action comes. After 0.3 more
		// it has ended and led to Run, unless the action began it anew: then it is only 0.3 in.
		run(0.3);
		play(Array::make(make("SCTravelToAction", {{"animation_state", "Set Off"}, {"restart_if_playing", restarts}})),
				{}, hero);
		run(0.3);
		EXPECT_EQ(String(playback()->get_current_node()), restarts ? "Set Off" : "Run");
	}
}

TEST_F(AnimationTreesTest, AStateMachineInsideTheTreeIsFoundByItsName) {
	Ref<AnimationNodeBlendTree> top;
	top.instantiate();
	// The name of the node in the blend tree is what the setting state_machine refers to.
	top->add_node("Legs", ways_to_run());
	top->connect_node("output", 0, "Legs");
	moves->set_tree_root(top);
	run(0.1);
	const Ref<Resource> travel = make("SCTravelToAction", {{"state_machine", "Legs"}, {"animation_state", "Blow"}});
	const Ref<AnimationNodeStateMachinePlayback> legs = travel->call("playback_of", moves, "Legs");
	ASSERT_TRUE(legs.is_valid());
	EXPECT_EQ(travel->call("playback_of", moves, "Arms").get_validated_object(), nullptr);
	play(Array::make(travel), {}, hero);
	run(0.05);
	// Nothing leads to Blow, so travelling has to jump there.
	EXPECT_EQ(String(legs->get_current_node()), "Blow");

	// The same action is changed and played again; its warning is expected on entering, before any
	// frame has run.
	travel->set("animation_state", "Fly");
	play(Array::make(travel), {}, hero);
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(AnimationTreesTest, SayWhatTheyMiss) {
	// Seen from the machine, which lies under Self: up to Self, up to the root, and down to the
	// hero.
	const Variant path = NodePath("../../Hero/Moves");
	const char *const set = "SCSetTreeParameterAction", *const travel = "SCTravelToAction";
	// A blend tree has no playback at its top, which this complaint needs. The ones after states()
	// need a state machine there instead.
	blend();
	expect_complaints({{travel, {{"tree_path", path}, {"animation_state", "Run"}},
			"Travel To on Machine: Moves has no state machine called StateMachine to travel in."}});
	// The complaints before leave their last warning in the list.
	warnings.clear();
	play(Array::make(make(set, {{"parameter", "Mix/blend_amount"}, {"kind", 2}})), {}, hero);
	run(0.1);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Set Tree Parameter on Machine: Mix/blend_amount holds a float, not a bool"));

	states();
	expect_complaints({
			{set, {{"run_mode", 0}}, "Set Tree Parameter on Machine: there is no AnimationTree here to set."},
			{set, {{"tree_path", path}, {"parameter", "speed"}},
					"Set Tree Parameter on Machine: Moves has no parameter called speed"},
			{travel, {}, "Travel To on Machine: there is no AnimationTree at or under Self."},
			{travel, {{"tree_path", NodePath("../../Hero")}}, "Travel To on Machine: Hero is not an AnimationTree."},
			{travel, {{"tree_path", path}}, "Travel To on Machine has no state to travel to."},
			{travel, {{"tree_path", path}, {"animation_state", "Fly"}},
					"Travel To on Machine: the animation tree has no state called \"Fly\""},
	});
}

TEST_F(AnimationTreesTest, WhatIsPlaying) {
	// The order is that of the condition's test setting, so these stand for 0 to 4.
	enum { TREE, PLAYER, FRACTION, SPRITE, SOUND };
	states();
	EXPECT_TRUE(is_so({{"test", TREE}, {"animation_name", "Idle"}}));
	EXPECT_FALSE(is_so({{"test", TREE}, {"animation_name", "Run"}}));
	// From here on the player is asked about alone, without a tree that drives it.
	moves->set_active(false);

	const auto past = [&](const char *p_clip = "") { return is_so({{"test", FRACTION}, {"animation_name", p_clip}}); };
	EXPECT_FALSE(past()) << "Nothing was played yet.";
	player->play("blow");
	EXPECT_TRUE(is_so({{"test", PLAYER}, {"animation_name", "blow"}}));
	EXPECT_FALSE(is_so({{"test", PLAYER}, {"animation_name", "run"}}));
	// 0.4 of 0.5 seconds is 80%, short of the fraction that the condition has by default; 0.46
	// below is 92% and past it.
	player->seek(0.4);
	player->pause();
	EXPECT_FALSE(past()) << "held before it";
	player->play();
	player->seek(0.46);
	EXPECT_TRUE(past());
	EXPECT_FALSE(past("run"));
	// Runs over the end at 0.5. An ended or stopped clip still counts as past the fraction, though
	// the player no longer counts as playing.
	run(0.1);
	EXPECT_TRUE(past("blow")) << "ended";
	EXPECT_FALSE(is_so({{"test", PLAYER}}));
	player->stop();
	EXPECT_TRUE(past());

	// The horn lies two levels below the hero and is found; the sprite further down lies as deep
	// and isn't, which brings a warning.
	AudioStreamPlayer3D *horn = add<AudioStreamPlayer3D>("Horn", add<Node3D>("Car", hero));
	EXPECT_FALSE(is_so({{"test", SOUND}}));
	horn->set_stream(sound_of(1));
	horn->play();
	EXPECT_TRUE(is_so({{"test", SOUND}}));

	EXPECT_TRUE(warnings.empty());
	AnimatedSprite2D *sprite = add<AnimatedSprite2D>("Sprite", add<Node2D>("Arm", hero));
	EXPECT_FALSE(is_so({{"test", SPRITE}})) << "It lies too deep.";
	EXPECT_EQ(warnings.size(), 1u);
	Ref<SpriteFrames> frames;
	frames.instantiate();
	frames->add_animation("chop");
	frames->add_frame("chop", Ref<Texture2D>());
	sprite->set_sprite_frames(frames);
	sprite->play("chop");
	// Now the machine is on the sprite itself, so there is nothing to search for.
	EXPECT_TRUE(is_so({{"test", SPRITE}, {"animation_name", "chop"}}, sprite));
	EXPECT_FALSE(is_so({{"test", SPRITE}, {"animation_name", "saw"}}, sprite));
}
