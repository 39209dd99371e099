// What Emit Particles does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/effects/emit_particles.h"
#include "world/found_node.h"

#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/cpu_particles3d.hpp>
#include <godot_cpp/classes/gpu_particles2d.hpp>
#include <godot_cpp/classes/gpu_particles3d.hpp>

namespace {

template <typename... Classes>
struct AnyOf {
	static bool takes(Node *node) { return (Object::cast_to<Classes>(node) || ...); }
	/// A node deep below that is of an earlier class wins over a nearer one of a later class.
	static Node *first_below(Node *root) {
		Node *found = nullptr;
		((found = found ? found : first_in_scene<Classes>(root)), ...);
		return found;
	}
};
using Particles = AnyOf<GPUParticles3D, CPUParticles3D, GPUParticles2D, CPUParticles2D>;

struct EmitParticles final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const NodePath path = SC_SETTING(action, particles_path);
		Node *node = path.is_empty() ? machine_target(machine) : machine_node_at(machine, path);
		if (path.is_empty() && !Particles::takes(node)) {
			node = Particles::first_below(node);
		}
		if (!Particles::takes(node)) {
			using K = SCEmitParticlesAction;
			action->call(SC_NAME("_warn_emit"), machine, index,
					(int)(path.is_empty() ? K::NOTHING_AT_SELF : K::NO_PARTICLES), node);
			machine->finish(index);
			return;
		}
		const bool emitting = SC_SETTING(action, emitting);
		if (emitting && SC_SETTING(action, restart)) {
			// This switches them on, too. Done twice, the engine would never tell that they have finished.
			node->call(SC_NAME("restart"));
		} else {
			node->set(SC_NAME("emitting"), emitting);
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(emit_particles) { register_native_action<EmitParticles>("emit_particles"); }
