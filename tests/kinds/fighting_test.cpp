// Attack, with the Hit Box that it swings, and Heal and Hurt.
#include "creature_stage.h"

#include "sc_machine_base.h"
#include "world/facing.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/world_boundary_shape2d.hpp>

using namespace stage;

namespace {

// fighter() builds a body with a Hurt Box and a health of 10, and attacker() turns such a body
// into one who strikes. Distances are given in metres and stretched by the World, so one test can
// run in flat and deep games. play() and play_states() make their new machine the one called
// machine, so a test that makes a foe after the attacker has to keep the attacker's machine in a
// variable first.
class FightingTest : public CreatureStage {
protected:
	static Ref<Script> script(const char *p_name) {
		return ResourceLoader::get_singleton()->load(vformat("res://addons/tallowmere/runtime/%s.gd", p_name));
	}
	/// A body that can be hurt, with a machine that keeps its health.
	Node *fighter(const World &p_world, double p_right, double p_down = 0, const char *p_name = "Foe") {
		const Variant place = p_world.place(p_right, p_down);
		// A World with more than one unit to the metre is flat and measures in pixels; otherwise
		// it is 3D.
		Node *body = p_world.metre > 1
				? (Node *)solid<CharacterBody2D>(p_name, (Vector2)place, circle((float)(0.3 * p_world.metre)))
				: (Node *)solid<CharacterBody3D>(p_name, (Vector3)place, round<SphereShape3D>(0.3f));
		// Without gravity a body stays where the test puts it, although there is no floor.
		body->set_meta("tallowmere_gravity_scale", 0.0);
		Node *box = memnew(Node);
		box->set_script(script("hurt_box"));
		// The shape is child 0 and the Hurt Box child 1. Several tests fetch them by these
		// numbers, so the order matters.
		body->add_child(box);
		play(Array(), {{"health", 10}}, body);
		return body;
	}
	static int health(const Node *p_body) { return p_body->get_node_or_null("Machine")->call("get_value", "health"); }
	/// One who attacks as soon as he is there, to the right.
	Node *attacker(const World &p_world, const Settings &p_settings = {}, const Settings &p_variables = {}) {
		Node *body = fighter(p_world, 0, 0, "Hero");
		// The machine with the health goes, so that the attacking one can be the body's "Machine".
		// An attacker therefore has no health of his own.
		memdelete(body->get_node_or_null("Machine"));
		if (Node3D *deep = Object::cast_to<Node3D>(body)) {
			// A body in 3D looks along -z, and a quarter turn of -90 degrees around y makes that
			// +x, the right-hand side on which the foes stand.
			deep->set_rotation_degrees(Vector3(0, -90, 0));
		}
		const Ref<Resource> attack = make("SCAttackAction", {{"unarmed_reach", 0.8 * p_world.metre}});
		for (const auto &[name, value] : p_settings) {
			attack->set(name, value);
		}
		// The attack begins as the machine starts. FINISHED or Stop leads to Idle, and Go strikes
		// again from there.
		play_states(Array::make(state("Attacking", Array::make(attack),
										Array::make(transition("FINISHED", "Idle"), transition("Stop", "Idle"))),
							state("Idle", Array(), Array::make(transition("Go", "Attacking")))),
				p_variables, body);
		return body;
	}
	static Node *box_of(const Node *p_body) {
		// The argument includes internal children, without which a box that was added as one would
		// not be found. It is known by its script and not by its name, as a name may be changed or
		// taken.
		const Array all = p_body->get_children(true);
		for (int64_t i = 0; i < all.size(); i++) {
			if (Node *child = live_node(all[i]); child->get_script() == Variant(script("hit_box"))) {
				return child;
			}
		}
		return nullptr;
	}
	static constexpr World arenas[] = {worlds[0], worlds[1], worlds[2]};
};

constexpr CreatureStage::World FightingTest::arenas[];

// ---- Attack ----

TEST_F(FightingTest, WhoStrikesAgainAsHeLeavesLeavesNobodyTicking) {
	Node *hero = fighter(worlds[0], 0, 0, "Hero");
	memdelete(hero->get_node_or_null("Machine"));
	// The state leads back to itself, so "again" ends the attack and begins another within one
	// event.
	const Array again = Array::make(transition("again", "Attacking"));
	Node *attacking =
			play_states(Array::make(state("Attacking", Array::make(make("SCAttackAction")), again)), {}, hero);
	run(0.1);
	// The first to leave is the swing, whose attack ends and begins anew.
	hero->connect("child_exiting_tree", doing([&] { attacking->call("send_event", "again"); }));
	hero->queue_free();
	run(0.1);
}

TEST_F(FightingTest, APunchHitsWhoeverStandsInFrontOnceASwing) {
	for (const World &world : arenas) {
		// Physics steps and drawn frames are set apart on purpose: at 20 ticks and frames of 1/240
		// s, twelve frames pass for one tick. The swing must hit exactly once however they fall.
		for (const int ticks : {20, 60, 240}) {
			for (const double frame : {0.1, 1.0 / 60, 1.0 / 240}) {
				SCOPED_TRACE(std::string(world.name) + " at " + std::to_string(ticks) + " by " + std::to_string(frame));
				set_ticks(ticks);
				Node *foe = fighter(world, 0.9), *behind = fighter(world, -0.9), *far = fighter(world, 1.7);
				// The strength is text and still counts: 1 for the blow and 3 for the arms take 10
				// down to 6. The hero comes last, so machine is his and heard() tells of his Hit.
				Node *hero = attacker(world, {{"strength_variable", "arms"}, {"hit_event", "Hit"}}, {{"arms", "3"}});
				for (double time = 0; time < 0.6; time += frame) {
					engine::iterate(frame);
				}
				EXPECT_EQ(health(foe), 6);
				EXPECT_EQ(health(behind), 10);
				EXPECT_EQ(health(far), 10);
				EXPECT_EQ(heard(), Words({"Hit: " + std::string(Variant(foe).stringify().utf8().get_data())}));
				EXPECT_EQ(machine->get("current_state").stringify(), "Idle");
				EXPECT_FALSE(box_of(hero)->get("on"));
				for (Node *node : {foe, behind, far, hero}) {
					memdelete(node);
				}
			}
		}
	}
}

TEST_F(FightingTest, TheHalvesOfASlimeOutliveTheBlowThatSplitsIt) {
	for (const World &world : arenas) {
		SCOPED_TRACE(world.name);
		// The hero's machine is kept here, because making the half below points machine at the
		// half's.
		Node *slime = fighter(world, 0.9), *hero = attacker(world), *attacking = machine;
		run(0.05);
		EXPECT_EQ(health(slime), 9);
		// The half appears in the same place while the swing is still going. It must come through
		// that swing unhurt, and only the next Go may hit it.
		Node *half = fighter(world, 0.9);
		run(0.5);
		EXPECT_EQ(health(half), 10);
		attacking->call("send_event", "Go");
		run(0.1);
		EXPECT_EQ(health(half), 9);
		for (Node *node : {slime, half, hero}) {
			memdelete(node);
		}
	}
}

TEST_F(FightingTest, HisOwnShotSparesHimAndEnemiesThatAppearAroundHimDoNot) {
	Node *hero = fighter(worlds[1], 0, 0, "Hero");
	// All three carry the mark of having been made by the hero. The first two are mere things and
	// spare him; the wolf is a fighter with a machine of its own and hurts him. It comes last, so
	// the health is still 10 for the other two.
	for (Node *striker :
			{(Node *)add<Node2D>("Shot"), (Node *)add<CharacterBody2D>("Arrow"), fighter(worlds[1], 0, 0, "Wolf")}) {
		striker->set_meta("tallowmere_made_by", hero);
		Node *box = memnew(Node);
		box->set_script(script("hit_box"));
		box->set("on", true);
		striker->add_child(box);
		live(0.1);
		EXPECT_EQ(health(hero), striker->get_name() == StringName("Wolf") ? 9 : 10);
	}
}

TEST_F(FightingTest, WhatHeThrowsSparesHimUntilItIsClearOfHim) {
	constexpr int PICK_UP = 0, THROW = 2;
	const struct {
		const char *what;
		Vector3 flight;
		double goes_off_after;
		int left;
	} cases[] = {{"a ball", Vector3(400, 0, 0), 0, 10}, {"a slow ball", Vector3(60, 0, 0), 0, 10},
			{"a bomb at his feet", Vector3(), 0.5, 9}};
	for (const auto &[what, flight, goes_off_after, left] : cases) {
		Node *hero = fighter(worlds[1], 0, 0, "Hero");
		RigidBody2D *ball = solid<RigidBody2D>("Ball", Vector2(20, 0), circle(6));
		ball->set_gravity_scale(0);
		Node *box = add("HitBox", ball);
		box->set_script(script("hit_box"));
		box->set("size", 10.0);
		box->set("on", false);
		// Each call gives him a new machine with one Carry action, so picking up and throwing are
		// two machines that act on the same ball.
		const auto carry = [&](int p_change) {
			play(Array::make(make("SCCarryAction",
						 {{"change", p_change}, {"node_path", NodePath("../../Ball")}, {"throw", flight}})),
					{}, hero);
		};
		carry(PICK_UP);
		live(0.1);
		carry(THROW);
		live(goes_off_after);
		box->set("on", true);
		live(0.4);
		EXPECT_EQ(health(hero), left) << what;
		memdelete(hero);
		memdelete(ball);
	}
	Node *hero = fighter(worlds[1], 0, 0, "Hero");
	CharacterBody2D *ghost = solid<CharacterBody2D>("Ghost", Vector2(), circle(6));
	// A collision exception alone must not spare him: the ghost was never carried, so its box hits
	// as soon as it is on.
	ghost->add_collision_exception_with(hero);
	Node *box = add("HitBox", ghost);
	box->set_script(script("hit_box"));
	box->set("on", true);
	EXPECT_EQ(health(hero), 9) << "others that pass through him don't";
}

TEST_F(FightingTest, ASmallSizeIsMetresInAFlatGame) {
	// 0.5 is taken as half a metre and reaches the foe, while 5 means five pixels and falls short.
	// 16 pixels reach him again, and 0 hits nobody.
	for (const auto &[size, left] : {std::pair{0.5, 9}, {0.0, 10}, {5.0, 10}, {16.0, 9}}) {
		Node *foe = fighter(worlds[1], 0.7);
		Node *spikes = add<Node2D>("Spikes"), *box = memnew(Node);
		box->set_script(script("hit_box"));
		box->set("size", size);
		spikes->add_child(box);
		live(0.1);
		EXPECT_EQ(health(foe), left) << size;
		memdelete(spikes);
		memdelete(foe);
	}
}

TEST_F(FightingTest, WhoHasRunUpToSomebodyHitsHim) {
	for (const World &world : arenas) {
		SCOPED_TRACE(world.name);
		Node *prey = fighter(world, 4), *hero = fighter(world, 0, 0, "Hero");
		const Ref<Resource> chase = suited(world, "SCChaseAction", {{"target_variable", "prey"}});
		const Ref<Resource> attack = make("SCAttackAction", {{"unarmed_reach", 0.8 * world.metre}});
		const Ref<Resource> near = make("SCInRangeCondition", {{"target_variable", "prey"}});
		// The default distance is meant in metres, so it is stretched to the world's unit.
		near->set("closer_than", (double)near->get("closer_than") * world.metre);
		const Ref<Resource> ask = make("SCCheckAction", {{"condition", near}, {"true_event", "Near"}, {"run_mode", 1}});
		// He may strike on the chase's own Reached or on the check's Near. Either way the place
		// where he stops must be near enough for the blow to land.
		for (const char *cue : {"Reached", "Near"}) {
			const int before = health(prey);
			play_states(Array::make(state("Chasing", Array::make(chase, ask), Array::make(transition(cue, "Striking"))),
								state("Striking", Array::make(attack), Array::make(transition("FINISHED", "Chasing")))),
					{{"prey", prey}}, hero);
			live(3);
			// In three seconds he can strike more than once, so only a loss is asked for and no
			// exact number.
			EXPECT_LT(health(prey), before) << cue;
			memdelete(machine);
			// He goes back to the start, so the second cue also begins with a run.
			set_node_position(hero, world.place(0));
		}
		memdelete(prey);
		memdelete(hero);
	}
}

TEST_F(FightingTest, WhoIsWideReachesPastHisOwnBody) {
	for (const World &world : arenas) {
		SCOPED_TRACE(world.name);
		Node *boss = attacker(world), *striking = machine;
		// The attack that began with the machine has to be over first, since Go only leads on from
		// Idle.
		live(0.5);
		const bool is_flat = world.metre > 1;
		boss->get_child(0)->set(
				"shape", is_flat ? Variant(circle((float)(1.5 * world.metre))) : Variant(round<SphereShape3D>(1.5f)));
		// The boss now has a radius of 1.5 m and the foe's near side is at 2.2 - 0.3 = 1.9 m. A
		// reach of 0.8 counted from his middle would end inside his own body; counted from his
		// edge it comes to 2.3.
		Node *foe = fighter(world, 2.2);
		live(0.1);
		striking->call("send_event", "Go");
		// No time passes after Go, so the blow has to land as the attack begins.
		EXPECT_EQ(health(foe), 9);
		memdelete(foe);
		memdelete(boss);
	}
}

TEST_F(FightingTest, WhoAimsHitsWhoStandsAtHisFeetOrBelowAStep) {
	const struct {
		// The giant is 5 m wide, so his side is at 2.5 m; the foe's middle is at 2.85, which
		// leaves a gap of 0.05 m, but 2.7 m below the giant's middle. The orc's feet are 0.625 m
		// down and his foe's middle 0.85. In both cases the blow has to reach down as well as
		// sideways.
		const char *who;
		Vector2 size, foe;
	} cases[] = {{"a giant", Vector2(5, 7), Vector2(2.85f, 2.7f)},
			{"an orc above a step", Vector2(0.75f, 1.25f), Vector2(1.3f, 0.85f)}};
	for (const World &world : {worlds[0], worlds[2]}) {
		for (const auto &[who, size, place] : cases) {
			Node *striker = attacker(world, {{"aim_at_variable", "foe"}}, {{"foe", Variant()}}), *striking = machine;
			live(0.5);
			const bool is_flat = world.metre > 1;
			const Vector2 there = place * (float)world.metre, large = size * (float)world.metre;
			striker->set_meta("tallowmere_side_on", is_flat);
			striker->get_child(0)->set(
					"shape", is_flat ? Variant(rectangle(large.x, large.y)) : Variant(box({size.x, size.y, size.x})));
			Node *foe = fighter(world, place.x);
			// The y in the table points down as in 2D, so it changes its sign in 3D.
			set_node_position(foe, is_flat ? Variant(there) : Variant(Vector3(place.x, -place.y, 0)));
			striking->call("set_value", "foe", foe);
			live(0.1);
			striking->call("send_event", "Go");
			EXPECT_EQ(health(foe), 9) << who << " " << world.name;
			memdelete(foe);
			memdelete(striker);
		}
	}
}

TEST_F(FightingTest, ASentryWhoNeverWalkedStaysUprightAsHeStrikes) {
	Node *sentry = attacker(worlds[0], {{"aim_at_variable", "foe"}}, {{"foe", Variant()}}), *striking = machine;
	live(0.5);
	Node *foe = fighter(worlds[0], -1.2, 0.4);
	// Here the mark for a game seen from the side is on the foe alone. The sentry must still
	// strike to the left and a little down without tilting his body.
	foe->set_meta("tallowmere_side_on", true);
	striking->call("set_value", "foe", foe);
	live(0.1);
	striking->call("send_event", "Go");
	EXPECT_EQ(health(foe), 9);
	EXPECT_EQ(sentry->get("rotation"), Variant(0.0));
}

TEST_F(FightingTest, FromAboveWhoIsDrawnUprightStaysSoAndLooksWhereHeStrikes) {
	// With a Flip Sprite action on him the body stays at rotation 0 and the picture turns instead.
	// Without one the body itself turns to the foe.
	for (const bool flips : {true, false}) {
		Node *sentry = attacker(worlds[1], {{"aim_at_variable", "foe"}}, {{"foe", Variant()}}), *striking = machine;
		Sprite2D *picture = memnew(Sprite2D);
		sentry->add_child(picture);
		if (flips) {
			play(Array::make(make("SCFlipSpriteAction")), {}, sentry);
		}
		// The order counts: the second foe stands straight below, where x is 0, so the picture
		// keeps the left it had from the first. Only the third, on the right, turns it back.
		for (const Vector2 &way : {Vector2(-1.2f, 0.5f), Vector2(0, 1.2f), Vector2(1.2f, -0.5f)}) {
			Node *foe = fighter(worlds[1], way.x, way.y);
			striking->call("set_value", "foe", foe);
			live(0.5);
			striking->call("send_event", "Go");
			EXPECT_EQ(health(foe), 9) << way.x;
			EXPECT_EQ(sentry->get("rotation") == Variant(0.0), flips) << way.x;
			EXPECT_EQ(picture->is_flipped_h(), flips && way.x <= 0) << way.x;
			memdelete(foe);
			live(0.5);
		}
		memdelete(sentry);
	}
}

// His velocity is still that of his round.
TEST_F(FightingTest, AGuardWhoBreaksOffHisRoundLooksWhereHeStrikes) {
	for (const World &world : {worlds[0], worlds[1]}) {
		Node *guard = attacker(world, {{"aim_at_variable", "foe"}}, {{"foe", Variant()}}), *striking = machine;
		Sprite2D *picture = memnew(Sprite2D);
		guard->add_child(picture);
		play(Array::make(make("SCFlipSpriteAction")), {}, guard);
		Node *foe = fighter(world, -1, 0);
		striking->call("set_value", "foe", foe);
		play(Array::make(make("SCMoveCharacterAction",
					 {{"direction_variable", "way"}, {"speed", 20.0}, {"falls", false}, {"turn_to_face", false}})),
				{{"way", Vector2(1, 0)}}, guard);
		live(0.5);
		// The velocity is put back after the stop, so it still points right whatever stopping does
		// to it. The foe is on the left, and the blow has to win over the velocity in deciding
		// where the picture looks.
		const Variant velocity = guard->get("velocity");
		machine->call("stop");
		guard->set("velocity", velocity);
		striking->call("send_event", "Go");
		live(0.2);
		EXPECT_TRUE(picture->is_flipped_h()) << world.name;
		machine->call("start");
		live(0.5);
		// Once he walks again, the walk decides again, so the look of the blow must not stick.
		EXPECT_EQ(way_as_it_looks(Object::cast_to<Node2D>(guard), Vector2(1, 0)), Vector2(1, 0)) << world.name;
		memdelete(foe);
		memdelete(guard);
	}
}

// Seen from above, he may look up or down, whatever his picture shows.
TEST_F(FightingTest, WhoseScriptTurnsHisPictureStrikesWhereItLooks) {
	Ref<GDScript> script;
	script.instantiate();
	script->set_source_code(R"(extends CharacterBody2D
var way := Vector2.ZERO
var falls := false
func _physics_process(delta):
	velocity = Vector2(way.x, velocity.y + 900 * delta if falls else way.y)
	move_and_slide()
)");
	ASSERT_EQ(script->reload(), OK);
	const double metre = worlds[0].metre;
	for (const bool falls : {true, false}) {
		// The floor is 0.35 m down and the body's radius 0.3 m, so he drops a little and then
		// stands on it.
		Node *floor = falls
				? solid<StaticBody2D>("Floor", Vector2(0, (float)(0.35 * metre)), memnew(WorldBoundaryShape2D))
				: nullptr;
		Node *hero = attacker(worlds[0]);
		hero->set_script(script);
		// The node was ready before it got this script, so the engine doesn't switch on
		// _physics_process for it by itself.
		hero->set_physics_process(true);
		hero->set("falls", falls);
		// With bones and polygons in it, there is no sprite.
		Node2D *picture = memnew(Node2D);
		hero->add_child(picture);
		live(0.5);
		for (const bool looks_left : {true, false}) {
			// A mirrored scale is the only sign here of which way he looks.
			picture->set_scale(Vector2(looks_left ? -1 : 1, 1));
			// On the floor he walks against the way his picture looks, so a blow that followed his
			// steps would hit the wrong foe. From above he walks up and keeps to no side.
			hero->set("way", falls ? Vector2(looks_left ? 1 : -1, 0) : Vector2(0, -100));
			live(0.1);
			hero->set("way", Vector2());
			live(0.1);
			// The last foe is placed 0.9 m above where the hero is now, as he has moved since the
			// start.
			Node *right = fighter(worlds[0], 0.9, 0, "Right"), *left = fighter(worlds[0], -0.9, 0, "Left"),
				 *above = fighter(worlds[0], 0, hero->get("position").operator Vector2().y / metre - 0.9, "Above");
			// machine belongs to the last foe by now, so the hero's own is looked up by name.
			hero->get_node_or_null("Machine")->call("send_event", "Go");
			live(0.5);
			// On the floor only the foe on the side of the picture is hit. From above it is the
			// one ahead of his last steps, whatever the picture shows.
			EXPECT_EQ(health(right), falls && !looks_left ? 9 : 10) << falls << looks_left;
			EXPECT_EQ(health(left), falls && looks_left ? 9 : 10) << falls << looks_left;
			EXPECT_EQ(health(above), falls ? 10 : 9) << falls << looks_left;
			for (Node *foe : {right, left, above}) {
				memdelete(foe);
			}
		}
		memdelete(hero);
		if (floor) {
			memdelete(floor);
		}
	}
}

TEST_F(FightingTest, FromAboveWhoHasHisOriginAtHisFeetHitsAllAround) {
	for (const float foe_feet : {0.0f, 16.0f}) {
		for (const Vector2 &way : {Vector2(1.5, 0), Vector2(0, 1.5), Vector2(-1.5, 0), Vector2(0, -1.5)}) {
			Node *hero = attacker(worlds[1], {{"aim_at_variable", "foe"}}, {{"foe", Variant()}});
			// The attack that starts with the machine is broken off before there is a foe, so the
			// one blow that counts is the Go below.
			machine->call("send_event", "Stop");
			Node *striking = machine, *foe = fighter(worlds[1], way.x, way.y);
			striking->call("set_value", "foe", foe);
			// The shapes are moved off the origins, so a distance between origins would be wrong
			// by up to 16 pixels up or down. From all four sides the blow has to go by the bodies.
			hero->get_child(0)->set("position", Vector2(0, -16));
			foe->get_child(0)->set("position", Vector2(0, -foe_feet));
			live(0.1);
			striking->call("send_event", "Go");
			EXPECT_EQ(health(foe), 9) << foe_feet << " " << way.x << " " << way.y;
			memdelete(foe);
			memdelete(hero);
		}
	}
}

TEST_F(FightingTest, WhoeverIsMeantIsHitOnWhateverLayer) {
	// Who is in the group: nobody, and then the attack asks for no group; the foe's body; his Hurt
	// Box; or the camp above him. Each of these must make him a target.
	enum Joins { NOBODY, BODY, HURT_BOX, ABOVE };
	for (const World &world : arenas) {
		// The six others are in the group too but stand 5 m away and more, so a long list of
		// members must not hide the one who is near.
		for (const int others : {0, 6}) {
			for (const Joins joins : {NOBODY, BODY, HURT_BOX, ABOVE}) {
				SCOPED_TRACE(
						std::string(world.name) + " among " + std::to_string(others) + ": " + std::to_string(joins));
				Node *camp = add<Node>("Camp"), *foe = fighter(world, 0.9);
				for (int i = 0; i < others; i++) {
					Node *other = fighter(world, 5 + i, 0, "Other");
					other->add_to_group("evil");
					other->reparent(camp);
				}
				foe->reparent(camp);
				if (joins != NOBODY) {
					Node *const member = joins == BODY ? foe : joins == ABOVE ? camp : foe->get_child(1);
					member->add_to_group("evil");
				}
				Node *hero = attacker(world, {{"hurts_group", joins == NOBODY ? "" : "evil"}});
				machine->call("send_event", "Stop");
				live(0.1);
				// He changes to layer 10 just before the blow, so neither the usual layers nor
				// anything learned about him earlier may decide.
				foe->set("collision_layer", 1 << 9);
				machine->call("send_event", "Go");
				live(0.3);
				EXPECT_EQ(health(foe), 9);
				memdelete(camp);
				memdelete(hero);
			}
		}
	}
}

TEST_F(FightingTest, ASwingStandsStillWithItsMachine) {
	Node *hero = attacker(worlds[1]);
	live(0.05);
	// The swing is paused in its middle, and this has to come before fighter(), which points
	// machine at the foe's.
	machine->call("set_paused", true);
	Node *foe = fighter(worlds[1], 0.9);
	Node *swinging = hero->get_node_or_null("Machine");
	live(0.5);
	EXPECT_EQ(health(foe), 10);
	// The rest of the swing was kept through the pause, so the foe who came meanwhile is hit by it
	// now.
	swinging->call("set_paused", false);
	live(0.5);
	EXPECT_EQ(health(foe), 9);
}

TEST_F(FightingTest, StrikesAheadAfterAJumpOnTheSpot) {
	for (const bool left : {false, true}) {
		Node *foe = fighter(worlds[0], left ? -0.9 : 0.9), *below = fighter(worlds[0], 0, 0.9);
		Node *hero = attacker(worlds[0]);
		machine->call("send_event", "Stop");
		hero->set_meta("tallowmere_side_on", true);
		set_faces_left(hero, left);
		SCMachineBase *driver = Object::cast_to<SCMachineBase>(machine);
		// He is falling straight down, and noting the step makes that his latest movement. Since
		// he is marked as seen from the side, the blow must still go left or right and spare the
		// one below.
		Object::cast_to<CharacterBody2D>(hero)->set_velocity(Vector2(0, 300));
		driver->core_note_step(hero, 1);
		machine->call("send_event", "Go");
		run(0.3);
		EXPECT_EQ(health(foe), 9);
		EXPECT_EQ(health(below), 10);
		for (Node *node : {foe, below, hero}) {
			memdelete(node);
		}
	}
}

TEST_F(FightingTest, WithoutAnAimItStrikesTheWayItWentLast) {
	Node *foe = fighter(worlds[1], -0.9), *ahead = fighter(worlds[1], 0.9);
	CharacterBody2D *hero = Object::cast_to<CharacterBody2D>(attacker(worlds[1]));
	machine->call("send_event", "Stop");
	// The body looks almost exactly right while he goes left. His way counts and not his rotation.
	hero->set_rotation(0.01);
	hero->set_velocity(Vector2(-60, 0));
	run(0.05);
	// The attack that began at once may have hit this one already, so the count is compared with
	// the present and not with 10.
	const int before = health(ahead);
	machine->call("send_event", "Go");
	run(0.3);
	EXPECT_EQ(health(foe), 9);
	EXPECT_EQ(health(ahead), before) << "where it looks";
}

TEST_F(FightingTest, WhoLooksAtSomethingStrikesThereWhereverHeWalks) {
	constexpr int A_PLACE = 2;
	for (const World &world : {worlds[0], worlds[1]}) {
		SCOPED_TRACE(world.name);
		Node *hero = attacker(world), *striking = machine;
		striking->call("send_event", "Stop");
		// He walks left and looks at a place 100 m to the right. The look must win, although the
		// walk is newer at each step.
		play(Array::make(
					 make("SCMoveCharacterAction", {{"direction", Vector2(-1, 0)}, {"speed", 1.0}, {"falls", false}}),
					 make("SCLookAtAction", {{"face", A_PLACE}, {"place", world.place(100, 0)}})),
				{}, hero);
		run(0.6);
		Node *foe = fighter(world, 0.9);
		striking->call("send_event", "Go");
		run(0.3);
		EXPECT_EQ(health(foe), 9);
		memdelete(foe);
		memdelete(hero);
	}
}

TEST_F(FightingTest, WhoSlidAlongAnotherAtLastStrikesTheWayHeWasGoing) {
	CharacterBody2D *hero = Object::cast_to<CharacterBody2D>(attacker(worlds[1]));
	machine->call("send_event", "Stop");
	hero->set_velocity(Vector2(60, 0));
	// The step is noted with the velocity to the right, the way he meant to go. The upward
	// velocity set afterwards is what is left after sliding, and it must not send the blow
	// upwards.
	Object::cast_to<SCMachineBase>(machine)->core_note_step(
			hero, (int64_t)Engine::get_singleton()->get_physics_frames());
	hero->set_velocity(Vector2(0, -60));
	Node *striking = machine, *foe = fighter(worlds[1], 0.9);
	live(0.5);
	striking->call("send_event", "Go");
	EXPECT_EQ(health(foe), 9);
}

TEST_F(FightingTest, TurnsToWhomItAimsAtWithinReach) {
	for (const World &world : {worlds[1], worlds[2]}) {
		for (const bool mirrored : {false, true}) {
			SCOPED_TRACE(world.name);
			Node *foe = fighter(world, -0.5, 0.7);
			Node *hero = attacker(world, {{"aim_at_variable", "foe"}}, {{"foe", foe}});
			// Mirroring is for flat worlds only. With a negative scale the same rotation points
			// elsewhere, so the turn to the foe has to allow for it.
			if (mirrored && world.metre > 1) {
				hero->set("scale", Vector2(-1, 1));
			}
			run(0.3);
			EXPECT_EQ(health(foe), 9);
			// The first blow may have pushed the foe, so he is put back before the second.
			set_node_position(foe, world.place(-0.5, 0.7));
			machine->call("send_event", "Go");
			run(0.6);
			EXPECT_EQ(health(foe), 8) << "it stays turned";
			memdelete(foe);
			memdelete(hero);
		}
	}
	// 40 pixels for the bodies, and half as far again as it reaches.
	for (const auto &[away, turns] : {std::pair(88.0, true), {89.0, false}}) {
		Node *foe = creature("Node2D", Vector2(0, (float)away));
		Node *hero = attacker(worlds[1], {{"aim_at_variable", "foe"}, {"unarmed_reach", 32}}, {{"foe", foe}});
		// 32 and half of it make 48, and 40 more make 88, the last distance at which he still
		// turns. Nothing runs in between, so the turn comes with the start of the attack.
		EXPECT_EQ(Object::cast_to<Node2D>(hero)->get_rotation() != 0, turns) << away;
		memdelete(foe);
		memdelete(hero);
	}
}

TEST_F(FightingTest, OnlyTheLastAttackSwitchesTheSwingOff) {
	Node *hero = attacker(worlds[1]);
	Node *first = machine;
	run(FRAME);
	Node *box = box_of(hero);
	ASSERT_TRUE(box);
	// Two machines on one body share one swing, and the later attack takes it over. When the first
	// then stops, it must leave the box on and with the second's event.
	play(Array::make(make("SCAttackAction", {{"hit_event", "Second"}})), {}, hero);
	Node *foe = fighter(worlds[1], 5);
	first->call("send_event", "Stop");
	EXPECT_TRUE(box->get("on"));
	EXPECT_EQ(box->get("hit_event"), Variant(StringName("Second")));
	memdelete(foe);
	run(0.5);
	// The second attack has ended by itself, and as it was the last to use the box, it is the one
	// that switches it off.
	EXPECT_FALSE(box->get("on"));
	// With the name taken, the same box is found again.
	add("Swing", hero);
	// Another node has the name now, so a search by name would miss the box or find the wrong
	// node. The number of children shows that no second box was made.
	box->set_name("Swing2");
	const int children = (int)hero->get_child_count(true);
	first->call("send_event", "Go");
	EXPECT_TRUE(box->get("on"));
	EXPECT_EQ(hero->get_child_count(true), children);
}

TEST_F(FightingTest, AHitCanEndTheStateAtOnce) {
	for (const int victim : {0, 1, 2}) {
		Node *foe = fighter(worlds[1], 0.8), *hero = attacker(worlds[1], {{"hit_event", "Hit"}});
		machine->call("send_event", "Stop");
		run(FRAME);
		// The one to vanish is the foe, the hero or the machine itself, and this happens inside
		// the Hit event, while the attack is still at work on the blow.
		Node *victims[] = {foe, hero, machine};
		machine->connect("event_sent", answering([&](const Variant **p_event, int) {
			if (StringName(*p_event[0]) == StringName("Hit")) {
				memdelete(victims[victim]);
			}
			return Variant();
		}));
		machine->call("send_event", "Go");
		run(0.3);
		// If the hero is the victim, his box and his machine are gone with him. Otherwise the box
		// must be off, even when the machine that had switched it on no longer exists.
		if (victim != 1) {
			EXPECT_FALSE(box_of(hero)->get("on")) << victim;
			memdelete(hero);
		}
		if (victim != 0) {
			memdelete(foe);
		}
	}
}

TEST_F(FightingTest, HurtsThroughWhatIsTouchedAndNotThroughWhatNotices) {
	Node *foe = fighter(worlds[1], 5);
	// The foe stands 5 m off, out of reach, so only an area of his, 200 pixels in radius, can
	// touch the swing. One without a Hurt Box merely notices things; with the hurt_box script it
	// can be hurt.
	const auto area = [&](const char *p_name, Node *p_parent) {
		Area2D *made = solid<Area2D>(p_name, Vector2(), circle(200));
		made->reparent(p_parent);
		return made;
	};
	area("Sight", foe);
	Node *hero = attacker(worlds[1]);
	run(0.3);
	EXPECT_EQ(health(foe), 10);
	area("Skin", foe)->set_script(script("hurt_box"));
	machine->call("send_event", "Go");
	run(0.3);
	EXPECT_EQ(health(foe), 9);
	// Only those of the group.
	Ref<Resource>(Array(Ref<Resource>(Array(machine->get("states"))[0])->get("actions"))[0])
			->set("hurts_group", "evil");
	// This wait lets the moment pass in which the foe is safe from the last blow. Without it the
	// next check would hold for the wrong reason.
	run(0.5);
	machine->call("send_event", "Go");
	run(0.3);
	EXPECT_EQ(health(foe), 9);
	foe->add_to_group("evil");
	machine->call("send_event", "Go");
	run(0.3);
	EXPECT_EQ(health(foe), 8);
	EXPECT_EQ(hero->get_node_or_null("Machine"), machine);
}

TEST_F(FightingTest, ALargeBlowFindsItsFoeAmongTheTiles) {
	for (int i = 0; i < 100; i++) {
		// Five rows of twenty tiles lie within the reach. The engine's shape query gives 32
		// results unless it is asked for more, so a short list could be full of tiles and leave
		// the foe out.
		solid<StaticBody2D>("Tile", Vector2((float)(i % 20 * 5), (float)(20 + i / 20 * 5)), circle(2));
	}
	Node *foe = fighter(worlds[1], 1.5);
	attacker(worlds[1], {{"unarmed_reach", 100}});
	run(0.3);
	EXPECT_EQ(health(foe), 9);
}

/// In a crowd, nobody looks again at those in whom others have just found nothing to hurt.
TEST_F(FightingTest, InACrowdABlowHitsWhoeverCanBeHurtByNow) {
	const auto add_box = [&](const char *p_script, Node *p_body) {
		Node *made = memnew(Node);
		made->set_script(script(p_script));
		p_body->add_child(made);
		return made;
	};
	for (const World &world : arenas) {
		SCOPED_TRACE(world.name);
		Node *hero = fighter(world, 0, 0, "Hero");
		std::vector<Node *> crowd;
		for (int i = 0; i < 12; i++) {
			// These bodies stand around him without a Hurt Box, so each blow meets many in whom
			// there is nothing to hurt.
			crowd.push_back(somebody(world, "Zombie", 0.1, -0.9));
		}
		// His own sword comes first, and spares him.
		add_box("hit_box", hero);
		add_box("hit_box", crowd[0]);
		Node *sword = add_box("hit_box", crowd[1]);
		sword->set("on", false);
		live(0.1);
		EXPECT_EQ(health(hero), 9);

		// Switching the sword on strikes at once, so on and off within one frame is a whole blow.
		// The wait afterwards lets things settle before the next.
		const auto expect_struck_at_once = [&](const Node *p_body, const char *p_who) {
			sword->set("on", true);
			sword->set("on", false);
			EXPECT_EQ(health(p_body), 9) << p_who;
			live(0.1);
		};
		// They get a health but no Hurt Box yet, so blows still find nothing in them until the box
		// is added below.
		for (Node *each : {crowd[2], crowd[3]}) {
			play(Array(), {{"health", 10}}, each);
		}
		Node *newcomer = fighter(world, 0, 0, "Newcomer");
		// He is on another layer than the others, which must not keep him from being noticed as
		// new.
		newcomer->set("collision_layer", 2);
		expect_struck_at_once(newcomer, "who has just come");
		add_box("hurt_box", crowd[2]);
		expect_struck_at_once(crowd[2], "who can be hurt since a moment ago");
		// Here the sword stays off, and the box of the first zombie, which has been on all the
		// time, has to notice the change by itself.
		add_box("hurt_box", crowd[3]);
		live(0.1);
		EXPECT_EQ(health(crowd[3]), 9) << "by the claws";
		crowd.insert(crowd.end(), {hero, newcomer});
		for (Node *each : crowd) {
			memdelete(each);
		}
	}
}

TEST_F(FightingTest, KnocksBackWhoeverMovesByAScriptOfTheirOwn) {
	CharacterBody2D *foe = Object::cast_to<CharacterBody2D>(fighter(worlds[1], 0.8));
	Ref<GDScript> own_script;
	own_script.instantiate();
	// The script does nothing, but the body has one of its own, so the push goes into its
	// velocity, where such a script would use it. One frame is enough to see it.
	own_script->set_source_code("extends CharacterBody2D");
	ASSERT_EQ(own_script->reload(), OK);
	foe->set_script(own_script);
	attacker(worlds[1]);
	run(FRAME);
	EXPECT_GT(foe->get_velocity().x, 50);
}

TEST_F(FightingTest, ABossWhoOnlyStandsThereStaysOnTheFloorWhenHit) {
	for (const bool is_side_on : {true, false}) {
		SCOPED_TRACE(is_side_on ? "seen from the side" : "seen from above");
		Node *hero = fighter(worlds[1], 0, 0, "Hero");
		// Whether his movement falls is what tells a game seen from the side from one seen from
		// above. The arrow only knows it through the hero who made it, and the stone through its
		// own gravity.
		play(Array::make(make("SCMoveCharacterAction", {{"falls", is_side_on}})), {}, hero);
		run(0.1);
		Node *arrow = add<Area2D>("Arrow"), *stone = add<RigidBody2D>("Stone");
		arrow->set_meta("tallowmere_made_by", hero);
		stone->set("gravity_scale", is_side_on ? 1 : 0);
		for (Node *striker : {hero, arrow, stone}) {
			SCOPED_TRACE(striker->get_class().utf8().get_data());
			Node2D *boss = Object::cast_to<Node2D>(fighter(worlds[1], 0.8, -0.8));
			const Vector2 before = boss->get_position();
			// The blow comes from the lower left, so the push would go up and to the right. From
			// the side the boss may only slide right; from above he goes both ways.
			striker->set("position", before + Vector2(-25, 25));
			boss->get_child(1)->call("take_hit", 1, striker);
			run(1);
			const Vector2 way = boss->get_position() - before;
			EXPECT_GT(way.x, 10);
			EXPECT_EQ(way.y < -10, !is_side_on) << way.y;
			memdelete(boss);
		}
		for (Node *node : {hero, arrow, stone}) {
			memdelete(node);
		}
	}
}

TEST_F(FightingTest, AttackSaysWhatIsMissing) {
	// A plain Node can't swing, and the action finishes at once so that its state isn't stuck.
	play(Array::make(make("SCAttackAction")), {}, add("Nowhere"));
	EXPECT_TRUE(machine->call("is_finished", 0));
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("needs a 2D or 3D character to swing from, and Nowhere is a Node."), std::string::npos);
	attacker(worlds[1]);
	EXPECT_EQ(warnings.size(), 1u) << "strength is no must";
	attacker(worlds[1], {{"strength_variable", "arms"}, {"aim_at_variable", "foe"}});
	// One warning from before, two for the variables "arms" and "foe" that aren't there, and one
	// for the first attacker, who is hit.
	EXPECT_EQ(warnings.size(), 4u) << "the first attacker is hit, and has no health";
}

