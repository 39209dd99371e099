// Whose a click is; see the header.
//
// A control that passes clicks on takes them all the same when it is a button, a picture and the like. Containers and bare
// controls, such as one stretched over the whole screen to hold the HUD, only hand them to what lies above them in the tree,
// until one of those stops them. What nobody stops is the game's.
//
// A click can close the very popup that it was meant for, before anybody asks. So the add-on's script for presses has it
// noted as it comes, with the frames in which it is new.
#include "world/pointer_over_ui.h"

#include "common/helper_of.h"
#include "common/ids.h"
#include "common/names.h"
#include "sc_native_actions.h"
#include "world/frames_since.h"
#include "world/mouse_place.h"

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/scroll_bar.hpp>
#include <godot_cpp/classes/slider.hpp>
#include <godot_cpp/classes/spin_box.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/tab_container.hpp>
#include <godot_cpp/classes/tree.hpp>
#include <godot_cpp/classes/window.hpp>

/// The next control that gets a click which this item doesn't stop.
static Control *control_above(const CanvasItem *p_item) {
	while (p_item && !p_item->is_set_as_top_level()) {
		Node *above = p_item->get_parent();
		p_item = Object::cast_to<CanvasItem>(above);
		Control *control = Object::cast_to<Control>(above);
		if (control && control->get_mouse_filter() != Control::MOUSE_FILTER_IGNORE) {
			return control;
		}
	}
	return nullptr;
}

/// Null when nobody above stops it.
static Control *stopper_above(const Control *p_control) {
	Control *above = control_above(p_control);
	while (above && above->get_mouse_filter() != Control::MOUSE_FILTER_STOP) {
		above = control_above(above);
	}
	return above;
}

static bool is_plain(const Control *p_control) { return String(p_control->get_class()) == "Control"; }

/// Who takes a click there; null for nobody.
static Control *taker_of_click(Control *p_hovered) {
	if (!p_hovered || !p_hovered->is_visible_in_tree() ||
			p_hovered->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE) {
		return nullptr;
	}
	const bool only_holds_others = Object::cast_to<Container>(p_hovered) || is_plain(p_hovered);
	const bool passes_on = p_hovered->get_mouse_filter() == Control::MOUSE_FILTER_PASS && only_holds_others;
	return passes_on ? stopper_above(p_hovered) : p_hovered;
}

/// The controls around a view that a container shows count, too, but not that container.
static bool is_over_ui_now(const Viewport *p_view) {
	const Node *shown_by = nullptr;
	while (p_view) {
		Control *hovered = p_view->gui_get_hovered_control();
		if (hovered != shown_by && taker_of_click(hovered)) {
			return true;
		}
		shown_by = Object::cast_to<SubViewportContainer>(p_view->get_parent());
		p_view = shown_by ? shown_by->get_viewport() : nullptr;
	}
	return false;
}

/// The view that the pointer is in: the window's own, or one that is shown in it.
static const Viewport *innermost_view(const Viewport *p_window) {
	const Viewport *view = p_window;
	while (const auto *container = Object::cast_to<SubViewportContainer>(view->gui_get_hovered_control())) {
		const Viewport *shown = nullptr;
		for (int i = 0; i < container->get_child_count() && !shown; i++) {
			shown = Object::cast_to<SubViewport>(container->get_child(i));
		}
		if (!shown) {
			break;
		}
		view = shown;
	}
	return view;
}

/// A button, a slider, a list, a box for text. A scroll bar never has the focus.
static bool is_worked_by_clicks(const Control *p_control) {
	const Control::FocusMode focus = p_control->get_focus_mode();
	return Object::cast_to<BaseButton>(p_control) || Object::cast_to<ScrollBar>(p_control) ||
			focus == Control::FOCUS_CLICK || focus == Control::FOCUS_ALL;
}

/// The one under the pointer, or one above it that gets the click from there.
static const Control *button_under_pointer(const Viewport *p_view) {
	const Control *control = p_view->gui_get_hovered_control();
	while (control && !is_worked_by_clicks(control)) {
		control = control->get_mouse_filter() == Control::MOUSE_FILTER_STOP ? nullptr : control_above(control);
	}
	return control;
}

