# Takes the values of machines from one scene to the next, with what they own: their inventories, and the changes of their
# numbers that still run out.
#
# Before a scene goes, `leave` notes what the machines with a template that carries over hold. When a machine with the
# same template starts in the next scene, it claims that record. What nobody has claimed goes when that scene is left.
extends RefCounted

const NotedValues := preload("tallowmere_noted_values.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const Warnings := preload("tallowmere_warnings.gd")

const ARRIVED_RECORD := &"_tallowmere_arrived_record"

# Template -> records that wait to be claimed. Held as a key, the template is the same one in the next scene.
static var _waiting := {}
# The same as it was when the running scene came, for starting it again.
static var _arrived := {}


# Whether anybody goes on from the scene.
static func leave(scene: Node) -> bool:
	keep(carried_in(scene))
	_arrived = _waiting.duplicate(true)
	return is_waiting()


# The scene is started again: everybody arrives as the first time, also who has died since.
static func arrive_again() -> void:
	_waiting = _arrived.duplicate(true)


# What they arrived with, for the file of a saved scene. Values and stacks as in the rest of it.
static func arrived_for_file() -> Array:
	var rows := []
	for template in _arrived:
		for record in _arrived[template]:
			var row := {"template": ProjectFiles.noted(template), "name": record.name, "timers": record.timers,
					"values": NotedValues.all_noted(record.values),
					"inventories": record.inventories.map(func(inventory):
						return {"name": inventory.name, "is_worn": inventory.is_worn, "held": inventory.stacks}),
					"waits": _waiting.get(template, []).has(record)}
			if row.template:
				rows.append(row)
	return rows


static func arrive_as_in_file(rows: Array) -> void:
	_arrived.clear()
	_waiting.clear()
	for row in rows:
		var template := ProjectFiles.find(row.template)
		if template is SCMachineTemplate:
			var record := {"name": StringName(row.name), "timers": row.timers,
					"values": NotedValues.all_found(row.values),
					"inventories": row.inventories.map(func(inventory):
						return {"name": inventory.name, "is_worn": inventory.is_worn, "stacks": inventory.held})}
			_arrived.get_or_add(template, []).append(record)
			# Games saved by earlier versions don't say it.
			if row.get("waits"):
				_waiting.get_or_add(template, []).append(record.duplicate(true))


# The machine has loaded these values. `is_all`: they are all that it knows.
static func arrive_with_loaded(machine: SCMachine, names: Array, is_all: bool) -> void:
	if not machine.template or not machine.template.carries_over:
		return
	var records: Array = _arrived.get_or_add(machine.template, [])
	var of_that_name := records.filter(func(record): return record.name == _name_of(machine))
	if not of_that_name:
		if is_all:
			records.append(_record_of(machine))
		return
	var now := _record_of(machine)
	for name in names:
		of_that_name[0].values.erase(name)
		if now.values.has(name):
			of_that_name[0].values[name] = now.values[name]
	of_that_name[0].timers = now.timers


static func keep(machines: Array) -> void:
	var records := machines.map(_brought_along_by)
	_waiting.clear()
	for i in machines.size():
		_waiting.get_or_add(machines[i].template, []).append(records[i])


# Whoever was switched off for a whole scene, such as a film, has never asked for what he brought there.
static func _brought_along_by(machine: Node) -> Dictionary:
	var unclaimed := {} if machine.has_meta(ARRIVED_RECORD) else claim(machine)
	return unclaimed if unclaimed else _record_of(machine)


static func _record_of(machine: Node) -> Dictionary:
	return {"name": _name_of(machine), "values": NotedValues.without_nodes(machine.values.duplicate(true)),
			"timers": SCModifyStatAction.running_out(machine), "inventories": _inventories_of(machine)}


# Each machine asks as it starts.
static func is_waiting() -> bool:
	SCQuests.look_again_if_new_frame()
	return not _waiting.is_empty()


# The record of the node with the same name comes first, then whichever is left.
static func claim(machine: Node) -> Dictionary:
	var records: Array = _waiting.get(machine.template, [])
	if records.is_empty():
		_warn_of_own_template(machine)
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


# In a scene that was duplicated, a template that is built into it is another one.
static func _warn_of_own_template(machine: Node) -> void:
	if not machine.template or not machine.template.carries_over:
		return
	var name := _name_of(machine)
	for template in _waiting:
		if (template.resource_path.contains("::")
				and _waiting[template].any(func(record): return record.name == name)):
			Warnings.once_for(null, "brings nothing along: " + name, ("%s brings nothing along from the last scene, as "
					+ "the machine here has a template of its own. Save the template as a file, and pick it in both "
					+ "scenes.") % name)


# A variable that held only nodes isn't in the record, and keeps what it starts with. So does the health of whoever was
# beaten in the doorway: nobody could hurt them any more.
static func take_in(machine: Node, record: Dictionary) -> void:
	var boxes: Array = machine.target.find_children("*", "SCHurtBox", true, false) if machine.target else []
	var healths := boxes.map(func(box): return box.health_variable)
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


static func start_timers(machine: Node, record: Dictionary) -> void:
	for timer in record.timers:
		SCModifyStatAction.run_out_later(machine, timer[0], timer[1], timer[2])


# ---- Inventories ----

# Those of the node that the machine works on. The old ones keep what they hold: the next scene may not come.
static func _inventories_of(machine: Node) -> Array:
	return inventories_on(machine).map(func(inventory):
		return {"name": inventory.name, "is_worn": inventory.is_worn(), "stacks": inventory.copied_stacks()})


# Each takes in what the one with its name held, else what another one for the same use did. What is left over goes with
# what is carried.
static func _fill_inventories(machine: Node, records: Array) -> void:
	var inventories := inventories_on(machine)
	var left_over := []
	for record in records:
		var alike := inventories.filter(func(inventory): return inventory.is_worn() == record.is_worn)
		var of_that_name := alike.filter(func(inventory): return inventory.name == record.name)
		if alike.is_empty():
			left_over += record.stacks
			continue
		var chosen: Node = (of_that_name + alike)[0]
		chosen.replace_with(record.stacks)
		inventories.erase(chosen)
	var carried := SCInventory.on(machine.target)
	for stack in left_over if carried else []:
		carried.put_back(stack.item, stack.how_many)


static func inventories_on(machine: Node) -> Array:
	var body: Node = machine.target
	return body.get_children().filter(func(node): return node is SCInventory) if body else []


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
