// How characters find their way: the agent below a body, and what the add-on's scripts ask the navigation mesh.
#include "machine_stage.h"

#include "sc_machine_base.h"
#include "world/agents.h"
#include "world/ways.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>
#include <godot_cpp/classes/navigation_region2d.hpp>
#include <godot_cpp/classes/navigation_region3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

using namespace stage;

namespace {

// Checks the lookup of a body's navigation agent, the movement of an avoiding body, and the
// questions that C++ and the move script ask of navigation maps. The navigation server takes up
// changes to maps and regions in physics frames, so the tests call physics() between a change and
// the answer that depends on it. Where they ask before that frame, the early answer is itself what
// they check.
class WalkingTest : public MachineStage {
protected:
	// The tests call its functions on the script resource itself, without an instance, which
	// GDScript allows only for static ones.
	const Ref<Script> script =
			ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_move.gd");

	RID map() { return root->get_world_2d()->get_navigation_map(); }
	RID solid_map() { return root->find_world_3d()->get_navigation_map(); }

	/// A square of a hundred pixels.
	NavigationRegion2D *ground(const Vector2 &p_place) {
		Ref<NavigationPolygon> square;
		square.instantiate();
		// The corners start at the origin, so the region's position is the square's top left
		// corner. They have to be set before the polygon, which refers to them by index.
		square->set_vertices({Vector2(), Vector2(100, 0), Vector2(100, 100), Vector2(0, 100)});
		square->add_polygon({0, 1, 2, 3});
		NavigationRegion2D *region = add<NavigationRegion2D>("Ground");
		region->set_navigation_polygon(square);
		region->set_position(p_place);
		return region;
	}
};

TEST_F(WalkingTest, ABodyHasTheFirstAgentThatIsBelowItNow) {
	Node *body = add("Body"), *other = add("Other");
	EXPECT_EQ(navigation_agent_of(nullptr), nullptr);
	EXPECT_EQ(navigation_agent_of(body), nullptr);
	add("Sprite", body);
	EXPECT_EQ(navigation_agent_of(body), nullptr);
	Node *agent = add<NavigationAgent3D>("Agent", body);
	Node *second = add<NavigationAgent2D>("Second", body);
	// Agents of both kinds count, and the order of the children decides between them.
	EXPECT_EQ(navigation_agent_of(body), agent);
	EXPECT_EQ(navigation_agent_of(body), agent);

	// As many children as before, and the same one at the end.
	agent->reparent(other);
	add("Hat", body);
	// Sprite, Agent, Second has become Sprite, Hat, Second: three children with Second last, both
	// times. An answer remembered by these two alone would still name Agent, which now belongs to
	// the other body.
	body->move_child(second, -1);
	EXPECT_EQ(navigation_agent_of(body), second);
	EXPECT_EQ(navigation_agent_of(other), agent);
	memdelete(second);
	EXPECT_EQ(navigation_agent_of(body), nullptr);
	// Another one takes the last place.
	memdelete(body->get_child(-1));
	// The body had two children with Hat last, and has two again with the agent last, so the count
	// alone can't tell that the earlier answer, none, is out of date.
	agent->reparent(body);
	EXPECT_EQ(navigation_agent_of(body), agent);
	EXPECT_EQ(navigation_agent_of(other), nullptr);
}

TEST_F(WalkingTest, AnAvoidingAgentMovesItsBodyOnceAFrame) {
	SCMachineBase *mover = Object::cast_to<SCMachineBase>(play(Array()));
	CharacterBody2D *body = add<CharacterBody2D>("Body");
	add<NavigationAgent2D>("Agent", body)->set_avoidance_enabled(true);
	for (int frame = 1; frame <= 3; frame++) {
		body->set_velocity(Vector2(60, 0));
		EXPECT_TRUE(mover->move_character(body, false, 0, FRAME));
		// The call itself doesn't move the body yet; the physics frame does. At 60 pixels a second
		// a frame makes one pixel, so in the second round the body is at 1 before physics() and at
		// 2 after it. Moving it both in the call and in the frame would show here.
		EXPECT_NEAR(body->get_position().x, frame - 1, 1e-3);
		physics();
		EXPECT_NEAR(body->get_position().x, frame, 1e-3);
	}
}

TEST_F(WalkingTest, ALevelHasAMeshFromItsFirstMoment) {
	EXPECT_EQ(script->call("has_mesh_2d", RID()), Variant(false));
	EXPECT_EQ(script->call("has_mesh_3d", RID()), Variant(false));
	EXPECT_EQ(script->call("has_mesh_2d", map()), Variant(false));
	physics();
	NavigationRegion2D *region = ground(Vector2());
	// No navigation mesh is set on this region, and it counts all the same.
	add<NavigationRegion3D>("Solid");
	// No physics frame has passed since the regions were added, and the answer must already be
	// true.
	EXPECT_EQ(script->call("has_mesh_2d", map()), Variant(true));
	EXPECT_EQ(script->call("has_mesh_3d", solid_map()), Variant(true));
	physics();
	EXPECT_EQ(script->call("has_mesh_2d", map()), Variant(true));
	memdelete(region);
	physics();
	EXPECT_EQ(script->call("has_mesh_2d", map()), Variant(false));
	EXPECT_EQ(script->call("has_mesh_3d", solid_map()), Variant(true));
}

TEST_F(WalkingTest, MapsAnswerOnceTheyAreBuilt) {
	Node2D *villager = add<Node2D>("Villager");
	NavigationAgent2D *agent = add<NavigationAgent2D>("Agent", villager);
	ground(Vector2());
	NavigationServer2D *server = NavigationServer2D::get_singleton();
	const RID new_map = server->map_create();
	// The server synchronizes active maps only, so without this the map would never count as
	// built.
	server->map_set_active(new_map, true);
	agent->set_navigation_map(new_map);
	EXPECT_FALSE(built_map_of(agent).is_valid());
	// Without a built map the point comes back as it was given, not as the origin.
	EXPECT_EQ(nearest_on_mesh(new_map, Vector2(300, 50)), Vector2(300, 50));
	EXPECT_EQ(nearest_on_mesh(RID(), Vector2(300, 50)), Vector2(300, 50));
	physics();
	EXPECT_EQ(built_map_of(agent), new_map);
	// The agent goes back to the world's map first, so that it doesn't keep the RID of a freed
	// one.
	agent->set_navigation_map(map());
	server->free_rid(new_map);
	physics();
	EXPECT_EQ(built_map_of(villager), map());
	EXPECT_EQ(built_map_of(agent), map());
	EXPECT_EQ(nearest_on_mesh(map(), Vector2(300, 50)), Vector2(100, 50));
	root->remove_child(villager);
	EXPECT_FALSE(built_map_of(villager).is_valid());
	EXPECT_FALSE(built_map_of(nullptr).is_valid());
	// Out of the tree, the villager is no longer freed along with it, so the test has to do that.
	memdelete(villager);
}

TEST_F(WalkingTest, PlacesCanBeWalkedToWhereAWayEndsNearEnough) {
	ground(Vector2());
	ground(Vector2(130, 0));
	physics();
	const auto can_walk = [&](const Vector2 &p_to, double p_within) {
		return (bool)script->call("can_walk_2d", map(), Vector2(10, 50), p_to, p_within);
	};
	EXPECT_EQ(script->call("closest_on_map_2d", map(), Vector2(110, 50)), Variant(Vector2(100, 50)));
	EXPECT_TRUE(can_walk(Vector2(100, 50), 0));
	// The squares reach from 0 to 100 and from 130 to 230, and nothing joins them. The way to
	// (130, 50) therefore ends at (100, 50), 30 pixels short: too far for 29, near enough for 31.
	EXPECT_FALSE(can_walk(Vector2(130, 50), 29));
	EXPECT_TRUE(can_walk(Vector2(130, 50), 31));
	EXPECT_EQ(script->call("closest_on_map_3d", solid_map(), Vector3(1, 2, 3)), Variant(Vector3()));
	// Start and goal are the same point here, but without a mesh even that can't be walked.
	EXPECT_EQ(script->call("can_walk_3d", solid_map(), Vector3(), Vector3(), 5.0), Variant(false)) << "no mesh";
}

} // namespace
