// Tells what is new from what the engine tells anew; see the header.
#include "world/known_touches.h"

#include "common/helper_of.h"
#include "common/ids.h"
#include "common/loops.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/unloading.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/changed_parents.h"

#include <godot_cpp/classes/engine.hpp>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct Touch {
	uint64_t source, who;
	bool operator==(const Touch &) const = default;
};

struct Told {
	Touch touch;
	uint64_t machine;
	bool operator==(const Told &) const = default;
};

/// An event about somebody that has reached the states of a machine. Its runs up to newest_run were there before.
struct Delivered {
	uint64_t machine, who;
	StringName event;
	uint64_t newest_run;
};

constexpr uint64_t ALL_KNOWING = 0;

/// Those that the record of the scene knows that came back last, each with the machine that knows it, too, or for all of `knowing`.
std::vector<Told> known;
std::vector<uint64_t> knowing;
/// Those that have begun since the game was saved that is loaded into its own scene. The engine still tells that they end.
std::vector<Touch> outdated;
/// Those of the saved game that there are now, too. Where both have moved meanwhile, the engine tells that they end and begin anew.
std::vector<Touch> lasting;
bool is_being_put_back = false;
int64_t scenes_back = 0;

/// Those of the physics frame that is under way. The events come to the machines only as it ends, one after another.
std::vector<Told> newest;
std::vector<Delivered> delivered;
uint64_t newest_in = 0;

template <typename T>
bool has(const std::vector<T> &list, T wanted) {
	return std::find(list.begin(), list.end(), wanted) != list.end();
}

void forget_older_frames() {
	const Engine *engine = Engine::get_singleton();
	const uint64_t now = engine->is_in_physics_frame() ? engine->get_physics_frames() : 0;
	if (std::exchange(newest_in, now) != now) {
		newest.clear();
		delivered.clear();
	}
}

uint64_t id_in(const Variant &value) {
	const Object *object = live_object(value);
	return object ? object->get_instance_id() : 0;
}

bool knows(const Object *machine, const Touch &touch) {
	const uint64_t id = machine->get_instance_id();
	return has(known, {touch, id}) || (has(known, {touch, ALL_KNOWING}) && has(knowing, id));
}

/// Whether all that the machine was told of somebody has come to all of its states.
bool has_heard_of(uint64_t machine, uint64_t who) {
	const auto is_about = [&](const Delivered &each) { return each.machine == machine && each.who == who; };
	const auto first = std::find_if(delivered.begin(), delivered.end(), is_about);
	SCMachineBase *hearing = Object::cast_to<SCMachineBase>(ObjectDB::get_instance(machine));
	return hearing && first != delivered.end() && !hearing->still_waits_for(first->event, first->newest_run) &&
			std::count_if(first, delivered.end(), is_about) >=
			std::count_if(newest.begin(), newest.end(),
					[&](const Told &each) { return each.machine == machine && each.touch.who == who; });
}

} // namespace

static bool tells_who_goes(const StringName &signal) {
	return signal == SC_NAME("body_exited") || signal == SC_NAME("area_exited");
}

bool tells_of_leaving_tree(const StringName &signal, const Variant &who) {
	return signal == SC_NAME("tree_exiting") || signal == SC_NAME("child_exiting_tree") ||
			(tells_who_goes(signal) && is_going(live_node(who)));
}

bool is_news(const Object *machine, const Object *source, const StringName &signal, const Variant &who) {
	const bool comes = signal == SC_NAME("body_entered") || signal == SC_NAME("area_entered");
	const bool goes = tells_who_goes(signal);
	if (!source || !(comes || goes)) {
		return true;
	}
	const Node *telling = Object::cast_to<Node>(source);
	if (Node *told_of = live_node(who); told_of && telling && is_told_of_new_parent(telling, told_of)) {
		return false;
	}
	if (is_being_put_back) {
		return false;
	}
	const Touch touch = {source->get_instance_id(), id_in(who)};
	// Whoever goes may come again in the next moment, and whoever comes may go: that is news.
	if (goes) {
		if (has(lasting, touch)) {
			return !knows(machine, touch);
		}
		std::erase_if(known, [&](const Told &each) { return each.touch == touch; });
		return !has(outdated, touch);
	}
	std::erase(outdated, touch);
	if (knows(machine, touch)) {
		return false;
	}
	forget_older_frames();
	newest.push_back({touch, machine->get_instance_id()});
	return true;
}

