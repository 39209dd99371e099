# Who is who in a scene that is left or saved: the scene's own nodes go by the path that its file has for them, and what the
# game has made goes by the one that it had when this was first asked.
#
# So a hero who sits in a car by now is still the same, and so is a torch in a bracket. What is in hand counts as standing below
# the node that it was picked up from.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const NotedValues := preload("tallowmere_noted_values.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneTiles := preload("tallowmere_scene_tiles.gd")
const Visit := preload("tallowmere_visit.gd")

# On one of the scene's own nodes that was moved; and on what the game has made, unless that says it by its file. What they say is
# asked below, in `home_of` and `made_of`.
const HOME := &"_tallowmere_home"
const MADE_OF := &"_tallowmere_made_of"
# On what came out of a file while the game ran, and was moved since: where it stood at first.
const FOUND := &"tallowmere_found"
# On what came with a script of the project: its own transform as it came.
const CAME_AT := &"_tallowmere_came_at"
# And how long the game had been played by then.
const CAME_WHEN := &"_tallowmere_came_when"
# On what the game has made: its own id, as copies have the same note, and the path that it goes by.
const NAMED := &"_tallowmere_named"
# On a warning: the file of what it announces, and the machine and its variable that is to hold it.
const ANNOUNCES := &"_tallowmere_announces"
# On what is no part of the scene: a sound, a drawing, a bullet.
const ONLY_FOR_NOW := &"_tallowmere_only_for_now"
# On a node that vanishes after a delay: its own id.
const GOES := &"_tallowmere_goes"
# On a joint that was tied while the game ran: which bodies it holds, and how all stood then.
const TIED := &"tallowmere_tied"
# On what scripts had put into something else before that came.
const CAME_ALONG := &"_tallowmere_came_along"
# On what is in hand: its parent and its name from before, among others.
const CARRIED := &"tallowmere_carried"

# In place of a number: made after the scene had begun.
const MADE_SINCE := 1 << 30

# Path -> node, those above before those below. The scene itself has an empty path.
var nodes := {}
# The same the other way round.
var path_of := {}
# Node -> its place among its neighbours.
var place_of := {}
# Node -> the path at which it stands, for those that go by another one.
var stands := {}
# Node -> the path that it goes by, wherever it stands.
var _noted := {}
# The same paths.
var _taken := {}
# Nodes not to look for below their parents.
var _elsewhere := []
# Those that are about to be freed, and count all the same.
var _last_to_go: Array
# Whether what nobody will know again isn't among the nodes: there may be one for each block of a world. It has its path all the same.
var _spares_unknown: bool


# `with_travellers`: also the travellers, who go on into other scenes. `path`: for a part of a scene, where that is.
func _init(scene: Node, with_travellers := true, path := "", last_to_go := [], spares_unknown := false) -> void:
	_last_to_go = last_to_go
	_spares_unknown = spares_unknown
	var travellers := []
	if not with_travellers:
		travellers = CarryOver.travellers_in(scene)
	_elsewhere = travellers.duplicate()
	# They stand by themselves: what is in hand, and what travellers leave behind.
	var apart := []
	for node in scene.find_children("*", "", true, false):
		# Most nodes have none, which this tells soonest.
		if not (node.has_meta(HOME) or node.has_meta(NAMED) or node.has_meta(MADE_OF) or node.has_meta(FOUND)
				or node.has_meta(CARRIED)):
			continue
		var home := home_of(node)
		var noted := home if home else _name_of(node)
		if noted and not _taken.has(noted):
			_taken[noted] = true
			_noted[node] = noted
		if (not travellers.has(node) and (is_in_hand(node)
				or travellers.any(func(body): return body.is_ancestor_of(node) and has_taken(body, node, scene)))):
			apart.append(node)
	_elsewhere += apart
	_add(scene, path)
	for thing in apart:
		if not thing.is_queued_for_deletion():
			_add(thing, stands_at(thing))


# Whether the thing is the scene's and only with the traveller by now, such as a foe's sword in his hand. What the traveller had
# with him at first goes and comes with him, and so does all that the game has made for him.
static func has_taken(body: Node, thing: Node, scene: Node) -> bool:
	var first := home_of(body) if home_of(body) else str(scene.get_path_to(body))
	if home_of(thing):
		return not home_of(thing).begins_with(first + "/")
	var own := made_of(body) if made_of(body) else "%s::%s/" % [scene.scene_file_path, first]
	var from := str(thing.get_meta(FOUND, made_of(thing)))
	return (from.contains("::") and not from.begins_with(own)
			and not (thing.has_meta(FOUND) and _will_make_it_again(body, thing, scene)))


