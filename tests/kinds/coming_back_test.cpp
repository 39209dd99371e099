// What players did in a level is still so when they come back: from another scene, by loading it, and on the next day.
#include "bodies_stage.h"
#include "common/files.h"
#include "common/nodes.h"
#include "items_stage.h"
#include "media.h"
#include "sc_native_actions.h"
#include "saves_stage.h"
#include "script_stage.hpp"
#include "world/body_notes.h"
#include "world/facing.h"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/option_button.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/world_environment.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/audio_effect_reverb.hpp>
#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/pin_joint2d.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>

using namespace stage;

class ComingBackTest : public ItemsStage<SavingScenesTest> {
protected:
	static constexpr const char *LEVEL = "res://level.tscn";
	std::vector<Ref<Resource>> sounds;

	void TearDown() override {
		ItemsStage::TearDown();
		sounds.clear();
	}

	/// One that lies in the project.
	Ref<AudioStreamWAV> sound(const char *p_path, double p_seconds, bool p_loops = false) {
		const Ref<AudioStreamWAV> made = sound_of(p_seconds);
		made->set_loop_mode(p_loops ? AudioStreamWAV::LOOP_FORWARD : AudioStreamWAV::LOOP_DISABLED);
		made->take_over_path(p_path);
		sounds.push_back(made);
		return made;
	}

	static Node *level() {
		Node *top = put("Level");
		return top;
	}
	/// A node with a machine that does this in its second state, from which nothing leads on.
	template <typename T>
	static T *does(const char *p_name, Node *p_level, const Array &p_actions, const Array &p_variables = Array()) {
		T *node = memnew(T);
		node->set_name(p_name);
		Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		machine->set_name("Machine");
		machine->set("template",
				design(Array::make(state("Before", Array(), Array::make(transition("go", "After"))),
							   state("After", p_actions)),
						p_variables));
		node->add_child(machine);
		p_level->add_child(node);
		return node;
	}
	static Ref<Resource> says(const char *p_words) {
		const Ref<Resource> line = of_add_on("conversation_line.gd")->call("new"),
							talk = of_add_on("conversation.gd")->call("new");
		line->set("words", p_words);
		Array(talk->get("lines")).push_back(line);
		return make("SCStartDialogueAction", {{"conversation", talk}});
	}
	static void talking_box(Node *p_level) {
		below(p_level, "PanelContainer", "Box", {{"script", of_add_on("dialogue_box.gd")}});
	}
	static Ref<Script> of_add_on(const char *p_name) {
		return ResourceLoader::get_singleton()->load(String("res://addons/tallowmere/runtime/") + p_name);
	}
	void enter(Node *p_level) {
		put("Hero", p_level, Vector2(), hero_design);
		file(LEVEL, p_level);
		change(LEVEL);
	}
	/// For another level in the same test.
	void forget_level() {
		change(TITLE);
		std::erase_if(files, [](const Ref<PackedScene> &each) { return each->get_path() == LEVEL; });
	}
	void go() {
		for (const Variant &each : scene()->find_children("Machine", "SCMachine", true, false)) {
			each.get_validated_object()->call("send_event", "go");
		}
		run(0.05);
	}
	void leave_no_machine(const char *p_kind, const Settings &p_settings) {
		const Variant helper = act(p_kind, p_settings);
		if (Node *still_there = Object::cast_to<Node>(helper.get_validated_object())) {
			EXPECT_EQ(heard(), Words({"worked"}));
			memdelete(still_there);
		}
	}
	void save() { leave_no_machine(SAVING, doing(SAVE_THE_SCENE)); }
	void load() { leave_no_machine(SAVING, doing(LOAD_THE_SCENE)); }

	/// Shows the panel beside it while the game is paused.
	static Ref<Resource> pause_menu() {
		const NodePath panel("../../Panel");
		const Ref<Resource> hide = make("SCSetVisibleAction", {{"node_path", panel}, {"what", 1}}),
							show = make("SCSetVisibleAction", {{"node_path", panel}}),
							pause = make("SCPauseGameAction", {{"keep_running_path", panel}}),
							resume = make("SCPauseGameAction", {{"what", 1}});
		return design(Array::make(state("Shut", Array::make(hide), Array::make(transition("open", "Open"))),
				state("Open", Array::make(show, pause), Array::make(transition("shut", "Resuming"))),
				state("Resuming", Array::make(resume), Array::make(transition("FINISHED", "Shut")))));
	}

	/// spoil: what happens before the saved scene is loaded into the running one.
	template <typename F>
	void expect_each_time(
			F &&p_expect, const std::function<void()> &p_spoil = [] {}) {
		save();
		change(CAVE);
		change(LEVEL);
		p_expect("after a visit");
		p_spoil();
		load();
		p_expect("loaded into the running scene");
		change(TITLE);
		change(LEVEL);
		load();
		p_expect("loaded the next day");
	}
};

class FreshComingBackTest : public ComingBackTest {};

TEST_F(ComingBackTest, WhatStatesHaveChangedIsSo) {
	const Transform3D fallen(Basis(Vector3(1, 0, 0), 1.5), Vector3(1, 2, 3));
	const struct {
		const char *path;
		const char *property;
		Variant now;
	} things[] = {{"Boulder", "freeze", true}, {"Crate", "mass", 7.0}, {"Rope", "node_b", NodePath()},
			{"Sign", "text", "Closed"}, {"Mill", "speed_scale", 3.0}, {"Giant", "scale", Vector2(2, 2)},
			{"Bat", "up_direction", Vector2(0, 1)}, {"Bat", "scale", Vector2(1, -1)}, {"Bat", "z_index", 4},
			{"Statue", "transform", fallen}, {"Ghost", "visible", false},
			{"Sign", "theme_override_colors/font_color", Color(1, 0, 0)},
			{"Sign", "theme_override_constants/outline_size", Variant()},
			{"Choice", "theme_override_colors/font_color", Color(0, 1, 0)}};
	Node *top = level();
	does<RigidBody2D>("Boulder", top, Array::make(make("SCFreezeAction")));
	does<RigidBody2D>("Crate", top, Array::make(make("SCSetBodyPropertiesAction", {{"value", 7.0}})));
	does<PinJoint2D>("Rope", top, Array::make(make("SCSetJointAction", {{"change", 1}})))
			->set_node_b(NodePath("../Crate"));
	does<Label>("Sign", top,
			Array::make(make("SCSetTextAction", {{"text", "Closed"}}),
					make("SCSetPropertyAction",
							{{"property", "theme_override_colors/font_color"}, {"value", Color(1, 0, 0)}})));
	does<OptionButton>("Choice", top,
			Array::make(make("SCSetPropertyAction",
					{{"property", "theme_override_colors/font_color"}, {"value", Color(0, 1, 0)}})));
	does<Node2D>("Ghost", top, Array::make(make("SCSetVisibleAction", {{"what", 2}, {"fade_seconds", 0.01}})));
	does<AnimationPlayer>("Mill", top, Array::make(make("SCSetAnimationSpeedAction", {{"speed_scale", 3.0}})));
	does<Node2D>("Giant", top, Array::make(make("SCScaleToAction", {{"to", Vector2(2, 2)}, {"duration", 0}})));
	does<CharacterBody2D>("Bat", top,
			Array::make(make("SCSetGravityAction", {{"change", 1}, {"turn_picture", true}, {"reset_on_exit", false}}),
					make("SCSetPropertyAction", {{"property", "z_index"}, {"value", 4}})));
	does<Node3D>("Statue", top, Array());
	TileMapLayer *ground = memnew(TileMapLayer);
	ground->set_name("Ground");
	ground->set_cell(Vector2i(1, 1), 0, Vector2i());
	top->add_child(ground);
	GridMap *house = memnew(GridMap);
	house->set_name("House");
	top->add_child(house);
	enter(top);
	go();
	in_scene("Ground")->call("set_cell", Vector2i(-3, 2), 1, Vector2i(4, 5), 6);
	in_scene("Ground")->call("erase_cell", Vector2i(1, 1));
	in_scene("House")->call("set_cell_item", Vector3i(-1, 0, 2), 5, 10);
	in_scene("Statue")->set("transform", fallen);
	const auto expect = [&](const char *how) {
		run(0.05);
		for (const auto &each : things) {
			EXPECT_EQ(in_scene(each.path)->get(each.property), each.now)
					<< each.path << " " << each.property << " " << how;
		}
		EXPECT_EQ(in_scene("Ground")->call("get_used_cells"), Variant(Array::make(Vector2i(-3, 2)))) << how;
		EXPECT_EQ(in_scene("Ground")->call("get_cell_atlas_coords", Vector2i(-3, 2)), Variant(Vector2i(4, 5))) << how;
		EXPECT_EQ(in_scene("House")->call("get_cell_item", Vector3i(-1, 0, 2)), Variant(5)) << how;
		EXPECT_EQ(in_scene("House")->call("get_cell_item_orientation", Vector3i(-1, 0, 2)), Variant(10)) << how;
	};
	expect("at first");
	expect_each_time(expect, [&] {
		in_scene("Boulder")->set("freeze", false);
		in_scene("Sign")->set("text", "Open");
		in_scene("Sign")->set("theme_override_constants/outline_size", 5);
		in_scene("House")->call("clear");
	});
}

TEST_F(ComingBackTest, SoundsAreAsLoudAsTheyWereToBeWhenTheirSceneWasLeft) {
	Node *top = level();
	does<AudioStreamPlayer2D>("Wind", top, Array::make(make("SCStopSoundAction", {{"fade_seconds", 1.0}})))
			->set_volume_db(-6);
	does<AudioStreamPlayer2D>("Mill", top,
			Array::make(make("SCSetVolumeAction", {{"what", 0}, {"volume_db", -20.0}, {"over_seconds", 1.0}})));
	enter(top);
	go();
	run(0.4);
	EXPECT_LT((double)in_scene("Wind")->get("volume_db"), -12);
	EXPECT_GT((double)in_scene("Mill")->get("volume_db"), -15);
	expect_each_time([&](const char *how) {
		EXPECT_NEAR((double)in_scene("Wind")->get("volume_db"), -6, 0.01) << how;
		EXPECT_NEAR((double)in_scene("Mill")->get("volume_db"), -20, 0.01) << how;
	});
}

TEST_F(ComingBackTest, WhatWasDoneOnceIsntDoneAgain) {
	const Ref<AudioStream> creak = sound("res://creak.wav", 0.5), fanfare = sound("res://fanfare.wav", 0.5);
	const Ref<Resource> gives =
			make("SCSetVariableAction", {{"variable_name", "coins"}, {"operation", 1}, {"value", 5}});
	const Ref<Resource> waits = make("SCWaitAction", {{"seconds", 60.0}});
	const Ref<Resource> late = make("SCSetVariableAction",
			{{"variable_name", "coins"}, {"operation", 1}, {"value", 100}, {"wait_for_previous", true}});
	Node *top = level();
	const Ref<Resource> writes = make("SCWriteFileAction", {{"file", "user://log.txt"}, {"text", "x"}, {"mode", 1}});
	does<Node2D>("Lever", top, Array::make(make("SCPlaySoundAction", {{"stream", creak}}), gives, writes, waits, late),
			Array::make(variable("coins", 0)));
	// Once a minute.
	Node *frog = does<Node2D>("Frog", top,
			Array::make(
					make("SCHurtAction"), make("SCHurtAction", {{"run_mode", EVERY_FRAME}, {"update_interval", 60.0}})),
			Array::make(variable("health", 10)));
	Node *hurt_box = memnew(Node);
	hurt_box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	hurt_box->set("invincibility_time", 0.0);
	frog->add_child(hurt_box);
	put("Horn", top, Vector2(),
			design(Array::make(state("Playing", Array::make(make("SCPlaySoundAction", {{"stream", fanfare}}))))));
	enter(top);
	go();
	const auto count_sounds = [&] {
		int count = 0;
		for (const Variant &each : scene()->find_children("*", "AudioStreamPlayer2D", true, false)) {
			count += each.get_validated_object()->call("is_playing") ? 1 : 0;
		}
		return count;
	};
	ASSERT_EQ(count_sounds(), 2);
	run(3);
	ASSERT_EQ(count_sounds(), 0);
	expect_each_time([&](const char *how) {
		EXPECT_EQ(count_sounds(), 0) << how;
		EXPECT_EQ(state_of("Lever"), "After") << how;
		EXPECT_EQ(held("Lever", "coins"), Variant(5)) << how;
		EXPECT_EQ(FileAccess::get_file_as_string("user://log.txt").strip_edges(), "x") << how;
		EXPECT_EQ(held("Frog", "health"), Variant(8)) << how;
	});
}

TEST_F(ComingBackTest, TheSceneShowsItselfAndPlaysItsSong) {
	const Ref<AudioStream> village = sound("res://village.wav", 9, true), boss = sound("res://boss.wav", 9, true),
						   cave = sound("res://cave.wav", 9, true), fanfare = sound("res://fanfare.wav", 0.5);
	const auto plays = [](const Ref<AudioStream> &song) {
		return make("SCPlayMusicAction", {{"music", song}, {"fade_seconds", 0}});
	};
	const Array begins = Array::make(make("SCFadeScreenAction", {{"fade", 1}, {"fade_seconds", 0.2}}), plays(village),
			make("SCPlaySoundAction", {{"stream", fanfare}}));
	Node *top = level();
	// The boss comes first, so that the village could drown him out.
	does<Node2D>("Boss", top, Array::make(plays(boss)));
	put("Guide", top, Vector2(),
			design(Array::make(state("Beginning", begins, Array::make(transition("FINISHED", "Waiting"))),
					state("Waiting", Array::make(plays(village))))));
	enter(top);
	const auto song = [&] {
		Node *player = root->get_node_or_null(NodePath("TallowMereMusic"));
		return player ? String(Object::cast_to<Resource>(player->get("music").get_validated_object())->get_path())
					  : String();
	};
	const auto is_black = [&] {
		Node *layer = root->get_node_or_null(NodePath("TallowMereScreenFade"));
		return layer && (bool)layer->get("visible");
	};
	const auto expect_song = [&](const char *expected) {
		return [&, expected](const char *how) {
			run(0.5);
			EXPECT_EQ(song(), expected) << how;
			EXPECT_FALSE(is_black()) << how;
			EXPECT_EQ(state_of("Guide"), "Waiting") << how;
			EXPECT_TRUE(in_scene("Guide")->find_children("*", "AudioStreamPlayer2D", true, false).is_empty()) << how;
			// So the cave's door leaves it.
			act("SCFadeScreenAction", {{"fade", 0}, {"fade_seconds", 0}});
			memdelete(machine);
			act("SCPlayMusicAction", {{"music", cave}, {"fade_seconds", 0}});
			memdelete(machine);
		};
	};
	run(1);
	ASSERT_EQ(song(), "res://village.wav");
	expect_each_time(expect_song("res://village.wav"));
	send("Boss", "go");
	ASSERT_EQ(song(), "res://boss.wav");
	expect_each_time(expect_song("res://boss.wav"));
}

TEST_F(ComingBackTest, AFirstStateSavesOnceAndNotWithEachVisit) {
	Node *top = level();
	put("Guide", top, Vector2(),
			design(Array::make(
						   state("Saving", Array::make(make(SAVING)), Array::make(transition("FINISHED", "Guiding"))),
						   state("Guiding", Array())),
					Array::make(variable("secrets", 0))));
	enter(top);
	EXPECT_TRUE(saved().contains("\"secrets\": \"i:0\""));
	give("Guide", "secrets", 7);
	change(CAVE);
	change(LEVEL);
	EXPECT_TRUE(saved().contains("\"secrets\": \"i:0\""));
	EXPECT_EQ(held("Guide", "secrets"), Variant(7));
	EXPECT_EQ(state_of("Guide"), "Guiding");
}

TEST_F(ComingBackTest, AFirstStateLoadsOnlyForANewGame) {
	Node *top = level();
	put("Rock", top);
	put("Guide", top, Vector2(),
			design(Array::make(
					state("Loading", Array::make(make(SAVING, doing(LOAD_THE_SCENE)))), state("Guiding", Array()))));
	enter(top);
	save();
	in_scene("Rock")->set("position", Vector2(9, 0));
	change(CAVE);
	change(LEVEL);
	EXPECT_EQ(place_of("Rock"), Vector2(9, 0));
	change(TITLE);
	change(LEVEL);
	EXPECT_EQ(place_of("Rock"), Vector2());
}

// Quick save and quick load in the player's own machine, beside how the player moves.
TEST_F(ComingBackTest, WhatRunsBesideTheSavingAndLoadingComesBack) {
	const auto mark = [](int number) {
		return Array::make(make("SCSetVariableAction", {{"variable_name", "mark"}, {"value", number}}));
	};
	const auto does_it = [](const char *name, int what) {
		return state(name, Array::make(make(SAVING, doing(what, {{"store_worked_in", "has_worked"}}))),
				Array::make(transition("worked", "Ready"), transition("failed", "Ready")));
	};
	const auto region = [](const Array &states) {
		const Ref<Resource> made = make("SCMachineParallelState");
		made->set("states", states);
		return made;
	};
	const Ref<Resource> playing = state("Playing", Array(), Array::make(transition("die", "Dead")));
	playing->set("parallel_states",
			Array::make(region(Array::make(state("Standing", mark(1), Array::make(transition("sit", "Sitting"))),
								state("Sitting", mark(2), Array::make(transition("stand", "Standing"))))),
					// It begins with a load, which isn't to happen again with each one.
					region(Array::make(does_it("Beginning", LOAD_THE_SCENE),
							state("Ready", Array(),
									Array::make(transition("save", "Saving"), transition("load", "Loading"))),
							does_it("Saving", SAVE_THE_SCENE), does_it("Loading", LOAD_THE_SCENE)))));
	Node *top = level();
	put("Player", top, Vector2(),
			design(Array::make(playing, state("Dead", Array())),
					Array::make(variable("mark", 0), variable("has_worked", false))));
	enter(top);
	const auto tell = [&](const char *event) {
		send("Player", event);
		run(0.05);
	};
	const auto expect_sitting = [&](const char *how) {
		const Array states = in_scene("Player/Machine")->call("active_states");
		ASSERT_EQ(states.size(), 3) << how;
		EXPECT_EQ(states[1].stringify(), "Sitting") << how;
		EXPECT_EQ(states[2].stringify(), "Ready") << how;
		EXPECT_EQ(held("Player", "mark"), Variant(2)) << how;
	};
	tell("sit");
	tell("save");
	tell("stand");
	tell("load");
	expect_sitting("loaded by itself");
	EXPECT_EQ(held("Player", "has_worked"), Variant(true));
	tell("stand");
	load();
	run(0.05);
	expect_sitting("loaded by another machine");
	tell("die");
	load();
	run(0.05);
	expect_sitting("loaded after its death");
	change(TITLE);
	change(LEVEL);
	run(0.05);
	expect_sitting("loaded by itself the next day");
}

TEST_F(ComingBackTest, WhatIsAskedForOnReturnIsSavedAndLoadedWhole) {
	std::vector<Ref<Resource>> designs;
	for (const auto &[name, what] : {std::pair{"Saver", SAVE_THE_SCENE}, std::pair{"Loader", LOAD_THE_SCENE}}) {
		ClassDB::class_call_static("SCMachine", "set_global_value", name, false);
		const Ref<Resource> is_wanted = make("SCVariableCondition", {{"variable_name", name}, {"test", 6}}),
							asks = make("SCCheckAction",
									{{"condition", is_wanted}, {"run_mode", EVERY_FRAME}, {"true_event", "wanted"}}),
							begins = make("SCSetVariableAction", {{"variable_name", name}, {"value", false}});
		designs.push_back(
				design(Array::make(state("Asking", Array::make(asks), Array::make(transition("wanted", "Working"))),
							   state("Working", Array::make(begins, make(SAVING, doing(what))),
									   Array::make(transition("FINISHED", "Asking")))),
						Array::make(variable(name, false, {{"is_global", true}}))));
	}
	Node *top = level();
	put("Saver", top, Vector2(), designs[0]);
	put("Loader", top, Vector2(), designs[1]);
	enter(top);
	const auto come_back_wanting = [&](const char *name, int health) {
		change(CAVE);
		give("Hero", "health", health);
		ClassDB::class_call_static("SCMachine", "set_global_value", name, true);
		change(LEVEL);
		run(0.1);
		return held("Hero", "health");
	};
	EXPECT_EQ(come_back_wanting("Saver", 7), Variant(7));
	EXPECT_EQ(come_back_wanting("Loader", 2), Variant(7));
	EXPECT_EQ(state_of("Loader"), "Asking");
}

