// The table of classes: what each can do, for scripts, scene files and the inspector.
#pragma once

#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/core/method_bind.hpp>

#include <type_traits>

namespace godot {

// Fills the table of classes and answers questions about it, all through static methods. The
// register_ templates lead to register_as, which hands a class's name, parent, hooks and creating
// function to add_class. The bind_ templates for methods wrap a C++ function in a MethodBind, turn
// the default values into Variants and pass both to bind with the names from D_METHOD. The macros
// for members fill in get_class_static() themselves, so they belong inside a class that has
// GDCLASS, usually in its _bind_methods.
struct MethodDefinition {
	StringName name;
	std::vector<StringName> args;
	// Neither constructor is explicit, so a bare name can stand in for D_METHOD, with args left
	// empty. The one for const char * is needed because C++ won't chain two conversions of its own
	// accord, from text to StringName to MethodDefinition.
	MethodDefinition(const char *p_name) : name(p_name) {}
	MethodDefinition(const StringName &p_name) : name(p_name) {}
	~MethodDefinition();
};

namespace internal {
MethodDefinition define_method(const StringName &p_name, std::initializer_list<StringName> p_args);
}

template <typename... Args>
MethodDefinition D_METHOD(const StringName &p_name, Args... p_args) {
	// D_METHOD("move", "from", "to") passes a list of two names. The list lives only until the
	// call ends, so define_method has to copy what it wants to keep.
	return internal::define_method(p_name, {StringName(p_args)...});
}

#define DEFVAL(m_defval) (::godot::Variant(m_defval))

class ClassDB {
public:
	/// Where a class comes from. A game has no editor, and none of its classes.
	enum APIType { API_CORE, API_EDITOR, API_EXTENSION, API_EDITOR_EXTENSION, API_NONE };

	template <typename T>
	static void register_class(bool p_virtual = false) {
		register_as<T>(p_virtual, true);
	}
	template <typename T>
	static void register_abstract_class() {
		// With CAN_BE_MADE false no creating function is compiled, so T may have pure virtual
		// methods.
		register_as<T, false>(true, true);
	}
	template <typename T>
	static void register_internal_class() {
		// Differs from register_class only in p_exposed, which is false here.
		register_as<T>(false, false);
	}
	template <typename T>
	static void register_runtime_class() {
		register_as<T>(false, true);
	}