# As a hero does who lights a torch and takes it into his hand, or who notes in a variable which hat he wears.
static func _will_make_it_again(body: Node, thing: Node, scene: Node) -> bool:
	var machines := CarryOver.travelling_machines_in(scene) + body.find_children("*", "SCMachine", true, false)
	return machines.any(func(machine): return machine.all_states().any(func(state):
		return state.actions.any(_puts_on.bind(machine, body, thing.scene_file_path))))


# Not what is thrown into the room, where nobody asks for it again.
static func _puts_on(action: SCMachineAction, machine: SCMachine, body: Node, file: String) -> bool:
	if action is SCDuplicateAction:
		var original := machine.get_node_or_null(action.node_path)
		return action.from_variables.has(&"node_path") or (original and original.scene_file_path == file)
	if not action is SCInstantiateAction:
		return action is SCRunTemplateAction
	var above := machine.get_node_or_null(action.parent_path) if action.parent_path else null
	return (file_made_by(action, machine) == file and (action.store_in or action.from_variables.has(&"parent_path")
			or (above and (above == body or body.is_ancestor_of(above)))))


static func file_made_by(action: SCInstantiateAction, machine: SCMachine) -> String:
	if action.from_variables.has(&"scene_path"):
		return ResourceUID.ensure_path(str(machine.get_value(action.from_variables[&"scene_path"], "")))
	return action.scene.resource_path if action.scene else ResourceUID.ensure_path(action.scene_path)


func _add(node: Node, at: String) -> void:
	# No node can be given a name that the engine has made up. In a hand, it may have its own one by now.
	if at.contains("@"):
		node.name = String(node.name).validate_node_name()
		at = at.get_base_dir().path_join(at.get_file().validate_node_name())
	var path := at
	if _noted.has(node):
		path = _noted[node]
	elif path:
		path = _free_path_for(node, path)
	if path != at:
		stands[node] = at
	nodes[path] = node
	path_of[node] = path
	var place := 0
	for below in node.get_children():
		if (not below.is_queued_for_deletion() or _last_to_go.has(below)) and not _elsewhere.has(below):
			place_of[below] = place
			place += 1
			if _spares_unknown and _is_unknown(below):
				path_of[below] = path.path_join(below.name)
			else:
				_add(below, path.path_join(below.name))


# What a script has made with new() since the scene began, and has neither named nor filled. What has metadata may matter by that.
static func _is_unknown(node: Node) -> bool:
	return (node.name.begins_with("@") and not node.owner and not node.scene_file_path and not node.get_child_count()
			and not node.get_meta_list() and not node is SCMachine)


# What scripts make as a scene begins gets another name from the engine each time. So it goes by its number, and once the scene
# has begun anew, it is known again with all that they have told it. Gives the ids of all that they have made, by its paths.
static func number_what_was_made(scene: Node) -> Dictionary:
	var ids := {}
	var all := scene.find_children("*", "", true, false)
	# Some have got their own names only after they had come.
	all.map(func(node): node.remove_meta(NAMED))
	Visit.now.numbers.clear()
	for node in all.filter(func(each): return not each.owner):
		_number(node, scene)
		ids[_name_of(node)] = node.get_instance_id()
	return ids


static func _number(node: Node, scene: Node) -> void:
	var path := _path_in(node, scene)
	if node.name.begins_with("@"):
		var kind: String = made_of(node) if made_of(node) else node.get_class()
		var alike := path.get_base_dir().path_join(kind.get_file().validate_node_name())
		Visit.now.numbers[alike] = Visit.now.numbers.get(alike, 0) + 1
		path = "%s~%d" % [alike, Visit.now.numbers[alike]]
	keep_name(node, path)


