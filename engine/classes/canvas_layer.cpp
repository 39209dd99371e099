// Layers of 2D drawing.
#include <godot_cpp/classes/canvas_layer.hpp>

#include "core/canvas_access.hpp"
#include "core/engine_class.hpp"

#include <godot_cpp/classes/viewport.hpp>

// Keeps a layer's place as separate offset, rotation and scale, and builds a matrix from them each
// time one is asked for, so there is no cached transform to refresh. A change of visibility goes
// through one setter, which tells signal listeners first and the canvas code second. When
// following is on and the layer is in the tree, the viewport's canvas transform is put in front of
// the layer's own.
ENGINE_CLASS(CanvasLayer)

namespace godot {

// Setting the value it already has does nothing, so listeners hear only of real changes.
void CanvasLayer::set_visible(bool p_visible) {
	static const StringName visibility_changed("visibility_changed");
	if (visible == p_visible) {
		return;
	}
	// Stored before the signal goes out, so a handler that asks is_visible gets the new value.
	visible = p_visible;
	emit_signal(visibility_changed);
	engine::CanvasAccess::parent_visibility_changed(this, p_visible);
}
bool CanvasLayer::is_visible() const { return visible; }
void CanvasLayer::show() { set_visible(true); }
void CanvasLayer::hide() { set_visible(false); }

// With rotation 0, scale (2, 2) and offset (10, 0), the point (3, 0) lands on (16, 0): scaled
// first, then moved.
Transform2D CanvasLayer::get_transform() const {
	Transform2D place;
	place.set_rotation_and_scale(rotation, scale);
	place.set_origin(offset);
	return place;
}
Transform2D CanvasLayer::get_final_transform() const {
	// Outside the tree there is no viewport to ask, so a following layer falls back to its own
	// transform.
	if (!follow_viewport || !is_inside_tree()) {
		return get_transform();
	}
	Transform2D follow;
	follow.set_scale(Vector2(follow_viewport_scale, follow_viewport_scale));
	// Applied from right to left, so the follow scale also shrinks or stretches the offset: at
	// 0.5, an offset of (100, 0) counts as (50, 0) before the canvas transform.
	return get_viewport()->get_canvas_transform() * follow * get_transform();
}
// Only origin, rotation and scale are kept, so a skewed matrix comes back from get_transform
// without its skew.
void CanvasLayer::set_transform(const Transform2D &p_transform) {
	offset = p_transform.get_origin();
	rotation = p_transform.get_rotation();
	scale = p_transform.get_scale();
}

void CanvasLayer::set_layer(int32_t p_layer) { layer = p_layer; }
int32_t CanvasLayer::get_layer() const { return layer; }
void CanvasLayer::set_offset(const Vector2 &p_offset) { offset = p_offset; }
Vector2 CanvasLayer::get_offset() const { return offset; }
void CanvasLayer::set_rotation(float p_radians) { rotation = p_radians; }
float CanvasLayer::get_rotation() const { return rotation; }
void CanvasLayer::set_scale(const Vector2 &p_scale) { scale = p_scale; }
Vector2 CanvasLayer::get_scale() const { return scale; }
void CanvasLayer::set_follow_viewport(bool p_enable) { follow_viewport = p_enable; }
bool CanvasLayer::is_following_viewport() const { return follow_viewport; }
void CanvasLayer::set_follow_viewport_scale(float p_scale) { follow_viewport_scale = p_scale; }
float CanvasLayer::get_follow_viewport_scale() const { return follow_viewport_scale; }

void CanvasLayer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_layer", "layer"), &CanvasLayer::set_layer);
	ClassDB::bind_method(D_METHOD("get_layer"), &CanvasLayer::get_layer);
	ClassDB::bind_method(D_METHOD("set_visible", "visible"), &CanvasLayer::set_visible);
	ClassDB::bind_method(D_METHOD("is_visible"), &CanvasLayer::is_visible);
	ClassDB::bind_method(D_METHOD("show"), &CanvasLayer::show);
	ClassDB::bind_method(D_METHOD("hide"), &CanvasLayer::hide);
	ClassDB::bind_method(D_METHOD("set_transform", "transform"), &CanvasLayer::set_transform);
	ClassDB::bind_method(D_METHOD("get_transform"), &CanvasLayer::get_transform);
	ClassDB::bind_method(D_METHOD("get_final_transform"), &CanvasLayer::get_final_transform);
	ClassDB::bind_method(D_METHOD("set_offset", "offset"), &CanvasLayer::set_offset);
	ClassDB::bind_method(D_METHOD("get_offset"), &CanvasLayer::get_offset);
	ClassDB::bind_method(D_METHOD("set_rotation", "radians"), &CanvasLayer::set_rotation);
	ClassDB::bind_method(D_METHOD("get_rotation"), &CanvasLayer::get_rotation);
	ClassDB::bind_method(D_METHOD("set_scale", "scale"), &CanvasLayer::set_scale);
	ClassDB::bind_method(D_METHOD("get_scale"), &CanvasLayer::get_scale);
	ClassDB::bind_method(D_METHOD("set_follow_viewport", "enable"), &CanvasLayer::set_follow_viewport);
	ClassDB::bind_method(D_METHOD("is_following_viewport"), &CanvasLayer::is_following_viewport);
	ClassDB::bind_method(D_METHOD("set_follow_viewport_scale", "scale"), &CanvasLayer::set_follow_viewport_scale);
	ClassDB::bind_method(D_METHOD("get_follow_viewport_scale"), &CanvasLayer::get_follow_viewport_scale);

	ADD_GROUP("Layer", "");
	// The range guides the editor and may be passed at both ends; set_layer itself stores any
	// number.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "layer", PROPERTY_HINT_RANGE, "-128,128,1,or_greater,or_less"), "set_layer",
			"get_layer");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "visible"), "set_visible", "is_visible");
	ADD_GROUP("Transform", "");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "offset", PROPERTY_HINT_NONE, "suffix:px"), "set_offset", "get_offset");
	// Held in radians but shown in degrees, so the range is three turns either way, and a stored
	// 3.14159 reads as about 180.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation", PROPERTY_HINT_RANGE,
						 "-1080,1080,0.1,or_less,or_greater,radians_as_degrees"),
			"set_rotation", "get_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "scale", PROPERTY_HINT_LINK), "set_scale", "get_scale");
	// Usage NONE keeps this out of the editor and out of saved scenes, since offset, rotation and
	// scale already carry the same place.
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_transform", "get_transform");
	ADD_GROUP("Follow Viewport", "follow_viewport");
	ADD_PROPERTY(
			PropertyInfo(Variant::BOOL, "follow_viewport_enabled"), "set_follow_viewport", "is_following_viewport");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "follow_viewport_scale", PROPERTY_HINT_RANGE,
						 "0.001,1000,0.001,or_greater,or_less"),
			"set_follow_viewport_scale", "get_follow_viewport_scale");
	// The name must match the one set_visible emits.
	ADD_SIGNAL(MethodInfo("visibility_changed"));
}

} // namespace godot
