# A yard in which every kind of action finds what it works on: in 2D or in 3D the same things at the same places, told
# in metres from the actor's feet.
extends RefCounted

const PIXELS := 32.0

var flat: bool
# What would lie in a project. Files that are only made up last as long as somebody holds them.
var _files := {}


func _init(is_flat: bool) -> void:
	flat = is_flat
	var changes: Array[SCItemChange] = [make(SCItemChange, {stat = &"v0", amount = 2.0})]
	var sword := keep("sword", make(SCItem, {title = "Sword", equips_to = &"Hand", changes = changes, damage = 2.0}))
	keep("potion", make(SCItem, {title = "Potion", used_up = true, when_used = changes}))
	keep("coin", make(SCItem, {title = "Coin"}))
	var steps: Array[SCQuestStep] = [make(SCQuestStep, {words = "first", event = &"a"})]
	var reward: Array[Resource] = [sword]
	keep("quest", make(SCQuest, {title = "Quest", steps = steps, reward = reward}))
	var lines: Array[SCDialogueLine] = [make(SCDialogueLine, {id = &"hi", words = "Hello"})]
	keep("talk", make(SCDialogue, {lines = lines}))
	var fields: Array[SCDataField] = [make(SCDataField, {name = "damage", starts_as = 1.0})]
	var plan := keep("plan", make(SCDataDefinition, {fields = fields}))
	var row := keep("data", make(SCData, {definition = plan, resource_name = "row"}))
	var rows: Array[SCData] = [row]
	keep("table", make(SCDataTable, {definition = plan, rows = rows}))
	for size in [8, 16]:
		keep("picture" if size == 8 else "picture2", make("PlaceholderTexture2D", {size = Vector2(size, size)}))
	keep("material", StandardMaterial3D.new())
	keep("other", make("StandardMaterial3D", {albedo_color = Color.RED}))
	var shader: Shader = make("Shader", {code = "shader_type canvas_item; uniform float amount = 1.0;"})
	keep("glow", make("ShaderMaterial", {shader = keep("shader", shader)}))
	var silence := PackedByteArray()
	silence.resize(240000)
	for song in ["song", "other_song"]:
		keep(song, make("AudioStreamWAV", {mix_rate = 8000, data = silence, loop_mode = 1, loop_end = silence.size()}))
	keep("legs", design([["Idle"]])).carries_over = true
	keep("foe", design([["Awake", [], {"go": "Told", "HIT": "Told", "hide": "Told"}], ["Told"]],
			{health = 10.0, max_health = 20.0}))
	keep("inner", design([["In", [make(SCWaitAction, {seconds = 0.4})], {"FINISHED": "Out"}], ["Out"]]))
	keep("mark", thing("Mark"))
	keep("bolt", shaped("Area", "Bolt"))
	var sack := thing("Sack")
	sack.add_child(SCInventory.new())
	keep("sack", sack)
	var cave: Node = make("Node2D", {name = "Cave"})
	put(cave, _hero())
	keep("cave", cave)


static func make(kind: Variant, settings := {}) -> Object:
	var made: Object = ClassDB.instantiate(kind) if kind is String else kind.new()
	for name in settings:
		made.set(name, settings[name])
	return made


# A node becomes a scene.
func keep(name: String, what: Object) -> Resource:
	var file := what as Resource
	if what is Node:
		_own(what, what)
		file = PackedScene.new()
		file.pack(what)
		what.free()
	file.take_over_path(path_of(name, file))
	_files[name] = file
	return file


# But for the parts that controls make for themselves.
static func _own(above: Node, top: Node) -> void:
	for node in above.get_children():
		node.owner = top
		_own(node, top)


static func path_of(name: String, file: Resource = null) -> String:
	return "res://%s.%s" % [name, "tscn" if not file or file is PackedScene else "tres"]


# design([["Closed", [action...], {event = to, ...}], ...], {name = value}): a template; a path makes a node.
static func design(states: Array, values := {}) -> SCMachineTemplate:
	var made := SCMachineTemplate.new()
	for each in states:
		var state: SCMachineState = make(SCMachineState, {state_name = each[0]})
		state.actions.assign(each[1] if each.size() > 1 else [])
		for event in each[2] if each.size() > 2 else {}:
			state.transitions.append(make(SCMachineTransition, {event = event, to_state = each[2][event]}))
		made.states.append(state)
	made.initial_state = made.states[0]
	for name in values:
		var is_path := values[name] is NodePath
		made.variables.append(make(SCMachineVariable, {name = name, default_value = null if is_path else values[name],
				starting_node = values[name] if is_path else ^""}))
	return made


# ---- What is in it ----

# A place in metres; of a thing in 2D, up is less.
func put(under: Node, node: Node, place := Vector3.ZERO) -> Node:
	if node is Node3D:
		node.position = place
	elif node is Node2D:
		node.position = Vector2(place.x, -place.y) * PIXELS
	under.add_child(node)
	return node


# "Marker" is a Marker2D or a Marker3D.
func of_world(kind: String, name: String, settings := {}) -> Node:
	return make(kind + ("2D" if flat else "3D"), settings.merged({name = name}))


