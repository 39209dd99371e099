// The Event On Signal kind; see the header.
#include "kinds/input/event_on_signal.h"

#include "sc_machine_base.h"
#include "world/origins.h"

void SCEventOnSignalAction::_bind_methods() {
	using K = SCEventOnSignalAction;
	about<K>("Send an event when any node's signal fires, such as a button pressed, a body entering an area or a timer "
			 "finishing. It can also keep one of the values the signal hands over in a variable. To click on an Area2D "
			 "or a body, take Touch Gesture, with Must Start On It: input_event comes with each move of the mouse, "
			 "too. Or take a TextureButton, and pressed.");
	setting<&K::node_path>("The node whose signal to listen to. Leave empty for Self, the node this Machine works on.");
	setting<&K::signal_name>("The signal's name, for example \"body_entered\" or \"pressed\".");
	setting<&K::event_name>(
			"The event sent when the signal fires. Empty sends none, for a signal only kept in a variable.");
	setting<&K::store_argument_in>("Store what the signal hands over in this variable. Empty stores nothing.");
	setting<&K::argument>(range("1,10,1,or_greater,hide_slider"),
			"Which of the values the signal hands over is stored and sent with the event, counting from 1 for the "
			"first. A 3D body's input event hands over the camera first and the click second.");
	ClassDB::bind_method(D_METHOD("_warn_signal", "m", "index", "which", "node"), &K::_warn_signal);
}

bool SCEventOnSignalAction::_tells_of_anothers_death(SCMachineBase *m) const {
	const Node *node = event_name == SC_NAME("DIED") ? node_for_path(m, node_path) : nullptr;
	return node && !node->is_ancestor_of(m) && is_own_script(Object::cast_to<Script>(live_object(node->get_script())));
}

String SCEventOnSignalAction::_summary() const {
	if (signal_name.is_empty()) {
		return "Pick a signal to listen for";
	}
	const String node = name_in_line(node_path, "");
	const String heard = node.is_empty() || node == "." ? String(signal_name) : vformat("%s's %s", node, signal_name);
	if (event_name.is_empty() && !store_argument_in.is_empty()) {
		return vformat("%s goes into %s", heard, store_argument_in);
	}
	return vformat("%s sends %s", heard, name_or_pick_one(event_name));
}

void SCEventOnSignalAction::_warn_signal(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NO_NODE) {
		complain(m, index, "%s points at nothing, so nothing is heard before it is there. Pick the node under Node.",
				name_in_line(node_path, "Self"));
	} else if (node) {
		complain(m, index,
				"%s has no signal called \"%s\", so nothing is heard. Pick one from the list beside Signal Name.",
				node->get_name(), signal_name);
	}
}
