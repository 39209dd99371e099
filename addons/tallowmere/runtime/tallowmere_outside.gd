# How it is outside of a scene: the music, the speed of time, the pointer, the background colour, the effects of the mixer. The
# scene's record tells it, and so it comes back with the scene.
#
# What states do for as long as they last isn't noted: it goes with them. What the player has chosen stays as it is now: the
# volume and mute of buses, the language, the window. The screen is seen, and time runs, since no machine might see to that.
#
# Some machines don't come back as they are, such as an open menu or a door on the way out. What these have changed is left out,
# and all machines do what their states say about it. For all else, they do nothing once more. An action tells with its
# outside_part what it changes; "screen" and "options" are in no record.
extends RefCounted

const Buses := preload("tallowmere_buses.gd")
const Music := preload("tallowmere_music.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")

# They go with the track that they are about.
const OF_THE_TRACK := ["bus", "fade_seconds", "loop", "first_loudness", "loudness", "pitch", "held"]


# `changed`: by machines that don't come back as they are, as keys.
static func noted(scene: Node, changed: Dictionary) -> Dictionary:
	var speed: float = SCMachineBase.native_helper(&"lasting_time_scale", [])
	var note := Music.noted(scene)
	note.merge({"speed": speed if speed > 0.0 else 1.0, "pointer": SCMachineBase.native_helper(&"mouse_set_by_game", []),
			"background": RenderingServer.get_default_clear_color(), "effects": Buses.effects_on()})
	for part in changed.keys() + (OF_THE_TRACK if changed.has("music") else []) + _set_by_scripts(scene.get_tree()):
		note.erase(part)
	return note


# What is only so for a while, and a new scene's scripts see to: a menu that has paused the game frees the pointer and muffles the
# music, and a hit stop slows time.
static func _set_by_scripts(tree: SceneTree) -> Array:
	var parts := ["pointer", "effects"] if SCMachineBase.native_helper(&"is_paused_by_script", [tree]) else []
	return parts + (["speed"] if SCMachineBase.native_helper(&"is_slow_motion_by_script", []) else [])


# What the machine has changed and won't have changed when the scene comes back. `then`: what it does then.
static func changed_by(machine: SCMachine, then: Dictionary) -> Dictionary:
	var changed := {}
	for action in SceneMachines.done_since(machine, then):
		changed[SCMachineBase.native_helper(&"outside_part", [action])] = true
	return changed


# ---- Coming back ----

# Called before any machine does something. `begins`: the scene is just coming, so first states still uncover the screen and set
# up the mixer's buses.
static func expect(note: Dictionary, begins: bool) -> void:
	SCMachineBase.native_helper(&"set_known_outside", [note.keys() + ([] if begins else ["screen", "options"])])


# Called while the machines are out of their states. `is_loaded`: from a saved game, not by coming back to the scene.
static func put_back(scene: Node, note: Dictionary, is_loaded: bool) -> void:
	SCMachineBase.native_helper(&"uncover_screen", [scene.get_tree(), is_loaded])
	Music.put_back(scene, note)
	if note.has("speed"):
		SCMachineBase.native_helper(&"set_lasting_time_scale", [note.speed])
	elif is_loaded and SCMachineBase.native_helper(&"lasting_time_scale", []) == 0.0:
		# A script had stopped time for the game that was lost.
		SCMachineBase.native_helper(&"set_lasting_time_scale", [1.0])
	if note.has("background"):
		RenderingServer.set_default_clear_color(note.background)
	Buses.put_effects_back(note.get("effects", {}))


# Called when the machines are in their states again. Those that let the player look around hold the pointer by now.
static func put_pointer_back(note: Dictionary) -> void:
	if note.has("pointer"):
		SCMachineBase.native_helper(&"put_back_mouse_set_by_game", [note.pointer])
