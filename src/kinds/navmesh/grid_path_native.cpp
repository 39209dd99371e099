// What Grid Path does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/navmesh/grid_path.h"
#include "kinds/tiles/layers.h"
#include "kinds/transform/kicks.h"
#include "world/collision_shapes.h"
#include "world/found_node.h"
#include "world/mouse_place.h"

#include <godot_cpp/classes/a_star_grid2d.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <utility>

namespace {

/// A search over more cells would stop the game for too long, and counts as no way there.
constexpr int64_t MOST_CELLS = 4'000'000;

Vector2i nearest_cell(const Vector2 &cell) {
	const auto whole = [](double part) {
		return (int32_t)std::clamp<int64_t>(nearest_whole(part), INT32_MIN, INT32_MAX);
	};
	return Vector2i(whole(cell.x), whole(cell.y));
}
Vector2i cell_of(const TileMapLayer *layer, const Node2D *node) { return cell_at(layer, node->get_global_position()); }
/// Null for a node outside of the tree, too, which stands in no cell.
Node2D *in_world(Object *object) {
	Node2D *node = Object::cast_to<Node2D>(object);
	return node && node->is_inside_tree() ? node : nullptr;
}

/// Whether a place is clearly aside of the line through two others.
bool is_off_line(const Vector2 &place, const Vector2 &a, const Vector2 &b) {
	constexpr float CLEARLY = 0.01f;
	return std::abs((place - a).cross(b - a)) > CLEARLY * a.distance_squared_to(b);
}

bool is_square_grid_at(TileMapLayer *layer, const Vector2i &cell) {
	const TypedArray<Vector2i> around = layer->get_surrounding_cells(cell);
	return around.size() == 4 && around.has(cell + Vector2i(1, 0)) && around.has(cell + Vector2i(-1, 0)) &&
			around.has(cell + Vector2i(0, 1)) && around.has(cell + Vector2i(0, -1));
}

// ---- Walls ----

/// Which cells of a layer are walls.
class Walls {
	const TileMapLayer *layer;
	const int64_t rule;
	const int32_t data;
	const int32_t physics_layers;

public:
	Walls(const TileMapLayer *p_layer, int64_t p_rule, int32_t p_data) :
			layer(p_layer), rule(p_rule), data(p_data),
			physics_layers(p_layer->get_tile_set()->get_physics_layers_count()) {}

