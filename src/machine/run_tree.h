// The states that a machine is in, a run for each. They form a tree, since a state may run states inside it.
//
// Only the tree puts a run in, ends it and takes it out, so what it answers is never out of date. A run that was left
// keeps its record until no call can be using it any more; then the record waits for the next visit.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace godot {
class Object;
}
class SCMachineState;
struct SCRun;

class SCRunTree {
	SCRun *outermost = nullptr;
	bool is_list_stale = false;
	/// Those that are alive. Nearly every question goes through them, so the list is kept until a run comes or goes.
	std::vector<SCRun *> listed;
	/// Those that were left, as long as a call may be using them.
	std::vector<SCRun *> left;
	/// Records to use again.
	std::vector<SCRun *> pool;
	uint64_t last_serial = 0;

	SCRun *record_for(SCMachineState *p_state);
	SCRun *&place_of(const SCRun *p_run);
	void list_anew();
	void recycle(uint64_t p_newer_than);

public:
	SCRunTree() = default;
	SCRunTree(const SCRunTree &) = delete;
	void operator=(const SCRunTree &) = delete;
	~SCRunTree();

	/// Null when the machine is in no state. While the root's own actions are exited, it isn't alive any more.
	SCRun *root() const { return outermost; }
	/// A run stands before its children, and they in their order.
	const std::vector<SCRun *> &live() {
		if (is_list_stale) {
			list_anew();
		}
		return listed;
	}
	/// Most machines are in one state, their root. Then the list isn't looked into, which saves a wait for memory.
	void copy_live(std::vector<SCRun *> &r_runs) {
		if (live().size() == 1) {
			r_runs.assign(1, outermost);
		} else {
			r_runs = listed;
		}
	}
	/// Null unless it is alive.
	SCRun *find(int64_t p_serial);
	SCRun *find_state(const godot::Object *p_state);
	/// Runs that are made from now on have higher ones.
	uint64_t newest_serial() const { return last_serial; }

	/// Its place must be free.
	SCRun *put_in(SCMachineState *p_state, SCRun *p_parent, uint32_t p_slot);
	void make_room_inside(SCRun *p_run, size_t p_regions);
	/// From here on nothing finds the run, nor those inside, which have ended before. It stands in its place until it is taken
	/// out.
	void end(SCRun *p_run);
	void take_out(SCRun *p_run);
	/// Only when no call can be using them any more.
	void recycle_left(uint64_t p_newer_than = 0) {
		if (!left.empty()) {
			recycle(p_newer_than);
		}
	}
};
