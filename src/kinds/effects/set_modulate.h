// The Set Modulate kind: the colour that something drawn is seen through.
#pragma once

#include "kinds/kind.h"

// Tints or fades something drawn, at once or over time.
class SCSetModulateAction : public SCMachineAction {
	SC_KIND(SCSetModulateAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	enum Property : int { MODULATE, SELF_MODULATE };
	enum Change : int { ALL, COLOR, ALPHA };
	/// What _warn_modulate has words for.
	enum Problem : int { HAS_NO_COLOUR, NOTHING_TO_TINT };

	NodePath node_path;
	Property property = MODULATE;
	Change change = ALL;
	Color color = Color(1, 0.35f, 0.35f);
	double alpha = 1;
	double duration = 0;
	int64_t curve = 0;
	int64_t easing = 0;
	bool wait_for_end = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_modulate(SCMachineBase *m, int index, int which, Node *named);

	static bool can_tint(Node *node);
};
