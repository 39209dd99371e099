# A day and a night at the crossing: an hour takes six seconds, and now and then somebody pushes the button.
extends Node2D

const SECONDS_PER_HOUR := 6.0
const LAST_HOUR := 31
const RED := Color(0.9, 0.1, 0.1)
const GREEN := Color(0.1, 0.8, 0.2)

# Where cars stop, from the middle of the crossing, and how far they drive before they come again.
const STOP_LINE := 140.0
const STREET := Vector2(-300, 1450)

## The hours at which somebody comes by; 25 is one o'clock at night.
var walkers := [7, 12, 13, 18, 25]

@onready var machine: SCMachine = $Machine
## Goes on past midnight, from the hour at which the crossing starts.
@onready var hours: float = machine.get_value("hour")


func _ready() -> void:
	machine.state_changed.connect(_on_state_changed)


func _process(delta: float) -> void:
	hours += delta / SECONDS_PER_HOUR
	machine.set_value("hour", int(hours) % 24)
	if not walkers.is_empty() and hours >= walkers[0]:
		walkers.pop_front()
		print("%d o'clock: somebody pushes the button" % machine.get_value("hour"))
		$Walker.position = $Kerb.position
		$Walker.show()
		machine.send_event("button")
	if hours >= LAST_HOUR:
		print("%d people walked across." % machine.get_value("walks"))
		get_tree().quit()
	_show_time()
	for car: Node2D in $Cars.get_children():
		_drive(car, 320.0 * delta)
	if $Walker.visible and ($WalkLight.color == GREEN or $Walker.position != $Kerb.position):
		$Walker.position.y -= 120.0 * delta
		$Walker.visible = $Walker.position.y > 100.0


func _on_state_changed(_previous: SCMachineState, current: SCMachineState) -> void:
	$Screen/State.text = str(current)
	if current.state_name == &"Everybody Stops":
		$Ambulance.position.x = STREET.x
		create_tween().tween_property($Ambulance, "position:x", STREET.y, 2.0)


func _show_time() -> void:
	$Screen/Clock.text = "%d:00" % machine.get_value("hour")
	var seconds: int = machine.get_value("time left")
	$Seconds.text = str(seconds) if $WalkLight.color == GREEN and seconds else ""
	# It is darkest an hour after midnight.
	$Darkness.modulate.a = 0.7 * smoothstep(-0.2, 0.6, cos((hours - 1.0) / 24.0 * TAU))


# Drivers only look at their light, and stop before the line.
func _drive(car: Node2D, way: float) -> void:
	var ahead: float = ($Kerb.position.x - car.position.x) * car.scale.x - STOP_LINE
	if $CarLight.color != RED or ahead < 0.0 or ahead > way:
		car.position.x = wrapf(car.position.x + way * car.scale.x, STREET.x, STREET.y)
