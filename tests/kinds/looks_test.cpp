// Raycast, Raycast All and Shape Cast: what they find, in which order, and when they tell of it.
#include "bodies_stage.h"
#include "kind_stage.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

#include "common/nodes.h"

using namespace stage;

// Puts bodies of known size at known places, plays a machine whose action looks at them, and
// compares the events heard, the variables filled and the warnings with numbers worked out from
// the layout. Many tests go through look(), which plays one action and then steps the physics;
// others play an action that goes on looking. heard() and value() tell of the machine played last,
// so they are read before the next look. A body that was moved counts at its new place from the
// next physics step on.
class LooksTest : public WithBodies<KindStage> {
protected:
	static constexpr int ONCE = 0;

	/// Looks once with an action of the kind from a node.
	void look(const char *p_kind, Node *p_from, const Settings &p_settings, const Settings &p_variables = {}) {
		// These defaults go in first, so that a test can replace them through p_settings.
		// Object::set passes over a property that the kind lacks, which lets one list serve
		// several kinds, such as a radius that is handed to a ray as well.
		const Ref<Resource> action = make(p_kind, {{"run_mode", ONCE}, {"hit_event", "hit"}, {"miss_event", "miss"}});
		for (const auto &[name, value] : p_settings) {
			action->set(name, value);
		}
		play(Array::make(action), p_variables, p_from);
		physics();
	}
	/// The setting is read from the variable.
	static Dictionary read_from(const char *p_setting, const char *p_variable) {
		Dictionary from_variables;
		from_variables[p_setting] = p_variable;
		return from_variables;
	}
	// The square is centred on p_place, so its faces lie 10 away from it: a wall at (0, 110) is
	// met from above at y 100.
	StaticBody2D *wall(const char *p_name, const Vector2 &p_place) {
		return solid<StaticBody2D>(p_name, p_place, rectangle(20, 20));
	}
};

TEST_F(LooksTest, TheirLines) {
	const char *const ray = "SCRaycastAction", *const all = "SCRaycastAllAction", *const shape = "SCShapeCastAction";
	// The length of a direction doesn't show: (0, 0, -2) still reads as ahead 5. With a Toward
	// path both direction and spread drop out of the line, and a shape with a distance of -1 is
	// worded like one that isn't swept.
	expect_summaries({
			{ray, {}, "Look 5 along (0, -1, 0)"},
			{ray, {{"direction", Vector3(0, 0, -2)}, {"spread", 2.5}}, "Look ahead 5, spread 2.5°"},
			{ray, {{"direction", Vector3(0, 0, -1)}, {"local_space", false}}, "Look 5 along (0, 0, -1)"},
			{ray, {{"toward_path", NodePath("../Door")}, {"spread", 5}}, "Look toward Door"},
			{all, {}, "Find everything 5 along (0, -1, 0)"},
			{all, {{"store_nodes_in", "hits"}, {"direction", Vector3(0, 0, -1)}}, "hits = everything ahead 5"},
			{all, {{"toward_path", NodePath("../Door")}}, "Find everything toward Door"},
			{all, {{"toward_path", NodePath("../Door")}, {"store_nodes_in", "hits"}},
					"hits = everything between here and Door"},
			{shape, {}, "Look inside a circle of radius 0.5"},
			{shape, {{"shape", 1}, {"size", Vector2(32, 16)}, {"distance", -1}}, "Look inside a box of size (32, 16)"},
			{shape, {{"distance", 2}}, "Sweep a circle of radius 0.5 2 along (0, -1, 0)"},
	});
	const char *const stores = "store_node_in store_point_in store_distance_in store_normal_in hit_event miss_event";
	const auto with_stores = [&](const char *p_names) { return std::string(p_names) + " " + stores; };
	const std::string along = with_stores("from_path toward_path direction local_space distance spread layers");
	const std::string toward = with_stores("from_path toward_path layers");
	const std::string inside = with_stores("from_path shape radius distance layers include_areas store_in");
	const std::string box = with_stores("from_path shape size distance local_space layers include_areas store_in");
	const std::string swept =
			with_stores("from_path shape radius distance direction local_space layers include_areas store_in");
	const Dictionary read_distance = read_from("distance", "reach");
	expect_shown({
			{ray, {}, along.c_str()},
			{ray, {{"toward_path", NodePath("..")}}, toward.c_str()},
			{shape, {}, inside.c_str()},
			{shape, {{"shape", 1}}, box.c_str()},
			{shape, {{"distance", 1}}, swept.c_str()},
			{shape, {{"from_variables", read_distance}}, swept.c_str()},
	});
}

