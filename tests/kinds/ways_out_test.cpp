// Where a game goes on that was saved on the way somewhere else: to the title, to a map, or through a night.
#include "saves_stage.h"

#include <godot_cpp/classes/animation.hpp>
#include <godot_cpp/classes/animation_library.hpp>
#include <godot_cpp/classes/animation_player.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/window.hpp>

#include <map>

using namespace stage;

namespace {

class WaysOutTest : public SavingScenesTest {
protected:
	static constexpr const char *LEVEL = "res://level.tscn";
	const Ref<Resource> saves = make(SAVING, {{"what", SAVE_THE_SCENE}}),
						pays = make(
								"SCSetVariableAction", {{"variable_name", "gold"}, {"operation", 1}, {"value", 10}});
	const NodePath menu_path = NodePath("../../Pause");
	const Array pauses = Array::make(make("SCSetVisibleAction", {{"node_path", menu_path}}),
			make("SCPauseGameAction", {{"keep_running_path", menu_path}}));

	static Ref<Resource> tells_all(const char *p_event) {
		return make("SCSendEventAction", {{"event_name", p_event}, {"reach", 2}});
	}
	static Ref<Resource> shows_hero(bool p_on) {
		return make("SCSetVisibleAction", {{"node_path", NodePath("../../Hero")}, {"what", p_on ? 0 : 1}});
	}
	static Array on_finished(const char *p_next) { return Array::make(transition("FINISHED", p_next)); }
	/// Has the player send the event.
	static Ref<Resource> on_key(const char *p_event) {
		return make("SCEventOnInputAction", {{"input_action", "Key: Q"}, {"event_name", p_event}});
	}
	void enter(Node *p_level, bool p_has_hero = true) {
		if (p_has_hero) {
			put("Hero", p_level, Vector2(), hero_design);
		}
		std::erase_if(files, [](const Ref<PackedScene> &each) { return each->get_path() == LEVEL; });
		file(LEVEL, p_level);
		change(LEVEL);
	}
	void continue_from(const char *p_scene) {
		begin_at(p_scene);
		put("Continue", scene(), Vector2(),
				design(Array::make(state("Ready", Array(), Array::make(transition("press", "Loading"))),
						state("Loading", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}}))))));
		send("Continue", "press");
		run(0.2);
	}
	bool is_seen(const char *p_path) const { return in_scene(p_path)->get("visible"); }
};

} // namespace

// Whoever has led to the title is back where the player had led him. A map is the way on, also when no machine of the scene takes it.
TEST_F(WaysOutTest, OnlyTheTitleIsLeftBehind) {
	const char *const MAP = "res://map.tscn";
	Node *map = put("Map");
	put("Play", map, Vector2(),
			design(Array::make(state("Ready", Array(), Array::make(transition("press", "Playing"))),
					state("Playing", Array::make(make(CHANGE, {{"scene_path", LEVEL}}))))));
	file(MAP, map);
	for (const bool is_outside : {false, true}) {
		for (const char *to : {TITLE, MAP}) {
			const std::string how = std::string(to) + (is_outside ? ", led from outside" : "");
			const Ref<Resource> leaves = make(CHANGE, {{"scene_path", to}});
			Node *top = put("Level");
			put("Goal", top, Vector2(),
					design(Array::make(state("Ahead", Array(), Array::make(transition("reach", "Reached"))),
							state("Reached", Array::make(is_outside ? tells_all("won") : saves),
									on_finished("Leaving")),
							state("Leaving", is_outside ? Array() : Array::make(leaves)))));
			Node *rules = put("Rules", nullptr, Vector2(),
					design(Array::make(state("Playing", Array(), Array::make(transition("won", "Saving"))),
							state("Saving", Array::make(saves), on_finished("Leading On")),
							state("Leading On", Array::make(leaves), on_finished("Away")), state("Away", Array()))));
			tree->get_root()->add_child(rules);
			enter(top);
			send("Goal", "reach");
			run(0.2);
			ASSERT_EQ(running(), to == TITLE ? "Title" : "Map") << how;
			for (const char *day : {"tomorrow", "the day after"}) {
				continue_from(TITLE);
				ASSERT_EQ(running(), to == TITLE ? "Level" : "Map") << how << ", " << day;
				EXPECT_EQ(rules->get_child(0)->get("current_state").stringify(),
						is_outside && to == MAP ? "Away" : "Playing")
						<< how << ", " << day;
			}
			memdelete(rules);
			change(TITLE);
		}
	}
}

