// The condition base: who answers, names, settings read from variables, what the inspector shows, what is saved.
#include "inspected.h"
#include "stage.h"

#include "kinds/kind.h"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

using namespace stage;

/// Is the level high enough?
class SCSampleCondition : public SCMachineCondition {
	// Both answers differ from those of a plain SCMachineCondition, which says false to each, so a
	// test can tell that they come from here.
	SC_CONDITION(SCSampleCondition, .physics = true, .depends_only_on_variables = true)

public:
	double level = 5.0;
	// Only decides whether the two settings after it are shown. The check doesn't look at it.
	bool strict = false;
	StringName enemy_variable;
	StringName store_in;
	Variant value = 1.0;

	// The slot serves as the number to compare with, so a test picks the answer by the index that
	// it passes: at level 5, slot 4 gives true and slot 5 false.
	bool _check(SCMachineBase *m, int slot) override { return level > slot; }
	String _summary() const override { return vformat("Level above %s", number(level)); }
};

void SCSampleCondition::_bind_methods() {
	using K = SCSampleCondition;
	about<K>("A sample.");
	setting<&K::level>("How high.");
	setting<&K::strict>("With an enemy.");
	setting<&K::enemy_variable>("Which enemy.").shown_if(&K::strict);
	setting<&K::store_in>("The variable for the answer.").shown_if(&K::strict);
	// FLOAT is the type that the inspector is told outside the editor. In the editor the type is
	// left open, as NIL.
	setting<&K::value>(anything(Variant::FLOAT), "Any value.");
}

const KnownClass<SCSampleCondition> sample_condition_is_known;

using ConditionTest = Stage;

TEST_F(ConditionTest, ScriptsAnswerFirst) {
	// The script says yes only to a null machine together with index 2, so a true answer proves
	// that both arguments arrived.
	const Ref<SCMachineCondition> own = scripted("extends SCMachineCondition\n"
												 "func _check(m, index):\n\treturn m == null and index == 2\n"
												 "func _rest_signals(m, index):\n\treturn [[self, 'changed']]\n"
												 "func _variables_read():\n\treturn ['hp']\n");
	EXPECT_TRUE(own->check(nullptr, 2));
	EXPECT_FALSE(own->check(nullptr, 1));
	own->invert = true;
	EXPECT_TRUE(own->check(nullptr, 2)) << "only evaluate turns the answer round";
	EXPECT_FALSE(own->evaluate(nullptr, 2));
	EXPECT_EQ(own->rest_signals(nullptr, 0).size(), 1);
	EXPECT_EQ(own->variables_read(), PackedStringArray({"hp"}));
}

TEST_F(ConditionTest, KindsStateTheirAnswers) {
	const Ref<SCMachineCondition> plain = make<SCMachineCondition>();
	EXPECT_FALSE(plain->check(add<SCMachineBase>("Brain"), 0));
	EXPECT_FALSE(plain->wants_physics() || plain->depends_only_on_variables());
	EXPECT_TRUE(plain->rest_signals(nullptr, 0).is_empty());
	const Ref<SCMachineCondition> sample = make<SCSampleCondition>();
	EXPECT_TRUE(sample->wants_physics() && sample->depends_only_on_variables());
	EXPECT_EQ(sample->shown_summary(), String("Level above 5"));
	sample->invert = true;
	EXPECT_EQ(sample->shown_summary(), String("Not: Level above 5"));
}

TEST_F(ConditionTest, CompiledChecksAnswerForTheScriptsOfTheAddOn) {
	SCMachineBase *machine = add<SCMachineBase>("Brain");
	// The script has no _check, so the answers below come from elsewhere: from compiled code that
	// belongs to the script's path. It reads the script's own variables, as setting chance changes
	// the answer.
	const Ref<SCMachineCondition> chance =
			scripted("extends SCMachineCondition\nvar chance = 1.0\nvar once_per_visit = false\n",
					"res://addons/tallowmere/conditions/condition_chance.gd");
	EXPECT_TRUE(chance->check(machine, 0));
	EXPECT_FALSE(chance->check(nullptr, 0));
	// Chances of 1 and 0 leave nothing to luck, so the test can't fail now and then.
	chance->set("chance", 0.0);
	EXPECT_FALSE(chance->check(machine, 0));
}

TEST_F(ConditionTest, TheNameComesFromTheDesignerTheClassOrTheFile) {
	EXPECT_EQ(make<SCMachineCondition>()->to_string(), String("Condition"));
	EXPECT_EQ(make<SCSampleCondition>()->to_string(), String("Sample"));
	// Row by row: the file name loses "condition_" and becomes words. A file called a.gd gives way
	// to the class name, which loses SC and Condition and gets UI in capitals. NearbyCondition,
	// without SC in front, gives way to its file name. A script on top of the sample is named
	// after its file and not "Sample".
	const struct {
		const char *code;
		const char *path;
		const char *name;
	} cases[] = {
			{"extends SCMachineCondition\n", "res://condition_player_near.gd", "Player Near"},
			{"class_name SCPointerOverUiThingCondition\nextends SCMachineCondition\n", "res://a.gd",
					"Pointer Over UI Thing"},
			{"class_name NearbyCondition\nextends SCMachineCondition\n", "res://is_near.gd", "Is Near"},
			{"extends SCSampleCondition\n", "res://condition_higher.gd", "Higher"},
	};
	for (const auto &each : cases) {
		const Ref<SCMachineCondition> condition = scripted(each.code, each.path);
		EXPECT_EQ(condition->to_string(), String(each.name));
		condition->display_name = "Mine";
		EXPECT_EQ(condition->to_string(), String("Mine"));
	}
}

