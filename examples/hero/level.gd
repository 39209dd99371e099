# A hero runs through the level from left to right. Signs along the way tell him what to do, as a player would.
extends Node2D

# What he tells of himself.
const NEWS := {
	&"jumped": "jumps over the gap",
	&"stepped": "steps onto the kerb",
	&"grabbed": "climbs the ledge",
	&"low": "crawls under the beam",
	&"splash": "swims through the pond",
	&"rope": "swings on the rope",
	&"goal": "is there",
}
const STANDING := 40.0

var time := 0.0

@onready var hero: CharacterBody2D = $Hero
@onready var machine: SCMachine = $Hero/Machine


func _ready() -> void:
	machine.event_sent.connect(_on_event)
	machine.state_changed.connect(_on_state_changed)
	for post: Area2D in $Signs.get_children():
		post.body_entered.connect(_on_passed.bind(post.name.to_lower()))


func _physics_process(delta: float) -> void:
	time += delta
	# He is drawn as tall as he is just now.
	$Hero/Look.scale.y = $Hero/Body.shape.size.y / STANDING
	$Hero/Look.position.y = $Hero/Body.position.y + $Hero/Body.shape.size.y / 2.0
	if time > 30.0:
		print("The hero is stuck at %d." % hero.position.x)
		get_tree().quit(1)


# The ground is in the signs' way, too.
func _on_passed(who: Node2D, order: StringName) -> void:
	if who == hero:
		machine.send_event_from_signal(order)


func _on_state_changed(_previous: SCMachineState, current: SCMachineState) -> void:
	$Screen/State.text = str(current)


func _on_event(event: StringName, _data: Variant) -> void:
	if event in NEWS:
		print("%.1f s: the hero %s" % [time, NEWS[event]])
	if event == &"goal":
		await get_tree().create_timer(1.0).timeout
		get_tree().quit()
