// Shortest ways over a grid of cells, some of which are solid.
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/stored_values.hpp>

#include <vector>

namespace godot {

class AStarGrid2D : public RefCounted {
	GDCLASS(AStarGrid2D, RefCounted)

public:
	enum DiagonalMode {
		DIAGONAL_MODE_ALWAYS,
		DIAGONAL_MODE_NEVER,
		DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE,
		DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES,
	};

	ENGINE_VALUE(DiagonalMode, diagonal_mode, DIAGONAL_MODE_ALWAYS)

	void set_region(const Rect2i &p_region);
	Rect2i get_region() const { return region; }
	bool is_dirty() const { return dirty; }
	/// Makes the region's cells, none of them solid.
	void update();
	bool is_in_boundsv(const Vector2i &p_id) const { return region.has_point(p_id); }
	bool is_in_bounds(int32_t p_x, int32_t p_y) const { return is_in_boundsv(Vector2i(p_x, p_y)); }
	void set_point_solid(const Vector2i &p_id, bool p_solid = true);
	bool is_point_solid(const Vector2i &p_id) const;
	/// Empty when there is no way, unless a partial one is allowed: that leads as near as it gets.
	TypedArray<Vector2i> get_id_path(
			const Vector2i &p_from_id, const Vector2i &p_to_id, bool p_allow_partial_path = false);

protected:
	static void _bind_methods();

private:
	Rect2i region;
	bool dirty = false;
	std::vector<bool> solid;

	int64_t index_of(const Vector2i &p_id) const;
	bool is_free(const Vector2i &p_id) const { return is_in_boundsv(p_id) && !solid[index_of(p_id)]; }
	bool may_step(const Vector2i &p_from, const Vector2i &p_step) const;
};

} // namespace godot

VARIANT_ENUM_CAST(AStarGrid2D::DiagonalMode);
