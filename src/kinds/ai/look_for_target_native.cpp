// What Look For Target does while a machine runs: it turns what a Perception node tells into events.
//
// Nobody can take an event while their state is still being entered. So what it finds then is noted, and the
// first update sends it, unless the Perception has told something newer by then.
//
// A Perception looks for one group. When several actions look through one character's for different groups, the first one has
// it, and each other one a hidden copy. Whoever else asks about the character's target asks its own Perception. So that takes
// over what a copy knows, when the copy was the last to tell something before everybody stopped looking.
#include "common/by_object.h"
#include "common/ids.h"
#include "common/internal_nodes.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/look_for_target.h"
#include "kinds/steering.h"
#include "world/senses.h"

#include <utility>

namespace {

// ---- Who looks with which ----

struct Lookers {
	/// How many look with the character's own Perception now.
	int64_t many = 0;
	/// The one that told something last, a copy perhaps.
	uint64_t told_last = 0;
};
/// By the character's own Perception.
SCByObject<Lookers> &lookers() {
	static auto *const all = new SCByObject<Lookers>;
	return *all;
}

/// With what an action looks.
struct Eyes {
	uint64_t own = 0;
	/// The same, or a copy of it.
	uint64_t used = 0;

	static void each(auto &&field) {
		field(SC_NAME("own_eyes"), &Eyes::own);
		field(SC_NAME("used_eyes"), &Eyes::used);
	}
	void told() const { lookers().of(own).told_last = used; }
};

/// A copy isn't there when the game has thrown it out at once.
Eyes open_eyes(Node *own, const StringName &group) {
	Lookers &others = lookers().of(own->get_instance_id());
	Node *used = own;
	if (!group.is_empty() && own->get(SC_NAME("watch_group")) != Variant(group)) {
		if (others.many == 0) {
			own->set(SC_NAME("watch_group"), group);
		} else {
			used = add_internal_child_when_free(
					own->get_parent(), live_node(own->call(SC_NAME("copy_looking_for"), group)));
		}
	}
	others.many += used == own ? 1 : 0;
	return {id_of(own), id_of(used)};
}

void close_eyes(const Eyes &eyes) {
	Node *own = node_of(eyes.own);
	if (eyes.used != eyes.own) {
		if (Node *copy = node_of(eyes.used)) {
			copy->queue_free();
		}
	}
	if (!own) {
		return;
	}
	Lookers &others = lookers().of(eyes.own);
	others.many -= eyes.used == eyes.own ? 1 : 0;
	// Until the frame's end, the copies of those who have just stopped are still there.
	Node *last = others.many == 0 ? node_of(std::exchange(others.told_last, 0)) : nullptr;
	if (last && last != own) {
		own->call(SC_NAME("take_over"), last);
	}
}

// ---- What it tells ----

/// notes: what is still to be sent. Shared with the action's memory, which holds this callable and so can't be held by it.
Callable when_noticed(SCMachineBase *machine, Object *action, const Dictionary &notes, const Eyes &eyes, bool is_lost) {
	return when_heard(machine, action, is_lost ? "Look For Target (lost)" : "Look For Target (spotted)",
			[=](SCMachineBase *hearing, Object *heard, const Variant &thing) {
				Dictionary(notes).clear();
				eyes.told();
				pass_on(hearing, SC_SETTING(heard, store_target_in),
						is_lost ? SC_SETTING(heard, lost_event) : SC_SETTING(heard, spotted_event),
						is_lost ? Variant() : thing);
			});
}

struct LookForTarget final : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *own = senses_of(steered_body(machine, action));
		if (!own) {
			action->call(SC_NAME("_warn_look"), machine);
			machine->finish(index);
			return;
		}
		const StringName look_for = SC_SETTING(action, look_for);
		const StringName variable = SC_SETTING(action, store_target_in);
		const bool looks_at_once = SC_SETTING(action, look_at_once);
		warn_of_empty_group(machine, "Look For Target", look_for);
		const Eyes eyes = open_eyes(own, look_for);
		machine->memory<Eyes>(index) = eyes;
		Node *senses = node_of(eyes.used);
		// An ally may have told of somebody who is gone by now.
		const bool had_target = (senses && senses->get(SC_NAME("last_known_position")).get_type() != Variant::NIL) ||
				(!variable.is_empty() && is_or_was_one_of(machine->get_value(variable), look_for, senses));

		// Others hear of what it sees now, and may free it.
		if (senses && looks_at_once) {
			senses->call(SC_NAME("look_now"));
		}
		senses = node_of(eyes.used);
		if (!senses || !machine->still_here()) {
			return;
		}
		Node *target = target_of(senses);
		const bool sees_it = target && (bool)senses->get(SC_NAME("can_see_target"));
		const bool has_lost_it = !target && had_target;
		Dictionary notes;
		notes[SC_NAME("announce")] = sees_it;
		notes[SC_NAME("announce_lost")] = has_lost_it;
		machine->slot(index)[SC_NAME("notes")] = notes;
		store(machine, variable, target ? Variant(target) : Variant());
		senses = node_of(eyes.used);
		if (!senses || !machine->still_here()) {
			return;
		}
		const Callable spotted = when_noticed(machine, action, notes, eyes, false);
		listen(machine, index, senses, SC_NAME("spotted"), spotted);
		listen(machine, index, senses, SC_NAME("seen_again"), spotted);
		listen(machine, index, senses, SC_NAME("lost"), when_noticed(machine, action, notes, eyes, true));
		if (!sees_it && !has_lost_it) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const StringName spotted_event = SC_SETTING(action, spotted_event);
		const Eyes eyes = machine->memory<Eyes>(index);
		Dictionary notes = machine->slot(index).get(SC_NAME("notes"), Dictionary());
		if (take(notes, SC_NAME("announce_lost"))) {
			machine->send_event(SC_SETTING(action, lost_event));
		}
		if (machine->still_here() && take(notes, SC_NAME("announce"))) {
			if (Node *target = target_of(node_of(eyes.used))) {
				eyes.told();
				machine->send_event(spotted_event, target);
			}
		}
		if (machine->still_here()) {
			machine->finish(index);
		}
	}

	void exit(SCMachineBase *machine, Object *action, int index) override {
		SCListeningAction::exit(machine, action, index);
		close_eyes(std::exchange(machine->memory<Eyes>(index), {}));
	}

private:
	/// Also one that is freed by now: whoever has struck down his target is to hear that it is gone. And one who has left the
	/// group to hide, and was given up while nobody listened.
	static bool is_or_was_one_of(const Variant &value, const StringName &group, const Node *senses) {
		const Node *node = live_node(value);
		if (!node) {
			return is_freed(value);
		}
		return group.is_empty() || node->is_in_group(group) ||
				(senses && node == live_node(senses->get(SC_NAME("last_lost"))));
	}

	static Node *target_of(const Node *senses) {
		Node *target = senses ? live_node(senses->get(SC_NAME("target"))) : nullptr;
		return target && target->is_inside_tree() ? target : nullptr;
	}

	static bool take(Dictionary &notes, const StringName &announcement) {
		const bool is_due = notes.get(announcement, false);
		notes.erase(announcement);
		return is_due;
	}
};

} // namespace

SC_NATIVES(look_for_target) { register_native_action<LookForTarget>("look_for_target"); }
