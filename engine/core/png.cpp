// A PNG file is a signature and some chunks, each with its length, name and checksum. The pixels are a stream of their
// own, which is left unpacked here: pictures are written quickly, and every program opens them.
#include "core/png.hpp"

#include <algorithm>
#include <array>
#include <vector>

namespace engine {

using godot::PackedByteArray;

namespace {

using Bytes = std::vector<uint8_t>;

void add_number(Bytes &r_bytes, uint32_t p_number) {
	for (const int shift : {24, 16, 8, 0}) {
		r_bytes.push_back(uint8_t(p_number >> shift));
	}
}

/// The checksum of chunks: what is left when their bits are divided by a polynomial.
uint32_t remainder_of(const uint8_t *p_from, const uint8_t *p_to) {
	static const std::array<uint32_t, 256> table = [] {
		std::array<uint32_t, 256> remainders;
		for (uint32_t byte = 0; byte < 256; byte++) {
			uint32_t rest = byte;
			for (int bit = 0; bit < 8; bit++) {
				rest = rest & 1 ? 0xedb88320u ^ rest >> 1 : rest >> 1;
			}
			remainders[byte] = rest;
		}
		return remainders;
	}();
	uint32_t rest = ~0u;
	for (const uint8_t *byte = p_from; byte != p_to; byte++) {
		rest = table[(rest ^ *byte) & 255] ^ rest >> 8;
	}
	return ~rest;
}

void add_chunk(Bytes &r_file, const char *p_name, const Bytes &p_content) {
	add_number(r_file, (uint32_t)p_content.size());
	const size_t checked_from = r_file.size();
	r_file.insert(r_file.end(), p_name, p_name + 4);
	r_file.insert(r_file.end(), p_content.begin(), p_content.end());
	add_number(r_file, remainder_of(r_file.data() + checked_from, r_file.data() + r_file.size()));
}

/// Rows that each begin with how they were filtered: not at all.
Bytes rows_of(const PackedByteArray &p_pixels, int p_height, size_t p_row_bytes) {
	Bytes rows;
	rows.reserve(p_height * (p_row_bytes + 1));
	for (int y = 0; y < p_height; y++) {
		const uint8_t *row = p_pixels.ptr() + y * p_row_bytes;
		rows.push_back(0);
		rows.insert(rows.end(), row, row + p_row_bytes);
	}
	return rows;
}

/// A stream of blocks that are stored as they are, with the checksum of what they hold.
Bytes stream_of(const Bytes &p_content) {
	constexpr size_t MOST_IN_A_BLOCK = 65535;
	Bytes stream = {0x78, 0x01};
	stream.reserve(p_content.size() + p_content.size() / MOST_IN_A_BLOCK * 5 + 16);
	for (size_t from = 0; from < p_content.size(); from += MOST_IN_A_BLOCK) {
		const size_t size = std::min(MOST_IN_A_BLOCK, p_content.size() - from);
		const bool last = from + size == p_content.size();
		stream.insert(
				stream.end(), {uint8_t(last), uint8_t(size), uint8_t(size >> 8), uint8_t(~size), uint8_t(~size >> 8)});
		stream.insert(stream.end(), p_content.begin() + from, p_content.begin() + from + size);
	}
	uint32_t sum = 1, sum_of_sums = 0;
	for (const uint8_t byte : p_content) {
		sum = (sum + byte) % 65521;
		sum_of_sums = (sum_of_sums + sum) % 65521;
	}
	add_number(stream, sum_of_sums << 16 | sum);
	return stream;
}

} // namespace

PackedByteArray png_of(const PackedByteArray &p_pixels, int p_width, int p_height, int p_channels) {
	constexpr uint8_t WITHOUT_ALPHA = 2, WITH_ALPHA = 6;
	Bytes head;
	add_number(head, p_width);
	add_number(head, p_height);
	head.insert(head.end(), {8, p_channels == 4 ? WITH_ALPHA : WITHOUT_ALPHA, 0, 0, 0});

	Bytes file = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};
	add_chunk(file, "IHDR", head);
	add_chunk(file, "IDAT", stream_of(rows_of(p_pixels, p_height, (size_t)p_width * p_channels)));
	add_chunk(file, "IEND", {});
	PackedByteArray bytes;
	bytes.resize((int64_t)file.size());
	std::copy(file.begin(), file.end(), bytes.ptrw());
	return bytes;
}

} // namespace engine
