# Somebody walks up and down the street, past the door, for ten seconds.
extends Node2D

const SPEED := 200.0

var time := 0.0

@onready var visitor: CharacterBody2D = $Visitor
@onready var machine: SCMachine = $Door/Machine


func _ready() -> void:
	machine.state_changed.connect(_on_door_changed)


func _physics_process(delta: float) -> void:
	time += delta
	visitor.velocity.x = SPEED if time < 5.0 else -SPEED
	visitor.move_and_slide()
	$Visitor/Look.scale.x = signf(visitor.velocity.x)
	if time >= 10.0:
		print("The door was opened %d times." % machine.get_value("visits"))
		get_tree().quit()


func _on_door_changed(_previous: SCMachineState, current: SCMachineState) -> void:
	$Door/State.text = str(current)
	print("%.1f s: the visitor is at %d, the door goes to %s" % [time, visitor.position.x, current])
