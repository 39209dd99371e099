# Takes the record of a scene: which of its own nodes are gone, what came into it from the project's scenes since, and what
# has become of everybody. What lies on the floor is noted apart: it is of no scene's file.
extends RefCounted

const Lasting := preload("tallowmere_lasting.gd")
const OwnState := preload("tallowmere_own_state.gd")
const SceneLoot := preload("tallowmere_scene_loot.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")


# `asking`: the machines that leave or save the scene. `with_travellers`: also those who are carried over into other scenes.
static func of(scene: Node, asking := [], with_travellers := false) -> Dictionary:
	var everybody := SceneNodes.new(scene)
	var now := everybody.nodes if with_travellers else SceneNodes.new(scene, false).nodes
	# The paths that files give it, each once: a node of the scene that was taken out and put back seems to have come since.
	var own := {}
	var paths_in := {}
	var nodes := {}
	for path in now:
		var node: Node = now[path]
		var about := {}
		# A bullet that nobody lets fly would hang in the air.
		if path and SceneNodes.came_since(node) and not node.has_meta(&"tallowmere_bullet"):
			about.made = node.scene_file_path
			about.at = node.get_index()
		if node == scene or about:
			var file := node.scene_file_path
			if not paths_in.has(file):
				paths_in[file] = _paths_in_file(file, with_travellers)
			for below in paths_in[file]:
				own[path.path_join(below)] = true
		if everybody.moved.has(path):
			about.stands = everybody.stands_at(node)
		OwnState.note(node, about, scene)
		Lasting.note(node, about)
		if node is SCMachine:
			SceneMachines.note(node, about, everybody.path_of, asking.has(node))
		if about:
			nodes[path] = about
	# What lay below a node that is gone is gone with it.
	var gone := own.keys().filter(func(path): return not now.has(path) and now.has(path.get_base_dir()))
	return {"scene": scene.scene_file_path, "gone": gone, "nodes": nodes, "loot": SceneLoot.noted(scene),
			"left_behind": []}


static func _paths_in_file(file: String, with_travellers: bool) -> Array:
	var fresh: Node = load(file).instantiate()
	var paths := SceneNodes.new(fresh, with_travellers).nodes.keys()
	fresh.free()
	return paths.slice(1)
