# A character's Perception: put it below the body that is to see and hear.
extends Node


# Whether nothing on the mask's layers stands between two places, Vector2 or Vector3. What is seen and who looks don't
# stand in their own way, and neither does a body that a marker is in.
static func line_is_clear(
		viewer: Node, from: Variant, to: Variant, other: Node, mask: int, ignored: Array = []) -> bool:
	var left_out: Array[RID] = []
	left_out.assign(ignored)
	for end in [viewer, other]:
		left_out.append_array(_bodies_of(end))
	var hit := _first_between(viewer, from, to, mask, left_out)
	if hit.is_empty():
		return true
	# Looking back from inside of something, it isn't there.
	var has_body := other is PhysicsBody2D or other is PhysicsBody3D
	return not has_body and _first_between(viewer, to, hit.position, mask, left_out).is_empty()


# A body or an area, and those that hang directly on it.
static func _bodies_of(node: Node) -> Array[RID]:
	var bodies: Array[RID] = []
	if node is CollisionObject2D or node is CollisionObject3D:
		bodies.append(node.get_rid())
		for part in node.get_children():
			if part is CollisionObject2D or part is CollisionObject3D:
				bodies.append(part.get_rid())
	return bodies


static func _first_between(viewer: Node, from: Variant, to: Variant, mask: int, left_out: Array[RID]) -> Dictionary:
	var view := viewer.get_viewport()
	if view and from is Vector3 and to is Vector3:
		var query := PhysicsRayQueryParameters3D.create(from, to, mask, left_out)
		return view.find_world_3d().direct_space_state.intersect_ray(query)
	if view and from is Vector2 and to is Vector2:
		var query := PhysicsRayQueryParameters2D.create(from, to, mask, left_out)
		return view.find_world_2d().direct_space_state.intersect_ray(query)
	# Nothing of one world stands in the way in the other.
	return {}
