## Something to carry, wear, use up, find or buy. Make one file for each: its numbers and pictures are the same wherever it is.
#
# Inventories (bag.gd) hold items in stacks. What an item does to numbers is done by tallowmere_items.gd.
@tool
class_name SCItem
extends Resource

enum Rarity { COMMON, UNCOMMON, RARE, LEGENDARY }

# On a copy with numbers of its own: the path of the item that it was made from.
const VARIED_FROM := &"tallowmere_varied_from"

## What players call it. Empty takes the name of its file.
@export var title := ""
## What it does, in a line.
@export_multiline var line := ""
## Its picture, on the floor and wherever Show Item puts it. In 2D, Attack swings it, so draw a weapon with its tip up.
@export var icon: Texture2D
## How rare it is. Drop Loot, Pick Item and Offer Item have chances for each rarity, and on the floor it glows in that colour.
@export var rarity := Rarity.COMMON
## What sort of thing it is, such as Weapon or Food. An inventory can be sorted by it.
@export var type := ""
## What it costs. Nothing is paid by itself: Show Item stores this in a variable, for your shop to take off the player's coins.
@export var price := 0
## How many fit into one slot of an inventory. 0 is any number.
@export_range(0, 100, 1, "or_greater") var stack_size := 0

@export_group("Worn")
## The slot it is worn in, one of the Slot Names of an inventory. Empty for what can't be worn.
@export var equips_to := &""
## What it changes on whoever wears it or was given it.
@export var changes: Array[SCItemChange] = []
## What a weapon takes away. 0 for what is no weapon.
@export var damage := 0.0
## How far a weapon strikes, in pixels in a 2D game and in metres in a 3D one.
@export var reach := 1.0
## How hard a weapon's strike pushes. 1 is as hard as the Hurt Box says, 0 not at all.
@export var knockback := 1.0
## How long one strike takes.
@export_range(0.05, 2.0, 0.01, "or_greater", "suffix:s") var swing_seconds := 0.25

@export_group("Used")
## Whether it is used up from an inventory, as a potion is.
@export var used_up := false
## Whether using it up takes one out of the inventory.
@export var leaves_the_bag := true
## What it changes on whoever uses it up.
@export var when_used: Array[SCItemChange] = []
## Whether it is used with a button, again and again.
@export var active := false
## How many rooms must be cleared before it can be used again.
@export_range(0, 10, 1, "or_greater") var charge := 0
## Sent to the machine that uses it, which does what it does.
@export var use_event := &""


## What players call it: its Title, or the name of its file.
func shown_name() -> String:
	if title:
		return title
	if resource_name:
		return resource_name
	var path := made_from()
	# One that lies within another file doesn't go by that file's name.
	return "an item" if path.is_empty() or path.contains("::") else path.get_file().get_basename().capitalize()


# The same for all that are alike: they lie in one stack.
func key() -> String:
	if resource_path:
		return resource_path
	if not is_varied():
		return record_name()
	var numbers := [damage]
	for change in changes:
		numbers.append(change.amount if change else 0.0)
	return record_name() + str(numbers)


# The same for all that were made from one item, whatever their numbers.
func record_name() -> String:
	var path := made_from()
	return path if path else "item %d" % get_instance_id()


## Whether it has numbers of its own, as Drop Loot gives them. A copy of what has none, such as a potion, is like all others.
func is_varied() -> bool:
	return has_meta(VARIED_FROM) and (damage != 0.0 or not changes.is_empty())


func made_from() -> String:
	return get_meta(VARIED_FROM, resource_path)


func _to_string() -> String:
	return shown_name()