// ---- Heal and Hurt ----

TEST_F(FightingTest, HealsUpToTheMost) {
	struct Case {
		Variant health, most;
		double amount;
		Variant healed, gained;
	};
	// Whole health stays whole: 2.4 gives 2, and 0.2 still gives 1. The limit cuts 8 + 5 down to
	// 10, which is a gain of 2. At 10 of 10.5 there is no room for a whole point, so nothing is
	// gained and, as with full health, no HEALED is sent.
	const Case cases[] = {{7, 10, 1, 8, 1}, {7, 10, 2.4, 9, 2}, {7, 10, 0.2, 8, 1}, {8, 10, 5, 10, 2},
			{9.5, 10, 2, 10.0, 0.5}, {10, 10, 1, 10, Variant()}, {10, 10.5, 1, 10, Variant()}};
	for (const Case &each : cases) {
		Node *hero = fighter(worlds[1], 0);
		memdelete(hero->get_node_or_null("Machine"));
		const Ref<Resource> life = variable("health", each.health, {{"never_above", each.most.stringify()}});
		// The limit belongs to the variable in the template, so the plain machine from fighter()
		// is replaced by one made from a design.
		new_machine({{"template",
				design(Array::make(state("Healing", Array::make(make("SCHealAction", {{"amount", each.amount}})))),
						Array::make(life))}});
		hero->add_child(machine);
		EXPECT_EQ(value("health"), each.healed);
		const bool is_told = each.gained.get_type() != Variant::NIL;
		EXPECT_EQ(heard(),
				is_told ? Words({"HEALED: " + std::string(each.gained.stringify().utf8().get_data())}) : Words());
		EXPECT_TRUE(machine->call("is_finished", 0));
		EXPECT_EQ(warnings.size(), 0u);
		memdelete(hero);
	}
}

