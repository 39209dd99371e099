// A player's numbers that are global, since a bar shows them or a battle in another scene changes them. They go on as
// his own do.
#include "items_stage.h"
#include "saves_stage.h"

#include "sc_machine.h"

using namespace stage;

namespace {

constexpr const char *MEADOW = "res://meadow.tscn", *FILM = "res://film.tscn";

class GlobalNumbersTest : public ItemsStage<SavingScenesTest> {
protected:
	/// What hurts a character, below it.
	static Node *add_hurt_box(Node *p_character) {
		Node *box = memnew(Node);
		box->set_name("HurtBox");
		box->set_script(script("hurt_box.gd"));
		// Several hits follow each other closely in these tests, and each has to count.
		box->set("invincibility_time", 0.0);
		p_character->add_child(box);
		return box;
	}
	// The values are static and outlive scenes and tests. Each number can have a second entry
	// under the prefixed name, which has to go with it.
	static void forget_numbers() {
		for (const char *name : {"health", "max_health", "speed"}) {
			SCMachine::_core_global_values().erase(name);
			SCMachine::_core_global_values().erase(String("tallowmere_stat ") + name);
		}
	}
	Ref<Resource> numbers_design(bool p_global, bool p_travels) {
		// Takes its settings by value, so adding to them leaves the caller's list alone.
		const auto number = [&](const char *p_name, int p_value, Settings p_more = {}) {
			p_more.push_back({"is_global", p_global});
			return variable(p_name, p_value, p_more);
		};
		// The order matters: tests below reach max_health as entry 0 and health as entry 1.
		const Ref<Resource> made = design(Array::make(state("Playing", Array())),
				Array::make(number("max_health", 50), number("health", 50, {{"never_above", "max_health"}}),
						number("speed", 5)));
		made->set("carries_over", p_travels);
		return made;
	}
	/// A meadow, and a film for which the hero is switched off.
	void build(bool p_global, bool p_travels = true) {
		// Leaves the scene of the round before first, so that its machines are gone when the
		// numbers are forgotten.
		change(TITLE);
		forget_numbers();
		const Ref<Resource> numbers = numbers_design(p_global, p_travels);
		for (const char *path : {MEADOW, FILM}) {
			Node *top = put(path == MEADOW ? "Meadow" : "Film");
			Node *hero = put("Hero", top, Vector2(), numbers);
			// Persistent, since a group that isn't would be missing from the packed scene.
			hero->add_to_group("player", true);
			hero->set_process_mode(path == FILM ? Node::PROCESS_MODE_DISABLED : Node::PROCESS_MODE_INHERIT);
			inventory("Worn", hero, {{"slot_names", list({"Body"})}});
			inventory("Pack", hero);
			add_hurt_box(hero);
			// Keeps the scene alive: the resource cache holds no reference of its own, and the
			// path would lead nowhere once the last one is gone.
			files.push_back(packed(top));
			// Makes the path lead to this scene in memory, though no such file is on the disk.
			files.back()->take_over_path(path);
		}
		change(MEADOW);
	}
	void TearDown() override {
		ItemsStage::TearDown();
		// Comes after the stage has been cleared, so the next test starts without these numbers.
		forget_numbers();
	}

	void hit(double p_damage) { in_scene("Hero/HurtBox")->call("take_hit", p_damage); }
	/// In one state, as a menu does it once the player clicks.
	void click(const std::vector<int> &p_does) {
		Array actions;
		for (const int what : p_does) {
			actions.push_back(make(SAVING, doing(what)));
		}
		// The actions wait in a second state, so they run together on entering it, after the
		// machine has settled in the first. The last run leaves time for a change of scene that
		// they ask for.
		play_states(Array::make(state("Waiting", Array(), Array::make(transition("click", "Clicked"))),
							state("Clicked", actions)),
				{}, scene());
		run(0.1);
		machine->call("send_event", "click");
		run(0.1);
	}
	String health() const { return vformat("%d/%d", held("Hero", "health"), held("Hero", "max_health")); }
};

} // namespace

