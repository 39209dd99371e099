// What Look For Target does while a machine runs: it turns what a Perception node tells into events.
//
// Nobody can take an event while their state is still being entered. So what it finds then is noted, and the
// first update sends it, unless the Perception has told something newer by then.
#include "common/ids.h"
#include "kinds/ai/look_for_target.h"
#include "kinds/shapes.h"
#include "kinds/steering.h"
#include "world/senses.h"

namespace {

class Noticed final : public SCHeard {
	/// What is still to be sent. Shared with the action's memory, which holds this callable and so can't be held by it.
	const Dictionary notes;
	const bool is_lost;

	void heard(SCMachineBase *machine, Object *action, const Variant **arguments, int argument_count) const override {
		Dictionary(notes).clear();
		pass_on(machine, SC_SETTING(action, store_target_in),
				is_lost ? SC_SETTING(action, lost_event) : SC_SETTING(action, spotted_event),
				is_lost || argument_count == 0 ? Variant() : *arguments[0]);
	}

public:
	Noticed(SCMachineBase *p_machine, Object *p_action, const Dictionary &p_notes, bool p_is_lost) :
			SCHeard(p_machine, p_action, p_is_lost ? "Look For Target (lost)" : "Look For Target (spotted)"),
			notes(p_notes), is_lost(p_is_lost) {}
};

struct LookForTarget final : SCListeningAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *senses = senses_of(steered_body(machine, action));
		if (!senses) {
			action->call(SC_NAME("_warn_look"), machine);
			machine->finish(index);
			return;
		}
		const StringName look_for = SC_SETTING(action, look_for);
		const StringName variable = SC_SETTING(action, store_target_in);
		const bool looks_at_once = SC_SETTING(action, look_at_once);
		if (!look_for.is_empty()) {
			senses->set(SC_NAME("watch_group"), look_for);
		}
		const bool had_target =
				variable.is_empty() ? target_of(senses) != nullptr : is_or_was_node(machine->get_value(variable));

		// Others hear of what it sees now, and may free it.
		const uint64_t senses_id = senses->get_instance_id();
		if (looks_at_once) {
			senses->call(SC_NAME("look_now"));
		}
		senses = node_of(senses_id);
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
		senses = node_of(senses_id);
		if (!senses || !machine->still_here()) {
			return;
		}
		const Callable spotted = Callable(memnew(Noticed(machine, action, notes, false)));
		listen(machine, index, senses, SC_NAME("spotted"), spotted);
		listen(machine, index, senses, SC_NAME("seen_again"), spotted);
		listen(machine, index, senses, SC_NAME("lost"), Callable(memnew(Noticed(machine, action, notes, true))));
		if (!sees_it && !has_lost_it) {
			machine->finish(index);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		const StringName spotted_event = SC_SETTING(action, spotted_event);
		const NodePath body_path = SC_SETTING(action, body_path);
		Dictionary notes = machine->slot(index).get(SC_NAME("notes"), Dictionary());
		if (take(notes, SC_NAME("announce_lost"))) {
			machine->send_event(SC_SETTING(action, lost_event));
		}
		if (machine->still_here() && take(notes, SC_NAME("announce"))) {
			if (Node *target = target_of(senses_of(node_for_path(machine, body_path)))) {
				machine->send_event(spotted_event, target);
			}
		}
		if (machine->still_here()) {
			machine->finish(index);
		}
	}

private:
	/// Also one that is freed by now: whoever has struck down his target is to hear that it is gone.
	static bool is_or_was_node(const Variant &value) {
		const bool is_freed = value.get_type() == Variant::OBJECT && !live_object(value) && ObjectID(value).is_valid();
		return is_freed || live_node(value);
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
