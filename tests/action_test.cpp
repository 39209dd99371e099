// The action base: questions, names, settings read from variables, the inspector's rules, the summary line, 2D values.
#include "inspected.h"
#include "stage.h"

#include "design/inspector.h"
#include "kinds/flow/flow.h"
#include "sc_machine.h"
#include "world/bodies.h"
#include "world/facing.h"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/sprite2d.hpp>

#include <algorithm>
#include <map>

using namespace stage;

/// A kind with a setting of every sort that a summary can show.
class SCSampleAction : public SCMachineAction {
	SC_KIND(SCSampleAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING, .every_frame_at_first = true)

public:
	enum Mood : int { CALM, ANGRY = 5, SLEEPY };

	int64_t count = 3;
	double speed = 2.5;
	bool loud = false;
	String text = "hello";
	Vector2 place = Vector2(1, 2);
	Color color = Color(1, 0, 0);
	NodePath node_path;
	Mood mood = CALM;
	StringName event_name;
	StringName store_in;
	NodePath target_path;
	StringName target_variable;
	Variant value = 1.0;
	Variant size = Vector3(1, 1, 1);
	/// What the summary says, with these settings in it.
	static inline std::function<String(const SCSampleAction &)> words = [](const SCSampleAction &) {
		return String("Sample");
	};

	String _summary() const override { return words(*this); }
};

void SCSampleAction::_bind_methods() {
	using K = SCSampleAction;
	about<K>("A sample.");
	setting<&K::count>("How many.");
	setting<&K::speed>(SC::distance(), "How fast.");
	setting<&K::loud>("With noise.");
	setting<&K::text>("What it says.").shown_if([](const K &k) { return k.loud; });
	setting<&K::place>("Where.");
	setting<&K::color>("In which colour.");
	setting<&K::node_path>("The node.");
	setting<&K::mood>(choices<K::Mood>({{"CALM", "Calm"}, {"ANGRY", "Angry", 5}, {"SLEEPY", "Sleepy"}}), "How.");
	setting<&K::event_name>("The event.");
	setting<&K::store_in>("The variable for the answer.");
	setting<&K::target_path>("Whom.");
	setting<&K::target_variable>("Whom, from a variable.");
	setting<&K::value>(anything(Variant::FLOAT), "Any value.");
	setting<&K::size>(anything(Variant::VECTOR3, SCTakes::NUMBERS), "A size, or a number for all sides.");
}

const KnownClass<SCSampleAction> sample_action_is_known;

class ActionTest : public Stage {
protected:
	void SetUp() override {
		Stage::SetUp();
		SCSampleAction::words = [](const SCSampleAction &) { return String("Sample"); };
	}
	void TearDown() override {
		SCMachineAction::set_shown_on_2d(-1);
		Stage::TearDown();
	}
};

// ---- Questions ----

TEST_F(ActionTest, AnswersTurnWithTheRunMode) {
	const Ref<SCMachineAction> plain = make<SCMachineAction>();
	EXPECT_FALSE(plain->repeats());
	EXPECT_FALSE(plain->works_after_finishing());
	EXPECT_TRUE(plain->needs_every_tick());
	EXPECT_FALSE(plain->has_enter() || plain->has_update() || plain->has_exit());
	plain->set_run_mode(SCMachineAction::EVERY_FRAME);
	EXPECT_TRUE(plain->repeats());
	EXPECT_TRUE(plain->works_after_finishing());

	const Ref<SCSampleAction> sample = make<SCSampleAction>();
	EXPECT_EQ(sample->get_run_mode(), SCMachineAction::EVERY_FRAME);
	EXPECT_FALSE(sample->finishes_as_it_starts());
	sample->set_run_mode(SCMachineAction::ONCE);
	EXPECT_TRUE(sample->finishes_as_it_starts());

	const Ref<SCWaitAction> wait = make<SCWaitAction>();
	wait->set_run_mode(SCMachineAction::EVERY_FRAME);
	EXPECT_FALSE(wait->repeats());
	EXPECT_TRUE(wait->works_after_finishing());
}

