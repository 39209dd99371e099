// The table of classes: what each can do, for scripts, scene files and the inspector.
#pragma once

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/core/method_bind.hpp>
#include <godot_cpp/core/object.hpp>

namespace godot {

struct MethodDefinition {
	StringName name;
	std::vector<StringName> args;
	MethodDefinition(const char *p_name) : name(p_name) {}
	MethodDefinition(const StringName &p_name) : name(p_name) {}
	MethodDefinition(const StringName &p_name, std::initializer_list<StringName> p_args) : name(p_name), args(p_args) {}
};

template <typename... Args>
MethodDefinition D_METHOD(const StringName &p_name, Args... p_args) {
	return MethodDefinition(p_name, {StringName(p_args)...});
}

#define DEFVAL(m_defval) (::godot::Variant(m_defval))

class ClassDB : public ClassDBSingleton {
public:
	template <typename T>
	static void register_class(bool p_virtual = false) {
		register_as<T>({.is_virtual = p_virtual, .is_exposed = true});
	}
	template <typename T>
	static void register_abstract_class() {
		register_as<T>({.is_abstract = true, .is_exposed = true});
	}
	template <typename T>
	static void register_internal_class() {
		register_as<T>({.is_exposed = false});
	}

	template <typename M, typename... VarArgs>
	static MethodBind *bind_method(const MethodDefinition &p_method_name, M p_method, VarArgs... p_args) {
		return bind(create_method_bind(p_method), p_method_name, {Variant(p_args)...});
	}
	template <typename M, typename... VarArgs>
	static MethodBind *bind_static_method(
			const StringName &p_class, const MethodDefinition &p_method_name, M p_method, VarArgs... p_args) {
		return bind(create_static_method_bind(p_method), p_method_name, {Variant(p_args)...}, p_class);
	}
	static void bind_integer_constant(const StringName &p_class_name, const StringName &p_enum_name,
			const StringName &p_constant_name, GDExtensionInt p_constant_value, bool p_is_bitfield = false);
	static void add_property(const StringName &p_class, const PropertyInfo &p_pinfo, const StringName &p_setter,
			const StringName &p_getter, int p_index = -1);
	static void add_property_group(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_property_subgroup(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_signal(const StringName &p_class, const MethodInfo &p_signal);
	static void add_virtual_method(const StringName &p_class, const MethodInfo &p_method,
			const Vector<StringName> &p_arg_names = Vector<StringName>());

#include <godot_cpp/core/class_db_questions.inc>

private:
	struct Manner {
		bool is_virtual = false;
		bool is_abstract = false;
		bool is_exposed = false;
	};
	typedef Wrapped *(*Create)(bool p_notify);

	template <typename T>
	static void register_as(Manner p_manner) {
		Create create = nullptr;
		if constexpr (!std::is_abstract_v<T>) {
			create = [](bool p_notify) -> Wrapped * { return internal::completed(new T, p_notify); };
		}
		internal::Virtuals virtuals;
		T::template list_virtuals<T>(virtuals);
		internal::hooks_of<T> = internal::HooksOf<T>::get();
		const bool binds = &T::_bind_methods != &T::parent_type::_bind_methods;
		add_class(T::get_class_static(), T::get_parent_class_static(), internal::class_info<T>, p_manner, create,
				std::move(virtuals), binds ? &T::_bind_methods : nullptr);
	}
	static void add_class(const StringName &p_class, const StringName &p_parent, const internal::ClassInfo &p_info,
			Manner p_manner, Create p_create, internal::Virtuals &&p_virtuals, void (*p_bind_methods)());
	static MethodBind *bind(MethodBind *p_bind, const MethodDefinition &p_definition,
			std::initializer_list<Variant> p_defaults, const StringName &p_class = StringName());
};

namespace internal {

template <typename T>
StringName enum_name_of(T) {
	return EnumName<T>::get();
}

/// Calls one of the engine's virtual methods, which the object's class has overridden.
template <auto METHOD>
struct VirtualCall;
template <typename T, typename R, typename... P, R (T::*METHOD)(P...)>
struct VirtualCall<METHOD> {
	static void call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstTypePtr *p_args,
			GDExtensionTypePtr r_result) {
		typedef SignatureOf<std::index_sequence_for<P...>, R, P...> Signature;
		Signature::template call_plainly<typename Signature::Method>(
				MethodPointer(METHOD), static_cast<T *>(static_cast<Wrapped *>(p_instance)), p_args, r_result);
	}
};
template <typename T, typename R, typename... P, R (T::*METHOD)(P...) const>
struct VirtualCall<METHOD> {
	static void call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstTypePtr *p_args,
			GDExtensionTypePtr r_result) {
		typedef SignatureOf<std::index_sequence_for<P...>, R, P...> Signature;
		Signature::template call_plainly<typename Signature::Method>(
				MethodPointer(METHOD), static_cast<T *>(static_cast<Wrapped *>(p_instance)), p_args, r_result);
	}
};

template <auto METHOD, typename Own>
void Virtuals::note(const char *p_name, uint32_t p_hash) {
	if constexpr (!std::is_same_v<decltype(METHOD), Own>) {
		entries.push_back({p_name, p_hash, &VirtualCall<METHOD>::call});
	}
}

} // namespace internal
} // namespace godot

#define BIND_CONSTANT(m_constant)                                                                                      \
	::godot::ClassDB::bind_integer_constant(get_class_static(), "", #m_constant, m_constant)
#define BIND_ENUM_CONSTANT(m_constant)                                                                                 \
	::godot::ClassDB::bind_integer_constant(                                                                           \
			get_class_static(), ::godot::internal::enum_name_of(m_constant), #m_constant, m_constant)
#define BIND_BITFIELD_FLAG(m_constant)                                                                                 \
	::godot::ClassDB::bind_integer_constant(                                                                           \
			get_class_static(), ::godot::internal::enum_name_of(m_constant), #m_constant, m_constant, true)

#define ADD_GROUP(m_name, m_prefix) ::godot::ClassDB::add_property_group(get_class_static(), m_name, m_prefix)
#define ADD_SUBGROUP(m_name, m_prefix) ::godot::ClassDB::add_property_subgroup(get_class_static(), m_name, m_prefix)
#define ADD_PROPERTY(m_property, m_setter, m_getter)                                                                   \
	::godot::ClassDB::add_property(get_class_static(), m_property, m_setter, m_getter)
#define ADD_PROPERTYI(m_property, m_setter, m_getter, m_index)                                                         \
	::godot::ClassDB::add_property(get_class_static(), m_property, m_setter, m_getter, m_index)
#define ADD_SIGNAL(m_signal) ::godot::ClassDB::add_signal(get_class_static(), m_signal)

#define GDREGISTER_CLASS(m_class) ::godot::ClassDB::register_class<m_class>();
#define GDREGISTER_VIRTUAL_CLASS(m_class) ::godot::ClassDB::register_class<m_class>(true);
#define GDREGISTER_ABSTRACT_CLASS(m_class) ::godot::ClassDB::register_abstract_class<m_class>();
#define GDREGISTER_INTERNAL_CLASS(m_class) ::godot::ClassDB::register_internal_class<m_class>();
