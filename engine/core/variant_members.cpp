// Calling a method, reading a member and walking over a value, by name or key, whatever its type.
#include "core/builtin.hpp"
#include "core/object_access.hpp"

#include <cmath>

using namespace godot;
using engine::VariantAccess;

// Reads, writes, calls and walks a Variant by choosing a path from the type it holds. Objects are
// checked for being alive and handed to the engine's object access, while other values use tables
// of built-in methods and members. Keyed access splits into named access for text and indexed
// access for numbers, and indexing a vector turns its number back into a member name. Failures are
// told through the error or flag arguments, with no exceptions. A walk begins with iter_init, then
// alternates iter_get and iter_next for as long as the last step returned true, with its whole
// position kept in the caller's iterator.
void Variant::callp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_ret,
		GDExtensionCallError &r_error) {
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	if (type == OBJECT) {
		Object *object = get_validated_object();
		if (!object) {
			r_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
			return;
		}
		r_ret = engine::ObjectAccess::callp(object, p_method, p_args, p_argcount, r_error);
		return;
	}
	const engine::BuiltinFunction *method = engine::builtin_method(type, p_method);
	if (!method) {
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return;
	}
	method->invoke(this, p_args, p_argcount, r_ret, r_error);
}

void Variant::callp_static(Variant::Type p_type, const StringName &p_method, const Variant **p_args, int p_argcount,
		Variant &r_ret, GDExtensionCallError &r_error) {
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	const engine::BuiltinFunction *method = engine::builtin_method(p_type, p_method);
	// The lookup also finds instance methods. Those must be turned away here, because the call
	// below passes no base value for them to work on.
	if (!method || !method->is_static) {
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return;
	}
	method->invoke(nullptr, p_args, p_argcount, r_ret, r_error);
}

// An object that is null or already freed has no methods, so the answer is false rather than an
// error.
bool Variant::has_method(const StringName &p_method) const {
	if (type == OBJECT) {
		Object *object = get_validated_object();
		return object && object->has_method(p_method);
	}
	return engine::builtin_method(type, p_method) != nullptr;
}

bool Variant::has_member(Variant::Type p_type, const StringName &p_member) {
	return engine::builtin_type(p_type).members.count(p_member) > 0;
}

Variant Variant::get_named(const StringName &p_name, bool &r_valid) const {
	if (type == OBJECT) {
		Object *object = get_validated_object();
		// This covers the null case; for a live object, the getter reports through the same flag
		// whether the name was found.
		r_valid = object != nullptr;
		return object ? engine::ObjectAccess::get(object, p_name, r_valid) : Variant();
	}
	// For a dictionary the name is a key. This can't loop back here, since get_keyed tests for a
	// dictionary before it looks at text keys.
	if (type == DICTIONARY) {
		return get_keyed(p_name, r_valid);
	}
	const auto &members = engine::builtin_type(type).members;
	const auto member = members.find(p_name);
	r_valid = member != members.end();
	return r_valid ? member->second.get(*this) : Variant();
}

void Variant::set_named(const StringName &p_name, const Variant &p_value, bool &r_valid) {
	if (type == OBJECT) {
		Object *object = get_validated_object();
		r_valid = object && engine::ObjectAccess::set(object, p_name, p_value);
		return;
	}
	if (type == DICTIONARY) {
		set_keyed(p_name, p_value, r_valid);
		return;
	}
	const auto &members = engine::builtin_type(type).members;
	const auto member = members.find(p_name);
	// The end test must come first, as the member's type can't be read from a failed lookup. A
	// value that doesn't convert strictly leaves the Variant unchanged.
	r_valid = member != members.end() && can_convert_strict(p_value.type, member->second.type);
	if (r_valid) {
		member->second.set(*this, p_value);
	}
}

namespace {

template <typename... T>
struct Types {};
using PackedTypes = Types<PackedByteArray, PackedInt32Array, PackedInt64Array, PackedFloat32Array, PackedFloat64Array,
		PackedStringArray, PackedVector2Array, PackedVector3Array, PackedColorArray, PackedVector4Array>;

/// Calls back with the packed list that a value holds; false when it holds none.
template <typename F, typename... T>
bool with_list(const Variant &p_value, F &&p_call, Types<T...>) {
	// The fold stops at the first matching type. The comma and true make a match count even though
	// the callback returns nothing. The cast lets set_indexed change the list in place, and that
	// change shows in other Variants sharing the same holder.
	return ((p_value.get_type() == engine::TYPE_OF<T> &&
					(p_call(VariantAccess::get<T>(const_cast<Variant &>(p_value))), true)) ||
			...);
}

/// How many components a vector-like value has that are read by number; 0 for others.
int64_t component_count(Variant::Type p_type) {
	switch (p_type) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I: return 2;
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
		case Variant::BASIS:
		case Variant::TRANSFORM2D: return 3;
		case Variant::VECTOR4:
		case Variant::VECTOR4I:
		case Variant::QUATERNION:
		case Variant::COLOR: return 4;
		default: return 0;
	}
}

