// The game paused behind a menu, let go again and closed, and which scene is played.
#include "kind_stage.h"
#include "pressing.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <utility>

using namespace stage;

namespace {

// Plays the pause, quit and scene actions in state machines and checks what they do to the tree,
// the mouse, the keyboard focus and the process modes of nodes. Most tests take a small design
// from menu, send it the events for pausing and resuming, and run some frames before they look,
// since focus may be given back only then. Clicks and key presses are fed in as input, so that
// buttons and text fields react as they would to a player. What a pause changes is shared by the
// whole tree, and the fixture therefore resumes after each test.
class PausingTest : public KindStage {
protected:
	static constexpr const char *PAUSE = "SCPauseGameAction", *QUIT = "SCQuitGameAction", *SCENE = "SCGetSceneAction";
	// The numbers go straight into the action's "what" setting, so their order has to match the
	// one the action uses.
	enum What { PAUSING, RESUMING, TOGGLING };

	/// Goes to Playing, which does nothing, and pauses and resumes on these events.
	Ref<Resource> menu(const Settings &p_pause = {}, const Settings &p_resume = {{"what", RESUMING}}) {
		// All four states share these transitions, so each event works from wherever the machine
		// is. Again holds the same action as Paused in a state of its own, so going from one to
		// the other pauses a second time.
		const Array ways = Array::make(
				transition("pause", "Paused"), transition("again", "Again"), transition("resume", "Resumed"));
		return design(
				Array::make(state("Playing", Array(), ways), state("Paused", Array::make(make(PAUSE, p_pause)), ways),
						state("Again", Array::make(make(PAUSE, p_pause)), ways),
						state("Resumed", Array::make(make(PAUSE, p_resume)), ways)));
	}
	/// One below the other.
	Button *button(const char *p_name, int p_row, Node *p_parent = nullptr) {
		Button *made = add<Button>(p_name, p_parent);
		// Rows are 50 apart and buttons 40 high, so they never overlap: row 0 covers 10 to 50 and
		// row 1 starts at 60. A click in the middle of one can't hit another.
		made->set_position(Vector2(10, 10 + 50 * p_row));
		made->set_size(Vector2(100, 40));
		return made;
	}
	void click(const Button *p_button) {
		mouse_to(root, p_button->get_global_rect().get_center());
		// Both halves are needed, as a button by default reports a press when it is let go. The
		// frames between them let the signal and what follows from it take place.
		for (const bool is_down : {true, false}) {
			mouse_button(root, is_down);
			run(0.05);
		}
	}
	void press(Key p_key) {
		for (const bool is_down : {true, false}) {
			key(p_key, is_down);
			run(0.05);
		}
	}
	static Input::MouseMode mouse() { return Input::get_singleton()->get_mouse_mode(); }
	void TearDown() override {
		// Resuming through the class works without a machine, which a test may have deleted by
		// now. It comes before the base class clears up, so no pause reaches the next test.
		ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
		KindStage::TearDown();
	}
};

/// Only a screen has a mouse to hide.
using ShownPausingTest = PausingTest;

} // namespace

TEST_F(PausingTest, TheirLines) {
	expect_summaries({
			{PAUSE, {}, "Pause the game"},
			{PAUSE, {{"keep_running_path", NodePath("../UI/PauseMenu")}}, "Pause the game, keeping PauseMenu running"},
			{PAUSE, {{"what", RESUMING}, {"keep_running_path", NodePath("../PauseMenu")}}, "Resume the game"},
			{PAUSE, {{"what", 5}}, ""},
			{QUIT, {}, "Quit the game"},
			{QUIT, {{"after_seconds", 1.5}}, "Quit after 1.5 s"},
			{SCENE, {}, "scene = this scene's name"},
			{SCENE, {{"what", 1}, {"store_in", "level"}}, "level = this scene's file"},
	});
	// Only an action that may pause offers the node to keep running; one that just resumes has no
	// use for it.
	expect_shown({
			{PAUSE, {{"what", TOGGLING}}, "what free_the_mouse keep_running_path"},
			{PAUSE, {{"what", RESUMING}}, "what free_the_mouse"},
	});
	const NodePath nobody("Nobody");
	// A fourth entry in a row gives the variables that the machine starts with, here one of the
	// wrong type.
	expect_complaints({
			{PAUSE, {{"keep_running_path", nobody}}, "Pause Game on Machine: Keep Running points at nothing"},
			{SCENE, {{"store_in", ""}}, "Get Scene on Machine has no variable to put the scene in."},
			{SCENE, {{"what", 1}}, "Get Scene on Machine: the scene "},
			{SCENE, {}, "Get Scene on Machine: scene holds an int, and the scene's name is a String", {{"scene", 3}}},
	});
}

