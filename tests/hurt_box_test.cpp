// Hurt boxes: who has one, and what a hit does to the health behind it.
#include "machine_stage.h"
#include "packing.h"

#include "common/nodes.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace stage;

// Builds small scenes, hits what stands in them and checks what comes of it: the health left, the
// events heard, the xp paid and the blinking. hurt_box() hangs an area with the add-on's runtime
// script under a node, and the tests reach that script by name through call() and set(), so a
// method renamed there fails only when the tests run. play() puts a machine with variables below a
// node and makes it the fixture's current one, which value() and set_value() then use. Tests with
// several machines therefore keep pointers of their own.
class HurtBoxTest : public MachineStage {
protected:
	static Ref<Script> script(const char *p_name) {
		return ResourceLoader::get_singleton()->load(vformat("res://addons/tallowmere/runtime/%s.gd", p_name));
	}
	Node *hurt_box(Node *p_parent) {
		Node *box = add<Area2D>("HurtBox", p_parent);
		box->set_script(script("hurt_box"));
		return box;
	}
};

// The search goes by depth, not by child order: the cart's own box is added after the driver and
// still wins over the driver's, which is one level further down. No box, or no target at all,
// gives nil.
TEST_F(HurtBoxTest, TheNearestOneIsFound) {
	const auto found = [](const Variant &p_target) {
		return script("tallowmere_bullets")->call("_hurt_box_of", p_target);
	};
	Node *cart = add<Node2D>("Cart");
	Node *driver = add<Node2D>("Driver", cart);
	EXPECT_EQ(found(cart), Variant());
	EXPECT_EQ(found(Variant()), Variant());
	Node *of_driver = hurt_box(driver);
	EXPECT_EQ(found(cart), Variant(of_driver));
	Node *of_cart = hurt_box(cart);
	EXPECT_EQ(found(cart), Variant(of_cart));
	EXPECT_EQ(found(driver), Variant(of_driver));
	EXPECT_EQ(found(of_driver), Variant(of_driver));
}

TEST_F(HurtBoxTest, HitsTakeHealthUntilItRunsOut) {
	Node *hero = add<Node2D>("Hero");
	Node *box = hurt_box(hero);
	box->call("take_hit", 1.0, Variant());
	EXPECT_FALSE(box->call("machine").get_validated_object());
	const Words expected{"Hero is hit, but no machine below it has a variable called health, so it isn't hurt. Add one "
						 "under Variables in its template."};
	EXPECT_EQ(warnings, expected);
	play(Array(), {{"health", 3}, {"armour", 1.5}}, hero);
	// The same lookup failed a moment ago, so a failure must not be remembered: a machine may
	// arrive after its box.
	EXPECT_EQ(box->call("machine"), Variant(machine));
	// 3 - 2 leaves 1. The 0.5 is how long he then stays safe, so the next hit fails at once and
	// run(0.6) is enough to end it.
	EXPECT_TRUE(box->call("take_hit", 2.0, Variant(), 0.5));
	EXPECT_EQ(value("health"), Variant(1));
	EXPECT_FALSE(box->call("take_hit", 5.0, hero)) << "it is safe for a moment";
	run(0.6);
	EXPECT_FALSE(box->call("take_hit", 0.0, hero));
	EXPECT_EQ(heard(), Words({"HURT: 2.0"}));
	// Health stops at 0 instead of 1 - 5 = -4, while the event carries the whole 5.0 of the blow.
	// The hit after it finds nobody alive and adds no second DIED.
	EXPECT_TRUE(box->call("take_hit", 5.0, hero));
	EXPECT_FALSE(box->call("take_hit", 5.0, hero));
	EXPECT_EQ(value("health"), Variant(0));
	EXPECT_EQ(heard(), Words({"DIED: 5.0"}));

	box->set("health_variable", "armour");
	// The hit of 0.5 is raised to 1, so 1.5 - 1 = 0.5 is left and HURT tells 1.0. No time runs
	// after the killing hit, so this also needs a death to leave no safe time behind.
	box->call("take_hit", 0.5, hero);
	EXPECT_EQ(value("armour"), Variant(0.5)) << "a hit takes 1 at least";
	run(0.6);
	box->set("health_variable", "courage");
	EXPECT_FALSE(box->call("take_hit", 1.0, hero));
	EXPECT_EQ(heard(), Words({"HURT: 1.0"}));
}

