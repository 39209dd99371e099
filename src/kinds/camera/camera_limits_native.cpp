// What Camera Limits does while a machine runs: it measures a level and sets a camera's limits.
//
// A level ends where its ground does, to the left, to the right and below. Above, it only does where it is closed: who climbs
// the highest hill under the open sky is to be seen up there. Below a ceiling is room for somebody; ground is solid all the way
// down, but for a cave here and there. The wall at the back of a cave, and a meadow that is seen from above, are closed, too:
// they are drawn up to their edge, and have nothing solid there.
#include "common/loops.h"
#include "kinds/action_shapes.h"
#include "kinds/camera/camera_limits.h"
#include "world/collision_shapes.h"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_source.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world_boundary_shape2d.hpp>

#include <algorithm>
#include <optional>
#include <vector>

namespace {

// ---- Measuring ----

/// In the world of the canvas; none for what covers nothing.
using Area = std::optional<Rect2>;

struct Level {
	Area area;
	std::vector<Rect2> shapes;
	/// What may close it above: a ceiling with room below it, or the edge of what lies behind that room.
	std::vector<Rect2> tops;

	void add(const Area &more) {
		if (more) {
			area = area ? area->merge(*more) : *more;
		}
	}
	void add_solid(const Area &solid) {
		add(solid);
		if (solid) {
			shapes.push_back(*solid);
		}
	}
};

Area area_of_shape(Node *node) {
	if (const CollisionShape2D *shape = Object::cast_to<CollisionShape2D>(node)) {
		// An endless floor has no edges, only a line in the editor.
		const Ref<Shape2D> form = shape->get_shape();
		return form.is_null() || Object::cast_to<WorldBoundaryShape2D>(form.ptr())
				? Area()
				: Area(shape->get_global_transform().xform(form->get_rect()));
	}
	const CollisionPolygon2D *outline = Object::cast_to<CollisionPolygon2D>(node);
	const PackedVector2Array points = outline ? outline->get_polygon() : PackedVector2Array();
	if (points.is_empty()) {
		return {};
	}
	Rect2 around(points[0], Vector2());
	for (const Vector2 &point : points) {
		around.expand_to(point);
	}
	return outline->get_global_transform().xform(around);
}

/// What a layer of tiles has in its cells.
class Cells {
	enum Cell { NOTHING, BACKGROUND, SOLID };

	const TileMapLayer *layer;
	const Ref<TileSet> tiles;
	const int physics_layers;

	/// The engine complains when it is asked for a tile that its set has lost.
	Cell at(int x, int y) const {
		const Vector2i cell(x, y);
		const int32_t source = layer->get_cell_source_id(cell);
		const Ref<TileSetSource> sheet = tiles->has_source(source) ? tiles->get_source(source) : Ref<TileSetSource>();
		const Vector2i tile = layer->get_cell_atlas_coords(cell);
		if (sheet.is_null() || !sheet->has_tile(tile) ||
				!sheet->has_alternative_tile(tile, layer->get_cell_alternative_tile(cell))) {
			return NOTHING;
		}
		const TileData *data = layer->get_cell_tile_data(cell);
		// A scene fills its cell, too, and has no data.
		return !data || is_solid(data, physics_layers) ? SOLID : BACKGROUND;
	}

public:
	Cells(const TileMapLayer *p_layer, const Ref<TileSet> &p_tiles) :
			layer(p_layer), tiles(p_tiles), physics_layers(p_tiles->get_physics_layers_count()) {}

	bool have_solid_ones() const {
		const TypedArray<Vector2i> used = layer->get_used_cells();
		return std::any_of(
				begin(used), end(used), [this](const Vector2i &cell) { return at(cell.x, cell.y) == SOLID; });
	}

