// The core conditions as a running machine asks them: through a Check that keeps the answer.
#include "machine_stage.h"

#include "world/body_notes.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace stage;

namespace {

// Puts conditions to a Check action that stores its answer in a variable every frame. ask leaves
// the machine running, so a test can change the world, let a frame pass and read answer() again.
// asked is for a single question: it takes the answer given on entering and frees the machine.
// Variables that a condition fills in are therefore read after ask, not after asked. A few tests
// play their own states instead, where the events or the state changes matter.
class CoreConditionsTest : public MachineStage {
protected:
	/// Asks on entering and every frame from then on.
	void ask(const Ref<Resource> &p_condition, Settings p_variables = {}, Node *p_target = nullptr) {
		play(Array::make(make("SCCheckAction",
					 {{"condition", p_condition}, {"store_in", "answer"}, {"run_mode", EVERY_FRAME},
							 {"only_when_it_changes", false}})),
				p_variables, p_target);
	}
	bool answer() { return value("answer"); }
	bool asked(const Ref<Resource> &p_condition, Settings p_variables = {}, Node *p_target = nullptr) {
		ask(p_condition, p_variables, p_target);
		const bool yes = answer();
		memdelete(machine);
		return yes;
	}
};

} // namespace

TEST_F(CoreConditionsTest, ComparesNumbers) {
	enum { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL };
	struct Case {
		double first;
		int test;
		double second;
		bool answer;
	};
	// The difference allowed grows with the numbers: 0.005 passes as equal at 1000, while 0.00002
	// at 0 does not. An unknown test, 9, answers no.
	const Case cases[] = {{1000, EQUALS, 1000.005, true}, {0, EQUALS, 0.00002, false}, {0, NOT_EQUALS, 0.00002, true},
			{2, GREATER, 2, false}, {2, GREATER_OR_EQUAL, 2, true}, {1, LESS, 2, true}, {2, LESS_OR_EQUAL, 2, true},
			{3, 9, 2, false}};
	for (const Case &each : cases) {
		const Ref<Resource> condition =
				make("SCCompareCondition", {{"first", each.first}, {"test", each.test}, {"second", each.second}});
		EXPECT_EQ(asked(condition), each.answer) << each.first << " test " << each.test << " " << each.second;
		// The same resource is asked again with its answer turned round, and that includes the
		// unknown test, which now says yes.
		condition->set("invert", true);
		EXPECT_EQ(asked(condition), !each.answer);
	}
}

TEST_F(CoreConditionsTest, ComparesVariablesWithAnything) {
	enum { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE };
	struct Case {
		Variant held;
		int test;
		Variant value;
		bool answer;
	};
	// EQUALS keeps text and numbers apart, so "3" isn't 3, yet GREATER reads "12" as a number. A
	// vector is compared by its length: (3, 4) is 5 long, which is still at most 5. An empty list
	// counts as false, and any text with something in it, even "no", as true.
	const Case cases[] = {{3, EQUALS, 3.0, true}, {"3", EQUALS, 3, false}, {"12", GREATER, 9, true},
			{StringName("red"), EQUALS, "red", true}, {Vector2(3, 4), LESS_OR_EQUAL, 5, true},
			{Array(), IS_TRUE, 0, false}, {"no", IS_TRUE, 0, true}, {0, IS_FALSE, 0, true}};
	for (const Case &each : cases) {
		EXPECT_EQ(asked(make("SCVariableCondition",
								{{"variable_name", "it"}, {"test", each.test}, {"value", each.value}}),
						  {{"it", each.held}}),
				each.answer)
				<< each.held.stringify().utf8().get_data() << " test " << each.test;
	}
	// A variable that doesn't exist counts as false.
	EXPECT_TRUE(asked(make("SCVariableCondition", {{"variable_name", "missing"}, {"test", IS_FALSE}})));
}

TEST_F(CoreConditionsTest, SeesAVariableChange) {
	// The first question has nothing earlier to compare with, so the answer is no.
	ask(make("SCVariableChangedCondition", {{"variable_name", "list"}}), {{"list", Array::make(1)}});
	EXPECT_FALSE(answer());
	// The push changes the machine's own list, since Arrays share their contents. A condition that
	// kept the list itself would compare it with itself and see no change; it needs a copy.
	Array(value("list")).push_back(2);
	idle();
	EXPECT_TRUE(answer()) << "a change inside the list counts";
	idle();
	EXPECT_FALSE(answer());
}

