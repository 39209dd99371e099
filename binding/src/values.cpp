// Values: Variants, what texts, lists and callables have beside the engine's own methods, and the words for errors.
#include <godot_cpp/core/call.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <cstdlib>

#ifdef __SANITIZE_ADDRESS__
#include <execinfo.h>
#include <sanitizer/common_interface_defs.h>
#endif

namespace godot {
namespace internal {

TypeWork type_work[GDEXTENSION_VARIANT_TYPE_VARIANT_MAX];

/// Numbers are read from Variants without asking, so the engine must put them there as we do.
template <typename T>
static bool lies_as_ours(GDExtensionVariantType p_type, T p_value) {
	Variant theirs;
	type_work[p_type].to_variant(&theirs, &p_value);
	const Variant ours = p_value;
	return ours.get_type() == theirs.get_type() && theirs.operator T() == p_value &&
			variant_hash_compare(&ours, &theirs);
}

/// Names are lent to the engine in Variants of ours.
static bool names_lie_as_ours() {
	const StringName name("name");
	const Lent ours(name);
	const Variant theirs = name;
	return variant_hash_compare(&ours.value, &theirs);
}

bool start_values() {
	for (int i = GDEXTENSION_VARIANT_TYPE_BOOL; i < GDEXTENSION_VARIANT_TYPE_VARIANT_MAX; i++) {
		const GDExtensionVariantType type = (GDExtensionVariantType)i;
		type_work[i] = {variant_get_ptr_constructor(type, 1), variant_get_ptr_destructor(type),
				get_variant_from_type_constructor(type), get_variant_to_type_constructor(type)};
	}
	return lies_as_ours(GDEXTENSION_VARIANT_TYPE_BOOL, true) &&
			lies_as_ours(GDEXTENSION_VARIANT_TYPE_INT, (int64_t)-77) &&
			lies_as_ours(GDEXTENSION_VARIANT_TYPE_FLOAT, -0.625) &&
			lies_as_ours(GDEXTENSION_VARIANT_TYPE_VECTOR3, Vector3(1, 2, 3)) &&
			lies_as_ours(GDEXTENSION_VARIANT_TYPE_COLOR, Color(1, 2, 3, 4)) && names_lie_as_ours();
}

/// What static variables hold is let go of when the process ends, and by then the engine is gone.
void end_values() {
	for (TypeWork &work : type_work) {
		work.let_go = [](void *) {};
	}
	variant_destroy = [](void *) {};
	object_method_bind_ptrcall = [](GDExtensionMethodBindPtr, void *, const void *const *, void *) {};
}

GDExtensionPtrBuiltInMethod ValueMethod::find() const {
	return variant_get_ptr_builtin_method(type, StringName(name)._native_ptr(), hash);
}
GDExtensionPtrUtilityFunction UtilityFunction::find() const {
	return variant_get_ptr_utility_function(StringName(name)._native_ptr(), hash);
}

} // namespace internal

using namespace internal;

// ---- Variant ----

#define VALUE(m_type, m_variant_type)                                                                                  \
	Variant::Variant(const m_type &p_value) {                                                                          \
		type_work[m_variant_type].to_variant(this, const_cast<m_type *>(&p_value));                                    \
	}                                                                                                                  \
	Variant::operator m_type() const { return converted<m_type>(m_variant_type); }
VALUE(String, STRING)
VALUE(Rect2, RECT2)
VALUE(Rect2i, RECT2I)
VALUE(Transform2D, TRANSFORM2D)
VALUE(Plane, PLANE)
VALUE(Quaternion, QUATERNION)
VALUE(godot::AABB, AABB)
VALUE(Basis, BASIS)
VALUE(Transform3D, TRANSFORM3D)
VALUE(Projection, PROJECTION)
VALUE(StringName, STRING_NAME)
VALUE(NodePath, NODE_PATH)
VALUE(godot::RID, RID)
VALUE(Callable, CALLABLE)
VALUE(Signal, SIGNAL)
VALUE(Dictionary, DICTIONARY)
VALUE(Array, ARRAY)
VALUE(PackedByteArray, PACKED_BYTE_ARRAY)
VALUE(PackedInt32Array, PACKED_INT32_ARRAY)
VALUE(PackedInt64Array, PACKED_INT64_ARRAY)
VALUE(PackedFloat32Array, PACKED_FLOAT32_ARRAY)
VALUE(PackedFloat64Array, PACKED_FLOAT64_ARRAY)
VALUE(PackedStringArray, PACKED_STRING_ARRAY)
VALUE(PackedVector2Array, PACKED_VECTOR2_ARRAY)
VALUE(PackedVector3Array, PACKED_VECTOR3_ARRAY)
VALUE(PackedColorArray, PACKED_COLOR_ARRAY)
VALUE(PackedVector4Array, PACKED_VECTOR4_ARRAY)
#undef VALUE

Variant::Variant(const char *const p_value) : Variant(String(p_value)) {}
Variant::Variant(const char32_t *p_value) : Variant(String(p_value)) {}
Variant::Variant(const ObjectID &p_value) : Variant((uint64_t)p_value) {}
/// Also of one that is gone.
Variant::operator ObjectID() const {
	return ObjectID(type == OBJECT ? variant_get_object_instance_id(this) : operator uint64_t());
}
Variant::Variant(const Object *p_value) {
	GDExtensionObjectPtr object = p_value ? p_value->_owner : nullptr;
	type_work[OBJECT].to_variant(this, &object);
}
Object *Variant::get_validated_object() const {
	return type == OBJECT ? ObjectDB::get_instance(variant_get_object_instance_id(this)) : nullptr;
}
Variant::operator Object *() const {
	Object *object = get_validated_object();
	if (!object && type == OBJECT && variant_get_object_instance_id(this)) {
		tell_misuse(
				"An object that is gone is read from a value. Only get_validated_object looks whether it is there.");
	}
	return object;
}

bool Variant::operator==(const Variant &p_other) const {
	if (type == INT && p_other.type == INT) {
		return data[0] == p_other.data[0];
	}
	Variant result;
	bool is_valid = type == p_other.type;
	if (is_valid) {
		evaluate(OP_EQUAL, *this, p_other, result, is_valid);
	}
	return is_valid && result.booleanize();
}
bool Variant::operator!=(const Variant &p_other) const { return !(*this == p_other); }
bool Variant::operator<(const Variant &p_other) const {
	if (type != p_other.type) {
		return type < p_other.type;
	}
	Variant result;
	bool is_valid;
	evaluate(OP_LESS, *this, p_other, result, is_valid);
	return is_valid && result.booleanize();
}

// The engine builds its answers in place, over whatever was there, and so into new values.

Variant Variant::call_with(const StringName &p_method, const Variant *const *p_args, int p_count) {
	Variant result;
	GDExtensionCallError error;
	callp(p_method, const_cast<const Variant **>(p_args), p_count, result, error);
	return result;
}
void Variant::callp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_ret,
		GDExtensionCallError &r_error) {
	Variant result;
	variant_call(this, p_method._native_ptr(), reinterpret_cast<const GDExtensionConstVariantPtr *>(p_args), p_argcount,
			&result, &r_error);
	r_ret = std::move(result);
}
void Variant::evaluate(const Operator &p_op, const Variant &p_a, const Variant &p_b, Variant &r_ret, bool &r_valid) {
	Variant result;
	GDExtensionBool is_valid;
	variant_evaluate((GDExtensionVariantOperator)p_op, &p_a, &p_b, &result, &is_valid);
	r_ret = std::move(result);
	r_valid = is_valid;
}
Variant Variant::get(const Variant &p_key, bool *r_valid) const {
	Variant result;
	GDExtensionBool is_valid;
	variant_get(this, &p_key, &result, &is_valid);
	if (r_valid) {
		*r_valid = is_valid;
	}
	return result;
}
void Variant::set(const Variant &p_key, const Variant &p_value, bool *r_valid) {
	GDExtensionBool is_valid;
	variant_set(this, &p_key, &p_value, &is_valid);
	if (r_valid) {
		*r_valid = is_valid;
	}
}
Variant Variant::get_named(const StringName &p_name, bool &r_valid) const {
	Variant result;
	GDExtensionBool is_valid;
	variant_get_named(this, p_name._native_ptr(), &result, &is_valid);
	r_valid = is_valid;
	return result;
}
void Variant::set_named(const StringName &p_name, const Variant &p_value, bool &r_valid) {
	GDExtensionBool is_valid;
	variant_set_named(this, p_name._native_ptr(), &p_value, &is_valid);
	r_valid = is_valid;
}
bool Variant::has_method(const StringName &p_method) const { return variant_has_method(this, p_method._native_ptr()); }
uint32_t Variant::hash() const { return (uint32_t)variant_hash(this); }
bool Variant::hash_compare(const Variant &p_variant) const { return variant_hash_compare(this, &p_variant); }
String Variant::stringify() const {
	String text;
	variant_stringify(this, &text);
	return text;
}
Variant Variant::duplicate(bool p_deep) const {
	Variant copy;
	variant_duplicate(this, &copy, p_deep);
	return copy;
}
String Variant::get_type_name(Variant::Type p_type) {
	String name;
	variant_get_type_name((GDExtensionVariantType)p_type, &name);
	return name;
}
bool Variant::can_convert(Variant::Type p_from, Variant::Type p_to) {
	return variant_can_convert((GDExtensionVariantType)p_from, (GDExtensionVariantType)p_to);
}
bool Variant::can_convert_strict(Variant::Type p_from, Variant::Type p_to) {
	return variant_can_convert_strict((GDExtensionVariantType)p_from, (GDExtensionVariantType)p_to);
}

