// A film in an Ogg Theora file.
#pragma once

#include <godot_cpp/classes/video_stream.hpp>

namespace godot {

class VideoStreamTheora : public VideoStream {
	GDCLASS(VideoStreamTheora, VideoStream)

protected:
	static void _bind_methods();
	bool open(double &r_length) const override;
};

} // namespace godot
