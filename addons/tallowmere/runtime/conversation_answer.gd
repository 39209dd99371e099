## What the player can answer to a line, and what comes of it.
@tool
class_name SCDialogueAnswer
extends Resource

@export_multiline var words := ""
## Offered only while this is true, asked on the machine that plays the dialogue. Empty offers it always.
@export var condition: SCMachineCondition
@export var only_once := false
## The variable of the machine that changes. Empty changes nothing.
@export var variable := &""
## What the variable becomes.
@export var value := ""
@export var start_quest: SCQuest
@export var send_event := &""
## The id of the line that follows. Empty ends the dialogue.
@export var to_line := &""


func offered(machine: Node, _memory: Dictionary) -> bool:
	return condition == null or condition.evaluate(machine, 0)


# The value becomes what the variable holds, such as a number. In a text it stands as it was typed.
func make_change(machine: Node) -> void:
	if variable:
		var now = machine.get_value(variable)
		var is_text := now is String or now is StringName
		machine.set_value(variable, SCMachineAction.fitted_to(now, value if is_text else _typed()))


func _typed() -> Variant:
	if value.is_valid_int():
		return int(value)
	if value.is_valid_float():
		return float(value)
	return value == "true" if value in ["true", "false"] else value
