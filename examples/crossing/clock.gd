# A day and a night at the crossing: an hour takes six seconds, and now and then somebody pushes the button.
extends Node2D

const SECONDS_PER_HOUR := 6.0
const LAST_HOUR := 31

## The hours at which somebody comes by; 25 is one o'clock at night.
var walkers := [7, 12, 13, 18, 25]

@onready var machine: SCMachine = $Machine
## Goes on past midnight, from the hour at which the crossing starts.
@onready var hours: float = machine.get_value("hour")


func _process(delta: float) -> void:
	hours += delta / SECONDS_PER_HOUR
	machine.set_value("hour", int(hours) % 24)
	if not walkers.is_empty() and hours >= walkers[0]:
		walkers.pop_front()
		print("%d o'clock: somebody pushes the button" % machine.get_value("hour"))
		machine.send_event("button")
	if hours >= LAST_HOUR:
		print("%d people walked across." % machine.get_value("walks"))
		get_tree().quit()
