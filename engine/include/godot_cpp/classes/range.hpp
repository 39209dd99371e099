// The base of controls that hold a number between two bounds.
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// Holds a number with its bounds, step and page, at first 0 between 0 and 100. The getters of
// these five return the fields untouched, so any fitting has to happen before value is stored.
class Range : public Control {
	GDCLASS(Range, Control)

public:
	void set_value(double p_value);
	double get_value() const { return value; }
	void set_value_no_signal(double p_value);
	void set_min(double p_minimum);
	double get_min() const { return min; }
	void set_max(double p_maximum);
	double get_max() const { return max; }
	void set_step(double p_step);
	double get_step() const { return step; }
	void set_page(double p_pagesize);
	double get_page() const { return page; }
	void set_as_ratio(double p_value);
	double get_as_ratio() const;
	// Just stores the switch: a value of 2.5 still reads 2.5 right after this call.
	void set_use_rounded_values(bool p_enabled) { rounded = p_enabled; }
	bool is_using_rounded_values() const { return rounded; }
	void set_allow_greater(bool p_allow) { allow_greater = p_allow; }
	bool is_greater_allowed() const { return allow_greater; }
	void set_allow_lesser(bool p_allow) { allow_lesser = p_allow; }
	bool is_lesser_allowed() const { return allow_lesser; }

protected:
	static void _bind_methods();

private:
	double value = 0.0;
	double min = 0.0;
	double max = 100.0;
	// 0.01 has no exact binary form, so compare stepped values with a tolerance.
	double step = 0.01;
	double page = 0.0;
	bool rounded = false;
	bool allow_greater = false;
	bool allow_lesser = false;

	// Const, so it can't change value itself; the caller has to store the result.
	double fitted(double p_value) const;
	void bounds_changed();
};

} // namespace godot
