// What Get Last Collision, Get Overlapping and Event On Collision do while a machine runs.
#include "common/ids.h"
#include "common/nodes.h"
#include "common/own_memory.h"
#include "common/thresholds.h"
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/looking.h"
#include "kinds/physics/touches.h"
#include "sc_machine.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/frames_since.h"
#include "world/jolt.h"
#include "world/known_touches.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <cmath>
#include <optional>

namespace {

struct GetLastCollision final : SCRepeatingAction {
	using Kind = SCGetLastCollisionAction;

	struct Touch {
		Variant node, point, normal;
	};

	/// In the last collision with a member of the group; nothing without one.
	template <typename Body>
	static std::optional<Touch> last_touch(Body *body, const StringName &group) {
		std::optional<Touch> last;
		for (int i = body->get_slide_collision_count() - 1; i >= 0 && !last; i--) {
			for_each_touch(*body->get_slide_collision(i).ptr(), [&](const auto &hit, auto... which) {
				if (!last && (group.is_empty() || node_that_counts(hit.get_collider(which...), group))) {
					last = {hit.get_collider(which...), hit.get_position(which...), hit.get_normal(which...)};
				}
			});
		}
		return last;
	}

	/// How it was as the state began.
	struct Beginning {
		int64_t frame = 0, driven = 0;
		Variant place;

		static void each(auto &&field) {
			field(SC_NAME("frame"), &Beginning::frame);
			field(SC_NAME("driven"), &Beginning::driven);
			field(SC_NAME("place"), &Beginning::place);
		}
	};

	/// The engine keeps the last collision until the body moves again. Who bumped into somebody, stood still for a state and
	/// comes back here hasn't bumped into him once more.
	static bool has_moved_since(const Beginning &beginning, const Node *body) {
		if (last_driven_frame(body) != beginning.driven) {
			return true;
		}
		// A script moves what no machine does, and may come after this machine in its first frame.
		const bool is_left_to_scripts = beginning.driven < 0 || Variant(node_position(body)) != beginning.place;
		return is_left_to_scripts && physics_frame_now() > beginning.frame + 1;
	}

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const Node *body = node_for_path(machine, SC_SETTING(action, node_path));
		machine->memory<Beginning>(index) = {physics_frame_now(), last_driven_frame(body), node_position(body)};
		if (repeats(action) && !machine->begins_again(index)) {
			store_no_node(machine, SC_SETTING(action, store_node_in));
		}
		SCRepeatingAction::enter(machine, action, index);
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		const auto warn = [&](int which, Node *node) {
			warn_action_once(machine, action, index, SC_NAME("_warn_last_collision"), which, node);
		};
		const StringName node_in = SC_SETTING(action, store_node_in), point_in = SC_SETTING(action, store_point_in),
						 normal_in = SC_SETTING(action, store_normal_in);
		const auto read = [&](auto *body) {
			if (node_in.is_empty() && point_in.is_empty() && normal_in.is_empty()) {
				warn(Kind::NOTHING_TO_STORE, body);
				return;
			}
			if (repeats(action) && !has_moved_since(machine->memory<Beginning>(index), body)) {
				return;
			}
			const std::optional<Touch> touch = last_touch(body, SC_SETTING(action, only_group));
			if (!touch) {
				store_no_node(machine, node_in);
				return;
			}
			tell_of_findings(machine, StringName(),
					{{node_in, touch->node}, {point_in, touch->point}, {normal_in, touch->normal}});
		};
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		if (!with_twin<CharacterBody2D, CharacterBody3D>(node, read)) {
			warn(Kind::NO_CHARACTER, node);
		}
	}
};