// ---- Texts ----

String String::utf8(const char *p_from, int64_t p_len) {
	String text;
	string_new_with_utf8_chars_and_len2(&text, p_from, p_len);
	return text;
}
static CharString as_bytes(const String &p_text, GDExtensionInterfaceStringToUtf8Chars p_write) {
	std::string bytes(p_write(&p_text, nullptr, 0), '\0');
	p_write(&p_text, bytes.data(), (GDExtensionInt)bytes.size());
	return bytes;
}
CharString String::utf8() const { return as_bytes(*this, string_to_utf8_chars); }
CharString String::ascii() const { return as_bytes(*this, string_to_latin1_chars); }
bool String::operator==(const char *p_text) const { return *this == String(p_text); }
String String::operator+(char32_t p_char) {
	String sum = *this;
	return sum += p_char;
}
String &String::operator+=(const String &p_other) {
	string_operator_plus_eq_string(this, &p_other);
	return *this;
}
String &String::operator+=(const char *p_text) {
	string_operator_plus_eq_cstr(this, p_text);
	return *this;
}
String &String::operator+=(char32_t p_char) {
	string_operator_plus_eq_char(this, p_char);
	return *this;
}
String String::operator%(const Variant &p_values) const {
	Variant result;
	bool is_valid;
	Variant::evaluate(Variant::OP_MODULE, *this, p_values, result, is_valid);
	return result;
}
const char32_t &String::operator[](int64_t p_index) const { return *string_operator_index_const(this, p_index); }
char32_t &String::operator[](int64_t p_index) { return *string_operator_index(this, p_index); }
const char32_t *String::ptr() const { return is_empty() ? U"" : string_operator_index_const(this, 0); }

