// Conversations from the first to the last line, whatever happens on the way, and quests that tick themselves off.
#include "in_french.h"
#include "inspected.h"
#include "items_stage.h"
#include "pressing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <unordered_map>

using namespace stage;

// Gives each test a stage with a hero in the group "player" and a dialogue box below him. A test
// builds conversations and quests as resources, hands them to actions in a state machine, and
// drives the talk with real input or by emitting the box's signals. What came of it is read from
// the machine's state, the events heard, the texts in the box and the status of the quest. Helpers
// that play something replace `machine` and leave the earlier one alive, so a test that still
// needs that one must keep its own pointer.
class TalksAndQuestsTest : public ItemsStage<KindStage> {
protected:
	static constexpr const char *TALK = "SCStartDialogueAction", *START = "SCStartQuestAction",
								*COMPLETE = "SCCompleteQuestAction", *FAIL = "SCFailQuestAction",
								*ABANDON = "SCAbandonQuestAction", *TRACK = "SCTrackQuestAction",
								*QUEST_IS = "SCQuestIsCondition", *STEP_IS = "SCQuestStepIsCondition",
								*SAID = "SCDialogueLineSaidCondition";
	// The box starts as a child of the hero, so freeing the hero frees the box with him, and both
	// pointers are then stale until a test makes new ones.
	CharacterBody2D *hero = nullptr;
	Node *box = nullptr;

	// The stage must be set up before anything is added to it, and the hero must exist before the
	// box that hangs below him.
	void SetUp() override {
		ItemsStage::SetUp();
		script("quests.gd")->call("look_again");
		hero = add<CharacterBody2D>("Hero");
		hero->add_to_group("player");
		box = new_box(hero);
	}

	Node *new_box(Node *p_parent) {
		Node *made = Object::cast_to<Node>(ClassDB::instantiate("PanelContainer"));
		made->set_name("Box");
		// The script goes on before the node enters the tree, so its start-up code runs when the
		// parent takes the box in, or later, when a parent outside the tree enters it.
		made->set_script(script("dialogue_box.gd"));
		// With 0 there is no typing out to wait for, and a single press reads on. Tests about slow
		// text set another speed afterwards.
		made->set("letters_per_second", 0);
		p_parent->add_child(made);
		return made;
	}
	// An empty p_next ends the talk after this line. Where there are answers, the chosen answer's
	// own target decides how it goes on.
	static Ref<Resource> line(
			const char *p_id, const char *p_words, const char *p_next, const Array &p_answers = Array()) {
		return made("conversation_line.gd",
				{{"id", p_id}, {"words", p_words}, {"next_line", p_next}, {"answers", p_answers}});
	}
	// The settings are taken by value because the words and the target are appended to them, and
	// the caller's list must stay as it was. An empty p_to ends the talk.
	static Ref<Resource> answer(const char *p_words, const char *p_to, Settings p_more = {}) {
		p_more.push_back({"words", p_words});
		p_more.push_back({"to_line", p_to});
		return made("conversation_answer.gd", p_more);
	}
	static Ref<Resource> dialogue(const char *p_name, const Array &p_lines) {
		return made("conversation.gd", {{"display_name", p_name}, {"lines", p_lines}});
	}
	// The event "had" tells a talk that was finished from one that was cut short: a talk left
	// through an answer's event, or pushed out of the box by another, is expected not to send it.
	Ref<Resource> talk(const Ref<Resource> &p_dialogue) {
		return make(TALK, {{"conversation", p_dialogue}, {"finished_event", "had"}});
	}
	/// Talks in one state, and then is silent in another.
	void have(const Ref<Resource> &p_dialogue, const Settings &p_variables = {}) {
		// The state afterwards tells how the talk went: "Talks" means it is still on, "Silent"
		// that the action finished, "Gone" that an answer sent "away". The first line is up when
		// this returns, so tests read it without running a frame.
		play_states(Array::make(state("Talks", Array::make(talk(p_dialogue)),
										Array::make(transition("FINISHED", "Silent"), transition("away", "Gone"))),
							state("Silent", Array()), state("Gone", Array())),
				p_variables);
	}
	// Speaks of whichever machine was played last, so its answer changes its subject after a call
	// of play or act.
	std::string now() const { return machine->get("current_state").stringify().utf8().get_data(); }
	static bool is_talking(Node *p_box) { return p_box->call("is_talking"); }
	// The last argument lets the search find nodes without an owner. Nodes made in code have none
	// unless it is set, and the search would pass over them by default.
	static String words_in(Node *p_box) { return p_box->find_child("Words", true, false)->get("text"); }
	static Array answers_in(Node *p_box) { return p_box->find_child("Answers", true, false)->get_children(); }
	// Time passes after the press and again after the release, so the two never fall into the same
	// frame. The letter matters only where text is typed, as in a LineEdit.
	void press(Key p_key, char32_t p_letter = 0) {
		for (const bool down : {true, false}) {
			key(p_key, down, false, p_letter);
			run(0.05);
		}
	}
	void click(Control *p_control) {
		mouse_to(root, p_control->get_global_rect().get_center());
		// The pointer gets a frame to arrive before the button goes down.
		run(FRAME);
		for (const bool down : {true, false}) {
			mouse_button(root, down);
			run(0.05);
		}
	}
	// Asks a condition by playing a second machine that sends "yes" if it is true. Hearing
	// nothing, or anything else, counts as false.
	bool holds(const char *p_condition, const Settings &p_settings) {
		Node *talker = machine;
		play(Array::make(make("SCCheckAction", {{"condition", make(p_condition, p_settings)}, {"true_event", "yes"}})));
		const bool yes = heard() == Words{"yes"};
		// One step puts the earlier machine back and yields the helper's machine to be freed, so
		// now() and value() go on speaking of the talk after a condition was asked.
		memdelete(std::exchange(machine, talker));
		return yes;
	}

	static Ref<Resource> quest(const char *p_title, const Array &p_steps, Settings p_more = {}) {
		p_more.push_back({"title", p_title});
		p_more.push_back({"steps", p_steps});
		return made("quest.gd", p_more);
	}
	// The settings come as a constant reference here, so they are copied behind the words instead
	// of being extended in place.
	static Ref<Resource> step(const char *p_words, const Settings &p_more) {
		Settings all = {{"words", p_words}};
		all.insert(all.end(), p_more.begin(), p_more.end());
		return made("quest_step.gd", all);
	}
	// Leaves its own machine in `machine`. Quest status is asked from the quests script and not
	// from a machine, so it can still be read after any number of these.
	void act(const char *p_kind, const Ref<Resource> &p_quest) {
		play(Array::make(make(p_kind, {{"quest", p_quest}})));
	}
	// As the tests below use the numbers: 0 is not begun, 1 under way, 2 completed, 3 failed and 4
	// abandoned.
	static int64_t status_of(const Ref<Resource> &p_quest) { return script("quests.gd")->call("status_of", p_quest); }
};

/// Only a screen captures the mouse.
class ShownTalksAndQuestsTest : public TalksAndQuestsTest {};

TEST_F(TalksAndQuestsTest, TheirLines) {
	const Ref<Resource> ring = quest("Find the ring", Array::make(step("Ask: who, where", {}), step("Go", {})));
	const Ref<Resource> greeting =
			dialogue("Greeting", Array::make(line("hello", "Hello there, traveller from afar!", "")));
	// Long words are cut in a summary: of "Hello there, traveller from afar!" the first 30
	// characters remain, which end in "af". An action without its resource says "(pick one)"
	// instead.
	expect_summaries({
			{TALK, {}, "Have dialogue (pick one)"},
			{TALK, {{"conversation", greeting}}, "Have dialogue Greeting"},
			{START, {{"quest", ring}}, "Start quest Find the ring"},
			{TRACK, {{"quest", ring}, {"tracked", false}}, "Stop tracking quest Find the ring"},
			{FAIL, {}, "Fail quest (pick one)"},
			{STEP_IS, {{"quest", ring}, {"step", 1}, {"status", 2}}, "\"Go\" is to do now"},
			{STEP_IS, {}, "\"(pick a step)\" is done"},
			{SAID, {{"dialogue", greeting}, {"line", "hello"}}, "\"Hello there, traveller from af\" was said"},
	});
	// In an enum hint a comma parts the entries and a colon sets an entry's value. "Ask: who,
	// where" would break the list apart, so each of the two signs becomes a blank, which beside
	// the blank already there makes two. The shown numbers begin at 1, the stored ones at 0.
	EXPECT_EQ(property_of(make(STEP_IS, {{"quest", ring}}).ptr(), "step")["hint_string"],
			Variant("1. Ask  who  where:0,2. Go:1"));
	const Ref<Resource> deal = dialogue("Deal",
			Array::make(line("offer", "Want it?", "",
								Array::make(answer("Yes", "", {{"send_event", "sold"}}),
										answer("No", "", {{"send_event", "kept"}}))),
					line("end", "Bye.", "")));
	EXPECT_EQ(property_of(make(SAID, {{"dialogue", deal}}).ptr(), "line")["hint_string"], Variant("offer,end"));
	// The finishing event comes first, then those of the answers in the order of the lines.
	EXPECT_EQ(talk(deal)->call("events_sent"), Variant(PackedStringArray({"had", "sold", "kept"})));
}

