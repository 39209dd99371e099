// What the core kinds tell the editor: their line, what the inspector shows, and whom they read, write and wake.
#include "kind_stage.h"
#include "inspected.h"
#include "script_stage.hpp"

#include "sc_action.h"
#include "design/inspector.h"

#include <godot_cpp/classes/node2d.hpp>

#include <map>
#include <set>

using namespace stage;

namespace {
// Both macros keep just the class name, so kinds.inc becomes a flat list of strings. A kind that
// is added to kinds.inc is walked by the test that loops over this array, with no change here.
const char *const kinds[] = {
#define SC_ACTION_KIND(m_class, m_folder, m_stem, m_id) #m_class,
#define SC_CONDITION_KIND(m_class, m_stem) #m_class,
#include "kinds/kinds.inc"
};

// Adds nothing to KindStage; it gives these tests a suite name of their own.
class CoreKindsTest : public KindStage {};
} // namespace

// Each row makes a kind, sets only the settings named in it and compares its line. Whatever a row
// leaves out stands at its default and may show in the text: SCTimeoutCondition with random_extra
// 0.5 reads "After 1 to 1.5 s", as it waits 1 s by itself. A changed default can therefore break
// rows here.
TEST_F(CoreKindsTest, SayWhatTheyDo) {
	// Some rows differ in one setting to show which one wins or falls silent. A data_variable
	// hides the typed data of 5, blink_every takes the place of the fade, and per_second is told
	// only when run_mode is EVERY_FRAME: the same 90 reads "heat += 90 per second" or just "heat
	// += 90".
	expect_summaries({
			{"SCSendEventAction", {{"event_name", "Opened"}}, "Send Opened"},
			{"SCSendEventAction", {{"event_name", "Opened"}, {"reach", 3}, {"data", 5}, {"delay", 0.5}},
					"Send Opened to Self carrying 5 after 0.5 s"},
			{"SCSendEventAction",
					{{"event_name", "Hit"}, {"reach", 1}, {"to_group", "foes"}, {"data", 5},
							{"data_variable", "damage"}},
					"Send Hit to foes carrying damage"},
			{"SCSetVariableAction", {{"variable_name", "health"}, {"operation", 1}, {"value", -5}}, "health -= 5"},
			{"SCSetVariableAction",
					{{"variable_name", "heat"}, {"operation", 1}, {"value", 90.0}, {"per_second", true},
							{"run_mode", EVERY_FRAME}},
					"heat += 90 per second"},
			{"SCSetVariableAction",
					{{"variable_name", "heat"}, {"operation", 1}, {"value", 90.0}, {"per_second", true}}, "heat += 90"},
			{"SCSetVariableAction", {{"variable_name", "door_open"}, {"operation", 3}}, "Toggle door_open"},
			{"SCMathAction", {{"operation", 14}, {"first_variable", "x"}, {"second", 10.0}, {"store_in", "x"}},
					"x = 0.5 of the way from x to 10"},
			{"SCCheckAction", {}, "Check nothing yet"},
			{"SCCheckAction", {{"store_in", "ready"}}, "ready = nothing yet"},
			{"SCCheckAction",
					{{"condition", make("SCCompareCondition", {{"first_variable", "health"}, {"invert", true}})},
							{"true_event", "a"}, {"false_event", "b"}},
					"Not: health > 0 → a, else b"},
			{"SCSetVisibleAction", {}, "Show Self"},
			{"SCSetVisibleAction", {{"what", 1}, {"fade_seconds", 0.5}}, "Hide Self over 0.5 s"},
			{"SCSetVisibleAction", {{"what", 1}, {"fade_seconds", 0.5}, {"blink_every", 0.25}},
					"Blink Self every 0.25 s"},
			{"SCSetPropertyAction", {{"node_path", NodePath("Lamp")}, {"property", "position:y"}, {"value", 3}},
					"Set Lamp's Position Y to 3"},
			{"SCEventOnInputAction", {}, "ui_accept just pressed sends (pick one)"},
			{"SCEventOnInputAction", {{"when", 4}, {"only_while_inside", NodePath("Area")}, {"event_name", "Open"}},
					"ui_accept held for 0.3 s beside it sends Open"},
			{"SCEventOnInputAction", {{"input_action", ""}}, "Pick a key or button to watch"},
			{"SCGetInputVectorAction", {{"keep_last_direction", true}}, "move = the direction held, kept when let go"},
			{"SCEventOnSignalAction",
					{{"signal_name", "pressed"}, {"node_path", NodePath("Menu/Start")}, {"event_name", "go"}},
					"Start's pressed sends go"},
			{"SCEventOnSignalAction", {{"signal_name", "value_changed"}, {"store_argument_in", "volume"}},
					"value_changed goes into volume"},
			{"SCVariableCondition", {{"variable_name", "name"}, {"test", 1}, {"value", ""}}, "name is not empty"},
			{"SCStringCompareCondition", {{"variable_name", "name"}, {"test", 3}, {"text", "A"}},
					"name starts with \"A\""},
			{"SCChanceCondition", {}, "50% chance"},
			{"SCTimeoutCondition", {{"random_extra", 0.5}}, "After 1 to 1.5 s"},
			{"SCInStateCondition", {{"state_name", "Open"}}, "This machine is in Open"},
			{"SCInputCondition", {{"remembered_for", 0.2}}, "ui_accept just pressed, or in the last 0.2 s"},
			{"SCTargetLostCondition", {}, "Lost sight for 0.5 s"},
			{"SCDistanceCondition", {}, "player within 5"},
			{"SCInRangeCondition", {{"but_further_than", 1.0}}, "Between 1 and 1.5 away"},
	});
}

