// The kinds that drive an AnimationTree: Set Tree Parameter and Travel To.
#pragma once

#include "kinds/kind.h"

class SCSetTreeParameterAction : public SCMachineAction {
	SC_KIND(SCSetTreeParameterAction, SCMachineAction, .every_frame_at_first = true)

public:
	enum Kind : int { FLOAT, VECTOR2, BOOL, ONE_SHOT };
	enum Request : int { FIRE, ABORT, FADE_OUT };
	/// What _warn_tree has words for.
	enum Problem : int { NO_TREE, NO_PARAMETER, NOT_A_BOOL, NOT_A_VECTOR, NOT_A_NUMBER };

	NodePath tree_path;
	StringName parameter = "blend_position";
	Kind kind = FLOAT;
	double value = 0;
	StringName value_variable;
	Vector2 direction;
	StringName direction_variable;
	bool condition = true;
	Request request = FIRE;
	bool wait_for_end = false;
	double smoothing = 0;

	String _summary() const override;
	bool _uses_run_mode() const override;
	bool _finishes_as_it_starts() const override;
	bool _works_after_finishing() const override;
	void _warn_tree(SCMachineBase *m, int index, int which, Node *tree, const Variant &held);
	/// The kind for a parameter with this path and value, for the editor.
	static Kind kind_for(const String &path, const Variant &held);

protected:
	void _validate_property(PropertyInfo &p_property) const;
};
VARIANT_ENUM_CAST(SCSetTreeParameterAction::Kind);

class SCTravelToAction : public SCMachineAction {
	SC_KIND(SCTravelToAction, SCMachineAction, .uses_run_mode = false, .works_after_finishing = When::NEVER)

public:
	/// What _warn_travel has words for.
	enum Problem : int { NO_TREE, NO_STATE_MACHINE, NO_STATE_PICKED, NO_SUCH_STATE };

	NodePath tree_path;
	StringName state_machine = "StateMachine";
	StringName animation_state;
	bool restart_if_playing = false;
	bool wait_for_arrival = false;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	void _warn_travel(SCMachineBase *m, int index, int which, Node *node);
};
