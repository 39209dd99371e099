# Whether the game's title is in a scene in which somebody plays: as a panel over the first level, or with the hero in the midst of it.
extends RefCounted

const ScenePurpose := preload("tallowmere_scene_purpose.gd")

# Whether a button from which a game is loaded is seen as the scene begins, and none that only saves one.
var offers_games := false
# Whether that vanishes as the game begins.
var lies_over_game := false

# Template -> what it says. Most machines share theirs with others.
var _designs := {}
# Buttons and other things from which games are loaded.
var _loading := []
# What they lie in, and what saves games, and they themselves. As keys.
var _around_menus := {}
# Node -> whether it is seen as the scene begins, if machines see to that.
var _seen_at_first := {}
# What is shown and hidden later -> the states that do so -> their designs.
var _changed_in := {}
# What is opened later -> the things whose machines do so. As keys.
var _opened_by := {}
# What pauses the game as it is opened. As keys.
var _menus := {}


class Design:
	# One that has it.
	var machine: SCMachine
	# What the machine does as the scene begins, until it waits for somebody.
	var at_first: Array
	# Rows of a state, an action by which something may vanish there, and whether it does, as in Set Visible.
	var changes := []
	var purpose: ScenePurpose
	# Whether it loads games, or has others do it.
	var loads := false
	# The events that lead there from the beginning; whether one comes by a key; and the paths of buttons.
	var loading_events := []
	var loads_by_key := false
	var loading_buttons := []

	# A game that is loaded by the same key later, too, has begun already.
	func offers_no_more_in(state: SCMachineState) -> bool:
		return loading_events and not state.transitions.any(func(way): return way and loading_events.has(way.event))


static func of(scene: Node) -> RefCounted:
	var title = new()
	title._look_round(scene)
	return title


func _look_round(scene: Node) -> void:
	var machines := ScenePurpose.machines_in(scene)
	for machine in machines:
		if not _designs.has(machine.template):
			_designs[machine.template] = _design_of(machine)
	var others: Array = _designs.values().map(func(design): return design.machine) + ScenePurpose.machines_outside(scene)
	for design in _designs.values():
		design.loads = design.purpose.loads or design.purpose.told.keys().any(func(event): return others.any(_loads_when_told.bind(event)))
	var saving := machines.filter(_saves_in_game)
	_note_around(saving + [scene])
	var found := _loading_things(machines)
	while found:
		_loading += found
		_note_around(found)
		machines.map(_note_changes)
		# A page of slots may be opened first.
		found = _openers()
	offers_games = (_loading.any(func(node): return node is Control and _is_seen(node))
			and not saving.any(func(machine): return _is_seen(machine.get_parent())))
	lies_over_game = _changed_in.keys().any(_is_title)


func _note_around(nodes: Array) -> void:
	for node in nodes:
		while node and not _around_menus.has(node):
			_around_menus[node] = true
			node = node.get_parent()


func _loading_things(machines: Array) -> Array:
	var things := []
	for machine in machines:
		var design: Design = _designs[machine.template]
		if design.loads:
			things.append(_thing_with(machine))
		things += design.loading_buttons.map(machine.get_node_or_null).filter(is_instance_valid)
	return things


# A machine may be the whole scene.
static func _thing_with(machine: SCMachine) -> Node:
	return machine.get_parent() if machine.get_parent() else machine


# What opens a panel from which games are loaded, and isn't known for that yet.
func _openers() -> Array:
	var openers := []
	for panel in _opened_by:
		if not _menus.has(panel) and _loads_from(panel):
			openers += _opened_by[panel].keys().filter(func(thing): return not _loading.has(thing))
	return openers


func _loads_from(panel: Node) -> bool:
	return _loading.any(func(thing): return panel == thing or panel.is_ancestor_of(thing))


static func _loads_when_told(machine: SCMachine, event: StringName) -> bool:
	return ScenePurpose.of_actions(ScenePurpose.done_when_told(machine, event)).loads


# A pause menu may be there, too, and a "New" that saves the new game at once.
func _saves_in_game(machine: SCMachine) -> bool:
	var purpose: ScenePurpose = _designs[machine.template].purpose
	return purpose.saves and not (purpose.pauses or purpose.ways)


func _is_seen(node: Node) -> bool:
	while node:
		if _menus.has(node) or not _seen_at_first.get(node, node.get(&"visible") != false):
			return false
		node = node.get_parent()
	return true


# In a 2D game, the buttons may lie below a Node2D. There may be none, but a machine that listens to keys. And one may do all of the menu.
func _is_title(panel: Node) -> bool:
	if not _is_seen(panel):
		return false
	var design_of: Dictionary = _changed_in[panel]
	var begins_game := design_of.keys().filter(func(state): return design_of[state].offers_no_more_in(state))
	if begins_game.any(func(state): return design_of[state].loads_by_key):
		return true
	var has_buttons: bool = panel is Control or panel is CanvasLayer or panel.find_children("*", "BaseButton", true, false)
	return has_buttons and (begins_game or _loads_from(panel))