TEST_F(CoreConditionsTest, ComparesText) {
	enum { EQUALS, NOT_EQUALS, CONTAINS, STARTS_WITH, ENDS_WITH, IS_EMPTY };
	struct Case {
		Variant held;
		int test;
		const char *text;
		bool ignore_case;
		bool answer;
	};
	// Numbers are compared as text: 0 becomes "0", which isn't empty, and 5 equals "5".
	const Case cases[] = {{"Hello World", CONTAINS, "WORLD", true, true},
			{"Hello World", CONTAINS, "WORLD", false, false}, {"Hello", STARTS_WITH, "he", true, true},
			{"Hello", ENDS_WITH, "lo", false, true}, {0, IS_EMPTY, "", true, false}, {5, EQUALS, "5", true, true}};
	for (const Case &each : cases) {
		EXPECT_EQ(asked(make("SCStringCompareCondition",
								{{"variable_name", "it"}, {"test", each.test}, {"text", each.text},
										{"ignore_case", each.ignore_case}}),
						  {{"it", each.held}}),
				each.answer)
				<< each.held.stringify().utf8().get_data() << " test " << each.test;
	}
}

TEST_F(CoreConditionsTest, RollsOnceForAVisit) {
	ask(make("SCChanceCondition", {{"chance", 0.5}, {"once_per_visit", true}}));
	const bool first = answer();
	// Thirty more frames with the same answer would happen by luck about once in a billion runs if
	// it rolled every time.
	for (int i = 0; i < 30; i++) {
		idle();
		EXPECT_EQ(answer(), first);
	}
	memdelete(machine);

	ask(make("SCChanceCondition", {{"chance", 0.5}}));
	int yes = 0;
	for (int i = 0; i < 1000; i++) {
		idle();
		yes += answer();
	}
	// 1000 fair rolls spread by about 16 around 500, so 80 is five times that and a chance failure
	// is very rare.
	EXPECT_NEAR(yes, 500, 80);
}

TEST_F(CoreConditionsTest, WaitsForItsTime) {
	ask(make("SCTimeoutCondition", {{"seconds", 0.5}}));
	run(0.4);
	EXPECT_FALSE(answer());
	run(0.2);
	EXPECT_TRUE(answer());
}

TEST_F(CoreConditionsTest, KnowsTheStateOfAnotherMachine) {
	Node *door = add("Door");
	play_states(Array::make(state("Open", Array())), {}, door);
	// Kept because asked puts its own machine into machine and then frees it.
	Node *other = machine;
	const NodePath handle = add("Handle", door)->get_path();
	// Handle has no machine of its own, so the one on Door above it answers. Without a path, as in
	// the next line, the asking machine is meant.
	EXPECT_TRUE(asked(make("SCInStateCondition", {{"machine_path", handle}, {"state_name", "Open"}})));
	EXPECT_TRUE(asked(make("SCInStateCondition", {{"state_name", "Playing"}})));
	EXPECT_EQ(warnings.size(), 0u);

	// A state name that the other machine doesn't have is probably a typing error, so the no comes
	// with a warning.
	EXPECT_FALSE(asked(make("SCInStateCondition", {{"machine_path", handle}, {"state_name", "Ajar"}})));
	EXPECT_EQ(warnings.size(), 1u);
	other->call("stop");
	EXPECT_FALSE(asked(make("SCInStateCondition", {{"machine_path", handle}, {"state_name", "Open"}})));
	EXPECT_EQ(warnings.size(), 1u) << "a machine that isn't running still has its states";

	// Handle goes along with its parent, so the path now leads nowhere. That is a new reason for a
	// warning, the second in all.
	memdelete(door);
	EXPECT_FALSE(asked(make("SCInStateCondition", {{"machine_path", handle}, {"state_name", "Open"}})));
	ASSERT_EQ(warnings.size(), 2u);
	EXPECT_NE(warnings[1].find("or it is gone by now"), std::string::npos) << warnings[1];
}

TEST_F(CoreConditionsTest, FindsWhatIsNear) {
	Node3D *guard = add<Node3D>("Guard");
	Node3D *high = add<Node3D>("High");
	high->set_position(Vector3(0, 10, 0));
	// The guard is in the group it looks for, at distance 0 from itself, so it has to leave itself
	// out.
	guard->add_to_group("player");
	high->add_to_group("player");
	const auto near = [&](double p_distance, bool p_ignore_height) {
		return asked(
				make("SCDistanceCondition", {{"distance", p_distance}, {"ignore_height", p_ignore_height}}), {}, guard);
	};
	EXPECT_TRUE(near(10, false)) << "exactly as far counts";
	EXPECT_FALSE(near(9.9, false)) << "nobody is near itself";
	// High stands straight above. Without the height the distance is 0 rather than 10.
	EXPECT_TRUE(near(1, true));
	high->remove_from_group("player");
	EXPECT_FALSE(near(100, false));

	EXPECT_FALSE(asked(make("SCDistanceCondition", {{"distance", 100}}), {}, add("Nowhere")));
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("Nowhere is a Node, which has no place"), std::string::npos);
}

