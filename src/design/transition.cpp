// See the header.
#include "design/transition.h"

#include "design/inspector.h"
#include "design/settings.h"
#include "design/shown_design.h"
#include "sc_action.h"

StringName SCMachineTransition::finished_event() { return SC_NAME("FINISHED"); }

String SCMachineTransition::in_words(const StringName &p_event, const StringName &p_to_state) {
	return vformat("%s -> %s", p_event.is_empty() ? String("(nothing)") : vformat("on %s", p_event),
			p_to_state.is_empty() ? String("(nowhere)") : String(p_to_state));
}

void SCMachineTransition::_validate_property(PropertyInfo &p_property) const {
	if (SCMachineAction::is_plumbing(p_property.name) || p_property.name == SC_NAME("graph_position")) {
		hide_from_inspector(p_property);
	}
	leave_out_given_name(this, p_property);
	offer_names(p_property);
}

void SCMachineTransition::_bind_methods() {
	using K = SCMachineTransition;
	core_setting<&K::event>();
	core_setting<&K::to_state>();
	core_setting<&K::store_data_in>();
	core_setting<&K::graph_position>();
	ClassDB::bind_static_method(get_class_static(), D_METHOD("finished_event"), &K::finished_event);
}
