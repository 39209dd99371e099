# The game's music: one track at a time, through every change of scene and every pause.
#
# Each track has a player of its own below the root window. The one that plays is called TallowMereMusic. One that fades
# out gives the name up, and takes it back when its track is asked for again.
extends RefCounted

const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")

const SILENCE := -60.0
# How long the music takes to end for a scene that had none.
const END_SECONDS := 0.3
# On the root window while the music is muted: who does it, one or both.
const MUTED := &"tallowmere_music_muted"
enum By { PLAYER = 1, SCENE = 2 }


class Track extends AudioStreamPlayer:
	# What was asked for. The player may have a copy of it.
	var music: AudioStream
	var loudness: float
	# By Play Music. What has come back with a scene may be louder or quieter.
	var first_loudness: float
	var fade_seconds: float
	# In which it was asked for last.
	var scene_id := 0
	var is_paused := false
	var is_leaving := false
	# For a sound that can't loop by itself.
	var begins_again := false
	var _fade: Tween

	func _ready() -> void:
		finished.connect(_end)
		play()
		hold()
		volume_db = SILENCE
		come()

	func come() -> void:
		is_leaving = false
		name = "TallowMereMusic"
		if not is_inside_tree():
			return
		# Set Volume ends it.
		set_meta(&"_tallowmere_music_rising", _fade_to(loudness, fade_seconds, Tween.EASE_OUT))

	# One that is leaving can only be hurried.
	func leave(seconds: float) -> void:
		if is_leaving and seconds >= fade_seconds - _fade.get_total_elapsed_time():
			return
		is_leaving = true
		fade_seconds = seconds
		name = "TallowMereMusicBefore"
		if seconds > 0.0 and is_inside_tree():
			_fade_to(SILENCE, seconds, Tween.EASE_IN).tween_callback(queue_free)
		else:
			stop()
			queue_free()

	func set_loop(on: bool) -> void:
		begins_again = not SCMachineBase.native_helper(&"loop_player", [self, on]) and on

	func loops() -> bool:
		return begins_again or SCMachineBase.native_helper(&"sound_loops", [stream])

	# Once all that changes it has arrived.
	func lasting_loudness() -> float:
		var is_rising := not is_inside_tree() or (_fade and _fade.is_valid())
		return loudness if is_rising else SCMachineBase.native_helper(&"at_rest", [self, &"volume_db"])

	func hold() -> void:
		if is_inside_tree():
			stream_paused = is_paused or get_tree().root.has_meta(MUTED)

	# Decibels are no measure of how loud two tracks are together: along this curve they don't sink between them.
	func _fade_to(level: float, seconds: float, ease: Tween.EaseType) -> Tween:
		if _fade:
			_fade.kill()
		# That of Set Volume.
		if has_meta(&"_tallowmere_easing_volume"):
			get_meta(&"_tallowmere_easing_volume").kill()
		if seconds <= 0.0:
			volume_db = level
			return null
		_fade = create_tween().set_ignore_time_scale().set_trans(Tween.TRANS_QUART).set_ease(ease)
		_fade.tween_property(self, "volume_db", level, seconds)
		SCMachineBase.native_helper(&"play_once_seen", [get_tree(), _fade])
		return _fade

	func _end() -> void:
		# The engine now and then ends a sound that loops by itself.
		if not is_leaving and loops():
			play()
		else:
			leave(0.0)


# All that is heard, with those that fade out.
static var _tracks := []


# Called by Play Music.
static func play(tree: SceneTree, music: AudioStream, volume_db: float, fade_seconds: float, bus: StringName,
		loop: bool, from_the_top: bool) -> void:
	if not tree:
		return
	var track: Track
	if not from_the_top:
		for heard in _tracks_in(tree):
			if heard.music == music:
				track = heard
	for heard in _tracks_in(tree):
		if heard != track:
			heard.leave(fade_seconds)
	var is_new := not track
	if is_new:
		track = Track.new()
		track.music = music
		track.stream = music
		track.bus = bus
		track.process_mode = Node.PROCESS_MODE_ALWAYS
		_tracks.append(track)
	track.set_loop(loop)
	# What Set Volume and Set Pitch have made of it, such as quiet under a talk or slow under a death, goes with their scene.
	var scene_id := tree.current_scene.get_instance_id() if tree.current_scene else 0
	if track.is_leaving or track.scene_id != scene_id:
		track.scene_id = scene_id
		track.pitch_scale = 1.0
		track.first_loudness = track.lasting_loudness()
	if is_new or track.is_leaving or track.first_loudness != volume_db:
		track.loudness = volume_db
		track.first_loudness = volume_db
		track.fade_seconds = fade_seconds
		track.come()
	if is_new:
		# The root is busy while the first scene comes in.
		SCMachineBase.native_helper(&"add_child_when_free", [tree.root, track])
	elif track.is_paused:
		track.is_paused = false
		track.hold()