TEST_F(TalksAndQuestsTest, WhatTheyComplainAbout) {
	const Ref<Resource> ring = quest("Ring", Array::make(step("Go", {})));
	const Ref<Resource> empty = dialogue("Empty", Array()), greeting = dialogue("Hi", Array::make(line("a", "Hi", "")));
	expect_complaints({
			{TALK, {}, "Start Dialogue on Machine has no dialogue to play."},
			{TALK, {{"conversation", empty}},
					"Start Dialogue on Machine has no dialogue to play, because it has no lines yet."},
			{TALK, {{"conversation", greeting}, {"box_path", NodePath("/root/Hero")}},
					"Start Dialogue on Machine: Hero is not a Dialogue Box,"},
			{START, {}, "Start Quest on Machine has no quest to begin."},
			{FAIL, {{"quest", ring}}, "Fail Quest on Machine: the quest \"Ring\" is not started,"},
			{ABANDON, {{"quest", ring}}, "Abandon Quest on Machine: the quest \"Ring\" is not under way,"},
			{TRACK, {{"quest", ring}}, "Track Quest on Machine: the quest \"Ring\" has not begun,"},
	});
	warnings.clear();
	// Three conditions that cannot be judged: no quest, step 3 of a quest with one step, and a
	// line id the dialogue lacks. Each must be false and warn once, which is why the warnings were
	// cleared just before.
	EXPECT_FALSE(holds(QUEST_IS, {}));
	EXPECT_FALSE(holds(STEP_IS, {{"quest", ring}, {"step", 3}}));
	EXPECT_FALSE(holds(SAID, {{"dialogue", greeting}, {"line", "b"}}));
	EXPECT_EQ(warnings.size(), 3u);
}

TEST_F(ShownTalksAndQuestsTest, ATalkIsHadByKeyboardAlone) {
	const Ref<Resource> talk = dialogue("Guard",
			Array::make(line("hello", "Hello, {name}.", "ask"),
					line("ask", "The password?", "",
							Array::make(answer("Swordfish", "right", {{"variable", "coins"}, {"value", "5"}}),
									answer("Never heard of it", ""))),
					line("right", "Go in.", "")));
	// Captured before the talk begins, so that the end of the talk has a mode to give back.
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	have(talk, {{"name", "Ann"}, {"coins", 0}});
	EXPECT_EQ(words_in(box), "Hello, Ann.");
	EXPECT_FALSE(hero->can_process()) << "the player waits";
	EXPECT_TRUE(box->can_process()) << "and the box below the player doesn't";
	EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_VISIBLE);
	press(KEY_ENTER);
	EXPECT_EQ(words_in(box), "The password?");
	ASSERT_EQ(answers_in(box).size(), 2);
	// A pause menu takes the focus meanwhile, and goes.
	for (int i = 0; i < 2; i++) {
		// The focus moves from one menu button to another, is lost when that one hides, and both
		// are freed. Done twice, because the answers must get the focus back each time and not
		// just after the first menu.
		Button *resume = add<Button>("Resume"), *options = add<Button>("Options");
		resume->grab_focus();
		run(0.05);
		options->grab_focus();
		run(0.05);
		options->hide();
		run(0.05);
		memdelete(resume);
		memdelete(options);
	}
	press(KEY_ENTER);
	EXPECT_EQ(words_in(box), "Go in.");
	// The answer carries the text "5", and the number already in the variable makes it the number
	// 5.
	EXPECT_EQ(value("coins"), Variant(5));
	press(KEY_ENTER);
	EXPECT_EQ(now(), "Silent");
	EXPECT_EQ(heard(), Words{"had"});
	EXPECT_FALSE(is_talking(box));
	EXPECT_TRUE(hero->can_process());
	EXPECT_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_CAPTURED);
	EXPECT_TRUE(holds(SAID, {{"dialogue", talk}, {"line", "right"}}));
	// The mouse mode belongs to the engine and outlives the fixture, so it is put back for the
	// next test.
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
}

TEST_F(TalksAndQuestsTest, AKeyThatWasHeldBeforeTheAnswersCameSelectsNone) {
	const auto selected = [&] {
		const Control *owner = root->gui_get_focus_owner();
		return owner ? (String)owner->get("text") : String();
	};
	// Sends three key-downs without a release. If the press is new, only the first is a real one
	// and the others are repeats; if not, all three are repeats of a press made earlier.
	const auto hold = [&](bool is_new) {
		for (int i = 0; i < 3; i++) {
			key(KEY_DOWN, true, i > 0 || !is_new);
			run(0.05);
		}
	};
	VBoxContainer *choices = add<VBoxContainer>("Choices");
	const Array words = Array::make("Strike", "Drink", "Talk", "Run");
	const Ref<Resource> shown = make("SCShowChoicesAction", {{"box_path", choices->get_path()}, {"choices", words}});
	Array answers;
	for (const Variant &each : words) {
		answers.push_back(answer(((String)each).utf8().get_data(), ""));
	}
	// The same rule is checked for plain choices and for the answers of a talk, with the same four
	// words.
	for (const Ref<Resource> &asks : {shown, talk(dialogue("Wolf", Array::make(line("a", "Grr.", "", answers))))}) {
		// The key goes down before there is anything to select, so the repeats sent after the
		// answers have come belong to an old press and must not move the selection.
		hold(true);
		play(Array::make(asks));
		run(0.05);
		hold(false);
		// Another one that is let go ends nothing.
		key(KEY_RIGHT, false);
		hold(false);
		EXPECT_EQ(selected(), "Strike");
		key(KEY_DOWN, false);
		// After a release the key counts again, repeats included: from "Strike" three steps down
		// lead over "Drink" and "Talk" to "Run".
		hold(true);
		EXPECT_EQ(selected(), "Run") << "pressed anew, it repeats";
		key(KEY_DOWN, false);
		memdelete(machine);
		run(0.05);
	}
}

TEST_F(ShownTalksAndQuestsTest, AnswersAreClickedInABoxThatLacksSomeParts) {
	const Ref<Resource> offer = line("a", "A sword, ten coins.", "",
			Array::make(answer("Buy", "", {{"variable", "bought"}, {"value", "true"}}), answer("Leave", "")));
	offer->set("speaker", "Smith");
	const struct {
		/// What the designer's own parts stand in; nothing for the box itself.
		const char *around;
		std::vector<const char *> own;
	} looks[] = {{"", {}}, {"", {"Words"}}, {"VBoxContainer", {"Speaker", "Words", "Answers"}},
			{"VBoxContainer", {"Portrait", "Words", "Answers"}}, {"VBoxContainer", {"Words", "Answers"}},
			{"HBoxContainer", {"Portrait", "Words"}}, {"MarginContainer", {"Words"}}};
	const std::unordered_map<std::string, const char *> classes = {{"Portrait", "TextureRect"}, {"Speaker", "Label"},
			{"Words", "RichTextLabel"}, {"Answers", "VBoxContainer"}};
	for (const auto &[around, own] : looks) {
		memdelete(box);
		box = Object::cast_to<Node>(ClassDB::instantiate("PanelContainer"));
		// An empty name means the parts stand directly in the box. Otherwise a container of that
		// class lies between, and the parts go in there.
		Node *holder = *around ? Object::cast_to<Node>(ClassDB::instantiate(around)) : box;
		if (holder != box) {
			box->add_child(holder);
		}
		for (const char *part : own) {
			Control *made = Object::cast_to<Control>(ClassDB::instantiate(classes.at(part)));
			made->set_name(part);
			// Lets the RichTextLabel grow with its text; without it the label would claim no
			// height for its words. The other classes have no such property, and setting it
			// changes nothing there.
			made->set("fit_content", true);
			made->set_custom_minimum_size(Vector2(200, 0));
			holder->add_child(made);
		}
		// The script comes after the designer's parts and before the box enters the tree, so they
		// are already there when it looks for them and only the missing ones need adding.
		box->set_script(script("dialogue_box.gd"));
		box->set("letters_per_second", 0);
		hero->add_child(box);
		have(dialogue("Smith", Array::make(offer)), {{"bought", false}});
		run(0.1);
		const std::string what = std::string(around) + testing::PrintToString(own);
		// Goes through the parts from top to bottom: each must begin no higher than the one before
		// it ended. This is not a matter of course, since a PanelContainer or MarginContainer lays
		// all its children over the same area and an HBoxContainer puts them side by side. The -1
		// lets the first part begin at 0.
		double lowest = -1;
		for (const char *part : {"Speaker", "Words", "Answers"}) {
			const Rect2 place = Object::cast_to<Control>(box->find_child(part, true, false))->get_global_rect();
			EXPECT_GE(place.position.y, lowest) << part << " lies over something in " << what;
			lowest = place.get_end().y;
		}
		click(Object::cast_to<Control>(answers_in(box)[0]));
		EXPECT_EQ(value("bought"), Variant(true)) << what;
		EXPECT_FALSE(is_talking(box)) << what;
	}
}

