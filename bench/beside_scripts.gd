# What machines cost beside the few lines of script that a game maker would write for the same work.
#   ./play --script bench/beside_scripts.gd                  all rows
#   ./play --script bench/beside_scripts.gd -- bullets turn  those with one of these words
# Both crowds stand in the same run and take turns, so the ratio holds on any machine. An empty engine's frame is taken off.
extends SceneTree

const ROUNDS := 7
const FRAMES := 40

var _wanted := OS.get_cmdline_user_args()
var _idle_frame := 0.0


func _initialize() -> void:
	_measure_all()


func _measure_all() -> void:
	await process_frame
	_idle_frame = await _frame_cost()
	print("%-44s %9s %9s %6s" % ["", "machines", "scripts", "ratio"])
	await _crowd("1,000 bullets fly", 1000, Node2D.new,
			[_make(SCTranslateAction, {way = 1, direction = Vector2(1, 0), speed = 60.0})],
			"func _physics_process(delta): global_position += Vector2(60, 0) * delta")
	await _crowd("1,000 nodes turn", 1000, Node2D.new, [_make(SCRotateAction, {degrees_per_second = 90.0})],
			"func _process(delta): rotation_degrees += 90 * delta")
	await _crowd("300 sprites play while they move", 300, _sprite_body,
			[_make(SCPlaySpriteAnimationAction, {animation_name = &"idle", when_moving = &"run"})], """
func _process(_delta):
	var wanted := &"run" if velocity.length() > 10 else &"idle"
	if $Sprite.animation != wanted or not $Sprite.is_playing():
		$Sprite.play(wanted)""")
	await _crowd("300 follow a path", 300, Node2D.new,
			[_make(SCFollowPathAction, {path_path = ^"/root/Round", speed = 96.0, going = 1})], """
var along := 0.0
func _process(delta):
	var path: Path2D = $"/root/Round"
	along = fmod(along + 96 * delta, path.curve.get_baked_length())
	var before := global_position
	global_position = path.global_transform * path.curve.sample_baked(along, true)
	global_rotation = (global_position - before).angle()""", _round)
	await _crowd("300 walk", 300, _walker, [_make(SCMoveCharacterAction, {direction = Vector2(1, 0), speed = 60.0})],
			WALK % "", _floors)
	await _crowd("300 walk and jump", 300, _walker,
			[_make(SCMoveCharacterAction, {direction = Vector2(1, 0), speed = 60.0}),
			_make(SCJumpAction, {height = 20.0, run_mode = 1})], WALK % """if is_on_floor():
		velocity.y = -200""", _floors)
	await _crowd("300 chase", 300, _walker, [_make(SCChaseAction, {target_variable = &"target", speed = 60.0,
			stop_within = 10.0})], """
var target: Node2D
func _ready(): target = get_tree().get_first_node_in_group(&"player")
func _physics_process(delta):
	var way := target.global_position.x - global_position.x
	velocity.x = signf(way) * 60 if absf(way) > 10 else 0.0
	if not is_on_floor():
		velocity.y += 980 * delta
	move_and_slide()""", _floors_and_player)
	await _crowd("300 areas check touches", 300, _area,
			[_make(SCCheckAction, {run_mode = 1, true_event = &"touched",
			condition = _make(SCTouchingCondition, {only_group = &"player"})})], """
signal touched
func _physics_process(_delta):
	for body in get_overlapping_bodies():
		if body.is_in_group(&"player"):
			touched.emit()""", _player)
	await _crowd("1,000 set a property on every frame", 1000, Node2D.new,
			[_make(SCSetPropertyAction, {run_mode = 1, property = &"rotation", value = 0.5})],
			"func _process(_delta): rotation = 0.5")
	await _crowd("1,000 count and check variables", 1000, Node2D.new,
			[_make(SCSetVariableAction, {run_mode = 1, variable_name = &"n", operation = 1, value = 1}),
			_make(SCCheckAction, {run_mode = 1, true_event = &"full",
			condition = _make(SCVariableCondition, {variable_name = &"n", test = 2, value = 1000000})})], """
signal full
var n := 0
func _process(_delta):
	n += 1
	if n > 1000000:
		full.emit()""")
	await _crowd("1,000 wait", 1000, Node2D.new, [_make(SCWaitAction, {seconds = 1e6})], """
var left := 1e6
func _process(delta): left -= delta""")
	await _crowd("1,000 check a distance", 1000, Node2D.new,
			[_make(SCCheckAction, {run_mode = 1, true_event = &"near",
			condition = _make(SCDistanceCondition, {group = &"player", distance = 5.0})})], """
signal near
var target: Node2D
func _ready(): target = get_tree().get_first_node_in_group(&"player")
func _process(_delta):
	if global_position.distance_to(target.global_position) < 5:
		near.emit()""", _player)
	await _crowd("100 cameras follow", 100, Camera2D.new,
			[_make(SCCameraFollowAction, {follow_path = ^"/root/Player", offset = Vector2(), smoothing = 6.0})], """
func _physics_process(delta):
	global_position = global_position.lerp($"/root/Player".global_position, 1 - exp(-6 * delta))""", _player)
	await _coming_and_going()
	await _level_begins()
	await _event()
	quit()


