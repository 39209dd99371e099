// Calling things: methods by name, custom callables, values bound to them; and signals as values.
#include "core/containers.hpp"
#include "core/message_queue.hpp"
#include "core/object_access.hpp"

#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;
using engine::ObjectAccess;
using engine::VariantAccess;

namespace {

// Runs calls on objects and on custom callables, and lets signals be handled as values. A Callable
// holds either an object's id with a method name or a counted handle on a CallableCustom, and
// call_callable chooses between the two. bindv, bound_to and unbind wrap a callable in a
// BoundCallable, which rearranges the arguments of each call and passes them to the one inside, so
// layers can nest. MethodCallable leads to a C++ method through its MethodBind. Objects are kept
// by id and looked up again on use, so one that has been freed is noticed.
uint32_t hash_pointer(const void *p_pointer) { return (uint32_t)((uintptr_t)p_pointer >> 4) * 2654435761u; }

/// A callable with values that follow, or cut off, the call's own.
class BoundCallable : public CallableCustom {
public:
	Callable inner;
	std::vector<Variant> bound;
	// How many of the call's last arguments are dropped before the bound values are added.
	int unbound = 0;

	// Built from the same three fields that equal compares, so that equal callables hash alike.
	uint32_t hash() const override {
		uint32_t hash = (uint32_t)inner.hash() * 31 + (uint32_t)unbound;
		for (const Variant &value : bound) {
			hash = hash * 31 + value.hash();
		}
		return hash;
	}
	String get_as_text() const override { return VariantAccess::text_of(inner); }
	// The casts need both sides to be BoundCallable. Callable::operator== sees to that by first
	// checking that both name this same function.
	static bool equal(const CallableCustom *p_a, const CallableCustom *p_b) {
		const BoundCallable *a = static_cast<const BoundCallable *>(p_a);
		const BoundCallable *b = static_cast<const BoundCallable *>(p_b);
		return a->inner == b->inner && a->unbound == b->unbound && a->bound == b->bound;
	}
	// Orders by address, which says nothing about what the callables hold.
	static bool less(const CallableCustom *p_a, const CallableCustom *p_b) { return p_a < p_b; }
	CompareEqualFunc get_compare_equal_func() const override { return &equal; }
	CompareLessFunc get_compare_less_func() const override { return &less; }
	bool is_valid() const override { return inner.is_valid(); }
	ObjectID get_object() const override { return ObjectID((uint64_t)inner.get_object_id()); }
	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = true;
		// What a caller has to pass. If the inner method takes 3, binding 1 value leaves 2, and
		// unbinding 1 asks for 4, since the extra one is dropped. Binding more than the method
		// takes stops at 0.
		return std::max(0, (int)inner.get_argument_count() - (int)bound.size() + unbound);
	}
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override {
		// Dropping more arguments than were given would put the end of the range below before its
		// start.
		if (p_argcount < unbound) {
			r_call_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, unbound};
			return;
		}
		// Leaves out the last unbound arguments; the bound values come after the rest. A call with
		// 1, 2 and a bound 9 passes on 1, 2, 9.
		std::vector<const Variant *> all(p_arguments, p_arguments + p_argcount - unbound);
		for (const Variant &value : bound) {
			// These pointers only make room at the end; the loop below replaces them.
			all.push_back(&value);
		}
		// The call may drop this very callable.
		const Callable kept = inner;
		const std::vector<Variant> values = bound;
		for (size_t i = 0; i < values.size(); i++) {
			// Points the tail at the local copies, which last through the call even if this object
			// does not. With 2 arguments and 1 bound value, entry 3 - 1 + 0 = 2 is replaced.
			all[all.size() - values.size() + i] = &values[i];
		}
		engine::call_callable(kept, all.data(), (int)all.size(), r_return_value, r_call_error);
	}
};

Callable bound(const Callable &p_callable, std::vector<Variant> p_values, int p_unbound) {
	BoundCallable *custom = memnew(BoundCallable);
	custom->inner = p_callable;
	custom->bound = std::move(p_values);
	custom->unbound = p_unbound;
	// The Callable takes the first handle, and the last handle to go deletes custom.
	return Callable(custom);
}

