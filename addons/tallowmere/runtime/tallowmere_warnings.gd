# Shows game makers the problems that they can fix, each of them once.
#
# Many problems are met again on every frame. A text is remembered for the machine and the action that it is about, so
# two machines that run the same template each have their say. Some texts carry a changing number, so one action shows
# at most four different ones. An action goes by its state and its place in that.
extends RefCounted

const MOST_TEXTS := 4

# What each machine has shown, by its instance id: [state's id, action index] -> texts, and key -> true.
static var _shown := {}
static var _tidy_at := 64


# Shows a text every time. The caller has decided that it is worth it.
static func say(text: String) -> void:
	# So a setting is filled whose variable holds no node.
	var none := SCMachineAction.no_node()
	push_warning(text.replace(String(none), SCMachineAction.name_in_line(none)))


static func once(machine: Object, index: int, text: String) -> void:
	var state: Resource = machine.running_state() if machine is SCMachineBase else null
	var texts: Array = _shown_by(machine).get_or_add([state.get_instance_id() if state else 0, index], [])
	if texts.size() < MOST_TEXTS and not texts.has(text):
		texts.append(text)
		say(text)


# A machine has arrived at a state that says Pause Here. The editor's debugger shows all three until it is told to go on.
static func show_paused(_machine: SCMachine, _state: SCMachineState, _values: Dictionary) -> void:
	breakpoint


static func once_for(machine: Object, key: String, text: String) -> void:
	var shown := _shown_by(machine)
	if not shown.has(key):
		shown[key] = true
		say(text)


static func _shown_by(machine: Object) -> Dictionary:
	var id := machine.get_instance_id() if machine else 0
	if not _shown.has(id):
		_forget_freed()
		_shown[id] = {}
	return _shown[id]


static func _forget_freed() -> void:
	if _shown.size() < _tidy_at:
		return
	for id in _shown.keys():
		if id != 0 and not is_instance_id_valid(id):
			_shown.erase(id)
	_tidy_at = maxi(64, _shown.size() * 2)
