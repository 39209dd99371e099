// Changes values over time, step after step.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

#include <vector>

namespace engine {
// Keeps a list of steps, each with tweeners that run side by side, and moves through it as time is
// handed in by step or custom_step. The tween_ methods each return the kind of tweener they add,
// so the caller can go on to adjust it, and the setters return a Ref<Tween> so that calls can be
// chained.
struct TreeAccess;
}

namespace godot {

class CallbackTweener;
class IntervalTweener;
class MethodTweener;
class Node;
class PropertyTweener;
class SubtweenTweener;
class Tweener;

class Tween : public RefCounted {
	GDCLASS(Tween, RefCounted)

public:
	enum TweenProcessMode {
		TWEEN_PROCESS_PHYSICS = 0,
		TWEEN_PROCESS_IDLE = 1,
	};
	enum TweenPauseMode {
		TWEEN_PAUSE_BOUND = 0,
		TWEEN_PAUSE_STOP = 1,
		TWEEN_PAUSE_PROCESS = 2,
	};
	enum TransitionType {
		TRANS_LINEAR = 0,
		TRANS_SINE = 1,
		TRANS_QUINT = 2,
		TRANS_QUART = 3,
		TRANS_QUAD = 4,
		TRANS_EXPO = 5,
		TRANS_ELASTIC = 6,
		TRANS_CUBIC = 7,
		TRANS_CIRC = 8,
		TRANS_BOUNCE = 9,
		TRANS_BACK = 10,
		TRANS_SPRING = 11,
	};
	enum EaseType {
		EASE_IN = 0,
		EASE_OUT = 1,
		EASE_IN_OUT = 2,
		EASE_OUT_IN = 3,
	};

	// Only declared here, as is the destructor: steps holds Ref<Tweener>, and Tweener is just a
	// forward declaration in this header.
	Tween();
	~Tween() override;

	Ref<PropertyTweener> tween_property(
			Object *p_object, const NodePath &p_property, const Variant &p_final_val, double p_duration);
	Ref<IntervalTweener> tween_interval(double p_time);
	Ref<CallbackTweener> tween_callback(const Callable &p_callback);
	Ref<MethodTweener> tween_method(
			const Callable &p_method, const Variant &p_from, const Variant &p_to, double p_duration);
	Ref<SubtweenTweener> tween_subtween(const Ref<Tween> &p_subtween);
	bool custom_step(double p_delta);
	void stop();
	void pause();
	void play();
	void kill();
	double get_total_elapsed_time() const;
	bool is_running();
	bool is_valid();
	Ref<Tween> bind_node(Node *p_node);
	Ref<Tween> set_process_mode(Tween::TweenProcessMode p_mode);
	Ref<Tween> set_pause_mode(Tween::TweenPauseMode p_mode);
	Ref<Tween> set_ignore_time_scale(bool p_ignore = true);
	Ref<Tween> set_parallel(bool p_parallel = true);
	Ref<Tween> set_loops(int32_t p_loops = 0);
	int32_t get_loops_left() const;
	Ref<Tween> set_speed_scale(float p_speed);
	Ref<Tween> set_trans(Tween::TransitionType p_trans);
	Ref<Tween> set_ease(Tween::EaseType p_ease);
	Ref<Tween> parallel();
	Ref<Tween> chain();
	// Static, so it needs no tween. p_delta_value is the change and not the end value: to go from
	// 10 to 30, pass 20.
	static Variant interpolate_value(const Variant &p_initial_value, const Variant &p_delta_value,
			double p_elapsed_time, double p_duration, Tween::TransitionType p_trans_type, Tween::EaseType p_ease_type);

protected:
	static void _bind_methods();

private:
	// step, can_process and valid are private, so outside the class only these friends can drive a
	// tween that way.
	friend struct engine::TreeAccess;
	friend class SceneTree;
	friend class SubtweenTweener;

	/// Each step holds the tweeners that run side by side.
	std::vector<std::vector<Ref<Tweener>>> steps;
	// A number instead of a pointer or Ref: it doesn't keep the node alive, and there is no
	// pointer left to dangle once the node is gone.
	uint64_t bound_node = 0;
	// -1 lies before the first step. Cast before comparing with steps.size(), which is unsigned
	// and would turn -1 into a huge number.
	int current_step = -1;
	// Starts at 1, whereas a bare set_loops() passes 0, so that call is not the same as leaving it
	// out.
	int loops = 1;
	int loops_done = 0;
	double total_time = 0.0;
	double speed_scale = 1.0;
	TweenProcessMode process_mode = TWEEN_PROCESS_IDLE;
	TweenPauseMode pause_mode = TWEEN_PAUSE_BOUND;
	TransitionType default_transition = TRANS_LINEAR;
	EaseType default_ease = EASE_IN_OUT;
	bool ignore_time_scale = false;
	bool default_parallel = false;
	bool parallel_enabled = false;
	/// Made by a scene tree and neither ended nor killed.
	bool valid = false;
	bool running = true;
	bool started = false;
	bool dead = false;
	bool in_step = false;

	bool can_append() const;
	void append(Tweener *p_tweener);
	void start_tweeners();
	bool can_process(bool p_tree_paused) const;
	/// False once nothing will ever happen again.
	bool step(double p_delta);
	bool run_steps(double p_delta);
	void clear();
};

} // namespace godot

VARIANT_ENUM_CAST(Tween::TweenProcessMode);
VARIANT_ENUM_CAST(Tween::TweenPauseMode);
VARIANT_ENUM_CAST(Tween::TransitionType);
VARIANT_ENUM_CAST(Tween::EaseType);
