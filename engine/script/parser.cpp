// Reads the tokens of a script into its tree. One function for each form of the language; expressions climb by
// precedence. The first thing that doesn't fit ends the reading with its line.
#include "script/syntax.hpp"

#include <algorithm>
#include <limits>
#include <utility>

namespace engine::script {

// Reads a script's text into a tree of classes, functions, statements and expressions by recursive
// descent. The parser looks at one token at a time; `advance` moves on and remembers the kind and
// line of the token left behind, and `sees`, `take` and `expect` are the small steps that the rest
// is built from. Members lead to blocks, blocks to statements and statements to expressions, and a
// lambda leads from an expression back to a block. Shared state tells how such a lambda's body may
// end and how deep the reading has gone. Words that stand for fixed values, such as `true`, are
// looked up here too.
const Variant *named_value(const StringName &p_word) {
	static const std::pair<StringName, Variant> VALUES[] = {{"true", true}, {"false", false}, {"null", Variant()},
			{"PI", 3.14159265358979323846}, {"TAU", 6.28318530717958647692},
			{"INF", std::numeric_limits<double>::infinity()}, {"NAN", std::numeric_limits<double>::quiet_NaN()}};
	for (const auto &[word, value] : VALUES) {
		if (word == p_word) {
			// Points into the static table, so it stays valid after the return.
			return &value;
		}
	}
	return nullptr;
}

namespace {

/// From loosest to tightest.
enum Precedence {
	// The starting limit of parse_expression: the operators all rank higher, so any of them is
	// taken.
	LOOSEST,
	CAST,
	TERNARY,
	LOGIC_OR,
	LOGIC_AND,
	LOGIC_NOT,
	CONTENT_TEST,
	COMPARISON,
	BIT_OR,
	BIT_XOR,
	BIT_AND,
	BIT_SHIFT,
	SUM,
	FACTOR,
	SIGN,
	BIT_NOT,
	POWER,
	TYPE_TEST,
	AWAIT,
	SUFFIX,
};

struct BinaryRule {
	Token token;
	Precedence precedence;
	Variant::Operator op;
};
// `is`, `as`, `not in`, `and`, `or` and the ternary aren't listed, because parse_suffix builds
// other nodes for them.
constexpr BinaryRule BINARY_RULES[] = {{Token::IN, CONTENT_TEST, Variant::OP_IN},
		{Token::EQUAL, COMPARISON, Variant::OP_EQUAL}, {Token::NOT_EQUAL, COMPARISON, Variant::OP_NOT_EQUAL},
		{Token::LESS, COMPARISON, Variant::OP_LESS}, {Token::LESS_EQUAL, COMPARISON, Variant::OP_LESS_EQUAL},
		{Token::GREATER, COMPARISON, Variant::OP_GREATER},
		{Token::GREATER_EQUAL, COMPARISON, Variant::OP_GREATER_EQUAL}, {Token::PIPE, BIT_OR, Variant::OP_BIT_OR},
		{Token::CARET, BIT_XOR, Variant::OP_BIT_XOR}, {Token::AMPERSAND, BIT_AND, Variant::OP_BIT_AND},
		{Token::SHIFT_LEFT, BIT_SHIFT, Variant::OP_SHIFT_LEFT},
		{Token::SHIFT_RIGHT, BIT_SHIFT, Variant::OP_SHIFT_RIGHT}, {Token::PLUS, SUM, Variant::OP_ADD},
		{Token::MINUS, SUM, Variant::OP_SUBTRACT}, {Token::STAR, FACTOR, Variant::OP_MULTIPLY},
		{Token::SLASH, FACTOR, Variant::OP_DIVIDE}, {Token::PERCENT, FACTOR, Variant::OP_MODULE},
		{Token::POWER, POWER, Variant::OP_POWER}};

struct AssignRule {
	Token token;
	Variant::Operator op;
};
// OP_MAX isn't an operator and marks a plain `=`; the others combine the old value with the new
// one.
constexpr AssignRule ASSIGN_RULES[] = {{Token::ASSIGN, Variant::OP_MAX}, {Token::PLUS_ASSIGN, Variant::OP_ADD},
		{Token::MINUS_ASSIGN, Variant::OP_SUBTRACT}, {Token::STAR_ASSIGN, Variant::OP_MULTIPLY},
		{Token::SLASH_ASSIGN, Variant::OP_DIVIDE}, {Token::PERCENT_ASSIGN, Variant::OP_MODULE},
		{Token::POWER_ASSIGN, Variant::OP_POWER}, {Token::AMPERSAND_ASSIGN, Variant::OP_BIT_AND},
		{Token::PIPE_ASSIGN, Variant::OP_BIT_OR}, {Token::CARET_ASSIGN, Variant::OP_BIT_XOR},
		{Token::SHIFT_LEFT_ASSIGN, Variant::OP_SHIFT_LEFT}, {Token::SHIFT_RIGHT_ASSIGN, Variant::OP_SHIFT_RIGHT}};

/// Deeper nesting than any hand-written script has; it keeps a hostile text from using up the stack.
constexpr int MAX_NESTING = 200;
// A chain is read in a loop and doesn't raise `nesting`, so its depth in the tree has a limit of
// its own, kept by `measure`.
constexpr int MAX_DEPTH = 500;

// Reads one text once: the constructor fetches the first token, and `parse` uses up the rest. A
// method begins with `token` on the first token of its form, or just past it where the caller has
// taken that one, and leaves it on the first token it didn't use.
class Parser {
public:
	explicit Parser(const String &p_text) : tokens(p_text) { token = tokens.next(); }

	std::unique_ptr<ClassNode> parse() {
		auto script = std::make_unique<ClassNode>();
		skip_lines();
		parse_members(*script, true);
		return script;
	}

private:
	Tokens tokens;
	TokenData token;
	// The kind of the token before `token`. After a lambda with an indented block, a DEDENT here
	// tells that the block has just ended.
	Token before = Token::NEWLINE;
	// The line of the token before `token`, for nodes made after their first word was taken.
	int last_line = 1;
	// Brackets open since the start of the text, or since the innermost lambda block between
	// brackets began.
	int open_brackets = 0;
	/// Inside the one line of a lambda: its end belongs to the statement around it.
	bool in_lambda_line = false;
	int nesting = 0;

