// From scene to scene: who comes along, where they arrive, what is remembered, and what starting again puts back.
#include "bodies_stage.h"
#include "common/files.h"
#include "inspected.h"
#include "items_stage.h"
#include "media.h"
#include "pressing.h"
#include "saves_stage.h"
#include "script_stage.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/pin_joint2d.hpp>
#include <godot_cpp/classes/resource_format_loader.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_uid.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <functional>
#include <map>
#include <thread>

using namespace stage;

using ChangingScenesTest = ScenesStage;
/// Only a screen has a mouse to hide.
using ShownChangingScenesTest = ScenesStage;
using ChangingScenesWithBagsTest = ItemsStage<SavingScenesTest>;
using FreshChangingScenesTest = FreshScenesStage;

TEST_F(FreshChangingScenesTest, TheFirstChangeHoldsUpNobody) {
	EXPECT_TRUE(is_changer_loaded_for("SCChangeSceneAction"));
}

TEST_F(ChangingScenesTest, SaysWhereItGoes) {
	ResourceUID *names = ResourceUID::get_singleton();
	names->add_id(5, "res://levels/mine.tscn");
	const String named = names->id_to_text(5);
	expect_summaries({
			{CHANGE, {}, "Go to "},
			{CHANGE, {{"scene_path", "res://levels/cave.tscn"}, {"arrive_at", "CaveDoor"}},
					"Go to cave, arriving at CaveDoor"},
			{CHANGE, {{"scene_path", named}, {"fade_seconds", 0.5}}, "Go to mine, fading over 0.5 s"},
			{CHANGE, {{"scene", files.back()}, {"scene_path", "res://other.tscn"}}, "Go to title.tscn"},
			{CHANGE, {{"path_variable", "next_level"}, {"arrive_at_variable", "door"}},
					"Go to [next_level], arriving at [door]"},
			{CHANGE, {{"go_to", 1}, {"arrive_at", "CaveDoor"}}, "Start this scene again"},
	});
	names->remove_id(5);
	expect_shown({
			{CHANGE, {},
					"go_to scene scene_path path_variable arrive_at arrive_at_variable failed_event resume_first "
					"fade_seconds loading_screen"},
			{CHANGE, {{"path_variable", "next"}, {"fade_seconds", 1.0}, {"loading_screen", files.back()}},
					"go_to path_variable arrive_at arrive_at_variable failed_event resume_first fade_seconds "
					"fade_colour "
					"loading_screen store_progress_in"},
			{CHANGE, {{"go_to", 1}, {"loading_screen", files.back()}},
					"go_to put_globals_back keep_as_they_are failed_event resume_first fade_seconds"},
			{CHANGE, {{"go_to", 1}, {"put_globals_back", false}},
					"go_to put_globals_back failed_event resume_first fade_seconds"},
	});
}

TEST_F(ChangingScenesTest, ASceneThatIsntThereLeavesTheGameAsItIs) {
	hero_design->set_path("res://hero.tres");
	struct Case {
		Settings settings;
		const char *warning;
	};
	for (const Case &each : std::vector<Case>{
				 {{}, ": no scene is picked to go to, so it stays where it is. Pick one"},
				 {{{"path_variable", "next"}},
						 ": no scene is picked to go to, so it stays where it "
						 "is. It reads the scene from next"},
				 {{{"scene_path", "res://none.tscn"}}, ": there is no scene at \"res://none.tscn\"."},
				 {{{"scene_path", "res://project.godot"}}, ": there is no scene at"},
				 {{{"scene_path", "res://hero.tres"}}, ": there is no scene at"},
		 }) {
		warnings.clear();
		tree->set_pause(true);
		act(CHANGE, each.settings, {{"next", Variant()}});
		run(0.05);
		ASSERT_EQ(warnings.size(), 1u) << each.warning;
		EXPECT_NE(warnings[0].find(each.warning), std::string::npos) << warnings[0];
		EXPECT_EQ(heard(), Words({"LoadFailed"})) << each.warning;
		EXPECT_EQ(running(), "Village");
		EXPECT_FALSE(tree->is_paused());
	}
	warnings.clear();
	scene()->set_scene_file_path("");
	restart();
	EXPECT_EQ(warnings.size(), 1u);
	EXPECT_EQ(heard(), Words({"LoadFailed"}));

	new_machine({{"states", Array::make(state("Playing", Array::make(make(CHANGE, {{"scene_path", CAVE}}))))}});
	machine->set("initial_state", Array(machine->get("states"))[0]);
	machine->call("start");
	EXPECT_EQ(heard(), Words({"LoadFailed"}));
	memdelete(machine);
}

TEST_F(ChangingScenesTest, ADamageNumberStandsOverTheEnemyWhateverTheRoot) {
	const Ref<PackedScene> number = packed(memnew(Label));
	for (const char *kind : {"Node2D", "Node", "Control"}) {
		Node *level = Object::cast_to<Node>(ClassDB::instantiate(kind));
		put("Enemy", level, Vector2(400, 250));
		const CharString path = vformat("res://%s.tscn", kind).utf8();
		file(path.get_data(), level);
		change(path.get_data());
		play(Array::make(make("SCInstantiateAction", {{"scene", number}, {"store_in", "made"}})), {{"made", Variant()}},
				in_scene("Enemy"));
		const Control *made = Object::cast_to<Control>(value("made").get_validated_object());
		ASSERT_TRUE(made);
		EXPECT_EQ(made->get_global_position(), Vector2(400, 250)) << kind;
	}
}

TEST_F(ChangingScenesTest, NobodyGoesOnWithNodesOfTheOldScene) {
	for (const bool by_name : {false, true}) {
		Dictionary known;
		known["wolf"] = in_scene("Grey");
		give("Hero", "bag", by_name ? Variant(known) : Variant(known.values()));
		change(VILLAGE);
		EXPECT_EQ(held("Hero", "bag"), Variant(Array())) << by_name;
	}
}

TEST_F(ChangingScenesTest, WhatLiesBesideANodeGoesOnWithoutIt) {
	const Variant ring = files.front();
	for (const bool starts_again : {false, true}) {
		const Variant wolf = in_scene("White");
		Dictionary known, rest;
		known["gold"] = rest["gold"] = 3;
		known["ring"] = rest["ring"] = ring;
		known["friend"] = known["all"] = Array::make(wolf);
		known[wolf] = "kind";
		give("Hero", "bag", Array::make(5, ring, wolf, known));
		change(CAVE);
		if (starts_again) {
			restart();
		}
		EXPECT_EQ(held("Hero", "bag"), Variant(Array::make(5, ring, Variant(), rest))) << starts_again;
		change(VILLAGE);
	}
}

TEST_F(ChangingScenesTest, ALampOnThePlayerArrivesInHisHand) {
	const Ref<Resource> glow = design(Array::make(state("Glowing", Array())));
	glow->set("carries_over", true);
	Node *inn = put("Inn"), *hero = put("Hero", inn, Vector2(), hero_design);
	hero->move_child(put("Lamp", hero, Vector2(3, 4), glow), 0);
	put("Bed", inn, Vector2(100, 0));
	file("res://inn.tscn", inn);
	change("res://inn.tscn");
	change("res://inn.tscn", {{"arrive_at", "Bed"}});
	EXPECT_EQ(place_of("Hero"), Vector2(100, 0));
	EXPECT_EQ(place_of("Hero/Lamp"), Vector2(3, 4));
}

TEST_F(ChangingScenesTest, ABrokenSceneLeavesTheGameAsItIs) {
	write_whole("user://broken.tscn", String("[gd_scene").to_utf8_buffer());
	Button *menu = add<Button>("Menu", scene());
	menu->grab_focus();
	change("user://broken.tscn", {{"fade_seconds", 0.05}});
	run(0.2);
	int presses = 0;
	menu->connect("pressed", doing([&] { presses++; }));
	key(KEY_ENTER, true);
	key(KEY_ENTER, false);
	EXPECT_EQ(presses, 1);
	EXPECT_EQ(heard(), Words{"LoadFailed"});
	EXPECT_GT(take_errors(), 0u);
	EXPECT_EQ(running(), "Village");
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Change Scene: user://broken.tscn could not be loaded")) << warnings[0];
	change(CAVE);
	EXPECT_EQ(running(), "Cave");
}

TEST_F(ChangingScenesTest, AClickThatLeadsOnIsHeardToItsEnd) {
	const Ref<AudioStreamWAV> click = sound_of(0.4), hum = sound_of(0.4);
	hum->set_loop_mode(AudioStreamWAV::LOOP_FORWARD);
	const auto sounding = [&] { return root->find_children("*", "AudioStreamPlayer", true, false).size(); };
	for (const char *kind : {"SCPlaySoundAction", "SCPlaySoundAtPositionAction"}) {
		for (const double fade : {0.0, 0.1}) {
			SCOPED_TRACE(kind);
			change(VILLAGE);
			play(Array::make(make(kind, {{"stream", hum}})), {}, in_scene("Hero"));
			play(Array::make(make(kind, {{"stream", hum}}), make(kind, {{"stream", click}}),
						 make(CHANGE, {{"scene_path", TITLE}, {"fade_seconds", fade}})),
					{}, in_scene("Hill"));
			run(0.3);
			ASSERT_EQ(running(), "Title");
			EXPECT_EQ(sounding(), 1);
			run(0.2);
			EXPECT_EQ(sounding(), 0);
		}
	}
}

TEST_F(ChangingScenesTest, ThereAndBackAgain) {
	give("Hero", "health", 7);
	give("Hero", "coins", 5);
	give("Hero", "bag", Array::make("rope"));
	memdelete(in_scene("Grey"));
	give("White", "hunger", 9);
	send("White", "noise");
	in_scene("White")->set("position", Vector2(60, 60));
	Node *cub = Object::cast_to<Node>(files[0]->instantiate());
	cub->set("position", Vector2(8, 8));
	scene()->add_child(cub);
	ASSERT_TRUE(String(cub->get_name()) == "Wolf");

	change(CAVE, {{"arrive_at", "Entry"}});
	ASSERT_EQ(running(), "Cave");
	EXPECT_EQ(place_of("Hero"), Vector2(30, 0));
	EXPECT_EQ(held("Hero", "health"), Variant(7));
	EXPECT_EQ(held("Hero", "coins"), Variant(5));
	EXPECT_EQ(held("Hero", "bag"), Variant(Array::make("rope")));
	memdelete(in_scene("Bat"));
	give("Hero", "health", 4);

	change(VILLAGE, {{"arrive_at", "CaveDoor"}});
	ASSERT_EQ(running(), "Village");
	EXPECT_EQ(place_of("Hero"), Vector2(105, 5));
	EXPECT_EQ(held("Hero", "health"), Variant(4));
	EXPECT_EQ(in_scene("Grey"), nullptr);
	EXPECT_EQ(place_of("White"), Vector2(60, 60));
	EXPECT_EQ(held("White", "hunger"), Variant(9));
	EXPECT_EQ(state_of("White"), "Awake");
	ASSERT_NE(in_scene("Wolf"), nullptr);
	EXPECT_EQ(place_of("Wolf"), Vector2(8, 8));

	change(CAVE);
	EXPECT_EQ(in_scene("Bat"), nullptr);
	EXPECT_EQ(place_of("Hero"), Vector2(2, 2));
	EXPECT_TRUE(warnings.empty()) << warnings[0];
}

// Many put him at the level's start in `_ready`, or at a checkpoint, and some build what is behind the door only there.
TEST_F(ChangingScenesTest, ADoorLeadsToItsSpotWhereverAScriptPutsThePlayer) {
	Node *town = put("Town");
	town->set_script(compiled("extends Node2D\nfunc _ready():\n\t$Hero.position = $Start.position\n"
							  "\t$NewDoor.position.y = 3"));
	put("Hero", town, Vector2(1, 1), hero_design);
	put("Start", town, Vector2(10, 0));
	put("OldDoor", town, Vector2(20, 0));
	put("NewDoor", town, Vector2(30, 0));
	file("res://town.tscn", town);
	for (const char *how : {"first visit", "later visit"}) {
		SCOPED_TRACE(how);
		for (const auto &[spot, place] : std::initializer_list<std::pair<const char *, Vector2>>{
					 {"NewDoor", {30, 3}}, {"OldDoor", {20, 0}}, {"", {10, 0}}}) {
			change("res://town.tscn", {{"arrive_at", spot}});
			EXPECT_EQ(place_of("Hero"), place) << spot;
			change(CAVE);
		}
	}
	change("res://town.tscn", {{"arrive_at", "OldDoor"}});
	restart();
	EXPECT_EQ(place_of("Hero"), Vector2(10, 0)) << "the checkpoint";
}

