# What a scene goes back to when it is started again: the global values that it began with, what those who are carried over
# arrived with, and where. A saved game takes it along.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const NotedValues := preload("tallowmere_noted_values.gd")

# The name of the spot where the player arrived, and the file of the scene that it is in.
static var _spot := &""
static var _scene_of_spot := ""


static func arrive_at(spot: StringName, scene_file: String) -> void:
	_spot = spot
	_scene_of_spot = scene_file


# Scripts may have gone to another scene since.
static func spot_in(scene_file: String) -> StringName:
	return _spot if scene_file == _scene_of_spot else &""


static func noted(scene_file: String) -> Dictionary:
	return {"values": NotedValues.all_noted(_values()), "arrived": CarryOver.arrived_for_file(),
			"spot": spot_in(scene_file)}


static func put_back(beginning: Dictionary, scene_file: String) -> void:
	_values().assign(NotedValues.all_found(beginning.values))
	CarryOver.arrive_as_in_file(beginning.arrived)
	arrive_at(beginning.spot, scene_file)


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
