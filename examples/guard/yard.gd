# A thief plays a trick on a guard: he throws a bottle, is seen all the same, takes a blow and runs. The guards tell what they
# do about it.
extends Node2D

# What leads a guard from one state to the next, in his words.
const NEWS := {
	&"HEARD": "hears a bottle break",
	&"Spotted": "spots the thief and calls the others",
	&"Reached": "strikes",
	&"Lost": "has lost him and goes to where he was",
	&"GaveUp": "finds nobody and goes back to his round",
}

var time := 0.0
var was_hit := false

@onready var thief: CharacterBody2D = $Thief


func _ready() -> void:
	# After the guards have turned, so that their words stay upright.
	process_physics_priority = 1
	for guard: Node2D in [$Guard, $Friend]:
		var machine: SCMachine = guard.get_node("Machine")
		machine.state_changed.connect(_on_turn.bind(guard.name, machine))
	$Guard/Machine.event_sent.connect(_on_guards_event)
	$Thief/Machine.event_sent.connect(_on_thiefs_event)
	var plan := create_tween()
	plan.tween_interval(1.0)
	plan.tween_callback($Thief/Machine.send_event.bind(&"throw"))
	plan.tween_interval(5.5)
	plan.tween_property(thief, "position", Vector2(340, -60), 1.0)


func _physics_process(delta: float) -> void:
	time += delta
	if time > 60.0:
		print("The guards never came back.")
		get_tree().quit(1)
	for words: Node2D in [$Guard/Words, $Friend/Words]:
		words.global_rotation = 0.0


func _on_turn(_from: Resource, to: Resource, who: String, machine: SCMachine) -> void:
	machine.get_node("../Words/State").text = str(to)
	if machine.last_event() in NEWS:
		print("%.1f s: the %s %s" % [time, who.to_lower(), NEWS[machine.last_event()]])


func _on_guards_event(event: StringName, where: Variant) -> void:
	if event != &"marker":
		return
	print("%.1f s: the guard is at the %s" % [time, where.name.to_lower()])
	if was_hit:
		get_tree().quit()


func _on_thiefs_event(event: StringName, _data: Variant) -> void:
	if event == &"throw":
		$Bottle/Crash.show()
		create_tween().tween_callback($Bottle/Crash.hide).set_delay(1.5)
	if event == &"HURT" and not was_hit:
		was_hit = true
		print("%.1f s: the thief runs" % time)
		create_tween().tween_property(thief, "position", Vector2(340, -1500), 3.0)
