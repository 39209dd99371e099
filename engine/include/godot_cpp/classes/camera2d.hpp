// Shows the 2D world around itself.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace engine {
struct ViewAccess;
} // namespace engine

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

	Camera2D();

	void make_current();
	bool is_current() const;
	void set_enabled(bool p_enabled);
	bool is_enabled() const { return enabled; }
	void set_offset(const Vector2 &p_offset);
	Vector2 get_offset() const { return offset; }
	void set_anchor_mode(Camera2D::AnchorMode p_anchor_mode);
	Camera2D::AnchorMode get_anchor_mode() const { return anchor_mode; }
	void set_ignore_rotation(bool p_ignore);
	bool is_ignoring_rotation() const { return ignore_rotation; }
	void set_zoom(const Vector2 &p_zoom);
	Vector2 get_zoom() const { return zoom; }
	void set_limit(Side p_margin, int32_t p_limit);
	int32_t get_limit(Side p_margin) const;

	ENGINE_VALUE(Camera2D::Camera2DProcessCallback, process_callback, CAMERA2D_PROCESS_IDLE)

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	friend struct engine::ViewAccess;
	bool enabled = true;
	/// From when the tree takes it in to when the tree lets it go.
	bool in_view = false;
	bool ignore_rotation = true;
	AnchorMode anchor_mode = ANCHOR_MODE_DRAG_CENTER;
	Vector2 offset;
	Vector2 zoom = Vector2(1, 1);
	/// By Side.
	int32_t limits[4] = {-10000000, -10000000, 10000000, 10000000};

	void wait_for_view();
	void leave_view();
	/// To be called after something changed where it looks.
	void looks_elsewhere();
	Transform2D world_to_view() const;
};

} // namespace godot

VARIANT_ENUM_CAST(Camera2D::AnchorMode);
VARIANT_ENUM_CAST(Camera2D::Camera2DProcessCallback);
