// The kinds about the player's devices; see the header.
#include "kinds/input/devices.h"

#include "kinds/input/devices_script.h"

#include <godot_cpp/classes/project_settings.hpp>

// ---- Last Device ----

void SCLastDeviceAction::_bind_methods() {
	using K = SCLastDeviceAction;
	about<K>("Put which device the player used last into a variable, as keyboard, mouse, gamepad or touch, and send an "
			 "event when it changes, so that the buttons shown on screen can change with it, from Press E at the "
			 "keyboard to Press A on a gamepad.");
	setting<&K::store_in>("The variable the device goes into, as one of the words keyboard, mouse, gamepad or touch.");
	setting<&K::store_pad_kind_in>(
			"The variable the make of the gamepad goes into, as one of the words xbox, playstation, nintendo or other, "
			"to show the right button pictures. Empty stores nothing.");
	setting<&K::changed_event>("Sent when the player changes to another device. Empty sends nothing.");
}

String SCLastDeviceAction::_summary() const {
	const String line = vformat("%s = the device used last", store_in);
	return changed_event.is_empty() ? line : line + vformat(", and a change sends %s", changed_event);
}

// ---- Joypad Connected ----

void SCJoypadConnectedAction::_bind_methods() {
	using K = SCJoypadConnectedAction;
	about<K>("Count the gamepads plugged in, and send an event when one is plugged in or taken out while the state "
			 "runs. The game can pause when the player's gamepad loses its battery, or say Press Start when a second "
			 "player plugs one in.");
	setting<&K::store_count_in>(
			"The variable the number of gamepads plugged in goes into, kept up to date while the state runs.");
	setting<&K::connected_event>("Sent when a gamepad is plugged in. Empty sends nothing.");
	setting<&K::disconnected_event>("Sent when a gamepad is taken out or its battery runs down. Empty sends nothing.");
}

String SCJoypadConnectedAction::_summary() const {
	PackedStringArray changes;
	if (!connected_event.is_empty()) {
		changes.push_back(vformat("connected sends %s", connected_event));
	}
	if (!disconnected_event.is_empty()) {
		changes.push_back(vformat("disconnected sends %s", disconnected_event));
	}
	return changes.is_empty() ? vformat("%s = the number of gamepads connected", store_count_in)
							  : "A gamepad " + String(", ").join(changes);
}

// ---- Vibrate ----

void SCVibrateAction::_bind_methods() {
	using K = SCVibrateAction;
	about<K>("Make a gamepad buzz, for a hit taken, an explosion close by or an engine running, or stop a buzz that is "
			 "still going. On a phone or tablet with no gamepad the device itself buzzes.");
	setting<&K::change>(choices<K::Change>({{"VIBRATE", "Vibrate"}, {"STOP", "Stop"}}), "What to do.");
	setting<&K::pad>(range("0,8,1,or_greater,hide_slider"),
			"Which gamepad. 0 is the one the player used last, 1 the first connected, 2 the second, and so on.");
	const auto is_buzzing = [](const K &k) { return k.change != STOP; };
	setting<&K::gentle>(range("0.0,1.0,0.01"),
			"How hard the gentle, fast buzz is, from 0 to 1, for small things such as a footstep or a tick.")
			.shown_if(is_buzzing);
	setting<&K::heavy>(range("0.0,1.0,0.01"),
			"How hard the heavy, slow rumble is, from 0 to 1, for big things such as an explosion or a crash.")
			.shown_if(is_buzzing);
	setting<&K::seconds>(SC::seconds(), "How long it buzzes, in seconds. 0 does not buzz.").shown_if(is_buzzing);
	ClassDB::bind_method(D_METHOD("_warn_vibrate", "m", "index", "plugged"), &K::_warn_vibrate);
}

String SCVibrateAction::_summary() const {
	const String which = pad < 1 ? String("the pad used last") : vformat("pad %d", pad);
	return change == STOP ? vformat("Stop %s buzzing", which) : vformat("Buzz %s for %s s", which, number(seconds));
}

