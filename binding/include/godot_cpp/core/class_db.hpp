// The table of classes: what each can do, for scripts, scene files and the inspector.
#pragma once

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/core/method_bind.hpp>
#include <godot_cpp/core/object.hpp>

#include <memory>

namespace godot {

// Makes the classes of a module known to the engine. `register_as` gathers how to create a class,
// its hooks and its overridden virtual methods in an `OwnClass`, gives that to `add_class`, and
// only then runs `_bind_methods`, which adds methods, properties and signals under the class's
// name. Which hooks and virtual methods a class has is read from the types of its member pointers
// while compiling. `MethodDefinition` carries the names that belong to a bound method.
struct MethodDefinition {
	StringName name;
	std::vector<StringName> args;
	// Not explicit, so that a plain name will do in `bind_method` for a method without named
	// arguments.
	MethodDefinition(const char *p_name) : name(p_name) {}
	MethodDefinition(const StringName &p_name) : name(p_name) {}
	MethodDefinition(const StringName &p_name, std::initializer_list<StringName> p_args) : name(p_name), args(p_args) {}
};

// `D_METHOD("hit", "amount")` gives the name `hit` and the one argument name `amount`.
template <typename... Args>
MethodDefinition D_METHOD(const StringName &p_name, Args... p_args) {
	return MethodDefinition(p_name, {StringName(p_args)...});
}

#define DEFVAL(m_defval) (::godot::Variant(m_defval))

namespace internal {

/// What the engine needs to make objects of a module's class, and to call them.
struct OwnClass {
	StringName name;
	bool is_virtual;
	// False for classes that come through `register_internal_class`.
	bool is_exposed;
	Wrapped *(*create)(bool p_notify) = nullptr;
	ClassHooks hooks = {};
	Virtuals virtuals = {};
	// The record owns its binds. That also makes it a type that can be moved but not copied, so
	// `add_class` takes it as an rvalue.
	std::vector<std::unique_ptr<MethodBind>> methods = {};
	GDExtensionInitializationLevel level = {};
};

// The hook below passes a list that is gone once it returns, so the result must not point into it.
const GDExtensionPropertyInfo *hand_over(const List<PropertyInfo> &p_list, uint32_t *r_count);

template <typename T>
struct HooksOf {
	/// A member that a class inherits is one of the parent's type.
	static ClassHooks get() {
		// Hooks that find no match stay null. If a class has no `_set` of its own, `&T::_set` has
		// the type of a member of its parent and the comparison fails. The whole signature has to
		// fit: a `_get` without `const` is passed over in silence.
		ClassHooks hooks;
		if constexpr (std::is_same_v<decltype(&T::_notification), void (T::*)(int)>) {
			hooks.notification = [](Wrapped *p_of, int p_what) { static_cast<T *>(p_of)->_notification(p_what); };
		}
		if constexpr (std::is_same_v<decltype(&T::_set), bool (T::*)(const StringName &, const Variant &)>) {
			hooks.set = [](Wrapped *p_of, const StringName &p_name, const Variant &p_value) {
				return static_cast<T *>(p_of)->_set(p_name, p_value);
			};
		}
		if constexpr (std::is_same_v<decltype(&T::_get), bool (T::*)(const StringName &, Variant &) const>) {
			hooks.get = [](Wrapped *p_of, const StringName &p_name, Variant &r_value) {
				return static_cast<T *>(p_of)->_get(p_name, r_value);
			};
		}
		if constexpr (std::is_same_v<decltype(&T::_get_property_list), void (T::*)(List<PropertyInfo> *) const>) {
			hooks.get_property_list = [](void *p_of, uint32_t *r_count) {
				List<PropertyInfo> list;
				// The pointer came in as `void *`, so it has to become a `Wrapped *` again before
				// it can be cast down to `T`.
				static_cast<T *>(static_cast<Wrapped *>(p_of))->_get_property_list(&list);
				return hand_over(list, r_count);
			};
		}
		if constexpr (std::is_same_v<decltype(&T::_validate_property), void (T::*)(PropertyInfo &) const>) {
			hooks.validate_property = [](Wrapped *p_of, PropertyInfo &r_property) {
				static_cast<T *>(p_of)->_validate_property(r_property);
			};
		}
		if constexpr (std::is_same_v<decltype(&T::_property_can_revert), bool (T::*)(const StringName &) const>) {
			hooks.property_can_revert = [](Wrapped *p_of, const StringName &p_name) {
				return static_cast<T *>(p_of)->_property_can_revert(p_name);
			};
		}
		if constexpr (std::is_same_v<decltype(&T::_property_get_revert),
							  bool (T::*)(const StringName &, Variant &) const>) {
			hooks.property_get_revert = [](Wrapped *p_of, const StringName &p_name, Variant &r_value) {
				return static_cast<T *>(p_of)->_property_get_revert(p_name, r_value);
			};
		}
		if constexpr (std::is_same_v<decltype(&T::_to_string), String (T::*)() const>) {
			hooks.to_string = [](Wrapped *p_of, String &r_text) {
				r_text = static_cast<T *>(p_of)->_to_string();
				// Says that there is a text, even if it is empty.
				return true;
			};
		}
		return hooks;
	}
};

} // namespace internal

class ClassDB : public ClassDBSingleton {
public:
	template <typename T>
	static void register_class(bool p_virtual = false) {
		register_as<T>(p_virtual, true);
	}
	template <typename T>
	static void register_internal_class() {
		register_as<T>(false, false);
	}

