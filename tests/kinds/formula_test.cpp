// Formulas: what designers can write in one, where its answer goes, and what they are told when it can't be worked out.
#include "kind_stage.h"

#include "kinds/data/formula.h"
#include "sc_native_actions.h"

#include <godot_cpp/classes/node2d.hpp>

using namespace stage;

namespace {

// Tries formulas at three depths: the function that works out a text, the action that stores the
// answer in a variable, and the helpers that scripts ask. work_out() goes straight to
// work_out_formula() with a lookup over a list of variables and needs no machine, so value,
// outcome and error can be checked directly. formula() makes the action, to be played or asked
// about its names and its preview. Parsed formulas are kept between calls, so some tests repeat a
// text with other variables or crowd it out.
class FormulaTest : public KindStage {
protected:
	// p_more goes in last, so a store_in given there takes the place of answer, which
	// CountsDownEveryFrame needs to write time left.
	static Ref<Resource> formula(const char *p_text, const Settings &p_more = {}) {
		Settings settings = {{"formula", String::utf8(p_text)}, {"store_in", "answer"}};
		settings.insert(settings.end(), p_more.begin(), p_more.end());
		return make("SCExpressionAction", settings);
	}

	/// What comes of a formula with these variables and half a second gone by.
	static SCFormulaAnswer work_out(const String &p_text, const Settings &p_variables) {
		// Tells a missing variable from one that holds null: the first returns false and leaves
		// r_value alone, the second is found.
		const auto find = [&](const StringName &p_name, Variant &r_value) {
			for (const auto &[name, value] : p_variables) {
				if (String::utf8(name) == p_name) {
					r_value = value;
					return true;
				}
			}
			return false;
		};
		return work_out_formula(p_text, find, 0.5);
	}
};

} // namespace

TEST_F(FormulaTest, AsksNothingOfSomebodyWhoIsGone) {
	Node *foe = add("Foe");
	Dictionary known;
	known["foe"] = foe;
	// The node is reached directly, from a list, from a dictionary and through nested lists, as a
	// freed one can sit at any depth.
	const Settings variables = {{"foe", foe}, {"foes", Array::make(foe, 3)}, {"known", known},
			{"rows", Array::make(3, Array::make(known))}};
	memdelete(foe);
	for (const char *text :
			{"foe.get_name()", "foes[0].get_name()", "known.foe.get_name()", "rows[1][0].foe.get_name()"}) {
		EXPECT_EQ(work_out(text, variables).outcome, SCFormulaAnswer::COULD_NOT) << text;
	}
	// Counting the list asks nothing of the node, so the freed entry still counts.
	EXPECT_EQ(work_out("foes.size()", variables).value, Variant(2));
}

TEST_F(FormulaTest, WorksOutWhatDesignersWrite) {
	Node2D *here = add<Node2D>("Here");
	here->set_position(Vector2(3, 4));
	Node *gone = add("Gone");
	// Names that are easily misread: max (hp) looks like a call, e3 like the end of 2.5e3, and
	// time left has a space.
	const Settings variables = {{"hp", 20}, {"damage", 7.5}, {"time left", 10.0}, {"max (hp)", 50}, {"e3", 1},
			{"größe", 3}, {"here", here}, {"gone", gone}, {"nobody", Variant()}, {"target", Vector2(3, 8)}};
	memdelete(gone);
	struct Case {
		const char *text;
		Variant answer;
	};
	// choose() gives its last argument for null and for a freed node, so 2 + 2 + 1 makes 5. Angles
	// are in degrees: sine(90) + cosine(180) is 1 - 1. From here to the target is (0, 4), which
	// normalized and doubled gives (0, 2). Inside quotes, else and braces are plain text.
	const Case cases[] = {
			{"hp * 2 + damage", 47.5},
			{" clamp(hp - 30, 0, 100) ", 0},
			{"(target - here.position).normalized() * 2", Vector2(0, 2)},
			{"{time left} - { time left } / 2 + {max (hp)}", 55.0},
			{"2.5e3 + e3", 2501.0},
			{"größe * 2", 6},
			{"choose(hp < 30, \"low\", \"fine\")", "low"},
			{"choose(nobody, 1, 2) + choose(gone, 1, 2) + choose(here, 1, 2)", 5},
			{"sine(90) + cosine(180) + tangent(0)", 0.0},
			{"angle_of(0, 2)", 90.0},
			{"max (hp, 3) in [20, 21] and not hp == 3", true},
			{"[hp, PI][0]", 20},
			{"'else' + \"what \\\" if\"", "elsewhat \" if"},
			{"{nothing like it} == null", true},
			{"hp - delta", 19.5},
			{"\"{hp} of \" + str({time left})", "{hp} of 10.0"},
			{"gone == null and not is_instance_valid(gone)", true},
			{"gone == here or here == nobody", false},
	};
	for (const Case &each : cases) {
		const SCFormulaAnswer answer = work_out(String::utf8(each.text), variables);
		EXPECT_EQ(answer.error, String()) << each.text;
		expect_same(answer.value, each.answer, each.text);
	}
}