TEST_F(GlobalNumbersTest, HealthGoesOnAsIfItWereTheHerosOwn) {
	// Worn, it lifts the most from 50 to 70. After a hit of 10 the hero has 40/50 without it and
	// 60/70 with it.
	const Ref<Resource> coat = item("Coat", {{"equips_to", "Body"}, {"changes", list({change_of("max_health", 20)})}});
	coat->set_path("res://coat.tres");
	const auto save = [&] { click({SAVE, SAVE_THE_SCENE}); };
	const auto load = [&] { click({LOAD, LOAD_THE_SCENE}); };
	// A way that loads brings back the health from before the deadly hit. The last two load
	// nothing, so the hero begins at 50/50, and the coat is gone as well.
	const struct {
		const char *name;
		std::function<void()> go;
		const char *health, *in_coat;
	} ways[] = {
			{"into a film", [&] { change(FILM); }, "40/50", "60/70"},
			{"continues from the title", [&] { save(), change(TITLE), load(); }, "40/50", "60/70"},
			{"dies and tries again", [&] { save(), hit(99), load(); }, "40/50", "60/70"},
			{"dies and is back at a checkpoint", [&] { click({SAVE_THE_SCENE}), hit(99), click({LOAD_THE_SCENE}); },
					"40/50", "60/70"},
			{"comes back there from a game over",
					[&] { click({SAVE_THE_SCENE}), hit(99), change(TITLE), click({LOAD_THE_SCENE}); }, "40/50",
					"60/70"},
			{"dies and begins the level again",
					[&] {
						hit(99), restart({{"put_globals_back", false}});
					},
					"50/50", "50/50"},
			{"dies and begins a new game", [&] { hit(99), change(TITLE), change(MEADOW); }, "50/50", "50/50"},
	};
	// Seven ways, with and without the coat, with own and with global numbers: 28 rounds that each
	// build their scenes anew. Own and global must end alike, so there is one expected value for
	// both.
	for (const auto &[name, go, expected, in_coat] : ways) {
		for (const bool wears_coat : {false, true}) {
			for (const bool is_global : {false, true}) {
				SCOPED_TRACE(vformat("%s%s%s", name, wears_coat ? ", in a coat" : "", is_global ? ", global" : "")
									 .utf8()
									 .get_data());
				build(is_global);
				if (wears_coat) {
					const NodePath hero("../Hero");
					in_scene("Hero/Pack")->call("add", coat, 1);
					act("SCEquipItemAction",
							{{"item", coat}, {"worn_path", hero}, {"from_path", hero}, {"on_path", hero}});
					// Fills the health up to the new most, so that the hit starts from 70.
					give("Hero", "health", 70);
				}
				// Before the way is gone, so what it saves is the wounded hero.
				hit(10);
				go();
				EXPECT_EQ(health(), wears_coat ? in_coat : expected);
			}
		}
	}
}

TEST_F(GlobalNumbersTest, ATonicRunsOutAgainInALevelThatIsBegunAgain) {
	build(true, false);
	Node *hero = machine_in(in_scene("Hero"));
	script("tallowmere_stats.gd")->call("add", hero, "speed", "tonic", 5);
	// The tonic lifts speed from 5 to 10 for two seconds. One passes here, so the hero comes back
	// to the meadow with about one left.
	ClassDB::class_call_static("SCModifyStatAction", "run_out_later", hero, "speed", "tonic", 2);
	run(1);
	change(FILM);
	change(MEADOW);
	run(2);
	EXPECT_EQ(held("Hero", "speed"), Variant(5));
	// Puts the globals back to how the level began, with the tonic still at work. Its remaining
	// second has to come back too, or the speed would stay 10 for good.
	restart();
	EXPECT_EQ(held("Hero", "speed"), Variant(10));
	run(1);
	EXPECT_EQ(held("Hero", "speed"), Variant(5));
}