TEST_F(ActionTest, ScriptsAnswerFirstAndMayAskTheClass) {
	const Ref<SCMachineAction> wait = scripted("extends SCWaitAction\n"
											   "func _summary():\n\treturn 'Please ' + summary_default()\n"
											   "func _uses_run_mode():\n\treturn true\n"
											   "func _optional_names():\n\treturn ['seconds', 'text']\n");
	EXPECT_EQ(wait->summary(), String("Please Wait 1 s"));
	wait->set_run_mode(SCMachineAction::EVERY_FRAME);
	EXPECT_TRUE(wait->repeats());
	EXPECT_TRUE(wait->optional_names().is_typed());
	EXPECT_EQ(wait->optional_names()[1], Variant(StringName("text")));
}

TEST_F(ActionTest, EveryQuestionGoesThroughTheScriptAndBackToTheClass) {
	const struct {
		std::string name, arguments;
		bool answers = true;
	} questions[] = {{"enter", "m, index", false}, {"update", "m, index, delta", false}, {"exit", "m, index", false},
			{"summary", ""}, {"wants_physics", ""}, {"uses_run_mode", ""}, {"finishes_as_it_starts", ""},
			{"works_after_finishing", ""}, {"needs_every_tick", ""}, {"holds_its_state", ""}, {"repeats", ""},
			{"variables_to_watch", ""}, {"variables_read", ""}, {"variables_written", ""}, {"events_sent", ""},
			{"optional_names", ""}, {"suit_2d", "", false}, {"read_variables", "m", false}, {"live_words", "m"}};
	std::string asks = "extends SCSetVariableAction\nvar asked = []\n";
	for (const auto &[name, arguments, answers] : questions) {
		asks += "func _" + name + "(" + arguments + "):\n\tasked.append('" + name + "')\n\t" +
				(answers ? "return " : "") + name + "_default(" + arguments + ")\n";
	}
	SCMachine *machine = add<SCMachine>("Brain");
	const Ref<SCMachineAction> asking = scripted(asks.c_str());
	std::map<std::string, Variant> own_answers;
	for (const Ref<SCMachineAction> &action : {Ref<SCMachineAction>(make<SCSetVariableAction>()), asking}) {
		action->set("variable_name", "speed");
		action->set("value", 5);
		action->set_display_name("Go");
		machine->set_value("speed", 0);
		action->enter(machine, 0);
		EXPECT_EQ(machine->get_value("speed"), Variant(5)) << "the compiled enter ran";
		for (const auto &[name, arguments, answers] : questions) {
			Array given = Array::make(machine, 0, 0.1);
			given.resize(std::count(arguments.begin(), arguments.end(), ',') + !arguments.empty());
			const Variant answer = action->callv(name.c_str(), given);
			EXPECT_EQ(own_answers.try_emplace(name, answer).first->second, answer) << name;
		}
	}
	for (const auto &each : questions) {
		EXPECT_TRUE(Array(asking->get("asked")).has(each.name.c_str())) << each.name;
	}
}

TEST_F(ActionTest, TheNameComesFromTheDesignerOrTheScriptsFile) {
	const Ref<SCMachineAction> action = make<SCMachineAction>();
	EXPECT_EQ(action->to_string(), String("Action"));
	const Ref<GDScript> script = make<GDScript>();
	script->set_source_code("extends SCMachineAction\n");
	script->reload();
	script->set_path("res://things/action_play_sound.gd");
	action->set_script(script);
	EXPECT_EQ(action->to_string(), String("Play Sound"));
	action->set_display_name("Open the door");
	EXPECT_EQ(action->to_string(), String("Open the door"));
}

TEST_F(ActionTest, ARunModeLoadedBeforeItsScriptSurvivesIt) {
	const Ref<SCMachineAction> action = make<SCMachineAction>();
	action->set("run_mode_saved", 5);
	EXPECT_EQ(action->get_run_mode(), SCMachineAction::EVERY_FRAME);
	const Ref<GDScript> script = make<GDScript>();
	script->set_source_code("extends SCMachineAction\nfunc _init():\n\trun_mode = 0\n");
	script->reload();
	action->set_script(script);
	EXPECT_EQ(action->get_run_mode(), SCMachineAction::EVERY_FRAME);
}

// ---- Settings and their twins ----

