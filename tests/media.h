// Sounds and films of any length, made on the spot.
#pragma once

#include <godot_cpp/classes/audio_stream_wav.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/video_stream_theora.hpp>

#include <vector>

using namespace godot;

namespace stage {

inline Ref<AudioStreamWAV> sound_of(double p_seconds) {
	// The engine reads 128 samples ahead.
	constexpr int RATE = 16000;
	PackedByteArray samples;
	samples.resize((int64_t)(p_seconds * RATE));
	Ref<AudioStreamWAV> sound;
	sound.instantiate();
	sound->set_mix_rate(RATE);
	sound->set_data(samples);
	// Where it loops if it does, as in a file that was imported.
	sound->set_loop_end((int32_t)samples.size());
	return sound;
}

/// Numbers of any number of bits, the highest bit first.
class Bits {
	std::vector<uint8_t> bytes;
	int used = 0;

public:
	Bits &add(uint32_t p_value, int p_bits) {
		while (p_bits-- > 0) {
			if (used++ % 8 == 0) {
				bytes.push_back(0);
			}
			bytes.back() |= (p_value >> p_bits & 1) << (7 - (used - 1) % 8);
		}
		return *this;
	}
	Bits &add(const char *p_letters) {
		for (; *p_letters; p_letters++) {
			add((uint8_t)*p_letters, 8);
		}
		return *this;
	}
	const std::vector<uint8_t> &all() const { return bytes; }
};

/// A grey film of 16 x 16 pixels.
inline Ref<VideoStreamTheora> film_of(double p_seconds, const String &p_path = "user://film.ogv") {
	constexpr int PICTURES_A_SECOND = 50;
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::WRITE);
	uint32_t page_number = 0;
	const int pictures = (int)(p_seconds * PICTURES_A_SECOND + 0.5);
	// Each packet has a page of its own.
	const auto write = [&](const Bits &p_packet, int64_t p_pictures_until_now) {
		const std::vector<uint8_t> &packet = p_packet.all();
		PackedByteArray page = String("OggS").to_ascii_buffer();
		page.resize(27);
		page.fill(0);
		for (int i = 0; i < 4; i++) {
			page[i] = "OggS"[i];
		}
		page[5] = page_number == 0 ? 2 : p_pictures_until_now == pictures ? 4 : 0;
		page.encode_s64(6, p_pictures_until_now);
		page.encode_u32(14, 1);
		page.encode_u32(18, page_number++);
		page[26] = packet.size() / 255 + 1;
		for (size_t left = packet.size();; left -= 255) {
			page.push_back(left < 255 ? left : 255);
			if (left < 255) {
				break;
			}
		}
		for (const uint8_t byte : packet) {
			page.push_back(byte);
		}
		uint32_t sum = 0;
		for (int64_t i = 0; i < page.size(); i++) {
			sum ^= (uint32_t)page[i] << 24;
			for (int bit = 0; bit < 8; bit++) {
				sum = sum << 1 ^ (sum >> 31 ? 0x04c11db7 : 0);
			}
		}
		page.encode_u32(22, sum);
		file->store_buffer(page);
	};
	// Version 3.2.1, one block of 16 x 16, its pictures a second, square pixels, and each picture whole.
	write(Bits().add(0x80, 8)
					.add("theora")
					.add(0x030201, 24)
					.add(1, 16)
					.add(1, 16)
					.add(16, 24)
					.add(16, 24)
					.add(0, 16)
					.add(PICTURES_A_SECOND, 32)
					.add(1, 32)
					.add(1, 24)
					.add(1, 24)
					.add(0, 8)
					.add(0, 24)
					.add(0, 16),
			0);
	write(Bits().add(0x81, 8).add("theora").add(0, 32).add(0, 32), 0);
	Bits tables;
	// No smoothing; two scales of 64 ones; one matrix for all.
	tables.add(0x82, 8).add("theora").add(0, 3);
	for (int scale = 0; scale < 2; scale++) {
		tables.add(0, 4);
		for (int i = 0; i < 64; i++) {
			tables.add(1, 1);
		}
	}
	tables.add(0, 9);
	for (int i = 0; i < 64; i++) {
		tables.add(16, 8);
	}
	tables.add(62, 6).add(0, 2 + 3 * 2);
	// Each code has two words, which both say that blocks end.
	constexpr int BLOCKS_END = 6;
	for (int code = 0; code < 80; code++) {
		tables.add(0, 1).add(1, 1).add(BLOCKS_END, 5).add(1, 1).add(BLOCKS_END, 5);
	}
	write(tables, 0);
	for (int picture = 1; picture <= pictures; picture++) {
		// A whole picture, all of whose blocks end before they begin.
		write(Bits().add(0, 2).add(0, 6).add(0, 1).add(0, 3).add(0, 8).add(0, 1 + 12).add(0, 8), picture);
	}
	file->close();
	Ref<VideoStreamTheora> film;
	film.instantiate();
	film->set_file(p_path);
	return film;
}

} // namespace stage