// It is time to go on as somebody comes back, whoever finds that out and whoever leads there.
TEST_F(ComingBackTest, WhoeverIsToLeadOnAtOnceDoes) {
	const Ref<Resource> is_over = make("SCVariableCondition", {{"variable_name", "is_over"}, {"test", 6}}),
						checks = make("SCCheckAction",
								{{"condition", is_over}, {"run_mode", EVERY_FRAME}, {"true_event", "over"}}),
						settles = make("SCSetVariableAction", {{"variable_name", "is_over"}, {"value", false}});
	const Ref<Resource> leads =
			design(Array::make(state("Waiting", Array(), Array::make(transition("lead", "Leading"))),
					state("Leading", Array::make(make(CHANGE, {{"scene_path", TITLE}})))));
	const Ref<Resource> traveller = leads->duplicate();
	traveller->set("carries_over", true);
	Node *usher = put("Usher", nullptr, Vector2(), leads);
	root->add_child(usher);
	for (const char *who : {"../../Usher", "../../Hero", "/root/Usher"}) {
		const Ref<Resource> tells =
				make("SCSendEventAction", {{"event_name", "lead"}, {"reach", 3}, {"to_node_path", NodePath(who)}});
		ClassDB::class_call_static("SCMachine", "set_global_value", "is_over", false);
		forget_level();
		Node *top = level();
		put("Judge", top, Vector2(),
				design(Array::make(state("Playing", Array::make(checks), Array::make(transition("over", "Over"))),
							   state("Over", Array::make(settles, tells),
									   Array::make(transition("FINISHED", "Playing")))),
						Array::make(variable("is_over", false, {{"is_global", true}}))));
		put("Usher", top, Vector2(), leads);
		put("Hero", top, Vector2(), traveller);
		file(LEVEL, top);
		change(LEVEL);
		change("res://cave.tscn");
		ClassDB::class_call_static("SCMachine", "set_global_value", "is_over", true);
		change(LEVEL);
		run(0.1);
		EXPECT_EQ(running(), "Title") << who;
	}
	memdelete(usher);
}

// What those who travel do in each place as they begin is seen and heard, and what they make is there once.
TEST_F(ComingBackTest, WhoeverTravelsBeginsWhenAllIsAsItWasLeft) {
	const Ref<Resource> calls = make("SCInstantiateAction", {{"scene", files[0]}, {"store_in", "pet"}});
	const Ref<Resource> greets = design(
			Array::make(state("Greeting",
					Array::make(make("SCSetVisibleAction", {{"node_path", NodePath("../../Panel")}}),
							make("SCSetTimeScaleAction", {{"time_scale", 0.5}, {"restore_on_exit", false}}), calls))),
			Array::make(variable("pet", Variant()), variable("names", Variant())));
	greets->set("carries_over", true);
	Node *top = level();
	below(top, "Panel", "Panel", {{"visible", false}});
	put("Greeter", top, Vector2(), greets);
	enter(top);
	give("Greeter", "names", TypedArray<String>(Array::make("Rex")));
	for (int visit = 0; visit < 3; visit++) {
		EXPECT_EQ(in_scene("Panel")->get("visible"), Variant(true)) << visit;
		EXPECT_EQ(Engine::get_singleton()->get_time_scale(), 0.5) << visit;
		Node *pet = Object::cast_to<Node>(held("Greeter", "pet").get_validated_object());
		ASSERT_TRUE(pet) << visit;
		EXPECT_EQ(pet->get("position"), Variant(Vector2(visit, 0)));
		EXPECT_EQ(scene()->get_child_count(), 4) << visit;
		pet->set("position", Vector2(visit + 1, 0));
		in_scene("Panel")->set("visible", false);
		Engine::get_singleton()->set_time_scale(1);
		change(CAVE);
		change(LEVEL);
	}
	Engine::get_singleton()->set_time_scale(1);
}

TEST_F(ComingBackTest, WhoeverLooksAroundAtOnceSeesThingsWhereTheyWereLeft) {
	const Ref<Resource> looks = make("SCRaycastAction",
			{{"direction", Vector3(1, 0, 0)}, {"distance", 300.0}, {"run_mode", EVERY_FRAME}, {"hit_event", "seen"}});
	const Ref<Resource> scout =
			design(Array::make(state("Looking", Array::make(looks), Array::make(transition("seen", "Alarmed"))),
					state("Alarmed", Array(), Array::make(transition("calm", "Looking")))));
	scout->set("carries_over", true);
	Node *top = level();
	for (const char *kind : {"StaticBody2D", "CharacterBody2D"}) {
		Node *rock = below(top, kind, kind, {{"position", Vector2(100, 0)}});
		below(rock, "CollisionShape2D", "Shape", {{"shape", circle(10)}});
	}
	put("Scout", top, Vector2(), scout);
	enter(top);
	EXPECT_EQ(state_of("Scout"), "Alarmed");
	in_scene("StaticBody2D")->set("position", Vector2(100, 200));
	in_scene("CharacterBody2D")->set("position", Vector2(100, -200));
	run(0.05);
	send("Scout", "calm");
	run(0.05);
	ASSERT_EQ(state_of("Scout"), "Looking");
	change(CAVE);
	change(LEVEL);
	EXPECT_EQ(state_of("Scout"), "Looking");
}

// Physics may be busy with some of it, so that it changes only as the frame ends.
TEST_F(ComingBackTest, WhatIsUnlockedMeanwhileIsOpen) {
	const Ref<Resource> is_won = make("SCVariableCondition", {{"variable_name", "is_won"}, {"test", 6}}),
						checks = make("SCCheckAction",
								{{"condition", is_won}, {"run_mode", EVERY_FRAME}, {"true_event", "won"}});
	const struct {
		const char *kind, *property;
	} locks[] = {{"Button", "disabled"}, {"CollisionShape2D", "disabled"}, {"RigidBody2D", "freeze"}};
	Node *top = level();
	for (const auto &[kind, property] : locks) {
		Node *lock = below(top, kind, kind);
		const auto sets = [&, property = property](bool p_on) {
			return make("SCSetPropertyAction", {{"property", property}, {"value", p_on}});
		};
		Node *own = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		own->set("template",
				design(Array::make(
							   state("Locked", Array::make(sets(true), checks), Array::make(transition("won", "Open"))),
							   state("Open", Array::make(sets(false)))),
						Array::make(variable("is_won", false, {{"is_global", true}}))));
		lock->add_child(own);
	}
	const auto win = [](bool p_won) { ClassDB::class_call_static("SCMachine", "set_global_value", "is_won", p_won); };
	const auto expect_locked = [&](bool p_locked, const char *p_how) {
		run(0.1);
		for (const auto &[kind, property] : locks) {
			EXPECT_EQ(in_scene(kind)->get(property), Variant(p_locked)) << kind << ", " << p_how;
		}
	};
	win(false);
	enter(top);
	save();
	change(CAVE);
	win(true);
	change(LEVEL);
	expect_locked(false, "won elsewhere");
	win(false);
	load();
	expect_locked(true, "loaded");
	win(true);
	load();
	expect_locked(false, "won before it is loaded");
}

TEST_F(ComingBackTest, ChangesUnderWayArriveAndPassingOnesAreOver) {
	const auto light = [](int property, const Settings &p_more) {
		Settings all = {{"property", property}, {"duration", 1.0}, {"wait_for_end", false}};
		all.insert(all.end(), p_more.begin(), p_more.end());
		return make("SCSetLightAction", all);
	};
	Node *top = level();
	does<PointLight2D>("Lamp", top,
			Array::make(light(1, {{"color", Color(1, 0, 0)}}), light(2, {{"energy", 3.0}, {"wait_for_end", true}})));
	does<OmniLight3D>("Torch", top, Array::make(light(3, {{"light_range", 5.0}})));
	CharacterBody2D *duck = does<CharacterBody2D>("Duck", top,
			Array::make(make("SCCrouchAction", {{"crouched_height", 20.0}}),
					make("SCSetGravityAction", {{"change", 0}, {"strength", 0.1}, {"reset_on_exit", true}})));
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_name("Shape");
	shape->set_shape(rectangle(20, 60));
	duck->add_child(shape);
	const Ref<Resource> ducks = make("SCCrouchAction", {{"crouched_height", 0.5}});
	Node *frog = does<CharacterBody3D>("Frog", top, Array::make(ducks));
	CollisionShape3D *belly = memnew(CollisionShape3D);
	belly->set_name("Shape");
	belly->set_shape(memnew(BoxShape3D));
	belly->set_position(Vector3(0, 0.5, 0));
	belly->set_rotation(Vector3(0, 0.7, 0));
	frog->add_child(belly);
	does<Node2D>("Gate", top,
			Array::make(make("SCMoveToAction", {{"to", Vector2(0, -30)}, {"duration", 1.0}, {"relative", true}})));
	enter(top);
	go();
	run(0.3);
	save();
	const String record = saved("user://tallowmere/save.scene.json");
	for (const char *shape : {"Duck/Shape", "Frog/Shape"}) {
		EXPECT_FALSE(record.contains(shape)) << "it has its full shape at rest";
	}
	expect_each_time([&](const char *how) {
		EXPECT_EQ(
				Object::cast_to<Resource>(in_scene("Duck/Shape")->get("shape"))->get("size"), Variant(Vector2(20, 20)))
				<< "still ducking " << how;
		run(1.5);
		EXPECT_EQ(in_scene("Lamp")->get("color"), Variant(Color(1, 0, 0))) << how;
		EXPECT_EQ(in_scene("Lamp")->get("energy"), Variant(3.0)) << how;
		EXPECT_EQ(in_scene("Torch")->get("omni_range"), Variant(5.0)) << how;
		EXPECT_LT(std::abs(place_of("Gate").y + 30), 0.01) << how;
		machine_in(in_scene("Duck"))->call("stop");
		EXPECT_EQ(
				Object::cast_to<Resource>(in_scene("Duck/Shape")->get("shape"))->get("size"), Variant(Vector2(20, 60)))
				<< how;
		EXPECT_EQ(in_scene("Duck/Shape")->get("position"), Variant(Vector2())) << how;
		EXPECT_FALSE(in_scene("Duck")->has_meta("tallowmere_gravity_scale")) << how;
	});
}

// No state does it again, so for the record it has arrived.
TEST_F(ComingBackTest, WhatGoesOnByItselfArrivesAndALoadStopsIt) {
	const struct {
		const char *type, *path, *property;
		Variant goal, at_first;
	} sent[] = {
			{"AnimatableBody2D", "Door", "position", Vector2(100, 0), Vector2()},
			{"Node3D", "Hatch", "rotation", Vector3(0, 1, 0), Vector3()},
			{"Node3D", "Balloon", "scale", Vector3(2, 2, 2), Vector3(1, 1, 1)},
			{"Panel", "Sign", "size", Vector2(200, 80), Vector2()},
	};
	const NodePath fuse("../../Fuse");
	Node *top = level();
	for (const auto &each : sent) {
		Node *thing = below(top, each.type, each.path);
		does<Node>("Sender", thing,
				Array::make(make("SCTweenPropertyAction",
						{{"node_path", NodePath("../..")}, {"property", each.property}, {"to", each.goal},
								{"duration", 1.0}, {"wait_for_end", false}})));
	}
	below(top, "Timer", "Fuse", {{"wait_time", 3.0}, {"one_shot", true}});
	does<Node2D>("Bomb", top, Array::make(make("SCCallMethodAction", {{"node_path", fuse}, {"method", "start"}})));
	put("Hat", does<Node2D>("Foe", top, Array::make(make("SCQueueFreeAction", {{"delay", 1.0}}))));
	enter(top);
	save();
	go();
	run(0.3);
	load();
	run(1.5);
	for (const auto &each : sent) {
		EXPECT_EQ(in_scene(each.path)->get(each.property), each.at_first) << each.path << " has set out since";
	}
	EXPECT_TRUE(in_scene("Foe")) << "was alive";
	EXPECT_EQ(in_scene("Fuse")->get("time_left"), Variant(0.0)) << "wasn't lit";

	go();
	run(0.3);
	expect_each_time([&](const char *how) {
		for (const auto &each : sent) {
			const Vector3 now = to_vector3(in_scene(each.path)->get(each.property));
			EXPECT_LT(now.distance_to(to_vector3(each.goal)), 1e-3) << each.path << " " << how;
		}
		EXPECT_FALSE(in_scene("Foe")) << how;
		EXPECT_NEAR((double)in_scene("Fuse")->get("time_left"), 2.6, 0.15) << how;
		EXPECT_EQ(in_scene("Fuse")->get("wait_time"), Variant(3.0)) << how;
	});
}

// The engine ties a joint as soon as it has its bodies, before they stand where they were.
TEST_F(ComingBackTest, WhatHangsOnACraneHangsThereStill) {
	Node *top = level();
	const Ref<Resource> shape = rectangle(32, 32);
	const NodePath box("../../Box"), hook("../Hook");
	Node *crane = does<AnimatableBody2D>("Crane", top,
			Array::make(make("SCSetJointAction",
								{{"joint_path", hook}, {"node_a_path", NodePath("..")}, {"node_b_path", box}}),
					make("SCMoveToAction", {{"to", Vector2(300, 0)}, {"duration", 1.0}, {"relative", true}})));
	below(crane, "CollisionShape2D", "Shape", {{"shape", shape}});
	below(crane, "PinJoint2D", "Hook", {{"position", Vector2(0, 32)}});
	below(below(top, "RigidBody2D", "Box", {{"position", Vector2(0, 96)}, {"linear_damp", 5.0}, {"angular_damp", 5.0}}),
			"CollisionShape2D", "Shape", {{"shape", shape}});
	enter(top);
	go();
	run(10);
	const Vector2 hung = place_of("Box");
	ASSERT_NEAR(hung.x, 300, 10);
	expect_each_time([&](const char *how) {
		run(0.5);
		EXPECT_LT(place_of("Box").distance_to(hung), 2) << how;
	});
}

/// Its hinge lies in the level, and something presses it against the end of its way.
TEST_F(ComingBackTest, AFlapOpensAsFarAsBefore) {
	Node *top = level();
	const Ref<Resource> shape = rectangle(16, 16);
	Node *frame = does<AnimatableBody2D>("Frame", top,
			Array::make(make("SCSetJointAction",
								{{"joint_path", NodePath("../../Hinge")}, {"node_a_path", NodePath("..")},
										{"node_b_path", NodePath("../../Flap")}}),
					make("SCMoveToAction", {{"to", Vector2(300, 0)}, {"duration", 1.0}, {"relative", true}})));
	below(frame, "CollisionShape2D", "Shape", {{"shape", shape}});
	below(top, "PinJoint2D", "Hinge",
			{{"angular_limit_enabled", true}, {"angular_limit_lower", -1.0}, {"angular_limit_upper", 1.0}});
	below(below(top, "RigidBody2D", "Flap",
				  {{"position", Vector2(64, 0)}, {"gravity_scale", 0.0}, {"linear_damp", 5.0}, {"can_sleep", false},
						  {"angular_damp", 2.0}, {"constant_torque", 1000.0}}),
			"CollisionShape2D", "Shape", {{"shape", shape}});
	enter(top);
	go();
	run(40);
	const Vector2 open = place_of("Flap");
	ASSERT_NEAR((double)in_scene("Flap")->get("rotation"), 1, 0.2);
	expect_each_time([&](const char *how) {
		run(10);
		EXPECT_LT(place_of("Flap").distance_to(open), 2) << how;
	});
}

TEST_F(ComingBackTest, ALiftInARoomThatIsOffStaysWhereItIs) {
	Node *top = level();
	does<AnimatableBody2D>("Lift", put("Room", top),
			Array::make(make("SCMoveToAction", {{"to", Vector2(0, -300)}, {"duration", 1.0}, {"relative", true}})));
	enter(top);
	go();
	run(0.5);
	memdelete(act("SCEnableNodeAction", {{"node_path", NodePath("../Room")}, {"what", 0}}));
	run(0.2);
	expect_each_time([&](const char *how) {
		memdelete(act("SCEnableNodeAction", {{"node_path", NodePath("../Room")}, {"what", 1}}));
		run(1);
		EXPECT_LT(place_of("Room/Lift").distance_to(Vector2(0, -300)), 0.1) << how;
	});
}

// It has gone up before, which says nothing of this time.
TEST_F(ComingBackTest, ALiftThatWaitsBelowGoesUp) {
	const auto goes = [](bool p_back) {
		return Array::make(make("SCWaitAction", {{"seconds", 0.5}}),
				make("SCMoveToAction",
						{{"to", Vector2(0, -30)}, {"duration", 0.5}, {"relative", true}, {"the_other_way", p_back},
								{"wait_for_previous", true}}));
	};
	Node *top = level();
	put("Lift", top, Vector2(),
			design(Array::make(state("Up", goes(false), Array::make(transition("FINISHED", "Down"))),
					state("Down", goes(true), Array::make(transition("FINISHED", "Up"))))));
	put("Cellar", top);
	enter(top);
	run(2.3);
	in_scene("Lift")->reparent(in_scene("Cellar"));
	run(0.2);
	expect_each_time([&](const char *how) {
		run(1);
		EXPECT_NEAR(place_of("Cellar/Lift").y, -30, 0.1) << how;
	});
}

// It tells where it stood a step ago, and in a pause no step comes that would tell it more.
TEST_F(ComingBackTest, ALiftThatIsSavedAfterAPauseMeetsItsLedge) {
	Node *top = level();
	does<AnimatableBody2D>("Lift", top,
			Array::make(make("SCMoveToAction", {{"to", Vector2(0, -300)}, {"duration", 1.0}, {"relative", true}})));
	enter(top);
	go();
	run(0.5);
	tree->set_pause(true);
	run(0.2);
	tree->set_pause(false);
	expect_each_time([&](const char *how) {
		run(1);
		EXPECT_LT(place_of("Lift").distance_to(Vector2(0, -300)), 0.1) << how;
	});
}

TEST_F(ComingBackTest, DrawingsOnTheScreenAreNoPartOfIt) {
	Node *top = level();
	does<Label>("Goal", below(top, "CanvasLayer", "Screen"),
			Array::make(make("SCDrawDebugAction", {{"every_frame", true}})));
	enter(top);
	go();
	expect_each_time([&](const char *how) { EXPECT_LE(in_scene("Screen")->get_child_count(), 2) << how; });
}

TEST_F(ComingBackTest, WhatWasLetGoCanBeTakenBack) {
	Node *top = level();
	does<PinJoint2D>("Rope", top, Array::make(make("SCSetJointAction", {{"change", 1}})))
			->set_node_b(NodePath("../Balloon"));
	does<RigidBody2D>("Balloon", top, Array::make(make("SCFreezeAction", {{"change", 2}})))->set_gravity_scale(1.5);
	does<Node2D>("Hands", top,
			Array::make(make("SCSetJointAction", {{"joint_path", NodePath("../../Rope")}, {"change", 0}}),
					make("SCFreezeAction", {{"node_path", NodePath("../../Balloon")}, {"change", 3}})));
	enter(top);
	send("Rope", "go");
	send("Balloon", "go");
	run(0.05);
	expect_each_time([&](const char *how) {
		EXPECT_EQ(in_scene("Rope")->get("node_b"), Variant(NodePath())) << how;
		EXPECT_EQ(in_scene("Balloon")->get("gravity_scale"), Variant(0.0)) << how;
		send("Hands", "go");
		run(0.05);
		EXPECT_EQ(in_scene("Rope")->get("node_b"), Variant(NodePath("../Balloon"))) << how;
		EXPECT_EQ(in_scene("Balloon")->get("gravity_scale"), Variant(1.5)) << how;
	});
}

