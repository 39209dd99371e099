// What goes on with the game's time for a machine; see the header.
#include "common/timed_work.h"

#include "common/callable.h"
#include "common/ids.h"
#include "common/unloading.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tween.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>

#include <utility>
#include <vector>

bool time_goes_by_for(const SCMachineBase *p_machine) {
	return !p_machine->is_paused() && p_machine->is_inside_tree() && p_machine->can_process();
}

/// For each kind of frame, the work that is done in it, and the tween that calls here as long as there is any.
struct SCTimedWork::Clock {
	std::vector<std::shared_ptr<SCTimedWork>> all;
	Ref<Tween> tween;
	bool is_stepping = false;

	static Clock &of(bool p_physics) {
		static Clock *const clocks = new Clock[2];
		return clocks[p_physics];
	}

	void start_tween(bool p_physics) {
		constexpr double FOR_EVER = 1e15;
		SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
		tween = tree->create_tween();
		tween->set_process_mode(p_physics ? Tween::TWEEN_PROCESS_PHYSICS : Tween::TWEEN_PROCESS_IDLE);
		// Each machine knows by itself whether it is paused.
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
		const auto step_all = [p_physics](SceneTree *p_tree, const Variant &p_value) {
			const Window *root = p_tree->get_root();
			of(p_physics).step(p_physics ? root->get_physics_process_delta_time() : root->get_process_delta_time());
		};
		tween->tween_method(when_called(tree, "SCMachine timed work", step_all), 0, 1, FOR_EVER);
	}

	void run_tween(bool p_physics) {
		if (tween.is_null() || !tween->is_valid()) {
			start_tween(p_physics);
		} else if (!tween->is_running()) {
			// A script holds all tweens of the game. A second one beside it would double the pace once it lets them go.
			tween->play();
		}
	}

	/// What begins meanwhile has its first step in the next frame.
	void step(double p_delta) {
		is_stepping = true;
		const size_t count = all.size();
		for (size_t i = 0; i < count && i < all.size(); i++) {
			SCTimedWork &work = *all[i];
			SCMachineBase *machine = work.is_over ? nullptr : work.find_machine();
			if (!machine) {
				work.is_over = true;
			} else if (time_goes_by_for(machine)) {
				work.go_on(machine, p_delta);
			}
		}
		is_stepping = false;
		std::erase_if(all, [](const std::shared_ptr<SCTimedWork> &p_work) { return p_work->is_over; });
		if (all.empty() && tween.is_valid()) {
			tween->kill();
			tween.unref();
		}
	}

	void clear() {
		const std::vector<std::shared_ptr<SCTimedWork>> gone = std::exchange(all, {});
		tween.unref();
	}
};

SC_AT_UNLOADING(timed_work) { SCTimedWork::let_go_of_all(); }

SCTimedWork::SCTimedWork(const SCMachineBase *p_machine) : machine(p_machine->get_instance_id()) {}

SCMachineBase *SCTimedWork::find_machine() const { return node_of<SCMachineBase>(machine); }

void SCTimedWork::let_go_of_all() {
	Clock::of(false).clear();
	Clock::of(true).clear();
}

void SCTimedWork::start(const std::shared_ptr<SCTimedWork> &p_work, const SCMachineBase *p_machine) {
	const bool physics = p_machine->get_physics_tick();
	Clock &clock = Clock::of(physics);
	clock.run_tween(physics);
	clock.all.push_back(p_work);
}

bool SCTimedWork::is_under_way() { return Clock::of(false).is_stepping; }

void SCTimedWork::go_on_without_tween() {
	for (const bool physics : {false, true}) {
		Clock &clock = Clock::of(physics);
		if (!clock.all.empty() && !clock.tween->is_valid()) {
			clock.start_tween(physics);
		}
	}
}

std::vector<std::shared_ptr<SCTimedWork>> SCTimedWork::all_of(const SCMachineBase *p_machine) {
	std::vector<std::shared_ptr<SCTimedWork>> found;
	for (const bool physics : {false, true}) {
		for (const std::shared_ptr<SCTimedWork> &work : Clock::of(physics).all) {
			if (work->machine == p_machine->get_instance_id()) {
				found.push_back(work);
			}
		}
	}
	return found;
}

void SCTimedWork::custom_step(double p_delta) {
	SCMachineBase *stepped = is_over ? nullptr : find_machine();
	if (stepped && stepped->is_inside_tree()) {
		go_on(stepped, p_delta);
	}
}
