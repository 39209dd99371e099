// The High Score Table kind; see the header.
#include "kinds/data/high_scores.h"

void SCHighScoreTableAction::_bind_methods() {
	using K = SCHighScoreTableAction;
	about<K>("Keep a table of best scores in a variable, the way an arcade game shows its top ten, with each run's "
			 "name and score, best first. Two runs under the same name are two lines, as they are on any arcade table, "
			 "and only the best few are kept. Ask whether a score would make the table before asking for a name, put "
			 "it in, and write the table out as text for a label. Save Game keeps it between one play and the next. "
			 "Give it a slot of its own, and Load that one after each loaded game, which brings back an older table.");
	setting<&K::table_variable>("The variable holding the table. It is made for you if it does not exist yet.");
	setting<&K::operation>(choices<K::Operation>({{"ENTER", "Enter"}, {"WOULD_ENTER", "Would Enter"},
								   {"WRITE_OUT", "Write Out"}, {"CLEAR", "Clear"}}),
			"What to do with it.");
	setting<&K::player_name>("The name the score goes in under, as the player typed it.")
			.shown_for<&K::operation>({ENTER});
	setting<&K::score>("The score, for Enter and Would Enter.").shown_for<&K::operation>({ENTER, WOULD_ENTER});
	setting<&K::keep>(range("1,100,1,or_greater,hide_slider"),
			"How many places the table keeps. Ten is the usual top ten, and fewer than one keeps one.")
			.shown_for<&K::operation>({ENTER, WOULD_ENTER});
	setting<&K::best_is>(
			choices<K::Best>({{"LARGEST", "Largest"}, {"SMALLEST", "Smallest"}}), "Which way round is best.")
			.shown_for<&K::operation>({ENTER, WOULD_ENTER});
	setting<&K::store_place_in>(
			"The variable the place goes into, counting the best as 1. It is where the score went in, or would go. 0 "
			"when it does not make the table.")
			.shown_for<&K::operation>({ENTER, WOULD_ENTER});
	setting<&K::made_it_event>("Sent when the score makes the table. Empty sends nothing.")
			.shown_for<&K::operation>({ENTER, WOULD_ENTER});
	setting<&K::missed_event>("Sent when it does not. Empty sends nothing.")
			.shown_for<&K::operation>({ENTER, WOULD_ENTER});
	setting<&K::line>("How each line is written. {place}, {name} and {score} are filled in.")
			.shown_for<&K::operation>({WRITE_OUT});
	setting<&K::when_empty>("The text shown when the table is empty.").shown_for<&K::operation>({WRITE_OUT});
	setting<&K::store_text_in>("The variable the text goes into, for Write Out.").shown_for<&K::operation>({WRITE_OUT});

	ClassDB::bind_method(D_METHOD("_warn_no_text_store", "m", "action_index"), &K::_warn_no_text_store);
}

String SCHighScoreTableAction::_summary() const {
	switch (operation) {
		case ENTER: {
			const String under = player_name.is_empty() ? String("(no name)") : vformat("\"%s\"", player_name);
			return vformat("Put %s in %s under %s, keeping the best %d", number(score), table_variable, under, keep);
		}
		case WOULD_ENTER: return vformat("Would %s make %s's best %d?", number(score), table_variable, keep);
		case WRITE_OUT: return vformat("%s = %s written out", name_or_pick_one(store_text_in), table_variable);
		case CLEAR: return vformat("Empty %s", table_variable);
	}
	return String();
}

void SCHighScoreTableAction::_warn_no_text_store(SCMachineBase *m, int action_index) {
	complain(m, action_index,
			"Write Out has nowhere to put the text, so it was lost. Pick a variable under Store Text In.");
}