TEST_F(ComingBackTest, WhatHasBegunSinceIsOver) {
	Node *top = level();
	does<OmniLight3D>("Lamp", top, Array::make(make("SCSetLightAction", {{"enabled", 1}, {"duration", 1.0}})));
	does<RigidBody2D>("Boulder", top, Array::make(make("SCFreezeAction", {{"for_seconds", 10.0}})));
	put("Coin", put("Hill", top));
	does<Node2D>("Maker", top, Array::make(make("SCDuplicateAction", {{"node_path", NodePath("../../Hill/Coin")}})));
	const auto coins = [&] { return in_scene("Hill")->get_child_count(); };
	enter(top);
	save();
	send("Lamp", "go");
	send("Boulder", "go");
	run(0.3);
	send("Maker", "go");
	load();
	run(0.1);
	EXPECT_EQ(in_scene("Lamp")->get("visible"), Variant(true));
	EXPECT_EQ(in_scene("Lamp")->get("light_energy"), Variant(1.0));
	EXPECT_EQ(in_scene("Boulder")->get("freeze"), Variant(false));
	EXPECT_EQ(coins(), 1) << "copied in the frame that loads";
	send("Maker", "go");
	save();
	run(0.1);
	load();
	run(0.1);
	EXPECT_EQ(coins(), 2) << "copied in the frame that saves";
}

// Also out of an instance of another scene, and when a script has moved it without a word.
TEST_F(ComingBackTest, WhoeverHasMovedIsThereOnce) {
	Node *hut = put("Hut");
	put("Hat", hut);
	const Ref<PackedScene> huts = file("res://hut.tscn", hut);
	Node *top = level();
	top->add_child(huts->instantiate());
	for (const char *name : {"Car", "Coat", "Boot", "Shoe"}) {
		put(name, top);
	}
	does<Node2D>("Hands", top,
			Array::make(make("SCReparentAction",
					{{"node_path", NodePath("../../Hut/Hat")}, {"new_parent_path", NodePath("../../Car")}})));
	enter(top);
	go();
	EXPECT_TRUE(in_scene("Car/Hat"));
	Node *boot = in_scene("Boot");
	in_scene("Coat")->reparent(in_scene("Car"));
	scene()->remove_child(boot);
	in_scene("Car")->add_child(boot);
	in_scene("Shoe")->set_name("Slipper");
	expect_each_time([&](const char *how) {
		for (const char *now : {"Car/Hat", "Car/Coat", "Car/Boot", "Slipper"}) {
			EXPECT_TRUE(in_scene(now)) << now << " " << how;
		}
		for (const char *then : {"Hut/Hat", "Coat", "Boot", "Shoe"}) {
			EXPECT_FALSE(in_scene(then)) << then << " " << how;
		}
	});
}

TEST_F(ComingBackTest, DecksAndRowsOfChairsKeepTheirEmptyPlaces) {
	const Ref<Resource> ace = sound("res://ace.tres", 1), king = sound("res://king.tres", 1);
	Node *top = level();
	for (const char *name : {"Anna", "Bob", "Cat"}) {
		put(name, top);
	}
	does<Node2D>("Inn", top, Array());
	enter(top);
	const auto anna_and_others = [&] {
		const Variant anna = in_scene("Anna"), hero = in_scene("Hero");
		Dictionary card, table;
		card["picture"] = king;
		card["worth"] = 4;
		table[anna] = in_scene("Bob");
		table["free"] = Variant();
		return std::vector<std::pair<const char *, Variant>>{{"deck", Array::make(ace, Variant(), card)},
				{"chairs", Array::make(Variant(), anna, Variant())}, {"who sits with whom", table}, {"player", hero},
				{"party", Array::make(hero, anna)}, {"nobody", Variant()}};
	};
	for (const auto &[name, value] : anna_and_others()) {
		give("Inn", name, value);
	}
	give("Inn", "gone", Array::make(in_scene("Bob"), in_scene("Cat")));
	memdelete(in_scene("Cat"));
	expect_each_time(
			[&](const char *how) {
				for (const auto &[name, value] : anna_and_others()) {
					EXPECT_EQ(held("Inn", name), value) << name << " " << how;
				}
				EXPECT_EQ(held("Inn", "gone"), Variant(Array::make(in_scene("Bob"), Variant()))) << how;
			},
			[&] {
				for (const auto &[name, value] : anna_and_others()) {
					give("Inn", name, Array::make(king, in_scene("Inn")));
				}
			});
}

TEST_F(ComingBackTest, WhoeverLoadsKnowsAgainWhoHadGone) {
	Node *top = level();
	does<Node2D>("Keeper", top, Array::make(make(SAVING, doing(LOAD_THE_SCENE))));
	enter(top);
	act("SCAddNodeAction", {{"type", "Marker2D"}, {"node_name", "Tree"}, {"parent_path", NodePath("..")}});
	ASSERT_TRUE(in_scene("Tree"));
	give("Keeper", "planted", in_scene("Tree"));
	save();
	memdelete(in_scene("Tree"));
	give("Keeper", "planted", Variant());
	send("Keeper", "go");
	run(0.1);
	ASSERT_TRUE(in_scene("Tree"));
	EXPECT_EQ(held("Keeper", "planted"), Variant(in_scene("Tree")));
}

// The engine warns of one that isn't, once in each game.
TEST_F(FreshComingBackTest, TheCameraOfWhoeverIsBroughtBackIsReadyToTrailHim) {
	Node *top = level();
	Node *swimmer = does<CharacterBody2D>("Swimmer", top,
			Array::make(make("SCMoveCharacterAction", {{"direction", Vector3(1, 0, 0)}, {"falls", false}})));
	below(swimmer, "Camera2D", "Camera");
	enter(top);
	go();
	save();
	memdelete(in_scene("Swimmer"));
	load();
	run(0.1);
	ASSERT_TRUE(in_scene("Swimmer"));
	EXPECT_EQ(warnings, std::vector<std::string>());
}

TEST_F(ComingBackTest, WhoeverWentLeftStillLooksLeft) {
	Node *top = level();
	put("Walker", top);
	put("Sitter", top);
	enter(top);
	const auto look = [&](const char *name) { return looks_along(in_scene(name)); };
	const Variant at_first = look("Sitter");
	note_way(in_scene("Walker"), Vector2(-1, 0));
	expect_each_time(
			[&](const char *how) {
				EXPECT_EQ(look("Walker"), Variant(Vector2(-1, 0))) << how;
				EXPECT_EQ(look("Sitter"), at_first) << how;
			},
			[&] {
				note_way(in_scene("Walker"), Vector2(1, 0));
				note_way(in_scene("Sitter"), Vector2(0, 1));
			});
}

TEST_F(ComingBackTest, WhoeverHadLeftACartIsntGoneWithIt) {
	Node *top = level();
	for (const char *name : {"Rider", "Walker"}) {
		Node *cart = put((std::string(name) + "Cart").c_str(), top);
		put("Hat", does<Node2D>(name, cart, Array()));
	}
	does<Node2D>(
			"Hands", top, Array::make(make("SCReparentAction", {{"node_path", NodePath("../../RiderCart/Rider")}})));
	enter(top);
	go();
	in_scene("WalkerCart/Walker")->reparent(scene());
	memdelete(in_scene("RiderCart"));
	memdelete(in_scene("WalkerCart"));
	expect_each_time(
			[&](const char *how) {
				for (const char *name : {"Rider", "Walker"}) {
					ASSERT_TRUE(in_scene((std::string(name) + "/Hat").c_str())) << name << " " << how;
					EXPECT_EQ(state_of(name), "After") << name << " " << how;
					EXPECT_FALSE(in_scene((std::string(name) + "Cart").c_str())) << name << " " << how;
				}
			},
			[&] { memdelete(in_scene("Rider")); });
}

// As the help has it built. The area on the platform notices that, too.
TEST_F(ComingBackTest, ALiftIsBelowAgainForWhomItHasTakenAway) {
	const auto moves = [](const Vector2 &p_to) {
		return Array::make(make("SCMoveToAction", {{"to", p_to}, {"duration", 0.0}}));
	};
	Node *top = level();
	put("Hero", top, Vector2(300, 0), hero_design);
	Node *lift = below(top, "AnimatableBody2D", "Lift");
	Node *area = below(lift, "Area2D", "Area");
	for (Node *each : {lift, area}) {
		below(each, "CollisionShape2D", "Shape", {{"shape", rectangle(40, 10)}});
	}
	lift->add_child(new_machine({{"template",
			design(Array::make(state("Below", moves(Vector2(0, 90)), Array::make(transition("up", "Up"))),
					state("Up", moves(Vector2(0, -90)), Array::make(transition("FINISHED", "Gone"))),
					state("Gone", Array::make(make("SCChangeSceneAction", {{"scene_path", CAVE}})),
							Array::make(transition("FINISHED", "Below")))))}}));
	enter(top);
	run(0.1);
	machine_in(in_scene("Lift"))->call("send_event", "up");
	run(0.3);
	ASSERT_FALSE(in_scene("Lift"));
	change(LEVEL);
	run(0.3);
	EXPECT_EQ(place_of("Lift"), Vector2(0, 90));
}

// It tells its old place until the next physics step.
TEST_F(ComingBackTest, APlatformIsSavedWhereTheLoadedGamePutIt) {
	Node *top = level();
	AnimatableBody2D *lift = memnew(AnimatableBody2D);
	lift->set_name("Lift");
	top->add_child(lift);
	enter(top);
	save();
	in_scene("Lift")->set("position", Vector2(0, 90));
	run(0.1);
	load();
	save();
	run(0.1);
	load();
	run(0.1);
	EXPECT_EQ(place_of("Lift"), Vector2());
}

// Its file has the lift on the ground, where a crate lies by now.
TEST_F(ComingBackTest, ALiftThatIsUpHurlsNothingAwayFromBelow) {
	Node *top = level();
	const auto box = [&](const char *p_class, const char *p_name, const Vector2 &p_place) {
		Ref<RectangleShape2D> shape;
		shape.instantiate();
		below(below(top, p_class, p_name, {{"position", p_place}}), "CollisionShape2D", "Shape", {{"shape", shape}});
	};
	box("AnimatableBody2D", "Lift", Vector2());
	box("RigidBody2D", "Crate", Vector2(300, 0));
	top->get_node_or_null(NodePath("Crate"))->set("gravity_scale", 0.0);
	enter(top);
	in_scene("Lift")->set("position", Vector2(0, -300));
	run(0.1);
	RigidBody2D *crate = Object::cast_to<RigidBody2D>(in_scene("Crate"));
	// Physics hear of a change only when somebody has read the place before.
	crate->set_global_position(crate->get_global_position() + Vector2(-300, -12));
	crate->force_update_transform();
	run(0.1);
	ASSERT_EQ(place_of("Crate"), Vector2(0, -12));
	change(CAVE);
	change(LEVEL);
	EXPECT_EQ(place_of("Lift"), Vector2(0, -300));
	run(0.1);
	EXPECT_EQ(place_of("Lift"), Vector2(0, -300));
	EXPECT_EQ(place_of("Crate"), Vector2(0, -12));
}

// Each is as in its file once nothing is added to it.
TEST_F(ComingBackTest, NothingIsSavedOfWhatOnlySways) {
	const auto node_3d = [](const char *p_name, Node *p_parent, Node *p_made) {
		p_made->set_name(p_name);
		p_parent->add_child(p_made);
		return p_made;
	};
	Node *top = level();
	Node *car = does<CharacterBody3D>(
			"Car", top, Array::make(make("SCDriveAction", {{"accelerate_input", "gas"}, {"left_input", "left"}})));
	node_3d("Wheel", node_3d("Axle", car, memnew(Node3D)), memnew(Node3D));
	Node *soldier = does<CharacterBody3D>("Soldier", top,
			Array::make(make("SCCameraShakeAction", {{"camera_path", NodePath("../Head/Eye")}, {"seconds", 5.0}}),
					make("SCHeadBobAction", {{"node_path", NodePath("../Head")}}),
					make("SCRecoilAction", {{"node_path", NodePath("../Head")}, {"comes_back", 1.0}}),
					make("SCWeaponSwayAction", {{"node_path", NodePath("../Head/Gun")}}),
					make("SCPunchAction", {{"node_path", NodePath("../Head/Gun")}, {"duration", 5.0}})));
	Node *head = node_3d("Head", soldier, memnew(Node3D));
	node_3d("Eye", head, memnew(Camera3D));
	node_3d("Gun", head, memnew(Node3D))->set("position", Vector3(0.3, 0, -1));
	const std::vector<const char *> controls = {"gas", "left"};
	for (const char *control : controls) {
		InputMap::get_singleton()->add_action(control);
		Input::get_singleton()->action_press(control);
	}
	enter(top);
	go();
	in_scene("Soldier")->set("velocity", Vector3(5, 0, 0));
	run(0.3);
	for (const char *control : controls) {
		Input::get_singleton()->action_release(control);
		InputMap::get_singleton()->erase_action(control);
	}
	EXPECT_NE(in_scene("Car/Axle/Wheel")->get("transform"), Variant(Transform3D()));
	ASSERT_NE(in_scene("Soldier/Head/Gun")->get("transform"), Variant(Transform3D(Basis(), Vector3(0.3, 0, -1))));
	save();
	const String record = saved("user://tallowmere/save.scene.json");
	for (const char *path : {"Head\"", "Gun\"", "Wheel\""}) {
		EXPECT_FALSE(record.contains(path)) << path;
	}
}

TEST_F(ComingBackTest, WhatPlaysGoesOn) {
	const auto clips = [](std::initializer_list<const char *> p_names) {
		const Ref<AnimationLibrary> library = memnew(AnimationLibrary);
		for (const char *name : p_names) {
			const Ref<Animation> clip = memnew(Animation);
			clip->set_length(10);
			library->add_animation(name, clip);
		}
		return library;
	};
	Node *top = level();
	AnimationPlayer *mill = memnew(AnimationPlayer);
	mill->set_name("Mill");
	mill->add_animation_library("", clips({"turn", "stop"}));
	mill->set_autoplay("turn");
	top->add_child(mill);
	AnimatedSprite2D *flame = memnew(AnimatedSprite2D);
	flame->set_name("Flame");
	const Ref<SpriteFrames> frames = memnew(SpriteFrames);
	frames->add_animation("out");
	for (const char *name : {"default", "out"}) {
		frames->add_frame(name, memnew(PlaceholderTexture2D));
	}
	flame->set_sprite_frames(frames);
	top->add_child(flame);
	enter(top);
	const auto expect = [&](const char *clip, const char *picture) {
		return [this, clip, picture](const char *how) {
			EXPECT_EQ(String(in_scene("Mill")->get("current_animation")), clip) << how;
			EXPECT_EQ(in_scene("Flame")->get("animation"), Variant(StringName(picture))) << how;
		};
	};
	const auto stop = [&] {
		in_scene("Mill")->call("play", "stop");
		in_scene("Flame")->call("play", "out");
	};
	expect_each_time(expect("turn", "default"), stop);
	stop();
	expect_each_time(expect("stop", "out"));
	in_scene("Mill")->call("stop");
	expect_each_time(expect("", "out"));
}

// Whoever stands on it would fall.
TEST_F(ComingBackTest, ALiftThatMovesByItselfIsWhereItWas) {
	const Ref<Animation> ride = memnew(Animation);
	ride->set_length(10);
	ride->add_track(Animation::TYPE_VALUE);
	ride->track_set_path(0, NodePath("Lift:position"));
	ride->track_insert_key(0, 0, Vector2());
	ride->track_insert_key(0, 10, Vector2(0, 1000));
	const Ref<AnimationLibrary> library = memnew(AnimationLibrary);
	library->add_animation("ride", ride);
	Node *top = level();
	put("Lift", top);
	AnimationPlayer *player = memnew(AnimationPlayer);
	player->add_animation_library("", library);
	player->set_autoplay("ride");
	top->add_child(player);
	enter(top);
	run(3);
	const double height = place_of("Lift").y;
	expect_each_time([&](const char *how) { EXPECT_NEAR(place_of("Lift").y, height, 40) << how; }, [&] { run(2); });
}

TEST_F(ComingBackTest, ATimerThatIsAboutToRingDoesSo) {
	Node *top = level();
	below(top, "Timer", "Clock", {{"wait_time", 0.1}, {"autostart", true}});
	enter(top);
	in_scene("Clock")->call("start", 1e-16);
	in_scene("Clock")->set("wait_time", 0.1);
	expect_each_time([&](const char *how) { EXPECT_FALSE(in_scene("Clock")->call("is_stopped").booleanize()) << how; });
}

// Fresh copies of the scene, to compare with, share its highlighters.
TEST_F(ComingBackTest, TextBoxesKeepTheirColours) {
	const Ref<Resource> highlighter = ClassDB::instantiate("CodeHighlighter");
	highlighter->call("add_keyword_color", "if", red);
	Node *top = level();
	below(top, "TextEdit", "Code", {{"text", "if"}, {"syntax_highlighter", highlighter}});
	put("Coin", top);
	enter(top);
	const auto expect = [&](const char *how) {
		highlighter->call("clear_highlighting_cache");
		const Dictionary colours = highlighter->call("get_line_syntax_highlighting", 0);
		EXPECT_EQ(Dictionary(colours.get(0, Dictionary())).get("color", Variant()), Variant(red)) << how;
	};
	expect("at first");
	save();
	expect("saved");
	memdelete(in_scene("Coin"));
	load();
	expect("loaded");
}

// The file of the hero gets a torch, while the level has already given him one: the engine makes both, though it frees one.
TEST_F(ComingBackTest, ALevelMayHoldNamesakes) {
	const Ref<PackedScene> hero = file("res://hero.tscn", put("Hero"));
	Node *top = level();
	Node *with_torch = hero->instantiate();
	top->add_child(with_torch);
	below(with_torch, "Node", "Torch");
	put("Coin", top);
	const Ref<PackedScene> packed_level = file(LEVEL, top);
	Node *newer = put("Hero");
	below(newer, "Node", "Torch");
	own_all_below(newer, newer);
	hero->pack(newer);
	memdelete(newer);
	change(LEVEL);
	ASSERT_EQ(in_scene("Hero")->get_child_count(), 2);
	save();
	memdelete(in_scene("Coin"));
	load();
	EXPECT_TRUE(in_scene("Coin"));
	EXPECT_EQ(in_scene("Hero")->get_child_count(), 2);
}

