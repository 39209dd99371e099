// What the easing actions do while a machine runs: on entering they note where the variable is and where it goes, and
// each update writes it once, at the share of the way that belongs to the time gone by.
#include "common/kept_memory.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "kinds/easing.h"
#include "sc_machine.h"

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <optional>

namespace {

struct Way {
	/// Null before it has set out.
	Variant from, goal;
	/// The variable holds whole numbers.
	bool whole = false;
	/// In seconds, since it has set out.
	double time = 0;
	/// The same for an earlier part of the way, which isn't to take as long again.
	double before = 0;

	static void each(auto &&field) {
		field(SC_NAME("from"), &Way::from);
		field(SC_NAME("goal"), &Way::goal);
		field(SC_NAME("whole"), &Way::whole);
		field(SC_NAME("time"), &Way::time);
		field(SC_NAME("before"), &Way::before);
	}

	Variant value_at(double share, bool is_over) const {
		// What it ends with is exact.
		if (is_over && Math::is_equal_approx(share, 1.0)) {
			return goal;
		}
		if (is_over && Math::is_zero_approx(share)) {
			return from;
		}
		return UtilityFunctions::lerp(from, goal, share);
	}
};

/// What both kinds share. They differ in the shape of the way.
struct Easing : SCNativeAction {
	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Way &way = machine->memory<Way>(index);
		if (way.from.get_type() == Variant::NIL || !has_variable(action)) {
			machine->finish(index);
			return;
		}
		way.time += delta;
		move(machine, action, index, way);
	}

protected:
	/// How much of the way is behind after this share of the time; nothing when that can't be told.
	virtual std::optional<double> share_of_way(Object *action, double along) const = 0;

	static bool has_variable(Object *action) { return !StringName(SC_SETTING(action, variable_name)).is_empty(); }

	/// For an action that lacks something.
	static void give_up(SCMachineBase *machine, Object *action, int index, const StringName &warning) {
		action->call(warning, machine, index);
		machine->finish(index);
	}

	void set_out(SCMachineBase *machine, Object *action, int index, const Variant &to) const {
		const StringName variable = SC_SETTING(action, variable_name);
		const Variant held = machine->get_value(variable, Variant());
		Way way = {
				in_kind_of(held, value_beneath_changes(machine, variable)), Variant(), held.get_type() == Variant::INT};
		go_on(machine, index, variable, way);
		way.goal = in_kind_of(way.from, to);
		machine->memory<Way>(index) = way;
		if (way.time >= seconds_to_go(action, way)) {
			move(machine, action, index, way);
		}
	}

private:
	/// Whoever comes back to a scene finds the variable on its way, which may lead up and down again, so it is the same way
	/// still. A global one may be elsewhere by now, and sets out from there.
	static void go_on(SCMachineBase *machine, int index, const StringName &variable, Way &way) {
		const StringName &set_out = SC_NAME("set_out"), &set_out_from = SC_NAME("set_out_from");
		Dictionary kept = kept_memory(machine, index);
		if (!kept.has(set_out)) {
			kept[set_out] = machine->state_time();
			kept[set_out_from] = way.from;
			return;
		}
		const double gone = std::max(machine->state_time() - (double)kept[set_out], 0.0);
		const SCMachine *own = Object::cast_to<SCMachine>(machine);
		if (own && own->is_global_value(variable)) {
			way.before = gone;
		} else {
			way.time = gone;
			way.from = kept[set_out_from];
		}
	}

	static double seconds_to_go(Object *action, const Way &way) {
		return (double)SC_SETTING(action, seconds) - way.before;
	}

	void move(SCMachineBase *machine, Object *action, int index, const Way &way) const {
		const double seconds = seconds_to_go(action, way);
		const double along = seconds > 0 ? std::clamp(way.time / seconds, 0.0, 1.0) : 1;
		if (const std::optional<double> share = share_of_way(action, along)) {
			const Variant value = way.value_at(*share, along >= 1);
			set_beneath_changes(
					machine, SC_SETTING(action, variable_name), way.whole ? Variant(nearest_whole(value)) : value);
		}
		if (along >= 1) {
			machine->finish(index);
		}
	}
};

// ---- Ease Variable ----

struct EaseVariable final : Easing {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!has_variable(action)) {
			return give_up(machine, action, index, SC_NAME("_warn_no_variable"));
		}
		set_out(machine, action, index,
				value_or_variable(machine, SC_SETTING(action, to), SC_SETTING(action, to_variable)));
	}

	std::optional<double> share_of_way(Object *action, double along) const override {
		const int64_t curve = SC_SETTING(action, curve);
		if (curve == 0 || along >= 1) {
			return along;
		}
		const int64_t easing = SC_SETTING(action, easing);
		ERR_FAIL_INDEX_V(curve, (int64_t)tween_transitions.size(), along);
		ERR_FAIL_INDEX_V(easing, (int64_t)tween_eases.size(), along);
		return tween_share(curve, easing, along);
	}
};

// ---- Ease Along Curve ----

struct EaseAlongCurve final : Easing {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!has_variable(action)) {
			return give_up(machine, action, index, SC_NAME("_warn_no_variable"));
		}
		const Ref<Curve> curve = curve_of(action);
		if (curve.is_null() || curve->get_point_count() == 0) {
			return give_up(machine, action, index, SC_NAME("_warn_no_curve"));
		}
		set_out(machine, action, index, SC_SETTING(action, to));
	}

	std::optional<double> share_of_way(Object *action, double along) const override {
		const Ref<Curve> curve = curve_of(action);
		ERR_FAIL_NULL_V(curve, std::nullopt);
		const double left = curve->get_min_domain();
		return curve->sample((float)(left + (curve->get_max_domain() - left) * along));
	}

private:
	/// A script may make a new one at each question, so it is held on to.
	static Ref<Curve> curve_of(Object *action) {
		return Object::cast_to<Curve>(live_object(SC_SETTING(action, curve)));
	}
};

} // namespace

SC_NATIVES(data_easing) {
	register_native_action<EaseVariable>("ease_variable");
	register_native_action<EaseAlongCurve>("ease_along_curve");
}
