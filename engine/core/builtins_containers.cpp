// What scripts can do with lists, tables, callables, signals and ids of servers' things.
#include "core/builtin.hpp"
#include "core/message_queue.hpp"
#include "core/object_access.hpp"

using namespace godot;
using engine::BuiltinBinder;

namespace {

// Puts the arguments in one row, since the queue and the signal's emit take a pointer to Variants,
// while a bound call gets a pointer to pointers. With no arguments the vector is empty and the
// count is 0.
std::vector<Variant> copied(const Variant **p_args, int p_count) {
	std::vector<Variant> values;
	for (int i = 0; i < p_count; i++) {
		values.push_back(*p_args[i]);
	}
	return values;
}

// The same arguments as an untyped Array, which is what callv and bindv take.
Array listed(const Variant **p_args, int p_count) {
	Array values;
	for (int i = 0; i < p_count; i++) {
		values.push_back(*p_args[i]);
	}
	return values;
}

// A binder needs a function's address and a C++ constructor has none, so this wraps it. It is
// reached only with exactly four arguments; Array(a) is answered earlier, in construct.
Array typed_array(const Array &p_base, int64_t p_type, const StringName &p_class, const Variant &p_script) {
	return Array(p_base, p_type, p_class, p_script);
}

// Stands in for the Dictionary constructor in the same way. The three values for the key come
// before the three for the value, and all seven must be given.
Dictionary typed_dictionary(const Dictionary &p_base, int64_t p_key_type, const StringName &p_key_class,
		const Variant &p_key_script, int64_t p_value_type, const StringName &p_value_class,
		const Variant &p_value_script) {
	return Dictionary(p_base, p_key_type, p_key_class, p_key_script, p_value_type, p_value_class, p_value_script);
}

// Serves as the constructor of both Callable and Signal, which are each made from an object and a
// name.
template <typename T>
T member_of(Object *p_object, const StringName &p_name) {
	return T(p_object, p_name);
}

} // namespace

// The names given with each method are in the order of its C++ parameters, and the defaults fill
// that list from its end. Both must be kept in step with the signature, as the compiler checks
// neither.
ENGINE_BUILTINS(array) {
	BuiltinBinder<Array> b;
	b.method<&Array::size>("size");
	b.method<&Array::is_empty>("is_empty");
	b.method<&Array::clear>("clear");
	b.method<&Array::hash>("hash");
	b.method<&Array::assign>("assign", {"array"});
	b.method<&Array::get>("get", {"index"});
	b.method<&Array::set>("set", {"index", "value"});
	b.method<&Array::push_back>("push_back", {"value"});
	b.method<&Array::push_front>("push_front", {"value"});
	b.method<&Array::append>("append", {"value"});
	b.method<&Array::append_array>("append_array", {"array"});
	b.method<&Array::resize>("resize", {"size"});
	b.method<&Array::insert>("insert", {"position", "value"});
	b.method<&Array::remove_at>("remove_at", {"position"});
	b.method<&Array::fill>("fill", {"value"});
	b.method<&Array::erase>("erase", {"value"});
	b.method<&Array::front>("front");
	b.method<&Array::back>("back");
	b.method<&Array::pick_random>("pick_random");
	b.method<&Array::find>("find", {"what", "from"}, {0});
	b.method<&Array::find_custom>("find_custom", {"method", "from"}, {0});
	// A start of -1 means the last element, from where the search runs towards the front.
	b.method<&Array::rfind>("rfind", {"what", "from"}, {-1});
	b.method<&Array::rfind_custom>("rfind_custom", {"method", "from"}, {-1});
	b.method<&Array::count>("count", {"value"});
	b.method<&Array::has>("has", {"value"});
	b.method<&Array::pop_back>("pop_back");
	b.method<&Array::pop_front>("pop_front");
	b.method<&Array::pop_at>("pop_at", {"position"});
	b.method<&Array::sort>("sort");
	b.method<&Array::sort_custom>("sort_custom", {"func"});
	b.method<&Array::shuffle>("shuffle");
	// With before true the result is the place ahead of equal elements, otherwise the one after
	// them: for 2 in [1, 2, 2, 3] that is 1 or 3. The array must already be sorted.
	b.method<&Array::bsearch>("bsearch", {"value", "before"}, {true});
	b.method<&Array::bsearch_custom>("bsearch_custom", {"value", "func", "before"}, {true});
	b.method<&Array::reverse>("reverse");
	b.method<&Array::duplicate>("duplicate", {"deep"}, {false});
	b.method<&Array::duplicate_deep>("duplicate_deep", {"deep_subresources_mode"}, {1});
	// The default end is the largest 32-bit integer, which is cut down to the array's size:
	// slice(1) of [5, 6, 7] gives [6, 7].
	b.method<&Array::slice>("slice", {"begin", "end", "step", "deep"}, {2147483647, 1, false});
	b.method<&Array::filter>("filter", {"method"});
	b.method<&Array::map>("map", {"method"});
	// A null accum means that the first element is the start. Adding up [1, 2, 3] begins at 1 and
	// gives 6; with an accum of 10 it gives 16.
	b.method<&Array::reduce>("reduce", {"method", "accum"}, {Variant()});
	b.method<&Array::any>("any", {"method"});
	b.method<&Array::all>("all", {"method"});
	b.method<&Array::max>("max");
	b.method<&Array::min>("min");
	b.method<&Array::is_typed>("is_typed");
	b.method<&Array::is_same_typed>("is_same_typed", {"array"});
	b.method<&Array::get_typed_builtin>("get_typed_builtin");
	b.method<&Array::get_typed_class_name>("get_typed_class_name");
	b.method<&Array::get_typed_script>("get_typed_script");
	b.method<&Array::make_read_only>("make_read_only");
	b.method<&Array::is_read_only>("is_read_only");
	b.constructor<&typed_array>({"base", "type", "class_name", "script"});
}

