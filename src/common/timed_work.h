// What goes on with the game's time for a machine: a wait runs out, a node turns.
//
// One pass a frame does it all, at the moment in which the engine steps its tweens, and in the order in which each began. A
// tween for each would cost more than the work itself, and more than all else that a machine does as it starts.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class SCMachineBase;

/// Not while it is paused, switched off or outside of the tree.
bool time_goes_by_for(const SCMachineBase *p_machine);

class SCTimedWork {
	const uint64_t machine;
	bool is_over = false;

	struct Clock;
	/// Null for one that is gone.
	SCMachineBase *find_machine() const;

protected:
	explicit SCTimedWork(const SCMachineBase *p_machine);

	/// What follows from it can begin and end other work, and free the machine.
	virtual void go_on(SCMachineBase *p_machine, double p_delta) = 0;

public:
	virtual ~SCTimedWork() = default;

	/// From now on it goes on in the machine's kind of frame, as long as time goes by for that.
	static void start(const std::shared_ptr<SCTimedWork> &p_work, const SCMachineBase *p_machine);
	/// Whether an idle frame's work is being done just now, so that the engine may have tweens still to step in that frame.
	static bool is_under_way();
	/// All that is under way for a machine, for one that is stepped.
	static std::vector<std::shared_ptr<SCTimedWork>> all_of(const SCMachineBase *p_machine);
	static void let_go_of_all();
	/// Once a frame. One tween steps them all, and a script that ends every tween of the game finds it among them.
	static void go_on_without_tween();

	// The words of a tween, for whoever has to do with both.
	void custom_step(double p_delta);
	void kill() { is_over = true; }
	bool is_valid() const { return !is_over; }
};
