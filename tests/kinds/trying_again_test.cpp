// Who loads the running scene, such as a hero with "Try again", is back where he was saved, like all others.
#include "saves_stage.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>

using namespace stage;

namespace {

// Saves small scenes while they run, lets an action inside them load the same scene again, and
// compares place, state and variables with what was saved. A test builds its nodes, calls enter
// and save, then moves or hurts somebody whose machine loads. After enter, nodes are looked up
// anew by path with in_scene, so no check depends on a node pointer from before a load.
class TryingAgainTest : public SavingScenesTest {
protected:
	static Ref<Resource> loads() { return make(SAVING, {{"what", LOAD_THE_SCENE}}); }
	static Ref<Resource> waits(double p_seconds) { return make("SCWaitAction", {{"seconds", p_seconds}}); }
	// Joins the active states in the order the machine gives them, so that parallel parts are
	// compared at once: "Playing Air Trying" is the outer state, then the state of each region.
	String states_of(const char *p_path) const {
		const Array states = machine_in(in_scene(p_path))->call("active_states");
		PackedStringArray names;
		for (int64_t i = 0; i < states.size(); i++) {
			names.push_back(states[i].stringify());
		}
		return String(" ").join(names);
	}
};

} // namespace

TEST_F(TryingAgainTest, OnceHisStateHasDoneAllElse) {
	// moves and asks_time both have run_mode 1 but count differently. moves can't lead out of the
	// state, so the hero goes back at once. asks_time can still send "on", so with a transition
	// for "on" it keeps him in Trying until its 0.3 seconds are over.
	const Ref<Resource> moves = make("SCSetVariableAction",
								{{"variable_name", "way"}, {"operation", 1}, {"value", 1}, {"run_mode", 1}}),
						hears_key = make("SCEventOnInputAction", {{"input_action", "Key: R"}, {"event_name", "on"}}),
						asks_time = make("SCCheckAction",
								{{"condition", make("SCTimeoutCondition", {{"seconds", 0.3}})}, {"true_event", "on"},
										{"run_mode", 1}});
	const struct {
		const char *how;
		Array actions, ways;
		// The state right after "die", and the one half a second later. With waits(0.3) that is
		// Trying, then the saved Jumping. With a FINISHED transition it is Standing both times,
		// since a way on goes before the saved state.
		const char *at_once, *later;
	} cases[] = {
			{"nothing else", Array::make(loads()), Array(), "Jumping", "Jumping"},
			{"it waits", Array::make(loads(), waits(0.3)), Array(), "Trying", "Jumping"},
			{"it moves for ever", Array::make(moves, loads()), Array(), "Jumping", "Jumping"},
			{"it leads on", Array::make(loads()), Array::make(transition("FINISHED", "Standing")), "Standing",
					"Standing"},
			{"a key leads on", Array::make(loads(), hears_key), Array::make(transition("on", "Standing")), "Trying",
					"Trying"},
			{"time leads on", Array::make(loads(), asks_time), Array::make(transition("on", "Standing")), "Trying",
					"Standing"},
			{"no way on for the key", Array::make(loads(), hears_key), Array(), "Jumping", "Jumping"},
	};
	for (const auto &[how, actions, ways, at_once, later] : cases) {
		SCOPED_TRACE(how);
		Node *top = put("Level");
		put("Hero", top, Vector2(1, 1),
				design(Array::make(state("Standing", Array(),
										   Array::make(transition("jump", "Jumping"), transition("die", "Trying"))),
							   state("Jumping", Array(), Array::make(transition("land", "Standing"))),
							   state("Trying", actions, ways)),
						Array::make(variable("way", 0))));
		enter(top);
		// He is saved in Jumping, not in the state he starts in, so a hero who merely began afresh
		// would be noticed where Jumping is expected.
		send("Hero", "jump");
		save();
		for (int time = 0; time < 2; time++) {
			// Only Standing has a transition for "die", so a hero who came back in Jumping has to
			// land first.
			if (state_of("Hero") == "Jumping") {
				send("Hero", "land");
			}
			in_scene("Hero")->set("position", Vector2(9, 9));
			send("Hero", "die");
			EXPECT_EQ(state_of("Hero"), at_once);
			EXPECT_EQ(place_of("Hero"), Vector2(1, 1));
			run(0.5);
			EXPECT_EQ(state_of("Hero"), later);
			// Trying could be left here only by a key press, which doesn't come, so "die" would do
			// nothing in a second round. The break ends this row, not the whole table.
			if (String(later) == "Trying") {
				break;
			}
		}
	}
}

