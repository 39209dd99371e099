// What Take Cover does while a machine runs: it picks its place as the state is entered, and then goes and stays there.
#include "common/by_object.h"
#include "common/ids.h"
#include "common/own_memory.h"
#include "kinds/action_shapes.h"
#include "kinds/ai/take_cover.h"
#include "kinds/steering.h"
#include "world/in_the_game.h"
#include "world/physics_queries.h"
#include "world/senses.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <limits>
#include <utility>

namespace {

// ---- What hides ----

/// The hider's own body doesn't hide it, and neither do the areas and bodies that hang on it.
Array parts_of(Node *hider) {
	Array parts = itself(hider);
	for (int i = 0; hider && i < hider->get_child_count(); i++) {
		parts.append_array(itself(hider->get_child(i)));
	}
	return parts;
}

/// Whether the danger can't see the marker.
bool is_hidden(const Object *action, Node *marker, Node *danger, Node *hider) {
	const int64_t blocked_by = SC_SETTING(action, blocked_by);
	const double eye_height = SC_SETTING(action, eye_height);
	const Variant seen_from = danger ? eyes_of(danger, eye_height) : node_position(danger);
	if (const Node2D *flat = Object::cast_to<Node2D>(marker)) {
		return !is_line_clear(
				marker, flat->get_global_position(), to_vector2(seen_from), danger, blocked_by, parts_of(hider));
	}
	if (Object::cast_to<Node3D>(marker)) {
		const Vector3 hidden = to_vector3(node_position(marker)) + Vector3(0, (float)eye_height, 0);
		return !is_line_clear(marker, hidden, to_vector3(seen_from), danger, blocked_by, parts_of(hider));
	}
	return true;
}

Variant hidden_at(const Array &arguments) {
	const Object *action = arguments.size() > 3 ? live_object(arguments[0]) : nullptr;
	return !action || is_hidden(action, live_node(arguments[1]), live_node(arguments[2]), live_node(arguments[3]));
}

// ---- Whose it is ----

/// Who has chosen a marker last, and until which physics frame he counts as on his way there.
struct Hider {
	uint64_t body = 0, comes_until = 0;
};
SCByObject<Hider> hiders;

void claim(const Node *marker, const Node *body) {
	const Engine *engine = Engine::get_singleton();
	const uint64_t a_second = (uint64_t)engine->get_physics_ticks_per_second();
	hiders.of(marker->get_instance_id()) = {body->get_instance_id(), engine->get_physics_frames() + a_second};
}

/// Whether somebody else hides there, or is about to.
bool is_taken(Node *marker, const Node *body, double arrive_within) {
	const Hider *hider = hiders.find(marker->get_instance_id());
	Node *other = hider && hider->body != body->get_instance_id() ? node_of<Node>(hider->body) : nullptr;
	if (!other || !is_in_the_game(other)) {
		return false;
	}
	return Engine::get_singleton()->get_physics_frames() < hider->comes_until ||
			node_distance(other, marker) <= arrive_within + metre_for(marker);
}

// ---- The action ----

struct Cover : SCHeadway {
	/// The marker to hide at; null for none.
	Variant spot;
	bool in_cover = false;

	static void each(auto &&field) {
		SCHeadway::each(field);
		field(SC_NAME("spot"), &Cover::spot);
		field(SC_NAME("in_cover"), &Cover::in_cover);
	}
};

struct TakeCover final : SCNativeAction {
	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *body = steered_body(machine, action);
		Node *marker = body ? nearest_cover(machine, action, index, body) : nullptr;
		const Variant cover = marker ? Variant(marker) : Variant();
		const StringName no_cover_event = SC_SETTING(action, no_cover_event);
		Cover &hideout = machine->memory<Cover>(index);
		hideout = Cover();
		hideout.spot = cover;
		store(machine, SC_SETTING(action, store_cover_in), cover);
		if (!marker && machine->still_here()) {
			send_and_finish(machine, index, no_cover_event);
		}
	}

	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		Node *body = steered_body(machine, action);
		Cover &cover = machine->memory<Cover>(index);
		Node *marker = live_node(cover.spot);
		if (!body || !marker || !marker->is_inside_tree()) {
			machine->finish(index);
			return;
		}
		const SCStride stride = stride_of(machine, action, body, delta);
		const StringName event = SC_SETTING(action, in_cover_event);
		const StringName no_cover_event = SC_SETTING(action, no_cover_event);
		const double arrive_within = SC_SETTING(action, arrive_within);
		claim(marker, body);
		const bool is_there = steer_toward(machine, body, node_position(marker), arrive_within, stride);
		// Who is frozen isn't stuck.
		if (!is_there && stride.speed != 0 && cover.is_stuck(body, arrive_within, stride)) {
			cover.spot = Variant();
			halt_body(machine, body, stride);
			send_and_finish(machine, index, no_cover_event);
			return;
		}
		const bool was_there = std::exchange(cover.in_cover, is_there);
		if (is_there && !was_there) {
			send_and_finish(machine, index, event, marker);
		}
	}

private:
	/// One that nobody else has taken, if there is any.
	static Node *nearest_cover(SCMachineBase *machine, Object *action, int index, Node *body) {
		const StringName group = SC_SETTING(action, cover_group);
		if (group.is_empty() || !machine->is_inside_tree()) {
			return nullptr;
		}
		Node *danger = find_target(machine, action, index, body);
		const double within = SC_SETTING(action, within), arrive_within = SC_SETTING(action, arrive_within);
		const bool must_hide = danger && (bool)SC_SETTING(action, must_be_out_of_sight);
		const Array markers = machine->get_tree()->get_nodes_in_group(group);
		Node *nearest = nullptr;
		std::pair best(true, std::numeric_limits<double>::infinity());
		for (int64_t i = 0; i < markers.size(); i++) {
			Node *marker = live_node(markers[i]);
			const double distance = node_distance(body, marker);
			if (!marker || (within > 0 && distance > within)) {
				continue;
			}
			const std::pair found(is_taken(marker, body, arrive_within), distance);
			if (found < best && (!must_hide || is_hidden(action, marker, danger, body))) {
				nearest = marker;
				best = found;
			}
		}
		if (nearest) {
			claim(nearest, body);
		}
		return nearest;
	}
};

} // namespace

SC_NATIVES(take_cover) {
	register_native_action<TakeCover>("take_cover");
	register_native_helper("take_cover_hidden_at", &hidden_at);
}