String vformat_values(const String &p_format, const Variant *p_values, int p_count) {
	Array values;
	values.resize(p_count);
	std::copy(p_values, p_values + p_count, values.begin().at);
	return p_format % values;
}
String itos(int64_t p_value) { return String::num_int64(p_value); }

// ---- Lists and tables ----

const Variant &Array::operator[](int64_t p_index) const {
	return *static_cast<const Variant *>(array_operator_index_const(this, p_index));
}
Variant &Array::operator[](int64_t p_index) { return *static_cast<Variant *>(array_operator_index(this, p_index)); }
void Array::set_typed(uint32_t p_type, const StringName &p_class_name, const Variant &p_script) {
	array_set_typed(this, (GDExtensionVariantType)p_type, &p_class_name, &p_script);
}
const Variant &Dictionary::operator[](const Variant &p_key) const {
	return *static_cast<const Variant *>(dictionary_operator_index_const(this, &p_key));
}
Variant &Dictionary::operator[](const Variant &p_key) {
	return *static_cast<Variant *>(dictionary_operator_index(this, &p_key));
}
void Dictionary::set_typed(uint32_t p_key_type, const StringName &p_key_class_name, const Variant &p_key_script,
		uint32_t p_value_type, const StringName &p_value_class_name, const Variant &p_value_script) {
	dictionary_set_typed(this, (GDExtensionVariantType)p_key_type, &p_key_class_name, &p_key_script,
			(GDExtensionVariantType)p_value_type, &p_value_class_name, &p_value_script);
}

