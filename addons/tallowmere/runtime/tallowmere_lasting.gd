# What actions have changed on things of the world for good: what is seen and solid, how lights shine, whether it rains,
# which pictures are shown and in what colour, and through which camera the player looks. The record of a scene keeps it.
extends RefCounted

const ProjectFiles := preload("tallowmere_project_files.gd")

# On what was changed: how it was before, by property.
const BEFORE := &"tallowmere_changed_for_good"
const PROPERTIES: Array[StringName] = [
		&"visible", &"enabled", &"disabled", &"collision_layer", &"collision_mask", &"texture",
		&"modulate", &"self_modulate", &"emitting", &"energy", &"light_energy", &"color", &"light_color",
		&"shadow_enabled", &"texture_scale", &"omni_range", &"spot_range"]
const COLORS: Array[StringName] = [&"modulate", &"self_modulate"]
# On what fades or blinks: whether it is on in the end.
const ENDS_ON: Array[StringName] = [
		&"tallowmere_fading_in", &"tallowmere_light_going", &"tallowmere_seen_at_rest"]
# On a light that fades in or out, or flickers: its own energy.
const OWN_ENERGY: Array[StringName] = [&"tallowmere_light_energy", &"tallowmere_steady_energy"]
const FADES: Array[StringName] = [
		&"tallowmere_fade", &"tallowmere_light_fade_energy", &"tallowmere_light_fade_light_energy"]


static func note(node: Node, about: Dictionary) -> void:
	if _is_camera(node) and node.is_current():
		about.is_current = true
	# In somebody's hands, nothing is solid.
	if not node.has_meta(BEFORE) or node.has_meta(&"tallowmere_carried"):
		return
	about.changed = {}
	for property in node.get_meta(BEFORE):
		var value = _in_the_end(node, property)
		if value is Resource:
			value = ProjectFiles.noted(value)
		# A picture that the game has made up can't be found again.
		if value != null:
			about.changed[property] = value


static func _in_the_end(node: Node, property: StringName) -> Variant:
	if property in COLORS:
		return SCMachineBase.native_helper(&"lasting_color", [node, property])
	var marks := []
	if property in [&"visible", &"enabled"]:
		marks = ENDS_ON.filter(node.has_meta)
	elif property in [&"energy", &"light_energy"]:
		marks = OWN_ENERGY.filter(node.has_meta)
	return node.get_meta(marks[0]) if marks else node.get(property)


# Also what was changed only since the record was taken.
static func put_back(node: Node, about: Dictionary) -> void:
	var changed: Dictionary = about.changed if about.get("changed") is Dictionary else {}
	var before: Dictionary = node.get_meta(BEFORE, {})
	for property in PROPERTIES:
		if changed.has(property) and not before.has(property) and node.get(property) != null:
			before[property] = node.get(property)
			node.set_meta(BEFORE, before)
	# A fade would switch the node when it ends.
	var fades := FADES + before.keys().map(func(property): return &"tallowmere_light_fade_" + property)
	for fade in fades.filter(node.has_meta) if before else []:
		var tween := node.get_meta(fade) as Tween
		if tween and tween.is_valid():
			tween.custom_step(1000)
	# A change of the colour that nobody waits for goes on through a load. A state that has just been entered waits for its.
	var tint := node.get_meta(&"tallowmere_modulate_tween", false) as Tween
	if tint and tint.is_valid() and not tint.has_connections(&"finished"):
		tint.kill()
	for property in before:
		_put(node, property, changed.get(property, before[property]))
	# Somebody may have switched it off since, or be leading on to another scene already.
	var can_look: bool = _is_camera(node) and node.is_inside_tree() and node.get(&"enabled") != false
	if can_look and about.get("is_current") and not node.is_current():
		node.make_current()


# Players may have changed what comes out of a file.
static func _put(node: Node, property: StringName, value: Variant) -> void:
	if property == &"texture":
		node.set(property, value if value is Texture2D else ProjectFiles.find(value) as Texture2D)
	elif typeof(value) != typeof(node.get(property)):
		return
	elif property == &"disabled":
		# Physics may be busy with it, and another change may still be on its way.
		node.set_deferred(property, value)
	else:
		node.set(property, value)


static func _is_camera(node: Node) -> bool:
	return node is Camera2D or node is Camera3D
