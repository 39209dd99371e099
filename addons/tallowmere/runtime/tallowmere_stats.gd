# Changes numbers of machines so that each change can be taken back, in whatever order they came and went.
#
# A number with changes shows (start + additions) × multiplications. Each change goes by its source: made again it replaces
# itself, or stacks. A record beside the number holds what it started as and all changes; it lies among the machine's own
# values, or with the global ones for a global number, so that a restart, a saved game and the next scene treat both alike.
#
# The game goes on writing the number itself: damage is taken, a level gained. So the record also holds what the number
# showed after the last change here. Whatever it has gone up or down since counts as part of its start. What Set Variable sets
# is a new start, and so is each step of Ease Variable and every other result that is stored in it.
#
# Without a machine it is about global numbers, which outlast the machines that have changed them.
extends RefCounted

const Warnings := preload("tallowmere_warnings.gd")

const RECORD := "tallowmere_stat "


static func add(machine: Node, stat: StringName, source: String, amount: float, stack := false) -> void:
	_change(machine, stat, func(record):
		record.added[source] = amount + (record.added.get(source, 0.0) if stack else 0.0))


static func multiply(machine: Node, stat: StringName, source: String, amount: float, stack := false) -> void:
	_change(machine, stat, func(record):
		record.multiplied[source] = amount * (record.multiplied.get(source, 1.0) if stack else 1.0))


static func start_of(machine: Node, stat: StringName) -> float:
	var record: Dictionary = _record_of(machine, stat).duplicate()
	_count_in(record, _read(machine, stat, stat))
	return record.start


static func set_start(machine: Node, stat: StringName, start: float) -> void:
	_change(machine, stat, func(record): record.start = machine._within_limits(stat, start) if machine else start)


# What is cut off from a passing change is no loss of its start: each is kept in the range by itself.
static func keep_within(machine: Node, stat: StringName, lowest: float, highest: float) -> void:
	_change(machine, stat, func(record): record.start = minf(highest, maxf(lowest, record.start)), lowest, highest)


# An empty stat means every one that the source has changed.
static func take_away(machine: Node, stat: StringName, source: String) -> void:
	for name in [stat] if stat else _changed_stats(machine):
		var record = _record_of(machine, name)
		if record and (record.added.has(source) or record.multiplied.has(source)):
			_change(machine, name, func(changed):
				changed.added.erase(source)
				changed.multiplied.erase(source))


# What another machine has done to its copy of the number goes on here, with the time that is left. `before`: the changes with
# which it got the copy.
static func take_over(machine: Node, stat: StringName, from: Node, before: Dictionary) -> void:
	var record = _record_of(from, stat)
	for part in ["added", "multiplied"] if record else []:
		var was: Dictionary = before.get(part, {})
		var now: Dictionary = record[part]
		for source in now:
			if now[source] != was.get(source):
				_change(machine, stat, func(changed): changed[part][source] = now[source])
		for source in was:
			if not now.has(source):
				take_away(machine, stat, source)
	for timer in SCModifyStatAction.running_out(from):
		if timer[0] == stat:
			SCModifyStatAction.run_out_later(machine, stat, timer[1], timer[2])


# All changes that are made now, each as [number, source].
static func all_changes(machine: Node) -> Array:
	var all := []
	for stat in _changed_stats(machine):
		var record = _record_of(machine, stat)
		for source in record.added.keys() + record.multiplied.keys() if record else []:
			all.append([stat, source])
	return all


# How much the source adds to the number or multiplies it by, or null.
static func amount_of(machine: Node, stat: StringName, source: String) -> Variant:
	var record = _record_of(machine, stat)
	return record.added.get(source, record.multiplied.get(source)) if record else null


# Says so when the machine has no such number.
static func has_number(machine: Node, stat: StringName) -> bool:
	if typeof(_read(machine, stat, stat)) in [TYPE_INT, TYPE_FLOAT]:
		return true
	if not machine:
		return false
	Warnings.once_for(machine, "no stat:%s" % stat, ("%s has no number called %s, so what changes it changes nothing "
			+ "there. Add %s under Variables in its template, or pick a number that it has.") % [machine.name, stat, stat])
	return false


static func _change(machine: Node, stat: StringName, work: Callable, lowest := -INF, highest := INF) -> void:
	if not has_number(machine, stat):
		return
	var now: float = _read(machine, stat, stat)
	var record = _record_of(machine, stat)
	if record:
		record = record.duplicate(true)
		_count_in(record, now)
	else:
		record = {"start": now, "added": {}, "multiplied": {}}
	work.call(record)
	var exact := minf(highest, maxf(lowest, (record.start + _sum(record)) * _factor(record)))
	record.shown = _fitting(machine, stat, exact)
	# Whoever hears of the number's new value may change it in turn, so the record is right before.
	_keep(machine, stat, record)
	if not machine:
		SCMachine.set_global_value(stat, record.shown)
		return
	var others := _changed_stats(machine).filter(func(other): return other != stat)
	var before := others.map(func(other): return [other, _read(machine, other, other), _record_of(machine, other)])
	machine.set_value(stat, record.shown)
	for other in before:
		_follow_limit.callv([machine] + other)


