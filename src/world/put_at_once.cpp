// Lets nodes be where they are put; see the header.
#include "world/put_at_once.h"

#include "common/by_object.h"
#include "common/callable.h"
#include "common/loops.h"
#include "common/nodes.h"
#include "common/twins.h"
#include "world/collision_shapes.h"
#include "world/frames_since.h"
#include "world/given.h"
#include "world/physics_queries.h"
#include "world/velocity.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct LastTime {
	uint64_t frame = 0;
	bool goes_on = false;
};

/// Whether this happens again and again. Several times before the same physics step count as once.
bool goes_on(LastTime &r_last) {
	constexpr uint64_t SOON = 6;
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	if (r_last.frame != now) {
		r_last = {now, r_last.frame > 0 && now - r_last.frame <= SOON};
	}
	return r_last.goes_on;
}

/// Whether somebody is put a bit further again and again.
bool moves_by_being_put(uint64_t p_id) {
	static auto &last_puts = *new SCByObject<LastTime>();
	return goes_on(last_puts.of(p_id));
}

/// Whether his middle lies in another one. They would push each other on for ever.
template <typename D, typename Character, typename Box>
bool finds_somebody_there(Character *p_character, Box p_room) {
	typename D::Space *space = space_around(p_character);
	if (!space || !box_of_shapes(p_character, p_room)) {
		return false;
	}
	constexpr double TINY = 0.01;
	const auto query = shape_query<D>(ball<D>(TINY), typename D::Transform().translated(p_room.get_center()));
	const Array there = colliders_in(all_touched(space, query));
	return std::any_of(begin(there), end(there), [p_character](const Variant &p_each) {
		const Character *other = Object::cast_to<Character>(live_object(p_each));
		return other && other != p_character;
	});
}

/// As far as he has to, to stand beside or above the other one.
void step_out_of_somebody(Node *p_character) {
	CharacterBody2D *flat = Object::cast_to<CharacterBody2D>(p_character);
	CharacterBody3D *deep = Object::cast_to<CharacterBody3D>(p_character);
	if (flat && finds_somebody_there<SCFlat>(flat, Rect2())) {
		flat->move_and_collide(Vector2());
	} else if (deep && finds_somebody_there<SCDeep>(deep, AABB())) {
		deep->move_and_collide(Vector3());
	}
}

/// Characters whom the physics still has where they were.
std::vector<uint64_t> on_their_way;

void let_arrive() {
	const std::vector<uint64_t> arriving = std::exchange(on_their_way, {});
	// All are there before anybody looks whom he stands in: two who begin a new round may each come from the other one's place.
	for (const uint64_t id : arriving) {
		put_in_physics(node_of(id));
	}
	for (const uint64_t id : arriving) {
		Node *character = node_of(id);
		if (character && character->is_inside_tree()) {
			step_out_of_somebody(character);
			put_in_physics(character);
			tell_physics_where(character);
		}
	}
}

} // namespace

void tell_physics_where(Node *p_node) {
	Array all = p_node->find_children("*", "", true, false);
	all.push_back(p_node);
	for (const Variant &each : std::as_const(all)) {
		with_twin<CollisionObject2D, CollisionObject3D>(live_node(each), [](auto *p_felt) {
			if (p_felt->is_inside_tree()) {
				p_felt->force_update_transform();
			}
		});
	}
}

void let_all_arrive() {
	if (!on_their_way.empty() && !is_physics_telling()) {
		let_arrive();
	}
}

void show_at_once(Node *p_node) {
	static auto &last_shown = *new SCByObject<LastTime>();
	if (p_node->is_physics_interpolated_and_enabled() && !goes_on(last_shown.of(p_node->get_instance_id()))) {
		p_node->reset_physics_interpolation();
	}
}

void show_turned_at_once(Node *p_node) {
	if (!velocity_of(p_node).booleanize()) {
		show_at_once(p_node);
	}
}

void arrive_at_once(Node *p_node) {
	if (!p_node->is_inside_tree()) {
		return;
	}
	if (p_node->is_physics_interpolated_and_enabled()) {
		p_node->reset_physics_interpolation();
	}
	with_twin<Area2D, Area3D>(p_node, [](auto *area) {
		if (!is_physics_telling() && !moves_by_being_put(area->get_instance_id())) {
			area->force_update_transform();
		}
	});
	with_twin<CharacterBody2D, CharacterBody3D>(p_node, [](Node *character) {
		if (!moves_by_being_put(character->get_instance_id())) {
			// Or he would slide on by what has hit him before.
			character->remove_meta(SC_NAME("tallowmere_push"));
			on_their_way.push_back(character->get_instance_id());
			// Not in the middle of a signal of the physics, but before its next step.
			when_called(character, "let arrive", [](Node *) { let_arrive(); }).call_deferred();
		}
	});
}
