## A task for the player, in steps that tick themselves off. Start Quest begins it.
@tool
class_name SCQuest
extends Resource

@export var title := ""
@export_multiline var description := ""
## Done one after the other.
@export var steps: Array[SCQuestStep] = []
## Items, or stacks of them, that the player's inventory gets once the quest is done.
@export var reward: Array[Resource] = []
## Sent to every machine in the scene when the quest fails.
@export var failed_event := &""
## Sent to every machine in the scene when the player gives the quest up.
@export var abandoned_event := &""
