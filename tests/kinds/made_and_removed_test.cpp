// Nodes that are spawned, copied and removed while the game runs.
#include "actor_stage.h"
#include "bodies_stage.h"
#include "kind_stage.h"
#include "packing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>
#include <godot_cpp/classes/csg_box3d.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

#include <numbers>
#include <set>

using namespace stage;

namespace {

constexpr double PI = std::numbers::pi;
// These numbers go into the `at` setting of SCInstantiateAction as they are. Zero has no name
// here; the case "without a place" passes it directly.
constexpr int A_NODE = 1, A_PLACE = 2, WHERE_THE_SCENE_SAYS = 3, ONE_OF_THE_NODES_UNDER = 4, SOMEWHERE_INSIDE = 5;

// The scenes here are made in code with loose and packed, and results are mostly counted by group
// rather than by name, because a second node of the same name under one parent is renamed on
// entering the tree. The inherited machine member holds the machine that play or new_machine made
// last, so a test that needs an earlier one must keep its own pointer.
class MadeAndRemovedTest : public WithBodies<KindStage> {
protected:
	/// A node that isn't in the tree, and is counted by its name, since spawned ones get others.
	template <typename T = Node>
	static T *loose(const char *p_name) {
		T *node = memnew(T);
		node->set_name(p_name);
		// The second argument makes the group persistent. Without it PackedScene would not save
		// the group, and count would find none of the instances.
		node->add_to_group(p_name, true);
		return node;
	}
	template <typename T = Node>
	static Ref<PackedScene> scene(const char *p_name) {
		return packed(loose<T>(p_name));
	}

	/// What an Instantiate with these settings makes at once.
	template <typename T = Node2D>
	T *spawned(const Ref<PackedScene> &p_scene, Settings p_more, Node *p_target = nullptr) {
		// The settings come in by value, so adding to them leaves the caller's list as it was.
		// Several tests pass the same Settings object again and again.
		p_more.push_back({"scene", p_scene});
		p_more.push_back({"store_in", "made"});
		play(Array::make(make("SCInstantiateAction", p_more)), {{"made", Variant()}}, p_target);
		// A validated lookup gives null when the stored node has been freed meanwhile, so the
		// expectation below fails instead of reading a dead pointer.
		T *made = Object::cast_to<T>(value("made").get_validated_object());
		EXPECT_TRUE(made);
		// Only the machine goes. The node it made stays in the tree, so callers can still measure
		// it and call this again with a fresh machine.
		memdelete(machine);
		return made;
	}
	// Only nodes inside the tree are counted. One made by loose doesn't count until it, or an
	// instance of a scene packed from it, has been added.
	int count(const char *p_name) { return tree->get_node_count_in_group(p_name); }
	void run_at(int p_frames_a_second, double p_seconds) {
		// Adding 0.5 before the cut rounds to the nearest frame, so a product that falls just
		// under a whole number doesn't lose one. At 240 frames a second, 3.5 seconds are 840
		// frames.
		for (int i = 0; i < (int)(p_seconds * p_frames_a_second + 0.5); i++) {
			engine::iterate(1.0 / p_frames_a_second);
		}
	}
};

// A distance instead of equality, because these values have been through float rotations and
// inverse transforms and are rarely exact.
void expect_near(const Vector2 &p_value, const Vector2 &p_expected, const std::string &p_what) {
	EXPECT_LT(p_value.distance_to(p_expected), 0.001f)
			<< p_what << ": " << Variant(p_value).stringify().utf8().get_data();
}
void expect_near(const Vector3 &p_value, const Vector3 &p_expected, const std::string &p_what) {
	EXPECT_LT(p_value.distance_to(p_expected), 0.001f)
			<< p_what << ": " << Variant(p_value).stringify().utf8().get_data();
}

} // namespace

// ---- What the editor shows ----

TEST_F(MadeAndRemovedTest, SayWhatTheyDo) {
	const Ref<PackedScene> orb = scene("Orb");
	// The summary expected below is "Spawn orb" in lower case, as in this path, and not "Orb" as
	// the root node is called. That same row also sets scene_path, which shows that a picked scene
	// goes before a path.
	orb->set_path("res://fx/orb.tscn");
	expect_summaries({
			{"SCInstantiateAction", {}, "Spawn (pick one)"},
			{"SCInstantiateAction", {{"scene_path", "res://fx/spark.tscn"}, {"every_seconds", 0.5}},
					"Spawn spark every 0.5 s"},
			{"SCInstantiateAction", {{"scene_path", "res://fx/spark.tscn"}, {"scene", orb}}, "Spawn orb"},
			{"SCQueueFreeAction", {}, "Destroy Self"},
			{"SCQueueFreeAction", {{"group", "pickups"}, {"delay", 2}}, "Destroy every node in pickups after 2 s"},
			{"SCDuplicateAction", {}, "Copy Self"},
	});
	// The same value as ONE_OF_THE_NODES_UNDER, a choice that needs a node to look at and so
	// brings up at_node_path, away_from_path and at_least. The other rows show settings that hide:
	// offset goes when the scene says where, warning_seconds waits for a warning scene, and a
	// group takes the place of node_path.
	const int CLOSE = 4;
	expect_shown({
			{"SCInstantiateAction", {},
					"scene scene_path parent_path at offset stand_on store_in every_seconds warning_scene"},
			{"SCInstantiateAction", {{"at", A_PLACE}, {"warning_scene", orb}},
					"scene scene_path parent_path at place offset stand_on store_in every_seconds warning_scene "
					"warning_seconds"},
			{"SCInstantiateAction", {{"at", WHERE_THE_SCENE_SAYS}},
					"scene scene_path parent_path at stand_on store_in every_seconds warning_scene"},
			{"SCInstantiateAction", {{"at", CLOSE}},
					"scene scene_path parent_path at at_node_path away_from_path at_least offset stand_on store_in "
					"every_seconds warning_scene"},
			{"SCQueueFreeAction", {{"group", "pickups"}}, "group delay"},
	});
}

