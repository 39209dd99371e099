## One field of a Data Definition, such as Damage.
@tool
class_name SCDataField
extends Resource

## What the field is called.
@export var name := ""
## What it holds in a record that says nothing else. It also decides what kind of value the field takes.
@export var starts_as: Variant = 0.0


# What a record starts with. Each has a list or table of its own.
func new_value() -> Variant:
	return starts_as.duplicate(true) if starts_as is Array or starts_as is Dictionary else starts_as
