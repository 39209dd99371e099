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

/// Makes a property of a setter and a getter that are bound already; its type is the getter's.
void add_property(const godot::StringName &p_class, const char *p_property, const godot::MethodBind *p_setter,
		const godot::MethodBind *p_getter, godot::PropertyHint p_hint = godot::PROPERTY_HINT_NONE,
		const char *p_hint_text = "", uint32_t p_usage = godot::PROPERTY_USAGE_DEFAULT);

} // namespace engine

// For `_bind_methods`. A hint, its text and the usage may follow the names.
#define BIND_PROPERTY(m_property, m_setter, m_getter, ...)                                                             \
	::engine::add_property(get_class_static(), #m_property, BIND_METHOD(m_setter, #m_property),                        \
			BIND_METHOD(m_getter) __VA_OPT__(, ) __VA_ARGS__)
#define BIND_VALUE(m_name, ...) BIND_PROPERTY(m_name, set_##m_name, get_##m_name __VA_OPT__(, ) __VA_ARGS__)
#define BIND_FLAG(m_name, ...) BIND_PROPERTY(m_name, set_##m_name, is_##m_name __VA_OPT__(, ) __VA_ARGS__)
/// A method with the names of its arguments and no defaults.
#define BIND_METHOD(m_method, ...)                                                                                     \
	::godot::ClassDB::bind_method(::godot::D_METHOD(#m_method __VA_OPT__(, ) __VA_ARGS__), &self_type::m_method)

/// The setter and getter that `ENGINE_RESOURCE` declares.
#define ENGINE_RESOURCE_ACCESS(m_class, m_type, m_name)                                                                \
	void m_class::set_##m_name(const Ref<m_type> &p_##m_name) { m_name = p_##m_name; }                                 \
	Ref<m_type> m_class::get_##m_name() const { return m_name; }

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
