// What Explosion does while a machine runs.
//
// Each hit runs the game's own code, which can free anything and set off further blasts of the same template. So all
// settings are read before the first one, and nodes are looked up again after each.
#include "common/addon_script.h"
#include "common/ids.h"
#include "kinds/action_shapes.h"
#include "kinds/physics/explosion.h"
#include "sc_machine.h"
#include "world/collision_shapes.h"
#include "world/hits.h"
#include "world/in_the_game.h"
#include "world/passing.h"
#include "world/physics_queries.h"
#include "world/velocity.h"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>
#include <vector>

namespace {

SCAddonScript senses_script("senses.gd");

struct Blast {
	double radius;
	double damage;
	double damage_at_edge;
	double push;
	StringName event_name;
	bool walls_shelter;
	int64_t walls;
	uint64_t center_id;
	Variant place;
	/// From where it reaches others: in front of the wall that a rocket is in by now.
	Variant origin = Variant();
	/// The bomb itself, with all that hangs on it.
	TypedArray<RID> passes_through = {};

	const int64_t loads = SCMachineBase::_core_loads();

	/// Null once the node is gone or out of the tree, or whoever was hit has loaded a game: nothing has gone off there.
	Node *center() const {
		Node *node = node_of(center_id);
		return node && node->is_inside_tree() && loads == SCMachineBase::_core_loads() ? node : nullptr;
	}
	double damage_at(double distance) const {
		return damage + (damage_at_edge - damage) * std::clamp(distance / radius, 0.0, 1.0);
	}
};

// ---- Shelter ----

/// The body or area that the node is or lies in.
Node *solid_around(Node *node) {
	while (node && !Object::cast_to<CollisionObject2D>(node) && !Object::cast_to<CollisionObject3D>(node)) {
		node = node->get_parent();
	}
	return node;
}

Variant raised(const Variant &place, float by) {
	return place.get_type() == Variant::VECTOR3 ? Variant((Vector3)place + Vector3(0, by, 0)) : place;
}

/// The middle of a body. Anything else counts as somebody who stands there, and is hit in the chest.
Variant middle_of(Node *node) {
	constexpr float CHEST = 0.8f;
	if (auto *flat = Object::cast_to<CollisionObject2D>(node)) {
		if (Rect2 box; box_of_shapes(flat, box)) {
			return box.get_center();
		}
	} else if (auto *deep = Object::cast_to<CollisionObject3D>(node)) {
		if (AABB box; box_of_shapes(deep, box)) {
			return box.get_center();
		}
	}
	return raised(node_position(node), CHEST);
}

/// What the bomb lies in, and the bodies below it.
TypedArray<RID> own_bodies_of(Node *center) {
	TypedArray<RID> bodies = itself(solid_around(center));
	for (const char *kind : {"CollisionObject2D", "CollisionObject3D"}) {
		const TypedArray<Node> below = center->find_children("*", kind, true, false);
		for (int64_t i = 0; i < below.size(); i++) {
			bodies.append_array(itself(live_node(below[i])));
		}
	}
	return bodies;
}

/// Where a line first meets a wall; nil for nowhere.
Variant first_wall(const Blast &blast, Node *center, const Variant &from, const Variant &to) {
	const Dictionary hit = senses_script.call(
			SC_NAME("first_between"), center, from, to, blast.walls, blast.passes_through.duplicate());
	return hit.get(SC_NAME("position"), Variant());
}

/// The way out of the wall in which the place lies, by the nearest face; zero for a place in the open.
template <typename D>
typename D::Vector way_out(const Blast &blast, typename D::Node *center, const typename D::Vector &place) {
	constexpr double SMALL = std::is_same_v<D, SCFlat> ? 0.5 : 0.02;
	constexpr int FEW = 8;
	typename D::Space *space = space_around(center);
	typename D::Transform there;
	there.set_origin(place);
	const auto query = shape_query<D>(ball<D>(SMALL), there);
	query->set_collision_mask((uint32_t)blast.walls);
	TypedArray<RID> left_out = blast.passes_through.duplicate();
	for (int i = 0; space && i < FEW; i++) {
		query->set_exclude(left_out);
		const Dictionary touched = space->get_rest_info(query);
		if (touched.is_empty()) {
			break;
		}
		const Node *thing = node_of(touched[SC_NAME("collider_id")]);
		if (!Object::cast_to<CharacterBody2D>(thing) && !Object::cast_to<CharacterBody3D>(thing)) {
			return touched[SC_NAME("normal")];
		}
		left_out.push_back(touched[SC_NAME("rid")]);
	}
	return {};
}

/// Back to where it was before it came into the wall in which it is, or behind which. Zero when nobody knows, and it is in none.
template <typename D>
typename D::Vector way_it_came(const Blast &blast, typename D::Node *center, const typename D::Vector &place) {
	constexpr float FIRST = std::is_same_v<D, SCFlat> ? 1.0f : 0.04f;
	const Variant came = way_of_arrival(center);
	if (came.get_type() != Variant::NIL) {
		return -(typename D::Vector)came;
	}
	const auto is_outside = [&](const typename D::Vector &there) {
		return way_out<D>(blast, center, there) == typename D::Vector();
	};
	typename D::Vector back = way_out<D>(blast, center, place) * FIRST;
	// Deep in a wall, the engine may tell the opposite way.
	while (back != typename D::Vector() && back.length() < blast.radius && !is_outside(place + back)) {
		if (is_outside(place - back)) {
			return -back;
		}
		back *= 2;
	}
	return back;
}

/// A rocket is told of a wall when it is in it already, and nothing is in the way of a line that begins inside. So the blast
/// goes out from the face through which it came, or else from the nearest.
template <typename D>
typename D::Vector in_front_of_wall(const Blast &blast, typename D::Node *center) {
	constexpr float HAIR = std::is_same_v<D, SCFlat> ? 1.0f : 0.03f;
	const typename D::Vector place = blast.place, back = way_it_came<D>(blast, center, place);
	const Variant face = back == typename D::Vector() ? Variant() : first_wall(blast, center, place + back, place);
	return face.get_type() == Variant::NIL ? place : (typename D::Vector)face + back.normalized() * HAIR;
}

Variant origin_of(const Blast &blast, Node *center) {
	if (Node2D *flat = Object::cast_to<Node2D>(center)) {
		return in_front_of_wall<SCFlat>(blast, flat);
	}
	Node3D *deep = Object::cast_to<Node3D>(center);
	return deep ? Variant(in_front_of_wall<SCDeep>(blast, deep)) : blast.place;
}

/// From just above the ground at the centre.
bool reaches(const Blast &blast, Node *center, Node *node) {
	constexpr float OFF_THE_GROUND = 0.3f;
	return !blast.walls_shelter ||
			senses_script
					.call(SC_NAME("line_is_clear"), center, raised(blast.origin, OFF_THE_GROUND), middle_of(node),
							solid_around(node), blast.walls, blast.passes_through)
					.booleanize();
}

// ---- Harm ----

Array nodes_to_hit(const Node *center, const StringName &group) {
	if (!group.is_empty()) {
		return center->get_tree()->get_nodes_in_group(group);
	}
	Array nodes;
	const Array machines = SCMachine::machines_in_the_scene();
	for (int64_t i = 0; i < machines.size(); i++) {
		const SCMachine *machine = Object::cast_to<SCMachine>(live_object(machines[i]));
		if (machine && machine->is_inside_tree() && machine->get_target()) {
			nodes.push_back(machine->get_target());
		}
	}
	return nodes;
}

void hurt(SCMachineBase *machine, Node *node, const Blast &blast, double damage) {
	if (Object *hurt_box = hurt_box_of(node)) {
		if (damage > 0) {
			hurt_box->call(SC_NAME("take_hit"), damage, blast.center());
		}
	} else if (!blast.event_name.is_empty()) {
		SCMachineBase::note_sender(blast.event_name, machine_target(machine));
		SCTelling(blast.event_name).tell(node, damage);
	}
}

/// Whether the bomb is that node or a part of it. Who only carries it isn't safe.
bool is_part_of(const Node *bomb, const Node *node) {
	while (bomb && bomb != node && !bomb->has_meta(SC_NAME("tallowmere_carried"))) {
		bomb = bomb->get_parent();
	}
	return bomb == node;
}

/// Each machine once, however many of its nodes there are. Answers how many.
int64_t hurt_all(SCMachineBase *machine, const Blast &blast, const Array &nodes) {
	std::vector<uint64_t> hit;
	for (int64_t i = 0; i < nodes.size(); i++) {
		Node *center = blast.center(), *node = live_node(nodes[i]);
		if (!center) {
			break;
		}
		if (!is_in_the_game(node) || is_part_of(center, node)) {
			continue;
		}
		const double distance = node_distance(center, node);
		SCMachine *reached = distance > blast.radius ? nullptr : SCMachine::machine_of_or_above(node);
		if (reached && std::find(hit.begin(), hit.end(), reached->get_instance_id()) == hit.end() &&
				reaches(blast, center, node)) {
			hit.push_back(reached->get_instance_id());
			hurt(machine, node, blast, blast.damage_at(distance));
		}
	}
	return (int64_t)hit.size();
}

// ---- Push ----

/// What stands on the ground is lifted a little, too.
Vector2 outward(const Vector2 &way) { return way; }
Vector3 outward(const Vector3 &way) { return way + Vector3(0, 0.5f, 0); }

/// The loose bodies within the radius.
template <typename D, typename Rigid>
std::vector<Rigid *> bodies_to_push(const Blast &blast, typename D::Node *center) {
	std::vector<Rigid *> loose;
	typename D::Transform around;
	around.set_origin(blast.place);
	typename D::Space *space = space_around(center);
	const Array touched =
			space ? colliders_in(all_touched(space, shape_query<D>(ball<D>(blast.radius), around))) : Array();
	for (int64_t i = 0; i < touched.size(); i++) {
		if (Rigid *body = Object::cast_to<Rigid>(live_object(touched[i]))) {
			land_now(body, SC_NAME("freeze"));
			if (!body->is_freeze_enabled()) {
				loose.push_back(body);
			}
		}
	}
	return loose;
}

/// Light and heavy bodies fly off equally fast. No crate of a pile shelters the others, as they all fly.
template <typename D, typename Rigid>
void push_all(Blast blast, typename D::Node *center) {
	const std::vector<Rigid *> bodies = bodies_to_push<D, Rigid>(blast, center);
	blast.passes_through = blast.passes_through.duplicate();
	for (const Rigid *body : bodies) {
		blast.passes_through.push_back(body->get_rid());
	}
	for (Rigid *body : bodies) {
		const typename D::Vector way = outward(body->get_global_position() - (typename D::Vector)blast.place);
		const double speed = blast.push * (1 - std::clamp(way.length() / blast.radius, 0.0, 1.0));
		if (speed > 0 && reaches(blast, center, body)) {
			shove(body, way.normalized() * (float)speed * body->get_mass());
		}
	}
}

struct Explosion final : SCNativeAction {
	using enum SCExplosionAction::Problem;

