// The Show Choices kind: a button for each answer that the player can give.
#pragma once

#include "kinds/kind.h"

class SCShowChoicesAction : public SCMachineAction {
	SC_KIND(SCShowChoicesAction, SCMachineAction, .uses_run_mode = false, .passed_over = true)

public:
	/// What _warn_choices has words for.
	enum Problem : int { NO_BOX, NO_ANSWERS, NOT_A_LIST, LAYS_NOTHING_OUT };

	NodePath box_path;
	TypedArray<String> choices;
	TypedArray<StringName> events;
	StringName list_variable;
	StringName any_answer_event;
	StringName store_choice_in;
	StringName store_words_in;
	bool clear_the_box = true;
	String row_button;
	StringName row_button_event;

	String _summary() const override;
	PackedStringArray _events_sent() const override;
	void _warn_choices(SCMachineBase *m, int index, int which, const Variant &held);
};
