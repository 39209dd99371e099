// What Procedural Placement does while a machine runs. The same seed gives the same places: all draws come from one
// generator, in a fixed order.
#include "common/files.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/scene/placement.h"
#include "kinds/seeds.h"
#include "world/areas.h"
#include "world/joining.h"
#include "world/new_nodes.h"

#include <godot_cpp/classes/fast_noise_lite.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

namespace {

// ---- Spots ----

/// The cells of a grid across an area, measured like the area's half_size.
struct Grid {
	Vector2 cell;
	double columns, rows;

	Grid(const SCArea &area, double cell_size) {
		const Vector2 scale = scale_of(area.shape);
		cell = Vector2((float)(cell_size / scale.x), (float)(cell_size / scale.y));
		columns = std::max(1.0, std::floor(2.0 * area.half_size.x / cell.x));
		rows = std::max(1.0, std::floor(2.0 * area.half_size.y / cell.y));
	}
	Vector2 middle_of(int column, int row) const {
		return Vector2((float)(cell.x * (column + (1 - columns) / 2)), (float)(cell.y * (row + (1 - rows) / 2)));
	}

private:
	static Vector2 scale_of(const Node *shape) {
		const Node3D *deep = Object::cast_to<Node3D>(shape);
		const Vector3 basis = deep ? deep->get_global_transform().basis.get_scale() : Vector3();
		const Vector2 scale =
				deep ? Vector2(basis.x, basis.z) : Object::cast_to<Node2D>(shape)->get_global_transform().get_scale();
		constexpr float LEAST = 0.0001f;
		return Vector2(std::max(std::abs(scale.x), LEAST), std::max(std::abs(scale.y), LEAST));
	}
};

/// Draws the places, in the world.
struct Spots {
	const SCArea area;
	Ref<RandomNumberGenerator> draws;
	Ref<FastNoiseLite> noise;
	const bool by_noise;
	const double threshold;
	Array found;

	Spots(const SCArea &p_area, Object *action, int64_t seed) :
			area(p_area), by_noise((int64_t)SC_SETTING(action, by) == SCProceduralPlacementAction::NOISE),
			threshold(SC_SETTING(action, threshold)) {
		draws.instantiate();
		draws->set_seed((uint64_t)seed);
		noise.instantiate();
		noise->set_seed((int32_t)seed);
		noise->set_frequency(SC_SETTING(action, frequency));
	}

	void scatter(int64_t count) {
		constexpr int TRIES_IN_CLUMPS = 30;
		for (int64_t left = by_noise ? TRIES_IN_CLUMPS * count : count; left > 0 && found.size() < count; left--) {
			const Variant place = area.place_of(random_spot());
			if (!by_noise || is_in_clump(place)) {
				found.push_back(place);
			}
		}
	}

	void fill(const Grid &grid, double jitter, double chance) {
		const float nudge = (float)std::min(jitter, 1.0);
		for (int row = 0; row < grid.rows; row++) {
			for (int column = 0; column < grid.columns; column++) {
				Vector2 spot = grid.middle_of(column, row);
				if (jitter > 0) {
					const double across = draws->randf_range(-0.5, 0.5);
					spot += Vector2((float)across, (float)draws->randf_range(-0.5, 0.5)) * grid.cell * nudge;
				}
				if (area.is_round && (spot / area.half_size).length_squared() > 1) {
					continue;
				}
				const Variant place = area.place_of(spot);
				if (by_noise ? is_in_clump(place) : draws->randf() < chance) {
					found.push_back(place);
				}
			}
		}
	}

private:
	Vector2 random_spot() {
		if (area.is_round) {
			const float angle = (float)(draws->randf() * FULL_TURN);
			return Vector2(std::cos(angle), std::sin(angle)) * std::sqrt(draws->randf()) * area.half_size;
		}
		const double across = draws->randf_range(-area.half_size.x, area.half_size.x);
		return Vector2((float)across, (float)draws->randf_range(-area.half_size.y, area.half_size.y));
	}
	bool is_in_clump(const Variant &place) const {
		const Vector3 there = to_vector3(place);
		return noise->get_noise_2d(there.x, place.get_type() == Variant::VECTOR2 ? there.y : there.z) > threshold;
	}
};

// ---- The action ----

struct ProceduralPlacement final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (machine->is_inside_tree()) {
			place(machine, action, index);
		}
		machine->finish(index);
	}