// What runs beside that doesn't wait for it, and a game that is saved meanwhile knows where he goes.
TEST_F(TryingAgainTest, OfPartsBesideEachOtherOnlyOneWaits) {
	const auto region = [](const Array &states) {
		const Ref<Resource> made = make("SCMachineParallelState");
		made->set("states", states);
		return made;
	};
	const Ref<Resource> playing = state("Playing", Array());
	playing->set("parallel_states",
			Array::make(region(Array::make(state("Ground", Array(), Array::make(transition("jump", "Air"))),
								state("Air", Array(), Array::make(transition("land", "Ground"))))),
					region(Array::make(state("Alive", Array(), Array::make(transition("die", "Trying"))),
							state("Trying", Array::make(loads(), waits(0.3)))))));
	Node *top = put("Level");
	put("Hero", top, Vector2(), design(Array::make(playing)));
	enter(top);
	send("Hero", "jump");
	save();
	send("Hero", "land");
	send("Hero", "die");
	EXPECT_EQ(states_of("Hero"), "Playing Air Trying");
	// This save falls into the wait of the second region. It has to hold Ground, where the first
	// region is now, and Alive, where the second is headed, instead of Trying.
	send("Hero", "land");
	save();
	send("Hero", "jump");
	// The wait runs out and the second region goes on to Alive. The first keeps the Air it has
	// just jumped to, although the newest save says Ground.
	run(0.5);
	EXPECT_EQ(states_of("Hero"), "Playing Air Alive");
	load_the_next_day(LEVEL);
	EXPECT_EQ(states_of("Hero"), "Playing Ground Alive");
}

TEST_F(TryingAgainTest, AGameOverThatHasComeSinceGoes) {
	for (const bool is_asked : {true, false}) {
		// wait_for_previous holds the load back until the 0.1 seconds are over, which leaves a
		// moment to find Over in the scene.
		const Ref<Resource> tries = state("Trying",
				Array::make(waits(0.1), make(SAVING, {{"what", LOAD_THE_SCENE}, {"wait_for_previous", true}})));
		const Ref<Resource> over = file(is_asked ? "res://over.tscn" : "res://later.tscn",
				put("Over", nullptr, Vector2(),
						design(is_asked ? Array::make(
												  state("Asking", Array(), Array::make(transition("again", "Trying"))),
												  tries)
										: Array::make(tries))));
		Node *top = put("Level");
		put("Hero", top, Vector2(),
				design(Array::make(state("Standing", Array(), Array::make(transition("die", "Dead"))),
						state("Dead",
								Array::make(make("SCInstantiateAction",
										{{"scene", over}, {"parent_path", NodePath("../..")}}))))));
		enter(top);
		save();
		for (int time = 0; time < 2; time++) {
			send("Hero", "die");
			// 0.05 seconds are less than the wait of 0.1, so Over is still there. The 0.3 seconds
			// below outlast that wait.
			run(0.05);
			ASSERT_NE(in_scene("Over"), nullptr) << is_asked;
			if (is_asked) {
				send("Over", "again");
			}
			run(0.3);
			EXPECT_EQ(in_scene("Over"), nullptr) << is_asked;
			EXPECT_EQ(state_of("Hero"), "Standing") << is_asked;
		}
	}
}

