// What areas tell of nodes that get another parent; see the header.
#include "world/changed_parents.h"

#include "common/names.h"
#include "common/nodes.h"
#include "sc_machine_base.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

/// Somebody who was in an area as he got another parent.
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

bool is_told_of_new_parent(const Node *source, Node *who, bool goes) {
	const uint64_t source_id = source->get_instance_id(), who_id = who->get_instance_id();
	if (const Node *moved = node_of(SCChangingParent::node); moved && is_at_or_under(who, moved)) {
		note_inside(source_id, who_id).has_left = goes;
		return true;
	}
	// Else somebody leaves the tree, or comes into it.
	const bool is_told_by_physics = Engine::get_singleton()->is_in_physics_frame() && told_in != step_now();
	Inside *inside = is_told_by_physics ? find_inside(source_id, who_id) : nullptr;
	if (!inside) {
		return false;
	}
	inside->has_left = goes;
	const Callable leaving = callable_mp_static(&on_leaving_tree).bind(who_id);
	if (goes && !who->is_connected(SC_NAME("tree_exiting"), leaving)) {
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
