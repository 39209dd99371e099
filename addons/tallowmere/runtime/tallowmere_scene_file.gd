# The files that hold the records of scenes, and what there is in a record. All that the scripts note is named in the tables
# below: nothing else goes into a file or comes out of one.
#
# The file lies beside the one with the variables of its slot. The module writes both, in kinds/scene/slot_file.cpp.
#
# Files hold no objects: items go by the project's file that they come out of, and those that the game has made up are left
# out. Players may have changed a file.
extends RefCounted

const OlderSaves := preload("tallowmere_older_saves.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")

# A scene: its file, for how many seconds its scripts had been at work, by which chance and in which language they began, the
# paths of its own nodes that are gone, what there is to say of the others by their paths, the paths of open menus, what lies
# on the floor, the travellers that it sets up by itself, and how it was outside. In a saved game, also the records of scenes
# that were left before, and what the scene began with. `camera_limits` are those of travellers' cameras by their paths,
# `focus` is the path of the control that had it, and `came_from` the file of the scene that was left for this one. `way_out`:
# where the player was led on to behind the save. `others`: machines outside of the scene that go on behind it, by their
# paths. `put_away`: the paths of those who were hidden or switched off for the way out, and are there again. `shared`: the
# global variables that hold nodes of the scene, `is_played` whether a player has walked there, and `numbers` those that scripts
# knew by themselves. `players`: path -> what his script kept in mind as the scene had begun, and then. `sent_away` are the
# paths of those whom scripts had freed as the scene began, and `first_made` the files of what they had made, and how many of each. `aside`: see tallowmere_scene_origins.gd, and `kept`: tallowmere_kept_by_scripts.gd.
const SCENE := {"scene": TYPE_STRING, "age": TYPE_FLOAT, "age_before": TYPE_FLOAT, "chance": TYPE_INT, "language": TYPE_STRING,
		"gone": TYPE_ARRAY, "sent_away": TYPE_ARRAY, "first_made": TYPE_DICTIONARY, "aside": TYPE_DICTIONARY,
		"kept": TYPE_DICTIONARY, "nodes": TYPE_DICTIONARY, "open_menus": TYPE_ARRAY, "loot": TYPE_ARRAY, "travellers": TYPE_ARRAY,
		"camera_limits": TYPE_DICTIONARY, "left_behind": TYPE_ARRAY, "beginning": TYPE_DICTIONARY, "outside": TYPE_DICTIONARY,
		"focus": TYPE_STRING, "came_from": TYPE_STRING, "way_out": TYPE_DICTIONARY, "others": TYPE_DICTIONARY, "put_away": TYPE_ARRAY,
		"shared": TYPE_DICTIONARY, "is_played": TYPE_BOOL, "numbers": TYPE_DICTIONARY,
		"players": TYPE_DICTIONARY}
# tallowmere_way_out.gd: the file of the next scene, empty when the program ended there, how often the game may lead there once more,
# whether the player had quit, whether somebody played in the scene that was saved, and what is different in the record if that was the end.
const WAY_OUT := {"to": TYPE_STRING, "turns": TYPE_INT, "has_quit": TYPE_BOOL, "had_players": TYPE_BOOL, "nodes": TYPE_DICTIONARY,
		"others": TYPE_DICTIONARY, "open_menus": TYPE_ARRAY, "outside": TYPE_DICTIONARY, "put_away": TYPE_ARRAY}
# tallowmere_outside.gd
const OUTSIDE := {"music": TYPE_ARRAY, "bus": TYPE_STRING_NAME, "fade_seconds": TYPE_FLOAT, "loop": TYPE_BOOL,
		"first_loudness": TYPE_FLOAT, "loudness": TYPE_FLOAT, "pitch": TYPE_FLOAT, "held": TYPE_BOOL, "muted": TYPE_BOOL,
		"speed": TYPE_FLOAT, "pointer": TYPE_ARRAY, "background": TYPE_COLOR, "effects": TYPE_DICTIONARY}
