// Words on the screen: written, kept up to date, revealed a letter at a time and read back, and answers to choose from.
#include "in_french.h"
#include "kind_stage.h"
#include "pressing.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/center_container.hpp>
#include <godot_cpp/classes/font.hpp>
#include <godot_cpp/classes/grid_container.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/style_box.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <cmath>

using namespace stage;

class WordsTest : public KindStage {
protected:
	static constexpr const char *SET = "SCSetTextAction", *GET = "SCGetTextAction", *CHOICES = "SCShowChoicesAction";
	Label *label = nullptr;

	void SetUp() override {
		KindStage::SetUp();
		label = add<Label>("Label");
	}
	Ref<Resource> sets(const Settings &p_settings) {
		Settings all = {{"node_path", NodePath("/root/Label")}};
		all.insert(all.end(), p_settings.begin(), p_settings.end());
		return make(SET, all);
	}
	static Words words_in(Node *p_box) {
		Words all;
		for (const Variant &child : Array(p_box->get_children())) {
			const Node *node = Object::cast_to<Node>(child);
			if (node->is_class("Button") && !node->is_queued_for_deletion()) {
				all.push_back(String(node->get("text")).utf8().get_data());
			}
		}
		return all;
	}
	void press(Node *p_box, int p_answer) { p_box->get_child(p_answer)->emit_signal("pressed"); }
};

TEST_F(WordsTest, AMenuIsAsWideAsItsWordsUpToAQuarterOfTheScreen) {
	const auto lines_in = [](const Button *p_button) {
		const double border = p_button->get_theme_stylebox("normal")->get_minimum_size().y;
		const double line = p_button->get_theme_font("font")->get_height(p_button->get_theme_font_size("font_size"));
		return std::lround((p_button->get_size().y - border) / line);
	};
	const Array choices = Array::make("New Game", "Go to bed early, since tomorrow is another day");
	for (const double width : {0, 160}) {
		CenterContainer *const middle = memnew(CenterContainer);
		middle->set_anchors_preset(Control::PRESET_FULL_RECT);
		root->add_child(middle);
		PanelContainer *const panel = add<PanelContainer>("Panel", width == 0 ? (Node *)middle : root);
		VBoxContainer *const box = add<VBoxContainer>("Box", panel);
		panel->set_size(Vector2(width, 40));
		play(Array::make(make(CHOICES, {{"box_path", NodePath("../Box")}, {"choices", choices}})), {}, panel);
		run(0.1);
		const Array buttons = box->find_children("*", "Button", true, false);
		ASSERT_EQ(buttons.size(), 2);
		if (width == 0) {
			EXPECT_EQ(lines_in(Object::cast_to<Button>(buttons[0])), 1);
			EXPECT_EQ(lines_in(Object::cast_to<Button>(buttons[1])), 2);
		} else {
			EXPECT_EQ(panel->get_size().x, width) << "as wide as the designer wants it";
		}
		memdelete(panel);
		memdelete(middle);
	}
}

TEST_F(WordsTest, TheirLines) {
	expect_summaries({
			{SET, {}, "Self says \"Score: {score}\""},
			{SET, {{"text", "One\nTwo"}, {"reveal_seconds", 2}}, "Self says \"One / Two\", typed out over 2 s"},
			{SET, {{"text", ""}, {"reveal_seconds", 2}}, "Clear Self"},
			{SET, {{"text_variable", "line"}}, "Self says [line]"},
			{GET, {{"store_in", "player"}}, "player = Self's text"},
			{CHOICES, {}, "Pick the answers to offer"},
			{CHOICES, {{"choices", Array::make("Yes", "No")}}, "Choose: Yes / No"},
			{CHOICES, {{"list_variable", "saves"}}, "Choose one of saves"},
	});
	expect_shown({{SET, {}, "node_path text text_variable reveal_seconds"},
			{SET, {{"reveal_seconds", 1}}, "node_path text text_variable reveal_seconds skip_input"}});
}

