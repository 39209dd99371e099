// A C++ method that the engine can call by name. One bind is compiled for each signature, never for each class.
#pragma once

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <utility>
#include <vector>

namespace godot {

class MethodBind {
	StringName name;
	StringName instance_class;
	std::vector<StringName> argument_names;
	std::vector<Variant> default_arguments;
	friend class ClassDB;

protected:
	std::vector<PropertyInfo> argument_infos;
	PropertyInfo return_info;
	uint32_t flags = METHOD_FLAG_NORMAL;
	bool returns = false;

	/// Fills in defaults and checks count and types; the bind then reads the values and calls.
	virtual void run(void *p_instance, const Variant **p_args, Variant &r_result) const = 0;

public:
	virtual ~MethodBind() {}

	const StringName &get_name() const { return name; }
	StringName get_instance_class() const { return instance_class; }
	void set_instance_class(const StringName &p_class) { instance_class = p_class; }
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

	virtual Variant call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstVariantPtr *p_args,
			GDExtensionInt p_argument_count, GDExtensionCallError &r_error) const;
};

namespace internal {

/// Stands for every class in a method pointer; the instance is cast back through the same pointer type.
class AnyClass {};

template <typename T>
Variant to_variant(T &&p_value) {
	return Variant(std::forward<T>(p_value));
}

template <typename R, typename... P>
class MethodBindOf : public MethodBind {
protected:
	explicit MethodBindOf(uint32_t p_flags) {
		flags |= p_flags;
		argument_infos = {GetTypeInfo<std::decay_t<P>>::get_class_info()...};
		if constexpr (!std::is_void_v<R>) {
			returns = true;
			return_info = GetTypeInfo<std::decay_t<R>>::get_class_info();
		}
	}

	template <typename F, size_t... I>
	static void apply(F &&p_call, const Variant **p_args, Variant &r_result, std::index_sequence<I...>) {
		if constexpr (std::is_void_v<R>) {
			p_call(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...);
		} else {
			r_result = to_variant(p_call(VariantCaster<std::decay_t<P>>::cast(*p_args[I])...));
		}
	}
};

template <typename R, typename... P>
class MemberBind : public MethodBindOf<R, P...> {
	R (AnyClass::*method)(P...);

	void run(void *p_instance, const Variant **p_args, Variant &r_result) const override {
		AnyClass *instance = static_cast<AnyClass *>(p_instance);
		this->apply([&](auto &&...p_values) -> R { return (instance->*method)(static_cast<P>(p_values)...); }, p_args,
				r_result, std::index_sequence_for<P...>());
	}

public:
	MemberBind(R (AnyClass::*p_method)(P...), bool p_const) :
			MethodBindOf<R, P...>(p_const ? METHOD_FLAG_CONST : 0), method(p_method) {}
};

template <typename R, typename... P>
class StaticBind : public MethodBindOf<R, P...> {
	R (*function)(P...);

	void run(void *p_instance, const Variant **p_args, Variant &r_result) const override {
		this->apply([&](auto &&...p_values) -> R { return function(static_cast<P>(p_values)...); }, p_args, r_result,
				std::index_sequence_for<P...>());
	}

public:
	explicit StaticBind(R (*p_function)(P...)) : MethodBindOf<R, P...>(METHOD_FLAG_STATIC), function(p_function) {}
};

class VarargBind : public MethodBind {
public:
	typedef Variant (AnyClass::*Method)(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error);

	VarargBind(Method p_method, const MethodInfo &p_info, bool p_returns);
	Variant call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstVariantPtr *p_args,
			GDExtensionInt p_argument_count, GDExtensionCallError &r_error) const override;

private:
	Method method;
	void run(void *p_instance, const Variant **p_args, Variant &r_result) const override {}
};

} // namespace internal

namespace internal {
/// A method belongs to the class that declares it, whichever class binds it.
template <typename T>
MethodBind *declared_in(MethodBind *p_bind) {
	if constexpr (std::is_same_v<T, typename T::self_type>) {
		p_bind->set_instance_class(T::get_class_static());
	}
	return p_bind;
}
} // namespace internal

template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...)) {
	return internal::declared_in<T>(
			new internal::MemberBind<R, P...>(reinterpret_cast<R (internal::AnyClass::*)(P...)>(p_method), false));
}
template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...) const) {
	return internal::declared_in<T>(
			new internal::MemberBind<R, P...>(reinterpret_cast<R (internal::AnyClass::*)(P...)>(p_method), true));
}
template <typename R, typename... P>
MethodBind *create_static_method_bind(R (*p_function)(P...)) {
	return new internal::StaticBind<R, P...>(p_function);
}

} // namespace godot
