# Makes a running scene what its record says.
#
# First everybody is there who was, in their places and with what they had: machines ask about that as soon as they come into
# their states. Then the machines go back into theirs, and do again what they did there at first. That has counted once
# already, so all is put back once more, and only then does anybody hear of anything.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const CountedOnce := preload("tallowmere_counted_once.gd")
const Lasting := preload("tallowmere_lasting.gd")
const OwnState := preload("tallowmere_own_state.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneLoot := preload("tallowmere_scene_loot.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")

var _scene: Node
var _record: Dictionary
# The machine that loads the scene stays as it is. Without one, the scene is entered again, and those who are carried over
# aren't in its record.
var _asking: Node
# Path -> who is in the scene.
var _nodes := {}


static func put_back(scene: Node, record: Dictionary, asking: Node = null) -> void:
	var way_back = new()
	way_back._scene = scene
	way_back._record = record.duplicate(true)
	way_back._asking = asking
	way_back._go()


func _go() -> void:
	var counted := CountedOnce.new([] if _asking else CarryOver.carried_in(_scene))
	_find_nodes()
	for node in _nodes.values().filter(SceneNodes.is_carried):
		SCMachineBase.native_helper(&"carry_put_down", [node])
	SceneMachines.end_sounds(_scene, _machines().values())
	# Machines that come into their states may end others, who have to come back then, or make somebody anew.
	var before := {}
	for time in 3:
		_find_nodes()
		if _nodes == before:
			break
		_gather()
		_settle(_nodes.keys().filter(func(path): return _nodes[path] != before.get(path)))
		before = _nodes
	_give_back(_nodes.keys(), true)
	SceneLoot.put_back(_scene, _record.loot)

	var machines := _machines()
	for path in machines:
		counted.values[machines[path]] = SceneMachines.values_then(machines[path], _record.nodes[path], _nodes)
	counted.put_back()
	var still_there := machines.values().filter(is_instance_valid)
	for machine in still_there:
		machine._core_forget_held_from_others()
	# What they do from here on is new.
	for machine in still_there:
		if is_instance_valid(machine):
			machine.set_paused(false)


func _find_nodes() -> void:
	_nodes = SceneNodes.new(_scene, _asking != null).nodes


func _about(path: String) -> Dictionary:
	return _record.nodes.get(path, {})


# By their paths, those that the record speaks of.
func _machines() -> Dictionary:
	var machines := {}
	for path in _nodes:
		var node = _nodes[path]
		if is_instance_valid(node) and node is SCMachine and node != _asking and _about(path).has("values"):
			machines[path] = node
	return machines


# ---- Who is there ----

# All who were there then, where they stood, and nobody else.
func _gather() -> void:
	for path in _record.gone:
		_take_out(_nodes.get(path))
	for path in _nodes:
		if path and is_instance_valid(_nodes[path]) and SceneNodes.came_since(_nodes[path]):
			if _about(path).get("made") != _nodes[path].scene_file_path:
				_take_out(_nodes[path])
	_find_nodes()
	_bring_back()
	for path in _nodes:
		var stands: String = _about(path).get("stands", path)
		if path and not SceneNodes.is_carried(_nodes[path]):
			SceneNodes.move(_nodes[path], _nodes.get(stands.get_base_dir()), stands.get_file())
	# Those who still do what they did since don't hear what the others do anew.
	for machine in _machines().values():
		machine.set_paused(true)


# But for whoever asks for it.
func _take_out(node: Variant) -> void:
	if not is_instance_valid(node) or not node.is_inside_tree():
		return
	if not _asking or (node != _asking and not node.is_ancestor_of(_asking)):
		SceneMachines.end_pause_of(node)
		node.get_parent().remove_child(node)
		node.queue_free()


# The scene's own nodes that went since, and what the game had made, come out of their files again.
func _bring_back() -> void:
	var fresh: Node = load(_scene.scene_file_path).instantiate()
	SceneNodes.free_gone(fresh, _record)
	var all := SceneNodes.new(fresh, _asking != null).nodes
	for path in _record.nodes:
		var above: String = path.get_base_dir()
		if _about(path).has("made") and not _nodes.has(path) and (_nodes.has(above) or all.has(above)):
			var packed := ProjectFiles.find([_about(path).made, {}]) as PackedScene
			if packed:
				var made := packed.instantiate()
				made.name = path.get_file()
				SceneNodes.free_gone(made, _record, path)
				all.merge(SceneNodes.new(made, true, path).nodes)
	var place_of := {}
	for path in all:
		place_of[path] = _about(path).get("at", all[path].get_index())
	for path in all:
		if _nodes.has(path):
			continue
		var node: Node = all[path]
		var owner_path = all.find_key(node.owner)
		var above: Node = _nodes[path.get_base_dir()]
		_nodes[path] = node
		# Else it has come along with the one above it.
		if node.get_parent() != above:
			node.owner = null
			if node.get_parent():
				node.get_parent().remove_child(node)
			OwnState.put_in_place(node, _about(path))
			above.add_child(node)
			above.move_child(node, clampi(place_of[path], 0, node.get_index()))
		node.owner = _nodes.get(owner_path)
	fresh.free()


# ---- What has become of them ----

func _settle(paths: Array) -> void:
	_give_back(paths, false)
	var machines := _machines()
	for path in paths:
		# What a machine does can end others.
		if is_instance_valid(machines.get(path)):
			SceneMachines.put_back(machines[path], _about(path), _nodes)


func _give_back(paths: Array, machines_are_back: bool) -> void:
	for path in paths:
		if is_instance_valid(_nodes[path]):
			OwnState.put_back(_nodes[path], _about(path), _scene, machines_are_back)
			Lasting.put_back(_nodes[path], _about(path), machines_are_back)
