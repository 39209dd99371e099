# What lies on the floor, in a 2D and in a 3D game: how it got there, how it looks, and who picks it up.
#
# ground_loot.gd and ground_loot_3d.gd are the nodes. Each has an item and how many of it, or else gold.
extends RefCounted

const Buses := preload("tallowmere_buses.gd")
const Sounds := preload("tallowmere_bullets.gd")

# By rarity: white, blue, yellow, orange.
const COLOURS: Array[Color] = [Color("ffffff"), Color("6c9cff"), Color("ffe14d"), Color("ff9326")]
const GOLD := Color("ffd45e")


static func colour_of(loot: Node) -> Color:
	return COLOURS[loot.item.rarity] if loot.item else GOLD


static func words_of(loot: Node) -> String:
	if not loot.item:
		return "%d gold" % loot.gold
	return loot.item.shown_name() + (" × %d" % loot.how_many if loot.how_many > 1 else "")


# Puts it into the world, also when that is still being built.
static func put_down(loot: Node, parent: Node, place: Variant) -> void:
	# Players may be on any layer, and nobody is to run into it.
	loot.collision_layer = 0
	loot.collision_mask = 0xFFFFFFFF
	loot.monitorable = false
	loot.body_entered.connect(func(body): _touch(loot, body))
	loot.area_entered.connect(func(area): _touch(loot, area))
	loot._show_words()
	var has_space: bool = "position" in parent and typeof(parent.position) == typeof(place)
	loot.position = parent.get_global_transform().affine_inverse() * place if has_space else place
	SCMachineBase.native_helper(&"add_child_when_free", [parent, loot])


# Whoever is in the group "player" picks up what they walk over. What doesn't fit stays where it is.
static func _touch(loot: Node, by: Node) -> void:
	# Two players may touch it in one frame.
	if loot.is_queued_for_deletion() or not by.is_in_group(&"player"):
		return
	var tree := loot.get_tree()
	var sound: AudioStream = loot.picked_up_sound
	var is_taken := _take_item(loot, by) if loot.item else _take_gold(loot, by)
	if is_taken and sound:
		Buses.index_of(&"Effects")
		Sounds.play_shot_sound(tree, sound, &"Effects")


static func _take_item(loot: Node, by: Node) -> bool:
	var inventory := SCInventory.on(by, SCInventory.Which.CARRIED)
	var taken := inventory.add(loot.item, loot.how_many) if inventory else 0
	loot.how_many -= taken
	_show_rest(loot, loot.how_many)
	return taken > 0


static func _take_gold(loot: Node, by: Node) -> bool:
	# It isn't for whoever holds the one that picks it up.
	var machine := SCMachine.machine_with(by, loot.gold_variable) if SCMachine.machine_of(by) else null
	var had = machine.get_value(loot.gold_variable) if machine else null
	if not had is int and not had is float:
		return false
	# A purse may have a limit.
	var taken := clampi(int(machine._within_limits(loot.gold_variable, had + loot.gold) - had), 0, loot.gold)
	loot.gold -= taken
	_show_rest(loot, loot.gold)
	# Last of all: whoever hears of it may do anything.
	machine.set_value(loot.gold_variable, had + taken)
	return taken > 0


static func _show_rest(loot: Node, left: int) -> void:
	if left > 0:
		loot._show_words()
	else:
		loot.queue_free()