	/// Whether somebody in this column, from first to last, has the edge of the level above him.
	bool are_closed_above(int x, int first, int last) const {
		// Grass and flowers that stand on a hill are no room.
		constexpr int ROOM = 3;
		const Cell top = at(x, first);
		if (top == NOTHING) {
			return false;
		}
		int y = first + 1;
		while (y <= last && at(x, y) == top) {
			y++;
		}
		return top == SOLID ? y <= last : y - first >= ROOM;
	}
};

void add_tiles(Level &level, const TileMapLayer *layer) {
	const Rect2i cells = layer->get_used_rect();
	const Ref<TileSet> tiles = layer->get_tile_set();
	if (cells.size == Vector2i() || tiles.is_null()) {
		return;
	}
	const Vector2 size = tiles->get_tile_size();
	const Vector2i first = cells.position, last = cells.get_end() - Vector2i(1, 1);
	const auto area_of_cell = [&](int x, int y) {
		return layer->get_global_transform().xform(Rect2(layer->map_to_local(Vector2i(x, y)) - size * 0.5f, size));
	};
	for (const int y : {first.y, last.y}) {
		for (const int x : {first.x, last.x}) {
			level.add(area_of_cell(x, y));
		}
	}
	const Cells kinds(layer, tiles);
	for (int x = first.x; x <= last.x; x++) {
		if (kinds.are_closed_above(x, first.y, last.y)) {
			level.tops.push_back(area_of_cell(x, first.y));
		}
	}
}

/// An old sketch, or what another level needs. Hidden walls still stop the hero.
bool is_left_out(const Node *node) {
	const TileMapLayer *layer = Object::cast_to<TileMapLayer>(node);
	const Ref<TileSet> tiles = layer ? layer->get_tile_set() : Ref<TileSet>();
	return tiles.is_valid() &&
			(!layer->is_enabled() || (!layer->is_visible() && !Cells(layer, tiles).have_solid_ones()));
}

/// Adds a body with its shapes or a tile layer, and no other node.
void add_own_area(Level &level, Node *node) {
	if (const TileMapLayer *layer = Object::cast_to<TileMapLayer>(node)) {
		add_tiles(level, layer);
	} else if (Object::cast_to<StaticBody2D>(node)) {
		for (int i = 0; i < node->get_child_count(); i++) {
			level.add_solid(area_of_shape(node->get_child(i)));
		}
	}
}

Level level_in(Node *node) {
	Level level;
	if (const Control *control = Object::cast_to<Control>(node)) {
		level.add(control->get_global_transform().xform(Rect2(Vector2(), control->get_size())));
		return level;
	}
	add_own_area(level, node);
	if (!node || Object::cast_to<TileMapLayer>(node)) {
		return level;
	}
	const TypedArray<Node> below = node->find_children("*", "", true, false);
	for (int64_t i = 0; i < below.size(); i++) {
		Node *each = live_node(below[i]);
		if (!is_going(each, node) && !is_left_out(each)) {
			add_own_area(level, each);
		}
	}
	return level;
}

Variant area_of(const Array &arguments) {
	const Area area = level_in(arguments.is_empty() ? nullptr : live_node(arguments[0])).area;
	return area ? Variant(*area) : Variant();
}

/// Whether at least half of the level is closed above.
bool is_closed_above(Level &level) {
	constexpr float PIXEL = 1;
	const auto reaches_top = [&](const Rect2 &solid) { return solid.position.y <= level.area->position.y + PIXEL; };
	for (const Rect2 &shape : level.shapes) {
		const Vector2 below(shape.get_center().x, shape.get_end().y + PIXEL);
		const auto fills = [&](const Rect2 &other) { return other.has_point(below); };
		if (reaches_top(shape) && fills(*level.area) && std::none_of(level.shapes.begin(), level.shapes.end(), fills)) {
			level.tops.push_back(shape);
		}
	}
	std::sort(level.tops.begin(), level.tops.end(),
			[](const Rect2 &a, const Rect2 &b) { return a.position.x < b.position.x; });
	float closed = 0, closed_up_to = level.area->position.x;
	for (const Rect2 &top : level.tops) {
		if (reaches_top(top) && top.get_end().x > closed_up_to) {
			closed += top.get_end().x - std::max(top.position.x, closed_up_to);
			closed_up_to = top.get_end().x;
		}
	}
	return closed * 2 >= level.area->size.x;
}

// ---- Limiting ----

/// The current scene, or what the machine belongs to when it lies elsewhere.
Node *level_around(Node *machine) {
	Node *scene = machine->is_inside_tree() ? machine->get_tree()->get_current_scene() : nullptr;
	if (scene && scene->is_ancestor_of(machine)) {
		return scene;
	}
	return machine->get_owner() ? machine->get_owner() : machine->get_parent();
}

/// Without an area the camera may go as far as the engine lets it.
void limit(Camera2D *camera, const Area &area, bool is_open_above = false) {
	constexpr int64_t FURTHEST = 10000000;
	const auto set = [&](Side side, double edge) {
		camera->set_limit(side, (int32_t)std::clamp(whole_number(edge), -FURTHEST, FURTHEST));
	};
	const Vector2 start = area ? area->position : Vector2(-FURTHEST, -FURTHEST);
	const Vector2 end = area ? area->get_end() : Vector2(FURTHEST, FURTHEST);
	set(SIDE_LEFT, std::floor(start.x));
	set(SIDE_TOP, is_open_above ? -FURTHEST : std::floor(start.y));
	set(SIDE_RIGHT, std::ceil(end.x));
	set(SIDE_BOTTOM, std::ceil(end.y));
}

struct CameraLimits final : SCNativeAction {
	using enum SCCameraLimitsAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Camera2D *camera = camera_at(machine, SC_SETTING(action, camera_path));
		if (!camera) {
			action->call(SC_NAME("_warn_limits"), machine, index, (int)NO_CAMERA);
		} else if ((int)SC_SETTING(action, keep) == SCCameraLimitsAction::NO_LIMITS) {
			limit(camera, {});
		} else {
			const NodePath path = SC_SETTING(action, area_path);
			Node *measured = path.is_empty() ? level_around(machine) : machine_node_at(machine, path);
			Level level = level_in(measured);
			// Round a level without a ceiling, a designer can draw a Control, which counts as it is drawn.
			const bool is_open_above =
					level.area && !Object::cast_to<Control>(measured) && is_under_the_sky(level, machine, camera);
			limit(camera, level.area, is_open_above);
			if (!level.area) {
				action->call(SC_NAME("_warn_limits"), machine, index, (int)NO_AREA);
			} else if (path.is_empty() && leaves_out_hero(*level.area, machine, camera)) {
				action->call(SC_NAME("_warn_limits"), machine, index, (int)HERO_OUTSIDE);
			}
		}
		machine->finish(index);
	}

private:
	/// Null when nobody can be told.
	static const CharacterBody2D *hero_of(SCMachineBase *machine, const Camera2D *camera) {
		const CharacterBody2D *hero = Object::cast_to<CharacterBody2D>(machine_target(machine));
		return hero ? hero : Object::cast_to<CharacterBody2D>(camera->get_parent());
	}

