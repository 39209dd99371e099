## One line of a dialogue: who says what, and how it goes on.
@tool
class_name SCDialogueLine
extends Resource

enum Answers { SHOWN, PICKED_AT_RANDOM }

@export var id := &""
@export var speaker := ""
@export_multiline var words := ""
@export var portrait: Texture2D
## For a Dialogue Box that shows who speaks in the scene: the name of the node.
@export var actor := &""
@export var answers: Array[SCDialogueAnswer] = []
## Picked At Random shows no answers: going on takes one of them.
@export var answers_are := Answers.SHOWN
## The id of the line after this one when there is no answer. Empty ends the dialogue.
@export var next_line := &""


func shown_speaker() -> String:
	return speaker


func shown_portrait() -> Texture2D:
	return portrait
