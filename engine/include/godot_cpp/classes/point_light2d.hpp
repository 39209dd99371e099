// A lamp in the 2D world, which shines in the shape of its texture.
#pragma once

#include <godot_cpp/classes/light2d.hpp>

namespace godot {

class Texture2D;

class PointLight2D : public Light2D {
	GDCLASS(PointLight2D, Light2D)

public:
	ENGINE_RESOURCE(Texture2D, texture)
	ENGINE_VALUE_AS(Vector2, offset, set_texture_offset, get_texture_offset)
	ENGINE_VALUE(float, texture_scale, 1.0f)
	ENGINE_VALUE(float, height, 0.0f)

protected:
	static void _bind_methods();
};

} // namespace godot
