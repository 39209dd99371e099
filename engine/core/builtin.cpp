// The tables behind the value types' methods, and how such a method is called with loose values.
#include "core/builtin.hpp"

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace engine {

// The tables are made on first use and never freed, so references to them, such as the one a
// BuiltinBinder holds, stay good until the process ends. p_type is used as an index unchecked and
// must be below VARIANT_MAX.
BuiltinType &builtin_type(Variant::Type p_type) {
	static BuiltinType *const types = new BuiltinType[Variant::VARIANT_MAX];
	return types[p_type];
}

// Gives null for a name the type doesn't have. The pointer goes straight into the map, whose
// entries stay put when it grows, so it may be kept.
const BuiltinFunction *builtin_method(Variant::Type p_type, const StringName &p_name) {
	const auto &methods = builtin_type(p_type).methods;
	const auto found = methods.find(p_name);
	return found == methods.end() ? nullptr : &found->second;
}

static std::unordered_map<StringName, BuiltinFunction, NameHash> &functions() {
	static auto *const table = new std::unordered_map<StringName, BuiltinFunction, NameHash>;
	return *table;
}
const BuiltinFunction *global_function(const StringName &p_name) {
	const auto found = functions().find(p_name);
	return found == functions().end() ? nullptr : &found->second;
}
// A second function of the same name replaces the first in place, so pointers already handed out
// by global_function then show the new one.
void add_global_function(const BuiltinFunction &p_function) { functions()[p_function.name] = p_function; }

// argument_types stays empty here. For such a function invoke checks neither count nor types, so
// p_call has to deal with whatever p_count it gets.
void bind_vararg_function(const char *p_name, BuiltinFunction::Call p_call, bool p_returns, Variant::Type p_type) {
	BuiltinFunction function;
	function.name = p_name;
	function.call = p_call;
	function.is_vararg = true;
	function.returns = p_returns;
	function.return_type = p_type;
	add_global_function(function);
}

// On a count or type error r_result is left untouched and r_error tells why. The type of p_self
// isn't checked: the caller must have looked the method up for that very type.
void BuiltinFunction::invoke(
		Variant *p_self, const Variant **p_args, int p_count, Variant &r_result, GDExtensionCallError &r_error) const {
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	if (is_vararg) {
		call(p_self, p_args, p_count, r_result);
		return;
	}
	const int expected = (int)argument_types.size();
	// Defaults belong to the last arguments. Array's slice lists 4 arguments and 3 defaults, so 1
	// is needed. Called with 2, it takes defaults[2 - 1] and defaults[3 - 1] for the last two.
	const int needed = expected - (int)defaults.size();
	if (p_count > expected) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, expected};
		return;
	}
	if (p_count < needed) {
		r_error = {GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, needed};
		return;
	}
	// The pointers sit on the stack, so filling in defaults allocates nothing. A function with
	// more than 16 arguments is refused here.
	constexpr int MOST = 16;
	ERR_FAIL_COND(expected > MOST);
	const Variant *args[MOST];
	for (int i = 0; i < expected; i++) {
		args[i] = i < p_count ? p_args[i] : &defaults[i - needed];
		const Variant::Type given = args[i]->get_type();
		// This only checks that a conversion exists, for defaults too. The value goes on as it is,
		// and the bound call casts it to the parameter's type.
		if (given != argument_types[i] && !Variant::can_convert_strict(given, argument_types[i])) {
			r_error = {GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, argument_types[i]};
			return;
		}
	}
	// The result may be one of the arguments.
	Variant result;
	call(p_self, args, expected, result);
	r_result = std::move(result);
}

