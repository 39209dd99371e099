// How the Tile condition is answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/tile.h"
#include "kinds/tiles/layers.h"

namespace {

/// A number goes with the same number typed in as text.
bool is_same(const Variant &carried, const Variant &wanted) {
	return values_equal(carried, wanted) ||
			(is_text(carried) != is_text(wanted) && text_of(carried) == text_of(wanted));
}

bool carries_data(SCMachineBase *machine, Object *condition, TileMapLayer *layer, const Vector2i &cell) {
	const int32_t data = custom_data_of(layer, SC_SETTING(condition, data_name));
	if (data < 0) {
		warn_condition_once(machine, condition, SC_NAME("_warn_tile"), SCTileCondition::NO_SUCH_DATA, layer);
		return false;
	}
	const Variant carried = tile_data_at(layer, cell, data);
	return !is_null_or_freed(carried) && is_same(carried, SC_SETTING(condition, value));
}

bool check_tile(SCMachineBase *machine, Object *condition) {
	const auto no = [&](SCTileCondition::Problem which, const Node *about) {
		warn_condition_once(machine, condition, SC_NAME("_warn_tile"), which, about);
		return false;
	};
	Node *node = node_for_path(machine, SC_SETTING(condition, layer_path));
	TileMapLayer *layer = Object::cast_to<TileMapLayer>(node);
	if (!layer) {
		return no(SCTileCondition::NO_LAYER, node);
	}
	Node *at = node_for_path(machine, SC_SETTING(condition, at_node_path));
	if (!has_place(at)) {
		return no(at ? SCTileCondition::NO_PLACE : SCTileCondition::NO_NODE, at);
	}
	if (!layer->is_inside_tree() || !at->is_inside_tree()) {
		return false;
	}
	const Vector2i cell = cell_at(layer, to_vector2(node_position(at))) + (Vector2i)SC_SETTING(condition, cell_offset);
	return (int64_t)SC_SETTING(condition, test) == SCTileCondition::THERE_IS_A_TILE
			? layer->get_cell_source_id(cell) != -1
			: carries_data(machine, condition, layer, cell);
}

} // namespace

SC_NATIVES(tile_condition) { register_native_condition("SCTileCondition", &check_tile); }
