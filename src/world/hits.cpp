// Hits nodes; see the header.
#include "world/hits.h"

#include "common/addon_script.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/nodes.h"
#include "sc_machine.h"

#include <godot_cpp/core/object.hpp>

#include <vector>

static SCAddonScript bullets_script("tallowmere_bullets.gd");

Object *hurt_box_of(Node *p_node) { return live_object(bullets_script.call(SC_NAME("_hurt_box_of"), p_node)); }

/// By id, since one event can free the next machine.
static std::vector<uint64_t> machines_to_tell(Node *p_node) {
	std::vector<uint64_t> machines = SCMachine::machines_on(p_node);
	if (machines.empty()) {
		if (const SCMachine *above = SCMachine::machine_of_or_above(p_node)) {
			machines.push_back(above->get_instance_id());
		}
	}
	return machines;
}

void hit(Node *p_node, double p_damage, const StringName &p_event, Node *p_attacker) {
	if (Object *hurt_box = hurt_box_of(p_node)) {
		if (p_damage > 0) {
			hurt_box->call(SC_NAME("take_hit"), p_damage, p_attacker);
		}
		return;
	}
	if (p_event.is_empty()) {
		return;
	}
	const uint64_t attacker = p_attacker ? p_attacker->get_instance_id() : 0;
	SCTelling telling(p_event);
	for (const uint64_t id : machines_to_tell(p_node)) {
		if (SCMachine *machine = node_of<SCMachine>(id)) {
			SCMachineBase::note_sender(p_event, ObjectDB::get_instance(attacker));
			telling.tell_machine(machine, p_damage);
		}
	}
}
