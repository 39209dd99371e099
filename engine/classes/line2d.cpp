// A line through some points.
#include <godot_cpp/classes/line2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Keeps a line's points in order, with its width, colour and closed flag, and lets scripts edit
// them one by one. Reading, moving and removing a point need an index that exists.
ENGINE_CLASS(Line2D)

namespace godot {

void Line2D::set_point_position(int32_t p_index, const Vector2 &p_position) {
	ERR_FAIL_INDEX(p_index, get_point_count());
	points.set(p_index, p_position);
}
Vector2 Line2D::get_point_position(int32_t p_index) const {
	ERR_FAIL_INDEX_V(p_index, get_point_count(), Vector2());
	return points[p_index];
}
int32_t Line2D::get_point_count() const { return (int32_t)points.size(); }
// An index outside the present points, such as the default -1, appends instead of failing. With 3
// points, index 1 puts the new one between the first and second, and index 3 puts it last.
void Line2D::add_point(const Vector2 &p_position, int32_t p_index) {
	if (p_index < 0 || p_index >= get_point_count()) {
		points.push_back(p_position);
	} else {
		points.insert(p_index, p_position);
	}
}
void Line2D::remove_point(int32_t p_index) {
	ERR_FAIL_INDEX(p_index, get_point_count());
	points.remove_at(p_index);
}
void Line2D::clear_points() { points.clear(); }

void Line2D::_bind_methods() {
	BIND_VALUE(points);
	BIND_FLAG(closed);
	BIND_VALUE(width);
	BIND_VALUE(default_color);
	BIND_METHOD(set_point_position, "index", "position");
	BIND_METHOD(get_point_position, "index");
	BIND_METHOD(get_point_count);
	ClassDB::bind_method(D_METHOD("add_point", "position", "index"), &Line2D::add_point, DEFVAL(-1));
	BIND_METHOD(remove_point, "index");
	BIND_METHOD(clear_points);
}

} // namespace godot