TEST_F(FightingTest, EachMachineOfWhoIsHealedHearsIt) {
	Node *foe = fighter(worlds[1], 0);
	const Node *other = play_states(
			Array::make(state("Weak", Array(), Array::make(transition("HEALED", "Strong"))), state("Strong", Array())),
			{}, foe);
	// The healer is a third machine outside the foe. HEALED has to reach the machine that keeps
	// his health and also the other one on the same body.
	play(Array::make(make("SCHealAction", {{"target_path", foe->get_path()}})));
	EXPECT_EQ(health(foe), 11);
	EXPECT_EQ(other->get("current_state").stringify(), "Strong");
}

TEST_F(FightingTest, PoisonKillsOnceAndAHealerBringsBack) {
	Node *hero = fighter(worlds[1], 0);
	Node *life = machine;
	play(Array::make(make("SCHurtAction", {{"run_mode", EVERY_FRAME}, {"update_interval", 1.0}})), {}, hero);
	// One point each second takes 10 health in ten blows: nine are HURT and the last is DIED. The
	// five seconds left over must add nothing.
	run(15);
	const Words events = heard_by(life);
	ASSERT_EQ(events.size(), 10u);
	EXPECT_EQ(std::count(events.begin(), events.end(), "HURT: 1.0"), 9);
	EXPECT_EQ(events.back(), "DIED: 1.0");
	memdelete(machine);

	// Healing alone doesn't raise the dead: the health stays 0 and there is a warning. Only with
	// revives does he get his 5, and then he is safe for a moment, so the Hurt that follows takes
	// nothing.
	play(Array::make(make("SCHealAction")), {}, hero);
	EXPECT_EQ(health(hero), 0);
	EXPECT_EQ(warnings.size(), 1u);
	play(Array::make(make("SCHealAction", {{"revives", true}, {"amount", 5}})), {}, hero);
	EXPECT_EQ(health(hero), 5);
	play(Array::make(make("SCHurtAction")), {}, hero);
	EXPECT_EQ(health(hero), 5) << "safe for a moment";
}

