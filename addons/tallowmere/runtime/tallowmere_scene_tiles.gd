# The tiles of a scene, as far as scripts of the project read and mark them.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Visit := preload("tallowmere_visit.gd")


# Once all scripts have had their _ready. Some put an enemy there in the place of each of his tiles, and are to find those again.
static func note_at_first(nodes: Array) -> void:
	for grid in nodes.filter(func(node): return node is TileMapLayer):
		Visit.now.cells_at_first.get_or_add(grid.get_instance_id(), []).append_array(grid.get_used_cells())
		if Visit.now.handed.get(grid.get_instance_id()) != grid.tile_map_data:
			Visit.now.painted[grid.get_instance_id()] = grid.tile_map_data


# For the record of the scene, when the tiles aren't as in its file. `is_left`: the player leaves, and others may.
static func note(grid: TileMapLayer, fresh: TileMapLayer, about: Dictionary, is_left: bool) -> void:
	var opened: Array = Visit.now.cells_at_first.get(grid.get_instance_id(), []).filter(func(cell):
		return grid.get_cell_source_id(cell) < 0)
	if opened:
		about.opened = opened
	_note_changed(grid, about)
	if is_left and grid.get_script():
		about.properties[&"tile_map_data"] = _without_marks_of_travellers(grid, fresh)


# Before _ready, in which scripts ask where the roads and walls are: some were built, a door was opened, or ground dug away. Those who
# paint there themselves do so on what the file has.
static func hand(grid: TileMapLayer, about: Dictionary) -> void:
	var id := grid.get_instance_id()
	if about.has("changed") and about.painted == grid.tile_map_data and about.properties.has(&"tile_map_data"):
		Visit.now.painted[id] = about.painted
		grid.tile_map_data = about.properties[&"tile_map_data"]
		Visit.now.handed[id] = grid.tile_map_data
	if about.has("opened"):
		Visit.now.cells_at_first[id] = about.opened.filter(func(cell): return cell is Vector2i)
		Visit.now.cells_at_first[id].map(grid.erase_cell)


# Those cells that the game has ever changed, and what scripts had painted in _ready.
static func _note_changed(grid: TileMapLayer, about: Dictionary) -> void:
	var changed: Array = Visit.now.cells_changed.get(grid.get_instance_id(), [])
	var painted: PackedByteArray = Visit.now.painted.get(grid.get_instance_id(), grid.tile_map_data)
	if painted != grid.tile_map_data:
		var first := _layer(painted)
		changed = changed + grid.get_used_cells().filter(func(cell):
			return not changed.has(cell) and _tile(grid, cell) != _tile(first, cell))
		first.free()
	if changed:
		about.changed = changed
		about.painted = painted


# Behind a door: the tiles as they were left, but where scripts paint what was planted there otherwise than the last time.
static func grown(grid: TileMapLayer, about: Dictionary) -> PackedByteArray:
	var first := _layer(about.painted)
	var left := _layer(about.properties[&"tile_map_data"])
	for cell in about.changed:
		var tile := _tile(grid, cell)
		if tile != _tile(first, cell):
			left.set_cell(cell, tile[0], tile[1], tile[2])
	var data := left.tile_map_data
	first.free()
	left.free()
	return data


static func _layer(data: PackedByteArray) -> TileMapLayer:
	var layer := TileMapLayer.new()
	layer.tile_map_data = data
	return layer


static func _tile(grid: TileMapLayer, cell: Vector2i) -> Array:
	return [grid.get_cell_source_id(cell), grid.get_cell_atlas_coords(cell), grid.get_cell_alternative_tile(cell)]


# A grid's own script may mark the cells in which the figures below it stand. Whoever goes on to another scene takes his
# mark along, or nobody could ever walk there again. Where the file has a tile, it is no mark.
static func _without_marks_of_travellers(grid: TileMapLayer, fresh: TileMapLayer) -> PackedByteArray:
	var left := _layer(grid.tile_map_data)
	for body in CarryOver.travellers_in(grid):
		var cell := grid.local_to_map(grid.to_local(body.global_position))
		if fresh.get_cell_source_id(cell) < 0:
			left.erase_cell(cell)
	var data := left.tile_map_data
	left.free()
	return data
