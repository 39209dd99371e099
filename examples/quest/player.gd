# Tells how the hero is, and ends the game when he is well again. Until somebody presses a key, it also plays, as somebody at the
# keyboard would.
extends Node

const KEYS: Array[StringName] = [&"ui_left", &"ui_right", &"ui_up", &"ui_down", &"ui_accept"]
const BESIDE := 30.0

var time := 0.0
var news := ""
# Where it still goes to press Enter, and the seconds until it does the next thing.
var way: Array[String] = ["Healer", "Cave Mouth", "Chest", "Fire", "Pit", "Way In", "Healer"]
var wait := 0.5


func _ready() -> void:
	# A talk keeps its keys and clicks from the rest of the game, but the window hears them before.
	get_window().window_input.connect(_on_window_input)


func _process(delta: float) -> void:
	time += delta
	if not get_tree().current_scene:
		return
	var machine: SCMachine = hero().get_node("Machine")
	var state := str(machine.current_state)
	hero().get_node("State").text = state
	if hero().velocity.x:
		hero().get_node("Look").scale.x = signf(hero().velocity.x)
	$Screen/News.text = "Health: %d, in the pack: %s" % [machine.get_value("health"), hero().get_node("Pack").held]
	tell(words() if words() else "%s. %s" % [get_tree().current_scene.name, $Screen/News.text])
	if state == "Well Again":
		set_process(false)
		await get_tree().create_timer(2.0).timeout
		get_tree().quit()


func hero() -> CharacterBody2D:
	return get_tree().current_scene.get_node("Hero")


# What somebody says just now.
func words() -> String:
	var box := get_tree().current_scene.get_node_or_null("Screen/Dialogue Box")
	return box.find_child("Words").text if box and box.is_talking() else ""


func tell(what: String) -> void:
	if what != news:
		news = what
		print("%.1f s: %s" % [time, what])


# ---- Until somebody presses a key ----

func _on_window_input(event: InputEvent) -> void:
	var is_click: bool = event is InputEventMouseButton and event.pressed
	if is_physics_processing() and not event is InputEventAction and (is_click or KEYS.any(event.is_action_pressed)):
		for key in KEYS:
			press(key, false)
		set_physics_process(false)


func _physics_process(delta: float) -> void:
	wait -= delta
	if time > 60.0:
		print("The story came to a halt.")
		get_tree().quit(1)
	elif wait > 0.0 or not get_tree().current_scene:
		return
	elif words():
		press_enter()
		wait = 2.5
	elif way and get_tree().current_scene.has_node(way[0]):
		go_to(get_tree().current_scene.get_node(way[0]))


func go_to(thing: Node2D) -> void:
	var far := thing.position.x - hero().position.x
	press(&"ui_left", far < -BESIDE)
	press(&"ui_right", far > BESIDE)
	if absf(far) <= BESIDE:
		press_enter()
		way.pop_front()
		wait = 1.0


func press_enter() -> void:
	press(&"ui_accept")
	press(&"ui_accept", false)


func press(key: StringName, is_down := true) -> void:
	var event := InputEventAction.new()
	event.action = key
	event.pressed = is_down
	Input.parse_input_event(event)