// ---- Callables ----

bool CallableCustom::is_valid() const {
	const uint64_t object = get_object();
	return !object || object_get_instance_from_id(object);
}
int CallableCustom::get_argument_count(bool &r_is_valid) const {
	r_is_valid = false;
	return 0;
}

Callable::Callable(CallableCustom *p_custom) {
	typedef CallableCustom Custom;
	static char token;
	GDExtensionCallableCustomInfo2 told = {};
	told.callable_userdata = p_custom;
	told.token = &token;
	told.object_id = p_custom->get_object();
	told.call_func = [](void *p_of, const GDExtensionConstVariantPtr *p_args, GDExtensionInt p_count,
							 GDExtensionVariantPtr r_result, GDExtensionCallError *r_error) {
		static_cast<Custom *>(p_of)->call(
				const_cast<const Variant **>(reinterpret_cast<const Variant *const *>(p_args)), (int)p_count,
				*static_cast<Variant *>(r_result), *r_error);
	};
	told.is_valid_func = [](void *p_of) -> GDExtensionBool { return static_cast<Custom *>(p_of)->is_valid(); };
	told.free_func = [](void *p_of) { delete static_cast<Custom *>(p_of); };
	told.hash_func = [](void *p_of) { return static_cast<Custom *>(p_of)->hash(); };
	told.equal_func = [](void *p_a, void *p_b) -> GDExtensionBool {
		const Custom *a = static_cast<Custom *>(p_a), *b = static_cast<Custom *>(p_b);
		return a->get_compare_equal_func() == b->get_compare_equal_func() && a->get_compare_equal_func()(a, b);
	};
	told.less_than_func = [](void *p_a, void *p_b) -> GDExtensionBool {
		const Custom *a = static_cast<Custom *>(p_a), *b = static_cast<Custom *>(p_b);
		return a->get_compare_less_func() == b->get_compare_less_func() ? a->get_compare_less_func()(a, b) : a < b;
	};
	told.to_string_func = [](void *p_of, GDExtensionBool *r_is_valid, GDExtensionStringPtr r_text) {
		*static_cast<String *>(r_text) = static_cast<Custom *>(p_of)->get_as_text();
		*r_is_valid = true;
	};
	told.get_argument_count_func = [](void *p_of, GDExtensionBool *r_is_valid) -> GDExtensionInt {
		bool is_valid = false;
		const int count = static_cast<Custom *>(p_of)->get_argument_count(is_valid);
		*r_is_valid = is_valid;
		return count;
	};
	callable_custom_create2(words, &told);
}
Object *Callable::get_object() const { return ObjectDB::get_instance(get_object_id()); }
Object *Signal::get_object() const { return ObjectDB::get_instance(get_object_id()); }

/// A method of an object, or a function. The same one asked for twice is one callable.
class MethodCallable : public CallableCustom {
	const std::unique_ptr<const MethodBind> bind;
	const uint64_t object;
	const char *const text;

