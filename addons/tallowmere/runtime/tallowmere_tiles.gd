# Words about tile sets, for the messages of the tile actions and checks.
extends RefCounted


# The custom data that the layer's tiles can carry: "surface and damage".
static func data_names(layer: TileMapLayer) -> String:
	var tiles := layer.tile_set if layer else null
	var names := PackedStringArray()
	for i in tiles.get_custom_data_layers_count() if tiles else 0:
		names.append(tiles.get_custom_data_layer_name(i))
	if names.is_empty():
		return "none yet"
	var last := names[-1]
	names.resize(names.size() - 1)
	return last if names.is_empty() else "%s and %s" % [", ".join(names), last]
