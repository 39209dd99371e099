# How travellers are packed: the values of their machines, their inventories, and the changes of their numbers that still run out.
# Who travels is the business of tallowmere_story.gd.
extends RefCounted

const NotedValues := preload("tallowmere_noted_values.gd")

# On a traveller or player: where he has begun in the running scene.
const BEGAN := &"tallowmere_began"


static func record_of(machine: Node) -> Dictionary:
	return {"name": name_of(machine), "values": NotedValues.without_nodes(machine.values.duplicate(true)),
			"timers": SCModifyStatAction.running_out(machine), "inventories": _inventories_of(machine)}


# A variable that held only nodes isn't in the record, and keeps what it starts with. So does the health of a traveller who was
# beaten in the doorway: no enemy could hurt him any more.
static func take_in(machine: Node, record: Dictionary) -> void:
	var healths := healths_of(machine)
	for variable in record.values.keys():
		var value = record.values[variable]
		# What the add-on itself keeps there, such as the changes of numbers, is in no template.
		var is_known: bool = machine.has_value(variable) or String(variable).begins_with("tallowmere_")
		if not is_known or machine.is_global_value(variable):
			continue
		if healths.has(variable) and SCMachineAction.as_number(value) <= 0.0:
			record.values.erase(variable)
			continue
		if value != null or not machine._holds_node_in(machine.variables, variable):
			machine.set_value(variable, value)
	_fill_inventories(machine, record.inventories)


# The variables in which the machine has the health of its character, and those that say how much that can be: a bar that
# only shows them may have begun both with 0.
static func healths_of(machine: Node) -> Array:
	var boxes: Array = machine.target.find_children("*", "SCHurtBox", true, false) if machine.target else []
	var healths := boxes.map(func(box): return box.health_variable)
	var limited: Array = machine.variables.filter(func(variable): return variable and healths.has(variable.name))
	return healths + limited.map(func(variable): return StringName(variable.never_above.strip_edges()))


static func start_timers(machine: Node, record: Dictionary) -> void:
	for timer in record.timers:
		SCModifyStatAction.run_out_later(machine, timer[0], timer[1], timer[2])


# ---- Inventories ----

# Those of the node that the machine works on. The old ones keep what they hold: the next scene may not come.
static func _inventories_of(machine: Node) -> Array:
	return inventories_on(machine).map(func(inventory):
		return {"name": inventory.name, "is_worn": inventory.is_worn(), "stacks": inventory.copied_stacks(),
				"waits": false})


# Each inventory takes in what the one with its name held, else what another one for the same use did. What is left over goes with
# what is carried, or waits: a traveller in a film may have no pockets.
static func _fill_inventories(machine: Node, records: Array) -> void:
	var inventories := inventories_on(machine)
	var carried := SCInventory.on(machine.target, SCInventory.Which.CARRIED)
	var left_over := []
	for record in records:
		var alike := inventories.filter(func(inventory): return inventory.is_worn() == record.is_worn)
		var of_that_name := alike.filter(func(inventory): return inventory.name == record.name)
		record.waits = alike.is_empty() and not carried
		if alike.is_empty():
			left_over += record.stacks
			continue
		var chosen: Node = (of_that_name + alike)[0]
		chosen.replace_with(record.stacks)
		inventories.erase(chosen)
	for stack in left_over if carried else []:
		carried.put_back(stack.item, stack.how_many)


static func inventories_on(machine: Node) -> Array:
	var body: Node = machine.target
	return body.get_children().filter(func(node): return node is SCInventory) if body else []


# ---- Who is carried over ----

static func travels(machine: Node) -> bool:
	return machine.template and machine.template.carries_over


# The machines below the node that go on into the next scene.
static func travelling_machines_in(scene: Node) -> Array:
	return scene.find_children("*", "SCMachine", true, false).filter(func(machine):
		return travels(machine) and not is_going(machine))


static func travellers_in(scene: Node) -> Array:
	return travelling_machines_in(scene).map(func(machine): return body_of(machine, scene))


# The ids of travellers, and of all that they have with them.
static func parts_of_travellers(scene: Node) -> Array:
	var parts := travellers_in(scene)
	for body in parts.duplicate():
		parts += body.find_children("*", "", true, false)
	return parts.map(func(part): return part.get_instance_id())


# The node that the machine works on, also before it is ready. One that works on the whole scene stands for itself.
static func body_of(machine: Node, scene: Node) -> Node:
	var body := _target_of(machine)
	return body if body and scene.is_ancestor_of(body) else machine


static func note_beginning(body: Node) -> void:
	if (body is Node2D or body is Node3D) and body.is_inside_tree():
		body.set_meta(BEGAN, body.global_position)


static func beginning_of(body: Node) -> Variant:
	var place = body.get_meta(BEGAN, body.global_position)
	return place if typeof(place) == typeof(body.global_position) else body.global_position


# Machines are mostly called the same; the nodes that they work on aren't.
static func name_of(machine: Node) -> StringName:
	var body := _target_of(machine)
	return body.name if body else machine.name


static func _target_of(machine: Node) -> Node:
	if machine.target:
		return machine.target
	return machine.get_parent() if machine.target_path.is_empty() else machine.get_node_or_null(machine.target_path)


# By itself or with something above it.
static func is_going(node: Node) -> bool:
	while node and not node.is_queued_for_deletion():
		node = node.get_parent()
	return node != null
