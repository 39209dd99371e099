// What the sources of the running machine share: the guard around everything that can run somebody else's code, frames, and
// measured time.
#pragma once

#include "machine/run.h"
#include "machine/shared.h"

#include <godot_cpp/classes/time.hpp>

using namespace godot;

/// Working lists of one depth of nested calls. They are kept and used again, so that a call allocates nothing, and all
/// machines share them: so they are at hand in the processor's cache, however many machines there are.
struct SCMachineBase::ScratchLists {
	std::vector<SCRun *> runs;
	std::vector<uint32_t> indices;
	/// The states that a switch is going to.
	std::vector<SCMachineState *> targets;

	static inline std::vector<std::unique_ptr<ScratchLists>> all;
	static inline size_t depth = 0;
};

inline void SCMachineBase::refresh_ticking_if_stale() {
	if (std::exchange(ticking_is_stale, false)) {
		list_ticking();
	}
}

/// Held by every operation that can run somebody else's code. While it lives, runs that are left keep their records and
/// a machine that somebody frees lives on; when it ends, the calling run is what it was before. The outermost one looks
/// what wants a tick from now on.
class SCMachineBase::Hold {
	SCMachineBase &machine;
	SCRun *const called_before;
	ScratchLists *lists = nullptr;

public:
	explicit Hold(SCMachineBase *p_machine) : machine(*p_machine), called_before(p_machine->calling) {
		machine.holds++;
	}
	Hold(const Hold &) = delete;
	void operator=(const Hold &) = delete;
	~Hold() {
		ScratchLists::depth -= lists != nullptr;
		machine.calling = called_before;
		if (machine.holds == 1) {
			machine.runs.recycle_left();
			machine.refresh_ticking_if_stale();
		}
		if (--machine.holds == 0 && machine.free_when_let_go) {
			machine.free_when_let_go = false;
			machine.queue_free();
		}
	}

	/// Lists that no nested call touches. Ask for them before another Hold begins.
	ScratchLists &scratch() {
		if (!lists) {
			if (ScratchLists::depth == ScratchLists::all.size()) {
				ScratchLists::all.push_back(std::make_unique<ScratchLists>());
			}
			lists = ScratchLists::all[ScratchLists::depth++].get();
			lists->runs.clear();
			lists->targets.clear();
		}
		return *lists;
	}
	/// A copy of the live runs: whatever their actions do to the machine, a walk over it stays on firm ground.
	const std::vector<SCRun *> &live_runs() {
		std::vector<SCRun *> &copy = scratch().runs;
		machine.runs.copy_live(copy);
		return copy;
	}
};

/// While it lives, the run is the one whose actions are being called; null for what comes from outside.
class SCMachineBase::Calling {
	SCMachineBase &machine;
	SCRun *const called_before;
	const SCMachineBase *const acted_before;

public:
	/// The machine whose own action does all that happens just now; null for none.
	static inline const SCMachineBase *acting = nullptr;

	Calling(SCMachineBase *p_machine, SCRun *p_run) :
			machine(*p_machine), called_before(p_machine->calling), acted_before(acting) {
		machine.calling = p_run;
		acting = p_run ? p_machine : nullptr;
	}
	Calling(const Calling &) = delete;
	void operator=(const Calling &) = delete;
	~Calling() {
		machine.calling = called_before;
		acting = acted_before;
	}
};

/// Something that comes from outside, or an entry into a state, with all that it sets off in all machines. What lies inside
/// another one belongs to it.
class SCMachineBase::Cause {
public:
	static inline int under_way = 0;
	static inline uint64_t newest = 0;
	static bool is_too_deep() {
		constexpr int DEEPEST = 500;
		return under_way > DEEPEST;
	}

	Cause() { newest += under_way++ == 0; }
	Cause(const Cause &) = delete;
	void operator=(const Cause &) = delete;
	~Cause() { under_way--; }
};

/// One switch with all that follows from it. It needs a Hold around it.
class SCMachineBase::Move {
	SCMachineBase &machine;
	SCMachineBase *const moved_before;
	const SCLoopGuard::Row row;

public:
	/// How many switches of all machines lie on the stack, and whose is the innermost.
	static inline int depth = 0;
	static inline SCMachineBase *moving = nullptr;
	/// Whether what could go deeper must wait until some of them are over.
	static bool is_too_deep() {
		constexpr int DEEPEST = 250;
		return depth >= DEEPEST;
	}

	explicit Move(SCMachineBase *p_machine) :
			machine(*p_machine), moved_before(moving), row(p_machine->loop_guard, p_machine->loop_guard.here()) {
		depth++;
		moving = p_machine;
		Cause::newest++;
	}
	Move(const Move &) = delete;
	void operator=(const Move &) = delete;
	~Move() {
		depth--;
		moving = moved_before;
		if (!machine.waiting.empty()) {
			machine.catch_up();
		}
	}

	/// p_back: one step further back leads to where that state came from.
	void switch_to(SCMachineState *p_target, const SCWayHere &p_way_here, bool p_back = false) const;
	void restart(SCRun *p_run, const SCWayHere &p_way_here) const;
};

inline bool SCMachineBase::must_wait() { return Move::is_too_deep() || (!waiting.empty() && !catch_up()); }

/// How long machines have taken, while somebody measures.
struct SCMeasuredTime {
	bool on = false;
	bool under_way = false;
	int64_t usec = 0;
	int64_t physics_usec = 0;
};
inline SCMeasuredTime measured_time;

/// Adds the time that it lives to the totals, when somebody measures. Nested ones don't count again.
class SCMachineBase::Measurement {
	const bool counts;
	const bool physics;
	uint64_t begun_at = 0;

public:
	explicit Measurement(bool p_physics = false) :
			counts(measured_time.on && !measured_time.under_way), physics(p_physics) {
		if (counts) {
			measured_time.under_way = true;
			begun_at = Time::get_singleton()->get_ticks_usec();
		}
	}
	Measurement(const Measurement &) = delete;
	void operator=(const Measurement &) = delete;
	~Measurement() {
		if (counts) {
			const int64_t spent = Time::get_singleton()->get_ticks_usec() - begun_at;
			measured_time.under_way = false;
			measured_time.usec += spent;
			measured_time.physics_usec += physics ? spent : 0;
		}
	}
};

/// Asks the engine afresh whether an editor is listening.
void note_debugger_active();

/// The number of the physics or idle frame that is under way, and which of the two it is.
struct SCFrame {
	uint64_t number;
	bool physics;
	static SCFrame current();
	/// Differs between the two kinds of frame as well.
	uint64_t stamp() const { return number * 2 + physics; }
};

inline void SCMachineBase::arrive_unless_scenes_come() {
	if (is_arriving && SCMachineShared::get().newcomers.empty()) {
		enter_awaited_states();
	}
}
