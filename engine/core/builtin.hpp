// What scripts can do with the value types: methods, members, constants, constructors, and the global functions.
//
// A type's source lists its methods once, in a function that stands behind ENGINE_BUILTINS, which runs it at start:
//
//     ENGINE_BUILTINS(vector2) {
//         BuiltinBinder<Vector2> b;
//         b.method<&Vector2::limit_length>("limit_length", {"length"}, {1.0});
//         b.method<&first_of>("first");     // a plain function whose first argument is the value
//         b.static_method<&Vector2::from_angle>("from_angle", {"angle"});
//         b.member<&Vector2::x>("x");
//         b.constant("ZERO", Vector2(0, 0));
//         b.constructor<&made_of_two>({"x", "y"});
//         bind_function<&UtilityFunctions::sin>("sin", {"angle_rad"});
//     }
//
// Every type has its empty constructor and the conversions of Variant without being listed.
#pragma once

#include "core/variant_access.hpp"

#include <godot_cpp/core/method_bind.hpp>

#include <unordered_map>

namespace engine {

struct NameHash {
	size_t operator()(const StringName &p_name) const { return p_name.hash(); }
};

/// A method, constructor or global function. `call` reads exactly `argument_types.size()` arguments, defaults filled
/// in by `invoke`; one that takes any number gets them as they are.
struct BuiltinFunction {
	using Call = void (*)(Variant *p_self, const Variant **p_args, int p_count, Variant &r_result);
	StringName name;
	Call call = nullptr;
	std::vector<Variant::Type> argument_types;
	std::vector<StringName> argument_names;
	std::vector<Variant> defaults;
	Variant::Type return_type = Variant::NIL;
	bool returns = false;
	bool is_const = true;
	bool is_static = false;
	bool is_vararg = false;

	/// Checks count and types, fills in defaults and calls.
	void invoke(Variant *p_self, const Variant **p_args, int p_count, Variant &r_result,
			GDExtensionCallError &r_error) const;
};

struct BuiltinMember {
	StringName name;
	Variant::Type type;
	Variant (*get)(const Variant &p_self);
	void (*set)(Variant &r_self, const Variant &p_value);
};

struct BuiltinType {
	std::unordered_map<StringName, BuiltinFunction, NameHash> methods;
	std::vector<StringName> method_order;
	std::unordered_map<StringName, BuiltinMember, NameHash> members;
	std::vector<StringName> member_order;
	std::unordered_map<StringName, Variant, NameHash> constants;
	std::vector<StringName> constant_order;
	std::vector<BuiltinFunction> constructors;
};

BuiltinType &builtin_type(Variant::Type p_type);
const BuiltinFunction *builtin_method(Variant::Type p_type, const StringName &p_name);
/// A global function such as `sin` or `print`, or null.
const BuiltinFunction *global_function(const StringName &p_name);
void add_global_function(const BuiltinFunction &p_function);
/// Makes a value of the type from arguments, as `Vector2(1, 2)` does in a script.
Variant construct(Variant::Type p_type, const Variant **p_args, int p_count, GDExtensionCallError &r_error);
/// The engine's global constants and enum values (KEY_A, PROPERTY_HINT_RANGE...).
const std::unordered_map<StringName, int64_t, NameHash> &global_constants();
/// The names of a global enumeration's values (Key, Error...), or null.
const std::vector<StringName> *global_enum(const StringName &p_enum);

/// Runs at the engine's start, before the first class is registered.
struct BuiltinList {
	explicit BuiltinList(void (*p_bind)());
};
#define ENGINE_BUILTINS(m_name)                                                                                        \
	static void bind_##m_name();                                                                                       \
	static const ::engine::BuiltinList list_##m_name(&bind_##m_name);                                                  \
	static void bind_##m_name()

namespace internal {

template <typename T>
constexpr Variant::Type type_of() {
	if constexpr (std::is_void_v<T>) {
		return Variant::NIL;
	} else {
		return TYPE_OF<std::decay_t<T>>;
	}
}

template <typename R, typename F>
void store(Variant &r_result, F &&p_call) {
	if constexpr (std::is_void_v<R>) {
		p_call();
	} else {
		r_result = Variant(p_call());
	}
}

/// Takes a member function, or a function whose first argument is the value.
template <auto F, typename Type = decltype(F)>
struct MethodOf;

template <auto F, typename S, typename R, typename... P>
struct MethodOf<F, R (S::*)(P...)> {
	static constexpr bool is_const = false;
	using Returned = R;
	static std::vector<Variant::Type> types() { return {type_of<P>()...}; }
	template <typename T, size_t... I>
	static void run(Variant *p_self, const Variant **p_args, Variant &r_result, std::index_sequence<I...>) {
		store<R>(r_result, [&]() -> R {
			return (VariantAccess::get<T>(*p_self).*F)(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...);
		});
	}
	template <typename T>
	static void call(Variant *p_self, const Variant **p_args, int, Variant &r_result) {
		run<T>(p_self, p_args, r_result, std::index_sequence_for<P...>());
	}
};

template <auto F, typename S, typename R, typename... P>
struct MethodOf<F, R (S::*)(P...) const> : MethodOf<F, R (S::*)(P...)> {
	static constexpr bool is_const = true;
};

template <auto F, typename R, typename S, typename... P>
struct MethodOf<F, R (*)(S, P...)> {
	static constexpr bool is_const = std::is_const_v<std::remove_reference_t<S>> || !std::is_reference_v<S>;
	using Returned = R;
	static std::vector<Variant::Type> types() { return {type_of<P>()...}; }
	template <typename T, size_t... I>
	static void run(Variant *p_self, const Variant **p_args, Variant &r_result, std::index_sequence<I...>) {
		store<R>(r_result, [&]() -> R {
			return F(VariantAccess::get<T>(*p_self), VariantCaster<std::decay_t<P>>::cast(*p_args[I])...);
		});
	}
	template <typename T>
	static void call(Variant *p_self, const Variant **p_args, int, Variant &r_result) {
		run<T>(p_self, p_args, r_result, std::index_sequence_for<P...>());
	}
};

template <auto F, typename Type = decltype(F)>
struct FunctionOf;

template <auto F, typename R, typename... P>
struct FunctionOf<F, R (*)(P...)> {
	using Returned = R;
	static std::vector<Variant::Type> types() { return {type_of<P>()...}; }
	template <size_t... I>
	static void run(const Variant **p_args, Variant &r_result, std::index_sequence<I...>) {
		store<R>(r_result, [&]() -> R { return F(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...); });
	}
	static void call(Variant *, const Variant **p_args, int, Variant &r_result) {
		run(p_args, r_result, std::index_sequence_for<P...>());
	}
};

template <typename D>
BuiltinFunction described(const char *p_name, BuiltinFunction::Call p_call, std::vector<const char *> p_names,
		std::vector<Variant> p_defaults) {
	BuiltinFunction function;
	function.name = p_name;
	function.call = p_call;
	function.argument_types = D::types();
	function.argument_names.assign(p_names.begin(), p_names.end());
	function.defaults = std::move(p_defaults);
	function.returns = !std::is_void_v<typename D::Returned>;
	function.return_type = type_of<typename D::Returned>();
	return function;
}

} // namespace internal

using Names = std::vector<const char *>;
using Defaults = std::vector<Variant>;

template <typename T>
struct BuiltinBinder {
	BuiltinType &type = builtin_type(TYPE_OF<T>);

