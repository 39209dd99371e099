// See the header.
#include "kinds/tiles/layers.h"

#include "common/addon_script.h"
#include "common/names.h"

#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_set.hpp>

static SCAddonScript tiles_script("tallowmere_tiles.gd");

Vector2i cell_at(const TileMapLayer *p_layer, const Vector2 &p_place) {
	// Without a tile set there are no cells, and the engine complains about the question.
	return p_layer->get_tile_set().is_null() ? Vector2i() : p_layer->local_to_map(p_layer->to_local(p_place));
}

int32_t custom_data_of(const TileMapLayer *p_layer, const StringName &p_name) {
	const Ref<TileSet> set = p_layer->get_tile_set();
	return set.is_valid() && !p_name.is_empty() ? set->get_custom_data_layer_by_name(p_name) : -1;
}

Variant tile_data_at(const TileMapLayer *p_layer, const Vector2i &p_cell, int32_t p_custom_data) {
	const TileData *tile = p_custom_data < 0 ? nullptr : p_layer->get_cell_tile_data(p_cell);
	return tile ? tile->get_custom_data_by_layer_id(p_custom_data) : Variant();
}

String custom_data_in_words(const Node *p_layer) {
	return tiles_script.call(SC_NAME("data_names"), Object::cast_to<TileMapLayer>(p_layer));
}
