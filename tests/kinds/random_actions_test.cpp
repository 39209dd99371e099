// Random Number and Random Seed.
#include "kind_stage.h"

#include <set>

using namespace stage;

namespace {
class RandomActionsTest : public KindStage {
protected:
	// Runs the action once with these bounds and returns what it left in "number". Through
	// p_variables a test can give that variable a value, and so a type, beforehand.
	Variant drawn(double p_minimum, double p_maximum, bool p_whole, const Settings &p_variables = {}) {
		return after("SCRandomNumberAction",
				{{"minimum", p_minimum}, {"maximum", p_maximum}, {"whole_numbers", p_whole}, {"store_in", "number"}},
				p_variables, "number");
	}
};
} // namespace

TEST_F(RandomActionsTest, RandomNumberDrawsEveryWholeNumberBetweenItsBounds) {
	struct Case {
		double minimum;
		double maximum;
		std::set<int64_t> numbers;
	};
	// The bounds may come in either order. Where no whole number lies between them, the expected
	// result is the minimum rounded to the nearest, halves away from zero, so order matters there:
	// -2.5 to -2.2 gives -3, but -2.2 to -2.5 gives -2.
	const Case cases[] = {
			{1, 6, {1, 2, 3, 4, 5, 6}},
			{6, 1, {1, 2, 3, 4, 5, 6}},
			{1.5, 3.5, {2, 3}},
			{5e9, 5e9 + 2, {5000000000, 5000000001, 5000000002}},
			// No whole number lies between these.
			{1.5, 1.7, {2}},
			{0.2, 0.8, {0}},
			{-2.5, -2.2, {-3}},
			{-2.2, -2.5, {-2}},
			// Further out than an int reaches.
			{1e30, 2e30, {INT64_MAX}},
			{-2e30, -1e30, {INT64_MIN}},
	};
	for (const Case &each : cases) {
		std::set<int64_t> numbers;
		// With six equally likely numbers, 100 draws miss one of them about once in 14 million
		// runs, so a missing number points to the bounds rather than to bad luck.
		for (int i = 0; i < 100; i++) {
			const Variant number = drawn(each.minimum, each.maximum, true);
			EXPECT_EQ(number.get_type(), Variant::INT);
			numbers.insert(number);
		}
		EXPECT_EQ(numbers, each.numbers) << each.minimum << " to " << each.maximum;
	}
}

TEST_F(RandomActionsTest, RandomNumberSuitsItsVariable) {
	for (int i = 0; i < 20; i++) {
		const Variant number = drawn(5, -5, false, {{"number", 0.0}});
		EXPECT_EQ(number.get_type(), Variant::FLOAT);
		EXPECT_LE(std::abs((double)number), 5);
	}
	// The variable's type decides: an int stays an int even though whole_numbers is off.
	EXPECT_EQ(drawn(0, 10, false, {{"number", 0}}).get_type(), Variant::INT);
	expect_same(drawn(5, 5, false), 5.0, "equal bounds");
}

TEST_F(RandomActionsTest, TheSameSeedMakesTheSameChoices) {
	const Ref<Resource> number = make("SCRandomNumberAction", {{"store_in", "number"}});
	// The seed action has to come first, as it settles what the number action then draws.
	const auto number_after = [&](const Settings &p_seed) {
		play(Array::make(make("SCRandomSeedAction", p_seed), number));
		return value("number");
	};
	const Variant first = number_after({{"pick", 1}, {"use_seed", 42}, {"store_in", ""}});
	EXPECT_EQ(value("seed"), Variant());
	EXPECT_EQ(number_after({{"pick", 1}, {"use_seed", 42}}), first);
	EXPECT_NE(number_after({{"pick", 1}, {"use_seed", 43}}), first);

	const Variant fresh = number_after({});
	// Kept before the last run below replaces it. Replaying it through use_seed must give the same
	// number as the fresh run.
	const int64_t seed = value("seed");
	EXPECT_GE(seed, 1);
	EXPECT_LE(seed, 999999);
	EXPECT_EQ(number_after({{"pick", 1}, {"use_seed", seed}}), fresh);
	number_after({});
	EXPECT_NE(value("seed"), Variant(seed)) << "a new one each time";
}

TEST_F(RandomActionsTest, SayWhatTheyDoAndLack) {
	expect_summaries({
			{"SCRandomNumberAction", {{"maximum", 2.5}, {"store_in", "luck"}}, "luck = random 0 to 2.5"},
			{"SCRandomSeedAction", {}, "Follow a new seed, stored in seed"},
			{"SCRandomSeedAction", {{"pick", 1}, {"use_seed", 42}, {"store_in", ""}}, "Follow seed 42"},
	});
	// The field use_seed appears only once pick is 1.
	expect_shown({
			{"SCRandomSeedAction", {}, "pick store_in"},
			{"SCRandomSeedAction", {{"pick", 1}}, "pick use_seed store_in"},
	});
	expect_complaints({{"SCRandomNumberAction", {}, "Random Number on Machine: no variable is picked"}});
}