// By the level's script, in `_ready`, when the player stands at the spot already. It may have made him, too, and put him at a start.
TEST_F(ChangingScenesTest, ACompanionWhomAScriptMakesArrivesLikeOneWhoWasThere) {
	const Vector2 gate(2000, 0);
	Node *hero = put("Hero", nullptr, Vector2(), hero_design);
	hero->add_to_group("player", true);
	file("res://hero.tscn", hero);
	file("res://dog.tscn", put("Dog", nullptr, Vector2(), hero_design));
	// Who doesn't travel, but is made anew in each level.
	file("res://cat.tscn", put("Cat"));
	const std::string there = "$Hero", comes = "made('hero')\n\tadd_child(hero)",
					  is_moved = comes + "\n\thero.position.x = 500";
	const struct {
		const std::string &hero;
		const char *who, *place;
		Vector2 expected;
	} cases[] = {
			{there, "Dog", "Vector2(30, 0)", gate + Vector2(30, 0)},
			{there, "Dog", "hero.position + Vector2(0, 40)", gate + Vector2(0, 40)},
			{there, "Dog", "Vector2(0, 900)", Vector2(0, 900)},
			{comes, "Dog", "Vector2(30, 0)", gate + Vector2(30, 0)},
			{comes, "Cat", "hero.position + Vector2(0, 40)", gate + Vector2(0, 40)},
			{is_moved, "Dog", "Vector2(530, 0)", gate + Vector2(30, 0)},
	};
	for (const auto &[hero, who, place, expected] : cases) {
		SCOPED_TRACE(hero + who + place);
		Node *wood = put("Wood");
		wood->set_script(compiled(
				"extends Node2D\nfunc made(who): return load('res://%s.tscn' % who.to_lower()).instantiate()\n"
				"func _ready():\n\tvar hero = " +
				hero + "\n\tvar other = made('" + who + "')\n\tother.position = " + place + "\n\tadd_child(other)"));
		if (hero == there) {
			put("Hero", wood, Vector2(), hero_design)->add_to_group("player", true);
		}
		put("Gate", wood, gate);
		const std::string path = "res://wood" + std::to_string(files.size()) + ".tscn";
		file(path.c_str(), wood);
		change(path.c_str(), {{"arrive_at", "Gate"}});
		EXPECT_EQ(place_of("Hero"), gate);
		EXPECT_EQ(place_of(who), expected);
		change(TITLE);
	}
}

TEST_F(ChangingScenesTest, AHeroWhomOnlyAScriptLeadsIsToldToBeAPlayer) {
	const char *const steers = "\tvelocity = Input.get_vector('ui_left', 'ui_right', 'ui_up', 'ui_down')";
	struct Case {
		const char *who, *does;
		bool is_player, is_there, is_told;
	};
	for (const Case &each : {Case{"a hero", steers, false, true, true}, {"a player", steers, true, true, false},
				 {"a hero in a film", steers, false, false, false},
				 {"somebody to talk to", "\tif Input.is_action_just_pressed('ui_accept'): show()", false, true,
						 false}}) {
		SCOPED_TRACE(each.who);
		warnings.clear();
		Node *hall = put("Hall");
		CharacterBody2D *body = memnew(CharacterBody2D);
		body->set_name("Knight");
		body->set_script(compiled(std::string("extends CharacterBody2D\nfunc _process(_delta):\n") + each.does));
		body->set_visible(each.is_there);
		if (each.is_player) {
			body->add_to_group("player", true);
		}
		hall->add_child(body);
		put("Gate", hall, Vector2(500, 0));
		const CharString path = vformat("res://hall of %s.tscn", each.who).utf8();
		file(path.get_data(), hall);
		change(path.get_data(), {{"arrive_at", "Gate"}});
		ASSERT_EQ(warnings.size(), each.is_told ? 1u : 0u);
		if (each.is_told) {
			EXPECT_TRUE(warnings[0].starts_with(
					"Change Scene: Knight doesn't arrive at Gate in Hall, since nobody there is "
					"in the group player."))
					<< warnings[0];
		}
	}
}

TEST_F(ChangingScenesTest, WhatAFirstStateMakesAnewIsAsItWasLeft) {
	const char *const path = "res://den.tscn";
	const Ref<Resource> litter = make("SCInstantiateAction", {{"scene", files[0]}});
	Node *den = put("Den");
	put("Hero", den, Vector2(), hero_design);
	put("Litter", den, Vector2(), design(Array::make(state("Born", Array::make(litter, litter)))));
	file(path, den);
	change(path);
	ASSERT_EQ(scene()->get_child_count(), 4);
	memdelete(scene()->get_child(2));
	// The engine has made up its name, and will make up another one.
	Node *left = scene()->get_child(2);
	left->set("position", Vector2(12, 3));
	machine_in(left)->call("send_event", "noise");
	for (int visit = 0; visit < 2; visit++) {
		change(CAVE);
		change(path);
		ASSERT_EQ(scene()->get_child_count(), 3);
		left = scene()->get_child(2);
		EXPECT_EQ(left->get("position"), Variant(Vector2(12, 3)));
		EXPECT_EQ(machine_in(left)->get("current_state").stringify(), "Awake");
	}
}

TEST_F(ChangingScenesTest, TheDenThatHasLostItsWolfGetsTheNewOne) {
	const char *const path = "res://wood.tscn";
	// He tells on each visit that he has come, and each den makes a wolf then.
	const Ref<Resource> hunter = design(Array::make(
			state("Coming", Array::make(make("SCSendEventAction", {{"event_name", "came"}, {"reach", 2}})))));
	hunter->set("carries_over", true);
	const Ref<Resource> den = design(Array::make(state("Empty", Array(), Array::make(transition("came", "Breeding"))),
			state("Breeding", Array::make(make("SCInstantiateAction", {{"scene", files[0]}})),
					Array::make(transition("FINISHED", "Empty")))));
	Node *wood = put("Wood");
	for (const char *name : {"Left", "Middle", "Right"}) {
		put(name, wood, Vector2((float)wood->get_child_count() * 100, 0), den);
	}
	put("Hunter", wood, Vector2(), hunter);
	file(path, wood);
	const auto wolves = [&] {
		std::map<float, Node *> all;
		for (const Variant &each : Array(scene()->get_children())) {
			Node *node = Object::cast_to<Node>(each.get_validated_object());
			if (const Node *machine = machine_in(node); machine && machine->get("template") == Variant(wolf_design)) {
				all[Vector2(node->get("position")).x] = node;
			}
		}
		return all;
	};
	change(path);
	ASSERT_EQ(wolves().size(), 3u);
	memdelete(wolves()[100]);
	change(CAVE);
	change(path);
	EXPECT_EQ(wolves().size(), 3u);
	EXPECT_TRUE(wolves().contains(100));
}

TEST_F(ChangingScenesTest, APauseThatWasEndedDoesntComeBack) {
	const char *const path = "res://inn.tscn";
	const Ref<Resource> greets = make("SCPauseGameAction"), goes_on = make("SCPauseGameAction", {{"what", 1}});
	Node *inn = put("Inn");
	put("Hero", inn, Vector2(), hero_design);
	put("Letter", inn, Vector2(),
			design(Array::make(state("Read", Array::make(greets), Array::make(transition("read", "Put Away"))),
					state("Put Away", Array::make(goes_on), Array::make(transition("FINISHED", "Kept"))),
					state("Kept", Array(), Array::make(transition("again", "Read"))))));
	file(path, inn);
	change(path);
	ASSERT_TRUE(tree->is_paused());
	send("Letter", "read");
	run(0.1);
	change(CAVE);
	change(path);
	EXPECT_EQ(state_of("Letter"), "Kept");
	EXPECT_FALSE(tree->is_paused());
	send("Letter", "again");
	EXPECT_TRUE(tree->is_paused());
	send("Letter", "read");
}

TEST_F(ChangingScenesTest, ADoorThatChangesTheSceneIsADoorAgainOnReturn) {
	const Ref<Resource> door =
			design(Array::make(state("Shut", Array(), Array::make(transition("touched", "Leaving"))),
						   state("Leaving",
								   Array::make(make("SCSetVariableAction",
													   {{"variable_name", "used"}, {"operation", 1}, {"value", 1}}),
										   make(CHANGE, {{"scene_path", CAVE}})))),
					Array::make(variable("used", 0)));
	const char *const path = "res://hall.tscn";
	Node *hall = put("Hall");
	put("Hero", hall, Vector2(), hero_design);
	put("Door", hall, Vector2(), door);
	file(path, hall);
	change(path);
	for (int visit = 1; visit < 4; visit++) {
		send("Door", "touched");
		run(0.1);
		EXPECT_EQ(running(), "Cave");
		change(path);
		ASSERT_EQ(running(), "Hall");
		EXPECT_EQ(state_of("Door"), "Shut");
		EXPECT_EQ(held("Door", "used"), Variant(visit));
	}
}

TEST_F(ChangingScenesTest, ASceneLeadsOnToTheNextAsItStarts) {
	const char *to = VILLAGE;
	for (const char *path : {"res://logo.tscn", "res://maker.tscn"}) {
		Node *splash = put("Splash");
		put("Show", splash, Vector2(),
				design(Array::make(state("On", Array::make(make(CHANGE, {{"scene_path", to}}))))));
		file(path, splash);
		to = path;
	}
	change(TITLE);
	for (const double fade : {0.0, 0.05}) {
		change("res://maker.tscn", {{"fade_seconds", fade}});
		run(0.2);
		EXPECT_EQ(running(), "Village");
	}
}

TEST_F(ChangingScenesTest, ASceneThatLeadsOnAtOnceDoesSoOnEachVisit) {
	const Ref<Resource> to_cave = make(CHANGE, {{"scene_path", CAVE}}),
						picks = make(CHANGE, {{"path_variable", "goal"}}),
						has_key =
								make("SCVariableCondition", {{"variable_name", "goal"}, {"test", 0}, {"value", "key"}});
	const Ref<Resource> goal = variable("goal", String(), {{"is_global", true}});
	const auto leads = [&](const Ref<Resource> &p_action) {
		return design(Array::make(state("Leading", Array::make(p_action))), Array::make(goal));
	};
	const Ref<Resource> gate = design(
			Array::make(state("Looking",
								Array::make(make("SCCheckAction", {{"condition", has_key}, {"false_event", "out"}})),
								Array::make(transition("out", "Away"))),
					state("Away", Array::make(to_cave))),
			Array::make(goal));
	struct Visit {
		const char *from, *goal, *comes_to;
	};
	const struct {
		const char *name;
		Ref<Resource> design;
		std::vector<Visit> visits;
	} rows[] = {
			{"Map", leads(picks), {{VILLAGE, CAVE, "Cave"}, {CAVE, CAVE, "Cave"}, {CAVE, VILLAGE, "Village"}}},
			{"Gate", gate, {{CAVE, "", "Cave"}, {CAVE, "", "Cave"}, {CAVE, "key", "Gate"}}},
			// Nobody could ever come back to it.
			{"Film", leads(to_cave), {{VILLAGE, "", "Cave"}, {CAVE, "", "Film"}, {VILLAGE, "", "Film"}}},
	};
	for (const auto &[name, guide, visits] : rows) {
		const String path = vformat("res://%s.tscn", name);
		Node *top = put(name);
		put("Hero", top, Vector2(), hero_design);
		put("Guide", top, Vector2(), guide);
		file(path.utf8().get_data(), top);
		for (const Visit &visit : visits) {
			change(visit.from);
			ClassDB::class_call_static("SCMachine", "set_global_value", "goal", visit.goal);
			change(path.utf8().get_data());
			run(0.1);
			EXPECT_EQ(running(), visit.comes_to) << name << " from " << visit.from << " " << visit.goal;
		}
	}
}

