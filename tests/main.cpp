// The tests' library: the module and all tests, which the engine loads as it loads the module in a game.
//
// One engine runs the tests of some files. run.sh starts it, with these in its environment:
//   TEST_FILES  their names, with spaces between them
//   TEST_WORD   only tests with this in their names, when there is one
//   TEST_WAY    "headless", "fresh", "shown" or "editor", as the test's suite needs it
//   TEST_NOTES  a file that gets the name of each test as it begins, and then how it ended. Tests that are in it already
//               aren't run again: after a crash another engine goes on behind it.
//   TEST_FAULTS a file that gets what is wrong
//   program     what starts an engine
#include "clock.h"
#include "known_class.h"
#include "output.h"
#include "stage.h"
#include "turns.h"

#include "register_types.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/logger.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script_backtrace.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <mutex>
#include <set>
#include <sstream>
#include <string>

extern "C" GDExtensionBool tallowmere_core_init(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization);

namespace {

std::string setting(const char *p_name) {
	const char *value = std::getenv(p_name);
	return value ? value : "";
}

// ---- What the engine says ----

/// The engine's threads may all have something to say.
std::mutex listening;
std::function<void(const engine::OutputMessage &)> listener;

void tell(const engine::OutputMessage &p_message) {
	const std::lock_guard lock(listening);
	if (listener) {
		listener(p_message);
	}
}

class Ear : public Logger {
	GDCLASS(Ear, Logger)

public:
	void _log_message(const String &p_message, bool p_error) override {
		using engine::OutputKind;
		tell({p_error ? OutputKind::ERROR_LINE : OutputKind::LINE, p_message.trim_suffix("\n")});
	}
	void _log_error(const String &p_function, const String &p_file, int32_t p_line, const String &p_code,
			const String &p_rationale, bool p_editor_notify, int32_t p_type,
			const TypedArray<Ref<ScriptBacktrace>> &p_backtraces) override {
		using engine::OutputKind;
		const OutputKind kind = p_type == ERROR_TYPE_WARNING ? OutputKind::WARNING
				: p_type == ERROR_TYPE_SCRIPT				 ? OutputKind::SCRIPT_ERROR
															 : OutputKind::ERROR;
		tell({kind, p_rationale.length() == 0 ? p_code : p_rationale, p_function, p_file, p_line});
	}

protected:
	static void _bind_methods() {}
};
const KnownClass<Ear> ear_is_known;
Ref<Ear> ear;

// ---- The tests of this engine ----

/// "ShownMouseTest" needs a screen, "EditorSideTest" the editor, and "FreshPhonesTest" an engine that has played nothing yet.
std::string way_of(const std::string &p_suite) {
	return p_suite.starts_with("Shown")		? "shown"
			: p_suite.starts_with("Editor") ? "editor"
			: p_suite.starts_with("Fresh")	? "fresh"
											: "headless";
}

bool is_in_files(const testing::TestInfo &p_test) {
	std::istringstream files(setting("TEST_FILES"));
	return std::any_of(std::istream_iterator<std::string>(files), {},
			[&](const std::string &each) { return std::string(p_test.file()).ends_with(each); });
}

/// The names of the tests that are left to do, as gtest wants to be told.
std::string tests_to_run() {
	std::set<std::string> done;
	std::ifstream notes(setting("TEST_NOTES"));
	for (std::string line; std::getline(notes, line);) {
		done.insert(line.substr(line.find(' ') + 1));
	}
	std::string names;
	const testing::UnitTest &all = *testing::UnitTest::GetInstance();
	for (int i = 0; i < all.total_test_suite_count(); i++) {
		const testing::TestSuite &suite = *all.GetTestSuite(i);
		for (int k = 0; k < suite.total_test_count(); k++) {
			const testing::TestInfo &test = *suite.GetTestInfo(k);
			const std::string name = std::string(suite.name()) + "." + test.name();
			if (is_in_files(test) && way_of(suite.name()) == setting("TEST_WAY") &&
					name.find(setting("TEST_WORD")) != std::string::npos && !done.contains(name)) {
				names += name + ":";
			}
		}
	}
	return names;
}

class Notes : public testing::EmptyTestEventListener {
	std::ofstream file{setting("TEST_NOTES"), std::ios::app}, faults{setting("TEST_FAULTS"), std::ios::app};
	std::string test;

public:
	void note(const std::string &p_what) { file << p_what << std::endl; }

