## A task for the player, in steps that tick themselves off. Start Quest begins it.
@tool
class_name SCQuest
extends Resource

## What it is called, in the lists of actions and in a quest list of your own.
@export var title := ""
## What it is about. No action shows it: it is for a quest list that a script of yours fills.
@export_multiline var description := ""
## Done one after the other.
@export var steps: Array[SCQuestStep] = []
## Items, or stacks of them, that the player's inventory gets once the quest is done.
@export var reward: Array[Resource] = []
## Sent to every machine in the scene when the quest fails.
@export var failed_event := &""
## Sent to every machine in the scene when the player gives the quest up.
@export var abandoned_event := &""
