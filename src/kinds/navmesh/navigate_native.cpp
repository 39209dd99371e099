// What Navigate To and Get Navigation Point do while a machine runs.
#include "common/nodes.h"
#include "common/own_memory.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/navmesh/navigate.h"
#include "kinds/reaching.h"
#include "kinds/steering.h"
#include "world/ways.h"

#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <algorithm>
#include <utility>

namespace {

// ---- Navigate To ----

/// The node that it follows, or a place; null or nil when the node or the variable gives none.
Variant goal_of(SCMachineBase *machine, Object *action) {
	const StringName node_variable = SC_SETTING(action, to_node_variable);
	const NodePath node_path = SC_SETTING(action, to_node_path);
	const bool follows = !node_variable.is_empty() || !node_path.is_empty();
	return follows ? Variant(picked_node(machine, node_variable, node_path))
				   : value_or_variable(machine, SC_SETTING(action, to), SC_SETTING(action, to_variable));
}

Variant place_to_go(const Variant &goal, const Node *body) {
	const Variant place = place_meant_by(goal);
	if (place.get_type() == Variant::NIL) {
		return place;
	}
	return is_2d_node(body) ? Variant(to_vector2(place)) : Variant(to_vector3(place));
}

struct Journey {
	/// It has told that there is no way.
	bool told = false;
	/// For how long no way has been known.
	double unreachable_for = 0;
	bool arrived = false;
	/// How near its middle comes to the middle of the body that it follows.
	double nearest = 0;

	static void each(auto &&field) {
		field(SC_NAME("told"), &Journey::told);
		field(SC_NAME("unreachable_for"), &Journey::unreachable_for);
		field(SC_NAME("arrived"), &Journey::arrived);
		field(SC_NAME("nearest"), &Journey::nearest);
	}
};

struct NavigateTo final : SCNativeAction {
	using enum SCNavigateToAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		machine->memory<Journey>(index) = Journey();
		const Node *body = steered_body(machine, action);
		Node *agent = agent_for(machine, SC_SETTING(action, agent_path), body);
		if (!body || !agent) {
			return;
		}
		if (const Variant place = place_to_go(goal_of(machine, action), body); place.get_type() != Variant::NIL) {
			aim_agent(agent, place, true);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const NodePath agent_path = SC_SETTING(action, agent_path);
		Node *body = steered_body(machine, action);
		Node *agent = agent_for(machine, agent_path, body);
		if (!body || !agent) {
			warn(machine, action, index,
					!body							? NO_BODY
							: agent_path.is_empty() ? NO_AGENT_BELOW
													: NO_AGENT_THERE,
					body);
			machine->finish(index);
			return;
		}
		SCStride stride = stride_of(machine, action, body, delta);
		// Even a body that floats is led along the ground when Falls is ticked.
		stride.falls = SC_SETTING(action, falls);
		const StringName arrived_event = SC_SETTING(action, arrived_event);
		const bool finishes = SC_SETTING(action, finish_on_arrival);
		const Variant goal = goal_of(machine, action), place = place_to_go(goal, body);
		if (place.get_type() == Variant::NIL) {
			// What is to find a place may still wait for the mesh.
			if (!is_mesh_to_come(agent, machine->state_time())) {
				warn(machine, action, index, NOWHERE_TO_GO, body);
			}
			halt_body(machine, body, stride);
			return;
		}
		aim_agent(agent, place);
		Journey &journey = machine->memory<Journey>(index);
		const Reach reach = watch_reach(journey, agent, delta);
		if (reach == LOST) {
			const StringName no_path_event = SC_SETTING(action, no_path_event);
			if (no_path_event.is_empty() && !has_ground(agent)) {
				tell_of_no_mesh(machine);
			}
			// Whoever hears it may remove the body or the agent.
			const Variant guide = agent;
			if (!goes_on_after(machine, no_path_event, body) || place_meant_by(guide).get_type() == Variant::NIL) {
				return;
			}
		}
		if (!journey.arrived && leans_on(body, live_node(goal))) {
			constexpr double SOME_ROOM = 1.1;
			journey.nearest = SOME_ROOM * ai_distance(body, place, stride.falls);
		}
		const double near_enough = std::max<double>(agent->get(SC_NAME("target_desired_distance")), journey.nearest);
		const double way_left = way_left_to(body, place, near_enough, stride);
		const bool is_there =
				ask_agent(agent, SC_NAME("is_navigation_finished")).booleanize() || way_left <= near_enough;
		if (!is_there) {
			journey.arrived = journey.arrived && keeps_pace(way_left - near_enough, stride);
			tell_if_it_cannot_slide(body);
			step_toward(machine, body, next_corner(body, agent, stride), way_left, stride);
			return;
		}
		halt_body(machine, body, stride);
		// In doubt, this is only as near as it gets to a place that may be walled off.
		if (reach != IN_DOUBT) {
			tell_arrival(machine, index, journey, arrived_event, finishes);
		}
	}

private:
	/// Whether there is a way: as far as is known, perhaps not, and not for so long that it is told now.
	enum Reach { OPEN, IN_DOUBT, LOST };

	/// Once it is told, nobody watches any more.
	static Reach watch_reach(Journey &journey, Node *agent, double delta) {
		if (journey.told) {
			return OPEN;
		}
		const bool is_open = ask_agent(agent, SC_NAME("is_target_reachable")).booleanize();
		journey.unreachable_for = is_open ? 0 : journey.unreachable_for + delta;
		journey.told = journey.unreachable_for >= MESH_COMES_WITHIN;
		return is_open ? OPEN : journey.told ? LOST : IN_DOUBT;
	}

