# Prepares what a template will need, so that its first use in the middle of play doesn't make the game stutter.
extends RefCounted

const Touch := preload("tallowmere_touch.gd")

# The scene changer comes last. Each of the others brings some of what it needs.
const PARTS := ["carry_over", "story", "doorway", "outside", "scene_arrival", "input", "own_state", "scene_loot", "scene_return",
		"scene_record", "way_out", "scene_save", "scene_changer"]

static var _kept: Array[Resource] = []
# Loads the scene changer, and with it all that saves games. It holds it until the game ends.
static var _loader: Thread


# Called for each template once in a run of the game. Loading a template has loaded its scenes and sounds with it; what
# is left are the files that its actions only name.
static func warm_up(machine: Node, template: Resource) -> void:
	for state in template.all_states():
		for action in state.actions:
			if not action:
				continue
			# A finger whose touch leads to their state comes down before it, and nobody knows of it who didn't listen then.
			if action.get_class().begins_with("SCTouch"):
				Touch.listen(machine.get_tree())
			var changes_scene: bool = action.is_class("SCChangeSceneAction")
			if changes_scene or action.is_class("SCSaveGameAction"):
				_load_scene_changer(machine.get_tree())
			# A scene to go to replaces this one: it would only take up memory until then, and for ever after.
			if not changes_scene:
				_load_named_files(action)


static func _load_named_files(action: Resource) -> void:
	for property in action.get_property_list():
		if property.hint != PROPERTY_HINT_FILE or property.type != TYPE_STRING:
			continue
		var path: String = action.get(property.name)
		if path and ResourceLoader.exists(path):
			_kept.append(ResourceLoader.load(path))


# It takes a quarter of a second, so it does so beside the game. Whoever needs it earlier loads it as ever.
static func _load_scene_changer(tree: SceneTree) -> void:
	if _loader or not OS.has_feature("threads"):
		return
	_loader = Thread.new()
	# A game that begins needs most of its own scripts in its first steps.
	for step in [tree.physics_frame, tree.process_frame, tree.process_frame]:
		await step
	_loader.start(_load_parts)
	tree.root.tree_exiting.connect(_loader.wait_to_finish)


# While a script is loaded, whoever needs another one has to wait. So these come one by one, with a moment for others in between.
static func _load_parts() -> Array:
	return PARTS.map(func(part: String) -> Resource:
		OS.delay_msec(1)
		return load("res://addons/tallowmere/runtime/tallowmere_%s.gd" % part))
