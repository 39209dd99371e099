# A node whose first act is to free the one that it was put under.
class_name Bomb
extends Node


func _ready():
	get_parent().queue_free()
