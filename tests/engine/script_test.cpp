// The script language: what snippets give, what is refused with which words at which line, and what happens to calls
// that fail, wait or never end.
#include "script_stage.hpp"

#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

namespace {

struct Snippet {
	const char *code;
	const char *result;
};

/// The value of each expression, as text with its type's marks.
TEST(Script, works_out_expressions) {
	const Snippet cases[] = {
			{"1 + 2 * 3", "7"},
			{"7 / 2", "3"},
			{"7 / 2.0", "3.5"},
			{"-7 % 3", "-1"},
			{"2 ** 3 ** 2", "64"},
			{"-2 ** 2", "-4"},
			{"0xFF + 0b101 + 1_000", "1260"},
			{"1 if 2 > 3 else 4 if false else 5", "5"},
			{"not 1 in [2, 3]", "true"},
			{"1 not in [2, 3] and 2 in [2]", "true"},
			{"false or 3", "true"},
			{"ClassDB.is_parent_class(\"Timer\", \"Node\") and not ClassDB.can_instantiate(\"CanvasItem\")", "true"},
			{"ClassDB.class_call_static(\"FileAccess\", \"file_exists\", \"res://nothing\")", "false"},
			{"(5 & 3) | 8 ^ 1 << 2", "13"},
			{"~5", "-6"},
			{"\"a\" + 'b' + \"\\u0041\\n\".strip_edges()", "abA"},
			{"r\"a\\n\".length()", "3"},
			{"\"%s is %d, %.2f\" % [\"it\", 3, 1.5]", "it is 3, 1.50"},
			{"&\"name\" == \"name\"", "true"},
			{"^\"a/b:c\".get_name_count()", "2"},
			{"[1, [2, 3]][1][-1]", "3"},
			{"{\"a\": 1, b = 2, 3: [4]}", "{ \"a\": 1, \"b\": 2, 3: [4] }"},
			{"Vector2(1, 2) * 2 + Vector2.ONE", "(3.0, 5.0)"},
			{"Vector2(3, 4).length()", "5.0"},
			{"int(\"12\") + int(3.9)", "15"},
			{"str(1, \"b\", null)", "1b<null>"},
			{"[1, 2].map(str)", "[\"1\", \"2\"]"},
			{"range(5, 0, -2)", "[5, 3, 1]"},
			{"[3, 1, 2].map(func(x): return x * 2)", "[6, 2, 4]"},
			{"[3, 1, 2].filter(func(x): return x > 1).size()", "2"},
			{"(func(a, b = 10): return a + b).call(1)", "11"},
			{"1.5 is float and not 1 is float", "true"},
			{"\"5\" as int", "5"},
			{"null == null", "true"},
			{"maxi(2, 3) + clampi(7, 0, 5)", "8"},
			{"PI > 3 and TAU > PI and INF > TAU", "true"},
			{"\"\"\"two\nlines\"\"\".length()", "9"},
			{"[\n1,\n2,\n].size()", "2"},
			{"1 + \\\n2", "3"},
			{"KEY_ESCAPE != 0 and TYPE_INT == 2", "true"},
	};
	for (const Snippet &snippet : cases) {
		EXPECT_EQ(text_of(evaluated(snippet.code)), snippet.result) << snippet.code;
	}
}

/// Bodies of a static function; tabs stand as they do in a file.
TEST(Script, runs_statements) {
	const Snippet cases[] = {
			{"var sum = 0\nfor i in 5:\n\tsum += i\nreturn sum", "10"},
			{"var sum = 0\nfor i in range(10, 0, -3):\n\tif i == 7:\n\t\tcontinue\n\tsum += i\nreturn sum", "15"},
			{"var all = \"\"\nfor letter in \"abc\":\n\tif letter == \"c\": break\n\tall = letter + all\nreturn all",
					"ba"},
			{"var keys = []\nfor key in {\"x\": 1, \"y\": 2}:\n\tkeys.append(key)\nreturn keys", "[\"x\", \"y\"]"},
			{"var n = 10\nwhile true:\n\tn -= 3\n\tif n < 0:\n\t\tbreak\nreturn n", "-2"},
			{"var v := Vector2(1, 2)\nv.x += 4\nreturn v", "(5.0, 2.0)"},
			{"var box = {\"at\": Vector3.ZERO}\nbox.at.y = 2\nbox[\"at\"].z -= 1\nreturn box.at", "(0.0, 2.0, -1.0)"},
			{"var list = [Vector2.ZERO]\nlist[0].x = 3\nreturn list[0].x", "3.0"},
			{"var typed: Array[int] = [1, 2]\ntyped.append(3)\nreturn typed.is_typed() and typed.size() == 3", "true"},
			{"var real: float = 3\nreturn real / 2", "1.5"},
			{"var real := 3.0\nreal = 4\nreturn real / 3 > 1.3", "true"},
			{"var text: String\nvar list: Array\nvar number: int\nreturn [text, list, number]", "[\"\", [], 0]"},
			{"const STEP = 2 * 3\nreturn STEP", "6"},
			{"var n = 1\nvar add = func(): return n + 1\nn = 5\nreturn add.call()", "2"},
			{"var make = func(a):\n\tvar twice = func():\n\t\treturn a * 2\n\treturn twice\nreturn make.call(4).call()",
					"8"},
			{"var got = []\n[1, 2].all(func(x):\n\tgot.append(x)\n\treturn true\n)\nreturn got", "[1, 2]"},
			{"var got = []\n[3].map(func(x):\n\tif x > 2:\n\t\tgot.append(x))\nreturn got", "[3]"},
			{"if false:\n\treturn 1\nelif true:\n\treturn 2\nelse:\n\treturn 3", "2"},
			{"var a = 1; var b = 2\nreturn a + b", "3"},
			{"return 1 # why\n# last words", "1"},
			{"pass", "<null>"},
			{"var table = Dictionary({&\"a\": 1}, TYPE_STRING_NAME, &\"\", null, TYPE_INT, &\"\", null)\n"
			 "return [table, table.get_typed_value_builtin()]",
					"[{ &\"a\": 1 }, 2]"},
			// Twice inside itself: more ways than anybody could walk.
			{"var a = []\na.append_array([a, a])\nvar b = {1: a}\na.append(b)\n"
			 "var small = [str(a).length() < 100, a.hash() != 0, JSON.stringify(a).length() < 100,\n"
			 "\tvar_to_str(b).length() < 100]\na.clear()\nreturn small",
					"[true, true, true, true]"},
			{"var a = []\na.append_array([a, a])\nvar b = []\nb.append_array([b, b])\n"
			 "var same = a == b and a.duplicate(true).size() == 2\na.clear()\nb.clear()\nreturn same",
					"true"},
			// A comparison that throws dice.
			{"var list = range(200)\nfor i in 50:\n\tlist.sort_custom(func(a, b): return randi() % 2 == 0)\n"
			 "list.sort()\nreturn list == range(200)",
					"true"},
	};
	for (const Snippet &snippet : cases) {
		EXPECT_EQ(text_of(ran(snippet.code)), snippet.result) << snippet.code;
	}
}

TEST(Script, matches_patterns) {
	const Ref<GDScript> script = compiled(R"(
enum Mood { CALM, ANGRY = 5 }

static func kind(value):
	match value:
		1, 2:
			return "small"
		Mood.ANGRY:
			return "angry"
		"text", &"other":
			return "text"
		[]:
			return "empty"
		[1, var second]:
			return "second %s" % second
		[_, _, ..]:
			return "long"
		{"name": "door", "open": var open}:
			return "open %s" % open
		{"name", ..}:
			return "named"
		var n when n is float and n > 10.0:
			return "big"
		null:
			return "null"
		_:
			return "other"
)");
	const Snippet cases[] = {{"2", "small"}, {"2.0", "small"}, {"5", "angry"}, {"&\"text\"", "text"}, {"[]", "empty"},
			{"[1, 8]", "second 8"}, {"[2, 8]", "long"}, {"[0]", "other"},
			{"{\"name\": \"door\", \"open\": true}", "open true"}, {"{\"name\": 1, \"x\": 2}", "named"},
			{"11.5", "big"}, {"9.5", "other"}, {"null", "null"}, {"\"no\"", "other"}};
	for (const Snippet &snippet : cases) {
		EXPECT_EQ(text_of(script->call("kind", evaluated(snippet.code))), snippet.result) << snippet.code;
	}
}

TEST(Script, makes_objects_with_inheritance_accessors_and_signals) {
	const Ref<GDScript> script = compiled(R"(
class_name Creature
extends RefCounted

signal hurt(by: int)
enum { WEAK, STRONG }
const NAMES = ["a", "b"]
static var made := 0
var health := 10:
	set(value):
		hurt.emit(health - value)
		health = maxi(value, 0)
var half: get = _half
var log_text = ""

class Wolf extends Creature:
	var teeth: int = STRONG + 1
	func _init(more = 0):
		super(more)
		teeth += more
	func speak(word):
		return "wolf " + super(word)
	func _to_string():
		return "a wolf"

func _init(_more = 0):
	made += 1

func _half():
	return health / 2.0

func speak(word):
	return word + "!"

func hurt_it():
	var note = func(by): log_text += str(by)
	hurt.connect(note)
	health -= 3
	self.health -= 20
	hurt.disconnect(note)
	return [health, half, log_text]

static func wolf() -> Wolf:
	return Wolf.new(2)

static func another():
	var same := new()
	return same.health

static func test():
	var wolf := Wolf.new(2)
	var creature: Creature = wolf
	return [wolf.teeth, creature.speak("hi"), wolf is Creature, str(wolf), wolf.hurt_it(), made, wolf.get("health")]
)");
	EXPECT_EQ(text_of(script->call("test")), "[4, \"wolf hi!\", true, \"a wolf\", [0, 0.0, \"320\"], 1, 0]");
	EXPECT_EQ(text_of(script->get("made")), "1");
	EXPECT_EQ(text_of(script->call("another")), "10");
	EXPECT_EQ(text_of(script->get("STRONG")), "1");
	EXPECT_EQ(script->get_global_name(), StringName("Creature"));

	const Variant wolf = script->call("wolf");
	Object *object = wolf;
	EXPECT_TRUE(object->has_method("speak"));
	EXPECT_TRUE(object->has_signal("hurt"));
	const Ref<Script> wolf_script = object->get_script();
	EXPECT_EQ(wolf_script->get_base_script().ptr(), script.ptr());
	EXPECT_EQ(wolf_script->get_instance_base_type(), StringName("RefCounted"));

	int speaks = 0;
	const TypedArray<Dictionary> methods = wolf_script->get_script_method_list();
	for (const Variant &method : methods) {
		speaks += String(Dictionary(method)["name"]) == "speak";
	}
	EXPECT_EQ(speaks, 2) << "an override is listed beside what it overrides";
}

TEST(Script, refuses_what_it_cannot_read) {
	const struct {
		const char *code;
		int line;
		const char *says;
	} cases[] = {
			{"func f():\n\treturn unknown", 2, "Identifier \"unknown\" not declared in the current scope."},
			{"func f():\n\tmissing(1)", 2, "Function \"missing()\" not found in base self."},
			{"func f():\n\tvar a: int = \"x\"", 2,
					"Cannot assign a value of type \"String\" to variable \"a\" with specified type \"int\"."},
			{"func f(a):\n\tvar b := a == 1", 2, "Cannot infer the type of \"b\" variable"},
			{"func f(a):\n\tvar b := 1 if a else a", 2, "Cannot infer the type of \"b\" variable"},
			{"func f():\n\treturn \"a\" - 1", 2, "Invalid operands \"String\" and \"int\" for \"-\" operator."},
			{"func f():\n\treturn 1 +", 2, "Expected expression, found end of line instead."},
			{"func f():\npass", 2, "Expected indented block, found \"pass\" instead."},
			{"func f():\n\tif true:\n\t\tpass\n\t  pass", 4, "Unindent doesn't match the previous indentation level."},
			{"var a = \"open", 1, "Unterminated string."},
			{"extends NoSuchClass", 1, "Could not find base class \"NoSuchClass\"."},
			{"var a: NoType", 1, "Could not find type \"NoType\" in the current scope."},
			{"@unheard_of var a", 1, "Unrecognized annotation: \"@unheard_of\"."},
			{"var a\nvar a", 2, "Variable \"a\" has the same name as a previously declared variable."},
			{"const A = 1\nfunc f():\n\tA = 2", 3, "Cannot assign a new value to a constant."},
			{"static func f():\n\treturn self", 2, "from a static function."},
			{"func f(a):\n\treturn f()", 2, "Too few arguments for \"f()\" call. Expected at least 1 but received 0."},
			{"func f():\n\tbreak", 2, "Cannot use \"break\" outside of a loop."},
			{"const A = B\nconst B = A", 1, "Cyclic reference."},
			{"func f():\n\tVector2(1, 2).nothing()", 2, "Function \"nothing()\" not found in base Vector2."},
			{"func f():\n\treturn [1, 2", 2, "Expected closing \"]\" after array elements"},
	};
	const char *inference = "debug/gdscript/warnings/inference_on_variant";
	ProjectSettings::get_singleton()->set_setting(inference, 2);
	for (const auto &wrong : cases) {
		const Captured output;
		Ref<GDScript> script;
		script.instantiate();
		script->set_source_code(wrong.code);
		EXPECT_NE(script->reload(), OK) << wrong.code;
		EXPECT_FALSE(script->can_instantiate());
		const std::string errors = output.errors();
		EXPECT_NE(errors.find(wrong.says), std::string::npos) << wrong.code << "\n" << errors;
		EXPECT_NE(errors.find(":" + std::to_string(wrong.line)), std::string::npos) << wrong.code << "\n" << errors;
	}
	ProjectSettings::get_singleton()->set_setting(inference, Variant());
}

/// However deep or long a text is, reading it ends in a message and not in a crash.
TEST(Script, refuses_endless_nesting) {
	const Captured output;
	for (const char *part : {"(", "[", "-", "not ", "a.b", "[0]", "+a", " if a else a", "(func(): return ", "await "}) {
		std::string text;
		for (int i = 0; i < 5000; i++) {
			text += part;
		}
		Ref<GDScript> script;
		script.instantiate();
		script->set_source_code(("func f(a):\n\treturn a" + text).c_str());
		EXPECT_NE(script->reload(), OK) << part;
		Ref<Expression> formula;
		formula.instantiate();
		formula->parse(("1" + text).c_str());
		formula->execute(Array(), nullptr, false);
	}
}

/// A failing function says where and why, and its caller goes on with null.
TEST(Script, ends_a_function_at_a_runtime_error) {
	const struct {
		const char *code;
		const char *says;
	} cases[] = {
			{"var n = null\nn.speak()", "Cannot call method 'speak' on a null value."},
			{"var o = Object.new()\no.free()\no.speak()",
					"Attempt to call function 'speak' in base 'previously freed' on a null instance."},
			{"var o = Object.new()\no.free()\nreturn o.name",
					"Invalid access to property or key 'name' on a base object of type 'previously freed'."},
			{"var o = RefCounted.new()\no.nothing()",
					"Invalid call. Nonexistent function 'nothing' in base 'RefCounted'."},
			{"var list = [1]\nreturn list[4]", "Out of bounds get index '4' (on base: 'Array')"},
			{"var d = {}\nreturn d.missing",
					"Invalid access to property or key 'missing' on a base object of type 'Dictionary'."},
			{"var a = 1\nvar b = 0\nreturn a / b", "Division by zero error in operator '/'."},
			{"var a = \"x\"\nvar n: int = a if a else []",
					"Trying to assign value of type 'String' to a variable of type 'int'."},
			{"assert(1 == 2, \"no\")", "Assertion failed: no"},
			{"var what = true\nfor i in what:\n\tpass", "Unable to iterate on object of type 'bool'."},
	};
	for (const auto &wrong : cases) {
		const Captured output;
		EXPECT_EQ(text_of(ran(wrong.code)), "<null>") << wrong.code;
		const std::string errors = output.errors();
		EXPECT_NE(errors.find(wrong.says), std::string::npos) << wrong.code << "\n" << errors;
	}
	const Captured output;
	EXPECT_EQ(text_of(ran("var f = func(): return [][1]\nf.call()\nreturn \"went on\"")), "went on");
}

TEST(Script, ends_endless_recursion_once) {
	const Captured output;
	const Ref<GDScript> script =
			compiled("static func dig():\n\tdig()\n\tdig()\n\treturn 1\nstatic func fine(): return 2");
	EXPECT_EQ(text_of(script->call("dig")), "<null>");
	const std::string errors = output.errors();
	const size_t first = errors.find("Stack overflow");
	ASSERT_NE(first, std::string::npos);
	EXPECT_EQ(errors.find("Stack overflow", first + 1), std::string::npos);
	EXPECT_EQ(text_of(script->call("fine")), "2");
}

TEST(Script, tells_its_caller_about_an_impossible_call) {
	const Ref<GDScript> script = compiled("static func one(a: int): return a");
	Variant target = script;
	const Variant text = "a";
	const Variant *arguments[] = {&text, &text};
	Variant result;
	GDExtensionCallError error;
	target.callp("one", arguments, 2, result, error);
	EXPECT_EQ(error.error, GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS);
	target.callp("one", arguments, 0, result, error);
	EXPECT_EQ(error.error, GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS);
	target.callp("none", arguments, 0, result, error);
	EXPECT_EQ(error.error, GDEXTENSION_CALL_ERROR_INVALID_METHOD);
}

TEST(Script, waits_for_signals_and_for_functions_that_wait) {
	const Ref<GDScript> script = compiled(R"(
signal rang(a, b)
signal done
var heard = []

func listen():
	for i in 2:
		var what = await rang
		heard.append(what)
	done.emit()
	return "heard"

func both():
	heard.append(await listen())
	heard.append(await 5)
)");
	Variant made = script->new_();
	Object *object = made;
	object->call("both");
	EXPECT_EQ(text_of(object->get("heard")), "[]");
	object->emit_signal("rang", 1, 2);
	object->emit_signal("rang", 3, 4);
	EXPECT_EQ(text_of(object->get("heard")), "[[1, 2], [3, 4], \"heard\", 5]");
	object->emit_signal("rang", 5, 6);
	EXPECT_EQ(text_of(object->get("heard")), "[[1, 2], [3, 4], \"heard\", 5]");
}

/// The object goes while its function waits for somebody else's signal, and while its own method runs.
TEST(Script, survives_objects_that_go_in_the_middle) {
	const Ref<GDScript> script = compiled(R"(
extends Object
signal go
var words = ["kept"]

func wait_for(other):
	await other.go
	words.append("never")

func leave():
	free()
	words.append("still here")
	return words.size()
)");
	const Captured output;
	Object *waits = script->new_();
	Object *rings = script->new_();
	waits->call("wait_for", rings);
	memdelete(waits);
	rings->emit_signal("go");
	EXPECT_NE(output.errors().find("class instance is gone"), std::string::npos);
	EXPECT_EQ(text_of(rings->call("leave")), "2");
}

TEST(Script, answers_what_a_script_declares) {
	const Ref<GDScript> script = compiled(R"(
@tool
extends Resource
const SIDES = { "left": 1 }
@export_group("Speed", "speed_")
@export_range(0, 10, 0.5) var speed_most: float = 2
@export var targets: Array[int]
@export_enum("One", "Two:5") var choice: int
var hidden = 1
static func answer(a: int, b := "x") -> String: return b
)");
	EXPECT_TRUE(script->is_tool());
	EXPECT_EQ(text_of(script->get_script_constant_map()["SIDES"]), "{ \"left\": 1 }");
	EXPECT_EQ(text_of(script->get_property_default_value("speed_most")), "2.0");

	String listed;
	const TypedArray<Dictionary> properties = script->get_script_property_list();
	for (const Variant &entry : properties) {
		const PropertyInfo info = PropertyInfo::from_dict(entry);
		listed += String(info.name) + "/" + itos(info.type) + "/" + itos(info.hint) + "/" + info.hint_string + " ";
	}
	EXPECT_EQ(text_of(listed),
			"Speed/0/0/speed_ speed_most/3/1/0,10,0.5 targets/28/23/int choice/2/2/One,Two:5 hidden/0/0/ ");

	const Dictionary method = script->get_script_method_list()[0];
	EXPECT_EQ((int)method["flags"] & METHOD_FLAG_STATIC, METHOD_FLAG_STATIC);
	EXPECT_EQ(Array(method["args"]).size(), 2);
	EXPECT_EQ(text_of(method["default_args"]), "[\"x\"]");
}

TEST(Expression, works_out_formulas) {
	struct {
		const char *text;
		const char *result;
	} const cases[] = {{"a + b * 2", "7"}, {"-a ** 2", "-1"}, {"not a > b and b == 3", "true"},
			{"Vector2(a, b).length() > sqrt(9)", "true"}, {"[a, b][1] + {\"x\": 4}[\"x\"]", "7"},
			{"\"n: %s\" % a", "n: 1"}, {"max(a, b) if", "3"}, {"PI > b", "true"}, {"a in [1, 2]", "true"}};
	for (const auto &formula : cases) {
		Ref<Expression> expression;
		expression.instantiate();
		ASSERT_EQ(expression->parse(formula.text, PackedStringArray({"a", "b"})), OK) << formula.text;
		EXPECT_EQ(text_of(expression->execute(Array::make(1, 3))), formula.result) << formula.text;
		EXPECT_FALSE(expression->has_execute_failed());
	}
}

TEST(Expression, asks_its_base_and_says_what_fails) {
	const Ref<GDScript> helpers = compiled(
			"var health = 4\nvar calls = 0\nfunc twice(x): return x * 2\nfunc count():\n\tcalls += 1\n\treturn true");
	Object *base = nullptr;
	const Variant made = helpers->new_();
	base = made;
	const struct {
		const char *text;
		const char *result;
		const char *error;
	} cases[] = {{"twice(health) + 1", "9", ""}, {"false and count()", "false", ""}, {"count() or count()", "true", ""},
			{"unknown", "<null>", "Invalid named index 'unknown'"}, {"nothing(1)", "<null>", "On call to 'nothing'"},
			{"1 + \"a\"", "<null>", "Invalid operands to operator +, int and String."},
			{"sqrt([])", "Invalid type in function 'sqrt'. Cannot convert argument 1 from Array to float.",
					"Builtin call failed: Invalid type"}};
	for (const auto &formula : cases) {
		Ref<Expression> expression;
		expression.instantiate();
		ASSERT_EQ(expression->parse(formula.text), OK);
		EXPECT_EQ(text_of(expression->execute(Array(), base, false)), formula.result) << formula.text;
		EXPECT_EQ(expression->has_execute_failed(), formula.error[0] != 0) << formula.text;
		EXPECT_TRUE(expression->get_error_text().begins_with(formula.error)) << text_of(expression->get_error_text());
	}
	EXPECT_EQ(text_of(base->get("calls")), "3") << "both sides are always worked out";

	Ref<Expression> expression;
	expression.instantiate();
	for (const char *broken : {"", "1 +", "(1", "f(1 2)", "[1", "a.", "\"open"}) {
		EXPECT_NE(expression->parse(broken), OK) << broken;
		EXPECT_FALSE(expression->get_error_text().is_empty());
	}
}

} // namespace
