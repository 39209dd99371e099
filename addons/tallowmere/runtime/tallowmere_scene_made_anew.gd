# What scripts make in _ready for those who are brought back into a scene, such as a tower its gun, or an enemy the bar that shows his
# health. The record knows of the same things, so each is taken for the one that it was, and who was gone is gone.
extends RefCounted

const SceneNodes := preload("tallowmere_scene_nodes.gd")

# [the path above, what it is made of] -> the paths of those who are to come.
var _awaited := {}
# Those themselves, by their ids.
var _own := {}
# All who came since the last time.
var _came: Array[Node] = []


# `all`: the nodes that are to come, by their paths, and `record`: that of their scene.
func _init(all: Dictionary, record: Dictionary) -> void:
	for path in all:
		_own[all[path].get_instance_id()] = true
		var made = record.nodes.get(path, {}).get("made")
		if made:
			_awaited.get_or_add([path.get_base_dir(), made], []).append(path)


func hear(node: Node) -> void:
	if not node.owner and not _own.has(node.get_instance_id()):
		_came.append(node)


# `nodes`: those that are there, by their paths.
func know_again(all: Dictionary, nodes: Dictionary) -> void:
	for node in _came:
		var stays: bool = is_instance_valid(node) and not node.is_queued_for_deletion()
		var made := SceneNodes.made_of(node) if stays else ""
		var above = nodes.find_key(node.get_parent()) if made else null
		if above == null and made:
			# It lies in a part of whoever has just come, such as the wolves of a level.
			above = all.find_key(node.get_parent())
		if above == null:
			continue
		var places: Array = _awaited.get([above, made], []).filter(func(path): return not nodes.has(path))
		if places:
			all[places[0]].free()
			nodes.merge(_parts_of(node, places[0]))
		# A list on the screen shows what there is now.
		elif not node.get_parent() is Control:
			node.free()
	_came.clear()


# Without what scripts have made in there.
func _parts_of(node: Node, path: String) -> Dictionary:
	var found := SceneNodes.new(node, true, path)
	for other in _came.filter(func(each): return is_instance_valid(each) and node.is_ancestor_of(each)):
		for below in found.nodes.keys().filter(func(each): return (each + "/").begins_with(found.path_of[other] + "/")):
			found.nodes.erase(below)
	return found.nodes
