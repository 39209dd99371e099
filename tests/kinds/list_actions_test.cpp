// The actions on lists, tables and high scores.
#include "kinds/data/high_scores.h"
#include "kinds/data/lists.h"
#include "kind_stage.h"

#include <cmath>

using namespace stage;

namespace {

// Plays the list, table and high score actions and checks the variable, the stored answer and the
// events after each. Single operations are written as rows of cases: expect_done() hands each row
// to work(), which plays one action in a fresh machine and reads the results before freeing it.
// The longer tests play two actions that touch the same variables, where the order of writing and
// telling decides the result. The last ones compare the sentences, warnings and settings that the
// editor shows.
class ListActionsTest : public KindStage {
protected:
	struct Done {
		Variant held;
		Variant answer;
		Words events;
	};
	/// Plays one action on a list or a table. Its answer goes over "untouched", and its event is called "missing".
	Done work(int p_operation, Settings p_settings, const Variant &p_held) {
		// The held value picks the action: an array gets the list action and everything else the
		// table action. Their variables are called "list" and "table" because the actions use
		// those names when told no other.
		const bool is_list = p_held.get_type() == Variant::ARRAY;
		const char *variable = is_list ? "list" : "table";
		p_settings.push_back({"operation", p_operation});
		p_settings.push_back({"store_in", "answer"});
		p_settings.push_back({is_list ? "empty_event" : "missing_event", "missing"});
		play(Array::make(make(is_list ? "SCArrayAction" : "SCDictionaryAction", p_settings)),
				{{variable, p_held}, {"answer", "untouched"}});
		// Everything is read from the machine, so it has to be collected before the machine is
		// freed.
		const Done done = {value(variable), value("answer"), heard()};
		memdelete(machine);
		return done;
	}

	// The answer variable begins with this. Finding it again shows that the action stored nothing,
	// which an empty value could not tell apart from an empty answer.
	const Variant none = "untouched";
	const Words missing{"missing"};
	template <typename T>
	struct Case {
		int operation;
		Settings settings;
		T before;
		T after;
		// A row that names no answer claims that none is stored, and one without events claims
		// that none is heard.
		Variant answer = "untouched";
		Words events = {};
	};
	template <typename T>
	void expect_done(const std::vector<Case<T>> &p_cases) {
		for (size_t i = 0; i < p_cases.size(); i++) {
			const Case<T> &each = p_cases[i];
			// The rows are built in place and have no names, so a failure is told by its position
			// and operation.
			const std::string what = "case " + std::to_string(i) + ", operation " + std::to_string(each.operation);
			const Done done = work(each.operation, each.settings, each.before);
			EXPECT_EQ(done.held, Variant(each.after)) << what;
			expect_same(done.answer, each.answer, what);
			EXPECT_EQ(done.events, each.events) << what;
		}
	}

	// A Dictionary keeps the order in which its entries were added, so the order written here is
	// the one that KEYS gives back and that ties fall back on.
	static Dictionary table(std::initializer_list<std::pair<const char *, Variant>> p_entries) {
		Dictionary made;
		for (const auto &[name, value] : p_entries) {
			made[name] = value;
		}
		return made;
	}
	static Dictionary entry(const char *p_name, const Variant &p_score) {
		return table({{"name", p_name}, {"score", p_score}});
	}
};

} // namespace

// ---- Array ----

