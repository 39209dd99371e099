# Fresh nodes for all that is in a scene, to compare with and to make again.
#
# What the game has made says itself what it is made of: the file of one of the project's scenes, with "::" and a path for a
# copy of what lies in that file, or a class. All else comes out of the scene's own file.
extends RefCounted

const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Visit := preload("tallowmere_visit.gd")

const INSIDE := "::"

# The paths of what scripts have taken out of the tree and keep, each with whether only in a list. With all below that,
# it is neither there nor gone.
var aside: Dictionary

var _scene: Node
var _with_travellers: bool
# File -> its nodes by their paths in it.
var _files := {}
# Class -> a node of it.
var _classes := {}
# Path of a node -> the file, and the path in it.
var _origins := {}


# `aside_then`: the same as the record was taken by which the scene is put back, which knows nothing of what lay there.
func _init(scene: Node, with_travellers: bool, aside_then := {}) -> void:
	_scene = scene
	aside = aside_then.duplicate()
	_with_travellers = with_travellers
	_origins[""] = [scene.scene_file_path, ""]


# Scripts move and rename things without a word, and what leaves an instance of another scene has no owner any more. So a node
# that is gone from its place and stands elsewhere under the same name is the same, and so is one of the scene's own beside it.
# Gives whether there were any: they go by other paths then.
func note_homes(nodes: Dictionary) -> bool:
	learn(nodes)
	var have_other_paths := Visit.now.began_at != INF and _rename_successors(nodes)
	_note_aside(nodes)
	var have_homes := _find_homes(nodes)
	return _note_who_was_adopted(nodes) or have_homes or have_other_paths


# So that PackedScene.pack takes it along, a script may have given an owner to what it has made.
func _note_who_was_adopted(nodes: Dictionary) -> bool:
	var adopted := nodes.keys().filter(func(path): return (nodes[path].owner and nodes[path].scene_file_path and not knows(path)
			and not SceneNodes.made_of(nodes[path]) and not SceneNodes.home_of(nodes[path])))
	for path in adopted:
		nodes[path].set_meta(SceneNodes.MADE_OF, nodes[path].scene_file_path)
		for below in _origins.keys().filter(func(each): return (each + "/").begins_with(path + "/")):
			_origins.erase(below)
	return not adopted.is_empty()


func _find_homes(nodes: Dictionary) -> bool:
	var lost := paths_below("").filter(func(path): return not nodes.has(path) and not is_aside(path))
	var gone := lost.filter(func(path): return nodes.has(path.get_base_dir()))
	if not gone:
		return false
	# Some nodes may have left what is gone.
	gone += lost.filter(func(path): return not nodes.has(path.get_base_dir()))
	var many := gone.size()
	for path in nodes:
		var node: Node = nodes[path]
		var above: String = path.get_base_dir()
		if ((knows(path) or SceneNodes.made_of(node)) and not _is_out_of_room(node, gone)) or not nodes.has(above):
			continue
		# Scripts also put them below what they make with new(), such as all that is sorted by height.
		if not (knows(above) or SceneNodes.made_of(nodes[above]) or not nodes[above].owner):
			continue
		var home := _home_among(gone, nodes, node, above)
		if home:
			SceneNodes.keep_home(node, home)
			gone.erase(home)
	return gone.size() < many


# What leaves an instance of another scene has no owner any more, such as a key that lay in a room. When it is a scene itself, it seems to have
# been made.
func _is_out_of_room(node: Node, gone: Array) -> bool:
	var own := _nodes_in(_origins[""][0])
	return node.scene_file_path and not node.owner and not node.has_meta(SceneNodes.MADE_OF) and gone.any(func(home):
		return (own[home].name == node.name and own[home].scene_file_path == node.scene_file_path and own[home].owner != own[""]))


# Once a script has freed the hero's first gun, the next one may have its name. But the scene's file will bring the first one again.
func _rename_successors(nodes: Dictionary) -> bool:
	var own := _own_paths(nodes)
	var successors := nodes.keys().filter(func(path): return own.has(path) and SceneNodes.made_of(nodes[path]))
	for path in successors:
		var free: String = path + "~"
		while nodes.has(free):
			free += "~"
		SceneNodes.keep_name(nodes[path], free)
		# What was made inside it has noted its path, too.
		for below in nodes:
			if below.begins_with(path + "/") and nodes[below].has_meta(SceneNodes.NAMED):
				SceneNodes.keep_name(nodes[below], free + below.trim_prefix(path))
		var above: Array = _origins[path.get_base_dir()]
		_origins[path] = [above[0], above[1].path_join(path.get_file())]
	return not successors.is_empty()


func _home_among(gone: Array, nodes: Dictionary, node: Node, above: String) -> String:
	var beside := ""
	var own := _nodes_in(_origins[""][0])
	# A machine that moves it behind a script takes for its home where that had put it.
	var noted := SceneNodes.home_of(node) if own.has(SceneNodes.home_of(node)) else ""
	for home in gone:
		if noted not in ["", home] or own[home].get_class() != node.get_class():
			continue
		if node.name == home.get_file() and (node.owner or nodes.has(home.get_base_dir())):
			return home
		if not beside and node.owner and above == home.get_base_dir():
			beside = home
	return beside


