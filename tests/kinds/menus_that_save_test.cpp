// Menus and choices that pause the game, when that is saved, loaded or left in one of them.
#include "saves_stage.h"

#include <godot_cpp/classes/control.hpp>

using namespace stage;

namespace {

// Levels are put together in code, kept as a scene and then entered. From there on the tests look
// nodes up by path each time, because loading builds the level anew and pointers from before don't
// lead into it.
class MenusThatSaveTest : public SavingScenesTest {
protected:
	static constexpr const char *LEVEL = "res://level.tscn", *MENU = "res://menu.tscn";
	// These lists are shared by the states of several machines. Where saving is one step among
	// others, its action is taken out as saving[0].
	const Array saving = Array::make(make(SAVING, {{"what", SAVE_THE_SCENE}})),
				loading = Array::make(make(SAVING, {{"what", LOAD_THE_SCENE}})),
				leaving = Array::make(make(CHANGE, {{"scene_path", CAVE}}));

	// The path counts from the machine that sends, which is a child of its node: from the one in
	// Screen/Choice, "../../../Room" goes up over Choice and Screen to the level.
	static Ref<Resource> tells(const char *p_path, const char *p_event) {
		return make("SCSendEventAction", {{"event_name", p_event}, {"reach", 3}, {"to_node_path", NodePath(p_path)}});
	}
	// p_page is what goes on running in the pause. A menu's page needs that, since the machine of
	// the button on it has to save and load while the tree is paused.
	static Ref<Resource> pauses(const NodePath &p_page = NodePath()) {
		return make("SCPauseGameAction", {{"keep_running_path", p_page}});
	}
	static Ref<Resource> resumes() { return make("SCPauseGameAction", {{"what", 1}}); }
	static Ref<Resource> shows(const NodePath &p_page, bool p_on = true) {
		return make("SCSetVisibleAction", {{"node_path", p_page}, {"what", p_on ? 0 : 1}});
	}

	/// On the screen: a page, a machine that shows it while the game is paused, and a button on it that saves and loads.
	void add_menu(Node *p_screen, const char *p_name, const Ref<Resource> &p_answer = nullptr) {
		Node *page = Object::cast_to<Node>(ClassDB::instantiate("Panel"));
		page->set_name(String(p_name) + "Page");
		p_screen->add_child(page);
		// The button returns to Ready after saving as well as after loading, so one menu can be
		// saved and loaded from again and again.
		put("Button", page, Vector2(),
				design(Array::make(state("Ready", Array(),
										   Array::make(transition("save", "Saving"), transition("load", "Loading"))),
						state("Saving", saving, Array::make(transition("FINISHED", "Ready"))),
						state("Loading", loading, Array::make(transition("FINISHED", "Ready"))))));
		const NodePath path(String("../../") + page->get_name());
		// Shut hides the page whenever it is entered, so a menu that starts there is hidden
		// without further help. Closing ends the pause before it gives the answer; without an
		// answer the second action is null.
		put(p_name, p_screen, Vector2(),
				design(Array::make(
						state("Shut", Array::make(shows(path, false)), Array::make(transition("open", "Open"))),
						state("Open", Array::make(shows(path), pauses(path)),
								Array::make(transition("shut", "Closing"))),
						state("Closing", Array::make(resumes(), p_answer),
								Array::make(transition("FINISHED", "Shut"))))));
	}
	/// A scene of its own: a panel with a machine in it.
	Ref<PackedScene> panel(const Array &p_states) {
		// The root is called Menu because the tests send their events to it by that name once it
		// is put into the level.
		Node *menu = Object::cast_to<Node>(ClassDB::instantiate("Panel"));
		Node *own = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		menu->set_name("Menu");
		own->set_name("Machine");
		own->set("template", design(p_states));
		menu->add_child(own);
		return file(MENU, menu);
	}
	Node *level_with_screen() {
		Node *top = put("Level"), *screen = Object::cast_to<Node>(ClassDB::instantiate("CanvasLayer"));
		screen->set_name("Screen");
		top->add_child(screen);
		return top;
	}
	// Everything else must be in the level before this call, as the scene is kept and entered
	// here. What is added to p_level later isn't in the scene that runs.
	void enter(Node *p_level) {
		put("Hero", p_level, Vector2(), hero_design);
		file(LEVEL, p_level);
		change(LEVEL);
	}
	/// A room in which a choice is made.
	void enter_room() {
		Node *top = level_with_screen();
		// Choice and Room depend on each other: Room opens Choice as it begins to wait, and Choice
		// sends "chosen" as it closes, which lets Room go on.
		add_menu(top->get_node<Node>("Screen"), "Choice", tells("../../../Room", "chosen"));
		add_menu(top->get_node<Node>("Screen"), "Menu");
		put("Room", top, Vector2(),
				design(Array::make(state("Quiet", Array(), Array::make(transition("enter", "Waiting"))),
						state("Waiting", Array::make(tells("../../Screen/Choice", "open")),
								Array::make(transition("chosen", "Quiet"))))));
		enter(top);
	}
	void press(const std::string &p_menu, const char *p_event) {
		send(("Screen/" + p_menu + "Page/Button").c_str(), p_event);
		// The short run gives the button time to do its work and come back to Ready before the
		// next press.
		run(0.05);
	}
	void expect_open(const std::string &p_menu, bool p_open, const std::string &p_how) {
		// The state and the page are checked apart, since a load could restore one of them without
		// the other.
		EXPECT_EQ(state_of(("Screen/" + p_menu).c_str()), p_open ? "Open" : "Shut") << p_how;
		EXPECT_EQ(in_scene(("Screen/" + p_menu + "Page").c_str())->get("visible"), Variant(p_open)) << p_how;
	}
};

} // namespace

