// The conditions about the screen: what shows on it, and what the pointer is over.
#pragma once

#include "kinds/kind.h"

class SCOnScreenCondition : public SCMachineCondition {
	SC_CONDITION(SCOnScreenCondition)

public:
	/// What _warn_on_screen has words for.
	enum Problem : int { NOT_ON_ANY_SCREEN, NO_CAMERA };

	NodePath node_path;
	double margin = 0;

	String _summary() const override;
	void _warn_on_screen(SCMachineBase *m, int which, Node *node);
};

class SCPointerOverUiCondition : public SCMachineCondition {
	SC_CONDITION(SCPointerOverUiCondition)

public:
	String _summary() const override;
};
