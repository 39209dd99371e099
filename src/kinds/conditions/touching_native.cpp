// How Touching is answered while a machine runs.
//
// A game's own node can be asked as well when it has the methods of an area, a rigid body or a character body.
#include "common/twins.h"
#include "kinds/action_shapes.h"
#include "kinds/conditions/touching.h"
#include "sc_machine.h"
#include "world/body_notes.h"
#include "world/characters.h"
#include "world/facing.h"
#include "world/physics_queries.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>

namespace {

/// Of what touches the node. Nil when nothing counts.
Variant first_that_counts(Node *touched, const Array &things, const StringName &group) {
	for (int64_t i = 0; i < things.size(); i++) {
		if (Node *node = node_that_counts(things[i], group); node && !is_going(node) && still_holds(touched, node)) {
			return things[i];
		}
	}
	return Variant();
}

/// Null when nobody counts.
Node *first_hit(Object *collision, const StringName &group) {
	const KinematicCollision3D *deep = Object::cast_to<KinematicCollision3D>(collision);
	if (!deep) {
		return node_that_counts(collision->call(SC_NAME("get_collider")), group);
	}
	Node *found = nullptr;
	for_each_touch(*deep, [&](const auto &hit, auto... which) {
		found = found ? found : node_that_counts(hit.get_collider(which...), group);
	});
	return found;
}

Variant first_slid_against(Node *body, const StringName &group) {
	const StringName &count_method = SC_NAME("get_slide_collision_count");
	const int64_t count = body->has_method(count_method) ? (int64_t)body->call(count_method) : 0;
	for (int64_t i = 0; i < count; i++) {
		const Variant held = body->call(SC_NAME("get_slide_collision"), i);
		Object *collision = live_object(held);
		if (!collision) {
			break;
		}
		if (Node *node = first_hit(collision, group)) {
			return node;
		}
	}
	return Variant();
}

// ---- Floors, walls and ceilings ----

/// As the engine sorts what a body slides against. One that floats has walls alone.
template <typename Body>
int side_of(const Body *body, const SCVectorOf<Body> &normal) {
	constexpr float HAIR = 0.01f;
	const SCVectorOf<Body> up = body->get_up_direction();
	const auto faces = [&](const SCVectorOf<Body> &way) {
		return std::abs(normal.angle_to(way)) <= body->get_floor_max_angle() + HAIR;
	};
	if (body->get_motion_mode() == Body::MOTION_MODE_FLOATING) {
		return SCTouchingCondition::ON_WALL;
	}
	return faces(up)	 ? SCTouchingCondition::ON_FLOOR
			: faces(-up) ? SCTouchingCondition::ON_CEILING
						 : SCTouchingCondition::ON_WALL;
}

/// Where there was no floor yet, the engine took all that he touched for a wall; see has_floor.
bool slid_on_side(CharacterBody2D *body, int side) {
	bool has_slid = false;
	for (int i = 0; !has_slid && i < body->get_slide_collision_count(); i++) {
		has_slid = side_of(body, body->get_slide_collision(i)->get_normal()) == side;
	}
	return has_slid;
}

/// A body that merely stands isn't always told to collide with its floor.
Ref<KinematicCollision2D> floor_below(CharacterBody2D *body, const Vector2 &way) {
	Ref<KinematicCollision2D> floor;
	floor.instantiate();
	body->test_move(body->get_global_transform(), way, floor, body->get_safe_margin());
	return floor;
}
Ref<KinematicCollision3D> floor_below(CharacterBody3D *body, const Vector3 &way) {
	constexpr int ENOUGH = 6;
	Ref<KinematicCollision3D> floor;
	floor.instantiate();
	body->test_move(body->get_global_transform(), way, floor, body->get_safe_margin(), false, ENOUGH);
	return floor;
}

template <typename Body>
Variant first_on_side(Body *body, int side, const StringName &group) {
	Node *found = nullptr;
	const auto look_at = [&](const auto &collision) {
		for_each_touch(collision, [&](const auto &hit, auto... which) {
			if (!found && side_of(body, hit.get_normal(which...)) == side) {
				found = node_that_counts(hit.get_collider(which...), group);
			}
		});
	};
	for (int i = 0; !found && i < body->get_slide_collision_count(); i++) {
		look_at(*body->get_slide_collision(i).ptr());
	}
	if (!found && side == SCTouchingCondition::ON_FLOOR && is_in_a_space(body)) {
		const float reach = (float)(body->get_floor_snap_length() + body->get_safe_margin());
		look_at(*floor_below(body, body->get_up_direction() * -reach).ptr());
	}
	return found ? Variant(found) : Variant();
}

/// A game's own node may have the methods of a body, but only a body has sides.
Variant what_it_is_on(Node *node, int side, const StringName &group) {
	Variant found;
	return with_twin<CharacterBody2D, CharacterBody3D>(
				   node, [&](auto *body) { found = first_on_side(body, side, group); })
			? found
			: first_slid_against(node, group);
}

// ---- What is inside ----

/// What is inside an area. One that is empty and asked all the time costs next to nothing. Its own list comes first: it also
/// has who has just flown through.
template <typename Area>
Variant first_inside(const SCMachineBase *machine, Area *area, const StringName &group, bool with_areas) {
	Variant found;
	if (!area->is_monitoring()) {
		return found;
	}
	const bool knows = knows_what_it_holds(area, machine);
	if (area->has_overlapping_bodies()) {
		found = first_that_counts(area, area->get_overlapping_bodies(), group);
	}
	if (is_null_or_freed(found) && with_areas && area->has_overlapping_areas()) {
		found = first_that_counts(area, area->get_overlapping_areas(), group);
	}
	return knows || !is_null_or_freed(found) ? found : first_that_counts(area, held_now(area, with_areas), group);
}

Variant first_touching(const SCMachineBase *machine, Node *node, const StringName &group, bool with_areas) {
	Variant found;
	if (with_twin<Area2D, Area3D>(node, [&](auto *area) { found = first_inside(machine, area, group, with_areas); })) {
		return found;
	}
	if (node->has_method(SC_NAME("get_colliding_bodies"))) {
		if (record_contacts(node)) {
			wake_sleepers(Array::make(node));
		}
		return first_that_counts(node, touched_bodies(node), group);
	}
	if (node->has_method(SC_NAME("get_overlapping_bodies"))) {
		found = first_that_counts(node, node->call(SC_NAME("get_overlapping_bodies")), group);
		return is_null_or_freed(found) && with_areas
				? first_that_counts(node, node->call(SC_NAME("get_overlapping_areas")), group)
				: found;
	}
	return first_slid_against(node, group);
}

bool feels_touches(Node *node) {
	return with_twin<Area2D, Area3D>(node, [](const auto *area) {}) ||
			node->has_method(SC_NAME("get_colliding_bodies")) || node->has_method(SC_NAME("get_overlapping_bodies")) ||
			node->has_method(SC_NAME("get_slide_collision_count"));
}

/// A place one step ahead of the body: where it goes, or else where it looks.
Vector2 place_ahead(CharacterBody2D *body) {
	const float speed = body->get_velocity().x, side = speed == 0 ? ((Vector2)looks_along(body)).x : speed;
	return body->get_global_position() + Vector2(side < 0 ? -1 : 1, 0);
}
Vector3 place_ahead(CharacterBody3D *body) {
	constexpr float STANDS_STILL = 0.001f;
	const Vector3 velocity = body->get_velocity();
	const Vector3 flat(velocity.x, 0, velocity.z);
	const Vector3 way = flat.length() < STANDS_STILL ? (Vector3)looks_along(body) : flat;
	return body->get_global_position() + way.normalized();
}

/// Whoever has arrived in a doorway has to step out of it before it takes him back.
bool still_stands_where_he_arrived(SCMachineBase *machine, const Variant &found) {
	Dictionary memory = machine->condition_slot();
	const StringName &key = SC_NAME("arrived");
	if (found.get_type() == Variant::NIL) {
		memory.erase(key);
	} else if (SCMachine::would_send_back(machine, found)) {
		memory[key] = true;
	}
	return memory.has(key);
}

bool check_touching(SCMachineBase *machine, Object *condition) {
	Node *node = node_for_path(machine, SC_SETTING(condition, node_path));
	const auto warn = [&](int which) {
		warn_condition_once(machine, condition, SC_NAME("_warn_touching"), which, node);
		return false;
	};
	if (!node) {
		return warn(SCTouchingCondition::NO_NODE);
	}
	const int test = SC_SETTING(condition, test);
	CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(node);
	if (flat && flat->is_inside_tree() && test != SCTouchingCondition::TOUCHING &&
			test != SCTouchingCondition::ON_WALL) {
		note_floor(flat);
	}
	if (test == SCTouchingCondition::AT_A_LEDGE) {
		bool ends = false;
		const bool walks = with_twin<CharacterBody2D, CharacterBody3D>(
				node, [&](auto *body) { ends = body->is_inside_tree() && floor_ends_toward(body, place_ahead(body)); });
		return walks ? ends : warn(SCTouchingCondition::WALKS_NOWHERE);
	}

	const StringName group = SC_SETTING(condition, only_group), store_in = SC_SETTING(condition, store_touching_in);
	if (test == SCTouchingCondition::TOUCHING) {
		if (!feels_touches(node)) {
			return warn(SCTouchingCondition::FEELS_NOTHING);
		}
		let_notice(node, group);
		const Variant found = first_touching(machine, node, group, SC_SETTING(condition, include_areas));
		if (still_stands_where_he_arrived(machine, found)) {
			return false;
		}
		store(machine, store_in, found);
		return found.get_type() != Variant::NIL;
	}

	const StringName &question = test == SCTouchingCondition::ON_FLOOR ? SC_NAME("is_on_floor")
			: test == SCTouchingCondition::ON_WALL					   ? SC_NAME("is_on_wall")
																	   : SC_NAME("is_on_ceiling");
	if (!node->has_method(question)) {
		return warn(SCTouchingCondition::SLIDES_NOWHERE);
	}
	const bool is_on = flat && flat->is_on_wall_only() ? slid_on_side(flat, test) : node->call(question).booleanize();
	if (!store_in.is_empty()) {
		store(machine, store_in, is_on ? what_it_is_on(node, test, group) : Variant());
	}
	return is_on;
}

} // namespace

SC_NATIVES(touching) { register_native_condition("SCTouchingCondition", &check_touching); }