# Scripts that make a mark for each enemy in _ready make none for those who are gone, and no plant where one was harvested. So where just as
# many came as were left, each is the one that stood in its place, or else the next one, and none takes the number of one that is gone.
static func skip_numbers_of_gone(record: Dictionary) -> void:
	if not record.gone:
		return
	var made := Visit.now.made_by_scripts
	var files := {}
	for path in made:
		var node := instance_from_id(made[path]) as Node
		files[path] = made_of(node) if node else ""
	var files_left := {}
	for path in record.nodes:
		files_left[path] = record.nodes[path].get("made", "")
	var came := _numbered_in(files)
	var left := _numbered_in(files_left)
	var renamed := {}
	for alike in came:
		if came[alike].size() == left.get(alike, {}).size() and came[alike].keys().any(func(path): return path in record.gone):
			renamed.merge(_known_again(came[alike].keys(), left[alike], record))
	if not renamed:
		return
	var all := {}
	for path in made:
		var first = renamed.keys().filter(func(each): return (path + "/").begins_with(each + "/"))
		var to: String = renamed[first[0]] + path.trim_prefix(first[0]) if first else path
		all[to] = made[path]
		var node := instance_from_id(made[path]) as Node
		if first and node:
			keep_name(node, to)
	# They count as gone also in the next record.
	for path in record.gone:
		if (renamed.has(path) or _number_of(path)) and not all.has(path):
			all[path] = 0
	Visit.now.made_by_scripts = all


# Path of each that came -> that of the one that it was. `left`: path -> number. Those that were made since are known only by their places:
# scripts may make all the others anew, with the one that is gone.
static func _known_again(came: Array, left: Dictionary, record: Dictionary) -> Dictionary:
	var known := {}
	var others := left.keys()
	others.sort_custom(func(one, other): return left[one] < left[other])
	for path in came:
		var node := instance_from_id(Visit.now.made_by_scripts[path]) as Node
		var same := others.find_custom(func(each): return _stood_there(node, record.nodes[each].get("properties", {})))
		if same >= 0:
			known[path] = others.pop_at(same)
	if others.any(func(path): return left[path] == MADE_SINCE):
		return {}
	for path in came:
		if not known.has(path):
			known[path] = others.pop_front()
	return known


# The record has no place of those that stand where their file has them.
static func _stood_there(node: Node, properties: Dictionary) -> bool:
	if node is Node3D:
		return properties.get(&"transform", Transform3D()) == node.transform
	return node is Node2D and properties.get(&"position", Vector2()) == node.position


# What they are numbered from -> path -> number. `files`: what each path was made of.
static func _numbered_in(files: Dictionary) -> Dictionary:
	var names := {}
	var found := {}
	for path in files:
		var file: String = files[path]
		if not names.has(file):
			names[file] = name_in(file)
		var number := _number_of(path, file, names[file])
		if number:
			found.get_or_add(number[0], {})[path] = number[1]
	return found


# The name that a scene's file gives it; empty for what is no such file.
static func name_in(file: String) -> String:
	var scene := load(file) as PackedScene if file and ResourceLoader.exists(file, "PackedScene") else null
	return String(scene.get_state().get_node_name(0)) if scene else ""


# What it is numbered from, and its number; empty for what has a name of its own. `first`: the name in its file, which the engine leaves the
# first one.
static func _number_of(path: String, file := "", first := "") -> Array:
	var parts := path.get_file().rsplit("~", true, 1)
	if parts.size() == 2 and parts[1].is_valid_int():
		return [path.get_base_dir().path_join(parts[0]), parts[1].to_int()]
	if not first:
		return []
	var alike := path.get_base_dir().path_join(file.get_file().validate_node_name())
	if path.get_file() == first:
		return [alike, 0]
	var is_made_up := path.get_file().rstrip("0123456789").match("_*_")
	return [alike, MADE_SINCE] if is_made_up or parts[0] == first else []


static func _path_in(node: Node, scene: Node) -> String:
	if node == scene:
		return ""
	var noted := _name_of(node)
	return noted if noted else _path_in(node.get_parent(), scene).path_join(node.name)


func _free_path_for(node: Node, path: String) -> String:
	while _taken.has(path) or nodes.has(path) or _is_of_another(path, node):
		path += "~"
	if made_of(node):
		keep_name(node, path)
	return path


# Once the first rock is gone, the engine gives its name to the next one. But scripts will make the first one anew.
static func _is_of_another(path: String, node: Node) -> bool:
	return (not node.owner and node.is_inside_tree() and made_of(node) != ""
			and Visit.now.made_by_scripts.get(path, node.get_instance_id()) != node.get_instance_id())


static func keep_name(node: Node, path: String) -> void:
	node.set_meta(NAMED, [node.get_instance_id(), path])


