// What Grab Focus and Get Focus do while a machine runs.
#include "common/ids.h"
#include "kinds/shapes.h"
#include "kinds/ui/focus.h"
#include "world/input.h"

#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <vector>

namespace {

// ---- Grab Focus ----

/// Scrolls the focused control into view: on the next frame, when a menu that has just been opened is laid out.
class ScrollLater final : public SCCallable {
	/// The nearest first.
	std::vector<uint64_t> around;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		Control *control = static_cast<Control *>(owner);
		for (const uint64_t id : around) {
			ScrollContainer *container = node_of<ScrollContainer>(id);
			if (container && control->is_visible_in_tree() && container->is_ancestor_of(control)) {
				container->ensure_control_visible(control);
			}
		}
	}

public:
	explicit ScrollLater(const Control *p_control) : SCCallable(p_control, "Focus Control: scroll to") {
		for (const Node *above = p_control->get_parent(); above; above = above->get_parent()) {
			if (Object::cast_to<ScrollContainer>(above)) {
				around.push_back(above->get_instance_id());
			}
		}
	}
	bool has_work() const { return !around.empty(); }
};

void scroll_later(const Control *control) {
	ScrollLater *scroll = memnew(ScrollLater(control));
	const Callable callable(scroll);
	if (scroll->has_work()) {
		control->get_tree()->connect(SC_NAME("process_frame"), callable, Object::CONNECT_ONE_SHOT);
	}
}

/// After Enter, a line keeps the focus but takes no more letters. The engine ends the editing only once all have heard of the
/// submitted text.
class TypeLater final : public SCCallable {
	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		LineEdit *line = static_cast<LineEdit *>(owner);
		if (line->has_focus()) {
			line->edit();
		}
	}

public:
	explicit TypeLater(const LineEdit *p_line) : SCCallable(p_line, "Focus Control: type in") {}
};

struct FocusControl final : SCNativeAction {
	using K = SCGrabFocusAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto warn = [&](K::Problem which, Node *node) {
			action->call(SC_NAME("_warn_focus"), machine, (int)which, node);
		};
		Control *control = node_of_class<Control>(machine, SC_SETTING(action, node_path),
				[&](Node *other) { warn(other ? K::NOT_A_CONTROL : K::NO_NODE, other); });
		// Outside of the tree there is no focus to take.
		if (control && control->is_inside_tree()) {
			if ((bool)SC_SETTING(action, release_instead)) {
				control->release_focus();
			} else {
				focus(control, SC_SETTING(action, pad_presses_buttons), warn);
			}
		}
		machine->finish(index);
	}

private:
	template <typename W>
	static void focus(Control *control, bool pad_presses_buttons, W &&warn) {
		if (Script *input = pad_presses_buttons ? input_script() : nullptr) {
			input->call(SC_NAME("let_pads_accept"));
		}
		if (control->get_focus_mode() == Control::FOCUS_NONE) {
			warn(K::TAKES_NO_FOCUS, control);
		}
		scroll_later(control);
		control->grab_focus();
		if (const LineEdit *line = Object::cast_to<LineEdit>(control)) {
			Callable(memnew(TypeLater(line))).call_deferred();
		}
	}
};

// ---- Get Focus ----

struct GetFocus final : SCReadingAction {
	using K = SCGetFocusAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](K::Problem which, const Variant &now) {
			if (is_new_problem(machine, index, which)) {
				action->call(SC_NAME("_warn_get_focus"), machine, index, (int)which, now);
			}
		};
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			warn(K::NO_STORE, Variant());
			return;
		}
		if (!machine->is_inside_tree()) {
			return;
		}
		const Variant now = machine->get_value(store_in);
		if (is_null_or_freed(now) || now.get_type() == Variant::OBJECT) {
			machine->set_value(store_in, machine->get_viewport()->gui_get_focus_owner());
		} else {
			warn(K::NOT_FOR_NODES, now);
		}
	}
};

} // namespace

SC_NATIVES(focus) {
	register_native_action<FocusControl>("focus_control");
	register_native_action<GetFocus>("get_focus");
}