TEST_F(ActionTest, TwinsHoldTheVariableThatASettingIsReadFrom) {
	const Ref<SCSampleAction> sample = make<SCSampleAction>();
	sample->set("speed_variable", "hp");
	EXPECT_EQ(sample->get("speed_variable"), Variant(StringName("hp")));
	EXPECT_EQ(sample->from_variables["speed"], Variant(StringName("hp")));
	EXPECT_FALSE(sample->is_typed_in("speed"));
	const Ref<Resource> copied = sample->duplicate();
	copied->set("speed_variable", "mp");
	EXPECT_EQ(sample->get("speed_variable"), Variant(StringName("hp"))) << "a copy has variables of its own";
	sample->set("speed_variable", Variant());
	EXPECT_EQ(copied->get("speed_variable"), Variant(StringName("mp")));
	EXPECT_TRUE(sample->from_variables.is_empty());

	sample->set("speed_variable", "hp");
	const Ref<Resource> copy = sample->duplicate();
	copy->set("speed_variable", "mp");
	EXPECT_EQ(sample->get("speed_variable"), Variant(StringName("hp")));
	sample->set("speed_variable", "");
	EXPECT_EQ(copy->get("speed_variable"), Variant(StringName("mp")));

	// A real property of that name is no twin.
	sample->set("target_variable", "enemy");
	EXPECT_EQ(sample->target_variable, StringName("enemy"));
	EXPECT_TRUE(sample->from_variables.is_empty());

	const TypedArray<StringName> readable = SCMachineAction::can_be_read_from_a_variable_of(sample.ptr());
	EXPECT_EQ(readable,
			(Array::make(StringName("count"), StringName("speed"), StringName("loud"), StringName("text"),
					StringName("place"), StringName("color"), StringName("node_path"), StringName("value"),
					StringName("size"))));
}

TEST_F(ActionTest, TheInspectorShowsWhatMatters) {
	const Ref<SCSampleAction> sample = make<SCSampleAction>();
	EXPECT_FALSE(is_shown(sample.ptr(), "text"));
	sample->loud = true;
	EXPECT_TRUE(is_shown(sample.ptr(), "text"));
	EXPECT_TRUE(is_shown(sample.ptr(), "run_mode"));
	EXPECT_FALSE(is_shown(sample.ptr(), "from_variables"));
	EXPECT_EQ(String(property_of(sample.ptr(), "mood")["hint_string"]), String("Calm:0,Angry:5,Sleepy:6"));
	EXPECT_EQ(ClassDB::class_get_integer_constant("SCSampleAction", "SLEEPY"), 6);

	const Ref<SCWaitAction> wait = make<SCWaitAction>();
	EXPECT_EQ((int64_t)property_of(wait.ptr(), "run_mode")["usage"], PROPERTY_USAGE_STORAGE);
	EXPECT_EQ((int64_t)property_of(sample.ptr(), "value")["type"], Variant::FLOAT);
}

using EditorActionTest = ActionTest;
TEST_F(EditorActionTest, AnyTypeOfValueCanBeTypedIn) {
	const Ref<SCSampleAction> sample = make<SCSampleAction>();
	EXPECT_EQ((int64_t)property_of(sample.ptr(), "value")["type"], Variant::NIL);
}

TEST_F(ActionTest, HeldValuesAreFittedToTheTypedInOne) {
	const Variant nothing;
	const struct {
		Variant typed_in;
		Variant held;
		bool fits;
		Variant result;
	} cases[] = {
			{1.5, 3, true, 3.0},
			{1, 2.5, true, 3},
			{1, -2.5, true, -3},
			{1, INFINITY, true, INT64_MAX},
			{true, 0.0, true, false},
			{"text", 2.5, true, "2.5"},
			{StringName("name"), nothing, true, StringName()},
			{Vector2(), Vector3(1, 2, 3), true, Vector2(1, 2)},
			{Vector3(), Vector2i(1, 2), true, Vector3(1, 2, 0)},
			{Vector2i(), Vector3(0.9f, 2, 3), true, Vector2i(1, 2)},
			{Vector3i(), Vector3(1, 2, 3), true, Vector3i(1, 2, 3)},
			{1.5, "text", false, "text"},
			{Color(), 5, false, 5},
			{nothing, 5, true, 5},
	};
	for (const auto &each : cases) {
		EXPECT_EQ(SCMachineAction::can_fit(each.typed_in, each.held), each.fits) << testing::PrintToString(each.held);
		const Variant result = SCMachineAction::fitted_to(each.typed_in, each.held);
		EXPECT_EQ(result.get_type(), each.result.get_type()) << testing::PrintToString(each.held);
		EXPECT_EQ(result, each.result);
	}
}

