// How the conditions about distances are answered while a machine runs.
#include "kinds/action_shapes.h"
#include "kinds/conditions/distance.h"
#include "kinds/steering.h"
#include "sc_machine.h"
#include "world/body_notes.h"
#include "world/senses.h"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <limits>

namespace {

/// How far a thing is from the origin of a distance question; what has no place in the world is infinitely far.
double way_between(Node *origin, Node *other, bool ignore_height) {
	const Node3D *other_3d = Object::cast_to<Node3D>(other);
	if (!other_3d && !Object::cast_to<Node2D>(other)) {
		return std::numeric_limits<double>::infinity();
	}
	const Node3D *origin_3d = Object::cast_to<Node3D>(origin);
	if (!ignore_height || !origin_3d || !other_3d) {
		return node_distance(origin, other);
	}
	const Vector3 offset = other_3d->get_global_position() - origin_3d->get_global_position();
	return Vector2(offset.x, offset.z).length();
}

bool check_distance(SCMachineBase *machine, Object *condition) {
	Node *origin = machine_target(machine);
	if (!origin) {
		return false;
	}
	if (!has_place(origin)) {
		warn_condition_once(machine, condition, SC_NAME("_warn_distance"), SCDistanceCondition::NO_PLACE, origin);
		return false;
	}
	if (!origin->is_inside_tree()) {
		return false;
	}
	double nearest = SC_SETTING(condition, distance);
	const bool ignore_height = SC_SETTING(condition, ignore_height);
	const NodePath path = SC_SETTING(condition, to_node_path);
	Node *found = nullptr;
	if (!path.is_empty()) {
		Node *other = machine_node_at(machine, path);
		found = other && way_between(origin, other, ignore_height) <= nearest ? other : nullptr;
	} else if (machine->is_inside_tree()) {
		const StringName group = SC_SETTING(condition, group);
		warn_of_empty_group(machine, "Distance", group);
		const TypedArray<Node> members = machine->get_tree()->get_nodes_in_group(group);
		for (int64_t i = 0; i < members.size(); i++) {
			Node *member = Object::cast_to<Node>(members[i].get_validated_object());
			if (member == origin) {
				continue;
			}
			const double way = way_between(origin, member, ignore_height);
			if (way <= nearest) {
				nearest = way;
				found = member;
			}
		}
	}
	if (!found) {
		return false;
	}
	store(machine, SC_SETTING(condition, store_in), found);
	return true;
}

/// Whoever walks up to somebody stops short of him along the ground, and the middles of a rat and an ogre lie at other heights.
/// On another floor nobody is near.
bool is_within(double limit, double distance, const Node *body, const Node *target) {
	if (distance <= limit) {
		return true;
	}
	const double along_ground = ai_distance(body, node_position(target), is_seen_from_the_side(body));
	return along_ground <= limit && distance * distance - along_ground * along_ground <= limit * limit;
}

bool check_in_range(SCMachineBase *machine, Object *condition) {
	Node *body = node_for_path(machine, SC_SETTING(condition, body_path));
	const StringName variable = SC_SETTING(condition, target_variable);
	Node *target = nullptr;
	if (!variable.is_empty()) {
		target = live_node(machine->get_value(variable, Variant()));
	} else if (Node *perception = senses_of(body)) {
		target = live_node(perception->get(SC_NAME("target")));
	}
	if (!body || !target) {
		return false;
	}
	const double distance = node_distance(body, target);
	store(machine, SC_SETTING(condition, store_distance_in), distance);
	const double closer_than = number_or_variable(
			machine, SC_SETTING(condition, closer_than), SC_SETTING(condition, closer_than_variable));
	return (closer_than <= 0 || is_within(closer_than, distance, body, target)) &&
			distance >= (double)SC_SETTING(condition, but_further_than);
}

} // namespace

SC_NATIVES(distance) {
	register_native_condition("SCDistanceCondition", &check_distance);
	register_native_condition("SCInRangeCondition", &check_in_range);
}