// In a battle of turns the hero only stands there, or his whole level does.
TEST_F(FightingTest, EachBlowCountsForWhoStandsStill) {
	const auto box_below = [](Node *foe) { return live_node(foe->find_children("*", "SCHurtBox", true, false)[0]); };
	const auto strike = [&](Node *foe) { box_below(foe)->call("take_hit", 1); };
	for (const auto &[mode, is_paused] :
			{std::pair{Node::PROCESS_MODE_INHERIT, false}, std::pair{Node::PROCESS_MODE_DISABLED, false},
					std::pair{Node::PROCESS_MODE_INHERIT, true}, std::pair{Node::PROCESS_MODE_ALWAYS, true}}) {
		Node *foe = fighter(worlds[1], 0);
		// The first blow lands before he is switched off or the game paused, so the moment of
		// safety has to run out while he himself may not be ticking.
		strike(foe);
		foe->set_process_mode(mode);
		tree->set_pause(is_paused);
		run(0.6);
		// Of each pair of blows the second falls into the safe moment and is lost, so each round
		// costs 1: 9 becomes 8, 7 and then 6.
		for (int left = 8; left >= 6; left--) {
			strike(foe);
			strike(foe);
			EXPECT_EQ(health(foe), left) << mode << is_paused << ": once at a time";
			run(0.6);
		}
		tree->set_pause(false);
		memdelete(foe);
	}
	for (const bool is_loaded : {false, true}) {
		Node *foe = fighter(worlds[1], 0);
		strike(foe);
		tree->set_pause(true);
		if (is_loaded) {
			box_below(foe)->call("be_safe", 0.1, true);
		}
		// Two seconds are longer than the safe moment, yet the blow after the pause must still be
		// held off. In the loop above the blows fell within the pause; here the game has gone on,
		// and by its own time hardly anything has passed.
		run(2);
		tree->set_pause(false);
		strike(foe);
		EXPECT_EQ(health(foe), 9) << is_loaded << ": a pause takes nothing off the moment in which he is safe";
		memdelete(foe);
	}
}

