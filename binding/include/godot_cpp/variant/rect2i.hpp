// A rectangle of cells or pixels: a corner and a size in whole numbers.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/vector2i.hpp>

namespace godot {

class String;
struct Rect2;

struct [[nodiscard]] Rect2i {
	Point2i position;
	Size2i size;

	constexpr Rect2i() {}
	constexpr Rect2i(int32_t p_x, int32_t p_y, int32_t p_width, int32_t p_height) :
			position(p_x, p_y), size(p_width, p_height) {}
	constexpr Rect2i(const Point2i &p_pos, const Size2i &p_size) : position(p_pos), size(p_size) {}

	const Point2i &get_position() const { return position; }
	void set_position(const Point2i &p_position) { position = p_position; }
	const Size2i &get_size() const { return size; }
	void set_size(const Size2i &p_size) { size = p_size; }
	constexpr Vector2i get_end() const { return position + size; }
	void set_end(const Vector2i &p_end) { size = p_end - position; }
	constexpr Vector2i get_center() const { return position + (size / 2); }

	constexpr int32_t get_area() const { return size.width * size.height; }
	constexpr bool has_area() const { return size.x > 0 && size.y > 0; }

	bool encloses(const Rect2i &p_rect) const;
	Rect2i merge(const Rect2i &p_rect) const;
	/// The left and the top edge belong to the rectangle, the right and the bottom edge don't.
	constexpr bool has_point(const Point2i &p_point) const {
		return p_point.x >= position.x && p_point.y >= position.y && p_point.x < position.x + size.x &&
				p_point.y < position.y + size.y;
	}

	constexpr bool operator==(const Rect2i &p_rect) const { return position == p_rect.position && size == p_rect.size; }
	constexpr bool operator!=(const Rect2i &p_rect) const { return !(*this == p_rect); }

	Rect2i grow(int32_t p_amount) const;
	Rect2i grow_side(Side p_side, int32_t p_amount) const;
	Rect2i grow_side_bind(uint32_t p_side, int32_t p_amount) const { return grow_side(Side(p_side), p_amount); }
	void expand_to(const Point2i &p_vector);
	Rect2i abs() const;

	explicit operator String() const;
	operator Rect2() const;
};

} // namespace godot