TEST_F(CoreKindsTest, ShowOnlyTheSettingsThatMatter) {
	// A setting is listed only while it can count. per_second follows the same rule as in the
	// summary and needs EVERY_FRAME. Toggling, operation 3, takes no value, so that setting goes,
	// and operation 7 of SCMathAction works without a second operand.
	expect_shown({
			{"SCSendEventAction", {}, "event_name reach data data_variable delay delay_variable"},
			{"SCSendEventAction", {{"reach", 1}}, "event_name reach to_group data data_variable delay delay_variable"},
			{"SCSetVariableAction", {{"operation", 3}}, "variable_name operation"},
			{"SCSetVariableAction", {{"operation", 1}}, "variable_name operation value"},
			{"SCSetVariableAction", {{"operation", 1}, {"run_mode", EVERY_FRAME}},
					"variable_name operation value per_second"},
			{"SCMathAction", {{"operation", 7}}, "operation first first_variable store_in"},
			{"SCCheckAction", {}, "condition store_in true_event false_event"},
			{"SCCheckAction", {{"run_mode", EVERY_FRAME}},
					"condition store_in true_event false_event only_when_it_changes"},
	});
	// These decide about settings that the table above can't tell from the base's.
	EXPECT_FALSE(is_shown(make("SCSetVisibleAction", {{"blink_every", 1.0}}).ptr(), "fade_seconds"));
	// The table leaves the base's settings out, so a hidden run_mode has to be asked for by name.
	EXPECT_FALSE(is_shown(make("SCSetVisibleAction").ptr(), "run_mode"));
	EXPECT_TRUE(is_shown(make("SCEventOnInputAction", {{"when", 3}}).ptr(), "seconds"));
	EXPECT_FALSE(is_shown(make("SCInputCondition", {{"when", 0}}).ptr(), "remembered_for"));
}

