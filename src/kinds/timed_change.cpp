// Changes that a designer can give some time; see the header.
#include "kinds/timed_change.h"

#include "common/setting_reader.h"

#include <algorithm>

Ref<Tween> tween_played_by(SCMachineBase *machine, Node *changed, bool waits) {
	const Ref<Tween> tween = (waits ? machine : changed)->create_tween();
	if (!waits && machine->get_process_mode() == Node::PROCESS_MODE_ALWAYS) {
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	}
	return tween;
}

SCTimedChange::SCTimedChange(SCMachineBase *machine, Object *action, int index, Node *changed) :
		machine(machine), index(index), waits(SC_SETTING(action, wait_for_end)),
		tween(tween_played_by(machine, changed, waits)) {
	const auto choice = [](const auto &choices, int64_t picked) {
		return std::data(choices)[std::clamp<int64_t>(picked, 0, (int64_t)choices.size() - 1)];
	};
	tween->set_trans(choice(tween_transitions, SC_SETTING(action, curve)));
	tween->set_ease(choice(tween_eases, SC_SETTING(action, easing)));
}

SCTimedChange::SCTimedChange(SCMachineBase *machine, int index) :
		machine(machine), index(index), waits(true), tween(machine->create_tween()) {}

void SCTimedChange::start() {
	let_replaced_go_on();
	if (!tween->is_valid()) {
		// Something else has taken its place already. Two machines that did so by turns would never come to an end
		// within one frame.
		constexpr double NEXT_FRAME = 1e-6;
		machine->finish_after(index, NEXT_FRAME, Callable(), true);
	} else if (waits) {
		note_awaited(tween);
		machine->finish_with_tween(index, tween);
	} else {
		machine->finish(index);
	}
}

static void change_at_once(SCMachineBase *machine, int index, const std::vector<SCChange> &changes) {
	for (const SCChange &each : changes) {
		set_for_good(each.object, each.property, each.to);
	}
	machine->finish(index);
}

static void change_within(SCTimedChange &timed, const std::vector<SCChange> &changes, double seconds) {
	timed.tween->set_parallel(true);
	bool goes = false;
	for (const SCChange &each : changes) {
		goes |= go_for_good(each.object, each.property, each.to, seconds, timed.tween);
	}
	if (!goes) {
		timed.tween->kill();
	}
	timed.start();
}

void change_over_time(SCMachineBase *machine, Object *action, int index, const std::vector<SCChange> &changes) {
	const double duration = SC_SETTING(action, duration);
	if (!(duration > 0)) {
		change_at_once(machine, index, changes);
		return;
	}
	const SCChange &first = changes.front();
	Node *node = first.shown_by ? first.shown_by : Object::cast_to<Node>(first.object);
	ERR_FAIL_NULL(node);
	SCTimedChange timed(machine, action, index, node);
	change_within(timed, changes, duration);
}

void change_steadily(SCMachineBase *machine, int index, const SCChange &change, double seconds) {
	if (!(seconds > 0)) {
		change_at_once(machine, index, {change});
		return;
	}
	SCTimedChange timed(machine, index);
	change_within(timed, {change}, seconds);
}
