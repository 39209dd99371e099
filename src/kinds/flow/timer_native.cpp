// What Timer does while a machine runs: count a variable down, or up like a stopwatch.
//
// The timer keeps the exact time itself, since the variable may hold whole numbers. The variable shows the time and can
// set it: once it holds something else than the timer wrote, the timer goes on from there.
#include "common/elapsed.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/flow/timer.h"

#include <cmath>
#include <optional>

namespace {

struct Time : SCExactNumber {
	/// The variable is for whole numbers.
	bool whole = false;

	static void each(auto &&field) {
		field(SC_NAME("time"), &Time::exact);
		field(SC_NAME("wrote"), &Time::wrote);
		field(SC_NAME("whole"), &Time::whole);
	}
};

struct Countdown final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName variable = SC_SETTING(action, variable_name);
		if (variable.is_empty()) {
			action->call(SC_NAME("_warn_no_variable"), machine, index);
		}
		if (const StringName shared = shared_with_another(machine, action); !shared.is_empty()) {
			action->call(SC_NAME("_warn_another"), machine, index, shared);
		}
		Time &memory = machine->memory<Time>(index);
		memory.whole = machine->call(SC_NAME("holds_whole"), variable);
		keep_time(machine, action, memory, starting_time(machine, action, index, variable));
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const double seconds = SC_SETTING(action, seconds);
		const bool count_up = SC_SETTING(action, count_up);
		Time &memory = machine->memory<Time>(index);
		const double time = time_now(machine, action, memory) + (count_up ? delta : -delta);
		const bool goes_on = count_up ? seconds <= 0 || !have_gone_by(time, seconds) : !have_gone_by(-time, 0);
		if (goes_on) {
			keep_time(machine, action, memory, time);
			return;
		}
		keep_time(machine, action, memory, count_up ? seconds : 0);
		if (!machine->still_here()) {
			return;
		}
		machine->finish(index);
		machine->send_event(SC_SETTING(action, finished_event));
	}

private:
	/// What another Timer of the machine counts in as well, or sends in the end. A stopwatch without an end sends nothing.
	static StringName shared_with_another(SCMachineBase *machine, Object *action) {
		const StringName variable = SC_SETTING(action, variable_name);
		const bool ends = !(bool)SC_SETTING(action, count_up) || (double)SC_SETTING(action, seconds) > 0;
		const StringName event = ends ? SC_SETTING(action, finished_event) : StringName();
		for (const Object *each : machine->actions_at_work()) {
			const SCTimerAction *other = Object::cast_to<SCTimerAction>(each);
			if (!other || other == action) {
				continue;
			}
			if (!variable.is_empty() && other->variable_name == variable) {
				return variable;
			}
			if (!event.is_empty() && other->finished_event == event && (!other->count_up || other->seconds > 0)) {
				return event;
			}
		}
		return StringName();
	}

	static double starting_time(SCMachineBase *machine, Object *action, int index, const StringName &variable) {
		const bool count_up = SC_SETTING(action, count_up);
		const double beginning = count_up ? 0 : (double)SC_SETTING(action, seconds);
		// A bomb isn't to tick from the beginning each time that somebody loads the game.
		const bool restarts = (bool)SC_SETTING(action, restart_each_time) && !machine->begins_again(index);
		if (restarts || variable.is_empty() || !machine->has_value(variable)) {
			return beginning;
		}
		// A clock that shows whole seconds would else lose what it has of the next one whenever its state is left.
		const std::optional<double> counted = machine->count_behind(variable);
		const double left = counted ? *counted : as_number(machine->get_value(variable, Variant()));
		return count_up || left > 0 ? left : beginning;
	}

	static double time_now(SCMachineBase *machine, Object *action, const Time &memory) {
		const StringName variable = SC_SETTING(action, variable_name);
		return variable.is_empty() ? memory.exact : memory.behind(machine->get_value(variable, Variant()));
	}

	/// A variable for whole numbers shows the seconds that have begun, or when counting up, those that are over.
	static void keep_time(SCMachineBase *machine, Object *action, Time &memory, double time) {
		constexpr double HAIR = 0.0001;
		Variant shown = time;
		if (memory.whole) {
			const bool count_up = SC_SETTING(action, count_up);
			shown = whole_number(count_up ? std::floor(time + HAIR) : std::ceil(time - HAIR));
		}
		memory.exact = time;
		memory.wrote = shown;
		const StringName variable = SC_SETTING(action, variable_name);
		if (memory.whole && !variable.is_empty()) {
			machine->show_count(variable, shown, time);
		} else if (!variable.is_empty()) {
			machine->set_value(variable, shown);
		}
	}
};

} // namespace

SC_NATIVES(timer) { register_native_action<Countdown>("timer"); }
