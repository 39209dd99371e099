// What an Options menu does to the display, and what the game does while the player is in another program.
#include "kind_stage.h"

#include "sc_machine.h"

#include <godot_cpp/classes/input.hpp>

using namespace stage;

// Tests the three display actions on the real Engine, root window and SceneTree. These outlive a
// single test, so whatever a test changes there has to be put back, by the fixture or by the test
// itself.
class DisplayKindsTest : public KindStage {
protected:
	static constexpr const char *SETTINGS = "SCDisplaySettingsAction", *UI_SCALE = "SCSetUiScaleAction",
								*UNFOCUSED = "SCRunWhenUnfocusedAction";
	// The positions in these three lists are the numbers that the actions take as settings, so the
	// order matters. The actions start out with MAX_FRAME_RATE, SET and PAUSE, which is why many
	// calls leave the choice out.
	enum Change { NOTHING, MAX_FRAME_RATE, BORDERLESS, RESOLUTION_SCALE, WINDOW_POSITION, CENTRE_WINDOW };
	enum ScaleChange { SET, BIGGER, SMALLER, RESET };
	enum WhenUnfocused { KEEP_RUNNING, PAUSE, LOWER_FRAME_RATE };

	static Engine *the_engine() { return Engine::get_singleton(); }

	void SetUp() override {
		KindStage::SetUp();
		// 0 means no limit in Godot. A limit left over from elsewhere would be taken for the
		// player's own and would spoil the checks of what comes back.
		the_engine()->set_max_fps(0);
	}
	void TearDown() override {
		// Taken back before the base class clears its stage, so that the next test doesn't inherit
		// a slow game.
		the_engine()->set_max_fps(0);
		KindStage::TearDown();
	}