TEST_F(MadeAndRemovedTest, SayWhatTheyLack) {
	const Ref<PackedScene> orb = scene<Node3D>("Orb");
	const NodePath nobody("../Nobody");
	add("Empty");
	const char *no_area = "Instantiate on Machine is set to Somewhere Inside, but ";
	const Ref<ConvexPolygonShape3D> edges = memnew(ConvexPolygonShape3D);
	// Four corners of a tetrahedron. The shape is solid but isn't a box, which is what Somewhere
	// Inside asks for.
	edges->set_points({Vector3(0, 0, 0), Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1)});
	StaticBody3D *rock = solid<StaticBody3D>("Rock", Vector3(), edges);
	const std::string rock_has_none = std::string(no_area) + "Rock has no box";
	expect_complaints({
			{"SCInstantiateAction", {}, "Instantiate on Machine has no scene picked"},
			{"SCInstantiateAction", {{"scene_path", "res://none.tscn"}},
					"Instantiate on Machine could not load res://none.tscn"},
			{"SCInstantiateAction", {{"scene", orb}, {"parent_path", nobody}},
					"Instantiate on Machine: Parent points at nothing"},
			{"SCInstantiateAction", {{"scene", orb}, {"at", A_NODE}},
					"Instantiate on Machine is set to A Node, but At Node points at nothing, so it appears"},
			{"SCInstantiateAction",
					{{"scene", orb}, {"at", ONE_OF_THE_NODES_UNDER}, {"at_node_path", NodePath("/root/Empty")}},
					"Instantiate on Machine is set to One Of The Nodes Under, but Empty has no nodes under it"},
			{"SCQueueFreeAction", {{"node_path", nobody}}, "Queue Free on Machine: Nobody points at nothing"},
			{"SCDuplicateAction", {{"node_path", nobody}}, "Duplicate on Machine: Nobody points at nothing"},
			{"SCDuplicateAction", {{"node_path", root->get_path()}},
					"Duplicate on Machine: root is the top of the scene"},
	});
	// Three rows above carry the orb: a lost parent, a lost At Node and an empty node to choose
	// under. Each complains and still makes its node, so a wrong setting costs the place and not
	// the spawn.
	EXPECT_EQ(count("Orb"), 3);
	expect_complaints({
			{"SCInstantiateAction", {{"scene", orb}, {"at", SOMEWHERE_INSIDE}}, no_area},
			{"SCInstantiateAction", {{"scene", orb}, {"at", SOMEWHERE_INSIDE}, {"at_node_path", rock->get_path()}},
					rock_has_none.c_str()},
	});
	// Still three. Without a box there is no inside to choose from, so these two rows complain and
	// make nothing.
	EXPECT_EQ(count("Orb"), 3);
}

// ---- When it appears ----

TEST_F(MadeAndRemovedTest, OneAppearsEverySecondAtAnyFrameRate) {
	// The parent path is read from the machine, so ".." is the cloud it sits under. The drops
	// therefore go with the cloud, and each rate begins counting at zero.
	const Ref<Resource> spawn = make(
			"SCInstantiateAction", {{"scene", scene("Drop")}, {"every_seconds", 1.0}, {"parent_path", NodePath("..")}});
	for (const int rate : {20, 60, 240}) {
		Node *cloud = add("Cloud");
		play(Array::make(spawn), {}, cloud);
		// One drop comes at once and the others after 1, 2 and 3 seconds, which makes 4 in 3.5
		// seconds at each of the rates.
		run_at(rate, 3.5);
		EXPECT_EQ(count("Drop"), 4) << rate;
		// Entering the state again makes one at once, whatever was left of the running second.
		machine->call("restart_state", machine->call("get_current_state"));
		EXPECT_EQ(count("Drop"), 5) << rate;
		memdelete(cloud);
	}
	Node *cloud = add("Cloud");
	play(Array::make(spawn), {}, cloud);
	// Now a single step covers all 3.5 seconds. It makes one drop and not three, so there are 2
	// with the first. The next short step makes one more, and the one after that none: a long
	// hitch is caught up by one drop at most, not by a burst.
	idle(3.5);
	EXPECT_EQ(count("Drop"), 2);
	idle(0.01);
	EXPECT_EQ(count("Drop"), 3);
	idle(0.01);
	EXPECT_EQ(count("Drop"), 3);
}

TEST_F(MadeAndRemovedTest, AWarningComesFirstAndTheRealOneWhateverHappensMeanwhile) {
	const auto spawner = [&](const char *p_name, const char *p_real) {
		Node2D *node = add<Node2D>(p_name);
		play(Array::make(make("SCInstantiateAction",
					 {{"scene", scene<Node2D>(p_real)}, {"warning_scene", scene<Node2D>("Mark")},
							 {"store_in", "made"}})),
				{{"made", Variant()}}, node);
		return node;
	};
	Node2D *den = spawner("Den", "Wolf");
	den->set_position(Vector2(50, 0));
	EXPECT_EQ(count("Mark"), 1);
	tree->set_pause(true);
	// One second is longer than the 0.9 that is enough further down, so the missing wolf shows
	// that the warning's time stands still in a pause.
	run(1);
	tree->set_pause(false);
	EXPECT_EQ(count("Wolf"), 0);
	// The next spawner replaces the machine member, and the den's machine is asked for its
	// variable later.
	Node *of_den = machine;

	// The one runs through a pause; the other's scene and machine go.
	den->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	spawner("Hive", "Bee");
	// The hive's mark is already standing. Its bee has to come although the machine that ordered
	// it is gone, so the wait can't depend on that machine.
	memdelete(machine);
	run(0.9);
	EXPECT_EQ(count("Mark"), 0);
	EXPECT_EQ(count("Wolf"), 1);
	EXPECT_EQ(count("Bee"), 1);
	// The variable holds the real node and not the mark that came before it.
	EXPECT_EQ(Object::cast_to<Node>(of_den->call("get_value", "made", Variant()))->get_name(), StringName("Wolf"));

	// Whoever removes the mark stops what it announces.
	spawner("Nest", "Bird");
	// The earlier marks were counted as gone above, so the first one in the group can only be the
	// one that belongs to the nest.
	tree->get_first_node_in_group("Mark")->queue_free();
	run(0.9);
	EXPECT_EQ(count("Bird"), 0);
}

// Both machines run the very same action resource. Values that come from variables must be kept
// for each machine, since anything written into the resource would reach the other one while the
// warnings are still standing.
TEST_F(MadeAndRemovedTest, SpawnersOfOneTemplateNeverMix) {
	const Ref<Resource> spawn = make("SCInstantiateAction",
			{{"warning_scene", scene("Mark")}, {"from_variables", Dictionary()}, {"every_seconds", 0}});
	Dictionary from;
	from["scene"] = "what";
	from["offset"] = "away";
	// Keys are settings of the action and values are names of variables: scene is read from "what"
	// and offset from "away".
	spawn->set("from_variables", from);
	const Ref<Resource> shared = design(Array::make(state("Spawning", Array::make(spawn))),
			Array::make(variable("what", Variant()), variable("away", Vector2())));
	std::vector<Node *> machines;
	for (const char *name : {"Wolf", "Bee"}) {
		Node2D *den = add<Node2D>("Den");
		den->set_position(Vector2(machines.empty() ? 0 : 100, 0));
		Dictionary values;
		values["what"] = scene<Node2D>(name);
		values["away"] = Vector2(0, machines.empty() ? 1 : 2);
		// The handed values are set before the machine enters the tree, because it starts there
		// and its first state spawns at once.
		new_machine({{"template", shared}, {"handed_values", values}});
		den->add_child(machine);
		machines.push_back(machine);
	}
	run(0.9);
	const auto place = [&](const char *p_name) {
		return Object::cast_to<Node2D>(tree->get_first_node_in_group(p_name))->get_position();
	};
	// Each den's own place plus its own offset: (0, 0) + (0, 1) for the wolf, (100, 0) + (0, 2)
	// for the bee.
	EXPECT_EQ(place("Wolf"), Vector2(0, 1));
	EXPECT_EQ(place("Bee"), Vector2(100, 2));
	// The bee's machine was the last to use the action. Spawning again for the first one must
	// still give a wolf.
	spawn->call("_spawn", machines[0], 0);
	run(0.9);
	EXPECT_EQ(count("Wolf"), 2);
}