TEST_F(ListActionsTest, AListIsChangedAndAsked) {
	using enum SCArrayAction::Operation;
	const Array abc{"a", "b", "c"};
	// Has "a" twice, to show that ERASE takes out the first match and leaves the other.
	const Array aba{"a", "b", "a"};
	// Negative indexes count from the end: -1 reads "c", and -4 in a list of three is a miss.
	// INSERT counts gaps instead, so -1 is behind the last item and -2 before it, and a place too
	// far out is moved to the nearest end. The INT64 limits catch an index that overflows when the
	// size is added. Sorting puts numbers before texts and "a9" before "a10". APPEND_ARRAY may be
	// given the list itself and must stop at its first length.
	expect_done<Array>({
			{APPEND, {{"item", 1}}, abc, {"a", "b", "c", 1}},
			{ERASE, {{"item", "a"}}, aba, {"b", "a"}},
			{ERASE, {{"item", "x"}}, abc, abc},
			{GET, {{"index", -1}}, abc, abc, "c"},
			{GET, {{"index", 3}}, abc, abc, none, missing},
			{GET, {{"index", -4}}, abc, abc, none, missing},
			{GET, {{"index", INT64_MIN}}, abc, abc, none, missing},
			{SIZE, {}, abc, abc, 3},
			{PICK_RANDOM, {}, {"a"}, {"a"}, "a"},
			{PICK_RANDOM, {}, {}, {}, none, missing},
			{CLEAR, {}, abc, {}},
			{HAS, {{"item", 1.0}}, {2, 1}, {2, 1}, true},
			{HAS, {{"item", "x"}}, abc, abc, false, missing},
			{INSERT, {{"item", "x"}, {"index", 1}}, abc, {"a", "x", "b", "c"}},
			{INSERT, {{"item", "x"}, {"index", INT64_MAX}}, abc, {"a", "b", "c", "x"}},
			{INSERT, {{"item", "x"}, {"index", -1}}, abc, {"a", "b", "c", "x"}},
			{INSERT, {{"item", "x"}, {"index", -2}}, abc, {"a", "b", "x", "c"}},
			{INSERT, {{"item", "x"}, {"index", INT64_MIN}}, abc, {"x", "a", "b", "c"}},
			{SET, {{"item", "x"}, {"index", -3}}, abc, {"x", "b", "c"}},
			{SET, {{"item", "x"}, {"index", 3}}, abc, abc, none, missing},
			{REMOVE_AT, {{"index", 1}}, abc, {"a", "c"}},
			{REMOVE_AT, {{"index", 0}}, {}, {}, none, missing},
			{FIND, {{"item", StringName("b")}}, abc, abc, 1},
			{FIND, {{"item", "x"}}, abc, abc, -1, missing},
			{SORT, {}, {10, "b", 2, "A", 2.5, "a10", "a9"}, {2, 2.5, 10, "A", "a9", "a10", "b"}},
			{SORT_DESCENDING, {}, {10, "b", 2, "A", 2.5}, {"b", "A", 10, 2.5, 2}},
			{APPEND_ARRAY, {{"other_array_variable", "list"}}, {1, 2}, {1, 2, 1, 2}},
			{RESIZE, {{"new_size", 3}}, {"a"}, {"a", Variant(), Variant()}},
			{RESIZE, {{"new_size", 1}}, abc, {"a"}},
			{REVERSE, {}, abc, {"c", "b", "a"}},
	});
}

TEST_F(ListActionsTest, AListIsMadeAndItsItemsMayComeFromAVariable) {
	// No list called "new" is declared, so the action has to make it.
	const Ref<Resource> append = make("SCArrayAction", {{"list_variable", "new"}, {"item_variable", "door"}});
	play(Array::make(append), {{"door", "red"}});
	EXPECT_EQ(value("new"), Variant(Array{"red"}));
}

TEST_F(ListActionsTest, NobodyElsesListIsChanged) {
	const Ref<Resource> append = make("SCArrayAction", {{"item", Array{1}}});
	play(Array::make(append), {{"list", Array()}});
	// An Array is handed around by reference. If the second append worked on it in place, this one
	// would grow to 2 items as well.
	const Array held_elsewhere = value("list");
	machine->call("restart_state", machine->get("current_state"));
	EXPECT_EQ(held_elsewhere.size(), 1);

	// The item is an array itself. Changing it inside the list must not reach the action's own
	// setting, or the next play would append [1, 2].
	Array(Array(value("list"))[0]).push_back(2);
	EXPECT_EQ(append->get("item"), Variant(Array{1})) << "the design is played again";
}

TEST_F(ListActionsTest, AnItemMovesFromListToList) {
	struct Case {
		const char *to;
		int index;
		Array deck;
		Variant there;
		Words events = {};
	};
	// A list can be its own target: 1 leaves the front and goes on the end, which gives 2, 3, 1. A
	// target that doesn't exist is made, but not for a miss: with index 3 of three items "new"
	// still holds nothing.
	const Case cases[] = {
			{"hand", 0, {2, 3}, Array{9, 1}},
			{"new", -1, {1, 2}, Array{3}},
			{"new", 3, {1, 2, 3}, Variant(), missing},
			{"list", 0, {2, 3, 1}, Array{2, 3, 1}},
			{"list", -4, {1, 2, 3}, Array{1, 2, 3}, missing},
	};
	for (const Case &each : cases) {
		play(Array::make(make("SCArrayAction",
					 {{"operation", SCArrayAction::MOVE_ITEM}, {"index", each.index}, {"store_moved_item_in", each.to},
							 {"empty_event", "missing"}})),
				{{"list", Array{1, 2, 3}}, {"hand", Array{9}}});
		// Source and target are both checked, as an item could be lost between them or end up in
		// both.
		EXPECT_EQ(value("list"), Variant(each.deck)) << each.to << each.index;
		EXPECT_EQ(value(each.to), each.there) << each.to << each.index;
		EXPECT_EQ(heard(), each.events) << each.to << each.index;
		memdelete(machine);
	}
}