	void change(const char *p_kind, const Settings &p_settings, const Settings &p_variables = {}) {
		play(Array::make(make(p_kind, p_settings)), p_variables);
	}
	// The frame rate goes along with each choice, even where it has no meaning. An action set to
	// PAUSE has to ignore it, and a test below passes 0 to make sure.
	void when_unfocused(WhenUnfocused p_what, int p_fps = 10) {
		change(UNFOCUSED, {{"when_unfocused", p_what}, {"unfocused_max_fps", p_fps}});
	}
	/// Says why the window stays as it is.
	void expect_refused(const char *p_reason) {
		const Vector2i place = root->get_position();
		// The change is refused, but the present state is still stored: a window with a border
		// gives false, which becomes 0 in a variable that holds an int. A 5 left standing would
		// mean that nothing was stored.
		change(SETTINGS, {{"change", BORDERLESS}, {"store_borderless_in", "number"}}, {{"number", 5}});
		expect_same(value("number"), 0, p_reason);
		// The action's own target is (100, 100), so a window that obeyed would no longer be where
		// it was noted above.
		change(SETTINGS, {{"change", WINDOW_POSITION}});
		EXPECT_EQ(root->get_position(), place);
		// One warning for each of the two refused changes. This is an ASSERT because the next line
		// reads the first entry.
		ASSERT_EQ(warnings.size(), 2u) << p_reason;
		EXPECT_NE(warnings[0].find(p_reason), std::string::npos) << warnings[0];
	}
	/// As the window system tells it.
	void set_game_focus(bool p_focused) {
		// SceneTree passes these two notifications on to the nodes below it, so a watcher under
		// the root hears them just as when the player really switches programs.
		tree->notification(
				p_focused ? Node::NOTIFICATION_APPLICATION_FOCUS_IN : Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
	}
	int watchers() const {
		int found = 0;
		for (const Variant &child : Array(root->get_children())) {
			// Goes by class and not by name, since Godot renames a second child of the same name.
			// is_class gives 0 or 1, which adds up to the count.
			found += Object::cast_to<Node>(child)->is_class("SCRunWhenUnfocusedWatcher");
		}
		return found;
	}
};

/// With a window on a screen.
class ShownDisplayKindsTest : public DisplayKindsTest {};

TEST_F(DisplayKindsTest, TheirLines) {
	// The lines show what will really happen, not the raw setting: -5 FPS reads as no limit, a
	// scale of 0.1 as the lowest possible 25%, and halves are rounded up, so 0.375 gives 38% and a
	// step of 0.125 gives 13%.
	expect_summaries({
			{SETTINGS, {}, "Limit the game to 60 FPS"},
			{SETTINGS, {{"max_fps", -5}}, "Let the game draw as fast as it can"},
			{SETTINGS, {{"change", BORDERLESS}}, "Take away the window's border"},
			{SETTINGS, {{"change", BORDERLESS}, {"borderless", false}}, "Give the window its border"},
			{SETTINGS, {{"change", RESOLUTION_SCALE}, {"scaling_3d_scale", 0.1}},
					"Draw the 3D world at 25% resolution"},
			{SETTINGS, {{"change", RESOLUTION_SCALE}, {"scaling_3d_scale", 0.375}},
					"Draw the 3D world at 38% resolution"},
			{SETTINGS, {{"change", WINDOW_POSITION}}, "Move the window to (100, 100)"},
			{SETTINGS, {{"change", CENTRE_WINDOW}}, "Put the window in the middle of the screen"},
			{SETTINGS, {{"change", NOTHING}}, "Read the display settings"},
			{UI_SCALE, {}, "Set the UI scale to 125%"},
			{UI_SCALE, {{"change", BIGGER}, {"step", 0.125}}, "Make the UI bigger by 13%"},
			{UI_SCALE, {{"change", SMALLER}}, "Make the UI smaller by 10%"},
			{UI_SCALE, {{"change", RESET}}, "Put the UI back to its own size"},
			{UNFOCUSED, {}, "Pause when the player switches away"},
			{UNFOCUSED, {{"when_unfocused", KEEP_RUNNING}}, "Keep running when the player switches away"},
			{UNFOCUSED, {{"when_unfocused", LOWER_FRAME_RATE}}, "Draw 10 FPS when the player switches away"},
	});
	const String stores = " store_max_fps_in store_borderless_in store_scaling_3d_scale_in store_window_position_in";
	// Both CharStrings need names, because get_data points into them and the list below only holds
	// those pointers. As temporaries they would be gone before the list is read.
	const CharString by_default = ("change max_fps" + stores).utf8(), centred = ("change" + stores).utf8();
	// Only the value that belongs to the chosen change is shown, while the four store settings are
	// there for each change, even for one that needs no value.
	expect_shown({
			{SETTINGS, {}, by_default.get_data()},
			{SETTINGS, {{"change", CENTRE_WINDOW}}, centred.get_data()},
			{UI_SCALE, {}, "change content_scale_factor store_in"},
			{UI_SCALE, {{"change", SMALLER}}, "change step store_in"},
			{UI_SCALE, {{"change", RESET}}, "change store_in"},
			{UNFOCUSED, {}, "when_unfocused"},
			{UNFOCUSED, {{"when_unfocused", LOWER_FRAME_RATE}}, "when_unfocused unfocused_max_fps"},
	});
}

TEST_F(ShownDisplayKindsTest, WhatTheyComplainAbout) {
	// A value out of range is limited and applied, with a complaint. A variable of a type that
	// can't hold the result keeps its old value, here the Vector2.
	expect_complaints({
			{SETTINGS, {{"max_fps", -5}}, "Display Settings on Machine: Max FPS is -5, and it cannot be below 0."},
			{SETTINGS, {{"change", RESOLUTION_SCALE}, {"scaling_3d_scale", 3}},
					"Display Settings on Machine: Scaling 3D Scale is 3, and Godot draws from 0.25 to 2, so it is 2 "
					"now."},
			{SETTINGS, {{"change", NOTHING}, {"store_max_fps_in", "place"}},
					"Display Settings on Machine: place holds a Vector2, and this is an int, so place is left as it "
					"was.",
					{{"place", Vector2(1, 2)}}},
			{UI_SCALE, {{"store_in", "place"}},
					"Set UI Scale on Machine: place holds a Vector2, and the scale is a number, so place is left as it "
					"was.",
					{{"place", Vector2(1, 2)}}},
			{UI_SCALE, {{"content_scale_factor", 10}},
					"Set UI Scale on Machine: Content Scale Factor is 10, and Godot scales from 0.5 to 8, so it is 8 "
					"now."},
			{UNFOCUSED, {{"when_unfocused", LOWER_FRAME_RATE}, {"unfocused_max_fps", 0}},
					"Run When Unfocused on Machine: Unfocused Max FPS is 0, which is no limit at all"},
	});
	// These actions really ran, so the limited values can be read from the window: 3 became 2 and
	// 10 became 8. The 3D scale goes back to 1 for the tests that follow.
	EXPECT_EQ(root->get_scaling_3d_scale(), 2);
	root->set_scaling_3d_scale(1);
	EXPECT_EQ(root->get_content_scale_factor(), 8);
}

// ---- Display Settings ----

TEST_F(ShownDisplayKindsTest, DisplaySettingsChangeOneThingAndTellHowAllAreSet) {
	// The variables start as null, so each can take whatever type the action stores. One that
	// already held a value would have the result fitted to its type, or refused.
	const Settings nothing_yet = {
			{"fps", Variant()}, {"borderless", Variant()}, {"scale", Variant()}, {"place", Variant()}};
	// Makes one change, then checks all four results. The settings aren't put back in between, so
	// each call below also proves that the earlier changes still stand.
	const auto expect_after = [&](const Settings &p_change, int p_fps, bool p_borderless, double p_scale,
									  const Vector2 &p_place) {
		Settings settings = {{"store_max_fps_in", "fps"}, {"store_borderless_in", "borderless"},
				{"store_scaling_3d_scale_in", "scale"}, {"store_window_position_in", "place"}};
		settings.insert(settings.end(), p_change.begin(), p_change.end());
		change(SETTINGS, settings, nothing_yet);
		expect_same(value("fps"), p_fps, "fps");
		expect_same(value("borderless"), p_borderless, "borderless");
		expect_same(value("scale"), p_scale, "scale");
		expect_same(value("place"), p_place, "place");
	};
	const Vector2 before = root->get_position();
	// Both sizes are whole numbers, so an odd difference loses its half before the conversion to
	// Vector2.
	const Vector2 middle = Vector2((DisplayServer::get_singleton()->screen_get_size() - root->get_size()) / 2);
	expect_after({{"max_fps", 30}}, 30, false, 1, before);
	expect_after({{"change", BORDERLESS}}, 30, true, 1, before);
	expect_after({{"change", RESOLUTION_SCALE}, {"scaling_3d_scale", 0.25}}, 30, true, 0.25, before);
	// A window stands on whole pixels, so the place is rounded: 20.5 becomes 21 and 40.4 becomes
	// 40. The variable gets the rounded place, not the one asked for.
	expect_after(
			{{"change", WINDOW_POSITION}, {"window_position", Vector2(20.5, 40.4)}}, 30, true, 0.25, Vector2(21, 40));
	expect_after({{"change", CENTRE_WINDOW}}, 30, true, 0.25, middle);
	// Changes nothing and must still fill all four variables.
	expect_after({{"change", NOTHING}}, 30, true, 0.25, middle);
	expect_after({{"change", BORDERLESS}, {"borderless", false}}, 30, false, 0.25, middle);
	// 0 is a proper choice, for no limit. Only a number below it brings a complaint, so the
	// warnings stay empty.
	expect_after({{"max_fps", 0}}, 0, false, 0.25, middle);
	EXPECT_TRUE(warnings.empty());
}

TEST_F(ShownDisplayKindsTest, AFullscreenWindowStaysAsItIs) {
	root->set_mode(Window::MODE_EXCLUSIVE_FULLSCREEN);
	expect_refused("the game is fullscreen");
	// The window is shared by all tests of the program, so it can't be left fullscreen.
	root->set_mode(Window::MODE_WINDOWED);
}

// The plain fixture runs without a window on a screen, which is what the action has to notice
// here. The same test on the shown fixture would move a real window.
TEST_F(DisplayKindsTest, WithoutAWindowThereIsNothingToChange) { expect_refused("no window at all"); }

TEST_F(ShownDisplayKindsTest, OneVariableForTwoSettingsGetsTheLaterOne) {
	// The stores run in a fixed order, the frame rate before the border. So 30 is written first
	// and then replaced by false, which an int variable holds as 0.
	change(SETTINGS, {{"max_fps", 30}, {"store_max_fps_in", "both"}, {"store_borderless_in", "both"}}, {{"both", 7}});
	expect_same(value("both"), 0, "both");
}

// ---- Set Ui Scale ----

TEST_F(DisplayKindsTest, TheInterfaceGrowsAndShrinksWithinItsLimits) {
	// Sets the starting scale directly on the window, as the growing and shrinking steps count
	// from what the window has and not from what an action set last.
	const auto expect_scale = [this](double p_before, const Settings &p_settings, double p_after) {
		root->set_content_scale_factor(p_before);
		change(UI_SCALE, p_settings);
		EXPECT_NEAR(root->get_content_scale_factor(), p_after, 1e-6);
	};
	expect_scale(1, {}, 1.25);
	expect_scale(1, {{"content_scale_factor", 0.5}}, 0.5);
	// The step is added and not multiplied: 1.25 and the default 0.1 make 1.35. With a factor it
	// would be 1.375.
	expect_scale(1.25, {{"change", BIGGER}}, 1.35);
	expect_scale(1.25, {{"change", SMALLER}, {"step", 0.25}}, 1);
	expect_scale(7.9, {{"change", BIGGER}, {"step", 0.25}}, 8);
	expect_scale(0.5, {{"change", SMALLER}}, 0.5);
	expect_scale(3, {{"change", RESET}}, 1);
	EXPECT_TRUE(warnings.empty());

	// A variable that already holds an int gets the scale rounded, 1.5 to 2, while a variable that
	// is not there yet is made with the exact number.
	expect_same(after(UI_SCALE, {{"content_scale_factor", 1.5}, {"store_in", "whole"}}, {{"whole", 0}}, "whole"), 2,
			"an int");
	expect_same(after(UI_SCALE, {{"content_scale_factor", 1.5}, {"store_in", "new"}}, {}, "new"), 1.5, "a new one");
}

// ---- Run When Unfocused ----

TEST_F(DisplayKindsTest, AnUnfocusedGamePausesAndGoesOnWhenThePlayerIsBack) {
	// The frame rate of 0 would bring a complaint with LOWER_FRAME_RATE. Here it must not, as the
	// empty warnings at the end show.
	when_unfocused(PAUSE, 0);
	// Gives the watcher a few frames to get into the tree, since it can hear of the focus only
	// from there.
	run(0.05);
	set_game_focus(false);
	EXPECT_TRUE(tree->is_paused());
	set_game_focus(true);
	EXPECT_FALSE(tree->is_paused());

	// A pause menu is open.
	tree->set_pause(true);
	// The game is already paused by somebody else when the focus goes. The watcher may only lift a
	// pause that it made itself, or coming back would start the game behind the open menu.
	set_game_focus(false);
	set_game_focus(true);
	EXPECT_TRUE(tree->is_paused());
	tree->set_pause(false);

	// Another choice takes over at once.
	set_game_focus(false);
	EXPECT_TRUE(tree->is_paused());
	// The game is still unfocused and no frame runs in between, so the new choice itself has to
	// lift the pause that the old one made.
	when_unfocused(KEEP_RUNNING);
	EXPECT_FALSE(tree->is_paused());
	EXPECT_TRUE(warnings.empty());
}

// The window and the system tell of it one after the other, in either order.
TEST_F(ShownDisplayKindsTest, ThePlayerComesBackToAnOpenMenu) {
	// Says who hears first that the player is away. With NO_MENU the window stays silent, so the
	// state machine never leaves Playing and the pause is the watcher's alone.
	enum : int { WATCHER_FIRST, MENU_FIRST, NO_MENU };
	for (const int order : {WATCHER_FIRST, MENU_FIRST, NO_MENU}) {
		when_unfocused(PAUSE);
		run(0.05);
		Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
		// The captured mouse set above stands for a game in play. Losing the focus leads to Menu,
		// whose action pauses too, so two parties now hold the game paused at the same time.
		play_states(Array::make(state("Playing", Array(), Array::make(transition("application_focus_out", "Menu"))),
				state("Menu", Array::make(make("SCPauseGameAction")))));
		Node *watcher = root->get_node_or_null(NodePath("TallowMereRunWhenUnfocused"));
		const auto window = [&] {
			if (order != NO_MENU) {
				root->emit_signal("focus_exited");
			}
		};
		if (order == MENU_FIRST) {
			window();
		}
		// Goes to the watcher alone and not through the tree, so the test decides in which order
		// the two hear of it.
		watcher->notification(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
		if (order != MENU_FIRST) {
			window();
		}
		run(0.1);
		EXPECT_TRUE(tree->is_paused());
		watcher->notification(Node::NOTIFICATION_APPLICATION_FOCUS_IN);
		run(0.1);
		// Coming back takes away only the watcher's share. An open menu keeps the game paused and
		// its mouse visible, whichever came first, and without a menu the game goes on with the
		// mouse captured.
		EXPECT_EQ(tree->is_paused(), order != NO_MENU) << order;
		EXPECT_EQ(Input::get_singleton()->get_mouse_mode(),
				order == NO_MENU ? Input::MOUSE_MODE_CAPTURED : Input::MOUSE_MODE_VISIBLE)
				<< order;
		// Ends the pause of the menu. The mouse mode from before the menu has to come back, even
		// though the watcher had already paused when the menu opened in the WATCHER_FIRST round.
		ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
		EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_CAPTURED);
		memdelete(machine);
	}
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
}

TEST_F(DisplayKindsTest, AnUnfocusedGameDrawsLessAndThenAsBefore) {
	// Any limit other than 0 will do here: it shows that the number from before comes back, and
	// not simply no limit.
	the_engine()->set_max_fps(144);
	when_unfocused(LOWER_FRAME_RATE, 5);
	run(0.05);
	EXPECT_EQ(the_engine()->get_max_fps(), 144);
	set_game_focus(false);
	EXPECT_EQ(the_engine()->get_max_fps(), 5);
	// The game is unfocused and already slowed to 5. The new limit must apply at once, yet the 5
	// must not be remembered as the game's own rate, or the last line would find it in place of
	// 144.
	when_unfocused(LOWER_FRAME_RATE, 15);
	EXPECT_EQ(the_engine()->get_max_fps(), 15);
	when_unfocused(LOWER_FRAME_RATE, 0);
	EXPECT_EQ(the_engine()->get_max_fps(), 15) << "a limit that is none changes nothing";
	set_game_focus(true);
	EXPECT_EQ(the_engine()->get_max_fps(), 144);
}

TEST_F(DisplayKindsTest, OneWatcherServesTheWholeGame) {
	// Both actions run in the same frame, when the first watcher may not be in the tree yet. The
	// second must find it all the same and only change its choice.
	play(Array::make(make(UNFOCUSED), make(UNFOCUSED, {{"when_unfocused", KEEP_RUNNING}})));
	run(0.05);
	EXPECT_EQ(watchers(), 1);
	set_game_focus(false);
	EXPECT_FALSE(tree->is_paused()) << "the later choice holds";
	set_game_focus(true);

	when_unfocused(PAUSE);
	run(0.05);
	EXPECT_EQ(watchers(), 1);
	// Somebody clears the root away, and the next choices come in the same frame and later.
	root->get_node_or_null(NodePath("TallowMereRunWhenUnfocused"))->queue_free();
	// The old watcher still exists until the end of the frame but is bound to go. Handing it the
	// choice would lose it, so a new one is needed, and the later PAUSE has to find that one and
	// not add a third.
	when_unfocused(KEEP_RUNNING);
	run(0.05);
	when_unfocused(PAUSE);
	run(0.05);
	EXPECT_EQ(watchers(), 1);
	set_game_focus(false);
	EXPECT_TRUE(tree->is_paused());
}
