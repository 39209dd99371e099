# Which nodes are in an area, or touch a body, for the record of the scene.
#
# When the scene is back, the engine tells anew that they enter. That is no news to machines that go on just where they were.
# Those that begin anew hear of all nodes that are there, also of one that was in it all the time while a game was loaded.
#
# A game that is loaded into its own scene also takes nodes out of where they have come since. The engine tells that they leave, and
# no machine knows that they ever came.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Doorway := preload("tallowmere_doorway.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")


# `path_of`: the nodes in the scene, with their paths.
static func note(node: Node, about: Dictionary, path_of: Dictionary) -> void:
	for other in SceneNodes.touching(node):
		if path_of.has(other):
			# Machines hear of the newest touches only as this frame ends, one after another. A goal that has paid and had the game
			# saved for that knows the player by then, and a door beside it doesn't yet.
			var heard_by = SCMachineBase.native_helper(&"new_touch_heard_by", [node, other])
			about.get_or_add("touches", {})[path_of[other]] = heard_by == null
			var knowing: Array = heard_by.filter(func(machine): return path_of.has(machine)) if heard_by else []
			if knowing:
				about.get_or_add("heard_by", {})[path_of[other]] = knowing.map(func(machine): return path_of[machine])


# Those who are about to vanish while machines wait for them to leave: a boss in his den, whose gate opens then.
static func awaited_to_vanish(scene: Node) -> Array:
	var all := scene.find_children("*", "", true, false)
	var vanishing := all.filter(SceneNodes.is_about_to_vanish)
	var awaited := {}
	for node in all if vanishing else []:
		for other in SceneNodes.touching(node):
			if _heard(node, other, "exited"):
				for each in vanishing.filter(func(above): return _holds(above, other) and not _holds(above, node)):
					awaited[each] = true
	return awaited.keys()


static func _holds(above: Node, node: Node) -> bool:
	return above == node or above.is_ancestor_of(node)


# Before anything is put back: [what is touched, by whom], as the engine knows it. Machines hear of no touch until `know_again`.
static func put_off(nodes: Array) -> Array:
	SCMachineBase.native_helper(&"put_off_touches", [])
	var touches := []
	for node in nodes:
		touches.append_array(SceneNodes.touching(node).map(func(other): return [node, other]))
	return touches


# `notes` and `nodes` go by path. `machines`: those that go on just where they were. `before`: what `put_off` gave.
static func know_again(tree: SceneTree, notes: Dictionary, nodes: Dictionary, machines: Array, before: Array) -> void:
	# [what is touched, by whom, whether its machines knew that]
	var touches := []
	for path in notes:
		var others: Dictionary = notes[path].get("touches", {})
		for other in others:
			if is_instance_valid(nodes.get(path)) and is_instance_valid(nodes.get(other)):
				touches.append([nodes[path], nodes[other], others[other] == true])
	var known_to_all := touches.filter(func(touch): return touch[2]).map(func(touch): return touch.slice(0, 2))
	var noted := _by_source(touches)
	var is_noted := func(touch) -> bool: return noted.get(touch[0], {}).has(touch[1])
	var outdated := before.filter(func(touch): return not is_noted.call(touch))
	# That somebody leaves who is about to go is news.
	var lasting := before.filter(func(touch): return is_noted.call(touch) and not CarryOver.is_going(touch[1]))
	var known: int = SCMachineBase.native_helper(&"know_touches",
			[known_to_all + _known_to_some(notes, nodes, machines), machines, outdated, lasting])
	_tell_who_stayed.call_deferred(noted, nodes.values())
	_tell_who_is_removed(tree, touches)
	# After `tell_who_left`.
	Doorway.once_noticed(tree, touches.map(func(touch): return touch[1]), func(): _forget.call_deferred(known, nodes.values()))


