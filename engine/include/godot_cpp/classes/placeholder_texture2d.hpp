// Stands in for a picture of some size whose pixels nobody needs.
#pragma once

#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class PlaceholderTexture2D : public Texture2D {
	GDCLASS(PlaceholderTexture2D, Texture2D)

	Vector2 size = Vector2(1, 1);

public:
	void set_size(const Vector2 &p_size) { size = p_size; }

	int32_t _get_width() const override { return (int32_t)size.x; }
	int32_t _get_height() const override { return (int32_t)size.y; }

protected:
	static void _bind_methods();
};

} // namespace godot
