// Shows a film.
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/core/stored_values.hpp>

namespace godot {

class VideoStream;

class VideoStreamPlayer : public Control {
	GDCLASS(VideoStreamPlayer, Control)

public:
	void set_stream(const Ref<VideoStream> &p_stream);
	Ref<VideoStream> get_stream() const;
	void play();
	void stop();
	/// Also while it is paused.
	bool is_playing() const { return playing; }
	void set_paused(bool p_paused) { paused = p_paused; }
	bool is_paused() const { return paused; }
	double get_stream_length() const { return length; }
	Ref<Texture2D> get_video_texture() const { return Ref<Texture2D>(); }
	void set_stream_position(double p_position);
	double get_stream_position() const { return position; }

	ENGINE_VALUE_AS(bool, loops, set_loop, has_loop, false)
	ENGINE_VALUE_AS(bool, autoplay, set_autoplay, has_autoplay, false)
	ENGINE_VALUE(float, volume_db, 0.0f)
	ENGINE_VALUE(StringName, bus, "Master")

protected:
	static void _bind_methods();
	void _notification(int p_what);

private:
	Ref<RefCounted> stream;
	bool can_play = false;
	double length = 0.0;
	double position = 0.0;
	bool playing = false;
	bool paused = false;
	/// The clock when it began. The frame that runs just then tells of seconds that were over before.
	uint64_t began = 0;

	void go_on(double p_seconds);
};

} // namespace godot