TEST_F(ShownTalksAndQuestsTest, WhatElseIsOnTheScreenWorksWhileSomebodyTalks) {
	const Ref<Resource> guard = dialogue("Guard",
			Array::make(line("a", "Who goes there?", "b"), line("b", "Friend?", "", Array::make(answer("Yes", "")))));
	have(guard);
	// Hands back the same pointer with its own type, so a control can be added, placed and kept in
	// one expression.
	const auto put = [&](auto *p_control, double p_height) {
		p_control->set_position(Vector2(700, (float)p_height));
		p_control->set_size(Vector2(200, 40));
		return p_control;
	};
	Button *notes = put(add<Button>("Notes"), 100);
	int opened = 0;
	notes->connect("pressed", answering([&](const Variant **, int) { return Variant(++opened); }));
	HSlider *volume = put(add<HSlider>("Volume"), 200);
	LineEdit *name = put(add<LineEdit>("Name"), 300);
	run(0.05);
	click(notes);
	click(volume);
	click(name);
	press(KEY_SPACE, ' ');
	EXPECT_EQ(opened, 1);
	// A slider runs from 0 to 100 unless told otherwise, and the click hits its middle.
	EXPECT_NEAR(volume->get_value(), 50, 2);
	// The blank had to land in the text field, which has the focus, although the same key could
	// press a button or read the talk on.
	EXPECT_EQ(name->get_text(), String(" "));
	finger(0, notes->get_global_rect().get_center(), true);
	finger(0, notes->get_global_rect().get_center(), false);
	run(0.05);
	EXPECT_EQ(opened, 2);
	EXPECT_EQ(words_in(box), "Who goes there?");

	// The answers come up while the mouse holds the button, and Enter is for them afterwards.
	mouse_to(root, notes->get_global_rect().get_center());
	run(FRAME);
	mouse_button(root, true);
	// Stands in for the player reading on. The answers now appear between press and release, and
	// the button under the mouse must still get its whole click.
	box->emit_signal("moved_on");
	run(0.05);
	mouse_button(root, false);
	run(0.05);
	EXPECT_EQ(opened, 3);
	click(notes);
	EXPECT_EQ(opened, 4);
	press(KEY_ENTER);
	EXPECT_EQ(now(), "Silent");
	// Set back to a known count: the last part of this test expects it to be 2 still, which shows
	// that Enter went to the talk and not to the selected button.
	opened = 2;
	have(guard);

	// A menu that doesn't pause the game opens, and the answers appear behind it.
	ColorRect *menu = add<ColorRect>("Menu");
	menu->set_size(Vector2(1152, 648));
	Button *resume = add<Button>("Resume", menu);
	int resumed = 0;
	resume->connect("pressed", answering([&](const Variant **, int) { return Variant(++resumed); }));
	resume->grab_focus();
	// Enter and the pad's button each press the menu's button once, hence 2, and the talk must not
	// move meanwhile.
	press(KEY_ENTER);
	pad_button(JOY_BUTTON_A, true);
	pad_button(JOY_BUTTON_A, false);
	run(0.05);
	EXPECT_EQ(resumed, 2);
	EXPECT_EQ(words_in(box), "Who goes there?");
	// The answers come up behind the open menu and must not take the focus from it: the next Enter
	// is still the menu's, and only after it hides does one choose the answer.
	box->emit_signal("moved_on");
	press(KEY_ENTER);
	EXPECT_EQ(resumed, 3);
	menu->hide();
	run(0.05);
	press(KEY_ENTER);
	EXPECT_EQ(now(), "Silent");

	// What was selected before doesn't keep the player from reading on, unless it lies over the talk.
	const Ref<Resource> meow = dialogue("Cat", Array::make(line("a", "Meow.", "")));
	menu->show();
	// Selected before the talk begins, but the menu covers the whole stage and so lies over the
	// box. Enter therefore belongs to the menu, and the talk waits.
	resume->grab_focus();
	have(meow);
	run(0.05);
	press(KEY_ENTER);
	EXPECT_EQ(resumed, 4);
	EXPECT_EQ(now(), "Talks");
	menu->hide();
	// Once with an answer and once without, because Enter chooses in the one case and reads on in
	// the other. The button selected before lies beside the box, so it must give way in both.
	for (const Array &answers : {Array::make(answer("Yes?", "")), Array()}) {
		notes->grab_focus();
		have(dialogue("Dog", Array::make(line("a", "Woof.", "", answers))));
		run(0.05);
		press(KEY_ENTER);
		EXPECT_EQ(now(), "Silent");
		EXPECT_EQ(opened, 2);
	}
}

TEST_F(ShownTalksAndQuestsTest, AClickOnTheRoomReadsOnWhereThatIsAButton) {
	// The room is what the box stands on, also in a view of its own with pixels twice as large.
	for (const bool is_in_view : {false, true}) {
		SCOPED_TRACE(is_in_view);
		SubViewportContainer *shown = add<SubViewportContainer>("Shown");
		shown->set_stretch(true);
		// Each pixel of the view covers two of the window. The room inside is therefore made 576
		// by 324 to fill the 1152 by 648 of the container.
		shown->set_stretch_shrink(2);
		shown->set_size(Vector2(1152, 648));
		shown->set_visible(is_in_view);
		Button *room = add<Button>("Room", is_in_view ? (Node *)add<SubViewport>("View", shown) : root);
		room->set_size(Vector2(1152, 648) / (is_in_view ? 2 : 1));
		Button *notes = add<Button>("Notes");
		notes->set_position(Vector2(900, 100));
		notes->set_size(Vector2(100, 40));
		CanvasLayer *hud = add<CanvasLayer>("Hud");
		memdelete(box);
		// This box hangs in a CanvasLayer instead of below the hero, so it is drawn apart from the
		// room it stands on.
		box = new_box(hud);
		Object::cast_to<Control>(box)->set_position(Vector2(300, 500));
		have(dialogue("Cat", Array::make(line("a", "Meow.", "b"), line("b", "Purr.", ""))));
		run(0.05);
		click(notes);
		EXPECT_EQ(words_in(box), "Meow.");
		// This point hits the room but neither the notes, which begin at x 900, nor the box, which
		// begins at y 500.
		mouse_to(root, Vector2(600, 200));
		run(FRAME);
		for (const bool down : {true, false}) {
			mouse_button(root, down);
			run(0.05);
		}
		EXPECT_EQ(words_in(box), "Purr.");
		room->queue_free();
		shown->queue_free();
		notes->queue_free();
		run(FRAME);
	}
}

