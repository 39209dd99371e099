// The registry of kinds: every kind is written down once, and each road from a resource to its compiled code works.
#include "machine_stage.h"
#include "common/addon_script.h"
#include "sc_native_actions.h"
#include "common/values.h"
#include "common/warnings.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

#include <cmath>
#include <filesystem>
#include <fstream>

using namespace stage;

// Checks how a resource leads to its compiled code, by kind name, class or script path, and that
// an action behaves alike on each of those ways. Other tests read the add-on's own script files,
// count warnings and errors, and pin down the rules for turning values into numbers, text and
// truth. Scripts for the lookups are compiled in memory by script_at, with a path only where the
// lookup goes by it.
class RegistryTest : public MachineStage {
protected:
	static Ref<Script> script_at(const char *p_path, const char *p_source) {
		Ref<GDScript> script;
		script.instantiate();
		script->set_source_code(p_source);
		// Taking over the path makes the engine treat the script as the one from that place,
		// though nothing is written to disk. An empty path leaves the script without a place.
		if (*p_path) {
			script->take_over_path(p_path);
		}
		EXPECT_EQ(script->reload(), OK);
		return script;
	}
};

/// The engine is stricter than most games need when types are left to be inferred.
TEST_F(RegistryTest, TheEngineWouldReadTheAddonsScripts) {
	const char *inference = "debug/gdscript/warnings/inference_on_variant";
	const Variant before = ProjectSettings::get_singleton()->get_setting(inference);
	// 2 turns the warning into an error, so a script with such a type fails to compile.
	ProjectSettings::get_singleton()->set_setting(inference, 2);
	const String folder = "res://addons/tallowmere/runtime/";
	const PackedStringArray files = DirAccess::get_files_at(folder);
	EXPECT_GT(files.size(), 50);
	for (const String &file : files) {
		if (file.get_extension() == "gd") {
			// The cache is left out, since a script loaded earlier would not be compiled again
			// under the stricter setting.
			const Ref<Script> script =
					ResourceLoader::get_singleton()->load(folder + file, "", ResourceLoader::CACHE_MODE_IGNORE);
			ASSERT_TRUE(script.is_valid()) << file.utf8().get_data();
			EXPECT_TRUE(script->can_instantiate()) << file.utf8().get_data();
		}
	}
	ProjectSettings::get_singleton()->set_setting(inference, before);
}

/// The engine shows only what stands right above a setting.
TEST_F(RegistryTest, EachSettingOfTheAddonsScriptsHasItsHelp) {
	const String folder = "res://addons/tallowmere/runtime/";
	int settings = 0;
	for (const String &file : DirAccess::get_files_at(folder)) {
		String above;
		for (const String &line : FileAccess::get_file_as_string(folder + file).split("\n")) {
			const bool is_setting = line.begins_with("@export") && !line.begins_with("@export_storage") &&
					!line.begins_with("@export_group");
			EXPECT_TRUE(!is_setting || above.begins_with("## ")) << vformat("%s: %s", file, line).utf8().get_data();
			settings += is_setting;
			// Only the line directly above counts; a blank line between help and setting fails the
			// test.
			above = line;
		}
	}
	EXPECT_GT(settings, 90);
}

TEST_F(RegistryTest, FindsTheCodeOfScriptsByTheirPlace) {
	SCNativeAction *wait = find_native_action("wait");
	ASSERT_TRUE(wait);

	// The add-on's own script for the kind.
	const Ref<Script> own = script_at("res://addons/tallowmere/actions/flow/action_wait.gd", "extends SCWaitAction\n");
	Ref<Resource> action = make("SCWaitAction");
	action->set_script(own);
	EXPECT_EQ(native_action_for(action.ptr()), wait);

	// A game maker's script runs itself; what it inherits is reached through the class.
	action->set_script(script_at("", "extends SCWaitAction\n"));
	// Null keeps the compiled code from running in place of what the game maker's script may
	// override.
	EXPECT_EQ(native_action_for(action.ptr()), nullptr);
	EXPECT_EQ(native_action_of_class("SCWaitAction"), wait);
}