TEST_F(WordsTest, WhatTheyComplainAbout) {
	add<LineEdit>("Edit");
	add<Node2D>("Picture");
	const auto at = [](const char *p_node, const Settings &p_more = {}) {
		Settings all = {{"node_path", NodePath(p_node)}, {"run_mode", 0}};
		all.insert(all.end(), p_more.begin(), p_more.end());
		return all;
	};
	expect_complaints({
			{SET, at("/root/No"), "Set Text on Machine: there is no node at No to write on."},
			{SET, at("/root/Picture"), "Set Text on Machine: Picture has no words to show."},
			{SET, at("/root/Edit"), "Set Text on Machine: {score} stays as it is, since the machine has no variable"},
			{SET, at("/root/Edit", {{"text", "Hm"}, {"reveal_seconds", 1}}),
					"Set Text on Machine: Edit shows all its words at once,"},
			{GET, at("/root/No"), "Get Text on Machine: there is no node at No to read."},
			{GET, at("/root/Picture"), "Get Text on Machine: Picture has no words to read."},
			{GET, at("/root/Edit"), "Get Text on Machine: Store In is empty,"},
			{GET, at("/root/Edit", {{"store_in", "n"}}), "Get Text on Machine: n holds an int,", {{"n", 3}}},
			{CHOICES, {{"box_path", NodePath("/root/No")}}, "Show Choices on Machine: there is no node at No"},
			{CHOICES, {}, "Show Choices on Machine has no answers to offer,"},
			{CHOICES, {{"list_variable", "n"}}, "Show Choices on Machine: n holds an int, not an Array,", {{"n", 3}}},
	});
	const auto choose_in = [&](Node *p_box) {
		warnings.clear();
		play(Array::make(make(CHOICES, {{"choices", Array::make("Buy", "Leave")}})), {}, p_box);
		return warnings;
	};
	EXPECT_EQ(choose_in(add<Node2D>("Smith")),
			Words{"Smith lays nothing out, so the answer buttons lie on top of one another. Pick a VBoxContainer or an "
				  "HBoxContainer under Box."});
	EXPECT_EQ(choose_in(add<PanelContainer>("Panel")).size(), 1u) << "it is for a single thing";
	EXPECT_EQ(choose_in(add<GridContainer>("Shop")), Words());
}

TEST_F(WordsTest, APauseThatNobodyCanEndIsTold) {
	Node *box = add<VBoxContainer>("Box");
	const Ref<Resource> ask = make(CHOICES, {{"choices", Array::make("Yes")}, {"box_path", box->get_path()}});
	for (const bool keeps_running : {false, true}) {
		const Ref<Resource> pause = make("SCPauseGameAction");
		pause->set("keep_running_path", keeps_running ? box->get_path() : NodePath());
		for (const Array &actions : {Array::make(ask, pause), Array::make(pause, ask)}) {
			warnings.clear();
			play(actions);
			run(0.1);
			EXPECT_EQ(warnings,
					keeps_running ? Words()
								  : Words{"Show Choices on Machine: the game is paused, and Box with it, so nobody can "
										  "answer and it stays paused. Pick Box, or the menu that it is in, under Keep "
										  "Running Path in Pause Game."});
			ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
			memdelete(machine);
		}
	}
}

TEST_F(WordsTest, AScoreBoardFollowsItsScore) {
	play(Array::make(sets({})), {{"score", 3}});
	EXPECT_EQ(label->get_text(), "Score: 3");
	set_value("score", 1250);
	EXPECT_EQ(label->get_text(), "Score: 1250");
	EXPECT_FALSE(machine->is_processing()) << "nobody asks in each frame";
	play(Array::make(sets({{"text_variable", "line"}})), {{"line", "I am {target}"}}, label);
	EXPECT_EQ(label->get_text(), "I am Label");
}

