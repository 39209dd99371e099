# Shows a stick on the screen: a ring where the thumb came down, and a knob that follows it as far as the ring.
extends Node2D

const RING := Color(1, 1, 1, 0.2)
const KNOB := Color(1, 1, 1, 0.5)
# As a part of the ring.
const KNOB_SIZE := 0.4

var _reach := 0.0
var _push := Vector2.ZERO


func _init() -> void:
	hide()


# Nobody tells it of the thumb any more, and the menu of a pause is below it.
func _notification(what: int) -> void:
	if what == NOTIFICATION_PAUSED or what == NOTIFICATION_DISABLED:
		hide()


# push: how far it is pushed, of 1 for the whole reach.
func show_at(start: Vector2, reach: float, push: Vector2) -> void:
	position = start
	if reach != _reach or push != _push:
		_reach = reach
		_push = push
		queue_redraw()
	show()


func hide_stick() -> void:
	hide()


func _draw() -> void:
	draw_circle(Vector2.ZERO, _reach, RING)
	draw_circle(_push * _reach, _reach * KNOB_SIZE, KNOB)
