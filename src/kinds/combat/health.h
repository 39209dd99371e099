// The kinds that change somebody's health through their Hurt Box: Heal and Hurt.
#pragma once

#include "kinds/kind.h"

// Gives health back.
class SCHealAction : public SCMachineAction {
	SC_KIND(SCHealAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_heal has words for.
	enum Problem : int { NO_TARGET, NO_HURT_BOX, NO_AMOUNT, NO_HEALTH, BEATEN, NO_MAX };

	NodePath target_path;
	double amount = 1.0;
	StringName healed_event = "HEALED";
	bool revives = false;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_heal(SCMachineBase *m, int index, int which, Node *target, const StringName &health);
};

// Takes health off, as a hit does.
class SCHurtAction : public SCMachineAction {
	SC_KIND(SCHurtAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_hurt has words for.
	enum Problem : int { NO_TARGET, NO_HURT_BOX, NO_DAMAGE };

	NodePath target_path;
	double damage = 1.0;
	NodePath attacker_path;
	double knockback = 1.0;

	String _summary() const override;
	void _warn_hurt(SCMachineBase *m, int index, int which, Node *target);
};