// ---- Where it appears ----

TEST_F(MadeAndRemovedTest, ANewNodeStandsInFrontOfTheHandWhateverItsParent) {
	const Ref<PackedScene> bullet = [] {
		Node2D *top = loose<Node2D>("Bullet");
		// The bullet's own uneven scale must come through unchanged whatever the hero and the
		// level do, so a lost or swapped axis would show.
		top->set_scale(Vector2(2, 3));
		return packed(top);
	}();
	Node2D *hero = add<Node2D>("Hero");
	Node2D *hand = add<Node2D>("Hand", hero);
	hero->set_position(Vector2(100, 50));
	Node2D *level = add<Node2D>("Level");
	struct Case {
		const char *what;
		Vector2 scale;
		double turn;
		bool marked;
		Vector2 place;
		double angle;
	};
	// The hero stands at (100, 50) and the offset is (20, -10). Facing right gives (120, 40),
	// facing left mirrors the x to give (80, 40), and a quarter turn makes the offset (10, 20),
	// which gives (110, 70). A hero four times as large doesn't stretch the offset.
	for (const Case &hold : std::initializer_list<Case>{
				 {"right", Vector2(1, 1), 0, false, Vector2(120, 40), 0},
				 {"marked left", Vector2(1, 1), 0, true, Vector2(80, 40), PI},
				 {"scaled left", Vector2(-1, 1), 0, false, Vector2(80, 40), PI},
				 {"larger", Vector2(4, 4), 0, false, Vector2(120, 40), 0},
				 {"down", Vector2(1, 1), PI / 2, false, Vector2(110, 70), PI / 2},
		 }) {
		hero->set_scale(hold.scale);
		hero->set_rotation(hold.turn);
		// The mark is set on the hero while the machine sits on the hand, so it has to be found on
		// a node further up.
		hero->set_meta("tallowmere_faces_left", hold.marked);
		// A parent that is plain, turned, halved or mirrored. The new node's place and axes are
		// compared in the world, so each of these has to be undone in its local transform.
		for (const Transform2D &around :
				{Transform2D(), Transform2D(1.0f, Vector2(7, 8)), Transform2D(0.5f, Vector2(3, 3), 0, Vector2(-5, 5)),
						Transform2D(0, Vector2(-1, 1), 0, Vector2(9, 9))}) {
			level->set_transform(around);
			const Node2D *made =
					spawned(bullet, {{"offset", Vector2(20, -10)}, {"parent_path", level->get_path()}}, hand);
			expect_near(made->get_global_position(), hold.place, hold.what);
			const Transform2D in_world = made->get_global_transform();
			expect_near(in_world[0], Vector2(2, 0).rotated((float)hold.angle), hold.what);
			expect_near(in_world[1], Vector2(0, 3).rotated((float)hold.angle), hold.what);
			EXPECT_EQ(made->get_meta("tallowmere_made_by"), Variant(hand));
		}
	}
}

TEST_F(MadeAndRemovedTest, ADamageNumberStandsInTheLevelAndAMenuOnTheScreen) {
	Node2D *enemy = add<Node2D>("Enemy"), *level = add<Node2D>("Level");
	enemy->set_position(Vector2(300, 200));
	level->set_position(Vector2(50, 0));
	const Settings settings = {{"parent_path", level->get_path()}};
	// The level is shifted by 50, yet the number appears over the enemy in the world and not at
	// (350, 200).
	EXPECT_EQ(spawned<Control>(scene<Label>("Number"), settings, enemy)->get_global_position(), Vector2(300, 200));
	Panel *menu = loose<Panel>("Menu");
	// Its anchors already tell such a menu where it stands. Moving it to the enemy would push it
	// off the screen, so it stays at zero.
	menu->set_anchors_preset(Control::PRESET_FULL_RECT);
	EXPECT_EQ(spawned<Control>(packed(menu), settings, enemy)->get_position(), Vector2());
}

TEST_F(MadeAndRemovedTest, WhatBelongsToTheScreenStandsWhereItIsPut) {
	CanvasLayer *layer = add<CanvasLayer>("Layer");
	Control *panel = add<Control>("Panel", layer), *list = add<VBoxContainer>("List", layer);
	Node2D *enemy = add<Node2D>("Enemy");
	panel->set_position(Vector2(40, 30));
	enemy->set_position(Vector2(300, 200));
	Panel *menu = loose<Panel>("Menu");
	menu->set_anchors_preset(Control::PRESET_FULL_RECT);
	const Ref<PackedScene> card = scene<Label>("Card"), full = packed(menu);
	// The places are on the screen, so the panel's own (40, 30) isn't added to (100, 50). Where no
	// place is asked for, the card simply lies in its parent's corner. A list and a menu that
	// fills the screen keep their own layout instead.
	const struct {
		const char *what;
		Node *parent;
		Ref<PackedScene> scene;
		int at;
		Vector2 expected;
	} cases[] = {
			{"in a layer", layer, card, A_PLACE, Vector2(100, 50)},
			{"on a panel", panel, card, A_PLACE, Vector2(100, 50)},
			{"in a 3D level", add<Node3D>("Level"), card, A_PLACE, Vector2(100, 50)},
			{"in a list, which lays it out", list, card, A_PLACE, Vector2()},
			{"a menu that fills the screen", layer, full, A_PLACE, Vector2()},
			{"without a place", panel, card, 0, Vector2(40, 30)},
			{"at its deck", layer, card, A_NODE, Vector2(40, 30)},
	};
	for (const auto &[what, parent, scene, at, expected] : cases) {
		const Control *made = spawned<Control>(scene,
				{{"at", at}, {"place", Vector3(100, 50, 0)}, {"at_node_path", panel->get_path()},
						{"parent_path", parent->get_path()}},
				enemy);
		// Containers sort their children later and not while they are added, so the position in
		// the list is only settled after some frames.
		run(0.05);
		EXPECT_EQ(made->get_global_position(), expected) << what;
	}
	// With a size, the middle of the panel differs from its corner. A Node2D is put in the middle:
	// (40, 30) plus half of (20, 10) is (50, 35).
	panel->set_size(Vector2(20, 10));
	EXPECT_EQ(spawned<Node2D>(scene<Node2D>("Tower"),
					  {{"at", A_NODE}, {"at_node_path", panel->get_path()}, {"parent_path", root->get_path()}}, enemy)
					  ->get_global_position(),
			Vector2(50, 35))
			<< "on its plot";
	// The view is moved by 100, so the enemy at (300, 200) is seen at (200, 200). A card in a
	// layer doesn't follow the view and needs the place on the screen.
	root->set_canvas_transform(Transform2D(0, Vector2(-100, 0)));
	EXPECT_EQ(spawned<Control>(card,
					  {{"at", A_NODE}, {"at_node_path", enemy->get_path()}, {"parent_path", layer->get_path()}}, panel)
					  ->get_global_position(),
			Vector2(200, 200))
			<< "over an enemy, as the camera shows him";
	root->set_canvas_transform(Transform2D());
}

