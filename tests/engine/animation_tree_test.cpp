// Trees that mix clips: shots over a walk, states with ways between them, and parameters by name.
#include "stage.h"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_node_animation.hpp>
#include <godot_cpp/classes/animation_node_blend2.hpp>
#include <godot_cpp/classes/animation_node_blend_tree.hpp>
#include <godot_cpp/classes/animation_node_one_shot.hpp>
#include <godot_cpp/classes/animation_node_state_machine.hpp>
#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_node_state_machine_transition.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/animation_tree.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

using namespace stage;

namespace {

using Transition = AnimationNodeStateMachineTransition;

// The player merely holds the clips, and the tree finds it by path and plays them. A test gives
// the tree a root from shooter() or jumper(), writes parameters or steers the playback object,
// lets frames pass and reads the parameters back. The clips have no tracks, so what is checked is
// timing and state, not poses.
class AnimationTrees : public Stage {
protected:
	AnimationTree *mixer = nullptr;

	void SetUp() override {
		Stage::SetUp();
		AnimationPlayer *player = add<AnimationPlayer>("Player");
		Ref<AnimationLibrary> library;
		library.instantiate();
		for (const auto &[name, length] : {std::pair("idle", 1.0), {"walk", 1.0}, {"shoot", 0.5}, {"land", 0.25}}) {
			Ref<Animation> clip;
			clip.instantiate();
			clip->set_length(length);
			// The clips of one second go round for ever; shoot and land come to an end, which the
			// shot and the ways that switch at the end wait for.
			clip->set_loop_mode(length == 1.0 ? Animation::LOOP_LINEAR : Animation::LOOP_NONE);
			library->add_animation(name, clip);
		}
		player->add_animation_library("", library);
		mixer = add<AnimationTree>("Tree");
		// The path starts at the tree itself, so the player has to stay its sibling. FilesHoldThem
		// moves both under one parent for that reason.
		mixer->set_animation_player(NodePath("../Player"));
	}
	static Ref<AnimationNodeAnimation> clip(const char *p_name) {
		Ref<AnimationNodeAnimation> node;
		node.instantiate();
		// The node keeps a name, not the clip, so it can be built without the player.
		node->set_animation(p_name);
		return node;
	}
	/// A shot over a walk, mixed with standing.
	static Ref<AnimationNodeBlendTree> shooter() {
		Ref<AnimationNodeBlendTree> nodes;
		nodes.instantiate();
		nodes->add_node("Idle", clip("idle"));
		nodes->add_node("Walk", clip("walk"));
		nodes->add_node("Shoot", clip("shoot"));
		nodes->add_node("Pace", memnew(AnimationNodeBlend2));
		Ref<AnimationNodeOneShot> shot;
		shot.instantiate();
		shot->set_fadeout_time(0.1);
		nodes->add_node("Shot", shot);
		// Input 0 of Pace is standing and input 1 walking, so a blend_amount of 0 gives idle
		// alone. Shot passes its input 0 through and lays input 1 over it while it is active.
		nodes->connect_node("Pace", 0, "Idle");
		nodes->connect_node("Pace", 1, "Walk");
		nodes->connect_node("Shot", 0, "Pace");
		nodes->connect_node("Shot", 1, "Shoot");
		// "output" is the node that every blend tree has from the start; what isn't connected to
		// it, directly or through others, isn't played.
		nodes->connect_node("output", 0, "Shot");
		return nodes;
	}
	// With the default advance mode a way is taken only by travel(). ADVANCE_MODE_AUTO takes it
	// unasked, once the condition holds if one is named; an empty name means no condition.
	static void way(const Ref<AnimationNodeStateMachine> &p_machine, const char *p_from, const char *p_to,
			Transition::SwitchMode p_switch, Transition::AdvanceMode p_advance = Transition::ADVANCE_MODE_ENABLED,
			const char *p_condition = "") {
		Ref<Transition> transition;
		transition.instantiate();
		transition->set_switch_mode(p_switch);
		transition->set_advance_mode(p_advance);
		transition->set_advance_condition(p_condition);
		p_machine->add_transition(p_from, p_to, transition);
	}
	/// Stands, jumps when asked to or when in the air, and lands for a quarter of a second.
	static Ref<AnimationNodeStateMachine> jumper() {
		Ref<AnimationNodeStateMachine> machine;
		machine.instantiate();
		machine->add_node("stand", clip("idle"));
		machine->add_node("jump", clip("shoot"));
		machine->add_node("land", clip("land"));
		machine->add_node("dance", clip("walk"));
		// "Start" is built into the machine. As this way is automatic, the machine gets to "stand"
		// without a call of start().
		way(machine, "Start", "stand", Transition::SWITCH_MODE_IMMEDIATE, Transition::ADVANCE_MODE_AUTO);
		way(machine, "stand", "jump", Transition::SWITCH_MODE_IMMEDIATE, Transition::ADVANCE_MODE_AUTO, "in_air");
		// Not automatic: a jump that in_air set off stays in "jump", while travel("land") passes
		// through once the shoot clip has ended.
		way(machine, "jump", "land", Transition::SWITCH_MODE_AT_END);
		way(machine, "land", "stand", Transition::SWITCH_MODE_AT_END, Transition::ADVANCE_MODE_AUTO);
		return machine;
	}
	// The playback object is a parameter of the tree, so its path follows the machine's place:
	// "parameters/playback" at the root, "parameters/Moves/playback" inside a node named Moves.
	Ref<AnimationNodeStateMachinePlayback> playback(const char *p_name) const { return mixer->get(p_name); }
	/// Seconds until it is no longer so, or 10.
	double seconds_while(const std::function<bool()> &p_so) const {
		double seconds = 0.0;
		// Asked before each frame, so the answer is 0 if it isn't so to begin with, and otherwise
		// a whole number of frames.
		while (p_so() && seconds < 10.0) {
			engine::iterate(FRAME);
			seconds += FRAME;
		}
		return seconds;
	}
};

} // namespace