// Safety after a hit gives way only to damage without an attacker that would kill from full
// health. Full health is the most he could have: the 3 he starts with, a higher limit, or the most
// he has had. So 3 kills in the first row, 4 is held off by a limit of 5, and 9 by the 10 he once
// had. The safety of be_safe() holds off even 99.
TEST_F(HurtBoxTest, WhoWasJustHitDiesInAPitAllTheSame) {
	const struct {
		const char *what;
		bool was_hit;
		const char *limit;
		int had;
		double damage;
		bool is_attacked, dies;
	} cases[] = {
			{"a pit", true, "", 3, 3, false, true},
			{"poison", true, "", 3, 2, false, false},
			{"a giant's blow", true, "", 3, 99, true, false},
			{"a pit, in a roll", false, "", 3, 99, false, false},
			{"poison, for who could have more", true, "5", 3, 4, false, false},
			{"a pit, for who could have more", true, "5", 3, 5, false, true},
			{"poison, for who had grown", true, "", 10, 9, false, false},
	};
	for (const auto &[what, was_hit, limit, had, damage, is_attacked, dies] : cases) {
		Node *hero = add<Node2D>("Hero"), *giant = add<Node2D>("Giant"), *box = hurt_box(hero);
		play_template(design(Array::make(state("Playing", Array())),
							  Array::make(variable("health", 3, {{"never_above", limit}}))),
				hero);
		set_value("health", had);
		was_hit ? box->call("take_hit", 1.0, giant) : box->call("be_safe");
		// With 1 left, plain subtraction would kill in each row, so whoever lives owes it to being
		// safe.
		set_value("health", 1);
		box->call("take_hit", damage, is_attacked ? Variant(giant) : Variant());
		EXPECT_EQ((int)value("health"), dies ? 0 : 1) << what;
		memdelete(hero);
		memdelete(giant);
	}
}

TEST_F(HurtBoxTest, WhoIsBeatenInAJumpDiesAsHeLands) {
	const auto counts = [](const char *p_variable) {
		return Array::make(
				make("SCSetVariableAction", {{"variable_name", p_variable}, {"operation", 1}, {"value", 1}}));
	};
	const auto region = [](const Array &p_states) { return make("SCMachineParallelState", {{"states", p_states}}); };
	for (const bool is_healed : {false, true}) {
		SCOPED_TRACE(is_healed);
		Node *hero = add<Node2D>("Hero");
		// Puts another machine of the same design below the hero and starts it in the given state.
		// The next play replaces the fixture's `machine`, so each pointer has to be taken before
		// that.
		const auto live = [&](const char *p_state) {
			const Ref<Resource> living = state("Living", Array());
			living->set("parallel_states",
					Array::make(
							region(Array::make(state("Jumping", Array(), Array::make(transition("land", "Landing"))),
									state("Landing", Array(), Array::make(transition("FINISHED", "Walking"))),
									state("Walking", Array(),
											Array::make(transition("DIED", "Dead"), transition("land", "Landing"))),
									state("Dead", counts("deaths"), Array::make(transition("land", "Walking"))))),
							region(Array::make(state("Shielded", Array(), Array::make(transition("DIED", "Bare"))),
									state("Bare", counts("broken"), Array::make(transition("land", "Shielded")))))));
			play_states(Array::make(living), {{"health", 3}, {"deaths", 0}, {"broken", 0}}, hero);
			machine->call("go_to", p_state);
			return machine;
		};
		Node *legs = live("Jumping"), *arms = live("Walking");
		Node *box = hurt_box(hero);
		// DIED reaches both machines. The walking arms go to Dead, but Jumping has no transition
		// for it, so the legs stay there while their other region goes from Shielded to Bare.
		EXPECT_TRUE(box->call("take_hit", 5.0));
		EXPECT_FALSE(box->call("take_hit", 5.0));
		EXPECT_EQ(legs->get("current_state").stringify(), "Jumping");
		if (is_healed) {
			legs->call("set_value", "health", 3);
		}
		// The first land takes the legs through Landing to Walking, where the missed DIED catches
		// up with them and leads to Dead, unless they were healed. The other two bring them to
		// Walking again without a new death. The first also turns Bare back into Shielded, so
		// telling DIED to the whole machine again would enter Bare twice.
		for (int i = 0; i < 3; i++) {
			legs->call("send_event", "land");
		}
		EXPECT_EQ(legs->call("get_value", "deaths"), Variant(is_healed ? 0 : 1));
		EXPECT_EQ(arms->call("get_value", "deaths"), Variant(1)) << "whoever has heard of it isn't told again";
		EXPECT_EQ(legs->call("get_value", "broken"), Variant(1)) << "nor is another part of the same machine";
		EXPECT_EQ(heard_by(legs), Words({"DIED: 5.0", "land", "land", "land"})) << "nobody else is told again, either";
		memdelete(hero);
	}
}

