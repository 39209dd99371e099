// Changes that a designer can give some time; see the header.
//
// Whoever waits for a change finishes when another takes its place, and the next action of that state can change the same
// property inside the call. So a new change is in its place before the earlier one's action hears of its end; the last to
// come finds it there and stops it in its turn.
#include "kinds/timed_change.h"

#include "common/names.h"
#include "common/setting_reader.h"

#include <godot_cpp/classes/property_tweener.hpp>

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

void SCTimedChange::start(Object *object, const StringName &key) {
	if (object) {
		end_stopped_change(stop_change(object, key, tween));
	}
	if (!tween->is_valid()) {
		// Something else has taken its place already. Two machines that did so by turns would never come to an end
		// within one frame.
		constexpr double NEXT_FRAME = 1e-6;
		machine->finish_after(index, NEXT_FRAME, Callable(), true);
	} else if (waits) {
		machine->finish_with_tween(index, tween);
	} else {
		machine->finish(index);
	}
}

/// Calls back with each property to change, or part of one, and what it becomes.
template <typename F>
static void for_each_part(const SCChange &change, F &&f) {
	if (!*change.parts) {
		f(NodePath(change.property), change.to);
	}
	for (const char *part = change.parts; *part; part++) {
		const String letter = String::chr(*part);
		f(NodePath(String(change.property) + ":" + letter), change.to.get(letter));
	}
}

static void change_at_once(SCMachineBase *machine, int index, const SCChange &change) {
	const Ref<Tween> earlier = stop_change(change.object, change.key);
	for_each_part(
			change, [&](const NodePath &property, const Variant &to) { change.object->set_indexed(property, to); });
	end_stopped_change(earlier);
	machine->finish(index);
}

static void change_within(SCTimedChange &timed, const SCChange &change, double seconds) {
	timed.tween->set_parallel(true);
	for_each_part(change, [&](const NodePath &property, const Variant &to) {
		if (timed.tween->tween_property(change.object, property, to, seconds).is_null()) {
			timed.tween->kill();
		}
	});
	timed.start(change.object, change.key);
}

void change_over_time(SCMachineBase *machine, Object *action, int index, const SCChange &change) {
	const double duration = SC_SETTING(action, duration);
	if (!(duration > 0)) {
		change_at_once(machine, index, change);
		return;
	}
	Node *node = change.shown_by ? change.shown_by : Object::cast_to<Node>(change.object);
	ERR_FAIL_NULL(node);
	SCTimedChange timed(machine, action, index, node);
	change_within(timed, change, duration);
}

void change_steadily(SCMachineBase *machine, int index, const SCChange &change, double seconds) {
	if (!(seconds > 0)) {
		change_at_once(machine, index, change);
		return;
	}
	SCTimedChange timed(machine, index);
	change_within(timed, change, seconds);
}
