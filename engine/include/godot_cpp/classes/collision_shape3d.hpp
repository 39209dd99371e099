// Gives a shape to the collision object above it.
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/ref.hpp>

namespace godot {

class CollisionObject3D;
class Shape3D;

class CollisionShape3D : public Node3D {
	GDCLASS(CollisionShape3D, Node3D)

public:
	CollisionShape3D();

	void set_shape(const Ref<Shape3D> &p_shape);
	Ref<Shape3D> get_shape() const;
	void set_disabled(bool p_disabled);
	bool is_disabled() const { return disabled; }

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	Ref<RefCounted> shape;
	bool disabled = false;
	/// Known while the parent is a collision object.
	CollisionObject3D *object = nullptr;
	uint32_t owner_id = 0;

	void give_shapes();
};

} // namespace godot
