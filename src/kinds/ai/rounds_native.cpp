// What Wander and Patrol do while a machine runs. Each stands for a while, walks to the next place, and stands again; for a
// body that falls and has no agent, the edge of its floor counts as that place.
#include "common/own_memory.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/rounds.h"
#include "kinds/ai/strolls.h"
#include "kinds/steering.h"
#include "sc_fast_lane.h"
#include "world/agents.h"
#include "world/physics_queries.h"
#include "world/ways.h"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <optional>

namespace {

SCStride careful_stride_of(
		SCMachineBase *machine, Object *action, Node *body, double delta, const char *floating = "") {
	SCStride stride = stride_of(machine, action, body, delta, floating);
	stride.minds_edges = true;
	return stride;
}

// ---- Wander ----

struct Stroll : SCHeadway {
	/// Whoever comes back to a scene finds everybody near the same home.
	static constexpr bool OUTLASTS_SCENE = true;
	/// Nil without a home.
	Variant home;
	/// Where it walks to; nil while it stands.
	Variant place;
	double waited = 0;
	std::optional<double> pause;
	/// The fast lane can't do it, or hasn't been asked yet.
	bool stays_here = true;

	static void each(auto &&field) {
		SCHeadway::each(field);
		field(SC_NAME("home"), &Stroll::home);
		field(SC_NAME("place"), &Stroll::place);
		field(SC_NAME("waited"), &Stroll::waited);
		field(SC_NAME("pause"), &Stroll::pause);
		field(SC_NAME("stays_here"), &Stroll::stays_here);
	}
};

struct Wander final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *body = steered_body(machine, action);
		const NodePath home_path = SC_SETTING(action, home_path);
		Node *home = home_path.is_empty() ? body : picked_node(machine, StringName(), home_path);
		Stroll &stroll = machine->memory<Stroll>(index);
		const Variant last_home = home_path.is_empty() ? stroll.home : Variant();
		stroll = Stroll();
		if (last_home.get_type() != Variant::NIL) {
			stroll.home = last_home;
		} else if (home) {
			stroll.home = node_position(home);
		}
		stroll.stays_here = false;
		if (!home) {
			action->call(SC_NAME("_warn_no_home"), machine);
		} else if (body) {
			goes_to_lane(machine, action, index, body, stroll);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = steered_body(machine, action);
		if (!body) {
			machine->finish(index);
			return;
		}
		Stroll &stroll = machine->memory<Stroll>(index);
		if (goes_to_lane(machine, action, index, body, stroll)) {
			return;
		}
		const SCStride stride = careful_stride_of(
				machine, action, body, delta, ", and without a navigation mesh it strolls only left and right");
		const double arrive_within = SC_SETTING(action, arrive_within);
		const double pause_for = SC_SETTING(action, pause_for);
		const double extra = SC_SETTING(action, random_extra_pause);
		if (stroll.place.get_type() == Variant::NIL) {
			stroll.waited += delta;
			if (stroll.waited < stroll.pause.value_or(pause_for)) {
				halt_body(machine, body, stride);
			} else {
				stroll.place = next_place(action, body, stroll.home, arrive_within, stride.falls);
			}
		} else if (walk_toward(machine, body, stroll.place, arrive_within, stride, stroll)) {
			stroll.place = Variant();
			stroll.waited = 0;
			stroll.pause = UtilityFunctions::randf() * extra + pause_for;
		}
	}

private:
	/// Lets the fast lane wander about in place of the action, if that can. Whether there is a mesh to keep to is known once
	/// the engine has built its map; until then, and from then on without the lane, the action works by itself.
	static bool goes_to_lane(SCMachineBase *machine, Object *action, int index, Node *body, Stroll &stroll) {
		if (stroll.stays_here || !built_map_of(body).is_valid()) {
			return false;
		}
		stroll.stays_here = true;
		// The lane strolls in circles, and from the side there is only left and right.
		const bool is_side_on = is_2d_node(body) && (bool)SC_SETTING(action, falls);
		if (stroll.home.get_type() == Variant::NIL || is_side_on || !moves_by_position(body) || has_mesh(body)) {
			return false;
		}
		SCFastLane *lane = lane_instead_of(machine, action, body);
		if (!lane) {
			return false;
		}
		const double pause_for = SC_SETTING(action, pause_for);
		const int64_t job = lane->add_wander(true, machine, body, stroll.home, (float)SC_SETTING(action, radius),
				(float)SC_SETTING(action, speed), (float)SC_SETTING(action, arrive_within), (float)pause_for,
				(float)SC_SETTING(action, random_extra_pause), (float)stroll.waited,
				(float)stroll.pause.value_or(pause_for), stroll.place);
		machine->rest_in_lane(index, lane, job);
		return true;
	}

