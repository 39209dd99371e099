## One step of a quest. It is done when its event is sent, or when its dialogue has been had.
@tool
class_name SCQuestStep
extends Resource

## What the player reads in the quest list.
@export var words := ""
@export var event := &""
@export var dialogue: Resource
