# An item or some gold on the floor of a 2D game; see tallowmere_loot.gd. Drop Loot lays it.
extends Area2D

const Loot := preload("tallowmere_loot.gd")

const RADIUS := 16.0
const WORDS := Rect2(-100.0, -48.0, 200.0, 24.0)

# Null for gold.
var item: SCItem
var how_many := 1
var gold := 0
# The number that gold goes onto, with whoever picks it up.
var gold_variable := &"gold"
var picked_up_sound: AudioStream

var _picture := Sprite2D.new()
var _words := Label.new()


static func lay(parent: Node, place: Vector2, item: SCItem, gold: int, offset: Vector2) -> Node:
	if not parent:
		return null
	var loot = new()
	loot.item = item
	loot.gold = gold
	Loot.put_down(loot, parent, Loot.landing(parent, place, offset))
	return loot


func _init() -> void:
	var shape := CollisionShape2D.new()
	shape.shape = CircleShape2D.new()
	shape.shape.radius = RADIUS
	add_child(shape)
	add_child(_picture)
	_words.position = WORDS.position
	_words.size = WORDS.size
	_words.horizontal_alignment = HORIZONTAL_ALIGNMENT_CENTER
	add_child(_words)


# Names in the other language, once the player has picked one.
func _notification(what: int) -> void:
	if what == NOTIFICATION_TRANSLATION_CHANGED:
		_show_words()


# To be called when the item or how many there are has changed.
func _show_words() -> void:
	_picture.texture = item.icon if item else null
	_words.text = Loot.words_of(self)
	_words.modulate = Loot.colour_of(self)
	queue_redraw()


# The glow around it.
func _draw() -> void:
	for part in [1.0, 0.7, 0.4]:
		draw_circle(Vector2.ZERO, RADIUS * part, Color(Loot.colour_of(self), 0.2))
