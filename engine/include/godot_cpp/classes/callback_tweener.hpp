// A call made as a step of a tween.
#pragma once

#include <godot_cpp/classes/tweener.hpp>

namespace godot {

class CallbackTweener : public Tweener {
	GDCLASS(CallbackTweener, Tweener)

	friend class Tween;
	Callable callback;
	double delay = 0.0;

public:
	Ref<CallbackTweener> set_delay(double p_delay);

protected:
	static void _bind_methods();
	bool step(double &r_delta) override;
};

} // namespace godot