TEST_F(ShownPausingTest, OneResumeUndoesEveryPause) {
	Node *shop = add("Shop"), *always = add("Always"), *gone = add("Gone");
	shop->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
	always->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	// The clock is a machine without states below the shop. It inherits its process mode, so its
	// time shows whether the shop is running.
	Node *clock = play(Array(), {}, shop);
	Node *first = play_template(menu({{"keep_running_path", shop->get_path()}}));
	Node *other = play_template(menu({{"keep_running_path", always->get_path()}}));
	Node *third = play_template(menu({{"keep_running_path", gone->get_path()}}));
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);

	// The clock below the shop rests, and yet it goes on through a pause that keeps the shop running.
	run(0.5);
	const double before = clock->call("state_time");
	first->call("send_event", "pause");
	EXPECT_TRUE(tree->is_paused());
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
	// The same machine pauses a second time, and two others join in. By now the mouse is already
	// free, so these later pauses must not take "visible" for the mode to go back to.
	first->call("send_event", "again");
	other->call("send_event", "pause");
	third->call("send_event", "pause");
	// A node that was to be kept running is deleted during the pause, so the resume has to pass
	// over it.
	memdelete(gone);
	run(0.5);
	EXPECT_NEAR(clock->call("state_time").operator double() - before, 0.5, 0.02);

	// A machine other than the first one resumes, and only once. The shop has to return to
	// PAUSABLE, the mode it had, and not to the default.
	other->call("send_event", "resume");
	EXPECT_FALSE(tree->is_paused());
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);
	EXPECT_EQ(shop->get_process_mode(), Node::PROCESS_MODE_PAUSABLE);
	EXPECT_EQ(always->get_process_mode(), Node::PROCESS_MODE_ALWAYS);
	for (Node *each : {first, other, third}) {
		EXPECT_EQ(each->get_process_mode(), Node::PROCESS_MODE_INHERIT);
	}
	const double resumed = clock->call("state_time");
	// A plain pause of the tree now has to stop the clock, which shows that the shop really rests
	// again and that nothing is left over from keeping it running.
	tree->set_pause(true);
	run(0.5);
	EXPECT_NEAR(clock->call("state_time").operator double(), resumed, 0.02);
}

TEST_F(ShownPausingTest, AResumeThatLeavesTheMouseAloneForgetsIt) {
	// The second action toggles, and as the game is paused by then, that means resuming. With
	// free_the_mouse off it leaves the mouse visible, and the remembered mode has to be dropped
	// (-1), or a later resume would bring it back.
	play_template(menu({}, {{"what", TOGGLING}, {"free_the_mouse", false}}));
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	machine->call("send_event", "pause");
	machine->call("send_event", "resume");
	EXPECT_FALSE(tree->is_paused());
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
	EXPECT_EQ(ClassDB::class_call_static("SCPauseGameAction", "_mouse_before_pause"), Variant(-1));
}

TEST_F(ShownPausingTest, AResumeWithoutAPauseLeavesTheMouseToTheGame) {
	Node *options = play_template(menu());
	const auto pause_and_resume = [&] {
		Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
		options->call("send_event", "pause");
		options->call("send_event", "resume");
		EXPECT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);
	};
	pause_and_resume();
	// The first round remembered a captured mouse. If that weren't forgotten on resuming, this
	// resume without a pause would capture the mouse again.
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
	ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
	pause_and_resume();
}

