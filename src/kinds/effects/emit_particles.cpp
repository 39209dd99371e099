// The Emit Particles kind; see the header.
#include "kinds/effects/emit_particles.h"

void SCEmitParticlesAction::_bind_methods() {
	using K = SCEmitParticlesAction;
	about<K>("Start or stop a particle effect, such as dust, sparks, smoke or a burst on a hit.");
	setting<&K::particles_path>(
			"The particles node. Leave empty for Self when it is one, or the first particles node under Self.");
	setting<&K::emitting>("On starts them, off stops them.");
	setting<&K::restart>("Restart a one-shot burst from the beginning.");
	ClassDB::bind_method(D_METHOD("_warn_emit", "m", "index", "which", "node"), &K::_warn_emit);
}

String SCEmitParticlesAction::_summary() const {
	return vformat(emitting ? "Start %s" : "Stop %s", name_in_line(particles_path, "the particles"));
}

void SCEmitParticlesAction::_warn_emit(SCMachineBase *m, int index, int which, Node *node) {
	if (which == NOTHING_AT_SELF) {
		Node *self = machine_target(m);
		complain(m, index,
				"there is no particles node on %s or under it. Add a GPUParticles2D, CPUParticles2D or a 3D one, or "
				"pick it under Particles.",
				self ? name_of(self) : String("the node"));
		return;
	}
	complain(m, index,
			"%s is not a particles node, so nothing was emitted. Pick a GPUParticles or CPUParticles node under "
			"Particles.",
			node ? name_of(node) : String("the node picked"));
}