	static void tell_of_no_mesh(SCMachineBase *machine) {
		warn_once_for(machine, "navigate to without a mesh",
				vformat("Navigate To on %s: the level has no navigation mesh, so there is no way to anywhere. Put the "
						"level below a NavigationRegion, select that, and press Bake above the view.",
						name_of(machine)));
	}

	/// Once for each body, whoever moves it.
	static void tell_if_it_cannot_slide(Node *body) {
		const StringName &told = SC_NAME("tallowmere_moved_by_position");
		if (!is_character(body) && !body->has_meta(told)) {
			body->set_meta(told, true);
			UtilityFunctions::push_warning(vformat("%s is not a character body, so it is moved straight to where it is "
												   "going and will not slide round walls or fall.",
					body->get_name()));
		}
	}

	/// Sends the event only as it comes there.
	static void tell_arrival(
			SCMachineBase *machine, int index, Journey &journey, const StringName &arrived_event, bool finishes) {
		const StringName event = std::exchange(journey.arrived, true) ? StringName() : arrived_event;
		if (finishes) {
			send_and_finish(machine, index, event);
		} else {
			machine->send_event(event);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int problem, Node *body) {
		warn_action_once(machine, action, index, SC_NAME("_warn"), problem, body);
	}
};

// ---- Get Navigation Point ----

/// Whether a place that was picked lies on the mesh, by the way from there to the nearest point.
bool is_on_mesh(const Vector2 &off) { return off.length() <= 0.5f; }
bool is_on_mesh(const Vector3 &off) { return Vector2(off.x, off.z).length() <= 0.01f; }

template <typename V>
V pick_place(const RID &map, const V &middle, double radius) {
	constexpr int TRIES = 16;
	V place;
	for (int i = 0; i < TRIES; i++) {
		const V picked = somewhere_near(middle, radius);
		place = nearest_on_mesh(map, picked);
		if (is_on_mesh(place - picked)) {
			break;
		}
	}
	return place;
}

struct GetNavigationPoint final : SCRepeatingAction {
	using Kind = SCGetNavigationPointAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		if (!waits_for_mesh(machine, action)) {
			SCRepeatingAction::enter(machine, action, index);
		}
	}
	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		if (waits_for_mesh(machine, action)) {
			return;
		}
		if (!repeats(action) && !machine->is_finished(index)) {
			SCRepeatingAction::enter(machine, action, index);
		} else {
			SCRepeatingAction::update(machine, action, index, delta);
		}
	}
	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const StringName variable = SC_SETTING(action, store_in);
		Node *from = placed_from(machine, action);
		if (variable.is_empty()) {
			warn(machine, action, index, Kind::NO_VARIABLE, from);
		} else if (Node2D *flat = Object::cast_to<Node2D>(from)) {
			find(machine, action, flat->get_global_position(), flat);
		} else if (Node3D *deep = Object::cast_to<Node3D>(from)) {
			find(machine, action, deep->get_global_position(), deep);
		} else {
			warn(machine, action, index, Kind::NO_MAP, from);
		}
	}

private:
	static bool waits_for_mesh(SCMachineBase *machine, Object *action) {
		return is_mesh_to_come(placed_from(machine, action), machine->state_time());
	}

	static Node *placed_from(SCMachineBase *machine, Object *action) {
		Node *from = node_for_path(machine, SC_SETTING(action, from_path));
		return from && from->is_inside_tree() ? from : nullptr;
	}

	template <typename V>
	static void find(SCMachineBase *machine, Object *action, const V &here, Node *from) {
		const RID map = built_map_of(from);
		if (!has_ground(from)) {
			machine->send_event(SC_SETTING(action, nothing_event));
			return;
		}
		const V middle = middle_of(machine, action, here);
		const bool is_nearest = (int64_t)SC_SETTING(action, pick) == Kind::THE_NEAREST_SPOT;
		const V place = is_nearest ? nearest_on_mesh(map, middle) : pick_place(map, middle, radius_of(machine, action));
		store(machine, SC_SETTING(action, store_in), place);
	}

	static double radius_of(SCMachineBase *machine, Object *action) {
		return finite_or_zero(
				number_or_variable(machine, SC_SETTING(action, within), SC_SETTING(action, within_variable)));
	}

	/// A place at zero means the node's own, unless a variable holds it.
	static Variant middle_of(SCMachineBase *machine, Object *action, const Variant &here) {
		const Variant typed_in = SC_SETTING(action, near);
		const StringName variable = SC_SETTING(action, near_variable);
		const bool is_given = !variable.is_empty() || to_vector3(typed_in) != Vector3();
		const Variant middle = is_given ? value_or_variable(machine, typed_in, variable) : here;
		return here.get_type() == Variant::VECTOR2 ? Variant(to_vector2(middle)) : Variant(to_vector3(middle));
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int problem, Node *from) {
		warn_action_once(machine, action, index, SC_NAME("_warn"), problem, from);
	}
};

} // namespace

SC_NATIVES(navigate) {
	register_native_action<NavigateTo>("navigate_to");
	register_native_action<GetNavigationPoint>("get_navigation_point");
}