TEST_F(CoreConditionsTest, WhoIsNearIsKnownAsAStateBegins) {
	Node2D *guard = add<Node2D>("Guard"), *player = add<Node2D>("Player");
	player->add_to_group("player");
	const Ref<Resource> looks = make("SCCheckAction",
			{{"condition", make("SCDistanceCondition", {{"distance", 10.0}, {"store_in", "who"}})},
					{"true_event", "near"}, {"run_mode", EVERY_FRAME}});
	play_states(Array::make(state("Waiting", Array(), Array::make(transition("go", "Backing"))),
						state("Backing", Array::make(looks), Array::make(transition("near", "Waiting")))),
			{{"who", Variant()}}, guard);
	// The Check finds the player the moment Backing begins: the variable is filled at once, but
	// the "near" it sends must not end the state before a frame has passed. Otherwise the other
	// actions of that state would get no turn.
	machine->call("send_event", "go");
	EXPECT_EQ(value("who"), Variant(player)) << "others in that state aim at him";
	EXPECT_EQ(machine->get("current_state").stringify(), "Backing") << "there is time to walk away";
	run(0.1);
	EXPECT_EQ(machine->get("current_state").stringify(), "Waiting");
}

// ---- Senses ----

/// A character's senses, which find nobody by themselves; the test says what they notice.
static Node *add_senses(Node *p_body) {
	// An empty child comes first, so that the senses can't be found just by taking the first
	// child.
	p_body->add_child(memnew(Node));
	Node *senses = memnew(Node);
	// The script has to be in place before can_see_target is set, as a plain Node has no such
	// property.
	senses->set_script(ResourceLoader::get_singleton()->load("res://addons/tallowmere/runtime/senses.gd"));
	senses->set("can_see_target", true);
	p_body->add_child(senses);
	return senses;
}

TEST_F(CoreConditionsTest, AsksWhatACharacterSees) {
	Node *guard = add("Guard");
	Node *crate = add("Crate");
	const Ref<Resource> sees = make("SCCanSeeCondition", {{"group", "player"}, {"store_seen_in", "seen"}});
	EXPECT_FALSE(asked(sees, {}, guard));
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("Guard has no Perception node"), std::string::npos);

	Node *senses = add_senses(guard);
	EXPECT_FALSE(asked(sees, {}, guard)) << "nobody is there";
	senses->set("target", crate);
	// Crate is noticed but isn't in the group yet, so the answer is no and the variable keeps what
	// it held.
	ask(sees, {{"seen", "nothing"}}, guard);
	EXPECT_FALSE(answer());
	EXPECT_EQ(value("seen"), Variant("nothing"));
	crate->add_to_group("player");
	idle();
	EXPECT_TRUE(answer());
	EXPECT_EQ(value("seen"), Variant(crate));
	// The target is still set here; being noticed is not enough without being in sight.
	senses->set("can_see_target", false);
	idle();
	EXPECT_FALSE(answer());
	EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(CoreConditionsTest, KnowsWhenATargetIsLost) {
	Node *guard = add("Guard");
	Node *senses = add_senses(guard);
	senses->set("can_see_target", false);
	// The guard stands in for a target, as the question here is just how long it has been out of
	// sight. Exactly 0.4 s counts as long enough, and the default wants more than that.
	senses->set("target", guard);
	senses->set("_out_of_sight", 0.4);
	EXPECT_FALSE(asked(make("SCTargetLostCondition"), {}, guard));
	EXPECT_TRUE(asked(make("SCTargetLostCondition", {{"out_of_sight_for", 0.4}}), {}, guard));
	EXPECT_EQ(warnings.size(), 0u);
	// The senses forget a target after 5 s, so a wait of 5 s could never be seen to end. The
	// condition says so instead of silently answering no.
	EXPECT_FALSE(asked(make("SCTargetLostCondition", {{"out_of_sight_for", 5.0}}), {}, guard));
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("waits 5 s out of sight, but its Perception forgets after 5 s"), std::string::npos);

	struct Case {
		const char *what;
		Variant target, lost, heard;
		bool answer;
	};
	const Variant here = Vector2(1, 1);
	// Given up means that there is no target but a place where one was lost. If the last noise
	// came from that same place, (1, 1), the character is on its way there and hasn't given up; a
	// noise at (2, 2) doesn't matter.
	const Case cases[] = {{"nothing was ever there", {}, {}, {}, false}, {"given up", {}, here, {}, true},
			{"it still has one", guard, here, {}, false}, {"it goes to look at a noise", {}, here, here, false},
			{"the noise was elsewhere", {}, here, Vector2(2, 2), true}};
	for (const Case &each : cases) {
		senses->set("target", each.target);
		senses->set("last_lost_position", each.lost);
		senses->set("last_heard_position", each.heard);
		EXPECT_EQ(asked(make("SCTargetLostCondition", {{"only_when_forgotten", true}}), {}, guard), each.answer)
				<< each.what;
	}
}