// The index must already lie within component_count, because the name arrays are read unchecked.
// Index 2 gives "origin" for a TRANSFORM2D, "z" for a BASIS and "b" for a COLOR.
StringName component_name(Variant::Type p_type, int64_t p_index) {
	static const StringName coordinates[] = {"x", "y", "z", "w"};
	static const StringName channels[] = {"r", "g", "b", "a"};
	static const StringName last("origin");
	if (p_type == Variant::COLOR) {
		return channels[p_index];
	}
	return p_type == Variant::TRANSFORM2D && p_index == 2 ? last : coordinates[p_index];
}

/// Counts a place below 0 from the end. False when there is no such place, which both marks tell.
bool find_place(int64_t p_size, int64_t &r_index, bool &r_valid, bool &r_oob) {
	// With 5 places, -1 becomes 4, while -6 becomes -1 and is out of bounds. With a size of 0
	// every index fails.
	r_index = r_index < 0 ? r_index + p_size : r_index;
	r_oob = r_index < 0 || r_index >= p_size;
	r_valid = !r_oob;
	return r_valid;
}

} // namespace

// The two flags tell failures apart: a type that can't be indexed gives r_valid false with r_oob
// false, and a missing place sets r_oob as well.
Variant Variant::get_indexed(int64_t p_index, bool &r_valid, bool &r_oob) const {
	r_valid = true;
	r_oob = false;
	// This rewrites p_index itself, so it has to run before the index is used; the conditionals
	// below ensure that order.
	const auto within = [&](int64_t p_size) { return find_place(p_size, p_index, r_valid, r_oob); };
	if (type == ARRAY) {
		const Array &list = VariantAccess::get<Array>(*this);
		return within(list.size()) ? list[p_index] : Variant();
	}
	if (type == STRING) {
		const String &text = VariantAccess::get<String>(*this);
		return within(text.length()) ? Variant(text.substr(p_index, 1)) : Variant();
	}
	if (const int64_t count = component_count(type)) {
		return within(count) ? get_named(component_name(type, p_index), r_valid) : Variant();
	}
	Variant item;
	// A packed list matches even when the index is outside it, so the match alone isn't enough and
	// r_oob has to be tested too.
	r_valid =
			with_list(
					*this, [&](const auto &p_list) { item = within(p_list.size()) ? Variant(p_list[p_index]) : item; },
					PackedTypes()) &&
			!r_oob;
	return item;
}

void Variant::set_indexed(int64_t p_index, const Variant &p_value, bool &r_valid, bool &r_oob) {
	r_valid = true;
	r_oob = false;
	const auto within = [&](int64_t p_size) { return find_place(p_size, p_index, r_valid, r_oob); };
	if (type == ARRAY) {
		Array &list = VariantAccess::get<Array>(*this);
		// A read-only array is refused before the index is looked at, so r_oob stays false even
		// for a place that doesn't exist.
		if (list.is_read_only()) {
			r_valid = false;
		} else if (within(list.size())) {
			list.set(p_index, p_value);
		}
		return;
	}
	if (type == STRING) {
		String &text = VariantAccess::get<String>(*this);
		// The place is tested before the value's type, so a bad index is reported as out of bounds
		// whatever the value is.
		r_valid = within(text.length()) && p_value.type == STRING;
		if (r_valid) {
			// Only the first character of the value is used: putting "xyz" at 1 in "abc" gives
			// "axc".
			text = text.substr(0, p_index) + String(p_value).substr(0, 1) + text.substr(p_index + 1);
		}
		return;
	}
	if (const int64_t count = component_count(type)) {
		if (within(count)) {
			// The strict type test in set_named decides r_valid here. When the index is outside,
			// find_place has already cleared it.
			set_named(component_name(type, p_index), p_value, r_valid);
		}
		return;
	}
	const bool packed = with_list(
			*this,
			[&]<typename T>(T &r_list) {
				// The element type is taken from the read-only operator, and the value is cast to
				// it without a type test. Success therefore means only that the list was packed
				// and the place existed.
				if (within(r_list.size())) {
					using Item = std::remove_cvref_t<decltype(std::as_const(r_list)[0])>;
					r_list.set(p_index, VariantCaster<Item>::cast(p_value));
				}
			},
			PackedTypes());
	r_valid = packed && !r_oob;
}