	// Raises the nesting for as long as a method runs, and lowers it again when the method leaves
	// by an exception. The limit applies to all methods that use it together: a nested `if` takes
	// three levels, for the statement, parse_if and its block, and one more `(` takes one.
	struct Deeper {
		Parser &parser;
		explicit Deeper(Parser &p_parser) : parser(p_parser) {
			if (++parser.nesting > MAX_NESTING) {
				parser.fail("This is nested too deeply.");
			}
		}
		~Deeper() { parser.nesting--; }
	};

	// Uses the line of the current token. For an error in something already read, a SyntaxError is
	// thrown directly with its own line.
	[[noreturn]] void fail(const String &p_text) const { throw SyntaxError{token.line, p_text}; }

	bool sees(Token p_type) const { return token.type == p_type; }

	void advance() {
		before = token.type;
		last_line = token.line;
		switch (token.type) {
			case Token::PAREN_OPEN:
			case Token::BRACKET_OPEN:
			case Token::BRACE_OPEN: open_brackets++; break;
			case Token::PAREN_CLOSE:
			case Token::BRACKET_CLOSE:
			case Token::BRACE_CLOSE: open_brackets--; break;
			default: break;
		}
		// Comes last, since everything above is about the token being left.
		token = tokens.next();
	}

	bool take(Token p_type) {
		if (!sees(p_type)) {
			return false;
		}
		advance();
		return true;
	}

	void expect(Token p_type, const char *p_text) {
		if (!take(p_type)) {
			fail(String(p_text) + ", found " + token.shown() + " instead.");
		}
	}

	bool sees_word(const char *p_word) const { return sees(Token::NAME) && token.name == p_word; }

	/// A name; after a dot, keywords are names too.
	StringName take_name(const char *p_what, bool p_any_word = false) {
		// `match` is a keyword and still allowed as a name. An annotation carries a name as well,
		// so it has to be refused by its type.
		const bool usable = sees(Token::NAME) || sees(Token::MATCH) || (p_any_word && !token.name.is_empty());
		if (!usable || sees(Token::ANNOTATION)) {
			fail("Expected " + String(p_what) + ", found " + token.shown() + " instead.");
		}
		const StringName name = token.name;
		advance();
		return name;
	}

	void skip_lines() {
		while (sees(Token::NEWLINE) || sees(Token::SEMICOLON)) {
			advance();
		}
	}

	// Closing brackets and commas count as ends, since the body of a lambda can stop there: in
	// `call(func(): return, 1)` the comma ends the `return`.
	bool at_statement_end() const {
		switch (token.type) {
			case Token::NEWLINE:
			case Token::SEMICOLON:
			case Token::END:
			case Token::DEDENT:
			case Token::PAREN_CLOSE:
			case Token::BRACKET_CLOSE:
			case Token::BRACE_CLOSE:
			case Token::COMMA: return true;
			default: return false;
		}
	}

	// Takes the end of a statement where it belongs to this one. A lambda on one line leaves the
	// NEWLINE to the statement around it, and brackets and commas are left for whoever opened the
	// list.
	void end_statement(const char *p_what) {
		if (take(Token::SEMICOLON)) {
			// A NEWLINE right after the `;` goes with it. parse_block can then tell from `before`
			// whether the line goes on.
			if (!in_lambda_line) {
				take(Token::NEWLINE);
			}
			return;
		}
		if (in_lambda_line && at_statement_end()) {
			return;
		}
		// A lambda with a block of its own has taken the end of this line with it.
		if (take(Token::NEWLINE) || sees(Token::END) || before == Token::DEDENT) {
			return;
		}
		if (lambda_blocks > 0 && at_statement_end()) {
			return;
		}
		fail("Expected end of statement after " + String(p_what) + ", found " + token.shown() + " instead.");
	}

	// Classes.

	/// Members up to the end of the file, or of the class's block.
	void parse_members(ClassNode &r_class, bool p_is_file) {
		// Annotations stand before their member, maybe on lines of their own, so they gather here
		// until it has been read. Clearing them keeps them from reaching the member after it.
		std::vector<AnnotationNode> annotations;
		while (!sees(Token::END) && !sees(Token::DEDENT)) {
			if (sees(Token::ANNOTATION)) {
				parse_annotation(r_class, annotations);
				continue;
			}
			parse_member(r_class, p_is_file, annotations);
			annotations.clear();
			skip_lines();
		}
		// An inner class leaves its DEDENT to parse_inner_class, but at the file's level there is
		// no block that it could end.
		if (p_is_file && !sees(Token::END)) {
			fail("Unexpected " + token.shown() + " in class body.");
		}
	}

	void parse_annotation(ClassNode &r_class, std::vector<AnnotationNode> &r_annotations) {
		AnnotationNode annotation;
		annotation.name = token.name;
		annotation.line = token.line;
		advance();
		if (take(Token::PAREN_OPEN)) {
			annotation.arguments = parse_list(Token::PAREN_CLOSE, "annotation arguments");
		}
		skip_lines();
		static const char *const KNOWN[] = {"tool", "icon", "static_unload", "abstract", "onready", "warning_ignore",
				"warning_ignore_start", "warning_ignore_restore", "rpc"};
		// Any name that begins with `export` is accepted, whatever follows.
		bool known = String(annotation.name).begins_with("export");
		for (const char *name : KNOWN) {
			known |= annotation.name == name;
		}
		if (!known) {
			// The lines after the annotation have been skipped by now, so the current token's line
			// would be the wrong one to report.
			throw SyntaxError{annotation.line, "Unrecognized annotation: \"@" + String(annotation.name) + "\"."};
		}
		if (annotation.name == "tool") {
			r_class.is_tool = true;
		} else if (annotation.name == "export_category" || annotation.name == "export_group" ||
				annotation.name == "export_subgroup") {
			// Groups stand among the variables, where the inspector shows them.
			VariableNode group;
			group.line = annotation.line;
			group.annotations.push_back(std::move(annotation));
			r_class.variables.push_back(std::move(group));
		} else {
			r_annotations.push_back(std::move(annotation));
		}
	}

