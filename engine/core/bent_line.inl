// Defines godot_cpp/core/bent_line.hpp. Each of the two curves takes this in.
//
// Between two points the line is the cubic that their handles draw. It is measured as a chain of short straight pieces; a
// straight line is a single one, and so its lengths and places are exact.
#include "core/engine_class.hpp"

#include <godot_cpp/core/bent_line.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

namespace godot {

template <typename Place, typename Places>
void BentLine<Place, Places>::change() {
	marks.clear();
	emit_changed();
}

// ---- Points ----

template <typename Place, typename Places>
void BentLine<Place, Places>::set_point_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < 0);
	points.resize(p_count);
	change();
}
template <typename Place, typename Places>
void BentLine<Place, Places>::add_point(
		const Place &p_position, const Place &p_in, const Place &p_out, int32_t p_index) {
	const bool within = p_index >= 0 && p_index < get_point_count();
	points.insert(within ? points.begin() + p_index : points.end(), {p_position, p_in, p_out});
	change();
}
template <typename Place, typename Places>
void BentLine<Place, Places>::remove_point(int32_t p_idx) {
	ERR_FAIL_INDEX(p_idx, get_point_count());
	points.erase(points.begin() + p_idx);
	change();
}
template <typename Place, typename Places>
void BentLine<Place, Places>::clear_points() {
	points.clear();
	change();
}
template <typename Place, typename Places>
void BentLine<Place, Places>::set_part(int32_t p_idx, Place Point::*p_part, const Place &p_value) {
	ERR_FAIL_INDEX(p_idx, get_point_count());
	points[p_idx].*p_part = p_value;
	change();
}
template <typename Place, typename Places>
Place BentLine<Place, Places>::get_part(int32_t p_idx, Place Point::*p_part) const {
	ERR_FAIL_INDEX_V(p_idx, get_point_count(), Place());
	return points[p_idx].*p_part;
}

template <typename Place, typename Places>
void BentLine<Place, Places>::set_points_data(const Places &p_points) {
	ERR_FAIL_COND(p_points.size() % 3 != 0);
	points.clear();
	for (int64_t i = 0; i < p_points.size(); i += 3) {
		points.push_back({p_points[i + 2], p_points[i], p_points[i + 1]});
	}
	change();
}
template <typename Place, typename Places>
Places BentLine<Place, Places>::get_points_data() const {
	Places data;
	for (const Point &each : points) {
		for (const Place &part : {each.in, each.out, each.position}) {
			data.push_back(part);
		}
	}
	return data;
}

// ---- Measuring ----

template <typename Place, typename Places>
void BentLine<Place, Places>::set_bake_interval(float p_distance) {
	bake_interval = p_distance;
	change();
}

template <typename Place, typename Places>
bool BentLine<Place, Places>::is_straight_after(size_t p_point) const {
	return points[p_point].out == Place() && points[p_point + 1].in == Place();
}

template <typename Place, typename Places>
Place BentLine<Place, Places>::place_on_bend(size_t p_point, float p_share) const {
	const Point &from = points[p_point], &to = points[p_point + 1];
	if (is_straight_after(p_point)) {
		return from.position.lerp(to.position, p_share);
	}
	return from.position.bezier_interpolate(from.position + from.out, to.position + to.in, to.position, p_share);
}

template <typename Place, typename Places>
const std::vector<typename BentLine<Place, Places>::Mark> &BentLine<Place, Places>::measured() const {
	constexpr float FEWEST = 8, MOST = 4096;
	if (!marks.empty() || points.empty()) {
		return marks;
	}
	marks.push_back({points[0].position});
	for (size_t i = 0; i + 1 < points.size(); i++) {
		const Point &from = points[i], &to = points[i + 1];
		const float longest = from.out.length() + to.in.length() +
				(from.position + from.out).distance_to(to.position + to.in);
		const int pieces = is_straight_after(i) ? 1 : (int)std::clamp(longest / bake_interval, FEWEST, MOST);
		for (int piece = 1; piece <= pieces; piece++) {
			const float share = (float)piece / (float)pieces;
			const Place place = piece == pieces ? to.position : place_on_bend(i, share);
			marks.push_back({place, marks.back().offset + marks.back().place.distance_to(place), i, share});
		}
	}
	return marks;
}

