// What a script is once it is compiled: classes with their tables, and functions as plain instructions.
//
// Names are looked up while compiling. At run time an instruction finds its values by address (a slot of the call, a
// constant, a member of the instance...), so that a step costs a few loads. A call's values lie in one array, which
// moves to the heap when the function awaits something and goes on later.
#pragma once

#include "core/builtin.hpp"
#include "script/syntax.hpp"

#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <memory>
#include <unordered_map>

namespace engine::script {

template <typename T>
using NameTable = std::unordered_map<StringName, T, NameHash>;

struct ClassCode;

/// What is known of a value before the script runs, and what a typed variable demands of its value.
struct ValueType {
	bool known = false;
	Variant::Type type = Variant::NIL;
	/// Of objects: the engine's class, and the id of the script that they must have.
	StringName native;
	uint64_t script = 0;
	/// Of an Array: its items; of a Dictionary: keys, then values.
	std::vector<ValueType> elements;

	ValueType() {}
	ValueType(Variant::Type p_type) : known(true), type(p_type) {}

	bool is(Variant::Type p_type) const { return known && type == p_type; }
	/// A value of this type never keeps an object alive.
	bool is_plain() const;
	bool operator==(const ValueType &p_other) const;
	/// As an error text names it.
	String shown() const;
	/// What a variable of this type holds before anything is put into it.
	Variant initial_value() const;
	/// `is` in a script.
	bool has(const Variant &p_value) const;
	enum Source { ASSIGNED, FROM_OUTSIDE };
	/// Turns the value into one of this type where the language does so by itself; else false.
	bool fit(Variant &r_value, Source p_source = ASSIGNED) const;
	PropertyInfo as_property(const StringName &p_name) const;
	static ValueType from_property(const PropertyInfo &p_info);
};

enum class Op : uint16_t {
	MOVE, // a = b
	FIT, // a = b as the type c demands it
	OPERATE, // a = b (operator n) c
	TO_BOOL, // a = bool(b)
	JUMP, // to a
	JUMP_IF, // to a when b
	JUMP_IF_NOT,
	JUMP_IF_SHARED, // to a when b holds a handle, so that a change of it is already seen everywhere
	JUMP_UNLESS_KEY, // to a unless the table b has the key c
	GET_NAMED, // a = b.name[c]
	SET_NAMED, // a.name[c] = b
	GET_INDEX, // a = b[c]
	SET_INDEX, // a[c] = b
	CALL, // a = b.name[c](n operands from d)
	CALL_SELF, // a = name[c](...) of this object's script
	CALL_FUNCTION, // a = function[c](...), on this object unless it is static
	CALL_NATIVE, // a = method[c](...) of the engine's class, on this object
	CALL_GLOBAL, // a = global[c](...)
	CALL_STATIC, // a = Type b.name[c](...)
	CONSTRUCT, // a = Type b(...)
	MAKE_ARRAY, // a = [operands], typed by c when that isn't negative
	MAKE_DICTIONARY,
	MAKE_LAMBDA, // a = lambda[c] with the operands captured
	MAKE_CALLABLE, // a = this object's method name[c]
	MAKE_SIGNAL,
	GET_CLASS, // a = the script with id class_ids[c]
	ITERATE, // iterator a over b; to c when there is nothing
	ITERATE_NEXT,
	ITERATE_VALUE, // a = value of iterator c over b
	RANGE, // counter a, a + 1: its end, a + 2: its step; to c when there is nothing
	RANGE_NEXT, // to c while there is more
	TYPE_TEST, // a = b is type c
	CAST, // a = b as type c
	MATCHES, // a = b matches the value c
	MATCHES_LIST, // a = b is a list of c items, or more when n
	MATCHES_TABLE,
	AWAIT, // a = what b ends with
	ASSERT, // a, message b
	CLEAR, // slots from a to b
	RETURN, // a
};

struct Instruction {
	Op op;
	uint16_t n;
	int32_t a, b, c, d;
};

/// Where an instruction finds a value: the kind of place in the upper bits, the index in the lower.
enum Place { SLOT, CAPTURE, CONSTANT, MEMBER, SHARED };
constexpr int PLACE_SHIFT = 24;
constexpr int INDEX_MASK = (1 << PLACE_SHIFT) - 1;
constexpr int address(Place p_place, int p_index) { return p_place << PLACE_SHIFT | p_index; }
constexpr int SELF_SLOT = 0;

struct Parameter {
	StringName name;
	ValueType type;
};

struct StaticVariable {
	Variant value;
	ValueType type;
	StringName setter, getter;
};

struct Function {
	StringName name;
	ClassCode *owner = nullptr;
	int line = 0;
	bool is_static = false;
	bool takes_rest = false;
	bool is_abstract = false;
	/// Of a lambda: whether it touches the object that made it.
	bool uses_self = false;
	std::vector<Parameter> parameters;
	int required = 0;
	ValueType returns;
	/// Default values as the method list shows them; only those that are constant.
	std::vector<Variant> defaults;
	/// Where to begin with so many optional arguments given.
	std::vector<int> entries;
	int slots = 1;
	int captures = 0;

