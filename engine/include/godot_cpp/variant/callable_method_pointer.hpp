// Callables of C++ methods and functions: callable_mp(this, &Door::open), callable_mp_static(&Door::close_all).
#pragma once

#include <godot_cpp/core/method_bind.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <memory>

namespace godot {

namespace internal {

/// Compares by object and method pointer, so that the same method asked for twice is one callable.
class MethodCallable : public CallableCustom {
	// Owned: the bind is deleted together with this callable, so the pointer given to the
	// constructor must have no other owner.
	std::unique_ptr<MethodBind> bind;
	// An id and not a pointer, so nothing here dangles once the object is gone; 0 stands for no
	// object.
	uint64_t object;
	// Pointed to, not copied. The macros pass a string literal, which lasts as long as the
	// program; a temporary buffer would leave this dangling.
	const char *text;

public:
	MethodCallable(MethodBind *p_bind, const Object *p_object, const char *p_text) :
			bind(p_bind), object(p_object ? p_object->get_instance_id() : 0), text(p_text) {}
	bool is_same(const MethodCallable &p_other) const;
	uint32_t hash() const override;
	String get_as_text() const override;
	CompareEqualFunc get_compare_equal_func() const override;
	CompareLessFunc get_compare_less_func() const override;
	bool is_valid() const override;
	ObjectID get_object() const override;
	int get_argument_count(bool &r_is_valid) const override;
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override;
};

Callable make_callable(MethodBind *p_bind, const Object *p_object, const char *p_text);

template <typename T, typename M>
Callable make_method_callable(T *p_instance, const char *p_text, M p_method) {
	// p_instance has to convert to const Object *, so T must derive from Object.
	return make_callable(create_method_bind(p_method), p_instance, p_text);
}
template <typename M>
Callable make_static_callable(const char *p_text, M p_method) {
	// Without an instance the constructor stores 0 as the object id.
	return make_callable(create_static_method_bind(p_method), nullptr, p_text);
}

} // namespace internal
} // namespace godot

// The method goes in twice, as text and as pointer: for &Door::open, #m_method gives
// "&Door::open".
#define callable_mp(m_instance, m_method) ::godot::internal::make_method_callable(m_instance, #m_method, m_method)
#define callable_mp_static(m_method) ::godot::internal::make_static_callable(#m_method, m_method)
