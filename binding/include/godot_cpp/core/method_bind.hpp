// A C++ method that the engine can call. All that is compiled for one is a table for its signature.
#pragma once

#include <godot_cpp/core/wire.hpp>

#include <array>
#include <cstring>
#include <utility>
#include <vector>

namespace godot {
namespace internal {

/// Stands for every class in a method pointer; the instance is cast back through the same pointer type.
class AnyClass {};

/// A pointer to a method or a function, whatever its type.
class MethodPointer {
	std::array<uintptr_t, 2> bytes = {};

public:
	template <typename M>
	explicit MethodPointer(M p_method) {
		static_assert(sizeof(M) <= sizeof(bytes));
		std::memcpy(bytes.data(), &p_method, sizeof(M));
	}
	template <typename M>
	M as() const {
		M method;
		std::memcpy(&method, bytes.data(), sizeof(M));
		return method;
	}
	bool operator==(const MethodPointer &p_other) const = default;
	uintptr_t address() const { return bytes[0]; }
};

struct MethodSignature {
	/// Reads the arguments from Variants, whose count is right, and calls.
	Variant (*call)(MethodPointer p_method, void *p_instance, const Variant *const *p_args);
	/// The same with the addresses of plain values, for callers who know all types.
	void (*call_plainly)(MethodPointer p_method, void *p_instance, const void *const *p_args, void *r_result);
	/// How each type looks to the engine. Nothing describes what a method without a result returns; the list of
	/// arguments ends with null.
	PropertyInfo (*describe_return)();
	PropertyInfo (*const *describe_arguments)();
};

template <typename Indices, typename R, typename... P>
struct SignatureOf;

template <size_t... I, typename R, typename... P>
struct SignatureOf<std::index_sequence<I...>, R, P...> {
	typedef R (AnyClass::*Method)(P...);
	typedef R (*Function)(P...);

	template <typename F>
	static R run(MethodPointer p_pointer, void *p_instance, P... p_args) {
		if constexpr (std::is_same_v<F, Method>) {
			return (static_cast<AnyClass *>(p_instance)->*p_pointer.as<F>())(std::forward<P>(p_args)...);
		} else {
			return p_pointer.as<F>()(std::forward<P>(p_args)...);
		}
	}
	template <typename F>
	static Variant call(MethodPointer p_pointer, void *p_instance, const Variant *const *p_args) {
		if constexpr (std::is_void_v<R>) {
			run<F>(p_pointer, p_instance, VariantCaster<std::decay_t<P>>::cast(*p_args[I])...);
			return Variant();
		} else {
			return Variant(run<F>(p_pointer, p_instance, VariantCaster<std::decay_t<P>>::cast(*p_args[I])...));
		}
	}
	template <typename F>
	static void call_plainly(MethodPointer p_pointer, void *p_instance, const void *const *p_args, void *r_result) {
		if constexpr (std::is_void_v<R>) {
			run<F>(p_pointer, p_instance, Wire<std::decay_t<P>>::read(p_args[I])...);
		} else {
			Wire<std::decay_t<R>>::answer(
					r_result, run<F>(p_pointer, p_instance, Wire<std::decay_t<P>>::read(p_args[I])...));
		}
	}

	typedef PropertyInfo (*Describe)();
	static constexpr Describe describe_return() {
		if constexpr (std::is_void_v<R>) {
			return nullptr;
		} else {
			return &GetTypeInfo<std::decay_t<R>>::get_class_info;
		}
	}
	static constexpr Describe ARGUMENTS[] = {&GetTypeInfo<std::decay_t<P>>::get_class_info..., nullptr};
	template <typename F>
	static constexpr MethodSignature OF = {&call<F>, &call_plainly<F>, describe_return(), ARGUMENTS};
};

typedef const StringName &(*ClassName)();

} // namespace internal

class MethodBind {
	StringName name;
	internal::MethodPointer method;
	/// Of the class that declares the method, whichever binds it. None for a function.
	internal::ClassName declared_in;
	uint32_t flags;
	const internal::MethodSignature &signature;
	std::vector<PropertyInfo> arguments;
	std::vector<Variant> defaults;
	friend class ClassDB;

	static void call_bound(void *p_bind, GDExtensionClassInstancePtr p_instance,
			const GDExtensionConstVariantPtr *p_args, GDExtensionInt p_count, GDExtensionVariantPtr r_result,
			GDExtensionCallError *r_error);
	static void call_plainly(void *p_bind, GDExtensionClassInstancePtr p_instance,
			const GDExtensionConstTypePtr *p_args, GDExtensionTypePtr r_result);

public:
	MethodBind(const internal::MethodSignature &p_signature, internal::MethodPointer p_method, uint32_t p_flags,
			internal::ClassName p_declared_in);

	const internal::MethodPointer &get_pointer() const { return method; }
	int get_argument_count() const { return (int)arguments.size(); }
	/// Fills in defaults and calls. The method runs with a value of a wrong type, too: it gets what the value converts
	/// to, and the caller an error. An object of another class arrives as null.
	Variant call(void *p_instance, const Variant *const *p_args, int p_count, GDExtensionCallError &r_error) const;
};

namespace internal {

template <typename T, typename R, typename... P>
MethodBind *bind_member(R (AnyClass::*p_method)(P...), uint32_t p_flags) {
	constexpr ClassName declared_in = std::is_same_v<T, typename T::self_type> ? &T::get_class_static : nullptr;
	typedef SignatureOf<std::index_sequence_for<P...>, R, P...> Signature;
	return new MethodBind(
			Signature::template OF<typename Signature::Method>, MethodPointer(p_method), p_flags, declared_in);
}

} // namespace internal

template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...)) {
	return internal::bind_member<T>(reinterpret_cast<R (internal::AnyClass::*)(P...)>(p_method), METHOD_FLAG_NORMAL);
}
template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...) const) {
	return internal::bind_member<T>(
			reinterpret_cast<R (internal::AnyClass::*)(P...)>(p_method), METHOD_FLAG_NORMAL | METHOD_FLAG_CONST);
}
template <typename R, typename... P>
MethodBind *create_static_method_bind(R (*p_function)(P...)) {
	typedef internal::SignatureOf<std::index_sequence_for<P...>, R, P...> Signature;
	return new MethodBind(Signature::template OF<typename Signature::Function>, internal::MethodPointer(p_function),
			METHOD_FLAG_NORMAL | METHOD_FLAG_STATIC, nullptr);
}

} // namespace godot