TEST_F(CoreConditionsTest, KnowsWhatIsInRange) {
	Node2D *guard = add<Node2D>("Guard");
	Node2D *player = add<Node2D>("Player");
	player->set_position(Vector2(3, 0));
	const auto in_range = [&](double p_closer, double p_further, const char *p_variable = "") {
		// The distance starts at -1, which no measurement can give, so a test can tell whether
		// anything was stored.
		ask(make("SCInRangeCondition",
					{{"closer_than", p_closer}, {"but_further_than", p_further}, {"target_variable", p_variable},
							{"store_distance_in", "distance"}}),
				{{"who", player}, {"distance", -1.0}}, guard);
		return answer();
	};
	EXPECT_FALSE(in_range(10, 0)) << "it has noticed nobody";
	EXPECT_EQ(value("distance"), Variant(-1.0));
	EXPECT_TRUE(in_range(10, 0, "who"));
	add_senses(guard)->set("target", player);
	// The player is 3 away and both limits are 3, so each limit includes its own value.
	EXPECT_TRUE(in_range(3, 3));
	// A closer_than of 0 switches that limit off; taken literally, nothing but distance 0 could
	// pass.
	EXPECT_TRUE(in_range(0, 1)) << "no near limit";
	EXPECT_FALSE(in_range(10, 3.01));
	EXPECT_FALSE(in_range(2.99, 0));
	EXPECT_EQ(value("distance"), Variant(3.0)) << "stored whatever the answer";
	EXPECT_EQ(warnings.size(), 0u);
}

TEST_F(CoreConditionsTest, TheSmallerAndTheTallerAreInRangeButNobodyOnAnotherFloor) {
	struct Case {
		Vector2 away;
		bool in_range, from_above;
	};
	// With a reach of 1.5, (1.5, 0.6) is about 1.62 away in a straight line. It counts where y is
	// height, as a difference in size, but not in a 2D game seen from above. A height of 2.5 or 3
	// is another floor and never counts.
	const Case cases[] = {{{1.5, 0}, true, true}, {{1.5, 0.6f}, true, false}, {{1.5, -1}, true, false},
			{{1.6f, 0}, false, false}, {{0, 2.5}, false, false}, {{1, -3}, false, false}};
	const Ref<Resource> near = make("SCInRangeCondition", {{"target_variable", "who"}});
	for (const Case &each : cases) {
		SCOPED_TRACE(std::to_string(each.away.x) + " " + std::to_string(each.away.y));
		near->set("closer_than", 1.5);
		Node3D *other = add<Node3D>("Other");
		other->set_position(Vector3(each.away.x, each.away.y, 0));
		EXPECT_EQ(asked(near, {{"who", other}}, add<Node3D>("Guard")), each.in_range);

		// The same layout in pixels, at 32 to the unit: 1.5 becomes 48. The flat guard is first
		// asked as seen from above, then again after it is noted as seen from the side, which must
		// give the answers of 3D.
		near->set("closer_than", 48);
		CharacterBody2D *flat = add<CharacterBody2D>("Flat"), *guard = add<CharacterBody2D>("FlatGuard");
		flat->set_position(each.away * 32);
		EXPECT_EQ(asked(near, {{"who", flat}}, guard), each.from_above);
		note_seen_from_the_side(guard);
		EXPECT_EQ(asked(near, {{"who", flat}}, guard), each.in_range);
	}
}

// ---- The fast lane ----

TEST_F(CoreConditionsTest, TheFastLaneGivesTheSameAnswers) {
	Node2D *guard = add<Node2D>("Guard");
	Node2D *player = add<Node2D>("Player");
	player->add_to_group("player");
	player->set_position(Vector2(100, 0));
	play(Array::make(make("SCCheckAction",
				 {{"condition", make("SCDistanceCondition", {{"distance", 10.0}})}, {"true_event", "near"},
						 {"false_event", "far"}, {"run_mode", EVERY_FRAME}})),
			{}, guard);
	EXPECT_EQ(heard(), Words{"far"});
	run(0.1);
	// After some frames without a change the machine reports that it rests. The moves that follow
	// must still bring "near" and "far", just as if it had been asking all along.
	EXPECT_TRUE((bool)machine->call("is_resting", 0));
	player->set_position(Vector2(5, 0));
	run(0.1);
	EXPECT_EQ(heard(), Words{"near"});
	player->set_position(Vector2(50, 0));
	run(0.1);
	EXPECT_EQ(heard(), Words{"far"});
	machine->call("stop");
	// The player comes within reach again, but a stopped machine must no longer be woken by it.
	player->set_position(Vector2(5, 0));
	run(0.1);
	EXPECT_EQ(heard(), Words{});
}
