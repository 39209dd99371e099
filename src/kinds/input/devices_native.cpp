// What the kinds about the player's devices do while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/input/devices.h"
#include "kinds/input/devices_script.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <memory>
#include <utility>

namespace {

// ---- Last Device ----
//
// An update and the change of a device are two roads to the same report, so they share what was told last: one change sends
// one event. When the state is left, that table is emptied.

/// Stores the device. Gives what to send then: the action's event when the device is another one, else nothing.
StringName report_device(SCMachineBase *machine, Object *action, Dictionary told) {
	const StringName store_in = SC_SETTING(action, store_in), store_make_in = SC_SETTING(action, store_pad_kind_in);
	const StringName changed_event = SC_SETTING(action, changed_event);
	const String device = ask_devices(SC_NAME("last_used"));
	const bool has_changed = String(told[SC_NAME("device")]) != device;
	told[SC_NAME("device")] = device;

	store(machine, store_in, device);
	if (!store_make_in.is_empty() && !told.is_empty()) {
		machine->set_value(store_make_in, devices_script().call(SC_NAME("pad_kind"), ask_devices(SC_NAME("last_pad"))));
	}
	return has_changed && !told.is_empty() ? changed_event : StringName();
}

struct LastDevice final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Dictionary memory = machine->slot(index), told;
		told[SC_NAME("device")] = ask_devices(SC_NAME("last_used"));
		const Callable watcher = when_heard(
				machine, action, "Last Device: the device changed", [told](SCMachineBase *hearing, Object *heard) {
					if (hearing->is_running()) {
						pass_on(hearing, StringName(), report_device(hearing, heard, told), Variant());
					}
				});
		memory[SC_NAME("told")] = told;
		memory[SC_NAME("watcher")] = watcher;
		devices_script().call(SC_NAME("watch"), watcher);
		machine->goes_on_with_state(index);
		report_device(machine, action, told);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (!runs_every_frame(action)) {
			machine->finish(index);
		}
		machine->send_event(report_device(machine, action, machine->slot(index)[SC_NAME("told")]));
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		const Dictionary memory = machine->slot(index);
		devices_script().call(SC_NAME("unwatch"), memory[SC_NAME("watcher")]);
		Dictionary(memory[SC_NAME("told")]).clear();
	}
};

// ---- Joypad Connected ----

int64_t count_pads() { return Input::get_singleton()->get_connected_joypads().size(); }

struct JoypadConnected final : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		const auto came_or_went = [](SCMachineBase *hearing, Object *heard, const SCCalledWith &told) {
			const StringName event =
					is_truthy(told[1]) ? SC_SETTING(heard, connected_event) : SC_SETTING(heard, disconnected_event);
			store_count(hearing, SC_SETTING(heard, store_count_in), count_pads());
			pass_on(hearing, StringName(), event, Variant());
		};
		listen(machine, index, Input::get_singleton(), SC_NAME("joy_connection_changed"),
				when_heard(machine, action, "Joypad Connected: a gamepad came or went", came_or_went));
		store_count(machine, SC_SETTING(action, store_count_in), count_pads());
		machine->finish(index);
	}
};

// ---- Vibrate ----

struct Vibrate final : SCNativeAction {
	using K = SCVibrateAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Variant pad = ask_devices(SC_NAME("pad_numbered"), SC_SETTING(action, pad));
		const int device = pad.get_type() == Variant::INT ? (int)pad : -1;
		if ((int)SC_SETTING(action, change) != K::STOP) {
			buzz(machine, action, index, device);
		} else if (device >= 0) {
			Input::get_singleton()->stop_joy_vibration(device);
		}
		machine->finish(index);
	}

private:
	static void buzz(SCMachineBase *machine, Object *action, int index, int device) {
		const double gentle = std::clamp((double)SC_SETTING(action, gentle), 0.0, 1.0);
		const double heavy = std::clamp((double)SC_SETTING(action, heavy), 0.0, 1.0);
		const double seconds = SC_SETTING(action, seconds);
		if (!(seconds > 0)) {
			return;
		}
		if (device >= 0) {
			Input::get_singleton()->start_joy_vibration(device, gentle, heavy, seconds);
		} else if (OS::get_singleton()->has_feature("mobile")) {
			Input::get_singleton()->vibrate_handheld((int32_t)std::min(1000 * seconds, 1e9), std::max(gentle, heavy));
		} else {
			action->call(SC_NAME("_warn_vibrate"), machine, index, count_pads());
		}
	}
};