TEST_F(FightingTest, AShieldHoldsInAPauseToo) {
	Node *foe = fighter(worlds[1], 0);
	Node *box = live_node(foe->find_children("*", "SCHurtBox", true, false)[0]);
	tree->set_pause(true);
	box->call("be_safe");
	// take_hit tells whether the blow counted. The shield holds within the pause and has run out
	// 0.6 s later, although the game is still paused.
	EXPECT_FALSE(box->call("take_hit", 1));
	run(0.6);
	EXPECT_TRUE(box->call("take_hit", 1));
	tree->set_pause(false);
}

// The first blow pauses the game for a moment. Who dies of the next one never gets to the end of that.
TEST_F(FightingTest, AHitStopEndsWhoeverElseStrikesInTheSameFrame) {
	constexpr int RESUME = 1;
	// The state Struck pauses the game, waits 0.08 s and resumes. DIED belongs to Life, the state
	// around it, so it leaves Struck early and the resuming action is never reached. Then the
	// pause has to end because its state was left.
	const Ref<Resource> waits = make("SCWaitAction", {{"seconds", 0.08}}),
						resumes = make("SCPauseGameAction", {{"what", RESUME}, {"wait_for_previous", true}});
	const Ref<Resource> life = state("Life", Array(), Array::make(transition("DIED", "Dead")));
	life->set("sub_states",
			Array::make(state("Walking", Array(), Array::make(transition("HURT", "Struck"))),
					state("Struck", Array::make(make("SCPauseGameAction"), waits, resumes),
							Array::make(transition("FINISHED", "Walking")))));
	const Ref<Resource> dead = state("Dead", Array::make(make("SCQueueFreeAction")));
	// With 0.5 s of safety only the first blow counts, so 2 becomes 1 after two blows. Without it
	// 3 becomes 1, and 2 becomes 0. Further blows on a dead foe change nothing.
	const struct {
		double safe_for;
		int health, blows, left;
	} cases[] = {{0.5, 2, 2, 1}, {0.5, 3, 3, 2}, {0, 3, 2, 1}, {0, 2, 2, 0}, {0, 2, 5, 0}};
	for (const auto &[safe_for, before, blows, left] : cases) {
		SCOPED_TRACE(std::to_string(before) + " by " + std::to_string(blows));
		Node *foe = fighter(worlds[1], 0);
		memdelete(machine);
		play_states(Array::make(life, dead), {{"health", before}}, foe);
		Node *box = live_node(foe->find_children("*", "SCHurtBox", true, false)[0]);
		box->set("invincibility_time", safe_for);
		for (int i = 0; i < blows; i++) {
			box->call("take_hit", 1);
		}
		EXPECT_EQ(health(foe), left);
		// The blows all fall in one frame. A survivor has the game paused right after them, while
		// a death must have lifted the pause already.
		EXPECT_EQ(tree->is_paused(), left > 0);
		// The foe may be freed during the next run, so he is looked up by id and not through his
		// pointer.
		const uint64_t id = foe->get_instance_id();
		run(0.2);
		EXPECT_FALSE(tree->is_paused());
		EXPECT_EQ(ObjectDB::get_instance(id) != nullptr, left > 0);
		if (left > 0) {
			memdelete(foe);
		}
	}
}