private:
	static void place(SCMachineBase *machine, Object *action, int index) {
		const auto warn = [&](SCProceduralPlacementAction::Problem which, const Variant &about = Variant(),
								  const Variant &extra = Variant()) {
			action->call(
					SC_NAME("_warn_placement"), machine, index, which, about, extra, SCProceduralPlacementAction::MOST);
		};
		const String scene_path = SC_SETTING(action, scene_path);
		const Ref<PackedScene> scene = scene_at(resource_path(scene_path));
		if (scene.is_null()) {
			return warn(SCProceduralPlacementAction::NO_SCENE);
		}
		const NodePath area_path = SC_SETTING(action, area_path);
		Node *holder = area_path.is_empty() ? machine_target(machine) : machine_node_at(machine, area_path);
		const std::optional<SCArea> area =
				holder && holder->is_inside_tree() ? area_of_shape(area_shape_of(holder)) : std::nullopt;
		if (!area) {
			return warn(SCProceduralPlacementAction::NO_AREA, holder);
		}
		const bool in_grid = (int64_t)SC_SETTING(action, layout) == SCProceduralPlacementAction::GRID;
		const int64_t count = SC_SETTING(action, count);
		const double cell_size = SC_SETTING(action, cell_size);
		if (in_grid ? !(cell_size > 0) : count < 1) {
			return warn(in_grid ? SCProceduralPlacementAction::NO_CELL_SIZE : SCProceduralPlacementAction::NONE_WANTED);
		}
		const Grid grid(*area, in_grid ? cell_size : 1);
		if (in_grid && !(grid.columns * grid.rows <= SCProceduralPlacementAction::MOST)) {
			return warn(
					SCProceduralPlacementAction::TOO_MANY_CELLS, area->shape, whole_number(grid.columns * grid.rows));
		}
		if (!in_grid && count > SCProceduralPlacementAction::MOST) {
			warn(SCProceduralPlacementAction::TOO_MANY_WANTED);
		}

		const int64_t seed = seed_or_new_one(SC_SETTING(action, placement_seed));
		const StringName store_seed_in = SC_SETTING(action, store_seed_in);
		Node *parent = parent_for_new_nodes(
				machine, SC_SETTING(action, parent_path), [&] { warn(SCProceduralPlacementAction::NO_PARENT); });
		if (SC_SETTING(action, clear_first)) {
			take_away(parent, scene_path);
		}
		Spots spots(*area, action, seed);
		if (in_grid) {
			spots.fill(grid, SC_SETTING(action, jitter), SC_SETTING(action, chance));
		} else {
			spots.scatter(std::min<int64_t>(count, SCProceduralPlacementAction::MOST));
		}
		const SCSceneCopies copies("Procedural Placement", scene, machine, parent);
		const bool turns = SC_SETTING(action, random_rotation);
		store(machine, store_seed_in, seed);
		for (const Variant &spot : spots.found) {
			const auto put = [&](Node *copy, const Node *home) {
				Node3D *deep = Object::cast_to<Node3D>(copy);
				Node2D *flat = Object::cast_to<Node2D>(copy);
				if (spot.get_type() == Variant::VECTOR3 ? !deep : !flat) {
					warn(SCProceduralPlacementAction::OTHER_WORLD, copy, spot);
					return false;
				}
				put_new_node(copy, home, spot);
				if (turns) {
					const float turn = (float)(spots.draws->randf() * FULL_TURN);
					deep ? deep->rotate_y(turn) : flat->set_rotation(turn);
				}
				copy->set_meta(SC_NAME("tallowmere_placed_by"), scene_path);
				return true;
			};
			if (!copies.bring(put)) {
				break;
			}
		}
	}

	static Ref<PackedScene> scene_at(const String &path) {
		ResourceLoader *loader = ResourceLoader::get_singleton();
		return !path.is_empty() && loader->exists(path) ? loader->load(path) : Ref<Resource>();
	}

	static void take_away(Node *parent, const String &scene_path) {
		for (const Variant &child : Array(parent->get_children())) {
			Node *node = Object::cast_to<Node>(child);
			if (String(node->get_meta(SC_NAME("tallowmere_placed_by"), "")) == scene_path) {
				node->queue_free();
			}
		}
	}
};

} // namespace

SC_NATIVES(placement) { register_native_action<ProceduralPlacement>("procedural_placement"); }
