// Where a game goes on that was saved on the way somewhere else: to the title, to a map, or through a night.
#include "saves_stage.h"

#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace stage;

namespace {

class WaysOutTest : public SavingScenesTest {
protected:
	static constexpr const char *LEVEL = "res://level.tscn";
	const Ref<Resource> saves = make(SAVING, {{"what", SAVE_THE_SCENE}}),
						pays = make(
								"SCSetVariableAction", {{"variable_name", "gold"}, {"operation", 1}, {"value", 10}});

	static Ref<Resource> tells_all(const char *p_event) {
		return make("SCSendEventAction", {{"event_name", p_event}, {"reach", 2}});
	}
	static Ref<Resource> shows_hero(bool p_on) {
		return make("SCSetVisibleAction", {{"node_path", NodePath("../../Hero")}, {"what", p_on ? 0 : 1}});
	}
	static Array on_finished(const char *p_next) { return Array::make(transition("FINISHED", p_next)); }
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
	file(MAP, put("Map"));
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

// The first scene continues at once, and the title hasn't been there yet.
TEST_F(WaysOutTest, AProgramContinuesBeforeItShowsItsTitle) {
	const char *const MENU = "res://menu.tscn", *const LOGO = "res://logo.tscn";
	Node *menu = put("Menu");
	put("Continue", menu, Vector2(),
			design(Array::make(state("Ready", Array(), Array::make(transition("press", "Loading"))),
					state("Loading", Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}}))))));
	file(MENU, menu);
	file(LOGO, put("Logo"));
	Node *top = put("Level");
	put("Quit", top, Vector2(),
			design(Array::make(state("Ready", Array(), Array::make(transition("press", "Saving"))),
					state("Saving", Array::make(saves), on_finished("Leaving")),
					state("Leaving", Array::make(make(CHANGE, {{"scene_path", MENU}}))))));
	enter(top);
	send("Quit", "press");
	run(0.1);
	ASSERT_EQ(running(), "Menu");
	continue_from(LOGO);
	EXPECT_EQ(running(), "Level");
	EXPECT_EQ(state_of("Quit"), "Ready");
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
