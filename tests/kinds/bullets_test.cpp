// Bullets: the patterns in which they are fired, how they fly, and what they hit.
#include "bodies_stage.h"
#include "kind_stage.h"
#include "packing.h"

#include "sc_machine_base.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_wav.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

#include <algorithm>
#include <cmath>

using namespace stage;

namespace {

// Values of the "aim" setting. Tests that leave it out expect the shot to go where the shooter
// itself faces, which comes out as 0 for an unturned 2D node.
constexpr int AT_A_NODE = 1, ALONG_A_DIRECTION = 2, AN_ANGLE = 3;

// Fires real bullet patterns from a node and reads the results off the tree. fire() starts a
// machine on the shooter, the bullets are found again through their group, and person() sets up
// targets whose machines record the events that reach them.
class BulletsTest : public WithBodies<KindStage> {
protected:
	// Builds a one-shape bullet scene in 2D or 3D from the same code, so that a pattern can be
	// tried in both with equal expectations.
	template <typename Area, typename Holder, typename Shape>
	static Ref<PackedScene> bullet(const Ref<Shape> &p_shape) {
		Area *top = memnew(Area);
		top->set_name("Bullet");
		// The second argument makes the group persistent, so it is stored in the packed scene and
		// an instance joins it by itself. Without it, in_the_air() would find nothing.
		top->add_to_group("bullets", true);
		Holder *holder = memnew(Holder);
		holder->set_shape(p_shape);
		top->add_child(holder);
		return packed(top);
	}
	// Made anew for each test, since the test framework builds a new fixture object every time.
	// Sizes are in pixels here and in 3D units below.
	const Ref<PackedScene> flat = bullet<Area2D, CollisionShape2D>(circle(2));
	const Ref<PackedScene> deep = bullet<Area3D, CollisionShape3D>(round<SphereShape3D>(0.05f));

	// The tree lists a group in scene order, so bullets under one parent come back in the order in
	// which they joined it. Tests rely on this when they take element 0 or compare whole lists of
	// angles.
	Array in_the_air() { return tree->get_nodes_in_group("bullets"); }
	/// A machine on the shooter that fires with these settings.
	void fire(Node *p_shooter, const Ref<PackedScene> &p_scene, Settings p_more) {
		// The defaults go in front, so a test's own entry for the same name, such as a hits_group
		// of "bullets", comes after them.
		p_more.insert(p_more.begin(), {{"scene", p_scene}, {"hits_group", "targets"}});
		play(Array::make(make("SCBulletPatternAction", p_more)), {}, p_shooter);
	}
	/// The angles at which the bullets fly, in degrees, in the order in which they were fired.
	std::vector<int> angles() {
		// The numbers are tenths of a degree, rounded to whole ones: 22.5° becomes 225. Half steps
		// can so be compared exactly.
		std::vector<int> all;
		const Array bullets = in_the_air();
		for (int64_t i = 0; i < bullets.size(); i++) {
			const Node *node = Object::cast_to<Node>(bullets[i]);
			if (const Node2D *in_2d = Object::cast_to<Node2D>(node)) {
				all.push_back((int)std::lround(in_2d->get_global_rotation_degrees() * 10));
			} else {
				// A 3D node faces along its negative Z axis. Taking z as the second coordinate
				// makes +X 0 and +Z 900, which matches 2D, where positive angles turn downward.
				// Height plays no part in the result.
				const Vector3 ahead = -Object::cast_to<Node3D>(node)->get_global_basis().get_column(2);
				all.push_back((int)std::lround(std::atan2(ahead.z, ahead.x) * 1800 / std::numbers::pi));
			}
		}
		return all;
	}
	// Needs a machine that still exists, so call it after a fire(). The pointer is not reset here,
	// and a second call in a row would delete the same machine twice.
	void clear() {
		memdelete(machine);
		// The group is asked again in each round because a deleted bullet leaves it at once, while
		// an array fetched beforehand would still list it.
		while (!in_the_air().is_empty()) {
			memdelete(Object::cast_to<Node>(in_the_air()[0]));
		}
	}
	/// A person with a machine that tells what it hears.
	template <typename Body, typename Place, typename Shape>
	Node *person(const char *p_name, const Place &p_place, const Ref<Shape> &p_shape) {
		Node *body = this->template solid<Body>(p_name, p_place, p_shape);
		body->add_to_group("targets");
		play(Array(), {}, body);
		return machine;
	}
};

} // namespace