TEST_F(ListActionsTest, ASeedRepeatsWhatChanceDoes) {
	const Array shuffle_and_pick = Array::make(make("SCArrayAction", {{"operation", SCArrayAction::SHUFFLE}}),
			make("SCArrayAction", {{"operation", SCArrayAction::PICK_RANDOM}, {"store_in", "picked"}}));
	Array numbers;
	for (int i = 0; i < 50; i++) {
		numbers.push_back(i);
	}
	const auto played = [&](int p_seed) {
		// The actions draw from Godot's global random numbers, so the seed has to be set before
		// each play and not once for all three.
		UtilityFunctions::seed(p_seed);
		play(shuffle_and_pick, {{"list", numbers}});
		const Array result{value("list"), value("picked")};
		memdelete(machine);
		return result;
	};
	const Array first = played(5);
	EXPECT_EQ(first, played(5));
	EXPECT_NE(first, played(6));
	Array shuffled = first[0];
	EXPECT_NE(shuffled, numbers);
	// Sorting undoes the shuffle. If the numbers are all back, none was lost or doubled.
	shuffled.sort();
	EXPECT_EQ(shuffled, numbers);
}

TEST_F(ListActionsTest, WhatTheEventChangesStays) {
	// The first action sends "missing" while it is still at work, and that event leads straight to
	// the second, which changes the same variable. Whatever the first does after telling must not
	// write its older copy back.
	const auto leads_on = [](const Ref<Resource> &p_first, const Ref<Resource> &p_then) {
		return Array::make(state("Looking", Array::make(p_first), Array::make(transition("missing", "Filling"))),
				state("Filling", Array::make(p_then)));
	};
	play_states(leads_on(make("SCArrayAction",
								 {{"operation", SCArrayAction::PICK_RANDOM}, {"store_in", "card"},
										 {"empty_event", "missing"}}),
						make("SCArrayAction", {{"item", "ace"}})),
			{{"list", Array()}});
	// Written back by the first action, the list would be empty again and the ace gone.
	EXPECT_EQ(value("list"), Variant(Array{"ace"}));

	play_states(leads_on(make("SCDictionaryAction",
								 {{"operation", SCDictionaryAction::GET}, {"entry", "gold"}, {"store_in", "gold"},
										 {"missing_event", "missing"}}),
						make("SCDictionaryAction", {{"entry", "gold"}, {"value", 5}})),
			{{"table", Dictionary()}});
	EXPECT_EQ(value("table"), Variant(table({{"gold", 5}})));
}

TEST_F(ListActionsTest, WhatTheWritingSetsOffStays) {
	// Here it is not the event but the written variable that leads on: the watch sees its value
	// and moves the machine to the second state while the first action is between two writes. The
	// watch stands before that action, so it is listening when the write comes.
	const auto leads_on = [](const char *p_variable, const Variant &p_value, const Ref<Resource> &p_first,
								  const Ref<Resource> &p_then) {
		const Ref<Resource> holds = make("SCVariableCondition", {{"variable_name", p_variable}, {"value", p_value}});
		const Ref<Resource> watch =
				make("SCCheckAction", {{"condition", holds}, {"true_event", "go on"}, {"run_mode", EVERY_FRAME}});
		return Array::make(state("First", Array::make(watch, p_first), Array::make(transition("go on", "Then"))),
				state("Then", Array::make(p_then)));
	};
	const Ref<Resource> find = make("SCArrayAction",
			{{"operation", SCArrayAction::FIND}, {"item", "bullet"}, {"store_in", "place"},
					{"empty_event", "missing"}});
	const Ref<Resource> load = make("SCArrayAction", {{"item", "bullet"}});
	play_states(leads_on("place", -1, find, load), {{"list", Array()}, {"place", 0}});
	EXPECT_EQ(value("list"), Variant(Array{"bullet"}));
	// The answer is written before the miss is told, so "go on" is heard first.
	EXPECT_EQ(heard(), (Words{"go on", "missing"}));

	const Ref<Resource> deal =
			make("SCArrayAction", {{"operation", SCArrayAction::MOVE_ITEM}, {"store_moved_item_in", "hand"}});
	const auto clear = [](const char *p_variable) {
		return make("SCArrayAction", {{"operation", SCArrayAction::CLEAR}, {"list_variable", p_variable}});
	};
	const Settings cards = {{"list", Array{1, 2}}, {"hand", Array{9}}};
	// Dealing moves 1 from the list to the hand. As soon as the hand is [9, 1] the list is
	// cleared, and it must stay so: putting [2] back afterwards would undo the clearing.
	play_states(leads_on("hand", Array{9, 1}, deal, clear("list")), cards);
	EXPECT_EQ(value("list"), Variant(Array()));
	// Now the shortened list sets off the clearing of the hand. The list is therefore written
	// before the hand, and the hand is read only after that: 1 lands on the emptied hand. With a
	// hand read earlier the result would be [9, 1].
	play_states(leads_on("list", Array{2}, deal, clear("hand")), cards);
	EXPECT_EQ(value("hand"), Variant(Array{1}));
}