TEST_F(ChangingScenesTest, AfterGameOverAllBeginsAnew) {
	give("Hero", "health", 0);
	give("Hero", "coins", 5);
	memdelete(in_scene("Grey"));
	change(TITLE);
	ASSERT_EQ(running(), "Title");
	change(VILLAGE);
	EXPECT_EQ(held("Hero", "health"), Variant(10));
	EXPECT_EQ(held("Hero", "coins"), Variant(5));
	EXPECT_NE(in_scene("Grey"), nullptr);
}

TEST_F(ChangingScenesTest, WhoeverIsSwitchedOffForAFilmKeepsAll) {
	constexpr const char *FILM = "res://film.tscn";
	hero_design->set_path("res://hero.tres");
	Node *film = put("Film");
	put("Hero", film, Vector2(), hero_design)->set_process_mode(Node::PROCESS_MODE_DISABLED);
	file(FILM, film);
	give("Hero", "health", 7);
	memdelete(in_scene("Grey"));
	const auto save = [&](int p_what) { memdelete(act("SCSaveGameAction", {{"what", p_what}})); };
	const auto expect_all = [&](const char *how) {
		change(VILLAGE);
		EXPECT_EQ(held("Hero", "health"), Variant(7)) << how;
		EXPECT_EQ(in_scene("Grey"), nullptr) << how;
	};
	change(FILM);
	change(FILM);
	save(4);
	expect_all("behind two films");
	change(TITLE);
	change(FILM);
	save(5);
	expect_all("saved in the film, loaded the next day");
	change(FILM);
	in_scene("Hero")->set_process_mode(Node::PROCESS_MODE_INHERIT);
	run(0.05);
	EXPECT_EQ(held("Hero", "health"), Variant(7)) << "he plays along";
	give("Hero", "health", 6);
	change(VILLAGE);
	EXPECT_EQ(held("Hero", "health"), Variant(6));
	change(FILM);
	in_scene("Hero")->set_process_mode(Node::PROCESS_MODE_INHERIT);
	run(0.05);
	save(5);
	expect_all("loaded after he has played along");
	EXPECT_TRUE(warnings.empty());
}

TEST_F(ChangingScenesTest, WhoeverWasCopiedWithHisTemplateBringsNothingAndSaysSo) {
	const std::vector<const char *> levels = {"res://farm.tscn", "res://field.tscn"};
	for (const char *path : levels) {
		const Ref<Resource> own = hero_design->duplicate();
		own->set_path(String(path) + "::1");
		Node *level = put("Level");
		put("Farmer", level, Vector2(), own);
		file(path, level);
	}
	for (int i = 0; i < 4; i++) {
		change(levels[i % 2]);
	}
	EXPECT_EQ(warnings,
			Words{"Farmer brings nothing along from the last scene, as the machine here has a template of its "
				  "own. Save the template as a file, and pick it in both scenes."});
}

TEST_F(ChangingScenesTest, WhoeverWasBeatenInTheDoorwayCanBeHurtBehindIt) {
	const Ref<Script> hurt_box = ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd");
	const std::vector<const char *> levels = {"res://hall.tscn", "res://yard.tscn"};
	const Ref<Resource> fighter = design(Array::make(state("Standing", Array())),
			Array::make(variable("health", 1, {{"never_above", "most"}, {"starts", 1}}), variable("most", 10)));
	fighter->set("carries_over", true);
	for (const char *path : levels) {
		Node *level = put("Level"), *box = memnew(Node);
		box->set_name("HurtBox");
		box->set_script(hurt_box);
		put("Hero", level, Vector2(), fighter)->add_child(box);
		file(path, level);
	}
	const auto hit = [&](double p_damage) { return in_scene("Hero/HurtBox")->call("take_hit", p_damage); };
	change(levels[0]);
	act(CHANGE, {{"scene_path", levels[1]}, {"fade_seconds", 0.2}});
	run(0.1);
	ASSERT_EQ(hit(99), Variant(true));
	run(0.5);
	EXPECT_EQ(held("Hero", "health"), Variant(10));
	EXPECT_EQ(hit(3), Variant(true));
	change(levels[0]);
	EXPECT_EQ(held("Hero", "health"), Variant(7));
}

TEST_F(ChangingScenesTest, WhoeverDiesInTheDoorwayGoesToHisGameOver) {
	const Ref<Resource> over = make(CHANGE, {{"scene_path", TITLE}, {"fade_seconds", 0.1}});
	Node *hall = put("Hall");
	put("Hero", hall, Vector2(),
			design(Array::make(
					state("Alive", Array(), Array::make(transition("die", "Dead"))), state("Dead", Array::make(over)))))
			->add_to_group("player", true);
	file("res://hall.tscn", hall);
	const Settings door = {{"scene_path", VILLAGE}, {"fade_seconds", 0.2}};
	for (const bool falls_into_door : {false, true}) {
		change("res://hall.tscn");
		if (!falls_into_door) {
			act(CHANGE, door);
			run(0.1);
		}
		send("Hero", "die");
		if (falls_into_door) {
			act(CHANGE, door);
		}
		run(0.5);
		EXPECT_EQ(running(), "Title") << falls_into_door;
	}
}

TEST_F(ChangingScenesTest, ARestartBeginsAsTheVisitDid) {
	give("Hero", "health", 7);
	give("Hero", "coins", 5);
	give("Hero", "bag", Array::make("rope"));
	change(CAVE, {{"arrive_at", "Entry"}});
	memdelete(in_scene("Bat"));
	change(VILLAGE);
	change(CAVE);
	// Twice, and the second time the hero is dead.
	for (int i = 0; i < 2; i++) {
		EXPECT_EQ(held("Hero", "health"), Variant(7));
		EXPECT_EQ(held("Hero", "coins"), Variant(5));
		EXPECT_EQ(held("Hero", "bag"), Variant(Array::make("rope")));
		EXPECT_EQ(in_scene("Bat"), nullptr);
		give("Hero", "health", 1);
		give("Hero", "coins", 50);
		give("Hero", "lives", 2 - i);
		held("Hero", "bag").operator Array().push_back("stone");
		if (i == 1) {
			memdelete(in_scene("Hero"));
		}
		restart({{"keep_as_they_are", Array::make("lives")}});
		EXPECT_EQ(running(), "Cave");
		EXPECT_EQ(held("Hero", "lives"), Variant(2 - i));
	}
	EXPECT_EQ(held("Hero", "health"), Variant(7));
	EXPECT_EQ(held("Hero", "coins"), Variant(5));
	give("Hero", "coins", 50);
	restart({{"put_globals_back", false}});
	EXPECT_EQ(held("Hero", "coins"), Variant(50));
}

TEST_F(ChangingScenesTest, ARestartBeginsAtTheDoorThatThePlayerCameThrough) {
	change(CAVE, {{"arrive_at", "Entry"}});
	const Variant door = in_scene("Entry")->get("position");
	for (int i = 0; i < 2; i++) {
		in_scene("Hero")->set("position", Vector2(500, 0));
		restart();
		EXPECT_EQ(in_scene("Hero")->get("position"), door);
	}
	change(VILLAGE);
	const Variant place = in_scene("Hero")->get("position");
	restart();
	EXPECT_EQ(in_scene("Hero")->get("position"), place);
	EXPECT_TRUE(warnings.empty());
}

TEST_F(ChangingScenesTest, WhatTheOldSceneWritesAsItGoesIsPutBackToo) {
	Probe *coin = add<Probe>("Coin", scene());
	coin->reaction = [](const std::string &p_what) {
		if (p_what == "exit") {
			ClassDB::class_call_static("SCMachine", "set_global_value", "coins", 99);
		}
	};
	restart();
	EXPECT_EQ(held("Hero", "coins"), Variant(0));
}

TEST_F(ChangingScenesTest, FadesInRealTimeAndChangesOnce) {
	const auto seconds_until = [&](const std::function<bool()> &p_done) {
		double seconds = 0;
		while (!p_done() && seconds < 5) {
			engine::iterate(FRAME);
			seconds += FRAME;
		}
		return seconds;
	};
	const auto cover = [&] { return root->get_node_or_null(NodePath("TallowMereSceneChanger")); };
	Engine::get_singleton()->set_time_scale(0.1);
	tree->set_pause(true);
	const Settings slowly = {{"fade_seconds", 0.5}, {"resume_first", false}};
	Settings to_cave = slowly, to_title = slowly;
	to_cave.push_back({"scene_path", CAVE});
	to_title.push_back({"scene_path", TITLE});
	// As a click on a button would, in a menu that runs on.
	scene()->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	act(CHANGE, to_cave);
	act(CHANGE, to_title);
	EXPECT_NEAR(seconds_until([&] { return running() == "Cave"; }), 0.5, 0.06);
	EXPECT_NEAR(seconds_until([&] { return !cover(); }), 0.5, 0.1);
	EXPECT_EQ(running(), "Cave");
	EXPECT_TRUE(tree->is_paused());
	tree->set_pause(false);
	Engine::get_singleton()->set_time_scale(1.0);
}

TEST_F(ChangingScenesTest, AScriptThatGoesElsewhereCallsAFadingChangeOff) {
	const auto is_covered = [&] {
		return !root->find_children("TallowMereSceneChanger*", "", false, false).is_empty();
	};
	for (const char *path : {TITLE, VILLAGE}) {
		SCOPED_TRACE(path);
		change(VILLAGE);
		act(CHANGE, {{"scene_path", CAVE}, {"fade_seconds", 0.5}});
		run(0.2);
		EXPECT_TRUE(is_covered());
		tree->change_scene_to_file(path);
		run(1);
		EXPECT_EQ(scene()->get_scene_file_path(), path);
		EXPECT_FALSE(is_covered());
		change(CAVE);
		EXPECT_EQ(running(), "Cave");
	}
}

TEST_F(ChangingScenesTest, AMenuThatFadesOutCannotBePressed) {
	int presses = 0;
	const auto click_and_press_enter_in = [&](Node *p_scene) {
		Button *button = add<Button>("Level", p_scene);
		button->set_size(Vector2(20, 20));
		button->connect("pressed", doing([&] { presses++; }));
		mouse_to(root, Vector2(10, 10));
		mouse_button(root, true);
		mouse_button(root, false);
		// The click has given it the focus.
		key(KEY_ENTER, true);
		key(KEY_ENTER, false);
	};
	click_and_press_enter_in(scene());
	EXPECT_EQ(presses, 2);
	change(CAVE, {{"fade_seconds", 0.5}});
	click_and_press_enter_in(scene());
	EXPECT_EQ(presses, 2);
	run(0.6);
	ASSERT_EQ(running(), "Cave");
	click_and_press_enter_in(scene());
	EXPECT_EQ(presses, 4) << "as the new scene fades in";
	run(0.6);
}

TEST_F(ChangingScenesTest, ALoadingScreenShowsHowFarItGot) {
	// A scene that is loaded as soon as the gate is open.
	const Ref<ResourceFormatLoader> slow = scripted(R"(extends ResourceFormatLoader
var gate := Semaphore.new()
func _get_recognized_extensions(): return PackedStringArray(["slow"])
func _handles_type(type): return type == &"PackedScene"
func _get_resource_type(path): return "PackedScene" if path.ends_with(".slow") else ""
func _exists(path): return path.ends_with(".slow")
func _load(_path, _original_path, _use_sub_threads, _cache_mode):
	gate.wait()
	gate.post()
	return load("res://cave.tscn").duplicate()
)");
	ResourceLoader::get_singleton()->add_resource_format_loader(slow, true);
	const Ref<Resource> bar = design(
			Array::make(state("Showing", Array())), Array::make(variable("loading", 0.0, {{"is_global", true}})));
	const Ref<PackedScene> screen = file("res://loading.tscn", put("Loading", nullptr, Vector2(), bar));
	act(CHANGE, {{"scene_path", "res://cave.slow"}, {"loading_screen", screen}});
	run(0.5);
	const auto shown = [&]() -> Variant {
		Node *loading = root->get_node_or_null(NodePath("TallowMereSceneChanger/Loading"));
		return loading ? machine_in(loading)->call("get_value", "loading") : Variant();
	};
	EXPECT_EQ(running(), "Village");
	EXPECT_EQ(shown(), Variant(0.0));
	slow->get("gate").call("post");
	Variant last;
	for (int turn = 0; turn < 100'000 && running() != "Cave"; turn++) {
		last = shown();
		engine::iterate(FRAME);
		std::this_thread::yield();
	}
	EXPECT_EQ(running(), "Cave");
	EXPECT_EQ(last, Variant(0.0)) << "until all of it is there";
	EXPECT_EQ(shown(), Variant(1.0));
	run(0.1);
	EXPECT_EQ(root->get_node_or_null(NodePath("TallowMereSceneChanger")), nullptr);
	// Whoever leaves a scene looks at its file once more.
	change(TITLE);
	ResourceLoader::get_singleton()->remove_resource_format_loader(slow);
}

