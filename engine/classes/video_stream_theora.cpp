// A film in an Ogg Theora file. Its pictures are never seen, but the file tells how long they last.
#include <godot_cpp/classes/video_stream_theora.hpp>

#include "core/engine_class.hpp"
#include "core/resource_files.hpp"
#include "core/sound/ogg.hpp"

#include <godot_cpp/core/error_macros.hpp>

ENGINE_CLASS(VideoStreamTheora)

namespace godot {

bool VideoStreamTheora::open(double &r_length) const {
	constexpr int64_t RATE_AT = 22, SHIFT_AT = 40, HEAD = 42;
	ERR_FAIL_COND_V_MSG(!FileAccess::file_exists(get_file()), false, "Cannot open file '" + get_file() + "'.");
	for (const engine::OggStream &stream : engine::read_ogg(FileAccess::get_file_as_bytes(get_file()))) {
		const PackedByteArray &head = stream.head;
		if (head.size() < HEAD || head.slice(1, 7).get_string_from_ascii() != "theora") {
			continue;
		}
		const auto number = [&head](int64_t p_at, int64_t p_bytes) {
			int64_t value = 0;
			for (int64_t i = p_at; i < p_at + p_bytes; i++) {
				value = value * 256 + head[i];
			}
			return value;
		};
		// A place is the number of the last whole picture, and in the lower bits how many came since.
		const int64_t pictures = number(RATE_AT, 4), seconds = number(RATE_AT + 4, 4);
		const int64_t shift = number(SHIFT_AT, 2) >> 5 & 31;
		const int64_t end = stream.ends.is_empty() ? 0 : stream.ends[stream.ends.size() - 1];
		const int64_t shown = (end >> shift) + (end & (((int64_t)1 << shift) - 1));
		r_length = pictures > 0 ? (double)shown * (double)seconds / (double)pictures : 0.0;
		return true;
	}
	return false;
}

void VideoStreamTheora::_bind_methods() {
	engine::add_file_format({"ogv", "VideoStreamTheora", [](const String &p_path, ResourceLoader::CacheMode) {
								 Ref<VideoStreamTheora> video;
								 video.instantiate();
								 video->set_file(p_path);
								 return Ref<Resource>(video);
							 }});
}

} // namespace godot
