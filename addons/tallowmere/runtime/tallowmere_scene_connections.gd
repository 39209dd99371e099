# Whom the project's scripts have connected to what the game has made, for the record of the scene: the score that counts
# each beaten enemy, or the wave that waits for the last one. Whoever has spawned an enemy won't do that again for one that
# comes back.
#
# What an enemy connects within itself is left to its own scripts, which begin anew. A lambda has no name by which it could
# be found: where no script has connected it anew, a warning says so.
extends RefCounted

const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const NotedValues := preload("tallowmere_noted_values.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const Warnings := preload("tallowmere_warnings.gd")

const LAMBDA := &"<anonymous lambda>"
# What scripts connect to without a func of their own: a beaten boss opens the gate, stops the music and sends the next wave. Players may
# have changed a saved game, so nothing else of the engine's is called by it.
const HARMLESS := [&"queue_free", &"hide", &"show", &"set_visible", &"set_disabled", &"set_text", &"set_value", &"start", &"stop",
		&"play", &"play_backwards", &"send_event"]


# A game is lost, and its scene goes. Whoever counts the beaten there, as they leave the tree, would count all that are alive. Areas
# listen by themselves, too, and need that. But who hears of his own end counts himself out again, as he has counted himself in.
static func let_go_unheard(scene: Node) -> void:
	for node in [scene] + scene.find_children("*", "", true, false):
		for told in [&"tree_exiting", &"tree_exited", &"child_exiting_tree"]:
			for connection in node.get_signal_connection_list(told):
				if _is_heard_within(scene, connection.callable) and not _is_his_own(node, connection.callable):
					node.disconnect(told, connection.callable)


static func _is_his_own(node: Node, heard: Callable) -> bool:
	var hearing := heard.get_object()
	var script: Script = node.get_script()
	# A lambda that uses nothing of its node belongs to the script alone.
	while script and hearing != script:
		script = script.get_base_script()
	return hearing == node or script != null


static func _is_heard_within(scene: Node, heard: Callable) -> bool:
	var to: Object = heard.get_object()
	if to is Script:
		return ProjectFiles.is_own_script(to)
	return (to is Node and (to == scene or scene.is_ancestor_of(to))
			and (heard.get_method() == LAMBDA or _is_of_project(to, heard.get_method())))


# Node -> its connections.
static func noted(scene: Node, everybody: SceneNodes) -> Dictionary:
	var path_of := everybody.path_of
	var holders := KeptByScripts.holders_in(scene, everybody.nodes)
	var hearing := holders.merged(everybody.nodes) if holders else {}
	var connected := {}
	# Those who hear are asked, since the others have dozens of signals each.
	for path in hearing.keys().filter(func(each): return is_instance_valid(hearing[each])):
		var to: Node = hearing[path]
		for connection in to.get_incoming_connections():
			var from := connection.signal.get_object() as Node
			# The others are in the file of their scene.
			if path_of.has(from) and not connection.flags & CONNECT_PERSIST and _is_known(connection, to):
				_note(connected, connection, path, connection.callable.get_method(), path_of)
	_note_handed_on(connected, holders, everybody)
	return connected


# With `boss.died.connect(Events.boss_died.emit)`, no node hears it. So all are asked, by the signals of their kinds.
static func _note_handed_on(connected: Dictionary, holders: Dictionary, everybody: SceneNodes) -> void:
	var signals := {}
	var handed_on := []
	for node: Node in everybody.nodes.values().filter(is_instance_valid) if holders else []:
		for kind in [node.get_class(), node.get_script()]:
			if not signals.has(kind):
				signals[kind] = _signals_of(kind)
			for told: StringName in signals[kind]:
				if node.has_connections(told):
					handed_on.append_array(node.get_signal_connection_list(told).filter(func(connection):
						return connection.callable.get_method() == &"emit"))
	var own := _own_signals(holders) if handed_on else {}
	for connection in handed_on:
		var to: Array = own.get(connection.callable.hash(), [])
		if to:
			_note(connected, connection, to[0], to[1], everybody.path_of)


# `kind`: a class or a script. Of what all nodes tell, only their end matters, and there are thousands of them.
static func _signals_of(kind: Variant) -> Array:
	var list: Array = ClassDB.class_get_signal_list(kind) if kind is String else kind.get_script_signal_list() if kind else []
	return list.map(func(each): return each.name).filter(func(told):
		return told in [&"tree_exiting", &"tree_exited"] or not ClassDB.class_has_signal(&"Node", told))


# What is bound to a callable doesn't change its hash, by which it is found here: the path of who has the signal, and its name.
static func _own_signals(holders: Dictionary) -> Dictionary:
	var own := {}
	for path in holders.keys().filter(func(each): return is_instance_valid(holders[each])):
		for told in _signals_of(holders[path].get_script()):
			own[Signal(holders[path], told).emit.hash()] = [path, told]
	return own


# `nodes`: those in the scene, by their paths.
static func put_back(node: Node, connected: Array, nodes: Dictionary, is_loaded: bool) -> void:
	for about in connected.filter(func(each): return node.has_signal(each.signal)):
		var to = nodes[about.to] if nodes.has(about.to) else node.get_tree().root.get_node_or_null(about.to)
		if is_instance_valid(to):
			_put_one_back(node, about, to, nodes, is_loaded)


static func _put_one_back(node: Node, about: Dictionary, to: Node, nodes: Dictionary, is_loaded: bool) -> void:
	# Many a script waits in _ready for a frame, until all are there, and would find it connected already.
	if node.owner and to.owner and not node.is_connected(about.signal, _heard_at(to, about.method)):
		for frame in 2:
			await node.get_tree().process_frame
			if not is_instance_valid(node) or not is_instance_valid(to) or not node.is_inside_tree():
				return
	if about.method == LAMBDA:
		_warn_of_lambda(node, about.signal, to)
	elif _may_be_called(to, about.method):
		_connect(node, about, _heard_at(to, about.method), nodes, is_loaded)


static func _connect(node: Node, about: Dictionary, method: Callable, nodes: Dictionary, is_loaded: bool) -> void:
	var arguments := NotedValues.all_found(about.arguments, nodes)
	if arguments.size() < about.arguments.size():
		return
	# A script that has made it anew may have bound other values, which belong to another enemy. But behind a door, it knows what a button
	# sells by now.
	if node.is_connected(about.signal, method):
		if not is_loaded and (node.owner or node is Control) and arguments.values().all(NotedValues.outlives_its_scene):
			return
		node.disconnect(about.signal, method)
	method = method.bindv(arguments.values())
	node.connect(about.signal, method.unbind(about.left_out) if about.left_out > 0 else method, about.flags)


static func _warn_of_lambda(node: Node, heard: StringName, to: Node) -> void:
	if not node.get_signal_connection_list(heard).any(func(connection): return connection.callable.get_object() == to):
		Warnings.once_for(to, heard, ("%s doesn't hear %s of %s any more, as the scene has come back: its script has connected "
				+ "a func without a name, which can't be found again. Connect one of the script's own funcs.")
				% [to.name, heard, node.name])


# Not when something is bound to it that can't be found again.
static func _note(connected: Dictionary, connection: Dictionary, path: String, method: StringName, path_of: Dictionary) -> void:
	var arguments := {}
	for argument in connection.callable.get_bound_arguments():
		arguments[arguments.size()] = argument
	var notes := NotedValues.all_noted(arguments, path_of)
	if notes.size() == arguments.size():
		connected.get_or_add(connection.signal.get_object(), []).append({"signal": connection.signal.get_name(), "to": path,
				"method": method, "arguments": notes, "left_out": connection.callable.get_unbound_arguments_count(),
				"flags": connection.flags})


# A lambda with a name may have that of a method.
static func _is_known(connection: Dictionary, to: Node) -> bool:
	var method: StringName = connection.callable.get_method()
	return (ProjectFiles.is_own_script(to.get_script()) if method == LAMBDA
			else _may_be_called(to, method) and connection.signal.is_connected(Callable(to, method)) and not _frees_its_sound(connection))


# The engine may tell that a sound has finished as soon as it is put back, and nobody would hear any more of it.
static func _frees_its_sound(connection: Dictionary) -> bool:
	var from: Object = connection.signal.get_object()
	return connection.callable == Callable(from, &"queue_free") and from.get_class().begins_with("AudioStreamPlayer")


# `method`: or the signal that it is handed on to. No method has the name of one.
static func _heard_at(to: Node, method: StringName) -> Callable:
	return Signal(to, method).emit if _is_own_signal(to, method) else Callable(to, method)


static func _is_own_signal(node: Node, name: StringName) -> bool:
	return node.has_signal(name) and not ClassDB.class_has_signal(node.get_class(), name)


static func _may_be_called(node: Node, method: StringName) -> bool:
	return _is_of_project(node, method) or (method in HARMLESS and node.has_method(method)) or _is_own_signal(node, method)


# ClassDB doesn't know `free`.
static func _is_of_project(node: Node, method: StringName) -> bool:
	return (ProjectFiles.is_own_script(node.get_script()) and node.has_method(method) and method != &"free"
			and not ClassDB.class_has_method(node.get_class(), method))