// ---- What the editor shows ----

TEST_F(BulletsTest, SayWhatTheyDo) {
	const Ref<PackedScene> orb = bullet<Area2D, CollisionShape2D>(circle(2));
	// The path gives the scene its name in the sentence: orb.tscn is shown as "orb". The scene
	// called flat has no path and is shown as "bullets".
	orb->set_path("res://fx/orb.tscn");
	const char *kind = "SCBulletPatternAction";
	// Settings without effect stay out of the sentence: a gap says nothing about a single bullet,
	// and a negative spread is not mentioned. A spread of 360 turns the pattern into "a ring".
	expect_summaries({
			{kind, {}, "Fire a (pick one)"},
			{kind, {{"scene", flat}, {"count", 3}, {"gap", 1}}, "Fire 3 bullets with a gap of 1"},
			{kind, {{"scene", orb}, {"gap", 1}}, "Fire an orb"},
			{kind, {{"scene", orb}, {"count", 8}, {"spread", 360}, {"turn_each_shot", 5}, {"every_seconds", 0.2}},
					"Fire a ring of 8 orb, turning 5° a shot every 0.2 s"},
			{kind, {{"scene", orb}, {"count", 5}, {"spread", 30}, {"aim", AT_A_NODE}},
					"Fire 5 orb across 30° at nothing yet"},
			{kind, {{"scene", orb}, {"count", 5}, {"spread", -30}, {"aim", AN_ANGLE}, {"angle", 90}},
					"Fire 5 orb at 90°"},
	});
	// Some settings appear only once another gives them a meaning. A count of 2 brings spread and
	// gap, the aim brings direction, and a sound brings sound_bus.
	expect_shown({
			{kind, {},
					"scene from_path aim count wobble turn_each_shot speed start_out every_seconds lifetime hits_group "
					"hit_event damage pierce bounces homing sound"},
			{kind, {{"aim", ALONG_A_DIRECTION}, {"count", 2}, {"sound", make("AudioStreamWAV")}},
					"scene from_path aim direction count spread wobble turn_each_shot gap speed start_out "
					"every_seconds "
					"lifetime hits_group hit_event damage pierce bounces homing sound sound_bus"},
	});
}

// Two kinds of complaint are told apart here. The first group stops the shot, so nothing may be in
// the air afterwards, while the second group warns and fires all the same.
TEST_F(BulletsTest, SayWhatTheyLack) {
	const NodePath gun = add<Node2D>("Gun")->get_path();
	// A plain Node at the top has no place in 2D or 3D, so a scene made from it cannot serve as a
	// bullet.
	Node *nothing = memnew(Node);
	nothing->set_name("Nothing");
	const char *kind = "SCBulletPatternAction";
	expect_complaints({
			{kind, {{"from_path", gun}}, "Bullet Pattern on Machine has no bullet scene picked"},
			{kind, {{"scene", flat}, {"count", 0}}, "Bullet Pattern on Machine has a Count of 0"},
			{kind, {{"scene", flat}}, "Bullet Pattern on Machine: From, "},
			{kind, {{"scene", flat}, {"from_path", NodePath("../Nobody")}},
					"Bullet Pattern on Machine: there is no node at From"},
			{kind, {{"scene", packed(nothing)}, {"from_path", gun}, {"hits_group", "x"}},
					"Bullet Pattern on Machine: the bullet scene"},
			{kind, {{"scene", deep}, {"from_path", gun}, {"hits_group", "x"}},
					"Bullet Pattern on Machine fires 3D bullets from Gun, a 2D node"},
	});
	EXPECT_EQ(in_the_air().size(), 0);
	expect_complaints({
			{kind, {{"scene", flat}, {"from_path", gun}},
					"Bullet Pattern on Machine has nothing picked beside Hits Group"},
			{kind, {{"scene", flat}, {"from_path", gun}, {"hits_group", "x"}, {"aim", AT_A_NODE}},
					"Bullet Pattern on Machine aims At A Node, but no Target is picked"},
			{kind, {{"scene", flat}, {"from_path", gun}, {"hits_group", "x"}, {"count", 6}, {"gap", 6}},
					"Bullet Pattern on Machine has a Gap of 6 in a pattern of 6, which would leave nothing to fire, so "
					"5"},
	});
	// One bullet from each of the three rows. The last row asks for a gap of 6 in a pattern of 6,
	// which is cut to 5 and so leaves one to fire.
	EXPECT_EQ(in_the_air().size(), 3);
}

