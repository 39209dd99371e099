// A whole tween as one step of another.
#pragma once

#include <godot_cpp/classes/tweener.hpp>

namespace godot {

class SubtweenTweener : public Tweener {
	GDCLASS(SubtweenTweener, Tweener)

	friend class Tween;
	Ref<Tween> subtween;
	double delay = 0.0;

public:
	SubtweenTweener();
	~SubtweenTweener() override;
	Ref<SubtweenTweener> set_delay(double p_delay);

protected:
	static void _bind_methods();
	void start() override;
	bool step(double &r_delta) override;
};

} // namespace godot
