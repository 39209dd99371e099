// The base of all user interface nodes: a rectangle laid out inside its parent that takes mouse, keys and focus.
#pragma once

#include <godot_cpp/classes/canvas_item.hpp>

namespace engine {
// Keeps a rectangle in two forms: anchors and offsets, which follow the parent's size, and the
// position and size that come of them. Setters for either form must leave both in agreement.
// Around the rectangle sit a pivot, rotation and scale for drawing, minimum sizes and size flags
// for containers, and the modes that decide who gets mouse and focus. Derived classes shape their
// behaviour through the virtual methods with a leading underscore.
struct ViewAccess;
}

namespace godot {

class Control : public CanvasItem {
	GDCLASS(Control, CanvasItem)

public:
	enum FocusMode {
		FOCUS_NONE = 0,
		FOCUS_CLICK = 1,
		FOCUS_ALL = 2,
		FOCUS_ACCESSIBILITY = 3,
	};
	// INHERITED leaves the choice to the ancestors, so the mode that counts is the one from
	// get_focus_mode_with_override(), not from get_focus_mode().
	enum FocusBehaviorRecursive {
		FOCUS_BEHAVIOR_INHERITED = 0,
		FOCUS_BEHAVIOR_DISABLED = 1,
		FOCUS_BEHAVIOR_ENABLED = 2,
	};
	enum MouseBehaviorRecursive {
		MOUSE_BEHAVIOR_INHERITED = 0,
		MOUSE_BEHAVIOR_DISABLED = 1,
		MOUSE_BEHAVIOR_ENABLED = 2,
	};
	enum LayoutPreset {
		PRESET_TOP_LEFT = 0,
		PRESET_TOP_RIGHT = 1,
		PRESET_BOTTOM_LEFT = 2,
		PRESET_BOTTOM_RIGHT = 3,
		PRESET_CENTER_LEFT = 4,
		PRESET_CENTER_TOP = 5,
		PRESET_CENTER_RIGHT = 6,
		PRESET_CENTER_BOTTOM = 7,
		PRESET_CENTER = 8,
		PRESET_LEFT_WIDE = 9,
		PRESET_TOP_WIDE = 10,
		PRESET_RIGHT_WIDE = 11,
		PRESET_BOTTOM_WIDE = 12,
		PRESET_VCENTER_WIDE = 13,
		PRESET_HCENTER_WIDE = 14,
		PRESET_FULL_RECT = 15,
	};
	// Bits to be combined: EXPAND_FILL is 1 | 2 = 3. SHRINK_BEGIN is 0, the lack of other bits, so
	// testing for it with & can't succeed.
	enum SizeFlags {
		SIZE_SHRINK_BEGIN = 0,
		SIZE_FILL = 1,
		SIZE_EXPAND = 2,
		SIZE_EXPAND_FILL = 3,
		SIZE_SHRINK_CENTER = 4,
		SIZE_SHRINK_END = 8,
	};
	enum MouseFilter {
		MOUSE_FILTER_STOP = 0,
		MOUSE_FILTER_PASS = 1,
		MOUSE_FILTER_IGNORE = 2,
	};
	enum GrowDirection {
		GROW_DIRECTION_BEGIN = 0,
		GROW_DIRECTION_END = 1,
		GROW_DIRECTION_BOTH = 2,
	};

	// These numbers reach _notification() as plain integers beside those of the base classes, so a
	// new one must not repeat a number used there.
	static const int NOTIFICATION_RESIZED = 40;
	static const int NOTIFICATION_MOUSE_ENTER = 41;
	static const int NOTIFICATION_MOUSE_EXIT = 42;
	static const int NOTIFICATION_MOUSE_ENTER_SELF = 60;
	static const int NOTIFICATION_MOUSE_EXIT_SELF = 61;
	static const int NOTIFICATION_FOCUS_ENTER = 43;
	static const int NOTIFICATION_FOCUS_EXIT = 44;
	static const int NOTIFICATION_THEME_CHANGED = 45;
	static const int NOTIFICATION_SCROLL_BEGIN = 47;
	static const int NOTIFICATION_SCROLL_END = 48;
	static const int NOTIFICATION_LAYOUT_DIRECTION_CHANGED = 49;

