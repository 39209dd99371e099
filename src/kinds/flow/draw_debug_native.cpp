// What Draw Debug does while a machine runs: it works out the lines of a shape and hands them to the node that draws.
//
// A shape is a row of points in global coordinates, two for each line. Rings and boxes are written once for 2D and 3D.
#include "kinds/action_shapes.h"
#include "kinds/flow/debug_drawings.h"
#include "kinds/flow/draw_debug.h"

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/os.hpp>

#include <array>
#include <cmath>

namespace {

// ---- Shapes ----

static constexpr int RING_LINES = 32;

/// Steps round a circle of radius 1, the first once more at the end.
const std::array<Vector2, RING_LINES + 1> &unit_circle() {
	static const auto circle = [] {
		std::array<Vector2, RING_LINES + 1> steps;
		for (int i = 0; i <= RING_LINES; i++) {
			const double angle = i * FULL_TURN / RING_LINES;
			steps[i] = Vector2((real_t)std::cos(angle), (real_t)std::sin(angle));
		}
		return steps;
	}();
	return circle;
}

/// A ring for each two axes; their length is its radius.
template <typename Points, typename Point>
Points rings(const Point &p_center, std::initializer_list<std::pair<Point, Point>> p_axes) {
	Points lines;
	lines.resize(p_axes.size() * RING_LINES * 2);
	Point *point = lines.ptrw();
	for (const auto &[x, y] : p_axes) {
		for (int i = 0; i < RING_LINES; i++) {
			for (const Vector2 &step : {unit_circle()[i], unit_circle()[i + 1]}) {
				*point++ = p_center + x * step.x + y * step.y;
			}
		}
	}
	return lines;
}

/// The edges of a rectangle or a box; p_half leads from its centre to its sides.
template <typename Points, typename Point, size_t N>
Points box(const Point &p_center, const std::array<Point, N> &p_half) {
	constexpr size_t CORNERS = 1 << N;
	const auto corner = [&](size_t p_number) {
		Point place = p_center;
		for (size_t axis = 0; axis < N; axis++) {
			place += p_number >> axis & 1 ? p_half[axis] : -p_half[axis];
		}
		return place;
	};
	Points lines;
	lines.resize(CORNERS * N);
	Point *point = lines.ptrw();
	for (size_t from = 0; from < CORNERS; from++) {
		for (size_t axis = 0; axis < N; axis++) {
			if (const size_t to = from | 1 << axis; to != from) {
				*point++ = corner(from);
				*point++ = corner(to);
			}
		}
	}
	return lines;
}

PackedVector2Array arrow(const Vector2 &p_from, const Vector2 &p_to) {
	constexpr real_t LONGEST_BARB = 10;
	constexpr real_t SPREAD = 0.5;
	const Vector2 barb = (p_from - p_to).limit_length(LONGEST_BARB);
	if (barb == Vector2()) {
		return {p_from, p_to};
	}
	return {p_from, p_to, p_to, p_to + barb.rotated(SPREAD), p_to, p_to + barb.rotated(-SPREAD)};
}

// ---- Draw Debug ----

struct DrawDebug final : SCRepeatingAction {
	using enum SCDrawDebugAction::Shape;
	using enum SCDrawDebugAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		if ((bool)SC_SETTING(action, debug_only) && !OS::get_singleton()->is_debug_build()) {
			return;
		}
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!has_place(node)) {
			warn(machine, action, index, node ? NO_PLACE : NO_NODE, node);
			return;
		}
		const int64_t shape = SC_SETTING(action, shape);
		Variant end = SC_SETTING(action, to_point);
		if (const NodePath to_path = SC_SETTING(action, to_path); shape == LINE && !to_path.is_empty()) {
			Node *to = machine_node_at(machine, to_path);
			if (!has_place(to)) {
				warn(machine, action, index, to ? NO_PLACE : NO_END, to);
				return;
			}
			end = node_position(to);
		}
		const Color color = SC_SETTING(action, color);
		const double duration = SC_SETTING(action, duration);
		if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
			if (SCDebugDrawings2D *drawer = SCDebugDrawings2D::of(item)) {
				drawer->add(lines_2d(action, shape, item->get_global_transform(), end), color, duration);
			}
		} else if (SCDebugDrawings3D *drawer = SCDebugDrawings3D::of(node)) {
			const Transform3D place = Object::cast_to<Node3D>(node)->get_global_transform();
			drawer->add(lines_3d(action, shape, place, end), color, duration);
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node) {
		action->call(SC_NAME("_warn_draw"), machine, index, which, node);
	}

	static PackedVector2Array lines_2d(Object *action, int64_t shape, const Transform2D &place, const Variant &end) {
		const Vector2 center = place.get_origin();
		switch (shape) {
			case LINE: return {center, to_vector2(end)};
			case RAY: return arrow(center, place.xform(to_vector2(SC_SETTING(action, target_position))));
			case CIRCLE: {
				const real_t radius = (double)SC_SETTING(action, radius);
				return rings<PackedVector2Array>(center, {{Vector2(radius, 0), Vector2(0, radius)}});
			}
			case BOX: {
				const Vector2 half = to_vector2(SC_SETTING(action, size)) * 0.5;
				const Transform2D turned = place.orthonormalized();
				return box<PackedVector2Array>(center, std::array{turned[0] * half.x, turned[1] * half.y});
			}
			default: return {};
		}
	}

	static PackedVector3Array lines_3d(Object *action, int64_t shape, const Transform3D &place, const Variant &end) {
		const Vector3 center = place.get_origin();
		switch (shape) {
			case LINE: return {center, to_vector3(end)};
			case RAY: return {center, place.xform(to_vector3(SC_SETTING(action, target_position)))};
			case CIRCLE: {
				const real_t radius = (double)SC_SETTING(action, radius);
				const Vector3 x(radius, 0, 0);
				const Vector3 y(0, radius, 0);
				const Vector3 z(0, 0, radius);
				return rings<PackedVector3Array>(center, {{x, y}, {x, z}, {y, z}});
			}
			case BOX: {
				const Vector3 half = to_vector3(SC_SETTING(action, size)) * 0.5;
				const Basis turned = place.basis.orthonormalized();
				return box<PackedVector3Array>(center,
						std::array{turned.get_column(0) * half.x, turned.get_column(1) * half.y,
								turned.get_column(2) * half.z});
			}
			default: return {};
		}
	}
};

} // namespace

SC_NATIVES(debug_drawing) { register_native_action<DrawDebug>("draw_debug"); }
