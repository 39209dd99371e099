// What High Score Table does while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/data/high_scores.h"

#include <algorithm>

namespace {

struct HighScoreTable final : SCNativeAction {
	using enum SCHighScoreTableAction::Operation;
	using enum SCHighScoreTableAction::Best;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const StringName variable = SC_SETTING(action, table_variable);
		const int64_t operation = SC_SETTING(action, operation);
		StringName event;
		switch (operation) {
			case ENTER:
			case WOULD_ENTER: event = take_score(machine, action, variable, operation == ENTER); break;
			case WRITE_OUT: write_out(machine, action, index, scores_in(machine, variable)); break;
			case CLEAR: machine->set_value(variable, Array()); break;
			default: break;
		}
		machine->finish(index);
		machine->send_event(event);
	}

private:
	/// The entries of the table, each of its own; what isn't one is left out.
	static Array scores_in(SCMachineBase *machine, const StringName &variable) {
		Array scores;
		const Variant held = machine->get_value(variable, Variant());
		if (held.get_type() != Variant::ARRAY) {
			return scores;
		}
		const Array list = held;
		for (int64_t i = 0; i < list.size(); i++) {
			const Dictionary entry = list[i].get_type() == Variant::DICTIONARY ? Dictionary(list[i]) : Dictionary();
			if (entry.has("name") && entry.has("score")) {
				scores.push_back(new_entry(entry["name"].stringify(), entry["score"]));
			}
		}
		return scores;
	}

	static Dictionary new_entry(const String &name, const Variant &score) {
		Dictionary entry;
		entry["name"] = name;
		entry["score"] = score;
		return entry;
	}

	/// Finds the score's place and, when it is to go in, puts it there. Gives the event that tells how it went.
	static StringName take_score(SCMachineBase *machine, Object *action, const StringName &variable, bool goes_in) {
		const int64_t keep = std::max<int64_t>((int64_t)SC_SETTING(action, keep), 1);
		const double score = SC_SETTING(action, score);
		const bool largest_first = (int64_t)SC_SETTING(action, best_is) == LARGEST;
		Array scores = scores_in(machine, variable);
		// Behind all that are as good: who was there first stays in front.
		int64_t place = 0;
		while (place < scores.size()) {
			const double other = as_number(Dictionary(scores[place])["score"]);
			if (largest_first ? other < score : other > score) {
				break;
			}
			place++;
		}

		const bool makes_it = place < keep;
		const StringName event = makes_it ? SC_SETTING(action, made_it_event) : SC_SETTING(action, missed_event);
		const StringName store_in = SC_SETTING(action, store_place_in);
		if (goes_in) {
			if (makes_it) {
				scores.insert(place, new_entry(SC_SETTING(action, player_name), int_if_whole(score)));
			}
			scores.resize(std::min(scores.size(), keep));
			machine->set_value(variable, scores);
		}
		store(machine, store_in, makes_it ? place + 1 : 0);
		return event;
	}

	static void write_out(SCMachineBase *machine, Object *action, int index, const Array &scores) {
		const StringName store_in = SC_SETTING(action, store_text_in);
		if (store_in.is_empty()) {
			action->call(SC_NAME("_warn_no_text_store"), machine, index);
			return;
		}
		const String line = SC_SETTING(action, line);
		const String when_empty = SC_SETTING(action, when_empty);
		PackedStringArray lines;
		for (int64_t i = 0; i < scores.size(); i++) {
			const Dictionary entry = scores[i];
			Dictionary shown;
			shown["place"] = i + 1;
			shown["score"] = format_number(as_number(entry["score"]));
			// Last of all, since a player can be called {score}.
			shown["name"] = entry["name"];
			lines.push_back(line.format(shown));
		}
		machine->set_value(store_in, scores.is_empty() ? when_empty : String("\n").join(lines));
	}
};

} // namespace

SC_NATIVES(high_scores) { register_native_action<HighScoreTable>("high_score_table"); }