	// The further arguments are default values, each turned into a `Variant`.
	template <typename M, typename... VarArgs>
	static MethodBind *bind_method(const MethodDefinition &p_method_name, M p_method, VarArgs... p_args) {
		return bind(create_method_bind(p_method), p_method_name, {Variant(p_args)...});
	}
	// The type of a static function doesn't tell its class, so the caller names it.
	template <typename M, typename... VarArgs>
	static MethodBind *bind_static_method(
			const StringName &p_class, const MethodDefinition &p_method_name, M p_method, VarArgs... p_args) {
		return bind(create_static_method_bind(p_method), p_method_name, {Variant(p_args)...}, p_class);
	}
	static void bind_integer_constant(const StringName &p_class_name, const StringName &p_enum_name,
			const StringName &p_constant_name, GDExtensionInt p_constant_value);
	static void add_property(const StringName &p_class, const PropertyInfo &p_pinfo, const StringName &p_setter,
			const StringName &p_getter);
	static void add_signal(const StringName &p_class, const MethodInfo &p_signal);
	static void add_virtual_method(const StringName &p_class, const MethodInfo &p_method,
			const Vector<StringName> &p_arg_names = Vector<StringName>());

#include <godot_cpp/core/class_db_questions.inc>

private:
	/// A virtual class has objects only through scripts that extend it.
	template <typename T>
	static void register_as(bool p_is_virtual, bool p_is_exposed) {
		internal::OwnClass own = {T::get_class_static(), p_is_virtual, p_is_exposed};
		// Captures nothing, so it fits a plain function pointer. `new T` is compiled for virtual
		// classes too, so `T` needs a default constructor and may not be abstract.
		own.create = [](bool p_notify) -> Wrapped * { return internal::completed(new T, p_notify); };
		// Stored twice: in the record, and in `hooks_of<T>`, to which `class_info<T>` points.
		own.hooks = internal::hooks_of<T> = internal::HooksOf<T>::get();
		// Passes `T` itself, so that the inherited list can compare the methods of `T` with those
		// of the engine's class.
		T::template list_virtuals<T>(own.virtuals);
		// `own` is moved from here and must not be used below.
		add_class(std::move(own), T::get_parent_class_static());
		// A class without its own `_bind_methods` inherits its parent's. To run that again would
		// bind the parent's members a second time, as `get_class_static` in it names the parent.
		if (&T::_bind_methods != &T::parent_type::_bind_methods) {
			T::_bind_methods();
		}
	}
	static void add_class(internal::OwnClass &&p_class, const StringName &p_parent);
	static MethodBind *bind(MethodBind *p_bind, const MethodDefinition &p_definition,
			std::initializer_list<Variant> p_defaults, const StringName &p_class = StringName());
};

namespace internal {

// The value only serves to tell the type of the enum.
template <typename T>
StringName enum_name_of(T) {
	return EnumName<T>::get();
}

/// What the engine calls to run a virtual method of its own, which the object's class has overridden.
template <auto METHOD, typename T, typename R, typename... P>
GDExtensionClassCallVirtual caller_of(R (T::*)(P...)) {
	// `METHOD`, `T` and the argument types are fixed while compiling, so nothing is captured and
	// the lambda becomes the bare function pointer that the engine wants.
	return [](void *p_instance, const void *const *p_args, void *r_result) {
		typedef SignatureOf<std::index_sequence_for<P...>, R, P...> Signature;
		Signature::template call_plainly<typename Signature::Method>(
				MethodPointer(METHOD), p_instance, p_args, r_result);
	};
}
template <auto METHOD, typename T, typename R, typename... P>
GDExtensionClassCallVirtual caller_of(R (T::*)(P...) const) {
	// The null pointer is never called through; its type without `const` picks the overload above.
	return caller_of<METHOD>((R(T::*)(P...)) nullptr);
}

template <auto METHOD, typename Own>
void Virtuals::note(const char *p_name, uint32_t p_hash) {
	// If the class doesn't override the method, `Own` is still a pointer to a member of the
	// engine's class, equal to the type of `METHOD`, and nothing is noted. An override has the
	// class's own type and gets an entry.
	if constexpr (!std::is_same_v<decltype(METHOD), Own>) {
		entries.push_back({p_name, p_hash, caller_of<METHOD>(METHOD)});
	}
}

} // namespace internal
} // namespace godot

// The name is the argument as it is written, so a qualified `Kind::BIG` would be bound under that
// whole text. `get_class_static` ties these macros to the inside of a class, usually its
// `_bind_methods`.
#define BIND_CONSTANT(m_constant)                                                                                      \
	::godot::ClassDB::bind_integer_constant(get_class_static(), "", #m_constant, m_constant)
#define BIND_ENUM_CONSTANT(m_constant)                                                                                 \
	::godot::ClassDB::bind_integer_constant(                                                                           \
			get_class_static(), ::godot::internal::enum_name_of(m_constant), #m_constant, m_constant)

#define ADD_PROPERTY(m_property, m_setter, m_getter)                                                                   \
	::godot::ClassDB::add_property(get_class_static(), m_property, m_setter, m_getter)
#define ADD_SIGNAL(m_signal) ::godot::ClassDB::add_signal(get_class_static(), m_signal)

#define GDREGISTER_CLASS(m_class) ::godot::ClassDB::register_class<m_class>();
#define GDREGISTER_VIRTUAL_CLASS(m_class) ::godot::ClassDB::register_class<m_class>(true);