TEST_F(ChangingScenesTest, ThePlayerStandsInPlaceBeforeTheirFirstState) {
	const Ref<Resource> noting =
			design(Array::make(state("Noting",
						   Array::make(make("SCGetPropertyAction", {{"property", "position"}, {"store_in", "home"}})))),
					Array::make(variable("home", Vector2())));
	Node *inn = put("Inn");
	put("Guest", put("Room", inn, Vector2(10, 0)), Vector2(), noting)->add_to_group("player", true);
	put("Bed", inn, Vector2(30, 5));
	file("res://inn.tscn", inn);
	change("res://inn.tscn", {{"arrive_at_variable", "nowhere"}, {"arrive_at", "Bed"}});
	EXPECT_EQ(place_of("Room/Guest"), Vector2(20, 5));
	EXPECT_EQ(held("Room/Guest", "home"), Variant(Vector2(20, 5)));

	change("res://inn.tscn", {{"arrive_at", "Cellar"}});
	EXPECT_EQ(place_of("Room/Guest"), Vector2());
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Change Scene: there is no Cellar in Inn")) << warnings[0];
}

// The place to arrive at is made when they are in the scene already.
TEST_F(ChangingScenesTest, ThePlayerTouchesNothingOnTheWayToAPlaceThatIsMadeLate) {
	file("res://bed.tscn", put("Bed", nullptr, Vector2(100, 0)));
	Node *inn = put("Inn");
	Node *guest = memnew(CharacterBody2D), *trapdoor = memnew(Area2D);
	for (Node *each : {guest, trapdoor}) {
		CollisionShape2D *shape = memnew(CollisionShape2D);
		shape->set_shape(circle(5));
		each->add_child(shape);
		inn->add_child(each);
	}
	guest->set_name("Guest");
	guest->add_to_group("player", true);
	trapdoor->set_name("Trapdoor");
	Node *hinge = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	hinge->set_name("Machine");
	hinge->set("template",
			design(Array::make(
					state("Shut", Array(), Array::make(transition("body_entered", "Open"))), state("Open", Array()))));
	trapdoor->add_child(hinge);
	put("Carpenter", inn, Vector2(),
			design(Array::make(state("Building",
					Array::make(make("SCInstantiateAction", {{"scene_path", "res://bed.tscn"}, {"at", 3}}))))));
	file("res://inn.tscn", inn);
	change("res://inn.tscn", {{"arrive_at", "Bed"}});
	EXPECT_EQ(place_of("Guest"), Vector2(100, 0));
	EXPECT_EQ(state_of("Trapdoor"), "Shut");
}

TEST_F(ChangingScenesWithBagsTest, WhoArrivesInADoorwayStaysUntilHeComesBackToIt) {
	// However the door notices him, or he the door.
	struct Case {
		const char *hall, *yard, *event;
		Ref<Resource> notices;
		bool is_his_own = false;
		/// What the door does when another machine changes the scene for it, and what that one listens with.
		Ref<Resource> tells = {}, sees = {};
		/// That one forgets the door in a state behind that, and not in the same one.
		bool is_shut_behind = false;
		/// The door says something first.
		bool talks = false;
	};
	const Ref<Resource> is_open = make("SCStringCompareCondition", {{"variable_name", "door"}, {"text", "open"}});
	const Array known = Array::make(variable("door", "", {{"is_global", true}}));
	const Ref<Resource> calls = make("SCSendEventAction", {{"event_name", "leave"}, {"reach", 2}}),
						opens = make("SCSetVariableAction", {{"variable_name", "door"}, {"value", "open"}}),
						looks = make(
								"SCCheckAction", {{"condition", is_open}, {"true_event", "leave"}, {"run_mode", 1}});
	const Ref<Resource> talk = made("conversation.gd",
			{{"lines",
					Array::make(made("conversation_line.gd",
							{{"words", "Off we go?"},
									{"answers", Array::make(made("conversation_answer.gd", {{"words", "Yes"}}))}}))}});
	const Ref<Resource> touching = make("SCTouchingCondition", {{"only_group", "player"}});
	for (const Case &way : {Case{"res://hall0.tscn", "res://yard0.tscn", "body_entered", {}},
				 Case{"res://hall1.tscn", "res://yard1.tscn", "in",
						 make("SCEventOnCollisionAction", {{"event_name", "in"}})},
				 Case{"res://hall2.tscn", "res://yard2.tscn", "in",
						 make("SCEventOnSignalAction", {{"signal_name", "body_entered"}, {"event_name", "in"}})},
				 Case{"res://hall3.tscn", "res://yard3.tscn", "in",
						 make("SCCheckAction", {{"condition", touching}, {"true_event", "in"}, {"run_mode", 1}})},
				 Case{"res://hall4.tscn", "res://yard4.tscn", "in",
						 make("SCEventOnCollisionAction",
								 {{"node_path", NodePath("../Hand")}, {"what", 1}, {"event_name", "in"}}),
						 true},
				 Case{"res://hall5.tscn", "res://yard5.tscn", "body_entered", {}, false, calls},
				 Case{"res://hall6.tscn", "res://yard6.tscn", "body_entered", {}, false, opens, looks},
				 Case{"res://hall7.tscn", "res://yard7.tscn", "body_entered", {}, false, opens, looks, true},
				 Case{"res://hall8.tscn", "res://yard8.tscn", "body_entered", {}, false, calls, {}, false, true}}) {
		for (const bool is_hall : {true, false}) {
			const Ref<Resource> go =
					make(CHANGE, {{"scene_path", is_hall ? way.yard : way.hall}, {"arrive_at", "Spot"}});
			Node *level = put(is_hall ? "Hall" : "Yard");
			Node *guest = memnew(CharacterBody2D), *door = memnew(Area2D), *hand = memnew(Area2D);
			hand->set_name("Hand");
			guest->set_name("Guest");
			guest->add_to_group("player", true);
			door->set_name("Door");
			door->set("position", Vector2(100, 0));
			for (Node *solid : {guest, door, hand}) {
				CollisionShape2D *shape = memnew(CollisionShape2D);
				shape->set_shape(circle(5));
				solid->add_child(shape);
				(solid == hand ? guest : level)->add_child(solid);
			}
			put("Spot", level, Vector2(100, 0));
			Node *hinge = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
			hinge->set_name("Machine");
			const Ref<Resource> leads_on = way.tells.is_valid() ? way.tells : go;
			hinge->set("template",
					design(Array::make(state("Shut", way.notices.is_valid() ? Array::make(way.notices) : Array(),
											   Array::make(transition(way.event, way.talks ? "Talking" : "Open"))),
								   state("Talking",
										   Array::make(make("SCStartDialogueAction", {{"conversation", talk}})),
										   Array::make(transition("FINISHED", "Open"))),
								   state("Open", Array::make(leads_on), Array::make(transition("FINISHED", "Shut")))),
							known));
			if (way.tells.is_valid()) {
				const Ref<Resource> shuts = make("SCSetVariableAction", {{"variable_name", "door"}, {"value", ""}});
				put("Porter", level, Vector2(),
						design(Array::make(state("Waiting", way.sees.is_valid() ? Array::make(way.sees) : Array(),
												   Array::make(transition("leave", "Leaving"))),
									   state("Leaving", way.is_shut_behind ? Array::make(go) : Array::make(go, shuts),
											   way.is_shut_behind ? Array::make(transition("FINISHED", "Shutting"))
																  : Array()),
									   state("Shutting", Array::make(shuts),
											   Array::make(transition("FINISHED", "Waiting")))),
								known));
			}
			Node *box = memnew(PanelContainer);
			box->set_script(script("dialogue_box.gd"));
			box->set_name("Box");
			level->add_child(box);
			(way.is_his_own ? guest : door)->add_child(hinge);
			file(is_hall ? way.hall : way.yard, level);
		}
		change(way.hall);
		for (const char *next : {"Yard", "Hall", "Yard"}) {
			in_scene("Guest")->set("position", Vector2(0, 0));
			run(0.2);
			in_scene("Guest")->set("position", Vector2(100, 0));
			for (int i = 0; i < 3; i++) {
				run(0.2);
				in_scene("Box")->emit_signal("moved_on");
			}
			EXPECT_EQ(running(), next) << way.hall;
			EXPECT_EQ(state_of(way.is_his_own ? "Guest" : "Door"), "Shut");
		}
		if (way.talks) {
			// What he chooses himself leads him back at once.
			in_scene("Guest")->set("position", Vector2(0, 0));
			run(0.2);
			in_scene("Guest")->set("position", Vector2(100, 0));
			for (const char *next : {"Hall", "Yard"}) {
				run(0.2);
				in_scene("Box")->emit_signal("answered", 0);
				run(0.2);
				EXPECT_EQ(running(), next);
			}
		}
	}
}

static Node *solid(Node *p_body, const char *p_name, Node *p_parent) {
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_shape(circle(5));
	p_body->set_name(p_name);
	p_body->add_child(shape);
	p_parent->add_child(p_body);
	return p_body;
}

// The door says "Press E" at once, and a film that begins there leads on.
TEST_F(ChangingScenesTest, WhoArrivesInADoorwayIsFreeToGo) {
	const char *const path = "res://hall.tscn";
	const Ref<Resource> tells = make("SCSendEventAction", {{"event_name", "film"}, {"reach", 2}});
	Node *hall = put("Hall");
	solid(memnew(CharacterBody2D), "Guest", hall)->add_to_group("player", true);
	Node *hinge =
			machine_for(design(Array::make(state("Shut", Array(), Array::make(transition("body_entered", "Near"))),
					state("Near", Array::make(tells), Array::make(transition("use", "Open"))),
					state("Open", Array::make(make(CHANGE, {{"scene_path", VILLAGE}}))))));
	solid(memnew(Area2D), "Door", hall)->add_child(hinge);
	file(path, hall);
	change(path, {{"arrive_at", "Door"}});
	EXPECT_EQ(state_of("Door"), "Near");
	send("Door", "use");
	run(0.1);
	EXPECT_EQ(running(), "Village");

	act(CHANGE, {{"scene_path", path}, {"arrive_at", "Door"}});
	run(0.02);
	put("Film", scene(), Vector2(),
			design(Array::make(state("Waiting", Array(), Array::make(transition("film", "Leading"))),
					state("Leading", Array::make(make(CHANGE, {{"scene_path", CAVE}}))))));
	run(0.2);
	EXPECT_EQ(running(), "Cave");

	// Later, it is no door that leads him back, but a fight that he has won.
	for (const bool is_fight : {false, true}) {
		change(CAVE);
		act(CHANGE, {{"scene_path", path}, {"arrive_at", "Door"}});
		run(0.02);
		put("Rules", scene(), Vector2(),
				design(Array::make(state("Waiting", Array(), Array::make(transition("film", "Fighting"))),
						state("Fighting", Array::make(make("SCWaitAction", {{"seconds", is_fight ? 3.0 : 0.5}})),
								Array::make(transition("FINISHED", "Leading"))),
						state("Leading", Array::make(make(CHANGE, {{"scene_path", CAVE}}))))));
		run(3.5);
		EXPECT_EQ(running(), is_fight ? "Cave" : "Hall");
	}
}