TEST_F(MadeAndRemovedTest, In3dItLooksTheWayTheNodeLooks) {
	const Ref<PackedScene> bullet = scene<Node3D>("Bullet");
	Node3D *gun = add<Node3D>("Gun");
	Node3D *level = add<Node3D>("Level");
	const Settings settings = {{"offset", Vector3(1, 2, -3)}, {"parent_path", level->get_path()}};
	// The second round mirrors the gun. That moves the offset to the other side but must not
	// mirror the bullet itself, so "right" is expected to be the same in both rounds.
	for (const double side : {1.0, -1.0}) {
		gun->set_transform(
				Transform3D(Basis(Vector3(0, 1, 0), (float)PI / 2) * Basis::from_scale(Vector3((float)side, 1, 1)),
						Vector3(10, 0, 0)));
		for (const Basis &around : {Basis(), Basis(Vector3(1, 0, 0), 1.0f) * Basis::from_scale(Vector3(-2, 2, 2))}) {
			level->set_transform(Transform3D(around, Vector3(1, 1, 1)));
			const Node3D *made = spawned<Node3D>(bullet, settings, gun);
			const Transform3D there = made->get_global_transform();
			// A quarter turn about y takes (x, y, z) to (z, y, -x), so the offset (1, 2, -3)
			// becomes (-3, 2, -1), and from x = 10 that is (7, 2, -1). The mirrored gun starts
			// with -1 for x and ends at z = 1.
			expect_near(there.origin, Vector3(7, 2, (float)-side), "place");
			expect_near(-there.basis.get_column(2), Vector3(-1, 0, 0), "ahead");
			expect_near(there.basis.get_column(1), Vector3(0, 1, 0), "up");
			expect_near(there.basis.get_column(0), Vector3(0, 0, -1), "right");
			const Node3D *spark =
					spawned<Node3D>(bullet, {{"stand_on", Vector3(0, 0, 5)}, {"parent_path", level->get_path()}}, gun);
			expect_near(spark->get_global_transform().basis.get_column(1), Vector3(0, 0, 1), "stands");
			// A determinant near 1 means that the spark was neither scaled nor mirrored, although
			// the second level is both.
			EXPECT_GT(spark->get_global_transform().basis.determinant(), 0.99f);
			EXPECT_LT(spark->get_global_transform().basis.determinant(), 1.01f);
		}
	}
	level->set_transform(Transform3D(Basis(), Vector3(10, 0, 0)));
	const Node3D *placed = spawned<Node3D>(bullet,
			{{"at", A_PLACE}, {"place", Vector3(3, 0, 5)}, {"offset", Vector3(0, 1, 0)},
					{"parent_path", level->get_path()}});
	// The place and offset give (3, 1, 5) in the world. The level stands at x = 10, which leaves
	// -7 for the local x.
	EXPECT_EQ(placed->get_position(), Vector3(-7, 1, 5));
}

TEST_F(MadeAndRemovedTest, WhatFollowsAWarningStandsWhereTheWarningStood) {
	Node2D *hero = add<Node2D>("Hero");
	hero->set_position(Vector2(100, 0));
	hero->set_meta("tallowmere_faces_left", true);
	// The four warnings differ in what they can hold: a 2D place, a screen place, none at all and
	// a 3D one. The wolf must stand the same after each, so its place can't be read back from the
	// warning.
	for (const Ref<PackedScene> &warning :
			{scene<Node2D>("Mark"), scene<Control>("Label"), scene("Sound"), scene<Node3D>("Odd")}) {
		play(Array::make(make("SCInstantiateAction",
					 {{"scene", scene<Node2D>("Wolf")}, {"warning_scene", warning}, {"offset", Vector2(10, 0)},
							 {"parent_path", NodePath("..")}, {"store_in", "made"}})),
				{{"made", Variant()}}, hero);
		run(0.9);
		const Node2D *wolf = Object::cast_to<Node2D>(value("made").get_validated_object());
		ASSERT_TRUE(wolf);
		// The hero faces left, so the offset of 10 counts to the left: 100 - 10 = 90, and the x
		// axis points to (-1, 0).
		expect_near(wolf->get_global_position(), Vector2(90, 0), "place");
		expect_near(wolf->get_global_transform()[0], Vector2(-1, 0), "turn");
		memdelete(machine);
	}
}

