// Gives a shape to the collision object above it.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/ref.hpp>

namespace godot {

class CollisionObject2D;
class Shape2D;

class CollisionShape2D : public Node2D {
	GDCLASS(CollisionShape2D, Node2D)

public:
	CollisionShape2D();

	void set_shape(const Ref<Shape2D> &p_shape);
	Ref<Shape2D> get_shape() const;
	void set_disabled(bool p_disabled);
	bool is_disabled() const { return disabled; }

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	Ref<RefCounted> shape;
	bool disabled = false;
	/// Known while the parent is a collision object.
	CollisionObject2D *object = nullptr;
	uint32_t owner_id = 0;

	void give_shapes();
};

} // namespace godot
