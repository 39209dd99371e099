// What Ledge Grab does while a machine runs.
//
// Its first update looks for a place to stand on top of the wall that the character touches. From then on it sets the
// character's place in each tick: straight up in the first half of the time, across onto the ledge in the second.
#include "kinds/physics/ledge_grab.h"
#include "kinds/shapes.h"
#include "world/characters.h"

namespace {

template <typename Body, typename V>
bool find_ledge(SCMachineBase *machine, Object *action, Body *body, V &r_ledge) {
	// A fence is no ledge: there is ground behind it, but no way across at that height.
	constexpr double HAIR = std::is_same_v<Body, CharacterBody2D> ? 1.6 : 0.05;
	const double reach =
			number_or_variable(machine, SC_SETTING(action, reach_up), SC_SETTING(action, reach_up_variable));
	const double over = std::max(0.0, (double)SC_SETTING(action, over_the_edge));
	const V into = way_into_wall(body);
	if (!(reach > 0) || !body->is_on_wall() || into == V() || !find_landing(body, reach, into * (float)over, r_ledge)) {
		return false;
	}
	const V up = body->get_up_direction(), here = body->get_global_position();
	const V top = with_rise(here, up, r_ledge.dot(up) + HAIR);
	return is_way_free(body, top, into * (float)over);
}

template <typename Body>
void climb(SCMachineBase *machine, int index, Body *body, double seconds, double delta) {
	using V = SCVectorOf<Body>;
	Dictionary memory = machine->slot(index);
	const double gone = std::min((double)memory[SC_NAME("gone")] + delta, seconds);
	memory[SC_NAME("gone")] = gone;
	const double share = gone / seconds;
	const V up = body->get_up_direction(), from = memory[SC_NAME("from")], way = (V)memory[SC_NAME("to")] - from;
	const V across = with_rise(way, up, 0);
	body->set_global_position(
			from + (way - across) * (float)std::min(2 * share, 1.0) + across * (float)std::max(2 * share - 1, 0.0));
	body->set_velocity(V());
	if (share < 1) {
		return;
	}

	// One short slide down puts it on the floor, as the character itself sees it.
	memory.erase(SC_NAME("to"));
	const double down = std::max((double)body->get_floor_snap_length(), 0.001) / std::max(delta, 0.0001);
	body->set_velocity(up * (float)-down);
	body->move_and_slide();
	body->set_velocity(V());
	machine->finish(index);
}

struct LedgeGrab final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->slot(index)[SC_NAME("to_do")] = true;
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		with_character(
				machine, SC_SETTING(action, body_path), [&](auto *body) { grab(machine, action, index, body, delta); },
				[&](Node *other) {
					machine->slot(index).erase(SC_NAME("to"));
					action->call(SC_NAME("_warn_ledge_grab"), machine, index, other);
					machine->finish(index);
				});
	}

private:
	template <typename Body>
	static void grab(SCMachineBase *machine, Object *action, int index, Body *body, double delta) {
		Dictionary memory = machine->slot(index);
		const double seconds = std::max(0.0001, (double)SC_SETTING(action, seconds));
		if ((bool)memory.get(SC_NAME("to_do"), false)) {
			memory[SC_NAME("to_do")] = false;
			SCVectorOf<Body> ledge;
			if (!find_ledge(machine, action, body, ledge)) {
				machine->finish(index);
				machine->send_event(SC_SETTING(action, no_ledge_event));
				return;
			}
			memory[SC_NAME("from")] = body->get_global_position();
			memory[SC_NAME("to")] = ledge;
			memory[SC_NAME("gone")] = 0.0;
			body->set_velocity(SCVectorOf<Body>());
			if (!goes_on_after(machine, SC_SETTING(action, grabbed_event), body)) {
				return;
			}
		}
		if (memory.has(SC_NAME("to"))) {
			climb(machine, index, body, seconds, delta);
		} else {
			machine->finish(index);
		}
	}
};

} // namespace

SC_NATIVES(ledge_grab) { register_native_action<LedgeGrab>("ledge_grab"); }
