// What the sprites that show one picture after the other have in common. They stand in different worlds, so they can't
// share a base that the engine knows: each puts this between itself and its parent.
#pragma once

#include <godot_cpp/classes/sprite_frames.hpp>

#include <memory>

namespace engine {
class Flipbook;
}

namespace godot {

template <typename Parent>
class FramePlayer : public Parent {
public:
	FramePlayer();
	~FramePlayer() override;

	void set_sprite_frames(const Ref<SpriteFrames> &p_sprite_frames);
	Ref<SpriteFrames> get_sprite_frames() const;
	void set_animation(const StringName &p_name);
	StringName get_animation() const;
	void set_autoplay(const String &p_name);
	String get_autoplay() const;
	void play(const StringName &p_name = StringName(), float p_custom_speed = 1.0, bool p_from_end = false);
	void play_backwards(const StringName &p_name = StringName());
	void pause();
	void stop();
	bool is_playing() const;
	float get_playing_speed() const;
	void set_frame(int32_t p_frame);
	int32_t get_frame() const;
	void set_frame_progress(float p_progress);
	float get_frame_progress() const;
	void set_frame_and_progress(int32_t p_frame, float p_progress);
	void set_speed_scale(float p_speed_scale);
	float get_speed_scale() const;

protected:
	void _notification(int p_what);

private:
	const std::unique_ptr<engine::Flipbook> book;
};

} // namespace godot
