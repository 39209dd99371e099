// A field of smooth random numbers.
#include <godot_cpp/classes/noise.hpp>

#include "core/engine_class.hpp"

ENGINE_ABSTRACT_CLASS(Noise)

namespace godot {

void Noise::_bind_methods() { BIND_METHOD(get_noise_2d, "x", "y"); }

} // namespace godot