// The menu takes the focus before or after the pause begins, and is shut with it or later.
TEST_F(PausingTest, WhoeverHadTheFocusGetsItBackAfterTheMenu) {
	Control *safe = add<Control>("Safe"), *menu = add<Control>("Menu"), *notes = add<Button>("Notes");
	LineEdit *code = add<LineEdit>("Code", safe);
	Button *go_on = add<Button>("Continue", menu);
	// A SubViewport has a focus owner of its own, so Small can't be found by asking the root alone
	// for the focus.
	SubViewport *view = add<SubViewport>("View", add<SubViewportContainer>("Screen"));
	Button *small = add<Button>("Small", view);
	const auto shows = [&](int p_what) {
		return make("SCSetVisibleAction", {{"node_path", menu->get_path()}, {"what", p_what}});
	};
	const Variant pauses = make(PAUSE, {{"keep_running_path", menu->get_path()}}),
				  resumes = make(PAUSE, {{"what", RESUMING}}),
				  grabs = make("SCGrabFocusAction", {{"node_path", go_on->get_path()}}), opens = shows(0),
				  shuts = shows(1), waits = make("SCWaitAction", {{"seconds", 0.1}}),
				  shuts_late = make("SCSetVisibleAction",
						  {{"node_path", menu->get_path()}, {"what", 1}, {"wait_for_previous", true}});
	// In the second order the menu button already has the focus when the pause begins, so looking
	// at the focus at that moment would find the menu and not the one who had it before. With
	// three ways of closing, this makes six combinations.
	for (const Array &opening : {Array::make(pauses, opens, grabs), Array::make(opens, grabs, pauses)}) {
		for (const Array &closing :
				{Array::make(shuts, resumes), Array::make(resumes, shuts), Array::make(resumes, waits, shuts_late)}) {
			menu->hide();
			play_template(design(Array::make(state("Playing", Array(), Array::make(transition("pause", "Paused"))),
					state("Paused", opening, Array::make(transition("resume", "Resumed"))),
					state("Resumed", closing, Array::make(transition("pause", "Paused"))))));
			const auto pause = [&](const std::function<void()> &p_meanwhile = {}) {
				machine->call("send_event", "pause");
				run(0.1);
				EXPECT_TRUE(go_on->has_focus());
				if (p_meanwhile) {
					p_meanwhile();
				}
				machine->call("send_event", "resume");
				// Longer than the 0.1 s that the last way of closing waits before it hides the
				// menu, so the menu is shut in all cases.
				run(0.3);
			};
			pause();
			EXPECT_EQ(root->gui_get_focus_owner(), nullptr) << "nobody had it";
			for (Control *owner : {(Control *)code, (Control *)small}) {
				owner->grab_focus();
				pause();
				EXPECT_TRUE(owner->has_focus());
				// Nobody grabs the focus in between, so a focus that was given back has to count
				// as the owner's own when the next pause begins.
				pause();
				EXPECT_TRUE(owner->has_focus()) << "once more";
			}
			code->grab_focus();
			// A hidden control can't hold the focus, so it goes to nobody and not to some other
			// control.
			pause([&] { safe->hide(); });
			EXPECT_EQ(root->gui_get_focus_owner(), nullptr) << "the panel was shut meanwhile";
			safe->show();
			code->grab_focus();
			pause([&] { notes->grab_focus(); });
			EXPECT_TRUE(notes->has_focus()) << "something else has taken it";
			// Both may hold or be given the focus here. Letting go of it, with frames in between,
			// starts the next combination with nobody focused, as its first check needs.
			notes->release_focus();
			run(0.1);
			code->release_focus();
			memdelete(machine);
		}
	}
}

// The engine ends the typing with Escape before the menu hears of it, and with Enter after those who wait for the text.
TEST_F(PausingTest, WhoeverWasTypingTypesOnAfterTheMenu) {
	LineEdit *line = add<LineEdit>("Line");
	Button *go_on = add<Button>("Resume");
	// With this on, an ordinary grab of the focus selects the whole text, and the "b" typed later
	// would replace the "a". Getting "ab" means that the selection is not left behind.
	line->set_select_all_on_focus(true);
	play_template(menu({{"keep_running_path", go_on->get_path()}}));
	const auto pause = [&] {
		machine->call("send_event", "pause");
		go_on->show();
		go_on->grab_focus();
	};
	// With Enter, the pause begins inside this signal, while the field still counts as being typed
	// in. The typing must not be taken up again all the same, as Enter ends it.
	line->connect("text_submitted", doing(pause));
	// F1 doesn't touch the typing, so "b" is added after the pause. Escape directly before the
	// pause counts as opening the menu, so typing goes on too. With another key after Escape, or
	// with Enter, the typing was over before: the field gets the focus back, but "b" doesn't reach
	// the text.
	const std::pair<std::vector<Key>, const char *> cases[] = {
			{{KEY_F1}, "ab"}, {{KEY_ESCAPE}, "ab"}, {{KEY_ESCAPE, KEY_F1}, "a"}, {{KEY_ENTER}, "a"}};
	for (const auto &[pressed, text] : cases) {
		line->clear();
		line->grab_focus();
		key(KEY_A, true, false, 'a');
		for (const Key each : pressed) {
			press(each);
		}
		pause();
		machine->call("send_event", "resume");
		go_on->hide();
		run(0.1);
		EXPECT_TRUE(line->has_focus());
		key(KEY_B, true, false, 'b');
		EXPECT_EQ(line->get_text(), text) << testing::PrintToString(pressed);
		line->release_focus();
	}
}

