// The global functions that aren't arithmetic, and the global constants.
#include "core/builtin.hpp"
#include "core/engine_class.hpp"
#include "core/text/variant_text.hpp"

#include <godot_cpp/classes/weak_ref.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

// Builds the lookup tables for the global constants and enums, and registers the general script
// functions under their script names. The tables are filled from one macro list on first use and
// live until the process ends. The functions registered here are thin wrappers over Variant,
// ObjectDB and the text conversion code. Object checks go through a validated lookup or an
// instance id, so a freed object reads as null. The variadic functions first join their arguments
// into one String and then hand it on.
ENGINE_CLASS(WeakRef)

using namespace godot;
using engine::VariantAccess;

// Flattens the list into name and value pairs: the enum markers expand to nothing, so values from
// different enums share one map. The map is allocated once and not freed, which keeps the returned
// reference usable during shutdown.
const std::unordered_map<StringName, int64_t, engine::NameHash> &engine::global_constants() {
	static const auto *const table = new std::unordered_map<StringName, int64_t, NameHash>{
#define ENGINE_ENUM(m_enum)
#define ENGINE_ENUM_VALUE(m_name, m_value) {#m_name, m_value},
#define ENGINE_ENUM_END
#include <godot_cpp/classes/global_constants.inc>
#undef ENGINE_ENUM
#undef ENGINE_ENUM_VALUE
#undef ENGINE_ENUM_END
	};
	return *table;
}

// Returns the value names of one enum in list order, or null for an unknown name. The pointer
// leads into the static table, so the caller must not free it.
const std::vector<StringName> *engine::global_enum(const StringName &p_enum) {
	static const auto *const table = [] {
		auto *const enums = new std::unordered_map<StringName, std::vector<StringName>, NameHash>;
		// Points at the vector of the enum being read. It stays valid while further enums are
		// added, because unordered_map does not move its elements when it rehashes.
		std::vector<StringName> *values = nullptr;
#define ENGINE_ENUM(m_enum) values = &(*enums)[#m_enum];
// Appends to the enum opened last, so the list has to name an enum before its first value; until
// then the pointer is null.
#define ENGINE_ENUM_VALUE(m_name, m_value) values->push_back(#m_name);
#define ENGINE_ENUM_END
#include <godot_cpp/classes/global_constants.inc>
#undef ENGINE_ENUM
#undef ENGINE_ENUM_VALUE
#undef ENGINE_ENUM_END
		return enums;
	}();
	const auto found = table->find(p_enum);
	return found == table->end() ? nullptr : &found->second;
}

// Looks the object up by id on each call rather than holding a pointer, so this object does not
// keep its target alive. A target of 0 skips the lookup and gives a null object.
Variant WeakRef::get_ref() const {
	return Variant(static_cast<const Object *>(target ? ObjectDB::get_instance(target) : nullptr));
}
void WeakRef::_bind_methods() { ClassDB::bind_method(D_METHOD("get_ref"), &WeakRef::get_ref); }

// Stores only the instance id. A Variant without a live object gives target 0, and get_ref then
// returns null instead of failing.
Variant UtilityFunctions::weakref(const Variant &p_obj) {
	Ref<WeakRef> weak;
	weak.instantiate();
	const Object *object = p_obj.get_validated_object();
	weak->target = object ? object->get_instance_id() : 0;
	return weak;
}
int64_t UtilityFunctions::type_of(const Variant &p_variable) { return p_variable.get_type(); }
String UtilityFunctions::type_string(int64_t p_type) {
	// The range is checked before the cast, since VARIANT_MAX is the number of types and not
	// itself a type.
	return p_type >= 0 && p_type < Variant::VARIANT_MAX ? Variant::get_type_name((Variant::Type)p_type)
														: String("<invalid type>");
}
// Takes a contiguous array of Variants, unlike text_of, which takes an array of pointers. A count
// of 0 gives an empty string.
String UtilityFunctions::joined(const Variant *p_values, int p_count) {
	String text;
	for (int i = 0; i < p_count; i++) {
		text += p_values[i].stringify();
	}
	return text;
}

String UtilityFunctions::error_string(int64_t p_error) {
	// The position in this list is the error code, so order matters: 0 gives "OK", 7 gives "File
	// not found" and 48, the last, gives "Printer on fire". Inserting a word shifts the codes
	// after it.
	static const char *const words[] = {"OK", "Failed", "Unavailable", "Unconfigured", "Unauthorized",
			"Parameter out of range", "Out of memory", "File not found", "File: Bad drive", "File: Bad path",
			"File: Permission denied", "File already in use", "Can't open file", "Can't write file", "Can't read file",
			"File unrecognized", "File corrupt", "Missing dependencies for file", "End of file", "Can't open",
			"Can't create", "Query failed", "Already in use", "Locked", "Timeout", "Can't connect", "Can't resolve",
			"Connection error", "Can't acquire resource", "Can't fork", "Invalid data", "Invalid parameter",
			"Already exists", "Does not exist", "Can't read database", "Can't write database", "Compilation failed",
			"Method not found", "Link failed", "Script failed", "Cyclic link detected", "Invalid declaration",
			"Duplicate symbol", "Parse error", "Busy", "Skip", "Help", "Bug", "Printer on fire"};
	return p_error >= 0 && p_error < (int64_t)std::size(words) ? words[p_error] : "(invalid error code)";
}

