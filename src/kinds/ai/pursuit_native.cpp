// What Chase, Flee and Search Last Known do while a machine runs.
//
// Each tick reads the settings first, then moves the body, and sends its event last: an event can end the state, free
// anybody, or let another machine that shares the template fill the settings.
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/pursuit.h"
#include "kinds/obstacles.h"
#include "kinds/reaching.h"
#include "kinds/steering.h"
#include "sc_fast_lane.h"
#include "world/body_notes.h"
#include "world/facing.h"
#include "world/senses.h"

namespace {

// ---- Chase ----

struct Chase final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<SCArrival>(index) = {};
		const StringName variable = SC_SETTING(action, target_variable);
		Node *body = steered_body(machine, action);
		if (variable.is_empty() || (bool)SC_SETTING(action, finish_on_arrival) || !body) {
			return;
		}
		if (SCFastLane *lane = lane_instead_of(machine, action, body)) {
			// The lane says nothing of a variable that can't hold a target.
			find_target(machine, action, index, body);
			const int64_t job = lane->add_chase(true, machine, body, variable, (float)SC_SETTING(action, speed),
					(float)SC_SETTING(action, stop_within), SC_SETTING(action, reached_event), false);
			machine->rest_in_lane(index, lane, job);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = steered_body(machine, action);
		if (!body) {
			machine->finish(index);
			return;
		}
		SCStride stride = stride_of(machine, action, body, delta);
		const double stop_within = SC_SETTING(action, stop_within);
		const StringName event = SC_SETTING(action, reached_event);
		const bool finishes = SC_SETTING(action, finish_on_arrival);
		Node *target = find_target(machine, action, index, body);
		const bool was_there = machine->memory<SCArrival>(index).there;
		const bool walks_beside = target && was_there &&
				keeps_pace(ai_distance(body, node_position(target), stride.falls) - stop_within, stride);
		const bool minds_floors = stride.falls && !hovers(target, body, machine->memory<SCArrival>(index));
		const Variant beside = target && minds_floors ? place_to_get_down_to(body, target, stop_within) : Variant();
		const bool gets_down = beside.get_type() != Variant::NIL;
		bool is_near = false;
		if (gets_down) {
			// The mesh would lead him back up to the edge.
			step_straight_toward(machine, body, beside, ai_distance(body, beside, stride.falls), stride);
		} else if (target) {
			is_near = steer_toward(machine, body, node_position(target), stop_within, stride) || walks_beside;
		}
		SCArrival &arrival = machine->memory<SCArrival>(index);
		const bool is_there = !gets_down && has_come_to(body, target, is_near, arrival, stop_within, minds_floors);
		arrival.there = is_there;
		if (is_there) {
			look_toward(body, node_position(target), stride);
		}
		if (!target) {
			halt_body(machine, body, stride);
		} else if (is_there && !was_there && finishes) {
			send_and_finish(machine, index, event, target);
		} else if (is_there && !was_there) {
			machine->send_event(event, target);
		}
	}
};

// ---- Flee ----

/// Two places this near to each other have no direction from one to the other.
constexpr float SAME_SPOT = 0.001f;

/// The way straight away from the threat, or from one on the same spot the way that the body looks.
Vector2 way_off(const Node2D *body, const Variant &threat, bool falls) {
	const Vector2 away = -way_to(body, threat, falls);
	return away.length() < SAME_SPOT ? Vector2(1, 0).rotated(body->get_global_rotation()) : away.normalized();
}
Vector3 way_off(const Node3D *body, const Variant &threat) {
	const Vector3 away = -way_to(body, threat);
	if (away.length() >= SAME_SPOT) {
		return away.normalized();
	}
	const Vector3 axis = body->get_global_basis().get_column(2);
	const Vector3 flat(axis.x, 0, axis.z);
	return flat.length() < SAME_SPOT ? Vector3(0, 0, 1) : flat.normalized();
}