namespace {

template <typename T>
Variant converted(const Variant &p_value) {
	return Variant(VariantCaster<T>::cast(p_value));
}

// The type is known only at run time but the cast needs it at compile time, hence a case for each.
// Nothing here checks that the value can be converted.
Variant convert(const Variant &p_value, Variant::Type p_type) {
	switch (p_type) {
		case Variant::NIL: return Variant();
		case Variant::BOOL: return converted<bool>(p_value);
		case Variant::INT: return converted<int64_t>(p_value);
		case Variant::FLOAT: return converted<double>(p_value);
		case Variant::STRING: return converted<String>(p_value);
		case Variant::VECTOR2: return converted<Vector2>(p_value);
		case Variant::VECTOR2I: return converted<Vector2i>(p_value);
		case Variant::RECT2: return converted<Rect2>(p_value);
		case Variant::RECT2I: return converted<Rect2i>(p_value);
		case Variant::VECTOR3: return converted<Vector3>(p_value);
		case Variant::VECTOR3I: return converted<Vector3i>(p_value);
		case Variant::TRANSFORM2D: return converted<Transform2D>(p_value);
		case Variant::VECTOR4: return converted<Vector4>(p_value);
		case Variant::VECTOR4I: return converted<Vector4i>(p_value);
		case Variant::PLANE: return converted<Plane>(p_value);
		case Variant::QUATERNION: return converted<Quaternion>(p_value);
		case Variant::AABB: return converted<AABB>(p_value);
		case Variant::BASIS: return converted<Basis>(p_value);
		case Variant::TRANSFORM3D: return converted<Transform3D>(p_value);
		case Variant::PROJECTION: return converted<Projection>(p_value);
		case Variant::COLOR: return converted<Color>(p_value);
		case Variant::STRING_NAME: return converted<StringName>(p_value);
		case Variant::NODE_PATH: return converted<NodePath>(p_value);
		case Variant::RID: return converted<RID>(p_value);
		// An object that was freed becomes null instead of a dangling pointer.
		case Variant::OBJECT: return Variant(p_value.get_validated_object());
		case Variant::CALLABLE: return converted<Callable>(p_value);
		case Variant::SIGNAL: return converted<Signal>(p_value);
		case Variant::DICTIONARY: return converted<Dictionary>(p_value);
		case Variant::ARRAY: return converted<Array>(p_value);
		case Variant::PACKED_BYTE_ARRAY: return converted<PackedByteArray>(p_value);
		case Variant::PACKED_INT32_ARRAY: return converted<PackedInt32Array>(p_value);
		case Variant::PACKED_INT64_ARRAY: return converted<PackedInt64Array>(p_value);
		case Variant::PACKED_FLOAT32_ARRAY: return converted<PackedFloat32Array>(p_value);
		case Variant::PACKED_FLOAT64_ARRAY: return converted<PackedFloat64Array>(p_value);
		case Variant::PACKED_STRING_ARRAY: return converted<PackedStringArray>(p_value);
		case Variant::PACKED_VECTOR2_ARRAY: return converted<PackedVector2Array>(p_value);
		case Variant::PACKED_VECTOR3_ARRAY: return converted<PackedVector3Array>(p_value);
		case Variant::PACKED_COLOR_ARRAY: return converted<PackedColorArray>(p_value);
		case Variant::PACKED_VECTOR4_ARRAY: return converted<PackedVector4Array>(p_value);
		default: return Variant();
	}
}

} // namespace

// Tries in order: the empty value, a copy of the same type, the listed constructors, and last a
// looser conversion of a single argument.
Variant construct(Variant::Type p_type, const Variant **p_args, int p_count, GDExtensionCallError &r_error) {
	r_error = {GDEXTENSION_CALL_OK, 0, 0};
	if (p_count == 0) {
		// Null has a text of its own, which isn't the empty one.
		return p_type == Variant::STRING ? Variant(String()) : convert(Variant(), p_type);
	}
	if (p_count == 1 && p_args[0]->get_type() == p_type) {
		// The packed arrays come last in Variant::Type and are shared between Variants, so they
		// are duplicated. Array and Dictionary come before them: Array(a) is still the same array
		// as a.
		return p_type >= Variant::PACKED_BYTE_ARRAY ? p_args[0]->duplicate() : *p_args[0];
	}
	// The first constructor that accepts the arguments wins, so the order of binding matters where
	// two take the same count.
	for (const BuiltinFunction &constructor : builtin_type(p_type).constructors) {
		if ((int)constructor.argument_types.size() != p_count) {
			continue;
		}
		Variant result;
		constructor.invoke(nullptr, p_args, p_count, result, r_error);
		if (r_error.error == GDEXTENSION_CALL_OK) {
			return result;
		}
	}
	// can_convert allows more than the strict check in invoke, such as text to a number. The error
	// left by a constructor that didn't fit has to be cleared first.
	if (p_count == 1 && Variant::can_convert(p_args[0]->get_type(), p_type)) {
		r_error = {GDEXTENSION_CALL_OK, 0, 0};
		return convert(*p_args[0], p_type);
	}
	r_error = {GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, 0, p_type};
	return Variant();
}

} // namespace engine

namespace godot {

// A type out of range gives null with an error. A value already of the type comes back as it is,
// so a packed array isn't duplicated here as it is in construct.
Variant UtilityFunctions::type_convert(const Variant &p_variant, int64_t p_type) {
	ERR_FAIL_INDEX_V(p_type, Variant::VARIANT_MAX, Variant());
	return p_variant.get_type() == p_type ? p_variant : engine::convert(p_variant, (Variant::Type)p_type);
}

} // namespace godot
