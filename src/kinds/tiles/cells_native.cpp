// What Get Cell, Set Cell and Paint Terrain do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/tiles/cells.h"
#include "kinds/tiles/layers.h"
#include "world/mouse_place.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_set_source.hpp>

namespace {

/// What works on the cells of a layer.
struct TileAction : SCRepeatingAction {
	void act(SCMachineBase *machine, Object *action, int index, double scale) final {
		Node *node = node_for_path(machine, SC_SETTING(action, layer_path));
		TileMapLayer *layer = Object::cast_to<TileMapLayer>(node);
		if (layer && layer->is_inside_tree()) {
			work(machine, action, index, layer);
		} else {
			warn(machine, action, index, SCTileProblem::NO_LAYER, node);
		}
	}

protected:
	virtual void work(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer) = 0;

	template <typename... Args>
	static void warn(SCMachineBase *machine, Object *action, int index, int which, const Args &...about) {
		warn_action_once(machine, action, index, SC_NAME("_warn"), which, about...);
	}

	/// The cell at the node or the mouse. False when there is no place to look at.
	static bool find_cell(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer, Vector2i &r_cell) {
		const Vector2i offset = SC_SETTING(action, cell_offset);
		if ((int64_t)SC_SETTING(action, at) == SCGetCellAction::THE_MOUSE) {
			r_cell = cell_at(layer, mouse_in_2d(layer)) + offset;
			return true;
		}
		Node *node = node_for_path(machine, SC_SETTING(action, at_node_path));
		if (!has_place(node)) {
			warn(machine, action, index, node ? SCTileProblem::NO_PLACE : SCTileProblem::NO_NODE, node);
			return false;
		}
		r_cell = cell_at(layer, to_vector2(node_position(node))) + offset;
		return true;
	}
};

/// Before the tile goes, or gives way to another one.
void let_fall_what_rests_on(const TileMapLayer *layer, const Vector2i &cell) {
	if (layer->get_cell_source_id(cell) != -1) {
		wake_all_sleepers(layer->get_tree());
	}
}

// ---- Get Cell ----

struct GetCell final : TileAction {
	void work(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer) override {
		Vector2i cell;
		if (!find_cell(machine, action, index, layer, cell)) {
			return;
		}
		const StringName store_in = SC_SETTING(action, store_in), data_name = SC_SETTING(action, data_name);
		const StringName store_has_tile_in = SC_SETTING(action, store_has_tile_in);
		const StringName store_cell_in = SC_SETTING(action, store_cell_in);
		const bool has_tile = layer->get_cell_source_id(cell) != -1;
		const StringName event = has_tile ? SC_SETTING(action, found_event) : SC_SETTING(action, empty_event);
		Variant carried;
		if (!store_in.is_empty()) {
			const int32_t data = custom_data_of(layer, data_name);
			if (data < 0 && !data_name.is_empty()) {
				warn(machine, action, index, SCGetCellAction::NO_SUCH_DATA, layer);
			}
			carried = tile_data_at(layer, cell, data);
		}
		store(machine, store_cell_in, cell);
		store(machine, store_has_tile_in, has_tile);
		store(machine, store_in, carried);
		send_at_last(machine, event);
	}
};

// ---- Set Cell ----

struct SetCell final : TileAction {
	using K = SCSetCellAction;

	void work(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer) override {
		Vector2i cell;
		if (!find_cell(machine, action, index, layer, cell)) {
			return;
		}
		if (SC_SETTING(action, erase)) {
			let_fall_what_rests_on(layer, cell);
			layer->erase_cell(cell);
			return;
		}
		const int32_t source = SC_SETTING(action, source), alternative = SC_SETTING(action, alternative);
		const Vector2i tile = SC_SETTING(action, tile_in_the_sheet);
		if (const int problem = problem_with(layer->get_tile_set(), source, tile, alternative)) {
			warn(machine, action, index, problem, layer);
			return;
		}
		if (layer->get_cell_source_id(cell) != source || layer->get_cell_atlas_coords(cell) != tile ||
				layer->get_cell_alternative_tile(cell) != alternative) {
			let_fall_what_rests_on(layer, cell);
			layer->set_cell(cell, source, tile, alternative);
		}
	}

private:
	static int problem_with(const Ref<TileSet> &tiles, int32_t source, const Vector2i &tile, int32_t alternative) {
		if (tiles.is_null()) {
			return K::NO_TILE_SET;
		}
		if (!tiles->has_source(source)) {
			return K::NO_SHEET;
		}
		const Ref<TileSetSource> sheet = tiles->get_source(source);
		if (!sheet->has_tile(tile)) {
			return K::NO_TILE;
		}
		return sheet->has_alternative_tile(tile, alternative) ? 0 : K::NO_ALTERNATIVE;
	}
};

// ---- Paint Terrain ----

/// Two whole numbers: "3, 4".
bool read_cell(const String &text, Vector2i &r_cell) {
	const PackedStringArray parts = text.split(",");
	if (parts.size() != 2 || !parts[0].strip_edges().is_valid_int() || !parts[1].strip_edges().is_valid_int()) {
		return false;
	}
	r_cell = Vector2i((int32_t)parts[0].strip_edges().to_int(), (int32_t)parts[1].strip_edges().to_int());
	return true;
}
bool read_cell(const Variant &item, Vector2i &r_cell) {
	if (is_text(item)) {
		return read_cell((String)item, r_cell);
	}
	if (!is_vector(item)) {
		return false;
	}
	const Vector2 place = to_vector2(item);
	r_cell = item.get_type() == Variant::VECTOR2I
			? (Vector2i)item
			: Vector2i((int32_t)nearest_whole(place.x), (int32_t)nearest_whole(place.y));
	return true;
}

struct PaintTerrain final : TileAction {
	using K = SCPaintTerrainAction;