	void enter(SCMachineBase *machine, Object *action, int index) override {
		Node *center = node_for_path(machine, SC_SETTING(action, center_path));
		machine->finish(index);
		if (!center || !center->is_inside_tree()) {
			warn(machine, action, index, NO_CENTER);
			return;
		}
		if (!has_place(center)) {
			warn(machine, action, index, NO_PLACE, center);
			return;
		}
		const StringName store_count_in = SC_SETTING(action, store_count_in);
		Blast blast = {.radius = SC_SETTING(action, radius),
				.damage = SC_SETTING(action, damage),
				.damage_at_edge = SC_SETTING(action, damage_at_edge),
				.push = finite_or_zero(SC_SETTING(action, push)),
				.event_name = SC_SETTING(action, event_name),
				.walls_shelter = SC_SETTING(action, walls_shelter),
				.walls = SC_SETTING(action, walls),
				.center_id = center->get_instance_id(),
				.place = node_position(center)};
		if (!(blast.radius > 0)) {
			warn(machine, action, index, NO_RADIUS, center);
			store_count(machine, store_count_in, 0);
			return;
		}
		if (blast.walls_shelter) {
			blast.passes_through = own_bodies_of(center);
			blast.origin = origin_of(blast, center);
		}

		const int64_t count = hurt_all(machine, blast, nodes_to_hit(center, SC_SETTING(action, group)));
		center = blast.center();
		if (!center) {
			return;
		}
		if (blast.push > 0) {
			if (Node2D *flat = Object::cast_to<Node2D>(center)) {
				push_all<SCFlat, RigidBody2D>(blast, flat);
			} else if (Node3D *deep = Object::cast_to<Node3D>(center)) {
				push_all<SCDeep, RigidBody3D>(blast, deep);
			}
		}
		store_count(machine, store_count_in, count);
	}

private:
	static void warn(SCMachineBase *machine, Object *action, int index, int which, Node *center = nullptr) {
		action->call(SC_NAME("_warn_explosion"), machine, index, which, center);
	}
};

} // namespace

SC_NATIVES(explosion) { register_native_action<Explosion>("blast"); }