TEST_F(ActionTest, SettingsFollowTheirVariables) {
	SCMachineBase *machine = add<SCMachineBase>("Brain");
	Node *enemy = add<Node>("Enemy");
	const Ref<SCSampleAction> sample = make<SCSampleAction>();
	sample->from_variables.clear();
	for (const char *setting : {"speed", "text", "node_path", "count", "loud"}) {
		sample->from_variables[setting] = vformat("%s_now", setting);
	}
	machine->set_value("speed_now", 7);
	machine->set_value("text_now", 0.5);
	machine->set_value("node_path_now", enemy);
	machine->set_value("loud_now", "yes");
	sample->read_variables(machine);
	EXPECT_EQ(sample->speed, 7.0);
	EXPECT_EQ(sample->text, String("0.5"));
	EXPECT_EQ(machine->get_node_or_null(sample->node_path), enemy);
	EXPECT_EQ(sample->count, 3) << "the machine has no such variable";
	EXPECT_FALSE(sample->loud) << "a text is no yes or no";

	// A size may be a single number for all sides.
	sample->set("size_variable", "speed_now");
	sample->read_variables(machine);
	EXPECT_EQ(sample->size, Variant(7));
	sample->set("size_variable", "");

	// A part that is no number counts as 0.
	sample->from_variables["color"] = "color_now";
	machine->set_value("speed_now", NAN);
	machine->set_value("color_now", Color(NAN, 0.5f, 0, INFINITY));
	sample->read_variables(machine);
	EXPECT_EQ(sample->speed, 0.0);
	EXPECT_EQ(sample->color, Color(0, 0.5f, 0, 0));

	// The designer is told once, however often the settings are read.
	sample->read_variables(machine);
	EXPECT_EQ(warnings,
			Log{"Sample on Brain cannot use loud_now for Loud, because loud_now holds a String, and Loud needs a bool. "
				"It "
				"used the value typed in instead. Pick a variable of the right kind for it, or change what "
				"loud_now holds."});

	// What was typed in comes back, also after other values stood there.
	sample->from_variables["speed"] = "gone";
	memdelete(enemy);
	sample->read_variables(machine);
	EXPECT_EQ(sample->speed, 2.5);
	EXPECT_EQ(sample->node_path, SCMachineAction::no_node());
	sample->set("text_variable", "");
	EXPECT_EQ(sample->text, String("hello"));
}

TEST_F(ActionTest, TypedSettingsOfScriptsTakeWhatUntypedVariablesHold) {
	SCMachineBase *machine = add<SCMachineBase>("Brain");
	const Ref<SCMachineAction> own = scripted("extends SCMachineAction\n"
											  "@export var steps: Array[int]\n"
											  "@export var names: Array[String]\n"
											  "@export var prices: Dictionary[String, float]\n");
	Dictionary prices;
	prices["sword"] = 5.0;
	const std::pair<const char *, Variant> held[] = {
			{"steps", Array::make(1, 2)}, {"names", PackedStringArray(Array::make("Ann"))}, {"prices", prices}};
	for (const auto &[setting, value] : held) {
		own->from_variables[setting] = setting;
		machine->set_value(setting, value);
	}
	own->read_variables(machine);
	for (const auto &[setting, value] : held) {
		EXPECT_EQ(own->get(setting).stringify(), value.stringify()) << setting;
	}
	EXPECT_EQ(machine->get_value("steps"), held[0].second) << "the variable keeps its own list";
	machine->set_value("names", Array::make(1, 2.5));
	own->read_variables(machine);
	EXPECT_EQ(own->get("names").stringify(), "[\"1\", \"2.5\"]") << "each as a single number would be";
	EXPECT_TRUE(warnings.empty());
	machine->set_value("steps", Array::make("left"));
	own->read_variables(machine);
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_NE(warnings[0].find("because steps holds an Array, and Steps needs an Array of int."), std::string::npos);
}