TEST_F(LooksTest, WhatTheyComplainAbout) {
	add<Node2D>("Flat");
	add("Plain");
	const Variant nowhere = NodePath("Nowhere"), flat = NodePath("/root/Flat"), plain = NodePath("/root/Plain");
	expect_complaints({
			{"SCRaycastAction", {{"run_mode", ONCE}, {"from_path", nowhere}},
					"Raycast on Machine: there is no node to look from."},
			{"SCRaycastAction", {{"run_mode", ONCE}, {"from_path", plain}},
					"Raycast on Machine: Plain is not a 2D or a 3D node"},
			{"SCRaycastAllAction", {{"run_mode", ONCE}, {"from_path", nowhere}},
					"Raycast All on Machine: there is no node here to look from."},
			{"SCRaycastAllAction", {{"run_mode", ONCE}, {"from_path", plain}},
					"Raycast All on Machine: Plain is not a 2D or a 3D node"},
			{"SCRaycastAllAction", {{"run_mode", ONCE}, {"from_path", flat}, {"toward_path", nowhere}},
					"Raycast All on Machine: Toward points at nothing"},
			{"SCRaycastAllAction", {{"run_mode", ONCE}, {"from_path", flat}, {"max_results", 0}},
					"Raycast All on Machine: Max Results is 0"},
			{"SCShapeCastAction", {{"from_path", nowhere}},
					"Shape Cast on Machine: there is no node here to cast from. Pick a 2D or 3D node under From."},
			{"SCShapeCastAction", {{"from_path", plain}}, "Shape Cast on Machine: Plain is not a 2D or 3D node"},
	});
}

TEST_F(LooksTest, ALineTellsOfEachChangeAndSeesNoTriggers) {
	Node2D *eye = add<Node2D>("Eye");
	solid<Area2D>("Trigger", Vector2(0, 50), rectangle(20, 20));
	// Trigger covers y 40 to 60 on the way down and has to be passed over; the ground begins at y
	// 100, within the 160 of the ray.
	StaticBody2D *ground = wall("Ground", Vector2(0, 110));
	play(Array::make(make("SCRaycastAction",
				 {{"direction", Vector2(0, 1)}, {"distance", 160}, {"store_node_in", "node"},
						 {"store_point_in", "point"}, {"store_distance_in", "distance"}, {"store_normal_in", "normal"},
						 {"hit_event", "hit"}, {"miss_event", "miss"}})),
			{{"node", Variant()}, {"point", Variant()}, {"distance", 0.0}, {"normal", Variant()}}, eye);
	// Several physics steps go by here, and yet one hit is expected, because an unchanged finding
	// is not told again.
	run(0.1);
	EXPECT_EQ(heard(), Words({"hit"}));
	EXPECT_EQ(value("node"), Variant(ground));
	EXPECT_EQ(value("point"), Variant(Vector2(0, 100)));
	EXPECT_EQ(value("distance"), Variant(100.0));
	EXPECT_EQ(value("normal"), Variant(Vector2(0, -1)));

	ground->set_position(Vector2(500, 0));
	run(0.1);
	EXPECT_EQ(heard(), Words({"miss"}));
	EXPECT_EQ(value("node"), Variant());
	// A miss empties the node but leaves the last distance standing, so 100 is no sign of a hit.
	EXPECT_EQ(value("distance"), Variant(100.0));
	ground->set_position(Vector2(0, 110));
	run(0.1);
	EXPECT_EQ(heard(), Words({"hit"}));
}

