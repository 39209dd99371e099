# Machines that do one thing on every frame, for bench/calls.sh: `-- NAME FRAMES`, or no name for a list of them.
extends SceneTree

const MACHINES := 10
const VARIABLES := {pitch = 1.5, place = Vector2(3, 4), target = null}

var cases := {
	"Check: Property": [SCCheckAction, {condition = [SCPropertyCondition, {property = &"visible"}]}],
	"Check: Distance": [SCCheckAction, {condition = [SCDistanceCondition, {store_in = &"near"}]}],
	"Call Method": [SCCallMethodAction, {method = &"get_child_count"}],
	"Set Pitch": [SCSetPitchAction, {player_path = ^"../Sound"}],
	"Set Pitch, variable": [SCSetPitchAction, {player_path = ^"../Sound", from_variables = {pitch = &"pitch"}}],
	"Set Property": [SCSetPropertyAction, {property = &"position", value = Vector2(1, 2)}],
	"Set Property, variable":
			[SCSetPropertyAction, {property = &"position", value = Vector2(), from_variables = {value = &"place"}}],
	"Set Variable": [SCSetVariableAction, {variable_name = &"pitch", value = 2.0}],
	"Flip Sprite": [SCFlipSpriteAction, {sprite_path = ^"../Sprite", body_path = ^".."}],
	"Play Sprite Animation": [SCPlaySpriteAnimationAction,
			{sprite_path = ^"../Sprite", animation_name = &"dance", when_moving = &"dance"}],
	"Play Sprite Animation, sides": [SCPlaySpriteAnimationAction,
			{sprite_path = ^"../Sprite", animation_name = &"walk", when_moving = &"walk"}],
	"Play Animation": [SCPlayAnimationAction,
			{player_path = ^"../Player", animation_name = &"walk", when_moving = &"walk"}],
	"Animation Event": [SCAnimationEventAction, {player_path = ^"../Player", event_name = &"Step", at = 0.5}],
	"Look At": [SCLookAtAction, {look_at_path = ^"../../Goal"}],
	"Follow Path": [SCFollowPathAction, {path_path = ^"../../Path", going = SCFollowPathAction.LOOP}],
	"Chase": [SCChaseAction, {target_variable = &"target", falls = false, speed = 0.1}],
	"Wander": [SCWanderAction, {falls = false, speed = 0.1, pause_for = 0.0, random_extra_pause = 0.0}],
	"Move Character": [SCMoveCharacterAction, {}],
	"Drive": [SCDriveAction, {}],
}


func _initialize() -> void:
	var words := OS.get_cmdline_user_args()
	if words.is_empty():
		print("\n".join(cases.keys()))
		quit()
		return
	var goal := add(root, Node2D.new(), "Goal")
	goal.add_to_group("player")
	goal.position = Vector2(5000, 100)
	var path := add(root, Path2D.new(), "Path")
	path.curve = Curve2D.new()
	path.curve.add_point(Vector2())
	path.curve.add_point(Vector2(10000, 0))
	var state := SCMachineState.new()
	state.state_name = &"Busy"
	state.actions.assign([made(cases[words[0]])])
	state.actions[0].run_mode = SCMachineAction.EVERY_FRAME
	var template := SCMachineTemplate.new()
	template.states.assign([state])
	template.initial_state = state
	for name in VARIABLES:
		var variable := SCMachineVariable.new()
		variable.name = name
		variable.default_value = VARIABLES[name]
		template.variables.append(variable)
	for i in MACHINES:
		add_body(template, Vector2(0, 200 * i), goal)
	for i in int(words[1]):
		await physics_frame
		await process_frame
	quit()


func made(from: Array) -> Object:
	var object: Object = from[0].new()
	for setting in from[1]:
		var value = from[1][setting]
		object.set(setting, made(value) if value is Array else value)
	return object


func add(above: Node, node: Node, called: String) -> Node:
	node.name = called
	above.add_child(node)
	return node


func add_body(template: SCMachineTemplate, place: Vector2, goal: Node) -> void:
	var body := add(root, CharacterBody2D.new(), "Body")
	body.position = place
	body.velocity = Vector2(1, 0)
	add(body, AudioStreamPlayer.new(), "Sound")
	var pictures := SpriteFrames.new()
	for name in [&"dance", &"walk up", &"walk down", &"walk left", &"walk right"]:
		pictures.add_animation(name)
		pictures.add_frame(name, PlaceholderTexture2D.new())
		pictures.add_frame(name, PlaceholderTexture2D.new())
	add(body, AnimatedSprite2D.new(), "Sprite").sprite_frames = pictures
	var clip := Animation.new()
	clip.length = 1000
	var clips := AnimationLibrary.new()
	clips.add_animation(&"walk", clip)
	var player: AnimationPlayer = add(body, AnimationPlayer.new(), "Player")
	player.add_animation_library(&"", clips)
	player.play(&"walk")
	var machine := SCMachine.new()
	machine.template = template
	add(body, machine, "Machine")
	machine.set_value(&"target", goal)
