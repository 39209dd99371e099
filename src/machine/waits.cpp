// Counts the times that actions wait for; see the header.
#include "machine/waits.h"

#include "common/tween_step.h"
#include "common/unloading.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/method_tweener.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/object.hpp>

#include <vector>

using namespace godot;

/// For each kind of frame, the waits that run, and the tween that calls here as long as there are any.
struct SCWait::Clock {
	std::vector<std::shared_ptr<SCWait>> waits;
	Ref<Tween> tween;

	static Clock &of(bool p_physics) {
		static Clock *const clocks = new Clock[2];
		return clocks[p_physics];
	}

	class Step final : public SCTweenStep {
		const bool physics;

		void step(Object *p_tree, const Variant &p_value) const override {
			const Window *root = static_cast<SceneTree *>(p_tree)->get_root();
			of(physics).step(physics ? root->get_physics_process_delta_time() : root->get_process_delta_time());
		}

	public:
		Step(const SceneTree *p_tree, bool p_physics) : SCTweenStep(p_tree, "SCMachine waits"), physics(p_physics) {}
	};

	void start_tween(SceneTree *p_tree, bool p_physics) {
		constexpr double FOR_EVER = 1e15;
		tween = p_tree->create_tween();
		tween->set_process_mode(p_physics ? Tween::TWEEN_PROCESS_PHYSICS : Tween::TWEEN_PROCESS_IDLE);
		// Each machine knows by itself whether it is paused.
		tween->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
		tween->tween_method(Callable(memnew(Step(p_tree, p_physics))), 0, 1, FOR_EVER);
	}

	/// What ends can start others, whose time begins with the next frame.
	void step(double p_delta) {
		const size_t count = waits.size();
		for (size_t i = 0; i < count && i < waits.size(); i++) {
			const std::shared_ptr<SCWait> wait = waits[i];
			SCMachineBase *machine =
					wait->is_over ? nullptr : Object::cast_to<SCMachineBase>(ObjectDB::get_instance(wait->machine));
			if (!machine) {
				wait->is_over = true;
			} else if (wait->runs && machine->is_inside_tree() && machine->can_process()) {
				wait->step(machine, p_delta);
			}
		}
		std::erase_if(waits, [](const std::shared_ptr<SCWait> &p_wait) { return p_wait->is_over; });
		if (waits.empty() && tween.is_valid()) {
			tween->kill();
			tween.unref();
		}
	}

	void clear() {
		const std::vector<std::shared_ptr<SCWait>> gone = std::exchange(waits, {});
		tween.unref();
	}
};

SC_AT_UNLOADING(waits) { SCWait::let_go_of_all(); }

SCWait::SCWait(
		const SCMachineBase *p_machine, int64_t p_serial, int p_index, double p_seconds, const Callable &p_then) :
		machine(p_machine->get_instance_id()),
		serial(p_serial), index(p_index), seconds(p_seconds), then(p_then) {}

void SCWait::let_go_of_all() {
	Clock::of(false).clear();
	Clock::of(true).clear();
}

void SCWait::start(const std::shared_ptr<SCWait> &p_wait, const SCMachineBase *p_machine) {
	const bool physics = p_machine->get_physics_tick();
	Clock &clock = Clock::of(physics);
	if (clock.tween.is_null() || !clock.tween->is_valid()) {
		clock.start_tween(p_machine->get_tree(), physics);
	}
	clock.waits.push_back(p_wait);
}

void SCWait::step(SCMachineBase *p_machine, double p_delta) {
	gone += p_delta;
	if (gone < seconds) {
		return;
	}
	is_over = true;
	p_machine->_core_time_up(serial, index, then);
}

void SCWait::custom_step(double p_delta) {
	SCMachineBase *waiting = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(machine));
	if (waiting && waiting->is_inside_tree()) {
		step(waiting, p_delta);
	}
}