TEST_F(MadeAndRemovedTest, PlacesKeepAwayFromThePlayer) {
	const Ref<PackedScene> wolf = scene<Node3D>("Wolf");
	Node3D *player = add<Node3D>("Player");
	Node *dens = add("Dens");
	for (const float distance : {2.0f, 5.0f, 9.0f}) {
		add<Node3D>("Den", dens)->set_position(Vector3(distance, 0, 0));
	}
	const auto distances = [&](double p_at_least) {
		std::set<int> all;
		// The choice is random. If it is even among three dens, the chance that one is missed in
		// 40 tries is below one in a million.
		for (int i = 0; i < 40; i++) {
			// The machine is no den.
			all.insert((int)spawned<Node3D>(wolf,
					{{"at", ONE_OF_THE_NODES_UNDER}, {"at_node_path", dens->get_path()},
							{"away_from_path", player->get_path()}, {"at_least", p_at_least}},
					dens)
							   ->get_position()
							   .x);
		}
		return all;
	};
	EXPECT_EQ(distances(0), std::set({2, 5, 9}));
	EXPECT_EQ(distances(4), std::set({5, 9}));
	// No den is 10 away from the player at the origin. Then the farthest one is taken, instead of
	// none or just any.
	EXPECT_EQ(distances(10), std::set({9}));

	StaticBody3D *meadow = solid<StaticBody3D>("Meadow", Vector3(), box(Vector3(4, 2, 6)));
	Vector3 most;
	for (int i = 0; i < 200; i++) {
		const Vector3 place =
				spawned<Node3D>(wolf, {{"at", SOMEWHERE_INSIDE}, {"at_node_path", meadow->get_path()}})->get_position();
		EXPECT_EQ(place.y, 0);
		// Keeps the largest distance from the middle for each axis. The box reaches 2 along x and
		// 3 along z, so the picks must stay within that and also come within a tenth of the edge,
		// which shows that the whole area is used.
		most = most.max(place.abs());
	}
	EXPECT_TRUE(most.x <= 2 && most.x > 1.8f && most.z <= 3 && most.z > 2.7f) << most.x << " " << most.z;
	player->set_position(Vector3(2, 0, 0));
	double nearest = 99;
	for (int i = 0; i < 50; i++) {
		// The player stands on the edge, and the farthest corner is only 5 away, so a distance of
		// 100 can't be met. Plain random picks would sometimes land right beside the player; the
		// nearest of 50 being over 2.5 away shows that far places are preferred.
		nearest = std::min(nearest,
				(double)spawned<Node3D>(wolf,
						{{"at", SOMEWHERE_INSIDE}, {"at_node_path", meadow->get_path()},
								{"away_from_path", player->get_path()}, {"at_least", 100}})
						->get_position()
						.distance_to(player->get_position()));
	}
	EXPECT_GT(nearest, 2.5);
}

TEST_F(MadeAndRemovedTest, WhatAnEnemyWithoutSizeGetsGrowsWithIt) {
	Node3D *ogre = add<Node3D>("Ogre");
	Node2D *bat = add<Node2D>("Bat");
	for (Node *enemy : {(Node *)ogre, (Node *)bat}) {
		const bool is_flat = enemy == bat;
		// An enemy scaled to nothing has no usable inverse, so a place in the world can't be
		// turned into one beneath it. The hat must then get a plain local transform, whatever
		// place or direction was asked for.
		enemy->set("scale", is_flat ? Variant(Vector2()) : Variant(Vector3()));
		for (const Settings &where : {Settings{{"at", A_NODE}, {"at_node_path", enemy->get_path()}},
					 Settings{{"at", A_PLACE}, {"place", Vector3(5, 5, 0)}},
					 Settings{{"at", A_NODE}, {"at_node_path", enemy->get_path()}, {"stand_on", Vector3(1, 0, 0)}}}) {
			Settings settings = where;
			settings.push_back({"parent_path", enemy->get_path()});
			Node *hat = spawned<Node>(is_flat ? scene<Node2D>("Hat") : scene<Node3D>("Hat"), settings);
			// Only at full size can the hat's transform be compared. A broken one would have
			// stayed broken here. The enemy shrinks again below for the next setting.
			enemy->set("scale", is_flat ? Variant(Vector2(1, 1)) : Variant(Vector3(1, 1, 1)));
			EXPECT_EQ(hat->get("transform"), is_flat ? Variant(Transform2D()) : Variant(Transform3D()));
			enemy->set("scale", is_flat ? Variant(Vector2()) : Variant(Vector3()));
		}
	}
}

// ---- Scenes that make more of themselves ----

class SelfMakingTest : public ActorStage {
protected:
	/// A scene with a machine that starts in the first of these states.
	Ref<PackedScene> scene_that(const char *p_name, const Array &p_states) {
		Node *top = memnew(Node2D);
		top->set_name(p_name);
		top->add_to_group(p_name, true);
		// The machine is packed with its scene, so each instance starts its own machine as soon as
		// it enters the tree. That is how these scenes can go on making themselves.
		top->add_child(new_machine({{"template", design(p_states)}}));
		return packed(top);
	}
	int count(const char *p_name) { return tree->get_node_count_in_group(p_name); }
};

TEST_F(SelfMakingTest, ARopeOfThreeHundredLinksIsWhole) {
	// The scene isn't set yet, because the scene it shall make contains this very action. It is
	// filled in once the link is packed.
	const Ref<Resource> spawn = make("SCInstantiateAction");
	int links = 0;
	const Ref<Actor> count_links = actor("count", [&](SCMachineBase *m, int) {
		// Links 1 to 299 move on to the state that makes the next one, and number 300 stays where
		// it is, which ends the chain.
		if (++links < 300) {
			m->go_to("Next");
		}
	});
	count_links->log = nullptr;
	const Ref<PackedScene> link = scene_that(
			"Link", Array::make(state("Counting", Array::make(count_links)), state("Next", Array::make(spawn))));
	spawn->set("scene", link);
	play(Array::make(spawn));
	idle();
	EXPECT_EQ(links, 300);
	EXPECT_EQ(count("Link"), 300);
	EXPECT_TRUE(warnings.empty());
	// The action holds the scene and the scene holds the action. Reference counting can't free
	// such a ring, so it is opened by hand.
	spawn->set("scene", Variant());
}

TEST_F(SelfMakingTest, AnEndlessOneStopsAndSaysWhy) {
	// Beside itself, under itself (where it is busy), two that make each other, and as its own warning.
	const Ref<Resource> spawn = make("SCInstantiateAction");
	const Ref<Resource> other = make("SCInstantiateAction");
	for (const char *how : {"beside", "under", "in turns", "as a warning"}) {
		const Ref<PackedScene> weed = scene_that("Weed", Array::make(state("Growing", Array::make(spawn))));
		const Ref<PackedScene> vine = scene_that("Vine", Array::make(state("Growing", Array::make(other))));
		const bool in_turns = how == std::string("in turns");
		const bool as_warning = how == std::string("as a warning");
		// In turns, this action makes vines and the other one makes weeds. Each vine brings one
		// weed, so the number of weeds is about the same as in the other rounds.
		spawn->set("scene", in_turns ? vine : weed);
		other->set("scene", weed);
		spawn->set("warning_scene", as_warning ? Variant(weed) : Variant());
		spawn->set("parent_path", NodePath(how == std::string("under") ? ".." : ""));
		Node *first = add("First");
		play(Array::make(spawn), {}, first);
		idle();
		// The exact count depends on how the scenes make each other, so a margin around the limit
		// of 1000 is allowed.
		EXPECT_GT(count("Weed"), 900) << how;
		EXPECT_LT(count("Weed"), 1100) << how;
		ASSERT_EQ(warnings.size(), 1u) << how;
		EXPECT_TRUE(warnings[0].starts_with("Instantiate on Machine made a scene 1000 times in one frame"))
				<< warnings[0];
		// One more frame must not repeat the warning.
		idle();
		EXPECT_EQ(warnings.size(), 1u) << how;
		warnings.clear();
		// Everything goes before the next round, since leftover weeds would be counted and would
		// go on growing. Child 0 is taken each time because the list gets shorter with each one.
		while (root->get_child_count()) {
			memdelete(root->get_child(0));
		}
	}
	spawn->set("scene", Variant());
	spawn->set("warning_scene", Variant());
	other->set("scene", Variant());
}

