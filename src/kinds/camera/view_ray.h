// What stands between a camera and what it looks at. The own parts of what it looks at, such as a weapon or a hit box, are
// looked through, and so are characters: one who runs past would make the view jump.
#pragma once

#include "world/physics_queries.h"

#include <optional>

class SCViewRay {
	/// Null outside of the tree: nothing is in the way there.
	PhysicsDirectSpaceState3D *const space;
	Node *const looked_at;
	const Ref<PhysicsRayQueryParameters3D> query;
	/// What the rays have learnt to pass through.
	TypedArray<RID> passed;

public:
	/// How many parts a ray may pass through; what has more is no obstacle at all.
	int most_parts = 32;
	/// Only bodies and areas are looked through, and not what else has a shape, such as a GridMap.
	bool only_objects = false;

	SCViewRay(const Node3D *camera, Node *looked_at);
	void pass_through(Node *node) { passed.append_array(itself(node)); }

	/// Where the way between the two places is blocked first.
	std::optional<Vector3> blocked_at(const Vector3 &from, const Vector3 &to);
};