	void parse_member(ClassNode &r_class, bool p_is_file, std::vector<AnnotationNode> &r_annotations) {
		const bool is_abstract = !r_annotations.empty() && r_annotations.back().name == "abstract";
		switch (token.type) {
			case Token::CLASS_NAME:
				if (!p_is_file) {
					fail("\"class_name\" is only valid for the main class namespace.");
				}
				r_class.is_abstract = is_abstract;
				advance();
				r_class.name = take_name("identifier for the global class name after \"class_name\"");
				if (sees(Token::EXTENDS)) {
					parse_extends(r_class);
				}
				end_statement("class_name statement");
				return;
			case Token::EXTENDS:
				r_class.is_abstract |= is_abstract;
				parse_extends(r_class);
				end_statement("superclass");
				return;
			case Token::CONST: r_class.constants.push_back(parse_constant()); return;
			case Token::ENUM: r_class.enums.push_back(parse_enum()); return;
			case Token::SIGNAL: r_class.signals.push_back(parse_signal()); return;
			case Token::CLASS:
				r_class.classes.push_back(parse_inner_class());
				r_class.classes.back()->is_abstract = is_abstract;
				return;
			case Token::PASS:
				advance();
				end_statement("\"pass\"");
				return;
			default: break;
		}
		// The members above can't be static, so the word is taken only here, and `func` or `var`
		// has to follow it.
		const bool is_static = take(Token::STATIC);
		if (sees(Token::FUNC)) {
			advance();
			auto function = std::make_unique<FunctionNode>();
			function->line = last_line;
			function->name = take_name("function name after \"func\"");
			function->is_static = is_static;
			parse_signature(*function);
			function->has_body = !is_abstract;
			// Without a colon, an abstract function ends at its signature.
			if (is_abstract && !sees(Token::COLON)) {
				end_statement("abstract function declaration");
			} else {
				expect(Token::COLON, "Expected \":\" after function declaration");
				function->block = parse_block();
			}
			r_class.functions.push_back(std::move(function));
			return;
		}
		if (sees(Token::VAR)) {
			VariableNode variable = parse_variable(true);
			variable.is_static = is_static;
			variable.annotations = std::move(r_annotations);
			r_class.variables.push_back(std::move(variable));
			return;
		}
		if (is_static) {
			fail("Expected \"func\" or \"var\" after \"static\".");
		}
		fail("Unexpected " + token.shown() + " in class body.");
	}

	void parse_extends(ClassNode &r_class) {
		advance();
		// After `advance`, last_line is the line of `extends` itself.
		r_class.extends_line = last_line;
		if (sees(Token::LITERAL) && token.value.get_type() == Variant::STRING) {
			r_class.extends_path = token.value;
			advance();
			// `extends "a.gd"` ends here, while in `extends "a.gd".Inner` the names after the dot
			// are read as well.
			if (!take(Token::DOT)) {
				return;
			}
		}
		do {
			r_class.extends.push_back(take_name("superclass name after \"extends\""));
		} while (take(Token::DOT));
	}

	std::unique_ptr<ClassNode> parse_inner_class() {
		Deeper deeper(*this);
		advance();
		auto inner = std::make_unique<ClassNode>();
		inner->line = last_line;
		inner->name = take_name("identifier for the class name after \"class\"");
		if (sees(Token::EXTENDS)) {
			parse_extends(*inner);
		}
		expect(Token::COLON, "Expected \":\" after class declaration");
		// On the colon's own line there is room for one member, such as `class A: pass`.
		if (!take(Token::NEWLINE)) {
			std::vector<AnnotationNode> none;
			parse_member(*inner, false, none);
			return inner;
		}
		expect(Token::INDENT, "Expected indented block after class declaration");
		parse_members(*inner, false);
		// Not demanded, because the text may end before a DEDENT comes.
		take(Token::DEDENT);
		return inner;
	}

	VariableNode parse_constant() {
		advance();
		VariableNode constant;
		constant.line = last_line;
		constant.name = take_name("constant name after \"const\"");
		parse_type_after_colon(constant);
		expect(Token::ASSIGN, "Expected initializer after constant name");
		constant.value = parse_expression();
		end_statement("constant declaration");
		return constant;
	}

	/// `: Type`, or a bare `:` that stands before `=`.
	void parse_type_after_colon(VariableNode &r_variable) {
		if (!take(Token::COLON)) {
			return;
		}
		// `var a := 1` reaches this point as a colon and an `=`, and the `=` is left for the
		// caller.
		if (sees(Token::ASSIGN)) {
			r_variable.infers_type = true;
		} else {
			r_variable.type = parse_type();
		}
	}

	// A member can have two colons: in `var a: int = 5:` the first begins the type and the second
	// the accessors. The first begins accessors too if the line ends there, or if `set` or `get`
	// follows. A local variable has only a type and a value.
	VariableNode parse_variable(bool p_is_member) {
		advance();
		VariableNode variable;
		variable.line = last_line;
		variable.name = take_name("variable name after \"var\"");
		bool has_accessors = false;
		if (p_is_member && sees(Token::COLON)) {
			// `var a: set = ...` and a colon at the line's end begin accessors and not a type.
			if (tokens.line_ends_here()) {
				// The colon isn't taken, so the check for accessors further down still finds it.
				has_accessors = true;
			} else {
				advance();
				if (sees(Token::ASSIGN)) {
					variable.infers_type = true;
				} else if (sees_word("set") || sees_word("get")) {
					parse_accessor_names(variable);
					end_statement("variable declaration");
					return variable;
				} else {
					variable.type = parse_type();
				}
			}
		} else if (!p_is_member) {
			parse_type_after_colon(variable);
		}
		if (!has_accessors && take(Token::ASSIGN)) {
			variable.value = parse_expression();
		}
		if (!p_is_member || !sees(Token::COLON)) {
			end_statement("variable declaration");
			return variable;
		}
		advance();
		if (!take(Token::NEWLINE)) {
			parse_accessor_names(variable);
			end_statement("variable declaration");
			return variable;
		}
		expect(Token::INDENT, "Expected indented block after property declaration");
		// A block that begins with another word goes on to the demand for a DEDENT and fails there
		// with the message about `get` and `set`.
		if ((sees_word("set") || sees_word("get"))) {
			parse_accessors(variable);
		}
		skip_lines();
		if (!sees(Token::END)) {
			expect(Token::DEDENT, "Expected \"get\" or \"set\" for property declaration");
		}
		return variable;
	}

