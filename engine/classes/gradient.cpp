// Colours along a line: between two points they blend, or the left one's holds until the next point.
#include <godot_cpp/classes/gradient.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

// Stores points of offset and colour and works out the colour at any offset. Offsets and colours
// are set as separate arrays that share one list of points, and sample() searches that list
// without needing it sorted. The setters emit the changed signal so that users of the gradient can
// update.
ENGINE_CLASS(Gradient)

namespace godot {

int32_t Gradient::get_point_count() const { return (int32_t)points.size(); }
Color Gradient::get_color(int32_t p_point) {
	ERR_FAIL_INDEX_V(p_point, get_point_count(), Color());
	return points[p_point].color;
}

Color Gradient::sample(float p_offset) {
	ERR_FAIL_COND_V(points.empty(), Color());
	const Point *left = nullptr, *right = nullptr;
	// Finds the nearest point at or before the offset and the nearest one after it. Among points
	// with equal offsets the left side takes the last and the right side the first, so two points
	// in one place make a hard edge.
	for (const Point &each : points) {
		if (each.offset <= p_offset) {
			left = left && each.offset < left->offset ? left : &each;
		} else {
			right = right && each.offset >= right->offset ? right : &each;
		}
	}
	// Outside the points there is a neighbour on one side only, and its colour holds.
	if (!left || !right) {
		return (left ? left : right)->color;
	}
	if (interpolation_mode == GRADIENT_INTERPOLATE_CONSTANT) {
		return left->color;
	}
	// With points at 0.2 and 0.6, an offset of 0.3 gives a weight of 0.25. The divisor can't be
	// zero, as left is at or before the offset and right is past it.
	return left->color.lerp(right->color, (p_offset - left->offset) / (right->offset - left->offset));
}

// The array's length sets the number of points: a shorter one drops the last points with their
// colours, and a longer one adds points with the default colour. set_colors does the same to
// offsets.
void Gradient::set_offsets(const PackedFloat32Array &p_offsets) {
	points.resize(p_offsets.size());
	for (size_t i = 0; i < points.size(); i++) {
		points[i].offset = p_offsets[(int64_t)i];
	}
	emit_changed();
}
PackedFloat32Array Gradient::get_offsets() const {
	PackedFloat32Array offsets;
	for (const Point &each : points) {
		offsets.push_back(each.offset);
	}
	return offsets;
}
void Gradient::set_colors(const PackedColorArray &p_colors) {
	points.resize(p_colors.size());
	for (size_t i = 0; i < points.size(); i++) {
		points[i].color = p_colors[(int64_t)i];
	}
	emit_changed();
}
PackedColorArray Gradient::get_colors() const {
	PackedColorArray colors;
	for (const Point &each : points) {
		colors.push_back(each.color);
	}
	return colors;
}

void Gradient::set_interpolation_mode(Gradient::InterpolationMode p_interpolation_mode) {
	interpolation_mode = p_interpolation_mode;
	emit_changed();
}
Gradient::InterpolationMode Gradient::get_interpolation_mode() { return interpolation_mode; }

void Gradient::_bind_methods() {
	BIND_METHOD(get_point_count);
	BIND_METHOD(get_color, "point");
	BIND_METHOD(sample, "offset");
	BIND_VALUE(interpolation_mode, PROPERTY_HINT_ENUM, "Linear,Constant");
	BIND_VALUE(offsets);
	BIND_VALUE(colors);

	BIND_ENUM_CONSTANT(GRADIENT_INTERPOLATE_LINEAR);
	BIND_ENUM_CONSTANT(GRADIENT_INTERPOLATE_CONSTANT);
}

} // namespace godot
