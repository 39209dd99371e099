# Bullets: how they are fired, how their shots sound, and what they and blasts hit.
extends RefCounted

const HurtBox := preload("hurt_box.gd")

# So many copies of one shot sound play together. A whole room that fires is no louder.
const MOST_SOUNDS := 3

# The players of each sound, oldest shot first.
static var _players := {}


# Fires a bullet that flies, hits and ends by itself, and gives its node; null for a scene without a 2D or 3D node on top.
# The position is a Vector2 or Vector3 in the world. An angle of 0 points along X and grows towards Y, in 3D towards Z.
# Settings: speed, seconds, group, event, damage, pierce, bounces, homing (in radians a second), shooter, and from, which may
# be left out: the node that it is fired from. It passes through the bodies of both.
static func fire(scene: PackedScene, parent: Node, position: Variant, angle: float, settings: Dictionary) -> Node:
	return SCMachineBase.native_helper(&"fire_bullet", [scene, parent, position, angle, settings])


# Takes a bullet back.
static func remove(bullet: Node) -> void:
	SCMachineBase.native_helper(&"remove_bullet", [bullet])


# Plays the sound of a shot. The copy that has played longest makes room for a new one, but not in its first frame.
static func play_shot_sound(tree: SceneTree, sound: AudioStream, bus: StringName) -> void:
	var players: Array = _players.get_or_add(sound.get_instance_id(), [])
	for i in range(players.size() - 1, -1, -1):
		if not is_instance_valid(players[i]) or players[i].is_queued_for_deletion():
			players.remove_at(i)
	var frame := Engine.get_process_frames()
	var player: AudioStreamPlayer
	if players.size() < MOST_SOUNDS:
		player = AudioStreamPlayer.new()
		player.name = "TallowMereShot"
		player.stream = sound
		player.finished.connect(player.queue_free)
		# The root is busy while a scene comes in.
		tree.root.add_child.call_deferred(player)
	elif players[0].get_meta(&"shot_frame") < frame:
		player = players.pop_front()
	else:
		return
	player.bus = bus
	player.set_meta(&"shot_frame", frame)
	players.append(player)
	player.play.call_deferred()


# The hurt box that a node is or has: the one nearest below it. Null for what can't be hurt.
static func _hurt_box_of(target: Node) -> Node:
	var parts: Array[Node] = []
	if target:
		parts.append(target)
	while parts:
		var inside: Array[Node] = []
		for part in parts:
			if part is HurtBox:
				return part if part == target else HurtBox.of(part.get_parent())
			inside.append_array(part.get_children())
		parts = inside
	return null
