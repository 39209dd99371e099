// Places, visibility and drawing in 2D. What `_draw` draws is kept as a list, since there is no screen.
#include <godot_cpp/classes/canvas_item.hpp>

#include "core/canvas_access.hpp"
#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>

// Keeps where a 2D item is, whether it can be seen and what it last drew. Visibility is pushed
// down: each item remembers in parent_visible whether what is above it shows, and is told when
// that changes. Places are pulled: a move marks the item and those below it as stale, and
// get_global_transform works the place out when asked. queue_redraw puts off a single redraw,
// which fills the list anew. Notifications and signals may free the item, so tell and Watched are
// asked before going on.
ENGINE_ABSTRACT_CLASS(CanvasItem)

namespace engine {

// An Array shares its content when copied, so the caller sees later draw calls too, until a redraw
// starts a new list.
Array CanvasAccess::drawn_by(const CanvasItem *p_item) { return p_item->drawn; }

// Tells the direct children that are canvas items. Each of them passes it on to its own children,
// if it is visible itself.
void CanvasAccess::parent_visibility_changed(Node *p_parent, bool p_visible) {
	const Watched parent(p_parent);
	// A count and not a flag, so that a second walk over the same parent, begun by a listener,
	// doesn't undo the mark of the first.
	TreeAccess::of(p_parent).blocked++;
	{
		// The braces end the walk before the parent is looked at again.
		ChildWalk walk(p_parent);
		while (Node *child = walk.next()) {
			if (CanvasItem *item = Object::cast_to<CanvasItem>(child)) {
				item->parent_visibility_changed(p_visible);
			}
		}
	}
	// A listener may have freed the parent, and its data with it.
	if (parent.still_here()) {
		TreeAccess::of(p_parent).blocked--;
	}
}

} // namespace engine

namespace godot {

using engine::tell;
using engine::Watched;

void CanvasItem::_notification(int p_what) {
	static const StringName visibility_changed("visibility_changed");
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE: {
			CanvasItem *above = cast_to<CanvasItem>(get_parent());
			CanvasLayer *above_layer = cast_to<CanvasLayer>(get_parent());
			// The layer is handed down from item to item. A plain node in between breaks the
			// chain: the item below it has no layer here and takes its visibility from the window.
			layer = above ? above->layer : above_layer;
			if (above) {
				// The list holds bare pointers, so NOTIFICATION_EXIT_TREE has to take the item out
				// again.
				above->child_items.push_back(this);
				parent_visible = above->is_visible_in_tree();
			} else if (above_layer) {
				parent_visible = above_layer->is_visible();
			} else {
				const Window *window = cast_to<Window>(get_viewport());
				// A viewport that is no window counts as visible.
				parent_visible = !window || window->is_visible();
			}
			// A place that was worked out earlier may have come from another parent.
			global_stale = true;
			if (tell(this, NOTIFICATION_ENTER_CANVAS) && is_visible_in_tree()) {
				// Counts as hidden until it is in the tree.
				if (tell(this, NOTIFICATION_VISIBILITY_CHANGED)) {
					queue_redraw();
				}
			}
		} break;
		case NOTIFICATION_EXIT_TREE: {
			// Sent while layer and parent are still set, so listeners can still ask for the
			// canvas. The second argument reverses the order, so derived classes hear it before
			// their bases.
			notification(NOTIFICATION_EXIT_CANVAS, true);
			if (CanvasItem *above = cast_to<CanvasItem>(get_parent())) {
				auto &siblings = above->child_items;
				// Undoes the push_back made on entering; erase needs the item to be in the list.
				siblings.erase(std::find(siblings.begin(), siblings.end(), this));
			}
			layer = nullptr;
			// Makes is_visible_in_tree false for an item outside the tree, whatever its own
			// visible says.
			parent_visible = false;
			global_stale = true;
		} break;
		case NOTIFICATION_VISIBILITY_CHANGED: {
			// The signal hangs on the notification, so whoever sends the one also causes the
			// other.
			emit_signal(visibility_changed);
		} break;
		default: break;
	}
}

// Visibility.

