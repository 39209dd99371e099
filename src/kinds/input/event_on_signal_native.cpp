// What Event On Signal does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/input/event_on_signal.h"
#include "sc_machine.h"
#include "world/input.h"
#include "world/known_touches.h"

#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>

namespace {

/// Whatever the signal hands over.
void tell_of_signal(SCMachineBase *machine, Object *action, const SCCalledWith &told) {
	const StringName signal = SC_SETTING(action, signal_name);
	Node *node = node_for_path(machine, SC_SETTING(action, node_path));
	if (told.count > 0 &&
			(SCMachine::would_send_back(machine, told[0], SC_SETTING(action, event_name)) ||
					!is_news(machine, node, signal, told[0]))) {
		return;
	}
	use_press_of_control(machine, node, signal);
	const int64_t which = std::clamp<int64_t>(SC_SETTING(action, argument), 1, 8);
	// A clip or a Timer that was started here.
	const bool is_an_end =
			signal == SC_NAME("finished") || signal == SC_NAME("animation_finished") || signal == SC_NAME("timeout");
	// A child that came now below a node on its way out would never leave the tree, and the engine would crash.
	const SCBusyParents busy(tells_of_leaving_tree(signal, told[0]));
	pass_on(machine, SC_SETTING(action, store_argument_in), SC_SETTING(action, event_name),
			name_as_text(told[(int)which - 1]), is_an_end ? SCLedBy::ITS_END : SCLedBy::OTHERS);
}

struct EventOnSignal final : SCListeningAction {
	using enum SCEventOnSignalAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName signal = SC_SETTING(action, signal_name);
		if (node && node->has_signal(signal)) {
			listen(machine, index, node, signal, when_heard(machine, action, "Event On Signal", tell_of_signal));
		} else {
			action->call(SC_NAME("_warn_signal"), machine, index, (int)(node ? NO_SIGNAL : NO_NODE), node);
		}
		if (!node && machine->is_inside_tree()) {
			wait_for_node(machine, action, index);
		}
		machine->finish(index);
	}

private:
	/// A script may have taken it out for now, such as the battle while the map is shown.
	static void wait_for_node(SCMachineBase *machine, Object *action, int index) {
		const auto look = [memory = machine->slot(index)](SCMachineBase *waiting, Object *heard, const Variant &added) {
			Node *node = node_for_path(waiting, SC_SETTING(heard, node_path));
			const StringName signal = SC_SETTING(heard, signal_name);
			if (node && node == live_node(added) && node->has_signal(signal)) {
				stop_listening(memory);
				listen(memory, node, signal, when_heard(waiting, heard, "Event On Signal", tell_of_signal));
			}
		};
		listen(machine, index, machine->get_tree(), SC_NAME("node_added"),
				when_heard(machine, action, "Event On Signal: its node", look));
	}
};

} // namespace

SC_NATIVES(event_on_signal) { register_native_action<EventOnSignal>("event_on_signal"); }
