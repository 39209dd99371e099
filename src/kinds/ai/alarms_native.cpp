// What Alert Allies and Make Noise do while a machine runs.
//
// Whoever is told may free anybody: the next one on the list, the one who tells, the machine. So both first find out whom
// they reach, and look each of them up again when its turn comes.
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/alarms.h"
#include "kinds/steering.h"
#include "sc_machine.h"
#include "world/in_the_game.h"
#include "world/joining.h"
#include "world/physics_queries.h"
#include "world/senses.h"

#include <godot_cpp/classes/scene_tree.hpp>

#include <vector>

namespace {

using Ids = std::vector<uint64_t>;

Array members_of(const SCMachineBase *machine, const StringName &group) {
	return machine->is_inside_tree() && !group.is_empty() ? Array(machine->get_tree()->get_nodes_in_group(group))
														  : Array();
}

/// Sends the event to the machines of a character; false when it has none.
bool send_to(Node *character, const StringName &event, SCTelling &telling, const Variant &data, uint64_t sender) {
	const bool has_machine = SCMachine::machine_of(character) != nullptr;
	if (has_machine) {
		SCMachineBase::note_sender(event, node_of(sender));
		telling.tell(character, data);
	}
	return has_machine;
}

// ---- Alert Allies ----

struct AlertAllies final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *body = steered_body(machine, action);
		const Alarm alarm = {id_of(body), id_of(find_target(machine, action, index, body)),
				SC_SETTING(action, give_them_the_target)};
		const Ids allies = allies_in_reach(machine, action, body);
		const StringName event = SC_SETTING(action, event_name);
		const StringName count_variable = SC_SETTING(action, store_count_in);
		const StringName nobody_event = SC_SETTING(action, nobody_event);

		SCTelling telling(event);
		int64_t told = 0;
		PackedStringArray deaf;
		for (const uint64_t id : allies) {
			Node *ally = node_of(id);
			if (!ally) {
				continue;
			}
			const String name = ally->get_name();
			if (tell(ally, alarm, event, telling)) {
				told++;
			} else {
				deaf.push_back(name);
			}
		}
		if (!machine->still_here()) {
			return;
		}
		if (told == 0 && !deaf.is_empty()) {
			action->call(SC_NAME("_warn_deaf"), machine, index, deaf);
		}
		store_count(machine, count_variable, told);
		if (told == 0) {
			send_at_last(machine, nobody_event);
		}
		if (machine->still_here()) {
			machine->finish(index);
		}
	}

private:
	struct Alarm {
		uint64_t caller, target;
		bool gives_target;
	};

	static Ids allies_in_reach(SCMachineBase *machine, Object *action, const Node *body) {
		if (!body) {
			return {};
		}
		const double within =
				number_or_variable(machine, SC_SETTING(action, within), SC_SETTING(action, within_variable));
		const Array members = members_of(machine, SC_SETTING(action, ally_group));
		Ids allies;
		for (int64_t i = 0; i < members.size(); i++) {
			Node *ally = live_node(members[i]);
			if (is_in_the_game(ally) && ally != body && (within <= 0 || node_distance(body, ally) <= within)) {
				allies.push_back(ally->get_instance_id());
			}
		}
		return allies;
	}

	/// False when the ally has nothing to hear it with.
	static bool tell(Node *ally, const Alarm &alarm, const StringName &event, SCTelling &telling) {
		const uint64_t id = ally->get_instance_id();
		Node *senses = alarm.gives_target ? senses_of(ally) : nullptr, *target = node_of(alarm.target);
		if (senses && target) {
			senses->call(SC_NAME("notice"), target);
		} else if (senses) {
			senses->call(SC_NAME("notice_lost"), place_of_alarm(node_of(alarm.caller)));
		}
		Node *about = node_of(alarm.target);
		const bool has_machine = send_to(node_of(id), event, telling, about ? Variant(about) : Variant(), alarm.caller);
		return has_machine || (senses && target);
	}

	/// Where the one was who is gone by now, or what the caller has heard. Else he calls them to himself.
	static Variant place_of_alarm(const Node *caller) {
		const Node *senses = senses_of(caller);
		const Variant place = senses ? last_known_place(senses) : Variant();
		return place.get_type() == Variant::NIL && caller ? node_position(caller) : place;
	}
};

// ---- Make Noise ----

