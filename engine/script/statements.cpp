// Statements as instructions: variables, assignments, loops, `match`, and whole functions.
#include "script/compiler.hpp"

#include <godot_cpp/classes/project_settings.hpp>

namespace engine::script {

// Functions.

void FunctionCompiler::compile(const FunctionNode &p_source) {
	line = p_source.line;
	if (around) {
		// A lambda's own parameters; a class's functions get theirs when the class is declared.
		for (const VariableNode &parameter : p_source.parameters) {
			Parameter made = {parameter.name, resolve_type(in, parameter.type)};
			// A parameter is required when it has no default. The rest parameter has none either,
			// so it is taken off again below: `func(a, b = 1, ...rest)` counts 2 here and ends at
			// 1.
			out.required += !parameter.value;
			out.parameters.push_back(made);
		}
		out.takes_rest = p_source.takes_rest;
		out.required -= p_source.takes_rest;
		out.returns = resolve_type(in, p_source.returns);
	}
	for (const Parameter &parameter : out.parameters) {
		Operand place;
		place.address = new_slot(parameter.type);
		place.type = parameter.type;
		line = p_source.line;
		declare(parameter.name, place);
	}
	// Parameters keep their slots for the whole function; what each default needs beyond them is
	// freed down to this mark.
	const int first_free = next_slot;
	for (size_t i = 0; i < p_source.parameters.size(); i++) {
		const VariableNode &parameter = p_source.parameters[i];
		if (!parameter.value) {
			continue;
		}
		// There is one entry for each default and one for the body, so entries[k] skips the first
		// k defaults. For `f(a, b = 1, c = 2)`, entries[0] fills in b and c, entries[1] fills in c
		// alone, and entries[2] goes straight to the body.
		out.entries.push_back(here());
		// The loop above declared the parameters in order before anything else, so locals[i] is
		// parameter i.
		const Local &local = locals[i];
		const Operand value = expression(*parameter.value, &local.place.type);
		if (value.kind == Operand::CONST) {
			out.defaults.push_back(value.value);
		}
		put(local.place.address, local.place.type, value, parameter.name);
		end_statement(first_free);
	}
	out.entries.push_back(here());
	block(p_source.block);
	finish();
}

// Added whether or not the body ends in `return`: code that runs off its end gives null.
void FunctionCompiler::finish() { emit(Op::RETURN, constant(Variant())); }

// Gives a variable its first value at an address that already exists. No name is declared here, so
// the place need not be a local's slot; set_static() passes a shared one.
void FunctionCompiler::set_variable(const VariableNode &p_source, int p_address, const ValueType &p_type) {
	line = p_source.line;
	const int first = next_slot;
	if (p_source.value) {
		put(p_address, p_type, expression(*p_source.value, &p_type), p_source.name);
	} else {
		first_value(p_address, p_type);
	}
	end_statement(first);
}

void FunctionCompiler::set_static(const VariableNode &p_source, const std::shared_ptr<StaticVariable> &p_variable) {
	set_variable(p_source, shared_variable(p_variable).address, p_variable->type);
}

// Variables.

void FunctionCompiler::declare(const StringName &p_name, const Operand &p_place) {
	// Looks through the enclosing blocks' names as well, so an inner block can't hide an outer
	// local or a parameter. Blocks side by side may reuse a name, since block() drops its own at
	// its end.
	for (const Local &local : locals) {
		if (local.name == p_name) {
			fail("There is already a variable named \"" + String(p_name) + "\" declared in this scope.");
		}
	}
	locals.push_back({p_name, p_place});
}

/// Puts in what a variable holds that is given no value. Containers are made anew each time.
void FunctionCompiler::first_value(int p_address, const ValueType &p_type) {
	// An untyped variable counts as NIL here and so falls through to the last branch.
	const Variant::Type type = p_type.known ? p_type.type : Variant::NIL;
	if (type == Variant::ARRAY || type == Variant::DICTIONARY) {
		const Op op = type == Variant::ARRAY ? Op::MAKE_ARRAY : Op::MAKE_DICTIONARY;
		// -1 stands for a container without element types.
		emit(op, p_address, 0, p_type.elements.empty() ? -1 : type_index(p_type));
	} else if (type >= Variant::PACKED_BYTE_ARRAY) {
		emit(Op::CONSTRUCT, p_address, type);
	} else {
		emit(Op::MOVE, p_address, constant(p_type.initial_value()));
	}
}

/// Operations that are done with everything else before they store their result.
static bool stores_last(Op p_op) {
	// put() redirects such an instruction straight into a variable that may also be its operand:
	// `x = y + x` becomes one OPERATE that reads and writes x. An operation that wrote before it
	// had read everything would spoil that. The range follows the order of Op, so a new one placed
	// between CALL and MAKE_DICTIONARY must keep this rule too.
	return p_op == Op::OPERATE || p_op == Op::GET_NAMED || p_op == Op::GET_INDEX ||
			(p_op >= Op::CALL && p_op <= Op::MAKE_DICTIONARY);
}

/// Stores a value in a place of that type, turned into it where the language does so.
void FunctionCompiler::put(int p_address, const ValueType &p_type, const Operand &p_value, const StringName &p_name) {
	const ValueType &given = p_value.type;
	// Refused here is only what is known to be wrong. Unknown types and null go on, and so does
	// what converts strictly: a float for an int variable passes and is left to FIT.
	if (p_type.known && given.known && given.type != Variant::NIL && given.type != p_type.type &&
			!Variant::can_convert_strict(given.type, p_type.type)) {
		fail("Cannot assign a value of type \"" + given.shown() + "\" to variable \"" + String(p_name) +
				"\" with specified type \"" + p_type.shown() + "\".");
	}
	const int from = address_of(p_value);
	// Equal types are not enough: a type that isn't plain goes through FIT even then.
	const bool fits_already = !p_type.known || (p_type == given && p_type.is_plain());
	if (fits_already) {
		// The instruction that made the value can put it in its place itself.
		const bool just_made = p_value.kind == Operand::VALUE && !out.code.empty() && out.code.back().a == from &&
				stores_last(out.code.back().op) && from == address(SLOT, next_slot - 1) && from != p_address;
		if (just_made) {
			out.code.back().a = p_address;
			return;
		}
		emit(Op::MOVE, p_address, from);
	} else {
		emit(Op::FIT, p_address, from, type_index(p_type));
	}
}

/// The engine refuses `:=` where anything may come. Games that are only tried here needn't care.
static bool refuses_guessed_types() {
	// The setting's levels are 0 for ignore, 1 for warn and 2 for error. Without the setting, 0 is
	// taken and nothing is refused.
	return (int)ProjectSettings::get_singleton()->get_setting("debug/gdscript/warnings/inference_on_variant", 0) >= 2;
}

void FunctionCompiler::local_variable(const VariableNode &p_node) {
	const bool outer_keep = temporaries_keep;
	ValueType type = resolve_type(in, p_node.type);
	Operand place;
	// The variable's slot comes before those of its initialiser, so that end_statement() can free
	// everything from first_free up and leave the variable alone.
	place.address = new_slot(type);
	const int first_free = next_slot;
	if (p_node.value) {
		const Operand value = expression(*p_node.value, &type);
		if (p_node.infers_type) {
			type = value.type;
			// `var x := null` fails whatever the settings say; a value that can be anything fails
			// only when the project treats that as an error.
			if (type.is(Variant::NIL) || (value.can_be_anything() && refuses_guessed_types())) {
				fail("Cannot infer the type of \"" + String(p_node.name) +
						"\" variable because the value doesn't have a set type.");
			}
		}
		line = p_node.line;
		put(place.address, type, value, p_node.name);
	} else {
		line = p_node.line;
		first_value(place.address, type);
	}
	place.type = type;
	end_statement(first_free);
	temporaries_keep = outer_keep;
	// Declared last, so the initialiser can't see the new name.
	declare(p_node.name, place);
}

// Assignments.

FunctionCompiler::Target FunctionCompiler::target(const ExpressionNode &p_node) {
	Target target;
	target.node = &p_node;
	line = p_node.line;
	if (p_node.kind == ExpressionNode::NAME) {
		// The place stays empty until read() looks it up. A plain `x = 1` doesn't need it, as
		// assign_name() finds the variable itself.
		target.kind = Target::VARIABLE;
		return target;
	}
	if (p_node.kind != ExpressionNode::MEMBER && p_node.kind != ExpressionNode::INDEX) {
		target.place = expression(p_node);
		return target;
	}
	// Builds a chain from the outside in: `a.b[i]` becomes an INDEXED target inside which is the
	// NAMED `a.b`, inside which is `a`. Containers and keys are worked out once and kept, so
	// `list[f()] += 1` calls f once though the element is both read and written.
	target.inside = std::make_unique<Target>(this->target(*p_node.parts[0]));
	target.container = read(*target.inside);
	if (p_node.kind == ExpressionNode::MEMBER) {
		ClassCode *code = class_of(target.container);
		auto shared = code ? code->statics.find(p_node.name) : NameTable<std::shared_ptr<StaticVariable>>::iterator();
		// A static variable without a setter is written directly in its shared place. One with a
		// setter stays a NAMED target. `code` has to be tested first, because without a class the
		// iterator belongs to no table.
		if (code && shared != code->statics.end() && shared->second->setter.is_empty()) {
			target.kind = Target::VARIABLE;
			target.place = shared_variable(shared->second);
			return target;
		}
		target.kind = Target::NAMED;
		target.key = name_index(p_node.name);
	} else {
		target.kind = Target::INDEXED;
		target.key = address_of(expression(*p_node.parts[1]));
	}
	// Setting a property of a constant object changes the object and not the constant, so that is
	// allowed; `LIST[0] = 1` on a constant array is not.
	if (target.container.kind == Operand::CONST && target.container.type.type != Variant::OBJECT) {
		fail("Cannot assign a new value to a constant.");
	}
	// From here on the container is an address that counts as an ordinary value, so write() can
	// hand it on as the value for the next target outwards.
	target.container.address = address_of(target.container);
	target.container.kind = Operand::VALUE;
	if (target.inside->kind == Target::VARIABLE && has_setter(target.inside->node->name)) {
		// The setter is to see the old value beside the new one, so the change happens in a copy.
		const Operand copy = temporary(target.container.type);
		emit(Op::MOVE, copy.address, target.container.address);
		target.container = copy;
	}
	return target;
}

Operand FunctionCompiler::read(Target &r_target) {
	line = r_target.node->line;
	switch (r_target.kind) {
		case Target::VALUE: return r_target.place;
		case Target::VARIABLE:
			// Looked up once; the same place then serves the later write of a static variable.
			if (!r_target.place.address) {
				r_target.place = named(r_target.node->name);
			}
			return r_target.place;
		case Target::NAMED: return member_of(r_target.container, r_target.node->name);
		case Target::INDEXED: break;
	}
	Operand result = temporary(ValueType());
	emit(Op::GET_INDEX, result.address, r_target.container.address, r_target.key);
	return result;
}

// Stores the value, then carries a changed copy back along the chain. For `node.position.x = 5` it
// sets x in the copy of position, calls itself to set position on node, and stops there if node is
// known to be an object.
void FunctionCompiler::write(Target &r_target, const Operand &p_value) {
	line = r_target.node->line;
	if (r_target.kind == Target::VALUE) {
		return;
	}
	if (r_target.kind == Target::VARIABLE) {
		// Such a target is a static variable reached through its class, whose place target() has
		// already found. Bare names go through assign_name(), which deals with setters.
		if (r_target.node->kind == ExpressionNode::MEMBER) {
			put(r_target.place.address, r_target.place.type, p_value, r_target.node->name);
		} else {
			assign_name(*r_target.node, p_value);
		}
		return;
	}
	const int value = address_of(p_value);
	emit(r_target.kind == Target::NAMED ? Op::SET_NAMED : Op::SET_INDEX, r_target.container.address, value,
			r_target.key);

	// A changed copy (a vector, a colour...) goes back to where it came from; a handle needs no such thing.
	const ValueType &type = r_target.container.type;
	// This also means that `list[0] = 1` on an array member with a setter changes the array
	// without calling the setter.
	const bool is_handle = type.is(Variant::OBJECT) || type.is(Variant::ARRAY) || type.is(Variant::DICTIONARY);
	if (is_handle || r_target.inside->kind == Target::VALUE) {
		return;
	}
	// When the change was made in the variable's own place there is nothing to carry back. A copy
	// made for a setter has another address, fails this test, and so reaches the setter through
	// assign_name().
	if (r_target.inside->kind == Target::VARIABLE &&
			is_storage(r_target.inside->node->name, r_target.container.address)) {
		return;
	}
	// Where the type isn't known at compile time, whether the container needs writing back is
	// decided while running.
	const int skip = emit(Op::JUMP_IF_SHARED, 0, r_target.container.address);
	write(*r_target.inside, r_target.container);
	land(skip);
}

bool FunctionCompiler::has_setter(const StringName &p_name) {
	// A local hides the member of the same name. Inside the member's own accessors the setter
	// doesn't count, or it would call itself without end.
	if (find_local(p_name)) {
		return false;
	}
	auto member = in.members.find(p_name);
	return member != in.members.end() && !member->second.setter.is_empty() &&
			!in_accessor_of(member->second.setter, member->second.getter);
}

/// True when the address is the variable's own place and not a copy of its value.
bool FunctionCompiler::is_storage(const StringName &p_name, int p_address) {
	// The high bits of an address tell the kind of place. Temporaries are slots, so an address in
	// one of these two can't be a copy.
	if (p_address >> PLACE_SHIFT == MEMBER || p_address >> PLACE_SHIFT == SHARED) {
		return true;
	}
	const Local *local = find_local(p_name);
	return local && local->place.kind == Operand::VALUE && local->place.address == p_address;
}

void FunctionCompiler::assign_name(const ExpressionNode &p_node, const Operand &p_value) {
	const StringName &name = p_node.name;
	// The first match wins: locals, then members, then static variables from this class outwards,
	// then properties of the native base.
	if (const Local *local = find_local(name)) {
		if (local->place.kind != Operand::VALUE) {
			fail("Cannot assign a new value to a constant.");
		}
		put(local->place.address, local->place.type, p_value, name);
		return;
	}
	auto member = in.members.find(name);
	if (member != in.members.end()) {
		need_self("instance variable \"" + String(name) + "\"");
		const MemberVariable &variable = member->second;
		if (variable.setter.is_empty() || in_accessor_of(variable.setter, variable.getter)) {
			put(address(MEMBER, variable.index), variable.type, p_value, name);
			return;
		}
		// The value takes the variable's type before the call, so the setter is handed what the
		// variable could hold.
		const Operand fitting = temporary(variable.type);
		put(fitting.address, variable.type, p_value, name);
		emit_call(Op::CALL_SELF, Variant::NIL, 0, name_index(variable.setter), {fitting});
		return;
	}
	// Outer classes are searched for static variables alone, as their members would need an
	// instance of the outer class.
	for (ClassCode *code = &in; code; code = code->outer) {
		auto shared = code->statics.find(name);
		if (shared == code->statics.end()) {
			continue;
		}
		const StaticVariable &variable = *shared->second;
		if (variable.setter.is_empty() || in_accessor_of(variable.setter, variable.getter)) {
			put(shared_variable(shared->second).address, variable.type, p_value, name);
		} else {
			std::vector<Operand> arguments = {p_value};
			call_function(*code->function(variable.setter), true, arguments);
		}
		return;
	}
	ValueType type;
	// A constant hides a native property of the same name and so ends in the error below.
	if (!find_constant(in, name) && native_property(in.native, name, type)) {
		need_self("instance variable \"" + String(name) + "\"");
		const int value = address_of(p_value);
		emit(Op::SET_NAMED, address(SLOT, SELF_SLOT), value, name_index(name));
		return;
	}
	named(name); // Says so when there is no such name at all.
	fail("Cannot assign a new value to a constant.");
}

void FunctionCompiler::assign(const StatementNode &p_node) {
	// The target's containers and keys are compiled before the value, so `a[f()] = g()` calls f
	// first.
	Target place = target(*p_node.target);
	// OP_MAX marks a plain `=`; anything else is the operator of a compound assignment such as
	// `+=`.
	if (p_node.op != Variant::OP_MAX) {
		const Operand before = read(place);
		const Operand change = expression(*p_node.value);
		line = p_node.line;
		write(place, operation(p_node.op, before, change));
		return;
	}
	// Tells expression() which type is expected. It is looked up in the same order as
	// assign_name() does, but stays unknown for members, indexes and outer classes' variables;
	// put() still checks those that pass through it.
	ValueType wanted;
	if (place.kind == Target::VARIABLE && place.node->kind == ExpressionNode::NAME) {
		if (const Local *local = find_local(place.node->name)) {
			wanted = local->place.type;
		} else if (auto member = in.members.find(place.node->name); member != in.members.end()) {
			wanted = member->second.type;
		} else if (auto shared = in.statics.find(place.node->name); shared != in.statics.end()) {
			wanted = shared->second->type;
		}
	}
	const Operand value = expression(*p_node.value, &wanted);
	line = p_node.line;
	write(place, value);
}

// Statements.

void FunctionCompiler::block(const Block &p_block) {
	const size_t first_local = locals.size();
	const int first_slot = next_slot;
	bool keeps = false;
	for (const auto &node : p_block) {
		statement(*node);
	}
	for (size_t i = first_local; i < locals.size(); i++) {
		keeps |= locals[i].place.kind == Operand::VALUE && !locals[i].place.type.is_plain();
	}
	locals.resize(first_local);
	// Slots that held something other than plain values are emptied as the block ends, so they
	// don't keep it until the function returns. Constants have no slot and don't count.
	if (keeps && next_slot > first_slot) {
		emit(Op::CLEAR, first_slot, next_slot);
	}
	next_slot = first_slot;
}

/// A truth value in one slot, everything else that was needed for it cleared.
int FunctionCompiler::condition(const ExpressionNode &p_node) {
	const int truth = new_slot(Variant::BOOL);
	const int first_free = next_slot;
	const Operand value = expression(p_node);
	const int from = address_of(value);
	// With nothing to clear, the value is used where it lies, without a conversion. Its slot may
	// already be free again, so the caller must emit its jump at once, before taking a new slot.
	if (!temporaries_keep) {
		next_slot = first_free - 1;
		return from;
	}
	// The truth is saved first, because clearing the temporaries may empty the slot the value came
	// from.
	emit(Op::TO_BOOL, truth, from);
	end_statement(first_free);
	next_slot = first_free - 1;
	return truth;
}

void FunctionCompiler::statement(const StatementNode &p_node) {
	line = p_node.line;
	const int first_slot = next_slot;
	switch (p_node.kind) {
		case StatementNode::PASS: return;
		case StatementNode::VARIABLE: local_variable(p_node.variable); return;
		case StatementNode::CONSTANT: {
			// The value is worked out by a second compiler that writes into a throwaway function.
			// The constant becomes a known operand in `locals` and takes no slot in this function.
			Function unused;
			FunctionCompiler compiler(in, unused, this);
			const ValueType type = resolve_type(in, p_node.variable.type);
			declare(p_node.variable.name,
					known(compiler.constant_value(*p_node.variable.value, type,
							"Assigned value for constant \"" + String(p_node.variable.name) + "\"")));
			return;
		}
		case StatementNode::EXPRESSION: {
			const Operand value = expression(*p_node.value);
			if (value.kind == Operand::TYPE) {
				address_of(value);
			}
			break;
		}
		case StatementNode::ASSIGN: assign(p_node); break;
		case StatementNode::IF: {
			const int to_else = emit(Op::JUMP_IF_NOT, 0, condition(*p_node.value));
			block(p_node.block);
			if (p_node.otherwise.empty()) {
				land(to_else);
				return;
			}
			// Emitted before to_else lands, so that the first block jumps over the second while a
			// failed condition enters right behind this jump.
			const int to_end = emit(Op::JUMP);
			land(to_else);
			block(p_node.otherwise);
			land(to_end);
			return;
		}
		case StatementNode::WHILE: {
			// Taken before the condition, so the end of the body and each `continue` test it
			// again.
			const int start = here();
			const int to_end = emit(Op::JUMP_IF_NOT, 0, condition(*p_node.value));
			loops.emplace_back();
			block(p_node.block);
			for (int jump : loops.back().continues) {
				out.code[jump].a = start;
			}
			emit(Op::JUMP, start);
			land(to_end);
			for (int jump : loops.back().breaks) {
				land(jump);
			}
			loops.pop_back();
			return;
		}
		case StatementNode::FOR: loop_over(p_node); break;
		case StatementNode::MATCH: match(p_node); break;
		case StatementNode::BREAK:
		case StatementNode::CONTINUE: {
			const bool breaks = p_node.kind == StatementNode::BREAK;
			// The list belongs to this compiler, so a lambda compiled by its own can't leave a
			// loop around it.
			if (loops.empty()) {
				fail(breaks ? "Cannot use \"break\" outside of a loop." : "Cannot use \"continue\" outside of a loop.");
			}
			const int jump = emit(Op::JUMP);
			(breaks ? loops.back().breaks : loops.back().continues).push_back(jump);
			return;
		}
		case StatementNode::RETURN: {
			if (!p_node.value) {
				emit(Op::RETURN, constant(Variant()));
				return;
			}
			const Operand value = expression(*p_node.value, &out.returns);
			line = p_node.line;
			// `return f()` is allowed in a void function when f is known to give nothing; a value
			// of unknown type is refused.
			if (out.returns.is(Variant::NIL) && !value.type.is(Variant::NIL)) {
				fail("A void function cannot return a value.");
			}
			const ValueType &type = value.type;
			if (out.returns.known && type.known && type.type != Variant::NIL && type.type != out.returns.type &&
					!Variant::can_convert_strict(type.type, out.returns.type)) {
				fail("Cannot return value of type \"" + type.shown() + "\" because the function return type is \"" +
						out.returns.shown() + "\".");
			}
			emit(Op::RETURN, address_of(value));
			// Nothing after RETURN would run, so the slots and the flag are reset here without
			// code to clear them.
			next_slot = first_slot;
			temporaries_keep = false;
			return;
		}
		case StatementNode::ASSERT: {
			// The message is compiled behind this jump and so is evaluated only when the condition
			// fails.
			const int holds = emit(Op::JUMP_IF, 0, condition(*p_node.value));
			const Operand message = p_node.target ? expression(*p_node.target) : known(String());
			emit(Op::ASSERT, address_of(message));
			land(holds);
			break;
		}
	}
	end_statement(first_slot);
}

// Loops.

void FunctionCompiler::loop_over(const StatementNode &p_node) {
	const bool outer_keep = temporaries_keep;
	const ExpressionNode &over = *p_node.value;
	const size_t first_local = locals.size();
	// parts[0] is the name, so this takes one to three arguments. Such a loop counts without
	// building an array, unless the class has its own function called `range`.
	const bool is_range = over.kind == ExpressionNode::CALL && over.parts[0]->kind == ExpressionNode::NAME &&
			over.parts[0]->name == "range" && over.parts.size() >= 2 && over.parts.size() <= 4 && !in.function("range");
	Operand variable;
	variable.type = resolve_type(in, p_node.variable.type);
	int start = 0;
	int to_end = 0;
	int counter = 0;

	std::vector<Operand> limits;
	Operand container;
	bool counts = is_range;
	if (is_range) {
		for (size_t i = 1; i < over.parts.size(); i++) {
			limits.push_back(expression(*over.parts[i]));
		}
	} else {
		container = expression(over);
		counts = container.type.is(Variant::INT);
		if (counts) {
			limits.push_back(container);
		}
	}
	line = p_node.line;

	if (counts) {
		// Counter, end and step lie side by side.
		if (limits.size() == 1) {
			// `range(5)` and `for i in 5` become 0, 5, 1; `range(2, 8)` becomes 2, 8, 1.
			limits.insert(limits.begin(), known(0));
		}
		if (limits.size() == 2) {
			limits.push_back(known(1));
		}
		std::vector<int> from;
		for (const Operand &limit : limits) {
			from.push_back(address_of(limit));
		}
		counter = new_slot(Variant::INT);
		new_slot(Variant::INT);
		new_slot(Variant::INT);
		for (int i = 0; i < 3; i++) {
			// The limits are copied, so changing n in the body of `for i in n` doesn't change the
			// number of rounds.
			emit(Op::FIT, counter + i, from[i], type_index(Variant::INT));
		}
		if (!variable.type.known) {
			variable.type = Variant::INT;
		}
		variable.address = new_slot(variable.type);
		to_end = emit(Op::RANGE, counter, 0, 0);
		start = here();
		// Runs at the start of each round. The variable is apart from the counter, so assigning to
		// it in the body doesn't disturb the count.
		put(variable.address, variable.type, Operand{Operand::VALUE, counter, Variant(), nullptr, Variant::INT},
				p_node.variable.name);
	} else {
		const int held = address_of(container);
		counter = new_slot(ValueType());
		const int copy = new_slot(container.type);
		// The loop holds its own reference, so the body may assign something else to the variable
		// that was looped over.
		emit(Op::MOVE, copy, held);
		ValueType item;
		if (!container.type.elements.empty()) {
			// For a typed dictionary this is the type of its keys, which are what a loop over it
			// yields.
			item = container.type.elements[0];
		} else if (container.type.is(Variant::STRING) || container.type.is(Variant::PACKED_STRING_ARRAY)) {
			item = Variant::STRING;
		}
		const bool given = variable.type.known;
		if (!given) {
			variable.type = item;
		}
		variable.address = new_slot(variable.type);
		to_end = emit(Op::ITERATE, counter, copy, 0);
		start = here();
		emit(Op::ITERATE_VALUE, variable.address, copy, counter);
		if (given) {
			emit(Op::FIT, variable.address, variable.address, type_index(variable.type));
		}
	}
	// Declared outside the body's block, so block() doesn't clear its slot after each round.
	declare(p_node.variable.name, variable);

	loops.emplace_back();
	block(p_node.block);
	for (int jump : loops.back().continues) {
		// Lands on the step below and not on the start, or the loop would repeat the same item.
		land(jump);
	}
	line = p_node.line;
	// Steps and goes back to `start`, which lies behind the opening RANGE or ITERATE, so that one
	// runs once. Its `b` is the container's slot, or 0 when counting.
	emit(counts ? Op::RANGE_NEXT : Op::ITERATE_NEXT, counter, out.code[to_end].b, start);
	// A loop without any rounds leaves for the same place as one that has finished.
	out.code[to_end].c = here();
	for (int jump : loops.back().breaks) {
		land(jump);
	}
	loops.pop_back();
	locals.resize(first_local);
	// The body may have changed the flag. It is set when the container or variable isn't plain,
	// for the end_statement() that statement() calls next.
	temporaries_keep = outer_keep || !container.type.is_plain() || !variable.type.is_plain();
}

// Match.

void FunctionCompiler::collect_binds(const PatternNode &p_pattern) {
	if (p_pattern.kind == PatternNode::BIND) {
		line = p_pattern.line;
		Operand place;
		place.address = new_slot(ValueType());
		declare(p_pattern.name, place);
	}
	// A part is null where a dictionary pattern names a key without a pattern for its value.
	for (const auto &part : p_pattern.parts) {
		if (part) {
			collect_binds(*part);
		}
	}
}

/// Goes on when the subject fits the pattern; else jumps to a place that is filled in later.
void FunctionCompiler::pattern(const PatternNode &p_pattern, const Operand &p_subject, std::vector<int> &r_misses) {
	line = p_pattern.line;
	switch (p_pattern.kind) {
		case PatternNode::WILDCARD: return;
		// Relies on collect_binds() having declared the name before any pattern of the branch is
		// compiled.
		case PatternNode::BIND: emit(Op::MOVE, find_local(p_pattern.name)->place.address, p_subject.address); return;
		case PatternNode::VALUE: {
			const int value = address_of(expression(*p_pattern.value));
			const Operand fits = temporary(Variant::BOOL);
			emit(Op::MATCHES, fits.address, p_subject.address, value);
			r_misses.push_back(emit(Op::JUMP_IF_NOT, 0, fits.address));
			return;
		}
		case PatternNode::ARRAY:
		case PatternNode::DICTIONARY: break;
	}
	const bool is_list = p_pattern.kind == PatternNode::ARRAY;
	const Operand fits = temporary(Variant::BOOL);
	// Comes before the parts are read. It gets their number and whether more may follow, so a list
	// needs no further test for each index.
	emit(is_list ? Op::MATCHES_LIST : Op::MATCHES_TABLE, fits.address, p_subject.address, (int)p_pattern.parts.size(),
			0, p_pattern.open_ended);
	r_misses.push_back(emit(Op::JUMP_IF_NOT, 0, fits.address));
	for (size_t i = 0; i < p_pattern.parts.size(); i++) {
		const int key = is_list ? constant((int64_t)i) : address_of(expression(*p_pattern.keys[i]));
		if (!is_list) {
			// A key that isn't there is a miss, and is found out before the value is read.
			r_misses.push_back(emit(Op::JUMP_UNLESS_KEY, 0, p_subject.address, key));
		}
		if (p_pattern.parts[i] && p_pattern.parts[i]->kind != PatternNode::WILDCARD) {
			const Operand part = temporary(ValueType());
			emit(Op::GET_INDEX, part.address, p_subject.address, key);
			// Nested patterns share the list of misses: in `[1, [2, var x]]` a wrong 2 leaves for
			// the same place as a wrong 1.
			pattern(*p_pattern.parts[i], part, r_misses);
		}
	}
}

void FunctionCompiler::match(const StatementNode &p_node) {
	const Operand subject = temporary(ValueType());
	// The subject is evaluated once and kept in a slot that all branches compare with.
	emit(Op::MOVE, subject.address, address_of(expression(*p_node.value)));
	std::vector<int> to_end;
	for (const MatchBranch &branch : p_node.branches) {
		const size_t first_local = locals.size();
		const int first_slot = next_slot;
		for (const auto &alternative : branch.patterns) {
			collect_binds(*alternative);
		}
		std::vector<int> hits;
		std::vector<int> misses;
		for (const auto &alternative : branch.patterns) {
			for (int jump : misses) {
				// A miss in one alternative goes on to the next. With `1, 2:` and the subject 2,
				// the first test lands here, the second fits and its jump leads to the body. The
				// last alternative's misses stay in the list and leave the branch.
				land(jump);
			}
			misses.clear();
			pattern(*alternative, subject, misses);
			hits.push_back(emit(Op::JUMP));
		}
		for (int jump : hits) {
			land(jump);
		}
		if (branch.guard) {
			// A failed guard counts as a miss, so the branches that follow are still tried.
			misses.push_back(emit(Op::JUMP_IF_NOT, 0, condition(*branch.guard)));
		}
		block(branch.block);
		// A branch that ran goes to the end and doesn't fall into the next one.
		to_end.push_back(emit(Op::JUMP));
		for (int jump : misses) {
			land(jump);
		}
		locals.resize(first_local);
		next_slot = first_slot;
	}
	for (int jump : to_end) {
		land(jump);
	}
	// The subject's slot is untyped and may hold anything, so the flag is set again, whatever the
	// branches did to it; a `return` among them turns it off.
	temporaries_keep = true;
}

} // namespace engine::script
