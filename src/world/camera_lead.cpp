// How an action leads a camera; see the header.
#include "world/camera_lead.h"

#include "common/by_object.h"
#include "common/ids.h"
#include "common/names.h"
#include "common/timed_work.h"
#include "world/passing.h"

#include <godot_cpp/classes/camera2d.hpp>

#include <algorithm>
#include <vector>

// ---- Who leads ----

namespace {

struct Lead {
	/// Changes nothing, but ends with the state.
	uint64_t change;
	uint64_t machine;

	bool is_at_work() const {
		const SCMachineBase *leader = is_on(change) ? node_of<SCMachineBase>(machine) : nullptr;
		return leader && time_goes_by_for(leader);
	}
};

/// For each camera, the last to come at the end.
SCByObject<std::vector<Lead>> all_leads;

} // namespace

bool leads_camera(SCMachineBase *machine, int index, Node *camera, int64_t &lead) {
	std::vector<Lead> &leads = all_leads.of(camera->get_instance_id());
	const auto own =
			std::find_if(leads.begin(), leads.end(), [&](const Lead &each) { return each.change == (uint64_t)lead; });
	if (own != leads.end() && is_on(own->change)) {
		return std::none_of(own + 1, leads.end(), [](const Lead &each) { return each.is_at_work(); });
	}
	take_off((uint64_t)lead);
	lead = (int64_t)lasts_with_state(
			machine, index, put_on(camera, SC_NAME("metadata/tallowmere_led"), stays(), COVERS));
	std::erase_if(leads, [](const Lead &each) { return !is_on(each.change); });
	leads.push_back({(uint64_t)lead, machine->get_instance_id()});
	return true;
}

// ---- What it is below ----

/// On a camera that stood alone: how its parent was turned when it began to turn along again.
static const StringName &carried_from() { return SC_NAME("tallowmere_carried_from"); }

/// In 2D the engine keeps a node's transform instead of its place.
static void set_alone(Camera2D *camera, bool alone) {
	if (camera->is_set_as_top_level() != alone) {
		const Transform2D place = camera->get_global_transform();
		camera->set_as_top_level(alone);
		camera->set_global_transform(place);
		camera->reset_physics_interpolation();
	}
}

static const SCOwnProperty stands_alone(
		"tallowmere_stands_alone", SCOwnProperty::ANYBODYS,
		[](const Object *camera) -> Variant {
			const Camera2D *flat = Object::cast_to<Camera2D>(camera);
			return flat ? flat->is_set_as_top_level() : static_cast<const Node3D *>(camera)->is_set_as_top_level();
		},
		[](Object *object, const Variant &alone) {
			if (Camera2D *flat = Object::cast_to<Camera2D>(object)) {
				set_alone(flat, alone);
				return;
			}
			Node3D *camera = static_cast<Node3D *>(object);
			if (camera->is_set_as_top_level() == (bool)alone) {
				return;
			}
			camera->set_as_top_level(alone);
			if (const Node3D *parent = Object::cast_to<Node3D>(camera->get_parent())) {
				if (!alone) {
					// Outside of the tree it keeps its transform, as if its parent had never turned.
					camera->set_meta(carried_from(),
							parent->is_inside_tree() ? Variant(parent->get_global_basis().orthonormalized())
													 : Variant());
				}
				// Its transform is seen from somewhere else now, and nothing leads there from the last one.
				camera->reset_physics_interpolation();
			}
		});

uint64_t stand_alone(SCMachineBase *machine, int index, Node *camera) {
	return lasts_with_state(machine, index, put_on(camera, SC_NAME("tallowmere_stands_alone"), becomes(true), COVERS));
}

void turn_back(Node3D *camera, const Node3D *followed, const Vector3 &offset) {
	const Node3D *parent = Object::cast_to<Node3D>(camera->get_parent());
	if (!parent || !followed->is_ancestor_of(camera) || camera->is_set_as_top_level()) {
		return;
	}
	const auto away_from = [](const Node3D *node) { return node->get_global_basis().orthonormalized().inverse(); };
	Basis turn;
	if (camera->has_meta(carried_from())) {
		turn = (Basis)camera->get_meta(carried_from()) * away_from(parent);
	} else {
		// In a level that is turned as a whole, the offset may have been chosen for that.
		const Vector3 place = camera->get_global_position() - followed->get_global_position();
		const Basis back = away_from(followed);
		turn = back.xform(place).distance_to(offset) < place.distance_to(offset) ? back : Basis();
	}
	if (!turn.is_equal_approx(Basis())) {
		camera->set_global_basis(turn * camera->get_global_basis());
	}
}
