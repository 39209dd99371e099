## A dialogue: lines, each with the player's answers and with where they lead. Start Dialogue plays it in a Dialogue Box.
##
## What was said has one global value for each dialogue, a text with the ids of its lines and answers. It is read afresh each
## time: so a saved game keeps it, and a level that is started again takes it back.
@tool
class_name SCDialogue
extends Resource

const RECORD := "tallowmere_said "

## What Start Dialogue calls it in the list of actions. Players don't see it. Empty takes the name of its file.
@export var display_name := ""
## The first one begins.
@export var lines: Array[SCDialogueLine] = []
## Who speaks with a voice of the computer.
@export var voices: Array[SCDialogueVoice] = []


func first_line() -> SCDialogueLine:
	for each in lines:
		if each:
			return each
	return null


func line(id: StringName) -> SCDialogueLine:
	for each in lines:
		if each and each.id == id:
			return each
	return null


func voice_of(speaker: String) -> SCDialogueVoice:
	for each in voices:
		if each and each.speaker == speaker:
			return each
	return null


# ---- What was said ----

# The key of a line, or of an answer to it.
static func heard_key(dialogue: Resource, id: StringName, answer := -1) -> Array:
	return [_name_of(dialogue), id if answer < 0 else StringName("%s #%d" % [id, answer])]


static func note_heard(key: Array) -> void:
	if not _was_heard(key):
		var said: Variant = SCMachine.global_value(key[0])
		SCMachine.set_global_value(key[0], ("%s\n%s" % [said, key[1]]) if said else str(key[1]))


static func was_said(dialogue: Resource, id: StringName) -> bool:
	return _was_heard(heard_key(dialogue, id))


static func was_picked(dialogue: Resource, id: StringName, answer: int) -> bool:
	return _was_heard(heard_key(dialogue, id, answer))


static func _was_heard(key: Array) -> bool:
	var said: Variant = SCMachine.global_value(key[0])
	return said != null and str(key[1]) in str(said).split("\n")


static func _name_of(dialogue: Resource) -> String:
	return RECORD + (dialogue.resource_path if dialogue.resource_path else dialogue.display_name)
