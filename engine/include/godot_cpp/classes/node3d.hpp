// A node with a place, a rotation and a scale in the 3D world.
#pragma once

#include <godot_cpp/classes/node.hpp>

#include <vector>

namespace godot {

class World3D;

// Keeps a node's local placement, and a cached global one that also depends on its 3D parents.
// Rotation and scale have two forms, basis and angles with factors, and a flag for each tells
// which one is out of date. The caches are mutable so that const getters can refresh them. A move
// affects the whole branch below, which is reached through children_3d.
class Node3D : public Node {
	GDCLASS(Node3D, Node)

public:
	enum RotationEditMode {
		ROTATION_EDIT_MODE_EULER = 0,
		ROTATION_EDIT_MODE_QUATERNION = 1,
		ROTATION_EDIT_MODE_BASIS = 2,
	};

	static const int NOTIFICATION_TRANSFORM_CHANGED = 2000;
	static const int NOTIFICATION_ENTER_WORLD = 41;
	static const int NOTIFICATION_EXIT_WORLD = 42;
	static const int NOTIFICATION_VISIBILITY_CHANGED = 43;
	static const int NOTIFICATION_LOCAL_TRANSFORM_CHANGED = 44;

	void set_transform(const Transform3D &p_local);
	Transform3D get_transform() const;
	void set_position(const Vector3 &p_position);
	Vector3 get_position() const;
	void set_rotation(const Vector3 &p_euler_radians);
	Vector3 get_rotation() const;
	void set_rotation_degrees(const Vector3 &p_euler_degrees);
	Vector3 get_rotation_degrees() const;
	void set_rotation_order(EulerOrder p_order);
	EulerOrder get_rotation_order() const;
	void set_rotation_edit_mode(Node3D::RotationEditMode p_edit_mode);
	Node3D::RotationEditMode get_rotation_edit_mode() const;
	void set_scale(const Vector3 &p_scale);
	Vector3 get_scale() const;
	void set_quaternion(const Quaternion &p_quaternion);
	Quaternion get_quaternion() const;
	void set_basis(const Basis &p_basis);
	Basis get_basis() const;
	void set_global_transform(const Transform3D &p_global);
	Transform3D get_global_transform() const;
	Transform3D get_global_transform_interpolated();
	void set_global_position(const Vector3 &p_position);
	Vector3 get_global_position() const;
	void set_global_basis(const Basis &p_basis);
	Basis get_global_basis() const;
	void set_global_rotation(const Vector3 &p_euler_radians);
	Vector3 get_global_rotation() const;
	void set_global_rotation_degrees(const Vector3 &p_euler_degrees);
	Vector3 get_global_rotation_degrees() const;
	Node3D *get_parent_node_3d() const;
	Ref<World3D> get_world_3d() const;
	void set_ignore_transform_notification(bool p_enabled);
	void set_as_top_level(bool p_enable);
	bool is_set_as_top_level() const;
	void set_disable_scale(bool p_disable);
	bool is_scale_disabled() const;
	void force_update_transform();
	void set_visible(bool p_visible);
	bool is_visible() const;
	bool is_visible_in_tree() const;
	void show();
	void hide();
	void set_notify_local_transform(bool p_enable);
	bool is_local_transform_notification_enabled() const;
	void set_notify_transform(bool p_enable);
	bool is_transform_notification_enabled() const;
	// The axis must have length 1, and the angle is in radians; only the methods with degrees in
	// their names take degrees.
	void rotate(const Vector3 &p_axis, float p_angle);
	void global_rotate(const Vector3 &p_axis, float p_angle);
	void global_scale(const Vector3 &p_scale);
	void global_translate(const Vector3 &p_offset);
	void rotate_object_local(const Vector3 &p_axis, float p_angle);
	void scale_object_local(const Vector3 &p_scale);
	void translate_object_local(const Vector3 &p_offset);
	void rotate_x(float p_angle);
	void rotate_y(float p_angle);
	void rotate_z(float p_angle);
	void translate(const Vector3 &p_offset);
	void orthonormalize();
	void set_identity();
	// p_up must not be parallel to the line of sight, or no sideways axis can be found. Looking
	// from (0, 0, 0) to (0, 5, 0) therefore needs another up than the default (0, 1, 0).
	void look_at(const Vector3 &p_target, const Vector3 &p_up = Vector3(0, 1, 0), bool p_use_model_front = false);
	void look_at_from_position(const Vector3 &p_position, const Vector3 &p_target,
			const Vector3 &p_up = Vector3(0, 1, 0), bool p_use_model_front = false);
	Vector3 to_local(const Vector3 &p_global_point) const;
	Vector3 to_global(const Vector3 &p_local_point) const;

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	/// Rotation and scale are kept both as a basis and as angles and factors; either side is worked out when asked for.
	mutable Transform3D local;
	// Three angles describe a rotation only together with rotation_order. Position has no second
	// form; it is held in the transform's origin alone.
	mutable Vector3 euler;
	mutable Vector3 factors = Vector3(1, 1, 1);
	// At most one of these two flags may be set: each form is rebuilt from the other, so with both
	// stale the rotation would be lost. Both start false, as zero angles and factors of 1 match
	// the identity basis.
	mutable bool basis_stale = false;
	mutable bool angles_stale = false;
	mutable Transform3D global;
	// Must be set again when a parent moves, not just this node. With the parent at x = 1 and this
	// node at local x = 2, global x is 3; once the parent goes to x = 5, the cached 3 is wrong and
	// 7 is right.
	mutable bool global_stale = true;
	EulerOrder rotation_order = EULER_ORDER_YXZ;
	RotationEditMode rotation_edit_mode = ROTATION_EDIT_MODE_EULER;
	bool top_level = false;
	bool visible = true;
	bool disable_scale = false;
	// Off at first, so a class that handles NOTIFICATION_TRANSFORM_CHANGED has to ask for it with
	// set_notify_transform(true).
	bool notify_transform = false;
	bool notify_local_transform = false;
	bool ignore_notification = false;
	/// Known while inside the tree.
	Node3D *parent_3d = nullptr;
	// Plain pointers that own nothing; a child has to be taken out before it is deleted.
	std::vector<Node3D *> children_3d;

	void update_basis() const;
	void update_angles() const;
	void moved();
	void world_place_changed(const Node3D *p_source);
	void tell_visibility_changed();
};

} // namespace godot

VARIANT_ENUM_CAST(Node3D::RotationEditMode);