	void OnTestStart(const testing::TestInfo &p_test) override {
		test = std::string(p_test.test_suite_name()) + "." + p_test.name();
		note("begins " + test);
	}
	void OnTestPartResult(const testing::TestPartResult &p_part) override {
		if (p_part.failed()) {
			faults << test << '\n'
				   << p_part.file_name() << ':' << p_part.line_number() << ": " << p_part.message() << std::endl;
		}
	}
	void OnTestEnd(const testing::TestInfo &p_test) override {
		note((p_test.result()->Passed() ? "passed " : "failed ") + test);
		if (engine::has_ended()) {
			// Another engine has to go on.
			engine::leave();
		}
	}
};

/// While the editor looks through a project, turns lie in one another, and what is put off waits for the outermost.
void wait_for_editor() {
	if (!Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	Object *files = Engine::get_singleton()->get_singleton("EditorInterface")->call("get_resource_filesystem");
	for (int quiet = 0; quiet < 30; quiet++) {
		engine::iterate(1.0 / 60);
		quiet = files->call("is_scanning") ? 0 : quiet;
	}
}

int run_tests() {
	// Children of the engine have nothing to do with it.
	unsetenv("LD_PRELOAD");
	ear.instantiate();
	OS::get_singleton()->add_logger(ear);
	int count = 1;
	char name[] = "tests", *words[] = {name, nullptr};
	testing::InitGoogleTest(&count, words);
	// The main scene goes, and with it what the engine owes the clock for its first frames.
	stage::clear(Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop()));
	Notes *notes = new Notes;
	testing::UnitTest::GetInstance()->listeners().Append(notes);
	int failed = 0;
	// The project's own, without which it wouldn't have started.
	Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())->unload_current_scene();
	wait_for_editor();
	const std::string names = tests_to_run();
	// A game that a test plays in another engine has no tests.
	unsetenv("TEST_NOTES");
	// Without a name, gtest would run them all.
	if (!names.empty()) {
		testing::GTEST_FLAG(filter) = names;
		failed = RUN_ALL_TESTS();
	}
	notes->note("done");
	return failed;
}

// ---- How the engine meets the library ----

/// In a project that is new to it, the editor reads all scripts for its help, on a thread that crashes when the editor ends
/// before that is done. So it finds notes as of an earlier time, which are empty.
void spare_editor_its_reading() {
	const String notes = "res://.godot/editor/editor_script_doc_cache.res";
	if (!FileAccess::file_exists(notes)) {
		ResourceSaver::get_singleton()->save(Ref<Resource>(memnew(Resource)), notes);
	}
}

GDExtensionInterfaceGetProcAddress get_proc_address;
GDExtensionClassLibraryPtr library;
decltype(GDExtensionInitialization::initialize) initialize_module_level;
decltype(GDExtensionInitialization::deinitialize) deinitialize_module_level;

void initialize_level(void *p_data, GDExtensionInitializationLevel p_level) {
	initialize_module_level(p_data, p_level);
	if (p_level != GDEXTENSION_INITIALIZATION_SCENE) {
		return;
	}
	for (void (*const make_known)() : known_classes()) {
		make_known();
	}
	if (setting("TEST_NOTES").empty()) {
		// The editor looks through the project.
		stage_clock::let_go();
		return;
	}
	if (setting("TEST_WAY") == "editor") {
		spare_editor_its_reading();
	}
	// By now the module has registered its own, which these replace.
	const auto register_callbacks = reinterpret_cast<GDExtensionInterfaceRegisterMainLoopCallbacks>(
			get_proc_address("register_main_loop_callbacks"));
	const GDExtensionMainLoopCallbacks callbacks = engine::main_loop_callbacks(&run_tests);
	register_callbacks(library, &callbacks);
}

void deinitialize_level(void *p_data, GDExtensionInitializationLevel p_level) {
	// The engine goes on writing its log when the library is gone.
	if (p_level == GDEXTENSION_INITIALIZATION_SCENE && ear.is_valid()) {
		OS::get_singleton()->remove_logger(ear);
		ear.unref();
	}
	deinitialize_module_level(p_data, p_level);
}

} // namespace

void engine::set_output_listener(std::function<void(const OutputMessage &)> p_listener) {
	const std::lock_guard lock(listening);
	listener = std::move(p_listener);
}

std::vector<void (*)()> &known_classes() {
	static std::vector<void (*)()> all;
	return all;
}

extern "C" GDE_EXPORT GDExtensionBool tallowmere_tests_init(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization) {
	if (!tallowmere_core_init(p_get_proc_address, p_library, r_initialization)) {
		return false;
	}
	get_proc_address = p_get_proc_address;
	library = p_library;
	initialize_module_level = std::exchange(r_initialization->initialize, &initialize_level);
	deinitialize_module_level = std::exchange(r_initialization->deinitialize, &deinitialize_level);
	return true;
}
