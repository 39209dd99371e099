// A curve through points. Between two of them it is the cubic that leaves the one and reaches the other as steeply as
// their tangents say.
#include <godot_cpp/classes/curve.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

// Holds points in order of their x and reads the height between two neighbours from a cubic.
// Adding or removing a point keeps that order, renews the slopes of linear sides and emits the
// change. The lookup is a binary search, so sampling and adding both rely on the order. For
// storage, points and limits are packed into two flat arrays.
ENGINE_CLASS(Curve)

namespace godot {

/// Files list this many values for each point.
static constexpr int64_t VALUES_OF_POINT = 5;
// With no points to hold them apart, the domain's ends keep at least this distance.
static constexpr float LEAST_DOMAIN = 0.01f;

// A point exactly at p_x counts as left of it: among points at 0, 0.5 and 1, asking for 0.5 finds
// the one at 1.
std::vector<Curve::Point>::const_iterator Curve::first_right_of(float p_x) const {
	return std::upper_bound(points.begin(), points.end(), p_x,
			[](float p_place, const Point &p_point) { return p_place < p_point.position.x; });
}

// Only x is clamped to the domain, the height is free. A point at an x already taken goes behind
// those there.
int32_t Curve::add_point(const Vector2 &p_position, float p_left_tangent, float p_right_tangent,
		Curve::TangentMode p_left_mode, Curve::TangentMode p_right_mode) {
	const Vector2 position(std::clamp(p_position.x, min_domain, max_domain), p_position.y);
	const auto place = first_right_of(position.x);
	// Worked out before the insert, which makes the iterator invalid.
	const auto index = (int32_t)(place - points.begin());
	points.insert(place, {position, p_left_tangent, p_right_tangent, p_left_mode, p_right_mode});
	straighten_linear_sides();
	emit_changed();
	return index;
}
void Curve::remove_point(int32_t p_index) {
	ERR_FAIL_INDEX(p_index, get_point_count());
	points.erase(points.begin() + p_index);
	straighten_linear_sides();
	emit_changed();
}
void Curve::clear_points() {
	points.clear();
	emit_changed();
}
int32_t Curve::get_point_count() const { return (int32_t)points.size(); }
void Curve::set_point_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < 0);
	// Points leave from the right end. New ones are placed by x like others, so growing a curve
	// with points at 0 and 1 puts the new one at index 1, not at the end.
	while (get_point_count() > p_count) {
		remove_point(get_point_count() - 1);
	}
	while (get_point_count() < p_count) {
		add_point(Vector2());
	}
}
Vector2 Curve::get_point_position(int32_t p_index) const {
	ERR_FAIL_INDEX_V(p_index, get_point_count(), Vector2());
	return points[p_index].position;
}

// Must run after points come or go, since a linear slope depends on the neighbour. From (0, 0) to
// (0.5, 1) it is 2; two points at the same x get 0 instead of a division by zero.
void Curve::straighten_linear_sides() {
	for (size_t i = 1; i < points.size(); i++) {
		Point &left = points[i - 1], &right = points[i];
		const Vector2 way = right.position - left.position;
		const float steepness = way.x > 0 ? way.y / way.x : 0;
		if (left.right_mode == TANGENT_LINEAR) {
			left.right_tangent = steepness;
		}
		if (right.left_mode == TANGENT_LINEAR) {
			right.left_tangent = steepness;
		}
	}
}

float Curve::sample(float p_offset) const {
	if (points.empty()) {
		return 0;
	}
	// From here on, left is at or before the offset and right is strictly after it, so the width
	// is above zero. Offsets outside the points take the height of the nearest end.
	const auto next = first_right_of(p_offset);
	if (next == points.begin() || next == points.end()) {
		return (next == points.end() ? points.back() : points.front()).position.y;
	}
	const Point &left = next[-1], &right = *next;
	const float width = right.position.x - left.position.x;
	// The inner control heights lie a third of the width along each tangent, which gives the cubic
	// those slopes at its ends. From (0, 0) to (1, 1) with flat tangents, 0.25 gives 0.15625.
	return Math::bezier_interpolate(left.position.y, left.position.y + left.right_tangent * width / 3,
			right.position.y - right.left_tangent * width / 3, right.position.y, (p_offset - left.position.x) / width);
}

// No limit cuts off a point.
void Curve::set_min_domain(float p_min) {
	min_domain = std::min(p_min, points.empty() ? max_domain - LEAST_DOMAIN : points.front().position.x);
	emit_changed();
}
float Curve::get_min_domain() const { return min_domain; }
void Curve::set_max_domain(float p_max) {
	max_domain = std::max(p_max, points.empty() ? min_domain + LEAST_DOMAIN : points.back().position.x);
	emit_changed();
}
float Curve::get_max_domain() const { return max_domain; }
void Curve::set_min_value(float p_min) { min_value = p_min; }
float Curve::get_min_value() const { return min_value; }
void Curve::set_max_value(float p_max) { max_value = p_max; }
float Curve::get_max_value() const { return max_value; }

// Takes the points in the order listed, without sorting or clamping, so they must come by rising
// x, as _get_data() writes them. Ten values make two points; eleven are refused and the old points
// stay.
void Curve::_set_data(const Array &p_data) {
	ERR_FAIL_COND(p_data.size() % VALUES_OF_POINT != 0);
	points.clear();
	for (int64_t i = 0; i < p_data.size(); i += VALUES_OF_POINT) {
		points.push_back({p_data[i], p_data[i + 1], p_data[i + 2], (TangentMode)(int64_t)p_data[i + 3],
				(TangentMode)(int64_t)p_data[i + 4]});
	}
	emit_changed();
}
Array Curve::_get_data() const {
	Array data;
	for (const Point &point : points) {
		data.append_array(Array::make(
				point.position, point.left_tangent, point.right_tangent, point.left_mode, point.right_mode));
	}
	return data;
}
void Curve::_set_limits(const Array &p_limits) {
	ERR_FAIL_COND(p_limits.size() != 4);
	// Written straight to the fields, as the setters would bend each domain end to the points or
	// the other end present at that moment.
	min_value = p_limits[0];
	max_value = p_limits[1];
	min_domain = p_limits[2];
	max_domain = p_limits[3];
}
Array Curve::_get_limits() const { return Array::make(min_value, max_value, min_domain, max_domain); }

void Curve::_bind_methods() {
	ClassDB::bind_method(D_METHOD("add_point", "position", "left_tangent", "right_tangent", "left_mode", "right_mode"),
			&Curve::add_point, DEFVAL(0.0), DEFVAL(0.0), DEFVAL(TANGENT_FREE), DEFVAL(TANGENT_FREE));
	BIND_METHOD(remove_point, "index");
	BIND_METHOD(clear_points);
	BIND_METHOD(get_point_position, "index");
	BIND_METHOD(sample, "offset");
	// The four limits are shown in the editor but not stored; _limits and _data are stored but not
	// shown.
	BIND_VALUE(min_domain, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR);
	BIND_VALUE(max_domain, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR);
	BIND_VALUE(min_value, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR);
	BIND_VALUE(max_value, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_EDITOR);
	BIND_PROPERTY(_limits, _set_limits, _get_limits, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_PROPERTY(_data, _set_data, _get_data, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_VALUE(point_count);

	BIND_ENUM_CONSTANT(TANGENT_FREE);
	BIND_ENUM_CONSTANT(TANGENT_LINEAR);
	BIND_ENUM_CONSTANT(TANGENT_MODE_COUNT);
}

} // namespace godot
