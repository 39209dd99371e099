// Controls: a rectangle held by anchors and offsets, and what the mouse and the focus may do with it.
//
// Each side lies at a share of the parent's size plus an offset. Moving or sizing a control changes its offsets; a
// change of the parent's size lays it out anew. In a row, a column or a panel it has no say in its place.
#include <godot_cpp/classes/control.hpp>

#include "core/engine_class.hpp"
#include "core/tree_data.hpp"
#include "core/view_access.hpp"

#include <godot_cpp/classes/box_container.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <vector>

// Works out a control's rectangle from its anchors and offsets in lay_out(), the one place here
// that writes position and size. Setters change the numbers and call lay_out(); keep_rect() and
// anchors_for() go the other way, from a wanted rectangle to the numbers. What changes a smallest
// size or the content of a container goes through lay_out_around(), since its neighbours may have
// to move as well. Signals and notifications can run script that frees the control, so the steps
// after them ask Watched first. The viewport holds the focus, and one dictionary holds the theme
// overrides.
ENGINE_CLASS(Control)

namespace godot {

using engine::Watched;

/// By preset: the anchors of the left, top, right and bottom sides.
static const double PRESET_ANCHORS[][4] = {
		{0, 0, 0, 0},
		{1, 0, 1, 0},
		{0, 1, 0, 1},
		{1, 1, 1, 1},
		{0, 0.5, 0, 0.5},
		{0.5, 0, 0.5, 0},
		{1, 0.5, 1, 0.5},
		{0.5, 1, 0.5, 1},
		{0.5, 0.5, 0.5, 0.5},
		{0, 0, 0, 1},
		{0, 0, 1, 0},
		{1, 0, 1, 1},
		{0, 1, 1, 1},
		{0.5, 0, 0.5, 1},
		{0, 0.5, 1, 0.5},
		{0, 0, 1, 1},
};

// The point is in the control's own coordinates, so the rectangle starts at zero. The right and
// bottom edges don't belong to it: with a size of 100 by 20, (0, 0) is inside and (100, 5) is not.
bool Control::_has_point(const Vector2 &p_point) const { return Rect2(Vector2(), size).has_point(p_point); }
Vector2 Control::_get_minimum_size() const { return Vector2(); }
void Control::_gui_input(const Ref<InputEvent> &p_event) {}

/// The row, column or panel that says where a control is. Null for one that says it itself.
static Control *arranged_by(const Control *p_control) {
	// A top-level control gets null here, so it places itself even as the child of a container.
	Control *above = p_control->get_parent_control();
	return Object::cast_to<BoxContainer>(above) || Object::cast_to<PanelContainer>(above) ? above : nullptr;
}

/// Without the sides that anchors and offsets would give it.
static Rect2 place_in(const Control *p_container, const Control *p_control, const Vector2 &p_least) {
	// A panel gives each child its whole size, whatever the child's smallest size is.
	if (Object::cast_to<PanelContainer>(p_container)) {
		return Rect2(Vector2(), p_container->get_size());
	}
	// Axis 1 is y, for a column; any other box is laid out as a row along x. Across that axis the
	// child fills the container. In a column of 200 by 300, after visible children with least
	// heights of 30 and 50, a child with a least height of 20 gets the position (0, 80) and the
	// size (200, 20).
	const int along = Object::cast_to<VBoxContainer>(p_container) ? 1 : 0;
	Rect2 place(Vector2(), p_container->get_size());
	place.size[along] = p_least[along];
	engine::ChildWalk walk(p_container);
	// The walk ends at the control itself, as what comes after it doesn't push it along. A sibling
	// counts by its own visible flag, so hiding the container as a whole doesn't change the places
	// in it.
	for (Node *node = walk.next(); node && node != p_control; node = walk.next()) {
		const Control *before = Object::cast_to<Control>(node);
		if (before && before->is_visible()) {
			place.position[along] += before->get_combined_minimum_size()[along];
		}
	}
	return place;
}

/// With all that may need more or less room for it: the containers around it, and what else is in them.
static void lay_out_around(Control *p_control) {
	// Containers can stand in containers, and a changed child may change the room that each of
	// them needs. The climb ends at the first control that places itself.
	Control *outermost = p_control;
	while (Control *above = arranged_by(outermost)) {
		outermost = above;
	}
	// Ids are kept instead of pointers because a layout runs script, which may free controls still
	// waiting here. The list grows during the loop, so it goes by index: push_back() would
	// invalidate iterators. Containers come before their children, which read the container's new
	// size.
	std::vector<uint64_t> all = {outermost->get_instance_id()};
	for (size_t i = 0; i < all.size(); i++) {
		Control *each = Object::cast_to<Control>(ObjectDB::get_instance(all[i]));
		if (!each || !each->is_inside_tree()) {
			continue;
		}
		// lay_out() goes on to the children just when the size has changed. Arranged children are
		// queued as well because a sibling's new smallest size can move them while the container
		// stays as large as it was. They are collected before the layout, since its signals may
		// free this control.
		engine::ChildWalk walk(each);
		while (const Node *node = walk.next()) {
			const Control *child = Object::cast_to<Control>(node);
			if (child && arranged_by(child)) {
				all.push_back(child->get_instance_id());
			}
		}
		engine::ViewAccess::lay_out(each);
	}
}

void Control::_notification(int p_what) {
	switch (p_what) {
		// Outside the tree the parent's area counts as zero, so anchors had no effect until now.
		// The containers around are included because the newcomer takes up room in them.
		case NOTIFICATION_ENTER_TREE: lay_out_around(this); break;
		case NOTIFICATION_EXIT_TREE: engine::ViewAccess::forget(this); break;
		case CanvasItem::NOTIFICATION_VISIBILITY_CHANGED:
			if (!is_visible_in_tree()) {
				engine::ViewAccess::forget(this);
			}
			// place_in() leaves hidden siblings out of its sum, so showing or hiding one control
			// moves those after it.
			if (arranged_by(this)) {
				lay_out_around(this);
			}
			break;
		default: break;
	}
}

// Layout.

Vector2 Control::get_parent_area_size() const {
	// With an area of zero the anchors count for nothing and the offsets alone make the rectangle.
	if (!is_inside_tree()) {
		return Vector2();
	}
	// A control above gives its size. Another canvas item, such as a Node2D, has none and gives
	// zero. With a plain node above, or as top level, the control measures itself by the visible
	// rectangle of the viewport.
	const CanvasItem *above = is_set_as_top_level() ? nullptr : cast_to<CanvasItem>(get_parent());
	if (const Control *control = cast_to<Control>(above)) {
		return control->size;
	}
	return above ? Vector2() : get_viewport()->get_visible_rect().size;
}

Vector2 Control::get_minimum_size() const {
	static const StringName method("_get_minimum_size");
	Variant answer;
	// A script's answer replaces the native one instead of adding to it; the native method runs
	// when call_script_method() returns false.
	return godot::internal::call_script_method(this, method, nullptr, 0, answer) ? Vector2(answer)
																				 : _get_minimum_size();
}

Vector2 Control::get_combined_minimum_size() const {
	// The larger value wins on each axis by itself: an own size of (80, 20) and a custom one of
	// (50, 40) give (80, 40).
	const Vector2 own = get_minimum_size();
	return Vector2(std::max(own.x, custom_minimum_size.x), std::max(own.y, custom_minimum_size.y));
}

void Control::lay_out() {
	static const StringName resized("resized"), item_rect_changed("item_rect_changed");
	const Vector2 area = get_parent_area_size();
	const Vector2 least = get_combined_minimum_size();
	Vector2 new_position, new_size;
	for (int axis = 0; axis < 2; axis++) {
		// Index 0 is left, 1 top, 2 right and 3 bottom, so axis and axis + 2 are the two sides of
		// one axis. In a parent 400 wide, anchors of 0.5 with offsets of -20 and 20 give 180 and
		// 220.
		const double begin = offsets[axis] + anchors[axis] * area[axis];
		const double end = offsets[axis + 2] + anchors[axis + 2] * area[axis];
		// What the sides fall short of the smallest size is added, and the grow direction says
		// where. From 180 to 220 with a least width of 100, 60 is missing: growing to the end
		// starts at 180, to the beginning at 120, both ways at 150. Sides that have crossed count
		// too: from 50 to 30 with a least of 10, 30 is missing and the size becomes 10.
		const double missing = std::max(0.0, least[axis] - (end - begin));
		const double before = grow[axis] == GROW_DIRECTION_END ? 0.0
				: grow[axis] == GROW_DIRECTION_BEGIN		   ? missing
															   : missing / 2.0;
		new_position[axis] = begin - before;
		new_size[axis] = end - begin + missing;
	}
	// The container's word replaces the result but leaves anchors and offsets as they are, so they
	// count again once the control is out of the container.
	if (const Control *container = arranged_by(this)) {
		const Rect2 place = place_in(container, this, least);
		new_position = place.position;
		new_size = place.size;
	}
	const bool has_moved = new_position != position;
	const bool has_resized = new_size != size;
	// This ends the chain of layouts where nothing changes. Children needn't be visited then, as
	// the area they measure themselves by is the same.
	if (!has_moved && !has_resized) {
		return;
	}
	// Both are stored before anyone is told, so handlers read the new rectangle, and a layout
	// started from a handler compares with it instead of repeating this one.
	position = new_position;
	size = new_size;
	// moved() and each signal below may lead to this control being freed or taken out of the tree,
	// so the members are touched again after a check.
	const Watched self(this);
	moved();
	if (!self.still_here() || !is_inside_tree()) {
		return;
	}
	// The control hears of its new size first, then those connected to the signal, then the
	// children. A handler that changes a child's offsets or anchors does so before that child is
	// laid out here.
	if (has_resized) {
		if (!engine::tell(this, NOTIFICATION_RESIZED)) {
			return;
		}
		emit_signal(resized);
		if (!self.still_here()) {
			return;
		}
		// Direct children are enough: a control below a plain node or a Node2D doesn't measure
		// itself by this one, and a child whose size changes goes on to its own children.
		engine::ChildWalk walk(this);
		while (Node *node = walk.next()) {
			if (Control *child = cast_to<Control>(node)) {
				child->lay_out();
			}
		}
	}
	// A child's handlers may have freed this control in the meantime. A mere move gets here too,
	// without the resized signal.
	if (self.still_here()) {
		emit_signal(item_rect_changed);
		queue_redraw();
	}
}

// Solves the formula of lay_out() for the offsets, with the anchors as they are. In an area 400
// wide with both anchors at 1, a position of 300 and a width of 80 give the offsets -100 and -20.
// The rectangle itself changes at the caller's next lay_out().
void Control::keep_rect(const Vector2 &p_position, const Vector2 &p_size) {
	const Vector2 area = get_parent_area_size();
	for (int axis = 0; axis < 2; axis++) {
		offsets[axis] = p_position[axis] - anchors[axis] * area[axis];
		offsets[axis + 2] = p_position[axis] + p_size[axis] - anchors[axis + 2] * area[axis];
	}
}

void Control::set_anchor(Side p_side, float p_anchor, bool p_keep_offset, bool p_push_opposite_anchor) {
	ERR_FAIL_INDEX((int)p_side, 4);
	// Taken before the anchors change, to be given back by keep_rect() below.
	const Vector2 kept_position = position, kept_size = size;
	// Sides are numbered left, top, right, bottom, so the opposite one is two further on: top, 1,
	// gives 3, and bottom, 3, gives 1.
	const int opposite = (p_side + 2) % 4;
	anchors[p_side] = p_anchor;
	// The left or top anchor may not lie beyond its opposite, nor the right or bottom one before
	// it.
	const bool crossed = p_side < 2 ? p_anchor > anchors[opposite] : p_anchor < anchors[opposite];
	if (crossed) {
		// With left at 0.2 and right at 0.5, setting left to 0.8 moves right to 0.8 when pushing;
		// without pushing, left stops at 0.5.
		anchors[p_push_opposite_anchor ? opposite : (int)p_side] =
				p_push_opposite_anchor ? p_anchor : anchors[opposite];
	}
	// Without kept offsets the control stays where it is and the offsets are worked out for the
	// new anchor. With them the offsets stay and the control moves.
	if (!p_keep_offset) {
		keep_rect(kept_position, kept_size);
	}
	lay_out();
}
float Control::get_anchor(Side p_side) const {
	ERR_FAIL_INDEX_V((int)p_side, 4, 0.0);
	return anchors[p_side];
}
// By default this changes what the control holds on to, not where it is: the offsets are worked
// out anew for the old rectangle. set_anchors_and_offsets_preset() is the one that moves it to the
// preset's place.
void Control::set_anchors_preset(Control::LayoutPreset p_preset, bool p_keep_offsets) {
	ERR_FAIL_INDEX((int)p_preset, 16);
	const Vector2 kept_position = position, kept_size = size;
	// The preset is the index of a row, so the values of the enum and the rows of PRESET_ANCHORS
	// have to keep the same order.
	std::copy_n(PRESET_ANCHORS[p_preset], 4, anchors);
	if (!p_keep_offsets) {
		keep_rect(kept_position, kept_size);
	}
	lay_out();
}
void Control::set_anchors_and_offsets_preset(Control::LayoutPreset p_preset) {
	ERR_FAIL_INDEX((int)p_preset, 16);
	std::copy_n(PRESET_ANCHORS[p_preset], 4, anchors);
	const Vector2 least = get_combined_minimum_size();
	// With a least width of 100, anchors of 0.5 give the offsets -50 and 50, which centres the
	// control; anchors of 1 give -100 and 0, which ends it at the parent's far side. A stretched
	// axis gets two zeros and reaches exactly from anchor to anchor.
	for (int axis = 0; axis < 2; axis++) {
		// A side that isn't stretched holds the smallest size, around its anchor.
		const double length = anchors[axis] == anchors[axis + 2] ? least[axis] : 0.0;
		offsets[axis] = -length * anchors[axis];
		offsets[axis + 2] = length * (1.0 - anchors[axis + 2]);
	}
	lay_out();
}
void Control::set_offset(Side p_side, float p_offset) {
	ERR_FAIL_INDEX((int)p_side, 4);
	offsets[p_side] = p_offset;
	lay_out();
}
float Control::get_offset(Side p_offset) const {
	ERR_FAIL_INDEX_V((int)p_offset, 4, 0.0);
	return offsets[p_offset];
}
// These are offsets from the anchors, not a place in the parent: they equal the position when the
// left and top anchors are 0 and the control needn't grow. set_end() does the same for the right
// and bottom sides.
void Control::set_begin(const Vector2 &p_position) {
	offsets[SIDE_LEFT] = p_position.x;
	offsets[SIDE_TOP] = p_position.y;
	lay_out();
}
Vector2 Control::get_begin() const { return Vector2(offsets[SIDE_LEFT], offsets[SIDE_TOP]); }
void Control::set_end(const Vector2 &p_position) {
	offsets[SIDE_RIGHT] = p_position.x;
	offsets[SIDE_BOTTOM] = p_position.y;
	lay_out();
}
Vector2 Control::get_end() const { return Vector2(offsets[SIDE_RIGHT], offsets[SIDE_BOTTOM]); }

/// With kept offsets the anchors move in place of them.
static void anchors_for(double *r_anchors, const double *p_offsets, const Vector2 &p_area, const Rect2 &p_rect) {
	for (int axis = 0; axis < 2; axis++) {
		// The offsets stay and the anchors are solved for. In an area 400 wide, offsets of 10 and
		// -10 and a rectangle from 110 to 290 give the anchors 0.25 and 0.75. An axis without any
		// area keeps its anchors, as there is nothing to divide by.
		if (p_area[axis] > 0.0) {
			r_anchors[axis] = (p_rect.position[axis] - p_offsets[axis]) / p_area[axis];
			r_anchors[axis + 2] = (p_rect.get_end()[axis] - p_offsets[axis + 2]) / p_area[axis];
		}
	}
}

// In a container the new numbers are stored, but lay_out() goes on using the place that the
// container gives.
void Control::set_position(const Vector2 &p_position, bool p_keep_offsets) {
	if (p_keep_offsets) {
		anchors_for(anchors, offsets, get_parent_area_size(), Rect2(p_position, size));
	} else {
		keep_rect(p_position, size);
	}
	lay_out();
}
Vector2 Control::get_position() const { return position; }
void Control::set_size(const Vector2 &p_size, bool p_keep_offsets) {
	// The size is raised to the smallest one before the offsets are worked out. Otherwise
	// lay_out() would add the difference by the grow direction: asking for 10 with a least of 50
	// while growing to the beginning would shift the control by 40.
	const Vector2 least = get_combined_minimum_size();
	const Vector2 wanted(std::max(p_size.x, least.x), std::max(p_size.y, least.y));
	if (p_keep_offsets) {
		anchors_for(anchors, offsets, get_parent_area_size(), Rect2(position, wanted));
	} else {
		keep_rect(position, wanted);
	}
	lay_out();
}
Vector2 Control::get_size() const { return size; }
// set_size() raises the zero to the smallest size.
void Control::reset_size() { set_size(Vector2()); }
void Control::set_custom_minimum_size(const Vector2 &p_size) {
	custom_minimum_size = p_size;
	// A plain lay_out() would not do: in a container the siblings and the container itself depend
	// on this value too.
	update_minimum_size();
}
Vector2 Control::get_custom_minimum_size() const { return custom_minimum_size; }
// To be called when the answer of get_minimum_size() changes. No smallest size is stored, as each
// layout asks for it anew, so all this has to do is bring the layout about and then tell those
// connected.
void Control::update_minimum_size() {
	const Watched self(this);
	lay_out_around(this);
	if (self.still_here()) {
		emit_signal("minimum_size_changed");
	}
}
void Control::set_h_grow_direction(Control::GrowDirection p_direction) {
	grow[0] = p_direction;
	// The direction shows when the sides leave less room than the smallest size; otherwise the
	// layout finds nothing changed.
	lay_out();
}
Control::GrowDirection Control::get_h_grow_direction() const { return grow[0]; }
void Control::set_v_grow_direction(Control::GrowDirection p_direction) {
	grow[1] = p_direction;
	lay_out();
}
Control::GrowDirection Control::get_v_grow_direction() const { return grow[1]; }

// Places.

Transform2D Control::local_transform() const {
	Transform2D turned;
	turned.set_rotation_and_scale(rotation, scale);
	const Vector2 pivot = get_combined_pivot_offset();
	// The origin is set so that the pivot stays in place while the rest turns and scales around
	// it. With a position of 10, a pivot of 50 and a scale of 2 the origin is 10 + 50 - 100 = -40,
	// and the pivot still lands on -40 + 2 * 50 = 60.
	turned.set_origin(position + pivot - turned.basis_xform(pivot));
	return turned;
}
void Control::set_global_position(const Vector2 &p_position, bool p_keep_offsets) {
	const CanvasItem *above = is_set_as_top_level() ? nullptr : cast_to<CanvasItem>(get_parent());
	// Positions are relative to the canvas item above, so the wanted point is taken back through
	// its transform. The shift that the pivot causes doesn't depend on the position, so the old
	// position serves to find it: with a shift of -50, asking for 0 stores 50.
	const Vector2 in_parent = above ? above->get_global_transform().affine_inverse().xform(p_position) : p_position;
	// The corner that is asked for is the one after turning and scaling about the pivot.
	set_position(in_parent - (local_transform().get_origin() - position), p_keep_offsets);
}
Vector2 Control::get_global_position() const { return get_global_transform().get_origin(); }
Vector2 Control::get_screen_position() const { return get_global_transform_with_canvas().get_origin(); }
// The corner is the turned and scaled one, but the rectangle stays upright: for a turned control
// this is not the box around it. get_global_rect() works the same way.
Rect2 Control::get_rect() const { return Rect2(local_transform().get_origin(), size * scale); }
Rect2 Control::get_global_rect() const {
	const Transform2D place = get_global_transform();
	return Rect2(place.get_origin(), place.get_scale() * size);
}
// Rotation, scale and pivot have no part in the layout, just in local_transform(). So their
// setters call moved() and leave position and size alone.
void Control::set_rotation(float p_radians) {
	rotation = p_radians;
	moved();
}
float Control::get_rotation() const { return rotation; }
void Control::set_rotation_degrees(float p_degrees) { set_rotation(Math::deg_to_rad(p_degrees)); }
float Control::get_rotation_degrees() const { return Math::rad_to_deg(rotation); }
void Control::set_scale(const Vector2 &p_scale) {
	// A scale of zero would make the transform impossible to invert, and set_global_position() of
	// what is below needs the inverse. Each axis is replaced by itself: (0, 2) becomes
	// (CMP_EPSILON, 2).
	scale = Vector2(p_scale.x == 0 ? (real_t)CMP_EPSILON : p_scale.x, p_scale.y == 0 ? (real_t)CMP_EPSILON : p_scale.y);
	moved();
}
Vector2 Control::get_scale() const { return scale; }
void Control::set_pivot_offset(const Vector2 &p_pivot_offset) {
	pivot_offset = p_pivot_offset;
	moved();
}
Vector2 Control::get_pivot_offset() const { return pivot_offset; }
void Control::set_pivot_offset_ratio(const Vector2 &p_ratio) {
	pivot_offset_ratio = p_ratio;
	moved();
}
Vector2 Control::get_pivot_offset_ratio() const { return pivot_offset_ratio; }
// The ratio makes the pivot follow the size: at 200 by 100, a ratio of (0.5, 0.5) and an offset of
// (10, 0) give (110, 50).
Vector2 Control::get_combined_pivot_offset() const { return pivot_offset + pivot_offset_ratio * size; }
Control *Control::get_parent_control() const {
	// Just the direct parent counts. A plain node in between cuts the control off from containers
	// and from inherited focus and mouse behaviour.
	return is_set_as_top_level() ? nullptr : cast_to<Control>(get_parent());
}

// Focus and mouse.

void Control::set_focus_mode(Control::FocusMode p_mode) {
	focus_mode = p_mode;
	if (p_mode == FOCUS_NONE) {
		release_focus();
	}
}
Control::FocusMode Control::get_focus_mode() const { return focus_mode; }
Control::FocusMode Control::get_focus_mode_with_override() const {
	const Control *control = this;
	// Climbs to the nearest control, this one included, that doesn't inherit its behaviour. If
	// that one is disabled, the answer is FOCUS_NONE; if it is enabled, or the climb runs out of
	// controls, this control's own focus_mode counts, not the ancestor's.
	while (control && control->focus_behavior == FOCUS_BEHAVIOR_INHERITED) {
		control = control->get_parent_control();
	}
	return control && control->focus_behavior == FOCUS_BEHAVIOR_DISABLED ? FOCUS_NONE : focus_mode;
}
void Control::set_focus_behavior_recursive(Control::FocusBehaviorRecursive p_focus_behavior_recursive) {
	focus_behavior = p_focus_behavior_recursive;
	// The change can reach any control further down, so the one that has the focus is asked
	// whether it may still keep it, instead of going through all of them.
	Control *focused = is_inside_tree() ? get_viewport()->gui_get_focus_owner() : nullptr;
	if (focused && focused->get_focus_mode_with_override() == FOCUS_NONE) {
		focused->release_focus();
	}
}
Control::FocusBehaviorRecursive Control::get_focus_behavior_recursive() const { return focus_behavior; }
bool Control::has_focus(bool p_ignore_hidden_focus) const {
	return is_inside_tree() && get_viewport()->gui_get_focus_owner() == this;
}
void Control::grab_focus(bool p_hide_focus) {
	ERR_FAIL_COND(!is_inside_tree());
	// Asks for the mode with its ancestors' say, so a control below a disabled one is refused even
	// if its own mode allows focus.
	if (get_focus_mode_with_override() == FOCUS_NONE) {
		WARN_PRINT("This control can't grab focus. Use set_focus_mode() and set_focus_behavior_recursive() to allow a "
				   "control to get focus.");
		return;
	}
	engine::ViewAccess::set_focus_owner(get_viewport(), this);
}
void Control::release_focus() {
	// Without this check, releasing would take the focus from whichever other control has it.
	if (has_focus()) {
		engine::ViewAccess::set_focus_owner(get_viewport(), nullptr);
	}
}
void Control::set_mouse_filter(Control::MouseFilter p_filter) {
	ERR_FAIL_INDEX((int)p_filter, 3);
	mouse_filter = p_filter;
}
Control::MouseFilter Control::get_mouse_filter() const { return mouse_filter; }
Control::MouseFilter Control::get_mouse_filter_with_override() const {
	// The same climb as for the focus, with MOUSE_FILTER_IGNORE as the answer below a disabled
	// control.
	const Control *control = this;
	while (control && control->mouse_behavior == MOUSE_BEHAVIOR_INHERITED) {
		control = control->get_parent_control();
	}
	return control && control->mouse_behavior == MOUSE_BEHAVIOR_DISABLED ? MOUSE_FILTER_IGNORE : mouse_filter;
}
void Control::set_mouse_behavior_recursive(Control::MouseBehaviorRecursive p_mouse_behavior_recursive) {
	// Nothing else has to be brought up to date, as get_mouse_filter_with_override() climbs anew
	// at each call.
	mouse_behavior = p_mouse_behavior_recursive;
}
Control::MouseBehaviorRecursive Control::get_mouse_behavior_recursive() const { return mouse_behavior; }
void Control::accept_event() {
	if (is_inside_tree()) {
		get_viewport()->set_input_as_handled();
	}
}
void Control::warp_mouse(const Vector2 &p_position) {
	ERR_FAIL_COND(!is_inside_tree());
	// The position is given in the control's own coordinates and the viewport wants its own, so
	// scale, rotation and canvas are applied first.
	get_viewport()->warp_mouse(get_global_transform_with_canvas().xform(p_position));
}

// Theme overrides, which are also properties such as "theme_override_colors/font_color".

static const String OVERRIDES = "theme_override_";

void Control::set_override(const String &p_kind, const StringName &p_name, const Variant &p_value) {
	// The kind "colors" and the name "font_color" make "colors/font_color": the property's name
	// without its prefix. _get() and the has methods look overrides up by this spelling, so all of
	// them have to change together.
	const String key = p_kind + String("/") + String(p_name);
	// An empty value removes the override. The remove methods rely on this, and so does setting
	// the property to null.
	if (p_value.get_type() == Variant::NIL) {
		theme_overrides.erase(key);
	} else {
		theme_overrides[key] = p_value;
	}
	// The dictionary is up to date before anyone hears of it. Both the notification and the signal
	// may free the control, so the last step checks again.
	const Watched self(this);
	if (engine::tell(this, NOTIFICATION_THEME_CHANGED)) {
		emit_signal("theme_changed");
	}
	if (self.still_here()) {
		// Each override is a property of its own, so setting or removing one changes the list that
		// _get_property_list() gives.
		notify_property_list_changed();
	}
}
void Control::add_theme_font_size_override(const StringName &p_name, int32_t p_font_size) {
	set_override("font_sizes", p_name, p_font_size);
}
void Control::add_theme_color_override(const StringName &p_name, const Color &p_color) {
	set_override("colors", p_name, p_color);
}
void Control::add_theme_constant_override(const StringName &p_name, int32_t p_constant) {
	set_override("constants", p_name, p_constant);
}
void Control::remove_theme_font_size_override(const StringName &p_name) {
	set_override("font_sizes", p_name, Variant());
}
void Control::remove_theme_color_override(const StringName &p_name) { set_override("colors", p_name, Variant()); }
void Control::remove_theme_constant_override(const StringName &p_name) { set_override("constants", p_name, Variant()); }
bool Control::has_theme_font_size_override(const StringName &p_name) const {
	return theme_overrides.has("font_sizes/" + p_name);
}
bool Control::has_theme_color_override(const StringName &p_name) const {
	return theme_overrides.has("colors/" + p_name);
}
bool Control::has_theme_constant_override(const StringName &p_name) const {
	return theme_overrides.has("constants/" + p_name);
}

bool Control::_set(const StringName &p_name, const Variant &p_value) {
	// False means that the property isn't one of these, which leaves the name to be handled
	// elsewhere.
	if (!p_name.begins_with(OVERRIDES)) {
		return false;
	}
	const String key = p_name.trim_prefix(OVERRIDES);
	if (!key.contains("/")) {
		return false;
	}
	// "theme_override_colors/font_color" has become "colors/font_color" here and is split into the
	// kind "colors" and the name "font_color".
	set_override(key.get_slice("/", 0), key.get_slice("/", 1), p_value);
	return true;
}
bool Control::_get(const StringName &p_name, Variant &r_ret) const {
	if (!p_name.begins_with(OVERRIDES)) {
		return false;
	}
	r_ret = theme_overrides.get(p_name.trim_prefix(OVERRIDES), Variant());
	// An override that isn't set reads as an empty value and is reported as not found. An empty
	// value can't be a set one, as set_override() erases on it.
	return r_ret.get_type() != Variant::NIL;
}
void Control::_get_property_list(List<PropertyInfo> *p_list) const {
	const Array keys = theme_overrides.keys();
	for (const Variant &key : keys) {
		// Just the overrides that are set are listed, each with the type of its value. The default
		// usage has them saved with the scene, and the checked flags show them ticked in the
		// inspector.
		p_list->push_back(PropertyInfo(theme_overrides[key].get_type(), OVERRIDES + String(key), PROPERTY_HINT_NONE, "",
				PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_CHECKABLE | PROPERTY_USAGE_CHECKED));
	}
}

// Plain values.

void Control::set_h_size_flags(BitField<Control::SizeFlags> p_flags) {
	// The flags and the stretch ratio are stored and announced; no layout follows, as lay_out()
	// doesn't read them.
	size_flags[0] = p_flags;
	emit_signal("size_flags_changed");
}
BitField<Control::SizeFlags> Control::get_h_size_flags() const { return size_flags[0]; }
void Control::set_v_size_flags(BitField<Control::SizeFlags> p_flags) {
	size_flags[1] = p_flags;
	emit_signal("size_flags_changed");
}
BitField<Control::SizeFlags> Control::get_v_size_flags() const { return size_flags[1]; }
void Control::set_stretch_ratio(float p_ratio) {
	stretch_ratio = p_ratio;
	emit_signal("size_flags_changed");
}
float Control::get_stretch_ratio() const { return stretch_ratio; }
void Control::set_tooltip_text(const String &p_hint) { tooltip_text = p_hint; }
String Control::get_tooltip_text() const { return tooltip_text; }
void Control::set_clip_contents(bool p_enable) { clip_contents = p_enable; }
bool Control::is_clipping_contents() { return clip_contents; }

// Methods are bound before the properties, because ADD_PROPERTY refers to setters and getters by
// name and expects to find them registered.
void Control::_bind_methods() {
	ClassDB::bind_method(D_METHOD("accept_event"), &Control::accept_event);
	ClassDB::bind_method(D_METHOD("get_minimum_size"), &Control::get_minimum_size);
	ClassDB::bind_method(D_METHOD("get_combined_minimum_size"), &Control::get_combined_minimum_size);
	ClassDB::bind_method(
			D_METHOD("set_anchors_preset", "preset", "keep_offsets"), &Control::set_anchors_preset, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("set_anchors_and_offsets_preset", "preset"), &Control::set_anchors_and_offsets_preset);
	// Defaults belong to the last arguments, in order: keep_offset is false and
	// push_opposite_anchor is true.
	ClassDB::bind_method(D_METHOD("set_anchor", "side", "anchor", "keep_offset", "push_opposite_anchor"),
			&Control::set_anchor, DEFVAL(false), DEFVAL(true));
	ClassDB::bind_method(D_METHOD("get_anchor", "side"), &Control::get_anchor);
	ClassDB::bind_method(D_METHOD("set_offset", "side", "offset"), &Control::set_offset);
	ClassDB::bind_method(D_METHOD("get_offset", "offset"), &Control::get_offset);
	ClassDB::bind_method(D_METHOD("set_begin", "position"), &Control::set_begin);
	ClassDB::bind_method(D_METHOD("get_begin"), &Control::get_begin);
	ClassDB::bind_method(D_METHOD("set_end", "position"), &Control::set_end);
	ClassDB::bind_method(D_METHOD("get_end"), &Control::get_end);
	ClassDB::bind_method(D_METHOD("set_position", "position", "keep_offsets"), &Control::set_position, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_position"), &Control::get_position);
	ClassDB::bind_method(D_METHOD("set_size", "size", "keep_offsets"), &Control::set_size, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_size"), &Control::get_size);
	ClassDB::bind_method(D_METHOD("reset_size"), &Control::reset_size);
	ClassDB::bind_method(D_METHOD("set_custom_minimum_size", "size"), &Control::set_custom_minimum_size);
	ClassDB::bind_method(D_METHOD("get_custom_minimum_size"), &Control::get_custom_minimum_size);
	ClassDB::bind_method(
			D_METHOD("set_global_position", "position", "keep_offsets"), &Control::set_global_position, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("get_global_position"), &Control::get_global_position);
	ClassDB::bind_method(D_METHOD("get_screen_position"), &Control::get_screen_position);
	ClassDB::bind_method(D_METHOD("set_rotation", "radians"), &Control::set_rotation);
	ClassDB::bind_method(D_METHOD("get_rotation"), &Control::get_rotation);
	ClassDB::bind_method(D_METHOD("set_rotation_degrees", "degrees"), &Control::set_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_rotation_degrees"), &Control::get_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_scale", "scale"), &Control::set_scale);
	ClassDB::bind_method(D_METHOD("get_scale"), &Control::get_scale);
	ClassDB::bind_method(D_METHOD("set_pivot_offset", "pivot_offset"), &Control::set_pivot_offset);
	ClassDB::bind_method(D_METHOD("get_pivot_offset"), &Control::get_pivot_offset);
	ClassDB::bind_method(D_METHOD("set_pivot_offset_ratio", "ratio"), &Control::set_pivot_offset_ratio);
	ClassDB::bind_method(D_METHOD("get_pivot_offset_ratio"), &Control::get_pivot_offset_ratio);
	ClassDB::bind_method(D_METHOD("get_combined_pivot_offset"), &Control::get_combined_pivot_offset);
	ClassDB::bind_method(D_METHOD("get_parent_area_size"), &Control::get_parent_area_size);
	ClassDB::bind_method(D_METHOD("get_rect"), &Control::get_rect);
	ClassDB::bind_method(D_METHOD("get_global_rect"), &Control::get_global_rect);
	ClassDB::bind_method(D_METHOD("set_focus_mode", "mode"), &Control::set_focus_mode);
	ClassDB::bind_method(D_METHOD("get_focus_mode"), &Control::get_focus_mode);
	ClassDB::bind_method(D_METHOD("get_focus_mode_with_override"), &Control::get_focus_mode_with_override);
	ClassDB::bind_method(D_METHOD("set_focus_behavior_recursive", "focus_behavior_recursive"),
			&Control::set_focus_behavior_recursive);
	ClassDB::bind_method(D_METHOD("get_focus_behavior_recursive"), &Control::get_focus_behavior_recursive);
	ClassDB::bind_method(D_METHOD("has_focus", "ignore_hidden_focus"), &Control::has_focus, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("grab_focus", "hide_focus"), &Control::grab_focus, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("release_focus"), &Control::release_focus);
	ClassDB::bind_method(D_METHOD("set_h_size_flags", "flags"), &Control::set_h_size_flags);
	ClassDB::bind_method(D_METHOD("get_h_size_flags"), &Control::get_h_size_flags);
	ClassDB::bind_method(D_METHOD("set_v_size_flags", "flags"), &Control::set_v_size_flags);
	ClassDB::bind_method(D_METHOD("get_v_size_flags"), &Control::get_v_size_flags);
	ClassDB::bind_method(D_METHOD("set_stretch_ratio", "ratio"), &Control::set_stretch_ratio);
	ClassDB::bind_method(D_METHOD("get_stretch_ratio"), &Control::get_stretch_ratio);
	ClassDB::bind_method(
			D_METHOD("add_theme_font_size_override", "name", "font_size"), &Control::add_theme_font_size_override);
	ClassDB::bind_method(D_METHOD("add_theme_color_override", "name", "color"), &Control::add_theme_color_override);
	ClassDB::bind_method(
			D_METHOD("add_theme_constant_override", "name", "constant"), &Control::add_theme_constant_override);
	ClassDB::bind_method(
			D_METHOD("remove_theme_font_size_override", "name"), &Control::remove_theme_font_size_override);
	ClassDB::bind_method(D_METHOD("remove_theme_color_override", "name"), &Control::remove_theme_color_override);
	ClassDB::bind_method(D_METHOD("remove_theme_constant_override", "name"), &Control::remove_theme_constant_override);
	ClassDB::bind_method(D_METHOD("has_theme_font_size_override", "name"), &Control::has_theme_font_size_override);
	ClassDB::bind_method(D_METHOD("has_theme_color_override", "name"), &Control::has_theme_color_override);
	ClassDB::bind_method(D_METHOD("has_theme_constant_override", "name"), &Control::has_theme_constant_override);
	ClassDB::bind_method(D_METHOD("get_parent_control"), &Control::get_parent_control);
	ClassDB::bind_method(D_METHOD("set_h_grow_direction", "direction"), &Control::set_h_grow_direction);
	ClassDB::bind_method(D_METHOD("get_h_grow_direction"), &Control::get_h_grow_direction);
	ClassDB::bind_method(D_METHOD("set_v_grow_direction", "direction"), &Control::set_v_grow_direction);
	ClassDB::bind_method(D_METHOD("get_v_grow_direction"), &Control::get_v_grow_direction);
	ClassDB::bind_method(D_METHOD("set_tooltip_text", "hint"), &Control::set_tooltip_text);
	ClassDB::bind_method(D_METHOD("get_tooltip_text"), &Control::get_tooltip_text);
	ClassDB::bind_method(D_METHOD("set_mouse_filter", "filter"), &Control::set_mouse_filter);
	ClassDB::bind_method(D_METHOD("get_mouse_filter"), &Control::get_mouse_filter);
	ClassDB::bind_method(D_METHOD("get_mouse_filter_with_override"), &Control::get_mouse_filter_with_override);
	ClassDB::bind_method(D_METHOD("set_mouse_behavior_recursive", "mouse_behavior_recursive"),
			&Control::set_mouse_behavior_recursive);
	ClassDB::bind_method(D_METHOD("get_mouse_behavior_recursive"), &Control::get_mouse_behavior_recursive);
	ClassDB::bind_method(D_METHOD("set_clip_contents", "enable"), &Control::set_clip_contents);
	ClassDB::bind_method(D_METHOD("is_clipping_contents"), &Control::is_clipping_contents);
	ClassDB::bind_method(D_METHOD("warp_mouse", "position"), &Control::warp_mouse);
	ClassDB::bind_method(D_METHOD("update_minimum_size"), &Control::update_minimum_size);
	// Makes the methods that a script may override known by signature; the native versions above
	// are the defaults. The unnamed PropertyInfo in front is the type returned.
	ClassDB::add_virtual_method("Control",
			MethodInfo(PropertyInfo(Variant::BOOL, ""), "_has_point", PropertyInfo(Variant::VECTOR2, "point")));
	ClassDB::add_virtual_method("Control", MethodInfo(PropertyInfo(Variant::VECTOR2, ""), "_get_minimum_size"));
	ClassDB::add_virtual_method("Control",
			MethodInfo(
					"_gui_input", PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent")));

	// For values that others already hold: global_position follows from position and
	// rotation_degrees from rotation. They can be used from script but are neither saved nor shown
	// in the inspector, so the same thing isn't stored twice.
	constexpr uint32_t NOT_STORED = PROPERTY_USAGE_NONE;
	ADD_GROUP("Layout", "");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "clip_contents"), "set_clip_contents", "is_clipping_contents");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "custom_minimum_size", PROPERTY_HINT_NONE, "suffix:px"),
			"set_custom_minimum_size", "get_custom_minimum_size");
	const std::pair<const char *, Side> sides[] = {
			{"left", SIDE_LEFT}, {"top", SIDE_TOP}, {"right", SIDE_RIGHT}, {"bottom", SIDE_BOTTOM}};
	// The four properties share one setter and one getter, and the side is passed as their first
	// argument: setting anchor_right calls set_anchor() with SIDE_RIGHT.
	for (const auto &[name, side] : sides) {
		ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, String("anchor_") + name), "set_anchor", "get_anchor", side);
	}
	// The offsets come after the anchors because setting an anchor by property rewrites the
	// offsets to keep the rectangle. Values applied in this order end up with the offsets that
	// were given.
	for (const auto &[name, side] : sides) {
		ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, String("offset_") + name), "set_offset", "get_offset", side);
	}
	// The words of an enum hint count from 0, so their order has to match the enum: "Left" and
	// "Top" stand for GROW_DIRECTION_BEGIN.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "grow_horizontal", PROPERTY_HINT_ENUM, "Left,Right,Both"),
			"set_h_grow_direction", "get_h_grow_direction");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "grow_vertical", PROPERTY_HINT_ENUM, "Top,Bottom,Both"),
			"set_v_grow_direction", "get_v_grow_direction");
	// Size and position can be edited in the inspector but aren't saved, as anchors and offsets
	// already determine them.
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "size", PROPERTY_HINT_NONE, "suffix:px", PROPERTY_USAGE_EDITOR),
			"set_size", "get_size");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position", PROPERTY_HINT_NONE, "suffix:px", PROPERTY_USAGE_EDITOR),
			"set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_position", PROPERTY_HINT_NONE, "suffix:px", NOT_STORED),
			"set_global_position", "get_global_position");
	// The value stays in radians; the hint has the inspector show and take degrees.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation", PROPERTY_HINT_RANGE,
						 "-360,360,0.1,or_less,or_greater,radians_as_degrees"),
			"set_rotation", "get_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation_degrees", PROPERTY_HINT_NONE, "", NOT_STORED),
			"set_rotation_degrees", "get_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "scale", PROPERTY_HINT_LINK), "set_scale", "get_scale");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "pivot_offset", PROPERTY_HINT_NONE, "suffix:px"), "set_pivot_offset",
			"get_pivot_offset");
	ADD_PROPERTY(
			PropertyInfo(Variant::VECTOR2, "pivot_offset_ratio"), "set_pivot_offset_ratio", "get_pivot_offset_ratio");
	// Flags are bits and can be combined: 3 is both Fill and Expand, the same as SIZE_EXPAND_FILL.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "size_flags_horizontal", PROPERTY_HINT_FLAGS,
						 "Fill:1,Expand:2,Shrink Center:4,Shrink End:8"),
			"set_h_size_flags", "get_h_size_flags");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "size_flags_vertical", PROPERTY_HINT_FLAGS,
						 "Fill:1,Expand:2,Shrink Center:4,Shrink End:8"),
			"set_v_size_flags", "get_v_size_flags");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "size_flags_stretch_ratio", PROPERTY_HINT_RANGE, "0,20,0.01,or_greater"),
			"set_stretch_ratio", "get_stretch_ratio");
	ADD_GROUP("Tooltip", "tooltip_");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "tooltip_text", PROPERTY_HINT_MULTILINE_TEXT), "set_tooltip_text",
			"get_tooltip_text");
	ADD_GROUP("Focus", "focus_");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "focus_mode", PROPERTY_HINT_ENUM, "None,Click,All,Accessibility"),
			"set_focus_mode", "get_focus_mode");
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "focus_behavior_recursive", PROPERTY_HINT_ENUM, "Inherited,Disabled,Enabled"),
			"set_focus_behavior_recursive", "get_focus_behavior_recursive");
	ADD_GROUP("Mouse", "mouse_");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "mouse_filter", PROPERTY_HINT_ENUM, "Stop,Pass (Propagate Up),Ignore"),
			"set_mouse_filter", "get_mouse_filter");
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "mouse_behavior_recursive", PROPERTY_HINT_ENUM, "Inherited,Disabled,Enabled"),
			"set_mouse_behavior_recursive", "get_mouse_behavior_recursive");

	ADD_SIGNAL(
			MethodInfo("gui_input", PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent")));
	// These signals carry no arguments, so a name is all that each declaration needs. The ones
	// emitted by name above have to be spelled the same here.
	for (const char *name : {"resized", "mouse_entered", "mouse_exited", "focus_entered", "focus_exited",
				 "size_flags_changed", "minimum_size_changed", "theme_changed"}) {
		ADD_SIGNAL(MethodInfo(name));
	}

	BIND_CONSTANT(NOTIFICATION_RESIZED);
	BIND_CONSTANT(NOTIFICATION_MOUSE_ENTER);
	BIND_CONSTANT(NOTIFICATION_MOUSE_EXIT);
	BIND_CONSTANT(NOTIFICATION_MOUSE_ENTER_SELF);
	BIND_CONSTANT(NOTIFICATION_MOUSE_EXIT_SELF);
	BIND_CONSTANT(NOTIFICATION_FOCUS_ENTER);
	BIND_CONSTANT(NOTIFICATION_FOCUS_EXIT);
	BIND_CONSTANT(NOTIFICATION_THEME_CHANGED);
	BIND_CONSTANT(NOTIFICATION_SCROLL_BEGIN);
	BIND_CONSTANT(NOTIFICATION_SCROLL_END);
	BIND_CONSTANT(NOTIFICATION_LAYOUT_DIRECTION_CHANGED);
	BIND_ENUM_CONSTANT(FOCUS_NONE);
	BIND_ENUM_CONSTANT(FOCUS_CLICK);
	BIND_ENUM_CONSTANT(FOCUS_ALL);
	BIND_ENUM_CONSTANT(FOCUS_ACCESSIBILITY);
	BIND_ENUM_CONSTANT(FOCUS_BEHAVIOR_INHERITED);
	BIND_ENUM_CONSTANT(FOCUS_BEHAVIOR_DISABLED);
	BIND_ENUM_CONSTANT(FOCUS_BEHAVIOR_ENABLED);
	BIND_ENUM_CONSTANT(MOUSE_BEHAVIOR_INHERITED);
	BIND_ENUM_CONSTANT(MOUSE_BEHAVIOR_DISABLED);
	BIND_ENUM_CONSTANT(MOUSE_BEHAVIOR_ENABLED);
	// Listed in the order of the rows of PRESET_ANCHORS, from the top left corner to the full
	// rectangle.
	BIND_ENUM_CONSTANT(PRESET_TOP_LEFT);
	BIND_ENUM_CONSTANT(PRESET_TOP_RIGHT);
	BIND_ENUM_CONSTANT(PRESET_BOTTOM_LEFT);
	BIND_ENUM_CONSTANT(PRESET_BOTTOM_RIGHT);
	BIND_ENUM_CONSTANT(PRESET_CENTER_LEFT);
	BIND_ENUM_CONSTANT(PRESET_CENTER_TOP);
	BIND_ENUM_CONSTANT(PRESET_CENTER_RIGHT);
	BIND_ENUM_CONSTANT(PRESET_CENTER_BOTTOM);
	BIND_ENUM_CONSTANT(PRESET_CENTER);
	BIND_ENUM_CONSTANT(PRESET_LEFT_WIDE);
	BIND_ENUM_CONSTANT(PRESET_TOP_WIDE);
	BIND_ENUM_CONSTANT(PRESET_RIGHT_WIDE);
	BIND_ENUM_CONSTANT(PRESET_BOTTOM_WIDE);
	BIND_ENUM_CONSTANT(PRESET_VCENTER_WIDE);
	BIND_ENUM_CONSTANT(PRESET_HCENTER_WIDE);
	BIND_ENUM_CONSTANT(PRESET_FULL_RECT);
	BIND_ENUM_CONSTANT(SIZE_SHRINK_BEGIN);
	BIND_ENUM_CONSTANT(SIZE_FILL);
	BIND_ENUM_CONSTANT(SIZE_EXPAND);
	BIND_ENUM_CONSTANT(SIZE_EXPAND_FILL);
	BIND_ENUM_CONSTANT(SIZE_SHRINK_CENTER);
	BIND_ENUM_CONSTANT(SIZE_SHRINK_END);
	BIND_ENUM_CONSTANT(MOUSE_FILTER_STOP);
	BIND_ENUM_CONSTANT(MOUSE_FILTER_PASS);
	BIND_ENUM_CONSTANT(MOUSE_FILTER_IGNORE);
	// Where a control that is too small for its content takes the extra room: before its
	// beginning, after its end, or half on either side.
	BIND_ENUM_CONSTANT(GROW_DIRECTION_BEGIN);
	BIND_ENUM_CONSTANT(GROW_DIRECTION_END);
	BIND_ENUM_CONSTANT(GROW_DIRECTION_BOTH);
}

} // namespace godot
