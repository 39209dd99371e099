// A rectangle in the plane that isn't turned: a corner and a size.
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

class String;
struct Rect2i;
struct Transform2D;

struct [[nodiscard]] Rect2 {
	Point2 position;
	Size2 size;

	constexpr Rect2() {}
	constexpr Rect2(real_t p_x, real_t p_y, real_t p_width, real_t p_height) :
			position(p_x, p_y), size(p_width, p_height) {}
	constexpr Rect2(const Point2 &p_pos, const Size2 &p_size) : position(p_pos), size(p_size) {}

	const Vector2 &get_position() const { return position; }
	void set_position(const Vector2 &p_pos) { position = p_pos; }
	const Vector2 &get_size() const { return size; }
	void set_size(const Vector2 &p_size) { size = p_size; }
	constexpr Vector2 get_end() const { return position + size; }
	void set_end(const Vector2 &p_end) { size = p_end - position; }
	constexpr Vector2 get_center() const { return position + (size * 0.5f); }

	constexpr real_t get_area() const { return size.width * size.height; }
	constexpr bool has_area() const { return size.x > 0.0f && size.y > 0.0f; }

	/// How far a point lies outside; 0 within.
	real_t distance_to(const Vector2 &p_point) const;
	bool encloses(const Rect2 &p_rect) const;
	Rect2 merge(const Rect2 &p_rect) const;
	/// The left and the top edge belong to the rectangle, the right and the bottom edge don't.
	constexpr bool has_point(const Point2 &p_point) const {
		return p_point.x >= position.x && p_point.y >= position.y && p_point.x < position.x + size.x &&
				p_point.y < position.y + size.y;
	}

	bool is_equal_approx(const Rect2 &p_rect) const {
		return position.is_equal_approx(p_rect.position) && size.is_equal_approx(p_rect.size);
	}
	bool is_finite() const { return position.is_finite() && size.is_finite(); }
	constexpr bool operator==(const Rect2 &p_rect) const { return position == p_rect.position && size == p_rect.size; }
	constexpr bool operator!=(const Rect2 &p_rect) const { return !(*this == p_rect); }

	Rect2 grow(real_t p_amount) const;
	void grow_by(real_t p_amount) { *this = grow(p_amount); }
	Rect2 grow_side(Side p_side, real_t p_amount) const;
	Rect2 grow_side_bind(uint32_t p_side, real_t p_amount) const { return grow_side(Side(p_side), p_amount); }
	Rect2 expand(const Vector2 &p_vector) const;
	void expand_to(const Vector2 &p_vector);
	Rect2 abs() const;
	Rect2 round() const { return Rect2(position.round(), size.round()); }

	explicit operator String() const;
	operator Rect2i() const;
};

} // namespace godot