TEST_F(MenusThatSaveTest, OnesThatStayOpenHearKeysAndOthersAreShut) {
	Node *top = level_with_screen();
	for (const char *name : {"Menu", "GameOver"}) {
		add_menu(top->get_node<Node>("Screen"), name);
	}
	enter(top);
	send("Screen/Menu", "open");
	// The game is saved while Menu is open and loaded from that same menu, so Menu must stay open
	// and the pause must last.
	press("Menu", "save");
	press("Menu", "load");
	expect_open("Menu", true, "loaded where it was saved");
	EXPECT_TRUE(tree->is_paused());
	// In a paused tree this is true only if the machine is let run, and without that the menu
	// would hear no key that shuts it.
	EXPECT_TRUE(machine_in(in_scene("Screen/Menu"))->can_process());
	send("Screen/Menu", "shut");
	EXPECT_FALSE(machine_in(in_scene("Screen/Menu"))->get("process_mode") == Variant(Node::PROCESS_MODE_ALWAYS));
	// The save still has Menu open and GameOver shut. Loading it from GameOver must bring back
	// neither: GameOver wasn't open then, and Menu isn't where the loading was asked for.
	send("Screen/GameOver", "open");
	press("GameOver", "load");
	expect_open("GameOver", false, "it wasn't open then");
	expect_open("Menu", false, "nobody comes back into a pause");
	EXPECT_FALSE(tree->is_paused());
}

// In the loaded game that menu is shut, and no machine would show him any more.
TEST_F(MenusThatSaveTest, WhomTheMenuHasHiddenIsThereAgain) {
	Node *top = level_with_screen(), *screen = top->get_node<Node>("Screen");
	add_menu(screen, "Menu");
	const Ref<Resource> menu = machine_in(screen->get_node<Node>("Menu"))->get("template");
	// The second state in add_menu's list is Open. Its actions are changed before the level is
	// kept, so the running level has them too.
	const Ref<Resource> open = Array(menu->get("states"))[1];
	Array actions = open->get("actions");
	actions.push_back(shows(NodePath("../../../Hero"), false));
	open->set("actions", actions);
	enter(top);
	send("Screen/Menu", "open");
	EXPECT_FALSE(in_scene("Hero")->get("visible"));
	press("Menu", "save");
	// Hero is hidden at the moment of saving, and the loaded machine starts in Shut, which has no
	// action that shows him. The load itself has to make him visible.
	load_the_next_day(LEVEL);
	run(0.05);
	expect_open("Menu", false, "the next day");
	EXPECT_TRUE(in_scene("Hero")->get("visible"));
}