TEST_F(HurtBoxTest, DefenceHoldsOffAndTheWinnerLearns) {
	Node2D *hero = add<Node2D>("Hero"), *troll = add<Node2D>("Troll");
	Node *box = hurt_box(troll);
	box->set("defence", 1.0);
	box->set("xp", 20.0);
	// Any safe time would make the second and third hits fail, as they follow at once.
	box->set("invincibility_time", 0.0);
	Node *heros = play(Array(), {{"xp", 5}}, hero);
	play(Array(), {{"health", 10}, {"defence", 2}}, troll);
	// The box's defence of 1 and the machine's 2 add up, so 8 - 3 = 5 comes off the 10. The next
	// hit of 2 is below the defence and still takes 1.
	box->call("take_hit", 8.0, hero);
	EXPECT_EQ(value("health"), Variant(5));
	box->call("take_hit", 2.0, hero);
	EXPECT_EQ(value("health"), Variant(4));
	EXPECT_EQ(heros->call("get_value", "xp"), Variant(5));
	box->call("take_hit", 99.0, hero);
	EXPECT_EQ(heros->call("get_value", "xp"), Variant(25));
}

TEST_F(HurtBoxTest, WhoeverFiredTheShotLearns) {
	Node2D *hero = add<Node2D>("Hero");
	Node *heros = play(Array(), {{"xp", 5}, {"health", 1}}, hero);
	Node *hero_box = hurt_box(hero);
	hero_box->set("xp", 100.0);
	// The maker's own machine instantiates the scene, so the shot has a maker to be traced to,
	// which a node from add() would lack. Each call puts one more machine below the maker, so the
	// hero's xp is read through `heros`.
	const auto made_by = [&](Node *p_maker, const char *p_name, Node *p_made) {
		p_made->set_name(p_name);
		const Ref<PackedScene> scene = packed(p_made);
		play(Array::make(make("SCInstantiateAction", {{"scene", scene}, {"store_in", "made"}})), {{"made", Variant()}},
				p_maker);
		return live_node(value("made"));
	};
	Node *const grenade = made_by(hero, "Grenade", memnew(Node2D)),
				*const arrow = made_by(hero, "Arrow", memnew(CharacterBody2D)),
				*const wolf = made_by(hero, "Wolf", memnew(CharacterBody2D));
	// The arrow is a body of the same class; the hurt box alone makes the wolf a fighter of its
	// own, whose kills pay the hero nothing.
	hurt_box(wolf);
	Node *const lost = made_by(hero, "Lost", memnew(Node2D)), *const blast = made_by(lost, "Blast", memnew(Node2D));
	// It is gone before its blast hits anybody.
	memdelete(lost);
	// The xp adds up from row to row, so the order matters: 5 + 20 = 25, then 45, then 65, and no
	// more for the wolf.
	const struct {
		Node *shot;
		int xp;
	} cases[] = {{grenade, 25}, {blast, 45}, {arrow, 65}, {wolf, 65}};
	for (const auto &[shot, xp] : cases) {
		Node *troll = add<Node2D>("Troll");
		play(Array(), {{"health", 1}}, troll);
		Node *box = hurt_box(troll);
		box->set("xp", 20.0);
		box->call("take_hit", 3.0, shot);
		EXPECT_EQ(heros->call("get_value", "xp"), Variant(xp)) << String(shot->get_name()).utf8().get_data();
	}
	hero_box->call("take_hit", 3.0, grenade);
	EXPECT_EQ(heros->call("get_value", "health"), Variant(0));
	EXPECT_EQ(heros->call("get_value", "xp"), Variant(65)) << "for his own end";
}

