# A Data record: what the game knows of one thing, such as a weapon, a level or a kind of enemy.
#
# It is a tool because the editor, too, says which record an action reads.
@tool
class_name SCData
extends Resource

## Says which fields the record has.
@export var definition: SCDataDefinition
## What its fields hold, by their names. A field that isn't listed holds what the Data Definition starts it with.
@export var values: Dictionary[String, Variant] = {}


func has_field(field: String) -> bool:
	return _defined(field) != null


func get_field(field: String) -> Variant:
	var defined := _defined(field)
	return values.get(field, defined.starts_as) if defined else null


# Returns why the field wasn't changed, or an empty text when it was.
func set_field(field: String, value: Variant) -> String:
	var defined := _defined(field)
	if not defined:
		return "it has no field called %s" % field
	var kind: Variant = defined.starts_as
	if not SCMachineAction.can_fit(kind, value):
		return "it takes %s, not %s" % [SCMachineAction.kind_in_words(kind), SCMachineAction.kind_in_words(value)]
	values[field] = SCMachineAction.fitted_to(kind, value)
	return ""


# A record that starts out the same and then changes on its own.
func own_copy() -> SCData:
	var copy: SCData = duplicate()
	copy.values = values.duplicate(true)
	return copy


func _to_string() -> String:
	if resource_name:
		return resource_name
	return resource_path.get_file().get_basename() if resource_path else "a Data record"


func _defined(field: String) -> SCDataField:
	return definition.field_named(field) if definition else null
