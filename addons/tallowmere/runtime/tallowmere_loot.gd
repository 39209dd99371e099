# What lies on the floor, in a 2D and in a 3D game: how it got there, how it looks, and who picks it up.
#
# ground_loot.gd and ground_loot_3d.gd are the nodes. Each has an item and how many of it, or else gold.
extends RefCounted

const Buses := preload("tallowmere_buses.gd")
const Sounds := preload("tallowmere_bullets.gd")
const Warnings := preload("tallowmere_warnings.gd")

# By rarity: white, blue, yellow, orange.
const COLOURS: Array[Color] = [Color("ffffff"), Color("6c9cff"), Color("ffe14d"), Color("ff9326")]
const GOLD := Color("ffd45e")


static func colour_of(loot: Node) -> Color:
	return COLOURS[loot.item.rarity] if loot.item else GOLD


static func words_of(loot: Node) -> String:
	if not loot.item:
		return "%d %s" % [loot.gold, loot.atr("gold")]
	return loot.atr(loot.item.shown_name()) + (" × %d" % loot.how_many if loot.how_many > 1 else "")


# Where something comes to lie that leaves a body by this way: before a wall, and on the floor below. Seen from above, where
# the way leads up or down the screen, there is no below. Characters are neither walls nor floors.
static func landing(parent: Node, place: Variant, way: Variant) -> Variant:
	const EVERYTHING := 0xFFFFFFFF
	const DEEPEST := 100.0
	# What comes back with its scene lies where it lay.
	if not way:
		return place
	var up = Vector3.UP if place is Vector3 else Vector2.UP * SCPerception.PIXELS_PER_METRE
	var falls: bool = way.y == 0.0
	# Many a body has its origin at its feet, where the floor itself is in the way.
	var from = place + up * 0.5 if falls else place
	var to = from + way
	var wall := SCPerception.first_between(parent, from, to, EVERYTHING, [])
	if wall:
		to = wall.position.lerp(from, 0.1)
	if not falls:
		return to
	var floor_below := SCPerception.first_between(parent, to, to - up * DEEPEST, EVERYTHING, [])
	if not floor_below:
		return to - up * 0.5
	# A 2D picture has its middle there, a 3D one stands on it.
	return floor_below.position if place is Vector3 else floor_below.position + up * 0.5


# Puts it into the world, also when that is still being built.
static func put_down(loot: Node, parent: Node, place: Variant) -> void:
	# Players may be on any layer, and nobody is to run into it.
	loot.collision_layer = 0
	loot.collision_mask = 0xFFFFFFFF
	loot.monitorable = false
	# Deferred: whoever hears of the gold may make or move bodies.
	loot.body_entered.connect(_touch.bind(loot), CONNECT_DEFERRED)
	loot.area_entered.connect(_touch.bind(loot), CONNECT_DEFERRED)
	loot._show_words()
	var has_space: bool = "position" in parent and typeof(parent.position) == typeof(place)
	loot.position = parent.get_global_transform().affine_inverse() * place if has_space else place
	SCMachineBase.native_helper(&"add_child_when_free", [parent, loot])


# Whoever is in the group "player" picks up what they walk over. What doesn't fit stays where it is.
static func _touch(by: Variant, touched: Variant) -> void:
	if not is_instance_valid(by) or not is_instance_valid(touched):
		return
	var loot: Node = touched
	# Two players may touch it in one frame.
	if loot.is_queued_for_deletion() or not by.is_in_group(&"player") or not _is_near(by, loot):
		return
	# Who has fallen doesn't take back what he has just dropped, until he is on his feet again.
	if SCHurtBox.has_fallen(by):
		const SECONDS := 0.1
		loot.get_tree().create_timer(SECONDS, false, true).timeout.connect(_touch.bind(by, loot))
		return
	var tree := loot.get_tree()
	var sound: AudioStream = loot.picked_up_sound
	var is_taken := _take_item(loot, by) if loot.item else _take_gold(loot, by)
	if is_taken and sound:
		Buses.index_of(&"Effects")
		Sounds.play_shot_sound(tree, sound, &"Effects")


# Who is sent home and switched on again there is felt for a moment where he fell. Others touch its edge, and the quick are a
# bit further by now.
static func _is_near(by: Node, loot: Node) -> bool:
	if not loot.is_inside_tree():
		return false
	var body = SCMachineBase.native_helper(&"room_of", [by])
	var room = SCMachineBase.native_helper(&"room_of", [loot])
	return body == null or room == null or room.grow(room.size.length()).intersects(body)


static func _take_item(loot: Node, by: Node) -> bool:
	var inventory := SCInventory.on(by, SCInventory.Which.CARRIED)
	if not inventory:
		_say_it_lacks(by, "inventory", ("%s has no inventory to carry things in, so %s stays on the floor. Add a child "
				+ "node SCInventory to %s.") % [by.name, loot.item, by.name])
		return false
	var taken := inventory.add(loot.item, loot.how_many)
	loot.how_many -= taken
	_show_rest(loot, loot.how_many)
	return taken > 0


static func _take_gold(loot: Node, by: Node) -> bool:
	# It isn't for whoever holds the one that picks it up.
	var machine := SCMachine.machine_with(by, loot.gold_variable) if SCMachine.machine_of(by) else null
	var had = machine.get_value(loot.gold_variable) if machine else null
	if not had is int and not had is float:
		_say_it_lacks(by, "gold", ("%s has no machine with a number called %s, so gold stays on the floor. Add %s under "
				+ "Variables in its template, or pick a number that it has under Gold Goes Into in Drop Loot.")
				% [by.name, loot.gold_variable, loot.gold_variable])
		return false
	# A purse may have a limit.
	var room: float = machine._within_limits(loot.gold_variable, had + loot.gold) - had
	# A purse with a fraction in it makes 24.999999 of 25.
	var taken := clampi(floori(room + 0.0001), 0, loot.gold)
	loot.gold -= taken
	_show_rest(loot, loot.gold)
	# Last of all: whoever hears of it may do anything.
	machine.set_value(loot.gold_variable, had + taken)
	return taken > 0


# A player's pet or his sword touches things, too, and needs neither a pack nor a purse.
static func _say_it_lacks(by: Node, what: String, text: String) -> void:
	var above := by.get_parent()
	while above and not above.is_in_group(&"player"):
		above = above.get_parent()
	if not above:
		Warnings.once_for(by, "no " + what, text)


static func _show_rest(loot: Node, left: int) -> void:
	if left > 0:
		loot._show_words()
	else:
		loot.queue_free()
