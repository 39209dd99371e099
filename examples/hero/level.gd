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

var time := 0.0

@onready var hero: CharacterBody2D = $Hero
@onready var machine: SCMachine = $Hero/Machine


func _ready() -> void:
	machine.event_sent.connect(_on_event)
	for sign: Area2D in $Signs.get_children():
		sign.body_entered.connect(func(_who: Node2D) -> void: machine.send_event(sign.name.to_lower()))


func _physics_process(delta: float) -> void:
	time += delta
	if time > 30.0:
		print("The hero is stuck at %d." % hero.position.x)
		get_tree().quit(1)


func _on_event(event: StringName, _data: Variant) -> void:
	if event in NEWS:
		print("%.1f s: the hero %s" % [time, NEWS[event]])
	if event == &"goal":
		get_tree().quit()
