# The story that a game is in: who travels with what, what has become of the scenes that were left, and what the running one
# began with, for starting it again. A saved game takes it along, and a new game begins a new one.
#
# Each traveller has a record with what he arrived with. It waits until a machine with his template starts that works on a node
# with his name. While he isn't in a scene, or in none for a while, it goes on waiting.
#
# The player may have another name in each scene, so a traveller without a record of his own gets that of another who isn't there,
# and keeps it. But the other may only be late: when scripts bring the players one by one, the first mustn't have what belongs to
# the second. So a traveller who appears in the same scene after all takes his own back.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const NotedValues := preload("tallowmere_noted_values.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneTravellers := preload("tallowmere_scene_travellers.gd")
const Warnings := preload("tallowmere_warnings.gd")

# On a machine that has asked what it brings along: its record, empty for one that brings nothing.
const BROUGHT_ALONG := &"_tallowmere_brought_along"

static var now := new()
# The global variables that have come out of a slot of their own since the last whole game was loaded, such as stars that were
# won. As keys.
static var kept_apart := {}

# Scene file -> what had become of it when it was left.
var left_behind := {}
# The file of the scene that was left for the running one.
var came_from := ""
# The name of the spot where the player arrived.
var spot := &""
# The names of the players and companions who have ever been in a scene that was left, and whether they came along then.
var came_along := {}
# The records as CarryOver packs them, each with its `template`, whether it still `waits`, and the name of its
# `holder`: the traveller for whom it waits, or who has taken it.
var travellers := []


# A new game.
static func begin() -> void:
	now = new()


# The travellers in the scene are about to go on. When there are none, the next scene begins a new game.
static func lead_on(scene: Node) -> bool:
	var machines := CarryOver.travelling_machines_in(scene) if scene else []
	# A machine that was switched off for a whole scene, such as a film, asks only now. It may take its traveller's record back
	# from another one here, so all have asked before any is noted.
	var late := machines.filter(func(machine): return not _claim(machine).is_empty())
	var here := machines.map(func(machine): return _brought_along_by(machine) if late.has(machine) else _record_of(machine))
	if not here:
		begin()
		return false
	now.travellers = here + now.travellers.filter(_is_waiting)
	begin_again()
	return true


# The scene is started again: all travellers arrive as the first time, also those who have died since.
static func begin_again() -> void:
	for record in now.travellers:
		record.waits = true
		record.holder = record.name


# ---- Who brings what along ----

# Each machine with a template that carries over asks as it starts, and so does any that is the first of its frame.
static func arrive(machine: Node) -> Dictionary:
	SCQuests.look_again_if_new_frame()
	var record := _claim(machine)
	if record:
		CarryOver.take_in(machine, record)
		for own in now.travellers.filter(_is_held_by.bind(machine)):
			own.inventories = record.inventories
	return record


# Whether the machine brought something along, or may when it starts.
static func brings_along(machine: Node) -> bool:
	return (not machine.get_meta(BROUGHT_ALONG, {}).is_empty()
			or now.travellers.any(func(record): return record.waits and record.template == machine.template))


static func _claim(machine: Node) -> Dictionary:
	if not CarryOver.travels(machine) or machine.has_meta(BROUGHT_ALONG):
		return {}
	SceneTravellers.note(machine, _top_above(machine))
	# A machine that is in the record of the scene has what that says.
	var record := {} if machine._core_waits_for_record() else _record_for(machine)
	if record:
		record.waits = false
		record.holder = CarryOver.name_of(machine)
	machine.set_meta(BROUGHT_ALONG, record.duplicate(true))
	CarryOver.note_beginning(machine.target)
	return machine.get_meta(BROUGHT_ALONG)


# The traveller's own comes first, then that of another one who isn't here.
static func _record_for(machine: Node) -> Dictionary:
	var alike := now.travellers.filter(func(record): return record.template == machine.template)
	var waiting := alike.filter(_is_waiting)
	var own := waiting.filter(_is_held_by.bind(machine))
	if own:
		return own[0]
	var name := CarryOver.name_of(machine)
	var here := CarryOver.travelling_machines_in(_top_above(machine)).filter(func(other):
		return other.template == machine.template)
	for record in alike.filter(func(each): return each.name == name and each.holder != name):
		for other in here.filter(func(each): return _is_held_by(record, each)):
			return _taken_back(record, other)
	if not waiting:
		_warn_of_own_template(machine)
		return {}
	var names := here.map(CarryOver.name_of)
	var others := waiting.filter(func(record): return not names.has(record.name))
	return others[0] if others else {}


# With what has come to it since. The traveller who had it begins anew.
static func _taken_back(record: Dictionary, holder: Node) -> Dictionary:
	var taken := _record_of(holder)
	record.holder = record.name
	holder.set_meta(BROUGHT_ALONG, {})
	for inventory in CarryOver.inventories_on(holder):
		inventory.begin_anew()
	holder.start()
	return taken


