// From a class's tree to its tables: what it extends, its variables with their types and inspector hints, its signals
// and the heads of its functions. Bodies are compiled when all classes of all files being loaded are known.
#include "script/compiler.hpp"

#include "script/instance.hpp"
#include "script/script_data.hpp"
#include "script/scripts.hpp"

namespace engine::script {

namespace {

// Readies a class in steps, each marked by a stage on its ClassCode. extend_class settles the base
// and lineage, declare_class copies the tables of the base and adds the class's own names, and
// compile_class fills the declared functions with code and builds three more for first values.
// Bases go through the first two steps before the classes that extend them, and a stage is set
// before its work starts, which shows up cycles. In those two steps a SyntaxError thrown deep
// inside ends up on the class as its failure, so callers look at the stage; compile_class lets it
// through.
[[noreturn]] void fail(int p_line, const String &p_text) { throw SyntaxError{p_line, p_text}; }

// What is extended.

Variant extended_class(ClassCode &p_class) {
	// `word` counts the names already used up. After a path it is still 0, so every name that
	// follows is looked up as an inner class; without a path the first name picks the start and
	// the loop at the end walks the rest.
	const ClassNode &source = *p_class.source;
	Variant found;
	size_t word = 0;
	if (!source.extends_path.is_empty()) {
		String path = source.extends_path;
		if (path.is_relative_path()) {
			path = p_class.path.get_base_dir().path_join(path).simplify_path();
		}
		found = load_script(path);
		if (!found.get_validated_object()) {
			fail(source.extends_line, "Could not find script \"" + path + "\" to extend.");
		}
	} else if (source.extends.empty()) {
		// A class that names nothing to extend still gets a native base.
		return native_class_value("RefCounted");
	} else {
		const StringName &name = source.extends[word++];
		const Variant *constant = nullptr;
		// The search starts at the class around this one, not at the class itself, and goes
		// outwards, so the nearest constant wins. A match by global name doesn't stop the loop,
		// and a constant found at the same level or further out still replaces it.
		for (ClassCode *code = p_class.outer; code && !constant; code = code->outer) {
			if (code->global_name == name) {
				found = Variant(code->script);
			}
			constant = find_own_constant(*code, name);
		}
		if (constant) {
			found = *constant;
		} else if (found.get_type() == Variant::NIL) {
			// Scripts are asked before native classes, so a script class hides a native one of the
			// same name.
			found = global_script(name);
		}
		if (found.get_type() == Variant::NIL && ClassDB::class_exists(name)) {
			found = native_class_value(name);
		}
		if (found.get_type() == Variant::NIL) {
			fail(source.extends_line, "Could not find base class \"" + String(name) + "\".");
		}
	}
	for (; word < source.extends.size(); word++) {
		// When there is no class code behind what was found so far, `inner` stays null and the
		// error is the same as for a missing name.
		ClassCode *code = code_of(script_of(found));
		const Variant *inner = code ? find_own_constant(*code, source.extends[word]) : nullptr;
		if (!inner) {
			fail(source.extends_line, "Could not find nested type \"" + String(source.extends[word]) + "\".");
		}
		found = *inner;
	}
	return found;
}

// Sets base, native and lineage. Lineage lists the class's own id first and then its ancestors,
// nearest first: if C extends B and B extends A, C gets C, B, A.
void find_base(ClassCode &r_class) {
	const int line = r_class.source->extends_line;
	const Variant extended = extended_class(r_class);
	r_class.native = native_class_of(extended);
	r_class.lineage = {r_class.script_id};
	// A native class is extended directly, so `base` stays null and the lineage holds just this
	// class.
	if (!r_class.native.is_empty()) {
		return;
	}
	ClassCode *base = code_of(script_of(extended));
	if (base) {
		// The base must be settled first, because its native class and lineage are copied below.
		extend_class(*base);
	}
	// If A extends B and B extends A, A is EXTENDING when B asks for it. extend_class(A) then does
	// nothing, B finds that stage and fails as cyclic, and A in turn fails because B is FAILED. A
	// class that extends itself is caught the same way.
	if (base && base->stage == ClassCode::EXTENDING) {
		fail(line, "Cyclic inheritance.");
	}
	if (!base || base->stage == ClassCode::FAILED) {
		fail(line, "Could not resolve the class that is extended, because its script has errors.");
	}
	r_class.base = base->shared_from_this();
	r_class.native = base->native;
	r_class.lineage.insert(r_class.lineage.end(), base->lineage.begin(), base->lineage.end());
}

// Whole tables are copied, so a lookup needs no walk through the bases. The function entries are
// plain pointers to what the base owns, which `r_class.base` keeps alive, and the static entries
// share one StaticVariable with the base.
void inherit_members(ClassCode &r_class) {
	const ClassCode &base = *r_class.base;
	if (base.stage == ClassCode::FAILED) {
		fail(r_class.source->extends_line,
				"Could not resolve the class that is extended, because its script has errors.");
	}
	r_class.functions = base.functions;
	r_class.members = base.members;
	r_class.statics = base.statics;
	// Own variables are numbered on from here: after a base with three members, at 0 to 2, the
	// first own one gets 3. An inherited variable thus keeps its index, and code compiled for the
	// base also fits objects of this class.
	r_class.member_count = base.member_count;
}

// Inspector hints.

struct ExportRule {
	// Compared as a whole name in apply_export, so "export_flags" doesn't catch
	// "export_flags_2d_render".
	const char *annotation;
	PropertyHint hint;
	// Used only when the variable has no type of its own.
	Variant::Type type; // NIL: the variable's own
};
constexpr ExportRule EXPORT_RULES[] = {{"export", PROPERTY_HINT_NONE, Variant::NIL},
		{"export_range", PROPERTY_HINT_RANGE, Variant::NIL}, {"export_enum", PROPERTY_HINT_ENUM, Variant::NIL},
		{"export_flags", PROPERTY_HINT_FLAGS, Variant::INT}, {"export_file", PROPERTY_HINT_FILE, Variant::STRING},
		{"export_dir", PROPERTY_HINT_DIR, Variant::STRING},
		{"export_global_file", PROPERTY_HINT_GLOBAL_FILE, Variant::STRING},
		{"export_global_dir", PROPERTY_HINT_GLOBAL_DIR, Variant::STRING},
		{"export_multiline", PROPERTY_HINT_MULTILINE_TEXT, Variant::STRING},
		{"export_placeholder", PROPERTY_HINT_PLACEHOLDER_TEXT, Variant::STRING},
		{"export_exp_easing", PROPERTY_HINT_EXP_EASING, Variant::FLOAT},
		{"export_color_no_alpha", PROPERTY_HINT_COLOR_NO_ALPHA, Variant::COLOR},
		{"export_node_path", PROPERTY_HINT_NODE_PATH_VALID_TYPES, Variant::NODE_PATH},
		{"export_flags_2d_physics", PROPERTY_HINT_LAYERS_2D_PHYSICS, Variant::INT},
		{"export_flags_2d_render", PROPERTY_HINT_LAYERS_2D_RENDER, Variant::INT},
		{"export_flags_2d_navigation", PROPERTY_HINT_LAYERS_2D_NAVIGATION, Variant::INT},
		{"export_flags_3d_physics", PROPERTY_HINT_LAYERS_3D_PHYSICS, Variant::INT},
		{"export_flags_3d_render", PROPERTY_HINT_LAYERS_3D_RENDER, Variant::INT},
		{"export_flags_3d_navigation", PROPERTY_HINT_LAYERS_3D_NAVIGATION, Variant::INT}};

// Throws SyntaxError when an argument can't be worked out now. The Function is there only because
// the compiler needs one to write to, and is dropped.
std::vector<Variant> annotation_values(ClassCode &p_class, const AnnotationNode &p_annotation) {
	std::vector<Variant> values;
	for (const ExpressionPtr &argument : p_annotation.arguments) {
		Function unused;
		FunctionCompiler compiler(p_class, unused);
		values.push_back(compiler.constant_value(*argument, ValueType(), "Annotation argument"));
	}
	return values;
}

/// The names of an enum as the inspector offers them, when a type names one.
String enum_choices(ClassCode &p_class, const TypeNode &p_type) {
	// A dotted type name gets no choices.
	if (p_type.words.size() != 1) {
		return String();
	}
	const Variant *constant = find_constant(p_class, p_type.words[0]);
	if (!constant || constant->get_type() != Variant::DICTIONARY) {
		return String();
	}
	String text;
	const Dictionary values = *constant;
	for (const Variant &name : values.keys()) {
		// An enum with IDLE = 0 and RUN = 1 gives "Idle:0,Run:1".
		text += (text.is_empty() ? "" : ",") + String(name).capitalize() + ":" + String(values[name]);
	}
	return text;
}

// Expects `r_info` to hold the variable's name and type already, and changes its hint and usage.
// An unknown annotation name throws here, since annotation_of looks only at how the name starts.
void apply_export(
		ClassCode &p_class, const AnnotationNode &p_annotation, const VariableNode &p_variable, PropertyInfo &r_info) {
	const std::vector<Variant> values = annotation_values(p_class, p_annotation);
	if (p_annotation.name == "export_storage") {
		// Replaces the usage rather than adding to it: the value is saved but has no editor flag.
		r_info.usage = PROPERTY_USAGE_STORAGE | PROPERTY_USAGE_SCRIPT_VARIABLE;
		return;
	}
	r_info.usage |= PROPERTY_USAGE_DEFAULT;
	if (p_annotation.name == "export_custom") {
		r_info.hint = values.empty() ? 0 : (uint32_t)(int64_t)values[0];
		r_info.hint_string = values.size() > 1 ? String(values[1]) : String();
		// A third argument takes the place of the usage gathered so far; only the script variable
		// flag is added, as the property must still count as one.
		r_info.usage = values.size() > 2 ? (uint32_t)(int64_t)values[2] | PROPERTY_USAGE_SCRIPT_VARIABLE : r_info.usage;
		return;
	}
	if (p_annotation.name == "export") {
		if (const String choices = enum_choices(p_class, p_variable.type); !choices.is_empty()) {
			r_info.hint = PROPERTY_HINT_ENUM;
			r_info.hint_string = choices;
		}
		return;
	}
	for (const ExportRule &rule : EXPORT_RULES) {
		if (p_annotation.name != rule.annotation) {
			continue;
		}
		r_info.hint = rule.hint;
		r_info.hint_string = String();
		for (const Variant &value : values) {
			// The arguments are joined with commas, so `@export_range(0, 10, 0.5)` gives the hint
			// string "0,10,0.5".
			r_info.hint_string += (r_info.hint_string.is_empty() ? "" : ",") + value.stringify();
		}
		// Neither a written type nor a first value told the type, so the rule decides, and INT
		// stands in when the rule has none either.
		if (r_info.type == Variant::NIL) {
			r_info.type = rule.type != Variant::NIL ? rule.type : Variant::INT;
		}
		return;
	}
	fail(p_annotation.line, "Unrecognized annotation: \"@" + String(p_annotation.name) + "\".");
}

// A category or group is a property entry that holds no value: its name is the heading, and the
// second argument, if there is one, goes into the hint string.
PropertyInfo group_of(ClassCode &p_class, const AnnotationNode &p_annotation) {
	const std::vector<Variant> values = annotation_values(p_class, p_annotation);
	PropertyInfo info;
	info.name = values.empty() ? String() : String(values[0]);
	info.hint_string = values.size() > 1 ? String(values[1]) : String();
	info.usage = p_annotation.name == "export_category" ? PROPERTY_USAGE_CATEGORY
			: p_annotation.name == "export_group"		? PROPERTY_USAGE_GROUP
														: PROPERTY_USAGE_SUBGROUP;
	return info;
}

// Members.

const AnnotationNode *annotation_of(const VariableNode &p_variable, const char *p_start) {
	// Matches the start of the name, so "export" finds any of the export annotations. The first
	// match wins; null means there is none.
	for (const AnnotationNode &annotation : p_variable.annotations) {
		if (String(annotation.name).begins_with(p_start)) {
			return &annotation;
		}
	}
	return nullptr;
}

/// The type of a variable's first value; unknown when it can't be told yet, as compiling will say what is wrong.
ValueType inferred(ClassCode &p_class, const VariableNode &p_variable) {
	// `p_variable.value` must not be null. Owner and staticness are filled in so that names
	// resolve as they would in the class; the instructions are thrown away.
	Function unused;
	unused.owner = &p_class;
	unused.is_static = p_variable.is_static;
	FunctionCompiler compiler(p_class, unused);
	try {
		return compiler.type_of(*p_variable.value);
	} catch (const SyntaxError &) {
		return ValueType();
	}
}

/// A value that is the same for every object, for the inspector and for saving; null when it isn't.
Variant constant_default(ClassCode &p_class, const VariableNode &p_variable, const ValueType &p_type) {
	if (!p_variable.value) {
		return p_type.initial_value();
	}
	Function unused;
	FunctionCompiler compiler(p_class, unused);
	try {
		return compiler.constant_value(*p_variable.value, p_type, "");
	} catch (const SyntaxError &) {
		return Variant();
	}
}

// Inherited variables are already in the tables, so declaring one again is an error too. For
// constants only the class's own are checked, which lets a variable take the name of an inherited
// constant.
void check_new_name(ClassCode &p_class, const StringName &p_name, int p_line) {
	ValueType unused;
	const char *what = nullptr;
	if (p_class.members.count(p_name) || p_class.statics.count(p_name)) {
		what = "variable";
	} else if (p_class.own_constants.count(p_name)) {
		what = "constant";
	} else if (native_property(p_class.native, p_name, unused)) {
		fail(p_line,
				"Member \"" + String(p_name) + "\" redefined (original in native class '" + String(p_class.native) +
						"').");
	}
	if (what) {
		fail(p_line, "Variable \"" + String(p_name) + "\" has the same name as a previously declared " + what + ".");
	}
}

// Must run after inherit_members, as it numbers on from the inherited members and checks names
// against them.
void declare_variable(ClassCode &r_class, const VariableNode &p_variable) {
	if (p_variable.name.is_empty()) {
		// A nameless variable only carries a category or group annotation. It goes into the same
		// list as the properties, in source order, because a heading applies to those after it.
		r_class.own_properties.push_back(group_of(r_class, p_variable.annotations[0]));
		return;
	}
	check_new_name(r_class, p_variable.name, p_variable.line);
	ValueType type = resolve_type(r_class, p_variable.type);
	if (p_variable.infers_type) {
		type = inferred(r_class, p_variable);
	}
	// An accessor written at the variable has a function of its own, whose name is taken;
	// otherwise the name given in the text points to a function of the class.
	const StringName setter = p_variable.setter ? p_variable.setter->name : p_variable.setter_name;
	const StringName getter = p_variable.getter ? p_variable.getter->name : p_variable.getter_name;
	if (p_variable.is_static) {
		auto variable = std::make_shared<StaticVariable>();
		variable->type = type;
		variable->setter = setter;
		variable->getter = getter;
		r_class.statics[p_variable.name] = variable;
		// Statics take no member index and are not listed as properties.
		return;
	}
	MemberVariable member;
	member.index = r_class.member_count++;
	member.type = type;
	member.setter = setter;
	member.getter = getter;

	const AnnotationNode *exported = annotation_of(p_variable, "export");
	PropertyInfo info = type.as_property(p_variable.name);
	// In `@export var speed = 5` the inspector has to know it edits an int, but the variable
	// itself stays untyped and can later hold anything. So only `info` takes the type of the
	// value, not `member`.
	if (exported && !type.known && p_variable.value) {
		info = inferred(r_class, p_variable).as_property(p_variable.name);
	}
	// Clears the other usage flags, so that a variable without an export annotation is neither
	// saved nor shown. The one kept tells that a NIL type means any value.
	info.usage = PROPERTY_USAGE_SCRIPT_VARIABLE | (info.usage & PROPERTY_USAGE_NIL_IS_VARIANT);
	if (exported) {
		apply_export(r_class, *exported, p_variable, info);
		member.default_value = constant_default(r_class, p_variable, type);
	}
	r_class.has_ready_values |= annotation_of(p_variable, "onready") != nullptr;
	r_class.own_properties.push_back(info);
	r_class.members[p_variable.name] = member;
}

// Makes only the head, so that bodies can call functions in any order. The returned reference
// stays good as more are declared, because own_functions holds pointers and not the functions
// themselves.
Function &declare_function(ClassCode &r_class, const FunctionNode &p_source) {
	auto function = std::make_unique<Function>();
	function->name = p_source.name;
	function->owner = &r_class;
	function->line = p_source.line;
	function->is_static = p_source.is_static;
	function->takes_rest = p_source.takes_rest;
	function->is_abstract = !p_source.has_body;
	function->returns = resolve_type(r_class, p_source.returns);
	for (const VariableNode &parameter : p_source.parameters) {
		Parameter made = {parameter.name, resolve_type(r_class, parameter.type)};
		if (parameter.infers_type && parameter.value) {
			made.type = inferred(r_class, parameter);
		}
		function->required += !parameter.value;
		function->parameters.push_back(made);
	}
	// The rest parameter has no default and was counted above, but it may receive nothing. For
	// `f(a, b = 1, ...rest)` the count goes to 2 and back to 1.
	function->required -= function->takes_rest;
	// Replaces an inherited entry of the same name, which is how a function is overridden.
	r_class.functions[p_source.name] = function.get();
	r_class.own_functions.push_back(std::move(function));
	return *r_class.own_functions.back();
}

void declare_accessors(ClassCode &r_class, const VariableNode &p_variable, const ValueType &p_type) {
	if (p_variable.setter) {
		// The setter's parameter takes the type of the variable, so an inline setter must have at
		// least one parameter.
		declare_function(r_class, *p_variable.setter).parameters[0].type = p_type;
	}
	if (p_variable.getter) {
		declare_function(r_class, *p_variable.getter);
	}
}

void declare_members(ClassCode &r_class) {
	const ClassNode &source = *r_class.source;
	for (const SignalNode &signal : source.signals) {
		if (r_class.has_signal(signal.name) || ClassDB::class_has_signal(r_class.native, signal.name)) {
			fail(signal.line,
					"Signal \"" + String(signal.name) + "\" has the same name as a previously declared signal.");
		}
		MethodInfo info(signal.name);
		for (const VariableNode &parameter : signal.parameters) {
			info.arguments.push_back(resolve_type(r_class, parameter.type).as_property(parameter.name));
		}
		r_class.own_signals.push_back(info);
	}
	// Duplicates are looked for in a table of their own, because r_class.functions already holds
	// the inherited ones, and sharing a name with those is an override.
	NameTable<int> seen;
	for (const auto &function : source.functions) {
		if (seen.count(function->name)) {
			fail(function->line,
					"Function \"" + String(function->name) + "\" has the same name as a previously declared function.");
		}
		seen[function->name] = function->line;
		declare_function(r_class, *function);
	}
	// Types that are written come first, so that those taken from first values find them.
	for (const VariableNode &variable : source.variables) {
		declare_variable(r_class, variable);
		if (variable.name.is_empty()) {
			continue;
		}
		const ValueType &type =
				variable.is_static ? r_class.statics[variable.name]->type : r_class.members[variable.name].type;
		declare_accessors(r_class, variable, type);
		for (const StringName &accessor : {variable.setter_name, variable.getter_name}) {
			// Works only because all functions of the class are declared before its variables; an
			// inherited function will do as well.
			if (!accessor.is_empty() && !r_class.function(accessor)) {
				fail(variable.line, "Accessor function \"" + String(accessor) + "\" not found.");
			}
		}
	}
}

} // namespace

/// Runs one step of a class's making, and keeps what goes wrong.
template <typename F>
static void make_step(ClassCode &r_class, ClassCode::Stage p_during, ClassCode::Stage p_after, F &&p_do) {
	// Set before the work, so that a call that comes back to this class on the way finds it busy
	// and doesn't start over.
	r_class.stage = p_during;
	try {
		p_do(r_class);
		r_class.stage = p_after;
	} catch (const SyntaxError &error) {
		// Nothing is thrown on from here, so one broken class doesn't stop the others; whoever
		// needs this class has to look at its stage.
		r_class.failure = error;
		r_class.stage = ClassCode::FAILED;
	}
}

void extend_class(ClassCode &r_class) {
	// Does nothing in any later stage, so it can be called as often as needed.
	if (r_class.stage == ClassCode::READ) {
		make_step(r_class, ClassCode::EXTENDING, ClassCode::EXTENDED, find_base);
	}
}

// Leaves a class alone that failed, is being declared or is done. It may also return with the
// class still EXTENDED, when its base is in the middle of being declared, and must then be called
// again.
void declare_class(ClassCode &r_class) {
	extend_class(r_class);
	if (r_class.stage != ClassCode::EXTENDED) {
		return;
	}
	if (r_class.base) {
		// The base has to be finished first: its tables are copied once, and whatever it declared
		// afterwards would be missing here and would claim the same member indexes.
		declare_class(*r_class.base);
		if (r_class.base->stage == ClassCode::DECLARING) {
			return; // An inner class of the one it extends: its turn comes when that one is done.
		}
	}
	make_step(r_class, ClassCode::DECLARING, ClassCode::DECLARED, [](ClassCode &r_declared) {
		if (r_declared.base) {
			inherit_members(r_declared);
		}
		declare_members(r_declared);
	});
}

// Bodies.

void compile_class(ClassCode &r_class) {
	const ClassNode &source = *r_class.source;
	for (const StringName &name : r_class.constant_order) {
		// The result isn't needed; the call makes sure that every constant is looked at, even one
		// that no body uses.
		find_own_constant(r_class, name);
	}
	auto compile = [&](const FunctionNode &p_source) {
		// The table holds pointers to const, as inherited functions must not be changed. This
		// entry is the class's own, since declare_function put it there.
		Function *function = const_cast<Function *>(r_class.functions[p_source.name]);
		if (!function->is_abstract) {
			FunctionCompiler(r_class, *function).compile(p_source);
		}
	};
	auto starter = [&](const char *p_name, bool p_static) {
		auto function = std::make_unique<Function>();
		function->name = p_name;
		function->owner = &r_class;
		function->line = source.line;
		function->is_static = p_static;
		return function;
	};
	r_class.set_initial_values = starter("@implicit_new", false);
	r_class.set_ready_values = starter("@implicit_ready", false);
	r_class.set_static_values = starter("@static_initializer", true);
	// The three are open side by side, since one pass over the variables deals each first value to
	// one of them and keeps the source order within each. Only variables from this class's own
	// text are seen here; inherited ones belong to the functions of the base.
	FunctionCompiler initial(r_class, *r_class.set_initial_values);
	FunctionCompiler ready(r_class, *r_class.set_ready_values);
	FunctionCompiler shared(r_class, *r_class.set_static_values);
	for (const VariableNode &variable : source.variables) {
		if (variable.name.is_empty()) {
			continue;
		}
		if (variable.is_static) {
			shared.set_static(variable, r_class.statics[variable.name]);
		} else {
			const MemberVariable &member = r_class.members[variable.name];
			const bool is_late = annotation_of(variable, "onready") != nullptr;
			if (is_late) {
				static const VariableNode nothing;
				// An onready variable is set twice. `@onready var hp: int = 5` starts as 0, the
				// plain first value of its type, so that it holds a fitting value until
				// @implicit_ready gives it 5.
				initial.set_variable(nothing, address(MEMBER, member.index), member.type);
			}
			(is_late ? ready : initial).set_variable(variable, address(MEMBER, member.index), member.type);
		}
		if (variable.setter) {
			// Accessors written at a variable aren't among source.functions, so they are compiled
			// here.
			compile(*variable.setter);
		}
		if (variable.getter) {
			compile(*variable.getter);
		}
	}
	initial.finish();
	ready.finish();
	shared.finish();
	for (const auto &function : source.functions) {
		compile(*function);
	}
	// Reached only when every body compiled.
	r_class.stage = ClassCode::COMPILED;
}

} // namespace engine::script
