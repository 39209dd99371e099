# Plays kinds of actions (kinds_at_work.gd) in the yard (yard.gd), and tells in what the scene differs when it comes
# back. A play:
#
#   the machine idles       saved
#   does it for a while     saved
#   does it for longer
#   is done
#   loads what it was like as it did it, goes on and is done
#   loads that again, goes to another scene, comes back, goes on and is done
#   loads what it was like before
extends RefCounted

const Kinds := preload("kinds_at_work.gd")
const Yard := preload("yard.gd")

enum { SAVE_THE_SCENE = 4, LOAD_THE_SCENE }

# Goes on for so many seconds.
var run: Callable
var tree: SceneTree
var yard: Yard


func _init(a_tree: SceneTree, runs: Callable, is_flat: bool) -> void:
	tree = a_tree
	run = runs
	yard = Yard.new(is_flat)


# Each of so many plays, and what is wrong with them. KIND="MoveTo Wait" in the environment: only these.
func play_all(each: int) -> Array:
	var found := []
	for type in ClassDB.get_inheriters_from_class("SCMachineAction"):
		var kind: String = type.trim_prefix("SC").trim_suffix("Action")
		if ClassDB.can_instantiate(type) and not kind in Kinds.NOT_PLAYED and not Kinds.ROWS.has(kind):
			found.append("%s has no row" % kind)
	var only := OS.get_environment("KIND").split(" ", false)
	var plays := 0
	for kind in only if only else Kinds.ROWS:
		for i in Kinds.ROWS[kind].size():
			var row: Dictionary = Kinds.ROWS[kind][i]
			plays += 1
			if row.get("only", 2 if yard.flat else 3) == (2 if yard.flat else 3) and plays % each == 0:
				found += play(kind, row).filter(func(fault): return not _is_right(kind, i + 1, fault)).map(
						func(fault): return "%s %d %s" % [kind, i + 1, fault])
	return found


func _is_right(kind: String, number: int, fault: String) -> bool:
	return Kinds.RIGHTLY.keys().any(func(kinds):
		return (kinds.split(" ").has(kind) or kinds.split(" ").has(kind + str(number))) and Array(
				Kinds.RIGHTLY[kinds][0].split(", ")).any(func(when): return fault.begins_with(when)))


# What differs: "loaded later: Lamp position is 5, not 3".
func play(kind: String, row: Dictionary) -> Array:
	_begin_anew()
	var values := {n = 5.0, text = "a", list = [3, 1, 2], table = {a = 1}, place = Vector3.ZERO, colour = Color.WHITE,
			target = ^"../../Foe", stamina = 100.0, score = 3.0, v0 = 1.0, v1 = 1.0}
	var actions: Array = (row.get("before", []) + [[kind, row]]).map(func(of):
		return _made_of("SC%sAction", of, values))
	var states := [["Idle", [], {"begin": "On"}], ["On", actions, {"end": "Off"}], ["Off"],
			["Other", [], {"end": "Off"}]]
	yard.build(Yard.design(states, values), str(row))
	_do(SCMuteAction, {what = 2, mode = 1})
	_do(SCPlayMusicAction, {music = load("res://song.tres")})
	_travel("yard")
	run.call(0.1)
	var found := []
	var idle := _moment()
	_do(SCSaveGameAction, {what = SAVE_THE_SCENE, slot = 1})
	var heard := []
	tree.current_scene.get_node("Actor/Machine").event_sent.connect(func(event, _data): heard.append(event))
	_send("begin")
	run.call(0.1)
	var hands: String = row.get("hands", "")
	_hold(hands, true)
	run.call(0.4)
	_do(SCSaveGameAction, {what = SAVE_THE_SCENE, slot = 2})
	var during := _moment()
	run.call(0.3)
	var later := _moment()
	var done := []
	_compare(idle, "", done)
	# It is in its state and has heard of that in any case.
	if done.size() + heard.size() < 3:
		found.append("does nothing")
	_send("end")
	run.call(0.1)
	var ended := _moment()
	for how in ["loaded", "returned"]:
		_do(SCSaveGameAction, {what = LOAD_THE_SCENE, slot = 2})
		if how == "returned":
			_travel("cave")
			_travel("yard")
		_compare(during, how, found)
		# Since it came back it has run for two frames more.
		run.call(0.35 if how == "loaded" else 0.35 - 2.0 / 60)
		_compare(later, how + " later", found)
		run.call(0.05)
		_send("end")
		run.call(0.1)
		_compare(ended, how + " ended", found)
	_do(SCSaveGameAction, {what = LOAD_THE_SCENE, slot = 1})
	_hold(hands, false)
	_compare(idle, "undone", found)
	return found


