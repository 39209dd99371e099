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
		var value = _at_rest(node, what)
		if value is Resource:
			value = ProjectFiles.noted(value)
		# A picture that the game has made up can't be found again.
		if value != null:
			about.changed[what] = value


# Without what passes, such as fades and blinks.
static func _at_rest(node: Node, what: StringName) -> Variant:
	if what.begins_with(GROUP):
		return node.is_in_group(what.trim_prefix(GROUP))
	return SCMachineBase.native_helper(&"at_rest", [node, what])


# Also what was changed only since the record was taken. Machines that are back in their states may show another picture.
static func put_back(node: Node, about: Dictionary, machines_are_back: bool) -> void:
	if not machines_are_back:
		_show_picture(node, about)
	var changed: Dictionary = about.get("changed", {})
	var before: Dictionary = node.get_meta(BEFORE, {})
	for what in changed:
		if not before.has(what) and _can_change(node, what):
			before[what] = _at_rest(node, what)
			node.set_meta(BEFORE, before)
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
	var now = _at_rest(node, what)
	if what == &"texture":
		node.set(what, value if value is Texture2D else ProjectFiles.find(value) as Texture2D)
	elif typeof(value) != typeof(now) or value == now:
		return
	elif not what.begins_with(GROUP):
		SCMachineBase.native_helper(&"set_for_good", [node, what, value])
	elif value:
		node.add_to_group(what.trim_prefix(GROUP), true)
	else:
		node.remove_from_group(what.trim_prefix(GROUP))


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