# Called by Stop Music.
static func stop(tree: SceneTree, fade_seconds: float) -> void:
	for track in _tracks_in(tree):
		track.leave(fade_seconds)


static func is_playing(tree: SceneTree) -> bool:
	return _current(tree) != null


static func pause(tree: SceneTree, paused: bool) -> void:
	for track in _tracks_in(tree):
		track.is_paused = paused
		track.hold()


static func is_paused(tree: SceneTree) -> bool:
	var track := _current(tree)
	return track != null and track.is_paused


# Holds for the music that comes later, too. The player and the scene each let it be heard again for themselves: a film that ends
# doesn't undo what is chosen in the options. Without `by`, it is the player's choice.
static func set_muted(tree: SceneTree, muted: bool, by: Node = null) -> void:
	if tree:
		_mute(tree, muted, By.SCENE if _is_of_scene(tree, by) else By.PLAYER)


static func _mute(tree: SceneTree, muted: bool, by: By) -> void:
	var others := _muted_by(tree) & ~by
	var all := others | by if muted else others
	tree.root.set_meta(MUTED, all if all else null)
	for track in _tracks_in(tree):
		track.hold()


static func _muted_by(tree: SceneTree) -> int:
	return tree.root.get_meta(MUTED, 0)


# What lies on the screen or works in a pause are options, which players set.
static func _is_of_scene(tree: SceneTree, by: Node) -> bool:
	var scene := tree.current_scene
	return by and scene and not tree.paused and scene.is_ancestor_of(by) and not SceneMenus.is_of_interface(by.get_parent())


static func is_muted_by_player(tree: SceneTree) -> bool:
	return tree != null and _muted_by(tree) & By.PLAYER != 0


static func set_pitch(tree: SceneTree, pitch: float) -> void:
	for track in _tracks_in(tree):
		track.pitch_scale = pitch


# ---- For scenes that come back ----

# Music that the game has made up can't be found again, and isn't noted.
static func noted(scene: Node) -> Dictionary:
	var note := {"muted": _muted_by(scene.get_tree()) & By.SCENE != 0}
	var track := _current(scene.get_tree())
	if not track:
		return note.merged({"music": []})
	var file = ProjectFiles.noted(track.music)
	return note if not file else note.merged({"music": file, "bus": track.bus, "fade_seconds": track.fade_seconds,
			"loop": track.loops(), "first_loudness": track.first_loudness, "loudness": track.lasting_loudness(),
			"pitch": track.pitch_scale, "held": track.is_paused})


# What isn't noted is as if the music had just begun. What the player has muted stays so.
static func put_back(scene: Node, note: Dictionary) -> void:
	var tree := scene.get_tree()
	if note.has("muted"):
		_mute(tree, note.muted, By.SCENE)
	var music := ProjectFiles.find(note.get("music")) as AudioStream
	if music:
		play(tree, music, 0.0, note.get("fade_seconds", 0.0), note.get("bus", &"Music"), note.get("loop", true), false)
		var track := _current(tree)
		track.first_loudness = note.get("first_loudness", 0.0)
		track.loudness = note.get("loudness", track.first_loudness)
		track.pitch_scale = note.get("pitch", 1.0)
		track.is_paused = note.get("held", false)
		track.hold()
		track.come()
	elif note.get("music") == []:
		stop(tree, END_SECONDS)


static func _tracks_in(tree: SceneTree) -> Array:
	_tracks = _tracks.filter(func(track): return is_instance_valid(track) and not track.is_queued_for_deletion())
	return _tracks if tree else []


static func _current(tree: SceneTree) -> Track:
	for track in _tracks_in(tree):
		if not track.is_leaving:
			return track
	return null