TEST_F(FightingTest, WhoLosesABattleDoesntEndItsPause) {
	Node *hero = fighter(worlds[1], 0);
	Node *box = live_node(hero->find_children("*", "SCHurtBox", true, false)[0]);
	box->set("invincibility_time", 0);
	// This pause was begun by a machine of its own, which doesn't leave its state when he dies.
	// His death may end only a pause that came from his own hit, so the game stays paused.
	play(Array::make(make("SCPauseGameAction")), {}, hero);
	run(0.1);
	box->call("take_hit", 5);
	box->call("take_hit", 5);
	EXPECT_EQ(health(hero), 0);
	EXPECT_TRUE(tree->is_paused());
	tree->set_pause(false);
}

TEST_F(FightingTest, ASwordThatIsSwitchedOnForEachBlowHitsOnceWithEach) {
	for (const World &world : worlds) {
		Node *foe = fighter(world, 0.5), *sword = fighter(world, 0, 0, "Sword"), *edge = memnew(Node);
		edge->set_script(script("hit_box"));
		// A target is hit again after a second at the earliest. The sword is on for 0.8 s and off
		// for 0.1, so blows are 0.9 s apart and each would come too early unless switching on
		// begins a new count. It is also on too briefly for two hits in one blow.
		edge->set("hit_again", 1);
		// Without a push the foe stays within reach for all three blows.
		edge->set("knockback", 0.0);
		sword->add_child(edge);
		for (int blow = 1; blow <= 3; blow++) {
			edge->set_process_mode(Node::PROCESS_MODE_INHERIT);
			run(0.8);
			EXPECT_EQ(health(foe), 10 - blow);
			edge->set_process_mode(Node::PROCESS_MODE_DISABLED);
			run(0.1);
		}
		memdelete(foe);
		memdelete(sword);
	}
}

