// The Run Template kind: runs another template inside its state, on the same node.
#pragma once

#include "design/template.h"
#include "kinds/kind.h"

class SCRunTemplateAction : public SCMachineAction {
	SC_KIND(SCRunTemplateAction, SCMachineAction, .uses_run_mode = false)

public:
	/// What _warn_run_template has words for.
	enum Problem : int { NO_TEMPLATE, NO_TARGET, INSIDE_ITSELF, AGAIN_AND_AGAIN };

	Ref<SCMachineTemplate> design;
	TypedArray<StringName> shared_variables;
	StringName done_event = "Done";

	String _summary() const override;
	void _warn_run_template(SCMachineBase *m, int index, int which);

private:
	String template_display_name() const { return design.is_valid() ? design->display_name : String(); }
};
