// The members that sprites with frames share. Each sprite's source takes this in.
#include "core/animation/flipbook.hpp"
#include "core/engine_class.hpp"

#include <godot_cpp/core/frame_player.hpp>

#include <cmath>

namespace godot {

template <typename Parent>
FramePlayer<Parent>::FramePlayer() : book(new engine::Flipbook(this)) {}
template <typename Parent>
FramePlayer<Parent>::~FramePlayer() {}
template <typename Parent>
void FramePlayer<Parent>::_notification(int p_what) {
	book->notification(p_what);
}

template <typename Parent>
void FramePlayer<Parent>::set_sprite_frames(const Ref<SpriteFrames> &p_sprite_frames) {
	book->set_frames(p_sprite_frames);
}
template <typename Parent>
Ref<SpriteFrames> FramePlayer<Parent>::get_sprite_frames() const {
	return book->get_frames();
}
template <typename Parent>
void FramePlayer<Parent>::set_animation(const StringName &p_name) {
	book->set_animation(p_name);
}
template <typename Parent>
StringName FramePlayer<Parent>::get_animation() const {
	return book->get_animation();
}
template <typename Parent>
void FramePlayer<Parent>::set_autoplay(const String &p_name) {
	book->first_animation = p_name;
}
template <typename Parent>
String FramePlayer<Parent>::get_autoplay() const {
	return book->first_animation;
}
template <typename Parent>
void FramePlayer<Parent>::play(const StringName &p_name, float p_custom_speed, bool p_from_end) {
	book->play(p_name, p_custom_speed, p_from_end);
}
template <typename Parent>
void FramePlayer<Parent>::play_backwards(const StringName &p_name) {
	book->play(p_name, -1.0f, true);
}
template <typename Parent>
void FramePlayer<Parent>::pause() {
	book->pause();
}
template <typename Parent>
void FramePlayer<Parent>::stop() {
	book->stop();
}
template <typename Parent>
bool FramePlayer<Parent>::is_playing() const {
	return book->is_playing();
}
template <typename Parent>
float FramePlayer<Parent>::get_playing_speed() const {
	return book->get_speed();
}
template <typename Parent>
void FramePlayer<Parent>::set_frame(int32_t p_frame) {
	book->show(p_frame, std::signbit(book->get_speed()) ? 1.0f : 0.0f);
}
template <typename Parent>
int32_t FramePlayer<Parent>::get_frame() const {
	return book->get_frame();
}
template <typename Parent>
void FramePlayer<Parent>::set_frame_progress(float p_progress) {
	book->show(book->get_frame(), p_progress);
}
template <typename Parent>
float FramePlayer<Parent>::get_frame_progress() const {
	return book->get_progress();
}
template <typename Parent>
void FramePlayer<Parent>::set_frame_and_progress(int32_t p_frame, float p_progress) {
	book->show(p_frame, p_progress);
}
template <typename Parent>
void FramePlayer<Parent>::set_speed_scale(float p_speed_scale) {
	book->speed_scale = p_speed_scale;
}
template <typename Parent>
float FramePlayer<Parent>::get_speed_scale() const {
	return book->speed_scale;
}

/// To be called in the sprite's `_bind_methods`.
template <typename Sprite>
void bind_frame_player() {
	using self_type = Sprite;
	constexpr auto get_class_static = &Sprite::get_class_static;
	BIND_VALUE(sprite_frames);
	BIND_VALUE(animation);
	BIND_VALUE(autoplay, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_VALUE(frame);
	BIND_VALUE(frame_progress, PROPERTY_HINT_RANGE, "0.0,1.0,0.0001");
	BIND_VALUE(speed_scale);
	ClassDB::bind_method(D_METHOD("play", "name", "custom_speed", "from_end"), &Sprite::play, DEFVAL(StringName()),
			DEFVAL(1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("play_backwards", "name"), &Sprite::play_backwards, DEFVAL(StringName()));
	BIND_METHOD(pause);
	BIND_METHOD(stop);
	BIND_METHOD(is_playing);
	BIND_METHOD(get_playing_speed);
	BIND_METHOD(set_frame_and_progress, "frame", "progress");
	for (const char *signal :
			{"sprite_frames_changed", "animation_changed", "frame_changed", "animation_looped", "animation_finished"}) {
		ADD_SIGNAL(MethodInfo(signal));
	}
}

} // namespace godot
