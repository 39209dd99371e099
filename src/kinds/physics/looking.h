// What looks along a line and looks with a shape share: where they start, and how they tell what they found.
#pragma once

#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "world/physics_queries.h"
#include "world/put_at_once.h"

#include <initializer_list>
#include <type_traits>
#include <utility>

/// The world of a Node2D or a Node3D.
template <typename N>
using SCWorldOf = std::conditional_t<std::is_same_v<N, Node2D>, SCFlat, SCDeep>;

template <typename D>
typename D::Vector vector_in(const Variant &value) {
	if constexpr (std::is_same_v<D, SCFlat>) {
		return to_vector2(value);
	} else {
		return to_vector3(value);
	}
}

/// With a length of 1; zero for what points nowhere.
template <typename V>
V only_direction(const V &way) {
	return way.is_finite() ? way.normalized() : V();
}

/// Calls look with the node that was picked, as a Node2D or a Node3D; or warn, for another node or null.
template <typename F, typename W>
void look_from_picked(SCMachineBase *machine, Object *action, F &&look, W &&warn) {
	let_all_arrive();
	Node *from = node_for_path(machine, SC_SETTING(action, from_path));
	if (!with_twin<Node2D, Node3D>(from, look)) {
		warn(from);
	}
}

/// Stores what was found and then tells of it. A store can run other code, so all names must have been read before.
inline void tell_of_findings(SCMachineBase *machine, const StringName &event,
		std::initializer_list<std::pair<StringName, Variant>> findings) {
	for (const auto &[variable, value] : findings) {
		store(machine, variable, value);
	}
	send_at_last(machine, event);
}

inline void tell_of_no_finding(SCMachineBase *machine, const StringName &event, const StringName &node_in) {
	store_no_node(machine, node_in);
	send_at_last(machine, event);
}