TEST_F(WaysOutTest, ANightGoesOnBehindItsSave) {
	Node *top = put("Level");
	put("Bed", top, Vector2(),
			design(Array::make(state("Made", Array(), Array::make(transition("sleep", "Sleeping"))),
					state("Sleeping", Array::make(shows_hero(false), make("SCPauseGameAction")),
							on_finished("Dreaming")),
					state("Dreaming", Array::make(saves, make("SCWaitAction", {{"seconds", 0.5}})),
							on_finished("Waking")),
					state("Waking", Array::make(shows_hero(true), make("SCPauseGameAction", {{"what", 1}})),
							on_finished("Made")))));
	enter(top);
	send("Bed", "sleep");
	continue_from(TITLE);
	EXPECT_EQ(state_of("Bed"), "Dreaming");
	EXPECT_TRUE(tree->is_paused());
	EXPECT_FALSE(is_seen("Hero"));
	run(0.5);
	EXPECT_EQ(state_of("Bed"), "Made");
	EXPECT_FALSE(tree->is_paused());
	EXPECT_TRUE(is_seen("Hero"));
}

// Or nobody could ever win it again. What had been opened before stays open.
TEST_F(WaysOutTest, OnlyWhatVanishesOnTheWayOutIsThereAgain) {
	const NodePath thing_path("../../Thing");
	const auto shows = [&](bool p_on) {
		return Array::make(make("SCSetVisibleAction", {{"node_path", thing_path}, {"what", p_on ? 0 : 1}}),
				make("SCSetCollisionAction", {{"node_path", thing_path}, {"change", p_on ? 1 : 0}}));
	};
	const struct {
		const char *about, *machine;
		Array before, on_way_out;
		bool is_there;
	} cases[] = {
			{"a trophy", "Thing", Array(), shows(false), true},
			{"a trophy that was shown", "Thing", shows(true), shows(false), true},
			{"a trophy that hides until somebody shows it", "Thing", shows(false), shows(false), true},
			{"an open gate", "Lever", shows(false), Array(), false},
			{"an open gate, once more", "Lever", shows(false), shows(false), false},
	};
	for (const auto &[about, machine, before, on_way_out, is_there] : cases) {
		SCOPED_TRACE(about);
		Node *top = put("Level");
		Array last = on_way_out.duplicate();
		last.append_array(Array::make(saves, make(CHANGE, {{"scene_path", TITLE}})));
		const Ref<Resource> leads_out = design(Array::make(
									state("New", Array(), Array::make(transition("use", "Ready"))),
									state("Ready", before, Array::make(transition("win", "Won"))), state("Won", last))),
							boss = design(
									Array::make(state("Fighting", Array(), Array::make(transition("DIED", "Dead"))),
											state("Dead", shows(true))));
		Node *shape = memnew(CollisionShape2D);
		shape->set_name("Shape");
		for (const char *name : {"Thing", "Lever"}) {
			put(name, top, Vector2(), String(name) == machine ? leads_out : Ref<Resource>());
		}
		top->get_node<Node>("Thing")->add_child(shape);
		put("Boss", top, Vector2(), boss);
		enter(top);
		send(machine, "use");
		if (is_there) {
			send("Boss", "DIED");
		}
		send(machine, "win");
		run(0.2);
		continue_from(TITLE);
		ASSERT_EQ(running(), "Level");
		EXPECT_EQ(state_of(machine), "Ready");
		EXPECT_EQ(is_seen("Thing"), is_there);
		EXPECT_EQ(in_scene("Thing/Shape")->get("disabled"), Variant(!is_there));
		change(TITLE);
	}
}

TEST_F(WaysOutTest, AGoalMayFreeItselfBeforeItLeadsOn) {
	const char *const NEXT = "res://next.tscn";
	file(NEXT, put("Next"));
	for (const bool leads_on : {true, false}) {
		SCOPED_TRACE(leads_on ? "a goal" : "a coin");
		Array does = Array::make(make("SCQueueFreeAction"), saves);
		if (leads_on) {
			does.push_back(make(CHANGE, {{"scene_path", NEXT}}));
		}
		Node *top = put("Level");
		put("Star", top, Vector2(),
				design(Array::make(
						state("Ready", Array(), Array::make(transition("touch", "Taken"))), state("Taken", does))));
		enter(top);
		send("Star", "touch");
		run(0.2);
		continue_from(TITLE);
		EXPECT_EQ(running(), leads_on ? "Next" : "Level");
		EXPECT_EQ(in_scene("Star"), nullptr);
		change(TITLE);
	}
}