TEST_F(FormulaTest, TellsItsNamesApartHoweverManyThereAre) {
	constexpr int COUNT = 70;
	std::vector<std::string> names;
	String list = "[{time left}";
	Settings variables;
	Array values = Array::make(0.5);
	for (int i = 0; i < COUNT; i++) {
		names.push_back("n" + std::to_string(i));
		list += String(", ") + names.back().c_str();
		values.push_back(i);
	}
	// A loop of its own, once names has stopped growing: Settings keeps bare pointers, and a
	// growing vector would move the strings away from under them.
	for (int i = 0; i < COUNT; i++) {
		variables.push_back({names[i].c_str(), i});
	}
	variables.push_back({"time left", 0.5});
	list += "]";
	EXPECT_EQ(work_out(list, variables).value, Variant(values));

	variables.erase(variables.begin() + COUNT - 1);
	values[COUNT] = Variant();
	EXPECT_EQ(work_out(list, variables).value, Variant(values)) << "beyond the sixtieth, a missing one is nothing";
	// n0 stands early in the list, where a missing variable is an error that names it instead of a
	// null.
	variables.erase(variables.begin());
	EXPECT_TRUE(work_out(list, variables).error.contains("n0"));
}

TEST_F(FormulaTest, ServesMachinesWithDifferentVariables) {
	// The second round makes the same text work again after a run that failed.
	for (int i = 0; i < 2; i++) {
		expect_same(work_out("speed + 1", {{"speed", 2}}).value, 3, "has it");
		EXPECT_EQ(work_out("speed + 1", {}).outcome, SCFormulaAnswer::COULD_NOT);
	}
}

TEST_F(FormulaTest, MayLeadToOthersAndToItself) {
	// Runs while the outer formula is still being worked out, and works out the very same text
	// with another others, giving 5 + 1. The run around it must not be disturbed.
	const Callable others = answering([](const Variant **, int) {
		expect_same(
				work_out("others.call() + 1", {{"others", answering([](const Variant **, int) { return 5; })}}).value,
				6, "the inner one");
		// So many that those worked out before are forgotten.
		for (int i = 0; i < 600; i++) {
			EXPECT_EQ(work_out(vformat("%d + 1", i), {}).value, Variant(i + 1));
		}
		return 1;
	});
	const SCFormulaAnswer answer = work_out("others.call() + 1", {{"others", others}});
	EXPECT_EQ(answer.outcome, SCFormulaAnswer::WORKED_OUT);
	expect_same(answer.value, 2, "the outer one");
}

TEST_F(FormulaTest, IsParsedOnce) {
	// The one that scripts get shows how its last run went.
	EXPECT_EQ(work_out("a / b", {{"a", 1}, {"b", "text"}}).outcome, SCFormulaAnswer::COULD_NOT);
	// Must be the very object that work_out() ran, since the failure of dividing 1 by a text is
	// read from it.
	const Ref<Expression> parsed =
			sc_native_helper("calculate_expression", Array::make("a / b", PackedStringArray({"a", "b"})));
	ASSERT_TRUE(parsed.is_valid());
	EXPECT_TRUE(parsed->has_execute_failed());
	// Works on the object fetched above, so a run that succeeds clears its mark; a newly parsed
	// one would leave it failed.
	work_out("a / b", {{"a", 4}, {"b", 2}});
	EXPECT_FALSE(parsed->has_execute_failed());
}

