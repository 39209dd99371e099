// The table of classes, and the bound methods themselves.
#include "core/engine_class.hpp"
#include "core/object_access.hpp"

#include <godot_cpp/classes/ref_counted.hpp>

#include <algorithm>
#include <mutex>

namespace engine {

namespace {

// Keeps the table of classes with their methods, properties, signals and constants, answers
// questions about it, and runs bound methods. ClassEntry and BuiltinList first note down what
// there is; start_engine then binds the built-in types and registers the classes, parents before
// children. add_class copies what the parent has gathered and runs the class's _bind_methods, from
// which bind and the add_ functions fill its ClassInfo. Questions start at a class and may go on
// through its parents. All of this shares the one table behind classes(), whose entries are reset
// but not freed, so pointers to them stay good.
struct Classes {
	// Taken by class_named and known_class around the map. It cannot be taken twice by one thread,
	// so neither may be called while it is held.
	std::mutex lock;
	// Also has names that have only been mentioned so far; known_class leaves those out.
	ByName<ClassInfo *> all;
	/// In the order of registration.
	std::vector<ClassInfo *> registered;
	/// The class whose `_bind_methods` is running.
	ClassInfo *binding = nullptr;
	// Stamped on each class that add_class registers, until set_registering_for changes it.
	ClassDB::APIType registering_for = ClassDB::API_CORE;
};
// Made on first use, so static constructors in other sources can already reach it, and not
// destroyed, so it is still there while other statics are torn down.
Classes &classes() {
	static Classes *const table = new Classes;
	return *table;
}

} // namespace

// Does not return null: a new name gets an empty, unregistered entry. Constants and signals can
// thus be listed before their class is added, and add_class leaves them in place.
ClassInfo *class_named(const StringName &p_name) {
	const std::lock_guard<std::mutex> guard(classes().lock);
	ClassInfo *&info = classes().all[p_name];
	if (!info) {
		info = new ClassInfo;
		info->name = p_name;
	}
	return info;
}

// Finds a class only once add_class has registered it; an entry made by class_named alone counts
// as unknown.
ClassInfo *known_class(const StringName &p_name) {
	const std::lock_guard<std::mutex> guard(classes().lock);
	const auto found = classes().all.find(p_name);
	return found != classes().all.end() && found->second->registered ? found->second : nullptr;
}

void set_registering_for(ClassDB::APIType p_api) { classes().registering_for = p_api; }

// Takes the classes of modules out of the table's use, so that the same names can be registered
// afresh.
void forget_module_classes() {
	std::vector<ClassInfo *> &registered = classes().registered;
	std::erase_if(registered, [](ClassInfo *p_class) {
		if (!p_class->is_from_module()) {
			return false;
		}
		// A class owns its bound methods, and resetting the entry would only lose the pointers to
		// them.
		for (MethodBind *method : p_class->methods) {
			delete method;
		}
		// Copied first because the reset clears it. The entry is emptied in place and not deleted,
		// since the map still points to it; with registered back to its initial value, known_class
		// no longer finds it.
		const StringName name = p_class->name;
		*p_class = ClassInfo();
		p_class->name = name;
		return true;
	});
}

// Gives the first match. The pointer leads into the list itself, so it holds only until the list
// next changes.
template <typename T>
static const T *named(const std::vector<T> &p_list, const StringName &p_name) {
	const auto found =
			std::find_if(p_list.begin(), p_list.end(), [&](const T &p_item) { return p_item.name == p_name; });
	return found == p_list.end() ? nullptr : &*found;
}

// Searches the nearest class first, so a method bound again in a child hides the one of its
// parent.
MethodBind *ClassInfo::find_method(const StringName &p_name) const {
	for (const ClassInfo *step = this; step; step = step->parent) {
		const auto found = step->method_by_name.find(p_name);
		if (found != step->method_by_name.end()) {
			return found->second;
		}
	}
	return nullptr;
}
const PropertyRecord *ClassInfo::find_property(const StringName &p_name) const {
	for (const ClassInfo *step = this; step; step = step->parent) {
		const auto found = step->property_by_name.find(p_name);
		if (found != step->property_by_name.end()) {
			// The map stores positions and not pointers, because the records move when the list
			// grows.
			return &step->properties[found->second];
		}
	}
	return nullptr;
}
const MethodInfo *ClassInfo::find_signal(const StringName &p_name) const {
	// The class's own signals come first, then the parent's by recursion, which ends at the root.
	const MethodInfo *found = named(signals, p_name);
	return found || !parent ? found : parent->find_signal(p_name);
}
const ConstantRecord *ClassInfo::find_constant(const StringName &p_name) const {
	const ConstantRecord *found = named(constants, p_name);
	return found || !parent ? found : parent->find_constant(p_name);
}

// Both methods must be bound before this is called: only their names are passed on, and
// ClassDB::add_property looks them up again. The type of the property is whatever the getter
// returns.
void add_property(const StringName &p_class, const char *p_property, const MethodBind *p_setter,
		const MethodBind *p_getter, PropertyHint p_hint, const char *p_hint_text, uint32_t p_usage) {
	PropertyInfo info = p_getter->get_return_info();
	info.name = p_property;
	// Without a hint, the one that came with the getter's return info stays, and p_hint_text is
	// ignored.
	if (p_hint != PROPERTY_HINT_NONE) {
		info.hint = p_hint;
		info.hint_string = p_hint_text;
	}
	info.usage = p_usage;
	ClassDB::add_property(p_class, info, p_setter->get_name(), p_getter->get_name());
}

} // namespace engine