// The engine lets Space press a button that was clicked, though nobody sees that it has the focus.
TEST_F(PausingTest, AClickedButtonIsNotPressedAgainAfterThePause) {
	// A page that slid out is still visible to the engine and could keep the focus, unlike one
	// that is hidden or freed.
	enum { HIDDEN, FREED, SLID_OUT };
	for (const int closing : {HIDDEN, FREED, SLID_OUT}) {
		for (const bool is_clicked : {true, false}) {
			Control *page = add<Control>("Menu");
			Button *pause = button("Pause", 0), *options = button("Options", 1, page),
				   *go_on = button("Resume", 2, page);
			play_template(menu({{"keep_running_path", page->get_path()}}));
			const auto opens = [&](const char *p_event) {
				return doing([this, p_event] {
					machine->call("send_event", p_event);
					// The button is looked up by its path on each call. That relies on the tree
					// being cleared after every round, since a second Menu beside the first would
					// get another name.
					if (auto *first = Object::cast_to<Control>(root->get_node_or_null(NodePath("Menu/Resume")))) {
						first->grab_focus();
					}
				});
			};
			pause->connect("pressed", opens("pause"));
			// There and back, which pauses the game once more.
			options->connect("pressed", opens("again"));
			go_on->connect("pressed", doing([&] {
				machine->call("send_event", "resume");
				if (closing == HIDDEN) {
					page->hide();
				} else if (closing == FREED) {
					// The page can't be deleted at once, because the signal of a button below it
					// is still being sent.
					page->queue_free();
				} else {
					page->create_tween()->tween_property(page, NodePath("position"), Vector2(-500, 0), 0.2);
				}
			}));
			for (Button *each : {pause, options, go_on}) {
				if (is_clicked) {
					click(each);
				} else {
					each->grab_focus();
					press(KEY_ENTER);
				}
				// Pause and Options leave the game paused, the latter by pausing once more. Only
				// Resume lets it go.
				EXPECT_EQ(tree->is_paused(), each != go_on);
			}
			// Longer than the 0.2 s of the sliding, so all three ways of closing are over.
			run(0.3);
			// After clicks nobody gets the focus, so Space does nothing and the game runs on.
			// After keys the Pause button gets it back, and Space presses it, which pauses the
			// game again.
			EXPECT_EQ(root->gui_get_focus_owner(), is_clicked ? nullptr : pause) << closing;
			press(KEY_SPACE);
			EXPECT_EQ(tree->is_paused(), !is_clicked) << closing;
			// The rounds played with keys end in a pause, and the next round has to start without
			// one.
			ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
			clear(tree);
		}
	}
}

TEST_F(PausingTest, AButtonThatPausesAndResumesIsNotPressedBySpaceOnceItWasClicked) {
	Button *toggle = button("Toggle", 0);
	play_template(menu({{"what", TOGGLING}, {"keep_running_path", toggle->get_path()}}));
	const char *next = "pause";
	// The first press sends "pause" and each later one "again". Both states toggle, so the first
	// click pauses and the second resumes. If Space pressed the button a third time, the game
	// would end up paused.
	toggle->connect("pressed", doing([&] { machine->call("send_event", std::exchange(next, "again")); }));
	click(toggle);
	EXPECT_TRUE(tree->is_paused());
	click(toggle);
	press(KEY_SPACE);
	EXPECT_FALSE(tree->is_paused());
}

