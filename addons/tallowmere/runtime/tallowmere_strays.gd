# Things of a scene that stand elsewhere in it than its file has them: a hero in a car, a torch in a bracket.
#
# A record of the scene tells where each is from, so the same one goes there again. What somebody carries lies in the
# record where it is held: the hands of a game that goes on are empty.
extends RefCounted

# On what was moved: its first path from the scene.
const HOME := &"tallowmere_home"
# On what is carried: its parent and its name from before, among others.
const CARRIED := &"tallowmere_carried"


# ---- For a record ----

static func in_hands(scene: Node, left_out: Array) -> Array:
	return scene.find_children("*", "", true, false).filter(func(node):
		return _is_carried(node) and not node.is_queued_for_deletion() and not left_out.has(node))


# Where it was picked up, or in the scene itself if nobody is there any more.
static func home_of(thing: Node, nodes: Dictionary) -> String:
	var above = nodes.find_key(_parent_before(thing))
	return (above if above else "").path_join(thing.get_meta(CARRIED).get("name", thing.name))


static func place_of(node: Node) -> Variant:
	if not _is_carried(node):
		return SCMachineBase.native_helper(&"transform_at_rest", [node])
	var place = node.global_transform
	if node is Node3D:
		var upright := Basis.from_euler(Vector3(0, place.basis.get_euler().y, 0))
		place.basis = upright * Basis.from_scale(place.basis.get_scale())
	var above := _parent_before(node)
	return above.global_transform.affine_inverse() * place if _is_of_world(above, node) else place


static func _is_carried(node: Node) -> bool:
	return node.has_meta(CARRIED) and node.get_meta(CARRIED) is Dictionary


static func _parent_before(thing: Node) -> Node:
	var home = thing.get_meta(CARRIED).get("parent")
	return home if is_instance_valid(home) else null


static func _is_of_world(above: Node, node: Node) -> bool:
	return (above is Node3D and node is Node3D) or (above is Node2D and node is Node2D)


# First path -> path now, of all that were moved.
static func moved_among(nodes: Dictionary) -> Dictionary:
	var moved := {}
	for path in nodes:
		var node: Node = nodes[path]
		if path and node.owner and not _is_carried(node) and node.get_meta(HOME, path) != path:
			moved[node.get_meta(HOME)] = path
	return moved


static func moved_in(record: Dictionary) -> Dictionary:
	var moved := {}
	for path in record.nodes:
		if record.nodes[path].get("home") is String:
			moved[record.nodes[path].home] = path
	return moved


# Where a path leads when things were moved, or something above them was.
static func path_after(moved: Dictionary, path: String) -> String:
	var above := path
	while above:
		if moved.has(above):
			return moved[above] + path.trim_prefix(above)
		above = above.get_base_dir()
	return path


# Where the record has a node that may have been moved before it was taken, and since.
static func path_then(node: Node, nodes: Dictionary, record: Dictionary) -> String:
	var back := {}
	var moved := moved_among(nodes)
	for home in moved:
		back[moved[home]] = home
	return path_after(moved_in(record), path_after(back, nodes.find_key(node)))


# ---- Putting a scene back ----

static func empty_hands(nodes: Dictionary) -> void:
	for node in nodes.values().filter(_is_carried):
		SCMachineBase.native_helper(&"carry_put_down", [node])


# All stand as in the scene's file then. Gives those who can't, since somebody else stands there or nobody is above.
static func send_home(nodes: Dictionary) -> Array:
	var moved := moved_among(nodes)
	var strays := {}
	for home in moved:
		strays[home] = nodes[moved[home]]
	# Those above come first.
	var homes := strays.keys()
	homes.sort_custom(func(one, other): return one.count("/") < other.count("/"))
	homes = homes.filter(func(home): return not _move(nodes[""], strays[home], home))
	return homes.map(func(home): return strays[home])


# Those whom the record has elsewhere go there, if that is there already. Gives where they are from, and where they are now.
static func lead_out(nodes: Dictionary, record: Dictionary) -> Dictionary:
	var moved := moved_in(record)
	for home in moved.keys():
		if not nodes.has(home) or not _move(nodes[""], nodes[home], moved[home]):
			moved.erase(home)
	return moved


static func _move(scene: Node, node: Node, path: String) -> bool:
	var above_path := path.get_base_dir()
	var above := scene.get_node_or_null(above_path) if above_path else scene
	if not above or above == node or node.is_ancestor_of(above) or above.has_node(path.get_file()):
		return false
	SCMachine.move_node(node, above, false)
	node.name = path.get_file()
	return true