// ---- Patterns ----

TEST_F(BulletsTest, FliesInPatterns) {
	Node2D *hero = add<Node2D>("Hero");
	Node3D *tank = add<Node3D>("Tank");
	// Turned by -90° about Y, the tank's forward axis points along +X. Both shooters then start
	// from 0 and can share one list of expected angles.
	tank->set_rotation_degrees(Vector3(0, -90, 0));
	struct Case {
		Settings settings;
		std::vector<int> angles;
	};
	// Five bullets over 90° lie 22.5° apart, from -45° to 45°. A negative spread runs through the
	// same angles backwards. A spread of 720 counts as one full ring, so four bullets stand 90°
	// apart beginning at 0, and none doubles another. A direction of zero length falls back to 0.
	for (const Case &each : std::initializer_list<Case>{
				 {{{"count", 5}, {"spread", 90}}, {-450, -225, 0, 225, 450}},
				 {{{"count", 3}, {"spread", -60}}, {300, 0, -300}},
				 {{{"count", 1}, {"spread", 90}}, {0}},
				 {{{"count", 4}, {"spread", 720}}, {0, 900, 1800, -900}},
				 {{{"aim", AN_ANGLE}, {"angle", 30}}, {300}},
				 {{{"aim", ALONG_A_DIRECTION}, {"direction", Vector2(0, -1)}}, {-900}},
				 {{{"aim", ALONG_A_DIRECTION}, {"direction", Vector2()}}, {0}},
		 }) {
		for (Node *shooter : {(Node *)hero, (Node *)tank}) {
			fire(shooter, shooter == hero ? flat : deep, each.settings);
			std::vector<int> found = angles();
			// -180° and 180° are the same heading, and rounding may yield either, so both are
			// brought to one sign before comparing.
			std::replace(found.begin(), found.end(), -1800, 1800);
			EXPECT_EQ(found, each.angles) << (shooter == hero ? "2D" : "3D");
			clear();
		}
	}
	// Mirroring a node by its scale does not turn its shots round. The metadata set below does,
	// even though the scale stays mirrored.
	hero->set_scale(Vector2(-1, 1));
	fire(hero, flat, {});
	EXPECT_EQ(angles(), std::vector({0}));
	clear();
	hero->set_meta("tallowmere_faces_left", true);
	fire(hero, flat, {});
	EXPECT_EQ(std::abs(angles()[0]), 1800);
	clear();

	Node3D *player = add<Node3D>("Player");
	player->set_position(Vector3(1, 7, 9));
	tank->set_position(Vector3(1, 2, 3));
	// The player stands 5 higher and 6 further along Z. The shot goes level all the same: it
	// starts 2 ahead of the tank at the tank's own height, at (1, 2, 5).
	fire(tank, deep, {{"aim", AT_A_NODE}, {"target_path", player->get_path()}, {"start_out", 2}});
	EXPECT_EQ(angles(), std::vector({900}));
	EXPECT_LT(Object::cast_to<Node3D>(in_the_air()[0])->get_position().distance_to(Vector3(1, 2, 5)), 0.001f);
}

TEST_F(BulletsTest, FliesWhereThePictureLooksAndWhereAGunIsAimed) {
	// Values for two different settings: the first for "how" of the flip action, the second for
	// "face" of the look-at action.
	constexpr int FACE_A_DIRECTION = 1, A_PLACE = 2;
	Node2D *hero = add<Node2D>("Hero"), *gun = memnew(Node2D);
	hero->add_child(memnew(Sprite2D));
	hero->add_child(gun);
	// Dropping the sign folds -1800 into 1800, so the result tells left from right but not up from
	// down.
	const auto shot_angle = [&](Node *from) {
		fire(from, flat, {});
		const int angle = std::abs(angles()[0]);
		clear();
		return angle;
	};
	play(Array::make(make("SCFlipSpriteAction", {{"how", FACE_A_DIRECTION}, {"direction_variable", "way"}})),
			{{"way", Vector2(-1, 0)}}, hero);
	run(0.05);
	EXPECT_EQ(shot_angle(hero), 1800);
	// The gun has not been turned itself and takes over the side to which its parent's picture
	// looks.
	EXPECT_EQ(shot_angle(gun), 1800);
	// Once the gun is aimed by its own action, that aim decides. Whether the hero is marked as
	// facing left must make no difference, so both cases run with the gun aimed to either side.
	for (const bool is_turned_himself : {false, true}) {
		if (is_turned_himself) {
			hero->set_meta("tallowmere_faces_left", true);
		}
		for (const float x : {-100.0f, 100.0f}) {
			play(Array::make(make("SCLookAtAction", {{"face", A_PLACE}, {"place", Vector2(x, 0)}})), {}, gun);
			run(0.05);
			EXPECT_EQ(shot_angle(gun), x < 0 ? 1800 : 0) << is_turned_himself;
		}
	}
}