	/// `set = name, get = name`
	void parse_accessor_names(VariableNode &r_variable) {
		do {
			// After a comma the next accessor may stand on the following line.
			take(Token::NEWLINE);
			const bool sets = sees_word("set");
			if (!sets && !sees_word("get")) {
				fail("Expected \"get\" or \"set\" for property declaration.");
			}
			advance();
			expect(Token::ASSIGN, "Expected \"=\" after property accessor");
			(sets ? r_variable.setter_name : r_variable.getter_name) = take_name("accessor function name");
		} while (take(Token::COMMA));
	}

	void parse_accessors(VariableNode &r_variable) {
		// Each round reads one accessor, either the name of a function after `=` or a body of its
		// own, and a block may hold one of each form.
		while (sees_word("set") || sees_word("get")) {
			const bool sets = sees_word("set");
			advance();
			if (take(Token::ASSIGN)) {
				(sets ? r_variable.setter_name : r_variable.getter_name) = take_name("accessor function name");
				if (!take(Token::COMMA)) {
					end_statement("property accessor");
				}
				skip_lines();
				continue;
			}
			auto function = std::make_unique<FunctionNode>();
			function->line = last_line;
			// An accessor with a body becomes a function named after its variable: the setter of
			// `hp` is `@hp_setter`.
			function->name = "@" + String(r_variable.name) + (sets ? "_setter" : "_getter");
			function->is_static = r_variable.is_static;
			// `set` needs the name of its parameter, while the brackets after `get` may be left
			// out.
			if (sets) {
				expect(Token::PAREN_OPEN, "Expected \"(\" after \"set\"");
				VariableNode parameter;
				parameter.line = last_line;
				parameter.name = take_name("parameter name after \"(\"");
				function->parameters.push_back(std::move(parameter));
				expect(Token::PAREN_CLOSE, "Expected \")\" after parameter name");
			} else if (take(Token::PAREN_OPEN)) {
				expect(Token::PAREN_CLOSE, "Expected \")\" after \"get(\"");
			}
			expect(Token::COLON, "Expected \":\" after property accessor");
			function->block = parse_block();
			(sets ? r_variable.setter : r_variable.getter) = std::move(function);
			skip_lines();
		}
	}

	EnumNode parse_enum() {
		advance();
		EnumNode list;
		list.line = last_line;
		// The name stays empty for `enum {A, B}`, and work_out tells by that whether the items are
		// constants of their own.
		if (sees(Token::NAME)) {
			list.name = take_name("enum name");
		}
		expect(Token::BRACE_OPEN, "Expected \"{\" after \"enum\"");
		// An item without `=` keeps a null value and gets its number later by counting on. A comma
		// after the last item is allowed, and so is an empty list.
		while (!sees(Token::BRACE_CLOSE)) {
			EnumNode::Item item;
			item.line = token.line;
			item.name = take_name("identifier for enum key");
			if (take(Token::ASSIGN)) {
				item.value = parse_expression();
			}
			list.items.push_back(std::move(item));
			if (!take(Token::COMMA)) {
				break;
			}
		}
		expect(Token::BRACE_CLOSE, "Expected closing \"}\" for enum");
		end_statement("enum");
		return list;
	}

	SignalNode parse_signal() {
		advance();
		SignalNode signal;
		signal.line = last_line;
		signal.name = take_name("signal name after \"signal\"");
		if (take(Token::PAREN_OPEN)) {
			while (!sees(Token::PAREN_CLOSE)) {
				signal.parameters.push_back(parse_parameter());
				if (!take(Token::COMMA)) {
					break;
				}
			}
			expect(Token::PAREN_CLOSE, "Expected closing \")\" after signal parameters");
		}
		end_statement("signal declaration");
		return signal;
	}

	// Functions.

	VariableNode parse_parameter() {
		VariableNode parameter;
		parameter.line = token.line;
		parameter.name = take_name("parameter name");
		parse_type_after_colon(parameter);
		if (take(Token::ASSIGN)) {
			parameter.value = parse_expression();
		}
		return parameter;
	}

	void parse_signature(FunctionNode &r_function) {
		expect(Token::PAREN_OPEN, "Expected opening \"(\" after function name");
		while (!sees(Token::PAREN_CLOSE)) {
			// Set anew for each parameter. It can end up true only for the last one, as no comma
			// is allowed after a rest parameter.
			r_function.takes_rest = take(Token::DOT_DOT_DOT);
			r_function.parameters.push_back(parse_parameter());
			const std::vector<VariableNode> &parameters = r_function.parameters;
			// Comparing neighbours is enough, since each parameter is checked as it arrives: `(a =
			// 1, b)` fails at `b`. A rest parameter may follow an optional one.
			if (parameters.size() > 1 && parameters[parameters.size() - 2].value && !parameters.back().value &&
					!r_function.takes_rest) {
				throw SyntaxError{
						parameters.back().line, "Cannot have mandatory parameters after optional parameters."};
			}
			if (!take(Token::COMMA)) {
				break;
			}
			if (r_function.takes_rest) {
				fail("Cannot have parameters after the rest parameter.");
			}
		}
		expect(Token::PAREN_CLOSE, "Expected closing \")\" after function parameters");
		if (take(Token::ARROW)) {
			r_function.returns = parse_type();
		}
	}

	// Reads only the form, such as `Outer.Inner` or `Dictionary[String, int]`. Whether the words
	// name a type, and whether the number of elements fits, is found out in resolve_type.
	TypeNode parse_type() {
		Deeper deeper(*this);
		TypeNode type;
		type.line = token.line;
		// `void` is a token of its own and becomes a plain word here, which resolve_type compares.
		if (take(Token::VOID)) {
			type.words.push_back("void");
			return type;
		}
		do {
			type.words.push_back(take_name("type specifier"));
		} while (take(Token::DOT));
		if (take(Token::BRACKET_OPEN)) {
			do {
				type.elements.push_back(parse_type());
			} while (take(Token::COMMA));
			expect(Token::BRACKET_CLOSE, "Expected closing \"]\" after collection type");
		}
		return type;
	}

	/// How many lambda blocks between brackets we are in: a bracket or comma may end the last statement of one.
	int lambda_blocks = 0;