// ---- Device Motion ----

struct DeviceMotion final : SCReadingAction {
	using K = SCDeviceMotionAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const OS *os = OS::get_singleton();
		if (!os->has_feature("android") && !os->has_feature("ios")) {
			action->call(SC_NAME("_warn_motion"), machine, index, (int)K::NO_SENSORS);
		} else if (const PackedStringArray off = action->call(SC_NAME("switched_off")); !off.is_empty()) {
			action->call(SC_NAME("_warn_motion"), machine, index, (int)K::SWITCHED_OFF, StringName(), Variant(), off);
		}
		SCReadingAction::enter(machine, action, index);
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const Input *input = Input::get_singleton();
		const std::pair<StringName, Vector3> readings[] = {
				{SC_SETTING(action, store_gravity_in), input->get_gravity()},
				{SC_SETTING(action, store_accelerometer_in), input->get_accelerometer()},
				{SC_SETTING(action, store_gyroscope_in), input->get_gyroscope()},
				{SC_SETTING(action, store_magnetometer_in), input->get_magnetometer()},
		};
		for (int sensor = 0; sensor < (int)std::size(readings); sensor++) {
			const auto &[variable, reading] = readings[sensor];
			if (variable.is_empty()) {
				continue;
			}
			const auto warn = [&, &name = variable](const Variant &now) {
				if (is_new_problem(machine, index, sensor)) {
					action->call(SC_NAME("_warn_motion"), machine, index, (int)K::NO_ROOM, name, now);
				}
			};
			// Words stay, too, though a reading could be worded.
			if (const Variant now = machine->get_value(variable); is_text(now)) {
				warn(now);
				continue;
			}
			store_fitted(machine, variable, reading, warn);
			if (!machine->still_here()) {
				return;
			}
		}
	}
};

// ---- Screen Orientation ----

String shape_of(const Window *window) {
	const Vector2i size = window->get_size();
	return size.y > size.x ? "portrait" : "landscape";
}

void store_shape(SCMachineBase *machine, Object *action, int index, const String &shape) {
	const StringName store_in = SC_SETTING(action, store_in);
	if (!store_in.is_empty()) {
		store_fitted(machine, store_in, shape, [&](const Variant &now) {
			action->call(
					SC_NAME("_warn_orientation"), machine, index, (int)SCScreenOrientationAction::NO_ROOM, now, shape);
		});
	}
}

struct ScreenOrientation final : SCListeningAction {
	using K = SCScreenOrientationAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if ((int)SC_SETTING(action, mode) == K::SET) {
			turn_screen(machine, action);
		} else if (machine->is_inside_tree()) {
			Window *window = machine->get_tree()->get_root();
			// The window is the one that calls back.
			const auto changed = [=, last_shape = std::make_shared<String>(shape_of(window))](
										 SCMachineBase *hearing, Object *heard) {
				if (!hearing->is_running()) {
					return;
				}
				const String shape = shape_of(window);
				const bool has_turned = std::exchange(*last_shape, shape) != shape;
				const StringName event = has_turned ? SC_SETTING(heard, changed_event) : Variant(StringName());
				store_shape(hearing, heard, index, shape);
				pass_on(hearing, StringName(), event, Variant());
			};
			listen(machine, index, window, SC_NAME("size_changed"),
					when_heard(machine, action, "Screen Orientation: heard", changed));
			store_shape(machine, action, index, shape_of(window));
		}
		machine->finish(index);
	}

private:
	static void turn_screen(SCMachineBase *machine, Object *action) {
		static uint64_t told_in = 0;
		DisplayServer *display = DisplayServer::get_singleton();
		if (display->has_feature(DisplayServer::FEATURE_ORIENTATION)) {
			display->screen_set_orientation((DisplayServer::ScreenOrientation)(int)SC_SETTING(action, orientation));
		} else if (is_first_in_game(told_in)) {
			action->call(SC_NAME("_warn_orientation"), machine, -1, (int)K::CANNOT_TURN, Variant(), String());
		}
	}
};

} // namespace

SC_NATIVES(devices) {
	register_native_action<LastDevice>("last_device");
	register_native_action<JoypadConnected>("gamepad_connected");
	register_native_action<Vibrate>("vibrate");
	register_native_action<DeviceMotion>("device_motion");
	register_native_action<ScreenOrientation>("screen_orientation");
}
