# Keeps what machines know, and what carried inventories hold, while other machines come back to their states.
#
# Those do again then what they did as they came into them. But that has counted once: a chest that stands open doesn't give
# its coins at every visit.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")

# The frame in which machines are coming back, or -1.
static var _coming_back_in := -1

# Machine -> its values, by name.
var values := {}
var _shared_values := SceneMachines.without_objects(SCMachine._core_global_values())
# Inventory -> its stacks.
var _held := {}


# Called by Save Game, too: a checkpoint that comes back to the state in which it saved isn't to save half of a scene.
static func is_under_way() -> bool:
	return _coming_back_in == Engine.get_process_frames()


func _init(carried: Array) -> void:
	_coming_back_in = Engine.get_process_frames()
	for machine in SCMachine.machines_in_the_scene():
		values[machine] = SceneMachines.values_of(machine)
	for machine in carried:
		for inventory in CarryOver.inventories_on(machine):
			_held[inventory] = inventory.copied_stacks()


# Who knows the same as before hears nothing of it.
func put_back() -> void:
	for inventory in _held:
		if is_instance_valid(inventory):
			inventory.replace_with(_held[inventory])
	for variable in _changed(_shared_values, SCMachine._core_global_values()):
		SCMachine.set_global_value(variable, _shared_values[variable])
	for machine in values:
		if is_instance_valid(machine):
			var changed := _changed(values[machine], machine.values)
			if changed:
				SCMachineBase.native_helper(&"save_game_put_in", [machine, changed])
	_coming_back_in = -1


static func _changed(before: Dictionary, now: Dictionary) -> Dictionary:
	var changed := {}
	for variable in before:
		# Lists compare values of any two types.
		if [now.get(variable)] != [before[variable]]:
			changed[variable] = before[variable]
	return changed
