# What the project's scripts decide in _ready: who is there at this point of the story, who is seen, and what signs say.
#
# When a scene comes again, they decide anew. Where that is something else than the last time, it counts. Where it is the same, they
# know nothing new, and all is as it was left or saved.
extends RefCounted

const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const OnceMore := preload("tallowmere_once_more.gd")
const OwnState := preload("tallowmere_own_state.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const SceneTiles := preload("tallowmere_scene_tiles.gd")
const SetGoing := preload("tallowmere_set_going.gd")
const Visit := preload("tallowmere_visit.gd")

const LOOKS := [&"visible", &"disabled", &"process_mode", &"input_pickable", &"text", &"monitoring", &"monitorable",
		&"collision_layer", &"collision_mask", &"emitting", &"enabled"]
# Scripts mostly switch these only with set_deferred.
const LATE := [&"disabled", &"process_mode", &"monitoring", &"monitorable", &"text"]
# In the world, scripts often choose these by chance. Then only whether they do so at all tells what they know.
const CHOSEN := [&"position", &"rotation", &"scale", &"transform", &"modulate", &"texture", &"frame", &"transparency",
		&"material_override", &"light_energy", &"light_color",
		&"energy"]
# Such as the rooms of a map that were found, or the night outside. Elsewhere, scripts mostly choose colours by chance.
const ON_SCREEN := [&"texture", &"modulate", &"self_modulate", &"color", &"selected", &"button_pressed", &"value"]
# What scripts rarely read.
const HANDED := [&"visible", &"modulate", &"self_modulate", &"disabled"]
# On regions whose ways were baked in the game.
const BAKED := &"tallowmere_baked"
# Stands for all files, where a record of an earlier version doesn't know what scripts had made.
const ANYTHING := ""
# In place of how many of a kind they had made: they know by themselves who is there.
const REMEMBERED := 0

# Class -> those of the above that it has.
static var _known_looks := {}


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
		Visit.now.age_before = record.get("age_before", 0.0) + (0.0 if age else record.get("age", 0.0))
		for region in own.values().filter(func(node): return node is NavigationRegion2D or node is NavigationRegion3D):
			region.bake_finished.connect(region.set_meta.bind(BAKED, true))
		for path in gone:
			own.erase(path)
		for path in record.get("players", {}):
			if own.has(path):
				Visit.now.before_ready[path] = KeptByScripts.plain_values_of(own[path])
		if not age:
			_hand_looks(own, record.get("nodes", {}))
		SetGoing.let_timers_rest(own, record.get("nodes", {}), age)
		_hear_who_shows(scene, own)
		scene.ready.connect(KeptByScripts.note_who_dealt.bind(KeptByScripts.bags_of(own.values() + [scene])), CONNECT_ONE_SHOT)
		scene.ready.connect(_note.bind(scene, own, {} if age else record.get("nodes", {})), CONNECT_ONE_SHOT)
		if record:
			var tweens := scene.get_tree().get_processed_tweens()
			scene.ready.connect(SetGoing.catch_up.bind(scene, tweens, age), CONNECT_ONE_SHOT)
			if age:
				scene.ready.connect(OnceMore.tell.bind(scene, record, tweens, age), CONNECT_ONE_SHOT)
		# A page that opens the level pauses the game. When that is loaded, the player has read it, and nothing would end the pause.
		var tree := scene.get_tree()
		if age and not tree.paused:
			scene.ready.connect(func(): SCMachineBase.native_helper(&"end_pause_by_script", [tree]), CONNECT_ONE_SHOT)


# Notes in whose _ready each node is shown or hidden: whoever is gone won't do so again.
static func _hear_who_shows(scene: Node, own: Dictionary) -> void:
	var changed := []
	# All that are seen tell so as they come into the tree, too.
	var hear := func(node: Node, was_visible: bool) -> void:
		if node.visible != was_visible:
			changed.append(node.get_instance_id())
	var note := func(path: String) -> void:
		for id in changed:
			Visit.now.shown_by[id] = path
		changed.clear()
	var seen := own.values().filter(func(node): return node is CanvasItem or node is Node3D or node is CanvasLayer)
	for node in seen:
		node.visibility_changed.connect(hear.bind(node, node.visible))
	for path in own:
		if own[path].get_script():
			own[path].ready.connect(note.bind(path), CONNECT_ONE_SHOT)
	scene.ready.connect(func():
		note.call("")
		for node in seen.filter(is_instance_valid):
			node.visibility_changed.disconnect(hear), CONNECT_ONE_SHOT)


# The path of whoever has shown or hidden the node in _ready, or what it lies in. Empty for the scene, or when nobody has.
static func shown_by(node: Node) -> String:
	while node and not Visit.now.shown_by.has(node.get_instance_id()):
		node = node.get_parent()
	return Visit.now.shown_by[node.get_instance_id()] if node else ""


# Behind a door, scripts that show three hearts write over it where there were two. What they don't touch is as it was left.
static func _hand_looks(own: Dictionary, notes: Dictionary) -> void:
	for path in own:
		var properties: Dictionary = notes.get(path, {}).get("properties", {})
		# What only scripts had shown in _ready, they show again if it is still so: another tip may be in its place by now.
		var first: Dictionary = notes.get(path, {}).get("first_looks", {})
		# Nobody knows whether scripts had shown so what had been handed to them so already.
		var handed: Array = notes.get(path, {}).get("handed_looks", [])
		for look in HANDED if own[path] is Control else []:
			if (properties.has(look) and _may_be_handed(own[path], look, properties[look])
					and (look in handed or not _are_alike(properties[look], first.get(look)))):
				own[path].set(look, properties[look])
				Visit.now.handed_looks.get_or_add(own[path].get_instance_id(), []).append(look)


# The game may wait for a button that was there. But one that was hidden may be needed again, and scripts know what the player can pay.
static func _may_be_handed(control: Control, look: StringName, then: Variant) -> bool:
	if look == &"disabled":
		return control is BaseButton
	return (look == &"visible" and not then) or not has_buttons(control)


static func has_buttons(node: Node) -> bool:
	return node is BaseButton or not node.find_children("*", "BaseButton", true, false).is_empty()


static func is_heard_by_scripts(node: Node, told: StringName) -> bool:
	return node.has_signal(told) and node.get_signal_connection_list(told).any(func(connection):
		# A lambda that needs nothing of its node belongs to the script itself.
		var hearing: Object = connection.callable.get_object()
		return hearing and ProjectFiles.is_own_script(hearing if hearing is Script else hearing.get_script()))


# In a loaded game, they fall in _ready as they did: the player has found the note that tells how to open the safe. `chance`: 0 when it
# isn't known.
static func _let_dice_fall(scene: Node, chance: int) -> void:
	Visit.now.chance = chance if chance else randi()
	var later := randi()
	seed(Visit.now.chance)
	var first := randi()
	seed(Visit.now.chance)
	scene.ready.connect(func(): Visit.now.are_dice_thrown = randi() != first or KeptByScripts.have_dice(scene), CONNECT_ONE_SHOT)
	if chance:
		scene.ready.connect(func(): seed(later), CONNECT_ONE_SHOT)


# In _ready, scripts put the camera below the hero, and his trail into the level. Each time, it is the same one.
static func _know_who_moved(scene: Variant, own: Dictionary) -> void:
	for path in own if is_instance_valid(scene) else {}:
		var node = own[path]
		if is_instance_valid(node) and scene.is_ancestor_of(node):
			var stands := str(scene.get_path_to(node))
			if stands.get_base_dir() != path.get_base_dir() and not own.has(stands):
				SceneNodes.keep_home(node, path)


# Machines do nothing before that. `notes`: behind a door, those of the last visit.
static func _note(scene: Node, own: Dictionary, notes: Dictionary) -> void:
	_know_who_moved(scene, own)
	_know_who_moved.call_deferred(scene, own)
	Visit.now.sent_away += own.keys().filter(func(path):
		return not is_instance_valid(own[path]) or own[path].is_queued_for_deletion())
	for node in scene.find_children("*", "", true, false):
		KeptByScripts.note_first_known(node, scene)
		if node is Timer:
			SetGoing.hear_timer(node, scene, notes.get(str(scene.get_path_to(node)), {}))
		var first := {}
		# No script has put a player's trailer where that is by now.
		var is_pulled: bool = Visit.now.pulled_from.has(node.get_instance_id())
		for look in _looks_of_class(node):
			if not (is_pulled and look in [&"position", &"transform"]):
				first[look] = node.get(look)
		Visit.now.first_looks[node.get_instance_id()] = first
		if ProjectFiles.is_own_script(node.get_script()):
			Visit.now.first_steps[node.get_instance_id()] = OwnState.steps_of(node)
	KeptByScripts.note_first_known(scene, scene)
	_note_late.call_deferred(scene, _hand_late_looks(own, notes))


# Scripts may only now leave on what they had switched off a moment after the scene had begun. So it is off until then, and whether they
# write over that tells. Gives what they were handed, by their ids.
static func _hand_late_looks(own: Dictionary, notes: Dictionary) -> Dictionary:
	var handed := {}
	for path in own:
		var late: Dictionary = notes.get(path, {}).get("late_looks", {})
		for look in late if is_instance_valid(own[path]) and not own[path].is_queued_for_deletion() else {}:
			if look != &"text":
				own[path].set(look, late[look])
				handed.get_or_add(own[path].get_instance_id(), {})[look] = late[look]
	return handed


static func _looks_of_class(node: Node) -> Array:
	var type := node.get_class()
	if not _known_looks.has(type):
		# As they are stored: a 3D node has its place in its transform.
		var names := ClassDB.class_get_property_list(type).filter(func(property): return property.usage & PROPERTY_USAGE_STORAGE
			).map(func(property): return StringName(property.name))
		_known_looks[type] = (LOOKS + (ON_SCREEN if node is Control or node is CanvasModulate else CHOSEN)).filter(func(look): return look in names)
	return _known_looks[type]


# As a scene begins for the first time, machines have switched theirs as well by now.
static func _note_late(scene: Variant, handed: Dictionary) -> void:
	for node in scene.find_children("*", "", true, false) if is_instance_valid(scene) and scene.is_inside_tree() else []:
		var first := first_looks_of(node)
		var late: Dictionary = handed.get(node.get_instance_id(), {})
		for look in LATE:
			if late.has(look) or (first.has(look) and first[look] != node.get(look)):
				Visit.now.late_looks.get_or_add(node.get_instance_id(), {})[look] = node.get(look)
			if late.has(look) and is_same(node.get(look), late[look]):
				node.set(look, first.get(look, late[look]))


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
			noted[look] = told_by(first[look]) if node is Control or not (look in CHOSEN and Visit.now.are_dice_thrown) else true
	return noted


# As a record has it: a picture goes by its file.
static func told_by(look: Variant) -> Variant:
	return look.resource_path if look is Resource else look


static func late_looks_of(node: Node) -> Dictionary:
	return Visit.now.late_looks.get(node.get_instance_id(), {})


# In which looks scripts have decided otherwise than `about` tells of the last time. But a beaten boss opens the bars of his arena no more:
# nobody has decided that they are as in the scene's file by now.
static func news_of(node: Node, fresh: Node, about: Dictionary, record: Dictionary) -> Array:
	var now := noted_of(node, fresh)
	var then: Dictionary = about.get("first_looks", {})
	var late := late_looks_of(node)
	var looks := first_looks_of(node).keys()
	if about.has("shown_by") and _is_gone(about.shown_by, record):
		looks = looks.filter(func(look): return now.has(look) or late.has(look))
	return looks.filter(func(look):
		# Before _ready, some have been made as they were left. But a moment later they are as scripts want them each time.
		var in_the_end = late.get(look, now.get(look))
		if look in CHOSEN and (is_same(now.get(look), true) or is_same(then.get(look), true)):
			return now.has(look) != then.has(look)
		return ((late.has(look) or not _are_alike(now.get(look), then.get(look)))
				and not _are_alike(in_the_end, about.get("late_looks", {}).get(look, then.get(look)))))


# Not those who go in _ready each time.
static func _is_gone(path: String, record: Dictionary) -> bool:
	return record.gone.any(func(each): return (path + "/").begins_with(each + "/") and not each in record.sent_away)


# In a loaded game, it stays as it was saved. So nobody has seen what scripts have decided now, and it is still news behind the next door.
static func forget_news(node: Node, look: StringName, fresh: Node, about: Dictionary) -> void:
	var looks := first_looks_of(node)
	var first = about.get("first_looks", {}).get(look, fresh.get(look))
	# Of a picture, the record has only the file, and of what was chosen by chance, only that it was.
	if typeof(first) != typeof(looks[look]):
		return
	looks[look] = first
	# What they had been handed then, they are to be handed behind the next door, too.
	if look in about.get("handed_looks", []):
		Visit.now.handed_looks.get_or_add(node.get_instance_id(), []).append(look)
	var late: Dictionary = Visit.now.late_looks.get(node.get_instance_id(), {})
	late.erase(look)
	if about.get("late_looks", {}).has(look):
		Visit.now.late_looks.get_or_add(node.get_instance_id(), {})[look] = about.late_looks[look]


# Nor has anybody met those who weren't there as the game was saved. `kind`: the file of one.
static func forget_newcomer(kind: String, record: Dictionary) -> void:
	if record.first_made.has(kind):
		Visit.now.first_made[kind] = record.first_made[kind]
	else:
		Visit.now.first_made.erase(kind)


# A saved game has fewer digits of a number, such as of the angle of a drawbridge.
static func _are_alike(one: Variant, other: Variant) -> bool:
	return is_same(one, other) or (one is float and other is float and is_equal_approx(one, other))


# The paths of those who weren't there as the last visit began, and are now. `nodes`: by their paths.
static func newcomers_in(nodes: Dictionary, record: Dictionary) -> Array:
	var made := Visit.now.made_by_scripts.keys().filter(func(path): return nodes.has(path))
	var kinds := made.map(func(path): return SceneNodes.made_of(nodes[path]))
	var next := next_ones_in(record)
	var known := kinds.filter(func(kind): return (_are_as_many(kind, record)
			or (kinds.count(kind) == 1 and kind in next))) + [""]
	if ANYTHING in record.first_made or (Visit.now.are_dice_thrown and SceneTiles.are_laid_out_anew(nodes, record.nodes)):
		made.clear()
	return (made.filter(func(path): return not SceneNodes.made_of(nodes[path]) in known)
			+ record.sent_away.filter(func(path): return nodes.has(path)))


# Else scripts have heard of others, such as the animals that were bought since. But where the player has planted some himself, or cut some
# down, scripts that know of it make as many as stood there.
static func _are_as_many(kind: String, record: Dictionary) -> bool:
	var then = record.first_made.get(kind, REMEMBERED)
	var now = Visit.now.first_made.get(kind)
	var left: int = record.nodes.values().filter(func(about): return about.get("made") == kind).size()
	return then != REMEMBERED and (then == now or not left in [then, now])


# The files of what scripts had put in the place of what they had begun with, such as the second level in that of the first.
static func next_ones_in(record: Dictionary) -> Array:
	var made: Array = record.nodes.values().map(func(about): return about.get("made")).filter(func(kind): return kind)
	var is_one_gone: bool = record.first_made.keys().any(func(file):
		return record.first_made[file] != REMEMBERED and not file in made)
	return made.filter(func(kind): return made.count(kind) == 1) if is_one_gone else []


# A level that scripts bring takes the place of the one that they had brought, and the plants that they remember by themselves that of
# those that were planted: so they will the next time. `kind`: its file. Gives the paths of such.
static func replaced_by(newcomer: String, kind: String, record: Dictionary) -> Array:
	var beside: Array = record.nodes.keys().filter(func(path): return path.get_base_dir() == newcomer.get_base_dir())
	var alike := beside.filter(func(path): return kind and record.nodes[path].get("made") == kind)
	if alike:
		Visit.now.first_made[kind] = REMEMBERED
	return alike + beside.filter(func(path):
		var made = record.nodes[path].get("made")
		return made in record.first_made and made != kind and not Visit.now.first_made.has(made))


# Rows on the screen that a script fills as it hears from outside of the scene, such as from the bag in an autoload. What lies in there, that
# one knows, also where just as much does as the last time.
static func note_rows_filled_from_outside(scene: Node, nodes: Array) -> void:
	var are_filled := {}
	for node in nodes:
		var row: Node = node.get_parent() if not node.owner and SceneNodes.made_of(node) else null
		if row and not are_filled.has(row):
			are_filled[row] = is_filled_from_outside(row, scene)
		if are_filled.get(row):
			Visit.now.first_made[SceneNodes.made_of(node)] = REMEMBERED


# In a saved game, too, these are as _ready has made them: it has told each what is in it. Gives the paths of such, and of those that were
# saved there. `nodes`: by their paths.
static func rows_filled_from_outside(nodes: Dictionary, record: Dictionary, scene: Node) -> Array:
	var rows := {}
	for path in Visit.now.made_by_scripts.keys().filter(func(each): return nodes.has(each)):
		var above: String = path.get_base_dir()
		if nodes.has(above) and not rows.has(above):
			rows[above] = is_filled_from_outside(nodes[above], scene)
	return (nodes.keys() + record.nodes.keys()).filter(func(path): return rows.get(path.get_base_dir())) if rows else []


# Whether a script that hears from outside of the scene shows it, such as hearts for the health in an autoload: it knows what is so by now.
# `many`: of a row, how many are in there. Who only hands signals on doesn't know that.
static func is_shown_from_outside(node: Node, scene: Node, many := -1) -> bool:
	var above := node
	while above and above != scene and (above is Control or above is CanvasLayer):
		if ProjectFiles.is_own_script(above.get_script()) and above.get_incoming_connections().any(_is_told_from_outside.bind(scene, many)):
			return true
		above = above.get_parent()
	return false


static func is_filled_from_outside(row: Node, scene: Node) -> bool:
	return row is Container and is_shown_from_outside(row, scene, row.get_children().filter(func(node):
		return not node.is_queued_for_deletion()).size())


static func _is_told_from_outside(connection: Dictionary, scene: Node, many: int) -> bool:
	var teller: Object = connection.signal.get_object()
	return (teller is Node and ProjectFiles.is_own_script(teller.get_script()) and teller != scene
			and not scene.is_ancestor_of(teller) and (many < 0 or KeptByScripts.knows_as_many(teller, many)))


# The last animal may have been sold meanwhile. Gives the paths of such.
static func forgotten_in(record: Dictionary) -> Array:
	var remembered: Array = record.first_made.keys().filter(func(kind): return record.first_made[kind] == REMEMBERED)
	for kind in remembered:
		Visit.now.first_made[kind] = REMEMBERED
	return record.nodes.keys().filter(func(path): return record.nodes[path].get("made") in remembered)
