// Colours along a line, from 0 at its left end to 1 at its right.
#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

class Gradient : public Resource {
	GDCLASS(Gradient, Resource)

public:
	enum InterpolationMode {
		GRADIENT_INTERPOLATE_LINEAR = 0,
		GRADIENT_INTERPOLATE_CONSTANT = 1,
	};

	int32_t get_point_count() const;
	Color get_color(int32_t p_point);

	/// The colour at a place; left and right of all points, that of the nearest one.
	Color sample(float p_offset);

	// There are as many points as the list that was set last has.
	void set_offsets(const PackedFloat32Array &p_offsets);
	PackedFloat32Array get_offsets() const;
	void set_colors(const PackedColorArray &p_colors);
	PackedColorArray get_colors() const;

	void set_interpolation_mode(Gradient::InterpolationMode p_interpolation_mode);
	Gradient::InterpolationMode get_interpolation_mode();

protected:
	static void _bind_methods();

private:
	struct Point {
		float offset = 0;
		Color color;
	};
	/// In any order.
	std::vector<Point> points = {{0, Color(0, 0, 0)}, {1, Color(1, 1, 1)}};
	InterpolationMode interpolation_mode = GRADIENT_INTERPOLATE_LINEAR;
};

} // namespace godot

VARIANT_ENUM_CAST(Gradient::InterpolationMode);
