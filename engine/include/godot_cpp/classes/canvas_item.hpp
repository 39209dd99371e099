// What is drawn in 2D: everything with a place on a canvas, colours and visibility.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <vector>

namespace engine {
// Gives 2D nodes their visibility, colours, drawing order and place in the world. Places,
// visibility and redraws depend on the parent as well as on the item, so changes are passed down
// through child_items. A subclass says where it lies by overriding local_transform and must call
// moved after a change, since the world transform is cached. Drawing is recorded: queue_redraw
// asks for it, _draw makes the draw_ calls, and `drawn` keeps them.
struct CanvasAccess;
}

namespace godot {

class CanvasLayer;
class Material;
class World2D;

class CanvasItem : public Node {
	GDCLASS(CanvasItem, Node)

public:
	enum TextureFilter {
		// Zero and the default: the filter is taken from the parent item, so setting it once on a
		// parent serves a whole branch.
		TEXTURE_FILTER_PARENT_NODE = 0,
		TEXTURE_FILTER_NEAREST = 1,
		TEXTURE_FILTER_LINEAR = 2,
		TEXTURE_FILTER_NEAREST_WITH_MIPMAPS = 3,
		TEXTURE_FILTER_LINEAR_WITH_MIPMAPS = 4,
		TEXTURE_FILTER_NEAREST_WITH_MIPMAPS_ANISOTROPIC = 5,
		TEXTURE_FILTER_LINEAR_WITH_MIPMAPS_ANISOTROPIC = 6,
		TEXTURE_FILTER_MAX = 7,
	};
	enum TextureRepeat {
		TEXTURE_REPEAT_PARENT_NODE = 0,
		TEXTURE_REPEAT_DISABLED = 1,
		TEXTURE_REPEAT_ENABLED = 2,
		TEXTURE_REPEAT_MIRROR = 3,
		TEXTURE_REPEAT_MAX = 4,
	};

	// These numbers are what _notification receives and are part of Godot's interface, so they
	// must stay as they are.
	static const int NOTIFICATION_TRANSFORM_CHANGED = 2000;
	static const int NOTIFICATION_LOCAL_TRANSFORM_CHANGED = 35;
	static const int NOTIFICATION_DRAW = 30;
	static const int NOTIFICATION_VISIBILITY_CHANGED = 31;
	static const int NOTIFICATION_ENTER_CANVAS = 32;
	static const int NOTIFICATION_EXIT_CANVAS = 33;
	static const int NOTIFICATION_WORLD_2D_CHANGED = 36;

	void set_visible(bool p_visible);
	bool is_visible() const;
	// Unlike is_visible, which is about the item's own switch, this also depends on the items
	// above it: a shown child of a hidden parent is not visible in the tree.
	bool is_visible_in_tree() const;
	void show();
	void hide();
	// Asks for a later redraw instead of drawing at once, so several changes in one frame can
	// share one call of _draw.
	void queue_redraw();
	void move_to_front();
	// Frees the item from its parent's transform while it stays the parent's child in the tree.
	void set_as_top_level(bool p_enable);
	bool is_set_as_top_level() const;
	void set_light_mask(int32_t p_light_mask);
	int32_t get_light_mask() const;
	void set_modulate(const Color &p_modulate);
	Color get_modulate() const;
	void set_self_modulate(const Color &p_self_modulate);
	Color get_self_modulate() const;
	void set_z_index(int32_t p_z_index);
	int32_t get_z_index() const;
	void set_z_as_relative(bool p_enable);
	bool is_z_relative() const;
	void set_y_sort_enabled(bool p_enabled);
	bool is_y_sort_enabled() const;
	void set_draw_behind_parent(bool p_enable);
	bool is_draw_behind_parent_enabled() const;
	// Like the other draw_ methods, meant to be called while drawing, from _draw or the draw
	// notification. A negative width asks for a thin line that does not grow with the scale.
	void draw_line(const Vector2 &p_from, const Vector2 &p_to, const Color &p_color, float p_width = -1.0,
			bool p_antialiased = false);
	void draw_polyline(
			const PackedVector2Array &p_points, const Color &p_color, float p_width = -1.0, bool p_antialiased = false);
	void draw_arc(const Vector2 &p_center, float p_radius, float p_start_angle, float p_end_angle,
			int32_t p_point_count, const Color &p_color, float p_width = -1.0, bool p_antialiased = false);
	void draw_multiline(
			const PackedVector2Array &p_points, const Color &p_color, float p_width = -1.0, bool p_antialiased = false);
	void draw_rect(const Rect2 &p_rect, const Color &p_color, bool p_filled = true, float p_width = -1.0,
			bool p_antialiased = false);
	void draw_circle(const Vector2 &p_position, float p_radius, const Color &p_color, bool p_filled = true,
			float p_width = -1.0, bool p_antialiased = false);
	void draw_colored_polygon(const PackedVector2Array &p_points, const Color &p_color);
	// Applies to the draw_ calls that come after it, so its place among them matters.
	void draw_set_transform(const Vector2 &p_position, float p_rotation = 0.0, const Vector2 &p_scale = Vector2(1, 1));
	Transform2D get_transform() const;
	Transform2D get_global_transform() const;
	Transform2D get_global_transform_with_canvas() const;
	Transform2D get_viewport_transform() const;
	Rect2 get_viewport_rect() const;
	Ref<World2D> get_world_2d() const;
	Transform2D get_canvas_transform() const;
	Transform2D get_screen_transform() const;
	Vector2 get_local_mouse_position() const;
	Vector2 get_global_mouse_position() const;
	CanvasLayer *get_canvas_layer_node() const;
	void set_use_parent_material(bool p_enable);
	bool get_use_parent_material() const;
	void set_notify_local_transform(bool p_enable);
	bool is_local_transform_notification_enabled() const;
	// Off by default, as is the local one: an item that wants to hear of its moves has to ask for
	// it first.
	void set_notify_transform(bool p_enable);
	bool is_transform_notification_enabled() const;
	void force_update_transform();
	Vector2 make_canvas_position_local(const Vector2 &p_viewport_point) const;
	void set_visibility_layer(uint32_t p_layer);
	uint32_t get_visibility_layer() const;
	void set_texture_filter(CanvasItem::TextureFilter p_mode);
	CanvasItem::TextureFilter get_texture_filter() const;
	void set_texture_repeat(CanvasItem::TextureRepeat p_mode);
	CanvasItem::TextureRepeat get_texture_repeat() const;