using EditorCoreKindsTest = CoreKindsTest;
// The alias gives the same fixture a second suite name, so a test filter can pick this test apart.
// The comparison works both ways: a setting that bears any type must be listed, and a listed one
// must bear any type.
TEST_F(EditorCoreKindsTest, OnlyTheseSettingsHoldAnything) {
	// Giving one of these settings a fixed type, or adding another that holds anything, means
	// changing the kind's row.
	const std::map<std::string, std::set<std::string>> listed = {{"SCApplyForceAction", {"force"}},
			{"SCArrayAction", {"item"}}, {"SCCallMethodAction", {"argument_1", "argument_2"}},
			{"SCCallStaticMethodAction", {"argument_1", "argument_2"}}, {"SCCameraFollowAction", {"offset"}},
			{"SCCarryAction", {"throw"}}, {"SCDashAction", {"direction"}}, {"SCDataCondition", {"value"}},
			{"SCDictionaryAction", {"value"}}, {"SCDrawDebugAction", {"to_point", "target_position", "size"}},
			{"SCDropItemAction", {"offset"}}, {"SCDuplicateAction", {"offset"}}, {"SCEaseAlongCurveAction", {"to"}},
			{"SCEaseVariableAction", {"to"}}, {"SCEmitSignalAction", {"argument_1", "argument_2"}},
			{"SCEventOnInputAction", {"data"}}, {"SCFindRowAction", {"equals"}},
			{"SCGetEventDataAction", {"if_it_carried_nothing"}}, {"SCGetNavigationPointAction", {"near"}},
			{"SCGetVectorComponentsAction", {"vector"}}, {"SCInstantiateAction", {"place", "offset"}},
			{"SCLookAtAction", {"place", "direction"}}, {"SCMakeNoiseAction", {"place"}},
			{"SCMoveCharacterAction", {"direction", "toward_place"}}, {"SCMoveToAction", {"to"}},
			{"SCNavigateToAction", {"to"}}, {"SCNavigationReachableCondition", {"to"}},
			{"SCPropertyCondition", {"value"}}, {"SCPunchAction", {"amount"}},
			{"SCRandomVectorAction", {"center", "size"}}, {"SCRaycastAction", {"direction"}},
			{"SCRaycastAllAction", {"direction"}}, {"SCScaleToAction", {"to"}}, {"SCSendEventAction", {"data"}},
			{"SCSetDataAction", {"value"}}, {"SCSetPropertyAction", {"value"}},
			{"SCSetShaderParameterAction", {"value"}}, {"SCSetVariableAction", {"value"}},
			{"SCSetVelocityAction", {"velocity"}}, {"SCShapeCastAction", {"size", "direction"}},
			{"SCSwingAction", {"direction"}}, {"SCTileCondition", {"value"}}, {"SCToGlobalAction", {"local_point"}},
			{"SCToLocalAction", {"global_point"}}, {"SCTranslateAction", {"direction"}},
			{"SCTweenPropertyAction", {"to"}}, {"SCVariableCondition", {"value"}},
			{"SCVectorAction", {"first", "second"}}, {"SCWorldToScreenAction", {"place"}}};
	for (const char *kind : kinds) {
		std::set<std::string> found;
		// holds_any_type_on asks an object and not a class, so one of each kind is made, with its
		// defaults.
		const Ref<Resource> object = ClassDB::instantiate(kind);
		// True leaves out what is inherited, so a setting of a base class is not counted again for
		// each kind.
		const TypedArray<Dictionary> settings = ClassDB::class_get_property_list(kind, true);
		for (int64_t i = 0; i < settings.size(); i++) {
			const StringName name = Dictionary(settings[i])["name"];
			if (holds_any_type_on(object.ptr(), name)) {
				found.insert(String(name).utf8().get_data());
			}
		}
		// A kind without a row is held to an empty set, so it fails as soon as one of its settings
		// holds anything.
		const auto expected = listed.find(kind);
		EXPECT_EQ(found, expected == listed.end() ? std::set<std::string>() : expected->second) << kind;
	}
}

TEST_F(CoreKindsTest, SendEventFinishesAtOnceUnlessItWaits) {
	const Ref<Resource> send = make("SCSendEventAction");
	// Asks anew on each call, since the answer follows the settings as they are at that moment.
	const auto at_once = [&] { return (bool)send->call("finishes_as_it_starts"); };
	EXPECT_TRUE(at_once());
	send->set("delay", 1.0);
	EXPECT_FALSE(at_once());
	send->set("delay", 0.0);
	send->set("from_variables", Dictionary{});
	Dictionary named;
	// The delay itself is still 0 here, but the variable "pause" is named to fill it. What that
	// will hold is not known beforehand, so the action can't promise to finish at once.
	named["delay"] = StringName("pause");
	send->set("from_variables", named);
	EXPECT_FALSE(at_once()) << "a variable may hold more";
}

