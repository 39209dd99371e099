// What a game that goes on knows of the moment in which its scene was saved or left: which keys were held, who stood where, whose
// turn it was, and what had been picked.
#include "items_stage.h"
#include "pressing.h"
#include "saves_stage.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>

using namespace stage;

namespace {

// Plays a small scene, saves it, changes the world behind the save's back, and checks that
// machines in the continued game neither miss an event nor hear one twice. A test builds its nodes
// below one named Level, enters it, runs some time, saves, and goes on by loading into the running
// scene, by loading the next day, or by visiting the cave and coming back. Many machines count
// what they hear in a variable named times. The member dimension decides whether solid and place
// work in 2D or 3D, so it must be set before a scene is built and stay until its last move.
class ContinuedTest : public ItemsStage<SavingScenesTest> {
protected:
	const char *dimension = "2D";

	// The design is set before add_child, so the machine has its states by the time it enters a
	// tree. Each machine made here is called Machine, so a node that gets two of them needs the
	// first renamed before the second is added.
	static Node *machine_below(Node *p_node, const Ref<Resource> &p_design) {
		Node *own = Object::cast_to<Node>(ClassDB::instantiate("SCMachine"));
		own->set_name("Machine");
		own->set("template", p_design);
		p_node->add_child(own);
		return own;
	}
	// One unit of the tests is 50 pixels in 2D and 1 unit in 3D: place(2) is (100, 0) or (2, 0,
	// 0). solid scales its shapes alike, so the same numbers touch or miss in both.
	Variant place(float p_x) const {
		return String(dimension) == "2D" ? Variant(Vector2(p_x * 50, 0)) : Variant(Vector3(p_x, 0, 0));
	}
	/// A body or an area of that size, in 2D or in 3D.
	Node *solid(const char *p_class, const char *p_name, Node *p_level, float p_x, float p_size = 1) const {
		// The class name is joined from its stem and the dimension, so Area becomes Area2D or
		// Area3D. Shapes are centred on their node: two solids overlap when their distance is
		// below half the sum of their sizes, which is 0.75 for sizes 1 and 0.5.
		Node *node = Object::cast_to<Node>(ClassDB::instantiate(String(p_class) + dimension));
		Node *shape = Object::cast_to<Node>(ClassDB::instantiate(String("CollisionShape") + dimension));
		const bool is_flat = String(dimension) == "2D";
		const Ref<Resource> form = ClassDB::instantiate(is_flat ? "RectangleShape2D" : "BoxShape3D");
		form->set("size", is_flat ? Variant(Vector2(50, 50) * p_size) : Variant(Vector3(1, 1, 1) * p_size));
		shape->set("shape", form);
		node->add_child(shape);
		node->set_name(p_name);
		node->set("position", place(p_x));
		p_level->add_child(node);
		return node;
	}
	void load() { memdelete(act(SAVING, doing(LOAD_THE_SCENE))); }
	/// A state that counts how often it was entered, up or down, and leads back.
	static Ref<Resource> counts(const char *p_state, const char *p_back, int p_by = 1) {
		return state(p_state,
				Array::make(
						make("SCSetVariableAction", {{"variable_name", "times"}, {"operation", 1}, {"value", p_by}})),
				Array::make(transition("FINISHED", p_back)));
	}
	/// Waits for that event, and counts it.
	static Ref<Resource> counter(const char *p_event, const Array &p_actions = Array()) {
		return design(Array::make(state("Waiting", p_actions, Array::make(transition(p_event, "Counting"))),
							  counts("Counting", "Waiting")),
				Array::make(variable("times", 0)));
	}
};

TEST_F(ContinuedTest, AKeyThatIsUpByNowHasBeenLetGo) {
	const Array let_go = Array::make(
			make("SCEventOnInputAction", {{"input_action", "Key: R"}, {"when", 1}, {"event_name", "let go"}}));
	// Held then and up now must count at once, as the key went up between save and load. Held both
	// times, or pressed only since the save, counts at the later release. Up both times counts
	// nothing.
	for (const bool held_then : {true, false}) {
		for (const bool held_now : {true, false}) {
			Node *top = put("Level");
			put("Bow", top, Vector2(), counter("let go", let_go));
			enter(top);
			key(KEY_R, held_then);
			run(0.05);
			save();
			key(KEY_R, held_now);
			load_the_next_day(LEVEL);
			run(0.05);
			const int shots = held_then && !held_now;
			EXPECT_EQ(held("Bow", "times"), Variant(shots)) << held_then << held_now;
			key(KEY_R, false);
			run(0.05);
			// shots and held_now are never both 1, so the sum is 0 or 1: a release that was
			// counted right after the load isn't counted again when the key is set to up once
			// more.
			EXPECT_EQ(held("Bow", "times"), Variant(shots + held_now)) << held_then << held_now;
		}
	}
}

TEST_F(ContinuedTest, WhoeverStandsInATrapIsCaughtOnce) {
	// The same touch is heard in three ways: as the machine's own event, through the collision
	// action, and through the action for any signal. The index goes with the number in Trap0 to
	// Trap2, so a failure's message tells which way it was.
	const Ref<Resource> designs[] = {counter("body_entered"),
			counter("caught", Array::make(make("SCEventOnCollisionAction", {{"event_name", "caught"}}))),
			counter("caught",
					Array::make(make(
							"SCEventOnSignalAction", {{"signal_name", "body_entered"}, {"event_name", "caught"}})))};
	for (const char *flat_or_deep : {"2D", "3D"}) {
		dimension = flat_or_deep;
		Node *top = put("Level");
		put("Hero", top, Vector2(), hero_design);
		for (int i = 0; i < 3; i++) {
			machine_below(solid("Area", vformat("Trap%d", i).utf8().get_data(), top, (float)i * 4), designs[i]);
			solid("CharacterBody", vformat("Wolf%d", i).utf8().get_data(), top, (float)i * 4 + 2, 0.5f);
		}
		enter(top);
		// p_x is the distance from the trap, not from where the wolf was: 0 puts each wolf into
		// its trap, 2 takes it out. The time run afterwards lets the physics notice.
		const auto move_by = [&](float p_x) {
			for (int i = 0; i < 3; i++) {
				in_scene(vformat("Wolf%d", i).utf8().get_data())->set("position", place((float)i * 4 + p_x));
			}
			run(0.2);
		};
		const auto expect = [&](int p_times, const char *p_when) {
			for (int i = 0; i < 3; i++) {
				EXPECT_EQ(held(vformat("Trap%d", i).utf8().get_data(), "times"), Variant(p_times))
						<< dimension << " " << i << " " << p_when;
			}
		};
		move_by(0);
		expect(1, "at first");
		save();
		change(CAVE);
		change(LEVEL);
		run(0.2);
		expect(1, "after a visit");
		// The wolves leave before the load, so loading has to put them back into their traps. To
		// the engine that is a new arrival, but the saved count already has it and must stay 1.
		move_by(2);
		load();
		run(0.2);
		expect(1, "loaded into the running scene");
		load_the_next_day(LEVEL);
		run(0.2);
		expect(1, "the next day");
		move_by(2);
		move_by(0);
		expect(2, "caught again");
	}
}

/// For the engine, the crates are taken out of the barn and put into it as the game is loaded.
TEST_F(ContinuedTest, WhoeverTriesAgainHasCountedTheCratesThatAreInTheBarn) {
	const auto barn = [](const char *p_comes, const char *p_goes, const Array &p_listening = Array()) {
		return design(Array::make(state("Waiting", p_listening,
										  Array::make(transition(p_comes, "More"), transition(p_goes, "Less"))),
							  counts("More", "Waiting"), counts("Less", "Waiting", -1)),
				Array::make(variable("times", 0)));
	};
	const Ref<Resource> designs[] = {barn("body_entered", "body_exited"),
			barn("in", "out",
					Array::make(make("SCEventOnCollisionAction", {{"event_name", "in"}}),
							make("SCEventOnCollisionAction", {{"when", 1}, {"event_name", "out"}}))),
			barn("in", "out",
					Array::make(make("SCEventOnSignalAction", {{"signal_name", "body_entered"}, {"event_name", "in"}}),
							make("SCEventOnSignalAction", {{"signal_name", "body_exited"}, {"event_name", "out"}})))};
	for (const char *flat_or_deep : {"2D", "3D"}) {
		dimension = flat_or_deep;
		Node *top = put("Level");
		// Barns of size 4 stand 20 units apart, and crates of size 0.5 touch one below 2.25 units
		// from its centre. So 5 is outside, 0 is inside, and the next barn is 15 units away from a
		// waiting crate.
		for (int i = 0; i < 3; i++) {
			machine_below(solid("Area", vformat("Barn%d", i).utf8().get_data(), top, (float)i * 20, 4), designs[i]);
			for (const char *crate : {"Staying", "Taken", "Brought", "Falling", "Leaving"}) {
				solid("CharacterBody", (crate + itos(i)).utf8().get_data(), top, (float)i * 20 + 5, 0.5f);
			}
		}
		enter(top);
		const auto move = [&](const char *p_crate, float p_x) {
			for (int i = 0; i < 3; i++) {
				in_scene((p_crate + itos(i)).utf8().get_data())->set("position", place((float)i * 20 + p_x));
			}
		};
		const auto expect = [&](int p_crates, const char *p_when) {
			run(0.2);
			for (int i = 0; i < 3; i++) {
				EXPECT_EQ(held(vformat("Barn%d", i).utf8().get_data(), "times"), Variant(p_crates))
						<< dimension << " " << i << " " << p_when;
			}
		};
		for (const char *crate : {"Staying", "Taken", "Leaving"}) {
			move(crate, 0);
		}
		expect(3, "at first");
		// The barn hears of these only after the game was saved.
		move("Falling", 0);
		move("Leaving", 5);
		// No time passes between the two moves and the save. The saved count is 3 for Staying,
		// Taken and Leaving, while the saved places have Staying, Taken and Falling inside. After
		// a load, Falling adds 1 and Leaving takes 1 away, which is 3 again.
		save();
		for (const char *time : {"once", "twice"}) {
			move("Taken", 5);
			move("Brought", 0);
			expect(3, "before");
			load();
			expect(3, time);
		}
		for (const char *crate : {"Staying", "Taken", "Falling"}) {
			move(crate, 5);
		}
		expect(0, "once all are out");
		move("Staying", 0);
		change(CAVE);
		// The change is only started here, and the loop runs in short steps until the level is
		// there, so the crates can be freed as soon as they are found. The barns must not keep
		// counting a crate that goes before they have settled.
		act(CHANGE, {{"scene_path", LEVEL}});
		while (!in_scene("Staying0")) {
			run(0.01);
		}
		for (const char *crate : {"Staying0", "Staying1", "Staying2"}) {
			in_scene(crate)->queue_free();
		}
		expect(0, "when it is gone as the player is back");
	}
}

/// For the engine, both are somewhere else, and the crate has been off the wagon.
TEST_F(ContinuedTest, AWagonThatHasDrivenOnHasLostNothingWhenThePlayerTriesAgain) {
	Node *top = put("Level");
	// Lost has no way out, so a single body_exited that is heard after the load stays visible in
	// the state, even if the crate is reported back at once.
	machine_below(solid("Area", "Wagon", top, 0, 4),
			design(Array::make(
					state("Loaded", Array(), Array::make(transition("body_exited", "Lost"))), state("Lost", Array()))));
	solid("CharacterBody", "Crate", top, 0, 0.5f);
	enter(top);
	run(0.2);
	save();
	for (const char *each : {"Wagon", "Crate"}) {
		in_scene(each)->set("position", place(30));
	}
	run(0.2);
	load();
	run(0.2);
	EXPECT_EQ(in_scene("Wagon/Machine")->get("current_state").stringify(), "Loaded");
}

/// By then nothing is left of which the engine could tell that it has gone.
TEST_F(ContinuedTest, ADenHearsOfABossWhoWasAboutToVanishAsTheGameWasSavedOrTheSceneLeft) {
	for (const double delay : {0.0, 0.5}) {
		for (const std::string how : {"loaded at once", "loaded the next day", "after a visit"}) {
			// The removal is asked for before the save, so the game is saved with the boss still
			// in the scene but on his way out.
			const Array vanishes =
					Array::make(make("SCQueueFreeAction", {{"delay", delay}}), make(SAVING, doing(SAVE_THE_SCENE)));
			Node *top = put("Level");
			put("Hero", top, Vector2(), hero_design);
			machine_below(solid("Area", "Comes", top, 0, 4), counter("body_entered"));
			machine_below(solid("Area", "Goes", top, 0, 4), counter("body_exited"));
			machine_below(solid("CharacterBody", "Boss", top, 0, 0.5f),
					design(Array::make(state("Fights", Array(), Array::make(transition("die", "Dies"))),
							state("Dies", vanishes))));
			enter(top);
			run(0.2);
			send("Boss", "die");
			if (how == "loaded at once") {
				load();
			} else if (how == "loaded the next day") {
				load_the_next_day(LEVEL);
			} else {
				change(CAVE);
				change(LEVEL);
			}
			run(0.2);
			EXPECT_FALSE(in_scene("Boss")) << delay << " " << how;
			// Comes must not count the boss a second time, and Goes must count his leaving
			// although he is no longer there to leave the area. That makes 1 for both in each of
			// the six rounds.
			for (const char *den : {"Comes", "Goes"}) {
				EXPECT_EQ(held(den, "times"), Variant(1)) << den << " " << delay << " " << how;
			}
		}
	}
}

/// An update has other states for the plate, and the game was saved in the very moment in which the room noticed him.
TEST_F(ContinuedTest, WhoeverHasntHeardOfSomebodyHearsThatHeIsThere) {
	Node *top = put("Level");
	const auto put_area = [&](const char *p_name, float p_x, const Array &p_states) {
		machine_below(solid("Area", p_name, top, p_x), design(p_states));
	};
	put_area("Plate", 0,
			Array::make(state("Up", Array(), Array::make(transition("body_entered", "Down"))), state("Down", Array())));
	// The checkpoint is put before the room and has to hear of the hero first, so that its save
	// catches the room while it is still Quiet. The ASSERT on the saved text makes sure of that;
	// otherwise the last check would prove nothing.
	put_area("Checkpoint", 9,
			Array::make(state("Waiting", Array(), Array::make(transition("body_entered", "Saving"))),
					state("Saving", Array::make(make(SAVING, doing(SAVE_THE_SCENE))))));
	put_area("Room", 9,
			Array::make(state("Quiet", Array(), Array::make(transition("body_entered", "Fight"))),
					state("Fight", Array())));
	solid("CharacterBody", "Stone", top, 0, 0.5f);
	solid("CharacterBody", "Hero", top, 5, 0.5f);
	enter(top);
	run(0.1);
	in_scene("Hero")->set("position", place(9));
	run(0.1);
	ASSERT_EQ(state_of("Plate"), "Down");
	ASSERT_EQ(state_of("Room"), "Fight");
	const char *const path = "user://tallowmere/save.scene.json";
	ASSERT_TRUE(saved(path).contains("Quiet"));
	// The saved state gets a name that the design doesn't have, so the plate can't go on from it.
	// Its way to Down is body_entered, so it has to be told again of the stone that lies on it.
	write(saved(path).replace("Down", "Pressed"), path);
	load_the_next_day(LEVEL);
	run(0.2);
	EXPECT_EQ(state_of("Plate"), "Down");
	EXPECT_EQ(state_of("Room"), "Fight");
}

/// A goal pays, and then has another machine save the game: it has heard of the hero, and is told of him once more in the loaded game.
TEST_F(ContinuedTest, ATouchThatHasHadTheGameSavedIsNewsOnlyToWhoeverHasntHeardOfIt) {
	const auto tell = [](const char *p_event) {
		return make("SCSendEventAction", {{"event_name", p_event}, {"reach", 2}});
	};
	// Adds 1 to times, sends p_tells, and then sends save. The order matters in the case with
	// wake: the busy machine has moved on to Quiet before the game is saved.
	const auto pays = [&](const char *p_event, const Array &p_listening = Array(), const char *p_tells = "save") {
		return Array::make(state("Waiting", p_listening, Array::make(transition(p_event, "Paying"))),
				state("Paying",
						Array::make(make("SCSetVariableAction",
											{{"variable_name", "times"}, {"operation", 1}, {"value", 1}}),
								tell(p_tells), tell("save")),
						Array::make(transition("FINISHED", "Waiting"))));
	};
	const auto leads_to = [](const char *p_state, const Array &p_actions = Array()) {
		return Array::make(
				state("Quiet", Array(), Array::make(transition("body_entered", p_state))), state(p_state, p_actions));
	};
	const auto side_by_side = [](const Array &p_first, const Array &p_second) {
		const Ref<Resource> around = state("Around", Array());
		Array regions;
		for (const Array &states : {p_first, p_second}) {
			regions.push_back(make("SCMachineParallelState", {{"states", states}}));
		}
		around->set("parallel_states", regions);
		return Array::make(around);
	};
	const Array saves = Array::make(make(SAVING, doing(SAVE_THE_SCENE)));
	struct Case {
		const char *what;
		/// Of two machines in one place, in the order in which they are told.
		Array first, second;
		const char *expected;
	};
	// The expected text lists each machine's active states and then its count. In the first case
	// the goal reads Waiting 1, as it had paid before the save and must not pay again. The room
	// reads Fight 0: the save came before it was told, so the loaded game has to tell it.
	for (const Case &each : {
				 Case{"a goal, and a room that is told after it", pays("body_entered"), leads_to("Fight"),
						 "Waiting 1 Fight 0"},
				 Case{"by an action",
						 pays("touch", Array::make(make("SCEventOnCollisionAction", {{"event_name", "touch"}}))),
						 leads_to("Fight"), "Waiting 1 Fight 0"},
				 Case{"by any signal",
						 pays("touch",
								 Array::make(make("SCEventOnSignalAction",
										 {{"signal_name", "body_entered"}, {"event_name", "touch"}}))),
						 leads_to("Fight"), "Waiting 1 Fight 0"},
				 Case{"a counter before a checkpoint", pays("body_entered", Array(), "nobody"),
						 leads_to("Saving", saves), "Waiting 1 Saving 0"},
				 Case{"who was busy then, and waits only now",
						 Array::make(state("Busy", Array(), Array::make(transition("wake", "Quiet"))),
								 leads_to("Fight")[0], leads_to("Fight")[1]),
						 pays("body_entered", Array(), "wake"), "Quiet 0 Waiting 1"},
				 Case{"a flag that rises beside what saves",
						 side_by_side(leads_to("Saved", Array::make(tell("save"))), leads_to("Raised")),
						 leads_to("Fight"), "Saved Raised 0 Fight 0"},
				 Case{"a chest that pauses the game and comes back to where it was shut",
						 leads_to("Choosing", Array::make(make("SCPauseGameAction"))), leads_to("Saving", saves),
						 "Choosing 0 Saving 0"},
		 }) {
		for (const char *flat_or_deep : {"2D", "3D"}) {
			dimension = flat_or_deep;
			Node *top = put("Level");
			put("Saver", top, Vector2(),
					design(Array::make(state("Ready", Array(), Array::make(transition("save", "Saving"))),
							state("Saving", saves, Array::make(transition("FINISHED", "Ready"))))));
			Node *ring = solid("Area", "Ring", top, 9);
			const Array times = Array::make(variable("times", 0));
			// The rename comes before the second machine is added, as siblings can't share the
			// name Machine, and both are looked up by their new names below.
			machine_below(ring, design(each.first, times))->set_name("First");
			machine_below(ring, design(each.second, times))->set_name("Second");
			solid("CharacterBody", "Hero", top, 5, 0.5f);
			enter(top);
			run(0.1);
			in_scene("Hero")->set("position", place(9));
			run(0.1);
			load_the_next_day(LEVEL);
			run(0.2);
			String now;
			for (const char *name : {"Ring/First", "Ring/Second"}) {
				const Array states = in_scene(name)->call("active_states");
				// With several active states this starts at 1 and leaves out the one around the
				// others: Around, Saved, Raised gives Saved Raised. With one state the comparison
				// is 0, and that state is listed.
				for (int64_t i = states.size() > 1; i < states.size(); i++) {
					now += states[i].stringify() + " ";
				}
				now += in_scene(name)->call("get_value", "times").stringify() + " ";
			}
			EXPECT_EQ(now.strip_edges(), each.expected) << dimension << ": " << each.what;
			tree->set_pause(false);
		}
	}
}

TEST_F(ContinuedTest, APotionFromTheBagIsStillInItsQuickSlot) {
	const Ref<Resource> potion = item("Potion");
	// With a path the item can be named in a save and found again. While potion is held here,
	// loading that path gives this very object, which the comparison below asks for.
	potion->take_over_path("res://potion.tres");
	Node *top = put("Level");
	inventory("Bag", put("Hero", top, Vector2(), design(Array::make(state("Idle", Array())))),
			{{"starts_with", Array::make(stack(potion, 3))}});
	inventory("Sack", top);
	enter(top);
	const Array in_bag = in_scene("Hero/Bag")->get("held"), in_sack = in_scene("Sack")->get("held");
	give("Hero", "quick", in_bag[0]);
	give("Hero", "all", in_bag);
	give("Hero", "none", in_sack);
	save();
	act(SAVING, doing(SAVE, {{"slot", "values"}}), {{"none", in_sack}});
	load_the_next_day(LEVEL);
	const auto expect_potions = [&](const Variant &p_stack) {
		ASSERT_TRUE(p_stack.get_validated_object());
		EXPECT_EQ(p_stack.get_validated_object()->get("item"), Variant(potion));
		EXPECT_EQ(p_stack.get_validated_object()->get("how_many"), Variant(3));
	};
	expect_potions(held("Hero", "quick"));
	ASSERT_EQ(Array(held("Hero", "all")).size(), 1);
	expect_potions(Array(held("Hero", "all"))[0]);
	EXPECT_EQ(held("Hero", "none"), Variant(Array()));
}

/// The foe's answer ends his turn; nobody else has led the referee on. So the next battle begins with the hero's turn.
TEST_F(ContinuedTest, ABattleThatWasSavedInTheMiddleHangsNoLaterOne) {
	const auto tells = [](const char *p_whom, const char *p_event) {
		return make("SCSendEventAction",
				{{"event_name", p_event}, {"reach", 3}, {"to_node_path", NodePath(String("../../") + p_whom)}});
	};
	Node *top = put("Level");
	put("Hero", top, Vector2(), hero_design);
	put("Referee", top, Vector2(),
			design(Array::make(state("Heros Turn", Array(), Array::make(transition("strike", "Foes Turn"))),
					state("Foes Turn", Array::make(tells("Foe", "turn")), Array::make(transition("done", "Leaving"))),
					state("Leaving", Array::make(make(CHANGE, {{"scene_path", CAVE}}))))));
	put("Foe", top, Vector2(),
			design(Array::make(state("Waiting", Array(), Array::make(transition("turn", "Striking"))),
					state("Striking", Array::make(make("SCWaitAction", {{"seconds", 0.2}})),
							Array::make(transition("FINISHED", "Answering"))),
					state("Answering", Array::make(tells("Referee", "done")),
							Array::make(transition("FINISHED", "Waiting"))))));
	enter(top);
	send("Referee", "strike");
	// This stops within the foe's wait of 0.2 s, so the save has the referee in Foes Turn and the
	// foe in Striking.
	run(0.05);
	save();
	load_the_next_day(LEVEL);
	ASSERT_EQ(state_of("Referee"), "Foes Turn");
	run(0.5);
	ASSERT_EQ(running(), "Cave");
	// The loaded battle is over by now. Coming back has to begin with the referee's first state;
	// the saved Foes Turn must not be applied a second time.
	change(LEVEL);
	EXPECT_EQ(state_of("Referee"), "Heros Turn");
}

} // namespace
