// Plays one clip at a time.
#pragma once

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <memory>

namespace godot {
class AnimationPlayer;
}
namespace engine {
struct ClipPlace;
double blend_left(const godot::AnimationPlayer *p_player);
} // namespace engine

namespace godot {

class AnimationPlayer : public AnimationMixer {
	GDCLASS(AnimationPlayer, AnimationMixer)

public:
	AnimationPlayer();
	~AnimationPlayer() override;

	void play(const StringName &p_name = StringName(), double p_custom_blend = -1, float p_custom_speed = 1.0,
			bool p_from_end = false);
	void play_backwards(const StringName &p_name = StringName(), double p_custom_blend = -1);
	void pause();
	void stop(bool p_keep_state = false);
	void seek(double p_seconds, bool p_update = false, bool p_update_only = false);
	bool is_playing() const { return playing; }
	/// Also while it is paused, but not once the clip has ended or was stopped.
	bool is_animation_active() const { return under_way; }

	void set_current_animation(const StringName &p_animation);
	StringName get_current_animation() const { return playing ? assigned : StringName(); }
	void set_assigned_animation(const StringName &p_animation);
	StringName get_assigned_animation() const { return assigned; }
	double get_current_animation_position() const;
	double get_current_animation_length() const;
	float get_playing_speed() const;

	ENGINE_VALUE(float, speed_scale, 1.0f)
	ENGINE_VALUE(double, default_blend_time, 0.0)
	ENGINE_VALUE(StringName, autoplay)

protected:
	static void _bind_methods();
	void _notification(int p_what);
	void go_on(double p_seconds) override;

private:
	friend double engine::blend_left(const AnimationPlayer *p_player);
	/// The last clip that was played or sought in. Its name stays when it is stopped.
	StringName assigned;
	Ref<RefCounted> clip;
	const std::unique_ptr<engine::ClipPlace> place;
	bool playing = false;
	bool under_way = false;
	/// Seconds in which the clip before still shows.
	double blend_left = 0.0;

	bool assign(const StringName &p_name);
	void finish(bool p_tell);
};

} // namespace godot
