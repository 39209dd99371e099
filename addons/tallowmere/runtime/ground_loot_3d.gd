# An item or some gold on the floor of a 3D game; see tallowmere_loot.gd. Drop Loot lays it.
extends Area3D

const Loot := preload("tallowmere_loot.gd")

const RADIUS := 0.5
const PICTURE_HEIGHT := 0.4
const WORDS_HEIGHT := 0.9

# Null for gold.
var item: SCItem
var how_many := 1
var gold := 0
# The number that gold goes onto, with whoever picks it up.
var gold_variable := &"gold"
var picked_up_sound: AudioStream

var _picture := Sprite3D.new()
var _words := Label3D.new()
var _glow := OmniLight3D.new()


static func lay(parent: Node, place: Vector3, item: SCItem, gold: int, offset: Vector3) -> Node:
	if not parent:
		return null
	var loot = new()
	loot.item = item
	loot.gold = gold
	Loot.put_down(loot, parent, Loot.landing(parent, place, offset))
	return loot


func _init() -> void:
	var shape := CollisionShape3D.new()
	shape.shape = SphereShape3D.new()
	shape.shape.radius = RADIUS
	add_child(shape)
	_picture.position.y = PICTURE_HEIGHT
	_picture.billboard = BaseMaterial3D.BILLBOARD_ENABLED
	add_child(_picture)
	_words.position.y = WORDS_HEIGHT
	_words.billboard = BaseMaterial3D.BILLBOARD_ENABLED
	add_child(_words)
	_glow.position.y = PICTURE_HEIGHT
	_glow.omni_range = RADIUS * 2.0
	add_child(_glow)


# Names in the other language, once the player has picked one.
func _notification(what: int) -> void:
	if what == NOTIFICATION_TRANSLATION_CHANGED:
		_show_words()


# To be called when the item or how many there are has changed.
func _show_words() -> void:
	_picture.texture = item.icon if item else null
	_words.text = Loot.words_of(self)
	_words.modulate = Loot.colour_of(self)
	_glow.light_color = Loot.colour_of(self)
