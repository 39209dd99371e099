// What Get Value and Set Value do while a machine runs.
#include "common/ids.h"
#include "kinds/ui/followed_control.h"
#include "kinds/ui/sliders.h"

#include <godot_cpp/classes/range.hpp>
#include <godot_cpp/classes/slider.hpp>

#include <algorithm>
#include <cmath>

namespace {

double limit_or(const Variant &limit, double other) { return limit.get_type() == Variant::NIL ? other : (double)limit; }
bool has_any(const Array &limits) {
	return limits[0].get_type() != Variant::NIL || limits[1].get_type() != Variant::NIL;
}

// ---- Get Value ----

struct GetValue final : SCFollowingAction<Range> {
	using K = SCGetValueAction;

	const StringName &signal() const override { return SC_NAME("value_changed"); }
	void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) const override {
		action->call(SC_NAME("_warn_get_value"), machine, index, which, node, Variant());
	}

	bool set_up(SCMachineBase *machine, Object *action, int index, Range *range) const override {
		const StringName store_in = SC_SETTING(action, store_in), event = SC_SETTING(action, value_changed_event);
		const bool is_wanted = !store_in.is_empty() || !event.is_empty();
		if (!is_wanted) {
			warn(machine, action, index, K::NO_STORE, range);
		}
		return is_wanted;
	}

	Variant shown_by(const Range *range) const override { return range->get_value(); }
	StringName event_for(Object *action, const Variant &shown) const override {
		return SC_SETTING(action, value_changed_event);
	}

	void keep(SCMachineBase *machine, Object *action, int index, const Range *range,
			const Variant &shown) const override {
		const StringName store_in = SC_SETTING(action, store_in);
		if (store_in.is_empty()) {
			return;
		}
		if (is_cut(machine->limits_of(store_in), shown) && is_new_problem(machine, index, K::CUT)) {
			warn(machine, action, index, K::CUT, const_cast<Range *>(range));
		}
		store_fitted(machine, store_in, number_for_variable(machine, store_in, shown), [&](const Variant &now) {
			action->call(SC_NAME("_warn_get_value"), machine, index, (int)K::NOT_FOR_NUMBERS, Variant(), now);
		});
	}

	/// Whether the variable can't hold what the control shows.
	static bool is_cut(const Array &limits, double shown) {
		const double held = std::max(std::min(shown, limit_or(limits[1], INFINITY)), limit_or(limits[0], -INFINITY));
		return !Math::is_equal_approx(held, shown);
	}
};

// ---- Set Value ----

struct SetValue final : SCRepeatingAction {
	bool works_per_second(Object *action) const override { return (double)SC_SETTING(action, smoothing) > 0; }

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Range *range = node_of_class<Range>(machine, SC_SETTING(action, node_path), [&](Node *other) {
			if (is_new_problem(machine, index, other ? 1 : 0)) {
				action->call(SC_NAME("_warn_set_value"), machine, index, other);
			}
		});
		if (!range) {
			return;
		}
		const StringName variable = SC_SETTING(action, value_variable);
		const double smoothing = SC_SETTING(action, smoothing);
		const double number = number_or_variable(machine, SC_SETTING(action, value), variable);
		const bool slides = smoothing > 0 && runs_every_frame(action) && scale > 0;
		Dictionary memory = slides ? machine->slot(index) : Dictionary();

		double target = number;
		if ((bool)SC_SETTING(action, as_fraction)) {
			target = range->get_min() + (range->get_max() - range->get_min()) * std::clamp(number, 0.0, 1.0);
		} else if (!variable.is_empty()) {
			const Array limits = machine->limits_of(variable);
			if (machine->get_value(variable).get_type() == Variant::FLOAT) {
				take_finer_steps(range, limits);
				if (!has_any(limits) && loses(range, number) && is_new_problem(machine, index, 2)) {
					action->call(SC_NAME("_warn_of_steps"), machine, index, range, number);
				}
			}
			if (!take_limits(range, limits)) {
				return;
			}
		}
		if (slides) {
			target = next_on_way(memory, range, target, smoothing * scale);
		}
		range->set_value(target);
	}

private:
	/// A slider comes with whole steps. From 0 to 1 they would make all or nothing of a volume.
	static void take_finer_steps(Range *range, const Array &limits) {
		constexpr double UNTOUCHED = 1, FINE = 0.01, FEW_STEPS = 10;
		const double lowest = limit_or(limits[0], range->get_min()), highest = limit_or(limits[1], range->get_max());
		if (range->get_step() == UNTOUCHED && has_any(limits) && highest - lowest < FEW_STEPS) {
			range->set_step(FINE);
		}
	}

	/// Whether a slider shows a part of one as nothing or all, which Get Value would read back. A bar's last breath is no loss.
	static bool loses(const Range *range, double number) {
		const double size = std::abs(number);
		return Object::cast_to<Slider>(range) && size > 0 && size < 1 && range->get_step() >= 1;
	}

	/// The bar goes from the variable's lowest to its highest. False when whoever heard of that has freed it.
	static bool take_limits(Range *&r_range, const Array &limits) {
		const uint64_t id = r_range->get_instance_id();
		const Variant lowest = limits[0], highest = limits[1];
		if (lowest.get_type() != Variant::NIL && !Math::is_equal_approx(r_range->get_min(), (double)lowest)) {
			r_range->set_min(lowest);
			r_range = node_of<Range>(id);
		}
		if (r_range && highest.get_type() != Variant::NIL &&
				!Math::is_equal_approx(r_range->get_max(), (double)highest)) {
			r_range->set_max(highest);
			r_range = node_of<Range>(id);
		}
		return r_range != nullptr;
	}

	/// A control with coarse steps rounds what it is given, so the exact place is remembered.
	static double next_on_way(Dictionary memory, const Range *range, double target, double step) {
		const double at = memory.get(SC_NAME("at"), range->get_value());
		const double next = std::abs(target - at) <= step ? target : at + std::copysign(step, target - at);
		memory[SC_NAME("at")] = next;
		return next;
	}
};

} // namespace

SC_NATIVES(sliders) {
	register_native_action<GetValue>("get_value");
	register_native_action<SetValue>("set_value");
}