TEST_F(CoreKindsTest, EachFailingActionHasItsSayOnce) {
	// One resource is shared by all six states, and it fails whenever it runs, as no node is at
	// ../Nobody. Six warnings are due all the same: one for each state it stands in, not one for
	// the resource and not one for each frame.
	const Ref<Resource> fails = make(
			"SCGetParentAction", {{"node_path", NodePath("../Nobody")}, {"store_in", "it"}, {"run_mode", EVERY_FRAME}});
	Array states;
	for (int i = 0; i < 6; i++) {
		// The states form a ring: 0 leads to 1, and 5 leads back to 0, as (5 + 1) % 6 is 0.
		const std::string name = std::to_string(i), next = std::to_string((i + 1) % 6);
		states.push_back(state(name.c_str(), Array::make(fails), Array::make(transition("next", next.c_str()))));
	}
	play_states(states, {{"it", Variant()}});
	// The second time round, it has been said.
	for (int i = 0; i < 12; i++) {
		// A state needs time to fail before the event leaves it. Twelve rounds make two laps
		// through the six states, so a warning that was repeated on the second lap would push the
		// count above 6.
		run(0.05);
		machine->call("send_event", "next");
	}
	EXPECT_EQ(warnings.size(), 6u);
}

TEST_F(CoreKindsTest, WarningsSayWhatAVariableHoldsInPlaceOfANode) {
	Dictionary from;
	from["node_path"] = "prey";
	const Variant settings = from;
	// node_path is filled from the variable prey, and held is what prey contains. A String or
	// NodePath is not followed as a path, even when it reads like one; the warning names its type
	// instead. An empty variable has no type to name and gets words of its own. In the last case
	// the condition's name leads the warning, not that of the SCCheckAction around it.
	const struct {
		Ref<Resource> action;
		Variant held;
		const char *warning;
	} cases[] = {{make("SCCarryAction", {{"from_variables", settings}}), Variant(),
						 "Carry on Machine: there is no node at an empty node variable,"},
			{make("SCCarryAction", {{"from_variables", settings}}), "../Hen",
					"Carry on Machine: there is no node at prey (which holds a String, not a node),"},
			{make("SCSetTextAction", {{"from_variables", settings}}), NodePath("../Hen"),
					"Set Text on Machine: there is no node at prey (which holds a NodePath, not a node) to write"},
			{make("SCCheckAction",
					 {{"condition",
							 make("SCPropertyCondition", {{"from_variables", settings}, {"property", "visible"}})}}),
					3, "Property check on Machine: prey (which holds an int, not a node) points at nothing"}};
	for (const auto &[action, held, warning] : cases) {
		// Emptied so that the count of 1 below speaks of this case alone.
		warnings.clear();
		play(Array::make(action), {{"prey", held}});
		run(0.05);
		// This has to stop the test when there is no warning, as the next line reads the first
		// one.
		ASSERT_EQ(warnings.size(), 1u) << warning;
		// Only the beginning is compared, so the rest of a warning may be reworded freely.
		EXPECT_TRUE(warnings[0].starts_with(warning)) << warnings[0];
		memdelete(machine);
	}
}

TEST_F(CoreKindsTest, ACheckOnVariablesSleepsUntilOneChanges) {
	const Ref<Resource> condition = make("SCCompareCondition", {{"first_variable", "a"}, {"second_variable", "b"}});
	const Ref<Resource> check = make("SCCheckAction", {{"condition", condition}, {"run_mode", EVERY_FRAME}});
	// The check is set to run on every frame, yet a comparison of two variables can only turn out
	// differently when one of them changes. So it names both and needs no tick.
	EXPECT_FALSE((bool)check->call("needs_every_tick"));
	EXPECT_EQ(check->call("variables_to_watch"), Variant(PackedStringArray({"a", "b"})));
	condition->set("wait_for_actions", true);
	EXPECT_TRUE((bool)check->call("needs_every_tick"));
	// Time passes without any variable changing, so nothing would wake a sleeping check.
	check->set("condition", make("SCTimeoutCondition"));
	EXPECT_TRUE((bool)check->call("needs_every_tick"));

	// A game maker's script may say that it needs none, with nothing to ask.
	check->set("condition", Variant());
	// The script's answer goes before the built-in one. variables_to_watch must then cope with a
	// check that has no condition, and give an empty list.
	check->set_script(compiled("extends SCCheckAction\nfunc _needs_every_tick():\n\treturn false\n"));
	EXPECT_EQ(check->call("variables_to_watch"), Variant(PackedStringArray()));
}

