# What the project's scripts know better than the record, as their scene comes again and they begin anew in it: what they show in _ready of
# the present gold, of options, and of the story. See "Does a script's _ready count" in src/README.md.
extends RefCounted

const KeptByScripts := preload("tallowmere_kept_by_scripts.gd")
const OwnState := preload("tallowmere_own_state.gd")
const SceneBeginning := preload("tallowmere_scene_beginning.gd")
const SceneNodes := preload("tallowmere_scene_nodes.gd")
const SceneOrigins := preload("tallowmere_scene_origins.gd")
const Visit := preload("tallowmere_visit.gd")

# What players choose, and the signal that tells of it.
const CHOICES := {&"value": &"value_changed", &"button_pressed": &"toggled", &"selected": &"item_selected", &"color": &"color_changed"}
# What scripts show of what they know from outside of the scene.
const SHOWN := [&"visible", &"disabled", &"modulate", &"self_modulate", &"texture", &"color"]
# By what they see it.
const MARKS := [&"modulate", &"self_modulate", &"color", &"texture"]

var _scene: Node
var _record: Dictionary
# Path -> node in the scene.
var _nodes: Dictionary
var _origins: SceneOrigins
var _is_loaded: bool
var _number := RegEx.create_from_string("\\d+")
# Three hearts, or stars.
var _row := RegEx.create_from_string("(\\S)(?:\\s*\\1)+")
# Those that scripts write wrongly in _ready, since they have them again only later.
var _numbers_back: Array
# Those that they keep in metadata and machines, and know in _ready.
var _numbers_kept: Array
# [then, now] for each variable of scripts. As keys.
var _numbers_changed := {}


func _init(scene: Node, record: Dictionary, nodes: Dictionary, origins: SceneOrigins, is_loaded: bool) -> void:
	_scene = scene
	_record = record
	_nodes = nodes
	_origins = origins
	_is_loaded = is_loaded
	# Behind a door, the health on the screen is that of a hero who comes from elsewhere.
	_numbers_back = _numbers_of_levels() + (_numbers_set_by_machines() if is_loaded else [])
	_numbers_kept = _numbers_kept_by_scripts()
	var numbers := KeptByScripts.numbers_in(scene) if record.numbers else {}
	for variable in numbers:
		_numbers_changed[[record.numbers.get(variable), numbers[variable]]] = true


# What scripts have done as their scene began anew. The gold on the screen is what the player has now, and so are his options: a
# script that hears of one that is set would keep it. Which parts of a hero run was said before he came into the tree.
func of(path: String, node: Node, fresh: Node, about: Dictionary) -> Dictionary:
	var is_on_screen := node is Control and _lies_on_screen(node)
	var better: Dictionary = SCMachineBase.native_helper(&"differences", [node, fresh]) if is_on_screen and not _is_loaded else {}
	var properties: Dictionary = better.get_or_add("properties", {})
	if is_on_screen and _is_only_moved(node, about.get("properties", {}), fresh):
		properties.erase(&"offset_left")
		properties.erase(&"offset_right")
		properties.erase(&"offset_top")
		properties.erase(&"offset_bottom")
	var looks := SceneBeginning.first_looks_of(node)
	var news := SceneBeginning.news_of(node, fresh, about, _record)
	var unseen := news.duplicate() if _is_loaded else []
	# In a loaded game, scripts may ask whether they have shown it before, and leave it as it is in the file.
	if _is_loaded and is_same(looks.get(&"visible"), fresh.get(&"visible")):
		news.erase(&"visible")
	# In the world, what isn't new is as it was.
	var was_switched: bool = looks.has(&"visible") and looks[&"visible"] != about.get("properties", {}).get(&"visible", fresh.get(&"visible"))
	for look in looks if node is Control else looks.keys().filter(func(each):
			return each in news or (each == &"process_mode" and not was_switched)):
		var then = about.get("properties", {}).get(look, fresh.get(look))
		var first = about.get("first_looks", {}).get(look, fresh.get(look))
		if (_counts(node, look, then, look in news, is_on_screen, is_same(looks[look], fresh.get(look)))
				or (look == &"text" and _is_translated(first, then, node.text, is_on_screen))
				or (is_on_screen and not _is_loaded and look in MARKS and _has_changed_places(path, look))):
			# Many scripts write it a moment later than in _ready.
			properties[look] = node.get(look)
		else:
			properties.erase(look)
	# The first item that scripts add is picked by itself.
	var picks_first: bool = (node is OptionButton and fresh.selected < 0 and looks.get(&"selected") == 0
			and not _numbers_changed.has([about.get("properties", {}).get(&"selected"), 0]))
	if picks_first:
		properties.erase(&"selected")
	for property in CHOICES:
		if (not (picks_first and property == &"selected") and SceneBeginning.is_heard_by_scripts(node, CHOICES[property])
				and (property in news or not property in looks or (_is_loaded and not is_same(looks[property], fresh.get(property))))):
			properties[property] = node.get(property)
	for look in unseen:
		if not properties.has(look):
			SceneBeginning.forget_news(node, look, fresh, about)
	if not _is_loaded:
		properties.merge(_metadata_since(node, about.get("properties", {})), true)
	return better