	void add(const BuiltinFunction &p_method) {
		if (type.methods.insert_or_assign(p_method.name, p_method).second) {
			type.method_order.push_back(p_method.name);
		}
	}
	template <auto F>
	void method(const char *p_name, Names p_names = {}, Defaults p_defaults = {}) {
		using D = internal::MethodOf<F>;
		BuiltinFunction method = internal::described<D>(p_name, &D::template call<T>, p_names, p_defaults);
		method.is_const = D::is_const;
		add(method);
	}
	template <auto F>
	void static_method(const char *p_name, Names p_names = {}, Defaults p_defaults = {}) {
		using D = internal::FunctionOf<F>;
		BuiltinFunction method = internal::described<D>(p_name, &D::call, p_names, p_defaults);
		method.is_static = true;
		add(method);
	}
	/// A method that takes any number of arguments.
	void vararg_method(const char *p_name, BuiltinFunction::Call p_call, bool p_returns = true) {
		BuiltinFunction method;
		method.name = p_name;
		method.call = p_call;
		method.is_vararg = true;
		method.returns = p_returns;
		add(method);
	}
	template <auto F>
	void member(const char *p_name) {
		using Field = std::remove_reference_t<decltype(std::declval<T>().*F)>;
		add_member({p_name, internal::type_of<Field>(),
				[](const Variant &p_self) { return Variant(VariantAccess::get<T>(p_self).*F); },
				[](Variant &r_self, const Variant &p_value) {
					VariantAccess::get<T>(r_self).*F = VariantCaster<Field>::cast(p_value);
				}});
	}
	/// A member behind a reader and a writer: `b.member("end", type, get, set)`.
	void member(const char *p_name, Variant::Type p_type, Variant (*p_get)(const Variant &),
			void (*p_set)(Variant &, const Variant &)) {
		add_member({p_name, p_type, p_get, p_set});
	}
	void constant(const char *p_name, const Variant &p_value) {
		type.constants[p_name] = p_value;
		type.constant_order.push_back(p_name);
	}
	template <auto F>
	void constructor(Names p_names = {}) {
		using D = internal::FunctionOf<F>;
		type.constructors.push_back(internal::described<D>("", &D::call, p_names, {}));
	}

private:
	void add_member(const BuiltinMember &p_member) {
		type.members[p_member.name] = p_member;
		type.member_order.push_back(p_member.name);
	}
};

template <auto F>
void bind_function(const char *p_name, Names p_names = {}, Defaults p_defaults = {}) {
	using D = internal::FunctionOf<F>;
	add_global_function(internal::described<D>(p_name, &D::call, p_names, p_defaults));
}
void bind_vararg_function(const char *p_name, BuiltinFunction::Call p_call, bool p_returns,
		godot::Variant::Type p_type = godot::Variant::NIL);

} // namespace engine