TEST_F(WordsTest, AKeyStandsForALineWithAScoreInAnyLanguage) {
	InFrench game({{"COINS", "Sous : {coins}"}, {"PLAY", "Jouer"}}, true);
	play(Array::make(sets({{"text", "COINS"}})), {{"coins", 1}});
	EXPECT_EQ(label->get_text(), "Sous : 1");
	set_value("coins", 2);
	EXPECT_EQ(label->get_text(), "Sous : 2");
	play(Array::make(sets({{"text", "PLAY"}})));
	EXPECT_EQ(label->get_text(), "PLAY") << "the engine translates it, also into the next language";
}

TEST_F(WordsTest, NamesAreTranslatedWithinALine) {
	InFrench game({{"You buy {it}.", "Tu achètes {it}."}, {"Rope", "Corde"}}, true);
	const Settings variables = {{"it", Array::make("Rope", 2)}, {"name", "Rope"}};
	play(Array::make(sets({{"text", "You buy {it}."}})), variables);
	EXPECT_EQ(label->get_text(), String::utf8("Tu achètes Corde, 2."));
	play(Array::make(sets({{"text", "{name}"}})), variables);
	EXPECT_EQ(label->get_text(), "Rope") << "the engine translates it";
	EXPECT_EQ(after("SCFormatStringAction", {{"text", "It's {name}"}, {"store_in", "it"}},
					  {{"it", ""}, {"name", "Rope"}}, "it"),
			Variant("It's Rope"))
			<< "the game compares it";
}

TEST_F(WordsTest, ALineAppearsInItsTimeAndNeverStaysCutOff) {
	for (const int frames : {20, 60, 240}) {
		play_states(Array::make(
				state("Talks", Array::make(sets({{"text", "Hello"}, {"reveal_seconds", 2}, {"run_mode", 0}})),
						Array::make(transition("FINISHED", "Silent"))),
				state("Silent", Array())));
		for (int i = 0; i < frames; i++) {
			idle(1.0 / frames);
		}
		EXPECT_NEAR(label->get_visible_ratio(), 0.5, 0.06);
		for (int i = 0; i < frames + 2; i++) {
			idle(1.0 / frames);
		}
		EXPECT_EQ(label->get_visible_ratio(), 1.0f);
		EXPECT_EQ(machine->get("current_state").stringify(), "Silent");
		memdelete(machine);
	}
	play(Array::make(sets({{"text", "Left in the middle"}, {"reveal_seconds", 2}})));
	idle(0.5);
	memdelete(machine);
	EXPECT_LT(label->get_visible_ratio(), 0.5f);
	play(Array::make(sets({{"text", "Next"}})));
	EXPECT_EQ(label->get_visible_ratio(), 1.0f);

	play(Array::make(sets({{"text", "Long"}, {"reveal_seconds", 9}, {"skip_input", "Any Key or Button"}})));
	idle();
	Ref<InputEventKey> key;
	key.instantiate();
	key->set_keycode(KEY_A);
	key->set_physical_keycode(KEY_A);
	key->set_pressed(true);
	Input::get_singleton()->parse_input_event(key);
	idle();
	EXPECT_EQ(label->get_visible_ratio(), 1.0f);
	EXPECT_TRUE(machine->call("is_finished", 0));
}

TEST_F(WordsTest, WordsAreReadAsTheyAreShown) {
	RichTextLabel *rich = add<RichTextLabel>("Rich");
	rich->set_use_bbcode(true);
	rich->set_text("[b]Hi[/b] there");
	const auto read = [&](const char *p_node, const Variant &p_held) {
		return after(GET, {{"node_path", NodePath(p_node)}, {"store_in", "it"}}, {{"it", p_held}}, "it");
	};
	EXPECT_EQ(read("/root/Rich", ""), Variant("Hi there"));
	label->set_text("Name");
	expect_same(read("/root/Label", StringName("x")), StringName("Name"), "as the variable's kind");
	// A name that is written back while it is typed.
	LineEdit *edit = add<LineEdit>("Edit");
	play(Array::make(
				 make(GET, {{"node_path", NodePath("/root/Edit")}, {"store_in", "player"}, {"run_mode", EVERY_FRAME}}),
				 make(SET, {{"node_path", NodePath("/root/Edit")}, {"text", "{player}"}})),
			{{"player", ""}});
	for (const char *letter : {"A", "n", "n", "e"}) {
		edit->insert_text_at_caret(letter);
		idle();
	}
	EXPECT_EQ(edit->get_text(), "Anne");
}

