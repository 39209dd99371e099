// Windows. Without a screen a window is its size, its place and whether the player looks at it.
#include <godot_cpp/classes/window.hpp>

#include "core/canvas_access.hpp"
#include "core/engine_class.hpp"
#include "core/testing.hpp"
#include "core/tree_data.hpp"
#include "core/view_access.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Holds the state of a window in plain fields and tells the tree when it changes. Sizes pass
// through the limits in set_size() and then reach the viewport's view_resized(), which uses
// view_size() for what is visible. Focus changes go through ViewAccess::set_window_focus(),
// whether they come from grab_focus() or from set_game_focus(). The popup methods work out a
// rectangle, and popup() applies it before the window is shown. Mode, flags, title and position
// are just stored and read back.
ENGINE_CLASS(Window)

namespace engine {

// Does nothing when the focus stays the same, so a repeated call sends no second notification or
// signal.
void ViewAccess::set_window_focus(Window *p_window, bool p_focused) {
	static const StringName focus_entered("focus_entered"), focus_exited("focus_exited");
	if (p_window->focused == p_focused) {
		return;
	}
	// The field is set first, so has_focus() already gives the new answer inside the handlers.
	p_window->focused = p_focused;
	const Watched window(p_window);
	p_window->propagate_notification(
			p_focused ? Node::NOTIFICATION_WM_WINDOW_FOCUS_IN : Node::NOTIFICATION_WM_WINDOW_FOCUS_OUT);
	// The notification runs through the nodes below, and one of them may free the window.
	if (window.still_here()) {
		p_window->emit_signal(p_focused ? focus_entered : focus_exited);
	}
}

// Changes the focus of the root window and then tells its whole tree about the application. The
// second part is sent even if the window already had this focus. Without a tree or a root nothing
// happens.
void set_game_focus(bool p_focused) {
	const SceneTree *tree = TreeAccess::current_tree();
	if (!tree || !tree->get_root()) {
		return;
	}
	Window *root = tree->get_root();
	const Watched window(root);
	ViewAccess::set_window_focus(root, p_focused);
	if (window.still_here()) {
		root->propagate_notification(
				p_focused ? Node::NOTIFICATION_APPLICATION_FOCUS_IN : Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
	}
}

} // namespace engine

namespace godot {

// The content scale size counts when both of its sides are above 0; otherwise the window's own
// size does. A window of 1280 by 720 with a factor of 2 shows 640 by 360, and with a content size
// of 320 by 180 it shows 160 by 90.
Vector2 Window::view_size() const {
	const Vector2 pixels =
			content_scale_size.x > 0 && content_scale_size.y > 0 ? Vector2(content_scale_size) : Vector2(size);
	return pixels / content_scale_factor;
}

void Window::set_size(const Vector2i &p_size) {
	// A side is at least 1, even without a minimum, so a window cannot become empty.
	const Vector2i wanted(std::max({p_size.x, min_size.x, 1}), std::max({p_size.y, min_size.y, 1}));
	// The maximum is applied last and so wins over the minimum: with a minimum of 200 and a
	// maximum of 100, asking for 50 gives 100. A maximum of 0 or less means no limit on that side.
	const Vector2i allowed(max_size.x > 0 ? std::min(wanted.x, max_size.x) : wanted.x,
			max_size.y > 0 ? std::min(wanted.y, max_size.y) : wanted.y);
	// A size that stays the same after the limits emits no size_changed and causes no new layout.
	if (allowed == size) {
		return;
	}
	size = allowed;
	view_resized();
}
Vector2i Window::get_size() const { return size; }
// The zero size is raised by the limits, so this gives the minimum size, or 1 by 1 without one.
void Window::reset_size() { set_size(Vector2i()); }
void Window::set_position(const Vector2i &p_position) { position = p_position; }
Vector2i Window::get_position() const { return position; }
// On a screen of 1920 by 1080, a window of 1280 by 720 goes to (320, 180). A window larger than
// the screen gets a negative place.
void Window::move_to_center() { position = (engine::display().screen_size - size) / 2; }

// The mode does not change the size or the place.
void Window::set_mode(Window::Mode p_mode) { mode = p_mode; }
Window::Mode Window::get_mode() const { return mode; }
void Window::set_flag(Window::Flags p_flag, bool p_enabled) {
	// The number of the flag becomes a shift below, so it has to be in range.
	ERR_FAIL_INDEX((int)p_flag, (int)FLAG_MAX);
	// The shift binds tighter than the other operators: flag number 3 sets or clears the bit with
	// the value 8, and the rest stay.
	flags = p_enabled ? flags | 1u << p_flag : flags & ~(1u << p_flag);
}
bool Window::get_flag(Window::Flags p_flag) const {
	ERR_FAIL_INDEX_V((int)p_flag, (int)FLAG_MAX, false);
	return flags >> p_flag & 1;
}

void Window::set_visible(bool p_visible) {
	static const StringName visibility_changed("visibility_changed");
	if (visible == p_visible) {
		return;
	}
	// Handlers that ask is_visible() get the new value. Outside the tree the change is silent.
	visible = p_visible;
	if (!is_inside_tree()) {
		return;
	}
	const engine::Watched self(this);
	// When tell() returns false, neither the signal nor the items below are reached.
	if (!engine::tell(this, NOTIFICATION_VISIBILITY_CHANGED)) {
		return;
	}
	emit_signal(visibility_changed);
	if (self.still_here()) {
		// The items below hear of it last, after the listeners of the window itself.
		engine::CanvasAccess::parent_visibility_changed(this, p_visible);
	}
}
bool Window::is_visible() const { return visible; }
void Window::show() { set_visible(true); }
void Window::hide() { set_visible(false); }
bool Window::has_focus() const { return focused; }
void Window::grab_focus() { engine::ViewAccess::set_window_focus(this, true); }

// The signal comes first, so a listener can still prepare the window before it is shown. It is
// emitted even if the window is already visible, while visibility_changed is not.
void Window::popup(const Rect2i &p_rect) {
	emit_signal("about_to_popup");
	// A rectangle without a size leaves both size and place alone, so its position is ignored too.
	if (p_rect.size != Vector2i()) {
		set_position(p_rect.position);
		set_size(p_rect.size);
	}
	set_visible(true);
}
void Window::popup_centered(const Vector2i &p_minsize) {
	// The window can grow here but not shrink: a size of 300 by 200 with a minimum of 400 by 100
	// becomes 400 by 200.
	const Vector2i wanted(std::max(size.x, p_minsize.x), std::max(size.y, p_minsize.y));
	popup(Rect2i((engine::display().screen_size - wanted) / 2, wanted));
}
void Window::popup_centered_ratio(float p_ratio) {
	// The present size plays no part. A ratio of 0.5 on a screen of 1920 by 1080 gives 960 by 540
	// at (480, 270), and fractions are cut off. A ratio of 0 gives no size, so popup() keeps the
	// old rectangle.
	const Vector2i wanted = Vector2i(Vector2(engine::display().screen_size) * p_ratio);
	popup(Rect2i((engine::display().screen_size - wanted) / 2, wanted));
}

// Plain values.

void Window::set_title(const String &p_title) { title = p_title; }
String Window::get_title() const { return title; }
void Window::set_max_size(const Vector2i &p_max_size) {
	max_size = p_max_size;
	// Passing the present size again applies the new limit at once: a window 800 wide with a new
	// maximum of 600 becomes 600 wide.
	set_size(size);
}
Vector2i Window::get_max_size() const { return max_size; }
void Window::set_min_size(const Vector2i &p_min_size) {
	min_size = p_min_size;
	// Lowering the minimum later does not bring back the size from before.
	set_size(size);
}
Vector2i Window::get_min_size() const { return min_size; }
void Window::set_content_scale_size(const Vector2i &p_size) {
	content_scale_size = p_size;
	// What is visible may change though the window's size does not, so the layout is done here
	// without set_size().
	view_resized();
}
Vector2i Window::get_content_scale_size() const { return content_scale_size; }
// The mode is kept for reading back; view_size() does not use it.
void Window::set_content_scale_mode(Window::ContentScaleMode p_mode) { content_scale_mode = p_mode; }
Window::ContentScaleMode Window::get_content_scale_mode() const { return content_scale_mode; }
void Window::set_content_scale_factor(float p_factor) {
	// view_size() divides by the factor, so 0 must be kept out, and a negative one would turn the
	// view's size negative.
	ERR_FAIL_COND(p_factor <= 0.0);
	content_scale_factor = p_factor;
	view_resized();
}
float Window::get_content_scale_factor() const { return content_scale_factor; }

void Window::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_title", "title"), &Window::set_title);
	ClassDB::bind_method(D_METHOD("get_title"), &Window::get_title);
	ClassDB::bind_method(D_METHOD("set_position", "position"), &Window::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &Window::get_position);
	ClassDB::bind_method(D_METHOD("move_to_center"), &Window::move_to_center);
	ClassDB::bind_method(D_METHOD("set_size", "size"), &Window::set_size);
	ClassDB::bind_method(D_METHOD("get_size"), &Window::get_size);
	ClassDB::bind_method(D_METHOD("reset_size"), &Window::reset_size);
	ClassDB::bind_method(D_METHOD("set_max_size", "max_size"), &Window::set_max_size);
	ClassDB::bind_method(D_METHOD("get_max_size"), &Window::get_max_size);
	ClassDB::bind_method(D_METHOD("set_min_size", "min_size"), &Window::set_min_size);
	ClassDB::bind_method(D_METHOD("get_min_size"), &Window::get_min_size);
	ClassDB::bind_method(D_METHOD("set_mode", "mode"), &Window::set_mode);
	ClassDB::bind_method(D_METHOD("get_mode"), &Window::get_mode);
	ClassDB::bind_method(D_METHOD("set_flag", "flag", "enabled"), &Window::set_flag);
	ClassDB::bind_method(D_METHOD("get_flag", "flag"), &Window::get_flag);
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &Window::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &Window::is_visible);
	ClassDB::bind_method(D_METHOD("hide"), &Window::hide);
	ClassDB::bind_method(D_METHOD("show"), &Window::show);
	ClassDB::bind_method(D_METHOD("has_focus"), &Window::has_focus);
	ClassDB::bind_method(D_METHOD("grab_focus"), &Window::grab_focus);
	ClassDB::bind_method(D_METHOD("set_content_scale_size", "size"), &Window::set_content_scale_size);
	ClassDB::bind_method(D_METHOD("get_content_scale_size"), &Window::get_content_scale_size);
	ClassDB::bind_method(D_METHOD("set_content_scale_mode", "mode"), &Window::set_content_scale_mode);
	ClassDB::bind_method(D_METHOD("get_content_scale_mode"), &Window::get_content_scale_mode);
	ClassDB::bind_method(D_METHOD("set_content_scale_factor", "factor"), &Window::set_content_scale_factor);
	ClassDB::bind_method(D_METHOD("get_content_scale_factor"), &Window::get_content_scale_factor);
	// The default has no size, which popup() takes as a wish to keep the present rectangle.
	ClassDB::bind_method(D_METHOD("popup", "rect"), &Window::popup, DEFVAL(Rect2i(0, 0, 0, 0)));
	ClassDB::bind_method(D_METHOD("popup_centered", "minsize"), &Window::popup_centered, DEFVAL(Vector2i(0, 0)));
	ClassDB::bind_method(D_METHOD("popup_centered_ratio", "ratio"), &Window::popup_centered_ratio, DEFVAL(0.8));

