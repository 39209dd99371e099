// What is known of a class: its place in the tree of classes, and everything that was bound to it.
#pragma once

#include "core/builtin.hpp"

#include <godot_cpp/core/class_db.hpp>

namespace engine {

struct PropertyRecord {
	PropertyInfo info;
	StringName setter = {};
	StringName getter = {};
	/// Handed to setter and getter first, when several properties share them.
	int index = -1;
	const MethodBind *set = nullptr;
	const MethodBind *get = nullptr;
};

struct ConstantRecord {
	StringName name;
	StringName enumeration;
	int64_t value;
	bool is_bitfield;
};

template <typename T>
using ByName = std::unordered_map<StringName, T, NameHash>;

struct ClassInfo {
	StringName name;
	ClassInfo *parent = nullptr;
	/// From the root down to this class. Empty until the class is registered.
	std::vector<ClassInfo *> chain;
	bool registered = false;
	bool exposed = false;
	/// Has objects only through scripts that extend it.
	bool is_virtual = false;
	godot::ClassDB::APIType api = godot::ClassDB::API_NONE;
	/// The engine asks such a class's `_get` and `_set` before it looks for a property.
	bool is_from_module() const {
		return api == godot::ClassDB::API_EXTENSION || api == godot::ClassDB::API_EDITOR_EXTENSION;
	}
	Object *(*create)() = nullptr;
	godot::internal::ClassHooks hooks;
	/// The `_notification` of each class that has one of its own, from the root down.
	std::vector<void (Wrapped::*)(int)> notifications;
	std::vector<void (Wrapped::*)(PropertyInfo &) const> validations;

	std::vector<MethodBind *> methods;
	ByName<MethodBind *> method_by_name;
	std::vector<MethodInfo> virtual_methods;
	std::vector<StringName> overridden_virtuals;
	/// Groups stand among the properties, as the inspector lists them.
	std::vector<PropertyRecord> properties;
	ByName<int> property_by_name;
	std::vector<MethodInfo> signals;
	std::vector<ConstantRecord> constants;
	/// Values that a new object has, read once when first asked for.
	ByName<Variant> defaults;
	bool knows_defaults = false;

	bool derives_from(const ClassInfo *p_class) const {
		return !p_class->chain.empty() && chain.size() >= p_class->chain.size() &&
				chain[p_class->chain.size() - 1] == p_class;
	}
	MethodBind *find_method(const StringName &p_name) const;
	const PropertyRecord *find_property(const StringName &p_name) const;
	const MethodInfo *find_signal(const StringName &p_name) const;
	const ConstantRecord *find_constant(const StringName &p_name) const;
	/// This class and its parents, nearest first.
	template <typename F>
	void climb(F &&p_visit) const {
		for (const ClassInfo *step = this; step; step = step->parent) {
			p_visit(*step);
		}
	}

	static ClassInfo *of(const Object *p_object) { return static_cast<const Wrapped *>(p_object)->_classv(); }
	static void notify(Object *p_object, void (Wrapped::*p_hook)(int), int p_what) { (p_object->*p_hook)(p_what); }
	template <typename R, typename... P, typename... A>
	static R ask(const Object *p_object, R (Wrapped::*p_hook)(P...) const, A &&...p_args) {
		return (p_object->*p_hook)(std::forward<A>(p_args)...);
	}
	static bool ask_set(Object *p_object, bool (Wrapped::*p_hook)(const StringName &, const Variant &),
			const StringName &p_name, const Variant &p_value) {
		return (p_object->*p_hook)(p_name, p_value);
	}
};

/// A registered class, or null.
ClassInfo *known_class(const StringName &p_name);
/// Whose classes are registered from now on.
void set_registering_for(godot::ClassDB::APIType p_api);
/// Forgets the classes that a module registered.
void forget_module_classes();

} // namespace engine
