// How an action ends: at once, after a time, with a tween, or when something calls back; and how it rests meanwhile.
//
// Inside its own call an action only raises its flag, and its caller does what follows. From outside the machine does
// it here: it starts the action that waited, looks whether the state has finished, and makes the tick lists anew.
// Whatever calls back later carries the serial of its run. When that run has been left, nothing has the serial any more
// and nothing happens.
#include "common/callable.h"
#include "common/names.h"
#include "common/values.h"
#include "machine/hold.h"
#include "sc_machine_base.h"
#include "world/first_frames.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/interval_tweener.hpp>
#include <godot_cpp/classes/timer.hpp>
#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

/// What a timer, a tween or a signal calls to reach an action of a run.
class RunCall final : public SCCallable {
public:
	enum What { FINISH, FINISH_LATE, WAKE, TWEEN_DONE, TIME_UP };

	static Callable make(SCMachineBase *p_machine, const SCRun *p_run, int p_index, What p_what,
			const Callable &p_then = Callable()) {
		return Callable(memnew(RunCall(p_machine, p_run ? (int64_t)p_run->get_serial() : -1, p_index, p_what, p_then)));
	}

	RunCall(SCMachineBase *p_machine, int64_t p_serial, int p_index, What p_what, const Callable &p_then) :
			SCCallable(p_machine, "SCMachine run call"), serial(p_serial), index(p_index), what(p_what), then(p_then) {}

private:
	const int64_t serial;
	const int index;
	const What what;
	const Callable then;

	void run(Object *p_owner, const Variant **p_arguments, int p_count) const override {
		SCMachineBase *machine = static_cast<SCMachineBase *>(p_owner);
		switch (what) {
			case FINISH: machine->_core_finish_serial(serial, index); break;
			case FINISH_LATE: machine->finish_late(serial, index); break;
			case WAKE: machine->_core_wake_resting(serial, index); break;
			case TWEEN_DONE: machine->_core_tween_done(serial, index); break;
			case TIME_UP:
				// The call may end the tween that keeps this object.
				machine->_core_time_up(serial, index, Callable(then));
				break;
		}
	}
};

/// Takes what the list holds for the action out of it. False when it holds nothing.
template <typename T>
bool take_out(std::vector<T> &r_list, uint32_t p_index, T &r_taken) {
	const auto found = std::find_if(r_list.begin(), r_list.end(), [&](const T &each) { return each.index == p_index; });
	if (found == r_list.end()) {
		return false;
	}
	r_taken = std::move(*found);
	r_list.erase(found);
	return true;
}

/// The newest one counts; the one before is let go of and not stopped.
template <typename T>
void put_in(std::vector<T> &r_list, T &&p_kept) {
	for (T &each : r_list) {
		if (each.index == p_kept.index) {
			std::swap(each, p_kept);
			return;
		}
	}
	r_list.push_back(std::move(p_kept));
}

} // namespace

/// The end of an action: at once, or to come.
class SCMachineBase::Ending {
	SCMachineBase &machine;
	SCRun *const run;
	const int index;

public:
	Ending(SCMachineBase *p_machine, SCRun *p_run, int p_index) : machine(*p_machine), run(p_run), index(p_index) {}

	void now(bool p_is_late = false) const;
	void settle(bool p_is_late = false) const;
	void after(double p_seconds, const Callable &p_then, bool p_real_time) const;
	bool take_tween(const Ref<Tween> &p_tween) const;
};

// ---- Finishing ----

void SCMachineBase::finish(int p_index) {
	if (calling) {
		if (calling->has_action(p_index) && !std::exchange(calling->actions[(size_t)p_index].finished, true)) {
			calling->finishes++;
		}
		return;
	}
	for (SCRun *run : runs.live()) {
		if (run->is_alive() && run->has_action(p_index) && run->actions[(size_t)p_index].entered &&
				!run->actions[(size_t)p_index].finished) {
			Ending(this, run, p_index).now();
			return;
		}
	}
}

void SCMachineBase::Ending::now(bool p_is_late) const {
	if (machine.begun && run->is_alive() && run->has_action(index) && !run->actions[(size_t)index].finished) {
		settle(p_is_late);
	}
}

/// What follows when an action finished outside of its own call.
void SCMachineBase::Ending::settle(bool p_is_late) const {
	const Measurement measurement;
	const Hold hold(&machine);
	run->actions[(size_t)index].finished = true;
	if (p_is_late) {
		machine.enter_run_actions(run, (uint32_t)index + 1);
	}
	if (run->is_alive()) {
		machine.follow_finish(run, (uint32_t)index, Engine::get_singleton()->is_in_physics_frame());
	}
	if (run->is_alive()) {
		machine.refresh_ticking();
	}
}

void SCMachineBase::_core_finish_serial(int64_t p_serial, int p_index) {
	if (SCRun *run = runs.find(p_serial)) {
		Ending(this, run, p_index).now();
	}
}