static func _name_of(node: Node) -> String:
	var noted: Array = node.get_meta(NAMED, [])
	return noted[1] if noted and noted[0] == node.get_instance_id() else ""


# Where the scene's file has one of its own that was moved; empty for all others.
static func home_of(node: Node) -> String:
	return SCMachineBase.native_helper(&"home_of", [node])


static func keep_home(node: Node, path: String) -> void:
	SCMachineBase.native_helper(&"keep_home", [node, path])


static func is_in_hand(node: Node) -> bool:
	return node.get_meta(CARRIED, false) is Dictionary


# What the game has made it of; empty for the scene's own, and for what can't be made again.
static func made_of(node: Node) -> String:
	return SCMachineBase.native_helper(&"made_of", [node])


# Not what the game has made, nor what lies outside.
static func came_with(scene: Node, node: Node) -> bool:
	while node != scene and node.get_parent() and not made_of(node):
		node = node.get_parent()
	return node == scene


# As the engine has noticed by now.
static func touching(node: Node) -> Array:
	if (node is Area2D or node is Area3D) and node.monitoring:
		return node.get_overlapping_bodies() + node.get_overlapping_areas()
	if (node is RigidBody2D or node is RigidBody3D) and node.contact_monitor:
		return node.get_colliding_bodies()
	return []


# Before the nodes come into the tree: no node that is gone, switched off, or on to other things is to make a noise first.
# `is_to_run`: the whole scene comes.
static func prepare(top: Node, record: Dictionary, path := "", is_to_run := false) -> void:
	var there: Dictionary = new(top, true, path).nodes
	var has_scripts := is_to_run and are_scripts_in(top)
	spare_those_who_left(top, there, record)
	if has_scripts and top.is_inside_tree():
		_give_metadata_to_what_comes(top, record)
	var silent := {}
	var awaited := _awaited_below(there, record) if has_scripts else {}
	for place in there:
		var node = there[place]
		# Some nodes go with those above them.
		if not is_instance_valid(node):
			continue
		# Whom scripts had sent away in _ready, such as a wave that is still to come, they send away again.
		if place in record.gone and not place in record.sent_away:
			if has_scripts:
				var others: Array = awaited.get(place.get_base_dir(), [])
				_let_go_once_ready(node, top, silent, kind_of(node) in others)
				others.erase(kind_of(node))
			else:
				node.free()
			continue
		var about: Dictionary = record.nodes.get(place, {})
		if about.get("properties", {}).get(&"process_mode") is int:
			node.process_mode = about.properties[&"process_mode"]
		if has_scripts:
			_give_metadata(node, about)
			if node is TileMapLayer:
				SceneTiles.hand(node, about)
		# A machine that begins anew does so with what it knows.
		if about.has("values") and node is SCMachine:
			node._core_wait_for_record()
			if has_scripts:
				_hand_values(node, about.values, top)


# Scripts ask a machine in _ready what it knows.
static func _hand_values(machine: SCMachine, values: Dictionary, top: Node) -> void:
	top.ready.connect(machine.set_handed_values.bind(machine.handed_values), CONNECT_ONE_SHOT)
	machine.handed_values = machine.handed_values.merged(NotedValues.all_found(values), true)


# The module keeps notes of its own beside those of scripts.
static func is_metadata_of_scripts(property: String) -> bool:
	return property.begins_with("metadata/") and not property.begins_with("metadata/tallowmere")


# Scripts ask in _ready what they have noted there, such as that the countdown is over. But a list that they have just given a hero is one
# that an autoload knows as well, so no copy takes its place.
static func _give_metadata(node: Node, about: Dictionary) -> void:
	var files: Dictionary = about.get("files", {})
	for property in about.get("properties", {}).keys() + files.keys():
		if is_metadata_of_scripts(property):
			var given = node.get(property)
			var then = _found_by(files[property]) if files.has(property) else about.properties[property]
			if typeof(given) != typeof(then) or given != then:
				node.set(property, then)


# A resource goes by its file, and a list by those of all in it.
static func _found_by(files: Variant) -> Variant:
	return ProjectFiles.find([files, {}]) if files is String else NotedValues.found(files)


# A room that a _ready has brought counts its enemies in its own.
static func _let_gone_ones_go(room: Node, record: Dictionary) -> void:
	var path := _name_of(room)
	if not made_of(room) or record.nodes.get(path, {}).get("made") != made_of(room):
		return
	for gone in record.gone:
		var part: Node = room.get_node_or_null(gone.trim_prefix(path + "/")) if gone.begins_with(path + "/") else null
		if part and not gone in record.sent_away:
			_let_go_once_ready(part, room, {}, false)