# tallowmere_story.gd
const BEGINNING := {"values": TYPE_DICTIONARY, "arrived": TYPE_ARRAY, "spot": TYPE_STRING_NAME,
		"came_along": TYPE_DICTIONARY}
const ARRIVED := {"template": TYPE_ARRAY, "name": TYPE_STRING_NAME, "holder": TYPE_STRING_NAME, "waits": TYPE_BOOL,
		"values": TYPE_DICTIONARY, "timers": TYPE_ARRAY, "inventories": TYPE_ARRAY}
const INVENTORY := {"name": TYPE_STRING_NAME, "is_worn": TYPE_BOOL, "held": TYPE_ARRAY, "waits": TYPE_BOOL}
# A node, as far as there is something to say.
const NODE := {
	# What the game has made: of what, its kind, and whether it was still to come. With scripts of the project, also where they first
	# saw it, a Transform2D or a Transform3D, for how many seconds it was there, and whether it was in what it is in before that came.
	"made": TYPE_STRING, "kind": TYPE_STRING, "is_announced": TYPE_BOOL, "came_at": TYPE_NIL, "age": TYPE_FLOAT, "came_along": TYPE_BOOL,
	# Whom the project's scripts have connected it to.
	"connected": TYPE_ARRAY,
	# tallowmere_kept_by_scripts.gd
	"places": TYPE_DICTIONARY, "told": TYPE_DICTIONARY,
	# Of a tile map: the cells whose tiles are gone, those that the game has changed, what scripts had painted first, and which of those
	# cells they know by themselves.
	"opened": TYPE_ARRAY, "changed": TYPE_ARRAY, "painted": TYPE_PACKED_BYTE_ARRAY, "known": TYPE_ARRAY,
	# tallowmere_scene_beginning.gd
	"first_looks": TYPE_DICTIONARY, "shown_by": TYPE_STRING, "late_looks": TYPE_DICTIONARY, "handed_looks": TYPE_ARRAY,
	# What was moved: the path at which it stands, and its place among its neighbours. The latter is there for what was made, too.
	"stands": TYPE_STRING, "at": TYPE_INT,
	# In a hand: the path of that, and the place in it.
	"carried": TYPE_DICTIONARY,
	# It was about to vanish, and machines wait for it to leave.
	"is_leaving": TYPE_BOOL,
	# In an open menu, but written by a machine outside.
	"is_written": TYPE_BOOL,
	# In what it differs from a fresh one.
	"properties": TYPE_DICTIONARY, "files": TYPE_DICTIONARY, "within": TYPE_DICTIONARY,
	# tallowmere_scene_touches.gd
	"touches": TYPE_DICTIONARY, "heard_by": TYPE_DICTIONARY,
	# tallowmere_own_state.gd
	"groups": TYPE_DICTIONARY, "steps": TYPE_ARRAY, "rests": TYPE_ARRAY, "heading": TYPE_VECTOR2,
	"is_current": TYPE_BOOL, "picture": TYPE_ARRAY, "clip": TYPE_ARRAY, "is_held": TYPE_BOOL, "sound": TYPE_ARRAY,
	"tree": TYPE_DICTIONARY, "plays": TYPE_BOOL, "time_left": TYPE_FLOAT, "ended": TYPE_INT, "before_end": TYPE_DICTIONARY,
	"has_sent": TYPE_BOOL, "has_rung": TYPE_BOOL,
	"fields": TYPE_DICTIONARY, "held": TYPE_ARRAY, "worn_by": TYPE_STRING, "memories": TYPE_DICTIONARY,
	"safe_since": TYPE_FLOAT, "health": TYPE_FLOAT, "passes_bearer": TYPE_ARRAY, "reach": TYPE_FLOAT,
	# tallowmere_scene_machines.gd
	"states": TYPE_ARRAY, "around": TYPE_ARRAY, "way": TYPE_ARRAY, "outside_since": TYPE_INT, "actions": TYPE_DICTIONARY,
	"came_from": TYPE_DICTIONARY, "asked_by": TYPE_DICTIONARY, "kept": TYPE_DICTIONARY, "answers": TYPE_DICTIONARY,
	"waits": TYPE_DICTIONARY, "gathered": TYPE_DICTIONARY, "times": TYPE_DICTIONARY,
	"paused": TYPE_BOOL, "paused_in": TYPE_STRING_NAME, "ways": TYPE_DICTIONARY, "turned_back": TYPE_BOOL, "behind_save": TYPE_ARRAY,
	"seen": TYPE_DICTIONARY, "values": TYPE_DICTIONARY, "is_to_begin": TYPE_BOOL, "knows_values": TYPE_BOOL,
	"death_missed_in": TYPE_ARRAY, "done": TYPE_ARRAY,
}
# tallowmere_scene_connections.gd: `arguments` are what was bound, by its places, and `left_out` is how many values of the
# signal the method doesn't get. `method` may be a signal, which it is handed on to.
const CONNECTION := {"signal": TYPE_STRING_NAME, "to": TYPE_STRING, "method": TYPE_STRING_NAME,
		"arguments": TYPE_DICTIONARY, "left_out": TYPE_INT, "flags": TYPE_INT}