TEST_F(RegistryTest, FindsTheCheckThatAScriptInherits) {
	Ref<Resource> condition = make("SCChanceCondition");
	const SCNativeCheck chance = native_check_for(condition.ptr());
	ASSERT_TRUE(chance);
	EXPECT_EQ(inherited_native_check_for(condition.ptr()), chance);

	condition->set_script(script_at("", "extends SCChanceCondition\n"));
	// With a script of its own the condition has no direct check, but the inherited one is still
	// found, and found again on a second call.
	EXPECT_EQ(native_check_for(condition.ptr()), nullptr);
	EXPECT_EQ(inherited_native_check_for(condition.ptr()), chance);
	EXPECT_EQ(inherited_native_check_for(condition.ptr()), chance);
}

TEST_F(RegistryTest, EveryRoadRunsTheAction) {
	const char *own_way = R"(extends SCMachineAction
@export var delay := 0.0
func _enter(m, index):
	if run_mode == EVERY_FRAME:
		m.send_event("hello")
	else:
		m.finish_after(index, delay, func(): m.send_event("hello"))
func _update(m, _index, _delta):
	if run_mode == EVERY_FRAME:
		m.send_event("hello")
)";
	const struct {
		const char *what, *kind;
		Ref<Script> script;
	} roads[] = {
			{"the class", "SCSendEventAction", {}},
			{"the add-on's script", "SCSendEventAction",
					script_at("res://addons/tallowmere/actions/flow/action_send_event.gd",
							"extends SCSendEventAction\n")},
			{"a script that extends the kind", "SCSendEventAction", script_at("", "extends SCSendEventAction\n")},
			{"a script that does more than the kind", "SCSendEventAction",
					script_at("", "extends SCSendEventAction\nfunc _enter(m, index):\n\tenter_default(m, index)\n")},
			{"an action of one's own", "SCMachineAction", script_at("", own_way)},
	};
	for (const auto &road : roads) {
		const Ref<Resource> action = make(road.kind);
		action->set_script(road.script);
		action->set("event_name", "hello");
		action->set("delay", 0.25);
		play(Array::make(action));
		// 0.125 s is before the delay of 0.25 s, 0.375 s is past it; the third wait shows that the
		// event is not sent again.
		idle(0.125);
		EXPECT_EQ(heard(), Words{}) << road.what;
		idle(0.25);
		idle(0.25);
		EXPECT_EQ(heard(), Words{"hello"}) << road.what;
		memdelete(machine);

		action->set("delay", 0.0);
		// Run mode 1 acts on every frame: once on entering and once in each of the two frames
		// below, which makes three.
		action->set("run_mode", 1);
		play(Array::make(action));
		idle();
		idle();
		EXPECT_EQ(heard(), (Words{"hello", "hello", "hello"})) << road.what << " on every frame";
		memdelete(machine);
	}
}

TEST_F(RegistryTest, LooksAgainForAHelperScriptThatWasMissing) {
	static SCAddonScript script("comes_later.gd");
	const String folder = ProjectSettings::get_singleton()->globalize_path("res://addons/tallowmere/runtime");
	const std::filesystem::path file = folder.path_join("comes_later.gd").utf8().get_data();
	std::filesystem::remove(file);
	EXPECT_EQ(script.get(), nullptr);
	EXPECT_EQ(script.call("answer"), Variant());
	// The temporary stream closes at the end of this statement, so the text is written out before
	// the next call looks for it.
	std::ofstream(file) << "static func answer():\n\treturn 42\n";
	EXPECT_EQ(script.call("answer"), Variant(42));
	// Other tests go through the scripts in this folder and would find the file.
	std::filesystem::remove(file);
}

TEST_F(RegistryTest, WarnsOnceForEachProblem) {
	Node *first = add("First");
	Node *second = add("Second");
	const auto shown = [this] { return std::exchange(warnings, {}).size(); };
	// Node, number or key, and text together tell warnings apart, so the 21 calls leave seven
	// different ones. The key whole:a counts for each node anew.
	for (int frame = 0; frame < 3; frame++) {
		warn_once(first, 0, "no event");
		warn_once(first, 0, "no group");
		warn_once(first, 1, "no event");
		warn_once(second, 0, "no event");
		warn_once(nullptr, 0, "no machine");
		warn_once_for(first, "whole:a", "rounded");
		warn_once_for(second, "whole:a", "rounded");
	}
	EXPECT_EQ(shown(), 7u);
	// Each text is new, so comparing texts alone would let a hundred through; a limit for the same
	// node and number stops them at four.
	for (int distance = 0; distance < 100; distance++) {
		warn_once(first, 2, vformat("it is %d away", distance));
	}
	EXPECT_EQ(shown(), 4u) << "a text with a changing number";
	say_warning("always");
	say_warning("always");
	EXPECT_EQ(shown(), 2u);
}