Variant Variant::get_keyed(const Variant &p_key, bool &r_valid) const {
	// This must come first: in a dictionary, text and numbers are plain keys, not member names or
	// positions.
	if (type == DICTIONARY) {
		const Dictionary &table = VariantAccess::get<Dictionary>(*this);
		// Asking first tells a missing key from a key whose stored value is null.
		r_valid = table.has(p_key);
		return r_valid ? table[p_key] : Variant();
	}
	if (p_key.type == STRING || p_key.type == STRING_NAME) {
		return get_named(p_key, r_valid);
	}
	bool out_of_bounds = false;
	// A float key is cut to a whole number, so 1.9 reads place 1. The bounds mark is dropped,
	// leaving callers only r_valid.
	r_valid = p_key.type == INT || p_key.type == FLOAT;
	return r_valid ? get_indexed(p_key, r_valid, out_of_bounds) : Variant();
}

void Variant::set_keyed(const Variant &p_key, const Variant &p_value, bool &r_valid) {
	if (type == DICTIONARY) {
		r_valid = VariantAccess::get<Dictionary>(*this).set(p_key, p_value);
		return;
	}
	if (p_key.type == STRING || p_key.type == STRING_NAME) {
		set_named(p_key, p_value, r_valid);
		return;
	}
	bool out_of_bounds = false;
	r_valid = p_key.type == INT || p_key.type == FLOAT;
	if (r_valid) {
		set_indexed(p_key, p_value, r_valid, out_of_bounds);
	}
}

Variant Variant::get(const Variant &p_key, bool *r_valid) const {
	bool valid = false;
	Variant value = get_keyed(p_key, valid);
	if (r_valid) {
		*r_valid = valid;
	}
	return value;
}

void Variant::set(const Variant &p_key, const Variant &p_value, bool *r_valid) {
	bool valid = false;
	set_keyed(p_key, p_value, valid);
	if (r_valid) {
		*r_valid = valid;
	}
}

// Does the full read and discards the value, so an object's getter can run. Negative places count
// as well: -1 is present in any array that isn't empty.
bool Variant::has_key(const Variant &p_key, bool *r_valid) const {
	bool valid = false;
	get_keyed(p_key, valid);
	if (r_valid) {
		*r_valid = true;
	}
	return valid;
}

// The flag says whether the question fits the type, and the return value says whether the item was
// found.
bool Variant::in(const Variant &p_index, bool *r_valid) const {
	bool valid = true;
	bool found = false;
	switch (type) {
		case ARRAY: found = VariantAccess::get<Array>(*this).has(p_index); break;
		case DICTIONARY: found = VariantAccess::get<Dictionary>(*this).has(p_index); break;
		case STRING:
		case STRING_NAME:
			valid = p_index.type == STRING || p_index.type == STRING_NAME;
			found = valid && String(*this).contains(String(p_index));
			break;
		case OBJECT: {
			valid = p_index.type == STRING || p_index.type == STRING_NAME;
			Object *object = get_validated_object();
			if (valid && object) {
				// The getter's success flag is the answer here and the value is dropped. A null
				// object with a text name is a fitting question with the answer false.
				engine::ObjectAccess::get(object, p_index, found);
			}
			break;
		}
		default:
			valid = with_list(
					*this,
					[&](const auto &p_list) {
						for (const auto &item : p_list) {
							// Items are compared with the script equality operator; a pair it
							// can't compare counts as different.
							Variant equal;
							bool comparable = false;
							evaluate(OP_EQUAL, Variant(item), p_index, equal, comparable);
							found = found || (comparable && equal.booleanize());
						}
					},
					PackedTypes());
	}
	if (r_valid) {
		*r_valid = valid;
	}
	return found;
}

// Walking over a value with `for`. The iterator is an index, or the key of a table.

/// An object walks by its own methods, which get the iterator in a list and may put the next one there.
static bool step_object(Object *p_object, const char *p_method, Variant &r_iter, bool &r_valid) {
	r_valid = p_object != nullptr;
	// The array is handed over as a shared handle, so what the method writes into slot 0 can be
	// read back below. When the method returns false, r_iter keeps its former value.
	Array state = Array::make(r_iter);
	if (!p_object || !p_object->call(p_method, state).operator bool()) {
		return false;
	}
	r_iter = state[0];
	return true;
}