TEST_F(ShownTalksAndQuestsTest, WhoPressesTwiceToSeeTheWholeLineReadsTheAnswersFirst) {
	const auto pick_with = [&](const char *p_input) {
		if (p_input == std::string("mouse")) {
			click(Object::cast_to<Control>(answers_in(box)[0]));
		} else if (p_input == std::string("pad")) {
			pad_button(JOY_BUTTON_A, true);
			pad_button(JOY_BUTTON_A, false);
		} else {
			press(KEY_ENTER);
		}
		run(0.05);
	};
	// One row is one way of pressing: the device, whether a first press had to show the rest of
	// the line, how long the second one waits, and whether it may pick the answer. Shortly after a
	// showing press, key and pad are refused, since the player could not have read the answers
	// yet. The mouse is let through, as it has to be aimed.
	const struct {
		const char *input;
		bool is_shown_by_press;
		double seconds_later;
		bool is_picked;
	} cases[] = {
			{"key", true, 0.1, false},
			{"key", true, 0.35, true},
			{"key", false, 0.1, true},
			{"pad", true, 0.1, false},
			{"pad", true, 0.35, true},
			{"mouse", true, 0.1, true},
	};
	for (const auto &[input, is_shown_by_press, seconds_later, is_picked] : cases) {
		SCOPED_TRACE(testing::Message() << input << " " << is_shown_by_press << " " << seconds_later);
		// The question has 25 characters. At 10 a second it takes 2.5 seconds, so it is still
		// being written after the 0.1 below; at 1000 it is done long before.
		box->set("letters_per_second", is_shown_by_press ? 10 : 1000);
		have(dialogue(
				"Smith", Array::make(line("a", "Will you carry this ring?", "", Array::make(answer("Yes", ""))))));
		run(0.1);
		if (is_shown_by_press) {
			key(KEY_ENTER, true);
			key(KEY_ENTER, false);
		}
		run(seconds_later);
		pick_with(input);
		EXPECT_EQ(now(), is_picked ? "Silent" : "Talks");
		// Whoever was refused gets in after this wait, so the refusal is only a delay. Where the
		// answer was picked already, the extra press must leave things as they are.
		run(0.3);
		pick_with("key");
		EXPECT_EQ(now(), "Silent");
	}
}

TEST_F(TalksAndQuestsTest, AQuestionComesBackAfterOthersHaveTalked) {
	const Ref<Resource> question = dialogue("Guard",
			Array::make(line("a", "Halt!", "b"),
					line("b", "Friend?", "", Array::make(answer("Yes", "", {{"send_event", "yes"}})))));
	// Returns the machine because the next call replaces `machine`. The state has no transition
	// for FINISHED, so a guard becomes "Glad" only through the answer's event.
	const auto ask = [&] {
		play_states(Array::make(state("Asks", Array::make(talk(question)), Array::make(transition("yes", "Glad"))),
				state("Glad", Array())));
		return machine;
	};
	Node *const guard = ask();
	box->emit_signal("moved_on");
	Node *const other_guard = ask();
	// A third machine speaks while two questions are open. Its talk runs from start to end first,
	// then the first guard's comes back at "Friend?", where it had got to, and the second guard's
	// from its first line.
	have(dialogue("Bottle", Array::make(line("a", "It is empty.", "b"), line("b", "Quite empty.", ""))));
	EXPECT_EQ(words_in(box), "It is empty.");
	box->emit_signal("moved_on");
	idle();
	EXPECT_EQ(words_in(box), "Quite empty.");
	box->emit_signal("moved_on");
	EXPECT_EQ(now(), "Silent");
	idle();
	EXPECT_EQ(words_in(box), "Friend?") << "where it was";
	EXPECT_FALSE(hero->can_process());
	box->emit_signal("answered", 0);
	EXPECT_EQ(guard->get("current_state").stringify(), "Glad");
	idle();
	EXPECT_EQ(words_in(box), "Halt!") << "the other one has waited, too";
	// Freeing the asker closes the last open question, so nothing is left to come back and the
	// hero may move again.
	memdelete(other_guard);
	EXPECT_FALSE(is_talking(box));
	EXPECT_TRUE(hero->can_process());
}

TEST_F(TalksAndQuestsTest, AHitStopDoesNotLastAsLongAsTheTalk) {
	const auto speed = [] { return Engine::get_singleton()->get_time_scale(); };
	// Slows the game to a twentieth for 0.1 seconds of real time. The machine hangs below the
	// hero, who stands still while somebody talks, so the wait stands still with him.
	play_states(Array::make(state("Hit",
									Array::make(make("SCSetTimeScaleAction", {{"time_scale", 0.05}}),
											make("SCWaitAction", {{"seconds", 0.1}, {"real_time", true}})),
									Array::make(transition("FINISHED", "Free"))),
						state("Free", Array())),
			{}, hero);
	EXPECT_EQ(speed(), 0.05);
	have(dialogue("Boss", Array::make(line("a", "Argh!", ""))));
	// The talk must run at full speed although the slowing isn't over. The rest of the wait
	// follows when the talk ends, and the 0.2 seconds run below are enough for it.
	EXPECT_EQ(speed(), 1);
	box->emit_signal("moved_on");
	EXPECT_EQ(speed(), 0.05) << "the rest of it";
	run(0.2);
	EXPECT_EQ(speed(), 1);
}

TEST_F(ShownTalksAndQuestsTest, TheMouseComesBackWhateverEndsFirst) {
	const Ref<Resource> talk = dialogue("Guard", Array::make(line("hello", "Go away.", "")));
	const auto look = [&] { return play(Array::make(make("SCMouseLookAction")), {}, add<Node3D>("Eyes")); };
	// Pauses with 0 and goes on with 1. It puts the former machine back, so that `machine` still
	// means the talker.
	const auto set_pause = [&](int p_what) {
		Node *before = machine;
		play(Array::make(make("SCPauseGameAction", {{"what", p_what}})));
		machine = before;
	};
	const auto mouse = [] { return Input::get_singleton()->get_mouse_mode(); };
	Node *looker = look();
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);
	have(talk);
	// The looker stops during the talk, so the captured mode that was in force when the talk began
	// must not be restored at its end.
	looker->call("stop");
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
	box->emit_signal("moved_on");
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE) << "nobody looks around any more";

	have(talk);
	// The other way round: the looker starts while the talk is on. It must not capture the mouse
	// yet, but has to get it when the talk ends.
	looker = look();
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE) << "the answers are to be clicked";
	const auto to_an_answer = new_event<InputEventMouseMotion>();
	to_an_answer->set_relative(Vector2(200, 0));
	happens(to_an_answer);
	run(0.1);
	EXPECT_EQ(Object::cast_to<Node3D>(looker->get_parent())->get_rotation(), Vector3())
			<< "which doesn't turn the view";
	box->emit_signal("moved_on");
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);

	have(talk);
	// Now two things want the pointer free. The talk ends first, by the death of its machine, and
	// the mouse may be captured only when the pause ends, too.
	set_pause(0);
	memdelete(machine);
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE) << "the menu is still open";
	set_pause(1);
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_CAPTURED);

	// The game opens its bag, talks, and still needs the pointer.
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
	// The looker is still active, but the game has freed the pointer by itself just before. The
	// end of the talk must keep that choice instead of capturing the mouse for the looker.
	have(talk);
	box->emit_signal("moved_on");
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
	looker->call("stop");
	EXPECT_EQ(mouse(), Input::MOUSE_MODE_VISIBLE);
}

TEST_F(TalksAndQuestsTest, NothingHurtsThePlayerWhoHasToStandStill) {
	Node *const skin = add<Node>("Skin", hero);
	skin->set_script(script("hurt_box.gd"));
	// No time without harm after a hit, so a hit that doesn't count can only be due to the talk.
	skin->set("invincibility_time", 0);
	Node *const life = play(Array(), {{"health", 3}}, hero);
	have(dialogue("Guard", Array::make(line("a", "Halt!", ""))));
	skin->call("take_hit", 1);
	EXPECT_EQ(life->call("get_value", "health"), Variant(3));
	box->emit_signal("moved_on");
	skin->call("take_hit", 1);
	EXPECT_EQ(life->call("get_value", "health"), Variant(2));
}