void SCMachineBase::finish_late(int64_t p_serial, int p_index) {
	if (SCRun *run = runs.find(p_serial)) {
		Ending(this, run, p_index).now(true);
	}
}

Callable SCMachineBase::finisher(int p_index) { return RunCall::make(this, asked_run(), p_index, RunCall::FINISH); }
Callable SCMachineBase::late_finisher(int p_index) {
	return RunCall::make(this, asked_run(), p_index, RunCall::FINISH_LATE);
}

// ---- After a time ----

void SCMachineBase::finish_after(int p_index, double p_seconds, const Callable &p_then, bool p_real_time) {
	SCRun *run = asked_run();
	if (!run || !run->has_action(p_index)) {
		return;
	}
	p_seconds = std::min(p_seconds, std::exchange(run->actions[(size_t)p_index].most_to_wait, INFINITY));
	if (p_seconds > 0.0) {
		Ending(this, run, p_index).after(p_seconds, p_then, p_real_time);
		return;
	}
	const Hold hold(this);
	if (p_then.is_valid()) {
		p_then.call();
	}
	finish(p_index);
}

void SCMachineBase::Ending::after(double p_seconds, const Callable &p_then, bool p_real_time) const {
	if (!run->is_alive()) {
		return;
	}
	SCRun::Timer timer{(uint32_t)index, nullptr, Ref<Tween>(), p_seconds, p_then, p_real_time};
	if (!machine.is_inside_tree()) {
		// Only a tree has time, so that begins when the machine enters one.
		const Callable restart(&machine, SC_NAME("_core_restart_timeouts"));
		if (!machine.is_connected(SC_NAME("tree_entered"), restart)) {
			machine.connect(SC_NAME("tree_entered"), restart, CONNECT_ONE_SHOT);
		}
	} else if (p_real_time) {
		// The engine counts it by idle frames, whichever frames the machine steps in.
		timer.tween = machine.create_tween();
		timer.tween->set_ignore_time_scale();
		timer.tween->tween_interval(p_seconds);
		timer.tween->connect(SC_NAME("finished"), RunCall::make(&machine, run, index, RunCall::TIME_UP, p_then));
		if (machine.paused) {
			timer.tween->pause();
		} else {
			play_once_seen(machine.get_tree(), timer.tween);
		}
	} else {
		timer.wait = std::make_shared<SCWait>(&machine, run->get_serial(), index, p_seconds, p_then);
		SCWait::start(timer.wait, &machine);
	}
	put_in(run->timers, std::move(timer));
}

void SCMachineBase::_core_restart_timeouts() {
	if (!is_inside_tree()) {
		return;
	}
	for (SCRun *run : runs.live()) {
		for (size_t i = 0; i < run->timers.size(); i++) {
			if (const SCRun::Timer timer = run->timers[i]; !timer.wait && timer.tween.is_null()) {
				Ending(this, run, (int)timer.index).after(timer.seconds, timer.then, timer.real_time);
			}
		}
	}
}

void SCMachineBase::_core_time_up(int64_t p_serial, int p_index, const Callable &p_then) {
	SCRun *run = runs.find(p_serial);
	if (!run || !run->has_action(p_index)) {
		return;
	}
	const Hold hold(this);
	SCRun::Timer ended;
	take_out(run->timers, (uint32_t)p_index, ended);
	const bool was_finished = run->actions[(size_t)p_index].finished;
	const uint32_t finishes_before = run->finishes;
	if (p_then.is_valid() && begun) {
		const Hold inside(this);
		calling = run;
		p_then.call();
	}
	// The callable may have finished actions by itself, which is only their flags: what follows is still to be done.
	if (run->is_alive() && (!was_finished || run->finishes != finishes_before)) {
		Ending(this, run, p_index).settle();
	}
}

int64_t SCMachineBase::cancel_timeouts(const Callable &p_which) {
	Hold hold(this);
	std::vector<std::pair<int64_t, uint32_t>> wanted;
	for (const SCRun *run : hold.live_runs()) {
		const std::vector<SCRun::Timer> timers = run->timers;
		for (const SCRun::Timer &timer : timers) {
			if (run->is_alive() && (bool)p_which.call(run->list->actions[timer.index].object)) {
				wanted.emplace_back(run->get_serial(), timer.index);
			}
		}
	}
	for (const auto &[serial, index] : wanted) {
		SCRun *run = runs.find(serial);
		if (!run) {
			continue;
		}
		SCRun::Timer cancelled;
		if (take_out(run->timers, index, cancelled)) {
			cancelled.with_clock([](auto &r_clock) { r_clock.kill(); });
		}
		Ending(this, run, (int)index).now();
	}
	return (int64_t)wanted.size();
}

// ---- With a tween ----

/// How long a change over time takes.
static double seconds_typed_in(const Object *p_action) {
	const Variant duration = p_action->get(SC_NAME("duration"));
	const Variant seconds = duration.get_type() == Variant::NIL ? p_action->get(SC_NAME("over_seconds")) : duration;
	return is_number(seconds) ? std::max((double)seconds, 0.0) : 0.0;
}