TEST_F(PausingTest, AMenuThatStaysOpenGetsTheFocusBackFromTheOneOverIt) {
	Button *shop = button("Shop", 0), *sword = button("Sword", 1), *go_on = button("Resume", 2);
	// The pause keeps only the sword running, so this button needs a mode of its own to work in
	// it.
	go_on->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	shop->grab_focus();
	play_template(menu({{"keep_running_path", sword->get_path()}}));
	machine->call("send_event", "pause");
	sword->grab_focus();
	machine->call("send_event", "again");
	go_on->grab_focus();
	machine->call("send_event", "resume");
	go_on->hide();
	// Each pause remembers its own owner of the focus: the first one Shop, the second one Sword.
	// They get it back in reverse, Sword while it is visible and Shop once Sword is hidden.
	run(0.1);
	EXPECT_TRUE(sword->has_focus());
	sword->hide();
	run(0.1);
	EXPECT_TRUE(shop->has_focus());
}

TEST_F(PausingTest, AButtonThatKeepsTheFocusInAPauseCanGiveItUp) {
	Button *toggle = add<Button>("Toggle");
	toggle->grab_focus();
	play_template(menu({{"keep_running_path", toggle->get_path()}}));
	machine->call("send_event", "pause");
	machine->call("send_event", "resume");
	run(0.1);
	EXPECT_TRUE(toggle->has_focus());
	// The button had the focus throughout, so nothing is owed to it after the pause. Letting go
	// has to last, without a late return of the focus.
	toggle->release_focus();
	run(0.1);
	EXPECT_EQ(root->gui_get_focus_owner(), nullptr);
}

TEST_F(PausingTest, QuitsInRealTime) {
	play(Array::make(make(QUIT, {{"after_seconds", 2.0}})));
	// The countdown has to go on without the machine that began it, in a paused tree and with game
	// time standing still.
	memdelete(machine);
	tree->set_pause(true);
	Engine::get_singleton()->set_time_scale(0.0);
	const auto quits_within = [](double p_seconds) {
		for (double gone = 0; gone < p_seconds; gone += FRAME) {
			// The engine's step returns true once it is to quit. The frames are counted with FRAME
			// and not by a clock, so the test doesn't wait for real seconds.
			if (engine::iterate(FRAME)) {
				return true;
			}
		}
		return false;
	};
	// Both calls share one countdown of 2 s: nothing after 1.9 s, and then the end within 0.2 s
	// more, at 2.1 s at the latest.
	EXPECT_FALSE(quits_within(1.9));
	EXPECT_TRUE(quits_within(0.2));
}

TEST_F(PausingTest, TellsWhichSceneIsPlayed) {
	Node *forest = add("Forest"), *cave = add("Cave");
	forest->set_scene_file_path("res://forest.tscn");
	const auto told = [&](int p_what, const Variant &p_held) {
		play(Array::make(make(SCENE, {{"what", p_what}})), {{"scene", p_held}}, cave);
		const Variant scene = value("scene");
		memdelete(machine);
		return scene;
	};
	// No scene has been made current yet, so the name comes from the node that the machine is on.
	// Once Forest is current it wins, though the machine still plays in Cave.
	EXPECT_EQ(told(0, ""), Variant("Cave"));
	tree->set_current_scene(forest);
	// The answer takes the type that the variable already holds, here a StringName; a variable
	// holding nothing gets a String.
	expect_same(told(0, StringName()), StringName("Forest"), "a name");
	expect_same(told(1, Variant()), "res://forest.tscn", "a path");
}

// Without a tree there is nothing to pause, quit or look up. Each action still has to finish, or a
// machine waiting for it would be stuck, and all three kinds together give one warning.
TEST_F(PausingTest, AMachineOutsideOfTheTreeOnlyFinishes) {
	for (const char *kind : {PAUSE, QUIT, SCENE}) {
		new_machine({{"states", Array::make(state("Playing", Array::make(make(kind))))}});
		machine->set("initial_state", Array(machine->get("states"))[0]);
		machine->call("start");
		EXPECT_TRUE(machine->call("is_finished", 0)) << kind;
		memdelete(machine);
	}
	EXPECT_FALSE(tree->is_paused());
	EXPECT_EQ(warnings.size(), 1u);
}
