# A class of a game, whose static method takes one or two values.
class_name Safe
extends Node


func open():
	pass


static func count(_a, _b = 1):
	pass
