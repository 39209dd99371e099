// How a machine's variables start, and what becomes of data that an event brings.
#include "machine_stage.h"

#include "design/variable.h"

using namespace stage;

namespace {

// Each test plays a machine with one empty state, or with two states joined by an event, and
// compares what its variables hold with expected values. Two tests look right after the start, the
// others once data has been stored, through a real event or by calling the storing method
// directly. The tables check types too, since neither a limit nor event data may turn an int into
// a float.
class ValuesAndLimitsTest : public MachineStage {
protected:
	Node *play_variables(const Array &p_variables) {
		return play_template(design(Array::make(state("Only", Array())), p_variables));
	}
};

} // namespace

// A limit is text that holds a number or another variable's name: health starts at 12, most is
// 10.0, so health becomes the int 10. Where limits cross, the upper one wins, as 3 does here. An
// excess of 0.0005 over 100 is let pass, one of 0.01 is cut.
TEST_F(ValuesAndLimitsTest, LimitsHoldFromTheStart) {
	play_variables(Array::make(variable("health", 12, {{"never_above", "most"}}), variable("most", 10.0),
			variable("fuel", -2.5, {{"never_below", " 0 "}}),
			variable("upside_down", 4, {{"never_below", "5"}, {"never_above", "3"}}),
			variable("close", 100.0005, {{"never_above", "100"}}), variable("beyond", 100.01, {{"never_above", "100"}}),
			variable("title", "x", {{"never_above", "1"}}), variable("lost", 7, {{"never_above", "missing"}})));
	const std::pair<const char *, Variant> expected[] = {{"health", 10}, {"most", 10.0}, {"fuel", 0.0},
			{"upside_down", 3}, {"close", 100.0005}, {"beyond", 100.0}, {"title", "x"}, {"lost", 7}};
	for (const auto &[name, held] : expected) {
		EXPECT_EQ(value(name), held) << name;
		EXPECT_EQ(value(name).get_type(), held.get_type()) << name;
	}
	EXPECT_EQ(machine->call("limits_of", "lost"), Variant(Array::make(Variant(), Variant())));
}

// The share is a percentage of the way between the limits: from 10 to 80, 50 gives 10 + 0.5 * 70 =
// 45. A share outside 0 to 100 stops at a limit, so from 2 to 5, -20 gives 2.0. An upper limit
// that holds text leaves the typed-in number.
TEST_F(ValuesAndLimitsTest, ANumberMayStartPartOfTheWayUp) {
	const int FULL = SCMachineVariable::FULL;
	const int AT_A_SHARE = SCMachineVariable::AT_A_SHARE;
	const struct {
		const char *below, *above;
		int starts;
		double share;
		Variant typed_in, expected;
	} cases[] = {
			{"0", "80", FULL, 50, 1, 80},
			{"0", "most", AT_A_SHARE, 50, 1.0, 40.0},
			{"10", "most", AT_A_SHARE, 50, 1, 45},
			{"", "5", AT_A_SHARE, 50, 1, 3},
			{"", "5", AT_A_SHARE, 150, 1.0, 5.0},
			{"2", "5", AT_A_SHARE, -20, 3.0, 2.0},
			{"0", "", FULL, 50, 1, 1},
			{"0", "title", FULL, 50, 1, 1},
	};
	for (const auto &each : cases) {
		play_variables(Array::make(variable("health", each.typed_in,
										   {{"never_below", each.below}, {"never_above", each.above},
												   {"starts", each.starts}, {"share", each.share}}),
				variable("most", 80), variable("title", "x")));
		EXPECT_EQ(value("health"), each.expected) << each.below << " to " << each.above;
		EXPECT_EQ(value("health").get_type(), each.expected.get_type());
	}
}

// Fractions are cut toward zero, so -3.7 is stored as -3, and the limit holds afterwards, so 99
// becomes 10. Data that can't be converted leaves the old value, while a null variable takes a
// vector as it is.
TEST_F(ValuesAndLimitsTest, EventDataIsMadeToFit) {
	const struct {
		Variant held, data, stored;
	} cases[] = {
			{1, 3.7, 3},
			{1, -3.7, -3},
			{1, true, 1},
			{1, "7", 1},
			{1, 99, 10},
			{1.0, 3, 3.0},
			{2.0, true, 1.0},
			{"a", StringName("b"), "b"},
			{"a", 5, "a"},
			{Variant(), Vector2(1, 2), Vector2(1, 2)},
			{Vector2(), 1, Vector2()},
			{Vector2(), Vector2i(3, -4), Vector2(3, -4)},
			{Vector3(), Vector3i(3, -4, 5), Vector3(3, -4, 5)},
			{Vector2i(), Vector2(3.7f, -4), Vector2i(3, -4)},
			{Vector2(), Vector3(1, 2, 3), Vector2()},
	};
	for (const auto &each : cases) {
		const Array states =
				Array::make(state("Waiting", Array(),
									Array::make(make("SCMachineTransition",
											{{"event", "hit"}, {"to_state", "Hit"}, {"store_data_in", "target"}}))),
						state("Hit", Array()));
		play_template(design(states, Array::make(variable("target", each.held, {{"never_above", "10"}}))));
		machine->call("send_event", "hit", each.data);
		EXPECT_EQ(value("target"), each.stored) << each.held.stringify().utf8().get_data();
		EXPECT_EQ(value("target").get_type(), each.stored.get_type());
		// The transition is taken even where the data was refused.
		EXPECT_EQ(machine->get("current_state").stringify(), "Hit");
	}
	EXPECT_EQ(warnings.size(), 5u) << "one for each that doesn't fit" << testing::PrintToString(warnings);
}

TEST_F(ValuesAndLimitsTest, ALimitThatAnEventBringsPullsItsVariablesDown) {
	play_variables(Array::make(variable("health", 8, {{"never_above", "most"}}), variable("most", 10)));
	EXPECT_TRUE(machine->call("_core_store_event_data", "most", 5));
	EXPECT_EQ(value("health"), Variant(5));
	// Storing the same 5 again changes nothing, and the answer says so.
	EXPECT_FALSE(machine->call("_core_store_event_data", "most", 5));
	EXPECT_TRUE(machine->call("_core_store_event_data", "new", 5));
}