// Null for a standard callable and for other kinds of custom ones, which is where the walks
// through the layers end.
const BoundCallable *as_bound(const Callable &p_callable) {
	return dynamic_cast<const BoundCallable *>(VariantAccess::custom(p_callable));
}

} // namespace

void engine::call_callable(const Callable &p_callable, const Variant **p_args, int p_count, Variant &r_result,
		GDExtensionCallError &r_error) {
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	if (VariantAccess::custom(p_callable)) {
		// A handle of its own keeps the custom callable alive while it runs, even if the call
		// drops p_callable.
		const Callable kept = p_callable;
		if (!kept.is_valid()) {
			r_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
			return;
		}
		VariantAccess::custom(kept)->call(p_args, p_count, r_result, r_error);
		return;
	}
	// The id is looked up now, so a freed object gives null and the caller gets an error instead
	// of a call.
	Object *object = p_callable.get_object();
	if (!object) {
		r_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
		return;
	}
	r_result = ObjectAccess::callp(object, p_callable.get_method(), p_args, p_count, r_error);
}

// Having no object counts as valid; an id whose object is gone does not.
bool CallableCustom::is_valid() const {
	const ObjectID object = get_object();
	return object.is_null() || ObjectDB::get_instance(object) != nullptr;
}
// Unknown unless a subclass knows better, in which case Callable::get_argument_count answers 0.
int CallableCustom::get_argument_count(bool &r_is_valid) const {
	r_is_valid = false;
	return 0;
}

// Copying object also carries over the pointer of a custom callable, so the copy has to be counted
// as one more handle.
Callable::Callable(const Callable &p_from) : method(p_from.method), object(p_from.object) {
	if (CallableCustom *code = VariantAccess::custom(*this)) {
		code->handles++;
	}
}
// The handle changes owner, so the count stays the same. The source must be emptied, or its
// destructor would give up a handle it no longer has.
Callable::Callable(Callable &&p_other) noexcept : method(p_other.method), object(p_other.object) {
	p_other.method = StringName();
	p_other.object = 0;
}
Callable::Callable(Object *p_object, const StringName &p_method) : method(p_method) {
	ERR_FAIL_COND_MSG(p_method.is_empty(), "Method argument to Callable constructor must be a non-empty string.");
	object = p_object ? p_object->get_instance_id() : 0;
}
Callable::Callable(CallableCustom *p_custom) {
	custom = p_custom;
	if (custom) {
		custom->handles++;
	}
}
Callable::~Callable() {
	CallableCustom *code = VariantAccess::custom(*this);
	// fetch_sub returns the count from before, so 1 means this was the last handle. Just one
	// thread can see that 1, so the object is deleted once.
	if (code && code->handles.fetch_sub(1) == 1) {
		memdelete(code);
	}
}
Callable &Callable::operator=(const Callable &p_other) {
	// Takes its new handle before the old one is let go, which happens when copy dies at the end.
	// A callable assigned to itself thus keeps its last handle.
	Callable copy(p_other);
	std::swap(method, copy.method);
	std::swap(object, copy.object);
	return *this;
}
Callable &Callable::operator=(Callable &&p_other) noexcept {
	// What this callable held goes to p_other and is released when that one is.
	std::swap(method, p_other.method);
	std::swap(object, p_other.object);
	return *this;
}

Callable Callable::create(const Variant &p_variant, const StringName &p_method) {
	ERR_FAIL_COND_V_MSG(p_variant.get_type() != Variant::OBJECT, Callable(), "Callables are made of objects here.");
	return Callable(p_variant.get_validated_object(), p_method);
}