TEST_F(FightingTest, ASwordIsOnTheSideToWhichThePictureLooks) {
	constexpr int FACE_A_DIRECTION = 1;
	Node *hero = fighter(worlds[1], 0, 0, "Hero"), *edge = memnew(Node);
	hero->add_child(memnew(Sprite2D));
	hero->set("scale", Vector2(2, 2));
	edge->set_script(script("hit_box"));
	// The offset is set once, to the right. When the picture looks left the box has to change
	// sides by itself, and change back again, which is why the sides go -1, 1, -1.
	edge->set("offset", Vector3(24, 0, 0));
	edge->set("on", false);
	hero->add_child(edge);
	const Ref<Resource> flip = make("SCFlipSpriteAction", {{"how", FACE_A_DIRECTION}, {"direction_variable", "way"}});
	for (const int side : {-1, 1, -1}) {
		Node *before = fighter(worlds[1], 1.5 * side), *behind = fighter(worlds[1], -1.5 * side);
		play(Array::make(flip), {{"way", Vector2(side, 0)}}, hero);
		run(0.1);
		// On and off in the same frame is one complete blow, so only where the box is at this
		// moment counts.
		edge->set("on", true);
		edge->set("on", false);
		EXPECT_EQ(health(before), 9) << side;
		EXPECT_EQ(health(behind), 10) << side;
		memdelete(before);
		memdelete(behind);
	}
}