// It saves, and tells whoever has asked for that.
TEST_F(WaysOutTest, AnAutoloadGoesOnBehindItsSaveToo) {
	Node *top = put("Level");
	put("Bed", top, Vector2(),
			design(Array::make(state("Made", Array(), Array::make(transition("sleep", "Sleeping"))),
					state("Sleeping", Array::make(shows_hero(false), tells_all("save")),
							Array::make(transition("saved", "Waking"))),
					state("Waking", Array::make(shows_hero(true)), on_finished("Made")))));
	Node *keeper = put("Keeper", nullptr, Vector2(),
			design(Array::make(state("Idle", Array(), Array::make(transition("save", "Saving"))),
					state("Saving", Array::make(saves), on_finished("Telling")),
					state("Telling", Array::make(tells_all("saved")), on_finished("Idle")))));
	tree->get_root()->add_child(keeper);
	enter(top);
	send("Bed", "sleep");
	EXPECT_EQ(state_of("Bed"), "Made");
	continue_from(TITLE);
	EXPECT_EQ(state_of("Bed"), "Made");
	EXPECT_TRUE(is_seen("Hero"));
	memdelete(keeper);
}

// Small games: what can be done in their scenes, and what the player does. Where he names a scene, he is to be there. At each "|",
// the program ends and begins anew. Levels have a hero, who is to be seen and to run.
struct Game {
	const char *about;
	std::map<std::string, std::map<std::string, std::string>> scenes;
	std::string deeds;
};

class SmallGamesTest : public WaysOutTest {
	static std::vector<std::string> split(const std::string &p_text, const char *p_at) {
		std::vector<std::string> parts;
		for (const String &part : String(p_text.c_str()).split(p_at)) {
			parts.push_back(part.utf8().get_data());
		}
		return parts;
	}
	static std::string path_of(const std::string &p_scene) { return "res://small/" + p_scene + ".tscn"; }

	static Ref<Resource> does(const std::string &p_step) {
		const std::vector<std::string> words = split(p_step, " ");
		const NodePath hero("../../Hero");
		const std::map<std::string, std::pair<const char *, Settings>> kinds = {
				{"go", {CHANGE, {{"scene_path", path_of(words.back()).c_str()}}}},
				{"save", {SAVING, {{"what", SAVE_THE_SCENE}}}},
				{"load", {SAVING, {{"what", LOAD_THE_SCENE}, {"failed_event", "FINISHED"}}}},
				{"quit", {"SCQuitGameAction", {{"after_seconds", 1e7}}}},
				{"hide", {"SCSetVisibleAction", {{"node_path", hero}, {"what", 1}}}},
				{"disable", {"SCEnableNodeAction", {{"node_path", hero}}}},
				{"turn", {"SCSetVisibleAction", {{"what", 2}}}},
				{"resume", {"SCPauseGameAction", {{"what", 1}}}},
		};
		const auto &[kind, settings] = kinds.at(words.front());
		return make(kind, settings);
	}
	/// What is called Begins does it as the scene begins, all else once it is pressed.
	static void add(Node *p_scene, const std::string &p_name, const std::string &p_steps) {
		Array states;
		if (p_name != "Begins") {
			states.push_back(state("Ready", Array(), Array::make(transition("press", "1"))));
		}
		const std::vector<std::string> steps = split(p_steps, ", ");
		for (size_t i = 1; i <= steps.size(); i++) {
			states.push_back(state(std::to_string(i).c_str(), Array::make(does(steps[i - 1])),
					i < steps.size() ? on_finished(std::to_string(i + 1).c_str()) : Array()));
		}
		const String path(p_name.c_str());
		Node *above = path.contains("/") ? p_scene->get_node<Node>(path.get_base_dir()) : p_scene;
		put(path.get_file().utf8().get_data(), above, Vector2(), design(states));
	}

protected:
	// Before he does anything in the game.
	void walk() {
		if (Node2D *hero = Object::cast_to<Node2D>(in_scene("Hero"))) {
			hero->translate(Vector2(20, 0));
		}
	}

	void play(const Game &p_game) {
		files.clear();
		for (const auto &[name, things] : p_game.scenes) {
			Node *top = put(name.c_str());
			if (name.starts_with("Level")) {
				put("Hero", top, Vector2(), hero_design);
			}
			for (const auto &[thing, steps] : things) {
				add(top, thing, steps);
			}
			file(path_of(name).c_str(), top);
		}
		DirAccess::remove_absolute("user://tallowmere/save.scene.json");
		begin_at(path_of("Title").c_str());
		run(0.2);
		for (const std::string &deed : split(p_game.deeds, " ")) {
			if (deed == "|") {
				begin_at(path_of("Title").c_str());
				run(0.2);
			} else if (deed.starts_with(">")) {
				// From a menu that belongs to no scene.
				Node *menu = put("Menu", nullptr, Vector2(),
						design(Array::make(state("Leaving", Array::make(does("go " + deed.substr(1)))))));
				tree->get_root()->add_child(menu);
				run(0.4);
				memdelete(menu);
			} else if (!p_game.scenes.contains(deed)) {
				ASSERT_TRUE(in_scene(deed.c_str())) << p_game.about << ": no " << deed;
				walk();
				send(deed.c_str(), "press");
				run(0.4);
			} else {
				ASSERT_EQ(running(), String(deed.c_str())) << p_game.about << ": " << p_game.deeds;
				Node *hero = in_scene("Hero");
				EXPECT_TRUE(!hero || (hero->get("visible") && hero->can_process())) << p_game.about;
			}
		}
	}
};