bool Callable::is_null() const { return object == 0; }
bool Callable::is_custom() const { return VariantAccess::custom(*this) != nullptr; }
bool Callable::is_standard() const { return !method.is_empty(); }
bool Callable::is_valid() const {
	if (const CallableCustom *code = VariantAccess::custom(*this)) {
		return code->is_valid();
	}
	const Object *owner = get_object();
	return owner && owner->has_method(method);
}
int64_t Callable::get_object_id() const {
	const CallableCustom *code = VariantAccess::custom(*this);
	// For a custom callable the field is no object id, so the custom callable itself is asked.
	return code ? (int64_t)(uint64_t)code->get_object() : (int64_t)object;
}
Object *Callable::get_object() const { return ObjectDB::get_instance((uint64_t)get_object_id()); }
StringName Callable::get_method() const {
	const BoundCallable *outer = as_bound(*this);
	// Goes down through the bound layers by recursion to the innermost callable, since a
	// BoundCallable has no method name of its own.
	return outer ? outer->inner.get_method() : method;
}
int64_t Callable::get_argument_count() const {
	if (const CallableCustom *code = VariantAccess::custom(*this)) {
		bool known = false;
		const int count = code->get_argument_count(known);
		return known ? count : 0;
	}
	const Object *owner = get_object();
	return owner ? owner->get_method_argument_count(method) : 0;
}
int64_t Callable::get_bound_arguments_count() const { return get_bound_arguments().size(); }
int64_t Callable::get_unbound_arguments_count() const {
	const BoundCallable *outer = as_bound(*this);
	// Adds up the layers: unbind(1) followed by unbind(2) gives 3.
	return outer ? outer->unbound + outer->inner.get_unbound_arguments_count() : 0;
}
Array Callable::get_bound_arguments() const {
	Array values;
	// From the outermost layer inwards, the order in which the values are passed: after bind(1)
	// and then bind(2), a call with 0 hands over 0, 2, 1, and this gives 2, 1.
	for (const BoundCallable *outer = as_bound(*this); outer; outer = as_bound(outer->inner)) {
		for (const Variant &value : outer->bound) {
			values.push_back(value);
		}
	}
	return values;
}
int64_t Callable::hash() const {
	const CallableCustom *code = VariantAccess::custom(*this);
	// Folds the upper half of the id into the lower one, which would otherwise be lost in the cut
	// to 32 bits.
	return code ? code->hash() : method.hash() * 31 + (uint32_t)(object ^ object >> 32);
}

Callable Callable::bindv(const Array &p_arguments) const { return bound(*this, engine::items_of(p_arguments), 0); }
Callable Callable::bound_to(const Variant *p_values, int p_count) const {
	return bound(*this, std::vector<Variant>(p_values, p_values + p_count), 0);
}
Callable Callable::unbind(int64_t p_argcount) const {
	// A count below 1 is reported, and the callable comes back without a new layer.
	ERR_FAIL_COND_V_MSG(p_argcount <= 0, *this, "Amount of unbind() arguments must be 1 or greater.");
	return bound(*this, {}, (int)p_argcount);
}

Variant Callable::callv(const Array &p_arguments) const {
	// What items_of returns lives until the end of the whole statement, so the pointer into it
	// holds during the call.
	return call_with(engine::items_of(p_arguments).data(), (int)p_arguments.size());
}

Variant Callable::call_with(const Variant *p_values, int p_count) const {
	std::vector<const Variant *> args(p_count);
	for (int i = 0; i < p_count; i++) {
		args[i] = p_values + i;
	}
	Variant result;
	GDExtensionCallError error;
	// Read before the call, which may drop this callable; the error text then needs nothing more
	// from it.
	const String text = get_method();
	engine::call_callable(*this, args.data(), p_count, result, error);
	if (error.error != GDEXTENSION_CALL_OK) {
		ERR_PRINT("Error calling a callable: " + engine::call_error_text(text, args.data(), p_count, error));
	}
	return result;
}
void Callable::call_later(const Variant *p_values, int p_count) const { engine::queue_call(*this, p_values, p_count); }

bool Callable::operator==(const Callable &p_other) const {
	const CallableCustom *own = VariantAccess::custom(*this);
	const CallableCustom *other = VariantAccess::custom(p_other);
	if (!own || !other) {
		return method == p_other.method && object == p_other.object;
	}
	// Two custom callables can be equal without being the same object. The compare functions must
	// match first, because each one casts both sides to its own class.
	return own == other ||
			(own->get_compare_equal_func() == other->get_compare_equal_func() &&
					own->get_compare_equal_func()(own, other));
}

String VariantAccess::text_of(const Callable &p_callable) {
	if (const CallableCustom *code = custom(p_callable)) {
		return code->get_as_text();
	}
	const Object *owner = p_callable.get_object();
	if (owner) {
		return owner->get_class() + "::" + String(p_callable.method);
	}
	// The object is gone but its id is known, so the method name still shows; without an id both
	// parts are null.
	return p_callable.object ? "null::" + String(p_callable.method) : String("null::null");
}

