// Formulas: the engine's `Expression`, a language of its own. It has no statements, lambdas or choices; both sides of
// `and` and `or` are always worked out; a name that isn't an input belongs to the object that the formula runs on.
#include <godot_cpp/classes/expression.hpp>

#include "core/engine_class.hpp"
#include "script/compiler.hpp"
#include "script/run.hpp"

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <span>

// Turns the text of a formula into a tree of nodes once, then works that tree out as often as
// asked. Parsing is recursive descent with one token read ahead; bad text throws SyntaxError,
// which is caught at the outer call and kept as error text. A run walks the tree from the leaves
// up and reports failure by a bool and a text, without exceptions. The tree stays in the object
// between the two calls, so a run gives nothing until a parse has worked. Input names matter only
// while parsing; a run finds inputs by position.
ENGINE_CLASS(Expression)

namespace engine::script {

// A node of the tree; `kind` says which of the other fields count. `a + b * 2` is an OPERATOR for
// the sum whose parts are `a` and a second OPERATOR, which holds `b` and 2.
struct Formula {
	enum Kind { VALUE, INPUT, SELF, NAMED, INDEX, CALL, GLOBAL, CONSTRUCT, ARRAY, DICTIONARY, OPERATOR };
	Kind kind;
	Variant value;
	int input = 0;
	StringName name;
	Variant::Operator op = Variant::OP_MAX;
	Variant::Type type = Variant::NIL;
	// Used for GLOBAL. The node doesn't own it, so what it points to has to outlive the tree.
	const BuiltinFunction *function = nullptr;
	/// What it works on comes first, then arguments.
	std::vector<std::unique_ptr<Formula>> parts;

	/// Levels below and including this one.
	int depth = 1;

	explicit Formula(Kind p_kind) : kind(p_kind) {}
};
using FormulaPtr = std::unique_ptr<Formula>;

namespace {

/// Smaller binds tighter.
struct OperatorRule {
	Token token;
	Variant::Operator op;
	int looseness;
};
// Levels 1, 2 and 12 are missing here because parse_value() uses them for the unary operators.
// Power is tighter than unary minus, so `-2 ** 2` is -(2 ** 2), which is -4.
constexpr OperatorRule OPERATORS[] = {{Token::POWER, Variant::OP_POWER, 0}, {Token::STAR, Variant::OP_MULTIPLY, 3},
		{Token::SLASH, Variant::OP_DIVIDE, 3}, {Token::PERCENT, Variant::OP_MODULE, 3},
		{Token::PLUS, Variant::OP_ADD, 4}, {Token::MINUS, Variant::OP_SUBTRACT, 4},
		{Token::SHIFT_LEFT, Variant::OP_SHIFT_LEFT, 5}, {Token::SHIFT_RIGHT, Variant::OP_SHIFT_RIGHT, 5},
		{Token::AMPERSAND, Variant::OP_BIT_AND, 6}, {Token::CARET, Variant::OP_BIT_XOR, 7},
		{Token::PIPE, Variant::OP_BIT_OR, 8}, {Token::LESS, Variant::OP_LESS, 9},
		{Token::LESS_EQUAL, Variant::OP_LESS_EQUAL, 9}, {Token::GREATER, Variant::OP_GREATER, 9},
		{Token::GREATER_EQUAL, Variant::OP_GREATER_EQUAL, 9}, {Token::EQUAL, Variant::OP_EQUAL, 9},
		{Token::NOT_EQUAL, Variant::OP_NOT_EQUAL, 9}, {Token::IN, Variant::OP_IN, 11},
		{Token::AND, Variant::OP_AND, 13}, {Token::OR, Variant::OP_OR, 14}};
constexpr int LOOSEST = 15;
// Limits how many calls of parse() are open at once, and so the parser's own stack. Depth needs a
// limit of its own: `1 + 1 + 1` adds a tree level for each operator but never has more than two of
// those calls open.
constexpr int MAX_NESTING = 200;
constexpr int MAX_DEPTH = 500;

class FormulaParser {
	Tokens tokens;
	TokenData token;
	// Refers to the caller's array, so the parser mustn't outlive the call that made it.
	const PackedStringArray &inputs;
	int nesting = 0;

	[[noreturn]] void fail(const String &p_text) const { throw SyntaxError{token.line, p_text}; }
	// Moves on only when the token matches. Otherwise the token stays where it is, so callers can
	// try several kinds in turn.
	bool take(Token p_type) {
		if (token.type != p_type) {
			return false;
		}
		token = tokens.next();
		return true;
	}