void CanvasItem::set_visible(bool p_visible) {
	if (visible == p_visible) {
		return;
	}
	visible = p_visible;
	// Under a hidden parent nothing changes on the screen: the item hears of its new setting, but
	// there is no redraw, no "hidden" signal and no word to the children.
	if (parent_visible) {
		tell_visibility_changed(p_visible);
	} else {
		notification(NOTIFICATION_VISIBILITY_CHANGED);
	}
}

void CanvasItem::parent_visibility_changed(bool p_visible) {
	parent_visible = p_visible;
	// An item that is hidden itself stays hidden either way, and so does all below it. It just
	// remembers the state for the time when it is shown.
	if (visible) {
		tell_visibility_changed(p_visible);
	}
}

// Runs when the item really appears or disappears. The item itself comes first, with its
// notification and then a redraw or the "hidden" signal, and its children follow.
void CanvasItem::tell_visibility_changed(bool p_visible) {
	static const StringName hidden("hidden");
	const Watched self(this);
	if (!tell(this, NOTIFICATION_VISIBILITY_CHANGED)) {
		return;
	}
	if (p_visible) {
		queue_redraw();
	} else {
		emit_signal(hidden);
	}
	// Listeners of "hidden" may have freed the item.
	if (self.still_here()) {
		engine::CanvasAccess::parent_visibility_changed(this, p_visible);
	}
}

bool CanvasItem::is_visible() const { return visible; }
// Needs no walk up the tree, because parent_visible already sums up everything above.
bool CanvasItem::is_visible_in_tree() const { return visible && parent_visible; }
void CanvasItem::show() { set_visible(true); }
void CanvasItem::hide() { set_visible(false); }

// Places.

CanvasItem *CanvasItem::parent_item() const { return top_level ? nullptr : cast_to<CanvasItem>(get_parent()); }

// For use after a change to the item's own place. The stale marks are set before the notification,
// so a listener that asks for the global place gets the new one.
void CanvasItem::moved() {
	world_place_changed(this);
	if (notify_local_transform) {
		notification(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
	}
}

// Goes down through all items that take their place from this one. A top level child doesn't, so
// it and what hangs below it are left out.
void CanvasItem::world_place_changed(const CanvasItem *p_source) {
	global_stale = true;
	// The list of children is filled on entering the tree, and outside it get_global_transform
	// trusts no stored value anyway.
	if (!is_inside_tree()) {
		return;
	}
	for (CanvasItem *child : child_items) {
		if (!child->top_level) {
			child->world_place_changed(p_source);
		}
	}
	if (notify_transform) {
		// Only noted here. The notification comes later, or at once through
		// force_update_transform, so several moves can end in one message.
		engine::TreeAccess::note_moved(this);
	}
}

Transform2D CanvasItem::get_transform() const { return local_transform(); }
Transform2D CanvasItem::get_global_transform() const {
	// Outside the tree nobody says when a parent moves.
	if (global_stale || !is_inside_tree()) {
		const CanvasItem *above = parent_item();
		// The parent goes on the left, since its transform applies last. With a parent at (10, 0)
		// scaled by 2 and a child at (3, 0), the child lands at 10 + 2 * 3 = 16. The parent's own
		// value is worked out on the way if it is stale.
		global = above ? above->get_global_transform() * local_transform() : local_transform();
		global_stale = false;
	}
	return global;
}
Transform2D CanvasItem::get_canvas_transform() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Transform2D());
	// Without a layer this is the canvas transform of the viewport, the one that Camera2D sets.
	return layer ? layer->get_final_transform() : get_viewport()->get_canvas_transform();
}
Transform2D CanvasItem::get_global_transform_with_canvas() const {
	// Outside the tree there is no canvas to ask, so the global place alone has to do, without an
	// error.
	return is_inside_tree() ? get_canvas_transform() * get_global_transform() : get_global_transform();
}
Transform2D CanvasItem::get_viewport_transform() const { return get_canvas_transform(); }
Transform2D CanvasItem::get_screen_transform() const { return get_global_transform_with_canvas(); }
Ref<World2D> CanvasItem::get_world_2d() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Ref<World2D>());
	return get_viewport()->find_world_2d();
}
Rect2 CanvasItem::get_viewport_rect() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Rect2());
	return get_viewport()->get_visible_rect();
}
Vector2 CanvasItem::get_global_mouse_position() const {
	ERR_FAIL_COND_V(!is_inside_tree(), Vector2());
	// Takes the mouse from the viewport back into the world. With a canvas moved by (100, 0), a
	// mouse at (150, 0) is at (50, 0).
	return get_canvas_transform().affine_inverse().xform(get_viewport()->get_mouse_position());
}
Vector2 CanvasItem::get_local_mouse_position() const {
	return get_global_transform().affine_inverse().xform(get_global_mouse_position());
}
Vector2 CanvasItem::make_canvas_position_local(const Vector2 &p_viewport_point) const {
	// Undoes the item's place and the canvas in one step, so the point has to be given in viewport
	// coordinates.
	return get_global_transform_with_canvas().affine_inverse().xform(p_viewport_point);
}
CanvasLayer *CanvasItem::get_canvas_layer_node() const { return layer; }
void CanvasItem::set_as_top_level(bool p_enable) {
	// The item's own place stays the same, but it is now measured from somewhere else, so the
	// change counts as a move.
	if (top_level != p_enable) {
		top_level = p_enable;
		moved();
	}
}
bool CanvasItem::is_set_as_top_level() const { return top_level; }
void CanvasItem::force_update_transform() {
	ERR_FAIL_COND(!is_inside_tree());
	engine::NodeData &node = engine::TreeAccess::of(this);
	if (node.move_noted) {
		// Cleared before the notification, so that a move noted by a listener isn't wiped out
		// afterwards.
		node.move_noted = false;
		notification(NOTIFICATION_TRANSFORM_CHANGED);
	}
}
void CanvasItem::move_to_front() {
	if (get_parent()) {
		// The last child is drawn over its siblings when nothing else, such as z_index, orders
		// them.
		get_parent()->move_child(this, get_parent()->get_child_count() - 1);
	}
}