TEST_F(ListActionsTest, SortingBearsNumbersThatAreNone) {
	Array list;
	Dictionary entries;
	for (int i = 0; i < 300; i++) {
		// Every third value is not a number, 100 of 300. The others are all different and lie as
		// little as 0.000004 apart, closer than the 0.00001 within which is_equal_approx calls two
		// numbers equal. An order built on that would contradict itself, as a may equal b and b
		// equal c while a is less than c.
		const Variant number = i % 3 ? Variant((i * 7919 % 300) * 0.000004) : Variant(NAN);
		list.push_back(number);
		entries[i] = number;
	}
	const Array sorted = work(SCArrayAction::SORT, {}, list).held;
	ASSERT_EQ(sorted.size(), 300);
	// The 200 real numbers must come first and in exact order, with those that are none behind
	// them.
	for (int i = 1; i < 200; i++) {
		EXPECT_LE((double)sorted[i - 1], (double)sorted[i]);
	}
	EXPECT_TRUE(std::isnan((double)sorted[200]));
	// Sorting the names must not drop or double any of them because of such values.
	EXPECT_EQ(Array(work(SCDictionaryAction::KEYS_BY_VALUE_DESCENDING, {}, entries).answer).size(), 300);
}

TEST_F(ListActionsTest, ASizeThatNoListCanHaveChangesNothing) {
	// The engine refuses such a size with one error, which is expected and taken here. The item
	// already in the list must survive the refusal.
	EXPECT_EQ(work(SCArrayAction::RESIZE, {{"new_size", INT64_MAX}}, Array{1}).held, Variant(Array{1}));
	EXPECT_EQ(take_errors(), 1u);
}

// ---- Dictionary ----

TEST_F(ListActionsTest, ATableIsChangedAndAsked) {
	using enum SCDictionaryAction::Operation;
	// The rope stands first, and changing its value must not move it.
	const Dictionary bag = table({{"rope", 1}, {"axe", 2}});
	// ADD treats a missing entry as 0 and stores the sum. A whole entry stays whole while the sum
	// is whole: 2 + 1.0 is 3, but 2 + 0.5 is 2.5. 1e30 stays a float because no whole number here
	// can hold it, and 100000 + 0.25 must not be rounded as if it were nearly whole. With
	// remove_at_nothing an entry that falls to 0 or below is taken out, and the answer still tells
	// the sum: 2 - 3 = -1.
	expect_done<Dictionary>({
			{SET, {{"entry", "rope"}, {"value", 5}}, bag, table({{"rope", 5}, {"axe", 2}})},
			{SET, {{"value", "x"}}, {}, table({{"", "x"}})},
			{GET, {{"entry", "axe"}}, bag, bag, 2},
			{GET, {{"entry", "pie"}}, bag, bag, none, missing},
			{HAS, {{"entry", "axe"}}, bag, bag, true},
			{HAS, {{"entry", "pie"}}, bag, bag, false, missing},
			{ERASE, {{"entry", "rope"}}, bag, table({{"axe", 2}})},
			{ERASE, {{"entry", "pie"}}, bag, bag, none, missing},
			{SIZE, {}, bag, bag, 2},
			{KEYS, {}, bag, bag, Array{"rope", "axe"}},
			{CLEAR, {}, bag, {}},
			{ADD, {{"entry", "pie"}, {"value", 1}}, {}, table({{"pie", 1}}), 1},
			{ADD, {{"entry", "axe"}, {"value", 1.0}}, bag, table({{"rope", 1}, {"axe", 3}}), 3},
			{ADD, {{"entry", "axe"}, {"value", 0.5}}, bag, table({{"rope", 1}, {"axe", 2.5}}), 2.5},
			{ADD, {{"entry", "gold"}, {"value", 0.25}}, table({{"gold", 100000}}), table({{"gold", 100000.25}}),
					100000.25},
			{ADD, {{"entry", "a"}, {"value", 1}}, table({{"a", 2.0}}), table({{"a", 3.0}}), 3.0},
			{ADD, {{"entry", "a"}, {"value", 1e30}}, {}, table({{"a", 1e30}}), 1e30},
			{ADD, {{"entry", "axe"}, {"value", -3}}, bag, table({{"rope", 1}, {"axe", -1}}), -1},
			{ADD, {{"entry", "axe"}, {"value", -3}, {"remove_at_nothing", true}}, bag, table({{"rope", 1}}), -1},
	});
	// Names that were typed in as numbers.
	Dictionary prices, dearer;
	prices[1] = 10;
	dearer[1] = 15;
	// The keys are the number 1, while the setting is text. "1" must find it and add to it, 10 + 5
	// = 15, without making a second entry under the text. "01" is not how that number is written,
	// so it is a miss.
	expect_done<Dictionary>({
			{GET, {{"entry", "1"}}, prices, prices, 10},
			{GET, {{"entry", "01"}}, prices, prices, none, missing},
			{ADD, {{"entry", "1"}, {"value", 5}}, prices, dearer, 15},
	});
}

