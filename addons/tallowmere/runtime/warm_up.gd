# Prepares what a template will need, so that its first use in the middle of play doesn't make the game stutter.
extends RefCounted

const Touch := preload("tallowmere_touch.gd")

static var _kept: Array[Resource] = []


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
			# A scene to go to replaces this one: it would only take up memory until then, and for ever after.
			if not action.is_class("SCChangeSceneAction"):
				_load_named_files(action)


static func _load_named_files(action: Resource) -> void:
	for property in action.get_property_list():
		if property.hint != PROPERTY_HINT_FILE or property.type != TYPE_STRING:
			continue
		var path: String = action.get(property.name)
		if path and ResourceLoader.exists(path):
			_kept.append(ResourceLoader.load(path))