# Its place is a Vector2 or a Vector3.
const LOOT := {"below": TYPE_STRING, "place": TYPE_NIL, "held": TYPE_ARRAY, "gold": TYPE_INT, "gold_variable": TYPE_STRING_NAME,
		"sound": TYPE_STRING, "is_of_floor": TYPE_BOOL}
# Its path, what it is made of, and where it first stood: a Transform2D or a Transform3D, or nothing.
const TRAVELLER := {"path": TYPE_STRING, "made": TYPE_STRING, "place": TYPE_NIL}


static func write(record: Dictionary, path: String) -> bool:
	var written := record.duplicate(true)
	for about in _holders_in(written):
		about.held = about.held.map(_row_of).filter(func(row): return row != null)
	assert(not _unknown_in(written), "The tables of tallowmere_scene_file.gd don't know %s." % [_unknown_in(written)])
	written.version = OlderSaves.version()
	return SCMachineBase.native_helper(&"save_game_write", [path, written])


# Empty when there is no record in it.
static func read(path: String) -> Dictionary:
	var json := JSON.new()
	var record = JSON.to_native(json.data) if json.parse(SCMachineBase.native_helper(&"save_game_text", [path])) == OK else null
	OlderSaves.renew(record)
	if not _is_record(record):
		return {}
	for about in _holders_in(record):
		about.held = about.held.map(_stack_of).filter(func(stack): return stack != null)
	for each in _unknown_in(record):
		each[1].erase(each[0])
	return record


# Whether the scene is one of the project's, and still there.
static func is_there(scene_file: String) -> bool:
	return (SCMachineBase.native_helper(&"lies_in_project", [scene_file])
			and ResourceLoader.exists(scene_file, "PackedScene"))


# ---- Items ----

# The parts of a record that say who or what holds stacks of items.
static func _holders_in(record: Dictionary) -> Array:
	return _parts_of(record).map(func(part): return part[0]).filter(func(about): return about.get("held") is Array)


static func _row_of(stack: SCItemStack) -> Variant:
	var note = ProjectFiles.noted(stack)
	return [note[0], note[2], note[1]] if note else null


static func _stack_of(row: Variant) -> SCItemStack:
	return ProjectFiles.find([row[0], row[2], row[1]]) if row is Array and row.size() == 3 else null


# ---- What there is in it ----

