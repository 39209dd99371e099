// See the header.
#include "design/transition.h"

#include "design/inspector.h"
#include "design/settings.h"
#include "sc_action.h"

StringName SCMachineTransition::finished_event() { return SC_NAME("FINISHED"); }

String SCMachineTransition::_to_string() const {
	return vformat("%s -> %s", event.is_empty() ? String("(nothing)") : vformat("on %s", event),
			to_state.is_empty() ? String("(nowhere)") : String(to_state));
}

void SCMachineTransition::_validate_property(PropertyInfo &p_property) const {
	if (SCMachineAction::is_plumbing(p_property.name) || p_property.name == SC_NAME("graph_position")) {
		hide_from_inspector(p_property);
	}
}

void SCMachineTransition::_bind_methods() {
	using K = SCMachineTransition;
	core_setting<&K::event>();
	core_setting<&K::to_state>();
	core_setting<&K::store_data_in>();
	core_setting<&K::graph_position>();
	ClassDB::bind_static_method(get_class_static(), D_METHOD("finished_event"), &K::finished_event);
}