struct MakeNoise final : SCNativeAction {
	using enum SCMakeNoiseAction::At;
	using enum SCMakeNoiseAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		const uint64_t maker = id_of(machine_target(machine));
		const StringName event = SC_SETTING(action, heard_event);
		const StringName count_variable = SC_SETTING(action, store_count_in);
		const Variant place = place_of_noise(machine, action);
		if (place.get_type() == Variant::NIL) {
			warn(machine, action, index, NO_NODE);
			machine->finish(index);
			return;
		}
		PackedStringArray deaf;
		const Ids hearers = who_hears(machine, action, index, place, deaf);
		// Shots at somebody tell others who search for him nothing new.
		const uint64_t hunted = id_of(hunted_by(machine));
		SCTelling telling(event);
		int64_t count = 0;
		for (const uint64_t id : hearers) {
			if (Node *senses = node_of(id)) {
				count++;
				const uint64_t character = id_of(senses->get_parent());
				if (hunted == 0 || id_of(live_node(senses->get(SC_NAME("target")))) != hunted) {
					senses->call(SC_NAME("hear"), place);
				}
				send_to(node_of(character), event, telling, place, maker);
			}
		}
		if (!machine->still_here()) {
			return;
		}
		if (count == 0 && !deaf.is_empty()) {
			warn(machine, action, index, ALL_DEAF, deaf);
		}
		store_count(machine, count_variable, count);
		if (machine->still_here()) {
			machine->finish(index);
		}
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, const PackedStringArray &deaf = {}) {
		warn_action_once(machine, action, index, SC_NAME("_warn_noise"), which, deaf);
	}

	/// Of the world in which it is made: a Vector2 or a Vector3. Nil without a node to make it at.
	static Variant place_of_noise(SCMachineBase *machine, Object *action) {
		if ((int64_t)SC_SETTING(action, at) != A_NODE) {
			const Variant place = SC_SETTING(action, place);
			return is_2d_node(machine_target(machine)) ? Variant(to_vector2(place)) : Variant(to_vector3(place));
		}
		const Node *node = node_for_path(machine, SC_SETTING(action, at_node_path));
		const bool is_placed = Object::cast_to<Node2D>(node) || Object::cast_to<Node3D>(node);
		return is_placed && node->is_inside_tree() ? node_position(node) : Variant();
	}

	/// The senses that the noise reaches. When nobody in the game has ears, r_deaf names those whom it would reach.
	static Ids who_hears(
			SCMachineBase *machine, Object *action, int index, const Variant &place, PackedStringArray &r_deaf) {
		const double carries = SC_SETTING(action, max_distance);
		const StringName only_group = SC_SETTING(action, only_group);
		if (carries <= 0) {
			warn(machine, action, index, NO_DISTANCE);
			return {};
		}
		const Node *maker = machine_target(machine);
		const Array listeners = members_of(machine, SC_NAME("tallowmere_hearing"));
		Ids hearers;
		bool has_ears = false;
		for (int64_t i = 0; i < listeners.size(); i++) {
			const Node *senses = live_node(listeners[i]);
			Node *character = senses && is_senses(senses) ? senses->get_parent() : nullptr;
			const double hears_as_far_as = character ? (double)senses->get(SC_NAME("hearing_range")) : 0;
			has_ears = has_ears || hears_as_far_as > 0;
			const double distance = character && character != maker ? distance_to(character, place) : INFINITY;
			if (!(distance <= carries) || !is_in_the_game(character) ||
					(!only_group.is_empty() && !character->is_in_group(only_group))) {
				continue;
			}
			if (distance <= hears_as_far_as) {
				hearers.push_back(senses->get_instance_id());
			} else if (hears_as_far_as <= 0) {
				r_deaf.push_back(character->get_name());
			}
		}
		if (has_ears) {
			r_deaf.clear();
		}
		return hearers;
	}

	/// Whom the character deals with that makes the noise, be it with what it holds, has fired or steps on.
	static const Node *hunted_by(SCMachineBase *machine) {
		const Array listeners = members_of(machine, SC_NAME("tallowmere_hearing"));
		for (Node *maker = machine_target(machine); maker; maker = who_fired(maker)) {
			for (int64_t i = 0; i < listeners.size(); i++) {
				const Node *senses = live_node(listeners[i]);
				Node *character = senses ? senses->get_parent() : nullptr;
				// Boards creak under whoever is on them.
				const bool is_its_noise =
						character && (is_at_or_under(maker, character) || is_listed(maker, character));
				if (const Node *target = is_its_noise ? live_node(senses->get(SC_NAME("target"))) : nullptr) {
					return target;
				}
			}
		}
		return nullptr;
	}

	/// Infinite from one world to the other.
	static double distance_to(const Node *character, const Variant &place) {
		if (const Node2D *flat = Object::cast_to<Node2D>(character); flat && place.get_type() == Variant::VECTOR2) {
			return flat->get_global_position().distance_to(place);
		}
		const Node3D *deep = Object::cast_to<Node3D>(character);
		return deep && place.get_type() == Variant::VECTOR3 ? deep->get_global_position().distance_to(place) : INFINITY;
	}
};

} // namespace

SC_NATIVES(alarms) {
	register_native_action<AlertAllies>("alert_allies");
	register_native_action<MakeNoise>("make_noise");
}
