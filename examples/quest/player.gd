# Plays the game as somebody at the keyboard would, and tells what comes of it. All else is done by the templates.
extends Node

const QUEST := preload("res://quest.tres")
const SPEED := 250.0
const BESIDE := 50.0

var time := 0.0

# Nobody has to read along where there is no screen.
@onready var is_watched := DisplayServer.get_name() != "headless"


func _ready() -> void:
	await get_tree().create_timer(0.5).timeout
	await talk()
	await walk_to("Cave Mouth")
	do("enter")
	await arrival("Cave")
	await walk_to("Fire")
	do("rest")
	await walk_to("Chest")
	do("open")
	tell("He opens the chest and finds: %s" % [pack().held])
	await walk_to("Fire")
	do("rest")
	await walk_to("Pit")
	do("fall")
	tell("He falls into the pit. Health: %d" % health())
	await get_tree().create_timer(1.2).timeout
	hero().position = at("Fire")
	tell("That was only a bad dream at the fire. Health: %d" % health())
	await walk_to("Way In")
	do("leave")
	await arrival("Village")
	await walk_to("Healer")
	await talk()
	tell("Quest done: %s. He has: %s" % [SCQuests.status_of(QUEST) == SCQuests.Status.DONE, pack().held])
	do("drink")
	tell("He drinks the potion. Health: %d, left: %s" % [health(), pack().held])
	if is_watched:
		await get_tree().create_timer(2.0).timeout
	get_tree().quit(0 if health() == 120 else 1)


func _process(delta: float) -> void:
	time += delta
	if time > 60.0:
		print("The story came to a halt.")
		get_tree().quit(1)
	if get_tree().current_scene:
		hero().get_node("State").text = str(machine().current_state)


func tell(what: String) -> void:
	$Screen/News.text = what
	note(what)


func note(what: String) -> void:
	print("%.1f s: %s" % [time, what])


func hero() -> Node2D:
	return get_tree().current_scene.get_node("Hero")


func machine() -> SCMachine:
	return hero().get_node("Machine")


func pack() -> SCInventory:
	return hero().get_node("Pack")


func health() -> int:
	return machine().get_value("health")


func do(deed: StringName) -> void:
	machine().send_event(deed)


func walk_to(thing: String) -> void:
	if not is_watched:
		return
	var goal := at(thing)
	hero().get_node("Look").scale.x = signf(goal.x - hero().position.x)
	var walk := create_tween()
	walk.tween_property(hero(), "position:x", goal.x, absf(goal.x - hero().position.x) / SPEED)
	walk.tween_property(hero(), "position:y", goal.y, 0.2)
	walk.tween_interval(0.5)
	await walk.finished


# He stands in doors and holes, and beside all else.
func at(thing: String) -> Vector2:
	var place: Vector2 = get_tree().current_scene.get_node(thing).position
	if thing in ["Cave Mouth", "Way In", "Pit"]:
		return place
	return place + Vector2(BESIDE * signf(hero().position.x - place.x), 0)


func arrival(scene: String) -> void:
	while not get_tree().current_scene or get_tree().current_scene.name != scene:
		await get_tree().process_frame
	await get_tree().create_timer(0.6).timeout
	tell("He arrives: %s, at %s" % [scene, hero().position])


# Presses Enter until all is said: it shows the whole line, goes on, or picks the first answer.
func talk() -> void:
	get_tree().current_scene.get_node("Healer/Machine").send_event("greet")
	var box := get_tree().current_scene.get_node("Screen/Dialogue Box")
	var said := ""
	while box.is_talking():
		var words: String = box.find_child("Words", true, false).text
		if words != said:
			said = words
			note("%s: \"%s\"" % [box.find_child("Speaker", true, false).text, words])
		await get_tree().create_timer(2.5 if is_watched else 0.25).timeout
		for pressed in [true, false]:
			var key := InputEventKey.new()
			key.keycode = KEY_ENTER
			key.pressed = pressed
			Input.parse_input_event(key)
		await get_tree().process_frame
