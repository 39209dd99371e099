// The easing kinds: a variable that moves to a value over time instead of jumping to it.
#pragma once

#include "kinds/kind.h"

#include <godot_cpp/classes/curve.hpp>

// Moves a variable along one of the engine's ready-made tween curves.
class SCEaseVariableAction : public SCMachineAction {
	SC_KIND(SCEaseVariableAction, SCMachineAction, .takes_time = true, .uses_run_mode = false,
			.works_after_finishing = When::NEVER)

public:
	StringName variable_name;
	Variant to = 1.0;
	StringName to_variable;
	double seconds = 1.0;
	int64_t curve = 0;
	int64_t easing = 0;

	/// The engine's transition and ease types, in the order of the choices of curve and easing.
	static TypedArray<int64_t> transitions();
	static TypedArray<int64_t> easings();
	/// How much of the way is behind after this share of the time.
	double _shaped(double along) const;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	PackedStringArray _variables_written() const override;

	void _warn_no_variable(SCMachineBase *m, int index);
};

// Moves a variable along a curve that the game maker draws.
class SCEaseAlongCurveAction : public SCMachineAction {
	SC_KIND(SCEaseAlongCurveAction, SCMachineAction, .takes_time = true, .uses_run_mode = false,
			.works_after_finishing = When::NEVER)

public:
	StringName variable_name;
	Variant to = 1.0;
	double seconds = 1.0;
	Ref<Curve> curve = slow_at_both_ends();

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	PackedStringArray _variables_written() const override;

	void _warn_no_variable(SCMachineBase *m, int index);
	void _warn_no_curve(SCMachineBase *m, int index);

private:
	static Ref<Curve> slow_at_both_ends();
};
