// What stands between a camera and what it looks at; see the header.
#include "kinds/camera/view_ray.h"

#include "common/names.h"
#include "common/nodes.h"

#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>

SCViewRay::SCViewRay(const Node3D *camera, Node *looked_at) :
		space(space_around(camera)), looked_at(looked_at),
		query(PhysicsRayQueryParameters3D::create(Vector3(), Vector3())), passed(itself(looked_at)) {}

std::optional<Vector3> SCViewRay::blocked_at(const Vector3 &from, const Vector3 &to) {
	if (!space) {
		return {};
	}
	query->set_from(from);
	query->set_to(to);
	for (int part = 0; part < most_parts; part++) {
		query->set_exclude(passed);
		const Dictionary hit = space->intersect_ray(query);
		if (hit.is_empty()) {
			return {};
		}
		Node *collider = live_node(hit[SC_NAME("collider")]);
		const bool is_part = collider && looked_at->is_ancestor_of(collider) &&
				(!only_objects || Object::cast_to<CollisionObject3D>(collider));
		if (!is_part && !Object::cast_to<CharacterBody3D>(collider)) {
			return (Vector3)hit[SC_NAME("position")];
		}
		passed.push_back(hit[SC_NAME("rid")]);
	}
	return {};
}
