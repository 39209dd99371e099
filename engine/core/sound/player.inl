// The members that the players of sounds share. Each player's source takes this in.
#include "core/engine_class.hpp"
#include "core/sound/playing.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/sound_player.hpp>

namespace godot {

template <typename Parent>
SoundPlayer<Parent>::SoundPlayer() : sound(new engine::Playing(this)) {}
template <typename Parent>
SoundPlayer<Parent>::~SoundPlayer() {}
template <typename Parent>
void SoundPlayer<Parent>::_notification(int p_what) {
	sound->notification(p_what);
}

template <typename Parent>
void SoundPlayer<Parent>::set_stream(const Ref<AudioStream> &p_stream) {
	sound->set_stream(p_stream);
}
template <typename Parent>
Ref<AudioStream> SoundPlayer<Parent>::get_stream() const {
	return sound->get_stream();
}
template <typename Parent>
void SoundPlayer<Parent>::set_pitch_scale(float p_pitch_scale) {
	ERR_FAIL_COND(!(p_pitch_scale > 0.0f));
	sound->pitch = p_pitch_scale;
}
template <typename Parent>
float SoundPlayer<Parent>::get_pitch_scale() const {
	return sound->pitch;
}
template <typename Parent>
void SoundPlayer<Parent>::play(float p_from_position) {
	sound->play(p_from_position);
}
template <typename Parent>
void SoundPlayer<Parent>::seek(float p_to_position) {
	if (is_playing()) {
		play(p_to_position);
	}
}
template <typename Parent>
void SoundPlayer<Parent>::stop() {
	sound->stop();
}
template <typename Parent>
void SoundPlayer<Parent>::set_playing(bool p_enable) {
	p_enable ? play() : stop();
}
template <typename Parent>
bool SoundPlayer<Parent>::is_playing() const {
	return sound->is_on();
}
template <typename Parent>
float SoundPlayer<Parent>::get_playback_position() {
	return sound->get_position();
}
template <typename Parent>
void SoundPlayer<Parent>::set_autoplay(bool p_enable) {
	sound->begins_by_itself = p_enable;
}
template <typename Parent>
bool SoundPlayer<Parent>::is_autoplay_enabled() const {
	return sound->begins_by_itself;
}
template <typename Parent>
void SoundPlayer<Parent>::set_stream_paused(bool p_pause) {
	sound->hold(p_pause);
}
template <typename Parent>
bool SoundPlayer<Parent>::get_stream_paused() const {
	return sound->is_held();
}

/// To be called in the player's `_bind_methods`.
template <typename Player>
void bind_sound_player() {
	using self_type = Player;
	constexpr auto get_class_static = &Player::get_class_static;
	BIND_VALUE(stream);
	BIND_VALUE(volume_db, PROPERTY_HINT_RANGE, "-80,24,suffix:dB");
	BIND_VALUE(pitch_scale, PROPERTY_HINT_RANGE, "0.01,4,0.01,or_greater");
	BIND_PROPERTY(playing, set_playing, is_playing, PROPERTY_HINT_ONESHOT, "", PROPERTY_USAGE_EDITOR);
	BIND_PROPERTY(autoplay, set_autoplay, is_autoplay_enabled);
	BIND_VALUE(stream_paused);
	BIND_VALUE(bus);
	ClassDB::bind_method(D_METHOD("play", "from_position"), &Player::play, DEFVAL(0.0));
	BIND_METHOD(seek, "to_position");
	BIND_METHOD(stop);
	BIND_METHOD(get_playback_position);
	ADD_SIGNAL(MethodInfo("finished"));
}

} // namespace godot
