// The Emit Particles kind: dust, sparks, smoke, a burst on a hit.
#pragma once

#include "kinds/kind.h"

// Starts or stops a particle effect.
class SCEmitParticlesAction : public SCMachineAction {
	SC_KIND(SCEmitParticlesAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	/// What _warn_emit has words for.
	enum Problem : int { NOTHING_AT_SELF, NO_PARTICLES };

	NodePath particles_path;
	bool emitting = true;
	bool restart = true;

	String _summary() const override;
	void _warn_emit(SCMachineBase *m, int index, int which, Node *node);
};