# What a number loses because another one limits it isn't the game's doing: no damage, say.
static func _follow_limit(machine: Node, stat: StringName, before: Variant, record: Variant) -> void:
	# Whoever heard of the change may have done anything.
	if not record or record != _record_of(machine, stat) or not (before is int or before is float):
		return
	var within = machine._within_limits(stat, before)
	if within < before:
		record = record.duplicate(true)
		_count_in(record, before)
		record.shown = within
		_keep(machine, stat, record)


static func _fitting(machine: Node, stat: StringName, exact: float) -> Variant:
	if machine:
		return machine._within_limits(stat, SCMachineAction.keep_whole(machine, stat, exact))
	return roundi(exact) if SCMachine.global_value(stat) is int else exact


# What else has changed the number stays changed.
static func _count_in(record: Dictionary, now: float) -> void:
	if now == record.shown:
		return
	var factor := _factor(record)
	var change: float = now - record.shown
	record.start += change / factor if factor else change


static func _sum(record: Dictionary) -> float:
	return record.added.values().reduce(func(sum, amount): return sum + amount, 0.0)


static func _factor(record: Dictionary) -> float:
	return record.multiplied.values().reduce(func(factor, amount): return factor * amount, 1.0)


# ---- Saved values ----

static func record_names(stats: Array) -> Array:
	return stats.map(func(stat): return StringName(RECORD + stat))


# Before the values of a machine are saved, or the global ones: how long changes still last is known to their timers alone.
static func note_times(machine: Node) -> void:
	var left := {}
	for timer in _running_out(machine):
		left.get_or_add(timer[0], {})[timer[1]] = timer[2]
	for stat in _changed_stats(machine):
		var record = _record_of(machine, stat)
		if record and (not machine or not _is_shared(machine, stat)):
			record.seconds_left = left.get(stat, {})


# Before saved values come back: they bring the changes of their time along, so those made since are no more.
static func forget_changes(machine: Node, stats: Array) -> void:
	for timer in _running_out(machine):
		if not timer[0] in stats:
			continue
		if machine:
			SCModifyStatAction.forget_time(machine, timer[0], timer[1])
		else:
			SCMachineBase.native_helper(&"global_stat_forget_time", [timer[0], timer[1]])
	for stat in stats:
		if _record_of(machine, stat):
			_keep(machine, stat, null)


# When they are back.
static func let_run_out(machine: Node, stats: Array) -> void:
	for stat in stats:
		var record = _record_of(machine, stat)
		var left: Dictionary = record.get("seconds_left", {}) if record else {}
		for source in left:
			if machine:
				SCModifyStatAction.run_out_later(machine, stat, source, left[source])
			else:
				SCMachineBase.native_helper(&"global_stat_run_out_later", [stat, source, left[source]])


static func _running_out(machine: Node) -> Array:
	return SCModifyStatAction.running_out(machine) if machine else SCMachineBase.native_helper(&"global_stats_running_out", [])


# ---- Where things lie ----

# Null without changes, and for what was no record in the file of a saved game.
static func _record_of(machine: Node, stat: StringName) -> Variant:
	var record = _read(machine, stat, RECORD + stat)
	return record if _is_record(record) else null


static func _is_record(value: Variant) -> bool:
	if not value is Dictionary or not _are_numbers([value.get("start"), value.get("shown")]):
		return false
	var by_source := [value.get("added"), value.get("multiplied"), value.get("seconds_left", {})]
	return by_source.all(func(part):
		return part is Dictionary and _are_numbers(part.values()) and part.keys().all(func(key): return key is String))


static func _are_numbers(values: Array) -> bool:
	return values.all(func(value): return value is float or value is int)


# What lies under that name where the stat lies. Machines see a global number within their own limits, and the record is
# about the number itself.
static func _read(machine: Node, stat: StringName, name: StringName) -> Variant:
	return SCMachine.global_value(name) if _is_shared(machine, stat) else machine.get_value(name)


static func _keep(machine: Node, stat: StringName, record: Variant) -> void:
	if _is_shared(machine, stat):
		SCMachine.set_global_value(RECORD + stat, record)
	else:
		machine.set_value(RECORD + stat, record)


static func _is_shared(machine: Node, stat: StringName) -> bool:
	return not machine or machine.is_global_value(stat)


static func _changed_stats(machine: Node) -> Array:
	var names: Array = (machine.values.keys() if machine else []) + SCMachine.global_names()
	names = names.filter(func(name): return String(name).begins_with(RECORD))
	return names.map(func(name): return StringName(String(name).trim_prefix(RECORD)))