// Callables of C++ methods.

Callable internal::make_callable(MethodBind *p_bind, const Object *p_object, const char *p_text) {
	return Callable(memnew(MethodCallable(p_bind, p_object, p_text)));
}
uint32_t internal::MethodCallable::hash() const {
	// Mixes the two things that is_same compares, so equal callables hash alike.
	return hash_pointer((void *)bind->get_pointer().address()) ^ (uint32_t)object;
}
String internal::MethodCallable::get_as_text() const { return String(text).trim_prefix("&"); }
static bool same_method(const CallableCustom *p_a, const CallableCustom *p_b) {
	return static_cast<const internal::MethodCallable *>(p_a)->is_same(
			*static_cast<const internal::MethodCallable *>(p_b));
}
static bool method_before(const CallableCustom *p_a, const CallableCustom *p_b) { return p_a < p_b; }
bool internal::MethodCallable::is_same(const MethodCallable &p_other) const {
	return object == p_other.object && bind->get_pointer() == p_other.bind->get_pointer();
}
CallableCustom::CompareEqualFunc internal::MethodCallable::get_compare_equal_func() const { return &same_method; }
CallableCustom::CompareLessFunc internal::MethodCallable::get_compare_less_func() const { return &method_before; }
// A static method needs no object, so it stays valid without one.
bool internal::MethodCallable::is_valid() const { return bind->is_static() || ObjectDB::get_instance(object); }
ObjectID internal::MethodCallable::get_object() const { return ObjectID(object); }
int internal::MethodCallable::get_argument_count(bool &r_is_valid) const {
	r_is_valid = true;
	return bind->get_argument_count();
}
void internal::MethodCallable::call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
		GDExtensionCallError &r_call_error) const {
	// A static method gets no instance. A freed object gives null as well, but call_callable asks
	// is_valid before it comes here.
	Object *instance = bind->is_static() ? nullptr : ObjectDB::get_instance(object);
	r_return_value = bind->call(
			instance, reinterpret_cast<const GDExtensionConstVariantPtr *>(p_arguments), p_argcount, r_call_error);
}

// Signals as values.

Signal::Signal(Object *p_object, const StringName &p_signal) :
		name(p_signal), object(p_object ? p_object->get_instance_id() : 0) {}
// A signal whose object has been freed is not null by this: its id and name are still set, while
// get_object finds nothing.
bool Signal::is_null() const { return object == 0 && name.is_empty(); }
Object *Signal::get_object() const { return ObjectDB::get_instance(object); }
int64_t Signal::get_object_id() const { return (int64_t)object; }
StringName Signal::get_name() const { return name; }
int64_t Signal::connect(const Callable &p_callable, int64_t p_flags) {
	Object *owner = get_object();
	// Changing connections or emitting without a living object is reported as an error, whereas
	// get_connections and has_connections quietly answer empty and false.
	ERR_FAIL_NULL_V(owner, ERR_UNCONFIGURED);
	return owner->connect(name, p_callable, (uint32_t)p_flags);
}
void Signal::disconnect(const Callable &p_callable) {
	Object *owner = get_object();
	ERR_FAIL_NULL(owner);
	owner->disconnect(name, p_callable);
}
bool Signal::is_connected(const Callable &p_callable) const {
	const Object *owner = get_object();
	ERR_FAIL_NULL_V(owner, false);
	return owner->is_connected(name, p_callable);
}
Array Signal::get_connections() const {
	const Object *owner = get_object();
	return owner ? Array(owner->get_signal_connection_list(name)) : Array();
}
bool Signal::has_connections() const {
	const Object *owner = get_object();
	return owner && owner->has_connections(name);
}
void Signal::emit_with(const Variant *p_values, int p_count) const {
	Object *owner = get_object();
	ERR_FAIL_NULL(owner);
	ObjectAccess::emit(owner, name, p_values, p_count);
}
String VariantAccess::text_of(const Signal &p_signal) {
	const Object *owner = p_signal.get_object();
	// For a signal named opened on a Node this reads "Node::[signal]opened", and
	// "null::[signal]opened" once the node is gone.
	return (owner ? owner->get_class() : String("null")) + "::[signal]" + String(p_signal.name);
}
