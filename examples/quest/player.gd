# Plays the game as somebody at the keyboard would, and tells what comes of it. All else is done by the templates.
extends Node

const QUEST := preload("res://quest.tres")

var time := 0.0


func _ready() -> void:
	await get_tree().create_timer(0.5).timeout
	await talk()
	do("enter")
	await arrival("Cave")
	do("rest")
	do("open")
	tell("He opens the chest and finds: %s" % [pack().held])
	do("rest")
	do("fall")
	tell("He falls into the pit. Health: %d" % health())
	await get_tree().create_timer(1.2).timeout
	tell("That was only a bad dream at the fire. Health: %d" % health())
	do("leave")
	await arrival("Village")
	await talk()
	tell("Quest done: %s. He has: %s" % [SCQuests.status_of(QUEST) == SCQuests.Status.DONE, pack().held])
	do("drink")
	tell("He drinks the potion. Health: %d, left: %s" % [health(), pack().held])
	get_tree().quit(0 if health() == 120 else 1)


func _process(delta: float) -> void:
	time += delta
	if time > 60.0:
		print("The story came to a halt.")
		get_tree().quit(1)


func tell(what: String) -> void:
	print("%.1f s: %s" % [time, what])


func machine() -> SCMachine:
	return get_tree().current_scene.get_node("Hero/Machine")


func pack() -> SCInventory:
	return get_tree().current_scene.get_node("Hero/Pack")


func health() -> int:
	return machine().get_value("health")


func do(deed: StringName) -> void:
	machine().send_event(deed)


func arrival(scene: String) -> void:
	while not get_tree().current_scene or get_tree().current_scene.name != scene:
		await get_tree().process_frame
	await get_tree().create_timer(0.6).timeout
	tell("He arrives: %s, at %s" % [scene, get_tree().current_scene.get_node("Hero").position])


# Presses Enter until all is said: it shows the whole line, goes on, or picks the first answer.
func talk() -> void:
	get_tree().current_scene.get_node("Healer/Machine").send_event("greet")
	var box := get_tree().current_scene.get_node("Screen/Dialogue Box")
	var said := ""
	while box.is_talking():
		var words: String = box.find_child("Words", true, false).text
		if words != said:
			said = words
			tell("%s: \"%s\"" % [box.find_child("Speaker", true, false).text, words])
		await get_tree().create_timer(0.25).timeout
		for pressed in [true, false]:
			var key := InputEventKey.new()
			key.keycode = KEY_ENTER
			key.pressed = pressed
			Input.parse_input_event(key)
		await get_tree().process_frame
