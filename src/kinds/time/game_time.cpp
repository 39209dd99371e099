// The time kinds; see the header.
#include "kinds/time/game_time.h"

#include "common/callable.h"
#include "common/names.h"
#include "common/unloading.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

#include <atomic>
#include <memory>
#include <mutex>

// ---- When scenes began ----

struct TimeRecords {
	TypedDictionary<int64_t, int64_t> scenes_began;
	TypedArray<Array> in_force;
	/// The root that is watched, and how.
	std::atomic<uint64_t> watched = 0;
	Callable begins, ends;
};
static std::unique_ptr<TimeRecords> time_records;
static TimeRecords &records() {
	// Levels that load on other threads make Get Times, too.
	static std::mutex mutex;
	const std::lock_guard lock(mutex);
	if (!time_records) {
		time_records = std::make_unique<TimeRecords>();
	}
	return *time_records;
}

SC_AT_UNLOADING(time_records) {
	if (time_records && time_records->watched) {
		if (Object *root = ObjectDB::get_instance(time_records->watched)) {
			root->disconnect(SC_NAME("child_entered_tree"), time_records->begins);
			root->disconnect(SC_NAME("child_exiting_tree"), time_records->ends);
		}
	}
	time_records.reset();
}

static void watch_scene_starts() {
	if (Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	const SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	Window *root = tree ? tree->get_root() : nullptr;
	if (!root) {
		return;
	}
	TimeRecords &known = records();
	if (known.watched.exchange(root->get_instance_id()) == root->get_instance_id()) {
		return;
	}
	known.begins = when_called(root, "Get Time: a scene begins", [](Window *, const Variant &scene) {
		if (const Node *node = live_node(scene)) {
			SCGetTimeAction::_scenes_began()[node->get_instance_id()] = Time::get_singleton()->get_ticks_msec();
		}
	});
	known.ends = when_called(root, "Get Time: a scene ends", [](Window *, const Variant &scene) {
		if (const Node *node = live_node(scene)) {
			SCGetTimeAction::_scenes_began().erase(node->get_instance_id());
		}
	});
	root->connect(SC_NAME("child_entered_tree"), known.begins);
	root->connect(SC_NAME("child_exiting_tree"), known.ends);
}

// ---- Get Time ----

/// Whoever makes a Get Time will want to know when its scene began.
void SCGetTimeAction::set_starting_values() { watch_scene_starts(); }

Dictionary SCGetTimeAction::_scenes_began() { return records().scenes_began; }

void SCGetTimeAction::_bind_methods() {
	using K = SCGetTimeAction;
	about<K>("Put a time into a variable. It can be how long the game has been running, how long this scene or this "
			 "state has been going, the time of day on the player's clock, or how long the last frame took. Note the "
			 "time a race starts and take it from the time it ends. Show the real time on a wristwatch in the game, "
			 "turn the lights on in the evening, or move something by a speed times the frame's time. Since Startup "
			 "and Since Scene Started are in real seconds, as Godot's Time.get_ticks_msec counts them. They carry on "
			 "while the game is paused and are not slowed by Set Time Scale. In This State is the machine's own clock "
			 "for the state, which stops while the game is paused and follows Set Time Scale, as the Timeout check's "
			 "does. Timer counts a stopwatch in game time.");
	setting<&K::what>(choices<What>({{"SINCE_STARTUP", "Since Startup"}, {"SINCE_SCENE_STARTED", "Since Scene Started"},
							  {"IN_THIS_STATE", "In This State"}, {"SYSTEM_TIME", "System Time"}, {"DELTA", "Delta"}}),
			"Which time to read.");
	setting<&K::store_in>(
			"The variable the time goes into. It holds a float of seconds, or for System Time the time of day as text, "
			"such as 14:05:09.");
	setting<&K::store_hour_in>(
			"For System Time, the int variable the hour goes into, from 0 to 23. Empty keeps nothing.")
			.shown_for<&K::what>({SYSTEM_TIME});
	setting<&K::store_minute_in>(
			"For System Time, the int variable the minute goes into, from 0 to 59. Empty keeps nothing.")
			.shown_for<&K::what>({SYSTEM_TIME});
	setting<&K::store_second_in>(
			"For System Time, the int variable the second goes into, from 0 to 59. Empty keeps nothing.")
			.shown_for<&K::what>({SYSTEM_TIME});

	ClassDB::bind_method(D_METHOD("_warn_time", "m", "index", "which", "about", "now", "value"), &K::_warn_time);
	ClassDB::bind_static_method(get_class_static(), D_METHOD("_scenes_began"), &K::_scenes_began);
}

TypedArray<StringName> SCGetTimeAction::_optional_names() const {
	return what == SYSTEM_TIME ? TypedArray<StringName>(Array::make(SC_NAME("store_in"))) : TypedArray<StringName>();
}

String SCGetTimeAction::_summary() const {
	switch (what) {
		case SINCE_SCENE_STARTED: return vformat("%s = seconds since the scene started", store_in);
		case IN_THIS_STATE: return vformat("%s = seconds in this state", store_in);
		case DELTA: return vformat("%s = the last frame's delta", store_in);
		case SYSTEM_TIME: break;
		default: return vformat("%s = seconds since startup", store_in);
	}
	PackedStringArray parts;
	const std::pair<StringName, const char *> stores[] = {{store_in, "the time of day"}, {store_hour_in, "the hour"},
			{store_minute_in, "the minute"}, {store_second_in, "the second"}};
	for (const auto &[variable, part] : stores) {
		if (!variable.is_empty()) {
			parts.push_back(vformat("%s = %s", variable, part));
		}
	}
	return parts.is_empty() ? "Get the time of day " + not_picked() : String(", ").join(parts);
}

void SCGetTimeAction::_warn_time(
		SCMachineBase *m, int index, int which, const Variant &about, const Variant &now, const Variant &value) {
	switch (which) {
		case NO_STORE_FOR_TIME_OF_DAY:
			complain(
					m, index, " has no variable to put the time of day in. Pick one under Store In, or Store Hour In.");
			break;
		case NO_STORE: complain(m, index, " has no variable to put the time in. Pick one under Store In."); break;
		case SCENE_START_UNSEEN:
			if (const Node *scene = live_node(about)) {
				complain(m, index,
						" could not see %s begin, as its design was loaded after that, so Since Scene Started counts "
						"from now.",
						name_of(scene));
			}
			break;
		case NOT_A_TIME:
			complain(m, index,
					"%s holds %s, and this time is %s, so it was not changed. Store it in a variable of that kind.",
					about, kind_in_words(now), kind_in_words(value));
			break;
		default: break;
	}
}

// ---- Set Time Scale ----

Array SCSetTimeScaleAction::_in_force() { return records().in_force; }

void SCSetTimeScaleAction::_bind_methods() {
	using K = SCSetTimeScaleAction;
	about<K>("Speed the game up or slow it down, for a hit stop, a slow-motion finish or a pause. One is normal speed, "
			 "zero is frozen. A menu that fades in needs Pause Game instead, since its fading would stand still, too.");
	setting<&K::time_scale>(
			range("0.0,4.0,0.05"), "How fast time runs. Zero freezes everything that follows the clock.");
	setting<&K::time_scale_variable>("Read it from this variable instead.");
	setting<&K::restore_on_exit>(
			"Put it back when the state is left. Keeps a slow-motion state honest. When slow-downs overlap, the game "
			"goes back to the one still in force, and to its normal speed once the last has ended.");

	ClassDB::bind_static_method(get_class_static(), D_METHOD("_in_force"), &K::_in_force);
	ClassDB::bind_method(D_METHOD("_warn_standstill", "m", "index", "waiting", "held"), &K::_warn_standstill);
}

void SCSetTimeScaleAction::_warn_standstill(
		SCMachineBase *m, int index, const StringName &waiting, const String &held) {
	complain(m, index,
			"time stands still, and %s still waits for %s, which can't end before time goes on. Tick Real Time on a "
			"Wait, and let anything else come before or after.",
			waiting, held);
}

String SCSetTimeScaleAction::_summary() const { return vformat("Time runs at %s", number(time_scale)); }
