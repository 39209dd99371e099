// The conditions about a node: whether it is there, where it stands in the scene tree, and what its properties hold.
#pragma once

#include "kinds/kind.h"

// Is the node still there, in a group, visible?
class SCNodeCondition : public SCMachineCondition {
	SC_CONDITION(SCNodeCondition)

public:
	enum Test : int { EXISTS, IN_GROUP, IS_VISIBLE };

	NodePath node_path;
	StringName node_variable;
	Test test = EXISTS;
	StringName group;

	String _summary() const override;
};

class SCIsChildOfCondition : public SCMachineCondition {
	SC_CONDITION(SCIsChildOfCondition)

public:
	/// What _warn_is_child_of has words for.
	enum Problem : int { NO_PARENT_PICKED, NO_NODE, NO_PARENT };

	NodePath node_path;
	NodePath parent_path;
	bool recursive = true;

	String _summary() const override;
	void _warn_is_child_of(SCMachineBase *m, int which);
};

class SCHasChildOfTypeCondition : public SCMachineCondition {
	SC_CONDITION(SCHasChildOfTypeCondition)

public:
	/// What _warn_has_child_of_type has words for.
	enum Problem : int { NO_NODE, NO_TYPE, NO_SUCH_CLASS };

	NodePath node_path;
	StringName type;
	bool recursive = true;

	String _summary() const override;
	void _warn_has_child_of_type(SCMachineBase *m, int which);
};

// Compares a property of any node, or asks whether it is true.
class SCPropertyCondition : public SCMachineCondition {
	SC_CONDITION(SCPropertyCondition)

public:
	enum Test : int { EQUALS, NOT_EQUALS, GREATER, LESS, IS_TRUE, IS_FALSE };
	/// What _warn_property has words for.
	enum Problem : int { NO_NODE, IS_A_METHOD, NO_SUCH_PROPERTY };

	NodePath node_path;
	StringName property;
	Test test = IS_TRUE;
	Variant value = true;

	String _summary() const override;
	void _warn_property(SCMachineBase *m, int which, Node *node);
};