	/// What follows a colon: statements on the same line, or an indented block.
	Block parse_block() {
		Deeper deeper(*this);
		Block block;
		// Statements on the colon's line, joined by `;`. After a `;` that ends the line, `before`
		// is a NEWLINE and the loop stops. In a lambda on one line that NEWLINE isn't taken, so
		// at_statement_end has to be asked as well.
		if (!take(Token::NEWLINE)) {
			do {
				parse_statement(block);
			} while (before == Token::SEMICOLON && !at_statement_end());
			return block;
		}
		// An indented block has lines of its own, even inside a lambda's one line, so its
		// statements end in the usual way until the old state is put back.
		const bool outer_line = in_lambda_line;
		in_lambda_line = false;
		expect(Token::INDENT, "Expected indented block");
		parse_indented(block);
		take(Token::DEDENT);
		in_lambda_line = outer_line;
		return block;
	}

	void parse_indented(Block &r_block) {
		while (!sees(Token::DEDENT) && !sees(Token::END)) {
			if (sees(Token::NEWLINE) || sees(Token::SEMICOLON)) {
				advance();
				continue;
			}
			// The bracket or comma that ended the last statement ends the block too, and is left
			// for the list around the lambda.
			if (lambda_blocks > 0 && at_statement_end()) {
				return;
			}
			parse_statement(r_block);
		}
	}

	ExpressionPtr parse_lambda() {
		Deeper deeper(*this);
		auto expression = std::make_unique<ExpressionNode>(ExpressionNode::LAMBDA, last_line);
		auto function = std::make_unique<FunctionNode>();
		function->line = last_line;
		if (sees(Token::NAME)) {
			function->name = take_name("lambda name");
		}
		parse_signature(*function);
		if (!sees(Token::COLON)) {
			fail("Expected \":\" after lambda declaration, found " + token.shown() + " instead.");
		}
		const bool outer_line = in_lambda_line;
		// The body is measured from zero, so that the lambda's depth doesn't include what was read
		// before it. The larger of both numbers is kept at the end.
		const int outer_deepest = std::exchange(deepest, 0);
		// Three forms follow: a body on the same line, a block outside brackets, and a block
		// between brackets. The question has to be asked while the colon is still the current
		// token.
		if (!tokens.line_ends_here()) {
			in_lambda_line = true;
			advance();
			function->block = parse_block();
		} else if (open_brackets == 0) {
			in_lambda_line = false;
			advance();
			function->block = parse_block();
		} else {
			const int outer_brackets = open_brackets;
			// Starts the count at zero, so a lambda inside this block is judged by the brackets of
			// its own statement and not by those around the block.
			open_brackets = 0;
			in_lambda_line = false;
			lambda_blocks++;
			// Has to come before the colon is left, because `advance` reads the next token, and
			// that one must already be a NEWLINE.
			tokens.open_block();
			advance();
			expect(Token::NEWLINE, "Expected end of line after \":\"");
			expect(Token::INDENT, "Expected indented block after lambda declaration");
			parse_indented(function->block);
			// The bracket is only looked at. It is taken later by the method that opened it, when
			// open_brackets has its old count back, so the count comes out even.
			const bool by_bracket = sees(Token::PAREN_CLOSE) || sees(Token::BRACKET_CLOSE) || sees(Token::BRACE_CLOSE);
			tokens.close_block(by_bracket);
			lambda_blocks--;
			open_brackets = outer_brackets;
			// A DEDENT taken here stays in `before`, where end_statement and parse_suffix see that
			// the block has closed.
			take(Token::DEDENT);
		}
		in_lambda_line = outer_line;
		// A lambda has no parts for `measure` to look at, so it is given its depth here: a body
		// whose deepest expression has depth 4 makes a lambda of depth 5.
		expression->depth = deepest + 1;
		deepest = std::max(deepest, outer_deepest);
		expression->lambda = std::move(function);
		return expression;
	}

	// Statements.

	void parse_statement(Block &r_block) {
		// Annotations inside a function are read past and leave nothing in the tree.
		while (sees(Token::ANNOTATION)) {
			advance();
			if (take(Token::PAREN_OPEN)) {
				parse_list(Token::PAREN_CLOSE, "annotation arguments");
			}
			skip_lines();
		}
		if (auto statement = parse_one_statement()) {
			r_block.push_back(std::move(statement));
		}
	}

	std::unique_ptr<StatementNode> parse_one_statement() {
		Deeper deeper(*this);
		// Notes the line before moving on, while the keyword is still the current token.
		auto made = [this](StatementNode::Kind p_kind) {
			auto statement = std::make_unique<StatementNode>(p_kind, token.line);
			advance();
			return statement;
		};
		switch (token.type) {
			case Token::PASS: {
				auto statement = made(StatementNode::PASS);
				end_statement("\"pass\"");
				return statement;
			}
			case Token::BREAKPOINT: {
				// `breakpoint` is accepted and does the same as `pass`.
				auto statement = made(StatementNode::PASS);
				end_statement("\"breakpoint\"");
				return statement;
			}
			case Token::BREAK: {
				auto statement = made(StatementNode::BREAK);
				end_statement("\"break\"");
				return statement;
			}
			case Token::CONTINUE: {
				auto statement = made(StatementNode::CONTINUE);
				end_statement("\"continue\"");
				return statement;
			}
			case Token::VAR: {
				auto statement = std::make_unique<StatementNode>(StatementNode::VARIABLE, token.line);
				// No end_statement here, because parse_variable has taken the end already;
				// parse_constant does the same.
				statement->variable = parse_variable(false);
				return statement;
			}
			case Token::CONST: {
				auto statement = std::make_unique<StatementNode>(StatementNode::CONSTANT, token.line);
				statement->variable = parse_constant();
				return statement;
			}
			case Token::RETURN: {
				auto statement = made(StatementNode::RETURN);
				if (!at_statement_end()) {
					statement->value = parse_expression();
				}
				end_statement("return statement");
				return statement;
			}
			case Token::ASSERT: {
				auto statement = made(StatementNode::ASSERT);
				expect(Token::PAREN_OPEN, "Expected \"(\" after \"assert\"");
				statement->value = parse_expression();
				// The message goes into `target`. A comma is allowed after it, and also after a
				// condition without one.
				if (take(Token::COMMA) && !sees(Token::PAREN_CLOSE)) {
					statement->target = parse_expression();
					take(Token::COMMA);
				}
				expect(Token::PAREN_CLOSE, "Expected \")\" after assert expression");
				end_statement("\"assert\"");
				return statement;
			}
			case Token::IF: return parse_if();
			case Token::WHILE: {
				// Statements with a block don't call end_statement, since the block has used up
				// its lines.
				auto statement = made(StatementNode::WHILE);
				statement->value = parse_expression();
				expect(Token::COLON, "Expected \":\" after \"while\" condition");
				statement->block = parse_block();
				return statement;
			}
			case Token::FOR: {
				auto statement = made(StatementNode::FOR);
				statement->variable.line = token.line;
				statement->variable.name = take_name("loop variable name after \"for\"");
				if (take(Token::COLON)) {
					statement->variable.type = parse_type();
				}
				expect(Token::IN, "Expected \"in\" after \"for\" variable name");
				statement->value = parse_expression();
				expect(Token::COLON, "Expected \":\" after \"for\" condition");
				statement->block = parse_block();
				return statement;
			}
			case Token::MATCH: return parse_match();
			case Token::FUNC:
			case Token::CLASS:
			case Token::ENUM:
			case Token::SIGNAL:
			case Token::STATIC:
			case Token::EXTENDS:
			case Token::CLASS_NAME:
			case Token::INDENT: fail("Unexpected " + token.shown() + " in function body.");
			default: return parse_expression_statement();
		}
	}

