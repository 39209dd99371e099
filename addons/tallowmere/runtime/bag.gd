## Holds items: a pack, a chest, the stock of a shop, a pickup, or with Slot Names what a character wears.
#
# Put it below the character or the thing that it belongs to; `on` finds it there. Nothing here runs anybody else's code,
# so what came out of one inventory can be put into another with nothing in between. Whatever takes items in answers how
# many found room. Only `put_back` never refuses: for what came out a moment ago, and for what must not be lost.
class_name SCInventory
extends Node

enum SortBy { NAME, TYPE, RARITY }
enum Which { ANY, CARRIED, WORN }

const Items := preload("tallowmere_items.gd")
const Visit := preload("tallowmere_visit.gd")

# The group of all those that hold what somebody wears, and of those whose wearer is elsewhere.
const WORN := &"_tallowmere_worn"
const WORN_ELSEWHERE := &"_tallowmere_worn_elsewhere"

# More than any game counts, and still far from where whole numbers end.
const ANY_NUMBER := 1 << 52

# More than anybody can look through. Without it, a wrong number of what doesn't stack would take all memory.
const MOST_STACKS := 1000000

## How many stacks fit in. 0 is any number.
@export_range(0, 100, 1, "or_greater") var slots := 0
## The places where a character wears something, such as Weapon and Head. Leave it empty for what things are carried in.
@export var slot_names: Array[StringName] = []
## What is in it at first. Something brought along from another scene takes its place.
@export var starts_with: Array[SCItemStack] = []
# The way to the character whose numbers change for what is worn. Empty for the one that it stands below. Equip Item sets it.
@export_storage var worn_by := NodePath():
	set(path):
		worn_by = path
		if path:
			add_to_group(WORN_ELSEWHERE)
		elif is_in_group(WORN_ELSEWHERE):
			remove_from_group(WORN_ELSEWHERE)
		_fit_numbers_soon()

## The stacks, each an [SCItemStack], in their order. To be read only.
var held: Array:
	get:
		_fill_at_first()
		return _stacks

var _stacks: Array[SCItemStack] = []
var _is_filled := false
# How many it holds, by what the items were made from.
var _counts := {}
# Whether numbers are about to be changed for what is worn.
var _is_to_fit := false


## The inventory that a node is, or has right below it. Any means the carried one, if there is one.
static func on(node: Node, which := Which.ANY) -> SCInventory:
	if not node:
		return null
	SCMachine._ask_about(node)
	if node is SCInventory and (which == Which.ANY or node.is_worn() == (which == Which.WORN)):
		return node
	var worn: SCInventory = null
	for child in node.get_children():
		if not child is SCInventory:
			continue
		if not child.is_worn():
			if which != Which.WORN:
				return child
		elif not worn:
			worn = child
	return worn if which != Which.CARRIED else null


## Whether it holds what a character wears.
func is_worn() -> bool:
	return not slot_names.is_empty()


# ---- What is asked ----

## How many of the item it holds, with those that Drop Loot gave numbers of their own.
func count(item: Variant) -> int:
	if not _is_filled:
		_fill_at_first()
	if not item is SCItem:
		return 0
	if not item.is_varied():
		return _counts.get(item.record_name(), 0)
	return _meant_by(item).reduce(func(sum, stack): return sum + stack.how_many, 0)


## Whether it holds so many of the item.
func has(item: Variant, how_many := 1) -> bool:
	return count(item) >= how_many


## The one that is meant by the item, with numbers of its own, or null.
func found(item: Variant) -> SCItem:
	return _meant_by(item)[0].item if has(item) else null


## How many stacks it holds.
func stacks() -> int:
	return held.size()


## Whether no further stack fits in.
func is_full() -> bool:
	if is_worn():
		return slot_names.all(func(slot): return worn(slot) != null)
	return stacks() >= _most_stacks()


func _most_stacks() -> int:
	return mini(slots, MOST_STACKS) if slots > 0 else MOST_STACKS


## How many more of the item fit in.
func room_for(item: Variant) -> int:
	if not item is SCItem:
		return 0
	if is_worn():
		return 1 if item.equips_to in slot_names and not worn(item.equips_to) else 0
	if item.stack_size < 1:
		return ANY_NUMBER if not is_full() or _stacks_of(item) else 0
	var room := int(minf(float(maxi(_most_stacks() - stacks(), 0)) * item.stack_size, ANY_NUMBER))
	for stack in _stacks_of(item):
		room += maxi(item.stack_size - stack.how_many, 0)
	return room


## What is worn in that slot, or null.
func worn(slot: StringName) -> SCItem:
	if slot in slot_names:
		for stack in held:
			if stack.item.equips_to == slot:
				return stack.item
	return null