// One machine has the legs stand, another one has the same figure strike and die: on drawn figures and on those with clips.
TEST_F(ComingBackTest, TheDeadLieAndBlowsGoOn) {
	const auto drawn_figure = []() -> Node * {
		const Ref<SpriteFrames> frames = memnew(SpriteFrames);
		for (const char *name : {"idle", "run", "blow"}) {
			frames->add_animation(name);
			frames->set_animation_loop(name, name != std::string("blow"));
			for (int i = 0; i < 3; i++) {
				frames->add_frame(name, memnew(PlaceholderTexture2D));
			}
		}
		AnimatedSprite2D *sprite = memnew(AnimatedSprite2D);
		sprite->set_sprite_frames(frames);
		return sprite;
	};
	const auto figure_with_clips = []() -> Node * {
		const Ref<AnimationLibrary> clips = memnew(AnimationLibrary);
		for (const char *name : {"idle", "run", "blow"}) {
			const Ref<Animation> clip = memnew(Animation);
			clip->set_length(0.6);
			clip->set_loop_mode(name == std::string("blow") ? Animation::LOOP_NONE : Animation::LOOP_LINEAR);
			clips->add_animation(name, clip);
		}
		AnimationPlayer *player = memnew(AnimationPlayer);
		player->add_animation_library("", clips);
		return player;
	};
	const struct {
		const char *name;
		bool drawn;
		Settings legs;
	} fighters[] = {{"Drawn", true, {}}, {"DrawnFollower", true, {{"when_moving", "run"}}}, {"Clips", false, {}},
			{"ClipsFollower", false, {{"when_moving", "run"}}}};
	Node *top = level();
	for (const auto &[name, drawn, legs] : fighters) {
		const auto plays = [drawn](const char *animation, Settings more = {}) {
			more.insert(more.end(),
					{{"animation_name", animation}, {drawn ? "sprite_path" : "player_path", NodePath("../../Figure")}});
			return make(drawn ? "SCPlaySpriteAnimationAction" : "SCPlayAnimationAction", more);
		};
		const auto strikes = [](const char *as, const Ref<Resource> &blow) {
			return state(as, Array::make(blow), Array::make(transition("FINISHED", "Alive")));
		};
		Node *fighter = put(name, top);
		Node *figure = drawn ? drawn_figure() : figure_with_clips();
		figure->set_name("Figure");
		fighter->add_child(figure);
		put("Legs", fighter, Vector2(), design(Array::make(state("Legs", Array::make(plays("idle", legs))))));
		put("Arms", fighter, Vector2(),
				design(Array::make(state("Alive", Array(),
										   Array::make(transition("die", "Dead"), transition("strike", "Strikes"),
												   transition("throw", "Throws"))),
						state("Dead", Array::make(plays("blow")), Array::make(transition("revive", "Alive"))),
						strikes("Strikes", plays("blow")),
						strikes("Throws", plays("blow", {{drawn ? "wait_for_the_end" : "wait_for_end", false}})))));
	}
	enter(top);
	const auto tell_all = [&](const char *event) {
		for (const auto &each : fighters) {
			send((std::string(each.name) + "/Arms").c_str(), event);
		}
	};
	const auto expect_all = [&](const char *animation, const char *when) {
		for (const auto &each : fighters) {
			const Node *figure = in_scene((std::string(each.name) + "/Figure").c_str());
			EXPECT_EQ(String(figure->get(each.drawn ? "animation" : "assigned_animation")), animation)
					<< each.name << " " << when;
		}
	};
	const struct {
		const char *event;
		double seconds;
		const char *later;
	} cases[] = {{"die", 1, "blow"}, {"strike", 0.2, "idle"}, {"throw", 0.2, "idle"}};
	for (const auto &[event, seconds, later] : cases) {
		tell_all(event);
		run(seconds);
		expect_each_time([&, later = later](const char *how) {
			SCOPED_TRACE(std::string(event) + ", " + how);
			expect_all("blow", "at first");
			run(1);
			expect_all(later, "later");
			tell_all("revive");
			run(0.1);
			expect_all("idle", "alive");
			tell_all("strike");
			run(0.1);
			expect_all("blow", "striking again");
			run(1);
			expect_all("idle", "in the end");
		});
	}
}

TEST_F(ComingBackTest, WaitsGoOnWhereTheyWere) {
	const auto grows = [](const char *p_name, Node *p_level, const Ref<Resource> &p_waits) {
		put(p_name, p_level, Vector2(),
				design(Array::make(state("Green", Array::make(p_waits),
										   Array::make(transition("ripe", "Ripe"), transition("FINISHED", "Ripe"))),
						state("Ripe", Array()))));
	};
	Node *top = level();
	grows("Wheat", top, make("SCWaitAction", {{"seconds", 2.0}}));
	grows("Corn", top, make("SCSendEventAction", {{"event_name", "ripe"}, {"delay", 2.0}}));
	grows("Hops", top,
			make("SCCheckAction",
					{{"run_mode", 1}, {"true_event", "ripe"},
							{"condition", make("SCTimeoutCondition", {{"seconds", 2.0}})}}));
	put("Nest", top, Vector2(),
			design(Array::make(state("Breeding",
					Array::make(make("SCInstantiateAction",
							{{"scene", files[0]}, {"parent_path", NodePath("..")}, {"every_seconds", 2.0}}))))));
	put("Rent", top, Vector2(),
			design(Array::make(state("Paid",
					Array::make(make("SCSetVariableAction",
							{{"variable_name", "gold"}, {"operation", 1}, {"value", 1}, {"run_mode", 1},
									{"update_interval", 2.0}}))))));
	enter(top);
	run(1);
	const auto expect_all = [&](const char *as, const char *how) {
		for (const char *name : {"Wheat", "Corn", "Hops"}) {
			EXPECT_EQ(state_of(name), as) << name << " " << how;
		}
	};
	const auto wolves = [&] { return in_scene("Nest")->get_child_count() - 1; };
	expect_each_time([&](const char *how) {
		expect_all("Green", how);
		EXPECT_EQ(wolves(), 1) << how;
	});
	run(1);
	expect_all("Ripe", "in time");
	EXPECT_EQ(wolves(), 2);
	EXPECT_EQ((double)held("Rent", "gold"), 2) << "one at once, and one two seconds later";
}

TEST_F(ComingBackTest, WhatMovesOnAndOnGoesOn) {
	Node *top = level();
	does<Node2D>("Cart", top, Array::make(make("SCTranslateAction")));
	does<Node2D>("Wheel", top, Array::make(make("SCRotateAction")));
	does<Node2D>("Bomb", top, Array::make(make("SCTimerAction", {{"seconds", 10.0}})));
	enter(top);
	go();
	run(1);
	expect_each_time([&](const char *how) {
		EXPECT_LT((double)held("Bomb", "time left"), 9.1) << how;
		for (const char *name : {"Cart", "Wheel"}) {
			const Variant before = in_scene(name)->get("transform");
			run(0.1);
			EXPECT_NE(in_scene(name)->get("transform"), before) << name << " " << how;
		}
	});
}

TEST_F(ComingBackTest, WhoStrollsKeepsHisHome) {
	const Ref<Resource> wander = make("SCWanderAction",
			{{"radius", 50.0}, {"speed", 900.0}, {"pause_for", 0.1}, {"random_extra_pause", 0.0}, {"falls", false}});
	Node *top = level();
	put("Villager", top, Vector2(100, 100), design(Array::make(state("Ambling", Array::make(wander)))));
	enter(top);
	run(0.1);
	in_scene("Villager")->set("position", Vector2(500, 100));
	expect_each_time([&](const char *how) {
		run(1);
		EXPECT_LT(place_of("Villager").distance_to(Vector2(100, 100)), 51) << how;
	});
}

TEST_F(ComingBackTest, AMachineInsideAnotherGoesOnToo) {
	const Ref<Resource> inner = design(
			Array::make(state("First", Array(), Array::make(transition("go", "Second"))), state("Second", Array())));
	Node *top = level();
	does<Node2D>("Door", top, Array::make(make("SCRunTemplateAction", {{"template", inner}})));
	enter(top);
	go();
	const auto inner_state = [&] { return in_scene("Door/RunningTemplate")->get("current_state").stringify(); };
	ASSERT_EQ(inner_state(), "First");
	expect_each_time([&](const char *how) { EXPECT_EQ(inner_state(), "First") << how; });
	in_scene("Door/RunningTemplate")->call("send_event", "go");
	expect_each_time([&](const char *how) { EXPECT_EQ(inner_state(), "Second") << how; });
}

TEST_F(ComingBackTest, AMachineInsideAnotherGivesBackWhatItChangedBefore) {
	const Ref<Resource> count =
			make("SCSetVariableAction", {{"variable_name", "score"}, {"operation", 1}, {"value", 1}});
	const Ref<Resource> counting = design(Array::make(state("Counting", Array::make(count))),
			Array::make(variable("score", 0), variable("health", 0)));
	const Ref<Resource> runs =
			make("SCRunTemplateAction", {{"template", counting}, {"shared_variables", Array::make("score", "health")}});
	Node *top = level();
	put("Foe", top, Vector2(),
			design(Array::make(state("Fighting", Array::make(runs), Array::make(transition("go", "Resting"))),
						   state("Resting", Array())),
					Array::make(variable("score", 5), variable("health", 100))));
	enter(top);
	run(0.05);
	give("Foe", "health", 70);
	expect_each_time([&](const char *how) { EXPECT_EQ(held("Foe", "score"), Variant(5)) << how; });
	machine_in(in_scene("Foe"))->call("send_event", "go");
	EXPECT_EQ(held("Foe", "score"), Variant(6));
	EXPECT_EQ(held("Foe", "health"), Variant(70));
}

TEST_F(ComingBackTest, TwoWhoRunTheSameTemplateEachGoOnWithTheirs) {
	const Ref<Resource> pay =
			make("SCSetVariableAction", {{"variable_name", "coins"}, {"operation", 1}, {"value", 50}});
	const Ref<Resource> reward =
			design(Array::make(state("Paying", Array::make(pay), Array::make(transition("go", "Done"))),
						   state("Done", Array())),
					Array::make(variable("coins", 0, {{"is_global", true}})));
	const Ref<Resource> runs = design(Array::make(state("Before", Array(), Array::make(transition("run", "Running"))),
			state("Running", Array::make(make("SCRunTemplateAction", {{"template", reward}})))));
	Node *top = level();
	Node *giver = put("Giver", top, Vector2(), runs);
	below(giver, "SCMachine", "Second", {{"template", runs}});
	enter(top);
	// The second one is first.
	in_scene("Giver/Second")->call("send_event", "run");
	in_scene("Giver/Machine")->call("send_event", "run");
	run(0.05);
	in_scene("Giver/RunningTemplate")->call("send_event", "go");
	ASSERT_EQ(ClassDB::class_call_static("SCMachine", "global_value", "coins"), Variant(100));
	expect_each_time([&](const char *how) {
		EXPECT_EQ(ClassDB::class_call_static("SCMachine", "global_value", "coins"), Variant(100)) << how;
		EXPECT_EQ(in_scene("Giver/RunningTemplate")->get("current_state").stringify(), "Done") << how;
		EXPECT_EQ(in_scene("Giver/RunningTemplate2")->get("current_state").stringify(), "Paying") << how;
	});
	// Each is still run by the same one.
	in_scene("Giver/Second")->call("stop");
	run(0.05);
	EXPECT_EQ(in_scene("Giver/RunningTemplate"), nullptr);
	EXPECT_NE(in_scene("Giver/RunningTemplate2"), nullptr);
}

TEST_F(ComingBackTest, WhatWasAnsweredIsntToldAgain) {
	const Ref<Resource> is_rich = make("SCVariableCondition", {{"variable_name", "gold"}, {"test", 2}, {"value", 100}}),
						is_near = make("SCDistanceCondition", {{"group", "folk"}, {"distance", 500.0}});
	const Array gold = Array::make("150"), folk = Array::make("folk");
	const std::vector<std::pair<const char *, Ref<Resource>>> asking = {
			{"once",
					make("SCSwitchAction",
							{{"variable_name", "gold"}, {"cases", gold}, {"events", Array::make("once")}})},
			{"chosen",
					make("SCSwitchAction",
							{{"variable_name", "gold"}, {"cases", gold}, {"run_mode", EVERY_FRAME},
									{"events", Array::make("chosen")}})},
			{"grouped",
					make("SCGroupSwitchAction",
							{{"groups", folk}, {"run_mode", EVERY_FRAME}, {"events", Array::make("grouped")}})},
			{"rich",
					make("SCCheckAction", {{"condition", is_rich}, {"run_mode", EVERY_FRAME}, {"true_event", "rich"}})},
			{"near",
					make("SCCheckAction", {{"condition", is_near}, {"run_mode", EVERY_FRAME}, {"true_event", "near"}})},
			{"seen",
					make("SCRaycastAction",
							{{"direction", Vector2(1, 0)}, {"distance", 100.0}, {"run_mode", EVERY_FRAME},
									{"hit_event", "seen"}})},
	};
	Node *top = level();
	below(below(top, "StaticBody2D", "Wall", {{"position", Vector2(50, 0)}}), "CollisionShape2D", "Shape",
			{{"shape", rectangle(10, 10)}});
	put("Folk", top)->add_to_group("folk", true);
	for (const auto &[event, action] : asking) {
		const Ref<Resource> count =
				make("SCSetVariableAction", {{"variable_name", "times"}, {"operation", 1}, {"value", 1}});
		const Ref<Resource> outer = state("Judging", Array::make(action));
		outer->set("sub_states",
				Array::make(state("Waiting", Array(), Array::make(transition(event, "Counting"))),
						state("Counting", Array::make(count), Array::make(transition("FINISHED", "Waiting")))));
		put(event, top, Vector2(), design(Array::make(outer), Array::make(variable("gold", 150), variable("times", 0))))
				->add_to_group("folk", true);
	}
	enter(top);
	run(0.1);
	expect_each_time([&](const char *how) {
		run(0.1);
		for (const auto &[event, action] : asking) {
			EXPECT_EQ(held(event, "times"), Variant(1)) << event << " " << how;
		}
	});
	give("rich", "gold", 0);
	run(0.05);
	give("rich", "gold", 150);
	run(0.05);
	EXPECT_EQ(held("rich", "times"), Variant(2)) << "it still listens";
}

TEST_F(ComingBackTest, WhoeverStoodStillStandsStillAndCanBeStarted) {
	Node *top = level();
	put("Ended", top, Vector2(), wolf_design);
	for (const char *name : {"Waiting", "Used"}) {
		machine_in(put(name, top, Vector2(), wolf_design))->set("autostart", false);
	}
	put("Paused", top, Vector2(), wolf_design);
	enter(top);
	machine_in(in_scene("Ended"))->call("stop");
	Node *used = machine_in(in_scene("Used"));
	used->call("start");
	used->call("set_value", "hunger", 0);
	used->call("stop");
	machine_in(in_scene("Paused"))->call("set_paused", true);
	expect_each_time([&](const char *how) {
		EXPECT_TRUE(machine_in(in_scene("Paused"))->call("is_paused")) << how;
		for (const char *name : {"Ended", "Waiting", "Used"}) {
			Node *each = machine_in(in_scene(name));
			EXPECT_FALSE(each->call("is_running")) << name << " " << how;
			each->call("start");
			EXPECT_EQ(state_of(name), "Asleep") << name << " " << how;
			EXPECT_EQ(held(name, "hunger"), Variant(1)) << name << " " << how;
			EXPECT_FALSE(each->call("is_paused")) << name << " " << how;
			each->call("stop");
		}
	});
}

TEST_F(ComingBackTest, WhoeverStoodStillForATalkWalksOnAfterIt) {
	Node *top = level();
	CharacterBody2D *player = memnew(CharacterBody2D);
	player->set_name("Player");
	player->add_to_group("player", true);
	top->add_child(player);
	talking_box(top);
	does<Node2D>("Hands", player,
			Array::make(make("SCInteractionAction", {{"usable_group", "talkative"}, {"used_event", "go"}})));
	does<Node2D>("Villager", top, Array::make(says("Hello.")))->add_to_group("talkative", true);
	enter(top);
	send("Villager", "go");
	go();
	expect_each_time([&](const char *how) {
		EXPECT_FALSE(in_scene("Player")->can_process()) << how;
		const Node *prompt = scene()->find_child("Prompt", true, false);
		EXPECT_FALSE(prompt && prompt->get("visible")) << "it lies over the words " << how;
		in_scene("Box")->emit_signal("moved_on");
		EXPECT_TRUE(in_scene("Player")->can_process()) << how;
		EXPECT_EQ(in_scene("Player")->get("disable_mode"), Variant(CollisionObject2D::DISABLE_MODE_REMOVE)) << how;
	});
}

TEST_F(ComingBackTest, OneTalkStillWaitsForTheOther) {
	for (const bool is_first : {true, false}) {
		Node *top = level();
		talking_box(top);
		if (is_first) {
			does<Node2D>("Guard", top, Array::make(says("Who goes there?")));
		}
		does<Node2D>("Cat", top, Array::make(says("Meow.")));
		if (!is_first) {
			does<Node2D>("Guard", top, Array::make(says("Who goes there?")));
		}
		enter(top);
		send("Guard", "go");
		send("Cat", "go");
		const auto words = [&] { return String(in_scene("Box")->find_child("Words", true, false)->get("text")); };
		expect_each_time([&](const char *how) {
			EXPECT_EQ(words(), "Meow.") << how;
			in_scene("Box")->emit_signal("moved_on");
			idle();
			EXPECT_EQ(words(), "Who goes there?") << how;
		});
		forget_level();
	}
}

TEST_F(ComingBackTest, TheViewOverAShoulderIsTheSame) {
	Node *top = level();
	Camera3D *camera = memnew(Camera3D);
	camera->set_name("Camera");
	camera->set_position(Vector3(0, 1.5f, 5));
	top->add_child(camera);
	does<Node3D>("Rider", top,
			Array::make(make("SCOrbitCameraAction",
					{{"camera_path", NodePath("../../Camera")}, {"over_the_shoulder", 1}, {"distance", 3}})));
	enter(top);
	go();
	run(0.1);
	const Vector3 view = in_scene("Camera")->get("rotation");
	expect_each_time([&](const char *how) {
		run(0.1);
		EXPECT_LT(view.distance_to(in_scene("Camera")->get("rotation")), 1e-3) << how;
	});
	load();
	const Vector3 place = in_scene("Camera")->get("position");
	for (int menu = 0; menu < 2; menu++) {
		machine_in(in_scene("Rider"))->call("stop");
		machine_in(in_scene("Rider"))->call("start");
		go();
	}
	EXPECT_LT(place.distance_to(in_scene("Camera")->get("position")), 1e-3) << "left before its first tick";
}

TEST_F(ComingBackTest, OfAScriptOnlyWhatAMachineHasSet) {
	const Ref<Resource> door = compiled("extends Node2D\nvar is_busy := false\nvar is_locked := false\n");
	Node *top = level();
	does<Node2D>("Door", top, Array::make(make("SCSetPropertyAction", {{"property", "is_locked"}, {"value", true}})))
			->set_script(door);
	enter(top);
	go();
	in_scene("Door")->set("is_busy", true);
	expect_each_time([&](const char *how) {
		EXPECT_TRUE(in_scene("Door")->get("is_locked")) << how;
		EXPECT_EQ(in_scene("Door")->get("is_busy"), Variant(how == std::string("loaded into the running scene")))
				<< how << ": a tween that it may have been busy with isn't there any more";
		in_scene("Door")->set("is_busy", true);
	});
}

TEST_F(ComingBackTest, PaintAndFogComeBack) {
	Node *top = level();
	const Ref<StandardMaterial3D> paint = memnew(StandardMaterial3D);
	for (const char *name : {"Wreck", "Car"}) {
		MeshInstance3D *mesh = memnew(MeshInstance3D);
		mesh->set_name(name);
		mesh->set_material_override(paint);
		top->add_child(mesh);
	}
	WorldEnvironment *world = memnew(WorldEnvironment);
	world->set_name("World");
	world->set_environment(memnew(Environment));
	top->add_child(world);
	enter(top);
	memdelete(act("SCSetMaterialColorAction", {{"node_path", NodePath("../Wreck")}, {"color", Color(1, 0, 0)}}));
	memdelete(act("SCSetEnvironmentAction",
			{{"property", 0}, {"fog_density", 0.25}, {"environment_path", NodePath("../World")}}));
	const auto colour_of = [&](const char *path) {
		return Object::cast_to<Resource>(in_scene(path)->get("material_override"))->get("albedo_color");
	};
	expect_each_time([&](const char *how) {
		EXPECT_EQ(colour_of("Wreck"), Variant(Color(1, 0, 0))) << how;
		EXPECT_EQ(colour_of("Car"), Variant(Color(1, 1, 1))) << how;
		const Object *air = in_scene("World")->get("environment").get_validated_object();
		EXPECT_EQ(air->get("fog_density"), Variant(0.25)) << how;
	});
}

