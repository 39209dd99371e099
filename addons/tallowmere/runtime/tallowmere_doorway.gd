# Where the player stands as a scene begins: at the spot that Change Scene names, or where he was saved.
#
# The doors there don't send him back at once: he has to step out of them first.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Story := preload("tallowmere_story.gd")

# On a player who arrives: how far that is from where the scene has them.
const BROUGHT := &"_tallowmere_brought"
# On whoever has just arrived at a spot, and whether a loaded game has put him there. Machines that lead to another scene don't
# notice him meanwhile.
const ARRIVING := &"_tallowmere_arriving"


# Before the scene is in the tree, so that the first state of the player finds them in the right place. False when the
# spot or the player isn't there.
static func arrive(scene: Node, at: StringName) -> bool:
	if not at:
		return true
	var spot := scene.find_child(at, true, false)
	var players := players_in(scene)
	if not players or not spot or not _is_like(spot, players[0]):
		return false
	# The others stay beside the first, as the scene has them.
	var way = _place_in_scene(spot).origin - _place_in_scene(players[0]).origin
	for player in players.filter(_is_like.bind(spot)):
		# For a camera that the scene has beside them.
		player.set_meta(BROUGHT, way)
		# First states already look who is in the doorway.
		player.set_meta(ARRIVING, false)
		var above: Node = player.get_parent()
		var place = _place_in_scene(player).origin + way
		player.position = _place_in_scene(above).affine_inverse() * place if _is_like(above, player) else place
		SceneNodes.settle(player)
	return true


static func forget_way_in(scene: Node) -> void:
	for player in players_in(scene):
		player.remove_meta(BROUGHT)


# Also in a loaded game. There a save point in which he stands doesn't save again, either.
static func let_stand_in_it(scene: Node, is_loaded := false) -> void:
	var players := players_in(scene)
	for player in players:
		player.set_meta(ARRIVING, is_loaded)
	once_noticed(scene.get_tree(), players if is_loaded else [], _forget_arrival.bind(players))


static func _forget_arrival(players: Array) -> void:
	for player in players.filter(is_instance_valid):
		player.remove_meta(ARRIVING)


# Calls `then` when areas know who is in them. The engine tells them within three physics frames, of which a pause has none.
# `to_wake`: who was put there. Else areas hear of him only with his first step. Nobody is to await this: when a game ends
# meanwhile, the engine lets go only of the innermost one.
static func once_noticed(tree: SceneTree, to_wake: Array, then: Callable) -> void:
	var frames_left := 3
	while frames_left > 0:
		await tree.physics_frame
		to_wake.filter(is_instance_valid).map(_wake)
		frames_left -= int(not tree.paused)
	then.call()


static func _wake(body: Node) -> void:
	var server: Object = PhysicsServer2D if body is PhysicsBody2D else PhysicsServer3D if body is PhysicsBody3D else null
	# Whoever moves is noticed anyway, and a lift would stop for a moment.
	if server and body.is_inside_tree() and not server.body_get_state(body.get_rid(), PhysicsServer2D.BODY_STATE_LINEAR_VELOCITY):
		server.body_set_state(body.get_rid(), PhysicsServer2D.BODY_STATE_TRANSFORM, body.global_transform)
		server.body_set_state(body.get_rid(), PhysicsServer2D.BODY_STATE_SLEEPING, false)


# Those of the group "player", and their companions: who was carried over, and whoever would be. Each group in that order. But
# a chest that shares what it holds with those elsewhere stays where it is.
static func players_in(scene: Node) -> Array:
	var carried := CarryOver.carried_in(scene)
	var all := (carried.filter(Story.brings_along) + carried).map(func(machine): return CarryOver.body_of(machine, scene))
	all = all.filter(func(body): return not (body is StaticBody2D or body is StaticBody3D))
	var in_group := func(node): return node.is_in_group(&"player")
	var players := []
	for node in all.filter(in_group) + scene.find_children("*", "", true, false).filter(in_group) + all:
		if _has_place(node) and not players.has(node):
			players.append(node)
	# A lamp on the player may be carried over by a machine of its own.
	return players.filter(func(node): return not players.any(func(other): return other.is_ancestor_of(node)))


static func _has_place(node: Node) -> bool:
	return node is Node2D or node is Node3D


static func _is_like(node: Node, other: Node) -> bool:
	return _has_place(node) and typeof(node.transform) == typeof(other.transform)


# Nodes outside of the tree don't know where they are in the world.
static func _place_in_scene(node: Node) -> Variant:
	var place = node.transform
	while not node.top_level and node.get_parent() and _is_like(node.get_parent(), node):
		node = node.get_parent()
		place = node.transform * place
	return place
