# A class of a game with methods of its own and static ones.
class_name Vault
extends Node


func open():
	pass


static func count(_a: int, _b, _c = 1, _d = 2):
	pass
