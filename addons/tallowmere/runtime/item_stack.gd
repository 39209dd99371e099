## So many of one item. An inventory holds stacks, and starts with some.
@tool
class_name SCItemStack
extends Resource

## Which item. A stack without one holds nothing.
@export var item: SCItem
## How many there are of it. What doesn't fit into one slot takes others, too.
@export_range(1, 100, 1, "or_greater") var how_many := 1


## A new stack of so many of the item.
static func of(item: SCItem, how_many: int) -> SCItemStack:
	var stack := SCItemStack.new()
	stack.item = item
	stack.how_many = how_many
	return stack


func _to_string() -> String:
	return item.shown_name() if item else "nothing"
