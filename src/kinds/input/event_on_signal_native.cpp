// What Event On Signal does while a machine runs.
#include "common/callable.h"
#include "kinds/input/event_on_signal.h"
#include "kinds/shapes.h"

#include <algorithm>

namespace {

/// Hears a signal for one machine and one action, whatever the signal hands over.
class SignalHeard final : public SCCallable {
	uint64_t action_id;

	void run(Object *owner, const Variant **arguments, int argument_count) const override {
		SCMachineBase *machine = Object::cast_to<SCMachineBase>(owner);
		Object *action = ObjectDB::get_instance(action_id);
		if (!machine || !action) {
			return;
		}
		refresh_settings(machine, action);
		const int64_t which = std::clamp<int64_t>(SC_SETTING(action, argument), 1, 8);
		const Variant data = which <= argument_count ? *arguments[which - 1] : Variant();
		const StringName event = SC_SETTING(action, event_name);
		store(machine, SC_SETTING(action, store_argument_in), data);
		if (!event.is_empty() && is_valid()) {
			machine->send_event_from_signal(event, data);
		}
	}

public:
	SignalHeard(SCMachineBase *p_machine, Object *p_action) :
			SCCallable(p_machine, "Event On Signal"), action_id(p_action->get_instance_id()) {}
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
		listen(machine, index, node, signal, Callable(memnew(SignalHeard(machine, action))));
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(event_on_signal) { register_native_action<EventOnSignal>("event_on_signal"); }