TEST_F(ComingBackTest, WhatWearsAnotherLookGetsItsOwnBack) {
	const auto painted = [](const Color &color, const char *path = nullptr) {
		const Ref<StandardMaterial3D> paint = memnew(StandardMaterial3D);
		paint->set_albedo(color);
		if (path) {
			paint->take_over_path(path);
		}
		return paint;
	};
	const Color yellow(1, 1, 0);
	// One that was made in the inspector.
	const Ref<StandardMaterial3D> flash = painted(Color(1, 1, 1), "res://level.tscn::Flash");
	const struct {
		const char *name;
		Ref<StandardMaterial3D> own;
		Variant colour;
	} things[] = {{"Bare", nullptr, Variant()}, {"Car", painted(red), red},
			{"Tree", painted(green, "res://green.tres"), green}, {"Wreck", painted(red), yellow}};
	Node *top = level();
	for (const auto &[name, own, colour] : things) {
		MeshInstance3D *mesh = memnew(MeshInstance3D);
		mesh->set_name(name);
		mesh->set_material_override(own);
		top->add_child(mesh);
	}
	enter(top);
	memdelete(act("SCSetMaterialColorAction", {{"node_path", NodePath("../Wreck")}, {"color", yellow}}));
	const auto swap_all = [&](int mode) {
		memdelete(act("SCSetMaterialAction", {{"node_path", NodePath("..")}, {"material", flash}, {"mode", mode}}));
	};
	swap_all(0);
	expect_each_time([&](const char *how) {
		for (const auto &[name, own, colour] : things) {
			EXPECT_EQ(in_scene(name)->get("material_override"), Variant(flash)) << name << how;
		}
		swap_all(1);
		for (const auto &[name, own, colour] : things) {
			const Object *look = in_scene(name)->get("material_override").get_validated_object();
			EXPECT_EQ(look ? look->get("albedo_color") : Variant(), colour) << name << how;
		}
	});
}

TEST_F(ComingBackTest, TheNextFloorTakesThePlaceOfTheLast) {
	const NodePath hero("/root/Level/Hero");
	const Ref<PackedScene> wolf = files.front(), lamp = file("res://lamp.tscn", put("Lamp"));
	const Ref<Resource> key = item("Key");
	key->take_over_path("res://key.tres");
	Node *chest = put("Chest");
	inventory("Inside", chest);
	const Settings drops = {{"item", key}, {"pickup_scene", file("res://chest.tscn", chest)}};
	Node *hall = put("Room", nullptr, Vector2(),
			design(Array::make(state("Full",
					Array::make(make("SCInstantiateAction", {{"scene", wolf}}),
							make("SCInstantiateAction", {{"scene", lamp}, {"parent_path", hero}}),
							make("SCDropLootAction",
									{{"gold_least", 3}, {"gold_most", 3}, {"drops_what_it_carries", false}}),
							make("SCDropItemAction", drops))))));
	inventory("Cupboard", hall, {{"starts_with", list({stack(key, 1)})}});
	const Ref<PackedScene> room = file("res://room.tscn", hall);
	file("res://tree.tscn", put("Tree"));
	const Settings dungeon = {{"start_room", room}, {"fight_rooms", Array::make(room)}, {"fight_room_count", 7},
						   {"player_path", hero}},
				   forest = {{"scene_path", "res://tree.tscn"}, {"area_path", NodePath("../Field")}, {"count", 20},
						   {"clear_first", true}};
	Node *top = level();
	CollisionShape2D *field = memnew(CollisionShape2D);
	field->set_name("Field");
	field->set_shape(rectangle(1000, 1000));
	top->add_child(field);
	enter(top);
	const auto build = [&] {
		memdelete(act("SCBuildDungeonAction", dungeon));
		memdelete(act("SCProceduralPlacementAction", forest));
		run(0.05);
	};
	const auto expect = [&](const char *how) {
		for (const char *when : {"as left", "the next floor"}) {
			SCOPED_TRACE(std::string(how) + ", " + when);
			std::map<String, int> many;
			for (const Variant &child : Array(scene()->get_children())) {
				const Node *node = Object::cast_to<Node>(child);
				many[node->get_scene_file_path()]++;
				if (node->get_scene_file_path() == "res://room.tscn") {
					EXPECT_LT(node->get_index(), in_scene("Hero")->get_index()) << "He is drawn above its floor.";
				}
			}
			EXPECT_EQ(many["res://room.tscn"], 8);
			EXPECT_EQ(many["res://tree.tscn"], 20);
			EXPECT_EQ(many[WOLF], 8) << "Those of the last floor are gone with it.";
			EXPECT_EQ(many["res://chest.tscn"], 8);
			for (const Variant &gold : Array(scene()->find_children("*", "Area2D", true, false))) {
				many["gold"] += !Object::cast_to<Node>(gold)->is_queued_for_deletion();
			}
			EXPECT_EQ(many["gold"], 8) << "So is what lay there.";
			const int64_t lamps = in_scene("Hero")->get_child_count();
			build();
			EXPECT_EQ(in_scene("Hero")->get_child_count(), lamps + 8) << "What he has stays his.";
		}
	};
	build();
	expect("at first");
	expect_each_time(expect);
}

TEST_F(ComingBackTest, ARoomThatWasOffIsSeenWhenItIsOnAgain) {
	Node *top = level(), *hall = memnew(Node);
	put("Wolf", put("Room", top), Vector2(), wolf_design);
	hall->set_name("Hall");
	put("Chair", hall);
	top->add_child(hall);
	enter(top);
	const auto turn = [&](int what) {
		for (const char *path : {"../Room", "../Hall"}) {
			memdelete(act("SCEnableNodeAction", {{"node_path", NodePath(path)}, {"what", what}}));
		}
	};
	send("Room/Wolf", "noise");
	turn(0);
	ASSERT_FALSE(in_scene("Room")->get("visible"));
	expect_each_time([&](const char *how) {
		EXPECT_FALSE(in_scene("Room")->get("visible")) << how;
		EXPECT_FALSE(in_scene("Room/Wolf")->can_process()) << how;
		turn(1);
		EXPECT_TRUE(in_scene("Room")->get("visible")) << how;
		EXPECT_TRUE(in_scene("Hall/Chair")->get("visible")) << how;
		EXPECT_TRUE(in_scene("Room/Wolf")->can_process()) << how;
		EXPECT_EQ(state_of("Room/Wolf"), "Awake") << how;
		turn(0);
	});
}

TEST_F(ComingBackTest, WhatTheGameHasMadeIsThereOnce) {
	const Ref<AudioStream> fire = sound("res://fire.wav", 1, true);
	Node *top = level();
	Node *coin = put("Coin", put("Hill", top), Vector2(3, 3));
	put("Shine", coin);
	does<Node2D>("Maker", top,
			Array::make(make("SCDuplicateAction",
								{{"node_path", NodePath("../../Hill/Coin")}, {"offset", Vector3(5, 0, 0)}}),
					make("SCAddNodeAction", {{"type", "Marker2D"}, {"node_name", "Spot"}}),
					make("SCPlaySoundAtPositionAction", {{"stream", fire}})));
	enter(top);
	go();
	Node *copy = Object::cast_to<Node>(scene()->get_node<Node>("Hill")->get_child(1));
	copy->get_child(0)->set("position", Vector2(1, 2));
	expect_each_time(
			[&](const char *how) {
				const Array coins = scene()->get_node<Node>("Hill")->get_children();
				ASSERT_EQ(coins.size(), 2) << how;
				Node *second = Object::cast_to<Node>(coins[1]);
				EXPECT_EQ(second->get("position"), Variant(Vector2(8, 3))) << how;
				ASSERT_EQ(second->get_child_count(), 1) << how;
				EXPECT_EQ(second->get_child(0)->get("position"), Variant(Vector2(1, 2))) << how;
				EXPECT_EQ(scene()->find_children("*", "Marker2D", true, false).size(), 1) << how;
				const Array players = scene()->find_children("*", "AudioStreamPlayer2D", true, false);
				ASSERT_EQ(players.size(), 1) << how;
				EXPECT_TRUE(players[0].get_validated_object()->call("is_playing")) << how;
			},
			[&] { memdelete(Object::cast_to<Node>(scene()->get_node<Node>("Hill")->get_child(1))); });
}

TEST_F(ComingBackTest, NothingIsSaidOfWhatIsAsInItsFile) {
	Node *top = level();
	for (const char *name : {"Rock", "Bush"}) {
		put(name, top, Vector2(7, 7));
	}
	enter(top);
	in_scene("Bush")->set("rotation", 1.0);
	save();
	const String record = saved("user://tallowmere/save.scene.json");
	EXPECT_FALSE(record.contains("Rock"));
	EXPECT_TRUE(record.contains("Bush"));
}

TEST_F(ComingBackTest, NoFileBringsCode) {
	Node *top = level();
	Label *sign = memnew(Label);
	sign->set_name("Sign");
	top->add_child(sign);
	enter(top);
	in_scene("Sign")->set("text", "Closed");
	memdelete(act(
			"SCAddNodeAction", {{"type", "Marker2D"}, {"node_name", "Spot"}, {"parent_path", NodePath("../Sign")}}));
	save();
	const char *const path = "user://tallowmere/save.scene.json";
	const String whole = saved(path);
	for (const auto &[text, instead] : std::vector<std::pair<const char *, const char *>>{
				 {"\"sn:text\"", "\"sn:script\""},
				 {"s:Marker2D", "s:res://addons/tallowmere/runtime/bag.gd"},
				 {"s:Marker2D", "s:EditorPlugin"},
				 {"s:Marker2D", "s:user://evil.tscn"},
		 }) {
		ASSERT_TRUE(whole.contains(text)) << text;
		write(whole.replace(text, instead), path);
		change(TITLE);
		change(LEVEL);
		load();
		EXPECT_EQ(in_scene("Sign")->get_script(), Variant()) << instead;
		EXPECT_EQ(in_scene("Sign")->get_child_count(), String(text).contains("Marker") ? 0 : 1) << instead;
	}
}

TEST_F(ComingBackTest, NoFileTakesCodeAway) {
	Node *fresh = put("Fresh"), *guard = put("Guard");
	guard->set_script(compiled("extends Node2D"));
	// Names of variables should stand there, and the second one means a part of a property.
	for (const char *name : {"script", "script:x"}) {
		Dictionary noted, about;
		noted["metadata/tallowmere_set_variables"] = Array::make(name);
		noted[name] = Variant();
		about["properties"] = noted;
		sc_native_helper("make_differ", Array::make(guard, fresh, about));
		EXPECT_NE(guard->get_script(), Variant()) << name;
	}
	memdelete(fresh);
	memdelete(guard);
}

/// So a later version can note more of a scene, and still loads what was saved before.
TEST_F(ComingBackTest, WhatASavedSceneDoesntSayIsEmpty) {
	Node *top = level();
	does<Node2D>("Ball", top, Array());
	enter(top);
	write(R"({"type": "Dictionary", "args": ["s:scene", "s:res://level.tscn", "s:gone", [], "s:nodes",
		{"type": "Dictionary", "args": ["s:Ball", {"type": "Dictionary", "args": ["s:properties",
			{"type": "Dictionary", "args": ["sn:position", {"type": "Vector2", "args": [30, 40]}]}]}]}]})",
			"user://tallowmere/save.scene.json");
	load();
	EXPECT_EQ(place_of("Ball"), Vector2(30, 40));
}

/// A level whose script spawns a ghost and connects what that tells to itself, each in another way.
class SpawnedByScriptsTest : public ComingBackTest {
protected:
	void SetUp() override {
		ComingBackTest::SetUp();
		Node *ghost = put("Ghost"), *skin = put("Skin", ghost);
		ghost->set_script(compiled(R"(extends Node2D
signal died(how)
signal bound(how)
signal short(how)
signal once(how)
signal nameless(how)
signal named_like_it(how)
signal lost(how)
signal scored(how)
signal found(how)
signal wounded(health)
signal beaten
func _ready(): found.connect(get_parent().hear.bind("itself"))
)"));
		skin->set_script(compiled("extends Node2D\nsignal hurt(how)"));
		file("res://ghost.tscn", ghost);
		Node *top = level();
		put("Exit", top);
		put("Gate", top, Vector2(),
				design(Array::make(
						state("Shut", Array(), Array::make(transition("open", "Open"))), state("Open", Array()))));
		below(top, "ProgressBar", "Health");
		below(top, "Timer", "NextWave");
		top->set_script(compiled(R"(extends Node2D
var heard := []
func hear(a = "", b = "", c = ""): heard.append(" ".join([a, b.name if b is Node else b, c]).strip_edges())
func spawn():
	var ghost = load("res://ghost.tscn").instantiate()
	add_child(ghost)
	ghost.died.connect(hear)
	ghost.bound.connect(hear.bind(ghost, "seven"))
	ghost.short.connect(hear.unbind(1))
	ghost.once.connect(hear, CONNECT_ONE_SHOT)
	ghost.nameless.connect(func(how): hear(how))
	ghost.named_like_it.connect(func hear(how): heard.append(how))
	ghost.lost.connect(hear.bind(RefCounted.new()))
	ghost.scored.connect(get_node("/root/Score").add)
	ghost.get_node("Skin").hurt.connect(hear)
	ghost.wounded.connect($Health.set_value)
	ghost.beaten.connect($Exit.queue_free)
	ghost.beaten.connect($Gate/Machine.send_event.bind("open"))
	ghost.beaten.connect($NextWave.start)
	ghost.beaten.connect(get_node("/root/Score").told.emit.bind("beaten"))
	ghost.tree_exited.connect(get_node("/root/Score").told.emit.bind("gone"))
func tell_all():
	heard.clear()
	for ghost in find_children("Ghost*", "", true, false):
		for each in ["died", "bound", "short", "once", "once", "nameless", "named_like_it", "lost", "scored", "found"]:
			ghost.emit_signal(each, each)
		ghost.get_node("Skin").hurt.emit("hurt")
	return ", ".join(heard)
)"));
		score = add("Score");
		score->set_script(compiled("extends Node\nsignal told(how)\nvar points := 0\nfunc add(_how): points += 1"));
		score->connect("told", Callable(score, "add"));
		ComingBackTest::enter(top);
		scene()->call("spawn");
	}
	void TearDown() override {
		score->queue_free();
		ComingBackTest::TearDown();
	}
	Node *score = nullptr;
	const char *const file_path = "user://tallowmere/save.scene.json";

	void load_the_next_day() {
		change(TITLE);
		change(LEVEL);
		act(SAVING, doing(LOAD_THE_SCENE));
		run(0.2);
	}
};

TEST_F(SpawnedByScriptsTest, WhoWasConnectedToThemHearsThemAgain) {
	save();
	const auto expect = [&](const char *how) {
		score->set("points", 0);
		// A lambda can't be found again, and neither can what was lost.
		EXPECT_EQ(as_text(scene()->call("tell_all")), "died, bound Ghost seven, , once, found itself, hurt") << how;
		EXPECT_EQ(score->get("points"), Variant(1)) << how;
	};
	change(CAVE);
	change(LEVEL);
	expect("after a visit");
	load_the_next_day();
	expect("loaded the next day");
}

/// Else the player would be shut in for good.
TEST_F(SpawnedByScriptsTest, TheirEndOpensTheWayWithoutAFuncOfTheScene) {
	save();
	const auto expect = [&](const char *how) {
		score->set("points", 0);
		in_scene("Ghost")->emit_signal("wounded", 40);
		in_scene("Ghost")->emit_signal("beaten");
		in_scene("Ghost")->queue_free();
		idle();
		EXPECT_EQ(in_scene("Health")->get("value"), Variant(40.0)) << how;
		EXPECT_FALSE(in_scene("Exit")) << how;
		EXPECT_EQ(state_of("Gate"), "Open") << how;
		EXPECT_FALSE(in_scene("NextWave")->call("is_stopped")) << how;
		EXPECT_EQ(score->get("points"), Variant(2)) << how;
	};
	load_the_next_day();
	expect("loaded the next day");
	load_the_next_day();
	change(CAVE);
	change(LEVEL);
	expect("after a visit");
}

/// Players may have changed it. What a beaten enemy sets off does no harm.
TEST_F(SpawnedByScriptsTest, ASavedGameCallsNothingElseOfTheEngine) {
	save();
	// Whatever its script does in this frame is saved, too.
	idle();
	const String whole = saved(file_path);
	ASSERT_TRUE(whole.contains("\"sn:hear\""));
	for (const char *method : {"free", "set_script", "set", "call_deferred"}) {
		write(whole.replace("\"sn:hear\"", vformat("\"sn:%s\"", method)), file_path);
		load_the_next_day();
		ASSERT_TRUE(in_scene("Ghost")) << method;
		EXPECT_FALSE(in_scene("Ghost")->has_connections("died")) << method;
		EXPECT_TRUE(in_scene("Ghost")->has_connections("scored")) << method;
	}
}

TEST_F(ComingBackTest, WhatAScriptPutsBackIntoTheSceneBeginsAnew) {
	const Ref<AudioStream> hiss = sound("res://hiss.wav", 0.2);
	Node *top = level();
	does<PointLight2D>("Lamp", top,
			Array::make(make("SCSetLightAction", {{"enabled", 2}, {"duration", 0}}),
					make("SCPlaySoundAtPositionAction", {{"stream", hiss}})));
	enter(top);
	go();
	run(1);
	ASSERT_FALSE(in_scene("Lamp")->get("enabled"));
	Node *lamp = in_scene("Lamp");
	scene()->remove_child(lamp);
	scene()->add_child(lamp);
	run(0.05);
	EXPECT_FALSE(lamp->get("enabled"));
	EXPECT_EQ(scene()->find_children("*", "AudioStreamPlayer2D", true, false).size(), 1);
}

// ---- What lies in layers ----

// Its machine is beyond the states that showed it, and doesn't do them again.
TEST_F(ComingBackTest, GoalsHintsAndListsOnTheScreenAreAsTheyWere) {
	Node *top = level();
	Node *screen = below(top, "CanvasLayer", "Screen");
	below(screen, "Label", "Goal", {{"text", "Look around"}});
	below(screen, "Label", "Hint", {{"text", "Press E"}});
	below(screen, "OptionButton", "Places");
	below(screen, "TabBar", "Tabs");
	below(below(screen, "TabContainer", "Pages"), "Panel", "Spells");
	below(top, "TabBar", "Tabs");
	const Array shows =
			Array::make(make("SCSetTextAction", {{"node_path", NodePath("../../Goal")}, {"text", "To the cave"}}),
					make("SCSetVisibleAction", {{"node_path", NodePath("../../Hint")}, {"what", 1}}));
	put("Guide", screen, Vector2(),
			design(Array::make(state("Looking", Array(), Array::make(transition("seen", "Showing"))),
					state("Showing", shows, Array::make(transition("on", "Quiet"))), state("Quiet", Array()))));
	enter(top);
	send("Screen/Guide", "seen");
	send("Screen/Guide", "on");
	for (const char *place : {"Cave", "Mill"}) {
		in_scene("Screen/Places")->call("add_item", place);
		in_scene("Screen/Tabs")->call("add_tab", place);
		in_scene("Tabs")->call("add_tab", place);
	}
	in_scene("Screen/Places")->call("select", 1);
	in_scene("Screen/Tabs")->set("current_tab", 1);
	in_scene("Tabs")->set("current_tab", 1);
	in_scene("Screen/Pages")->call("set_tab_title", 0, "Spells (2)");
	const auto expect_all = [&](const char *how) {
		EXPECT_EQ(in_scene("Screen/Goal")->get("text"), Variant("To the cave")) << how;
		EXPECT_EQ(in_scene("Screen/Hint")->get("visible"), Variant(false)) << how;
		EXPECT_EQ(state_of("Screen/Guide"), "Quiet") << how;
		EXPECT_EQ(in_scene("Screen/Places")->get("item_count"), Variant(2)) << how;
		EXPECT_EQ(in_scene("Screen/Places")->get("text"), Variant("Mill")) << how;
		EXPECT_EQ(in_scene("Screen/Pages")->call("get_tab_title", 0), Variant("Spells (2)")) << how;
		for (const char *tabs : {"Screen/Tabs", "Tabs"}) {
			EXPECT_EQ(in_scene(tabs)->get("tab_count"), Variant(2)) << tabs << how;
			EXPECT_EQ(in_scene(tabs)->get("current_tab"), Variant(1)) << tabs << how;
			EXPECT_EQ(in_scene(tabs)->call("get_tab_title", 1), Variant("Mill")) << tabs << how;
		}
	};
	expect_all("at first");
	expect_each_time(expect_all, [&] {
		in_scene("Screen/Goal")->set("text", "?");
		in_scene("Screen/Places")->call("clear");
		in_scene("Tabs")->call("clear_tabs");
	});
}

TEST_F(ComingBackTest, WhoeverShowsSomethingAtTheStartKnowsBetterThanTheLastVisit) {
	const auto has_gold = [](int amount) {
		ClassDB::class_call_static("SCMachine", "set_global_value", "coins", amount);
	};
	Node *shop = memnew(Control);
	shop->set_name("Shop");
	const std::pair<const char *, Node *> scenes[] = {{"res://level.tscn", level()}, {"res://shop.tscn", shop}};
	for (const auto &[path, top] : scenes) {
		below(below(top, "CanvasLayer", "Screen"), "Label", "Gold");
		below(top, "Label", "Gold");
		for (const char *label : {"Screen/Gold", "Gold"}) {
			top->get_node<Node>(label)->set_script(
					compiled("extends Label\nfunc _ready():\n\ttext = str(SCMachine.global_value(&\"coins\", 0))\n"));
		}
		put("Hero", top, Vector2(), hero_design);
		file(path, top);
		has_gold(5);
		change(path);
		ASSERT_EQ(in_scene("Screen/Gold")->get("text"), Variant("5")) << path;
		change(CAVE);
		has_gold(9);
		change(path);
		EXPECT_EQ(in_scene("Screen/Gold")->get("text"), Variant("9")) << path;
	}
	EXPECT_EQ(in_scene("Gold")->get("text"), Variant("9"));
}

TEST_F(ComingBackTest, ContainersPlaceTheirOwnInAWindowOfAnotherSize) {
	Node *top = level();
	Node *row = below(below(top, "CanvasLayer", "Screen"), "HBoxContainer", "Row");
	row->call("set_anchors_and_offsets_preset", Control::PRESET_TOP_WIDE);
	for (const char *name : {"One", "Two", "Three"}) {
		below(row, "ColorRect", name, {{"size_flags_horizontal", Control::SIZE_EXPAND_FILL}});
	}
	enter(top);
	save();
	root->set_size(Vector2i(1920, 1080));
	change(TITLE);
	change(LEVEL);
	load();
	run(0.05);
	for (const char *name : {"Screen/Row/One", "Screen/Row/Two", "Screen/Row/Three"}) {
		EXPECT_NEAR(Vector2(in_scene(name)->get("size")).x, 637.5, 0.6) << name;
	}
}

// A menu that is open while its machine believes that it is shut can't be shut any more, and the other way round.
TEST_F(ComingBackTest, MenusAreOpenWhenTheirMachinesAreAndOnlyThen) {
	const auto button = [](int p_what) {
		return design(Array::make(state("Waiting", Array(), Array::make(transition("press", "Doing"))),
				state("Doing", Array::make(make(SAVING, {{"what", p_what}})),
						Array::make(transition("FINISHED", "Waiting")))));
	};
	const std::pair<const char *, const char *> places[] = {
			{"CanvasLayer", "res://layer.tscn"}, {"Node2D", "res://world.tscn"}};
	for (const auto &[place, path] : places) {
		Node *top = level();
		Node *screen = below(top, place, "Screen");
		below(screen, "Panel", "Panel");
		put("Save", screen->get_node<Node>("Panel"), Vector2(), button(SAVE_THE_SCENE));
		put("Load", screen->get_node<Node>("Panel"), Vector2(), button(LOAD_THE_SCENE));
		put("Menu", screen, Vector2(), pause_menu());
		file(path, top);
		change(path);
		const auto expect_open = [&, place = place](bool p_open, const char *p_how) {
			run(0.05);
			EXPECT_EQ(state_of("Screen/Menu"), p_open ? "Open" : "Shut") << place << ", " << p_how;
			EXPECT_EQ(in_scene("Screen/Panel")->get("visible"), Variant(p_open)) << place << ", " << p_how;
			EXPECT_EQ(tree->is_paused(), p_open) << place << ", " << p_how;
		};
		save();
		send("Screen/Menu", "open");
		expect_open(true, "opened");
		send("Screen/Panel/Load", "press");
		expect_open(false, "saved while it was shut");
		send("Screen/Menu", "open");
		send("Screen/Panel/Save", "press");
		for (const char *time : {"saved while it was open", "and loaded once more"}) {
			send("Screen/Panel/Load", "press");
			expect_open(true, time);
		}
		send("Screen/Menu", "shut");
		load_the_next_day(path);
		expect_open(false, "continued another day");
		send("Screen/Menu", "open");
		expect_open(true, "opened on that day");
		send("Screen/Menu", "shut");
		expect_open(false, "shut again");
	}
}

// The record knows no states of a machine that saved the game itself, and leaves alone the one that loads it.
TEST_F(ComingBackTest, APauseFromLaterIsOverWhoeverSavesAndLoads) {
	const NodePath panel("../../Panel");
	const Array ways = Array::make(transition("save", "Saving"), transition("load", "Loading"));
	const Array saving = Array::make(make(SAVING, {{"what", SAVE_THE_SCENE}})),
				loading = Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}}));
	Array menu_ways = ways.duplicate();
	menu_ways.append(transition("open", "Open"));
	const Array back = Array::make(transition("FINISHED", "Shut"));
	const Ref<Resource> menu = design(Array::make(
			state("Shut", Array::make(make("SCSetVisibleAction", {{"node_path", panel}, {"what", 1}})), menu_ways),
			state("Open",
					Array::make(make("SCSetVisibleAction", {{"node_path", panel}}),
							make("SCPauseGameAction", {{"keep_running_path", panel}})),
					ways),
			state("Saving", saving, back), state("Loading", loading, back)));
	const Ref<Resource> button = design(
			Array::make(state("Shut", Array(), ways), state("Saving", saving, back), state("Loading", loading, back)));
	Node *top = level();
	Node *screen = below(top, "CanvasLayer", "Screen");
	put("Button", below(screen, "Panel", "Panel"), Vector2(), button);
	put("Menu", screen, Vector2(), menu);
	enter(top);
	for (const char *saves : {"Screen/Menu", "Screen/Panel/Button"}) {
		for (const char *loads : {"Screen/Menu", "Screen/Panel/Button"}) {
			send(saves, "save");
			send("Screen/Menu", "open");
			ASSERT_TRUE(tree->is_paused()) << saves << ", " << loads;
			send(loads, "load");
			run(0.05);
			EXPECT_EQ(state_of("Screen/Menu"), "Shut") << saves << ", " << loads;
			EXPECT_EQ(in_scene("Screen/Panel")->get("visible"), Variant(false)) << saves << ", " << loads;
			EXPECT_FALSE(tree->is_paused()) << saves << ", " << loads;
		}
	}
}

