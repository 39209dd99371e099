# The events that a machine's node or the game's window sends by itself, and what it takes to send them.
extends RefCounted

const SENT_BY := {
	&"application_focus_in": "the game's window",
	&"application_focus_out": "the game's window",
	&"close_requested": "the game's window",
	&"shown": "a node that can be seen",
	&"hidden": "a node that can be seen",
	&"child_order_changed": "any node",
	&"mouse_entered": "a Control, or a body or area with a collision shape",
	&"mouse_exited": "a Control, or a body or area with a collision shape",
	&"pressed": "a button, another Control, or a body or area with a collision shape",
	&"button_down": "a Control, or a body or area with a collision shape",
	&"button_up": "a Control, or a body or area with a collision shape",
	&"right_pressed": "a Control, or a body or area with a collision shape",
	&"middle_pressed": "a Control, or a body or area with a collision shape",
	&"body_entered": "an Area2D, an Area3D or a rigid body",
	&"body_exited": "an Area2D, an Area3D or a rigid body",
	&"area_entered": "an Area2D or an Area3D",
	&"area_exited": "an Area2D or an Area3D",
	&"focus_entered": "a Control",
	&"focus_exited": "a Control",
	&"text_submitted": "a LineEdit",
}


static func is_system_event(event: StringName) -> bool:
	return SENT_BY.has(event)


static func sent_by(event: StringName) -> String:
	return SENT_BY.get(event, "")