TEST_F(ListActionsTest, NamesComeInTheOrderOfTheirValues) {
	struct Case {
		Dictionary table;
		Array ascending;
		Array descending;
	};
	// Equal values keep the table's order both ways: b stands before d in either list, so
	// descending is not simply ascending turned round. Texts come after numbers in both. Values
	// are compared exactly: 0.1 + 0.2 is a trace more than 0.3, and 1000000 and 1000001 are not
	// the same score. Capitals come before small letters.
	const Case cases[] = {
			{table({{"a", 3}, {"b", 1}, {"c", "x"}, {"d", 1}}), {"b", "d", "a", "c"}, {"a", "b", "d", "c"}},
			{table({{"b", 0.1 + 0.2}, {"a", 0.3}, {"c", 0.2}}), {"c", "a", "b"}, {"a", "b", "c"}},
			{table({{"Ann", 1000000}, {"Bob", 1000001}}), {"Ann", "Bob"}, {"Bob", "Ann"}},
			{table({{"a", "two"}, {"b", "Two"}, {"c", "two"}}), {"b", "a", "c"}, {"a", "c", "b"}},
	};
	for (const Case &each : cases) {
		EXPECT_EQ(work(SCDictionaryAction::KEYS_BY_VALUE_ASCENDING, {}, each.table).answer, Variant(each.ascending));
		EXPECT_EQ(work(SCDictionaryAction::KEYS_BY_VALUE_DESCENDING, {}, each.table).answer, Variant(each.descending));
	}
}

// ---- High Score Table ----

