# The nodes that the project's scripts keep in their variables.
#
# Some have taken theirs out of the tree, such as a battle that is still to come, the map while it is fought, or the other
# rooms of a house: they will put them back.
#
# Some have made theirs, such as the level that goes as the next one comes, or the enemies of a wave, and have told those whom
# to chase. As a scene comes back, its scripts begin anew and know nothing of all that. But what came together with them they
# find again by themselves.
extends RefCounted

const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")

# For who lay in a list and wasn't in the tree. No node has that name.
const ASIDE := "."

# Lists may lie in others, such as the members of parties. A list of rooms that lead to one another has no end.
const DEEPEST := 4

# Node -> whether it only lies in a list.
var _kept := {}
# Script -> the names of its variables that may hold nodes.
var _variables := {}
# What has a script, is no node and was looked into.
var _others := {}


# All of them, each with whether it only lies in a list.
static func all(tree: SceneTree) -> Dictionary:
	var search = new()
	for node in tree.root.find_children("*", "", true, false):
		if ProjectFiles.is_own_script(node.get_script()):
			search._look_into(node, false, DEEPEST)
	return search._kept


func _look_into(holder: Object, is_listed: bool, deep: int) -> void:
	for variable in _variables_of(holder.get_script()):
		_look_at(holder.get(variable), is_listed, deep)


func _look_at(value: Variant, is_listed: bool, deep: int) -> void:
	if value is Array or value is Dictionary:
		for each in (value if value is Array else value.keys() + value.values()) if deep else []:
			_look_at(each, true, deep - 1)
	elif typeof(value) != TYPE_OBJECT or not is_instance_valid(value):
		return
	elif value is Node:
		_kept[value] = is_listed and _kept.get(value, true)
	elif value.get_script() and deep and not _others.has(value):
		_others[value] = true
		_look_into(value, is_listed, deep - 1)


func _variables_of(script: Script) -> Array:
	if not _variables.has(script):
		_variables[script] = _may_hold_nodes(script)
	return _variables[script]


static func _may_hold_nodes(script: Script) -> Array:
	var names := []
	for property in script.get_script_property_list() if ProjectFiles.is_own_script(script) else []:
		if (property.usage & PROPERTY_USAGE_SCRIPT_VARIABLE
				and property.type in [TYPE_NIL, TYPE_OBJECT, TYPE_ARRAY, TYPE_DICTIONARY]):
			names.append(property.name)
	return names


# An autoload that changes scenes as the engine's manual shows it keeps the running one, and frees that for the next.
static func hand_on(scene: Node, next: Node) -> void:
	for autoload in scene.get_tree().root.get_children():
		for variable in _may_hold_nodes(autoload.get_script()):
			if is_same(autoload.get(variable), scene):
				autoload.set(variable, next)


# ---- What was made ----

# Variable -> the path of the node in it, or a table of such paths by their places in a list. `path_of`: the nodes in the
# scene, with their paths.
static func made_apart_in(holder: Node, scene: Node, path_of: Dictionary) -> Dictionary:
	var notes := {}
	for variable in _may_hold_nodes(holder.get_script()):
		var held = holder.get(variable)
		var places := _places_in(held)
		# What goes by objects can't be found again.
		if (places.keys().any(func(key): return key is Object) or not places.values().all(_is_node_or_nothing)
				or not places.values().any(func(node):
					return path_of.has(node) and SceneNodes.came_apart(node, holder, scene))):
			continue
		var paths := {}
		for place in places:
			if is_instance_valid(places[place]):
				paths[place] = path_of.get(places[place], ASIDE)
		notes[variable] = paths if _is_list(held) else paths[0]
	return notes


# What the script has put by now where something lay that wasn't in the tree. `notes`: what `made_apart_in` gave.
static func aside_in(holder: Node, notes: Dictionary) -> Array:
	var aside := []
	for variable in notes:
		var then = notes[variable]
		var places := _places_in(holder.get(variable)) if then is Dictionary else {}
		for place in places:
			if is_same(then.get(place), ASIDE):
				aside.append(places[place])
	return aside


# `nodes`: those in the scene, by their paths. Players may have changed a saved game: nothing else gets into a variable.
static func give_back(holder: Node, notes: Dictionary, nodes: Dictionary) -> void:
	for variable in _may_hold_nodes(holder.get_script()) if notes else []:
		var then = notes.get(variable)
		var now = holder.get(variable)
		if then is Dictionary and _is_list(now):
			var again := _found(then, _places_in(now), nodes)
			now.assign(again if now is Dictionary else again.values())
		elif then is String and not _is_there(now) and _is_there(nodes.get(then)):
			holder.set(variable, nodes[then])


static func _found(paths: Dictionary, now: Dictionary, nodes: Dictionary) -> Dictionary:
	var found := {}
	for place in paths:
		var node = now.get(place) if is_same(paths[place], ASIDE) else nodes.get(paths[place])
		if is_instance_valid(node):
			found[place] = node
	return found


static func _is_list(value: Variant) -> bool:
	return value is Array or value is Dictionary


static func _places_in(value: Variant) -> Dictionary:
	if value is Dictionary:
		return value
	var places := {}
	for each in value if value is Array else [value]:
		places[places.size()] = each
	return places


static func _is_node_or_nothing(value: Variant) -> bool:
	return typeof(value) in [TYPE_NIL, TYPE_OBJECT] and (not is_instance_valid(value) or value is Node)


static func _is_there(node: Variant) -> bool:
	return is_instance_valid(node) and node.is_inside_tree() and not node.is_queued_for_deletion()
