// The data kinds that work with text: pieces of it, variables put into it, numbers read from it, times written as it.
#pragma once

#include "kinds/kind.h"

// Takes a text apart, changes it, or finds something in it.
class SCStringAction : public SCMachineAction {
	SC_KIND(SCStringAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Operation : int {
		LENGTH,
		LEFT,
		RIGHT,
		SUBSTR,
		REPLACE,
		SPLIT,
		JOIN,
		TO_UPPER,
		TO_LOWER,
		STRIP_EDGES,
		FIND,
	};

	String string;
	Operation operation = TO_UPPER;
	StringName array_variable;
	int64_t length = 3;
	int64_t from = 0;
	String what;
	String for_what;
	bool ignore_case = false;
	String delimiter = ",";
	bool allow_empty = true;
	StringName store_in;
	StringName not_found_event;

	String _summary() const override;
	void _warn_no_answer_store(SCMachineBase *m, int index);
	void _warn_join_no_list(SCMachineBase *m, int index, const Variant &held);
	void _warn_nothing_to_look_for(SCMachineBase *m, int index);
};

// Puts the values of variables into a text.
class SCFormatStringAction : public SCMachineAction {
	SC_KIND(SCFormatStringAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	String text = "Score: {score}";
	StringName store_in = "text";

	String _summary() const override;
	void _warn_no_store(SCMachineBase *m, int index);
};

// Reads the first number that a text holds.
class SCStringToNumberAction : public SCMachineAction {
	SC_KIND(SCStringToNumberAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	String text;
	StringName store_in = "number";
	StringName not_a_number_event;

	String _summary() const override;
	void _warn_no_number_store(SCMachineBase *m, int index);
	void _warn_store_not_a_number(SCMachineBase *m, int index, const Variant &now);
	void _warn_no_number(SCMachineBase *m, int index);
};

// Writes seconds as a clock shows them.
class SCFormatTimeAction : public SCMachineAction {
	SC_KIND(SCFormatTimeAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING,
			.every_frame_at_first = true)

public:
	enum Style : int {
		MINUTES_SECONDS,
		MINUTES_TENTHS,
		MINUTES_HUNDREDTHS,
		SECONDS_TENTHS,
		SECONDS_HUNDREDTHS,
		HOURS_MINUTES_SECONDS,
	};

	StringName seconds_variable = "time";
	Style style = MINUTES_TENTHS;
	bool with_sign = false;
	StringName store_in = "clock";

	/// The time as the clock shows it; p_signed puts a plus before what isn't negative.
	static String written(double p_seconds, Style p_how, bool p_signed);

	String _summary() const override;
	void _warn_no_store(SCMachineBase *m, int index);
	void _warn_not_a_number(SCMachineBase *m, int index);
};

VARIANT_ENUM_CAST(SCFormatTimeAction::Style);
