// What Touch Gesture does while a machine runs.
//
// A long press shows while the finger is down; everything else shows when it lifts. A press is known by the moment in which
// it began, so that one that was long makes nothing else when it ends.
#include "common/ids.h"
#include "kinds/input/fingers.h"
#include "kinds/input/touch.h"
#include "kinds/input/players_event.h"
#include "world/input.h"
#include "world/mouse_place.h"
#include "world/pointer_over_ui.h"

#include <godot_cpp/classes/time.hpp>

namespace {

// In pixels on the screen, and in seconds.
constexpr double SWIPES_WITHIN = 0.8;
constexpr double TAPS_WITHIN = 0.35;
constexpr double TAPS_APART = 48;

/// In the memory: when the state was entered, in microseconds; the presses that were long already; when and where the last
/// tap was that another one can double.
const StringName &entered() { return SC_NAME("entered"); }
const StringName &pressed_long() { return SC_NAME("pressed_long"); }
const StringName &last_tap() { return SC_NAME("last_tap"); }

/// What a finger on the screen presses for everybody else.
const StringName &button_of_taps() { return SC_NAME("Mouse: Left Button"); }

/// In the record of a finger: the machines that have heard of its long press, in whichever state.
const StringName &long_for() { return SC_NAME("long_for"); }

/// The presses that were long for the machine already, as its memory keeps them.
Dictionary told_as_long(const SCMachineBase *machine) {
	Dictionary told;
	for (const Variant &finger : fingers_down(machine).values()) {
		const Dictionary press = finger;
		if (Array(press.get(long_for(), Array())).has((int64_t)machine->get_instance_id())) {
			told[press["since"]] = true;
		}
	}
	return told;
}

double seconds_now() { return (double)Time::get_singleton()->get_ticks_msec() / 1000.0; }

/// One tick with something to tell. Each event can run anything, so the settings are read before the first one.
class Gestures {
	SCMachineBase *const machine;
	Dictionary memory;
	const bool must_start_on_it, mouse_counts;
	const uint64_t node;
	const StringName tap, double_tap, long_press, left, right, up, down, store_place_in;
	const double long_press_seconds, swipe_distance;

	/// p_press: a finger that is down or has lifted.
	bool counts(int64_t finger, const Dictionary &press) const {
		return (finger != MOUSE_FINGER || mouse_counts) && !press.has(only_steers()) && !press.has(has_pinched()) &&
				(!must_start_on_it || began_on_it(press));
	}
	/// The click that builds a tower didn't, though the tower stands there by now. Nor did one that ends a pause.
	bool began_on_it(const Dictionary &press) const {
		if (machine->has_slept_since(pressed_in(press))) {
			return false;
		}
		Dictionary known = press["began_on"];
		const int64_t id = (int64_t)node;
		if (!known.has(id)) {
			known[id] = is_node_at(node_of(node), press["start"]);
		}
		return known[id];
	}

	/// Whether it can be a tap or a long press. What a button took is the button's.
	bool is_free(const Dictionary &press) const { return is_click_free_for(node_of(node), button_taking(press)); }

	void store_place(const Vector2 &on_screen) const {
		if (store_place_in.is_empty() || !machine->still_here()) {
			return;
		}
		Node *target = machine_target(machine);
		const Variant place = world_place_under(target ? target : machine, on_screen);
		if (!is_null_or_freed(place)) {
			store(machine, store_place_in, place);
		}
	}
	void tell(const StringName &event, const Vector2 &on_screen) const {
		store_place(on_screen);
		send_for_player(machine, event);
	}

	void tell_of_tap(const Vector2 &place) {
		const double now = seconds_now();
		const Array last = memory.get(last_tap(), Array());
		const bool is_second = last.size() == 2 && now - (double)last[0] <= TAPS_WITHIN &&
				Vector2(last[1]).distance_to(place) <= TAPS_APART;
		const Array kept = is_second ? Array() : Array::make(now, place);
		memory[last_tap()] = kept;
		machine->keep_presses_so_far(double_tap, button_of_taps(), kept);
		// Where both lead on, the tap would leave the double tap behind.
		if (!is_second || !machine->leads_on(tap) || !machine->leads_on(double_tap)) {
			tell(tap, place);
		}
		if (is_second) {
			tell(double_tap, place);
		}
	}

