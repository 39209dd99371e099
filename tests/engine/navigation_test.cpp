// Ways over ground that regions give to their world, and agents that follow them.
#include "stage.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_mesh.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <cmath>
#include <random>
#include <set>

using namespace stage;

namespace {

using Places = std::vector<Vector2>;
// Holds four edges, not a place and a size: {60, 0, 100, 40} is 40 wide and 40 high. Nothing
// checks the values, so a test can also put NAN or INFINITY in here.
struct Rect {
	float left, top, right, bottom;
};
// An L of three rectangles that share whole edges: x = 60 from y 0 to 40, and y = 40 from x 60 to
// 100. Its one inner corner is (60, 40), where ways from the left arm to the lower one have to
// bend; many expected values below rest on that.
const std::vector<Rect> L = {{0, 0, 60, 40}, {60, 0, 100, 40}, {60, 40, 100, 100}};

// Brings 2D and 3D ways into one form, so that both can be compared with the same list. A 3D place
// keeps x and z and loses its height, which a test must check separately if it matters.
template <typename Packed>
Places flat(const Packed &p_places) {
	Places all;
	for (const auto &place : p_places) {
		if constexpr (std::is_same_v<Packed, PackedVector3Array>) {
			all.push_back(Vector2(place.x, place.z));
		} else {
			all.push_back(place);
		}
	}
	return all;
}

// Puts regions into the world of the root and asks the navigation servers about its default maps.
// A change to a region counts from the next physics() on, so tests call that between building and
// asking.
class Navigation : public Stage {
protected:
	NavigationServer2D *server = NavigationServer2D::get_singleton();
	NavigationServer3D *solid_server = NavigationServer3D::get_singleton();

	RID map() { return root->get_world_2d()->get_navigation_map(); }
	RID solid_map() { return root->find_world_3d()->get_navigation_map(); }
	// Asks for the optimized way, with corners pulled tight. The layers are a bit mask: 1 is the
	// first layer, 3 the first and the second.
	Places way(const Vector2 &p_from, const Vector2 &p_to, uint32_t p_layers = 1) {
		return flat(server->map_get_path(map(), p_from, p_to, true, p_layers));
	}

