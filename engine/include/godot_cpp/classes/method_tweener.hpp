// Calls a method with values that lead from one to another.
#pragma once

#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/tweener.hpp>

namespace godot {

// Calls callback with values between the initial and the final one as the tween steps it. The
// setters return a Ref so that calls can be chained.
class MethodTweener : public Tweener {
	GDCLASS(MethodTweener, Tweener)

	friend class Tween;
	Callable callback;
	Variant initial_value;
	Variant final_value;
	double duration = 0.0;
	double delay = 0.0;
	// An int and not the enum, so that -1 can mean not chosen yet.
	int transition = -1;
	int ease = -1;

public:
	Ref<MethodTweener> set_delay(double p_delay);
	Ref<MethodTweener> set_trans(Tween::TransitionType p_trans);
	Ref<MethodTweener> set_ease(Tween::EaseType p_ease);

protected:
	static void _bind_methods();
	void added_to(const Tween *p_tween) override;
	bool step(double &r_delta) override;
};

} // namespace godot