	// For subclasses to override; ask for it through queue_redraw rather than calling it directly.
	virtual void _draw();

	ENGINE_RESOURCE(Material, material)

protected:
	static void _bind_methods();
	void _notification(int p_what);

	/// Its place in its parent's space.
	virtual Transform2D local_transform() const { return Transform2D(); }
	/// To be called after that place has changed.
	void moved();

private:
	friend struct engine::CanvasAccess;
	// The cached world transform, worth reading only while global_stale is false. Both are mutable
	// so that const getters can renew them.
	mutable Transform2D global;
	mutable bool global_stale = true;
	bool visible = true;
	// Kept apart from `visible`, so that hiding and showing a parent does not lose the item's own
	// choice. It starts as false, as a new item has no parent that shows it.
	bool parent_visible = false;
	bool top_level = false;
	bool z_relative = true;
	bool y_sort = false;
	bool behind_parent = false;
	bool use_parent_material = false;
	bool notify_transform = false;
	bool notify_local_transform = false;
	// Remembers that a redraw is already waiting, so that asking again need not queue another.
	bool redraw_queued = false;
	int32_t z_index = 0;
	// A mask with one bit for each layer: 1 is the first layer alone, and the first and third
	// together are 1 + 4 = 5.
	int32_t light_mask = 1;
	uint32_t visibility_layer = 1;
	TextureFilter texture_filter = TEXTURE_FILTER_PARENT_NODE;
	TextureRepeat texture_repeat = TEXTURE_REPEAT_PARENT_NODE;
	// Also tints the children, while self_modulate below tints this item alone.
	Color modulate = Color(1, 1, 1, 1);
	Color self_modulate = Color(1, 1, 1, 1);
	/// Known while inside the tree.
	CanvasLayer *layer = nullptr;
	// Plain pointers that own nothing, so an item must be taken out before it is freed.
	std::vector<CanvasItem *> child_items;
	/// What the last `_draw` drew, call by call: the method's name and its arguments.
	Array drawn;

	CanvasItem *parent_item() const;
	// The cached transforms of items below depend on this one's, so a move has to make them stale
	// as well. p_source tells where the change began.
	void world_place_changed(const CanvasItem *p_source);
	// Takes the parent's new state; an item that is itself hidden stays unseen either way.
	void parent_visibility_changed(bool p_visible);
	void tell_visibility_changed(bool p_visible);
	void redraw();
};

} // namespace godot

VARIANT_ENUM_CAST(CanvasItem::TextureFilter);
VARIANT_ENUM_CAST(CanvasItem::TextureRepeat);