Variant place_ahead(const Node *body, const Variant &threat, double look_ahead, bool falls) {
	if (const Node2D *flat = Object::cast_to<Node2D>(body)) {
		return flat->get_global_position() + way_off(flat, threat, falls) * (float)look_ahead;
	}
	const Node3D *deep = Object::cast_to<Node3D>(body);
	return deep ? Variant(deep->get_global_position() + way_off(deep, threat) * (float)look_ahead) : Variant();
}

struct Flight : SCHeadway {
	bool safe = false;
	/// Where it runs past a threat that had it in a corner. Nil while it runs straight away.
	Variant way_out;

	static void each(auto &&field) {
		SCHeadway::each(field);
		field(SC_NAME("safe"), &Flight::safe);
		field(SC_NAME("way_out"), &Flight::way_out);
	}
};

struct Flee final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override { machine->memory<Flight>(index) = {}; }

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = steered_body(machine, action);
		Node *threat = find_target(machine, action, index, body);
		if (!body) {
			machine->finish(index);
			return;
		}
		SCStride stride = stride_of(machine, action, body, delta);
		const StringName event = SC_SETTING(action, safe_event);
		const bool finishes = SC_SETTING(action, finish_when_safe);
		const bool is_safe = !threat || distance_between(body, threat) >= (double)SC_SETTING(action, safe_distance);
		Flight &flight = machine->memory<Flight>(index);
		const bool was_safe = std::exchange(flight.safe, is_safe);
		if (!is_safe) {
			const Variant ahead =
					place_ahead(body, node_position(threat), SC_SETTING(action, look_ahead), stride.falls);
			stride.shuns_cliffs = true;
			stride.has_room_aside = !(is_2d_node(body) && stride.falls) && !is_seen_from_the_side(threat);
			keep_in_mind(action, body, threat);
			look_for_way_out(body, threat, ahead, stride, flight);
			const bool slips_out = flight.way_out.get_type() != Variant::NIL;
			if (steer_toward(machine, body, slips_out ? flight.way_out : ahead, 0, stride)) {
				flight.way_out = Variant();
			}
			return;
		}
		const Variant data = threat ? Variant(threat) : Variant();
		halt_body(machine, body, stride);
		if (finishes) {
			send_and_finish(machine, index, was_safe ? StringName() : event, data);
		} else if (!was_safe) {
			machine->send_event(event, data);
		}
	}

private:
	/// Whoever is held in a corner stays there while nobody comes near. Else he bolts after a second, in which he can be caught. A
	/// dog that steps back for a moment doesn't give him a new one.
	static void look_for_way_out(
			Node *body, const Node *threat, const Variant &ahead, const SCStride &stride, Flight &flight) {
		constexpr double NEAR = 2.5;
		const bool can_bolt = stride.has_room_aside && stride.speed > 0;
		if (!can_bolt) {
			flight = {};
		} else if (distance_between(body, threat) > NEAR * metre_for(body)) {
			flight.way_out = Variant();
			flight.stuck_for = std::max(flight.stuck_for - stride.delta, 0.0);
		} else if (flight.is_stuck(body, 0, stride)) {
			flight = {};
			flight.way_out = place_out_of_corner(body, ahead, stride);
		}
	}

	/// Whoever runs away has his back to the threat, but knows that it is there as long as it may be after him.
	static void keep_in_mind(Object *action, Node *body, Node *threat) {
		Node *senses = ((StringName)SC_SETTING(action, target_variable)).is_empty() ? senses_of(body) : nullptr;
		if (senses) {
			senses->call(SC_NAME("notice"), threat);
		}
	}

	/// On the ground in 3D; straight in 2D, where even somebody who only runs left and right is safe far below.
	static double distance_between(const Node *body, const Node *threat) {
		const bool is_flat = is_2d_node(body) || is_2d_node(threat);
		return is_flat ? node_distance(body, threat) : ai_distance(body, node_position(threat), false);
	}
};

// ---- Search Last Known ----