TEST_F(TalksAndQuestsTest, WhoeverNoticedThePlayerDoesNotHearThatHeLeft) {
	// Takes the box along. Each round below brings its own hero and makes a new box beside him in
	// the root.
	memdelete(hero);
	const Ref<Resource> talk = dialogue("Villager", Array::make(line("hello", "Hello.", "")));
	// Runs the same story with bodies of two and three dimensions. It takes over the hero and the
	// ear and frees both at the end; p_speed is nullptr for a body without a velocity to compare.
	const auto walk_in = [&](auto *p_hero, auto *p_ear, const auto &p_shape, const auto &p_speed) {
		const auto shape_on = [&](Node *p_node) {
			using Shape =
					std::conditional_t<std::is_same_v<decltype(p_ear), Area3D *>, CollisionShape3D, CollisionShape2D>;
			add<Shape>("Shape", p_node)->set_shape(p_shape);
		};
		shape_on(p_hero);
		shape_on(p_ear);
		p_hero->add_to_group("player");
		box = new_box(root);
		int came = 0, left = 0;
		p_ear->connect("body_entered", answering([&](const Variant **, int) { return Variant(++came); }));
		p_ear->connect("body_exited", answering([&](const Variant **, int) { return Variant(++left); }));
		run(0.2);
		// A failed ASSERT leaves only this lambda, not the whole test, so the next round would
		// still begin.
		ASSERT_EQ(came, 1);
		have(talk);
		// A body still gets where the last physics frame has moved it.
		run(FRAME);
		const auto place = p_hero->get_position();
		run(0.5);
		EXPECT_EQ(p_hero->get_position(), place);
		box->emit_signal("moved_on");
		run(0.2);
		// A body that stops processing is by default taken out of the physics, which an area
		// reports as leaving and, later, as coming anew. Neither may be heard here, or the
		// villager would start over after every talk.
		EXPECT_EQ(came, 1) << "a second time, which would begin the talk again";
		EXPECT_EQ(left, 0);
		// Decided while compiling, because character bodies have no linear velocity to ask for and
		// the branch wouldn't compile for them.
		if constexpr (!std::is_same_v<decltype(p_speed), const std::nullptr_t &>) {
			EXPECT_EQ(p_hero->get_linear_velocity(), p_speed);
			EXPECT_GT(p_hero->get_position().x, place.x);
		}
		// 0 is the engine's default, removal from the physics. The talk may change the mode while
		// it lasts but has to give it back.
		EXPECT_EQ((int64_t)p_hero->get("disable_mode"), 0);
		memdelete(machine);
		memdelete(p_hero);
		memdelete(p_ear);
		memdelete(box);
	};
	Ref<CircleShape2D> circle;
	circle.instantiate();
	circle->set_radius(50);
	Ref<SphereShape3D> ball;
	ball.instantiate();
	ball->set_radius(5);
	walk_in(add<CharacterBody2D>("Hero"), add<Area2D>("Ear"), circle, nullptr);
	walk_in(add<CharacterBody3D>("Hero"), add<Area3D>("Ear"), ball, nullptr);
	RigidBody3D *marble = add<RigidBody3D>("Hero");
	// No gravity, and only its own damping, so the marble keeps exactly the speed it was given. At
	// 1 unit a second it covers well under one unit in this test and never rolls out of the ball
	// of radius 5.
	marble->set_gravity_scale(0);
	marble->set_linear_damp_mode(RigidBody3D::DAMP_MODE_REPLACE);
	marble->set_linear_velocity(Vector3(1, 0, 0));
	walk_in(marble, add<Area3D>("Ear"), ball, Vector3(1, 0, 0));
}

TEST_F(TalksAndQuestsTest, OfTwoPlayersTheOneWhoTalksStands) {
	CharacterBody2D *second = add<CharacterBody2D>("Second");
	second->add_to_group("player");
	Node *villager = add<Node2D>("Villager");
	villager->add_to_group("usable");
	play_states(
			Array::make(state("Calm", Array(), Array::make(transition("USED", "Thinks"))),
					state("Thinks", Array::make(make("SCWaitAction", {{"seconds", 0.05}})),
							Array::make(transition("FINISHED", "Talks"))),
					state("Talks", Array::make(talk(dialogue("Villager", Array::make(line("hello", "Hello.", ""))))),
							Array::make(transition("FINISHED", "Calm")))),
			{}, villager);
	play(Array::make(make("SCInteractionAction", {{"input_action", "Key: E"}, {"reach", 64}})), {}, second);
	run(FRAME);
	press(Key::KEY_E);
	run(0.1);
	// The box hangs below the first hero, so neither its place nor the order in the group may
	// decide who has to stand.
	EXPECT_FALSE(second->can_process());
	EXPECT_TRUE(hero->can_process());
	box->emit_signal("moved_on");
	EXPECT_TRUE(second->can_process());
}

TEST_F(TalksAndQuestsTest, ATalkInAPauseCanBeEnded) {
	Node *hud = add<Control>("Hud", hero);
	box->reparent(hud);
	const Ref<Resource> speak = talk(dialogue("Hint", Array::make(line("a", "Rest a while.", ""))));
	for (const Node *kept : {box, hud}) {
		// The pause spares either the box itself or a parent of it, and the loop below puts it
		// before or after the talk. In all four cases the box must still take the key that ends
		// the talk.
		const Ref<Resource> pause = make("SCPauseGameAction", {{"keep_running_path", kept->get_path()}});
		for (const Array &actions : {Array::make(pause, speak), Array::make(speak, pause)}) {
			play_states(Array::make(state("Talks", actions, Array::make(transition("FINISHED", "Silent"))),
					state("Silent", Array::make(make("SCPauseGameAction", {{"what", 1}})))));
			run(0.1);
			EXPECT_TRUE(is_talking(box));
			press(KEY_ENTER);
			// A second press once the talk is over must do no harm.
			press(KEY_ENTER);
			EXPECT_EQ(now(), "Silent") << (kept == hud);
			EXPECT_FALSE(tree->is_paused());
			// Pause and talk can both have a say in the box's mode, and after both have ended it
			// must be back at the one it began with.
			EXPECT_EQ(box->get_process_mode(), Node::PROCESS_MODE_INHERIT);
		}
	}
}

TEST_F(TalksAndQuestsTest, AFirstStateTalksBeforeItsBoxIsReady) {
	memdelete(box);
	// The level is put together outside the tree. Entering it makes children ready in their order,
	// so the machine, added first, begins to talk before the box has had its turn.
	Node *level = memnew(Node);
	const Ref<Resource> talk = dialogue(
			"Intro", Array::make(line("hello", "Where am I?\nWho are you?", "", Array::make(answer("A friend", "")))));
	new_machine({{"template", design(Array::make(state("Talks", Array::make(this->talk(talk)))))}});
	level->add_child(machine);
	Control *late = Object::cast_to<Control>(new_box(level));
	root->add_child(level);
	EXPECT_EQ(words_in(late), "Where am I?\nWho are you?");
	EXPECT_EQ(answers_in(late).size(), 1);
	const Control *words = Object::cast_to<Control>(late->find_child("Words", true, false));
	// The words arrived before the box was laid out, so their size is checked as well: both lines
	// need room, and the box must enclose them.
	EXPECT_GT(words->get_size().x, 100);
	EXPECT_GT(words->get_size().y, 30);
	EXPECT_TRUE(late->get_global_rect().encloses(words->get_global_rect()));
}

TEST_F(TalksAndQuestsTest, ALargePortraitLeavesRoomForTheWords) {
	const Ref<Resource> greeting = line("a", "Good morning! I have lost my ring.", "", Array::make(answer("No", "")));
	greeting->set("portrait", ImageTexture::create_from_image(Image::create(1000, 1000, false, Image::FORMAT_RGBA8)));
	have(dialogue("Miller", Array::make(greeting)));
	run(0.05);
	const float height = Object::cast_to<Control>(box)->get_size().y;
	EXPECT_GT(height, 100);
	// The picture is 1000 pixels high and would fill the screen if the box took it at its own
	// size.
	EXPECT_LT(height, root->get_size().y / 2);
}

TEST_F(TalksAndQuestsTest, ABoxAtTheBottomOfTheScreenHasRoomForAllAnswers) {
	Control *low = Object::cast_to<Control>(box);
	hero->remove_child(low);
	low->set_offset(SIDE_TOP, 550);
	low->set_offset(SIDE_BOTTOM, 630);
	// A node is made ready only once unless this is called, so without it the box would be back in
	// the tree without its start-up code having seen the new offsets.
	low->request_ready();
	hero->add_child(low);
	const Array answers = Array::make(answer("Yes", ""), answer("No", ""), answer("Maybe", ""), answer("Never", ""));
	have(dialogue("Miller", Array::make(line("a", "Have you seen my ring?", "", answers))));
	run(0.05);
	// The box was given 80 pixels, from 550 to 630. It has to grow for four answers, and upwards
	// only, since its lower edge must stay where the designer put it.
	EXPECT_GT(low->get_size().y, 100);
	EXPECT_FLOAT_EQ(low->get_rect().get_end().y, 630);
}