TEST_F(ChangingScenesTest, ACarThatWasLeftInADoorwayLeadsNobodyBack) {
	const char *const path = "res://street.tscn";
	const Ref<Resource> notices = make("SCEventOnCollisionAction", {{"only_group", "cars"}, {"event_name", "in"}});
	Node *street = put("Street");
	put("Kerb", street, Vector2(50, 0));
	solid(memnew(CharacterBody2D), "Hero", street)->add_child(machine_for(hero_design));
	Node *car = solid(memnew(CharacterBody2D), "Car", street);
	car->add_to_group("cars", true);
	car->add_child(machine_for(design(Array::make(state("Parked", Array())))));
	Node *garage = solid(memnew(Area2D), "Garage", street);
	garage->set("position", Vector2(100, 0));
	garage->add_child(
			machine_for(design(Array::make(state("Shut", Array::make(notices), Array::make(transition("in", "Open"))),
					state("Open", Array::make(make(CHANGE, {{"scene_path", CAVE}})))))));
	file(path, street);
	change(path);
	for (const char *when : {"first", "and again"}) {
		in_scene("Car")->set("position", Vector2(100, 0));
		run(0.2);
		EXPECT_EQ(running(), "Cave") << when;
		change(path, {{"arrive_at", "Kerb"}});
		run(0.2);
		EXPECT_EQ(running(), "Street") << when;
		EXPECT_EQ(place_of("Car"), Vector2(100, 0)) << when;
		in_scene("Car")->set("position", Vector2());
		run(0.2);
	}
}

TEST_F(ShownChangingScenesTest, TheMainMenuBehindAPauseRuns) {
	act("SCPauseGameAction", {});
	EXPECT_TRUE(tree->is_paused());
	scene()->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	change(TITLE);
	EXPECT_EQ(running(), "Title");
	EXPECT_FALSE(tree->is_paused());
}

TEST_F(ShownChangingScenesTest, ATitleBehindAPauseMenuCanBeClicked) {
	// Its player comes only as it begins.
	static constexpr const char *ARENA = "res://arena.tscn";
	Node *fighter = put("Fighter");
	fighter->add_to_group("player", true);
	const Ref<Resource> brings = make("SCInstantiateAction", {{"scene", packed(fighter)}});
	file(ARENA, put("Arena", nullptr, Vector2(), design(Array::make(state("Bringing", Array::make(brings))))));

	// In a game with a paddle, nobody is in the group of players.
	const char *const paddle = "res://paddle.tscn";
	Node *wall = put("Level");
	wall->add_child(memnew(Area2D));
	file(paddle, wall);

	// Nor is anything there to touch in a museum.
	const char *const museum = "res://museum.tscn";
	file(museum,
			put("Museum", nullptr, Vector2(),
					design(Array::make(state("Looking", Array::make(make("SCMouseLookAction")))))));

	const auto go = [&](const char *p_path, const Settings &p_more = {}) {
		return [=, this] {
			change(p_path, p_more);
			run(0.5);
		};
	};
	const auto script_goes = [&](bool p_resumes) {
		return [=, this] {
			tree->set_pause(!p_resumes);
			tree->change_scene_to_file(TITLE);
			run(0.1);
			// As a title may do to be sure.
			act("SCPauseGameAction", {{"what", 1}});
		};
	};
	struct Case {
		const char *what;
		Input::MouseMode in_game;
		std::function<void()> leave;
		Input::MouseMode there;
		const char *from = VILLAGE;
		bool has_menu = true;
	};
	const Input::MouseMode free = Input::MOUSE_MODE_VISIBLE, captured = Input::MOUSE_MODE_CAPTURED,
						   hidden = Input::MOUSE_MODE_HIDDEN, confined = Input::MOUSE_MODE_CONFINED;
	for (const Case &each : std::vector<Case>{
				 {"captured", captured, go(TITLE), free},
				 {"hidden", hidden, go(TITLE), free},
				 {"kept in the window", confined, go(TITLE), confined},
				 {"after a fade", captured, go(TITLE, {{"fade_seconds", 0.1}}), free},
				 {"by a script", captured, script_goes(false), free},
				 {"by a script that resumes", captured, script_goes(true), free},
				 {"another level", captured, go(CAVE), captured},
				 {"a level that brings its player", captured, go(ARENA), captured},
				 {"a level with a paddle", hidden, go(paddle), hidden},
				 {"a level in which the player only looks around", captured, go(museum), captured},
				 {"a level without a player, again", hidden, [&] { restart(); }, hidden, TITLE},
				 {"without a menu", hidden, go(TITLE), hidden, VILLAGE, false},
		 }) {
		change(each.from);
		Input::get_singleton()->set_mouse_mode(each.in_game);
		if (each.has_menu) {
			act("SCPauseGameAction", {});
			ASSERT_EQ(Input::get_singleton()->get_mouse_mode(), free) << each.what;
			run(0.1);
		}
		each.leave();
		EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), each.there) << each.what;
		change(CAVE);
		run(0.1);
		EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), each.in_game) << "in the next level: " << each.what;
	}
	change(VILLAGE);
	Input::get_singleton()->set_mouse_mode(captured);
	act("SCPauseGameAction", {});
	change(TITLE);
	run(0.1);
	act("SCSetMouseModeAction", {{"mode", 0}});
	change(CAVE);
	run(0.1);
	EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), free) << "as the title has set it";
}

TEST_F(ChangingScenesTest, WhoeverPausesWhileItFadesTakesThePauseAlong) {
	struct Case {
		const char *who;
		bool is_paused_at_first;
		bool stays_paused;
		bool always_runs = false;
	};
	for (const Case &each : {Case{"the old scene", false, false}, Case{"a menu that always runs", false, false, true},
				 Case{"somebody who stays", false, true}, Case{"somebody who stays", false, true, true},
				 Case{"a menu from before", true, true}}) {
		change(VILLAGE);
		const bool stays = std::string(each.who) == "somebody who stays";
		Node *menu = put("Menu", stays ? (Node *)root : scene(), Vector2(),
				design(Array::make(state("Playing", Array(), Array::make(transition("pause", "Paused"))),
						state("Paused", Array::make(make("SCPauseGameAction"))))));
		if (each.always_runs) {
			machine_in(menu)->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		}
		if (each.is_paused_at_first) {
			machine_in(menu)->call("send_event", "pause");
			scene()->set_process_mode(Node::PROCESS_MODE_ALWAYS);
		}
		act(CHANGE, {{"scene_path", CAVE}, {"fade_seconds", 0.2}, {"resume_first", false}});
		run(0.1);
		machine_in(menu)->call("send_event", "pause");
		EXPECT_TRUE(tree->is_paused()) << each.who;
		run(0.6);
		EXPECT_EQ(running(), "Cave") << each.who;
		EXPECT_EQ(tree->is_paused(), each.stays_paused) << each.who;
		ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
		if (stays) {
			memdelete(menu);
		}
	}
}

TEST_F(ChangingScenesTest, WhatWasTakenOutAndPutBackLacksNothingTwice) {
	Node *den = put("Den"), *wolf = files.front()->instantiate();
	put("Hero", den, Vector2(), hero_design);
	den->add_child(wolf);
	put("Tail", wolf);
	file("res://den.tscn", den);
	change("res://den.tscn");
	wolf = in_scene("Wolf");
	scene()->remove_child(wolf);
	scene()->add_child(wolf);
	memdelete(machine_in(wolf));
	change(CAVE);
	change("res://den.tscn");
	ASSERT_TRUE(in_scene("Wolf"));
	EXPECT_FALSE(machine_in(in_scene("Wolf")));
}

// A Game Over leads back to the level that the player was in last, also when he had been there before.
TEST_F(ChangingScenesTest, EachLevelSaysWhichOneItIsWheneverItIsPlayed) {
	const char *const levels[] = {"res://upper.tscn", "res://lower.tscn"};
	for (const char *path : levels) {
		Node *level = put("Level");
		put("Sign", level, Vector2(),
				design(Array::make(state(
							   "Telling", Array::make(make("SCGetSceneAction", {{"what", 1}, {"store_in", "level"}})))),
						Array::make(variable("level", "", {{"is_global", true}}))));
		put("Hero", level, Vector2(), hero_design);
		file(path, level);
	}
	for (const char *path : {levels[0], levels[1], levels[0]}) {
		change(path);
		EXPECT_EQ(machine_in(in_scene("Sign"))->call("get_value", "level"), Variant(path));
	}
}

// Else the nurse of the second level would stand still from the first "Try again" on.
TEST_F(ChangingScenesTest, EachLevelHasItsOwnNodesInGlobalVariables) {
	const char *const levels[] = {"res://ward.tscn", "res://attic.tscn"};
	const NodePath doctor("../../Doctor");
	for (const char *path : levels) {
		Node *level = put("Level");
		put("Doctor", level);
		put("Nurse", level, Vector2(),
				design(Array::make(state("Helping", Array())),
						Array::make(
								variable("ward_doctor", Variant(), {{"is_global", true}, {"starting_node", doctor}}),
								variable("ward_staff", Array::make(doctor), {{"is_global", true}, {"items_are", 1}}))));
		file(path, level);
	}
	const auto expect_doctor = [&](const char *p_when) {
		const Variant there = in_scene("Doctor");
		EXPECT_EQ(machine_in(in_scene("Nurse"))->call("get_value", "ward_doctor"), there) << p_when;
		EXPECT_EQ(machine_in(in_scene("Nurse"))->call("get_value", "ward_staff"), Variant(Array::make(there)))
				<< p_when;
	};
	for (const char *path : {levels[0], levels[1], levels[0]}) {
		change(path);
		expect_doctor(path);
		restart();
		expect_doctor("tried again");
	}
}

TEST_F(ChangingScenesTest, AnInnKnowsWhichSeatsWereFree) {
	Node *inn = put("Inn");
	for (const char *seat : {"Bench", "Stool"}) {
		put(seat, inn);
	}
	const Array seats = Array::make(NodePath("../../Bench"), NodePath("../../Stool"));
	put("Host", inn, Vector2(),
			design(Array::make(state("Serving", Array())),
					Array::make(variable("free_seats", seats, {{"is_global", true}, {"items_are", 1}}))));
	put("Hero", inn, Vector2(), hero_design);
	file("res://inn.tscn", inn);
	change("res://inn.tscn");
	for (const std::vector<const char *> &free : std::vector<std::vector<const char *>>{{"Stool"}, {}}) {
		const auto there = [&] {
			Array nodes;
			for (const char *seat : free) {
				nodes.push_back(in_scene(seat));
			}
			return nodes;
		};
		give("Host", "free_seats", there());
		change(CAVE);
		change("res://inn.tscn");
		EXPECT_EQ(held("Host", "free_seats"), Variant(there())) << free.size();
	}
}

// Only a door waits until he steps out of it. Grass with fights in it, or a swamp, has him at once.
TEST_F(ChangingScenesTest, WhoArrivesInTheGrassMeetsItsFights) {
	struct Case {
		const char *path, *passes;
		Settings settings;
		const char *leads_on;
		bool is_door;
	};
	const Ref<Resource> never = make("SCChanceCondition", {{"chance", 0.0}});
	for (const Case &each : std::vector<Case>{
				 {"res://meadow1.tscn", "SCWaitAction", {{"seconds", 0.5}}, "FINISHED", true},
				 {"res://meadow2.tscn", "SCWaitAction", {{"seconds", 0.5}, {"random_extra", 4.0}}, "FINISHED", false},
				 {"res://meadow3.tscn", "SCWaitAction", {{"seconds", 8.0}}, "FINISHED", false},
				 {"res://meadow4.tscn", "SCWaitAction", {{"seconds", 8.0}}, "opened", true},
				 {"res://meadow5.tscn", "SCCheckAction", {{"condition", never}, {"true_event", "found"}}, "found",
						 true},
				 {"res://meadow6.tscn", "SCRandomEventAction",
						 {{"events", Array::make("none", "found")}, {"weights", Array::make(1, 0)}}, "found", true},
		 }) {
		Node *meadow = put("Meadow");
		solid(memnew(CharacterBody2D), "Guest", meadow)->add_to_group("player", true);
		const Ref<Resource> looks = make("SCCheckAction",
				{{"condition", make("SCTouchingCondition", {{"only_group", "player"}})}, {"true_event", "touched"},
						{"run_mode", 1}});
		Node *machine = machine_for(
				design(Array::make(state("Out", Array::make(looks), Array::make(transition("touched", "In"))),
						state("In", Array::make(make(each.passes, each.settings)),
								Array::make(transition(each.leads_on, "Away"))),
						state("Away", Array::make(make(CHANGE, {{"scene_path", VILLAGE}}))))));
		solid(memnew(Area2D), "Grass", meadow)->add_child(machine);
		file(each.path, meadow);
		change(each.path, {{"arrive_at", "Grass"}});
		run(0.3);
		EXPECT_EQ(state_of("Grass"), each.is_door ? "Out" : "In") << each.passes << each.leads_on;
		change(CAVE);
	}
}

