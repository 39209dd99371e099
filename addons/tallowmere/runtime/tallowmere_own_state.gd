# What a node has become beyond its place: how a body moves, what the Data on it say, and which nodes and resources a
# machine knows. The record of a scene keeps it.
extends RefCounted

const ProjectFiles := preload("tallowmere_project_files.gd")

# What a machine's actions have to know again when it comes back; see kept_memory.h.
const KEPT_MEMORIES := &"tallowmere_kept_memories"

# By property. A car that Drive drives also has a speed and a way of its own.
const MOTION: Array[StringName] = [&"velocity", &"linear_velocity", &"angular_velocity",
		&"metadata/tallowmere_driving_speed", &"metadata/tallowmere_driving_travel",
		&"metadata/tallowmere_driving_left_moving"]


# `everybody` is who is in the scene, by their paths.
static func note(node: Node, about: Dictionary, everybody: Dictionary) -> void:
	if _can_move(node):
		about.motion = {}
		for property in MOTION:
			if node.get(property) != null:
				about.motion[property] = node.get(property)
	if node is SCDataNode and node.data and node.data.definition:
		about.fields = {}
		for field in node.data.definition.field_names():
			var value = node.get_field(field)
			if not SCMachineBase.native_helper(&"save_game_holds_an_object", [value]):
				about.fields[field] = value
	if about.has("values"):
		_note_known(node, about, everybody)
		about.kept = node.get_meta(KEPT_MEMORIES, {}).duplicate(true)


# Variable -> path, or what a resource is found by.
static func _note_known(machine: Node, about: Dictionary, everybody: Dictionary) -> void:
	about.nodes = {}
	about.resources = {}
	for variable in machine.values:
		var value = machine.values[variable]
		if not is_instance_valid(value) or machine.is_global_value(variable):
			continue
		var path = everybody.find_key(value)
		if path != null:
			about.nodes[variable] = path if path else "."
		elif value is Resource and ProjectFiles.noted(value):
			about.resources[variable] = ProjectFiles.noted(value)


# What a machine knew, with those nodes and resources that are there.
static func values_for(machine: Node, about: Dictionary, scene: Node) -> Dictionary:
	var values: Dictionary = about.values.duplicate()
	# Actions may have kept something for themselves since. What the game's maker has added to the machine stays.
	var in_design: Array = machine.variables.map(func(variable): return variable.name)
	for variable in machine.values:
		var is_new: bool = not (values.has(variable) or variable in in_design or machine.is_global_value(variable))
		if is_new and not SCMachineBase.native_helper(&"save_game_holds_an_object", [machine.values[variable]]):
			values[variable] = null
	var resources = about.get("resources")
	for variable in resources if resources is Dictionary else {}:
		var resource := ProjectFiles.find(resources[variable])
		if resource:
			values[variable] = resource
	var paths = about.get("nodes")
	for variable in paths if scene and paths is Dictionary else {}:
		var node = scene.get_node_or_null(paths[variable]) if paths[variable] is String else null
		if node:
			values[variable] = node
	return values


# Players may have changed what comes out of a file. A field takes only what fits.
static func put_back(node: Node, about: Dictionary) -> void:
	if _can_move(node) and about.get("motion") is Dictionary:
		for property in MOTION:
			var value = about.motion.get(property)
			var now = node.get(property)
			if value != null and (now == null or typeof(now) == typeof(value)):
				node.set(property, value)
	if node is SCDataNode and about.get("fields") is Dictionary:
		for field in about.fields:
			node.set_field(str(field), about.fields[field])


static func _can_move(node: Node) -> bool:
	return node is CharacterBody2D or node is CharacterBody3D or node is RigidBody2D or node is RigidBody3D