TEST_F(BulletsTest, ASpiralTurnsAndAWallHasAGap) {
	Node2D *hero = add<Node2D>("Hero");
	fire(hero, flat, {{"turn_each_shot", 10}, {"every_seconds", 0.5}});
	// Shots come at 0, 0.5 and 1.0 s, each 10° further on. The fourth would be due at 1.5 s.
	run(1.2);
	EXPECT_EQ(angles(), std::vector({0, 100, 200}));
	clear();
	// Repeated because the place of the gap may differ from volley to volley, and it may also lie
	// at either end.
	for (int i = 0; i < 20; i++) {
		fire(hero, flat, {{"count", 6}, {"spread", 50}, {"gap", 2}});
		std::vector<int> found = angles();
		ASSERT_EQ(found.size(), 4u);
		// What is left out lies side by side, wherever it is.
		int jumps = 0;
		// Six bullets over 50° stand at -250, -150 and so on up to 250. The two values added here
		// lie one step outside, so a gap at the edge shows up as well. Two neighbours missing
		// leave one jump of 300, such as from -150 to 150, or from -350 to -50.
		found.insert(found.begin(), -350);
		found.push_back(350);
		for (size_t k = 1; k < found.size(); k++) {
			jumps += found[k] - found[k - 1] == 300;
		}
		EXPECT_EQ(jumps, 1);
		clear();
	}
}

// ---- Flight ----

TEST_F(BulletsTest, TheFastestHitsThinThingsAtAnyTickRateAndNeverItsShooter) {
	// The distance covered in one tick changes twelvefold between these rates, so a hit must not
	// depend on where a step happens to end.
	for (const int rate : {20, 60, 240}) {
		Engine::get_singleton()->set_physics_ticks_per_second(rate);
		CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(), round<CapsuleShape3D>(0.4f, 1.8f));
		hero->set_rotation_degrees(Vector3(0, -90, 0));
		// The shooter belongs to the group that his own bullets hit, so that staying unhurt can't
		// be put down to his not being a target.
		hero->add_to_group("targets");
		// A trigger on the way stops nothing.
		solid<Area3D>("Water", Vector3(5, 0, 0), box(Vector3(2, 2, 2)));
		std::vector<Node *> people;
		for (int i = 0; i < 4; i++) {
			// The front faces lie at 10.05, 11.75, 13.45 and 15.15, and each box is half a unit
			// deep.
			people.push_back(person<CharacterBody3D>(
					"Person", Vector3(10.3f + 1.7f * (float)i, 0, 0), box(Vector3(0.5f, 2, 2))));
		}
		// Piercing 2 means passing through two people and ending at the third, so the fourth hears
		// nothing.
		fire(hero, deep, {{"pierce", 2}, {"damage", 3}});
		run(0.5);
		EXPECT_EQ(heard(), Words()) << rate;
		for (size_t i = 0; i < people.size(); i++) {
			EXPECT_EQ(heard_by(people[i]), i < 3 ? Words({"HIT: 3.0"}) : Words()) << rate << " " << i;
		}
		// The sender of the event is the one who fired, not the bullet or the machine.
		EXPECT_EQ(SCMachineBase::sender_of("HIT"), hero);
		EXPECT_EQ(in_the_air().size(), 0);
		// Everything goes at once, so the next rate starts with an empty root. The first child is
		// taken each time because the list shrinks with every deletion.
		while (root->get_child_count()) {
			memdelete(root->get_child(0));
		}
	}
}

