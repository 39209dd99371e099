# Takes the record of a scene: which of its own nodes are gone, what came into it since, and in what everybody differs from
# what the scene's file says. What lies on the floor is noted apart: it is of no scene's file.
extends RefCounted

const Origins := preload("tallowmere_scene_origins.gd")
const NotedValues := preload("tallowmere_noted_values.gd")
const OwnState := preload("tallowmere_own_state.gd")
const SceneLoot := preload("tallowmere_scene_loot.gd")
const SceneMachines := preload("tallowmere_scene_machines.gd")
const SceneMenus := preload("tallowmere_scene_menus.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")


# `asking`: the machines that leave or save the scene. `with_travellers`: also those who are carried over into other scenes.
static func of(scene: Node, asking := [], with_travellers := false) -> Dictionary:
	var origins := Origins.new(scene, with_travellers)
	var there := SceneNodes.new(scene, with_travellers)
	if origins.note_homes(scene, there.nodes):
		there = SceneNodes.new(scene, with_travellers)
	var now := there.nodes
	var everybody := there if with_travellers else SceneNodes.new(scene)
	origins.learn(now)
	# Whoever is about to vanish has gone by the time that anybody comes back, but for who saves the game.
	var going := now.values().filter(func(node):
		return (node != scene and node.get_meta(SceneNodes.GOES, 0) == node.get_instance_id()
				and not (with_travellers and asking and _bears(node, asking.back()))))
	for path in now.keys() if going else []:
		if going.any(func(node): return node == now[path] or node.is_ancestor_of(now[path])):
			now.erase(path)
	# The pause isn't there any more when the scene comes back.
	var beginning_anew := asking + [SCPauseGameAction._pausing_machine()]
	var open_menus := SceneMenus.open_in(scene, everybody.path_of, beginning_anew)
	var written := SceneMenus.written_by_others(open_menus, everybody.path_of, beginning_anew)
	# The paths that files give it, each once: a node of the scene that was taken out and put back seems to have come since.
	var own := {}
	var nodes := {}
	var warnings := now.keys().filter(func(path): return now[path].has_meta(SceneNodes.ANNOUNCES))
	# Path of what is announced -> the machine that waits for it, and its variable.
	var awaited := {}
	for path in warnings:
		var announced := _announced_by(now[path])
		var named: String = path.get_base_dir().path_join(load(announced.made).get_state().get_node_name(0))
		named = path if now.has(named) or nodes.has(named) else named
		nodes[named] = announced
		awaited[named] = now[path].get_meta(SceneNodes.ANNOUNCES).slice(1)
	# Parent -> whether its children stand in another order than in the file.
	var shuffled := {}
	for path in now:
		var node: Node = now[path]
		if warnings.any(func(warning): return path == warning or path.begins_with(warning + "/")):
			continue
		# Sounds end by themselves, and a bullet that nobody lets fly would hang in the air.
		if node.has_meta(SceneNodes.ONLY_FOR_NOW):
			continue
		var about := {}
		if SceneMenus.holds(open_menus, path):
			if node is SCMachine:
				SceneMachines.note(node, about, everybody.path_of, true)
				nodes[path] = about
			elif written.has(node):
				about.is_written = true
				about.merge(SCMachineBase.native_helper(&"differences", [node, origins.twin_of(path, node)]))
				nodes[path] = about
			continue
		var fresh := origins.twin_of(path, node)
		var made := "" if node == scene else SceneNodes.made_of(node)
		if made:
			about.made = made
		if node == scene or made:
			for below in origins.paths_below(path):
				own[below] = true
		if everybody.stands.has(node):
			about.stands = everybody.stands[node]
		if not shuffled.has(node.get_parent()):
			shuffled[node.get_parent()] = _are_shuffled(node.get_parent(), there.path_of, origins)
		if everybody.place_of.has(node) and (made or about.has("stands") or shuffled[node.get_parent()]):
			about.at = everybody.place_of[node]
		about.merge(SCMachineBase.native_helper(&"differences", [node, fresh]))
		if SceneNodes.is_carried(node) and (node is Node2D or node is Node3D):
			about.get_or_add("properties", {}).merge(SceneNodes.properties_of_place(_place_of_carried(node)), true)
			# Whoever goes on to another scene does so with empty hands.
			if there.path_of.has(node.get_parent()):
				about.carried = {"by": there.path_of[node.get_parent()], "place": node.transform}
		OwnState.note(node, fresh, about, scene)
		if node is SCMachine:
			SceneMachines.note(node, about, everybody.path_of, beginning_anew.has(node))
		if about:
			nodes[path] = about
	for path in awaited:
		var about: Dictionary = nodes.get(there.path_of.get(awaited[path][0]), {})
		if awaited[path][1] and about.has("values"):
			about.values[awaited[path][1]] = NotedValues.of_node(path)
	origins.forget()
	# What lay below a node that is gone is gone with it.
	var gone := own.keys().filter(func(path):
		return not now.has(path) and now.has(path.get_base_dir()) and not SceneMenus.holds(open_menus, path))
	return {"scene": scene.scene_file_path, "gone": gone, "nodes": nodes, "open_menus": open_menus,
			"loot": SceneLoot.noted(scene), "focus": _focus_in(scene, there.path_of), "left_behind": [], "beginning": {}, "effects": {}}


static func _are_shuffled(above: Node, path_of: Dictionary, origins: Origins) -> bool:
	var last := 0
	for node in above.get_children():
		var path: String = path_of.get(node, "")
		if path and path.get_base_dir() == path_of.get(above) and not SceneNodes.made_of(node) and origins.knows(path):
			if origins.place_of(path) < last:
				return true
			last = origins.place_of(path)
	return false


static func _bears(node: Node, machine: Variant) -> bool:
	return is_instance_valid(machine) and (node == machine or node.is_ancestor_of(machine))


# Below whoever it stood under. It will stand upright where it is now.
static func _place_of_carried(node: Node) -> Variant:
	var place = node.global_transform
	if node is Node3D:
		var upright := Basis.from_euler(Vector3(0, place.basis.get_euler().y, 0))
		place.basis = upright * Basis.from_scale(place.basis.get_scale())
	var above := SceneNodes.parent_of(node)
	var is_alike: bool = above is Node3D if node is Node3D else above is Node2D
	return above.global_transform.affine_inverse() * place if is_alike else place


# Nobody waits for the end of the warning when the scene is back, so what it announces is there then.
static func _announced_by(warning: Node) -> Dictionary:
	var about := {"made": warning.get_meta(SceneNodes.ANNOUNCES)[0], "at": warning.get_index()}
	if warning is Node2D:
		about.properties = {&"position": warning.position, &"rotation": warning.rotation}
	elif warning is Node3D:
		about.properties = {&"transform": warning.transform.orthonormalized()}
	return about


# The path of the control that keys and gamepads use, empty when there is none.
static func _focus_in(scene: Node, path_of: Dictionary) -> String:
	return path_of.get(scene.get_viewport().gui_get_focus_owner(), "")
