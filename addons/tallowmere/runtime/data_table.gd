## A list of Data records with the same fields, such as all weapons of the game. A row's name is its Resource Name.
@tool
class_name SCDataTable
extends Resource

## Says which fields the rows have.
@export var definition: SCDataDefinition
## The records. Find Row can pick one by its name, which you give it under Resource > Name.
@export var rows: Array[SCData]:
	get:
		# Each time, since the Data Definition may have been replaced in the editor.
		for row in rows:
			if row and definition:
				row.definition = definition
		return rows


## The row with that Resource Name, or null.
func row_named(name: String) -> SCData:
	for row in rows:
		if row and row.resource_name == name:
			return row
	return null