	void work(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer) override {
		const Ref<TileSet> tiles = layer->get_tile_set();
		const int32_t set = SC_SETTING(action, terrain_set);
		const int32_t terrain = SC_SETTING(action, erase) ? -1 : (int32_t)SC_SETTING(action, terrain);
		if (const int problem = problem_with(tiles, set, terrain, SC_SETTING(action, erase))) {
			warn(machine, action, index, problem, layer);
			return;
		}
		const TypedArray<Vector2i> cells = wanted_cells(machine, action, index, layer);
		if (cells.is_empty()) {
			return;
		}
		for (int64_t i = 0; i < cells.size(); i++) {
			if (terrain == -1 || !has_terrain(layer, cells[i], set, terrain)) {
				let_fall_what_rests_on(layer, cells[i]);
			}
		}
		const bool in_a_row =
				(int64_t)SC_SETTING(action, at) == K::CELLS && (int64_t)SC_SETTING(action, mode) == K::PATH;
		// Else the engine passes over cells of which no tile has edges towards nothing.
		constexpr bool IGNORES_EMPTY = false;
		if (in_a_row) {
			layer->set_cells_terrain_path(cells, set, terrain, IGNORES_EMPTY);
		} else {
			layer->set_cells_terrain_connect(cells, set, terrain, IGNORES_EMPTY);
		}
	}

private:
	static int problem_with(const Ref<TileSet> &tiles, int32_t set, int32_t terrain, bool erases) {
		if (tiles.is_null() || tiles->get_terrain_sets_count() == 0) {
			return K::NO_TERRAINS;
		}
		if (set < 0 || set >= tiles->get_terrain_sets_count()) {
			return K::NO_TERRAIN_SET;
		}
		return erases || (terrain >= 0 && terrain < tiles->get_terrains_count(set)) ? 0 : K::NO_TERRAIN;
	}

	static bool has_terrain(const TileMapLayer *layer, const Vector2i &cell, int32_t set, int32_t terrain) {
		const TileData *tile = layer->get_cell_tile_data(cell);
		return tile && tile->get_terrain_set() == set && tile->get_terrain() == terrain;
	}

	/// Empty when there is nothing to paint, which a warning has told then.
	static TypedArray<Vector2i> wanted_cells(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer) {
		switch ((int64_t)SC_SETTING(action, at)) {
			case K::A_CELL: return Array::make(SC_SETTING(action, cell));
			case K::CELLS: return listed_cells(machine, action, index);
			case K::THE_MOUSE: return Array::make(moved(action, cell_at(layer, mouse_in_2d(layer))));
			default: break;
		}
		Node *node = node_for_path(machine, SC_SETTING(action, at_node_path));
		if (!node) {
			warn(machine, action, index, K::NO_NODE, Variant(), Variant());
			return {};
		}
		return Array::make(moved(action, cell_at(layer, to_vector2(node_position(node)))));
	}
	static Vector2i moved(Object *action, const Vector2i &cell) {
		return cell + (Vector2i)SC_SETTING(action, cell_offset);
	}

	static TypedArray<Vector2i> listed_cells(SCMachineBase *machine, Object *action, int index) {
		const Array list = SC_SETTING(action, cells);
		TypedArray<Vector2i> cells;
		for (const Variant &item : list) {
			Vector2i cell;
			if (!read_cell(item, cell)) {
				warn(machine, action, index, K::NOT_A_CELL, Variant(), item);
				return {};
			}
			cells.push_back(cell);
		}
		if (cells.is_empty()) {
			warn(machine, action, index, K::NO_CELLS, Variant(), Variant());
		}
		return cells;
	}
};

} // namespace

SC_NATIVES(cells) {
	register_native_action<GetCell>("get_cell");
	register_native_action<SetCell>("set_cell");
	register_native_action<PaintTerrain>("paint_terrain");
}