func thing(name: String) -> Node:
	return make("Sprite2D", {name = name, texture = load("res://picture.tres")}) if flat else \
			make("MeshInstance3D", {name = name, mesh = BoxMesh.new(), material_override = load("res://material.tres")})


# A character is a capsule, anything else a ball; what has a size is a box.
func shaped(kind: String, name: String, size := 0.0) -> Node:
	var body := of_world(kind, name)
	var shape: Resource
	if size:
		shape = make("RectangleShape2D", {size = Vector2.ONE * size * 2 * PIXELS}) if flat else \
				make("BoxShape3D", {size = Vector3.ONE * size * 2})
	elif kind == "CharacterBody":
		shape = make("CapsuleShape2D", {radius = 8.0, height = 28.0}) if flat else \
				make("CapsuleShape3D", {radius = 0.4, height = 1.8})
	else:
		shape = make("CircleShape2D", {radius = 12.0}) if flat else make("SphereShape3D", {radius = 0.4})
	body.add_child(of_world("CollisionShape", "Shape", {shape = shape}))
	return body


func machine(template: Resource) -> Node:
	return make("SCMachine", {name = "Machine", template = template})


func _hero() -> Node:
	var hero := of_world("Node", "Hero")
	hero.add_child(machine(load("res://legs.tres")))
	return hero


# What always stands there. Everything else is there when somebody names it, which makes a play three times as quick.
const ALWAYS := ["Actor", "Hero", "Floor", "Foe", "Air"]

# The actor's machine comes before all that its actions work on.
func build(plan: SCMachineTemplate, named: String) -> void:
	var feet := 0.4375 if flat else 0.9
	var yard := of_world("Node", "Yard")
	var actor := put(yard, shaped("CharacterBody", "Actor"), Vector3(0, feet, 0))
	put(actor, machine(plan))
	put(actor, thing("Picture"))
	put(actor, of_world("Marker", "Hand"), Vector3(0.8, 0.3, 0))
	put(actor, _bag("Bag"))
	put(actor, make(SCInventory, {name = "Worn", slot_names = [&"Hand"] as Array[StringName]}))
	put(actor, make(SCPerception, {name = "Senses"}))
	put(actor, of_world("NavigationAgent", "Agent"))
	put(actor, shaped("Area", "Around", 5))
	put(yard, _hero())
	put(yard, shaped("StaticBody", "Floor", 100), Vector3(0, -100, 0))
	put(yard, shaped("StaticBody", "Wall", 1), Vector3(12, 1, 0)).add_to_group("cover", true)
	var foe := put(yard, shaped("CharacterBody", "Foe"), Vector3(4, feet, 0))
	for group in ["enemies", "guards", "usable"]:
		foe.add_to_group(group, true)
	put(foe, machine(load("res://foe.tres")))
	put(foe, make(SCHurtBox, {name = "Hurt"}))
	for each in [["Ball", -2], ["Crate", -5]]:
		put(yard, shaped("RigidBody", each[0]), Vector3(each[1], 0.3665 if flat else 0.4, 0)).lock_rotation = true
	put(yard, shaped("Area", "Zone", 2), Vector3(-10, 2, 0)).add_to_group("water", true)
	put(yard, shaped("CharacterBody", "Swimmer"), Vector3(-10, 2, 0))
	put(yard, thing("Lamp"), Vector3(0, 4, 0))
	put(yard, thing("Far"), Vector3(60, 4, 0))
	put(yard, make("Polygon2D", {name = "Shiny", material = load("res://glow.tres")}))
	put(yard, of_world("PinJoint", "Joint"), Vector3(-3, 0.4, 0))
	put(yard, of_world("Camera", "Camera"), Vector3(0, 2, 10))
	put(yard, of_world("Camera", "Camera2"), Vector3(3, 2, 10))
	put(yard, make("PointLight2D" if flat else "OmniLight3D", {name = "Light"}), Vector3(0, 5, 0))
	put(yard, of_world("CPUParticles", "Sparks", {emitting = false, one_shot = true, lifetime = 9.0}))
	var way = Curve2D.new() if flat else Curve3D.new()
	for i in 3:
		way.add_point(Vector2(i * 40, i * i) if flat else Vector3(i, 0, i * i))
	put(yard, of_world("Path", "Path", {curve = way}))
	put(yard, _region())
	if flat:
		put(yard, make("CanvasModulate", {name = "Shade"}))
		put(yard, _map())
	else:
		var pieces := MeshLibrary.new()
		pieces.create_item(3)
		put(yard, make("GridMap", {name = "Grid", mesh_library = pieces}))
	put(yard, make("AudioStreamPlayer", {name = "Sound", stream = load("res://song.tres")}))
	put(yard, make("AudioStreamPlayer", {name = "Radio", stream = load("res://song.tres"), autoplay = true}))
	put(yard, _bag("Chest"))
	put(yard, make("WorldEnvironment", {name = "World", environment = Environment.new()}))
	put(yard, make(SCDataNode, {name = "Data", data = load("res://data.tres")}))
	# What moves by itself: a fan and a flag always, a puppet when it is told to, another one by its tree.
	for each in ["Clips", "Fan", "Clips2"]:
		put(yard, thing(each + "Puppet"), Vector3(0, 7, 0))
		put(yard, _clips(each))
	put(yard, _tree())
	for each in ["Sprite", "Flag"]:
		put(yard, of_world("AnimatedSprite", each,
				{sprite_frames = _pictures(), autoplay = "idle" if each == "Flag" else ""}))
	_put_screen(put(yard, make("CanvasLayer", {name = "Hud"})))
	for part in yard.get_node("Hud").get_children() + yard.get_children():
		if not part.name in ALWAYS and not named.contains(part.name.trim_suffix("Puppet")):
			part.free()
	keep("yard", yard)


