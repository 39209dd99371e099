// Ground that can be walked on, and the shortest ways over it.
//
// Ground is made of convex polygons that join where their edges meet. Its places lie flat along x and y, and z is their
// height, whichever way is up in the world: `on_ground` and `off_ground` turn the places of both worlds.
#pragma once

#include "core/physics/box_tree.hpp"

namespace engine {

inline Point on_ground(const godot::Vector2 &p_place) { return Point(p_place); }
inline Point on_ground(const godot::Vector3 &p_place) { return {p_place.x, p_place.z, p_place.y}; }
inline void off_ground(const Point &p_place, godot::Vector2 &r_place) { r_place = godot::Vector2(p_place); }
inline void off_ground(const Point &p_place, godot::Vector3 &r_place) {
	r_place = godot::Vector3((float)p_place.x, (float)p_place.z, (float)p_place.y);
}

class Ground {
public:
	static constexpr uint32_t ALL_LAYERS = ~uint32_t(0);

	Ground() = default;
	/// Its tree knows the polygons by their places in memory.
	Ground(const Ground &) = delete;
	Ground &operator=(Ground &&) = default;

	/// Corners may go round either way. What is as steep as a wall, or not made of numbers, is left out.
	void add(std::vector<Point> p_corners, uint64_t p_region, uint32_t p_layers);
	/// Called once, after all is added. Edges of neighbouring regions may lie this far apart.
	void join(double p_gap);

	struct Spot {
		Point place;
		int polygon = NONE;
	};
	/// No polygon where there is no ground in these layers.
	Spot nearest(const Point &p_place, uint32_t p_layers = ALL_LAYERS) const;
	/// Starts at the nearest place on the ground and ends where it comes nearest to the goal, at least these two places
	/// long. Without corners only, it goes through the middle of every edge. Empty where there is no ground.
	std::vector<Point> way(const Point &p_from, const Point &p_to, bool p_only_corners, uint32_t p_layers) const;

private:
	static constexpr int NONE = -1;

	/// Its corners go round to the left, seen from above.
	struct Polygon {
		std::vector<Point> corners;
		Box box;
		uint64_t region = 0;
		uint32_t layers = 0;
		int first_gate = 0;
		int last_gate = 0;
		/// The last one that came here.
		mutable uint32_t search = 0;
	};
	/// Where an edge leads into another polygon: its ends as seen by those who go through.
	struct Gate {
		int from = NONE;
		int to = NONE;
		Point right;
		Point left;

		/// The place in it through which a straight way leads, or the end that is nearest to the way.
		Point nearest_to_line(const Point &p_from, const Point &p_to) const;
	};
	/// How the search came through a gate.
	struct Step {
		uint32_t search = 0;
		int before = NONE;
		double length = 0.0;
		Point place;
	};

	std::vector<Polygon> polygons;
	std::vector<Gate> gates;
	BoxTree tree;
	Box everything;
	/// About as far as the next polygon.
	double stride = 0.0;

	mutable std::vector<Step> steps;
	mutable std::vector<std::pair<double, int>> open;
	mutable uint32_t searches = 0;

	void open_gates(int p_one, int p_other, double p_gap);
	/// What leads to the end, or, when that is out of reach, to another end that it chooses.
	std::vector<Gate> find_gates(const Spot &p_start, const Point &p_goal, Spot &r_end, uint32_t p_layers) const;
	int nearest_found(const Point &p_goal, Spot &r_end) const;
	template <typename F>
	Spot nearest_where(const Point &p_place, F p_counts) const;
	static void add_corners(std::vector<Gate> &p_gates, const Point &p_end, std::vector<Point> &r_places);
};

} // namespace engine