TEST_F(WordsTest, AnswersThatAPauseHoldsLeaveTheFocusToItsMenu) {
	VBoxContainer *box = add<VBoxContainer>("Box");
	Button *menu = add<Button>("Resume");
	menu->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	menu->grab_focus();
	tree->set_pause(true);
	play(Array::make(make(CHOICES, {{"box_path", NodePath("/root/Box")}, {"choices", Array::make("Buy", "Sell")}})));
	run(0.05);
	ASSERT_EQ(box->get_child_count(), 2);
	EXPECT_TRUE(menu->has_focus());
	tree->set_pause(false);
	menu->hide();
	run(0.05);
	EXPECT_TRUE(Object::cast_to<Button>(box->get_child(0))->has_focus());
}

TEST_F(WordsTest, OneAnswerIsPicked) {
	VBoxContainer *box = add<VBoxContainer>("Box");
	add<Label>("Question", box);
	add<Button>("Old", box);
	const Ref<Resource> ask = make(CHOICES,
			{{"box_path", NodePath("/root/Box")}, {"choices", Array::make("Buy {thing}", "Sell", "Leave")},
					{"events", Array::make("buy", "", "leave")}, {"any_answer_event", "any"},
					{"store_choice_in", "number"}, {"store_words_in", "said"}});
	const Settings variables = {{"thing", "bread"}, {"number", 0}, {"said", ""}};
	play(Array::make(ask), variables);
	idle();
	EXPECT_EQ(words_in(box), (Words{"Buy bread", "Sell", "Leave"}));
	EXPECT_TRUE(Object::cast_to<Button>(box->get_child(1))->has_focus());
	press(box, 3);
	press(box, 3);
	press(box, 1);
	EXPECT_EQ(heard(), (Words{"leave", "any"})) << "a second click in the same frame";
	EXPECT_EQ(value("number"), Variant(3));
	EXPECT_EQ(value("said"), Variant("Leave"));
	EXPECT_TRUE(machine->call("is_finished", 0));
	idle();
	EXPECT_EQ(box->get_child_count(), 1) << "the question stays";

	// An answer that leads out of the state, and a click after that.
	play_states(Array::make(state("Asks", Array::make(ask), Array::make(transition("buy", "Buys"))),
						state("Buys", Array())),
			variables);
	Node *button = box->get_child(1);
	press(box, 1);
	button->emit_signal("pressed");
	EXPECT_EQ(heard(), Words{"buy"});
}

// Two heroes share a menu, or a pause menu comes over a crossroads.
TEST_F(WordsTest, AnswersComeBackWhenAnotherQuestionHadTakenTheirBox) {
	VBoxContainer *box = add<VBoxContainer>("Box");
	const auto ask = [&](const Array &p_choices, const char *p_row_button) {
		play(Array::make(make(CHOICES,
				{{"box_path", box->get_path()}, {"choices", p_choices}, {"any_answer_event", "any"},
						{"row_button", p_row_button}})));
		return machine;
	};
	for (const bool is_paused : {false, true}) {
		Node *const road = ask(Array::make("Left", "Right"), is_paused ? "?" : "");
		run(0.05);
		tree->set_pause(is_paused);
		ask(Array::make("Resume"), "");
		run(0.05);
		EXPECT_EQ(words_in(box), Words{"Resume"});
		press(box, 0);
		tree->set_pause(false);
		run(0.05);
		const Array answers = box->find_children("Choice?", "Button", true, false);
		ASSERT_EQ(answers.size(), 2) << is_paused;
		EXPECT_FALSE(road->is_processing()) << "nobody looks in each frame";
		Object::cast_to<Node>(answers[0])->emit_signal("pressed");
		EXPECT_EQ(heard_by(road), Words{"any"}) << is_paused;
		run(0.05);
		EXPECT_EQ(box->get_child_count(), 0) << is_paused;
	}
	ask(Array::make("Left", "Right"), "");
	for (const Variant &answer : Array(box->get_children())) {
		Object::cast_to<Node>(answer)->queue_free();
	}
	run(0.05);
	EXPECT_EQ(box->get_child_count(), 0) << "the game has thrown them out";
}