TEST_F(SmallGamesTest, ContinueGivesThePlayerAGame) {
	const std::map<std::string, std::string> title = {{"New", "go Level1"}, {"Continue", "load"}},
											 map = {{"Play", "go Level1"}, {"Next", "go Level2"},
													 {"Leave", "go Title"}};
	const Game games[] = {
			{"credits, and a page behind them",
					{{"Title", title}, {"Level1", {{"End", "save, go Credits"}}}, {"Credits", {{"On", "go Thanks"}}},
							{"Thanks", {{"On", "go Title"}, {"Quit", "quit"}}}},
					"New End On Thanks On Title Continue Level1 End On Quit | Continue Level1"},
			{"results lead to the next level, or to the title",
					{{"Title", title}, {"Level1", {{"Win", "save, go Results"}}},
							{"Results", {{"Next", "go Level2"}, {"Leave", "go Title"}}},
							{"Level2", {{"Leave", "go Title"}}}},
					"New Win Leave Title Continue Results Next Level2 Leave Continue Results | Continue Results"},
			{"try again behind a map",
					{{"Title", title}, {"Map", map}, {"Level1", {{"Win", "save, go Map"}}},
							{"Level2", {{"Again", "load"}}}},
					"New Win Map Next Level2 Again Map Leave Continue Map"},
			{"a title with one button",
					{{"Title", {{"Start", "go Level1"}}}, {"Level1", {{"Quit", "save, go Title"}, {"Again", "load"}}}},
					"Start Quit Title Start Again Level1 Quit | Start Again Level1"},
			{"the same, and a map behind it",
					{{"Title", {{"Start", "go Map"}}}, {"Map", map}, {"Level1", {{"Win", "save, go Map"}}},
							{"Level2", {{"Again", "load"}, {"Quit", "save, go Title"}}}},
					"Start Play Win Map Next Again Map Next Quit Start Next Again Level2"},
			{"a level that looks whether it was saved",
					{{"Title", title}, {"Map", map}, {"Level1", {{"Begins", "load"}, {"Win", "save, go Map"}}},
							{"Level2", {}}},
					"New Win Map Play Level1 Win Map Next Level2"},
			{"a map where games are loaded",
					{{"Title", title}, {"Map", {{"Load", "load"}, {"Next", "go Level2"}, {"Leave", "go Title"}}},
							{"Level1", {{"Win", "hide, save, go Map"}}}, {"Level2", {}}},
					"New Win Leave Continue Map Load Level1"},
			{"a bed", {{"Title", title}, {"Level1", {{"Bed", "disable, save, go Title"}}}},
					"New Bed Title Continue Level1"},
			{"a loading screen",
					{{"Title", {{"Continue", "go Loading"}}}, {"Loading", {{"Begins", "load, go Level1"}}},
							{"Level1", {{"Down", "go Level2"}}}, {"Level2", {{"Quit", "save, go Title"}}}},
					"Continue Level1 Down Quit Title Continue Level2 Quit | Continue Level2"},
			{"a map that looks whether there is a game",
					{{"Title", {{"Play", "go Map"}}},
							{"Map", {{"Begins", "load"}, {"Play", "go Level1"}, {"Next", "go Level2"}}},
							{"Level1", {{"Win", "save, go Map"}}}, {"Level2", {}}},
					"Play Map Play Win Map Next Level2 | Play Map"},
			{"it continues before it shows its menu",
					{{"Title", {{"Begins", "load, go Menu"}}}, {"Menu", title},
							{"Level1", {{"Quit", "save, go Menu"}}}},
					"Menu New Quit Menu Continue Level1 Quit Menu | Menu Continue Level1"},
			{"nothing leads on from there", {{"Title", title}, {"Level1", {{"Win", "save, go End"}}}, {"End", {}}},
					"New Win End | Continue End | Continue Level1"},
			{"a map that is only looked at",
					{{"Title", title}, {"Map", map}, {"Level1", {{"Win", "save, go Map"}}}, {"Level2", {}}},
					"New Win | Continue Map | Continue Map Leave Continue Map Leave Continue Map Leave Continue Map "
					"Leave Continue Map"},
			{"a village behind a title with one button",
					{{"Title", {{"Start", "go Level1"}}}, {"Level1", {{"Door", "go Level2"}}},
							{"Level2", {{"Win", "save, go Level1"}, {"Again", "load"}}}},
					"Start Door Win Level1 Door Again Level1"},
			{"a village that looks whether the game was saved",
					{{"Title", {{"Start", "go Level1"}}},
							{"Level1", {{"Begins", "load"}, {"Door", "go Level2"}, {"Hero/Dies", "load"}}},
							{"Level2", {{"Win", "save, go Level1"}}}},
					"Start Door Win Level1 Hero/Dies Level1"},
			{"a page that ends the pause",
					{{"Title", title}, {"Level1", {{"Leave", "save, go Bye"}}},
							{"Bye", {{"Begins", "resume, go Title"}}}},
					"New Leave Title Continue Level1"},
			{"a map that saves and loads",
					{{"Title", title}, {"Map", {{"Save", "save"}, {"Load", "load"}, {"Play", "go Level1"}}},
							{"Level1", {{"Win", "save, go Map"}}}},
					"New Win Map Load Map"},
			{"a bag",
					{{"Title", title}, {"Level1", {{"Open", "save, go Bag"}}},
							{"Bag", {{"Sort", "turn"}, {"Back", "load"}, {"Leave", "go Title"}}}},
					"New Open Sort Back Level1 Open Back Level1"},
			{"a new game by mistake, in a level that looks whether it was saved",
					{{"Title", title},
							{"Level1", {{"Begins", "load"}, {"Win", "save, go Level2"}, {"Leave", "go Title"}}},
							{"Level2", {{"Leave", "go Title"}}}},
					"New Win Leave New Level1 Leave Continue Level2"},
			{"a story page that somebody else leads on from",
					{{"Title", title}, {"Level1", {{"Win", "save, go Page"}}}, {"Page", {{"On", "go Level2"}}},
							{"Level2", {}}},
					"New Win Page >Title Continue Page On Level2"},
			{"results behind which nothing comes",
					{{"Title", title}, {"Level1", {{"Win", "save, go Results"}}},
							{"Results", {{"Look", "go More"}, {"Leave", "go Title"}}},
							{"More", {{"Back", "go Results"}}}},
					"New Win Leave Continue Results Leave Continue Results Look Back Leave Continue Results Leave "
					"Continue Results Leave Continue Level1"},
	};
	for (const Game &game : games) {
		play(game);
	}
}

