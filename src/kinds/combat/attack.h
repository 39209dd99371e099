// The Attack kind: a character swings what it is armed with.
#pragma once

#include "kinds/kind.h"

// One swing of the weapon that is worn, or of a fist.
class SCAttackAction : public SCMachineAction {
	SC_KIND(SCAttackAction, SCMachineAction, .uses_run_mode = false, .begins_once = true)

public:
	/// What _warn_attack has words for.
	enum Problem : int { NO_BODY, NO_STRENGTH, NO_AIM };

	StringName slot = "Weapon";
	StringName strength_variable = "strength";
	StringName hurts_group;
	double unarmed_damage = 1.0;
	double unarmed_reach = 0.8;
	StringName hit_event;
	bool show_weapon = true;
	StringName aim_at_variable;

	String _summary() const override;
	void _warn_attack(SCMachineBase *m, int index, int which, Node *body);
};