// A trap that was on as the game was saved is on again before all stand where they did then.
TEST_F(TryingAgainTest, NoTrapStrikesWhereHeDied) {
	const auto put_box = [](Node *p_box, const char *p_script, Node *p_below) {
		p_box->set_name("Box");
		p_box->set_script(ResourceLoader::get_singleton()->load(p_script));
		p_below->add_child(p_box);
	};
	const auto sets = [](bool p_on) {
		return Array::make(
				make("SCSetPropertyAction", {{"node_path", NodePath("../Box")}, {"property", "on"}, {"value", p_on}}));
	};
	Node *top = put("Level");
	Node *hero = put("Hero", top, Vector2(500, 0),
			design(Array::make(state("Standing", Array(), Array::make(transition("DIED", "Trying"))),
						   state("Trying", Array::make(loads()))),
					Array::make(variable("health", 3))));
	CollisionShape2D *shape = memnew(CollisionShape2D);
	shape->set_shape(memnew(CircleShape2D));
	Node *skin = memnew(Area2D);
	skin->add_child(shape);
	put_box(skin, "res://addons/tallowmere/runtime/hurt_box.gd", hero);
	put_box(memnew(Node), "res://addons/tallowmere/runtime/hit_box.gd",
			put("Trap", top, Vector2(),
					design(Array::make(state("On", sets(true), Array::make(transition("stop", "Off"))),
							state("Off", sets(false))))));
	enter(top);
	save();
	// The trap was saved while on and is off from here, so the hero can stand in it unharmed until
	// the hit of 9 on his 3 health kills him. The load then has to switch the trap on and take him
	// away from it.
	send("Trap", "stop");
	in_scene("Hero")->set("position", Vector2());
	run(0.1);
	in_scene("Hero/Box")->call("take_hit", 9);
	run(0.1);
	EXPECT_EQ(place_of("Hero"), Vector2(500, 0));
	// Had the trap struck during the load, a point would be missing here, as one is below when he
	// stands in it again.
	EXPECT_EQ(held("Hero", "health"), Variant(3));
	in_scene("Hero")->set("position", Vector2());
	run(0.1);
	EXPECT_EQ(held("Hero", "health"), Variant(2)) << "it is on again";
}

