// A box in space that isn't turned: a corner and a size.
#pragma once

#include <godot_cpp/variant/vector3.hpp>

namespace godot {

// Stores a box as corner and size and works out end and centre on demand, so changing `position`
// moves the whole box. A corner of (1, 1, 1) with a size of (2, 4, 6) ends at (3, 5, 7) and has
// its centre at (2, 3, 4).
struct [[nodiscard]] AABB {
	Vector3 position;
	Vector3 size;

	constexpr AABB() {}
	constexpr AABB(const Vector3 &p_pos, const Vector3 &p_size) : position(p_pos), size(p_size) {}

	constexpr Vector3 get_end() const { return position + size; }
	constexpr Vector3 get_center() const { return position + size * 0.5f; }
	AABB merge(const AABB &p_with) const;
	AABB grow(real_t p_by) const;
	AABB abs() const;
	bool has_point(const Vector3 &p_point) const;
	bool intersects(const AABB &p_with) const;

	bool is_equal_approx(const AABB &p_box) const;
	constexpr bool operator==(const AABB &p_box) const { return position == p_box.position && size == p_box.size; }
	constexpr bool operator!=(const AABB &p_box) const { return !(*this == p_box); }
};

} // namespace godot