// ---- The action ----

TEST_F(FormulaTest, AnswersFitTheVariableTheyGoInto) {
	struct Case {
		Variant before;
		const char *formula;
		Variant after;
	};
	// The type held before decides. 1.5 goes into a whole number as 2 and -1.5 as -2; null stays
	// null there but empties a text. 1.50 is a number before it becomes text, hence 1.5. A
	// variable holding null takes the answer as it is.
	const Case cases[] = {
			{0, "3 / 2.0", 2},
			{0, "-1.5", -2},
			{0, "null", Variant()},
			{0.5, "7", 7.0},
			{false, "0.2", true},
			{"", "1.50", "1.5"},
			{"x", "null", ""},
			{StringName("x"), "\"fine\"", StringName("fine")},
			{Vector2(), "Vector3(1, 2, 3)", Vector2(1, 2)},
			{Vector3(), "Vector2(1, 2)", Vector3(1, 2, 0)},
			{PackedInt64Array(), "[1, 2]", PackedInt64Array({1, 2})},
			{Variant(), "Vector2i(1, 2)", Vector2i(1, 2)},
	};
	for (const Case &each : cases) {
		expect_same(after("SCExpressionAction", {{"formula", each.formula}, {"store_in", "it"}}, {{"it", each.before}},
							"it"),
				each.after, each.formula);
	}
	expect_same(after("SCExpressionAction", {{"formula", "2"}, {"store_in", "new"}}, {}, "new"), 2, "a new variable");
	// With a bracket behind it the name is the function, elsewhere the variable: 4 + 3 + 4 = 11.
	const char *with_functions = "round + round(2.6) + {round}";
	expect_same(
			after("SCExpressionAction", {{"formula", with_functions}, {"store_in", "round"}}, {{"round", 4}}, "round"),
			11, with_functions);
	EXPECT_EQ(warnings.size(), 0u);
}

TEST_F(FormulaTest, CountsDownEveryFrame) {
	play(Array::make(formula("{time left} - delta", {{"store_in", "time left"}, {"run_mode", EVERY_FRAME}})),
			{{"time left", 10.0}});
	run(1);
	EXPECT_NEAR(value("time left"), 9, 0.03);
	// A variable of that name is what the designer means.
	set_value("delta", 1.0);
	set_value("time left", 10.0);
	// This one frame must take off the variable's 1.0, not the time the frame took.
	idle();
	expect_same(value("time left"), 9.0, "a variable called delta");
}

TEST_F(FormulaTest, SaysWhatIsWrong) {
	// answer holds a Vector2, which the int 10 from hp / 2 cannot go into. speed exists beside
	// speed boost, so without braces the longer name is read as speed with something left over.
	const Settings variables = {{"hp", 20}, {"speed", 2}, {"speed boost", 3}, {"answer", Vector2(1, 2)}};
	const auto with = [](const char *p_text) { return Settings{{"formula", p_text}, {"store_in", "answer"}}; };
	expect_complaints({
			{"SCExpressionAction", {{"formula", "  "}}, "Expression on Machine has no formula to work out"},
			{"SCExpressionAction", {{"formula", "1"}}, "Expression on Machine: no variable is picked"},
			{"SCExpressionAction", with("2 if hp < 30 else 1"),
					"Expression on Machine cannot read its formula \"2 if hp < 30 else 1\": a formula cannot choose "
					"with if and else, so write choose(",
					variables},
			{"SCExpressionAction", with("hp +"), "Expression on Machine cannot read its formula \"hp +\": Expected",
					variables},
			{"SCExpressionAction", with("speed boost * 2"),
					"Expression on Machine cannot read its formula \"speed boost * 2\": it goes on where it should end",
					variables},
			{"SCExpressionAction", with("sped * 2"),
					"Expression on Machine could not work out \"sped * 2\": Invalid named index 'sped' for base type "
					"Object",
					variables},
			{"SCExpressionAction", with("sqrt(\"four\")"),
					"Expression on Machine could not work out \"sqrt(\"four\")\"", variables},
			{"SCExpressionAction", with("hp / 2"),
					"Expression on Machine: \"hp / 2\" gives an int, and answer holds a Vector2, so it was not "
					"changed. Make the formula give a Vector2, or",
					variables},
	});
	expect_same(after("SCExpressionAction", with("hp / 2"), variables, "answer"), Vector2(1, 2), "left as it was");
}

