# Takes the values of machines from one scene to the next.
#
# Before a scene goes, `leave` notes what the machines with a template that carries over hold. When a machine with the
# same template starts in the next scene, it claims that record. What nobody has claimed goes when that scene is left.
extends RefCounted

const ARRIVED_RECORD := &"tallowmere_arrived_record"

# Template -> records that wait to be claimed. Held as a key, the template is the same one in the next scene.
static var _waiting := {}
# The same as it was when the running scene came, for starting it again.
static var _arrived := {}


# Whether anybody goes on from the scene.
static func leave(scene: Node) -> bool:
	_waiting.clear()
	keep(carried_in(scene))
	_arrived = _waiting.duplicate(true)
	return is_waiting()


# The scene is started again: everybody arrives as the first time, also who has died since.
static func arrive_again() -> void:
	_waiting = _arrived.duplicate(true)


static func keep(machines: Array) -> void:
	for machine in machines:
		var template: Resource = machine.template
		if template and template.carries_over:
			var records: Array = _waiting.get_or_add(template, [])
			records.append({"name": _name_of(machine), "values": machine.values.duplicate(true)})


# Each machine asks as it starts.
static func is_waiting() -> bool:
	SCQuests.look_again_if_new_frame()
	return not _waiting.is_empty()


# The record of the node with the same name comes first, then whichever is left.
static func claim(machine: Node) -> Dictionary:
	var records: Array = _waiting.get(machine.template, [])
	if records.is_empty():
		return {}
	var chosen: Dictionary = records[0]
	for record in records:
		if record.name == _name_of(machine):
			chosen = record
			break
	records.erase(chosen)
	if records.is_empty():
		_waiting.erase(machine.template)
	return chosen


# A variable that held nodes keeps what it starts with.
static func take_in(machine: Node, record: Dictionary) -> void:
	for variable in record.values:
		var value = record.values[variable]
		if not _outlives_its_scene(value) or not machine.has_value(variable) or machine.is_global_value(variable):
			continue
		if value != null or not machine._holds_node_in(machine.variables, variable):
			machine.set_value(variable, value)


# Records hold no timers of their own.
static func start_timers(_machine: Node, _record: Dictionary) -> void:
	pass


# ---- Who is carried over ----

# The machines below the node that go on into the next scene.
static func carried_in(scene: Node) -> Array:
	return scene.find_children("*", "SCMachine", true, false).filter(func(machine):
		return machine.template and machine.template.carries_over and not _is_going(machine))


# Whether the machine brought something along, or will when it starts.
static func arrives(machine: Node) -> bool:
	return machine.has_meta(ARRIVED_RECORD) or _waiting.has(machine.template)


# The node that the machine works on, also before it is ready. One that works on the whole scene stands for itself.
static func body_of(machine: Node, scene: Node) -> Node:
	var body: Node = machine.target
	if not body:
		body = machine.get_parent() if machine.target_path.is_empty() else machine.get_node_or_null(machine.target_path)
	return body if body and scene.is_ancestor_of(body) else machine


static func _is_going(node: Node) -> bool:
	while node and not node.is_queued_for_deletion():
		node = node.get_parent()
	return node != null


# Machines are mostly called the same; the nodes that they work on aren't.
static func _name_of(machine: Node) -> StringName:
	return machine.target.name if machine.target else machine.name


static func _outlives_its_scene(value: Variant) -> bool:
	match typeof(value):
		TYPE_OBJECT:
			return is_instance_valid(value) and value is Resource
		TYPE_ARRAY:
			return value.all(_outlives_its_scene)
	return true
