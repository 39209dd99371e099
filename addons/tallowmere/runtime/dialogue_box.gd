## Shows dialogues on the screen: who speaks, what they say a letter at a time, and the player's answers.
##
## To give it your own look, put nodes called Speaker (a Label), Portrait (a TextureRect), Words (a RichTextLabel) and Answers
## (a VBoxContainer) anywhere inside. What is missing is made, and stands in the column that the others are in.
class_name SCDialogueBox
extends PanelContainer

## The player has read a line to its end and goes on.
signal moved_on
## The answer at this place, from 0, was picked.
signal answered(index: int)
## Another dialogue needs the box.
signal taken_over
## A dialogue has left the box, and the next one can have it.
signal given_back

const Keys := preload("res://addons/tallowmere/runtime/tallowmere_input.gd")
const Presses := preload("res://addons/tallowmere/runtime/tallowmere_presses.gd")

# From the top down.
const PARTS := ["Portrait", "Speaker", "Words", "Answers"]

# Who presses twice to see all of a line hasn't read the answers yet.
const SECONDS_TO_READ := 0.3

## How fast the words appear. 0 shows them all at once.
@export var letters_per_second := 40.0

var _talking := false
var _offers := PackedStringArray()
# What comes after the line, from the press that ends it; and the frames in which that press is new.
var _next := Callable()
var _pressed_in: Vector2i
# Runs from a press that has shown the rest of the words.
var _reading: SceneTreeTimer
# What had the focus as the talk began.
var _selected_before: Control
var _speaker: Label
var _portrait: TextureRect
var _words: RichTextLabel
var _answers: Container
# The room in a column for what the designer has laid out without one.
var _own_look: Control


# Before anything in the scene is ready: a machine that a script asks something then may talk already.
func _enter_tree() -> void:
	_portrait = _part("Portrait", TextureRect)
	_speaker = _part("Speaker", Label)
	_words = _part("Words", RichTextLabel)
	_answers = _part("Answers", VBoxContainer)
	_words.mouse_filter = MOUSE_FILTER_IGNORE


func _ready() -> void:
	Keys.let_pads_accept()
	if grow_vertical == GROW_DIRECTION_END and _is_in_lower_half():
		# Below, the answers would be out of the screen.
		grow_vertical = GROW_DIRECTION_BEGIN
	if not _talking:
		hide()


## Whether somebody talks in it just now.
func is_talking() -> bool:
	return _talking


## Shows a line with who says it, their picture and the answers to choose from.
func show_line(speaker: String, words: String, portrait: Texture2D, answers: PackedStringArray, _actor: Variant) -> void:
	if not _talking:
		_note_selected()
		# The state that talks may also show answers of its own.
		_note_selected.call_deferred()
	_talking = true
	_next = Callable()
	_offers = answers
	_take_away_answers()
	_speaker.text = speaker
	_speaker.visible = not speaker.is_empty()
	_portrait.texture = portrait
	_portrait.visible = portrait != null
	_words.text = words
	_words.visible_ratio = 0.0
	show()
	if words.is_empty() or letters_per_second <= 0.0:
		_show_all()


# The line that is shown, in the language that the player has picked meanwhile.
func translate_line(speaker: String, words: String, answers: PackedStringArray) -> void:
	_speaker.text = speaker
	_words.text = words
	_offers = answers
	for i in mini(answers.size(), _answers.get_child_count()):
		_answers.get_child(i).text = answers[i]


## Ends the talk and hides it.
func close() -> void:
	_talking = false
	_next = Callable()
	_take_away_answers()
	hide()


func _process(delta: float) -> void:
	if not _next.is_null() and Presses.have_passed(_pressed_in):
		var next := _next
		_next = Callable()
		next.call()
		return
	if _talking and _words.visible_ratio < 1.0:
		var letters := maxi(_words.get_total_character_count(), 1)
		var share := _words.visible_ratio + delta * letters_per_second / letters
		if share < 1.0:
			_words.visible_ratio = share
		else:
			_show_all()


func _note_selected() -> void:
	_selected_before = get_viewport().gui_get_focus_owner() if is_inside_tree() else null


# A click, a key or a gamepad's button: first it shows the rest, then it goes on. With answers, their buttons take it.
func _input(event: InputEvent) -> void:
	if not _talking or not _goes_on(event) or _is_for_others(event):
		return
	var is_all_shown := _words.visible_ratio >= 1.0
	var has_answers := not _offers.is_empty()
	if is_all_shown and has_answers and (event is InputEventMouseButton or not _is_reading()):
		return
	Keys.keep(event)
	if not is_all_shown:
		_show_all()
		_reading = get_tree().create_timer(SECONDS_TO_READ, true, false, true)
	elif not has_answers and _next.is_null():
		_go_on_with(func() -> void: moved_on.emit())