# ---- What is measured ----

# The cost of a frame with so many bodies that do the same, by machines and by scripts.
func _crowd(title: String, count: int, body: Callable, actions: Array, script: String, scenery := Callable()) -> void:
	if not _is_wanted(title):
		return
	var by_machine := _under_a_machine(_template(actions))
	var by_script := _with_script(script)
	var costs := [[], []]
	for round in ROUNDS:
		for way in 2:
			var level := Node2D.new()
			if scenery:
				root.add_child(scenery.call())
			for i in count:
				var node: Node2D = body.call()
				node.position = Vector2(i % 40 * 60, i / 40 * 60)
				(by_script if way else by_machine).call(node)
				level.add_child(node)
			root.add_child(level)
			costs[way].append(await _frame_cost() - _idle_frame)
			_clear()
	_tell(title, costs, "us")


func _coming_and_going() -> void:
	await _of_a_frame("200 nodes come and go in each frame", 200)


func _level_begins() -> void:
	await _of_a_frame("a level of 1,000 nodes begins", 1000)


# The cost of making, adding and freeing so many nodes, each with a state that waits.
func _of_a_frame(title: String, count: int) -> void:
	if not _is_wanted(title):
		return
	var ways := [_under_a_machine(_template([_make(SCWaitAction, {seconds = 5.0})])), _with_script("""
var left := 5.0
func _process(delta): left -= delta""")]
	var costs := [[], []]
	for round in ROUNDS * 3:
		for way in 2:
			var began := Time.get_ticks_usec()
			var level := Node2D.new()
			for i in count:
				var node := Node2D.new()
				ways[way].call(node)
				level.add_child(node)
			root.add_child(level)
			if count >= 1000:
				costs[way].append(float(Time.get_ticks_usec() - began))
			level.free()
			if count < 1000:
				costs[way].append(float(Time.get_ticks_usec() - began))
			await process_frame
	_tell(title, costs, "us")


func _event() -> void:
	const TITLE := "an event to another state"
	if not _is_wanted(TITLE):
		return
	var states: Array[SCMachineState] = []
	for way: Array in [[&"A", &"B"], [&"B", &"A"]]:
		states.append(_make(SCMachineState, {state_name = way[0]}))
		states[-1].transitions.assign([_make(SCMachineTransition, {event = &"go", to_state = way[1]})])
	var template := SCMachineTemplate.new()
	template.states = states
	template.initial_state = states[0]
	var machine := SCMachine.new()
	machine.template = template
	root.add_child(machine)
	var plain := Node.new()
	plain.set_script(_script("extends Node\n" + """
signal state_changed(from: StringName, to: StringName)
var state := &"A"
var ways := {&"A": {&"go": &"B"}, &"B": {&"go": &"A"}}
func send_event(event: StringName):
	var to: StringName = ways[state].get(event, &"")
	if to:
		var from := state
		exit(from)
		state = to
		enter(to)
		state_changed.emit(from, to)
func enter(_which: StringName): pass
func exit(_which: StringName): pass"""))
	root.add_child(plain)
	var costs := [[], []]
	for round in ROUNDS * 20:
		for way in 2:
			var who: Node = plain if way else machine
			await process_frame
			var began := Time.get_ticks_usec()
			for i in 100:
				who.send_event(&"go")
			costs[way].append((Time.get_ticks_usec() - began) * 10.0)
	_tell(TITLE, costs, "ns")
	_clear()


# The microseconds of one whole turn of the engine.
func _frame_cost() -> float:
	for i in 5:
		await process_frame
	var began := Time.get_ticks_usec()
	for i in FRAMES:
		await process_frame
	return float(Time.get_ticks_usec() - began) / FRAMES