TEST_F(LooksTest, PickupsAreSeenOnTheLayerOfThatName) {
	struct Case {
		const char *what;
		/// The layer that the project calls Pickups; 0 for none.
		int named;
		// A bit mask in which bit n - 1 stands for layer n: 8 is layer 4, 4 is layer 3 and 1 is
		// layer 1. It serves as the layer of the coin and as the mask of the ray.
		int layers;
		bool is_seen;
	};
	for (const Case &each : {
				 // Without a name in the project the fourth layer counts as the one for pickups.
				 // Once another layer bears the name, 3 or 9, an area on layer 4 is missed like
				 // other areas.
				 Case{"the fourth, without the name", 0, 8, true},
				 Case{"not ticked", 0, 1, false},
				 Case{"another has the name", 3, 8, false},
				 Case{"one further up has the name", 9, 8, false},
				 Case{"by its name", 3, 4, true},
		 }) {
		SCOPED_TRACE(each.what);
		const String name = vformat("layer_names/3d_physics/layer_%d", each.named);
		if (each.named) {
			ProjectSettings::get_singleton()->set_setting(name, " pickups ");
		}
		Node3D *eye = add<Node3D>("Eye");
		Area3D *coin = solid<Area3D>("Coin", Vector3(0, -3, 0), box(Vector3(1, 1, 1)));
		coin->set_collision_layer(each.layers);
		look("SCRaycastAction", eye, {{"layers", each.layers}});
		EXPECT_EQ(heard(), Words({each.is_seen ? "hit" : "miss"}));
		memdelete(eye);
		memdelete(coin);
		if (each.named) {
			// Setting null removes the entry, so the next case starts without the name.
			ProjectSettings::get_singleton()->set_setting(name, Variant());
		}
	}
}

TEST_F(LooksTest, TheGroundIsUnderMirroredFeet) {
	// Godot reads a mirrored x back as half a turn with a mirrored y. An aim turned by that
	// rotation alone would point up for (-1, 1), where the feet are still down, so the whole
	// transform has to count.
	for (const Vector2 &scale : {Vector2(1, 1), Vector2(-1, 1), Vector2(1, -1), Vector2(-1, -1)}) {
		Node2D *hero = add<Node2D>("Hero");
		hero->set_scale(scale);
		// With y mirrored the local (0, 1) points up, and the ground goes to y -60, with its near
		// face at -50.
		StaticBody2D *ground = wall("Ground", Vector2(0, 60 * scale.y));
		for (const char *kind : {"SCRaycastAction", "SCShapeCastAction"}) {
			look(kind, hero, {{"direction", Vector2(0, 1)}, {"distance", 100}, {"radius", 5}});
			EXPECT_EQ(heard(), Words({"hit"})) << kind << Variant(scale).stringify().utf8().get_data();
		}
		memdelete(hero);
		memdelete(ground);
	}
}

TEST_F(LooksTest, OnlyWhatStandsBetweenBlocksTheView) {
	Node3D *eye = add<Node3D>("Eye");
	Node3D *enemy = add<Node3D>("Enemy");
	enemy->set_position(Vector3(8, 0, 0));
	StaticBody3D *body = solid<StaticBody3D>("Body", Vector3(8, 0, 0), box(Vector3(1, 1, 1)));
	body->reparent(enemy);
	StaticBody3D *fence = solid<StaticBody3D>("Fence", Vector3(4, 9, 0), box(Vector3(1, 1, 1)));
	// The distance of 1 has to give way to the distance to Enemy: the fence will stand at x 4 and
	// must still be found.
	const Settings toward = {{"toward_path", NodePath("/root/Enemy")}, {"distance", 1}, {"store_node_in", "node"},
			{"store_nodes_in", "nodes"}};
	const Settings variables = {{"node", Variant()}, {"nodes", Array()}};

	look("SCRaycastAction", eye, toward, variables);
	EXPECT_EQ(heard(), Words({"miss"}));
	look("SCRaycastAllAction", eye, toward, variables);
	EXPECT_EQ(heard(), Words({"miss"}));

	fence->set_position(Vector3(4, 0, 0));
	physics();
	look("SCRaycastAction", eye, toward, variables);
	EXPECT_EQ(heard(), Words({"hit"}));
	EXPECT_EQ(value("node"), Variant(fence));
	look("SCRaycastAllAction", eye, toward, variables);
	EXPECT_EQ(value("nodes"), Variant(Array::make(fence)));

	// Nobody is there to be seen.
	look("SCRaycastAction", eye, {{"toward_path", NodePath("Nobody")}});
	// A Toward that leads nowhere is an ordinary miss for Raycast, while Raycast All warns about
	// it in WhatTheyComplainAbout.
	EXPECT_EQ(heard(), Words({"miss"}));
	EXPECT_TRUE(warnings.empty());
}