	bool is_wall(const Vector2i &cell) const {
		// A scene in the tile set fills its cell, too, and has no data.
		if (rule == SCGridPathAction::ANY_TILE || rule == SCGridPathAction::EMPTY_CELLS) {
			return (rule == SCGridPathAction::ANY_TILE) == (layer->get_cell_source_id(cell) != -1);
		}
		const TileData *tile = layer->get_cell_tile_data(cell);
		if (!tile) {
			return true;
		}
		if (rule == SCGridPathAction::CUSTOM_DATA) {
			return is_truthy(tile->get_custom_data_by_layer_id(data));
		}
		return is_solid(tile, physics_layers);
	}
};

// ---- The way ----

struct Way {
	TypedArray<Vector2i> cells;
	bool starts_on_a_wall = false;
};

/// The used cells with the start and the goal, and one more all round. Empty when that is too much to search.
Rect2i region_around(const TileMapLayer *layer, const Vector2i &start, const Vector2i &goal) {
	const Rect2i used = layer->get_used_rect();
	const auto ends = [](int64_t from, int64_t length, int64_t a, int64_t b) {
		return std::pair(std::min({from, a, b}) - 1, std::max({from + length, a + 1, b + 1}) + 1);
	};
	const auto [left, right] = ends(used.position.x, used.size.x, start.x, goal.x);
	const auto [top, bottom] = ends(used.position.y, used.size.y, start.y, goal.y);
	const int64_t width = right - left, height = bottom - top;
	const bool fits = width <= MOST_CELLS && height <= MOST_CELLS && width * height <= MOST_CELLS &&
			left >= INT32_MIN && top >= INT32_MIN && right <= INT32_MAX && bottom <= INT32_MAX;
	return fits ? Rect2i((int32_t)left, (int32_t)top, (int32_t)width, (int32_t)height) : Rect2i();
}

Way find_way(const TileMapLayer *layer, const Walls &walls, const TypedArray<Vector2i> &blocked, const Vector2i &start,
		const Vector2i &goal, int64_t diagonal_mode) {
	const Rect2i region = region_around(layer, start, goal);
	if (!region.has_area()) {
		return {};
	}
	Ref<AStarGrid2D> grid;
	grid.instantiate();
	grid->set_region(region);
	// A template may hold any number, the engine's enum can't.
	grid->set_diagonal_mode((AStarGrid2D::DiagonalMode)std::clamp<int64_t>(
			diagonal_mode, AStarGrid2D::DIAGONAL_MODE_ALWAYS, AStarGrid2D::DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES));
	grid->update();
	const Vector2i end = region.get_end();
	for (Vector2i cell = region.position; cell.y < end.y; cell.y++) {
		for (cell.x = region.position.x; cell.x < end.x; cell.x++) {
			if (walls.is_wall(cell)) {
				grid->set_point_solid(cell);
			}
		}
	}
	for (const Variant &cell : blocked) {
		if (grid->is_in_boundsv(cell)) {
			grid->set_point_solid(cell);
		}
	}
	const bool on_a_wall = grid->is_point_solid(start);
	grid->set_point_solid(start, false);
	return {grid->get_id_path(start, goal), on_a_wall};
}

// ---- The action ----

struct GridPath final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!machine->is_inside_tree()) {
			machine->finish(index);
			return;
		}
		const auto give_up = [&](SCGridPathAction::Problem which, const TileMapLayer *about = nullptr) {
			action->call(SC_NAME("_warn"), machine, index, which, about);
			machine->finish(index);
		};
		TileMapLayer *layer = layer_of(machine, SC_SETTING(action, layer_path));
		if (!layer || !layer->is_inside_tree() || layer->get_tile_set().is_null()) {
			return give_up(SCGridPathAction::NO_LAYER);
		}
		Node2D *walker = in_world(node_for_path(machine, SC_SETTING(action, node_path)));
		if (!walker) {
			return give_up(SCGridPathAction::NO_WALKER);
		}
		const int64_t solid = SC_SETTING(action, solid);
		const int32_t data = custom_data_of(layer, SC_SETTING(action, data_name));
		if (solid == SCGridPathAction::CUSTOM_DATA && data < 0) {
			return give_up(SCGridPathAction::NO_SUCH_DATA, layer);
		}
		const Vector2i start = cell_of(layer, walker);
		if (!is_square_grid_at(layer, start)) {
			return give_up(SCGridPathAction::NO_SQUARE_GRID, layer);
		}
		Vector2i goal;
		if (!find_goal(machine, action, layer, goal)) {
			return give_up(SCGridPathAction::NO_GOAL);
		}
		const Way way = find_way(layer, Walls(layer, solid, data), blocked_cells(machine, action, layer, walker), start,
				goal, SC_SETTING(action, diagonal_mode));
		if (way.cells.is_empty()) {
			tell_of_no_way(machine, action, index, layer, start, goal, way.starts_on_a_wall);
		} else {
			walk(machine, action, index, layer, walker, way.cells);
		}
	}