func _begin_anew() -> void:
	tree.paused = false
	Engine.time_scale = 1.0
	Engine.max_fps = 0
	tree.root.content_scale_factor = 1.0
	TranslationServer.set_locale("en")
	RenderingServer.set_default_clear_color(Color.GRAY)
	InputMap.load_from_project_settings()
	for name in SCMachine.global_names():
		SCMachine.set_global_value(name, null)
	tree.unload_current_scene()
	for child in tree.root.get_children():
		child.free()
	AudioServer.set_bus_layout(AudioBusLayout.new())
	AudioServer.add_bus_effect(0, AudioEffectAmplify.new())
	for bus in ["Music", "Effects"]:
		AudioServer.add_bus()
		AudioServer.set_bus_name(AudioServer.bus_count - 1, bus)
	seed(7)


func _send(event: String) -> void:
	tree.current_scene.get_node("Actor/Machine").send_event(event)


# Lets a machine of its own do this.
func _do(kind: Object, settings: Dictionary) -> void:
	var helper := yard.machine(Yard.design([["Do", [Yard.make(kind, settings)]]]))
	(tree.current_scene if tree.current_scene else tree.root).add_child(helper)
	run.call(1.0 / 60)
	if is_instance_valid(helper):
		helper.free()


func _travel(to: String) -> void:
	_do(SCChangeSceneAction, {scene_path = Yard.path_of(to)})
	for frame in 9:
		if tree.current_scene and tree.current_scene.name == to.to_pascal_case():
			break
		run.call(1.0 / 60)
	run.call(1.0 / 60)


func _hold(hands: String, down: bool) -> void:
	if hands == "click":
		var at := Vector2(tree.root.size) / 2
		var there := at + Vector2(40, 10)
		Input.parse_input_event(Yard.make("InputEventMouseMotion", {position = at, global_position = at}))
		Input.parse_input_event(Yard.make("InputEventMouseButton", {position = at, global_position = at,
				button_index = MOUSE_BUTTON_LEFT, pressed = down, button_mask = int(down)}))
		Input.parse_input_event(Yard.make("InputEventMouseMotion", {position = there, global_position = there,
				relative = there - at, screen_relative = there - at, button_mask = int(down)}))
	elif hands:
		var key := OS.find_keycode_from_string(hands)
		Input.parse_input_event(Yard.make("InputEventKey", {keycode = key, physical_keycode = key, pressed = down}))


# ---- Settings ----

# Adds the variables in which it stores something.
func _made_of(named: String, of: Array, values: Dictionary) -> Object:
	var made: Object = ClassDB.instantiate(named % of[0])
	if yard.flat:
		SCMachineAction.suit_settings_2d(made)
	for setting in ClassDB.class_get_property_list(made.get_class()):
		var name: String = setting.name
		if name in of[1]:
			made.set(name, _setting_of(of[1][name], setting, made, values))
		elif name.begins_with("store_") and setting.type == TYPE_STRING_NAME:
			made.set(name, "got " + name)
		if name.begins_with("store_") and str(made.get(name)) and not str(made.get(name)) in values:
			values[str(made.get(name))] = null
	return made