namespace godot {

using engine::class_named;
using engine::ClassInfo;
using engine::ConstantRecord;
using engine::known_class;
using engine::PropertyRecord;

// Registration.

void ClassDB::add_class(const StringName &p_class, const StringName &p_parent, const internal::ClassHooks &p_hooks,
		Object *(*p_create)(), bool p_virtual, bool p_exposed) {
	ClassInfo &info = *class_named(p_class);
	// Checks come before the first change, so a refused class leaves its entry as it was.
	ERR_FAIL_COND_MSG(info.registered, "Class '" + String(p_class) + "' already exists.");
	// The root names itself as its parent and gets none. Any other class must come after its
	// parent.
	ClassInfo *parent = p_parent == p_class ? nullptr : known_class(p_parent);
	ERR_FAIL_COND_MSG(!parent && p_parent != p_class,
			"Attempt to register an extension class '" + String(p_class) + "' using non-existing parent class '" +
					String(p_parent) + "'.");
	info.parent = parent;
	// Set before bind_methods runs, so that lookups made from there already find the class.
	info.registered = true;
	info.exposed = p_exposed;
	info.is_virtual = p_virtual;
	info.api = engine::classes().registering_for;
	info.create = p_create;
	info.hooks = p_hooks;
	if (parent) {
		// These are copies, so what the parent gains later does not arrive here. They run from the
		// root down: for a grandchild of the root the chain has three entries, with the class
		// itself last.
		info.chain = parent->chain;
		info.notifications = parent->notifications;
		info.validations = parent->validations;
	}
	info.chain.push_back(&info);
	// A class without a hook of its own sees its parent's, which must not run twice.
	if (parent && p_hooks.notification != parent->hooks.notification) {
		info.notifications.push_back(p_hooks.notification);
	}
	if (parent && p_hooks.validate_property != parent->hooks.validate_property) {
		info.validations.push_back(p_hooks.validate_property);
	}
	engine::classes().registered.push_back(&info);
	// A class without a _bind_methods of its own has its parent's function here. Running it again
	// would bind the parent's methods a second time, to the child.
	if (parent && p_hooks.bind_methods == parent->hooks.bind_methods) {
		return;
	}
	// Kept and put back, so that a class registered from within another's _bind_methods does not
	// take the outer one's place for good.
	ClassInfo *before = engine::classes().binding;
	engine::classes().binding = &info;
	p_hooks.bind_methods();
	engine::classes().binding = before;
}

MethodBind *ClassDB::bind(MethodBind *p_bind, const MethodDefinition &p_definition,
		std::initializer_list<Variant> p_defaults, const StringName &p_class) {
	// Without a class name, the method goes to the class whose _bind_methods is running; outside
	// of one there is none, and the method is reported below.
	ClassInfo *info = p_class.is_empty() ? engine::classes().binding : class_named(p_class);
	if (info && info->is_from_module() && !p_bind->instance_class.is_empty()) {
		// A module's method goes to the class that declares it. The engine's own go to the class that lists them.
		info = class_named(p_bind->instance_class);
	}
	p_bind->name = p_definition.name;
	p_bind->argument_names = p_definition.args;
	p_bind->default_arguments = p_defaults;
	ERR_FAIL_NULL_V_MSG(info, p_bind, "Methods are bound in a class's _bind_methods.");
	// Replaces the declaring C++ class, used above, with the name of the class the method ends up
	// in.
	p_bind->instance_class = info->name;
	// A name can be taken once in each class, though a parent may have the same one. The second
	// method is deleted here, so after a null result the caller must not touch p_bind.
	if (!info->method_by_name.insert({p_definition.name, p_bind}).second) {
		delete p_bind;
		ERR_FAIL_V_MSG(nullptr,
				"Method '" + String(info->name) + "::" + String(p_definition.name) + "()' already registered.");
	}
	// From here on the class owns the method.
	info->methods.push_back(p_bind);
	return p_bind;
}

// Finds inherited methods too. An unknown class and an unknown method both give null.
MethodBind *ClassDB::get_method(const StringName &p_class, const StringName &p_method) {
	const ClassInfo *info = known_class(p_class);
	return info ? info->find_method(p_method) : nullptr;
}

void ClassDB::bind_integer_constant(const StringName &p_class_name, const StringName &p_enum_name,
		const StringName &p_constant_name, GDExtensionInt p_constant_value, bool p_is_bitfield) {
	// An enum goes by its own name inside its class: "SCDoor.Side" is "Side" there.
	const StringName enumeration = String(p_enum_name).get_slice(".", String(p_enum_name).get_slice_count(".") - 1);
	class_named(p_class_name)->constants.push_back({p_constant_name, enumeration, p_constant_value, p_is_bitfield});
}

void ClassDB::add_property(const StringName &p_class, const PropertyInfo &p_pinfo, const StringName &p_setter,
		const StringName &p_getter, int p_index) {
	ClassInfo &info = *class_named(p_class);
	// Looks at this class alone, so a child may have a property with the name of its parent's;
	// find_property then meets the child's first.
	ERR_FAIL_COND_MSG(info.property_by_name.count(p_pinfo.name),
			"Property '" + String(p_pinfo.name) + "' already exists in class '" + String(p_class) + "'.");
	PropertyRecord property = {p_pinfo, p_setter, p_getter, p_index};
	// Searches the parents as well, so a property can use inherited accessors. They must be bound
	// by now. An empty name means that there is none.
	property.set = p_setter.is_empty() ? nullptr : info.find_method(p_setter);
	property.get = p_getter.is_empty() ? nullptr : info.find_method(p_getter);
	ERR_FAIL_COND_MSG(!p_setter.is_empty() && !property.set,
			"Setter method '" + String(p_class) + "::" + String(p_setter) + "()' not found for property '" +
					String(p_pinfo.name) + "'.");
	ERR_FAIL_COND_MSG(!p_getter.is_empty() && !property.get,
			"Getter method '" + String(p_class) + "::" + String(p_getter) + "()' not found for property '" +
					String(p_pinfo.name) + "'.");
	// The size before the push is the position the record is about to take: 0 for the first one.
	info.property_by_name[p_pinfo.name] = (int)info.properties.size();
	info.properties.push_back(property);
}

// A group is an entry in the same list as the properties, with its prefix as the hint string, so
// the order of the calls decides what follows it. It is not entered in property_by_name, so
// find_property does not see it.
void ClassDB::add_property_group(const StringName &p_class, const String &p_name, const String &p_prefix) {
	class_named(p_class)->properties.push_back(
			{PropertyInfo(Variant::NIL, p_name, PROPERTY_HINT_NONE, p_prefix, PROPERTY_USAGE_GROUP)});
}
void ClassDB::add_property_subgroup(const StringName &p_class, const String &p_name, const String &p_prefix) {
	class_named(p_class)->properties.push_back(
			{PropertyInfo(Variant::NIL, p_name, PROPERTY_HINT_NONE, p_prefix, PROPERTY_USAGE_SUBGROUP)});
}
void ClassDB::add_signal(const StringName &p_class, const MethodInfo &p_signal) {
	class_named(p_class)->signals.push_back(p_signal);
}
void ClassDB::add_virtual_method(
		const StringName &p_class, const MethodInfo &p_method, const Vector<StringName> &p_arg_names) {
	MethodInfo method = p_method;
	// Names only as many arguments as both lists have: two names for three arguments leave the
	// third as it was.
	for (int64_t i = 0; i < p_arg_names.size() && i < (int64_t)method.arguments.size(); i++) {
		method.arguments[i].name = p_arg_names[i];
	}
	class_named(p_class)->virtual_methods.push_back(method);
}
void ClassDB::bind_virtual_method(const StringName &p_class, const StringName &p_method) {
	class_named(p_class)->overridden_virtuals.push_back(p_method);
}

// Turns a C++ name into the script form: "godot::Node::ProcessMode" becomes "Node.ProcessMode".
StringName internal::enum_class_name(const char *p_qualified) {
	return String(p_qualified).trim_prefix("godot::").replace("::", ".");
}

// Questions.

PackedStringArray ClassDB::get_class_list() {
	PackedStringArray names;
	// Goes in the order of registration, so a parent is listed before its children.
	for (const ClassInfo *info : engine::classes().registered) {
		if (info->exposed) {
			names.push_back(info->name);
		}
	}
	return names;
}
PackedStringArray ClassDB::get_inheriters_from_class(const StringName &p_class) {
	PackedStringArray names;
	for (const ClassInfo *info : engine::classes().registered) {
		// The comparison of names keeps the class out of its own list.
		if (info->exposed && info->name != p_class && is_parent_class(info->name, p_class)) {
			names.push_back(info->name);
		}
	}
	return names;
}
StringName ClassDB::get_parent_class(const StringName &p_class) {
	const ClassInfo *info = known_class(p_class);
	// The root and an unknown class both give an empty name.
	return info && info->parent ? info->parent->name : StringName();
}
bool ClassDB::class_exists(const StringName &p_class) { return known_class(p_class) != nullptr; }
bool ClassDB::is_parent_class(const StringName &p_class, const StringName &p_inherits) {
	const ClassInfo *info = known_class(p_class);
	const ClassInfo *wanted = known_class(p_inherits);
	return info && wanted && info->derives_from(wanted);
}
ClassDB::APIType ClassDB::class_get_api_type(const StringName &p_class) {
	const ClassInfo *info = known_class(p_class);
	// An unknown class is an error here, unlike in most of the other questions, which answer with
	// something empty.
	ERR_FAIL_NULL_V_MSG(info, API_NONE, "Cannot get class '" + String(p_class) + "'.");
	return info->api;
}
bool ClassDB::can_instantiate(const StringName &p_class) {
	const ClassInfo *info = known_class(p_class);
	// Takes both a function that makes the object and a class not marked as virtual.
	return info && info->create && !info->is_virtual;
}
Variant ClassDB::instantiate(const StringName &p_class) {
	const ClassInfo *info = known_class(p_class);
	ERR_FAIL_NULL_V_MSG(info, Variant(), "Cannot get class '" + String(p_class) + "'.");
	ERR_FAIL_COND_V_MSG(!can_instantiate(p_class), Variant(),
			"Class '" + String(p_class) + "' or its base class cannot be instantiated.");
	// A RefCounted object lives as long as something holds it; any other object is the caller's to
	// free.
	return Variant(static_cast<const Object *>(info->create()));
}
bool ClassDB::is_class_enabled(const StringName &p_class) { return class_exists(p_class); }

/// The class itself, or with it all its parents, nearest first.
template <typename F>
static void visit(const StringName &p_class, bool p_no_inheritance, F &&p_visit) {
	// For an unknown class nothing is visited, so the lists built on this come out empty.
	const ClassInfo *info = known_class(p_class);
	if (info && p_no_inheritance) {
		p_visit(*info);
	} else if (info) {
		info->climb(p_visit);
	}
}

bool ClassDB::class_has_signal(const StringName &p_class, const StringName &p_signal) {
	const ClassInfo *info = known_class(p_class);
	return info && info->find_signal(p_signal);
}
Dictionary ClassDB::class_get_signal(const StringName &p_class, const StringName &p_signal) {
	const ClassInfo *info = known_class(p_class);
	const MethodInfo *signal = info ? info->find_signal(p_signal) : nullptr;
	return signal ? Dictionary(*signal) : Dictionary();
}
TypedArray<Dictionary> ClassDB::class_get_signal_list(const StringName &p_class, bool p_no_inheritance) {
	TypedArray<Dictionary> list;
	visit(p_class, p_no_inheritance, [&](const ClassInfo &p_info) {
		for (const MethodInfo &signal : p_info.signals) {
			list.push_back(Dictionary(signal));
		}
	});
	return list;
}
TypedArray<Dictionary> ClassDB::class_get_property_list(const StringName &p_class, bool p_no_inheritance) {
	TypedArray<Dictionary> list;
	visit(p_class, p_no_inheritance, [&](const ClassInfo &p_info) {
		// Groups and subgroups stand in this list too, so they come out between the properties
		// they divide.
		for (const PropertyRecord &property : p_info.properties) {
			list.push_back(Dictionary(property.info));
		}
	});
	return list;
}
StringName ClassDB::class_get_property_getter(const StringName &p_class, const StringName &p_property) {
	const ClassInfo *info = known_class(p_class);
	const PropertyRecord *property = info ? info->find_property(p_property) : nullptr;
	// Empty when the property is unknown and also when it was registered without a getter.
	return property ? property->getter : StringName();
}
StringName ClassDB::class_get_property_setter(const StringName &p_class, const StringName &p_property) {
	const ClassInfo *info = known_class(p_class);
	const PropertyRecord *property = info ? info->find_property(p_property) : nullptr;
	return property ? property->setter : StringName();
}
Variant ClassDB::class_get_property(Object *p_object, const StringName &p_property) {
	ERR_FAIL_NULL_V(p_object, Variant());
	return p_object->get(p_property);
}
Error ClassDB::class_set_property(Object *p_object, const StringName &p_property, const Variant &p_value) {
	ERR_FAIL_NULL_V(p_object, ERR_INVALID_PARAMETER);
	// Tells a caller whether the object took the value, which a plain set would not report.
	return engine::ObjectAccess::set(p_object, p_property, p_value) ? OK : ERR_UNAVAILABLE;
}

// Reads the defaults off a sample object, made at the first question about a class and not again;
// later answers come from info->defaults. A class that cannot be created has none to give.
Variant ClassDB::class_get_property_default_value(const StringName &p_class, const StringName &p_property) {
	ClassInfo *info = known_class(p_class);
	if (!info || !info->create) {
		return Variant();
	}
	if (!info->knows_defaults) {
		// Set before the sample is made. If its constructor or a getter asks for a default of the
		// same class, it gets what is known so far instead of starting another sample, and so on
		// without end.
		info->knows_defaults = true;
		// Holds the reference that keeps a RefCounted sample alive while it is read.
		const Variant held = static_cast<const Object *>(info->create());
		Object *sample = held;
		// Inherited properties are read off this sample too, because the constructor of a child
		// may set them differently from its parent.
		info->climb([&](const ClassInfo &p_step) {
			for (const PropertyRecord &property : p_step.properties) {
				// The others may have no value outside of the tree.
				if (property.get && property.info.usage & (PROPERTY_USAGE_STORAGE | PROPERTY_USAGE_EDITOR)) {
					info->defaults[property.info.name] = sample->get(property.info.name);
				}
			}
		});
		// A RefCounted sample goes away with held. Any other object has no count and would stay in
		// memory if it were not deleted here.
		if (!Object::cast_to<RefCounted>(sample)) {
			memdelete(sample);
		}
	}
	const auto found = info->defaults.find(p_property);
	// An empty result may also mean that the property has no getter, or is neither stored nor
	// shown in the editor.
	return found == info->defaults.end() ? Variant() : found->second;
}

bool ClassDB::class_has_method(const StringName &p_class, const StringName &p_method, bool p_no_inheritance) {
	bool found = false;
	// visit does not stop early, so the answers of the classes are joined with "or". Virtual
	// methods are kept in a list of their own and do not count.
	visit(p_class, p_no_inheritance,
			[&](const ClassInfo &p_info) { found |= p_info.method_by_name.count(p_method) > 0; });
	return found;
}
int32_t ClassDB::class_get_method_argument_count(
		const StringName &p_class, const StringName &p_method, bool p_no_inheritance) {
	const MethodBind *method = get_method(p_class, p_method);
	// A result of 0 can mean a method without arguments or no such method; class_has_method tells
	// them apart.
	return method ? method->get_argument_count() : 0;
}

// Brings a bound method into the form that virtual methods already have, so class_get_method_list
// can mix the two. The return converts the MethodInfo to a Dictionary.
static Dictionary describe(const MethodBind &p_method) {
	MethodInfo info{p_method.get_name()};
	info.flags = p_method.get_hint_flags();
	info.return_val = p_method.get_return_info();
	for (int i = 0; i < p_method.get_argument_count(); i++) {
		info.arguments.push_back(p_method.get_argument_info(i));
	}
	info.default_arguments = p_method.get_default_arguments();
	return info;
}
TypedArray<Dictionary> ClassDB::class_get_method_list(const StringName &p_class, bool p_no_inheritance) {
	TypedArray<Dictionary> list;
	visit(p_class, p_no_inheritance, [&](const ClassInfo &p_info) {
		// For each class visited, the virtual methods come before the bound ones.
		for (const MethodInfo &method : p_info.virtual_methods) {
			list.push_back(Dictionary(method));
		}
		for (const MethodBind *method : p_info.methods) {
			list.push_back(describe(*method));
		}
	});
	return list;
}

PackedStringArray ClassDB::class_get_integer_constant_list(const StringName &p_class, bool p_no_inheritance) {
	PackedStringArray names;
	visit(p_class, p_no_inheritance, [&](const ClassInfo &p_info) {
		for (const ConstantRecord &constant : p_info.constants) {
			names.push_back(constant.name);
		}
	});
	return names;
}
bool ClassDB::class_has_integer_constant(const StringName &p_class, const StringName &p_name) {
	const ClassInfo *info = known_class(p_class);
	return info && info->find_constant(p_name);
}
int64_t ClassDB::class_get_integer_constant(const StringName &p_class, const StringName &p_name) {
	const ClassInfo *info = known_class(p_class);
	const ConstantRecord *constant = info ? info->find_constant(p_name) : nullptr;
	// A constant may itself be 0, so class_has_integer_constant is the way to tell a missing one.
	return constant ? constant->value : 0;
}
bool ClassDB::class_has_enum(const StringName &p_class, const StringName &p_name, bool p_no_inheritance) {
	return class_get_enum_list(p_class, p_no_inheritance).has(p_name);
}
PackedStringArray ClassDB::class_get_enum_list(const StringName &p_class, bool p_no_inheritance) {
	PackedStringArray names;
	visit(p_class, p_no_inheritance, [&](const ClassInfo &p_info) {
		for (const ConstantRecord &constant : p_info.constants) {
			// Enums have no list of their own and are gathered from the constants. Three constants
			// of the enum "Side" give the name once, and constants outside of an enum give none.
			if (!constant.enumeration.is_empty() && !names.has(constant.enumeration)) {
				names.push_back(constant.enumeration);
			}
		}
	});
	return names;
}
PackedStringArray ClassDB::class_get_enum_constants(
		const StringName &p_class, const StringName &p_enum, bool p_no_inheritance) {
	PackedStringArray names;
	visit(p_class, p_no_inheritance, [&](const ClassInfo &p_info) {
		for (const ConstantRecord &constant : p_info.constants) {
			if (constant.enumeration == p_enum) {
				names.push_back(constant.name);
			}
		}
	});
	return names;
}
StringName ClassDB::class_get_integer_constant_enum(
		const StringName &p_class, const StringName &p_name, bool p_no_inheritance) {
	const ClassInfo *info = known_class(p_class);
	const ConstantRecord *constant = info ? info->find_constant(p_name) : nullptr;
	return constant ? constant->enumeration : StringName();
}

Variant ClassDB::call_static_with(
		const StringName &p_class, const StringName &p_method, const Variant *p_values, int p_count) {
	const MethodBind *method = get_method(p_class, p_method);
	// The method must be static because it is called below without an instance.
	ERR_FAIL_COND_V_MSG(!method || !method->is_static(), Variant(),
			"Static method '" + String(p_class) + "::" + String(p_method) + "()' not found.");
	// MethodBind::call wants an array of pointers, so the values, which lie side by side, are
	// pointed to and not copied.
	std::vector<GDExtensionConstVariantPtr> args(p_count);
	for (int i = 0; i < p_count; i++) {
		args[i] = p_values + i;
	}
	GDExtensionCallError error;
	return method->call(nullptr, args.data(), p_count, error);
}

// Bound methods.

MethodDefinition::~MethodDefinition() = default;
MethodDefinition internal::define_method(const StringName &p_name, std::initializer_list<StringName> p_args) {
	MethodDefinition definition(p_name);
	definition.args = p_args;
	return definition;
}

MethodBind *internal::new_bind(
		const MethodSignature &p_signature, MethodPointer p_method, uint32_t p_flags, ClassName p_class) {
	return new MethodBind(p_signature, p_method, p_flags, p_class);
}
// Keeps a pointer to p_signature, which therefore has to outlive the method. A signature without
// describe_return belongs to a method that returns nothing.
MethodBind::MethodBind(const internal::MethodSignature &p_signature, internal::MethodPointer p_method, uint32_t p_flags,
		internal::ClassName p_class) :
		instance_class(p_class ? p_class() : StringName()),
		flags(p_flags), returns(p_signature.describe_return), method(p_method), signature(&p_signature) {
	// The list of functions ends with a null entry, and each one before it describes one argument.
	for (auto describe = p_signature.describe_arguments; *describe; describe++) {
		argument_infos.push_back((*describe)());
	}
	if (returns) {
		return_info = p_signature.describe_return();
	}
}
// Sets no signature, which is how call recognizes a method that takes any number of arguments.
MethodBind::MethodBind(internal::VarargMethod p_method, const MethodInfo &p_info) :
		argument_infos(p_info.arguments), return_info(p_info.return_val),
		flags(METHOD_FLAG_NORMAL | METHOD_FLAG_VARARG), returns(true), method(p_method) {}
MethodBind::~MethodBind() = default;

PropertyInfo MethodBind::get_argument_info(int p_argument) const {
	PropertyInfo info = argument_infos[p_argument];
	// Names can be fewer than the arguments: with one name for three of them, the last is called
	// "arg2". The index itself is not checked, so it must be within the argument list.
	info.name = p_argument < (int)argument_names.size() ? argument_names[p_argument]
														: StringName("arg" + String::num_int64(p_argument));
	return info;
}

// Checks the number of arguments, fills in defaults, and hands the signature an array with one
// pointer for each parameter, so that it need not know how many were given.
Variant MethodBind::call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstVariantPtr *p_args,
		GDExtensionInt p_argument_count, GDExtensionCallError &r_error) const {
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	// A method with variable arguments gets them as they came, with no count checked and no
	// defaults added, and sets r_error itself.
	if (!signature) {
		const Variant **args = const_cast<const Variant **>(reinterpret_cast<const Variant *const *>(p_args));
		internal::AnyClass *instance = static_cast<internal::AnyClass *>(p_instance);
		return (instance->*method.as<internal::VarargMethod>())(args, p_argument_count, r_error);
	}
	const int expected = (int)argument_infos.size();
	const int given = (int)p_argument_count;
	const int defaults = (int)default_arguments.size();
	if (given > expected) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, expected};
		return Variant();
	}
	// Only the last parameters can have defaults. With 3 parameters and 1 default, 2 arguments are
	// enough, and a call with 1 reports that 2 are needed.
	if (given < expected - defaults) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, expected - defaults};
		return Variant();
	}
	if (!p_instance && !is_static()) {
		r_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
		return Variant();
	}
	// The pointers lie in an array of fixed size, so a method with more parameters than this is
	// not called.
	constexpr int MOST = 16;
	const Variant *args[MOST];
	ERR_FAIL_COND_V(expected > MOST, Variant());
	for (int i = 0; i < expected; i++) {
		// Defaults line up with the end of the parameters. With 3 parameters, 2 defaults and 1
		// argument given, parameter 1 takes default 2 - (3 - 1) = 0 and parameter 2 takes default
		// 1. The count check above keeps this index from going below 0.
		args[i] = i < given ? static_cast<const Variant *>(p_args[i]) : &default_arguments[defaults - (expected - i)];
		const Variant::Type wanted = argument_infos[i].type;
		if (args[i]->get_type() != wanted && !Variant::can_convert_strict(args[i]->get_type(), wanted)) {
			r_error = {GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, wanted};
		}
	}
	return signature->call(method, p_instance, args);
}

