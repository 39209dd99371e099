# The nodes that the project's scripts keep in their variables. Some have taken theirs out of the tree, such as a battle
# that is still to come, the map while it is fought, or the other rooms of a house: they will put them back.
extends RefCounted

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
		var script: Script = node.get_script()
		if script and not script.resource_path.begins_with("res://addons/tallowmere/"):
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
		var names := []
		for property in script.get_script_property_list():
			if (property.usage & PROPERTY_USAGE_SCRIPT_VARIABLE
					and property.type in [TYPE_NIL, TYPE_OBJECT, TYPE_ARRAY, TYPE_DICTIONARY]):
				names.append(property.name)
		_variables[script] = names
	return _variables[script]
