// What the kinds that deal with a path do while a machine runs.
//
// A path is a line in its own space: its curve gives a place for each distance from the start, and the path node's own place
// carries that into the world. 2D and 3D paths are the same but for their types, so the work is written once for both.
#include "common/kept_memory.h"
#include "common/own_memory.h"
#include "common/thresholds.h"
#include "kinds/action_shapes.h"
#include "kinds/steering.h"
#include "kinds/stride.h"
#include "kinds/transform/kicks.h"
#include "kinds/transform/paths.h"
#include "kinds/transform/places.h"
#include "world/parent_space.h"
#include "world/put_at_once.h"

#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/curve3d.hpp>
#include <godot_cpp/classes/path2d.hpp>
#include <godot_cpp/classes/path3d.hpp>

namespace {

// ---- A drawn path ----

struct DrawnPath {
	/// The node that was picked, whatever it is; null for none.
	Node *node = nullptr;
	/// The line that it draws, if any. Asking the node for it takes as long as moving along it.
	Ref<Curve2D> flat_curve;
	Ref<Curve3D> deep_curve;
	/// In the curve's own units; 0 when there is no line.
	double length = 0;
};

DrawnPath drawn_path(SCMachineBase *machine, const NodePath &path_path) {
	DrawnPath path = {picked_node(machine, StringName(), path_path), {}, {}};
	if (const Path2D *flat = Object::cast_to<Path2D>(path.node)) {
		path.flat_curve = flat->get_curve();
		path.length = path.flat_curve.is_valid() ? path.flat_curve->get_baked_length() : 0;
	} else if (const Path3D *deep = Object::cast_to<Path3D>(path.node)) {
		path.deep_curve = deep->get_curve();
		path.length = path.deep_curve.is_valid() ? path.deep_curve->get_baked_length() : 0;
	}
	return path;
}

/// Calls work with the node, the path and its curve as what they are. False when one is 2D and the other 3D.
template <typename F>
bool with_both(Node *node, const DrawnPath &path, F &&work) {
	Node2D *flat = Object::cast_to<Node2D>(node);
	Path2D *flat_path = Object::cast_to<Path2D>(path.node);
	if (flat && flat_path) {
		work(flat, flat_path, path.flat_curve.ptr());
		return true;
	}
	Node3D *deep = Object::cast_to<Node3D>(node);
	Path3D *deep_path = Object::cast_to<Path3D>(path.node);
	if (deep && deep_path) {
		work(deep, deep_path, path.deep_curve.ptr());
		return true;
	}
	return false;
}

Node *in_tree(Node *node) { return node && node->is_inside_tree() ? node : nullptr; }

// ---- Follow Path ----

/// How far along the path a node is. A platform goes on there, with the hero who stands on it, when its scene comes back.
struct Journey {
	double along = 0;
	bool backwards = false;
	/// The path that it was last seen on, by its id, and where that lay for one that the node would push ahead of itself.
	uint64_t path = 0;
	Variant lies_at;
	/// Where the node stood when it last turned to its way.
	Variant turned_at;

	static void each(auto &&field) {
		field(SC_NAME("along"), &Journey::along);
		field(SC_NAME("backwards"), &Journey::backwards);
		field(SC_NAME("path"), &Journey::path);
		field(SC_NAME("lies_at"), &Journey::lies_at);
		field(SC_NAME("turned_at"), &Journey::turned_at);
	}

	// What became of the last step.
	bool has_arrived = false;
	/// It went on from the other end of the path.
	bool has_jumped = false;

	/// With a speed below zero it goes back, as a train does, and over the start as well.
	void go_on(double step, double length, int64_t going) {
		const bool turns_round = going == SCFollowPathAction::PING_PONG, goes_round = going == SCFollowPathAction::LOOP;
		backwards = backwards && turns_round;
		const double way = backwards ? -step : step;
		along += way;
		const bool is_at_start = way < 0 && along <= 0, is_at_end = way > 0 && along >= length;
		has_arrived = is_at_end || (is_at_start && turns_round);
		has_jumped = goes_round && (is_at_start || is_at_end);
		if (has_jumped) {
			along = Math::fposmod(along, length);
		} else if (has_arrived && turns_round) {
			along = is_at_start ? -along : 2 * length - along;
			backwards = !backwards;
		}
		along = std::clamp(along, 0.0, length);
	}
};

/// What is too short to tell a direction, squared.
constexpr float NO_STEP = 0.000001f;

/// Turns the node to where it went; false when that was too short a way.
bool face(Node2D *node, const Vector2 &way) {
	if (way.length_squared() <= NO_STEP) {
		return false;
	}
	node->set_global_rotation(way.angle());
	return true;
}
bool face(Node3D *node, const Vector3 &way) {
	if (way.x * way.x + way.z * way.z <= NO_STEP) {
		return false;
	}
	const Vector3 now = node->get_global_rotation();
	node->set_global_rotation(Vector3(now.x, std::atan2(-way.x, -way.z), now.z));
	return true;
}

struct FollowPath final : SCNativeAction {
	using enum SCFollowPathAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		kept_memory(machine, index);
		machine->memory<Journey>(index).path = 0;
		go_on(machine, action, index, 0);
	}
	void update(SCMachineBase *machine, Object *action, int index, double delta) override {
		go_on(machine, action, index, delta);
	}

private:
	static void go_on(SCMachineBase *machine, Object *action, int index, double delta) {
		Node *node = in_tree(node_for_path(machine, SC_SETTING(action, node_path)));
		const DrawnPath path = drawn_path(machine, SC_SETTING(action, path_path));
		if (!node || path.length <= 0) {
			warn(machine, action, index, node ? NO_LINE : NO_NODE, node, path.node);
			machine->finish(index);
			return;
		}
		const double speed = finite_or_zero(SC_SETTING(action, speed));
		const int64_t going = SC_SETTING(action, going);
		const bool turns = SC_SETTING(action, turn_to_face);
		const StringName store_progress_in = SC_SETTING(action, store_progress_in);
		const StringName arrived_event = SC_SETTING(action, arrived_event);

		Journey &journey = machine->memory<Journey>(index);
		journey.go_on(speed * delta, path.length, going);
		const bool is_alike = with_both(
				node, path, [&](auto *mover, auto *line, auto *curve) { move(mover, line, curve, journey, turns); });
		if (!is_alike) {
			warn(machine, action, index, NOT_ALIKE, node, path.node);
		}
		const bool has_arrived = journey.has_arrived;
		store(machine, store_progress_in, journey.along / path.length);
		if (!has_arrived) {
			return;
		}
		send_at_last(machine, arrived_event);
		if (going == SCFollowPathAction::ONCE && machine->still_here()) {
			machine->finish(index);
		}
	}