	template <typename M, typename... VarArgs>
	static MethodBind *bind_method(const MethodDefinition &p_method_name, M p_method, VarArgs... p_args) {
		return bind(create_method_bind(p_method), p_method_name, {Variant(p_args)...});
	}
	// A pointer to a static method is a plain function pointer whose type names no class, so the
	// class has to be given; bind_method leaves p_class at its default.
	template <typename M, typename... VarArgs>
	static MethodBind *bind_static_method(
			const StringName &p_class, const MethodDefinition &p_method_name, M p_method, VarArgs... p_args) {
		return bind(create_static_method_bind(p_method), p_method_name, {Variant(p_args)...}, p_class);
	}
	template <typename M>
	static MethodBind *bind_vararg_method(
			uint32_t p_flags, const StringName &p_name, M p_method, const MethodInfo &p_info = MethodInfo()) {
		// The cast switches off the compiler's check of the signature. p_method must really have
		// the form of internal::VarargMethod, or calling it is undefined behaviour.
		return bind(new MethodBind(reinterpret_cast<internal::VarargMethod>(p_method), p_info), p_name, {});
	}
	// BIND_CONSTANT passes an empty p_enum_name for a constant that belongs to no enum; the enum
	// and bitfield macros get the name from the constant's type.
	static void bind_integer_constant(const StringName &p_class_name, const StringName &p_enum_name,
			const StringName &p_constant_name, GDExtensionInt p_constant_value, bool p_is_bitfield = false);
	// Setter and getter are given by name, not by pointer, so the compiler doesn't notice a
	// misspelt one.
	static void add_property(const StringName &p_class, const PropertyInfo &p_pinfo, const StringName &p_setter,
			const StringName &p_getter, int p_index = -1);
	static void add_property_group(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_property_subgroup(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_signal(const StringName &p_class, const MethodInfo &p_signal);
	static void add_virtual_method(const StringName &p_class, const MethodInfo &p_method,
			const Vector<StringName> &p_arg_names = Vector<StringName>());
	/// Notes that a class overrides one of the engine's C++ virtuals.
	static void bind_virtual_method(const StringName &p_class, const StringName &p_method);
	static MethodBind *get_method(const StringName &p_class, const StringName &p_method);

	// What the engine's own ClassDB object answers.
	static PackedStringArray get_class_list();
	static PackedStringArray get_inheriters_from_class(const StringName &p_class);
	static StringName get_parent_class(const StringName &p_class);
	static bool class_exists(const StringName &p_class);
	static bool is_parent_class(const StringName &p_class, const StringName &p_inherits);
	static APIType class_get_api_type(const StringName &p_class);
	static bool can_instantiate(const StringName &p_class);
	static Variant instantiate(const StringName &p_class);
	static bool class_has_signal(const StringName &p_class, const StringName &p_signal);
	static Dictionary class_get_signal(const StringName &p_class, const StringName &p_signal);
	static TypedArray<Dictionary> class_get_signal_list(const StringName &p_class, bool p_no_inheritance = false);
	static TypedArray<Dictionary> class_get_property_list(const StringName &p_class, bool p_no_inheritance = false);
	static StringName class_get_property_getter(const StringName &p_class, const StringName &p_property);
	static StringName class_get_property_setter(const StringName &p_class, const StringName &p_property);
	static Variant class_get_property(Object *p_object, const StringName &p_property);
	static Error class_set_property(Object *p_object, const StringName &p_property, const Variant &p_value);
	static Variant class_get_property_default_value(const StringName &p_class, const StringName &p_property);
	static bool class_has_method(const StringName &p_class, const StringName &p_method, bool p_no_inheritance = false);
	static int32_t class_get_method_argument_count(
			const StringName &p_class, const StringName &p_method, bool p_no_inheritance = false);
	static TypedArray<Dictionary> class_get_method_list(const StringName &p_class, bool p_no_inheritance = false);
	static PackedStringArray class_get_integer_constant_list(const StringName &p_class, bool p_no_inheritance = false);
	static bool class_has_integer_constant(const StringName &p_class, const StringName &p_name);
	// The result has no room for "not found", since any number could be a real value. Ask
	// class_has_integer_constant first when the name may be missing.
	static int64_t class_get_integer_constant(const StringName &p_class, const StringName &p_name);
	static bool class_has_enum(const StringName &p_class, const StringName &p_name, bool p_no_inheritance = false);
	static PackedStringArray class_get_enum_list(const StringName &p_class, bool p_no_inheritance = false);
	static PackedStringArray class_get_enum_constants(
			const StringName &p_class, const StringName &p_enum, bool p_no_inheritance = false);
	static StringName class_get_integer_constant_enum(
			const StringName &p_class, const StringName &p_name, bool p_no_inheritance = false);
	static bool is_class_enabled(const StringName &p_class);
	template <typename... Args>
	static Variant class_call_static(const StringName &p_class, const StringName &p_method, const Args &...p_args) {
		// One longer than the arguments, because C++ has no arrays of length 0. The extra Variant
		// isn't counted: two arguments make three entries and a count of 2.
		const Variant values[sizeof...(p_args) + 1] = {Variant(p_args)..., Variant()};
		return call_static_with(p_class, p_method, values, (int)sizeof...(p_args));
	}

	/// The engine's own start.
	static void register_root(const internal::ClassHooks &p_hooks, Object *(*p_create)());

private:
	/// A virtual class has objects only through scripts that extend it, an abstract one has none.
	template <typename T, bool CAN_BE_MADE = true>
	static void register_as(bool p_virtual, bool p_exposed) {
		// Gives a readable message where new T would otherwise fail with a longer one. With
		// CAN_BE_MADE false the condition holds for every T.
		static_assert(
				!CAN_BE_MADE || !std::is_abstract_v<T>, "Class is abstract, please use GDREGISTER_ABSTRACT_CLASS.");
		// Stays null for an abstract class, which is how add_class learns that there is no way to
		// make one.
		Object *(*create)() = nullptr;
		// Must be if constexpr: a plain if would still compile new T for an abstract class and
		// fail.
		if constexpr (CAN_BE_MADE) {
			// Captures nothing, so it converts to a plain function pointer, one for each T.
			// post_initialize gets the object after its constructor is done, when _classv already
			// answers for T.
			create = []() -> Object * { return internal::post_initialize(new T); };
		}
		// _get_hooks is protected; it can be called here because GDCLASS makes ClassDB a friend.
		add_class(T::get_class_static(), T::get_parent_class_static(), T::_get_hooks(), create, p_virtual, p_exposed);
		// Comes after add_class, so that overridden virtuals are noted for a class that has been
		// handed in already. The word template is required because parent_type depends on T.
		T::parent_type::template register_virtuals<T, typename T::parent_type>();
	}
	static void add_class(const StringName &p_class, const StringName &p_parent, const internal::ClassHooks &p_hooks,
			Object *(*p_create)(), bool p_virtual, bool p_exposed);
	static MethodBind *bind(MethodBind *p_bind, const MethodDefinition &p_definition,
			std::initializer_list<Variant> p_defaults, const StringName &p_class = StringName());
	static Variant call_static_with(
			const StringName &p_class, const StringName &p_method, const Variant *p_values, int p_count);
};

} // namespace godot

VARIANT_ENUM_CAST(godot::ClassDB::APIType)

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
#define GDREGISTER_RUNTIME_CLASS(m_class) ::godot::ClassDB::register_runtime_class<m_class>();

/// Used by the engine's classes to tell which of their virtuals a class made from them overrides.
#define BIND_VIRTUAL_METHOD(m_class, m_method)                                                                         \
	::godot::ClassDB::bind_virtual_method(m_class::get_class_static(), #m_method)

namespace godot::internal {
// The argument has no name because only its type counts: MONTH_MAY leads to EnumName<Time::Month>.
// A static const int would lead to EnumName<int>, so such constants go through BIND_CONSTANT.
template <typename T>
StringName enum_name_of(T) {
	return EnumName<T>::get();
}
} // namespace godot::internal
