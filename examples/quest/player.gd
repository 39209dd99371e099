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


func tell(what: String) -> void:
	$Screen/News.text = what
	note(what)


func note(what: String) -> void:
	print("%.1f s: %s" % [time, what])


func machine() -> SCMachine:
	return get_tree().current_scene.get_node("Hero/Machine")


func pack() -> SCInventory:
	return get_tree().current_scene.get_node("Hero/Pack")


func health() -> int:
	return machine().get_value("health")


func do(deed: StringName) -> void:
	machine().send_event(deed)


# Up to a thing or somebody, and into a hole.
func walk_to(place: String) -> void:
	if not is_watched:
		return
	var hero: Node2D = get_tree().current_scene.get_node("Hero")
	var goal: Node2D = get_tree().current_scene.get_node(place)
	var side := signf(goal.position.x - hero.position.x)
	var x := goal.position.x - (BESIDE * side if place in ["Healer", "Fire", "Chest"] else 0.0)
	hero.get_node("Look").scale.x = side
	var walk := create_tween()
	walk.tween_property(hero, "position:x", x, absf(x - hero.position.x) / SPEED)
	walk.tween_property(hero, "position:y", goal.position.y, 0.2)
	walk.tween_interval(0.5)
	await walk.finished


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
			note("%s: \"%s\"" % [box.find_child("Speaker", true, false).text, words])
		await get_tree().create_timer(2.5 if is_watched else 0.25).timeout
		for pressed in [true, false]:
			var key := InputEventKey.new()
			key.keycode = KEY_ENTER
			key.pressed = pressed
			Input.parse_input_event(key)
		await get_tree().process_frame
