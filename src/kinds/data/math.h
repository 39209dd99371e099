// The data kinds: arithmetic on the machine's variables.
#pragma once

#include "kinds/kind.h"

// Does one step of arithmetic on two numbers and keeps the answer.
class SCMathAction : public SCMachineAction {
	SC_KIND(SCMathAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Operation : int {
		ADD,
		SUBTRACT,
		MULTIPLY,
		DIVIDE,
		MIN,
		MAX,
		POW,
		ABS,
		ROUND,
		FLOOR,
		CEIL,
		MODULO,
		SQRT,
		SIGN,
		LERP,
		MOVE_TOWARD,
		WRAP,
		ANGLE_DIFFERENCE,
		SINE,
		COSINE,
		TANGENT,
		ANGLE_OF_DIRECTION,
	};

	Operation operation = ADD;
	double first = 0;
	StringName first_variable;
	double second = 1;
	StringName second_variable;
	double amount = 0.5;
	StringName store_in;
	bool per_second = false;

	/// The operations that need no second number.
	static TypedArray<int64_t> one_number();
	static TypedArray<int64_t> per_second_operations();

	String _summary() const override;
	/// The answer to a division by nothing, and a word about it.
	double _by_zero(SCMachineBase *m, double a);
	void _warn_nowhere_to_store(SCMachineBase *m, int index);

private:
	bool takes_second() const;
	bool may_work_per_second() const;
};
