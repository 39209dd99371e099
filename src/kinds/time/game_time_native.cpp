// What Get Time and Set Time Scale do while a machine runs.
#include "common/callable.h"
#include "common/helper_of.h"
#include "common/ids.h"
#include "design/state.h"
#include "kinds/action_shapes.h"
#include "kinds/time/game_time.h"
#include "kinds/time/standstill.h"
#include "world/in_the_game.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/window.hpp>

#include <cmath>

namespace {

// ---- Get Time ----

struct GetTime final : SCReadingAction {
	using K = SCGetTimeAction;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const int64_t what = SC_SETTING(action, what);
		const StringName store_in = SC_SETTING(action, store_in);
		if (what == K::SYSTEM_TIME) {
			store_time_of_day(machine, action, index, store_in);
		} else if (store_in.is_empty()) {
			warn(machine, action, index, K::NO_STORE);
		} else {
			put(machine, action, index, 0, store_in, seconds_of(machine, action, index, what));
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, K::Problem which,
			const Variant &about = Variant(), const Variant &now = Variant(), const Variant &value = Variant()) {
		action->call(SC_NAME("_warn_time"), machine, index, which, about, now, value);
	}

	/// place: which of the action's variables this is.
	static void put(SCMachineBase *machine, Object *action, int index, int place, const StringName &variable,
			const Variant &time) {
		if (variable.is_empty()) {
			return;
		}
		store_fitted(machine, variable, time, [&](const Variant &now) {
			if (is_new_problem(machine, index, K::NOT_A_TIME + place)) {
				warn(machine, action, index, K::NOT_A_TIME, variable, now, time);
			}
		});
	}

	static void store_time_of_day(SCMachineBase *machine, Object *action, int index, const StringName &store_in) {
		const StringName hour = SC_SETTING(action, store_hour_in), minute = SC_SETTING(action, store_minute_in),
						 second = SC_SETTING(action, store_second_in);
		if (store_in.is_empty() && hour.is_empty() && minute.is_empty() && second.is_empty()) {
			if (is_new_problem(machine, index, K::NO_STORE_FOR_TIME_OF_DAY)) {
				warn(machine, action, index, K::NO_STORE_FOR_TIME_OF_DAY);
			}
			return;
		}
		const Dictionary now = Time::get_singleton()->get_time_dict_from_system();
		const String in_words = Time::get_singleton()->get_time_string_from_system();
		put(machine, action, index, 0, store_in, in_words);
		put(machine, action, index, 1, hour, now["hour"]);
		put(machine, action, index, 2, minute, now["minute"]);
		put(machine, action, index, 3, second, now["second"]);
	}

	static double seconds_of(SCMachineBase *machine, Object *action, int index, int64_t what) {
		switch (what) {
			case K::IN_THIS_STATE: return machine->state_time();
			case K::DELTA:
				return Engine::get_singleton()->is_in_physics_frame() ? machine->get_physics_process_delta_time()
																	  : machine->get_process_delta_time();
			case K::SINCE_SCENE_STARTED: return seconds_of_scene(machine, action, index);
			default: return Time::get_singleton()->get_ticks_msec() / 1000.0;
		}
	}

