# What items do to machines, and which items a run of the game has seen.
#
# An item's changes go by a source named after the item, so they can be taken back. What is worn changes a number once,
# however often it is said; what is given twice counts twice. A run's records are global values, read afresh each time:
# so a saved game keeps them, and a level that is started again takes them back.
extends RefCounted

const Stats := preload("tallowmere_stats.gd")

# Global values, each a table with the items' names as keys.
const SEEN := &"tallowmere_items_seen"
const TAKEN := &"tallowmere_items_taken"
# Every item ever taken, in any run. The module leaves it alone when it puts global values back.
const FOUND := &"tallowmere_items_found"

# So begin the sources of what is worn.
const WORN := "worn "


# ---- Choosing ----

# What was offered in that frame, without being noted.
static var _offered: Array[SCItem] = []
static var _offered_in := -1


# Draws a rarity among those present, then any item of that rarity. The weights are those of common, uncommon, rare and
# legendary items; 0 means never. Null when there is nothing to choose.
static func pick(items: Array, weights: PackedFloat32Array, not_seen: bool, notes_it := true) -> SCItem:
	var possible := items.filter(func(item):
		return item is SCItem and weights[item.rarity] > 0.0 and not (not_seen and _is_noted(SEEN, item)))
	if possible.is_empty():
		return null
	var by_rarity := {}
	for item in possible if notes_it else _not_offered_in_this_frame(possible):
		by_rarity.get_or_add(item.rarity, []).append(item)
	var rarities := by_rarity.keys()
	var drawn: float = randf() * rarities.reduce(func(sum, rarity): return sum + weights[rarity], 0.0)
	var chosen: int = rarities[-1]
	for rarity in rarities:
		drawn -= weights[rarity]
		if drawn < 0.0:
			chosen = rarity
			break
	var item: SCItem = by_rarity[chosen].pick_random()
	if notes_it:
		_note(SEEN, item)
	else:
		_offered.append(item)
	return item


# Nobody puts the same thing on two shelves of a shop, unless there is nothing else.
static func _not_offered_in_this_frame(items: Array) -> Array:
	if _offered_in != Engine.get_process_frames():
		_offered_in = Engine.get_process_frames()
		_offered.clear()
	var others := items.filter(func(item): return not item in _offered)
	return others if others else items


# Whether it has been taken in this run.
static func was_given(item: SCItem) -> bool:
	return _is_noted(TAKEN, item)


# Whether it has been taken in any run.
static func was_found(item: SCItem) -> bool:
	return _is_noted(FOUND, item)


# Every item can turn up again. Those ever found stay found.
static func new_run() -> void:
	SCMachine.set_global_value(SEEN, {})
	SCMachine.set_global_value(TAKEN, {})


static func _is_noted(record: StringName, item: SCItem) -> bool:
	var names = SCMachine.global_value(record)
	return names is Dictionary and names.has(item.record_name())


static func _note(record: StringName, item: SCItem) -> void:
	var names = SCMachine.global_value(record)
	names = names.duplicate() if names is Dictionary else {}
	names[item.record_name()] = true
	SCMachine.set_global_value(record, names)


# ---- Giving ----

static func give(machine: Node, item: SCItem) -> void:
	for record in [SEEN, TAKEN, FOUND]:
		_note(record, item)
	_make(machine, item, _gift(item, _gifts_of(machine, item) + 1))


static func take_away(machine: Node, item: SCItem) -> void:
	_undo(machine, _last_gift(machine, item))


# An item as the designer picked it stands for those that were made from it, too. Those that are just so come first.
static func _last_gift(machine: Node, item: SCItem) -> String:
	var last := _gifts_of(machine, item)
	if last == 0 and not item.is_varied():
		for change in Stats.all_changes(machine):
			if _made_by(change[1]).match("gift * %s[*" % item.key()):
				return _made_by(change[1])
	return _gift(item, last)


static func _gift(item: SCItem, number: int) -> String:
	return "gift %d %s" % [number, item.key()]


# The number of the last one that still changes something.
static func _gifts_of(machine: Node, item: SCItem) -> int:
	var names := Stats.all_changes(machine).map(func(change): return _made_by(change[1]))
	var last := 0
	for named in names:
		var parts: PackedStringArray = named.split(" ", true, 2)
		if parts.size() == 3 and parts[0] == "gift" and parts[2] == item.key():
			last = maxi(last, int(parts[1]))
	return last


# ---- Wearing ----

