// Floors of rooms and forests of copies that come out the same for the same seed.
#include "kind_stage.h"
#include "packing.h"

#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

#include <map>
#include <set>

using namespace stage;

class WorldsFromSeedsTest : public KindStage {
protected:
	static constexpr const char *DUNGEON = "SCBuildDungeonAction", *PLACE = "SCProceduralPlacementAction";
	std::vector<Ref<PackedScene>> files;

	void TearDown() override {
		files.clear();
		KindStage::TearDown();
	}

	/// A room with its doors, each with a machine to be told of them.
	static Ref<PackedScene> room(const char *p_name) {
		Node2D *top = memnew(Node2D);
		top->set_name(p_name);
		const auto add_machine = [](Node *p_to, const Array &p_variables) {
			Node *machine = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
			machine->set_name("Machine");
			machine->set("template", design(Array::make(state("S", Array())), p_variables));
			p_to->add_child(machine);
		};
		add_machine(top, Array::make(variable("room_kind", ""), variable("room_cell", Vector2())));
		for (const char *side : {"North", "East", "South", "West"}) {
			Node2D *door = memnew(Node2D);
			door->set_name(String("Door") + side);
			top->add_child(door);
			add_machine(door, Array::make(variable("connected", false), variable("secret", false)));
		}
		return packed(top);
	}
	Settings floor_of(int64_t p_seed) const {
		return {{"start_room", room("Start")}, {"fight_rooms", Array::make(room("Cellar"), room("Hall"))},
				{"boss_room", room("Lair")}, {"secret_room", room("Nook")}, {"floor_seed", p_seed},
				{"parent_path", NodePath("/root/Floor")}, {"store_seed_in", "seed"}, {"built_event", "built"},
				{"player_path", NodePath("/root/Hero")}};
	}
	static Variant told(Node *p_node, const char *p_variable) {
		return p_node->get_node_or_null(NodePath("Machine"))->call("get_value", p_variable);
	}
	/// "Room 0,0 Room 1,0": the rooms below the node.
	static String rooms_in(Node *p_floor) {
		PackedStringArray names;
		for (const Variant &child : Array(p_floor->get_children())) {
			names.push_back(Object::cast_to<Node>(child)->get_name());
		}
		return String(" ").join(names);
	}

	const char *file(const char *p_path, Node *p_top) {
		files.push_back(packed(p_top));
		files.back()->set_path(p_path);
		return p_path;
	}
	template <typename T>
	T *area(const char *p_name, const Ref<Resource> &p_shape) {
		T *made = add<T>(p_name);
		made->set("shape", p_shape);
		return made;
	}
	std::vector<Vector2> places_of(Node *p_parent) const {
		std::vector<Vector2> places;
		for (const Variant &child : Array(p_parent->get_children())) {
			const Variant place = Object::cast_to<Node>(child)->get("position");
			places.push_back(place.get_type() == Variant::VECTOR3 ? Vector2(((Vector3)place).x, ((Vector3)place).z)
																  : (Vector2)place);
		}
		return places;
	}
};

TEST_F(WorldsFromSeedsTest, TheirLines) {
	expect_summaries({
			{DUNGEON, {}, "Build a floor of 6 fight rooms"},
			{DUNGEON,
					{{"boss_room", room("A")}, {"shop_room", room("B")}, {"floor_seed", 7}, {"player_path", "../Hero"}},
					"Build a floor of 6 fight rooms with a boss, a shop from seed 7, Hero starting in it"},
			{PLACE, {}, "Scatter 20 (pick one) over Self"},
			{PLACE, {{"layout", 1}, {"scene_path", "res://tree.tscn"}, {"chance", 0.256}, {"area_path", "Field"}},
					"Fill Field with tree, 2 apart, 26% chance each"},
			{PLACE, {{"layout", 1}, {"by", 1}, {"chance", 0.2}}, "Fill Self with (pick one), 2 apart in clumps"},
	});
	const char *common = "scene_path area_path parent_path layout count by random_rotation placement_seed "
						 "store_seed_in clear_first";
	expect_shown({{PLACE, {}, common}});
}