TEST_F(GlobalNumbersTest, OnlyABeatenPlayerWhoBeginsGetsUp) {
	const auto shown = [&](const char *p_name, int p_value) {
		return variable(p_name, p_value, {{"is_global", true}});
	};
	// Begins the health at 0, as something does that just shows it. The player who comes later
	// must still get his own 50.
	const Ref<Resource> bar =
			design(Array::make(state("Shows", Array())), Array::make(shown("max_health", 0), shown("health", 0)));
	// Here it is the other way round: the player has 0 typed in, so the 80 must come from what the
	// keeper began with.
	const Ref<Resource> keeper =
			design(Array::make(state("Keeps", Array())), Array::make(shown("max_health", 80), shown("health", 80)));
	const struct {
		const char *name;
		/// What another machine has begun the health with before, and what is typed in for the one who comes.
		Ref<Resource> before;
		int typed_in;
		bool is_player, travels;
		int health;
	} cases[] = {
			{"a player", {}, 50, true, false, 50},
			{"one who travels", {}, 50, false, true, 50},
			{"a boss", {}, 50, false, false, 0},
			{"below a bar", bar, 50, true, false, 50},
			{"with an autoload that keeps it", keeper, 0, true, false, 80},
	};
	for (const auto &[name, before, typed_in, is_player, travels, expected] : cases) {
		SCOPED_TRACE(name);
		forget_numbers();
		// Enters the tree before the others, so the numbers begin with its values.
		Node *other = before.is_valid() ? put("Other", root, Vector2(), before) : nullptr;
		const Ref<Resource> numbers = numbers_design(true, travels);
		// The first two are max_health and health; speed keeps its own value.
		for (int i = 0; i < 2; i++) {
			Object::cast_to<Resource>(Array(numbers->get("variables"))[i])->set("default_value", typed_in);
		}
		// Group and hurt box are there before the node enters the tree, so the machine can tell a
		// player from a boss as it starts.
		const auto come = [&] {
			Node *who = put("Who", nullptr, Vector2(), numbers);
			if (is_player) {
				who->add_to_group("player");
			}
			add_hurt_box(who);
			root->add_child(who);
			return who;
		};
		Node *first = come();
		first->get_node<Node>("HurtBox")->call("take_hit", 999.0);
		ASSERT_EQ(SCMachine::global_value("health"), Variant(0));
		// What it does as it dies may know the health, too.
		play_template(numbers, first);
		EXPECT_EQ(SCMachine::global_value("health"), Variant(0));
		memdelete(first);
		// The first body is gone, so this is someone who begins. A player or one who travels gets
		// up again, while the boss stays at 0.
		Node *second = come();
		EXPECT_EQ(SCMachine::global_value("health"), Variant(expected));
		EXPECT_EQ(machine_in(second)->call("get_value", "health"), Variant(expected));
		memdelete(second);
		if (other) {
			// The other machine has outlived both bodies and has to follow the new value as well.
			EXPECT_EQ(machine_in(other)->call("get_value", "health"), Variant(expected));
			memdelete(other);
		}
	}
}

TEST_F(GlobalNumbersTest, ABossStaysBeatenUntilAGameIsLoadedInWhichHeLived) {
	build(false);
	// Asks the global values rather than the boss, so it also works in scenes where he isn't.
	const auto strength = [] { return SCMachine::global_value("speed"); };
	Node *top = put("Cave");
	put("Hero", top, Vector2(), hero_design);
	// His strength is the variable "speed", which the hurt box is told to lower. It is one of the
	// names that forget_numbers() clears, so it doesn't reach the next test.
	add_hurt_box(put("Boss", top, Vector2(),
						 design(Array::make(state("Roaring", Array())),
								 Array::make(variable("speed", 30, {{"is_global", true}})))))
			->set("health_variable", "speed");
	files.push_back(packed(top));
	files.back()->take_over_path(CAVE);
	change(CAVE);
	in_scene("Boss/HurtBox")->call("take_hit", 10.0);
	// Saves him wounded: 30 less 10 is 20, the value that loading must bring back further down.
	click({SAVE_THE_SCENE});
	in_scene("Boss/HurtBox")->call("take_hit", 99.0);
	// He is met again twice, the second time by way of the title. Neither visit may start him at
	// his 30 again.
	for (const char *path : {VILLAGE, CAVE, TITLE, CAVE}) {
		change(path);
		EXPECT_EQ(strength(), Variant(0)) << path;
	}
	restart({{"put_globals_back", false}});
	EXPECT_EQ(strength(), Variant(0));
	click({LOAD_THE_SCENE});
	EXPECT_EQ(strength(), Variant(20));
	in_scene("Boss/HurtBox")->call("take_hit", 99.0);
	// This time the save is made after he was beaten, so loading it has to keep the 0.
	click({SAVE_THE_SCENE});
	click({LOAD_THE_SCENE});
	EXPECT_EQ(strength(), Variant(0));
}

TEST_F(GlobalNumbersTest, ANumberStartsFullWithTheFirstWhoHasIt) {
	const Ref<Resource> numbers = numbers_design(true, false);
	// Entry 1 of the design is the health, whose limit is max_health. Starting full therefore
	// means 50, although 0 is typed in.
	Resource *health = Object::cast_to<Resource>(Array(numbers->get("variables"))[1]);
	health->set("default_value", 0);
	health->set("starts", SCMachineVariable::FULL);
	forget_numbers();
	play_template(numbers);
	EXPECT_EQ(SCMachine::global_value("health"), Variant(50));
	SCMachine::set_global_value("health", 20);
	// The second machine has the same design but finds a health that is already there. It must
	// take over the 20 instead of filling it up.
	play_template(numbers);
	EXPECT_EQ(SCMachine::global_value("health"), Variant(20));
	EXPECT_EQ(machine->call("get_value", "health"), Variant(20));
}