TEST_F(TalksAndQuestsTest, FilesThatKnowEachOtherAreOpenedAgain) {
	// Saves an object and gives it the file's path. From then on, others that are saved refer to
	// that path instead of containing a copy.
	const auto in_file = [](const Ref<Resource> &p_object, const char *p_path) {
		EXPECT_EQ(ResourceSaver::get_singleton()->save(p_object, p_path), OK);
		p_object->take_over_path(p_path);
		return p_object;
	};
	const auto asks_about = [](const Ref<Resource> &p_dialogue, const Settings &p_more = {}) {
		Settings all = {{"condition", make(SAID, {{"dialogue", p_dialogue}, {"line", "hi"}})}};
		all.insert(all.end(), p_more.begin(), p_more.end());
		return answer("So?", "", all);
	};
	const auto fill = [](const Ref<Resource> &p_dialogue, const Array &p_answers) {
		// A copy of the existing list keeps its element type, if it has one, and assign puts the
		// new lines into it.
		Array lines = Array(p_dialogue->get("lines")).duplicate();
		lines.assign(Array::make(line("hi", "Hi!", "", p_answers)));
		p_dialogue->set("lines", lines);
		EXPECT_EQ(ResourceSaver::get_singleton()->save(p_dialogue, p_dialogue->get_path()), OK);
	};
	const char *const miller_path = "user://miller.tres";
	// The files are first saved without lines, because each needs a path before another can point
	// to it. Filling them afterwards closes the circles: the miller asks about himself and the
	// baker, the baker about the miller, and the errand has a step with the miller.
	const Ref<Resource> miller = in_file(dialogue("Miller", Array()), miller_path),
						baker = in_file(dialogue("Baker", Array()), "user://baker.tres"),
						errand = in_file(quest("Errand", Array::make(step("Talk", {{"dialogue", miller}}))),
								"user://errand.tres");
	fill(baker, Array::make(asks_about(miller)));
	fill(miller, Array::make(asks_about(miller, {{"start_quest", errand}}), asks_about(baker)));

	// Reads this file and those it depends on from the disk again. An ordinary load would return
	// the objects still in memory and prove nothing about the files.
	const Variant opened =
			ResourceLoader::get_singleton()->load(miller_path, "", ResourceLoader::CACHE_MODE_REPLACE_DEEP);
	// Follows a path of property names and indexes, such as lines, 0, answers, from one object
	// into the next.
	const auto found = [](Variant p_from, const std::vector<Variant> &p_way) {
		for (const Variant &step : p_way) {
			p_from = p_from.get(step);
		}
		return p_from;
	};
	const Variant answers = found(opened, {"lines", 0, "answers"});
	ASSERT_EQ(Array(answers).size(), 2);
	// Objects are compared by identity, so every way round must lead back to the very miller that
	// was opened and not to a second one that looks the same.
	EXPECT_EQ(found(answers, {0, "condition", "dialogue"}), opened) << "his own";
	EXPECT_EQ(found(answers, {0, "start_quest", "steps", 0, "dialogue"}), opened) << "the quest's";
	const Variant other = found(answers, {1, "condition", "dialogue"});
	EXPECT_EQ(found(other, {"display_name"}), Variant("Baker"));
	EXPECT_EQ(found(other, {"lines", 0, "answers", 0, "condition", "dialogue"}), opened) << "the baker's";
	EXPECT_TRUE(warnings.empty());
}

TEST_F(TalksAndQuestsTest, ATalkFollowsThePlayersLanguage) {
	InFrench game({{"Hello {name}.", "Bonjour {name}."}, {"Farewell, {name}", "Adieu, {name}"}}, false);
	have(dialogue("Greeting",
				 Array::make(line("hello", "Hello {name}.", "", Array::make(answer("Farewell, {name}", ""))))),
			{{"name", "Ann"}});
	// The name goes in after the translation: the text to look up is "Hello {name}." with its
	// braces, and "Hello Ann." would find nothing.
	EXPECT_EQ(words_in(box), "Hello Ann.");
	// The language changes in the middle of a talk, so the line and the answer already on the
	// screen have to be written anew.
	game.speak("fr");
	run(0.05);
	EXPECT_EQ(words_in(box), "Bonjour Ann.");
	ASSERT_EQ(answers_in(box).size(), 1);
	EXPECT_EQ(answers_in(box)[0].get("text"), Variant("Adieu, Ann"));
	machine->call("start");
	run(0.05);
	EXPECT_EQ(words_in(box), "Bonjour Ann.");
	answers_in(box).back().call("emit_signal", "pressed");
	run(0.1);
	EXPECT_EQ(now(), "Silent");
}

TEST_F(TalksAndQuestsTest, AnAnswerStoresWhatIsTyped) {
	// The value before decides the type after. "007" stays text and keeps its zeros where text
	// was, while "7" becomes 7 beside a whole number and 7.0 beside a fraction.
	const std::tuple<Variant, const char *, Variant> cases[] = {{"", "007", "007"},
			{StringName("x"), "007", StringName("007")}, {"", "1.50", "1.50"}, {0, "7", 7}, {0.5, "7", 7.0},
			{false, "true", true}};
	for (const auto &[before, typed, after] : cases) {
		play(Array(), {{"code", before}});
		// Calls the answer's change directly on the machine, so no talk has to be held for it.
		answer("Yes", "", {{"variable", "code"}, {"value", typed}})->call("make_change", machine);
		expect_same(value("code"), after, typed);
	}
}

TEST_F(TalksAndQuestsTest, NothingIsSelectedOnceTheFocusWasReleased) {
	const Ref<Resource> talk =
			dialogue("Guard", Array::make(line("a", "?", "", Array::make(answer("Yes", ""), answer("No", "")))));
	have(talk);
	Node *talker = machine;
	Button *yes = Object::cast_to<Button>(answers_in(box)[0]);
	ASSERT_TRUE(yes->has_focus());
	// The game releases the focus on purpose, and the answers must not fetch it back at once. They
	// get it only after another control has taken it and gone.
	play(Array::make(make("SCGrabFocusAction", {{"release_instead", true}})), {}, yes);
	run(0.1);
	EXPECT_EQ(root->gui_get_focus_owner(), nullptr);
	Button *resume = add<Button>("Resume");
	resume->grab_focus();
	run(0.05);
	memdelete(resume);
	run(0.05);
	EXPECT_TRUE(yes->has_focus()) << "a pause menu has come and gone";
	machine = talker;
}

TEST_F(TalksAndQuestsTest, ThePressThatEndsATalkDoesNothingElse) {
	// Listens on the hero, whom the talk stops. The press that ends the talk also sets him free,
	// so without care he would hear that same press.
	Node *const legs = play(Array::make(make("SCEventOnInputAction", {{"event_name", "jumped"}}),
									make("SCTouchGestureAction", {{"tap_event", "tapped"}})),
			{}, hero);
	const auto tap = [&] {
		finger(0, Vector2(200, 200), true);
		run(0.1);
		finger(0, Vector2(200, 200), false);
		run(0.1);
	};
	const Ref<Resource> talk = dialogue("Guard", Array::make(line("hello", "Go away.", "")));
	have(talk);
	press(KEY_ENTER);
	run(0.1);
	ASSERT_FALSE(is_talking(box));
	have(talk);
	tap();
	ASSERT_FALSE(is_talking(box));
	EXPECT_EQ(heard_by(legs), Words());

	// The next press is heard however soon it comes.
	have(talk);
	// Press and release come in one frame here, so the press that ended the talk is over by the
	// time of the next one, two frames later.
	key(KEY_ENTER, true);
	key(KEY_ENTER, false);
	run(2 * FRAME);
	ASSERT_FALSE(is_talking(box));
	key(KEY_ENTER, true);
	run(FRAME);
	EXPECT_EQ(heard_by(legs), Words{"jumped"});
	key(KEY_ENTER, false);

	// One that a script makes up has no end to wait for.
	have(talk);
	const auto made_up = new_event<InputEventAction>();
	made_up->set_action("ui_accept");
	made_up->set_pressed(true);
	happens(made_up);
	run(0.05);
	ASSERT_FALSE(is_talking(box));
	// A made-up press sends no release by itself, and the engine would hold the action down for
	// good.
	Input::get_singleton()->action_release("ui_accept");
	run(0.1);
	// Reading the events also empties the list, so whatever came until here doesn't count in the
	// last check.
	heard_by(legs);
	press(KEY_ENTER);
	tap();
	EXPECT_EQ(heard_by(legs), (Words{"jumped", "tapped"}));
}