# Another machine of the character may be the one with the number.
static func apply_changes(machine: Node, item: SCItem) -> void:
	_go_through(machine, item.changes, _worn(item), func(change, source):
		var other: Node = null if machine.has_value(change.stat) else SCMachine.machine_with(machine.get_parent(), change.stat)
		_change(other if other else machine, change, source))


static func undo_changes(machine: Node, item: SCItem) -> void:
	_undo(machine, _worn(item))


# Makes the numbers of whoever has these machines fit what they wear, whatever became of either. Of several machines the
# first with such a number changes, unless Equip Item has chosen another.
static func fit_numbers(machines: Array, worn: Array) -> void:
	var names := worn.map(_worn)
	for machine in machines:
		_undo_all(machine, func(stat, named):
			return named.begins_with(WORN) and not named in names and not machine.is_global_value(stat))
	for item in worn:
		if machines and is_instance_valid(machines[0]):
			_go_through(machines[0], item.changes, _worn(item), func(change, source):
				var holder := _holder_of(machines, change.stat, source)
				if holder and Stats.amount_of(holder, change.stat, source) != change.amount:
					_change(holder, change, source))


# The same for global numbers, which anybody may have changed. `worn` gives all that is worn in the game, which takes long to
# find and is seldom asked for.
static func fit_global_numbers(worn: Callable) -> void:
	for change in Stats.all_changes(null):
		var named := _made_by(change[1])
		if named.begins_with(WORN) and not named in worn.call().map(_worn):
			Stats.take_away(null, change[0], change[1])


# Whether the machine's numbers are changed for wearing it.
static func has_changed(machine: Node, item: SCItem) -> bool:
	return Stats.all_changes(machine).any(func(change): return _made_by(change[1]) == _worn(item))


static func _holder_of(machines: Array, stat: StringName, source: String) -> Node:
	var living := machines.filter(is_instance_valid)
	for machine in living:
		if Stats.amount_of(machine, stat, source) != null:
			return machine
	for machine in living:
		# It may have the number once it begins.
		if not machine.is_running():
			return null
		if typeof(machine.get_value(stat)) in [TYPE_INT, TYPE_FLOAT]:
			return machine
	return null


# Without the item's own numbers, which may come back from a saved game a hair different.
static func _worn(item: SCItem) -> String:
	return WORN + item.record_name()


static func _make(machine: Node, item: SCItem, named: String) -> void:
	_go_through(machine, item.changes, named, func(change, source): _change(machine, change, source))


# The item may list other changes by now.
static func _undo(machine: Node, named: String) -> void:
	_undo_all(machine, func(_stat, by): return by == named)


# `is_over` is asked for each number and the name under which it was changed.
static func _undo_all(machine: Variant, is_over: Callable) -> void:
	# Whoever hears of one change may end the machine.
	for change in Stats.all_changes(machine) if is_instance_valid(machine) else []:
		if is_instance_valid(machine) and is_over.call(change[0], _made_by(change[1])):
			Stats.take_away(machine, change[0], change[1])


# Each change has a source of its own: an item may change a number twice.
static func _made_by(source: String) -> String:
	return source.rsplit(" ", true, 1)[0]


static func _go_through(machine: Node, changes: Array, named: String, work: Callable) -> void:
	for i in changes.size():
		if changes[i] and is_instance_valid(machine):
			work.call(changes[i], "%s %d" % [named, i])


static func _change(machine: Node, change: SCItemChange, source: String) -> void:
	if change.change == SCItemChange.Change.MULTIPLY:
		Stats.multiply(machine, change.stat, source, change.amount)
	else:
		Stats.add(machine, change.stat, source, change.amount)


# ---- Using up ----

# What lasts is as if the game had written the number itself. What wears off can be taken back.
static func use_up(machine: Node, item: SCItem) -> void:
	_go_through(machine, item.when_used, "used " + item.record_name(), func(change, source):
		if change.for_seconds > 0.0:
			SCModifyStatAction.run_out_later(machine, change.stat, source, change.for_seconds)
			_change(machine, change, source)
		elif Stats.has_number(machine, change.stat):
			var now: float = machine.get_value(change.stat)
			var then: float = now * change.amount if change.change == SCItemChange.Change.MULTIPLY else now + change.amount
			machine.set_value(change.stat, SCMachineAction.keep_whole(machine, change.stat, then)))


# ---- For warnings ----

static func no_item_words(variable: StringName) -> String:
	return "%s holds no item" % variable if variable else "no item is picked"


static func no_machine_words(machine: Node, path: NodePath) -> String:
	var node: Node = machine.node_at(path)
	if node:
		return "%s has no Machine on it" % node.name
	return "the node named in On, %s, was not found" % SCMachineAction.name_in_line(path)
