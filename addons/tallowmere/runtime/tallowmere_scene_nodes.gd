# Who is who in a scene that is left or saved: each node goes by the path that it had at first.
#
# So a hero who sits in a car by now is still the same, and so is a torch in a bracket. What somebody carries counts as
# lying where it was picked up: the hands of a game that goes on are empty.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")

# On what was moved: its first path.
const HOME := &"tallowmere_home"
# On what is carried: its parent and its name from before, among others.
const CARRIED := &"tallowmere_carried"

# Path -> node, those above before those below. The scene itself has an empty path.
var nodes := {}
# The same the other way round.
var path_of := {}
# First path -> who was moved from there.
var moved := {}
# Whom not to look for below their parents.
var _elsewhere := []


# `with_travellers`: also those who are carried over into other scenes. `path`: for a part of a scene, where that is.
func _init(scene: Node, with_travellers := true, path := "") -> void:
	if not with_travellers:
		_elsewhere = CarryOver.carried_in(scene).map(func(machine): return CarryOver.body_of(machine, scene))
	var carried := []
	for node in scene.find_children("*", "", true, false):
		if _home_of(node):
			moved[_home_of(node)] = node
		if is_carried(node) and not _elsewhere.has(node):
			carried.append(node)
	_elsewhere += carried
	_add(scene, path)
	for thing in carried:
		if not thing.is_queued_for_deletion():
			_add(thing, stands_at(thing))


func _add(node: Node, path: String) -> void:
	if _home_of(node):
		path = _home_of(node)
	elif path.contains("@") or moved.has(path):
		# Nobody can be given a name that the engine has made up, nor is the place of those free who were moved.
		node.name = String(node.name).validate_node_name() + ("_" if moved.has(path) else "")
		path = path.get_base_dir().path_join(node.name)
	nodes[path] = node
	path_of[node] = path
	for below in node.get_children():
		if not below.is_queued_for_deletion() and not _elsewhere.has(below):
			_add(below, path.path_join(below.name))


# What the game has made has no home.
static func _home_of(node: Node) -> String:
	return node.get_meta(HOME, "") if node.owner else ""


static func is_carried(node: Node) -> bool:
	return node.get_meta(CARRIED, false) is Dictionary


# Whether the game has made it out of one of the project's scenes.
static func came_since(node: Node) -> bool:
	return node.owner == null and ProjectFiles.lies_in_it(node.scene_file_path)


# Before the nodes come into the tree: nobody who is gone is to make a noise first.
static func free_gone(top: Node, record: Dictionary, path := "") -> void:
	var there: Dictionary = new(top, true, path).nodes
	for gone in record.get("gone", []):
		if is_instance_valid(there.get(gone)):
			there[gone].free()


# ---- Where they stand ----

# The path of whoever is above, or was before somebody picked it up, and its name there.
func stands_at(node: Node) -> String:
	var before: Dictionary = node.get_meta(CARRIED) if is_carried(node) else {}
	return path_of.get(parent_of(node), "").path_join(before.get("name", node.name))


static func parent_of(node: Node) -> Node:
	var above = node.get_meta(CARRIED).get("parent") if is_carried(node) else node.get_parent()
	return above if is_instance_valid(above) else null


static func move(node: Node, above: Node, name: String) -> void:
	if node.get_parent() != above:
		if not above or above == node or node.is_ancestor_of(above):
			return
		SCMachine.move_node(node, above, false)
	if node.name != name:
		# Whoever has the name is about to be moved, too.
		var other := above.get_node_or_null(name)
		if other:
			other.name = name + "_"
		node.name = name
