// A rectangle about its middle.
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

// Keeps a size, 20 by 20 until set, and gives its form as an engine::Convex by overriding outline.
class RectangleShape2D : public Shape2D {
	GDCLASS(RectangleShape2D, Shape2D)

	Vector2 size = Vector2(20, 20);

public:
	void set_size(const Vector2 &p_size);
	Vector2 get_size() const { return size; }

protected:
	static void _bind_methods();
	engine::Convex outline() const override;
};

} // namespace godot
