# One field of a Data Definition, such as Damage.
class_name SCDataField
extends Resource

## What the field is called.
@export var name := ""
## What it holds in a record that says nothing else. It also decides what kind of value the field takes.
@export var starts_as: Variant = 0.0