	// Null operands are left out, so the number of parts tells a unary operator from a binary one
	// when it is applied.
	FormulaPtr made(Formula::Kind p_kind, FormulaPtr p_first = nullptr, FormulaPtr p_second = nullptr) {
		auto formula = std::make_unique<Formula>(p_kind);
		if (p_first) {
			formula->parts.push_back(std::move(p_first));
		}
		if (p_second) {
			formula->parts.push_back(std::move(p_second));
		}
		return formula;
	}

	/// Arguments or items up to a closing bracket.
	void parse_list(Formula &r_formula, Token p_end, const char *p_expected) {
		// The closing bracket is only looked at after an item and is taken here, which allows an
		// empty list and a comma before the end: `[1, 2,]` has two items, while `[1 2]` fails.
		while (!take(p_end)) {
			r_formula.parts.push_back(parse(LOOSEST));
			if (!take(Token::COMMA) && token.type != p_end) {
				fail(p_expected);
			}
		}
	}

	FormulaPtr parse_dictionary() {
		FormulaPtr table = made(Formula::DICTIONARY);
		while (!take(Token::BRACE_CLOSE)) {
			FormulaPtr key = parse(LOOSEST);
			if (!take(Token::COLON)) {
				fail("Expected ':'");
			}
			// Keys and values alternate in `parts`, so the count is even; apply() relies on that
			// when it steps by two.
			table->parts.push_back(std::move(key));
			table->parts.push_back(parse(LOOSEST));
			if (!take(Token::COMMA) && token.type != Token::BRACE_CLOSE) {
				fail("Expected ',' or '}'");
			}
		}
		return table;
	}

	// Builtin types and global functions come before inputs and need a bracket after them, so an
	// input with such a name can't be reached. A bracket after any other name makes it a method of
	// self, even if an input has that name too.
	FormulaPtr parse_name() {
		const StringName name = token.name;
		token = tokens.next();
		const Variant::Type type = builtin_type_named(name);
		const BuiltinFunction *function = global_function(name);
		if (type != Variant::VARIANT_MAX || function) {
			if (!take(Token::PAREN_OPEN)) {
				fail("Expected '('");
			}
			FormulaPtr call = made(type != Variant::VARIANT_MAX ? Formula::CONSTRUCT : Formula::GLOBAL);
			call->name = name;
			call->type = type;
			call->function = function;
			parse_list(*call, Token::PAREN_CLOSE, "Expected ',' or ')'");
			return call;
		}
		if (take(Token::PAREN_OPEN)) {
			// Self becomes the first part, so `f(1)` has the same shape as `self.f(1)` and call()
			// needs no case for it.
			FormulaPtr call = made(Formula::CALL, made(Formula::SELF));
			call->name = name;
			parse_list(*call, Token::PAREN_CLOSE, "Expected ',' or ')'");
			return call;
		}
		// The first match wins: with the names `a`, `b`, `a`, the formula `a` reads input 0.
		for (int64_t i = 0; i < inputs.size(); i++) {
			if (name == inputs[i]) {
				FormulaPtr input = made(Formula::INPUT);
				input->input = (int)i;
				return input;
			}
		}
		FormulaPtr member = made(Formula::NAMED, made(Formula::SELF));
		member->name = name;
		return member;
	}

	// The operand takes in only operators up to the given looseness. `-a * b` is (-a) * b, as 3 is
	// above 2, but `not a == b` negates the whole comparison, as 9 is below 12.
	FormulaPtr parse_unary(Variant::Operator p_op, int p_looseness) {
		token = tokens.next();
		FormulaPtr formula = made(Formula::OPERATOR, parse(p_looseness));
		formula->op = p_op;
		return formula;
	}

