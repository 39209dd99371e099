// Makes an engine class known with one line in its source: the engine registers what is listed, parents first.
#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace engine {

struct ClassEntry {
	ClassEntry(const char *p_class, const godot::StringName &(*p_parent)(), void (*p_register)());
};

/// Registers the built-in types and all engine classes. A second call does nothing.
void start_engine();

/// Notes how to reach the one object of a class by name.
void list_singleton(const char *p_class, godot::Object *(*p_get)());
/// Null when there is no singleton of that name.
godot::Object *singleton_named(const godot::StringName &p_name);
/// Classes whose one object scripts reach by their name (Input, Engine...).
std::vector<godot::StringName> singleton_names();

} // namespace engine

#define _ENGINE_ENTRY(m_class, m_register)                                                                             \
	static const ::engine::ClassEntry entry_##m_class(#m_class, &godot::m_class::get_parent_class_static,              \
			[] { ::godot::ClassDB::m_register<godot::m_class>(); });
#define ENGINE_CLASS(m_class) _ENGINE_ENTRY(m_class, register_class)
#define ENGINE_ABSTRACT_CLASS(m_class) _ENGINE_ENTRY(m_class, register_abstract_class)
#define ENGINE_SINGLETON(m_class)                                                                                      \
	ENGINE_CLASS(m_class)                                                                                              \
	static const bool listed_##m_class =                                                                               \
			(::engine::list_singleton(#m_class, []() -> godot::Object * { return godot::m_class::get_singleton(); }),  \
					true);                                                                                             \
	godot::m_class *godot::m_class::get_singleton() {                                                                  \
		static godot::m_class *const one = memnew(godot::m_class);                                                     \
		return one;                                                                                                    \
	}
