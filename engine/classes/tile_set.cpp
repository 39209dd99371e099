// The tiles that a layer is laid with.
#include <godot_cpp/classes/tile_set.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(TileSet)

namespace godot {

void TileSet::_bind_methods() { BIND_VALUE(tile_size); }

} // namespace godot