// It is in the menu as the game is saved, but whoever plays with keys goes on in the panel behind that.
TEST_F(MenusThatSaveTest, ThePanelBehindTheMenuHasTheFocusAgain) {
	Node *top = level_with_screen(), *screen = top->get_node<Node>("Screen");
	add_menu(screen, "Menu");
	for (const char *name : {"Code", "Save"}) {
		Node *button = Object::cast_to<Node>(ClassDB::instantiate("Button"));
		button->set_name(name);
		// Save goes on the menu's page and Code on the screen behind it. The comparison is with a
		// std::string, as two plain pointers would be compared by address.
		screen->get_node<Node>(name == std::string("Save") ? "MenuPage" : ".")->add_child(button);
	}
	enter(top);
	const auto focus = [&](const char *p_path) { Object::cast_to<Control>(in_scene(p_path))->grab_focus(); };
	const auto has_focus = [&](const char *p_path) { return Object::cast_to<Control>(in_scene(p_path))->has_focus(); };
	focus("Screen/Code");
	send("Screen/Menu", "open");
	focus("Screen/MenuPage/Save");
	press("Menu", "save");
	press("Menu", "load");
	EXPECT_TRUE(has_focus("Screen/MenuPage/Save"));
	// Shutting hides the page with the focused button on it, so the focus must go back to what had
	// it before the menu opened, even though a load came in between.
	send("Screen/Menu", "shut");
	run(0.05);
	EXPECT_TRUE(has_focus("Screen/Code"));
	// The file was written while Save had the focus. Menu is shut after this load, so Code must
	// get it.
	load_the_next_day(LEVEL);
	run(0.05);
	EXPECT_TRUE(has_focus("Screen/Code")) << "the next day";

	const bool as_by_click = true;
	// The argument takes the focus without showing it, as a click with the mouse does.
	Object::cast_to<Control>(in_scene("Screen/Code"))->grab_focus(as_by_click);
	send("Screen/Menu", "open");
	press("Menu", "save");
	load_the_next_day(LEVEL);
	run(0.05);
	EXPECT_EQ(root->gui_get_focus_owner(), nullptr) << "Space would press what was only clicked";
}

TEST_F(MenusThatSaveTest, AChoiceThatSomebodyWaitsForIsAskedForAgain) {
	enter_room();
	for (const bool is_asked_for : {true, false}) {
		const std::string how = is_asked_for ? "a reward" : "a shop that the player opens";
		// In the first round Room opens Choice and waits for it; in the second Choice is opened
		// directly and Room stays Quiet. That is the only difference, and it decides whether
		// Choice comes back.
		send(is_asked_for ? "Room" : "Screen/Choice", is_asked_for ? "enter" : "open");
		expect_open("Choice", true, how);
		send("Screen/Menu", "open");
		press("Menu", "save");
		// Both are shut in the running game after the save, so an open Choice below can only come
		// from the file.
		send("Screen/Menu", "shut");
		send("Screen/Choice", "shut");
		// The second load uses a save made in the loaded game, so what the first one restored must
		// be good enough to be saved again.
		for (const char *time : {"the next day", "and again"}) {
			load_the_next_day(LEVEL);
			run(0.05);
			expect_open("Menu", false, how + ", " + time);
			expect_open("Choice", is_asked_for, how + ", " + time);
			EXPECT_EQ(tree->is_paused(), is_asked_for) << how << time;
			EXPECT_EQ(state_of("Room"), is_asked_for ? "Waiting" : "Quiet") << how << time;
			send("Screen/Menu", "open");
			press("Menu", "save");
			send("Screen/Menu", "shut");
		}
		// In the shop's round Choice is shut already and has no transition for this event there.
		// In the other round it answers Room and ends the pause.
		send("Screen/Choice", "shut");
		EXPECT_EQ(state_of("Room"), "Quiet") << how;
		EXPECT_FALSE(tree->is_paused()) << how;
	}
}

TEST_F(MenusThatSaveTest, AChoiceThatHasComeSinceIsOver) {
	enter_room();
	// The save is made while Room is Quiet and Choice is shut. Choice is opened afterwards, so
	// loading has to take it away again, while Menu, from which the load is asked, stays.
	send("Screen/Menu", "open");
	press("Menu", "save");
	for (const char *time : {"loaded", "saved again in that pause, and loaded"}) {
		send("Screen/Menu", "shut");
		send("Room", "enter");
		expect_open("Choice", true, time);
		send("Screen/Menu", "open");
		press("Menu", "load");
		expect_open("Choice", false, time);
		expect_open("Menu", true, time);
		EXPECT_TRUE(tree->is_paused()) << time;
		EXPECT_EQ(state_of("Room"), "Quiet") << time;
		// The second round loads this save, which is made in the pause that the load restored.
		press("Menu", "save");
	}
}

