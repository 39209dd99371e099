// The tree of runs; see the header.
#include "machine/run_tree.h"

#include "machine/run.h"

#include <algorithm>

static void free_with_children(SCRun *p_run) {
	if (p_run) {
		std::for_each(p_run->get_children().begin(), p_run->get_children().end(), free_with_children);
		delete p_run;
	}
}

SCRunTree::~SCRunTree() {
	free_with_children(outermost);
	for (const std::vector<SCRun *> *list : {&left, &pool}) {
		for (SCRun *run : *list) {
			delete run;
		}
	}
}

// ---- Coming and going ----

SCRun *&SCRunTree::place_of(const SCRun *p_run) {
	return p_run->parent ? p_run->parent->children[p_run->parent_slot] : outermost;
}

/// One that the same state had before needs the least work.
SCRun *SCRunTree::record_for(SCMachineState *p_state) {
	SCRun *run;
	if (pool.empty()) {
		run = new SCRun;
	} else {
		const auto same = std::find_if(
				pool.begin(), pool.end(), [p_state](const SCRun *p_run) { return p_run->state.ptr() == p_state; });
		if (same != pool.end()) {
			std::swap(*same, pool.back());
		}
		run = pool.back();
		pool.pop_back();
	}
	if (run->state.ptr() != p_state) {
		run->state = Ref<SCMachineState>(p_state);
	}
	return run;
}

SCRun *SCRunTree::put_in(SCMachineState *p_state, SCRun *p_parent, uint32_t p_slot) {
	SCRun *run = record_for(p_state);
	run->alive = true;
	run->serial = ++last_serial;
	run->parent = p_parent;
	run->parent_slot = p_slot;
	place_of(run) = run;
	is_list_stale = true;
	return run;
}

void SCRunTree::make_room_inside(SCRun *p_run, size_t p_regions) { p_run->children.assign(p_regions, nullptr); }

void SCRunTree::end(SCRun *p_run) {
	std::copy_if(p_run->children.begin(), p_run->children.end(), std::back_inserter(left),
			[](const SCRun *p_child) { return p_child != nullptr; });
	p_run->children.clear();
	p_run->alive = false;
	is_list_stale = true;
}

void SCRunTree::take_out(SCRun *p_run) {
	place_of(p_run) = nullptr;
	left.push_back(p_run);
	is_list_stale = true;
}

void SCRunTree::recycle(uint64_t p_newer_than) {
	constexpr size_t MOST_POOLED = 32;
	// Letting a run's things go can run somebody else's code, which may leave further runs.
	while (!left.empty() && left.back()->serial > p_newer_than) {
		SCRun *run = left.back();
		left.pop_back();
		if (pool.size() >= MOST_POOLED) {
			delete run;
			continue;
		}
		run->reset();
		pool.push_back(run);
	}
}

// ---- Finding runs ----

static void list_with_children(SCRun *p_run, std::vector<SCRun *> &r_list) {
	r_list.push_back(p_run);
	for (SCRun *child : p_run->get_children()) {
		if (child && child->is_alive()) {
			list_with_children(child, r_list);
		}
	}
}

void SCRunTree::list_anew() {
	is_list_stale = false;
	listed.clear();
	if (outermost) {
		list_with_children(outermost, listed);
	}
}

SCRun *SCRunTree::find(int64_t p_serial) {
	if (p_serial < 1) {
		return nullptr;
	}
	for (SCRun *run : live()) {
		if (run->serial == (uint64_t)p_serial) {
			return run->alive ? run : nullptr;
		}
	}
	return nullptr;
}

SCRun *SCRunTree::find_state(const Object *p_state) {
	for (SCRun *run : live()) {
		if (run->state.ptr() == p_state) {
			return run;
		}
	}
	return nullptr;
}
