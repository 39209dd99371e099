# What bullets and blasts hit.
extends RefCounted

const HurtBox := preload("hurt_box.gd")


# The hurt box that a node is or has: the one nearest below it. Null for what can't be hurt.
static func _hurt_box_of(target: Node) -> Node:
	var parts: Array[Node] = []
	if target:
		parts.append(target)
	while parts:
		var inside: Array[Node] = []
		for part in parts:
			if part is HurtBox:
				return part
			inside.append_array(part.get_children())
		parts = inside
	return null
