# The machines that lead out of the running scene, from the moment that one asks for another scene until that takes its place or
# the change is called off, and those that quit. They come back to where they were before: a game that is saved meanwhile is no
# different from a scene that was left.
extends RefCounted

const Outside := preload("tallowmere_outside.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")
const Visit := preload("tallowmere_visit.gd")


static func note(machine: Variant) -> void:
	if is_instance_valid(machine) and machine is SCMachine:
		Visit.now.leading_out[machine] = Outside.changed_by(machine, SceneMenus.doing_on_return(machine))


# Called when a machine asks for another scene. What leads back from there waits until the player comes back. A machine that
# outlives the scene needn't wait for that.
static func begin(machine: Variant) -> void:
	note(machine)
	var scene: Node = machine.get_tree().current_scene if Visit.now.leading_out.has(machine) and machine.is_inside_tree() else null
	if scene and (scene == machine or scene.is_ancestor_of(machine)):
		machine._core_lead_out()


# These pauses have ended on the way, and the player doesn't come back into their menus.
static func note_pauses(pauses: Array) -> void:
	Visit.now.ended_pauses += pauses
	var back := SceneMenus.back_from_pause(SceneMenus.pauses(), machines())
	for machine in back:
		if not back[machine]:
			note(machine)


static func machines() -> Array:
	return Visit.now.leading_out.keys()


static func changed_outside() -> Dictionary:
	var changed := {}
	for each in Visit.now.leading_out.values():
		changed.merge(each)
	return changed


# The player doesn't come back for what waits in these machines.
static func take_ways_on(machines: Array) -> void:
	for machine in machines:
		if is_instance_valid(machine):
			machine._core_take_way_on()


static func forget() -> void:
	Visit.now.leading_out = {}
	Visit.now.ended_pauses = []
