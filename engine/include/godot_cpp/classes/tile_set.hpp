// The tiles that a layer is laid with. They are square or oblong.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class TileSet : public Resource {
	GDCLASS(TileSet, Resource)

	ENGINE_VALUE(Vector2i, tile_size, 16, 16)

protected:
	static void _bind_methods();
};

} // namespace godot
