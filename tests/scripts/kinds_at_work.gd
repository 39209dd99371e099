# Every kind of action with settings that make it do its main job in the yard (yard.gd): one play for each row.
#
# A text stands for a thing of the yard where a path is asked for ("" is the actor), and for a file where a resource is.
# Lengths and places are metres. A list with a kind's name in front is a condition or an action. What a kind stores goes
# into variables of its own. Four words belong to the play and are no settings:
#   only     2 or 3: plays in that many dimensions only
#   before   actions that come first in the same state
#   with     things of the yard that it finds by itself
#   hands    what the player holds while the state lasts: a key's letter, or "click"
extends RefCounted

const QUEST := [["StartQuest", {quest = "quest"}]]
const BAG := {bag_path = "Actor/Bag", item = "coin"}
const HUM := [["PlaySound", {stream = "song"}]]

# What rightly differs: the kinds (of some only one of their rows) -> when and why. "loaded" and "returned" also stand
# for what comes later.
const RIGHTLY := {
	"CopyFolder": ["", "takes its time by the clock on the wall"],
	# Nothing of it can be seen
	"Assert CancelDelayedEvents ChangeTextInFile DrawDebug EnableMachine GetEventData GoToPreviousState GoToState":
			["does nothing", "nothing that could be looked at"],
	"NewRun Print RunWhenUnfocused SendEvent2 SetMouseMode StopSound2 UnequipItem Wait WriteFile":
			["does nothing", "nothing that could be looked at"],
	"CameraShake Drag Flicker InputCombo Interaction Jump2 LookForTarget Pinch Punch Recoil SetVelocity StrafeAround":
			["does nothing", "over by then, or too little to tell"],
	"TouchGesture WallCling WeaponSway": ["does nothing", "over by then, or too little to tell"],
	"TakeScreenshot TextToSpeech Vibrate WarpMouse": ["does nothing", "needs a screen, a voice or a gamepad"],
	# No part of a saved scene
	"SetVolume3 Mute1 SetUiScale SetLanguage DisplaySettings": ["undone", "options of the player"],
	"FadeScreen": ["loaded, returned, undone", "the screen is uncovered"],
	"StartQuest AbandonQuest CompleteQuest FailQuest TrackQuest": ["undone", "quests are saved with the game"],
	"GetFocus GrabFocus": ["undone", "whoever has the focus by now keeps it"],
	# Begins anew
	"PauseGame": ["loaded, returned", "whoever has paused the game begins anew, and nothing is paused then"],
	"SetText2 StartDialogue": ["loaded, returned", "words are told anew"],
	"EventOnInput VirtualJoystick": ["loaded, returned", "a press begins anew"],
	"GridPath KeepDistance": ["loaded, returned", "the way is chosen anew from where it stands"],
	"Chase Flee GetContact NavigateTo Patrol":
			["returned:", "what touches, and where ways lead, is known from the first physics frame on"],
	# Isn't kept
	"BulletPattern": ["loaded, returned", "bullets are gone"],
	"Freeze3 SetMaterial2": ["loaded, returned", "what is changed for some seconds ends"],
	"Instantiate3": ["loaded, returned", "who was announced is there at once"],
	"RebindInput2": ["loaded, returned", "the key that it waited for has come"],
	"LeaveMarks": ["returned, undone", "marks go by themselves"],
	# Never the same
	"Wander CameraShake2 Punch2 Flicker1": ["loaded, returned", "chance"],
	"Swing": ["loaded, returned", "a pendulum shows each frame of difference"],
}

# These end the game or the scene, or start what is no part of the game. The last two are of other tests.
const NOT_PLAYED := ["ChangeScene", "ChooseFolder", "QuitGame", "RunProgram", "Sample", "SampleTurn"]