	std::unique_ptr<StatementNode> parse_if() {
		Deeper deeper(*this);
		auto statement = std::make_unique<StatementNode>(StatementNode::IF, token.line);
		advance();
		statement->value = parse_expression();
		expect(Token::COLON, "Expected \":\" after \"if\" condition");
		statement->block = parse_block();
		if (sees(Token::ELIF)) {
			// An `elif` becomes an `if` that stands alone in `otherwise`, so it needs no kind of
			// its own. Each further `elif` goes one call deeper and counts towards MAX_NESTING.
			statement->otherwise.push_back(parse_if());
		} else if (take(Token::ELSE)) {
			expect(Token::COLON, "Expected \":\" after \"else\"");
			statement->otherwise = parse_block();
		}
		return statement;
	}

	std::unique_ptr<StatementNode> parse_match() {
		auto statement = std::make_unique<StatementNode>(StatementNode::MATCH, token.line);
		advance();
		statement->value = parse_expression();
		expect(Token::COLON, "Expected \":\" after \"match\" expression");
		expect(Token::NEWLINE, "Expected a newline after \"match\" statement");
		expect(Token::INDENT, "Expected an indented block after \"match\" statement");
		while (!sees(Token::DEDENT) && !sees(Token::END)) {
			if (take(Token::NEWLINE)) {
				continue;
			}
			MatchBranch branch;
			do {
				// Patterns separated by commas may go on over several lines.
				take(Token::NEWLINE);
				branch.patterns.push_back(parse_pattern());
			} while (take(Token::COMMA));
			// `when` is a plain name and not a keyword. The pattern before it stops there, because
			// a name can't continue an expression.
			if (sees_word("when")) {
				advance();
				branch.guard = parse_expression();
			}
			expect(Token::COLON, "Expected \":\" after \"match\" patterns");
			branch.block = parse_block();
			statement->branches.push_back(std::move(branch));
		}
		take(Token::DEDENT);
		return statement;
	}

	std::unique_ptr<PatternNode> parse_pattern() {
		Deeper deeper(*this);
		auto pattern = std::make_unique<PatternNode>();
		pattern->line = token.line;
		if (take(Token::VAR)) {
			pattern->kind = PatternNode::BIND;
			pattern->name = take_name("bind name after \"var\"");
			return pattern;
		}
		if (sees_word("_")) {
			// `_` keeps the kind that a new PatternNode starts with.
			advance();
			return pattern;
		}
		if (take(Token::BRACKET_OPEN)) {
			pattern->kind = PatternNode::ARRAY;
			while (!sees(Token::BRACKET_CLOSE)) {
				// `..` has to come last: after it and perhaps a comma, only the closing bracket is
				// accepted.
				if (take(Token::DOT_DOT)) {
					pattern->open_ended = true;
					take(Token::COMMA);
					break;
				}
				pattern->parts.push_back(parse_pattern());
				if (!take(Token::COMMA)) {
					break;
				}
			}
			expect(Token::BRACKET_CLOSE, "Expected \"]\" to close the array pattern");
			return pattern;
		}
		if (take(Token::BRACE_OPEN)) {
			pattern->kind = PatternNode::DICTIONARY;
			while (!sees(Token::BRACE_CLOSE)) {
				if (take(Token::DOT_DOT)) {
					pattern->open_ended = true;
					take(Token::COMMA);
					break;
				}
				pattern->keys.push_back(parse_expression());
				// A key without a colon gets a null part, so that `keys` and `parts` stay in step:
				// `{"a", "b": 1}` has two keys, and its parts are null and the pattern 1.
				pattern->parts.push_back(take(Token::COLON) ? parse_pattern() : nullptr);
				if (!take(Token::COMMA)) {
					break;
				}
			}
			expect(Token::BRACE_CLOSE, "Expected \"}\" to close the dictionary pattern");
			return pattern;
		}
		pattern->kind = PatternNode::VALUE;
		pattern->value = parse_expression();
		return pattern;
	}

	std::unique_ptr<StatementNode> parse_expression_statement() {
		const int line = token.line;
		// Whether this is an assignment shows only after the left side, so that side is read as an
		// expression first.
		ExpressionPtr expression = parse_expression();
		for (const AssignRule &rule : ASSIGN_RULES) {
			if (!sees(rule.token)) {
				continue;
			}
			const ExpressionNode::Kind kind = expression->kind;
			// parse_prefix has turned words such as `PI` into literals, so an attempt to assign to
			// them fails here.
			if (kind != ExpressionNode::NAME && kind != ExpressionNode::MEMBER && kind != ExpressionNode::INDEX) {
				fail("Only identifier, attribute access, and subscription access can be used as assignment target.");
			}
			advance();
			auto statement = std::make_unique<StatementNode>(StatementNode::ASSIGN, line);
			statement->target = std::move(expression);
			statement->op = rule.op;
			// An assignment isn't an expression: `a = b = c` stops at the second `=` and fails in
			// end_statement.
			statement->value = parse_expression();
			end_statement("assignment");
			return statement;
		}
		auto statement = std::make_unique<StatementNode>(StatementNode::EXPRESSION, line);
		statement->value = std::move(expression);
		end_statement("expression");
		return statement;
	}

