// A film: the base of all videos.
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class VideoStream : public Resource {
	GDCLASS(VideoStream, Resource)

	ENGINE_VALUE(String, file, "")

protected:
	static void _bind_methods();
	friend class VideoStreamPlayer;
	/// False when it can't be played. The length is 0 when the file doesn't tell it.
	virtual bool open(double &r_length) const { return false; }
};

} // namespace godot