TEST_F(BulletsTest, WhoHasTheOriginAtTheFeetDoesNotFireIntoTheFloor) {
	solid<StaticBody3D>("Floor", Vector3(0, -0.5f, 0), box(Vector3(40, 1, 40)));
	CharacterBody3D *hero = solid<CharacterBody3D>("Hero", Vector3(), round<CapsuleShape3D>(0.4f, 1.8f));
	// Raises the 1.8 tall capsule by half its height, which puts its foot at the hero's origin.
	// The floor's top lies at 0 as well, so a bullet started at the origin would touch the floor.
	Object::cast_to<Node3D>(hero->get_child(0))->set_position(Vector3(0, 0.9f, 0));
	hero->set_rotation_degrees(Vector3(0, -90, 0));
	Node *enemy = person<CharacterBody3D>("Enemy", Vector3(8, 1, 0), box(Vector3(1, 2, 1)));
	fire(hero, deep, {});
	run(0.5);
	EXPECT_EQ(heard_by(enemy), Words({"HIT: 1.0"}));
}

TEST_F(BulletsTest, ItComesOffAWallAsLightDoes) {
	// The walls' inner faces lie at 100 and -100. With a radius of 2, the bullet's centre turns
	// back at 98 on either side.
	Node2D *hero = add<Node2D>("Hero");
	solid<StaticBody2D>("Floor", Vector2(0, 110), rectangle(2000, 20));
	solid<StaticBody2D>("Ceiling", Vector2(0, -110), rectangle(2000, 20));
	fire(hero, flat, {{"aim", AN_ANGLE}, {"angle", 45}, {"speed", 600}, {"bounces", 2}});
	Node2D *shot = Object::cast_to<Node2D>(in_the_air()[0]);
	// The bullet is freed at the end of this test, so the last check looks up its number instead
	// of touching the pointer.
	const uint64_t id = shot->get_instance_id();
	// The game's first bullet waits for the node that moves them all, which comes at the end of a frame.
	for (int i = 0; i < 1 + 23; i++) {
		physics();
	}
	// 230 pixels on its way, of which it can go 98 down and 98 up again.
	const float along = 230 / std::sqrt(2.0f);
	EXPECT_NEAR(shot->get_position().x, along, 1);
	EXPECT_NEAR(shot->get_position().y, 2 * 98 - along, 1);
	// The engine finds out how a wall stands from the hair by which a bullet is in it.
	EXPECT_NEAR(shot->get_rotation_degrees(), -45, 1);
	// After 47 moving ticks it has come 470 pixels, about 332 of them up or down. The second wall
	// is met at 98 + 196 = 294, so it is heading down again.
	run(0.4);
	EXPECT_NEAR(shot->get_rotation_degrees(), 45, 1);
	// The third wall would come at 490 of the up and down way, and by now 587 would be covered.
	// With both bounces used, it has ended there.
	run(0.6);
	EXPECT_FALSE(ObjectDB::get_instance(id));
}

TEST_F(BulletsTest, ItRestsInAPauseAndEndsWithItsTime) {
	Node2D *hero = add<Node2D>("Hero");
	fire(hero, flat, {});
	const Node2D *shot = Object::cast_to<Node2D>(in_the_air()[0]);
	run(1);
	EXPECT_NEAR(shot->get_position().x, 120, 3);
	tree->set_pause(true);
	// The five seconds in the pause count neither as flight nor as lifetime. Unpaused time adds up
	// to 3.9 s at the check where the bullet is still there and to 4.1 s where it is gone.
	run(5);
	EXPECT_NEAR(shot->get_position().x, 120, 3);
	tree->set_pause(false);
	run(2.9);
	EXPECT_EQ(in_the_air().size(), 1);
	run(0.2);
	EXPECT_EQ(in_the_air().size(), 0);
}

TEST_F(BulletsTest, ItTurnsTowardTheNearestTarget) {
	Node2D *hero = add<Node2D>("Hero");
	// This one is about 141 pixels away and the other 300, so the bullet turns here first. With
	// one pierce left it flies on after the hit, turns round and ends at the second.
	Node *near = person<CharacterBody2D>("Near", Vector2(100, 100), circle(10));
	Node *far = person<CharacterBody2D>("Far", Vector2(-300, 0), circle(10));
	fire(hero, flat, {{"homing", 180}, {"speed", 200}, {"pierce", 1}});
	run(1.5);
	EXPECT_EQ(heard_by(near), Words({"HIT: 1.0"}));
	run(3);
	EXPECT_EQ(heard_by(far), Words({"HIT: 1.0"}));
	EXPECT_EQ(in_the_air().size(), 0);
}