	// Expressions.

	ExpressionPtr made(ExpressionNode::Kind p_kind, ExpressionPtr p_first = nullptr, ExpressionPtr p_second = nullptr) {
		// Takes the line before the part is moved away. A node with a first part gets that part's
		// line, and one without gets the line of the token just taken.
		auto expression = std::make_unique<ExpressionNode>(p_kind, p_first ? p_first->line : last_line);
		if (p_first) {
			expression->parts.push_back(std::move(p_first));
		}
		if (p_second) {
			expression->parts.push_back(std::move(p_second));
		}
		return expression;
	}

	/// The deepest expression since the function or lambda began.
	int deepest = 0;

	/// A long chain such as `a.b.c` makes as deep a tree as brackets do.
	void measure(ExpressionNode &r_expression) {
		// The parts have been measured already, so looking one level down is enough.
		for (const ExpressionPtr &part : r_expression.parts) {
			r_expression.depth = std::max(r_expression.depth, part->depth + 1);
		}
		deepest = std::max(deepest, r_expression.depth);
		if (r_expression.depth > MAX_DEPTH) {
			fail("This expression is too long.");
		}
	}

	// Reads an operand and goes on as long as an operator binds tighter than p_above. In `1 + 2 *
	// 3` the right side of `+` is read with SUM, so the tighter `*` joins it, and the result is 7.
	// In `1 - 2 - 3` the second `-` is no tighter than SUM and stays for the outer loop, which
	// makes (1 - 2) - 3, or -4.
	ExpressionPtr parse_expression(int p_above = LOOSEST) {
		Deeper deeper(*this);
		ExpressionPtr left = parse_prefix();
		measure(*left);
		while (ExpressionPtr longer = parse_suffix(left, p_above)) {
			left = std::move(longer);
			measure(*left);
		}
		return left;
	}

	/// Takes one operator or suffix that binds tighter than `p_above`, with what belongs to it; else null.
	ExpressionPtr parse_suffix(ExpressionPtr &r_left, int p_above) {
		if (before == Token::DEDENT) {
			return nullptr; // A lambda's block ended here, and the next line is another statement.
		}
		switch (token.type) {
			// Dots, subscripts and calls don't ask p_above, because nothing binds tighter: in
			// `-a.b` the sign applies to the member.
			case Token::DOT: {
				advance();
				auto member = made(ExpressionNode::MEMBER, std::move(r_left));
				member->line = last_line;
				member->name = take_name("identifier after \".\"", true);
				return member;
			}
			case Token::BRACKET_OPEN: {
				advance();
				auto index = made(ExpressionNode::INDEX, std::move(r_left));
				index->line = last_line;
				index->parts.push_back(parse_expression());
				expect(Token::BRACKET_CLOSE, "Expected \"]\" after subscription index");
				return index;
			}
			case Token::PAREN_OPEN: {
				advance();
				auto call = made(ExpressionNode::CALL, std::move(r_left));
				// The line is that of the bracket and not of what is called. The called expression
				// is the first part, and the arguments follow it in order.
				call->line = last_line;
				for (ExpressionPtr &argument : parse_list(Token::PAREN_CLOSE, "call arguments")) {
					call->parts.push_back(std::move(argument));
				}
				return call;
			}
			case Token::IS: {
				// r_left is moved only after this test has passed, as in the cases below; when
				// null is returned, the caller goes on using it.
				if (p_above >= TYPE_TEST) {
					return nullptr;
				}
				advance();
				auto test = made(ExpressionNode::TYPE_TEST, std::move(r_left));
				// `is not` is read as one test with a flag, so the type after it is an ordinary
				// one.
				test->negated = take(Token::NOT);
				test->type = parse_type();
				return test;
			}
			case Token::AS: {
				if (p_above >= CAST) {
					return nullptr;
				}
				advance();
				auto cast = made(ExpressionNode::CAST, std::move(r_left));
				cast->type = parse_type();
				return cast;
			}
			case Token::IF: {
				if (p_above >= TERNARY) {
					return nullptr;
				}
				advance();
				// The value before `if` was read first but is stored second: the parts are the
				// condition, the value if it holds, and the value if not.
				ExpressionPtr condition = parse_expression(TERNARY);
				expect(Token::ELSE, "Expected \"else\" after ternary operator condition");
				auto choice = made(ExpressionNode::TERNARY, std::move(condition), std::move(r_left));
				// CAST is one step looser than TERNARY, so another ternary may follow: `a if b
				// else c if d else e` means `a if b else (c if d else e)`.
				choice->parts.push_back(parse_expression(CAST));
				return choice;
			}
			case Token::OR:
			case Token::AND: {
				const bool is_or = sees(Token::OR);
				const int precedence = is_or ? LOGIC_OR : LOGIC_AND;
				if (p_above >= precedence) {
					return nullptr;
				}
				advance();
				ExpressionPtr right = parse_expression(precedence);
				return made(is_or ? ExpressionNode::OR : ExpressionNode::AND, std::move(r_left), std::move(right));
			}
			case Token::NOT: {
				if (p_above >= CONTENT_TEST) {
					return nullptr;
				}
				advance();
				// After an operand, `not` can only begin `not in`; the one before an operand is
				// read by parse_prefix.
				expect(Token::IN, "Expected \"in\" after \"not\" in content-test operator");
				ExpressionPtr right = parse_expression(CONTENT_TEST);
				return made(ExpressionNode::NOT_IN, std::move(r_left), std::move(right));
			}
			default: break;
		}
		for (const BinaryRule &rule : BINARY_RULES) {
			if (!sees(rule.token)) {
				continue;
			}
			if (p_above >= rule.precedence) {
				return nullptr;
			}
			advance();
			const int line = last_line;
			// With the operator's own precedence as the limit, equal operators group from the
			// left, powers included: `2 ** 3 ** 2` is (2 ** 3) ** 2, which is 64.
			ExpressionPtr right = parse_expression(rule.precedence);
			ExpressionPtr expression = made(ExpressionNode::BINARY, std::move(r_left), std::move(right));
			// An expression may run over several lines, and the operator's line is kept in place
			// of the left operand's.
			expression->line = line;
			expression->op = rule.op;
			return expression;
		}
		return nullptr;
	}

