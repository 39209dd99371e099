// Starts the engine, and the module where it is linked in, once for all tests.
#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/module_loader.hpp"
#include "core/testing.hpp"
#include "project_dir.h"
#include "script/scripts.hpp"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

const char *const project_dir = PROJECT_DIR;

#ifdef WITH_MODULE
extern "C" GDExtensionBool tallowmere_core_init(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization);
#endif

/// Classes in one script that extend or make each other hold each other for good, as do the scripts of a game.
extern "C" const char *__lsan_default_suppressions() { return "leak:engine::script::compile_script"; }

/// Whatever the tests write. Several runs at a time don't write over each other's files.
class OwnTempFolder {
	char path[32] = "/tmp/tallowmere_tests_XXXXXX";

public:
	OwnTempFolder() {
		if (mkdtemp(path)) {
			setenv("TEST_TMPDIR", path, true);
		}
	}
	~OwnTempFolder() {
		std::error_code ignored;
		std::filesystem::remove_all(path, ignored);
	}
};

int main(int p_count, char **p_words) {
	testing::InitGoogleTest(&p_count, p_words);
	const OwnTempFolder temp_folder;
	engine::start_engine();
	engine::platform().project_folder = project_dir;
	// The stage listens to what is printed, and what a test doesn't expect fails it.
	engine::state().print_to_stdout = false;
	engine::state().print_error_messages = false;
#ifdef WITH_MODULE
	if (!engine::start_module(&tallowmere_core_init)) {
		return 1;
	}
	engine::register_global_scripts();
#endif
	return RUN_ALL_TESTS();
}