/// Keeps the tween with the action: it is paused with the machine and killed when the state is left.
bool SCMachineBase::Ending::take_tween(const Ref<Tween> &p_tween) const {
	if (p_tween.is_null()) {
		return false;
	}
	if (!run || !run->is_alive() || !run->has_action(index)) {
		p_tween->kill();
		return false;
	}
	if (machine.physics_tick) {
		p_tween->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	}
	if (machine.paused) {
		p_tween->pause();
	}
	SCRun::KeptTween kept{(uint32_t)index, p_tween};
	kept.duration = seconds_typed_in(run->list->actions[(size_t)index].object);
	kept.seconds = std::min(kept.duration, std::exchange(run->actions[(size_t)index].most_to_wait, INFINITY));
	if (kept.seconds < kept.duration) {
		constexpr double SHORTEST = 0.000001;
		p_tween->set_speed_scale((float)(kept.duration / std::max(kept.seconds, SHORTEST)));
	}
	put_in(run->tweens, std::move(kept));
	return true;
}

void SCMachineBase::keep_tween(int p_index, const Ref<Tween> &p_tween) {
	Ending(this, asked_run(), p_index).take_tween(p_tween);
}

void SCMachineBase::finish_with_tween(int p_index, const Ref<Tween> &p_tween) {
	SCRun *run = asked_run();
	if (Ending(this, run, p_index).take_tween(p_tween)) {
		p_tween->connect(SC_NAME("finished"), RunCall::make(this, run, p_index, RunCall::TWEEN_DONE));
	}
}

void SCMachineBase::_core_tween_done(int64_t p_serial, int p_index) {
	SCRun *run = runs.find(p_serial);
	if (!run) {
		return;
	}
	const Hold hold(this);
	SCRun::KeptTween ended;
	take_out(run->tweens, (uint32_t)p_index, ended);
	Ending(this, run, p_index).now();
}

void SCMachineBase::let_go_of_tweens(SCRun *p_run) {
	const auto kill_all = [](auto &r_list) {
		for (const auto &each : r_list) {
			each.with_clock([](auto &r_clock) { r_clock.kill(); });
		}
		r_list.clear();
	};
	kill_all(p_run->timers);
	kill_all(p_run->tweens);
}

// ---- Resting ----

void SCMachineBase::rest_until(int p_index, const Array &p_wakers) {
	SCRun *run = calling;
	if (!run || !run->is_alive() || !run->has_action(p_index) || run->rests((uint32_t)p_index)) {
		return;
	}
	const auto wake_on = [&](Object *p_object, const StringName &p_signal) {
		const Callable wake = RunCall::make(this, run, p_index, RunCall::WAKE);
		if (p_object->connect(p_signal, wake) == OK) {
			run->resting.push_back({(uint32_t)p_index, p_object->get_instance_id(), p_signal, wake, -1});
		}
	};
	for (int64_t i = 0; i < p_wakers.size(); i++) {
		const Array waker = p_wakers[i];
		// A condition's own script may say more about each; that is nobody's business here.
		Object *object = waker.size() >= 2 ? waker[0].get_validated_object() : nullptr;
		if (!object) {
			continue;
		}
		wake_on(object, waker[1]);
		if (Object::cast_to<Node>(object)) {
			// A node that goes sends no more signals, and another one may take its place.
			wake_on(object, SC_NAME("tree_exited"));
		}
	}
	if (run->rests((uint32_t)p_index)) {
		refresh_ticking();
	}
}

void SCMachineBase::rest_in_lane(int p_index, Object *p_lane, int64_t p_job) {
	SCRun *run = calling;
	if (!run || !run->is_alive() || !run->has_action(p_index) || !p_lane || p_job < 0 ||
			run->rests((uint32_t)p_index)) {
		return;
	}
	run->resting.push_back({(uint32_t)p_index, p_lane->get_instance_id(), StringName(), Callable(), p_job});
	refresh_ticking();
}

bool SCMachineBase::is_resting(int p_index) {
	const SCRun *run = asked_run();
	return run && run->rests((uint32_t)p_index);
}

void SCMachineBase::_core_wake_resting(int64_t p_serial, int p_index) {
	SCRun *run = runs.find(p_serial);
	if (!run || !run->rests((uint32_t)p_index)) {
		return;
	}
	const Hold hold(this);
	stop_resting(run, (uint32_t)p_index);
	if (run->is_alive() && begun) {
		refresh_ticking();
	}
}

void SCMachineBase::stop_resting(SCRun *p_run, uint32_t p_index) {
	SCRun::Waker waker;
	while (take_out(p_run->resting, p_index, waker)) {
		Object *object = ObjectDB::get_instance(waker.object);
		if (!object) {
			continue;
		}
		if (waker.signal.is_empty()) {
			object->call(SC_NAME("remove"), waker.job);
		} else if (object->is_connected(waker.signal, waker.wake)) {
			object->disconnect(waker.signal, waker.wake);
		}
	}
}