TEST_F(ListActionsTest, AScoreGoesInAtItsPlace) {
	// Passed on as best_is, so the numbers are what counts: 0 ranks the largest score first and 1
	// the smallest.
	enum { LARGEST, SMALLEST };
	const Array best{entry("Ann", 30), entry("Bob", 20), entry("Cid", 10)};
	const Array times{entry("Ann", 61.2), entry("Bob", 62)};
	struct Case {
		double score;
		int best_is;
		int keep;
		Variant table;
		int place;
		Variant after;
	};
	// An equal score goes behind the older one: 20 comes after Bob and pushes Cid out of the
	// three. A 10 would be fourth of three, which is a miss and place 0. Entering cuts the table
	// to its length even on a miss, so 5 with two places leaves Ann and Bob. A keep of 0 still
	// holds one score. A variable that is no list is begun anew, and items that are no entries are
	// thrown out before the place is counted.
	const Case cases[] = {
			{100, LARGEST, 10, Array(), 1, Array{entry("Eve", 100)}},
			{12.5, LARGEST, 3, best, 3, Array{best[0], best[1], entry("Eve", 12.5)}},
			{20, LARGEST, 3, best, 3, Array{best[0], best[1], entry("Eve", 20)}},
			{10, LARGEST, 3, best, 0, best},
			{5, LARGEST, 2, best, 0, Array{best[0], best[1]}},
			{40, LARGEST, 0, best, 1, Array{entry("Eve", 40)}},
			{61.2, SMALLEST, 10, times, 2, Array{times[0], entry("Eve", 61.2), times[1]}},
			{123456.7, LARGEST, 10, 5, 1, Array{entry("Eve", 123456.7)}},
			{7, LARGEST, 10, Array{"no entry", best[2], Dictionary()}, 2, Array{best[2], entry("Eve", 7)}},
	};
	for (const Case &each : cases) {
		const Ref<Resource> action = make("SCHighScoreTableAction",
				{{"score", each.score}, {"best_is", each.best_is}, {"keep", each.keep}, {"player_name", "Eve"},
						{"store_place_in", "place"}, {"made_it_event", "made it"}, {"missed_event", "missed"}});
		// Asking must give the same place and event as entering, and differ only in leaving the
		// table as it was.
		for (const int operation : {SCHighScoreTableAction::ENTER, SCHighScoreTableAction::WOULD_ENTER}) {
			action->set("operation", operation);
			play(Array::make(action), {{"scores", each.table}});
			EXPECT_EQ(value("scores"), operation == SCHighScoreTableAction::ENTER ? each.after : each.table)
					<< each.score;
			EXPECT_EQ(value("place"), Variant(each.place)) << each.score;
			EXPECT_EQ(heard(), Words{each.place ? "made it" : "missed"}) << each.score;
			memdelete(machine);
		}
	}
}

TEST_F(ListActionsTest, WholeScoresAreStoredAsWholeNumbers) {
	// The score setting is a float, so 7.0 has to be turned back into 7 before it is stored, or it
	// could be written out as one.
	const Array table = after("SCHighScoreTableAction", {{"score", 7.0}}, {}, "scores");
	expect_same(Dictionary(table[0])["score"], 7, "score");
}

TEST_F(ListActionsTest, TheTableIsWrittenOut) {
	struct Case {
		const char *line;
		Variant table;
		const char *text;
	};
	// Placeholders that the line doesn't know stay as they are. What is filled in is not searched
	// again, so a player who is called "{score}" keeps that name instead of getting the 3.
	const Case cases[] = {
			{"{place}.  {name}   {score}", Array{entry("Ann", 12.5), entry("Bea", 7)}, "1.  Ann   12.5\n2.  Bea   7"},
			{"{name} {name} {target}", Array{entry("Ann", "x")}, "Ann Ann {target}"},
			{"{place} {name} {score}", Array{entry("{score}", 3)}, "1 {score} 3"},
			{"{name}", Array(), "No scores yet"},
			{"{name}", 5, "No scores yet"},
	};
	for (const Case &each : cases) {
		EXPECT_EQ(after("SCHighScoreTableAction",
						  {{"operation", SCHighScoreTableAction::WRITE_OUT}, {"line", each.line},
								  {"store_text_in", "text"}},
						  {{"scores", each.table}}, "text"),
				Variant(each.text));
	}
	// Clearing leaves an empty list in the variable, not an empty variable.
	EXPECT_EQ(after("SCHighScoreTableAction", {{"operation", SCHighScoreTableAction::CLEAR}},
					  {{"scores", Array{entry("Ann", 1)}}}, "scores"),
			Variant(Array()));
}

// ---- What is missing ----

