// What an Ogg file holds, packet by packet.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class OggPacketSequence : public Resource {
	GDCLASS(OggPacketSequence, Resource)

	ENGINE_VALUE(Array, packet_data)
	/// For each page, the number of samples up to its end.
	ENGINE_VALUE(PackedInt64Array, packet_granule_positions)
	ENGINE_VALUE(float, sampling_rate, 0.0f)

	float get_length() const;

protected:
	static void _bind_methods();
};

} // namespace godot