TEST_F(MenusThatSaveTest, AMenuThatIsASceneOfItsOwnIsShutAndCanBeOpened) {
	const Ref<PackedScene> scene = panel(Array::make(
			state("Open", Array::make(pauses()),
					Array::make(transition("save", "Saving"), transition("travel", "Travelling"))),
			state("Saving", saving, Array::make(transition("FINISHED", "Open"))), state("Travelling", leaving)));
	Node *top = level_with_screen();
	// Begun adds 1 to a variable that starts at 0, so a second pass through the first state would
	// show as 2. Nothing here sends "closed", so Opener can only get out of Opened by what happens
	// on the return to the level.
	put("Opener", top, Vector2(),
			design(Array::make(state("Begun",
									   Array::make(make("SCSetVariableAction",
											   {{"variable_name", "begun"}, {"operation", 1}, {"value", 1}})),
									   Array::make(transition("FINISHED", "Playing"))),
						   state("Playing", Array(), Array::make(transition("open", "Opened"))),
						   state("Opened", Array::make(make("SCInstantiateAction", {{"scene", scene}, {"at", 3}})),
								   Array::make(transition("closed", "Playing")))),
					Array::make(variable("begun", 0))));
	enter(top);
	for (const char *way : {"save", "travel"}) {
		send("Opener", "open");
		ASSERT_TRUE(tree->is_paused()) << way;
		send("Menu", way);
		run(0.1);
		// Saving leaves the player in the level, which then has to be loaded. Travelling leads to
		// another scene, and coming back to the level is enough.
		if (running() == "Level") {
			load_the_next_day(LEVEL);
		} else {
			change(LEVEL);
		}
		run(0.05);
		EXPECT_EQ(in_scene("Menu"), nullptr) << way;
		EXPECT_FALSE(tree->is_paused()) << way;
		// The next round needs this, too: "open" is heard in Playing and not in Opened.
		EXPECT_EQ(state_of("Opener"), "Playing") << way;
		EXPECT_EQ(held("Opener", "begun"), Variant(1)) << way;
	}
}

// The player opens a pause menu again himself, but not "You win!". The treasure that came with that is there once.
TEST_F(MenusThatSaveTest, WhoeverHasPutInAPanelGoesOnAfterSaveAndQuit) {
	const Ref<PackedScene> menu =
			panel(Array::make(state("Open", Array::make(pauses()), Array::make(transition("quit", "Leaving"))),
					state("Leaving", Array::make(saving[0], make(CHANGE, {{"scene_path", TITLE}})))));
	const auto brings = [](const Ref<PackedScene> &p_scene) {
		return make("SCInstantiateAction", {{"scene", p_scene}, {"at", 3}});
	};
	// Counts the scene's direct children by the file they come from, as their names may differ
	// when there are several.
	const auto treasures = [&] {
		int there = 0;
		for (const Variant &each : Array(scene()->get_children())) {
			there += each.get("scene_file_path") == Variant(WOLF);
		}
		return there;
	};
	for (const bool opens_himself : {true, false}) {
		// Opener gets to Opened either by an event that the player's key stands for or by a short
		// wait that needs nobody. After a load the first must wait for the player again, and the
		// second must show its panel.
		const Ref<Resource> leads_on = opens_himself
				? make("SCEventOnInputAction", {{"input_action", "Key: K"}, {"event_name", "open"}})
				: make("SCWaitAction", {{"seconds", 0.02}});
		Node *top = level_with_screen();
		put("Opener", top, Vector2(),
				design(Array::make(state("Playing", Array::make(leads_on),
										   Array::make(transition(opens_himself ? "open" : "FINISHED", "Opened"))),
						state("Opened", Array::make(brings(menu), brings(files[0])),
								Array::make(transition("closed", "Playing"))))));
		put("Hero", top, Vector2(), hero_design);
		// The enter() of this class would add a second Hero, so the one of the base class, which
		// it hides, is called by name.
		SavingScenesTest::enter(top);
		for (const char *time : {"the next day", "and again"}) {
			if (opens_himself) {
				send("Opener", "open");
			}
			ASSERT_TRUE(tree->is_paused()) << opens_himself << time;
			// Counted after the opening, as every opening by the player brings one more. From here
			// to the loaded game the number must not change, even where Opened is taken up again
			// with its panel.
			const int before = treasures();
			send("Menu", "quit");
			run(0.1);
			load_the_next_day(LEVEL);
			run(0.1);
			EXPECT_EQ(state_of("Opener"), opens_himself ? "Playing" : "Opened") << time;
			EXPECT_EQ(tree->is_paused(), !opens_himself) << time;
			EXPECT_EQ(treasures(), before) << opens_himself << time;
		}
	}
}