ENGINE_BUILTINS(dictionary) {
	using D = Dictionary;
	BuiltinBinder<D> b;
	b.method<&D::size>("size");
	b.method<&D::is_empty>("is_empty");
	b.method<&D::clear>("clear");
	b.method<&D::assign>("assign", {"dictionary"});
	b.method<&D::sort>("sort");
	// Without overwrite, keys already there keep their values: {a: 1} merged with {a: 2, b: 3}
	// becomes {a: 1, b: 3}. merge changes the dictionary itself, merged returns a new one.
	b.method<&D::merge>("merge", {"dictionary", "overwrite"}, {false});
	b.method<&D::merged>("merged", {"dictionary", "overwrite"}, {false});
	b.method<&D::has>("has", {"key"});
	b.method<&D::has_all>("has_all", {"keys"});
	b.method<&D::find_key>("find_key", {"value"});
	b.method<&D::erase>("erase", {"key"});
	b.method<&D::hash>("hash");
	b.method<&D::keys>("keys");
	b.method<&D::values>("values");
	b.method<&D::duplicate>("duplicate", {"deep"}, {false});
	b.method<&D::duplicate_deep>("duplicate_deep", {"deep_subresources_mode"}, {1});
	// With the default left out, a missing key and a key that holds null both give null; has tells
	// them apart. get leaves the dictionary alone, while get_or_add also stores the default.
	b.method<&D::get>("get", {"key", "default"}, {Variant()});
	b.method<&D::get_or_add>("get_or_add", {"key", "default"}, {Variant()});
	b.method<&D::set>("set", {"key", "value"});
	b.method<&D::is_typed>("is_typed");
	b.method<&D::is_typed_key>("is_typed_key");
	b.method<&D::is_typed_value>("is_typed_value");
	b.method<&D::is_same_typed>("is_same_typed", {"dictionary"});
	b.method<&D::get_typed_key_builtin>("get_typed_key_builtin");
	b.method<&D::get_typed_value_builtin>("get_typed_value_builtin");
	b.method<&D::get_typed_key_class_name>("get_typed_key_class_name");
	b.method<&D::get_typed_value_class_name>("get_typed_value_class_name");
	b.method<&D::get_typed_key_script>("get_typed_key_script");
	b.method<&D::get_typed_value_script>("get_typed_value_script");
	b.method<&D::make_read_only>("make_read_only");
	b.method<&D::is_read_only>("is_read_only");
	// There is no default for recursion_count, so a call with the dictionary alone fails with too
	// few arguments.
	b.method<&D::recursive_equal>("recursive_equal", {"dictionary", "recursion_count"});
	b.constructor<&typed_dictionary>(
			{"base", "key_type", "key_class_name", "key_script", "value_type", "value_class_name", "value_script"});
}

