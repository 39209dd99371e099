// Lets nodes be where they are put; see the header.
#include "world/put_at_once.h"

#include "common/by_object.h"
#include "common/callable.h"
#include "common/nodes.h"
#include "common/twins.h"
#include "world/frames_since.h"
#include "world/given.h"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>

#include <utility>
#include <vector>

namespace {

struct LastPut {
	uint64_t frame = 0;
	bool moves = false;
};

/// Whether a character is put a bit further again and again. Several times before the same physics step count as once.
bool moves_by_being_put(uint64_t p_character) {
	constexpr uint64_t SOON = 6;
	static auto &last_puts = *new SCByObject<LastPut>();
	const uint64_t now = Engine::get_singleton()->get_physics_frames();
	LastPut &last = last_puts.of(p_character);
	if (last.frame != now) {
		last = {now, last.frame > 0 && now - last.frame <= SOON};
	}
	return last.moves;
}

/// Characters whom the physics still has where they were.
std::vector<uint64_t> on_their_way;

void let_arrive() {
	for (const uint64_t id : std::exchange(on_their_way, {})) {
		if (Node *character = node_of(id)) {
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

void arrive_at_once(Node *p_node) {
	if (!p_node->is_inside_tree()) {
		return;
	}
	if (p_node->is_physics_interpolated_and_enabled()) {
		p_node->reset_physics_interpolation();
	}
	with_twin<Area2D, Area3D>(p_node, [](auto *area) {
		if (!is_physics_telling()) {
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
