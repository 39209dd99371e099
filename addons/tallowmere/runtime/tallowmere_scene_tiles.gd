# The tiles of a scene, as far as scripts of the project read and mark them.
extends RefCounted

const CarryOver := preload("tallowmere_carry_over.gd")
const ProjectFiles := preload("tallowmere_project_files.gd")
const Visit := preload("tallowmere_visit.gd")


# Before _ready, in which scripts ask where the roads and walls are: some were built, a door was opened, or ground dug away. Those who
# paint there themselves do so on what the file has. A grid's own script may also mark for a moment where a way leads, and would take
# that for a wall.
static func hand(grid: TileMapLayer, about: Dictionary) -> void:
	var id := grid.get_instance_id()
	if (about.has("changed") and about.painted == grid.tile_map_data and about.properties.has(&"tile_map_data")
			and not ProjectFiles.is_own_script(grid.get_script())):
		grid.tile_map_data = about.properties[&"tile_map_data"]
		about.changed.map(_turn.bind(grid))
		Visit.now.handed[id] = [grid.tile_map_data, about]
	if about.has("opened"):
		Visit.now.cells_at_first[id] = about.opened.filter(func(cell): return cell is Vector2i)
		Visit.now.cells_at_first[id].map(grid.erase_cell)


# A tile that was handed is turned round until scripts have had their _ready. So one that they paint there again can be told from it.
static func _turn(cell: Vector2i, grid: TileMapLayer) -> void:
	var tile := _tile(grid, cell)
	if grid.tile_set and grid.tile_set.has_source(tile[0]) and grid.tile_set.get_source(tile[0]) is TileSetAtlasSource:
		grid.set_cell(cell, tile[0], tile[1], tile[2] ^ TileSetAtlasSource.TRANSFORM_FLIP_H)


# Once all scripts have had their _ready. Some put an enemy there in the place of each of his tiles, and are to find those again.
static func note_at_first(nodes: Array) -> void:
	for grid in nodes.filter(func(node): return node is TileMapLayer):
		var id: int = grid.get_instance_id()
		Visit.now.painted[id] = _take_back(grid, Visit.now.handed[id]) if Visit.now.handed.has(id) else grid.tile_map_data
		Visit.now.cells_at_first.get_or_add(id, []).append_array(grid.get_used_cells())


# Gives the tiles as if none had been handed. `handed`: what `hand` notes.
static func _take_back(grid: TileMapLayer, handed: Array) -> PackedByteArray:
	var before := _layer(handed[0])
	var painted := grid.get_used_cells().filter(func(cell): return _tile(grid, cell) != _tile(before, cell))
	before.free()
	handed[1].changed.filter(func(cell): return not painted.has(cell)).map(_turn.bind(grid))
	if not painted:
		return handed[1].painted
	var tiles := _layer(handed[1].painted)
	for cell in painted:
		_paint(tiles, cell, _tile(grid, cell))
	return _data_of(tiles)


# For the record of the scene, when the tiles aren't as in its file. `is_left`: the player leaves, and others may.
static func note(grid: TileMapLayer, fresh: TileMapLayer, about: Dictionary, is_left: bool) -> void:
	var opened: Array = Visit.now.cells_at_first.get(grid.get_instance_id(), []).filter(func(cell):
		return grid.get_cell_source_id(cell) < 0)
	if opened:
		about.opened = opened
	_note_changed(grid, about)
	if is_left and grid.get_script():
		about.properties[&"tile_map_data"] = _without_marks_of_travellers(grid, fresh)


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
		about.known = Visit.now.cells_known.get(grid.get_instance_id(), [])


# As the scene comes again. Where scripts have ever painted otherwise than the time before, such as on a field, they know by themselves
# what is there. But on ground that they have laid out in the same way ever since, nobody else knows of a road.
static func know_again(grid: TileMapLayer, about: Dictionary) -> void:
	var first := _layer(about.painted)
	var known: Array = about.get("known", [])
	Visit.now.cells_changed[grid.get_instance_id()] = about.changed
	Visit.now.cells_known[grid.get_instance_id()] = [] if _is_laid_out_by_chance(grid, first, about) else (
			known + about.changed.filter(func(cell): return not known.has(cell) and _tile(grid, cell) != _tile(first, cell)))
	first.free()


# As a mine is. Then it is another one also where nobody has dug or built, and tells nothing of what is there.
static func _is_laid_out_by_chance(grid: TileMapLayer, first: TileMapLayer, about: Dictionary) -> bool:
	var touched := {}
	for cell in about.changed + about.get("opened", []):
		touched[cell] = true
	return (grid.get_used_cells() + first.get_used_cells()).any(func(cell):
		return not touched.has(cell) and _tile(grid, cell) != _tile(first, cell))


# Whether scripts have made another dungeon than the last time, in which nobody has dug. `nodes`, `notes`: by their paths.
static func are_laid_out_anew(nodes: Dictionary, notes: Dictionary) -> bool:
	return nodes.keys().any(func(path):
		var about: Dictionary = notes.get(path, {})
		var tiles = about.get("properties", {}).get(&"tile_map_data")
		return tiles is PackedByteArray and nodes[path] is TileMapLayer and not about.has("changed") and nodes[path].tile_map_data != tiles)


# Behind a door: the tiles as they were left, but where scripts paint what they know, or don't any more.
static func grown(grid: TileMapLayer, fresh: TileMapLayer, about: Dictionary) -> PackedByteArray:
	var first := _layer(about.painted)
	var left := _layer(about.properties[&"tile_map_data"])
	for cell in Visit.now.cells_known[grid.get_instance_id()]:
		var tile := _tile(grid, cell)
		if tile != _tile(fresh, cell) or tile != _tile(first, cell):
			_paint(left, cell, tile)
	first.free()
	return _data_of(left)


static func _layer(data: PackedByteArray) -> TileMapLayer:
	var layer := TileMapLayer.new()
	layer.tile_map_data = data
	return layer


# Frees the layer.
static func _data_of(layer: TileMapLayer) -> PackedByteArray:
	var data := layer.tile_map_data
	layer.free()
	return data


static func _paint(layer: TileMapLayer, cell: Vector2i, tile: Array) -> void:
	layer.set_cell(cell, tile[0], tile[1], tile[2])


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
	return _data_of(left)
