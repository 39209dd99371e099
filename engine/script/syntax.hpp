// The tree that a script's text is read into. It says what is written and knows nothing of what the words stand for.
#pragma once

#include "script/tokens.hpp"

#include <memory>

namespace engine::script {

struct FunctionNode;

/// A type as written: `int`, `Array[Node]`, `Dictionary[String, int]`, `Outer.Inner`. Empty words: none is written.
struct TypeNode {
	int line = 0;
	std::vector<StringName> words;
	std::vector<TypeNode> elements;

	bool given() const { return !words.empty(); }
};

struct ExpressionNode {
	enum Kind {
		LITERAL, // value
		NAME, // name
		SELF,
		SUPER, // name of the function; empty: the one that calls
		ARRAY, // parts
		DICTIONARY, // parts: key, value, key, value
		NODE, // value: path
		PRELOAD, // value: path
		MEMBER, // parts[0] . name
		INDEX, // parts[0] [ parts[1] ]
		CALL, // parts[0]: what is called; the arguments
		UNARY, // op, parts[0]
		BINARY, // op, parts[0], parts[1]
		AND,
		OR,
		TERNARY, // condition, if true, if false
		CAST, // parts[0] as type
		TYPE_TEST, // parts[0] is type; `negated`: is not
		NOT_IN,
		AWAIT, // parts[0]
		LAMBDA, // lambda
	};

	Kind kind;
	int line;
	StringName name;
	Variant value;
	Variant::Operator op = Variant::OP_MAX;
	bool negated = false;
	std::vector<std::unique_ptr<ExpressionNode>> parts;
	TypeNode type;
	std::unique_ptr<FunctionNode> lambda;
	/// Levels below and including this one; limited, as whoever walks the tree needs stack for each.
	int depth = 1;

	ExpressionNode(Kind p_kind, int p_line) : kind(p_kind), line(p_line) {}
};
using ExpressionPtr = std::unique_ptr<ExpressionNode>;

struct AnnotationNode {
	StringName name;
	int line = 0;
	std::vector<ExpressionPtr> arguments;
};

/// A variable, constant, parameter or local.
struct VariableNode {
	StringName name;
	int line = 0;
	TypeNode type;
	bool infers_type = false;
	bool is_static = false;
	ExpressionPtr value;
	std::vector<AnnotationNode> annotations;
	/// A setter or getter written in place, or the name of a function.
	std::unique_ptr<FunctionNode> setter, getter;
	StringName setter_name, getter_name;
};

struct PatternNode {
	enum Kind { VALUE, BIND, WILDCARD, ARRAY, DICTIONARY };
	Kind kind = WILDCARD;
	int line = 0;
	StringName name;
	ExpressionPtr value;
	/// Items of an array; the values of a dictionary, beside `keys`. A missing one stands for a key without a value.
	std::vector<std::unique_ptr<PatternNode>> parts;
	std::vector<ExpressionPtr> keys;
	bool open_ended = false;
};

struct StatementNode;
using Block = std::vector<std::unique_ptr<StatementNode>>;

struct MatchBranch {
	std::vector<std::unique_ptr<PatternNode>> patterns;
	ExpressionPtr guard;
	Block block;
};

struct StatementNode {
	enum Kind {
		EXPRESSION, // value
		ASSIGN, // target, value; `op` when it is one like `+=`
		VARIABLE,
		CONSTANT,
		IF, // value, block, otherwise
		WHILE, // value, block
		FOR, // variable in value, block
		MATCH, // value, branches
		RETURN, // value
		ASSERT, // value, target: the message
		BREAK,
		CONTINUE,
		PASS,
	};
	Kind kind;
	int line;
	ExpressionPtr value, target;
	Variant::Operator op = Variant::OP_MAX;
	VariableNode variable;
	Block block, otherwise;
	std::vector<MatchBranch> branches;

	StatementNode(Kind p_kind, int p_line) : kind(p_kind), line(p_line) {}
};

struct FunctionNode {
	StringName name;
	int line = 0;
	bool is_static = false;
	bool has_body = true;
	/// The last parameter takes all further arguments as an array.
	bool takes_rest = false;
	std::vector<VariableNode> parameters;
	TypeNode returns;
	Block block;
};

struct SignalNode {
	StringName name;
	int line = 0;
	std::vector<VariableNode> parameters;
};

struct EnumNode {
	struct Item {
		StringName name;
		int line;
		ExpressionPtr value;
	};
	StringName name; // empty: its values are constants of the class
	int line = 0;
	std::vector<Item> items;
};

struct ClassNode {
	StringName name;
	int line = 1;
	bool is_tool = false;
	bool is_abstract = false;
	/// What is extended: a script file, then words that lead to a class.
	String extends_path;
	std::vector<StringName> extends;
	int extends_line = 1;
	std::vector<VariableNode> variables;
	std::vector<VariableNode> constants;
	std::vector<EnumNode> enums;
	std::vector<SignalNode> signals;
	std::vector<std::unique_ptr<FunctionNode>> functions;
	std::vector<std::unique_ptr<ClassNode>> classes;
};

/// Throws SyntaxError.
std::unique_ptr<ClassNode> parse_script(const String &p_text);

} // namespace engine::script