/// A clock saves the game while somebody lies there. When that ends the game for all, he would lie there for ever.
TEST_F(TryingAgainTest, WhoseDeathEndsTheGameForAllIsSavedAlive) {
	const auto tells = [](const char *p_event, int p_reach = 2) {
		return make("SCSendEventAction", {{"event_name", p_event}, {"reach", p_reach}});
	};
	const auto once_over = [](const char *p_to) { return Array::make(transition("FINISHED", p_to)); };
	const auto dead = [](const Array &p_actions, const Array &p_ways = Array()) {
		return state("Dead", p_actions, p_ways);
	};
	// A Judge built from these goes by "lost" from Playing to Lost, 0.2 seconds later to Loading,
	// and after the load back to Playing. asks_for_others looks for a left of 0, but left starts
	// at 1 and nothing here changes it, so "again" isn't sent. looks_at_health sends "low" once
	// health is 0.
	const Ref<Resource> again = state("Again", Array::make(loads()), once_over("Standing")),
						fades = state("Lost", Array::make(waits(0.2)), once_over("Loading")),
						loading = state("Loading", Array::make(loads()), once_over("Playing")),
						plays = state("Playing", Array(), Array::make(transition("lost", "Lost"))),
						asks_for_others = make("SCCheckAction",
								{{"condition", make("SCVariableCondition", {{"variable_name", "left"}, {"value", 0}})},
										{"true_event", "again"}, {"run_mode", 1}}),
						looks_at_health = make("SCCheckAction",
								{{"condition",
										 make("SCVariableCondition", {{"variable_name", "health"}, {"value", 0}})},
										{"true_event", "low"}, {"run_mode", 1}});
	const struct {
		const char *how;
		Array death, judge;
		// True means that the second save must show Ann alive as in the first one, false that she
		// is kept dead where she fell.
		bool ends_for_all, is_player = true;
		const char *notices = "DIED";
		// Seconds between the blow and the second save. 0.1 falls into a wait of 0.2. After 12, a
		// judge that waits 11 and then 4 seconds is one second into Hurry and has 3 left before it
		// loads.
		double saved_after = 0.1;
		// 99 is far more than the 3 health. The row with the pit takes 0, because there the
		// Judge's own action does the harm.
		int harm = 99;
	} cases[] = {
			{"he loads himself", Array::make(dead(Array::make(waits(0.2)), once_over("Again")), again), Array(), true},
			{"he sees it by his health", Array::make(dead(Array::make(waits(0.2)), once_over("Again")), again), Array(),
					true, true, "low"},
			{"the level hears of it", Array::make(dead(Array::make(tells("lost")))), Array::make(plays, fades, loading),
					true},
			{"he is gone", Array::make(dead(Array::make(tells("lost"), make("SCQueueFreeAction")))),
					Array::make(plays, fades, loading), true},
			{"to another scene",
					Array::make(dead(Array::make(waits(0.2)), once_over("Again")),
							state("Again", Array::make(make(CHANGE, {{"scene_path", TITLE}})))),
					Array(), true},
			{"he lies there", Array::make(dead(Array())), Array::make(plays, fades, loading), false},
			{"he gets up", Array::make(dead(Array::make(waits(0.2)), once_over("Standing"))), Array(), false},
			{"the level had a time limit before", Array::make(dead(Array())),
					Array::make(state("Playing", Array::make(waits(300)), once_over("Loading")), loading), false},
			{"somebody has some time to help him up", Array::make(dead(Array::make(tells("lost")))),
					Array::make(plays, state("Lost", Array::make(waits(11)), once_over("Hurry")),
							state("Hurry", Array::make(waits(4)), once_over("Loading")), loading),
					true, true, "DIED", 12},
			{"the pit that hurts him loads it", Array::make(dead(Array())),
					Array::make(state("Playing", Array(), Array::make(transition("limit", "Pit"))),
							state("Pit",
									Array::make(make("SCHurtAction",
														{{"target_path", NodePath("../../Ann")}, {"damage", 99}}),
											waits(2)),
									once_over("Loading")),
							loading),
					true, true, "DIED", 0.1, 0},
			{"a time limit begins later", Array::make(dead(Array::make(tells("lost")))),
					Array::make(plays, state("Lost", Array(), Array::make(transition("limit", "Hurry"))),
							state("Hurry", Array::make(waits(300)), once_over("Loading")), loading),
					false, true, "DIED", 12},
			{"he waits until all are dead",
					Array::make(dead(Array::make(asks_for_others), Array::make(transition("again", "Again"))), again),
					Array(), false},
			{"the level counts who is left", Array::make(dead(Array::make(tells("lost")))),
					Array::make(state("Playing", Array(), Array::make(transition("lost", "Counting"))),
							state("Counting", Array::make(tells("some", 0)),
									Array::make(transition("some", "Playing"), transition("none", "Lost"))),
							fades, loading),
					false},
			{"the boss behind whom the next level comes",
					Array::make(dead(Array::make(waits(0.2)), once_over("Again")),
							state("Again", Array::make(make(CHANGE, {{"scene_path", TITLE}})))),
					Array(), false, false},
	};
	for (const auto &[how, death, judge, ends_for_all, is_player, notices, saved_after, harm] : cases) {
		SCOPED_TRACE(how);
		// Arrays share their content when assigned, so push_front without duplicate would change
		// the table's own row.
		Array states = death.duplicate();
		states.push_front(state("Standing", Array::make(looks_at_health), Array::make(transition(notices, "Dead"))));
		const Ref<Resource> player = design(states, Array::make(variable("health", 3), variable("left", 1)));
		Node *top = put("Level");
		for (const char *name : {"Ann", "Ben"}) {
			Node *box = Object::cast_to<Node>(ClassDB::instantiate("Node"));
			box->set_name("Box");
			box->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/hurt_box.gd"));
			put(name, top, Vector2(1, 1), player)->add_child(box);
		}
		// The second argument makes the group persistent. Other groups are left out when a scene
		// is packed.
		top->get_node<Node>("Ben")->add_to_group("player", true);
		// The last row has the same states as "to another scene" and differs in this alone, which
		// turns the expected answer round.
		if (is_player) {
			top->get_node<Node>("Ann")->add_to_group("player", true);
		}
		if (!judge.is_empty()) {
			put("Judge", top, Vector2(), design(judge));
		}
		enter(top);
		save();
		in_scene("Ann")->set("position", Vector2(9, 9));
		in_scene("Ann/Box")->call("take_hit", harm);
		run(saved_after);
		if (!judge.is_empty()) {
			// Two rows react to this: one opens the pit that hurts Ann, the other begins a wait of
			// 300 seconds just before the save. The remaining judges are in states without a
			// transition for "limit".
			send("Judge", "limit");
		}
		// Made while Ann is down. What the load brings tells which moment was kept: (1, 1) with 3
		// health, or (9, 9) with 0.
		save();
		load_the_next_day(LEVEL);
		ASSERT_NE(in_scene("Ann"), nullptr);
		EXPECT_EQ(place_of("Ann"), ends_for_all ? Vector2(1, 1) : Vector2(9, 9));
		EXPECT_EQ(held("Ann", "health"), Variant(ends_for_all ? 3 : 0));
		EXPECT_EQ(state_of("Ann"), ends_for_all ? "Standing" : "Dead");
		// If saving were still held back after the load, Ben would return to his old place instead
		// of (5, 5).
		in_scene("Ben")->set("position", Vector2(5, 5));
		save();
		load_the_next_day(LEVEL);
		EXPECT_EQ(place_of("Ben"), Vector2(5, 5)) << "once that is over, the game is saved again";
	}
}
