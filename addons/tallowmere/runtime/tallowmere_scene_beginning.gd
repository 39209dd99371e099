# What the project's scripts decide in _ready: who is there at this point of the story, who is seen, and what signs say.
#
# When a scene comes again, they decide anew. Where that is something else than the last time, it counts. Where it is the same, they
# know nothing new, and all is as it was left or saved.
extends RefCounted

const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Visit := preload("tallowmere_visit.gd")

const LOOKS := [&"visible", &"disabled", &"input_pickable", &"text"]
# Such as the rooms of a map that were found. Elsewhere, scripts mostly choose colours by chance.
const ON_SCREEN := [&"modulate", &"self_modulate", &"color", &"selected", &"button_pressed", &"value"]
# Stands for all files, where a record of an earlier version doesn't know what scripts had made.
const ANYTHING := ""


# Before the scene's children are in the tree. `record`: the one by which it comes again, if any. `age`: for how many seconds the
# scene of a saved game had been played.
static func expect(scene: Node, record: Dictionary, age: float) -> void:
	var gone: Array = record.get("gone", [])
	# In a saved game, they are gone as well: by what its scripts know as it is loaded, they can't decide.
	Visit.now.sent_away = gone.filter(func(path): return path in record.sent_away)
	var own := {}
	for node in scene.find_children("*", "", true, false):
		own[str(scene.get_path_to(node))] = node
	if SceneNodes.have_scripts(own.values() + [scene]):
		_let_dice_fall(scene, record.get("chance", 0) if age else 0)
		Visit.now.began_at = SCMachineBase.native_helper(&"played_seconds", []) - age
		for path in gone:
			own.erase(path)
		scene.ready.connect(_note.bind(scene, own), CONNECT_ONE_SHOT)
		if record:
			scene.ready.connect(_catch_up.bind(scene, record, scene.get_tree().get_processed_tweens(), age), CONNECT_ONE_SHOT)
		# A page that opens the level pauses the game. When that is loaded, the player has read it, and nothing would end the pause.
		var tree := scene.get_tree()
		if age and not tree.paused:
			scene.ready.connect(func(): SCMachineBase.native_helper(&"end_pause_by_script", [tree]), CONNECT_ONE_SHOT)


# In a loaded game, they fall in _ready as they did: the player has found the note that tells how to open the safe. `chance`: 0 when it
# isn't known.
static func _let_dice_fall(scene: Node, chance: int) -> void:
	Visit.now.chance = chance if chance else randi()
	var later := randi()
	seed(Visit.now.chance)
	if chance:
		scene.ready.connect(func(): seed(later), CONNECT_ONE_SHOT)


# Machines do nothing before that.
static func _note(scene: Node, own: Dictionary) -> void:
	Visit.now.sent_away += own.keys().filter(func(path):
		return not is_instance_valid(own[path]) or own[path].is_queued_for_deletion())
	for node in scene.find_children("*", "", true, false):
		for look in (LOOKS + ON_SCREEN if node is Control else LOOKS):
			if look in node:
				Visit.now.first_looks.get_or_add(node.get_instance_id(), {})[look] = node.get(look)


# What _ready has set going, such as the hero's walk into the level, may have been over long ago. What plays for ever only begins from
# where the scene's file has it: a platform would set out from where the record puts it, farther away each time.
static func _catch_up(scene: Node, record: Dictionary, others: Array, age: float) -> void:
	for tween in scene.get_tree().get_processed_tweens():
		if not others.has(tween):
			tween.custom_step(age if tween.get_loops_left() > 0 else 0.0)
	for player: AnimationPlayer in scene.find_children("*", "AnimationPlayer", true, false) if age else []:
		if player.is_playing() and player.get_animation(player.current_animation).loop_mode == Animation.LOOP_NONE:
			player.advance(age)
	# Get ready!
	for timer: Timer in scene.find_children("*", "Timer", true, false) if age else []:
		var left = record.nodes.get(str(scene.get_path_to(timer)), {}).get("time_left", 0.0)
		if timer.one_shot and not timer.is_stopped() and timer.time_left <= age and is_zero_approx(left):
			timer.stop()
			timer.timeout.emit()


# For how long the scene has been played; 0 where no script is in it.
static func seconds_since() -> float:
	return SCMachineBase.native_helper(&"played_seconds", []) - Visit.now.began_at if Visit.now.began_at != INF else 0.0


static func first_looks_of(node: Node) -> Dictionary:
	return Visit.now.first_looks.get(node.get_instance_id(), {})


# For the record: only where that isn't as in the scene's file.
static func noted_of(node: Node, fresh: Node) -> Dictionary:
	var first := first_looks_of(node)
	var noted := {}
	for look in first:
		if not is_same(first[look], fresh.get(look)):
			noted[look] = first[look]
	return noted


# The paths of those who weren't there as the last visit began, and are now. `nodes`: by their paths.
static func newcomers_in(nodes: Dictionary, record: Dictionary) -> Array:
	var known: Array = record.begun_with + [""]
	var made := Visit.now.made_by_scripts.keys().filter(func(path):
		return nodes.has(path) and not SceneNodes.made_of(nodes[path]) in known) if not ANYTHING in record.begun_with else []
	return made + record.sent_away.filter(func(path): return nodes.has(path))


# A level that scripts bring takes the place of the one that they had brought. Gives the paths of such.
static func replaced_by(newcomer: String, record: Dictionary) -> Array:
	return record.nodes.keys().filter(func(path):
		var made: String = record.nodes[path].get("made", "")
		return (path.get_base_dir() == newcomer.get_base_dir() and made in record.begun_with
				and not Visit.now.begun_with.has(made)))
