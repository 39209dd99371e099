// Pictures that follow one another, as animations by name.
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

class Texture2D;

class SpriteFrames : public Resource {
	GDCLASS(SpriteFrames, Resource)

public:
	SpriteFrames();

	void add_animation(const StringName &p_anim);
	bool has_animation(const StringName &p_anim) const { return find(p_anim) != nullptr; }
	void remove_animation(const StringName &p_anim);
	PackedStringArray get_animation_names() const;
	/// Frames a second.
	void set_animation_speed(const StringName &p_anim, double p_fps);
	double get_animation_speed(const StringName &p_anim) const;
	void set_animation_loop(const StringName &p_anim, bool p_loop);
	bool get_animation_loop(const StringName &p_anim) const;

	/// A duration of 2 shows a frame for twice as long as the others.
	void add_frame(const StringName &p_anim, const Ref<Texture2D> &p_texture, float p_duration = 1.0,
			int32_t p_at_position = -1);
	int32_t get_frame_count(const StringName &p_anim) const;
	Ref<Texture2D> get_frame_texture(const StringName &p_anim, int32_t p_idx) const;
	float get_frame_duration(const StringName &p_anim, int32_t p_idx) const;

protected:
	static void _bind_methods();

private:
	struct Picture {
		Ref<Resource> texture;
		float duration = 1.0f;
	};
	struct Row {
		StringName name;
		double speed = 5.0;
		bool loop = true;
		std::vector<Picture> pictures;
	};
	std::vector<Row> rows;

	const Row *find(const StringName &p_anim) const;
	/// Null with an error when there is no such animation.
	const Row *wanted(const StringName &p_anim) const;
	Row *wanted(const StringName &p_anim);
	void _set_animations(const Array &p_animations);
	Array _get_animations() const;
};

} // namespace godot
