// What tweens do in their steps: wait, call, change a property, feed a method, run another tween.
#include "core/easing.hpp"
#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/subtween_tweener.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

// Does the work inside a tween's step. step() gets the available time in r_delta, leaves there
// what it did not use, and returns true as long as it needs more. The tween calls start() before
// each pass, which resets the clock and the finished flag, then step() until it returns false. A
// finished tweener returns false and leaves r_delta alone, so it does not hold back the others in
// its step.
ENGINE_ABSTRACT_CLASS(Tweener)
ENGINE_CLASS(IntervalTweener)
ENGINE_CLASS(CallbackTweener)
ENGINE_CLASS(PropertyTweener)
ENGINE_CLASS(MethodTweener)
ENGINE_CLASS(SubtweenTweener)

namespace godot {

void Tweener::start() {
	elapsed_time = 0.0;
	finished = false;
}

void Tweener::finish() {
	static const StringName signal("finished");
	finished = true;
	emit_signal(signal);
}

// Adds the frame's time to elapsed_time, so it must run just once per step(). While the wait lasts
// it uses up r_delta; afterwards the caller works out the rest. With a wait of 0.5, 0.4 elapsed
// and 0.25 coming in, elapsed_time becomes 0.65 and 0.15 lies past the wait.
bool Tweener::waits_for(double p_seconds, double &r_delta) {
	elapsed_time += r_delta;
	if (elapsed_time >= p_seconds) {
		return false;
	}
	r_delta = 0.0;
	return true;
}

void Tweener::_bind_methods() { ADD_SIGNAL(MethodInfo("finished")); }

bool IntervalTweener::step(double &r_delta) {
	if (finished) {
		return false;
	}
	if (waits_for(duration, r_delta)) {
		return true;
	}
	r_delta = elapsed_time - duration;
	finish();
	return false;
}

// Calls.

Ref<CallbackTweener> CallbackTweener::set_delay(double p_delay) {
	delay = p_delay;
	return this;
}

bool CallbackTweener::step(double &r_delta) {
	if (finished) {
		return false;
	}
	// A callback that is no longer valid ends the tweener at once, without waiting for the delay
	// or using time.
	if (!callback.is_valid()) {
		finish();
		return false;
	}
	if (waits_for(delay, r_delta)) {
		return true;
	}
	r_delta = elapsed_time - delay;
	callback.call();
	finish();
	return false;
}

void CallbackTweener::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_delay", "delay"), &CallbackTweener::set_delay);
}

// Properties.

Ref<PropertyTweener> PropertyTweener::from(const Variant &p_value) {
	// An int is accepted for a float property and converted, so 2 becomes 2.0. On a mismatch the
	// old start value stays and null is returned.
	ERR_FAIL_COND_V_MSG(p_value.get_type() != final_value.get_type() &&
					!(final_value.get_type() == Variant::FLOAT && p_value.get_type() == Variant::INT),
			nullptr,
			vformat("Type mismatch between initial and final value: %s and %s.",
					Variant::get_type_name(p_value.get_type()), Variant::get_type_name(final_value.get_type())));
	initial_value = final_value.get_type() == Variant::FLOAT ? Variant((double)p_value) : p_value;
	from_start_value = false;
	return this;
}

Ref<PropertyTweener> PropertyTweener::from_current() {
	// Keeps the value that tween_property() read when it created the tweener, instead of reading
	// it again on start.
	from_start_value = false;
	return this;
}

Ref<PropertyTweener> PropertyTweener::as_relative() {
	// The goal becomes a distance, added in start() once the initial value is known. From 10 with
	// a goal of 5, a looping tween goes to 15 and then to 20, but after from(10) it ends at 15
	// each time.
	relative = true;
	return this;
}

Ref<PropertyTweener> PropertyTweener::set_trans(Tween::TransitionType p_trans) {
	transition = p_trans;
	return this;
}

Ref<PropertyTweener> PropertyTweener::set_ease(Tween::EaseType p_ease) {
	ease = p_ease;
	return this;
}

Ref<PropertyTweener> PropertyTweener::set_custom_interpolator(const Callable &p_interpolator_method) {
	custom_interpolator = p_interpolator_method;
	return this;
}

Ref<PropertyTweener> PropertyTweener::set_delay(double p_delay) {
	delay = p_delay;
	return this;
}

void PropertyTweener::added_to(const Tween *p_tween) {
	// Copied when the tweener is appended, so later changes to the tween's defaults do not reach
	// it, and its own set_trans() wins.
	transition = engine::TreeAccess::default_transition(p_tween);
	ease = engine::TreeAccess::default_ease(p_tween);
}

void PropertyTweener::start() {
	Tweener::start();
	const Object *object = ObjectDB::get_instance(target);
	// The tweener is not marked finished here; step() finds the target gone and ends it.
	if (!object) {
		WARN_PRINT("Target object freed before starting, aborting Tweener.");
		return;
	}
	// With a delay, the start value is read when the delay is over, since the property may change
	// until then.
	start_value_pending = from_start_value && delay > 0.0;
	if (from_start_value && !start_value_pending) {
		initial_value = object->get_indexed(property);
	}
	final_value = relative ? engine::value_sum(initial_value, goal) : goal;
}

