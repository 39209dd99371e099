// Shows a picture in the 3D world.
#include <godot_cpp/classes/sprite3d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/texture2d.hpp>

// Gets its box by passing the texture's size in pixels to box_around, which applies centring,
// offset and scale; without a texture the box is empty.
ENGINE_CLASS(Sprite3D)

namespace godot {

ENGINE_RESOURCE_ACCESS(Sprite3D, Texture2D, texture)

AABB Sprite3D::_get_aabb() const {
	const Ref<Texture2D> shown = get_texture();
	return shown.is_valid() ? box_around(shown->get_size()) : AABB();
}

void Sprite3D::_bind_methods() { BIND_VALUE(texture, PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"); }

} // namespace godot