	FormulaPtr parse_value() {
		switch (token.type) {
			case Token::MINUS: return parse_unary(Variant::OP_NEGATE, 2);
			case Token::PLUS: return parse_unary(Variant::OP_POSITIVE, 2);
			case Token::TILDE: return parse_unary(Variant::OP_BIT_NEGATE, 1);
			case Token::NOT:
			case Token::BANG: return parse_unary(Variant::OP_NOT, 12);
			case Token::LITERAL: {
				FormulaPtr value = made(Formula::VALUE);
				value->value = token.value;
				token = tokens.next();
				return value;
			}
			case Token::SELF: token = tokens.next(); return made(Formula::SELF);
			case Token::PAREN_OPEN: {
				token = tokens.next();
				// Inside brackets the looseness starts afresh. The brackets leave no node behind;
				// the shape of the tree holds the grouping.
				FormulaPtr inner = parse(LOOSEST);
				if (!take(Token::PAREN_CLOSE)) {
					fail("Expected ')'");
				}
				return inner;
			}
			case Token::BRACKET_OPEN: {
				token = tokens.next();
				FormulaPtr list = made(Formula::ARRAY);
				parse_list(*list, Token::BRACKET_CLOSE, "Expected ',' or ']'");
				return list;
			}
			case Token::BRACE_OPEN: token = tokens.next(); return parse_dictionary();
			default: break;
		}
		if (token.name.is_empty()) {
			fail("Expected expression.");
		}
		// Named values are looked up before functions and inputs, and go into the tree as plain
		// values, so a run doesn't look them up again.
		if (const Variant *value = named_value(token.name)) {
			FormulaPtr constant = made(Formula::VALUE);
			constant->value = *value;
			token = tokens.next();
			return constant;
		}
		return parse_name();
	}

	/// A long chain makes as deep a tree as brackets do, and working it out needs stack for each level.
	void measure(Formula &r_formula) const {
		// Looks only one level down, which is enough because parse() measures whatever it returns.
		// The limit also bounds the recursion that deletes the tree.
		for (const FormulaPtr &part : r_formula.parts) {
			r_formula.depth = std::max(r_formula.depth, part->depth + 1);
		}
		if (r_formula.depth > MAX_DEPTH) {
			fail("This expression is too long.");
		}
	}

	// Each suffix wraps what stands before it, so `a.b[0]` becomes an INDEX whose first part is
	// the NAMED node for `a.b`. Measuring on every round stops a long chain of suffixes as it
	// grows.
	FormulaPtr parse_suffixes(FormulaPtr p_value) {
		FormulaPtr value = std::move(p_value);
		while (true) {
			measure(*value);
			if (take(Token::DOT)) {
				// Tests for a name and not for a token type, so any token that carries a name may
				// follow the dot.
				if (token.name.is_empty()) {
					fail("Expected identifier after '.'");
				}
				const StringName name = token.name;
				token = tokens.next();
				const bool calls = take(Token::PAREN_OPEN);
				value = made(calls ? Formula::CALL : Formula::NAMED, std::move(value));
				value->name = name;
				if (calls) {
					parse_list(*value, Token::PAREN_CLOSE, "Expected ',' or ')'");
				}
			} else if (take(Token::BRACKET_OPEN)) {
				FormulaPtr key = parse(LOOSEST);
				if (!take(Token::BRACKET_CLOSE)) {
					fail("Expected ']'");
				}
				value = made(Formula::INDEX, std::move(value), std::move(key));
			} else {
				return value;
			}
		}
	}

	/// Takes operators that bind at least as tight as `p_looseness`, from left to right.
	FormulaPtr parse(int p_looseness) {
		if (++nesting > MAX_NESTING) {
			fail("This is nested too deeply.");
		}
		FormulaPtr left = parse_suffixes(parse_value());
		while (true) {
			measure(*left);
			const OperatorRule *found = nullptr;
			// An operator that is too loose for this level isn't an error: it stays as the current
			// token, and a caller further out takes it.
			for (const OperatorRule &rule : OPERATORS) {
				if (rule.token == token.type && rule.looseness <= p_looseness) {
					found = &rule;
				}
			}
			if (!found) {
				break;
			}
			token = tokens.next();
			// The right side may take only tighter operators, so equal ones group from the left.
			// In `10 - 4 - 3` the right side is parsed with looseness 3 and stops at the second
			// minus, which gives (10 - 4) - 3 = 3. In the same way `2 ** 3 ** 2` is 64.
			left = made(Formula::OPERATOR, std::move(left), parse(found->looseness - 1));
			left->op = found->op;
		}
		nesting--;
		return left;
	}

public:
	FormulaParser(const String &p_text, const PackedStringArray &p_inputs) : tokens(p_text, false), inputs(p_inputs) {
		// From here on `token` is the next token not yet used; every parsing method expects that
		// on entry and leaves it so.
		token = tokens.next();
	}
	/// What follows the formula isn't looked at, as in the engine.
	FormulaPtr parse() { return parse(LOOSEST); }
};

// The state of a single run. It refers to the caller's inputs and is dropped when execute()
// returns.
struct Run {
	const Array &inputs;
	Object *self;
	bool const_calls_only;
	String error;

