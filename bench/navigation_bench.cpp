// 200 ways over 2,000 polygons, beside a plain search from polygon to polygon. The figures are for one way.
#include "bench.h"

#include "core/frames.hpp"

#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/classes/world2d.hpp>

#include <queue>
#include <random>

using namespace godot;

// Times the navigation server's path search against a hand-written A* search over the same ground.
// Random cells of a 54 by 54 grid become 2,000 square polygons in one navigation region, and a
// list of which fields touch is derived from the same grid. A field's number is its place in the
// order of laying, and it serves alike for the ways, the middles and the neighbour lists. Both
// searches answer the same 200 pairs of fields, drawn beforehand.
BENCH("Finding a way over 2,000 polygons") {
	constexpr int WAYS = 200, POLYGONS = 2000, SIDE = 54;
	constexpr float FIELD = 50;
	std::mt19937 random(1);
	SceneTree *tree = memnew(SceneTree);
	engine::start_main_loop(tree);

	// A level of fields, a third of them missing.
	std::vector<int> fields(SIDE * SIDE, -1);
	Ref<NavigationPolygon> ground;
	ground.instantiate();
	PackedVector2Array vertices;
	std::vector<Vector2> middles;
	while (middles.size() < POLYGONS) {
		// The field's first vertex index is taken before its four corners are appended. The loop
		// ends because 2,000 fields fit into 2,916 cells, and a cell that is already taken is
		// simply drawn again.
		const int field = (int)(random() % fields.size()), corner = (int)vertices.size();
		if (fields[field] >= 0) {
			continue;
		}
		// Must run before the middle is pushed, so that the number stored is the index the middle
		// gets.
		fields[field] = (int)middles.size();
		const Vector2 place = Vector2((float)(field % SIDE), (float)(field / SIDE)) * FIELD;
		vertices.append_array(
				{place, place + Vector2(FIELD, 0), place + Vector2(FIELD, FIELD), place + Vector2(0, FIELD)});
		ground->add_polygon({corner, corner + 1, corner + 2, corner + 3});
		middles.push_back(place + Vector2(FIELD, FIELD) / 2);
	}
	ground->set_vertices(vertices);
	NavigationRegion2D *region = memnew(NavigationRegion2D);
	region->set_navigation_polygon(ground);
	tree->get_root()->add_child(region);
	// The server takes up a new region when it syncs in a physics frame, so one has to pass before
	// paths are asked for.
	engine::run_physics_frame();

	std::vector<std::pair<int, int>> ways;
	for (int i = 0; i < WAYS; i++) {
		ways.push_back({(int)(random() % POLYGONS), (int)(random() % POLYGONS)});
	}
	std::vector<std::vector<int>> neighbours(POLYGONS);
	for (int field = 0; field < SIDE * SIDE; field++) {
		// Looking only left and up meets each touching pair once, which is why both directions are
		// entered. Field 55 looks at 54 and 1, while the first column and the first row have
		// nothing on that side.
		for (const int next : {field % SIDE ? field - 1 : -1, field - SIDE}) {
			if (next >= 0 && fields[field] >= 0 && fields[next] >= 0) {
				neighbours[fields[field]].push_back(fields[next]);
				neighbours[fields[next]].push_back(fields[field]);
			}
		}
	}

	NavigationServer2D *server = NavigationServer2D::get_singleton();
	const RID map = tree->get_root()->get_world_2d()->get_navigation_map();
	const auto find = [&] {
		int64_t corners = 0;
		for (const auto &[from, to] : ways) {
			corners += server->map_get_path(map, middles[from], middles[to], true).size();
		}
		bench::keep(corners);
	};
	std::vector<float> lengths;
	const auto find_plainly = [&] {
		float all = 0;
		for (const auto &[from, to] : ways) {
			// 1e9 stands for not reached yet. If no fields lead to the goal, the queue runs empty
			// and that value goes into the sum.
			lengths.assign(POLYGONS, 1e9f);
			std::priority_queue<std::pair<float, int>> open;
			lengths[from] = 0;
			open.push({0, from});
			while (!open.empty() && open.top().second != to) {
				const int here = open.top().second;
				open.pop();
				for (const int next : neighbours[here]) {
					const float length = lengths[here] + FIELD;
					if (length < lengths[next]) {
						lengths[next] = length;
						// The queue hands out its largest entry first, so the estimate is negated.
						// Each step costs 50 and the straight line is never longer than the steps
						// left, so the length is the shortest once the goal comes out on top.
						open.push({-length - middles[next].distance_to(middles[to]), next});
					}
				}
			}
			all += lengths[to];
		}
		bench::keep(all);
	};
	bench::compare(1, find, find_plainly, WAYS);
	engine::end_main_loop();
}
