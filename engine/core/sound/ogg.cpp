// A file is a row of pages: a head of 27 bytes, the sizes of its parts, the parts.
#include "core/sound/ogg.hpp"

#include <algorithm>

namespace engine {

using namespace godot;

std::vector<OggStream> read_ogg(const PackedByteArray &p_file) {
	constexpr int64_t PAGE_HEAD = 27;
	std::vector<OggStream> streams;
	for (int64_t at = 0; at + PAGE_HEAD <= p_file.size();) {
		if (p_file.slice(at, at + 4).get_string_from_ascii() != "OggS") {
			return {};
		}
		const int64_t content = at + PAGE_HEAD + p_file[at + PAGE_HEAD - 1];
		int64_t next = content;
		for (int64_t i = at + PAGE_HEAD; i < std::min(content, p_file.size()); i++) {
			next += p_file[i];
		}
		const int64_t serial = p_file.decode_u32(at + 14);
		auto stream = std::find_if(streams.begin(), streams.end(),
				[serial](const OggStream &p_stream) { return p_stream.serial == serial; });
		if (stream == streams.end()) {
			stream = streams.insert(stream, {serial, p_file.slice(content, next), {}});
		}
		// A page on which no packet ends says -1.
		if (const int64_t end = p_file.decode_s64(at + 6); end >= 0) {
			stream->ends.push_back(end);
		}
		at = next;
	}
	return streams;
}

} // namespace engine
