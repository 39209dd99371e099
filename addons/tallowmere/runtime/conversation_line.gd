## One line of a dialogue: who says what, and how it goes on.
@tool
class_name SCDialogueLine
extends Resource

enum Answers { SHOWN, PICKED_AT_RANDOM }

## The name by which answers and other lines lead here, such as greeting. Each line needs one of its own.
@export var id := &""
## Who says it. Empty shows no name.
@export var speaker := ""
## What is said. Write {name} anywhere to drop a variable's value in.
@export_multiline var words := ""
## The picture that is shown with it. Empty shows none.
@export var portrait: Texture2D
## For a Dialogue Box that shows who speaks in the scene: the name of the node.
@export var actor := &""
## What the player can answer. When none is offered, the dialogue goes on to Next Line.
@export var answers: Array[SCDialogueAnswer] = []
## Picked At Random shows no answers: going on takes one of them.
@export var answers_are := Answers.SHOWN
## The id of the line after this one when there is no answer. Empty ends the dialogue.
@export var next_line := &""


func shown_speaker() -> String:
	return speaker


func shown_portrait() -> Texture2D:
	return portrait
