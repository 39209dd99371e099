# The pages by which the player has come into the game, such as a splash, a choice of languages, the title and a page of slots.
# Whoever has saved the game and led him there has ended it for the day, and doesn't do so again when it is loaded.
#
# They begin with the project's main scene, and end where somebody plays or the game is saved. When a game begins at once, its title is
# the first page that loads games.
extends RefCounted

const SceneFile := preload("tallowmere_scene_file.gd")
const ScenePurpose := preload("tallowmere_scene_purpose.gd")
const Visit := preload("tallowmere_visit.gd")

# File -> purpose, in the order in which they lead on, without rounds.
static var _pages := {}
# The file of the scene behind them, in which the game has begun.
static var _first_level := ""


# Called with each scene that comes, before its visit begins.
static func lead_to(scene: Node) -> void:
	var last: String = Visit.now.file if Visit.now.scene else _begin(scene)
	var file := scene.scene_file_path
	if not file or (_pages and not _pages.has(file) and _pages.keys().back() != last):
		return
	var page := ScenePurpose.of(scene)
	if not (_pages or page.loads):
		return
	while _pages.has(file):
		_pages.erase(_pages.keys().back())
	if _is_before_game(page):
		_pages[file] = page
		return
	if not _first_level:
		_first_level = file
	# What leads into the game by itself may do so again later, such as a film.
	while _pages and _pages.values().back().is_passed_by():
		_pages.erase(_pages.keys().back())


# Nobody plays there, and nothing is saved. But a film may have the hero in it, and the title may show him, too; and like a page of slots,
# it may save a new game at once. Of a title over the first level, see tallowmere_way_out.gd.
static func _is_before_game(page: ScenePurpose) -> bool:
	var before := _pages.keys()
	if not page.saves and (not page.has_players or page.is_passed_by()):
		return true
	if _could_load(before):
		return false
	if page.has_players:
		return page.loads and not (page.saves or page.pauses or page.looks or page.leads_to(before))
	var only_leads_back: bool = page.ways and page.ways.keys().all(func(way): return way in before)
	return not only_leads_back and (page.loads or not _could_choose(before))


# The title may have no machines, and a maker may play a later scene by itself.
static func _begin(scene: Node) -> String:
	var main_scene := _main_scene()
	var first := main_scene if main_scene else scene.scene_file_path
	_pages = {first: ScenePurpose.new()}
	_first_level = ""
	return first


static func _main_scene() -> String:
	return ResourceUID.ensure_path(ProjectSettings.get_setting("application/run/main_scene", ""))


static func has(file: String) -> bool:
	return _pages.has(file)


# Whether the game ends for the day when the player is led there. Games are loaded there, or it is the first page with a choice, or
# leads on to one scene only, such as "Start". Else it is a map, and so is what leads back. Behind a title that loads games, an inn may
# do so, too, in which the player is asked where to go.
static func is_title(file: String) -> bool:
	var page: ScenePurpose = _pages.get(file)
	if not page:
		return false
	var before := _pages.keys().slice(0, _pages.keys().find(file))
	if page.loads and not (page.asks and page.ways.size() > 1 and _could_load(before)):
		return true
	return not page.leads_to(before) and (not _could_choose(before) or (page.only_starts() and not _could_load(before)))


# Whether it is one after all: no games are loaded there, and it leads to several levels. A title without "Continue" leads to one. Their
# files have to be looked at for that.
static func is_map(file: String) -> bool:
	var page: ScenePurpose = _pages.get(file)
	if not page or page.loads:
		return false
	if page.levels < 0:
		page.levels = 0
		for way in page.ways:
			page.levels += int(page.levels < 2 and _leads_into_game(way))
	return page.levels > 1


static func _leads_into_game(way: String) -> bool:
	if way == ScenePurpose.SOMEWHERE:
		return true
	return SceneFile.is_there(way) and not is_title(way) and ScenePurpose.in_file(way).is_part_of_game()


static func _could_choose(before: Array) -> bool:
	return before.any(func(file): return _pages[file].offers_choice())


static func _could_load(before: Array) -> bool:
	return before.any(func(file): return _pages[file].loads and _pages[file].waits)


# Whether the title may lie over that scene: the game begins there, and not behind a page that loads games.
static func may_have_title(file: String) -> bool:
	var before := _pages.keys()
	if has(file):
		before.resize(before.find(file))
	return (has(file) or file == _first_level) and not (before.has(_main_scene()) and _could_load(before))


# Whether the program begins by leading there by itself, whatever the player wants.
static func begins_with(file: String) -> bool:
	for each in _pages:
		if each == file or _pages[each].waits:
			return each == file
	return false