// What a type or a property looks like.

PropertyInfo::PropertyInfo(Variant::Type p_type, const StringName &p_name, PropertyHint p_hint,
		const String &p_hint_string, uint32_t p_usage, const StringName &p_class_name) :
		type(p_type),
		name(p_name), class_name(p_hint == PROPERTY_HINT_RESOURCE_TYPE ? StringName(p_hint_string) : p_class_name),
		hint(p_hint), hint_string(p_hint_string), usage(p_usage) {}
PropertyInfo::PropertyInfo(const PropertyInfo &p_other) = default;
PropertyInfo::PropertyInfo(PropertyInfo &&p_other) noexcept = default;
PropertyInfo &PropertyInfo::operator=(const PropertyInfo &p_other) = default;
PropertyInfo &PropertyInfo::operator=(PropertyInfo &&p_other) noexcept = default;
PropertyInfo::~PropertyInfo() = default;

PropertyInfo internal::value_info(Variant::Type p_type) { return PropertyInfo(p_type, StringName()); }
// An enum value is a plain integer to Variant, and the flag marks class_name as the name of an
// enum or bitfield. The hint has to stay PROPERTY_HINT_NONE: with PROPERTY_HINT_RESOURCE_TYPE the
// constructor would take class_name from the hint string instead.
PropertyInfo internal::enum_info(const StringName &p_enum, bool p_is_bitfield) {
	const uint32_t flag = p_is_bitfield ? PROPERTY_USAGE_CLASS_IS_BITFIELD : PROPERTY_USAGE_CLASS_IS_ENUM;
	return PropertyInfo(
			Variant::INT, StringName(), PROPERTY_HINT_NONE, String(), PROPERTY_USAGE_DEFAULT | flag, p_enum);
}