void SCVibrateAction::_warn_vibrate(SCMachineBase *m, int index, int plugged) {
	if (plugged == 0) {
		complain(m, index,
				"no gamepad is plugged in, so nothing buzzes. A computer cannot buzz by itself, so plug in a gamepad "
				"that can.");
	} else {
		complain(m, index,
				"Pad is %d, and only %d gamepad%s plugged in, so nothing buzzes. Use 0 for the one the player used "
				"last.",
				pad, plugged, plugged == 1 ? " is" : "s are");
	}
}

// ---- Device Motion ----

void SCDeviceMotionAction::_bind_methods() {
	using K = SCDeviceMotionAction;
	about<K>("Read the motion sensors of a phone or tablet, to steer by tilting it or to notice a shake. Each reading "
			 "is three numbers, X, Y and Z. Only phones and tablets have these sensors, and elsewhere every reading is "
			 "(0, 0, 0). Each sensor must also be switched on in Project Settings, under Input Devices > Sensors.");
	setting<&K::store_gravity_in>(
			"Put which way is down, as the device is held, in this variable. Tilting the device moves it. Empty stores "
			"nothing.");
	setting<&K::store_accelerometer_in>(
			"Put how hard the device is pushed about in this variable, gravity included, in metres per second per "
			"second. A shake makes it jump. Empty stores nothing.");
	setting<&K::store_gyroscope_in>(
			"Put how fast the device turns around each of its three axes in this variable, in radians a second. Empty "
			"stores nothing.");
	setting<&K::store_magnetometer_in>(
			"Put the direction of the Earth's magnetic field through the device in this variable, in microteslas. "
			"Empty stores nothing.");
	ClassDB::bind_static_method(get_class_static(), D_METHOD("sensors"), &K::sensors);
	ClassDB::bind_method(D_METHOD("switched_off"), &K::switched_off);
	ClassDB::bind_method(D_METHOD("_warn_motion", "m", "index", "which", "variable", "now", "off"), &K::_warn_motion,
			DEFVAL(StringName()), DEFVAL(Variant()), DEFVAL(PackedStringArray()));
}

Array SCDeviceMotionAction::sensors() {
	Array rows;
	for (const char *word : {"gravity", "accelerometer", "gyroscope", "magnetometer"}) {
		rows.push_back(Array::make(StringName(vformat("store_%s_in", word)), String(word),
				vformat("input_devices/sensors/enable_%s", word)));
	}
	return rows;
}

String SCDeviceMotionAction::_summary() const {
	PackedStringArray readings;
	for (const Variant &each : sensors()) {
		const Array sensor = each;
		if (const String variable = get(sensor[0]); !variable.is_empty()) {
			readings.push_back(vformat("%s = the %s", variable, sensor[1]));
		}
	}
	return readings.is_empty() ? "Read the phone's motion sensors (pick a variable)" : String(", ").join(readings);
}

PackedStringArray SCDeviceMotionAction::switched_off() const {
	PackedStringArray off;
	for (const Variant &each : sensors()) {
		const Array sensor = each;
		if (!String(get(sensor[0])).is_empty() &&
				!(bool)ProjectSettings::get_singleton()->get_setting(sensor[2], false)) {
			off.push_back(sensor[1]);
		}
	}
	return off;
}

