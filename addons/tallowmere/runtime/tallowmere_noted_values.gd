# Values as a file can hold them, and as a running game has them again.
#
# Plain ones stay as they are. A resource goes by the project's file that it comes out of, and a node by its path in the scene,
# also within lists and tables: what is gone, or can't be found again, leaves an empty place there.
extends RefCounted

const ProjectFiles := preload("tallowmere_project_files.gd")

# A table with one of these in it stands for a resource, a node, or a list or table that only takes things of one type.
const FILE := "tallowmere_file"
const NODE := "tallowmere_node"
const TYPE := "tallowmere_type"
# There, too: what is in that list.
const LIST := "tallowmere_list"

# Lists that lie deeper in each other go round in a circle.
const DEEPEST := 50


# By their names. `path_of`: the nodes in the scene, with their paths; without it, whatever holds nodes is left out. So is what
# can't be found again.
static func all_noted(values: Dictionary, path_of := {}) -> Dictionary:
	var notes := {}
	for name in values:
		var note = noted(values[name], path_of)
		if (note != null or _is_nothing(values[name])) and (path_of or outlives_its_scene(values[name])):
			notes[name] = note
	return notes


# Whether there are no nodes in it.
static func outlives_its_scene(value: Variant) -> bool:
	match typeof(value):
		TYPE_OBJECT:
			return is_instance_valid(value) and value is Resource
		TYPE_ARRAY:
			return value.all(outlives_its_scene)
		TYPE_DICTIONARY:
			return value.keys().all(outlives_its_scene) and value.values().all(outlives_its_scene)
	return true


# `nodes`: those in the scene, by their paths. Left out is what isn't there any more.
static func all_found(notes: Dictionary, nodes := {}) -> Dictionary:
	var values := {}
	for name in notes:
		var value = found(notes[name], nodes)
		if value != null or notes[name] == null:
			values[name] = value
	return values


# Those values in which there are nodes.
static func with_nodes(notes: Dictionary, nodes: Dictionary) -> Dictionary:
	var all := all_found(notes, nodes)
	var others := all_found(notes)
	for name in others:
		if all[name] == others[name]:
			all.erase(name)
	return all


# The table without the nodes in it. Lists have empty places for theirs, and what held only nodes is left out.
static func without_nodes(table: Dictionary) -> Dictionary:
	var others := {}
	for key in table:
		var rest = _rest_of(table[key])
		if outlives_its_scene(key) and (rest != null or typeof(table[key]) == TYPE_NIL):
			others[key] = rest
	return others


static func _rest_of(value: Variant) -> Variant:
	if outlives_its_scene(value):
		return value
	match typeof(value):
		TYPE_ARRAY:
			var list: Array = value.map(_rest_of)
			return null if list.all(_is_nothing) else list
		TYPE_DICTIONARY:
			var table := without_nodes(value)
			return table if table else null
	return null


static func of_node(path: Variant) -> Dictionary:
	return {NODE: path}


# Null for what can't be found again.
static func noted(value: Variant, path_of := {}) -> Variant:
	if SCMachineBase.native_helper(&"save_game_holds_an_object", [value]):
		return null if _is_deeper_than(DEEPEST, value) else _with_notes(value, path_of)
	return value.duplicate(true) if value is Array or value is Dictionary else value


static func _with_notes(value: Variant, path_of: Dictionary) -> Variant:
	match typeof(value):
		TYPE_ARRAY, TYPE_DICTIONARY:
			var turned := _with_notes.bind(path_of)
			var notes = value.map(turned) if value is Array else _table_of(value, turned)
			return {TYPE: _type_of(value).map(noted), LIST: notes} if value.is_typed() else notes
		TYPE_OBJECT:
			return _note_of(value, path_of) if is_instance_valid(value) else null
		TYPE_CALLABLE, TYPE_SIGNAL, TYPE_RID:
			return null
	return value


static func _note_of(thing: Object, path_of: Dictionary) -> Variant:
	if thing is Resource:
		var file = ProjectFiles.noted(thing)
		return {FILE: file} if file else null
	return of_node(path_of[thing]) if path_of.has(thing) else null


# `nodes`: those in the scene, by their paths. Null for what isn't there any more.
static func found(note: Variant, nodes := {}) -> Variant:
	# Nothing is noted in lists and tables with a type.
	if not (note is Array or note is Dictionary) or note.is_typed():
		return note
	if note is Array:
		return note.map(found.bind(nodes))
	if note.has(FILE):
		return ProjectFiles.find(note[FILE])
	if note.has(NODE):
		var node = nodes.get(note[NODE])
		return node if is_instance_valid(node) else null
	if note.has(TYPE):
		return _typed(found(note.get(LIST), nodes), found(note[TYPE]))
	return _table_of(note, found.bind(nodes))


# A table's keys have one, and its values.
static func _type_of(list: Variant) -> Array:
	if list is Array:
		return [list.get_typed_builtin(), list.get_typed_class_name(), list.get_typed_script()]
	return [list.get_typed_key_builtin(), list.get_typed_key_class_name(), list.get_typed_key_script(),
			list.get_typed_value_builtin(), list.get_typed_value_class_name(), list.get_typed_value_script()]


# Players may have changed a saved game.
static func _typed(list: Variant, type: Variant) -> Variant:
	if not type is Array or not range(0, type.size(), 3).all(func(i): return type[i] is int and type[i + 1] is StringName):
		return list
	if list is Array and type.size() == 3:
		return Array(list, type[0], type[1], type[2])
	if list is Dictionary and type.size() == 6:
		return Dictionary(list, type[0], type[1], type[2], type[3], type[4], type[5])
	return list


static func _table_of(table: Dictionary, turned: Callable) -> Dictionary:
	var all := {}
	for key in table:
		all[turned.call(key)] = turned.call(table[key])
	return all


# A node that was there may be gone.
static func _is_nothing(value: Variant) -> bool:
	return typeof(value) in [TYPE_NIL, TYPE_OBJECT] and not is_instance_valid(value)


static func _is_deeper_than(levels: int, value: Variant) -> bool:
	var inside: Array = []
	match typeof(value):
		TYPE_ARRAY:
			inside = value
		TYPE_DICTIONARY:
			inside = value.keys() + value.values()
	return levels < 0 or inside.any(func(each): return _is_deeper_than(levels - 1, each))