TEST_F(RegistryTest, SaysWhichHelperIsUnknown) {
	EXPECT_EQ(sc_native_helper("make_tea", Array()), Variant());
	ASSERT_EQ(errors.size(), 1u);
	EXPECT_NE(errors[0].find("TallowMere has no compiled helper called make_tea."), std::string::npos) << errors[0];
	take_errors();
}

// ---- The rules for values ----

TEST(ValuesTest, ReadsAnythingAsANumber) {
	// Vectors give their length, (2, 3, 6) making 7; text without a number, colors and null give
	// 0.
	const std::pair<Variant, double> cases[] = {{"3.5", 3.5}, {"abc", 0}, {Vector2(3, 4), 5}, {Vector3i(2, 3, 6), 7},
			{true, 1}, {Color(1, 1, 1), 0}, {Variant(), 0}};
	for (const auto &[value, number] : cases) {
		EXPECT_DOUBLE_EQ(as_number(value), number) << value.stringify().utf8().get_data();
	}
}

TEST(ValuesTest, WritesNumbersForPeople) {
	// Larger numbers keep two decimals and small ones up to five, without trailing zeros: 0.000012
	// becomes 0.00001 and 0.000001 becomes 0.
	const std::pair<double, const char *> cases[] = {{3, "3"}, {2.5, "2.5"}, {123.456, "123.46"}, {0.004, "0.004"},
			{0.000012, "0.00001"}, {0.000001, "0"}, {-0.25, "-0.25"}, {100, "100"}};
	for (const auto &[number, text] : cases) {
		EXPECT_EQ(format_number(number), String(text));
	}
}

TEST(ValuesTest, KnowsWhatIsEqual) {
	Object *live = memnew(Object);
	Object *freed = memnew(Object);
	// Taken before the object is freed, so the variant still refers to what is gone; that has to
	// equal null and count as false.
	const Variant gone = freed;
	memdelete(freed);
	struct Case {
		Variant a;
		Variant b;
		bool equal;
	};
	// Floats are equal within a small tolerance. The two large whole numbers differ by one but
	// would be the same as doubles, so whole numbers have to be compared as such.
	const Case cases[] = {{3, 3.0000001, true}, {3.0, 4.0, false}, {0.1 + 0.2, 0.3, true}, {true, 1, true},
			{String("a"), StringName("a"), true}, {1, "1", false}, {gone, Variant(), true}, {live, live, true},
			{live, Variant(), false}, {live, 1, false}, {Vector2(1, 2), Vector2(1, 2), true},
			{Vector2(1, 2), Vector2i(1, 2), false}, {9007199254740993, 9007199254740992, false}};
	for (const Case &each : cases) {
		EXPECT_EQ(values_equal(each.a, each.b), each.equal)
				<< each.a.stringify().utf8().get_data() << " and " << each.b.stringify().utf8().get_data();
	}
	EXPECT_FALSE(is_truthy(gone));
	EXPECT_TRUE(is_truthy(live));
	memdelete(live);
}

TEST(ValuesTest, TurnsFloatsIntoWholeNumbersSafely) {
	// The last number becomes 2^63 as a double, one more than INT64_MAX, so a plain cast would be
	// undefined; the result has to stop at the limit.
	const std::pair<double, int64_t> cases[] = {{2.9, 2}, {-2.9, -2}, {NAN, 0}, {INFINITY, INT64_MAX},
			{-1e300, INT64_MIN}, {9223372036854775807.0, INT64_MAX}};
	for (const auto &[number, whole] : cases) {
		EXPECT_EQ(whole_number(number), whole) << number;
	}
	// Halves go away from zero.
	EXPECT_EQ(nearest_whole(2.5), 3);
	EXPECT_EQ(nearest_whole(-2.5), -3);
}
