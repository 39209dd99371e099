# A class of a game with nothing but a static method.
class_name Maths
extends RefCounted


static func twice(a):
	return a * 2
