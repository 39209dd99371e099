// The add-on's helper scripts; see the header.
#include "common/addon_script.h"

#include "common/unloading.h"

#include <godot_cpp/classes/resource_loader.hpp>

#include <mutex>

// Loads helper scripts when first asked for and keeps them until unloading. Constructors link the
// objects into a list through `first_script`, which `release_all` walks to drop the references.
// The pointer is null before any constructor runs, so the list ends properly.
static SCAddonScript *first_script = nullptr;

SCAddonScript move_script("tallowmere_move.gd"), mouse_script("tallowmere_mouse.gd");

SCAddonScript::SCAddonScript(const char *p_file) : file(p_file), next(first_script) { first_script = this; }

Script *SCAddonScript::get() {
	// A missing file gives null and is looked for again on the next call.
	if (script.is_null()) {
		const String path = String("res://addons/tallowmere/runtime/") + file;
		ResourceLoader *loader = ResourceLoader::get_singleton();
		if (loader->exists(path)) {
			const Ref<Script> loaded = loader->load(path, "", ResourceLoader::CACHE_MODE_REUSE);
			// Levels that load on other threads ask as well. Nobody may hold it while a file loads: see design/inspector.cpp.
			static std::mutex mutex;
			const std::lock_guard lock(mutex);
			// Another thread may have stored the script during loading; the first one stays.
			if (script.is_null()) {
				script = loaded;
			}
		}
	}
	return script.ptr();
}

bool SCAddonScript::is_script_of(const Object *p_object) {
	const Script *wanted = p_object ? get() : nullptr;
	// Without an object or a loaded helper script this stays null, and the answer is false.
	Ref<Script> each = wanted ? p_object->get_script() : Variant();
	while (each.is_valid() && each.ptr() != wanted) {
		each = each->get_base_script();
	}
	return each.is_valid();
}

void SCAddonScript::release_all() {
	for (SCAddonScript *each = first_script; each; each = each->next) {
		each->script.unref();
	}
}

SC_AT_UNLOADING(addon_scripts) { SCAddonScript::release_all(); }
