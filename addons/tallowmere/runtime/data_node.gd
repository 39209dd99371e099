## Gives the node that it sits under a Data record of its own, such as each enemy its own Health.
class_name SCDataNode
extends Node

## The record that it starts with. The node keeps a copy, so what changes here changes nowhere else.
@export var data: SCData:
	set(value):
		data = value.own_copy() if value else null


## Whether its record has that field.
func has_field(field: String) -> bool:
	return data != null and data.has_field(field)


## What the field of its record holds, or null when there is no such field.
func get_field(field: String) -> Variant:
	return data.get_field(field) if data else null


## Changes a field of its record. Answers why it wasn't changed, or an empty text when it was.
func set_field(field: String, value: Variant) -> String:
	return data.set_field(field, value) if data else "it has no Data picked"


func _to_string() -> String:
	return "the Data on %s" % (get_parent().name if get_parent() else name)
