// Shows the 2D world around itself.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class Camera2D : public Node2D {
	GDCLASS(Camera2D, Node2D)

public:
	enum AnchorMode {
		ANCHOR_MODE_FIXED_TOP_LEFT = 0,
		ANCHOR_MODE_DRAG_CENTER = 1,
	};
	enum Camera2DProcessCallback {
		CAMERA2D_PROCESS_PHYSICS = 0,
		CAMERA2D_PROCESS_IDLE = 1,
	};

	void set_limit(Side p_margin, int32_t p_limit);
	int32_t get_limit(Side p_margin) const;
	void set_zoom(const Vector2 &p_zoom);
	Vector2 get_zoom() const { return zoom; }

	ENGINE_VALUE(Vector2, offset)
	ENGINE_VALUE(Camera2D::AnchorMode, anchor_mode, ANCHOR_MODE_DRAG_CENTER)
	ENGINE_VALUE_AS(bool, ignore_rotation, set_ignore_rotation, is_ignoring_rotation, true)
	ENGINE_FLAG(enabled, true)
	ENGINE_VALUE(Camera2D::Camera2DProcessCallback, process_callback, CAMERA2D_PROCESS_IDLE)

private:
	Vector2 zoom = Vector2(1, 1);
	/// By Side.
	int32_t limits[4] = {-10000000, -10000000, 10000000, 10000000};

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(Camera2D::AnchorMode);
VARIANT_ENUM_CAST(Camera2D::Camera2DProcessCallback);
