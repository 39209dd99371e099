// Tweens: steps one after another, each with tweeners that run side by side.
//
// A frame's time is handed from step to step until it is used up, so short steps take no longer than they should. Any
// step may run user code that pauses, stops or kills the tween or frees its node.
#include "core/easing.hpp"
#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/callback_tweener.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/property_tweener.hpp>
#include <godot_cpp/classes/subtween_tweener.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>

// Builds a list of steps through the tween_ methods, then plays it as step() is fed with time.
// Three flags carry the state: valid allows appending and playing, started means the first step
// has begun, and dead means finished or killed. step() decides whether the tween may move at all,
// and run_steps() spends the time on the tweeners, emits the signals and counts loops. Steps can
// be appended before the start or after stop(). Bound nodes are kept as instance ids and looked up
// again on use, since they may be freed meanwhile.
ENGINE_CLASS(Tween)

namespace godot {

Tween::Tween() {}
Tween::~Tween() {}

bool Tween::can_append() const {
	ERR_FAIL_COND_V_MSG(!valid, false, "Tween invalid. Either finished or created outside scene tree.");
	ERR_FAIL_COND_V_MSG(started, false, "Can't append to a Tween that has started. Use stop() first.");
	return true;
}

void Tween::append(Tweener *p_tweener) {
	p_tweener->added_to(this);
	// A parallel tweener joins the current step, any other opens a new one. From a current_step of
	// -1, a first tweener lands in step 0 either way, thanks to the max; a second goes to step 1,
	// or to 0 if parallel.
	current_step = parallel_enabled ? std::max(current_step, 0) : current_step + 1;
	// parallel() and chain() hold for one tweener; after it the default from set_parallel()
	// applies again.
	parallel_enabled = default_parallel;
	steps.resize(current_step + 1);
	steps[current_step].push_back(Ref<Tweener>(p_tweener));
}

Ref<PropertyTweener> Tween::tween_property(
		Object *p_object, const NodePath &p_property, const Variant &p_final_val, double p_duration) {
	ERR_FAIL_NULL_V(p_object, nullptr);
	if (!can_append()) {
		return nullptr;
	}
	// The present value tells whether the property exists and which type the goal must have. A
	// property that holds null is refused as well.
	const Variant now = p_object->get_indexed(p_property);
	ERR_FAIL_COND_V_MSG(now.get_type() == Variant::NIL, nullptr,
			vformat("The tweened property \"%s\" does not exist in object \"%s\".", p_property, p_object));
	Variant goal = p_final_val;
	// Numbers follow the property's type: a goal of 7.9 for an int property becomes 7. Other types
	// must match exactly. All checks come before append(), so a refused call leaves the steps
	// unchanged.
	if (now.get_type() == Variant::INT && goal.get_type() == Variant::FLOAT) {
		goal = (int64_t)goal;
	} else if (now.get_type() == Variant::FLOAT && goal.get_type() == Variant::INT) {
		goal = (double)goal;
	}
	ERR_FAIL_COND_V_MSG(now.get_type() != goal.get_type(), nullptr,
			vformat("Type mismatch between initial and final value: %s and %s.", Variant::get_type_name(now.get_type()),
					Variant::get_type_name(goal.get_type())));

	Ref<PropertyTweener> tweener;
	tweener.instantiate();
	tweener->target = p_object->get_instance_id();
	tweener->property = p_property;
	tweener->initial_value = now;
	// goal keeps what was asked for, while PropertyTweener::start() works out final_value from it
	// again on each start.
	tweener->goal = tweener->final_value = goal;
	tweener->duration = p_duration;
	append(tweener.ptr());
	return tweener;
}

Ref<IntervalTweener> Tween::tween_interval(double p_time) {
	if (!can_append()) {
		return nullptr;
	}
	Ref<IntervalTweener> tweener;
	tweener.instantiate();
	tweener->duration = p_time;
	append(tweener.ptr());
	return tweener;
}

Ref<CallbackTweener> Tween::tween_callback(const Callable &p_callback) {
	if (!can_append()) {
		return nullptr;
	}
	Ref<CallbackTweener> tweener;
	tweener.instantiate();
	tweener->callback = p_callback;
	append(tweener.ptr());
	return tweener;
}

Ref<MethodTweener> Tween::tween_method(
		const Callable &p_method, const Variant &p_from, const Variant &p_to, double p_duration) {
	if (!can_append()) {
		return nullptr;
	}
	Variant to = p_to;
	// Here p_from sets the type: from 0 to 1.5 runs from 0 to 1, from 0.0 to 2 ends at 2.0.
	if (p_from.get_type() == Variant::INT && to.get_type() == Variant::FLOAT) {
		to = (int64_t)to;
	} else if (p_from.get_type() == Variant::FLOAT && to.get_type() == Variant::INT) {
		to = (double)to;
	}
	ERR_FAIL_COND_V_MSG(p_from.get_type() != to.get_type(), nullptr,
			vformat("Type mismatch between initial and final value: %s and %s.",
					Variant::get_type_name(p_from.get_type()), Variant::get_type_name(to.get_type())));
	Ref<MethodTweener> tweener;
	tweener.instantiate();
	tweener->callback = p_method;
	tweener->initial_value = p_from;
	tweener->final_value = to;
	tweener->duration = p_duration;
	append(tweener.ptr());
	return tweener;
}

Ref<SubtweenTweener> Tween::tween_subtween(const Ref<Tween> &p_subtween) {
	ERR_FAIL_COND_V(p_subtween.is_null(), nullptr);
	if (!can_append()) {
		return nullptr;
	}
	Ref<SubtweenTweener> tweener;
	tweener.instantiate();
	tweener->subtween = p_subtween;
	// From now on SubtweenTweener::step() feeds the subtween, so the tree must not step it as
	// well. This comes after can_append(), so that a refused call does not take it away.
	engine::TreeAccess::take_from_tree(p_subtween.ptr());
	append(tweener.ptr());
	return tweener;
}

// Running.

void Tween::start_tweeners() {
	ERR_FAIL_COND_MSG(steps[current_step].empty(), "Tween without commands, aborting.");
	// The copy holds references, so the loop survives if starting a tweener runs user code, such
	// as a property's getter, that changes the steps.
	const std::vector<Ref<Tweener>> side_by_side = steps[current_step];
	for (const Ref<Tweener> &tweener : side_by_side) {
		tweener->start();
	}
}

bool Tween::can_process(bool p_tree_paused) const {
	// A living bound node decides alone, whatever the tree's pause. Without one, or once it is
	// freed, TWEEN_PAUSE_BOUND acts like TWEEN_PAUSE_STOP.
	if (bound_node && pause_mode == TWEEN_PAUSE_BOUND) {
		if (const Node *node = static_cast<Node *>(ObjectDB::get_instance(bound_node))) {
			return node->is_inside_tree() && node->can_process();
		}
	}
	return !p_tree_paused || pause_mode == TWEEN_PAUSE_PROCESS;
}

// False means that the tween is over; true means that it may be stepped again, even if it is
// paused or its node is outside the tree. The frame in which the last loop ends still returns
// true, and the next call returns false because dead is set.
bool Tween::step(double p_delta) {
	if (dead) {
		return false;
	}
	if (bound_node) {
		const Node *node = static_cast<Node *>(ObjectDB::get_instance(bound_node));
		// This is tested before running, so a paused tween ends too when its node is freed.
		if (!node) {
			return false;
		}
		if (!node->is_inside_tree()) {
			return true;
		}
	}
	if (!running) {
		return true;
	}
	// Marks that user code may be running below, where custom_step() must not enter again.
	in_step = true;
	const bool goes_on = run_steps(p_delta);
	in_step = false;
	return goes_on;
}

bool Tween::run_steps(double p_delta) {
	static const StringName step_finished("step_finished"), loop_finished("loop_finished"), finished("finished");
	if (!started) {
		ERR_FAIL_COND_V_MSG(steps.empty(), false, to_string() + ": started with no Tweeners.");
		current_step = 0;
		loops_done = 0;
		total_time = 0.0;
		start_tweeners();
		started = true;
	}

	double left = p_delta * speed_scale;
	total_time += left;
	const double whole = left;
	bool looped_without_time = false;
	// running is tested on each round, so a pause from a callback leaves the rest of the frame's
	// time unspent.
	while (left > 0.0 && running) {
		double after_step = left;
		bool active = false;
		const std::vector<Ref<Tweener>> side_by_side = steps[current_step];
		for (const Ref<Tweener> &tweener : side_by_side) {
			double rest = left;
			// Uses |= and not ||, because each tweener has to get its time even when an earlier
			// one is still active.
			active |= tweener->step(rest);
			// The slowest tweener sets what is left for the next step. With 0.5 s to spend on
			// tweeners of 0.1 s and 0.3 s, the rests are 0.4 and 0.2, and 0.2 goes on. Tweeners
			// that finished earlier hand back all they get and so do not count.
			after_step = std::min(after_step, rest);
		}
		left = after_step;
		if (active) {
			continue;
		}
		// A callback killed or stopped the tween, so it must not advance. After a mere pause the
		// step is still completed and the next one started, ready for play().
		if (dead || !started) {
			break;
		}

		emit_signal(step_finished, current_step);
		current_step++;
		if (current_step < (int)steps.size()) {
			start_tweeners();
			continue;
		}
		loops_done++;
		// loops_done is at least 1 here, so a loops value of zero or less never matches and the
		// tween repeats without end.
		if (loops_done == loops) {
			running = false;
			// Set before the signal, so that a handler can call stop() and play() to run the tween
			// again without this code undoing it.
			dead = true;
			emit_signal(finished);
			break;
		}
		emit_signal(loop_finished, loops_done);
		if (dead || !started) {
			break;
		}
		current_step = 0;
		start_tweeners();
		// An endless tween whose loop uses no time would hang here. With only an undelayed
		// callback, left still equals whole after a loop: the first such loop in a frame is let
		// through, the second ends the tween with an error.
		if (loops <= 0 && left == whole) {
			ERR_FAIL_COND_V_MSG(
					looped_without_time, false, "Infinite loop detected. Check set_loops() description for more info.");
			looped_without_time = true;
		}
	}
	return true;
}

bool Tween::custom_step(double p_delta) {
	ERR_FAIL_COND_V_MSG(in_step, true, "Can't call custom_step() during another Tween step.");
	// A callback may drop the last reference from outside; this one keeps the tween alive until
	// the call is done.
	const Ref<Tween> stays(this);
	const bool was_running = running;
	// step() does nothing while paused, so a paused tween is set running for this one call.
	running = true;
	const bool goes_on = step(p_delta);
	// Ended or stopped meanwhile: it stays so.
	running = running && was_running;
	return goes_on;
}

void Tween::clear() {
	valid = false;
	steps.clear();
}

// Rewinds but keeps the steps: with started off, the next run begins at step 0 with no loops done.
// Clearing dead lets a finished tween play again.
void Tween::stop() {
	started = false;
	running = false;
	dead = false;
	total_time = 0.0;
}

void Tween::pause() { running = false; }

void Tween::play() {
	ERR_FAIL_COND_MSG(!valid, "Tween invalid. Either finished or created outside scene tree.");
	ERR_FAIL_COND_MSG(dead, "Can't play finished Tween, use stop() first to reset its state.");
	running = true;
}

// Unlike stop(), this is final: play() and the tween_ methods refuse an invalid tween, and stop()
// does not make it valid again.
void Tween::kill() {
	running = false;
	valid = false;
	dead = true;
}

bool Tween::is_running() { return running; }

bool Tween::is_valid() { return valid; }

double Tween::get_total_elapsed_time() const { return total_time; }

// With 3 loops and 1 done this gives 2; -1 stands for endless.
int32_t Tween::get_loops_left() const { return loops <= 0 ? -1 : loops - loops_done; }

// Settings.

Ref<Tween> Tween::bind_node(Node *p_node) {
	ERR_FAIL_NULL_V(p_node, this);
	bound_node = p_node->get_instance_id();
	return this;
}
Ref<Tween> Tween::set_process_mode(Tween::TweenProcessMode p_mode) {
	process_mode = p_mode;
	return this;
}
Ref<Tween> Tween::set_pause_mode(Tween::TweenPauseMode p_mode) {
	pause_mode = p_mode;
	return this;
}
Ref<Tween> Tween::set_ignore_time_scale(bool p_ignore) {
	ignore_time_scale = p_ignore;
	return this;
}
Ref<Tween> Tween::set_parallel(bool p_parallel) {
	default_parallel = p_parallel;
	// Set as well, so that the very next tweener follows the new default.
	parallel_enabled = p_parallel;
	return this;
}
Ref<Tween> Tween::set_loops(int32_t p_loops) {
	loops = p_loops;
	return this;
}
Ref<Tween> Tween::set_speed_scale(float p_speed) {
	speed_scale = p_speed;
	return this;
}
Ref<Tween> Tween::set_trans(Tween::TransitionType p_trans) {
	default_transition = p_trans;
	return this;
}
Ref<Tween> Tween::set_ease(Tween::EaseType p_ease) {
	default_ease = p_ease;
	return this;
}
Ref<Tween> Tween::parallel() {
	parallel_enabled = true;
	return this;
}
Ref<Tween> Tween::chain() {
	parallel_enabled = false;
	return this;
}

Variant Tween::interpolate_value(const Variant &p_initial_value, const Variant &p_delta_value, double p_elapsed_time,
		double p_duration, Tween::TransitionType p_trans_type, Tween::EaseType p_ease_type) {
	// The second argument is a distance, not an end: from 10 with a delta of 5 the goal is 15. A
	// duration of zero returns the goal at once, which avoids a division by zero.
	const Variant goal = engine::value_sum(p_initial_value, p_delta_value);
	if (p_duration == 0.0) {
		return goal;
	}
	const double share = engine::eased(p_trans_type, p_ease_type, p_elapsed_time / p_duration);
	return engine::value_between(p_initial_value, goal, share);
}

void Tween::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("tween_property", "object", "property", "final_val", "duration"), &Tween::tween_property);
	ClassDB::bind_method(D_METHOD("tween_interval", "time"), &Tween::tween_interval);
	ClassDB::bind_method(D_METHOD("tween_callback", "callback"), &Tween::tween_callback);
	ClassDB::bind_method(D_METHOD("tween_method", "method", "from", "to", "duration"), &Tween::tween_method);
	ClassDB::bind_method(D_METHOD("tween_subtween", "subtween"), &Tween::tween_subtween);
	ClassDB::bind_method(D_METHOD("custom_step", "delta"), &Tween::custom_step);
	ClassDB::bind_method(D_METHOD("stop"), &Tween::stop);
	ClassDB::bind_method(D_METHOD("pause"), &Tween::pause);
	ClassDB::bind_method(D_METHOD("play"), &Tween::play);
	ClassDB::bind_method(D_METHOD("kill"), &Tween::kill);
	ClassDB::bind_method(D_METHOD("get_total_elapsed_time"), &Tween::get_total_elapsed_time);
	ClassDB::bind_method(D_METHOD("is_running"), &Tween::is_running);
	ClassDB::bind_method(D_METHOD("is_valid"), &Tween::is_valid);
	ClassDB::bind_method(D_METHOD("bind_node", "node"), &Tween::bind_node);
	ClassDB::bind_method(D_METHOD("set_process_mode", "mode"), &Tween::set_process_mode);
	ClassDB::bind_method(D_METHOD("set_pause_mode", "mode"), &Tween::set_pause_mode);
	ClassDB::bind_method(D_METHOD("set_ignore_time_scale", "ignore"), &Tween::set_ignore_time_scale, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("set_parallel", "parallel"), &Tween::set_parallel, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("set_loops", "loops"), &Tween::set_loops, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_loops_left"), &Tween::get_loops_left);
	ClassDB::bind_method(D_METHOD("set_speed_scale", "speed"), &Tween::set_speed_scale);
	ClassDB::bind_method(D_METHOD("set_trans", "trans"), &Tween::set_trans);
	ClassDB::bind_method(D_METHOD("set_ease", "ease"), &Tween::set_ease);
	ClassDB::bind_method(D_METHOD("parallel"), &Tween::parallel);
	ClassDB::bind_method(D_METHOD("chain"), &Tween::chain);
	ClassDB::bind_static_method("Tween",
			D_METHOD("interpolate_value", "initial_value", "delta_value", "elapsed_time", "duration", "trans_type",
					"ease_type"),
			&Tween::interpolate_value);

	// idx counts from 0, while loop_count is 1 after the first loop. The last loop emits finished
	// in place of loop_finished.
	ADD_SIGNAL(MethodInfo("step_finished", PropertyInfo(Variant::INT, "idx")));
	ADD_SIGNAL(MethodInfo("loop_finished", PropertyInfo(Variant::INT, "loop_count")));
	ADD_SIGNAL(MethodInfo("finished"));

	BIND_ENUM_CONSTANT(TWEEN_PROCESS_PHYSICS);
	BIND_ENUM_CONSTANT(TWEEN_PROCESS_IDLE);
	BIND_ENUM_CONSTANT(TWEEN_PAUSE_BOUND);
	BIND_ENUM_CONSTANT(TWEEN_PAUSE_STOP);
	BIND_ENUM_CONSTANT(TWEEN_PAUSE_PROCESS);
	BIND_ENUM_CONSTANT(TRANS_LINEAR);
	BIND_ENUM_CONSTANT(TRANS_SINE);
	BIND_ENUM_CONSTANT(TRANS_QUINT);
	BIND_ENUM_CONSTANT(TRANS_QUART);
	BIND_ENUM_CONSTANT(TRANS_QUAD);
	BIND_ENUM_CONSTANT(TRANS_EXPO);
	BIND_ENUM_CONSTANT(TRANS_ELASTIC);
	BIND_ENUM_CONSTANT(TRANS_CUBIC);
	BIND_ENUM_CONSTANT(TRANS_CIRC);
	BIND_ENUM_CONSTANT(TRANS_BOUNCE);
	BIND_ENUM_CONSTANT(TRANS_BACK);
	BIND_ENUM_CONSTANT(TRANS_SPRING);
	BIND_ENUM_CONSTANT(EASE_IN);
	BIND_ENUM_CONSTANT(EASE_OUT);
	BIND_ENUM_CONSTANT(EASE_IN_OUT);
	BIND_ENUM_CONSTANT(EASE_OUT_IN);
}

} // namespace godot
