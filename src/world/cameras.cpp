// Which camera an action means; see the header.
#include "world/cameras.h"

#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/timed_work.h"
#include "sc_native_actions.h"
#include "world/passing.h"

#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

bool is_camera(Node *node) { return Object::cast_to<Camera2D>(node) || Object::cast_to<Camera3D>(node); }

Node *camera_showing_game(SCMachineBase *machine) {
	if (!machine->is_inside_tree()) {
		return nullptr;
	}
	const Viewport *view = machine->get_viewport();
	Node *const flat = view->get_camera_2d(), *const deep = view->get_camera_3d();
	const bool flat_first = is_2d_node(machine_target(machine));
	return deep && !(flat && flat_first) ? deep : flat;
}

/// On a camera that stood alone: how its parent was turned when it began to turn along again.
static const StringName &carried_from() { return SC_NAME("tallowmere_carried_from"); }

static const SCOwnProperty stands_alone(
		"tallowmere_stands_alone", SCOwnProperty::ANYBODYS,
		[](const Object *camera) -> Variant { return static_cast<const Node3D *>(camera)->is_set_as_top_level(); },
		[](Object *object, const Variant &alone) {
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

uint64_t stand_alone(SCMachineBase *machine, int index, Node3D *camera) {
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

bool leads_camera(SCMachineBase *machine, int index, Node *camera, int64_t &lead) {
	// Pairs of a lead and its machine.
	const PackedInt64Array leads = camera->get_meta(SC_NAME("tallowmere_led_by"), PackedInt64Array());
	if (!leads.has(lead)) {
		take_off(lead);
		lead = (int64_t)lasts_with_state(
				machine, index, put_on(camera, SC_NAME("metadata/tallowmere_led_by"), stays(), COVERS));
		remake(lead, [lead, leader = (int64_t)machine->get_instance_id()](const Variant &others) -> Variant {
			PackedInt64Array all = others;
			all.push_back(lead);
			all.push_back(leader);
			return all;
		});
		return true;
	}
	for (int64_t i = leads.size() - 2; leads[i] != lead; i -= 2) {
		const SCMachineBase *other = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(leads[i + 1]));
		if (other && time_goes_by_for(other)) {
			return false;
		}
	}
	return true;
}

void draw_in_its_place(Node *camera) {
	if (!Object::cast_to<Camera2D>(camera)) {
		camera->reset_physics_interpolation();
		return;
	}
	// At the end of the frame, since the same state may still limit or zoom it.
	for (const StringName &method : {SC_NAME("reset_physics_interpolation"), SC_NAME("align"),
				 SC_NAME("reset_smoothing"), SC_NAME("force_update_scroll")}) {
		camera->call_deferred(method);
	}
}

const StringName &placed_before() { return SC_NAME("tallowmere_followed"); }

void jump_along(Node *camera) {
	camera->remove_meta(placed_before());
	draw_in_its_place(camera);
}

const Viewport *view_showing(const Node *node, const Viewport *looked_at) {
	Viewport *own = node->get_viewport();
	if (own == looked_at || looked_at->is_ancestor_of(own)) {
		return own;
	}
	const CanvasItem *item = Object::cast_to<CanvasItem>(node);
	const bool shows_it = item ? !item->get_canvas_layer_node() && looked_at->find_world_2d() == own->find_world_2d()
							   : looked_at->get_camera_3d() && looked_at->find_world_3d() == own->find_world_3d();
	return shows_it ? looked_at : own;
}

Vector2 drawn_point(const CanvasItem *item, const Viewport *view) {
	return item->get_viewport() == view ? item->get_global_transform_with_canvas().get_origin()
										: view->get_canvas_transform().xform(item->get_global_transform().get_origin());
}

Vector3 drawn_place(const Node3D *node) {
	// The engine notes on the node that it was asked.
	return const_cast<Node3D *>(node)->get_global_transform_interpolated().origin;
}

std::optional<Vector2> point_seen_by(const Camera3D *camera, const Vector3 &place) {
	const bool is_beside = camera->get_projection() != Camera3D::PROJECTION_ORTHOGONAL &&
			camera->get_camera_transform().xform_inv(place).z == 0;
	return is_beside ? std::nullopt : std::optional(camera->unproject_position(place));
}

SC_NATIVES(cameras) { register_native_helper("draw_in_its_place", &helper_of<&draw_in_its_place>); }
