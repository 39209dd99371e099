// Objects: their ids, their life, and everything that is reached by name.
//
// Ids name a slot and how often it was used before, so that finding an object is one look and an id never comes back.
#include "core/containers.hpp"
#include "core/engine_class.hpp"
#include "core/engine_state.hpp"
#include "core/message_queue.hpp"
#include "core/object_access.hpp"
#include "core/script_instance.hpp"
#include "core/tree_data.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/gdvirtual.gen.inc>
#include <godot_cpp/godot.hpp>

#include <algorithm>
#include <mutex>

namespace engine {

namespace {

// From the top, an id is one bit for counted objects, 39 bits for how often the slot was used, and
// 24 bits for the slot itself.
constexpr uint64_t COUNTED_BIT = uint64_t(1) << 63;
// Room for 16,777,216 objects at a time.
constexpr int SLOT_BITS = 24;
constexpr uint64_t SLOT_MASK = (uint64_t(1) << SLOT_BITS) - 1;
// A page holds 4096 slots. With 24 bits for the slot, 12 remain for the page, so there are at most
// 4096 pages.
constexpr int PAGE_BITS = 12;
constexpr int PAGE_SIZE = 1 << PAGE_BITS;

struct Slot {
	// 0 while the slot is free. Look-ups compare the whole id with it, so an id from an earlier
	// use of the slot doesn't match.
	std::atomic<uint64_t> id = 0;
	// Isn't reset when the object goes, which is what makes the next id in this slot a different
	// one.
	uint64_t uses = 0;

	void set_object(Object *p_object) { hidden = ~(uintptr_t)p_object; }
	Object *object() const { return reinterpret_cast<Object *>(~hidden); }

private:
	/// Written backwards, so that a search for lost memory doesn't take this table for an owner.
	uintptr_t hidden = ~(uintptr_t)0;
};

/// Pages stay where they are, so that a look-up needs no lock.
struct Objects {
	// Guards the changes to the free slots, the count and the pages. find() doesn't take it and
	// relies on the atomics.
	std::mutex lock;
	std::atomic<Slot *> pages[1 << (SLOT_BITS - PAGE_BITS)] = {};
	std::vector<uint32_t> free_slots;
	uint32_t used_slots = 0;

	// Only for slots that were handed out before, as the page has to exist.
	Slot &at(uint32_t p_slot) { return pages[p_slot >> PAGE_BITS].load()[p_slot & (PAGE_SIZE - 1)]; }

	uint64_t add(Object *p_object, bool p_counted) {
		const std::lock_guard<std::mutex> guard(lock);
		// Freed slots are used again first, the latest one first. Only without any does the table
		// grow.
		uint32_t slot = used_slots;
		if (!free_slots.empty()) {
			slot = free_slots.back();
			free_slots.pop_back();
		} else {
			CRASH_COND(used_slots > SLOT_MASK);
			// The test sees the count before it goes up, so a page is made for slots 0, 4096, 8192
			// and so on, just before the first of its slots is used.
			if (!(used_slots++ & (PAGE_SIZE - 1))) {
				pages[slot >> PAGE_BITS] = new Slot[PAGE_SIZE];
			}
		}
		Slot &place = at(slot);
		place.set_object(p_object);
		// Slot 5 gives 16777221 at its first use, which is 1 shifted by 24 bits plus 5, and
		// 33554437 at its second. Uses start at 1, so even slot 0 doesn't give the id 0.
		const uint64_t id = ++place.uses << SLOT_BITS | slot | (p_counted ? COUNTED_BIT : 0);
		// Written after the object, so that a look-up that sees the id on another thread also sees
		// the pointer that belongs to it.
		place.id = id;
		return id;
	}

	void remove(uint64_t p_id) {
		const std::lock_guard<std::mutex> guard(lock);
		Slot &place = at((uint32_t)(p_id & SLOT_MASK));
		// The id goes before the pointer, so that later look-ups fail at the comparison. Only
		// afterwards is the slot offered for reuse.
		place.id = 0;
		place.set_object(nullptr);
		free_slots.push_back((uint32_t)(p_id & SLOT_MASK));
	}

