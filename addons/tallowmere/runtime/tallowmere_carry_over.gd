# Takes the values of machines from one scene to the next.
#
# Before a scene goes, `keep` notes what the machines with a template that carries over hold. When a machine with the
# same template starts in the next scene, it claims that record.
extends RefCounted

const ARRIVED_RECORD := &"tallowmere_arrived_record"

# Template id -> records that wait to be claimed.
static var _waiting := {}


static func keep(machines: Array) -> void:
	for machine in machines:
		var template: Resource = machine.template
		if template and template.carries_over:
			var records: Array = _waiting.get_or_add(template.get_instance_id(), [])
			records.append({"name": machine.name, "values": machine.values.duplicate(true)})


static func is_waiting() -> bool:
	return not _waiting.is_empty()


# The record of the machine with the same name comes first, then whichever is left.
static func claim(machine: Node) -> Dictionary:
	var id: int = machine.template.get_instance_id() if machine.template else 0
	var records: Array = _waiting.get(id, [])
	if records.is_empty():
		return {}
	var chosen: Dictionary = records[0]
	for record in records:
		if record.name == machine.name:
			chosen = record
			break
	records.erase(chosen)
	if records.is_empty():
		_waiting.erase(id)
	return chosen


# Nodes of the old scene are gone; a variable that held one keeps what it starts with.
static func take_in(machine: Node, record: Dictionary) -> void:
	for variable in record.values:
		var value = record.values[variable]
		var is_gone: bool = value is Object and not (is_instance_valid(value) and value is Resource)
		if not is_gone and machine.has_value(variable) and not machine.is_global_value(variable):
			machine.set_value(variable, value)


# Records hold no timers of their own.
static func start_timers(_machine: Node, _record: Dictionary) -> void:
	pass