TEST_F(AnimationTrees, ListTheirParameters) {
	mixer->set_tree_root(shooter());
	std::vector<std::string> names;
	const TypedArray<Dictionary> properties = mixer->get_property_list();
	for (const Dictionary property : properties) {
		if (const String name = property["name"]; name.begins_with("parameters/")) {
			names.push_back(name.utf8().get_data());
		}
	}
	// The order counts, too. The three clip nodes add no parameter here.
	EXPECT_EQ(names,
			(std::vector<std::string>{"parameters/Pace/blend_amount", "parameters/Shot/request",
					"parameters/Shot/active", "parameters/Shot/internal_active"}));
	EXPECT_EQ(mixer->get("parameters/Pace/blend_amount"), Variant(0.0));
	mixer->set("parameters/Pace/blend_amount", 0.5);
	// Another tree of the same nodes has values of its own, and a new node leaves those of the others alone.
	AnimationTree *other = add<AnimationTree>("Other");
	other->set_tree_root(mixer->get_tree_root());
	EXPECT_EQ(other->get("parameters/Pace/blend_amount"), Variant(0.0));
	// Both trees share this root, so the new node appears in both; the 0.5 set before must outlast
	// the change.
	Object::cast_to<AnimationNodeBlendTree>(mixer->get_tree_root().ptr())->add_node("New", memnew(AnimationNodeBlend2));
	EXPECT_EQ(mixer->get("parameters/Pace/blend_amount"), Variant(0.5));
	EXPECT_EQ(mixer->get("parameters/New/blend_amount"), Variant(0.0));
	// An unknown name gives an empty Variant, not 0.
	EXPECT_EQ(mixer->get("parameters/Gone/blend_amount"), Variant());
}

TEST_F(AnimationTrees, AShotIsActiveUntilItIsOver) {
	mixer->set_tree_root(shooter());
	const auto active = [&] { return (bool)mixer->get("parameters/Shot/active"); };
	// A request waits for the next frame, which acts on it and sets it back to 0. Reading 0
	// afterwards shows that it was taken.
	const auto ask = [&](AnimationNodeOneShot::OneShotRequest p_request) {
		mixer->set("parameters/Shot/request", p_request);
		idle();
		EXPECT_EQ(mixer->get("parameters/Shot/request"), Variant(0));
	};
	idle();
	EXPECT_FALSE(active());
	ask(AnimationNodeOneShot::ONE_SHOT_REQUEST_FIRE);
	EXPECT_TRUE(active());
	// The frame that fires starts the shot at its beginning, so its full half second is still
	// ahead.
	EXPECT_NEAR(seconds_while(active), 0.5, 1e-5);
	ask(AnimationNodeOneShot::ONE_SHOT_REQUEST_FIRE);
	ask(AnimationNodeOneShot::ONE_SHOT_REQUEST_ABORT);
	EXPECT_FALSE(active());
	ask(AnimationNodeOneShot::ONE_SHOT_REQUEST_FIRE);
	ask(AnimationNodeOneShot::ONE_SHOT_REQUEST_FADE_OUT);
	// The fade of 0.1 s begins in the very frame that takes the request, so one frame of it has
	// passed when the counting starts.
	EXPECT_NEAR(seconds_while(active), 0.1 - FRAME, 1e-5);
	mixer->set_active(false);
	mixer->set("parameters/Shot/request", AnimationNodeOneShot::ONE_SHOT_REQUEST_FIRE);
	run(1.0);
	EXPECT_FALSE(active()) << "a tree that is off doesn't listen";
}