TEST_F(SelfMakingTest, EndlessCopiesStopToo) {
	Node2D *cell = add<Node2D>("Cell");
	cell->add_to_group("Cell");
	play(Array::make(make("SCDuplicateAction", {{"offset", Vector2(1, 0)}})), {}, cell);
	idle();
	// The machine sits on the cell and is copied with it, so each copy makes another. It ends at
	// 100 copies besides the original.
	EXPECT_EQ(count("Cell"), 1 + 100);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("made 100 copies"), std::string::npos) << warnings[0];
	// Later frames add nothing, so the chain has ended and doesn't just go on at the limit in each
	// frame.
	run(0.1);
	EXPECT_EQ(count("Cell"), 1 + 100);
}

// Nothing is compared here. The test passes when none of the freed nodes is touched afterwards.
TEST_F(SelfMakingTest, NewNodesMayRemoveWhatTheyLike) {
	// The new node's own code frees the parent, the hand, the machine's node, and itself.
	for (const char *victim : {"Level", "Hand", "Hero", "Bullet"}) {
		Node *hero = add<Node2D>("Hero");
		Node *hand = add<Node2D>("Hand", hero);
		Node *level = add<Node2D>("Level");
		const Ref<Actor> killer = actor("killer", [&](SCMachineBase *m, int) {
			// The last argument lets nodes without an owner be found, which those made in code
			// are. The bullet is reached through its own machine instead, as several of the same
			// kind may exist at once.
			Node *found = victim == std::string("Bullet") ? m->get_parent() : root->find_child(victim, true, false);
			if (found) {
				found->queue_free();
			}
		});
		const Ref<PackedScene> bullet = scene_that("Bullet", Array::make(state("Killing", Array::make(killer))));
		// The bullet is its own warning, so the killer runs both when the mark appears and when
		// the real one does. At 0.02 seconds between spawns and 0.05 of warning, new ones begin
		// while earlier ones still wait.
		play(Array::make(make("SCInstantiateAction",
					 {{"scene", bullet}, {"at", A_NODE}, {"at_node_path", hand->get_path()},
							 {"parent_path", level->get_path()}, {"warning_scene", bullet}, {"warning_seconds", 0.05},
							 {"every_seconds", 0.02}, {"store_in", "made"}})),
				{{"made", Variant()}}, hero);
		run(0.3);
		for (const char *left : {"Hero", "Level"}) {
			// Either one may be gone already, depending on the victim. What is left must go so
			// that the next round finds only its own nodes.
			if (Node *node = root->find_child(left, false, false)) {
				memdelete(node);
			}
		}
	}
}

// ---- Duplicate ----

TEST_F(MadeAndRemovedTest, ACopyStandsBesideItsOriginal) {
	Node2D *room = add<Node2D>("Room");
	room->set_position(Vector2(100, 0));
	Node2D *coin = add<Node2D>("Coin", room);
	coin->set_position(Vector2(1, 2));
	play_states(
			Array::make(state("Copying",
					Array::make(make("SCDuplicateAction",
							{{"node_path", coin->get_path()}, {"offset", Vector3(10, 0, 5)}, {"store_in", "copy"}})))),
			{{"copy", Variant()}});
	const Node2D *copy = Object::cast_to<Node2D>(value("copy"));
	ASSERT_TRUE(copy);
	EXPECT_EQ(copy->get_parent(), room);
	// The offset is added beside the original in the room, so (1, 2) becomes (11, 2) and the
	// room's 100 isn't counted. The third number has no use in 2D and is dropped.
	EXPECT_EQ(copy->get_position(), Vector2(11, 2));
}

/// A slime that is hit flashes, shudders and splits.
TEST_F(MadeAndRemovedTest, ACopyIsAsTheOriginalIsAtRest) {
	MeshInstance3D *slime = add<MeshInstance3D>("Slime");
	MeshInstance3D *eye = add<MeshInstance3D>("Eye", slime);
	const NodePath path = slime->get_path();
	// The order matters: the material and both punches are already under way when the copy is made
	// in the same state. The eye is punched on its own to show that nodes below are put to rest in
	// the copy, too.
	play(Array::make(make("SCSetMaterialAction",
							 {{"node_path", path}, {"material", Ref<Material>(memnew(StandardMaterial3D))},
									 {"for_seconds", 0.2}}),
				 make("SCPunchAction", {{"node_path", path}, {"wait_for_end", false}}),
				 make("SCPunchAction", {{"node_path", eye->get_path()}, {"what", 0}, {"wait_for_end", false}}),
				 make("SCDuplicateAction", {{"node_path", path}, {"store_in", "copy"}})),
			{{"copy", Variant()}});
	MeshInstance3D *copy = Object::cast_to<MeshInstance3D>(value("copy"));
	ASSERT_TRUE(copy);
	const Node3D *other_eye = Object::cast_to<Node3D>(copy->get_node_or_null(NodePath("Eye")));
	EXPECT_EQ(copy->get_scale(), Vector3(1, 1, 1));
	EXPECT_EQ(other_eye->get_position(), Vector3());
	EXPECT_TRUE(copy->get_material_override().is_null());
	// What running effects note on the node as metadata must not go along. The copy has nobody who
	// would clear it away.
	EXPECT_TRUE(copy->get_meta_list().is_empty());
	// The original is still in the middle of its effects, so the copy was not made by ending them
	// first. A second later it has come to rest by itself.
	EXPECT_NE(slime->get_scale(), Vector3(1, 1, 1));
	EXPECT_TRUE(slime->get_material_override().is_valid());
	run(1);
	EXPECT_TRUE(slime->get_scale().is_equal_approx(Vector3(1, 1, 1)));
	EXPECT_TRUE(eye->get_position().is_zero_approx());
}

// ---- Queue Free ----

