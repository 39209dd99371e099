// The Explosion kind: hurts and throws everything within a radius.
#pragma once

#include "kinds/kind.h"

class SCExplosionAction : public SCMachineAction {
	SC_KIND(SCExplosionAction, SCMachineAction, .physics = true, .uses_run_mode = false,
			.finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_explosion has words for.
	enum Problem : int { NO_CENTER, NO_PLACE, NO_RADIUS };

	NodePath center_path;
	double radius = 6;
	StringName group = "enemies";
	StringName event_name = "HIT";
	double damage = 100;
	double damage_at_edge = 10;
	double push = 10;
	bool walls_shelter = true;
	int64_t walls = 1;
	StringName store_count_in;

	String _summary() const override;
	TypedArray<StringName> _optional_names() const override;
	void _warn_explosion(SCMachineBase *m, int index, int which, Node *center);

private:
	bool is_harmless() const;
};
