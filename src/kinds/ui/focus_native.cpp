// What Grab Focus and Get Focus do while a machine runs.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/ui/focus.h"
#include "world/focus_owner.h"
#include "world/input.h"

#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <vector>

namespace {

// ---- Grab Focus ----

/// Scrolls the focused control into view: on the next frame, when a menu that has just been opened is laid out.
void scroll_later(const Control *control) {
	// The nearest first.
	std::vector<uint64_t> around;
	for (const Node *above = control->get_parent(); above; above = above->get_parent()) {
		if (Object::cast_to<ScrollContainer>(above)) {
			around.push_back(above->get_instance_id());
		}
	}
	if (around.empty()) {
		return;
	}
	const auto scroll = [around](Control *focused) {
		for (const uint64_t id : around) {
			ScrollContainer *container = node_of<ScrollContainer>(id);
			if (container && focused->is_visible_in_tree() && container->is_ancestor_of(focused)) {
				container->ensure_control_visible(focused);
			}
		}
	};
	control->get_tree()->connect(SC_NAME("process_frame"), when_called(control, "Focus Control: scroll to", scroll),
			Object::CONNECT_ONE_SHOT);
}

/// Once all have done their part of this frame, unless the focus has moved by then.
///
/// A menu may be opened only now, and its controls take no focus before. After Enter, a line keeps the focus but takes no
/// more letters, and the engine ends the editing only once all have heard of the submitted text.
void focus_later(const Control *control) {
	const uint64_t focused = id_of(control->get_viewport()->gui_get_focus_owner());
	when_called(control, "Focus Control: later", [focused](Control *wanted) {
		if (!wanted->is_inside_tree()) {
			return;
		}
		const uint64_t now = id_of(wanted->get_viewport()->gui_get_focus_owner());
		// Who had it may have been hidden meanwhile, with the menu or the tab before.
		const bool is_free = !now && !takes_focus(node_of<Control>(focused));
		if (now != focused && !is_free) {
			return;
		}
		if (!wanted->has_focus()) {
			give_focus(wanted);
		} else if (LineEdit *line = Object::cast_to<LineEdit>(wanted)) {
			line->edit();
		}
	}).call_deferred();
}

/// Whether only what is around it, such as a menu that is closed, keeps the control from taking the focus.
bool must_wait_for_focus(const Control *control) {
	return control->get_focus_mode() != Control::FOCUS_NONE &&
			(!control->is_visible_in_tree() || control->get_focus_mode_with_override() == Control::FOCUS_NONE);
}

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
		if (pad_presses_buttons) {
			let_pads_accept();
		}
		if (control->get_focus_mode() == Control::FOCUS_NONE) {
			warn(K::TAKES_NO_FOCUS, control);
		}
		scroll_later(control);
		const bool must_wait = must_wait_for_focus(control);
		if (!must_wait) {
			give_focus(control);
		}
		if (must_wait || Object::cast_to<LineEdit>(control)) {
			focus_later(control);
		}
	}
};

// ---- Get Focus ----

struct GetFocus final : SCReadingAction {
	using K = SCGetFocusAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](K::Problem which, const Variant &now) {
			warn_action_once(machine, action, index, SC_NAME("_warn_get_focus"), which, now);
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
