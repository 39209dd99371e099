// A field of smooth random numbers, about from -1 to 1.
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Noise : public Resource {
	GDCLASS(Noise, Resource)

public:
	virtual float get_noise_2d(float p_x, float p_y) const = 0;

protected:
	static void _bind_methods();
};

} // namespace godot