func _is_reading() -> bool:
	return _reading != null and _reading.time_left > 0.0


static func _goes_on(event: InputEvent) -> bool:
	if event is InputEventMouseButton:
		return event.pressed and event.button_index == MOUSE_BUTTON_LEFT
	return event.is_action_pressed(&"ui_accept")


# Buttons elsewhere on the screen have their clicks, and menus and boxes for text their keys, too.
func _is_for_others(event: InputEvent) -> bool:
	if event is InputEventMouseButton:
		return SCMachineBase.native_helper(&"is_click_for_others", [self])
	return SCMachineBase.native_helper(&"are_keys_for_others", [self, _selected_before])


# A talk that ends sets the player free, who would take a press that is still new for his own, and jump.
func _go_on_with(next: Callable) -> void:
	_next = next
	_pressed_in = Presses.frames_to_see()


func _show_all() -> void:
	_words.visible_ratio = 1.0
	for i in _offers.size():
		var button := Button.new()
		button.text = _offers[i]
		button.pressed.connect(_pick.bind(i))
		_answers.add_child(button)
		SCMachineBase.native_helper(&"wrap_answer", [button])
		if i == 0:
			SCMachineBase.native_helper(&"focus_answers", [button, _selected_before])


# Of two clicks within one frame the second finds no answers.
func _pick(index: int) -> void:
	if not _offers.is_empty():
		_offers = PackedStringArray()
		_take_away_answers()
		_go_on_with(func() -> void: answered.emit(index))


func _take_away_answers() -> void:
	for button in _answers.get_children():
		button.queue_free()


# ---- What it is made of ----

# As it was designed, however much it holds by now.
func _is_in_lower_half() -> bool:
	var height := get_parent_area_size().y
	return (anchor_top + anchor_bottom) * height + offset_top + offset_bottom > height


func _part(wanted: String, kind: Variant) -> Control:
	var found := find_child(wanted, true, false)
	if found:
		return found
	var made: Control = kind.new()
	made.name = wanted
	made.mouse_filter = MOUSE_FILTER_IGNORE
	# A column gives its children no more room than they need.
	if made is RichTextLabel:
		made.fit_content = true
		made.custom_minimum_size.x = get_viewport_rect().size.x / 2.0
	elif made is TextureRect:
		# And no less than that, which would be the whole picture.
		made.expand_mode = TextureRect.EXPAND_IGNORE_SIZE
		made.stretch_mode = TextureRect.STRETCH_KEEP_ASPECT
		made.custom_minimum_size.y = get_viewport_rect().size.y / 4.0
	_put_in_order(made)
	return made


# Right above the next part that is there, or else below the last.
func _put_in_order(made: Control) -> void:
	var place := PARTS.find(str(made.name))
	var parts := PARTS.map(func(part: String) -> Node: return find_child(part, true, false))
	var above := parts.slice(0, place).filter(is_instance_valid)
	var below := parts.slice(place).filter(is_instance_valid)
	var beside := _in_column(below[0] if below else above[-1] if above else self)
	beside.add_sibling(made)
	if below:
		beside.get_parent().move_child(made, beside.get_index())


# The part, or what it is in, as it stands in a column.
func _in_column(part: Node) -> Node:
	while part != self:
		var around := part.get_parent()
		if around is BoxContainer and around.vertical:
			return part
		part = around
	if not _own_look:
		_make_column()
	return _own_look


# What lies right in the box fills it. So the column over it leaves room for that.
func _make_column() -> void:
	var own := get_children().filter(func(child: Node) -> bool:
		return child is Control and PARTS.any(func(part: String) -> bool:
			return child.name == part or child.find_child(part, true, false)))
	var column := VBoxContainer.new()
	column.name = "Column"
	column.mouse_filter = MOUSE_FILTER_IGNORE
	_own_look = Control.new()
	_own_look.mouse_filter = MOUSE_FILTER_IGNORE
	_own_look.size_flags_vertical = SIZE_EXPAND_FILL
	_own_look.visible = not own.is_empty()
	column.add_child(_own_look)
	add_child(column)
	var fit := func() -> void:
		var least := Vector2.ZERO
		for child: Control in own.filter(is_instance_valid):
			fit_child_in_rect(child, Rect2(column.position + _own_look.position, _own_look.size))
			least = least.max(child.get_combined_minimum_size())
		_own_look.custom_minimum_size = least
	sort_children.connect(fit)
	column.sort_children.connect(fit)