	void accept_event();
	Vector2 get_minimum_size() const;
	// The larger of the own and the custom minimum on each axis: (80, 20) and (50, 40) give (80,
	// 40).
	Vector2 get_combined_minimum_size() const;
	void set_anchors_preset(Control::LayoutPreset p_preset, bool p_keep_offsets = false);
	void set_anchors_and_offsets_preset(Control::LayoutPreset p_preset);
	// With p_push_opposite_anchor, an anchor moved past its opposite takes that one along: left
	// set to 0.8 while right is 0.5 moves right to 0.8 too.
	void set_anchor(Side p_side, float p_anchor, bool p_keep_offset = false, bool p_push_opposite_anchor = true);
	float get_anchor(Side p_side) const;
	void set_offset(Side p_side, float p_offset);
	// p_offset names the side that is asked for, not a distance.
	float get_offset(Side p_offset) const;
	void set_begin(const Vector2 &p_position);
	Vector2 get_begin() const;
	void set_end(const Vector2 &p_position);
	Vector2 get_end() const;
	void set_position(const Vector2 &p_position, bool p_keep_offsets = false);
	Vector2 get_position() const;
	void set_size(const Vector2 &p_size, bool p_keep_offsets = false);
	Vector2 get_size() const;
	void reset_size();
	void set_custom_minimum_size(const Vector2 &p_size);
	Vector2 get_custom_minimum_size() const;
	void set_global_position(const Vector2 &p_position, bool p_keep_offsets = false);
	Vector2 get_global_position() const;
	Vector2 get_screen_position() const;
	void set_rotation(float p_radians);
	float get_rotation() const;
	// There is no field for degrees, so this ends in the same `rotation` as set_rotation(): 90
	// becomes about 1.5708.
	void set_rotation_degrees(float p_degrees);
	float get_rotation_degrees() const;
	void set_scale(const Vector2 &p_scale);
	Vector2 get_scale() const;
	void set_pivot_offset(const Vector2 &p_pivot_offset);
	Vector2 get_pivot_offset() const;
	void set_pivot_offset_ratio(const Vector2 &p_ratio);
	Vector2 get_pivot_offset_ratio() const;
	// The fixed pivot plus the ratio's share of the size: a size of (200, 100), a ratio of (0.5,
	// 0.5) and a pivot of (10, 0) give (110, 50).
	Vector2 get_combined_pivot_offset() const;
	Vector2 get_parent_area_size() const;
	Rect2 get_rect() const;
	Rect2 get_global_rect() const;
	void set_focus_mode(Control::FocusMode p_mode);
	Control::FocusMode get_focus_mode() const;
	Control::FocusMode get_focus_mode_with_override() const;
	void set_focus_behavior_recursive(Control::FocusBehaviorRecursive p_focus_behavior_recursive);
	Control::FocusBehaviorRecursive get_focus_behavior_recursive() const;
	bool has_focus(bool p_ignore_hidden_focus = false) const;
	void grab_focus(bool p_hide_focus = false);
	void release_focus();
	void set_h_size_flags(BitField<Control::SizeFlags> p_flags);
	BitField<Control::SizeFlags> get_h_size_flags() const;
	void set_v_size_flags(BitField<Control::SizeFlags> p_flags);
	BitField<Control::SizeFlags> get_v_size_flags() const;
	void set_stretch_ratio(float p_ratio);
	float get_stretch_ratio() const;
	void add_theme_font_size_override(const StringName &p_name, int32_t p_font_size);
	void add_theme_color_override(const StringName &p_name, const Color &p_color);
	void add_theme_constant_override(const StringName &p_name, int32_t p_constant);
	void remove_theme_font_size_override(const StringName &p_name);
	void remove_theme_color_override(const StringName &p_name);
	void remove_theme_constant_override(const StringName &p_name);
	bool has_theme_font_size_override(const StringName &p_name) const;
	bool has_theme_color_override(const StringName &p_name) const;
	bool has_theme_constant_override(const StringName &p_name) const;
	Control *get_parent_control() const;
	void set_h_grow_direction(Control::GrowDirection p_direction);
	Control::GrowDirection get_h_grow_direction() const;
	void set_v_grow_direction(Control::GrowDirection p_direction);
	Control::GrowDirection get_v_grow_direction() const;
	void set_tooltip_text(const String &p_hint);
	String get_tooltip_text() const;
	void set_mouse_filter(Control::MouseFilter p_filter);
	Control::MouseFilter get_mouse_filter() const;
	Control::MouseFilter get_mouse_filter_with_override() const;
	void set_mouse_behavior_recursive(Control::MouseBehaviorRecursive p_mouse_behavior_recursive);
	Control::MouseBehaviorRecursive get_mouse_behavior_recursive() const;
	void set_clip_contents(bool p_enable);
	bool is_clipping_contents();
	void warp_mouse(const Vector2 &p_position);
	void update_minimum_size();

