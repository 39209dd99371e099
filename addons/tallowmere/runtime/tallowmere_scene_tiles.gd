# The tiles of a scene, as far as scripts of the project read and mark them.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const Visit := preload("tallowmere_visit.gd")


# Once all scripts have had their _ready. Some put an enemy there in the place of each of his tiles, and are to find those again.
static func note_at_first(nodes: Array) -> void:
	for grid in nodes.filter(func(node): return node is TileMapLayer):
		Visit.now.cells_at_first.get_or_add(grid.get_instance_id(), []).append_array(grid.get_used_cells())


# For the record of the scene, when the tiles aren't as in its file. `is_left`: the player leaves, and others may.
static func note(grid: TileMapLayer, fresh: TileMapLayer, about: Dictionary, is_left: bool) -> void:
	var opened: Array = Visit.now.cells_at_first.get(grid.get_instance_id(), []).filter(func(cell):
		return grid.get_cell_source_id(cell) < 0)
	if opened:
		about.opened = opened
	if is_left and grid.get_script():
		about.properties[&"tile_map_data"] = _without_marks_of_travellers(grid, fresh)


# Before _ready, in which scripts ask where the walls are: a door was opened, or ground dug away.
static func open(grid: TileMapLayer, cells: Array) -> void:
	var opened := cells.filter(func(cell): return cell is Vector2i)
	opened.map(grid.erase_cell)
	Visit.now.cells_at_first[grid.get_instance_id()] = opened


# A grid's own script may mark the cells in which the figures below it stand. Whoever goes on to another scene takes his
# mark along, or nobody could ever walk there again. Where the file has a tile, it is no mark.
static func _without_marks_of_travellers(grid: TileMapLayer, fresh: TileMapLayer) -> PackedByteArray:
	var left := TileMapLayer.new()
	left.tile_map_data = grid.tile_map_data
	for body in CarryOver.travellers_in(grid):
		var cell := grid.local_to_map(grid.to_local(body.global_position))
		if fresh.get_cell_source_id(cell) < 0:
			left.erase_cell(cell)
	var data := left.tile_map_data
	left.free()
	return data