TEST_F(ActionTest, LiveWordsTellAFewOfTheVariablesInUse) {
	const Ref<SCSampleAction> sample = make<SCSampleAction>();
	sample->from_variables["speed"] = "a";
	sample->from_variables["count"] = "b";
	sample->store_in = "b";
	sample->target_variable = "c";
	const Array used = Array::make(StringName("a"), StringName("b"), StringName("c"));
	EXPECT_EQ(sample->variables_used(), used);
	sample->store_in = "d";
	EXPECT_EQ(sample->variables_used(), used) << "it is worked out once";

	SCMachineBase *machine = add<SCMachineBase>("Brain");
	machine->set_value("b", 2.5);
	machine->set_value("c", "far");
	EXPECT_EQ(sample->live_words(machine), String("b = 2.5, c = far"));
	EXPECT_EQ(sample->live_words(nullptr), String());
	const Ref<SCSampleAction> busy = make<SCSampleAction>();
	for (const char *setting : {"speed", "count", "text", "loud"}) {
		busy->from_variables[setting] = vformat("%s_now", setting);
		machine->set_value(vformat("%s_now", setting), 1);
	}
	EXPECT_EQ(busy->live_words(machine), String("speed_now = 1, count_now = 1, text_now = 1"));
}

TEST_F(ActionTest, WholeNumbersStayWholeAndMissingVariablesAreNamed) {
	SCMachineBase *machine = add<SCMachineBase>("Brain");
	machine->set_value("coins", 1);
	EXPECT_EQ(SCMachineAction::keep_whole(machine, "coins", 2.000001), Variant(2));
	EXPECT_TRUE(warnings.empty());
	EXPECT_EQ(SCMachineAction::keep_whole(machine, "coins", 2.4), Variant(2));
	EXPECT_EQ(SCMachineAction::number_of(machine, 1.5, "coins"), 1);
	EXPECT_EQ(SCMachineAction::number_of(machine, 1.5, "gems"), 1.5);
	EXPECT_EQ(SCMachineAction::item_in(machine, "coins"), Ref<Resource>());
	ASSERT_EQ(warnings.size(), 3u);
	EXPECT_TRUE(warnings[0].starts_with("coins on Brain is an int, so 2.4 was rounded to 2."));
	EXPECT_TRUE(warnings[1].starts_with("Brain reads the variable gems, which it does not have"));
	EXPECT_TRUE(warnings[2].starts_with("coins on Brain holds an int, not an item"));

	EXPECT_EQ(SCMachineAction::number_of(nullptr, 1.5, "gems"), 1.5);
	EXPECT_EQ(std::exchange(errors, {}), Log{"Parameter \"p_machine\" is null."});
}

// ---- The summary line ----

TEST_F(ActionTest, TheLineShowsVariablesWhereTheirSettingsStand) {
	using Words = std::function<String(const SCSampleAction &)>;
	const struct {
		const char *setting;
		Words words;
		const char *line;
	} cases[] = {
			{"count", [](auto &k) { return vformat("Take %d of 12", k.count); }, "Take [v] of 12"},
			{"count", [](auto &k) { return vformat("Fall %d", -k.count); }, "Fall [v]"},
			{"count", [](auto &k) { return vformat("Take %s", k.count > 5 ? "many" : "few"); }, "Take [v]"},
			{"speed", [](auto &k) { return vformat("At %s m/s", SCMachineAction::number(k.speed)); }, "At [v] m/s"},
			{"speed", [](auto &k) { return vformat("At %d%%", (int)(k.speed * 100)); }, "At [v]%"},
			{"place", [](auto &k) { return vformat("Go to %s at once", k.place); }, "Go to [v] at once"},
			{"place", [](auto &k) { return vformat("x is %s", SCMachineAction::number(k.place.x)); }, "x is [v]"},
			{"text", [](auto &k) { return vformat("Say \"%s\"", k.text); }, "Say \"[v]\""},
			{"loud", [](auto &k) { return vformat("Noise %s", k.loud ? "on" : "off"); }, "Noise [v]"},
			{"loud", [](auto &k) { return k.loud ? String("Shout") : String("Whisper"); }, "Whisper (Loud: [v])"},
			{"color", [](auto &k) { return "Paint " + SCMachineAction::said(k.color); }, "Paint [v]"},
			{"node_path", [](auto &k) { return "Hit " + SCMachineAction::name_in_line(k.node_path); }, "Hit [v]"},
			{"text", [](auto &k) { return String("Nothing to see"); }, "Nothing to see"},
	};
	for (const auto &each : cases) {
		const Ref<SCSampleAction> sample = make<SCSampleAction>();
		SCSampleAction::words = each.words;
		const Variant before = sample->get(each.setting);
		sample->set(String(each.setting) + "_variable", "v");
		EXPECT_EQ(sample->shown_summary(), String(each.line));
		EXPECT_EQ(sample->get(each.setting), before);
	}
}