static bool scrolls_or_slides(const Control *p_control) {
	return Object::cast_to<Slider>(p_control) || Object::cast_to<ScrollBar>(p_control) ||
			Object::cast_to<SpinBox>(p_control) || Object::cast_to<Tree>(p_control) ||
			p_control->has_method(SC_NAME("get_v_scroll_bar"));
}

/// Whether the wheel scrolls or slides what is under the pointer, or something around that. No control keeps it from those.
static bool takes_wheel(const Window *p_window) {
	const Control *control = p_window ? innermost_view(p_window)->gui_get_hovered_control() : nullptr;
	while (control && !scrolls_or_slides(control)) {
		control = control_above(control);
	}
	return control;
}

static bool covers_most_of(const Viewport *p_view, const Control *p_control) {
	const Rect2 view = p_view->get_visible_rect();
	const Rect2 place = p_control->get_global_transform_with_canvas().xform(Rect2(Vector2(), p_control->get_size()));
	const Vector2 covered = place.intersection(view).size;
	return covered.x * covered.y > view.size.x * view.size.y / 2;
}

static bool is_faded_out(const CanvasItem *p_item) {
	constexpr float HARDLY = 0.01f;
	float alpha = p_item->get_self_modulate().a;
	for (; p_item; p_item = Object::cast_to<CanvasItem>(p_item->get_parent())) {
		alpha *= p_item->get_modulate().a;
	}
	return alpha < HARDLY;
}

static bool is_panel(const Control *p_control) {
	return Object::cast_to<Panel>(p_control) || Object::cast_to<PanelContainer>(p_control) ||
			Object::cast_to<TabContainer>(p_control);
}

/// Whether a drag that begins on it is the interface's. What covers most of the view only lies there, and so do pictures, bars
/// and texts.
static bool keeps_drag(const Viewport *p_view, const Control *p_control) {
	const bool slides = scrolls_or_slides(p_control) && !Object::cast_to<RichTextLabel>(p_control);
	const bool is_for_fingers = is_worked_by_clicks(p_control) || (is_panel(p_control) && !is_faded_out(p_control));
	return slides || (is_for_fingers && !covers_most_of(p_view, p_control));
}

/// The same for a drag that begins under the pointer.
static bool takes_drag(const Window *p_window) {
	const Viewport *view = p_window ? innermost_view(p_window) : nullptr;
	const Control *control = view ? view->gui_get_hovered_control() : nullptr;
	while (control && !keeps_drag(view, control)) {
		control = control_above(control);
	}
	return control;
}

// ---- What lies over what ----

static bool is_in_front_of(const Control *p_other, Control *p_control) {
	const int layer = canvas_layer_of(p_control), other_layer = canvas_layer_of(p_other);
	return other_layer == layer ? p_other->is_greater_than(p_control) : other_layer > layer;
}

/// As a menu's background does, and nothing that only holds others.
static bool is_seen_and_takes_clicks(const Control *p_control) {
	const Control::MouseFilter filter = p_control->get_mouse_filter();
	return p_control->is_visible_in_tree() && !is_plain(p_control) &&
			(filter == Control::MOUSE_FILTER_STOP ||
					(filter == Control::MOUSE_FILTER_PASS && !Object::cast_to<Container>(p_control)));
}

static bool has_middle_of(const Control *p_other, const Control *p_control) {
	const Vector2 middle = p_control->get_screen_transform().xform(p_control->get_size() / 2);
	return Rect2(Vector2(), p_other->get_size())
			.has_point(p_other->get_screen_transform().affine_inverse().xform(middle));
}

bool lies_over(const Control *p_other, Control *p_control) {
	return is_seen_and_takes_clicks(p_other) && is_in_front_of(p_other, p_control) && has_middle_of(p_other, p_control);
}