# What is made in a _ready asks for them, too.
static func _give_metadata_to_what_comes(scene: Node, record: Dictionary) -> void:
	var tell := func(node: Node) -> void:
		if not node.owner and scene.is_ancestor_of(node) and not _name_of(node):
			_number(node, scene)
			_give_metadata(node, record.nodes.get(_name_of(node), {}))
			_let_gone_ones_go(node, record)
			for machine in node.find_children("*", "SCMachine", true, false):
				var about: Dictionary = record.nodes.get(_name_of(node).path_join(node.get_path_to(machine)), {})
				if about.has("values"):
					_hand_values(machine, about.values, node)
	var tree := scene.get_tree()
	tree.node_added.connect(tell)
	# Behind what they add with call_deferred.
	scene.ready.connect(func(): tree.node_added.disconnect.call_deferred(tell), CONNECT_ONE_SHOT)


# Of which kinds those are who are still to come below each node, by its path. A hero asks in _ready for the weapon in his hand,
# whichever that is. But the coin that a beaten enemy has left doesn't take his place.
static func _awaited_below(there: Dictionary, record: Dictionary) -> Dictionary:
	var kinds := {}
	for path in record.nodes:
		var about: Dictionary = record.nodes[path]
		var above: String = about.get("stands", path).get_base_dir()
		if about.has("made") and not there.has(path):
			kinds.get_or_add(above, []).append(about.get("kind"))
		elif above != path.get_base_dir() and is_instance_valid(there.get(path)):
			kinds.get_or_add(above, []).append(kind_of(there[path]))
	return kinds


# The first of the project's scripts that it builds on, or its class.
static func kind_of(node: Node) -> String:
	var kind := node.get_class()
	var script: Script = node.get_script()
	while ProjectFiles.is_own_script(script) and script.resource_path:
		kind = script.resource_path
		script = script.get_base_script()
	return kind


# Many scripts ask for each enemy by name in _ready, to listen to him, and would end there. So he goes behind that. Until then he does
# nothing, and whoever counts the enemies doesn't find him, unless he `is_replaced`. `silent`: of `_silence`.
static func _let_go_once_ready(node: Node, top: Node, silent: Dictionary, is_replaced: bool) -> void:
	var before := {&"process_mode": node.process_mode}
	if &"visible" in node:
		before[&"visible"] = node.visible
		node.visible = false
	node.process_mode = Node.PROCESS_MODE_DISABLED
	var parts := [node] + node.find_children("*", "", true, false)
	for part in parts:
		for group in part.get_groups():
			part.remove_from_group(group)
		if part is SCMachine:
			part._core_wait_for_record()
		_silence(part, silent)
		part.set_block_signals(true)
	var above := node.get_parent()
	var owner := node.owner
	before[&"name"] = node.name
	node.owner = null
	# The engine tells here, too, that he has left the tree, and a gate that counts the enemies would open too early.
	above.remove_child(node)
	for part in parts:
		part.set_block_signals(false)
	above.add_child(node, false, Node.INTERNAL_MODE_DISABLED if is_replaced else Node.INTERNAL_MODE_BACK)
	node.owner = owner
	var id := node.get_instance_id()
	var playing := parts.filter(func(part): return part is Timer or part is AnimationPlayer)
	top.ready.connect(func(): playing.filter(is_instance_valid).map(func(part): part.stop()), CONNECT_ONE_SHOT)
	# In a loaded game, scripts hear once more that a Timer has ended, and ask for him then as well. So he goes last of all.
	# And some are moved with call_deferred.
	var go := func(): _free_unless_moved(instance_from_id(id), above, before)
	node.ready.connect(func(): top.ready.connect(func(): go.call_deferred(), CONNECT_ONE_SHOT), CONNECT_ONE_SHOT)


# What scripts move or rename in _ready each time, such as a foe's health bar in the level, only seemed to be gone from there. Else, whoever
# counts those that leave the one above them hasn't counted this one.
static func _free_unless_moved(node: Node, above: Variant, before: Dictionary) -> void:
	if not node:
		return
	if node.get_parent() != above or node.name != before[&"name"]:
		before.erase(&"name")
		for property in before:
			node.set(property, before[property])
		if node.get_parent() == above:
			# It counts among the children again.
			above.remove_child(node)
			above.add_child(node)
		return
	above.set_block_signals(true)
	node.free()
	above.set_block_signals(false)