TEST_F(BulletsTest, ALevelThatFiresAHerosGunHitsWhoStandsBeforeIt) {
	Node3D *level = add<Node3D>("Level");
	tree->set_current_scene(level);
	// person() hands back the machine, and its parent is the body wanted here.
	Node *hero = person<CharacterBody3D>("Hero", Vector3(), box(Vector3(1, 2, 1)))->get_parent();
	hero->reparent(level);
	Node3D *gun = add<Node3D>("Gun", hero);
	Node *thief = person<CharacterBody3D>("Thief", Vector3(0, 0, -0.7f), box(Vector3(0.4f, 2, 0.4f)));
	thief->get_parent()->reparent(level);
	// The machine sits on the level, but the shot starts at a gun inside the hero's own body. The
	// hero has to count as the shooter, while the thief, whose box touches the hero's front at
	// -0.5, must still be hit.
	fire(level, deep, {{"from_path", gun->get_path()}});
	run(0.5);
	EXPECT_EQ(heard_by(hero->get_child(1)), Words());
	EXPECT_EQ(heard_by(thief), Words({"HIT: 1.0"}));
}

TEST_F(BulletsTest, BulletsPassEachOtherButForThoseThatAreTheirTargets) {
	Node2D *hero = add<Node2D>("Hero");
	// All forty start together and stay close, so they overlap for the whole flight. After half a
	// second at 120 pixels a second they should be near 60.
	fire(hero, flat, {{"count", 40}});
	run(0.5);
	EXPECT_EQ(in_the_air().size(), 40);
	for (int64_t i = 0; i < 40; i++) {
		EXPECT_NEAR(Object::cast_to<Node2D>(in_the_air()[i])->get_position().x, 60, 3);
	}
	// A defence shoots them down, and its own shots pass each other.
	Node2D *tower = add<Node2D>("Tower");
	tower->set_position(Vector2(300, 0));
	const Ref<PackedScene> shell = bullet<Area2D, CollisionShape2D>(circle(3));
	// The shells come from bullet() and so are in the "bullets" group too, which makes them
	// members of the very group they hit.
	fire(tower, shell, {{"count", 3}, {"aim", AN_ANGLE}, {"angle", 180}, {"hits_group", "bullets"}, {"pierce", 99}});
	Node *victim = Object::cast_to<Node>(in_the_air()[0]);
	// An empty machine on the hero's first bullet records whether something hits it. The two sides
	// close at 240 pixels a second over the 240 pixels between them, so 1.5 s is enough for them
	// to meet.
	play(Array(), {}, victim);
	run(1.5);
	EXPECT_FALSE(heard().empty());
}

TEST_F(BulletsTest, AHurtBoxTakesTheHitOnce) {
	Node2D *hero = add<Node2D>("Hero");
	CharacterBody2D *enemy = solid<CharacterBody2D>("Enemy", Vector2(100, 0), circle(10));
	enemy->add_to_group("targets");
	Area2D *hurt_box = solid<Area2D>("HurtBox", Vector2(), circle(15));
	hurt_box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	// Passing false keeps the local position of zero, which moves the box onto the enemy. Keeping
	// the global place would leave it at the origin, where the shot starts.
	hurt_box->reparent(enemy, false);
	Node *of_enemy = play(Array(), {{"health", 10}}, enemy);
	fire(hero, flat, {{"damage", 4}, {"speed", 400}, {"pierce", 5}});
	run(0.5);
	// The bullet crosses the hurt box and then the body, and with five pierces it could count
	// twice. Health falls once, from 10 to 6.
	EXPECT_EQ(of_enemy->call("get_value", "health", Variant()), Variant(6));
	EXPECT_EQ(heard_by(of_enemy), Words({"HURT: 4.0"}));
}

