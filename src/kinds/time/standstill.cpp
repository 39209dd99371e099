// See the header.
#include "kinds/time/standstill.h"

#include "common/ids.h"
#include "common/nodes.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/window.hpp>

SC_HELPER_CLASS(SCStandstill);

SCStandstill::SCStandstill() {
	set_name("TallowMereStandstill");
	// One that works through a pause doesn't hear of its end.
	set_process_mode(PROCESS_MODE_PAUSABLE);
}

void SCStandstill::begin(SceneTree *p_tree) {
	static uint64_t known = 0;
	Node *standstill = node_of(known);
	if (!standstill || standstill->is_queued_for_deletion()) {
		standstill = memnew(SCStandstill);
		known = standstill->get_instance_id();
		// Now where it can be: an event of the player's comes just before the next step.
		add_child_when_free(p_tree->get_root(), standstill);
	}
	standstill->set_physics_process(true);
}

static void switch_physics(bool p_on) {
	PhysicsServer2D::get_singleton()->set_active(p_on);
	PhysicsServer3D::get_singleton()->set_active(p_on);
}

void SCStandstill::look() {
	const bool is_still = get_physics_process_delta_time() == 0;
	if (is_still || holds_physics) {
		switch_physics(!is_still);
	}
	holds_physics = is_still;
	set_physics_process(is_still || Engine::get_singleton()->get_time_scale() == 0);
}

void SCStandstill::_notification(int p_what) {
	if (p_what == NOTIFICATION_UNPAUSED) {
		look();
	} else if (p_what == NOTIFICATION_EXIT_TREE && holds_physics && !get_tree()->is_paused()) {
		switch_physics(true);
	}
}
