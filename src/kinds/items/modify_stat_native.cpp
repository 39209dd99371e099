// What Modify Stat does while a machine runs. The numbers are the business of the add-on's script.
#include "kinds/action_shapes.h"
#include "kinds/boosts.h"
#include "kinds/items/modify_stat.h"

namespace {

struct ModifyStat final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName stat = SC_SETTING(action, variable_name);
		const int change = SC_SETTING(action, change);
		const String source = SC_SETTING(action, source);
		const double amount = SC_SETTING(action, amount), seconds = SC_SETTING(action, for_seconds);
		const bool stacks = SC_SETTING(action, stack);
		const bool is_made = change != SCModifyStatAction::REMOVE;
		if (stat.is_empty() && is_made) {
			action->call(SC_NAME("_warn"), machine, index, (int)SCModifyStatAction::NO_STAT);
			machine->finish(index);
			return;
		}
		if (source.strip_edges().is_empty() && is_made) {
			action->call(SC_NAME("_warn"), machine, index, (int)SCModifyStatAction::NO_SOURCE);
		}
		// The time stands before the change, which can run anybody's code.
		if (seconds > 0 && is_made) {
			SCModifyStatAction::run_out_later(machine, stat, source, seconds);
		} else {
			SCModifyStatAction::forget_time(machine, stat, source);
		}
		switch (change) {
			case SCModifyStatAction::ADD:
				stats_script().call(SC_NAME("add"), machine, stat, source, amount, stacks);
				break;
			case SCModifyStatAction::MULTIPLY:
				stats_script().call(SC_NAME("multiply"), machine, stat, source, amount, stacks);
				break;
			case SCModifyStatAction::REMOVE: stats_script().call(SC_NAME("take_away"), machine, stat, source); break;
			default: break;
		}
		if (machine->still_here()) {
			machine->finish(index);
		}
	}
};

} // namespace

SC_NATIVES(modify_stat) { register_native_action<ModifyStat>("modify_stat"); }
