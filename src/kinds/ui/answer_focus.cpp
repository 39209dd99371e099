// Watches who has the focus for as long as there are answers; see the header.
#include "kinds/ui/answer_focus.h"

#include "common/callable.h"
#include "common/ids.h"
#include "common/loops.h"
#include "common/names.h"
#include "common/nodes.h"
#include "world/focus_owner.h"
#include "world/input.h"
#include "world/pointer_over_ui.h"

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/text_edit.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <algorithm>
#include <memory>

static bool is_typed_in(const Control *p_control) {
	const LineEdit *line = Object::cast_to<LineEdit>(p_control);
	const TextEdit *text = Object::cast_to<TextEdit>(p_control);
	return line ? line->is_editing() : text && text->is_editable();
}

/// Whether it is in a menu that lies over the box. The menu's background may be around it or beside it.
static bool is_in_menu_over(Control *p_box, Node *p_selected) {
	const auto covers = [p_box](const Node *p_node) {
		const Control *control = Object::cast_to<Control>(p_node);
		return control && lies_over(control, p_box);
	};
	for (Node *around = p_selected; around && !around->is_ancestor_of(p_box); around = around->get_parent()) {
		const TypedArray<Node> parts = around->get_children();
		if (covers(around) || std::any_of(begin(parts), end(parts), [&](const Variant &p_part) {
				return covers(live_node(p_part));
			})) {
			return true;
		}
	}
	return false;
}

/// The box of the answers that had the focus last.
static uint64_t last_answers = 0;

bool are_keys_for_others(Control *p_box, const Control *p_before) {
	Control *selected = p_box && p_box->is_inside_tree() ? p_box->get_viewport()->gui_get_focus_owner() : nullptr;
	if (!selected || p_box->is_ancestor_of(selected)) {
		return false;
	}
	// Answers that a pause holds leave them to its menu.
	if (selected->can_process() && !p_box->can_process()) {
		return true;
	}
	// What was only clicked doesn't show that it has the focus.
	const bool is_selected_since = selected->has_focus(true) && selected != p_before;
	return is_typed_in(selected) ||
			(id_of(selected->get_parent()) != last_answers && (is_selected_since || is_in_menu_over(p_box, selected)));
}

/// Whether the mouse holds it down, or has just done so. Such a button has the focus, but doesn't show it.
static bool is_only_clicked(const Control *p_control) {
	return Object::cast_to<BaseButton>(p_control) && p_control->has_focus() && !p_control->has_focus(true);
}

static bool is_held_down(const Control *p_control) {
	const BaseButton *button = is_only_clicked(p_control) ? Object::cast_to<BaseButton>(p_control) : nullptr;
	return button &&
			(button->get_draw_mode() == BaseButton::DRAW_PRESSED ||
					button->get_draw_mode() == BaseButton::DRAW_HOVER_PRESSED);
}

/// Whoever has the focus tells when it goes on to somebody else, or to nobody.
static void watch_focus(Control *p_first, uint64_t p_last);

static void focus_gone(Control *p_first, uint64_t p_last, bool p_from_answer) {
	if (!takes_focus(p_first)) {
		return;
	}
	const uint64_t id = p_first->get_instance_id();
	Viewport *view = p_first->get_viewport();
	if (!view->gui_get_focus_owner()) {
		Control *before = Object::cast_to<Control>(node_of(p_last));
		if (p_from_answer && takes_focus(before)) {
			// Nothing is selected now: it counts again as soon as somebody else gets the focus.
			view->connect(SC_NAME("gui_focus_changed"),
					when_called(p_first, "answers: focus taken",
							[p_last](Control *p_again) { watch_focus(p_again, p_last); }),
					Object::CONNECT_ONE_SHOT);
			return;
		}
		(takes_focus(before) ? before : p_first)->grab_focus();
	}
	if (node_of(id)) {
		watch_focus(p_first, p_last);
	}
}

/// Who clicks on Notes goes on answering with Enter. Before the mouse lets go, the button would lose its click.
static void take_back_after_click(Control *p_first, Control *p_clicked, uint64_t p_last) {
	p_clicked->connect(SC_NAME("button_up"),
			when_called(p_first, "answers: click over",
					[p_last, clicked = p_clicked->get_instance_id()](Control *p_answer) {
						Control *last = Object::cast_to<Control>(node_of(p_last));
						if (is_only_clicked(Object::cast_to<Control>(node_of(clicked))) && takes_focus(p_answer) &&
								p_answer->can_process()) {
							(takes_focus(last) ? last : p_answer)->grab_focus();
						}
					}),
			Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
}

static void watch_focus(Control *p_first, uint64_t p_last) {
	Control *now = p_first->is_inside_tree() ? p_first->get_viewport()->gui_get_focus_owner() : nullptr;
	if (now) {
		const bool is_answer = now->get_parent() == p_first->get_parent();
		const uint64_t last = is_answer ? id_of(now) : p_last;
		now->connect(SC_NAME("focus_exited"),
				when_called(p_first, "answers: focus gone",
						[=](Control *p_watching) { focus_gone(p_watching, last, is_answer); }),
				Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
		if (!is_answer && is_only_clicked(now)) {
			take_back_after_click(p_first, now, last);
		}
	}
}

/// Whoever walked up to the answers may hold an arrow key still, whose repeats would select the last of them. Until a key is
/// pressed anew, all repeats are of one that was pressed before.
static void ignore_held_keys(Control *p_first) {
	p_first->connect(SC_NAME("gui_input"),
			when_called(p_first, "answers: key held before",
					[is_over = std::make_shared<bool>(false)](Control *p_selected, const Variant &p_event) {
						const Ref<InputEventKey> key = p_event;
						if (key.is_null() || *is_over) {
							return;
						}
						if (key->is_echo()) {
							p_selected->accept_event();
						} else {
							*is_over = key->is_pressed();
						}
					}));
}

bool focus_answers(Control *p_first, const Control *p_before) {
	if (!takes_focus(p_first)) {
		return false;
	}
	let_pads_accept();
	const uint64_t id = p_first->get_instance_id();
	Control *box = p_first->get_parent_control();
	if (!are_keys_for_others(box, p_before) && !is_held_down(p_first->get_viewport()->gui_get_focus_owner())) {
		ignore_held_keys(p_first);
		p_first->grab_focus();
	}
	last_answers = id_of(box);
	if (node_of(id)) {
		watch_focus(p_first, id);
	}
	return true;
}