TEST_F(WordsTest, AnAnswerIsPickedWithAGamepad) {
	play(Array::make(make(CHOICES,
			{{"box_path", add<VBoxContainer>("Box")->get_path()}, {"choices", Array::make("Buy", "Leave")},
					{"events", Array::make("buy", "leave")}})));
	idle();
	pad_button(JOY_BUTTON_A, true);
	pad_button(JOY_BUTTON_A, false);
	EXPECT_EQ(heard(), Words{"buy"});
}

TEST_F(WordsTest, AnswersFollowThePlayersLanguage) {
	InFrench game({{"Buy {thing}", "Acheter {thing}"}}, true);
	VBoxContainer *box = add<VBoxContainer>("Box");
	const Ref<Resource> ask = make(CHOICES,
			{{"box_path", NodePath("/root/Box")}, {"choices", Array::make("Buy {thing}", "Leave")},
					{"store_words_in", "said"}});
	play(Array::make(ask), {{"thing", 7}, {"said", ""}});
	EXPECT_EQ(words_in(box), (Words{"Acheter 7", "Leave"}));
	for (const char *language : {"en", "fr"}) {
		game.speak(language);
		run(0.05);
		EXPECT_EQ(words_in(box)[0], language == std::string("fr") ? "Acheter 7" : "Buy 7");
	}
	press(box, 0);
	EXPECT_EQ(value("said"), Variant("Buy 7")) << "the game compares it";
}

TEST_F(WordsTest, EachItemOfAListIsAnAnswerWithASmallButton) {
	VBoxContainer *box = add<VBoxContainer>("Box");
	const Settings settings = {{"box_path", NodePath("/root/Box")}, {"list_variable", "saves"},
			{"row_button", "Delete"}, {"row_button_event", "delete"}, {"any_answer_event", "load"},
			{"store_choice_in", "number"}, {"store_words_in", "name"}};
	play(Array::make(make(CHOICES, settings)), {{"saves", Array::make("{one}", label)}, {"number", 0}, {"name", ""}});
	ASSERT_EQ(box->get_child_count(), 2);
	EXPECT_EQ(box->get_child(0)->get_child(0)->get("text"), Variant("{one}"));
	EXPECT_EQ(box->get_child(1)->get_child(0)->get("text"), Variant("Label")) << "a node's name";
	box->get_child(0)->get_child(1)->emit_signal("pressed");
	EXPECT_EQ(heard(), Words{"delete"});
	EXPECT_EQ(value("name"), Variant("{one}"));
	play(Array::make(make(CHOICES, settings)), {{"saves", Array()}});
	EXPECT_TRUE(machine->call("is_finished", 0));
	// A panel that is hidden takes no input, nor does what is in it.
	box->set_focus_behavior_recursive(Control::FOCUS_BEHAVIOR_DISABLED);
	play(Array::make(make(CHOICES, settings)), {{"saves", Array::make("one")}});
	idle();
	EXPECT_TRUE(warnings.empty());
}

TEST_F(WordsTest, AnAnswerIsAsWideAsItsWordsInAnyLanguage) {
	InFrench game({{"Back", "Retour au commencement"}}, false);
	root->set_size(Vector2i(1152, 648));
	VBoxContainer *box = add<VBoxContainer>("Box");
	play(Array::make(make(CHOICES, {{"box_path", NodePath("/root/Box")}, {"choices", Array::make("Back")}})));
	run(0.05);
	const Vector2 before = box->get_size();
	game.speak("fr");
	run(0.05);
	EXPECT_GT(box->get_size().x, before.x);
	EXPECT_EQ(box->get_size().y, before.y) << "no second line";
}