	Object *find(uint64_t p_id) {
		const uint32_t slot = (uint32_t)(p_id & SLOT_MASK);
		Slot *page = pages[slot >> PAGE_BITS].load(std::memory_order_acquire);
		// A made-up id can point to a page that doesn't exist yet. The id 0 has to be refused as
		// well, because a free slot 0 holds 0 and would match.
		if (!page || !p_id) {
			return nullptr;
		}
		const Slot &place = page[slot & (PAGE_SIZE - 1)];
		return place.id.load(std::memory_order_acquire) == p_id ? place.object() : nullptr;
	}
};

Objects &objects() {
	// Not deleted, so that objects destroyed at exit can still give back their ids.
	static Objects *const all = new Objects;
	return *all;
}

const StringName &script_name() {
	static const StringName name("script");
	return name;
}

// The prefix has nine characters, which is the 9 that get() and set() cut off.
bool is_metadata(const StringName &p_name) { return String(p_name).begins_with("metadata/"); }

bool target_is_gone(const Connection &p_connection) {
	// A callable without an object has the id 0 and doesn't count as gone, so its connection
	// stays.
	const uint64_t id = (uint64_t)p_connection.callable.get_object_id();
	return id && !ObjectDB::get_instance(id);
}

// Null if nothing was connected to the signal yet. The pointer leads into a vector, so it holds
// only until signals are added or removed.
SignalSlots *slots_of(ObjectExtra *p_extra, const StringName &p_signal) {
	if (p_extra) {
		for (SignalSlots &slots : p_extra->signals) {
			if (slots.name == p_signal) {
				return &slots;
			}
		}
	}
	return nullptr;
}

/// The index of the connection to this callable, or -1. One bound to other values is the same connection.
int connection_to(const SignalSlots &p_slots, const Callable &p_callable) {
	for (size_t i = 0; i < p_slots.connections.size(); i++) {
		if (p_slots.connections[i].callable == p_callable) {
			return (int)i;
		}
	}
	return -1;
}

} // namespace

// Made at first need, so an object without script, metadata or connections has none. Readers that
// shouldn't create it test the field themselves.
ObjectExtra &ObjectAccess::extra(const Object *p_object) {
	Object *object = const_cast<Object *>(p_object);
	if (!object->extra) {
		object->extra = new ObjectExtra;
	}
	return *object->extra;
}

void ObjectAccess::set_script_instance(Object *p_object, ScriptInstance *p_instance, const Variant &p_script) {
	ObjectExtra &own = extra(p_object);
	// The old instance is deleted last. Whatever its destructor runs then finds the object with
	// its new script already in place.
	ScriptInstance *before = own.script_instance;
	own.script_instance = p_instance;
	own.script = p_script;
	delete before;
}

// Refuses with an error for a singleton, the root window and the main loop. An object is a
// singleton only if the one registered under its class name is this very object, so a second
// object of the class may go.
bool ObjectAccess::may_be_freed(const Object *p_object) {
	const StringName name = p_object->get_class();
	const std::vector<StringName> singletons = singleton_names();
	ERR_FAIL_COND_V_MSG(std::find(singletons.begin(), singletons.end(), name) != singletons.end() &&
					singleton_named(name) == p_object,
			false, "Can't free the singleton " + String(name) + ".");
	const bool is_root = TreeAccess::current_tree() && TreeAccess::current_tree()->get_root() == p_object;
	ERR_FAIL_COND_V_MSG(is_root || p_object == state().main_loop, false,
			"Can't free the " + String(is_root ? "root window" : "main loop") +
					" while the game runs. Call quit() to end it.");
	return true;
}

// Methods.

Variant ObjectAccess::callp(Object *p_object, const StringName &p_method, const Variant **p_args, int p_count,
		GDExtensionCallError &r_error) {
	static const StringName free_name("free");
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	// Answered here before the script and the class are asked, so neither can take over this name.
	if (p_method == free_name) {
		// A counted object goes when its last reference does. Freeing it by hand would leave the
		// other references dangling.
		if (ObjectID(p_object->instance_id).is_ref_counted()) {
			r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
			ERR_FAIL_V_MSG(Variant(), "Can't free a RefCounted object.");
		}
		if (p_count) {
			r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, 0};
			return Variant();
		}
		if (may_be_freed(p_object)) {
			// The object is gone after this, so the return may not use it.
			memdelete(p_object);
		}
		return Variant();
	}
	if (ScriptInstance *instance = script_instance(p_object)) {
		Variant result = instance->callp(p_method, p_args, p_count, r_error);
		// Only a method the script doesn't have is passed on to the class. Any other error, such
		// as a wrong argument, is the script's answer and stays.
		if (r_error.error != GDEXTENSION_CALL_ERROR_INVALID_METHOD) {
			return result;
		}
		// The failed attempt left its error behind, which would otherwise look like the outcome of
		// the call below.
		r_error = {GDEXTENSION_CALL_OK, 0, 0};
	}
	Variant result;
	// Comes before the bound methods. The result counts only if this returns true.
	if (p_object->_call_own(p_method, p_args, p_count, result, r_error)) {
		return result;
	}
	const MethodBind *method = ClassInfo::of(p_object)->find_method(p_method);
	if (!method) {
		r_error = {GDEXTENSION_CALL_ERROR_INVALID_METHOD, 0, 0};
		return Variant();
	}
	return method->call(p_object, reinterpret_cast<const GDExtensionConstVariantPtr *>(p_args), p_count, r_error);
}

// Turns a call error into a sentence for the log. The text is empty for a call that went well and
// for kinds of error that aren't listed.
String call_error_text(
		const StringName &p_method, const Variant **p_args, int p_count, const GDExtensionCallError &p_error) {
	String method = "'" + String(p_method) + "'";
	switch (p_error.error) {
		case GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT: {
			// The index is tested first, as an error may name an argument beyond those that were
			// given.
			const Variant::Type given =
					p_error.argument < p_count ? p_args[p_error.argument]->get_type() : Variant::NIL;
			// Arguments are counted from 0 in the error and from 1 in the text, so a wrong first
			// argument reads as "argument 1".
			return method + ": Cannot convert argument " + String::num_int64(p_error.argument + 1) + " from " +
					Variant::get_type_name(given) + " to " + Variant::get_type_name((Variant::Type)p_error.expected) +
					".";
		}
		case GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS:
		case GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS:
			return method + ": Method expected " + String::num_int64(p_error.expected) +
					" argument(s), but called with " + String::num_int64(p_count) + ".";
		case GDEXTENSION_CALL_ERROR_INVALID_METHOD: return method + ": Method not found.";
		case GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL: return method + ": Instance is null.";
		case GDEXTENSION_CALL_ERROR_METHOD_NOT_CONST: return method + ": Method not const in const instance.";
		default: return String();
	}
}

// Properties. A script comes first, then a module's own hook, then what the class bound.

static Variant read_bound(const Object *p_object, const PropertyRecord &p_property) {
	// Several properties can share one getter that takes an index. An index below 0 means that
	// there is none, and the getter is then called with no arguments at all.
	const Variant index = p_property.index;
	const Variant *arg = &index;
	GDExtensionCallError error;
	return p_property.get->call(const_cast<Object *>(p_object),
			reinterpret_cast<const GDExtensionConstVariantPtr *>(&arg), p_property.index >= 0, error);
}

static bool write_bound(Object *p_object, const PropertyRecord &p_property, const Variant &p_value) {
	const Variant index = p_property.index;
	// An indexed setter gets the index and the value. Otherwise the arguments start one further
	// on, so that it gets the value alone and the count is 1.
	const Variant *args[] = {&index, &p_value};
	const bool indexed = p_property.index >= 0;
	GDExtensionCallError error;
	p_property.set->call(p_object, reinterpret_cast<const GDExtensionConstVariantPtr *>(indexed ? args : args + 1),
			1 + indexed, error);
	return error.error == GDEXTENSION_CALL_OK;
}

