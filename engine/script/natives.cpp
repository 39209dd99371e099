// The engine's classes as scripts see them, and the names that are global in every script.
#include "script/program.hpp"

#include "core/class_info.hpp"
#include "core/engine_class.hpp"
#include "script/instance.hpp"

#include <godot_cpp/core/class_db.hpp>

namespace engine::script {

namespace {

/// An engine class as a value: `Node.new()`, `var kind = Node`.
class GDScriptNativeClass : public RefCounted {
	GDCLASS(GDScriptNativeClass, RefCounted)

public:
	StringName name;

protected:
	static void _bind_methods() {}
	String _to_string() const { return "[" + String(name) + "]"; }
	// Makes the constants and enums of the class readable through the value while a script runs,
	// also when it has been stored in a variable.
	bool _get(const StringName &p_name, Variant &r_value) const { return native_constant(name, p_name, r_value); }
	bool _call_own(const StringName &p_method, const Variant **p_args, int p_count, Variant &r_result,
			GDExtensionCallError &r_error) override {
		r_error.error = GDEXTENSION_CALL_OK;
		// `new` is answered here and not looked up among the methods. It takes no arguments, and a
		// class that can't be instantiated reports an invalid method. True means that the call was
		// dealt with, even when r_error holds an error.
		if (p_method == "new") {
			if (p_count > 0) {
				r_error = {GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, 0};
			} else if (!ClassDB::can_instantiate(name)) {
				r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
			} else {
				r_result = ClassDB::instantiate(name);
			}
			return true;
		}
		const MethodBind *method = native_method(name, p_method);
		// There is no instance behind this value, so only static methods can be called; they get
		// null for the object.
		if (!method || !method->is_static()) {
			return false;
		}
		r_result =
				method->call(nullptr, reinterpret_cast<const GDExtensionConstVariantPtr *>(p_args), p_count, r_error);
		return true;
	}
};

const ClassEntry entry("GDScriptNativeClass", &GDScriptNativeClass::get_parent_class_static,
		[] { ClassDB::register_internal_class<GDScriptNativeClass>(); });

/// The types' own numbers, `Variant.Type`, in their order.
constexpr const char *TYPE_WORDS[] = {"TYPE_NIL", "TYPE_BOOL", "TYPE_INT", "TYPE_FLOAT", "TYPE_STRING", "TYPE_VECTOR2",
		"TYPE_VECTOR2I", "TYPE_RECT2", "TYPE_RECT2I", "TYPE_VECTOR3", "TYPE_VECTOR3I", "TYPE_TRANSFORM2D",
		"TYPE_VECTOR4", "TYPE_VECTOR4I", "TYPE_PLANE", "TYPE_QUATERNION", "TYPE_AABB", "TYPE_BASIS", "TYPE_TRANSFORM3D",
		"TYPE_PROJECTION", "TYPE_COLOR", "TYPE_STRING_NAME", "TYPE_NODE_PATH", "TYPE_RID", "TYPE_OBJECT",
		"TYPE_CALLABLE", "TYPE_SIGNAL", "TYPE_DICTIONARY", "TYPE_ARRAY", "TYPE_PACKED_BYTE_ARRAY",
		"TYPE_PACKED_INT32_ARRAY", "TYPE_PACKED_INT64_ARRAY", "TYPE_PACKED_FLOAT32_ARRAY", "TYPE_PACKED_FLOAT64_ARRAY",
		"TYPE_PACKED_STRING_ARRAY", "TYPE_PACKED_VECTOR2_ARRAY", "TYPE_PACKED_VECTOR3_ARRAY", "TYPE_PACKED_COLOR_ARRAY",
		"TYPE_PACKED_VECTOR4_ARRAY", "TYPE_MAX"};
// A word's index is the type's number, so `TYPE_INT` at index 2 is Variant::INT. The check covers
// only the count, with one more for `TYPE_MAX`; the order must be kept by hand.
static_assert(std::size(TYPE_WORDS) == Variant::VARIANT_MAX + 1);

} // namespace

// Hands out one object for each class, so two mentions of `Node` give the same object. Whether the
// class exists isn't checked; global_named does that before it asks.
Variant native_class_value(const StringName &p_class) {
	// Never deleted, so the references in it aren't released by a static destructor when the
	// process ends.
	static NameTable<Ref<GDScriptNativeClass>> *const values = new NameTable<Ref<GDScriptNativeClass>>;
	Ref<GDScriptNativeClass> &value = (*values)[p_class];
	if (value.is_null()) {
		value.instantiate();
		value->name = p_class;
	}
	return value;
}

// An empty name means that the value isn't an engine class, and callers test for that. A freed
// object gives an empty name too.
StringName native_class_of(const Variant &p_value) {
	if (p_value.get_type() != Variant::OBJECT) {
		return StringName();
	}
	const GDScriptNativeClass *value = Object::cast_to<GDScriptNativeClass>(p_value.get_validated_object());
	return value ? value->name : StringName();
}

const MethodBind *native_method(const StringName &p_class, const StringName &p_method) {
	return ClassDB::get_method(p_class, p_method);
}

// A property counts as present when it has a getter, and its type is what the getter returns. If
// the getter isn't found as a method, r_type keeps what the caller put there and the answer is
// still true.
bool native_property(const StringName &p_class, const StringName &p_property, ValueType &r_type) {
	const StringName getter = ClassDB::class_get_property_getter(p_class, p_property);
	if (getter.is_empty()) {
		return false;
	}
	if (const MethodBind *method = native_method(p_class, getter)) {
		r_type = ValueType::from_property(method->get_return_info());
	}
	return true;
}

bool native_constant(const StringName &p_class, const StringName &p_name, Variant &r_value) {
	// Integer constants come before enums. An enum is returned as a Dictionary from names to
	// numbers, the form that a script's own named enums have, so the compiler can treat both
	// alike.
	if (ClassDB::class_has_integer_constant(p_class, p_name)) {
		r_value = ClassDB::class_get_integer_constant(p_class, p_name);
		return true;
	}
	if (!ClassDB::class_has_enum(p_class, p_name)) {
		return false;
	}
	Dictionary values;
	const PackedStringArray names = ClassDB::class_get_enum_constants(p_class, p_name);
	for (int64_t i = 0; i < names.size(); i++) {
		values[names[i]] = ClassDB::class_get_integer_constant(p_class, names[i]);
	}
	values.make_read_only();
	r_value = values;
	return true;
}

bool global_value(const StringName &p_name, Variant &r_value) {
	auto constant = global_constants().find(p_name);
	if (constant != global_constants().end()) {
		r_value = constant->second;
		return true;
	}
	for (size_t type = 0; type < std::size(TYPE_WORDS); type++) {
		if (p_name == TYPE_WORDS[type]) {
			r_value = (int64_t)type;
			return true;
		}
	}
	const std::vector<StringName> *names = global_enum(p_name);
	if (!names) {
		return false;
	}
	Dictionary values;
	for (const StringName &name : *names) {
		// Relies on each name of a global enum being among the global constants as well.
		values[String(name)] = global_constants().at(name);
	}
	values.make_read_only();
	r_value = values;
	return true;
}

Variant::Type builtin_type_named(const StringName &p_name) {
	static const NameTable<Variant::Type> types = [] {
		NameTable<Variant::Type> table;
		// Starts after NIL, so `Nil` isn't taken for the name of a type. An unknown name gives
		// VARIANT_MAX, which is no type.
		for (int type = Variant::NIL + 1; type < Variant::VARIANT_MAX; type++) {
			table[Variant::get_type_name((Variant::Type)type)] = (Variant::Type)type;
		}
		return table;
	}();
	auto found = types.find(p_name);
	return found == types.end() ? Variant::VARIANT_MAX : found->second;
}

bool is_of_class(const Object *p_object, const StringName &p_class) {
	const ClassInfo *info = known_class(p_class);
	// A class name that isn't known gives false and no error.
	return info && ClassInfo::of(p_object)->derives_from(info);
}
GDScript *cast_to_script(Object *p_object) { return Object::cast_to<GDScript>(p_object); }

} // namespace engine::script
