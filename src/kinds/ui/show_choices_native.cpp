// What Show Choices does while a machine runs.
//
// The buttons are listened to until one is pressed or the state is left, and not a click longer: of two within one frame
// the second would sell the same thing again.
#include "common/helper_of.h"
#include "common/ids.h"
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

struct ShowChoices final : SCNativeAction {
	using K = SCShowChoicesAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto warn = [&](K::Problem which, const Variant &held = Variant()) {
			action->call(SC_NAME("_warn_choices"), machine, index, which, held);
		};
		Node *box = node_for_path(machine, SC_SETTING(action, box_path));
		const StringName list_variable = SC_SETTING(action, list_variable);
		const Variant listed =
				list_variable.is_empty() ? SC_SETTING(action, choices) : machine->get_value(list_variable);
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
		offer(machine, action, machine->slot(index), machine->finisher(index), box_id, answers,
				list_variable.is_empty());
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

	static void clear(const Node *full_box) {
		for (const Variant &child : Array(full_box->get_children())) {
			Node *node = live_node(child);
			if (node && (Object::cast_to<BaseButton>(node) || node->has_meta(row_mark()))) {
				take_out(node);
			}
		}
	}

	static void offer(SCMachineBase *machine, Object *action, Dictionary memory, const Callable &finish,
			uint64_t box_id, const Array &answers, bool has_placeholders) {
		const String row_words = SC_SETTING(action, row_button);
		const bool wraps = Object::cast_to<VBoxContainer>(node_of(box_id));
		TypedArray<Button> buttons;
		memory[SC_NAME("buttons")] = buttons;
		memory.erase(SC_NAME("left"));
		memory.erase(SC_NAME("over"));
		for (int i = 0; i < answers.size(); i++) {
			Node *box = node_of(box_id);
			if (!box || memory.get(SC_NAME("left"), false)) {
				return;
			}
			const String words = text_of(answers[i]);
			Button *button = new_button(machine, action, memory, finish, i, false);
			button->set_name(vformat("Choice%d", i + 1));
			button->set_text(has_placeholders ? fill_in_translated(words, machine, box, box) : words);
			if (wraps) {
				// The tree says how wide the words are.
				button->connect(SC_NAME("ready"), when_called(button, "Show Choices: wrap the words", wrap_answer),
						Object::CONNECT_ONE_SHOT);
			}
			if (i == 0) {
				button->connect(SC_NAME("tree_exited"), when_taken_out(machine, action, memory, finish, box_id),
						Object::CONNECT_ONE_SHOT);
			}
			buttons.push_back(button);
			if (row_words.is_empty()) {
				add_child_when_free(box, button);
				continue;
			}
			HBoxContainer *row = memnew(HBoxContainer);
			row->set_name(vformat("Choice%dRow", i + 1));
			row->set_meta(row_mark(), true);
			button->set_h_size_flags(Control::SIZE_EXPAND_FILL);
			row->add_child(button);
			Button *small = new_button(machine, action, memory, finish, i, true);
			small->set_name("RowButton");
			small->set_text(row_words);
			row->add_child(small);
			add_child_when_free(box, row);
		}
		if (const Button *first = Object::cast_to<Button>(live_object(buttons[0]))) {
			// At the end of the frame, when the panel around the buttons has been shown. The answer may be given by then, and
			// nothing takes the focus in a panel that stays hidden.
			when_called(first, "Show Choices: take the focus", [](Button *shown) {
				focus_answers(shown, shown->is_inside_tree() ? shown->get_viewport()->gui_get_focus_owner() : nullptr);
			}).call_deferred();
		}
	}

	/// Another machine may want the box for its own answers. These come back once the box is free again.
	static Callable when_taken_out(
			SCMachineBase *machine, Object *action, const Dictionary &memory, const Callable &finish, uint64_t box_id) {
		// Its answers are there by the end of the frame. A game may also throw out whatever comes.
		const auto look = [=, memory = Dictionary(memory)](SCMachineBase *hearing, Object *heard) mutable {
			Node *box = node_of(box_id);
			if (box && box->is_inside_tree() && !memory.get(SC_NAME("over"), false) && holds_answers(box)) {
				memory[SC_NAME("over")] = true;
				wait_for_box(hearing, heard, memory, finish, box);
			}
		};
		const Callable at_the_end = when_heard(machine, action, "Show Choices: taken out", look);
		return when_heard(machine, action, "Show Choices: a button goes",
				[at_the_end](SCMachineBase *, Object *) { at_the_end.call_deferred(); });
	}

	static void wait_for_box(
			SCMachineBase *machine, Object *action, const Dictionary &memory, const Callable &finish, Node *box) {
		box->connect(SC_NAME("child_exiting_tree"),
				when_heard(machine, action, "Show Choices: the box is free",
						[=, memory = Dictionary(memory), box_id = id_of(box)](
								SCMachineBase *hearing, Object *heard, const Variant &) mutable {
							Node *freed = node_of(box_id);
							if (!freed || !freed->is_inside_tree() || memory.get(SC_NAME("left"), false)) {
								return;
							}
							if (holds_answers(freed)) {
								wait_for_box(hearing, heard, memory, finish, freed);
								return;
							}
							const StringName from = SC_SETTING(heard, list_variable);
							const Variant listed =
									from.is_empty() ? SC_SETTING(heard, choices) : hearing->get_value(from);
							const Array answers = listed.get_type() == Variant::ARRAY ? Array(listed) : Array();
							if (answers.is_empty()) {
								finish.call();
							} else {
								offer(hearing, heard, memory, finish, box_id, answers, from.is_empty());
							}
						}),
				Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
	}

	static bool holds_answers(const Node *box) {
		for (const Variant &child : Array(box->get_children())) {
			const Node *node = live_node(child);
			if (node && !node->is_queued_for_deletion() &&
					(Object::cast_to<BaseButton>(node) || node->has_meta(row_mark()))) {
				return true;
			}
		}
		return false;
	}

	static Button *new_button(SCMachineBase *machine, Object *action, const Dictionary &memory, const Callable &finish,
			int answer, bool is_row_button) {
		Button *button = memnew(Button);
		button->connect(SC_NAME("pressed"),
				when_heard(machine, action, "Show Choices", [=](SCMachineBase *hearing, Object *heard) {
					if (!memory.get(SC_NAME("over"), false)) {
						pick(hearing, heard, memory, answer, is_row_button);
						finish.call();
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