TEST_F(AnimationTrees, StatesAreReachedAlongTheWays) {
	mixer->set_tree_root(jumper());
	const Ref<AnimationNodeStateMachinePlayback> moves = playback("parameters/playback");
	const auto state = [&] { return moves->get_current_node(); };
	idle();
	EXPECT_EQ(state(), StringName("stand"));
	moves->travel("land");
	// travel() only lays out the path; the state changes with the next frame.
	EXPECT_EQ(state(), StringName("stand"));
	idle();
	EXPECT_EQ(state(), StringName("jump"));
	// The path holds what is still ahead: "jump" has been reached, "land" is left until the shoot
	// clip ends after 0.5 s.
	EXPECT_EQ(moves->get_travel_path(), Array::make(StringName("land")));
	EXPECT_NEAR(seconds_while([&] { return state() == StringName("jump"); }), 0.5, 1e-5);
	EXPECT_TRUE(moves->get_travel_path().is_empty());
	EXPECT_NEAR(seconds_while([&] { return state() == StringName("land"); }), 0.25, 1e-5);
	// The way back is automatic and needs no travel().
	EXPECT_EQ(state(), StringName("stand"));

	moves->travel("dance");
	idle();
	// Without a path travel() goes straight to the state.
	EXPECT_EQ(state(), StringName("dance")) << "no way leads there";
	moves->start("stand");
	mixer->set("parameters/conditions/in_air", true);
	// One frame is enough for both: the machine starts in "stand" and at once takes the automatic
	// way, as in_air is true.
	idle();
	EXPECT_EQ(state(), StringName("jump"));
	moves->stop();
	// in_air is still true, but a stopped machine takes no way by itself.
	run(1.0);
	EXPECT_FALSE(moves->is_playing());
	moves->travel("nowhere");
	idle();
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(AnimationTrees, FilesHoldThem) {
	const Ref<AnimationNodeBlendTree> nodes = shooter();
	nodes->add_node("Moves", jumper());
	// Takes the place of Idle at this input, so the machine is now what the shot is laid over.
	nodes->connect_node("Pace", 0, "Moves");
	mixer->set_tree_root(nodes);
	mixer->set("parameters/Pace/blend_amount", 0.25);
	idle();
	EXPECT_EQ(playback("parameters/Moves/playback")->get_current_node(), StringName("stand"));

	Ref<PackedScene> scene;
	scene.instantiate();
	Node *hero = add<Node>("Hero");
	for (Node *part : {root->get_node<Node>("Player"), (Node *)mixer}) {
		root->remove_child(part);
		hero->add_child(part);
		// pack() saves just those nodes that the packed one owns, and an owner must be an
		// ancestor, so add_child() comes first.
		part->set_owner(hero);
	}
	ASSERT_EQ(scene->pack(hero), OK);
	ASSERT_EQ(ResourceSaver::get_singleton()->save(scene, "user://hero.tscn"), OK);
	// Without the cache the scene is read from the file, so what is checked below has really been
	// saved.
	scene = ResourceLoader::get_singleton()->load("user://hero.tscn", "", ResourceLoader::CACHE_MODE_IGNORE);
	Node *copy = scene->instantiate();
	root->add_child(copy);
	// From here on playback() asks the loaded tree.
	mixer = copy->get_node<AnimationTree>("Tree");
	EXPECT_EQ(mixer->get("parameters/Pace/blend_amount"), Variant(0.25));
	idle();
	EXPECT_EQ(playback("parameters/Moves/playback")->get_current_node(), StringName("stand"));
	mixer->set("parameters/Shot/request", AnimationNodeOneShot::ONE_SHOT_REQUEST_FIRE);
	idle();
	EXPECT_EQ(mixer->get("parameters/Shot/active"), Variant(true));
}
