// When there are several in one world, the first in the tree counts.
#include <godot_cpp/classes/world_environment.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world3d.hpp>

// Decides which environment a 3D world shows. Nodes in the tree stand in one group, and whenever
// one enters, leaves or gets another environment, the group is searched afresh for the first node
// of the same world.
ENGINE_CLASS(WorldEnvironment)

namespace godot {

static const StringName &those_in_the_tree() {
	static const StringName group("_world_environments");
	return group;
}

void WorldEnvironment::_notification(int p_what) {
	if (p_what == NOTIFICATION_ENTER_TREE) {
		add_to_group(those_in_the_tree());
		update_world();
	} else if (p_what == NOTIFICATION_EXIT_TREE) {
		// Has to leave the group before the search, or the search could find this node again and
		// keep its environment in the world.
		remove_from_group(those_in_the_tree());
		update_world();
	}
}

void WorldEnvironment::update_world() {
	const Ref<World3D> world = get_viewport()->find_world_3d();
	if (world.is_null()) {
		return;
	}
	const TypedArray<Node> all = get_tree()->get_nodes_in_group(those_in_the_tree());
	for (int i = 0; i < all.size(); i++) {
		const WorldEnvironment *one = cast_to<WorldEnvironment>(all[i]);
		if (one && one->get_viewport()->find_world_3d() == world) {
			// The first node counts even if its environment is null; later ones aren't asked.
			world->set_environment(one->get_environment());
			return;
		}
	}
	// No node is left for this world, so the old environment must not stay.
	world->set_environment(nullptr);
}

void WorldEnvironment::set_environment(const Ref<Environment> &p_environment) {
	environment = p_environment;
	if (is_inside_tree()) {
		update_world();
	}
}
Ref<Environment> WorldEnvironment::get_environment() const { return environment; }

void WorldEnvironment::_bind_methods() { BIND_VALUE(environment, PROPERTY_HINT_RESOURCE_TYPE, "Environment"); }

} // namespace godot
