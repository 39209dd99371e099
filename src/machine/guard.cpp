// What keeps a design from running for ever, and from running deeper than the stack.
//
// States that lead straight back to one another enter each other without end. The loop guard counts them, and stops the
// machine when they are too many; see loop_guard.h.
//
// A long row is no mistake when the design says so, and one of machines can be long as well. All of it happens in calls
// inside calls, on one stack. From some depth on, what would go deeper waits in its machine, in its order, until the
// calls above have returned; or for the end of the frame when none of them is the machine's own.
#include "common/words.h"
#include "machine/hold.h"
#include "sc_machine_base.h"

#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <iterator>

// ---- The loop guard ----

SCLoopGuard::Place SCLoopGuard::further_along(const Place &p_place) const {
	return p_place.entries > entries_in_row && p_place.frame == SCFrame::current().stamp() ? p_place : here();
}

bool SCLoopGuard::may_enter(int &r_entered) {
	if (const uint64_t now = SCFrame::current().stamp(); now != frame) {
		frame = now;
		entries_in_frame = 0;
	}
	entries_in_row++;
	entries_in_frame++;
	const bool row_too_long = entries_in_row > limit;
	r_entered = (row_too_long ? entries_in_row : entries_in_frame) - 1;
	return !row_too_long && entries_in_frame <= 100 * (int64_t)limit;
}

bool SCLoopGuard::begin_anew(uint64_t p_walker, int p_most) {
	if (const uint64_t now = SCFrame::current().stamp(); now != progress_frame) {
		progress_frame = now;
		progress.clear();
	}
	auto walker = std::find_if(
			progress.begin(), progress.end(), [p_walker](const auto &each) { return each.first == p_walker; });
	if (walker == progress.end()) {
		walker = progress.insert(walker, {p_walker, 0});
	}
	if (++walker->second > p_most) {
		return false;
	}
	entries_in_frame = std::max(0, entries_in_frame - entries_in_row);
	entries_in_row = 0;
	return true;
}

bool SCMachineBase::check_loop_limit(SCMachineState *p_state) {
	int entered = 0;
	if (loop_guard.may_enter(entered)) {
		return true;
	}
	UtilityFunctions::push_error(vformat(
			"Machine on %s entered %d states in one frame, which means its states lead straight back to one another, "
			"so it has stopped. The last was %s. Look for states whose FINISHED or events lead back round with "
			"nothing to wait for. A Wait or a Next Frame Event in one of them breaks the circle. A template that "
			"really does pass through that many states in one frame can raise Loop Increment Limit on its template.",
			name_of(this), entered, p_state->state_name));
	stop();
	return false;
}

void SCMachineBase::progress_made(Object *p_walker, int p_most) {
	if (loop_guard.begin_anew(p_walker ? p_walker->get_instance_id() : 0, p_most) && calling) {
		calling->entered_at = SCLoopGuard::Place();
	}
}

// ---- Room on the stack ----

void SCMachineBase::wait_for_room(const SCRun *p_run, std::function<void(SCRun *)> &&p_work) {
	// What another machine sent begins a row of its own here.
	waiting.push_back({p_run ? p_run->get_serial() : 0, Move::moving == this ? loop_guard.here() : SCLoopGuard::Place(),
			std::move(p_work)});
	if (!std::exchange(catches_up_later, true)) {
		callable_mp(this, &SCMachineBase::catch_up_later).call_deferred();
	}
}

void SCMachineBase::catch_up_later() {
	catches_up_later = false;
	catch_up();
}

/// Does what waits, as far as there is room now. True when nothing waits any more.
bool SCMachineBase::catch_up() {
	if (waiting.empty()) {
		return true;
	}
	if (catches_up || leaving > 0 || Move::is_too_deep()) {
		return false;
	}
	const Hold hold(this);
	catches_up = true;
	const uint64_t newest_before = runs.newest_serial();
	// The last one is next.
	std::vector<Waiting> next;
	size_t most = 100;
	for (;;) {
		// What follows from the one before comes before the rest.
		next.insert(next.end(), std::make_move_iterator(waiting.rbegin()), std::make_move_iterator(waiting.rend()));
		waiting.clear();
		if (next.size() > most) {
			// A long row leaves behind what waited for the runs along it.
			std::erase_if(next, [this](const Waiting &one) { return one.serial && !runs.find((int64_t)one.serial); });
			most = 100 + 2 * next.size();
		}
		if (next.empty()) {
			break;
		}
		const Waiting one = std::move(next.back());
		next.pop_back();
		const SCLoopGuard::Row row(loop_guard, one.sent_from);
		SCRun *run = runs.find((int64_t)one.serial);
		if (run || !one.serial) {
			one.work(run);
		}
		// The callers know only runs that were there before.
		runs.recycle_left(newest_before);
	}
	catches_up = false;
	if (begun) {
		refresh_ticking();
	}
	return true;
}

// ---- Circles without states ----

/// Watchers write in turn, and what one of them corrects another may correct back. A listener may send the next event.
/// No state is entered by that, so the guard has nothing to count, and it ends here without a word.
///
/// A long row or many writes look the same from within. So what is too much is done once more at the end of the frame, when
/// every variable has its last value: a row goes on from there, and a circle comes back to a machine that has had its turns.
bool SCMachineBase::may_set_off_more() {
	constexpr int MOST = 500;
	if (counted_cause != Cause::newest) {
		counted_cause = Cause::newest;
		set_off = 0;
	}
	return !Cause::is_too_deep() && ++set_off <= MOST;
}

/// False when the machine has put off enough in this frame.
bool SCMachineBase::do_later(std::function<void()> &&p_work) {
	constexpr int MOST_TIMES = 3;
	if (const uint64_t frame = SCFrame::current().stamp(); frame != put_off_frame) {
		put_off_frame = frame;
		times_put_off = 0;
	}
	if (put_off.empty()) {
		if (++times_put_off > MOST_TIMES) {
			return false;
		}
		callable_mp(this, &SCMachineBase::do_what_was_put_off).call_deferred();
	}
	put_off.push_back(std::move(p_work));
	return true;
}

void SCMachineBase::do_what_was_put_off() {
	const Hold hold(this);
	const Cause cause;
	for (const std::function<void()> &work : std::exchange(put_off, {})) {
		work();
	}
}
