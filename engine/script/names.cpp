// What the words of a script stand for, in the language's order: locals, members of the class, the engine class's own,
// what stands around the class, then everything global.
#include "script/compiler.hpp"

#include "core/engine_class.hpp"

namespace engine::script {

// Turns the words of a script into types and operands while its code is compiled. A bare word goes
// to `named`, which asks the locals, then the members, then the global names, and stops at the
// first answer; a word after a dot goes to `member_of`, and a type to `resolve_type`. What is
// fixed before the script runs comes back as a value, and the rest as places or as code emitted
// into the function. Constants are worked out on first use, and the state kept beside each one
// both saves the result and reveals a cycle.
bool same_file(const ClassCode &p_a, const ClassCode &p_b) { return p_a.file && p_a.file == p_b.file; }

namespace {

/// All values of an enum, in order; a value may name the ones before it.
Dictionary enum_values(ClassCode &p_in, const EnumNode &p_list) {
	Dictionary values;
	int64_t next = 0;
	Function unused;
	// One compiler serves the whole list, because the names given to it by add_constant_name have
	// to be there when later items are evaluated.
	FunctionCompiler compiler(p_in, unused);
	for (const EnumNode::Item &item : p_list.items) {
		if (item.value) {
			// A written value moves the counter, and the items after it count on from there: `{A,
			// B = 5, C}` stores A as 0, sets `next` to 5 for B, and leaves 6 for C.
			const Variant given = compiler.constant_value(*item.value, Variant::INT, "enum value");
			next = given;
		}
		values[String(item.name)] = next;
		compiler.add_constant_name(item.name, next);
		next++;
	}
	// A Dictionary is shared by reference, so without this a script could change the enum for
	// everyone who uses the constant.
	values.make_read_only();
	return values;
}

// Gives a constant its value the first time something asks for it. The state goes from WRITTEN
// over IN_WORK to KNOWN, and IN_WORK is what catches a cycle: with `const A = B` and `const B =
// A`, working out A asks for B, B asks for A again, and A is found still in work.
void work_out(ClassCode &p_in, const StringName &p_name, ConstantValue &r_constant) {
	if (r_constant.state == ConstantValue::KNOWN) {
		return;
	}
	// A constant comes either from a `const` line, held in `source`, or from an enum, held in
	// `list`; one of the two has to be set.
	const int line = r_constant.source ? r_constant.source->line : r_constant.list->line;
	if (r_constant.state == ConstantValue::IN_WORK) {
		throw SyntaxError{line, "Could not resolve constant \"" + String(p_name) + "\": Cyclic reference."};
	}
	r_constant.state = ConstantValue::IN_WORK;
	try {
		if (r_constant.list) {
			const Dictionary values = enum_values(p_in, *r_constant.list);
			// An enum without a name makes each item a constant of its own, so just that item's
			// number is kept: B of `enum {A, B}` becomes 1. A named enum is one constant that
			// holds the whole Dictionary.
			r_constant.value = r_constant.list->name.is_empty() ? values[String(p_name)] : Variant(values);
		} else {
			Function unused;
			FunctionCompiler compiler(p_in, unused);
			const ValueType type = resolve_type(p_in, r_constant.source->type);
			r_constant.value = compiler.constant_value(
					*r_constant.source->value, type, "Assigned value for constant \"" + String(p_name) + "\"");
		}
	} catch (SyntaxError &error) {
		// Back to WRITTEN, or the next use would be told of a cyclic reference and not of the real
		// error.
		r_constant.state = ConstantValue::WRITTEN;
		// Working out one constant can lead into a class of another file. The innermost call sees
		// the error first and fills in its path, and the calls around it must leave that path
		// alone.
		if (error.path.is_empty()) {
			error.path = p_in.path;
		}
		throw;
	}
	r_constant.state = ConstantValue::KNOWN;
}

} // namespace

// Looks through the class and then its bases, so a constant of a derived class hides one of the
// same name further up. The value is worked out in the class that holds it, since the names in it
// belong there. A null pointer means no such constant, while a constant whose value is null still
// gives a pointer. Can throw, because of work_out.
const Variant *find_own_constant(ClassCode &p_in, const StringName &p_name) {
	for (ClassCode *code = &p_in; code; code = code->base.get()) {
		auto found = code->own_constants.find(p_name);
		if (found != code->own_constants.end()) {
			work_out(*code, p_name, found->second);
			return &found->second.value;
		}
	}
	return nullptr;
}

// Each class is asked together with its bases before the class around it, so an inherited constant
// wins over one of an outer class.
const Variant *find_constant(ClassCode &p_in, const StringName &p_name) {
	for (ClassCode *code = &p_in; code; code = code->outer) {
		if (const Variant *value = find_own_constant(*code, p_name)) {
			return value;
		}
	}
	return nullptr;
}

namespace {

ValueType type_of_script(const ClassCode &p_code) {
	ValueType type(Variant::OBJECT);
	type.native = p_code.native;
	type.script = p_code.script_id;
	return type;
}

/// The class or enum that a word of a type names. Scripts of other files are at least read by then.
bool first_type_word(ClassCode &p_in, const StringName &p_word, Variant &r_found) {
	for (ClassCode *code = &p_in; code; code = code->outer) {
		// Only the outermost class of a file can match here, by its global name. This comes before
		// the constants, so a constant can't hide that name in a type.
		if (code->name == p_word && !code->outer && code->global_name == p_word) {
			r_found = Variant(code->script);
			return true;
		}
	}
	if (const Variant *constant = find_constant(p_in, p_word)) {
		r_found = *constant;
		return true;
	}
	r_found = global_script(p_word);
	return r_found.get_type() != Variant::NIL;
}

} // namespace

// Single words are tried as `Variant`, `void` and the built-in types first; then come names from
// the script, global scripts, engine classes and at last global enums. An omitted type and
// `Variant` both give a default ValueType, and enums come out as INT. Throws with the type's line
// when nothing fits.
ValueType resolve_type(ClassCode &p_in, const TypeNode &p_type) {
	if (!p_type.given()) {
		return ValueType();
	}
	const StringName &word = p_type.words[0];
	// Throws, so the code after a call can count on what was checked, such as `inner` not being
	// null.
	auto fail = [&](const String &p_text) { throw SyntaxError{p_type.line, p_text}; };
	if (p_type.words.size() == 1) {
		if (word == "Variant") {
			return ValueType();
		}
		if (word == "void") {
			return ValueType(Variant::NIL);
		}
		const Variant::Type builtin = builtin_type_named(word);
		// `Object` is in the table of built-in types too, but it is left for the engine classes
		// below, which also fill in `native`.
		if (builtin != Variant::VARIANT_MAX && builtin != Variant::OBJECT) {
			ValueType type(builtin);
			for (const TypeNode &element : p_type.elements) {
				type.elements.push_back(resolve_type(p_in, element));
			}
			// The number of element types allowed: `Array[int]` has its one and
			// `Dictionary[String, int]` its two, while `int[int]` has one where none may be and
			// fails. Leaving them out is fine for any type.
			const size_t takes = builtin == Variant::ARRAY ? 1 : builtin == Variant::DICTIONARY ? 2 : 0;
			if (!type.elements.empty() && type.elements.size() != takes) {
				fail("Only arrays and dictionaries can specify collection element types.");
			}
			return type;
		}
	}
	Variant found;
	if (first_type_word(p_in, word, found)) {
		// Each further word is looked up in the script that the word before it gave, so
		// `Outer.Inner.State` goes through two scripts before it reaches the enum.
		for (size_t i = 1; i < p_type.words.size(); i++) {
			GDScript *script = script_of(found);
			ClassCode *code = code_of(script);
			const Variant *inner = code ? find_own_constant(*code, p_type.words[i]) : nullptr;
			if (!inner) {
				fail("Could not find type \"" + String(p_type.words[i]) + "\" under base \"" +
						String(p_type.words[i - 1]) + "\".");
			}
			found = *inner;
		}
		if (GDScript *script = script_of(found)) {
			ClassCode *code = code_of(script);
			if (!code) {
				fail("Could not resolve class \"" + String(word) + "\", because its script has errors.");
			}
			// type_of_script copies `native` right away, so this has to come first.
			extend_class(*code);
			return type_of_script(*code);
		}
		// A named enum is held as a Dictionary, and a variable of that type holds one of its
		// integers.
		if (found.get_type() == Variant::DICTIONARY) {
			return ValueType(Variant::INT);
		}
		if (!native_class_of(found).is_empty()) {
			ValueType type(Variant::OBJECT);
			type.native = native_class_of(found);
			return type;
		}
		fail("\"" + String(word) + "\" is a constant but does not contain a type.");
	}
	if (ClassDB::class_exists(word)) {
		if (p_type.words.size() == 2) {
			if (!ClassDB::class_has_enum(word, p_type.words[1])) {
				fail("Could not find type \"" + String(p_type.words[1]) + "\" under base \"" + String(word) + "\".");
			}
			return ValueType(Variant::INT);
		}
		ValueType type(Variant::OBJECT);
		type.native = word;
		return type;
	}
	Variant value;
	const bool is_enum = global_value(word, value) && value.get_type() == Variant::DICTIONARY;
	if (is_enum || (word == "Variant" && p_type.words.size() == 2)) {
		return ValueType(Variant::INT);
	}
	fail("Could not find type \"" + String(word) + "\" in the current scope.");
	return ValueType();
}

// Names inside a function.

const FunctionCompiler::Local *FunctionCompiler::find_local(const StringName &p_name) {
	// From the back, so the local declared last wins when a name is used again.
	for (size_t i = locals.size(); i-- > 0;) {
		if (locals[i].name == p_name) {
			return &locals[i];
		}
	}
	for (const Local &local : captured) {
		if (local.name == p_name) {
			return &local;
		}
	}
	// The function around is asked in the same way. A variable from two functions out is therefore
	// captured first by the one between and then by this one, and each function takes captures
	// only from the one directly around it.
	const Local *outside = around ? around->find_local(p_name) : nullptr;
	// Something that isn't a value in a slot, such as a known constant, needs no capture and is
	// used as it is.
	if (!outside || outside->place.kind != Operand::VALUE) {
		return outside;
	}
	Local copy = *outside;
	// `captured_from` holds addresses of the function around, while the copy's new address counts
	// this function's own captures. Both grow together here, so entry 0 belongs to capture 0.
	captured_from.push_back(outside->place.address);
	copy.place.address = address(CAPTURE, out.captures++);
	captured.push_back(copy);
	return &captured.back();
}

// A class of the same file is kept as its ClassCode and not as a value; class_of understands both
// forms.
Operand FunctionCompiler::known(const Variant &p_value) {
	Operand operand;
	GDScript *script = script_of(p_value);
	ClassCode *code = script ? code_of(script) : nullptr;
	if (code && same_file(*code, in)) {
		operand.kind = Operand::CLASS;
		operand.code = code;
	} else {
		operand.kind = Operand::CONST;
		operand.value = p_value;
	}
	operand.type = ValueType(p_value.get_type());
	// The element type is read back from the array itself, so that a constant `Array[int]` isn't
	// taken for an untyped one.
	if (p_value.get_type() == Variant::ARRAY) {
		const Array &list = VariantAccess::get<Array>(p_value);
		if (list.is_typed()) {
			ValueType item((Variant::Type)list.get_typed_builtin());
			item.native = list.get_typed_class_name();
			const Object *typed_script = list.get_typed_script().get_validated_object();
			item.script = typed_script ? typed_script->get_instance_id() : 0;
			operand.type.elements.push_back(item);
		}
	}
	return operand;
}

// Call this before emitting code that touches the instance. Constant expressions are refused
// first, then static functions.
void FunctionCompiler::need_self(const String &p_what) {
	if (constants_only) {
		fail("Cannot use " + p_what + " in a constant expression.");
	}
	if (out.is_static) {
		fail("Cannot access " + p_what + " from a static function.");
	}
	// A lambda gets `self` from the function it stands in, so the functions around it need it too,
	// even if they don't use it themselves.
	for (FunctionCompiler *compiler = this; compiler; compiler = compiler->around) {
		compiler->out.uses_self = true;
	}
}

Operand FunctionCompiler::self_operand() {
	Operand self;
	self.address = address(SLOT, SELF_SLOT);
	self.type = type_of_script(in);
	return self;
}

// A static variable has one entry in the function's `shared` list, however often it is used. With
// two others in the list, a new one gets index 2, the size before the push, and later uses find it
// there by pointer.
Operand FunctionCompiler::shared_variable(const std::shared_ptr<StaticVariable> &p_variable) {
	Operand place;
	place.type = p_variable->type;
	place.address = address(SHARED, (int)out.shared.size());
	for (size_t i = 0; i < out.shared.size(); i++) {
		if (out.shared[i] == p_variable) {
			place.address = address(SHARED, (int)i);
			return place;
		}
	}
	out.shared.push_back(p_variable);
	return place;
}

/// Inside its own setter and getter, a variable is reached directly.
bool FunctionCompiler::in_accessor_of(const StringName &p_setter, const StringName &p_getter) const {
	// A lambda inside a setter or getter counts as part of it, so the outermost function's name
	// decides. Otherwise the lambda would call the accessor again, and the two could go on without
	// end.
	const FunctionCompiler *compiler = this;
	while (compiler->around) {
		compiler = compiler->around;
	}
	const StringName &name = compiler->out.name;
	// A function without a name must not match a variable that lacks a setter or getter, whose
	// name is empty too.
	return !name.is_empty() && (name == p_setter || name == p_getter);
}

Operand FunctionCompiler::native_self_call(const StringName &p_method, const std::vector<Operand> &p_arguments) {
	const MethodBind *method = native_method(in.native, p_method);
	if (!method) {
		fail("Function \"" + String(p_method) + "()\" not found in base self.");
	}
	if (!method->is_static()) {
		need_self("non-static function \"" + String(p_method) + "()\"");
	}
	if (!method->is_vararg()) {
		const int takes = method->get_argument_count();
		// The least number is the total less the defaults: three arguments with one default allow
		// two or three.
		check_count(p_method, p_arguments.size(), takes - method->get_default_argument_count(), takes);
		for (size_t i = 0; i < p_arguments.size(); i++) {
			check_argument(
					p_method, (int)i, p_arguments[i], ValueType::from_property(method->get_argument_info((int)i)));
		}
	}
	// The call refers to its method by index, which is why the push comes first and `size() - 1`
	// is passed below.
	out.methods.push_back(method);
	return emit_call(Op::CALL_NATIVE,
			method->has_return() ? ValueType::from_property(method->get_return_info()) : ValueType(Variant::NIL), 0,
			(int)out.methods.size() - 1, p_arguments);
}

/// A member of the class, of its engine class, or something fixed in a class around it.
bool FunctionCompiler::member_named(const StringName &p_name, Operand &r_found) {
	// Instance variables come first, then the classes from this one outwards. In each of those,
	// static variables come before constants and constants before functions.
	auto member = in.members.find(p_name);
	if (member != in.members.end()) {
		const MemberVariable &variable = member->second;
		need_self("instance variable \"" + String(p_name) + "\"");
		if (!variable.getter.is_empty() && !in_accessor_of(variable.setter, variable.getter)) {
			r_found = emit_call(Op::CALL_SELF, variable.type, 0, name_index(variable.getter), {});
			return true;
		}
		r_found.type = variable.type;
		r_found.address = address(MEMBER, variable.index);
		return true;
	}
	for (ClassCode *code = &in; code; code = code->outer) {
		auto shared = code->statics.find(p_name);
		if (shared != code->statics.end()) {
			if (constants_only) {
				fail("Cannot use static variable \"" + String(p_name) + "\" in a constant expression.");
			}
			const StaticVariable &variable = *shared->second;
			if (!variable.getter.is_empty() && !in_accessor_of(variable.setter, variable.getter)) {
				std::vector<Operand> none;
				r_found = call_function(*code->function(variable.getter), true, none);
			} else {
				r_found = shared_variable(shared->second);
			}
			return true;
		}
		if (const Variant *constant = find_own_constant(*code, p_name)) {
			r_found = known(*constant);
			return true;
		}
		if (const Function *function = code->function(p_name)) {
			if (constants_only) {
				fail("Function \"" + String(p_name) + "()\" isn't a constant expression.");
			}
			if (code == &in && !function->is_static) {
				need_self("non-static function \"" + String(p_name) + "()\"");
				r_found = temporary(Variant::CALLABLE);
				emit(Op::MAKE_CALLABLE, r_found.address, 0, name_index(p_name));
				return true;
			}
			// A static function is fetched from the class that holds it and needs no `self`, so it
			// works from an inner class as well. A non-static function of a class around is passed
			// over, as there is no instance of that class here.
			if (function->is_static) {
				Operand holder;
				holder.kind = Operand::CLASS;
				holder.code = code;
				const int from = address_of(holder);
				r_found = temporary(Variant::CALLABLE);
				emit(Op::GET_NAMED, r_found.address, from, name_index(p_name));
				return true;
			}
		}
		// What follows belongs to the instance or its engine class, which the classes around don't
		// lend to inner ones.
		if (code != &in) {
			continue;
		}
		if (code->has_signal(p_name) || ClassDB::class_has_signal(code->native, p_name)) {
			need_self("signal \"" + String(p_name) + "\"");
			r_found = temporary(Variant::SIGNAL);
			emit(Op::MAKE_SIGNAL, r_found.address, 0, name_index(p_name));
			return true;
		}
		ValueType type;
		if (native_property(code->native, p_name, type)) {
			need_self("instance variable \"" + String(p_name) + "\"");
			r_found = temporary(type);
			emit(Op::GET_NAMED, r_found.address, address(SLOT, SELF_SLOT), name_index(p_name));
			return true;
		}
		Variant value;
		if (native_constant(code->native, p_name, value)) {
			r_found = known(value);
			return true;
		}
		if (native_method(code->native, p_name)) {
			need_self("non-static function \"" + String(p_name) + "()\"");
			r_found = temporary(Variant::CALLABLE);
			emit(Op::MAKE_CALLABLE, r_found.address, 0, name_index(p_name));
			return true;
		}
	}
	return false;
}

bool FunctionCompiler::global_named(const StringName &p_name, Operand &r_found) {
	const Variant::Type builtin = builtin_type_named(p_name);
	if (builtin != Variant::VARIANT_MAX && builtin != Variant::OBJECT) {
		r_found.kind = Operand::TYPE;
		r_found.type = ValueType(builtin);
		return true;
	}
	Variant value;
	if (global_value(p_name, value)) {
		r_found = known(value);
		return true;
	}
	for (ClassCode *code = &in; code; code = code->outer) {
		if (!code->global_name.is_empty() && code->global_name == p_name) {
			r_found = known(Variant(code->script));
			return true;
		}
	}
	const Variant script = global_script(p_name);
	if (script.get_type() != Variant::NIL) {
		r_found = known(script);
		return true;
	}
	if (is_autoload(p_name)) {
		static const StringName autoload("autoload_named");
		Operand name = known(p_name);
		// The name is passed to a built-in function, so the autoload is looked up when the script
		// runs and isn't fixed while compiling.
		std::vector<Operand> arguments = {name};
		r_found = call_builtin(*function_named(autoload), arguments);
		return true;
	}
	// Before the engine classes, because `Input`, for one, is both a singleton and a class, and
	// the word has to give the object.
	if (Object *singleton = singleton_named(p_name)) {
		r_found = known(Variant(singleton));
		// member_of needs this class name to find constants through the singleton.
		r_found.type.native = p_name;
		return true;
	}
	if (ClassDB::class_exists(p_name)) {
		r_found = known(native_class_value(p_name));
		return true;
	}
	if (const BuiltinFunction *function = function_named(p_name)) {
		r_found = known(callable_of(*function));
		return true;
	}
	if (p_name == "Variant") {
		// NIL marks `Variant` itself among the types, and member_of relies on that.
		r_found.kind = Operand::TYPE;
		r_found.type = ValueType(Variant::NIL);
		return true;
	}
	return false;
}

Operand FunctionCompiler::named(const StringName &p_name) {
	if (const Local *local = find_local(p_name)) {
		return local->place;
	}
	Operand found;
	if (member_named(p_name, found) || global_named(p_name, found)) {
		return found;
	}
	fail("Identifier \"" + String(p_name) + "\" not declared in the current scope.");
}

void FunctionCompiler::need_declared(ClassCode &r_class) const {
	// The class may not have come this far yet, so it is declared on demand. If it is FAILED or
	// still EXTENDED after that, its members can't be relied on.
	declare_class(r_class);
	if (r_class.stage == ClassCode::FAILED || r_class.stage == ClassCode::EXTENDED) {
		fail("Could not resolve class \"" + String(r_class.name) + "\", because its script has errors.");
	}
}

ClassCode *FunctionCompiler::class_of(const Operand &p_operand) const {
	if (p_operand.kind == Operand::CLASS) {
		return p_operand.code;
	}
	GDScript *script = p_operand.kind == Operand::CONST ? script_of(p_operand.value) : nullptr;
	return script ? code_of(script) : nullptr;
}

// Looks first for an answer that is fixed while compiling, and emits a GET_NAMED only when there
// is none. The result's type is filled in if the base's type tells it; otherwise it stays unknown
// and the name is left to the running script.
Operand FunctionCompiler::member_of(const Operand &p_base, const StringName &p_name) {
	if (p_base.kind == Operand::TYPE) {
		if (p_base.type.type != Variant::NIL) {
			const auto &constants = builtin_type(p_base.type.type).constants;
			auto constant = constants.find(p_name);
			if (constant != constants.end()) {
				return known(constant->second);
			}
		}
		// `Variant.Type.TYPE_INT` names the same value as the word at its end does.
		Variant value;
		if (p_base.type.type == Variant::NIL && global_value(p_name, value)) {
			return known(value);
		}
		// Gives the base back, so the next word is looked up from `Variant` again: in
		// `Variant.Type.TYPE_INT` the middle word changes nothing, and the last one gives 2.
		if (p_name == "Type" || p_name == "Operator") {
			return p_base;
		}
		fail("Cannot find member \"" + String(p_name) + "\" in base \"" + p_base.type.shown() + "\".");
	}
	if (ClassCode *code = class_of(p_base)) {
		need_declared(*code);
		if (const Variant *constant = find_own_constant(*code, p_name)) {
			return known(*constant);
		}
		auto shared = code->statics.find(p_name);
		// A variable with a getter isn't reached directly and goes on to the GET_NAMED below.
		if (shared != code->statics.end() && shared->second->getter.is_empty() && !constants_only) {
			return shared_variable(shared->second);
		}
	}
	if (p_base.kind == Operand::CONST) {
		const StringName native = native_class_of(p_base.value);
		Variant value;
		if (!native.is_empty()) {
			if (native_constant(native, p_name, value)) {
				return known(value);
			}
		} else if (p_base.value.get_type() == Variant::OBJECT) {
			// What an object holds may change later, so only the constants of its class are taken
			// now.
			if (!p_base.type.native.is_empty() && native_constant(p_base.type.native, p_name, value)) {
				return known(value);
			}
		} else if (p_base.value.get_type() != Variant::SIGNAL && p_base.value.get_type() != Variant::CALLABLE) {
			bool valid = false;
			// Plain values can be read now: `.x` of a constant `Vector2(3, 4)` is known to be 3.0
			// and needs no code. Named enums come this way too, as Dictionaries.
			value = p_base.value.get_named(p_name, valid);
			if (valid) {
				return known(value);
			}
			if (p_base.value.get_type() == Variant::DICTIONARY) {
				fail("Cannot find member \"" + String(p_name) + "\" in base \"Dictionary\".");
			}
		}
	}
	// Past this point the answer needs code to run, which a constant expression can't have.
	if (constants_only) {
		fail("Cannot find constant \"" + String(p_name) + "\" here.");
	}

	ValueType type;
	const ValueType &base = p_base.type;
	if (base.is(Variant::OBJECT)) {
		const ClassCode *code = code_of_type(base);
		auto member = code ? code->members.find(p_name) : NameTable<MemberVariable>::const_iterator();
		if (code && member != code->members.end()) {
			type = member->second.type;
		} else if (!base.native.is_empty()) {
			native_property(base.native, p_name, type);
		}
	} else if (base.known && base.type != Variant::NIL && base.type != Variant::DICTIONARY) {
		const auto &members = builtin_type(base.type).members;
		auto member = members.find(p_name);
		// The name of a method passes with an unknown result type; what is neither member nor
		// method is an error already now.
		if (member != members.end()) {
			type = ValueType(member->second.type);
		} else if (!builtin_method(base.type, p_name)) {
			fail("Cannot find member \"" + String(p_name) + "\" in base \"" + base.shown() + "\".");
		}
	}
	const int from = address_of(p_base);
	Operand result = temporary(type);
	emit(Op::GET_NAMED, result.address, from, name_index(p_name));
	return result;
}

} // namespace engine::script
