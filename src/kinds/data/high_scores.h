// The High Score Table kind: keeps the best scores of a game, on the disk too.
#pragma once

#include "kinds/kind.h"

// Keeps the best scores in a variable and writes them out.
class SCHighScoreTableAction : public SCMachineAction {
	SC_KIND(SCHighScoreTableAction, SCMachineAction, .uses_run_mode = false, .finishes_as_it_starts = When::ALWAYS)

public:
	enum Operation : int { ENTER, WOULD_ENTER, WRITE_OUT, CLEAR };
	enum Best : int { LARGEST, SMALLEST };

	StringName table_variable = "scores";
	Operation operation = ENTER;
	String player_name;
	double score = 0;
	int64_t keep = 10;
	Best best_is = LARGEST;
	StringName store_place_in;
	StringName made_it_event;
	StringName missed_event;
	String line = "{place}.  {name}   {score}";
	String when_empty = "No scores yet";
	StringName store_text_in;

	String _summary() const override;

	void _warn_no_text_store(SCMachineBase *m, int action_index);
};