// Drawing.

void CanvasItem::_draw() {}

void CanvasItem::queue_redraw() {
	// Many requests before the redraw lead to one call. A request outside the tree is dropped, as
	// a visible item gets its redraw on entering.
	if (is_inside_tree() && !redraw_queued) {
		redraw_queued = true;
		callable_mp(this, &CanvasItem::redraw).call_deferred();
	}
}

void CanvasItem::redraw() {
	static const StringName draw("draw");
	// Cleared before drawing, so a request made while drawing leads to another redraw and isn't
	// lost.
	redraw_queued = false;
	// The item may have been hidden or taken out since the request. The old list stays then, and
	// being shown again asks for a new redraw.
	if (!is_visible_in_tree()) {
		return;
	}
	// A new Array and not a cleared one: whoever got the old list from drawn_by keeps it
	// unchanged.
	drawn = Array();
	const Watched self(this);
	// Drawing happens in three steps, and the list keeps their order: the notification, the "draw"
	// signal, and then _draw.
	if (!tell(this, NOTIFICATION_DRAW)) {
		return;
	}
	emit_signal(draw);
	if (!self.still_here()) {
		return;
	}
	Variant nothing;
	// A _draw in the script takes the place of the one in C++, which runs only if no script method
	// was called.
	if (!godot::internal::call_script_method(this, "_draw", nullptr, 0, nothing)) {
		_draw();
	}
}