# ---- In and out ----

## Puts so many of the item in, as far as they fit. Answers how many went in.
func add(item: Variant, how_many := 1) -> int:
	var fitting := clampi(how_many, 0, room_for(item))
	put_back(item, fitting)
	return fitting


## Puts so many of the item in, also when the slots are full.
func put_back(item: Variant, how_many := 1) -> void:
	if not item is SCItem or how_many < 1:
		return
	_fill_at_first()
	var most: int = 1 if is_worn() else item.stack_size if item.stack_size > 0 else ANY_NUMBER
	var left := how_many
	for stack in _stacks_of(item):
		var more := clampi(most - stack.how_many, 0, left)
		stack.how_many += more
		left -= more
	while left > 0 and _stacks.size() < MOST_STACKS:
		var more := mini(left, most)
		_stacks.append(SCItemStack.of(item, more))
		left -= more
	_count_in(item, how_many - left)
	_fit_numbers_soon()


## Takes so many of the item out. Answers how many came out: those that it had.
func take(item: Variant, how_many := 1) -> int:
	var taken := clampi(how_many, 0, count(item))
	if taken == 0:
		return 0
	var left := taken
	for stack in _meant_by(item):
		var fewer := mini(stack.how_many, left)
		stack.how_many -= fewer
		left -= fewer
		_count_in(stack.item, -fewer)
		if stack.how_many == 0:
			_stacks.erase(stack)
		if left == 0:
			break
	_fit_numbers_soon()
	return taken


## Moves so many of the item to another inventory. Answers how many moved. The rest stays. Each keeps its numbers.
func move_to(other: SCInventory, item: Variant, how_many: int) -> int:
	if not other or other == self or not has(item):
		return 0
	var alike := {}
	for stack in _meant_by(item):
		alike.get_or_add(stack.item.key(), SCItemStack.of(stack.item, 0)).how_many += stack.how_many
	var moved := 0
	for stack in alike.values():
		moved += take(stack.item, other.add(stack.item, mini(stack.how_many, how_many - moved)))
	return moved


## Takes everything out.
func empty() -> void:
	_is_filled = true
	_stacks.clear()
	_counts.clear()
	_fit_numbers_soon()


## Sorts it by name, by what sort of thing they are, or with the rarest first.
func sort_by(order: SortBy) -> void:
	_fill_at_first()
	_stacks.sort_custom(func(one, other): return _comes_before(one, other, order))


func copied_stacks() -> Array:
	return held.map(func(stack): return SCItemStack.of(stack.item, stack.how_many))


# What came from another scene takes the place of what is here.
func replace_with(stacks_there: Array) -> void:
	empty()
	for stack in stacks_there:
		_stacks.append(SCItemStack.of(stack.item, stack.how_many))
		_count_in(stack.item, stack.how_many)


# Machines that are ready before the inventory may look into it already, and so may whoever has made it.
func _fill_at_first() -> void:
	if _is_filled:
		return
	_is_filled = true
	for stack in starts_with:
		if stack:
			put_back(stack.item, stack.how_many)


# As if nobody had looked into it yet.
func begin_anew() -> void:
	empty()
	_is_filled = false


func _count_in(item: SCItem, more: int) -> void:
	var name := item.record_name()
	_counts[name] = _counts.get(name, 0) + more


func _stacks_of(item: SCItem) -> Array:
	var key := item.key()
	return _stacks.filter(func(stack): return stack.item == item or stack.item.key() == key)


# An item as the designer picked it stands for those that were made from it, too. First come those that are just so, the last
# stack before the full ones.
func _meant_by(item: SCItem) -> Array:
	var meant := _stacks_of(item)
	if not item.is_varied():
		var key := item.key()
		var name := item.record_name()
		meant = _stacks.filter(func(stack): return stack.item.key() != key and stack.item.record_name() == name) + meant
	meant.reverse()
	return meant


static func _comes_before(one: SCItemStack, other: SCItemStack, order: SortBy) -> bool:
	if order == SortBy.RARITY and one.item.rarity != other.item.rarity:
		return one.item.rarity > other.item.rarity
	if order == SortBy.TYPE and one.item.type != other.item.type:
		return one.item.type.naturalnocasecmp_to(other.item.type) < 0
	var by_name := one.item.shown_name().naturalnocasecmp_to(other.item.shown_name())
	return by_name < 0 if by_name != 0 else one.how_many > other.how_many


# ---- What is worn ----
#
# Equip Item changes numbers for what it puts on. But swords are stolen and break, machines begin anew, and saved games
# bring numbers from another time. So the numbers are made to fit whenever a machine begins, and soon after all else.

