# The nodes that the project's scripts keep in their variables.
#
# Some have taken theirs out of the tree, such as a battle that is still to come, the map while it is fought, or the other
# rooms of a house: they will put them back.
#
# Some have made theirs, such as the level that goes as the next one comes, or the enemies of a wave, and have told those whom
# to chase. As a scene comes back, its scripts begin anew and know nothing of all that. But what came together with them they
# find again by themselves.
extends RefCounted

const NotedValues := preload("tallowmere_noted_values.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Visit := preload("tallowmere_visit.gd")

# In a list, for who wasn't in the tree, and for nobody. No path is like these.
const ASIDE := "."
const NOBODY := ".."
# There, too: what is in a table. Lists have only numbers there.
const TABLE := "{}"
# Beside the variables of a holder: those in which its areas and rays will find the same node again. No variable has such a name.
const FOUND_AGAIN := ":"
# There, too: scripts had dealt out of its lists, or into them, in _ready.
const DEALT := "::"
# There, too: variable -> what it had right after _ready.
const FIRST := ":::"
# There, too: variable -> whether the body in it passes through the holder's, and that through it.
const PASSES := "::::"
# On what somebody has put into the running game: what it had been told by then.
const TOLD := &"_tallowmere_told"

# Lists may lie in others, such as the members of parties. A list of rooms that lead to one another has no end.
const DEEPEST := 4

const META := "metadata/"
const PLAIN := [TYPE_BOOL, TYPE_INT, TYPE_FLOAT, TYPE_STRING]
const MAY_HOLD_NODES := [TYPE_NIL, TYPE_OBJECT, TYPE_ARRAY, TYPE_DICTIONARY]
const PLACES := [TYPE_VECTOR2, TYPE_VECTOR2I, TYPE_VECTOR3, TYPE_VECTOR3I, TYPE_TRANSFORM2D, TYPE_TRANSFORM3D]

# As methods of states are called, but not _enter_tree, or what hears of "body_entered".
static var _enters := RegEx.create_from_string("(?i)^_?(on_)?(state_)?(enter|exit|leave)(_state)?$")
# Script, by its id -> its variables, as the engine lists them.
static var _variables := {}
# Node -> whether it only lies in a list.
var _kept := {}
# What has a script, is no node and was looked into.
var _others := {}


# All of them, each with whether it only lies in a list.
static func all(tree: SceneTree) -> Dictionary:
	var search = new()
	for node in tree.root.find_children("*", "", true, false):
		if ProjectFiles.is_own_script(node.get_script()):
			search._look_into(node, false, DEEPEST)
	return search._kept


func _look_into(holder: Object, is_listed: bool, deep: int) -> void:
	for variable in _may_hold_nodes(holder.get_script()):
		_look_at(holder.get(variable), is_listed, deep)


func _look_at(value: Variant, is_listed: bool, deep: int) -> void:
	if value is Array or value is Dictionary:
		for each in (value if value is Array else value.keys() + value.values()) if deep else []:
			_look_at(each, true, deep - 1)
	elif typeof(value) != TYPE_OBJECT or not is_instance_valid(value):
		return
	elif value is Node:
		_kept[value] = is_listed and _kept.get(value, true)
	elif value.get_script() and deep and not _others.has(value):
		_others[value] = true
		_look_into(value, is_listed, deep - 1)


static func _variables_of(script: Script) -> Array:
	if not ProjectFiles.is_own_script(script):
		return []
	if not _variables.has(script.get_instance_id()):
		var methods := script.get_script_method_list().map(func(method): return method.name)
		# What a getter works out is kept nowhere, and it may not be ready to be asked.
		_variables[script.get_instance_id()] = script.get_script_property_list().filter(func(property):
			property.has_getter = "@%s_getter" % property.name in methods
			return (property.usage & PROPERTY_USAGE_SCRIPT_VARIABLE
					and ("@%s_setter" % property.name in methods or not property.has_getter)))
	return _variables[script.get_instance_id()]


# `is_early`: before _ready, when a getter may ask a node that its script doesn't know yet.
static func _may_hold_nodes(script: Script, is_early := false) -> Array:
	return _variables_of(script).filter(func(property): return property.type in MAY_HOLD_NODES and not (is_early and property.has_getter)
		).map(func(property): return property.name)


# Autoload -> variable -> the number, text or flag in it, or a copy of a list that holds no nodes.
static func plain_values_outside(scene: Node, with_lists := true) -> Dictionary:
	var values := {}
	for top in Engine.get_main_loop().root.get_children():
		for property in _variables_of(top.get_script()) if top != scene else []:
			var value = top.get(property.name)
			if typeof(value) in PLAIN:
				values.get_or_add(top, {})[property.name] = value
			elif with_lists and _is_list(value) and not _all_below(value).any(func(each): return _is_gone(each) or each is Node):
				values.get_or_add(top, {})[property.name] = value.duplicate(true)
	return values


# Variable -> the number, text or flag in it. Not for getters: they may count on what is only there in _ready.
static func plain_values_of(node: Node) -> Dictionary:
	var values := {}
	for property in _variables_of(node.get_script()):
		if not property.has_getter and typeof(node.get(property.name)) in PLAIN:
			values[property.name] = node.get(property.name)
	return values


# Whether there are as many things in one of its lists, or it has that number.
static func knows_as_many(holder: Node, many: int) -> bool:
	return _variables_of(holder.get_script()).any(func(property):
		var value = holder.get(property.name)
		return value.size() == many if _is_list(value) else typeof(value) in [TYPE_INT, TYPE_FLOAT] and value == many)


# The path of each holder and its variable -> the number in it, without its fraction.
static func numbers_in(scene: Node) -> Dictionary:
	var numbers := {}
	for holder in Engine.get_main_loop().root.get_children() + scene.find_children("*", "", true, false):
		for property in _variables_of(holder.get_script()):
			var value = holder.get(property.name)
			if typeof(value) in [TYPE_INT, TYPE_FLOAT]:
				numbers["%s:%s" % [scene.get_path_to(holder), property.name]] = int(value)
	return numbers


# Also metadata and the variables of machines, where those who hear the Timer mostly keep them. Each of a hundred enemies may have one: so
# neither the whole scene nor long lists are looked through for it.
static func plain_values_around(timer: Timer, scene: Node) -> Dictionary:
	var values := plain_values_outside(scene, false)
	var above := timer.get_parent()
	var holders := above.find_children("*", "", true, false)
	while above:
		holders.append_array([above] + above.find_children("*", "SCMachine", false, false))
		above = above.get_parent()
	for holder in holders:
		for name in _names_kept_on(holder):
			var value = _value_in(holder, name)
			if typeof(value) in PLAIN:
				values.get_or_add(holder, {})[name] = value
	return values


static func _names_kept_on(holder: Node) -> Array:
	var names := holder.get_meta_list().filter(func(mark): return not mark.begins_with("_") and not mark.begins_with("tallowmere")
		).map(func(mark): return META + mark)
	return names + (holder.variables.map(func(variable): return variable.name) if holder is SCMachine else [])


static func _value_in(holder: Node, name: String) -> Variant:
	return holder.get_value(name) if _is_of_machine(holder, name) else holder.get(name)


static func _is_of_machine(holder: Node, name: String) -> bool:
	return holder is SCMachine and holder.has_value(name)


# Path -> name -> what it was `then`, where it is something else `now`; null for metadata that weren't there. Both: of `plain_values_around`.
static func plain_values_changed(then: Dictionary, now: Dictionary, scene: Node) -> Dictionary:
	var changed := {}
	for holder in now:
		for name in now[holder]:
			var before = then.get(holder, {}).get(name)
			if [before] != [now[holder][name]]:
				changed.get_or_add(str(scene.get_path_to(holder)), {})[name] = before
	return changed


# `changed`: of the same function. Players may have changed a saved game: only what is of the same type gets in.
static func hand_plain_values(changed: Dictionary, now: Dictionary, scene: Node) -> void:
	for holder in now if changed else {}:
		var known = changed.get(str(scene.get_path_to(holder)))
		for name in now[holder] if known is Dictionary else {}:
			var was_missing: bool = name.begins_with(META) and known.get(name) == null
			if known.has(name) and (was_missing or typeof(known[name]) == typeof(now[holder][name])):
				put_plain_values_back({holder: {name: known[name]}})


# `values`: of the functions above.
static func put_plain_values_back(values: Dictionary) -> void:
	for holder in values:
		for variable in values[holder] if is_instance_valid(holder) else {}:
			var then = values[holder][variable]
			var now = _value_in(holder, variable)
			if typeof(now) == typeof(then) and now == then:
				continue
			if _is_list(now) and _is_list(then) and not now.is_read_only():
				now.assign(then)
			elif variable.begins_with(META):
				# Null takes it away.
				holder.set_meta(variable.trim_prefix(META), then)
			elif _is_of_machine(holder, variable):
				holder.set_value(variable, then)
			else:
				holder.set(variable, then)


# Of their own, beside the engine's.
static func have_dice(scene: Node) -> bool:
	return (scene.find_children("*", "", true, false) + scene.get_tree().root.get_children()).any(func(holder):
		return _may_hold_nodes(holder.get_script()).any(func(variable):
			var held = holder.get(variable)
			return is_instance_valid(held) and held is RandomNumberGenerator))


# Whoever steps on a grid knows by himself in which cell he is, and whither he goes. In _ready, he takes that from where the scene's
# file has him.
static func places_known_by(node: Node) -> Dictionary:
	var places := {}
	for property in _variables_of(node.get_script()):
		var value = node.get(property.name)
		if not property.usage & PROPERTY_USAGE_STORAGE and (typeof(value) in PLACES or _is_of_places(value)):
			places[property.name] = value.duplicate(true) if _is_list(value) else value
	return places


# Such as the cells of a snake.
static func _is_of_places(list: Variant) -> bool:
	if list is PackedVector2Array or list is PackedVector3Array:
		return not list.is_empty()
	return (_is_list(list) and not list.is_empty() and _is_plain(list)
			and (list.keys() if list is Dictionary else list).all(func(each): return typeof(each) in PLACES))


# `places`: of the same function, as they were noted. Whoever has taken some out of a list, such as those where enemies come, begins to count
# them anew, and has all of them again.
static func put_places_back(node: Node, places: Dictionary) -> void:
	for property in _variables_of(node.get_script()) if places else []:
		var value = places.get(property.name)
		if not property.usage & PROPERTY_USAGE_STORAGE and (typeof(value) in PLACES
				or (_is_of_places(value) and typeof(node.get(property.name)) == typeof(value) and value.size() >= node.get(property.name).size())):
			_hand(node, property.name, value)


# Players may have changed a saved game: only what is of the same type gets in.
static func _hand(node: Node, variable: StringName, value: Variant) -> void:
	var now = node.get(variable)
	if typeof(value) != typeof(now) or value == now:
		return
	if _is_list(now) and not now.is_read_only():
		now.assign(value)
	else:
		node.set(variable, value)


# Called as a node comes, before its _ready. Whoever has made a thing tells it what it is, such as a key, by what it exports, or where it
# belongs.
static func note_told(node: Node) -> void:
	var told := {}
	for property in _variables_of(node.get_script()):
		# It may count on what is only there in _ready.
		var value = null if property.has_getter else node.get(property.name)
		if typeof(value) in PLACES or (property.usage & PROPERTY_USAGE_STORAGE and not typeof(value) in [TYPE_NIL, TYPE_OBJECT]):
			told[property.name] = value.duplicate(true) if _is_list(value) else value
	if told:
		node.set_meta(TOLD, told)


# Variable -> what it was told, and what it has there by now, where these aren't both what its file says. `fresh`: the same node as that
# has it.
static func told_to(node: Node, fresh: Node) -> Dictionary:
	var first: Dictionary = node.get_meta(TOLD, {})
	var told := {}
	for variable in first:
		var then_and_now := [first[variable], node.get(variable)]
		var in_file = fresh.get(variable)
		if then_and_now != [in_file, in_file] and then_and_now.all(_is_plain):
			told[variable] = then_and_now
	return told


# `told`: of the same function, as it was noted. Before its _ready, the node hears the same again. After that, it has what it had, but for
# what _ready has written: a speed that is doubled there isn't to grow each time.
static func tell_again(node: Node, told: Dictionary) -> void:
	for property in _variables_of(node.get_script()) if told else []:
		var then_and_now = told.get(property.name)
		if not then_and_now is Array or then_and_now.size() != 2:
			continue
		if not node.is_node_ready():
			_hand(node, property.name, then_and_now[0])
		elif [node.get(property.name)] == [then_and_now[0]]:
			_hand(node, property.name, then_and_now[1])


# An autoload that changes scenes as the engine's manual shows it keeps the running one, and frees that for the next.
static func hand_on(scene: Node, next: Node) -> void:
	for autoload in scene.get_tree().root.get_children():
		for variable in _may_hold_nodes(autoload.get_script()):
			if is_same(autoload.get(variable), scene):
				autoload.set(variable, next)


# Whoever may keep something: the nodes with scripts of the project, autoloads among them, by their paths. `nodes`: those in
# the scene, by theirs.
static func holders_in(scene: Node, nodes: Dictionary) -> Dictionary:
	var all := nodes.duplicate()
	for top in scene.get_tree().root.get_children():
		if top != scene:
			all[str(top.get_path())] = top
	var holders := {}
	for path in all:
		if is_instance_valid(all[path]) and ProjectFiles.is_own_script(all[path].get_script()):
			holders[path] = all[path]
	return holders


# ---- Whom they know ----

# Path of the holder -> variable -> the path of the node in it, what finds a resource of the project again, or a table of such by
# their places in a list. `there`: those of `everybody` who stay in the scene. The resources of others go with them. `nodes`: what is
# noted of those who stay, by their paths.
static func noted(scene: Node, everybody: SceneNodes, there: SceneNodes, nodes: Dictionary) -> Dictionary:
	var notes := {}
	var holders := holders_in(scene, everybody.nodes)
	for path in holders:
		var kept := _noted_of(holders[path], everybody.path_of, there.path_of.has(holders[path]), there == everybody)
		if kept:
			notes[path] = kept
	if there != everybody:
		_forget_at_the_door(notes, holders, everybody.path_of, there.path_of, nodes)
	return notes


static func _noted_of(holder: Node, path_of: Dictionary, stays: bool, is_saved: bool) -> Dictionary:
	var notes := {}
	var first: Dictionary = Visit.now.first_known.get(holder.get_instance_id(), {})
	for variable in _may_hold_nodes(holder.get_script()):
		var held = holder.get(variable)
		var known := _all_below(held).filter(func(value): return path_of.has(value) or (stays and _is_resource(value)))
		# The last potion may have been drunk.
		var note = _noted_value(held, path_of, DEEPEST) if known or (stays and _is_bag(held)) else null
		if (note != null and not _is_state_of(holder, held)
				and not (_is_list(held) and (_is_filled_by_areas(holder, known) or _is_as_at_first(held, first.get(variable))))):
			notes[variable] = note
			if held is Node and _will_find_again(holder, held):
				notes.get_or_add(FOUND_AGAIN, []).append(variable)
			if held is Node and SceneNodes.is_body(held):
				_note_passing(notes, variable, held, holder)
		elif is_saved and stays and typeof(held) == TYPE_NIL:
			notes[variable] = NOBODY
	if stays and notes and first:
		notes[FIRST] = first
	if notes and holder.get_instance_id() in Visit.now.dealt:
		notes[DEALT] = true
	return notes


# Where there are numbers beside resources, such as the prices in a shop, another version of the game may have others.
static func _is_as_at_first(list: Variant, first: Variant) -> bool:
	return is_same(first, _told_by(list)) and _is_bag(list) and _all_below(list).any(_is_plain)


# Whoever comes back does so on foot, elsewhere, and only with what he holds. So he sits in no car any more, no car has a
# driver, and guards who had seen him in their areas have lost him. But a horde goes on after him: its spawner had told all of
# them. `stay`: those of `path_of` who do.
static func _forget_at_the_door(notes: Dictionary, holders: Dictionary, path_of: Dictionary, stay: Dictionary,
		nodes: Dictionary) -> void:
	var in_scene := func(thing): return path_of.has(thing)
	var travels := func(thing): return path_of.has(thing) and not stay.has(thing)
	# [script, variable, note] -> who know the same traveller by it
	var alike := {}
	for path in notes:
		var holder: Node = holders[path]
		for variable in notes[path].keys():
			var known := _all_below(holder.get(variable)).filter(in_scene)
			if travels.call(holder):
				# His own parts begin anew.
				if not known.all(func(thing): return (stay.has(thing)
						and (holder.is_ancestor_of(thing) or _is_held_up(thing, nodes.get(stay[thing], {}).get("properties", {}))))):
					notes[path].erase(variable)
			elif stay.has(holder) and known.any(travels):
				alike.get_or_add([holder.get_script(), variable, notes[path][variable]], []).append(path)
	for each in alike:
		var paths: Array = alike[each]
		var know := func(does: Callable): return paths.all(func(path):
			return does.call(holders[path], _all_below(holders[path].get(each[1])).filter(in_scene)))
		if know.call(_is_filled_by_areas) or know.call(_is_in_list_of) or (paths.size() == 1 and know.call(_leads)):
			for path in paths:
				notes[path].erase(each[1])


# A script that carries a crate without having it below the hero takes its weight or freezes it. Nobody else would let it down again.
# `changed`: what is otherwise than in its file.
static func _is_held_up(thing: Variant, changed: Dictionary) -> bool:
	return ((thing is RigidBody2D or thing is RigidBody3D)
			and ((thing.freeze and changed.has(&"freeze")) or (thing.gravity_scale == 0.0 and changed.has(&"gravity_scale"))))


# As a key is that follows him. He is to find it there, and to pick it up again.
static func _is_in_list_of(holder: Node, known: Array) -> bool:
	return known.any(func(node): return _may_hold_nodes(node.get_script()).any(func(variable):
		var held = node.get(variable)
		return _is_list(held) and _all_below(held).has(holder) and not _is_filled_by_areas(node, _all_below(held))))


# As a car does, whose driver is hidden or knows it.
static func _leads(holder: Node, known: Array) -> bool:
	return known.any(func(node): return SceneNodes.is_put_away(node) or _knows(node, holder))


static func _knows(node: Node, other: Node) -> bool:
	return _may_hold_nodes(node.get_script()).any(func(variable): return is_same(node.get(variable), other))


# A number or a text is alone in a row, since paths are texts, too. Null for what can't be found again, also in a list, and for what goes by
# nodes.
static func _noted_value(value: Variant, path_of: Dictionary, deep: int) -> Variant:
	if _is_resource(value):
		return ProjectFiles.noted(value)
	if _is_node_or_nobody(value):
		return path_of.get(value, ASIDE) if is_instance_valid(value) else NOBODY
	if not _is_list(value):
		return [value] if _is_plain(value) else null
	var notes := {}
	for place in _places_in(value):
		var key = NotedValues.noted(place) if typeof(place) == TYPE_OBJECT else place
		var note = _noted_value(value[place], path_of, deep - 1) if deep else null
		if key == null or note == null:
			return null
		notes[key] = {TABLE: note} if value[place] is Dictionary else note
	return notes


# Areas tell anew whom they touch, such as a tower of the enemies within its range. So its script will fill that list by itself.
static func _is_filled_by_areas(holder: Node, listed: Array) -> bool:
	var touched := []
	for connection in holder.get_incoming_connections():
		if connection.signal.get_name() in [&"body_entered", &"area_entered"]:
			touched.append_array(SceneNodes.touching(connection.signal.get_object()))
	return touched and listed and listed.all(func(node):
		return node is Node and touched.any(func(other): return node == other or node.is_ancestor_of(other)))


# Such as the Attack below an enemy. What would end it, like an await, is lost, so it begins anew as one in an enum does. But a spell that
# the player has chosen isn't entered.
static func _is_state_of(holder: Node, held: Variant) -> bool:
	return (is_instance_valid(held) and held is Node and held.get_class() == "Node" and held.get_script()
			and holder.is_ancestor_of(held) and held.get_script().get_script_method_list().any(func(method):
				return _enters.search(method.name) != null))


# A button finds the crate on it again, and a laser its mirror. They tell doors so, whose scripts have begun to count anew. But what a
# character finds, he may have picked up, or was told of.
static func _will_find_again(holder: Node, held: Node) -> bool:
	var above := holder
	while above:
		if above is CharacterBody2D or above is CharacterBody3D:
			return false
		above = above.get_parent()
	return _is_filled_by_areas(holder, [held]) or ([holder] + holder.get_children()).any(func(ray):
		return (ray is RayCast2D or ray is RayCast3D) and ray.is_colliding() and is_same(ray.get_collider(), held))


# What scripts have put by now where something lay that wasn't in the tree. `notes`: of `noted`, here and below.
static func aside_in(scene: Node, notes: Dictionary, nodes: Dictionary) -> Array:
	var aside := []
	var holders := holders_in(scene, nodes) if notes else {}
	for path in notes:
		for variable in notes[path] if holders.has(path) else {}:
			var then = notes[path][variable]
			var now = holders[path].get(variable)
			for place in _places_in(now) if then is Dictionary and _is_list(now) else []:
				if is_same(then.get(place), ASIDE):
					aside.append(now[place])
	return aside


# `nodes`: those in the scene, by their paths, and `recorded`: those of them that the record knows. Players may have changed a saved game:
# nothing else gets into a variable.
static func put_back(scene: Node, notes: Dictionary, nodes: Dictionary, recorded: Dictionary) -> void:
	var newcomers := {}
	for node in nodes.values():
		newcomers[node] = true
	for node in recorded.values():
		newcomers.erase(node)
	var holders := holders_in(scene, nodes)
	for path in holders:
		# A setter may free somebody.
		if is_instance_valid(holders[path]):
			var known: Dictionary = notes.get(path, {}).duplicate()
			for variable in known.get(PASSES, {}):
				var held = nodes.get(known.get(variable))
				var body := SceneNodes.body_around(holders[path], held) if _is_there(held) else null
				if body:
					SceneNodes.let_pass(held, body, known[PASSES][variable])
			for variable in known.get(FOUND_AGAIN, []):
				_give_back_unless_found(holders[path], variable, nodes.get(known.get(variable)))
				known.erase(variable)
			_give_back(holders[path], known, nodes, newcomers, path.begins_with("/"))


# A crate that a script holds before a hero, and not below him, would push him out of the world, and a horse and its rider would hold each
# other fast. Noted is who passes through whom, as the script ends only what it had begun. What somebody drops or dashes through is mostly
# no RigidBody, and knows nothing of him.
static func _note_passing(notes: Dictionary, variable: StringName, held: Node, holder: Node) -> void:
	# The holder may be his hand.
	var body := SceneNodes.body_around(holder, held)
	var passes := SceneNodes.who_passes(held, body) if body else []
	if true in passes and (held is RigidBody2D or held is RigidBody3D or _knows(held, body)):
		notes.get_or_add(PASSES, {})[variable] = passes


static func _give_back_unless_found(holder: Node, variable: StringName, node: Variant) -> void:
	# The engine tells of what is touched within these.
	for step in 4:
		await holder.get_tree().physics_frame
		if not is_instance_valid(holder) or not holder.is_inside_tree():
			return
	if _is_there(node) and typeof(holder.get(variable)) == TYPE_NIL:
		holder.set(variable, node)


# As a scene begins: the project's resources and the scene's own nodes that the holder's script knows by then.
static func note_first_known(holder: Node, scene: Node) -> void:
	var known := {}
	for variable in _may_hold_nodes(holder.get_script()):
		var held = holder.get(variable)
		var note = ProjectFiles.noted(held) if _is_resource(held) else null
		if _is_there(held) and held.owner == scene:
			note = str(scene.get_path_to(held))
		if note != null:
			known[variable] = note
	if known:
		Visit.now.first_known.get_or_add(holder.get_instance_id(), {}).merge(known, true)
	_note_first_lists(holder)


# What tells of each. A list that they were only given back counts as what they had put there by themselves.
static func _note_first_lists(holder: Node) -> void:
	var id := holder.get_instance_id()
	for variable in _may_hold_nodes(holder.get_script()):
		if _is_list(holder.get(variable)):
			var told := _told_by(holder.get(variable))
			Visit.now.first_known.get_or_add(id, {}).get_or_add(variable, Visit.now.lists_given_back.get([id, variable, told], told))


# Something else where there are other things in it. Nodes don't count, and 0 stands for nothing.
static func _told_by(list: Variant) -> int:
	var all := _all_below(list)
	var others := all.filter(func(each): return not _is_node_or_nobody(each))
	return hash(others.map(NotedValues.noted)) if others and not all.all(_is_plain) else 0


# Behind a door, what scripts choose in _ready counts where it is something else than the last time, such as a rod that was bought since.
# But a chest that they leave empty may be one that they fill only once.
static func forget_what_is_new(scene: Node, notes: Dictionary, nodes: Dictionary) -> void:
	var holders := holders_in(scene, nodes) if not Visit.now.are_dice_thrown else {}
	for path in holders:
		_forget_what_is_new_to(holders[path], notes.get(path, {}))


static func _forget_what_is_new_to(holder: Node, notes: Dictionary) -> void:
	var then: Dictionary = notes.get(FIRST, {})
	var now: Dictionary = Visit.now.first_known.get(holder.get_instance_id(), {})
	for variable in now:
		var is_filled_once: bool = not now[variable] and _tells_only_of_resources(notes.get(variable))
		if then.has(variable) and [then[variable]] != [now[variable]] and not is_filled_once:
			notes.erase(variable)


# Those who are still to come into the tree ask in _ready for whom they were told of before that. `made`: by their paths.
static func tell_first(made: Dictionary, notes: Dictionary, nodes: Dictionary) -> void:
	for path in made:
		if (notes.has(path) and not nodes.has(path) and is_instance_valid(made[path])
				and ProjectFiles.is_own_script(made[path].get_script())):
			_give_back(made[path], notes[path], nodes, {}, false)


# Before _ready, in which scripts show on the screen what is in the bag. Only lists of the project's resources: no setter hears of
# those. But whoever deals cards there, or lays out his wares, does so with all that he had at first, and gets his lists after it.
static func fill_bags(scene: Node, record: Dictionary, is_loaded: bool) -> void:
	var laid_out: Array = record.nodes.keys().filter(func(path): return record.nodes[path].has("made")
		).map(func(path): return path.get_base_dir())
	for path in record.kept:
		var holder := scene.get_node_or_null(path if path else ".")
		if not holder or not (holder == scene or scene.is_ancestor_of(holder)):
			continue
		if path in laid_out or record.kept[path].has(DEALT):
			holder.ready.connect(_fill_bags_once_ready.bind(holder, record.kept[path].duplicate(), is_loaded), CONNECT_ONE_SHOT)
		else:
			_fill_bags_of(holder, record.kept[path])


# Where there is something new in them behind a door, it isn't known yet whether that was by chance.
static func _fill_bags_once_ready(holder: Node, notes: Dictionary, is_loaded: bool) -> void:
	_note_first_lists(holder)
	if not is_loaded:
		_forget_what_is_new_to(holder, notes)
	_fill_bags_of(holder, notes)


static func _fill_bags_of(holder: Node, notes: Dictionary) -> void:
	for variable in _may_hold_nodes(holder.get_script(), true):
		var then = notes.get(variable)
		var now = holder.get(variable)
		if then is Dictionary and _tells_only_of_resources(then) and _is_bag(now):
			_fill(now, _found(then, now, {}))
			Visit.now.lists_given_back[[holder.get_instance_id(), variable, _told_by(now)]] = notes.get(FIRST, {}).get(variable)


# Holder -> variable -> a copy of that list.
static func bags_of(holders: Array) -> Dictionary:
	var bags := {}
	for holder in holders:
		for variable in _may_hold_nodes(holder.get_script(), true):
			if _is_bag(holder.get(variable)):
				bags.get_or_add(holder, {})[variable] = holder.get(variable).duplicate(true)
	return bags


# `bags`: as they were before _ready.
static func note_who_dealt(bags: Dictionary) -> void:
	var now := bags_of(bags.keys().filter(is_instance_valid))
	for holder in now:
		if now[holder].keys().any(func(variable): return bags[holder].get(variable, now[holder][variable]) != now[holder][variable]):
			Visit.now.dealt.append(holder.get_instance_id())


static func _tells_only_of_resources(note: Variant) -> bool:
	return note is Array or is_same(note, NOBODY) or (note is Dictionary and note.values().all(_tells_only_of_resources))


# `is_outside`: an autoload knows better whom it has by now.
static func _give_back(holder: Node, notes: Dictionary, nodes: Dictionary, newcomers: Dictionary, is_outside: bool) -> void:
	for variable in _may_hold_nodes(holder.get_script()):
		var then = notes.get(variable)
		var now = holder.get(variable)
		# An empty one only after _ready: a spawner takes the first wave out of it there. Numbers that _ready has put there begin anew.
		if (_is_list(now) and then is Dictionary
				and ((holder.is_node_ready() and not _is_of_numbers(now)) or not _all_below(then).all(is_same.bind(NOBODY)))):
			_fill(now, _found(then, now, nodes, newcomers))
			if now is Array and holder.is_inside_tree() and now.any(func(each): return each is Node) and _has_each_once(now):
				_keep_each_once(now, holder.get_tree())
		elif _is_list(now) and _all_in(now).any(_is_gone):
			_fill(now, _left_in(now))
		elif then is Array and not (_is_resource(now) and ProjectFiles.noted(now) == then):
			holder.set(variable, ProjectFiles.find(then))
		elif (then is String and _is_there(nodes.get(then)) and not is_same(now, nodes[then])
				and not (is_outside and _is_there(now))):
			holder.set(variable, nodes[then])
		# Whom _ready has made anew may have gone by then, and the ball that it puts on the paddle may have been on its way.
		elif ((not then or is_same(then, NOBODY))
				and (_is_gone(now) or (then and _is_there(now) and not is_outside))):
			holder.set(variable, null)


# Areas put themselves into a hero's list of what he can use, and do so once more as the engine tells them anew that he is there.
static func _keep_each_once(list: Array, tree: SceneTree) -> void:
	for step in 4:
		await tree.physics_frame
	if not _has_each_once(list):
		for i in range(list.size() - 1, -1, -1):
			if list.find(list[i]) < i:
				list.remove_at(i)


static func _has_each_once(list: Array) -> bool:
	var once := {}
	for each in list:
		once[each] = true
	return once.size() == list.size()


# Place in the list -> what was there, and which newcomers scripts have put into it.
static func _found(then: Dictionary, now: Variant, nodes: Dictionary, newcomers := {}) -> Dictionary:
	var found := {}
	var places := _places_in(now)
	var before = null
	for key in then:
		var place = NotedValues.found(key)
		var note = then[key]
		var last = before
		before = now[place] if places.has(place) else null
		if place == null:
			continue
		if note is Dictionary:
			# Other variables may know that list, too. But `fill` puts the same one in all places.
			var is_own: bool = _is_list(before) and not before.is_read_only() and not is_same(before, last)
			# Older records don't say which is a table.
			found[place] = before if is_own else [] if note.keys() == range(note.size()) else {}
			_fill(found[place], _found(note.get(TABLE, note), found[place], nodes, newcomers))
		elif note is Array:
			found[place] = note[0] if note.size() == 1 else ProjectFiles.find(note)
		elif is_same(note, NOBODY):
			found[place] = null
		elif _is_there(nodes.get(note)) or is_instance_valid(before):
			found[place] = nodes[note] if _is_there(nodes.get(note)) else before
	for place in places if newcomers else []:
		if _all_below(now[place]).any(func(each): return newcomers.has(each)) and not found.values().has(now[place]):
			# The places of an Array only say in which order all come.
			found[place if found.get(place) == null or now is Dictionary else now[place]] = now[place]
	return found


# A wave that a script has made as it began may have been beaten by then. The next one comes when nobody is left in its list.
static func _left_in(list: Variant) -> Dictionary:
	var left := {}
	for place in _places_in(list):
		if not _is_gone(list[place]):
			left[place] = list[place]
	return left


static func _fill(list: Variant, places: Dictionary) -> void:
	if not list.is_read_only():
		list.assign(places if list is Dictionary else places.values())


static func _is_list(value: Variant) -> bool:
	return value is Array or value is Dictionary


# A list of resources, also with numbers beside them, or empty.
static func _is_bag(value: Variant) -> bool:
	return (_is_list(value) and not _is_of_numbers(value)
			and _all_below(value).all(func(each): return typeof(each) == TYPE_NIL or _is_resource(each) or _is_plain(each)))


static func _is_of_numbers(list: Variant) -> bool:
	var all := _all_below(list)
	return not all.is_empty() and all.all(_is_plain)


# Others can't be found again, or are noted with whom scripts know.
static func _is_plain(value: Variant) -> bool:
	if _is_list(value):
		return (value.keys() + value.values() if value is Dictionary else value).all(_is_plain)
	return not typeof(value) in [TYPE_NIL, TYPE_OBJECT, TYPE_CALLABLE, TYPE_SIGNAL, TYPE_RID]


static func _places_in(list: Variant) -> Array:
	return list.keys() if list is Dictionary else range(list.size())


static func _all_in(value: Variant) -> Array:
	return value if value is Array else value.values() if value is Dictionary else [value]


# Also the resources by which a table tells how many there are of each.
static func _all_below(value: Variant, deep := DEEPEST) -> Array:
	var all := []
	if value is Dictionary:
		all.append_array(value.keys().filter(_is_resource))
	for each in _all_in(value):
		all.append_array(_all_below(each, deep - 1) if _is_list(each) and deep else [each])
	return all


static func _is_resource(value: Variant) -> bool:
	return is_instance_valid(value) and value is Resource


static func _is_node_or_nobody(value: Variant) -> bool:
	return typeof(value) in [TYPE_NIL, TYPE_OBJECT] and (not is_instance_valid(value) or value is Node)


static func _is_gone(value: Variant) -> bool:
	return typeof(value) == TYPE_OBJECT and (not is_instance_valid(value) or (value is Node and value.is_queued_for_deletion()))


static func _is_there(node: Variant) -> bool:
	return is_instance_valid(node) and node is Node and not _is_gone(node) and node.is_inside_tree()