	bool fail(const String &p_text) {
		error = p_text;
		return false;
	}

	static String type_name(const Variant &p_value) { return Variant::get_type_name(p_value.get_type()); }

	// Leaves answer at once; other nodes work out their parts from left to right and pass them to
	// apply(). The first failure goes straight up, with its text in `error`, and the parts after
	// it aren't worked out.
	bool work_out(const Formula &p_formula, Variant &r_result) {
		switch (p_formula.kind) {
			case Formula::VALUE: r_result = p_formula.value; return true;
			case Formula::INPUT:
				// Too few inputs matter only if the formula reads a missing one. With names `a`
				// and `b` and one input passed, `a + 1` works and `b` fails with index 1.
				if (p_formula.input >= inputs.size()) {
					return fail("Invalid input " + itos(p_formula.input) + " (not passed) in expression");
				}
				r_result = inputs[p_formula.input];
				return true;
			case Formula::SELF:
				// Bare member names and bare calls hold a SELF part, so they end here too when no
				// object was passed.
				if (!self) {
					return fail("self can't be used because instance is null (not passed)");
				}
				r_result = self;
				return true;
			default: break;
		}
		// Up to three parts stay on the stack, which spares most operators and short calls a heap
		// allocation at each level.
		Variant few[3];
		std::vector<Variant> many;
		const size_t count = p_formula.parts.size();
		Variant *values = few;
		if (count > std::size(few)) {
			many.resize(count);
			values = many.data();
		}
		for (size_t i = 0; i < count; i++) {
			if (!work_out(*p_formula.parts[i], values[i])) {
				return false;
			}
		}
		return apply(p_formula, {values, count}, r_result);
	}

	bool apply(const Formula &p_formula, std::span<Variant> r_values, Variant &r_result) {
		bool valid = false;
		switch (p_formula.kind) {
			case Formula::OPERATOR: {
				// A unary operator has no second value, but evaluate() wants two, so nil takes
				// that place.
				static const Variant nothing;
				const Variant &right = r_values.size() > 1 ? r_values[1] : nothing;
				Variant::evaluate(p_formula.op, r_values[0], right, r_result, valid);
				return valid ||
						fail("Invalid operands to operator " + operator_name(p_formula.op) + ", " +
								type_name(r_values[0]) + " and " + type_name(right) + ".");
			}
			case Formula::NAMED:
				r_result = r_values[0].get_named(p_formula.name, valid);
				return valid ||
						fail("Invalid named index '" + String(p_formula.name) + "' for base type " +
								type_name(r_values[0]));
			case Formula::INDEX:
				r_result = r_values[0].get_keyed(r_values[1], valid);
				return valid ||
						fail("Invalid index of type " + type_name(r_values[1]) + " for base type " +
								type_name(r_values[0]));
			// Builds a new array on each run, so a caller that changes one result doesn't change
			// the next.
			case Formula::ARRAY: {
				Array list;
				for (const Variant &value : r_values) {
					list.push_back(value);
				}
				r_result = list;
				return true;
			}
			case Formula::DICTIONARY: {
				Dictionary table;
				for (size_t i = 0; i < r_values.size(); i += 2) {
					// A key that appears twice keeps its last value: `{"a": 1, "a": 2}` has one
					// entry, 2.
					table[r_values[i]] = r_values[i + 1];
				}
				r_result = table;
				return true;
			}
			// CALL, GLOBAL and CONSTRUCT end up here; work_out() has already answered the leaf
			// kinds.
			default: return call(p_formula, r_values, r_result);
		}
	}

