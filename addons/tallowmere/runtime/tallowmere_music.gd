# The game's music: one track at a time, through every change of scene and every pause.
#
# Each track has a player of its own below the root window. The one that plays is called TallowMereMusic. One that fades
# out gives the name up, and takes it back when its track is asked for again.
extends RefCounted

const SILENCE := -60.0
# On the root window while the music is muted.
const MUTED := &"tallowmere_music_muted"


class Track extends AudioStreamPlayer:
	# What was asked for. The player may have a copy of it.
	var music: AudioStream
	var loudness: float
	var fade_seconds: float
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
		if not is_leaving and (begins_again or SCMachineBase.native_helper(&"sound_loops", [stream])):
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
	if is_new or track.is_leaving:
		track.loudness = volume_db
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


# Holds for the music that comes later, too.
static func set_muted(tree: SceneTree, muted: bool) -> void:
	if not tree:
		return
	tree.root.set_meta(MUTED, true if muted else null)
	for track in _tracks_in(tree):
		track.hold()


static func is_muted(tree: SceneTree) -> bool:
	return tree != null and tree.root.has_meta(MUTED)


static func set_pitch(tree: SceneTree, pitch: float) -> void:
	for track in _tracks_in(tree):
		track.pitch_scale = pitch


static func _tracks_in(tree: SceneTree) -> Array:
	_tracks = _tracks.filter(func(track): return is_instance_valid(track) and not track.is_queued_for_deletion())
	return _tracks if tree else []


static func _current(tree: SceneTree) -> Track:
	for track in _tracks_in(tree):
		if not track.is_leaving:
			return track
	return null
