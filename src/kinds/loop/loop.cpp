// The loop kinds; see the header.
#include "kinds/loop/loop.h"

// ---- For Each ----

void SCForEachAction::_bind_methods() {
	using K = SCForEachAction;
	about<K>(
			"Walk through a list one item at a time, such as every enemy in the room, every spawn point or every line "
			"of dialogue. Each time this state is reached it hands out the next item and sends the Next event. When "
			"the list runs out it sends Done instead. The usual shape is two states in a ring. This one has Next "
			"leading to the state that does the work, and that state's FINISHED leads back here. Done takes you out of "
			"the ring.");
	setting<&K::list_variable>(
			"The variable holding the list, as filled by the Array action. Nodes that have left the game since are "
			"skipped. Fill it in a state before the round: a list that is made anew each time lacks those that are "
			"done.");
	setting<&K::store_item_in>("The variable the current item is put into, for the next state to use.");
	setting<&K::store_index_in>("The variable the item's place in the list is put into. Empty stores nothing.");
	setting<&K::next_event>("Sent when there was another item. Point a transition at the state that does the work.");
	setting<&K::done_event>("Sent when the list has run out.");
	setting<&K::progress_variable>(
			"Where the count of how far through it is kept, so the walk survives leaving and coming back. Two For Each "
			"actions in one machine need different names here. When something can lead away before the end, set it to "
			"0 with Set Variable before the walk begins.");
	setting<&K::start_again_when_done>(
			"Start again from the first item once the list has run out. Off leaves it finished until you reset the "
			"count yourself.");
	ClassDB::bind_method(D_METHOD("_warn_for_each", "m", "index", "which", "held"), &K::_warn_for_each);
}

String SCForEachAction::_summary() const { return vformat("Next of %s into %s", list_variable, store_item_in); }

void SCForEachAction::_warn_for_each(SCMachineBase *m, int index, int which, const Variant &held) {
	if (which == NO_VARIABLE) {
		complain(m, index,
				"this machine has no variable called %s, so there was nothing to walk through and it sent %s. Pick the "
				"variable holding the list beside List Variable.",
				list_variable, done_event);
	} else {
		complain(m, index,
				"%s holds %s, which is not a list, so there was nothing to walk through and it sent %s. Fill it with "
				"the Array action, or make it an Array under Variables in its template.",
				list_variable, text_of(held), done_event);
	}
}

// ---- Repeat ----

void SCRepeatAction::_bind_methods() {
	using K = SCRepeatAction;
	about<K>(
			"Do something a set number of times, such as fire three shots, spawn five coins or flash the screen twice. "
			"Each time this state is reached it sends Again, until it has been reached the given number of times, and "
			"then sends Done. The usual shape is two states in a ring. This one has Again leading to the state that "
			"does the work, and that state's FINISHED leads back here.");
	setting<&K::times>(range("0,100,1,or_greater,hide_slider"), "How many times to go round.");
	setting<&K::times_variable>("Read the number of times from this variable instead.");
	setting<&K::again_event>("Sent while there are goes left.");
	setting<&K::done_event>("Sent once they are used up.");
	setting<&K::progress_variable>(
			"Where the count is kept, so it survives leaving and coming back. Two Repeat actions in one machine need "
			"different names here. When something can lead away before the end, set it to 0 with Set Variable before "
			"the loop begins.");
	setting<&K::start_again_when_done>("Start the count again once it is done, so the next visit repeats afresh.");
}

String SCRepeatAction::_summary() const {
	return times_variable.is_empty() ? vformat("Repeat %d times", times) : vformat("Repeat %s times", times_variable);
}

// ---- Sequence ----

void SCSequenceAction::_bind_methods() {
	using K = SCSequenceAction;
	about<K>("Send a different event each time this state is reached, working down a list in order. Think of a boss "
			 "with three attacks in turn, a tutorial with steps, or a lift that visits its floors in order.");
	setting<&K::events>(list_of(Variant::STRING_NAME), "The events sent, one per visit, in this order.");
	setting<&K::loop>("Go back to the first event after the last one. Off, it stops at the last.");
	setting<&K::done_event>("Sent once the list is used up, when Loop is off.");
	setting<&K::progress_variable>(
			"Where the place in the list is kept, so it survives leaving and coming back. Two Sequence actions in one "
			"machine need different names here.");
	ClassDB::bind_method(D_METHOD("_warn_no_events", "m", "index"), &K::_warn_no_events);
}

String SCSequenceAction::_summary() const { return vformat("Next of %d events in turn", events.size()); }

void SCSequenceAction::_warn_no_events(SCMachineBase *m, int index) {
	complain(m, index,
			" has no events in its list, so it sent nothing. Add them beside Events, in the order they are sent.");
}
