// Plays every scenario, or those whose name holds the given word.
#include "bench.h"

#include "core/engine_class.hpp"
#include "core/module_loader.hpp"
#include "core/testing.hpp"
#include "project_dir.h"
#include "script/scripts.hpp"

#include <cstring>

extern "C" GDExtensionBool tallowmere_core_init(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization);

const char *const project_dir = PROJECT_DIR;

extern "C" void *__libc_malloc(size_t p_size);

uint64_t bench::allocations = 0;

/// Takes the place of the library's own for the whole process.
extern "C" void *malloc(size_t p_size) {
	bench::allocations++;
	return __libc_malloc(p_size);
}

int main(int p_count, char **p_words) {
	engine::start_engine();
	// The add-on's helper scripts.
	engine::platform().project_folder = project_dir;
	if (!engine::start_module(&tallowmere_core_init)) {
		return 1;
	}
	engine::register_global_scripts();
	std::printf("%-44s %13s %13s %10s %8s\n", "", "the module", "a plain loop", "ratio", "blocks");
	for (const bench::Scenario *each = bench::Scenario::first; each; each = each->next) {
		if (p_count < 2 || std::strstr(each->name, p_words[1])) {
			std::printf("%-44s ", each->name);
			std::fflush(stdout);
			each->play();
		}
	}
	engine::stop_modules();
}
