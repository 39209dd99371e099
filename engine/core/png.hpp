// Pictures as PNG files.
#pragma once

#include <godot_cpp/variant/packed_byte_array.hpp>

namespace engine {

/// The whole file. Pixels go from the top left in rows, each with as many bytes as there are channels: 3 or 4.
godot::PackedByteArray png_of(const godot::PackedByteArray &p_pixels, int p_width, int p_height, int p_channels);

} // namespace engine
