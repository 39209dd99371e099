# The scenes by which the player comes into the game, such as a splash, a choice of languages, the title and a page of slots.
# Whoever has saved the game and led the player there has ended it for the day, and doesn't do so again when it is loaded.
#
# The first scenes may ask the player something, such as a name, up to the one that does more than lead on. Behind that, only those
# count in which he has nothing to do, such as a page of slots: in all others, the game has begun.
extends RefCounted

const ScenePurpose := preload("tallowmere_scene_purpose.gd")
const Visit := preload("tallowmere_visit.gd")

# File -> purpose, in the order in which they lead on, without rounds.
static var _scenes := {}


# Called with each scene that comes, before its visit begins.
static func lead_to(scene: Node) -> void:
	var file := scene.scene_file_path
	if not file or _scenes and not _scenes.has(file) and Visit.now.file != _scenes.keys().back():
		return
	var begins: bool = not _scenes or _scenes.has(file)
	while _scenes.has(file):
		_scenes.erase(_scenes.keys().back())
	var purpose := ScenePurpose.of(scene)
	if begins and not purpose.has_players or not purpose.is_part_of_game():
		_scenes[file] = purpose
	elif (begins or _scenes.values().back().only_leads_on()) and not purpose.saves and (purpose.loads or not purpose.has_players):
		# A title may show the hero.
		_scenes[file] = purpose


static func has(file: String) -> bool:
	return _scenes.has(file)


# Whether it is the first one, or the first that does more than lead on. A map may lie on the way in, too.
static func is_title(file: String) -> bool:
	for each in _scenes:
		if each == file or not _scenes[each].only_leads_on():
			return each == file and (each == _scenes.keys()[0] or not _scenes[each].only_leads_on())
	return false


static func purpose_of(file: String) -> ScenePurpose:
	return _scenes[file]


# Whether the program begins by leading there by itself, whatever the player wants.
static func begins_with(file: String) -> bool:
	for each in _scenes:
		if each == file or _scenes[each].ways.size() > 1:
			return each == file
	return false
