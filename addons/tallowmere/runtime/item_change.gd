## What an item does to one number of a machine, such as 2 more damage or half the speed.
@tool
class_name SCItemChange
extends Resource

enum Change { ADD, MULTIPLY }

## The float or int variable to change, such as damage, speed or health.
@export var stat := &""
## Whether Amount is added to the number, or the number is multiplied by it. Of what is worn, all that adds counts first.
## A level gained while something multiplies the number takes Modify Stat, with Add and Stack: of what Set Variable adds to a
## doubled number, half goes with the item.
@export var change := Change.ADD
## How much to add, or what to multiply by.
@export var amount := 1.0
## For an item that is used up: the change wears off after so many seconds. 0 makes it last.
@export_range(0.0, 10.0, 0.001, "or_greater", "suffix:s") var for_seconds := 0.0