TEST_F(ListActionsTest, SayWhatTheyLack) {
	using Lists = SCArrayAction;
	using Tables = SCDictionaryAction;
	const char *const array = "SCArrayAction";
	const char *const dictionary = "SCDictionaryAction";
	// Size and Keys By Value Ascending complain although an event is named, since neither can miss
	// and the event would tell nothing. A variable of the wrong type is started again as an empty
	// one, with a warning that names what it held.
	expect_complaints({
			{array, {{"operation", Lists::CLEAR}},
					"Array on Machine: list held an int, not a list, so it was started again as an empty list. Make "
					"list an Array under Variables in its template.",
					{{"list", 5}}},
			{array, {{"operation", Lists::PICK_RANDOM}},
					"Array on Machine: Pick Random has an answer and nowhere to put it, so it was lost. Pick a "},
			{array, {{"operation", Lists::SIZE}, {"empty_event", "none"}}, "Array on Machine: Size has an answer and"},
			{array, {{"operation", Lists::APPEND_ARRAY}},
					"Array on Machine: Append Array adds another list's items, and none is picked, so nothing was"},
			{array, {{"operation", Lists::APPEND_ARRAY}, {"other_array_variable", "more"}},
					"Array on Machine: Append Array adds another list's items, and more holds nothing, so nothing was"},
			{array, {{"operation", Lists::MOVE_ITEM}}, "Array on Machine: Move Item has nowhere to put the item"},
			{array, {{"operation", Lists::MOVE_ITEM}, {"store_moved_item_in", "hand"}},
					"Array on Machine: Move Item puts the item on the end of a list, and hand holds a String, so it",
					{{"hand", "left"}}},
			{array, {{"operation", Lists::RESIZE}, {"new_size", -3}},
					"Array on Machine: a list cannot be -3 items long, so it was emptied. Give New Size 0 or more."},
			{dictionary, {},
					"Dictionary on Machine: table held an Array, not a table, so it was started again as an empty "
					"table. Make table a Dictionary under Variables in its template.",
					{{"table", Array()}}},
			{dictionary, {{"operation", Tables::KEYS_BY_VALUE_ASCENDING}, {"missing_event", "none"}},
					"Dictionary on Machine: Keys By Value Ascending has an answer and nowhere to put it, so it was"},
			{"SCHighScoreTableAction", {{"operation", SCHighScoreTableAction::WRITE_OUT}},
					"High Score Table on Machine: Write Out has nowhere to put the text, so it was lost. Pick a"},
	});

	// An event may be all that is wanted, and a move that can't begin changes nothing.
	warnings.clear();
	// Has may be asked just for its event, and Add does its work in the table, so neither needs a
	// place for an answer.
	play(Array::make(make(array, {{"operation", Lists::HAS}, {"empty_event", "none"}}),
			make(dictionary, {{"operation", Tables::HAS}, {"missing_event", "none"}}),
			make(dictionary, {{"operation", Tables::ADD}, {"value", 1}})));
	EXPECT_EQ(warnings.size(), 0u);
	// With no place to go to, the item has to stay in its list and not be taken out first. A
	// negative size does have an effect: it empties the list.
	EXPECT_EQ(after(array, {{"operation", Lists::MOVE_ITEM}}, {{"list", Array{1}}}, "list"), Variant(Array{1}));
	EXPECT_EQ(after(array, {{"operation", Lists::RESIZE}, {"new_size", -3}}, {{"list", Array{1}}}, "list"),
			Variant(Array()));
}

// ---- What the editor shows ----

TEST_F(ListActionsTest, SayWhatTheyDo) {
	using Lists = SCArrayAction;
	using Tables = SCDictionaryAction;
	using Scores = SCHighScoreTableAction;
	const char *const array = "SCArrayAction";
	const char *const dictionary = "SCDictionaryAction";
	const char *const scores = "SCHighScoreTableAction";
	// An item taken from a variable stands in brackets, and it wins over the fixed "red" that is
	// set beside it. What has not been picked yet is named as such, so the sentence stays whole
	// while the action is half set up.
	expect_summaries({
			{array, {}, "Add it to list"},
			{array, {{"item", "red"}, {"item_variable", "door"}}, "Add [door] to list"},
			{array, {{"operation", Lists::ERASE}, {"item", 5}}, "Remove 5 from list"},
			{array, {{"operation", Lists::GET}, {"store_in", "card"}, {"index", -1}}, "card = item -1 of list"},
			{array, {{"operation", Lists::HAS}, {"store_in", "has"}, {"item", 5}}, "has = does list have 5"},
			{array, {{"operation", Lists::SET}, {"item", 5}}, "Change item 0 of list to 5"},
			{array, {{"operation", Lists::FIND}, {"store_in", "at"}, {"item", 5}}, "at = where 5 is in list"},
			{array, {{"operation", Lists::APPEND_ARRAY}}, "Add every item of (pick one) to list"},
			{array, {{"operation", Lists::MOVE_ITEM}, {"store_moved_item_in", "hand"}}, "Move item 0 of list to hand"},
			{array, {{"operation", Lists::RESIZE}, {"new_size", 4}}, "Make list 4 long"},
			{dictionary, {}, "Set an entry in table"},
			{dictionary, {{"operation", Tables::GET}, {"entry", "gold"}, {"store_in", "gold"}}, "gold = gold in table"},
			{dictionary, {{"operation", Tables::ADD}, {"entry", "gold"}, {"value", -2.5}, {"remove_at_nothing", true}},
					"Add -2.5 to gold in table, taken out at nothing"},
			{dictionary, {{"operation", Tables::ADD}, {"entry", "gold"}, {"value_variable", "found"}},
					"Add found to gold in table"},
			{scores, {{"score", 12.5}}, "Put 12.5 in scores under (no name), keeping the best 10"},
			{scores, {{"player_name", "Ann"}}, "Put 0 in scores under \"Ann\", keeping the best 10"},
			{scores, {{"operation", Scores::WOULD_ENTER}}, "Would 0 make scores's best 10?"},
			{scores, {{"operation", Scores::WRITE_OUT}}, "(pick one) = scores written out"},
	});
}