	/// A place that is no way off, or beyond the edge at which it stands, would look like standing still; after nine it takes
	/// even that.
	static Variant next_place(Object *action, Node *body, const Variant &home, double arrive_within, bool falls) {
		constexpr int MOST_DRAWS = 9;
		const bool minds_edges = falls && !navigation_agent_of(body);
		Variant place;
		for (int i = 0; i < MOST_DRAWS; i++) {
			place = action->call(SC_NAME("_somewhere"), body, home);
			if (place.get_type() == Variant::NIL ||
					(ai_distance(body, place, falls) > arrive_within &&
							!(minds_edges && floor_ends_toward(body, place)))) {
				break;
			}
		}
		return place;
	}
};

// ---- Patrol ----

struct Stop : SCHeadway {
	/// It stands at a marker.
	bool there = false;
	double waited = 0;
	/// It is sending the Reached Event just now.
	bool tells = false;
	/// How the body stood as it first set out. Nil until the first tick.
	Variant start;

	static void each(auto &&field) {
		SCHeadway::each(field);
		field(SC_NAME("there"), &Stop::there);
		field(SC_NAME("waited"), &Stop::waited);
	}
};

struct Patrol final : SCNativeAction {
	using enum SCPatrolAction::Order;
	using enum SCPatrolAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override { machine->memory<Stop>(index) = {}; }

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = steered_body(machine, action);
		if (!body) {
			machine->finish(index);
			return;
		}
		const Round round = round_of(machine, action);
		if (!round.marker) {
			const int problem = round.length == 0 ? NO_ROUTE : NO_MARKER;
			warn_action_once(machine, action, index, SC_NAME("_warn_patrol"), problem, round.heading_for + 1);
			machine->finish(index);
			return;
		}
		if (round.is_over) {
			head_for(machine, action, round.heading_for);
			end(machine, action, index);
			return;
		}
		const SCStride stride = careful_stride_of(machine, action, body, delta);
		Stop &stop = machine->memory<Stop>(index);
		if (stop.start.get_type() == Variant::NIL) {
			stop.start = start_of(machine, action, body);
		}
		if (!stop.there) {
			walk(machine, action, index, body, round.marker, stride);
			return;
		}
		stop.waited += delta;
		if (stop.waited < (double)SC_SETTING(action, wait_at_each)) {
			halt_body(machine, body, stride);
			return;
		}
		stop.there = false;
		if (const int64_t next = next_after(machine, action, round); next < round.length) {
			head_for(machine, action, next);
		} else {
			end(machine, action, index);
		}
	}

	/// Whoever is led away by the Reached Event itself has been at that marker, and comes back to go on to the next.
	void exit(SCMachineBase *machine, Object *action, int index) override {
		const bool tells = machine->memory<Stop>(index).tells;
		if (const Round round = tells ? round_of(machine, action) : Round(); round.length > 0) {
			head_for(machine, action, next_after(machine, action, round));
		}
	}

