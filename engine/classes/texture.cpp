// The base of all textures.
#include <godot_cpp/classes/texture.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(Texture)

namespace godot {

void Texture::_bind_methods() {}

} // namespace godot
