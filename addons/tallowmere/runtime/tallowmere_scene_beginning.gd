# What a scene goes back to when it is started again: the global values that it began with, and what those who are carried over
# arrived with. A saved game takes it along.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")


static func noted() -> Dictionary:
	var values := _values()
	return {"values": ProjectFiles.without_objects(values), "resources": ProjectFiles.noted_among(values),
			"arrived": CarryOver.arrived_for_file()}


static func put_back(beginning: Dictionary) -> void:
	_values().assign(beginning.values.merged(ProjectFiles.found_among(beginning.resources)))
	CarryOver.arrive_as_in_file(beginning.arrived)


# Without a file that tells it, a loaded game begins as it was loaded. `is_all`: the names are all that there are.
static func take_loaded(machine: Node, names: Array, is_all: bool) -> void:
	var values := _values()
	if is_all:
		values.assign(SCMachine._core_global_values().duplicate(true))
	for name in names:
		if SCMachine._core_global_values().has(name):
			values[name] = SCMachine.global_value(name)
	if machine is SCMachine:
		CarryOver.arrive_with_loaded(machine, names, is_all)


static func _values() -> Dictionary:
	return SCMachineBase.native_helper(&"scene_start_values", [])
