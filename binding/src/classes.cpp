// Objects and classes between the two sides: how the engine's objects are met, and how a module's classes are made known.
#include <godot_cpp/classes/editor_plugin_registration.hpp>
#include <godot_cpp/core/call.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/known_classes.hpp>
#include <godot_cpp/godot.hpp>

#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

namespace godot {
namespace internal {

static GDExtensionClassLibraryPtr library = nullptr;

// ---- Objects ----

/// An object of a class without a header here is met as its nearest parent that has one.
static void *meet(void *, void *p_object) {
	static std::mutex lock;
	static std::map<StringName, Meet> ways;
	StringName name;
	object_get_class_name(p_object, library, &name);
	const std::lock_guard guard(lock);
	Meet &way = ways[name];
	for (const KnownClass *known = known_classes; !way; known++) {
		if (object_cast_to(p_object, classdb_get_class_tag(&known->name()))) {
			way = known->meet;
		}
	}
	return way(p_object);
}
static void part(void *, void *, void *p_wrapped) { delete static_cast<Wrapped *>(p_wrapped); }
static const GDExtensionInstanceBindingCallbacks binding_callbacks = {&meet, &part, nullptr};

/// The one that loads the library.
static const std::thread::id main_thread = std::this_thread::get_id();

/// Objects by their ids, so that one which was met before is found without the engine, which takes a lock for it.
///
/// Each id has one place, and the engine numbers its objects so that few that live at a time share one; those take turns.
/// Only the main thread notes objects. Any other may look, which is why it reads the id twice.
class Acquaintances {
	struct Place {
		std::atomic<uint64_t> id;
		std::atomic<Wrapped *> object;
	};
	static constexpr size_t COUNT = 1 << 15;
	Place places[COUNT];

public:
	Wrapped *find(uint64_t p_id) const {
		const Place &place = places[p_id % COUNT];
		if (place.id.load(std::memory_order_acquire) != p_id) {
			return nullptr;
		}
		Wrapped *object = place.object.load(std::memory_order_acquire);
		return place.id.load(std::memory_order_relaxed) == p_id ? object : nullptr;
	}
	void note(Wrapped *p_object) {
		if (std::this_thread::get_id() == main_thread) {
			Place &place = places[p_object->_id % COUNT];
			place.id.store(0, std::memory_order_relaxed);
			place.object.store(p_object, std::memory_order_release);
			place.id.store(p_object->_id, std::memory_order_release);
		}
	}
	void forget(uint64_t p_id) {
		std::atomic<uint64_t> &id = places[p_id % COUNT].id;
		if (id.load(std::memory_order_relaxed) == p_id) {
			id.store(0, std::memory_order_relaxed);
		}
	}
};
static constinit Acquaintances acquaintances;

/// The object with this id, which `p_find` gives when it wasn't met lately.
template <typename F>
static Object *met(uint64_t p_id, const F &p_find) {
	Wrapped *object = p_id ? acquaintances.find(p_id) : nullptr;
	if (!object) {
		const GDExtensionObjectPtr found = p_find();
		if (!found) {
			return nullptr;
		}
		object = static_cast<Wrapped *>(object_get_instance_binding(found, library, &binding_callbacks));
		acquaintances.note(object);
	}
	return static_cast<Object *>(object);
}
Object *met(GDExtensionObjectPtr p_object) {
	return p_object ? met(object_get_instance_id(p_object), [=] { return p_object; }) : nullptr;
}

Owner Owner::make(const StringName &p_class) { return {classdb_construct_object2(&p_class), true}; }

void complete(Wrapped *p_made, const StringName *p_own_class, bool p_notify) {
	if (p_own_class) {
		object_set_instance(p_made->_owner, p_own_class->_native_ptr(), p_made);
	}
	if (p_notify) {
		static_cast<Object *>(p_made)->notification(Object::NOTIFICATION_POSTINITIALIZE);
	}
}
void destroy(Wrapped *p_object) {
	if (p_object) {
		object_destroy(p_object->_owner);
	}
}

GDExtensionClassCallVirtual Virtuals::find(const StringName &p_name, uint32_t p_hash) const {
	for (const Entry &entry : entries) {
		if (entry.name == p_name && entry.hash == p_hash) {
			return entry.call;
		}
	}
	return nullptr;
}

// ---- The hooks of a module's classes ----
//
// The engine calls each once, with an object of the last class. Notifications and what is said about a property go
// through all classes from the first one on; any other question is for the last class that has an answer.

/// What the last class answers that has the hook; nothing when none has it.
template <typename R, typename... P, typename... A>
static R ask(void *p_of, R (*ClassHooks::*p_hook)(Wrapped *, P...), A &&...p_args) {
	Wrapped *of = static_cast<Wrapped *>(p_of);
	const ClassInfo &info = of->_get_class_info();
	for (int i = info.depth; i >= 0; i--) {
		if (const auto hook = info.line[i]->hooks->*p_hook) {
			return hook(of, std::forward<A>(p_args)...);
		}
	}
	return R();
}

template <typename T>
static T &at(void *p_address) {
	return *static_cast<T *>(p_address);
}
template <typename T>
static const T &at(const void *p_address) {
	return *static_cast<const T *>(p_address);
}

static GDExtensionBool set_property(void *p_of, const void *p_name, const void *p_value) {
	return ask(p_of, &ClassHooks::set, at<StringName>(p_name), at<Variant>(p_value));
}
static GDExtensionBool get_property(void *p_of, const void *p_name, void *r_value) {
	return ask(p_of, &ClassHooks::get, at<StringName>(p_name), at<Variant>(r_value));
}
static GDExtensionBool property_can_revert(void *p_of, const void *p_name) {
	return ask(p_of, &ClassHooks::property_can_revert, at<StringName>(p_name));
}
static GDExtensionBool property_get_revert(void *p_of, const void *p_name, void *r_value) {
	return ask(p_of, &ClassHooks::property_get_revert, at<StringName>(p_name), at<Variant>(r_value));
}
static void to_string(void *p_of, GDExtensionBool *r_is_valid, void *r_text) {
	*r_is_valid = ask(p_of, &ClassHooks::to_string, at<String>(r_text));
}
static void notify(void *p_of, int32_t p_what, GDExtensionBool p_reversed) {
	Wrapped *of = static_cast<Wrapped *>(p_of);
	const ClassInfo &info = of->_get_class_info();
	for (int i = 0; i <= info.depth; i++) {
		const auto hook = info.line[p_reversed ? info.depth - i : i]->hooks->notification;
		if (hook) {
			hook(of, p_what);
		}
	}
}

static GDExtensionPropertyInfo as_told(const PropertyInfo &p_info) {
	return {(GDExtensionVariantType)p_info.type, p_info.name._native_ptr(), p_info.class_name._native_ptr(),
			p_info.hint, p_info.hint_string._native_ptr(), p_info.usage};
}
static GDExtensionBool validate_property(void *p_of, GDExtensionPropertyInfo *r_told) {
	Wrapped *of = static_cast<Wrapped *>(p_of);
	PropertyInfo info;
	info.type = (Variant::Type)r_told->type;
	info.name = at<StringName>(r_told->name);
	info.class_name = at<StringName>(r_told->class_name);
	info.hint = r_told->hint;
	info.hint_string = at<String>(r_told->hint_string);
	info.usage = r_told->usage;
	const ClassInfo &classes = of->_get_class_info();
	for (int i = 0; i <= classes.depth; i++) {
		if (classes.line[i]->hooks->validate_property) {
			classes.line[i]->hooks->validate_property(of, info);
		}
	}
	r_told->type = (GDExtensionVariantType)info.type;
	r_told->hint = info.hint;
	r_told->usage = info.usage;
	at<StringName>(r_told->name) = info.name;
	at<StringName>(r_told->class_name) = info.class_name;
	at<String>(r_told->hint_string) = info.hint_string;
	return true;
}

/// What the engine is told points at what is kept beside it. In front of the first entry stands one that leads back here.
struct ToldList {
	std::vector<PropertyInfo> infos;
	std::vector<GDExtensionPropertyInfo> told;
};

const GDExtensionPropertyInfo *hand_over(const List<PropertyInfo> &p_list, uint32_t *r_count) {
	ToldList *list = new ToldList{{p_list.begin(), p_list.end()}, {}};
	list->told.resize(1);
	list->told[0].name = list;
	for (const PropertyInfo &info : list->infos) {
		list->told.push_back(as_told(info));
	}
	*r_count = (uint32_t)list->infos.size();
	return &list->told[0] + 1;
}
static void take_back(void *, const GDExtensionPropertyInfo *p_told, uint32_t) {
	if (p_told) {
		ToldList *list = static_cast<ToldList *>((p_told - 1)->name);
		delete list;
	}
}

// ---- The module's classes ----

/// In the order in which they came. The engine holds on to each.
static std::list<OwnClass> own_classes;
/// The one that is being initialized.
static GDExtensionInitializationLevel level;

static GDExtensionObjectPtr create_instance(void *p_class, GDExtensionBool p_notify) {
	return static_cast<OwnClass *>(p_class)->create(p_notify)->_owner;
}
/// The engine would let go of the C++ object later, when the object's id is no longer valid.
static void free_instance(void *, void *p_instance) {
	object_free_instance_binding(static_cast<Wrapped *>(p_instance)->_owner, library);
}
static GDExtensionClassCallVirtual get_virtual(void *p_class, const void *p_name, uint32_t p_hash) {
	return static_cast<OwnClass *>(p_class)->virtuals.find(at<StringName>(p_name), p_hash);
}

} // namespace internal

using namespace internal;

Wrapped::Wrapped(Owner p_owner) : _owner(p_owner.object), _id(object_get_instance_id(_owner)) {
	if (p_owner.is_new) {
		object_set_instance_binding(_owner, library, this, &binding_callbacks);
	}
}
Wrapped::~Wrapped() { acquaintances.forget(_id); }

Object *ObjectDB::get_instance(uint64_t p_object_id) {
	return p_object_id ? met(p_object_id, [=] { return object_get_instance_from_id(p_object_id); }) : nullptr;
}

void ClassDB::add_class(OwnClass &&p_class, const StringName &p_parent) {
	OwnClass &own = own_classes.emplace_back(std::move(p_class));
	own.level = internal::level;
	GDExtensionClassCreationInfo5 told = {};
	told.is_virtual = own.is_virtual;
	told.is_exposed = own.is_exposed;
	told.set_func = &set_property;
	told.get_func = &get_property;
	// The engine asks each class of a chain for its own list.
	told.get_property_list_func = own.hooks.get_property_list;
	told.free_property_list_func = &take_back;
	told.property_can_revert_func = &internal::property_can_revert;
	told.property_get_revert_func = &internal::property_get_revert;
	told.validate_property_func = &validate_property;
	told.notification_func = &notify;
	told.to_string_func = &internal::to_string;
	told.create_instance_func = &create_instance;
	told.free_instance_func = &free_instance;
	told.get_virtual_func = &get_virtual;
	told.class_userdata = &own;
	classdb_register_extension_class5(library, &own.name, &p_parent, &told);
}

MethodBind *ClassDB::bind(MethodBind *p_bind, const MethodDefinition &p_definition,
		std::initializer_list<Variant> p_defaults, const StringName &p_class) {
	// A function is bound where the caller says, a method in the class that declares it, which is the one that is
	// being registered when it comes from a template.
	OwnClass *own = &own_classes.back();
	const StringName &wanted = p_bind->declared_in ? p_bind->declared_in() : p_class;
	for (OwnClass &each : own_classes) {
		own = each.name == wanted ? &each : own;
	}
	own->methods.emplace_back(p_bind);
	p_bind->name = p_definition.name;
	p_bind->defaults = p_defaults;

	std::vector<GDExtensionPropertyInfo> arguments;
	for (size_t i = 0; i < p_bind->arguments.size(); i++) {
		p_bind->arguments[i].name = i < p_definition.args.size() ? p_definition.args[i] : StringName();
		arguments.push_back(as_told(p_bind->arguments[i]));
	}
	std::vector<GDExtensionClassMethodArgumentMetadata> plain(arguments.size());
	std::vector<GDExtensionVariantPtr> defaults;
	for (Variant &value : p_bind->defaults) {
		defaults.push_back(&value);
	}
	const bool returns = p_bind->signature.describe_return;
	const PropertyInfo result = returns ? p_bind->signature.describe_return() : PropertyInfo();
	GDExtensionPropertyInfo told_result = as_told(result);

	GDExtensionClassMethodInfo told = {};
	told.name = p_bind->name._native_ptr();
	told.method_userdata = p_bind;
	told.call_func = &MethodBind::call_bound;
	told.ptrcall_func = &MethodBind::call_plainly;
	told.method_flags = p_bind->flags;
	told.has_return_value = returns;
	told.return_value_info = &told_result;
	told.argument_count = (uint32_t)arguments.size();
	told.arguments_info = arguments.data();
	told.arguments_metadata = plain.data();
	told.default_argument_count = (uint32_t)defaults.size();
	told.default_arguments = defaults.data();
	classdb_register_extension_class_method(library, own->name._native_ptr(), &told);
	return p_bind;
}

void ClassDB::bind_integer_constant(const StringName &p_class_name, const StringName &p_enum_name,
		const StringName &p_constant_name, GDExtensionInt p_constant_value) {
	// An enum goes by its own name inside its class: "SCDoor.Side" is "Side" there.
	const StringName enumeration = String(p_enum_name).get_slice(".", String(p_enum_name).get_slice_count(".") - 1);
	classdb_register_extension_class_integer_constant(
			library, &p_class_name, &enumeration, &p_constant_name, p_constant_value, false);
}
void ClassDB::add_property(const StringName &p_class, const PropertyInfo &p_pinfo, const StringName &p_setter,
		const StringName &p_getter) {
	const GDExtensionPropertyInfo told = as_told(p_pinfo);
	classdb_register_extension_class_property(library, &p_class, &told, &p_setter, &p_getter);
}
void ClassDB::add_signal(const StringName &p_class, const MethodInfo &p_signal) {
	std::vector<GDExtensionPropertyInfo> arguments;
	for (const PropertyInfo &argument : p_signal.arguments) {
		arguments.push_back(as_told(argument));
	}
	classdb_register_extension_class_signal(
			library, &p_class, p_signal.name._native_ptr(), arguments.data(), arguments.size());
}
void ClassDB::add_virtual_method(
		const StringName &p_class, const MethodInfo &p_method, const Vector<StringName> &p_arg_names) {
	std::vector<GDExtensionPropertyInfo> arguments;
	for (size_t i = 0; i < p_method.arguments.size(); i++) {
		arguments.push_back(as_told(p_method.arguments[i]));
		if ((int64_t)i < p_arg_names.size()) {
			arguments.back().name = p_arg_names[i]._native_ptr();
		}
	}
	std::vector<GDExtensionClassMethodArgumentMetadata> plain(arguments.size());
	GDExtensionClassVirtualMethodInfo told = {};
	told.name = p_method.name._native_ptr();
	told.method_flags = p_method.flags;
	told.return_value = as_told(p_method.return_val);
	told.argument_count = (uint32_t)arguments.size();
	told.arguments = arguments.data();
	told.arguments_metadata = plain.data();
	classdb_register_extension_class_virtual_method(library, &p_class, &told);
}

StringName internal::enum_class_name(const char *p_qualified) {
	return String(p_qualified).trim_prefix("godot::").replace("::", ".");
}

// ---- Methods ----

MethodBind::MethodBind(
		const MethodSignature &p_signature, MethodPointer p_method, uint32_t p_flags, ClassName p_declared_in) :
		method(p_method),
		declared_in(p_declared_in), flags(p_flags), signature(p_signature) {
	for (PropertyInfo (*const *describe)() = signature.describe_arguments; *describe; describe++) {
		arguments.push_back((*describe)());
	}
}

Variant MethodBind::call(
		void *p_instance, const Variant *const *p_args, int p_count, GDExtensionCallError &r_error) const {
	constexpr int MOST = 16;
	const int expected = get_argument_count();
	const int least = expected - (int)defaults.size();
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	if (p_count > expected) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, expected};
		return Variant();
	}
	if (p_count < least) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, least};
		return Variant();
	}
	ERR_FAIL_COND_V(expected > MOST, Variant());
	const Variant *args[MOST];
	for (int i = 0; i < expected; i++) {
		args[i] = i < p_count ? p_args[i] : &defaults[i - least];
		const Variant::Type wanted = arguments[i].type;
		if (args[i]->get_type() != wanted && !Variant::can_convert_strict(args[i]->get_type(), wanted)) {
			r_error = {GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, wanted};
		}
	}
	return signature.call(method, p_instance, args);
}