// Before a fight in the grass, the game puts a mark where he stands, and the next fight may come. But no ferry takes him back
// before he has got off, and no robber holds him again.
TEST_F(ChangingScenesTest, WhoComesBackFromAFightInTheGrassMeetsTheNext) {
	struct Case {
		const char *what;
		bool is_after_fight, can_step_out;
		/// How somebody there holds him.
		Ref<Resource> holds;
		double seconds, random_extra;
		Settings leads_to;
		bool meets_it;
	};
	const Settings village = {{"scene_path", VILLAGE}}, pier = {{"scene_path", VILLAGE}, {"arrive_at", "CaveDoor"}},
				   next_floor = {{"scene_path", CAVE}, {"arrive_at", "Entry"}},
				   nowhere = {{"scene_path", VILLAGE}, {"disabled", true}};
	const Ref<Resource> halt = make("SCEnableMachineAction", {{"machine_path", NodePath("../../Hero")}, {"what", 3}}),
						pause = make("SCPauseGameAction"), no_pause = make("SCPauseGameAction", {{"disabled", true}});
	int number = 0;
	for (const Case &each : std::vector<Case>{
				 {"grass, after a fight", true, true, {}, 3, 0, village, true},
				 {"a ferry", false, true, {}, 3, 0, village, false},
				 {"a ferry that waits for guests", false, true, {}, 3, 4, pier, false},
				 {"a lift, after a look at the map", true, true, {}, 3, 4, next_floor, false},
				 {"grass with a fight soon", false, true, {}, 1, 1, village, true},
				 {"a gate that jams", false, false, {}, 1, 1, village, false},
				 {"a gate that is walled up", false, false, {}, 1, 1, nowhere, true},
				 {"a gate whose guard stops him", false, true, halt, 1, 1, village, false},
				 {"a robber who stops him again", true, true, halt, 3, 4, village, false},
				 {"a robber whose talk pauses the game", true, true, pause, 3, 4, village, false},
				 {"a robber whose talk doesn't pause it any more", true, true, no_pause, 3, 4, village, true},
				 {"a robber whom nobody escapes", true, false, {}, 3, 0, village, false},
		 }) {
		const std::string path = "res://bank" + std::to_string(number++) + ".tscn";
		Node *bank = put("Bank");
		Node *hero = solid(memnew(CharacterBody2D), "Hero", bank);
		hero->set("position", Vector2(1000, 0));
		hero->add_child(machine_for(hero_design));
		put("Here", bank, Vector2(2, 0));
		const Ref<Resource> waits =
				make("SCWaitAction", {{"seconds", each.seconds}, {"random_extra", each.random_extra}});
		Array ways = Array::make(transition("FINISHED", "Away"));
		if (each.can_step_out) {
			ways.push_back(transition("body_exited", "Out"));
		}
		solid(memnew(Area2D), "Place", bank)
				->add_child(machine_for(design(Array::make(
						state("Out", Array(), Array::make(transition("body_entered", "In"))),
						state("In", each.holds.is_valid() ? Array::make(each.holds, waits) : Array::make(waits), ways),
						state("Away", Array::make(make(CHANGE, each.leads_to)))))));
		file(path.c_str(), bank);
		change(path.c_str());
		if (each.is_after_fight) {
			in_scene("Here")->set("position", Vector2(3, 0));
		}
		change(VILLAGE);
		change(path.c_str(), {{"arrive_at", "Here"}});
		run(0.3);
		EXPECT_EQ(state_of("Place"), each.meets_it ? "In" : "Out") << each.what;
		change(TITLE);
	}
}

// Where only his dog is carried over, he would stand in the doorway through which he had left.
TEST_F(ChangingScenesTest, WhoComesBackStandsAtTheDoorThoughOnlyHisDogIsCarriedOver) {
	Node *yard = put("Yard");
	put("Hero", yard, Vector2(), wolf_design)->add_to_group("player", true);
	put("Dog", yard, Vector2(-20, 0), hero_design);
	put("Gate", yard, Vector2(500, 0));
	file("res://yard.tscn", yard);
	change("res://yard.tscn");
	send("Hero", "noise");
	in_scene("Hero")->set("position", Vector2(550, 0));
	in_scene("Dog")->set("position", Vector2(530, 0));
	change(CAVE);
	change("res://yard.tscn", {{"arrive_at", "Gate"}});
	EXPECT_EQ(place_of("Hero"), Vector2(500, 0));
	EXPECT_EQ(place_of("Dog"), Vector2(480, 0));
	EXPECT_EQ(state_of("Hero"), "Awake");
}

// Else he would run back up the stairs that he has come down.
TEST_F(ChangingScenesTest, In3DWhoArrivesLooksTheWayTheSpotIsTurned) {
	struct Case {
		double own, spot, looks;
	};
	int number = 0;
	for (const auto &[own, spot, looks] : {Case{0, 0, 0}, {30, 0, 30}, {0, 90, 90}, {30, -135, -135}}) {
		SCOPED_TRACE(spot);
		const auto put_there = [](const char *p_class, const char *p_name, Node *p_above, const Vector3 &p_place,
									   double p_degrees) {
			Node3D *node = Object::cast_to<Node3D>(ClassDB::instantiate(p_class));
			node->set_name(p_name);
			node->set_position(p_place);
			node->set_rotation_degrees(Vector3(0, (float)p_degrees, 0));
			if (p_above) {
				p_above->add_child(node);
			}
			return node;
		};
		Node3D *hall = put_there("Node3D", "Hall", nullptr, Vector3(), 0);
		Node3D *hero = put_there("Node3D", "Hero", hall, Vector3(1, 0, 1), own);
		hero->add_to_group("player", true);
		put_there("Node3D", "Dog", hall, hero->get_transform().xform(Vector3(0, 0, 1)), own)
				->add_to_group("player", true);
		put_there("Camera3D", "Camera", hall, hero->get_transform().xform(Vector3(0, 1.5f, 6)), own);
		put_there("Marker3D", "Stairs", hall, Vector3(40, 3, 0), spot);
		Node *orbit = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		const Ref<Resource> looks_round =
				make("SCOrbitCameraAction", {{"camera_path", NodePath("../../Camera")}, {"keep_out_of_walls", false}});
		const Ref<Resource> hero_who_looks = design(Array::make(state("Looking", Array::make(looks_round))));
		hero_who_looks->set("carries_over", true);
		orbit->set("template", hero_who_looks);
		hero->add_child(orbit);
		const String path = vformat("res://hall%d.tscn", number++);
		file(path.utf8().get_data(), hall);
		for (int visit = 0; visit < 2; visit++) {
			change(path.utf8().get_data(), {{"arrive_at", "Stairs"}});
			hero = Object::cast_to<Node3D>(in_scene("Hero"));
			EXPECT_EQ(hero->get_position(), Vector3(40, 3, 0));
			EXPECT_NEAR(hero->get_rotation_degrees().y, looks, 0.01);
			for (const char *behind : {"Dog", "Camera"}) {
				const Vector3 place = hero->to_local(Object::cast_to<Node3D>(in_scene(behind))->get_global_position());
				EXPECT_NEAR(place.x, 0, 0.01) << behind << visit;
				EXPECT_GT(place.z, 0.9) << behind << visit;
			}
			hero->set_position(Vector3(-20, 0, 9));
			run(0.1);
		}
	}
}

// Else the joint would tear at both for good. But a wall to which somebody is tied stays where it is.
TEST_F(ChangingScenesTest, ATrailerComesThroughTheDoorWithItsTruck) {
	struct Case {
		const char *name, *truck, *trailer, *script;
	};
	for (const auto &[name, player, pulled, script] :
			{Case{"truck", "RigidBody3D", "RigidBody3D", ""}, {"climber", "CharacterBody3D", "StaticBody3D", ""},
					{"moved", "RigidBody3D", "RigidBody3D", "var rig = $Rig"},
					{"made", "RigidBody3D", "RigidBody3D",
							"var rig = load('res://rig.tscn').instantiate(); add_child(rig)"}}) {
		SCOPED_TRACE(name);
		const auto add = [](Node *p_above, const char *p_class, const char *p_name, const Vector3 &p_place) {
			Node *node = Object::cast_to<Node>(ClassDB::instantiate(p_class));
			node->set_name(p_name);
			node->set("position", p_place);
			p_above->add_child(node);
			return node;
		};
		Node *rig = memnew(Node3D), *yard = memnew(Node3D);
		rig->set_name("Rig");
		Node *truck = add(rig, player, "Truck", Vector3());
		truck->set("gravity_scale", 0);
		truck->add_to_group("player", true);
		truck->add_child(machine_for(hero_design));
		Node *trailer = add(rig, pulled, "Trailer", Vector3(0, 0, 4));
		trailer->set("gravity_scale", 0);
		Node *hitch = add(rig, "PinJoint3D", "Hitch", Vector3(0, 0, 2));
		hitch->set("node_a", NodePath("../Truck"));
		hitch->set("node_b", NodePath("../Trailer"));
		add(yard, "Marker3D", "Gate", Vector3(40, 0, 0))->set("rotation_degrees", Vector3(0, 90, 0));
		// Whatever comes into it goes to the cave.
		Node *door = add(yard, "Area3D", "Door", Vector3(44, 0, 0));
		door->add_child(
				machine_for(design(Array::make(state("Shut", Array(), Array::make(transition("body_entered", "Open"))),
						state("Open", Array::make(make(CHANGE, {{"scene_path", CAVE}})))))));
		for (Node *each : {trailer, door}) {
			CollisionShape3D *shape = memnew(CollisionShape3D);
			shape->set_shape(memnew(BoxShape3D));
			each->add_child(shape);
		}
		if (*script) {
			yard->set_script(
					compiled("extends Node3D\nfunc _ready(): " + std::string(script) + "; rig.position.x = 7"));
		}
		if (String(name) == "made") {
			file("res://rig.tscn", rig);
		} else {
			yard->add_child(rig);
		}
		const std::string path = "res://yard_" + std::string(name) + ".tscn";
		file(path.c_str(), yard);
		const Vector3 start(*script ? 7.0f : 0, 0, 0), home = start + Vector3(0, 0, 4), left(9, 0, 9);
		const Vector3 at_gate = String(pulled) == "StaticBody3D" ? home : Vector3(44, 0, 0);
		const auto comes_to = [&](const char *p_spot, const Vector3 &p_trailer) {
			change(CAVE);
			change(path.c_str(), {{"arrive_at", p_spot}});
			run(0.3);
			ASSERT_EQ(scene()->get_scene_file_path(), String(path.c_str()));
			EXPECT_EQ(in_scene("Rig/Truck")->get("global_position"), Variant(*p_spot ? Vector3(40, 0, 0) : start));
			EXPECT_LT(Vector3(in_scene("Rig/Trailer")->get("global_position")).distance_to(p_trailer), 0.01) << p_spot;
		};
		comes_to("Gate", at_gate);
		comes_to("Gate", at_gate);
		comes_to("", home);
		in_scene("Rig/Hitch")->set("node_a", NodePath());
		in_scene("Rig/Hitch")->set("node_b", NodePath());
		in_scene("Rig/Trailer")->set("global_position", left);
		in_scene("Rig/Trailer")->call("force_update_transform");
		comes_to("Gate", left);
	}
}

// As it was left, it would drag him off.
TEST_F(ChangingScenesTest, ATrailerStandsStillBehindATruckThatComesBack) {
	const char *const path = "res://road.tscn";
	Node *road = put("Road");
	for (const auto &[name, x] : {std::pair{"Truck", 0}, std::pair{"Trailer", -20}}) {
		Node *body = solid(memnew(RigidBody2D), name, road);
		body->set("position", Vector2((real_t)x, 0));
		body->set("gravity_scale", 0);
	}
	road->get_node_or_null(NodePath("Truck"))->add_child(machine_for(hero_design));
	PinJoint2D *hitch = memnew(PinJoint2D);
	hitch->set_position(Vector2(-10, 0));
	hitch->set_node_a(NodePath("../Truck"));
	hitch->set_node_b(NodePath("../Trailer"));
	road->add_child(hitch);
	put("Gate", road, Vector2(500, 0));
	file(path, road);
	change(path);
	in_scene("Trailer")->set("angular_velocity", 9);
	run(0.2);
	in_scene("Trailer")->set("linear_velocity", Vector2(0, 300));
	change(CAVE);
	change(path, {{"arrive_at", "Gate"}});
	run(0.2);
	EXPECT_LT(place_of("Trailer").distance_to(Vector2(480, 0)), 0.01);
	EXPECT_NEAR((double)in_scene("Trailer")->get("rotation"), 0, 0.001);
}