const ROWS := {
	# Quests and items
	AbandonQuest = [{quest = "quest", before = QUEST}],
	CompleteQuest = [{quest = "quest", before = QUEST}],
	FailQuest = [{quest = "quest", before = QUEST}],
	StartQuest = [{quest = "quest"}],
	TrackQuest = [{quest = "quest", before = QUEST}],
	AddItem = [BAG],
	CountItem = [BAG],
	RemoveItem = [BAG],
	DropItem = [{bag_path = "Actor/Bag", item = "coin", pickup_scene = "sack", store_pickup_in = "sack"}],
	SortInventory = [{bag_path = "Actor/Bag"}],
	MoveItem = [{from_path = "Actor/Bag", to_path = "Chest", item = "coin"}],
	GiveItem = [{item = "sword"}],
	EquipItem = [{worn_path = "Actor/Worn", from_path = "Actor/Bag", item = "sword"}],
	UnequipItem = [
		{worn_path = "Actor/Worn", to_path = "Actor/Bag", slot = "Hand",
				before = [["EquipItem", {worn_path = "Actor/Worn", from_path = "Actor/Bag", item = "sword"}]]}],
	UseItem = [{bag_path = "Actor/Bag", item = "potion"}],
	ShowItem = [{item = "sword", picture_path = "Hud/Picture", name_path = "Hud/Words"}],
	DropLoot = [{items = ["coin"], item_chance = 100.0, gold_least = 5, gold_most = 5, drops_what_it_carries = false}],
	OfferItem = [{items = ["coin"]}],
	PickItem = [{items = ["coin"]}],
	# Nodes
	AddNode = [{type = "Marker", parent_path = "Lamp", node_name = "New"}],
	CallMethod = [{node_path = "Lamp", method = "hide"}],
	CallStaticMethod = [{class_or_singleton = "OS", method_name = "get_name"}],
	Duplicate = [{node_path = "Lamp", offset = Vector3(1, 0, 0)}],
	Carry = [
		{node_path = "Crate", carried_by_path = "Actor/Hand"},
		{node_path = "Crate", carried_by_path = "Actor/Hand", change = 2,
				before = [["Carry", {node_path = "Crate", carried_by_path = "Actor/Hand"}]]}],
	EmitSignal = [
		{node_path = "Hud/Button", signal_name = "pressed", before = [
				["EventOnSignal", {node_path = "Hud/Button", signal_name = "pressed", event_name = "heard"}]]}],
	EnableNode = [{node_path = "Foe"}, {node_path = "Ball"}],
	FindChild = [{node_name = "Lamp"}],
	GetChildren = [{node_path = "Foe"}],
	GetParent = [{node_path = "Lamp"}],
	Group = [{change = 0, group = "new", node_path = "Lamp"}, {change = 2, group = "enemies"}],
	GroupSwitch = [{node_path = "Foe", groups = ["enemies"], events = ["foe"]}],
	Instantiate = [
		{scene = "mark", offset = Vector3(1, 0, 0)},
		{scene = "mark", every_seconds = 0.4},
		{scene = "sack", warning_scene = "mark", warning_seconds = 1.45}],
	BulletPattern = [
		{scene = "bolt", aim = 3, angle = -45.0, hits_group = "enemies"},
		{scene = "bolt", aim = 3, angle = -90.0, every_seconds = 0.4, hits_group = "enemies"}],
	ProceduralPlacement = [
		{scene_path = "res://mark.tscn", area_path = "Zone", parent_path = "Lamp", count = 5,
				placement_seed = 3, only = 2},
		{scene_path = "res://mark.tscn", area_path = "Zone", parent_path = "Lamp", count = 5,
				placement_seed = 3, only = 3}],
	QueueFree = [{node_path = "Lamp"}, {node_path = "Lamp", delay = 0.5}],
	Reparent = [{node_path = "Lamp", new_parent_path = "Actor"}],
	SetProcessMode = [{node_path = "Foe", process_mode = 4}],
	SetVisible = [
		{node_path = "Lamp", what = 1},
		{node_path = "Lamp", what = 1, fade_seconds = 0.5},
		{node_path = "Hud/Button", what = 1}],
	SetProperty = [{node_path = "Lamp", property = "visible", value = false}],
	GetProperty = [{node_path = "Lamp", property = "visible"}],
	TweenProperty = [
		{node_path = "Lamp", property = "position", to = Vector3(2, 2, 0), duration = 1.5},
		{node_path = "Lamp", property = "position", to = Vector3(1, 0, 0), relative = true}],
	# Bodies
	ApplyForce = [
		{node_path = "Ball", force = Vector3(-2, 5, 0)},
		{node_path = "Ball", kind = 0, force = Vector3(-11, 0, 0), run_mode = 1, only = 3},
		{node_path = "Ball", kind = 0, force = Vector3(-32, 0, 0), run_mode = 1, only = 2}],
	Freeze = [{node_path = "Ball"}, {node_path = "Ball", change = 2}, {node_path = "Ball", for_seconds = 1.45}],
	Explosion = [{center_path = "Lamp", group = "enemies"}],
	SetBodyProperties = [{node_path = "Ball", value = 5.0}, {node_path = "Ball", property = 3, value = 0.5}],
	SetCollision = [{node_path = "Wall"}, {node_path = "Ball", change = 2, layers = 4}],
	SetVelocity = [{node_path = "Ball", velocity = Vector3(-1, 0, 0)}],
	SetGravity = [{node_path = "Ball", change = 0, strength = 2.0}, {change = 1}],
	SetJoint = [{joint_path = "Joint", node_a_path = "Ball", node_b_path = "Crate"}],
	GetVelocity = [{node_path = "Ball"}],
	GetContact = [{node_path = "Ball"}],
	EventOnCollision = [
		{node_path = "Zone", when = 1, event_name = "gone",
				before = [["MoveTo", {node_path = "Swimmer", to = Vector3(-10, 9, 0), duration = 0.5}]]}],
	GetLastCollision = [{before = [["MoveCharacter", {direction = Vector2(1, 0)}]]}],
	GetOverlapping = [{area_path = "Zone"}, {area_path = "Actor/Around"}],
	Raycast = [{from_path = "Lamp", distance = 9.0, hit_event = "hit", miss_event = "miss"}],
	RaycastAll = [{from_path = "Lamp", distance = 9.0, hit_event = "hit"}],
	ShapeCast = [{from_path = "Lamp", distance = 9.0, hit_event = "hit"}],
	GetWaterDepth = [{node_path = "Swimmer", water_path = "Zone"}],
	# Walking
	MoveCharacter = [{direction = Vector2(1, 0)}, {heading = 1, toward_path = "Foe", arrived_event = "there"}],
	Jump = [{before = [["MoveCharacter", {}]]}, {}],
	Dash = [{way = 2, direction = Vector2(-1, 0)}],
	Drive = [{hands = "W"}],
	Crouch = [{crouched_height = 0.6}],
	StepUp = [{before = [["MoveCharacter", {direction = Vector2(1, 0)}]]}],
	LedgeGrab = [{no_ledge_event = "none"}],
	Swim = [{body_path = "Swimmer", water_path = "Zone", entered_event = "in"}],
	Swing = [{point_path = "Lamp", rope_length = 2.0, direction = Vector2(1, 0)}],
	WallCling = [{clinging_event = "on"}],
	Chase = [{target_variable = "target"}],
	Flee = [{target_variable = "target"}],
	KeepApart = [{personal_space = 6.0}],
	KeepDistance = [{target_variable = "target"}],
	StrafeAround = [{target_variable = "target", way = 1}],
	Patrol = [{points = ["Wall", "Lamp"]}],
	Wander = [{pause_for = 0.0, random_extra_pause = 0.0}],
	TakeCover = [{with = "Wall", target_variable = "target"}],
	SearchLastKnown = [{}],
	LookForTarget = [{look_for = "enemies"}],
	AlertAllies = [{target_variable = "target", event_name = "go"}],
	Interaction = [{reach = 6.0, hands = "E"}],
	MakeNoise = [{heard_event = "go"}],
	NavigateTo = [{to_node_path = "Foe"}],
	GetNavigationPoint = [{pick = 1, near = Vector3(1, 0, 0)}],
	GridPath = [
		{layer_path = "Map", node_path = "Shiny", to_cell = Vector2(4, 4), solid = 1, data_name = "solid", only = 2}],
	Attack = [{aim_at_variable = "target", unarmed_reach = 4.0}],
	Hurt = [{target_path = "Foe"}],
	Heal = [{target_path = "Foe", before = [["Hurt", {target_path = "Foe", damage = 5.0, knockback = 0.0}]]}],
	# Motion
	MoveTo = [
		{node_path = "Lamp", to = Vector3(2, 2, 0), duration = 1.5, smooth = false},
		{node_path = "Lamp", to = Vector3(1, 0, 0), relative = true, duration = 0.5}],
	RotateTo = [
		{node_path = "Lamp", angle = 80.0, turn = 80.0, duration = 1.5},
		{node_path = "Lamp", angle = 30.0, turn = 30.0, relative = true, duration = 0.5}],
	ScaleTo = [{node_path = "Lamp", to = Vector3(2, 3, 2), smooth = false}],
	Translate = [
		{node_path = "Lamp", speed = 1.0},
		{node_path = "Lamp", way = 1, direction = Vector2(0, 1), speed = 1.0}],
	Rotate = [{node_path = "Lamp"}],
	LookAt = [
		{node_path = "Lamp", look_at_path = "Foe"},
		{node_path = "Lamp", look_at_path = "Ball", turn_speed = 90.0}],
	FollowPath = [{node_path = "Lamp", path_path = "Path", speed = 1.0}],
	PathProgress = [{node_path = "Lamp", path_path = "Path"}],
	Punch = [{node_path = "Lamp"}, {node_path = "Lamp", duration = 2.0}],
	ToGlobal = [{node_path = "Lamp", local_point = Vector3(1, 0, 0)}],
	ToLocal = [{node_path = "Lamp", global_point = Vector3(1, 0, 0)}],
	# Cameras
	CameraFollow = [{camera_path = "Camera", follow_path = "Foe"}],
	CameraLimits = [{camera_path = "Camera", area_path = "Map", only = 2}],
	CameraShake = [
		{camera_path = "Camera"},
		{camera_path = "Camera", seconds = 1.45}],
	CameraZoom = [{camera_path = "Camera"}, {camera_path = "Camera", duration = 0.0}],
	FadeScreen = [{fade_seconds = 0.5}, {fade = 1, fade_seconds = 2.5}],
	GetCurrentCamera = [{with = "Camera"}],
	HeadBob = [{only = 3, node_path = "Actor/Picture", before = [["MoveCharacter", {direction = Vector2(1, 0)}]]}],
	Recoil = [{node_path = "Camera", settle_seconds = 1.5, only = 3}],
	SwitchCamera = [{camera_path = "Camera2"}],
	WeaponSway = [{node_path = "Actor/Picture", only = 3}],
	OrbitCamera = [{camera_path = "Camera", only = 3}],
	MouseLook = [{node_path = "Lamp", head_path = "Lamp", only = 3}],
	WorldToScreen = [{with = "Camera", node_path = "Lamp"}],
	ScreenToWorld = [{screen_point = Vector2(100, 100)}],
	Pinch = [{camera_path = "Camera"}],
	# Animation
	PlayAnimation = [
		{player_path = "Clips", animation_name = "walk"},
		{player_path = "Clips", animation_name = "short", loops = true},
		{player_path = "Clips", animation_name = "short"}],
	AnimationEvent = [
		{player_path = "Clips", animation_name = "walk", at = 0.4, event_name = "step",
				before = [["PlayAnimation", {player_path = "Clips", animation_name = "walk"}]]}],
	SeekAnimation = [
		{player_path = "Clips", animation_name = "walk", seconds = 1.0},
		{player_path = "Clips", animation_name = "walk", seconds = 1.0, pause = true}],
	StopAnimation = [{player_path = "Fan"}, {player_path = "Fan", mode = 1}],
	SetAnimationSpeed = [{node_path = "Fan", speed_scale = 0.2}],
	TravelTo = [{with = "Clips2", tree_path = "Tree", animation_state = "walk"}],
	SetTreeParameter = [{with = "Clips2", tree_path = "Tree", parameter = "Speed/scale", value = 0.3}],
	PlaySpriteAnimation = [{sprite_path = "Sprite", animation_name = "walk"}],
	StopSpriteAnimation = [
		{sprite_path = "Flag"},
		{sprite_path = "Flag", mode = 4, animation_name = "walk", frame = 2}],
	FlipSprite = [{sprite_path = "Sprite", how = 2}],
	PlayVideo = [{player_path = "Hud/Film"}],
	# Sound
	PlaySound = [{stream = "song"}, {player_path = "Sound"}],
	PlayRandomSound = [{sounds = ["song"]}],
	PlaySoundAtPosition = [{stream = "song", at_path = "Lamp"}],
	StopSound = [{player_path = "Radio"}, {before = HUM}],
	PauseSound = [{what = 1, player_path = "Radio"}, {what = 2, before = HUM}, {}],
	PlayMusic = [{music = "other_song"}],
	StopMusic = [{fade_seconds = 0.0}, {fade_seconds = 0.5}],
	Mute = [{bus = "Master"}, {what = 1, player_path = "Radio"}, {what = 2}],
	SetBusEffect = [{mode = 1}],
	SetPitch = [{player_path = "Radio", pitch = 0.5}, {what = 1, pitch = 0.5}, {pitch = 0.5, before = HUM}],
	SetSoundLoop = [
		{player_path = "Sound", loop = false, before = [["PlaySound", {player_path = "Sound"}]]},
		{loop = false, before = HUM}],
	SetVolume = [
		{what = 0, player_path = "Radio", volume_db = -9.0},
		{volume_db = -9.0},
		{what = 2, volume_db = -9.0},
		{what = 0, volume_db = -9.0, before = HUM}],
	TextToSpeech = [{}],
	# The look of things
	EmitParticles = [{particles_path = "Sparks"}],
	Flicker = [{node_path = "Lamp"}],
	LeaveMarks = [{before = [["MoveCharacter", {direction = Vector2(-1, 0)}]], only = 3}],
	ScreenEffect = [{amount = 0.2, with = "World"}, {effect = 3, tint = Color.RED, only = 2, with = "Shade"}],
	SetBackgroundColor = [{color = Color.RED}, {color = Color.RED, over_seconds = 0.5}],
	SetEnvironment = [
		{fog_density = 0.1, only = 3, with = "World"},
		{property = 5, color = Color.RED, only = 3, with = "World"}],
	SetLight = [
		{light_path = "Light", enabled = 1},
		{light_path = "Light", property = 2, energy = 3.0, duration = 0.5}],
	SetMaterial = [
		{node_path = "Lamp", material = "other", only = 3},
		{node_path = "Lamp", material = "other", for_seconds = 1.45, only = 3},
		{node_path = "Lamp", material = "glow", only = 2}],
	SetMaterialColor = [{node_path = "Lamp", only = 3}],
	SetMaterialTexture = [
		{node_path = "Lamp", albedo_texture = "picture", only = 3},
		{node_path = "Lamp", property = 2, only = 3}],
	SetModulate = [{node_path = "Hud/Picture"}, {node_path = "Sprite", duration = 0.5}],
	SetShaderParameter = [{node_path = "Shiny", shader_value = "amount", value = 0.3}],
	SetTexture = [{node_path = "Hud/Picture", picture = "picture2"}],
	RandomColor = [{}],
	SampleGradient = [{}],
	GetColorComponents = [{color = Color.RED}],
	SetColorComponents = [{variable_name = "colour", a = 0.5}],
	# The interface
	GetFocus = [{before = [["GrabFocus", {node_path = "Hud/Button"}]]}],
	GrabFocus = [{node_path = "Hud/Button"}],
	GetText = [{node_path = "Hud/Words"}],
	SetText = [
		{node_path = "Hud/Words", text = "n {n}"},
		{node_path = "Hud/Words", text = "some long words to read", reveal_seconds = 1.5}],
	GetValue = [{node_path = "Hud/Slider"}],
	SetValue = [{node_path = "Hud/Slider", value = 7.0}],
	OptionButton = [{node_path = "Hud/Choice", items = ["three"]}],
	SetDisabled = [{node_path = "Hud/Button"}],
	ToggleButton = [{node_path = "Hud/Check", mode = 1}],
	ShowChoices = [{box_path = "Hud/Row", choices = ["yes", "no"], events = ["yes", "no"]}],
	StartDialogue = [{conversation = "talk", box_path = "Hud/Box"}],
	OffScreenIndicator = [{marker_path = "Hud/Arrow", target_path = "Far"}],
	SetUiScale = [{}],
	SetLanguage = [{language = "fr"}],
	# Input
	ClickToMove = [{hands = "click"}],
	DeviceMotion = [{}],
	Drag = [{node_path = "Lamp", from_anywhere = true, hands = "click"}],
	EventOnInput = [{input_action = "Key: D", event_name = "key", hands = "D"}],
	EventOnSignal = [
		{node_path = "Clips", signal_name = "animation_finished", event_name = "over",
				before = [["PlayAnimation", {player_path = "Clips", animation_name = "short"}]]}],
	GetActionStrength = [{input_action = "Key: D", hands = "D"}],
	GetInputVector = [{left_action = "Key: A", right_action = "Key: D", hands = "D"}],
	InputCombo = [{inputs = ["Key: D"], event_name = "combo", hands = "D"}],
	JoypadConnected = [{}],
	LastDevice = [{hands = "D"}],
	MouseMotion = [{}],
	MousePick = [{with = "Camera"}],
	MousePosition = [{}],
	RebindInput = [{input_action = "ui_accept", change = 1}, {input_action = "ui_accept", hands = "D"}],
	SetMouseMode = [{mode = 1}],
	TouchCount = [{hands = "click"}],
	TouchGesture = [{long_press_event = "long", hands = "click"}],
	Vibrate = [{}],
	VirtualJoystick = [{hands = "click"}],
	WarpMouse = [{where = 2}],
	# Values
	Array = [{item = 7}],
	Dictionary = [{entry = "b", value = 2}],
	BoolOperator = [{first = true, second = true}],
	Clamp = [{variable_name = "n", maximum = 2.0}],
	Expression = [{formula = "n * 2 + 1"}],
	FormatString = [{text = "n {n}"}],
	FormatTime = [{seconds_variable = "n"}],
	Math = [{first_variable = "n"}, {first_variable = "n", store_in = "n", per_second = true, run_mode = 1}],
	RandomNumber = [{}],
	RandomSeed = [{pick = 1}],
	RandomVector = [{}],
	SetVariable = [
		{variable_name = "n", value = 9},
		{variable_name = "n", operation = 1, per_second = true, run_mode = 1}],
	SetVectorComponents = [{variable_name = "place", x = 2.0}],
	GetVectorComponents = [{from_node = "Lamp"}],
	String = [{string = "abc"}],
	StringToNumber = [{text = "12"}],
	Vector = [{first = Vector3(1, 0, 0), second = Vector3(0, 1, 0)}],
	EaseVariable = [{variable_name = "n", to = 9.0, seconds = 1.45}],
	EaseAlongCurve = [{variable_name = "n", to = 9.0, seconds = 1.45}],
	ModifyStat = [
		{variable_name = "n", amount = 2.0, source = "ring"},
		{variable_name = "n", amount = 2.0, source = "ring", for_seconds = 1.45}],
	Stamina = [{}],
	Timer = [{seconds = 1.45}],
	HighScoreTable = [{player_name = "Bo", score = 5.0}],
	FindRow = [{table = "table", row_name = "row"}],
	GetData = [{from = 0, data = "data", field = "damage"}],
	SetData = [{node_path = "Data", field = "damage", value = 4.0}],
	# Flow
	Wait = [{seconds = 1.45}, {seconds = 0.5}],
	SendEvent = [{event_name = "go", reach = 1, to_group = "enemies"}, {event_name = "x", delay = 1.45}],
	NextFrameEvent = [{event_name = "next"}],
	CancelDelayedEvents = [{before = [["SendEvent", {event_name = "x", delay = 0.7}]]}],
	RandomEvent = [{events = ["a"], weights = [1.0]}],
	Check = [
		{condition = ["Variable", {variable_name = "n", value = 5.0}], true_event = "yes", false_event = "no",
				run_mode = 1}],
	Assert = [{condition = ["Variable", {variable_name = "n", value = 5.0}]}],
	Switch = [{variable_name = "n", cases = ["5"], events = ["five"]}],
	ForEach = [{}],
	Repeat = [{}],
	Sequence = [{events = ["a", "b"]}],
	RunTemplate = [{template = "inner"}],
	Print = [{}],
	DrawDebug = [{duration = 0.2}],
	GoToState = [{state_name = "Other"}],
	GoToPreviousState = [{}],
	GetEventData = [{event_name = "begin"}],
	GetLastEvent = [{}],
	GetPreviousState = [{}],
	GetState = [{machine_path = "Foe/Machine"}],
	ForwardEvents = [{machine_path = "Foe/Machine", before = [["SendEvent", {event_name = "go", delay = 0.3}]]}],
	EnableMachine = [{machine_path = "Foe/Machine", what = 3}, {machine_path = "Foe/Machine", what = 1}],
	MachineVariable = [
		{machine_path = "Foe/Machine", their_variable = "health", my_variable = "n"},
		{machine_path = "Foe/Machine", their_variable = "health", direction = 2, my_variable = "n"}],
	# The game
	PauseGame = [{}],
	SetTimeScale = [{time_scale = 0.5}, {time_scale = 0.5, restore_on_exit = false}],
	GetTime = [{what = 2}],
	GetScene = [{}],
	GetScreenSize = [{}],
	DisplaySettings = [{max_fps = 30}],
	ScreenSettings = [{change = 4}],
	ScreenOrientation = [{}],
	RunWhenUnfocused = [{}],
	System = [{ask = 4}],
	SaveGame = [{variables = ["n"]}],
	TakeScreenshot = [{add_date_and_time = false}],
	NewRun = [{}],
	# Tiles
	GetCell = [{layer_path = "Map", cell_offset = Vector2i(1, 2), only = 2}],
	SetCell = [
		{layer_path = "Map", cell_offset = Vector2i(9, 2), only = 2},
		{layer_path = "Map", cell_offset = Vector2i(1, 2), erase = true, only = 2}],
	PaintTerrain = [{layer_path = "Map", cell_offset = Vector2i(9, 2), only = 2}],
	GridMapCell = [{grid_path = "Grid", piece = 3, only = 3}],
	BuildDungeon = [
		{start_room = "mark", fight_rooms = ["mark"], fight_room_count = 2, boss_room = "mark", parent_path = "Lamp",
				floor_seed = 3, only = 2}],
	# Files
	WriteFile = [{text = "x"}],
	ReadFile = [{file = "notes.txt", before = [["WriteFile", {text = "x"}]]}],
	ChangeTextInFile = [{file = "notes.txt", find = "x", replace_with = "y", before = [["WriteFile", {text = "x"}]]}],
	CopyFolder = [{from = "res://addons/tallowmere/runtime", to = "user://copy"}],
	MoveToBin = [{path = "user://nothing", failed_event = "no"}],
}
