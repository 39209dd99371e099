// Shortest ways over a grid of cells.
#include <godot_cpp/classes/a_star_grid2d.hpp>

#include "core/engine_class.hpp"

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <cmath>
#include <queue>

// Finds shortest ways between cells of a rectangular region with A*, where a straight step costs 1
// and a diagonal one the square root of 2. The array solid holds one flag for each cell, and
// update() sizes it to the region. A new region makes the grid dirty, and until update() has run,
// the point methods and get_id_path() refuse with an error. The search in get_id_path() leaves it
// to may_step() which neighbours can be entered.
ENGINE_CLASS(AStarGrid2D)

namespace godot {

void AStarGrid2D::set_region(const Rect2i &p_region) {
	// The |= keeps an earlier change pending: setting the same region a second time before
	// update() must not make the grid look up to date.
	dirty |= region != p_region;
	region = p_region;
}
void AStarGrid2D::update() {
	if (dirty) {
		// This wipes the flags of all cells, so solid points have to be set again after a change
		// of region. The cast widens the product before it is formed.
		solid.assign(size_t(region.size.x) * region.size.y, false);
		dirty = false;
	}
}

int64_t AStarGrid2D::index_of(const Vector2i &p_id) const {
	// Counts row by row from the corner of the region. With a region at (2, 3) that is 10 wide,
	// cell (4, 5) gives 2 * 10 + 2 = 22. Nothing is checked here, so callers test the bounds
	// first.
	return int64_t(p_id.y - region.position.y) * region.size.x + (p_id.x - region.position.x);
}
void AStarGrid2D::set_point_solid(const Vector2i &p_id, bool p_solid) {
	ERR_FAIL_COND_MSG(dirty, "Grid is not initialized. Call the update method.");
	ERR_FAIL_COND_MSG(!is_in_boundsv(p_id), "Can't set if point is disabled. Point is out of bounds.");
	solid[index_of(p_id)] = p_solid;
}
bool AStarGrid2D::is_point_solid(const Vector2i &p_id) const {
	ERR_FAIL_COND_V_MSG(dirty, false, "Grid is not initialized. Call the update method.");
	ERR_FAIL_COND_V_MSG(!is_in_boundsv(p_id), false, "Can't get if point is disabled. Point is out of bounds.");
	return solid[index_of(p_id)];
}

bool AStarGrid2D::may_step(const Vector2i &p_from, const Vector2i &p_step) const {
	if (!is_free(p_from + p_step)) {
		return false;
	}
	if (p_step.x == 0 || p_step.y == 0) {
		return true;
	}
	// Counts the free cells that touch both ends of the diagonal: a step (1, -1) from (4, 4) looks
	// at (5, 4) and (4, 3).
	const int beside = is_free(p_from + Vector2i(p_step.x, 0)) + is_free(p_from + Vector2i(0, p_step.y));
	switch (diagonal_mode) {
		case DIAGONAL_MODE_ALWAYS: return true;
		case DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE: return beside > 0;
		case DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES: return beside == 2;
		default: return false;
	}
}

TypedArray<Vector2i> AStarGrid2D::get_id_path(
		const Vector2i &p_from_id, const Vector2i &p_to_id, bool p_allow_partial_path) {
	TypedArray<Vector2i> way;
	ERR_FAIL_COND_V_MSG(dirty, way, "Grid is not initialized. Call the update method.");
	ERR_FAIL_COND_V_MSG(!is_in_boundsv(p_from_id), way, "Can't get id path. Point is out of bounds.");
	ERR_FAIL_COND_V_MSG(!is_in_boundsv(p_to_id), way, "Can't get id path. Point is out of bounds.");
	static const Vector2i steps[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};
	// The straight distance is never longer than the way on the grid, so the target's cost is
	// settled, up to rounding, once it comes off the queue.
	const auto left = [&](const Vector2i &p_id) { return double(Vector2(p_to_id - p_id).length()); };
	struct Open {
		double whole;
		Vector2i id;
		// Turned round on purpose: priority_queue hands out the largest entry first, and the
		// search needs the smallest estimate.
		bool operator<(const Open &p_other) const { return whole > p_other.whole; }
	};
	std::vector<float> cost(solid.size(), INFINITY);
	std::vector<int8_t> came_by(solid.size(), -1);
	std::priority_queue<Open> open;
	cost[index_of(p_from_id)] = 0;
	open.push({left(p_from_id), p_from_id});
	Vector2i nearest = p_from_id;
	while (!open.empty() && nearest != p_to_id) {
		const Open at = open.top();
		open.pop();
		const double so_far = cost[index_of(at.id)];
		// A cell that was reached more cheaply later is in the queue twice. The older entry
		// carries a larger estimate than its present cost gives, and is dropped here.
		if (at.whole > so_far + left(at.id) + 0.001) {
			continue;
		}
		if (left(at.id) < left(nearest)) {
			nearest = at.id;
		}
		for (int i = 0; i < 8; i++) {
			const Vector2i next = at.id + steps[i];
			const float there = so_far + (i < 4 ? 1.0 : Math_SQRT2);
			// The small margin keeps rounding from queueing a cell again for what is really the
			// same cost.
			if (may_step(at.id, steps[i]) && there < cost[index_of(next)] - 0.0001f) {
				cost[index_of(next)] = there;
				came_by[index_of(next)] = i;
				open.push({there + left(next), next});
			}
		}
	}
	// The queue ran dry, so the target can't be reached. A partial way leads to the reached cell
	// with the smallest straight distance to it.
	if (nearest != p_to_id && !p_allow_partial_path) {
		return way;
	}
	// came_by holds the index of the step that led into a cell, so taking that step away gives the
	// cell before. The start keeps -1, which is never used as an index because the loop ends
	// there. If start and target are the same, the way is that one cell.
	for (Vector2i at = nearest; at != p_from_id; at -= steps[came_by[index_of(at)]]) {
		way.push_back(at);
	}
	way.push_back(p_from_id);
	way.reverse();
	return way;
}

void AStarGrid2D::_bind_methods() {
	BIND_VALUE(region);
	BIND_VALUE(diagonal_mode, PROPERTY_HINT_ENUM, "Always,Never,At Least One Walkable,Only If No Obstacles");
	BIND_METHOD(is_dirty);
	BIND_METHOD(update);
	BIND_METHOD(is_in_boundsv, "id");
	BIND_METHOD(is_in_bounds, "x", "y");
	ClassDB::bind_method(D_METHOD("set_point_solid", "id", "solid"), &AStarGrid2D::set_point_solid, DEFVAL(true));
	BIND_METHOD(is_point_solid, "id");
	ClassDB::bind_method(D_METHOD("get_id_path", "from_id", "to_id", "allow_partial_path"), &AStarGrid2D::get_id_path,
			DEFVAL(false));
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_ALWAYS);
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_NEVER);
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE);
	BIND_ENUM_CONSTANT(DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES);
}

} // namespace godot
