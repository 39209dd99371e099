// What Show Choices does while a machine runs.
//
// The buttons are listened to until one is pressed or the state is left, and not a click longer: of two within one frame
// the second would sell the same thing again. Another question may clear the box for its own answers. Then the first one
// asks again once the box is free, but not when the game itself has thrown its answers out.
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/loops.h"
#include "kinds/action_shapes.h"
#include "kinds/ui/answer_focus.h"
#include "kinds/ui/answer_width.h"
#include "kinds/ui/paused_box.h"
#include "kinds/ui/show_choices.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <algorithm>

namespace {

/// On the box around an answer's button and its small one.
const StringName &row_mark() { return SC_NAME("tallowmere_choice_row"); }
/// On the first answer in the box: what has the question asked again.
const StringName &again_mark() { return SC_NAME("tallowmere_ask_again"); }

bool is_answer(const Node *node) { return node && (Object::cast_to<BaseButton>(node) || node->has_meta(row_mark())); }

void take_away_buttons(const Dictionary &memory) {
	for (const Variant &each : Array(memory.get(SC_NAME("buttons"), Array()))) {
		if (Node *button = live_node(each)) {
			Node *row = button->get_parent();
			(row && row->has_meta(row_mark()) ? row : button)->queue_free();
		}
	}
}

/// The answers as the designer typed them, with placeholders. Those from a variable are shown as they are.
Array typed_answers(Object *action) {
	return SC_SETTING(action, list_variable).operator StringName().is_empty() ? SC_SETTING(action, choices) : Array();
}

/// memory: the action's, which goes with its state. It holds the buttons, not what they call.
void pick(SCMachineBase *machine, Object *action, Dictionary memory, int answer, bool by_row_button) {
	memory[SC_NAME("over")] = true;
	machine->forget_arrival();
	const Array buttons = memory[SC_NAME("buttons")];
	const Button *picked = Object::cast_to<Button>(live_object(buttons[answer]));
	const Array typed = typed_answers(action);
	// The game compares them, whatever language the player speaks.
	const String words = answer < typed.size()
			? fill_in(typed[answer], machine, node_for_path(machine, SC_SETTING(action, box_path)), Dictionary())
			: picked ? picked->get_text()
					 : String();
	take_away_buttons(memory);
	const Array events = SC_SETTING(action, events);
	StringName own_event = SC_SETTING(action, row_button_event), any_answer_event;
	if (!by_row_button) {
		own_event = answer < events.size() ? (StringName)events[answer] : StringName();
		any_answer_event = SC_SETTING(action, any_answer_event);
	}
	const StringName store_words_in = SC_SETTING(action, store_words_in);
	store(machine, SC_SETTING(action, store_choice_in), answer + 1);
	store(machine, store_words_in, words);
	pass_on(machine, StringName(), own_event, Variant(), SCLedBy::ITS_END);
	if (!memory.get(SC_NAME("left"), false)) {
		pass_on(machine, StringName(), any_answer_event, Variant(), SCLedBy::ITS_END);
	}
}

/// What there is of an action once its call is over.
struct Question {
	uint64_t box;
	/// It goes with the action's state.
	Dictionary memory;
	Callable finish;
};

struct ShowChoices final : SCNativeAction {
	using K = SCShowChoicesAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto warn = [&](K::Problem which, const Variant &held = Variant()) {
			action->call(SC_NAME("_warn_choices"), machine, index, which, held);
		};
		Node *box = node_for_path(machine, SC_SETTING(action, box_path));
		const StringName list_variable = SC_SETTING(action, list_variable);
		const Variant listed = what_is_listed(machine, action);
		const bool is_list = listed.get_type() == Variant::ARRAY;
		const Array answers = is_list ? Array(listed) : Array();
		if (!box) {
			warn(K::NO_BOX);
		} else if (!is_list) {
			warn(K::NOT_A_LIST, listed);
		} else if (answers.is_empty() && list_variable.is_empty()) {
			warn(K::NO_ANSWERS);
		} else if (answers.size() > 1 && !lays_out_many(box)) {
			warn(K::LAYS_NOTHING_OUT, box);
		}
		const uint64_t box_id = id_of(box);
		if (box && SC_SETTING(action, clear_the_box)) {
			clear(box);
		}
		if (!machine->still_here()) {
			return;
		}
		if (!node_of(box_id) || answers.is_empty()) {
			machine->finish(index);
			return;
		}
		warn_of_paused_box(machine, action, index, node_of(box_id));
		offer(machine, action, {box_id, machine->slot(index), machine->finisher(index)}, answers);
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index);
		memory[SC_NAME("left")] = true;
		memory[SC_NAME("over")] = true;
		take_away_buttons(memory);
	}

	void translate(SCMachineBase *machine, Object *action, int index) override {
		const Node *box = node_for_path(machine, SC_SETTING(action, box_path));
		const Array buttons = machine->slot(index).get(SC_NAME("buttons"), Array()), typed = typed_answers(action);
		for (int64_t i = 0; box && i < std::min(buttons.size(), typed.size()); i++) {
			if (Button *button = Object::cast_to<Button>(live_object(buttons[i]))) {
				button->set_text(fill_in_translated(typed[i], machine, box, box));
			}
		}
	}

