// The Run Template kind; see the header.
#include "kinds/machine/run_template.h"

void SCRunTemplateAction::_bind_methods() {
	using K = SCRunTemplateAction;
	about<K>("Run another template inside this state, on the same node, for as long as the state runs. Build a "
			 "behaviour once, such as \"open a door\" or \"take a hit\", and use it from many templates. The state "
			 "carries on once the other template reaches a state marked as an end state, or when it sends the Done "
			 "event, and leaving the state stops it. Variables named below are handed to it as it starts and taken "
			 "back when it ends.");
	setting<&K::design>("template", resource("SCMachineTemplate"), "The template to run.");
	setting<&K::shared_variables>(list_of(Variant::STRING_NAME),
			"Variables this machine hands to the other template as it starts, and takes back from it when it ends, by "
			"the same names in both.");
	setting<&K::done_event>("An event the other template sends to say it is done, as well as reaching an end state. "
							"Empty waits for an end state only.");
	ClassDB::bind_method(D_METHOD("_warn_run_template", "m", "index", "which"), &K::_warn_run_template);
}

String SCRunTemplateAction::_summary() const {
	if (design.is_null()) {
		return "Pick a template to run";
	}
	const String name = template_display_name();
	return vformat("Run %s", name.is_empty() ? design->get_path().get_file().get_basename() : name);
}

void SCRunTemplateAction::_warn_run_template(SCMachineBase *m, int index, int which) {
	if (which == NO_TEMPLATE) {
		complain(m, index,
				" has no Template picked, so nothing runs and the state carries on at once. Pick the template to run.");
		return;
	}
	if (which == AGAIN_AND_AGAIN) {
		complain(m, index,
				" began again and again in one frame, and so did others, so this machine has stopped. The template "
				"that it runs sends an event that leads back into this state. Send that event to fewer machines, or "
				"put a Wait before it.");
		return;
	}
	const char *text = which == INSIDE_ITSELF
			? " would run %s inside itself again and again without end, so nothing runs and the state carries on at "
			  "once. Pick another template to run."
			: "this Machine has no node to work on, so %s has nothing to run on and the state carries on at once.";
	const String name = template_display_name();
	complain(m, index, text, name.is_empty() ? String("the template") : name);
}