	std::vector<Instruction> code;
	std::vector<int> lines;
	std::vector<int> operands;
	std::vector<Variant> constants;
	std::vector<StringName> names;
	std::vector<ValueType> types;
	std::vector<std::shared_ptr<StaticVariable>> shared;
	std::vector<const Function *> functions;
	std::vector<const MethodBind *> methods;
	std::vector<const BuiltinFunction *> globals;
	std::vector<uint64_t> class_ids;
	std::vector<std::unique_ptr<Function>> lambdas;

	MethodInfo described() const;
};

struct MemberVariable {
	int index = 0;
	ValueType type;
	StringName setter, getter;
	Variant default_value;
};

struct ConstantValue {
	enum State { WRITTEN, IN_WORK, KNOWN };
	Variant value;
	const VariableNode *source = nullptr;
	/// The enum that it stands in, or is.
	const EnumNode *list = nullptr;
	State state = KNOWN;
};

/// One class of a script file. Tables hold what is inherited too, except where they are called own.
struct ClassCode : std::enable_shared_from_this<ClassCode> {
	enum Stage { READ, EXTENDING, EXTENDED, DECLARING, DECLARED, COMPILED, FAILED };
	Stage stage = READ;
	GDScript *script = nullptr;
	uint64_t script_id = 0;
	String path;
	StringName name;
	StringName global_name;
	ClassCode *outer = nullptr;
	std::shared_ptr<ClassCode> base;
	StringName native;
	bool is_tool = false;
	bool is_abstract = false;
	/// The ids of this script and of those that it extends.
	std::vector<uint64_t> lineage;

	NameTable<const Function *> functions;
	NameTable<MemberVariable> members;
	NameTable<std::shared_ptr<StaticVariable>> statics;
	NameTable<ConstantValue> own_constants;
	std::vector<StringName> constant_order;
	std::vector<PropertyInfo> own_properties;
	std::vector<MethodInfo> own_signals;
	std::vector<std::unique_ptr<Function>> own_functions;
	std::unique_ptr<Function> set_initial_values, set_ready_values, set_static_values;
	int member_count = 0;
	bool has_ready_values = false;
	std::vector<std::shared_ptr<ClassCode>> inner;

	bool statics_are_set = false;
	/// Why the class failed.
	SyntaxError failure = {0, String()};
	/// The tree, until everything is compiled.
	std::shared_ptr<ClassNode> file;
	const ClassNode *source = nullptr;

	const Function *function(const StringName &p_name) const {
		auto found = functions.find(p_name);
		return found == functions.end() ? nullptr : found->second;
	}
	bool extends(uint64_t p_script) const;
	/// Known in this class or in one that it extends.
	bool has_signal(const StringName &p_name) const;
};

// What the script language asks about the engine's classes (natives.cpp).

const MethodBind *native_method(const StringName &p_class, const StringName &p_method);
bool native_property(const StringName &p_class, const StringName &p_property, ValueType &r_type);
bool native_constant(const StringName &p_class, const StringName &p_name, Variant &r_value);
/// The class that a name stands for as a value: `Node.new()`, `Node.PROCESS_MODE_ALWAYS`.
Variant native_class_value(const StringName &p_class);
/// Empty unless the value is one of those.
StringName native_class_of(const Variant &p_value);
/// A value that is global in every script: KEY_A, TYPE_INT, and enums such as `Key` as tables. False when there is none.
bool global_value(const StringName &p_name, Variant &r_value);
/// VARIANT_MAX when no built-in type has that name.
Variant::Type builtin_type_named(const StringName &p_name);
/// `range`, `len`, `load` and the others that only scripts have, besides the engine's global functions.
const BuiltinFunction *function_named(const StringName &p_name);
Callable callable_of(const BuiltinFunction &p_function);

// Loading and compiling (loader.cpp, compiler.cpp).

/// The class that a script object stands for, or null when it isn't compiled.
ClassCode *code_of(const GDScript *p_script);
GDScript *script_of(const Variant &p_value);
GDScript *cast_to_script(Object *p_object);
/// The class of a typed object's script, or null.
ClassCode *code_of_type(const ValueType &p_type);
/// Finds what a class extends. Like the next, it does so once, and keeps a fault in the class.
void extend_class(ClassCode &r_class);
/// Lists the members of a class, those of what it extends first.
void declare_class(ClassCode &r_class);
/// Throws SyntaxError.
void compile_class(ClassCode &r_class);
/// The script that declares a `class_name`, or null.
Variant global_script(const StringName &p_name);
/// The autoloaded node of that name is known, though it may not be in the tree yet.
bool is_autoload(const StringName &p_name);
Variant load_any(const String &p_path);
/// Breaks the circles in which scripts keep each other alive; the class can no longer run.
void drop_constants(ClassCode &r_class);

} // namespace engine::script