func _put_screen(hud: Node) -> void:
	var controls := {Words = "Label", Line = "LineEdit", Slider = "HSlider", Choice = "OptionButton", Button = "Button",
			Check = "CheckBox", Picture = "TextureRect", Row = "VBoxContainer", Arrow = "Label"}
	for name in controls:
		put(hud, make(controls[name], {name = name}))
	hud.get_node("Picture").texture = load("res://picture.tres")
	var film := make("VideoStreamTheora", {file = "user://film.ogv"})
	put(hud, make("VideoStreamPlayer", {name = "Film", loop = true, stream = film}))
	put(hud, make(SCDialogueBox, {name = "Box"}))


func _bag(name: String) -> Node:
	var stacks: Array[SCItemStack] = []
	for item in ["sword", "potion", "coin"]:
		stacks.append(make(SCItemStack, {item = load("res://%s.tres" % item), how_many = 2}))
	return make(SCInventory, {name = name, starts_with = stacks})


func _clips(name: String) -> Node:
	var library := AnimationLibrary.new()
	for each in [["idle", 0.2, true], ["walk", 5.0, false], ["short", 0.6, false]]:
		var clip: Animation = make("Animation", {length = each[1], loop_mode = 2 * int(each[2])})
		clip.add_track(Animation.TYPE_VALUE)
		clip.track_set_path(0, name + "Puppet:position")
		for i in 2:
			clip.track_insert_key(0, each[1] * i, (Vector2(i, 0) * PIXELS if flat else Vector3(i, 0, 0)) * each[1])
		library.add_animation(each[0], clip)
	var player: AnimationPlayer = make("AnimationPlayer", {name = name, autoplay = "idle" if name == "Fan" else ""})
	player.add_animation_library("", library)
	return player


func _tree() -> Node:
	var ways := AnimationNodeStateMachine.new()
	for name in ["idle", "walk"]:
		ways.add_node(name, make("AnimationNodeAnimation", {animation = name}))
	for way in [["Start", "idle", 2], ["idle", "walk", 1]]:
		ways.add_transition(way[0], way[1], make("AnimationNodeStateMachineTransition", {advance_mode = way[2]}))
	var all := AnimationNodeBlendTree.new()
	all.add_node("StateMachine", ways)
	all.add_node("Speed", AnimationNodeTimeScale.new())
	all.connect_node("Speed", 0, "StateMachine")
	all.connect_node("output", 0, "Speed")
	return make("AnimationTree", {name = "Tree", tree_root = all, anim_player = ^"../Clips2"})


func _pictures() -> SpriteFrames:
	var made := SpriteFrames.new()
	for name in ["idle", "walk"]:
		made.add_animation(name)
		made.set_animation_speed(name, 10)
		made.set_animation_loop(name, name == "idle")
		for i in 30:
			made.add_frame(name, load("res://picture.tres"))
	return made


func _map() -> Node:
	var tiles := TileSet.new()
	tiles.add_physics_layer()
	tiles.add_custom_data_layer()
	tiles.set_custom_data_layer_name(0, "solid")
	tiles.add_terrain_set()
	tiles.add_terrain(0)
	var sheet: TileSetAtlasSource = make("TileSetAtlasSource", {texture = load("res://picture2.tres")})
	tiles.add_source(sheet, 0)
	sheet.create_tile(Vector2i.ZERO)
	var tile := sheet.get_tile_data(Vector2i.ZERO, 0)
	tile.terrain_set = 0
	tile.terrain = 0
	var layer: TileMapLayer = make("TileMapLayer", {name = "Map", tile_set = tiles})
	for i in 25:
		layer.set_cell(Vector2i(i % 5, i / 5), 0, Vector2i.ZERO)
	return layer


func _region() -> Node:
	var mesh = NavigationPolygon.new() if flat else NavigationMesh.new()
	var corners := [Vector2(-200, -200), Vector2(200, -200), Vector2(200, 200), Vector2(-200, 200)] if flat else \
			[Vector3(-9, 0, -9), Vector3(9, 0, -9), Vector3(9, 0, 9), Vector3(-9, 0, 9)]
	mesh.vertices = corners
	mesh.add_polygon(PackedInt32Array([0, 1, 2, 3]))
	return of_world("NavigationRegion", "Air", {"navigation_polygon" if flat else "navigation_mesh": mesh})
