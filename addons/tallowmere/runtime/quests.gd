# How the player's quests stand.
#
# Each has one global value, a text with its status, how many steps are done and whether it is tracked. It is read afresh
# each time: so a saved game keeps it, and a level that is started again takes it back.
class_name SCQuests
extends RefCounted

enum Status { NOT_STARTED, ACTIVE, DONE, FAILED, ABANDONED }

const RECORD := "tallowmere_quest "
const ProjectFiles := preload("tallowmere_project_files.gd")
const Inventory := "res://addons/tallowmere/runtime/bag.gd"

# Quests that were spoken of, by the name of their record. One that is a file is found again after a game was loaded.
static var _known := {}
static var _looked_in_frame := -1


# ---- What the actions do ----

static func start(quest: Resource, _tree: SceneTree) -> void:
	if status_of(quest) not in [Status.ACTIVE, Status.DONE]:
		_note(quest, Status.ACTIVE, 0, true)


static func complete(quest: Resource, tree: SceneTree) -> void:
	if status_of(quest) == Status.DONE:
		return
	# Whoever hears of the reward finds the quest done, and can't have it given again.
	_note(quest, Status.DONE, quest.steps.size(), _record(quest)[2])
	_give_reward(quest, tree)


static func fail(quest: Resource) -> void:
	_end(quest, Status.FAILED, quest.failed_event)


static func abandon(quest: Resource) -> void:
	_end(quest, Status.ABANDONED, quest.abandoned_event)


static func track(quest: Resource, tracked: bool) -> void:
	var record := _record(quest)
	_note(quest, record[0], record[1], tracked)


# ---- What is asked ----

## How the quest stands, one of [enum Status].
static func status_of(quest: Resource) -> int:
	return _record(quest)[0]


## Whether the player follows the quest on the screen.
static func is_tracked(quest: Resource) -> bool:
	return _record(quest)[2]


## Whether that step of the quest is done. The first is 0.
static func step_done(quest: Resource, step: int) -> bool:
	return step < _record(quest)[1]


# Only one step counts at a time: the talk that asks for mushrooms isn't the one that brings them.
static func step_counts_now(quest: Resource, step: int) -> bool:
	var record := _record(quest)
	return record[0] == Status.ACTIVE and step == record[1]


# ---- What ticks steps off ----

static func heard(event: StringName, tree: SceneTree) -> void:
	_tick_off(func(step): return step.event == event, tree)


static func talked(dialogue: Resource, tree: SceneTree) -> void:
	if dialogue:
		_tick_off(func(step): return step.asks_for(dialogue), tree)


# To be called whenever records may have been put back: a loaded game, a level started again. Machines tell quests only of
# the events that one waits for.
static func look_again() -> void:
	_looked_in_frame = Engine.get_process_frames()
	var events := {}
	for quest in _under_way():
		var step := _step_now(quest)
		if step and step.event:
			events[step.event] = true
	SCMachineBase.set_quest_events(events.keys())


# The same, but only once in a frame, for the start of each machine.
static func look_again_if_new_frame() -> void:
	if _looked_in_frame != Engine.get_process_frames():
		look_again()


static func _tick_off(is_it: Callable, tree: SceneTree) -> void:
	for quest in _under_way():
		var step := _step_now(quest)
		if not step or not is_it.call(step):
			continue
		var record := _record(quest)
		if record[1] + 1 >= quest.steps.size():
			complete(quest, tree)
		else:
			_note(quest, Status.ACTIVE, record[1] + 1, record[2])


static func _step_now(quest: Resource) -> Resource:
	var done: int = _record(quest)[1]
	return quest.steps[done] if done < quest.steps.size() else null


# ---- Records ----

static func _name_of(quest: Resource) -> String:
	return RECORD + (quest.resource_path if quest.resource_path else quest.title)


# [status, steps done, tracked]
static func _record(quest: Resource) -> Array:
	var name := _name_of(quest)
	_known[name] = quest
	return _read(SCMachine.global_value(name))


static func _read(record: Variant) -> Array:
	var parts := str(record).split(" ") if record != null else PackedStringArray()
	return [int(parts[0]), int(parts[1]), parts[2] == "1"] if parts.size() == 3 else [Status.NOT_STARTED, 0, true]


static func _note(quest: Resource, status: int, steps_done: int, tracked: bool) -> void:
	SCMachine.set_global_value(_name_of(quest), "%d %d %d" % [status, steps_done, int(tracked)])
	look_again()


static func _under_way() -> Array:
	var quests := []
	for name in SCMachine.global_names():
		if String(name).begins_with(RECORD) and _read(SCMachine.global_value(name))[0] == Status.ACTIVE:
			var quest := _quest_named(name)
			if quest:
				quests.append(quest)
	return quests


static func _quest_named(name: String) -> Resource:
	if not _known.has(name):
		_known[name] = ProjectFiles.find([name.trim_prefix(RECORD), {}])
	return _known[name]


# ---- Ends ----

static func _end(quest: Resource, status: int, event: StringName) -> void:
	if status_of(quest) != Status.ACTIVE:
		return
	var record := _record(quest)
	_note(quest, status, record[1], record[2])
	var tree := Engine.get_main_loop() as SceneTree
	if tree and event:
		var is_first := true
		for machine in tree.root.find_children("*", "SCMachine", true, false):
			if not is_instance_valid(machine):
				continue
			# That one tells everybody of a global event, and quests of any.
			if is_first:
				machine.send_event(event)
			elif not SCMachine.is_global_event(event):
				machine._core_take_event_deferred(event, null)
			is_first = false


static func _give_reward(quest: Resource, tree: SceneTree) -> void:
	var player := tree.get_first_node_in_group("player") if tree else null
	var items: Array = quest.reward.filter(func(item): return item != null)
	if items.is_empty():
		return
	var inventory: Node = load(Inventory).on(player, 0) if player else null
	if not inventory:
		push_warning("The quest \"%s\" is done, but its reward has nowhere to go: there is no Inventory on a node in the group player." % quest.title)
		return
	for item in items:
		if item is SCItemStack:
			inventory.put_back(item.item, item.how_many)
		else:
			inventory.put_back(item, 1)
