// Where changes by an amount lead; see the header.
//
// The action's memory knows the way that it was to go, how much of that is left, and how the property stands since. For each
// node, the memory of the last such change of each property is kept. The next one is first reckoned from where that one
// would have ended. If this leads to where it set out, and nobody else has changed the property meanwhile, it goes there.
//
// A place in the world is none any more once what is around the node has moved. So all this is told as ways from where the
// node is.
#include "kinds/transform/by_amount.h"

#include "common/by_object.h"
#include "common/kept_memory.h"
#include "common/names.h"
#include "common/unloading.h"
#include "common/values.h"
#include "kinds/transform/kicks.h"
#include "sc_machine_base.h"

#include <cmath>
#include <limits>
#include <optional>

namespace {

/// The property that it changes.
const StringName &property_key() { return SC_NAME("by_amount"); }
const StringName &whole_way() { return SC_NAME("whole_way"); }
/// Its goal for what can't be added up, such as a transform.
const StringName &to_go() { return SC_NAME("to_go"); }
const StringName &stands_at() { return SC_NAME("stands_at"); }

/// By node and property, the memory of the change that came last.
SCByObject<Dictionary> last_changes;
SC_AT_UNLOADING(last_changes) { last_changes.clear(); }

/// Null for what can't be added or taken away.
Variant worked_out(Variant::Operator step, const Variant &a, const Variant &b) {
	Variant result;
	bool is_valid = false;
	Variant::evaluate(step, a, b, result, is_valid);
	return is_valid ? result : Variant();
}
Variant sum(const Variant &a, const Variant &b) { return worked_out(Variant::OP_ADD, a, b); }
Variant way_between(const Variant &from, const Variant &to) { return worked_out(Variant::OP_SUBTRACT, to, from); }

/// Not a number for what has no length, which is never near anything.
double length_of(const Variant &way) {
	if (way.get_type() == Variant::COLOR) {
		const Color color = way;
		return std::hypot(std::hypot(color.r, color.g, color.b), color.a);
	}
	return is_number(way) || is_vector(way) ? std::abs(as_number(way)) : std::numeric_limits<double>::quiet_NaN();
}

/// To a thousandth of the way.
bool is_there(const Variant &a, const Variant &b, const Variant &way) {
	return length_of(way_between(a, b)) <= length_of(way) / 1000;
}

Variant standing(const Node *node, const NodePath &property) {
	return without_kicks(node, [&] { return node->get_indexed(property); });
}

/// Where the last change of the property set out and where it would have ended, as seen from where the node is now.
struct LastWay {
	Variant begin, end;
};
/// Nothing when somebody else has changed the property since.
std::optional<LastWay> last_way(const Dictionary &last, const Variant &stands, const Variant &from) {
	const Variant way = last.get(whole_way(), Variant());
	if (!is_there(stands, last.get(stands_at(), Variant()), way)) {
		return std::nullopt;
	}
	const Variant end = sum(from, last[to_go()]);
	return LastWay{way_between(way, end), end};
}

} // namespace

Variant goal_by_amount(SCMachineBase *machine, int index, const Node *node, const NodePath &property,
		const Variant &from, const std::function<Variant(const Variant &)> &goal_of) {
	Dictionary memory = kept_memory(machine, index);
	Dictionary changes = last_changes.of(node->get_instance_id());
	const Dictionary last = changes.get(property, Dictionary());
	const Variant stands = standing(node, property);
	Variant begin = from, goal = goal_of(from), way = way_between(from, goal);
	const bool adds_up = way.get_type() != Variant::NIL;

	const Variant kept = memory.get(to_go(), Variant());
	if (kept.get_type() == (adds_up ? way : goal).get_type()) {
		goal = adds_up ? sum(from, kept) : kept;
	} else {
		const std::optional<LastWay> way_back = last_way(last, stands, from);
		if (way_back &&
				is_there(goal_of(way_back->end), way_back->begin, way_between(way_back->begin, way_back->end))) {
			begin = way_back->end;
			goal = way_back->begin;
		}
		memory[whole_way()] = way_between(begin, goal);
		memory[to_go()] = adds_up ? way_between(from, goal) : goal;
	}
	memory[property_key()] = property;
	memory[stands_at()] = stands;
	changes[property] = memory;
	return goal;
}

void note_way_to_go(const Dictionary &memory, const Node *node, const Variant &now, const Variant &goal) {
	if (!memory.has(to_go())) {
		return;
	}
	if (const Variant way = way_between(now, goal); way.get_type() != Variant::NIL) {
		Dictionary noted = memory;
		noted[to_go()] = way;
		noted[stands_at()] = standing(node, noted[property_key()]);
	}
}