Variant ObjectAccess::get(const Object *p_object, const StringName &p_name, bool &r_found) {
	// Assumed until the end, so that each early return reports success and only the last one has
	// to take it back.
	r_found = true;
	Variant value;
	const ScriptInstance *instance = script_instance(p_object);
	if (instance && instance->get(p_name, value)) {
		return value;
	}
	const ClassInfo &info = *ClassInfo::of(p_object);
	// The hook of a module's class goes before the bound properties. For the engine's own classes
	// it is asked further down, after properties, constants and metadata.
	if (info.is_from_module() && ClassInfo::ask(p_object, info.hooks.get, p_name, value)) {
		return value;
	}
	if (const PropertyRecord *property = info.find_property(p_name)) {
		// A property without a getter counts as found and reads as nil.
		return property->get ? read_bound(p_object, *property) : Variant();
	}
	if (p_name == script_name()) {
		return p_object->get_script();
	}
	if (const ConstantRecord *constant = info.find_constant(p_name)) {
		return constant->value;
	}
	// Asked for first, because get_meta() reports an error for a missing entry. "metadata/speed"
	// looks for "speed".
	if (is_metadata(p_name) && p_object->has_meta(String(p_name).substr(9))) {
		return p_object->get_meta(String(p_name).substr(9));
	}
	if (!info.is_from_module() && ClassInfo::ask(p_object, info.hooks.get, p_name, value)) {
		return value;
	}
	// Methods and signals come last, so a property of the same name hides them.
	if (p_object->has_method(p_name)) {
		return Callable(const_cast<Object *>(p_object), p_name);
	}
	if (p_object->has_signal(p_name)) {
		return Signal(const_cast<Object *>(p_object), p_name);
	}
	r_found = false;
	return Variant();
}

// Returns whether anybody took the value. The order is that of get(), but constants, methods and
// signals can't be set.
bool ObjectAccess::set(Object *p_object, const StringName &p_name, const Variant &p_value) {
	ScriptInstance *instance = script_instance(p_object);
	if (instance && instance->set(p_name, p_value)) {
		return true;
	}
	const ClassInfo &info = *ClassInfo::of(p_object);
	if (info.is_from_module() && ClassInfo::ask_set(p_object, info.hooks.set, p_name, p_value)) {
		return true;
	}
	if (const PropertyRecord *property = info.find_property(p_name)) {
		// A bound property ends the search even if it can't be written: without a setter, or when
		// the setter refuses the value, the answer is false and the later steps aren't tried.
		return property->set && write_bound(p_object, *property, p_value);
	}
	if (p_name == script_name()) {
		p_object->set_script(p_value);
		return true;
	}
	if (is_metadata(p_name)) {
		// A nil value removes the entry, as set_meta() does that.
		p_object->set_meta(String(p_name).substr(9), p_value);
		return true;
	}
	return !info.is_from_module() && ClassInfo::ask_set(p_object, info.hooks.set, p_name, p_value);
}

} // namespace engine