void CanvasItem::draw_line(
		const Vector2 &p_from, const Vector2 &p_to, const Color &p_color, float p_width, bool p_antialiased) {
	// An entry is the method's name followed by its arguments, so a reader can tell the kinds
	// apart. Here and in the methods below, p_antialiased isn't recorded. Nothing checks that a
	// redraw is going on: a call from elsewhere is added to the current list and goes away with
	// the next redraw.
	drawn.push_back(Array::make("draw_line", p_from, p_to, p_color, p_width));
}
void CanvasItem::draw_polyline(
		const PackedVector2Array &p_points, const Color &p_color, float p_width, bool p_antialiased) {
	drawn.push_back(Array::make("draw_polyline", p_points, p_color, p_width));
}
void CanvasItem::draw_arc(const Vector2 &p_center, float p_radius, float p_start_angle, float p_end_angle,
		int32_t p_point_count, const Color &p_color, float p_width, bool p_antialiased) {
	drawn.push_back(
			Array::make("draw_arc", p_center, p_radius, p_start_angle, p_end_angle, p_point_count, p_color, p_width));
}
void CanvasItem::draw_multiline(
		const PackedVector2Array &p_points, const Color &p_color, float p_width, bool p_antialiased) {
	// Two points make a line: 4 points give two lines, while 0 or 3 are refused and nothing is
	// recorded.
	ERR_FAIL_COND_MSG(p_points.is_empty() || p_points.size() % 2, "Multiline needs pairs of points.");
	drawn.push_back(Array::make("draw_multiline", p_points, p_color, p_width));
}
void CanvasItem::draw_rect(
		const Rect2 &p_rect, const Color &p_color, bool p_filled, float p_width, bool p_antialiased) {
	drawn.push_back(Array::make("draw_rect", p_rect, p_color, p_filled, p_width));
}
void CanvasItem::draw_circle(const Vector2 &p_position, float p_radius, const Color &p_color, bool p_filled,
		float p_width, bool p_antialiased) {
	drawn.push_back(Array::make("draw_circle", p_position, p_radius, p_color, p_filled, p_width));
}
void CanvasItem::draw_colored_polygon(const PackedVector2Array &p_points, const Color &p_color) {
	drawn.push_back(Array::make("draw_colored_polygon", p_points, p_color));
}
void CanvasItem::draw_set_transform(const Vector2 &p_position, float p_rotation, const Vector2 &p_scale) {
	// Kept as an entry of its own. The entries after it hold their points as given, so a reader
	// has to apply the transform.
	drawn.push_back(Array::make("draw_set_transform", p_position, p_rotation, p_scale));
}

// Plain values.

void CanvasItem::set_light_mask(int32_t p_light_mask) { light_mask = p_light_mask; }
int32_t CanvasItem::get_light_mask() const { return light_mask; }
// This and the other plain setters only store the value. They ask for no redraw and send no
// notification.
void CanvasItem::set_modulate(const Color &p_modulate) { modulate = p_modulate; }
Color CanvasItem::get_modulate() const { return modulate; }
void CanvasItem::set_self_modulate(const Color &p_self_modulate) { self_modulate = p_self_modulate; }
Color CanvasItem::get_self_modulate() const { return self_modulate; }
void CanvasItem::set_z_index(int32_t p_z_index) {
	// Both ends are allowed. A value beyond them is reported and the old one stays.
	ERR_FAIL_COND(p_z_index < -4096 || p_z_index > 4096);
	z_index = p_z_index;
}
int32_t CanvasItem::get_z_index() const { return z_index; }
void CanvasItem::set_z_as_relative(bool p_enable) { z_relative = p_enable; }
bool CanvasItem::is_z_relative() const { return z_relative; }
void CanvasItem::set_y_sort_enabled(bool p_enabled) { y_sort = p_enabled; }
bool CanvasItem::is_y_sort_enabled() const { return y_sort; }
void CanvasItem::set_draw_behind_parent(bool p_enable) { behind_parent = p_enable; }
bool CanvasItem::is_draw_behind_parent_enabled() const { return behind_parent; }
ENGINE_RESOURCE_ACCESS(CanvasItem, Material, material)
void CanvasItem::set_use_parent_material(bool p_enable) { use_parent_material = p_enable; }
bool CanvasItem::get_use_parent_material() const { return use_parent_material; }
// This notification is sent by moved at once, for a change to the item's own place. The one below
// is noted for later, and a moved parent causes it too.
void CanvasItem::set_notify_local_transform(bool p_enable) { notify_local_transform = p_enable; }
bool CanvasItem::is_local_transform_notification_enabled() const { return notify_local_transform; }
// Looked at when a move happens, so moves made before it was switched on aren't told later.
void CanvasItem::set_notify_transform(bool p_enable) { notify_transform = p_enable; }
bool CanvasItem::is_transform_notification_enabled() const { return notify_transform; }
void CanvasItem::set_visibility_layer(uint32_t p_layer) { visibility_layer = p_layer; }
uint32_t CanvasItem::get_visibility_layer() const { return visibility_layer; }
void CanvasItem::set_texture_filter(CanvasItem::TextureFilter p_mode) { texture_filter = p_mode; }
CanvasItem::TextureFilter CanvasItem::get_texture_filter() const { return texture_filter; }
void CanvasItem::set_texture_repeat(CanvasItem::TextureRepeat p_mode) { texture_repeat = p_mode; }
CanvasItem::TextureRepeat CanvasItem::get_texture_repeat() const { return texture_repeat; }

