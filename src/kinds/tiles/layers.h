// Tile map layers as the tile kinds ask them: the cell of a place, and what the tile set's author wrote on a tile.
#pragma once

#include <godot_cpp/classes/tile_map_layer.hpp>

using namespace godot;

class SCMachineBase;

/// The cell at a place in the 2D world; (0, 0) for a layer without a tile set.
Vector2i cell_at(const TileMapLayer *p_layer, const Vector2 &p_place);

/// The number of the custom data of this name; -1 for an empty name, without a tile set, and when there is none.
int32_t custom_data_of(const TileMapLayer *p_layer, const StringName &p_name);
/// What a tile carries under that number. Nil for an empty cell and for -1.
Variant tile_data_at(const TileMapLayer *p_layer, const Vector2i &p_cell, int32_t p_custom_data);
/// The names of all custom data that the layer's tile set has, in words.
String custom_data_in_words(const Node *p_layer);
