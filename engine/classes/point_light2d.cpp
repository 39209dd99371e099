// A lamp in the 2D world, which shines in the shape of its texture.
#include <godot_cpp/classes/point_light2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>

ENGINE_CLASS(PointLight2D)

namespace godot {

ENGINE_RESOURCE_ACCESS(PointLight2D, Texture2D, texture)

void PointLight2D::_bind_methods() {
	BIND_VALUE(texture, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D");
	BIND_PROPERTY(offset, set_texture_offset, get_texture_offset);
	BIND_VALUE(texture_scale, PROPERTY_HINT_RANGE, "0.01,50,0.01");
	BIND_VALUE(height);
}

} // namespace godot