static func _is_held_by(record: Dictionary, machine: Node) -> bool:
	return record.template == machine.template and record.holder == CarryOver.name_of(machine)


static func _top_above(node: Node) -> Node:
	while node.get_parent() and not node.get_parent() is Window:
		node = node.get_parent()
	return node


static func _is_waiting(record: Dictionary) -> bool:
	return record.waits


# For a traveller who has done nothing with it yet. He is known by his new name from then on.
static func _brought_along_by(machine: Node) -> Dictionary:
	return machine.get_meta(BROUGHT_ALONG).merged({"name": CarryOver.name_of(machine)}, true)


static func _record_of(machine: Node) -> Dictionary:
	var record := CarryOver.record_of(machine).merged(
			{"template": machine.template, "waits": false, "holder": CarryOver.name_of(machine)})
	# Inventories for which there was no place here go on with the traveller.
	for own in now.travellers.filter(_is_held_by.bind(machine)):
		record.inventories += own.inventories.filter(_is_waiting)
	return record


# In a scene that was duplicated, a template that is built into it is another one.
static func _warn_of_own_template(machine: Node) -> void:
	var name := CarryOver.name_of(machine)
	if now.travellers.any(func(record):
			return record.waits and record.name == name and record.template.resource_path.contains("::")):
		Warnings.once_for(null, "brings nothing along: " + name, ("%s brings nothing along from the last scene, as "
				+ "the machine here has a template of its own. Save the template as a file, and pick it in both "
				+ "scenes.") % name)


# ---- Saved games ----

# Into the record of a saved scene.
static func note(record: Dictionary) -> void:
	record.left_behind = now.left_behind.values()
	record.beginning = {"values": NotedValues.all_noted(_start_values()), "spot": now.spot, "came_along": now.came_along,
			"arrived": now.travellers.map(_row_of).filter(func(row): return row.template != null)}


static func put_back(record: Dictionary, scene: Node) -> void:
	begin()
	now.came_from = record.came_from
	for other in record.left_behind:
		now.left_behind[other.scene] = other
	put_beginning_back(record.beginning)
	# A machine that was switched off as the game was saved, and isn't any more, asks once more.
	for machine in CarryOver.travelling_machines_in(scene):
		if now.travellers.any(func(each): return each.waits and _is_held_by(each, machine)):
			machine.remove_meta(BROUGHT_ALONG)


# Files of older games may lack it.
static func put_beginning_back(beginning: Dictionary) -> void:
	if beginning:
		var values := NotedValues.all_found(beginning.values)
		for name in kept_apart:
			values[name] = _start_values().get(name)
		_start_values().assign(values)
		now.spot = beginning.spot
		now.came_along = beginning.came_along
		now.travellers = beginning.arrived.map(_record_in).filter(func(record): return record.template is SCMachineTemplate)


static func _row_of(record: Dictionary) -> Dictionary:
	return {"template": ProjectFiles.noted(record.template), "name": record.name, "holder": record.holder,
			"waits": record.waits, "timers": record.timers, "values": NotedValues.all_noted(record.values),
			"inventories": record.inventories.map(func(inventory):
				return {"name": inventory.name, "is_worn": inventory.is_worn, "held": inventory.stacks,
						"waits": inventory.waits})}


static func _record_in(row: Dictionary) -> Dictionary:
	return {"template": ProjectFiles.find(row.template), "name": StringName(row.name), "timers": row.timers,
			"values": NotedValues.all_found(row.values), "waits": row.waits, "holder": row.holder,
			"inventories": row.inventories.map(func(inventory):
				return {"name": inventory.name, "is_worn": inventory.is_worn, "stacks": inventory.held,
						"waits": inventory.waits})}


# Without a file that tells it, a loaded game begins as it was loaded. The names are those of loaded variables, of the machine
# and of the game. `is_all`: there are no others.
static func take_loaded(machine: Node, own_names: Array, global_names: Array, is_all: bool) -> void:
	var values := _start_values()
	if is_all:
		values.assign(SCMachine._core_global_values().duplicate(true))
	for name in global_names:
		values[name] = SCMachine.global_value(name)
	if not machine is SCMachine or not CarryOver.travels(machine):
		return
	var loaded := _record_of(machine)
	var own := now.travellers.filter(_is_held_by.bind(machine))
	if not own:
		if is_all:
			now.travellers.append(loaded)
		return
	for name in own_names:
		own[0].values.erase(name)
		if loaded.values.has(name):
			own[0].values[name] = loaded.values[name]
	var is_loaded := func(timer): return own_names.has(timer[0])
	own[0].timers = own[0].timers.filter(func(timer): return not is_loaded.call(timer)) + loaded.timers.filter(is_loaded)


# The global values that the scene began with.
static func _start_values() -> Dictionary:
	return SCMachineBase.native_helper(&"scene_start_values", [])