struct Search : SCHeadway {
	/// Nil when nothing is remembered.
	Variant place;
	bool there = false;
	double waited = 0;
	/// How it looked as it arrived.
	double facing = 0;
	bool left = false;

	static void each(auto &&field) {
		SCHeadway::each(field);
		field(SC_NAME("place"), &Search::place);
		field(SC_NAME("there"), &Search::there);
		field(SC_NAME("waited"), &Search::waited);
		field(SC_NAME("facing"), &Search::facing);
		field(SC_NAME("left"), &Search::left);
	}
};

struct SearchLastKnown final : SCNativeAction {
	using enum SCSearchLastKnownAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *body = steered_body(machine, action);
		const Node *senses = senses_of(body);
		const Variant place = senses ? last_known_place(senses) : Variant();
		Search &search = machine->memory<Search>(index);
		search = Search();
		search.place = place;
		if (!senses) {
			action->call(SC_NAME("_warn_search"), machine, index, (int)NO_SENSES);
		} else if (place.get_type() == Variant::NIL && is_new_problem(machine, index, NOTHING_REMEMBERED)) {
			action->call(SC_NAME("_warn_search"), machine, index, (int)NOTHING_REMEMBERED);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = steered_body(machine, action);
		Search &search = machine->memory<Search>(index);
		if (!body || search.place.get_type() == Variant::NIL) {
			send_and_finish(machine, index, SC_SETTING(action, gave_up_event));
			return;
		}
		const SCStride stride = stride_of(machine, action, body, delta);
		if (!search.there) {
			travel(machine, action, body, search, stride);
			return;
		}
		const double looks_for = SC_SETTING(action, look_around_for);
		const StringName event = SC_SETTING(action, gave_up_event);
		const double waited = search.waited += delta;
		halt_body(machine, body, stride);
		if (stride.turns) {
			look_around(body, search, stride.falls, std::sin(FULL_TURN * waited / std::max(looks_for, 0.01)));
		}
		if (waited >= looks_for) {
			send_and_finish(machine, index, event);
		}
	}

private:
	static void travel(SCMachineBase *machine, Object *action, Node *body, Search &search, const SCStride &stride) {
		const double arrive_within = SC_SETTING(action, arrive_within);
		const StringName event = SC_SETTING(action, arrived_event);
		if (walk_toward(machine, body, search.place, arrive_within, stride, search)) {
			search.there = true;
			search.facing = angle_of(body);
			search.left = faces_left(body);
			machine->send_event(event);
		}
	}

	static double angle_of(const Node *body) {
		if (const Node2D *flat = Object::cast_to<Node2D>(body)) {
			return facing_angle_2d(flat, SCFront::X_AXIS);
		}
		const Node3D *deep = Object::cast_to<Node3D>(body);
		return deep ? deep->get_global_rotation().y : 0;
	}

	/// sway: from 0 to 1, to -1 and back again. A body seen from the side only turns round for the second half.
	static void look_around(Node *body, const Search &search, bool falls, double sway) {
		constexpr double WIDEST = FULL_TURN / 6;
		if (Object::cast_to<CharacterBody2D>(body) && (falls || is_seen_from_the_side(body))) {
			set_faces_left(body, (sway < 0) != search.left);
			return;
		}
		const double angle = search.facing + sway * WIDEST;
		if (Node2D *flat = Object::cast_to<Node2D>(body)) {
			flat->set_rotation(rotation_to_face_2d(flat, angle, SCFront::X_AXIS));
		} else if (Node3D *deep = Object::cast_to<Node3D>(body)) {
			const Vector3 rotation = deep->get_global_rotation();
			deep->set_global_rotation(Vector3(rotation.x, (float)angle, rotation.z));
		}
	}
};

} // namespace

SC_NATIVES(pursuit) {
	register_native_action<Chase>("chase");
	register_native_action<Flee>("flee");
	register_native_action<SearchLastKnown>("search_last_known");
}