void MethodBind::call_bound(void *p_bind, GDExtensionClassInstancePtr p_instance,
		const GDExtensionConstVariantPtr *p_args, GDExtensionInt p_count, GDExtensionVariantPtr r_result,
		GDExtensionCallError *r_error) {
	*static_cast<Variant *>(r_result) = static_cast<const MethodBind *>(p_bind)->call(
			p_instance, reinterpret_cast<const Variant *const *>(p_args), (int)p_count, *r_error);
}
void MethodBind::call_plainly(void *p_bind, GDExtensionClassInstancePtr p_instance,
		const GDExtensionConstTypePtr *p_args, GDExtensionTypePtr r_result) {
	const MethodBind &bind = *static_cast<const MethodBind *>(p_bind);
	bind.signature.call_plainly(bind.method, p_instance, p_args, r_result);
}

GDExtensionMethodBindPtr ClassMethod::find() const {
	const StringName of = class_name, called = name;
	return classdb_get_method_bind(&of, &called, hash);
}
Variant ClassMethod::call_packed(const Wrapped *p_of, const Variant *const *p_args, int p_count) {
	Variant result;
	GDExtensionCallError error;
	object_method_bind_call(method.get([&] { return find(); }), p_of ? p_of->_owner : nullptr,
			reinterpret_cast<const GDExtensionConstVariantPtr *>(p_args), p_count, &result, &error);
	return result;
}