TEST_F(ActionTest, TheLineShowsWhatIsStillToBePicked) {
	const Ref<SCSampleAction> sample = make<SCSampleAction>();
	SCSampleAction::words = [](const SCSampleAction &k) { return vformat("Send %s", k.event_name); };
	EXPECT_EQ(sample->shown_summary(), String("Send (pick one)"));
	EXPECT_TRUE(sample->event_name.is_empty());
	sample->event_name = "opened";
	EXPECT_EQ(sample->shown_summary(), String("Send opened"));

	SCSampleAction::words = [](const SCSampleAction &k) {
		return vformat("%s gets %d at %s", k.store_in, k.count, k.text);
	};
	sample->set("count_variable", "gold");
	sample->set("text_variable", "shop");
	EXPECT_EQ(sample->shown_summary(), String("(pick one) gets [gold] at [shop]"));
}

TEST_F(ActionTest, WordsForPathsPropertiesAndPlaceholders) {
	const std::pair<const char *, const char *> paths[] = {{"", "Self"}, {"..", "Self"}, {"../..", "Parent"},
			{"../../..", "Parent's parent"}, {"../../../..", "the node 3 up"}, {"../Door/Lock", "Lock"},
			{"__no_node__", "an empty node variable"}};
	for (const auto &[path, words] : paths) {
		EXPECT_EQ(SCMachineAction::name_in_line(NodePath(path)), String(words)) << path;
	}
	EXPECT_EQ(SCMachineAction::property_in_line("modulate:a"), String("Modulate A"));
	EXPECT_EQ(SCMachineAction::names_in("{target} {hp:0} {max_hp} {hp} }{ {}"), PackedStringArray({"hp", "max_hp"}));
}

TEST_F(ActionTest, ValuesInWords) {
	const struct {
		Variant value;
		const char *how;
		const char *words;
	} cases[] = {
			{59.99, "m:ss", "0:59"},
			{59.99, "m:ss left", "1:00"},
			{-5, "mm:ss", "0:00"},
			{3725, "h:mm:ss", "1:02:05"},
			{0.25, "%", "25%"},
			{3, "0.00", "3.00"},
			{-7, "000", "-007"},
			{-0.4, "00", "00"},
			{2.5, "0.0.0", "2.5"},
			{Array::make(1.5, 2), "0.0", "1.5, 2.0"},
			{Color(1, 0, 0, 0.5), "", "#ff000080"},
			{Variant(), "", ""},
	};
	for (const auto &each : cases) {
		EXPECT_EQ(SCMachineAction::shown_as(each.value, each.how), String(each.words)) << each.how;
	}
	EXPECT_EQ(SCMachineAction::said(Color(1, 0, 0, 0.5)), String("#ff0000 at 50% opacity"));

	SCMachineBase *machine = add<SCMachineBase>("Brain");
	machine->set_value("time", 74.2);
	Dictionary also;
	also["time"] = "soon";
	const String line = "{target} {time:m:ss left} {missing} {{time}}";
	EXPECT_EQ(SCMachineAction::fill_in(line, machine, root), String("root 1:15 {missing} {74.2}"));
	EXPECT_EQ(SCMachineAction::fill_in(line, nullptr, nullptr, also), String("? soon {missing} {soon}"));
}

// ---- 2D ----

TEST_F(ActionTest, TwoDimensionalMachinesShowTheirOwnSettings) {
	SCMachineAction::set_shown_on_2d(7);
	EXPECT_EQ(SCMachineAction::get_shown_on_2d(), 1);
	EXPECT_TRUE(SCMachineAction::shown_on_2d(make<SCWaitAction>().ptr()));
	SCMachineAction::set_shown_on_2d(0);
	Control *menu = add<Control>("Menu");
	EXPECT_TRUE(SCMachineAction::shown_on_2d(add<SCMachineBase>("Brain", menu)));
	EXPECT_FALSE(SCMachineAction::shown_on_2d(add<SCMachineBase>("Brain")));
}

