# A keeper walks to his lighthouse by himself and lights the lamp, so that a ship finds home. Each thing has a machine, and above
# it stands the state that it is in.
extends Node3D

# What a thing does when it goes to a state.
const NEWS := {
	&"Jump": "the keeper jumps over the gap",
	&"Wait For The Bridge": "the keeper waits for the bridge",
	&"Light The Lamp": "the keeper climbs the tower",
	&"Shining": "the lamp shines",
	&"Home": "the ship is home",
}

var time := 0.0


func _ready() -> void:
	for thing: Node3D in [$Keeper, $Bridge, $Lighthouse, $Ship]:
		thing.get_node("Machine").state_changed.connect(_on_state_changed.bind(thing.get_node("State")))


func _physics_process(delta: float) -> void:
	time += delta
	if time > 60.0:
		print("The ship never came home.")
		get_tree().quit(1)


func _on_state_changed(_previous: SCMachineState, current: SCMachineState, words: Label3D) -> void:
	words.text = str(current)
	if current.state_name in NEWS:
		print("%.1f s: %s" % [time, NEWS[current.state_name]])
	if current.state_name == &"Home":
		await get_tree().create_timer(2.0).timeout
		get_tree().quit()