TEST_F(LooksTest, EverythingOnALineIsListedNearestFirst) {
	// The body looks past itself.
	StaticBody2D *gun = wall("Gun", Vector2());
	Array enemies;
	// Made out of order, so that the order of creation can't pass for the order of distance:
	// enemies[3] is Enemy1 at x 100 and enemies[1] is Enemy2 at x 200.
	for (const int place : {5, 2, 4, 1, 3}) {
		enemies.push_back(wall(vformat("Enemy%d", place).utf8().get_data(), Vector2(100.0f * (float)place, 0)));
	}
	solid<Area2D>("Trigger", Vector2(50, 0), rectangle(20, 20));
	const auto look_ahead = [&](int p_most) {
		look("SCRaycastAllAction", gun,
				{{"direction", Vector2(1, 0)}, {"distance", 1000}, {"max_results", p_most}, {"store_nodes_in", "nodes"},
						{"store_points_in", "points"}, {"store_distances_in", "distances"},
						{"store_normals_in", "normals"}},
				{{"nodes", Array()}, {"points", Array()}, {"distances", Array()}, {"normals", Array()}});
	};
	look_ahead(2);
	EXPECT_EQ(value("nodes"), Variant(Array::make(enemies[3], enemies[1])));
	EXPECT_EQ(value("points"), Variant(Array::make(Vector2(90, 0), Vector2(190, 0))));
	EXPECT_EQ(value("distances"), Variant(Array::make(90.0, 190.0)));
	EXPECT_EQ(value("normals"), Variant(Array::make(Vector2(-1, 0), Vector2(-1, 0))));
	look_ahead(32);
	EXPECT_EQ(Array(value("nodes")).size(), 5);
	gun->set_rotation_degrees(180);
	look_ahead(32);
	EXPECT_EQ(value("nodes"), Variant(Array()));
	EXPECT_EQ(heard(), Words({"miss"}));
}

TEST_F(LooksTest, SpreadAimsInsideACone) {
	constexpr double SPREAD = 10;
	Node3D *gun = add<Node3D>("Gun");
	// The front lies at z -10, where a cone of 10 degrees reaches about 1.8 to each side. The box
	// reaches 10, so no shot inside the cone can go past it.
	solid<StaticBody3D>("Range", Vector3(0, 0, -11), box(Vector3(20, 20, 2)));
	Node2D *pistol = add<Node2D>("Pistol");
	solid<StaticBody2D>("Board", Vector2(110, 0), rectangle(20, 200));
	const auto widest = [&](Node *p_from, const Variant &p_direction, const char *p_part) {
		play(Array::make(make("SCRaycastAction",
					 {{"direction", p_direction}, {"distance", 200}, {"spread", SPREAD}, {"store_point_in", "point"}})),
				{{"point", Variant()}}, p_from);
		double most = 0;
		for (int i = 0; i < 100; i++) {
			physics();
			const Vector3 point = to_vector3(value("point"));
			const Vector3 ahead = to_vector3(p_direction);
			most = std::max(most, Math::rad_to_deg((double)point.angle_to(ahead)));
		}
		EXPECT_LT(most, SPREAD + 0.01) << p_part;
		// The lower bound shows that the spread is measured from the middle: if 10 were the whole
		// opening, no shot would go beyond 5 degrees.
		EXPECT_GT(most, SPREAD * 0.9) << p_part;
	};
	widest(gun, Vector3(0, 0, -1), "3D");
	widest(pistol, Vector2(1, 0), "2D");
}

