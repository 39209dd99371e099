// A line through some points.
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

// Lets points be changed one by one by index, or replaced as a whole array; width and colour hold
// for the entire line.
class Line2D : public Node2D {
	GDCLASS(Line2D, Node2D)

public:
	void set_point_position(int32_t p_index, const Vector2 &p_position);
	Vector2 get_point_position(int32_t p_index) const;
	int32_t get_point_count() const;
	// The default of -1 appends the point at the end; another index inserts it there.
	void add_point(const Vector2 &p_position, int32_t p_index = -1);
	void remove_point(int32_t p_index);
	void clear_points();

	ENGINE_VALUE(PackedVector2Array, points)
	ENGINE_FLAG(closed, false)
	ENGINE_VALUE(float, width, 10.0f)
	ENGINE_VALUE(Color, default_color, 1, 1, 1, 1)

protected:
	static void _bind_methods();
};

} // namespace godot