TEST_F(ListActionsTest, OfAllWhoWaitForAFreeSeatOneSitsDownOnIt) {
	using Lists = SCArrayAction;
	const auto seats = [](int p_operation) {
		// Only GET has somewhere to store its answer. The machine that appends the seat has no
		// variable called "seat".
		return make("SCArrayAction",
				{{"list_variable", "free_seats"}, {"operation", p_operation}, {"item", "by the window"},
						{"store_in", p_operation == Lists::GET ? "seat" : ""}});
	};
	const Ref<Resource> is_free =
			make("SCVariableCondition", {{"variable_name", "free_seats"}, {"test", 1}, {"value", Array()}});
	std::vector<Node *> guests;
	// Each guest is a machine of its own and declares the same global list, so the three of them
	// wait for one and the same change.
	for (int i = 0; i < 3; i++) {
		play_template(
				design(Array::make(state("Waiting",
										   Array::make(make("SCCheckAction",
												   {{"condition", is_free}, {"true_event", "free"}, {"run_mode", 1}})),
										   Array::make(transition("free", "Sitting"))),
							   state("Sitting", Array::make(seats(Lists::GET), seats(Lists::REMOVE_AT)))),
						Array::make(variable("free_seats", Array(), {{"is_global", true}}), variable("seat", ""))));
		// Playing the next template puts another machine in this field, so each guest is
		// remembered for the count at the end.
		guests.push_back(machine);
	}
	play_template(design(Array::make(state("Eating", Array::make(make("SCWaitAction", {{"seconds", 0.1}})),
											 Array::make(transition("FINISHED", "Leaving"))),
								 state("Leaving", Array::make(seats(Lists::APPEND)))),
			Array::make(variable("free_seats", Array(), {{"is_global", true}}))));
	// The seat comes free after 0.1 seconds, when all three are waiting. The rest of the time is
	// there for a second guest to sit down wrongly.
	run(0.3);
	// Which guest gets the seat is left open. None would mean that the change woke nobody, and
	// more than one that the later guests acted on a list that was empty again.
	EXPECT_EQ(std::count_if(guests.begin(), guests.end(),
					  [](Node *p_guest) { return p_guest->call("get_value", "seat") == Variant("by the window"); }),
			1);
}

TEST_F(ListActionsTest, ShowOnlyTheSettingsThatMatter) {
	using Lists = SCArrayAction;
	using Tables = SCDictionaryAction;
	using Scores = SCHighScoreTableAction;
	// Each operation shows what it reads and where its result goes. An event for a miss appears
	// only where there can be one: Has shows it, while Add makes the entry that is missing and has
	// none.
	expect_shown({
			{"SCArrayAction", {}, "list_variable operation item item_variable"},
			{"SCArrayAction", {{"operation", Lists::GET}}, "list_variable operation index store_in empty_event"},
			{"SCArrayAction", {{"operation", Lists::INSERT}}, "list_variable operation item item_variable index"},
			{"SCArrayAction", {{"operation", Lists::APPEND_ARRAY}}, "list_variable operation other_array_variable"},
			{"SCArrayAction", {{"operation", Lists::MOVE_ITEM}},
					"list_variable operation index store_moved_item_in empty_event"},
			{"SCArrayAction", {{"operation", Lists::RESIZE}}, "list_variable operation new_size"},
			{"SCDictionaryAction", {{"operation", Tables::HAS}},
					"table_variable operation entry store_in missing_event"},
			{"SCDictionaryAction", {{"operation", Tables::ADD}},
					"table_variable operation entry value value_variable store_in remove_at_nothing"},
			{"SCHighScoreTableAction", {},
					"table_variable operation player_name score keep best_is store_place_in made_it_event "
					"missed_event"},
			{"SCHighScoreTableAction", {{"operation", Scores::WRITE_OUT}},
					"table_variable operation line when_empty store_text_in"},
	});
}