TEST_F(LooksTest, AShapeFindsWhatIsInsideIt) {
	Node2D *sword = add<Node2D>("Sword");
	// Near reaches from y 15 to 35 and is 5 deep in the circle of radius 20; Wide begins at x 10
	// and is 10 deep.
	StaticBody2D *near = wall("Near", Vector2(0, 25));
	StaticBody2D *wide = solid<StaticBody2D>("Wide", Vector2(60, 0), rectangle(100, 10));
	Area2D *coin = solid<Area2D>("Coin", Vector2(-10, 0), circle(5));
	const Settings variables = {
			{"all", Variant()}, {"node", Variant()}, {"point", Variant()}, {"distance", 0.0}, {"normal", Variant()}};
	const auto swing = [&](const Settings &p_more) {
		Settings settings = {{"radius", 20}, {"store_in", "all"}, {"store_node_in", "node"},
				{"store_point_in", "point"}, {"store_distance_in", "distance"}, {"store_normal_in", "normal"}};
		settings.insert(settings.end(), p_more.begin(), p_more.end());
		look("SCShapeCastAction", sword, settings, variables);
	};
	swing({});
	EXPECT_EQ(Array(value("all")).size(), 2);
	// The wide one goes deeper into the circle, but what is told of the touch belongs to the nearest.
	EXPECT_EQ(value("node"), Variant(near));
	// Measured to the centre of Near, not to its face at 15.
	EXPECT_EQ(value("distance"), Variant(25.0));
	EXPECT_LT(Vector2(value("normal")).distance_to(Vector2(0, -1)), 1e-3);
	EXPECT_GT(Vector2(value("point")).y, 10);

	swing({{"include_areas", true}, {"distance", 50}, {"direction", Vector2(1, 0)}});
	EXPECT_EQ(Array(value("all")).size(), 3);
	EXPECT_EQ(value("node"), Variant(coin));
	// The circle touches something before it moves, so the sweep ends where it begins and lists
	// all that is there.
	EXPECT_EQ(value("distance"), Variant(0.0));

	// A box turns with its node.
	sword->set_position(Vector2(0, 60));
	// The -4 counts as 4. Lying flat at y 60 the box covers y 58 to 62 and misses Near, which ends
	// at 35; turned by 90 degrees it reaches from y 30 to 90 and meets it.
	const Settings blade = {{"shape", 1}, {"size", Vector2(60, -4)}};
	swing(blade);
	EXPECT_EQ(heard(), Words({"miss"}));
	EXPECT_EQ(value("all"), Variant(Array()));
	sword->set_rotation_degrees(90);
	swing(blade);
	EXPECT_EQ(value("all"), Variant(Array::make(near)));
	(void)wide;
}

TEST_F(LooksTest, ASwordSparesWhoSwingsIt) {
	CharacterBody2D *hero = solid<CharacterBody2D>("Hero", Vector2(), rectangle(30, 50));
	CharacterBody2D *enemy = solid<CharacterBody2D>("Enemy", Vector2(40, 0), rectangle(30, 50));
	// Sword is a grandchild of Hero, so whoever holds it has to be looked for further up than the
	// parent. At x 20 its circle covers x 10 to 30, which takes in Hero up to 15, the hurt box up
	// to 20 and Enemy from 25.
	Node2D *sword = add<Node2D>("Sword", add<Node2D>("Hand", hero));
	sword->set_position(Vector2(20, 0));
	Area2D *hurt_box = solid<Area2D>("HurtBox", Vector2(), rectangle(40, 50));
	hurt_box->reparent(hero);
	look("SCShapeCastAction", sword, {{"radius", 10}, {"include_areas", true}, {"store_in", "all"}},
			{{"all", Variant()}});
	EXPECT_EQ(value("all"), Variant(Array::make(enemy)));
	sword->set_position(Vector2(-20, 0));
	look("SCRaycastAction", sword, {{"direction", Vector2(1, 0)}, {"distance", 100}, {"store_node_in", "node"}},
			{{"node", Variant()}});
	EXPECT_EQ(value("node"), Variant(enemy));
}

