// What Grid Map Cell does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/tiles/grid_map_cell.h"
#include "world/mouse_place.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/mesh_library.hpp>

#include <cmath>
#include <optional>

namespace {

struct GridMapCell final : SCRepeatingAction {
	using K = SCGridMapCellAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *node = node_for_path(machine, SC_SETTING(action, grid_path));
		GridMap *grid = Object::cast_to<GridMap>(node);
		Vector3i cell;
		if (!grid || !grid->is_inside_tree()) {
			warn(machine, action, index, K::NO_GRID, node);
		} else if (find_cell(machine, action, index, grid, cell)) {
			work_on(machine, action, index, grid, cell);
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, K::Problem which, const Node *about) {
		warn_action_once(machine, action, index, SC_NAME("_warn"), which, about);
	}

	/// In the piece that the mouse points at, or before it, where a new one goes. Nothing for nowhere.
	///
	/// Without an offset, a new piece takes the place of the ground in the grid's own plane; and so it is where something else
	/// lies before the grid, such as the invisible wall around a map. An offset counts from the cell below the new piece, and
	/// for the others from the ground.
	static std::optional<Vector3> pointed_at(GridMap *grid, bool is_for_new_one, bool has_offset) {
		constexpr float HAIR = 0.01f;
		const float height = grid->get_global_position().y, cell = grid->get_cell_size().y;
		const Dictionary hit = has_offset && !is_for_new_one ? Dictionary() : mouse_hit_on(grid);
		if (!hit.is_empty() && (has_offset || std::abs(Vector3(hit["position"]).y - height) > HAIR * cell)) {
			const Vector3 below = has_offset ? Vector3(0, cell, 0) : Vector3();
			return Vector3(hit["position"]) + Vector3(hit["normal"]) * (is_for_new_one ? HAIR : -HAIR) * cell - below;
		}
		const Variant on_plane = mouse_in_3d(grid->get_viewport()->get_camera_3d(), height);
		return is_null_or_freed(on_plane) ? std::nullopt
										  : std::optional(to_vector3(on_plane) - Vector3(0, cell / 2, 0));
	}

	static bool find_cell(SCMachineBase *machine, Object *action, int index, GridMap *grid, Vector3i &r_cell) {
		Vector3 place;
		if ((int64_t)SC_SETTING(action, at) == K::THE_MOUSE) {
			const bool has_offset = (Vector3i)SC_SETTING(action, cell_offset) != Vector3i();
			const auto pointed = pointed_at(grid, (int64_t)SC_SETTING(action, change) == K::SET, has_offset);
			if (!pointed) {
				return false;
			}
			place = *pointed;
		} else {
			Node *node = node_for_path(machine, SC_SETTING(action, at_node_path));
			if (!has_place(node)) {
				warn(machine, action, index, node ? K::NO_PLACE : K::NO_NODE, node);
				return false;
			}
			place = to_vector3(node_position(node));
		}
		r_cell = grid->local_to_map(grid->to_local(place)) + (Vector3i)SC_SETTING(action, cell_offset);
		return true;
	}

	static void work_on(SCMachineBase *machine, Object *action, int index, GridMap *grid, const Vector3i &cell) {
		switch ((int64_t)SC_SETTING(action, change)) {
			case K::CLEAR: change_to(grid, cell, GridMap::INVALID_CELL_ITEM, 0); break;
			case K::GET: tell(machine, action, grid, cell); break;
			default: put(machine, action, index, grid, cell); break;
		}
	}

	static void change_to(GridMap *grid, const Vector3i &cell, int32_t piece, int32_t turned) {
		const int32_t before = grid->get_cell_item(cell);
		if (before == piece &&
				(piece == GridMap::INVALID_CELL_ITEM || grid->get_cell_item_orientation(cell) == turned)) {
			return;
		}
		if (before != GridMap::INVALID_CELL_ITEM) {
			// What rests on the piece falls.
			wake_all_sleepers(grid->get_tree());
		}
		grid->set_cell_item(cell, piece, turned);
	}

	static void tell(SCMachineBase *machine, Object *action, GridMap *grid, const Vector3i &cell) {
		const StringName has_piece = SC_SETTING(action, store_has_piece_in), name = SC_SETTING(action, store_name_in);
		const int32_t item = grid->get_cell_item(cell);
		const bool found = item != GridMap::INVALID_CELL_ITEM;
		const StringName event = found ? SC_SETTING(action, found_event) : SC_SETTING(action, empty_event);
		const Ref<MeshLibrary> pieces = grid->get_mesh_library();
		const String called = found && pieces.is_valid() ? pieces->get_item_name(item) : String();
		store(machine, has_piece, found);
		store(machine, name, called);
		send_at_last(machine, event);
	}

	static void put(SCMachineBase *machine, Object *action, int index, GridMap *grid, const Vector3i &cell) {
		const Ref<MeshLibrary> pieces = grid->get_mesh_library();
		const int32_t piece = SC_SETTING(action, piece);
		if (pieces.is_null() || !pieces->get_item_list().has(piece)) {
			warn(machine, action, index, pieces.is_null() ? K::NO_LIBRARY : K::NO_PIECE, grid);
			return;
		}
		const double quarters = SC_SETTING(action, turn);
		const Basis turned(Vector3(0, 1, 0), (real_t)(quarters * FULL_TURN / 4));
		change_to(grid, cell, piece, grid->get_orthogonal_index_from_basis(turned));
	}
};

} // namespace

SC_NATIVES(grid_map_cell) { register_native_action<GridMapCell>("grid_map_cell"); }
