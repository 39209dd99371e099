// Where the tiles of a set come from.
#include <godot_cpp/classes/tile_set_source.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(TileSetSource)

namespace godot {

void TileSetSource::_bind_methods() {
	BIND_METHOD(has_tile, "atlas_coords");
	BIND_METHOD(has_alternative_tile, "atlas_coords", "alternative_tile");
}

} // namespace godot