func _setting_of(value: Variant, setting: Dictionary, made: Object, values: Dictionary) -> Variant:
	if value is Array and setting.type == TYPE_OBJECT:
		return _made_of("SC%sCondition", value, values)
	if value is Array:
		var list: Array = made.get(setting.name).duplicate()
		var item := {type = list.get_typed_builtin(), name = ""}
		list.assign(value.map(func(each): return _setting_of(each, item, made, values)))
		return list
	if value is String and setting.type == TYPE_NODE_PATH:
		return NodePath("../../" + value if value else "")
	if value is String and setting.type == TYPE_OBJECT:
		for path in ["res://%s.tscn" % value, "res://%s.tres" % value]:
			if ResourceLoader.exists(path):
				return load(path)
	if value is String and value == "Marker":
		return "Marker2D" if yard.flat else "Marker3D"
	if value is Vector3 and yard.flat:
		return Vector2(value.x, value.y) if made is SCScaleToAction else Vector2(value.x, -value.y) * Yard.PIXELS
	var in_2d = SCMachineAction.starts_in_2d().get("%s:%s" % [made.get_class(), setting.name])
	return value * Yard.PIXELS if value is float and yard.flat and str(in_2d) == "px" else value


# ---- What a player would notice ----

# Two looks tell what moves how fast.
func _moment() -> Array:
	var first := _look()
	run.call(0.05)
	return [first, _look()]


func _look() -> Dictionary:
	var seen := {time_scale = Engine.time_scale, paused = tree.paused, fps = Engine.max_fps,
			language = TranslationServer.get_locale(), interface = tree.root.content_scale_factor,
			background = RenderingServer.get_default_clear_color(),
			quest = SCQuests.status_of(load("res://quest.tres")),
			tracked = SCQuests.is_tracked(load("res://quest.tres")),
			camera_2d = tree.root.get_camera_2d(),
			camera_3d = tree.root.get_camera_3d(), focus = tree.root.gui_get_focus_owner()}
	for thing in ["camera_2d", "camera_3d", "focus"]:
		seen[thing] = _shown(seen[thing])
	for i in AudioServer.bus_count:
		var bus := AudioServer.get_bus_name(i)
		seen[bus + " volume"] = AudioServer.get_bus_volume_db(i)
		seen[bus + " mute"] = AudioServer.is_bus_mute(i)
		for effect in AudioServer.get_bus_effect_count(i):
			seen["%s effect %d" % [bus, effect]] = AudioServer.is_bus_effect_enabled(i, effect)
	_look_below(tree.root, seen)
	return seen


# What moves by itself is anywhere at any time, and the hero goes his own way.
const UNTOLD := ["Hero", "FanPuppet", "Clips2Puppet"]

# Without internal nodes.
func _look_below(above: Node, seen: Dictionary) -> void:
	for node in above.get_children():
		# What stands beside the scene and can't be seen or heard is the module's own business.
		if not node.name in UNTOLD and (above != tree.root or node == tree.current_scene or _is_noticed(node)):
			_look_at(node, seen)
			_look_below(node, seen)


func _is_noticed(node: Node) -> bool:
	if node is AudioStreamPlayer:
		return node.playing or node.stream_paused
	if node.get_class().begins_with("SCDebug") or node.name == "TallowMereSceneChanger":
		return false
	return node.visible if node is CanvasLayer else node is CanvasItem and node.is_visible_in_tree()


# Names that the engine gives: @Sprite2D@12, and _Sprite2D_12 when such a node comes back.
static var _own_number := RegEx.create_from_string("[@_]([A-Za-z0-9]+)[@_]\\d+")

func _path_of(node: Node) -> String:
	return _own_number.sub(str(tree.root.get_path_to(node)).replace(" ", "_"), "@$1", true).trim_prefix("Yard/")


func _look_at(node: Node, seen: Dictionary) -> void:
	var path := _path_of(node)
	while seen.has(path):
		path += "'"
	seen[path] = node.get_class()
	if node is Control and not node.is_visible_in_tree():
		return
	for property in _stored_in(node):
		seen[path + " " + property] = _shown(node.get(property))
	var more := {groups = node.get_groups().filter(func(group): return not group.begins_with("_"))}
	if node is AnimationPlayer:
		more.clip = node.current_animation
		more.clip_at = node.current_animation_position if node.current_animation and node.name != "Fan" else 0.0
	elif node is AnimatedSprite2D or node is AnimatedSprite3D or node is VideoStreamPlayer:
		more.plays = node.is_playing()
	elif node is AudioStreamPlayer or node is AudioStreamPlayer2D or node is AudioStreamPlayer3D:
		more.plays = node.playing
	elif node is TileMapLayer:
		more.tiles = node.get_used_cells()
		more.tiles.sort()
	elif node is AnimationTree:
		more.shows = node["parameters/StateMachine/playback"].get_current_node()
	elif node is SCInventory:
		more.holds = node.copied_stacks().map(func(stack): return "%d %s" % [stack.how_many, stack.item.title])
	elif node is SCDataNode:
		more.damage = node.get_field("damage")
	elif node is SCMachine:
		more.state = str(node.current_state)
		for name in node.get_values():
			if not name.begins_with("tallowmere_"):
				more["variable " + name] = _shown(node.get_value(name))
	for what in more:
		seen[path + " " + what] = more[what]
	# A flag and a fan are anywhere at any time.
	if more.get("plays") and "frame" in node:
		seen.erase(path + " frame")