// The machine that hears first of a death loads the game, in which nobody has died. But one outside of the scene counts deaths.
TEST_F(ComingBackTest, WhatMadeSomebodyLoadHasntHappenedInTheLoadedGame) {
	const auto hears = [](const char *p_event, const Array &p_actions = Array()) {
		return design(Array::make(
				state("Before", Array(), Array::make(transition(p_event, "After"))), state("After", p_actions)));
	};
	const Array loads = Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}}));
	Node *top = level();
	below(put("Victim", top, Vector2(), hears("DIED", loads)), "SCMachine", "Legs", {{"template", hears("DIED")}});
	put("Rules", top, Vector2(), hears("lost", loads));
	put("Music", top, Vector2(), hears("lost"));
	enter(top);
	save();
	Node *counter = put("Counter", add("Outside"), Vector2(), hears("lost"));
	const auto expect_all_before = [&] {
		run(0.05);
		for (const char *machine : {"Victim/Machine", "Victim/Legs", "Rules/Machine", "Music/Machine"}) {
			EXPECT_EQ(in_scene(machine)->get("current_state").stringify(), "Before") << machine;
		}
	};
	ClassDB::class_call_static("SCMachine", "tell", in_scene("Victim"), "DIED");
	expect_all_before();
	machine_in(in_scene("Victim"))->call("broadcast_everywhere", "lost");
	expect_all_before();
	EXPECT_EQ(machine_in(counter)->get("current_state").stringify(), "After");
	ClassDB::class_call_static("SCMachine", "tell", in_scene("Music"), "lost");
	EXPECT_EQ(state_of("Music"), "After") << "what happens there is heard";
}

TEST_F(ComingBackTest, ABlowFromLaterPushesNobodyInTheLoadedGame) {
	Node *top = level();
	below(top, "CharacterBody2D", "Pushed");
	enter(top);
	save();
	of_add_on("tallowmere_move.gd")->call("add_push", in_scene("Pushed"), Vector2(500, 0));
	run(0.1);
	ASSERT_GT(place_of("Pushed").x, 10);
	load();
	run(0.1);
	EXPECT_EQ(place_of("Pushed"), Vector2());
}

// A hero who shows "Try again" as he dies, and is gone then. Nobody else would let the loaded game run.
TEST_F(ComingBackTest, APauseEndsWithALoadThoughWhoeverBeganItIsGone) {
	const NodePath panel("../../Screen/Panel");
	const Array back = Array::make(transition("FINISHED", "Ready"));
	Node *top = level(), *screen = below(top, "CanvasLayer", "Screen");
	put("Button", below(screen, "Panel", "Panel", {{"visible", false}}), Vector2(),
			design(Array::make(
					state("Ready", Array(), Array::make(transition("save", "Saving"), transition("load", "Loading"))),
					state("Saving", Array::make(make(SAVING, {{"what", SAVE_THE_SCENE}})), back),
					state("Loading", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})), back))));
	does<Node2D>("Victim", top,
			Array::make(make("SCSetVisibleAction", {{"node_path", panel}}),
					make("SCPauseGameAction", {{"keep_running_path", panel}}), make("SCQueueFreeAction")));
	enter(top);
	save();
	const auto load_from_panel = [&] {
		send("Screen/Panel/Button", "load");
		run(0.05);
	};
	for (int time = 0; time < 2; time++) {
		go();
		ASSERT_EQ(in_scene("Victim"), nullptr);
		ASSERT_TRUE(tree->is_paused());
		load_from_panel();
		EXPECT_NE(in_scene("Victim"), nullptr);
		EXPECT_EQ(in_scene("Screen/Panel")->get("visible"), Variant(false));
		EXPECT_FALSE(tree->is_paused());
	}
	go();
	send("Screen/Panel/Button", "save");
	run(0.05);
	load_from_panel();
	EXPECT_EQ(in_scene("Screen/Panel")->get("visible"), Variant(true)) << "saved in the open panel";
	EXPECT_TRUE(tree->is_paused()) << "saved in the open panel";
	ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
}

// Players save, and travel by a map, in a menu that is open. It is shut when they are back, but the log in it is as it was.
TEST_F(ComingBackTest, OpenMenusAreLeftShutWithAllThatOthersWroteInThem) {
	Node *top = level();
	// All on the screen runs on while the game is paused.
	Node *screen = below(top, "CanvasLayer", "Screen", {{"process_mode", Node::PROCESS_MODE_ALWAYS}});
	Node *panel = below(screen, "Panel", "Panel");
	below(panel, "Label", "Log", {{"text", "Nothing yet"}});
	put("Map", panel, Vector2(),
			design(Array::make(state("Lying", Array(), Array::make(transition("travel", "Travelling"))),
					state("Travelling", Array::make(make(CHANGE, {{"scene_path", CAVE}}))))));
	put("Menu", screen, Vector2(), pause_menu());
	put("Quest", screen, Vector2(),
			design(Array::make(state("Begun", Array(), Array::make(transition("found", "Telling"))),
					state("Telling",
							Array::make(make("SCSetTextAction",
									{{"node_path", NodePath("../../Panel/Log")}, {"text", "Found it"},
											{"run_mode", 0}})),
							Array::make(transition("FINISHED", "Over"))),
					state("Over", Array()))));
	enter(top);
	send("Screen/Quest", "found");
	run(0.05);
	send("Screen/Menu", "open");
	save();
	const auto expect_shut = [&](const char *p_how) {
		EXPECT_EQ(state_of("Screen/Menu"), "Shut") << p_how;
		EXPECT_EQ(in_scene("Screen/Panel")->get("visible"), Variant(false)) << p_how;
		EXPECT_FALSE(tree->is_paused()) << p_how;
		EXPECT_EQ(state_of("Screen/Quest"), "Over") << p_how;
		EXPECT_EQ(in_scene("Screen/Panel/Log")->get("text"), Variant("Found it")) << p_how;
	};
	send("Screen/Panel/Map", "travel");
	run(0.1);
	ASSERT_EQ(running(), "Cave");
	change(LEVEL);
	expect_shut("after a journey");
	load_the_next_day(LEVEL);
	run(0.05);
	expect_shut("loaded the next day");
}

// Their class lists more meshes than they have, and the engine complains about each that is asked for.
TEST_F(ComingBackTest, OfParticlesNobodyAsksForMeshesThatTheyLack) {
	Node *top = level();
	below(top, "GPUParticles3D", "Smoke", {{"amount", 5}});
	enter(top);
	in_scene("Smoke")->set("amount", 7);
	expect_each_time([&](const char *how) { EXPECT_EQ(in_scene("Smoke")->get("amount"), Variant(7)) << how; });
}

// The physics take characters along one frame late. What comes back would still meet them where they stood.
TEST_F(ComingBackTest, NobodySetsOffWhatTheyAreNotOnAnyMore) {
	const Ref<Resource> plate =
			design(Array::make(state("Up", Array(), Array::make(transition("body_entered", "Down"))),
					state("Down", Array(), Array::make(transition("reset", "Up")))));
	const struct {
		const char *body, *area, *collision;
		Variant shape, on, off;
	} worlds[] = {{"CharacterBody2D", "Area2D", "CollisionShape2D", circle(5), Vector2(), Vector2(100, 0)},
			{"CharacterBody3D", "Area3D", "CollisionShape3D", round<SphereShape3D>(1), Vector3(), Vector3(20, 0, 0)}};
	Node *top = level();
	for (const auto &world : worlds) {
		for (const char *each : {world.body, world.area}) {
			below(below(top, each, each), world.collision, "Shape", {{"shape", world.shape}});
		}
		below(top->get_node<Node>(world.area), "SCMachine", "Machine", {{"template", plate}});
	}
	const auto expect_plates = [&](const char *p_state, const char *p_how) {
		run(0.1);
		for (const auto &world : worlds) {
			EXPECT_EQ(state_of(world.area), p_state) << world.area << ", " << p_how;
		}
	};
	enter(top);
	expect_plates("Down", "at first");
	for (const auto &world : worlds) {
		in_scene(world.body)->set("position", world.off);
	}
	run(0.1);
	for (const auto &world : worlds) {
		send(world.area, "reset");
	}
	save();
	change(CAVE);
	change(LEVEL);
	expect_plates("Up", "after a visit");
	for (const auto &world : worlds) {
		in_scene(world.body)->set("position", world.on);
	}
	expect_plates("Down", "stepped on");
	for (const auto &world : worlds) {
		memdelete(in_scene(world.area));
	}
	load();
	expect_plates("Up", "broken and loaded");
}

TEST_F(ComingBackTest, ALoadedSceneStartedAgainIsAsItBeganInThatGame) {
	hero_design->take_over_path("res://hero.tres");
	give("Hero", "coins", 500);
	give("Hero", "health", 100);
	change(CAVE);
	give("Hero", "coins", 505);
	give("Hero", "health", 7);
	save();
	change(TITLE);
	ClassDB::class_call_static("SCMachine", "set_global_value", "coins", 3);
	change(VILLAGE);
	change(CAVE);
	load();
	run(0.05);
	EXPECT_EQ(held("Hero", "health"), Variant(7));
	restart();
	EXPECT_EQ(held("Hero", "coins"), Variant(500));
	EXPECT_EQ(held("Hero", "health"), Variant(100));
}

TEST_F(ComingBackTest, ChangesOverTimeTakeNoLongerForWhoComesAndGoes) {
	Node *top = level();
	does<Node2D>("Ferry", top,
			Array::make(make("SCMoveToAction", {{"to", Vector3(100, 0, 0)}, {"duration", 4.0}, {"smooth", false}})));
	does<PointLight2D>("Lamp", top,
			Array::make(make("SCTweenPropertyAction",
					{{"property", "energy"}, {"to", 1.0}, {"relative", true}, {"duration", 4.0}, {"curve", 0}})));
	does<Node2D>("Sky", top,
			Array::make(make("SCEaseVariableAction", {{"variable_name", "hour"}, {"to", 12.0}, {"seconds", 4.0}})),
			Array::make(variable("hour", 0.0)));
	Ref<Curve> up_and_down;
	up_and_down.instantiate();
	for (const int x : {0, 1, 2}) {
		up_and_down->add_point(Vector2((float)x / 2, (float)(x % 2)));
	}
	does<Node2D>("Star", top,
			Array::make(make("SCEaseAlongCurveAction",
					{{"variable_name", "glow"}, {"to", 8.0}, {"seconds", 4.0}, {"curve", up_and_down}})),
			Array::make(variable("glow", 2.0)));
	enter(top);
	go();
	double before = 0;
	for (int visit = 0; visit < 3; visit++) {
		run(1);
		change(CAVE);
		change(LEVEL);
		const double x = place_of("Ferry").x;
		EXPECT_GT(x, before + 20);
		EXPECT_LT(x, before + 40);
		before = x;
	}
	run(1);
	EXPECT_EQ(place_of("Ferry"), Vector2(100, 0));
	EXPECT_NEAR((double)in_scene("Lamp")->get("energy"), 2, 0.001);
	EXPECT_EQ(held("Sky", "hour"), Variant(12.0));
	EXPECT_EQ(held("Star", "glow"), Variant(2.0)) << "as dark as before";
	change(CAVE);
	change(LEVEL);
	EXPECT_NEAR((double)in_scene("Lamp")->get("energy"), 2, 0.001);
}

TEST_F(ComingBackTest, WhatASceneBeganWithInTheMixerIsSoAgain) {
	AudioServer *mixer = AudioServer::get_singleton();
	mixer->add_bus_effect(0, memnew(AudioEffectReverb));
	const int effect = mixer->get_bus_effect_count(0) - 1;
	const auto echo = [&](int p_mode) { return make("SCSetBusEffectAction", {{"effect", effect}, {"mode", p_mode}}); };
	Node *top = level();
	put("Air", top, Vector2(),
			design(Array::make(state("First", Array::make(echo(1)), Array::make(transition("FINISHED", "Rest"))),
					state("Rest", Array()))));
	does<Node2D>("Diver", top, Array::make(echo(0)));
	enter(top);
	EXPECT_FALSE(mixer->is_bus_effect_enabled(0, effect));
	change(CAVE);
	mixer->set_bus_effect_enabled(0, effect, true);
	change(LEVEL);
	EXPECT_FALSE(mixer->is_bus_effect_enabled(0, effect)) << "after a visit";
	save();
	go();
	EXPECT_TRUE(mixer->is_bus_effect_enabled(0, effect));
	load();
	run(0.05);
	EXPECT_FALSE(mixer->is_bus_effect_enabled(0, effect)) << "loaded under water";
	mixer->remove_bus_effect(0, effect);
}

// Saved before the door to him, he is fought, lost or won, and fought again.
TEST_F(ComingBackTest, ABossWhoWasAsleepIsAsleepAndWhole) {
	const Ref<Script> hurt_box = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd");
	Node *top = level();
	Node *boss = put("Boss", top, Vector2(),
			design(Array::make(state("Sleeping", Array(), Array::make(transition("HURT", "Raging"))),
						   state("Raging", Array(), Array::make(transition("DIED", "Dead"))), state("Dead", Array())),
					Array::make(variable("health", 10))));
	Node *box = below(boss, "Node", "HurtBox");
	box->set_script(hurt_box);
	box->set("invincibility_time", 0.0);
	boss->set_process_mode(Node::PROCESS_MODE_DISABLED);
	enter(top);
	const auto fight = [&] {
		in_scene("Boss")->set_process_mode(Node::PROCESS_MODE_INHERIT);
		run(0.05);
		in_scene("Boss/HurtBox")->call("take_hit", 4);
		in_scene("Boss/HurtBox")->call("take_hit", 99);
		EXPECT_EQ(state_of("Boss"), "Dead");
	};
	const auto expect_whole = [&](const char *how) {
		EXPECT_FALSE(machine_in(in_scene("Boss"))->call("is_running")) << how;
		in_scene("Boss")->set_process_mode(Node::PROCESS_MODE_INHERIT);
		run(0.05);
		EXPECT_EQ(state_of("Boss"), "Sleeping") << how;
		EXPECT_EQ(held("Boss", "health"), Variant(10)) << how;
	};
	expect_each_time(expect_whole, fight);
}

