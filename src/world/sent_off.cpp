// What is on its way by itself; see the header.
#include "world/sent_off.h"

#include "common/by_object.h"
#include "common/ids.h"
#include "common/unloading.h"

#include <utility>
#include <vector>

namespace {

struct Way {
	NodePath property;
	Variant goal;
	Ref<Tween> tween;
};
using Ways = std::vector<Way>;

SCByObject<Ways> &all_ways() {
	static auto *const ways = new SCByObject<Ways>;
	return *ways;
}
SC_AT_UNLOADING(sent_off) { all_ways().clear(); }

void forget_those_over(Ways &ways) {
	std::erase_if(ways, [](const Way &way) { return !way.tween->is_valid(); });
}

/// Setting a property can run the game's own code, which may free the node or send it elsewhere.
void set_on(uint64_t id, const NodePath &property, const Variant &value) {
	if (Node *node = node_of(id)) {
		node->set_indexed(property, value);
	}
}

} // namespace

void note_sent_off(const Node *node, const NodePath &property, const Variant &goal, const Ref<Tween> &tween) {
	Ways &ways = all_ways().of(node->get_instance_id());
	forget_those_over(ways);
	ways.push_back({property, goal, tween});
}

SCHeldOff stand_at_goals(const Object *object) {
	const uint64_t id = object->get_instance_id();
	Ways *found = all_ways().find(id);
	if (!found) {
		return nullptr;
	}
	forget_those_over(*found);
	const Ways ways = *found;
	std::vector<std::pair<NodePath, Variant>> before;
	for (const Way &way : ways) {
		if (const Node *node = node_of(id)) {
			before.emplace_back(way.property, node->get_indexed(way.property));
			set_on(id, way.property, way.goal);
		}
	}
	return SCHeldOff(nullptr, [id, before](void *) {
		for (size_t i = before.size(); i-- > 0;) {
			set_on(id, before[i].first, before[i].second);
		}
	});
}

void end_ways(const Object *object) {
	if (const Ways *ways = all_ways().find(object->get_instance_id())) {
		for (const Way &way : *ways) {
			way.tween->kill();
		}
		all_ways().forget(object->get_instance_id());
	}
}