	virtual bool _has_point(const Vector2 &p_point) const;
	virtual Vector2 _get_minimum_size() const;
	virtual void _gui_input(const Ref<InputEvent> &p_event);

protected:
	static void _bind_methods();
	void _notification(int p_what);
	// These three serve properties that are not bound one by one. They must agree on the names, or
	// a listed property can't be read or saved.
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_ret) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;
	Transform2D local_transform() const override;

private:
	friend struct engine::ViewAccess;
	/// By Side: shares of the parent's size, and distances from there.
	double anchors[4] = {};
	// An edge lies at the parent's size times its anchor, plus its offset. In a parent 400 wide,
	// an anchor of 0.5 and an offset of -50 put it at 150.
	double offsets[4] = {};
	// Position and size repeat what anchors and offsets say for the parent's present size, so a
	// change to one form has to be carried over to the other.
	Vector2 position;
	Vector2 size;
	Vector2 custom_minimum_size;
	Vector2 pivot_offset;
	Vector2 pivot_offset_ratio;
	Vector2 scale = Vector2(1, 1);
	double rotation = 0.0;
	double stretch_ratio = 1.0;
	FocusMode focus_mode = FOCUS_NONE;
	FocusBehaviorRecursive focus_behavior = FOCUS_BEHAVIOR_INHERITED;
	MouseFilter mouse_filter = MOUSE_FILTER_STOP;
	MouseBehaviorRecursive mouse_behavior = MOUSE_BEHAVIOR_INHERITED;
	GrowDirection grow[2] = {GROW_DIRECTION_END, GROW_DIRECTION_END};
	// Plain integers, one for each axis, since a combination of flags need not be a named value of
	// the enum.
	int64_t size_flags[2] = {SIZE_FILL, SIZE_FILL};
	bool clip_contents = false;
	String tooltip_text;
	/// By kind and name, as "colors/font_color".
	Dictionary theme_overrides;

	// The kind is part of the key, so a colour and a constant may share a name without replacing
	// each other.
	void set_override(const String &p_kind, const StringName &p_name, const Variant &p_value);
	void lay_out();
	void keep_rect(const Vector2 &p_position, const Vector2 &p_size);
};

} // namespace godot

// These stand outside the namespace and after the class, because the macros specialise templates
// for enums that must be complete by then.
VARIANT_ENUM_CAST(Control::FocusMode);
VARIANT_ENUM_CAST(Control::FocusBehaviorRecursive);
VARIANT_ENUM_CAST(Control::MouseBehaviorRecursive);
VARIANT_ENUM_CAST(Control::LayoutPreset);
// A bit field and not an enum like its neighbours, so that combined flags pass through a Variant.
VARIANT_BITFIELD_CAST(Control::SizeFlags);
VARIANT_ENUM_CAST(Control::MouseFilter);
VARIANT_ENUM_CAST(Control::GrowDirection);
