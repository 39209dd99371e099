// The kinds that change the properties of any node.
#pragma once

#include "kinds/kind.h"

// Sets a property of a node, or a value inside one.
class SCSetPropertyAction : public SCMachineAction {
	SC_KIND(SCSetPropertyAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_set has words for.
	enum Problem : int { NO_NODE, NO_PROPERTY, NUMBER_FOR_COLOR, DID_NOT_TAKE };

	NodePath node_path;
	StringName property;
	Variant value = true;

	/// The types whose every part a single number can fill.
	static TypedArray<int64_t> parts();

	String _summary() const override;
	void _read_variables(SCMachineBase *machine) override;
	void _warn_set(SCMachineBase *m, int index, int which, Node *node, const Variant &now, const Variant &wanted);
};

// Eases a property of a node to a value.
class SCTweenPropertyAction : public SCMachineAction {
	SC_KIND(SCTweenPropertyAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER,
			.needs_every_tick = When::NEVER)

public:
	/// What _warn_tween has words for.
	enum Problem : int { NO_NODE, DOES_NOT_FIT, CANNOT_EASE };

	NodePath node_path;
	StringName property = "position";
	Variant to = Vector3();
	bool relative = false;
	double duration = 1.0;
	int64_t curve = 1;
	int64_t easing = 0;
	bool wait_for_end = true;

	String _summary() const override;
	bool _finishes_as_it_starts() const override { return duration <= 0 && is_typed_in("duration"); }
	/// now: what the property holds.
	void _warn_tween(SCMachineBase *m, int index, int which, Node *node, const Variant &now);
};