private:
	struct Round {
		int64_t length = 0;
		/// What the variable says, and the marker that there is for it.
		int64_t step = 0;
		int64_t heading_for = 0;
		/// Somebody was led away from the last marker of a Once round.
		bool is_over = false;
		/// Null for a missing one.
		Node *marker = nullptr;
	};

	/// A variable's whole number. No round is so long that it matters where it ends.
	static int64_t whole_in(SCMachineBase *machine, const StringName &variable, int64_t fallback) {
		constexpr int64_t MOST = 1'000'000'000;
		return std::clamp(whole_number(as_number(machine->get_value(variable, fallback))), -MOST, MOST);
	}

	static Round round_of(SCMachineBase *machine, Object *action) {
		Round round;
		round.step = whole_in(machine, SC_SETTING(action, progress_variable), 0);
		const Array points = SC_SETTING(action, points);
		Array members;
		if (points.is_empty() && machine->is_inside_tree()) {
			const String group = value_or_variable(
					machine, SC_SETTING(action, route_group), SC_SETTING(action, route_group_variable));
			members = group.is_empty() ? Array() : Array(machine->get_tree()->get_nodes_in_group(group));
		}
		round.length = points.is_empty() ? members.size() : points.size();
		if (round.length > 0) {
			round.heading_for = std::clamp<int64_t>(round.step, 0, round.length - 1);
			round.is_over = round.step == round.length && (int64_t)SC_SETTING(action, order) == ONCE;
			Node *marker = points.is_empty() ? live_node(members[round.heading_for])
											 : machine_node_at(machine, points[round.heading_for]);
			round.marker = marker && marker->is_inside_tree() ? marker : nullptr;
		}
		return round;
	}

	/// Noted in a variable, so that it comes back with a saved game.
	static Variant start_of(SCMachineBase *machine, Object *action, Node *body) {
		const StringName variable = SCPatrolAction::start_variable_of(SC_SETTING(action, progress_variable));
		Variant start;
		with_twin<Node2D, Node3D>(body, [&](auto *walker) {
			const auto now = walker->get_global_transform();
			start = machine->get_value(variable);
			if (start.get_type() != Variant(now).get_type()) {
				start = now;
				machine->set_value(variable, now);
			}
		});
		return start;
	}

	/// Where the marker is. One below the body goes where that goes, so it counts from where the body set out.
	static Variant place_of(Node *marker, Node *body, const Variant &start) {
		Variant place = node_position(marker);
		if (body->is_ancestor_of(marker)) {
			with_twin<Node2D, Node3D>(body, [&](auto *walker) {
				using V = decltype(walker->get_global_position());
				const auto now = walker->get_global_transform();
				place = decltype(now)(start).xform(now.affine_inverse().xform(V(place)));
			});
		}
		return place;
	}

	static void walk(
			SCMachineBase *machine, Object *action, int index, Node *body, Node *marker, const SCStride &stride) {
		Stop &stop = machine->memory<Stop>(index);
		const Variant place = place_of(marker, body, stop.start), data = marker;
		const double arrive_within = SC_SETTING(action, arrive_within);
		const StringName event = SC_SETTING(action, reached_event);
		// Who is frozen isn't stuck.
		const bool is_there = stride.speed == 0 ? steer_toward(machine, body, place, arrive_within, stride)
												: walk_toward(machine, body, place, arrive_within, stride, stop);
		if (!is_there) {
			return;
		}
		stop.there = true;
		stop.waited = 0;
		stop.tells = true;
		machine->send_event(event, data);
		if (machine->still_here()) {
			machine->memory<Stop>(index).tells = false;
		}
	}

	/// The number of the marker after the one that he has reached. At the end of a Once round, that is the round's length.
	static int64_t next_after(SCMachineBase *machine, Object *action, const Round &round) {
		const int64_t order = SC_SETTING(action, order);
		const StringName way = SCPatrolAction::step_variable_of(SC_SETTING(action, progress_variable));
		int64_t by = whole_in(machine, way, 1);
		by = by == 0 ? 1 : order == PING_PONG ? by : std::abs(by);
		int64_t next = round.step + by;
		if (order == PING_PONG && (next < 0 || next >= round.length)) {
			next = round.step - by;
			machine->set_value(way, number_for_variable(machine, way, (double)-by));
		} else if (next >= round.length) {
			return order == ONCE ? round.length : 0;
		}
		return std::clamp<int64_t>(next, 0, round.length - 1);
	}

	static void head_for(SCMachineBase *machine, Object *action, int64_t marker) {
		const StringName progress = SC_SETTING(action, progress_variable);
		machine->set_value(progress, number_for_variable(machine, progress, (double)marker));
	}

	static void end(SCMachineBase *machine, Object *action, int index) {
		if (machine->still_here()) {
			send_and_finish(machine, index, SC_SETTING(action, finished_event));
		}
	}
};

} // namespace

SC_NATIVES(rounds) {
	register_native_action<Wander>("wander");
	register_native_action<Patrol>("patrol");
}