void SCDeviceMotionAction::_warn_motion(SCMachineBase *m, int index, int which, const StringName &variable,
		const Variant &now, const PackedStringArray &off) {
	static uint64_t told_in = 0;
	if (which == NO_SENSORS && is_first_in_game(told_in)) {
		say_warning(
				vformat("Device Motion on %s: this computer has no motion sensors, so every reading is (0, 0, 0). Only "
						"phones and tablets have them, so try the game on one.",
						name_of(m)));
	} else if (which == SWITCHED_OFF) {
		PackedStringArray ticks;
		for (const String &word : off) {
			ticks.push_back("Enable " + word.capitalize());
		}
		const bool is_one = off.size() == 1;
		complain(m, index,
				"the %s %s switched off in Project Settings, so %s (0, 0, 0). Tick %s under Input Devices > Sensors.",
				String(" and ").join(off), is_one ? "is" : "are", is_one ? "it reads" : "they read",
				String(", ").join(ticks));
	} else if (which == NO_ROOM) {
		complain(m, index,
				"%s holds %s, and a reading is a Vector3, so it was not changed. Store it in a Vector3 variable.",
				variable, kind_in_words(now));
	}
}

// ---- Screen Orientation ----

void SCScreenOrientationAction::_bind_methods() {
	using K = SCScreenOrientationAction;
	about<K>(
			"Get which way the screen is held, as the word portrait or landscape, and send an event each time it turns "
			"while the state runs. This works everywhere, as it goes by the shape of the game's window. Or turn the "
			"screen, which only phones and tablets can do. The orientation a game starts in is a project setting.");
	setting<&K::mode>(
			choices<K::Mode>({{"GET", "Get"}, {"SET", "Set"}}), "Get reads which way the screen is. Set turns it.");
	setting<&K::store_in>(
			"The variable that receives the word portrait or landscape. It is portrait when the screen is taller than "
			"it is wide.")
			.shown_for<&K::mode>({GET});
	setting<&K::changed_event>(
			"Sent each time the screen turns from portrait to landscape or back while the state runs. Empty sends "
			"nothing.")
			.shown_for<&K::mode>({GET});
	setting<&K::orientation>(choices<K::Orientation>({{"LANDSCAPE", "Landscape"}, {"PORTRAIT", "Portrait"},
									 {"REVERSE_LANDSCAPE", "Reverse Landscape"},
									 {"REVERSE_PORTRAIT", "Reverse Portrait"}, {"SENSOR_LANDSCAPE", "Sensor Landscape"},
									 {"SENSOR_PORTRAIT", "Sensor Portrait"}, {"SENSOR", "Sensor"}}),
			"The way to turn the screen. With the Sensor ones it follows the way the player holds the device.")
			.shown_if([](const K &k) { return k.mode != GET; });
	ClassDB::bind_static_method(get_class_static(), D_METHOD("words"), &K::words);
	ClassDB::bind_method(D_METHOD("_warn_orientation", "m", "index", "which", "now", "words"), &K::_warn_orientation);
}

PackedStringArray SCScreenOrientationAction::words() {
	PackedStringArray all;
	for (const char *each : {"landscape", "portrait", "reverse landscape", "reverse portrait", "sensor landscape",
				 "sensor portrait", "whichever way it is held"}) {
		all.push_back(each);
	}
	return all;
}

String SCScreenOrientationAction::_summary() const {
	if (mode == SET) {
		const PackedStringArray all = words();
		return orientation >= 0 && orientation < all.size() ? vformat("Turn the screen to %s", all[orientation])
															: String();
	}
	PackedStringArray parts;
	if (!store_in.is_empty()) {
		parts.push_back(vformat("%s = portrait or landscape", store_in));
	}
	if (!changed_event.is_empty()) {
		parts.push_back(vformat("turning sends %s", changed_event));
	}
	return parts.is_empty() ? "Read which way the screen is held (pick a variable)" : String(", ").join(parts);
}

void SCScreenOrientationAction::_warn_orientation(
		SCMachineBase *m, int index, int which, const Variant &now, const String &words) {
	if (which == CANNOT_TURN) {
		say_warning(
				vformat("Screen Orientation on %s: this computer's screen cannot be turned, so it stays as it is. Only "
						"phones and tablets turn, so try the game on one.",
						name_of(m)));
	} else {
		complain(m, index,
				"%s holds %s, and this gives the word %s, so it was not changed. Store it in a String variable.",
				store_in, kind_in_words(now), words);
	}
}