TEST_F(CoreKindsTest, ANumberFillsTheVectorThatWasTypedIn) {
	struct Case {
		Variant typed;
		Variant held;
		Variant expected;
	};
	// The type of the typed value decides the result. 1.5 fills all three axes of a Vector3. For a
	// Vector2i, -2.5 is rounded away from zero to -3 on both axes, not cut to -2. A vector that is
	// held is taken as it is.
	const Case cases[] = {{Vector3(1, 1, 1), 1.5, Vector3(1.5, 1.5, 1.5)}, {Vector2i(1, 1), -2.5, Vector2i(-3, -3)},
			{Vector2(1, 1), Vector2(2, 3), Vector2(2, 3)}};
	for (const Case &each : cases) {
		const Ref<Resource> set = make("SCSetPropertyAction", {{"property", "scale"}, {"value", each.typed}});
		Dictionary named;
		named["value"] = StringName("size");
		set->set("from_variables", named);
		play(Array::make(set), {{"size", each.held}});
		// No run comes before this: once play returns, the resource's own setting already holds
		// the variable's value in place of the typed one.
		EXPECT_EQ(set->get("value"), each.expected);
		memdelete(machine);
		set->call("read_variables", Variant());
		EXPECT_EQ(take_errors(), 1u) << "without a machine there is nothing to read";
	}
}

/// A script without types hands over anything. The engine complains to it, and the setting holds what the value makes.
TEST_F(CoreKindsTest, ASettingBearsAnyValue) {
	// Picked so that most setters get a type they can't use. -1e30 is a number, but far outside
	// the range of a 64-bit integer, so it tries the conversion of numbers as well.
	const Variant odd[] = {add("Odd"), Array::make(Array(), 1), Dictionary(), "text", Vector3(1, 2, 3),
			Callable(machine, "nothing"), Ref<RefCounted>(memnew(RefCounted)), -1e30, Variant()};
	for (const char *kind : {"SCWaitAction", "SCSendEventAction", "SCSetVariableAction", "SCSetPropertyAction",
				 "SCEventOnInputAction", "SCCheckAction", "SCMathAction", "SCArrayAction", "SCInputComboAction",
				 "SCPlayAnimationAction", "SCGridPathAction", "SCMoveCharacterAction", "SCRunTemplateAction"}) {
		for (const Variant &value : odd) {
			// Each value gets a fresh action, so nothing is left over from the value before, and
			// all its settings hold the same odd one at once.
			const Ref<Resource> action = make(kind);
			for (const Variant &each : Array(ClassDB::class_get_property_list(kind, true))) {
				const String name = Dictionary(each)["name"];
				// Entries such as groups are in the property list too but have no setter, so they
				// are passed over.
				const StringName setter = ClassDB::class_get_property_setter(kind, name);
				if (!setter.is_empty()) {
					action->call(setter, value);
				}
			}
			// Building the line has to survive the odd values too; the text itself doesn't matter
			// here.
			action->call("summary");
			play(Array::make(action), {{"score", 1}}, add<Node2D>("Self"));
			run(0.1);
			// Still being in the state it was started in shows that the odd settings neither
			// stopped the machine nor drove it elsewhere.
			EXPECT_EQ(machine->get("current_state").stringify(), "Playing")
					<< kind << " " << value.stringify().utf8().get_data();
			memdelete(machine);
		}
	}
	EXPECT_GT(take_errors(), 0u);
}

TEST_F(CoreKindsTest, AMachineBearsANodeForATemplate) {
	play(Array::make(make("SCWaitAction", {{"seconds", 0.1}})));
	// A plain node is no template, so the property must stay null. The machine then has to run on
	// past the end of its 0.1 s wait.
	machine->call("set_template", add("Odd"));
	EXPECT_FALSE(machine->get("template").booleanize());
	run(0.2);
	EXPECT_EQ(machine->get("current_state").stringify(), "Playing");
}
