// Which picture of a sprite's animation shows. Sprites in both worlds keep one of these.
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/sprite_frames.hpp>

namespace engine {

using namespace godot;

class Flipbook {
public:
	float speed_scale = 1.0f;
	/// Begins as soon as the sprite is ready.
	String first_animation;

	explicit Flipbook(Node *p_sprite) : sprite(p_sprite) {}
	void notification(int p_what);

	void set_frames(const Ref<SpriteFrames> &p_frames);
	const Ref<SpriteFrames> &get_frames() const { return frames; }
	void play(const StringName &p_name, float p_speed, bool p_from_end);
	/// The picture stays.
	void pause();
	void stop();
	bool is_playing() const { return playing; }
	float get_speed() const { return playing ? speed_scale * speed : 0.0f; }

	void set_animation(const StringName &p_name);
	const StringName &get_animation() const { return animation; }
	void show(int p_frame, float p_progress);
	int get_frame() const { return frame; }
	float get_progress() const { return progress; }

private:
	Node *const sprite;
	Ref<SpriteFrames> frames;
	StringName animation = "default";
	int frame = 0;
	/// How much of the picture's time is over, 0 to 1.
	float progress = 0.0f;
	/// As `play` was given it.
	float speed = 1.0f;
	bool playing = false;
	/// The clock when it began or was opened somewhere. The frame that runs just then tells of seconds that were over.
	uint64_t began = 0;

	int last_frame() const;
	/// To a picture, without a word.
	void open(int p_frame, float p_progress);
	void open_start(bool p_backwards);
	void go_on(double p_seconds);
	bool turn(bool p_backwards);
	bool tell(const StringName &p_signal);
	bool tell_frame(int p_before);
};

} // namespace engine