	/// He may stand on top of it.
	static bool leaves_out_hero(const Rect2 &area, SCMachineBase *machine, const Camera2D *camera) {
		const CharacterBody2D *hero = hero_of(machine, camera);
		const Vector2 place = hero ? hero->get_global_position() : area.get_center();
		const bool is_from_above = hero && hero->get_motion_mode() == CharacterBody2D::MOTION_MODE_FLOATING;
		return place.x < area.position.x || place.x > area.get_end().x || place.y > area.get_end().y ||
				(is_from_above && place.y < area.position.y);
	}

	static bool is_under_the_sky(Level &level, SCMachineBase *machine, const Camera2D *camera) {
		const CharacterBody2D *hero = hero_of(machine, camera);
		if (hero && hero->get_motion_mode() == CharacterBody2D::MOTION_MODE_FLOATING) {
			// He is seen from above.
			return false;
		}
		// The camera of a character may still be on its way to him.
		const Node2D *seen = hero ? static_cast<const Node2D *>(hero) : camera;
		return seen->get_global_position().y < level.area->position.y || !is_closed_above(level);
	}

	static Camera2D *camera_at(SCMachineBase *machine, const NodePath &path) {
		if (!path.is_empty()) {
			return Object::cast_to<Camera2D>(machine_node_at(machine, path));
		}
		return machine->is_inside_tree() ? machine->get_viewport()->get_camera_2d() : nullptr;
	}
};

} // namespace

SC_NATIVES(camera_limits) {
	register_native_action<CameraLimits>("camera_limits");
	register_native_helper("camera_limits_area_of", &area_of);
}
