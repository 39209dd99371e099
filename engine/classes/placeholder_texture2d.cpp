// Stands in for a picture of some size whose pixels nobody needs.
#include <godot_cpp/classes/placeholder_texture2d.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(PlaceholderTexture2D)

namespace godot {

void PlaceholderTexture2D::_bind_methods() { BIND_PROPERTY(size, set_size, get_size); }

} // namespace godot