# ---- What a design says ----

static func _design_of(machine: SCMachine) -> Design:
	var design := Design.new()
	design.machine = machine
	design.purpose = ScenePurpose.of_machine(machine)
	design.at_first = _done_at_first(machine)
	for state in machine.all_states():
		for action in state.actions.filter(func(each): return each and not each.disabled):
			var change := _change_by(action)
			if change >= 0:
				design.changes.append([state, action, change])
	for state in design.at_first:
		for way in state.transitions.filter(func(each): return each and _leads_to_load(machine, each, design.at_first)):
			design.loading_events.append(way.event)
			for action in state.actions.filter(func(each): return each and way.event in each.events_sent()):
				design.loads_by_key = design.loads_by_key or action is SCEventOnInputAction
				if action is SCEventOnSignalAction:
					design.loading_buttons.append(action.node_path)
	return design


# Also by way of a page of slots, but not of a pause.
static func _leads_to_load(machine: SCMachine, way: SCMachineTransition, at_first: Array) -> bool:
	var states := [machine.find_state(way.to_state)]
	for state in states:
		if not state or at_first.has(state):
			continue
		var purpose := ScenePurpose.of_actions(state.actions)
		if purpose.loads:
			return true
		for next in state.transitions if not purpose.pauses else []:
			var there := machine.find_state(next.to_state) if next else null
			if not states.has(there):
				states.append(there)
	return false


# Until it waits for somebody, or for longer than a logo is shown.
static func _done_at_first(machine: SCMachine) -> Array:
	const LOGO_SECONDS := 5.0
	var states := [machine.template.initial_state] if machine.template and machine.template.initial_state else []
	for state in states:
		if not state.actions.any(func(action): return action is SCWaitAction and action.seconds > LOGO_SECONDS):
			for name in ScenePurpose.states_behind(state, ScenePurpose.of_actions(state.actions).ends.keys()):
				var next := machine.find_state(name)
				if next and not states.has(next):
					states.append(next)
		states.append_array(state.inner_starts().filter(is_instance_valid))
	return states


# As Set Visible has it, and -1 for none. Who moves or fades something, may do either.
static func _change_by(action: SCMachineAction) -> int:
	if action is SCSetVisibleAction:
		return action.what
	if action is SCEnableNodeAction:
		return {SCEnableNodeAction.ENABLE: SCSetVisibleAction.SHOW, SCEnableNodeAction.DISABLE: SCSetVisibleAction.HIDE}.get(
				action.what, SCSetVisibleAction.TOGGLE)
	if action is SCQueueFreeAction:
		return -1 if action.group else SCSetVisibleAction.HIDE
	if action is SCSetPropertyAction and action.property == "visible":
		return SCSetVisibleAction.SHOW if action.value else SCSetVisibleAction.HIDE
	var is_by_and_by := (action is SCSetPropertyAction or action is SCTweenPropertyAction or action is SCMoveToAction
			or action is SCSetModulateAction or action is SCPlayAnimationAction)
	return SCSetVisibleAction.TOGGLE if is_by_and_by else -1


# ---- What machines show and hide ----

func _note_changes(machine: SCMachine) -> void:
	var design: Design = _designs[machine.template]
	for change in design.changes:
		for node in _changed_nodes(machine, change[1], not design.loading_events.is_empty()):
			if not design.at_first.has(change[0]):
				_changed_in.get_or_add(node, {})[change[0]] = design
				if change[2] != SCSetVisibleAction.HIDE:
					_opened_by.get_or_add(node, {})[_thing_with(machine)] = true
					if ScenePurpose.of_actions(change[0].actions).pauses:
						_menus[node] = true
			elif change[2] != SCSetVisibleAction.TOGGLE:
				_seen_at_first[node] = change[2] == SCSetVisibleAction.SHOW


# Those that matter. The scene may not be there yet.
func _changed_nodes(machine: SCMachine, action: SCMachineAction, all_matter: bool) -> Array:
	var path: NodePath = action.player_path if action is SCPlayAnimationAction else action.node_path
	var node := machine.get_node_or_null(path) if path else machine.get_parent()
	if not action is SCPlayAnimationAction:
		return [node] if node and (all_matter or _around_menus.has(node)) else []
	# Most play clips of their own.
	if not node or not (path or all_matter or _around_menus.has(node)):
		return []
	var player: AnimationPlayer = node if node is AnimationPlayer else node.find_children("*", "AnimationPlayer", true, false).pop_front()
	var top := player.get_node_or_null(player.root_node) if player and player.has_animation(action.animation_name) else null
	return _moved_by(player.get_animation(action.animation_name), top) if top and (all_matter or _around_menus.has(top)) else []


static func _moved_by(clip: Animation, top: Node) -> Array:
	return range(clip.get_track_count()).map(func(track):
		return top.get_node_or_null(NodePath(clip.track_get_path(track).get_concatenated_names()))).filter(is_instance_valid)
