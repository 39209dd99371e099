// Watches who has the focus for as long as there are answers; see the header.
#include "kinds/ui/answer_focus.h"

#include "common/callable.h"
#include "common/ids.h"
#include "common/names.h"
#include "world/input.h"

#include <godot_cpp/classes/viewport.hpp>

static bool takes_focus(const Control *p_control) {
	return p_control && p_control->is_visible_in_tree() && !p_control->is_queued_for_deletion() &&
			p_control->get_focus_mode_with_override() != Control::FOCUS_NONE;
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

static void watch_focus(Control *p_first, uint64_t p_last) {
	Control *now = p_first->is_inside_tree() ? p_first->get_viewport()->gui_get_focus_owner() : nullptr;
	if (now) {
		const bool is_answer = now->get_parent() == p_first->get_parent();
		const uint64_t last = is_answer ? id_of(now) : p_last;
		now->connect(SC_NAME("focus_exited"),
				when_called(p_first, "answers: focus gone",
						[=](Control *p_watching) { focus_gone(p_watching, last, is_answer); }),
				Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
	}
}

bool focus_answers(Control *p_first) {
	if (!takes_focus(p_first)) {
		return false;
	}
	let_pads_accept();
	const uint64_t id = p_first->get_instance_id();
	p_first->grab_focus();
	if (node_of(id)) {
		watch_focus(p_first, id);
	}
	return true;
}
