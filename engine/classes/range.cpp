// A number kept between its bounds and on its steps. It tells only of real changes.
#include <godot_cpp/classes/range.hpp>

#include "core/engine_class.hpp"
#include "core/tree_data.hpp"

#include <algorithm>
#include <cmath>

// Sends each new value through fitted before storing it and signals only if the stored number
// differs. Changed bounds or a changed page fit the current value again through bounds_changed.
ENGINE_CLASS(Range)

namespace godot {

double Range::fitted(double p_value) const {
	double value = p_value;
	if (step > 0.0) {
		// Steps count from min, not from zero: with min 1 and step 2, a value of 4 is 1.5 steps
		// up, rounds to 2 and gives 5.
		value = std::round((value - min) / step) * step + min;
	}
	if (rounded) {
		value = std::round(value);
	}
	if (!allow_greater) {
		// The bounds come after the rounding, which may overshoot. With max 100, page 10 and step
		// 3 from 0, 98 rounds to 99 and ends at 90.
		value = std::min(value, max - page);
	}
	return allow_lesser ? value : std::max(value, min);
}

void Range::set_value(double p_value) {
	const double before = value;
	set_value_no_signal(p_value);
	if (value != before) {
		emit_signal("value_changed", value);
	}
}
void Range::set_value_no_signal(double p_value) {
	// NaN and infinities are ignored, and the old value stays.
	if (std::isfinite(p_value)) {
		value = fitted(p_value);
	}
}

void Range::bounds_changed() {
	// A value_changed handler may free this object, so that is checked before the second signal.
	const engine::Watched self(this);
	set_value(value);
	if (self.still_here()) {
		emit_signal("changed");
	}
}
void Range::set_min(double p_minimum) {
	if (min != p_minimum) {
		min = p_minimum;
		// A minimum above the maximum pushes the maximum up, whereas set_max stops at the minimum.
		max = std::max(max, min);
		page = std::clamp(page, 0.0, max - min);
		bounds_changed();
	}
}
void Range::set_max(double p_maximum) {
	const double wanted = std::max(p_maximum, min);
	if (max != wanted) {
		max = wanted;
		page = std::clamp(page, 0.0, max - min);
		bounds_changed();
	}
}
void Range::set_step(double p_step) {
	if (step != p_step) {
		step = p_step;
		emit_signal("changed");
	}
}
void Range::set_page(double p_pagesize) {
	const double wanted = std::clamp(p_pagesize, 0.0, max - min);
	if (page != wanted) {
		page = wanted;
		bounds_changed();
	}
}
void Range::set_as_ratio(double p_value) { set_value(min + (max - min) * p_value); }
double Range::get_as_ratio() const {
	// An empty range counts as full, which also avoids dividing by zero.
	return max == min ? 1.0 : std::clamp((std::clamp(value, min, max) - min) / (max - min), 0.0, 1.0);
}

void Range::_bind_methods() {
	BIND_PROPERTY(min_value, set_min, get_min);
	BIND_PROPERTY(max_value, set_max, get_max);
	BIND_VALUE(step);
	BIND_VALUE(page);
	BIND_VALUE(value);
	BIND_PROPERTY(ratio, set_as_ratio, get_as_ratio, PROPERTY_HINT_RANGE, "0,1,0.01", PROPERTY_USAGE_NONE);
	BIND_PROPERTY(rounded, set_use_rounded_values, is_using_rounded_values);
	BIND_PROPERTY(allow_greater, set_allow_greater, is_greater_allowed);
	BIND_PROPERTY(allow_lesser, set_allow_lesser, is_lesser_allowed);
	BIND_METHOD(set_value_no_signal, "value");
	ADD_SIGNAL(MethodInfo("value_changed", PropertyInfo(Variant::FLOAT, "value")));
	ADD_SIGNAL(MethodInfo("changed"));
}

} // namespace godot