# Scripts had their metadata before _ready. What they have written over them there, such as that a plant has grown since, they know. But with
# 0, false and the like they mostly begin each time.
static func _metadata_since(node: Node, then: Dictionary) -> Dictionary:
	var since := {}
	for property in then:
		if SceneNodes.is_metadata_of_scripts(property) and node.get(property):
			since[property] = node.get(property)
	return since


# Whether scripts have marked it in place of one beside it, or the other way round: the farmer has his first tool in hand again, and they
# know that.
func _has_changed_places(path: String, look: StringName) -> bool:
	var own := _look_over_time(path, look)
	var around := path.get_base_dir().get_base_dir()
	return not is_same(own[1], own[2]) and _nodes.keys().any(func(other): return (other.get_base_dir().get_base_dir() == around
			and _node_at(other) is Control and _look_over_time(other, look) == [own[0], own[2], own[1]]))


# In the scene's file, as it was left, and as scripts have it now.
func _look_over_time(path: String, look: StringName) -> Array:
	var about: Dictionary = _record.nodes.get(path, {})
	var in_file = SceneBeginning.told_by(_origins.twin_of(path, _nodes[path]).get(look))
	return [in_file, about.get("files", {}).get(look, about.get("properties", {}).get(look, in_file)),
			SceneBeginning.told_by(SceneBeginning.first_looks_of(_nodes[path]).get(look))]


# Whether scripts have said in _ready the same as at `first`, in the language that the player has picked since. Where something else
# was to be read by `then`, they may not say that again.
func _is_translated(first: Variant, then: Variant, now: String, is_on_screen: bool) -> bool:
	return (_record.language != TranslationServer.get_locale() and _without_numbers(then) != _without_numbers(now)
			and (_without_numbers(then) == _without_numbers(first) if is_on_screen else then == first)
			and not _told_one_of(_numbers_back, then, now))


# No camera moves it. In a 3D world, most scripts that show hearts do so without a layer.
func _lies_on_screen(control: Control) -> bool:
	if _scene is Control or SCMachineBase.native_helper(&"lies_in_layer", [control]):
		return true
	var top: Node = control
	while top.get_parent() is CanvasItem:
		top = top.get_parent()
	return top is Control and control.get_viewport() == _scene.get_viewport() and not control.get_viewport().get_camera_2d()


# A card lies where the player has put it. But how long a bar is tells a number.
static func _is_only_moved(control: Control, then: Dictionary, fresh: Node) -> bool:
	var side := func(name): return then.get(name, fresh.get(name))
	return (is_equal_approx(control.offset_right - control.offset_left, side.call(&"offset_right") - side.call(&"offset_left"))
			and is_equal_approx(control.offset_bottom - control.offset_top, side.call(&"offset_bottom") - side.call(&"offset_top")))