// The state that limits it is over by the second visit.
TEST_F(ChangingScenesTest, TheCameraOfWhoTravelsStaysInEachRoom) {
	const char *const rooms[] = {"res://small.tscn", "res://large.tscn"};
	const auto edge = [&] { return (int)in_scene("Hero/Camera")->get("limit_right"); };
	for (int i = 0; i < 2; i++) {
		Node *room = put("Room");
		Control *frame = memnew(Control);
		frame->set_name("Frame");
		frame->set_size(Vector2((real_t)(1000 * (i + 1)), 700));
		room->add_child(frame);
		Node *camera = memnew(Camera2D);
		camera->set_name("Camera");
		put("Hero", room, Vector2(), hero_design)->add_child(camera);
		put("Usher", room, Vector2(),
				design(Array::make(state("Beginning",
										   Array::make(make("SCCameraLimitsAction",
												   {{"camera_path", NodePath("../../Hero/Camera")},
														   {"area_path", NodePath("../../Frame")}})),
										   Array::make(transition("FINISHED", "Playing"))),
						state("Playing", Array()))));
		file(rooms[i], room);
	}
	for (int visit = 0; visit < 2; visit++) {
		for (int i = 0; i < 2; i++) {
			change(rooms[i]);
			EXPECT_EQ(edge(), 1000 * (i + 1)) << visit;
		}
	}
}

// Whoever of them stands first in the scene. A chest that shares what it holds with the one in the other scene stays there.
TEST_F(ChangingScenesTest, PlayersAndTheirDogArriveTogether) {
	const char *const names[] = {"Dog", "Hero", "Second"};
	for (int first = 0; first < 3; first++) {
		Node *yard = put("Yard");
		StaticBody2D *chest = memnew(StaticBody2D);
		chest->set_name("Chest");
		Node *shares = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		shares->set("template", hero_design);
		chest->add_child(shares);
		yard->add_child(chest);
		put("Gate", yard, Vector2(500, 0));
		for (int i = 0; i < 3; i++) {
			const int who = (first + i) % 3;
			Node2D *body =
					put(names[who], yard, Vector2((real_t)(10 * who), 0), who == 2 ? Ref<Resource>() : hero_design);
			if (who > 0) {
				body->add_to_group("player", true);
			}
		}
		const char *const paths[] = {"res://yard.tscn", "res://yard2.tscn", "res://yard3.tscn"};
		file(paths[first], yard);
		change(paths[first], {{"arrive_at", "Gate"}});
		EXPECT_EQ(place_of("Hero"), Vector2(500, 0)) << first;
		EXPECT_EQ(place_of("Second"), Vector2(510, 0)) << first;
		EXPECT_EQ(place_of("Dog"), Vector2(490, 0)) << first;
		EXPECT_EQ(place_of("Chest"), Vector2()) << first;
	}
}

// However far one trails behind. Whoever waits somewhere else is at home in the next scene, too.
TEST_F(ChangingScenesTest, CompanionsComeThroughTheDoorWhoCameAlong) {
	const char *const wood = "res://wood.tscn", *const town = "res://town.tscn";
	const Vector2 gate(2000, 0), kennel(-30, 0), well(0, 300);
	for (const char *path : {wood, town}) {
		Node *top = put("Top");
		put("Friend", top, well, hero_design);
		put("Hero", top, Vector2(), hero_design)->add_to_group("player", true);
		put("Second", top, Vector2(-500, 0), hero_design)->add_to_group("player", true);
		put("Dog", top, kennel, hero_design);
		put("Gate", top, gate);
		file(path, top);
	}
	const auto go = [&](const char *p_path, const Vector2 &p_players, const Vector2 &p_dog) {
		in_scene("Hero")->set("position", p_players);
		in_scene("Second")->set("position", p_players);
		in_scene("Dog")->set("position", p_dog);
		change(p_path, {{"arrive_at", "Gate"}});
		EXPECT_EQ(place_of("Hero"), gate);
		EXPECT_LT(place_of("Second").distance_to(gate), 65);
		EXPECT_EQ(place_of("Friend"), well);
	};
	change(wood);
	go(town, Vector2(1000, 0), Vector2(600, 0));
	EXPECT_EQ(place_of("Dog"), gate + kennel);
	// They step back through the door at once.
	go(wood, place_of("Hero") + Vector2(40, 0), place_of("Dog"));
	EXPECT_EQ(place_of("Dog"), gate + kennel);
	go(town, Vector2(1000, 0), place_of("Dog"));
	EXPECT_EQ(place_of("Dog"), kennel) << "it was told to stay";
	restart();
	EXPECT_EQ(place_of("Hero"), gate);
	EXPECT_EQ(place_of("Dog"), kennel);
}

// Nobody is in the group "player", and the other one has gone further.
TEST_F(ChangingScenesTest, OfTwoHeroesTheOneArrivesWhoTouchedTheDoor) {
	const char *const paths[] = {"res://field.tscn", "res://field2.tscn"}, *const names[] = {"Red", "Blue"};
	const Vector2 gate(0, 900);
	for (int i = 0; i < 2; i++) {
		Node *field = put("Field");
		for (int who = 0; who < 2; who++) {
			Node *hero = solid(memnew(CharacterBody2D), names[who], field);
			hero->set("position", Vector2(100.0f * who, 0));
			hero->add_child(machine_for(hero_design));
		}
		put("Gate", field, gate);
		Node *door = solid(memnew(Area2D), "Door", field);
		door->set("position", Vector2(-300, 0));
		door->add_child(machine_for(design(Array::make(
				state("Shut", Array::make(make("SCEventOnCollisionAction", {{"event_name", "in"}})),
						Array::make(transition("in", "Open"))),
				state("Open", Array::make(make(CHANGE, {{"scene_path", paths[1 - i]}, {"arrive_at", "Gate"}})))))));
		file(paths[i], field);
	}
	change(paths[0]);
	for (int who = 0; who < 2; who++) {
		in_scene(names[1 - who])->set("position", Vector2(2000, 0));
		in_scene(names[who])->set("position", Vector2(-300, 0));
		run(0.2);
		EXPECT_EQ(scene()->get_scene_file_path(), paths[1 - who]);
		EXPECT_EQ(place_of(names[who]), gate) << names[who];
		EXPECT_EQ(place_of(names[1 - who]), Vector2(100.0f * (1 - who), 0)) << names[who];
	}
}

// A spot lies beside a wall, with its door, or where the floor ends.
TEST_F(ChangingScenesTest, NobodyComesInBehindTheWall) {
	Node *hall = put("Hall");
	const auto body = [&](Node2D *p_body, const char *p_name, const Vector2 &p_place, const Ref<Shape2D> &p_shape) {
		p_body->set_name(p_name);
		p_body->set_position(p_place);
		CollisionShape2D *shape = memnew(CollisionShape2D);
		shape->set_shape(p_shape);
		p_body->add_child(shape);
		hall->add_child(p_body);
		return p_body;
	};
	for (const auto &[name, place] : {std::pair{"Hero", Vector2()}, std::pair{"Dog", Vector2(-30, 0)}}) {
		Node *own = machine_for(hero_design);
		body(memnew(CharacterBody2D), name, place, circle(5))->add_child(own);
	}
	body(memnew(StaticBody2D), "Wall", Vector2(980, 0), rectangle(10, 400));
	put("Door", hall, Vector2(1000, 0));
	// Here it is seen from the side, and the floor ends.
	body(memnew(StaticBody2D), "Floor", Vector2(2190, 15), rectangle(400, 20));
	put("Ledge", hall, Vector2(2000, 0));
	file("res://hall.tscn", hall);
	change("res://hall.tscn", {{"arrive_at", "Door"}});
	EXPECT_EQ(place_of("Hero"), Vector2(1000, 0));
	EXPECT_EQ(place_of("Dog"), Vector2(1030, 0));
	change("res://hall.tscn", {{"arrive_at", "Ledge"}});
	EXPECT_EQ(place_of("Hero"), Vector2(2000, 0));
	EXPECT_EQ(place_of("Dog"), Vector2(2030, 0));
}

// Two in one place would push each other out of the room, and whoever is hung at another height would hang in the floor.
TEST_F(ChangingScenesTest, EachCompanionGetsAPlaceOfHisOwn) {
	struct Case {
		const char *name;
		real_t x, height;
		bool is_by_feet, is_off;
	};
	const Case party[] = {{"Hero", 0, 40, true, false}, {"Twin", 30, 40, false, false},
			{"Giant", -30, 80, false, false}, {"Cat", 60, 20, true, false}, {"Mule", 900, 60, false, false},
			{"Ghost", -60, 40, false, true}};
	const auto body = [](Node2D *p_body, const char *p_name, Node *p_parent, const Rect2 &p_room, real_t p_feet) {
		CollisionShape2D *shape = memnew(CollisionShape2D);
		shape->set_shape(rectangle(p_room.size.x, p_room.size.y));
		shape->set_position(Vector2(0, p_feet - p_room.size.y / 2));
		p_body->add_child(shape);
		p_body->set_name(p_name);
		p_body->set_position(Vector2(p_room.get_center().x, p_room.get_end().y - p_feet));
		p_parent->add_child(p_body);
		return p_body;
	};
	const auto feet = [](const Case &p_who) { return p_who.is_by_feet ? 0 : p_who.height / 2; };
	Node *hall = put("Hall");
	for (const Case &who : party) {
		Node *own = machine_for(hero_design);
		Node *one = body(
				memnew(CharacterBody2D), who.name, hall, Rect2(who.x - 10, -who.height, 20, who.height), feet(who));
		one->add_child(own);
		one->set_process_mode(who.is_off ? Node::PROCESS_MODE_DISABLED : Node::PROCESS_MODE_INHERIT);
	}
	const Rect2 room(2980, -200, 170, 200);
	body(memnew(StaticBody2D), "Left", hall, Rect2(room.position.x - 10, -200, 10, 200), 0);
	body(memnew(StaticBody2D), "Right", hall, Rect2(room.get_end().x, -200, 10, 200), 0);
	body(memnew(StaticBody2D), "Floor", hall, Rect2(-1000, 0, 6000, 50), 0);
	put("Door", hall, Vector2(3000, 0));
	file("res://hall.tscn", hall);
	change("res://hall.tscn");
	// He is at home far away, and comes along from here.
	in_scene("Mule")->set("position", place_of("Hero"));
	change("res://hall.tscn", {{"arrive_at", "Door"}});
	std::vector<Rect2> taken;
	for (const Case &who : party) {
		const Vector2 place = place_of(who.name) + Vector2(0, feet(who));
		EXPECT_EQ(place.y, 0) << who.name;
		const Rect2 now = Rect2(place.x - 10, -who.height, 20, who.height).grow(-0.01f);
		EXPECT_TRUE(room.encloses(now)) << who.name << " at " << place.x;
		for (const Rect2 &other : taken) {
			EXPECT_FALSE(other.intersects(now)) << who.name << " at " << place.x;
		}
		taken.push_back(now);
	}
}