private:
	static TileMapLayer *layer_of(SCMachineBase *machine, const NodePath &path) {
		if (!path.is_empty()) {
			return Object::cast_to<TileMapLayer>(machine_node_at(machine, path));
		}
		if (TileMapLayer *self = Object::cast_to<TileMapLayer>(machine_target(machine))) {
			return self;
		}
		Node *scene = machine->get_tree()->get_current_scene();
		return first_in_scene<TileMapLayer>(scene ? scene : machine->get_tree()->get_root());
	}

	static bool find_goal(SCMachineBase *machine, Object *action, TileMapLayer *layer, Vector2i &r_goal) {
		const int64_t to = SC_SETTING(action, to);
		if (to == SCGridPathAction::THE_MOUSE) {
			r_goal = cell_at(layer, mouse_in_2d(layer));
			return true;
		}
		if (to != SCGridPathAction::A_NODE) {
			r_goal = nearest_cell(SC_SETTING(action, to_cell));
			return true;
		}
		const NodePath path = SC_SETTING(action, to_node_path);
		const Node2D *node = path.is_empty() ? nullptr : in_world(machine_node_at(machine, path));
		r_goal = node ? cell_of(layer, node) : Vector2i();
		return node;
	}

	/// The cells that the variable's list names, and those in which its nodes stand.
	static TypedArray<Vector2i> blocked_cells(
			SCMachineBase *machine, Object *action, const TileMapLayer *layer, const Node2D *walker) {
		TypedArray<Vector2i> blocked;
		const StringName variable = SC_SETTING(action, solid_cells_variable);
		const Variant held = variable.is_empty() ? Variant(Array()) : machine->get_value(variable);
		if (held.get_type() != Variant::ARRAY) {
			action->call(SC_NAME("_warn_blocked"), machine, held);
			return blocked;
		}
		const Array listed = held;
		for (const Variant &each : listed) {
			if (const Node2D *node = in_world(live_object(each))) {
				if (node != walker) {
					blocked.push_back(cell_of(layer, node));
				}
			} else if (each.get_type() == Variant::VECTOR2 || each.get_type() == Variant::VECTOR2I) {
				blocked.push_back(nearest_cell(each));
			}
		}
		return blocked;
	}

	static void tell_of_no_way(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer,
			const Vector2i &start, const Vector2i &goal, bool on_a_wall) {
		const StringName event = SC_SETTING(action, no_path_event);
		if (event.is_empty()) {
			action->call(SC_NAME("_warn"), machine, index, SCGridPathAction::NO_WAY, layer, start, goal, on_a_wall);
		}
		store(machine, SC_SETTING(action, store_path_in), TypedArray<Vector2i>());
		if (machine->still_here()) {
			send_and_finish(machine, index, event);
		}
	}

	static void walk(SCMachineBase *machine, Object *action, int index, TileMapLayer *layer, Node2D *walker,
			const TypedArray<Vector2i> &cells) {
		const bool moves = SC_SETTING(action, move_along);
		const double speed = SC_SETTING(action, cells_per_second);
		const auto middle_of = [layer](const Vector2i &cell) { return layer->to_global(layer->map_to_local(cell)); };
		const Vector2 middle = middle_of(cells[0]);
		PackedVector2Array places;
		for (int64_t i = 1; moves && i < cells.size(); i++) {
			places.push_back(middle_of(cells[i]));
		}
		const uint64_t walker_id = walker->get_instance_id();
		store(machine, SC_SETTING(action, store_path_in), cells.duplicate());
		// Whoever watches the variable may have led out of the state, or freed the walker.
		if (!machine->still_here()) {
			return;
		}
		walker = in_world(ObjectDB::get_instance(walker_id));
		if (places.is_empty() || !walker || !(speed > 0)) {
			if (!places.is_empty() && walker) {
				without_kicks(walker, [&] { walker->set_global_position(places[places.size() - 1]); });
			}
			machine->finish(index);
			return;
		}
		const Ref<Tween> steps = machine->create_tween();
		const Callable put = set_without_kicks(walker, NodePath("global_position"));
		Vector2 from = without_kicks(walker, [&] { return walker->get_global_position(); });
		double left = 1.0 / speed;
		// Whoever turns off between two cells goes round the corner, and not through the wall there.
		if (is_off_line(from, middle, places[0])) {
			const double back = from.distance_to(middle), whole = back + middle.distance_to(places[0]);
			steps->tween_method(put, from, middle, left * back / whole);
			left -= left * back / whole;
			from = middle;
		}
		for (const Vector2 &place : places) {
			steps->tween_method(put, from, place, std::exchange(left, 1.0 / speed));
			from = place;
		}
		machine->finish_with_tween(index, steps);
	}
};

Variant is_square_grid_helper(const Array &arguments) {
	ERR_FAIL_COND_V(arguments.size() != 2, false);
	TileMapLayer *layer = Object::cast_to<TileMapLayer>(live_object(arguments[0]));
	ERR_FAIL_NULL_V(layer, false);
	return is_square_grid_at(layer, arguments[1]);
}

} // namespace

SC_NATIVES(grid_path) {
	register_native_action<GridPath>("grid_path");
	register_native_helper("grid_path_is_square_grid", &is_square_grid_helper);
}
