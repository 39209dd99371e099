## A Data record: what the game knows of one thing, such as a weapon, a level or a kind of enemy.
# All Data resources are tools, because the editor, too, says which record an action reads and which row it finds.
@tool
class_name SCData
extends Resource

## Says which fields the record has. A row of a Data Table gets that of the table.
@export var definition: SCDataDefinition
## What its fields hold, by their names. A field that isn't listed holds what the Data Definition starts it with.
@export var values: Dictionary[String, Variant] = {}

# Those out of files that the game has changed. The engine reads a file anew once nobody holds it, and then they would be as
# before.
static var _changed := {}


## Whether its Data Definition has that field.
func has_field(field: String) -> bool:
	return _defined(field) != null


## What the field holds, or null when there is no such field.
func get_field(field: String) -> Variant:
	var defined := _defined(field)
	if not defined:
		return null
	# A value typed into the inspector may be of another kind, such as an int for a float.
	return SCMachineAction.fitted_to(defined.starts_as, values[field]) if values.has(field) else defined.new_value()


## Changes a field. Answers why it wasn't changed, or an empty text when it was.
func set_field(field: String, value: Variant) -> String:
	var defined := _defined(field)
	if not defined:
		return "it has no field called %s" % field
	var kind: Variant = defined.starts_as
	if not SCMachineAction.can_fit(kind, value):
		return "it takes %s, not %s" % [SCMachineAction.kind_in_words(kind), SCMachineAction.kind_in_words(value)]
	values[field] = SCMachineAction.fitted_to(kind, value)
	if resource_path:
		_changed[self] = true
	return ""


## A record that starts out the same and then changes on its own.
func own_copy() -> SCData:
	var copy: SCData = duplicate()
	copy.values = values.duplicate(true)
	return copy


func _to_string() -> String:
	if resource_name:
		return resource_name
	# One that lies within another file doesn't go by that file's name.
	var has_file := not resource_path.is_empty() and not resource_path.contains("::")
	return resource_path.get_file().get_basename() if has_file else "a Data record"


func _defined(field: String) -> SCDataField:
	return definition.field_named(field) if definition else null
