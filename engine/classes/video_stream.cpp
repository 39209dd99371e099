// A film: the base of all videos.
#include <godot_cpp/classes/video_stream.hpp>

#include "core/engine_class.hpp"

ENGINE_CLASS(VideoStream)

namespace godot {

void VideoStream::_bind_methods() { BIND_VALUE(file, PROPERTY_HINT_FILE); }

} // namespace godot
