# The travellers whom a scene sets up by itself, such as a hero whom its first state puts there. They aren't in its file, and no
# machine enters that state again when the player comes back, so the record of the scene says whom to make.
#
# Travellers made otherwise come as they have before: a script or another traveller brings them, or the player has them join.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Origins := preload("tallowmere_scene_origins.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")

# On the scene: what there is to say of each of them.
const SET_UP := &"_tallowmere_set_up"
# On a node that comes after a warning: the machine that has announced it then.
const SET_UP_BY := &"_tallowmere_set_up_by"


# Called as the machine of a traveller asks what it brings along.
static func note(machine: Node, scene: Node) -> void:
	var body := CarryOver.body_of(machine, scene)
	var made := SceneNodes.made_of(body)
	if not made or not _is_set_up(body, scene):
		return
	var place = body.get(&"transform")
	# The traveller stands up with his first step.
	if body.has_meta(&"tallowmere_made_turned_round"):
		place = place.rotated_local(PI)
	forget(body, scene)
	scene.set_meta(SET_UP, noted(scene) + [{"path": _path_of(body, scene), "made": made, "place": place}])


static func forget(body: Node, scene: Node) -> void:
	scene.set_meta(SET_UP, noted(scene).filter(func(about): return about.path != _path_of(body, scene)))


# No node can be given a name that the engine has made up. One that has such a name gets this one as the scene is left.
static func _path_of(body: Node, scene: Node) -> String:
	return str(scene.get_path_to(body)).replace("@", "_")


# A traveller begins anew in each scene, with all that he sets up.
static func _is_set_up(body: Node, scene: Node) -> bool:
	var maker = body.get_meta(SET_UP_BY, false)
	if not is_instance_valid(maker):
		maker = SCMachineBase.native_helper(&"setting_up", [])
	return maker and (maker == scene or scene.is_ancestor_of(maker)) and not CarryOver.travellers_in(scene).any(
			func(traveller): return traveller == maker or traveller.is_ancestor_of(maker))


static func noted(scene: Node) -> Array:
	return scene.get_meta(SET_UP, [])


# In a loaded game, all travellers who were there then are there already.
static func put_back(scene: Node, noted_then: Array, is_loaded: bool) -> void:
	scene.set_meta(SET_UP, noted_then)
	for about in noted_then:
		if not is_loaded and not scene.has_node(about.path):
			_make(about, scene)


static func _make(about: Dictionary, scene: Node) -> void:
	var body := Origins.make(about.made)
	if not body:
		return
	body.name = about.path.get_file()
	if typeof(about.place) == typeof(body.get(&"transform")):
		body.set(&"transform", about.place)
	# Players may have changed a saved game.
	var above := scene.get_node_or_null(about.path.get_base_dir())
	(above if above and scene.is_ancestor_of(above) else scene).add_child(body)