// Else who saves with his last health dies of the same blow with every loading.
TEST_F(ComingBackTest, ABlowThatHasStruckStrikesNobodyAgain) {
	const Ref<Script> hurt_box = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd");
	Node *top = level();
	for (const auto &[name, safe_for] : {std::pair{"Safe", 10.0}, std::pair{"Frail", 0.0}}) {
		Node *foe = does<CharacterBody2D>(name, top, Array(), Array::make(variable("health", 100)));
		Node *shape = below(foe, "CollisionShape2D", "Shape");
		const Ref<CapsuleShape2D> round = memnew(CapsuleShape2D);
		shape->set("shape", round);
		Node *box = below(foe, "Node", "HurtBox");
		box->set_script(hurt_box);
		box->set("invincibility_time", safe_for);
	}
	put("Fighter", top, Vector2(),
			design(Array::make(state("Standing", Array(), Array::make(transition("strike", "Striking"))),
					state("Striking", Array::make(make("SCAttackAction")),
							Array::make(transition("FINISHED", "Standing"))))));
	enter(top);
	run(0.1);
	send("Fighter", "strike");
	run(0.05);
	ASSERT_LT((double)held("Frail", "health"), 100);
	const Variant health = held("Frail", "health");
	expect_each_time([&](const char *how) {
		run(0.1);
		EXPECT_EQ(state_of("Fighter"), "Striking") << how;
		EXPECT_EQ(held("Frail", "health"), health) << how;
		EXPECT_TRUE(in_scene("Safe/HurtBox")->call("is_safe")) << how;
		run(0.5);
		EXPECT_EQ(state_of("Fighter"), "Standing") << how;
	});
}

// ---- Machines that lead out of the scene themselves ----

TEST_F(ComingBackTest, ADoorThatWasOpenedWithItsKeyStaysOpen) {
	enum { ALONE, IN_A_STATE, BESIDE_OTHERS };
	for (const int place : {ALONE, IN_A_STATE, BESIDE_OTHERS}) {
		const Ref<Resource> takes_key =
				make("SCSetVariableAction", {{"variable_name", "keys"}, {"operation", 1}, {"value", -1}});
		Array states = Array::make(state("Locked", Array(), Array::make(transition("key", "Open"))),
				state("Open", Array::make(takes_key), Array::make(transition("touch", "Asking"))),
				state("Asking",
						Array::make(make("SCShowChoicesAction",
								{{"box_path", NodePath("../../Box")}, {"choices", Array::make("Go in")}})),
						Array::make(transition("yes", "Creaking"))),
				state("Creaking", Array::make(make("SCWaitAction", {{"seconds", 0.2}})),
						Array::make(transition("FINISHED", "Leaving"))),
				state("Leaving", Array::make(make(CHANGE, {{"scene_path", CAVE}}))));
		if (place != ALONE) {
			const Ref<Resource> around = state("Around", Array::make(takes_key));
			if (place == IN_A_STATE) {
				around->set("sub_states", states);
			} else {
				const Ref<Resource> lamp = make("SCMachineParallelState"), door = make("SCMachineParallelState");
				lamp->set("states",
						Array::make(
								state("Dark", Array(), Array::make(transition("key", "Lit"))), state("Lit", Array())));
				door->set("states", states);
				around->set("parallel_states", Array::make(lamp, door));
			}
			states = Array::make(around);
		}
		Node *top = level();
		below(top, "VBoxContainer", "Box");
		put("Door", top, Vector2(), design(states, Array::make(variable("keys", 2))));
		forget_level();
		enter(top);
		send("Door", "key");
		const auto expect_open = [&](const char *how) {
			run(0.3);
			EXPECT_EQ(running(), "Level") << how;
			String names;
			for (const Variant &active : Array(machine_in(in_scene("Door"))->call("active_states"))) {
				names += active.stringify() + " ";
			}
			EXPECT_EQ(names,
					place == ALONE				  ? "Open "
							: place == IN_A_STATE ? "Around Open "
												  : "Around Lit Open ")
					<< how;
			EXPECT_EQ(held("Door", "keys"), Variant(place == ALONE ? 1 : 0)) << how;
			EXPECT_EQ(in_scene("Box")->get_child_count(), 0) << how;
		};
		const auto go_in = [&] {
			send("Door", "touch");
			EXPECT_EQ(in_scene("Box")->get_child_count(), 1);
			send("Door", "yes");
			run(0.4);
			EXPECT_EQ(running(), "Cave");
		};
		go_in();
		change(LEVEL);
		expect_each_time(expect_open);
		go_in();
		change(LEVEL);
		expect_open("after another visit");
	}
}

TEST_F(ComingBackTest, ADoorStaysOpenWhateverEndsItsSwinging) {
	const auto sends = [](double delay) {
		return make("SCSendEventAction", {{"event_name", "over"}, {"delay", delay}, {"wait_for_previous", delay == 0}});
	};
	const auto asks = [](const Ref<Resource> &condition, const char *event) {
		return make("SCCheckAction", {{"condition", condition}, {"true_event", event}, {"run_mode", EVERY_FRAME}});
	};
	const Ref<Resource> turns = make("SCTweenPropertyAction",
								{{"property", "rotation"}, {"to", 2.0}, {"duration", 0.1}, {"wait_for_end", true}}),
						has_turned =
								make("SCPropertyCondition", {{"property", "rotation"}, {"test", 2}, {"value", 1.9}}),
						is_called = make("SCVariableCondition", {{"variable_name", "is_called"}, {"test", 6}}),
						asks_bell = make("SCSendEventAction",
								{{"event_name", "ring"}, {"reach", 3}, {"to_node_path", NodePath("../../Bell")}}),
						answers = make("SCSendEventAction",
								{{"event_name", "over"}, {"reach", 3}, {"to_node_path", NodePath("../../Door")},
										{"wait_for_previous", true}});
	const std::pair<const char *, Array> ends[] = {
			{"waits and sends", Array::make(make("SCWaitAction", {{"seconds", 0.1}}), sends(0))},
			{"sends later", Array::make(sends(0.1))},
			{"asks for the time", Array::make(asks(make("SCTimeoutCondition", {{"seconds", 0.1}}), "over"))},
			{"asks whether it has turned", Array::make(turns, asks(has_turned, "over"))},
			{"asks another machine", Array::make(asks_bell)},
	};
	for (const auto &[how, swinging] : ends) {
		Node *top = level();
		put("Bell", top, Vector2(),
				design(Array::make(state("Quiet", Array(), Array::make(transition("ring", "Ringing"))),
						state("Ringing", Array::make(make("SCWaitAction", {{"seconds", 0.1}}), answers),
								Array::make(transition("FINISHED", "Quiet"))))));
		put("Door", top, Vector2(),
				design(Array::make(state("Locked", Array(), Array::make(transition("key", "Open"))),
							   state("Open", Array::make(asks(is_called, "call")),
									   Array::make(transition("call", "Swinging"))),
							   state("Swinging", swinging, Array::make(transition("over", "Leaving"))),
							   state("Leaving", Array::make(make(CHANGE, {{"scene_path", CAVE}})))),
						Array::make(variable("is_called", false))));
		forget_level();
		enter(top);
		send("Door", "key");
		run(0.05);
		for (int visit = 0; visit < 2; visit++) {
			give("Door", "is_called", true);
			run(0.4);
			ASSERT_EQ(running(), "Cave") << how << visit;
			change(LEVEL);
			run(0.3);
			ASSERT_EQ(running(), "Level") << how << visit;
			EXPECT_EQ(state_of("Door"), "Open") << how << visit;
			// What was found isn't found again, until it has changed.
			give("Door", "is_called", false);
			run(0.05);
		}
	}
}

TEST_F(ComingBackTest, WhoeverDiedStaysDeadThoughThatLedOn) {
	Node *top = level();
	Node *boss = put("Boss", top, Vector2(),
			design(Array::make(state("Sleeping", Array(), Array::make(transition("seen", "Fighting"))),
						   state("Fighting", Array(), Array::make(transition("DIED", "Dying"))),
						   state("Dying", Array::make(make("SCWaitAction", {{"seconds", 0.1}})),
								   Array::make(transition("FINISHED", "Leaving"))),
						   state("Leaving", Array::make(make(CHANGE, {{"scene_path", CAVE}})))),
					Array::make(variable("health", 10))));
	below(boss, "Node", "HurtBox")
			->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	enter(top);
	send("Boss", "seen");
	in_scene("Boss/HurtBox")->call("take_hit", 99);
	run(0.3);
	ASSERT_EQ(running(), "Cave");
	change(LEVEL);
	expect_each_time([&](const char *how) {
		run(0.3);
		ASSERT_EQ(running(), "Level") << how;
		EXPECT_EQ(state_of("Boss"), "Leaving") << how;
	});
}

// ---- Machines that save the game themselves ----

TEST_F(ComingBackTest, AStoryGoesOnBehindItsSaveWithEachRewardOnce) {
	const auto gains = [](int coins) {
		return make("SCSetVariableAction", {{"variable_name", "gold"}, {"operation", 1}, {"value", coins}});
	};
	const Ref<Resource> rings =
			make("SCSendEventAction", {{"event_name", "ring"}, {"reach", 3}, {"to_node_path", NodePath("../../Bell")}});
	const Ref<Resource> saves = make(SAVING, doing(SAVE_THE_SCENE));
	Node *top = level();
	put("Bell", top, Vector2(),
			design(Array::make(
					state("Quiet", Array(), Array::make(transition("ring", "Ringing"))), state("Ringing", Array()))));
	put("Story", top, Vector2(),
			design(Array::make(state("Begun", Array(), Array::make(transition("mill", "Mill"))),
						   state("Mill", Array::make(gains(10), saves), Array::make(transition("worked", "Way"))),
						   state("Way", Array::make(make("SCWaitAction", {{"seconds", 0.2}})),
								   Array::make(transition("FINISHED", "Bridge"))),
						   // Nothing but the machine itself leads from one to the next.
						   state("Bridge",
								   Array::make(gains(100), make(SAVING, doing(SAVE_THE_SCENE, {{"slot", "late"}})),
										   rings))),
					Array::make(variable("gold", 0))));
	enter(top);
	send("Story", "mill");
	run(0.4);
	ASSERT_EQ(held("Story", "gold"), Variant(110));
	const struct {
		const char *slot, *first;
		int gold;
	} rows[] = {{"save", "Way", 10}, {"late", "Bridge", 110}};
	for (const auto &row : rows) {
		for (const bool next_day : {false, true}) {
			if (next_day) {
				change(TITLE);
				change(LEVEL);
			}
			leave_no_machine(SAVING, doing(LOAD_THE_SCENE, {{"slot", row.slot}}));
			EXPECT_EQ(state_of("Story"), row.first) << next_day;
			EXPECT_EQ(held("Story", "gold"), Variant(row.gold)) << row.slot << next_day;
			run(0.4);
			EXPECT_EQ(held("Story", "gold"), Variant(110)) << row.slot << next_day;
			EXPECT_EQ(state_of("Bell"), "Ringing") << row.slot << next_day;
		}
	}
}

TEST_F(ComingBackTest, WhoSavesAndEndsTheGameDoesntEndItAgain) {
	const auto tells = [](const char *event, const char *whom) {
		return make("SCSendEventAction", {{"event_name", event}, {"reach", 3}, {"to_node_path", NodePath(whom)}});
	};
	const Ref<Resource> saves = make(SAVING, doing(SAVE_THE_SCENE)), asks = tells("save", "../../Keeper"),
						tells_another = tells("out", "../../Program"),
						quits = make("SCQuitGameAction", {{"after_seconds", 1e7}}),
						leaves = make(CHANGE, {{"scene_path", TITLE}, {"fade_seconds", 0.2}});
	for (const Ref<Resource> &ends : {quits, leaves}) {
		const struct {
			const char *who;
			Ref<Resource> saving, out;
		} rows[] = {{"itself", saves, ends}, {"tells another one to end it", saves, tells_another},
				{"asks another one to save it", asks, ends}};
		for (const auto &[who, saving, out] : rows) {
			const std::string how = std::string(who) + (ends == leaves ? ", leaves" : ", quits");
			Node *top = level();
			put("Program", top, Vector2(),
					design(Array::make(state("On", Array(), Array::make(transition("out", "Off"))),
							state("Off", Array::make(ends)))));
			put("Keeper", top, Vector2(),
					design(Array::make(state("Idle", Array(), Array::make(transition("save", "Saving"))),
							state("Saving", Array::make(saves), Array::make(transition("FINISHED", "Idle"))))));
			put("Bed", top, Vector2(),
					design(Array::make(state("Bought", Array(), Array::make(transition("make", "Made"))),
							state("Made", Array(), Array::make(transition("sleep", "Saving"))),
							state("Saving", Array::make(saving), Array::make(transition("FINISHED", "Dreaming"))),
							state("Dreaming", Array::make(make("SCWaitAction", {{"seconds", 0.1}})),
									Array::make(transition("FINISHED", "Out"))),
							state("Out", Array::make(out)))));
			forget_level();
			enter(top);
			send("Bed", "make");
			send("Bed", "sleep");
			run(0.2);
			ASSERT_EQ(state_of("Bed"), "Out") << how;
			// As the screen goes dark.
			give("Hero", "health", 3);
			run(0.3);
			ASSERT_EQ(running(), ends == leaves ? "Title" : "Level") << how;
			load_the_next_day(LEVEL);
			run(0.5);
			ASSERT_EQ(running(), "Level") << how;
			EXPECT_EQ(state_of("Bed"), "Made") << how;
			EXPECT_EQ(state_of("Program"), "On") << how;
			EXPECT_EQ(held("Hero", "health"), Variant(10)) << how;
		}
	}
}

// Nobody stands there who could be led back, so it is told on from what the player did last.
TEST_F(ComingBackTest, AStoryIsToldOnFromWhereItWasSaved) {
	const Ref<Resource> saves = make(SAVING, doing(SAVE_THE_SCENE)), leaves = make(CHANGE, {{"scene_path", TITLE}}),
						pays = make(
								"SCSetVariableAction", {{"variable_name", "gold"}, {"operation", 1}, {"value", 10}}),
						asks = make("SCShowChoicesAction",
								{{"box_path", NodePath("../../Answers")}, {"choices", Array::make("Stop for today")},
										{"events", Array::make("stop")}});
	const struct {
		const char *when;
		Array begun, leaving;
	} rows[] = {{"before the choice", Array::make(pays, saves), Array::make(leaves)},
			{"behind it", Array::make(pays), Array::make(saves, leaves)}};
	for (const auto &[when, begun, leaving] : rows) {
		Node *top = level();
		put("Story", top, Vector2(),
				design(Array::make(state("Begun", begun, Array::make(transition("FINISHED", "Asking"))),
							   state("Asking", Array::make(asks), Array::make(transition("stop", "Leaving"))),
							   state("Leaving", leaving)),
						Array::make(variable("gold", 0))));
		below(top, "VBoxContainer", "Answers");
		forget_level();
		file(LEVEL, top);
		change(LEVEL);
		for (const char *day : {"today", "tomorrow", "the day after"}) {
			ASSERT_EQ(running(), "Level") << when << ", " << day;
			EXPECT_EQ(state_of("Story"), "Asking") << when << ", " << day;
			EXPECT_EQ(held("Story", "gold"), Variant(10)) << when << ", " << day;
			ASSERT_EQ(in_scene("Answers")->get_child_count(), 1) << when << ", " << day;
			in_scene("Answers")->get_child(0)->emit_signal("pressed");
			run(0.1);
			ASSERT_EQ(running(), "Title") << when << ", " << day;
			load_the_next_day(LEVEL);
			run(0.1);
		}
	}
}

// Some questions can be asked only once.
TEST_F(ComingBackTest, ATalkGoesOnAtItsLine) {
	const auto line = [](const char *id, const char *next) {
		return made("conversation_line.gd", {{"id", id}, {"words", id}, {"next_line", next}});
	};
	const Ref<Resource> talk = made("conversation.gd",
			{{"display_name", "Chat"},
					{"lines", Array::make(line("hello", "news"), line("news", "bye"), line("bye", ""))}});
	Node *top = level();
	put("Neighbour", top, Vector2(),
			design(Array::make(state("Silent", Array(), Array::make(transition("go", "Talking"))),
					state("Talking", Array::make(make("SCStartDialogueAction", {{"conversation", talk}})),
							Array::make(transition("FINISHED", "Silent"))))));
	below(top, "PanelContainer", "Box")->set_script(script("dialogue_box.gd"));
	enter(top);
	go();
	const auto words = [&] { return String(in_scene("Box")->find_child("Words", true, false)->get("text")); };
	in_scene("Box")->emit_signal("moved_on");
	expect_each_time([&](const char *how) { EXPECT_EQ(words(), "news") << how; },
			[&] { in_scene("Box")->emit_signal("moved_on"); });
	// A new one begins at its beginning.
	in_scene("Box")->emit_signal("moved_on");
	in_scene("Box")->emit_signal("moved_on");
	ASSERT_EQ(state_of("Neighbour"), "Silent");
	go();
	EXPECT_EQ(words(), "hello");
}

TEST_F(ComingBackTest, ASavedGameThatWasDeletedStaysSo) {
	Node *top = level();
	put("Bed", top, Vector2(),
			design(Array::make(state("Made", Array(), Array::make(transition("sleep", "Saving"))),
					state("Saving",
							Array::make(make(SAVING, doing(SAVE_THE_SCENE)),
									make(CHANGE, {{"scene_path", TITLE}, {"fade_seconds", 0.2}}))))));
	enter(top);
	send("Bed", "sleep");
	leave_no_machine(SAVING, doing(DELETE));
	run(0.4);
	ASSERT_EQ(running(), "Title");
	EXPECT_EQ(saved("user://tallowmere/save.scene.json"), "");
}

// ---- Levels and menus ----

TEST_F(ComingBackTest, ALevelIsSetUpOnceAndItsTimeBeginsAnew) {
	const Ref<Resource> none_left =
			make("SCVariableCondition", {{"variable_name", "left"}, {"test", 5}, {"value", 0.0}});
	const auto set = [](const char *name, int operation, double value, int mode = 0) {
		return make("SCSetVariableAction",
				{{"variable_name", name}, {"operation", operation}, {"value", value}, {"per_second", mode != 0},
						{"run_mode", mode}});
	};
	const Ref<Resource> coins = set("coins", 1, 10);
	coins->set("wait_for_previous", true);
	const std::pair<const char *, Array> clocks[] = {{"waits", Array::make(make("SCWaitAction", {{"seconds", 0.3}}))},
			{"counts",
					Array::make(set("left", 4, 1, EVERY_FRAME),
							make("SCCheckAction",
									{{"condition", none_left}, {"true_event", "over"}, {"run_mode", EVERY_FRAME}}))}};
	for (const auto &[clock, actions] : clocks) {
		Node *top = level();
		put("Rules", top, Vector2(),
				design(Array::make(state("Ready", Array::make(set("left", 0, 0.3)),
										   Array::make(transition("start", "Playing"))),
							   state("Playing", actions,
									   Array::make(transition("FINISHED", "Lost"), transition("over", "Lost"),
											   transition("hit", "Hurt"))),
							   state("Hurt", Array(), Array::make(transition("FINISHED", "Playing"))),
							   state("Lost", Array::make(make(CHANGE, {{"scene_path", CAVE}})))),
						Array::make(variable("left", 0.0))));
		put("Trees", top, Vector2(),
				design(Array::make(state("Growing", Array::make(make("SCWaitAction", {{"seconds", 0.1}}), coins),
										   Array::make(transition("exit", "Leaving"))),
							   state("Leaving", Array::make(make(CHANGE, {{"scene_path", CAVE}})))),
						Array::make(variable("coins", 0))));
		forget_level();
		enter(top);
		for (int visit = 0; visit < 3; visit++) {
			run(0.5);
			ASSERT_EQ(running(), "Level") << clock << visit;
			EXPECT_EQ(held("Trees", "coins"), Variant(10)) << clock << visit;
			send("Rules", "start");
			send("Rules", "hit");
			run(0.15);
			ASSERT_EQ(running(), "Level") << clock << visit;
			run(0.5);
			ASSERT_EQ(running(), "Cave") << clock << visit;
			change(LEVEL);
			send("Trees", "exit");
			run(0.1);
			ASSERT_EQ(running(), "Cave") << clock << visit;
			change(LEVEL);
		}
	}
}

