# Lays out floors of rooms on a grid, and remembers the one that stands.
#
# The start is at (0, 0). The rooms form a tree whose branches never touch, so that each has the doors of its own joins and
# no others. The boss is farther from the start than any other room, on foot.
extends RefCounted

# Where each door leads.
const SIDES := {
	"north": Vector2i(0, -1),
	"east": Vector2i(1, 0),
	"south": Vector2i(0, 1),
	"west": Vector2i(-1, 0),
}

# Nobody walks through more, and a wrong number would go on building for ever.
const MOST_FIGHT_ROOMS := 1000

# The floor that stands: cell -> [kind, the room's instance id].
static var cells := {}


# The rooms of a floor by cell, in the order in which they are built, and the pairs of cells that are joined, openly or
# through a secret door. Extras are kinds of rooms that come once: "boss", "treasure", "shop".
static func lay_out(from_seed: int, fight_rooms: int, extras: PackedStringArray, secret: bool) -> Dictionary:
	var random := RandomNumberGenerator.new()
	random.seed = from_seed
	var plan := _Plan.new()
	while not plan.draw(random, clampi(fight_rooms, 0, MOST_FIGHT_ROOMS), extras):
		pass
	var secret_joins := []
	if secret:
		secret_joins = plan.hide_secret(random)
	return {"cells": plan.kinds, "joins": plan.joins, "secret": secret_joins}


# The same for both cells of a join.
static func _key(a: Vector2i, b: Vector2i) -> Array:
	return [a, b] if a < b else [b, a]


static func remember(layout: Dictionary, rooms: Dictionary, _room_size: Vector2, _seed: int) -> void:
	cells = {}
	for cell in rooms:
		# A room may have freed another one as it started.
		if is_instance_valid(rooms[cell]):
			cells[cell] = [layout.cells[cell], rooms[cell].get_instance_id()]


class _Plan:
	var kinds := {}
	var joins := []
	# How many doors lie between the start and each room.
	var steps := {}
	# Where rooms can be built: free cells that touch a single room and no dead end, each with that room.
	var places := {}

	# False when the last rooms found no place; the next try goes on from the same random numbers.
	func draw(random: RandomNumberGenerator, fight_rooms: int, extras: PackedStringArray) -> bool:
		kinds = {Vector2i.ZERO: "start"}
		joins = []
		steps = {Vector2i.ZERO: 0}
		places = {}
		_mark_places_around(Vector2i.ZERO)
		for i in fight_rooms:
			if not _add("fight", places, random):
				return false
		var farthest: int = steps.values().max()
		if "boss" in extras and not _add("boss", _places_beside_rooms(farthest, farthest), random):
			return false
		var most_steps := farthest - 1 if "boss" in extras and farthest > 0 else farthest
		for kind in ["treasure", "shop"]:
			if kind in extras and not _add(kind, _places_beside_rooms(0, most_steps), random):
				return false
		return true

	# The secret room goes where it touches most rooms. It keeps away from the boss, or it would be a way around the floor.
	func hide_secret(random: RandomNumberGenerator) -> Array:
		var best := []
		var most := 0
		for cell in _cells_around():
			var touched := _rooms_beside(cell)
			if touched.size() < most or touched.any(func(room): return kinds[room] == "boss"):
				continue
			if touched.size() > most:
				most = touched.size()
				best = []
			best.append(cell)
		if best.is_empty():
			return []
		var chosen: Vector2i = best[random.randi_range(0, best.size() - 1)]
		var found := _rooms_beside(chosen).map(func(room): return [room, chosen])
		kinds[chosen] = "secret"
		return found

	# Adds a room at one of these places.
	func _add(kind: String, at: Dictionary, random: RandomNumberGenerator) -> bool:
		if at.is_empty():
			return false
		var cell: Vector2i = at.keys()[random.randi_range(0, at.size() - 1)]
		var beside: Vector2i = at[cell]
		kinds[cell] = kind
		joins.append([beside, cell])
		steps[cell] = steps[beside] + 1
		_mark_places_around(cell)
		return true

	func _mark_places_around(room: Vector2i) -> void:
		places.erase(room)
		for side in SIDES.values():
			var cell: Vector2i = room + side
			if _rooms_beside(cell).size() > 1:
				places.erase(cell)
			elif not kinds.has(cell) and kinds[room] in ["start", "fight"]:
				places[cell] = room

	# Those beside rooms that are so many doors away.
	func _places_beside_rooms(least_steps: int, most_steps: int) -> Dictionary:
		var found := {}
		for cell in places:
			if steps[places[cell]] >= least_steps and steps[places[cell]] <= most_steps:
				found[cell] = places[cell]
		return found

	func _cells_around() -> Array:
		var free := {}
		for cell in kinds:
			for side in SIDES.values():
				if not kinds.has(cell + side):
					free[cell + side] = true
		return free.keys()

	func _rooms_beside(cell: Vector2i) -> Array:
		return SIDES.values().map(func(side): return cell + side).filter(func(beside): return kinds.has(beside))
