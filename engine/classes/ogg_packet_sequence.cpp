// What an Ogg file holds, packet by packet.
#include <godot_cpp/classes/ogg_packet_sequence.hpp>

#include "core/engine_class.hpp"

// Holds packets with their granule positions and works out the playing time from the last
// position.
ENGINE_CLASS(OggPacketSequence)

namespace godot {

float OggPacketSequence::get_length() const {
	// Written as a negation so that a NaN rate is refused too. Otherwise 88200 at a rate of 44100
	// gives 2 seconds.
	if (packet_granule_positions.is_empty() || !(sampling_rate > 0.0f)) {
		return 0.0f;
	}
	return (float)packet_granule_positions[packet_granule_positions.size() - 1] / sampling_rate;
}

void OggPacketSequence::_bind_methods() {
	BIND_PROPERTY(packet_data, set_packet_data, get_packet_data);
	BIND_PROPERTY(granule_positions, set_packet_granule_positions, get_packet_granule_positions);
	BIND_VALUE(sampling_rate);
	BIND_METHOD(get_length);
}

} // namespace godot