TEST_F(TalksAndQuestsTest, ThePlayerHearsOnlyThePressAfterATalk) {
	const Ref<Resource> longer = dialogue(
								"Guard", Array::make(line("a", "Who goes there?", "b"), line("b", "Go on.", ""))),
						shorter = dialogue("Cat", Array::make(line("a", "Meow.", "")));
	// Its script asks the engine, which knows nothing of talks.
	Node *ears = Object::cast_to<Node>(
			scripted("extends Node\nvar idle := 0\nvar physics := 0\n"
					 "func _process(_delta):\n\tidle += int(Input.is_action_just_pressed('ui_accept'))\n"
					 "func _physics_process(_delta):\n"
					 "\tphysics += int(Input.is_action_just_pressed('ui_accept'))\n"));
	hero->add_child(ears);
	// At the engine's default of 60 physics steps a second, a frame at 20 holds several steps, and
	// at 240 many frames hold none. A press has to be kept from both kinds of callback at each
	// rate.
	for (const int frames : {20, 60, 240}) {
		const auto pass = [&] {
			// Lets 0.15 seconds pass, which is 3, 9 or 36 frames. The bound lies a little lower so
			// that rounding in the sum doesn't add another frame.
			for (double seconds = 0; seconds < 0.149; seconds += 1.0 / frames) {
				engine::iterate(1.0 / frames);
			}
		};
		ears->set("idle", 0);
		ears->set("physics", 0);
		play_states(
				Array::make(state("First", Array::make(talk(longer)), Array::make(transition("FINISHED", "Second"))),
						state("Second", Array::make(talk(shorter)), Array::make(transition("FINISHED", "Silent"))),
						state("Silent", Array())));
		pass();
		const struct {
			const char *words;
			int heard;
		} presses[] = {{"Who goes there?", 0}, {"Go on.", 0}, {"Meow.", 0}, {"", 1}};
		// What should be on the screen before each press and how often the script has heard one
		// after it. The first three presses belong to the two talks, also the one between them;
		// the empty text stands for no talk, where the press is the player's again.
		for (const auto &[words, heard] : presses) {
			EXPECT_EQ(is_talking(box), *words != 0);
			if (*words) {
				EXPECT_EQ(words_in(box), String(words)) << frames;
			}
			key(KEY_ENTER, true);
			pass();
			key(KEY_ENTER, false);
			pass();
			EXPECT_EQ(ears->get("idle"), Variant(heard)) << frames << words;
			EXPECT_EQ(ears->get("physics"), Variant(heard)) << frames << words;
		}
		memdelete(machine);
	}
}

TEST_F(TalksAndQuestsTest, NobodyElseHearsTheTalkThatOneHas) {
	const auto on = [](const char *p_input, int p_when, const char *p_event) {
		return make("SCEventOnInputAction", {{"input_action", p_input}, {"when", p_when}, {"event_name", p_event}});
	};
	enum { PRESSED, RELEASED };
	// This machine isn't below the hero and goes on running during the talk, so its silence must
	// come from the talk keeping the presses to itself.
	Node *const beside = play(Array::make(on("ui_accept", PRESSED, "pressed"), on("ui_accept", RELEASED, "released"),
			on("Mouse: Left Button", PRESSED, "clicked"), make("SCTouchGestureAction", {{"tap_event", "tapped"}})));
	Node *const walker = play(Array::make(make("SCGetInputVectorAction"),
									  make("SCGetActionStrengthAction", {{"input_action", "Pad: Left Stick Left"}})),
			{{"move", Vector2()}});
	// Movement is asked for each frame rather than sent as an event. The stick held at -0.6 must
	// give strength 0.5 throughout, since a talk takes presses only.
	const auto walks = [&] {
		const Vector2 move = walker->call("get_value", "move", Variant());
		const double strength = walker->call("get_value", "strength", Variant());
		return move.distance_to(Vector2(-0.5, 0)) < 0.001 && std::abs(strength - 0.5) < 0.001;
	};
	stick(JOY_AXIS_LEFT_X, -0.6f, 1);
	// The stage itself sends actions.
	Node *const menu = Object::cast_to<Node>(scripted("extends Node\nvar heard := false\n"
													  "func _unhandled_input(event):\n"
													  "\theard = heard or not event is InputEventAction\n"));
	root->add_child(menu);
	// Slow enough that every line needs two presses, one to show it whole and one to read on. Two
	// lines take presses 0 to 3, and press 4 is the first outside the talk.
	box->set("letters_per_second", 10);
	have(dialogue("Guard", Array::make(line("a", "Who goes there?", "b"), line("b", "Oh, it's you again.", ""))));
	run(0.1);
	for (int press = 0; press < 5; press++) {
		EXPECT_EQ(is_talking(box), press < 4);
		for (const bool down : {true, false}) {
			// Even presses are touches and odd ones the key, so each line is shown by a finger and
			// left by Enter.
			press % 2 == 0 ? finger(0, Vector2(200, 200), down) : key(KEY_ENTER, down);
			for (int frame = 0; frame < 9; frame++) {
				run(FRAME);
				EXPECT_TRUE(walks()) << press;
			}
		}
		EXPECT_EQ(menu->get("heard"), Variant(press == 4)) << "neither the press nor its end reaches a menu: " << press;
		// The fifth press is a touch, and it is heard both as a click of the mouse and as a tap.
		EXPECT_EQ(heard_by(beside), press < 4 ? Words() : (Words{"clicked", "tapped"})) << press;
	}
	// Like the mouse mode, the stick's position is kept by the engine and would reach the next
	// test.
	stick(JOY_AXIS_LEFT_X, 0, 1);
}

TEST_F(TalksAndQuestsTest, AnswersAreOfferedAsTheyFit) {
	const Ref<Resource> is_rich = make("SCVariableCondition", {{"variable_name", "coins"}, {"test", 2}, {"value", 10}});
	const Ref<Resource> shop = dialogue("Shop",
			Array::make(line("ask", "What?", "",
					Array::make(answer("Buy", "ask", {{"condition", is_rich}}),
							answer("Who are you?", "ask", {{"only_once", true}}), answer("Bye", "")))));
	have(shop, {{"coins", 3}});
	ASSERT_EQ(answers_in(box).size(), 2);
	// The number counts the answers on offer. With 3 coins "Buy" is left out, so 0 is "Who are
	// you?", which leads back to the same line and isn't offered a second time.
	box->emit_signal("answered", 0);
	idle();
	ASSERT_EQ(answers_in(box).size(), 1) << "asked once is asked";
	EXPECT_EQ(Object::cast_to<Node>(answers_in(box)[0])->get("text"), Variant("Bye"));
	// There is no such answer, and the talk must simply stay where it is.
	box->emit_signal("answered", 7);
	EXPECT_EQ(now(), "Talks");
}

TEST_F(TalksAndQuestsTest, WhateverIsFreedTheRestGoesOn) {
	const Ref<Resource> leaving = dialogue("Leaving",
			Array::make(line("a", "A", "b"),
					line("b", "B", "", Array::make(answer("Away", "c", {{"send_event", "away"}}))),
					line("c", "C", "")));
	have(leaving);
	box->emit_signal("moved_on");
	// This answer both sends an event that leaves the state and names a next line. The event wins:
	// the talk is over before "C", which then doesn't count as said either.
	box->emit_signal("answered", 0);
	EXPECT_EQ(now(), "Gone") << "and the next line isn't said";
	EXPECT_EQ(heard(), Words{"away"});
	EXPECT_FALSE(is_talking(box));
	EXPECT_TRUE(hero->can_process());
	EXPECT_FALSE(holds(SAID, {{"dialogue", leaving}, {"line", "c"}}));

	have(leaving);
	memdelete(machine);
	EXPECT_FALSE(is_talking(box));
	EXPECT_TRUE(hero->can_process());

	have(leaving);
	// Only the box dies. The action can't go on without it and has to finish, otherwise the hero
	// would wait forever.
	memdelete(box);
	idle();
	EXPECT_EQ(now(), "Silent") << "the box is gone";
	EXPECT_TRUE(hero->can_process());

	box = new_box(root);
	have(leaving);
	// Moving takes the box out of the tree and puts it back. The check waits for an idle moment,
	// since only then is it clear whether the box is really gone.
	box->reparent(hero);
	idle();
	EXPECT_EQ(now(), "Talks") << "the box has only moved";

	Node *first = machine;
	have(leaving);
	EXPECT_EQ(first->get("current_state").stringify(), "Silent") << "the second talk takes the box";
	// The displaced talk finishes its state but was not had, so it sends no event.
	EXPECT_EQ(heard_by(first), Words());
	EXPECT_EQ(now(), "Talks");
	EXPECT_FALSE(hero->can_process());
	box->emit_signal("moved_on");
	EXPECT_EQ(words_in(box), "B");
	// The box was moved below the hero above and dies with him, while the machine lives on and has
	// to end its talk.
	memdelete(hero);
	idle();
	EXPECT_EQ(now(), "Silent");
}

