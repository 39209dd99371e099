// The Expression kind: works out a formula that the designer types in one line.
#pragma once

#include "design/template.h"
#include "design/variable.h"
#include "kinds/kind.h"

class SCExpressionAction : public SCMachineAction {
	SC_KIND(SCExpressionAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	String formula;
	StringName store_in;

	/// What the formula gives with the variables that a design starts with; nil when it gives nothing.
	Variant answer_with(const Ref<SCMachineTemplate> &design) const;

	String _summary() const override;
	PackedStringArray _variables_read() const override;

	void _warn_no_formula(SCMachineBase *m, int index);
	void _warn_no_store(SCMachineBase *m, int index);
	void _warn_cannot_read(SCMachineBase *m, int index, const String &wrong);
	void _warn_could_not(SCMachineBase *m, int index, const String &error);
	void _warn_wrong_kind(SCMachineBase *m, int index, const Variant &answer, const Variant &now);
};