// Most scenes begin anew for their next level, but one whose title lies over the game does so for the day. One machine does it all.
TEST_F(WaysOutTest, AfterASaveTheSceneBeginsAnewForMoreOrForItsTitle) {
	const NodePath panel_path("../../Panel");
	const Ref<Resource> hides = make("SCSetVisibleAction", {{"node_path", panel_path}, {"what", 1}}),
						shows = make("SCSetVisibleAction", {{"node_path", panel_path}});
	const Array again = Array::make(saves, make(CHANGE, {{"go_to", 1}, {"put_globals_back", false}})),
				loading = Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})),
				listens = Array::make(
						make("SCEventOnInputAction", {{"input_action", "Key: C"}, {"event_name", "continue"}}));
	const Ref<Resource> continues = transition("continue", "Loading");
	const auto title = [&](const char *p_hides, const Settings &p_settings, const Array &p_listens = Array()) {
		return Array::make(state("Title", p_listens, Array::make(transition("new", "Playing"), continues)),
				state("Playing", Array::make(make(p_hides, p_settings), on_key("pause")),
						Array::make(transition("pause", "Paused"))),
				state("Paused", pauses, Array::make(transition("leave", "Leaving"))), state("Leaving", again),
				state("Loading", loading));
	};
	const auto gate = [&](const Array &p_won) {
		return Array::make(state("Playing", listens, Array::make(transition("open", "Opened"), continues)),
				state("Opened", Array::make(hides), Array::make(transition("win", "Won"), continues)),
				state("Won", p_won), state("Loading", loading));
	};
	const std::vector<const char *> plays_and_continues{"new", "pause", "leave", "continue"};
	const struct {
		const char *about;
		Array states;
		std::vector<const char *> events;
		const char *panel = "Control", *then = "Playing";
	} cases[] = {
			{"a title", title("SCSetVisibleAction", {{"node_path", panel_path}, {"what", 1}}), plays_and_continues},
			{"it is switched off", title("SCEnableNodeAction", {{"node_path", panel_path}}), plays_and_continues},
			{"it goes up",
					title("SCTweenPropertyAction",
							{{"node_path", panel_path}, {"property", "position"}, {"to", Vector2(0, -900)}}),
					plays_and_continues},
			{"a clip takes it away",
					title("SCPlayAnimationAction",
							{{"player_path", NodePath("../../Clips")}, {"animation_name", "leave"}}),
					plays_and_continues},
			{"a page of slots",
					Array::make(state("Title", Array(),
										Array::make(transition("new", "Playing"), transition("slots", "Slots"))),
							state("Slots", Array(), Array::make(continues)),
							state("Playing", Array::make(hides, on_key("pause")),
									Array::make(transition("pause", "Paused"))),
							state("Paused", pauses, Array::make(transition("leave", "Leaving"))),
							state("Leaving", again), state("Loading", loading)),
					{"new", "pause", "leave", "slots", "continue"}},
			{"a picture, and keys", title("SCQueueFreeAction", {{"node_path", panel_path}}, listens),
					plays_and_continues, "Sprite2D"},
			{"a gate, and a key that loads at any time", gate(again), {"open", "win", "continue"}, "Sprite2D"},
			{"there can't be more when all is put back", gate(Array::make(saves, make(CHANGE, {{"go_to", 1}}))),
					{"open", "win", "continue"}, "Sprite2D", "Opened"},
			{"a pause menu",
					Array::make(state("Playing", Array::make(hides),
										Array::make(transition("win", "Won"), transition("pause", "Paused"))),
							state("Paused", Array::make(shows), Array::make(transition("load", "Loading"))),
							state("Won", again), state("Loading", loading)),
					{"win", "pause", "load"}},
	};
	Ref<Animation> clip;
	clip.instantiate();
	clip->track_set_path(clip->add_track(Animation::TYPE_VALUE), NodePath("Panel:visible"));
	clip->track_insert_key(0, 0, false);
	for (const auto &[about, states, events, panel_class, then] : cases) {
		SCOPED_TRACE(about);
		Node *top = put("Level");
		Node *panel = Object::cast_to<Node>(ClassDB::instantiate(panel_class));
		panel->set_name("Panel");
		top->add_child(panel);
		AnimationPlayer *clips = memnew(AnimationPlayer);
		clips->set_name("Clips");
		top->add_child(clips);
		Ref<AnimationLibrary> library;
		library.instantiate();
		library->add_animation("leave", clip);
		clips->add_animation_library("", library);
		Control *pause = memnew(Control);
		pause->set_name("Pause");
		pause->set_visible(false);
		top->add_child(pause);
		put("Menu", top, Vector2(), design(states));
		std::erase_if(files, [](const Ref<PackedScene> &each) { return each->get_path() == LEVEL; });
		file(LEVEL, top);
		begin_at(LEVEL);
		for (const char *event : events) {
			send("Menu", event);
			run(0.2);
		}
		EXPECT_EQ(state_of("Menu"), then);
	}
}

