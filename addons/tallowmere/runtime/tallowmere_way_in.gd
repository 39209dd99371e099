# The scenes by which the player comes into the game, such as a splash, the title and a page of slots: nobody plays or saves there.
# Whoever has saved the game and led the player there has ended it for the day, and doesn't do so again when it is loaded. A map
# between the title and the first level is on the way in, too, but not on the way to where games are loaded.
extends RefCounted

const Doorway := preload("tallowmere_doorway.gd")
const Visit := preload("tallowmere_visit.gd")

# Their files, without rounds: the last one is the newest.
static var _files := [ResourceUID.ensure_path(ProjectSettings.get_setting("application/run/main_scene", ""))].filter(
		func(file): return file)
# The files of the scenes in which somebody has played or saved. As keys.
static var _in_the_game := {}


# Called with the file of each scene that comes, before its visit begins.
static func lead_to(file: String) -> void:
	if _files.has(file):
		_files.resize(_files.find(file) + 1)
	elif not _files or (Visit.now.file == _files.back() and not _in_the_game.has(Visit.now.file)):
		_files.append(file)


static func note_game_in(file: String) -> void:
	_in_the_game[file] = true


static func note_who_plays(scene: Node) -> void:
	if not _in_the_game.has(scene.scene_file_path) and Doorway.players_in(scene):
		note_game_in(scene.scene_file_path)


# Whether it is to be seen in the scene itself: games are loaded there, and nobody plays or saves. A program that continues as it
# begins hasn't shown its title yet.
static func is_title(scene: Node) -> bool:
	var does := {}
	for machine in scene.find_children("*", "SCMachine", true, false):
		for state in machine.all_states():
			for action in state.actions:
				if action is SCSaveGameAction:
					does[action.what] = true
	return (does.has(SCSaveGameAction.LOAD_THE_SCENE) and not does.has(SCSaveGameAction.SAVE_THE_SCENE)
			and not Doorway.players_in(scene))


# Asked where a game is loaded.
static func has(file: String) -> bool:
	return (file == Visit.now.file or _files.has(file)) and not _in_the_game.has(file)