# All parts of a record, each with its table.
static func _parts_of(record: Dictionary) -> Array:
	var parts := [[record, SCENE], [record.outside, OUTSIDE]]
	parts += (record.nodes.values() + record.others.values()).map(func(about): return [about, NODE])
	parts += record.loot.map(func(about): return [about, LOOT])
	parts += record.travellers.map(func(about): return [about, TRAVELLER])
	if record.way_out:
		parts += [[record.way_out, WAY_OUT], [record.way_out.outside, OUTSIDE]]
		parts += (record.way_out.nodes.values() + record.way_out.others.values()).map(func(about): return [about, NODE])
	if record.beginning:
		parts.append([record.beginning, BEGINNING])
	for row in record.beginning.get("arrived", []):
		parts.append([row, ARRIVED])
		parts += row.inventories.map(func(about): return [about, INVENTORY])
	for other in record.left_behind:
		parts += _parts_of(other)
	return parts


# [name, part] for what the part's table doesn't know, or knows as something else.
static func _unknown_in(record: Dictionary) -> Array:
	var unknown := []
	for part in _parts_of(record):
		for name in part[0]:
			if not part[1].has(name) or not _is_of(part[1][name], part[0][name]):
				unknown.append([name, part[0]])
	return unknown


# ---- Whether it is a record ----

static func _is_record(record: Variant) -> bool:
	return (_fits_whole(record, SCENE) and _fits(record.outside, OUTSIDE)
			and (record.gone + record.aside.keys() + record.put_away + record.open_menus + record.shared.keys()).all(_is_name)
			and record.kept.values().all(func(notes): return notes is Dictionary)
			and _are_nodes(record.nodes) and _are_nodes(record.others)
			and record.loot.all(_is_loot) and (not record.way_out or _is_way_out(record.way_out))
			and record.travellers.all(func(about): return _fits_whole(about, TRAVELLER))
			and record.left_behind.all(_is_record) and (not record.beginning or _is_beginning(record.beginning)))


static func _is_way_out(about: Dictionary) -> bool:
	return (_fits_whole(about, WAY_OUT) and _fits(about.outside, OUTSIDE) and _are_nodes(about.nodes)
			and _are_nodes(about.others) and (about.open_menus + about.put_away).all(_is_name))


static func _are_nodes(notes: Dictionary) -> bool:
	return notes.keys().all(_is_name) and notes.values().all(_is_node)


static func _is_beginning(about: Dictionary) -> bool:
	return _fits_whole(about, BEGINNING) and about.values.keys().all(_is_name) and about.arrived.all(_has_arrived)


static func _has_arrived(row: Variant) -> bool:
	return (_fits_whole(row, ARRIVED) and row.values.keys().all(_is_name) and row.timers.all(_is_timer)
			and row.inventories.all(_is_inventory))


static func _is_inventory(about: Variant) -> bool:
	return _fits_whole(about, INVENTORY)


static func _is_timer(row: Variant) -> bool:
	return row is Array and row.size() == 3 and _is_name(row[0]) and row[1] is String and row[2] is float


static func _is_node(about: Variant) -> bool:
	return (_fits(about, NODE) and (about.get("states", []) + about.get("around", [])).all(_is_name)
			and about.get("values", {}).keys().all(_is_name)
			and about.get("connected", []).all(func(connection): return _fits_whole(connection, CONNECTION)))


static func _is_loot(about: Variant) -> bool:
	return _fits_whole(about, LOOT) and (about.place is Vector2 or about.place is Vector3)


static func _fits(about: Variant, parts: Dictionary) -> bool:
	return about is Dictionary and parts.keys().all(func(part):
		return not about.has(part) or _is_of(parts[part], about[part]))


static func _is_of(type: int, value: Variant) -> bool:
	return type in [TYPE_NIL, typeof(value)]


static func _fits_whole(about: Variant, parts: Dictionary) -> bool:
	return _fits(about, parts) and about.has_all(parts.keys())


static func _is_name(value: Variant) -> bool:
	return value is String or value is StringName