// The first level may be the next one, too, or have the title over it, here as a question. Whoever has quit by a key or in a menu is back in
// the level, also when he walks behind the title. From a won one, nothing may lead on.
TEST_F(WaysOutTest, TheFirstLevelMayHaveTheTitleOverIt) {
	const char *const SECOND = "res://second.tscn";
	const struct {
		const char *about;
		std::vector<const char *> events;
		bool is_title = false, leads_on = false;
	} cases[] = {
			{"he quits by a key", {"leave"}, true},
			{"he quits in a menu", {"pause", "leave"}, true},
			{"he has won", {"win"}},
			{"a panel says so", {"win", "leave"}},
			{"it is the second level", {"leave"}, false, true},
	};
	const Ref<Resource> asks = make("SCShowChoicesAction",
			{{"box_path", NodePath("../../Answers")}, {"choices", Array::make("New", "Continue")},
					{"events", Array::make("new", "continue")}});
	const Ref<Resource> goes_on = make(CHANGE, {{"scene_path", SECOND}}),
						begins_anew = make(CHANGE, {{"go_to", 1}, {"put_globals_back", false}});
	for (const auto &[about, events, is_title, leads_on] : cases) {
		SCOPED_TRACE(about);
		const Ref<Resource> leaves = transition("leave", "Leaving");
		const Array saves_and_goes = Array::make(saves, leads_on ? goes_on : begins_anew);
		const Ref<Resource> menu = design(
				Array::make(state("Title", Array::make(asks),
									Array::make(transition("new", "Playing"), transition("continue", "Loading"))),
						state("Playing", Array::make(on_key("pause"), on_key("leave")),
								Array::make(transition("pause", "Paused"), leaves, transition("win", "Won"))),
						state("Paused", pauses, Array::make(leaves)), state("Leaving", saves_and_goes),
						state("Won", events.size() > 1 ? pauses : saves_and_goes, Array::make(leaves)),
						state("Loading", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})))));
		files.clear();
		for (const char *path : {LEVEL, SECOND}) {
			Node *top = put(path == LEVEL ? "First" : "Second");
			put("Hero", top)->add_to_group("player", true);
			put("Menu", top, Vector2(), menu);
			for (const char *name : {"Answers", "Pause"}) {
				VBoxContainer *box = memnew(VBoxContainer);
				box->set_name(name);
				box->set_visible(String(name) == "Answers");
				top->add_child(box);
			}
			file(path, top);
		}
		begin_at(LEVEL);
		send("Menu", "new");
		for (const char *event : events) {
			run(0.2);
			send("Menu", event);
		}
		run(0.2);
		Object::cast_to<Node2D>(in_scene("Hero"))->translate(Vector2(100, 0));
		send("Menu", "continue");
		run(0.2);
		EXPECT_EQ(running(), leads_on ? "Second" : "First");
		EXPECT_EQ(state_of("Menu"), is_title ? "Playing" : "Title");
	}
}