	bool call(const Formula &p_formula, std::span<Variant> r_values, Variant &r_result) {
		// Also serves as an offset of 0 or 1. For `v.f(1, 2)` the values are v, 1 and 2, so the
		// count is 2 and the arguments start at index 1.
		const bool on_value = p_formula.kind == Formula::CALL;
		const int count = (int)r_values.size() - on_value;
		const Variant *few[4];
		std::vector<const Variant *> many;
		const Variant **arguments = few;
		if (count > (int)std::size(few)) {
			many.resize(count);
			arguments = many.data();
		}
		for (int i = 0; i < count; i++) {
			arguments[i] = &r_values[i + on_value];
		}
		GDExtensionCallError error = {};
		if (p_formula.kind == Formula::CONSTRUCT) {
			r_result = construct(p_formula.type, arguments, count, error);
			return error.error == GDEXTENSION_CALL_OK ||
					fail("Invalid arguments to construct '" + String(p_formula.name) + "'");
		}
		if (p_formula.kind == Formula::GLOBAL) {
			p_formula.function->invoke(nullptr, arguments, count, r_result, error);
			if (error.error == GDEXTENSION_CALL_OK) {
				return true;
			}
			// The engine's functions put into words what they can't take, in place of their answer.
			r_result = call_error_text(error, "function '" + String(p_formula.name) + "'", arguments);
			return fail("Builtin call failed: " + String(r_result));
		}
		// Checked before the call, so a refused method has no effect. Constructors and global
		// functions have returned by now.
		if (const_calls_only && !is_const(r_values[0], p_formula.name)) {
			return fail("On call to '" + String(p_formula.name) + "': the method isn't const.");
		}
		r_values[0].callp(p_formula.name, arguments, count, r_result, error);
		return error.error == GDEXTENSION_CALL_OK ||
				fail("On call to '" + String(p_formula.name) + "': " +
						call_error_text(error,
								"function '" + String(p_formula.name) + "' in base '" + shown_type(r_values[0]) + "'",
								arguments));
	}

	// The two branches treat unknown methods differently. On an object, a method that
	// native_method() doesn't find counts as not const and is refused; on a builtin value it
	// passes, and the call itself then reports the error.
	static bool is_const(const Variant &p_value, const StringName &p_method) {
		if (const Object *object = p_value.get_validated_object()) {
			const MethodBind *method = native_method(object->get_class(), p_method);
			return method && method->is_const();
		}
		const BuiltinFunction *method = builtin_method(p_value.get_type(), p_method);
		return !method || method->is_const;
	}
};

} // namespace
} // namespace engine::script

namespace godot {

using engine::script::Formula;

Expression::Expression() {}
Expression::~Expression() {}

Error Expression::parse(const String &p_expression, const PackedStringArray &p_input_names) {
	// Dropped before parsing, so a failed parse leaves no formula and a text; execute() knows a
	// parse error by that pair.
	formula.reset();
	error_text = String();
	execution_failed = false;
	try {
		formula = engine::script::FormulaParser(p_expression, p_input_names).parse();
	} catch (const engine::script::SyntaxError &error) {
		error_text = error.text;
		return ERR_INVALID_PARAMETER;
	}
	return OK;
}

Variant Expression::execute(
		const Array &p_inputs, Object *p_base_instance, bool p_show_error, bool p_const_calls_only) {
	// A failed run also leaves a text but keeps its formula, so it can be run again. With neither
	// formula nor text, nothing was parsed, and the answer is nil without a message.
	ERR_FAIL_COND_V_MSG(
			!formula && !error_text.is_empty(), Variant(), "There was previously a parse error: " + error_text + ".");
	execution_failed = false;
	if (!formula) {
		return Variant();
	}
	engine::script::Run run = {p_inputs, p_base_instance, p_const_calls_only, String()};
	Variant result;
	if (run.work_out(*formula, result)) {
		return result;
	}
	execution_failed = true;
	error_text = run.error;
	// Without `p_show_error` the run's result goes back even on failure. If the outermost node is
	// a global function that failed, that is its error text; if the failure lies deeper, as in `1
	// + f()`, the outer result was never set and is nil.
	ERR_FAIL_COND_V_MSG(p_show_error, Variant(), error_text);
	// Whatever the run came to.
	return result;
}

void Expression::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("parse", "expression", "input_names"), &Expression::parse, DEFVAL(PackedStringArray()));
	// Defaults fill parameters from the last one back, so four of them make every argument
	// optional.
	ClassDB::bind_method(D_METHOD("execute", "inputs", "base_instance", "show_error", "const_calls_only"),
			&Expression::execute, DEFVAL(Array()), DEFVAL(Variant()), DEFVAL(true), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("has_execute_failed"), &Expression::has_execute_failed);
	ClassDB::bind_method(D_METHOD("get_error_text"), &Expression::get_error_text);
}

} // namespace godot