# Called when saved values have come into a machine.
static func fit_numbers_of(machine: SCMachine) -> void:
	for inventory in _all_worn_by(machine.target):
		inventory._fit_numbers_soon()


# For whoever needs them before the end of the frame.
static func fit_numbers_now(machine: SCMachine) -> void:
	for inventory in _all_worn_by(machine.target):
		inventory._fit_numbers_if_still_due()


# Called when another scene has come, in which somebody may wear what lies elsewhere.
static func fit_numbers_in(tree: SceneTree) -> void:
	fit_global_numbers(tree)
	tree.call_group(WORN_ELSEWHERE, &"_fit_numbers_soon")


# Global numbers outlast those who wore what changes them.
static func fit_global_numbers(tree: SceneTree) -> void:
	Items.fit_global_numbers(func(): return _items_in(tree.get_nodes_in_group(WORN)))


# As long as a scene comes, nobody knows yet who wears what, and it sees to that itself in the end.
static func _fit_global_numbers_now(tree: SceneTree) -> void:
	if not is_instance_valid(Visit.now.coming):
		fit_global_numbers(tree)


# Called by Equip Item for the machine that it has changed for an item: all that is in here belongs to that one from now on.
func be_worn_by(machine: Node, item: SCItem) -> void:
	var wearer: Node = machine.target
	var before := _wearer()
	if wearer and wearer != before and is_inside_tree() and wearer.is_inside_tree() and Items.has_changed(machine, item):
		worn_by = NodePath() if wearer == get_parent() else get_path_to(wearer)
		_leave.call_deferred(before, get_tree())


# Null while it isn't there.
func _wearer() -> Node:
	return get_node_or_null(worn_by) if worn_by else get_parent()


# The inventories that change the character's numbers: right below it, and elsewhere.
static func _all_worn_by(wearer: Node) -> Array:
	if not wearer or not wearer.is_inside_tree():
		return []
	var all := wearer.get_children().filter(func(node): return node is SCInventory and node.is_worn() and not node.worn_by)
	return all + wearer.get_tree().get_nodes_in_group(WORN_ELSEWHERE).filter(func(node): return node._wearer() == wearer)


static func _items_in(inventories: Array) -> Array:
	var items := []
	for inventory in inventories:
		# Somebody who is switched off may still have to ask what he has brought along.
		SCMachine._ask_about(inventory)
		items += inventory.held.map(func(stack): return stack.item)
	return items


# Whoever takes things off and puts others on comes first.
func _fit_numbers_soon() -> void:
	if is_worn() and not _is_to_fit:
		_is_to_fit = true
		_fit_numbers_if_still_due.call_deferred()


# A machine that has begun meanwhile has seen to it.
func _fit_numbers_if_still_due() -> void:
	if _is_to_fit:
		_fit_numbers()
		if is_inside_tree():
			_fit_global_numbers_now(get_tree())


func _fit_numbers() -> void:
	_is_to_fit = false
	var wearer := _wearer() if is_inside_tree() else null
	if wearer:
		var machines := _machines_of(wearer)
		for machine in machines:
			_follow(machine)
		Items.fit_numbers(machines, _items_in(_all_worn_by(wearer)))


# Those of the character, its own one first. Some characters are moved by a machine that stands elsewhere.
static func _machines_of(body: Node) -> Array:
	var own := SCMachine.machine_of(body)
	if not own:
		return SCMachine.machines_in_the_scene().filter(func(machine): return machine.target == body)
	return [own] + body.get_children().filter(func(node): return node is SCMachine and node != own)


# A machine that begins may be ready before the inventory.
func _enter_tree() -> void:
	if not is_worn():
		return
	add_to_group(WORN)
	get_parent().child_entered_tree.connect(_follow)
	for child in get_parent().get_children():
		_follow(child)
	_fit_numbers_soon()


func _exit_tree() -> void:
	if get_parent().child_entered_tree.is_connected(_follow):
		get_parent().child_entered_tree.disconnect(_follow)
		_leave.call_deferred(_wearer(), get_tree())


# When a character wears less. Mostly the inventory has gone with the whole character, or is there again. Between two scenes
# nobody knows yet who comes along.
static func _leave(body: Variant, tree: SceneTree) -> void:
	if not is_instance_valid(body) or not body.is_inside_tree():
		if tree.current_scene:
			_fit_global_numbers_now(tree)
	else:
		Items.fit_numbers(_machines_of(body), _items_in(_all_worn_by(body)))


func _follow(node: Node) -> void:
	if node is SCMachine and not node.state_changed.is_connected(_on_state_changed):
		node.state_changed.connect(_on_state_changed)


func _on_state_changed(previous: SCMachineState, _current: SCMachineState) -> void:
	if not previous:
		_fit_numbers()