TEST_F(MadeAndRemovedTest, WhatIsRemovedLetsFallWhatLayOnIt) {
	// Down is positive in 2D, so the top of the shelf and the bottom of the crate meet at y = 90.
	// In 3D the table and the cup meet at 0.5.
	StaticBody2D *shelf = solid<StaticBody2D>("Shelf", Vector2(0, 100), rectangle(100, 20));
	RigidBody2D *crate = solid<RigidBody2D>("Crate", Vector2(0, 80), rectangle(20, 20));
	StaticBody3D *table = solid<StaticBody3D>("Table", Vector3(), box(Vector3(4, 1, 4)));
	RigidBody3D *cup = solid<RigidBody3D>("Cup", Vector3(0, 1, 0), box(Vector3(1, 1, 1)));
	physics();
	// Bodies are put to sleep by hand, because a sleeping body doesn't notice that what it lies on
	// is gone. Removing the support has to wake it.
	crate->set_sleeping(true);
	cup->set_sleeping(true);
	play(Array::make(make("SCQueueFreeAction", {{"node_path", shelf->get_path()}}),
			make("SCQueueFreeAction", {{"node_path", table->get_path()}, {"delay", 0.5}})));
	// Checked before a further frame runs: the crate is awake at once, while the cup sleeps on
	// until the table goes after its delay of half a second.
	EXPECT_FALSE(crate->is_sleeping());
	EXPECT_TRUE(cup->is_sleeping());
	run(0.6);
	EXPECT_FALSE(cup->is_sleeping());
}

TEST_F(MadeAndRemovedTest, WhoLooksAgainAtOnceFindsWhatStandsBehind) {
	const Settings along = {
			{"direction", Vector3(1, 0, 0)}, {"distance", 20}, {"layers", -1}, {"store_node_in", "seen"}};
	StaticBody3D *robot = solid<StaticBody3D>("Robot", Vector3(3, 0, 0), box(Vector3(1, 1, 1)));
	Area3D *core = solid<Area3D>("Core", Vector3(3, 0, 0), box(Vector3(1, 1, 1)));
	// The core lies inside the robot and is on all layers. As a child it goes with the robot and
	// must not be what the ray finds.
	core->set_collision_layer(UINT32_MAX);
	core->reparent(robot);
	CSGBox3D *block = add<CSGBox3D>("Block");
	block->set_position(Vector3(6, 0, 0));
	block->set_use_collision(true);
	StaticBody3D *wall = solid<StaticBody3D>("Wall", Vector3(9, 0, 0), box(Vector3(1, 1, 1)));
	run(0.1);
	// All three actions run in one state, before the queued nodes are really deleted. The ray
	// along x meets the robot at 3, the block at 6 and the wall at 9, so the first two must have
	// lost their collision already.
	play(Array::make(make("SCQueueFreeAction", {{"node_path", robot->get_path()}}),
				 make("SCQueueFreeAction", {{"node_path", block->get_path()}}), make("SCRaycastAction", along)),
			{{"seen", Variant()}}, add<Node3D>("Gun"));
	EXPECT_EQ(value("seen"), Variant(wall));
}

TEST_F(MadeAndRemovedTest, WhoGetsOutOfWhatVanishesIsThereAgain) {
	StaticBody2D *car = solid<StaticBody2D>("Car", Vector2(), rectangle(20, 20));
	Node *seat = add("Seat", car);
	StaticBody2D *driver = solid<StaticBody2D>("Driver", Vector2(), rectangle(10, 10));
	TileMapLayer *cargo = add<TileMapLayer>("Cargo", car);
	// Five and not the default of 1, so the check at the end tells a restored layer from one that
	// was merely reset.
	driver->set_collision_layer(5);
	driver->reparent(seat);
	const auto gets_out = [&](const Node *p_who) {
		return make("SCReparentAction", {{"node_path", p_who->get_path()}, {"new_parent_path", root->get_path()}});
	};
	// The car is given up first and both passengers leave in the same frame. What was switched off
	// in them along with the car has to be switched on again. The driver sits a level deeper,
	// below a plain node.
	play(Array::make(make("SCQueueFreeAction", {{"node_path", car->get_path()}}), gets_out(driver), gets_out(cargo)));
	run(0.1);
	EXPECT_EQ(driver->get_collision_layer(), 5u);
	EXPECT_TRUE(cargo->is_collision_enabled());
}

// It is told in the middle of that, when the parent of both takes no child.
TEST_F(MadeAndRemovedTest, APlateThatACrateVanishesFromMayPutSomethingThere) {
	constexpr int EXITED = 1;
	// Three ways to hear of it: an action for collisions, an action for signals, and none at all,
	// where the transition is named after the signal itself.
	const Ref<Resource> hears[] = {make("SCEventOnCollisionAction", {{"event_name", "free"}, {"when", EXITED}}),
			make("SCEventOnSignalAction",
					{{"node_path", ".."}, {"signal_name", "body_exited"}, {"event_name", "free"}}),
			Ref<Resource>()};
	for (const Ref<Resource> &each : hears) {
		Node *coin = add<Node2D>("Coin");
		coin->add_to_group("coins");
		Area2D *plate = solid<Area2D>("Plate", Vector2(), rectangle(50, 50));
		StaticBody2D *crate = solid<StaticBody2D>("Crate", Vector2(), rectangle(20, 20));
		play_states(Array::make(state("Waits", each.is_valid() ? Array::make(each) : Array(),
										Array::make(transition(each.is_valid() ? "free" : "body_exited", "Gives"))),
							state("Gives", Array::make(make("SCDuplicateAction", {{"node_path", coin->get_path()}})))),
				{}, plate);
		// The crate has to be noticed on the plate first, since without having entered it can't
		// leave.
		run(0.1);
		crate->queue_free();
		run(0.1);
		// The coin and exactly one copy, which keeps the coin's group.
		EXPECT_EQ(count("coins"), 2);
		memdelete(plate);
		root->get_tree()->call_group("coins", "free");
	}
}

TEST_F(MadeAndRemovedTest, WhoIsToldToGetOutIsntRemovedWithHisCar) {
	constexpr int A_GROUP = 1;
	Node *car = add("Car"), *rider = add("Rider", car);
	car->add_to_group("cars");
	rider->add_to_group("riders");
	// This machine sits on the rider, so the reparenting without a node path moves the rider
	// himself, away from the car.
	play_states(
			Array::make(state("Sits", Array(), Array::make(transition("out", "GetsOut"))),
					state("GetsOut", Array::make(make("SCReparentAction", {{"new_parent_path", root->get_path()}})))),
			{}, rider);
	// A Wait ends after all that the frame has put off.
	play_states(
			Array::make(state("Drives", Array::make(make("SCWaitAction", {{"seconds", 0.05}})),
								Array::make(transition("FINISHED", "Burns"))),
					state("Burns",
							Array::make(make("SCSendEventAction",
												{{"event_name", "out"}, {"reach", A_GROUP}, {"to_group", "riders"}}),
									make("SCQueueFreeAction")))),
			{}, car);
	run(0.2);
	EXPECT_EQ(count("cars"), 0);
	// The car's event and its removal follow each other in one state. The rider must be out before
	// the car is deleted, or he would be deleted as its child.
	EXPECT_EQ(count("riders"), 1);
}