void CanvasItem::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &CanvasItem::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &CanvasItem::is_visible);
	ClassDB::bind_method(D_METHOD("is_visible_in_tree"), &CanvasItem::is_visible_in_tree);
	ClassDB::bind_method(D_METHOD("show"), &CanvasItem::show);
	ClassDB::bind_method(D_METHOD("hide"), &CanvasItem::hide);
	ClassDB::bind_method(D_METHOD("queue_redraw"), &CanvasItem::queue_redraw);
	ClassDB::bind_method(D_METHOD("move_to_front"), &CanvasItem::move_to_front);
	ClassDB::bind_method(D_METHOD("set_as_top_level", "enable"), &CanvasItem::set_as_top_level);
	ClassDB::bind_method(D_METHOD("is_set_as_top_level"), &CanvasItem::is_set_as_top_level);
	ClassDB::bind_method(D_METHOD("set_light_mask", "light_mask"), &CanvasItem::set_light_mask);
	ClassDB::bind_method(D_METHOD("get_light_mask"), &CanvasItem::get_light_mask);
	ClassDB::bind_method(D_METHOD("set_modulate", "modulate"), &CanvasItem::set_modulate);
	ClassDB::bind_method(D_METHOD("get_modulate"), &CanvasItem::get_modulate);
	ClassDB::bind_method(D_METHOD("set_self_modulate", "self_modulate"), &CanvasItem::set_self_modulate);
	ClassDB::bind_method(D_METHOD("get_self_modulate"), &CanvasItem::get_self_modulate);
	ClassDB::bind_method(D_METHOD("set_z_index", "z_index"), &CanvasItem::set_z_index);
	ClassDB::bind_method(D_METHOD("get_z_index"), &CanvasItem::get_z_index);
	ClassDB::bind_method(D_METHOD("set_z_as_relative", "enable"), &CanvasItem::set_z_as_relative);
	ClassDB::bind_method(D_METHOD("is_z_relative"), &CanvasItem::is_z_relative);
	ClassDB::bind_method(D_METHOD("set_y_sort_enabled", "enabled"), &CanvasItem::set_y_sort_enabled);
	ClassDB::bind_method(D_METHOD("is_y_sort_enabled"), &CanvasItem::is_y_sort_enabled);
	ClassDB::bind_method(D_METHOD("set_draw_behind_parent", "enable"), &CanvasItem::set_draw_behind_parent);
	ClassDB::bind_method(D_METHOD("is_draw_behind_parent_enabled"), &CanvasItem::is_draw_behind_parent_enabled);
	// Defaults belong to the last parameters: a script that leaves both out gets a width of -1.0
	// and no antialiasing.
	ClassDB::bind_method(D_METHOD("draw_line", "from", "to", "color", "width", "antialiased"), &CanvasItem::draw_line,
			DEFVAL(-1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("draw_polyline", "points", "color", "width", "antialiased"),
			&CanvasItem::draw_polyline, DEFVAL(-1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("draw_arc", "center", "radius", "start_angle", "end_angle", "point_count", "color",
								 "width", "antialiased"),
			&CanvasItem::draw_arc, DEFVAL(-1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("draw_multiline", "points", "color", "width", "antialiased"),
			&CanvasItem::draw_multiline, DEFVAL(-1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("draw_rect", "rect", "color", "filled", "width", "antialiased"),
			&CanvasItem::draw_rect, DEFVAL(true), DEFVAL(-1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("draw_circle", "position", "radius", "color", "filled", "width", "antialiased"),
			&CanvasItem::draw_circle, DEFVAL(true), DEFVAL(-1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("draw_colored_polygon", "points", "color"), &CanvasItem::draw_colored_polygon);
	ClassDB::bind_method(D_METHOD("draw_set_transform", "position", "rotation", "scale"),
			&CanvasItem::draw_set_transform, DEFVAL(0.0), DEFVAL(Vector2(1, 1)));
	ClassDB::bind_method(D_METHOD("get_transform"), &CanvasItem::get_transform);
	ClassDB::bind_method(D_METHOD("get_global_transform"), &CanvasItem::get_global_transform);
	ClassDB::bind_method(D_METHOD("get_global_transform_with_canvas"), &CanvasItem::get_global_transform_with_canvas);
	ClassDB::bind_method(D_METHOD("get_viewport_transform"), &CanvasItem::get_viewport_transform);
	ClassDB::bind_method(D_METHOD("get_world_2d"), &CanvasItem::get_world_2d);
	ClassDB::bind_method(D_METHOD("get_viewport_rect"), &CanvasItem::get_viewport_rect);
	ClassDB::bind_method(D_METHOD("get_canvas_transform"), &CanvasItem::get_canvas_transform);
	ClassDB::bind_method(D_METHOD("get_screen_transform"), &CanvasItem::get_screen_transform);
	ClassDB::bind_method(D_METHOD("get_local_mouse_position"), &CanvasItem::get_local_mouse_position);
	ClassDB::bind_method(D_METHOD("get_global_mouse_position"), &CanvasItem::get_global_mouse_position);
	ClassDB::bind_method(D_METHOD("get_canvas_layer_node"), &CanvasItem::get_canvas_layer_node);
	ClassDB::bind_method(D_METHOD("set_use_parent_material", "enable"), &CanvasItem::set_use_parent_material);
	ClassDB::bind_method(D_METHOD("get_use_parent_material"), &CanvasItem::get_use_parent_material);
	ClassDB::bind_method(D_METHOD("set_notify_local_transform", "enable"), &CanvasItem::set_notify_local_transform);
	ClassDB::bind_method(
			D_METHOD("is_local_transform_notification_enabled"), &CanvasItem::is_local_transform_notification_enabled);
	ClassDB::bind_method(D_METHOD("set_notify_transform", "enable"), &CanvasItem::set_notify_transform);
	ClassDB::bind_method(D_METHOD("is_transform_notification_enabled"), &CanvasItem::is_transform_notification_enabled);
	ClassDB::bind_method(D_METHOD("force_update_transform"), &CanvasItem::force_update_transform);
	ClassDB::bind_method(
			D_METHOD("make_canvas_position_local", "viewport_point"), &CanvasItem::make_canvas_position_local);
	ClassDB::bind_method(D_METHOD("set_visibility_layer", "layer"), &CanvasItem::set_visibility_layer);
	ClassDB::bind_method(D_METHOD("get_visibility_layer"), &CanvasItem::get_visibility_layer);
	ClassDB::bind_method(D_METHOD("set_texture_filter", "mode"), &CanvasItem::set_texture_filter);
	ClassDB::bind_method(D_METHOD("get_texture_filter"), &CanvasItem::get_texture_filter);
	ClassDB::bind_method(D_METHOD("set_texture_repeat", "mode"), &CanvasItem::set_texture_repeat);
	ClassDB::bind_method(D_METHOD("get_texture_repeat"), &CanvasItem::get_texture_repeat);
	// Makes _draw known as a method that scripts may define; redraw calls it by this name.
	ClassDB::add_virtual_method("CanvasItem", MethodInfo("_draw"));

	ADD_GROUP("Visibility", "");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");
	ADD_PROPERTY(PropertyInfo(Variant::COLOR, "modulate"), "set_modulate", "get_modulate");
	ADD_PROPERTY(PropertyInfo(Variant::COLOR, "self_modulate"), "set_self_modulate", "get_self_modulate");
	// The property has another name than its methods, so both spellings have to be kept for
	// scripts and saved scenes.
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "show_behind_parent"), "set_draw_behind_parent",
			"is_draw_behind_parent_enabled");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "top_level"), "set_as_top_level", "is_set_as_top_level");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "light_mask", PROPERTY_HINT_LAYERS_2D_RENDER), "set_light_mask",
			"get_light_mask");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "visibility_layer", PROPERTY_HINT_LAYERS_2D_RENDER), "set_visibility_layer",
			"get_visibility_layer");
	ADD_GROUP("Ordering", "");
	// The hint repeats the range that set_z_index checks. It guides an editor, while the setter
	// enforces it.
	ADD_PROPERTY(
			PropertyInfo(Variant::INT, "z_index", PROPERTY_HINT_RANGE, "-4096,4096,1"), "set_z_index", "get_z_index");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "z_as_relative"), "set_z_as_relative", "is_z_relative");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "y_sort_enabled"), "set_y_sort_enabled", "is_y_sort_enabled");
	// The second argument is a prefix that an inspector leaves out within the group, so
	// texture_filter shows as "Filter".
	ADD_GROUP("Texture", "texture_");
	// The names follow the order of the constants bound at the end: "Inherit" stands for
	// TEXTURE_FILTER_PARENT_NODE, "Nearest" for TEXTURE_FILTER_NEAREST, and so on.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "texture_filter", PROPERTY_HINT_ENUM,
						 "Inherit,Nearest,Linear,Nearest Mipmap,Linear Mipmap,Nearest Mipmap Anisotropic,"
						 "Linear Mipmap Anisotropic"),
			"set_texture_filter", "get_texture_filter");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "texture_repeat", PROPERTY_HINT_ENUM, "Inherit,Disabled,Enabled,Mirror"),
			"set_texture_repeat", "get_texture_repeat");
	ADD_GROUP("Material", "");
	BIND_VALUE(material, PROPERTY_HINT_RESOURCE_TYPE, "CanvasItemMaterial,ShaderMaterial");
	ADD_PROPERTY(
			PropertyInfo(Variant::BOOL, "use_parent_material"), "set_use_parent_material", "get_use_parent_material");

	ADD_SIGNAL(MethodInfo("draw"));
	ADD_SIGNAL(MethodInfo("visibility_changed"));
	ADD_SIGNAL(MethodInfo("hidden"));
	ADD_SIGNAL(MethodInfo("item_rect_changed"));

	// Lets scripts compare these by name with the number that their _notification receives.
	BIND_CONSTANT(NOTIFICATION_TRANSFORM_CHANGED);
	BIND_CONSTANT(NOTIFICATION_LOCAL_TRANSFORM_CHANGED);
	BIND_CONSTANT(NOTIFICATION_DRAW);
	BIND_CONSTANT(NOTIFICATION_VISIBILITY_CHANGED);
	BIND_CONSTANT(NOTIFICATION_ENTER_CANVAS);
	BIND_CONSTANT(NOTIFICATION_EXIT_CANVAS);
	BIND_CONSTANT(NOTIFICATION_WORLD_2D_CHANGED);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_PARENT_NODE);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_NEAREST);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_LINEAR);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_NEAREST_WITH_MIPMAPS);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_LINEAR_WITH_MIPMAPS);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_NEAREST_WITH_MIPMAPS_ANISOTROPIC);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_LINEAR_WITH_MIPMAPS_ANISOTROPIC);
	BIND_ENUM_CONSTANT(TEXTURE_FILTER_MAX);
	BIND_ENUM_CONSTANT(TEXTURE_REPEAT_PARENT_NODE);
	BIND_ENUM_CONSTANT(TEXTURE_REPEAT_DISABLED);
	BIND_ENUM_CONSTANT(TEXTURE_REPEAT_ENABLED);
	BIND_ENUM_CONSTANT(TEXTURE_REPEAT_MIRROR);
	BIND_ENUM_CONSTANT(TEXTURE_REPEAT_MAX);
}

} // namespace godot
