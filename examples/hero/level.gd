# A level from left to right. Until somebody presses an arrow key, the hero plays by himself: he presses what the signs along the
# way ask for, as a player would.
extends Node2D

# What he tells of himself.
const NEWS := {
	&"jumped": "jumps",
	&"stepped": "steps onto the kerb",
	&"grabbed": "climbs the ledge",
	&"low": "crawls under the beam",
	&"splash": "swims through the pond",
	&"rope": "swings on the rope",
}
const ARROWS: Array[StringName] = [&"ui_left", &"ui_right", &"ui_up", &"ui_down"]
const STANDING := 40.0

var time := 0.0
var plays_himself := true
# The keys that he holds down meanwhile.
var held: Array[StringName] = [&"ui_right"]

@onready var hero: CharacterBody2D = $Hero
@onready var machine: SCMachine = $Hero/Machine


func _ready() -> void:
	machine.event_sent.connect(_on_event)
	machine.state_changed.connect(_on_state_changed)
	for post: Area2D in $Signs.get_children():
		post.body_entered.connect(_on_passed.bind(post.name.to_lower()))


func _input(event: InputEvent) -> void:
	if plays_himself and not event is InputEventAction and ARROWS.any(event.is_action_pressed):
		for arrow in ARROWS:
			press(arrow, false)
		plays_himself = false


func _physics_process(delta: float) -> void:
	time += delta
	# He looks where he goes, and is drawn as tall as he is just now.
	if hero.velocity.x:
		$Hero/Look.scale.x = signf(hero.velocity.x)
	$Hero/Look.scale.y = $Hero/Body.shape.size.y / STANDING
	$Hero/Look.position.y = $Hero/Body.position.y + $Hero/Body.shape.size.y / 2.0
	# The engine lets go of all keys when the window loses the focus.
	for arrow in held:
		if not Input.is_action_pressed(arrow):
			press(arrow)
	if plays_himself and time > 30.0:
		print("The hero is stuck at %d." % hero.position.x)
		get_tree().quit(1)


# The ground is in the signs' way, too.
func _on_passed(who: Node2D, order: String) -> void:
	if who != hero:
		return
	if order == "goal":
		tell("is there")
		await get_tree().create_timer(1.0).timeout
		get_tree().quit()
	elif plays_himself:
		follow(order)


func follow(order: String) -> void:
	match order:
		"jump", "fly":
			tap_up()
		"climb", "ashore":
			# The wall is some steps behind the sign.
			await get_tree().create_timer(0.5).timeout
			tap_up()
		"duck":
			held.append(&"ui_down")
		"stand":
			held.erase(&"ui_down")
			press(&"ui_down", false)


func tap_up() -> void:
	press(&"ui_up")
	press(&"ui_up", false)


func press(arrow: StringName, is_down := true) -> void:
	if plays_himself:
		var event := InputEventAction.new()
		event.action = arrow
		event.pressed = is_down
		Input.parse_input_event(event)


func tell(what: String) -> void:
	print("%.1f s: the hero %s" % [time, what])


func _on_state_changed(_previous: SCMachineState, current: SCMachineState) -> void:
	$Screen/State.text = str(current)


func _on_event(event: StringName, _data: Variant) -> void:
	if event in NEWS:
		tell(NEWS[event])
