# What actions have changed on things of the world for good: what is seen and solid, how lights shine, whether it rains,
# which pictures are shown and in what colour, who is in which group, and through which camera the player looks. The record
# of a scene keeps it.
extends RefCounted

const OwnState := preload("tallowmere_own_state.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")

# On what was changed: how it was before, by property or group.
const BEFORE := &"tallowmere_changed_for_good"
const GROUP := "group:"
const COLORS: Array[StringName] = [&"modulate", &"self_modulate"]
# On what fades, blinks or flickers: what the property is when that is over.
const IN_THE_END := {
	&"visible": [&"tallowmere_fading_in", &"tallowmere_light_going", &"tallowmere_seen_at_rest"],
	&"enabled": [&"tallowmere_light_going"],
	&"energy": [&"tallowmere_light_energy", &"tallowmere_steady_energy"],
	&"light_energy": [&"tallowmere_light_energy", &"tallowmere_steady_energy"],
}
const FADES: Array[StringName] = [
		&"tallowmere_fade", &"tallowmere_light_fade_energy", &"tallowmere_light_fade_light_energy"]


static func note(node: Node, about: Dictionary) -> void:
	if _is_camera(node) and node.is_current():
		about.is_current = true
	if node is AnimatedSprite2D or node is AnimatedSprite3D:
		about.picture = [node.animation, node.frame, node.is_playing()]
	# In somebody's hands, nothing is solid.
	if not node.has_meta(BEFORE) or SceneNodes.is_carried(node):
		return
	about.changed = {}
	for what in node.get_meta(BEFORE):
		var value = _in_the_end(node, what)
		if value is Resource:
			value = ProjectFiles.noted(value)
		# A picture that the game has made up can't be found again.
		if value != null:
			about.changed[what] = value


static func _in_the_end(node: Node, what: StringName) -> Variant:
	if what in COLORS:
		return SCMachineBase.native_helper(&"lasting_color", [node, what])
	for mark in IN_THE_END.get(what, []):
		if node.has_meta(mark):
			return node.get_meta(mark)
	return _now(node, what)


static func _now(node: Node, what: StringName) -> Variant:
	return node.is_in_group(what.trim_prefix(GROUP)) if what.begins_with(GROUP) else node.get(what)


# Also what was changed only since the record was taken. Machines that are back in their states may show another picture.
static func put_back(node: Node, about: Dictionary, machines_are_back: bool) -> void:
	if not machines_are_back:
		_show_picture(node, about)
	var changed: Dictionary = about.get("changed", {})
	var before: Dictionary = node.get_meta(BEFORE, {})
	for what in changed:
		if not before.has(what) and _can_change(node, what):
			before[what] = _now(node, what)
			node.set_meta(BEFORE, before)
	# A fade would switch the node when it ends.
	var fades := FADES + before.keys().map(func(property): return &"tallowmere_light_fade_" + property)
	for fade in fades.filter(node.has_meta) if before else []:
		var tween := node.get_meta(fade) as Tween
		if tween and tween.is_valid():
			tween.custom_step(1000)
	# A change of the colour that nobody waits for goes on through a load. A state that has just been entered waits for its.
	const TINT := &"tallowmere_modulate_tween"
	var tint: Tween = node.get_meta(TINT) if node.has_meta(TINT) else null
	if tint and tint.is_valid() and not tint.has_connections(&"finished"):
		tint.kill()
	for what in before:
		_put(node, what, changed.get(what, before[what]))
	# Somebody may have switched it off since, or be leading on to another scene already.
	var can_look: bool = _is_camera(node) and node.is_inside_tree() and node.get(&"enabled") != false
	if can_look and about.get("is_current") and not node.is_current():
		node.make_current()


# Players may have changed what comes out of a file.
static func _can_change(node: Node, what: Variant) -> bool:
	if not what is StringName or what == &"name":
		return false
	return (what.begins_with(GROUP) or what == &"process_mode"
			or (OwnState.has_place(node) and node.get(what) != null))


static func _put(node: Node, what: StringName, value: Variant) -> void:
	var now = _now(node, what)
	if what == &"texture":
		node.set(what, value if value is Texture2D else ProjectFiles.find(value) as Texture2D)
	elif typeof(value) != typeof(now) or (value == now and what != &"disabled"):
		return
	elif what.begins_with(GROUP):
		if value:
			node.add_to_group(what.trim_prefix(GROUP), true)
		else:
			node.remove_from_group(what.trim_prefix(GROUP))
	elif what == &"disabled":
		# Physics may be busy with it, and another change may still be on its way.
		node.set_deferred(what, value)
	else:
		node.set(what, value)


static func _show_picture(sprite: Node, about: Dictionary) -> void:
	var picture: Array = about.get("picture", [])
	if not (sprite is AnimatedSprite2D or sprite is AnimatedSprite3D) or picture.size() != 3:
		return
	var frames: SpriteFrames = sprite.sprite_frames
	if frames and picture[0] is StringName and frames.has_animation(picture[0]) and picture[1] is int:
		sprite.play(picture[0])
		sprite.frame = picture[1]
		if not picture[2]:
			sprite.pause()


static func _is_camera(node: Node) -> bool:
	return node is Camera2D or node is Camera3D
