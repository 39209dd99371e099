// Who has the focus, and who had it before a pause; see the header.
//
// The menu may be shut before the game goes on, with it or later, as when it fades out. So the focus is given back once nobody has
// it any more, and all have done their part of that frame.
#include "world/focus_owner.h"

#include "common/callable.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/loops.h"
#include "common/names.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <utility>
#include <vector>

Control *focus_owner(const SceneTree *p_tree) {
	const Window *window = p_tree->get_root();
	if (Control *owner = window->gui_get_focus_owner()) {
		return owner;
	}
	// A game of large pixels has its interface in a view of its own.
	const TypedArray<Node> views = window->find_children("*", "SubViewport", true, false);
	for (const Variant &view : views) {
		if (Control *owner = Object::cast_to<Viewport>(live_node(view))->gui_get_focus_owner()) {
			return owner;
		}
	}
	return nullptr;
}

bool takes_focus(const Control *p_control) {
	return p_control && p_control->is_visible_in_tree() && !p_control->is_queued_for_deletion() &&
			p_control->get_focus_mode_with_override() != Control::FOCUS_NONE;
}

SCKeptFocus::SCKeptFocus(const Control *p_owner, bool p_is_shown) : id(id_of(p_owner)), is_shown(p_is_shown) {}
SCKeptFocus::SCKeptFocus(const Control *p_owner) : SCKeptFocus(p_owner, p_owner && p_owner->has_focus(true)) {}

Control *SCKeptFocus::owner() const {
	Control *control = node_of<Control>(id);
	return takes_focus(control) ? control : nullptr;
}

bool SCKeptFocus::give_back() const {
	Control *control = owner();
	if (!control || focus_owner(control->get_tree())) {
		return false;
	}
	control->grab_focus(!is_shown);
	return true;
}

// ---- Around a pause ----

/// Whom a machine has given it last, and who had it until then.
static struct {
	uint64_t to = 0;
	SCKeptFocus before;
} last_given;

/// The last one comes first in line.
static std::vector<SCKeptFocus> before_pause;
/// Whether the pause is over, and nobody has it back yet.
static bool is_due = false;

void give_focus(Control *p_control) {
	if (const Control *now = focus_owner(p_control->get_tree()); now != p_control) {
		last_given = {p_control->get_instance_id(), SCKeptFocus(now)};
	}
	p_control->grab_focus();
}

static void forget(const Control *p_owner) {
	std::erase_if(before_pause, [p_owner](const SCKeptFocus &p_each) { return p_owner && p_each.owner() == p_owner; });
}

static void keep(const SCKeptFocus &p_focus) {
	forget(p_focus.owner());
	before_pause.push_back(p_focus);
}

void keep_focus_for_after_pause(const SceneTree *p_tree, bool p_is_first_pause) {
	// A menu that is shown again while it fades out still has the focus.
	if (!std::exchange(is_due, false) && p_is_first_pause) {
		before_pause.clear();
	}
	const Control *now = focus_owner(p_tree);
	if (!now) {
		return;
	}
	if (now->can_process() && last_given.to == now->get_instance_id()) {
		keep(last_given.before);
	}
	keep(SCKeptFocus(now));
}

static void give_back_to_last() {
	if (std::exchange(is_due, false)) {
		const std::vector<SCKeptFocus> line = std::exchange(before_pause, {});
		std::any_of(line.rbegin(), line.rend(), [](const SCKeptFocus &p_each) { return p_each.give_back(); });
	}
}

static void give_back_soon(const Window *p_window) {
	p_window->get_tree()->connect(SC_NAME("process_frame"),
			when_called(p_window, "focus: give back", [](Window *) { give_back_to_last(); }),
			Object::CONNECT_ONE_SHOT | Object::CONNECT_DEFERRED);
}

void give_focus_back_after_pause(const SceneTree *p_tree) {
	if (before_pause.empty()) {
		return;
	}
	const Window *window = p_tree->get_root();
	Control *now = focus_owner(p_tree);
	// Who gives it up from here on doesn't want it back.
	forget(now);
	is_due = !before_pause.empty();
	if (is_due && now) {
		now->connect(SC_NAME("focus_exited"), when_called(window, "focus: menu shut", &give_back_soon),
				Object::CONNECT_ONE_SHOT);
	} else if (is_due) {
		give_back_soon(window);
	}
}

// ---- In the record of a scene ----

/// Who has it, and whoever gets it back after the pause, the first in line first.
static Array focus_owners(SceneTree *p_tree) {
	Array owners = Array::make(focus_owner(p_tree));
	if (p_tree->is_paused() || is_due) {
		for (auto each = before_pause.rbegin(); each != before_pause.rend(); ++each) {
			owners.push_back(each->owner());
		}
	}
	return owners;
}

/// As the record has it; null for nobody. A menu that is still open keeps it until the pause is over.
static void put_focus_back(SceneTree *p_tree, Control *p_owner) {
	const SCKeptFocus kept(p_owner, true);
	if (!kept.give_back() && (p_tree->is_paused() || is_due)) {
		before_pause = {kept};
	}
}

SC_NATIVES(focus_owner) {
	register_native_helper("focus_owners", &helper_of<&focus_owners>);
	register_native_helper("put_focus_back", &helper_of<&put_focus_back>);
}
