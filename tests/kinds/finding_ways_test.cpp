// Navigate To, Get Navigation Point and Navigation Reachable.
#include "creature_stage.h"

#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_mesh.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

#include <string>
#include <tuple>

using namespace stage;

namespace {

// Sets up small walkable grounds in 2D and in 3D and sends creatures across them, to test the
// action that walks, the action that picks a place and the condition that tells whether a place
// can be reached. Places are given in metres to the right and down, and the World turns them into
// its own units; a metre of 1 marks the world in space. A test lays the ground, puts a creature
// with an agent on it, plays a machine and lets time pass, then compares events, places and
// warnings. What was laid has to be cleared before the next world takes its turn.
class FindingWaysTest : public CreatureStage {
protected:
	static constexpr const char *NAVIGATE = "SCNavigateToAction", *POINT = "SCGetNavigationPointAction",
								*REACHABLE = "SCNavigationReachableCondition";

	/// Squares of three metres that can be walked on: a U round a wall, and an island to its right.
	void put_ground(const World &p_world, double p_right = 0) {
		// In metres, the left arm runs from 0 to 3 and the right one from 6 to 9, both from 0 down
		// to 3. The row that joins them lies from 3 to 6 down. The island begins at 12, with a gap
		// of three metres before it. The places in the tests are chosen by these numbers.
		const std::pair<int, int> squares[] = {{0, 0}, {0, 1}, {1, 1}, {2, 1}, {2, 0}, {4, 0}};
		if (p_world.metre == 1) {
			Ref<NavigationMesh> mesh;
			mesh.instantiate();
			lay<PackedVector3Array, Vector3>(p_world, mesh, squares);
			NavigationRegion3D *ground = add<NavigationRegion3D>("Ground");
			// The shift moves the region and leaves the corners of its mesh as they are.
			ground->set_position(p_world.place(p_right));
			ground->set_navigation_mesh(mesh);
		} else {
			Ref<NavigationPolygon> polygon;
			polygon.instantiate();
			lay<PackedVector2Array, Vector2>(p_world, polygon, squares);
			NavigationRegion2D *ground = add<NavigationRegion2D>("Ground");
			ground->set_position(p_world.place(p_right));
			ground->set_navigation_polygon(polygon);
		}
	}
	void lay_ground(const World &p_world) {
		put_ground(p_world);
		// The navigation map takes up a new region on a physics frame. Before that, a question
		// about a way would be answered from the old map.
		physics();
	}
	/// A creature with an agent that has arrived when it is as near as a hand.
	Node *villager(const World &p_world, const Variant &p_place) {
		Node *body = creature(p_world.body, p_place, "Villager");
		Node *agent = p_world.metre == 1 ? (Node *)add<NavigationAgent3D>("Agent", body)
										 : add<NavigationAgent2D>("Agent", body);
		// Set by name, since the agents of 2D and 3D have no common class with these properties.
		// The distance is in the units of the world, such as 3.2 pixels where a metre is 32.
		agent->set("path_desired_distance", 0.1 * p_world.metre);
		agent->set("target_desired_distance", 0.1 * p_world.metre);
		return body;
	}
	static void make_round(const World &p_world, Node *p_body) {
		const bool is_deep = p_world.metre == 1;
		Ref<Shape3D> upright = memnew(CapsuleShape3D);
		upright->set("radius", 0.4);
		Node *shape = is_deep ? (Node *)memnew(CollisionShape3D) : memnew(CollisionShape2D);
		// The circle matches the capsule: 0.4 of a metre of 32 pixels is 12.8.
		shape->set("shape", is_deep ? Variant(upright) : Variant(circle(13)));
		p_body->add_child(shape);
	}
	Ref<Resource> walk(const World &p_world, const Settings &p_settings) {
		// The settings of the test come last, so it can replace these events, even by an empty
		// one.
		return suited(p_world, NAVIGATE, {{"arrived_event", "There"}, {"no_path_event", "NoWay"}}, p_settings);
	}
	/// The condition's answer on a machine on that node.
	bool is_reachable(Node *p_body, const Settings &p_settings, const Settings &p_variables = {}) {
		// A condition gives its answer through an action, so it is put into a Check action that
		// stores it in a variable.
		play(Array::make(make("SCCheckAction", {{"condition", make(REACHABLE, p_settings)}, {"store_in", "answer"}})),
				p_variables, p_body);
		physics();
		const bool yes = value("answer");
		// The answer is read before, as the variables go with the machine. Without this line the
		// next call would put a second machine on the same body.
		memdelete(machine);
		return yes;
	}
	void clear() {
		// Found by name and freed at once. If one were still there, the next node of that name
		// would be renamed, and paths such as "../../Goal" would lead to the old one. Agents,
		// shapes and machines go along with their body, and a name that isn't there is passed
		// over.
		for (const char *name : {"Villager", "Ground", "Goal"}) {
			if (Node *node = root->get_node_or_null(name)) {
				memdelete(node);
			}
		}
	}

private:
	// Builds the mesh for both kinds of world: Places is the array of corners, V the vector in it.
	// The corners of a square that are already known are used again, because squares count as
	// neighbours by sharing an edge.
	template <typename Places, typename V, typename Surface, size_t N>
	static void lay(const World &p_world, const Surface &p_surface, const std::pair<int, int> (&p_squares)[N]) {
		Places corners;
		std::map<std::pair<int, int>, int> known;
		for (const auto &[x, y] : p_squares) {
			PackedInt32Array polygon;
			for (const auto &[right, down] : {std::pair(x, y), {x + 1, y}, {x + 1, y + 1}, {x, y + 1}}) {
				// The number is the place the corner will have if it is new. The first square (0,
				// 0) gets 0, 1, 2, 3; the one below it starts with two known corners and becomes
				// 3, 2, 4, 5.
				const auto [corner, is_new] = known.try_emplace({right, down}, (int)corners.size());
				if (is_new) {
					corners.push_back(V(p_world.place(right * 3, down * 3)));
				}
				polygon.push_back(corner->second);
			}
			p_surface->add_polygon(polygon);
		}
		// The polygons hold just the numbers of corners, so the corners themselves can follow at
		// the end.
		p_surface->set_vertices(corners);
	}
};

TEST_F(FindingWaysTest, SaysWhatItDoes) {
	// The summaries show which goal counts when several are set: a variable with a node goes
	// before a path to a node, and that goes before the plain place.
	expect_summaries({{NAVIGATE, {}, "Find a way to (0, 0, 0)"},
			{NAVIGATE, {{"to_node_path", NodePath("../Door")}}, "Find a way to Door"},
			{NAVIGATE, {{"to_node_path", NodePath("../Door")}, {"to_node_variable", "foe"}}, "Find a way to foe"},
			{POINT, {}, "somewhere = somewhere within 10"},
			{POINT, {{"pick", 1}, {"store_in", "spot"}}, "spot = the nearest spot it can stand"},
			{REACHABLE, {}, "There is a way there"}, {REACHABLE, {{"it_has_arrived", true}}, "It has arrived"}});
	EXPECT_EQ(make(NAVIGATE, {{"finish_on_arrival", false}})->call("holds_its_state"),
			Variant("Tick Finish On Arrival, or move on with an event sent after a Delay"));
}

// ---- Navigate To ----

TEST_F(FindingWaysTest, AVillagerWalksRoundAWallAndArrivesOnce) {
	for (const World &world : {worlds[1], worlds[2], worlds[3]}) {
		// The step of one tick differs by twelve times between 20 and 240, and neither a long nor
		// a short step may make the walker miss a corner or arrive twice.
		for (const int ticks : {20, 60, 240}) {
			SCOPED_TRACE(std::string(world.name) + " at " + std::to_string(ticks));
			set_ticks(ticks);
			lay_ground(world);
			Node *body = villager(world, world.place(1.5, 0.5));
			play_states(Array::make(state("Walking", Array::make(walk(world, {{"to", world.place(7.5, 0.5)}})),
											Array::make(transition("FINISHED", "Done"))),
								state("Done", Array())),
					{}, body);
			// The straight line from 1.5 to 7.5 would cross the wall. The way round goes by the
			// corners at (3, 3) and (6, 3), about 2.9 + 3 + 2.9 metres, so a walker that took it
			// must have been nearly 3 metres down.
			double deepest = 0;
			for (int i = 0; i < 40; i++) {
				live(0.1);
				const Variant place = node_position(body);
				// Down is z in space and y on a plane. Divided by the metre, one limit serves for
				// both.
				deepest = std::max<double>(
						deepest, (world.metre == 1 ? to_vector3(place).z : to_vector2(place).y) / world.metre);
			}
			EXPECT_GT(deepest, 2.7);
			EXPECT_EQ(heard(), Words({"There"}));
			EXPECT_EQ(machine->get("current_state").stringify(), "Done");
			const Variant place = node_position(body), there = world.place(7.5, 0.5);
			// The agent is content at 0.1 of a metre; the rest is for rounding.
			EXPECT_LE((to_vector3(place) - to_vector3(there)).length() / world.metre, 0.11);
			clear();
		}
	}
	// One for each body that can't slide.
	ASSERT_EQ(warnings.size(), 3u);
	EXPECT_TRUE(
			warnings[0].starts_with("Villager is not a character body, so it is moved straight to where it is going"));
	warnings.clear();
}

TEST_F(FindingWaysTest, ItSaysThatThereIsNoMeshUnlessAnEventTellsOfNoWay) {
	for (const World &world : {worlds[1], worlds[2]}) {
		Node *body = villager(world, world.place(0));
		// No ground is laid here. The round with an event comes first and must leave the list
		// empty; the one without it then adds a single warning.
		for (const char *event : {"NoWay", ""}) {
			play(Array::make(walk(world, {{"to", world.place(5)}, {"no_path_event", event}})), {}, body);
			live(0.5);
			EXPECT_EQ(warnings.size(), *event ? 0u : 1u) << world.name;
		}
		EXPECT_NE(warnings[0].find("has no navigation mesh"), std::string::npos) << warnings[0];
		warnings.clear();
		clear();
	}
}

// A hash is a wall, a dot a cell to walk in. The open cells form one ring of 24, with no dead
// ends, so the longest of the shorter ways between two of them is 12 cells.
constexpr const char *MAZE[] = {
		"#########", "#...#...#", "#.#.#.#.#", "#.#...#.#", "#.#####.#", "#.......#", "#########"};

/// The cells between which everybody walks.
constexpr std::pair<int, int> PLACES[] = {{1, 1}, {3, 1}, {7, 1}, {3, 3}, {1, 5}, {7, 5}};

// The ways reach up to the walls, and have a corner at every edge between two cells. Some want to come nearer to a corner
// than their width lets them.
TEST_F(FindingWaysTest, NobodySticksInAMaze) {
	static constexpr float CELL = 32;
	const auto middle = [](int p_x, int p_y) { return Vector2((float)p_x + 0.5f, (float)p_y + 0.5f) * CELL; };
	const float half = CELL / 2;
	Ref<NavigationPolygon> cell;
	cell.instantiate();
	// The corners lie round the middle of the cell, so one polygon can serve the regions of all
	// open cells, each moved to its place.
	cell->set_vertices({Vector2(-half, -half), Vector2(half, -half), Vector2(half, half), Vector2(-half, half)});
	cell->add_polygon({0, 1, 2, 3});
	for (int y = 0; y < 7; y++) {
		for (int x = 0; x < 9; x++) {
			if (MAZE[y][x] == '#') {
				solid<StaticBody2D>("Wall", middle(x, y), rectangle(CELL, CELL));
			} else {
				NavigationRegion2D *region = add<NavigationRegion2D>("Cell");
				region->set_navigation_polygon(cell);
				region->set_position(middle(x, y));
			}
		}
	}
	physics();
	physics();
	// The corners of the way lie on the walls, and a circle of 8 pixels can't bring its middle
	// nearer than that to a wall. With a distance of 4 it can't reach such a corner in the agent's
	// own sense, and the walk still has to go on. The long one has half sizes of 10 and 6, both
	// over 4.
	const struct {
		const char *name;
		Ref<Shape2D> shape;
		double near_enough;
	} kinds[] = {{"round", circle(8), 20}, {"round and exact", circle(8), 4}, {"square", rectangle(16, 16), 20},
			{"long and exact", rectangle(20, 12), 4}};
	std::vector<std::tuple<std::string, CharacterBody2D *, Vector2>> walkers;
	for (const auto &kind : kinds) {
		for (const auto &from : PLACES) {
			for (const auto &to : PLACES) {
				if (from == to) {
					continue;
				}
				CharacterBody2D *walker = solid<CharacterBody2D>("Walker", middle(from.first, from.second), kind.shape);
				// They pass through each other.
				walker->set_collision_layer(2);
				add<NavigationAgent2D>("Agent", walker)->set_path_desired_distance(kind.near_enough);
				const Vector2 goal = middle(to.first, to.second);
				play(Array::make(make(NAVIGATE, {{"to", goal}, {"speed", 128}, {"falls", false}})), {}, walker);
				walkers.emplace_back(kind.name, walker, goal);
			}
		}
	}
	// Four kinds with 30 pairs each make 120 walkers, who all walk at once. The longest way is 12
	// cells or 384 pixels, 3 seconds at a speed of 128, so whoever isn't there after 10 is stuck.
	live(10);
	for (const auto &[name, walker, goal] : walkers) {
		// The agent's default distance to its target is 10 pixels. 12 is a little more, and still
		// less than the 16 from the middle of a cell to its edge.
		EXPECT_LT(walker->get_position().distance_to(goal), 12) << name << " to " << goal.x << " " << goal.y;
	}
}

TEST_F(FindingWaysTest, NobodySticksInAMazeInSpace) {
	static constexpr float CELL = 2;
	const auto middle = [](int p_x, int p_y) { return Vector3((float)p_x + 0.5f, 0, (float)p_y + 0.5f) * CELL; };
	Ref<NavigationMesh> cell;
	cell.instantiate();
	cell->set_vertices({Vector3(-1, 0, -1), Vector3(1, 0, -1), Vector3(1, 0, 1), Vector3(-1, 0, 1)});
	cell->add_polygon({0, 1, 2, 3});
	// The floor is 9 by 7 cells of 2 metres, and its top lies at 0. A walker 1.8 metres high
	// therefore starts with its middle at 0.9.
	solid<StaticBody3D>("Floor", Vector3(9, -0.5, 7), box(Vector3(18, 1, 14)));
	for (int y = 0; y < 7; y++) {
		for (int x = 0; x < 9; x++) {
			if (MAZE[y][x] == '#') {
				solid<StaticBody3D>("Wall", middle(x, y) + Vector3(0, 1, 0), box(Vector3(CELL, CELL, CELL)));
			} else {
				NavigationRegion3D *region = add<NavigationRegion3D>("Cell");
				region->set_navigation_mesh(cell);
				region->set_position(middle(x, y));
			}
		}
	}
	physics();
	physics();
	std::vector<std::pair<CharacterBody3D *, Vector3>> walkers;
	for (const double near_enough : {1.0, 0.3}) {
		for (const auto &from : PLACES) {
			for (const auto &to : PLACES) {
				if (from == to) {
					continue;
				}
				CharacterBody3D *walker = solid<CharacterBody3D>("Walker",
						middle(from.first, from.second) + Vector3(0, 0.9f, 0), box(Vector3(0.6f, 1.8f, 0.6f)));
				// The mask stays at layer 1, where the walls and the floor are by default, so the
				// walkers hit those but not one another.
				walker->set_collision_layer(2);
				add<NavigationAgent3D>("Agent", walker)->set_path_desired_distance(near_enough);
				const Vector3 goal = middle(to.first, to.second);
				play(Array::make(make(NAVIGATE, {{"to", goal}})), {}, walker);
				walkers.emplace_back(walker, goal);
			}
		}
	}
	live(20);
	for (const auto &[walker, goal] : walkers) {
		// The middle of the body is 0.9 metres above the way, so the height is left out. The
		// agent's default distance to its target is 1 metre, and 1.3 leaves some room.
		const Vector3 off = walker->get_position() - goal;
		EXPECT_LT(Vector2(off.x, off.z).length(), 1.3) << goal.x << " " << goal.z;
	}
}

// Who falls can't get up or down to a corner.
TEST_F(FindingWaysTest, SeenFromTheSideItPassesCornersThatLieHigher) {
	// The top of the ground is at 96 - 32 = 64, so a walker 16 high stands with its middle at 56.
	// The upper corners of the way, at 0, and the goal, at 5, are far beyond the 4 pixels of the
	// agent, and walking can't bring it up there.
	solid<StaticBody2D>("Ground", Vector2(256, 96), rectangle(1000, 64));
	Ref<NavigationPolygon> row;
	row.instantiate();
	PackedVector2Array corners;
	for (int i = 0; i <= 8; i++) {
		corners.push_back(Vector2((float)i * 64, 0));
		corners.push_back(Vector2((float)i * 64, 64));
		if (i < 8) {
			// Corners come in pairs, the upper with an even number and the lower with the odd one
			// after it. For the first square this gives 0, 2, 3, 1, which goes once round it; the
			// order 0, 1, 2, 3 would cross itself.
			row->add_polygon({2 * i, 2 * i + 2, 2 * i + 3, 2 * i + 1});
		}
	}
	row->set_vertices(corners);
	add<NavigationRegion2D>("Row")->set_navigation_polygon(row);
	physics();
	CharacterBody2D *walker = solid<CharacterBody2D>("Walker", Vector2(30, 50), rectangle(16, 16));
	NavigationAgent2D *agent = add<NavigationAgent2D>("Agent", walker);
	agent->set_path_desired_distance(4);
	agent->set_target_desired_distance(4);
	play_states(Array::make(state("Walking", Array::make(make(NAVIGATE, {{"to", Vector2(400, 5)}, {"speed", 128}})),
									Array::make(transition("FINISHED", "Done"))),
						state("Done", Array())),
			{}, walker);
	// From 30 to 396 it is 366 pixels, about 2.9 seconds at 128. With 3.3 seconds there is little
	// time to lose at the corners.
	live(200 / 60.0);
	EXPECT_EQ(machine->get("current_state").stringify(), "Done");
	EXPECT_NEAR(walker->get_position().x, 398, 3);
	// Whatever distance the action walks by, the agent must keep the one that was set on it.
	EXPECT_EQ(agent->get_path_desired_distance(), 4);
}

TEST_F(FindingWaysTest, SeenFromTheSideItIsThereWhenItIsLevelWithThePlace) {
	lay_ground(worlds[0]);
	Node *body = villager(worlds[0], worlds[0].place(0.5, 5.5));
	play(Array::make(walk(worlds[0], {{"to", worlds[0].place(8, 3.5)}})), {}, body);
	// The goal is 7.5 metres to the side and 2 metres higher. After 1.5 seconds the walker is
	// still on its way; a second later it has to be there.
	live(1.5);
	EXPECT_EQ(heard(), Words());
	live(1);
	EXPECT_EQ(heard(), Words({"There"}));
	// It has not climbed towards the goal: the height is the one it started at, and sideways it is
	// within the agent's 0.1 of a metre, 3.2 pixels.
	EXPECT_NEAR(to_vector2(node_position(body)).y, 5.5 * 32, 0.01);
	EXPECT_NEAR(to_vector2(node_position(body)).x, 8 * 32, 3.3);
}

TEST_F(FindingWaysTest, WhereNoWayLeadsItSaysSoFirstEvenFromTheNearestPoint) {
	for (const World &world : {worlds[1], worlds[2]}) {
		lay_ground(world);
		// The goal is on the island, and the nearest ground that can be reached ends at 9. From
		// 8.99 the walker is already within 0.1 of that end, so it has arrived as it starts, and
		// NoWay must still come before There.
		for (const double from : {7.0, 8.99}) {
			SCOPED_TRACE(std::string(world.name) + " from " + std::to_string(from));
			Node *body = villager(world, world.place(from, 1));
			play(Array::make(walk(world, {{"to", world.place(13, 1)}, {"finish_on_arrival", false}})), {}, body);
			live(0.2);
			EXPECT_EQ(heard(), Words());
			live(1);
			EXPECT_EQ(heard(), Words({"NoWay", "There"}));
			// Neither event may come again while it stands there with the action still running.
			live(1);
			EXPECT_EQ(heard(), Words());
			memdelete(body);
		}
		clear();
	}
}

TEST_F(FindingWaysTest, HasArrivedAtABodyWhenItLeansOnIt) {
	for (const World &world : {worlds[1], worlds[2]}) {
		SCOPED_TRACE(world.name);
		lay_ground(world);
		Node *body = villager(world, world.place(1, 4.5)), *goal = nullptr;
		if (world.metre == 1) {
			body->add_child(memnew(CollisionShape3D));
			// The agent was added first and is child 0, so the shape is child 1. The bodies touch
			// when their middles are 1 metre apart in space (0.4 + 0.6) or 32 pixels on the plane
			// (12 + 20), far more than the agent's 0.1, so the touch itself has to count as
			// arriving.
			Object::cast_to<CollisionShape3D>(body->get_child(1))->set_shape(round<SphereShape3D>(0.4f));
			goal = solid<CharacterBody3D>("Goal", world.place(7, 4.5), box(Vector3(1.2f, 2, 1.2f)));
		} else {
			body->add_child(memnew(CollisionShape2D));
			Object::cast_to<CollisionShape2D>(body->get_child(1))->set_shape(circle(12));
			goal = solid<CharacterBody2D>("Goal", world.place(7, 4.5), rectangle(40, 40));
		}
		play(Array::make(walk(world, {{"to_node_path", NodePath("../../Goal")}, {"finish_on_arrival", false}})), {},
				body);
		live(3);
		EXPECT_EQ(heard(), Words({"There"}));
		// The two are 3 metres apart again. Once the goal has moved away, a new arrival has to be
		// told of, but not before it happens.
		set_node_position(goal, world.place(4, 4.5));
		set_node_position(body, world.place(1, 4.5));
		live(0.2);
		EXPECT_EQ(heard(), Words());
		live(2);
		EXPECT_EQ(heard(), Words({"There"}));
		clear();
	}
}

TEST_F(FindingWaysTest, TwoWhoMeetPassEachOther) {
	for (const World &world : {worlds[1], worlds[2]}) {
		SCOPED_TRACE(world.name);
		lay_ground(world);
		// Both ends lie on one line along the lower row, and the goal of each is where the other
		// starts, so they meet head-on. The row is 3 metres deep, which leaves room for two bodies
		// of about 0.8.
		const Variant ends[] = {world.place(1, 4.5), world.place(8, 4.5)};
		Node *bodies[2], *machines[2];
		for (int i = 0; i < 2; i++) {
			bodies[i] = villager(world, ends[i]);
			Node *shape = world.metre == 1 ? (Node *)memnew(CollisionShape3D) : memnew(CollisionShape2D);
			shape->set(
					"shape", world.metre == 1 ? Variant(box(Vector3(0.8f, 1.8f, 0.8f))) : Variant(rectangle(26, 26)));
			bodies[i]->add_child(shape);
			machines[i] = play(Array::make(walk(world, {{"to", ends[1 - i]}})), {}, bodies[i]);
		}
		live(5);
		for (int i = 0; i < 2; i++) {
			EXPECT_EQ(heard_by(machines[i]), Words({"There"})) << i;
			// Two nodes can't both be called Villager under one parent, so clear() would find just
			// one of them.
			memdelete(bodies[i]);
		}
		clear();
	}
}

TEST_F(FindingWaysTest, SomebodyGetsPastAFriendWhoStandsAtACorner) {
	for (const World &world : {worlds[1], worlds[2]}) {
		// The way turns at (3, 3) and (6, 3). The friend stands right on a corner or a few hands
		// from it, at the first turn or at the second.
		for (const auto &[right, down] : {std::pair(3.0, 3.0), {2.7, 3.1}, {5.7, 3.4}, {6.0, 3.1}}) {
			SCOPED_TRACE(testing::Message() << world.name << " " << right << " " << down);
			lay_ground(world);
			// Called Goal so that clear() takes it away too; nobody walks to it.
			Node *guard = creature(world.body, world.place(right, down), "Goal");
			Node *body = villager(world, world.place(1.5, 0.5));
			make_round(world, guard);
			make_round(world, body);
			play(Array::make(walk(world, {{"to", world.place(7.5, 0.5)}})), {}, body);
			live(8);
			EXPECT_EQ(heard(), Words({"There"}));
			clear();
		}
	}
}

// The way to whoever stands behind somebody turns with each step past that one.
TEST_F(FindingWaysTest, NobodyTremblesBeforeWhoStandsCloseToHisGoal) {
	Ref<NavigationPolygon> hall;
	hall.instantiate();
	hall->set_vertices({Vector2(), Vector2(1000, 0), Vector2(1000, 600), Vector2(0, 600)});
	hall->add_polygon({0, 1, 2, 3});
	add<NavigationRegion2D>("Ground")->set_navigation_polygon(hall);
	physics();
	// Two bodies of 40 leave gaps of 20, 40 and 60 pixels between them. The hero is 30 wide, so he
	// doesn't fit into the first and has to reach the goal from another side.
	for (const float behind : {60.0f, 80.0f, 100.0f}) {
		Node *guard = solid<CharacterBody2D>("Guard", Vector2(600, 300), rectangle(40, 40));
		Node *goal = solid<CharacterBody2D>("Goal", Vector2(600 + behind, 300), rectangle(40, 40));
		// Only 20 pixels off the line of the others: he covers 305 to 335 and the guard 280 to
		// 320, so the straight way is blocked, and the two ways round are nearly of one length.
		CharacterBody2D *hero = solid<CharacterBody2D>("Villager", Vector2(200, 320), rectangle(30, 30));
		hero->set_motion_mode(CharacterBody2D::MOTION_MODE_FLOATING);
		add<NavigationAgent2D>("Agent", hero);
		play(Array::make(make(NAVIGATE,
					 {{"to_node_path", NodePath("../../Goal")}, {"speed", 200}, {"falls", false},
							 {"turn_to_face", false}, {"arrived_event", "There"}})),
				{}, hero);
		live(5);
		EXPECT_EQ(heard(), Words({"There"})) << behind;
		memdelete(guard);
		memdelete(goal);
		memdelete(hero);
	}
}

TEST_F(FindingWaysTest, FollowsANodeAndStandsWhileThereIsNone) {
	for (const World &world : {worlds[1], worlds[2]}) {
		// A variable of either setting may hold the node, and it is empty at first.
		for (const char *source : {"to_node_variable", "to_variable"}) {
			SCOPED_TRACE(std::string(world.name) + source);
			warnings.clear();
			lay_ground(world);
			Node *body = villager(world, world.place(1, 4.5));
			Node *goal = creature(world.metre == 1 ? "Node3D" : "Node2D", world.place(3, 4.5), "Goal");
			play(Array::make(walk(world, {{source, "foe"}, {"finish_on_arrival", false}})), {{"foe", Variant()}}, body);
			live(0.2);
			EXPECT_EQ(warnings.size(), 1u) << "there is nobody yet";
			set_value("foe", goal);
			live(1);
			EXPECT_EQ(heard(), Words({"There"}));
			set_node_position(goal, world.place(6, 4.5));
			live(0.2);
			// Taken out of the tree but not freed, so the variable still holds a living node that
			// has no place in the world. The walker has to stop where it is and go on when the
			// node is back.
			root->remove_child(goal);
			const Variant place = node_position(body);
			live(0.5);
			EXPECT_EQ(node_position(body), place) << "who is away stands nowhere";
			root->add_child(goal);
			live(1.5);
			EXPECT_EQ(heard(), Words({"There"}));
			EXPECT_LE(apart(world, body, goal), 0.11);
			// Still just the warning from the start: a goal that is away for a while adds none.
			EXPECT_EQ(warnings.size(), 1u);
			clear();
		}
	}
}

TEST_F(FindingWaysTest, SaysWhatIsMissing) {
	add("Thought");
	expect_complaints({
			{NAVIGATE, {}, "Navigate To on Machine: Self has no NavigationAgent2D or NavigationAgent3D"},
			{NAVIGATE, {{"body_path", NodePath("../Nobody")}}, "Navigate To on Machine: there is no body at Body"},
			{NAVIGATE, {{"agent_path", NodePath("../Nobody")}}, "Navigate To on Machine: Agent does not point at a"},
			{POINT, {{"store_in", ""}}, "Get Navigation Point on Machine: Store In is empty"},
			{POINT, {{"from_path", NodePath("../../Thought")}},
					"Get Navigation Point on Machine: Thought is a Node, which has no place in the world"},
			{POINT, {{"from_path", NodePath("../Nobody")}},
					"Get Navigation Point on Machine: there is no node at From"},
	});
}

TEST_F(FindingWaysTest, WhoeverHearsItMayFreeEverything) {
	lay_ground(worlds[1]);
	// At 1.0 the creature is already there, so the first event tells of arriving. At 13.0, on the
	// island, it tells of no way.
	for (const double goal : {1.0, 13.0}) {
		for (const char *victim : {"Villager", "Villager/Agent", "Machine", "Away"}) {
			SCOPED_TRACE(victim);
			Node *body = villager(worlds[1], worlds[1].place(1, 1));
			// The machine is not played on the body this time but finds it by a path, so the body
			// can be freed without the machine and the other way round.
			play(Array::make(walk(worlds[1],
					{{"to", worlds[1].place(goal, 1)}, {"body_path", NodePath("../Villager")},
							{"finish_on_arrival", false}})));
			int events = 0;
			machine->connect("event_sent", doing([&] {
				events++;
				if (Node *node = root->get_node_or_null(victim)) {
					memdelete(node);
				} else {
					// No node is called Away, so in that case the body is taken out of the tree
					// instead of being freed.
					root->remove_child(body);
				}
			}),
					Object::CONNECT_ONE_SHOT);
			live(0.5);
			EXPECT_EQ(events, 1);
			// Back in the tree, the body is played on for a moment, as the action that lost it is
			// still there.
			if (victim == std::string("Away")) {
				root->add_child(body);
				live(0.1);
			}
			for (const char *left : {"Villager", "Machine"}) {
				if (Node *node = root->get_node_or_null(left)) {
					memdelete(node);
				}
			}
		}
	}
}

// ---- Get Navigation Point ----

TEST_F(FindingWaysTest, PicksAPlaceThatCanBeWalkedOn) {
	for (const World &world : {worlds[1], worlds[2]}) {
		SCOPED_TRACE(world.name);
		Node *body = creature(world.body, world.place(4.5, 4.5), "Villager");
		const Settings variables = {{"spot", 5}, {"zero", Vector3()}};
		// The variable starts as the number 5. If it is still a number afterwards, nothing was
		// found, and the event has to tell so once; if it is a place, there must be no event.
		const auto picked = [&](const Settings &p_settings) {
			const Ref<Resource> action = make(POINT, {{"store_in", "spot"}, {"nothing_event", "Nothing"}});
			for (const auto &[name, setting] : p_settings) {
				action->set(name, setting);
			}
			play(Array::make(action), variables, body);
			const Variant spot = value("spot");
			EXPECT_EQ(heard().size(), spot.get_type() == Variant::INT ? 1u : 0u);
			memdelete(machine);
			return spot;
		};
		EXPECT_EQ(picked({}), Variant(5)) << "there is no ground yet";
		lay_ground(world);
		const auto expect_place = [&](const Settings &p_settings, double p_right, double p_down) {
			const Vector3 off = to_vector3(picked(p_settings)) - to_vector3(world.place(p_right, p_down));
			EXPECT_LT(off.length() / world.metre, 0.001) << p_right << " " << p_down;
		};
		expect_place({{"pick", 1}}, 4.5, 4.5);
		// Between the right arm, which ends at 9, and the island, which begins at 12: 1.2 metres
		// from the one and 1.8 from the other, so the edge of the arm is nearest.
		expect_place({{"pick", 1}, {"near", world.place(10.2, 1)}}, 9, 1);
		// A Vector3 in the variable has to work on the plane as well. Its zero also shows that a
		// place of zeros counts as a place and not as nothing.
		expect_place({{"pick", 1}, {"near_variable", "zero"}}, 0, 0);
		expect_place({{"within", 0}}, 4.5, 4.5);
		double furthest = 0;
		// The places are drawn by chance. None may lie beyond the 4 metres, and over 50 draws at
		// least one has to lie further than 2, so they don't all crowd round the creature.
		for (int i = 0; i < 50; i++) {
			const Variant spot = picked({{"within", 4 * world.metre}});
			ASSERT_EQ(spot.get_type(), world.place(0).get_type());
			const double off = (to_vector3(spot) - to_vector3(world.place(4.5, 4.5))).length() / world.metre;
			EXPECT_LE(off, 4.01);
			furthest = std::max(furthest, off);
		}
		EXPECT_GT(furthest, 2);
		clear();
	}
}

TEST_F(FindingWaysTest, InALevelsFirstStateTheMeshIsAwaited) {
	for (const World &world : {worlds[1], worlds[2]}) {
		for (const double shift : {0.0, 100.0}) {
			SCOPED_TRACE(testing::Message() << world.name << " " << shift);
			Node *body = villager(world, world.place(shift + 1, 1));
			const Ref<Resource> check = make("SCCheckAction",
					{{"condition", make(REACHABLE, {{"to", world.place(shift + 7, 1)}})}, {"store_in", "is_open"}});
			// The map still has the last level's mesh then.
			put_ground(world, shift);
			// No physics frame has passed since the ground was put down. The three actions build
			// on each other: the check asks for a way, the second stores a place and the walk goes
			// to it. If they answered before the map was ready, is_open would be false and the
			// place empty.
			play_states(Array::make(state("Looking",
											Array::make(check, make(POINT, {{"nothing_event", "Nothing"}, {"pick", 1}}),
													walk(world, {{"to_variable", "somewhere"}})),
											Array::make(transition("There", "Idle"))),
								state("Idle", Array())),
					{{"somewhere", Variant()}, {"is_open", Variant()}}, body);
			live(0.5);
			EXPECT_EQ(value("is_open"), Variant(true));
			// The creature stands on walkable ground, so the nearest place to it lies at its feet,
			// and a place taken from an older mesh would be far away.
			EXPECT_LT((to_vector3(value("somewhere")) - to_vector3(node_position(body))).length(), world.metre);
			EXPECT_EQ(heard(), Words({"There"}));
			clear();
		}
	}
}

// ---- Navigation Reachable ----

TEST_F(FindingWaysTest, KnowsWhereItCanGet) {
	for (const World &world : {worlds[1], worlds[2]}) {
		SCOPED_TRACE(world.name);
		Node *body = villager(world, world.place(1, 1));
		Node *goal = creature(world.metre == 1 ? "Node3D" : "Node2D", world.place(7, 1), "Goal");
		lay_ground(world);
		EXPECT_TRUE(is_reachable(body, {{"to", world.place(7, 1)}}));
		EXPECT_FALSE(is_reachable(body, {{"to", world.place(13, 1)}}));
		EXPECT_TRUE(is_reachable(body, {{"to_variable", "spot"}}, {{"spot", world.place(2, 4)}}));
		// The place on the island can't be reached, so a true answer shows that the node is the
		// goal that counts.
		EXPECT_TRUE(is_reachable(body, {{"to_node_path", NodePath("../../Goal")}, {"to", world.place(13, 1)}}));
		EXPECT_TRUE(warnings.empty());
		EXPECT_FALSE(is_reachable(body, {{"to_node_variable", "foe"}}, {{"foe", 3}}));
		EXPECT_FALSE(is_reachable(body, {}));
		root->remove_child(goal);
		EXPECT_FALSE(is_reachable(body, {{"to_variable", "foe"}}, {{"foe", goal}})) << "who is away stands nowhere";
		root->add_child(goal);
		// Three questions have been asked since the list was seen empty: with a number in place of
		// a node, with no goal at all, and with a node that is out of the tree.
		EXPECT_EQ(warnings.size(), 3u);
		memdelete(body->get_node_or_null("Agent"));
		EXPECT_FALSE(is_reachable(body, {{"to", world.place(7, 1)}}));
		EXPECT_EQ(warnings.size(), 4u);
		warnings.clear();
		clear();
	}
}

TEST_F(FindingWaysTest, KnowsWhenItHasArrived) {
	lay_ground(worlds[1]);
	Node *body = villager(worlds[1], worlds[1].place(1, 1));
	// A way of one metre: not there after half a second, there after one and a half. The check
	// runs on each frame, so the variable follows the walk.
	play(Array::make(walk(worlds[1], {{"to", worlds[1].place(2, 1)}, {"speed", 1}}),
				 make("SCCheckAction",
						 {{"condition", make(REACHABLE, {{"it_has_arrived", true}})}, {"store_in", "answer"},
								 {"run_mode", EVERY_FRAME}})),
			{{"answer", Variant()}}, body);
	run(0.5);
	EXPECT_EQ(value("answer"), Variant(false));
	run(1);
	EXPECT_EQ(value("answer"), Variant(true));
	memdelete(body);

	// Straight above, only who can't fly is there.
	for (const bool floats : {false, true}) {
		// The target lies 2 metres above the body and is given to the agent directly, with no
		// action that walks. Whoever stands on floors can't get nearer to it by walking, so being
		// level with it sideways is enough; whoever floats could still go up.
		CharacterBody2D *hero = Object::cast_to<CharacterBody2D>(villager(worlds[1], worlds[1].place(1, 2.5)));
		hero->set_motion_mode(floats ? CharacterBody2D::MOTION_MODE_FLOATING : CharacterBody2D::MOTION_MODE_GROUNDED);
		Object::cast_to<NavigationAgent2D>(hero->get_child(0))->set_target_position(worlds[1].place(1, 0.5));
		EXPECT_EQ(is_reachable(hero, {{"it_has_arrived", true}}), !floats);
		memdelete(hero);
	}
}

} // namespace
