// The base of all textures.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Texture : public Resource {
	GDCLASS(Texture, Resource)

protected:
	static void _bind_methods();
};

} // namespace godot
