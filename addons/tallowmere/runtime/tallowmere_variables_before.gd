# What a slot's variables were before they were saved, until the scene that belongs to them is saved there, too.
#
# A saved game is two files. Recording the scene takes a moment, and by then the player may be beaten, or the program be killed.
# New variables with the older scene are a dead end: the coins are paid, and the door is still shut. So the older ones come back.
#
# After a kill, whoever looks into the slot next does that. For this they also lie in a file of their own, with the sum of the
# scene's file that belongs to them. Where only variables are saved there is none: phones end programs right after a save.
extends RefCounted

const Warnings := preload("tallowmere_warnings.gd")

# Behind the name of the file with the variables. Those of slots end with ".json".
const ASIDE := ".before"

# File of variables that were saved just now -> what was in it, until the scene is saved there, too, or the frame ends.
static var _before := {}
# File of variables whose scene couldn't be saved in this frame -> the state that has tried.
static var _refused_in := {}


# ---- As a game is saved ----

# `state`: the one in which they are saved.
static func keep(path: String, state: Resource = null) -> void:
	# One state may save there several times.
	if not _before.has(path):
		_before[path] = FileAccess.get_file_as_string(path)
		_forget_all.call_deferred()
	if state and _refused_in.get(path) == state:
		_refused_in.erase(path)
		_put_back_unless_renewed.call_deferred(path, FileAccess.get_file_as_string(path), _sum_of_scene(path))


# The scene is to follow. Whoever saves the variables may know that already, and whoever saves the scene does.
static func lay_aside(path: String) -> void:
	if _before.has(path) and not FileAccess.file_exists(path + ASIDE):
		DirAccess.make_dir_recursive_absolute(path.get_base_dir())
		var note := {"scene": _sum_of_scene(path), "variables": _before[path]}
		SCMachineBase.native_helper(&"write_whole", [path + ASIDE, JSON.stringify(note)])


static func forget(path: String) -> void:
	_before.erase(path)
	_take_away(path + ASIDE)


static func put_back(path: String) -> void:
	if _before.has(path):
		_put_back(path, _before[path])
		_before.erase(path)


static func _forget_all() -> void:
	_before.keys().map(forget)


# The scene can't be saved now. Variables that the same state saves behind it belong to it, too.
static func stay(path: String, state: Resource) -> void:
	put_back(path)
	_refused_in[path] = state
	(func() -> void: _refused_in.erase(path)).call_deferred()


# Somebody may have got up since and saved it all, or have deleted it.
static func _put_back_unless_renewed(path: String, text: String, sum_of_scene: String) -> void:
	if FileAccess.file_exists(path) and _sum_of_scene(path) == sum_of_scene:
		_put_back(path, text)


# ---- After a kill ----

# Called before anybody looks into the slot. Players may have changed the file.
static func put_in_order(path: String) -> void:
	if _before.has(path) or not FileAccess.file_exists(path + ASIDE):
		return
	var note = _parsed(FileAccess.get_file_as_string(path + ASIDE))
	if not _is_note(note):
		Warnings.say(("Save Game: %s is damaged and was thrown away. It is there only when the program was ended while it saved a game, so "
				+ "the variables in that slot may be newer than its scene. If the player can't go on there, delete the slot and begin anew.")
				% (path + ASIDE))
	elif note.scene == _sum_of_scene(path):
		_put_back(path, note.variables)
		return
	_take_away(path + ASIDE)


static func _is_note(note: Variant) -> bool:
	return (note is Dictionary and note.get("scene") is String and note.get("variables") is String
			and (not note.variables or _parsed(note.variables) is Dictionary))


# The engine's own shorter way prints an error for what is no JSON.
static func _parsed(text: String) -> Variant:
	var json := JSON.new()
	return json.data if json.parse(text) == OK else null


# ---- Files ----

# `text`: empty when there was no file. Where the disk is full, they stay aside for the next one who looks.
static func _put_back(path: String, text: String) -> void:
	if not text:
		_take_away(path)
	elif not SCMachineBase.native_helper(&"write_whole", [path, text]):
		return
	_take_away(path + ASIDE)


static func _take_away(path: String) -> void:
	if FileAccess.file_exists(path):
		DirAccess.remove_absolute(path)


static func scene_beside(path: String) -> String:
	return path.trim_suffix(".json") + ".scene.json"


# Empty when there is none.
static func _sum_of_scene(path: String) -> String:
	var scene := scene_beside(path)
	return FileAccess.get_md5(scene) if FileAccess.file_exists(scene) else ""
