// What every class of the engine and of a module has in common, and the macro that makes a C++ class known.
#pragma once

#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/templates/list.hpp>
#include <godot_cpp/templates/vector.hpp>

namespace engine {
// Lets the engine call a class's own _notification, _set, _get and the like although none of them
// is virtual. GDCLASS gives each class its name, its parent's name, a cached ClassInfo and
// _get_hooks, which gathers pointers to those methods in a ClassHooks. Where a class declares none
// of its own, the pointer is that of the nearest ancestor, down to the defaults in Wrapped that do
// nothing. From a live object, the virtual _classv leads to the record of its class.
struct ClassInfo;
/// The record of the class of that name, made empty when nobody has asked for it before.
ClassInfo *class_named(const godot::StringName &p_name);
} // namespace engine

namespace godot {

// Declared ahead because the macro below befriends ::godot::ClassDB, and a friend named with its
// namespace must already be known.
class ClassDB;

namespace internal {
/// The hooks that a class sees: its own, or the nearest one that it inherits.
struct ClassHooks;
} // namespace internal

class Wrapped {
public:
	// Set by the constructor to the object itself, so the handle and the C++ object are one and
	// the same. It holds the address of the Wrapped part.
	GDExtensionObjectPtr _owner = nullptr;

	virtual ~Wrapped() {}

protected:
	Wrapped() { _owner = this; }
	// Overridden by each GDCLASS. While a base constructor runs, it still answers with the record
	// of that base, not of the class being made.
	virtual ::engine::ClassInfo *_classv() const = 0;

	// These hooks are hidden by a method of the same name, not overridden, so a call through a
	// base pointer runs the base's version. The defaults that return false mean "not handled
	// here".
	void _notification(int p_what) {}
	bool _set(const StringName &p_name, const Variant &p_value) { return false; }
	bool _get(const StringName &p_name, Variant &r_ret) const { return false; }
	void _get_property_list(List<PropertyInfo> *p_list) const {}
	void _validate_property(PropertyInfo &p_property) const {}
	bool _property_can_revert(const StringName &p_name) const { return false; }
	bool _property_get_revert(const StringName &p_name, Variant &r_property) const { return false; }
	String _to_string() const { return String(); }
	static void _bind_methods() {}

	friend struct engine::ClassInfo;
};

namespace internal {

// A class that doesn't declare a hook gets the same pointer as its parent, so comparing the two
// tells whether it has its own. That matters when walking up the parents, where one method could
// otherwise run twice.
struct ClassHooks {
	void (*bind_methods)() = nullptr;
	void (Wrapped::*notification)(int) = nullptr;
	bool (Wrapped::*set)(const StringName &, const Variant &) = nullptr;
	bool (Wrapped::*get)(const StringName &, Variant &) const = nullptr;
	void (Wrapped::*get_property_list)(List<PropertyInfo> *) const = nullptr;
	void (Wrapped::*validate_property)(PropertyInfo &) const = nullptr;
	bool (Wrapped::*property_can_revert)(const StringName &) const = nullptr;
	bool (Wrapped::*property_get_revert)(const StringName &, Variant &) const = nullptr;
	String (Wrapped::*to_string)() const = nullptr;
};

} // namespace internal
} // namespace godot

// Writing &m_class::_set finds the nearest declaration: if B extends A and only A has _set, B's
// hook is A's. The casts turn it into a pointer to a member of Wrapped, which may only be called
// on objects that really are of m_class. They also make a hook with a wrong signature fail to
// compile. The name is the macro argument as text, and the record is looked up once, on first use,
// then kept in a static.
#define _GD_CLASS_BODY(m_class)                                                                                        \
	friend class ::godot::ClassDB;                                                                                     \
                                                                                                                       \
protected:                                                                                                             \
	virtual ::engine::ClassInfo *_classv() const override { return _class_static(); }                                  \
	static ::godot::internal::ClassHooks _get_hooks() {                                                                \
		using ::godot::Wrapped;                                                                                        \
		::godot::internal::ClassHooks hooks;                                                                           \
		hooks.bind_methods = &m_class::_bind_methods;                                                                  \
		hooks.notification = static_cast<void (Wrapped::*)(int)>(&m_class::_notification);                             \
		hooks.set = static_cast<decltype(hooks.set)>(&m_class::_set);                                                  \
		hooks.get = static_cast<decltype(hooks.get)>(&m_class::_get);                                                  \
		hooks.get_property_list = static_cast<decltype(hooks.get_property_list)>(&m_class::_get_property_list);        \
		hooks.validate_property = static_cast<decltype(hooks.validate_property)>(&m_class::_validate_property);        \
		hooks.property_can_revert = static_cast<decltype(hooks.property_can_revert)>(&m_class::_property_can_revert);  \
		hooks.property_get_revert = static_cast<decltype(hooks.property_get_revert)>(&m_class::_property_get_revert);  \
		hooks.to_string = static_cast<decltype(hooks.to_string)>(&m_class::_to_string);                                \
		return hooks;                                                                                                  \
	}                                                                                                                  \
                                                                                                                       \
public:                                                                                                                \
	typedef m_class self_type;                                                                                         \
	static const ::godot::StringName &get_class_static() {                                                             \
		static const ::godot::StringName name(#m_class);                                                               \
		return name;                                                                                                   \
	}                                                                                                                  \
	static ::engine::ClassInfo *_class_static() {                                                                      \
		static ::engine::ClassInfo *const info = ::engine::class_named(get_class_static());                            \
		return info;                                                                                                   \
	}

// Ends with private:, so what follows in the class is private until the next label. The assignment
// operator is private too, which keeps outside code from assigning one object to another.
// GDCLASS(Timer, Node) makes get_parent_class_static() return "Node", and registration later uses
// parent_type to reach the parent's static methods.
#define GDCLASS(m_class, m_inherits)                                                                                   \
private:                                                                                                               \
	void operator=(const m_class &p_rval) {}                                                                           \
	_GD_CLASS_BODY(m_class)                                                                                            \
	typedef m_inherits parent_type;                                                                                    \
	static const ::godot::StringName &get_parent_class_static() { return m_inherits::get_class_static(); }             \
                                                                                                                       \
private:
