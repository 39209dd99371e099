// What keeps a design from running for ever, and from running deeper than the stack.
//
// States that lead straight back to one another enter each other without end. The loop guard counts the states on the
// way from what came from outside, a tick or an event, to the state that is about to be entered, and stops the machine
// when the way is too long. Moves that don't follow from each other lie on different ways; only what a whole frame may
// enter counts them together.
//
// A long way is no mistake when the design says so, and a row of machines can be long as well. All of it happens in calls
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

bool SCMachineBase::check_loop_limit(SCMachineState *p_state) {
	if (const uint64_t frame = SCFrame::current().stamp(); frame != guarded_frame) {
		guarded_frame = frame;
		frame_entries = 0;
	}
	entries_on_way++;
	frame_entries++;
	const bool way_too_long = entries_on_way > loop_limit;
	if (!way_too_long && frame_entries <= 100 * (int64_t)loop_limit) {
		return true;
	}
	UtilityFunctions::push_error(vformat(
			"Machine on %s entered %d states in one frame, which means its states lead straight back to one another, "
			"so it has stopped. The last was %s. Look for states whose FINISHED or events lead back round with "
			"nothing to wait for. A Wait or a Next Frame Event in one of them breaks the circle. A template that "
			"really does pass through that many states in one frame can raise Loop Increment Limit on its template.",
			name_of(this), (way_too_long ? entries_on_way : frame_entries) - 1, p_state->state_name));
	stop();
	return false;
}

void SCMachineBase::progress_made(Object *p_walker, int p_most) {
	const uint64_t frame = SCFrame::current().stamp();
	if (frame != progress_frame) {
		progress_frame = frame;
		progress.clear();
	}
	const uint64_t id = p_walker ? p_walker->get_instance_id() : 0;
	auto walker = std::find_if(progress.begin(), progress.end(), [id](const auto &each) { return each.first == id; });
	if (walker == progress.end()) {
		walker = progress.insert(walker, {id, 0});
	}
	if (++walker->second <= p_most) {
		frame_entries = std::max(0, frame_entries - entries_on_way);
		entries_on_way = 0;
		if (calling) {
			calling->entries_on_way = 0;
		}
	}
}

/// A state that finishes in the frame in which it was entered leads on from there, even when something else was going on
/// meanwhile.
int SCMachineBase::entries_on_way_of(const SCRun *p_run) const {
	const bool goes_on =
			p_run->entries_on_way > entries_on_way && p_run->entered_in_frame == SCFrame::current().stamp();
	return goes_on ? p_run->entries_on_way : entries_on_way;
}

// ---- Room on the stack ----

void SCMachineBase::wait_for_room(const SCRun *p_run, std::function<void(SCRun *)> &&p_work) {
	// What another machine sent begins a way of its own here.
	waiting.push_back({p_run ? p_run->get_serial() : 0, Move::moving == this ? entries_on_way : 0, std::move(p_work)});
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
	const int entries_before = entries_on_way;
	const uint64_t newest_before = runs.newest_serial();
	// The last one is next.
	std::vector<Waiting> next;
	size_t most = 100;
	for (;;) {
		// What follows from the one before comes before the rest.
		next.insert(next.end(), std::make_move_iterator(waiting.rbegin()), std::make_move_iterator(waiting.rend()));
		waiting.clear();
		if (next.size() > most) {
			// A long way leaves behind what waited for the runs along it.
			std::erase_if(next, [this](const Waiting &one) { return one.serial && !runs.find((int64_t)one.serial); });
			most = 100 + 2 * next.size();
		}
		if (next.empty()) {
			break;
		}
		const Waiting one = std::move(next.back());
		next.pop_back();
		SCRun *run = runs.find((int64_t)one.serial);
		if (run || !one.serial) {
			entries_on_way = one.entries_on_way;
			one.work(run);
		}
		// Whoever called knows only runs that were there before.
		runs.recycle_left(newest_before);
	}
	entries_on_way = entries_before;
	catches_up = false;
	if (begun) {
		refresh_ticking();
	}
	return true;
}

// ---- Circles without states ----

/// Watchers write in turn, and what one of them corrects another may correct back. Whoever hears that an event was sent may
/// send the next one. No state is entered by that, so the guard has nothing to count, and it ends here without a word.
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
