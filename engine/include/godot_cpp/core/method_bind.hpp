// A C++ method that the engine can call by name. All that is compiled for one is a table for its signature.
#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/typed_array.hpp>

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
	/// Reads the arguments, whose count is right, and calls.
	Variant (*call)(MethodPointer p_method, void *p_instance, const Variant **p_args);
	/// How each type looks to the engine. Nothing describes what a method without a result returns; the list of
	/// arguments ends with null.
	PropertyInfo (*describe_return)();
	PropertyInfo (*const *describe_arguments)();
};

template <typename Indices, typename R, typename... P>
struct SignatureOf;

template <size_t... I, typename R, typename... P>
struct SignatureOf<std::index_sequence<I...>, R, P...> {
	static Variant call_method(MethodPointer p_method, void *p_instance, const Variant **p_args) {
		const auto method = p_method.as<R (AnyClass::*)(P...)>();
		AnyClass *instance = static_cast<AnyClass *>(p_instance);
		if constexpr (std::is_void_v<R>) {
			(instance->*method)(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...);
			return Variant();
		} else {
			return Variant((instance->*method)(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...));
		}
	}
	static Variant call_function(MethodPointer p_function, void *, const Variant **p_args) {
		const auto function = p_function.as<R (*)(P...)>();
		if constexpr (std::is_void_v<R>) {
			function(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...);
			return Variant();
		} else {
			return Variant(function(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...));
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
	static constexpr MethodSignature METHOD = {&call_method, describe_return(), ARGUMENTS};
	static constexpr MethodSignature FUNCTION = {&call_function, describe_return(), ARGUMENTS};
};

typedef const StringName &(*ClassName)();

/// Takes any number of arguments and reads them itself.
typedef Variant (AnyClass::*VarargMethod)(
		const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);

} // namespace internal

class MethodBind {
	StringName name;
	StringName instance_class;
	std::vector<StringName> argument_names;
	std::vector<Variant> default_arguments;
	std::vector<PropertyInfo> argument_infos;
	PropertyInfo return_info;
	uint32_t flags;
	bool returns;
	internal::MethodPointer method;
	/// Lies in the library that bound the method. None for a vararg method.
	const internal::MethodSignature *signature = nullptr;
	friend class ClassDB;

public:
	MethodBind(const internal::MethodSignature &p_signature, internal::MethodPointer p_method, uint32_t p_flags,
			internal::ClassName p_class);
	MethodBind(internal::VarargMethod p_method, const MethodInfo &p_info);
	~MethodBind();

	const StringName &get_name() const { return name; }
	StringName get_instance_class() const { return instance_class; }
	int get_argument_count() const { return (int)argument_infos.size(); }
	int get_default_argument_count() const { return (int)default_arguments.size(); }
	const std::vector<Variant> &get_default_arguments() const { return default_arguments; }
	const std::vector<StringName> &get_argument_names() const { return argument_names; }
	PropertyInfo get_argument_info(int p_argument) const;
	PropertyInfo get_return_info() const { return return_info; }
	bool has_return() const { return returns; }
	bool is_const() const { return flags & METHOD_FLAG_CONST; }
	bool is_static() const { return flags & METHOD_FLAG_STATIC; }
	bool is_vararg() const { return flags & METHOD_FLAG_VARARG; }
	uint32_t get_hint_flags() const { return flags; }
	const internal::MethodPointer &get_pointer() const { return method; }

	/// Fills in defaults and calls. As with the binding library, the method runs with a value of a wrong type, too: it
	/// gets what the value converts to, and the caller an error. An object of another class arrives as null.
	Variant call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstVariantPtr *p_args,
			GDExtensionInt p_argument_count, GDExtensionCallError &r_error) const;
};

namespace internal {

MethodBind *new_bind(const MethodSignature &p_signature, MethodPointer p_method, uint32_t p_flags, ClassName p_class);

template <typename T, typename R, typename... P>
MethodBind *bind_member(R (AnyClass::*p_method)(P...), uint32_t p_flags) {
	// A method belongs to the class that declares it, whichever class binds it.
	constexpr ClassName declared_in = std::is_same_v<T, typename T::self_type> ? &T::get_class_static : nullptr;
	return new_bind(
			SignatureOf<std::index_sequence_for<P...>, R, P...>::METHOD, MethodPointer(p_method), p_flags, declared_in);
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
	return internal::new_bind(internal::SignatureOf<std::index_sequence_for<P...>, R, P...>::FUNCTION,
			internal::MethodPointer(p_function), METHOD_FLAG_NORMAL | METHOD_FLAG_STATIC, nullptr);
}

} // namespace godot
