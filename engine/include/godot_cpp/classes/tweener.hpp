// One thing that a tween does in one of its steps.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot {

class Tween;

class Tweener : public RefCounted {
	GDCLASS(Tweener, RefCounted)

	friend class Tween;

protected:
	double elapsed_time = 0.0;
	bool finished = false;

	static void _bind_methods();

	/// Takes over what the tween sets for all steps added after it.
	virtual void added_to(const Tween *p_tween) {}
	virtual void start();
	/// Uses up time and leaves the rest in `r_delta`. True while there is more to do.
	virtual bool step(double &r_delta) { return false; }
	/// Lets the time go by. True, with all of it used up, while less than p_seconds have passed since the start.
	bool waits_for(double p_seconds, double &r_delta);
	void finish();
};

} // namespace godot