	/// Each rectangle has corners of its own; every other one goes round the other way.
	static Ref<NavigationPolygon> polygons(const std::vector<Rect> &p_rects) {
		Ref<NavigationPolygon> polygon;
		polygon.instantiate();
		PackedVector2Array vertices;
		for (const Rect &rect : p_rects) {
			// The number of corners so far, and so the index of this rectangle's first one; it
			// grows in fours.
			const int32_t first = (int32_t)vertices.size();
			vertices.append_array({Vector2(rect.left, rect.top), Vector2(rect.right, rect.top),
					Vector2(rect.right, rect.bottom), Vector2(rect.left, rect.bottom)});
			// The first rectangle has first = 0 and becomes 3, 2, 1, 0; the second has first = 4
			// and becomes 4, 5, 6, 7. As neighbours share no index and may turn in opposite ways,
			// they can be joined only by where their edges lie.
			polygon->add_polygon(first % 8 ? PackedInt32Array{first, first + 1, first + 2, first + 3}
										   : PackedInt32Array{first + 3, first + 2, first + 1, first});
		}
		polygon->set_vertices(vertices);
		return polygon;
	}
	// The place is set before the first physics frame, so the map takes the region in where it
	// belongs. MayVanishInTheirSignals finds its region again by the name given here.
	NavigationRegion2D *region(const std::vector<Rect> &p_rects, const Vector2 &p_place = Vector2()) {
		NavigationRegion2D *region = add<NavigationRegion2D>("Region");
		region->set_navigation_polygon(polygons(p_rects));
		region->set_position(p_place);
		return region;
	}
	/// The same in 3D, rising by a height towards the right.
	NavigationRegion3D *solid_region(const std::vector<Rect> &p_rects, float p_rise = 0.0f) {
		const Ref<NavigationPolygon> flat_one = polygons(p_rects);
		Ref<NavigationMesh> mesh;
		mesh.instantiate();
		PackedVector3Array vertices;
		for (const Vector2 &place : flat_one->get_vertices()) {
			// The flat y becomes z, and the height follows from x: with a rise of 0.4, a corner at
			// x = 10 lies 4 high.
			vertices.push_back(Vector3(place.x, place.x * p_rise, place.y));
		}
		mesh->set_vertices(vertices);
		// The indices fit unchanged because the vertices were copied in the same order.
		mesh->_set_polygons(flat_one->_get_polygons());
		NavigationRegion3D *region = add<NavigationRegion3D>("Region");
		region->set_navigation_mesh(mesh);
		return region;
	}
};

TEST_F(Navigation, AWayHasOnlyTheCornersItNeeds) {
	region(L);
	solid_region(L);
	physics();
	const Places around = {{10, 30}, {60, 40}, {70, 90}};
	EXPECT_EQ(way({10, 30}, {70, 90}), around);
	EXPECT_EQ(way({70, 90}, {10, 30}), Places(around.rbegin(), around.rend()));
	EXPECT_EQ(flat(solid_server->map_get_path(solid_map(), Vector3(10, 0, 30), Vector3(70, 0, 90), true)), around);
	// Without optimizing, the way goes through the middle of each edge it crosses: (60, 20)
	// halfway along x = 60, then (80, 40) halfway along y = 40.
	EXPECT_EQ(flat(server->map_get_path(map(), Vector2(10, 30), Vector2(70, 90), false)),
			(Places{{10, 30}, {60, 20}, {80, 40}, {70, 90}}));
	// The straight line crosses x = 60 at y = 16.25, well within the shared edge, so no corner is
	// added there.
	EXPECT_EQ(way({10, 10}, {90, 20}).size(), 2u) << "straight on through an edge";
	EXPECT_EQ(way({10, 40}, {100, 40}).size(), 2u) << "along a wall and past its corner";
	// Even a way to where it starts has both a first and a last place, which callers can rely on.
	EXPECT_EQ(way({10, 10}, {10, 10}).size(), 2u);
	// Both ends are first moved to the nearest ground, (0, 20) and (100, 70). The line between
	// them would pass x = 60 at y = 50, off the ground, hence the bend at (60, 40).
	EXPECT_EQ(way({-50, 20}, {300, 70}), (Places{{0, 20}, {60, 40}, {100, 70}})) << "from and to places beside it";
}

TEST_F(Navigation, NeighbouringRegionsJoinWhereTheirEdgesMeet) {
	region({L[0]});
	// Leaves a slit of 0.6 to the first region, which ends at x = 60. Such a small distance still
	// counts as joined; the 2 units further down don't.
	NavigationRegion2D *middle = region({{0, 0, 40, 40}}, {60.6f, 0});
	// Turned by 90 degrees about (100, 40), the 60 by 40 rectangle covers x 60 to 100 and y 40 to
	// 100, the lower arm of the L. This shows that edges are compared after the region's
	// transform.
	region({{0, 0, 60, 40}}, {100, 40})->set_rotation_degrees(90);
	physics();
	EXPECT_EQ(way({10, 30}, {70, 90}).size(), 3u);
	EXPECT_EQ(way({10, 30}, {70, 90}).back(), Vector2(70, 90));

	middle->set_position({62, 0});
	EXPECT_EQ(way({10, 30}, {70, 90}).back(), Vector2(70, 90)) << "taken in with the next physics frame";
	physics();
	// The first region is now alone on its side, and its place nearest to (70, 90) is its corner
	// (60, 40).
	EXPECT_EQ(way({10, 30}, {70, 90}).back(), Vector2(60, 40)) << "now there is a gap";
	middle->set_position({60, 0});
	// The regions touch again, but the middle one lies on the second layer alone, so a way with
	// the default mask 1 can't use it. Mask 3 below can.
	middle->set_navigation_layers(2);
	physics();
	EXPECT_EQ(way({10, 30}, {70, 90}).back(), Vector2(60, 40));
	EXPECT_EQ(way({10, 30}, {70, 90}, 3).back(), Vector2(70, 90));
	middle->set_navigation_layers(1);
	middle->set_enabled(false);
	physics();
	EXPECT_EQ(way({10, 30}, {70, 90}).back(), Vector2(60, 40));
}

TEST_F(Navigation, OutOfReachAWayEndsAtTheShore) {
	// The first two rectangles join at x = 50. The last one touches its neighbours in single
	// points, (100, 50) and (150, 50), so there are three separate pieces of ground.
	region({{0, 0, 50, 50}, {50, 0, 100, 50}, {150, 0, 200, 50}, {100, 50, 150, 100}});
	physics();
	EXPECT_EQ(way({10, 25}, {170, 25}), (Places{{10, 25}, {100, 25}}));
	// The goal lies on ground of its own, so the way ends at the place in reach that is nearest to
	// it, which is the shared corner.
	EXPECT_EQ(way({10, 25}, {120, 80}), (Places{{10, 25}, {100, 50}})) << "nobody goes through a corner";
	EXPECT_EQ(way({160, 25}, {10, 25}), (Places{{160, 25}, {150, 25}})) << "no way out at all";
}

TEST_F(Navigation, AMapKnowsWhatThePhysicsFrameTookIn) {
	NavigationRegion2D *ground = region(L);
	// Iteration 0 means that the map has not been built yet; regions, ways and places are empty
	// until then.
	EXPECT_EQ(server->map_get_iteration_id(map()), 0u);
	EXPECT_TRUE(server->map_get_regions(map()).is_empty());
	EXPECT_TRUE(way({10, 10}, {20, 20}).empty());
	// An idle frame doesn't build the map, only a physics frame does.
	idle();
	EXPECT_EQ(server->map_get_iteration_id(map()), 0u);
	physics();
	physics();
	EXPECT_EQ(server->map_get_iteration_id(map()), 1u) << "nothing has changed since";
	EXPECT_EQ(server->map_get_regions(map()), Array::make(ground->get_rid()));
	EXPECT_EQ(ground->get_navigation_map(), map());

	const Vector2 inside(12.34f, 5.678f);
	EXPECT_EQ(server->map_get_closest_point(map(), inside), inside);
	// The lower arm is 20 away at (60, 70), the upper one 30 away at (40, 40), so the nearer arm
	// wins.
	EXPECT_EQ(server->map_get_closest_point(map(), {40, 70}), Vector2(60, 70));
	EXPECT_EQ(server->map_get_closest_point(map(), {1e6f, -1e6f}), Vector2(100, 0));

	// Changes the resource and not the node, and the map must still notice. This makes iteration
	// 2, and deleting the region makes iteration 3.
	ground->get_navigation_polygon()->clear_polygons();
	physics();
	EXPECT_TRUE(way({10, 10}, {20, 20}).empty());
	memdelete(ground);
	physics();
	EXPECT_EQ(server->map_get_iteration_id(map()), 3u);
	EXPECT_TRUE(server->map_get_regions(map()).is_empty());

	EXPECT_EQ(server->map_get_iteration_id(RID()), 0u);
	EXPECT_EQ(take_errors(), 1u);
}

TEST_F(Navigation, FloorsLieAboveEachOther) {
	solid_region({{0, 0, 10, 10}});
	// Exactly above the first floor, so x and z alone can't tell the two apart.
	solid_region({{0, 0, 10, 10}})->set_position(Vector3(0, 4, 0));
	// A ramp that leads from the one to the other.
	solid_region({{0, 0, 10, 5}}, 0.4f)->set_position(Vector3(10, 0, 0));
	// With the next two, this forms a corridor at height 4 from the top of the ramp round to the
	// upper floor. Some neighbours meet along just a part of their edges, such as the ramp, which
	// is 5 wide, at a floor side of 10.
	solid_region({{0, 0, 5, 10}})->set_position(Vector3(20, 4, 0));
	solid_region({{0, 0, 15, 3}})->set_position(Vector3(10, 4, 10));
	solid_region({{0, 0, 10, 3}})->set_position(Vector3(0, 4, 10));
	physics();
	// Height decides here: the lower floor is 1 away and the upper one 3. From height 3 it is the
	// other way round.
	EXPECT_EQ(solid_server->map_get_closest_point(solid_map(), Vector3(5, 1, 5)), Vector3(5, 0, 5));
	EXPECT_EQ(solid_server->map_get_closest_point(solid_map(), Vector3(5, 3, 5)), Vector3(5, 4, 5));
	// On the ramp itself: 5 along from its foot at x = 10, times 0.4, gives height 2, so the place
	// stays as it is.
	EXPECT_EQ(solid_server->map_get_closest_point(solid_map(), Vector3(15, 2, 2)), Vector3(15, 2, 2));
	const PackedVector3Array up = solid_server->map_get_path(solid_map(), Vector3(2, 0, 2), Vector3(2, 4, 2), true);
	// Checked with its height, because flat() below drops it and the way begins and ends at the
	// same x and z.
	EXPECT_EQ(up[up.size() - 1], Vector3(2, 4, 2));
	EXPECT_EQ(flat(up), (Places{{2, 2}, {20, 5}, {20, 10}, {10, 10}, {2, 2}}));
}

/// Over many random levels: a way leads wherever a search of the fields leads, never leaves the ground, and is not much
/// longer than from field to field.
TEST_F(Navigation, WaysStayOnTheGroundAndLeadToWhatIsInReach) {
	constexpr int SIZE = 14;
	// A fixed seed, so a failing level comes back in the next run.
	std::mt19937 random(4);
	// The open fields are dealt out at random between two regions, so that joints inside one
	// region and joints between regions both occur in every kind of place.
	NavigationRegion2D *regions[2] = {region({}), region({})};
	int reached = 0, missed = 0;
	for (int level = 0; level < 40; level++) {
		std::vector<bool> open(SIZE * SIZE);
		std::vector<Rect> rects[2];
		for (int i = 0; i < SIZE * SIZE; i++) {
			open[i] = random() % 100 < 68;
			// Field 17 lies in column 17 % 14 = 3 and row 17 / 14 = 1, so its upper left corner is
			// (30, 10).
			const float x = (float)(i % SIZE * 10), y = (float)(i / SIZE * 10);
			if (open[i]) {
				rects[random() % 2].push_back({x, y, x + 10, y + 10});
			}
		}
		regions[0]->set_navigation_polygon(polygons(rects[0]));
		regions[1]->set_navigation_polygon(polygons(rects[1]));
		physics();
		const auto is_open = [&](const Vector2 &p_place) {
			// A way may run along an edge or through a corner, where the field is ambiguous.
			// Looking a little to all four sides accepts such a place if any field that it touches
			// is open.
			for (const Vector2 &near :
					{Vector2(0.01f, 0.01f), Vector2(-0.01f, 0.01f), Vector2(0.01f, -0.01f), Vector2(-0.01f, -0.01f)}) {
				// Rounds down, since a plain cast would turn -0.001 into 0 and take a place left
				// of the level for column 0.
				const int x = (int)std::floor((p_place.x + near.x) / 10),
						  y = (int)std::floor((p_place.y + near.y) / 10);
				if (x >= 0 && y >= 0 && x < SIZE && y < SIZE && open[y * SIZE + x]) {
					return true;
				}
			}
			return false;
		};
		// Needs a level with at least one open field; the index would otherwise lie behind the
		// last one.
		const int start = (int)(std::find(open.begin(), open.end(), true) - open.begin());
		const auto middle = [](int p_field) {
			return Vector2((float)(p_field % SIZE * 10 + 5), (float)(p_field / SIZE * 10 + 5));
		};
		// A breadth-first search from the start: fields is the queue, and steps holds the distance
		// in fields, with -1 for those not reached.
		std::vector<int> steps(SIZE * SIZE, -1), fields = {start};
		steps[start] = 0;
		for (size_t i = 0; i < fields.size(); i++) {
			// A copy, because push_back below may move the vector's contents. The loop goes by
			// index for the same reason.
			const int field = fields[i], x = field % SIZE;
			// The checks on x keep a row from running into the next: field 14 begins the second
			// row, and 14 - 1 would be the end of the first. Fields that touch at a corner don't
			// count as neighbours.
			for (const int next : {x > 0 ? field - 1 : -1, x < SIZE - 1 ? field + 1 : -1, field - SIZE, field + SIZE}) {
				if (next >= 0 && next < SIZE * SIZE && open[next] && steps[next] < 0) {
					steps[next] = steps[field] + 1;
					fields.push_back(next);
				}
			}
		}
		for (int goal = 0; goal < SIZE * SIZE; goal++) {
			if (!open[goal]) {
				continue;
			}
			const Places found = way(middle(start), middle(goal));
			ASSERT_GE(found.size(), 2u);
			const bool in_reach = steps[goal] >= 0;
			(in_reach ? reached : missed)++;
			// In reach, the way must end exactly at the goal; otherwise it must end somewhere
			// else.
			EXPECT_EQ(found.back() == middle(goal), in_reach);
			float length = 0;
			for (size_t i = 1; i < found.size(); i++) {
				length += found[i - 1].distance_to(found[i]);
				for (float share = 0; share <= 1; share += 0.02f) {
					EXPECT_TRUE(is_open(found[i - 1].lerp(found[i], share)));
				}
			}
			if (in_reach) {
				// Going from middle to middle costs 10 for each step, so a goal 3 steps away
				// allows 30, plus 0.1 for rounding. Cutting corners can only make a way shorter.
				EXPECT_LE(length, steps[goal] * 10.0f + 0.1f);
			}
		}
	}
	// Makes sure that the levels really offered many goals of both sorts, since the checks above
	// would also pass without any.
	EXPECT_GT(reached, 1000);
	EXPECT_GT(missed, 500);
}

TEST_F(Navigation, GroundComesFromSceneFiles) {
	const auto scene = [&](const char *p_text) {
		const String path = "user://navigation.tscn";
		FileAccess::open(path, FileAccess::WRITE)->store_string(p_text);
		// Both scenes use the same path, so the cache has to be ignored, or the second load could
		// return the first scene.
		const Ref<PackedScene> loaded =
				ResourceLoader::get_singleton()->load(path, "", ResourceLoader::CACHE_MODE_IGNORE);
		root->add_child(loaded->instantiate());
		physics();
	};
	scene(R"([gd_scene load_steps=2 format=3]

[sub_resource type="NavigationPolygon" id="1"]
vertices = PackedVector2Array(0, 0, 60, 0, 60, 40, 0, 40, 100, 0, 100, 40, 100, 100, 60, 100)
polygons = Array[PackedInt32Array]([PackedInt32Array(0, 1, 2, 3), PackedInt32Array(1, 4, 5, 2), PackedInt32Array(2, 5, 6, 7)])
outlines = Array[PackedVector2Array]([PackedVector2Array(0, 0, 100, 0, 100, 100, 60, 100, 60, 40, 0, 40)])

[node name="Level" type="Node2D"]
position = Vector2(1000, 0)

[node name="Region" type="NavigationRegion2D" parent="."]
navigation_polygon = SubResource("1")
)");
	// The inner corner (60, 40) is moved by the parent's 1000, so transforms above the region
	// count too.
	EXPECT_EQ(way({1010, 30}, {1070, 90}), (Places{{1010, 30}, {1060, 40}, {1070, 90}}));
	scene(R"([gd_scene load_steps=2 format=3]

[sub_resource type="NavigationMesh" id="1"]
vertices = PackedVector3Array(0, 1, 0, 8, 1, 0, 8, 1, 8)
polygons = [PackedInt32Array(0, 1, 2)]
agent_radius = 0.25

[node name="Level" type="NavigationRegion3D"]
navigation_mesh = SubResource("1")
)");
	// The triangle covers places where z is not greater than x. (6, 2) is among them, so the
	// nearest ground lies straight below, at height 1.
	EXPECT_EQ(solid_server->map_get_closest_point(solid_map(), Vector3(6, 5, 2)), Vector3(6, 1, 2));
}

TEST_F(Navigation, GroundThatIsNoGroundIsLeftOut) {
	const Ref<NavigationPolygon> wrong = polygons({{0, 0, 10, 10}, {10, 0, NAN, 10}, {10, 0, INFINITY, 10}});
	// One polygon names a vertex that doesn't exist, the next has too few corners, and the last
	// goes back and forth over one edge and has no area.
	wrong->add_polygon({0, 1, 99});
	wrong->add_polygon({0, 1});
	wrong->add_polygon({0, 1, 0, 1});
	region({})->set_navigation_polygon(wrong);
	region({{0, 0, 500, 500}})->set_scale({0, 0});
	region({{0, 0, 500, 500}})->set_navigation_polygon(nullptr);
	physics();
	EXPECT_EQ(take_errors(), 1u);
	// Of all this, just the square up to x = 10 remains. If one of the squares of 500 counted, the
	// way would get to (400, 5).
	EXPECT_EQ(way({5, 5}, {400, 5}), (Places{{5, 5}, {10, 5}}));
	EXPECT_TRUE(way({5, 5}, {NAN, 5}).empty());
	EXPECT_TRUE(way({INFINITY, 5}, {5, 5}).empty());
	EXPECT_EQ(server->map_get_closest_point(map(), {NAN, 5}), Vector2());
}

// Agents.

class Agents : public Navigation {
protected:
	// The agent is a child of the body and takes its place from it, so tests move the body. The
	// body's type can be chosen for tests that need a physics body.
	template <typename Body = Node2D>
	NavigationAgent2D *agent_at(const Vector2 &p_place) {
		Body *body = add<Body>("Body");
		body->set_position(p_place);
		return add<NavigationAgent2D>("Agent", body);
	}
	static Node2D *body_of(Node *p_agent) { return Object::cast_to<Node2D>(p_agent->get_parent()); }
	/// Until it has finished, straight from corner to corner. Answers how far that was.
	float walk(NavigationAgent2D *p_agent, float p_step = 2) {
		Node2D *body = body_of(p_agent);
		float length = 0;
		// The limit ends the loop for an agent that never finishes; the test's own checks then
		// fail instead of hanging.
		for (int i = 0; i < 1000 && !p_agent->is_navigation_finished(); i++) {
			const Vector2 before = body->get_position();
			// Asking for the next place also lets the agent go on to its next corner, so this has
			// to happen in every round. move_toward never goes past the corner.
			body->set_position(before.move_toward(p_agent->get_next_path_position(), p_step));
			length += before.distance_to(body->get_position());
			physics();
		}
		return length;
	}
	void connect(Node *p_agent, const char *p_signal) {
		// The ear bears the signal's name, so the log reads like "path_changed heard". Its own
		// physics process is off to keep other lines out.
		Probe *ear = add<Probe>(p_signal);
		ear->set_physics_process(false);
		// velocity_computed passes a velocity, which unbind(1) drops because tell_heard takes no
		// argument.
		const Callable call = callable_mp(ear, &Probe::tell_heard);
		p_agent->connect(p_signal, String(p_signal) == "velocity_computed" ? call.unbind(1) : call);
	}
};

TEST_F(Agents, FollowTheWayToTheirTarget) {
	region(L);
	NavigationAgent2D *agent = agent_at({10, 30});
	agent->set_path_desired_distance(3);
	agent->set_target_desired_distance(5);
	EXPECT_TRUE(agent->is_navigation_finished()) << "nobody sent it anywhere";
	agent->set_target_position({70, 90});
	EXPECT_FALSE(agent->is_navigation_finished()) << "the map isn't ready";
	EXPECT_FALSE(agent->is_target_reachable());
	// Without a way, the agent answers with its own place, so a body that follows it stays where
	// it is.
	EXPECT_EQ(agent->get_next_path_position(), Vector2(10, 30));

	physics();
	for (const char *signal : {"path_changed", "target_reached", "navigation_finished"}) {
		connect(agent, signal);
	}
	told();
	EXPECT_TRUE(agent->is_target_reachable());
	EXPECT_EQ(agent->get_next_path_position(), Vector2(60, 40));
	// Both legs are about 51 long, 102 in all, so 105 leaves little room for detours.
	EXPECT_LT(walk(agent), 105);
	EXPECT_LE(body_of(agent)->get_position().distance_to({70, 90}), 5);
	physics();
	EXPECT_EQ(told("heard"), (Log{"path_changed heard", "target_reached heard", "navigation_finished heard"}));

	body_of(agent)->set_position({10, 30});
	EXPECT_TRUE(agent->is_navigation_finished()) << "until there is another target";
	// Setting the target starts a new journey even when it is the same as before.
	agent->set_target_position({70, 90});
	EXPECT_FALSE(agent->is_navigation_finished());
}

TEST_F(Agents, FinishAtTheWaysEndWhenTheTargetIsOutOfReach) {
	region({{0, 0, 100, 50}});
	NavigationRegion2D *island = region({{0, 0, 50, 50}}, {150, 0});
	physics();
	NavigationAgent2D *agent = agent_at({10, 25});
	agent->set_target_position({170, 25});
	EXPECT_FALSE(agent->is_target_reachable());
	walk(agent);
	EXPECT_TRUE(agent->is_navigation_finished());
	// The way ends at (100, 25), and the agent is content 20 before that, its default distance for
	// corners.
	EXPECT_NEAR(body_of(agent)->get_position().x, 80, 3) << "within reach of the last corner";

	// The island now reaches from x = 100 to 150, still short of the target at 170. Widened to 100
	// below, it reaches 200 and includes it.
	island->set_position({100, 0});
	physics();
	EXPECT_FALSE(agent->is_target_reachable()) << "another place out at sea";
	island->set_navigation_polygon(polygons({{0, 0, 100, 50}}));
	physics();
	EXPECT_TRUE(agent->is_target_reachable()) << "a new way has opened";
	EXPECT_FALSE(agent->is_navigation_finished());
}

TEST_F(Agents, PlanAnewWhenTheyWereKnockedOffTheirWay) {
	// Four strips form a ring, so there are two ways round. From the top strip, the shorter one to
	// the target goes by the right, past the inner corner (450, 50).
	region({{0, 0, 500, 50}, {450, 50, 500, 500}, {0, 500, 500, 550}, {0, 50, 50, 500}});
	physics();
	NavigationAgent2D *agent = agent_at({250, 25});
	agent->set_target_position({475, 525});
	EXPECT_EQ(agent->get_next_path_position(), Vector2(450, 50));
	// Puts the body into the bottom strip, far from its old way. From here the target is straight
	// ahead, whereas the old way would still send it back to (450, 50).
	body_of(agent)->set_position({100, 525});
	physics();
	EXPECT_EQ(agent->get_next_path_position(), Vector2(475, 525));
}

TEST_F(Agents, TakeTheirHeightOffBeforeTheyCompare) {
	solid_region({{0, 0, 10, 4}, {10, 0, 14, 4}, {10, 4, 14, 14}});
	physics();
	Node3D *body = add<Node3D>("Body");
	body->set_position(Vector3(2, 3, 2));
	NavigationAgent3D *agent = add<NavigationAgent3D>("Agent", body);
	agent->set_path_height_offset(-3);
	agent->set_target_position(Vector3(12, 3, 12));
	EXPECT_TRUE(agent->is_target_reachable());
	// The corner on the ground is (10, 0, 4); an offset of -3 is subtracted from its height and
	// gives 3.
	EXPECT_EQ(agent->get_next_path_position(), Vector3(10, 3, 4));
	// Half a unit before the corner. It counts as reached only if the offset is considered, as the
	// ground itself is 3 below.
	body->set_position(Vector3(10, 3, 3.5f));
	EXPECT_EQ(agent->get_next_path_position(), Vector3(12, 3, 12));
	agent->set_path_height_offset(0);
	agent->set_target_position(Vector3(12, 3, 12));
	// The way now ends on the ground at (12, 0, 12), 3 below the target and so too far away.
	EXPECT_FALSE(agent->is_target_reachable());
}

TEST_F(Agents, AnswerEachVelocityOnceAfterTheNodes) {
	NavigationAgent2D *agent = agent_at<CharacterBody2D>({0, 0});
	connect(agent, "velocity_computed");
	Probe *node = add<Probe>("Node");
	node->set_physics_process(true);
	agent->set_velocity({5, 0});
	physics();
	EXPECT_EQ(told("heard"), Log()) << "it avoids nobody";

	agent->set_avoidance_enabled(true);
	// Sets the velocity from within a node's physics step, once. The log must then show the answer
	// after that step in the same frame, and no second answer in the next.
	node->reaction = [&](const std::string &p_what) {
		if (p_what == "physics") {
			agent->set_velocity({5, 0});
			node->reaction = nullptr;
		}
	};
	told();
	physics();
	physics();
	EXPECT_EQ(told(), (Log{"Node physics", "velocity_computed heard", "Node physics"}));

	agent->set_velocity({6, 0});
	// The velocity set before the pause is kept, and its answer comes once the tree runs again.
	tree->set_pause(true);
	physics();
	EXPECT_EQ(told("heard"), Log());
	tree->set_pause(false);
	physics();
	EXPECT_EQ(told("heard"), (Log{"velocity_computed heard"}));
}

TEST_F(Agents, MayVanishInTheirSignals) {
	region(L);
	physics();
	NavigationAgent2D *agents[2] = {agent_at({10, 30}), agent_at({20, 30})};
	Probe *ear = add<Probe>("Ear");
	for (NavigationAgent2D *agent : agents) {
		agent->set_avoidance_enabled(true);
		agent->set_target_position({10, 30});
		agent->connect("path_changed", callable_mp(ear, &Probe::tell_heard));
		EXPECT_TRUE(agent->is_navigation_finished());
		agent->set_velocity({1, 1});
	}
	ear->set_physics_process(false);
	// Whichever agent is heard first, both are deleted while the signal is still being sent, so
	// exactly one line is heard. The velocities that they had set must not be answered afterwards
	// either.
	ear->reaction = [&](const std::string &) {
		ear->reaction = nullptr;
		root->get_node<Node>("Region")->queue_free();
		memdelete(agents[1]->get_parent());
		memdelete(agents[0]->get_parent());
	};
	physics();
	EXPECT_EQ(told("heard").size(), 1u);
	physics();

	// An agent outside the tree has neither a parent nor a map, and every question must still get
	// an answer. Once it is added below, its parent owns it.
	NavigationAgent2D *lost = memnew(NavigationAgent2D);
	lost->set_target_position({NAN, 0});
	EXPECT_FALSE(lost->is_navigation_finished());
	EXPECT_EQ(lost->get_next_path_position(), Vector2());
	EXPECT_FALSE(lost->get_navigation_map().is_valid());
	add("Plain")->add_child(lost);
	EXPECT_FALSE(lost->is_target_reachable());
}

} // namespace
