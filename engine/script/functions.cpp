// The global functions that only scripts have.
#include "core/engine_class.hpp"
#include "script/instance.hpp"

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace engine::script {

namespace {

// Builds the table of global functions that belong to scripts and finds functions by name, with
// the engine's own as the second choice. Each entry pairs a body, which writes its answer through
// `r_result`, with the argument types, defaults and return type that describe it. Bodies with a
// fixed number of arguments read `p_args` without looking at the count, so a caller has to match
// the arguments to the entry first. The table is built at the first lookup and never freed, since
// callables refer to its entries.
void add(NameTable<BuiltinFunction> &r_table, const char *p_name, BuiltinFunction::Call p_call,
		std::vector<Variant::Type> p_types, Variant::Type p_returns = Variant::NIL,
		std::vector<Variant> p_defaults = {}) {
	BuiltinFunction function;
	function.name = p_name;
	function.call = p_call;
	function.argument_types = std::move(p_types);
	function.defaults = std::move(p_defaults);
	function.return_type = p_returns;
	function.returns = true;
	r_table[p_name] = function;
}

// A single argument is the end, not the start: range(3) gives 0, 1, 2. With three, the last is the
// step, so range(5, 0, -2) gives 5, 3, 1.
void range(Variant *, const Variant **p_args, int p_count, Variant &r_result) {
	const int64_t from = p_count > 1 ? (int64_t)*p_args[0] : 0;
	const int64_t to = p_count == 0 ? 0 : (int64_t)*p_args[p_count > 1 ? 1 : 0];
	const int64_t step = p_count > 2 ? (int64_t)*p_args[2] : 1;
	Array list;
	// The end itself is left out in both directions. A step of 0 fails both tests, so the list is
	// empty and the loop can't run for ever.
	for (int64_t i = from; step > 0 ? i < to : step < 0 && i > to; i += step) {
		list.push_back(i);
	}
	r_result = list;
}

void len(Variant *, const Variant **p_args, int, Variant &r_result) {
	const Variant &value = *p_args[0];
	switch (value.get_type()) {
		case Variant::STRING:
		case Variant::STRING_NAME: r_result = String(value).length(); return;
		case Variant::DICTIONARY: r_result = Dictionary(value).size(); return;
		// Packed arrays land here as well and are turned into an Array just to be counted, which
		// costs a copy of their items.
		default: r_result = Array(value).size(); return;
	}
}

void is_instance_of(Variant *, const Variant **p_args, int, Variant &r_result) {
	const Variant &kind = *p_args[1];
	// A number is taken as a Variant type, so is_instance_of(5, TYPE_INT) is true. Anything else
	// has to name a native class or be a script.
	if (kind.get_type() == Variant::INT) {
		r_result = p_args[0]->get_type() == (Variant::Type)(int64_t)kind;
		return;
	}
	const Object *object = p_args[0]->get_validated_object();
	const StringName native = native_class_of(kind);
	const GDScript *script = script_of(kind);
	const Instance *instance = object ? Instance::of(object) : nullptr;
	// An empty native name leaves the script test. If `kind` is no script either, `script` is null
	// and the answer is false, as it is for a value that isn't a living object.
	r_result = native.is_empty() ? instance && script && instance->code().extends(script->get_instance_id())
								 : object && is_of_class(object, native);
}

void autoload_named(Variant *, const Variant **p_args, int, Variant &r_result) {
	// The root holds the autoloaded nodes; the tree is the engine's main loop.
	Variant engine = singleton_named("Engine");
	Variant tree = engine.get_type() == Variant::OBJECT ? engine.call("get_main_loop") : Variant();
	// Without a main loop there is no tree to search, and `r_result` stays as the caller passed
	// it.
	if (!tree.get_validated_object()) {
		return;
	}
	Variant root = tree.call("get_root");
	if (root.get_validated_object()) {
		// The path is relative to the root, so a plain name finds a direct child. A missing node
		// gives null and no error.
		r_result = root.call("get_node_or_null", NodePath(String(*p_args[0])));
	}
}

/// A global function as a value: `names.map(str)`.
class GlobalCallable : public CallableCustom {
	// Refers to the table entry and doesn't copy it, so the entry must live as long as the
	// callable.
	const BuiltinFunction &function;

	static bool same(const CallableCustom *p_a, const CallableCustom *p_b) {
		// Compares entries and not callables, so two made from the same function are equal. The
		// hash comes from the function's name and therefore agrees for equal ones.
		return &static_cast<const GlobalCallable *>(p_a)->function ==
				&static_cast<const GlobalCallable *>(p_b)->function;
	}
	static bool before(const CallableCustom *p_a, const CallableCustom *p_b) {
		return &static_cast<const GlobalCallable *>(p_a)->function <
				&static_cast<const GlobalCallable *>(p_b)->function;
	}

public:
	explicit GlobalCallable(const BuiltinFunction &p_function) : function(p_function) {}

	uint32_t hash() const override { return (uint32_t)function.name.hash(); }
	String get_as_text() const override { return function.name; }
	CompareEqualFunc get_compare_equal_func() const override { return same; }
	CompareLessFunc get_compare_less_func() const override { return before; }
	bool is_valid() const override { return true; }
	ObjectID get_object() const override { return ObjectID(); }
	void call(const Variant **p_args, int p_count, Variant &r_result, GDExtensionCallError &r_error) const override {
		function.invoke(nullptr, p_args, p_count, r_result, r_error);
	}
};

NameTable<BuiltinFunction> script_functions() {
	NameTable<BuiltinFunction> table;
	// One object is filled and copied into the table twice. What isn't set again carries over, so
	// `print_debug` takes any number of arguments because `range` did.
	BuiltinFunction any;
	any.name = "range";
	any.call = range;
	any.is_vararg = true;
	any.returns = true;
	any.return_type = Variant::ARRAY;
	table[any.name] = any;
	any.name = "print_debug";
	any.returns = false;
	any.return_type = Variant::NIL;
	any.call = [](Variant *, const Variant **p_args, int p_count, Variant &) {
		String text;
		for (int i = 0; i < p_count; i++) {
			// The texts are joined without spaces: print_debug("a", 1) prints a1.
			text += p_args[i]->stringify();
		}
		UtilityFunctions::print(text);
	};
	table[any.name] = any;

	add(table, "len", len, {Variant::NIL}, Variant::INT);
	add(
			table, "load",
			[](Variant *, const Variant **p_args, int, Variant &r_result) { r_result = load_any(*p_args[0]); },
			{Variant::STRING}, Variant::OBJECT);
	add(
			table, "char",
			[](Variant *, const Variant **p_args, int, Variant &r_result) { r_result = String::chr(*p_args[0]); },
			{Variant::INT}, Variant::STRING);
	add(
			table, "ord",
			[](Variant *, const Variant **p_args, int, Variant &r_result) {
				r_result = String(*p_args[0]).unicode_at(0);
			},
			{Variant::STRING}, Variant::INT);
	add(table, "convert",
			[](Variant *, const Variant **p_args, int, Variant &r_result) {
				GDExtensionCallError error = {};
				// The count of 1 hides the second argument, the type number, from construct(). No
				// return type is given to add(), as it depends on that number.
				r_result = construct((Variant::Type)(int64_t)*p_args[1], p_args, 1, error);
			},
			{Variant::NIL, Variant::INT});
	add(
			table, "type_exists",
			[](Variant *, const Variant **p_args, int, Variant &r_result) {
				r_result = ClassDB::class_exists(*p_args[0]);
			},
			{Variant::STRING_NAME}, Variant::BOOL);
	add(table, "is_instance_of", is_instance_of, {Variant::NIL, Variant::NIL}, Variant::BOOL);
	add(table, "Color8",
			[](Variant *, const Variant **p_args, int, Variant &r_result) {
				// The casts come first so that whole numbers aren't divided as such: 51 becomes
				// 0.2 and not 0. The default of 255 is for alpha, so Color8(255, 51, 0) is opaque.
				r_result = Color((double)*p_args[0] / 255.0, (double)*p_args[1] / 255.0, (double)*p_args[2] / 255.0,
						(double)*p_args[3] / 255.0);
			},
			{Variant::INT, Variant::INT, Variant::INT, Variant::INT}, Variant::COLOR, {255});
	add(table, "autoload_named", autoload_named, {Variant::STRING_NAME}, Variant::OBJECT);
	return table;
}

} // namespace

Callable callable_of(const BuiltinFunction &p_function) { return Callable(memnew(GlobalCallable(p_function))); }

const BuiltinFunction *function_named(const StringName &p_name) {
	// Held by a pointer that is never deleted, so entries stay valid for callables that are still
	// around while the program shuts down.
	static const NameTable<BuiltinFunction> *const own = new NameTable<BuiltinFunction>(script_functions());
	auto found = own->find(p_name);
	// The script's own functions win over an engine function of the same name. The formula parser
	// asks global_function() directly and so doesn't look in this table.
	return found == own->end() ? global_function(p_name) : &found->second;
}

} // namespace engine::script