TEST_F(WorldsFromSeedsTest, WhatTheyComplainAbout) {
	Ref<RectangleShape2D> field;
	field.instantiate();
	field->set_size(Vector2(1000, 1000));
	area<CollisionShape2D>("Field", field);
	add<Node3D>("Deep");
	const char *tree_2d = file("res://tree.tscn", memnew(Node2D)), *tree_3d = file("res://deep.tscn", memnew(Node3D));
	const auto in_field = [&](const char *p_scene, const Settings &p_more) {
		Settings all = {{"scene_path", p_scene}, {"area_path", NodePath("/root/Field")}};
		all.insert(all.end(), p_more.begin(), p_more.end());
		return all;
	};
	expect_complaints({
			{DUNGEON, {}, "Build Dungeon on Machine has no Start Room,"},
			{DUNGEON, {{"start_room", room("A")}}, "Build Dungeon on Machine: Fight Rooms is empty,"},
			{DUNGEON, {{"start_room", room("A")}, {"fight_rooms", Array::make(room("B"), Variant())}},
					"Build Dungeon on Machine: one of the Fight Rooms is empty,"},
			{DUNGEON, {{"start_room", room("A")}, {"fight_rooms", Array::make(room("B"))}},
					"Build Dungeon on Machine: the game has no current scene,"},
			{DUNGEON,
					{{"start_room", room("A")}, {"fight_rooms", Array::make(room("B"))},
							{"parent_path", NodePath("/root/Deep")}, {"player_path", NodePath("/root/Deep")}},
					"Build Dungeon on Machine: Deep is not a 2D node,"},
			{PLACE, {}, "Procedural Placement on Machine: no scene is picked,"},
			{PLACE, {{"scene_path", "res://no.tscn"}},
					"Procedural Placement on Machine: res://no.tscn could not be loaded,"},
			{PLACE, {{"scene_path", tree_2d}, {"area_path", NodePath("/root/Deep")}},
					"Procedural Placement on Machine: Deep has no box, sphere,"},
			{PLACE, in_field(tree_2d, {{"count", 0}}), "Procedural Placement on Machine: Count is 0,"},
			{PLACE, in_field(tree_2d, {{"layout", 1}, {"cell_size", 0}}),
					"Procedural Placement on Machine: Cell Size is 0,"},
			{PLACE, in_field(tree_2d, {{"layout", 1}, {"cell_size", 0.000001}}),
					"Procedural Placement on Machine: a grid of 0 cells across Field has "},
			{PLACE, in_field(tree_3d, {}),
					"Procedural Placement on Machine: deep.tscn is a 3D scene and the area is in 2D,"},
	});
}

TEST_F(WorldsFromSeedsTest, AFloorIsToldToItsRoomsAndDoors) {
	add("Floor");
	CharacterBody2D *hero = add<CharacterBody2D>("Hero");
	play(Array::make(make(DUNGEON, floor_of(42))), {{"seed", 0}});
	idle();
	EXPECT_EQ(heard(), Words{"built"});
	EXPECT_EQ(value("seed"), Variant(42));
	EXPECT_EQ(hero->get_position(), Vector2(240, 144));
	Node *floor = root->get_node_or_null(NodePath("Floor"));
	const String rooms = rooms_in(floor);
	EXPECT_EQ(rooms.split("Room").size(), 10) << "a start, six fights, a boss and a nook";

	int open = 0, hidden = 0;
	for (const Variant &child : Array(floor->get_children())) {
		Node *here = Object::cast_to<Node>(child);
		const Vector2 cell = told(here, "room_cell");
		EXPECT_EQ(here->get("position"), Variant(cell * Vector2(480, 288)));
		const std::pair<const char *, Vector2> sides[] = {
				{"North", {0, -1}}, {"East", {1, 0}}, {"South", {0, 1}}, {"West", {-1, 0}}};
		for (const auto &[side, way] : sides) {
			Node *door = here->get_node_or_null(NodePath(String("Door") + side));
			if (!told(door, "connected")) {
				continue;
			}
			const Vector2i beyond = cell + way;
			EXPECT_TRUE(floor->get_node_or_null(NodePath(vformat("Room %d,%d", beyond.x, beyond.y))));
			(told(door, "secret") ? hidden : open)++;
		}
	}
	EXPECT_EQ(open, 2 * 7);
	EXPECT_GE(hidden, 2);

	play(Array::make(make(DUNGEON, floor_of(42))), {{"seed", 0}});
	idle();
	EXPECT_EQ(rooms_in(floor), rooms) << "the same seed, in the place of the floor before";
	play(Array::make(make(DUNGEON, floor_of(0))), {{"seed", 0}});
	idle();
	EXPECT_GE((int64_t)value("seed"), 1);
	EXPECT_LE((int64_t)value("seed"), 999999);
}

TEST_F(WorldsFromSeedsTest, EveryFloorCanBeWalkedToItsEnd) {
	const Ref<Script> script =
			ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_dungeon.gd");
	ASSERT_TRUE(script.is_valid());
	const PackedStringArray extras = {"boss", "treasure", "shop"};
	std::set<std::string> floors;
	for (int seed = 1; seed <= 1000; seed++) {
		const int fights = seed % 12;
		const Dictionary layout = script->call("lay_out", seed, fights, extras, true);
		const Dictionary cells = layout["cells"];
		SCOPED_TRACE(seed);
		ASSERT_EQ(cells.values().count("fight"), fights);
		std::map<Vector2i, std::vector<Vector2i>> ways;
		for (const Variant &join : Array(layout["joins"])) {
			const Vector2i a = Array(join)[0], b = Array(join)[1];
			ASSERT_EQ(Vector2(a - b).length_squared(), 1);
			ways[a].push_back(b);
			ways[b].push_back(a);
		}
		std::map<Vector2i, int> steps = {{Vector2i(), 0}};
		for (std::vector<Vector2i> edge = {Vector2i()}; !edge.empty();) {
			std::vector<Vector2i> next;
			for (const Vector2i &at : edge) {
				for (const Vector2i &beyond : ways[at]) {
					if (steps.try_emplace(beyond, steps[at] + 1).second) {
						next.push_back(beyond);
					}
				}
			}
			edge = next;
		}
		int boss = 0, farthest_other = 0;
		for (const auto &[cell, far] : steps) {
			const String kind = cells[cell];
			(kind == "boss" ? boss : farthest_other) = MAX(far, kind == "boss" ? boss : farthest_other);
			if (kind != "start" && kind != "fight") {
				ASSERT_EQ(ways[cell].size(), 1u) << "a dead end";
			}
		}
		ASSERT_EQ((int)steps.size(), 4 + fights) << "all but the secret room";
		if (fights > 0) {
			ASSERT_GT(boss, farthest_other);
		}
		floors.insert(String(Variant(cells)).utf8().get_data());
	}
	EXPECT_GT(floors.size(), 900u);
	EXPECT_EQ(script->call("lay_out", 5, 8, extras, true), script->call("lay_out", 5, 8, extras, true));
}

