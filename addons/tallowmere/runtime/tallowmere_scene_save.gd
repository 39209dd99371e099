# What has become of a scene: to save it, and to find it again as it was left.
#
# A record says which of the scene's own nodes are gone, what came into it from the project's scenes since, where all
# stand and how they move, what their machines do and know, whom they look for, what their inventories and Data hold, and
# what lies on the floor. Nodes go by their path from the scene. Those that are carried over into other scenes go their
# own way: they are left out, unless a game is saved. The machines that leave or save the scene are in a state that does
# just that, and aren't to do it again: only their values are kept.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const CountedOnce := preload("tallowmere_counted_once.gd")
const OwnState := preload("tallowmere_own_state.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const Loot2D := preload("ground_loot.gd")
const Loot3D := preload("ground_loot_3d.gd")
const Lasting := preload("tallowmere_lasting.gd")
const MadeAnew := preload("tallowmere_made_anew.gd")
const Strays := preload("tallowmere_strays.gd")

# Scene file -> what had become of it when it was left with somebody carried over.
static var left_behind := {}
# The machines that ask to leave the running scene, until it has gone. Some may have gone before.
static var leaving := []
# The scene that comes, until all is in it as it was left.
static var _coming: Node
# File -> the machine that has saved the scene that comes.
static var _saved_early := {}


# ---- Files ----

# Called by Save Game.
static func save(machine: Node, path: String) -> bool:
	var scene := _scene_around(machine)
	if not scene or not scene.scene_file_path:
		return false
	# The first states save a scene that isn't complete yet. Whether the file can be written shows at once all the same.
	if is_same(scene, _coming):
		_saved_early[path] = machine
	elif not scene.is_node_ready():
		_write.call_deferred(scene, machine, path)
	return _write(scene, machine, path)


static func _write(scene: Node, asking: Variant, path: String) -> bool:
	var record := record_of(scene, asking, true)
	# The other scenes belong to the same story: what was taken there has been taken.
	record.left_behind = left_behind.values().map(_for_file)
	var text := JSON.stringify(JSON.from_native(record), "\t")
	return SCMachineBase.native_helper(&"save_game_write", [path, text])


# Called by Save Game. The machine that asks stays in its state.
static func load_into(machine: Node, path: String) -> bool:
	var scene := _scene_around(machine)
	var record = _read(path)
	if not scene or not _is_record(record) or record.scene != scene.scene_file_path:
		return false
	left_behind.clear()
	for other in record.get("left_behind", []):
		left_behind[other.scene] = other
	# The machine goes on with what it does, so it has its values at once.
	if scene.is_ancestor_of(machine):
		_put_machine_back(machine, record.nodes.get(Strays.path_then(machine, _nodes_in(scene, true, true), record), {}), true)
	if scene.is_node_ready():
		put_back(scene, record, machine)
	else:
		# It is busy with its children.
		put_back.call_deferred(scene, record, machine)
	return true


static func _scene_around(machine: Node) -> Node:
	return machine.get_tree().current_scene if machine.is_inside_tree() else null


static func _read(path: String) -> Variant:
	var json := JSON.new()
	return JSON.to_native(json.data) if json.parse(FileAccess.get_file_as_string(path)) == OK else null


# Players may have changed the file.
static func _is_record(record: Variant) -> bool:
	return (record is Dictionary and record.get("scene") is String and record.get("gone") is Array
			and record.get("nodes") is Dictionary
			and record.nodes.keys().all(func(path): return path is String)
			and record.nodes.values().all(_is_node)
			and record.get("loot", []) is Array and record.get("loot", []).all(_is_loot)
			and record.get("left_behind", []) is Array and record.get("left_behind", []).all(_is_record))


static func _is_node(about: Variant) -> bool:
	return (about is Dictionary and about.get("made", "") is String
			and about.get("states", []) is Array and about.get("states", []).all(_is_name)
			and ["values", "nodes", "resources"].all(func(part):
				return about.get(part, {}) is Dictionary and about.get(part, {}).keys().all(_is_name)))


static func _is_name(value: Variant) -> bool:
	return value is String or value is StringName


static func _is_loot(about: Variant) -> bool:
	return (about is Dictionary and (about.get("place") is Vector2 or about.get("place") is Vector3)
			and about.get("held") is Array and about.get("gold") is int and about.get("gold_variable") is StringName
			and about.get("sound") is String)


# ---- Taking a record ----

static func record_of(scene: Node, asking: Variant = null, with_carried := false) -> Dictionary:
	_name_for_good(scene)
	var now := _nodes_in(scene, with_carried, true)
	var everybody := now if with_carried else _nodes_in(scene, true, true)
	var moved := Strays.moved_among(now)
	# The paths that files give it, each once: a node of the scene that was taken out and put back seems to have come since.
	var own := {}
	var paths_in := {}
	var nodes := {}
	for path in now:
		var node: Node = now[path]
		var about := {}
		# A bullet that nobody lets fly would hang in the air.
		if path and _came_since(node) and not node.has_meta(&"tallowmere_bullet"):
			about.made = node.scene_file_path
			about.at = node.get_index()
		if node == scene or about:
			var file := node.scene_file_path
			if not paths_in.has(file):
				paths_in[file] = _paths_in_file(file, with_carried)
			for below in paths_in[file]:
				own[path.path_join(below)] = true
		if has_place(node):
			about.place = Strays.place_of(node)
		if moved.find_key(path):
			about.home = moved.find_key(path)
		if node is SCMachine and not node._switched_off():
			if not is_same(node, asking) and not leaving.has(node):
				about.states = _innermost_states(node)
				about.came_from = SCMachineBase._core_came_from(node)
			about.values = CountedOnce.values_of(node)
		if node is SCInventory:
			about.held = _noted(node.copied_stacks(), with_carried)
		if node is SCPerception:
			about.memories = node.memories(scene)
		OwnState.note(node, about, everybody)
		Lasting.note(node, about)
		if about:
			nodes[path] = about
	# What lay below a node that is gone is gone with it.
	var gone := own.keys().filter(func(path):
		var there := Strays.path_after(moved, path)
		return not now.has(there) and now.has(there.get_base_dir()))
	var loot := _loot_in(scene).map(func(each): return _about_loot(each, with_carried))
	return {"scene": scene.scene_file_path, "gone": gone, "nodes": nodes, "loot": loot}


# Nobody can be given a name that the engine has made up, so whoever has one gets another, to be found by later.
static func _name_for_good(scene: Node) -> void:
	for node in scene.find_children("@*", "", true, false):
		node.name = String(node.name).validate_node_name()


static func _innermost_states(machine: Node) -> Array:
	var active: Array = machine.active_states()
	var innermost := active.filter(func(state):
		return not active.any(func(other): return other != state and state.contains(other)))
	return innermost.map(func(state): return state.state_name)


static func _for_file(record: Dictionary) -> Dictionary:
	var written := record.duplicate(true)
	for about in written.nodes.values() + written.get("loot", []):
		if about.get("held") is Array:
			about.held = _noted(about.held, true)
	return written


# Files hold no objects. An item that the game has made up has no file to be found in again.
static func _noted(stacks: Array, in_file: bool) -> Array:
	if not in_file:
		return stacks
	var rows := []
	for stack in stacks:
		# It comes out of a file, and nobody has been there since.
		if not stack is SCItemStack:
			rows.append(stack)
			continue
		var note = ProjectFiles.noted(stack.item)
		if note:
			rows.append([note[0], stack.how_many, note[1]])
	return rows


static func _loot_in(scene: Node) -> Array:
	var areas := scene.find_children("*", "Area2D", true, false) + scene.find_children("*", "Area3D", true, false)
	return areas.filter(func(area): return (area is Loot2D or area is Loot3D) and not area.is_queued_for_deletion())


static func _about_loot(loot: Node, in_file: bool) -> Dictionary:
	return {"place": loot.global_position, "gold": loot.gold, "gold_variable": loot.gold_variable,
			"held": _noted([SCItemStack.of(loot.item, loot.how_many)] if loot.item else [], in_file),
			"sound": loot.picked_up_sound.resource_path if loot.picked_up_sound else ""}


# ---- Putting it back ----

# The scene is about to come into the tree. Its first states run before `end_arrival` puts back what it was like.
static func begin_arrival(scene: Node) -> void:
	_coming = scene
	_saved_early.clear()
	take_out_gone(scene, record_left_by(scene))


static func end_arrival(scene: Node) -> void:
	# A first state may have loaded a saved game, which knows better.
	var record := record_left_by(scene)
	if record:
		put_back(scene, record)
	_coming = null
	for path in _saved_early:
		_write(scene, _saved_early[path], path)


# What had become of the scene when it was left.
static func record_left_by(scene: Node) -> Dictionary:
	return left_behind.get(scene.scene_file_path, {})


# Before the scene comes into the tree: nobody who is gone is to make a noise first.
static func take_out_gone(scene: Node, record: Dictionary, asking: Node = null) -> void:
	var nodes := _nodes_in(scene, true)
	for path in record.get("gone", []):
		if is_instance_valid(nodes.get(path)):
			_take_out(nodes[path], asking)


# When the machines of the scene run. States are entered anew, and ask at once who is there: so everybody is. What they make
# then is there twice, or may have ended somebody: so all is compared with the record once more.
static func put_back(scene: Node, record: Dictionary, asking: Node = null) -> void:
	var with_carried := asking != null
	record = record.duplicate(true)
	var counted := CountedOnce.new([] if with_carried else CarryOver.carried_in(scene))
	MadeAnew.end_sounds(scene, _machines_put_back(scene, record, asking))
	Strays.empty_hands(_nodes_in(scene, with_carried))
	for stray in Strays.send_home(_nodes_in(scene, with_carried)):
		_take_out(stray, asking)
	take_out_gone(scene, record, asking)
	var own := _bring_back(scene, record, with_carried)
	var moved := Strays.lead_out(_nodes_in(scene, with_carried), record)
	own = own.map(func(path): return Strays.path_after(moved, path))
	_compare_made(scene, record, asking)
	_settle(scene, record, own, asking)
	_compare_made(scene, record, asking)
	_settle(scene, record, record.nodes.keys().filter(func(path): return not own.has(path)), asking)
	_take_out_foreign(scene, record, asking)
	_give_back_belongings(scene, record, with_carried)
	_lay_loot(scene, record)
	var machines := _machines_put_back(scene, record, asking)
	for machine in machines:
		counted.values[machine] = machines[machine]
	counted.put_back()
	var still_there := machines.keys().filter(is_instance_valid)
	for machine in still_there:
		SCMachineBase._core_forget_held_from_others(machine)
	# Only now do they hear of anything, and what they do from here on is new.
	for machine in still_there:
		if is_instance_valid(machine):
			machine.set_paused(false)


# The scene's own nodes that went since the record was taken. Gives the paths of all that it has then.
static func _bring_back(scene: Node, record: Dictionary, with_carried: bool) -> Array:
	var now := _nodes_in(scene, with_carried)
	var fresh: Node = load(scene.scene_file_path).instantiate()
	take_out_gone(fresh, record)
	var own := _nodes_in(fresh, with_carried)
	# By the path above. Who comes later in the scene is drawn over the others.
	var last_below := {}
	for path in own.keys().slice(1):
		var above_path: String = path.get_base_dir()
		if now.has(path):
			last_below[above_path] = now[path]
			continue
		var node: Node = own[path]
		var is_owned := node.owner == fresh
		now[path] = node
		# Else it has come along with the one above it.
		if fresh.is_ancestor_of(node):
			node.owner = null
			node.get_parent().remove_child(node)
			_put_in_place(node, record.nodes.get(path, {}))
			now[above_path].add_child(node)
			var earlier: Node = last_below.get(above_path)
			now[above_path].move_child(node, earlier.get_index() + 1 if earlier else 0)
		last_below[above_path] = node
		if is_owned:
			node.owner = scene
	fresh.free()
	return own.keys()


# Puts the nodes at these paths in their places, and their machines into their states.
static func _settle(scene: Node, record: Dictionary, paths: Array, asking: Node) -> void:
	var now := _nodes_in(scene, asking != null)
	# A machine that hunts somebody asks at once whom, and one that blinks whether it is seen.
	for path in paths:
		if now.has(path) and record.nodes.has(path):
			Lasting.put_back(now[path], record.nodes[path])
			Lasting.show_picture(now[path], record.nodes[path])
		if now.get(path) is SCPerception and record.nodes.get(path, {}).get("memories") is Dictionary:
			now[path].recall(record.nodes[path].memories, scene)
	for path in paths:
		# What a machine does can end others, or make them anew.
		var node = now.get(path)
		if not is_instance_valid(node):
			node = scene.get_node_or_null(path) if path else null
		if not node or not record.nodes.has(path):
			continue
		_put_in_place(node, record.nodes[path])
		if node is SCMachine and node != asking:
			_put_machine_back(node, record.nodes[path])


# Machines that come back to their states may give and take things again, and push and hurt somebody.
static func _give_back_belongings(scene: Node, record: Dictionary, with_carried: bool) -> void:
	var now := _nodes_in(scene, with_carried)
	for path in now:
		var about: Dictionary = record.nodes.get(path, {})
		OwnState.put_back(now[path], about)
		Lasting.put_back(now[path], about)
		if now[path] is SCInventory and about.get("held") is Array:
			now[path].replace_with(_stacks_from(about.held))


# What lay there then, and nothing that a machine has dropped once more.
static func _lay_loot(scene: Node, record: Dictionary) -> void:
	for loot in _loot_in(scene):
		loot.queue_free()
	for about in record.get("loot", []):
		var stacks := _stacks_from(about.held)
		if not stacks and about.gold < 1:
			continue
		var is_3d: bool = about.place is Vector3
		var loot: Node = (Loot3D if is_3d else Loot2D).lay(scene, about.place, stacks[0].item if stacks else null,
				about.gold, Vector3.ZERO if is_3d else Vector2.ZERO)
		loot.how_many = stacks[0].how_many if stacks else 1
		loot.gold_variable = about.gold_variable
		if ProjectFiles.has(about.sound):
			loot.picked_up_sound = load(about.sound)
		loot._show_words()


static func _stacks_from(held: Array) -> Array:
	return held.map(_stack_from).filter(func(stack): return stack != null)


# Machine -> the values that the record gives it.
static func _machines_put_back(scene: Node, record: Dictionary, asking: Node) -> Dictionary:
	var now := _nodes_in(scene, asking != null)
	var machines := {}
	for path in record.nodes:
		var machine = now.get(path)
		if machine is SCMachine and machine != asking and record.nodes[path].get("values") is Dictionary:
			machines[machine] = OwnState.values_for(machine, record.nodes[path], scene)
	return machines


# Null for what is no item of the project.
static func _stack_from(noted: Variant) -> SCItemStack:
	if noted is SCItemStack:
		return noted
	if not noted is Array or noted.size() != 3 or not noted[1] is int or noted[1] < 1:
		return null
	var item := ProjectFiles.find([noted[0], noted[2]]) as SCItem
	return SCItemStack.of(item, noted[1]) if item else null


# All that was made when the record was taken is there then, and nothing else.
static func _compare_made(scene: Node, record: Dictionary, asking: Node) -> void:
	_take_out_foreign(scene, record, asking)
	_make_again(scene, record, asking != null)
	take_out_gone(scene, record, asking)
	# Also to what had to be made again first.
	Strays.lead_out(_nodes_in(scene, asking != null), record)
	# Those who still do what they did since don't hear what the others do anew.
	for machine in _machines_put_back(scene, record, asking):
		machine.set_paused(true)


# What was made since the record was taken.
static func _take_out_foreign(scene: Node, record: Dictionary, asking: Node) -> void:
	var now := _nodes_in(scene, asking != null)
	for path in now:
		# It may have gone with another.
		var node = now[path]
		if path and is_instance_valid(node) and node.is_inside_tree() and _came_since(node):
			if record.nodes.get(path, {}).get("made") != node.scene_file_path:
				_take_out(node, asking)


static func _make_again(scene: Node, record: Dictionary, with_carried: bool) -> void:
	var now := _nodes_in(scene, with_carried)
	for path in record.nodes:
		var file = record.nodes[path].get("made")
		var above = now.get(path.get_base_dir())
		if now.has(path) or not above or not ProjectFiles.has(file):
			continue
		var packed := load(file) as PackedScene
		var node: Node = packed.instantiate() if packed else null
		if not node:
			continue
		node.name = path.get_file()
		_put_in_place(node, record.nodes[path])
		above.add_child(node)
		var place = record.nodes[path].get("at")
		if place is int and place >= 0 and place < node.get_index():
			above.move_child(node, place)
		var below := _nodes_in(node, true)
		for each in below:
			now[path.path_join(each) if each else path] = below[each]


static func _put_in_place(node: Node, about: Dictionary) -> void:
	if has_place(node) and typeof(about.get("place")) == typeof(node.transform):
		SCMachineBase.native_helper(&"put_at_rest", [node, about.place])


static func _put_machine_back(machine: Node, about: Dictionary, keeps_its_state := false) -> void:
	if not about.get("values") is Dictionary or machine._switched_off():
		return
	var names = about.get("states")
	if names and not machine.is_running():
		machine.start()
	# Whoever asked for the record has none in it, and the game may have been changed since.
	var states: Array = names.map(machine.find_state) if names is Array else [null]
	keeps_its_state = keeps_its_state or states.has(null)
	if not keeps_its_state:
		# It may have started for a moment only, but a pause outlasts the state that begins it.
		if SCPauseGameAction._pausing_machine() == machine:
			SCPauseGameAction.resume(machine.get_tree())
		machine.stop()
	var values := OwnState.values_for(machine, about, _scene_around(machine))
	SCMachineBase.native_helper(&"save_game_put_in", [machine, values])
	if not keeps_its_state and states:
		machine.set_paused(true)
		machine.set_meta(OwnState.KEPT_MEMORIES, about.get("kept", {}))
		MadeAnew.resume(machine, states)
		if about.get("came_from") is Dictionary:
			SCMachineBase._core_set_came_from(machine, about.came_from)


# Whether it brings the machine back to what it did.
static func has_states_of(machine: Node, scene: Node, record: Dictionary) -> bool:
	return record.get("nodes", {}).get(_nodes_in(scene, true).find_key(machine), {}).has("states")


# ---- Nodes and their paths ----

# Path -> node, those above before those below. The scene itself has an empty path. On request, what is in somebody's
# hands has the path where it was picked up.
static func _nodes_in(scene: Node, with_carried: bool, with_empty_hands := false) -> Dictionary:
	var left_out := [] if with_carried else CarryOver.carried_in(scene).map(func(machine):
		return CarryOver.body_of(machine, scene))
	var in_hands := Strays.in_hands(scene, left_out) if with_empty_hands else []
	var nodes := {"": scene}
	_add_below(scene, "", left_out + in_hands, nodes)
	for thing in in_hands:
		var home := Strays.home_of(thing, nodes)
		nodes[home] = thing
		_add_below(thing, home, left_out + in_hands, nodes)
	return nodes


static func _add_below(above: Node, path: String, left_out: Array, nodes: Dictionary) -> void:
	for node in above.get_children():
		if node.is_queued_for_deletion() or left_out.has(node):
			continue
		# Names that the engine has made up can't be given to a node.
		var own_path := path.path_join(String(node.name).validate_node_name())
		nodes[own_path] = node
		_add_below(node, own_path, left_out, nodes)


static func _paths_in_file(file: String, with_carried: bool) -> Array:
	var fresh: Node = load(file).instantiate()
	var paths := _nodes_in(fresh, with_carried).keys()
	fresh.free()
	return paths.slice(1)


static func has_place(node: Node) -> bool:
	return node is Node2D or node is Node3D


# Whether the game has made it out of one of the project's scenes.
static func _came_since(node: Node) -> bool:
	return node.owner == null and ProjectFiles.lies_in_it(node.scene_file_path)


# But for whoever asks for it.
static func _take_out(node: Node, asking: Node) -> void:
	if not asking or (node != asking and not node.is_ancestor_of(asking)):
		# Nobody else would let the game run again.
		var pausing := SCPauseGameAction._pausing_machine()
		if pausing and (node == pausing or node.is_ancestor_of(pausing)):
			SCPauseGameAction.resume(pausing.get_tree())
		node.get_parent().remove_child(node)
		node.queue_free()
