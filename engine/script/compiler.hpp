// Turns the tree of one function into instructions.
//
// Every expression becomes an operand: a constant, a class, or an address where its value will lie. What can be worked
// out beforehand is, so names of enums and constants cost nothing at run time. Locals and passing values share the
// slots of a call like a stack; those that may keep an object alive are cleared when their statement ends.
#pragma once

#include "script/program.hpp"

namespace engine::script {

struct Operand {
	enum Kind {
		VALUE, // lies at the address
		CONST, // value
		CLASS, // a script class of the same file, kept by its id so that a script doesn't keep itself alive
		TYPE, // a built-in type named before a dot
	};
	Kind kind = VALUE;
	int address = 0;
	Variant value;
	ClassCode *code = nullptr;
	ValueType type;
	/// The type is sure enough to run by, but the language doesn't let a variable take it over with `:=`.
	bool is_guess = false;

	bool can_be_anything() const { return !type.known || is_guess; }
};

class FunctionCompiler {
public:
	FunctionCompiler(ClassCode &p_in, Function &r_out, FunctionCompiler *p_around = nullptr) :
			in(p_in), out(r_out), around(p_around) {}

	/// The whole function: defaults of its parameters, then its block.
	void compile(const FunctionNode &p_source);
	/// One step of setting up an object: gives a variable its first value.
	void set_variable(const VariableNode &p_source, int p_address, const ValueType &p_type);
	void set_static(const VariableNode &p_source, const std::shared_ptr<StaticVariable> &p_variable);
	void finish();

	/// Only what can be worked out now; arrays and dictionaries become constants too.
	Variant constant_value(const ExpressionNode &p_source, const ValueType &p_wanted, const String &p_what);
	ValueType type_of(const ExpressionNode &p_source) { return expression(p_source).type; }
	void add_constant_name(const StringName &p_name, const Variant &p_value);

private:
	struct Local {
		StringName name;
		Operand place;
	};
	struct Loop {
		std::vector<int> breaks, continues;
	};
	/// Something that can be assigned to, with what holds it: `a.b[c].d`.
	struct Target {
		enum Kind { VALUE, VARIABLE, NAMED, INDEXED };
		Kind kind = VALUE;
		const ExpressionNode *node = nullptr;
		std::unique_ptr<Target> inside;
		Operand container;
		int key = 0;
		Operand place;
	};

	ClassCode &in;
	Function &out;
	FunctionCompiler *around;
	bool constants_only = false;
	int line = 0;
	int next_slot = 1;
	bool temporaries_keep = false;
	std::vector<Local> locals;
	std::vector<Local> captured;
	std::vector<int> captured_from;
	std::vector<Loop> loops;

	[[noreturn]] void fail(const String &p_text) const { throw SyntaxError{line, p_text}; }

	// Emitting.
	int emit(Op p_op, int p_a = 0, int p_b = 0, int p_c = 0, int p_d = 0, int p_n = 0);
	int here() const { return (int)out.code.size(); }
	void land(int p_jump) { out.code[p_jump].a = here(); }
	int new_slot(const ValueType &p_type);
	Operand temporary(const ValueType &p_type);
	int address_of(const Operand &p_operand);
	int constant(const Variant &p_value);
	int name_index(const StringName &p_name);
	int type_index(const ValueType &p_type);
	int operand_list(const std::vector<Operand> &p_operands);
	void end_statement(int p_first_slot);

	// Names (names.cpp).
	const Local *find_local(const StringName &p_name);
	Operand known(const Variant &p_value);
	Operand named(const StringName &p_name);
	bool member_named(const StringName &p_name, Operand &r_found);
	bool global_named(const StringName &p_name, Operand &r_found);
	Operand shared_variable(const std::shared_ptr<StaticVariable> &p_variable);
	bool in_accessor_of(const StringName &p_setter, const StringName &p_getter) const;
	void need_self(const String &p_what);
	Operand self_operand();
	void need_declared(ClassCode &r_class) const;
	ClassCode *class_of(const Operand &p_operand) const;
	Operand member_of(const Operand &p_base, const StringName &p_name);
	Operand native_self_call(const StringName &p_method, const std::vector<Operand> &p_arguments);

	// Expressions.
	Operand expression(const ExpressionNode &p_node, const ValueType *p_wanted = nullptr);
	Operand array(const ExpressionNode &p_node, const ValueType *p_wanted);
	Operand dictionary(const ExpressionNode &p_node, const ValueType *p_wanted);
	Operand operation(Variant::Operator p_op, const Operand &p_left, const Operand &p_right, bool p_unary = false);
	Operand choice(const ExpressionNode &p_node, const ValueType *p_wanted);
	Operand both(const ExpressionNode &p_node);
	Operand index(const ExpressionNode &p_node);
	Operand lambda(const ExpressionNode &p_node);
	Operand call(const ExpressionNode &p_node);
	Operand call_by_name(const StringName &p_name, std::vector<Operand> &p_arguments);
	Operand call_member(const ExpressionNode &p_callee, const Operand &p_base, std::vector<Operand> &p_arguments);
	Operand call_super(const ExpressionNode &p_callee, std::vector<Operand> &p_arguments);
	Operand call_function(const Function &p_function, bool p_direct, std::vector<Operand> &p_arguments);
	Operand call_builtin(const BuiltinFunction &p_function, std::vector<Operand> &p_arguments);
	Operand construct_value(Variant::Type p_type, std::vector<Operand> &p_arguments);
	Operand emit_call(Op p_op, const ValueType &p_type, int p_b, int p_c, const std::vector<Operand> &p_arguments);
	void check_count(const StringName &p_name, size_t p_given, int p_least, int p_most) const;
	void check_argument(const StringName &p_name, int p_index, const Operand &p_given, const ValueType &p_type) const;

	// Statements.
	void block(const Block &p_block);
	void statement(const StatementNode &p_node);
	int condition(const ExpressionNode &p_node);
	void declare(const StringName &p_name, const Operand &p_place);
	void local_variable(const VariableNode &p_node);
	void first_value(int p_address, const ValueType &p_type);
	void put(int p_address, const ValueType &p_type, const Operand &p_value, const StringName &p_name);
	Target target(const ExpressionNode &p_node);
	Operand read(Target &r_target);
	void write(Target &r_target, const Operand &p_value);
	bool has_setter(const StringName &p_name);
	bool is_storage(const StringName &p_name, int p_address);
	void assign_name(const ExpressionNode &p_node, const Operand &p_value);
	void assign(const StatementNode &p_node);
	void loop_over(const StatementNode &p_node);
	void match(const StatementNode &p_node);
	void pattern(const PatternNode &p_pattern, const Operand &p_subject, std::vector<int> &r_misses);
	void collect_binds(const PatternNode &p_pattern);
};

/// The type that a class's text names. Throws SyntaxError.
ValueType resolve_type(ClassCode &p_in, const TypeNode &p_type);
/// A constant, enum or inner class seen from a class, with what it inherits and what stands around it; else null.
const Variant *find_constant(ClassCode &p_in, const StringName &p_name);
const Variant *find_own_constant(ClassCode &p_in, const StringName &p_name);
bool same_file(const ClassCode &p_a, const ClassCode &p_b);
/// What an operator gives for two types: unknown when that can't be said, and `r_valid` false when it can't work.
ValueType operator_type(Variant::Operator p_op, const ValueType &p_left, const ValueType &p_right, bool &r_valid);
String operator_name(Variant::Operator p_op);

} // namespace engine::script
