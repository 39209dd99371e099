// What Event On Signal does while a machine runs.
#include "kinds/input/event_on_signal.h"
#include "kinds/shapes.h"
#include "sc_machine.h"

#include <algorithm>
#include <optional>

namespace {

/// Whatever the signal hands over.
class SignalHeard final : public SCHeard {
	/// It tells of a node on its way out of the tree. A child that came below that now would never leave the tree, and the
	/// engine would crash.
	const bool tells_of_leaving;

	void heard(SCMachineBase *machine, Object *action, const Variant **arguments, int argument_count) const override {
		if (argument_count > 0 && SCMachine::would_send_back(machine, *arguments[0], SC_SETTING(action, event_name))) {
			return;
		}
		std::optional<SCBusyParents> busy;
		if (tells_of_leaving) {
			busy.emplace();
		}
		const int64_t which = std::clamp<int64_t>(SC_SETTING(action, argument), 1, 8);
		pass_on(machine, SC_SETTING(action, store_argument_in), SC_SETTING(action, event_name),
				which <= argument_count ? *arguments[which - 1] : Variant());
	}

public:
	SignalHeard(SCMachineBase *p_machine, Object *p_action, const StringName &p_signal) :
			SCHeard(p_machine, p_action, "Event On Signal"),
			tells_of_leaving(p_signal == SC_NAME("tree_exiting") || p_signal == SC_NAME("child_exiting_tree")) {}
};

struct EventOnSignal final : SCListeningAction {
	using enum SCEventOnSignalAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName signal = SC_SETTING(action, signal_name);
		if (!node || !node->has_signal(signal)) {
			action->call(SC_NAME("_warn_signal"), machine, index, (int)(node ? NO_SIGNAL : NO_NODE), node);
			machine->finish(index);
			return;
		}
		listen(machine, index, node, signal, Callable(memnew(SignalHeard(machine, action, signal))));
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(event_on_signal) { register_native_action<EventOnSignal>("event_on_signal"); }