# A beaten boss would have an autoload play his music, and nobody would end it. `silent`: script -> the same, but for what it does as
# its node comes and goes.
static func _silence(node: Node, silent: Dictionary) -> void:
	var script := node.get_script() as GDScript
	# None can build on a script that lies within a scene.
	if not ProjectFiles.is_own_script(script) or script.resource_path.get_extension() != "gd":
		return
	if not silent.has(script):
		silent[script] = GDScript.new()
		silent[script].source_code = ("extends \"%s\"\nfunc _enter_tree(): pass\nfunc _ready(): pass\nfunc _exit_tree(): pass\n"
				% script.resource_path)
		silent[script].reload()
	var values := {}
	for property in script.get_script_property_list():
		if property.usage & PROPERTY_USAGE_STORAGE:
			values[property.name] = node.get(property.name)
	node.set_script(silent[script])
	for property in values:
		node.set(property, values[property])


static func are_scripts_in(top: Node) -> bool:
	return have_scripts([top] + top.find_children("*", "", true, false))


static func have_scripts(nodes: Array) -> bool:
	return nodes.any(func(node): return ProjectFiles.is_own_script(node.get_script()))


# Nodes that had left what is gone aren't gone with it, such as a hero who stepped out of a cart before it broke. They wait at the
# top to be put where they stood.
static func spare_those_who_left(top: Node, there: Dictionary, record: Dictionary) -> void:
	for path in there:
		var node = there[path]
		if (is_instance_valid(node) and node != top and record.nodes.get(path, {}).has("stands")
				and record.gone.any(func(gone): return path.begins_with(gone + "/"))):
			# Other instances below the node lose their owner, too.
			for below in there:
				if (is_instance_valid(there[below]) and (below + "/").begins_with(path + "/")
						and (below == path or there[below].scene_file_path)):
					if made_of(there[below]):
						keep_name(there[below], below)
					else:
						keep_home(there[below], below)
			move(node, top, node.name)


# ---- Where they stand ----

# The path of the node's parent, or of the one that it had before it was picked up, and its name there.
func stands_at(node: Node) -> String:
	var before: Dictionary = node.get_meta(CARRIED) if is_in_hand(node) else {}
	return path_of.get(parent_of(node), "").path_join(before.get("name", node.name))


static func parent_of(node: Node) -> Node:
	var above = node.get_meta(CARRIED).get("parent") if is_in_hand(node) else node.get_parent()
	return above if is_instance_valid(above) else null


static func move(node: Node, above: Node, name: String) -> void:
	if node.get_parent() != above:
		if not above or above == node or node.is_ancestor_of(above):
			return
		# The engine warns of an owner outside of the tree, also of one that stays.
		var owner := node.owner
		if not node.is_inside_tree():
			node.owner = null
		SCMachine.move_node(node, above, false)
		if is_instance_valid(node) and not node.owner and owner and owner.is_ancestor_of(node):
			node.owner = owner
	if is_instance_valid(node) and node.name != name:
		# The node that has the name is about to be moved, too.
		var other := above.get_node_or_null(name)
		if other:
			other.name = name + "_"
		node.name = name


# For when all stand in their places. The physics take a character along one frame late. Until then it would set off what comes
# where it stood before: the mine that it died on, the coin that it had taken. And a joint holds its bodies as they stood when it
# got them.
static func settle(node: Node) -> void:
	if node is CharacterBody2D or node is CharacterBody3D:
		_settle_at_once.bind(node).call_deferred()
	elif is_joint(node) and node.has_meta(TIED):
		SCMachineBase.native_helper(&"tie_anew", [node])
	elif node is Camera2D:
		SCMachineBase.native_helper(&"draw_in_its_place", [node])


static func _settle_at_once(character: Variant) -> void:
	SCMachineBase.native_helper(&"put_in_physics", [character])


# At the end of the frame, or after the delay of a machine.
static func is_about_to_vanish(node: Node) -> bool:
	return node.is_queued_for_deletion() or node.get_meta(GOES, 0) == node.get_instance_id()


