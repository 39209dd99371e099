// Watches who has the focus for as long as there are answers; see the header.
#include "kinds/ui/answer_focus.h"

#include "common/callable.h"
#include "common/ids.h"
#include "common/names.h"

#include <godot_cpp/classes/viewport.hpp>

static bool takes_focus(const Control *p_control) {
	return p_control && p_control->is_visible_in_tree() && !p_control->is_queued_for_deletion() &&
			p_control->get_focus_mode_with_override() != Control::FOCUS_NONE;
}

/// Whoever has the focus tells when it goes on to somebody else, or to nobody.
static void watch_focus(Control *p_first, uint64_t p_last);

namespace {

/// After the focus was taken from an answer and given to nobody, which leaves nothing selected: it counts again as soon as
/// somebody else gets it.
class FocusTaken final : public SCCallable {
	const uint64_t last;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		watch_focus(static_cast<Control *>(owner), last);
	}

public:
	FocusTaken(const Control *p_first, uint64_t p_last) : SCCallable(p_first, "answers: focus taken"), last(p_last) {}
};

class FocusGone final : public SCCallable {
	const uint64_t last;
	const bool from_answer;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		Control *first = static_cast<Control *>(owner);
		if (!takes_focus(first)) {
			return;
		}
		Viewport *view = first->get_viewport();
		if (!view->gui_get_focus_owner()) {
			Control *before = Object::cast_to<Control>(node_of(last));
			if (from_answer && takes_focus(before)) {
				view->connect(SC_NAME("gui_focus_changed"), Callable(memnew(FocusTaken(first, last))),
						Object::CONNECT_ONE_SHOT);
				return;
			}
			(takes_focus(before) ? before : first)->grab_focus();
		}
		if (node_of(get_object())) {
			watch_focus(first, last);
		}
	}

public:
	FocusGone(const Control *p_first, uint64_t p_last, bool p_from_answer) :
			SCCallable(p_first, "answers: focus gone"), last(p_last), from_answer(p_from_answer) {}
};

} // namespace

static void watch_focus(Control *p_first, uint64_t p_last) {
	Control *now = p_first->is_inside_tree() ? p_first->get_viewport()->gui_get_focus_owner() : nullptr;
	if (now) {
		const bool is_answer = now->get_parent() == p_first->get_parent();
		now->connect(SC_NAME("focus_exited"),
				Callable(memnew(FocusGone(p_first, is_answer ? id_of(now) : p_last, is_answer))),
				Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
	}
}

bool focus_answers(Control *p_first) {
	if (!takes_focus(p_first)) {
		return false;
	}
	const uint64_t id = p_first->get_instance_id();
	p_first->grab_focus();
	if (node_of(id)) {
		watch_focus(p_first, id);
	}
	return true;
}