TEST_F(LooksTest, ASweptShapeStopsAtTheFirstThing) {
	Node2D *flat = add<Node2D>("Flat");
	StaticBody2D *wall = solid<StaticBody2D>("Wall", Vector2(110, 0), rectangle(20, 200));
	Node3D *deep = add<Node3D>("Deep");
	StaticBody3D *floor = solid<StaticBody3D>("Floor", Vector3(0, -4, 0), box(Vector3(10, 2, 10)));
	const Settings variables = {
			{"all", Variant()}, {"node", Variant()}, {"point", Variant()}, {"distance", 0.0}, {"normal", Variant()}};
	const Settings stores = {{"store_in", "all"}, {"store_node_in", "node"}, {"store_point_in", "point"},
			{"store_distance_in", "distance"}, {"store_normal_in", "normal"}};
	const auto sweep = [&](Node *p_from, Settings p_settings) {
		p_settings.insert(p_settings.end(), stores.begin(), stores.end());
		look("SCShapeCastAction", p_from, p_settings, variables);
	};
	// The face of the wall is at x 100 and the circle has a radius of 16, so it stops after 84.
	// The length of the direction must not change that.
	sweep(flat, {{"radius", 16}, {"distance", 200}, {"direction", Vector2(3, 0)}});
	EXPECT_EQ(heard(), Words({"hit"}));
	EXPECT_EQ(value("node"), Variant(wall));
	EXPECT_EQ(value("all"), Variant(Array::make(wall)));
	EXPECT_NEAR((double)value("distance"), 84, 1);
	EXPECT_LT(Vector2(value("normal")).distance_to(Vector2(-1, 0)), 1e-2);
	sweep(flat, {{"radius", 16}, {"distance", 80}, {"direction", Vector2(1, 0)}});
	EXPECT_EQ(heard(), Words({"miss"}));

	sweep(deep, {{"distance", 5}});
	EXPECT_EQ(value("node"), Variant(floor));
	EXPECT_NEAR((double)value("distance"), 2.5, 0.05);
	EXPECT_NEAR(Vector3(value("point")).y, -3, 0.1);
}

// The physics takes him along only with its next step.
TEST_F(LooksTest, ABeamThatSendsAThiefHomeFindsHimOnce) {
	const auto catch_him = [&](const char *p_kind, Node *p_beam, Node *p_thief, const Variant &p_home) {
		const Ref<Resource> look =
				make(p_kind, {{"direction", Vector2(0, 1)}, {"distance", 100}, {"radius", 5}, {"hit_event", "seen"}});
		look->set("include_areas", true);
		const Ref<Resource> send_home = make("SCSetPropertyAction",
				{{"node_path", p_thief->get_path()}, {"property", "position"}, {"value", p_home}});
		// All this happens within one frame: Looking finds him, Caught moves him and finishes, and
		// Looking begins anew while the physics still has him at the old place. A look that relied
		// on it would send seen again and again.
		play_states(Array::make(state("Looking", Array::make(look), Array::make(transition("seen", "Caught"))),
							state("Caught", Array::make(send_home), Array::make(transition("FINISHED", "Looking")))),
				{}, p_beam);
		run(0.1);
		EXPECT_EQ(heard(), Words({"seen"})) << p_kind << " " << p_thief->get_class().utf8().get_data();
		memdelete(p_thief);
	};
	Node *flat = add<Node2D>("Flat"), *deep = add<Node3D>("Deep");
	for (const char *kind : {"SCRaycastAction", "SCRaycastAllAction", "SCShapeCastAction"}) {
		catch_him(kind, flat, solid<CharacterBody2D>("Thief", Vector2(0, 50), circle(20)), Vector2(300, 0));
		catch_him(kind, deep, solid<CharacterBody3D>("Thief", Vector3(0, 50, 0), box(Vector3(9, 9, 9))),
				Vector3(300, 0, 0));
	}
	// A ray passes over an ordinary area, so this thief is for the shape alone.
	catch_him("SCShapeCastAction", flat, solid<Area2D>("Thief", Vector2(0, 50), circle(20)), Vector2(300, 0));
}

TEST_F(LooksTest, OutsideOfTheTreeNothingIsFound) {
	Node3D *loose = memnew(Node3D);
	for (const char *kind : {"SCRaycastAction", "SCRaycastAllAction", "SCShapeCastAction"}) {
		// A path can't lead to a node outside of the tree, so the node itself comes in through a
		// variable. Whether a miss is told is left open.
		const Settings read = {{"from_variables", read_from("from_path", "eye")}};
		look(kind, add<Node3D>("Self"), read, {{"eye", loose}});
		EXPECT_NE(heard(), Words({"hit"})) << kind;
	}
	memdelete(loose);
}