// It comes back to the state before the map, and not to its first one.
TEST_F(MenusThatSaveTest, WhatComesBackBesideTheLoadingKnowsItsWay) {
	const auto region = [](const Array &states) {
		const Ref<Resource> made = make("SCMachineParallelState");
		made->set("states", states);
		return made;
	};
	const Ref<Resource> playing = state("Playing", Array());
	const NodePath page("../../Screen/MapPage");
	// The first region begins by loading, so each arrival in the level applies the save while the
	// second region is being restored beside it. On the first visit there is no save of this level
	// yet, and it goes on to Ready.
	playing->set("parallel_states",
			Array::make(region(Array::make(state("Loading", loading, Array::make(transition("FINISHED", "Ready"))),
								state("Ready", Array(), Array::make(transition("save", "Saving"))),
								state("Saving", saving, Array::make(transition("FINISHED", "Ready"))))),
					region(Array::make(state("Begun",
											   Array::make(make("SCSetVariableAction",
													   {{"variable_name", "begun"}, {"operation", 1}, {"value", 1}})),
											   Array::make(transition("FINISHED", "Camp"))),
							state("Camp", Array::make(shows(page, false)), Array::make(transition("look", "Map"))),
							state("Map", Array::make(shows(page)), Array::make(transition("travel", "Travelling"))),
							state("Travelling", leaving)))));
	Node *top = level_with_screen();
	Node *map = Object::cast_to<Node>(ClassDB::instantiate("Panel"));
	map->set_name("MapPage");
	top->get_node<Node>("Screen")->add_child(map);
	put("Leader", top, Vector2(), design(Array::make(playing), Array::make(variable("begun", 0))));
	enter(top);
	run(0.05);
	send("Leader", "look");
	// The save is made while the map is open, so the two changes of scene below must bring the map
	// back.
	send("Leader", "save");
	run(0.05);
	change(TITLE);
	change(LEVEL);
	run(0.05);
	ASSERT_EQ(in_scene("Screen/MapPage")->get("visible"), Variant(true));
	send("Leader", "travel");
	run(0.1);
	ASSERT_EQ(running(), "Cave");
	// The leader left from Travelling, which can't be taken up again without leaving at once, and
	// the map before it was only the way there. He must be in Camp, where the page is hidden, and
	// begun must still be 1 and not 2.
	change(LEVEL);
	run(0.05);
	EXPECT_EQ(in_scene("Screen/MapPage")->get("visible"), Variant(false));
	EXPECT_EQ(held("Leader", "begun"), Variant(1));
}

TEST_F(MenusThatSaveTest, ANightThatSavesIsOverInTheLoadedGame) {
	Node *top = level_with_screen();
	put("Bed", top, Vector2(),
			design(Array::make(state("Day", Array(), Array::make(transition("sleep", "Night"))),
					state("Night", Array::make(pauses(), saving[0], resumes()),
							Array::make(transition("FINISHED", "Day"))))));
	enter(top);
	send("Bed", "sleep");
	act(SAVING, doing(LOAD_THE_SCENE));
	run(0.05);
	EXPECT_FALSE(tree->is_paused());
	load_the_next_day(LEVEL);
	run(0.05);
	EXPECT_FALSE(tree->is_paused());
	EXPECT_EQ(state_of("Bed"), "Day");
}

// The player has opened it before he chose to save.
TEST_F(MenusThatSaveTest, AMenuWithPagesInsideIsShutInTheLoadedGame) {
	const NodePath page("../../Page");
	const Ref<Resource> open =
			state("Open", Array::make(shows(page), pauses(page)), Array::make(transition("shut", "Closing")));
	// The saving is done by a state inside Open, in the menu's own machine, and not by a button
	// beside it. So the file is written while Open and one of its inner states are both active.
	open->set("sub_states",
			Array::make(state("First", Array(), Array::make(transition("save", "Saving"))),
					state("Saving", saving, Array::make(transition("FINISHED", "First")))));
	Node *top = level_with_screen(), *panel = Object::cast_to<Node>(ClassDB::instantiate("Panel"));
	panel->set_name("Page");
	top->get_node<Node>("Screen")->add_child(panel);
	put("Menu", top->get_node<Node>("Screen"), Vector2(),
			design(Array::make(state("Shut", Array::make(shows(page, false)), Array::make(transition("open", "Open"))),
					open, state("Closing", Array::make(resumes()), Array::make(transition("FINISHED", "Shut"))))));
	enter(top);
	send("Screen/Menu", "open");
	send("Screen/Menu", "save");
	load_the_next_day(LEVEL);
	run(0.05);
	// Shut is the outer state, so neither Open nor the page inside it that did the saving may be
	// taken up again.
	EXPECT_EQ(state_of("Screen/Menu"), "Shut");
	EXPECT_EQ(in_scene("Screen/Page")->get("visible"), Variant(false));
	EXPECT_FALSE(tree->is_paused());
}