# What never changes, or is looked at otherwise.
const UNSEEN := ["script", "resource_name", "resource_path", "resource_local_to_scene", "libraries", "sprite_frames",
		"tree_root", "tile_set", "tile_map_data", "template", "mesh", "navigation_mesh", "navigation_polygon",
		"frame_progress", "states", "initial_state", "variables", "watch_group", "sleeping", "libraries/"]
static var _stored := {}

static func _stored_in(thing: Object) -> Array:
	var key := thing.get_class() + str(thing.get_script())
	if not key in _stored:
		var stored := thing.get_property_list().filter(func(each): return each.usage & PROPERTY_USAGE_STORAGE)
		_stored[key] = stored.map(func(each): return each.name).filter(func(name):
			return not name in UNSEEN and not name.begins_with("metadata/"))
	return _stored[key]


func _shown(value: Variant) -> Variant:
	if value is Array:
		return value.map(_shown)
	if typeof(value) != TYPE_OBJECT:
		return value
	if not is_instance_valid(value):
		return null
	if value is Node:
		return "node " + _path_of(value)
	if value is Material or value is Environment or value is PhysicsMaterial or value is Shape2D or value is Shape3D:
		return _stored_in(value).map(func(property): return _shown(value.get(property)))
	return value.resource_path if value is Resource and value.resource_path else value.get_class()


# ---- Comparing ----

func _compare(moment: Array, when: String, found: Array) -> void:
	var now := _look()
	for what in moment[0].merged(now):
		var is_now = now.get(what)
		var was = moment[0].get(what)
		if typeof(is_now) == typeof(was) and is_now == was:
			continue
		# Of a node that has come or gone, it is enough to say that.
		var node: String = what.get_slice(" ", 0)
		if what != node and moment[0].has(node) != now.has(node):
			continue
		if not _is_between(was, moment[1].get(what), is_now):
			found.append("%s: %s is %s, not %s" % [when, what, str(is_now).left(90), str(was).left(90)])


static func _is_between(first: Variant, second: Variant, now: Variant) -> bool:
	if [now] == [first] or [now] == [second]:
		return true
	if now is Array and first is Array and first.size() == now.size() and second.size() == now.size():
		return range(now.size()).all(func(i): return _is_between(first[i], second[i], now[i]))
	var was := _numbers_in(first)
	var went := _numbers_in(second)
	var there := _numbers_in(now)
	if not there or was.size() != there.size() or went.size() != there.size():
		return false
	var least: float = 0.05 + 0.03 * was.map(absf).max()
	return range(there.size()).all(func(i): return absf(there[i] - was[i]) <= least + 2 * absf(went[i] - was[i]))


static func _numbers_in(value: Variant) -> Array:
	match typeof(value):
		TYPE_INT, TYPE_FLOAT: return [value]
		TYPE_VECTOR2, TYPE_VECTOR2I: return [value.x, value.y]
		TYPE_VECTOR3, TYPE_VECTOR3I: return [value.x, value.y, value.z]
		TYPE_COLOR: return [value.r, value.g, value.b, value.a]
		TYPE_TRANSFORM2D: return _numbers_in(value.x) + _numbers_in(value.y) + _numbers_in(value.origin)
		TYPE_BASIS: return _numbers_in(value.x) + _numbers_in(value.y) + _numbers_in(value.z)
		TYPE_TRANSFORM3D: return _numbers_in(value.basis) + _numbers_in(value.origin)
	return []
