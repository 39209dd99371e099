// What areas tell of nodes that get another parent; see the header.
#include "world/changed_parents.h"

#include "common/names.h"
#include "common/nodes.h"
#include "common/twins.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

/// Somebody in an area as one of them got another parent.
struct Inside {
	uint64_t source, who;
	/// The physics frame in which the engine is done with telling of it.
	uint64_t until;
	bool has_left = false;
};
std::vector<Inside> all_inside;

/// The last physics frame in which the physics has told all.
uint64_t told_in = 0;

uint64_t step_now() { return Engine::get_singleton()->get_physics_frames(); }

Inside *find_inside(uint64_t source, uint64_t who) {
	const auto found = std::find_if(all_inside.begin(), all_inside.end(),
			[=](const Inside &each) { return each.source == source && each.who == who; });
	return found == all_inside.end() ? nullptr : &*found;
}

Inside &note_inside(uint64_t source, uint64_t who) {
	constexpr uint64_t TOLD_FOR = 2;
	Inside *known = find_inside(source, who);
	Inside &inside = known ? *known : all_inside.emplace_back(Inside{source, who, 0});
	inside.until = step_now() + TOLD_FOR;
	return inside;
}

/// To all machines that listen, whatever they do then.
void tell_that_has_left(const Inside &inside) {
	const Node *source = node_of(inside.source);
	const Node *who = node_of(inside.who);
	if (!source || !who) {
		return;
	}
	const bool is_area = Object::cast_to<Area2D>(who) || Object::cast_to<Area3D>(who);
	const Array all = source->get_signal_connection_list(is_area ? SC_NAME("area_exited") : SC_NAME("body_exited"));
	for (int64_t i = 0; i < all.size() && node_of(inside.who); i++) {
		const Callable heard = Dictionary(all[i])[SC_NAME("callable")];
		if (Object::cast_to<SCMachineBase>(heard.get_object())) {
			heard.call(node_of(inside.who));
		}
	}
}

/// Forgets those for whom the engine is done, and tells who of them hasn't come again.
template <typename F>
void be_done_with(F &&is_done) {
	const auto first = std::stable_partition(
			all_inside.begin(), all_inside.end(), [&](const Inside &each) { return !is_done(each); });
	const std::vector<Inside> done(first, all_inside.end());
	all_inside.erase(first, all_inside.end());
	for (const Inside &each : done) {
		if (each.has_left) {
			tell_that_has_left(each);
		}
	}
}

/// Who leaves the tree before he could come again: the engine says nothing more of him.
void on_leaving_tree(uint64_t who) {
	if (SCChangingParent::node == 0) {
		be_done_with([who](const Inside &each) { return each.who == who && each.has_left; });
	}
}

} // namespace

SCChangingParent::SCChangingParent(Node *p_moved) : before(std::exchange(node, id_of(p_moved))) {
	if (!p_moved) {
		return;
	}
	Array all = p_moved->find_children("*", "", true, false);
	all.push_back(p_moved);
	for (const Variant &each : std::as_const(all)) {
		with_twin<Area2D, Area3D>(live_node(each), [](auto *p_area) {
			if (!p_area->is_inside_tree() || !p_area->is_monitoring()) {
				return;
			}
			Array inside = p_area->get_overlapping_bodies();
			inside.append_array(p_area->get_overlapping_areas());
			for (const Variant &who : std::as_const(inside)) {
				note_inside(p_area->get_instance_id(), id_of(live_node(who)));
			}
		});
	}
}

bool is_told_of_new_parent(const Node *source, Node *who, bool goes) {
	const Node *moved = node_of(SCChangingParent::node);
	const bool is_moved = moved && is_at_or_under(who, moved);
	// Else somebody leaves the tree, or comes into it.
	const bool is_told_by_physics = Engine::get_singleton()->is_in_physics_frame() && told_in != step_now();
	if (!moved && !is_told_by_physics) {
		return false;
	}
	const uint64_t source_id = source->get_instance_id(), who_id = who->get_instance_id();
	Inside *inside = is_moved ? &note_inside(source_id, who_id) : find_inside(source_id, who_id);
	if (!inside) {
		return false;
	}
	inside->has_left = goes;
	const Callable leaving = callable_mp_static(&on_leaving_tree).bind(who_id);
	if (goes && !is_moved && !who->is_connected(SC_NAME("tree_exiting"), leaving)) {
		who->connect(SC_NAME("tree_exiting"), leaving, Object::CONNECT_ONE_SHOT);
	}
	return true;
}

void tell_who_has_left() {
	told_in = step_now();
	if (!all_inside.empty()) {
		be_done_with([](const Inside &each) { return each.until <= told_in; });
	}
}
