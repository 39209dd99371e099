// The data kinds that work on directions and places: sums with them, their parts, and random ones.
#pragma once

#include "kinds/kind.h"

// Does one sum with two vectors, flat or in space, and keeps the answer.
class SCVectorAction : public SCMachineAction {
	SC_KIND(SCVectorAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	enum Operation : int {
		ADD,
		SUBTRACT,
		SCALE,
		NORMALIZED,
		LENGTH,
		DISTANCE_TO,
		ANGLE_TO,
		DIRECTION_TO,
		MULTIPLY,
		DIVIDE,
		MIN,
		MAX,
		DOT,
		CROSS,
		LERP,
		MOVE_TOWARD,
		LIMIT_LENGTH,
		PROJECT,
		REFLECT,
		NEGATE,
		ROTATED,
		SIGNED_ANGLE_TO,
	};
	using Operations = std::initializer_list<Operation>;
	static constexpr Operations ONE_VALUE = {SCALE, NORMALIZED, LENGTH, NEGATE, LIMIT_LENGTH, ROTATED};
	static constexpr Operations WITH_AMOUNT = {SCALE, LERP, MOVE_TOWARD, LIMIT_LENGTH, ROTATED};
	static constexpr Operations PER_SECOND = {LERP, MOVE_TOWARD, ROTATED};
	static bool is_among(Operations operations, int64_t operation) {
		return std::find(operations.begin(), operations.end(), operation) != operations.end();
	}

	Operation operation = ADD;
	Variant first = Vector3();
	StringName first_variable;
	Variant second = Vector3();
	StringName second_variable;
	NodePath first_node;
	NodePath second_node;
	double amount = 1;
	StringName amount_variable;
	StringName store_in;
	bool per_second = false;

	static TypedArray<int64_t> one_value() { return list_of_choices(ONE_VALUE); }
	static TypedArray<int64_t> with_amount() { return list_of_choices(WITH_AMOUNT); }
	static TypedArray<int64_t> per_second_operations() { return list_of_choices(PER_SECOND); }

	String _summary() const override;

	void _warn_no_store(SCMachineBase *m, int index);
	void _warn_no_node(SCMachineBase *m, int index, const String &setting);
	void _warn_no_place(SCMachineBase *m, int index, Node *node, const String &setting);

private:
	bool takes_second() const { return !is_among(ONE_VALUE, operation); }
};

// Takes a vector apart into numbers.
class SCGetVectorComponentsAction : public SCMachineAction {
	SC_KIND(SCGetVectorComponentsAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	Variant vector = Vector3();
	NodePath from_node;
	StringName store_x_in;
	StringName store_y_in;
	StringName store_z_in;

	String _summary() const override;
	PackedStringArray _variables_written() const override;

	void _warn_no_node(SCMachineBase *m, int index);
	void _warn_no_place(SCMachineBase *m, int index, Node *node);
};

// Changes some parts of a vector variable and leaves the others.
class SCSetVectorComponentsAction : public SCMachineAction {
	SC_KIND(SCSetVectorComponentsAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	static constexpr int X = 1;
	static constexpr int Y = 2;
	static constexpr int Z = 4;

	StringName variable_name;
	int parts = X | Y | Z;
	double x = 0;
	double y = 0;
	double z = 0;

	String _summary() const override;
	PackedStringArray _variables_written() const override;

	void _warn_nothing_picked(SCMachineBase *m, int index);
	void _warn_not_a_vector(SCMachineBase *m, int index, const Variant &now);

private:
	bool sets_z() const { return (parts & Z) && !shown_on_2d(this); }
};

// Puts a random direction, or a random place around a centre, into a variable.
class SCRandomVectorAction : public SCMachineAction {
	SC_KIND(SCRandomVectorAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Shape : int { DIRECTION, IN_BOX, IN_CIRCLE };

	Shape shape = DIRECTION;
	double length = 1;
	Variant center = Vector3();
	NodePath center_node;
	Variant size = Vector3(10, 0, 10);
	double radius = 5;
	bool on_ground = true;
	StringName store_in;

	String _summary() const override;

	void _warn_no_store(SCMachineBase *m, int index);
	void _warn_not_a_vector(SCMachineBase *m, int index, const Variant &now);
	void _warn_no_center(SCMachineBase *m, int index);
	void _warn_center_no_place(SCMachineBase *m, int index, Node *around);
	/// For scripts: a random answer by these settings, around any middle.
	Vector2 random_in_2d(const Variant &middle);
	Vector3 random_in_3d(const Variant &middle);
};