# The engine doesn't, until it has noticed him again. Such as a wolf who was beaten in a battle elsewhere, and is gone as the player is
# back: a gate may wait until none is left.
static func _tell_who_is_removed(tree: SceneTree, touches: Array) -> void:
	var telling := {}
	for touch in touches:
		telling[touch] = func(): _tell_if_removed(touch)
		touch[1].tree_exiting.connect(telling[touch])
	Doorway.once_noticed(tree, [], func():
		for touch in telling:
			if is_instance_valid(touch[1]):
				touch[1].tree_exiting.disconnect(telling[touch]))


static func _tell_if_removed(touch: Array) -> void:
	if CarryOver.is_going(touch[1]) and is_instance_valid(touch[0]):
		_tell_who_left(touch[0], [touch[1]], false)


# The player may come back elsewhere than at the door by which he has left, and the engine tells nobody that he isn't there any more.
# Nor does it of somebody who was just leaving as the game was saved; that is for machines that know him there.
static func tell_who_left(notes: Dictionary, nodes: Dictionary, is_loaded: bool) -> void:
	SCMachineBase.native_helper(&"have_all_noticed", [])
	for path in notes:
		var others: Dictionary = notes[path].get("touches", {})
		if others and is_instance_valid(nodes.get(path)):
			_tell_who_left(nodes[path], others.keys().map(func(other): return nodes.get(other)), is_loaded)


static func _tell_who_left(node: Node, others: Array, is_loaded: bool) -> void:
	# Hundreds of things may lie in it.
	var there := {}
	for other in SceneNodes.touching(node):
		there[other] = true
	for other in others:
		if not is_instance_valid(node) or not is_instance_valid(other) or there.has(other):
			continue
		var heard := _heard(node, other, "exited")
		if is_loaded:
			heard = heard.filter(func(each): return SCMachineBase.native_helper(&"knows_touch", [each.get_object(), node, other]))
		for each in heard:
			each.call(other)


# [what is touched, by whom, the machine that knew that]. One that comes back to where it was before is to hear it once more, such as
# a chest that lets the player choose, with a checkpoint in front of it.
static func _known_to_some(notes: Dictionary, nodes: Dictionary, machines: Array) -> Array:
	var known := []
	for path in notes:
		var heard_by: Dictionary = notes[path].get("heard_by", {})
		for other in heard_by:
			for hearing in heard_by[other] if heard_by[other] is Array else []:
				if machines.has(nodes.get(hearing)) and not notes.get(hearing, {}).has("turned_back"):
					known.append([nodes.get(path), nodes.get(other), nodes[hearing]])
	return known


# For the engine, who was saved as he fell into a pit, and lies there as the game is loaded, has been in it all the time.
static func _forget(known: int, there: Array) -> void:
	_tell_who_stayed(_by_source(SCMachineBase.native_helper(&"forget_touches", [known])), there)


static func _by_source(touches: Array) -> Dictionary:
	var others := {}
	for touch in touches:
		others.get_or_add(touch[0], {})[touch[1]] = true
	return others


# The engine doesn't. Hundreds of things may lie in one area, so an area is asked only once who touches it.
static func _tell_who_stayed(noted: Dictionary, there: Array) -> void:
	for node in noted:
		for other in SceneNodes.touching(node) if is_instance_valid(node) else []:
			if is_instance_valid(node) and is_instance_valid(other) and noted[node].has(other) and not CarryOver.is_going(other):
				_tell(node, other, there)


static func _tell(node: Node, other: Node, there: Array) -> void:
	for heard in _heard(node, other, "entered"):
		var machine: SCMachine = heard.get_object()
		if there.has(machine) and not SCMachineBase.native_helper(&"knows_touch", [machine, node, other]):
			heard.call(other)


# What machines do when the other one comes or goes.
static func _heard(node: Node, other: Node, what: String) -> Array:
	var by := "area_" if other is Area2D or other is Area3D else "body_"
	var heard := node.get_signal_connection_list(by + what).map(func(connection): return connection.callable)
	return heard.filter(func(each): return each.get_object() is SCMachine)
