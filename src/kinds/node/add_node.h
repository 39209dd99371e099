// The Add Node kind: a new node of a kind that the designer names.
#pragma once

#include "kinds/kind.h"

class SCAddNodeAction : public SCMachineAction {
	SC_KIND(SCAddNodeAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS,
			.works_after_finishing = When::NEVER)

public:
	/// What _warn_add has words for.
	enum Problem : int { NO_TYPE, NO_PARENT, NO_SUCH_CLASS, CANNOT_MAKE };

	StringName type;
	NodePath parent_path;
	String node_name;
	StringName store_in;

	/// What is wrong with a typed name, as a part of a sentence; empty when nothing is.
	static String type_problem(const String &type);
	/// Why no node of the class can be made.
	static String why_not(const StringName &kind);

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_add(SCMachineBase *m, int index, int which, const StringName &kind);
};