	/// Puts the node where it is on the path by now, and turns it to where it went since it last turned: a single frame's
	/// way can be too short to tell.
	template <typename N, typename P, typename C>
	static void move(N *node, P *path, C *curve, Journey &journey, bool turns) {
		const SCWithoutKicks own(node);
		const uint64_t path_id = path->get_instance_id();
		const bool is_new = std::exchange(journey.path, path_id) != path_id;
		// The node would push a path ahead of itself that lies below it, so that one stays where it is.
		const bool is_carried = node->is_ancestor_of(path) && !path->is_set_as_top_level();
		using Space = decltype(path->get_global_transform());
		const Space around = space_of_parent(node);
		if (is_new) {
			journey.lies_at = around.affine_inverse() * path->get_global_transform();
		}
		const Space path_space = is_carried ? around * (Space)journey.lies_at : path->get_global_transform();
		using Place = decltype(node->get_position());
		const bool may_jump = is_new || journey.has_jumped;
		const Place came_from = may_jump ? node->get_global_position() : Place();
		node->set_global_position(path_space.xform(curve->sample_baked((float)journey.along, true)));

		const Place stands_at = node->get_position();
		const Place turned_at = journey.turned_at.get_type() == Variant::NIL ? stands_at : (Place)journey.turned_at;
		// A round may end where it begins, and a path where the last one has led.
		if (may_jump && (node->get_global_position() - came_from).length() > LONGER_THAN_A_STEP * metre_for(node)) {
			show_at_once(node);
		}
		if (may_jump || !turns || face(node, around.xform(stands_at) - around.xform(turned_at))) {
			journey.turned_at = stands_at;
		}
		if (is_carried) {
			path->set_global_transform(path_space);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node, Node *path) {
		warn_action_once(machine, action, index, SC_NAME("_warn_follow"), which, node, path);
	}
};

// ---- Path Progress ----

struct DistanceAlongPath final : SCRepeatingAction {
	using enum SCPathProgressAction::Problem;

	void act(SCMachineBase *machine, Object *action, int index, double scale) override {
		Node *node = in_tree(node_for_path(machine, SC_SETTING(action, node_path)));
		if (!node) {
			warn(machine, action, index, NO_NODE, nullptr, nullptr);
			return;
		}
		const DrawnPath path = drawn_path(machine, SC_SETTING(action, path_path));
		if (path.length <= 0) {
			warn(machine, action, index, NO_LINE, nullptr, path.node);
			return;
		}
		const bool is_alike = with_both(node, path, [&](const auto *measured, const auto *line, auto *curve) {
			measure(machine, action, measured, line, curve, path.length);
		});
		if (!is_alike) {
			warn(machine, action, index, NOT_ALIKE, node, path.node);
		}
	}

private:
	template <typename N, typename P, typename C>
	static void measure(SCMachineBase *machine, Object *action, const N *node, const P *path, C *curve, double length) {
		const auto space = path->get_global_transform();
		if (is_flat(space)) {
			return;
		}
		const auto place_at = [&](double along) { return space.xform(curve->sample_baked((float)along, true)); };
		const auto stands_at = node->get_global_position();
		const double along = curve->get_closest_offset(space.affine_inverse().xform(stands_at));
		const auto nearest = place_at(along);
		const auto way = place_at(std::min(along + 1, length)) - place_at(std::max(along - 1, 0.0));

		const std::pair<StringName, Variant> answers[] = {
				{SC_SETTING(action, store_distance_in), along},
				{SC_SETTING(action, store_share_in), along / length},
				{SC_SETTING(action, store_point_in), nearest},
				{SC_SETTING(action, store_direction_in), direction_of(way)},
				{SC_SETTING(action, store_off_by_in), stands_at.distance_to(nearest)},
		};
		for (const auto &[variable, answer] : answers) {
			store(machine, variable, answer);
		}
	}

	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *node, Node *path) {
		warn_action_once(machine, action, index, SC_NAME("_warn_progress"), which, node, path);
	}
};

} // namespace

SC_NATIVES(paths) {
	register_native_action<FollowPath>("follow_path");
	register_native_action<DistanceAlongPath>("distance_along_path");
}
