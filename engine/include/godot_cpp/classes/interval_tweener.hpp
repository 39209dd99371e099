// A pause between the steps of a tween.
#pragma once

#include <godot_cpp/classes/tweener.hpp>

namespace godot {

class IntervalTweener : public Tweener {
	GDCLASS(IntervalTweener, Tweener)

	friend class Tween;
	double duration = 0.0;

protected:
	static void _bind_methods() {}
	bool step(double &r_delta) override;
};

} // namespace godot