// In the village, the same machine has the title. From the cave it leads back there once its boss is beaten, behind a panel that pauses.
TEST_F(WaysOutTest, OneMachineMayPauseAndLeadOn) {
	const char *const CAVE = "res://deep_cave.tscn";
	const Ref<Resource> all =
			design(Array::make(state("Playing", Array::make(on_key("pause")),
									   Array::make(transition("pause", "Paused"), transition("win", "Won"),
											   transition("enter", "Entering"), transition("continue", "Loading"))),
					state("Paused", pauses, Array::make(transition("leave", "Leaving"))),
					state("Won", pauses, Array::make(transition("leave", "Leaving"))),
					state("Leaving", Array::make(saves, make(CHANGE, {{"scene_path", LEVEL}}))),
					state("Entering", Array::make(make(CHANGE, {{"scene_path", CAVE}}))),
					state("Loading", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})))));
	for (const char *path : {LEVEL, CAVE}) {
		Node *top = put(path == LEVEL ? "Village" : "Cave");
		put("Hero", top)->add_to_group("player", true);
		put("Game", top, Vector2(), all);
		Control *panel = memnew(Control);
		panel->set_name("Pause");
		panel->set_visible(false);
		top->add_child(panel);
		file(path, top);
	}
	for (const char *how : {"win", "pause"}) {
		SCOPED_TRACE(how);
		begin_at(LEVEL);
		for (const char *event : {"enter", how, "leave"}) {
			send("Game", event);
			run(0.2);
		}
		for (int day = 1; day <= 4; day++) {
			SCOPED_TRACE(day);
			begin_at(LEVEL);
			send("Game", "continue");
			run(0.2);
			EXPECT_EQ(running(), how == std::string("win") ? "Village" : "Cave");
			EXPECT_EQ(state_of("Game"), "Playing");
		}
	}
}

TEST_F(WaysOutTest, TheTitleMayHaveTheHeroInItAndAPauseMenu) {
	const auto add = [](Node *p_above, const char *p_name, const Array &p_does) {
		Node *button = memnew(Button), *own = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		button->set_name(p_name);
		own->set_name("Machine");
		own->set("template",
				design(Array::make(state("Ready", Array(), Array::make(transition("pressed", "Pressed"))),
						state("Pressed", p_does))));
		button->add_child(own);
		p_above->add_child(button);
	};
	for (const char *path : {LEVEL, TITLE}) {
		const bool is_title = String(path) == TITLE;
		Node *top = put(is_title ? "Title" : "Level");
		put("Hero", top, Vector2(), hero_design);
		add(top, "Menu", pauses);
		Control *menu = memnew(Control);
		menu->set_name("Pause");
		menu->set_visible(false);
		top->add_child(menu);
		add(menu, "Quit", Array::make(saves, make(CHANGE, {{"scene_path", TITLE}})));
		if (is_title) {
			add(top, "New", Array::make(make(CHANGE, {{"scene_path", LEVEL}})));
			add(top, "Continue", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})));
		}
		std::erase_if(files, [&](const Ref<PackedScene> &each) { return each->get_path() == path; });
		file(path, top);
	}
	begin_at(TITLE);
	for (const char *button : {"New", "Menu", "Pause/Quit", "Continue"}) {
		send(button, "pressed");
		run(0.3);
	}
	EXPECT_EQ(running(), "Level");
}

