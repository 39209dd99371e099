// A node with a place, a rotation and a scale in the 2D world.
#pragma once

#include <godot_cpp/classes/canvas_item.hpp>

namespace godot {

// Keeps a node's placement both as one transform and as position, rotation, scale and skew. The
// transform is the side that must be current at all times, since local_transform() hands it out
// without a check. The parts may lag behind and are mutable, so that const getters can refresh
// them through update_parts().
class Node2D : public CanvasItem {
	GDCLASS(Node2D, CanvasItem)

	/// The parts and the transform are kept both; either side is worked out when asked for.
	mutable Vector2 position;
	mutable double rotation = 0.0;
	mutable Vector2 scale = Vector2(1, 1);
	mutable double skew = 0.0;
	Transform2D transform;
	// Starts false because the default parts already describe the identity transform.
	mutable bool parts_stale = false;

	void update_parts() const;
	// Makes the transform from all the parts, so stale parts must be refreshed first. Otherwise,
	// changing only the scale after set_transform() would bring back the old position and
	// rotation.
	void rebuild();

public:
	void set_position(const Vector2 &p_position);
	Vector2 get_position() const;
	void set_rotation(float p_radians);
	float get_rotation() const;
	void set_rotation_degrees(float p_degrees);
	float get_rotation_degrees() const;
	void set_skew(float p_radians);
	float get_skew() const;
	void set_scale(const Vector2 &p_scale);
	Vector2 get_scale() const;
	void rotate(float p_radians);
	void move_local_x(float p_delta, bool p_scaled = false);
	void move_local_y(float p_delta, bool p_scaled = false);
	void translate(const Vector2 &p_offset);
	void global_translate(const Vector2 &p_offset);
	void apply_scale(const Vector2 &p_ratio);
	void set_global_position(const Vector2 &p_position);
	Vector2 get_global_position() const;
	void set_global_rotation(float p_radians);
	float get_global_rotation() const;
	void set_global_rotation_degrees(float p_degrees);
	float get_global_rotation_degrees() const;
	void set_global_skew(float p_radians);
	float get_global_skew() const;
	void set_global_scale(const Vector2 &p_scale);
	Vector2 get_global_scale() const;
	void set_transform(const Transform2D &p_xform);
	void set_global_transform(const Transform2D &p_xform);
	void look_at(const Vector2 &p_point);
	float get_angle_to(const Vector2 &p_point) const;
	Vector2 to_local(const Vector2 &p_global_point) const;
	Vector2 to_global(const Vector2 &p_local_point) const;
	Transform2D get_relative_transform_to_parent(Node *p_parent) const;

protected:
	static void _bind_methods();
	Transform2D local_transform() const override { return transform; }
};

} // namespace godot
