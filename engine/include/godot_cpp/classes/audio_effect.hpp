// Changes how everything on a mixer bus sounds: the base of all effects.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class AudioEffect : public Resource {
	GDCLASS(AudioEffect, Resource)

protected:
	static void _bind_methods();
};

} // namespace godot
