// A rectangle in the plane that isn't turned: a corner and a size.
#pragma once

#include <godot_cpp/variant/vector2.hpp>

namespace godot {

struct Rect2i;

struct [[nodiscard]] Rect2 {
	Point2 position;
	Size2 size;

	constexpr Rect2() {}
	constexpr Rect2(real_t p_x, real_t p_y, real_t p_width, real_t p_height) :
			position(p_x, p_y), size(p_width, p_height) {}
	constexpr Rect2(const Point2 &p_pos, const Size2 &p_size) : position(p_pos), size(p_size) {}

	constexpr Vector2 get_end() const { return position + size; }
	constexpr Vector2 get_center() const { return position + size * 0.5f; }
	constexpr bool has_area() const { return size.x > 0 && size.y > 0; }
	/// The left and the top edge belong to the rectangle, the right and the bottom edge don't.
	constexpr bool has_point(const Point2 &p_point) const {
		return p_point.x >= position.x && p_point.y >= position.y && p_point.x < position.x + size.x &&
				p_point.y < position.y + size.y;
	}
	bool intersects(const Rect2 &p_rect, bool p_include_borders = false) const;
	bool encloses(const Rect2 &p_rect) const;
	Rect2 intersection(const Rect2 &p_rect) const;
	Rect2 merge(const Rect2 &p_rect) const;
	Rect2 grow(real_t p_amount) const;
	Rect2 expand(const Vector2 &p_to) const;
	void expand_to(const Vector2 &p_vector) { *this = expand(p_vector); }
	Rect2 abs() const;

	bool is_equal_approx(const Rect2 &p_rect) const;
	constexpr bool operator==(const Rect2 &p_rect) const { return position == p_rect.position && size == p_rect.size; }
	constexpr bool operator!=(const Rect2 &p_rect) const { return !(*this == p_rect); }
	operator Rect2i() const;
};

} // namespace godot
