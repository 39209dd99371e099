// What areas tell of nodes that get another parent; see the header.
#include "world/changed_parents.h"

#include "common/helper_of.h"
#include "common/names.h"
#include "common/nodes.h"
#include "common/thresholds.h"
#include "sc_machine_base.h"
#include "sc_native_actions.h"
#include "world/frames_since.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

/// Somebody who was in an area as he got another parent.
struct Inside {
	uint64_t area, who;
	/// The physics frame in which the engine is done with telling of it.
	uint64_t until;
};
std::vector<Inside> all_inside;

uint64_t step_now() { return Engine::get_singleton()->get_physics_frames(); }
/// For who gets another parent now.
uint64_t step_when_told() { return step_now() + STEPS_TO_TELL; }

auto find_inside(uint64_t area, const Node *who) {
	return std::find_if(all_inside.begin(), all_inside.end(),
			[=, id = who->get_instance_id()](const Inside &each) { return each.area == area && each.who == id; });
}

/// In a pause and in a standstill, the physics tells nothing.
bool physics_rests() {
	const SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	return tree && (tree->is_paused() || tree->get_root()->get_physics_process_delta_time() == 0);
}

/// To all machines that listen, whatever they do then.
void tell_that_has_left(const Inside &inside) {
	Node *area = node_of(inside.area);
	Node *who = node_of(inside.who);
	if (!area || !who || is_listed(area, who)) {
		return;
	}
	const Array all = area->get_signal_connection_list(is_area(who) ? SC_NAME("area_exited") : SC_NAME("body_exited"));
	for (int64_t i = 0; i < all.size() && node_of(inside.who); i++) {
		const Callable heard = Dictionary(all[i])[SC_NAME("callable")];
		if (Object::cast_to<SCMachineBase>(heard.get_object())) {
			heard.call(node_of(inside.who));
		}
	}
}

/// Forgets those for whom the engine is done, and tells who of them has left.
template <typename F>
void be_done_with(F &&is_done) {
	const auto first = std::stable_partition(
			all_inside.begin(), all_inside.end(), [&](const Inside &each) { return !is_done(each); });
	const std::vector<Inside> done(first, all_inside.end());
	all_inside.erase(first, all_inside.end());
	for (const Inside &each : done) {
		tell_that_has_left(each);
	}
}

bool is_changing_parent(Node *who) {
	const Node *moved = node_of(SCChangingParent::node);
	return moved && is_at_or_under(who, moved);
}

/// An area that doesn't list him at this moment says nothing more of him: neither that he leaves the tree, nor that he gets yet
/// another parent.
void on_leaving_tree(uint64_t who) {
	if (!is_changing_parent(node_of(who))) {
		be_done_with([who](const Inside &each) { return each.who == who; });
		return;
	}
	for (Inside &each : all_inside) {
		if (each.who == who) {
			each.until = step_when_told();
		}
	}
}

void note_inside(uint64_t area, Node *who) {
	if (find_inside(area, who) != all_inside.end()) {
		return;
	}
	all_inside.push_back({area, who->get_instance_id(), step_when_told()});
	const Callable leaving = callable_mp_static(&on_leaving_tree).bind(who->get_instance_id());
	if (!who->is_connected(SC_NAME("tree_exiting"), leaving)) {
		who->connect(SC_NAME("tree_exiting"), leaving);
	}
}

} // namespace

/// Their ids.
static std::vector<uint64_t> leaving;

void note_leaving(const Node *who, bool is_to_come) {
	std::erase_if(leaving, [who](uint64_t each) { return !node_of(each) || node_of(each) == who; });
	if (is_to_come) {
		leaving.push_back(who->get_instance_id());
	}
}

bool has_leaving_in_it(const Node *node) {
	return std::any_of(leaving.begin(), leaving.end(), [node](uint64_t each) {
		Node *who = node_of(each);
		return who && node->is_ancestor_of(who);
	});
}

bool is_told_of_new_parent(const Node *source, Node *who) {
	const uint64_t area = source->get_instance_id();
	if (is_changing_parent(who)) {
		// A rigid body tells it at once and never again.
		if (is_area(source)) {
			note_inside(area, who);
		}
		return true;
	}
	const auto inside = find_inside(area, who);
	if (inside == all_inside.end()) {
		return false;
	}
	const bool is_told_by_physics = is_physics_telling();
	if (!is_told_by_physics) {
		// One of them leaves the tree.
		all_inside.erase(inside);
	}
	return is_told_by_physics;
}

void tell_who_has_left() {
	if (all_inside.empty()) {
		return;
	}
	if (physics_rests()) {
		for (Inside &each : all_inside) {
			each.until++;
		}
		return;
	}
	be_done_with([now = step_now()](const Inside &each) { return each.until <= now; });
}

SC_NATIVES(changed_parents) { register_native_helper("has_leaving_in_it", &helper_of<&has_leaving_in_it>); }
