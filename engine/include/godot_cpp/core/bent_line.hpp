// What a line through points has in common in 2D and in 3D. The engine knows no common base of the two, so each puts this
// between itself and its parent. core/bent_line.inl defines it.
#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

template <typename Place, typename Places>
class BentLine : public Resource {
public:
	int32_t get_point_count() const { return (int32_t)points.size(); }
	void set_point_count(int32_t p_count);
	/// The handles, measured from the point, bend the line before and after it.
	void add_point(
			const Place &p_position, const Place &p_in = Place(), const Place &p_out = Place(), int32_t p_index = -1);
	void remove_point(int32_t p_idx);
	void clear_points();
	void set_point_position(int32_t p_idx, const Place &p_position) { set_part(p_idx, &Point::position, p_position); }
	Place get_point_position(int32_t p_idx) const { return get_part(p_idx, &Point::position); }
	void set_point_in(int32_t p_idx, const Place &p_position) { set_part(p_idx, &Point::in, p_position); }
	Place get_point_in(int32_t p_idx) const { return get_part(p_idx, &Point::in); }
	void set_point_out(int32_t p_idx, const Place &p_position) { set_part(p_idx, &Point::out, p_position); }
	Place get_point_out(int32_t p_idx) const { return get_part(p_idx, &Point::out); }

	/// The line is measured in pieces of about this length.
	void set_bake_interval(float p_distance);
	float get_bake_interval() const { return bake_interval; }
	float get_baked_length() const;
	Places get_baked_points() const;
	/// The place so far along the line. p_cubic: on the bend itself, not on the straight piece that stands for it.
	Place sample_baked(float p_offset = 0.0f, bool p_cubic = false) const;
	Place get_closest_point(const Place &p_to_point) const;
	float get_closest_offset(const Place &p_to_point) const;

protected:
	explicit BentLine(float p_bake_interval) : bake_interval(p_bake_interval) {}

	/// As files hold them: both handles and the place of each point.
	void set_points_data(const Places &p_points);
	Places get_points_data() const;

private:
	struct Point {
		Place position, in, out;
	};
	/// The end of a measured piece.
	struct Mark {
		Place place;
		float offset = 0;
		/// The point before it, and how far it is on the bend from there to the next one, from 0 to 1.
		size_t point = 0;
		float share = 0;
	};
	std::vector<Point> points;
	float bake_interval;
	/// Empty until somebody asks.
	mutable std::vector<Mark> marks;

	void set_part(int32_t p_idx, Place Point::*p_part, const Place &p_value);
	Place get_part(int32_t p_idx, Place Point::*p_part) const;
	void change();
	const std::vector<Mark> &measured() const;
	bool is_straight_after(size_t p_point) const;
	Place place_on_bend(size_t p_point, float p_share) const;
};

} // namespace godot