	const StringName &event_of_swipe(const Vector2 &way) const {
		if (std::abs(way.x) >= std::abs(way.y)) {
			return way.x > 0 ? right : left;
		}
		return way.y > 0 ? down : up;
	}

	void tell_of_lift(const Dictionary &lift) {
		const Vector2 start = lift["start"], way = Vector2(lift["end"]) - start;
		const double seconds = lift["seconds"];
		if ((double)lift["travel"] <= STILL_WITHIN && seconds < long_press_seconds) {
			if (is_free(lift)) {
				tell_of_tap(start);
			}
		} else if (way.length() >= swipe_distance && seconds <= SWIPES_WITHIN) {
			if (const StringName event = event_of_swipe(way); !event.is_empty()) {
				tell(event, start);
			}
		}
	}

public:
	Gestures(SCMachineBase *p_machine, Object *action, const Dictionary &p_memory) :
			machine(p_machine), memory(p_memory), must_start_on_it(SC_SETTING(action, must_start_on_it)),
			mouse_counts(SC_SETTING(action, mouse_counts)),
			node(must_start_on_it ? id_of(node_for_path(machine, SC_SETTING(action, node_path))) : 0),
			tap(SC_SETTING(action, tap_event)), double_tap(SC_SETTING(action, double_tap_event)),
			long_press(SC_SETTING(action, long_press_event)), left(SC_SETTING(action, swipe_left_event)),
			right(SC_SETTING(action, swipe_right_event)), up(SC_SETTING(action, swipe_up_event)),
			down(SC_SETTING(action, swipe_down_event)), store_place_in(SC_SETTING(action, store_place_in)),
			long_press_seconds(SC_SETTING(action, long_press_seconds)),
			swipe_distance(SC_SETTING(action, swipe_distance)) {}

	/// What moves, or is seen by a view that does, may be elsewhere when the finger lifts.
	void note_what_they_began_on(const Dictionary &fingers) const {
		if (must_start_on_it) {
			for (const Variant &press : fingers.values()) {
				began_on_it(press);
			}
		}
	}

	void look_at_held(const Dictionary &fingers) {
		if (long_press.is_empty()) {
			return;
		}
		Dictionary known = memory[pressed_long()];
		const double now = seconds_now();
		const Array keys = fingers.keys();
		for (int64_t i = 0; i < keys.size() && machine->still_here(); i++) {
			Dictionary press = fingers.get(keys[i], Dictionary());
			if (press.is_empty() || known.has(press["since"]) || (double)press["travel"] > STILL_WITHIN ||
					now - (double)press["since"] < long_press_seconds || !counts(keys[i], press) || !is_free(press)) {
				continue;
			}
			known[press["since"]] = true;
			Array told = press.get(long_for(), Array());
			told.push_back((int64_t)machine->get_instance_id());
			press[long_for()] = told;
			tell(long_press, press["where"]);
		}
	}

	void look_at_lifted(const Array &lifted) {
		Dictionary known = memory[pressed_long()];
		for (int64_t i = 0; i < lifted.size() && machine->still_here(); i++) {
			const Dictionary lift = lifted[i];
			// The lift that led to this state is over.
			if ((int64_t)lift["at"] > (int64_t)memory[entered()] && counts(lift["finger"], lift) &&
					!known.erase(lift["since"])) {
				tell_of_lift(lift);
			}
		}
	}
};

struct TouchGesture final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		listen_to_fingers(machine);
		Dictionary memory = machine->slot(index);
		// The first tap may have led here.
		memory[last_tap()] = Array(machine->presses_so_far(SC_SETTING(action, double_tap_event), button_of_taps()));
		memory[pressed_long()] = told_as_long(machine);
		memory[entered()] = (int64_t)Time::get_singleton()->get_ticks_usec();
		machine->finish(index);
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (input_is_swallowed()) {
			return;
		}
		const bool knows_held =
				SC_SETTING(action, must_start_on_it) || !StringName(SC_SETTING(action, long_press_event)).is_empty();
		const Dictionary held = knows_held ? fingers_down(machine) : Dictionary();
		const Array lifted = fingers_lifted(machine);
		if (held.is_empty() && lifted.is_empty()) {
			return;
		}
		Gestures gestures(machine, action, machine->slot(index));
		gestures.note_what_they_began_on(held);
		gestures.look_at_held(held);
		gestures.look_at_lifted(lifted);
	}
};

} // namespace

SC_NATIVES(touch_gesture) { register_native_action<TouchGesture>("touch_gesture"); }
