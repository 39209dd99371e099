# Tells quests of the events that they wait for.
#
# Whatever follows a quest says here which event it listens to. Machines then report each sending of it.
extends RefCounted

# Event -> callables that get the scene tree.
static var _listeners := {}


static func listen(event: StringName, listener: Callable) -> void:
	var listeners: Array = _listeners.get_or_add(event, [])
	if not listeners.has(listener):
		listeners.append(listener)
	SCMachineBase.set_quest_events(_listeners.keys())


static func stop_listening(event: StringName, listener: Callable) -> void:
	if not _listeners.has(event):
		return
	_listeners[event].erase(listener)
	if _listeners[event].is_empty():
		_listeners.erase(event)
	SCMachineBase.set_quest_events(_listeners.keys())


static func heard(event: StringName, tree: SceneTree) -> void:
	for listener: Callable in _listeners.get(event, []).duplicate():
		if listener.is_valid():
			listener.call(tree)
