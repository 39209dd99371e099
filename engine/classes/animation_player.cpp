// Plays one clip at a time. A clip that ended keeps its place and its name, but is no longer the current one.
#include <godot_cpp/classes/animation_player.hpp>

#include "core/animation/clip.hpp"
#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/testing.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

// Takes up a clip by name, moves a place along it each time go_on is called, and tells listeners
// when it starts or ends. `assigned` is the name last taken up and outlives stop, while `clip` is
// dropped there and fetched again by seek or play. `playing` says whether time runs; pause clears
// it but keeps the place, so a later play can resume. The other ways to start, such as autoplay
// and the `current_animation` setter, lead through play.
ENGINE_CLASS(AnimationPlayer)

double engine::blend_left(const AnimationPlayer *p_player) { return p_player->blend_left; }

namespace godot {

static const StringName current_animation_changed("current_animation_changed");

static const Animation &as_clip(const Ref<RefCounted> &p_clip) { return *static_cast<const Animation *>(p_clip.ptr()); }

AnimationPlayer::AnimationPlayer() : place(new engine::ClipPlace) {}
AnimationPlayer::~AnimationPlayer() {}

void AnimationPlayer::_notification(int p_what) {
	// Asking has_animation first keeps an unset or unknown autoplay name from raising the error in
	// assign.
	if (p_what == NOTIFICATION_READY && !engine::state().editor_hint && has_animation(autoplay)) {
		play(autoplay);
	}
}

/// Takes up a clip by name. False when there is none.
bool AnimationPlayer::assign(const StringName &p_name) {
	// The lookup comes before any change, so a wrong name leaves the clip and name taken up before
	// as they were.
	const Ref<Animation> found = find_animation(p_name);
	ERR_FAIL_COND_V_MSG(found.is_null(), false, "Animation not found: " + String(p_name) + ".");
	clip = found;
	assigned = p_name;
	return true;
}

void AnimationPlayer::play(const StringName &p_name, double p_custom_blend, float p_custom_speed, bool p_from_end) {
	static const StringName animation_started("animation_started");
	const StringName before = assigned;
	const bool was_playing = playing;
	// Must be read before assign replaces the clip: after stop there is no clip to blend from, so
	// the blend time becomes 0.
	const bool can_blend = clip.is_valid() && place->speed != 0.0;
	if (!assign(p_name.is_empty() ? assigned : p_name)) {
		return;
	}
	// A negative blend asks for the default: with a default of 0.5, -1 gives 0.5, while an
	// explicit 0 gives no blend.
	blend_left = !can_blend ? 0.0 : p_custom_blend < 0.0 ? default_blend_time : p_custom_blend;
	place->speed = p_custom_speed;

	// A clip that was under way goes on from where it is, unless it is at its end already.
	const double length = as_clip(clip).get_length();
	// Take a clip of 2 seconds played forwards again under the same name. At 2 it goes back to 0.
	// Paused at 1.2, it resumes from 1.2 and is announced. Already playing at 1.2, it returns
	// early with only its speed and blend changed, and no signal is sent. A different clip starts
	// at 0, or at its length when played from the end.
	if (assigned != before) {
		place->seconds = p_from_end ? length : 0.0;
	} else if (p_from_end && Math::is_zero_approx(place->seconds)) {
		place->seconds = length;
	} else if (!p_from_end && Math::is_equal_approx(place->seconds, length)) {
		place->seconds = 0.0;
	} else if (was_playing) {
		return;
	}
	playing = under_way = true;
	set_running(true);

	// A handler may free this player, so the watch is asked before members are touched again for
	// the second signal.
	const engine::Watched self(this);
	if (assigned != before) {
		emit_signal(current_animation_changed, String(assigned));
	}
	if (self.still_here()) {
		emit_signal(animation_started, assigned);
	}
}
void AnimationPlayer::play_backwards(const StringName &p_name, double p_custom_blend) {
	// Speed -1 needs the start at the end: a clip at 0 would otherwise have nowhere to go.
	play(p_name, p_custom_blend, -1.0f, true);
}

void AnimationPlayer::pause() {
	playing = false;
	set_running(false);
}
void AnimationPlayer::stop(bool) {
	pause();
	under_way = false;
	clip.unref();
	*place = engine::ClipPlace();
	blend_left = 0.0;
	emit_signal(current_animation_changed, "");
}

void AnimationPlayer::seek(double p_seconds, bool p_update, bool) {
	// After stop the clip is gone but its name is kept, so it is taken up again here. With no name
	// there is nothing to seek in.
	if (clip.is_null() && (assigned.is_empty() || !assign(assigned))) {
		return;
	}
	place->seconds = std::clamp(p_seconds, 0.0, as_clip(clip).get_length());
	set_running(playing);
	// A step of no time lets a running player act on the new place at once, including its end.
	if (p_update && playing) {
		go_on(0.0);
	}
}

void AnimationPlayer::go_on(double p_seconds) {
	blend_left = std::max(blend_left - p_seconds, 0.0);
	// Kept to tell a clip that ran to its end from one that seek had already put there: in the
	// second case the place doesn't move and finish stays silent.
	const double before = place->seconds;
	if (place->go_on(p_seconds, speed_scale, as_clip(clip))) {
		// Who jumped to the end knows it already.
		finish(place->seconds != before);
	}
}
void AnimationPlayer::finish(bool p_tell) {
	static const StringName animation_finished("animation_finished");
	// The state is settled before any signal goes out, so a clip that a handler starts isn't
	// paused afterwards. `clip` stays set, which keeps position and length readable after the end.
	under_way = false;
	pause();
	if (!p_tell) {
		return;
	}
	const engine::Watched self(this);
	emit_signal(animation_finished, assigned);
	if (self.still_here()) {
		emit_signal(current_animation_changed, "");
	}
}

void AnimationPlayer::set_current_animation(const StringName &p_animation) {
	if (p_animation.is_empty() || String(p_animation) == "[stop]") {
		stop();
	} else if (!playing || p_animation != String(assigned)) {
		play(p_animation, -1.0, playing ? (float)place->speed : 1.0f);
	}
}
void AnimationPlayer::set_assigned_animation(const StringName &p_animation) {
	if (playing) {
		play(p_animation, -1.0, (float)place->speed);
	} else if (assign(p_animation)) {
		place->seconds = 0.0;
		emit_signal(current_animation_changed, p_animation);
	}
}

double AnimationPlayer::get_current_animation_position() const {
	ERR_FAIL_COND_V_MSG(clip.is_null(), 0.0, "AnimationPlayer has no current animation.");
	return place->seconds;
}
double AnimationPlayer::get_current_animation_length() const {
	ERR_FAIL_COND_V_MSG(clip.is_null(), 0.0, "AnimationPlayer has no current animation.");
	return as_clip(clip).get_length();
}
// With a speed scale of 2 and a clip played at -1 this gives -2. A paused player gives 0, though
// its place keeps its speed.
float AnimationPlayer::get_playing_speed() const { return playing ? speed_scale * (float)place->speed : 0.0f; }

void AnimationPlayer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("play", "name", "custom_blend", "custom_speed", "from_end"), &AnimationPlayer::play,
			DEFVAL(""), DEFVAL(-1), DEFVAL(1.0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("play_backwards", "name", "custom_blend"), &AnimationPlayer::play_backwards,
			DEFVAL(""), DEFVAL(-1));
	BIND_METHOD(pause);
	ClassDB::bind_method(D_METHOD("stop", "keep_state"), &AnimationPlayer::stop, DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("seek", "seconds", "update", "update_only"), &AnimationPlayer::seek, DEFVAL(false), DEFVAL(false));
	BIND_METHOD(is_playing);
	BIND_METHOD(is_animation_active);
	BIND_METHOD(get_current_animation_position);
	BIND_METHOD(get_current_animation_length);
	BIND_METHOD(get_playing_speed);
	BIND_VALUE(current_animation, PROPERTY_HINT_ENUM, "", PROPERTY_USAGE_EDITOR);
	BIND_VALUE(assigned_animation, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE);
	// The empty setter name makes these two read-only, and without usage flags they are neither
	// saved nor shown in the editor.
	for (const char *told : {"current_animation_length", "current_animation_position"}) {
		const PropertyInfo property(Variant::FLOAT, told, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE);
		ADD_PROPERTY(property, "", "get_" + String(told));
	}
	BIND_VALUE(autoplay, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_PROPERTY(playback_default_blend_time, set_default_blend_time, get_default_blend_time, PROPERTY_HINT_RANGE,
			"0,4096,0.01,suffix:s");
	BIND_VALUE(speed_scale, PROPERTY_HINT_RANGE, "-4,4,0.001,or_less,or_greater");
	ADD_SIGNAL(MethodInfo("current_animation_changed", PropertyInfo(Variant::STRING_NAME, "name")));
	ADD_SIGNAL(MethodInfo("animation_changed", PropertyInfo(Variant::STRING_NAME, "old_name"),
			PropertyInfo(Variant::STRING_NAME, "new_name")));
}

} // namespace godot