/// The engine frees some of its singletons only after it has unloaded the library, so the module lets go of them first.
static std::mutex singletons_mutex;
static std::vector<uint64_t> met_singletons;

Object *Singleton::find() const {
	Object *found = met(global_get_singleton(StringName(name)._native_ptr()));
	if (found) {
		const std::lock_guard guard(singletons_mutex);
		met_singletons.push_back(found->get_instance_id());
	}
	return found;
}
static void let_go_of_singletons() {
	for (const uint64_t id : met_singletons) {
		if (const GDExtensionObjectPtr singleton = object_get_instance_from_id(id)) {
			object_free_instance_binding(singleton, library);
		}
	}
}

// ---- Plug-ins of the editor ----

static std::vector<StringName> editor_plugins;

void EditorPlugins::add_plugin_class(const StringName &p_class_name) {
	editor_plugins.push_back(p_class_name);
	editor_add_plugin(&p_class_name);
}
void EditorPlugins::remove_plugin_class(const StringName &p_class_name) {
	if (std::erase(editor_plugins, p_class_name)) {
		editor_remove_plugin(&p_class_name);
	}
}
void EditorPlugins::deinitialize(GDExtensionInitializationLevel p_level) {
	while (p_level == GDEXTENSION_INITIALIZATION_EDITOR && !editor_plugins.empty()) {
		remove_plugin_class(StringName(editor_plugins.back()));
	}
}

