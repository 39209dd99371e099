# Hears of scenes to which scripts go by themselves, without Change Scene: the same one again is a restart, and any other begins
# a new game.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Story := preload("tallowmere_story.gd")
# It takes long to load, and a game that has left no scene behind doesn't need it.
const SCENE_SAVE := "res://addons/tallowmere/runtime/tallowmere_scene_save.gd"

# The scene that the story has come to, by its id, and its file.
static var _running := 0
static var _file := ""


# Called as the first machine of a scene begins.
static func follow(scene: Node) -> void:
	var root := scene.get_tree().root
	if not root.child_entered_tree.is_connected(_hear_of):
		root.child_entered_tree.connect(_hear_of)
		come_to(scene)


static func come_to(scene: Node) -> void:
	_running = scene.get_instance_id()
	_file = scene.scene_file_path


# What comes below the root, before its children do. A script may free the running scene and tell the engine of the next one only
# when that is there. But others come in between, too, such as a curtain that falls.
static func _hear_of(node: Node) -> void:
	var scene := node.get_tree().current_scene
	if node.get_instance_id() == _running or (scene and scene != node and not scene.is_queued_for_deletion()):
		return
	if node == scene or _is_running_anew(node) or CarryOver.carried_in(node):
		_arrive(node)
	else:
		_arrive_if_it_runs.call_deferred(node)


static func _arrive_if_it_runs(node: Variant) -> void:
	if is_instance_valid(node) and node.is_inside_tree() and node.get_tree().current_scene == node:
		_arrive(node)


static func _is_running_anew(scene: Node) -> bool:
	return scene.scene_file_path and scene.scene_file_path == _file


static func _arrive(scene: Node) -> void:
	if _is_running_anew(scene):
		Story.begin_again()
	else:
		Story.begin()
	come_to(scene)
	var scene_save: Script = load(SCENE_SAVE) if Story.left_behind.has(_file) else null
	if scene_save:
		scene_save.begin_arrival(scene, _file)
	# Its machines enter their first states in between.
	_call_later.call_deferred(_be_there.bind(scene, scene_save))


static func _call_later(what: Callable) -> void:
	what.call_deferred()


static func _be_there(scene: Variant, scene_save: Script) -> void:
	if is_instance_valid(scene) and scene.is_inside_tree():
		if scene_save:
			scene_save.end_arrival(scene)
		SCInventory.fit_numbers_in(scene.get_tree())
		SCMachineBase.native_helper(&"end_pause_of_the_gone", [scene.get_tree()])
