## Says which fields a kind of Data records has, such as the Damage and the Rarity of all weapons.
@tool
class_name SCDataDefinition
extends Resource

## What each record holds, such as Damage. Each field needs a name of its own.
@export var fields: Array[SCDataField]


func field_named(name: String) -> SCDataField:
	for field in fields:
		if field and field.name == name:
			return field
	return null


func field_names() -> PackedStringArray:
	var names := PackedStringArray()
	for field in fields:
		if field:
			names.append(field.name)
	return names