	static const MethodCallable &of(const CallableCustom *p_callable) {
		return *static_cast<const MethodCallable *>(p_callable);
	}
	std::pair<uint64_t, uintptr_t> order() const { return {object, bind->get_pointer().address()}; }

public:
	MethodCallable(MethodBind *p_bind, const Object *p_object, const char *p_text) :
			bind(p_bind), object(p_object ? p_object->get_instance_id() : 0), text(p_text) {}

	uint32_t hash() const override { return (uint32_t)(object * 31 + bind->get_pointer().address()); }
	String get_as_text() const override { return text; }
	ObjectID get_object() const override { return ObjectID(object); }
	CompareEqualFunc get_compare_equal_func() const override {
		return [](const CallableCustom *p_a, const CallableCustom *p_b) {
			return of(p_a).object == of(p_b).object && of(p_a).bind->get_pointer() == of(p_b).bind->get_pointer();
		};
	}
	CompareLessFunc get_compare_less_func() const override {
		return [](const CallableCustom *p_a, const CallableCustom *p_b) { return of(p_a).order() < of(p_b).order(); };
	}
	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = true;
		return bind->get_argument_count();
	}
	void call(const Variant **p_args, int p_count, Variant &r_result, GDExtensionCallError &r_error) const override {
		Object *instance = object ? ObjectDB::get_instance(object) : nullptr;
		if (object && !instance) {
			r_error = {GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL, 0, 0};
			return;
		}
		r_result = bind->call(instance, p_args, p_count, r_error);
	}
};
Callable internal::make_callable(MethodBind *p_bind, const Object *p_object, const char *p_text) {
	return Callable(new MethodCallable(p_bind, p_object, p_text));
}

// ---- What the engine is told about types ----

PropertyInfo::PropertyInfo(Variant::Type p_type, const StringName &p_name, PropertyHint p_hint,
		const String &p_hint_string, uint32_t p_usage, const StringName &p_class_name) :
		type(p_type),
		name(p_name), class_name(p_hint == PROPERTY_HINT_RESOURCE_TYPE ? StringName(p_hint_string) : p_class_name),
		hint(p_hint), hint_string(p_hint_string), usage(p_usage) {}

PropertyInfo internal::value_info(Variant::Type p_type) { return PropertyInfo(p_type, StringName()); }
PropertyInfo internal::enum_info(const StringName &p_enum, bool p_is_bitfield) {
	const uint32_t flag = p_is_bitfield ? PROPERTY_USAGE_CLASS_IS_BITFIELD : PROPERTY_USAGE_CLASS_IS_ENUM;
	return PropertyInfo(
			Variant::INT, StringName(), PROPERTY_HINT_NONE, String(), PROPERTY_USAGE_DEFAULT | flag, p_enum);
}

// ---- Errors ----

#ifdef __SANITIZE_ADDRESS__
void internal::tell_misuse(const char *p_what) {
	void *callers[16];
	std::string told = p_what;
	// Behind this function, and the operator that calls it.
	for (int i = 2, count = backtrace(callers, (int)std::size(callers)); i < count; i++) {
		char line[400];
		__sanitizer_symbolize_pc(callers[i], "\n\tin %f %s:%l", line, sizeof(line));
		told += line;
	}
	print_failure(__FUNCTION__, __FILE__, __LINE__, "Misuse", String::utf8(told.c_str()));
}
#endif

void internal::print_failure(
		const char *p_function, const char *p_file, int p_line, const String &p_what, const String &p_message) {
	print_error_with_message(p_what.utf8().get_data(), p_message.utf8().get_data(), p_function, p_file, p_line, false);
}
String internal::out_of_bounds(const char *p_index_text, int64_t p_index, const char *p_size_text, int64_t p_size) {
	return vformat("Index %s = %d is out of bounds (%s = %d).", p_index_text, p_index, p_size_text, p_size);
}

} // namespace godot
