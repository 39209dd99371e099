// Convex shapes and the gap between two of them: all the geometry that the small physics engine needs.
//
// A shape is the hull of some points with a rounding around it: a circle is one point, a capsule two, a box its
// corners. That makes every pair of shapes the same problem. A 2D world is a 3D world that lies flat at z = 0.
#pragma once

#include <godot_cpp/variant/transform2d.hpp>
#include <godot_cpp/variant/transform3d.hpp>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace engine {

/// A place or a way in the world. Double precision, since gaps are small beside places.
struct Point {
	double x = 0.0;
	double y = 0.0;
	double z = 0.0;

	Point() = default;
	Point(double p_x, double p_y, double p_z) : x(p_x), y(p_y), z(p_z) {}
	explicit Point(const godot::Vector2 &p_vector) : x(p_vector.x), y(p_vector.y) {}
	explicit Point(const godot::Vector3 &p_vector) : x(p_vector.x), y(p_vector.y), z(p_vector.z) {}
	explicit operator godot::Vector2() const { return godot::Vector2((float)x, (float)y); }
	explicit operator godot::Vector3() const { return godot::Vector3((float)x, (float)y, (float)z); }

	Point operator+(const Point &p_other) const { return {x + p_other.x, y + p_other.y, z + p_other.z}; }
	Point operator-(const Point &p_other) const { return {x - p_other.x, y - p_other.y, z - p_other.z}; }
	Point operator*(double p_factor) const { return {x * p_factor, y * p_factor, z * p_factor}; }
	Point operator-() const { return {-x, -y, -z}; }
	Point &operator+=(const Point &p_other) { return *this = *this + p_other; }

	double dot(const Point &p_other) const { return x * p_other.x + y * p_other.y + z * p_other.z; }
	Point cross(const Point &p_other) const {
		return {y * p_other.z - z * p_other.y, z * p_other.x - x * p_other.z, x * p_other.y - y * p_other.x};
	}
	double length() const { return std::sqrt(dot(*this)); }
	/// Nothing stays nothing.
	Point normalized() const {
		const double size = length();
		return size > 0.0 ? *this * (1.0 / size) : Point();
	}
	/// What is left of it along a surface.
	Point along(const Point &p_normal) const { return *this - p_normal * dot(p_normal); }
};

/// An upright box.
struct Box {
	static constexpr double FAR = std::numeric_limits<double>::infinity();
	/// At first it holds nothing.
	Point low = {FAR, FAR, FAR};
	Point high = {-FAR, -FAR, -FAR};

	bool meets(const Box &p_other) const {
		return low.x <= p_other.high.x && p_other.low.x <= high.x && low.y <= p_other.high.y &&
				p_other.low.y <= high.y && low.z <= p_other.high.z && p_other.low.z <= high.z;
	}
	bool encloses(const Box &p_other) const {
		return low.x <= p_other.low.x && p_other.high.x <= high.x && low.y <= p_other.low.y &&
				p_other.high.y <= high.y && low.z <= p_other.low.z && p_other.high.z <= high.z;
	}
	Box with(const Box &p_other) const;
	Box grown(double p_by) const;
	Box moved(const Point &p_by) const { return {low + p_by, high + p_by}; }
	/// Whether it meets another somewhere on a straight way.
	bool meets_on_way(const Point &p_motion, const Box &p_other) const;
	/// False for one that holds nothing, and where a place is no number.
	bool is_sound() const;
};

inline bool Box::meets_on_way(const Point &p_motion, const Box &p_other) const {
	// The share of the way on which they meet along every axis so far.
	double first = 0.0, last = 1.0;
	const auto meet = [&](double p_low, double p_high, double p_step, double p_other_low, double p_other_high) {
		if (p_step == 0.0) {
			return p_low <= p_other_high && p_other_low <= p_high;
		}
		const double in = (p_other_low - p_high) / p_step, out = (p_other_high - p_low) / p_step;
		first = std::max(first, std::min(in, out));
		last = std::min(last, std::max(in, out));
		return first <= last;
	};
	return meet(low.x, high.x, p_motion.x, p_other.low.x, p_other.high.x) &&
			meet(low.y, high.y, p_motion.y, p_other.low.y, p_other.high.y) &&
			meet(low.z, high.z, p_motion.z, p_other.low.z, p_other.high.z);
}

struct Convex {
	std::vector<Point> points;
	double radius = 0.0;
	/// Across its faces and along its edges, one for each that isn't parallel to another: how it may be pushed out of
	/// something shortest. A flat shape has no edges, its sides count as faces.
	std::vector<Point> faces;
	std::vector<Point> edges;
	/// Around it, rounding included. Set by `placed`.
	Box box;

	/// Nothing is left of it where it is scaled to nothing.
	Convex placed(const godot::Transform3D &p_place) const;
	/// The same into one that was placed before, whose memory is used again.
	void place(const godot::Transform3D &p_place, Convex &r_there) const;
	void reach(const Point &p_way, double &r_least, double &r_most) const;
};

godot::Transform3D upright(const godot::Transform2D &p_flat);
godot::Transform2D flattened(const godot::Transform3D &p_upright);

struct Gap {
	/// Below 0 when one is inside the other: how deep.
	double distance = 0.0;
	/// The way in which the first is pushed off the second.
	Point normal;
	/// Where the second is touched.
	Point place;
};
/// Between the first, moved by an offset, and the second.
Gap gap_between(const Convex &p_first, const Point &p_offset, const Convex &p_second);

} // namespace engine