String UtilityFunctions::var_to_str(const Variant &p_variable) { return engine::variant_to_text(p_variable); }
Variant UtilityFunctions::str_to_var(const String &p_string) { return engine::text_to_variant(p_string); }
int64_t UtilityFunctions::hash(const Variant &p_variable) { return p_variable.hash(); }
Object *UtilityFunctions::instance_from_id(int64_t p_instance_id) {
	// Script integers are signed while ids are unsigned. The cast keeps the bits, so an id with
	// its top bit set arrives negative and is still found.
	return ObjectDB::get_instance((uint64_t)p_instance_id);
}
bool UtilityFunctions::is_instance_id_valid(int64_t p_id) { return instance_from_id(p_id) != nullptr; }
bool UtilityFunctions::is_instance_valid(const Variant &p_instance) {
	return p_instance.get_validated_object() != nullptr;
}

bool UtilityFunctions::is_same(const Variant &p_a, const Variant &p_b) {
	// Types are compared first, so the integer 1 and the float 1.0 are not the same.
	if (p_a.get_type() != p_b.get_type()) {
		return false;
	}
	// Shared values are the same only as the very same handle.
	if (p_a.get_type() >= Variant::DICTIONARY) {
		// Two arrays with equal contents but separate storage are therefore different, while two
		// Variants that share one array are the same.
		return VariantAccess::data(p_a).pointer == VariantAccess::data(p_b).pointer;
	}
	return p_a.hash_compare(p_b);
}

namespace {

String text_of(const Variant **p_args, int p_count, const char *p_between) {
	String text;
	for (int i = 0; i < p_count; i++) {
		// The separator goes before each argument but the first, so 1 and 2 with a space between
		// give "1 2", with nothing trailing.
		text += (i ? String(p_between) : String()) + p_args[i]->stringify();
	}
	return text;
}

} // namespace

ENGINE_BUILTINS(general) {
	using engine::bind_function;
	using engine::bind_vararg_function;
	using F = UtilityFunctions;
	bind_function<&F::weakref>("weakref", {"obj"});
	// The script name differs from the C++ name here; scripts see the string, so renaming the
	// method does not affect them.
	bind_function<&F::type_of>("typeof", {"variable"});
	bind_function<&F::type_convert>("type_convert", {"variant", "type"});
	bind_function<&F::error_string>("error_string", {"error"});
	bind_function<&F::type_string>("type_string", {"type"});
	bind_function<&F::var_to_str>("var_to_str", {"variable"});
	bind_function<&F::str_to_var>("str_to_var", {"string"});
	bind_function<&F::hash>("hash", {"variable"});
	bind_function<&F::instance_from_id>("instance_from_id", {"instance_id"});
	bind_function<&F::is_instance_id_valid>("is_instance_id_valid", {"id"});
	bind_function<&F::is_instance_valid>("is_instance_valid", {"instance"});
	bind_function<&F::is_same>("is_same", {"a", "b"});

	// The only variadic function here that writes r_result, which matches its registration with
	// true and a STRING type; the others leave the result alone.
	const auto str = [](Variant *, const Variant **p_args, int p_count, Variant &r_result) {
		r_result = text_of(p_args, p_count, "");
	};
	const auto print = [](Variant *, const Variant **p_args, int p_count, Variant &) {
		F::print(text_of(p_args, p_count, ""));
	};
	bind_vararg_function("str", str, true, Variant::STRING);
	bind_vararg_function("print", print, false);
	bind_vararg_function("print_rich", print, false);
	bind_vararg_function(
			"print_verbose", [](Variant *, const Variant **, int, Variant &) {}, false);
	const auto prints = [](Variant *, const Variant **p_args, int p_count, Variant &) {
		F::print(text_of(p_args, p_count, " "));
	};
	const auto printt = [](Variant *, const Variant **p_args, int p_count, Variant &) {
		F::print(text_of(p_args, p_count, "\t"));
	};
	const auto printerr = [](Variant *, const Variant **p_args, int p_count, Variant &) {
		F::printerr(text_of(p_args, p_count, ""));
	};
	const auto push_error = [](Variant *, const Variant **p_args, int p_count, Variant &) {
		F::push_error(text_of(p_args, p_count, ""));
	};
	const auto push_warning = [](Variant *, const Variant **p_args, int p_count, Variant &) {
		F::push_warning(text_of(p_args, p_count, ""));
	};
	bind_vararg_function("prints", prints, false);
	bind_vararg_function("printt", printt, false);
	bind_vararg_function("printerr", printerr, false);
	bind_vararg_function("push_error", push_error, false);
	bind_vararg_function("push_warning", push_warning, false);
}
