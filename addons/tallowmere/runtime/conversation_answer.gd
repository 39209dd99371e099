## What the player can answer to a line, and what comes of it.
@tool
class_name SCDialogueAnswer
extends Resource

## What the player reads on its button. Write {name} anywhere to drop a variable's value in.
@export_multiline var words := ""
## Offered only while this is true, asked on the machine that plays the dialogue. Empty offers it always.
@export var condition: SCMachineCondition
## Whether it is no longer offered once the player has picked it. A saved game remembers that.
@export var only_once := false
## The variable of the machine that changes. Empty changes nothing.
@export var variable := &""
## What the variable becomes.
@export var value := ""
## The quest that begins when this is picked. Empty begins none.
@export var start_quest: SCQuest
## Sent to the machine that plays the dialogue when this is picked. If that leads out of its state, the dialogue ends there.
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