	// The names in the hint count from 0, so their order must follow the values of the Mode enum.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "mode", PROPERTY_HINT_ENUM,
						 "Windowed,Minimized,Maximized,Fullscreen,Exclusive Fullscreen"),
			"set_mode", "get_mode");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "title"), "set_title", "get_title");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2I, "position", PROPERTY_HINT_NONE, "suffix:px"), "set_position",
			"get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2I, "size", PROPERTY_HINT_NONE, "suffix:px"), "set_size", "get_size");
	ADD_GROUP("Flags", "");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");
	// These properties share one setter and one getter, and the last argument is passed to them as
	// the flag. Setting borderless to true calls set_flag(FLAG_BORDERLESS, true).
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "unresizable"), "set_flag", "get_flag", FLAG_RESIZE_DISABLED);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "borderless"), "set_flag", "get_flag", FLAG_BORDERLESS);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "always_on_top"), "set_flag", "get_flag", FLAG_ALWAYS_ON_TOP);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "transparent"), "set_flag", "get_flag", FLAG_TRANSPARENT);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "unfocusable"), "set_flag", "get_flag", FLAG_NO_FOCUS);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "popup_window"), "set_flag", "get_flag", FLAG_POPUP);
	ADD_GROUP("Limits", "");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2I, "min_size", PROPERTY_HINT_NONE, "suffix:px"), "set_min_size",
			"get_min_size");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2I, "max_size", PROPERTY_HINT_NONE, "suffix:px"), "set_max_size",
			"get_max_size");
	// The editor leaves this prefix out of the names it shows in the group.
	ADD_GROUP("Content Scale", "content_scale_");
	ADD_PROPERTY(
			PropertyInfo(Variant::VECTOR2I, "content_scale_size"), "set_content_scale_size", "get_content_scale_size");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "content_scale_mode", PROPERTY_HINT_ENUM, "Disabled,Canvas Items,Viewport"),
			"set_content_scale_mode", "get_content_scale_mode");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "content_scale_factor", PROPERTY_HINT_RANGE, "0.5,8.0,0.01"),
			"set_content_scale_factor", "get_content_scale_factor");

	ADD_SIGNAL(MethodInfo(
			"window_input", PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent")));
	ADD_SIGNAL(MethodInfo("files_dropped", PropertyInfo(Variant::PACKED_STRING_ARRAY, "files")));
	// These signals carry no arguments, so their names are enough to declare them.
	for (const char *name : {"mouse_entered", "mouse_exited", "focus_entered", "focus_exited", "close_requested",
				 "go_back_requested", "visibility_changed", "about_to_popup", "theme_changed", "dpi_changed",
				 "titlebar_changed", "title_changed"}) {
		ADD_SIGNAL(MethodInfo(name));
	}

	// Notifications are bound as plain numbers, while the constants after them belong to their
	// enums.
	BIND_CONSTANT(NOTIFICATION_VISIBILITY_CHANGED);
	BIND_CONSTANT(NOTIFICATION_THEME_CHANGED);
	BIND_ENUM_CONSTANT(MODE_WINDOWED);
	BIND_ENUM_CONSTANT(MODE_MINIMIZED);
	BIND_ENUM_CONSTANT(MODE_MAXIMIZED);
	BIND_ENUM_CONSTANT(MODE_FULLSCREEN);
	BIND_ENUM_CONSTANT(MODE_EXCLUSIVE_FULLSCREEN);
	BIND_ENUM_CONSTANT(FLAG_RESIZE_DISABLED);
	BIND_ENUM_CONSTANT(FLAG_BORDERLESS);
	BIND_ENUM_CONSTANT(FLAG_ALWAYS_ON_TOP);
	BIND_ENUM_CONSTANT(FLAG_TRANSPARENT);
	BIND_ENUM_CONSTANT(FLAG_NO_FOCUS);
	BIND_ENUM_CONSTANT(FLAG_POPUP);
	BIND_ENUM_CONSTANT(FLAG_EXTEND_TO_TITLE);
	BIND_ENUM_CONSTANT(FLAG_MOUSE_PASSTHROUGH);
	BIND_ENUM_CONSTANT(FLAG_MAX);
	BIND_ENUM_CONSTANT(CONTENT_SCALE_MODE_DISABLED);
	BIND_ENUM_CONSTANT(CONTENT_SCALE_MODE_CANVAS_ITEMS);
	BIND_ENUM_CONSTANT(CONTENT_SCALE_MODE_VIEWPORT);
}

} // namespace godot