TEST_F(TalksAndQuestsTest, AThousandTalksLeaveNothingBehind) {
	const Ref<Resource> short_talk = dialogue("Hi", Array::make(line("a", "Hi", "")));
	const Ref<Resource> weak = made("quest.gd", {});
	const auto talk_once = [&] {
		have(short_talk);
		box->emit_signal("moved_on");
		memdelete(machine);
		idle();
	};
	// One round beforehand, so that whatever the first talk keeps for good is already in the count
	// that the thousand are compared with.
	talk_once();
	const int references = short_talk->get_reference_count();
	for (int i = 0; i < 1000; i++) {
		talk_once();
	}
	EXPECT_EQ(short_talk->get_reference_count(), references);
	// A connection left behind by each talk would add up here and answer later signals for
	// machines long freed.
	EXPECT_EQ(box->get_signal_connection_list("moved_on").size(), 0);
}

TEST_F(TalksAndQuestsTest, AQuestTicksItselfOff) {
	const Ref<Resource> thanks = dialogue("Thanks", Array::make(line("a", "Bring me mushrooms", "")));
	// Only the step whose turn it is can be done: by an event, then by a talk, then by another
	// event. The talk and "eaten" are tried too early below and must change nothing.
	const Ref<Resource> mushrooms = quest("Mushrooms",
			Array::make(step("Find them", {{"event", "found"}}), step("Bring them", {{"dialogue", thanks}}),
					step("Eat", {{"event", "eaten"}})));
	act(START, mushrooms);
	EXPECT_TRUE(holds(QUEST_IS, {{"quest", mushrooms}}));
	EXPECT_TRUE(holds(STEP_IS, {{"quest", mushrooms}, {"status", 2}}));
	const auto have_talk = [&] {
		have(thanks);
		box->emit_signal("moved_on");
	};
	// Each event comes from a new machine without actions, so the quest hears it wherever it is
	// sent.
	const auto send = [&](const char *p_event) {
		play(Array());
		machine->call("send_event", p_event);
	};
	have_talk();
	EXPECT_FALSE(holds(STEP_IS, {{"quest", mushrooms}, {"step", 1}})) << "nothing to bring yet";
	send("eaten");
	send("found");
	EXPECT_TRUE(holds(STEP_IS, {{"quest", mushrooms}, {"step", 0}}));
	EXPECT_TRUE(holds(STEP_IS, {{"quest", mushrooms}, {"step", 1}, {"status", 2}}));
	have_talk();

	// Saved and loaded in a fresh game.
	const String record = "tallowmere_quest Mushrooms";
	const Variant saved = ClassDB::class_call_static("SCMachine", "global_value", record);
	// Setting nothing erases the record, as in a new game, and the quest is back at not begun. The
	// record goes by the quest's title.
	ClassDB::class_call_static("SCMachine", "set_global_value", record, Variant());
	EXPECT_EQ(status_of(mushrooms), 0);
	// The way through JSON turns whole numbers into fractions, and the quest must still read its
	// record. That one more "eaten" completes it shows that the first two steps were kept.
	ClassDB::class_call_static("SCMachine", "set_global_value", record, JSON::parse_string(JSON::stringify(saved)));
	idle();
	send("eaten");
	EXPECT_EQ(status_of(mushrooms), 2);
}

TEST_F(TalksAndQuestsTest, ATalkWhoseLastAnswerLeadsOnCounts) {
	// A talk counts for a step if nothing was left to say. An empty target and one that doesn't
	// exist both end it, giving status 2; "b" is a real line that goes unsaid because "away"
	// leaves the state, so the quest stays at 1. Each case has its own title and thereby its own
	// record.
	const std::tuple<const char *, const char *, int> cases[] = {
			{"Agreed", "", 2}, {"Agreed, with a line that is gone", "missing", 2}, {"Broken off", "b", 1}};
	for (const auto &[title, to_line, status] : cases) {
		const Ref<Resource> deal = dialogue("Deal",
				Array::make(line("a", "Deal?", "", Array::make(answer("Yes", to_line, {{"send_event", "away"}}))),
						line("b", "Wait!", "")));
		const Ref<Resource> errand = quest(title, Array::make(step("Agree", {{"dialogue", deal}})));
		act(START, errand);
		have(deal);
		box->emit_signal("answered", 0);
		EXPECT_EQ(now(), "Gone");
		EXPECT_EQ(status_of(errand), status) << title;
	}
}

TEST_F(TalksAndQuestsTest, AQuestGivesItsRewardOnce) {
	const Ref<Resource> coin = item("Coin"), crown = item("Crown");
	// One coin and a stack of 4 make 5, and the empty entry is passed over. Any second payment
	// would show in these numbers.
	const Ref<Resource> theft = quest("Theft", Array::make(step("Run", {{"event", "away"}})),
			{{"reward", list({coin, crown, Variant(), stack(coin, 4)})}});
	// It has no room left, and a reward isn't lost for that.
	Node *pack = inventory("Pack", hero, {{"slots", 1}, {"starts_with", list({stack(item("Bread"), 1)})}});
	act(START, theft);
	// The last step and somebody who completes the quest, in one frame, twice over.
	play_states(Array::make(state("Running", Array(), Array::make(transition("away", "Safe"))),
			state("Safe", Array::make(make(COMPLETE, {{"quest", theft}})))));
	// The event does the quest's only step and also moves the machine into the state that
	// completes the quest, so two ways to the reward meet.
	machine->call("send_event", "away");
	act(COMPLETE, theft);
	machine->call("send_event", "away");
	idle();
	EXPECT_EQ(held_by(pack), "1 Bread, 5 Coin, 1 Crown");
}

TEST_F(TalksAndQuestsTest, AStepHearsWhatIsSentToEveryMachine) {
	const Ref<Resource> war = quest("War", Array::make(step("Blow the horn", {{"event", "horn"}})));
	act(START, war);
	play(Array::make(make("SCSendEventAction", {{"event_name", "horn"}, {"reach", 2}})));
	EXPECT_EQ(status_of(war), 2);
}

TEST_F(TalksAndQuestsTest, QuestsEndInTheirWays) {
	const Ref<Resource> rescue = quest("Rescue", Array::make(step("Run", {{"event", "there"}})),
			{{"failed_event", "too late"}, {"abandoned_event", "never mind"}});
	play(Array());
	// The quest's own events go out to other machines, and this one was played only to hear them.
	Node *listener = machine;
	act(START, rescue);
	act(FAIL, rescue);
	EXPECT_EQ(status_of(rescue), 3);
	EXPECT_EQ(heard_by(listener), Words{"too late"});
	// A failed quest may be begun again, unlike a completed one, whose status the last start below
	// leaves alone.
	act(START, rescue);
	act(ABANDON, rescue);
	EXPECT_EQ(status_of(rescue), 4);
	EXPECT_EQ(heard_by(listener), Words{"never mind"});
	play(Array::make(make(TRACK, {{"quest", rescue}, {"tracked", false}})));
	EXPECT_FALSE(script("quests.gd")->call("is_tracked", rescue));
	act(COMPLETE, rescue);
	act(START, rescue);
	EXPECT_EQ(status_of(rescue), 2) << "done stays done";
}

TEST_F(TalksAndQuestsTest, LoadingAGameUndoesWhatCameSince) {
	const Ref<Resource> rats = quest("Rats", Array()), chat = dialogue("Chat", Array::make(line("a", "Nice day", "")));
	const Settings said = {{"dialogue", chat}, {"line", "a"}};
	const auto play_on = [&] {
		act(COMPLETE, rats);
		have(chat);
		box->emit_signal("moved_on");
	};
	// Both lambdas hold this variable by reference, so giving it another path later redirects
	// saving and loading alike.
	const char *file = "user://tallowmere/talks.json";
	const auto save = [&](const Array &p_variables) {
		play(Array(), {{"score", 1}, {"volume", 5}});
		// An empty list saves everything, including quests and what was said. A list of names
		// saves just those variables.
		const Ref<Resource> saving = make("SCSaveGameAction", {{"variables", p_variables}});
		ASSERT_TRUE(saving->call("_save", machine, file));
	};
	const auto load = [&] {
		play(Array(), {{"score", 1}, {"volume", 5}});
		ASSERT_TRUE(make("SCSaveGameAction")->call("_load", machine, file));
	};
	save(Array());
	play_on();
	load();
	// The file was written before the quest was completed and the line said, so loading must take
	// back both.
	EXPECT_EQ(status_of(rats), 0);
	EXPECT_FALSE(holds(SAID, said));
	// The player's options alone say nothing of quests.
	file = "user://tallowmere/options.json";
	save(Array::make("volume"));
	play_on();
	load();
	// The file with the volume alone carries no quests, and loading it must not be mistaken for a
	// game in which none was begun.
	EXPECT_EQ(status_of(rats), 2);
	EXPECT_TRUE(holds(SAID, said));
}
