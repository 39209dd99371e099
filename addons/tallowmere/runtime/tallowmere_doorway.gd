# Who comes through a door, and where they stand as the next scene begins: the player at the spot that Change Scene names, or
# where he was saved, and beside him the companions who were with him as he left.
#
# The doors there don't send the player back at once: he has to step out of them first. Here is noted who has just arrived, and how.
# Whether a door would send him back is asked before it hears of him (machine/doorways.cpp) and, where several machines do that
# together, as one of them changes the scene (machine/way_back.cpp).
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const LeadingOut := preload("tallowmere_leading_out.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Story := preload("tallowmere_story.gd")
const Visit := preload("tallowmere_visit.gd")

# On a player or companion who arrives: what brought him there from where the scene has him, as a transform.
const BROUGHT := &"_tallowmere_brought"
# On a camera of a scene that comes back, until all machines go on: where the scene has it. The player who arrives looks from
# there, and not from where he looked as he left.
const FIRST_VIEW := &"_tallowmere_first_view"
# On a spot: where it was when the player was put there, and its own transform.
const SPOT_WAS := &"_tallowmere_spot_was"
# On a player or companion who has just arrived at a spot, and how. Machines that lead to another scene don't notice him meanwhile.
const ARRIVING := &"_tallowmere_arriving"
# As SCHowArrived has it. BACK: at a mark that the game had put where he stood, as before a battle.
enum Arrival { BY_DOOR = 1, BY_LOAD, BACK }
# The same for as long as the scene runs: how he arrived, whether he was seen then, his process mode, and his machines that ran.
const ARRIVED_AS := &"_tallowmere_arrived_as"

# A companion this near to the player is beside him; and a step to the side. In pixels, or in metres.
const BESIDE := {TYPE_VECTOR2: 64.0, TYPE_VECTOR3: 2.0}
const ASIDE := {TYPE_VECTOR2: Vector2(32, 0), TYPE_VECTOR3: Vector3(1, 0, 0)}

# What scripts ask to steer somebody. Whoever only listens to the player asks whether a key was just pressed.
const STEERING := ["Input.get_axis", "Input.get_vector", "Input.get_action_strength", "Input.is_action_pressed", "Input.is_key_pressed"]


# Puts the player at the spot, and the companions who came along beside him: before the scene is in the tree, so that all machines
# find them in the right place, and again when the spot has been moved since, or, with `awaits_latecomers`, somebody has come since.
# False when the spot or the player isn't there.
static func arrive(scene: Node, at: StringName, awaits_latecomers := false) -> bool:
	if not at:
		return true
	var spot := scene.find_child(at, true, false)
	var players := players_in(scene).filter(func(player): return _is_player(player) or Story.now.came_along.get(player.name, true))
	if not players or not spot or not _is_like(spot, players[0]):
		return false
	var there = _place_in_scene(spot)
	var was: Array = spot.get_meta(SPOT_WAS, [])
	if was and was[0] == there and not (awaits_latecomers and players.any(_is_late)):
		return true
	spot.set_meta(SPOT_WAS, [there, spot.transform])
	# A lift takes its spot along, and a portal that was put somewhere has more to it than a mark.
	var is_put_here: bool = was and was[1] != spot.transform and not spot.get_child_count()
	var first = _place_in_file(players[0])
	var turn = _turn_between(first, there)
	var steps := 0
	for player in players.filter(_is_like.bind(spot)):
		# Companions stand beside the player as the scene has them, unless it has them far from him.
		var place = _place_in_file(player)
		var way = place.origin - first.origin
		if was and _is_late(player) and not _is_far(place.origin - was[0].origin):
			# A script has made him beside the player, who stood there by then.
			way = place.origin - was[0].origin
		elif _is_far(way):
			if not _is_player(player) and not Story.now.came_along.has(player.name):
				# No scene that was left has had this companion: he is at home here.
				Story.now.came_along[player.name] = false
				continue
			steps += 1
			way = ASIDE[typeof(way)] * (steps if place.origin.x >= there.origin.x else -steps)
		var now = turn * place
		now.origin = there.origin + turn * way
		_put(player, now)
		var brought = turn
		brought.origin = now.origin - turn * place.origin
		player.set_meta(BROUGHT, brought)
		# First states already look who is in the doorway.
		player.set_meta(ARRIVING, Arrival.BACK if is_put_here else Arrival.BY_DOOR)
	pull_along(scene)
	return true


# What hangs on a player by joints, such as a trailer, stands behind him as the scene has it, and so do the joints: else they would tear at
# both. Called again when a script or the record of the scene may have put it elsewhere.
static func pull_along(scene: Node) -> void:
	var joints := scene.find_children("*", "Joint2D", true, false) + scene.find_children("*", "Joint3D", true, false)
	# What the game has tied since hangs otherwise.
	joints = joints.filter(func(joint): return not joint.has_meta(SceneNodes.TIED))
	if not joints:
		return
	var travellers := CarryOver.travellers_in(scene)
	var pulled := []
	for player in players_in(scene):
		# All others are back where they were, with what hangs on them.
		if not player in pulled and (player.has_meta(BROUGHT) or player in travellers):
			for thing in _pulled_by(player, joints):
				_pull(thing, player)
				pulled.append(thing)


static func _pull(thing: Node, player: Node) -> void:
	var place = Visit.now.pulled_from.get_or_add(thing.get_instance_id(), _place_in_file(thing))
	if player.has_meta(BROUGHT):
		place = player.get_meta(BROUGHT) * place
		thing.set_meta(ARRIVING, player.get_meta(ARRIVING))
	if thing is Node2D:
		thing.rotation += place.get_rotation() - _place_in_scene(thing).get_rotation()
	# It may have been left on the way.
	if thing is RigidBody2D or thing is RigidBody3D:
		thing.linear_velocity *= 0.0
		thing.angular_velocity *= 0.0
	_put(thing, place)


# Nothing where it hangs on the level, such as a rope on a wall, or in the air.
static func _pulled_by(player: Node, joints: Array) -> Array:
	var chain := [player]
	for link in chain:
		for joint in joints:
			var parts := [joint, joint.get_node_or_null(joint.node_a), joint.get_node_or_null(joint.node_b)]
			if link in parts:
				chain.append_array(parts.filter(func(part): return not part in chain))
	if chain.any(func(link): return not link or link is StaticBody2D or link is StaticBody3D or link.is_ancestor_of(player)):
		return []
	# The others go with what is above them.
	return chain.slice(1).filter(func(link): return not chain.any(func(other): return other.is_ancestor_of(link)))


static func places_of_arrived(scene: Node) -> Dictionary:
	var places := {}
	for player in players_in(scene):
		if player.has_meta(BROUGHT):
			places[player] = _place_in_scene(player)
	return places


# Many scripts put the player at the level's start in _ready, or only build there what is behind the door. But the door has named the
# spot. Called before any machine acts, with the places that `arrive` gave.
static func stay_at_spot(scene: Node, at: StringName, places: Dictionary) -> void:
	if not _are_scripts_around(scene):
		return
	for player in places:
		if _was_moved(player, places[player]):
			_put(player, places[player])
	pull_along(scene)
	# Such as a dog that the level's script has made.
	arrive(scene, at, true)


# Other scripts only make the player in _ready, and put his friends beside him in the next line. So he is to stand at the spot as soon
# as he comes.
static func await_player(scene: Node, at: StringName) -> void:
	if not _are_scripts_around(scene):
		return
	var places := {}
	var bring := func(node: Node) -> void:
		if not places and scene.is_ancestor_of(node) and (_is_player(node) or CarryOver.travelling_machines_in(node)):
			arrive(scene, at)
			places.merge(places_of_arrived(scene))
	var tree := scene.get_tree()
	tree.node_added.connect(bring)
	scene.ready.connect(func() -> void:
		tree.node_added.disconnect(bring)
		if places:
			_bring_others.call_deferred(scene, at, places), CONNECT_ONE_SHOT)


# Where a script has put the player somewhere else since, it has put others beside him there, and all of them are still to be brought.
static func _bring_others(scene: Variant, at: StringName, places: Dictionary) -> void:
	if not is_instance_valid(scene) or not scene.is_inside_tree():
		return
	if places.keys().any(func(player): return _was_moved(player, places[player])):
		forget_how_they_came(scene)
		scene.find_child(at, true, false).remove_meta(SPOT_WAS)
	else:
		arrive(scene, at, true)


static func _was_moved(player: Variant, place: Variant) -> bool:
	return is_instance_valid(player) and player.is_inside_tree() and _place_in_scene(player).origin != place.origin


static func _are_scripts_around(scene: Node) -> bool:
	return SceneNodes.have_scripts(scene.get_tree().root.get_children() + scene.find_children("*", "", true, false))


static func _is_late(player: Node) -> bool:
	return not player.has_meta(BROUGHT)


# In 3D, players who arrive look the way the spot is turned. When it isn't turned, they look as the scene has them.
static func _turn_between(place: Variant, there: Variant) -> Variant:
	if there is Transform2D:
		return Transform2D()
	var looks: float = there.basis.get_euler().y
	var turn: float = 0.0 if is_zero_approx(looks) else looks - place.basis.get_euler().y
	return Transform3D(Basis(Vector3.UP, turn), Vector3.ZERO)


static func _put(player: Node, place: Variant) -> void:
	var above: Node = player.get_parent()
	if _is_like(above, player):
		place = _place_in_scene(above).affine_inverse() * place
	player.position = place.origin
	if player is Node3D and not place.basis.is_equal_approx(player.basis):
		player.basis = place.basis
	# The scene may be there already, and machines are about to look who is where.
	CarryOver.note_beginning(player)
	SCMachineBase.native_helper(&"put_in_physics", [player])
	for node in [player] + player.find_children("*", "Camera2D", true, false):
		SceneNodes.settle(node)


# Once the walls are there: most spots lie beside one, with its door, and a companion isn't to stand behind that. Two in one place
# would push each other through it. So each gets his place in turn.
static func keep_out_of_walls(scene: Node) -> void:
	var arrived := players_in(scene).filter(func(player): return player.has_meta(BROUGHT))
	for i in range(1, arrived.size()):
		if _is_physical(arrived[i]):
			_find_place(arrived[i], arrived.slice(0, i), arrived)


static func _find_place(companion: Node, standing: Array, arrived: Array) -> void:
	var player = _room_of(standing[0])
	var room = _room_of(companion)
	var way = _feet(room) - _feet(player)
	var wanted = way
	if _is_far(_place_in_file(companion).origin - _place_in_file(standing[0]).origin):
		# The scene has him on another floor.
		wanted.y = 0.0
	var pushed := standing.filter(_would_push.bind(companion)).map(_room_of)
	# Seen from the side, he would fall beside the floor. Seen from above, there is none.
	for needs_floor in ([true, false] if _has_floor(companion, player, arrived) else [false]):
		for each in _ways_from_player(wanted):
			var there = room
			there.position += each - way
			if (not pushed.any(there.intersects) and _is_clear(companion, there, player.get_center(), arrived)
					and (not needs_floor or _has_floor(companion, there, arrived))):
				var place = _place_in_scene(companion)
				place.origin += each - way
				_put(companion, place)
				return


# From feet to feet: as wanted, or as far on the player's other side, then ever nearer and further on that line. In a corridor, he
# finds room only across it.
static func _ways_from_player(wanted: Variant) -> Array:
	var ways := [wanted]
	var aside = ASIDE[typeof(wanted)]
	var line = aside if wanted.is_zero_approx() else wanted
	for side in [line, line.orthogonal() if line is Vector2 else line.cross(Vector3.UP)]:
		for i in 64:
			for far in [line.length() - i * aside.length() / 8.0, line.length() + i * aside.length() / 8.0]:
				if far >= 0.0:
					ways.append_array([side.normalized() * far, side.normalized() * -far])
	return ways


# A clear line leads there, and he touches nothing but the floor.
static func _is_clear(body: Node, room: Variant, from: Variant, arrived: Array) -> bool:
	if _is_line_barred(body, from, room.get_center(), arrived):
		return false
	var is_flat := body is Node2D
	var box: Resource = RectangleShape2D.new() if is_flat else BoxShape3D.new()
	box.size = room.size * 0.9
	var query: RefCounted = PhysicsShapeQueryParameters2D.new() if is_flat else PhysicsShapeQueryParameters3D.new()
	query.shape = box
	query.transform.origin = room.get_center()
	query.collision_mask = body.collision_mask
	query.exclude = _passed_by(body, arrived)
	return _space_of(body).intersect_shape(query, 1).is_empty()


# Something would bear him there, if only a step further down a slope.
static func _has_floor(body: Node, room: Variant, arrived: Array) -> bool:
	var down = Vector2.DOWN if body is Node2D else Vector3.DOWN
	return _is_line_barred(body, room.get_center(), _feet(room) + down * ASIDE[typeof(down)].length(), arrived)


static func _is_line_barred(body: Node, from: Variant, to: Variant, arrived: Array) -> bool:
	var line: RefCounted = (PhysicsRayQueryParameters2D if body is Node2D else PhysicsRayQueryParameters3D).create(
			from, to, body.collision_mask, _passed_by(body, arrived))
	return not _space_of(body).intersect_ray(line).is_empty()


static func _space_of(body: Node) -> Object:
	return body.get_world_2d().direct_space_state if body is Node2D else body.get_world_3d().direct_space_state


static func _passed_by(body: Node, arrived: Array) -> Array[RID]:
	var passed: Array[RID] = []
	passed.assign((arrived.filter(_is_physical) + body.get_collision_exceptions()).map(func(other): return other.get_rid()))
	return passed


static func _would_push(other: Node, body: Node) -> bool:
	return (_is_physical(other) and not body.get_collision_exceptions().has(other)
			and (body.collision_mask & other.collision_layer or other.collision_mask & body.collision_layer))


# What a body takes in the world, wherever its origin is.
static func _room_of(body: Node) -> Variant:
	var room = SCMachineBase.native_helper(&"room_of", [body])
	if room:
		return room
	return Rect2(body.global_position, Vector2()) if body is Node2D else AABB(body.global_position, Vector3())


static func _feet(room: Variant) -> Variant:
	var feet = room.get_center()
	feet.y = room.end.y if room is Rect2 else room.position.y
	return feet


static func _is_far(way: Variant) -> bool:
	return way.length() > BESIDE[typeof(way)]


static func _is_physical(node: Node) -> bool:
	return node is PhysicsBody2D or node is PhysicsBody3D


# First states may act before the player stands in it.
static func is_arriving() -> bool:
	return not Visit.now.arrival or Visit.now.arrival.time_left > 0.0


static func is_back(scene: Node) -> bool:
	return players_in(scene).any(func(player): return player.get_meta(ARRIVED_AS, {}).get("how") == Arrival.BACK)


static func has_arrived(scene: Node) -> bool:
	return players_in(scene).any(func(player): return player.has_meta(BROUGHT))


# As the scene is left.
static func note_who_comes_along(scene: Node) -> void:
	var all := players_in(scene)
	var players := all.filter(_is_player)
	if not players and all:
		players = [_leader_among(all, scene)]
	for each in all:
		Story.now.came_along[each.name] = players.has(each) or players.filter(_is_like.bind(each)).any(_takes_along.bind(each))


# Where nobody is in the group "player".
static func _leader_among(all: Array, scene: Node) -> Node:
	# Of the travellers who have come this far, the one who has gone furthest leads the others.
	var came := all.filter(func(each): return Story.now.came_along.get(each.name))
	var travellers := came if came else all.duplicate()
	travellers.sort_custom(func(a, b): return _gone(a) > _gone(b))
	var leader: Node = travellers[0]
	# Two heroes share a template. Whoever of them has touched the door isn't to stay behind for the other, who is far from it.
	var templates := {}
	for machine in CarryOver.travelling_machines_in(scene):
		templates[CarryOver.body_of(machine, scene)] = machine.template
	for machine in LeadingOut.machines().filter(is_instance_valid):
		var touching = machine.last_event_data()
		if (all.has(touching) and templates.get(touching) == templates.get(leader) and _is_like(touching, leader)
				and not _takes_along(leader, touching)):
			return touching
	return leader


# A companion who is nearer to the player than to where he has begun himself, however far he trails. And one who has come this far
# with the player, or began beside him, unless the player has gone away from him.
static func _takes_along(player: Node, companion: Node) -> bool:
	var beside: float = BESIDE[typeof(companion.position)]
	var way: float = player.global_position.distance_to(companion.global_position)
	var first_way: float = CarryOver.beginning_of(player).distance_to(CarryOver.beginning_of(companion))
	# A hidden driver has left his body where he got in.
	if not player.visible and _gone(companion) > beside:
		return true
	return way < _gone(companion) or (way <= first_way + beside and Story.now.came_along.get(companion.name, first_way <= beside))


static func _gone(body: Node) -> float:
	return body.global_position.distance_to(CarryOver.beginning_of(body))


static func _is_player(node: Node) -> bool:
	return node.is_in_group(&"player")


static func forget_how_they_came(scene: Node) -> void:
	for player in players_in(scene):
		player.remove_meta(BROUGHT)
	Visit.now.pulled_from.clear()
	for camera in scene.find_children("*", "Camera3D", true, false):
		camera.remove_meta(FIRST_VIEW)


# Also in a loaded game. There a save point in which the player stands doesn't save again, either.
# `comes_back`: what was left in a doorway then, such as the car that he came by, doesn't lead him back, either.
static func let_stand_in_it(scene: Node, is_loaded := false, comes_back := false) -> void:
	Visit.now.arrival = scene.get_tree().create_timer(SCMachineBase.native_helper(&"first_moments", []), false)
	var players := players_in(scene)
	for player in players:
		var how: Arrival = Arrival.BY_LOAD if is_loaded else player.get_meta(ARRIVING, Arrival.BY_DOOR)
		player.set_meta(ARRIVING, how)
		player.set_meta(ARRIVED_AS, {"how": how, "visible": player.visible, "process_mode": player.process_mode,
				"running": player.find_children("*", "SCMachine", true, false).filter(_runs)})
	for body in _bodies_in(scene) if comes_back else []:
		if not body.has_meta(ARRIVING):
			body.set_meta(ARRIVING, Arrival.BY_DOOR)
	# The engine complains when a function holds a scene itself that is gone by then.
	var here := [scene]
	once_noticed(scene.get_tree(), players if is_loaded else [], func(): _forget_arrival.call_deferred(here))


static func _bodies_in(scene: Node) -> Array:
	return scene.find_children("*", "PhysicsBody2D", true, false) + scene.find_children("*", "PhysicsBody3D", true, false)


# Called when a door would have led him straight back. It may have hidden him for that, switched him off, or stopped his machine.
static func let_be_there(scene: Node) -> void:
	for player in players_in(scene):
		if player.has_meta(ARRIVED_AS):
			var then: Dictionary = player.get_meta(ARRIVED_AS)
			player.visible = then.visible
			player.process_mode = then.process_mode
			then.running.filter(is_instance_valid).map(_let_run)


static func _runs(machine: SCMachine) -> bool:
	return machine.is_running() and not machine.is_paused()


static func _let_run(machine: SCMachine) -> void:
	machine.set_paused(false)
	if not machine.is_running():
		machine.start()


# Also of a player who sits on his horse by now.
static func _forget_arrival(scenes: Array) -> void:
	for scene in scenes.filter(is_instance_valid):
		for node in scene.find_children("*", "", true, false):
			node.remove_meta(ARRIVING)


# Calls `then` when areas know who is in them. The engine tells them within some physics frames, of which a pause has none.
# `to_wake`: the bodies that were put there. Else areas hear of them only with their first step. No function is to await this:
# when a game ends meanwhile, the engine lets go only of the innermost one.
static func once_noticed(tree: SceneTree, to_wake: Array, then: Callable) -> void:
	var frames_left: int = SCMachineBase.native_helper(&"steps_to_tell", [])
	# A platform tells its old place until the first step. Woken there, it would never come to where it was put just now.
	var late := to_wake.filter(func(body): return is_instance_valid(body) and body.get(&"sync_to_physics"))
	while frames_left > 0:
		await tree.physics_frame
		to_wake.filter(func(body): return is_instance_valid(body) and not late.has(body)).map(_wake)
		if not tree.paused:
			late.clear()
			frames_left -= 1
	then.call()


static func _wake(body: Node) -> void:
	var server: Object = PhysicsServer2D if body is PhysicsBody2D else PhysicsServer3D if body is PhysicsBody3D else null
	# A body that moves is noticed anyway, and a lift would stop for a moment.
	if server and body.is_inside_tree() and not server.body_get_state(body.get_rid(), PhysicsServer2D.BODY_STATE_LINEAR_VELOCITY):
		server.body_set_state(body.get_rid(), PhysicsServer2D.BODY_STATE_TRANSFORM, body.global_transform)
		server.body_set_state(body.get_rid(), PhysicsServer2D.BODY_STATE_SLEEPING, false)


# The nodes of the group "player", and their companions: travellers who were carried over, and those who would be. Each group in
# that order. But a chest that shares what it holds with chests elsewhere stays where it is.
static func players_in(scene: Node) -> Array:
	var carried := CarryOver.travelling_machines_in(scene)
	var all := (carried.filter(Story.brings_along) + carried).map(func(machine): return CarryOver.body_of(machine, scene))
	all = all.filter(func(body): return not (body is StaticBody2D or body is StaticBody3D))
	var players := []
	for node in all.filter(_is_player) + scene.find_children("*", "", true, false).filter(_is_player) + all:
		if _has_place(node) and not players.has(node):
			players.append(node)
	# A lamp on the player may be carried over by a machine of its own.
	return players.filter(func(node): return not players.any(func(other): return other.is_ancestor_of(node)))


# A hero whom no door knows: he has no machine that carries over, and nobody there is in the group "player". Null when there is none.
static func hero_left_out(scene: Node) -> Node:
	var players := players_in(scene)
	if players.any(func(player): return _is_player(player) or _is_steered(player.get_script())):
		return null
	for body in scene.find_children("*", "CharacterBody2D", true, false) + scene.find_children("*", "CharacterBody3D", true, false):
		if not players.has(body) and body.is_visible_in_tree() and body.can_process() and _is_steered(body.get_script()):
			return body
	return null


# By a script of the project that asks which keys are held.
static func _is_steered(script: Script) -> bool:
	return ProjectFiles.is_own_script(script) and (STEERING.any(func(call): return script.source_code.contains(call))
			or _is_steered(script.get_base_script()))


# Those in the group "player" decide, and others only where there is none.
static func deciding_players_in(scene: Node) -> Array:
	var all := players_in(scene)
	var players := all.filter(_is_player)
	return players if players else all


static func _has_place(node: Node) -> bool:
	return node is Node2D or node is Node3D


static func _is_like(node: Node, other: Node) -> bool:
	return _has_place(node) and typeof(node.transform) == typeof(other.transform)


# Without the way in.
static func _place_in_file(player: Node) -> Variant:
	var place = _place_in_scene(player)
	return player.get_meta(BROUGHT).affine_inverse() * place if player.has_meta(BROUGHT) else place


# Nodes outside of the tree don't know where they are in the world.
static func _place_in_scene(node: Node) -> Variant:
	var place = node.transform
	while not node.top_level and node.get_parent() and _is_like(node.get_parent(), node):
		node = node.get_parent()
		place = node.transform * place
	return place