TEST_F(WorldsFromSeedsTest, AFloorIsLeftOnceHoweverManyFollowInAFrame) {
	Node *floor = add<Node2D>("Floor");
	add<Node2D>("Hero");
	play(Array::make(make(DUNGEON, floor_of(7))));
	int renamed = 0;
	floor->get_child(0)->connect("renamed", doing([&] { renamed++; }));
	for (int i = 0; i < 3; i++) {
		machine->call("restart_state", machine->call("get_current_state"));
	}
	EXPECT_EQ(renamed, 1);
}

TEST_F(WorldsFromSeedsTest, CopiesFillAnArea) {
	Ref<RectangleShape2D> field;
	field.instantiate();
	field->set_size(Vector2(200, 100));
	area<CollisionShape2D>("Field", field);
	Ref<BoxShape3D> box;
	box.instantiate();
	box->set_size(Vector3(10, 1, 6));
	CollisionShape3D *floor = area<CollisionShape3D>("Box", box);
	Ref<CircleShape2D> circle;
	circle.instantiate();
	circle->set_radius(5);
	area<CollisionShape2D>("Circle", circle);
	const char *flat = file("res://tree.tscn", memnew(Node2D)), *deep = file("res://deep.tscn", memnew(Node3D));
	Node *wood = add("Wood");
	const auto plant = [&](const char *p_scene, const char *p_area, Settings p_more) {
		p_more.insert(p_more.end(),
				{{"scene_path", p_scene}, {"area_path", NodePath(p_area)}, {"parent_path", NodePath("/root/Wood")},
						{"placement_seed", 7}, {"clear_first", true}});
		play(Array::make(make(PLACE, p_more)));
		idle();
		return places_of(wood);
	};
	const std::vector<Vector2> trees = plant(flat, "/root/Field", {});
	EXPECT_EQ(trees.size(), 20u);
	for (const Vector2 &tree : trees) {
		EXPECT_TRUE(Rect2(-100, -50, 200, 100).has_point(tree));
	}
	EXPECT_EQ(plant(flat, "/root/Field", {}), trees) << "the same again, in the place of the old ones";
	EXPECT_LT(plant(flat, "/root/Field", {{"by", 1}, {"threshold", 0.9}, {"frequency", 0.05}}).size(), 20u);
	EXPECT_EQ(plant(flat, "/root/Circle", {{"layout", 1}, {"cell_size", 2}}).size(), 21u) << "without the corners";
	plant(flat, "/root/Field", {{"layout", 1}, {"cell_size", 100}, {"chance", 0}});
	EXPECT_EQ(wood->get_child_count(), 0);

	const Settings rows = {{"layout", 1}, {"cell_size", 2}};
	const std::vector<Vector2> crates = plant(deep, "/root/Box", rows);
	ASSERT_EQ(crates.size(), 15u);
	EXPECT_EQ(crates[0], Vector2(-4, -2));
	EXPECT_EQ(crates[14], Vector2(4, 2));
	floor->set_scale(Vector3(2, 2, 2));
	EXPECT_EQ(plant(deep, "/root/Box", rows).size(), 60u);
	EXPECT_TRUE(warnings.empty());
}

TEST_F(WorldsFromSeedsTest, ASceneThatPlacesItselfComesToAnEnd) {
	Node2D *top = memnew(Node2D);
	top->set_name("Self");
	Node *own = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
	Ref<CircleShape2D> circle;
	circle.instantiate();
	area<CollisionShape2D>("Here", circle);
	own->set("template",
			design(Array::make(state("S",
					Array::make(make(PLACE,
							{{"scene_path", "res://self.tscn"}, {"area_path", NodePath("/root/Here")},
									{"count", 2}}))))));
	top->add_child(own);
	file("res://self.tscn", top);
	root->add_child(files.back()->instantiate());
	idle();
	EXPECT_GT(root->find_children("*", "SCMachine", true, false).size(), 900);
	EXPECT_LT(root->find_children("*", "SCMachine", true, false).size(), 1100);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Procedural Placement on ")) << warnings[0];
}