// ---- Texts ----

TEST_F(ActionTest, TextsComeFromTheClassThatDeclaresTheSetting) {
	EXPECT_EQ(SCMachineAction::doc_of("SCWaitAction", "seconds"),
			String("How long to wait before finishing, in seconds."));
	EXPECT_TRUE(SCMachineAction::doc_of("SCWaitAction", "run_mode").begins_with("Do the work once"));
	EXPECT_TRUE(SCMachineAction::doc_of("SCMachineNote", "level").contains(U"›"));
	EXPECT_EQ(SCMachineAction::doc_of("SCMachineBase", ""), String());
	EXPECT_EQ(SCMachineAction::doc_of("SCWaitAction", "speed"), String());
	EXPECT_EQ(SCMachineAction::doc_of("Nonsense", "speed"), String());
}

// ---- Nodes ----

TEST_F(ActionTest, DistancesAndFacing) {
	Node3D *deep = add<Node3D>("Deep");
	deep->set_position(Vector3(3, 4, 12));
	EXPECT_EQ(node_distance(deep, nullptr), 13);
	EXPECT_EQ(node_distance(deep, add<Control>("Flat")), 5);
	EXPECT_EQ(node_distance(nullptr, nullptr), 0);

	const Variant value = deep;
	EXPECT_EQ(to_vector2(value), Vector2(3, 4));
	memdelete(deep);
	EXPECT_EQ(to_vector2(value), Vector2());
	EXPECT_TRUE(is_null_or_freed(value));

	Node *node = add<Node2D>("Hero");
	set_faces_left(node, true);
	for (int steps = 0; steps < 5; steps++) {
		EXPECT_EQ(faces_left(node), steps < 4) << steps;
		node = add<Node2D>("Part", node);
	}
}

TEST_F(ActionTest, PicturesTurnWithTheirNode) {
	Node *hero = add<Node2D>("Hero");
	Sprite2D *plain = add<Sprite2D>("Plain", hero);
	Sprite2D *drawn_left = add<Sprite2D>("DrawnLeft", hero);
	drawn_left->set_meta("tallowmere_art_faces_left", true);
	AnimatedSprite2D *animated = add<AnimatedSprite2D>("Animated", hero);
	Polygon2D *shape = add<Polygon2D>("Shape", hero);
	shape->set_scale(Vector2(-2, 1));
	Sprite2D *deeper = add<Sprite2D>("Hat", plain);
	for (const bool left : {true, false}) {
		set_faces_left(hero, left);
		EXPECT_EQ(plain->is_flipped_h(), left);
		EXPECT_EQ(drawn_left->is_flipped_h(), !left);
		EXPECT_EQ(animated->is_flipped_h(), left);
		EXPECT_EQ(shape->get_scale(), Vector2(left ? -2 : 2, 1));
		EXPECT_FALSE(deeper->is_flipped_h());
	}
}

TEST_F(ActionTest, AFloatingBodyDoesNotFallAndTheDesignerIsTold) {
	SCMachineBase *machine = add<SCMachineBase>("Brain");
	CharacterBody2D *body = add<CharacterBody2D>("Hero");
	const Ref<SCMachineAction> action = scripted("extends SCSendEventAction\nvar falls = true\n");
	EXPECT_TRUE(falls_allowed(machine, action.ptr(), nullptr));
	EXPECT_TRUE(falls_allowed(machine, action.ptr(), body));
	body->set_motion_mode(CharacterBody2D::MOTION_MODE_FLOATING);
	for (int tick = 0; tick < 2; tick++) {
		EXPECT_FALSE(falls_allowed(machine, action.ptr(), body));
	}
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with("Send Event on Brain has Falls ticked, but Hero has its Motion Mode set to"));
	action->set("falls", false);
	body->set_motion_mode(CharacterBody2D::MOTION_MODE_GROUNDED);
	EXPECT_FALSE(falls_allowed(machine, action.ptr(), body));
}

