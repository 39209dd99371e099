# Where a saved game goes on when whoever has saved it then leads the player out of the scene.
#
# "Save and quit" ends the game for the day: once it is loaded, whoever has saved is back where the player had led him, or the game
# would end again. But a won level that saves and shows a map, or leads to the next one, does so once more. Nobody says which of
# both is meant. So the saved game notes where the player was led, and what would be different if that was the end. Which it was is
# decided when the game is loaded.
#
# A page such as "See you soon" or the credits is neither: the note moves on with the player.
extends RefCounted

const LeadingOut := preload("tallowmere_leading_out.gd")
const SceneFile := preload("tallowmere_scene_file.gd")
const ScenePurpose := preload("tallowmere_scene_purpose.gd")
const Visit := preload("tallowmere_visit.gd")
const WayIn := preload("tallowmere_way_in.gd")

# So often in a row, a loaded game leads on without anybody playing. Then it was the end after all: no mistake is to lock the player
# out for ever.
const MOST_TURNS := 3

# The files of saved games that have led on since they were loaded, without anybody having played since. As keys.
static var _not_played := {}


# ---- As the player is led on ----

# The program may go on for a while, and save the game once more.
static func quit(machine: Node) -> void:
	LeadingOut.note(machine)
	LeadingOut.take_ways_on([machine])
	note(machine._core_save_number(), machine.get_tree().current_scene, null)


# Called as a machine leads the player on. `save_number`: the game that was saved on its way there, if there is one. `next`: null
# when the program ends.
static func note(save_number: int, scene: Node, next: Node) -> void:
	var to := next.scene_file_path if next else ""
	var games: Array = Visit.now.ends.keys().filter(func(path): return save_number in Visit.now.ends[path].get("games", []))
	for path in games:
		_note_in(path, to, next, Visit.now.ends[path])
	if scene and Visit.now.led_here and _leads_only_to(to, scene):
		for path in Visit.now.led_here:
			_note_in(path, to, next)
			games.append(path)
	Visit.now.leads_on = games


# `end`: what is different when the game ends there. Without it, that is known already.
static func _note_in(path: String, to: String, next: Node, end := {}) -> void:
	var record := SceneFile.read(path) if FileAccess.file_exists(path) else {}
	if not record or not (end or record.way_out):
		return
	var turns := MOST_TURNS
	if next:
		var purpose := ScenePurpose.of(next)
		if record.way_out and not _is_played(to, purpose):
			turns = record.way_out.turns - int(not end.is_empty())
			_not_played[path] = true
		if purpose.is_the_end():
			turns = mini(turns, 1)
	if end:
		record.way_out = end.duplicate()
		record.way_out.erase("games")
	record.way_out.merge({"to": to, "turns": turns}, true)
	SceneFile.write(record, path)


# Whether the scene is only a page on the way there.
static func _leads_only_to(to: String, scene: Node) -> bool:
	var purpose := ScenePurpose.of(scene)
	if purpose.has_players or purpose.saves or purpose.loads or purpose.pauses or purpose.asks:
		return false
	var ways: Array = purpose.ways.keys()
	if not ways:
		return purpose.told.size() == 1
	return ((ways.size() == 1 and ways[0] in [to, ScenePurpose.SOMEWHERE])
			or (ways + [to]).all(_ends_the_game))


static func _ends_the_game(way: String) -> bool:
	return way == ScenePurpose.QUITS or WayIn.is_title(way)


# An epilogue is the end, though it asks the player something, and a title may show the hero.
static func _is_played(file: String, purpose: ScenePurpose) -> bool:
	var is_end: bool = purpose.ways and purpose.ways.keys().all(_ends_the_game)
	return (file != ResourceUID.ensure_path(ProjectSettings.get_setting("application/run/main_scene", ""))
			and (purpose.has_players or purpose.saves or (purpose.is_part_of_game() and not is_end)))


# Called when a scene has come.
static func note_who_plays(scene: Node) -> void:
	if not _not_played or not scene or not _is_played(scene.scene_file_path, ScenePurpose.of(scene)):
		return
	for path in _not_played:
		var record := SceneFile.read(path) if FileAccess.file_exists(path) else {}
		if record and record.way_out:
			record.way_out.turns = MOST_TURNS
			SceneFile.write(record, path)
	_not_played.clear()


# ---- As the game is loaded ----

# `record`: the saved game that lies there. It is loaded in that scene. `is_looked_for`: by the level itself, to which the player has
# come since.
static func settle(record: Dictionary, path: String, scene: Node, is_looked_for: bool) -> void:
	var way_out: Dictionary = record.way_out
	_not_played.erase(path)
	if not way_out:
		return
	if _was_the_end(way_out.to, scene):
		_go_back(record)
		record.way_out = {}
		SceneFile.write(record, path)
	elif is_looked_for:
		_go_back(record)
	elif way_out.turns <= 0:
		way_out.turns = 1
		SceneFile.write(record, path)
		_go_back(record)


# The player may load the game on the way in, or where he was led to and nobody plays. "Try again" in the game itself means a map
# when he was led to one.
static func _was_the_end(to: String, scene: Node) -> bool:
	if not to or (WayIn.has(to) and WayIn.has(scene.scene_file_path)):
		return true
	if to == scene.scene_file_path:
		return not (Visit.now.had_players or ScenePurpose.of(scene).is_part_of_game())
	return WayIn.is_title(to) and not _picks_levels(to)


# Scenes that have gone have to be looked at in their files.
static func _picks_levels(file: String) -> bool:
	return WayIn.ways_from(file).filter(func(way):
		return SceneFile.is_there(way) and ScenePurpose.in_file(way).is_part_of_game()).size() > 1


static func _go_back(record: Dictionary) -> void:
	record.nodes.merge(record.way_out.nodes, true)
	for part in ["others", "open_menus", "outside", "put_away"]:
		record[part] = record.way_out[part]