TEST_F(FightingTest, OfSwordsForEachSideEachStaysOnItsOwn) {
	Node *hero = fighter(worlds[1], 0, 0, "Hero");
	for (const Vector2 &side : {Vector2(0, -1), Vector2(0, 1), Vector2(-1, 0), Vector2(1, 0)}) {
		Node *edge = memnew(Node);
		edge->set_script(script("hit_box"));
		// With one box for each side none may be mirrored: the left sword stays left even when the
		// picture looks right. Each is tried with three ways of looking.
		edge->set("offset", Vector3(side.x, side.y, 0) * 24);
		edge->set("on", false);
		hero->add_child(edge);
		for (const Vector2 &look : {Vector2(-1, 0), Vector2(0, -1), Vector2(1, 0)}) {
			note_picture_looks(hero, look);
			Node *foe = fighter(worlds[1], 1.5 * side.x, 1.5 * side.y);
			run(0.1);
			edge->set("on", true);
			edge->set("on", false);
			EXPECT_EQ(health(foe), 9) << side.x << " " << side.y << ", looks " << look.x << " " << look.y;
			memdelete(foe);
		}
	}
}

TEST_F(FightingTest, WhoBeginsAnewFarOffIsNotHitWhereHeFell) {
	for (const World &world : worlds) {
		Node *hero = fighter(world, 0.5, 0, "Hero"), *spikes = fighter(world, 0, 0, "Spikes"), *points = memnew(Node);
		points->set_script(script("hit_box"));
		points->set("damage", 10);
		points->set("knockback", 0.0);
		spikes->add_child(points);
		run(1);
		EXPECT_EQ(health(hero), 0);
		// He is moved and healed in the same frame, while the spikes last touched him at the old
		// place. What they remember of that touch must not cost him his new 3 health, which one
		// blow of 10 would end.
		hero->set("position", world.place(6, 0));
		hero->get_node_or_null("Machine")->call("set_value", "health", 3);
		run(0.2);
		EXPECT_EQ(health(hero), 3);
		memdelete(hero);
		memdelete(spikes);
	}
}

TEST_F(FightingTest, AHurtBoxThatIsOffHoldsOffEverythingAndLeavesItToTheNext) {
	const struct {
		bool has_armour, has_skin;
		// Two blows of 3 arrive, one from the Hurt action and one from the spikes. The armour
		// takes 2 off each, which leaves 8; the skin takes them in full, which leaves 4. The
		// armour comes first, so with both on it is the one that counts. With both off nothing
		// gets through.
		int left;
	} cases[] = {{true, true, 8}, {false, true, 4}, {true, false, 8}, {false, false, 10}};
	for (const auto &[has_armour, has_skin, left] : cases) {
		SCOPED_TRACE(std::to_string(has_armour) + std::to_string(has_skin));
		Node *foe = fighter(worlds[1], 0), *armour = foe->get_child(1), *skin = memnew(Node);
		skin->set_script(script("hurt_box"));
		foe->add_child(skin);
		armour->set("defence", 2);
		for (const auto &[box, is_on] : {std::pair{armour, has_armour}, {skin, has_skin}}) {
			// Without a safe moment both blows count, even if they come together, and without a
			// push he stays on the spikes.
			box->set("invincibility_time", 0);
			box->set("knockback", 0);
			box->set_process_mode(is_on ? Node::PROCESS_MODE_INHERIT : Node::PROCESS_MODE_DISABLED);
		}
		play(Array::make(make("SCHurtAction", {{"target_path", foe->get_path()}, {"damage", 3}})));
		Node *spikes = add<Node2D>("Spikes"), *hit_box = memnew(Node);
		hit_box->set_script(script("hit_box"));
		hit_box->set("damage", 3);
		hit_box->set("hit_again", 1);
		spikes->add_child(hit_box);
		run(0.1);
		EXPECT_EQ(health(foe), left);
		memdelete(spikes);
		memdelete(foe);
	}
}

TEST_F(FightingTest, WhatCannotBeHealedOrHurtSaysSo) {
	expect_complaints({{"SCHealAction", {{"target_path", "nobody"}}, "Heal on Machine: there is nothing here to heal."},
			{"SCHurtAction", {{"target_path", "nobody"}}, "Hurt on Machine: there is nothing here to hurt."}});
	warnings.clear();
	play(Array::make(make("SCHealAction"), make("SCHurtAction")), {}, add("Rock"));
	// The rock exists but has no Hurt Box, which is another complaint than a path that leads to
	// nobody, and each of the two actions makes its own.
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_NE(warnings[0].find("Rock has no Hurt Box, so it has no health to give back."), std::string::npos);
	EXPECT_NE(warnings[1].find("Rock has no Hurt Box, so no health was taken."), std::string::npos);
	warnings.clear();
	Node *hero = fighter(worlds[1], 0);
	// An amount or damage of 0 does nothing and is told. The last heal works, from 10 to 11, as
	// his health has no upper limit, and it brings the third warning.
	for (const Ref<Resource> &action :
			{make("SCHealAction", {{"amount", 0}}), make("SCHurtAction", {{"damage", 0}}), make("SCHealAction")}) {
		play(Array::make(action), {}, hero);
	}
	EXPECT_EQ(warnings.size(), 3u);
	EXPECT_EQ(health(hero), 11) << "nothing limits it";
}

TEST_F(FightingTest, SaysWhatItDoes) {
	// A target that isn't set reads as Self, and the attacker is named by the last part of its
	// path.
	expect_summaries({{"SCAttackAction", {}, "Attack with the weapon"},
			{"SCHealAction", {{"revives", true}}, "Heal Self by 1, reviving it if beaten"},
			{"SCHurtAction", {{"attacker_path", "../Lava"}, {"damage", 2.5}}, "Hurt Self by 2.5, from Lava"}});
}

} // namespace
