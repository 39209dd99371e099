# What no property of a node tells: which way it went last, whether the player looks through it, which clip or picture plays,
# whether its sound is held, how long a Timer still runs, what the Data on it say, what it holds, what it has seen, whether
# nothing hurts it just now, how far its area reaches, and whether it passes through who bears it. The record of a scene keeps it,
# where it differs from a fresh node.
extends RefCounted

const Move := preload("tallowmere_move.gd")
const NotedValues := preload("tallowmere_noted_values.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Visit := preload("tallowmere_visit.gd")

# What scripts switch off until it is needed, as those of bullets that are used again do in _ready.
const STEPS := {&"set_process": &"is_processing", &"set_physics_process": &"is_physics_processing",
		&"set_process_input": &"is_processing_input", &"set_process_unhandled_input": &"is_processing_unhandled_input"}
# Of an animation tree: the input of a transition. In seconds: as long as no clip is that leads there.
const CHOSEN := "/current_state"
const END := 60.0
# The shapes of ranges. What has a height is mostly somebody's body, which a script makes lower as he ducks: that is over.
const RANGES := ["CircleShape2D", "SphereShape3D"]


static func note(node: Node, fresh: Node, about: Dictionary, scene: Node) -> void:
	if node is VideoStreamPlayer:
		if node.is_playing() != fresh.autoplay:
			about.plays = node.is_playing()
		return
	# There may be hundreds of others, and none has any of this.
	if node is Control:
		return
	if Move.heading_noted_of(node):
		about.heading = Move.heading_noted_of(node)
	if ProjectFiles.is_own_script(node.get_script()) and (runs_by_itself(node, scene) or was_switched(node)):
		_note(about, "steps", steps_of(node))
	# Whoever rides was put there by a script, and his own steps would lead him off the horse.
	if (about.has("stands") or was_switched(node)) and ProjectFiles.is_own_script(node.get_script()):
		_note(about, "rests", STEPS.keys().filter(func(step): return not _takes(step, node)))
	if SceneNodes.is_body(node):
		_note_bearer(node, about, scene)
	elif _is_of_area(node) and _is_of_area(fresh) and reach_of(node) != reach_of(fresh) and SceneNodes.are_scripts_in(scene):
		_note(about, "reach", reach_of(node))
	if _is_camera(node) and node.is_current():
		about.is_current = true
	if node is AnimatedSprite2D or node is AnimatedSprite3D:
		_note(about, "picture", _picture_of(node, fresh))
		_note(about, "is_held", about.has("picture") and _is_held(node))
	elif node is AnimationPlayer:
		_note(about, "is_held", _is_held(node))
		if about.has("is_held") or node.is_playing():
			about.clip = [node.assigned_animation, node.current_animation_position, _own_speed_of(node),
					_loops(node, node.assigned_animation), Array(node.get_queue())]
		elif node.assigned_animation or fresh.autoplay:
			about.clip = [node.assigned_animation]
	elif _is_sound_player(node):
		_note(about, "is_held", SCMachineBase.native_helper(&"is_held_for_itself", [node]))
		_note(about, "sound", _sound_of(node, fresh))
	elif node is AnimationTree:
		_note(about, "tree", _tree_of(node))
	elif node is Timer:
		if fresh.autostart or not node.is_stopped():
			# 0 means that it stands, and a file has 14 decimals.
			about.time_left = 0.0 if node.is_stopped() else maxf(node.time_left, 1e-6)
		_note(about, "is_held", node.paused)
		if Visit.now.countdowns.has(node.get_instance_id()):
			about.ended = Visit.now.countdowns[node.get_instance_id()]
			_note(about, "before_end", Visit.now.before_ends[node.get_instance_id()])
		_note(about, "has_sent", Visit.now.spawners.has(node.get_instance_id()))
		_note(about, "has_rung", Visit.now.rung.has(node.get_instance_id()))
	elif node is SCDataNode and node.data and node.data.definition:
		_note(about, "fields", _fields_that_differ(node, fresh))
	elif node is SCInventory:
		var held: Array = node.copied_stacks()
		if not fresh is SCInventory or _rows(held) != _rows(fresh.copied_stacks()):
			about.held = held
		if node.worn_by:
			about.worn_by = String(node.worn_by)
	elif node is SCPerception:
		var memories: Dictionary = node.memories(scene)
		if memories.values().any(func(memory): return memory):
			about.memories = memories
	elif node is SCHurtBox:
		if node.is_safe():
			about.safe_since = node.safe_since()
		if node.has_global_health() and not node.is_beaten():
			about.health = SCMachineAction.as_number(node.machine().get_value(node.health_variable))


static func steps_of(node: Node) -> Array:
	return STEPS.keys().filter(_takes.bind(node))


static func _takes(step: StringName, node: Node) -> bool:
	return node.call(STEPS[step])


# Such as a wolf that was beaten, or a saw that a lever has stopped. Others mostly stand still for a moment, and what would end it is lost.
static func note_who_was_stopped(node: Node, about: Dictionary) -> void:
	if (node is CollisionObject2D or node is CollisionObject3D) and ProjectFiles.is_own_script(node.get_script()):
		var first: Array = Visit.now.first_steps.get(node.get_instance_id(), STEPS.keys())
		_note(about, "rests", first.filter(func(step): return not _takes(step, node)))


# Not the parts of a hero: with which of them he begins, his own script knows.
static func runs_by_itself(node: Node, scene: Node) -> bool:
	var above := node.get_parent()
	while above and above != scene and not (SceneNodes.is_body(above) and ProjectFiles.is_own_script(above.get_script())):
		above = above.get_parent()
	return node.scene_file_path or above == scene


# Shown or hidden since _ready, such as a jetpack that was found, or a weapon that was put away. What it does goes with that.
static func was_switched(node: Node) -> bool:
	var first: Dictionary = Visit.now.first_looks.get(node.get_instance_id(), {})
	return first.has(&"visible") and first[&"visible"] != node.get(&"visible")


static func _note(about: Dictionary, what: String, value: Variant) -> void:
	if value:
		about[what] = value


# Players may have changed what comes out of a file. A field takes only what fits.
static func put_back(node: Node, fresh: Node, about: Dictionary, scene: Node) -> void:
	if node.has_meta(SCSetVisibleAction.input_inside()):
		SCMachineBase.native_helper(&"wait_to_be_shown", [node])
	# Who died of a hit would slide away from where the game was saved.
	Move.end_push(node)
	if about.has("heading") or Move.heading_noted_of(node):
		SCMachineBase.native_helper(&"put_back_heading", [node, about.get("heading", Vector2.ZERO)])
	# Never off: a hero whom a script had stopped as he died would stand there.
	for step in about.get("steps", []):
		if STEPS.has(step):
			node.call(step, true)
	for step in about.get("rests", []):
		if STEPS.has(step):
			node.call(step, false)
	if about.has("passes_bearer") and _bearer_of(node):
		SceneNodes.let_pass(node, _bearer_of(node), about.passes_bearer)
	# Somebody may have switched it off since, or be leading on to another scene already.
	if (about.get("is_current") and _is_camera(node) and node.is_inside_tree() and node.get(&"enabled") != false
			and not node.is_current()):
		node.make_current()
	if node is VideoStreamPlayer:
		_play_film(node, about.get("plays", fresh is VideoStreamPlayer and fresh.autoplay))
	elif node is AnimatedSprite2D or node is AnimatedSprite3D:
		var picture: Array = about.get("picture", [])
		var goes_on: bool = picture.size() > 2 and picture[2] and picture[0] == node.animation
		# A script may wait in _ready for the end of what it has played.
		if is_same(scene, Visit.now.coming) and _plays_once(node, fresh) and not goes_on:
			node.animation_finished.emit()
		_show_picture(node, fresh, picture)
	elif node is AnimationPlayer:
		# A room that was left in the dark: as it comes again, its script brings back the light.
		var was_playing: bool = about.get("clip") is Array and about.clip.size() > 1
		if was_playing or not is_same(scene, Visit.now.coming) or not _plays_once(node, fresh):
			_play_clip(node, fresh, about.get("clip"))
	elif _is_sound_player(node):
		_play_sound(node, fresh, about.get("sound"))
		var is_held: bool = about.get("is_held") == true
		if SCMachineBase.native_helper(&"is_held_for_itself", [node]) != is_held:
			SCMachineBase.native_helper(&"hold_player", [node, is_held])
	elif node is AnimationTree:
		_travel(node, about.get("tree", {}))
	elif node is Timer:
		# One that a script has started as the scene came, such as before a race, comes to its end. But a bomb that was put out in time doesn't go
		# off, enemies that were beaten aren't sent again, and crops that are brought back aren't to grow beyond ripe, if they know how far they are.
		if about.has("has_sent"):
			Visit.now.spawners[node.get_instance_id()] = true
		if about.has("has_rung"):
			Visit.now.rung[node.get_instance_id()] = true
		var is_begun: bool = (is_same(scene, Visit.now.coming) and not node.is_stopped() and not about.has("has_sent")
				and about.has("has_rung")
				and (SceneNodes.came_with(scene, node) or _keeps_nothing(node.get_parent()))
				and (about.get("time_left") == 0.0 if fresh.autostart else not about.has("time_left")))
		# Earlier versions didn't note it.
		if (about.has("time_left") or not fresh.autostart) and not is_begun:
			_run_for(node, about.get("time_left", 0.0))
		node.paused = about.get("is_held") == true
	elif node is SCDataNode and node.data and node.data.definition:
		var fields := NotedValues.all_found(about.get("fields", {}))
		for field in node.data.definition.field_names():
			if fields.has(field) or fresh is SCDataNode:
				node.set_field(field, fields[field] if fields.has(field) else fresh.get_field(field))
	elif node is SCInventory and (about.has("held") or fresh is SCInventory):
		node.replace_with(about.held if about.has("held") else fresh.copied_stacks())
		node.worn_by = NodePath(about.get("worn_by", ""))
	elif node is SCPerception:
		node.recall(about.get("memories", {}), scene)
	elif node is SCHurtBox and about.has("safe_since"):
		# Players have all of their time again, or whoever has saved with his last heart dies each time.
		node.be_safe(0.0 if node.get_parent().is_in_group(&"player") else about.safe_since, true)


# Whether scripts have a player wait in whichever way: hidden, switched off, or without his steps or his body.
static func is_waiting(player: Node) -> bool:
	var shapes := SCSetCollisionAction.shapes_of(player)
	return (not player.get(&"visible") or player.process_mode == Node.PROCESS_MODE_DISABLED
			or (player.has_method(&"_physics_process") and not player.is_physics_processing())
			or (shapes and shapes.all(func(shape): return shape.disabled)))


static func end_waiting(player: Node) -> void:
	SCMachineBase.native_helper(&"have_there_again", [player])
	STEPS.keys().map(func(step): player.call(step, true))
	# One of several may be for when he ducks.
	var shapes := SCSetCollisionAction.shapes_of(player)
	if shapes.all(func(shape): return shape.disabled):
		shapes.map(func(shape): shape.disabled = false)


# For a loaded game, once everybody wears again what they wore. A global health isn't in the record of a scene, but whoever was
# alive then isn't beaten now.
static func let_live(node: Node, about: Dictionary) -> void:
	if node is SCHurtBox and about.has("health") and node.has_global_health() and node.is_beaten():
		var keeper: SCMachine = node.machine()
		SCInventory.fit_numbers_now(keeper)
		keeper.set_value(node.health_variable, SCMachineAction.keep_whole(keeper, node.health_variable, about.health))


# For when the machines have entered their states. One that plays a picture begins it anew: a blow that has struck would strike
# again. And all that is held goes on then.
static func catch_up(node: Node, about: Dictionary) -> void:
	var is_sprite := node is AnimatedSprite2D or node is AnimatedSprite3D
	if is_sprite and node.is_playing():
		var picture: Array = about.get("picture", [])
		if picture.size() > 2 and picture[1] is int and [node.animation] == [picture[0]]:
			node.frame = picture[1]
	if about.get("is_held") and (is_sprite or node is AnimationPlayer):
		SCMachineBase.native_helper(&"hold_animation", [node])


static func _is_camera(node: Node) -> bool:
	return node is Camera2D or node is Camera3D


static func _is_sound_player(node: Node) -> bool:
	return node is AudioStreamPlayer or node is AudioStreamPlayer2D or node is AudioStreamPlayer3D


# Whether its script begins anew altogether, with neither metadata nor exports.
static func _keeps_nothing(node: Node) -> bool:
	return (node.get_script() and not node.get_meta_list().any(func(mark): return not mark.contains("tallowmere"))
			and not node.get_script().get_script_property_list().any(func(property): return property.usage & PROPERTY_USAGE_STORAGE))


# ---- Pictures and clips ----

static func _is_held(player: Node) -> bool:
	return SCMachineBase.native_helper(&"is_animation_held", [player])


# The player puts its speed scale on top.
static func _own_speed_of(player: AnimationPlayer) -> float:
	if player.is_playing() and player.speed_scale:
		return player.get_playing_speed() / player.speed_scale
	return player.get_meta(&"tallowmere_paused_speed", 1.0)


# As somebody has told it.
static func _plays_once(player: Node, fresh: Node) -> bool:
	if not player is AnimationPlayer:
		return (player.is_playing() and player.animation != fresh.autoplay
				and not player.sprite_frames.get_animation_loop(player.animation))
	return player.is_playing() and player.current_animation != fresh.autoplay and not _loops(player, player.current_animation)


static func _loops(player: AnimationPlayer, clip: String) -> bool:
	return player.has_animation(clip) and player.get_animation(clip).loop_mode != Animation.LOOP_NONE


# Empty for one that plays, or stands still, as it does by itself.
static func _picture_of(sprite: Node, fresh: Node) -> Array:
	var plays: bool = sprite.is_playing()
	var speed: float = sprite.get_playing_speed() / sprite.speed_scale if plays and sprite.speed_scale else 1.0
	var is_as_at_first: bool = (sprite.animation == (StringName(fresh.autoplay) if fresh.autoplay else fresh.animation)
			and plays == (fresh.autoplay != "") and (plays or sprite.frame == fresh.frame) and speed == 1.0)
	return [] if is_as_at_first else [sprite.animation, sprite.frame, plays, speed]


static func _show_picture(sprite: Node, fresh: Node, picture: Array) -> void:
	var frames: SpriteFrames = sprite.sprite_frames
	if picture.size() < 3:
		if not _picture_of(sprite, fresh):
			return
		picture = [StringName(fresh.autoplay) if fresh.autoplay else fresh.animation, fresh.frame, fresh.autoplay != ""]
	if frames and picture[0] is StringName and frames.has_animation(picture[0]) and picture[1] is int:
		# An animation without pictures can't be played.
		sprite.animation = picture[0]
		sprite.play(picture[0], picture[3] if picture.size() > 3 and picture[3] is float else 1.0)
		sprite.frame = picture[1]
		if not picture[2]:
			sprite.pause()


# `clip`: its name, where it is, how fast, whether it loops, and which ones wait behind it; only the name of the last one when none plays. Null
# when none ever has, and in older files for what plays by itself.
static func _play_clip(player: AnimationPlayer, fresh: Node, clip: Variant) -> void:
	if clip is Array and clip.size() > 2 and player.has_animation(str(clip[0])) and clip[1] is float and clip[2] is float:
		if clip.size() > 3 and clip[3] is bool and clip[3] != _loops(player, str(clip[0])):
			SCMachineBase.native_helper(&"loop_clip", [player, str(clip[0]), clip[3]])
		player.play(str(clip[0]), -1, clip[2], clip[2] * player.speed_scale < 0.0)
		player.seek(clip[1], true, true)
		for next in clip[4] if clip.size() > 4 and clip[4] is Array else []:
			if player.has_animation(str(next)):
				player.queue(str(next))
	elif clip is Array or not fresh.autoplay:
		if player.is_playing():
			player.stop(true)
		if clip and player.has_animation(str(clip[0])):
			player.assigned_animation = str(clip[0])
	elif player.current_animation != fresh.autoplay:
		player.play(fresh.autoplay)


# Of each part of the tree: in which state it is, and since how many seconds.
static func _tree_of(tree: AnimationTree) -> Dictionary:
	var states := {}
	for property in tree.get_property_list():
		var playback = tree.get(property.name)
		if playback is AnimationNodeStateMachinePlayback and playback.get_current_node():
			states[property.name] = [playback.get_current_node(), playback.get_current_play_position()]
		elif property.name.ends_with(CHOSEN) and playback:
			# Whatever it leads to has been played by now.
			states[property.name] = [StringName(playback), END]
	return states


# Earlier versions noted only the state.
static func _travel(tree: AnimationTree, states: Dictionary) -> void:
	var seconds := 0.0
	for part in states:
		var then: Array = states[part] if states[part] is Array and states[part].size() == 2 else [states[part], 0.0]
		if not part is String or not then[0] is StringName or not then[1] is float:
			continue
		var playback = tree.get(part)
		if playback is AnimationNodeStateMachinePlayback and playback.get_current_node() != then[0]:
			playback.start(then[0])
			seconds = maxf(seconds, then[1])
		elif part.ends_with(CHOSEN) and playback != String(then[0]):
			tree.set(part.trim_suffix(CHOSEN) + "/transition_request", String(then[0]))
			seconds = maxf(seconds, then[1])
	if seconds > 0.0:
		_advance_unheard(tree, seconds)


# What its clips have called and played by then isn't called again, such as a chest that pays.
static func _advance_unheard(tree: AnimationTree, seconds: float) -> void:
	var clips: AnimationMixer = tree.get_node_or_null(tree.anim_player) if tree.anim_player else tree
	var silent := []
	for name in clips.get_animation_list() if clips else []:
		var clip := clips.get_animation(name)
		for i in clip.get_track_count():
			if clip.track_get_type(i) in [Animation.TYPE_METHOD, Animation.TYPE_AUDIO] and clip.track_is_enabled(i):
				clip.track_set_enabled(i, false)
				silent.append([clip, i])
	tree.advance(0.0)
	tree.advance(seconds)
	for track in silent:
		track[0].track_set_enabled(track[1], true)


# Its next rounds are as long as ever.
static func _run_for(timer: Timer, seconds: float) -> void:
	var whole_round := timer.wait_time
	timer.stop()
	if seconds > 0.0:
		timer.start(seconds)
		timer.wait_time = whole_round


static func _play_film(player: VideoStreamPlayer, plays: bool) -> void:
	if plays and not player.is_playing():
		player.play()
	elif not plays and player.is_playing():
		player.stop()


# ---- What somebody bears ----

# What a script has put into a hero's hand would push him about. Who passes through others isn't noted: mostly that is for a moment,
# as in a dash, and whatever would end it is lost.
static func _note_bearer(body: Node, about: Dictionary, scene: Node) -> void:
	var bearer := _bearer_of(body)
	var passes := SceneNodes.who_passes(body, bearer) if bearer else []
	# Without scripts, only joints do that.
	if true in passes and SceneNodes.are_scripts_in(scene):
		about.passes_bearer = passes


static func _bearer_of(body: Node) -> Node:
	return SceneNodes.body_around(body.get_parent(), body)


# ---- How far areas reach ----

# As a tower that was upgraded. 0 for what is no such shape.
static func reach_of(node: Node) -> float:
	return node.shape.radius if _is_of_area(node) and node.shape and node.shape.get_class() in RANGES else 0.0


static func _is_of_area(node: Node) -> bool:
	return ((node is CollisionShape2D and node.get_parent() is Area2D)
			or (node is CollisionShape3D and node.get_parent() is Area3D))


# Only this one: others may have the same shape.
static func let_reach(node: Node, far: float) -> void:
	if far > 0.0 and reach_of(node) not in [0.0, far]:
		if node.shape.resource_path:
			node.shape = node.shape.duplicate()
		node.shape.radius = far


# ---- Sounds ----

# Whether it plays, where it is, and whether it loops. Empty for one that is silent, as it is by itself.
static func _sound_of(player: Node, fresh: Node) -> Array:
	var fades_out := player.has_meta(&"tallowmere_fade")
	var plays: bool = (player.playing or player.stream_paused) and not fades_out
	var loops := _sound_loops(player)
	if not plays and not fresh.autoplay and loops == _sound_loops(fresh):
		return []
	return [plays, player.get_playback_position(), loops]


static func _sound_loops(player: Node) -> bool:
	return SCMachineBase.native_helper(&"sound_loops", [player.stream])


static func _play_sound(player: Node, fresh: Node, sound: Variant) -> void:
	if not (sound is Array and sound.size() == 3 and sound[0] is bool and sound[1] is float and sound[2] is bool):
		sound = [fresh.autoplay, 0.0, _sound_loops(fresh)]
	if player.stream and _sound_loops(player) != sound[2]:
		SCMachineBase.native_helper(&"loop_player", [player, sound[2]])
	if sound[0]:
		player.play(sound[1])
	elif player.playing or player.stream_paused:
		player.stop()


# ---- Data and inventories ----

static func _fields_that_differ(node: SCDataNode, fresh: Node) -> Dictionary:
	var differ := {}
	for field in node.data.definition.field_names():
		var value = node.get_field(field)
		var is_as_at_first: bool = fresh is SCDataNode and [fresh.get_field(field)] == [value]
		if not is_as_at_first:
			differ[field] = value
	return NotedValues.all_noted(differ)


static func _rows(stacks: Array) -> Array:
	return stacks.map(func(stack): return [stack.item.key(), stack.how_many])
