// What Get Value and Set Value do while a machine runs.
#include "common/ids.h"
#include "kinds/ui/followed_control.h"
#include "kinds/ui/sliders.h"

#include <godot_cpp/classes/range.hpp>

#include <algorithm>
#include <cmath>

namespace {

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
		store_fitted(machine, store_in, number_for_variable(machine, store_in, shown), [&](const Variant &now) {
			action->call(SC_NAME("_warn_get_value"), machine, index, (int)K::NOT_FOR_NUMBERS, Variant(), now);
		});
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
		if (range->get_step() == UNTOUCHED && limits[0].get_type() != Variant::NIL &&
				limits[1].get_type() != Variant::NIL && (double)limits[1] - (double)limits[0] < FEW_STEPS) {
			range->set_step(FINE);
		}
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
