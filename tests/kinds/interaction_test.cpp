// Interaction and its prompt.
#include "creature_stage.h"
#include "in_french.h"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/label3d.hpp>

#include <map>

using namespace stage;

namespace {

// Plays the interaction action on a player's machine and reads what comes of it: the state of the
// things used, the variable near, the warnings and the prompt under root. Usable things are made
// by chest() or by hand, each with a machine that leaves its first state on USED. chest() and
// player() both go through play_states, which points the shared machine at the newest one, so
// value() and machine mean the player only while the player was made last. A key press or a moved
// node shows its effect after frames have been run, so the tests run some before they look.
class InteractionTest : public CreatureStage {
protected:
	/// Closed, until it is used.
	Node *chest(const char *p_name, const Variant &p_place, const Settings &p_variables = {}) {
		const bool is_flat = p_place.get_type() == Variant::VECTOR2;
		Node *made = creature(is_flat ? "Node2D" : "Node3D", p_place, p_name);
		made->add_to_group("usable");
		play_states(
				Array::make(state("Closed", Array(), Array::make(transition("USED", "Open"))), state("Open", Array())),
				p_variables, made);
		return made;
	}
	// Goes through the child called Machine and not through the shared machine, which by then is
	// mostly the player's. The thing must still be alive.
	static std::string state_of(Node *p_chest) {
		return p_chest->get_node_or_null("Machine")->get("current_state").stringify().utf8().get_data();
	}
	Node *player(const Variant &p_place, const Settings &p_settings = {}) {
		const bool is_flat = p_place.get_type() == Variant::VECTOR2;
		Node *made = creature(is_flat ? "Node2D" : "Node3D", p_place, "Player");
		// The caller's settings go behind the defaults, so that a name given twice ends with the
		// caller's value: with Key: M added, the prompt reads M and not E.
		Settings settings = {{"input_action", "Key: E"}, {"reach", is_flat ? 64 : 2}, {"store_in", "near"}};
		settings.insert(settings.end(), p_settings.begin(), p_settings.end());
		// Stop leaves the state that holds the action and Go enters it again, so a test can end
		// the action without freeing the player. The variable near starts as null because store_in
		// writes to it.
		play_states(Array::make(state("Playing", Array::make(make("SCInteractionAction", settings)),
										Array::make(transition("Stop", "Idle"))),
							state("Idle", Array(), Array::make(transition("Go", "Playing")))),
				{{"near", Variant()}}, made);
		return made;
	}
	void press() {
		// Down and up each get a frame of their own, so one press takes two frames and leaves the
		// key released for the next one. Both key codes are set, so it doesn't matter which of
		// them the binding compares.
		for (const bool down : {true, false}) {
			Ref<InputEventKey> event;
			event.instantiate();
			event->set_keycode(KEY_E);
			event->set_physical_keycode(KEY_E);
			event->set_pressed(down);
			Input::get_singleton()->parse_input_event(event);
			run(FRAME);
		}
	}
	// Null when there is no Prompt or when it is of another class, so a test in 3D has to ask for
	// Label3D.
	template <typename L = Label>
	L *label() {
		return Object::cast_to<L>(root->get_node_or_null("Prompt"));
	}
};

TEST_F(InteractionTest, AsksInThePlayersLanguage) {
	// The sentence and the words that fill {what} are separate entries, so both have to be
	// translated before they are put together.
	InFrench game(
			{{"to open {what}", "pour ouvrir {what}"}, {"the gate", "le portail"}, {"to use", "pour utiliser"}}, false);
	chest("Chest", Vector2(10, 0), {{"prompt", "to open {what}"}, {"what", "the gate"}});
	player(Vector2());
	run(2 * FRAME);
	EXPECT_EQ(label()->get_text(), "E to open the gate");
	game.speak("fr");
	run(FRAME);
	EXPECT_EQ(label()->get_text(), "E pour ouvrir le portail");
	// The opened chest has no transition on USED any more. That leaves the lever, just as far away
	// at 10, and since it has no prompt variable the default words are shown.
	press();
	chest("Lever", Vector2(0, 10));
	run(2 * FRAME);
	EXPECT_EQ(label()->get_text(), "E pour utiliser");
}

TEST_F(InteractionTest, FindsThePromptInATemplateThatTheThingRuns) {
	Node *villager = chest("Villager", Vector2(10, 0));
	const Ref<Resource> talk = make("SCRunTemplateAction");
	talk->set("template", design(Array::make(state("Calm", Array())), Array::make(variable("prompt", "to talk"))));
	// Neither of the villager's machines has a variable called prompt. The words can only come
	// from the template that the second one runs.
	play_states(Array::make(state("Living", Array::make(talk))), {}, villager);
	player(Vector2());
	run(2 * FRAME);
	EXPECT_EQ(label()->get_text(), "E to talk");
}

TEST_F(InteractionTest, OffersTheNearestThingThatWouldReact) {
	// With a reach of 64, Next lies exactly on the edge and still counts, while Far at 65 never
	// does, even when it is the last one closed.
	Node *near = chest("Near", Vector2(10, 0)), *next = chest("Next", Vector2(0, 64), {{"prompt", "to open"}});
	chest("Far", Vector2(65, 0));
	player(Vector2());
	run(2 * FRAME);
	EXPECT_EQ(value("near"), Variant(near));
	ASSERT_TRUE(label());
	EXPECT_EQ(label()->get_text(), "E to use");
	EXPECT_TRUE(label()->is_visible());
	press();
	EXPECT_EQ(state_of(near), "Open");
	EXPECT_EQ(state_of(next), "Closed") << "one press opens one chest";
	run(FRAME);
	EXPECT_EQ(value("near"), Variant(next));
	EXPECT_EQ(label()->get_text(), "E to open");
	press();
	EXPECT_EQ(state_of(next), "Open");
	run(FRAME);
	// With nothing left to use, the variable goes back to null and the label is only hidden. It
	// goes away once the state is left, which Stop does below.
	EXPECT_EQ(value("near"), Variant());
	EXPECT_FALSE(label()->is_visible());
	machine->call("send_event", "Stop");
	run(FRAME);
	EXPECT_FALSE(label());
}

TEST_F(InteractionTest, AsksNobodyWhoIsHeldStill) {
	Node *sign = creature("Node2D", Vector2(10, 0), "Sign");
	sign->add_to_group("usable");
	play_states(Array::make(state("Hangs", Array(), Array::make(transition("USED", "Is Read"))),
						state("Is Read", Array::make(make("SCPauseGameAction")))),
			{}, sign);
	player(Vector2());
	run(2 * FRAME);
	ASSERT_TRUE(label());
	EXPECT_TRUE(label()->is_visible());
	// The press sends the sign into a state that pauses the tree, so the prompt has to hide
	// although the player's state was not left.
	press();
	ASSERT_TRUE(tree->is_paused());
	EXPECT_FALSE(label()->is_visible());
	ClassDB::class_call_static("SCPauseGameAction", "resume", tree);
}

TEST_F(InteractionTest, FloatsOverWhatIsSeenOfTheThing) {
	Node *plain = chest("Plain", Vector3(1, 0, 0));
	player(Vector3());
	run(3 * FRAME);
	ASSERT_TRUE(label<Label3D>());
	EXPECT_NEAR(label<Label3D>()->get_global_position().y, 1.35, 0.001);
	machine->call("send_event", "Stop");
	run(FRAME);
	EXPECT_FALSE(label<Label3D>());
	memdelete(plain);
	EXPECT_EQ(warnings.size(), 0u);
}

/// What players read over things, by its height in pixels.
template <typename L, typename F>
std::map<float, std::string> read_by_height(Node *p_root, F &&p_height) {
	// Texts at the same height are strung together, so two prompts lying on each other would read
	// "E to useE to use" and fail the comparison.
	std::map<float, std::string> read;
	for (int i = 0; i < p_root->get_child_count(); i++) {
		if (L *label = Object::cast_to<L>(p_root->get_child(i)); label && label->is_visible()) {
			read[p_height(label)] += label->get_text().utf8().get_data();
		}
	}
	return read;
}

TEST_F(InteractionTest, PlayersAtTheSameThingReadTheirOwnKeys) {
	for (const Variant &place : {Variant(Vector2()), Variant(Vector3())}) {
		Node *box = chest("Chest", place), *first = player(place),
			 *second = player(place, {{"input_action", "Key: M"}}), *third = player(place);
		run(3 * FRAME);
		// In 2D y grows downwards, so it is negated; a Label3D's offset grows upwards already.
		// Either way the first entry is the lowest row. The first and third player share a key, so
		// three players make two rows.
		const auto read = place.get_type() == Variant::VECTOR2
				? read_by_height<Label>(root, [](Label *label) { return -label->get_global_position().y; })
				: read_by_height<Label3D>(root, [](Label3D *label) { return label->get_offset().y; });
		ASSERT_EQ(read.size(), 2u) << "one row for each key";
		EXPECT_EQ(read.begin()->second, "E to use");
		EXPECT_EQ(read.rbegin()->second, "M to use");
		EXPECT_GT(read.rbegin()->first - read.begin()->first, 30) << "which don't lie over each other";
		for (Node *each : {box, first, second, third}) {
			memdelete(each);
		}
		run(FRAME);
	}
}

TEST_F(InteractionTest, WritesOnTheDesignersLabel) {
	Label *shown = add<Label>("Words");
	chest("Chest", Vector2(10, 0));
	Node *hero = player(Vector2(), {{"prompt_path", "../../Words"}});
	run(FRAME);
	EXPECT_EQ(shown->get_text(), "E to use");
	EXPECT_TRUE(shown->is_visible());
	set_node_position(hero, Vector2(500, 0));
	run(FRAME);
	EXPECT_FALSE(shown->is_visible());
	set_node_position(hero, Vector2());
	run(FRAME);
	// No frame is run after this: leaving the state hides the label at once. The label belongs to
	// the scene, so it is hidden and not freed.
	machine->call("send_event", "Stop");
	EXPECT_FALSE(shown->is_visible());
	EXPECT_FALSE(label());
}

TEST_F(InteractionTest, ThePressThatLedHereUsesNothing) {
	Node *box = chest("Chest", Vector2(10, 0));
	Node *hero = creature("Node2D", Vector2(), "Player");
	const Ref<Resource> key = make("SCInputCondition", {{"input_action", "Key: E"}});
	// The press that sends Go is still down when Playing is entered, and the action there listens
	// to the same key. Only a second press may open the chest.
	const Ref<Resource> check =
			make("SCCheckAction", {{"condition", key}, {"true_event", "Go"}, {"run_mode", EVERY_FRAME}});
	const Ref<Resource> use = make("SCInteractionAction", {{"input_action", "Key: E"}, {"reach", 64}});
	play_states(Array::make(state("Reading", Array::make(check), Array::make(transition("Go", "Playing"))),
						state("Playing", Array::make(use))),
			{}, hero);
	run(FRAME);
	press();
	EXPECT_EQ(machine->get("current_state").stringify(), "Playing");
	EXPECT_EQ(state_of(box), "Closed");
	press();
	EXPECT_EQ(state_of(box), "Open");
}

TEST_F(InteractionTest, TheKeyThatShutsAChestDoesNotOpenItAgain) {
	// Both machines listen to the same key. A press that opens must not also reach Shut, and a
	// press that shuts must not find a closed chest to use, so each press may change the state
	// once.
	const Ref<Resource> key = make("SCEventOnInputAction", {{"input_action", "Key: E"}, {"event_name", "Shut"}});
	const Array states = Array::make(state("Closed", Array(), Array::make(transition("USED", "Open"))),
			state("Open", Array::make(key), Array::make(transition("Shut", "Closed"))));
	const auto new_chest = [&] {
		Node *made = creature("Node2D", Vector2(10, 0), "Chest");
		made->add_to_group("usable");
		play_states(states, {}, made);
		return made;
	};
	// Whoever stands further up in the scene hears of the key first.
	for (const bool is_chest_first : {true, false}) {
		Node *box = is_chest_first ? new_chest() : nullptr, *hero = player(Vector2());
		box = box ? box : new_chest();
		run(2 * FRAME);
		for (const char *now : {"Open", "Closed", "Open", "Closed"}) {
			press();
			EXPECT_EQ(state_of(box), now) << is_chest_first;
		}
		memdelete(hero);
		memdelete(box);
	}
}

TEST_F(InteractionTest, SaysOnceWhatIsMissing) {
	struct Case {
		Settings settings;
		const char *warning;
	};
	Node *sign = creature("Node2D", Vector2(5, 0), "Sign");
	sign->add_to_group("signs");
	const Case cases[] = {{{{"usable_group", ""}}, "Interaction on Machine: nothing is picked under Usable Group"},
			{{{"prompt_path", "nowhere"}}, "Interaction on Machine: there is no Label at Prompt"},
			{{{"usable_group", "signs"}},
					"Interaction on Machine: Sign is in signs but has no machine, so pressing E cannot tell it"}};
	// 0.2 seconds are many frames, yet only one warning may come of them. Clearing the list first
	// keeps the count to this case.
	for (const Case &each : cases) {
		warnings.clear();
		Node *hero = player(Vector2(), each.settings);
		run(0.2);
		ASSERT_EQ(warnings.size(), 1u) << each.warning;
		EXPECT_NE(warnings[0].find(each.warning), std::string::npos) << warnings[0];
		memdelete(hero);
	}
	expect_summaries({{"SCInteractionAction", {{"usable_group", ""}}, "Pick what can be used"},
			{"SCInteractionAction", {{"input_action", "Key: E"}},
					"Use the nearest usable in reach with Key: E, sending USED"}});
}

TEST_F(InteractionTest, WhatIsUsedMayFreeAnybody) {
	for (const int victim : {0, 1, 2}) {
		// The order of the declarators matters: boxes takes the chest's machine before player()
		// points machine at the hero's, which is the third victim.
		Node *box = chest("Chest", Vector2(10, 0)), *boxes = machine, *hero = player(Vector2());
		run(FRAME);
		Node *victims[] = {box, hero, machine};
		// The victim is freed inside the signal, while the press is still being handled. ONE_SHOT
		// keeps the callback from freeing it twice.
		boxes->connect("event_sent", doing([&] { memdelete(victims[victim]); }), Object::CONNECT_ONE_SHOT);
		press();
		run(FRAME);
		EXPECT_EQ(label() && label()->is_visible(), false) << victim;
		// Asked for by name, since box or hero may already point to a freed node.
		for (const char *left : {"Chest", "Player"}) {
			if (Node *node = root->get_node_or_null(left)) {
				memdelete(node);
			}
		}
		run(FRAME);
	}
}

} // namespace