# The quickest third says what the work costs; the rest was disturbed.
func _tell(title: String, costs: Array, unit: String) -> void:
	var typical := costs.map(func(all: Array) -> float:
		all.sort()
		return all[all.size() / 3])
	print("%-44s %6.0f %s %6.0f %s %6.2f" % [title, typical[0], unit, typical[1], unit, typical[0] / typical[1]])


func _is_wanted(title: String) -> bool:
	return _wanted.is_empty() or Array(_wanted).any(func(word: String) -> bool: return word in title)


func _clear() -> void:
	for child in root.get_children():
		child.free()


# ---- Who does the work ----

func _make(kind: Object, settings: Dictionary) -> Resource:
	var made: Resource = kind.new()
	for name: StringName in settings:
		made.set(name, settings[name])
	return made


func _template(actions: Array) -> SCMachineTemplate:
	var state: SCMachineState = _make(SCMachineState, {state_name = &"Busy"})
	state.actions.assign(actions)
	var template := SCMachineTemplate.new()
	template.states = [state]
	template.initial_state = state
	template.variables = [_make(SCMachineVariable, {name = &"n", default_value = 0}),
			_make(SCMachineVariable, {name = &"target"})]
	return template


func _under_a_machine(template: SCMachineTemplate) -> Callable:
	return func(node: Node) -> void:
		var machine := SCMachine.new()
		machine.template = template
		node.add_child(machine)
		var player := get_first_node_in_group(&"player")
		if player:
			machine.handed_values = {&"target": player}


# Scripts are compiled once for each class of bodies.
func _with_script(source: String) -> Callable:
	var made := {}
	return func(node: Node) -> void:
		var base := node.get_class()
		if not made.has(base):
			made[base] = _script("extends %s\n%s" % [base, source])
		node.set_script(made[base])


func _script(source: String) -> GDScript:
	var script := GDScript.new()
	script.source_code = source
	script.reload()
	return script


# ---- Bodies and scenery ----

const WALK := """
func _physics_process(delta):
	velocity.x = 60
	if not is_on_floor():
		velocity.y += 980 * delta
	%s
	move_and_slide()"""


func _square(size: float) -> CollisionShape2D:
	var shape := RectangleShape2D.new()
	shape.size = Vector2(size, size)
	var node := CollisionShape2D.new()
	node.shape = shape
	return node


func _sprite_body() -> CharacterBody2D:
	var frames := SpriteFrames.new()
	for animation: StringName in [&"idle", &"run"]:
		frames.add_animation(animation)
		frames.add_frame(animation, PlaceholderTexture2D.new())
	var sprite := AnimatedSprite2D.new()
	sprite.name = "Sprite"
	sprite.sprite_frames = frames
	var body := CharacterBody2D.new()
	body.velocity = Vector2(100, 0)
	body.add_child(sprite)
	return body


func _walker() -> CharacterBody2D:
	var body := CharacterBody2D.new()
	body.add_child(_square(16))
	return body


# One below each row of bodies, and not much longer than that: the engine takes twice as long over one that is endless.
func _floors() -> Node2D:
	var all := Node2D.new()
	for row in 8:
		var floor_below := StaticBody2D.new()
		var shape := _square(4)
		shape.shape.size.x = 3000
		floor_below.add_child(shape)
		floor_below.position = Vector2(1200, row * 60 + 10.1)
		all.add_child(floor_below)
	return all


func _floors_and_player() -> Node2D:
	var all := _floors()
	all.add_child(_player())
	return all


# With a crate in it, so that there is something to look at: nobody need ask an area that is empty.
func _area() -> Area2D:
	var crate := StaticBody2D.new()
	crate.add_child(_square(8))
	var area := Area2D.new()
	area.collision_layer = 0
	area.add_child(_square(16))
	area.add_child(crate)
	return area


func _player() -> Node2D:
	var player := _walker()
	player.name = "Player"
	player.position = Vector2(1e6, 0)
	player.add_to_group(&"player")
	return player


func _round() -> Path2D:
	var curve := Curve2D.new()
	for corner: Vector2 in [Vector2(), Vector2(800, 0), Vector2(800, 600), Vector2(0, 600), Vector2()]:
		curve.add_point(corner, Vector2(-50, -50), Vector2(50, 50))
	var path := Path2D.new()
	path.name = "Round"
	path.curve = curve
	return path