TEST_F(BulletsTest, AnythingMayGoWhileTheyAreFiredAndHit) {
	// Hits free the hit one, the machine and the other bullets, and fire again.
	Node2D *hero = add<Node2D>("Hero");
	Node *victim = person<CharacterBody2D>("Victim", Vector2(50, 0), circle(10));
	int hits = 0;
	victim->connect("event_sent", doing([&] {
		// The first two hits start another volley from inside the signal, while the hit that sent
		// it is still being dealt with.
		if (++hits < 3) {
			fire(hero, flat, {{"speed", 600}});
			return;
		}
		const Array bullets = in_the_air();
		for (int64_t i = 0; i < bullets.size(); i++) {
			// queue_free() leaves the nodes in place until the frame ends, so a further hit in the
			// same frame can run through this branch again.
			Object::cast_to<Node>(bullets[i])->queue_free();
		}
		hero->queue_free();
		victim->get_parent()->queue_free();
	}));
	fire(hero, flat, {{"speed", 600}, {"count", 3}, {"spread", 5}, {"pierce", 1}});
	run(1);
	EXPECT_GE(hits, 3);
	EXPECT_EQ(in_the_air().size(), 0);

	// From goes with the first bullet that joins.
	Node2D *gun = add<Node2D>("Gun");
	// Bullets join the root, and this signal reports direct children alone, so the machine placed
	// under the gun does not set it off. The rest of the volley must still come out although its
	// starting point is about to go.
	root->connect("child_entered_tree", doing([&] { gun->queue_free(); }), Object::CONNECT_ONE_SHOT);
	fire(gun, flat, {{"count", 4}, {"spread", 360}});
	EXPECT_EQ(in_the_air().size(), 4);
	run(0.1);
}

TEST_F(BulletsTest, WhoWasJustHitIsSafeFromTheBulletsOfWhoIsGone) {
	CharacterBody2D *foe = solid<CharacterBody2D>("Foe", Vector2(), circle(10)),
					*hero = solid<CharacterBody2D>("Hero", Vector2(80, 0), circle(10));
	hero->add_to_group("targets");
	Node *box = add("HurtBox", hero);
	box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
	fire(foe, flat, {{"speed", 400}, {"damage", 99}});
	// The shooter goes after the bullet has left and before it arrives. His machine goes with him,
	// and the play() below sets a new current one.
	memdelete(foe);
	play(Array(), {{"health", 3}}, hero);
	// This hit takes health from 3 to 2. The 99 from the bullet comes within the next 0.3 s and
	// must be ignored, though the bullet is used up.
	box->call("take_hit", 1.0);
	run(0.3);
	EXPECT_EQ(in_the_air().size(), 0);
	EXPECT_EQ(value("health"), Variant(2));
}

TEST_F(BulletsTest, ASceneMayBeginWithAShot) {
	Node2D *level = memnew(Node2D);
	new_machine({{"states",
			Array::make(state(
					"First", Array::make(make("SCBulletPatternAction", {{"scene", flat}, {"hits_group", "x"}}))))}});
	// The first state is read back from the machine, so that it is the very object that the
	// machine's list holds.
	machine->set("initial_state", Array(machine->get("states"))[0]);
	level->add_child(machine);
	// The machine comes into the tree together with its level, so its first state fires while the
	// scene is still being changed. The bullet must end up under the new level.
	tree->change_scene_to_node(level);
	run(0.1);
	ASSERT_EQ(in_the_air().size(), 1);
	EXPECT_EQ(Object::cast_to<Node>(in_the_air()[0])->get_parent(), level);
	EXPECT_GT(Object::cast_to<Node2D>(in_the_air()[0])->get_position().x, 5);

	// One that is taken back on its way there never arrives.
	const Ref<Script> bullets =
			ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/tallowmere_bullets.gd");
	// Taken back before a frame has passed, so the bullet is freed while its joining the level is
	// still to come.
	const Variant odd = bullets->call("fire", deep, level, Vector2(), 0.0, Dictionary());
	bullets->call("remove", odd);
	EXPECT_FALSE(odd.get_validated_object());
}

// ---- Sound ----

TEST_F(BulletsTest, ARoomThatFiresIsNoLouderThanAFew) {
	const Ref<AudioStreamWAV> bang = make("AudioStreamWAV");
	PackedByteArray data;
	// By default, such a stream plays one byte per sample at 44100 samples a second, so this is
	// one second of sound.
	data.resize(44100);
	bang->set_data(data);
	// The last argument includes nodes without an owner, which is what players made by code at run
	// time are.
	const auto sounds = [&] { return (int)root->find_children("*", "AudioStreamPlayer", true, false).size(); };
	// Twenty shooters fire in one frame, and three players are expected for all of them. A further
	// shot right after adds none, and two seconds later the players have been removed.
	for (int i = 0; i < 20; i++) {
		fire(add<Node2D>("Hero"), flat, {{"sound", bang}, {"count", 3}});
	}
	idle();
	EXPECT_EQ(sounds(), 3);
	fire(add<Node2D>("Hero"), flat, {{"sound", bang}});
	idle();
	EXPECT_EQ(sounds(), 3);
	run(2);
	EXPECT_EQ(sounds(), 0);
}