ENGINE_BUILTINS(callable) {
	using C = Callable;
	BuiltinBinder<C> b;
	b.method<&C::callv>("callv", {"arguments"});
	b.method<&C::is_null>("is_null");
	b.method<&C::is_custom>("is_custom");
	b.method<&C::is_standard>("is_standard");
	b.method<&C::is_valid>("is_valid");
	b.method<&C::get_object>("get_object");
	b.method<&C::get_object_id>("get_object_id");
	b.method<&C::get_method>("get_method");
	b.method<&C::get_argument_count>("get_argument_count");
	b.method<&C::get_bound_arguments_count>("get_bound_arguments_count");
	b.method<&C::get_bound_arguments>("get_bound_arguments");
	b.method<&C::get_unbound_arguments_count>("get_unbound_arguments_count");
	b.method<&C::hash>("hash");
	b.method<&C::bindv>("bindv", {"arguments"});
	b.method<&C::unbind>("unbind", {"argcount"});
	// call, bind and call_deferred take any number of arguments, so they can't go through method,
	// which reads a fixed list from the signature. The lambdas must capture nothing, or they
	// wouldn't convert to a plain function pointer.
	b.vararg_method("call", [](Variant *p_self, const Variant **p_args, int p_count, Variant &r_result) {
		r_result = p_self->operator Callable().callv(listed(p_args, p_count));
	});
	// Returns a new callable and leaves this one as it was. Bound values follow those of the call:
	// after bind(3), call(1, 2) passes 1, 2, 3.
	b.vararg_method("bind", [](Variant *p_self, const Variant **p_args, int p_count, Variant &r_result) {
		r_result = p_self->operator Callable().bindv(listed(p_args, p_count));
	});
	b.vararg_method(
			"call_deferred",
			[](Variant *p_self, const Variant **p_args, int p_count, Variant &) {
				// The copied vector lives only until the end of this statement, so queue_call
				// mustn't hold on to the pointer after it returns.
				engine::queue_call(*p_self, copied(p_args, p_count).data(), p_count);
			},
			false);
	// Called on the type without a value. Unlike the constructor below it takes any Variant, so it
	// can also make a callable for a method of a value type such as Array.
	b.static_method<&C::create>("create", {"variant", "method"});
	b.constructor<&member_of<Callable>>({"object", "method"});
}

ENGINE_BUILTINS(signal) {
	using S = Signal;
	BuiltinBinder<S> b;
	b.method<&S::is_null>("is_null");
	b.method<&S::get_object>("get_object");
	b.method<&S::get_object_id>("get_object_id");
	b.method<&S::get_name>("get_name");
	// Flags of 0 make a plain connection: called at once on each emit and kept until disconnected.
	b.method<&S::connect>("connect", {"callable", "flags"}, {0});
	b.method<&S::disconnect>("disconnect", {"callable"});
	b.method<&S::is_connected>("is_connected", {"callable"});
	b.method<&S::get_connections>("get_connections");
	b.method<&S::has_connections>("has_connections");
	b.vararg_method(
			"emit",
			[](Variant *p_self, const Variant **p_args, int p_count, Variant &) {
				const Signal signal = *p_self;
				Object *object = signal.get_object();
				// A signal holds its object by id, so the object may be gone by now. The emit then
				// ends with this message and no handler runs.
				ERR_FAIL_NULL_MSG(object, "Can't emit a signal of an object that was freed.");
				// The arguments are copied before any handler runs, so one that assigns to the
				// caller's variables doesn't change what the next one gets.
				engine::ObjectAccess::emit(object, signal.get_name(), copied(p_args, p_count).data(), p_count);
			},
			false);
	b.constructor<&member_of<Signal>>({"object", "signal"});
}

// No constructor is listed: RID() and a copy of another RID are both answered by construct itself.
ENGINE_BUILTINS(rid) {
	BuiltinBinder<RID> b;
	b.method<&RID::is_valid>("is_valid");
	b.method<&RID::get_id>("get_id");
}
