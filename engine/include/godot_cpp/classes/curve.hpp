// A height for every place along a line, drawn through points that bend it.
#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

class Curve : public Resource {
	GDCLASS(Curve, Resource)

public:
	enum TangentMode {
		TANGENT_FREE,
		TANGENT_LINEAR,
		TANGENT_MODE_COUNT,
	};

	/// Returns the new point's place among the others, which are in order from left to right.
	int32_t add_point(const Vector2 &p_position, float p_left_tangent = 0, float p_right_tangent = 0,
			Curve::TangentMode p_left_mode = (Curve::TangentMode)0,
			Curve::TangentMode p_right_mode = (Curve::TangentMode)0);
	void remove_point(int32_t p_index);
	void clear_points();
	int32_t get_point_count() const;
	void set_point_count(int32_t p_count);
	Vector2 get_point_position(int32_t p_index) const;

	/// The height at a place; left and right of all points, that of the nearest one.
	float sample(float p_offset) const;

	void set_min_domain(float p_min);
	float get_min_domain() const;
	void set_max_domain(float p_max);
	float get_max_domain() const;
	void set_min_value(float p_min);
	float get_min_value() const;
	void set_max_value(float p_max);
	float get_max_value() const;

protected:
	static void _bind_methods();

private:
	struct Point {
		Vector2 position;
		/// The steepness on each side.
		float left_tangent = 0;
		float right_tangent = 0;
		TangentMode left_mode = TANGENT_FREE;
		TangentMode right_mode = TANGENT_FREE;
	};
	std::vector<Point> points;
	float min_domain = 0;
	float max_domain = 1;
	float min_value = 0;
	float max_value = 1;

	std::vector<Point>::const_iterator first_right_of(float p_x) const;
	void straighten_linear_sides();

	// As files hold it.
	void _set_data(const Array &p_data);
	Array _get_data() const;
	void _set_limits(const Array &p_limits);
	Array _get_limits() const;
};

} // namespace godot

VARIANT_ENUM_CAST(Curve::TangentMode);
