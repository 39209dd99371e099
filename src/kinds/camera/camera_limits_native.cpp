// What Camera Limits does while a machine runs: it measures a level and sets a camera's limits.
#include "kinds/camera/camera_limits.h"
#include "kinds/shapes.h"
#include "world/cameras.h"

#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world_boundary_shape2d.hpp>

#include <algorithm>
#include <optional>

namespace {

// ---- Measuring ----

/// In the world of the canvas; none for what covers nothing.
using Area = std::optional<Rect2>;

void add_to(Area &area, const Area &more) {
	if (more) {
		area = area ? area->merge(*more) : *more;
	}
}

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

Area area_of_tiles(const TileMapLayer *layer) {
	const Rect2i cells = layer->get_used_rect();
	const Ref<TileSet> tiles = layer->get_tile_set();
	if (cells.size == Vector2i() || tiles.is_null()) {
		return {};
	}
	const Vector2 half = Vector2(tiles->get_tile_size()) * 0.5f;
	const Vector2i last = cells.position + cells.size - Vector2i(1, 1);
	const auto middle_of = [&](int x, int y) { return layer->map_to_local(Vector2i(x, y)); };
	Rect2 around(middle_of(cells.position.x, cells.position.y), Vector2());
	for (const int y : {cells.position.y, last.y}) {
		for (const int x : {cells.position.x, last.x}) {
			const Vector2 middle = middle_of(x, y);
			around.expand_to(middle - half);
			around.expand_to(middle + half);
		}
	}
	return layer->get_global_transform().xform(around);
}

/// Of a body with its shapes or of a tile layer; none for any other node.
Area own_area(Node *node) {
	if (const TileMapLayer *layer = Object::cast_to<TileMapLayer>(node)) {
		return area_of_tiles(layer);
	}
	Area area;
	if (Object::cast_to<StaticBody2D>(node)) {
		for (int i = 0; i < node->get_child_count(); i++) {
			add_to(area, area_of_shape(node->get_child(i)));
		}
	}
	return area;
}

Area area_around(Node *node) {
	if (!node) {
		return {};
	}
	if (const Control *control = Object::cast_to<Control>(node)) {
		return control->get_global_rect();
	}
	Area area = own_area(node);
	if (Object::cast_to<TileMapLayer>(node)) {
		return area;
	}
	const TypedArray<Node> below = node->find_children("*", "", true, false);
	for (int64_t i = 0; i < below.size(); i++) {
		Node *each = live_node(below[i]);
		if (!is_going(each, node)) {
			add_to(area, own_area(each));
		}
	}
	return area;
}

Variant area_of(const Array &arguments) {
	const Area area = area_around(arguments.is_empty() ? nullptr : live_node(arguments[0]));
	return area ? Variant(*area) : Variant();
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
void limit(Camera2D *camera, const Area &area) {
	constexpr int64_t FURTHEST = 10000000;
	const auto set = [&](Side side, double edge) {
		camera->set_limit(side, (int32_t)std::clamp(whole_number(edge), -FURTHEST, FURTHEST));
	};
	const Vector2 start = area ? area->position : Vector2(-FURTHEST, -FURTHEST);
	const Vector2 end = area ? area->get_end() : Vector2(FURTHEST, FURTHEST);
	set(SIDE_LEFT, std::floor(start.x));
	set(SIDE_TOP, std::floor(start.y));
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
			const Area area = area_around(path.is_empty() ? level_around(machine) : machine_node_at(machine, path));
			limit(camera, area);
			if (!area) {
				action->call(SC_NAME("_warn_limits"), machine, index, (int)NO_AREA);
			}
		}
		machine->finish(index);
	}

private:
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
