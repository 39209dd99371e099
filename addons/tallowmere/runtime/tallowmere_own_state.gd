# What a node has become: where it is and how it moves, what the Data on it say, what it holds, and what it has seen. The
# record of a scene keeps it.
extends RefCounted

const SceneNodes := preload("tallowmere_scene_nodes.gd")

# By property. A car that Drive drives also has a speed and a way of its own.
const MOTION: Array[StringName] = [&"velocity", &"linear_velocity", &"angular_velocity",
		&"metadata/tallowmere_driving_speed", &"metadata/tallowmere_driving_travel",
		&"metadata/tallowmere_driving_left_moving"]


static func note(node: Node, about: Dictionary, scene: Node) -> void:
	if has_place(node):
		about.place = _place_of(node)
	if _can_move(node):
		about.motion = {}
		for property in MOTION:
			if node.get(property) != null:
				about.motion[property] = node.get(property)
	elif node is SCDataNode and node.data and node.data.definition:
		about.fields = {}
		for field in node.data.definition.field_names():
			var value = node.get_field(field)
			if not SCMachineBase.native_helper(&"save_game_holds_an_object", [value]):
				about.fields[field] = value
	elif node is SCInventory:
		about.held = node.copied_stacks()
		if node.worn_by:
			about.worn_by = String(node.worn_by)
	elif node is SCPerception:
		about.memories = node.memories(scene)


static func has_place(node: Node) -> bool:
	return node is Node2D or node is Node3D


static func _can_move(node: Node) -> bool:
	return node is CharacterBody2D or node is CharacterBody3D or node is RigidBody2D or node is RigidBody3D


# Below whoever it stands under. What is carried will stand upright where it is now.
static func _place_of(node: Node) -> Variant:
	if not SceneNodes.is_carried(node):
		return SCMachineBase.native_helper(&"transform_at_rest", [node])
	var place = node.global_transform
	if node is Node3D:
		var upright := Basis.from_euler(Vector3(0, place.basis.get_euler().y, 0))
		place.basis = upright * Basis.from_scale(place.basis.get_scale())
	var above := SceneNodes.parent_of(node)
	var is_alike: bool = above is Node3D if node is Node3D else above is Node2D
	return above.global_transform.affine_inverse() * place if is_alike else place


# Players may have changed what comes out of a file. A field takes only what fits. Machines that are back in their states
# look around anew, and may carry something again.
static func put_back(node: Node, about: Dictionary, scene: Node, machines_are_back: bool) -> void:
	if not SceneNodes.is_carried(node):
		put_in_place(node, about)
	if _can_move(node) and about.has("motion"):
		for property in MOTION:
			var value = about.motion.get(property)
			var now = node.get(property)
			if value != null and (now == null or typeof(now) == typeof(value)):
				node.set(property, value)
	elif node is SCDataNode and about.has("fields"):
		for field in about.fields:
			node.set_field(str(field), about.fields[field])
	elif node is SCInventory and about.has("held"):
		node.replace_with(about.held)
		node.worn_by = NodePath(about.get("worn_by", ""))
	elif node is SCPerception and about.has("memories") and not machines_are_back:
		node.recall(about.memories, scene)


static func put_in_place(node: Node, about: Dictionary) -> void:
	if has_place(node) and typeof(about.get("place")) == typeof(node.transform):
		SCMachineBase.native_helper(&"put_at_rest", [node, about.place])