// Behind its options, it is shown again. "Continue" may open a page of slots. The pause menu loads games with the same design.
TEST_F(WaysOutTest, ATitleOverTheGameMayHaveAMachineForEachOfItsButtons) {
	const auto shows = [](const char *p_panel, bool p_on = true) {
		return make(
				"SCSetVisibleAction", {{"node_path", NodePath(String("../../../") + p_panel)}, {"what", p_on ? 0 : 1}});
	};
	const auto once_pressed = [&](const Array &p_does, bool p_shows_again = false) {
		Array states = Array::make(state("Ready", Array(), Array::make(transition("pressed", "1"))),
				state("1", p_does, p_shows_again ? Array::make(transition("pressed", "2")) : Array()));
		if (p_shows_again) {
			states.push_back(state("2", Array::make(shows("Panel")), on_finished("Ready")));
		}
		return design(states);
	};
	const Ref<Resource> loading = once_pressed(Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}}))),
						leaving = once_pressed(
								Array::make(saves, make(CHANGE, {{"go_to", 1}, {"put_globals_back", false}})));
	for (const bool has_slots : {false, true}) {
		SCOPED_TRACE(has_slots ? "a page of slots" : "one game");
		Node *top = put("Level");
		put("Load", top, Vector2(), loading);
		put("Menu", top, Vector2(), once_pressed(pauses));
		for (const char *name : {"Panel", "Slots", "Pause"}) {
			Control *panel = memnew(Control);
			panel->set_name(name);
			panel->set_visible(String(name) == "Panel");
			top->add_child(panel);
		}
		Node *panel = top->get_node<Node>("Panel");
		put("New", panel, Vector2(), once_pressed(Array::make(shows("Panel", false))));
		put("Options", panel, Vector2(), once_pressed(Array::make(shows("Panel", false)), true));
		put("Continue", panel, Vector2(), has_slots ? once_pressed(Array::make(shows("Slots"))) : loading);
		put("One", top->get_node<Node>("Slots"), Vector2(), loading);
		put("Leave", top->get_node<Node>("Pause"), Vector2(), leaving);
		std::erase_if(files, [](const Ref<PackedScene> &each) { return each->get_path() == LEVEL; });
		file(LEVEL, top);
		begin_at(LEVEL);
		for (const char *button :
				{"Panel/New", "Menu", "Pause/Leave", "Panel/Continue", has_slots ? "Slots/One" : nullptr}) {
			if (button) {
				send(button, "pressed");
				run(0.2);
			}
		}
		EXPECT_FALSE(is_seen("Panel"));
	}
}

// The story has gone on since: told anew, it would pay once more.
TEST_F(WaysOutTest, AChoiceBehindASaveLeadsOn) {
	const auto asks = [](const char *event) {
		return Array::make(make("SCShowChoicesAction",
				{{"box_path", NodePath("../../Answers")}, {"choices", Array::make("On")},
						{"events", Array::make(event)}}));
	};
	Node *top = put("Level");
	put("Story", top, Vector2(),
			design(Array::make(state("Begun", Array::make(pays, saves), on_finished("Asking")),
						   state("Asking", asks("on"), Array::make(transition("on", "Asking Again"))),
						   state("Asking Again", asks("stop"), Array::make(transition("stop", "Leaving"))),
						   state("Leaving", Array::make(make(CHANGE, {{"scene_path", TITLE}})))),
					Array::make(variable("gold", 0))));
	VBoxContainer *answers = memnew(VBoxContainer);
	answers->set_name("Answers");
	top->add_child(answers);
	enter(top, false);
	for (const char *day : {"today", "tomorrow", "the day after"}) {
		ASSERT_EQ(running(), "Level") << day;
		EXPECT_EQ(state_of("Story"), "Asking") << day;
		EXPECT_EQ(held("Story", "gold"), Variant(10)) << day;
		for (int i = 0; i < 2; i++) {
			in_scene("Answers")->get_child(0)->emit_signal("pressed");
			run(0.1);
		}
		ASSERT_EQ(running(), "Title") << day;
		continue_from(TITLE);
	}
}

TEST_F(WaysOutTest, AMenuIsShutWhateverShowsIt) {
	const auto shows_panel = [](bool p_on) {
		return make("SCSetPropertyAction",
				{{"node_path", NodePath("../../Panel")}, {"property", "visible"}, {"value", p_on}});
	};
	Node *top = put("Level");
	Control *panel = memnew(Control);
	panel->set_name("Panel");
	panel->hide();
	top->add_child(panel);
	put("Save", panel, Vector2(),
			design(Array::make(state("Ready", Array(), Array::make(transition("press", "Saving"))),
					state("Saving", Array::make(saves), on_finished("Ready")))));
	put("Menu", top, Vector2(),
			design(Array::make(state("Shut", Array(), Array::make(transition("open", "Open"))),
					state("Open",
							Array::make(shows_panel(true),
									make("SCPauseGameAction", {{"keep_running_path", NodePath("../../Panel")}})),
							Array::make(transition("shut", "Closing"))),
					state("Closing", Array::make(shows_panel(false), make("SCPauseGameAction", {{"what", 1}})),
							on_finished("Shut")))));
	enter(top);
	send("Menu", "open");
	ASSERT_TRUE(is_seen("Panel"));
	send("Panel/Save", "press");
	send("Menu", "shut");
	continue_from(TITLE);
	EXPECT_EQ(state_of("Menu"), "Shut");
	EXPECT_FALSE(is_seen("Panel"));
	EXPECT_FALSE(tree->is_paused());
}
