// Gives the collision object above it the shape of a polygon, which may be concave.
#pragma once

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class CollisionObject2D;

class CollisionPolygon2D : public Node2D {
	GDCLASS(CollisionPolygon2D, Node2D)

public:
	CollisionPolygon2D();

	void set_polygon(const PackedVector2Array &p_polygon);
	PackedVector2Array get_polygon() const { return polygon; }
	void set_disabled(bool p_disabled);
	bool is_disabled() const { return disabled; }

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	PackedVector2Array polygon;
	bool disabled = false;
	/// Known while the parent is a collision object.
	CollisionObject2D *object = nullptr;
	uint32_t owner_id = 0;

	void give_shapes();
};

} // namespace godot