# Whether a look that scripts have given a node counts more than the one that it had `then`. `is_new`: it is another one than at first.
# In a loaded game, they may only have dealt the cards anew. `is_as_in_file`: they haven't given it any.
func _counts(node: Node, look: StringName, then: Variant, is_new: bool, is_on_screen: bool, is_as_in_file: bool) -> bool:
	# Scripts outside of the scene know what they show there. But whether a page is open, the player has said.
	if (not _is_loaded and is_on_screen and look in SHOWN and SceneBeginning.is_shown_from_outside(node, _scene)
			and not (look == &"visible" and is_as_in_file and not node is BaseButton and SceneBeginning.has_buttons(node))):
		return true
	# Scripts switch off what waits: the bullets of a pool, which may fly by now, and a hero until the player presses Start.
	if (look == &"process_mode" and (is_on_screen or node.process_mode != Node.PROCESS_MODE_DISABLED
			or not OwnState.runs_by_itself(node, _scene))):
		return true
	# Most bars are set in _ready, and others tell what they told.
	if look == &"value" and is_as_in_file:
		return false
	if (look in [&"text", &"value"] and is_on_screen and (_is_loaded or not is_new)
			and _told_one_of(_numbers_back + (_numbers_kept if is_as_in_file else []), then, node.get(look))):
		return false
	if look == &"text" and is_on_screen and is_as_in_file and _knows_text_alone(node, then):
		return false
	if look == &"text" and node.owner and _without_numbers(node.text) == _without_numbers(then):
		return is_on_screen or (is_new and not _is_loaded)
	# A bar tells a number, too.
	if look == &"value" and not node is Slider:
		return is_on_screen
	# Nobody would show these buttons again, such as those for a customer who has come long ago, and still waits.
	if look == &"visible" and is_on_screen and not _is_loaded and then and not is_new and SceneBeginning.has_buttons(node):
		return false
	# Each thing that was bought in a shop may let the next one be bought.
	if look == &"disabled" and node is BaseButton and not _is_loaded:
		return is_new or not node.disabled
	# Behind a door, they show what the player has by now, such as a key that was used up elsewhere, and hide what they would have
	# hidden soon. But the rooms of a map that were found stay bright.
	if is_on_screen and not _is_loaded and (look in Visit.now.handed_looks.get(node.get_instance_id(), []) if is_as_in_file
			else not look in [&"modulate", &"self_modulate"]):
		return true
	# A pause menu in which the player has saved is shut. But a heart that was lost stays so.
	if look == &"visible" and is_on_screen:
		return is_new or (_is_loaded and then and not _record.outside.has("effects") and _runs_in_pauses(node)
				and SceneBeginning.has_buttons(node))
	return is_new and not _is_loaded and (is_on_screen or look != &"text" or not Visit.now.are_dice_thrown)


# Such as the cells of a sudoku, or a score that no script keeps. Where one did, it begins anew, or knows what is so by now.
func _knows_text_alone(control: Control, then: Variant) -> bool:
	if control.text != SceneBeginning.first_looks_of(control).text:
		return false
	var told := _numbers_in(then)
	var tells := _numbers_in(control.text)
	return told.size() != tells.size() or not range(told.size()).any(func(i):
		return told[i] != tells[i] and _numbers_changed.has([told[i], tells[i]]))


func _without_numbers(text: Variant) -> String:
	return _row.sub(_number.sub(str(text), "", true), "$1", true)


# Whether the text told one of the numbers `then` where it tells another one `now`. In "2 of 3", the 3 says nothing.
func _told_one_of(numbers: Array, then: Variant, now: Variant) -> bool:
	var told := _numbers_in(then)
	var tells := _numbers_in(now)
	return range(told.size()).any(func(i): return told[i] in numbers and (i >= tells.size() or told[i] != tells[i]))


func _numbers_in(text: Variant) -> Array:
	return _number.search_all(str(text)).map(func(found): return found.get_string().to_int())


# Scripts begin with the first level, and then the one that was played comes back in its place.
func _numbers_of_levels() -> Array:
	var numbers := []
	# Others are only of a class, such as Node2D.
	for level in SceneBeginning.next_ones_in(_record).filter(func(made): return made.begins_with("res://")):
		numbers += _numbers_in(level.get_file())
	return numbers


func _numbers_set_by_machines() -> Array:
	var numbers := []
	for about in _record.nodes.values():
		var properties: Dictionary = about.get("properties", {})
		for variable in properties.get(&"metadata/tallowmere_set_variables", []):
			_add_number(properties.get(variable), numbers)
	return numbers


# A machine still has most of its values as they were designed, such as how much an enemy bears. Nobody has counted those.
func _numbers_kept_by_scripts() -> Array:
	var numbers := []
	for path in _record.nodes:
		var properties: Dictionary = _record.nodes.get(path, {}).get("properties", {})
		for property in properties:
			if SceneNodes.is_metadata_of_scripts(property):
				_add_number(properties[property], numbers)
		var machine := _node_at(path) as SCMachine
		var values: Dictionary = _record.nodes.get(path, {}).get("values", {}) if machine else {}
		for variable in machine.variables if machine else []:
			if not is_same(values.get(variable.name), variable.default_value):
				_add_number(values.get(variable.name), numbers)
	return numbers


static func _add_number(value: Variant, numbers: Array) -> void:
	if typeof(value) in [TYPE_INT, TYPE_FLOAT]:
		numbers.append(int(value))


static func _runs_in_pauses(node: Node) -> bool:
	while node and node.process_mode == Node.PROCESS_MODE_INHERIT:
		node = node.get_parent()
	return node and node.process_mode in [Node.PROCESS_MODE_ALWAYS, Node.PROCESS_MODE_WHEN_PAUSED]


# Null for a node that is gone.
func _node_at(path: String) -> Node:
	var node = _nodes.get(path)
	return node if is_instance_valid(node) else null