# A spare coin that was never in the tree is none of the scene's own. Each of the others has one place.
func _note_aside(nodes: Dictionary) -> void:
	var kept := KeptByScripts.all(_scene.get_tree())
	var taken_out := kept.keys().filter(func(node): return (not node.get_parent() and not node.is_inside_tree()
			and node.is_node_ready() and not node.is_queued_for_deletion()))
	var gone := gone_from(nodes) if taken_out else []
	for node in taken_out:
		var place := gone.find_custom(is_place_of.bind(node))
		if place >= 0:
			aside[gone.pop_at(place)] = kept[node]


# Whether the node is what the file has there.
func is_place_of(path: String, node: Node) -> bool:
	var above: Array = _origins[path.get_base_dir()]
	var twin: Node = _nodes_in(above[0]).get(above[1].path_join(path.get_file()))
	return (twin and node.name == twin.name and node.get_class() == twin.get_class()
			and node.scene_file_path == twin.scene_file_path)


func is_aside(path: String) -> bool:
	return aside.keys().any(func(top): return (path + "/").begins_with(top + "/"))


# The scene's own, and parts of what was made. What lay below a node that is gone is gone with it.
func gone_from(nodes: Dictionary) -> Array:
	return _own_paths(nodes).keys().filter(func(path): return (not nodes.has(path) and nodes.has(path.get_base_dir())
			and not aside.has(path)))


# Each once: a node of the scene that was taken out and put back seems to have come since.
func _own_paths(nodes: Dictionary) -> Dictionary:
	var own := {}
	for path in nodes:
		if path == "" or SceneNodes.made_of(nodes[path]):
			for below in paths_below(path):
				own[below] = true
	return own


func forget() -> void:
	for file in _files:
		_files[file][""].free()
	for type in _classes:
		_classes[type].free()
	_give_colours_back()


# A highlighter works for the text box that was given it last, which was one of those that are gone now.
func _give_colours_back() -> void:
	for box in _scene.find_children("*", "TextEdit", true, false):
		var highlighter: SyntaxHighlighter = box.syntax_highlighter
		box.syntax_highlighter = null
		box.syntax_highlighter = highlighter


# Nodes by their paths, those above before those below.
func learn(nodes: Dictionary) -> void:
	for path in nodes:
		if not _origins.has(path):
			var made := SceneNodes.made_of(nodes[path])
			# What the node stood in at first may be gone.
			var above: Array = _origins.get(path.get_base_dir(), [_origins[""][0], path.get_base_dir()])
			_origins[path] = _parts_of(made) if made else [above[0], above[1].path_join(path.get_file())]


func learn_anew(nodes: Dictionary) -> void:
	_origins = {"": _origins[""]}
	learn(nodes)


# Whether a file says what is at the path.
func knows(path: String) -> bool:
	return _nodes_in(_origins[path][0]).has(_origins[path][1])


# Among its neighbours in the file.
func place_of(path: String) -> int:
	return _nodes_in(_origins[path][0])[_origins[path][1]].get_index()


# What the scene's file has there; null where that is nothing.
func own_at(path: String) -> Node:
	return _nodes_in(_origins[""][0]).get(path)


func twin_of(path: String, node: Node) -> Node:
	var origin: Array = _origins[path]
	var twin: Node = _nodes_in(origin[0]).get(origin[1])
	return twin if twin and twin.get_class() == node.get_class() else _of_class(node.get_class())


# The paths of what came into the scene with the node.
func paths_below(path: String) -> Array:
	var origin: Array = _origins[path]
	var top: String = origin[1] + "/" if origin[1] else ""
	var below := []
	for inside in _nodes_in(origin[0]):
		if inside != origin[1] and inside.begins_with(top):
			below.append(path.path_join(inside.trim_prefix(top)))
	return below


# A new one. Null when there is nothing to make it of: players may have changed a saved game.
static func make(made: String) -> Node:
	var parts := _parts_of(made)
	var packed: PackedScene = ProjectFiles.find([parts[0], {}]) as PackedScene
	if not packed:
		return SCMachineBase.native_helper(&"add_node_make", [made])
	var top := packed.instantiate()
	if not parts[1]:
		return top
	var copied := top.get_node_or_null(parts[1])
	if copied:
		copied.owner = null
		copied.get_parent().remove_child(copied)
		copied.set_meta(SceneNodes.MADE_OF, made)
	top.free()
	return copied


static func _parts_of(made: String) -> Array:
	var parts := made.split(INSIDE)
	return [parts[0], parts[1] if parts.size() > 1 else ""]


func _nodes_in(file: String) -> Dictionary:
	if not _files.has(file):
		var packed: PackedScene = ProjectFiles.find([file, {}]) as PackedScene
		if not packed:
			return {}
		_files[file] = SceneNodes.new(packed.instantiate(), _with_travellers).nodes
	return _files[file]


func _of_class(type: String) -> Node:
	if not _classes.has(type):
		_classes[type] = ClassDB.instantiate(type)
	return _classes[type]
