// Expressions and calls as instructions; statements.cpp has the rest.
#include "script/compiler.hpp"

namespace engine::script {

// Emitting.

int FunctionCompiler::emit(Op p_op, int p_a, int p_b, int p_c, int p_d, int p_n) {
	// Every instruction passes through here, so this one test is what keeps code out of constant
	// expressions. Other functions may try to fold a value and just go on to emit when they can't.
	if (constants_only) {
		fail("This isn't a constant expression.");
	}
	// The instruction keeps `p_n` in 16 bits; 65536 would be cut to 0.
	if (p_n > UINT16_MAX) {
		fail("Too many values in one expression.");
	}
	out.code.push_back({p_op, (uint16_t)p_n, p_a, p_b, p_c, p_d});
	// Runs in step with `code`, one line for each instruction, so that an instruction's index also
	// finds its source line.
	out.lines.push_back(line);
	// The index of the new instruction. both() and choice() keep it for a jump and give it to
	// land() when the target is reached.
	return here() - 1;
}

// Slots are handed out like a stack: `next_slot` rises here and falls in end_statement(), while
// `out.slots` keeps the highest mark. If a statement reaches slot 7, `out.slots` is at least 8,
// even when the next statement starts again at 5.
int FunctionCompiler::new_slot(const ValueType &p_type) {
	const int slot = next_slot++;
	if (slot >= 4000) {
		fail("This function has too many variables.");
	}
	out.slots = std::max(out.slots, next_slot);
	// One type that isn't plain is enough to have the whole statement's slots cleared at its end.
	temporaries_keep |= !p_type.is_plain();
	return address(SLOT, slot);
}

// A typed place for a result in between. It stays taken until end_statement(), not just until the
// value has been read.
Operand FunctionCompiler::temporary(const ValueType &p_type) {
	Operand place;
	place.type = p_type;
	place.address = new_slot(p_type);
	return place;
}

// Unlike name_index(), this doesn't look for an equal entry: a constant used twice is stored
// twice.
int FunctionCompiler::constant(const Variant &p_value) {
	out.constants.push_back(p_value);
	// The index shares its number with the kind of place, which sits in the upper bits, so it has
	// to fit into INDEX_MASK.
	if (out.constants.size() > INDEX_MASK) {
		fail("Too many constants in one function.");
	}
	return address(CONSTANT, (int)out.constants.size() - 1);
}

// Gives the index of an equal name if there is one and adds the name otherwise, so calls of the
// same method share an entry.
int FunctionCompiler::name_index(const StringName &p_name) {
	for (size_t i = 0; i < out.names.size(); i++) {
		if (out.names[i] == p_name) {
			return (int)i;
		}
	}
	out.names.push_back(p_name);
	return (int)out.names.size() - 1;
}

// Works as name_index() does, with types compared as a whole, their elements included where
// ValueType tells them apart.
int FunctionCompiler::type_index(const ValueType &p_type) {
	for (size_t i = 0; i < out.types.size(); i++) {
		if (out.types[i] == p_type) {
			return (int)i;
		}
	}
	out.types.push_back(p_type);
	return (int)out.types.size() - 1;
}

// Turns an operand into an address that an instruction can read. This isn't a mere lookup: a
// constant adds an entry and a class emits an instruction, so call it once for each use, and
// before the instruction that reads the address.
int FunctionCompiler::address_of(const Operand &p_operand) {
	switch (p_operand.kind) {
		case Operand::VALUE: return p_operand.address;
		case Operand::CONST: return constant(p_operand.value);
		case Operand::CLASS: {
			const Operand place = temporary(Variant::OBJECT);
			// The code holds the id of the class's script, and GET_CLASS fetches the class when
			// the function runs.
			out.class_ids.push_back(p_operand.code->script_id);
			emit(Op::GET_CLASS, place.address, 0, (int)out.class_ids.size() - 1);
			return place.address;
		}
		case Operand::TYPE: break;
	}
	// No return follows, here and in other functions that end this way: they rely on fail() not
	// coming back.
	fail("\"" + p_operand.type.shown() + "\" is a type and can't be used as a value.");
}

// Lays the addresses side by side, so that an instruction needs just the first index and a count.
// With 10 entries there and 3 operands given, they become 10 to 12 and the result is 10. An empty
// list gives the index where the next one would start.
int FunctionCompiler::operand_list(const std::vector<Operand> &p_operands) {
	std::vector<int> addresses;
	for (const Operand &operand : p_operands) {
		addresses.push_back(address_of(operand));
	}
	const int first = (int)out.operands.size();
	out.operands.insert(out.operands.end(), addresses.begin(), addresses.end());
	return first;
}

/// Gives back the slots from `p_first_slot` on, emptied when they may keep an object alive.
void FunctionCompiler::end_statement(int p_first_slot) {
	// Statements with nothing but plain temporaries do without the extra instruction.
	if (temporaries_keep && next_slot > p_first_slot) {
		// `next_slot` is the first free slot, so the range ends just before it: 5 and 8 stand for
		// slots 5, 6 and 7.
		emit(Op::CLEAR, p_first_slot, next_slot);
	}
	next_slot = p_first_slot;
	temporaries_keep = false;
}

// Constant expressions.

Variant FunctionCompiler::constant_value(
		const ExpressionNode &p_source, const ValueType &p_wanted, const String &p_what) {
	// This function doesn't set the flag back, so afterwards the compiler still refuses to emit
	// instructions.
	constants_only = true;
	line = p_source.line;
	const Operand result = expression(p_source, &p_wanted);
	Variant value = result.value;
	// A class operand carries its code and no value, so its script stands in as the value.
	if (result.kind == Operand::CLASS) {
		value = Variant(result.code->script);
	} else if (result.kind != Operand::CONST) {
		fail(p_what + String(" isn't a constant expression."));
	}
	// fit() works on `value` itself, and what it leaves there is what the caller gets.
	if (!p_wanted.fit(value, ValueType::FROM_OUTSIDE)) {
		fail(p_what + String(" must be of type ") + p_wanted.shown() + ", not " + result.type.shown() + ".");
	}
	return value;
}

// Kept among the locals with a known value, so that a later constant expression can use the name
// without needing a slot.
void FunctionCompiler::add_constant_name(const StringName &p_name, const Variant &p_value) {
	locals.push_back({p_name, known(p_value)});
}

// Operators.

String operator_name(Variant::Operator p_op) {
	// The place in the list is the number of the operator, so the order has to be that of
	// Variant::Operator. The second "-" and "+" are the unary ones.
	static const char *const NAMES[Variant::OP_MAX] = {"==", "!=", "<", "<=", ">", ">=", "+", "-", "*", "/", "-", "+",
			"%", "**", "<<", ">>", "&", "|", "^", "~", "and", "or", "xor", "not", "in"};
	return p_op < Variant::OP_MAX ? NAMES[p_op] : "";
}

namespace {

// A value to try an operator on. Numbers are 1 and not their initial 0, because a divisor of 0
// would make `int / int` look like two types that don't fit.
Variant sample(const ValueType &p_type) {
	return p_type.type == Variant::INT		? Variant(1)
			: p_type.type == Variant::FLOAT ? Variant(1.0)
											: p_type.initial_value();
}

// Leans on the order of Variant::Operator, in which the six comparisons from `==` to `>=` come
// first.
bool is_comparison(Variant::Operator p_op) { return p_op <= Variant::OP_GREATER_EQUAL || p_op == Variant::OP_IN; }

} // namespace

// The type that an operator gives, as far as it can be told before running. `r_valid` becomes
// false when both types are sure and the engine has no such operator for them; where a type is
// open, the answer is an unknown type and the decision waits until the code runs.
ValueType operator_type(Variant::Operator p_op, const ValueType &p_left, const ValueType &p_right, bool &r_valid) {
	r_valid = true;
	// These give a bool whatever stands beside them, so no pair of types is refused here.
	if (p_op == Variant::OP_NOT || p_op == Variant::OP_EQUAL || p_op == Variant::OP_NOT_EQUAL ||
			p_op == Variant::OP_IN) {
		return Variant::BOOL;
	}
	auto open = [](const ValueType &p_type) {
		return !p_type.known || p_type.type == Variant::NIL || p_type.type == Variant::OBJECT;
	};
	// A null on the right doesn't leave the question open, because unary operators pass null
	// there. Without this exception `-x` would lose its type even for an int. It also means that
	// `1 + null` is tried below and refused.
	if (open(p_left) || (open(p_right) && !p_right.is(Variant::NIL))) {
		return is_comparison(p_op) ? ValueType(Variant::BOOL) : ValueType();
	}
	// Here `%` fills values into a text. The right side may have any type, and the result is text
	// all the same.
	if (p_op == Variant::OP_MODULE && p_left.is(Variant::STRING)) {
		return Variant::STRING;
	}
	// What two values of these types give is asked once and remembered; 0: not asked, 1: they don't fit.
	static uint8_t answers[Variant::OP_MAX][Variant::VARIANT_MAX][Variant::VARIANT_MAX] = {};
	uint8_t &answer = answers[p_op][p_left.type][p_right.type];
	if (!answer) {
		Variant result;
		bool valid = false;
		Variant::evaluate(p_op, sample(p_left), sample(p_right), result, valid);
		// Types are stored 2 higher to keep 0 and 1 free. `int + int` gives INT, which is 2, so 4
		// is stored, and the 2 is taken off again below.
		answer = valid ? (uint8_t)(result.get_type() + 2) : 1;
	}
	r_valid = answer != 1;
	ValueType type = r_valid ? ValueType((Variant::Type)(answer - 2)) : ValueType();
	// Two lists of the same element type give such a list again. With different element types the
	// result is an untyped array.
	if (type.is(Variant::ARRAY) && p_left == p_right) {
		type.elements = p_left.elements;
	}
	return type;
}

// Checks the types, then tries to work the value out at once, and emits an instruction if that
// can't be done. A unary operator has a null constant as `p_right`.
Operand FunctionCompiler::operation(
		Variant::Operator p_op, const Operand &p_left, const Operand &p_right, bool p_unary) {
	bool valid = false;
	const ValueType type = operator_type(p_op, p_left.type, p_right.type, valid);
	if (!valid) {
		fail(p_unary ? "Invalid operand of type \"" + p_left.type.shown() + "\" for unary operator \"" +
								operator_name(p_op) + "\"."
					 : "Invalid operands \"" + p_left.type.shown() + "\" and \"" + p_right.type.shown() + "\" for \"" +
								operator_name(p_op) + "\" operator.");
	}
	// Outside constant expressions only plain results are folded. Any other value, such as the sum
	// of two constant lists, would be made once and shared, where the instruction makes a new one
	// each time it runs.
	if (p_left.kind == Operand::CONST && p_right.kind == Operand::CONST && (constants_only || type.is_plain())) {
		Variant value;
		Variant::evaluate(p_op, p_left.value, p_right.value, value, valid);
		if (valid) {
			return known(value);
		}
		// Types that fit can still fail on their values, as `1 / 0` does. Other failures go on to
		// the instruction, which is refused in a constant expression and otherwise left to the
		// run.
		const bool divides =
				p_op == Variant::OP_DIVIDE || (p_op == Variant::OP_MODULE && !p_left.type.is(Variant::STRING));
		if (divides && !p_right.value.booleanize()) {
			fail("Division by zero in operator \"" + operator_name(p_op) + "\".");
		}
	}
	const int left = address_of(p_left);
	const int right = address_of(p_right);
	Operand result = temporary(type);
	emit(Op::OPERATE, result.address, left, right, 0, p_op);
	const bool compares_with_null = (p_op == Variant::OP_EQUAL || p_op == Variant::OP_NOT_EQUAL) &&
			(p_left.type.is(Variant::NIL) || p_right.type.is(Variant::NIL));
	const bool fills_in_text = p_op == Variant::OP_MODULE && p_left.type.is(Variant::STRING);
	// A type worked out from a guess is a guess as well. Comparing with null and filling in text
	// are exceptions, as their result type doesn't depend on the operands. The null of a unary
	// operator says nothing and is left out.
	result.is_guess = !compares_with_null && !fills_in_text &&
			(p_left.can_be_anything() || (!p_unary && p_right.can_be_anything()));
	return result;
}

// Expressions.

Operand FunctionCompiler::expression(const ExpressionNode &p_node, const ValueType *p_wanted) {
	// `p_wanted` is a hint for array and dictionary literals, passed on through a ternary. Other
	// kinds ignore it, so the caller still has to check the type that comes back.
	line = p_node.line;
	switch (p_node.kind) {
		case ExpressionNode::LITERAL: {
			Operand literal;
			literal.kind = Operand::CONST;
			literal.value = p_node.value;
			literal.type = ValueType(p_node.value.get_type());
			return literal;
		}
		case ExpressionNode::NAME: return named(p_node.name);
		case ExpressionNode::SELF: need_self("\"self\""); return self_operand();
		case ExpressionNode::SUPER: fail("\"super\" can only be called.");
		case ExpressionNode::ARRAY: return array(p_node, p_wanted);
		case ExpressionNode::DICTIONARY: return dictionary(p_node, p_wanted);
		case ExpressionNode::NODE: {
			static const StringName get_node("get_node");
			// `$Path` is a call of get_node() on self, so the class has to inherit a native one
			// that has this method.
			if (!native_method(in.native, get_node)) {
				fail("Cannot use shorthand \"get_node()\" notation (\"$\") on a class that isn't a node.");
			}
			return native_self_call(get_node, {known(NodePath(String(p_node.value)))});
		}
		case ExpressionNode::PRELOAD: {
			String path = p_node.value;
			if (path.is_relative_path()) {
				path = in.path.get_base_dir().path_join(path).simplify_path();
			}
			const Variant resource = load_any(path);
			if (!resource.get_validated_object()) {
				fail("Preload file \"" + path + "\" does not exist.");
			}
			// The resource is loaded while compiling and goes into the code as a constant.
			return known(resource);
		}
		case ExpressionNode::MEMBER: {
			const Operand base = expression(*p_node.parts[0]);
			// Compiling a part moves `line` to where that part stands. It is set back so that
			// errors and instructions of this node get the node's own line.
			line = p_node.line;
			return member_of(base, p_node.name);
		}
		case ExpressionNode::INDEX: return index(p_node);
		case ExpressionNode::CALL: return call(p_node);
		case ExpressionNode::UNARY: {
			const Operand value = expression(*p_node.parts[0]);
			line = p_node.line;
			return operation(p_node.op, value, known(Variant()), true);
		}
		case ExpressionNode::BINARY: {
			const Operand left = expression(*p_node.parts[0]);
			const Operand right = expression(*p_node.parts[1]);
			line = p_node.line;
			return operation(p_node.op, left, right);
		}
		case ExpressionNode::NOT_IN: {
			const Operand left = expression(*p_node.parts[0]);
			const Operand right = expression(*p_node.parts[1]);
			return operation(Variant::OP_NOT, operation(Variant::OP_IN, left, right), known(Variant()), true);
		}
		case ExpressionNode::AND:
		// These don't go through operation(), which needs both sides worked out beforehand; the
		// right side must be skipped when the left one decides.
		case ExpressionNode::OR: return both(p_node);
		case ExpressionNode::TERNARY: return choice(p_node, p_wanted);
		case ExpressionNode::CAST:
		case ExpressionNode::TYPE_TEST: {
			const Operand value = expression(*p_node.parts[0]);
			const ValueType type = resolve_type(in, p_node.type);
			const bool casts = p_node.kind == ExpressionNode::CAST;
			// A constant that doesn't fit the type isn't refused here. It falls through to the
			// CAST instruction.
			if (casts && value.kind == Operand::CONST && type.is_plain()) {
				Variant cast = value.value;
				if (type.fit(cast, ValueType::FROM_OUTSIDE)) {
					return known(cast);
				}
			}
			const int from = address_of(value);
			const Operand result = temporary(casts ? type : ValueType(Variant::BOOL));
			emit(casts ? Op::CAST : Op::TYPE_TEST, result.address, from, type_index(type));
			// A negated test is the plain test followed by a NOT, so TYPE_TEST needs no second
			// form.
			return p_node.negated ? operation(Variant::OP_NOT, result, known(Variant()), true) : result;
		}
		case ExpressionNode::AWAIT: {
			const Operand value = expression(*p_node.parts[0]);
			const int from = address_of(value);
			// What a signal will hand over isn't known here, so the type stays open. Any other
			// awaited value keeps its type.
			const Operand result = temporary(value.type.is(Variant::SIGNAL) ? ValueType() : value.type);
			emit(Op::AWAIT, result.address, from);
			return result;
		}
		case ExpressionNode::LAMBDA: return lambda(p_node);
	}
	fail("This expression isn't supported.");
}

// Takes on the wanted element type if there is one. In a constant expression the list is built
// right here, otherwise MAKE_ARRAY builds it each time the code runs.
Operand FunctionCompiler::array(const ExpressionNode &p_node, const ValueType *p_wanted) {
	const bool typed = p_wanted && p_wanted->is(Variant::ARRAY) && !p_wanted->elements.empty();
	std::vector<Operand> items;
	for (const ExpressionPtr &part : p_node.parts) {
		// The element type goes down to each item, so a literal inside this one can take on its
		// type too.
		items.push_back(expression(*part, typed ? &p_wanted->elements[0] : nullptr));
	}
	if (constants_only) {
		Array list;
		for (const Operand &item : items) {
			if (item.kind != Operand::CONST && item.kind != Operand::CLASS) {
				fail("This isn't a constant expression.");
			}
			list.push_back(item.kind == Operand::CLASS ? Variant(item.code->script) : item.value);
		}
		Variant value = list;
		if (typed && !p_wanted->fit(value, ValueType::FROM_OUTSIDE)) {
			fail("Cannot make an array of type " + p_wanted->shown() + " of these values.");
		}
		// All uses of the constant share this one list, so it must not change. `Array(value)`
		// refers to the same list as `value`, which is why locking it here is enough.
		Array(value).make_read_only();
		return known(value);
	}
	const int first = operand_list(items);
	const Operand result = temporary(typed ? *p_wanted : ValueType(Variant::ARRAY));
	// A type index of -1 marks an untyped array.
	emit(Op::MAKE_ARRAY, result.address, 0, typed ? type_index(*p_wanted) : -1, first, (int)items.size());
	return result;
}

// Keys and values alternate in `parts`: 0 and 1 are the first pair, 2 and 3 the second. The wanted
// type has its elements in the same order, so `i % 2` picks the key's or the value's type.
Operand FunctionCompiler::dictionary(const ExpressionNode &p_node, const ValueType *p_wanted) {
	const bool typed = p_wanted && p_wanted->is(Variant::DICTIONARY) && !p_wanted->elements.empty();
	std::vector<Operand> items;
	for (size_t i = 0; i < p_node.parts.size(); i++) {
		items.push_back(expression(*p_node.parts[i], typed ? &p_wanted->elements[i % 2] : nullptr));
	}
	if (constants_only) {
		Dictionary table;
		for (size_t i = 0; i < items.size(); i += 2) {
			// A class can be a value in a constant dictionary but not a key.
			if (items[i].kind != Operand::CONST || items[i + 1].kind == Operand::VALUE) {
				fail("This isn't a constant expression.");
			}
			const Operand &value = items[i + 1];
			// If a constant key appears twice, the later value replaces the earlier one.
			table[items[i].value] = value.kind == Operand::CLASS ? Variant(value.code->script) : value.value;
		}
		Variant value = table;
		if (typed && !p_wanted->fit(value, ValueType::FROM_OUTSIDE)) {
			fail("Cannot make a dictionary of type " + p_wanted->shown() + " of these values.");
		}
		Dictionary(value).make_read_only();
		return known(value);
	}
	const int first = operand_list(items);
	const Operand result = temporary(typed ? *p_wanted : ValueType(Variant::DICTIONARY));
	// The count covers keys and values together, so three pairs give 6.
	emit(Op::MAKE_DICTIONARY, result.address, 0, typed ? type_index(*p_wanted) : -1, first, (int)items.size());
	return result;
}

// `and` and `or`, with the right side run only when the left one leaves the answer open.
Operand FunctionCompiler::both(const ExpressionNode &p_node) {
	const bool is_or = p_node.kind == ExpressionNode::OR;
	// A constant expression has no jumps, so both sides are worked out and both have to be
	// constant.
	if (constants_only) {
		const Operand left = expression(*p_node.parts[0]);
		const Operand right = expression(*p_node.parts[1]);
		const bool a = left.value.booleanize();
		const bool b = right.value.booleanize();
		return known(is_or ? a || b : a && b);
	}
	// Both sides write to this one place, so it is taken before either is compiled.
	Operand result = temporary(Variant::BOOL);
	const Operand left = expression(*p_node.parts[0]);
	emit(Op::TO_BOOL, result.address, address_of(left));
	// The left side's bool already lies in the result. `or` jumps when it is true and `and` when
	// it is false, which leaves it as the answer. The target 0 is a placeholder until land()
	// below.
	const int skip = emit(is_or ? Op::JUMP_IF : Op::JUMP_IF_NOT, 0, result.address);
	const Operand right = expression(*p_node.parts[1]);
	emit(Op::TO_BOOL, result.address, address_of(right));
	land(skip);
	result.is_guess = left.can_be_anything() || right.can_be_anything();
	return result;
}

// The code runs as: condition, jump to the else part if false, first value, jump to the end,
// second value. Both values are moved to the same place, so what follows needn't know which branch
// ran.
Operand FunctionCompiler::choice(const ExpressionNode &p_node, const ValueType *p_wanted) {
	const Operand condition = expression(*p_node.parts[0]);
	if (constants_only) {
		const Operand yes = expression(*p_node.parts[1], p_wanted);
		const Operand no = expression(*p_node.parts[2], p_wanted);
		// Both branches have been compiled by now, so a branch that isn't constant is an error
		// even if it isn't chosen.
		return condition.value.booleanize() ? yes : no;
	}
	// The place is needed before the branches are compiled, but its type depends on both. It
	// starts as unknown and is narrowed at the end.
	Operand result = temporary(ValueType());
	const int to_else = emit(Op::JUMP_IF_NOT, 0, address_of(condition));
	const Operand yes = expression(*p_node.parts[1], p_wanted);
	emit(Op::MOVE, result.address, address_of(yes));
	const int to_end = emit(Op::JUMP);
	// Lands behind the JUMP, so a false condition doesn't run into the jump that belongs to the
	// first branch.
	land(to_else);
	const Operand no = expression(*p_node.parts[2], p_wanted);
	emit(Op::MOVE, result.address, address_of(no));
	land(to_end);
	// Null beside an object keeps the object's type, since an object variable may be null anyway.
	// With `1 if c else 2.0` no case matches and the type stays unknown.
	if (yes.type == no.type || (yes.type.is(Variant::OBJECT) && no.type.is(Variant::NIL))) {
		result.type = yes.type;
	} else if (yes.type.is(Variant::NIL) && no.type.is(Variant::OBJECT)) {
		result.type = no.type;
	} else if (yes.type.known && yes.type.type == no.type.type) {
		// Of two classes or lists, what both are.
		result.type = ValueType(yes.type.type);
	}
	result.is_guess = yes.can_be_anything() || no.can_be_anything();
	return result;
}

Operand FunctionCompiler::index(const ExpressionNode &p_node) {
	const Operand base = expression(*p_node.parts[0]);
	const Operand key = expression(*p_node.parts[1]);
	line = p_node.line;
	// A lookup that fails, such as an index past the end of a constant list, isn't reported here
	// but goes on to the instruction.
	if (base.kind == Operand::CONST && key.kind == Operand::CONST) {
		bool valid = false;
		const Variant value = base.value.get_keyed(key.value, valid);
		if (valid) {
			return known(value);
		}
	}
	ValueType type;
	// An unknown base is treated like null and reaches the default, which leaves the type open.
	switch (base.type.known ? base.type.type : Variant::NIL) {
		case Variant::ARRAY:
		case Variant::DICTIONARY:
			if (!base.type.elements.empty()) {
				// The last element type is the item type of an array and the value type of a
				// dictionary.
				type = base.type.elements.back();
			}
			break;
		case Variant::STRING:
		case Variant::PACKED_STRING_ARRAY: type = Variant::STRING; break;
		case Variant::PACKED_BYTE_ARRAY:
		case Variant::PACKED_INT32_ARRAY:
		case Variant::PACKED_INT64_ARRAY: type = Variant::INT; break;
		case Variant::PACKED_FLOAT32_ARRAY:
		case Variant::PACKED_FLOAT64_ARRAY: type = Variant::FLOAT; break;
		case Variant::PACKED_VECTOR2_ARRAY: type = Variant::VECTOR2; break;
		case Variant::PACKED_VECTOR3_ARRAY: type = Variant::VECTOR3; break;
		case Variant::PACKED_VECTOR4_ARRAY: type = Variant::VECTOR4; break;
		case Variant::PACKED_COLOR_ARRAY: type = Variant::COLOR; break;
		default: break;
	}
	const int from = address_of(base);
	const int by = address_of(key);
	const Operand result = temporary(type);
	emit(Op::GET_INDEX, result.address, from, by);
	return result;
}

// The body becomes a Function of its own, compiled by a second compiler that knows this one as the
// one around it. This function just gets an instruction that makes the Callable.
Operand FunctionCompiler::lambda(const ExpressionNode &p_node) {
	if (constants_only) {
		fail("A lambda isn't a constant expression.");
	}
	auto function = std::make_unique<Function>();
	const FunctionNode &source = *p_node.lambda;
	function->name = source.name.is_empty() ? StringName("<anonymous lambda>") : source.name;
	function->owner = out.owner;
	function->line = source.line;
	function->is_static = out.is_static;
	FunctionCompiler compiler(in, *function, this);
	compiler.compile(source);
	// `captured_from` is filled while the body is compiled, so it can be copied only now. It lists
	// the places here whose values the lambda takes along when it is made.
	const int first = (int)out.operands.size();
	out.operands.insert(out.operands.end(), compiler.captured_from.begin(), compiler.captured_from.end());
	// Read before the move below, which leaves `function` empty.
	const int captures = function->captures;
	out.lambdas.push_back(std::move(function));
	line = p_node.line;
	const Operand result = temporary(Variant::CALLABLE);
	emit(Op::MAKE_LAMBDA, result.address, 0, (int)out.lambdas.size() - 1, first, captures);
	return result;
}

// Calls.

void FunctionCompiler::check_count(const StringName &p_name, size_t p_given, int p_least, int p_most) const {
	if ((int)p_given < p_least) {
		fail("Too few arguments for \"" + String(p_name) + "()\" call. Expected at least " + itos(p_least) +
				" but received " + itos(p_given) + ".");
	}
	if ((int)p_given > p_most) {
		fail("Too many arguments for \"" + String(p_name) + "()\" call. Expected at most " + itos(p_most) +
				" but received " + itos(p_given) + ".");
	}
}

/// Only built-in types are sure enough to refuse a call before it happens.
void FunctionCompiler::check_argument(
		const StringName &p_name, int p_index, const Operand &p_given, const ValueType &p_type) const {
	const ValueType &given = p_given.type;
	// Whatever may still work out passes: unknown types, null, and types that the engine converts
	// strictly. An int for a float goes through, a String for an int doesn't.
	if (!p_type.known || !given.known || given.type == p_type.type || given.type == Variant::NIL ||
			p_type.type == Variant::NIL || Variant::can_convert_strict(given.type, p_type.type)) {
		return;
	}
	fail("Invalid argument for \"" + String(p_name) + "()\" function: argument " + itos(p_index + 1) + " should be \"" +
			p_type.shown() + "\" but is \"" + given.shown() + "\".");
}

// The form that the call instructions share: result, two numbers whose meaning depends on `p_op`,
// then the first argument and the count. The arguments get their addresses first, so instructions
// needed for them come before the call.
Operand FunctionCompiler::emit_call(
		Op p_op, const ValueType &p_type, int p_b, int p_c, const std::vector<Operand> &p_arguments) {
	const int first = operand_list(p_arguments);
	const Operand result = temporary(p_type);
	emit(p_op, result.address, p_b, p_c, first, (int)p_arguments.size());
	return result;
}

/// What `new` gives.
static ValueType instance_of(const ClassCode &p_class) {
	ValueType type(Variant::OBJECT);
	type.native = p_class.native;
	type.script = p_class.script_id;
	return type;
}

// `parts[0]` is what is called and the rest are arguments. `target` serves only as a hint for
// their types; which function is really called, and whether it may be, is settled by the functions
// at the end.
Operand FunctionCompiler::call(const ExpressionNode &p_node) {
	const ExpressionNode &callee = *p_node.parts[0];
	// An array literal takes on the type that the parameter wants, so what is called is looked at first.
	const Function *target = nullptr;
	Operand base;
	if (callee.kind == ExpressionNode::NAME) {
		target = in.function(callee.name);
	} else if (callee.kind == ExpressionNode::MEMBER) {
		// Compiled here once and handed to call_member(), as compiling it again would run it
		// twice. It also puts the base before the arguments in the order of running.
		base = expression(*callee.parts[0]);
		if (const ClassCode *code = class_of(base) ? class_of(base) : code_of_type(base.type)) {
			// The arguments of `new` go to `_init`, so that is where their types are found.
			target = code->function(callee.name == "new" ? StringName("_init") : callee.name);
		}
	}
	std::vector<Operand> arguments;
	for (size_t i = 1; i < p_node.parts.size(); i++) {
		// Part 1 belongs to parameter 0. An argument beyond the last parameter gets no hint, and
		// its number is checked later.
		const bool wants = target && i <= target->parameters.size();
		Operand argument = expression(*p_node.parts[i], wants ? &target->parameters[i - 1].type : nullptr);
		if (argument.kind == Operand::VALUE && argument.address >> PLACE_SHIFT != SLOT && !argument.type.is_plain()) {
			// The function that is called may change a member while it still reads it as its argument.
			const Operand copy = temporary(argument.type);
			emit(Op::MOVE, copy.address, argument.address);
			argument = copy;
		}
		arguments.push_back(argument);
	}
	line = p_node.line;
	switch (callee.kind) {
		case ExpressionNode::NAME: return call_by_name(callee.name, arguments);
		case ExpressionNode::SUPER: return call_super(callee, arguments);
		case ExpressionNode::MEMBER: return call_member(callee, base, arguments);
		default: fail("Cannot call on an expression. Use \".call()\" if it's a Callable.");
	}
}

Operand FunctionCompiler::construct_value(Variant::Type p_type, std::vector<Operand> &p_arguments) {
	const ValueType type(p_type);
	// Packed arrays are plain but can be changed in place, so outside constant expressions each
	// run constructs its own. A value such as a vector made of constants is folded.
	bool all_known = type.is_plain() && (constants_only || p_type < Variant::PACKED_BYTE_ARRAY);
	std::vector<const Variant *> values;
	for (const Operand &argument : p_arguments) {
		all_known &= argument.kind == Operand::CONST;
		// Points into `p_arguments`, which therefore mustn't change until construct() is done.
		values.push_back(&argument.value);
	}
	if (all_known || constants_only) {
		GDExtensionCallError error = {};
		const Variant value = construct(p_type, values.data(), (int)values.size(), error);
		// Constant arguments that no constructor takes are refused here while compiling. Others
		// are left to the CONSTRUCT instruction.
		if (!all_known || error.error != GDEXTENSION_CALL_OK) {
			fail("No constructor of \"" + type.shown() + "\" matches these arguments.");
		}
		return known(value);
	}
	return emit_call(Op::CONSTRUCT, type, p_type, 0, p_arguments);
}

Operand FunctionCompiler::call_builtin(const BuiltinFunction &p_function, std::vector<Operand> &p_arguments) {
	if (!p_function.is_vararg) {
		const int takes = (int)p_function.argument_types.size();
		// Defaults fill in from the end: with 3 parameters and 1 default, 2 or 3 arguments are
		// right.
		check_count(p_function.name, p_arguments.size(), takes - (int)p_function.defaults.size(), takes);
		for (size_t i = 0; i < p_arguments.size(); i++) {
			const Variant::Type type = p_function.argument_types[i];
			// NIL as a parameter type means that any value will do, so it becomes the unknown
			// type, which check_argument() lets pass.
			check_argument(p_function.name, (int)i, p_arguments[i], type == Variant::NIL ? ValueType() : type);
		}
	}
	// The function is run right now for a constant expression. Elsewhere the call stays in the
	// code even with constant arguments, because it may do something or give another result each
	// time.
	if (constants_only) {
		std::vector<const Variant *> values;
		for (const Operand &argument : p_arguments) {
			if (argument.kind != Operand::CONST) {
				fail("This isn't a constant expression.");
			}
			values.push_back(&argument.value);
		}
		Variant value;
		GDExtensionCallError error = {};
		p_function.invoke(nullptr, values.data(), (int)values.size(), value, error);
		if (error.error != GDEXTENSION_CALL_OK) {
			fail("Invalid call of \"" + String(p_function.name) + "()\".");
		}
		return known(value);
	}
	// Three cases: no result gives NIL, a result without a declared type stays unknown, and a
	// declared type is taken over.
	ValueType type;
	if (!p_function.returns) {
		type = Variant::NIL;
	} else if (p_function.return_type != Variant::NIL) {
		type = p_function.return_type;
	}
	// The code keeps a pointer, so the built-in function has to outlive it.
	out.globals.push_back(&p_function);
	return emit_call(Op::CALL_GLOBAL, type, 0, (int)out.globals.size() - 1, p_arguments);
}

/// `p_direct`: exactly this function, whatever a class made from this one overrides.
Operand FunctionCompiler::call_function(const Function &p_function, bool p_direct, std::vector<Operand> &p_arguments) {
	if (constants_only) {
		fail("A call of \"" + String(p_function.name) + "()\" isn't a constant expression.");
	}
	const int takes = (int)p_function.parameters.size();
	// A function that takes a rest has no upper limit.
	check_count(p_function.name, p_arguments.size(), p_function.required, p_function.takes_rest ? INT32_MAX : takes);
	for (size_t i = 0; i < p_arguments.size() && i < p_function.parameters.size(); i++) {
		// The last parameter of such a function gathers the remaining arguments, so its own type
		// says nothing about a single one.
		if (!(p_function.takes_rest && (int)i == takes - 1)) {
			check_argument(p_function.name, (int)i, p_arguments[i], p_function.parameters[i].type);
		}
	}
	// A direct call is bound to this very function. The other kind carries just the name, so that
	// an override in a class made from this one is found when the code runs.
	if (p_direct) {
		out.functions.push_back(&p_function);
		return emit_call(Op::CALL_FUNCTION, p_function.returns, 0, (int)out.functions.size() - 1, p_arguments);
	}
	return emit_call(Op::CALL_SELF, p_function.returns, 0, name_index(p_function.name), p_arguments);
}

// The order of the tests decides what a name means: built-in type, global function unless the
// class has one of that name, function of the class, native method, and then a static function of
// a class around this one.
Operand FunctionCompiler::call_by_name(const StringName &p_name, std::vector<Operand> &p_arguments) {
	const Variant::Type builtin = builtin_type_named(p_name);
	if (builtin != Variant::VARIANT_MAX && builtin != Variant::OBJECT) {
		return construct_value(builtin, p_arguments);
	}
	const Function *own = in.function(p_name);
	const BuiltinFunction *global = own ? nullptr : function_named(p_name);
	if (global) {
		return call_builtin(*global, p_arguments);
	}
	// Asked before the class's own functions, so a local variable hides a function of the same
	// name and the call is refused with a hint.
	if (find_local(p_name)) {
		fail("Name \"" + String(p_name) + "\" called as a function but is a variable. Use \"" + String(p_name) +
				".call()\" if it's a Callable.");
	}
	if (own) {
		if (!own->is_static) {
			need_self("non-static function \"" + String(p_name) + "()\"");
		}
		return call_function(*own, own->is_static, p_arguments);
	}
	if (native_method(in.native, p_name)) {
		return native_self_call(p_name, p_arguments);
	}
	if (p_name == "free") {
		// Every object has it, though the engine doesn't list it as a method.
		need_self("non-static function \"free()\"");
		return emit_call(Op::CALL, Variant::NIL, address(SLOT, SELF_SLOT), name_index(p_name), p_arguments);
	}
	// Reaches a function through its class instead of self, for places where there is no fitting
	// instance. address_of() emits the instruction that fetches the class.
	const auto call_on_class = [&](ClassCode *p_class, const ValueType &p_returns) {
		Operand holder;
		holder.kind = Operand::CLASS;
		holder.code = p_class;
		const int from = address_of(holder);
		return emit_call(Op::CALL, p_returns, from, name_index(p_name), p_arguments);
	};
	// A static function has no self, so a bare `new()` is called on the class that it belongs to.
	if (p_name == "new" && out.is_static) {
		return call_on_class(&in, instance_of(in));
	}
	// From the nearest class outwards. A function that isn't static is passed over, as no instance
	// of the outer class is at hand.
	for (ClassCode *code = in.outer; code; code = code->outer) {
		const Function *function = code->function(p_name);
		if (function && function->is_static) {
			return call_on_class(code, function->returns);
		}
	}
	// Too late to change the outcome; this just gives a more helpful message than "not found".
	if (in.members.count(p_name) || in.statics.count(p_name)) {
		fail("Name \"" + String(p_name) + "\" called as a function but is a variable. Use \"" + String(p_name) +
				".call()\" if it's a Callable.");
	}
	fail("Function \"" + String(p_name) + "()\" not found in base self.");
}

Operand FunctionCompiler::call_super(const ExpressionNode &p_callee, std::vector<Operand> &p_arguments) {
	// Inside a lambda a bare `super()` means the function that the lambda stands in, so the search
	// goes out through all lambdas around it.
	const FunctionCompiler *outermost = this;
	while (outermost->around) {
		outermost = outermost->around;
	}
	const StringName name = p_callee.name.is_empty() ? outermost->out.name : p_callee.name;
	const Function *inherited = in.base ? in.base->function(name) : nullptr;
	if (inherited) {
		if (inherited->is_abstract) {
			fail("Cannot call the parent class' abstract function \"" + String(name) + "()\".");
		}
		if (!inherited->is_static) {
			need_self("non-static function \"" + String(name) + "()\"");
		}
		// Has to be direct: a call by name would find the override that is making this call and
		// never get to the parent.
		return call_function(*inherited, true, p_arguments);
	}
	if (native_method(in.native, name)) {
		return native_self_call(name, p_arguments);
	}
	// A class whose parents have no `_init` may still call it; there is nothing to run, so the
	// result is null.
	if (name == "_init") {
		return known(Variant());
	}
	fail("Cannot call the parent class' virtual function \"" + String(name) + "()\" because it hasn't been defined.");
}

// Works out the result type and refuses what surely can't work, by what the base is: a built-in
// type, a script's class, a native class, an object or another value. All but the first end in the
// same CALL by name. A base of unknown type passes unchecked.
Operand FunctionCompiler::call_member(
		const ExpressionNode &p_callee, const Operand &p_base, std::vector<Operand> &p_arguments) {
	const StringName &name = p_callee.name;
	if (p_base.kind == Operand::TYPE) {
		const BuiltinFunction *method = builtin_method(p_base.type.type, name);
		if (!method || !method->is_static) {
			fail("Static function \"" + String(name) + "()\" not found in base \"" + p_base.type.shown() + "\".");
		}
		return emit_call(Op::CALL_STATIC,
				method->return_type == Variant::NIL ? ValueType() : ValueType(method->return_type), p_base.type.type,
				name_index(name), p_arguments);
	}
	ValueType type;
	if (ClassCode *code = class_of(p_base)) {
		// Comes before the class's functions are looked up and their types used.
		need_declared(*code);
		if (name == "new") {
			type = instance_of(*code);
		} else if (const Function *function = code->function(name)) {
			if (!function->is_static) {
				fail("Cannot call non-static function \"" + String(name) + "()\" on the class \"" + String(code->name) +
						"\" directly. Make an instance instead.");
			}
			type = function->returns;
		} else if (!native_method("GDScript", name)) {
			const MethodBind *method = native_method(code->native, name);
			if (!method || !method->is_static()) {
				fail("Static function \"" + String(name) + "()\" not found in base \"" + String(code->name) + "\".");
			}
		}
	} else if (p_base.kind == Operand::CONST && !native_class_of(p_base.value).is_empty()) {
		const StringName native = native_class_of(p_base.value);
		const MethodBind *method = native_method(native, name);
		if (name == "new") {
			type = Variant::OBJECT;
			type.native = native;
		} else if (method && method->is_static()) {
			type = ValueType::from_property(method->get_return_info());
		} else {
			fail("Static function \"" + String(name) + "()\" not found in base \"" + String(native) + "\".");
		}
	} else if (p_base.type.is(Variant::OBJECT)) {
		const ClassCode *code = code_of_type(p_base.type);
		const Function *function = code ? code->function(name) : nullptr;
		// A function that isn't found is no error here, because the object may be of a derived
		// class that has it.
		if (function) {
			type = function->returns;
		} else if (const MethodBind *method = native_method(p_base.type.native, name)) {
			type = method->has_return() ? ValueType::from_property(method->get_return_info()) : ValueType(Variant::NIL);
		}
	} else if (p_base.type.known && p_base.type.type != Variant::NIL) {
		const BuiltinFunction *method = builtin_method(p_base.type.type, name);
		// Built-in types can't be extended, so a missing method is a sure mistake and is refused
		// while compiling.
		if (!method) {
			fail("Function \"" + String(name) + "()\" not found in base " + p_base.type.shown() + ".");
		}
		if (!method->is_vararg) {
			const int takes = (int)method->argument_types.size();
			check_count(name, p_arguments.size(), takes - (int)method->defaults.size(), takes);
		}
		type = !method->returns		  ? ValueType(Variant::NIL)
				: method->return_type ? ValueType(method->return_type)
									  : ValueType();
		// filter(), slice() and duplicate() give items of the same list, so the element type
		// holds. map() may turn them into anything.
		if (type.is(Variant::ARRAY) && p_base.type.is(Variant::ARRAY) && name != "map") {
			type.elements = p_base.type.elements;
		}
	}
	const int from = address_of(p_base);
	return emit_call(Op::CALL, type, from, name_index(name), p_arguments);
}

} // namespace engine::script
