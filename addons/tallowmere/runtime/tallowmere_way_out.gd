# Where a saved game goes on when whoever has saved it then leads the player out of the scene.
#
# "Save and quit" ends the game for the day: once it is loaded, whoever has saved is back where the player had led him, or the game
# would end again. But a won level that saves and shows a map, or leads to the next one, does so once more. Nobody says which of
# both is meant. So the saved game notes where the player was led, and what would be different if that was the end. Which it was is
# decided when the game is loaded. Where a title may lie over a village, it is told by who led the player there: a won level that comes
# again may have no way on.
#
# A page such as "See you soon" or the credits is neither: the note moves on with the player.
#
#   `note`, as he is led on       notes all that, and decides nothing yet
#   `settle`, as it is loaded     decides
#
# Others tell them what they have to know for that:
#
#   tallowmere_way_in.gd          which scenes lie before the game, such as the title: whoever is led there has ended it
#   tallowmere_led_by.gd          whether the player has led a machine on, or the game
#   tallowmere_scene_purpose.gd   what there is to do in a scene, whoever has led him there
#   tallowmere_scene_record.gd    what would be different if it was the end: see `_note_end`
extends RefCounted

const Doorway := preload("tallowmere_doorway.gd")
const LeadingOut := preload("tallowmere_leading_out.gd")
const LedBy := preload("tallowmere_led_by.gd")
const SceneArrival := preload("tallowmere_scene_arrival.gd")
const SceneFile := preload("tallowmere_scene_file.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")
const ScenePurpose := preload("tallowmere_scene_purpose.gd")
const SceneRecord := preload("tallowmere_scene_record.gd")
const Visit := preload("tallowmere_visit.gd")
const WayIn := preload("tallowmere_way_in.gd")

# So often in a row, the player may be led there and then out of the game. Then it was the end after all: no mistake is to lock him out
# for ever.
const MOST_TURNS := 4
# And so often in a row, he may load the game where he was led, before he plays there.
const MOST_TRIES := 2


# ---- As the player is led on ----

# The program may go on for a while, and save the game once more.
static func quit(machine: Node) -> void:
	LeadingOut.note(machine)
	LeadingOut.take_ways_on([machine])
	note(machine._core_save_number(), machine.get_tree().current_scene, null)


# Called as a machine leads the player on. `save_number`: the game that was saved on its way there, if there is one. `next`: null
# when the program ends. `all_is_put_back`: the scene begins anew with nothing but what there was before. That can't be the next level, so
# whoever has saved has ended the game.
static func note(save_number: int, scene: Node, next: Node, all_is_put_back := false) -> void:
	var to := next.scene_file_path if next else ScenePurpose.QUITS
	var games: Array = Visit.now.ends.keys().filter(func(path): return save_number in Visit.now.ends[path].get("games", []))
	var has_quit: bool = games and scene and _has_quit(scene)
	for path in games:
		_renew(path, _led_to.bind(ScenePurpose.QUITS if all_is_put_back else to, next, Visit.now.ends[path], has_quit))
	if scene and Visit.now.led_here:
		var purpose := ScenePurpose.of(scene)
		if _is_page(purpose) and _goes_on_by_itself(scene, save_number) and not WayIn.has(scene.scene_file_path):
			Visit.now.led_here.map(_renew.bind(_led_further.bind(to)))
			games += Visit.now.led_here
		elif _ends_the_game(to) and not _is_played_in(scene):
			Visit.now.led_here.map(_renew.bind(_led_out.bind(purpose)))
	Visit.now.leads_on = games
	Visit.now.leads_on_by = save_number


# Whether the player has had enough for today, and could have played on there: by a button or a key he has opened a menu, or leaves at once.
# Whoever has won is led out by something else. Who lies down in a bed or travels from a bonfire hasn't had enough, either.
static func _has_quit(scene: Node) -> bool:
	var pausing := SceneMenus.pauses().map(func(pause): return pause.machine)
	# What a script has paused may be won. And in a puzzle, buttons are moves, but for those in a menu.
	if not pausing and (scene.get_tree().paused
			or not (ScenePurpose.are_players_in(scene) or LeadingOut.machines().any(LedBy.is_in_opened_menu))):
		return false
	var leading := pausing if pausing else LeadingOut.machines()
	var players := Doorway.players_in(scene)
	# A hero who digs out the treasure has a key for that, too.
	var led_by := SceneMenus.with_askers(leading).filter(func(machine):
		return leading.has(machine) or not players.any(func(player): return player.is_ancestor_of(machine)))
	return led_by.any(LedBy.player) and not led_by.any(LedBy.is_deed) and not led_by.any(_is_of_thing.bind(scene, players))


# What the player sees and walks up to. Around a menu there is nothing, or a button, or the whole level.
static func _is_of_thing(machine: SCMachine, scene: Node, players: Array) -> bool:
	var around: Node = machine
	while around and not (around is CanvasItem or around is Node3D or around is CanvasLayer):
		around = around.get_parent()
	return ((around is Node2D or around is Node3D) and scene.is_ancestor_of(around)
			and not players.any(func(player): return player == around or player.is_ancestor_of(around) or around.is_ancestor_of(player))
			and ([around] + around.get_children()).any(_is_there_to_see) and not around.find_children("*", "BaseButton", true, false))


static func _is_there_to_see(node: Node) -> bool:
	return (node is CollisionObject2D or node is Sprite2D or node is AnimatedSprite2D or node is CollisionObject3D
			or node is GeometryInstance3D)


static func _renew(path: String, renewed: Callable) -> void:
	var record := SceneFile.read(path) if FileAccess.file_exists(path) else {}
	if record:
		renewed.call(record)
		SceneFile.write(record, path)


