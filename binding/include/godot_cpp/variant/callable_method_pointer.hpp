// Callables of C++ methods and functions: callable_mp(this, &Door::open), callable_mp_static(&Door::close_all).
#pragma once

#include <godot_cpp/core/method_bind.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <memory>

namespace godot::internal {

// Turns a pointer to a method or function into a Callable. The macros add the pointer's source
// text, the templates wrap the pointer in a MethodBind, and both ways meet in `make_callable`,
// where a null object marks the static kind.
Callable make_callable(MethodBind *p_bind, const Object *p_object, const char *p_text);

template <typename T, typename M>
Callable make_method_callable(T *p_instance, const char *p_text, M p_method) {
	return make_callable(create_method_bind(p_method), p_instance, p_text);
}
template <typename M>
Callable make_static_callable(const char *p_text, M p_method) {
	return make_callable(create_static_method_bind(p_method), nullptr, p_text);
}

} // namespace godot::internal

// `#m_method` keeps the argument as written, such as "&Door::open".
#define callable_mp(m_instance, m_method) ::godot::internal::make_method_callable(m_instance, #m_method, m_method)
#define callable_mp_static(m_method) ::godot::internal::make_static_callable(#m_method, m_method)
