// What an Ogg file tells of itself: sounds and videos come in such files. Nothing is decoded.
#pragma once

#include <godot_cpp/variant/packed_arrays.hpp>

#include <vector>

namespace engine {

/// One of the streams in a file: the pictures, or the sound.
struct OggStream {
	int64_t serial = 0;
	/// The first packet, which says what it is.
	godot::PackedByteArray head;
	/// How far it has got at the end of each page, in units of its own.
	godot::PackedInt64Array ends;
};

/// Nothing when it is no such file.
std::vector<OggStream> read_ogg(const godot::PackedByteArray &p_file);

} // namespace engine
