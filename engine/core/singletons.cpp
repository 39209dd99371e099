// The engine's single objects by name: its own, and those that a module or a script adds.
#include "core/engine_class.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>

namespace engine {

using namespace godot;

namespace {

// Keeps one list of named objects, filled from two sides: list_singleton adds entries with a
// getter, register_singleton adds entries that hold an instance id. Engine's lookups go through
// singleton_named, which takes the first entry of that name and either calls its getter or looks
// the id up. Asking has_singleton therefore runs the getter too, while listing the names runs
// none.
struct Singleton {
	StringName name;
	/// One of the engine's own, made when first asked for.
	Object *(*get)();
	// An id instead of a pointer, so an object freed in the meantime is found as null rather than
	// dangling. It is 0 where a getter is set.
	uint64_t added;
};
std::vector<Singleton> &singletons() {
	// Made on the first call and never freed, so it can be used during static initialisation and
	// at exit, whatever the order.
	static auto *const all = new std::vector<Singleton>;
	return *all;
}

} // namespace

void list_singleton(const char *p_class, Object *(*p_get)()) { singletons().push_back({p_class, p_get, 0}); }

Object *singleton_named(const StringName &p_name) {
	for (const Singleton &single : singletons()) {
		if (single.name == p_name) {
			return single.get ? single.get() : ObjectDB::get_instance(single.added);
		}
	}
	return nullptr;
}

std::vector<StringName> singleton_names() {
	std::vector<StringName> names;
	for (const Singleton &single : singletons()) {
		names.push_back(single.name);
	}
	return names;
}

} // namespace engine

namespace godot {

bool Engine::has_singleton(const StringName &p_name) const { return engine::singleton_named(p_name) != nullptr; }

Object *Engine::get_singleton(const StringName &p_name) const {
	Object *single = engine::singleton_named(p_name);
	ERR_FAIL_NULL_V_MSG(single, nullptr, "Failed to retrieve non-existent singleton '" + String(p_name) + "'.");
	return single;
}

void Engine::register_singleton(const StringName &p_name, Object *p_instance) {
	ERR_FAIL_COND_MSG(has_singleton(p_name), "Can't register singleton that already exists: " + String(p_name));
	ERR_FAIL_NULL(p_instance);
	engine::singletons().push_back({p_name, nullptr, p_instance->get_instance_id()});
}

void Engine::unregister_singleton(const StringName &p_name) {
	// Entries with a getter are kept, so a script can't remove the engine's own; trying to ends in
	// the error below.
	const size_t removed = std::erase_if(engine::singletons(),
			[&](const engine::Singleton &p_single) { return p_single.name == p_name && !p_single.get; });
	ERR_FAIL_COND_MSG(!removed, "Attempt to remove unregistered user singleton: " + String(p_name));
}

PackedStringArray Engine::get_singleton_list() const {
	PackedStringArray names;
	for (const StringName &name : engine::singleton_names()) {
		names.push_back(name);
	}
	return names;
}

} // namespace godot
