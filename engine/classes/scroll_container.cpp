// Shows a part of a child that is larger than itself, by moving the child.
#include <godot_cpp/classes/scroll_container.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(ScrollContainer)

namespace godot {

Control *ScrollContainer::content() const {
	for (int32_t i = 0; i < get_child_count(); i++) {
		if (Control *child = cast_to<Control>(get_child(i))) {
			return child;
		}
	}
	return nullptr;
}

void ScrollContainer::scroll_to(const Vector2i &p_place) {
	scrolled = p_place.max(Vector2i());
	// A scene file tells the place before there is a child.
	if (Control *child = content()) {
		scrolled = scrolled.min(Vector2i(child->get_size() - get_size()).max(Vector2i()));
		child->set_position(-Vector2(scrolled));
	}
}
void ScrollContainer::set_h_scroll(int32_t p_value) { scroll_to(Vector2i(p_value, scrolled.y)); }
void ScrollContainer::set_v_scroll(int32_t p_value) { scroll_to(Vector2i(scrolled.x, p_value)); }

/// Scrolls no further than it must.
void ScrollContainer::ensure_control_visible(Control *p_control) {
	ERR_FAIL_NULL(p_control);
	ERR_FAIL_COND_MSG(!is_ancestor_of(p_control), "Must be an ancestor of the control.");
	const Rect2 window = get_global_rect();
	const Rect2 wanted = p_control->get_global_rect();
	const Vector2 before = (window.position - wanted.position).max(Vector2());
	const Vector2 behind = (wanted.get_end() - window.get_end()).max(Vector2());
	scroll_to(scrolled + Vector2i(behind - before));
}

void ScrollContainer::_bind_methods() {
	BIND_PROPERTY(scroll_horizontal, set_h_scroll, get_h_scroll);
	BIND_PROPERTY(scroll_vertical, set_v_scroll, get_v_scroll);
	BIND_METHOD(ensure_control_visible, "control");
}

} // namespace godot