# As a coin is whose script frees it at the end of a clip, or after its sound. Nobody would end the latter, and scripts that count the coins
# in _ready would count it.
static func is_picked_up(node: Node) -> bool:
	if not (node is CollisionObject2D or node is CollisionObject3D) or not ProjectFiles.is_own_script(node.get_script()):
		return false
	return node.get_children().any(func(part):
		return (_frees_at_its_end(part, node) if part is AnimationPlayer
				else not node.visible and part.has_signal(&"finished") and _is_awaited(part, &"finished")))


static func _frees_at_its_end(player: AnimationPlayer, node: Node) -> bool:
	if not player.is_playing():
		return false
	if not node.visible and _is_awaited(player, &"animation_finished"):
		return true
	# A bullet flies since it came, and a bomb is still to explode.
	if player.current_animation == player.autoplay:
		return false
	var clip := player.get_animation(player.current_animation)
	var to_call := []
	for track in clip.get_track_count():
		for key in clip.track_get_key_count(track) if clip.track_get_type(track) == Animation.TYPE_METHOD else 0:
			if clip.track_get_key_time(track, key) > player.current_animation_position:
				var called := player.get_node(player.root_node).get_node_or_null(clip.track_get_path(track))
				to_call.append([called, clip.method_track_get_name(track, key)])
	return not to_call.is_empty() and to_call.all(func(each): return each[0] == node and each[1] == &"queue_free")


# As a battle is, or a talk, that a script has put over the map, and frees once it tells how that has ended. In a loaded game, nobody would
# wait for that any more, and the map would be covered for ever. What _ready has put there, it will wait for again.
static func is_page_waited_for(node: Node) -> bool:
	return ((node is CanvasLayer or node is Control) and ProjectFiles.is_own_script(node.get_script()) and made_of(node) != ""
			and not Visit.now.made_by_scripts.values().has(node.get_instance_id())
			and node.get_script().get_script_signal_list().any(func(told): return _is_awaited(node, told.name)))


# By an await in a script.
static func _is_awaited(part: Node, told: StringName) -> bool:
	return part.get_signal_connection_list(told).any(func(each): return each.callable.get_method() == &"_signal_callback")


static func is_put_away(node: Node) -> bool:
	return node.process_mode == Node.PROCESS_MODE_DISABLED or node.get(&"visible") == false or not _hidden_by(node).is_empty()


# `fresh`: what the node is like in its scene's file.
static func have_there_again(node: Node, fresh: Node) -> void:
	SCMachineBase.native_helper(&"have_there_again", [node])
	for property in _hidden_by(node):
		node.set(property, fresh.get(property))


# The properties by which it was faded out, or shrunk to nothing.
static func _hidden_by(node: Node) -> Array:
	var hidden := []
	if node is CanvasItem and node.modulate.a < 0.01:
		hidden.append(&"modulate")
	if (node is Node2D or node is Node3D) and node.scale.length() < 0.1:
		hidden.append(&"scale")
	return hidden


static func is_body(node: Node) -> bool:
	return node is PhysicsBody2D or node is PhysicsBody3D


# The body that the node is, or is a part of. Null for one that can't touch the other node.
static func body_around(node: Node, other: Node) -> Node:
	while node and not is_body(node):
		node = node.get_parent()
	return node if node and is_body(other) and (node is PhysicsBody2D) == (other is PhysicsBody2D) else null


# Whether the thing passes through the body, and that through it. Not while Carry has it so, which ends that by itself.
static func who_passes(thing: Node, body: Node) -> Array:
	if thing.get_meta(&"tallowmere_passing", 0) == body.get_instance_id():
		return []
	return [thing.get_collision_exceptions().has(body), body.get_collision_exceptions().has(thing)]


# `passes`: of the same function.
static func let_pass(thing: Node, body: Node, passes: Array) -> void:
	if passes in [[true, false], [true, true]]:
		_except(thing, body)
	if passes in [[false, true], [true, true]]:
		_except(body, thing)


# Some physics engines would keep it twice, and the second time for ever.
static func _except(body: Node, other: Node) -> void:
	if not body.get_collision_exceptions().has(other):
		body.add_collision_exception_with(other)


static func is_joint(node: Node) -> bool:
	return node is Joint2D or node is Joint3D


# A place as the engine stores it with a node.
static func properties_of_place(place: Variant) -> Dictionary:
	if place is Transform3D:
		return {&"transform": place}
	return {&"position": place.origin, &"rotation": place.get_rotation(), &"scale": place.get_scale(),
			&"skew": place.get_skew()}
