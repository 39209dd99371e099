// A rectangle of cells or pixels: a corner and a size in whole numbers.
#pragma once

#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/vector2i.hpp>

namespace godot {

struct [[nodiscard]] Rect2i {
	Point2i position;
	Size2i size;

	constexpr Rect2i() {}
	constexpr Rect2i(int32_t p_x, int32_t p_y, int32_t p_width, int32_t p_height) :
			position(p_x, p_y), size(p_width, p_height) {}
	constexpr Rect2i(const Point2i &p_pos, const Size2i &p_size) : position(p_pos), size(p_size) {}

	constexpr Vector2i get_end() const { return position + size; }
	constexpr bool has_area() const { return size.x > 0 && size.y > 0; }
	/// The left and the top edge belong to the rectangle, the right and the bottom edge don't.
	constexpr bool has_point(const Point2i &p_point) const {
		return p_point.x >= position.x && p_point.y >= position.y && p_point.x < position.x + size.x &&
				p_point.y < position.y + size.y;
	}
	Rect2i merge(const Rect2i &p_rect) const;
	Rect2i grow(int32_t p_amount) const;
	Rect2i intersection(const Rect2i &p_rect) const;

	constexpr bool operator==(const Rect2i &p_rect) const { return position == p_rect.position && size == p_rect.size; }
	constexpr bool operator!=(const Rect2i &p_rect) const { return !(*this == p_rect); }
	operator Rect2() const { return Rect2(position, size); }
};

inline Rect2::operator Rect2i() const { return Rect2i(position, size); }

} // namespace godot