TEST_F(MadeAndRemovedTest, NobodyRemovesTheRootWindow) {
	// Played without a target, the machine sits right under the root window, which is then the
	// node that each of these three would remove.
	for (const Ref<Resource> &removes : {make("SCQueueFreeAction"), make("SCCallMethodAction", {{"method", "free"}}),
				 make("SCCallMethodAction", {{"method", "queue_free"}})}) {
		warnings.clear();
		play(Array::make(removes));
		EXPECT_EQ(warnings.size(), 1u);
		// Stops the test at once, because going on with a root that is about to be deleted would
		// take the whole tree along.
		ASSERT_FALSE(root->is_queued_for_deletion());
		memdelete(machine);
	}
}

TEST_F(MadeAndRemovedTest, ANodeMayBeFreedWhileItIsAdded) {
	Node *door = loose("Door");
	new_machine({{"template",
			design(Array::make(state("Gone", Array::make(make("SCCallMethodAction", {{"method", "free"}})))))}});
	door->add_child(machine);
	// Adding the door starts its machine, whose first state frees the door while this call is
	// still at work. The deletion has to wait until the door is in.
	root->add_child(door);
	run(2 * FRAME);
	EXPECT_EQ(count("Door"), 0);
}

TEST_F(MadeAndRemovedTest, WhatComesBelowSomebodyWhoLeavesGoesWithThem) {
	Node *player = add("Player");
	// The id and not the pointer, because the ghost is expected to be gone and an id can still be
	// looked up then.
	uint64_t child = 0;
	player->connect("tree_exiting", doing([&] {
		Node *ghost = loose("Ghost");
		child = ghost->get_instance_id();
		add_child_when_free(player, ghost);
	}));
	player->queue_free();
	run(2 * FRAME);
	// Without this, the last check would also pass if the signal had never come and the id had
	// stayed 0.
	EXPECT_NE(child, 0u);
	EXPECT_FALSE(ObjectDB::get_instance(child));
}

TEST_F(MadeAndRemovedTest, WhatComesBelowSomebodyWhoIsTakenOutStaysWithThem) {
	Node *player = add("Player");
	const NodePath path("/root/Player");
	play_states(Array::make(
			state("Watch",
					Array::make(make("SCEventOnSignalAction",
							{{"node_path", path}, {"signal_name", "tree_exiting"}, {"event_name", "left"}})),
					Array::make(transition("left", "Mourn"))),
			state("Mourn",
					Array::make(make(
							"SCAddNodeAction", {{"type", "Node2D"}, {"node_name", "Ghost"}, {"parent_path", path}})))));
	// The player is taken out but not deleted, in contrast to the test above. The machine isn't
	// under the player, so it stays in the tree and hears of it.
	root->remove_child(player);
	run(2 * FRAME);
	const Node *ghost = player->get_node_or_null("Ghost");
	ASSERT_TRUE(ghost);
	EXPECT_FALSE(ghost->is_inside_tree());
	// Outside the tree nobody else deletes the player. The ghost goes along as a child.
	memdelete(player);
}

TEST_F(MadeAndRemovedTest, AGroupGoesButNotTheMachineItself) {
	Node *boss = add("Boss");
	boss->add_to_group("enemies");
	for (int i = 0; i < 3; i++) {
		Node *minion = loose("Minion");
		minion->add_to_group("enemies");
		root->add_child(minion);
	}
	const Ref<Resource> remove = make("SCQueueFreeAction", {{"group", "enemies"}, {"delay", 0.5}});
	play(Array::make(remove), {}, boss);
	// The boss and the machine under him are both in the group that is removed. Both have to stay,
	// as removing the boss would take the machine along.
	machine->add_to_group("enemies");
	tree->set_pause(true);
	// A second of pause is longer than the delay of 0.5, so the minions still being there shows
	// that the delay doesn't count in a pause.
	run(1);
	EXPECT_EQ(count("Minion"), 3);
	tree->set_pause(false);
	run(0.6);
	EXPECT_EQ(count("Minion"), 0);
	EXPECT_EQ(boss->get_parent(), root);

	// A machine that runs through the pause goes on counting. Its own node goes, too, when that is what is asked.
	boss->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	play(Array::make(make("SCQueueFreeAction", {{"delay", 0.5}})), {}, boss);
	tree->set_pause(true);
	run(0.6);
	EXPECT_FALSE(root->has_node(NodePath("Boss")));
}

TEST_F(MadeAndRemovedTest, ACopyOfACreatureInItsPlaceHurlsNobodyAway) {
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box(Vector3(40, 1, 40)));
	CharacterBody3D *slime = solid<CharacterBody3D>("Slime", Vector3(0, 1, 0), round<CapsuleShape3D>(0.5f, 2));
	slime->add_to_group("slimes", true);
	// Without an offset the copy stands exactly inside the original. Two solid characters in one
	// place would push each other away as soon as they move.
	play(Array::make(make("SCDuplicateAction", {{"node_path", slime->get_path()}})));
	const Array slimes = tree->get_nodes_in_group("slimes");
	ASSERT_EQ(slimes.size(), 2);
	for (const Variant &each : slimes) {
		play(Array::make(make("SCMoveCharacterAction", {{"direction", Vector2(0, 1)}})), {},
				Object::cast_to<Node>(each));
	}
	run(2);
	for (const Variant &each : slimes) {
		// Walking along z from (0, 1, 0), each should be about 10 further after 2 seconds. The
		// margin of 2 leaves room for getting up to speed, but not for being thrown aside.
		EXPECT_LT(Object::cast_to<Node3D>(each)->get_position().distance_to(Vector3(0, 1, 10)), 2);
	}
}

TEST_F(MadeAndRemovedTest, AMachineOutsideOfTheTreeDoesWhatItCan) {
	Node *box = loose("Box");
	Node *lid = loose("Lid");
	box->add_child(lid);
	// The box is in no tree, so groups, timers and the current scene can't be reached from here.
	// Each action has to cope with that without failing.
	new_machine({{"states",
			Array::make(state("Working",
					Array::make(make("SCQueueFreeAction", {{"group", "enemies"}}),
							make("SCQueueFreeAction", {{"node_path", NodePath("../Lid")}, {"delay", 1}}),
							make("SCInstantiateAction", {{"scene", scene("Orb")}}),
							make("SCDuplicateAction", {{"node_path", NodePath("../Lid")}}))))}});
	machine->set("initial_state", Array(machine->get("states"))[0]);
	box->add_child(machine);
	// A node outside the tree isn't told that it is ready, so the machine has to be started by
	// hand.
	machine->call("start");
	idle();
	// The lid and the machine make two; the four actions together end with three.
	EXPECT_EQ(box->get_child_count(), 3);
	memdelete(box);
}