// Everybody is there again in each scene that has him: whoever died begins anew, and the others keep what is theirs.
TEST_F(ChangingScenesTest, EachHeroKeepsHisOwn) {
	struct Case {
		const char *path;
		std::vector<const char *> heroes;
	};
	for (const Case &each : {Case{"res://hall.tscn", {"Ann", "Bob"}}, Case{"res://den.tscn", {"Ann"}},
				 Case{"res://shed.tscn", {"Ann", "Robert"}}, Case{"res://hall2.tscn", {"Ann", "Bob"}}}) {
		Node *top = put("Top");
		for (const char *name : each.heroes) {
			put(name, top, Vector2(), hero_design);
		}
		file(each.path, top);
	}
	change(TITLE);
	change("res://hall.tscn");
	give("Ann", "health", 1);
	give("Bob", "health", 2);
	change("res://den.tscn");
	EXPECT_EQ(held("Ann", "health"), Variant(1));
	give("Ann", "health", 3);
	change("res://shed.tscn");
	EXPECT_EQ(held("Ann", "health"), Variant(3));
	EXPECT_EQ(held("Robert", "health"), Variant(2)) << "under another name";
	change("res://hall2.tscn");
	EXPECT_EQ(held("Bob", "health"), Variant(2));
	memdelete(in_scene("Ann"));
	change("res://hall.tscn");
	EXPECT_EQ(held("Ann", "health"), Variant(10));
	EXPECT_EQ(held("Bob", "health"), Variant(2));
}

// He has asked for nothing there, and is known by his new name from then on.
TEST_F(ChangingScenesTest, AHeroWithAnotherNameInAFilmKeepsWhatHeHas) {
	Node *hall = put("Hall"), *film = put("Film"), *den = put("Den");
	put("Bob", hall, Vector2(), hero_design);
	put("Robert", film, Vector2(), hero_design)->set_process_mode(Node::PROCESS_MODE_DISABLED);
	put("Bob", den, Vector2(), hero_design);
	put("Robert", den, Vector2(), hero_design);
	file("res://hall.tscn", hall);
	file("res://film.tscn", film);
	file("res://den.tscn", den);
	change(TITLE);
	change("res://hall.tscn");
	give("Bob", "health", 2);
	change("res://film.tscn");
	change("res://den.tscn");
	EXPECT_EQ(held("Robert", "health"), Variant(2));
	EXPECT_EQ(held("Bob", "health"), Variant(10));
}

// He is switched off, and never begins there.
TEST_F(ChangingScenesWithBagsTest, WhatAPlayerGetsInAShopIsHis) {
	constexpr const char *HALL = "res://hall.tscn", *SHOP = "res://shop.tscn";
	const Ref<Resource> arrow = item("Arrow");
	arrow->set_path("res://arrow.tres");
	hero_design->set_path("res://hero.tres");
	for (const char *path : {HALL, SHOP}) {
		Node *top = put("Top"), *hero = put("Hero", top, Vector2(), hero_design);
		inventory("Bag", hero, {{"starts_with", list({stack(arrow, 1)})}});
		hero->set_process_mode(path == SHOP ? Node::PROCESS_MODE_DISABLED : Node::PROCESS_MODE_INHERIT);
		file(path, top);
	}
	const NodePath hero("../Hero"), machine("../Hero/Machine");
	const auto add_arrows = [&] { act("SCAddItemAction", {{"item", arrow}, {"bag_path", hero}, {"how_many", 2}}); };
	const auto heal = [&] {
		act("SCMachineVariableAction",
				{{"machine_path", hero}, {"direction", 2}, {"their_variable", "health"}, {"amount", 3}});
	};
	const auto look = [&] {
		Node *asks = act("SCGetPropertyAction",
				{{"node_path", NodePath("../Hero/Bag")}, {"property", "held"}, {"store_in", "seen"}},
				{{"seen", Array()}});
		EXPECT_EQ(Array(asks->call("get_value", "seen")).size(), 1);
	};
	const auto save = [&](int p_what) { memdelete(act(SAVING, doing(p_what))); };
	struct Case {
		const char *how;
		std::vector<std::function<void()>> done;
		const char *has;
	};
	const Case cases[] = {
			{"nothing", {}, "7 health, 4 Arrow"},
			{"only looks", {look}, "7 health, 4 Arrow"},
			{"arrows", {add_arrows}, "7 health, 6 Arrow"},
			{"healed, then arrows", {heal, add_arrows}, "10 health, 6 Arrow"},
			{"saved before", {[&] { save(SAVE_THE_SCENE); }, heal, add_arrows}, "10 health, 6 Arrow"},
			{"saved, and loaded the next day",
					{add_arrows, heal, [&] { save(SAVE_THE_SCENE); }, [&] { change(TITLE); }, [&] { change(SHOP); },
							[&] { save(LOAD_THE_SCENE); }, add_arrows},
					"10 health, 8 Arrow"},
			{"switched on",
					{heal, add_arrows,
							[&] {
								in_scene("Hero")->set_process_mode(Node::PROCESS_MODE_INHERIT);
								run(0.05);
								EXPECT_EQ(state_of("Hero"), "Standing");
							}},
					"10 health, 6 Arrow"},
	};
	for (const Case &each : cases) {
		change(TITLE);
		change(HALL);
		give("Hero", "health", 7);
		in_scene("Hero/Bag")->call("add", arrow, 3);
		change(SHOP);
		for (const auto &done : each.done) {
			done();
		}
		change(HALL);
		EXPECT_EQ(vformat("%d health, %s", held("Hero", "health"), held_by(in_scene("Hero/Bag"))), each.has)
				<< each.how;
	}
	EXPECT_TRUE(warnings.empty()) << warnings[0];
}

TEST_F(ChangingScenesWithBagsTest, ABagOutlastsFilmsInWhichNobodyHasOne) {
	constexpr const char *HALL = "res://hall.tscn", *FILM = "res://film.tscn", *FILM_2 = "res://film2.tscn";
	const Ref<Resource> arrow = item("Arrow"), crown = item("Crown", {{"equips_to", "Head"}});
	arrow->set_path("res://arrow.tres");
	crown->set_path("res://crown.tres");
	hero_design->set_path("res://hero.tres");
	for (const char *path : {HALL, FILM, FILM_2}) {
		Node *top = put("Top");
		Node *hero = put(path == FILM ? "Double" : "Hero", top, Vector2(), hero_design);
		if (path == HALL) {
			inventory("Bag", hero, {{"starts_with", list({stack(arrow, 1)})}});
			inventory("Worn", hero, {{"slot_names", Array::make("Head")}});
		}
		file(path, top);
	}
	change(TITLE);
	change(HALL);
	in_scene("Hero/Bag")->call("add", arrow, 3);
	in_scene("Hero/Worn")->call("add", crown);
	const auto expect_all = [&](const char *how) {
		change(HALL);
		EXPECT_EQ(held_by(in_scene("Hero/Bag")), "4 Arrow") << how;
		EXPECT_EQ(held_by(in_scene("Hero/Worn")), "1 Crown") << how;
	};
	change(FILM);
	change(FILM_2);
	restart();
	expect_all("behind two films");
	change(FILM);
	memdelete(act(SAVING, doing(SAVE_THE_SCENE)));
	change(TITLE);
	change(FILM);
	memdelete(act(SAVING, doing(LOAD_THE_SCENE)));
	change(FILM_2);
	expect_all("saved in a film, and loaded the next day");
	// What he has lost doesn't come back.
	memdelete(in_scene("Hero/Bag"));
	change(FILM);
	change(HALL);
	EXPECT_EQ(held_by(in_scene("Hero/Bag")), "1 Arrow");
}

// Scripts may bring players one by one. The first had what belonged to the second, who seemed to be elsewhere.
TEST_F(ChangingScenesWithBagsTest, WhoeverIsLateTakesBackWhatIsHis) {
	const Ref<Resource> arrow = item("Arrow");
	arrow->set_path("res://arrow.tres");
	hero_design->set_path("res://hero.tres");
	const auto bring = [&](const char *p_name, Node *p_scene) {
		Node *hero = put(p_name, nullptr, Vector2(), hero_design);
		inventory("Bag", hero, {{"starts_with", list({stack(arrow, 1)})}});
		p_scene->add_child(hero);
	};
	Node *hall = put("Hall"), *den = put("Den");
	bring("Ann", hall);
	bring("Bob", hall);
	bring("Bob", den);
	file("res://hall.tscn", hall);
	file("res://den.tscn", den);
	const auto has = [&](const char *p_name) {
		Node *bag = in_scene(p_name)->get_node_or_null(NodePath("Bag"));
		return vformat("%d health, %s", held(p_name, "health"), held_by(bag));
	};
	for (const bool is_loaded : {false, true}) {
		SCOPED_TRACE(is_loaded);
		change(TITLE);
		change("res://hall.tscn");
		give("Ann", "health", 1);
		in_scene("Ann/Bag")->call("add", arrow, 4);
		memdelete(in_scene("Bob"));
		change("res://den.tscn");
		EXPECT_EQ(has("Bob"), "1 health, 5 Arrow");
		give("Bob", "health", 2);
		send("Bob", "hide");
		if (is_loaded) {
			act(SAVING, doing(SAVE_THE_SCENE));
			load_the_next_day("res://den.tscn");
		}
		bring("Ann", scene());
		EXPECT_EQ(has("Ann"), "2 health, 5 Arrow");
		EXPECT_EQ(has("Bob"), "10 health, 1 Arrow");
		EXPECT_EQ(state_of("Bob"), "Standing");
		restart();
		bring("Ann", scene());
		EXPECT_EQ(has("Ann"), "1 health, 5 Arrow");
		EXPECT_EQ(has("Bob"), "10 health, 1 Arrow");
	}
}

// He asks for it only as the scene is left, when the other one may have been noted with it.
TEST_F(ChangingScenesTest, WhoeverIsSwitchedOffTakesBackWhatIsHisToo) {
	Node *hall = put("Hall"), *den = put("Den");
	put("Ann", hall, Vector2(), hero_design);
	put("Ben", hall, Vector2(), hero_design);
	put("Ann", den, Vector2(), hero_design);
	file("res://hall.tscn", hall);
	file("res://den.tscn", den);
	change(TITLE);
	change("res://hall.tscn");
	give("Ben", "health", 7);
	memdelete(in_scene("Ann"));
	change("res://den.tscn");
	ASSERT_EQ(held("Ann", "health"), Variant(7)) << "as Ben isn't there";
	Node *ben = put("Ben", nullptr, Vector2(), hero_design);
	ben->set_process_mode(Node::PROCESS_MODE_DISABLED);
	scene()->add_child(ben);
	change("res://hall.tscn");
	EXPECT_EQ(held("Ann", "health"), Variant(10));
	EXPECT_EQ(held("Ben", "health"), Variant(7));
}

TEST_F(ChangingScenesTest, ScriptsStartASceneAgainOrANewGame) {
	const auto by_engine = [&](const char *p_path) { tree->change_scene_to_file(p_path); };
	const auto by_hand = [&](const char *p_path) {
		memdelete(scene());
		Node *next = Ref<PackedScene>(ResourceLoader::get_singleton()->load(p_path))->instantiate();
		root->add_child(next);
		tree->set_current_scene(next);
	};
	const auto behind_curtain = [&](const char *p_path) {
		tree->change_scene_to_file(p_path);
		Node *curtain = put("Curtain");
		root->add_child(curtain);
		curtain->queue_free();
	};
	constexpr const char *DESERT = "res://desert.tscn";
	file(DESERT, put("Desert"));
	int way = 0;
	for (const std::function<void(const char *)> &go :
			std::vector<std::function<void(const char *)>>{by_engine, by_hand, behind_curtain}) {
		SCOPED_TRACE(way++);
		change(TITLE);
		change(VILLAGE);
		memdelete(in_scene("Grey"));
		give("Hero", "health", 7);
		change(CAVE);
		memdelete(in_scene("Bat"));
		change(VILLAGE);
		change(CAVE);
		give("Hero", "health", 2);
		act("SCPauseGameAction", {});
		go(CAVE);
		run(0.1);
		EXPECT_FALSE(tree->is_paused()) << "whoever could end the pause is gone";
		EXPECT_EQ(held("Hero", "health"), Variant(7));
		EXPECT_FALSE(in_scene("Bat"));
		go(VILLAGE);
		run(0.1);
		EXPECT_EQ(held("Hero", "health"), Variant(10));
		EXPECT_TRUE(in_scene("Grey"));

		// Nobody is there until somebody joins, at once.
		give("Hero", "health", 7);
		change(CAVE);
		go(DESERT);
		if (!scene()) {
			run(0.1);
		}
		const Ref<Resource> guest = hero_design->duplicate();
		put("Guest", scene(), Vector2(), guest);
		run(0.1);
		change(VILLAGE);
		EXPECT_EQ(held("Hero", "health"), Variant(10));
	}
}