bool Variant::iter_init(Variant &r_iter, bool &r_valid) const {
	r_valid = true;
	r_iter = 0;
	switch (type) {
		case INT: return data.integer > 0;
		// A float counts up in whole steps below its value: 2.5 gives 0, 1 and 2. iter_next rounds
		// the limit up to 3 to agree with this.
		case FLOAT: return data.real > 0;
		case STRING: return !VariantAccess::get<String>(*this).is_empty();
		case ARRAY: return !VariantAccess::get<Array>(*this).is_empty();
		case VECTOR2:
		case VECTOR2I: {
			// The two components are the start and the excluded end, so (2, 5) walks 2, 3, 4.
			const Vector2 range = *this;
			r_iter = type == VECTOR2I ? Variant((int64_t)range.x) : Variant(range.x);
			return range.x < range.y;
		}
		case VECTOR3:
		case VECTOR3I: {
			const Vector3 range = *this;
			r_iter = type == VECTOR3I ? Variant((int64_t)range.x) : Variant(range.x);
			// The third component is the step and its sign picks the direction: (5, 0, -2) walks
			// 5, 3, 1. A zero step must be refused here, since it would never reach the end.
			return range.z > 0 ? range.x < range.y : range.z < 0 && range.x > range.y;
		}
		case DICTIONARY: {
			const Dictionary &table = VariantAccess::get<Dictionary>(*this);
			if (table.is_empty()) {
				return false;
			}
			r_iter = engine::first_key(table);
			return true;
		}
		case OBJECT: {
			// Objects start from a null iterator instead of 0, and their own method decides what
			// goes in it.
			r_iter = Variant();
			return step_object(get_validated_object(), "_iter_init", r_iter, r_valid);
		}
		default: break;
	}
	bool any = false;
	// An empty packed list is valid but has nothing to walk; a type that can't be walked clears
	// r_valid.
	r_valid = with_list(
			*this, [&](const auto &p_list) { any = !p_list.is_empty(); }, PackedTypes());
	return any;
}

bool Variant::iter_next(Variant &r_iter, bool &r_valid) const {
	r_valid = true;
	// The size is asked anew on each step, so an array that grows during the loop is walked
	// further. The iterator moves even when the walk ends.
	const auto next_below = [&](int64_t p_size) {
		const int64_t next = r_iter.operator int64_t() + 1;
		r_iter = next;
		return next < p_size;
	};
	switch (type) {
		case INT: return next_below(data.integer);
		case FLOAT: return next_below((int64_t)std::ceil(data.real));
		case STRING: return next_below(VariantAccess::get<String>(*this).length());
		case ARRAY: return next_below(VariantAccess::get<Array>(*this).size());
		case VECTOR2:
		case VECTOR2I: {
			const Vector2 range = *this;
			const double next = r_iter.operator double() + 1;
			r_iter = type == VECTOR2I ? Variant((int64_t)next) : Variant(next);
			return next < range.y;
		}
		case VECTOR3:
		case VECTOR3I: {
			const Vector3 range = *this;
			const double next = r_iter.operator double() + range.z;
			r_iter = type == VECTOR3I ? Variant((int64_t)next) : Variant(next);
			// A zero step isn't tested again, because iter_init has already refused to start such
			// a range.
			return range.z > 0 ? next < range.y : next > range.y;
		}
		case DICTIONARY: return engine::next_key(VariantAccess::get<Dictionary>(*this), r_iter);
		case OBJECT: return step_object(get_validated_object(), "_iter_next", r_iter, r_valid);
		default: break;
	}
	bool more = false;
	r_valid = with_list(
			*this, [&](const auto &p_list) { more = next_below(p_list.size()); }, PackedTypes());
	return more;
}

Variant Variant::iter_get(const Variant &p_iter, bool &r_valid) const {
	r_valid = true;
	switch (type) {
		case INT:
		case FLOAT:
		case VECTOR2:
		case VECTOR2I:
		case VECTOR3:
		case VECTOR3I:
		// For ranges the iterator is the item itself, and a dictionary yields its keys, not its
		// values.
		case DICTIONARY: return p_iter;
		case OBJECT: {
			Object *object = get_validated_object();
			r_valid = object != nullptr;
			return object ? object->call("_iter_get", p_iter) : Variant();
		}
		default: break;
	}
	bool out_of_bounds = false;
	// Strings, arrays and packed lists use the iterator as a place. If the list has shrunk since
	// the last step, the read reports itself as invalid.
	return get_indexed(p_iter, r_valid, out_of_bounds);
}
