// What Ledge Grab does while a machine runs.
//
// Its first update looks for a place to stand on top of the wall that the character touches. From then on it sets the
// character's place in each tick: straight up in the first half of the time, across onto the ledge in the second.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/ledge_grab.h"
#include "world/characters.h"

#include <utility>

namespace {

struct Climb {
	/// It is still to look for a ledge.
	bool to_do = false;
	/// Vectors of the character's world. Without a place to climb to, there is no climb.
	Variant from, to;
	/// In seconds.
	double gone = 0;
	/// What it climbs onto, and where that was: a platform goes on meanwhile.
	Variant ledge, ledge_was;

	static void each(auto &&field) {
		field(SC_NAME("to_do"), &Climb::to_do);
		field(SC_NAME("from"), &Climb::from);
		field(SC_NAME("to"), &Climb::to);
		field(SC_NAME("gone"), &Climb::gone);
	}
};

template <typename Body>
bool find_ledge(SCMachineBase *machine, Object *action, Body *body, Climb &r_climb) {
	using V = SCVectorOf<Body>;
	// A fence is no ledge: there is ground behind it, but no way across at that height.
	constexpr double HAIR = std::is_same_v<Body, CharacterBody2D> ? 1.6 : 0.05;
	const double reach =
			number_or_variable(machine, SC_SETTING(action, reach_up), SC_SETTING(action, reach_up_variable));
	const double over = std::max(0.0, (double)SC_SETTING(action, over_the_edge));
	const V up = body->get_up_direction(), here = body->get_global_position();
	return reach > 0 && any_touched_wall(body, [&](const V &into, const V &) {
		const V across = into * (float)over;
		V landing;
		Object *ledge = nullptr;
		if (!find_landing(body, reach, across, landing, ledge) ||
				!is_way_free(body, with_rise(here, up, landing.dot(up) + HAIR), across)) {
			return false;
		}
		r_climb = {
				.from = here, .to = landing, .ledge = ledge, .ledge_was = node_position(Object::cast_to<Node>(ledge))};
		return true;
	});
}

template <typename V>
void go_along_with_ledge(Climb &climb) {
	if (const Node *ledge = live_node(climb.ledge)) {
		const V here = node_position(ledge), way = here - (V)climb.ledge_was;
		climb.from = (V)climb.from + way;
		climb.to = (V)climb.to + way;
		climb.ledge_was = here;
	}
}

template <typename Body>
void go_up(SCMachineBase *machine, int index, Climb &climb, Body *body, double seconds, double delta) {
	using V = SCVectorOf<Body>;
	go_along_with_ledge<V>(climb);
	climb.gone = std::min(climb.gone + delta, seconds);
	const double share = climb.gone / seconds;
	const V up = body->get_up_direction(), from = climb.from, way = (V)climb.to - from;
	const V across = with_rise(way, up, 0);
	body->set_global_position(
			from + (way - across) * (float)std::min(2 * share, 1.0) + across * (float)std::max(2 * share - 1, 0.0));
	body->set_velocity(V());
	if (share < 1) {
		return;
	}

	// One short slide down puts it on the floor, as the character itself sees it.
	climb.to = Variant();
	const double down = std::max((double)body->get_floor_snap_length(), 0.001) / std::max(delta, 0.0001);
	body->set_velocity(up * (float)-down);
	body->move_and_slide();
	body->set_velocity(V());
	machine->finish(index);
}

struct LedgeGrab final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<Climb>(index).to_do = true;
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		with_character(
				machine, SC_SETTING(action, body_path), [&](auto *body) { grab(machine, action, index, body, delta); },
				[&](Node *other) {
					machine->memory<Climb>(index).to = Variant();
					action->call(SC_NAME("_warn_ledge_grab"), machine, index, other);
					machine->finish(index);
				});
	}

private:
	template <typename Body>
	static void grab(SCMachineBase *machine, Object *action, int index, Body *body, double delta) {
		Climb &climb = machine->memory<Climb>(index);
		const double seconds = std::max(0.0001, (double)SC_SETTING(action, seconds));
		if (std::exchange(climb.to_do, false)) {
			if (!find_ledge(machine, action, body, climb)) {
				machine->finish(index);
				machine->send_event(SC_SETTING(action, no_ledge_event));
				return;
			}
			body->set_velocity(SCVectorOf<Body>());
			if (!goes_on_after(machine, SC_SETTING(action, grabbed_event), body)) {
				return;
			}
		}
		if (climb.to.get_type() != Variant::NIL) {
			go_up(machine, index, climb, body, seconds, delta);
		} else {
			machine->finish(index);
		}
	}
};

} // namespace

SC_NATIVES(ledge_grab) { register_native_action<LedgeGrab>("ledge_grab"); }
