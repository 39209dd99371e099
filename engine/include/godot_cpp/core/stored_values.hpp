// Declares the members of classes that only hold a value: field, setter and getter in one line.
//
// `BIND_VALUE` and its sisters (engine/core/engine_class.hpp) make them known by name, and a property of them.
#pragma once

#include <godot_cpp/classes/ref.hpp>

namespace godot::internal {
/// Small values are handed over as they are, the others by reference.
template <typename T>
using Given = std::conditional_t<std::is_scalar_v<T>, T, const T &>;
} // namespace godot::internal

#define ENGINE_VALUE_AS(m_type, m_name, m_setter, m_getter, ...)                                                       \
private:                                                                                                               \
	m_type m_name = m_type(__VA_ARGS__);                                                                               \
                                                                                                                       \
public:                                                                                                                \
	void m_setter(::godot::internal::Given<m_type> p_##m_name) { m_name = p_##m_name; }                                \
	m_type m_getter() const { return m_name; }

/// set_NAME and get_NAME.
#define ENGINE_VALUE(m_type, m_name, ...) ENGINE_VALUE_AS(m_type, m_name, set_##m_name, get_##m_name, __VA_ARGS__)
/// set_NAME and is_NAME.
#define ENGINE_FLAG(m_name, m_default) ENGINE_VALUE_AS(bool, m_name, set_##m_name, is_##m_name, m_default)

/// set_NAME and get_NAME of a resource whose class the header only names; the source completes it with
/// `ENGINE_RESOURCE_ACCESS`.
#define ENGINE_RESOURCE(m_type, m_name)                                                                                \
private:                                                                                                               \
	::godot::Ref<::godot::RefCounted> m_name;                                                                          \
                                                                                                                       \
public:                                                                                                                \
	void set_##m_name(const ::godot::Ref<m_type> &p_##m_name);                                                         \
	::godot::Ref<m_type> get_##m_name() const;
