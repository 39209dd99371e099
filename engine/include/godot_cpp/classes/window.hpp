// A window of the system, or one inside the game. The root of the scene tree is one.
#pragma once

#include <godot_cpp/classes/viewport.hpp>

namespace godot {

// Adds to a viewport what a window has: title, place, size limits, mode, flags, focus and content
// scaling. It overrides view_size, which the viewport asks for the size its controls lay
// themselves out in, so a change to anything that view_size depends on has to be followed by the
// inherited view_resized.
class Window : public Viewport {
	GDCLASS(Window, Viewport)

public:
	enum Mode {
		MODE_WINDOWED = 0,
		MODE_MINIMIZED = 1,
		MODE_MAXIMIZED = 2,
		MODE_FULLSCREEN = 3,
		MODE_EXCLUSIVE_FULLSCREEN = 4,
	};
	// These count up by one and are not masks, so they can't be joined with |: FLAG_BORDERLESS |
	// FLAG_ALWAYS_ON_TOP is 3, which is FLAG_TRANSPARENT.
	enum Flags {
		FLAG_RESIZE_DISABLED = 0,
		FLAG_BORDERLESS = 1,
		FLAG_ALWAYS_ON_TOP = 2,
		FLAG_TRANSPARENT = 3,
		FLAG_NO_FOCUS = 4,
		FLAG_POPUP = 5,
		FLAG_EXTEND_TO_TITLE = 6,
		FLAG_MOUSE_PASSTHROUGH = 7,
		// Not one more than the last name: 8 to 12 have no name here, so a loop up to it meets
		// values without an enumerator.
		FLAG_MAX = 13,
	};
	enum ContentScaleMode {
		CONTENT_SCALE_MODE_DISABLED = 0,
		CONTENT_SCALE_MODE_CANVAS_ITEMS = 1,
		CONTENT_SCALE_MODE_VIEWPORT = 2,
	};

	static const int NOTIFICATION_VISIBILITY_CHANGED = 30;
	static const int NOTIFICATION_THEME_CHANGED = 32;

	void set_title(const String &p_title);
	String get_title() const;
	void set_position(const Vector2i &p_position);
	Vector2i get_position() const;
	void move_to_center();
	void set_size(const Vector2i &p_size);
	Vector2i get_size() const;
	void reset_size();
	void set_max_size(const Vector2i &p_max_size);
	Vector2i get_max_size() const;
	void set_min_size(const Vector2i &p_min_size);
	Vector2i get_min_size() const;
	void set_mode(Window::Mode p_mode);
	Window::Mode get_mode() const;
	void set_flag(Window::Flags p_flag, bool p_enabled);
	bool get_flag(Window::Flags p_flag) const;
	void set_visible(bool p_visible);
	bool is_visible() const;
	void hide();
	void show();
	bool has_focus() const;
	void grab_focus();
	void set_content_scale_size(const Vector2i &p_size);
	Vector2i get_content_scale_size() const;
	void set_content_scale_mode(Window::ContentScaleMode p_mode);
	Window::ContentScaleMode get_content_scale_mode() const;
	void set_content_scale_factor(float p_factor);
	float get_content_scale_factor() const;
	void popup(const Rect2i &p_rect = Rect2i(0, 0, 0, 0));
	void popup_centered(const Vector2i &p_minsize = Vector2i(0, 0));
	void popup_centered_ratio(float p_ratio = 0.8);

protected:
	static void _bind_methods();
	Vector2 view_size() const override;

private:
	// Friendship isn't inherited, so the same line in Viewport doesn't open the private fields of
	// this class.
	friend struct engine::ViewAccess;
	String title;
	Vector2i position;
	Vector2i size = Vector2i(100, 100);
	Vector2i min_size;
	// Starts at 0 x 0 beside a size of 100 x 100, so zero can't be read as a real upper limit.
	Vector2i max_size;
	Vector2i content_scale_size;
	Mode mode = MODE_WINDOWED;
	ContentScaleMode content_scale_mode = CONTENT_SCALE_MODE_DISABLED;
	double content_scale_factor = 1.0;
	uint32_t flags = 0;
	bool visible = true;
	bool focused = false;
};

} // namespace godot

VARIANT_ENUM_CAST(Window::Mode);
VARIANT_ENUM_CAST(Window::Flags);
VARIANT_ENUM_CAST(Window::ContentScaleMode);