// ---- Start and end ----

void GDExtensionBinding::InitObject::initialize(void *p_module, GDExtensionInitializationLevel p_level) {
	const InitObject &module = *static_cast<const InitObject *>(p_module);
	level = p_level;
	if (module.initializer) {
		module.initializer((ModuleInitializationLevel)p_level);
	}
}
void GDExtensionBinding::InitObject::deinitialize(void *p_module, GDExtensionInitializationLevel p_level) {
	const InitObject &module = *static_cast<const InitObject *>(p_module);
	if (module.terminator) {
		module.terminator((ModuleInitializationLevel)p_level);
	}
	EditorPlugins::deinitialize(p_level);
	while (!own_classes.empty() && own_classes.back().level == p_level) {
		classdb_unregister_extension_class(internal::library, own_classes.back().name._native_ptr());
		own_classes.pop_back();
	}
	if (p_level == module.minimum_level) {
		let_go_of_singletons();
		end_values();
	}
}

GDExtensionBool GDExtensionBinding::InitObject::init() const {
	internal::library = library;
	find_interface(get_proc_address);
	GDExtensionGodotVersion2 version = {};
	version.string = "an older one";
	if (get_godot_version2) {
		get_godot_version2(&version);
	}
	const uint32_t now[] = {version.major, version.minor, version.patch};
	if (std::lexicographical_compare(now, now + 3, DESCRIBED_VERSION, DESCRIBED_VERSION + 3)) {
		const std::string message = std::string("This library was built for ") + DESCRIBED_ENGINE +
				" and newer engines. This is " + version.string + ".";
		print_error(message.c_str(), __FUNCTION__, __FILE__, __LINE__, false);
		return false;
	}
	if (!start_values()) {
		print_error("This engine keeps its values otherwise than the one that this library was built for.",
				__FUNCTION__, __FILE__, __LINE__, false);
		return false;
	}
	register_main_loop_callbacks(library, &main_loop);
	static InitObject module = *this;
	initialization->userdata = &(module = *this);
	initialization->initialize = &initialize;
	initialization->deinitialize = &deinitialize;
	initialization->minimum_initialization_level = minimum_level;
	return true;
}

} // namespace godot
