// Loading modules.
//
// The engine knows a build of a module by feature tags; this one goes by "tallowmere_player", which the real engine never has.
#include "core/module_loader.hpp"

#include "core/class_info.hpp"
#include "core/object_access.hpp"
#include "core/script_instance.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>
#include <godot_cpp/godot.hpp>

#include <dlfcn.h>

#include <fstream>
#include <sstream>
#include <string_view>

namespace engine {

using namespace godot;

namespace {

// Brings extension modules up and takes them down again. Loading reads two keys from a text file,
// opens the library named there and finds its entry point; an entry point that is linked in skips
// these steps. The entry point receives a lookup for interface functions and fills in an
// initialization record, whose callbacks then run level by level upwards. Started modules go on a
// list, which stopping works through from the back, with the levels downwards. The binding's
// `init` at the end is the module's side of this: it fills in that record.
struct Module {
	GDExtensionInitialization initialization = {};
	// Null for a module that is linked in.
	void *library = nullptr;
};
std::vector<Module> &modules() {
	static auto *const loaded = new std::vector<Module>;
	return *loaded;
}

// The functions of the extension interface that a module may ask for by name. All others it has from the headers.

const Object *object_at(GDExtensionConstObjectPtr p_object) {
	// The untyped pointer is taken as a Wrapped first and cast down from there, so the compiler
	// can adjust the address if the two differ.
	return static_cast<const Object *>(static_cast<const Wrapped *>(p_object));
}

GDExtensionBool object_has_script_method(GDExtensionConstObjectPtr p_object, GDExtensionConstStringNamePtr p_method) {
	return godot::internal::has_script_method(object_at(p_object), *static_cast<const StringName *>(p_method));
}

void object_call_script_method(GDExtensionObjectPtr p_object, GDExtensionConstStringNamePtr p_method,
		const GDExtensionConstVariantPtr *p_args, GDExtensionInt p_argument_count,
		GDExtensionUninitializedVariantPtr r_return, GDExtensionCallError *r_error) {
	const StringName &method = *static_cast<const StringName *>(p_method);
	ScriptInstance *instance = ObjectAccess::script_instance(object_at(p_object));
	// The caller hands over raw memory, so a Variant is constructed there before anything can
	// fail; even a failed call leaves a valid null value.
	Variant *result = new (r_return) Variant;
	*r_error = {GDEXTENSION_CALL_ERROR_INVALID_METHOD, 0, 0};
	// Without a script instance, or without the method in it, the error set above stands.
	if (instance && instance->has_method(method)) {
		const Variant **args = const_cast<const Variant **>(reinterpret_cast<const Variant *const *>(p_args));
		*result = instance->callp(method, args, (int)p_argument_count, *r_error);
	}
}

GDExtensionInterfaceFunctionPtr interface_function(const char *p_name) {
	const std::string_view name = p_name;
	if (name == "object_has_script_method") {
		return reinterpret_cast<GDExtensionInterfaceFunctionPtr>(&object_has_script_method);
	}
	if (name == "object_call_script_method") {
		return reinterpret_cast<GDExtensionInterfaceFunctionPtr>(&object_call_script_method);
	}
	// A module that asks for any other name gets null.
	return nullptr;
}

// In the order of starting; stopping goes through it backwards.
constexpr GDExtensionInitializationLevel LEVELS[] = {
		GDEXTENSION_INITIALIZATION_CORE, GDEXTENSION_INITIALIZATION_SERVERS, GDEXTENSION_INITIALIZATION_SCENE};

bool start(GDExtensionInitializationFunction p_entry, void *p_library) {
	Module module;
	module.library = p_library;
	// A module that refuses gets no level callback and does not enter the list, so it is not taken
	// down later either.
	if (!p_entry(&interface_function, p_library, &module.initialization)) {
		return false;
	}
	// Classes registered by the callbacks below count as the extension's; afterwards the setting
	// goes back to core for whatever the engine registers next.
	set_registering_for(ClassDB::API_EXTENSION);
	for (GDExtensionInitializationLevel level : LEVELS) {
		// Levels below the module's minimum are left out: with the scene level as minimum, only
		// the last of the three runs.
		if (level >= module.initialization.minimum_initialization_level) {
			module.initialization.initialize(module.initialization.userdata, level);
		}
	}
	set_registering_for(ClassDB::API_CORE);
	modules().push_back(module);
	return true;
}

/// The value of a key such as `entry_symbol = "..."`, without its quotation marks.
String value_of(const std::string &p_text, const std::string &p_key) {
	std::istringstream lines(p_text);
	for (std::string line; std::getline(lines, line);) {
		// Only the first equals sign divides, so `a = "b=c"` gives b=c. Section headings have none
		// and are passed over, and the first line with the key wins.
		const size_t equals = line.find('=');
		if (equals == std::string::npos) {
			continue;
		}
		const String key = String::utf8(line.substr(0, equals).c_str()).strip_edges();
		if (key == String::utf8(p_key.c_str())) {
			return String::utf8(line.substr(equals + 1).c_str()).strip_edges().trim_prefix("\"").trim_suffix("\"");
		}
	}
	return String();
}

} // namespace

bool start_module(GDExtensionInitializationFunction p_entry) { return start(p_entry, nullptr); }

bool load_module(const String &p_file, String &r_problem) {
	const String path = ProjectSettings::get_singleton()->globalize_path(p_file);
	std::ifstream file(path.utf8().get_data());
	std::stringstream text;
	text << file.rdbuf();
	const String symbol = value_of(text.str(), "entry_symbol");
	const String library = value_of(text.str(), "tallowmere_player");
	// A file that can't be opened leaves the text empty, so one message covers that and missing
	// keys.
	if (!file || symbol.is_empty() || library.is_empty()) {
		r_problem = vformat("%s names no entry_symbol or no library for tallowmere_player.", p_file);
		return false;
	}
	// A relative library is looked for beside the describing file: `bin/a.so` named in
	// `/game/m.gdextension` becomes `/game/bin/a.so`.
	const String library_path = library.is_absolute_path() ? ProjectSettings::get_singleton()->globalize_path(library)
														   : path.get_base_dir().path_join(library);
	// Resolves all functions at once, so a missing one fails here and not in the middle of a call,
	// and keeps the library's symbols from those loaded later.
	void *handle = dlopen(library_path.utf8().get_data(), RTLD_NOW | RTLD_LOCAL);
	if (!handle) {
		r_problem = String::utf8(dlerror());
		return false;
	}
	void *entry = dlsym(handle, symbol.utf8().get_data());
	if (!entry || !start(reinterpret_cast<GDExtensionInitializationFunction>(entry), handle)) {
		r_problem = library_path + (entry ? " refused to start." : " has no symbol " + symbol + ".");
		return false;
	}
	return true;
}

void stop_modules() {
	while (!modules().empty()) {
		const Module module = modules().back();
		// Off the list before its callbacks run; the copy keeps the record at hand.
		modules().pop_back();
		for (int i = (int)std::size(LEVELS) - 1; i >= 0; i--) {
			if (LEVELS[i] >= module.initialization.minimum_initialization_level) {
				module.initialization.deinitialize(module.initialization.userdata, LEVELS[i]);
			}
		}
		// The library stays mapped: its interned names and callables may still be in use.
		forget_module_classes();
	}
}

} // namespace engine

namespace godot {

GDExtensionBool GDExtensionBinding::InitObject::init() const {
	struct Both {
		Callback up;
		Callback down;
	};
	initialization->minimum_initialization_level = minimum_level;
	// The two lambdas below must become plain function pointers and so can't capture anything; the
	// callbacks travel in the user data instead.
	initialization->userdata = new Both{initializer, terminator};
	initialization->initialize = [](void *p_both, GDExtensionInitializationLevel p_level) {
		// Either callback may be null, and then the level passes without effect.
		if (const Callback up = static_cast<Both *>(p_both)->up) {
			up((ModuleInitializationLevel)p_level);
		}
	};
	initialization->deinitialize = [](void *p_both, GDExtensionInitializationLevel p_level) {
		if (const Callback down = static_cast<Both *>(p_both)->down) {
			down((ModuleInitializationLevel)p_level);
		}
	};
	return true;
}

} // namespace godot