// Descriptions as scripts get them.

PropertyInfo::operator Dictionary() const {
	Dictionary described;
	described["name"] = String(name);
	described["class_name"] = class_name;
	described["type"] = type;
	described["hint"] = hint;
	described["hint_string"] = hint_string;
	described["usage"] = usage;
	return described;
}
// Reads the keys that the conversion to Dictionary writes. A missing key gets a default, so a name
// and a type are enough.
PropertyInfo PropertyInfo::from_dict(const Dictionary &p_dict) {
	PropertyInfo info;
	info.name = p_dict.get("name", StringName());
	info.class_name = p_dict.get("class_name", StringName());
	info.type = (Variant::Type)p_dict.get("type", Variant::NIL).operator int64_t();
	info.hint = p_dict.get("hint", PROPERTY_HINT_NONE);
	info.hint_string = p_dict.get("hint_string", String());
	info.usage = p_dict.get("usage", PROPERTY_USAGE_DEFAULT);
	return info;
}
MethodInfo::operator Dictionary() const {
	Dictionary described;
	described["name"] = String(name);
	Array described_arguments;
	// Arguments are described as dictionaries inside the dictionary, in the same form as
	// properties.
	for (const PropertyInfo &argument : arguments) {
		described_arguments.push_back(Dictionary(argument));
	}
	described["args"] = described_arguments;
	Array defaults;
	for (const Variant &value : default_arguments) {
		defaults.push_back(value);
	}
	described["default_args"] = defaults;
	described["flags"] = flags;
	described["id"] = id;
	described["return"] = Dictionary(return_val);
	return described;
}

} // namespace godot

