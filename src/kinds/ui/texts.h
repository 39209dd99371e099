// The kinds for words on the screen: Set Text and Get Text.
#pragma once

#include "kinds/kind.h"

// Puts words on a node that shows text, at once or a letter at a time.
class SCSetTextAction : public SCMachineAction {
	SC_KIND(SCSetTextAction, SCMachineAction, .every_frame_at_first = true)

public:
	/// What _warn_text has words for.
	enum Problem : int { SHOWS_ALL_AT_ONCE, NO_NODE, NO_WORDS, NO_VARIABLE };

	NodePath node_path;
	String text = "Score: {score}";
	StringName text_variable;
	double reveal_seconds = 0.0;
	StringName skip_input;

	String _summary() const override;
	bool _finishes_as_it_starts() const override;
	String _holds_its_state() const override;
	bool _needs_every_tick() const override;
	PackedStringArray _variables_to_watch() const override;
	void _warn_text(SCMachineBase *m, int index, int which);

private:
	bool may_reveal() const;
};

// Reads the words that a control shows.
class SCGetTextAction : public SCMachineAction {
	SC_KIND(SCGetTextAction, SCMachineAction, .finishes_as_it_starts = When::NOT_REPEATING)

public:
	/// What _warn_get_text has words for.
	enum Problem : int { NO_NODE, NO_WORDS, NO_STORE, NOT_FOR_TEXT };

	NodePath node_path;
	StringName store_in;

	String _summary() const override;
	void _warn_get_text(SCMachineBase *m, int index, int which, Node *node, const Variant &now);
};