void note_delivered(const SCMachineBase *machine, const StringName &event, const Variant &who, uint64_t newest_run) {
	if (newest.empty() || who.get_type() != Variant::OBJECT) {
		return;
	}
	forget_older_frames();
	if (!newest.empty()) {
		delivered.push_back({machine->get_instance_id(), id_in(who), event, newest_run});
	}
}

// ---- For the add-on's scripts ----

static Touch touch_in(const Array &touch) { return {id_in(touch[0]), id_in(touch[1])}; }

/// Until know_touches: nodes are taken out and put elsewhere, and machines are about to get back what they knew.
static void put_off_touches() { is_being_put_back = true; }

/// touches: [source, who] for each that all these machines know, and [source, who, machine] for what only one does. ended and
/// still_there: see outdated and lasting. Gives what forget_touches wants to hear: another scene may be back by then.
static int64_t know_touches(const Array &touches, const Array &machines, const Array &ended, const Array &still_there) {
	is_being_put_back = false;
	known.clear();
	knowing.clear();
	outdated.clear();
	lasting.clear();
	for (const Variant &each : touches) {
		const Array touch = each;
		known.push_back({touch_in(touch), touch.size() > 2 ? id_in(touch[2]) : ALL_KNOWING});
	}
	std::transform(begin(ended), end(ended), std::back_inserter(outdated), touch_in);
	std::transform(begin(still_there), end(still_there), std::back_inserter(lasting), touch_in);
	std::transform(begin(machines), end(machines), std::back_inserter(knowing), id_in);
	return ++scenes_back;
}

/// Gives [source, who] for each outdated one that hasn't begun anew since. It may last, after all.
static Array forget_touches(int64_t which) {
	Array silent;
	if (which == scenes_back) {
		for (const Touch &each : outdated) {
			silent.push_back(Array::make(node_of(each.source), node_of(each.who)));
		}
		know_touches(Array(), Array(), Array(), Array());
	}
	return silent;
}

/// From now on, what ends is news again.
static void have_all_noticed() { lasting.clear(); }

static bool knows_touch(Node *machine, Node *source, Node *who) {
	return machine && source && who && knows(machine, {source->get_instance_id(), who->get_instance_id()});
}

/// The machines that have heard of a touch of this frame by now; none of an outdated one. Nothing when it is older, and so all have
/// heard of it.
static Variant new_touch_heard_by(Node *source, Node *who) {
	forget_older_frames();
	if (!source || !who) {
		return Variant();
	}
	const Touch touch = {source->get_instance_id(), who->get_instance_id()};
	if (has(outdated, touch)) {
		return Array();
	}
	const auto is_about_it = [&](const Told &each) { return each.touch == touch; };
	if (std::none_of(newest.begin(), newest.end(), is_about_it)) {
		return Variant();
	}
	Array machines;
	for (const Told &each : newest) {
		if (is_about_it(each) && has_heard_of(each.machine, touch.who)) {
			machines.push_back(ObjectDB::get_instance(each.machine));
		}
	}
	return machines;
}

// It holds names, which don't outlive the engine.
SC_AT_UNLOADING(known_touches) { delivered.clear(); }

SC_NATIVES(known_touches) {
	register_native_helper("put_off_touches", &helper_of<&put_off_touches>);
	register_native_helper("know_touches", &helper_of<&know_touches>);
	register_native_helper("have_all_noticed", &helper_of<&have_all_noticed>);
	register_native_helper("forget_touches", &helper_of<&forget_touches>);
	register_native_helper("knows_touch", &helper_of<&knows_touch>);
	register_native_helper("new_touch_heard_by", &helper_of<&new_touch_heard_by>);
}