// Start.

namespace engine {

namespace {

// A class noted down but not yet registered.
struct Listed {
	StringName name;
	// A function and not a name, so the parent is asked for only when start_engine runs.
	const StringName &(*parent)();
	void (*enter)();
};
struct Lists {
	std::vector<Listed> classes;
	std::vector<void (*)()> builtins;
};
// The entries arrive before start_engine runs and in no set order, so the lists are made by
// whichever asks first.
Lists &lists() {
	static Lists *const all = new Lists;
	return *all;
}

/// The root has no parent to name, so it is registered by hand.
struct Root : Object {
	static const StringName &get_parent_class_static() { return get_class_static(); }
	static godot::internal::ClassHooks hooks() { return _get_hooks(); }
	typedef Object parent_type;
};

} // namespace

// Only notes the class down. Registering has to wait, since the parent may not have been noted
// yet.
ClassEntry::ClassEntry(const char *p_class, const StringName &(*p_parent)(), void (*p_register)()) {
	lists().classes.push_back({p_class, p_parent, p_register});
}
BuiltinList::BuiltinList(void (*p_bind)()) { lists().builtins.push_back(p_bind); }

void start_engine() {
	static bool started = false;
	if (started) {
		return;
	}
	// Set before any work, so a call made during the start returns at once.
	started = true;
	for (void (*bind)() : lists().builtins) {
		bind();
	}
	// Has to come before the loop, as a class there waits until its parent is known, and the first
	// ones wait for the root.
	godot::ClassDB::register_root(Root::hooks(), []() -> Object * { return memnew(Object); });
	// Sources are linked in any order: whoever's parent is there goes next.
	std::vector<Listed> waiting = lists().classes;
	// Each pass registers the classes whose parent is known by then. Noted down as grandchild,
	// child, parent, three classes take three passes; in the opposite order one is enough.
	while (!waiting.empty()) {
		const size_t before = waiting.size();
		// Works on a copy, so lists() keeps its entries.
		std::erase_if(waiting, [](const Listed &p_class) {
			if (!known_class(p_class.parent())) {
				return false;
			}
			p_class.enter();
			return true;
		});
		// A pass that registers nothing would repeat forever. It means that a parent was not noted
		// down, or that classes name each other as parents.
		CRASH_COND(waiting.size() == before);
	}
}

} // namespace engine

// Passing the same name twice is what tells add_class that this class has no parent.
void godot::ClassDB::register_root(const internal::ClassHooks &p_hooks, Object *(*p_create)()) {
	const StringName &name = Object::get_class_static();
	add_class(name, name, p_hooks, p_create, false, true);
}
