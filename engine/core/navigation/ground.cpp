// Ways over convex polygons: a search from gate to gate, then a thread that is pulled tight through the gates found.
#include "core/navigation/ground.hpp"

#include <algorithm>

namespace engine {

namespace {

/// What lies nearer to a line than this lies on it.
constexpr double HAIR = 1e-3;

// Height counts here, while `leftward` and `side_of` look from above.
double distance(const Point &p_a, const Point &p_b) { return (p_b - p_a).length(); }
Point middle(const Point &p_a, const Point &p_b) { return (p_a + p_b) * 0.5; }

/// How far a place lies to the left of a way, seen from above, times the way's length.
double leftward(const Point &p_way, const Point &p_place) { return p_way.x * p_place.y - p_way.y * p_place.x; }

/// 1 to the left of the line from one place through another, -1 to the right of it, 0 on it.
int side_of(const Point &p_from, const Point &p_through, const Point &p_place) {
	const Point way = p_through - p_from;
	const double far = leftward(way, p_place - p_from);
	// The value is the distance from the line times the way's length, so the limit is scaled by
	// that length too: 0.0005 beside a way of 10 gives 0.005, under 0.01, and counts as on it. A
	// way without length gives 0 for every place.
	return std::abs(far) <= HAIR * std::hypot(way.x, way.y) ? 0 : far > 0.0 ? 1 : -1;
}

Point nearest_on_edge(const Point &p_a, const Point &p_b, const Point &p_place) {
	const Point edge = p_b - p_a;
	// For two equal ends this is 0 / 0; both comparisons below then fail and the first end is the
	// answer.
	const double share = (p_place - p_a).dot(edge) / edge.dot(edge);
	return share >= 1.0 ? p_b : share > 0.0 ? p_a + edge * share : p_a;
}

Point nearest_on_triangle(const Point &p_a, const Point &p_b, const Point &p_c, const Point &p_place) {
	// The normal turns with the order of the corners, so the inside test works for either order.
	const Point normal = (p_b - p_a).cross(p_c - p_a);
	const auto is_inside = [&](const Point &p_from, const Point &p_to) {
		return (p_to - p_from).cross(p_place - p_from).dot(normal) >= 0.0;
	};
	if (is_inside(p_a, p_b) && is_inside(p_b, p_c) && is_inside(p_c, p_a)) {
		// Straight above or below the triangle's inside, the foot of the perpendicular is nearest.
		return p_place - normal * ((p_place - p_a).dot(normal) / normal.dot(normal));
	}
	Point best = nearest_on_edge(p_a, p_b, p_place);
	for (const Point &other : {nearest_on_edge(p_b, p_c, p_place), nearest_on_edge(p_c, p_a, p_place)}) {
		if (distance(other, p_place) < distance(best, p_place)) {
			best = other;
		}
	}
	return best;
}

Point nearest_on(const std::vector<Point> &p_corners, const Point &p_place) {
	Point best = p_corners[0];
	// A fan of triangles from the first corner, which covers the polygon because it is convex.
	for (size_t i = 2; i < p_corners.size(); i++) {
		const Point near = nearest_on_triangle(p_corners[0], p_corners[i - 1], p_corners[i], p_place);
		// Three corners exactly in line have no normal and give a place that is not a number; this
		// comparison then fails and the best so far stays.
		if (distance(near, p_place) < distance(best, p_place)) {
			best = near;
		}
	}
	return best;
}

Box box_around(const std::vector<Point> &p_corners) {
	Box box;
	for (const Point &corner : p_corners) {
		box = box.with({corner, corner});
	}
	return box;
}

} // namespace

void Ground::add(std::vector<Point> p_corners, uint64_t p_region, uint32_t p_layers) {
	double area = 0.0;
	for (size_t i = 2; i < p_corners.size(); i++) {
		// Twice the signed area seen from above, positive when the corners go round to the left:
		// (0,0), (1,0), (1,1) gives 1. Gates take right and left from this order, hence the
		// reversal below.
		area += leftward(p_corners[i - 1] - p_corners[0], p_corners[i] - p_corners[0]);
	}
	if (area < 0.0) {
		std::reverse(p_corners.begin(), p_corners.end());
	}
	const Box box = box_around(p_corners);
	// A wall has next to no area from above. An area that is not a number fails this comparison as
	// well.
	if (std::abs(area) > HAIR * HAIR && box.is_sound()) {
		polygons.push_back({std::move(p_corners), box, p_region, p_layers});
	}
}

// Joining.

void Ground::join(double p_gap) {
	for (Polygon &polygon : polygons) {
		// The tree keeps pointers into the vector, so no polygon may be added from here on.
		tree.add(&polygon, polygon.box);
		everything = everything.with(polygon.box);
		// Adds up to the mean diagonal of the boxes.
		stride += distance(polygon.box.low, polygon.box.high) / (double)polygons.size();
	}
	for (int i = 0; i < (int)polygons.size(); i++) {
		tree.each_on_way(polygons[i].box.grown(p_gap), Point(), [&](void *p_other) {
			const int other = (int)(static_cast<const Polygon *>(p_other) - polygons.data());
			// Each pair comes up from both sides but is joined once, as `open_gates` makes the
			// gates of both directions.
			if (other > i) {
				// Within a region edges have to meet almost exactly; only between regions does the
				// wider gap count.
				open_gates(i, other, polygons[other].region == polygons[i].region ? HAIR : p_gap);
			}
		});
	}
	// Puts the gates of each polygon in one run, so two numbers are enough to find them.
	std::stable_sort(gates.begin(), gates.end(), [](const Gate &p_a, const Gate &p_b) { return p_a.from < p_b.from; });
	for (int i = 0; i < (int)gates.size(); i++) {
		Polygon &polygon = polygons[gates[i].from];
		// A last gate of 0 means that the run has not begun. Gates from polygons 0, 0, 2 give the
		// runs 0 to 2 for polygon 0 and 2 to 3 for polygon 2, while polygon 1 keeps an empty one.
		polygon.first_gate = polygon.last_gate ? polygon.first_gate : i;
		polygon.last_gate = i + 1;
	}
	steps.resize(gates.size());
}

void Ground::open_gates(int p_one, int p_other, double p_gap) {
	const std::vector<Point> &corners = polygons[p_one].corners, &others = polygons[p_other].corners;
	for (size_t i = 0; i < corners.size(); i++) {
		const Point &first = corners[i], &last = corners[(i + 1) % corners.size()];
		const Point edge = last - first;
		const double length = edge.length();
		for (size_t j = 0; j < others.size(); j++) {
			// Both go round to the left, so along a common edge they go opposite ways.
			const Point &other_last = others[j], &other_first = others[(j + 1) % others.size()];
			// Where the other edge begins and ends, measured along this one from its first corner.
			const double from = (other_first - first).dot(edge) / length;
			const double to = (other_last - first).dot(edge) / length;
			// Who only touch at a corner let nobody through.
			if (std::min(to, length) - std::max(from, 0.0) <= 0.1 * p_gap) {
				continue;
			}
			// The gate is the common stretch. On an edge of length 10 with the other from 4 to 15,
			// it runs from 4 to 10. Whoever leaves a polygon that goes round to the left has the
			// edge's start on the right.
			const Point &right = from > 0.0 ? other_first : first, &left = to < length ? other_last : last;
			const auto is_near_both = [&](const Point &p_end) {
				return distance(nearest_on_edge(first, last, p_end), p_end) <= p_gap &&
						distance(nearest_on_edge(other_first, other_last, p_end), p_end) <= p_gap;
			};
			// Measuring along the edge says nothing about the distance beside or above it, so both
			// ends must also lie near both edges.
			if (is_near_both(right) && is_near_both(left)) {
				gates.push_back({p_one, p_other, right, left});
				gates.push_back({p_other, p_one, left, right});
			}
		}
	}
}

// Questions.

template <typename F>
Ground::Spot Ground::nearest_where(const Point &p_place, F p_counts) const {
	Spot best;
	const Box here{p_place, p_place};
	if (polygons.empty() || !here.is_sound()) {
		return best;
	}
	double least = Box::FAR;
	// Mostly the place is on the ground already.
	for (double reach = 0.0;; reach = std::max(reach * 4.0, stride)) {
		const Box around = here.grown(reach);
		tree.each_on_way(around, Point(), [&](void *p_polygon) {
			const Polygon &polygon = *static_cast<const Polygon *>(p_polygon);
			if (p_counts(polygon)) {
				const Point place = nearest_on(polygon.corners, p_place);
				const double far = distance(place, p_place);
				const int number = (int)(&polygon - polygons.data());
				// Equal distances go to the lower number, so the order in which the tree answers
				// doesn't matter.
				if (far < least || (far == least && number < best.polygon)) {
					least = far;
					best = {place, number};
				}
			}
		});
		// What has not been seen lies outside the grown box and so farther off than the reach; a
		// find within the reach can't be beaten. With a stride of 2 the reaches are 0, 2, 8, 32,
		// until all the ground is enclosed.
		if (least <= reach || around.encloses(everything)) {
			return best;
		}
	}
}
Ground::Spot Ground::nearest(const Point &p_place, uint32_t p_layers) const {
	return nearest_where(p_place, [&](const Polygon &p_polygon) { return p_polygon.layers & p_layers; });
}

Point Ground::Gate::nearest_to_line(const Point &p_from, const Point &p_to) const {
	const Point way = p_to - p_from;
	const double to_right = leftward(way, right - p_from), to_left = leftward(way, left - p_from);
	if (to_right < 0.0 && to_left > 0.0) {
		// The ends lie on opposite sides, and their distances divide the gate: -1 on the right and
		// 3 on the left give 0.25, a quarter of the way from right to left.
		return right + (left - right) * (to_right / (to_right - to_left));
	}
	return std::abs(to_right) < std::abs(to_left) ? right : left;
}

std::vector<Ground::Gate> Ground::find_gates(
		const Spot &p_start, const Point &p_goal, Spot &r_end, uint32_t p_layers) const {
	// Steps and polygons stamped with an older number count as untouched, so nothing is cleared
	// between searches. This state is shared, so one ground must not be searched from two threads
	// at once.
	searches++;
	open.clear();
	int polygon = p_start.polygon, last = NONE;
	Point place = p_start.place;
	double length = 0.0;
	// An A* search whose nodes are gates. With start and end in one polygon it doesn't run, and no
	// gates are passed.
	while (polygon != r_end.polygon) {
		polygons[polygon].search = searches;
		for (int i = polygons[polygon].first_gate; i < polygons[polygon].last_gate; i++) {
			const Gate &gate = gates[i];
			// Leaves out forbidden layers, the way back to the start and the way straight back
			// through the last gate.
			if (!(polygons[gate.to].layers & p_layers) || gate.to == p_start.polygon ||
					(last != NONE && gate.to == gates[last].from)) {
				continue;
			}
			const Point there = gate.nearest_to_line(place, p_goal);
			const double way = length + distance(place, there);
			Step &step = steps[i];
			// A shorter way to a known gate replaces its step and queues it again; the older entry
			// stays in the heap and, when taken, reads the newer step.
			if (step.search != searches || way < step.length) {
				step = {searches, last, way, there};
				// The heap gives the greatest first, so the length so far plus the straight rest
				// to the goal goes in negated.
				open.push_back({-way - distance(there, p_goal), i});
				std::push_heap(open.begin(), open.end());
			}
		}
		// All that can be reached has been looked at without coming to the end, so another end is
		// chosen.
		if (open.empty()) {
			last = nearest_found(p_goal, r_end);
			break;
		}
		std::pop_heap(open.begin(), open.end());
		last = open.back().second;
		open.pop_back();
		polygon = gates[last].to;
		place = steps[last].place;
		length = steps[last].length;
	}
	std::vector<Gate> passed;
	// The steps lead from the end back to the start, hence the reversal.
	for (int gate = last; gate != NONE; gate = steps[gate].before) {
		passed.push_back(gates[gate]);
	}
	std::reverse(passed.begin(), passed.end());
	return passed;
}

/// Of all that the search came to, the place that is nearest to the goal. Answers the gate that leads there.
int Ground::nearest_found(const Point &p_goal, Spot &r_end) const {
	r_end = nearest_where(p_goal, [&](const Polygon &p_polygon) { return p_polygon.search == searches; });
	// Stays NONE when the nearest place is in the start polygon, since no gate into it is ever
	// taken.
	int last = NONE;
	for (int i = 0; i < (int)gates.size(); i++) {
		if (gates[i].to == r_end.polygon && steps[i].search == searches &&
				(last == NONE || steps[i].length < steps[last].length)) {
			last = i;
		}
	}
	return last;
}

std::vector<Point> Ground::way(const Point &p_from, const Point &p_to, bool p_only_corners, uint32_t p_layers) const {
	const Spot start = nearest(p_from, p_layers);
	Spot end = nearest(p_to, p_layers);
	if (start.polygon == NONE || end.polygon == NONE) {
		return {};
	}
	// May replace the end, so its place is read only after this call.
	std::vector<Gate> passed = find_gates(start, p_to, end, p_layers);
	std::vector<Point> places = {start.place};
	if (p_only_corners) {
		add_corners(passed, end.place, places);
	} else {
		for (const Gate &gate : passed) {
			places.push_back(middle(gate.right, gate.left));
		}
	}
	places.push_back(end.place);
	return places;
}

/// Pulls a thread from the last place to the end tight: it bends where what can be seen through the gates so far lies
/// all on one side of the next gate.
void Ground::add_corners(std::vector<Gate> &p_gates, const Point &p_end, std::vector<Point> &r_places) {
	// The end becomes a gate without width, so the last bends are found by the same loop. The
	// caller adds the end itself.
	p_gates.push_back({NONE, NONE, p_end, p_end});
	Point here = r_places.back();
	size_t right = 0, left = 0;
	for (size_t i = 0; i < p_gates.size(); i++) {
		const Point &seen_right = p_gates[right].right, &seen_left = p_gates[left].left;
		// The next gate lies wholly to the left of what is seen. From (0,0) with the left end at
		// (-1,1), a next right end at (-3,2) gives 1, so the thread bends at (-1,1).
		const bool bends_left = side_of(here, seen_left, p_gates[i].right) > 0;
		const bool bends_right = side_of(here, seen_right, p_gates[i].left) < 0;
		if (bends_left || bends_right) {
			// On from behind the corner, as if from the start.
			i = bends_left ? left : right;
			here = bends_left ? seen_left : seen_right;
			r_places.push_back(here);
			// Both sides start afresh at the gate after the corner, which is where the loop goes
			// on.
			right = left = i + 1;
			continue;
		}
		// The view only narrows: a right end farther out changes nothing. If the old end is the
		// corner just turned, the side is 0 and the new one is taken.
		if (side_of(here, seen_right, p_gates[i].right) >= 0) {
			right = i;
		}
		if (side_of(here, seen_left, p_gates[i].left) <= 0) {
			left = i;
		}
	}
}

} // namespace engine