	static double seconds_of_scene(SCMachineBase *machine, Object *action, int index) {
		if (!machine->is_inside_tree()) {
			return 0;
		}
		const Node *root = machine->get_tree()->get_root();
		const Node *scene = machine;
		while (scene->get_parent() && scene->get_parent() != root) {
			scene = scene->get_parent();
		}
		if (scene->get_parent() != root) {
			return 0;
		}
		const int64_t now = Time::get_singleton()->get_ticks_msec();
		Dictionary began = K::_scenes_began();
		const Variant id = scene->get_instance_id();
		if (!began.has(id)) {
			began[id] = now;
			warn(machine, action, index, K::SCENE_START_UNSEEN, scene);
		}
		return (now - (int64_t)began.get(id, now)) / 1000.0;
	}
};

// ---- Set Time Scale ----

/// As it was last put here. When the engine has another one, a script has set that since.
double last_put = 1.0;
/// The scale from before the first that is in force, and what had last been put here until then.
double scale_before = 1.0, last_put_before = 1.0;

double scale_now() { return Engine::get_singleton()->get_time_scale(); }

void set_scale(double scale) {
	Engine *engine = Engine::get_singleton();
	engine->set_time_scale(scale);
	last_put = scale;
	if (SceneTree *tree = Object::cast_to<SceneTree>(engine->get_main_loop()); tree && scale == 0) {
		SCStandstill::begin(tree);
	}
}

/// As the newest has it whose machine isn't disabled.
double scale_in_force() {
	const Array in_force = SCSetTimeScaleAction::_in_force();
	for (int64_t i = in_force.size(); i-- > 0;) {
		const Array entry = in_force[i];
		if (!disabled_by(node_of((uint64_t)entry[2]))) {
			return entry[1];
		}
	}
	return scale_before;
}

/// To be called before the scale is put while some are in force: what a script has set since is what to come back to. But not its
/// slow motion, which it ends by itself.
void notice_scripts() {
	const double now = scale_now();
	if (now != last_put && now >= 1) {
		scale_before = now;
	}
}

/// To be called when somebody stands still for a while, and after it. Until then his states can't end, and a hit stop would last
/// as long as the talk.
void work_out_scale() {
	if (!SCSetTimeScaleAction::_in_force().is_empty()) {
		notice_scripts();
		set_scale(scale_in_force());
	}
}

/// Once the last one has ended. What a script has set meanwhile stays.
void put_back_scale() {
	if (scale_now() == last_put) {
		set_scale(scale_before);
	}
	last_put = last_put_before;
}

/// How fast time runs without what ends with a state.
double lasting_scale() { return SCSetTimeScaleAction::_in_force().is_empty() ? scale_now() : scale_before; }
/// By a script, for a moment. A speed above normal is one that the player has chosen.
bool is_slow_motion_by_script() {
	const double scale = lasting_scale();
	return scale > 0 && scale < 1 &&
			scale != (SCSetTimeScaleAction::_in_force().is_empty() ? last_put : last_put_before);
}
/// Players may have changed the file that it comes from.
void set_lasting_scale(double scale) {
	if (!(scale > 0) || !std::isfinite(scale)) {
		return;
	}
	scale_before = last_put_before = scale;
	if (SCSetTimeScaleAction::_in_force().is_empty()) {
		set_scale(scale);
	}
}

struct SetTimeScale final : SCNativeAction {
	using K = SCSetTimeScaleAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		double scale = wanted_scale(machine, action);
		if (SC_SETTING(action, restore_on_exit)) {
			Array in_force = K::_in_force();
			if (in_force.is_empty()) {
				scale_before = scale_now();
				last_put_before = last_put;
			} else {
				notice_scripts();
			}
			// A script that ends its slow motion meanwhile changes nothing then, and wouldn't be noticed.
			if (scale == 1 && scale_before < 1 && scale_before != last_put_before) {
				scale_before = 1;
			}
			in_force.push_back(Array::make(++last_entry, scale, machine->get_instance_id()));
			machine->slot(index)[SC_NAME("mine")] = last_entry;
			machine->goes_on_with_state(index);
			scale = scale_in_force();
		}
		set_scale(scale);
		machine->finish(index);
		if (scale == 0 && SC_SETTING(action, restore_on_exit)) {
			look_for_standstill(machine, action, index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		// The setting may read otherwise by now, but what this run has put in force ends with it.
		const int64_t mine = machine->slot(index).get(SC_NAME("mine"), 0);
		Array in_force = K::_in_force();
		for (int64_t i = 0; i < in_force.size(); i++) {
			if ((int64_t)Array(in_force[i])[0] == mine) {
				in_force.remove_at(i);
				break;
			}
		}
		if (!SC_SETTING(action, restore_on_exit)) {
			return;
		}
		if (in_force.is_empty()) {
			put_back_scale();
		} else {
			work_out_scale();
		}
	}

private:
	int64_t last_entry = 0;

	/// Some states wait for their own end, and with it for time to go on. One in which the player reads or decides may take long.
	static void look_for_standstill(SCMachineBase *machine, const Object *action, int index) {
		constexpr double LONG = 5;
		const Ref<SCMachineState> state = machine->running_state();
		if (state.is_null() || !state->waits_for_finish()) {
			return;
		}
		const auto look = [index, action_id = action->get_instance_id()](SCMachineBase *waiting) {
			Object *scales = ObjectDB::get_instance(action_id);
			const Object *held = waiting->action_without_time();
			if (scales && held && scale_now() == 0) {
				scales->call(SC_NAME("_warn_standstill"), waiting, index,
						Ref<SCMachineState>(waiting->running_state())->state_name, title_of(held));
			}
		};
		machine->finish_after(index, LONG, when_called(machine, "Set Time Scale: does time stand still?", look), true);
	}

	static double wanted_scale(SCMachineBase *machine, Object *action) {
		const double scale =
				number_or_variable(machine, SC_SETTING(action, time_scale), SC_SETTING(action, time_scale_variable));
		return scale > 0 ? scale : 0;
	}
};

} // namespace

SC_NATIVES(game_time) {
	register_native_action<GetTime>("get_time");
	register_native_action<SetTimeScale>("set_time_scale");
	register_native_helper("work_out_time_scale", &helper_of<&work_out_scale>);
	register_native_helper("lasting_time_scale", &helper_of<&lasting_scale>);
	register_native_helper("is_slow_motion_by_script", &helper_of<&is_slow_motion_by_script>);
	register_native_helper("set_lasting_time_scale", &helper_of<&set_lasting_scale>);
}