	// The operand takes in whatever binds tighter than the sign: `-2 ** 2` is -(2 ** 2), which is
	// -4.
	ExpressionPtr parse_unary(Variant::Operator p_op, int p_precedence) {
		advance();
		const int line = last_line;
		ExpressionPtr expression = made(ExpressionNode::UNARY, parse_expression(p_precedence));
		expression->line = line;
		expression->op = p_op;
		return expression;
	}

	ExpressionPtr parse_prefix() {
		switch (token.type) {
			case Token::MINUS: return parse_unary(Variant::OP_NEGATE, SIGN);
			case Token::PLUS: return parse_unary(Variant::OP_POSITIVE, SIGN);
			case Token::TILDE: return parse_unary(Variant::OP_BIT_NEGATE, BIT_NOT);
			// LOGIC_NOT is looser than CONTENT_TEST, so `not a in b` negates the whole test.
			case Token::NOT:
			case Token::BANG: return parse_unary(Variant::OP_NOT, LOGIC_NOT);
			case Token::AWAIT: {
				advance();
				// Suffixes still go into the operand, so `await a.b()` waits on the call's result,
				// while `await a is T` tests what came back.
				return made(ExpressionNode::AWAIT, parse_expression(AWAIT));
			}
			case Token::FUNC: advance(); return parse_lambda();
			case Token::SELF: advance(); return made(ExpressionNode::SELF);
			case Token::NODE:
			case Token::LITERAL: {
				const auto kind = sees(Token::NODE) ? ExpressionNode::NODE : ExpressionNode::LITERAL;
				const Variant value = token.value;
				advance();
				ExpressionPtr expression = made(kind);
				expression->value = value;
				return expression;
			}
			case Token::PRELOAD: {
				advance();
				ExpressionPtr expression = made(ExpressionNode::PRELOAD);
				expect(Token::PAREN_OPEN, "Expected \"(\" after \"preload\"");
				if (!sees(Token::LITERAL)) {
					fail("Preloaded path must be a constant string.");
				}
				expression->value = token.value;
				advance();
				take(Token::COMMA);
				expect(Token::PAREN_CLOSE, "Expected \")\" after preload path");
				return expression;
			}
			case Token::SUPER: {
				advance();
				ExpressionPtr expression = made(ExpressionNode::SUPER);
				if (take(Token::DOT)) {
					expression->name = take_name("function name after \"super.\"");
				}
				// The bracket is looked at and not taken: parse_suffix finds it next and makes a
				// CALL with this node as its first part. In a plain `super(...)` the name stays
				// empty.
				if (!sees(Token::PAREN_OPEN)) {
					fail("Expected \"(\" after \"super\", found " + token.shown() + " instead.");
				}
				return expression;
			}
			case Token::PAREN_OPEN: {
				advance();
				ExpressionPtr inner = parse_expression();
				expect(Token::PAREN_CLOSE, "Expected closing \")\" after grouping expression");
				// The brackets leave no node of their own, as the shape of the tree already holds
				// the grouping.
				return inner;
			}
			case Token::BRACKET_OPEN: {
				advance();
				ExpressionPtr list = made(ExpressionNode::ARRAY);
				list->parts = parse_list(Token::BRACKET_CLOSE, "array elements");
				return list;
			}
			case Token::BRACE_OPEN: return parse_dictionary();
			case Token::NAME:
			case Token::MATCH: {
				const StringName name = token.name;
				advance();
				ExpressionPtr expression = made(ExpressionNode::NAME);
				expression->name = name;
				// Words such as `true` and `PI` arrive as names and become literals here, before
				// anything looks them up. A name after a dot doesn't come this way, so `a.PI`
				// stays a member.
				if (const Variant *value = named_value(name)) {
					expression->kind = ExpressionNode::LITERAL;
					expression->value = *value;
				}
				return expression;
			}
			default: fail("Expected expression, found " + token.shown() + " instead.");
		}
	}

	// The caller has taken the opening bracket, and the closing one is taken here. An empty list
	// and a comma after the last entry are both fine.
	std::vector<ExpressionPtr> parse_list(Token p_end, const char *p_what) {
		std::vector<ExpressionPtr> list;
		while (!sees(p_end)) {
			list.push_back(parse_expression());
			if (!take(Token::COMMA)) {
				break;
			}
		}
		if (!sees(p_end)) {
			fail("Expected closing " + String(p_end == Token::PAREN_CLOSE ? "\")\"" : "\"]\"") + " after " + p_what +
					", found " + token.shown() + " instead.");
		}
		advance();
		return list;
	}

	/// `{"key": value}` or `{key = value}`.
	ExpressionPtr parse_dictionary() {
		advance();
		ExpressionPtr table = made(ExpressionNode::DICTIONARY);
		while (!sees(Token::BRACE_CLOSE)) {
			ExpressionPtr key = parse_expression();
			if (take(Token::ASSIGN)) {
				// In `{a = 1}` the key is the text "a" and not the value of a variable `a`, so the
				// name is turned into a String literal.
				if (key->kind != ExpressionNode::NAME) {
					fail("Expected identifier as LUA-style dictionary key.");
				}
				key->kind = ExpressionNode::LITERAL;
				key->value = String(key->name);
			} else {
				expect(Token::COLON, "Expected \":\" after dictionary key");
			}
			// Keys and values alternate in `parts`, so two entries make four parts.
			table->parts.push_back(std::move(key));
			table->parts.push_back(parse_expression());
			if (!take(Token::COMMA)) {
				break;
			}
		}
		expect(Token::BRACE_CLOSE, "Expected closing \"}\" after dictionary elements");
		return table;
	}
};

} // namespace

// The caller owns the tree. The first error leaves as a SyntaxError with a line and a text, and no
// part of the tree is returned.
std::unique_ptr<ClassNode> parse_script(const String &p_text) { return Parser(p_text).parse(); }

} // namespace engine::script