template <typename Place, typename Places>
float BentLine<Place, Places>::get_baked_length() const {
	return points.empty() ? 0 : measured().back().offset;
}
template <typename Place, typename Places>
Places BentLine<Place, Places>::get_baked_points() const {
	Places places;
	for (const Mark &each : measured()) {
		places.push_back(each.place);
	}
	return places;
}

template <typename Place, typename Places>
Place BentLine<Place, Places>::sample_baked(float p_offset, bool p_cubic) const {
	ERR_FAIL_COND_V_MSG(points.empty(), Place(), "The curve has no points.");
	const std::vector<Mark> &all = measured();
	const auto next = std::upper_bound(all.begin(), all.end(), p_offset,
			[](float p_place, const Mark &p_mark) { return p_place < p_mark.offset; });
	if (next == all.begin() || next == all.end()) {
		return (next == all.end() ? all.back() : all.front()).place;
	}
	const Mark &before = next[-1], &after = *next;
	const float share = (p_offset - before.offset) / (after.offset - before.offset);
	if (!p_cubic) {
		return before.place.lerp(after.place, share);
	}
	const float from = before.point == after.point ? before.share : 0;
	return place_on_bend(after.point, Math::lerp(from, after.share, share));
}

template <typename Place, typename Places>
Place BentLine<Place, Places>::get_closest_point(const Place &p_to_point) const {
	return sample_baked(get_closest_offset(p_to_point));
}
template <typename Place, typename Places>
float BentLine<Place, Places>::get_closest_offset(const Place &p_to_point) const {
	ERR_FAIL_COND_V_MSG(points.empty(), 0, "The curve has no points.");
	const std::vector<Mark> &all = measured();
	float offset = 0, least = all[0].place.distance_squared_to(p_to_point);
	for (size_t i = 1; i < all.size(); i++) {
		const Place start = all[i - 1].place, way = all[i].place - start;
		const float length_squared = way.length_squared();
		if (length_squared == 0) {
			continue;
		}
		const float share = std::clamp((p_to_point - start).dot(way) / length_squared, 0.0f, 1.0f);
		const float distance = (start + way * share).distance_squared_to(p_to_point);
		if (distance < least) {
			least = distance;
			offset = Math::lerp(all[i - 1].offset, all[i].offset, share);
		}
	}
	return offset;
}

/// To be called in the curve's `_bind_methods`.
template <typename Line, typename Place>
void bind_line() {
	using self_type = Line;
	constexpr auto get_class_static = &Line::get_class_static;
	ClassDB::bind_method(D_METHOD("add_point", "position", "in", "out", "index"), &Line::add_point, DEFVAL(Place()),
			DEFVAL(Place()), DEFVAL(-1));
	BIND_METHOD(remove_point, "idx");
	BIND_METHOD(clear_points);
	BIND_METHOD(set_point_position, "idx", "position");
	BIND_METHOD(get_point_position, "idx");
	BIND_METHOD(set_point_in, "idx", "position");
	BIND_METHOD(get_point_in, "idx");
	BIND_METHOD(set_point_out, "idx", "position");
	BIND_METHOD(get_point_out, "idx");
	BIND_METHOD(get_baked_length);
	BIND_METHOD(get_baked_points);
	ClassDB::bind_method(D_METHOD("sample_baked", "offset", "cubic"), &Line::sample_baked, DEFVAL(0.0), DEFVAL(false));
	BIND_METHOD(get_closest_point, "to_point");
	BIND_METHOD(get_closest_offset, "to_point");
	BIND_VALUE(bake_interval);
	BIND_PROPERTY(_data, _set_data, _get_data, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NO_EDITOR);
	BIND_VALUE(point_count);
}

} // namespace godot