// It leads back to its beginning, which is for the next visit.
TEST_F(ComingBackTest, APageOfResultsAddsUpOnceOnEachVisit) {
	const auto adds_to = [](const char *p_name) {
		return make("SCSetVariableAction", {{"variable_name", p_name}, {"operation", 1}, {"value", 1}});
	};
	const auto leaves = [](double p_fade) { return make(CHANGE, {{"scene_path", CAVE}, {"fade_seconds", p_fade}}); };
	const auto page = [&](const Array &p_leaving, const char *p_next = "Adding Up") {
		return Array::make(
				state("Adding Up", Array::make(adds_to("visits")), Array::make(transition("FINISHED", "Shown"))),
				state("Shown", Array(), Array::make(transition("on", "Leaving"))),
				state("Leaving", p_leaving, Array::make(transition("FINISHED", p_next))),
				state("Tidying", Array::make(adds_to("tidied")), Array::make(transition("FINISHED", "Adding Up"))));
	};
	const auto around = [](const char *p_inner, const Array &p_states) {
		const Ref<Resource> outer = state("Around", Array());
		outer->set(p_inner, p_states);
		return Array::make(outer);
	};
	const auto region = [](const Array &p_states) { return make("SCMachineParallelState", {{"states", p_states}}); };
	const Ref<Resource> jingle = make("SCWaitAction", {{"seconds", 5.0}});
	const std::pair<const char *, Array> pages[] = {
			{"at once", page(Array::make(leaves(0)))},
			{"fading", page(Array::make(leaves(0.05)))},
			{"with a jingle behind the way out", page(Array::make(leaves(0), jingle))},
			{"tidying up first", page(Array::make(leaves(0.05)), "Tidying")},
			{"in a state", around("sub_states", page(Array::make(leaves(0))))},
			{"beside others",
					around("parallel_states",
							Array::make(region(Array::make(state("Music", Array()))),
									region(page(Array::make(leaves(0))))))},
	};
	for (const auto &[how, states] : pages) {
		Node *top = level();
		put("Page", top, Vector2(), design(states, Array::make(variable("visits", 0), variable("tidied", 0))));
		forget_level();
		enter(top);
		const bool tidies = std::string(how).starts_with("tidying");
		const auto expect_visit = [&](int p_visit) {
			EXPECT_EQ(held("Page", "visits"), Variant(p_visit)) << how;
			EXPECT_EQ(held("Page", "tidied"), Variant(tidies ? p_visit - 1 : 0)) << how;
			const Array active = machine_in(in_scene("Page"))->call("active_states");
			EXPECT_EQ(active.back().stringify(), "Shown") << how;
		};
		const auto come_back = [&] {
			send("Page", "on");
			run(0.2);
			ASSERT_EQ(running(), "Cave") << how;
			change(LEVEL);
		};
		expect_visit(1);
		come_back();
		expect_visit(2);
		save();
		come_back();
		expect_visit(3);
		load();
		expect_visit(2);
		come_back();
		expect_visit(3);
	}
}

TEST_F(ComingBackTest, WhatIsBehindAWayOutIsDoneThoughNobodyComesBack) {
	write_whole("user://broken.tscn", String("[gd_scene").to_utf8_buffer());
	struct Case {
		const char *who;
		Settings goes;
		const char *comes_to;
		bool is_players = false;
		bool has_player = true;
		int more = 0;
		bool loads = false;
	};
	for (const Case &each : {Case{"a title", {{"scene_path", CAVE}}, "Cave", false, false},
				 Case{"the player's own", {{"scene_path", CAVE}}, "Cave", true},
				 // It begins anew there.
				 Case{"a restart", {{"go_to", 1}, {"put_globals_back", false}}, "Level", false, true, 1},
				 Case{"in vain", {{"scene_path", "user://broken.tscn"}}, "Level"},
				 Case{"and loads a game", {{"scene_path", CAVE}}, "Level", false, true, 0, true}}) {
		const Ref<Resource> adds =
				make("SCSetVariableAction", {{"variable_name", "coins"}, {"operation", 1}, {"value", 1}});
		Settings goes = each.goes;
		goes.push_back({"fade_seconds", 0.05});
		Array going = Array::make(make(CHANGE, goes));
		if (each.loads) {
			going.push_back(make(SAVING, doing(LOAD_THE_SCENE)));
		}
		const Ref<Resource> leads_out =
				design(Array::make(state("Idle", Array::make(adds), Array::make(transition("leave", "Going"))),
							   state("Going", going, Array::make(transition("FINISHED", "Idle")))),
						Array::make(variable("coins", 0, {{"is_global", true}})));
		Node *top = level();
		Node *hero = each.has_player ? put("Hero", top, Vector2(), hero_design) : top;
		put("Exit", each.is_players ? hero : top, Vector2(), leads_out);
		forget_level();
		file(LEVEL, top);
		ClassDB::class_call_static("SCMachine", "set_global_value", "coins", 0);
		change(LEVEL);
		save();
		send(each.is_players ? "Hero/Exit" : "Exit", "leave");
		run(0.3);
		EXPECT_EQ(running(), each.comes_to) << each.who;
		EXPECT_EQ(ClassDB::class_call_static("SCMachine", "global_value", "coins"), Variant(2 + each.more)) << each.who;
	}
	take_errors();
	warnings.clear();
}

TEST_F(ComingBackTest, AMenuThatLeadsAwayIsShutAndCanBeOpened) {
	const NodePath panel("../../Panel"), page("../../Page");
	const auto shows = [](const NodePath &path, int what) {
		return make("SCSetVisibleAction", {{"node_path", path}, {"what", what}});
	};
	for (const bool pauses : {false, true}) {
		for (const bool by_page : {false, true}) {
			Array opens = Array::make(shows(panel, 0));
			if (pauses) {
				opens.append(make("SCPauseGameAction"));
			}
			Node *top = level();
			Node *screen = below(top, "CanvasLayer", "Screen");
			below(screen, "Panel", "Panel");
			below(screen, "Panel", "Page");
			const Array ways = Array::make(transition("page", "Page"), transition("travel", "Travelling"));
			put("Menu", screen, Vector2(),
					design(Array::make(state("Begun", Array::make(shows(panel, 1), shows(page, 1)),
											   Array::make(transition("FINISHED", "Shut"))),
							state("Shut", Array(), Array::make(transition("open", "Open"))), state("Open", opens, ways),
							state("Page", Array::make(shows(page, 0)), ways),
							state("Travelling", Array::make(make(CHANGE, {{"scene_path", CAVE}}))))));
			forget_level();
			enter(top);
			for (int visit = 0; visit < 3; visit++) {
				EXPECT_EQ(state_of("Screen/Menu"), "Shut") << pauses << by_page << visit;
				EXPECT_FALSE(in_scene("Screen/Panel")->get("visible")) << pauses << by_page << visit;
				EXPECT_FALSE(in_scene("Screen/Page")->get("visible")) << pauses << by_page << visit;
				EXPECT_FALSE(tree->is_paused()) << pauses << by_page << visit;
				send("Screen/Menu", "open");
				EXPECT_TRUE(in_scene("Screen/Panel")->get("visible")) << pauses << by_page << visit;
				if (by_page) {
					send("Screen/Menu", "page");
				}
				send("Screen/Menu", "travel");
				run(0.1);
				ASSERT_EQ(running(), "Cave");
				change(LEVEL);
			}
		}
	}
}

// It says "You win!". One that pauses the game needn't be hidden by anybody. One that was hidden answers when a script shows it.
TEST_F(ComingBackTest, APanelThatLeadsAwayOnceIsShut) {
	const auto shows = [](int what) {
		return make("SCSetVisibleAction", {{"node_path", NodePath("../../Screen/Panel")}, {"what", what}});
	};
	const Ref<Resource> leaves = make(CHANGE, {{"scene_path", CAVE}}),
						hears = make("SCEventOnSignalAction",
								{{"node_path", NodePath("../../Screen/Panel/Next")}, {"signal_name", "pressed"},
										{"event_name", "next"}});
	for (const bool pauses : {false, true}) {
		SCOPED_TRACE(pauses);
		Node *top = level();
		Node *panel = below(below(top, "CanvasLayer", "Screen"), "Panel", "Panel", {{"visible", false}});
		below(panel, "Button", "Next");
		put("Boss", top, Vector2(),
				design(Array::make(state("Fighting", Array(), Array::make(transition("win", "Won"))),
						state("Won", Array::make(shows(0), hears, pauses ? make("SCPauseGameAction") : hears),
								Array::make(transition("next", "Leaving"))),
						state("Leaving", pauses ? Array::make(leaves) : Array::make(shows(1), leaves)))));
		forget_level();
		enter(top);
		for (const char *event : {"win", "next"}) {
			send("Boss", event);
			run(0.1);
		}
		ASSERT_EQ(running(), "Cave");
		change(LEVEL);
		panel = in_scene("Screen/Panel");
		EXPECT_EQ(panel->get("visible"), Variant(false));
		panel->set("visible", true);
		EXPECT_EQ(panel->get("mouse_behavior_recursive"), Variant(Control::MOUSE_BEHAVIOR_INHERITED));
	}
}

// He has left by a door that is used with a key, and comes back elsewhere.
TEST_F(ComingBackTest, ADoorKnowsThatThePlayerIsntThereAnyMore) {
	Node *top = level();
	for (const char *each : {"CharacterBody2D", "Area2D"}) {
		Node *body = below(top, each, each == std::string("Area2D") ? "Door" : "Hero");
		below(body, "CollisionShape2D", "Shape", {{"shape", circle(5)}});
	}
	below(top->get_node<Node>("Hero"), "SCMachine", "Machine", {{"template", hero_design}});
	below(top->get_node<Node>("Door"), "SCMachine", "Machine",
			{{"template",
					design(Array::make(state("Far", Array(), Array::make(transition("body_entered", "Near"))),
							state("Near", Array(),
									Array::make(transition("body_exited", "Far"), transition("use", "Leaving"))),
							state("Leaving", Array::make(make(CHANGE, {{"scene_path", CAVE}})))))}});
	top->get_node<Node>("Door")->set("position", Vector2(100, 0));
	file(LEVEL, top);
	change(LEVEL);
	for (int visit = 0; visit < 2; visit++) {
		SCOPED_TRACE(visit);
		EXPECT_EQ(state_of("Door"), "Far");
		in_scene("Hero")->set("position", Vector2(100, 0));
		run(0.1);
		EXPECT_EQ(state_of("Door"), "Near");
		send("Door", "use");
		run(0.1);
		ASSERT_EQ(running(), "Cave");
		change(LEVEL);
		run(0.1);
	}
}

// Whoever travels isn't in the record of a scene with what he is like, and nobody enters again the state that has made him.
TEST_F(ComingBackTest, AHeroWhomTheSceneHasMadeIsThereOnEachVisit) {
	hero_design->set_path("res://hero.tres");
	const Ref<PackedScene> hero = file("res://hero.tscn", put("Hero", nullptr, Vector2(), hero_design));
	Node *top = level();
	put("Door", top, Vector2(30, 0));
	put("Setup", top, Vector2(4, 5),
			design(Array::make(
						   state("First",
								   Array::make(make("SCInstantiateAction", {{"scene", hero}, {"store_in", "hero"}})),
								   Array::make(transition("FINISHED", "Then"))),
						   state("Then", Array())),
					Array::make(variable("hero", Variant()))));
	file(LEVEL, top);
	change(LEVEL);
	const auto expect_hero = [&](const Vector2 &p_place, int p_health) {
		ASSERT_EQ(scene()->find_children("*", "Node2D", false, false).size(), 3);
		ASSERT_TRUE(in_scene("Hero"));
		EXPECT_EQ(place_of("Hero"), p_place);
		EXPECT_EQ(held("Hero", "health"), Variant(p_health));
		EXPECT_EQ(state_of("Hero"), "Standing");
		EXPECT_EQ(held("Setup", "hero"), Variant(in_scene("Hero")));
	};
	expect_hero({4, 5}, 10);
	in_scene("Hero")->set("position", Vector2(90, 0));
	give("Hero", "health", 7);
	for (int visit = 0; visit < 2; visit++) {
		SCOPED_TRACE(visit);
		change(CAVE);
		change(LEVEL);
		expect_hero({4, 5}, 7);
	}
	change(CAVE);
	change(LEVEL, {{"arrive_at", "Door"}});
	expect_hero({30, 0}, 7);
	give("Hero", "health", 3);
	restart();
	expect_hero({30, 0}, 7);
	in_scene("Hero")->set("position", Vector2(90, 0));
	save();
	load_the_next_day(LEVEL);
	expect_hero({90, 0}, 7);
	change(CAVE);
	change(LEVEL);
	expect_hero({4, 5}, 7);
}

TEST_F(ComingBackTest, WhoeverTravelsIsThereOnceWhoeverHasBroughtHim) {
	const Ref<PackedScene> hero = file("res://hero.tscn", put("Hero", nullptr, Vector2(), hero_design));
	const Ref<Resource> instantiate = make("SCInstantiateAction", {{"scene", hero}}),
						announce = make("SCInstantiateAction",
								{{"scene", hero}, {"warning_scene", file("res://warning.tscn", put("Warning"))},
										{"warning_seconds", 0.02}}),
						call = make("SCCallMethodAction", {{"node_path", NodePath("../..")}, {"method", "bring"}}),
						lead_out = make(CHANGE, {{"scene_path", CAVE}});
	const auto brings = [](const Ref<Resource> &p_action, const Array &p_leaving = Array()) {
		return Array::make(state("Bringing", Array::make(p_action), Array::make(transition("FINISHED", "Playing"))),
				state("Playing", Array(), Array::make(transition("door", "Leaving"), transition("join", "Bringing"))),
				state("Leaving", p_leaving, Array::make(transition("FINISHED", "Bringing"))));
	};
	const auto waits_for_players = [&] {
		const Array states = brings(instantiate);
		return design(Array::make(states[1], states[0]));
	};
	const Ref<Resource> travelling = waits_for_players(), idle = design(Array::make(state("Idle", Array())));
	travelling->set("carries_over", true);
	const struct Case {
		const char *who;
		Ref<Resource> machine;
		/// What the machine is told on each visit, and as the scene is to be left.
		const char *at_first = "", *at_last = "";
		/// What the level does on its own.
		const char *script = "";
	} cases[] = {
			{"a first state", design(brings(instantiate))},
			{"a first state that announces him", design(brings(announce))},
			{"a first state that has a script do it", design(brings(call))},
			{"a state that comes again behind the way out", design(brings(instantiate, Array::make(lead_out))), "",
					"door"},
			{"the state that leads out",
					design(Array::make(
							state("Bringing", Array::make(instantiate), Array::make(transition("door", "Leaving"))),
							state("Leaving", Array::make(lead_out)))),
					"", "door"},
			{"a machine that begins anew",
					design(Array::make(
								   state("Bringing", Array::make(instantiate, make("SCWaitAction", {{"seconds", 0.2}})),
										   Array::make(transition("FINISHED", "Leaving"))),
								   state("Leaving", Array::make(make(CHANGE, {{"path_variable", "next"}})))),
							Array::make(variable("next", CAVE))),
					"", "nothing"},
			{"the player, who joins", waits_for_players(), "join"},
			{"another traveller", travelling, "join"},
			{"a script", idle, "", "", "func _ready(): bring()"},
			{"a script that waits", idle, "", "",
					"func _ready():\n\tawait get_tree().create_timer(0.05).timeout\n\tbring()"},
	};
	for (const Case &each : cases) {
		SCOPED_TRACE(each.who);
		forget_level();
		Node *top = level();
		put("Maker", top, Vector2(), each.machine);
		top->set_script(compiled(
				std::string("extends Node2D\nfunc bring(): add_child(load(\"res://hero.tscn\").instantiate())\n") +
				each.script));
		file(LEVEL, top);
		change(LEVEL);
		for (int visit = 0; visit < 3; visit++) {
			send("Maker", each.at_first);
			run(0.07);
			EXPECT_EQ(scene()->find_children("*", "Node2D", false, false).size(), 2) << visit;
			ASSERT_TRUE(in_scene("Hero")) << visit;
			EXPECT_EQ(held("Hero", "health"), Variant(10 - visit)) << visit;
			give("Hero", "health", 9 - visit);
			if (String(each.at_last).is_empty()) {
				change(CAVE);
			} else {
				send("Maker", each.at_last);
				run(0.2);
			}
			ASSERT_EQ(running(), "Cave") << visit;
			change(LEVEL);
		}
	}
}

// As if they stood in its file.
TEST_F(ComingBackTest, AllWhomASceneSetsUpAreThereThoughSomeHaveDied) {
	const Ref<Resource> bring = make(
			"SCInstantiateAction", {{"scene", file("res://hero.tscn", put("Hero", nullptr, Vector2(), hero_design))}});
	const Ref<Resource> dog = design(Array::make(state("Following", Array())));
	dog->set("carries_over", true);
	Node *top = level();
	put("Dog", top, Vector2(), dog);
	does<Node2D>("Setup", top, Array::make(bring, bring));
	put("Herald", top, Vector2(),
			design(Array::make(state("Calling",
					Array::make(make("SCSendEventAction",
							{{"event_name", "go"}, {"reach", 3}, {"to_node_path", NodePath("../../Setup")}}))))));
	file(LEVEL, top);
	Node *den = put("Den");
	put("Dog", den, Vector2(), dog);
	file("res://den.tscn", den);
	change(LEVEL);
	const auto heroes = [&] {
		std::vector<Node *> all;
		for (const Variant &each : scene()->find_children("Machine", "SCMachine", true, false)) {
			Node *machine = Object::cast_to<Node>(each.get_validated_object());
			if (machine->get("template") == Variant(hero_design)) {
				all.push_back(machine);
			}
		}
		return all;
	};
	const auto healths_after_a_visit = [&] {
		change("res://den.tscn");
		EXPECT_EQ(running(), "Den");
		change(LEVEL);
		Array all;
		for (Node *each : heroes()) {
			all.push_back(each->call("get_value", "health"));
		}
		return all;
	};
	ASSERT_EQ(heroes().size(), 2u);
	heroes()[0]->call("set_value", "health", 7);
	heroes()[1]->call("set_value", "health", 4);
	EXPECT_EQ(healths_after_a_visit(), Array::make(7, 4));
	memdelete(heroes()[0]->get_parent());
	EXPECT_EQ(healths_after_a_visit(), Array::make(10, 4));
	memdelete(heroes()[0]->get_parent());
	memdelete(heroes()[0]->get_parent());
	EXPECT_EQ(healths_after_a_visit(), Array::make(10, 10));
}

TEST_F(ComingBackTest, WhoWasAnnouncedComes) {
	Node *top = level();
	file("res://guard.tscn", put("Wolf", nullptr, Vector2(), wolf_design));
	file("res://warning.tscn", put("Warning"));
	does<Node2D>("Gate", top,
			Array::make(make("SCInstantiateAction",
					{{"scene_path", "res://guard.tscn"}, {"warning_scene", files.back()}, {"warning_seconds", 5.0},
							{"store_in", "guard"}})),
			Array::make(variable("guard", Variant())))
			->set_position(Vector2(7, 8));
	enter(top);
	go();
	ASSERT_TRUE(in_scene("Warning"));
	expect_each_time([&](const char *how) {
		run(0.05);
		EXPECT_FALSE(in_scene("Warning")) << how;
		ASSERT_TRUE(in_scene("Wolf")) << how;
		EXPECT_EQ(place_of("Wolf"), Vector2(7, 8)) << how;
		EXPECT_EQ(held("Gate", "guard"), Variant(in_scene("Wolf"))) << how;
	});
	// Nor is the one who has come since taken for him.
	give("Wolf", "hunger", 0);
	load();
	EXPECT_EQ(held("Wolf", "hunger"), Variant(1));
}