TEST_F(ConditionTest, SettingsFollowTheirVariables) {
	SCMachineBase *machine = add<SCMachineBase>("Brain");
	machine->set_value("height", 1);
	const Ref<SCSampleCondition> sample = make<SCSampleCondition>();
	// The class declares no level_variable. The property comes with the setting level, and its
	// value is kept in from_variables.
	sample->set("level_variable", "height");
	EXPECT_EQ(sample->get("level_variable"), Variant(StringName("height")));
	// Evaluating first fetches height into level, so 1 > 3 is false. With the level of 5 from
	// before it would be true.
	EXPECT_FALSE(sample->evaluate(machine, 3));
	EXPECT_EQ(sample->level, 1.0);
	for (const Variant &nothing : {Variant(), Variant("")}) {
		// Set anew in each round, because the round before has cleared it.
		sample->set("level_variable", "height");
		// Copied before the original is cleared: if both shared one dictionary, the copy would
		// lose its entry too.
		const Ref<Resource> copied = sample->duplicate();
		sample->set("level_variable", nothing);
		EXPECT_TRUE(sample->from_variables.is_empty());
		EXPECT_EQ(copied->get("level_variable"), Variant(StringName("height")));
	}
}

TEST_F(ConditionTest, TellsTheVariablesThatItReadsAndWrites) {
	const Ref<SCSampleCondition> sample = make<SCSampleCondition>();
	sample->enemy_variable = "enemy";
	sample->store_in = "answer";
	EXPECT_TRUE(sample->variables_read().is_empty()) << "hidden settings read nothing";
	// Hidden as well while strict is false, yet its write is told: hiding a setting silences only
	// what it reads.
	EXPECT_EQ(sample->variables_written(), PackedStringArray({"answer"}));
	sample->strict = true;
	EXPECT_EQ(sample->variables_read(), PackedStringArray({"enemy"}));
}

TEST_F(ConditionTest, TheInspectorShowsWhatMatters) {
	const Ref<SCSampleCondition> sample = make<SCSampleCondition>();
	// The last one is hidden only because strict starts as false.
	for (const char *hidden : {"display_name", "from_variables", "can_rest", "resource_name", "enemy_variable"}) {
		EXPECT_FALSE(is_shown(sample.ptr(), hidden)) << hidden;
	}
	for (const char *shown : {"invert", "wait_for_actions", "level", "level_variable"}) {
		EXPECT_TRUE(is_shown(sample.ptr(), shown)) << shown;
	}
	EXPECT_EQ((int64_t)property_of(sample.ptr(), "value")["type"], Variant::FLOAT);
}

using EditorConditionTest = ConditionTest;
TEST_F(EditorConditionTest, AnyTypeOfValueCanBeTypedIn) {
	const Ref<SCSampleCondition> sample = make<SCSampleCondition>();
	Dictionary described = property_of(sample.ptr(), "value");
	// Nothing is fixed here, while the same property is a FLOAT in the test above.
	EXPECT_EQ((int64_t)described["type"], Variant::NIL);
	described["type"] = Variant::FLOAT;
	// Works on the dictionary that it is given, so the FLOAT put in by hand must be gone from it
	// afterwards.
	sample->validate_setting(described);
	EXPECT_EQ((int64_t)described["type"], Variant::NIL);
}

TEST_F(ConditionTest, SavesItsSettingsButNotWhetherItCanRest) {
	const Ref<SCSampleCondition> sample = make<SCSampleCondition>();
	// Set to true so that the false after loading shows that it was left out of the file. A new
	// condition's value would prove nothing.
	sample->can_rest = true;
	sample->invert = true;
	sample->set("level_variable", "height");
	const String path = "user://condition.tres";
	ASSERT_EQ(ResourceSaver::get_singleton()->save(sample, path), OK);
	// The cache is passed over, so that the settings are really read from the file and not taken
	// from a resource in memory.
	const Ref<SCSampleCondition> loaded =
			ResourceLoader::get_singleton()->load(path, "", ResourceLoader::CACHE_MODE_IGNORE);
	ASSERT_TRUE(loaded.is_valid());
	EXPECT_TRUE(loaded->invert);
	EXPECT_FALSE(loaded->can_rest);
	EXPECT_EQ(loaded->get("level_variable"), Variant(StringName("height")));
}

TEST_F(ConditionTest, OffersValuesAndNumbersToScripts) {
	SCMachineBase *machine = add<SCMachineBase>("Brain");
	machine->set_value("hp", 7);
	// The second argument is the fallback: a known name gives 7, while an unknown name or a null
	// machine gives 1.
	EXPECT_EQ(SCMachineCondition::value_of(machine, 1, "hp"), Variant(7));
	EXPECT_EQ(SCMachineCondition::value_of(machine, 1, "gold"), Variant(1));
	EXPECT_EQ(SCMachineCondition::value_of(nullptr, 1, "hp"), Variant(1));
	EXPECT_EQ(SCMachineCondition::node_of(nullptr, NodePath("Brain")), nullptr);
	// Asking for what isn't there is allowed, so the fallbacks above must come without a warning.
	EXPECT_TRUE(warnings.empty());
	// At most two decimals, rounded, and no zeros at the end: 0.126 becomes 0.13 and 3 has no
	// point, but 10 keeps its zero.
	const std::pair<double, const char *> numbers[] = {
			{2.5, "2.5"}, {3, "3"}, {10, "10"}, {0.126, "0.13"}, {-0.5, "-0.5"}};
	for (const auto &[value, words] : numbers) {
		EXPECT_EQ(SCMachineCondition::number(value), String(words));
	}
}
