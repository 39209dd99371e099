// Who has the focus, and who had it before a pause; see the header.
//
// A button that was only clicked has the focus without showing it. It would be pressed again by each jump with Space, so nobody
// gets the focus back who didn't show it, and after a pause such a button gives it up.
//
// The menu may be shut before the game goes on, with it or later, as when it fades or slides out. So the focus is given back once
// nobody in sight has it any more, and all have done their part of that frame.
#include "world/focus_owner.h"

#include "common/callable.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "common/loops.h"
#include "common/names.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/text_edit.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <utility>
#include <vector>

Control *focus_owner(const SceneTree *p_tree) {
	const Window *window = p_tree->get_root();
	if (!window) {
		// The game has ended.
		return nullptr;
	}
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

// ---- Typing ----

/// Where somebody was typing as he pressed Escape, until the next press. That ends the typing before any menu hears of it.
static uint64_t left_by_escape = 0;

static bool is_typing_in(const Control *p_owner) {
	const LineEdit *line = Object::cast_to<LineEdit>(p_owner);
	if (!line || !line->is_editing()) {
		return line && line->get_instance_id() == left_by_escape;
	}
	// Enter ends it, too, but only once all have heard of the text.
	return line->is_editing_kept_on_text_submit() ||
			!Input::get_singleton()->is_action_just_pressed(SC_NAME("ui_text_submit"));
}

/// As each press comes, before anybody reacts to it.
static void note_typing(SceneTree *p_tree, bool p_is_escape) {
	left_by_escape = 0;
	if (const Control *owner = p_is_escape ? focus_owner(p_tree) : nullptr; is_typing_in(owner)) {
		left_by_escape = owner->get_instance_id();
	}
}

// ---- Who had it ----

SCKeptFocus::SCKeptFocus(const Control *p_owner) :
		id(id_of(p_owner)), is_shown(p_owner && p_owner->has_focus(true)), is_typed_in(is_typing_in(p_owner)) {}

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
	LineEdit *line = node_of<LineEdit>(id);
	if (line && is_typed_in) {
		line->edit();
		// A line may select all of its text as it gets the focus, and the next letter would replace that.
		line->deselect();
	} else if (line) {
		// Whoever jumps with Space types nothing.
		line->unedit();
	}
	return true;
}

// ---- Around a pause ----

/// Boxes for text always do.
static bool shows_focus(const Control *p_control) {
	return p_control &&
			(p_control->has_focus(true) || Object::cast_to<LineEdit>(p_control) ||
					Object::cast_to<TextEdit>(p_control));
}

/// What has slid out of the screen is still visible to the engine.
static bool is_in_sight(const Control *p_control) {
	const Viewport *view = p_control->get_viewport();
	Rect2 screen = view->get_visible_rect();
	if (const Window *window = Object::cast_to<Window>(view)) {
		// The window itself may be tiny, as it is without a screen.
		screen = screen.merge(Rect2(Point2(), window->get_content_scale_size()));
	}
	const Rect2 place = p_control->get_global_transform_with_canvas().xform(Rect2(Point2(), p_control->get_size()));
	return screen.intersection(place).has_area();
}

/// Whom a machine has given it last, and who showed it until then.
static struct {
	uint64_t to = 0;
	SCKeptFocus from;
} last_given;

/// The last one comes first in line.
static std::vector<SCKeptFocus> before_pause;
/// Whether the pause is over, and those in line wait until this one has the focus no more.
static bool is_due = false;
static uint64_t holder = 0;

void give_focus(Control *p_control) {
	if (const Control *now = focus_owner(p_control->get_tree()); now != p_control) {
		last_given = {p_control->get_instance_id(), SCKeptFocus(shows_focus(now) ? now : nullptr)};
	}
	p_control->grab_focus();
}

static void forget(uint64_t p_owner) {
	std::erase_if(before_pause, [p_owner](const SCKeptFocus &p_kept) { return p_kept.id == p_owner; });
}

static void keep(const SCKeptFocus &p_kept) {
	forget(p_kept.id);
	before_pause.push_back(p_kept);
}

void keep_focus_for_after_pause(const SceneTree *p_tree, bool p_is_first_pause) {
	// A menu that is shown again while it fades out still has the focus.
	if (!std::exchange(is_due, false) && p_is_first_pause) {
		before_pause.clear();
	}
	const Control *now = focus_owner(p_tree);
	if (now && now->can_process() && last_given.to == now->get_instance_id()) {
		keep(last_given.from);
	}
	if (shows_focus(now)) {
		keep(SCKeptFocus(now));
	}
}

void give_focus_back_after_pause(const SceneTree *p_tree) {
	if (!p_tree->is_paused()) {
		return;
	}
	Control *now = focus_owner(p_tree);
	const bool is_shown = shows_focus(now);
	if (is_shown && !now->can_process()) {
		// It is in no menu.
		return;
	}
	if (now && !is_shown) {
		// It may be in the middle of its click.
		when_called(now, "focus: only clicked", [](Control *p_clicked) {
			if (p_clicked->has_focus() && !shows_focus(p_clicked)) {
				p_clicked->release_focus();
			}
		}).call_deferred();
	}
	holder = id_of(now);
	// Who gives it up from here on doesn't want it back.
	forget(holder);
	is_due = true;
}

static void give_back_to_next() {
	if (!std::exchange(is_due, false) ||
			focus_owner(Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop()))) {
		return;
	}
	while (!before_pause.empty()) {
		const SCKeptFocus next = before_pause.back();
		before_pause.pop_back();
		if (const Control *owner = next.owner(); owner && is_in_sight(owner)) {
			holder = next.id;
			// It may be in a menu, too, that is still sliding out.
			is_due = !before_pause.empty();
			next.give_back();
			return;
		}
	}
}

void give_focus_back_when_free() {
	if (!is_due) {
		return;
	}
	Control *now = node_of<Control>(holder);
	if (!now || !now->has_focus()) {
		callable_mp_static(&give_back_to_next).call_deferred();
	} else if (!is_in_sight(now)) {
		now->release_focus();
	}
}

// ---- In the record of a scene ----

/// Who has it, and whoever gets it back after the pause, the first in line first.
static Array focus_owners(SceneTree *p_tree) {
	Control *now = focus_owner(p_tree);
	// In an open menu, keys go on from what was clicked.
	const bool is_in_menu = now && p_tree->is_paused() && now->can_process();
	Array owners = Array::make(is_in_menu || shows_focus(now) ? now : nullptr);
	if (p_tree->is_paused() || is_due) {
		for (auto each = before_pause.rbegin(); each != before_pause.rend(); ++each) {
			owners.push_back(each->owner());
		}
	}
	return owners;
}

/// As the record has it; null for nobody. A menu that is still open keeps it until the pause is over.
static void put_focus_back(SceneTree *p_tree, Control *p_owner) {
	SCKeptFocus kept(p_owner);
	kept.is_shown = kept.is_typed_in = true;
	if (!kept.give_back() && (p_tree->is_paused() || is_due)) {
		// The record doesn't tell whether somebody was typing, but he may be in line already.
		const auto known = std::ranges::find(before_pause, kept.id, &SCKeptFocus::id);
		before_pause = {known == before_pause.end() ? kept : *known};
	}
}

SC_NATIVES(focus_owner) {
	register_native_helper("focus_owners", &helper_of<&focus_owners>);
	register_native_helper("put_focus_back", &helper_of<&put_focus_back>);
	register_native_helper("note_typing", &helper_of<&note_typing>);
}