bool PropertyTweener::step(double &r_delta) {
	if (finished) {
		return false;
	}
	Object *object = ObjectDB::get_instance(target);
	if (!object) {
		finish();
		return false;
	}
	if (waits_for(delay, r_delta)) {
		return true;
	}
	if (start_value_pending) {
		start_value_pending = false;
		initial_value = object->get_indexed(property);
		final_value = relative ? engine::value_sum(initial_value, goal) : goal;
	}
	const double time = elapsed_time - delay;
	// Also catches a duration of zero before the division below. The exact final value is set, so
	// the end does not depend on easing or rounding.
	if (time >= duration) {
		r_delta = time - duration;
		object->set_indexed(property, final_value);
		finish();
		return false;
	}
	r_delta = 0.0;
	// A custom interpolator replaces both transition and ease. It gets the share of time passed,
	// from 0 up to but not including 1.
	const double share = custom_interpolator.is_valid()
			? (double)custom_interpolator.call(time / duration)
			: engine::eased(Tween::TransitionType(transition), Tween::EaseType(ease), time / duration);
	// The interpolator is user code.
	if (ObjectDB::get_instance(target) == object) {
		object->set_indexed(property, engine::value_between(initial_value, final_value, share));
	}
	return true;
}

void PropertyTweener::_bind_methods() {
	ClassDB::bind_method(D_METHOD("from", "value"), &PropertyTweener::from);
	ClassDB::bind_method(D_METHOD("from_current"), &PropertyTweener::from_current);
	ClassDB::bind_method(D_METHOD("as_relative"), &PropertyTweener::as_relative);
	ClassDB::bind_method(D_METHOD("set_trans", "trans"), &PropertyTweener::set_trans);
	ClassDB::bind_method(D_METHOD("set_ease", "ease"), &PropertyTweener::set_ease);
	ClassDB::bind_method(
			D_METHOD("set_custom_interpolator", "interpolator_method"), &PropertyTweener::set_custom_interpolator);
	ClassDB::bind_method(D_METHOD("set_delay", "delay"), &PropertyTweener::set_delay);
}

// Methods.

Ref<MethodTweener> MethodTweener::set_delay(double p_delay) {
	delay = p_delay;
	return this;
}

Ref<MethodTweener> MethodTweener::set_trans(Tween::TransitionType p_trans) {
	transition = p_trans;
	return this;
}

Ref<MethodTweener> MethodTweener::set_ease(Tween::EaseType p_ease) {
	ease = p_ease;
	return this;
}

void MethodTweener::added_to(const Tween *p_tween) {
	transition = engine::TreeAccess::default_transition(p_tween);
	ease = engine::TreeAccess::default_ease(p_tween);
}

bool MethodTweener::step(double &r_delta) {
	if (finished) {
		return false;
	}
	if (!callback.is_valid()) {
		finish();
		return false;
	}
	if (waits_for(delay, r_delta)) {
		return true;
	}
	const double time = elapsed_time - delay;
	// The last call passes the exact final value; a zero duration makes this the only call.
	if (time >= duration) {
		r_delta = time - duration;
		callback.call(final_value);
		finish();
		return false;
	}
	r_delta = 0.0;
	const double share = engine::eased(Tween::TransitionType(transition), Tween::EaseType(ease), time / duration);
	callback.call(engine::value_between(initial_value, final_value, share));
	return true;
}

void MethodTweener::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_delay", "delay"), &MethodTweener::set_delay);
	ClassDB::bind_method(D_METHOD("set_trans", "trans"), &MethodTweener::set_trans);
	ClassDB::bind_method(D_METHOD("set_ease", "ease"), &MethodTweener::set_ease);
}

// Other tweens.

SubtweenTweener::SubtweenTweener() {}
SubtweenTweener::~SubtweenTweener() {}

Ref<SubtweenTweener> SubtweenTweener::set_delay(double p_delay) {
	delay = p_delay;
	return this;
}

void SubtweenTweener::start() {
	Tweener::start();
	// stop() comes first because play() refuses a finished tween; it also makes the subtween begin
	// from its first step in each loop of the outer tween.
	subtween->stop();
	subtween->play();
}

bool SubtweenTweener::step(double &r_delta) {
	if (finished) {
		return false;
	}
	// Taken before waits_for() adds the time. The subtween needs increments, not a total: with a
	// delay of 0.5 and 0.4 elapsed, a frame of 0.25 passes on 0.15, and the next frame its whole
	// 0.25.
	const bool waited = elapsed_time >= delay;
	if (waits_for(delay, r_delta)) {
		return true;
	}
	const double time = waited ? r_delta : elapsed_time - delay;
	// Tween::step() still returns true in the frame where the subtween finishes, so is_running()
	// is needed to notice the end. A subtween that is paused ends this tweener too.
	if (subtween->step(time) && subtween->is_running()) {
		r_delta = 0.0;
		return true;
	}
	r_delta = 0.0;
	finish();
	return false;
}

void SubtweenTweener::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_delay", "delay"), &SubtweenTweener::set_delay);
}

} // namespace godot
