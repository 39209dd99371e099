// The base of areas and bodies: what has collision shapes in the 3D world.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace engine {
// Joins a node to the physics of its world through one `solid`, which areas and bodies share as
// their base. Shapes are not held directly: create_shape_owner() hands out an id, and shapes, a
// transform and a disabled flag are then set under that id. Layers and masks are sets of 32 bits,
// reachable whole or one layer at a time.
class Solid;
}

namespace godot {

class Shape3D;

class CollisionObject3D : public Node3D {
	GDCLASS(CollisionObject3D, Node3D)

public:
	enum DisableMode {
		DISABLE_MODE_REMOVE = 0,
		DISABLE_MODE_MAKE_STATIC = 1,
		DISABLE_MODE_KEEP_ACTIVE = 2,
	};

	~CollisionObject3D() override;

	RID get_rid() const;
	void set_collision_layer(uint32_t p_layer);
	uint32_t get_collision_layer() const;
	void set_collision_mask(uint32_t p_mask);
	uint32_t get_collision_mask() const;
	// Layer numbers count from 1, as is usual in Godot, while bits count from 0: layer 3 is 1 <<
	// 2, the value 4 in the whole set.
	void set_collision_layer_value(int32_t p_layer_number, bool p_value);
	bool get_collision_layer_value(int32_t p_layer_number) const;
	void set_collision_mask_value(int32_t p_layer_number, bool p_value);
	bool get_collision_mask_value(int32_t p_layer_number) const;
	void set_disable_mode(CollisionObject3D::DisableMode p_mode);
	CollisionObject3D::DisableMode get_disable_mode() const { return disable_mode; }
	// Just stores the flag, so whatever does the picking has to read it when it looks.
	void set_ray_pickable(bool p_ray_pickable) { pickable = p_ray_pickable; }
	bool is_ray_pickable() const { return pickable; }
	ENGINE_VALUE(bool, capture_input_on_drag, false)

	uint32_t create_shape_owner(Object *p_owner);
	void remove_shape_owner(uint32_t p_owner_id);
	PackedInt32Array get_shape_owners();
	void shape_owner_set_transform(uint32_t p_owner_id, const Transform3D &p_transform);
	Transform3D shape_owner_get_transform(uint32_t p_owner_id) const;
	Object *shape_owner_get_owner(uint32_t p_owner_id) const;
	void shape_owner_set_disabled(uint32_t p_owner_id, bool p_disabled);
	bool is_shape_owner_disabled(uint32_t p_owner_id) const;
	void shape_owner_add_shape(uint32_t p_owner_id, const Ref<Shape3D> &p_shape);
	int32_t shape_owner_get_shape_count(uint32_t p_owner_id) const;
	// p_shape_id counts within this one owner; the same number under another owner means another
	// shape.
	Ref<Shape3D> shape_owner_get_shape(uint32_t p_owner_id, int32_t p_shape_id) const;
	void shape_owner_remove_shape(uint32_t p_owner_id, int32_t p_shape_id);
	void shape_owner_clear_shapes(uint32_t p_owner_id);

protected:
	// Protected, so objects are made through derived classes. An area has to pass true, since
	// leaving the argument out means a body.
	explicit CollisionObject3D(bool p_is_area = false);
	static void _bind_methods();
	static void bind_shared();
	void _notification(int p_what);

private:
	// `solid` is private and friendship is not inherited, so a new derived class that needs it
	// must be named here as well.
	friend class Area3D;
	friend class PhysicsBody3D;
	friend class StaticBody3D;
	friend class AnimatableBody3D;
	friend class CharacterBody3D;
	friend class RigidBody3D;
	friend class PhysicsServer3D;
	/// Its part in the physics of its world.
	engine::Solid *const solid;
	DisableMode disable_mode = DISABLE_MODE_REMOVE;
	bool pickable = true;
};

} // namespace godot

VARIANT_ENUM_CAST(CollisionObject3D::DisableMode);