/// Of a box that hears every click on the window: whether the one under way is for a button elsewhere. One that the box
/// stands on is a whole room that can be clicked.
static bool is_click_for_others(Control *p_box) {
	if (!p_box || !p_box->is_inside_tree()) {
		return false;
	}
	Control *button = node_of<Control>(id_of(button_under_pointer(innermost_view(p_box->get_window()))));
	return button && !is_click_free_for(p_box, id_of(button)) &&
			!(is_in_front_of(p_box, button) && has_middle_of(button, p_box));
}

/// A screen to press, or the shade of a menu.
static bool has_buttons(const Control *p_control) {
	return is_worked_by_clicks(p_control) || !p_control->find_children("*", "BaseButton", true, false).is_empty();
}

Control *background_taking_click(const Viewport *p_view) {
	Control *taker = taker_of_click(p_view->gui_get_hovered_control());
	const bool is_background =
			taker && !taker->get_canvas_layer_node() && !has_buttons(taker) && covers_most_of(p_view, taker);
	return is_background ? taker : nullptr;
}

// ---- The last click ----

static struct {
	uint64_t window = 0;
	bool is_for_ui = false;
	/// The id of the button that took it, or 0. Whatever is worked by clicks is one here.
	uint64_t button = 0;
	bool is_on_touch_button = false;
	/// The first idle frame and the first physics frame that can see it.
	Vector2i seen_in;

	bool is_new() const { return is_one_of_them(seen_in); }
} click;

/// Gives the id of the button that takes the click, or 0. A list that drops down is a window of its own, so that a click in it
/// never reaches the scenes: the window itself stands for the button then, since it is a part of nobody.
static int64_t note_click(Window *p_window, bool p_reaches_scenes, const Vector2i &p_seen_in) {
	if (!p_window) {
		return 0;
	}
	const Viewport *view = innermost_view(p_window);
	click.window = p_window->get_instance_id();
	click.is_for_ui = !p_reaches_scenes || is_over_ui_now(view);
	click.button = p_reaches_scenes ? id_of(button_under_pointer(view)) : click.window;
	click.is_on_touch_button = false;
	click.seen_in = p_seen_in;
	return (int64_t)click.button;
}

/// A TouchScreenButton is no control, and takes the click only after that was noted.
static void note_click_on_touch_button(int64_t p_button) {
	click.is_for_ui = true;
	click.button = (uint64_t)p_button;
	click.is_on_touch_button = true;
}

bool is_held_on_touch_button() {
	return click.is_on_touch_button && Input::get_singleton()->is_mouse_button_pressed(MOUSE_BUTTON_LEFT);
}

bool pointer_over_ui(Viewport *p_view) {
	return p_view &&
			(is_over_ui_now(p_view) ||
					(click.window == id_of(p_view->get_window()) &&
							((click.is_for_ui && click.is_new()) || is_held_on_touch_button())));
}

bool is_click_free_for(const Node *p_node, uint64_t p_button) {
	if (!p_button) {
		return true;
	}
	Node *button = node_of(p_button);
	return p_node && button && (p_node == button || p_node->is_ancestor_of(button));
}

bool is_new_click_free_for(const Node *p_node) { return !click.is_new() || is_click_free_for(p_node, click.button); }

bool is_new_click_sliding_part_of(const Node *p_node) {
	const Node *part = click.is_new() ? node_of(click.button) : nullptr;
	const Slider *slider = Object::cast_to<Slider>(part);
	return part != p_node && ((slider && slider->is_editable()) || Object::cast_to<ScrollBar>(part));
}

SC_NATIVES(pointer_over_ui) {
	register_native_helper("pointer_over_ui", &helper_of<&pointer_over_ui>);
	register_native_helper("note_click", &helper_of<&note_click>);
	register_native_helper("note_click_on_touch_button", &helper_of<&note_click_on_touch_button>);
	register_native_helper("is_click_for_others", &helper_of<&is_click_for_others>);
	register_native_helper("takes_wheel", &helper_of<&takes_wheel>);
	register_native_helper("takes_drag", &helper_of<&takes_drag>);
}