// ---- What the editor asks ----

TEST_F(FormulaTest, ShowsItsFormulaAndWhatItReads) {
	expect_summaries({
			{"SCExpressionAction", {}, "(pick one) = (pick one)"},
			{"SCExpressionAction", {{"formula", " hp * 2"}, {"store_in", "double"}}, "double =  hp * 2"},
	});
	// Left out are the member c, the function foo, the quoted hp, PI and delta. x counts because
	// of foo(x), not because of the vector's .x. The braced name is listed last although it stands
	// first.
	const Ref<Resource> action = formula("{time left} + b.c + foo(x) + \"hp\" + PI + Vector2(1, 2).x + b * delta");
	EXPECT_EQ(action->call("variables_read"), Variant(PackedStringArray({"b", "x", "time left"})));
	EXPECT_EQ(action->call("variables_written"), Variant(PackedStringArray({"answer"})));
}

TEST_F(FormulaTest, PreviewsWithTheStartingValues) {
	const Ref<Resource> start = design(
			Array::make(state("Playing", Array())), Array::make(variable("hp", 20), variable("time left", 10.0)));
	struct Case {
		const char *formula;
		Variant answer;
	};
	// With no frame running, delta stands for a sixtieth of a second. A formula that can't be
	// read, has an unknown name or is empty previews as null.
	const Case cases[] = {{"hp + {time left}", 30.0}, {"delta * 60", 1.0}, {"hp if hp else 1", Variant()},
			{"mana", Variant()}, {"", Variant()}};
	for (const Case &each : cases) {
		expect_same(formula(each.formula)->call("answer_with", start), each.answer, each.formula);
	}
	expect_same(formula("1")->call("answer_with", Variant()), Variant(), "no design");
}

TEST_F(FormulaTest, ReadsTextsForScripts) {
	struct Case {
		const char *helper;
		const char *text;
		Variant answer;
	};
	// A repeated braced name is listed once and gets the same plain name again, whatever spaces
	// its braces hold. delta must be a word of its own, not part of my_delta nor a member behind a
	// dot.
	const Case cases[] = {
			{"calculate_braced_names", "{hp} + {max (hp)} * { hp }", PackedStringArray({"hp", "max (hp)"})},
			{"calculate_plain_formula", "{hp} + {max (hp)} * { hp }", "_braced_0 + _braced_1 * _braced_0"},
			{"calculate_names_used", "a + b.c + foo(x) + \"d\" + PI + a", PackedStringArray({"a", "b", "x"})},
			{"calculate_says_delta", "x * delta", true},
			{"calculate_says_delta", "my_delta + x.delta + deltas", false},
	};
	for (const Case &each : cases) {
		expect_same(sc_native_helper(each.helper, Array::make(each.text)), each.answer, each.text);
	}
	const PackedStringArray inputs = {"a"};
	// elsewhere isn't among the inputs, yet no error is given: the helper tells whether the text
	// can be read, not whether its names exist.
	EXPECT_EQ(sc_native_helper("calculate_error_in", Array::make("a + elsewhere", inputs)), Variant(""));
	EXPECT_NE(sc_native_helper("calculate_error_in", Array::make("a +", inputs)), Variant(""));
	// Without its second argument the helper also answers with an empty text, so the error counted
	// next is what tells this from a readable formula.
	EXPECT_EQ(sc_native_helper("calculate_error_in", Array::make("a +")), Variant(""));
	EXPECT_EQ(take_errors(), 1u) << "it takes two arguments";
}