namespace godot {

using engine::ClassInfo;
using engine::Connection;
using engine::ObjectAccess;
using engine::ObjectExtra;
using engine::ScriptInstance;
using engine::SignalSlots;
using engine::VariantAccess;

Object *ObjectDB::get_instance(uint64_t p_object_id) { return engine::objects().find(p_object_id); }

// Life.

Object::Object() : Object(false) {}
// The id exists from here on, so the object can be found by it while the constructors of its
// derived classes still run.
Object::Object(bool p_counted) : instance_id(engine::objects().add(this, p_counted)) {}

Object::~Object() {
	// The id goes first. Code that runs while the script instance and the rest are deleted then
	// finds no object under it.
	engine::objects().remove(instance_id);
	if (extra) {
		delete extra->script_instance;
		// Cleared so that nothing that runs during the next delete reaches the deleted instance.
		extra->script_instance = nullptr;
		delete extra;
	}
}

void internal::object_made(Wrapped *p_object) {
	// Sent after construction and not from a constructor, where the object wouldn't yet be of its
	// full class.
	static_cast<Object *>(p_object)->notification(Object::NOTIFICATION_POSTINITIALIZE);
}

void internal::object_delete(Wrapped *p_object) {
	ERR_FAIL_NULL(p_object);
	Object *object = static_cast<Object *>(p_object);
	// A handler of the notification below may try to free the object again. This ends the second
	// attempt, so that it is deleted once.
	if (ObjectAccess::is_dying(object)) {
		return;
	}
	// Set before the notification, because cancel_free() works by clearing it while the handlers
	// run. The object then lives on and can be freed later.
	ObjectAccess::extra(object).is_dying = true;
	object->notification(Object::NOTIFICATION_PREDELETE, true);
	// It may have refused by cancel_free.
	if (ObjectAccess::is_dying(object)) {
		delete object;
	}
}

// Class and notifications.

bool Object::derives_from(const ClassInfo *p_class) const { return ClassInfo::of(this)->derives_from(p_class); }
String Object::get_class() const { return ClassInfo::of(this)->name; }
bool Object::is_class(const StringName &p_class) const {
	// An unknown class name gives false, without an error.
	const ClassInfo *wanted = engine::known_class(p_class);
	return wanted && derives_from(wanted);
}

// Goes from the root class down to the object's own class and then to the script. Reversed, the
// script comes first and the root class last, which suits taking things down.
void Object::notification(int32_t p_what, bool p_reversed) {
	// Copied, because a handler may free the object and the test for that can't read it from there
	// any more.
	const uint64_t id = instance_id;
	const ClassInfo &info = *ClassInfo::of(this);
	const auto still_here = [id] { return engine::objects().find(id) != nullptr; };
	const auto tell_script = [&] {
		if (ScriptInstance *instance = ObjectAccess::script_instance(this)) {
			instance->notification(p_what, p_reversed);
		}
	};
	if (p_reversed) {
		tell_script();
	}
	const size_t count = info.notifications.size();
	for (size_t i = 0; i < count && still_here(); i++) {
		// With three handlers, reversed takes the places 2, 1, 0. The list belongs to the class
		// and not to the object, so it outlives a freed one.
		ClassInfo::notify(this, info.notifications[p_reversed ? count - 1 - i : i], p_what);
	}
	if (!p_reversed && still_here()) {
		tell_script();
	}
}

// The script is asked first, then the hook of the class, and then the text is put together from
// name, class and id.
String Object::to_string() {
	if (ScriptInstance *instance = ObjectAccess::script_instance(this)) {
		bool valid = false;
		const String text = instance->to_string(valid);
		if (valid) {
			return text;
		}
	}
	const ClassInfo &info = *ClassInfo::of(this);
	// A hook that differs from the one in Object means that a class further down has its own.
	if (info.hooks.to_string != Object::_get_hooks().to_string) {
		const String text = ClassInfo::ask(this, info.hooks.to_string);
		// A module has its own copy of the hook that all classes inherit, which says nothing. No node does so on purpose.
		if (!text.is_empty() || !cast_to<Node>(this)) {
			return text;
		}
	}
	// The id is printed as a signed number. A counted object has the top bit set, so its number
	// comes out negative.
	const String plain = "<" + get_class() + "#" + String::num_int64((int64_t)instance_id) + ">";
	if (const Node *node = cast_to<Node>(this)) {
		// A node called "Door" gives "Door:<Node#16777221>", and without a name only the part in
		// brackets is left.
		return (node->get_name().is_empty() ? String() : String(node->get_name()) + ":") + plain;
	}
	if (const Resource *resource = cast_to<Resource>(this)) {
		String name = resource->get_name();
		return (name.is_empty() ? String() : name + " ") + "(" + resource->get_path() + "):" + plain;
	}
	return plain;
}

// Properties.

void Object::set(const StringName &p_property, const Variant &p_value) { ObjectAccess::set(this, p_property, p_value); }
Variant Object::get(const StringName &p_property) const {
	bool found = false;
	return ObjectAccess::get(this, p_property, found);
}
void Object::set_deferred(const StringName &p_property, const Variant &p_value) {
	// Queued with the id and not the pointer, since the object may be gone when the queue gets to
	// it.
	engine::queue_set(instance_id, p_property, p_value);
}

Variant Object::get_indexed(const NodePath &p_property_path) const {
	const NodePath path = p_property_path.get_as_property_path();
	const int64_t count = path.get_subname_count();
	// An empty path finds nothing and gives nil. The flag is handed from step to step, and the
	// first part that isn't found ends the loop.
	bool found = count > 0;
	Variant value = found ? ObjectAccess::get(this, path.get_subname(0), found) : Variant();
	for (int64_t i = 1; i < count && found; i++) {
		// For "position:x" the property position was read above, and x is now taken from that
		// value.
		value = value.get_named(path.get_subname(i), found);
	}
	return found ? value : Variant();
}

void Object::set_indexed(const NodePath &p_property_path, const Variant &p_value) {
	const NodePath path = p_property_path.get_as_property_path();
	const int64_t count = path.get_subname_count();
	if (count == 0) {
		return;
	}
	bool valid = true;
	std::vector<Variant> steps;
	// Reads all but the last part. "position:x" leaves one step, the whole position. A path with
	// one name leaves none, and both loops are skipped.
	for (int64_t i = 0; i + 1 < count && valid; i++) {
		steps.push_back(i == 0 ? ObjectAccess::get(this, path.get_subname(0), valid)
							   : steps.back().get_named(path.get_subname(i), valid));
	}
	// Written from the innermost outwards, since a vector inside a property is a copy.
	Variant value = p_value;
	for (int64_t i = count - 1; i > 0 && valid; i--) {
		// Setting x to 5 in a position of (1, 2) changes the step to (5, 2), and this becomes the
		// value for the next part outwards.
		steps[i - 1].set_named(path.get_subname(i), value, valid);
		value = steps[i - 1];
	}
	// If any part couldn't be read or written, the object isn't changed at all, as only copies
	// were touched so far.
	if (valid) {
		ObjectAccess::set(this, path.get_subname(0), value);
	}
}

/// What a class and, for a module's classes, its module parents list: bound properties, then those of the hook.
static void list_class(const Object *p_object, const ClassInfo &p_class, List<PropertyInfo> &r_list) {
	// The category goes in first and heads the properties that follow it.
	r_list.push_back(PropertyInfo(
			Variant::NIL, p_class.name, PROPERTY_HINT_NONE, String(p_class.name), PROPERTY_USAGE_CATEGORY));
	for (const engine::PropertyRecord &property : p_class.properties) {
		r_list.push_back(property.info);
	}
	// A class that merely inherits its parent's hook would list the same properties a second time,
	// so a hook is asked only where it first appears.
	const bool own_hook = !p_class.parent || p_class.hooks.get_property_list != p_class.parent->hooks.get_property_list;
	if (own_hook && p_class.hooks.get_property_list) {
		ClassInfo::ask(p_object, p_class.hooks.get_property_list, &r_list);
	}
}

TypedArray<Dictionary> Object::get_property_list() const {
	const ClassInfo &info = *ClassInfo::of(this);
	List<PropertyInfo> list;
	// The engine lists a module's classes from the object's own class upwards, and its own from the root down.
	info.climb([&](const ClassInfo &p_class) {
		if (p_class.is_from_module()) {
			list_class(this, p_class, list);
		}
	});
	// The chain runs from the root down, and this pass takes only the classes the first one left
	// out.
	for (const ClassInfo *step : info.chain) {
		if (!step->is_from_module()) {
			list_class(this, *step, list);
		}
	}
	if (!is_class("Script")) {
		list.push_back(PropertyInfo(Variant::OBJECT, engine::script_name(), PROPERTY_HINT_RESOURCE_TYPE, "Script"));
	}
	if (const ScriptInstance *instance = ObjectAccess::script_instance(this)) {
		instance->get_property_list(&list);
	}
	if (extra) {
		for (const auto &[name, value] : extra->metadata) {
			// Uses the prefix that get() and set() understand, so a listed name can be passed
			// straight back to them.
			list.push_back(PropertyInfo(value.get_type(), "metadata/" + String(name)));
		}
	}
	TypedArray<Dictionary> described;
	for (PropertyInfo &property : list) {
		// The validations run before the property is turned into a Dictionary, as later changes to
		// it wouldn't show in the result.
		for (const auto &validate : info.validations) {
			ClassInfo::ask(this, validate, property);
		}
		described.push_back(Dictionary(property));
	}
	return described;
}

bool Object::property_can_revert(const StringName &p_property) const {
	return ClassInfo::ask(this, ClassInfo::of(this)->hooks.property_can_revert, p_property);
}
Variant Object::property_get_revert(const StringName &p_property) const {
	Variant value;
	ClassInfo::ask(this, ClassInfo::of(this)->hooks.property_get_revert, p_property, value);
	return value;
}
void Object::notify_property_list_changed() { emit_signal("property_list_changed"); }

// Methods.

Variant Object::call_with(const StringName &p_method, const Variant *p_values, int p_count) {
	// Up to eight arguments fit on the stack, more of them take memory from the heap. The pointers
	// lead into p_values, which has to stay alive until the call returns.
	const Variant *few[8];
	std::vector<const Variant *> many;
	const Variant **args = few;
	if (p_count > 8) {
		many.resize(p_count);
		args = many.data();
	}
	for (int i = 0; i < p_count; i++) {
		args[i] = p_values + i;
	}
	GDExtensionCallError error;
	// The error isn't passed on: a failed call returns what callp() gave, which for an unknown
	// method is nil.
	return ObjectAccess::callp(this, p_method, args, p_count, error);
}
Variant Object::callv(const StringName &p_method, const Array &p_arg_array) {
	return call_with(p_method, engine::items_of(p_arg_array).data(), (int)p_arg_array.size());
}
void Object::call_later(const StringName &p_method, const Variant *p_values, int p_count) {
	engine::queue_call(Callable(this, p_method), p_values, p_count);
}
bool Object::has_method(const StringName &p_method) const {
	static const StringName free_name("free");
	const ScriptInstance *instance = ObjectAccess::script_instance(this);
	// "free" is named here because callp() answers it by itself. The other tests follow the places
	// where callp() looks for a method.
	return p_method == free_name || (instance && instance->has_method(p_method)) ||
			ClassInfo::of(this)->find_method(p_method) || _has_own_method(p_method);
}
TypedArray<Dictionary> Object::get_method_list() const {
	TypedArray<Dictionary> methods = ClassDB::class_get_method_list(get_class());
	// The script's methods are added without a comparison, so a name that both have is listed
	// twice.
	if (const ScriptInstance *instance = ObjectAccess::script_instance(this)) {
		List<MethodInfo> own;
		instance->get_method_list(&own);
		for (const MethodInfo &method : own) {
			methods.push_back(Dictionary(method));
		}
	}
	return methods;
}
int32_t Object::get_method_argument_count(const StringName &p_method) const {
	// The script is asked first, as its method is also the one that would be called. An unknown
	// method gives 0, like one without arguments.
	if (const ScriptInstance *instance = ObjectAccess::script_instance(this)) {
		List<MethodInfo> own;
		instance->get_method_list(&own);
		for (const MethodInfo &method : own) {
			if (method.name == p_method) {
				return (int32_t)method.arguments.size();
			}
		}
	}
	const MethodBind *method = ClassInfo::of(this)->find_method(p_method);
	return method ? method->get_argument_count() : 0;
}

// Scripts.

Variant Object::get_script() const { return extra ? extra->script : Variant(); }
void Object::set_script(const Variant &p_script) {
	// Setting the same script again does nothing, so the running instance keeps its state and no
	// signal is sent.
	if (get_script() == p_script) {
		return;
	}
	const Ref<Script> script = p_script;
	// Tells an empty value from a wrong one. Null isn't a script and is false, so it takes the
	// script off. A number like 5 isn't one either but is true, so it is an error.
	ERR_FAIL_COND_MSG(script.is_null() && p_script.booleanize(), "Only a Script can be attached to an object.");
	if (script.is_null()) {
		ObjectAccess::set_script_instance(this, nullptr, Variant());
	} else {
		engine::attach_script(this, script);
	}
	// Both are told after the change, so that handlers see the new script and its properties.
	notify_property_list_changed();
	emit_signal("script_changed");
}

// Metadata, in the order in which it came.

static auto find_meta(ObjectExtra &r_extra, const StringName &p_name) {
	return std::find_if(r_extra.metadata.begin(), r_extra.metadata.end(),
			[&](const auto &p_entry) { return p_entry.first == p_name; });
}
void Object::set_meta(const StringName &p_name, const Variant &p_value) {
	ERR_FAIL_COND_MSG(p_name.is_empty() || !String(p_name).is_valid_ascii_identifier(),
			"Invalid metadata identifier: \"" + String(p_name) + "\".");
	// Nil stands for no entry, so set_meta() doesn't store one. get_meta() relies on the same
	// meaning for its default.
	if (p_value.get_type() == Variant::NIL) {
		remove_meta(p_name);
		return;
	}
	ObjectExtra &own = ObjectAccess::extra(this);
	const auto entry = find_meta(own, p_name);
	if (entry != own.metadata.end()) {
		Variant value = p_value;
		// The old value leaves the entry by the swap and is destroyed at the return. If that runs
		// code which comes back to this object, it finds the new value in place.
		std::swap(entry->second, value);
		return;
	}
	own.metadata.push_back({p_name, p_value});
	// Only a new name changes the list of properties. A new value under a known name returns above
	// and isn't announced.
	notify_property_list_changed();
}
void Object::remove_meta(const StringName &p_name) {
	if (!has_meta(p_name)) {
		return;
	}
	const auto entry = find_meta(*extra, p_name);
	// Holds the value until the entry is out of the vector, so that destroying it can't run code
	// in the middle of the erase.
	const Variant dropped = entry->second;
	extra->metadata.erase(entry);
	notify_property_list_changed();
}
bool Object::has_meta(const StringName &p_name) const {
	return extra && find_meta(*extra, p_name) != extra->metadata.end();
}
Variant Object::get_meta(const StringName &p_name, const Variant &p_default) const {
	if (has_meta(p_name)) {
		return find_meta(*extra, p_name)->second;
	}
	// A nil default counts as none given, so a missing entry is an error then. Any other default
	// is returned quietly.
	ERR_FAIL_COND_V_MSG(p_default.get_type() == Variant::NIL, Variant(),
			"The object does not have any 'meta' values with the key '" + String(p_name) + "'.");
	return p_default;
}
TypedArray<StringName> Object::get_meta_list() const {
	TypedArray<StringName> names;
	if (extra) {
		for (const auto &entry : extra->metadata) {
			names.push_back(entry.first);
		}
	}
	return names;
}

// Signals.

void Object::add_user_signal(const String &p_signal, const Array &p_arguments) {
	// Covers signals of the class and the script too, so a user signal can't hide one of those.
	ERR_FAIL_COND_MSG(has_signal(p_signal), "Trying to add already existing signal \"" + p_signal + "\".");
	MethodInfo signal{StringName(p_signal)};
	for (const Variant &argument : p_arguments) {
		signal.arguments.push_back(PropertyInfo::from_dict(argument));
	}
	ObjectAccess::extra(this).user_signals.push_back(signal);
}
bool Object::has_user_signal(const StringName &p_signal) const {
	return extra && std::any_of(extra->user_signals.begin(), extra->user_signals.end(), [&](const MethodInfo &p_known) {
		return p_known.name == p_signal;
	});
}
void Object::remove_user_signal(const StringName &p_signal) {
	if (extra) {
		std::erase_if(extra->user_signals, [&](const MethodInfo &p_known) { return p_known.name == p_signal; });
		// The connections go with the signal. A signal added later under the same name would
		// otherwise start with the old ones.
		std::erase_if(extra->signals, [&](const SignalSlots &p_slots) { return p_slots.name == p_signal; });
	}
}

bool Object::has_signal(const StringName &p_signal) const {
	if (ClassInfo::of(this)->find_signal(p_signal) || has_user_signal(p_signal)) {
		return true;
	}
	// Goes up through the base scripts, since a signal may be declared in any of them.
	for (Ref<Script> script = get_script(); script.is_valid(); script = script->get_base_script()) {
		if (script->has_script_signal(p_signal)) {
			return true;
		}
	}
	return false;
}
TypedArray<Dictionary> Object::get_signal_list() const {
	TypedArray<Dictionary> signals = ClassDB::class_get_signal_list(get_class());
	// The script is optional, so its signals are added only if there is one. Those added by
	// add_user_signal() follow at the end.
	const Ref<Script> script = get_script();
	if (script.is_valid()) {
		signals.append_array(script->get_script_signal_list());
	}
	if (extra) {
		for (const MethodInfo &signal : extra->user_signals) {
			signals.push_back(Dictionary(signal));
		}
	}
	return signals;
}

// Checks the callable and the signal, then finds or makes the slots of the signal. A callable is
// connected once at most: a second attempt either raises its count or is an error.
Error Object::connect(const StringName &p_signal, const Callable &p_callable, uint32_t p_flags) {
	ERR_FAIL_COND_V_MSG(p_callable.is_null(), ERR_INVALID_PARAMETER,
			"Cannot connect to '" + String(p_signal) + "': the provided callable is null.");
	ERR_FAIL_COND_V_MSG(!has_signal(p_signal), ERR_INVALID_PARAMETER,
			"In Object of type '" + get_class() + "': Attempt to connect nonexistent signal '" + String(p_signal) +
					"' to callable '" + VariantAccess::text_of(p_callable) + "'.");
	ObjectExtra &own = ObjectAccess::extra(this);
	SignalSlots *slots = engine::slots_of(&own, p_signal);
	if (!slots) {
		own.signals.push_back({p_signal, {}});
		// Taken after the push, which may have moved all elements.
		slots = &own.signals.back();
	}
	const int known = engine::connection_to(*slots, p_callable);
	if (known >= 0) {
		if (p_flags & CONNECT_REFERENCE_COUNTED) {
			// Each further connect adds one, and disconnect() takes one off and drops the
			// connection only when none is left.
			slots->connections[known].times++;
			return OK;
		}
		ERR_FAIL_V_MSG(ERR_INVALID_PARAMETER,
				"Signal '" + String(p_signal) + "' is already connected to given callable '" +
						VariantAccess::text_of(p_callable) + "' in that object.");
	}
	// Connections to objects that are gone would otherwise pile up on a signal that is never emitted.
	if (slots->connections.size() == slots->connections.capacity()) {
		// Happens only when the vector is full, so the search doesn't cost on each connect. It
		// often makes enough room that the vector needn't grow.
		std::erase_if(slots->connections, engine::target_is_gone);
	}
	slots->connections.push_back({p_callable, p_flags});
	return OK;
}

void Object::disconnect(const StringName &p_signal, const Callable &p_callable) {
	SignalSlots *slots = engine::slots_of(extra, p_signal);
	// Without slots nothing was connected, which gives the same -1 as an unknown callable and ends
	// in the error below.
	const int known = slots ? engine::connection_to(*slots, p_callable) : -1;
	ERR_FAIL_COND_MSG(known < 0,
			"Attempt to disconnect a nonexistent connection from '" + to_string() + "'. Signal: '" + String(p_signal) +
					"', callable: '" + VariantAccess::text_of(p_callable) + "'.");
	if (--slots->connections[known].times > 0) {
		return;
	}
	// Keeps the callable alive past the erase, so that whatever its release sets off finds the
	// vector in order.
	const Connection dropped = slots->connections[known];
	slots->connections.erase(slots->connections.begin() + known);
}

bool Object::is_connected(const StringName &p_signal, const Callable &p_callable) const {
	const SignalSlots *slots = engine::slots_of(extra, p_signal);
	// Slots are made only after connect() has checked the signal, so its existence has to be
	// tested only where there are none.
	if (slots) {
		return engine::connection_to(*slots, p_callable) >= 0;
	}
	ERR_FAIL_COND_V_MSG(!has_signal(p_signal), false, "Nonexistent signal: '" + String(p_signal) + "'.");
	return false;
}
bool Object::has_connections(const StringName &p_signal) const {
	const SignalSlots *slots = engine::slots_of(extra, p_signal);
	// Connections to freed objects may still be in the vector and don't count. An empty vector
	// gives false, as all_of() is true for it.
	return slots && !std::all_of(slots->connections.begin(), slots->connections.end(), engine::target_is_gone);
}
TypedArray<Dictionary> Object::get_signal_connection_list(const StringName &p_signal) const {
	TypedArray<Dictionary> connections;
	if (const SignalSlots *slots = engine::slots_of(extra, p_signal)) {
		for (const Connection &connection : slots->connections) {
			// Connections to freed objects stay in the vector until connect() clears them, so they
			// are left out here.
			if (!engine::target_is_gone(connection)) {
				Dictionary described;
				described["signal"] = Signal(const_cast<Object *>(this), p_signal);
				described["callable"] = connection.callable;
				described["flags"] = connection.flags;
				connections.push_back(described);
			}
		}
	}
	return connections;
}
TypedArray<Dictionary> Object::get_incoming_connections() const { return TypedArray<Dictionary>(); }
void Object::set_block_signals(bool p_enable) { ObjectAccess::extra(this).blocks_signals = p_enable; }
bool Object::is_blocking_signals() const { return extra && extra->blocks_signals; }

// Calls what is connected to the signal, in the order of connecting. The values are passed by
// pointer, so p_values has to stay valid until the return. Blocked signals give an error code and
// no message.
Error Object::emit_with(const StringName &p_signal, const Variant *p_values, int p_count) {
	if (is_blocking_signals()) {
		return ERR_CANT_ACQUIRE_RESOURCE;
	}
	SignalSlots *slots = engine::slots_of(extra, p_signal);
	if (!slots || slots->connections.empty()) {
		// Without slots the signal may not exist at all, which is an error. An existing signal
		// that nobody listens to is fine.
		ERR_FAIL_COND_V_MSG(!slots && !has_signal(p_signal), ERR_UNAVAILABLE,
				"Can't emit non-existing signal \"" + String(p_signal) + "\".");
		return OK;
	}
	// The handlers may connect, disconnect or free anything, this object included: they are called from a copy, and
	// nothing here is touched afterwards. Few connections need no memory of their own.
	constexpr size_t FEW = 4;
	Connection few[FEW];
	std::vector<Connection> many;
	Connection *connections = few;
	// Fixed before any handler runs. Connections made during the calls aren't called this time,
	// and one that a handler disconnects still is.
	const size_t count = slots->connections.size();
	if (count > FEW) {
		many = slots->connections;
		connections = many.data();
	} else {
		std::copy(slots->connections.begin(), slots->connections.end(), few);
	}
	// Taken out before the calls and not after them, so that a handler that emits the signal again
	// doesn't run a one-shot connection twice.
	std::erase_if(
			slots->connections, [](const Connection &p_connection) { return p_connection.flags & CONNECT_ONE_SHOT; });

	const Variant *few_args[8];
	std::vector<const Variant *> many_args;
	const Variant **args = few_args;
	if (p_count > 8) {
		many_args.resize(p_count);
		args = many_args.data();
	}
	for (int i = 0; i < p_count; i++) {
		args[i] = p_values + i;
	}
	// p_signal may refer to memory that goes when a handler frees its owner, and the error text
	// below still needs the name.
	const StringName signal = p_signal;
	for (size_t i = 0; i < count; i++) {
		const Callable &callable = connections[i].callable;
		// Tested right before each call, because an earlier handler may have freed this target.
		if (engine::target_is_gone(connections[i])) {
			continue;
		}
		if (connections[i].flags & CONNECT_DEFERRED) {
			// Queued for later, so the result and any error of the call aren't seen here.
			engine::queue_call(callable, p_values, p_count);
			continue;
		}
		Variant result;
		GDExtensionCallError error;
		engine::call_callable(callable, args, p_count, result, error);
		// A target that turns out to be gone isn't reported, since that is no mistake of the
		// emitter. Other errors are printed, and the remaining handlers are still called.
		if (error.error != GDEXTENSION_CALL_OK && error.error != GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL) {
			ERR_PRINT("Error calling from signal '" + String(signal) + "' to callable: " +
					engine::call_error_text(VariantAccess::text_of(callable), args, p_count, error));
		}
	}
	return OK;
}

// Translation, deletion.

void Object::set_message_translation(bool p_enable) { ObjectAccess::extra(this).translates = p_enable; }
bool Object::can_translate_messages() const { return !extra || extra->translates; }
String Object::tr(const StringName &p_message, const StringName &p_context) const { return p_message; }
String Object::tr_n(const StringName &p_message, const StringName &p_plural_message, int32_t p_n,
		const StringName &p_context) const {
	// Only 1 takes the singular. 0, 5 and negative numbers take the plural.
	return p_n == 1 ? p_message : p_plural_message;
}
bool Object::is_queued_for_deletion() const { return queued_for_deletion; }
// Has an effect only during the notification before deletion, as object_delete() sets the flag
// just before it and reads it again right after.
void Object::cancel_free() { ObjectAccess::extra(this).is_dying = false; }

// What scripts call by these names with any number of arguments.

static std::vector<Variant> copy_values(const Variant **p_args, GDExtensionInt p_from, GDExtensionInt p_count) {
	// The callers get pointers to values that can lie anywhere, while call_later() and emit_with()
	// want them side by side.
	std::vector<Variant> values;
	for (GDExtensionInt i = p_from; i < p_count; i++) {
		values.push_back(*p_args[i]);
	}
	return values;
}
static bool has_name(GDExtensionInt p_count, GDExtensionCallError &r_error) {
	// The first argument is the name of the method or signal. If it is missing, the error says
	// that 1 argument was expected.
	r_error = {p_count > 0 ? GDEXTENSION_CALL_OK : GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, 1};
	return p_count > 0;
}
Variant Object::_call_bind(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error) {
	// The name is taken off, so the method sees the remaining arguments from 0 on.
	return has_name(p_count, r_error) ? ObjectAccess::callp(this, *p_args[0], p_args + 1, (int)p_count - 1, r_error)
									  : Variant();
}
Variant Object::_call_deferred_bind(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error) {
	if (has_name(p_count, r_error)) {
		const std::vector<Variant> values = copy_values(p_args, 1, p_count);
		call_later(*p_args[0], values.data(), (int)values.size());
	}
	return Variant();
}
Variant Object::_emit_signal_bind(const Variant **p_args, GDExtensionInt p_count, GDExtensionCallError &r_error) {
	if (!has_name(p_count, r_error)) {
		// The outcome is an error code here, so a missing name gives one as well and not nil.
		return ERR_INVALID_PARAMETER;
	}
	const std::vector<Variant> values = copy_values(p_args, 1, p_count);
	return emit_with(*p_args[0], values.data(), (int)values.size());
}

// Makes the methods, signals and constants known by name, which is how find_method() and
// find_signal() get at them. Scripts depend on these names, their argument order and the defaults,
// so a change to any of them changes what scripts can call.
void Object::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_class"), &Object::get_class);
	ClassDB::bind_method(D_METHOD("is_class", "class"), &Object::is_class);
	ClassDB::bind_method(D_METHOD("set", "property", "value"), &Object::set);
	ClassDB::bind_method(D_METHOD("get", "property"), &Object::get);
	ClassDB::bind_method(D_METHOD("set_indexed", "property_path", "value"), &Object::set_indexed);
	ClassDB::bind_method(D_METHOD("get_indexed", "property_path"), &Object::get_indexed);
	ClassDB::bind_method(D_METHOD("get_property_list"), &Object::get_property_list);
	ClassDB::bind_method(D_METHOD("get_method_list"), &Object::get_method_list);
	ClassDB::bind_method(D_METHOD("property_can_revert", "property"), &Object::property_can_revert);
	ClassDB::bind_method(D_METHOD("property_get_revert", "property"), &Object::property_get_revert);
	// A default belongs to the last argument, so "what" has to be given and "reversed" may be left
	// out.
	ClassDB::bind_method(D_METHOD("notification", "what", "reversed"), &Object::notification, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("to_string"), &Object::to_string);
	ClassDB::bind_method(D_METHOD("get_instance_id"), &Object::get_instance_id);
	ClassDB::bind_method(D_METHOD("set_script", "script"), &Object::set_script);
	ClassDB::bind_method(D_METHOD("get_script"), &Object::get_script);
	ClassDB::bind_method(D_METHOD("set_meta", "name", "value"), &Object::set_meta);
	ClassDB::bind_method(D_METHOD("remove_meta", "name"), &Object::remove_meta);
	ClassDB::bind_method(D_METHOD("get_meta", "name", "default"), &Object::get_meta, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("has_meta", "name"), &Object::has_meta);
	ClassDB::bind_method(D_METHOD("get_meta_list"), &Object::get_meta_list);
	ClassDB::bind_method(D_METHOD("add_user_signal", "signal", "arguments"), &Object::add_user_signal, DEFVAL(Array()));
	ClassDB::bind_method(D_METHOD("has_user_signal", "signal"), &Object::has_user_signal);
	ClassDB::bind_method(D_METHOD("remove_user_signal", "signal"), &Object::remove_user_signal);
	ClassDB::bind_method(D_METHOD("set_deferred", "property", "value"), &Object::set_deferred);
	ClassDB::bind_method(D_METHOD("callv", "method", "arg_array"), &Object::callv);
	ClassDB::bind_method(D_METHOD("has_method", "method"), &Object::has_method);
	ClassDB::bind_method(D_METHOD("get_method_argument_count", "method"), &Object::get_method_argument_count);
	ClassDB::bind_method(D_METHOD("has_signal", "signal"), &Object::has_signal);
	ClassDB::bind_method(D_METHOD("get_signal_list"), &Object::get_signal_list);
	ClassDB::bind_method(D_METHOD("get_signal_connection_list", "signal"), &Object::get_signal_connection_list);
	ClassDB::bind_method(D_METHOD("get_incoming_connections"), &Object::get_incoming_connections);
	ClassDB::bind_method(D_METHOD("connect", "signal", "callable", "flags"), &Object::connect, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("disconnect", "signal", "callable"), &Object::disconnect);
	ClassDB::bind_method(D_METHOD("is_connected", "signal", "callable"), &Object::is_connected);
	ClassDB::bind_method(D_METHOD("has_connections", "signal"), &Object::has_connections);
	ClassDB::bind_method(D_METHOD("set_block_signals", "enable"), &Object::set_block_signals);
	ClassDB::bind_method(D_METHOD("is_blocking_signals"), &Object::is_blocking_signals);
	ClassDB::bind_method(D_METHOD("notify_property_list_changed"), &Object::notify_property_list_changed);
	ClassDB::bind_method(D_METHOD("set_message_translation", "enable"), &Object::set_message_translation);
	ClassDB::bind_method(D_METHOD("can_translate_messages"), &Object::can_translate_messages);
	ClassDB::bind_method(D_METHOD("tr", "message", "context"), &Object::tr, DEFVAL(StringName()));
	ClassDB::bind_method(
			D_METHOD("tr_n", "message", "plural_message", "n", "context"), &Object::tr_n, DEFVAL(StringName()));
	ClassDB::bind_method(D_METHOD("is_queued_for_deletion"), &Object::is_queued_for_deletion);
	ClassDB::bind_method(D_METHOD("cancel_free"), &Object::cancel_free);
	// For methods with any number of arguments only the first is described. The rest arrive as
	// they were given and are sorted out by the functions above.
	const auto vararg = [](const char *p_name, const char *p_first, auto p_method) {
		const MethodInfo info(StringName(p_name), PropertyInfo(Variant::STRING_NAME, p_first));
		ClassDB::bind_vararg_method(METHOD_FLAG_DEFAULT, p_name, p_method, info);
	};
	vararg("call", "method", &Object::_call_bind);
	vararg("call_deferred", "method", &Object::_call_deferred_bind);
	vararg("emit_signal", "signal", &Object::_emit_signal_bind);
	ADD_SIGNAL(MethodInfo("script_changed"));
	ADD_SIGNAL(MethodInfo("property_list_changed"));
	// Without these a script would have to pass the flags of connect() as bare numbers.
	BIND_ENUM_CONSTANT(CONNECT_DEFERRED);
	BIND_ENUM_CONSTANT(CONNECT_PERSIST);
	BIND_ENUM_CONSTANT(CONNECT_ONE_SHOT);
	BIND_ENUM_CONSTANT(CONNECT_REFERENCE_COUNTED);
	BIND_ENUM_CONSTANT(CONNECT_APPEND_SOURCE_OBJECT);
	BIND_CONSTANT(NOTIFICATION_POSTINITIALIZE);
	BIND_CONSTANT(NOTIFICATION_PREDELETE);
	BIND_CONSTANT(NOTIFICATION_EXTENSION_RELOADED);
}

// Script methods.

bool internal::has_script_method(const Object *p_object, const StringName &p_method) {
	const ScriptInstance *instance = ObjectAccess::script_instance(p_object);
	return instance && instance->has_method(p_method);
}

bool internal::call_script_method(
		const Object *p_object, const StringName &p_method, const Variant *p_values, int p_count, Variant &r_result) {
	ScriptInstance *instance = ObjectAccess::script_instance(p_object);
	// False tells the caller that the script didn't handle the call, so that it can go on with the
	// class's own method.
	if (!instance || !instance->has_method(p_method)) {
		return false;
	}
	std::array<const Variant *, 8> args = {};
	// The pointers are kept in a fixed array, so more than eight arguments are refused with an
	// error.
	ERR_FAIL_COND_V(p_count > (int)args.size(), false);
	for (int i = 0; i < p_count; i++) {
		args[i] = p_values + i;
	}
	GDExtensionCallError error;
	r_result = instance->callp(p_method, args.data(), p_count, error);
	// False also stands for a call that the script has but that failed. r_result was written in
	// that case too, so it counts only after true.
	return error.error == GDEXTENSION_CALL_OK;
}

} // namespace godot
