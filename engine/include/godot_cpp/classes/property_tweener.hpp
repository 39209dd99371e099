// Leads a property of an object to a value.
#pragma once

#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/tweener.hpp>

namespace godot {

class PropertyTweener : public Tweener {
	GDCLASS(PropertyTweener, Tweener)

	friend class Tween;
	uint64_t target = 0;
	NodePath property;
	Variant initial_value;
	Variant final_value;
	/// As given; the final value counts from the start value when `relative`.
	Variant goal;
	Callable custom_interpolator;
	double duration = 0.0;
	double delay = 0.0;
	int transition = -1;
	int ease = -1;
	bool from_start_value = true;
	bool start_value_pending = false;
	bool relative = false;

	void measure();

public:
	Ref<PropertyTweener> from(const Variant &p_value);
	Ref<PropertyTweener> from_current();
	Ref<PropertyTweener> as_relative();
	Ref<PropertyTweener> set_trans(Tween::TransitionType p_trans);
	Ref<PropertyTweener> set_ease(Tween::EaseType p_ease);
	Ref<PropertyTweener> set_custom_interpolator(const Callable &p_interpolator_method);
	Ref<PropertyTweener> set_delay(double p_delay);

protected:
	static void _bind_methods();
	void added_to(const Tween *p_tween) override;
	void start() override;
	bool step(double &r_delta) override;
};

} // namespace godot
