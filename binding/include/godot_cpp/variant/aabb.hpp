// A box in space that isn't turned: a corner and a size.
#pragma once

#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class String;
class Variant;

struct [[nodiscard]] AABB {
	Vector3 position;
	Vector3 size;

	constexpr AABB() {}
	constexpr AABB(const Vector3 &p_pos, const Vector3 &p_size) : position(p_pos), size(p_size) {}

	const Vector3 &get_position() const { return position; }
	void set_position(const Vector3 &p_pos) { position = p_pos; }
	const Vector3 &get_size() const { return size; }
	void set_size(const Vector3 &p_size) { size = p_size; }
	constexpr Vector3 get_end() const { return position + size; }
	void set_end(const Vector3 &p_end) { size = p_end - position; }
	constexpr Vector3 get_center() const { return position + (size * 0.5f); }

	constexpr real_t get_volume() const { return size.x * size.y * size.z; }
	constexpr bool has_volume() const { return size.x > 0.0f && size.y > 0.0f && size.z > 0.0f; }
	constexpr bool has_surface() const { return size.x > 0.0f || size.y > 0.0f || size.z > 0.0f; }

	constexpr bool operator==(const AABB &p_rval) const { return position == p_rval.position && size == p_rval.size; }
	constexpr bool operator!=(const AABB &p_rval) const { return !(*this == p_rval); }
	bool is_equal_approx(const AABB &p_aabb) const {
		return position.is_equal_approx(p_aabb.position) && size.is_equal_approx(p_aabb.size);
	}
	bool is_finite() const { return position.is_finite() && size.is_finite(); }

	bool encloses(const AABB &p_aabb) const;

	AABB merge(const AABB &p_with) const;
	void merge_with(const AABB &p_aabb) { *this = merge(p_aabb); }

	/// All six faces belong to the box.
	constexpr bool has_point(const Vector3 &p_point) const {
		return p_point.x >= position.x && p_point.y >= position.y && p_point.z >= position.z &&
				p_point.x <= position.x + size.x && p_point.y <= position.y + size.y &&
				p_point.z <= position.z + size.z;
	}

	int get_longest_axis_index() const;
	real_t get_longest_axis_size() const { return size[get_longest_axis_index()]; }
	int get_shortest_axis_index() const;
	real_t get_shortest_axis_size() const { return size[get_shortest_axis_index()]; }

	AABB grow(real_t p_by) const;
	void grow_by(real_t p_amount) { *this = grow(p_amount); }

	void expand_to(const Vector3 &p_vector);
	AABB abs() const;

	explicit operator String() const;
};

} // namespace godot