struct GetOverlapping final : SCRepeatingAction {
	using Kind = SCGetOverlappingAction;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		let_notice(node_for_path(machine, SC_SETTING(action, area_path)), SC_SETTING(action, only_group));
		SCRepeatingAction::enter(machine, action, index);
	}

	/// Why an area can't say what is inside it; -1 for one that can. A game's own node may have an area's methods.
	static int problem_with(const Node *area) {
		if (!area) {
			return Kind::NO_NODE;
		}
		if (!area->has_method(SC_NAME("get_overlapping_bodies"))) {
			return Kind::NO_AREA;
		}
		return area->get(SC_NAME("monitoring")).booleanize() ? -1 : Kind::NOT_MONITORING;
	}

	/// By its own list, which a game's own node has, too.
	static Array listed_by(Node *area, bool with_areas) {
		Array all;
		all.append_array(area->call(SC_NAME("get_overlapping_bodies")));
		if (with_areas) {
			all.append_array(area->call(SC_NAME("get_overlapping_areas")));
		}
		return all;
	}

	static Array inside(const SCMachineBase *machine, Node *area, const StringName &group, bool with_areas) {
		const Array all = is_area(area) && !knows_what_it_holds(area, machine) ? held_now(area, with_areas)
																			   : listed_by(area, with_areas);
		Array members;
		for (int64_t i = 0; i < all.size(); i++) {
			if (Node *node = node_that_counts(all[i], group); node && !is_going(node) && still_holds(area, node)) {
				members.push_back(all[i]);
			}
		}
		return members;
	}

	static Variant nearest_to(const Node *area, const Array &nodes) {
		Variant nearest;
		double least = INFINITY;
		for (int64_t i = 0; i < nodes.size(); i++) {
			const double distance = node_distance(area, live_node(nodes[i]));
			if (distance < least) {
				least = distance;
				nearest = nodes[i];
			}
		}
		return nearest;
	}

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *area = node_for_path(machine, SC_SETTING(action, area_path));
		const int problem = problem_with(area);
		if (problem >= 0 && is_new_problem(machine, index, problem)) {
			action->call(SC_NAME("_warn_overlapping"), machine, index, problem, area);
		}
		const Array found = problem >= 0
				? Array()
				: inside(machine, area, SC_SETTING(action, only_group), SC_SETTING(action, include_areas));
		const StringName count_in = SC_SETTING(action, store_count_in),
						 nearest_in = SC_SETTING(action, store_nearest_in);
		const Variant nearest = nearest_in.is_empty() ? Variant() : nearest_to(area, found);
		const int64_t count = found.size();
		const SCMachineBase::StoringTogether together(machine);
		store(machine, SC_SETTING(action, store_in), found);
		store_count(machine, count_in, count);
		store(machine, nearest_in, nearest);
	}
};

/// A shot often begins inside of whoever fires it, and is to hit others. since: the physics frame in which it began to listen.
bool is_leaving_maker(SCMachineBase *machine, const Node *other, uint64_t since) {
	const Node *shot = machine_target(machine);
	Node *maker = shot && Engine::get_singleton()->get_physics_frames() - since <= STEPS_TO_ACT
			? live_node(shot->get_meta(SC_NAME("tallowmere_made_by"), false))
			: nullptr;
	return maker && is_at_or_under(maker, other);
}

/// Something has begun to touch the node, or has let go of it.
Callable when_touched(SCMachineBase *machine, Object *action, const Node *node, const StringName &signal) {
	return when_heard(machine, action, "Event On Collision",
			[since = Engine::get_singleton()->get_physics_frames(), id = node->get_instance_id(), signal](
					SCMachineBase *hearing, Object *heard, const Variant &thing) {
				const StringName group = SC_SETTING(heard, only_group);
				Node *other = node_that_counts(thing, group);
				if (other && group.is_empty() && is_leaving_maker(hearing, other, since)) {
					return;
				}
				if (other && !SCMachine::would_send_back(hearing, other, SC_SETTING(heard, event_name)) &&
						is_news(hearing, node_of(id), signal, other)) {
					const SCBusyParents busy(tells_of_leaving_tree(signal, other));
					pass_on(hearing, SC_SETTING(heard, store_node_in), SC_SETTING(heard, event_name), other);
				}
			});
}

struct EventOnCollision final : SCListeningAction {
	using Kind = SCEventOnCollisionAction;

	static const StringName &signal_for(int what, int when) {
		const bool arrives = when == Kind::ENTERED;
		if (what == Kind::AREAS) {
			return arrives ? SC_NAME("area_entered") : SC_NAME("area_exited");
		}
		return arrives ? SC_NAME("body_entered") : SC_NAME("body_exited");
	}

	/// A character stops a hair before what it meets. Only Jolt tells a body of that, unless it is frozen.
	static bool feels_characters(const Node *node) {
		const RigidBody3D *deep = Object::cast_to<RigidBody3D>(node);
		return !(deep || Object::cast_to<RigidBody2D>(node)) || (deep && !deep->is_freeze_enabled() && has_jolt());
	}

	static bool is_for_characters(const Node *node, const StringName &group) {
		const Node *first = node->is_inside_tree() && !group.is_empty()
				? node->get_tree()->get_first_node_in_group(group)
				: nullptr;
		return is_character(first);
	}

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *node = node_for_path(machine, SC_SETTING(action, node_path));
		const StringName &signal = signal_for(SC_SETTING(action, what), SC_SETTING(action, when));
		if (node && node->has_signal(signal)) {
			record_contacts(node);
			listen(machine, index, node, signal, when_touched(machine, action, node, signal));
			const StringName group = SC_SETTING(action, only_group);
			let_notice(node, group);
			if (!feels_characters(node) && is_for_characters(node, group)) {
				action->call(SC_NAME("_warn_collision_event"), machine, index, (int)Kind::FEELS_NO_CHARACTER, node);
			}
		} else {
			const int which = node ? Kind::NO_SIGNAL : Kind::NO_NODE;
			action->call(SC_NAME("_warn_collision_event"), machine, index, which, node);
		}
		machine->finish(index);
	}
};

} // namespace

SC_NATIVES(touches) {
	register_native_action<GetLastCollision>("get_last_collision");
	register_native_action<GetOverlapping>("get_overlapping");
	register_native_action<EventOnCollision>("event_on_collision");
}