TEST_F(ActionTest, GravityFollowsTheProject) {
	EXPECT_EQ(default_gravity(false), 9.8);
	ProjectSettings *settings = ProjectSettings::get_singleton();
	settings->set_setting("physics/2d/default_gravity", 500.0);
	run(FRAME);
	EXPECT_EQ(default_gravity(true), 500.0);
	settings->set_setting("physics/2d/default_gravity", 980.0);
	run(FRAME);

	Node3D *body = add<Node3D>("Body");
	body->set_meta("tallowmere_gravity_scale", 0.5);
	EXPECT_DOUBLE_EQ(scaled_gravity(body, 0.000001), 4.9);
	EXPECT_DOUBLE_EQ(scaled_gravity(body, -8), -4);
}

TEST_F(ActionTest, SettingsAreReadByNameFromKindsAndScriptsAlike) {
	const Ref<SCWaitAction> wait = make<SCWaitAction>();
	wait->seconds = 4;
	EXPECT_EQ(read_setting_cached(wait.ptr(), "seconds"), Variant(4.0));
	EXPECT_EQ(read_setting_cached(wait.ptr(), "nonsense"), Variant());
	EXPECT_EQ(read_setting_cached(nullptr, "seconds"), Variant());
	const Ref<SCMachineAction> own = scripted("extends SCMachineAction\nvar seconds = 9\n");
	EXPECT_EQ(read_setting_cached(own.ptr(), "seconds"), Variant(9));
	EXPECT_EQ(read_setting_cached(wait.ptr(), "seconds"), Variant(4.0));

	// More names than the small table has places for.
	for (int round = 0; round < 2; round++) {
		for (int i = 0; i < 2000; i++) {
			const StringName name = vformat("setting_%d", i);
			root->set_meta(name, i);
			ASSERT_EQ(read_setting_cached(root, vformat("metadata/%s", name)), Variant(i));
		}
	}
}

// ---- What scripts see ----

TEST_F(ActionTest, TheEditorOffersTheMethodsThatAScriptMayDefine) {
	std::map<std::string, Dictionary> methods;
	for (const Variant &method : Array(ClassDB::class_get_method_list("SCMachineAction", true))) {
		methods.emplace(String(Dictionary(method)["name"]).utf8().get_data(), method);
	}
	EXPECT_TRUE((int64_t)methods["_update"]["flags"] & METHOD_FLAG_VIRTUAL);
	for (const char *name : {"_update", "update", "update_default"}) {
		const Array arguments = methods[name]["args"];
		ASSERT_EQ(arguments.size(), 3) << name;
		EXPECT_EQ(Dictionary(arguments[0])["class_name"], Variant(StringName("SCMachine"))) << name;
		EXPECT_EQ(String(Dictionary(arguments[2])["name"]), String("delta")) << name;
	}
}

TEST_F(ActionTest, WhoeverChangesAnAnswerChangesTheirCopy) {
	const Ref<SCWaitAction> wait = make<SCWaitAction>();
	wait->set_from_variables(Dictionary());
	wait->from_variables["seconds"] = StringName("time");
	const std::pair<const char *, std::function<Variant()>> answers[] = {
			{"variables used", [&] { return Variant(wait->variables_used()); }},
			{"readable", [&] { return Variant(SCMachineAction::can_be_read_from_a_variable_of(wait.ptr())); }},
			{"naming settings", [&] { return Variant(SCMachineAction::naming_settings(wait.ptr())); }},
			{"2D values", [] { return Variant(SCMachineAction::starts_in_2d()); }},
	};
	for (const auto &[name, ask] : answers) {
		const Variant before = ask().duplicate(true);
		EXPECT_FALSE(before.stringify() == "[]") << name;
		ask().call("clear");
		EXPECT_EQ(ask(), before) << name;
	}
}

TEST_F(ActionTest, AScriptMayAskForItsPropertiesAsItIsMade) {
	const Ref<SCMachineAction> curious = scripted("extends SCMachineAction\n"
												  "var seen := 0\n"
												  "func _init():\n\tseen = get_property_list().size()\n");
	EXPECT_GT((int)curious->get("seen"), 5);
}

TEST_F(ActionTest, HelpersTakeNothingAsItComes) {
	SCMachineAction::_line_marked(nullptr, "seconds", 0);
	SCMachineAction::_choices_of(nullptr, "seconds");
	SCMachineAction::_has_setting(nullptr, "seconds");
	EXPECT_EQ(take_errors(), 3u);
	Array loot = Array::make(1);
	loot.push_back(loot);
	EXPECT_EQ(SCMachineAction::shown_as(loot, "0"), String("1, ..."));
	loot.clear();
}
