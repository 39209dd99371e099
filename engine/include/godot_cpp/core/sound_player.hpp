// What the players of sounds have in common. They stand in different worlds, so they can't share a base that the engine
// knows: each puts this between itself and its parent.
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <memory>

namespace engine {
class Playing;
}

namespace godot {

template <typename Parent>
class SoundPlayer : public Parent {
public:
	SoundPlayer();
	~SoundPlayer() override;

	void set_stream(const Ref<AudioStream> &p_stream);
	Ref<AudioStream> get_stream() const;
	void set_pitch_scale(float p_pitch_scale);
	float get_pitch_scale() const;
	void play(float p_from_position = 0.0);
	void seek(float p_to_position);
	void stop();
	void set_playing(bool p_enable);
	bool is_playing() const;
	float get_playback_position();
	void set_autoplay(bool p_enable);
	bool is_autoplay_enabled() const;
	void set_stream_paused(bool p_pause);
	bool get_stream_paused() const;

	ENGINE_VALUE(float, volume_db, 0.0f)
	ENGINE_VALUE(StringName, bus, "Master")

protected:
	void _notification(int p_what);

private:
	const std::unique_ptr<engine::Playing> sound;
};

} // namespace godot