private:
	// The game hears of each button that comes or goes, and may free the others and the box, or lead out of the state.

	/// Many a container is for a single thing, and puts all that it holds in the same place.
	static bool lays_out_many(const Node *box) {
		static constexpr const char *for_one[] = {"PanelContainer", "MarginContainer", "CenterContainer",
				"AspectRatioContainer", "ScrollContainer", "FoldableContainer"};
		return Object::cast_to<Container>(box) &&
				std::none_of(
						std::begin(for_one), std::end(for_one), [&](const char *kind) { return box->is_class(kind); });
	}

	static Variant what_is_listed(SCMachineBase *machine, Object *action) {
		const StringName variable = SC_SETTING(action, list_variable);
		return variable.is_empty() ? (Variant)SC_SETTING(action, choices) : machine->get_value(variable);
	}

	static void clear(const Node *full_box) {
		for (const Variant &child : Array(full_box->get_children())) {
			if (Node *node = live_node(child); is_answer(node)) {
				const Callable ask_again = node->get_meta(again_mark(), Callable());
				take_out(node);
				if (ask_again.is_valid()) {
					ask_again.call_deferred();
				}
			}
		}
	}

	static bool is_free(const Node *box) {
		const Array children = box->get_children();
		return std::none_of(begin(children), end(children), [](const Variant &child) {
			const Node *node = live_node(child);
			return is_answer(node) && !node->is_queued_for_deletion();
		});
	}

	/// As long as there are other answers in the box, it waits until something leaves that.
	static Callable asks_again(const SCMachineBase *machine, const Object *action, const Question &question) {
		return when_heard(machine, action, "Show Choices: ask again", [=](SCMachineBase *hearing, Object *heard) {
			Node *box = node_of(question.box);
			if (!box || !box->is_inside_tree() || question.memory.get(SC_NAME("over"), false)) {
				return;
			}
			if (!is_free(box)) {
				box->connect(SC_NAME("child_exiting_tree"), asks_again(hearing, heard, question),
						Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
				return;
			}
			const Variant listed = what_is_listed(hearing, heard);
			if (const Array answers = listed.get_type() == Variant::ARRAY ? Array(listed) : Array();
					answers.is_empty()) {
				question.finish.call();
			} else {
				offer(hearing, heard, question, answers);
			}
		});
	}

	static void offer(SCMachineBase *machine, Object *action, const Question &question, const Array &answers) {
		const String row_words = SC_SETTING(action, row_button);
		const bool has_placeholders = SC_SETTING(action, list_variable).operator StringName().is_empty();
		const bool wraps = Object::cast_to<VBoxContainer>(node_of(question.box));
		TypedArray<Button> buttons;
		Dictionary memory = question.memory;
		memory[SC_NAME("buttons")] = buttons;
		memory.erase(SC_NAME("left"));
		memory.erase(SC_NAME("over"));
		for (int i = 0; i < answers.size(); i++) {
			Node *box = node_of(question.box);
			if (!box || memory.get(SC_NAME("left"), false)) {
				return;
			}
			const String words = text_of(answers[i]);
			Button *button = new_button(machine, action, question, i, false);
			button->set_name(vformat("Choice%d", i + 1));
			button->set_text(has_placeholders ? fill_in_translated(words, machine, box, box) : words);
			if (wraps) {
				// The tree says how wide the words are.
				button->connect(SC_NAME("ready"), when_called(button, "Show Choices: wrap the words", wrap_answer),
						Object::CONNECT_ONE_SHOT);
			}
			buttons.push_back(button);
			Node *shown = button;
			if (!row_words.is_empty()) {
				HBoxContainer *row = memnew(HBoxContainer);
				row->set_name(vformat("Choice%dRow", i + 1));
				row->set_meta(row_mark(), true);
				button->set_h_size_flags(Control::SIZE_EXPAND_FILL);
				row->add_child(button);
				Button *small = new_button(machine, action, question, i, true);
				small->set_name("RowButton");
				small->set_text(row_words);
				row->add_child(small);
				shown = row;
			}
			if (i == 0) {
				shown->set_meta(again_mark(), asks_again(machine, action, question));
			}
			add_child_when_free(box, shown);
		}
		if (const Button *first = Object::cast_to<Button>(live_object(buttons[0]))) {
			// At the end of the frame, when the panel around the buttons has been shown. The answer may be given by then, and
			// nothing takes the focus in a panel that stays hidden.
			when_called(first, "Show Choices: take the focus", [](Button *shown) {
				focus_answers(shown, shown->is_inside_tree() ? shown->get_viewport()->gui_get_focus_owner() : nullptr);
			}).call_deferred();
		}
	}

	static Button *new_button(
			SCMachineBase *machine, Object *action, const Question &question, int answer, bool is_row_button) {
		Button *button = memnew(Button);
		button->connect(SC_NAME("pressed"),
				when_heard(machine, action, "Show Choices", [=](SCMachineBase *hearing, Object *heard) {
					if (!question.memory.get(SC_NAME("over"), false)) {
						pick(hearing, heard, question.memory, answer, is_row_button);
						question.finish.call();
					}
				}));
		return button;
	}
};

} // namespace

SC_NATIVES(show_choices) {
	register_native_action<ShowChoices>("show_choices");
	register_native_helper("focus_answers", &helper_of<&focus_answers>);
	register_native_helper("are_keys_for_others", &helper_of<&are_keys_for_others>);
	register_native_helper("wrap_answer", &helper_of<&wrap_answer>);
}