# `end`: what is different when the game ends there.
static func _led_to(record: Dictionary, to: String, next: Node, end: Dictionary, has_quit: bool) -> void:
	var turns: int = record.way_out.get("turns", MOST_TURNS)
	if next and ScenePurpose.of(next).is_the_end():
		turns = 0 if record.way_out else 1
	record.way_out = end.merged({"to": to, "turns": turns, "has_quit": has_quit, "had_players": Visit.now.had_players})
	record.way_out.erase("games")


# Nobody has led on from a game that was saved there once more since. It wasn't the end, either.
static func _led_further(record: Dictionary, to: String) -> void:
	if record.way_out:
		record.way_out.to = to
		record.way_out.turns = maxi(record.way_out.turns, 1)


# He may only have looked at a map or a level, from which he can play on. And a talk may only have said good-bye.
static func _led_out(record: Dictionary, purpose: ScenePurpose) -> void:
	var goes_on: bool = purpose.ways.has(record.scene) or (Visit.now.had_players and not _only_ends_the_game(purpose))
	if record.way_out and not goes_on:
		record.way_out.turns -= 2 if purpose.talks else 1


# Whether there was nothing to do for the player but to go on there. A hero may have slept, or cheered.
static func _is_page(purpose: ScenePurpose) -> bool:
	if Visit.now.had_players:
		return purpose.is_passed_by()
	return (not (purpose.has_something_to_do() or purpose.loads or purpose.pauses)
			and (purpose.ways.size() <= 1 or _only_ends_the_game(purpose)))


# Not when a menu that belongs to no scene leads him out, or a hero who dies there. But an autoload may lead through a page of its own.
static func _goes_on_by_itself(scene: Node, save_number: int) -> bool:
	if save_number and save_number == Visit.now.led_here_by:
		return true
	return SceneMenus.with_askers(LeadingOut.machines()).any(ScenePurpose.machines_in(scene).has)


# Whether the player has done something there beside leaving it, or leaves in the midst of a talk.
static func _is_played_in(scene: Node) -> bool:
	for machine in scene.find_children("*", "SCMachine", true, false):
		var does := []
		machine.active_states().map(func(state): does.append_array(state.actions))
		if (not LeadingOut.machines().has(machine) and (ScenePurpose.of_actions(does).is_part_of_game()
				or SCMachineBase.native_helper(&"is_led_on_by_others", [machine]))):
			return true
	return false


static func _ends_the_game(way: String) -> bool:
	return way == ScenePurpose.QUITS or WayIn.is_title(way)


# Also where no way leads on.
static func _only_ends_the_game(purpose: ScenePurpose) -> bool:
	return purpose.ways.keys().all(_ends_the_game)


# ---- As the game is loaded ----

# `record`: the saved game that lies there. It is loaded in that scene. `is_looked_for`: by the level itself, to which the player has
# come since.
static func settle(record: Dictionary, path: String, scene: Node, is_looked_for: bool) -> void:
	var way_out: Dictionary = record.way_out
	if not way_out:
		return
	if _was_the_end(record, scene):
		_go_back(record)
		SceneFile.write(record, path)
	elif is_looked_for or Visit.now.looked_for.has(path):
		# Until he leaves. The game that he goes on with elsewhere is still the same.
		Visit.now.looked_for[path] = true
		_go_back(record)
	elif way_out.turns <= 0:
		way_out.turns = 1
		SceneFile.write(record, path)
		_go_back(record)
	elif not _may_be_title(way_out.to, scene) or Visit.now.has_been_played():
		Visit.now.tries.erase(path)
	elif Visit.now.tries.get(path, 0) < MOST_TRIES:
		# The next level begins anew. Or it is a title that nobody knows for one, and he tries again.
		Visit.now.tries[path] = Visit.now.tries.get(path, 0) + 1
	else:
		Visit.now.tries.erase(path)
		_go_back(record)


static func _was_the_end(record: Dictionary, scene: Node) -> bool:
	var way_out: Dictionary = record.way_out
	var to: String = way_out.to
	var here := scene.scene_file_path
	if way_out.has_quit and _may_be_title(to, scene):
		return true
	# Most scenes begin anew for the next level.
	if to == record.scene:
		return false
	if (_ends_the_game(to) and not WayIn.is_map(to)) or (WayIn.has(to) and WayIn.has(here)):
		return true
	if to != here or Visit.now.had_players:
		return false
	# He may have been led to a page from which he only comes back by loading the game, such as a pause or a bag. When nobody has played
	# in the scene that was saved, either, one with something to do may be the last puzzle.
	var purpose := ScenePurpose.of(scene)
	if not purpose.ways or not purpose.has_something_to_do():
		return true
	return way_out.had_players and _only_ends_the_game(purpose)


# The title may lie over the first level, or show the hero. But nobody falls there, and it doesn't load the game at once.
static func _may_be_title(to: String, scene: Node) -> bool:
	return (to == scene.scene_file_path and not Visit.now.fall and not SceneArrival.is_new(scene)
			and WayIn.may_have_title(to))


static func _go_back(record: Dictionary) -> void:
	record.nodes.merge(record.way_out.nodes, true)
	for part in ["others", "open_menus", "outside", "put_away"]:
		record[part] = record.way_out[part]
	# The player stands in the goal already, and that has heard of it.
	for about in record.nodes.values():
		for other in about.get("touches", {}):
			about.touches[other] = true
	record.way_out = {}


# What is different when the player is led out of the loaded game: still the same, when that goes on behind its save.
static func end_of(scene: Node, record: Dictionary) -> Dictionary:
	var end := SceneRecord.end_of(scene)
	for part in end if record.way_out else {}:
		end[part] = record.way_out.get(part, end[part])
	return end