TEST_F(HurtBoxTest, WhoeverHoldsTheGunLearns) {
	Node *level = add<Node2D>("Level");
	Node *levels = play(Array(), {{"xp", 0}}, level);
	Node *hero = add<CharacterBody2D>("Hero", level), *gun = add<Node2D>("Gun", hero);
	Node *heros = play(Array(), {{"xp", 0}}, hero);
	play(Array(), {}, gun);
	Node *trap = add<Node2D>("Trap", level), *crate = add<CharacterBody2D>("Crate", level),
		 *spikes = add<Node2D>("Spikes", crate);
	play(Array(), {}, trap);
	play(Array(), {}, spikes);
	// The gun's machine has no xp, so the search goes on up to the hero who holds it. Nobody holds
	// the trap or the spikes: his 20 must stay as it is, and the level above them gets nothing
	// although its machine has an xp.
	for (Node *attacker : {gun, trap, spikes}) {
		Node *troll = add<Node2D>("Troll");
		play(Array(), {{"health", 1}}, troll);
		Node *box = hurt_box(troll);
		box->set("xp", 20.0);
		box->call("take_hit", 3.0, attacker);
		EXPECT_EQ(heros->call("get_value", "xp"), Variant(20)) << String(attacker->get_name()).utf8().get_data();
	}
	EXPECT_EQ(levels->call("get_value", "xp"), Variant(0));
}

TEST_F(HurtBoxTest, AHeroWithTwoMachinesIsHurtPaidAndPromoted) {
	constexpr int ADD = 2;
	// Life comes second, first and second again beside a machine that has only a speed, so
	// whatever needs a variable must look for the machine that has it instead of taking the first.
	for (const char *first : {"Legs", "Life", "Machine"}) {
		SCOPED_TRACE(first);
		Node2D *hero = add<Node2D>("Hero");
		hero->add_to_group("player");
		const std::string other = std::string(first) == "Life" ? "Legs" : "Life";
		for (const std::string &name : {std::string(first), other}) {
			const bool is_life = name == "Life";
			play(Array(), is_life ? Settings{{"health", 10}, {"gold", 1}, {"xp", 0}} : Settings{{"speed", 5}}, hero);
			machine->set_name(name.c_str());
		}
		Node *life = hero->get_node_or_null("Life");
		const auto has = [&](const char *p_variable) { return life->call("get_value", p_variable, Variant()); };
		hurt_box(hero)->call("take_hit", 3.0);
		EXPECT_EQ(has("health"), Variant(7));

		const auto pick_up_gold = [&](Node *p_by) {
			const Variant loot = script("ground_loot")->call("lay", root, Vector2(900, 0), Variant(), 5, Vector2());
			script("tallowmere_loot")->call("_take_gold", loot, p_by);
		};
		pick_up_gold(hero);
		EXPECT_EQ(has("gold"), Variant(6));
		// It isn't for whoever carries the one that finds it.
		pick_up_gold(add<Node2D>("Pet", hero));
		EXPECT_EQ(has("gold"), Variant(6));

		Node2D *troll = add<Node2D>("Troll");
		play(Array(), {{"health", 1}}, troll);
		Node *of_troll = hurt_box(troll);
		of_troll->set("xp", 20.0);
		of_troll->call("take_hit", 3.0, hero);
		EXPECT_EQ(has("xp"), Variant(20));

		// The path names the hero, not one of his machines, and the 2 must still reach Life: 7 + 2
		// = 9.
		play(Array::make(make("SCMachineVariableAction",
				{{"machine_path", hero->get_path()}, {"direction", ADD}, {"their_variable", "health"},
						{"amount", 2}})));
		EXPECT_EQ(has("health"), Variant(9));
		EXPECT_EQ(warnings, Words());
		// memdelete takes a child out at once; with queue_free the count would not fall and the
		// loop would not end. A hero left over would still be in the player group in the next
		// round.
		while (root->get_child_count()) {
			memdelete(root->get_child(0));
		}
	}
}

TEST_F(HurtBoxTest, BlinksAndIsDrawnAsBeforeAgain) {
	Node2D *hero = add<Node2D>("Hero");
	hero->set_modulate(Color(1, 1, 1, 0.8f));
	Node *box = hurt_box(hero);
	play(Array(), {{"health", 9}}, hero);
	box->call("take_hit", 1.0);
	run(0.05);
	// The blink multiplies the alpha he had instead of replacing it: 0.8 x 0.3 = 0.24.
	EXPECT_NEAR(hero->get_modulate().a, 0.24, 0.001);
	run(0.6);
	EXPECT_NEAR(hero->get_modulate().a, 0.8, 0.001);
	box->call("take_hit", 1.0);
	run(0.05);
	// The box leaves in mid-blink and must put the alpha back as it goes. Once removed it has no
	// parent to free it, hence the memdelete below.
	hero->remove_child(box);
	EXPECT_NEAR(hero->get_modulate().a, 0.8, 0.001);
	memdelete(box);
}
